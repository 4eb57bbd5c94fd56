const REST_MS = 60_000

const silentUntil = new Map<string, number>()

/** Notes that a service kept somebody waiting in vain, so that the next ones needn't wait for it too. */
export const noteSilence = (service: string, restMs = REST_MS) =>
  void silentUntil.set(service, Date.now() + restMs)

/** Whether the service left a request unanswered just now: within the last minute, unless it was noted for less. */
export function isSilent(service: string): boolean {
  const silentEnd = silentUntil.get(service)
  if (silentEnd !== undefined && silentEnd <= Date.now()) silentUntil.delete(service)
  return silentUntil.has(service)
}
