/*
 * Lists three sample customer segments, each row with a round badge, a name over a detail line,
 * and a figure. The rows are fixed data, and strings in that data settle the colours of both badge
 * and figure.
 */
import clsx from 'clsx'

/**
 * `tone` holds class names, so one entry can set several, as the amber one does. `name` is the
 * React key and has to be unique.
 */
const SEGMENTS = [
  {
    badge: 'VIP',
    tone: 'lp-tag--blue',
    name: 'High spenders',
    detail: '312 customers · synced to email',
    figure: '+8%',
  },
  {
    badge: '↻',
    tone: 'bg-(--lp-amber-wash) text-(--lp-amber-ink) text-base',
    name: 'At risk of lapsing',
    detail: '47 customers · SMS win-back',
    figure: 'queued',
  },
  {
    badge: 'New',
    tone: 'lp-tag--green',
    name: 'First-time buyers',
    detail: '128 this week · welcome flow',
    figure: '+23%',
  },
]

/**
 * A figure that begins with a plus counts as good news: "+8%" gets `show-good`, while "queued" is
 * muted.
 */
export function SegmentsMock() {
  return (
    <div className="show-mock show-rules py-2">
      {SEGMENTS.map(({ badge, tone, name, detail, figure }) => (
        <div key={name} className="show-row py-4">
          <span
            className={clsx(
              'grid size-10 flex-none place-items-center rounded-full font-semibold text-[11px]',
              tone,
            )}
          >
            {badge}
          </span>
          <div className="flex-1">
            <div className="font-semibold">{name}</div>
            <div className="show-muted text-[13px]">{detail}</div>
          </div>
          <span className={clsx('lp-mono text-[13px]', figure.startsWith('+') ? 'show-good' : 'show-muted')}>
            {figure}
          </span>
        </div>
      ))}
    </div>
  )
}
