/** The width and side margins that the header, the footer and every page share. */
export const PAGE_WIDTH = 'mx-auto w-full max-w-7xl px-4 sm:px-6 lg:px-8'
export const PAGE_TITLE = 'text-balance font-semibold text-2xl text-ink tracking-tight sm:text-4xl'
export const SECTION_TITLE = 'font-semibold text-ink text-xl tracking-tight sm:text-2xl'
export const EYEBROW = 'font-medium text-brand-700 text-xs uppercase tracking-widest'
