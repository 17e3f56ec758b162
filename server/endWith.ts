/** Tells whoever started this in one line why it can't go on. */
export function endWith(error: Error, introduction = ''): never {
  console.error(introduction + reasonInWords(error))
  process.exit(1)
}

/** Why the system or the database refused. */
export function reasonInWords(error: Error) {
  // The library's error has the database's own message as its cause. A refused connection only has a code.
  const { message, code, path } = (error.cause ?? error) as NodeJS.ErrnoException
  const isDiskFull = ['ENOSPC', 'EDQUOT', '53100'].includes(code ?? '')
  if (isDiskFull) return `磁盘已满${path ? `（${path}）` : ''}`
  if (code === 'EACCES' && path) return `没有权限使用 ${path}。它可能属于其他帐号，可用 chown -R 改正`
  return message || code
}
