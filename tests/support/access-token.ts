/*
 * Replaces the access token in the session that the page keeps in local storage, signing it with
 * the running program's own secret so that the signature still verifies.
 */
import type { Page } from '@playwright/test'
import { decodeJwt, type JWTPayload, SignJWT } from 'jose'
import { namespacedKey, storageNamespace } from '../../src/foundation/runtime/local-storage.ts'
import { keys } from './fixtures.ts'

/** Gives the page's session another access token, which applies when the page is next loaded. */
export async function changeAccessToken(page: Page, claims: JWTPayload): Promise<void> {
  const key = namespacedKey(storageNamespace(), 'backend_session')
  const session = JSON.parse((await page.evaluate((key) => localStorage.getItem(key), key)) ?? '')
  // Given claims win over the stored ones: passing only exp changes the expiry and leaves the
  // rest.
  session.access_token = await new SignJWT({ ...decodeJwt(session.access_token), ...claims })
    .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
    .sign(Buffer.from(keys().secret, 'base64url'))
  await page.evaluate(([key, text]) => localStorage.setItem(key, text), [
    key,
    JSON.stringify(session),
  ] as const)
}
