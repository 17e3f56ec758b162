/** A document for printing. Facts and columns without any values are left out. */
export interface PrintedNote {
  teamName: string
  title: string
  /**
   * Facts above the table, by their labels. The first is the document's number, which further pages and the name of a
   * saved PDF repeat.
   */
  head: Facts
  /** Rows of the table, each value under the title of its column. */
  lines: readonly Facts[]
  /** Columns that are aligned on the right. */
  numbers: readonly string[]
  /** Facts below the table, such as totals. */
  foot: Facts
  /** Pictures at the end of the document. */
  pictures?: readonly PrintedPicture[]
}
export type Facts = Readonly<Record<string, string>>

/** Title and number of a document: "报价单 BJ202701010001". Browsers name a saved PDF after it. */
export const nameOfNote = ({ title, head }: PrintedNote) => [title, ...Object.values(head).slice(0, 1)].join(' ')

export interface PrintedPicture {
  /** Line above the picture. */
  caption: string
  /** The picture as a JPEG file, or the parts of a long picture, from top to bottom. None if only the caption is printed. */
  parts: readonly Buffer[]
  /** Greatest height of each part on paper, in points. */
  height: number
}

export type NoteWithColumnTitles = PrintedNote & { titles: readonly string[] }
