interface Sized {
  product_id: string
  variant_name: string | null
}

const CLOTHING = ['xxxs', 'xxs', 'xs', 's', 'm', 'l', 'xl', 'xxl', 'xxxl']
const NAMED = ['extra small', 'small', 'medium', 'large', 'extra large']
/** Units in the smallest of their kind. */
const UNITS = new Map(
  Object.entries({ mg: 0.001, kg: 1000, cl: 10, l: 1000, cm: 10, m: 1000, gb: 1000, tb: 1e6 }),
)

/** How large a size is among others of its kind; null for what is none, such as a colour. */
function sizeOf(text: string): number | null {
  const [, repeatCount, size = text] = /^(\d)(xs|xl)$/.exec(text) ?? []
  if (repeatCount)
    return size === 'xl'
      ? CLOTHING.indexOf('xl') + Number(repeatCount) - 1
      : CLOTHING.indexOf('xs') + 1 - Number(repeatCount)
  for (const sizes of [CLOTHING, NAMED]) if (sizes.includes(text)) return sizes.indexOf(text)
  const [, amount, unit = ''] = /^(\d+(?:[.,]\d+)?)\s*([a-z]*)/.exec(text) ?? []
  return amount ? Number(amount.replace(',', '.')) * (UNITS.get(unit) ?? 1) : null
}

type Part = [text: string, size: number | null]
const partsByName = new Map<string, Part[]>()
const MOST_KNOWN = 10_000

/** The options of a name such as "Red / XL". */
function partsOf(name: string | null): Part[] {
  if (!name) return []
  const parts =
    partsByName.get(name) ??
    name
      .toLowerCase()
      .split('/')
      .map((part): Part => [part.trim(), sizeOf(part.trim())])
  if (partsByName.size > MOST_KNOWN) partsByName.clear()
  partsByName.set(name, parts)
  return parts
}

/** When each option of a product was first named. */
function placesOf(variants: readonly Sized[]): (at: number, text: string) => number {
  const places = new Map<string, number>()
  for (const { variant_name } of variants) {
    for (const [at, [text]] of partsOf(variant_name).entries()) {
      if (!places.has(`${at} ${text}`)) places.set(`${at} ${text}`, places.size)
    }
  }
  return (at, text) => places.get(`${at} ${text}`) ?? -1
}

function compareNames(
  one: string | null,
  otherName: string | null,
  placeOf: ReturnType<typeof placesOf>,
): number {
  const others = partsOf(otherName)
  for (const [at, [text, size]] of partsOf(one).entries()) {
    const [otherText = '', otherSize = null] = others[at] ?? []
    const bySize = (size ?? Number.MAX_VALUE) - (otherSize ?? Number.MAX_VALUE)
    if (bySize || text !== otherText) return bySize || placeOf(at, text) - placeOf(at, otherText)
  }
  return 0
}

/**
 * Puts the variants of each product, which follow each other, in order of size: 250 g before 1 kg, S before XL. Options that
 * are no sizes, such as colours, keep the order in which they come.
 */
export function inSizeOrder<Row extends Sized>(rows: readonly Row[]): Row[] {
  const orderedRows: Row[] = []
  for (let start = 0; start < rows.length; ) {
    let end = start + 1
    while (rows[end] && rows[end]?.product_id === rows[start]?.product_id) end++
    const variants = rows.slice(start, end)
    if (variants.length > 1) {
      const placeOf = placesOf(variants)
      variants.sort((one, other) => compareNames(one.variant_name, other.variant_name, placeOf))
    }
    orderedRows.push(...variants)
    start = end
  }
  return orderedRows
}
