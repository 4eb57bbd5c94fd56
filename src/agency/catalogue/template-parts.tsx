/*
 * Small pieces shared by the template dialogs and lists.
 */
import { requiredText } from '@/shared/forms/schemas'
import { StatusBadge } from '@/ui/badge'

export const statusBadge = ({ is_enabled }: { is_enabled: boolean }) =>
  is_enabled ? <StatusBadge tone="success">On</StatusBadge> : <StatusBadge>Off</StatusBadge>

export const optionalLabel = (label: string) => (
  <>
    {label} <span className="font-normal text-ink-faint">(optional)</span>
  </>
)

/**
 * One letter or digit anywhere is enough: 'A & B' passes, while '&' is not blank but still fails.
 */
export const templateName = (whenBlank: string) =>
  requiredText(whenBlank).regex(/[a-z0-9]/i, 'The name needs at least one letter or number.')
