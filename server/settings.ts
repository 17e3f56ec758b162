/*
 * Gathers the server's settings in one object while the module loads. Most values come through
 * `setting`; the data folder, database, host and port are taken from the environment alone. Where
 * a default follows `||`, it also replaces an empty value: an empty TIME_ZONE becomes
 * Asia/Shanghai, whereas an empty DEMO_PASSWORD stays empty. The check and the time zone come
 * last, once the object is complete.
 */
import { checkSettings } from './checkSettings'
import { readSettings } from './readSettings.mjs'

/**
 * The files are read once, here, so a change to them needs a restart. A setting that no source has
 * gives an empty string, which is why the code below can call `replace`, `split` and `match`
 * without a test.
 */
const setting = readSettings()

/** Default for DEMO, which older settings files lack. There, an empty DEMO_USER_ID or DEMO_PASSWORD closes the demo. */
const usualDemo = ['DEMO_USER_ID', 'DEMO_PASSWORD'].every((name) => setting(name, 'usual')) ? 'on' : 'off'

/** settings.env describes each setting. */
export const settings = {
  publicUrl: setting('PUBLIC_URL').replace(/\/+$/, ''),
  timeZone: setting('TIME_ZONE') || 'Asia/Shanghai',
  demo: {
    isOpen: (setting('DEMO') || usualDemo) === 'on',
    userId: setting('DEMO_USER_ID') || '100001',
    password: setting('DEMO_PASSWORD'),
  },
  staffUserIds: setting('STAFF_USER_IDS').split(/[,\s]+/),
  wechat: {
    phone: { appId: setting('WECHAT_PHONE_APP_ID'), secret: setting('WECHAT_PHONE_APP_SECRET') },
    web: { appId: setting('WECHAT_WEB_APP_ID'), secret: setting('WECHAT_WEB_APP_SECRET') },
    inside: { appId: setting('WECHAT_INSIDE_APP_ID'), secret: setting('WECHAT_INSIDE_APP_SECRET') },
    shop: { appId: setting('WECHAT_SHOP_APP_ID'), secret: setting('WECHAT_SHOP_APP_SECRET') },
    office: { appId: setting('WECHAT_OFFICE_APP_ID'), secret: setting('WECHAT_OFFICE_APP_SECRET') },
  },
  customerService: {
    token: setting('WECHAT_SERVICE_TOKEN'),
    /**
     * Names of mini programs by the "original id" that WeChat gives them, such as "gh_0123456789ab". A name is a
     * product's id or another word, such as "office".
     */
    miniPrograms: Object.fromEntries(
      setting('WECHAT_MINI_PROGRAMS')
        .split(',')
        .map((pair) => pair.trim().split('=').reverse()),
    ) as Record<string, string | undefined>,
  },
  storage: {
    host: setting('OSS_HOST').replace(/\/+$/, ''),
    accessId: setting('OSS_ACCESS_ID'),
    accessSecret: setting('OSS_ACCESS_SECRET'),
    region: setting('OSS_REGION'),
  },
  textMessages: { address: setting('TEXT_MESSAGE_URL'), secret: setting('TEXT_MESSAGE_SECRET') },
  notices: { address: setting('NOTICE_URL'), secret: setting('NOTICE_SECRET') },
  printers: { address: setting('PRINTER_URL'), secret: setting('PRINTER_SECRET') },
  inventoryKey: setting('INVENTORY_KEY'),
  maps: {
    serviceAddress: setting('MAP_SERVICE_URL'),
    serviceKey: setting('MAP_SERVICE_KEY'),
    tileAddress: setting('MAP_TILE_URL'),
  },
  phoneApp: {
    id: setting('PHONE_APP_ID'),
    appleTeamId: setting('APPLE_TEAM_ID'),
    androidCertificates: setting('ANDROID_CERTIFICATES').match(/[^,\s]+/g) ?? [],
  },
  dataFolder: process.env.DATA_DIR || 'data',
  databaseUrl: process.env.DATABASE_URL ?? '',
  host: process.env.HOST || '127.0.0.1',
  port: Number(process.env.PORT || 8080),
}

// Gets the lookup function instead of the finished object, and so sees the values as they were
// written, before defaults and trimming.
checkSettings(setting)
// Node takes its local time from TZ, so dates follow the configured zone wherever the server
// stands. This replaces a TZ that the environment already had.
process.env.TZ = settings.timeZone
