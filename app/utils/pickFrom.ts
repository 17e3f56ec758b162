import { watch } from 'vue'
import { currentPage, open, type Query } from '../shell/stack'

/** Opens a page to pick something, and returns the choice. Never resolves if the person goes back without one. */
export const pickFrom = <Picked>(route: string, query: Query = {}) =>
  new Promise<Picked>((resolve) => {
    const page = currentPage()!
    // Resolves only after the picker has closed: a dialog that the caller opened before that would close along with it.
    page.callbacks.picked = (picked: Picked) => watch(currentPage, () => resolve(picked), { once: true })
    open(route, { teamId: page.query.teamId, callback: 'picked', ...query })
  })
