import { jwtVerify, SignJWT } from 'jose'
import type { Backend } from './backend.ts'

const secretOf = ({ keys }: Pick<Backend, 'keys'>) => Buffer.from(keys.secret, 'base64url')

/** What a mailed link carries in place of a sign-in. It has no role, so it can't be used as a session token. */
export const signLink = (
  backend: Pick<Backend, 'keys'>,
  use: string,
  claims: Record<string, string>,
): Promise<string> =>
  new SignJWT({ ...claims, use }).setProtectedHeader({ alg: 'HS256' }).sign(secretOf(backend))

/** A claim of a link's token; null if the token is not ours, or made for another use. */
export async function readLink(
  backend: Pick<Backend, 'keys'>,
  use: string,
  token: string,
  claim: string,
): Promise<string | null> {
  const verifiedToken = await jwtVerify(token, secretOf(backend), { algorithms: ['HS256'] }).catch(() => null)
  return verifiedToken?.payload.use === use ? String(verifiedToken.payload[claim]) : null
}
