const letters = ['A', 'B', 'C', 'D', 'E'] as const
type Letter = (typeof letters)[number]

export interface ExamQuestion extends Partial<Record<Letter, string>> {
  question: string
  /** Whether one answer is right or several. */
  one_many: 'one' | 'many'
  /** Letters of the right answers, such as "AC". */
  answer: string
}

/** Reads questions ("## …") with their answers ("- [x] right", "- [ ] wrong"). */
export function parseExam(path: string, text: string): ExamQuestion[] {
  return text
    .split(/^## /m)
    .slice(1)
    .map((part) => {
      const question = part.split('\n', 1)[0]!.trim()
      const answers = [...part.matchAll(/^- \[([ x])\] (.+)$/gm)].map(([, mark, text]) => ({
        isRight: mark === 'x',
        text,
      }))
      const answer = letters.filter((_, index) => answers[index]?.isRight).join('')
      if (!answer || answers.length < 2 || answers.length > letters.length) {
        throw new Error(`${path}: "${question}" needs 2 to ${letters.length} answers, one of them marked [x]`)
      }
      const options = Object.fromEntries(answers.map(({ text }, index) => [letters[index], text]))
      return { question, one_many: answer.length > 1 ? 'many' : 'one', answer, ...options }
    })
}
