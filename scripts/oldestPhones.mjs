/** The oldest phones that the app works on, by the version of Android's WebView and of iOS. */
export const oldestPhones = { android: 90, ios: 15 }

/** Targets of the build: a WebView has the features of the Chrome with the same number. */
export const oldestBrowsers = [`chrome${oldestPhones.android}`, `ios${oldestPhones.ios}`]

/**
 * Functions with polyfills for phones that lack them. Typed arrays aren't covered: `new Uint8Array(2).at(-1)` fails on
 * the oldest phones.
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
