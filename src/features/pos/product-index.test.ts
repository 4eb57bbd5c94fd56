/*
 * Pins down which rows a scanned code stands for and which row a typed search puts first. The
 * first table checks the index by code, the second runs searches over one shared list of goods.
 * Both use partial rows cast to TillProduct, with just the fields that these cases need.
 */
import { expect, test } from 'vitest'
import type { TillProduct } from '@/services/products/till-products'
import { indexOf, searchProducts } from './product-index'

const EAN = '4006381333948'
const row = (variant_id: string, barcode: string | null, gtin: string | null) =>
  ({ variant_id, barcode, gtin }) as TillProduct
const red = row('red with a label', 'L-1', EAN)
const rose = row('rose', null, EAN)
/**
 * Has as its barcode what the other two have as their gtin. Beside it red drops out, having a
 * label of its own, while rose stays, having no other code.
 */
const gold = row('gold', EAN, null)

test.each([
  ['the maker’s code of all', [red, rose], [red, rose]],
  ['the barcode of one, and all that others have', [red, rose, gold], [gold, rose]],
  ['both codes of one', [row('both', EAN, EAN)], [row('both', EAN, EAN)]],
])('a scanned code is %s', (_, products, found) => {
  // The order counts: barcodes are entered before gtins, so gold precedes rose although it is last
  // in the list. A row with the code in both fields is listed once.
  expect(indexOf(products).byCode.get(EAN)).toEqual(found)
})

/**
 * Many near misses stand before the row that should win, such as "Lipstick 10 Plum" before
 * "Lipstick 01 Nude", so the catalogue's order alone would fail. The position sets the SKU: "g 10
 * 04" finds G-1004, the fifth entry, and an insertion above it would shift that. The shared
 * barcode holds every digit, so a search that counted it would find "2 coffee".
 */
const GOODS = [
  'Paint 2.5L',
  'Paint 5 L',
  'M3x5 screws (100)',
  'M3×5.7 inserts',
  'M3 x 10 screws (100)',
  'M2.5x10 screws (100)',
  'PETG red 1 kg',
  'Water 12 x 500ml',
  'Water 500ml',
  'PETG red 250 g',
  'Toner TN-2410 black',
  'Ink CL-521 black',
  'Cheese & Onion Crisps',
  'Red Onions',
  'Barbless hook size 10',
  'Hook size 10',
  'Financial Times',
  'The Times',
  'Coffee Large',
  '7UP',
  'Elbow 1 1/2"',
  'Elbow 1/2"',
  'Latte — Small',
  'Latte — Large',
  'Decking screws 4 x 40 (500)',
  'Decking screws 5 x 60 (500)',
  'Merlot 2021',
  'Merlot 2022',
  'USB-A to USB-C Cable',
  'USB-C Cable',
  'Sweatshirt',
  'T-Shirt',
  'Tyre 205/55 R16',
  'चीनी 1 kg',
  'चना दाल 1 kg',
  'Dứa 500 g',
  'Nước dừa 500 ml',
  'Chocolate Milk 200 ml',
  'Milk Chocolate 200 g',
  'Lipstick 10 Plum',
  'Lipstick 01 Nude',
  'Ranger #100',
  'Ranger #001',
  'Wagon 01',
  'Wagon 1',
  'Jeans 00',
  'Jeans 0',
  'ISPARTA KİLİMİ',
  'Isparta Halısı',
  'Kırmızı Biber 2 L',
  'Kiraz 2 L',
  'Κασέρι',
  'Karışık Çerez',
  'Işık Lambası',
].map(
  (name, at) =>
    ({
      variant_id: name,
      name,
      variant_name: 'Default',
      sku: `G-${at + 1000}`,
      barcode: '5012345678900',
    }) as TillProduct,
)

test.each([
  ['paint 5l', 'Paint 5 L'],
  ['paint 2.5 l', 'Paint 2.5L'],
  ['m3 x 10 screws', 'M3 x 10 screws (100)'],
  ['m3 x 5', 'M3x5 screws (100)'],
  ['m3x5.7', 'M3×5.7 inserts'],
  ['water 500ml', 'Water 500ml'],
  ['water 12x500', 'Water 12 x 500ml'],
  ['petg 250g', 'PETG red 250 g'],
  ['tn2410', 'Toner TN-2410 black'],
  ['black cl521', 'Ink CL-521 black'],
  ['onion', 'Red Onions'],
  ['hook 10', 'Hook size 10'],
  ['times', 'The Times'],
  ['7 up', '7UP'],
  ['2 coffee', undefined],
  ['coffee 2', undefined],
  ['elbow 1/2', 'Elbow 1/2"'],
  ['elbow 1 1/2', 'Elbow 1 1/2"'],
  ['latte l', 'Latte — Large'],
  ['decking 5', 'Decking screws 5 x 60 (500)'],
  ['merlot 22', 'Merlot 2022'],
  ['g 10 04', 'M3 x 10 screws (100)'],
  ['usb c cable', 'USB-C Cable'],
  ['tshirt', 'T-Shirt'],
  ['205 55 16', 'Tyre 205/55 R16'],
  ['चना', 'चना दाल 1 kg'],
  ['dừa', 'Nước dừa 500 ml'],
  ['milk chocolate', 'Milk Chocolate 200 g'],
  ['lipstick 1', 'Lipstick 01 Nude'],
  ['lipstick 10', 'Lipstick 10 Plum'],
  ['ranger 1', 'Ranger #001'],
  ['wagon 1', 'Wagon 1'],
  ['jeans 0', 'Jeans 0'],
  ['1 lipstick', undefined],
  ['ısparta halisi', 'Isparta Halısı'],
  ['kilimı', 'ISPARTA KİLİMİ'],
  ['kır', 'Kırmızı Biber 2 L'],
  ['kir', 'Kiraz 2 L'],
  ['ter-12x500', undefined],
  ['m3x10mm', 'M3 x 10 screws (100)'],
  ['biber 2l', 'Kırmızı Biber 2 L'],
  ['ΚΑΣ', 'Κασέρι'],
  ['ışık', 'Işık Lambası'],
])('"%s" and Enter takes %s', (search, name) => {
  // Looks at the first row alone, the one Enter takes; undefined means that nothing was found.
  expect(searchProducts(GOODS, search)[0]?.variant_id).toBe(name)
})
