/*
 * Shows the outcome of one status check: a banner for the overall state and a list with the state
 * of each service. The rows come from the known service labels rather than from the check, so a
 * service stays listed even if the check says nothing of it.
 */
import { API_WORKER_LABELS } from '@/foundation/deployment/api-workers'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { formatCount } from '@/foundation/text/plural'
import { StatusBadge } from '@/ui/badge'
import { Notice } from '@/ui/notice'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { ListSection } from '../list-section'
import { failingWorkers, formatLatency, STATUS_TONES, type StatusCheck } from './status-figures'

/**
 * `overall` picks both tone and title, so each of its values needs an entry in `titles`. The probe
 * time is left out only when it is null; a measured 0 is still printed.
 */
export function StatusOverallBanner({ check }: { check: StatusCheck }) {
  const titles = {
    ok: 'All systems operational',
    degraded: `Partial outage — ${formatCount(failingWorkers(check).length, 'service')} affected`,
    down: 'Major outage',
  }
  return (
    <Notice tone={STATUS_TONES[check.overall]} title={titles[check.overall]}>
      Last checked {formatStoreDateTime(check.checked_at)}
      {check.latency_ms !== null && ` · Total probe time: ${check.latency_ms}ms`}
    </Notice>
  )
}

/**
 * A pair as `Object.entries` yields it: the key finds the result in `workers`, the label is for
 * reading.
 */
type Service = [key: string, label: string]

const nameOf = ([key, label]: Service) => (
  <>
    {label} <span className="ml-1 font-normal text-ink-soft text-xs">{key}</span>
  </>
)

/**
 * `Required` makes `workers` mandatory, so a caller has to deal with a check that lacks it before
 * rendering this list.
 */
export function StatusServicesList({ workers }: Required<StatusCheck['results']>) {
  // Anything but `ok` counts as an error, including a service with no result in the check. A
  // silent service is thus never shown as operational.
  const statusOf = ([key]: Service) =>
    workers[key]?.status === 'ok' ? (
      <StatusBadge tone="success">Operational</StatusBadge>
    ) : (
      <StatusBadge tone="danger">Error</StatusBadge>
    )
  return (
    <ListSection title="Services">
      <ResponsiveDataList
        label="Services"
        items={Object.entries(API_WORKER_LABELS)}
        rowKey={([key]) => key}
        primary={nameOf}
        trailing={statusOf}
        columns={[
          { key: 'service', header: 'Service', mobile: 'hidden', className: 'text-ink', cell: nameOf },
          { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
          {
            key: 'latency',
            header: 'Latency',
            numeric: true,
            mobile: 'meta',
            // A service without a result passes `undefined`, so `formatLatency` has to accept a
            // missing value.
            cell: ([key]) => formatLatency(workers[key]?.latency_ms),
          },
        ]}
      />
    </ListSection>
  )
}
