import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { settings } from '@/foundation/runtime/settings'
import { readStoredUser } from '@/foundation/users/stored-user'

const SAVE_TIMEOUT_MS = 10_000

function urlBase64ToUint8Array(text: string): Uint8Array<ArrayBuffer> {
  const base64 = text
    .padEnd(Math.ceil(text.length / 4) * 4, '=')
    .replaceAll('-', '+')
    .replaceAll('_', '/')
  return Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
}

/** The signed-in person and their home store. */
function subscriber() {
  const user = readStoredUser()
  if (!user) throw new Error('User not authenticated - please log in first')
  if (!user.store_id) throw new Error('User is not associated with any store')
  return { userId: user.id, storeId: user.store_id }
}

function payloadOf(action: 'subscribe' | 'unsubscribe', subscription: PushSubscription) {
  const { endpoint, keys } = subscription.toJSON()
  return { action, ...subscriber(), subscription: { endpoint, keys } }
}

async function saveSubscriptionToBackend(subscription: PushSubscription): Promise<void> {
  const body = { ...payloadOf('subscribe', subscription), userAgent: navigator.userAgent }
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('Request timeout after 10 seconds')), SAVE_TIMEOUT_MS)
  })
  const registration = invokeEdgeFunction<{ success?: boolean } | null>('push-notifications', body)
  const answer = await Promise.race([registration, timeout]).finally(() => clearTimeout(timer))
  if (answer && answer.success !== true) throw new Error('Failed to save subscription')
}

const pushManager = async () => (await navigator.serviceWorker.ready).pushManager

/** This browser's push subscription. The browser holds it, so there is no copy here that could go stale. */
export const webPushService = {
  /** Registers the service worker, and returns whether push can be used. */
  async initialize(): Promise<boolean> {
    if (!('serviceWorker' in navigator && 'PushManager' in globalThis && settings.vapidPublicKey))
      return false
    try {
      await navigator.serviceWorker.register('/sw.js', { scope: '/' })
      return true
    } catch (error) {
      console.error('Service worker registration failed:', error)
      return false
    }
  },

  getCurrentSubscription: async () => (await pushManager()).getSubscription(),

  /** Makes a fresh subscription. Returns false without the person's permission. */
  async subscribe(): Promise<boolean> {
    // First, while the click still counts: some browsers show no prompt later.
    if ((await Notification.requestPermission()) !== 'granted') return false
    const manager = await pushManager()
    await (await manager.getSubscription())?.unsubscribe()
    const subscription = await manager.subscribe({
      userVisibleOnly: true,
      applicationServerKey: urlBase64ToUint8Array(settings.vapidPublicKey),
    })
    try {
      await saveSubscriptionToBackend(subscription)
    } catch (error) {
      // It would show as switched on and never receive anything.
      await subscription.unsubscribe()
      throw error
    }
    return true
  },

  /** After a new sign-in: the backend sends nothing to a browser whose sign-in has ended. */
  async resume(): Promise<void> {
    const registration = await navigator.serviceWorker?.getRegistration()
    const subscription = await registration?.pushManager.getSubscription()
    if (!subscription) return
    const { endpoint } = subscription
    await invokeEdgeFunction('push-notifications', { action: 'resume', subscription: { endpoint } })
  },

  async unsubscribe(): Promise<void> {
    const subscription = await webPushService.getCurrentSubscription()
    if (!subscription) return
    if (!(await subscription.unsubscribe())) throw new Error('The browser kept the subscription.')
    try {
      await invokeEdgeFunction('push-notifications', payloadOf('unsubscribe', subscription))
    } catch (error) {
      // Push is off all the same: the backend forgets a dead subscription when it next sends to it.
      console.error('Error removing the push subscription:', error)
    }
  },

  async sendTest(title: string, body: string): Promise<void> {
    const { userId, storeId } = subscriber()
    const answer = await invokeEdgeFunction<{ success: boolean }>('push-notifications', {
      storeId,
      type: 'new_order',
      data: { userId, title, body, orderId: 'TEST-001', orderAmount: 12500, customerName: 'Test Customer' },
    })
    if (!answer.success) throw new Error('Disable push, enable it again and try once more.')
  },
}
