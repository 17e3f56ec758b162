import { toast, whileBusy } from '@/app/shell/busy'
import { confirm } from '@/app/shell/dialogs'

/** Deletes a row of a list, when the person really wants to. */
export async function removeRow(list: { reload(): unknown }, send: () => Promise<{ msg: string }>) {
  if (!(await confirm('确定要删除吗?', '删除'))) return
  try {
    toast((await whileBusy('删除中...', send)).msg)
  } finally {
    await list.reload()
  }
}
