// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from '@/ui/testing/render'
import { takeToasts } from '@/ui/toast'
import { useMessage } from './use-message'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

let till: ReturnType<typeof useMessage> | undefined

function Till() {
  till = useMessage()
  return till.message?.title
}

test('a refused article is still named when the next one is scanned some seconds later', async () => {
  await render(<Till />)
  const say = (tone: 'success' | 'danger', title: string) =>
    act(async () => till?.showMessage({ tone, title }))
  const pass = (seconds: number) => act(async () => vi.advanceTimersByTime(seconds * 1000))
  await say('danger', 'Not found')
  await pass(5)
  expect(till?.message?.title).toBe('Not found')
  await say('success', 'Added: Soap')
  // The refusal had been up for 5 of its 6 seconds, so the success replaced it unread and it
  // became a toast.
  expect(takeToasts()).toMatchObject([{ title: 'Not found' }])
  await pass(4)
  expect(till?.message).toBeNull()

  await say('danger', 'Not found')
  await pass(7)
  expect(till?.message).toBeNull()
  await say('success', 'Added: Soap')
  // Here the refusal ran out by itself after 6 seconds. Its timer also forgot it as unread, so the
  // next message has nothing to turn into a toast.
  expect(takeToasts()).toEqual([])

  await say('danger', 'Not found')
  await say('danger', 'Out of stock')
  await pass(13)
  // One refusal replaced another, so the second stays 8 + 6 = 14 seconds: still there after 13,
  // gone after 15.
  expect(till?.message?.title).toBe('Out of stock')
  await pass(2)
  expect(till?.message).toBeNull()
})
