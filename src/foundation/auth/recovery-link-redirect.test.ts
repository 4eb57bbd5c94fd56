/*
 * Checks that only a recovery link that landed outside the reset page is redirected, with its
 * query and fragment intact.
 */
import { expect, test } from 'vitest'
import { recoveryTarget } from './recovery-link-redirect.tsx'

test.each([
  ['/', '#access_token=t&type=recovery', 'https://mv.test/reset-password?a=1#access_token=t&type=recovery'],
  ['/reset-password', '#access_token=t&type=recovery', null],
  ['/', '#access_token=t&type=magiclink', null],
  ['/', '', null],
])('a link to %s%s leads to %s', (path, hash, target) => {
  expect(recoveryTarget(new URL(`https://mv.test${path}?a=1${hash}`))).toBe(target)
})
