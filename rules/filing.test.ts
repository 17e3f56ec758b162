import { expect, test } from 'vitest'
import { createSharePassword } from './filing'

test('share passwords are four letters or digits, drawn anew each time', () => {
  const passwords = Array.from({ length: 50 }, createSharePassword)
  for (const password of passwords) expect(password).toMatch(/^[a-z0-9]{4}$/)
  expect(new Set(passwords).size).toBeGreaterThan(40)
})
