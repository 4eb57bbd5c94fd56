export type Test = (row: Record<string, unknown>) => boolean

const order = (value: unknown, wanted: string) => {
  const [left, right] = typeof value === 'number' ? [value, Number(wanted)] : [String(value), wanted]
  return left < right ? -1 : left > right ? 1 : 0
}

const OPERATORS: Record<string, (value: unknown, wanted: string) => boolean> = {
  eq: (value, wanted) => String(value) === wanted,
  neq: (value, wanted) => String(value) !== wanted,
  lt: (value, wanted) => order(value, wanted) < 0,
  lte: (value, wanted) => order(value, wanted) <= 0,
  gt: (value, wanted) => order(value, wanted) > 0,
  gte: (value, wanted) => order(value, wanted) >= 0,
  in: (value, wanted) =>
    wanted
      .replace(/^\(|\)$/g, '')
      .split(',')
      .includes(String(value)),
}

export interface Filter {
  column: string
  test: Test
}

/** Reads a filter of the form column=operator.value; null when it is none that is understood. */
export function readFilter(text: string): Filter | null {
  const [, column, name = '', wanted = ''] = text.match(/^(\w+)=(\w+)\.(.*)$/s) ?? []
  const fits = Object.hasOwn(OPERATORS, name) ? OPERATORS[name] : undefined
  if (!column || !fits) return null
  return {
    column,
    test: (row) => row[column] !== null && row[column] !== undefined && fits(row[column], wanted),
  }
}
