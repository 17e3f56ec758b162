import { shallowRef } from 'vue'
import { onReturn } from '../shell/page'
import { getValue, setValue } from './localstore'
import { request, type ObjOf } from './request'

type Account = ObjOf<'/center/my/getInfo'>

/** The signed-in person across all teams: at once as the device knows them, then as the server does. */
export function useAccount() {
  const account = shallowRef(getValue<Account>('ALL', 'account'))
  async function reload() {
    account.value = (await request('/center/my/getInfo')).obj
    setValue('ALL', 'account', account.value)
  }
  onReturn(reload)
  return { account, reload, loaded: reload() }
}
