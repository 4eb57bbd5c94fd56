import { randomUUID } from 'node:crypto'
import { appSettingsOf, OAUTH_PROVIDERS } from '../server/oauth/directory.ts'
import type { TokenResponse } from '../server/oauth/tokens.ts'
import type { HeardRequest } from './stand-in.ts'

/** The settings of the platform's OAuth apps in tests. */
export const OAUTH_APPS: Record<string, string> = Object.fromEntries(
  Object.keys(OAUTH_PROVIDERS).flatMap((name) => {
    const [id, secret] = appSettingsOf(name)
    return [
      [id, `${name}-app`],
      [secret, `SECRET-of-${name}`],
    ]
  }),
)

/** A provider's token endpoint. Each grant replaces both tokens, and the earlier ones stop working. */
export function tokenIssuer() {
  const validTokens = { access: '', refresh: '' }
  return {
    valid: validTokens,
    accepts: ({ headers }: HeardRequest) => headers.authorization === `Bearer ${validTokens.access}`,
    /** Google's way: one token ends all that the person has granted. */
    revokeAll() {
      Object.assign(validTokens, { access: '', refresh: '' })
      return {}
    },
    grant({ form }: HeardRequest) {
      if (form.grant_type === 'refresh_token' && form.refresh_token !== validTokens.refresh) {
        return Response.json({ error: 'invalid_grant' }, { status: 400 })
      }
      Object.assign(validTokens, { access: `SECRET-${randomUUID()}`, refresh: `SECRET-${randomUUID()}` })
      return {
        token_type: 'bearer',
        access_token: validTokens.access,
        refresh_token: validTokens.refresh,
        expires_in: 3600,
      } satisfies TokenResponse
    },
  }
}
