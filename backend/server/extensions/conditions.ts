import { RunFailure } from './run-context.ts'

const TOKEN = /"[^"]*"|'[^']*'|[<>=!]=|&&|\|\||-?\w+(?:\.\w+)*|\S/g
const PATH = /^[a-z_]\w*(\.\w+)*$/i
const WORDS = new Map<string, unknown>([
  ['true', true],
  ['false', false],
  ['null', null],
])

const numberOf = (value: unknown) => (value === null || value === '' ? Number.NaN : Number(value))
const isEqual = (left: unknown, right: unknown) =>
  typeof left === 'number' || typeof right === 'number' ? numberOf(left) === numberOf(right) : left === right

const COMPARISONS = new Map<string, (left: unknown, right: unknown) => boolean>([
  ['==', isEqual],
  ['!=', (left, right) => !isEqual(left, right)],
  ['>', (left, right) => numberOf(left) > numberOf(right)],
  ['>=', (left, right) => numberOf(left) >= numberOf(right)],
  ['<', (left, right) => numberOf(left) < numberOf(right)],
  ['<=', (left, right) => numberOf(left) <= numberOf(right)],
  [
    'contains',
    (left, right) =>
      Array.isArray(left) ? left.includes(right) : String(left ?? '').includes(String(right)),
  ],
])

/** The value at a dotted path, or null. Only own properties count. */
export function valueAt(scope: unknown, path: string): unknown {
  return path
    .split('.')
    .reduce<unknown>(
      (value, key) =>
        typeof value === 'object' && value !== null && Object.hasOwn(value, key)
          ? (Reflect.get(value, key) ?? null)
          : null,
      scope,
    )
}

/** Evaluates comparisons joined by `and` and `or`. It reads the whole text, so any scope shows a syntax error. */
export function holds(condition: string, scope: unknown): boolean {
  const tokens: string[] = condition.match(TOKEN) ?? []
  const unreadable = () => new RunFailure(`The condition "${condition}" can't be read.`)
  const take = (...words: string[]) => words.includes(tokens[0] ?? '') && tokens.shift()

  function operand(): unknown {
    const token = tokens.shift() ?? ''
    if (token === '(') {
      const value = either()
      if (!take(')')) throw unreadable()
      return value
    }
    if (/^(["']).*\1$/s.test(token)) return token.slice(1, -1)
    if (/^-?\d+(\.\d+)?$/.test(token)) return Number(token)
    if (WORDS.has(token)) return WORDS.get(token)
    if (PATH.test(token)) return valueAt(scope, token)
    throw unreadable()
  }
  function comparison(): boolean {
    if (take('not', '!')) return !comparison()
    const firstOperand = operand()
    const compare = COMPARISONS.get(take(...COMPARISONS.keys()) || '')
    return compare ? compare(firstOperand, operand()) : Boolean(firstOperand)
  }
  function both(): boolean {
    let result = comparison()
    while (take('and', '&&')) result = comparison() && result
    return result
  }
  function either(): boolean {
    let result = both()
    while (take('or', '||')) result = both() || result
    return result
  }
  const result = either()
  if (tokens.length) throw unreadable()
  return result
}
