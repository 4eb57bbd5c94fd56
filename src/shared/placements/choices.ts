import { humanizeSnakeCase } from '@/foundation/backend/backend-errors'

/** A stored value as a label: "merchant_set" reads "Merchant set". */
export const wordsOf = (value: string) =>
  humanizeSnakeCase(value).replace(/^./, (letter) => letter.toUpperCase())

export const choicesOf = <Value extends string>(
  values: readonly Value[],
  labelOf: (value: Value) => string = wordsOf,
) => values.map((value) => ({ value, label: labelOf(value) }))
