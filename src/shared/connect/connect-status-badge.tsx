/*
 * Maps a status to a coloured badge. Anything but approved or rejected, null included, falls
 * through to the warning badge with the pending label.
 */
import { CircleCheck, CircleX, Clock } from 'lucide-react'
import { Badge } from '@/ui/badge'

interface ConnectStatusBadgeProps {
  status: string | null
  pendingLabel?: string
}

export function ConnectStatusBadge({ status, pendingLabel = 'Pending' }: ConnectStatusBadgeProps) {
  if (status === 'approved')
    return (
      <Badge tone="success" icon={<CircleCheck />}>
        Approved
      </Badge>
    )
  if (status === 'rejected')
    return (
      <Badge tone="danger" icon={<CircleX />}>
        Rejected
      </Badge>
    )
  return (
    <Badge tone="warning" icon={<Clock />}>
      {pendingLabel}
    </Badge>
  )
}
