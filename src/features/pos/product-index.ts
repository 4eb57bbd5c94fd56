import { fullName } from '@/services/checkout/cart'
import type { TillProduct } from '@/services/products/till-products'
import { holdsWord, searchedText, searchWords, wholeWordsFirst } from '@/ui/matches-search'
import { inPlainDigits } from '@/ui/plain-digits'

interface ProductIndex {
  /** Usually one; where several have the code, the cashier chooses. */
  byCode: ReadonlyMap<string, readonly TillProduct[]>
  byVariant: ReadonlyMap<string, TillProduct>
}

const indexes = new WeakMap<readonly TillProduct[], ProductIndex>()

const texts = new WeakMap<TillProduct, string>()

/** A row's search text, cached per row: most rows outlive a sale. */
function searchText(row: TillProduct): string {
  const cachedText = texts.get(row)
  if (cachedText !== undefined) return cachedText
  const text = searchedText([fullName(row), row.sku, row.barcode, row.gtin])
  texts.set(row, text)
  return text
}

/** A lookup index over the catalogue, built once per list. */
export function indexOf(products: readonly TillProduct[]): ProductIndex {
  const cachedIndex = indexes.get(products)
  if (cachedIndex) return cachedIndex
  const byCode = new Map<string, TillProduct[]>()
  const byVariant = new Map<string, TillProduct>()
  const add = (code: string, row: TillProduct) => {
    const sameCode = byCode.get(code)
    if (sameCode) sameCode.push(row)
    else byCode.set(code, [row])
  }
  for (const row of products) {
    if (row.barcode) add(row.barcode, row)
    byVariant.set(row.variant_id, row)
  }
  // Lists often name the maker's code alone. Beside a label of the store's own, it counts where no other has it.
  const labels = new Set(byCode.keys())
  for (const row of products) if (row.gtin && (!row.barcode || !labels.has(row.gtin))) add(row.gtin, row)
  const index = { byCode, byVariant }
  indexes.set(products, index)
  return index
}

/** Arabic and Indian lists name sizes in digits of their own. */
const nameOf = (row: TillProduct) => inPlainDigits(fullName(row))

const withoutMarks = (text: string) => text.toLowerCase().replace(/[ ./-]/g, '')

/** Whether a part's number or a tyre's size stands in the row, and not just all its digits, as in the middle of a barcode. */
const holdsNumbers = (row: TillProduct, numbers: string[]) =>
  numbers.every((number) => `${nameOf(row)} ${row.sku}`.includes(number)) ||
  withoutMarks(searchText(row)).includes(numbers.join(''))

/**
 * Looks for a number of one or two digits in a row, and not in its barcode. Cashiers type "2 coffee" for two of them: that finds
 * nothing, instead of selling one. The 22 of a vintage stands for 2022, and the 1 after a lipstick for its shade 01.
 */
function lookForNumber(
  number: string,
  { isFirst, isBegun }: { isFirst: boolean; isBegun: boolean },
): (row: TillProduct) => boolean {
  const end = isBegun ? '' : '(?!\\d)'
  const pattern = new RegExp(`(^|\\D)${number[1] ? '(20)?' : ''}${number}${end}`)
  const withZeros = new RegExp(`(^|[^\\d.,])0+(?=[1-9])${number}${end}`)
  return (row) =>
    pattern.test(isBegun ? `${nameOf(row)} ${row.sku}` : nameOf(row)) ||
    (!isFirst && withZeros.test(nameOf(row)))
}

/**
 * The rows that hold every word of the search, in the catalogue's order; all of them for an empty one. Those that are named like it
 * come first, since Enter takes the first: "cola" is no chocolate, and the 2 of "sugar 2" its size, not a part of most codes.
 */
export function searchProducts(products: readonly TillProduct[], typed: string): readonly TillProduct[] {
  const search = inPlainDigits(typed)
  const words = searchWords(search)
  if (!words.length) return products
  const areNumbers = words.length > 1 && /^[\d\s]+$/.test(search)
  const numberTests = words.flatMap((word, at) =>
    words[1] && !areNumbers && /^\d\d?$/.test(word)
      ? lookForNumber(word, { isFirst: at === 0, isBegun: at === words.length - 1 })
      : [],
  )
  // "bp 22 118" for BP-22-118
  const code = words[1] && /\d/.test(search) && withoutMarks(search)
  const matches = products.filter((row) => {
    if (code && withoutMarks(row.sku).includes(code)) return true
    const text = searchText(row)
    return (
      words.every((word) => holdsWord(text, word)) &&
      numberTests.every((isIn) => isIn(row)) &&
      (!areNumbers || holdsNumbers(row, words))
    )
  })
  // After a letter or two there is nothing to put first yet.
  if (matches.length > 999) return matches
  return [...new Set([...findBySku(matches, search.trim()), ...wholeWordsFirst(matches, fullName, search)])]
}

export function findBySku(products: readonly TillProduct[], text: string): readonly TillProduct[] {
  const code = inPlainDigits(text).toLowerCase()
  return products.filter(({ sku }) => inPlainDigits(sku).toLowerCase() === code).slice(0, 1)
}

/** The rows that a typed text names exactly, by their code or SKU. */
export const findExactly = (products: readonly TillProduct[], text: string): readonly TillProduct[] =>
  indexOf(products).byCode.get(text.trim()) ?? findBySku(products, text.trim())

/**
 * What a typed number plainly means among its `matches`; the cashier chooses from several. At other tills a number and Enter are
 * a quantity or an amount, and it is part of many sizes and codes.
 */
export function findByNumber(matches: readonly TillProduct[], digits: string): readonly TillProduct[] {
  // Nobody pays or counts that much, or begins with a zero: it is part of a code.
  if (digits.length > 6 || /^0+[1-9]/.test(digits)) return matches
  const isShort = digits.length < 3
  if (isShort && matches.length > 1) return []
  const isWhole = isShort || matches.length > 1
  // The end of a code is typed where its label is damaged.
  const number = new RegExp(`${isWhole ? '(^|\\D)' : ''}${digits}(?!\\d)`)
  return matches.filter((row) => number.test(searchText(row)))
}
