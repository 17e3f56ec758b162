import { computed, nextTick, watch } from 'vue'
import { useRequestState } from '@/app/utils/requestState'

interface Listed {
  replyId: string
  /** Whether the document has comments older than this one. */
  hasOlder: boolean
}

const isBefore = (one: Listed, other: Listed) => Number(one.replyId) < Number(other.replyId)

/**
 * Adds older comments above `newest`, which the page loads and refreshes itself. `load` returns the comments before a
 * given one.
 */
export function useOlderComments<Entry extends Listed>(
  newest: () => readonly Entry[] | undefined,
  load: (beforeReplyId: string) => Promise<readonly Entry[]>,
) {
  const { state: older, ask } = useRequestState({ rows: [] as readonly Entry[], isReady: true })
  const shown = computed(() => [...older.rows, ...(newest() ?? [])])

  function loadMore(): Promise<void> {
    const { replyId } = shown.value[0]!
    return ask(
      () => load(replyId),
      (found) => {
        // Load again if a refresh of `newest` has changed the first comment on the page: adding `found` above it could
        // leave a gap or repeat comments.
        if (shown.value[0]?.replyId !== replyId) return loadMore()
        older.rows = [...found, ...older.rows]
      },
    )
  }

  /** Reloads all older comments that are shown, because colleagues may have deleted some. */
  async function loadShown() {
    const oldest = older.rows[0]!
    let rows: readonly Entry[] = []
    let first = newest()?.[0]
    while (first?.hasOlder && isBefore(oldest, first)) {
      const found = await load(first.replyId)
      rows = [...found, ...rows]
      first = found[0]
    }
    return rows.filter((comment) => !isBefore(comment, oldest))
  }

  watch(newest, (now, before = []) => {
    if (!older.rows.length || !now) return
    // New comments push the oldest ones out of `newest`. Keep showing the old ones until `loadShown` has finished.
    older.rows = [...older.rows, ...before].filter((comment) => now[0] && isBefore(comment, now[0]))
    if (older.rows.length) void ask(loadShown, (rows) => (older.rows = rows))
  })

  return {
    shown,
    hasOlder: computed(() => !!shown.value[0]?.hasOlder),
    /** Handles a tap on "显示更多": adds older comments, and scrolls so that the former first comment stays in view. */
    async showOlder({ currentTarget }: Event) {
      const first = (currentTarget as Element).nextElementSibling
      await loadMore()
      await nextTick()
      first?.scrollIntoView({ block: 'center' })
    },
  }
}
