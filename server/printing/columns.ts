import type { NoteWithColumnTitles } from './printedNote'

/**
 * Widths between the margins of A4 paper, in portrait and landscape format. All widths here are multiples of the usual
 * text size.
 */
const upright = 52
const sideways = 77
/** A table is printed in landscape format if its text would have to be smaller than this in portrait format. */
const smallestScale = 0.8

/** Space around the text of a table's cell, as a multiple of the text size. */
export const cellPadding = 0.4
/**
 * Least width of a column, unless its content is narrower. Titles and texts may wrap, but numbers must fit into one
 * line: the longest has 20 digits and signs, each 0.6 wide.
 */
const unbroken = { title: 4, text: 5, number: 12 }

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0)

/** Estimates the width of a letter. Fonts differ from one browser to the next. */
const widthOfLetter = (letter: string) => (/[,. ]/.test(letter) ? 0.3 : letter < '\u2e80' ? 0.6 : 1)
const widthOf = (text: string) => sum([...text].map(widthOfLetter))

/** Width of the widest line of a text. Measures only the first 100 letters: these already fill the paper. */
const widestLine = (text = '') => Math.min(upright, Math.max(...text.slice(0, 100).split('\n').map(widthOf)))

/**
 * How a table fits on paper: in portrait or landscape format, how much smaller than the other text it is written, and
 * which part of the width each column takes.
 */
export function fitTable({ titles, lines, numbers }: Pick<NoteWithColumnTitles, 'titles' | 'lines' | 'numbers'>) {
  const columns = titles.map((title) => {
    const isNumber = numbers.includes(title)
    const longest = lines.reduce((width, line) => Math.max(width, widestLine(line[title])), 0)
    const least = Math.max(
      Math.min(widthOf(title), unbroken.title),
      Math.min(longest, isNumber ? unbroken.number : unbroken.text),
    )
    // Longer texts get more of the width that is left.
    return { least: least + 0.1 + 2 * cellPadding, share: isNumber ? 0 : longest }
  })
  const needed = sum(columns.map(({ least }) => least))
  const isSideways = upright / needed < smallestScale
  const room = isSideways ? sideways : upright
  const scale = Math.min(1, room / needed)
  const perShare = (room - needed * scale) / (sum(columns.map(({ share }) => share)) || 1)
  return { isSideways, scale, widths: columns.map(({ least, share }) => (least * scale + share * perShare) / room) }
}
