/*
 * Imitates Intuit's sign-in and accounting endpoints for a single company and keeps the journal
 * entries that are posted to it. A caller first gets a token from tokens.grant; the company routes
 * then check it and the realm before their handler runs. The returned entries, faults and company
 * are the live objects that the handlers use, so a test can read what was posted or change the
 * currency between requests.
 */
import { tokenIssuer } from './oauth.ts'
import { type HeardRequest, openStandIn } from './stand-in.ts'

export const QUICKBOOKS_HOSTS = ['intuit_consent', 'intuit_revoke', 'intuit_token', 'quickbooks'] as const
export const REALM_ID = '9130350000000001'

const ACCOUNTS = [
  { Id: '1', Name: 'Cash on hand', AccountType: 'Bank' },
  { Id: '2', Name: 'Sales', AccountType: 'Income' },
  { Id: '3', Name: 'Accounts Receivable (A/R)', AccountType: 'Accounts Receivable' },
]

interface JournalEntry {
  Line: {
    Amount: number
    JournalEntryLineDetail: { PostingType: string; AccountRef: { value: string }; Entity?: object }
  }[]
}

const fault = (status: number, Message: string) =>
  Response.json({ Fault: { Error: [{ Message }] } }, { status })

/** One company. Like the real service it answers a repeated `requestid` with the entry it already made. */
export async function openQuickBooks() {
  const tokens = tokenIssuer()
  // Keyed by requestid in the order of arrival. An entry's Id is its place in this map, so
  // requests a, b, a get the ids 1, 2 and 1.
  const entries = new Map<string, JournalEntry>()
  const faults = { losesNextAnswer: false }
  const company = { currency: 'KES' }
  const withSignIn =
    (handler: (request: HeardRequest) => unknown) =>
    (request: HeardRequest, path: Record<string, string>) => {
      if (!tokens.accepts(request)) return fault(401, 'AuthenticationFailed')
      return path.realm === REALM_ID ? handler(request) : fault(403, 'ApplicationAuthorizationFailed')
    }
  const standIn = await openStandIn({
    'POST /oauth2/v1/tokens/bearer': tokens.grant,
    'POST /v2/oauth2/tokens/revoke': () => ({}),
    'GET /v3/company/:realm/companyinfo/:id': withSignIn(() => ({ CompanyInfo: { Id: '1' } })),
    'GET /v3/company/:realm/preferences': withSignIn(() => ({
      Preferences: { CurrencyPrefs: { HomeCurrency: { value: company.currency } } },
    })),
    'GET /v3/company/:realm/query': withSignIn(({ query }) => ({
      QueryResponse: query.query?.includes('from Account') ? { Account: ACCOUNTS } : {},
    })),
    'POST /v3/company/:realm/customer': withSignIn(() => ({ Customer: { Id: '58' } })),
    'POST /v3/company/:realm/journalentry': withSignIn(({ query, json }) => {
      const entry = json as JournalEntry
      // Account 3 is the receivable one in ACCOUNTS; one such line without an Entity refuses the
      // whole entry before it is stored.
      const lacksCustomer = entry.Line.some(
        ({ JournalEntryLineDetail: line }) => line.AccountRef.value === '3' && !line.Entity,
      )
      if (lacksCustomer) return fault(400, 'When you use Accounts Receivable, you must choose a customer.')
      const key = query.requestid ?? String(entries.size)
      if (!entries.has(key)) entries.set(key, entry)
      // The entry is already stored here. A lost answer is a promise that doesn't settle, and the
      // flag is cleared, so a repeat with the same requestid gets its Id.
      if (!faults.losesNextAnswer)
        return { JournalEntry: { Id: String([...entries.keys()].indexOf(key) + 1) } }
      faults.losesNextAnswer = false
      return new Promise(() => undefined)
    }),
  })
  return { ...standIn, tokens, entries, faults, company }
}
