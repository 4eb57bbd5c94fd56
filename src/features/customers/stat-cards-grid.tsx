/*
 * Turns a list of metrics into a grid of cards. The label doubles as the React key, so it must be
 * unique within one grid.
 */
import type { ReactNode } from 'react'
import { StatCard, StatGrid } from '@/ui/stat-card'

export interface StatCardMetric {
  label: string
  /** Undefined until it is known. */
  value: number | string | undefined
  sublabel?: string
  icon?: ReactNode
}

/**
 * Only a missing value becomes a dash: 0 still shows as "0", and 1234 as "1,234" in an English
 * locale.
 */
export function StatCardsGrid({ metrics, loading }: { metrics: StatCardMetric[]; loading: boolean }) {
  return (
    <StatGrid>
      {metrics.map(({ label, value, sublabel, icon }) => (
        <StatCard
          key={label}
          label={label}
          value={value?.toLocaleString() ?? '—'}
          detail={sublabel}
          icon={icon}
          loading={loading}
        />
      ))}
    </StatGrid>
  )
}
