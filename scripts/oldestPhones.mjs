/** The oldest phones that the app works on, by the version of Android's WebView and of iOS. */
export const oldestPhones = { android: 90, ios: 15 }

/** For the build: a WebView is as old as the Chrome of its number. */
export const oldestBrowsers = [`chrome${oldestPhones.android}`, `ios${oldestPhones.ios}`]

/**
 * Functions that some of these phones lack. They get them before the app starts; all others load nothing of it. Typed
 * arrays go without.
 */
export const polyfilled = [
  'Array.prototype.at',
  'Array.prototype.findLast',
  'Array.prototype.findLastIndex',
  'Array.prototype.toReversed',
  'Array.prototype.toSorted',
  'Array.prototype.toSpliced',
  'Object.hasOwn',
  'String.prototype.at',
]
