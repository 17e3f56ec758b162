import { CapacitorHttp, type HttpHeaders, type HttpOptions } from '@capacitor/core'
import { Device } from '@capacitor/device'
import { getValue } from '../utils/localstore'
import { siteAddress } from './platform'

/**
 * Posts a request from the phone app, with the phone's own HTTP client, which also stores the session cookie. If there
 * is a `file`, sends only that, without `body`.
 *
 * Passes JSON to the phone and back as text. iPhones change the order of an object's fields: the server would take a
 * repeated form for a changed one.
 */
export async function post(path: string, body: object, file?: File) {
  const { headers, ...content } = file ? await asForm(file) : asJson(body)
  // Capacitor parses replies of the type `application/json`.
  const { data } = await send(path, 'POST', { ...content, headers: { ...headers, Accept: 'text/json' } })
  return typeof data === 'string' ? JSON.parse(data) : data
}

/**
 * Loads a file from the server, in the phone app only. Like `post`, sends the session cookie, for files that need a
 * signed-in person.
 */
export async function loadFile(path: string) {
  const { data, headers } = await send(path, 'GET', { responseType: 'blob' })
  const type = readHeader(headers, 'content-type')
  // CapacitorHttp parses JSON replies even if a blob was requested.
  if (typeof data !== 'string') return new Blob([JSON.stringify(data)], { type })
  return new Blob([Uint8Array.from(atob(data.replace(/\s/g, '')), (byte) => byte.charCodeAt(0))], { type })
}

/** Loads the name under which the server lets people save a file. Returns undefined if it has none. */
export async function loadFileName(address: string) {
  const { pathname, search } = new URL(address)
  const { headers } = await send(pathname + search, 'HEAD', {})
  const [, name] = /filename\*=UTF-8''(.+)/.exec(readHeader(headers, 'content-disposition')) ?? []
  return name && decodeURIComponent(name)
}

const readHeader = (headers: HttpHeaders, wanted: string) =>
  Object.entries(headers).find(([name]) => name.toLowerCase() === wanted)?.[1] ?? ''

const manufacturer = Device.getInfo().then((device) => device.manufacturer.toLowerCase())

async function send(path: string, method: string, { headers, ...options }: Omit<HttpOptions, 'url'>) {
  // Phones of these two makers lose the session cookie: send the session id that the app has stored.
  const session = ['vivo', 'samsung'].includes(await manufacturer) && getValue<string>('', 'sessionId')
  const response = await CapacitorHttp.request({
    url: siteAddress + path,
    method,
    headers: { ...headers, apptype: 'weixin', ...(session && { Cookie: `ASP.NET_SessionId=${session}` }) },
    connectTimeout: 60_000,
    readTimeout: 60_000,
    ...options,
  })
  if (response.status !== 200) throw new Error(`HTTP ${response.status}`)
  return response
}

const asJson = (body: object) => ({
  headers: { 'Content-Type': 'application/json' },
  data: JSON.stringify(body),
})

async function asForm(file: File): Promise<Omit<HttpOptions, 'url'>> {
  const value = await new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve((reader.result as string).split(',')[1]!)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
  const fileName = encodeURIComponent(file.name)
  return {
    headers: { 'Content-Type': 'multipart/form-data' },
    dataType: 'formData',
    data: [{ type: 'base64File', key: 'file', value, contentType: file.type, fileName }],
  }
}
