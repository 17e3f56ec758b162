import { toast } from './busy'
import { confirm, tell } from './dialogs'
import { newestState } from '../utils/seen'
import { currentPage, homePath, open, refreshCurrentPage, relaunch, replace } from './stack'

export const loginPath = '/office/login/login'

/** Tells the person why a request has failed, and leads them to where they can go on, such as the sign-in page. */
export function handleFailure(reason: string, message: string) {
  if (reason === 'network') {
    tellNetworkFailure()
  } else if (reason === 'sessionTimeout') {
    leadToSignIn()
  } else if (reason === 'noTeam' || reason === 'noMember') {
    leaveTeamPages()
  } else if (reason === 'notForDemo') {
    leadOutOfDemo(message)
  } else if (reason === 'outdated') {
    showOthersChanges(tell(message))
  } else if (reason === 'gone') {
    tell(message)
    refreshCurrentPage()
  } else {
    tell(reason === 'noPermit' ? '您没有权限' : message || '操作未能完成，请重试')
  }
}

export const noLongerMemberNotice = {
  message: '团队已解散或你已不是团队成员',
  confirmButtonText: '另选团队',
}
let notMemberNotice = noLongerMemberNotice

/**
 * Goes to the home page and says that the person is no longer in the team. If several requests fail like this, the
 * later ones only repeat the message.
 */
export function leaveTeamPages() {
  const page = currentPage()
  if (page && page.path !== homePath) {
    notMemberNotice = page.notMemberNotice ?? noLongerMemberNotice
    relaunch(homePath)
  }
  tell(notMemberNotice.message, notMemberNotice)
}

/**
 * Opens the sign-in page when the session has expired, only once if several requests fail. The page below keeps what
 * was typed.
 */
function leadToSignIn() {
  const page = currentPage()
  if (page?.path === loginPath) return
  // The home page removes `goto` from its address when it opens the link, but `page.query` keeps it.
  if (page?.path === homePath) replace(loginPath, { goto: new URLSearchParams(window.location.search).get('goto') })
  else open(loginPath, { goto: page?.fullPath })
}

/**
 * Somebody with the demo account has opened a page of a real team: asks whether they want to sign in or go to the home
 * page. Does nothing if they have already left the page.
 */
async function leadOutOfDemo(message: string) {
  const page = currentPage()
  if (!page || page.path === loginPath || page.path === homePath) return
  const signsIn = await confirm(message, '微信登录', { cancelButtonText: '回首页' })
  if (signsIn) open(loginPath, { goto: page.fullPath, isNotForDemo: true })
  else relaunch(homePath)
}

/**
 * Reloads the page after others have changed its record, and waits until the person has closed `dialog`. From then on,
 * the server no longer refuses the person's requests because of these changes.
 */
export async function showOthersChanges(dialog?: Promise<unknown>) {
  const page = currentPage()!
  const state = newestState()
  await Promise.all([dialog, refreshCurrentPage()])
  await page.mergeOthersChanges?.()
  page.acknowledgedState = state
}

let lastNotice = 0
let noticeTimer = 0

/** Suppresses "网络连接失败" for five seconds, because the caller shows a more precise message. */
export function silenceNetworkNotice() {
  lastNotice = Date.now()
  // The notice may already be waiting because of an earlier request. It would replace the caller's message.
  clearTimeout(noticeTimer)
}

/** Tells the person that there is no connection, at most every five seconds, however many requests fail. */
function tellNetworkFailure() {
  if (Date.now() - lastNotice <= 5000) return
  lastNotice = Date.now()
  noticeTimer = window.setTimeout(() => toast('网络连接失败'), 1500)
}
