/*
 * Checks a hand-typed journal entry and shapes it for posting. A draft holds what the form holds,
 * with amounts as text; parsing turns it into an entry whose lines are filtered first, then
 * counted, then balanced, so the later checks see only lines that count. The parsed entry, not the
 * draft, goes on to become a header and numbered lines.
 */
import * as z from 'zod'
import type { JournalHeader, JournalLine } from '@/services/accounting/posting-engine'
import { sumOf } from '@/services/accounting/statement-rules'
import { optionalMoneyAmount, optionalText, requiredText } from '@/shared/forms/schemas'

const REQUIRED = 'Please fill in all required fields'

/**
 * An amount left out becomes 0, so the filter and the balance check can add and subtract without
 * testing for a missing value.
 */
const amount = optionalMoneyAmount('Enter a positive amount with at most two decimals').transform(
  (typed) => typed ?? 0,
)

const line = z.object({
  account_id: z.string(),
  description: optionalText(),
  debit_amount: amount,
  credit_amount: amount,
})

/** Parses to the lines that count: those with an account and an amount. */
export const manualEntrySchema = z.object({
  entry_date: requiredText(REQUIRED),
  reference_type: z.enum(['MANUAL', 'ADJUSTMENT', 'CLOSING', 'CORRECTION']),
  reference_id: optionalText(),
  description: requiredText(REQUIRED),
  lines: z
    .array(line)
    .transform((lines) => lines.filter((one) => one.account_id && one.debit_amount + one.credit_amount > 0))
    .refine((lines) => lines.length >= 2, 'At least 2 journal entry lines are required')
    .refine(
      (lines) => sumOf(lines, (one) => one.debit_amount - one.credit_amount) === 0,
      'Total debits must equal total credits',
    ),
})

export type ManualEntryDraft = z.input<typeof manualEntrySchema>
export type ManualEntry = z.output<typeof manualEntrySchema>
export type JournalLineDraft = z.input<typeof line>

export const BLANK_LINE: JournalLineDraft = {
  account_id: '',
  description: '',
  debit_amount: '',
  credit_amount: '',
}

/**
 * Both lines are the same shared object, so an edit has to replace a line and not change it in
 * place.
 */
export const blankEntry = (today: string): ManualEntryDraft => ({
  entry_date: today,
  reference_type: 'MANUAL',
  reference_id: '',
  description: '',
  lines: [BLANK_LINE, BLANK_LINE],
})

/**
 * A line without its own description takes the header's. Numbers start at 1 and follow the
 * filtered order.
 */
export function toPosting({ lines, ...header }: ManualEntry, id: string): [JournalHeader, JournalLine[]] {
  // For 2026-03-31 this gives JE-20260331- and the last four digits of the millisecond clock.
  const entry_number = `JE-${header.entry_date.replaceAll('-', '')}-${String(Date.now()).slice(-4)}`
  return [
    { ...header, id, entry_number, status: 'POSTED', created_by: '' },
    lines.map((one, at) => ({
      ...one,
      description: one.description ?? header.description,
      line_number: at + 1,
    })),
  ]
}
