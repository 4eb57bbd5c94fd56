// @vitest-environment happy-dom
import { act, useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getCustomerPresence, recordMerchantPresence } from '@/services/messaging/inbox-service'
import { render } from '@/ui/testing/render'
import { useMerchantPresenceHeartbeat } from './use-merchant-presence-heartbeat'
import { type ThreadPresence, useThreadPresence } from './use-thread-presence'

/**
 * Stands in for a realtime channel. It does nothing by itself: a test reports the status, delivers
 * events and reads what was sent.
 */
class FakeChannel {
  /**
   * Holds one handler for each event name, so a second for the same name would replace the first.
   */
  handlers = new Map<string, (message: { payload: object }) => void>()
  onStatus?: (status: string) => void
  /**
   * Event name and payload are merged into one flat object, which lets a test compare both in a
   * single pattern.
   */
  sent: object[] = []
  isClosed = false
  /**
   * Returns the channel so that calls can be chained.
   */
  on(_: string, { event }: { event: string }, handler: (message: { payload: object }) => void) {
    this.handlers.set(event, handler)
    return this
  }
  /**
   * Only keeps the callback. The channel counts as joined when a test calls join, which leaves
   * room to send something before that.
   */
  subscribe(onStatus: (status: string) => void) {
    this.onStatus = onStatus
  }
  send({ event, payload }: { event: string; payload: object }) {
    this.sent.push({ event, ...payload })
  }
}

/**
 * The newest channel for each topic. Every test renders anew, so 'thread:a' is replaced before it
 * is used again.
 */
const channels = new Map<string, FakeChannel>()

vi.mock('@/services/messaging/inbox-service', () => ({
  getCustomerPresence: vi.fn(),
  recordMerchantPresence: vi.fn(),
}))
// Vitest lifts this above the imports. That works because FakeChannel and `channels` are touched
// only when openChannel is called, after both exist.
vi.mock('@/services/messaging/open-channel', () => ({
  openChannel(topic: string, subscribe: (channel: FakeChannel) => void) {
    const channel = new FakeChannel()
    channels.set(topic, channel)
    subscribe(channel)
    return () => {
      channel.isClosed = true
    }
  },
}))

let presence: ThreadPresence
let openThread: (id: string | null) => void

/**
 * Runs both hooks as an inbox would and hands their results to the tests through the variables
 * above. Closing the thread also takes the user id from the heartbeat, which is how a test stops
 * it.
 */
function Inbox() {
  const [threadId, setThreadId] = useState<string | null>('a')
  openThread = setThreadId
  presence = useThreadPresence({ threadId, selfId: 'me', storeId: 'store' })
  useMerchantPresenceHeartbeat('store', threadId ? 'me' : undefined)
  return null
}

/**
 * The async form also lets promises settle between timers, and act applies the state changes that
 * follow.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const join = () => act(() => channels.get('thread:a')?.onStatus?.('SUBSCRIBED'))
/**
 * A missing channel or handler is passed over in silence, so a wrong event name shows up only in
 * the expectations.
 */
const receive = (event: string, payload: object) =>
  act(() => channels.get('thread:a')?.handlers.get(event)?.({ payload }))
const moveMouse = () => window.dispatchEvent(new Event('mousemove'))

// The clock is replaced before rendering, so timers that the hooks start on mounting are already
// under the test's control.
beforeEach(async () => {
  vi.useFakeTimers()
  vi.mocked(recordMerchantPresence).mockReset().mockResolvedValue()
  vi.mocked(getCustomerPresence).mockReset().mockResolvedValue({})
  await render(<Inbox />)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// The write on mounting is the first, and a mouse move at 43 seconds adds none. By 45 seconds a
// failed write and its repeat make 3, though the mouse moves twice. Ninety hidden seconds add
// nothing, becoming visible makes 4 at once, and after the thread closes it stays at 4.
test('the heartbeat is throttled, retries a failed write, and rests while hidden or stopped', async () => {
  const writes = vi.mocked(recordMerchantPresence)
  await pass(43_000)
  moveMouse()
  expect(writes).toHaveBeenCalledTimes(1)

  writes.mockRejectedValueOnce(new Error('Offline'))
  await pass(2000)
  moveMouse()
  moveMouse()
  expect(writes).toHaveBeenCalledTimes(3)

  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  await pass(90_000)
  expect(writes).toHaveBeenCalledTimes(3)
  visibility.mockReturnValue('visible')
  document.dispatchEvent(new Event('visibilitychange'))
  expect(writes).toHaveBeenCalledTimes(4)

  act(() => openThread(null))
  await pass(90_000)
  moveMouse()
  expect(writes).toHaveBeenCalledTimes(4)
})

// The customer's signal still shows at 3999 ms and is gone at 4000.
test("typing shows for four seconds, but not the user's own", async () => {
  receive('typing', { role: 'store', pid: 'me', is_typing: true })
  expect(presence.customerTyping).toBe(false)
  receive('typing', { role: 'customer' })
  await pass(3999)
  expect(presence.customerTyping).toBe(true)
  await pass(1)
  expect(presence.customerTyping).toBe(false)
})

// The read signal comes before the join, yet is expected first in the list. Typing at 0 ms is
// sent, the repeat at 2499 is dropped and the one at 2500 goes out. A false is sent at once, and
// so is the true after it. The array must match in length, so a signal too many would fail.
test('a read signal waits for the channel, and typing signals are throttled', async () => {
  presence.sendRead('a')
  join()
  presence.setTyping(true)
  await pass(2499)
  presence.setTyping(true)
  await pass(1)
  for (const isTyping of [true, false, true]) presence.setTyping(isTyping)
  expect(channels.get('thread:a')?.sent).toMatchObject([
    { event: 'read', role: 'store', pid: 'me' },
    ...[true, true, false, true].map((is_typing) => ({ event: 'typing', is_typing })),
  ])
})

test("only the customer's signals count, and none carries over to the next thread", async () => {
  const unknown = { customerOnline: false, customerReadAt: null }
  const signal = (role: string) => {
    receive('online', { role, online: true })
    receive('read', { role, at: '2030-01-01T00:00:00Z' })
  }
  signal('store')
  expect(presence).toMatchObject(unknown)
  signal('customer')
  await pass(10_000)
  expect(presence).toMatchObject({ customerOnline: true, customerReadAt: '2030-01-01T00:00:00Z' })

  // This answer takes 500 ms, and thread b is opened meanwhile. What was asked about thread a must
  // not make the customer of b look online.
  vi.mocked(getCustomerPresence).mockImplementationOnce(
    () => new Promise((resolve) => setTimeout(resolve, 500, { customerOnline: true })),
  )
  await pass(10_000)
  act(() => openThread('b'))
  await pass(500)
  expect(presence).toMatchObject(unknown)
  expect(channels.get('thread:a')?.isClosed).toBe(true)
})
