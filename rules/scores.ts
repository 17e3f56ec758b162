const levels = [
  { from: 90, name: '优秀' },
  { from: 80, name: '良好' },
  { from: 60, name: '及格' },
  { from: 0, name: '不及格' },
]

/** The level that an exam's score of 0 to 100 reaches. */
export function examLevel(score: number) {
  return levels.find(({ from }) => score >= from)!.name
}
