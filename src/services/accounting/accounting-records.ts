import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { containing } from '@/foundation/backend/search-filter'
import { isUniqueViolation, unwrap } from '@/foundation/backend/unwrap'

export type AccountType = Row<'account_types'>
export type ChartAccount = Row<'chart_of_accounts'>
export type JournalEntry = Awaited<ReturnType<typeof getJournalEntries>>['data'][number]

/** An empty text leaves that filter off. */
export interface JournalFilter {
  search: string
  status: string
  startDate: string
  endDate: string
}

/** The account types of every store that the signed-in person belongs to. */
export async function getAccountTypes(): Promise<AccountType[]> {
  return unwrap(
    await backendClient.from('account_types').select('*').order('category').limit(DEFAULT_QUERY_CAP),
    'Error fetching account types:',
  )
}

/** The active accounts in the order of their codes. */
export async function getChartOfAccounts(storeId?: string) {
  await setStoreContext(storeId)
  const activeAccounts = backendClient
    .from('chart_of_accounts')
    .select('*, account_types(*)')
    .eq('is_active', true)
  return unwrap(
    await (storeId ? activeAccounts.eq('store_id', storeId) : activeAccounts)
      .order('account_code')
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching chart of accounts:',
  )
}

/** What each account holds today, by its code: the opening balance and all entries up to now. */
export async function getAccountBalances(storeId: string): Promise<Map<string, number>> {
  await setStoreContext(storeId)
  const balances = unwrap(
    await backendClient
      .from('account_balances')
      .select('account_code, current_balance')
      .eq('store_id', storeId)
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching account balances:',
  )
  return new Map(balances.map((row) => [row.account_code, row.current_balance]))
}

/** The chart doesn't list inactive accounts, so adding one of their codes again is what brings it back. */
export async function createAccount(account: Omit<NewRow<'chart_of_accounts'>, 'store_id'>, storeId: string) {
  await setStoreContext(storeId)
  const response = await backendClient
    .from('chart_of_accounts')
    .insert({ ...account, store_id: storeId })
    .select('*, account_types(*)')
    .single()
  if (response.error && isUniqueViolation(response.error)) {
    const { opening_balance, ...changes } = account
    const { data } = await backendClient
      .from('chart_of_accounts')
      // It keeps the opening balance that it had, unless another was entered.
      .update({
        ...changes,
        ...(opening_balance && { opening_balance }),
        updated_at: new Date().toISOString(),
      })
      .match({ store_id: storeId, account_code: account.account_code, is_active: false })
      .select('*, account_types(*)')
      .maybeSingle()
    if (data) return data
  }
  return unwrap(response, 'Error creating account:')
}

export async function updateAccount(
  accountId: string,
  patch: RowChanges<'chart_of_accounts'>,
  storeId: string,
) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('chart_of_accounts')
      .update({ ...patch, updated_at: new Date().toISOString() })
      .eq('id', accountId)
      .eq('store_id', storeId)
      .select('*, account_types(*)')
      .single(),
    `Error updating account with ID ${accountId}:`,
  )
}

export async function deleteAccount(accountId: string, storeId: string): Promise<true> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.from('chart_of_accounts').delete().eq('id', accountId).eq('store_id', storeId),
    `Error deleting account with ID ${accountId}:`,
  )
  return true
}

/** One page of entries with their lines, the newest first, and how many match in all. */
export async function getJournalEntries(
  pageSize = 50,
  offset = 0,
  storeId?: string,
  { search, status, startDate, endDate }: Partial<JournalFilter> = {},
) {
  await setStoreContext(storeId)
  const entries = backendClient
    .from('journal_entries')
    .select('*, journal_entry_lines(*, chart_of_accounts(account_code, account_name))', { count: 'exact' })
  if (storeId) entries.eq('store_id', storeId)
  if (status) entries.eq('status', status)
  if (startDate) entries.gte('entry_date', startDate)
  if (endDate) entries.lte('entry_date', endDate)
  // A sale's number may be a part of its id that the document doesn't show after its sign.
  const text = search?.trim().replace(/^#/, '').toLowerCase()
  if (text) entries.like('search_text', containing(text))
  const response = await entries
    .order('entry_date', { ascending: false })
    .order('created_at', { ascending: false })
    .order('id', { ascending: false })
    .range(offset, offset + pageSize - 1)
  return { data: unwrap(response, 'Error fetching journal entries:'), count: response.count ?? 0 }
}
