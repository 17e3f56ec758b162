import { toast, whileBusy } from '@/app/shell/busy'
import { choose } from '@/app/shell/choose'
import { request } from '@/app/utils/request'
import { deleteRow } from '@/app/utils/useSave'

type Acts = Readonly<Record<string, () => unknown>>

/** Returns the actions for a form by name. `changed` runs after each of them. */
export function formActions(
  projectId: 'appr' | 'form',
  { formId, ifValue }: { formId: string; ifValue: string },
  changed: () => unknown,
): Acts {
  async function turn(busyText: string, act: 'setValue' | 'setUnValue') {
    // An empty `asOf` skips the check for other people's changes: none of them is overwritten here.
    const { msg } = await whileBusy(busyText, () => request(`/${projectId}/form/${act}`, { formId, asOf: '' }))
    toast(msg)
    changed()
  }
  return {
    删除: () => deleteRow(() => request(`/${projectId}/form/delete`, { formId }), changed),
    ...(ifValue === 'Y'
      ? { 禁用: () => turn('禁用中...', 'setUnValue') }
      : { 启用: () => turn('启用中...', 'setValue') }),
  }
}

/** Lets the person choose one of the actions, and runs it. */
export async function offer(acts: Acts) {
  const chosen = await choose(...Object.keys(acts))
  if (chosen) acts[chosen]!()
}
