/*
 * Builds the CSV template that merchants download, and removes its explanations again when a
 * filled copy is read. A header line and sample rows come first, then two blocks of text with the
 * store's categories between them, each line as a row with a single cell. withoutExplanations
 * finds the start of the text by its first heading, so that heading has to stay the same in both
 * places.
 */
import { saveFile } from '@/foundation/files/save-file'
import { protectFromSpreadsheet } from '@/foundation/files/spreadsheet-text'
import { openStoreDay } from '@/services/reports/open-store-day'
import { type ImportFile, isHeadingRow } from './columns/target-fields'

/**
 * The order is binding: each sample has 21 cells that belong to these headers by position. The
 * names are written without quotes, so none may contain a comma, a quote or a line break. The test
 * also expects each of them to equal the label of the field it is mapped to.
 */
const HEADERS = [
  'Product Name',
  'SKU',
  'Category',
  'Price',
  'Cost Price',
  'Stock Quantity',
  'Low Stock Threshold',
  'Subcategory',
  'Description',
  'Brand',
  'Image URL',
  'Barcode',
  'Barcode Type',
  'Product Group',
  'Variant Name',
  'MPN (Manufacturer Part Number)',
  'Weight (grams)',
  'Dimensions (cm)',
  'Google Product Category',
  'Meta Product Category',
  'Tags',
]

const image = (file: string) => `https://images.example.com/${file}`

/**
 * Cells are text, and an empty one still needs its '' because leaving it out would shift the rest
 * of the row to the left. The fourth sample shows barcode mode: stock 0 and three barcodes in one
 * cell, separated by commas. The last two rows are built from one pattern; they share the group
 * "classic-cotton-tee" and differ in SKU, stock, barcode, variant name, weight and dimensions.
 */
const SAMPLES = [
  [
    'Apple MacBook Pro 16"',
    'MBP16-M2-512-SLV',
    'Laptops',
    '2499.00',
    '1999.00',
    '10',
    '3',
    'Professional Laptops',
    'High-performance laptop with M2 chip and 16GB RAM',
    'Apple',
    image('macbook-pro-16.jpg'),
    '194252721452',
    'EAN13',
    '',
    '',
    'MK1E3LL/A',
    '2150',
    '35x25x2',
    'Electronics > Computers > Laptops',
    'Electronics',
    'laptop, apple, m2, pro',
  ],
  [
    'Samsung Galaxy S23 Ultra',
    'S23U-256-PHN',
    'Smartphones',
    '1199.00',
    '899.00',
    '25',
    '5',
    'Premium Phones',
    'Flagship smartphone with S Pen and 200MP camera',
    'Samsung',
    image('s23-ultra.jpg'),
    '887276552521',
    'UPC_A',
    '',
    '',
    'SM-S918BZKG',
    '234',
    '16x8x1',
    'Electronics > Communications > Telephony > Mobile Phones',
    'Mobile Phones',
    'smartphone, samsung, 5g',
  ],
  [
    'Nike Air Max 270',
    'NIKE-AM270-M-10',
    'Shoes & Footwear',
    '150.00',
    '90.00',
    '40',
    '10',
    "Men's Sneakers",
    "Men's running shoes with Air cushioning technology",
    'Nike',
    image('nike-air-max-270.jpg'),
    '193145467891',
    'EAN13',
    '',
    '',
    'AH8050-002',
    '820',
    '33x21x13',
    'Apparel & Accessories > Shoes',
    'Shoes',
    'running, sneakers, mens',
  ],
  [
    'iPhone 14 Units (Barcode Mode)',
    'IPH14-128-UNITS',
    'Smartphones',
    '799.00',
    '649.00',
    '0',
    '5',
    'Premium Phones',
    'Individual iPhone units tracked by unique barcodes',
    'Apple',
    '',
    '353123456789012,353123456789013,353123456789014',
    'CODE128',
    '',
    '',
    'MPUR3LL/A',
    '172',
    '15x7x1',
    'Electronics > Communications > Telephony > Mobile Phones',
    'Mobile Phones',
    'smartphone, apple, refurb-ready',
  ],
  ...[
    ['TEE-RED-S', '50', '700000000011', 'Red / Small', '180', '30x22x3'],
    ['TEE-RED-M', '60', '700000000012', 'Red / Medium', '200', '32x24x3'],
  ].map(([sku = '', stock = '', barcode = '', variant = '', weight = '', dimensions = '']) => [
    'Classic Cotton Tee',
    sku,
    "Men's Clothing",
    '25.00',
    '10.00',
    stock,
    '10',
    'T-Shirts',
    'Soft cotton crew-neck tee',
    'Acme',
    image('tee-red.jpg'),
    barcode,
    'EAN13',
    'classic-cotton-tee',
    variant,
    'ACM-TEE-100',
    weight,
    dimensions,
    'Apparel & Accessories > Clothing > Shirts & Tops',
    'Shirts & Tops',
    'cotton, tee, summer',
  ]),
]

/**
 * Split at its line breaks, so each line becomes a row of its own. The break at the start yields
 * an empty row between samples and heading, and the one at the end an empty row above the
 * categories.
 */
const BEFORE_CATEGORIES = `
=== FIELD DESCRIPTIONS ===

REQUIRED FIELDS (Must be provided for all products):
• Product Name: Full name of the product (e.g. "Apple MacBook Pro 16-inch")
• SKU: Unique product identifier or code (e.g. "MBP16-M2-512")
• Category: A category from the list further down (REQUIRED)
• Price: Selling price in your local currency (e.g. 2499.00)
• Cost Price: Purchase or wholesale price, required for profit calculations (e.g. 1999.00)
• Stock Quantity: Current quantity in stock (e.g. 10). Use 0 for barcode-mode products
• Low Stock Threshold: Level at which you are warned of low stock (e.g. 3)

OPTIONAL FIELDS:
• Subcategory: A subcategory within the main category (e.g. "Professional Laptops")
• Description: What the product is, for your staff and your online store (e.g. "Laptop with M2 chip")
• Brand: Who makes the product (e.g. "Apple" or "Samsung")
• Image URL: Web address of the product image; it must start with http:// or https://
• Barcode: The code that you scan (e.g. "887276552521"); for multiple units separate them with commas
• Barcode Type: CODE128, EAN13, EAN8, UPC_A, UPC_E and others (e.g. "EAN13")
• Product Group: Optional handle that groups rows into ONE product with several variants, see below
• Variant Name: Name of the variant when Product Group is used (e.g. "Red / Small"); defaults to "Default"
• MPN (Manufacturer Part Number): The manufacturer's own part number (e.g. "MK1E3LL/A");
  shopping channels use it to identify a product that has no barcode of its own
• Weight (grams): Shipping weight in whole grams (e.g. 2150 for 2.15 kg), sent along in your product feed;
  convert a file in kilograms first: a column headed only "weight" is read as grams
• Dimensions (cm): Packed length x width x height in centimetres (e.g. "35x25x2")
• Google Product Category: A category of Google's own taxonomy (e.g. "Apparel & Accessories > Shoes");
  it is separate from your store's own Category
• Meta Product Category: The equivalent category for Facebook and Instagram listings (e.g. "Shoes")
• Tags: Your own labels for grouping and filtering, separated by commas (e.g. "cotton, tee, summer");
  they are not the same as SEO keywords

=== MULTI-VARIANT PRODUCTS (Product Group) ===

Leave Product Group empty for a normal single-variant product (one row = one product).

To make ONE product with several variants:
• Put the SAME Product Group value on every row of that product (e.g. "classic-cotton-tee")
• Capital and small letters make no difference in a Product Group
• The FIRST row with a group creates the product
• Each later row with that group adds a variant to it
• Every variant row still needs its own unique SKU, Price, Stock and Threshold
• Variant Name labels each variant and defaults to "Default"
• See the "Classic Cotton Tee" sample rows (group "classic-cotton-tee")

=== BARCODE TRACKING MODES ===

QUANTITY MODE (Default): Single barcode with manual stock count
• Use one barcode value (e.g. "887276552521")
• Stock is tracked as a total quantity
• Best for bulk items, consumables and non-serialised products

BARCODE MODE: Multiple barcodes for individual item tracking
• Separate the barcodes with commas (e.g. "123456,123457,123458"); a single one ends with a comma too ("123456,")
• Each barcode is one physical unit
• Stock is calculated from the number of barcodes
• Set Stock Quantity to 0
• Best for electronics, high-value and serialised items

=== YOUR CATEGORIES ===
`

/**
 * Starts with a line break, which gives an empty row below the last category. It has none at the
 * end, so the file ends with the last sentence.
 */
const AFTER_CATEGORIES = `
Copy a name exactly as written above, including any apostrophe.

=== IMPORTANT NOTES ===

1. CSV FORMAT: Save this file as CSV UTF-8 (comma-delimited)
2. BARCODE FORMATTING: In Excel, format the barcode column as NUMBER with 0 decimals
3. CATEGORIES: Must match the list above; capital and small letters make no difference
4. COST PRICE: Required for profit tracking and financial reports
5. DUPLICATES: Products with existing SKUs are flagged during import
6. VALIDATION: All data is validated before import
7. DELETE THESE DOCUMENTATION ROWS: Remove every row after the sample data before importing

=== NEED HELP? ===
Contact support or refer to the import guide for detailed instructions.`

/** Leaves out the explanations below the samples, which many don't delete. Goods may stand below them. */
export function withoutExplanations<File extends Pick<ImportFile, 'rows' | 'rowNumbers'>>(file: File): File {
  // Gives -1 for a file without the heading. The template is written with an apostrophe before the
  // "=", but the round trip in the test shows that it is gone once the file has been parsed.
  const start = file.rows.findIndex(
    (cells) => isHeadingRow(cells) && cells[0]?.trim() === '=== FIELD DESCRIPTIONS ===',
  )
  // Rows above the heading stay whatever they look like; from the heading on, only those that
  // isHeadingRow recognises go. In the test the heading is at index 6: the samples at 0 to 5 stay,
  // the explanations are dropped, and the goods at the very end stay as well.
  const isKept = (row: number) => start < 0 || row < start || !isHeadingRow(file.rows[row] ?? [])
  // Both lists are filtered by the same positions, so each row keeps its original number for
  // messages about the file. A file without rowNumbers stays without them, and the object passed
  // in is not changed.
  return {
    ...file,
    rows: file.rows.filter((_, row) => isKept(row)),
    rowNumbers: file.rowNumbers?.filter((_, row) => isKept(row)),
  }
}

/**
 * The order matters: the protection has to see the first character of the raw text, which would be
 * a quote after wrapping. Then inner quotes are doubled, so 15" bowls becomes "15"" bowls".
 */
const quoteCell = (text: string) => `"${protectFromSpreadsheet(text).replaceAll('"', '""')}"`

/** The import template: headers, sample rows and a description of each column. */
export function buildInventoryTemplateCsv(categories: readonly { name: string }[] = []): string {
  // Without categories a single hint takes their place, so the list is never empty.
  const names =
    categories.length > 0
      ? categories.map(({ name }) => `• ${name}`)
      : ['(Open the Categories page to see the categories available to your store.)']
  // Empty lines are kept and come out as "" cells, which separate the sections in a spreadsheet.
  const explainedLines = [...BEFORE_CATEGORIES.split('\n'), ...names, ...AFTER_CATEGORIES.split('\n')]
  // The samples and explanations are quoted, the headers are not. There is no line break at the
  // end, so whoever appends a row has to add one first, as the test does.
  return [
    HEADERS.join(','),
    ...SAMPLES.map((cells) => cells.map(quoteCell).join(',')),
    ...explainedLines.map(quoteCell),
  ].join('\n')
}

/**
 * Without categories the file carries the hint instead of a list.
 */
export function downloadInventoryTemplate(categories: readonly { name: string }[] = []): void {
  const name = `inventory_template_${openStoreDay()}.csv`
  // The File constructor encodes the string as UTF-8, the encoding that the notes in the template
  // ask for.
  saveFile(new File([buildInventoryTemplateCsv(categories)], name, { type: 'text/csv' }))
}
