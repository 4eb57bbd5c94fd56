export interface MappableAccount {
  mv_account_code: string
  mv_account_name: string
  mv_account_type: string
  current_external_account_id: string | null
  suggested_external_account_id: string | null
}

interface QuickBooksAccount {
  id: string
  name: string
  type: string
}

export interface AccountMapping {
  accounts: MappableAccount[]
  qbo_accounts: QuickBooksAccount[]
}

export interface AccountMappingItem {
  mv_account_code: string
  external_account_id: string
  external_account_name?: string
}

/** In the order of the tabs. "Other" takes every type that isn't listed. */
const QUICKBOOKS_ACCOUNT_GROUPS: Record<string, string[]> = {
  Assets: ['CASH_BANK', 'ACCOUNTS_RECEIVABLE', 'INVENTORY', 'CURRENT_ASSETS', 'FIXED_ASSETS'],
  Liabilities: ['ACCOUNTS_PAYABLE', 'CURRENT_LIABILITIES', 'LONG_TERM_LIABILITIES'],
  Equity: ['EQUITY', 'RETAINED_EARNINGS'],
  Revenue: ['SALES_REVENUE', 'SERVICE_REVENUE'],
  'Contra-revenue': ['CONTRA_REVENUE'],
  'Cost of goods': ['COST_OF_GOODS_SOLD'],
  Expenses: ['OPERATING_EXPENSES', 'ADMINISTRATIVE_EXPENSES'],
  Other: [],
}

const groupOf = ({ mv_account_type }: MappableAccount) =>
  Object.entries(QUICKBOOKS_ACCOUNT_GROUPS).find(([, types]) => types.includes(mv_account_type))?.[0] ??
  'Other'

export function groupAccounts(accounts: MappableAccount[]) {
  return Object.keys(QUICKBOOKS_ACCOUNT_GROUPS)
    .map((name) => ({ name, accounts: accounts.filter((account) => groupOf(account) === name) }))
    .filter((group) => group.accounts.length > 0)
}

/** What the merchant has chosen since the last load, by account code; '' is "not mapped". */
export type Choices = Record<string, string>

export const selectionOf = (account: MappableAccount, choices: Choices): string =>
  choices[account.mv_account_code] ??
  account.current_external_account_id ??
  account.suggested_external_account_id ??
  ''

export function mappingItems(
  { accounts, qbo_accounts }: AccountMapping,
  choices: Choices,
): AccountMappingItem[] {
  return accounts.flatMap((account) => {
    const id = selectionOf(account, choices)
    const name = qbo_accounts.find((theirs) => theirs.id === id)?.name
    return id
      ? { mv_account_code: account.mv_account_code, external_account_id: id, external_account_name: name }
      : []
  })
}
