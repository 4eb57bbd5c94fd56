/*
 * Follows whole exports, written as lines of text, from parsed cells to planned rows, and compares
 * short texts of the outcome. Most tests go through `open`, which completes the parsed file, maps
 * its columns, reads the rows by number and plans them, so that rows, pictures, warnings, blocking
 * issues and missing values come from one file and one set of mappings. `choosing` instead carries
 * a file and its mappings from one choice of a column to the next. The remaining tests call
 * completeExport alone, or leave it out where only the mapping or the reading matters.
 */
import { expect, test } from 'vitest'
import { parseCsvText } from '@/foundation/files/parse-csv'
import { completeExport } from '@/services/products/files/shop-exports'
import { planImport } from '../import-plan.ts'
import { missingValues } from '../missing-values.ts'
import { rowReader } from '../rows/row-record.ts'
import { categoryFinder } from './category-names.ts'
import {
  buildInitialMappings,
  chooseColumn,
  isBlocking,
  mappingWarnings,
  validateMapping,
} from './column-mapping.ts'
import type { ImportFile } from './target-fields.ts'

/**
 * The id equals the name, so the last part of an expected row can be read as a category. Names
 * that match neither of the two come back as missing.
 */
const CATEGORIES = ['Clothing', 'Bags'].map((name) => ({ id: name, name }))
/**
 * Nothing is stored for any product, so the plan depends on the file and the answers alone.
 */
const NO_DETAILS = {
  descriptions: new Map(),
  customValues: new Map(),
  units: new Map(),
  variantImages: new Map(),
  deletedSkus: new Set<string>(),
  salePeriods: new Map(),
  timeZone: 'UTC',
  // Texts pass through unchanged, so expected values show what reading the file did to them.
  clean: (text: string) => text,
}

/** What an untouched export would bring, with the merchant's answers to what it leaves open. */
function open(lines: string[], answers: Pick<ImportFile, 'category' | 'stock'> = {}, skuColumn?: string) {
  // Completion comes before the mapping because it changes headings and rows: "Product Group" can
  // be mapped although no input line has it, and one line with "S,M" and "Red,Blue" becomes four
  // rows.
  const read = completeExport({ ...parseCsvText(lines.join('\n')), filename: 'export.csv' })
  // The answers are added after completion and win over fields of the same name. Without them the
  // file stays open on these points, which is what `missing` and `blocks` then show.
  const file = { ...read, ...answers }
  // Only the SKU mapping moves to another column, and it keeps the sample value of its first
  // column. Tests that pass `skuColumn` should therefore look at rows, not at samples.
  const mappings = buildInitialMappings(file, []).map((mapping) =>
    skuColumn && mapping.targetField === 'sku' ? { ...mapping, sourceField: skuColumn } : mapping,
  )
  // The reader needs the same file that the mappings were built from, since these refer to columns
  // by heading.
  const readRow = rowReader(file, mappings, categoryFinder(CATEGORIES))
  // Row numbers start at 1 and don't count the headings, hence `index + 1`. With no items, no row
  // can match a product that the store has already.
  const rows = planImport(
    file.rows.map((_, index) => readRow(index + 1)),
    { items: [], categories: CATEGORIES, details: NO_DETAILS, customFields: [] },
  )
  // `rows` and `pictures` come from the same plan in the same order, so entries at one index
  // describe the same row.
  return {
    mappings,
    warnings: mappingWarnings(file, mappings, 'KES'),
    blocks: validateMapping(file, mappings).filter(isBlocking),
    missing: missingValues(file, mappings, CATEGORIES),
    pictures: rows.map(({ record }) =>
      [record.product_image, record.image, ...(record.pictures ?? [])].filter(Boolean).join(' '),
    ),
    rows: rows.map(({ role, problem, record }) => {
      const { sku, name, variant_name, price, cost_price, stock, weight_grams, category_id } = record
      // `join` writes undefined as an empty text, so a missing weight leaves two bars together:
      // "J-30|Jeans|30|28|13|4||Clothing".
      const goods = [sku, name, variant_name, price, cost_price, stock, weight_grams, category_id].join('|')
      // A problem hides everything else about its row. Without one, goods give their values and
      // other rows only their role, such as "details" or "picture".
      return problem ?? (role === 'goods' ? goods : role)
    }),
  }
}

// The expected texts hold the conversions: a surcharge is added to the parent's price (10 + 2.5 =
// 12.5), 0.5 kg becomes 500 grams, and "1.009,90" becomes 1009.9. Regular prices count, not sale
// prices: 18 rather than 16 for H-R. Sizes take name and category from their parent even if it
// comes after them, as T does, so "Tee-S-Red" goes in as "Tee".
test.each<[string, string[], string[]]>([
  [
    'of a spreadsheet with a column for the size',
    [
      'Handle,Title,Category,Size,Price,Cost,Stock,SKU',
      'jeans,Jeans,Clothing,30,28,13,4,J-30',
      'jeans,Jeans,Clothing,32,28,13,6,J-32',
      'belt,Belt,Clothing,,12,4,9,BELT',
    ],
    ['J-30|Jeans|30|28|13|4||Clothing', 'J-32|Jeans|32|28|13|6||Clothing', 'BELT|Belt||12|4|9||Clothing'],
  ],
  [
    'with sizes under a handle',
    [
      'Handle,Title,Body (HTML),Vendor,Type,Tags,Published,Option1 Name,Option1 Value,Option2 Name,Option2 Value,Variant SKU,Variant Grams,Variant Inventory Tracker,Variant Inventory Qty,Variant Inventory Policy,Variant Price,Variant Compare At Price,Variant Requires Shipping,Variant Barcode,Image Src,Image Position,Gift Card,SEO Title,Google Shopping / Google Product Category,Variant Image,Variant Weight Unit,Variant Tax Code,Cost per item',
      'tee,Tee,<p>Soft</p>,Acme,Clothing,new,true,Size,M,Color,Red,TEE-M-R,180,shopify,4,deny,19.90,25,true,,https://x.test/1.jpg,1,false,,,,kg,,8',
      'tee,,,,,,,,M,,Blue,TEE-M-B,180,shopify,5,deny,19.90,,true,,,,,,,,kg,,8',
      'tee,,,,,,,,,,,,,,,,,,,,https://x.test/2.jpg,2,,,,,,,',
      'bag,Bag,,Acme,Bags,,true,Title,Default Title,,,BAG,900,shopify,2,deny,49,,true,,,,false,,,,kg,,20',
    ],
    [
      'TEE-M-R|Tee|M / Red|19.9|8|4|180|Clothing',
      'TEE-M-B|Tee|M / Blue|19.9|8|5|180|Clothing',
      'picture',
      'BAG|Bag|Default|49|20|2|900|Bags',
    ],
  ],
  [
    'with variations under a parent',
    [
      'ID,Type,SKU,Name,Published,In stock?,Stock,Low stock amount,Weight (kg),Sale price,Regular price,Categories,Images,Parent,Attribute 1 name,Attribute 1 value(s),Cost',
      '7,variable,,Hoodie,1,1,,,0.5,,,Clothing > Hoodies,"https://x.test/1.jpg, https://x.test/2.jpg",,Color,"Red, Blue",',
      '8,variation,H-R,Hoodie - Red,1,1,3,,0.5,16,18,,,id:7,Color,Red,9',
      '9,variation,H-B,Hoodie - Blue,1,1,4,,0.5,,18,,,id:7,Color,Blue,9',
    ],
    ['details', 'H-R|Hoodie|Red|18|9|3|500|Clothing', 'H-B|Hoodie|Blue|18|9|4|500|Clothing'],
  ],
  [
    'with surcharges',
    [
      'handleId,fieldType,name,description,productImageUrl,collection,sku,ribbon,price,surcharge,visible,inventory,weight,cost,productOptionName1,productOptionType1,productOptionDescription1',
      'p1,Product,Cap,,a.jpg;b.jpg,Clothing,,,10,,true,,,4,Size,DROP_DOWN,S;L',
      'p1,Variant,,,,,C-S,,,0,,5,,,,,S',
      'p1,Variant,,,,,C-L,,,2.5,,6,,,,,L',
      'p2,Product,Tote,,,Bags,T,,7,,true,3,,2,,,',
    ],
    ['details', 'C-S|Cap|S|10|4|5||Clothing', 'C-L|Cap|L|12.5|4|6||Clothing', 'T|Tote||7|2|3||Bags'],
  ],
  [
    'that names a product only beside its first size',
    [
      'Product ID,Variant ID,Product Type,Title,Description,SKU,Option Name 1,Option Value 1,Option Name 2,Option Value 2,Price,Sale Price,On Sale,Stock,Categories,Visible,Cost',
      'p1,v1,PHYSICAL,Dress,Airy,D-S,Size,S,Color,Sand,59,0,No,3,Clothing,Yes,20',
      ',v2,,,,D-M,,M,,Sand,59,0,No,5,,,20',
      'p2,v3,PHYSICAL,Tote,,TOTE,,,,,18,0,No,14,Bags,Yes,5',
    ],
    [
      'D-S|Dress|S / Sand|59|20|3||Clothing',
      'D-M|Dress|M / Sand|59|20|5||Clothing',
      'TOTE|Tote||18|5|14||Bags',
    ],
  ],
  [
    'in Spanish, with decimal commas',
    [
      'Handle;REF;Nombre;Categoria;Descripción;Vendido por peso;Opción 1 nombre;Opción 1 valor;Coste;Codigo de barras;Seguir el Inventario;Proveedor;Disponibles para la venta [Sol];Precio [Sol];En inventario [Sol];Existencias bajas [Sol]',
      'gorra;10001;Gorra;Clothing;;N;Talla;S;4,50;;Y;;Y;1.009,90;7;1',
    ],
    ['10001|Gorra|S|1009.9|4.5|7||Clothing'],
  ],
  [
    'with paths for pictures',
    [
      'sku,store_view_code,attribute_set_code,product_type,categories,name,description,short_description,weight,product_online,tax_class_name,price,special_price,base_image,additional_attributes,qty,out_of_stock_qty,is_in_stock,cost',
      'B1,,Bag,simple,"Default Category/Gear/Bags,Default Category/New",Duffle,,,,1,Taxable,34,30,/m/h/x.jpg,"color=Blue,size=S",100,0,1,12',
    ],
    ['B1|Duffle||34|12|100||Bags'],
  ],
  [
    'with products that list the rows of their sizes',
    [
      'sku,product_type,categories,name,weight,price,additional_attributes,qty,configurable_variations,cost',
      'T-S-Red,simple,Default Category/Clothing,Tee-S-Red,,30,"color=Red,size=S",3,,12',
      'T-M-Red,simple,Default Category/Clothing,Tee-M-Red,,31,"color=Red,size=M",4,,12',
      'T,configurable,Default Category/Clothing,Tee,,30,,0,"sku=T-S-Red,size=S,color=Red|sku=T-M-Red,size=M,color=Red",',
    ],
    ['T-S-Red|Tee|S / Red|30|12|3||Clothing', 'T-M-Red|Tee|M / Red|31|12|4||Clothing', 'details'],
  ],
])('an export %s goes in as it is', (_, lines, expected) => {
  // No answers are passed, so the file alone has to supply every required value.
  const { rows, blocks } = open(lines)
  expect(blocks).toEqual([])
  // The comparison covers length and order too, so rows that are no goods, such as "picture", need
  // an entry of their own.
  expect(rows).toEqual(expected)
})

// What an empty cell takes from above depends on its column. T-M has neither price nor cost and
// takes both, 9 and 4; T-XL has its own cost of 6 and takes only the price, 12. An empty colour is
// filled, so T-2 is "Red / M", but an empty strength is not, so P-2 is just "60 ml". A line of
// nothing but separators gives no row.
test.each<[string, string[], string[]]>([
  [
    'name the product once, as in merged cells',
    [
      'Product;Category;Size;Code;Cost;Price;Stock',
      'Tee;Clothing;S;T-S;4,50;9,90;1',
      ';;M;T-M;4,50;9,90;2',
      'Mug;Bags;;MUG;2,00;5,00;3',
      ';;;;;;',
    ],
    ['T-S|Tee|S|9.9|4.5|1||Clothing', 'T-M|Tee|M|9.9|4.5|2||Clothing', 'MUG|Mug||5|2|3||Bags'],
  ],
  [
    'share a merged price, and the cost beside it',
    [
      'Product,Category,Size,Code,Cost (KES),Price (KES),Stock',
      'Tee,Clothing,S,T-S,4,9,1',
      ',,M,T-M,,,2',
      ',,L,T-L,5,12,3',
      ',,XL,T-XL,6,,4',
    ],
    [
      'T-S|Tee|S|9|4|1||Clothing',
      'T-M|Tee|M|9|4|2||Clothing',
      'T-L|Tee|L|12|5|3||Clothing',
      'T-XL|Tee|XL|12|6|4||Clothing',
    ],
  ],
  [
    'repeat its name, and have a colour too',
    [
      'Name,Category,Colour,Size,SKU,Cost,Price,Stock',
      'Tee,Clothing,Red,S,T-1,4,9,1',
      'Tee,Clothing,,M,T-2,4,9,1',
      'Cap,Bags,Red,,C-1,4,9,1',
      'tee,Clothing,Blue,M,T-3,4,9,1',
    ],
    [
      'T-1|Tee|Red / S|9|4|1||Clothing',
      'T-2|Tee|Red / M|9|4|1||Clothing',
      'C-1|Cap|Red|9|4|1||Bags',
      'T-3|tee|Blue / M|9|4|1||Clothing',
    ],
  ],
  [
    'have a strength and a pack size',
    [
      'Name,Category,Strength,Pack Size,SKU,Cost,Price,Stock',
      'Paracetamol,Clothing,500 mg,100,P-1,4,9,1',
      'Paracetamol,Clothing,,60 ml,P-2,4,9,1',
    ],
    ['P-1|Paracetamol|500 mg / 100|9|4|1||Clothing', 'P-2|Paracetamol|60 ml|9|4|1||Clothing'],
  ],
  ...['Variation Name', 'Variant'].map((heading): [string, string[], string[]] => [
    `have a column "${heading}"`,
    [
      `Item Name,${heading},SKU,Category,Price,Cost,Stock`,
      'Latte,Small,L-S,Bags,3,1,9',
      'Latte,Large,L-L,Bags,4,1,9',
      'Beans,Regular,B-1,Bags,9,4,9',
    ],
    ['L-S|Latte|Small|3|1|9||Bags', 'L-L|Latte|Large|4|1|9||Bags', 'B-1|Beans|Regular|9|4|9||Bags'],
  ]),
  [
    'are all measures',
    ['Item,Category,Size,SKU,Cost,Price,Stock', 'Nail,Bags,2 in,N-2,2,5,9', 'Nail,Bags,3 in,N-3,3,7,8'],
    ['N-2|Nail|2 in|5|2|9||Bags', 'N-3|Nail|3 in|7|3|8||Bags'],
  ],
])('the sizes in a list kept by hand are one product where they %s', (_, lines, expected) => {
  const { rows, warnings, mappings } = open(lines)
  expect(rows).toEqual(expected)
  // Spreading the map makes a failure print the warnings with their fields.
  expect([...warnings]).toEqual([])
  // None of these lists has a column of this name, so the mapping proves that the rows were
  // grouped by an added one.
  expect(mappings.find(({ targetField }) => targetField === 'product_group')?.sourceField).toBe(
    'Product Group',
  )
})

test('a size without a price of its own goes in at none that it may not have', () => {
  // T-M has a price of its own, so it doesn't take the cost of 4 that belongs to a price of 9. T-L
  // repeats the product's name, so its empty price is no merged cell and stays empty, although the
  // row above has 12.
  const { rows } = open([
    'Product,Category,Size,Code,Cost,Price,Stock',
    'Tee,Clothing,S,T-S,4,9,1',
    ',,M,T-M,,12,2',
    'Tee,Clothing,L,T-L,4,,2',
  ])
  expect(rows).toEqual([
    'T-S|Tee|S|9|4|1||Clothing',
    'Missing/invalid required field(s): cost price',
    'Missing/invalid required field(s): price',
  ])
})

// Both texts are the same number: 9.78014 × 10^12 is 9780140000000. The second no longer shows the
// exponent, only the zeros.
test.each(['9.78014E+12', '9780140000000'])(
  'books whose numbers a spreadsheet has made alike are not taken for batches of one: %s',
  (isbn) => {
    const { rows } = open([
      'Title,SKU,Category,Price,Cost,Stock',
      `Things Fall Apart,${isbn},Bags,9,4,1`,
      `Animal Farm,${isbn},Bags,9,4,1`,
    ])
    // Two rows with one SKU could pass for batches of one product, so the second row is the one to
    // check. The pattern leaves the words in the middle of the message open.
    expect(rows[1]).toMatch(/^Missing\/invalid required field\(s\): SKU \(.* lost its last digits/)
  },
)

test('a column that names each size’s parent counts, whatever they are called', () => {
  // "Small cap" and "Large cap" share no name, so only the parent column can join them.
  const { mappings } = open([
    'Parent SKU,Name,Size,SKU,Category,Price,Cost,Stock',
    'TEE,Tee,S,T-S,Clothing,9,4,1',
    'TEE,Tee,M,T-M,Clothing,9,4,1',
    'CAP,Small cap,S,C-S,Clothing,9,4,1',
    'CAP,Large cap,L,C-L,Clothing,9,4,1',
  ])
  // The file's own column is used, not an added "Product Group".
  expect(mappings.find(({ targetField }) => targetField === 'product_group')?.sourceField).toBe('Parent SKU')
})

test('goods that only share a name stay apart', () => {
  // Each pair of names has its own reason to stay apart: the rings have the same size, the tins
  // have none, the shoes differ in brand, the washers in category and the chains in description.
  const { mappings } = open([
    'Name,Size,SKU,Brand,Category,Description',
    'Ring,S,R-1,,,',
    'Ring,S,R-2,,,',
    'Tin,,T-1,,,',
    'Tin,,T-2,,,',
    'Shoe,40,S-1,Acme,Clothing,',
    'Shoe,41,S-2,Bolt,Clothing,',
    'Washer,12,W-1,,Clothing,',
    'Washer,60,W-2,,Bags,',
    'Chain,40,C-1,,Clothing,Gold',
    'Chain,45,C-2,,Clothing,Silver',
  ])
  // An empty source means that the field is listed without a column. If the mapping itself were
  // absent, this would be undefined and fail.
  expect(mappings.find(({ targetField }) => targetField === 'product_group')?.sourceField).toBe('')
})

// `uncounted` is the number of rows that need the stock answer, after cells with several sizes are
// split: four for TEE and two for C-1 and C-2 make 6, while MUG has its own 9. The 4 beside TEE is
// a total for all its sizes, so it isn't used for any of them. A row that is "out of stock" needs
// no answer and goes in at 0. The category '' stands for rows that name none.
test.each<[string, string[], string[], string[], object]>([
  [
    'counts',
    [
      'Handle,Title,Type,Option1 Value,Variant SKU,Variant Inventory Tracker,Variant Price,Cost per item',
      'tee,Tee,Clothing,S,TEE-S,shopify,10,4',
      'tee,,,M,TEE-M,shopify,10,4',
    ],
    ['stock'],
    ['TEE-S|Tee|S|10|4|5||Clothing', 'TEE-M|Tee|M|10|4|5||Clothing'],
    { categories: [], uncounted: 2 },
  ],
  [
    'categories, and with all sizes in one cell',
    [
      'TITLE,PRICE,CURRENCY_CODE,QUANTITY,IMAGE1,IMAGE2,VARIATION 1 TYPE,VARIATION 1 VALUES,VARIATION 2 VALUES,SKU,COST',
      'Tee,10,EUR,4,https://x.test/1.jpg,https://x.test/2.jpg,Size,"S,M","Red,Blue",TEE,4',
      'Cap,12,EUR,7,https://x.test/3.jpg,,Size,"S,M",,"C-1,C-2",4',
      'Mug,8,EUR,9,,,,,,MUG,3',
    ],
    ['category_id'],
    [
      'TEE-S-Red|Tee|S / Red|10|4|5||Bags',
      'TEE-S-Blue|Tee|S / Blue|10|4|5||Bags',
      'TEE-M-Red|Tee|M / Red|10|4|5||Bags',
      'TEE-M-Blue|Tee|M / Blue|10|4|5||Bags',
      'C-1|Cap|S|12|4|5||Bags',
      'C-2|Cap|M|12|4|5||Bags',
      'MUG|Mug||8|3|9||Bags',
    ],
    { categories: [''], uncounted: 6 },
  ],
  [
    'categories and counts, for advertising',
    [
      '# Required | A unique id,# Required,# Required,# Required,# Required,# Optional,# Optional,# Optional,# Optional,# Optional',
      'id,title,availability,price,image_link,fb_product_category,quantity_to_sell_on_facebook,item_group_id,size,cost',
      'A-S,Tee,in stock,9.99 KES,https://x.test/1.jpg,,,tee,S,4',
      'A-M,Tee,out of stock,9.99 KES,https://x.test/1.jpg,,,tee,M,4',
    ],
    ['category_id'],
    ['A-S|Tee|S|9.99|4|5||Bags', 'A-M|Tee|M|9.99|4|0||Bags'],
    { categories: [''], uncounted: 1 },
  ],
])('an export without %s goes in with one answer for all rows', (_, lines, blocking, expected, missing) => {
  const unanswered = open(lines)
  // Missing counts block only the first export. The others also have uncounted rows, but only
  // their category blocks.
  expect(unanswered.blocks.map(({ field }) => field)).toEqual(blocking)
  expect(unanswered.missing).toEqual(missing)
  // Both answers are given even where one is enough, which shows that they only fill gaps:
  // "Clothing" stays in the first export, and MUG keeps its 9 in the second.
  const { blocks, rows } = open(lines, { category: 'Bags', stock: 5 })
  expect(blocks).toEqual([])
  expect(rows).toEqual(expected)
})

test('stocks below 0 take the answer for all, and the sums in the last line are no product', () => {
  // The last line adds up the two above it: 4 + 4 = 8, 9 + 9 = 18 and -3 + 7 = 4.
  const lines = [
    'Code,Name,Category,Cost,Price,Stock',
    'A,Tee,Bags,4,9,-3',
    'B,Cap,Bags,4,9,7',
    'TOTAL,,,8,18,4',
  ]
  const unanswered = open(lines)
  // Only the -3 is uncounted. The line of sums has no category, yet it adds none to the missing
  // ones.
  expect(unanswered.missing).toEqual({ categories: [], uncounted: 1 })
  expect(unanswered.rows[0]).toContain('stock quantity (below 0)')
  // 0 is a real answer and must not be taken for none. It replaces the -3 and leaves the 7 alone.
  const { rows } = open(lines, { stock: 0 })
  expect(rows.slice(0, 2)).toEqual(['A|Tee||9|4|0||Bags', 'B|Cap||9|4|7||Bags'])
  // No answer turns the line of sums into goods; it keeps its problem.
  expect(rows[2]).toContain('no product')
})

test('products of unknown categories go where the merchant says, and keep the name as their subcategory', () => {
  const lines = [
    'SKU,Name,Category,Price,Cost,Stock',
    'A,Bike,Sport > Bicycles,9,4,1',
    'B,Tee,clothing,9,4,1',
  ]
  // The unknown category is reported with its whole path, while "clothing" matches despite its
  // small letter.
  expect(open(lines).missing.categories).toEqual(['Sport > Bicycles'])
  // The reader is used directly here because `open` doesn't return what a row has `given`.
  const file = { ...parseCsvText(lines.join('\n')), filename: '', category: 'Bags' }
  const read = rowReader(file, buildInitialMappings(file, []), categoryFinder(CATEGORIES))
  // The answer replaces the whole path as category, and the last part of the path, "Bicycles",
  // remains as the subcategory.
  expect(read(1).record).toMatchObject({ category_id: 'Bags', subcategory_id: 'Bicycles' })
  // A product that the store has stays in its category.
  expect(read(1).given.has('category_id')).toBe(false)
  // The answer "Bags" doesn't reach a row whose own category is known.
  expect(read(2).record).toMatchObject({ category_id: 'Clothing' })
})

// In the first file 2.jpg stands in the row of M, but M has m.jpg as its own, so 2.jpg joins the
// product's pictures in the first row. L has no picture and gets an empty text, not that of
// another size. In the second file the size's r.jpg comes after the parent's first picture and
// before its second.
test.each([
  [
    'stand in the rows of its sizes',
    [
      'Handle,Title,Option1 Value,Variant SKU,Variant Price,Image Src,Image Position,Variant Image',
      'tee,Tee,S,TEE-S,9,https://x.test/1.jpg,1,',
      'tee,,M,TEE-M,9,https://x.test/2.jpg,2,https://x.test/m.jpg',
      'tee,,L,TEE-L,9,,,',
      'tee,,,,,https://x.test/3.jpg,3,',
    ],
    ['https://x.test/1.jpg https://x.test/2.jpg', 'https://x.test/m.jpg', '', 'https://x.test/3.jpg'],
  ],
  [
    'stand in a row of its own',
    [
      'ID,Type,SKU,Name,Regular price,Images,Parent',
      '7,variable,HOOD,Hoodie,,"https://x.test/1.jpg, https://x.test/2.jpg",',
      '8,variation,H-R,Hoodie - Red,18,https://x.test/r.jpg,HOOD',
    ],
    [
      'https://x.test/1.jpg https://x.test/2.jpg',
      'https://x.test/1.jpg https://x.test/r.jpg https://x.test/2.jpg',
    ],
  ],
])("a product's pictures that %s are its own, and the sizes keep theirs", (_, lines, expected) => {
  expect(open(lines).pictures).toEqual(expected)
})

test.each(['', 'HOOD'])(
  'sizes without SKUs go by their ids, and get the rest from their parent "%s"',
  (sku) => {
    // The empty answers are there only to reach the third argument, which takes SKUs from "ID".
    // Without a SKU the parent is referred to as "id:7", otherwise as "HOOD".
    const { rows } = open(
      [
        'ID,Type,SKU,Name,Regular price,Cost,Stock,Categories,Parent,Attribute 1 value(s)',
        `7,variable,${sku},Hoodie,,,,Clothing,,"Red, Blue"`,
        `8,variation,,Hoodie - Red,18,9,3,,${sku || 'id:7'},Red`,
        `9,variation,,Hoodie - Blue,18,9,4,,${sku || 'id:7'},Blue`,
        '10,simple,,Cap,12,5,2,Clothing,,',
      ],
      {},
      'ID',
    )
    // Name and category come from the parent in both cases: "Hoodie - Red" becomes "Hoodie" with
    // the variant "Red".
    expect(rows).toEqual([
      'details',
      '8|Hoodie|Red|18|9|3||Clothing',
      '9|Hoodie|Blue|18|9|4||Clothing',
      '10|Cap||12|5|2||Clothing',
    ])
  },
)

test('what is called "in stock" may be counts', () => {
  // The 7 shows that the column counts. The 1 below it must then be one piece too, not a yes.
  const { blocks, rows } = open([
    'SKU,Name,Category,Price,Cost,In stock',
    'A,Tee,Clothing,9,4,7',
    'B,Cap,Clothing,9,4,1',
  ])
  expect(blocks).toEqual([])
  expect(rows).toEqual(['A|Tee||9|4|7||Clothing', 'B|Cap||9|4|1||Clothing'])
})

// Beside "Regular price" the escapes are resolved: `\n` becomes a line break, and `\\n` becomes a
// backslash with an n. Beside "Price" the same cell stays as it is.
test.each([
  ['Regular price', 'Wool\nand "\\n"'],
  ['Price', String.raw`Wool\nand "\\n"`],
])('a text beside a "%s" reads %j', (price, text) => {
  const headers = ['Type', 'SKU', price, 'Description']
  // The cells are passed without parsing, so their quotes and backslashes reach completion exactly
  // as written here.
  const { rows } = completeExport({ headers, rows: [['simple', 'A', '9', String.raw`Wool\nand "\\n"`]] })
  expect(rows[0]?.[3]).toBe(text)
})

test('names and categories with "&amp;" are read as they were typed', () => {
  const { rows, missing } = open([
    'Type,SKU,Name,Description,Regular price,Cost,Stock,Categories',
    'simple,A,Salt &amp; Pepper,<p>Salt &amp; Pepper</p>,9,4,2,Clothing',
    'simple,B,Kid&#8217;s Cap,,9,4,2,Wigs &amp; Masks',
  ])
  expect(rows[0]).toBe('A|Salt & Pepper||9|4|2||Clothing')
  // The missing category is reported decoded, so the merchant is asked about a readable name.
  expect(missing.categories).toEqual(['Wigs & Masks'])
})

test('drafts and archived products are published by no channel', () => {
  const { rows } = completeExport({
    headers: ['Handle', 'Published', 'Variant Price', 'Status'],
    rows: [
      ['tee', 'true', '9', 'active'],
      ['cap', 'true', '9', 'draft'],
      ['bag', 'true', '9', 'Archived'],
      ['bag', '', '9', ''],
    ],
  })
  // A draft or archived status, in capitals or not, turns "true" into "false". The second row of
  // the bag has neither value and stays empty, not "false".
  expect(rows.map(([, published]) => published)).toEqual(['true', 'false', 'false', ''])
})

test.each(['Style name', 'Style', 'Item description'])(
  'rows of one "%s" that differ in size or colour are one product',
  (heading) => {
    const { mappings, warnings } = open([
      `${heading},Size,Colour,SKU,Category,Price,Cost,Stock`,
      'Polo,M,Red,P-MR,Clothing,12,5,3',
      'Polo,2XL,Blue,P-2B,Clothing,12,5,3',
    ])
    const sampleOf = (field: string) => mappings.find(({ targetField }) => targetField === field)?.sampleValue
    // The sample for the sizes joins both columns, "M / Red". Dimensions must stay without one, or
    // "Size" would have been taken for measurements.
    expect(['product_group', 'variant_name', 'dimensions_cm'].map(sampleOf)).toEqual([
      'Polo',
      'M / Red',
      undefined,
    ])
    expect(warnings).toEqual(new Map())
  },
)

/** Opens the file and gives what each further choice of a column makes of it. */
const choosing = (lines: string[]) => {
  // `read` keeps the file as parsed. Each choice gets it beside the current file, which may
  // already have columns that completion or an earlier choice added.
  const read: ImportFile = { ...parseCsvText(lines.join('\n')), filename: '' }
  const file = completeExport(read)
  // This state lives as long as the returned function, so the order of choices matters. A test
  // that needs a fresh start has to call `choosing` again.
  let now = { file, mappings: buildInitialMappings(file, []) }
  return (...choice: Parameters<typeof chooseColumn>[3]) => {
    // File and mappings are replaced together, since a choice may change columns as well as what
    // they are mapped to.
    now = chooseColumn(now.file, read, now.mappings, choice, [])
    return now
  }
}

test('sizes are grouped by the columns that the merchant chooses for their names, which describe nothing', () => {
  const lines = [
    'Code,Item,Description,Storage,Category,Price,Cost,Stock',
    'P-1,1001,Phone,128 GB,Bags,12,5,3',
    'P-2,1002,Phone,256 GB,Bags,14,6,3',
  ]
  // All choices below build on one another, including the return to an earlier column.
  const chosen = choosing(lines)
  const choose = (...choice: Parameters<typeof chosen>) => {
    const { mappings } = chosen(...choice)
    return ['product_group', 'variant_name', 'description'].map(
      (field) => mappings.find(({ targetField }) => targetField === field)?.sampleValue,
    )
  }
  // The names are still 1001 and 1002, which differ, so there is nothing to group the two storages
  // by.
  expect(choose('variant_name', 'Storage')).toEqual([undefined, '128 GB', undefined])
  // Both rows are now called "Phone" and form a group. The column serves as the name, so it no
  // longer fills the description.
  expect(choose('name', 'Description')).toEqual(['Phone', '128 GB', undefined])
  // Going back undoes both: the group is gone and "Phone" is a description again.
  expect(choose('name', 'Item')).toEqual([undefined, '128 GB', 'Phone'])
  expect(choose('name', 'Description')).toEqual(['Phone', '128 GB', undefined])
  // Sizes are what set the rows of a group apart, so without a column for them the group goes too,
  // although the name is still shared.
  expect(choose('variant_name', '')).toEqual([undefined, undefined, undefined])
})

test('sizes keep what else tells them apart than the column that the merchant chooses', () => {
  const lines = [
    'SKU,Product,Description,Diameter,Colour,Price',
    'C-1,1001,Conduit,20mm,Black,1',
    'C-2,1002,Conduit,20mm,White,1',
    'C-3,1003,Conduit,25mm,White,1',
  ]
  const chosen = choosing(lines)
  const sizesWith = (...choice: Parameters<typeof chosen>) => {
    const { file, mappings } = chosen(...choice)
    const size = mappings.find(({ targetField }) => targetField === 'variant_name')?.sourceField ?? ''
    // The cells are read from the file that the last choice returned, because the column for the
    // sizes may be one that it added.
    return file.rows.map((cells) => cells[file.headers.indexOf(size)])
  }
  // This result isn't checked. The choice only gives the three rows a shared name before a size is
  // chosen.
  sizesWith('name', 'Description')
  const whole = ['20mm / Black', '20mm / White', '25mm / White']
  // The diameter alone would make C-1 and C-2 both "20mm", so the colour stays in the text.
  expect(sizesWith('variant_name', 'Diameter')).toEqual(whole)
  // The joined sizes remain even when the names differ again.
  expect(sizesWith('name', 'Product')).toEqual(whole)
})

test('a size in centimetres is no variant', () => {
  const { mappings, warnings } = open([
    'Parent,Name,Size,SKU,Category,Price,Cost,Stock',
    'box,Box,30 x 20 x 10,B-S,Clothing,12,5,3',
    'box,Box,40 x 30 x 10,B-L,Clothing,12,5,3',
  ])
  // "30 x 20 x 10" is read as length, width and height, so the column goes to the dimensions.
  expect(mappings.find(({ targetField }) => targetField === 'dimensions_cm')?.sourceField).toBe('Size')
  // The two boxes share a parent but have no variant to tell them apart, hence the warning.
  expect([...warnings.keys()]).toEqual(['variant_name'])
})

test('says what the chosen columns would lose', () => {
  // The only price is headed "Sale price", the image is a path without a host, and "Red" and "red"
  // differ only in their capital.
  const { warnings } = open([
    'SKU,Name,Category,Sale price,Cost,Stock,Image,Parent,Variant',
    'A,Tee,Clothing,9,4,1,/a.jpg,tee,Red',
    'B,Tee,Clothing,9,4,1,/a.jpg,tee,red',
  ])
  // Sorting keeps the test independent of the order in which warnings are found.
  expect([...warnings.keys()].sort()).toEqual(['image', 'price', 'variant_name'])
})

// The store's currency is KES, set in `open`. A currency may stand in the heading, in the cell or
// in a column of its own, and the cell comes before the column: with EUR in the column, "KES 3" is
// no problem but the bare 5 is.
test.each<[string, string[], string[]]>([
  ['Price (KES),Cost (USD)', ['5', '3'], ['cost_price']],
  ['Price,Cost', ['5 EUR', 'KES 3'], ['price']],
  ['Price,Cost,Currency', ['5', '3', 'KES'], []],
  ['Price,Cost,CURRENCY_CODE', ['5', 'KES 3', 'EUR'], ['price']],
])('says which amounts under %s are in another currency than the store’s', (headings, cells, expected) => {
  const { warnings } = open([`SKU,Name,Category,Stock,${headings}`, `A,Tee,Clothing,1,${cells.join()}`])
  expect([...warnings.keys()]).toEqual(expected)
})

// Only an unbroken run from 1 counts as line numbers. A gap, as in 1, 2, 4, or a suffix is enough
// to pass.
test.each([
  [['1', '2', '3'], ['sku']],
  [['1', '2', '4'], []],
  [['1-A', '2-A', '3-A'], []],
])('says whether the SKUs %s only number the lines', (skus, expected) => {
  // The SKU is part of the name, so no two rows look like sizes of one product and add a warning
  // of their own.
  const { warnings } = open([
    'SKU,Name,Category,Price,Cost',
    ...skus.map((sku) => `${sku},Tee ${sku},Bags,9,4`),
  ])
  expect([...warnings.keys()]).toEqual(expected)
})

test('numbers that can be read in two ways are asked about', () => {
  // "1.250" may be one and a quarter or 1250. With a digit on both sides of the point, numbersOf
  // can't settle on thousands and reports it as unclear.
  const file = {
    ...parseCsvText('SKU;Name;Category;Price;Cost;Stock\nA;Tee;Clothing;1.250;800;1'),
    filename: '',
  }
  // The mappings come from the file without a mark both times, so only the answer differs between
  // the two calls.
  const issues = (decimalMark?: ',') =>
    validateMapping({ ...file, decimalMark }, buildInitialMappings(file, [])).filter(isBlocking)
  expect(issues().map(({ message }) => message)).toEqual([expect.stringContaining('1.250')])
  expect(issues(',')).toEqual([])
  // The mark has to be passed again, as `file` has none. With a comma for decimals the point
  // separates thousands, which gives 1250 instead of 1.25.
  const read = rowReader({ ...file, decimalMark: ',' }, buildInitialMappings(file, []), categoryFinder([]))
  expect(read(1).record.price).toBe(1250)
})
