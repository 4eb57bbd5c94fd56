import type { Backend } from '../backend.ts'
import { readLink, signLink } from '../link-token.ts'

const USE = 'order'

type Addresses = Pick<Backend, 'keys'> & { settings: Pick<Backend['settings'], 'storefrontUrl'> }

/**
 * Where the mails about an order lead: to that order, without an account. What opens it stands after the #, which browsers
 * send to no server and no other page.
 */
export const orderLink = async (backend: Addresses, orderId: string): Promise<string> =>
  `${backend.settings.storefrontUrl}/order#${await signLink(backend, USE, { order: orderId })}`

export const orderButton = async (backend: Addresses, orderId: string, label = 'View your order') => ({
  label,
  url: await orderLink(backend, orderId),
})

/** The order that a link's token names, or null for a token that is not ours. */
export const orderOfToken = (backend: Pick<Backend, 'keys'>, token: string): Promise<string | null> =>
  readLink(backend, USE, token, 'order')
