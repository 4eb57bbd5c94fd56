/*
 * Checks the registration notes of four providers against the permissions that the backend's OAuth
 * directory requests.
 */
import { expect, test } from 'vitest'
import { OAUTH_PROVIDERS } from '../../../backend/server/oauth/directory.ts'
import { AGENCY_INTEGRATION_PROVIDERS } from './providers'

test.each(['klaviyo', 'shopify', 'meta_channel', 'meta_ads'] as const)(
  'an agency that registers its app (%s) is told every permission that its merchants are asked for',
  (name) => {
    const note = AGENCY_INTEGRATION_PROVIDERS.find(({ provider }) => provider === name)?.registrationNote
    // A missing note leaves every scope unnamed, so an absent provider fails too.
    const unnamed = OAUTH_PROVIDERS[name].scope.split(/[ ,]/).filter((scope) => !note?.includes(scope))
    expect(unnamed).toEqual([])
  },
)
