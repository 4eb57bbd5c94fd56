/*
 * Draws a striped placeholder in place of a product photo with a caption under it, and marks paid
 * placements with a blue variant, a badge and a bolder caption.
 */
import clsx from 'clsx'

export function ProductTile({
  caption,
  sponsored,
  className,
}: {
  caption: string
  sponsored?: boolean
  /**
   * Goes on the outermost element, so a caller can animate the whole tile; the marketplace scenes
   * pass sc-rise this way.
   */
  className?: string
}) {
  return (
    <div className={className}>
      <div className={clsx('lp-stripes h-20', sponsored && 'lp-stripes--blue')}>
        {sponsored && (
          <span className="lp-mono absolute top-1.5 left-1.5 rounded bg-(--lp-blue) px-1.5 text-[9px] text-white leading-4">
            SPONSORED
          </span>
        )}
      </div>
      <p className={clsx('mt-1.5 text-xs', sponsored ? 'font-semibold' : 'text-(--lp-ink-2)')}>{caption}</p>
    </div>
  )
}
