import type { RefObject } from 'react'

/** The first thing that the keyboard reaches, past the menus; hidden until then. `to` must be able to take the focus. */
export function SkipLink({ to }: { to: RefObject<HTMLElement | null> }) {
  return (
    <button
      type="button"
      onClick={() => to.current?.focus()}
      className="focus-ring fixed top-2 left-2 z-50 -translate-y-20 rounded-lg bg-surface px-4 py-2 font-medium shadow-pop focus:translate-y-0"
    >
      Skip to the page
    </button>
  )
}
