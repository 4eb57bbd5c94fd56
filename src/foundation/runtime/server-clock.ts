import { namespacedKey, storageNamespace } from '@/foundation/runtime/local-storage'

/** Smaller differences may be the network's. */
const TOLERATED_MS = 60_000

const KEY = namespacedKey(storageNamespace(), 'clock_difference')

/** The one found last: the first page asks for today's sales before the server has answered anything. */
function differenceBefore(): number {
  try {
    return Number(localStorage.getItem(KEY)) || 0
  } catch {
    return 0
  }
}

let difference = differenceBefore()

function keepDifference(found: number): void {
  try {
    localStorage.setItem(KEY, String(found))
  } catch {}
}

/** The present as the server has it: the clock of a till may be hours or a year off. */
export const serverNow = (): number => Date.now() + difference

/** Other answers may come from the browser's cache, with the date of their first time. */
export function compareClocks({ headers }: Response, method = 'GET'): void {
  const servedAt = Date.parse(headers.get('date') ?? '')
  if (method !== 'POST' || Number.isNaN(servedAt)) return
  const found = servedAt - Date.now()
  const isWrong = Math.abs(found) >= TOLERATED_MS
  // It is found anew with each answer, and a little different.
  if (Math.abs(found - difference) >= TOLERATED_MS) keepDifference(isWrong ? found : 0)
  difference = isWrong ? found : 0
}
