/** The width and side margins that the header, the footer and every page share. */
export const PAGE_WIDTH = 'mx-auto w-full max-w-7xl px-4 sm:px-6 lg:px-8'
/** The header's brand, search field and actions. */
export const HEADER_ROWS = `${PAGE_WIDTH} flex flex-wrap items-center gap-x-6 gap-y-1 pt-1.5 max-md:pb-2 md:pt-3`
export const PAGE_TITLE = 'text-balance font-semibold text-2xl text-ink tracking-tight sm:text-4xl'
export const SECTION_TITLE = 'font-semibold text-ink text-xl tracking-tight sm:text-2xl'
export const EYEBROW = 'font-medium text-brand-700 text-xs uppercase tracking-widest'
export const TEXT_LINK =
  'focus-ring tap-height inline-flex items-center gap-1 rounded-md font-medium text-brand-700 hover:underline [&_svg]:size-4'
/** A label overlaid on an image. */
export const PICTURE_TAG =
  'inline-flex items-center gap-1 rounded-full bg-surface px-2.5 py-1 font-medium text-ink text-xs [&_svg]:size-3.5'
/** A choice among a few; `aria-pressed` or `aria-current` fills it. */
export const CHIP =
  'focus-ring tap-height inline-flex h-9 shrink-0 items-center whitespace-nowrap rounded-full border border-line-strong px-4 font-medium text-ink-soft transition-colors hover:border-ink aria-pressed:border-ink aria-pressed:bg-ink aria-pressed:text-surface aria-[current]:border-ink aria-[current]:bg-ink aria-[current]:text-surface'
