import { computed, nextTick, watch } from 'vue'
import { useRequestState } from '@/app/utils/requestState'

interface Listed {
  replyId: string
  /** There are others before this one. */
  hasOlder: boolean
}

const isBefore = (one: Listed, other: Listed) => Number(one.replyId) < Number(other.replyId)

/**
 * The comments of a thread: `newest`, which its page loads and refreshes, below the older ones that the person has asked
 * for. `load` gives those before a comment.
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
        // Colleagues have written or deleted meanwhile: there would be a gap.
        if (shown.value[0]?.replyId !== replyId) return loadMore()
        older.rows = [...found, ...older.rows]
      },
    )
  }

  /** Asks again for the older ones, down to the last that is shown: colleagues may have deleted some. */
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
    // New comments push others out of the newest. They stay in sight until the answer has come.
    older.rows = [...older.rows, ...before].filter((comment) => now[0] && isBefore(comment, now[0]))
    if (older.rows.length) void ask(loadShown, (rows) => (older.rows = rows))
  })

  return {
    shown,
    hasOlder: computed(() => !!shown.value[0]?.hasOlder),
    /** For a tap on what stands above the first comment, which stays in sight below those that come. */
    async showOlder({ currentTarget }: Event) {
      const first = (currentTarget as Element).nextElementSibling
      await loadMore()
      await nextTick()
      first?.scrollIntoView({ block: 'center' })
    },
  }
}
