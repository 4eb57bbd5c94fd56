/** Why something comes back, as staff record it and shoppers choose it. */
export const RETURN_REASONS = [
  { value: 'damaged', label: 'Arrived damaged' },
  { value: 'defective', label: 'Defective / not working' },
  { value: 'wrong_item', label: 'Wrong item received' },
  { value: 'not_as_described', label: 'Not as described' },
  { value: 'wrong_size', label: 'Wrong size / fit' },
  { value: 'no_longer_needed', label: 'No longer needed' },
  { value: 'arrived_late', label: 'Arrived too late' },
  { value: 'other', label: 'Other (please describe)' },
]

export interface ReturnReason {
  reason_code: string
  reason_description: string
}

/**
 * Only “other” needs words of its own, and spaces do not count: “other” with a blank description
 * fails, “damaged” with an empty one passes.
 */
export const isExplained = ({ reason_code, reason_description }: ReturnReason): boolean =>
  reason_code !== 'other' || reason_description.trim() !== ''
/**
 * The error for a reason that fails `isExplained`. `path` ties it to the description, so that it
 * can show at that field instead of for the form as a whole.
 */
export const NOT_EXPLAINED = {
  path: ['reason_description'],
  message: 'A description is required when the reason is "Other".',
}
