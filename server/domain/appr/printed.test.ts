/*
 * Checks both printed outputs of an application, the web page and the PDF, through requests to a
 * test server. The test uploads files, hands them to a draft, then deletes one from the disk, so
 * that one picture is readable while the others are lost or damaged. Both outputs must give the
 * same captions in the same order and contain exactly one picture.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import PDFDocument from 'pdfkit'
import sharp from 'sharp'
import { afterEach, expect, test, vi } from 'vitest'
import { settings } from '../../settings'
import { openSampleTeam } from '../../testing/server'

const { testServer, lin, teamId } = await openSampleTeam('appr')
afterEach(() => vi.restoreAllMocks())

async function upload(fileName: string, content: Buffer) {
  // The first call returns form fields that must accompany the content in the second one. Its
  // result also serves as the file's entry in an application's fileList.
  const file = (await lin('/ossUpload/getSignature', { teamId, fileName, fileSize: content.length })).obj
  const body = new FormData()
  for (const [name, value] of Object.entries<string>(file.formFields)) body.append(name, value)
  body.append('file', new Blob([new Uint8Array(content)]))
  expect((await testServer.server.request('/files', { method: 'POST', body })).status).toBe(200)
  return file
}

test('a printed application shows its pictures, and names the files that it can’t show', async () => {
  const photo = await sharp({ create: { width: 30, height: 20, channels: 3, background: 'teal' } })
    .jpeg()
    .toBuffer()
  const lost = await upload('面粉.jpg', photo)
  const damaged = Buffer.from('damaged')
  const fileList = [
    lost,
    await upload('收据.jpg', photo),
    await upload('糖.png', damaged),
    await upload('茶.HEIC', damaged),
  ]
  const { list: forms } = (await lin('/appr/form/getList', { teamId })).obj
  const { formId } = forms.find(({ formName }: { formName: string }) => formName === '用章')
  const { mainList: fields } = (await lin('/appr/form/getInfo', { formId })).obj
  const { fieldId } = fields.find(({ fieldType }: { fieldType: string }) => fieldType === '文件框')
  // The lost file is used twice, as the value of a field and as an attachment, so it must also
  // appear twice among the captions.
  const application = { teamId, formId, ifDraft: 'Y', mainList: [{ fieldId, value: lost.fileId }], fileList }
  const { applyId } = (await lin('/appr/apply/create', application)).obj
  // Deleted only now, so that the application still refers to a file that was really stored.
  rmSync(join(settings.dataFolder, 'files', teamId, lost.fileId))

  const print = (platform: string) => {
    const headers = { cookie: `ASP.NET_SessionId=${lin.session}` }
    return testServer.server.request(`/appr/apply/printNote?applyId=${applyId}&platform=${platform}`, { headers })
  }
  // A field holds just a file id, so the first caption has no file name. The third belongs to
  // "收据.jpg", the one picture that is drawn, which needs no name.
  const captions = [
    '文件：（未能打印）',
    '附件：面粉.jpg（未能打印）',
    '附件：',
    '附件：糖.png（未能打印）',
    '附件：茶.HEIC（未能打印）',
  ]
  const page = await (await print('web')).text()
  expect(Array.from(page.matchAll(/<figcaption>(.*?)</g), ([, caption]) => caption)).toEqual(captions)
  expect(page.match(/<img/g)).toHaveLength(1)

  // These spies still call the real methods, so the PDF is really drawn.
  const texts = vi.spyOn(PDFDocument.prototype as PDFKit.PDFDocument, 'text')
  const images = vi.spyOn(PDFDocument.prototype as PDFKit.PDFDocument, 'image')
  await print('')
  // Captions are the last texts drawn, after those of the note itself.
  expect(texts.mock.calls.map(([text]) => text).slice(-5)).toEqual(captions)
  expect(images).toHaveBeenCalledOnce()
})
