import { SUPPORT_REQUEST_STATUS_CLASSES } from '@/shared/support-requests'
import { Badge } from '@/ui/badge'

export function RequestStatusBadge({ status }: { status: string }) {
  return <Badge tone={SUPPORT_REQUEST_STATUS_CLASSES[status]}>{status || 'Open'}</Badge>
}
