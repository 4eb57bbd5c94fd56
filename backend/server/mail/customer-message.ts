import { agencySender } from '../agencies/agency-sender.ts'
import type { Backend } from '../backend.ts'
import { callExtension, selectedExtension } from '../extensions/providers.ts'
import { sendFromStore } from '../messages/resend.ts'
import { takeMail } from './allowance.ts'
import { nameOfMail } from './mail.ts'
import { type Letter, renderMail } from './mail-template.ts'
import { supportMailbox } from './platform-mailbox.ts'
import { storeLogoForMail } from './store-logo.ts'

export interface CustomerMessage extends Omit<Letter, 'from' | 'logo' | 'replyTo'> {
  /** Nobody expects it right now: when the store has sent much, others go first. */
  mayWait?: boolean
}

/**
 * Sends a store's message to a customer now, under the store's name and with replies going to the store, or to the
 * platform while the store is closed. Every such message passes through here, also those that were queued. Returns who
 * carried it.
 */
export async function sendCustomerMessage(
  backend: Backend,
  storeId: string,
  { mayWait, ...message }: CustomerMessage,
  identity?: Parameters<Backend['sendMail']>[1],
): Promise<string> {
  const [store] = await backend.database.query<{
    store_name: string
    email: string | null
    agency_id: string | null
    is_closed: boolean | null
  }>(
    `select store_name, email, agency_id, (select is_suspended from app.merchant_stores m where m.id = s.id) as is_closed
     from stores s where id = $1`,
    [storeId],
  )
  if (!store) throw new Error('The store does not exist')
  const replyTo = store.is_closed ? await supportMailbox(backend) : store.email?.trim() || undefined
  const logo = await storeLogoForMail(backend.database, storeId)
  const mail = renderMail({ ...message, from: store.store_name, logo, replyTo })
  const id = identity && `${storeId}-${nameOfMail(identity)}`
  const extension = await selectedExtension(backend, storeId, 'EmailProvider')
  if (extension) {
    await callExtension(backend, extension, { id, type: 'email.send', store_id: storeId, data: mail })
    return extension.name
  }
  if (await sendFromStore(backend, storeId, mail, id)) return 'resend'
  await takeMail(backend, storeId, mayWait)
  // Shoppers of an agency's merchants don't see the platform's address either.
  const agency = store.agency_id && (await agencySender(backend, store.agency_id))
  await backend.sendMail(
    { ...mail, fromAddress: agency ? agency.letterhead.fromAddress : undefined },
    identity,
  )
  return 'platform'
}
