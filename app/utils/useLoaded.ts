import { shallowRef } from 'vue'
import { onPullDown, onReturn } from '../shell/page'

/** What a page shows of the server: loaded now, quietly again when the page is shown again, and when it is pulled down. */
export function useLoaded<Loaded>(load: () => Promise<Loaded>) {
  const loaded = shallowRef<Loaded>()
  let latest = 0

  async function reload() {
    const mine = ++latest
    const reply = await load()
    // A reply that was overtaken by a newer question says nothing any more.
    if (mine === latest) loaded.value = reply
  }
  onPullDown(reload)
  onReturn(reload)
  reload()
  return { loaded, reload }
}
