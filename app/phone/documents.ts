import { FileViewer } from '@capacitor/file-viewer'
import { Directory, Filesystem } from '@capacitor/filesystem'
import { whileBusy } from '../shell/busy'
import { tell } from '../shell/dialogs'
import { loadFileName } from './http'

/** Downloads a document and opens it in the phone's own viewer. Only `addressOnServer` tells the document's name. */
export async function openDocument(address: string, addressOnServer: string) {
  let step = `下载文件出错:${address},`
  try {
    const path = await whileBusy('下载中...', async () => {
      // Some proxies refuse the HEAD request for the name: `download` then takes the one in the address.
      const name = await loadFileName(addressOnServer).catch(() => undefined)
      return download(address, name)
    })
    step = '打开文件出错:'
    await whileBusy('打开中...', () => FileViewer.openDocumentFromLocalPath({ path }))
  } catch (error) {
    const { code, message } = error as { code?: string; message: string }
    tell(step + JSON.stringify({ code, message }))
  }
}

async function download(address: string, name = new URL(address).pathname.split('/').at(-1)!) {
  // Phones refuse names of more than 255 bytes, and a Chinese character takes three.
  const path = name.replace(/[\\/:*?"<>|]/g, '_').replace(/^(.{60}).+(\.\w+)$/u, '$1$2')
  const file = { directory: Directory.Cache, path }
  // This method is deprecated, but below Android 11, its successor `FileTransfer.downloadFile` demands access to the
  // phone's whole storage.
  await Filesystem.downloadFile({ ...file, url: address, connectTimeout: 60_000, readTimeout: 60_000 })
  return (await Filesystem.getUri(file)).uri
}
