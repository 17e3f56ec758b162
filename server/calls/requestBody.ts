import busboy from 'busboy'
import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { runInQueue } from './queues'

/**
 * Reads the fields of a request, or the file that it uploads. Returns undefined if the body is none that a page of the
 * app would send.
 */
export async function readBody(request: Request, caller: string): Promise<Record<string, unknown> | undefined> {
  try {
    if (request.headers.get('content-type')?.startsWith('multipart/form-data')) {
      return { file: await readFile(request) }
    }
    const text = (await request.text()) || '{}'
    if (text.length < 10_000) return parseBody(text)
    // Parsing a megabyte can take 0.2 s, during which the server does nothing else.
    return await runInQueue(caller, async () => parseBody(text))
  } catch {
    return undefined
  }
}

function parseBody(text: string) {
  if (hasTooManyParts(text)) return undefined
  const body: unknown = JSON.parse(text, text.includes('\\u') ? asStorable : undefined)
  return isObject(body) && !Array.isArray(body) && !isTooDeep(body) ? (body as Record<string, unknown>) : undefined
}

/**
 * Reads the first file of a form, whatever its field is called. Further files are ignored: thousands of them would keep
 * everybody waiting.
 */
async function readFile(request: Request) {
  let file: Promise<File> | undefined
  const form = busboy({ headers: Object.fromEntries(request.headers), limits: { files: 1, fields: 0 } })
  form.on('file', (_name, content, { filename }) => {
    file = buffer(content).then((bytes) => new File([bytes], filename ?? ''))
    // If the upload is cut off, `pipeline` below throws. Without this line, the file's own rejection would end the
    // server.
    file.catch(() => {})
  })
  await pipeline(Readable.fromWeb(request.body as Parameters<typeof Readable.fromWeb>[0]), form)
  return file
}

/**
 * True for more lists and objects than any form has: reading them would keep everybody waiting. Single values are read
 * much faster, and a large pay sheet has 200,000.
 */
function hasTooManyParts(text: string) {
  let parts = 0
  for (let index = 0; index < text.length && parts <= 100_000; index++) {
    if (text[index] === '{' || text[index] === '[') parts++
  }
  return parts > 100_000
}

const isObject = (value: unknown): value is object => !!value && typeof value === 'object'

/** True for more than 50 levels of nesting: no form has so many, and recursive functions would overflow the stack. */
const isTooDeep = (value: object, levels = 50): boolean =>
  !levels || Object.values(value).some((within) => isObject(within) && isTooDeep(within, levels - 1))

/**
 * Removes NUL characters and half emojis (lone surrogates): pasted text may contain them, but PostgreSQL refuses them.
 * JSON always writes them as "\u…", so `readBody` needn't search bodies without that.
 */
const asStorable = (_name: string, value: unknown) =>
  typeof value === 'string' ? value.replace(/\0|\p{Surrogate}/gu, '') : value
