/*
 * Prints a document by calling the endpoint behind its address within this server and sending the
 * answer's bytes to the printer. The printer must be one of the team's.
 */
import * as v from 'valibot'
import { printerIdsOf } from '../../../rules/printers'
import { outsideTransaction, saved } from '../../calls/endpoint'
import { findEndpoint } from '../../calls/endpoints'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { printDocument } from '../../external/printers'
import { refuse } from '../../calls/refusal'

/** Prints a document: `url` is its address on this server. Refuses documents that the caller may not open. */
export const printToYmPrinter = outsideTransaction(
  anyMember,
  {
    url: v.pipe(fields.requiredText('单据', 1000), v.startsWith('/', '单据不存在')),
    ymPrinterId: fields.requiredText('打印机'),
  },
  async ({ answerOf, call, team }, { url, ymPrinterId }) => {
    if (!printerIdsOf(team).includes(ymPrinterId)) refuse('团队没有绑定这台打印机')
    // URL only parses absolute addresses, hence the host, which is dropped again below.
    const { pathname, search, searchParams } = new URL(`http://localhost${url}`)
    const { endpoint, projectId } = findEndpoint(pathname) ?? {}
    // An unknown path has no endpoint and ends here, too. Insisting on GET keeps printing from
    // running a command.
    if (endpoint?.method !== 'GET') refuse('单据不存在')
    const document = await answerOf(endpoint, { ...call, projectId }, Object.fromEntries(searchParams))
    // Endpoints that answer with plain data instead of a Response have nothing to print.
    if (!(document instanceof Response) || !document.ok) refuse('单据不存在')
    const type = document.headers.get('content-type') ?? ''
    await printDocument(
      ymPrinterId,
      { address: pathname + search, type, bytes: await document.arrayBuffer() },
      call.isLocal,
    )
    return saved(null, '已发送到打印机')
  },
)
