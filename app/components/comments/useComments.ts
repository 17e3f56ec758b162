/*
 * Ties a record's type and id to the request for its comment list, with the page's product in the
 * path.
 */
import { computed, reactive } from 'vue'
import { useFrame } from '@/app/shell/page'
import { request } from '@/app/utils/request'
import { useLoaded } from '@/app/utils/useLoaded'
import { productOfPage } from '@/app/utils/useTeam'

/** Loads the comments on a record, for `<CommentThread v-bind="comments" />`. */
export function useComments(docType: string, docId: string) {
  const projectId = productOfPage(useFrame().page)
  const document = { docType, docId }
  const loaded = useLoaded(() => request(`/${projectId}/reply/getInfoList`, document))
  // `reactive` unwraps the computed, so `v-bind` passes the list, not a ref.
  return reactive({ document, comments: computed(() => loaded.value), onChanged: () => loaded.reload() })
}
