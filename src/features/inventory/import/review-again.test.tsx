// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { render } from '@/ui/testing/render'
import { notConnected, standInForAssistant } from '../assist/testing.ts'
import type { InventoryImport } from './use-inventory-import'
import { useRowFixes } from './use-row-fixes'
import { useSeoReview } from './use-seo-review'

vi.mock('@/foundation/money/use-currency', () => ({ useCurrency: () => ({ currencyCode: 'KES' }) }))
vi.mock('@/services/taxonomy/subcategory-service', () => ({ getSubcategories: async () => [] }))
afterEach(() => void vi.restoreAllMocks())

/**
 * Each number stands for both a failed row and, up to 9, a created product, so row 26 and "Mug 9"
 * are the last of their lists.
 */
const numbers = Array.from({ length: 26 }, (_, index) => index + 1)
const importing = {
  goTo: () => undefined,
  state: {
    file: { headers: [], rows: numbers.map(() => []) },
    mappings: [],
    failures: numbers.map((row) => ({ row, reason: 'No price' })),
    created: numbers.slice(0, 9).map((id) => ({ productId: `${id}`, name: `Mug ${id}`, categoryId: null })),
  },
} as unknown as InventoryImport

/**
 * Each render assigns these anew, so the test must read them after `act` to see the current state
 * and callbacks.
 */
let rowFixes: ReturnType<typeof useRowFixes>
let seoReview: ReturnType<typeof useSeoReview>
function Reviews() {
  rowFixes = useRowFixes({ storeId: 'store', categories: [], importing })
  seoReview = useSeoReview({ storeId: 'store', importing, onApplied: () => undefined })
  return null
}

test('asking again keeps what was edited', async () => {
  await render(<Reviews />)
  let isDown = true
  standInForAssistant(({ prompt }) => {
    // Only prompts with the last row or product fail at first. This needs them to be asked for
    // apart from the first ones, or there would be nothing to edit below.
    if (isDown && /Row 26:|Mug 9 /.test(prompt)) return notConnected()
    const row = prompt.includes('Row 26:') ? 26 : 1
    // One answer serves both reviews. The second round repeats the id "p0", which must then mean
    // another product, or "Buy" would not join "Mine".
    return JSON.stringify([{ row, field: 'price', corrected: '5', id: 'p0', seo_title: 'Buy' }])
  })

  await act(() => rowFixes.requestAiRowFixes())
  const [fix] = rowFixes.state.fixes
  if (!fix) throw new Error('no correction')
  // 7 differs from the suggested 5, so a second request that overwrote the decision would show.
  act(() => rowFixes.decide(fix, { value: '7' }))
  await act(() => seoReview.requestSeoSuggestions())
  const [texts] = seoReview.state.suggestions
  if (!texts) throw new Error('no suggestion')
  act(() => seoReview.edit(texts, { seo_title: 'Mine' }))

  isDown = false
  await act(() => rowFixes.requestAiRowFixes())
  await act(() => seoReview.requestSeoSuggestions())
  // A map keeps the order of insertion: row 1 with its edited 7, then row 26 with the suggested 5.
  expect([...rowFixes.state.decisions.values()].map(({ value }) => value)).toEqual(['7', '5'])
  expect([...seoReview.state.edits.values()].map(({ seo_title }) => seo_title)).toEqual(['Mine', 'Buy'])
})
