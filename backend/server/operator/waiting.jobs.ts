import { defineSchedule } from '../jobs/schedule.ts'
import { tellOperatorsDaily } from './tell-operators.ts'

const FOR_A_DAY = `< app.now() - interval '1 day'`

/** Each with the table and condition that count it. */
const QUEUES = [
  {
    subject: 'Refunds that wait for you to send them',
    text: 'Shoppers were told that they get this money back. The platform’s account took it, so only you can send it.',
    capability: 'money_movement',
    page: '/super/fulfillment',
    waiting: `app.marketplace_refunds where sent_at is null and created_at ${FOR_A_DAY}`,
  },
  {
    subject: 'Disputes that wait for your decision',
    text: 'Buyers and sellers can’t end them without you. If you asked one of them to reply, a week has passed since the dispute began.',
    capability: 'money_movement',
    page: '/super/disputes',
    waiting: `marketplace_disputes where environment = 'production' and (
      status in ('open', 'under_review') and created_at ${FOR_A_DAY}
      or status in ('awaiting_buyer', 'awaiting_seller') and created_at < app.now() - interval '7 days')`,
  },
  {
    subject: 'Sellers who wait for you to admit them',
    text: 'They have applied, and can’t open their store before you decide.',
    capability: 'merchant_admin',
    page: '/super/applications',
    waiting: `merchant_applications where status = 'pending' and created_at ${FOR_A_DAY}`,
  },
  {
    subject: 'Sellers who wait for you to review their products',
    text: 'Shoppers can’t buy these products before you approve them.',
    capability: 'merchant_admin',
    page: '/super/listing-reviews',
    waiting: `merchant_listing_reviews where status = 'pending' and submitted_at ${FOR_A_DAY}
      and app.marketplace_flag('storefront.marketplace_enabled')`,
  },
  {
    subject: 'Agencies that wait for you to admit them',
    text: 'They have applied, and can’t begin before you decide.',
    capability: 'agency_admin',
    page: '/super/agency-applications',
    waiting: `agency_applications where status = 'pending' and created_at ${FOR_A_DAY}`,
  },
  {
    subject: 'Agencies that wait for you to take them live',
    text: 'They have set up all that it takes, and can’t invite merchants before that.',
    capability: 'agency_admin',
    page: '/super/agencies',
    waiting: `agencies a where status = 'provisioning' and created_at ${FOR_A_DAY}
      and not exists (select from app.agency_checklist(a) where category = 'blocking' and not passes)`,
  },
  {
    subject: 'Stores that wait for you to let them sell wholesale',
    text: 'They or their agency have asked, and expect your answer by email.',
    capability: 'agency_admin',
    page: '/super/b2b-conversions',
    waiting: `agency_b2b_conversion_requests
      where status = 'pending' and environment = 'production' and requested_at ${FOR_A_DAY}`,
  },
  {
    subject: 'Messages that wait for your answer',
    text: 'Visitors sent them through the contact page.',
    capability: 'broadcasts',
    page: '/super/contact',
    waiting: `contact_submissions where status = 'new' and created_at ${FOR_A_DAY}`,
  },
]

/** Otherwise only the console shows what people wait for, and some operators open it once a month, for the payouts. */
export const remindOfWaitingPeople = defineSchedule({
  name: 'operator.waiting-people',
  every: 'hour',
  run: async ({ backend }) => {
    for (const { subject, text, capability, page, waiting } of QUEUES) {
      const [queue] = await backend.database.query<{ length: number }>(
        `select count(*)::integer as length from ${waiting}`,
      )
      if (!queue?.length) continue
      await tellOperatorsDaily(backend, capability, subject, {
        subject: `${subject}: ${queue.length}`,
        text: [text],
        button: { label: 'Open the list', url: page },
      })
    }
  },
})
