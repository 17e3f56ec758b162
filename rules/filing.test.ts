/*
 * Checks the shape and variety of generated share passwords.
 */
import { expect, test } from 'vitest'
import { createSharePassword } from './filing'

test('share passwords are four random letters or digits', () => {
  const passwords = Array.from({ length: 50 }, createSharePassword)
  for (const password of passwords) expect(password).toMatch(/^[a-z0-9]{4}$/)
  // Chance repeats among the 50 are tolerated.
  expect(new Set(passwords).size).toBeGreaterThan(40)
})
