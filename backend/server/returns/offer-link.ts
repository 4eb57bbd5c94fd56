import { jwtVerify, SignJWT } from 'jose'
import { senderToMerchant } from '../agencies/agency-sender.ts'
import type { Backend } from '../backend.ts'

const USE = 'credit-offer'

const secretOf = (backend: Backend) => Buffer.from(backend.keys.secret, 'base64url')

/** A return is offered credit once and takes one answer, so its link works once without being stored. */
export async function offerLink(backend: Backend, storeId: string, returnId: string): Promise<string> {
  const token = await new SignJWT({ use: USE, returnId })
    .setProtectedHeader({ alg: 'HS256' })
    .sign(secretOf(backend))
  // Shoppers of an agency's merchants don't see the platform's address.
  const { origin } = await senderToMerchant(backend, storeId)
  return `${origin}/credit-offer?token=${token}`
}

/** The return that a link's token names, or null for a token that is not ours. */
export async function returnOfToken(backend: Backend, token: string): Promise<string | null> {
  const read = await jwtVerify(token, secretOf(backend), { algorithms: ['HS256'] }).catch(() => null)
  return read?.payload.use === USE ? String(read.payload.returnId) : null
}
