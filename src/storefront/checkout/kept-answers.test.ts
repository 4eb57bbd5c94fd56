/*
 * Checks who gets the kept answers back, with a map standing in for the session storage.
 */
import { expect, test, vi } from 'vitest'
import { keepAnswers, recallAnswers } from './kept-answers'

test('what a guest typed goes along into their account, and is not for whoever signs in next', () => {
  const stored = new Map<string, string>()
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  })
  // Kept for nobody in particular, so the next account may read it.
  keepAnswers(null, { time: '2026-12-29T18:00' })
  expect(recallAnswers('amina')).toEqual({ time: '2026-12-29T18:00' })
  // Merges with the guest's answer and puts both under this account, which shuts out other
  // accounts and guests.
  keepAnswers('amina', { method: 'pickup' })
  expect(recallAnswers('amina')).toEqual({ time: '2026-12-29T18:00', method: 'pickup' })
  expect(recallAnswers('brian')).toEqual({})
  expect(recallAnswers(null)).toEqual({})
})
