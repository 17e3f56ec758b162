/** Shortens a text to `most` characters. Leaves out an emoji at the limit, because half of it would be garbled. */
export const beginningOf = (text: string, most: number) =>
  text.slice(0, new Intl.Segmenter().segment(text).containing(most)?.index)
