import type { ChartAccount } from '@/services/accounting/accounting-records'

export const accountLabel = (account: ChartAccount) => `${account.account_code} - ${account.account_name}`

/** The choices of an account select, after the one that stands for no account. */
export const accountOptions = (none: string, accounts: readonly ChartAccount[] = []) => [
  { value: '', label: none },
  ...accounts.map((account) => ({ value: account.id, label: accountLabel(account) })),
]
