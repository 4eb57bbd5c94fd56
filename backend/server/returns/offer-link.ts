import { senderToMerchant } from '../agencies/agency-sender.ts'
import type { Backend } from '../backend.ts'
import { readLink, signLink } from '../link-token.ts'

const USE = 'credit-offer'

/** A return is offered credit once and takes one answer, so its link works once without being stored. */
export async function offerLink(backend: Backend, storeId: string, returnId: string): Promise<string> {
  const token = await signLink(backend, USE, { returnId })
  // Shoppers of an agency's merchants don't see the platform's address.
  const { origin } = await senderToMerchant(backend, storeId)
  return `${origin}/credit-offer?token=${token}`
}

/** The return that a link's token names, or null for a token that is not ours. */
export const returnOfToken = (backend: Backend, token: string): Promise<string | null> =>
  readLink(backend, USE, token, 'returnId')
