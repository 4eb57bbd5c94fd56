/*
 * Sends one record to Klaviyo, as a profile if its type is of the customer kind and otherwise as
 * an event with the profile inside. The record is read afresh on each attempt, so a retry sends
 * its present state or skips it. The outcome goes to the activity list before an error is thrown
 * on to the job.
 */
import type { EventCreateQueryV2, ProfileUpsertQuery } from 'klaviyo-api'
import type { JobContext } from '../jobs/job.ts'
import { NotConnected, tellRefused } from '../oauth/connection.ts'
import { isRefusedAccount, ProviderError } from '../providers/provider-error.ts'
import { failureOf, type Outcome, recordActivity } from './activity.ts'
import { connectionOf, postKlaviyo } from './client.ts'
import { EVENT_TYPES, type EventType, eventOf, isIdentified, profileOf, readRecords } from './records.ts'

/** Sends a record as it is now. Only a failure that may pass is thrown, for the job to retry. */
export async function forward(
  { backend, attempt, enqueuedAt }: JobContext,
  storeId: string,
  type: EventType,
  recordId: string,
): Promise<void> {
  const connection = connectionOf(backend, storeId)
  const report = (outcome: Outcome) =>
    recordActivity(connection, type, [recordId], { ...outcome, attempts: attempt })
  const [record] = await readRecords(connection, type, [recordId])
  if (!record) return report({ status: 'skipped', error: 'it no longer applies' })
  if (!isIdentified(record))
    return report({ status: 'skipped', error: 'no email address or international phone number' })

  const sendProfile = () =>
    postKlaviyo<ProfileUpsertQuery>(connection, 'profile-import', {
      data: profileOf(record, record.properties),
    })
  // The time at which the job was queued goes along, and that stays the same however late a retry
  // succeeds.
  const sendEvent = () =>
    postKlaviyo<EventCreateQueryV2>(connection, 'events', {
      data: {
        type: 'event',
        attributes: {
          ...eventOf(type, record, enqueuedAt.toISOString()),
          profile: { data: profileOf(record) },
        },
      },
    })
  try {
    const httpStatus = await (EVENT_TYPES[type].kind === 'customer' ? sendProfile() : sendEvent())
    await report({ status: 'sent', httpStatus })
  } catch (error) {
    await report(failureOf(error))
    // The key lacks a right, or the plan has lapsed: what happens until that is mended is sent afterwards.
    const isRefused = isRefusedAccount(error)
    if (isRefused) await tellRefused(backend, storeId, 'marketing')
    const isFinal = error instanceof NotConnected || (error instanceof ProviderError && !error.isTemporary)
    // A plain 400 ends here, recorded as failed. An outage, a refused account or an error of an
    // unknown kind is thrown.
    if (isRefused || !isFinal) throw error
  }
}
