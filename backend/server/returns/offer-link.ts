import type { Backend } from '../backend.ts'
import { readLink, signLink } from '../link-token.ts'

const USE = 'credit-offer'

/** A return is offered credit once and takes one answer, so its link works once without being stored. */
export async function offerLink(backend: Backend, returnId: string): Promise<string> {
  return `${backend.settings.publicUrl}/credit-offer?token=${await signLink(backend, USE, { returnId })}`
}

/** The return that a link's token names, or null for a token that is not ours. */
export const returnOfToken = (backend: Backend, token: string): Promise<string | null> =>
  readLink(backend, USE, token, 'returnId')
