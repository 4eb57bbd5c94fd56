/*
 * Feeds drafts built from short account, debit and credit triples through the manual entry schema,
 * then checks the first refusal message of bad drafts and the posted header and lines of a good
 * one.
 */
import { expect, test } from 'vitest'
import { blankEntry, manualEntrySchema, toPosting } from './manual-entry'

const parse = (lines: string[][]) =>
  manualEntrySchema.safeParse({
    ...blankEntry('2026-03-31'),
    description: 'Rent',
    lines: lines.map(([account_id, debit_amount, credit_amount]) => ({
      account_id,
      debit_amount,
      credit_amount,
      description: '',
    })),
  })

// In the first two cases the line without an account is dropped before counting and summing, so
// 100 against 70 is refused although the dropped 30 would have balanced it.
test.each([
  [
    'At least 2 journal entry lines are required',
    [
      ['a', '5', ''],
      ['', '', '5'],
    ],
  ],
  [
    'Total debits must equal total credits',
    [
      ['a', '100', ''],
      ['b', '', '70'],
      ['', '', '30'],
    ],
  ],
  [
    'Total debits must equal total credits',
    [
      ['a', '0.03', ''],
      ['b', '', '0.02'],
    ],
  ],
  [
    'Enter a positive amount with at most two decimals',
    [
      ['a', '5', '-1'],
      ['b', '', '6'],
    ],
  ],
  [
    'Enter a positive amount with at most two decimals',
    [
      ['a', '5.001', ''],
      ['b', '', '5.001'],
    ],
  ],
])('refuses with "%s"', (message, lines) => {
  expect(parse(lines).error?.issues[0]?.message).toBe(message)
})

// Line b has a zero amount and drops out, so c takes number 2 without a gap. In plain floating
// point 0.1 + 0.2 - 0.3 isn't exactly zero, yet this entry must balance.
test('posts only the lines that count, numbered in their order', () => {
  const { data } = parse([
    ['a', '0.1', ''],
    ['b', '0', ''],
    ['c', '0.2', ''],
    ['d', '', '0.3'],
  ])
  const [header, lines] = data ? toPosting(data, 'e') : []
  expect(header).toMatchObject({
    entry_number: expect.stringMatching(/^JE-20260331-\d{4}$/),
    reference_id: null,
  })
  expect(lines?.map((line) => `${line.line_number} ${line.account_id} ${line.description}`)).toEqual([
    '1 a Rent',
    '2 c Rent',
    '3 d Rent',
  ])
})
