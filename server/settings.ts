import { readFileSync } from 'node:fs'
import { parseEnv } from 'node:util'

const file = parseEnv(readFileSync(process.env.SETTINGS_FILE ?? 'settings.env', 'utf8')) as Record<string, string>
const setting = (name: string) => process.env[name] ?? file[name] ?? ''

/** Each is described in settings.env. */
export const settings = {
  publicUrl: setting('PUBLIC_URL').replace(/\/+$/, ''),
  timeZone: setting('TIME_ZONE') || 'Asia/Shanghai',
  demoUserId: setting('DEMO_USER_ID'),
  demoPassword: setting('DEMO_PASSWORD'),
  wechat: {
    phone: { appId: setting('WECHAT_PHONE_APP_ID'), secret: setting('WECHAT_PHONE_APP_SECRET') },
    web: { appId: setting('WECHAT_WEB_APP_ID'), secret: setting('WECHAT_WEB_APP_SECRET') },
  },
  dataFolder: process.env.DATA_DIR || 'data',
  databaseUrl: process.env.DATABASE_URL ?? '',
  host: process.env.HOST || '127.0.0.1',
  port: Number(process.env.PORT || 8080),
}

process.env.TZ = settings.timeZone
