/*
 * Times a pending answer and shows the phases reached so far. The hook turns the elapsed seconds
 * into an index; the list ticks off the phases before it and puts a spinner on the one at it.
 */
import { Check } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Spinner } from '@/ui/spinner'
import type { ProgressPhase } from './progress-phases'

/** The index of the current phase. The clock starts whenever `active` turns true. */
export function useProgressPhase(phases: ProgressPhase[], active: boolean): number {
  const [elapsed, setElapsed] = useState(0)
  useEffect(() => {
    if (!active) return
    const started = Date.now()
    // Measured from the start and not added up per tick, so a delayed timer does not slow the
    // phases down.
    const timer = setInterval(() => setElapsed((Date.now() - started) / 1000), 500)
    return () => {
      clearInterval(timer)
      // Without this the next question would begin at the phase where the last one ended.
      setElapsed(0)
    }
  }, [active])
  // Expects phases in ascending order of `at`. With phases at 0, 3 and 8 seconds, 5 elapsed
  // seconds give index 1.
  return phases.findLastIndex(({ at }) => at <= elapsed)
}

export function AssistantProgress({ phases, activeIndex }: { phases: ProgressPhase[]; activeIndex: number }) {
  return (
    <ul aria-live="polite" aria-busy="true" className="flex flex-col gap-1.5">
      {phases.slice(0, activeIndex + 1).map(({ label }, index) => (
        <li key={label} className="flex items-center gap-2">
          {index < activeIndex ? (
            <Check aria-hidden="true" className="size-3.5 shrink-0 text-success" />
          ) : (
            <Spinner className="size-3.5 text-brand-600" />
          )}
          <span className={index < activeIndex ? 'text-ink-faint line-through' : 'font-medium'}>{label}</span>
        </li>
      ))}
    </ul>
  )
}
