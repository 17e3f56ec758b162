import { createRequire } from 'node:module'
import { oldestPhones } from './oldestPhones.mjs'

const {
  api,
  javascript: { builtins },
} = createRequire(import.meta.url)('@mdn/browser-compat-data')
export { builtins }

/**
 * Objects of JavaScript and of browsers, such as `Array` and `Navigator`, with the versions that support their
 * features.
 */
export const platformObjects = { ...api, ...builtins }

const isSupported = (oldest, versions) =>
  [versions]
    .flat()
    .some(
      ({ version_added: since, version_removed: until, flags }) =>
        !flags && isBy(oldest, since) && !isBy(oldest, until),
    )
// In the compatibility data, "≤37" means that version 37 or an earlier one brought the feature.
const isBy = (oldest, version) => parseFloat(`${version}`.replace('≤', '')) <= oldest

/**
 * Returns the features of an object in `platformObjects`, such as the method `at` of `Array`. `isKnown` says whether
 * the oldest phones have the feature.
 */
export const featuresOf = (subject) =>
  Object.entries(subject)
    .filter(([, feature]) => feature.__compat)
    .map(
      ([
        name,
        {
          __compat: { support },
        },
      ]) => ({
        name: name.replace('_static', ''),
        isStatic: name.endsWith('_static'),
        isKnown:
          isSupported(oldestPhones.android, support.webview_android) &&
          isSupported(oldestPhones.ios, support.safari_ios),
      }),
    )
