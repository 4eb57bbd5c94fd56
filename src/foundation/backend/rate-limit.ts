const LONGEST_WAIT_MS = 12_000
const TOAST_PAUSE_MS = 15_000

let lastToast = 0

/** Whether the answer says itself what there was too much of, such as wrong codes. Its page shows that message. */
async function explainsItself(response: Response): Promise<boolean> {
  const body = await response
    .clone()
    .json()
    .catch(() => null)
  const code = body?.code ?? body?.error_code
  return typeof code === 'string' && code !== 'rate_limited'
}

/** Never throws: retrying the request matters more than the notification. */
async function showRateLimitToast(response: Response, wait: number): Promise<void> {
  try {
    if (await explainsItself(response)) return
    const now = Date.now()
    if (now - lastToast < TOAST_PAUSE_MS) return
    lastToast = now
    const pause = wait <= LONGEST_WAIT_MS ? 'a few seconds' : `${Math.ceil(wait / 1000)} seconds`
    const { toast } = await import('@/ui/toast')
    toast({
      title: 'Too many requests',
      description: `Your store sent more requests than the limit allows, so some were declined. Wait ${pause} and try again. If this keeps happening, contact support — it usually means something is retrying in the background.`,
      variant: 'destructive',
    })
  } catch {}
}

/** Retries once after a 429; a second one, or a long wait, is returned to the caller. */
export async function retryOnRateLimit(
  doFetch: () => Promise<Response>,
  url: string,
  retried = false,
): Promise<Response> {
  const response = await doFetch()
  if (response.status !== 429) return response

  const seconds = Number(response.headers.get('retry-after'))
  const wait = Number.isFinite(seconds) && seconds > 0 ? seconds * 1000 : 1200
  if (!retried && wait <= LONGEST_WAIT_MS) {
    await new Promise((resolve) => setTimeout(resolve, wait))
    return retryOnRateLimit(doFetch, url, true)
  }

  console.warn(
    `[rate-limit] 429 on ${url.split('?')[0]} — a request ceiling was hit. Reads are limited at the edge per IP; writes are limited per store.`,
  )
  void showRateLimitToast(response, wait)
  return response
}
