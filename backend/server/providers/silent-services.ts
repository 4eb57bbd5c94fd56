const REST_MS = 60_000

const silentUntil = new Map<string, number>()

/** Notes that a service kept somebody waiting in vain, so that the next ones needn't wait for it too. */
export const noteSilence = (service: string) => void silentUntil.set(service, Date.now() + REST_MS)

/** Whether the service left a request unanswered within the last minute. */
export function isSilent(service: string): boolean {
  const silentEnd = silentUntil.get(service)
  if (silentEnd !== undefined && silentEnd <= Date.now()) silentUntil.delete(service)
  return silentUntil.has(service)
}
