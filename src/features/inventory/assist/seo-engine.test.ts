/*
 * Tests the SEO engine through its exported functions, with just the assistant's endpoint
 * replaced, so that building prompts, batching and reading replies run together. The helpers make
 * products and a reply that answers each product line found in a prompt; a test then changes
 * single fields of that reply to provoke one rule. Warnings are silenced before each test and the
 * spies removed after it, so a test can count warnings from zero.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clampText, normalizeKeywords, runSeoEngine } from './seo-engine.ts'
import type { SeoProductInput } from './seo-prompt.ts'
import { notConnected, standInForAssistant } from './testing.ts'

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => undefined))
afterEach(() => void vi.restoreAllMocks())

const product = (sku: string, change: Partial<SeoProductInput> = {}): SeoProductInput => ({
  sku,
  name: `Thing ${sku}`,
  description: null,
  category: 'General',
  subcategory: null,
  brand: null,
  ...change,
})
/**
 * The repeated and the blank subcategory must not reach the prompt, where the first test expects a
 * single Cups. General must be absent from the valid categories there.
 */
const OPTIONS = {
  existingSubcategories: ['Cups', 'Cups', ' '],
  masterCategories: ['General', "Men's Clothing", 'Books'],
  storeId: 'store',
}
/** One reply element for each product line of a prompt. */
const answered = (prompt: string, change: (key: string, name: string) => object = () => ({})) =>
  JSON.stringify(
    [...prompt.matchAll(/id=(p\d) \| Name: (.*?) \|/g)].map(([, id = '', name = '']) => ({
      id,
      name,
      seo_title: `Buy ${name}`,
      ...change(id, name),
    })),
  )

test('asks in batches and answers in the order of the products, whichever comes first', async () => {
  const { asked } = standInForAssistant(async ({ prompt }) => {
    // The delay holds back the batch with the first product, so the second batch finishes first
    // and an order by arrival would show.
    if (prompt.includes('Thing 1 ')) await new Promise((done) => setTimeout(done, 20))
    return answered(prompt)
  })
  const products = Array.from({ length: 9 }, (_, index) => product(String(index + 1)))
  const { suggestions, unanswered } = await runSeoEngine(products, OPTIONS)
  expect(suggestions.map(({ sku, seo_title }) => `${sku} ${seo_title}`)).toEqual(
    products.map(({ sku, name }) => `${sku} Buy ${name}`),
  )
  expect(unanswered).toBe(0)
  // Nine products at eight a batch leave one for the second prompt, where the keys start again at
  // p0.
  expect(
    asked[1]?.prompt,
  ).toBe(`Produce SEO metadata + fill MISSING details for the following 1 product(s). Echo each product's id exactly. Return null for any enrichment field that already has a value or that you cannot confidently infer.

EXISTING SUBCATEGORIES (REUSE these before inventing new ones; prefer fewer shared ones):
Cups

VALID CATEGORIES (for products whose Category is "General", pick the single best-fitting name FROM THIS EXACT LIST or return null — never invent):
Men's Clothing, Books

id=p0 | Name: Thing 9 | Brand: (MISSING) | Category: General | Subcategory: (MISSING) | Description: (MISSING)

Respond with the JSON array only — no additional text.`)
})

test('drops an answer that belongs to another product', async () => {
  standInForAssistant(({ prompt }) =>
    answered(prompt, (id) => {
      // The first two products swap names under valid keys, so both are dropped. The third name
      // differs just in letter case, spaces, quotes and dash, which the comparison levels out.
      if (id === 'p0') return { name: 'Thing b' }
      return id === 'p1' ? { name: 'Thing a' } : { name: ' thing  “C”—1' }
    }),
  )
  const { suggestions } = await runSeoEngine(
    [product('a'), product('b'), product('c', { name: 'Thing "c"-1' })],
    OPTIONS,
  )
  expect(suggestions.map(({ sku }) => sku)).toEqual(['c'])
  expect(console.warn).toHaveBeenCalledTimes(2)
})

const words = (count: number) => Array.from({ length: count }, () => 'word').join(' ')

// Each row holds a title, what the product has, what the model says and what must come out. The
// reply carries an SEO title in each row, so a suggestion comes back even when the enrichment is
// null.
test.each<[string, Partial<SeoProductInput>, object, object]>([
  ['a brand only where there is none', { brand: 'Acme' }, { brand: 'Other' }, { brand: null }],
  [
    'the word null as nothing',
    {},
    { brand: 'NULL', subcategory: ' Cups ' },
    { brand: null, subcategory: 'Cups' },
  ],
  [
    'a description for a thin one',
    { description: words(14) },
    { description: 'New' },
    { description: 'New' },
  ],
  [
    'no description for a good one',
    { description: words(15) },
    { description: 'New' },
    { description: null },
  ],
  ['a category as it is listed', {}, { category: "men's clothing" }, { category: "Men's Clothing" }],
  ['no category that is not listed', {}, { category: 'Sheds' }, { category: null }],
  [
    'no category outside the general one',
    { category: 'Books' },
    { category: "Men's Clothing" },
    { category: null },
  ],
])('takes %s', async (_, has, says, expected) => {
  standInForAssistant(({ prompt }) => answered(prompt, () => says))
  expect((await runSeoEngine([product('a', has)], OPTIONS)).suggestions).toMatchObject([expected])
})

test('says why products got no answer, and leaves out empty ones', async () => {
  standInForAssistant(({ prompt }) =>
    prompt.includes('Thing 9')
      ? notConnected()
      : answered(prompt, (id) => (id === 'p0' ? { seo_title: ' ' } : {})),
  )
  const products = Array.from({ length: 9 }, (_, index) => product(String(index + 1)))
  const { suggestions, ...rest } = await runSeoEngine(products, OPTIONS)
  // Product 1 was answered with a blank, so it is left out without counting as unanswered. Product
  // 9 was refused with its batch, which gives the 1.
  expect(suggestions.map(({ sku }) => sku)).toEqual(['2', '3', '4', '5', '6', '7', '8'])
  expect(rest).toEqual({ unanswered: 1, refusal: 'The assistant is not connected.' })
})

test('stops asking once it is told that there is no assistant', async () => {
  const { asked } = standInForAssistant(notConnected)
  const products = Array.from({ length: 100 }, (_, index) => product(String(index)))
  expect(await runSeoEngine(products, OPTIONS)).toMatchObject({ suggestions: [], unanswered: 100 })
  // A hundred products make 13 batches. Six workers have asked before the first refusal arrives,
  // and the other seven batches reuse it.
  expect(asked).toHaveLength(6)
})

test('cuts texts and tidies keywords', () => {
  // Trimmed, the text has 62 characters. The cut at 60 leaves a space at the end, which a second
  // trim removes.
  expect(clampText(` ${'x'.repeat(59)} yz`, 60)).toBe('x'.repeat(59))
  expect(normalizeKeywords('Mug, tea,MUG,')).toEqual(['mug', 'tea'])
  expect(normalizeKeywords(['Mug', 7, 'mug '])).toEqual(['mug', '7'])
  expect(normalizeKeywords(null)).toEqual([])
})
