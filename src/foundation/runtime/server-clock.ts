/** Smaller differences may be the network's. */
const TOLERATED_MS = 60_000

let difference = 0

/** The present as the server has it: the clock of a till may be hours or a year off. */
export const serverNow = (): number => Date.now() + difference

/** Other answers may come from the browser's cache, with the date of their first time. */
export function compareClocks({ headers }: Response, method = 'GET'): void {
  const servedAt = Date.parse(headers.get('date') ?? '')
  if (method !== 'POST' || Number.isNaN(servedAt)) return
  const found = servedAt - Date.now()
  difference = Math.abs(found) < TOLERATED_MS ? 0 : found
}
