/** Removes blanks and invisible characters, so that "张 伟" equals "张伟". */
export const bare = (text: string) =>
  text.normalize('NFKC').replace(/[\s\p{Control}\p{Default_Ignorable_Code_Point}]/gu, '')

/** Makes a person's names comparable: the dot in "阿迪力·买买提" is typed in several ways. */
export const comparableName = (name: string) => bare(name).replace(/[.•‧∙⋅・]/g, '·')

const bracketPairs = ['()', '（）', '(）', '（)']

/** Returns a text with every kind of brackets that people type: "云栖(西湖)", "云栖（西湖）" and mixtures of both. */
export const bracketVariants = (text: string) => [
  ...new Set([text, ...bracketPairs.map(([open, close]) => text.replace(/[(（]/g, open!).replace(/[)）]/g, close!))]),
]

export function countEach(texts: readonly string[]) {
  const counts = new Map<string, number>()
  for (const text of texts) counts.set(text, (counts.get(text) ?? 0) + 1)
  return counts
}
