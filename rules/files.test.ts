/*
 * Checks that file kinds and the size limit are judged correctly, and that thumbnail addresses can
 * be turned back into full ones.
 */
import { expect, test } from 'vitest'
import { fileKind, fullPictureAddress, isFileTooLarge, thumbnailAddress } from './files'

// The whole text is tried before the part ahead of "?": "type=.jpg" counts at once, while
// "expires=1.5" ends in "5", so ".jpeg" is found second.
test.each([
  ['IMG_0001.JPG', 'picture'],
  ['https://files/a.png@!wh200', 'picture'],
  ['https://bucket/a.png?x-oss-process=style/wh200', 'picture'],
  ['/code?id=7&type=.jpg', 'picture'],
  ['/files/a.jpeg?expires=1.5', 'picture'],
  ['合同.PDF', 'pdf'],
  ['photo.jpg.docx', 'word'],
  ['a.mp4', 'video'],
  ['IMG_0002.MOV', 'video'],
  ['a.mp3', 'sound'],
  ['a.txt', 'text'],
  ['photo.jpg.zip', 'other'],
  ['pdf', 'other'],
  ['', 'other'],
])('%s is a %s', (name, kind) => expect(fileKind(name)).toBe(kind))

test('files are refused from 20,000,000 bytes on', () => {
  expect([isFileTooLarge(19_999_999), isFileTooLarge(20_000_000)]).toEqual([false, true])
})

const name = `${'0a'.repeat(16)}.jpg`

test.each([
  ['/a@!b.jpg', '@!wh200'],
  [`https://dizi.example/files/7/${name}`, '@!wh200'],
  [`https://bucket.example/7/${name}`, '?x-oss-process=style/wh200'],
])('the thumbnail of %s ends with %s and leads back to the full picture', (address, ending) => {
  expect(thumbnailAddress(address)).toBe(address + ending)
  expect(fullPictureAddress(address + ending)).toBe(address)
  // "/a@!b.jpg" stays whole because only word characters may follow "@!" up to the end, and ".jpg"
  // has a dot.
  expect(fullPictureAddress(address)).toBe(address)
})

test('an empty address has no thumbnail', () => {
  expect(thumbnailAddress('')).toBe('')
})
