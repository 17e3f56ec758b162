import { FilterXSS } from 'xss'

const plainTags = [
  'article blockquote center div footer header hr p pre section',
  'h1 h2 h3 h4 h5 h6',
  'dd dl dt li ol ul',
  'caption col colgroup table tbody tfoot thead tr',
  'a b big br button cite code del em font i ins kbd mark s samp small span strike strong sub sup tt u var',
].flatMap((tags) => tags.split(' '))

const properties = 'background-color color font-size font-style font-weight line-height text-align text-decoration'

const cleaner = new FilterXSS({
  whiteList: {
    ...Object.fromEntries(plainTags.map((tag) => [tag, ['style']])),
    td: ['style', 'colspan', 'rowspan'],
    th: ['style', 'colspan', 'rowspan'],
    // A check list is an ordinary one with marks.
    ul: ['style', 'data-type'],
    li: ['style', 'data-type', 'data-checked'],
    img: ['src', 'alt', 'style'],
    video: ['src', 'poster', 'controls'],
    source: ['src'],
  },
  // Nothing here can leave the text's own box or cover the app.
  css: { whiteList: Object.fromEntries(properties.split(' ').map((property) => [property, true])) },
  stripIgnoreTag: true,
  stripIgnoreTagBody: ['script', 'style'],
  onIgnoreTagAttr: (_tag, name, value) => (name === 'class' && value === 'hide' ? 'class="hide"' : undefined),
})

/** Formatted text as people write it, without anything that could run or reach beyond it. */
export function cleanHtml(html: string) {
  const isNoTag = /<(?![a-z/!])/gi
  return cleaner.process(html.replace(isNoTag, '&lt;'))
}
