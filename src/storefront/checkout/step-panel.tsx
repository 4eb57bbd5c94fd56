/*
 * Frames one step of the checkout: a numbered heading, the content, and a row with Back and the
 * button that leads on. From the second step on, it moves the focus to the heading when it appears
 * or its number changes.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import { Button } from '@/ui/button'
import { SECTION_TITLE } from '../frame/shop-styles'

interface StepPanelProps {
  number: number
  title: string
  children: ReactNode
  /** The button that leads on. */
  forward: ReactNode
  /**
   * Without it no Back button is drawn.
   */
  onBack?: () => void
  /**
   * Disables Back only; whoever passes forward must disable that button.
   */
  isBusy?: boolean
}

export function StepPanel({ number, title, children, forward, onBack, isBusy }: StepPanelProps) {
  // The heading's tabIndex of -1 lets code focus it without making it a Tab stop.
  const heading = useRef<HTMLHeadingElement>(null)
  // The button that was pressed is gone, and on a phone the new step begins above the screen.
  useEffect(() => {
    if (number > 1) heading.current?.focus()
  }, [number])
  return (
    <section className="flex flex-col gap-5">
      <h2
        ref={heading}
        tabIndex={-1}
        className={`${SECTION_TITLE} flex scroll-mt-40 items-center gap-3 outline-none`}
      >
        <span className="grid size-8 place-items-center rounded-full bg-ink text-sm text-surface">
          {number}
        </span>
        {title}
      </h2>
      {children}
      <div className="flex gap-3 pt-1 *:last:flex-1">
        {onBack && (
          <Button size="lg" disabled={isBusy} onClick={onBack}>
            Back
          </Button>
        )}
        {forward}
      </div>
    </section>
  )
}
