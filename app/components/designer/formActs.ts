import { toast, whileBusy } from '@/app/shell/busy'
import { choose } from '@/app/shell/choose'
import { confirm } from '@/app/shell/dialogs'
import { request } from '@/app/utils/request'

type Acts = Readonly<Record<string, () => unknown>>

/** What can be done with each form of a team; `changed` runs afterwards. */
export function formActs(
  projectId: 'appr' | 'form',
  { formId, ifValue }: { formId: string; ifValue: string },
  changed: () => unknown,
): Acts {
  async function send(busyText: string, act: 'delete' | 'setValue' | 'setUnValue') {
    // A form is switched on or off whatever a colleague has changed in it.
    const asOf = act === 'delete' ? undefined : ''
    const { msg } = await whileBusy(busyText, () => request(`/${projectId}/form/${act}`, { formId, asOf }))
    toast(msg)
    changed()
  }
  return {
    删除: async () => (await confirm('确定要删除吗?', '删除')) && send('删除中...', 'delete'),
    ...(ifValue === 'Y'
      ? { 禁用: () => send('禁用中...', 'setUnValue') }
      : { 启用: () => send('启用中...', 'setValue') }),
  }
}

/** Lets the person choose one of these, and does it. */
export async function offer(acts: Acts) {
  const chosen = await choose(...Object.keys(acts))
  if (chosen) acts[chosen]!()
}
