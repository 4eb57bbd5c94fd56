import { backendClient, isSuperAdminWildcardActive } from '@/foundation/backend/backend-client'
import type { Json } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'

export type JournalReferenceType =
  | 'SALE'
  | 'SALE_COGS'
  | 'ONLINE_ORDER'
  | 'ONLINE_ORDER_COGS'
  | 'EXPENSE'
  | 'EXPENSE_ADJUSTMENT'
  | 'GIFT_CARD_ISSUANCE'
  | 'GIFT_CARD_ADJUSTMENT'
  | 'GIFT_CARD_CANCELLATION'
  | 'GIFT_CARD_REINSTATEMENT'
  | 'INVENTORY_ADDITION'
  | 'INVENTORY_ADJUSTMENT'
  | 'COLLECTION'
  | 'COLLECTION_REVERSAL'
  | 'BAD_DEBT_WRITEOFF'
  | 'CAMPAIGN_ALLOCATION'
  | 'CAMPAIGN_BUDGET_UPDATE'
  | 'CAMPAIGN_BUDGET_DECREASE'
  | 'MANUAL'
  | 'ADJUSTMENT'
  | 'CLOSING'
  | 'CORRECTION'

export type JournalHeader = {
  /** The idempotency key of an entry made by hand: sent again after a lost response, it posts nothing. */
  id?: string
  entry_number: string
  /** Entries of sales and orders bear the day of the sale, which the backend knows. */
  entry_date?: string
  description: string
  reference_type: JournalReferenceType
  reference_id: string | null
  status: 'POSTED'
  created_by?: string
}

export type JournalLine = {
  account_id: string
  description: string
  debit_amount: number
  credit_amount: number
  line_number: number
}

interface StoreRequest {
  setHeader(name: string, value: string): this
}

/** Sends the request under its own store, whichever one is open on the page: entries are posted in the background. */
export function forStore<Request extends StoreRequest>(request: Request, storeId: string): Request {
  return isSuperAdminWildcardActive() ? request : request.setHeader('x-store-context', storeId)
}

/** Posts an entry with all its lines, or nothing; returns the entry's id, null for goods that cost nothing. */
export async function postJournalEntryAtomic(
  storeId: string,
  header: JournalHeader,
  lines: JournalLine[],
): Promise<string | null> {
  return unwrap(
    await forStore(
      backendClient.rpc('create_journal_entry', {
        p_store_id: storeId,
        p_header: header satisfies Json,
        p_lines: lines satisfies Json,
      }),
      storeId,
    ),
    'Error posting journal entry:',
  )
}

/** Posts an entry that its record can have only once: a second try returns the first entry. */
export async function postOnce(
  storeId: string,
  header: JournalHeader & { reference_id: string },
  lines: JournalLine[],
  unreadable?: string,
): Promise<string | null> {
  try {
    return await postJournalEntryAtomic(storeId, header, lines)
  } catch (refusal) {
    if (!(refusal instanceof Error) || !refusal.message.includes('idx_journal_entries_reference_unique'))
      throw refusal
    const { data, error } = await forStore(
      backendClient
        .from('journal_entries')
        .select('id')
        .eq('store_id', storeId)
        .eq('reference_type', header.reference_type)
        .eq('reference_id', header.reference_id),
      storeId,
    ).maybeSingle()
    if (data) return data.id
    if (unreadable) console.error(unreadable, error)
    throw refusal
  }
}

/** The store's active accounts among the codes, by code. */
export async function resolveAccountIds(storeId: string, codes: string[]): Promise<Map<string, string>> {
  const accounts = unwrap(
    await forStore(
      backendClient
        .from('chart_of_accounts')
        .select('id, account_code')
        .eq('store_id', storeId)
        .eq('is_active', true)
        .in('account_code', codes),
      storeId,
    ),
    'Error resolving chart of accounts:',
  )
  return new Map(accounts.map((account) => [account.account_code, account.id]))
}

/** The accounts that an entry can't do without, in the order of the codes. */
export function requireAccounts(
  accountIdsByCode: Map<string, string>,
  codes: string[],
  label: string,
): string[] {
  const missingCodes = codes.filter((code) => !accountIdsByCode.has(code))
  if (missingCodes.length)
    throw new Error(`Cannot post ${label}: chart of accounts is missing ${missingCodes.join(', ')}.`)
  return codes.flatMap((code) => accountIdsByCode.get(code) ?? [])
}

export interface LineDraft {
  code: string
  side: 'debit' | 'credit'
  amount: number
  description: string
}

/** The lines whose account the store has, numbered in their order. */
export function journalLines(accountIdsByCode: Map<string, string>, drafts: LineDraft[]): JournalLine[] {
  return drafts
    .flatMap(({ code, ...draft }) => {
      const accountId = accountIdsByCode.get(code)
      return accountId ? [{ ...draft, accountId }] : []
    })
    .map(({ accountId, side, amount, description }, index) => ({
      account_id: accountId,
      description,
      debit_amount: side === 'debit' ? amount : 0,
      credit_amount: side === 'credit' ? amount : 0,
      line_number: index + 1,
    }))
}

/** The account that money of this payment method goes to or comes from. */
export function cashOrBank(paymentMethod: string | null): '1001' | '1002' {
  return paymentMethod?.toLowerCase() === 'cash' ? '1001' : '1002'
}

export function entryNumber(prefix: string): string {
  const now = new Date()
  const day = now.getFullYear() * 10_000 + (now.getMonth() + 1) * 100 + now.getDate()
  return `${prefix}-${day}-${now.getTime()}-${Math.random().toString(36).slice(2, 6)}`
}
