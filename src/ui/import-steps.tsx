/*
 * Draws the steps of an import as an ordered list with arrows between them. The position of the
 * current step decides how each one looks: those before it are done, those after it are still to
 * come. The list is mounted anew whenever the step changes, which also scrolls its parent to the
 * top.
 */
import { Check, ChevronRight } from 'lucide-react'
import { Fragment } from 'react'
import { cn } from '@/ui/cn'

/** A step begins at its top, wherever the one before was left. */
const scrollToTop = (list: HTMLElement | null) => void list?.parentElement?.scrollTo({ top: 0 })

export interface ImportStepsProps {
  /** A `mark` replaces the step's number. */
  steps: readonly { value: string; label: string; mark?: string }[]
  /** With a value that isn't among the steps, all are done. */
  step: string
}

/** The numbered steps at the top of an import dialog. */
export function ImportSteps({ steps, step }: ImportStepsProps) {
  // A value that isn't found gives -1, which the tests below rely on to show all steps as done.
  const current = steps.findIndex(({ value }) => value === step)
  // The key makes React replace the list at each new step, and so call the ref again. Without it,
  // `scrollToTop`, being the same function each time, would run only on the first mount.
  return (
    <ol
      key={step}
      ref={scrollToTop}
      aria-label="Steps of the import"
      className="flex items-center gap-1.5 pb-4 sm:gap-2"
    >
      {steps.map(({ value, label, mark }, index) => {
        const isCurrent = index === current
        // With the second of three steps current, index 0 is done, 1 is current and 2 is neither.
        // With -1 none is current. A `mark` takes the place of the tick as well as the number.
        const isDone = current < 0 || index < current
        return (
          <Fragment key={value}>
            {index > 0 && (
              <li aria-hidden="true">
                <ChevronRight className="size-3.5 text-ink-faint" />
              </li>
            )}
            <li
              aria-current={isCurrent ? 'step' : undefined}
              className={cn('flex items-center gap-1.5 text-sm', isCurrent ? 'text-ink' : 'text-ink-faint')}
            >
              <span
                className={cn(
                  'grid size-6 place-items-center rounded-full font-medium text-xs tabular-nums [&_svg]:size-3.5',
                  isCurrent && 'bg-brand-600 text-white',
                  isDone && 'bg-success-surface text-success-ink',
                  !isCurrent && !isDone && 'bg-ink/6',
                )}
              >
                {mark ?? (isDone ? <Check aria-hidden="true" /> : index + 1)}
              </span>
              <span className={cn('sr-only sm:not-sr-only', isCurrent && 'font-medium')}>
                {label}
                {isDone && <span className="sr-only"> (done)</span>}
              </span>
            </li>
          </Fragment>
        )
      })}
    </ol>
  )
}
