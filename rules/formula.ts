type Token = number | string

/**
 * The value of a formula such as "单价×(数量+1)", its names standing for the given values.
 * NaN when it is malformed. A minus sign is understood at the very start, before a number or name.
 */
export function calculate(formula: string, values: Record<string, number> = {}) {
  const tokens = tokenise(formula, values)
  if (!tokens) return NaN
  if (tokens[0] === '-' && typeof tokens[1] === 'number') tokens.splice(0, 2, -tokens[1])

  const result = sum(tokens)
  return tokens.length ? NaN : result
}

function tokenise(formula: string, values: Record<string, number>) {
  const names = Object.entries(values)
    .map(([name, value]) => ({ name: withoutBlanks(name), value }))
    .filter(({ name }) => name)
    .sort((one, other) => other.name.length - one.name.length)
  const tokens: Token[] = []
  let rest = withoutBlanks(formula)
  while (rest) {
    const number = rest.match(/^(\d+(\.\d+)?|\.\d+)/)?.[0] ?? ''
    const named = names.find(({ name }) => rest.startsWith(name))
    if (named && named.name.length >= number.length) {
      tokens.push(named.value)
      rest = rest.slice(named.name.length)
    } else if (number) {
      tokens.push(Number(number))
      rest = rest.slice(number.length)
    } else if ('+-*/×÷()'.includes(rest[0])) {
      tokens.push(rest[0])
      rest = rest.slice(1)
    } else {
      return undefined
    }
  }
  return tokens
}

function withoutBlanks(text: string) {
  return text.replace(/\s/g, '')
}

// Each of these takes what it reads off the front of the tokens.

function sum(tokens: Token[]) {
  let result = product(tokens)
  while (tokens[0] === '+' || tokens[0] === '-') {
    result = tokens.shift() === '+' ? result + product(tokens) : result - product(tokens)
  }
  return result
}

function product(tokens: Token[]) {
  let result = operand(tokens)
  while (['*', '×', '/', '÷'].includes(tokens[0] as string)) {
    const multiplies = ['*', '×'].includes(tokens.shift() as string)
    result = multiplies ? result * operand(tokens) : result / operand(tokens)
  }
  return result
}

function operand(tokens: Token[]): number {
  const token = tokens.shift()
  if (typeof token === 'number') return token
  if (token !== '(') return NaN
  const result = sum(tokens)
  return tokens.shift() === ')' ? result : NaN
}
