/** Tells whoever started this in one line why it can't go on. */
export function endWith(error: Error, introduction = ''): never {
  // What the database says is the cause of the library's error, and a refused connection has a code alone.
  const { message, code } = (error.cause ?? error) as NodeJS.ErrnoException
  console.error(introduction + (message || code))
  process.exit(1)
}
