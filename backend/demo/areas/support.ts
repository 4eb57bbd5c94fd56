/*
 * Opens one support ticket for the first store in its owner's name, looking up the owner and
 * creating the ticket in one transaction.
 */
import { createTicket } from '../../server/support/tickets.ts'
import type { Demo } from '../demo-context.ts'

/** An open request of the first store's owner. */
export default async function raiseSupportRequest({ backend, stores }: Demo): Promise<void> {
  await backend.database.transaction(async (inside) => {
    const [store] = await inside.query<{ owner_id: string }>('select owner_id from stores where id = $1', [
      stores.first,
    ])
    // Without the store there is no owner to raise the ticket for, so nothing is created.
    if (!store) return
    await createTicket(
      inside,
      { storeId: stores.first, userId: store.owner_id },
      {
        subject: 'Moving our M-Pesa till to a new number',
        message: 'We get a new till number next month. Can both take payments during the changeover?',
        support_type: 'payments_billing',
      },
    )
  })
}
