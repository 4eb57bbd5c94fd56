/*
 * Lays out short claims in a row, each with a check mark and set apart by dots.
 */
import clsx from 'clsx'
import { Fragment } from 'react'
import { CheckIcon } from '../kit/check-icon'

/**
 * Each dot precedes its point, so none leads or trails the row. The points serve as keys and must
 * differ.
 */
export function HeroProof({ points, className }: { points: string[]; className?: string }) {
  return (
    <div className={clsx('lp-hero-proof mt-6 items-center gap-x-3', className)}>
      {points.map((point, index) => (
        <Fragment key={point}>
          {index > 0 && <i className="size-[3px] rounded-full bg-(--lp-line-strong) max-sm:hidden" />}
          <span>
            <CheckIcon /> {point}
          </span>
        </Fragment>
      ))}
    </div>
  )
}
