// Reports features that the built app uses, packages included, but the oldest phones lack. The build translates newer
// syntax, and `polyfilled` adds missing functions; for all else, find another way or check whether the phone has it.
import css from '@eslint/css'
import { polyfilled } from './oldestPhones.mjs'
import { builtins, featuresOf, platformObjects } from './phoneFeatures.mjs'

const harmless = new Set([
  // Features that packages only use after checking that the phone has them.
  ...['MathMLElement', 'caretPositionFromPoint', 'connection', 'dispose', 'getBattery', 'getComposedRanges'],
  ...['navigation', 'orientation', 'oscpu', 'permissions', 'share', 'startViewTransition', 'trustedTypes'],
  // Packages have functions of their own with these names, which the check would report by mistake.
  ...['getHTML', 'parseHTML', 'show', 'union'],
  ...polyfilled.map((name) => name.split('.').at(-1)),
])

const lackingIn = (subject) => featuresOf(subject).filter(({ name, isKnown }) => !isKnown && !harmless.has(name))

const globals = [platformObjects, platformObjects.Window].flatMap(lackingIn).map(({ name }) => name)

const { Document: document, Navigator: navigator, Crypto: crypto, Screen: screen } = platformObjects
const propertiesOfGlobals = [
  ...Object.entries(platformObjects).flatMap(([object, subject]) =>
    // Includes all functions of built-ins such as `Promise`: the compatibility data doesn't say which are static.
    lackingIn(subject).flatMap(({ name, isStatic }) =>
      isStatic || object in builtins ? { object, property: name } : [],
    ),
  ),
  ...Object.entries({ document, navigator, crypto, screen }).flatMap(([object, subject]) =>
    lackingIn(subject).map(({ name }) => ({ object, property: name })),
  ),
]

/**
 * Names that at least one object on the oldest phones has, such as "close": they have `window.close`, but not
 * `dialog.close`. The check sees only the name of a method, not its object, so it can't report these.
 */
const known = new Set(
  Object.values(platformObjects)
    .flatMap(featuresOf)
    .flatMap(({ name, isKnown }) => (isKnown ? name : [])),
)
const owners = [
  ...['AbortSignal', 'Array', 'Blob', 'Document', 'Element', 'Event', 'HTMLDialogElement', 'HTMLElement'],
  ...['Map', 'Node', 'Response', 'Set', 'String', 'Uint8Array'],
]
const methods = new Set(
  owners.flatMap((owner) => lackingIn(platformObjects[owner])).flatMap(({ name }) => (known.has(name) ? [] : name)),
)
const lackingMethods = {
  create: (context) => ({
    'CallExpression > MemberExpression.callee'({ property }) {
      if (methods.has(property.name)) context.report({ node: property, message: `'${property.name}' is missing` })
    },
  }),
}

export default [
  {
    files: ['**/*.js'],
    ignores: ['**/filled-in-*'],
    linterOptions: { noInlineConfig: true },
    languageOptions: { globals: { window: 'readonly', self: 'readonly' } },
    plugins: { phones: { rules: { 'lacking-methods': lackingMethods } } },
    rules: {
      'phones/lacking-methods': 'error',
      'no-restricted-globals': ['error', { globals: [...new Set(globals)], checkGlobalObject: true }],
      'no-restricted-properties': ['error', ...propertiesOfGlobals],
      // Finds regular expressions with lookbehind, which the oldest phones lack. The build turns them into calls of
      // `RegExp`, so they would fail only when such a call runs.
      'no-restricted-syntax': [
        'error',
        ...['Literal[value=/\\(\\?<[=!]/]', 'TemplateElement[value.raw=/\\(\\?<[=!]/]'].map((selector) => ({
          selector,
          message: 'No pattern looks back',
        })),
      ],
    },
  },
  {
    files: ['**/*.css'],
    plugins: { css },
    language: 'css/css',
    languageOptions: { tolerant: true },
    rules: {
      'css/use-baseline': [
        'error',
        {
          // Allows CSS that all browsers supported when iOS 15 was new. The exceptions below do no harm: phones that
          // lack them show a plainer page, or understand the prefixed name that the build adds.
          available: 2021,
          allowProperties: [
            ...['backface-visibility', 'contain', 'contain-intrinsic-height', 'content-visibility'],
            ...['forced-color-adjust', 'outline', 'overscroll-behavior', 'page', 'print-color-adjust', 'resize'],
            ...['scroll-snap-type', 'scrollbar-width', 'user-select', 'zoom'],
          ],
          allowAtRules: ['page'],
          allowMediaConditions: ['forced-colors'],
          allowPropertyValues: {
            'align-content': ['start'],
            'mix-blend-mode': ['plus-lighter'],
            'overflow-wrap': ['anywhere'],
            'word-break': ['break-word'],
          },
          allowSelectors: ['focus-visible', 'has', 'selection'],
        },
      ],
    },
  },
]
