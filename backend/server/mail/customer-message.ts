import type { Backend } from '../backend.ts'
import { type Letter, renderMail } from './mail-template.ts'
import { storeLogoForMail } from './store-logo.ts'

export type CustomerMessage = Omit<Letter, 'from' | 'logo' | 'replyTo'>

/**
 * Sends a store's message to a customer now, under the store's name and with replies going to the store. Every
 * such message passes through here, also those that were queued.
 */
export async function sendCustomerMessage(
  backend: Backend,
  storeId: string,
  message: CustomerMessage,
  identity?: Parameters<Backend['sendMail']>[1],
): Promise<void> {
  const [store] = await backend.database.query<{ store_name: string; email: string | null }>(
    'select store_name, email from stores where id = $1',
    [storeId],
  )
  if (!store) throw new Error('The store does not exist')
  const replyTo = store.email?.trim() || undefined
  const logo = await storeLogoForMail(backend.database, storeId)
  await backend.sendMail(renderMail({ ...message, from: store.store_name, logo, replyTo }), identity)
}
