import { toast, whileBusy } from '@/app/shell/busy'
import { choose } from '@/app/shell/choose'
import { request } from '@/app/utils/request'
import { deleteRow } from '@/app/utils/useSave'

type Actions = Readonly<Record<string, () => unknown>>

/**
 * Returns what people can do with a form, by name: delete it, or switch it on or off. `onChanged` runs after each
 * action.
 */
export function formActions(
  projectId: 'appr' | 'form',
  { formId, ifValue }: { formId: string; ifValue: string },
  onChanged: () => unknown,
): Actions {
  async function turn(busyText: string, endpoint: 'setValue' | 'setUnValue') {
    // An empty `asOf` skips the check for other people's changes, because this call doesn't overwrite any.
    const { msg } = await whileBusy(busyText, () => request(`/${projectId}/form/${endpoint}`, { formId, asOf: '' }))
    toast(msg)
    onChanged()
  }
  // Applications stay when their form is deleted, but the records of a custom form don't.
  const question = projectId === 'form' ? '已提交的数据也会被删除，确定要删除吗?' : undefined
  return {
    删除: () => deleteRow(() => request(`/${projectId}/form/delete`, { formId }), onChanged, { question }),
    ...(ifValue === 'Y'
      ? { 禁用: () => turn('禁用中...', 'setUnValue') }
      : { 启用: () => turn('启用中...', 'setValue') }),
  }
}

/** Lets the person choose one of the actions, and runs it. */
export async function chooseAction(actions: Actions) {
  const chosen = await choose(...Object.keys(actions))
  if (chosen) actions[chosen]!()
}
