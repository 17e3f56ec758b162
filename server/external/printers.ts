import { refuse } from '../calls/refusal'
import { settings } from '../settings'
import { NoAnswer, postSigned } from './signedPost'
import { mayStandIn, simulateSending } from './standIns'
import { logFailure } from '../log'

/**
 * Registers a printer with the cloud printing gateway, by the key on its nameplate. Refuses the API call if that fails.
 */
export const bindPrinter = (printerId: string, printerKey: string, isLocalRequest: boolean) =>
  sendToGateway({ action: 'bind', printerId, printerKey }, '绑定', isLocalRequest)

interface PrintedDocument {
  /** The document's address on this server. */
  address: string
  type: string
  bytes: ArrayBuffer
}

/** Hands a document to the gateway for printing. Refuses the API call if that fails. */
export const printDocument = (printerId: string, { address, type, bytes }: PrintedDocument, isLocalRequest: boolean) =>
  sendToGateway(
    { action: 'print', printerId, type, document: Buffer.from(bytes).toString('base64') },
    '打印的单据',
    isLocalRequest,
    address,
  )

async function sendToGateway(
  message: { printerId: string } & Record<string, string>,
  inWords: string,
  isLocal: boolean,
  address?: string,
) {
  const gateway = settings.printers
  if (!gateway.address) {
    if (!isLocal || !mayStandIn()) refuse('服务器尚未设置云打印服务')
    return simulateSending('云打印机', message.printerId, inWords, address)
  }
  await postSigned(gateway, message).catch((error) => {
    logFailure('cloud printing failed; check PRINTER_URL and PRINTER_SECRET', error)
    // The person should look before they print everything twice.
    if (error instanceof NoAnswer) refuse('云打印服务没有回应，但可能已经收到，请先看看打印机')
    refuse('云打印服务没有接受，请检查打印机后再试')
  })
}
