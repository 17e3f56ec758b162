const levels = [
  { from: 90, name: '优秀' },
  { from: 80, name: '良好' },
  { from: 60, name: '及格' },
  { from: 0, name: '不及格' },
]

/** Grade, such as "良好", for an exam's score of 0 to 100. */
export function examLevel(score: number) {
  return levels.find(({ from }) => score >= from)!.name
}
