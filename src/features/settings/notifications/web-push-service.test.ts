import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { webPushService } from './web-push-service.ts'

vi.mock('@/foundation/backend/edge-functions', () => ({ invokeEdgeFunction: vi.fn() }))
vi.mock('@/foundation/users/stored-user', () => ({
  readStoredUser: () => ({ id: 'user', store_id: 'store' }),
}))

beforeEach(() => {
  // Plays the browser's memory: subscribe fills it, unsubscribe empties it, and each test starts
  // with null.
  let held: object | null = null
  const subscription = {
    endpoint: 'https://push.example/1',
    toJSON: () => ({ endpoint: 'https://push.example/1' }),
    unsubscribe: async () => {
      held = null
      return true
    },
  }
  const pushManager = { getSubscription: async () => held, subscribe: async () => (held = subscription) }
  const registration = Promise.resolve({ pushManager })
  // Both ways to reach the worker give the same registration, since resume uses getRegistration
  // and the other methods use ready.
  vi.stubGlobal('navigator', { serviceWorker: { ready: registration, getRegistration: () => registration } })
  vi.stubGlobal('Notification', { requestPermission: async () => 'granted' })
})
afterEach(() => vi.unstubAllGlobals())

test("the browser's subscription is cancelled when the backend refuses it", async () => {
  // An answer without success true makes the save throw, and the service then cancels the
  // subscription before passing the error on.
  vi.mocked(invokeEdgeFunction).mockResolvedValue({ success: false })
  await expect(webPushService.subscribe()).rejects.toThrow('Failed to save subscription')
  expect(await webPushService.getCurrentSubscription()).toBeNull()
})

test('push is off once the browser has cancelled, even if the backend is not told', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The answers are used in order: the first saves the subscription, the second fails the call
  // that reports its removal.
  vi.mocked(invokeEdgeFunction)
    .mockResolvedValueOnce({ success: true })
    .mockRejectedValueOnce(new Error('offline'))
  expect(await webPushService.subscribe()).toBe(true)
  await webPushService.unsubscribe()
  expect(await webPushService.getCurrentSubscription()).toBeNull()
})

test('only a browser that gets pushes asks for them again after a sign-in', async () => {
  // The reset clears calls recorded by earlier tests, which would break the not.toHaveBeenCalled
  // check.
  vi.mocked(invokeEdgeFunction).mockReset().mockResolvedValue({ success: true })
  await webPushService.resume()
  expect(invokeEdgeFunction).not.toHaveBeenCalled()
  await webPushService.subscribe()
  await webPushService.resume()
  expect(invokeEdgeFunction).toHaveBeenLastCalledWith('push-notifications', {
    action: 'resume',
    subscription: { endpoint: 'https://push.example/1' },
  })
})
