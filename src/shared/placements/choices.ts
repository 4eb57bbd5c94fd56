import { capitalize, humanizeSnakeCase } from '@/foundation/text/words'

/** A stored value as a label: "merchant_set" reads "Merchant set". */
export const wordsOf = (value: string) => capitalize(humanizeSnakeCase(value))

export const choicesOf = <Value extends string>(
  values: readonly Value[],
  labelOf: (value: Value) => string = wordsOf,
) => values.map((value) => ({ value, label: labelOf(value) }))
