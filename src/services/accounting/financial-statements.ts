/*
 * Reads a store's books from the backend and hands the raw sums to the statement rules, which
 * shape them into statements. Each read awaits setStoreContext before its request, so the request
 * goes out with the right store in place. Sums over journal entries come from the backend, and a
 * failed request throws through unwrap.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import {
  startOfYear,
  sumOf,
  toBalanceSheet,
  toCashFlowStatement,
  toIncomeStatement,
} from '@/services/accounting/statement-rules'

/**
 * Derived from the function's result, so the row type follows the backend's own types.
 */
export type GeneralLedgerRow = Awaited<ReturnType<typeof getGeneralLedger>>['data'][number]
export type TrialBalanceRow = Awaited<ReturnType<typeof getTrialBalance>>[number]

/** An empty text leaves that filter off. */
export interface LedgerFilter {
  accountId: string
  startDate: string
  endDate: string
}

/** One page of journal lines with their running balances, the newest first, and how many match in all. */
export async function getGeneralLedger(
  storeId: string,
  { accountId, startDate, endDate }: Partial<LedgerFilter> = {},
  pageSize = 50,
  offset = 0,
) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('get_general_ledger', {
      p_store_id: storeId,
      p_account_id: accountId || null,
      p_start_date: startDate || null,
      p_end_date: endDate || null,
      p_limit: pageSize,
      p_offset: offset,
    }),
    'Error fetching general ledger:',
  )
}

/**
 * Shared by the income statement and the balance sheet, which differ only in the range they ask
 * for and the rules they apply.
 */
async function getLedgerSums(startDate: string, endDate: string, storeId: string) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('get_ledger_sums', {
      p_store_id: storeId,
      p_start_date: startDate,
      p_end_date: endDate,
    }),
    'Error fetching journal entries:',
  )
}

export async function getIncomeStatement(startDate: string, endDate: string, storeId: string) {
  return toIncomeStatement(await getLedgerSums(startDate, endDate, storeId), startDate, endDate)
}

/**
 * The range starts with the year of the date, which lets the rules keep this year's income apart
 * from that of earlier years.
 */
export async function getBalanceSheet(asOfDate: string, storeId: string) {
  return toBalanceSheet(await getLedgerSums(startOfYear(asOfDate), asOfDate, storeId), asOfDate)
}

export async function getCashFlowStatement(startDate: string, endDate: string, storeId: string) {
  await setStoreContext(storeId)
  const cash = unwrap(
    await backendClient.rpc('get_cash_flow', {
      p_store_id: storeId,
      p_start_date: startDate,
      p_end_date: endDate,
    }),
    'Error fetching cash flow data:',
  )
  return toCashFlowStatement(cash, startDate, endDate)
}

/** Debits less credits of the opening balances: 0 once both sides are entered. */
export async function getOpeningDifference(storeId: string): Promise<number> {
  await setStoreContext(storeId)
  const accounts = unwrap(
    await backendClient
      .from('chart_of_accounts')
      .select('opening_balance, account_types(normal_balance)')
      .eq('store_id', storeId)
      .neq('opening_balance', 0)
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching opening balances:',
  )
  // Debit balances of 100 and 400 against a credit balance of 500 give 0; without the 500 the
  // result is 500. An account without a type counts on the credit side.
  return sumOf(accounts, (account) =>
    account.account_types?.normal_balance === 'DEBIT' ? account.opening_balance : -account.opening_balance,
  )
}

/**
 * Takes no dates: it covers all that the view holds for the store, in the order of the account
 * codes.
 */
export async function getTrialBalance(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('trial_balance')
      .select('*')
      .eq('store_id', storeId)
      .order('account_code')
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching trial balance:',
  )
}
