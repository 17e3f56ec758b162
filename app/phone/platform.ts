/**
 * Whether this is the build for the phone app. Import plugins dynamically, and only if this is true: browsers then
 * never load them.
 */
export const isPhoneApp = import.meta.env.MODE === 'phone'

/** Whether this is the phone app on an iPhone: there, page addresses begin with `capacitor:`. */
export const isIphoneApp = isPhoneApp && window.location.protocol === 'capacitor:'

/**
 * Whether this is an iPhone, in the phone app or a browser. Browsers on iPads say "iPad" or "Macintosh"; the phone app
 * runs there as on an iPhone.
 */
export const isIphone = navigator.userAgent.includes('iPhone')

/** Whether this is WeChat's own browser on a phone, not on a computer. */
export const isPhoneWeChat = /Mobile.*MicroMessenger/.test(navigator.userAgent)

/** Address of the server. Browsers open the app there, so links that people share begin with it. */
export const siteAddress: string = import.meta.env.VITE_SITE_ADDRESS || window.location.origin

/** Name of the platform. Print previews send it, so that the server returns the document as HTML instead of a PDF. */
export const platform = isIphoneApp ? 'ios' : isPhoneApp ? 'android' : 'web'
