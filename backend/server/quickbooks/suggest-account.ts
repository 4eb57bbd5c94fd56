/**
 * Proposes which QuickBooks account matches one of the store's own. suggestAccount first narrows
 * the accounts to the types that fit, then ranks them by the share of words the two names have in
 * common. An unknown type or a lack of telling words gives null.
 */
export interface QuickBooksAccount {
  id: string
  name: string
  type: string
}

/** The QuickBooks account types that fit each of ours. */
const FITTING_TYPES: Record<string, string[]> = {
  CASH_BANK: ['Bank', 'Other Current Asset'],
  ACCOUNTS_RECEIVABLE: ['Accounts Receivable'],
  INVENTORY: ['Other Current Asset'],
  CURRENT_ASSETS: ['Other Current Asset'],
  FIXED_ASSETS: ['Fixed Asset'],
  ACCOUNTS_PAYABLE: ['Accounts Payable'],
  CURRENT_LIABILITIES: ['Other Current Liability', 'Credit Card'],
  LONG_TERM_LIABILITIES: ['Long Term Liability'],
  EQUITY: ['Equity'],
  RETAINED_EARNINGS: ['Equity'],
  SALES_REVENUE: ['Income'],
  SERVICE_REVENUE: ['Income', 'Other Income'],
  CONTRA_REVENUE: ['Income'],
  COST_OF_GOODS_SOLD: ['Cost of Goods Sold'],
  OPERATING_EXPENSES: ['Expense', 'Other Expense'],
  ADMINISTRATIVE_EXPENSES: ['Expense', 'Other Expense'],
}

/**
 * Compared with the output of wordsOf, so words here must be lowercase and without a final s.
 */
const FILLER = new Set(['and', 'of', 'the', 'expense', 'payable', 'account', 'income', 'revenue', 'other'])

const wordsOf = (name: string) =>
  (name.toLowerCase().match(/\p{L}+/gu) ?? []).map((word) => word.replace(/s$/, ''))

/** The account of a fitting type whose name is most alike; none where the names share no telling word. */
export function suggestAccount(name: string, type: string, accounts: QuickBooksAccount[]): string | null {
  const ours = wordsOf(name)
  const likeness = (account: QuickBooksAccount) => {
    const theirs = wordsOf(account.name)
    const sharedWords = ours.filter((word) => theirs.includes(word))
    // A name made up of filler alone still counts when all its words are shared.
    const isTelling = sharedWords.length === ours.length || sharedWords.some((word) => !FILLER.has(word))
    // "Sales Revenue" against "Sales" shares one word of two, which gives 0.5.
    return isTelling ? sharedWords.length / new Set([...ours, ...theirs]).size : 0
  }
  const fittingAccounts = accounts.filter(
    (account) => FITTING_TYPES[type]?.includes(account.type) && likeness(account) > 0,
  )
  // The sort is stable, so on a tie the account listed first wins.
  return fittingAccounts.sort((one, other) => likeness(other) - likeness(one))[0]?.id ?? null
}
