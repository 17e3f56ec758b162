/*
 * Provides what can be done with a file in a list: opening it, or choosing from a menu whose
 * entries the caller names. Some actions open another page, while favouring and deleting send a
 * request and are given the list's `reload`. The team comes from the query of the page that calls
 * `useFileActions`.
 */
import { openFile } from '@/app/phone/files'
import { toast } from '@/app/shell/busy'
import { choose } from '@/app/shell/choose'
import { usePage } from '@/app/shell/page'
import { open } from '@/app/shell/stack'
import { request } from '@/app/utils/request'
import { deleteRow } from '@/app/utils/useSave'

interface CabinetFile {
  fileId: string
  fileUrl: string
}

/** Menus for the files of a list, which is loaded again after each change. */
export function useFileActions(list: { reload(): unknown }) {
  const { teamId = '' } = usePage().query

  // If the request fails, the error goes on to the caller, with neither a message nor a reload
  // here.
  async function favour(path: '/filing/favor/create' | '/filing/favor/delete', fileId: string) {
    toast((await request(path, { teamId, fileId })).msg)
    await list.reload()
  }

  // The keys are both the menu's texts and the way `offer` finds the chosen action, so renaming
  // one changes what people see.
  const actions = {
    收藏: ({ fileId }: CabinetFile) => favour('/filing/favor/create', fileId),
    取消收藏: ({ fileId }: CabinetFile) => favour('/filing/favor/delete', fileId),
    分享: ({ fileId }: CabinetFile) => open('/filing/sharelink/edit', { fileId, teamId }),
    移动: ({ fileId }: CabinetFile) => open('/filing/manage/list', { fileId, teamId }),
    重命名: ({ fileId }: CabinetFile) => open('/filing/file/editname', { fileId, teamId }),
    // `list.reload` is passed on without its list, so it has to work without `this`.
    删除: ({ fileId }: CabinetFile) =>
      deleteRow(() => request('/filing/file/delete', { teamId, fileId }), list.reload, {
        question: '确定要删除么',
        isQuiet: true,
      }),
    查看日志: ({ fileId }: CabinetFile) => open('/filing/log/main', { fileId, teamId }),
  }
  return {
    show({ fileUrl, fileId }: CabinetFile) {
      // Not awaited, and a failure is swallowed, so that a missing log entry doesn't keep the file
      // from opening.
      request('/filing/file/addLog', { teamId, fileId, actType: '查看' }, { silent: true }).catch(() => undefined)
      return openFile(fileUrl)
    },
    async offer(file: CabinetFile, ...names: (keyof typeof actions)[]) {
      const chosen = await choose(...names)
      if (chosen) await actions[chosen](file)
    },
  }
}
