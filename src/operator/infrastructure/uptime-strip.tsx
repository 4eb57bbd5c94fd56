/*
 * Draws one bar per day from the daily uptime figures, with the average above. The day slots and
 * the average both come from `uptimeDays`, counted from the server's clock instead of the
 * browser's.
 */
import { serverNow } from '@/foundation/runtime/server-clock'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { type DailyUptime, describeDay, uptimeDays, uptimeOf } from './status-figures'

const BAR_COLOURS = { ok: 'bg-success', degraded: 'bg-warning', down: 'bg-danger' }

export function UptimeStrip({ daily }: { daily: DailyUptime[] }) {
  const { slots, average } = uptimeDays(daily, serverNow())
  // A day without checks gets a neutral bar at 30% height. Other bars are as tall as their uptime
  // but never under 20%, so a day at 5% is drawn at 20% and stays visible; its label comes from
  // `describeDay`.
  return (
    <Card
      title="30-day uptime"
      actions={<span className="text-ink-soft text-sm tabular-nums">{Math.round(average)}% avg</span>}
    >
      <div className="flex h-12 items-end gap-0.5 sm:gap-1">
        {slots.map((slot) => (
          <div
            key={slot.date}
            role="img"
            aria-label={describeDay(slot)}
            title={describeDay(slot)}
            className={cn('flex-1 rounded-sm', slot.total ? BAR_COLOURS[slot.worst] : 'bg-line')}
            style={{ height: `${slot.total ? Math.max(uptimeOf(slot), 20) : 30}%` }}
          />
        ))}
      </div>
      <div className="mt-2 flex justify-between text-ink-soft text-xs">
        <span>30 days ago</span>
        <span>Today</span>
      </div>
    </Card>
  )
}
