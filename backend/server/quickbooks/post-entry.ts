import { type Company, callQuickBooks, queryAll } from './client.ts'

export interface QueuedEntry {
  entry_id: string
  request_id: string
  date: string
  note: string
  /** Debits are positive. A line whose account isn't mapped has no `accountId`. */
  lines: {
    amount: number
    description: string | null
    accountId: string | null
    accountType: string | null
  }[]
}

const LONGEST_TEXT = 4000

/** QuickBooks refuses a receivable without a customer and a payable without a vendor; one of each stands for all. */
const PARTIES: Record<string, { type: string; name: string }> = {
  'Accounts Receivable': { type: 'Customer', name: 'Store customers' },
  'Accounts Payable': { type: 'Vendor', name: 'Store suppliers' },
}

async function partyOf(company: Company, accountType: string | null) {
  const party = PARTIES[accountType ?? '']
  if (!party) return undefined
  const { type, name } = party
  const [existingParty] = await queryAll<{ Id: string }>(company, type, `DisplayName = '${name}'`)
  const create = () =>
    callQuickBooks<Record<string, { Id: string }>>(company, type.toLowerCase(), {
      json: { DisplayName: name },
    })
  return { Type: type, EntityRef: { value: existingParty?.Id ?? (await create())[type]?.Id } }
}

/** Returns the entry's id in QuickBooks, which answers a repeated `requestid` with the entry it already made. */
export async function postEntry(company: Company, entry: QueuedEntry): Promise<string> {
  const lines = []
  for (const { amount, description, accountId, accountType } of entry.lines) {
    lines.push({
      DetailType: 'JournalEntryLineDetail',
      Amount: Math.abs(amount),
      Description: description?.slice(0, LONGEST_TEXT),
      JournalEntryLineDetail: {
        PostingType: amount > 0 ? 'Debit' : 'Credit',
        AccountRef: { value: accountId },
        Entity: await partyOf(company, accountType),
      },
    })
  }
  const answer = await callQuickBooks<{ JournalEntry: { Id: string } }>(company, 'journalentry', {
    query: { requestid: entry.request_id },
    json: { TxnDate: entry.date, PrivateNote: entry.note.slice(0, LONGEST_TEXT), Line: lines },
  })
  return answer.JournalEntry.Id
}
