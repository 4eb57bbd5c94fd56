/*
 * Sends queued journal entries to one QuickBooks company and keeps their state in
 * app.quickbooks_entries. syncBatch reads due entries, marks those without mapped accounts as
 * skipped and passes the others one by one to send, which leases an entry, posts it and records
 * the outcome. An entry that is refused doesn't stop the batch, while an outage does. syncNow
 * first makes failed and waiting entries due again, and the last two functions report on the
 * queue.
 */
import { HttpError } from '../edge-function.ts'
import { ProviderError } from '../providers/provider-error.ts'
import type { Company } from './client.ts'
import { postEntry, type QueuedEntry } from './post-entry.ts'

/**
 * More are read than posted, so that a batch can clear many unmapped entries at once and still
 * find some to send.
 */
const ENTRIES_READ = 200
const ENTRIES_POSTED = 25
const ATTEMPTS = 10

/**
 * An entry without lines must be ruled out by itself, since every() is true for an empty array.
 */
const isPostable = ({ lines }: QueuedEntry) => lines.length > 0 && lines.every((line) => line.accountId)

/** Newest first, so that today's sales don't wait for hours behind the first copy of the journal. */
function waitingEntries({ backend, storeId, realmId }: Company) {
  // The limit applies before the join, so the lines are worked out for at most 200 entries.
  return backend.database.query<QueuedEntry>(
    `select q.entry_id, q.request_id, e.entry_date::text as date,
       concat_ws(' ', e.entry_number, e.description) as note, app.quickbooks_lines(e.id, $2) as lines
     from (
       select * from app.quickbooks_entries
       where store_id = $1 and realm_id = $2 and status = 'pending' and due_at <= app.now()
       order by due_at desc limit ${ENTRIES_READ}
     ) q join journal_entries e on e.id = q.entry_id order by q.due_at desc`,
    [storeId, realmId],
  )
}

/** Null when another run has taken the entry. A failure that isn't about this entry is thrown. */
async function send(company: Company, entry: QueuedEntry): Promise<'sent' | 'failed' | null> {
  // $1 and $2 name the entry, so the values passed in start at $3.
  const update = (changes: string, ...values: string[]) =>
    company.backend.database.query(
      `update app.quickbooks_entries set ${changes} where entry_id = $1 and realm_id = $2`,
      [entry.entry_id, company.realmId, ...values],
    )
  // Check and claim are one statement, so of two runs at the same time one gets the row. A changed
  // request_id means the entry was refused since it was read. The lease runs out after five
  // minutes, which frees an entry whose run died midway.
  const leasedCompanies = await company.backend.database.query(
    `update app.quickbooks_entries set leased_until = app.now() + interval '5 minutes'
     where entry_id = $1 and realm_id = $2 and request_id = $3 and status = 'pending'
       and (leased_until is null or leased_until < app.now()) returning entry_id`,
    [entry.entry_id, company.realmId, entry.request_id],
  )
  if (!leasedCompanies.length) return null
  try {
    await update(`status = 'sent', error = null, external_id = $3`, await postEntry(company, entry))
    return 'sent'
  } catch (error) {
    // The refusal concerns this entry alone, so the batch goes on. A new request_id makes the next
    // attempt a request of its own.
    if (error instanceof ProviderError && error.providerStatus === 400) {
      await update(
        `status = 'failed', leased_until = null, request_id = gen_random_uuid(), error = $3`,
        error.message,
      )
      return 'failed'
    }
    // An outage or a missing sign-in may last for days, and its entries go out when it is over.
    const isOutage = error instanceof ProviderError ? error.isTemporary : error instanceof HttpError
    // On the right-hand side attempts is still the old value: the first failure waits 1 minute,
    // the second 2, and from the seventh on 64. The tenth ends in 'failed' unless it is an outage.
    await update(
      `attempts = attempts + 1, leased_until = null, due_at = app.now() + interval '1 minute' * 2 ^ least(attempts, 6),
       status = case when attempts + 1 < ${ATTEMPTS} or ${isOutage} then 'pending' else 'failed' end, error = $3`,
      error instanceof HttpError ? error.message : 'The entry could not be sent.',
    )
    // Ends the batch, as the entries after it would likely meet the same trouble. They stay
    // pending and untouched.
    throw error
  }
}

/** Works off one batch of the queue. */
export async function syncBatch(company: Company) {
  const { backend, storeId, realmId } = company
  const queuedEntries = await waitingEntries(company)
  const unmappedIds = queuedEntries.filter((entry) => !isPostable(entry)).map((entry) => entry.entry_id)
  // Status is checked again because another run may have settled an entry since it was read.
  await backend.database.query(
    `update app.quickbooks_entries set status = 'skipped'
     where realm_id = $1 and status = 'pending' and entry_id = any (string_to_array($2, ',')::uuid[])`,
    [realmId, unmappedIds.join()],
  )
  const counts = { sent: 0, skipped: unmappedIds.length, failed: 0 }
  // Of 200 read entries with 30 unmapped, 30 are skipped, 25 are tried and 145 stay pending for
  // the next batch.
  for (const entry of queuedEntries.filter(isPostable).slice(0, ENTRIES_POSTED)) {
    const outcome = await send(company, entry)
    if (outcome) counts[outcome]++
  }
  // Not reached when send throws, so a batch cut short leaves the time of the last sync as it was.
  await backend.database.query(
    'update integration_settings set quickbooks_last_sync_at = now() where store_id = $1 and quickbooks_enabled',
    [storeId],
  )
  return counts
}

/** Also for entries that wait for a retry, or have run out of them. The job takes what is left after one batch. */
export async function syncNow(company: Company) {
  // Entries already due keep their place in the order, and those set for later become due now.
  // Skipped ones are left alone.
  await company.backend.database.query(
    `update app.quickbooks_entries set status = 'pending', attempts = 0, due_at = least(due_at, app.now())
     where realm_id = $2 and entry_id in (
       select entry_id from app.quickbooks_entries where store_id = $1 and realm_id = $2
         and (status = 'failed' or status = 'pending' and due_at > app.now()) limit 2000)`,
    [company.storeId, company.realmId],
  )
  return syncBatch(company)
}

export async function queueCounts({ backend, storeId, realmId }: Company): Promise<Record<string, number>> {
  const rows = await backend.database.query<{ status: string; count: number }>(
    'select status, count(*)::int from app.quickbooks_entries where store_id = $1 and realm_id = $2 group by status',
    [storeId, realmId],
  )
  return Object.fromEntries(rows.map(({ status, count }) => [status, count]))
}

/** Why entries that should be in QuickBooks aren't, as it last said. */
export async function latestProblem({ backend, storeId, realmId }: Company): Promise<string | null> {
  const [entry] = await backend.database.query<{ error: string }>(
    `select error from app.quickbooks_entries
     where store_id = $1 and realm_id = $2 and status in ('failed', 'pending') and error is not null
     order by status, due_at desc limit 1`,
    [storeId, realmId],
  )
  return entry?.error ?? null
}
