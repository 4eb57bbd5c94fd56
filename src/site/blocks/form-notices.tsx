import { type ReactNode, useEffect, useRef } from 'react'
import { CheckIcon } from '../kit/check-icon'

export function FormError({ children }: { children: ReactNode }) {
  return (
    <p
      role="alert"
      className="rounded-xl border border-danger/30 bg-danger/5 px-4 py-3 text-danger-ink text-sm"
    >
      {children}
    </p>
  )
}

/** Replaces a sent form. It takes the focus, which the form's button has just lost, and so comes into view. */
export function FormSuccess({ title, children }: { title: string; children: ReactNode }) {
  const heading = useRef<HTMLHeadingElement>(null)
  useEffect(() => heading.current?.focus(), [])
  return (
    <div className="flex h-full flex-col items-center justify-center gap-4 py-12 text-center">
      <span className="lp-rise grid size-14 place-items-center rounded-full bg-(--lp-green-wash) [animation-duration:0.6s]">
        <CheckIcon size={22} />
      </span>
      <h2 ref={heading} tabIndex={-1} className="lp-h3 scroll-mt-48 outline-none">
        {title}
      </h2>
      {children}
    </div>
  )
}
