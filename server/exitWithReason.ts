/** Ends the process with one line that says why. */
export function exitWithReason(error: Error, introduction = ''): never {
  console.error(introduction + reasonInWords(error))
  process.exit(1)
}

/** The reason of an error from the system or the database, in plain words. */
export function reasonInWords(error: Error) {
  // Drizzle's message only quotes the query. The database's error, in `cause`, says what went wrong.
  const { message, code, path } = (error.cause ?? error) as NodeJS.ErrnoException
  const isDiskFull = ['ENOSPC', 'EDQUOT', '53100'].includes(code ?? '')
  if (isDiskFull) return `磁盘已满${path ? `（${path}）` : ''}，请腾出空间`
  if (code === 'EACCES' && path) return `没有权限使用 ${path}。如果它属于其他帐号，请用 chown -R 把它交给运行服务的帐号`
  // The error of a refused connection has no message.
  return message || code
}
