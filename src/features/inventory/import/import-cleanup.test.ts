import { afterEach, expect, test, vi } from 'vitest'
import { notConnected, standInForAssistant } from '../assist/testing.ts'
import { type ImportCleanupRequest, parseCleanupReply, runImportCleanup } from './import-cleanup.ts'

afterEach(() => void vi.restoreAllMocks())

/**
 * Issues name rows from 1, so row 26 is "Thing 26", at index 25. There are 400 rows, more than the
 * 300 that one run takes, so the limit is met before the rows run out.
 */
const request = (rows: number[], change: Partial<ImportCleanupRequest> = {}): ImportCleanupRequest => ({
  storeId: 'store',
  rows: Array.from({ length: 400 }, (_, index) => ({ name: `Thing ${index + 1}` })),
  issues: rows.map((row) => ({ row, field: 'name', message: 'No price', severity: 'error' })),
  targetFields: [
    { field: 'price', label: 'Price', required: true, dataType: 'number' },
    { field: 'brand', label: 'Brand', required: false, dataType: 'string' },
  ],
  categoryNames: ['Bakery', 'Books'],
  subcategoryNames: [],
  examples: [{ name: 'Mug' }],
  currencyCode: 'KES',
  ...change,
})
/**
 * Counts down, 3 giving [3, 2, 1], so that batches in ascending order show that the rows were
 * sorted.
 */
const upTo = (count: number) => Array.from({ length: count }, (_, index) => count - index)
/**
 * Leaves out action and confidence and gives a number, so the results show the defaults, "fixed"
 * and 0.8, and the text "12".
 */
const fix = (row: number) => JSON.stringify([{ row, field: 'price', corrected: 12, reason: 'Was "12/-"' }])

test('tells the model of the failed rows alone, in batches, and gives its proposals back', async () => {
  const { asked, fetched } = standInForAssistant(({ prompt }) =>
    prompt.includes('Row 26:') ? `Here you are:\n\`\`\`json\n${fix(26)}\n\`\`\`` : fix(1),
  )
  const progress: number[] = []
  // Row 0 matches no row and isn't counted: 26 rows remain, in batches of 25 and 1. Progress is
  // the running total.
  const result = await runImportCleanup(request([...upTo(26), 0]), (done) => progress.push(done))
  expect(progress).toEqual([25, 26])
  expect(result).toMatchObject({ skipped: false, warning: null, analyzedRowCount: 26 })
  expect(
    result.fixes.map(({ row, corrected, action, confidence }) => [row, corrected, action, confidence]),
  ).toEqual([
    [1, '12', 'fixed', 0.8],
    [26, '12', 'fixed', 0.8],
  ])
  expect(asked[1]?.prompt).toBe(`TARGET FIELDS:
- price (Price): number, REQUIRED
- brand (Brand): string

STORE CURRENCY: KES. Money cells are written in this currency. Read a separator by that convention rather than assuming one, and NEVER convert an amount — correct only its formatting.

VALID CATEGORY NAMES (2):
Bakery, Books

VALID SUBCATEGORY NAMES (0):
(none)

EXAMPLE CLEAN ROWS:
{"name":"Mug"}

ROWS TO RECONCILE (only these failed validation):
Row 26:
  data: {"name":"Thing 26"}
  issues:
    [error] name: No price

Return the JSON array of corrections now.`)
  const [, init] = fetched.mock.calls[0] ?? []
  expect([init?.headers, Object.keys(asked[0] ?? {})]).toEqual([
    { 'Content-Type': 'application/json', 'x-auth-token': 'token', 'x-store-id': 'store' },
    ['prompt', 'systemPrompt', 'model', 'store_id'],
  ])
})

test('asks nothing when there is nothing or too much to ask', async () => {
  const { asked } = standInForAssistant(() => '[]')
  expect(await runImportCleanup(request([0]))).toMatchObject({ skipped: false, warning: null })
  const tooMany = await runImportCleanup(request(upTo(301)))
  expect(tooMany).toMatchObject({ skipped: true, warning: expect.stringMatching(/^301 rows have issues/) })
  expect(asked).toHaveLength(0)
  // The limit itself is still allowed: 300 rows in batches of 25 make 12 requests.
  expect(await runImportCleanup(request(upTo(300)))).toMatchObject({ skipped: false })
  expect(asked).toHaveLength(12)
})

test('says why the assistant gave no answer, and to how many rows', async () => {
  const { asked } = standInForAssistant(notConnected)
  expect((await runImportCleanup(request(upTo(60)))).warning).toBe('The assistant is not connected.')
  // 60 rows would take three requests, but the run stops at the first that finds no connection.
  expect(asked).toHaveLength(1)
  vi.restoreAllMocks()
  // A truncated reply must not be read as "nothing to fix".
  standInForAssistant(() => '[{"row":1,"field":"bra')
  expect((await runImportCleanup(request([1]))).warning).toContain('could not be read')
  vi.restoreAllMocks()
  standInForAssistant(({ prompt }) => (prompt.includes('Row 26:') ? notConnected() : fix(1)))
  // The first batch's fix is kept though the second fails, and only the row of the second counts
  // as not analyzed.
  const { fixes, warning } = await runImportCleanup(request(upTo(26)))
  expect([fixes.length, warning]).toEqual([1, '1 row could not be analyzed. The assistant is not connected.'])
})

test.each([
  ['[{"row":"12","field":"brand","corrected":null,"action":"flagged"}]', ['12 brand null flagged 0.4']],
  ['[{"row":12,"field":"brand","corrected":"A","action":"fix","confidence":1.5}]', ['12 brand A fixed 1']],
  ['[{"row":12,"field":"brand","corrected":"A","confidence":"-0.2"}]', ['12 brand A fixed 0']],
  ['[{"row":13,"field":"brand"},{"row":12,"field":"colour"},{"field":"brand"},7,null]', []],
  ['[] and []', []],
  ['nothing', []],
  [null, []],
])('reads %s', (reply, expected) => {
  // Only row 12 and the field "brand" are accepted. A row may come as text, confidence is held
  // between 0 and 1, and a flagged entry without one gets 0.4.
  const fixes = parseCleanupReply(reply, new Set([12]), new Set(['brand']))
  expect(
    fixes.map((one) => `${one.row} ${one.field} ${one.corrected} ${one.action} ${one.confidence}`),
  ).toEqual(expected)
})
