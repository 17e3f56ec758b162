import { whileBusy } from '@/app/shell/busy'
import { confirm } from '@/app/shell/dialogs'
import { HandledError } from '@/app/utils/request'

interface List {
  reload(): unknown
}

/** Sends what changes a row. The list is loaded again, also when somebody else has deleted that row meanwhile. */
export async function changeIn(list: List, send: () => Promise<unknown>) {
  try {
    await send()
  } catch (error) {
    if (!(error instanceof HandledError && error.reason === 'gone')) throw error
  }
  await list.reload()
}

/** Deletes something that stands in a list, when the person really wants to. */
export async function deleteFrom(list: List, send: () => Promise<unknown>) {
  if (await confirm('确定要删除么', '删除')) await changeIn(list, () => whileBusy('删除中...', send))
}
