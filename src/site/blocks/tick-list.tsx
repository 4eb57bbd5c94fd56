/*
 * Draws a list with a tick before each point, where plain and titled points can be mixed. The
 * title, or the plain string itself, is the React key and must be unique in the list.
 */
import clsx from 'clsx'
import { CheckIcon } from '../kit/check-icon'

interface Props {
  /** A point, or a title with its sentence. */
  items: readonly (string | readonly [string, string])[]
  colour?: string
  size?: number
  className?: string
}

export function TickList({ items, colour = '#2563EB', size = 15, className }: Props) {
  return (
    <ul className={clsx('grid gap-3', className)}>
      {items.map((item) => {
        // A plain `'Fast'` becomes `['Fast']`, so `text` is undefined and the point is neither
        // bold nor followed by a sentence; `['Fast', 'Ready today']` gets both.
        const [title, text] = typeof item === 'string' ? [item] : item
        return (
          <li key={title} className="flex items-baseline gap-2.5">
            <span className="translate-y-px">
              <CheckIcon color={colour} size={size} />
            </span>
            <div className="min-w-0">
              <div className={clsx(text && 'font-semibold text-(--lp-ink)')}>{title}</div>
              {text && <p className="lp-small">{text}</p>}
            </div>
          </li>
        )
      })}
    </ul>
  )
}
