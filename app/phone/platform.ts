/**
 * Whether this is the build for the phone app. Plugins are loaded by `import()` behind this constant, so that
 * browsers never load them.
 */
export const isPhoneApp = import.meta.env.MODE === 'phone'

/** On iPhones, the app's pages have addresses with `capacitor:`. */
export const isOnIphone = isPhoneApp && window.location.protocol === 'capacitor:'

/** Address of the server, where the app can also be opened in a browser. */
export const siteAddress: string = import.meta.env.VITE_SITE_ADDRESS || window.location.origin

/** Name of the platform, for the address of a print preview. */
export const platform = isOnIphone ? 'ios' : isPhoneApp ? 'android' : 'web'
