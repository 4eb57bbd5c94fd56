/*
 * Checks the order of the inbox and the subject and sender that a reply starts with.
 */
import { expect, test } from 'vitest'
import { byNeed, personaFor, replySubject } from './inbox-rules'

test('unsorted messages come first, then each class with its newest first', () => {
  // Written in the expected order. The spam message is the newest and still last, so class must
  // outweigh date.
  const messages = [
    { priority: null, created_at: '2025-05-01T10:00:00Z' },
    { priority: 'urgent', created_at: '2025-05-08T10:00:00Z' },
    { priority: 'urgent', created_at: '2025-05-07T10:00:00Z' },
    { priority: 'spam', created_at: '2025-05-09T10:00:00Z' },
  ] as const
  // Reversed first, so that sorting has work to do, and on a copy, because `reverse` and `sort`
  // change their array.
  expect([...messages].reverse().sort(byNeed)).toEqual(messages)
})

test.each([
  ['Re: Prices', 'enterprise', 'Re: Prices', 'sales'],
  ['re: prices', 'Billing', 'Re: re: prices', 'billing'],
  [null, 'press', 'Re: your message', 'support'],
])('a reply to %s about %s starts as "%s" from %s', (subject, topic, prefilled, persona) => {
  expect([replySubject(subject), personaFor(topic)]).toEqual([prefilled, persona])
})
