interface Formula {
  /** Names of the fields that the formula uses, without blanks. */
  names: ReadonlySet<string>
  /** Calculates the result; `valueOf` returns the value for each name. */
  valueFor(valueOf: ValueOf): number
}
type ValueOf = (name: string) => number
type Term = Formula['valueFor']
type Token = Term | string

/**
 * Parses a formula such as "单价×(数量+1)", which can then be calculated for any values; returns undefined if it is
 * malformed. It may begin with "-" and a number or name, but "2*-3" is malformed.
 */
export function parseFormula(text: string, known: Iterable<string>): Formula | undefined {
  const names = new Set<string>()
  const tokens = tokenise(withoutSpaces(text), [...known].map(withoutSpaces), names)
  if (!tokens) return
  const [first, second] = tokens
  if (first === '-' && typeof second === 'function') tokens.splice(0, 2, (valueOf) => -second(valueOf))
  // Reversed, because taking tokens off the end of an array is fast, however long it is.
  tokens.reverse()
  const valueFor = sum(tokens)
  return valueFor && !tokens.length ? { names, valueFor } : undefined
}

/** Calculates a formula; returns NaN if it is malformed. */
export const calculateFormula = (formula: string, values: Record<string, number> = {}) => {
  const byName = new Map(Object.entries(values).map(([name, value]) => [withoutSpaces(name), value]))
  return parseFormula(formula, byName.keys())?.valueFor((name) => byName.get(name)!) ?? NaN
}

export const withoutSpaces = (text: string) => text.replace(/\s/g, '')

/** Signs as Chinese keyboards type them, and their usual form. */
const narrowSigns: Readonly<Record<string, string>> = {
  '＋': '+',
  '－': '-',
  '＊': '*',
  '／': '/',
  '（': '(',
  '）': ')',
}

function tokenise(text: string, known: readonly string[], names: Set<string>) {
  const longestFirst = known.filter(Boolean).sort((one, other) => other.length - one.length)
  const name = new RegExp(longestFirst.map(escape).join('|') || '(?!)', 'y')
  const number = /\d+(\.\d+)?|\.\d+/y
  const tokens: Token[] = []
  let position = 0
  const match = (pattern: RegExp) => {
    pattern.lastIndex = position
    return pattern.exec(text)?.[0] ?? ''
  }
  while (position < text.length) {
    const [named, digits] = [match(name), match(number)]
    if (named && named.length >= digits.length) {
      names.add(named)
      tokens.push((valueOf) => valueOf(named))
    } else if (digits) {
      tokens.push(() => Number(digits))
    } else {
      const sign = narrowSigns[text[position]!] ?? text[position]!
      if (!'+-*/×÷()'.includes(sign)) return
      tokens.push(sign)
    }
    position += Math.max(named.length, digits.length, 1)
  }
  return tokens
}

const escape = (text: string) => text.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&')

// Parser functions take their tokens off the end of the array, and return undefined if the formula is malformed.

const sum = (tokens: Token[]) => chain(tokens, product, { '+': (a, b) => a + b, '-': (a, b) => a - b })

const product = (tokens: Token[]) =>
  chain(tokens, operand, { '*': times, '×': times, '/': (a, b) => a / b, '÷': (a, b) => a / b })

const times = (a: number, b: number) => a * b

function chain(
  tokens: Token[],
  part: (tokens: Token[]) => Term | undefined,
  operations: Record<string, (one: number, other: number) => number>,
): Term | undefined {
  const first = part(tokens)
  const rest: { operation: (one: number, other: number) => number; term: Term }[] = []
  while (typeof tokens.at(-1) === 'string' && Object.hasOwn(operations, tokens.at(-1) as string)) {
    const operation = operations[tokens.pop() as string]!
    const term = part(tokens)
    if (!term) return
    rest.push({ operation, term })
  }
  return (
    first &&
    ((valueOf) => rest.reduce((result, { operation, term }) => operation(result, term(valueOf)), first(valueOf)))
  )
}

function operand(tokens: Token[]): Term | undefined {
  const token = tokens.pop()
  if (typeof token === 'function') return token
  if (token !== '(') return
  const inner = sum(tokens)
  return tokens.pop() === ')' ? inner : undefined
}
