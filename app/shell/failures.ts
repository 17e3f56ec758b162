import { toast } from './busy'
import { confirm, tell } from './dialogs'
import { newestState } from '../utils/seen'
import { currentPage, homePath, open, refreshShown, relaunch, replace, type Farewell } from './stack'

export const loginPath = '/office/login/login'

/** Tells the person what a missing or unusual reply means, and leads them where they can go on. */
export function tellFailure(state: string, message: string) {
  if (state === 'network') {
    tellNetworkFailure()
  } else if (state === 'sessionTimeout') {
    leadToSignIn()
  } else if (state === 'noTeam' || state === 'noMember') {
    leaveTeam()
  } else if (state === 'notForDemo') {
    leadOutOfDemo(message)
  } else if (state === 'outdated') {
    showOthersChanges(tell(message))
  } else if (state === 'gone') {
    tell(message)
    refreshShown()
  } else {
    tell(state === 'noPermit' ? '您没有权限' : message || '操作未能完成，请重试')
  }
}

export const usualFarewell: Farewell = { message: '团队已解散或你已不是团队成员', confirmButtonText: '另选团队' }
let farewell = usualFarewell

/** Several requests may meet the same end: those that are late say the same again. */
export function leaveTeam() {
  const page = currentPage()
  if (page && page.path !== homePath) {
    farewell = page.farewell ?? usualFarewell
    relaunch(homePath)
  }
  tell(farewell.message, farewell)
}

/** Several requests may meet the same end: one sign-in page. What was typed on the page waits below it. */
function leadToSignIn() {
  const page = currentPage()
  if (page?.path === loginPath) return
  if (page?.path === homePath) replace(loginPath, { goto: page.query.goto })
  else open(loginPath, { goto: page?.fullPath })
}

/** Offers the demo account's visitor to come back to a real team's page as themselves. Several requests may be refused at once. */
async function leadOutOfDemo(message: string) {
  const page = currentPage()
  if (!page || page.path === loginPath || page.path === homePath) return
  const signsIn = await confirm(message, '微信登录', { cancelButtonText: '回首页' })
  if (signsIn) open(loginPath, { goto: page.fullPath, isNotForDemo: true })
  else relaunch(homePath)
}

/** Nobody decides on what they haven't seen: the page shows what has changed, and then the same tap counts. */
export async function showOthersChanges(telling?: Promise<unknown>) {
  const page = currentPage()!
  const state = newestState()
  await Promise.all([telling, refreshShown()])
  await page.mergeOthersChanges?.()
  page.acknowledgedState = state
}

let lastNotice = 0

/** For whoever tells more of this moment than that the connection failed. */
export const silenceNetworkNotice = () => void (lastNotice = Date.now())

/** One notice for a bad moment, however many requests it takes down. */
function tellNetworkFailure() {
  if (Date.now() - lastNotice <= 5000) return
  lastNotice = Date.now()
  setTimeout(() => toast('网络连接失败'), 1500)
}
