type Figures = readonly (string | number)[]

/**
 * Measures one item after the other and prints a table: each item's name when it begins, its figures when they are
 * known.
 */
export async function measureAndPrint<Item extends { name: string }>(
  title: string,
  columns: readonly string[],
  items: readonly Item[],
  measure: (item: Item) => Promise<Figures>,
) {
  const width = Math.max(title.length, ...items.map(({ name }) => name.length))
  const write = (count: string, name: string) => process.stdout.write(`${count.padStart(9)}  ${name.padEnd(width)}`)
  const finish = (figures: Figures) =>
    console.log(figures.map((figure, column) => `  ${String(figure).padStart(columns[column]!.length)}`).join(''))
  write('', title)
  finish(columns)
  for (const [index, item] of items.entries()) {
    write(`${index + 1}/${items.length}`, item.name)
    finish(await measure(item))
  }
}
