import type { ReactNode } from 'react'

const takeFocus = (heading: HTMLElement | null) => heading?.focus()

/** Begins a step of a longer form. It takes the focus, so that the keyboard and screen readers follow. */
export function StepHeading({ children, text }: { children: ReactNode; text: ReactNode }) {
  return (
    <div>
      <h2
        ref={takeFocus}
        tabIndex={-1}
        className="scroll-mt-24 font-semibold text-base text-ink outline-none"
      >
        {children}
      </h2>
      <p className="mt-0.5 text-ink-soft text-sm">{text}</p>
    </div>
  )
}
