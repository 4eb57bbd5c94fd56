/*
 * Shows a request's status as a badge, with "Open" standing in for an empty status.
 */
import { SUPPORT_REQUEST_STATUS_CLASSES } from '@/shared/support-requests'
import { StatusBadge } from '@/ui/badge'

export function RequestStatusBadge({ status }: { status: string }) {
  return <StatusBadge tone={SUPPORT_REQUEST_STATUS_CLASSES[status]}>{status || 'Open'}</StatusBadge>
}
