/** Tells whoever started this in one line why it can't go on. */
export function endWith(error: Error, introduction = ''): never {
  console.error(introduction + reasonInWords(error))
  process.exit(1)
}

/** Why the system or the database refused. */
export function reasonInWords(error: Error) {
  // What the database says is the cause of the library's error, and a refused connection has a code alone.
  const { message, code, path } = (error.cause ?? error) as NodeJS.ErrnoException
  const isDiskFull = ['ENOSPC', 'EDQUOT', '53100'].includes(code ?? '')
  if (isDiskFull) return `磁盘已满${path ? `（${path}）` : ''}`
  if (code === 'EACCES' && path) return `没有权限使用 ${path}。它可能属于其他帐号，可用 chown -R 改正`
  return message || code
}
