import { useEffect } from 'react'
import { useAuth } from '@/foundation/auth/use-auth'

async function resume() {
  const { webPushService } = await import('@/features/settings/notifications/web-push-service')
  await webPushService.resume()
}

/** Has pushes reach this browser again after its person has signed in anew. */
export function useResumedPush(): void {
  const { isExpired } = useAuth()
  useEffect(() => {
    if (!isExpired && globalThis.Notification?.permission === 'granted') resume().catch(() => undefined)
  }, [isExpired])
}
