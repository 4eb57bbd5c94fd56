const OVER = 'OVER THE LIMIT'

/** The embedded database has one connection, so this is also the longest that a request may hold up another. */
export const REQUEST_LIMIT_MS = 500
/** Until a page shows its figures. */
export const PAGE_LIMIT_MS = 1500

/** A measurement beside its limit, marked where it exceeds it. */
export const figure = (value: number, limit: number, unit = 'ms', digits = 0) =>
  `${value.toFixed(digits)} ${unit} (at most ${limit} ${unit}${value <= limit ? '' : `, ${OVER}`})`

export const isOverLimit = (line: string) => line.includes(OVER)

type Work = { throwOnError(): PromiseLike<unknown> } | (() => PromiseLike<unknown>)

/** How many milliseconds a request or a function takes. */
export async function timeOf(work: Work): Promise<number> {
  const began = performance.now()
  await (typeof work === 'function' ? work() : work.throwOnError())
  return performance.now() - began
}

/** One line for each, run one after the other. */
export async function timeEach(works: Record<string, Work>, limit = REQUEST_LIMIT_MS): Promise<string[]> {
  const lines: string[] = []
  for (const [name, work] of Object.entries(works))
    lines.push(`${name}: ${figure(await timeOf(work), limit)}`)
  return lines
}

/** One line for each page: all its requests together, then each of them. */
export async function timePages(pages: Record<string, Work[]>, limit = PAGE_LIMIT_MS): Promise<string[]> {
  const lines: string[] = []
  for (const [name, requests] of Object.entries(pages)) {
    const times: number[] = []
    for (const request of requests) times.push(await timeOf(request))
    const total = times.reduce((sum, time) => sum + time, 0)
    const longest = figure(Math.max(...times), REQUEST_LIMIT_MS)
    lines.push(
      `${name}: ${times.map(Math.round).join(' + ')} = ${figure(total, limit)}, the longest ${longest}`,
    )
  }
  return lines
}
