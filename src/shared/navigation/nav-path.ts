/** The back office is served below `/app/` and at top level; to its menu both are the same page. */
export function menuPath(pathname: string): string {
  return pathname.startsWith('/app/') ? pathname.slice(4) : pathname
}

export const pathOf = (to: string): string => to.split('?')[0] ?? to

/** Whether a page is the one that a link opens, or nested under it. */
export function isWithin(pathname: string, to: string): boolean {
  const path = pathOf(to)
  return pathname === path || pathname.startsWith(`${path}/`)
}

/** Whether a link with a query names exactly the section that is open. */
export function isSection(pathname: string, search: string, to: string): boolean {
  const [path, query] = to.split('?')
  return pathname === path && (query === undefined || search.includes(query))
}
