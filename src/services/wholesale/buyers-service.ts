/*
 * Reads and writes the wholesale buyer side of a store: accounts, their people, business units,
 * credit limits, settings and approvals. The functions that reach the backend await
 * setStoreContext first, because several RPCs here are sent no store id of their own. Table reads
 * and updates are also narrowed with inStore, while inserts set store_id from the argument.
 * Results then go through unwrap, apart from a few places that handle the response themselves. The
 * query builders at the end run several of these reads in parallel and hand a screen one combined
 * object.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { inStore } from '@/foundation/backend/production'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { isUniqueViolation, unwrap } from '@/foundation/backend/unwrap'
import { getDirectCustomers } from '@/services/customers/customers-service'
import { NEWEST_FIRST, wholesaleQuery } from './wholesale-scope'

/**
 * Derived from what the select returns, so the joined customers name and email are part of the
 * type. Changing the columns in listBuyerAccounts changes this type as well.
 */
export type B2BBuyerAccount = Awaited<ReturnType<typeof listBuyerAccounts>>[number]
export type B2BBuyerUser = Awaited<ReturnType<typeof listBuyerUsers>>[number]
export type B2BBusinessUnit = Row<'b2b_business_units'>
export type B2BCreditLimitChange = Row<'b2b_credit_limit_changes'>
export type B2BSettings = Row<'b2b_settings'>
export type B2BApproval = Row<'b2b_approvals'>

/** The name of the customer behind a buyer account or one of its people. */
export const customerLabel = (row: {
  customer_id: string
  customers: { name: string; email: string | null } | null
}) => row.customers?.name || row.customers?.email || `${row.customer_id.slice(0, 8)}…`

/** Looks up such names by the id of the account or person. */
export function namesOf(rows: (B2BBuyerAccount | B2BBuyerUser)[]) {
  const names = new Map(rows.map((row) => [row.id, customerLabel(row)]))
  // A null id gives a dash. An id that isn't among the rows, for instance because the list was cut
  // at its cap, gives its first 8 characters and an ellipsis: "1a2b3c4d-55…" reads "1a2b3c4d…".
  return (id: string | null) => (id ? (names.get(id) ?? `${id.slice(0, 8)}…`) : '—')
}

export async function listBuyerAccounts(storeId: string) {
  await setStoreContext(storeId)
  const rows = backendClient
    .from('b2b_buyer_accounts')
    .select('*, customers(name, email)')
    .match(inStore(storeId))
  // The request goes out only when the builder is awaited here. With more accounts than the cap,
  // the oldest ones are missing, since the order is newest first.
  return unwrap(await rows.order('created_at', NEWEST_FIRST).limit(DEFAULT_QUERY_CAP))
}

/** Whether the customer has a store on the platform that orders on their account. */
export async function buysFromOwnStore(storeId: string, customerId: string): Promise<boolean> {
  await setStoreContext(storeId)
  const accounts = backendClient
    .from('b2b_buyer_accounts')
    .select('id')
    .match({ customer_id: customerId, ...inStore(storeId) })
  // Only accounts with a buyer_store_id pass the filter, so a single row is enough for true, and a
  // customer without an account gives false.
  return unwrap(await accounts.not('buyer_store_id', 'is', null)).length > 0
}

export async function createBuyerAccount(
  storeId: string,
  input: Omit<NewRow<'b2b_buyer_accounts'>, 'store_id'>,
) {
  await setStoreContext(storeId)
  // store_id is spread after the input, so the argument decides the store whatever the input
  // object carries at run time.
  return unwrap(
    await backendClient
      .from('b2b_buyer_accounts')
      .insert({ ...input, store_id: storeId })
      .select()
      .single(),
  )
}

/**
 * The id is split off so that it serves as the filter and is never written. Asking for the id back
 * with single() turns an update that matched no row into an error; without it, a wrong id or store
 * would look like a success.
 */
export async function updateBuyerAccount(
  storeId: string,
  { id, ...patch }: RowChanges<'b2b_buyer_accounts'> & { id: string },
) {
  await setStoreContext(storeId)
  unwrap(
    await backendClient
      .from('b2b_buyer_accounts')
      .update(patch)
      .match({ id, ...inStore(storeId) })
      .select('id')
      .single(),
  )
}

/**
 * The limit isn't written to the account from here: the RPC decides what happens, and its result
 * goes back to the caller. The store is given through the context alone.
 */
export async function requestCreditLimitChange(storeId: string, input: { accountId: string; limit: number }) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('b2b_set_credit_limit', {
      p_buyer_account_id: input.accountId,
      p_new_limit: input.limit,
    }),
  )
}

/**
 * Approving and turning down take the same path; with approve false the RPC is still called, so
 * that the change gets its answer. The id is that of the change, not of the account.
 */
export async function confirmCreditLimitChange(storeId: string, input: { id: string; approve: boolean }) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('b2b_confirm_credit_limit', { p_change_id: input.id, p_approve: input.approve }),
  )
}

export async function listPendingCreditLimitChanges(storeId: string): Promise<B2BCreditLimitChange[]> {
  await setStoreContext(storeId)
  const rows = backendClient
    .from('b2b_credit_limit_changes')
    .select()
    .match({ ...inStore(storeId), status: 'pending' })
  // Oldest request first. An error response gives an empty list here instead of going to unwrap,
  // so buyersQuery can still show accounts and settings when this read is refused.
  return (await rows.order('requested_at').limit(DEFAULT_QUERY_CAP)).data ?? []
}

async function getWholesaleSettings(storeId: string) {
  await setStoreContext(storeId)
  // A store that has saved no settings yet gives null rather than an error, so callers have to
  // cope with null.
  return unwrap(await backendClient.from('b2b_settings').select().match(inStore(storeId)).maybeSingle())
}

export async function saveWholesaleSettings(storeId: string, patch: RowChanges<'b2b_settings'>) {
  await setStoreContext(storeId)
  // One row exists per store and environment: the first save inserts it, later ones update the
  // columns in the patch. The inStore columns come last, so a patch can't point the save at
  // another store.
  unwrap(
    await backendClient
      .from('b2b_settings')
      .upsert({ ...patch, ...inStore(storeId) }, { onConflict: 'store_id,environment' }),
  )
}

export async function listBusinessUnits(storeId: string, accountId?: string) {
  await setStoreContext(storeId)
  // Without an accountId the spread adds nothing, and the units of all the store's accounts are
  // listed.
  const rows = backendClient
    .from('b2b_business_units')
    .select()
    .match({ ...inStore(storeId), ...(accountId && { buyer_account_id: accountId }) })
  return unwrap(await rows.order('name').limit(DEFAULT_QUERY_CAP))
}

/** Pass the same `id` when retrying, and the branch is created once. */
export async function createBusinessUnit(
  storeId: string,
  { id, buyer_account_id, ...fields }: Omit<NewRow<'b2b_business_units'>, 'store_id'>,
) {
  await setStoreContext(storeId)
  // The response is kept whole because its error has to be looked at before unwrap gets it.
  const response = await backendClient
    .from('b2b_business_units')
    .insert({ ...fields, id, buyer_account_id, store_id: storeId })
    .select()
    .single()
  // A unique violation is taken as a retry of a call that had already succeeded, so the fields are
  // saved as an update. buyer_account_id is left out of it: a retry can't move the unit to another
  // account. If the clash was over something other than the id, the update finds no row and fails.
  if (response.error && isUniqueViolation(response.error))
    return updateBusinessUnit(storeId, { ...fields, id })
  return unwrap(response)
}

export async function updateBusinessUnit(
  storeId: string,
  { id, ...patch }: RowChanges<'b2b_business_units'> & { id: string },
) {
  await setStoreContext(storeId)
  // The whole row is returned, because createBusinessUnit passes this result on as its own.
  return unwrap(
    await backendClient
      .from('b2b_business_units')
      .update(patch)
      .match({ id, ...inStore(storeId) })
      .select()
      .single(),
  )
}

export async function deleteBusinessUnit(storeId: string, id: string) {
  await setStoreContext(storeId)
  // Selecting the deleted id with single() makes deleting a unit that is already gone an error.
  unwrap(
    await backendClient
      .from('b2b_business_units')
      .delete()
      .match({ id, ...inStore(storeId) })
      .select('id')
      .single(),
  )
}

/**
 * Given an accountId, only that account's people are listed; approvalsQuery leaves it out to get
 * everybody in the store.
 */
export async function listBuyerUsers(storeId: string, accountId?: string) {
  await setStoreContext(storeId)
  const rows = backendClient
    .from('b2b_buyer_users')
    .select('*, customers(name, email)')
    .match({ ...inStore(storeId), ...(accountId && { buyer_account_id: accountId }) })
  return unwrap(await rows.order('created_at').limit(DEFAULT_QUERY_CAP))
}

export async function createBuyerUser(storeId: string, input: Omit<NewRow<'b2b_buyer_users'>, 'store_id'>) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('b2b_buyer_users')
      .insert({ ...input, store_id: storeId })
      .select()
      .single(),
  )
}

export async function updateBuyerUser(
  storeId: string,
  { id, ...patch }: RowChanges<'b2b_buyer_users'> & { id: string },
) {
  await setStoreContext(storeId)
  // The rows are returned as an array without single(), so that an empty result can be told apart
  // here. A backend error keeps its own message; no error and no row gives the authorization
  // message.
  const { data, error } = await backendClient
    .from('b2b_buyer_users')
    .update(patch)
    .match({ id, ...inStore(storeId) })
    .select('id')
  // Row-level security hides the row from an update instead of refusing it.
  if (!data?.length) throw new Error(error?.message ?? 'Not authorized to change a buyer user')
}

/**
 * Oldest first, so the approval that has waited longest is on top.
 */
export async function listPendingBuyerApprovals(storeId: string) {
  await setStoreContext(storeId)
  const rows = backendClient
    .from('b2b_approvals')
    .select()
    .match({ ...inStore(storeId), status: 'pending' })
  return unwrap(await rows.order('requested_at').limit(DEFAULT_QUERY_CAP))
}

/**
 * Anything that isn't pending counts as decided. The latest decisions come first, and those beyond
 * the limit are left out.
 */
async function listDecidedBuyerApprovals(storeId: string, limit = 100) {
  await setStoreContext(storeId)
  const rows = backendClient.from('b2b_approvals').select().match(inStore(storeId)).neq('status', 'pending')
  return unwrap(await rows.order('decided_at', NEWEST_FIRST).limit(limit))
}

export async function decideBuyerApproval(
  storeId: string,
  input: { id: string; decision: 'approved' | 'rejected'; deciderId: string },
) {
  await setStoreContext(storeId)
  // The decision is made in the backend in one call, which is told both the store and who decided.
  unwrap(
    await backendClient.rpc('b2b_decide_approval', {
      p_store_id: storeId,
      p_approval_id: input.id,
      p_decision: input.decision,
      p_decided_by: input.deciderId,
    }),
  )
}

export const buyersQuery = (storeId: string) =>
  wholesaleQuery(storeId, ['buyers'], async () => {
    // The reads run side by side. If accounts or settings fail, the whole query fails; pending
    // changes fall back to an empty list.
    const [accounts, settings, pending] = await Promise.all([
      listBuyerAccounts(storeId),
      getWholesaleSettings(storeId),
      listPendingCreditLimitChanges(storeId),
    ])
    return { accounts, settings, pending }
  })

/**
 * getDirectCustomers is passed as it is, so its arguments come from wholesaleQuery.
 */
export const buyerCandidatesQuery = (storeId: string) =>
  wholesaleQuery(storeId, ['customers'], getDirectCustomers)

export const organisationQuery = (storeId: string, accountId: string) =>
  wholesaleQuery(storeId, ['organisation', accountId], async () => {
    // The account id is part of the key above, so one account's units and people don't stand in
    // for another's.
    const [units, people] = await Promise.all([
      listBusinessUnits(storeId, accountId),
      listBuyerUsers(storeId, accountId),
    ])
    return { units, people }
  })

export const approvalsQuery = (storeId: string) =>
  wholesaleQuery(storeId, ['approvals'], async () => {
    // Accounts and people are loaded unfiltered, in the shape that namesOf takes, so the ids on
    // approvals can be shown as names.
    const [pending, decided, accounts, people] = await Promise.all([
      listPendingBuyerApprovals(storeId),
      listDecidedBuyerApprovals(storeId),
      listBuyerAccounts(storeId),
      listBuyerUsers(storeId),
    ])
    return { pending, decided, accounts, people }
  })
