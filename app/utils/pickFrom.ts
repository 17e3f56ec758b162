import { watch } from 'vue'
import { currentPage, open, type Query } from '../shell/stack'

/**
 * Opens a page that picks something for the one on screen. The next line runs when that is shown again with what was
 * picked, and never when the person comes back without it.
 */
export const pickFrom = <Picked>(route: string, query: Query = {}) =>
  new Promise<Picked>((resolve) => {
    const page = currentPage()!
    // Only once the picker has left: it would take a dialog that opens now along with it.
    page.callbacks.picked = (picked: Picked) => watch(currentPage, () => resolve(picked), { once: true })
    open(route, { teamId: page.query.teamId, callback: 'picked', ...query })
  })
