import sanitize from 'sanitize-html'
import { refuse } from './refusal'

const plainTags = [
  'article blockquote center div footer header hr p pre section',
  'h1 h2 h3 h4 h5 h6',
  'dd dl dt li ol ul',
  'caption col colgroup table tbody td tfoot th thead tr',
  'a b big br button cite code del em font i ins kbd mark s samp small span strike strong sub sup tt u var',
].flatMap((tags) => tags.split(' '))

const properties =
  'background-color color font-size font-style font-weight line-height text-align text-decoration white-space'
const harmless = /^[^\\/()]*$|^rgba?\([\d., %]*\)$/

/** Greatest depth of nested HTML elements. Real texts never reach it, and each level slows the parser down. */
const maxLevels = 100

/** Removes from HTML everything that could run scripts, load other pages or cover the app. */
export function cleanHtml(html: string) {
  let levels = 0
  return sanitize(html, {
    allowedTags: [...plainTags, 'img', 'video', 'source'],
    allowedAttributes: {
      '*': ['style'],
      ol: ['start'],
      td: ['colspan', 'rowspan'],
      th: ['colspan', 'rowspan'],
      // The editor marks check lists with these attributes.
      ul: ['data-type'],
      li: ['data-type', 'data-checked'],
      img: ['src', 'alt'],
      video: ['src', 'poster', 'controls'],
      source: ['src'],
    },
    allowedClasses: { '*': ['hide'] },
    // These styles can't move content out of its own box.
    allowedStyles: { '*': Object.fromEntries(properties.split(' ').map((property) => [property, [harmless]])) },
    allowedSchemes: ['http', 'https'],
    transformTags: {
      ol: (tagName, { start = '', ...attribs }) => ({
        tagName,
        attribs: /^\d{1,9}$/.test(start) ? { ...attribs, start } : attribs,
      }),
    },
    onOpenTag() {
      if (++levels > maxLevels) refuse('图文排版的层次太多，请简化后再保存')
    },
    onCloseTag: () => void levels--,
  })
}
