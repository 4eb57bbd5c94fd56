/*
 * Gives a page section its spacing, colours and centred container. `tight` replaces the normal
 * spacing class, while `tone` and `className` add to it.
 */
import clsx from 'clsx'
import type { ReactNode, Ref } from 'react'

interface Props {
  id?: string
  /**
   * Completes a class name: `dark` gives `lp-dark`, and no tone adds nothing.
   */
  tone?: 'band' | 'dark'
  narrow?: boolean
  tight?: boolean
  className?: string
  /**
   * Points to the outer `section`, not to the container inside it.
   */
  ref?: Ref<HTMLElement>
  children: ReactNode
}

export function Section({ id, tone, narrow, tight, className, ref, children }: Props) {
  return (
    <section
      ref={ref}
      id={id}
      className={clsx(
        tight ? 'lp-section--tight' : 'lp-section',
        tone && `lp-${tone}`,
        'scroll-mt-18',
        className,
      )}
    >
      <div className={clsx('lp-container', narrow && 'lp-container--narrow')}>{children}</div>
    </section>
  )
}

/** The centred sentence that closes a section. */
export function SectionNote({ children }: { children: ReactNode }) {
  return <p className="lp-body mv-reveal mx-auto mt-12 max-w-2xl text-center">{children}</p>
}
