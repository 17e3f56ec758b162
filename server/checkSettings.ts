type Check = [name: string, isRight: (text: string) => boolean, example: string]

const like = (pattern: RegExp) => (text: string) => pattern.test(text)
const isAddress = like(/^https?:\/\/\S+$/i)

/** Settings that keep the server from starting if they are wrong. */
const needed: Check[] = [
  ['PUBLIC_URL', like(/^https?:\/\/[^/\s]+\/*$/i), 'https://dizi.example.com'],
  ['TIME_ZONE', isTimeZone, 'Asia/Shanghai'],
  ['PORT', (text) => Number(text) >= 0 && Number(text) < 65_536 && Number.isInteger(Number(text)), '8080'],
  ['DEMO_USER_ID', like(/^\d+$/), '100001'],
  ['DATABASE_URL', isDatabase, 'postgres://dizi:password@localhost/dizi'],
]

/** Settings for single features, such as maps: if they are wrong, the server still starts. */
const others: Check[] = [
  ['DEMO', like(/^(on|off)$/), 'on'],
  ['STAFF_USER_IDS', like(/^[\d,\s]+$/), '100002,100003'],
  ['WECHAT_MINI_PROGRAMS', like(/^(\s*\w+=\w+\s*(,|$))+$/), 'crm=gh_0123456789ab,vip=gh_ba9876543210'],
  ['OSS_HOST', isAddress, 'https://files.example.com'],
  ['OSS_REGION', like(/^(?!oss-)[a-z]+(-[a-z0-9]+)+$/), 'cn-hangzhou'],
  ['TEXT_MESSAGE_URL', isAddress, 'https://messages.example.com/send'],
  ['NOTICE_URL', isAddress, 'https://notices.example.com/send'],
  ['PRINTER_URL', isAddress, 'https://printers.example.com/print'],
  ['MAP_SERVICE_URL', isAddress, 'https://maps.example.com/around'],
  ['MAP_TILE_URL', like(/\{x\}/), 'https://maps.example.com/{z}/{x}/{y}.png'],
]

const together = [
  ...['PHONE', 'WEB', 'INSIDE', 'SHOP', 'OFFICE'].map((app) => [`WECHAT_${app}_APP_ID`, `WECHAT_${app}_APP_SECRET`]),
  ['OSS_HOST', 'OSS_ACCESS_ID', 'OSS_ACCESS_SECRET'],
]

/** Also accepts the path of a socket, and an address without a host, because the database driver does. */
function isDatabase(text: string) {
  return /^(\/|socket:|[\w+.-]+:\/\/)/.test(text) && URL.canParse(text.replace('@/', '@localhost/'), 'postgres://base')
}

/** Also accepts short forms such as CST-8, which the system and PostgreSQL know, but `Intl` doesn't. */
function isTimeZone(name: string) {
  try {
    return !!new Intl.DateTimeFormat('zh', { timeZone: name })
  } catch {
    return /^[a-z]{3,}[+-]?\d/i.test(name)
  }
}

/** Prints all mistakes in the settings. Ends the process if the server can't start with them. */
export function checkSettings(setting: (name: string) => string) {
  // The messages don't quote the setting's value, which may contain a password.
  const mistakesIn = (checks: Check[]) =>
    checks
      .filter(([name, isRight]) => setting(name) && !isRight(setting(name)))
      .map(([name, , example]) => `设置 ${name} 不正确，请改成类似 ${example} 的值`)
  const halves = together.filter(
    (names) => names.some((name) => setting(name)) && !names.every((name) => setting(name)),
  )

  const mistakes = mistakesIn(needed)
  const lines = [...mistakes, ...mistakesIn(others), ...halves.map((names) => `设置 ${names.join('、')} 必须同时填写`)]
  for (const line of lines) console.error(line)
  if (mistakes.length) process.exit(1)
}
