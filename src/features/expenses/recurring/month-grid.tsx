/*
 * Draws the six weeks around a month as a grid of seven columns. Each date is looked up in `due`:
 * a day with an entry becomes a button that passes this entry to `onOpen`, and any other is a
 * plain cell. The component keeps no state, so its parent decides on the month and on what opening
 * a day does.
 */
import { useCurrency } from '@/foundation/money/use-currency'
import { formatCount } from '@/foundation/text/plural'
import { useStoreToday } from '@/services/reports/use-store-today'
import { cn } from '@/ui/cn'
import { type DueDay, formatLongDay, gridDays } from './calendar-days'

/**
 * Has to start with Sunday, as `gridDays` does, or the dates would stand under the wrong names.
 */
const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
const CELL = 'flex min-h-14 min-w-0 flex-col items-start p-1 text-left text-xs sm:min-h-18 sm:p-1.5'

interface Props {
  /** Its first day. */
  month: string
  /**
   * Keyed by the same date strings that `gridDays` returns. An entry alone makes a day a button,
   * so days with nothing due must be absent.
   */
  due: Map<string, DueDay>
  onOpen: (day: DueDay) => void
}

export function MonthGrid({ month, due, onOpen }: Props) {
  const { formatPrice } = useCurrency()
  const today = useStoreToday()

  const cell = (date: string) => {
    // Compares year and month together, so "2026-12" is outside "2027-01" and a grid never
    // mistakes a neighbouring month for its own.
    const isOutside = date.slice(0, 7) !== month.slice(0, 7)
    const number = (
      <span
        aria-current={date === today ? 'date' : undefined}
        className={cn(
          'grid size-5 place-items-center rounded-full',
          date === today ? 'bg-brand-600 font-semibold text-white' : isOutside && 'text-ink-faint',
        )}
      >
        {Number(date.slice(8))}
      </span>
    )
    const day = due.get(date)
    if (!day) {
      return (
        <div key={date} className={cn(CELL, isOutside ? 'bg-canvas' : 'bg-surface')}>
          {number}
        </div>
      )
    }
    const count = formatCount(day.templates.length, 'expense')
    // Small screens show only a count such as ×2 and no total, so the label spells out the full
    // date, the count and the sum.
    return (
      <button
        key={date}
        type="button"
        aria-label={`${formatLongDay(date)}: ${count}, ${formatPrice(day.total)}`}
        className={cn(CELL, 'focus-ring bg-brand-50 hover:bg-brand-100')}
        onClick={() => onOpen(day)}
      >
        {number}
        <span className="max-w-full truncate text-ink-soft max-sm:hidden">{count}</span>
        <span className="text-ink-soft sm:hidden">×{day.templates.length}</span>
        <span className="max-w-full truncate font-medium max-sm:hidden">{formatPrice(day.total)}</span>
      </button>
    )
  }

  return (
    <div className="grid grid-cols-7 gap-px overflow-hidden rounded-lg border border-line bg-line tabular-nums">
      {WEEKDAYS.map((weekday) => (
        <div key={weekday} className="bg-surface py-1.5 text-center font-medium text-ink-soft text-xs">
          {weekday}
        </div>
      ))}
      {gridDays(month).map(cell)}
    </div>
  )
}
