/**
 * Whether this is WeChat's own browser on a phone, not on a computer. Declared outside `platform.ts`, which the first page
 * loads.
 */
export const isPhoneWeChat = /Mobile.*MicroMessenger/.test(navigator.userAgent)
