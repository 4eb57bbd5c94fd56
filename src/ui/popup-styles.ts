/** The look that everything opening beside a control shares: menus, popovers, the lists of select boxes. */
export const POPUP =
  'z-50 overflow-hidden rounded-lg bg-surface text-ink text-sm shadow-pop outline-none motion-safe:animate-appear'

/** One row of such a layer. */
export const POPUP_ROW =
  'tap-height flex cursor-pointer select-none items-center gap-2.5 rounded-md px-2 py-1.5 outline-none [&_svg]:size-4 [&_svg]:shrink-0'
