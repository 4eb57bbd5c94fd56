/*
 * Draws the latency of one chosen service over time, with a badge when it is climbing. The figures
 * come from latencyTrend, recomputed from the history on each render for the selected key.
 */
import { TrendingUp } from 'lucide-react'
import { useState } from 'react'
import { API_WORKER_LABELS } from '@/foundation/deployment/api-workers'
import { Badge } from '@/ui/badge'
import { Chart } from '@/ui/chart'
import { Select } from '@/ui/select'
import { formatLatency, latencyTrend, type StatusCheck } from './status-figures'

const WORKERS = Object.entries(API_WORKER_LABELS).map(([value, label]) => ({ value, label }))

export function LatencyTrendChart({ history }: { history: StatusCheck[] }) {
  const [key, setKey] = useState('gateway')
  // The gateway choice is added next to WORKERS, so a key that isn't found there gets the gateway
  // name.
  const name = WORKERS.find(({ value }) => value === key)?.label ?? 'Gateway (total probe time)'
  const { points, average, slope } = latencyTrend(history, key)
  // One point makes no line, so the chart gets no rows and shows its empty text. Two or three
  // points are drawn, but their slope is 0 and the badge stays hidden.
  const isEnough = points.length >= 2
  return (
    <Chart
      title="Latency trend"
      description={isEnough && `${name} · ${points.length} checks · avg ${Math.round(average)}ms`}
      actions={
        <div className="flex flex-wrap items-center gap-2">
          {slope > 1 && (
            <Badge tone="warning" icon={<TrendingUp />}>{`Trending up · +${Math.round(slope)}ms/hr`}</Badge>
          )}
          <Select
            aria-label="Service"
            size="sm"
            className="w-52"
            value={key}
            options={[{ value: 'gateway', label: 'Gateway (total)' }, ...WORKERS]}
            onValueChange={setKey}
          />
        </div>
      }
      kind="line"
      smooth
      height={220}
      rows={isEnough ? points : []}
      category="label"
      series={[{ key: 'ms', label: 'Latency' }]}
      format={formatLatency}
      empty={`Not enough data yet for ${name}.`}
    />
  )
}
