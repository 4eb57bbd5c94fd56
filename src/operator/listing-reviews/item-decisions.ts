export const CUSTOM_REASON_VALUE = '__custom__'

export interface ReasonChoice {
  /** A preset's label, `CUSTOM_REASON_VALUE`, or empty. */
  reasonPreset: string
  reasonCustom: string
}

export interface PendingItemDecision extends ReasonChoice {
  decision: 'approved' | 'rejected'
}

export const isTyped = ({ reasonPreset }: ReasonChoice) => ['', CUSTOM_REASON_VALUE].includes(reasonPreset)

export const resolveItemReason = (choice: ReasonChoice) =>
  isTyped(choice) ? choice.reasonCustom.trim() : choice.reasonPreset

/** A product that was rejected before starts out rejected, for the same reason. */
export const firstDecision = (item: {
  status: string | null
  reason: string | null
}): PendingItemDecision => ({
  decision: item.status === 'rejected' ? 'rejected' : 'approved',
  reasonPreset: item.reason ? CUSTOM_REASON_VALUE : '',
  reasonCustom: item.reason ?? '',
})
