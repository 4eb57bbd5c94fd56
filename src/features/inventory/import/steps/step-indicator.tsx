import { Check, ChevronRight } from 'lucide-react'
import { Fragment } from 'react'
import { cn } from '@/ui/cn'
import type { ImportStep } from '../use-inventory-import'

const STEPS: { value: ImportStep; label: string }[] = [
  { value: 'upload', label: 'Upload' },
  { value: 'mapping', label: 'Mapping' },
  { value: 'conflicts', label: 'Conflicts' },
  { value: 'preview', label: 'Preview' },
  { value: 'importing', label: 'Import' },
]

/** A step begins at its top, wherever the one before was left. */
const scrollToTop = (list: HTMLElement | null) => void list?.parentElement?.scrollTo({ top: 0 })

export function StepIndicator({ step, hasConflicts }: { step: ImportStep; hasConflicts: boolean }) {
  const steps = STEPS.filter(({ value }) => value !== 'conflicts' || hasConflicts)
  const current = steps.findIndex(({ value }) => value === step)
  return (
    <ol
      key={step}
      ref={scrollToTop}
      aria-label="Steps of the import"
      className="flex items-center gap-1.5 pb-4 sm:gap-2"
    >
      {steps.map(({ value, label }, index) => {
        const isCurrent = index === current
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
                {value === 'conflicts' ? '⚠' : isDone ? <Check aria-hidden="true" /> : index + 1}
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
