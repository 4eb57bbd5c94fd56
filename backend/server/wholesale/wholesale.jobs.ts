import * as z from 'zod'
import { agencyOrPlatformSender } from '../agencies/agency-sender.ts'
import { Continuation, defineJob } from '../jobs/job.ts'
import { defineSchedule, defineStoreSchedule } from '../jobs/schedule.ts'
import { deliver, MAIL_ATTEMPTS } from '../mail/mail.jobs.ts'
import { renderMail } from '../mail/mail-template.ts'
import { pageInStore } from '../mail/page-in-store.ts'
import { endSilence, followPayment } from './escrow.ts'
import { Refusal } from './escrow-money.ts'

export const ageWholesale = defineStoreSchedule({
  name: 'wholesale.age',
  at: '00:10',
  stores: 'exists (select from b2b_buyer_accounts a where a.store_id = s.id)',
  run: async (storeId, { backend }) => {
    await backend.database.query('select app.age_wholesale($1)', [storeId])
  },
})

export const checkHoldJob = defineJob({
  name: 'wholesale.check-hold',
  payload: z.object({ storeId: z.string(), escrowId: z.string() }),
  run: async ({ storeId, escrowId }, { backend }) => {
    const { decision } = await followPayment(backend, storeId, escrowId).catch((failure) => {
      // The decision is withdrawn, and those who can decide again have been told.
      if (failure instanceof Refusal) return { decision: undefined }
      throw failure
    })
    // Another process is moving the money. Should it stop halfway, this job takes over.
    if (decision) return new Continuation({ afterSeconds: 60 })
    await endSilence(backend, storeId, escrowId)
    return undefined
  },
})

export const checkHolds = defineSchedule({
  name: 'wholesale.check-holds',
  every: 'hour',
  run: async ({ backend: { database, settings } }) => {
    if (!settings.platformStripeKey) return
    const followedEscrows = await database.query<{ storeId: string; escrowId: string }>(
      // A payment page closes after a day, and the processor may be out of reach for days. Older orders don't say when theirs
      // was opened, nor does a restored backup.
      `select buyer_store_id as "storeId", id as "escrowId" from sourcing_escrows
       where status = 'held' or decision <> status or status = 'pending_payment'
         and coalesce(payment_opened_at, created_at + interval '30 days') > app.now() - interval '8 days'`,
    )
    for (const one of followedEscrows)
      await checkHoldJob.enqueue(database, one, { key: one.escrowId, storeId: one.storeId })
  },
})

/** Their links stop by the clock; this is for the console, which filters invitations by their stored status. */
export const expireSupplierInvites = defineSchedule({
  name: 'wholesale.expire-supplier-invites',
  every: 'hour',
  run: ({ backend }) =>
    backend.database.query(
      `update b2b_supplier_invites set status = 'expired' where status = 'pending' and expires_at <= app.now()`,
    ),
})

export const paymentClaimedJob = defineJob({
  name: 'wholesale.payment-claimed',
  attempts: MAIL_ATTEMPTS,
  payload: z.object({ invoiceId: z.string() }),
  run: async ({ invoiceId }, context) => {
    const { backend } = context
    const [claim] = await backend.database.query<
      Record<'email' | 'store_id' | 'number' | 'buyer' | 'balance', string> & { agency_id: string | null }
    >(
      `select u.email, i.store_id, s.agency_id, i.invoice_number as number, c.name as buyer,
         app.money_text(s.id, i.amount - i.amount_paid) as balance
       from b2b_invoices i join stores s on s.id = i.store_id join users u on u.id = s.owner_id
       join b2b_buyer_accounts a on a.id = i.buyer_account_id join customers c on c.id = a.customer_id
       where i.id = $1 and i.status not in ('paid', 'void')`,
      [invoiceId],
    )
    if (!claim) return
    const { origin, letterhead } = await agencyOrPlatformSender(backend, claim.agency_id)
    const mail = renderMail({
      ...letterhead,
      to: claim.email,
      subject: `${claim.buyer} reports paying ${claim.number}`,
      text: [
        `${claim.buyer} has marked ${claim.number} (${claim.balance}) as paid.`,
        'The invoice stays open until you record the payment.',
      ],
      button: { label: 'Open invoices', url: `${origin}${pageInStore(claim.store_id, '/b2b/invoices')}` },
    })
    // Not queued: while the mail server is down, the payment may be recorded, and each attempt looks again.
    await deliver(context, (identity) => backend.sendMail(mail, identity))
  },
})
