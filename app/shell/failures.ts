import { toast } from './busy'
import { tell } from './dialogs'
import { currentPage, homePath, relaunch, replace, started } from './stack'

export const loginPath = '/office/login/login'

/** Tells the person what an unusual reply means, and leads them where they can go on. */
export function tellFailure(state: string, message: string) {
  if (state === 'sessionTimeout') {
    // The home may hear of it before the page above it, where the person wants to go, is open.
    started.then(leadToSignIn)
  } else if (state === 'noTeam' || state === 'noMember') {
    if (currentPage()?.path !== homePath) relaunch(homePath)
    tell('团队已解散或你已不是团队成员')
  } else {
    tell(state === 'noPermit' ? '您没有权限' : message || '操作未能完成，请重试')
  }
}

/** Several requests may meet the same end: one sign-in page. */
function leadToSignIn() {
  const page = currentPage()
  if (page?.path === loginPath) return
  replace(loginPath, { goto: page?.path === homePath ? page.query.goto : page?.fullPath })
}

let lastNotice = 0

/** One notice for a bad moment, however many requests it takes down. */
export function tellNetworkFailure() {
  if (Date.now() - lastNotice <= 5000) return
  lastNotice = Date.now()
  setTimeout(() => toast('网络连接失败'), 1500)
}
