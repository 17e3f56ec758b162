import { expect, test } from 'vitest'
import { fileKind, fullPicture, isFileTooLarge, smallPicture } from './files'

test.each([
  ['IMG_0001.JPG', 'picture'],
  ['https://files/a.png@!wh200', 'picture'],
  ['/code?id=7&type=.jpg', 'picture'],
  ['/files/a.jpeg?expires=1.5', 'picture'],
  ['合同.PDF', 'document'],
  ['photo.jpg.pdf', 'document'],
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

test('a small picture leads back to the full one', () => {
  expect(smallPicture('/a@!b.jpg')).toBe('/a@!b.jpg@!wh200')
  expect(fullPicture('/a@!b.jpg@!wh200')).toBe('/a@!b.jpg')
  expect(fullPicture('/a.jpg')).toBe('/a.jpg')
  expect(smallPicture('')).toBe('')
})
