/*
 * Gathers double-entry bookkeeping for one store in memory and stores it in a single pass. Each
 * call to post checks that debits and credits match, then appends one entry and its lines to two
 * arrays; write inserts both and derives the account balances. Call write once, after the last
 * post, because it doesn't empty the arrays.
 */
import type { Queries, Row } from '../server/database/database.ts'
import type { Random } from './random.ts'
import { insertRows } from './rows.ts'
import { dateOf } from './shop-time.ts'

/** An account's code, its debit, its credit and the line's words. */
export type Line = [code: string, debit: number, credit: number, words: string]

/**
 * Rounds to two decimals, so 33.333 becomes 33.33.
 */
export const cents = (amount: number): number => Math.round(amount * 100) / 100

export const cashOrBank = (method: string): string => (method.toLowerCase() === 'cash' ? '1001' : '1002')

/** Collects a store's journal entries and writes them in one go: thousands of them, one by one, take many seconds. */
export class Books {
  private readonly entries: Row[] = []
  private readonly lines: (Row & { code: string })[] = []

  constructor(
    private readonly store: string,
    private readonly random: Random,
  ) {}

  post(at: Date, prefix: string, type: string, reference: string | null, description: string, lines: Line[]) {
    // Callers may pass lines whose amounts come to zero; these are dropped, and an entry with
    // nothing left isn't recorded.
    const present = lines.filter(([, debit, credit]) => debit || credit)
    if (!present.length) return
    // Float sums can miss zero by a hair, so a tenth of a cent is tolerated, while a whole cent
    // throws.
    const difference = present.reduce((sum, [, debit, credit]) => sum + debit - credit, 0)
    if (Math.abs(difference) > 0.001) throw new Error(`unbalanced by ${difference}: ${description}`)
    const id = this.random.uuid()
    const date = dateOf(at)
    const total = cents(present.reduce((sum, [, debit]) => sum + debit, 0))
    this.entries.push({
      id,
      store_id: this.store,
      reference_type: type,
      reference_id: reference,
      entry_date: date,
      entry_number:
        prefix === 'COGS'
          ? `COGS-${at.getTime()}`
          : `${prefix}-${date.replaceAll('-', '')}-${at.getTime()}-${this.random.text('abcdefghijkmnpqrstuvwxyz23456789', 4)}`,
      description,
      total_debit: total,
      total_credit: total,
      created_at: at,
    })
    // Here at is the index among the kept lines and hides the date, so the numbering runs from 1
    // without gaps.
    for (const [at, [code, debit, credit, words]] of present.entries()) {
      this.lines.push({
        journal_entry_id: id,
        code,
        description: words,
        debit_amount: cents(debit),
        credit_amount: cents(credit),
        line_number: at + 1,
      })
    }
  }

  async write(inside: Queries): Promise<void> {
    await insertRows(inside, 'journal_entries', this.entries)
    // The lines refer to entries inserted just before. The join turns codes into account ids, so
    // each code must exist in the store's chart.
    await inside.query(
      `insert into journal_entry_lines (journal_entry_id, store_id, account_id, description, debit_amount, credit_amount, line_number)
       select l.journal_entry_id, a.store_id, a.id, l.description, l.debit_amount, l.credit_amount, l.line_number
       from jsonb_to_recordset($2::text::jsonb) l (journal_entry_id uuid, code text, description text, debit_amount numeric,
         credit_amount numeric, line_number integer)
       join chart_of_accounts a on a.store_id = $1 and a.account_code = l.code`,
      [this.store, JSON.stringify(this.lines)],
    )
    // Balances are set from all of the store's lines, not added to: 500 debited and 200 credited
    // give 300 on a debit account and -300 on another.
    await inside.query(
      `update chart_of_accounts a set balance = case t.normal_balance when 'DEBIT' then moved.debit else -moved.debit end
       from account_types t, (
         select account_id, sum(debit_amount - credit_amount) as debit from journal_entry_lines where store_id = $1 group by account_id
       ) moved
       where a.id = moved.account_id and t.store_id = a.store_id and t.id = a.account_type_id`,
      [this.store],
    )
  }
}
