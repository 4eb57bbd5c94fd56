/*
 * Defines how each accounting screen loads its data, as query options that pair a cache key with a
 * call to the services. Every key starts with the store's id and then the shared prefix, so one
 * invalidation by that prefix reaches all the books of one store and none of another. Whatever
 * changes a result, such as filters, rows or dates, has to be in its key too, or two different
 * requests would share an answer. Results count as stale at once and are dropped when no component
 * uses them.
 */
import { queryOptions } from '@tanstack/react-query'
import type { PageRequest } from '@/foundation/backend/page-request'
import {
  getAccountBalances,
  getAccountTypes,
  getChartOfAccounts,
  getJournalEntries,
  type JournalFilter,
} from '@/services/accounting/accounting-records'
import {
  getBalanceSheet,
  getCashFlowStatement,
  getGeneralLedger,
  getIncomeStatement,
  getOpeningDifference,
  getTrialBalance,
  type LedgerFilter,
} from '@/services/accounting/financial-statements'
import {
  type AccountingStatus,
  getPostingQueueCounts,
  getPostingQueueItems,
} from '@/services/accounting/posting-status'
import type { Statement, StatementDates, StatementKind } from './statements/statement-sections'

/** The start of every key here, after the store's id. */
export const BOOKS = ['books']

/** Sales are posted in the background, so a tab never shows what an earlier visit loaded. */
const UNCACHED = { staleTime: 0, gcTime: 0 }

/**
 * The keys 'balance-sheet' and 'cash-flow' are spelled like the kinds that statementQuery compares
 * with, so keep the two in step.
 */
export const LOAD_FAILURES = {
  chart: 'Failed to load chart of accounts',
  journal: 'Failed to load journal entries',
  ledger: 'Failed to load general ledger',
  trialBalance: 'Failed to load trial balance',
  queue: 'Failed to load transaction queue',
  'income-statement': 'Failed to load income statement',
  'balance-sheet': 'Failed to load balance sheet',
  'cash-flow': 'Failed to load cash flow statement',
}

export const accountsQuery = (storeId: string) =>
  queryOptions({
    ...UNCACHED,
    queryKey: [storeId, ...BOOKS, 'accounts'],
    queryFn: () => getChartOfAccounts(storeId),
  })

/**
 * Has a key of its own apart from accountsQuery, although both read the same accounts: this result
 * has another shape, with balances merged in and the types beside it.
 */
export const chartQuery = (storeId: string) =>
  queryOptions({
    ...UNCACHED,
    queryKey: [storeId, ...BOOKS, 'chart'],
    // The three loads run side by side, and if one fails the whole query fails.
    queryFn: async () => {
      const [accounts, balances, types] = await Promise.all([
        getChartOfAccounts(storeId),
        getAccountBalances(storeId),
        getAccountTypes(),
      ])
      // Balances are looked up by account code, not by id. A balance of 0 from the map counts as
      // found; only an account that is missing there keeps the balance of its own record. Types
      // are narrowed to those that carry this store's id.
      return {
        accounts: accounts.map((account) => ({
          ...account,
          balance: balances.get(account.account_code) ?? account.balance,
        })),
        types: types.filter((type) => type.store_id === storeId),
      }
    },
  })

export const journalQuery = (storeId: string, { filters, from, to }: PageRequest<JournalFilter>) =>
  queryOptions({
    ...UNCACHED,
    queryKey: [storeId, ...BOOKS, 'journal', filters, from, to],
    queryFn: async () => {
      // Both ends of the range are included, hence the + 1: rows 20 to 39 ask for 20 rows from
      // offset 20.
      const { data, count } = await getJournalEntries(to - from + 1, from, storeId, filters)
      return { rows: data, total: count }
    },
  })

export const ledgerQuery = (storeId: string, { filters, from, to }: PageRequest<LedgerFilter>) =>
  queryOptions({
    ...UNCACHED,
    queryKey: [storeId, ...BOOKS, 'ledger', filters, from, to],
    queryFn: async () => {
      // Takes the same row count and offset as the journal, but after the store and the filters.
      // The order of arguments differs between the two services, so don't copy a call from one to
      // the other.
      const { data, count } = await getGeneralLedger(storeId, filters, to - from + 1, from)
      return { rows: data, total: count }
    },
  })

export const openingDifferenceQuery = (storeId: string) =>
  queryOptions({
    ...UNCACHED,
    queryKey: [storeId, ...BOOKS, 'opening-difference'],
    queryFn: () => getOpeningDifference(storeId),
  })

export const trialBalanceQuery = (storeId: string) =>
  queryOptions({
    ...UNCACHED,
    queryKey: [storeId, ...BOOKS, 'trial-balance'],
    queryFn: () => getTrialBalance(storeId),
  })

/**
 * A balance sheet depends on one day and the other statements on a period, so the key holds only
 * the dates that matter: changing the start date doesn't load a balance sheet again.
 */
export const statementQuery = (storeId: string, kind: StatementKind, dates: StatementDates) =>
  queryOptions({
    ...UNCACHED,
    queryKey: [
      storeId,
      ...BOOKS,
      kind,
      kind === 'balance-sheet' ? dates.asOfDate : [dates.startDate, dates.endDate],
    ],
    queryFn: async (): Promise<Statement> => {
      // The kind is put into the result, so whoever shows the statement can tell its shape from
      // the data alone. Any kind other than the two tested here is loaded as an income statement.
      const { startDate, endDate, asOfDate } = dates
      if (kind === 'balance-sheet') return { kind, ...(await getBalanceSheet(asOfDate, storeId)) }
      if (kind === 'cash-flow') return { kind, ...(await getCashFlowStatement(startDate, endDate, storeId)) }
      return { kind, ...(await getIncomeStatement(startDate, endDate, storeId)) }
    },
  })

export const queueCountsQuery = (storeId: string) =>
  queryOptions({
    ...UNCACHED,
    queryKey: [storeId, ...BOOKS, 'queue-counts'],
    queryFn: () => getPostingQueueCounts(storeId),
  })

/**
 * The status narrows the items only; the counts are those of the whole queue. They are cached
 * apart from queueCountsQuery, so the two can differ until both have been loaded again.
 */
export const queueQuery = (storeId: string, status: AccountingStatus | undefined) =>
  queryOptions({
    ...UNCACHED,
    queryKey: [storeId, ...BOOKS, 'queue', status],
    queryFn: async () => {
      const [counts, items] = await Promise.all([
        getPostingQueueCounts(storeId),
        getPostingQueueItems(storeId, status),
      ])
      return { counts, items }
    },
  })
