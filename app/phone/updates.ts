import appPackage from '@/rules/appPackage.json'
import { whileBusy } from '../shell/busy'
import { confirm, tell } from '../shell/dialogs'
import { prepareReload, unsavedAnywhere } from '../shell/stack'
import { isPhoneApp, siteAddress } from './platform'

const folder = `${siteAddress}/appUpgrade`
const packageAddress = `${folder}/${appPackage.id}.wgt`

/** The newest update on the server: a package with the app's web files. */
interface Published {
  jsVersion?: unknown
  /** Oldest version from the app store that has the plugins which the update needs. */
  minVersion?: string
  sessionKey?: string
  checksum?: string
}

export interface Versions {
  installed: string
  /** Version of the update on the server; "" if there is none. */
  published: string
  /** Whether the update is newer than the installed version, and this phone can install it. */
  isNewer: boolean
  /** Whether the person must first install a newer app from the store. */
  needsStore: boolean
  proof: Pick<Published, 'sessionKey' | 'checksum'>
}

/** Compares the installed version with the update on the server. Without a connection, only `installed` is known. */
export async function loadVersions(): Promise<Versions> {
  const {
    jsVersion,
    minVersion = '',
    ...proof
  } = await fetch(`${folder}/appVersion.txt?timestamp=${Date.now()}`)
    .then((response) => response.json() as Promise<Published>)
    .catch((): Published => ({}))
  const published = /^\d{8}$/.test(String(jsVersion)) ? String(jsVersion) : ''
  // Browsers always run the server's version.
  const { installed, native } = isPhoneApp
    ? await versionsOnPhone()
    : { installed: published || appPackage.version, native: minVersion }
  const isNewer = published > installed
  const needsStore = isNewer && native < minVersion
  return { installed, published, isNewer: isNewer && !needsStore, needsStore, proof }
}

async function versionsOnPhone() {
  const { CapacitorUpdater } = await import('@capgo/capacitor-updater')
  const { bundle, native } = await CapacitorUpdater.current()
  return { installed: bundle.id === 'builtin' ? native : bundle.version, native }
}

/**
 * Installs the update, says whether that succeeded, and restarts the app. Asks first if unsaved input would be lost. If
 * the update's signature is wrong, the phone refuses it and keeps the installed version.
 */
export async function installUpdate({ published, proof }: Versions) {
  const unsaved = unsavedAnywhere()
  if (unsaved && !(await confirm(`${unsaved}，确定要升级吗?`, '升级'))) return
  const { CapacitorUpdater } = await import('@capgo/capacitor-updater')
  const failure = await whileBusy('下载中...', async () => {
    if (!(await isPackageThere())) return '下载wgt失败！'
    try {
      await CapacitorUpdater.next(
        await CapacitorUpdater.download({ url: packageAddress, version: published, ...proof }),
      )
    } catch (error) {
      if (!(await isPackageThere())) return '下载wgt失败！'
      const { code = '', message } = error as { code?: string; message: string }
      return `安装wgt文件失败[${code}]：${message}`
    }
  })
  await tell(failure ?? '应用资源更新完成！', { title: '' })
  if (failure) return
  prepareReload()
  await CapacitorUpdater.reload()
}

const isPackageThere = () =>
  fetch(packageAddress, { method: 'HEAD' }).then(
    ({ status }) => status === 200,
    () => false,
  )
