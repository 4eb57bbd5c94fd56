import type { Test } from './parse.ts'

const OPERATORS: Record<string, string> = {
  eq: '=',
  neq: '<>',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  like: 'like',
  ilike: 'ilike',
  isdistinct: 'is distinct from',
  cs: '@>',
  cd: '<@',
  ov: '&&',
  sl: '<<',
  sr: '>>',
  nxr: '&<',
  nxl: '&>',
  adj: '-|-',
}
export const PATTERNS = new Set(['like', 'ilike', 'typed'])
const LISTS = new Set(['cs', 'cd', 'ov'])
const STATES: Record<string, string> = {
  null: 'is null',
  not_null: 'is not null',
  true: 'is true',
  false: 'is false',
  unknown: 'is unknown',
}

const arrayText = (values: string[]) =>
  `{${values.map((value) => `"${value.replace(/[\\"]/g, '\\$&')}"`).join(',')}}`

/** The most values that a filter compares each row with. */
export const valueCount = ({ operator, value, list, each }: Test): number =>
  each || LISTS.has(operator) ? value.split(',').length : list.length

/** One filter as SQL, null where there is no such filter; `parameter` makes one of a value. */
export function comparison(
  subject: string,
  type: string,
  { operator, value, list, each }: Test,
  parameter: (text: string, type?: string) => string,
): string | null {
  // A subselect is parsed once; a bare cast would be parsed again for every row.
  const asConstant = (text: string, as: string) => `(select ${parameter(text, as)})::${as}`
  if (operator === 'in') return `${subject} = any(${asConstant(arrayText(list), `${type}[]`)})`
  if (operator === 'is') {
    const state = value.toLowerCase()
    return Object.hasOwn(STATES, state) ? `${subject} ${STATES[state]}` : null
  }
  // Our own: "joao" finds João.
  if (operator === 'typed' && !each)
    return `app.like_typed(${subject}, ${parameter(value.replaceAll('*', '%'))})`
  const sign = Object.hasOwn(OPERATORS, operator) ? OPERATORS[operator] : undefined
  if (!sign) return null
  if (PATTERNS.has(operator)) {
    const pattern = value.replaceAll('*', '%')
    return each
      ? `${subject} ${sign} ${each}(${asConstant(pattern, 'text[]')})`
      : `${subject} ${sign} ${parameter(pattern)}`
  }
  if (each) return `${subject} ${sign} ${each}(${asConstant(value, `${type}[]`)})`
  // Lists kept as JSON answer to the filters of lists as well.
  if (type === 'jsonb' && operator === 'ov') return `${subject} ?| ${asConstant(value, 'text[]')}`
  if (type === 'jsonb' && (operator === 'cs' || operator === 'cd') && /^\{(?!\s*["}])/.test(value)) {
    return `${subject} ${sign} (select to_jsonb(${parameter(value, 'text[]')}))`
  }
  if (type === 'jsonb' || type.endsWith('[]')) return `${subject} ${sign} ${asConstant(value, type)}`
  return `${subject} ${sign} ${parameter(value, type)}`
}
