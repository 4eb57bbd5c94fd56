import type { RefObject } from 'react'

interface SkipLinkProps {
  /** Must be able to take the focus. */
  to: RefObject<HTMLElement | null>
  label?: string
}

/** Takes the keyboard past the menus, or whatever else follows it. Hidden until the keyboard reaches it. */
export function SkipLink({ to, label = 'Skip to the page' }: SkipLinkProps) {
  return (
    <button
      type="button"
      onClick={() => to.current?.focus()}
      className="focus-ring fixed top-2 left-2 z-50 -translate-y-20 rounded-lg bg-surface px-4 py-2 font-medium shadow-pop focus:translate-y-0"
    >
      {label}
    </button>
  )
}
