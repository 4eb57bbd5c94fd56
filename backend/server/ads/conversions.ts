/*
 * Reports a store's purchases to Google and Meta as conversions, with emails and phone numbers
 * sent only as hashes. Both exported functions pass a sender to one shared loop, which claims a
 * batch, drops purchases that cannot be matched, sends the rest and records the outcome. The rows
 * of `ads_conversion_capture` are the state that carries over between runs: they are stamped after
 * a successful send and deleted after a failed one.
 */
import type { protos } from '@google-ads/datamanager'
import type { CustomData, ServerEvent } from 'facebook-nodejs-business-sdk'
import type { CountryCode } from 'libphonenumber-js'
import { internationalNumber } from '../messages/phone-number.ts'
import { NotConnected } from '../oauth/connection.ts'
import { withAccessToken } from '../oauth/tokens.ts'
import { callProvider } from '../providers/call-provider.ts'
import { sha256 } from '../sha256.ts'
import type { AdProvider, AdStore } from './ad-account.ts'
import { readAdSettings } from './ad-settings.ts'
import { googleCustomerOf } from './google-client.ts'
import { callMeta } from './meta-client.ts'

type IngestRequest = protos.google.ads.datamanager.v1.IIngestEventsRequest
/** The REST interface takes a timestamp as text. */
type GoogleEvent = Omit<protos.google.ads.datamanager.v1.IEvent, 'eventTimestamp'> & {
  eventTimestamp: string
}
type MetaEvent = Pick<ServerEvent, 'event_name' | 'event_id' | 'event_time' | 'action_source'> & {
  user_data: Record<'em' | 'ph', string[]>
  custom_data: Pick<CustomData, 'value' | 'currency'>
}

interface Purchase {
  id: string
  at: string
  value: number
  currency: string
  email: string | null
  phone: string | null
  /** The store's, for its customers' numbers without a country code. */
  country: CountryCode | null
  gclid: string | null
}

/** A day inside what each platform accepts. */
const DAYS_BACK = { google: 62, meta: 6 }

/**
 * Gives a list of one hash or none, so callers can spread or assign it without testing for a
 * missing value.
 */
const hashOf = (text: string | undefined) => (text ? [sha256(text)] : [])
const emailOf = ({ email }: Purchase) => (email?.includes('@') ? email.trim().toLowerCase() : undefined)
/**
 * Gives the digits without the plus, so "+15550100123" becomes "15550100123". A number that does
 * not come back in international form counts as none. Meta's hash uses the bare digits, while
 * `googleEvent` puts the plus back.
 */
function phoneOf({ phone, country }: Purchase) {
  const number = internationalNumber(phone ?? '', country)
  return number.startsWith('+') ? number.slice(1) : undefined
}

/** The platforms drop a repeated purchase id, which covers a batch whose answer was lost. */
async function report(
  { backend: { database }, storeId }: AdStore,
  provider: AdProvider,
  inStore: boolean,
  send: (batch: Purchase[]) => Promise<unknown>,
): Promise<number> {
  // Shared by the delete and the update so that both touch exactly the claimed rows. The ids
  // travel as one comma-separated text, which SQL splits again.
  const reportedRecords = `store_id = $1 and provider = $2 and record_id = any (string_to_array($3, ',')::uuid[])`
  // Runs until a claim comes back empty or a send fails.
  for (let count = 0; ; ) {
    const rows = await database.query<{ purchase: Purchase }>(
      'select app.claim_ad_conversions($1, $2, $3, $4) as purchase',
      [storeId, provider, inStore, DAYS_BACK[provider]],
    )
    if (!rows.length) return count
    const purchases = rows.map(({ purchase }) => purchase)
    const values = [storeId, provider, purchases.map(({ id }) => id).join()]
    // A phone number may turn out to be none, and one purchase without a clue would fail the whole batch.
    const batch = purchases.filter((one) => emailOf(one) || phoneOf(one) || one.gclid)
    try {
      // When no purchase has a clue, nothing is sent, yet the rows are still stamped below.
      if (batch.length) await send(batch)
    } catch (error) {
      // Removes the capture rows of this batch, including purchases filtered out, so none stays
      // recorded as claimed. Earlier batches keep their stamp.
      await database.query(`delete from ads_conversion_capture where ${reportedRecords}`, values)
      throw error
    }
    await database.query(
      `update ads_conversion_capture set uploaded_at = app.now() where ${reportedRecords}`,
      values,
    )
    // Counts what was sent, not what was claimed: of 10 claimed purchases with 2 lacking a clue,
    // 10 are stamped and 8 counted.
    count += batch.length
  }
}

function googleEvent(purchase: Purchase, inStore: boolean): GoogleEvent {
  // Google hashes its own mailboxes without their dots.
  const email = emailOf(purchase)?.replace(/\.(?=.*@(?:gmail|googlemail)\.com$)/g, '')
  const phone = phoneOf(purchase)
  const userIdentifiers = [
    ...hashOf(email).map((emailAddress) => ({ emailAddress })),
    ...hashOf(phone && `+${phone}`).map((phoneNumber) => ({ phoneNumber })),
  ]
  // Identifiers are left out altogether when absent, rather than sent as null or an empty list.
  return {
    transactionId: purchase.id,
    eventTimestamp: new Date(purchase.at).toISOString(),
    eventSource: inStore ? 'IN_STORE' : 'WEB',
    conversionValue: purchase.value,
    currency: purchase.currency,
    ...(purchase.gclid && { adIdentifiers: { gclid: purchase.gclid } }),
    ...(userIdentifiers.length > 0 && { userData: { userIdentifiers } }),
  }
}

export async function reportToGoogle(store: AdStore, inStore: boolean, productDestinationId: string) {
  // Checked before anything is claimed, so a store that is not connected leaves no capture rows
  // behind.
  if (!(await readAdSettings(store, 'google')).dm_connected) throw new NotConnected('google_data_manager')
  const { customerId, managerId } = await googleCustomerOf(store)
  // The conversions belong to the customer account. The login is the manager account where there
  // is one, otherwise the customer itself.
  const destination: protos.google.ads.datamanager.v1.IDestination = {
    operatingAccount: { accountType: 'GOOGLE_ADS', accountId: customerId },
    loginAccount: { accountType: 'GOOGLE_ADS', accountId: managerId ?? customerId },
    productDestinationId,
  }
  // Rows are claimed under "google", but the token belongs to the separate "google_data_manager"
  // connection. The token is obtained inside the sender, so a failure there also releases the
  // batch.
  return report(store, 'google', inStore, (batch) =>
    withAccessToken({ ...store, provider: 'google_data_manager' }, (bearer) =>
      callProvider(store.backend, 'google_data_manager', '/v1/events:ingest', {
        bearer,
        json: {
          destinations: [destination],
          encoding: 'HEX',
          events: batch.map((purchase) => googleEvent(purchase, inStore)),
        } satisfies Omit<IngestRequest, 'events'> & { events: GoogleEvent[] },
      }),
    ),
  )
}

/**
 * Reports in-store purchases first, then the others. An error in the first pass ends the call
 * before the second begins.
 */
export async function reportToMeta(store: AdStore, pixelId: string) {
  for (const inStore of [true, false]) {
    await report(store, 'meta', inStore, (batch) => {
      // Meta takes whole seconds where `Date.parse` gives milliseconds, so 1500 becomes 1. A
      // missing email or phone becomes an empty list.
      const data = batch.map(
        (purchase): MetaEvent => ({
          event_name: 'Purchase',
          event_id: purchase.id,
          event_time: Math.floor(Date.parse(purchase.at) / 1000),
          // "website" needs the shopper's user agent, which is not kept.
          action_source: inStore ? 'physical_store' : 'other',
          user_data: { em: hashOf(emailOf(purchase)), ph: hashOf(phoneOf(purchase)) },
          custom_data: { value: purchase.value, currency: purchase.currency },
        }),
      )
      return callMeta(store, `${pixelId}/events`, { json: { data } })
    })
  }
}
