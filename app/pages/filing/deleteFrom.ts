import { whileBusy } from '@/app/shell/busy'
import { confirm } from '@/app/shell/dialogs'

/** Deletes something that stands in a list, when the person really wants to. */
export async function deleteFrom(list: { reload(): unknown }, send: () => Promise<unknown>) {
  if (!(await confirm('确定要删除么', '删除'))) return
  await whileBusy('删除中...', send)
  await list.reload()
}
