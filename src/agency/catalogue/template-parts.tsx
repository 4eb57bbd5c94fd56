import { requiredText } from '@/shared/forms/schemas'
import { Badge } from '@/ui/badge'

export const statusBadge = ({ is_enabled }: { is_enabled: boolean }) =>
  is_enabled ? <Badge tone="success">On</Badge> : <Badge>Off</Badge>

export const optionalLabel = (label: string) => (
  <>
    {label} <span className="font-normal text-ink-faint">(optional)</span>
  </>
)

export const templateName = (whenBlank: string) =>
  requiredText(whenBlank).regex(/[a-z0-9]/i, 'The name needs at least one letter or number.')
