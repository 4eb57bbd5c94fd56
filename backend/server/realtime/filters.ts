/**
 * Compiles a filter text such as `amount=gt.100` into a column and a predicate on rows. Operands
 * stay text; only the ordering operators turn them into numbers, when the row's value is one.
 */
export type Test = (row: Record<string, unknown>) => boolean

const order = (value: unknown, operand: string) => {
  // Text compares by code unit: as strings '9' comes after '10', as numbers before it.
  const [left, right] = typeof value === 'number' ? [value, Number(operand)] : [String(value), operand]
  return left < right ? -1 : left > right ? 1 : 0
}

const OPERATORS: Record<string, (value: unknown, operand: string) => boolean> = {
  eq: (value, operand) => String(value) === operand,
  neq: (value, operand) => String(value) !== operand,
  lt: (value, operand) => order(value, operand) < 0,
  lte: (value, operand) => order(value, operand) <= 0,
  gt: (value, operand) => order(value, operand) > 0,
  gte: (value, operand) => order(value, operand) >= 0,
  in: (value, operand) =>
    operand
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
  const [, column, name = '', operand = ''] = text.match(/^(\w+)=(\w+)\.(.*)$/s) ?? []
  // Own keys only, so that a name like `constructor` finds nothing.
  const compare = Object.hasOwn(OPERATORS, name) ? OPERATORS[name] : undefined
  if (!column || !compare) return null
  return {
    column,
    // A missing or null column passes no test, not even `neq`.
    test: (row) => row[column] !== null && row[column] !== undefined && compare(row[column], operand),
  }
}
