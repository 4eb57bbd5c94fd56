import { humanizeSnakeCase } from '@/foundation/text/words'

/** How staff may have taken a payment that they record by hand: the books take it into the bank, or as cash. */
export const RECORDED_METHODS = [
  { value: 'bank', label: 'Bank transfer' },
  { value: 'cash', label: 'Cash' },
]

export const recordedMethodLabel = (method: string) =>
  RECORDED_METHODS.find(({ value }) => value === method)?.label ?? humanizeSnakeCase(method)
