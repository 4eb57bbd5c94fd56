/*
 * Pins down how the text of a merchant's spreadsheet becomes import values, from single numbers
 * over parsed files and decoded bytes up to whole rows. The first tables call the number, CSV and
 * category helpers directly. Most of the row tests go through read, which makes a one-row file of
 * an object, maps its headers with buildInitialMappings and passes both to rowReader. CATEGORIES
 * serves the category table as well as read, so renaming an entry can change results in both.
 */
import { expect, test, vi } from 'vitest'
import { parseCsvText, readTextFile } from '@/foundation/files/parse-csv'
import { decimalMarkOf, parseLooseNumber } from '@/services/products/files/loose-number'
import { categoryFinder } from '../columns/category-names.ts'
import { buildInitialMappings } from '../columns/column-mapping.ts'
import { numbersOf } from '../columns/number-columns.ts'
import type { ImportTarget } from '../columns/target-fields.ts'
import { type ImportRow, isTakenForNew, type RowFixes, rowReader } from './row-record.ts'

// NaN stands for text that must not be taken as a number, because it could hold two ("5 - 10"), a
// date ("Aug 99") or a multiplied amount ("15k"). A single comma before three digits groups them,
// so "145,000" is 145000, but "0,125" is 0.125, as no grouped number starts with a lone 0.
test.each([
  ['145,000', 145_000],
  ['1,299.00 KES', 1299],
  ['KES 1,234.56', 1234.56],
  ['1,000,000', 1_000_000],
  ['₹1,00,000.50', 100_000.5],
  ['Rs. 1,500', 1500],
  ['$.50', 0.5],
  ['-3.5', -3.5],
  ['2e3', 2000],
  ['(5)', -5],
  ['$ (1,250.00)', -1250],
  ['12 (pcs)', 12],
  ['12 kg', 12],
  ['1,5', 1.5],
  ['1.234,56', 1234.56],
  ['1.234.567', 1_234_567],
  ['0,125', 0.125],
  ['5.', Number.NaN],
  ['5 - 10', Number.NaN],
  ['10/12', Number.NaN],
  ['12 (6 pack)', Number.NaN],
  ['5.00 / 100 g', Number.NaN],
  ['1’234 567.5 m', 1_234_567.5],
  ['-$ 5', -5],
  ['Ksh 1,500/-', 1500],
  ['5.–', 5],
  ['12 Stk.', 12],
  ['12,50 € inkl. MwSt.', 12.5],
  ['KSh 1, 200', 1200],
  ['12 .50', 12.5],
  ['10, 12', Number.NaN],
  ['Aug 99', Number.NaN],
  ['kwi.99', Number.NaN],
  ['ago/99', Number.NaN],
  ['NIS 99', 99],
  ['Liste 49', 49],
  ['Mrz. 25', Number.NaN],
  ['MAD 25', 25],
  ['tra.99', Number.NaN],
  ['Trade 50', 50],
  ['KSh 15k', Number.NaN],
  ['1,2 triệu', Number.NaN],
  ['85 K', 85],
  ['L.E.1200', 1200],
  ['S/.50', 50],
  ['د.إ. 250.00', 250],
  ['₹१,२०,५००', 120500],
  ['1.5K', Number.NaN],
  ['1,500K', 1500],
  ['2 kg', 2],
  [' ', Number.NaN],
])('the number in "%s"', (text, number) => {
  // toBe compares with Object.is, so an expected NaN matches a NaN result, which === would not.
  expect(parseLooseNumber(text)).toBe(number)
})

// One cell can settle the mark for its whole column: "49.90" makes the comma in "1,234" a
// separator of thousands. Without such a cell, or where "49,90" and "49.90" contradict each other,
// the ambiguous cell itself comes back so that the merchant can be asked about it. A column
// without any evidence falls back to the point.
test.each([
  [['1,234', '49.90'], { mark: '.' }],
  [['1.234', '49,90 €'], { mark: ',' }],
  [['1.234', '12'], { unclear: '1.234' }],
  [['1,234', '49,90', '49.90'], { unclear: '1,234' }],
  [['12', 'ask', ''], { mark: '.' }],
])('the decimal mark of %j', (cells, expected) => {
  expect(decimalMarkOf(cells)).toEqual(expected)
})

// The same digits are a question or not depending on field and delimiter. A price of "2,500" is
// only asked about in a file with semicolons, which are common where the comma is the decimal
// mark; "2.500" and a weight of "2,500" are asked about even with no delimiter known.
test.each([
  ['price', '2,500', undefined, undefined],
  ['price', '2,500', ';', '2,500'],
  ['price', '2.500', undefined, '2.500'],
  ['weight_grams', '2,500', undefined, '2,500'],
] as const)('what the %s "%s" means in a file with the delimiter %s is asked as %s', (...given) => {
  const [targetField, number, delimiter, unclear] = given
  const file = { headers: ['Number'], rows: [[number]], filename: '', delimiter }
  // The mapping is written by hand instead of being derived from the header, so that one column
  // can be tried as a price and as a weight.
  expect(numbersOf(file, [{ sourceField: 'Number', targetField, dataType: 'number' }]).unclear).toBe(unclear)
})

// Each case gives a title, the raw text and the expected lines, of which the first is the headers.
// Some pairs differ only in detail: an unquoted #N/A is emptied while a quoted one stays, and a
// dash padded with several blanks becomes 0 while " - " stays a dash.
test.each<[string, string, string[][]]>([
  [
    'a byte-order mark, blanks and no last line end',
    '\uFEFFSKU, b ,c\r\n1,2,3',
    [
      ['SKU', 'b', 'c'],
      ['1', '2', '3'],
    ],
  ],
  ['quoted cells as they are', 'a\r" x ,""y""\n"', [['a'], [' x ,"y"\n']]],
  [
    'inch marks in quoted cells, doubled or not',
    'a;b\n"Tee 1/2"";"350"\n"Bolt, 3/8" x 2"";"1"\n"Tee ""T""";"2"',
    [
      ['a', 'b'],
      ['Tee 1/2"', '350'],
      ['Bolt, 3/8" x 2"', '1'],
      ['Tee "T"', '2'],
    ],
  ],
  [
    'lines in cells beside inch marks that are not doubled',
    '"a","b"\n"Tee 1/2" PVC","one\ntwo"\n"Mug","x"',
    [
      ['a', 'b'],
      ['Tee 1/2" PVC', 'one\ntwo'],
      ['Mug', 'x'],
    ],
  ],
  [
    'cells without quotation marks of their own that begin with a quoted word',
    '"Price list" 2027\na,b,c\n"Zebra" pen,"Acme",50\nMug,,7',
    [
      ['a', 'b', 'c'],
      ['Zebra pen', 'Acme', '50'],
      ['Mug', '', '7'],
    ],
  ],
  [
    'an inch mark',
    'a,b\n15" monitor,1\n17" monitor,2',
    [
      ['a', 'b'],
      ['15" monitor', '1'],
      ['17" monitor', '2'],
    ],
  ],
  ['empty lines', '\n,\n\n', [[]]],
  [
    'semicolons',
    '"Price, net";SKU\n"4,50";A',
    [
      ['Price, net', 'SKU'],
      ['4,50', 'A'],
    ],
  ],
  [
    'explanations above the headers',
    '"# Required | A unique id, please",# Required\tor not\nid,title\n1,Tea',
    [
      ['id', 'title'],
      ['1', 'Tea'],
    ],
  ],
  [
    'a title above the headers',
    'Stock list, March 2026\n\nPrinted;1.3.2026\nSKU;Name;Price;Stock\nA;Tea;4,50;3\nB;Mug;4,50;3',
    [
      ['SKU', 'Name', 'Price', 'Stock'],
      ['A', 'Tea', '4,50', '3'],
      ['B', 'Mug', '4,50', '3'],
    ],
  ],
  [
    'a report’s date and branch above the headers',
    'Report,Stock,Branch,Main Street,31.12.2026\nSKU,Name,Brand,Price,Cost,Stock,Barcode,Size\nA,Tea,Leaf,5,2,3,1,S\nB,Mug,Leaf,5,2,3,2,S',
    [
      ['SKU', 'Name', 'Brand', 'Price', 'Cost', 'Stock', 'Barcode', 'Size'],
      ['A', 'Tea', 'Leaf', '5', '2', '3', '1', 'S'],
      ['B', 'Mug', 'Leaf', '5', '2', '3', '2', 'S'],
    ],
  ],
  [
    'few headers above many cells',
    'SKU,Notes\nA,loose,green,dried,old\nB,x\nC,y',
    [
      ['SKU', 'Notes'],
      ['A', 'loose', 'green', 'dried', 'old'],
      ['B', 'x'],
      ['C', 'y'],
    ],
  ],
  [
    'the 0 of a column that is formatted for accounting, but no typed dash',
    'SKU,Stock\nA, 12 \nB, -   \nC,-\nD, - ',
    [
      ['SKU', 'Stock'],
      ['A', '12'],
      ['B', '0'],
      ['C', '-'],
      ['D', '-'],
    ],
  ],
  [
    'nothing where a formula of the spreadsheet failed, but a name that is meant so',
    'SKU,Name,Brand,Price\nA,Tea,#N/A,#DIV/0!\nB,#NOM?, #¡REF! ,5\nC,#MeToo!,"#N/A",5',
    [
      ['SKU', 'Name', 'Brand', 'Price'],
      ['A', 'Tea', '', ''],
      ['B', '', '', '5'],
      ['C', '#MeToo!', '#N/A', '5'],
    ],
  ],
])('parses %s', (_, text, [headers = [], ...rows]) => {
  // toMatchObject ignores further fields of the result, such as rowNumbers, but arrays must still
  // agree in length, so a surplus row or cell fails.
  expect(parseCsvText(text)).toMatchObject({ headers, rows })
})

// In the first case the headers are row 1, the blank line is 2, the cell with a quoted break takes
// up only row 3, the line with just a comma is 4, and a lone \r still ends row 5. Skipped rows
// therefore count, but the "sep=" line doesn't, which puts the first goods below it in row 2.
test.each([
  ['blank lines and quoted line breaks', 'SKU,Name\n\nA,"Tea\r\nloose"\r\n,\r\nB,Mug\rC,Pot', [3, 5, 6]],
  ['a title', 'Stock list\n\nSKU,Name\nA,Tea', [4]],
  ['the line that names the delimiter', '\uFEFFsep=;\r\nSKU;Name\r\nA;Tea', [2]],
])('counts rows as a spreadsheet does, below %s', (_, text, rowNumbers) => {
  expect(parseCsvText(text).rowNumbers).toEqual(rowNumbers)
})

test('a quotation mark that is never closed does not swallow the rows below it', () => {
  expect(() => parseCsvText('SKU,Name\nA,"Tea\nB,Mug\nC,Pot')).toThrow('never closed')
  // Later quotation marks could pair up with the stray one and hide it, so this must fail as well.
  expect(() => parseCsvText('SKU,Name\nA,"Tea\nB,"Mug"\nC,"Pot"')).toThrow('never closed')
  // No row follows here, so nothing can be swallowed and the text is accepted with its line break.
  expect(parseCsvText('SKU,Name\nA,"Tea\n').rows).toEqual([['A', 'Tea\n']])
})

test('cells that were protected from spreadsheets read as they were meant', () => {
  expect(parseCsvText(`'=1+1,"'- sugar, milk",-5`).headers).toEqual(['=1+1', '- sugar, milk', '-5'])
})

// The byte 0xe9 occurs in several rows but belongs to different letters, so the encoding has to be
// judged from the text as a whole.
test.each([
  ['UTF-8', 'Café', [0x43, 0x61, 0x66, 0xc3, 0xa9]],
  ['Western Europe', 'Café', [0x43, 0x61, 0x66, 0xe9]],
  ['Cyrillic', 'Чай 5', [0xd7, 0xe0, 0xe9, 0x20, 0x35]],
  ['Central Europe', 'Miód słodki', [77, 105, 0xf3, 100, 32, 115, 0xb3, 111, 100, 107, 105]],
  ['UTF-16', 'Té\t1', [0xff, 0xfe, 0x54, 0, 0xe9, 0, 9, 0, 0x31, 0]],
])('a text saved for %s', async (_, text, bytes) => {
  expect(await readTextFile(new Blob([new Uint8Array(bytes)]))).toBe(text)
})

test('a file from a Japanese spreadsheet, in a browser of that language', async () => {
  const { prototype } = Intl.NumberFormat
  // The argument is evaluated before mockReturnValue takes effect, and until then the spy calls
  // the original. The spread therefore holds the real options, with only the locale replaced.
  const locale = vi.spyOn(prototype, 'resolvedOptions').mockReturnValue({
    ...new Intl.NumberFormat().resolvedOptions(),
    locale: 'ja-JP',
  })
  const decode = (bytes: number[]) => readTextFile(new Blob([new Uint8Array(bytes)]))
  const texts = [await decode([0x90, 0xf7, 0x92, 0x83, 0x2c, 0x31]), await decode([0x47, 0x72, 0xfc, 0x6e])]
  // Restored before the expectation, because a failing expect throws and would leave the Japanese
  // locale in place for the tests below.
  locale.mockRestore()
  expect(texts).toEqual(['煎茶,1', 'Grün'])
})

/**
 * The ids differ from the names, so a test can tell a category that was found from the cell's
 * text, which category_id keeps otherwise.
 */
const CATEGORIES = [
  'Electronics',
  'Smartphones',
  "Men's Clothing",
  "Women's Clothing",
  'Movies & Music',
  'Accessories & Cables',
  'Gadgets',
  'Toys & Games',
  'Building Materials',
  'Kitchen & Dining',
  'Beverages',
].map((name) => ({ id: `id of ${name}`, name }))

// Shared words must not decide alone: "accessories" leads to three different categories here,
// depending on the word beside it. In a path the parent wins, so "Toys > Construction" is not
// filed like "Construction". "Menus" must not match "Men's".
test.each([
  ['ELECTRONICS', 'Electronics'],
  ['id of Gadgets', 'Gadgets'],
  ['phones', 'Smartphones'],
  ['Mobile phones & more', 'Smartphones'],
  ['womens', "Women's Clothing"],
  ["Women's", "Women's Clothing"],
  ['Phone Accessories', 'Accessories & Cables'],
  ['Dolls & Accessories', 'Toys & Games'],
  ["Kids' Toys", 'Toys & Games'],
  ['Tea accessories', 'Kitchen & Dining'],
  ['Tea', 'Beverages'],
  ['Toys > Construction', 'Toys & Games'],
  ['Construction', 'Building Materials'],
  ['Menus', undefined],
  ['music', 'Movies & Music'],
  ['Tablets', undefined],
  ['&', undefined],
])('the category called "%s"', (text, name) => {
  expect(categoryFinder(CATEGORIES).find(text)?.name).toBe(name)
})

/**
 * The file has no default category or stock, so the results come from the cells and fixes alone.
 * Without fixes, only mapped columns are read.
 */
function read(cells: Record<string, string>, fixes?: [ImportTarget, string][]): ImportRow {
  const file = { headers: Object.keys(cells), rows: [Object.values(cells)], filename: '' }
  const fixed: RowFixes | undefined = fixes && new Map(fixes)
  return rowReader(file, buildInitialMappings(file, []), categoryFinder(CATEGORIES))(1, fixed)
}

// Weights are rounded to whole grams: 2 lb are 2 × 453.592 = 907.184, so 907. Hyphens leave a book
// number only if its check digit fits: the weighted sum of 0-14-143958-0 is 154, a multiple of 11,
// while the same number ending in 1 gives 155 and stays as typed. Several barcodes are single
// units, so the typed stock of 7 gives way to 0.
test.each<[Record<string, string>, object]>([
  [
    { Price: '', 'Online Price': '', 'Online Enabled': '' },
    { price: 0, is_online_enabled: true },
  ],
  [{ 'Online Enabled': 'Y' }, { is_online_enabled: true }],
  [{ 'Online Enabled': 'no' }, { is_online_enabled: false }],
  [{ 'Online Enabled': 'WAHR' }, { is_online_enabled: true }],
  [{ Tags: 'Red, red ,blue,' }, { tags: ['Red', 'blue'] }],
  [{ Condition: 'Pre-owned' }, { condition: 'used' }],
  [{ Condition: 'Renewed' }, { condition: 'refurbished' }],
  [{ Condition: 'Brand new' }, { condition: 'new' }],
  [{ Condition: 'New, unused' }, { condition: 'new' }],
  [{ Condition: 'Like new' }, { condition: 'used' }],
  [{ Condition: 'Very good' }, { condition: 'used' }],
  [{ Condition: 'Gebraucht, gut' }, { condition: 'used' }],
  [{ Condition: 'Neu, ungebraucht' }, { condition: 'new' }],
  [{ Condition: 'Wie neu' }, { condition: 'used' }],
  [{ Weight: '1,250.6' }, { weight_grams: 1251 }],
  [{ Weight: 'kg' }, { weight_grams: null }],
  [{ Weight: '1.2 kg' }, { weight_grams: 1200 }],
  [{ 'Weight (lb)': '2' }, { weight_grams: 907 }],
  [
    { Image: 'https://x.test/w_1,h_2/a.jpg, //x.test/b.jpg;/c.jpg' },
    { image: 'https://x.test/w_1,h_2/a.jpg', pictures: ['https://x.test/b.jpg'] },
  ],
  [{ Image: '/m/h/x.jpg' }, { image: '' }],
  [{ Barcode: "'741360637603" }, { barcode: '741360637603' }],
  [{ Barcode: "'011, '022" }, { scannedBarcodes: ['011', '022'] }],
  [{ GTIN: "'0741360637603" }, { gtin: '0741360637603' }],
  [{ Category: 'phones' }, { category_id: 'id of Smartphones' }],
  [{ Category: 'Sheds' }, { category_id: 'Sheds' }],
  [{ 'Barcode Type': 'ean13' }, { barcode_type: 'EAN13' }],
  [{ 'Barcode Type': 'QR' }, { barcode_type: 'CODE128' }],
  [{ Barcode: '1.2E+2' }, { barcode: '120' }],
  [{ Barcode: '123.0' }, { barcode: '123' }],
  [{ Barcode: 'KX-12A' }, { barcode: 'KX-12A' }],
  [{ Barcode: '978-0-14-118688-7' }, { barcode: '9780141186887' }],
  [{ Barcode: '978-0-14-118688' }, { barcode: '978-0-14-118688' }],
  [{ Barcode: '0-14-143958-0' }, { barcode: '0141439580' }],
  [{ Barcode: '080442957x' }, { barcode: '080442957X' }],
  [{ Barcode: '0-14-143958-1' }, { barcode: '0-14-143958-1' }],
  [{ Barcode: '4 006381 333931' }, { barcode: '4006381333931' }],
  [{ Barcode: '5,012,340,001,079' }, { barcode: '5012340001079' }],
  [{ Barcode: '12,345,678,905.00' }, { barcode: '12345678905' }],
  [{ Barcode: '5012340001079,00' }, { barcode: '5012340001079' }],
  [{ GTIN: '5.012.340.001.079,00' }, { gtin: '5012340001079' }],
  [{ SKU: '5 012 340 001 079' }, { sku: '5012340001079' }],
  [{ Barcode: '101,102,103,104' }, { scannedBarcodes: ['101', '102', '103', '104'] }],
  [{ Barcode: 'n/a' }, { barcode: null }],
  [
    { Barcode: '111, 222', Stock: '7' },
    { tracking_mode: 'barcode', scannedBarcodes: ['111', '222'], barcode: null, stock: 0 },
  ],
])('%j', (cells, expected) => {
  const { record, unreadable } = read(cells)
  expect(record).toMatchObject(expected)
  // Holds for the odd cells too: a weight of just "kg" or an unknown barcode type is passed over
  // without an error.
  expect(unreadable).toEqual([])
})

// 6.162E+12 shows 3 decimals where the exponent is 12, and its value is above 1e11, so digits are
// missing; 1.2E+2 is small enough to be read as 120.
test.each([
  [{ SKU: '6.162E+12' }, 'SKU (6.162E+12 is in scientific notation and has lost its last digits)'],
  [{ Barcode: '111, 222,abc' }, 'barcode (abc is no code)'],
  [{ Stock: 'few' }, 'stock quantity (invalid number)'],
  [{ Stock: '2 dozen' }, 'stock quantity (invalid number)'],
  [{ Stock: '500 g' }, 'stock quantity (invalid number)'],
  [{ Stock: '1.5' }, 'stock quantity (not a whole number)'],
  [{ Stock: '-2' }, 'stock quantity (below 0)'],
  [{ 'Online Price': 'ask' }, 'online price (invalid number)'],
  [{ 'Online Price': '35%' }, 'online price (invalid number)'],
])('says what can not be read in %j', (cells, reason) => {
  // The whole list is compared, so one bad cell must give one reason. A stock of NaN isn't
  // reported again as not whole, because the later check counts it as 0.
  expect(read(cells).unreadable).toEqual([reason])
})

test('an unreadable weight or a dash is not written over what is stored', () => {
  expect(read({ Weight: 'kg' }).given.has('weight_grams')).toBe(false)
  // 0.4 without a recognised unit rounds to 0 grams, so the field is dropped from given instead of
  // storing a weight of 0.
  expect(read({ 'Weight (grams)': '0.4' }).given.has('weight_grams')).toBe(false)
  // For counts a lone dash is read as an empty cell, so it is neither given nor an error.
  expect(read({ Stock: '-' })).toMatchObject({ given: new Set(), unreadable: [] })
})

test('corrections take the place of cells, also where no column is mapped', () => {
  const cells = { Price: '12', Category: 'Sheds', Stock: '4' }
  const fixed = (field: ImportTarget, text: string) => read(cells, [[field, text]]).record
  expect(fixed('price', '1,299.00').price).toBe(1299)
  // A correction that is no number is disregarded, and the cell's 12 counts again.
  expect(fixed('price', 'abc').price).toBe(12)
  expect(fixed('category_id', 'electronics').category_id).toBe('id of Electronics')
  // Corrections must name a category exactly, apart from case; the looser search that cells get
  // isn't used, so the text stays.
  expect(fixed('category_id', 'electronic').category_id).toBe('electronic')
  // No column holds a brand here, so the value comes from the correction alone, trimmed.
  expect(fixed('brand', ' Acme ').brand).toBe('Acme')
})

// readCondition answers "new" for whatever it doesn't recognise, so "VG" and "Poor" end up there
// without a word for new. An empty text has no condition, and "Like new" counts as used, so
// neither is listed.
test('only what nobody calls new is said to be taken for new', () => {
  const texts = [
    'Neu',
    'neuf',
    'Nuovo',
    'Sealed',
    'New',
    'used',
    'Like new',
    '',
    'VG',
    'Einband gerissen',
    'Poor',
  ]
  expect(texts.filter(isTakenForNew)).toEqual(['VG', 'Einband gerissen', 'Poor'])
})
