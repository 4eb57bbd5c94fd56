/*
 * Checks that each feature flag brings back only its own scopes, and that the remaining ones keep
 * the order in which they were requested.
 */
import { expect, test } from 'vitest'
import { filterConsentScopes } from './consent-scopes'

test.each([
  [false, false, ['other', 'read']],
  [true, false, ['b2b:read', 'other', 'read']],
  [false, true, ['other', 'disputes:write', 'read']],
])('with wholesale %s and marketplace %s a merchant is asked for %j', (wholesale, marketplace, visible) => {
  expect(
    filterConsentScopes(['b2b:read', 'other', 'disputes:write', 'read'], wholesale, marketplace),
  ).toEqual(visible)
})
