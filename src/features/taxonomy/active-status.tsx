/*
 * Shows an active flag as a badge; null reads as inactive, like false.
 */
import { StatusBadge } from '@/ui/badge'

export function ActiveStatus({ active, className }: { active: boolean | null; className?: string }) {
  return (
    <StatusBadge tone={active ? 'success' : 'neutral'} className={className}>
      {active ? 'Active' : 'Inactive'}
    </StatusBadge>
  )
}
