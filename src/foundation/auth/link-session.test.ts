/*
 * Checks that a link yields a session only with both tokens, that the type `recovery` alone sets
 * `isRecovery`, and that the path keeps the query but drops the fragment.
 */
import { expect, test } from 'vitest'
import { linkSessionOf } from './link-session.ts'

test.each([
  ['#access_token=a&refresh_token=r&type=magiclink', { isRecovery: false }],
  ['#access_token=a&refresh_token=r&type=recovery', { isRecovery: true }],
  ['#access_token=a', null],
  ['#prices', null],
])('a page opened at %s brings the session %o', (hash, expected) => {
  const session = linkSessionOf(new URL(`https://mv.test/account?tab=orders${hash}`))
  expect(session).toEqual(
    expected && { access_token: 'a', refresh_token: 'r', path: '/account?tab=orders', ...expected },
  )
})
