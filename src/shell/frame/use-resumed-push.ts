import { useEffect } from 'react'

async function resume() {
  const { webPushService } = await import('@/features/settings/notifications/web-push-service')
  await webPushService.resume()
}

/** Has pushes reach this browser again after its person has signed in anew. */
export function useResumedPush(): void {
  useEffect(() => {
    if (globalThis.Notification?.permission === 'granted') resume().catch(() => undefined)
  }, [])
}
