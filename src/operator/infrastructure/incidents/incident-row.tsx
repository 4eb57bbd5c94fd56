/*
 * Draws one incident with its status, severity, text and times, and leaves the buttons to the
 * caller through `actions`. Badges tell whether an incident that was opened automatically still
 * waits for someone to acknowledge it.
 */
import type { ReactNode } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { Badge, StatusBadge, type Tone } from '@/ui/badge'
import type { StatusIncident } from './incidents-service'

/**
 * Statuses without an entry, such as `investigating` and `identified`, fall back to the warning
 * tone in the row.
 */
const TONES: Record<string, Tone> = { resolved: 'success', monitoring: 'brand', maintenance: 'brand' }

export function IncidentRow({ incident, actions }: { incident: StatusIncident; actions: ReactNode }) {
  // The two badges exclude each other and appear only on automatic incidents. An unacknowledged
  // one stops asking once it is resolved, while “Acknowledged” stays visible afterwards.
  const { status, auto_created, acknowledged, resolved_at, affected_workers } = incident
  return (
    <div className="flex flex-wrap items-start gap-3 py-3 text-sm">
      <div className="flex min-w-0 flex-1 basis-64 flex-col gap-1">
        <div className="flex flex-wrap items-center gap-2">
          <StatusBadge tone={TONES[status] ?? 'warning'}>{status}</StatusBadge>
          <span className="text-ink-soft text-xs">{incident.severity}</span>
          {auto_created && !acknowledged && status !== 'resolved' && (
            <Badge tone="warning">Auto · needs acknowledgement</Badge>
          )}
          {auto_created && acknowledged && <Badge>Acknowledged</Badge>}
        </div>
        <p className="truncate font-medium">{incident.title}</p>
        {incident.body && <p className="line-clamp-2 text-ink-soft">{incident.body}</p>}
        <p className="text-ink-soft text-xs">
          {formatStoreDateTime(incident.starts_at)}
          {resolved_at && ` · resolved ${formatStoreDateTime(resolved_at)}`}
          {affected_workers.length > 0 && ` · ${affected_workers.join(', ')}`}
        </p>
      </div>
      <div className="flex items-center gap-2">{actions}</div>
    </div>
  )
}
