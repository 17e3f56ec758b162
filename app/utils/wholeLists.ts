/**
 * Tells whether a list of this length is rendered as a whole, and not only near the screen: at a computer, people copy
 * lists, search them with Ctrl+F and print them. Phones would freeze while they render hundreds of rows.
 */
export const isRenderedWhole = (rowCount: number) =>
  rowCount > 0 && rowCount <= 300 && matchMedia('(pointer: fine)').matches
