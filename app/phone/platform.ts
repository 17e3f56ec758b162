/**
 * Whether this is the build for the phone app. Plugins are loaded by `import()` behind this constant, so that
 * browsers never load them.
 */
export const isPhoneApp = import.meta.env.MODE === 'phone'

/** iPhones open the app's own pages under a scheme of their own. */
export const isOnIphone = isPhoneApp && window.location.protocol === 'capacitor:'

/** The server's address, under which the app is also to be found in a browser. */
export const siteAddress: string = import.meta.env.VITE_SITE_ADDRESS || window.location.origin

/** The platform's name, as documents that are printed for the screen ask for it. */
export const platform = isOnIphone ? 'ios' : isPhoneApp ? 'android' : 'web'
