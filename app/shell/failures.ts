import { toast } from './busy'
import { tell } from './dialogs'
import { currentPage, homePath, relaunch, replace } from './stack'

const loginPath = '/office/login/login'

/** Tells the person what an unusual reply means, and leads them where they can go on. */
export function tellFailure(state: string, message: string) {
  const page = currentPage()
  // Several requests may meet the same end: one sign-in page, one way home.
  if (state === 'sessionTimeout') {
    if (page?.path !== loginPath)
      replace(loginPath, { goto: page?.path === homePath ? page.query.goto : page?.fullPath })
  } else if (state === 'noTeam' || state === 'noMember') {
    if (page?.path !== homePath) relaunch(homePath)
    tell('团队已解散或你已不是团队成员')
  } else {
    tell(state === 'noPermit' ? '您没有权限' : message || '操作未能完成，请重试')
  }
}

let lastNotice = 0

/** One notice for a bad moment, however many requests it takes down. */
export function tellNetworkFailure() {
  if (Date.now() - lastNotice <= 5000) return
  lastNotice = Date.now()
  setTimeout(() => toast('网络连接失败'), 1500)
}
