import { createApp } from 'vue'
// Import pages and components only after these styles: `.muted` would otherwise override Vant's rules, and shrink the
// icons at the end of rows.
import 'vant/es/style/base.css'
import './style.css'
import { handleHotUpdate, routes } from 'vue-router/auto-routes'
import App from './App.vue'
import { isPhoneApp } from './phone/platform'
import { HandledError } from './shell/handledError'
import { refreshOnResume } from './shell/refreshOnResume'
import { homePath, relaunch, router, start } from './shell/stack'
import { forgetEarlierInput } from './shell/storedInput'
import { pause } from './utils/pause'
import { getUserId } from './utils/session'
import { rememberSharer } from './utils/sharer'

// `request` has already told the person about a `HandledError`: it needn't appear in the console as well.
const isHandled = (error: unknown) => error instanceof HandledError
window.addEventListener('unhandledrejection', (event) => isHandled(event.reason) && event.preventDefault())

/** Restarts the app on the home page after somebody else has signed in: it still shows what the previous person typed. */
async function restart() {
  forgetEarlierInput()
  await relaunch(homePath)
  location.reload()
}
window.addEventListener('storage', ({ key, newValue }) => key === 'ALL.newcomer' && newValue && restart())
// Browsers may keep a page in memory while they show another one, such as WeChat's, and bring it back.
let person = ''
addEventListener('pagehide', () => (person = getUserId()))
addEventListener('pageshow', ({ persisted }) => {
  if (!persisted) return
  if (person !== getUserId()) return restart()
  // After this event, WebKit empties fields with `autocomplete="off"`, unless they have a default value.
  for (const field of document.querySelectorAll('input')) field.defaultValue = field.value
})

for (const route of routes) router.addRoute(route)
// During development, saving a page's file must only update its route. By default, Vue Router would also delete the
// route "unknown" and navigate anew, which closes open sheets.
if (import.meta.hot) handleHotUpdate({ ...router, clearRoutes: () => {}, replace: async () => {} })

router.afterEach(({ query }) => rememberSharer(query))

// After a script's preload has failed, WebKit never requests the script again for `import()`, so that no retry would
// help. Another kind of request makes it forget the failure.
addEventListener(
  'error',
  ({ target }) => target instanceof HTMLLinkElement && fetch(target.href, { method: 'HEAD' }).catch(() => undefined),
  true,
)

/** Loads a part that the app can start without. Tries again until the connection is good enough. */
const loadLater = <Part>(load: () => Promise<Part>): Promise<Part> =>
  load().catch(() => pause(5000).then(() => loadLater(load)))

const app = createApp(App)
app.config.errorHandler = (error) => {
  if (!isHandled(error)) console.error(error)
}
refreshOnResume()
loadLater(() => import('./shell/accessibility')).then(({ makeAccessible }) => makeAccessible())
if (matchMedia('(any-hover: hover)').matches)
  loadLater(() => import('./shell/mouse')).then(({ supportMouse }) => supportMouse())
app.mount('#app')
if (isPhoneApp) import('./phone/start').then(({ startPhoneApp }) => startPhoneApp(app))
else start(app)
