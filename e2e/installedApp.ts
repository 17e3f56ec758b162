import type { AuthenticateOptions } from '@aparajita/capacitor-biometric-auth'
import type { AppPlugin } from '@capacitor/app'
import type { CapacitorHttp, HttpHeaders, HttpResponse } from '@capacitor/core'
import type { DevicePlugin } from '@capacitor/device'
import type { FileViewerPlugin } from '@capacitor/file-viewer'
import type { FilesystemPlugin } from '@capacitor/filesystem'
import type { GeolocationPlugin, Position } from '@capacitor/geolocation'
import type { ScreenOrientationPlugin } from '@capacitor/screen-orientation'
import type { SharePlugin } from '@capacitor/share'
import type { SplashScreenPlugin } from '@capacitor/splash-screen'
import type { BundleInfo, CapacitorUpdaterPlugin } from '@capgo/capacitor-updater'
import type { CapacitorWechatPlugin } from '@capgo/capacitor-wechat'
import type { CapacitorWifiPlugin } from '@capgo/capacitor-wifi'
import type { NativeSettingsPlugin } from 'capacitor-native-settings'
import { unzipSync } from 'fflate'
import { createDecipheriv, createHash, publicDecrypt } from 'node:crypto'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { pause } from '../app/utils/pause'
import { openBrowser, openContext, phoneWith } from './app'

/** Whether positioning is on, and whether the app may use the precise position. */
type Positioning = 'precise' | 'approximate' | 'off'

/** The app's files by their path. */
type Files = Record<string, Uint8Array>

const types: Record<string, string> = {
  html: 'text/html',
  js: 'text/javascript',
  css: 'text/css',
  svg: 'image/svg+xml',
}

interface Installation {
  /** Folder of the built app. */
  folder: string
  version: string
  publicKey: string
  /** Public address of the server that is built into the app. Requests to it go to the test's `server` instead. */
  site: string
  server: string
}

/**
 * Runs the Android app in a browser: the built pages and Capacitor's real bridge, with fake plugins behind it. The fake
 * updater verifies, installs and rolls back like the real one.
 */
export async function startAndroidApp({ folder, version, publicKey, site, server }: Installation) {
  const builtin: BundleInfo = { id: 'builtin', version, downloaded: '', checksum: '', status: 'success' }
  const bundles = new Map([[builtin, readFiles(folder)]])
  let [current, next] = [builtin, builtin]
  let isScriptMissing = false
  let isHidden = false

  async function restart(bundle: BundleInfo) {
    const before = current
    ;[current, isScriptMissing] = [bundle, false]
    await page.goto('https://localhost/')
    // If a script was missing, restores the previous version, as the real updater does when an app doesn't report that
    // it works.
    if (isScriptMissing) await restart(before)
  }

  const updater: Pick<CapacitorUpdaterPlugin, 'current' | 'download' | 'next' | 'reload' | 'notifyAppReady'> = {
    current: async () => ({ bundle: current, native: version }),
    async download({ url, version, sessionKey = '', checksum = '' }) {
      const packed = Buffer.from(await (await fetch(url.replace(site, server))).arrayBuffer())
      const [start, secret] = sessionKey.split(':').map((part) => Buffer.from(part, 'base64'))
      const decipher = createDecipheriv('aes-128-cbc', publicDecrypt(publicKey, secret!), start!)
      const zip = Buffer.concat([decipher.update(packed), decipher.final()])
      const expected = publicDecrypt(publicKey, Buffer.from(checksum, 'hex'))
      if (!createHash('sha256').update(zip).digest().equals(expected)) throw new Error('Checksum failed')
      const bundle: BundleInfo = { ...builtin, id: `${bundles.size}`, version, status: 'pending' }
      bundles.set(bundle, unzipSync(zip))
      return bundle
    },
    next: async ({ id }) => (next = [...bundles.keys()].find((bundle) => bundle.id === id)!),
    reload: () => restart(next),
    notifyAppReady: async () => ({ bundle: current }),
  }

  let interceptedPath: string | undefined
  let lostPath: string | undefined
  const http: Pick<typeof CapacitorHttp, 'request'> = {
    async request({ url, method, headers, data, dataType, responseType }): Promise<HttpResponse> {
      const body = dataType === 'formData' ? asForm(data) : typeof data === 'object' ? JSON.stringify(data) : data
      const { 'Content-Type': type, ...others } = headers as HttpHeaders
      const sent = body instanceof FormData ? others : { ...others, 'Content-Type': type! }
      const isIntercepted = url === site + interceptedPath
      if (isIntercepted) interceptedPath = undefined
      const response = isIntercepted
        ? new Response('<h1>Maintenance</h1>', { headers: { 'content-type': 'text/html' } })
        : await fetch(url.replace(site, server), { method, headers: sent, body })
      const answer = Buffer.from(await response.arrayBuffer())
      if (url === site + lostPath) {
        lostPath = undefined
        throw failure('The network connection was lost.')
      }
      const isJson = response.headers.get('content-type')?.includes('application/json')
      return {
        url,
        status: response.status,
        headers: Object.fromEntries(response.headers),
        data: isJson ? parseOrKeep(`${answer}`) : answer.toString(responseType === 'blob' ? 'base64' : 'utf8'),
      }
    },
  }

  let launchLink: string | undefined
  const app: Pick<AppPlugin, 'minimizeApp'> & { takeLaunchLink(): Promise<string | undefined> } = {
    minimizeApp: async () => void (isHidden = true),
    async takeLaunchLink() {
      const link = launchLink
      launchLink = undefined
      return link
    },
  }
  // Pretends to be a Samsung phone, which loses the session cookie: the app has to send it itself.
  const device: Pick<DevicePlugin, 'getInfo'> = {
    getInfo: async () => ({
      manufacturer: 'Samsung',
      model: '',
      platform: 'android',
      operatingSystem: 'android',
      osVersion: '',
      isVirtual: true,
      webViewVersion: '',
    }),
  }
  let isOwnFinger = true
  let blockedSensor: 'Android' | 'iPhone' | undefined
  const unlockQuestions: ('fingerprint' | 'passcode')[] = []
  const biometry = {
    // Android reports the sensor as available even while it is blocked.
    checkBiometry: async () => ({
      isAvailable: blockedSensor !== 'iPhone',
      biometryType: 3,
      deviceIsSecure: true,
      code: blockedSensor === 'iPhone' ? 'biometryLockout' : '',
    }),
    async internalAuthenticate({ allowDeviceCredential }: AuthenticateOptions) {
      unlockQuestions.push(allowDeviceCredential ? 'passcode' : 'fingerprint')
      if (blockedSensor && !allowDeviceCredential) throw failure('Too many attempts.', 'biometryLockout')
      // The question stays open after a wrong finger, until the person cancels it.
      if (!isOwnFinger) throw failure('Cancel button was pressed', 'userCancel')
      blockedSensor = undefined
    },
  }
  const documents = new Set<string>()
  const uriOf = (path: string) => `file:///data/user/0/cn.dizi.app/cache/${encodeURIComponent(path)}`
  const filesystem: Pick<FilesystemPlugin, 'downloadFile' | 'getUri'> = {
    async downloadFile({ url, path, directory }) {
      // Below Android 11, the folders that all apps share need a permission that the app doesn't have.
      if (directory !== 'CACHE') throw failure('Missing the following permissions in AndroidManifest.xml')
      const { ok } = await fetch(url.replace(site, server))
      if (!ok) throw failure(`Error downloading file: ${url}`)
      documents.add(uriOf(path))
      return {}
    },
    getUri: async ({ path }) => ({ uri: uriOf(path) }),
  }
  const openedDocuments: string[] = []
  const fileViewer: Pick<FileViewerPlugin, 'openDocumentFromLocalPath'> = {
    async openDocumentFromLocalPath({ path }) {
      if (!documents.has(path)) throw failure('The file you are trying to open does not exist.', 'OS-PLUG-FLVW-0004')
      openedDocuments.push(decodeURIComponent(path.split('/').at(-1)!))
    },
  }
  let positioning: Positioning = 'precise'
  const wifi: Pick<CapacitorWifiPlugin, 'requestPermissions' | 'getWifiInfo'> = {
    requestPermissions: async () => ({ location: positioning === 'approximate' ? 'denied' : 'granted' }),
    getWifiInfo: async () => ({ ssid: 'Workshop', bssid: '02:00:5e:10:00:00', ip: '192.168.1.7' }),
  }
  let searchTime = 0
  const geolocation: Pick<GeolocationPlugin, 'getCurrentPosition' | 'checkPermissions'> = {
    async getCurrentPosition({ timeout = 10_000 } = {}) {
      await pause(Math.min(searchTime, timeout))
      if (searchTime > timeout) throw failure('Could not obtain location', 'OS-PLUG-GLOC-0010')
      if (positioning === 'off') throw failure('Request was denied', 'OS-PLUG-GLOC-0009')
      return {
        timestamp: Date.now(),
        coords: {
          latitude: 31.23,
          longitude: 121.47,
          accuracy: positioning === 'approximate' ? 2000 : 20,
        } as Position['coords'],
      }
    },
    async checkPermissions() {
      if (positioning === 'off') throw failure('Not enabled', 'OS-PLUG-GLOC-0007')
      return { location: positioning === 'approximate' ? 'denied' : 'granted', coarseLocation: 'granted' }
    },
  }
  const openedSettings: string[] = []
  const settings: Pick<NativeSettingsPlugin, 'open'> = {
    async open({ optionAndroid }) {
      openedSettings.push(optionAndroid)
      await leaveForAWhile()
      return { status: true }
    },
  }
  const sharedTexts: string[] = []
  const shareSheet: Pick<SharePlugin, 'share'> = {
    async share({ text, url }) {
      sharedTexts.push([text, url].filter(Boolean).join(' '))
      return {}
    },
  }
  const sharedPaths: (string | undefined)[] = []
  // The person always cancels the sign-in.
  const weChat: Pick<CapacitorWechatPlugin, 'isInstalled' | 'auth' | 'share'> = {
    isInstalled: async () => ({ installed: true }),
    share: async ({ miniProgramPath }) => void sharedPaths.push(miniProgramPath),
    auth: () => Promise.reject(new Error('User cancelled')),
  }
  const startScreen = { isShown: true }
  const splashScreen: Pick<SplashScreenPlugin, 'hide'> = { hide: async () => void (startScreen.isShown = false) }
  const orientation: Pick<ScreenOrientationPlugin, 'lock'> = { lock: async () => {} }
  const plugins: Record<string, object> = {
    App: app,
    BiometricAuthNative: biometry,
    CapacitorHttp: http,
    CapacitorUpdater: updater,
    CapacitorWechat: weChat,
    CapacitorWifi: wifi,
    Device: device,
    FileViewer: fileViewer,
    Filesystem: filesystem,
    Geolocation: geolocation,
    NativeSettings: settings,
    ScreenOrientation: orientation,
    Share: shareSheet,
    SplashScreen: splashScreen,
  }

  const context = await openContext(await openBrowser(), {
    permissions: ['geolocation'],
    geolocation: { latitude: 30.25, longitude: 120.16 },
  })
  await context.exposeFunction('callPlugin', async (plugin: string, method: string, options: object) => {
    try {
      const call = (plugins[plugin] as Record<string, (options: object) => Promise<unknown>>)[method]!
      return { success: true, data: rebuild(await call(rebuild(options))) }
    } catch (error) {
      const { message, code } = error as Error & { code?: string }
      return { success: false, error: { message, code } }
    }
  })
  const headers = Object.entries(plugins).map(([name, methods]) => ({
    name,
    methods: [
      { name: 'addListener', rtype: 'callback' },
      ...Object.keys(methods).map((method) => ({ name: method, rtype: 'promise' })),
    ],
  }))
  await context.addInitScript(`
    window.Capacitor = { Plugins: {}, PluginHeaders: ${JSON.stringify(headers)} }
    window.listeners = {}
    window.androidBridge = {
      async postMessage(message) {
        const { callbackId, pluginId, methodName, options } = JSON.parse(message)
        if (methodName === 'addListener') {
          listeners[options.eventName] = callbackId
          if (options.eventName !== 'appUrlOpen') return
          // The real plugin keeps the link that started the app until somebody listens.
          const { data: url } = await callPlugin('App', 'takeLaunchLink')
          return url && Capacitor.fromNative({ callbackId, pluginId, success: true, save: true, data: { url } })
        }
        Capacitor.fromNative({ callbackId, pluginId, ...(await callPlugin(pluginId, methodName, options)) })
      },
    }`)
  await context.addInitScript({ path: 'node_modules/@capacitor/android/capacitor/src/main/assets/native-bridge.js' })
  // Android turns what plugins get into JSON, but iPhones clone it, which fails for Vue's reactive objects.
  await context.addInitScript(`{
    const { toNative } = Capacitor
    Capacitor.toNative = (plugin, method, options, callback) => toNative(plugin, method, structuredClone(options), callback)
  }`)

  await context.route('https://localhost/**', async (route) => {
    const path = new URL(route.request().url()).pathname.slice(1)
    const file = /\.\w+$/.test(path) ? path : 'index.html'
    const body = bundles.get(current)![file]
    if (body) return route.fulfill({ body: Buffer.from(body), contentType: types[file.split('.').at(-1)!] })
    isScriptMissing ||= file.endsWith('.js')
    await route.fulfill({ status: 404 })
  })
  // The app's pages call the server from another origin: the browser checks the CORS headers of the real reply.
  await context.route(`${site}/**`, async (route) =>
    route.fulfill({ response: await route.fetch({ url: route.request().url().replace(site, server) }) }),
  )

  const page = await context.newPage()
  page.on('dialog', (question) => question.accept())
  /** Hides the app and shows it again, as if the person had used another app. */
  const leaveForAWhile = () =>
    page.evaluate(() => {
      for (const isHidden of [true, false]) {
        Object.defineProperty(document, 'hidden', { value: isHidden, configurable: true })
        document.dispatchEvent(new Event('visibilitychange'))
      }
    })
  await page.goto('https://localhost/')
  return {
    ...phoneWith(page),
    version: () => current.version,
    isHidden: () => isHidden,
    /** Paths of the mini program cards that were shared in WeChat. */
    sharedPaths,
    /** Names of the documents that the phone's own viewer has opened. */
    openedDocuments,
    /**
     * Sets who holds the phone: its owner ("own"), or somebody whose finger the sensor doesn't know, and who doesn't
     * know the passcode.
     */
    touch: (finger: 'own' | 'foreign') => (isOwnFinger = finger === 'own'),
    startScreen,
    /** Sections of the phone's settings that the app has opened. */
    openedSettings,
    /** Texts that other apps got through the phone's share sheet. */
    sharedTexts,
    setPositioning: (state: Positioning) => (positioning = state),
    /** Lets a proxy answer the next request to this path with a web page: the server never gets the request. */
    intercept: (path: string) => (interceptedPath = path),
    /** Lets the server answer the next request to this path, but loses the reply. */
    loseReply: (path: string) => (lostPath = path),
    /**
     * Blocks the fingerprint sensor until the passcode is entered, as after several wrong fingers, and reports this in the
     * way of Android or iPhones.
     */
    blockSensor: (system: 'Android' | 'iPhone') => (blockedSensor = system),
    /** Questions that the phone has asked to unlock payslips, from the first to the latest. */
    unlockQuestions,
    /**
     * Sets how many milliseconds the position plugin needs: `Infinity` on phones whose network blocks Google's services.
     */
    setSearchTime: (time: number) => (searchTime = time),
    /**
     * Ends the app, as Android does when it needs the memory, and starts it again: by a tap on its icon, or on a link to
     * one of its pages.
     */
    async restart(route?: string, hoursLater = 0) {
      launchLink = route && `${site}/${route}`
      await page.evaluate(() => sessionStorage.clear())
      await page.goto('about:blank')
      if (hoursLater) await page.clock.setSystemTime(Date.now() + hoursLater * 3_600_000)
      await page.goto('https://localhost/')
    },
    leaveForAWhile,
    /** Sends an event of the phone to the app, such as "backButton". */
    sendEvent: (event: string, data: object = {}) =>
      page.evaluate(
        ([event, data]) => {
          const { Capacitor, listeners } = window as any
          Capacitor.fromNative({ callbackId: listeners[event], success: true, save: true, data })
        },
        [event, data] as const,
      ),
  }
}

/** An error as plugins report it. */
const failure = (message: string, code?: string) => Object.assign(new Error(message), { code })

/** Copies what passes between pages and plugins as iPhones do: an object's fields get another order each time. */
function rebuild<Value>(value: Value): Value {
  if (!value || typeof value !== 'object') return value
  if (Array.isArray(value)) return value.map(rebuild) as Value
  const fields = Object.entries(value).map(([name, within]) => [name, rebuild(within)])
  return Object.fromEntries(fields.sort(() => Math.random() - 0.5)) as Value
}

/** The plugin returns a reply as text if it says that it is JSON but isn't. */
function parseOrKeep(reply: string) {
  try {
    return JSON.parse(reply)
  } catch {
    return reply
  }
}

function readFiles(folder: string): Files {
  if (!existsSync(folder)) throw new Error(`${folder} is missing`)
  const paths = readdirSync(folder, { recursive: true }) as string[]
  return Object.fromEntries(
    paths.filter((path) => /\.\w+$/.test(path)).map((path) => [path, readFileSync(join(folder, path))]),
  )
}

function asForm(parts: { key: string; value: string; contentType: string; fileName: string }[]) {
  const form = new FormData()
  for (const { key, value, contentType, fileName } of parts) {
    form.append(key, new File([Buffer.from(value, 'base64')], fileName, { type: contentType }))
  }
  return form
}
