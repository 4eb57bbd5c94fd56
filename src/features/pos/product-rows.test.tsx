/*
 * Pins down what the product search returns, in which order, and that the table shows a variant's
 * label. Most tests build small lists of rows, pass them to searchProducts and compare names, SKUs
 * or whole rows, so a change of order fails as much as a lost row. The number test passes the
 * result on to findByNumber, which narrows it to what the digits can mean. The rows hold just a
 * few fields and are cast to TillProduct.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import type { TillProduct } from '@/services/products/till-products'
import { findByNumber, searchProducts } from './product-index'
import { ProductRows } from './product-rows'

// With String as the formatter, a price of 9 renders as "9" and the markup does not depend on a
// currency setting.
vi.mock('@/foundation/money/use-currency', () => ({ useCurrency: () => ({ formatPrice: String }) }))

/**
 * All variants share the name "Shirt" and differ in variant name, SKU and attributes. The variant
 * name is also the id, so it has to be unique within a list: ProductRows uses it as the key.
 */
const shirt = (variant_name: string, attributes: Record<string, string> = {}) =>
  ({
    ...{
      name: 'Shirt',
      sku: `S-${variant_name}`,
      variant_id: variant_name,
      variant_name,
      price: 9,
      stock: 1,
    },
    ...{ variant_attributes: attributes, has_variants: true },
  }) as TillProduct

test('an imported size is shown and found by its name, which is all that tells it apart', () => {
  // The third row is called "x", so "huge" can be found through its Size attribute alone.
  const rows = [shirt('Small'), shirt('Large'), shirt('x', { Size: 'Huge' })]
  expect(searchProducts(rows, 'shirt large')).toEqual([rows[1]])
  expect(searchProducts(rows, 'huge')).toEqual([rows[2]])
  const page = renderToStaticMarkup(<ProductRows rows={rows} held={new Map()} marked={null} empty={null} />)
  // The lookarounds demand that the label fills its element. The SKU "S-Small" therefore doesn't
  // count as "Small", and a row without a category must show no separator after the label.
  expect(page.match(/(?<=text-xs">)(Small|Large|Size: Huge)(?=<)/g)).toEqual(['Small', 'Large', 'Size: Huge'])
})

// Both barcodes contain a 2, so matching the digit there would let "sugar 2" return both bags.
test('a number beside a word is that of the size, not a part of a barcode', () => {
  const rows = [
    { name: 'Sugar 1 kg', sku: 'A', barcode: '6161100200035' },
    { name: 'Sugar 2 kg', sku: 'B', barcode: '6161100200042' },
  ] as TillProduct[]
  expect(searchProducts(rows, 'sugar 2')).toEqual([rows[1]])
  expect(searchProducts(rows, 'sugar')).toEqual(rows)
})

// Both products match each search, and the meant one must come first. "cola", for example, is also
// inside "Chocolate".
test.each([
  ['cola', 'Chocolate bar', 'Cola'],
  ['onion', 'Cheese & Onion Crisps', 'Onions'],
  ['latte', 'Decaf Latte', 'Latte'],
  ['milk 500ml', 'Brookside Milk 500ml', 'Milk 500ml'],
  ['cola', 'Cola Bottles', 'Coca-Cola 50cl'],
  ['butter', 'Buttermilk', 'Butter Salted'],
  ['butter', 'Buttermilk', 'Kerry Butter 250g'],
  ['cocoa', 'Chocolate with cocoa', 'Cocoa (250 g)'],
  ['paint 5l', 'Paint 2.5L', 'Paint 5L'],
  ['cable 10', 'Cable 100m', 'Cable 10m'],
  ['eraser white', '12x Eraser White', 'Eraser White'],
  ['duracell aa', 'Duracell AA 4-pack', 'Duracell AA Alkaline'],
  ['mesh 0.8', 'Coil Mesh 0.8 5pcs', 'Coil Mesh 0.8 ohm'],
  ['mint 3 50', 'Mint 3mg 10ml 50/50', 'Mint 3mg 50ml 70/30'],
  ['hex nipple 1/2"', 'Hex Nipple 1 1/2"', 'Hex Nipple 1/2"'],
  ['tee 22mm x 15mm x 22mm', 'Tee 22mm x 15mm x 15mm', 'Tee 22mm x 15mm x 22mm'],
  ['34/32', 'Trousers 34/32 short', 'Trousers 34 / 32'],
  ['sunscreen 50 ml', 'Sunscreen SPF 50 30 ml', 'Sunscreen SPF 30 50 ml'],
  ['gold hoop', 'Gold Plated Hoop Earrings', '9ct Gold Hoop Earrings'],
  ['trousers 34 32', 'Trousers 32/34', 'Trousers 34/32'],
  ['tshirt', 'Sweatshirt', 'T-Shirt'],
  ['mens shirt', 'Womens Shirt', 'Men’s Shirt'],
  ['huile olive', 'Huile olive truffe', 'Huile d’olive'],
  ['loreal', 'Set Loreal', 'L’Oréal'],
  ['t-shirt', 'Sweat-Shirt', 'T-Shirt'],
])('Enter after "%s" takes no %s', (search, other, meant) => {
  // Sorting makes the input order independent of the columns. "Chocolate bar" goes in before
  // "Cola", so that case passes only if the search itself moves "Cola" up.
  const rows = [other, meant].sort().map((name) => ({ name, sku: name }) as TillProduct)
  expect(searchProducts(rows, search).map(({ name }) => name)).toEqual([meant, other])
})

// Spaces may split a code, but its parts may not come from different fields: "0 986 400 600" finds
// nothing, although one barcode ends in 600. One number can't serve twice either, so "10x10"
// doesn't find the 10mm drill bit.
test.each([
  ['0 986 400 600', []],
  ['0 986 400 420', ['0 986 400 420']],
  ['0 986 40', ['0 986 400 420', '0 986 400 421']],
  ['205 55 1', ['T-1']],
  ['elbow 15 1/2', ['E-1']],
  ['15x1/2', ['E-1']],
  ['4x3', []],
  ['10x10', []],
  ['4100', []],
  ['24188', ['W-1']],
  ['nipple 1/2 x 1 1/2', ['N-1']],
  ['6 001234 567893', ['T-1']],
  ['0 986 400 421', ['0 986 400 421']],
  ['8802 38', ['88802-BLK-38']],
  ['t-1', ['T-1', 'A-T-1']],
])('"%s" finds %j', (search, skus) => {
  // "A-T-1" stands before "T-1" here, so the search "t-1" has to lift the exact SKU above the one
  // that merely contains it.
  const rows = [
    { name: 'Brake pad set', sku: '0 986 400 420', barcode: '5390001000600' },
    { name: 'Brake pad set', sku: '0 986 400 421', barcode: '5390001000617' },
    { name: 'Belt', sku: 'A-T-1' },
    { name: 'Sandal', sku: '88802-BLK-38' },
    { name: 'Elbow 15mm x 1/2"', sku: 'E-1' },
    { name: 'Timber 2x4 3m', sku: 'T-24' },
    { name: 'Drill Bit 10mm', sku: 'DB-10' },
    { name: 'Screw 4 100', sku: 'S-4' },
    { name: 'Wagon 24 188', sku: 'W-1' },
    { name: 'Nipple 1/2" x 1 1/2"', sku: 'N-1' },
    { name: 'Tyre 205/55 R16', sku: 'T-1', barcode: '6001234567893' },
  ] as TillProduct[]
  expect(searchProducts(rows, search).map(({ sku }) => sku)).toEqual(skus)
})

// All three rows match, as "Lena" starts with an L and "XL" contains one. The row whose size is L
// leads, and the other two keep their input order.
test('a size of one letter is the size itself before a letter of the name', () => {
  const sizes = ['S / Black', 'L / Black', 'XL / Black']
  const rows = sizes.map((size) => ({ ...shirt(size), name: 'Dress Lena' }))
  const found = searchProducts(rows, 'lena l black').map(({ variant_name }) => variant_name)
  expect(found).toEqual(['L / Black', 'S / Black', 'XL / Black'])
})

// Four digits may be the start, middle or end of a barcode, as 6161001, 0010 and 6011 show, but
// 601 is too short to count. 250 fits two names, and both come back.
test.each([
  ['100', ['Airtime 100']],
  ['250', ['Milk 250 ml', 'Juice 250 ml']],
  ['6011', ['Salt']],
  ['601', []],
  ['0010', ['Salt']],
  ['6161001', ['Salt']],
  ['1', []],
  // A quantity, and no end of a code.
  ['11', []],
])('the number %s means %j', (digits, names) => {
  const rows = [
    { name: 'Airtime 100', sku: 'A' },
    { name: 'Milk 250 ml', sku: 'M' },
    { name: 'Juice 250 ml', sku: 'J' },
    { name: 'Salt', sku: 'S', barcode: '6161001006011' },
  ] as TillProduct[]
  expect(findByNumber(searchProducts(rows, digits), digits).map(({ name }) => name)).toEqual(names)
})
