import type { ConfirmOptions } from '@/ui/confirm-dialog'

/** What is asked before a standing rule goes, from the agency's defaults or from one store. */
export const removeRuleQuestion = (message: string): ConfirmOptions => ({
  title: 'Remove this rule?',
  message,
  confirmLabel: 'Remove',
  tone: 'danger',
  undo: null,
})
