/**
 * Creates the PKCE verifier and its challenge, both as base64url without padding, so 32 random
 * bytes give a verifier of 43 characters.
 */
const base64Url = (bytes: Uint8Array) =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')

export const createPkceVerifier = () => base64Url(crypto.getRandomValues(new Uint8Array(32)))

/** By the S256 method. */
export async function pkceChallengeFor(verifier: string): Promise<string> {
  return base64Url(new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier))))
}
