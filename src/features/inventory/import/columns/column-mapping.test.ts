/*
 * Pins down how a goods list becomes a mapping of product fields to its columns, and which
 * problems of that mapping stop an import. Most cases build a small in-memory file, let
 * buildInitialMappings propose columns, and reduce the result to pairs of field and column for
 * comparison. Some first pass the file through completeExport, which can add columns, and must
 * then map its result and not the raw file. The later cases give file and mapping together to
 * validateMapping or mappingWarnings, at times after changeMapping has stood in for the merchant's
 * choice. The cases share helpers but no state that changes, so their order doesn't matter.
 */
import { describe, expect, test } from 'vitest'
import type { CustomFieldDefinition } from '@/services/custom-fields'
import { completeExport } from '@/services/products/files/shop-exports'
import {
  buildInitialMappings,
  type ColumnMapping,
  changeMapping,
  fieldsLeftOpen,
  isBlocking,
  mappingWarnings,
  ownFieldsOf,
  unusedColumns,
  validateMapping,
} from './column-mapping.ts'
import { IMPORT_TARGET_FIELDS, type ImportFile } from './target-fields.ts'

/**
 * Serves as a header row in which each target field is called exactly by its own label, in the
 * order of the field list.
 */
const LABELS = IMPORT_TARGET_FIELDS.map(({ label }) => label)
/**
 * Cells belong to headers by position. Without rows the list is empty, so that the headers alone
 * can decide.
 */
const file = (headers: string[], ...rows: string[][]): ImportFile => ({ headers, rows, filename: 'shop.csv' })
/**
 * Turns mappings into an object of target field to column and drops the fields without a column. A
 * field missing from an expected object therefore asserts that nothing was proposed for it. As
 * toEqual ignores undefined properties, "threshold: undefined" in a table says the same as leaving
 * it out, but more visibly. One column may stand under several fields, since the keys are the
 * fields.
 */
const taken = (mappings: ColumnMapping[]) =>
  Object.fromEntries(
    mappings.filter((one) => one.sourceField).map((one) => [one.targetField, one.sourceField]),
  )

test('columns that go nowhere are named, and not those that name the sizes', () => {
  // The two rows differ in Size, which tells the shirts apart, so neither Size nor Colour may be
  // reported. Remarks has no text in either row and isn't reported either. Rate has numbers that
  // no field takes, and is what the merchant must hear of.
  const read = file(
    ['SKU', 'Name', 'Colour', 'Size', 'Rate', 'Remarks'],
    ['A', 'Shirt', 'Red', 'S', '5', ''],
    ['B', 'Shirt', 'Red', 'M', '6', ''],
  )
  // The completed list goes both into the mapping and into unusedColumns. With the raw file in one
  // of them, columns that completeExport adds would be known to one side and not to the other.
  const list = completeExport(read)
  expect(unusedColumns(list, buildInitialMappings(list, []), [])).toEqual(['Rate'])
})

describe('finding columns', () => {
  // Pairs of headers and the columns expected for them. Where several headers could serve one
  // field, the more telling one has to win: "Counted" beats "Stock", and "Cost per bottle" beats
  // "Cost per case (6)". Lookalikes must lose, such as "Counted by" and "Date counted", which
  // contain the word but hold no quantity.
  test.each([
    [
      ['Product Name', 'SKU Code', 'Cat', 'Selling Price', 'Cost', 'Qty'],
      {
        name: 'Product Name',
        sku: 'SKU Code',
        category_id: 'Cat',
        price: 'Selling Price',
        cost_price: 'Cost',
        stock: 'Qty',
      },
    ],
    [
      ['Low Stock Threshold', 'Stock Quantity'],
      { stock: 'Stock Quantity', threshold: 'Low Stock Threshold' },
    ],
    [['Stock in', 'Stock out', 'Qty', 'Amount'], { stock: 'Qty', threshold: undefined }],
    [['Item', 'System qty', 'Count'], { name: 'Item', stock: 'Count' }],
    [['SKU', 'Stock', 'Counted'], { sku: 'SKU', stock: 'Counted' }],
    [
      ['Artikelnummer', 'Bezeichnung', 'Bestand', 'Gezählt'],
      { sku: 'Artikelnummer', name: 'Bezeichnung', stock: 'Gezählt' },
    ],
    [['Réf', 'Stock', 'Quantité comptée'], { sku: 'Réf', stock: 'Quantité comptée' }],
    // A supplier's list would replace the barcodes on the boxes by those of single phones.
    [['SKU', 'IMEI', 'Cost'], { sku: 'SKU', cost_price: 'Cost' }],
    [['SKU', 'Quantity', 'Counted stock'], { sku: 'SKU', stock: 'Counted stock' }],
    [['SKU', 'Counted by', 'Date counted', 'Bottles in stock'], { sku: 'SKU', stock: 'Bottles in stock' }],
    [['Price', 'Price Type', 'Modifier Groups'], { price: 'Price' }],
    [['Barcode', 'Barcode Type'], { barcode: 'Barcode', barcode_type: 'Barcode Type' }],
    [['Location', 'Participants', 'Optional', ''], {}],
    [
      ['Stock Code', 'Particulars', 'Bal', 'BP (KES)', 'Retail (KES)'],
      {
        sku: 'Stock Code',
        name: 'Particulars',
        stock: 'Bal',
        cost_price: 'BP (KES)',
        price: 'Retail (KES)',
      },
    ],
    [
      ['Stock Code', 'Particulars', 'Physical', 'Selling'],
      { sku: 'Stock Code', stock: 'Physical', price: 'Selling' },
    ],
    [['Selling Kshs', 'Stock (KES)', 'Bal b/f'], { price: 'Selling Kshs' }],
    [['Stock', 'Physical stock'], { stock: 'Physical stock' }],
    [['Categories', 'Prices (KES)'], { category_id: 'Categories', price: 'Prices (KES)' }],
    [['Buying Price'], { cost_price: 'Buying Price' }],
    [['Sale Price'], { price: 'Sale Price', online_sale_price: 'Sale Price' }],
    [['Price', 'Minimum price'], { price: 'Price', threshold: undefined }],
    [['B/PRICE', 'S/PRICE'], { cost_price: 'B/PRICE', price: 'S/PRICE' }],
    [['BP', 'SP'], { cost_price: 'BP', price: 'SP' }],
    [['Unit', 'B.P', 'S.P.'], { cost_price: 'B.P', price: 'S.P.' }],
    [['Unit', 'Buy price', 'Sell price'], { cost_price: 'Buy price', price: 'Sell price' }],
    [['Buying Kshs', 'Selling Kshs'], { cost_price: 'Buying Kshs', price: 'Selling Kshs' }],
    [['Unit', 'Dealer price'], {}],
    [['Drug name', 'Strength'], { name: 'Drug name', variant_name: 'Strength' }],
    [['Product', 'Flavour'], { name: 'Product', variant_name: 'Flavour' }],
    [
      ['Cost per case (6)', 'Cost per bottle', 'Retail price', 'Stock on order', 'Bottles in stock'],
      { cost_price: 'Cost per bottle', price: 'Retail price', stock: 'Bottles in stock' },
    ],
    [['Sales Price'], { price: 'Sales Price', online_sale_price: undefined }],
    [['Price', 'Sales Price'], { price: 'Price', online_sale_price: 'Sales Price' }],
    [['Web Price'], { price: undefined, online_price: 'Web Price' }],
    [['Group', 'Product Tags'], { category_id: 'Group', product_group: undefined, tags: 'Product Tags' }],
    [['Manufacturer', 'Part #'], { brand: 'Manufacturer', mpn: 'Part #' }],
    [['Article', 'Item no.', 'Part no.'], { name: 'Article', sku: 'Item no.', mpn: 'Part no.' }],
    [['Old price', 'New price', 'Qty sold', 'Qty left'], { price: 'New price', stock: 'Qty left' }],
    [
      ['Total Price', 'Selling', 'Opening stock', 'Closing stock'],
      { price: 'Selling', stock: 'Closing stock' },
    ],
    [['Weight (kg)', 'Net weight'], { weight_grams: 'Weight (kg)' }],
    [
      ['Stock Alert Count', 'Current Quantity Main St'],
      { stock: 'Current Quantity Main St', threshold: 'Stock Alert Count' },
    ],
    [
      [
        'Artikel-Nr.',
        'Bezeichnung',
        'Warengruppe',
        'Verkaufspreis',
        'Einkaufspreis',
        'Bestand',
        'Mindestbestand',
      ],
      {
        sku: 'Artikel-Nr.',
        name: 'Bezeichnung',
        category_id: 'Warengruppe',
        price: 'Verkaufspreis',
        cost_price: 'Einkaufspreis',
        stock: 'Bestand',
        threshold: 'Mindestbestand',
      },
    ],
    [
      ['Référence', 'Désignation', 'Catégorie', "Prix d'achat", 'Prix', 'Quantité'],
      {
        sku: 'Référence',
        name: 'Désignation',
        category_id: 'Catégorie',
        price: 'Prix',
        cost_price: "Prix d'achat",
        stock: 'Quantité',
      },
    ],
  ])('%j', (headers, expected) => {
    // There are no rows here, so no cell can confirm or refute a header. The same headers may end
    // differently once there are values, as the table with two rows further down shows.
    expect(taken(buildInitialMappings(file(headers), []))).toEqual(expected)
  })

  // After the headers come the fields that are still proposed, and then the columns that may be
  // those of a supplier's document. "Qty" with "Unit price" may be what was delivered and paid, so
  // neither is proposed. With "Cost", "Price" and "Available" together, the cost has its own
  // column and all three are taken.
  test.each([
    [['Qty', 'Price', 'Amount'], {}, ['Price', 'Qty']],
    [['Qty', 'Unit price', 'Total'], {}, ['Unit price', 'Qty']],
    [['Stock', 'Your price', 'RRP'], { price: 'RRP' }, ['Stock']],
    // A delivery note and price lists.
    [['Qty', 'Unit price'], {}, ['Unit price', 'Qty']],
    [['Price', 'RRP'], {}, ['Price']],
    [['RRP', 'Available'], { price: 'RRP' }, ['Available']],
    [['Preis', 'UVP'], {}, ['Preis']],
    [['Qty', 'Unit price', 'Unit price inc VAT', 'Total'], {}, ['Unit price inc VAT', 'Qty']],
    [['EK netto', 'UVP inkl. MwSt'], { cost_price: 'EK netto', price: 'UVP inkl. MwSt' }, []],
    [['Dealer price', 'SRP'], { price: 'SRP' }, []],
    [['Coste', 'PVP'], { cost_price: 'Coste', price: 'PVP' }, []],
    [['Available', 'On hand'], { stock: 'Available' }, []],
    [['Cost', 'Price', 'Available'], { cost_price: 'Cost', price: 'Price', stock: 'Available' }, []],
    [['Cost', 'RRP', 'Available'], { cost_price: 'Cost', price: 'RRP' }, ['Available']],
    [['Cost', 'Price', 'RRP'], { cost_price: 'Cost', price: 'Price' }, []],
  ])(
    'what may be a supplier’s or the store’s leaves the choice, and names the columns: %s',
    (headers, ...of) => {
      // The row has five cells whatever the number of headers, so some cells have no header. With
      // quantity, unit price, price with VAT and total they fit together: 5 × 12 = 60.
      const mappings = buildInitialMappings(file(['SKU', ...headers], ['A', '5', '10', '12', '60']), [])
      // The SKU column is added to each of these files and is found in each, so it is set aside to
      // keep the table short.
      const { sku: _, ...others } = taken(mappings)
      // The rest parameter "of" holds the last two entries of a table row, which lets one
      // comparison check both the proposals and the doubtful columns. Mappings without "invoiced"
      // add nothing to the list. The columns come in the order of the mappings, the price before
      // the stock, which is why "Price" precedes "Qty" although the file has them the other way
      // round.
      expect([others, mappings.flatMap(({ invoiced }) => invoiced ?? [])]).toEqual(of)
    },
  )

  // The same file is read for two kinds of store. For a shop, the 5 under "Trade price" is what it
  // pays, and so its cost. For a wholesaler it may be what its own customers pay, so it must not
  // become the cost, and just the RRP of 10 is proposed.
  test.each([
    ['a shop’s supplier asks', false, { cost_price: 'Trade price', price: 'RRP' }],
    ['a wholesaler’s buyers pay', true, { price: 'RRP' }],
  ])('the trade price beside a recommended one is what %s', (_, sellsWholesale, expected) => {
    // The third argument says whether the store adds tax at the till and is off here. The fourth,
    // whether it sells wholesale, is the one that varies.
    const { sku: _sku, ...others } = taken(
      buildInitialMappings(file(['SKU', 'Trade price', 'RRP'], ['A', '5', '10']), [], false, sellsWholesale),
    )
    expect(others).toEqual(expected)
  })

  // Headers, two rows of cells, the expected proposals, and the fields left open for the merchant.
  // The cells can change the outcome: "Qty on shelf" and "Total qty" agree in both rows (4 and 4,
  // 2 and 2), so one of them is proposed, whereas "Stock" and "Count" differ in the first row (5
  // and 4), so the choice is left open. An empty or zero "Price inc VAT" doesn't compete with a
  // filled "Price".
  test.each<[string[], string[], string[], Record<string, string>, string[]?]>([
    // Several numbers may be the stock.
    [['Qty on shelf', 'Qty in back', 'Total qty'], ['4', '6', '10'], ['2', '3', '5'], {}, ['stock']],
    [['Qty on shelf', 'Total qty'], ['4', '4'], ['2', '2'], { stock: 'Qty on shelf' }],
    [['Qty', 'Stock on hand'], ['5', '40'], ['5', '12'], {}, ['stock']],
    [['Stock', 'Count'], ['5', '4'], ['5', '5'], {}, ['stock']],
    [['Stock Quantity', 'Stocktake 31.12.'], ['5', '4'], ['5', '5'], {}, ['stock']],
    [['Stock Quantity', 'Count 31 Dec'], ['5', '4'], ['5', '5'], {}, ['stock']],
    [['Stock Quantity', 'Stock count'], ['5', '4'], ['5', '5'], {}, ['stock']],
    [['Stock Quantity', 'Our count'], ['5', '4'], ['5', '5'], {}, ['stock']],
    [['Stock Quantity', 'Found'], ['5', '4'], ['5', '5'], {}, ['stock']],
    [['Stock Quantity', 'Stock 31 Dec'], ['5', '4'], ['5', '5'], {}, ['stock']],
    [['Stock', 'Stock 2'], ['5', '4'], ['5', '5'], { stock: 'Stock' }],
    [['Qty', 'New qty'], ['5', '4'], ['5', '5'], {}, ['stock']],
    [['Stock', 'Counted', 'Actual'], ['5', '4', '4'], ['5', '5', '5'], { stock: 'Counted' }],
    [['Opening stock', 'Sold', 'Balance'], ['9', '2', '7'], ['5', '1', '4'], { stock: 'Balance' }],
    [['Opening stock', 'Sold'], ['9', '2'], ['5', '1'], {}],
    [['Manage stock', 'Opening stock'], ['1', '7'], ['1', '4'], { stock: 'Opening stock' }],
    [['Pcs', 'BP', 'SP'], ['9', '2', '7'], ['5', '1', '4'], { stock: 'Pcs', cost_price: 'BP', price: 'SP' }],
    [['Pcs', 'Price'], ['9', '7'], ['5', '4'], { price: 'Price' }],
    [
      ['Opening stock', 'Sale price'],
      ['9', '2'],
      ['5', '1'],
      { stock: 'Opening stock', price: 'Sale price', online_sale_price: 'Sale price' },
    ],
    // What the store pays.
    [['Unit price', 'Selling price'], ['8', '10'], ['7', '9'], { price: 'Selling price' }],
    [['Price', 'Retail price'], ['8', '10'], ['7', '9'], {}],
    [['Price', 'Msrp price'], ['8', ''], ['7', ''], { price: 'Price' }],
    [['Price Nairobi', 'Price Mombasa'], ['8', '10'], ['7', '9'], {}, ['price']],
    [['Wholesale KES', 'Retail KES'], ['8', '10'], ['7', '9'], { price: 'Retail KES' }],
    [
      ['Wholesale price KES', 'Retail price KES'],
      ['8', '10'],
      ['7', '9'],
      { price: 'Retail price KES' },
      ['cost_price'],
    ],
    [['Trade price', 'RRP'], ['8', '10'], ['7', '9'], { cost_price: 'Trade price', price: 'RRP' }],
    [['Wholesale price'], ['8'], ['7'], { cost_price: 'Wholesale price' }],
    // What the supplier recommends beside what the store takes.
    [['Cost', 'RRP', 'Our price'], ['5', '10', '9'], ['4', '8', '7'], { cost_price: 'Cost' }, ['price']],
    [['EK', 'UVP', 'Shop price'], ['5', '10', '9'], ['4', '8', '7'], { cost_price: 'EK' }, ['price']],
    [['Cost', 'SRP', 'Retail'], ['5', '10', '9'], ['4', '8', '7'], { cost_price: 'Cost' }, ['price']],
    [['Our price', 'RRP'], ['5', '10'], ['4', '8'], {}, ['price']],
    // What other shops pay.
    [['Buy price', 'Wholesale price'], ['5', '8'], ['4', '7'], { cost_price: 'Buy price' }],
    [
      ['Buying price (KES)', 'Wholesale price (KES)'],
      ['5', '8'],
      ['4', '7'],
      { cost_price: 'Buying price (KES)' },
    ],
    [['Wholesale price', 'Unit cost'], ['8', '5'], ['7', '4'], { cost_price: 'Unit cost' }],
    [['Wholesale cost', 'Price'], ['5', '8'], ['4', '7'], { cost_price: 'Wholesale cost', price: 'Price' }],
    [['Price ex VAT', 'Price inc VAT'], ['10', '12'], ['20', '24'], { price: 'Price inc VAT' }],
    [['Price', 'Price inc VAT'], ['10', '12'], ['20', '24'], {}, ['price']],
    [['Price', 'Price with VAT'], ['10', '12'], ['20', '24'], {}, ['price']],
    [['Preis', 'Preis inkl. MwSt.'], ['10', '12'], ['20', '24'], {}, ['price']],
    [['Preis ohne MwSt', 'Preis mit MwSt'], ['10', '12'], ['20', '24'], { price: 'Preis mit MwSt' }],
    [['Price without VAT', 'Price with VAT'], ['10', '12'], ['20', '24'], { price: 'Price with VAT' }],
    [['Price', 'Price inc VAT'], ['10', ''], ['20', ''], { price: 'Price' }],
    [['Sale price', 'Sale price inc VAT'], ['10', '12'], ['20', '24'], { price: 'Sale price inc VAT' }],
    [['Price', 'Price inc VAT'], ['10', '0.00'], ['20', '0.00'], { price: 'Price' }],
    [
      ['Regular price', 'Sale price', 'Sale price inc VAT'],
      ['12', '8', '9.60'],
      ['24', '', ''],
      { price: 'Regular price', online_sale_price: 'Sale price inc VAT' },
    ],
    [['Price', 'Price per 100ml inc VAT'], ['10', '4'], ['20', '40'], { price: 'Price' }],
    [['Cost', 'New cost'], ['10', '11'], ['20', '22'], { cost_price: 'New cost' }],
    [['Cost ex GST', 'Cost inc GST'], ['10', '11'], ['20', '22'], {}, ['cost_price']],
    // The account that sales are booked on.
    [['Compte', 'Stock'], ['707100', '5'], ['707200', '6'], { stock: 'Stock' }],
    [['Stock', 'Compté'], ['5', '4'], ['6', '6'], {}, ['stock']],
    [['Stock', 'Inventaire'], ['5', '4'], ['6', '6'], {}, ['stock']],
    [['Bestand', 'Zählung 31.12.2026'], ['5', '4'], ['6', '6'], {}, ['stock']],
    [['Stock théorique', 'Stock réel'], ['5', '4'], ['6', '6'], { stock: 'Stock réel' }],
    // Names, and not the codes or line numbers beside them.
    [
      ['Article', 'Description'],
      ['LG-60371', 'Fire engine'],
      ['UNO-W2', 'Card game'],
      { description: 'Description' },
    ],
    [['Item', 'Product name'], ['1', 'Cable'], ['2', 'Socket'], { name: 'Product name' }],
    [['Item'], ['7UP 500 ml'], ['WD-40'], { name: 'Item' }],
    // Most likely kilograms.
    [['Weight'], ['50'], ['1.8'], {}],
    [['Weight'], ['50'], ['250'], { weight_grams: 'Weight' }],
    [['Weight (kg)'], ['50'], ['1.8'], { weight_grams: 'Weight (kg)' }],
  ])('%j with %j and %j leave open what isn’t certain', (headers, first, second, expected, open = []) => {
    const mappings = buildInitialMappings(file(headers, first, second), [])
    // A field that is left open must have no column here. A guess beside the question could be
    // imported without anyone having answered it.
    expect(taken(mappings)).toEqual(expected)
    // Having candidates is what marks a field as open. This is checked apart from the proposals,
    // since a missing field can also mean that there is nothing to choose from: "Opening stock"
    // with "Sold" gives no proposal and no question.
    expect(mappings.flatMap((one) => (one.candidates ? one.targetField : []))).toEqual(open)
  })

  // Compared with the stock of 5, 7, 12, 9 and 4, the first list has three equal numbers out of
  // four filled cells (5, 7 and 9, but 3 for 4) and may be a count of the same goods. The second
  // agrees just in the 9, so it is some other number and must raise no question.
  test.each([
    ['Geteld', ['5', '7', '', '9', '3'], 1],
    ['Doos', ['6', '6', '6', '9', '1'], 0],
  ])('numbers that are mostly those of the stock, as in "%s", may be a count', (header, counts, open) => {
    // Pairs the stock with the number at the same place of the other list, so both lists need the
    // same length and order.
    const rows = ['5', '7', '12', '9', '4'].map((stock, row) => [stock, counts[row] ?? ''])
    const mappings = buildInitialMappings(file(['Stock Quantity', header], ...rows), [])
    expect(fieldsLeftOpen(mappings)).toHaveLength(open)
  })

  // Two fields are open for different reasons: two columns compete for the stock, while the price
  // has one column that is in doubt beside the RRP.
  test('what is left open is named until a column is chosen', () => {
    const count = file(['SKU', 'Shop stock', 'Store stock', 'Price', 'RRP'], ['A', '5', '6', '8', '9'])
    const mappings = buildInitialMappings(count, [])
    // The texts give the label of the field and then its candidates, in the order of the mappings
    // and not of the file's columns.
    expect(fieldsLeftOpen(mappings)).toEqual([
      'Price ("Price")',
      'Stock Quantity ("Shop stock", "Store stock")',
    ])
    // Choosing a column settles its own field alone. The question about the price has to stay, or
    // the import could go on without an answer to it.
    expect(fieldsLeftOpen(changeMapping(mappings, 'stock', 'Shop stock', count))).toEqual(['Price ("Price")'])
  })

  // Each would replace a number or text that the goods have.
  test.each([
    ...['Stock status', 'Stock days', 'Pack qty', 'Qty per box', 'Supplier stock', 'Inventory Asset Account'],
    ...['Price change', 'Competitor price', 'Shipping price', 'Min price', 'Your price', 'Price per kg'],
    ...['Price per inner', 'Preis/VE'],
    ...['Shipping cost', 'Cost center', 'Stock cost', 'Minimum order', 'Case weight', 'Weight class'],
    ...['Web', 'Web sales', 'Online stock', 'Sold online', 'Meta', 'Page', 'Tag no'],
    ...['Supplier code', 'Vendor email', 'Supplier barcode', 'Case barcode', 'Barcode printed'],
    ...['Store name', 'Customer name', 'Item status', 'Product URL', 'Customer group', 'Price group'],
    ...[
      'Stock number',
      'Stock mínimo',
      'Safety stock',
      'Colour name',
      'Ihr Preis',
      'Ancien prix',
      'Previous price',
    ],
    ...['Stock item', 'Purchases', 'Cost per kg', 'Weight in stock'],
    ...['Category description', 'Tax class', 'Parent company', 'Pack Size', 'Customer reference', 'Notes'],
  ])('a column "%s" is proposed for nothing', (header) => {
    // The doubtful column holds a 5, a value that would pass as a price, stock or weight, so the
    // header has to be what rules it out. Comparing the whole object also catches a column that
    // lands in an unexpected field.
    expect(taken(buildInitialMappings(file(['SKU', header], ['A', '5']), []))).toEqual({ sku: 'SKU' })
  })

  // Neighbouring headers change what a header means. "Sale price" or "Sales price" with both a
  // start and an end is a temporary offer and goes to the online sale price; with a start date
  // alone, "Sales price" remains the normal price. "Qty" beside "Unit price" and a line total is a
  // purchase and is left out, but beside "Selling price" it is the stock.
  test.each<[string[], Record<string, string>]>([
    [
      ['SKU', 'Price', 'New price', 'Cost', 'New cost'],
      { sku: 'SKU', price: 'New price', cost_price: 'New cost' },
    ],
    [['Code', 'Trade Price', 'RRP', 'Pack Size'], { sku: 'Code', price: 'RRP', cost_price: 'Trade Price' }],
    [
      ['*ItemCode', 'PurchasesUnitPrice', 'SalesUnitPrice'],
      { sku: '*ItemCode', price: 'SalesUnitPrice', cost_price: 'PurchasesUnitPrice' },
    ],
    [['Item', 'Buy', 'Sell'], { name: 'Item', price: 'Sell', cost_price: 'Buy' }],
    [
      ['Our SKU', 'ISBN13', 'Alter Preis', 'Neuer Preis'],
      { sku: 'Our SKU', barcode: 'ISBN13', price: 'Neuer Preis' },
    ],
    // What the store has bought, and not what it has and sells for.
    [['Qty', 'Item no.', 'Unit price', 'Line total'], { sku: 'Item no.' }],
    [['Menge', 'Artikelnr.', 'Einzelpreis', 'Gesamtpreis'], { sku: 'Artikelnr.' }],
    [['Item', 'Qty', 'Selling price', 'Amount'], { name: 'Item', stock: 'Qty', price: 'Selling price' }],
    [
      ['SKU', 'Qty', 'Cost', 'Price', 'Amount'],
      { sku: 'SKU', stock: 'Qty', cost_price: 'Cost', price: 'Price' },
    ],
    [['SKU', 'Sale price', 'Start date', 'End date'], { sku: 'SKU', online_sale_price: 'Sale price' }],
    [['SKU', 'Sales price', 'From', 'To'], { sku: 'SKU', online_sale_price: 'Sales price' }],
    [['SKU', 'Sales price', 'Start date'], { sku: 'SKU', price: 'Sales price' }],
    [['SKU', 'Product description', 'Price'], { sku: 'SKU', name: 'Product description', price: 'Price' }],
    [['Product ID', 'Product Code/SKU'], { sku: 'Product Code/SKU' }],
    [['Item number', 'Custom label (SKU)'], { sku: 'Custom label (SKU)' }],
    [['Item number', 'Supplier SKU'], { sku: 'Item number' }],
    [['Supplier', 'Manufacturer'], { brand: 'Manufacturer' }],
    [['SKU', 'Size', 'Type', 'Supplier', 'Price'], { sku: 'SKU', price: 'Price' }],
    [
      ['SKU', 'Name', 'Type', 'Supplier', 'Price'],
      { sku: 'SKU', name: 'Name', category_id: 'Type', brand: 'Supplier', price: 'Price' },
    ],
    [['SKU', 'Variant Name', 'Price'], { sku: 'SKU', variant_name: 'Variant Name', price: 'Price' }],
  ])('of the filled columns %j, %j are proposed', (headers, expected) => {
    // Fills each column with the same 5, so that none is passed over as empty and no difference
    // between the cells can help the choice.
    expect(
      taken(
        buildInitialMappings(
          file(
            headers,
            headers.map(() => '5'),
          ),
          [],
        ),
      ),
    ).toEqual(expected)
  })

  // Rows with the same group are sizes of one product only if their names say so. "Cap 56" and
  // "Cap 58" differ in the size alone, while "Cola 500 ml" and "Fanta 500 ml" share the size and
  // differ in the product. Merging the latter would make two products into one. A missing name
  // doesn't speak against a group.
  test.each([
    [['Cola 500 ml', 'Fanta 500 ml'], undefined],
    [['Brake pad set front', 'Brake disc 288 mm'], undefined],
    [['Gala apples', 'Fuji apples'], undefined],
    [['Cap 56', 'Cap 58'], 'Group'],
    [['Cap', ''], 'Group'],
  ])('%j of one "Group" are one product: %s', (names, group) => {
    // Department is there to be the category. Without such a column "Group" itself may be taken
    // for it, as in the case with "Product Tags" above.
    const goods = file(['Name', 'Department', 'Group'], ...names.map((name) => [name, 'Food', 'A']))
    expect(taken(buildInitialMappings(goods, [])).product_group).toBe(group)
  })

  // The header is the same in all three cases and the cells decide. Clothing sizes, shoe sizes and
  // volumes name a variant, while measurements such as "30 x 20 x 10" are the size of the goods
  // themselves.
  test.each([
    [['S', 'M', '500 ml'], 'variant_name'],
    [['38', '39'], 'variant_name'],
    [['30 x 20 x 10', '12 cm'], 'dimensions_cm'],
  ])('a column "Size" with %j is the %s', (texts, field) => {
    const sizes = file(['Size'], ...texts.map((text) => [text]))
    expect(taken(buildInitialMappings(sizes, []))).toEqual({ [field]: 'Size' })
  })

  // A till that adds tax must get the price without it: 100 becomes 116 for the customer. Given
  // the 116, it would add 16% again and charge 134.56. A till that adds none must get the 116, or
  // the store would lose the tax.
  test('of prices with and without tax, the one that the till would charge with it is proposed', () => {
    const prices = file(['Line', 'Price Excl. VAT', 'Price Incl. VAT'], ['12', '100', '116'])
    const proposed = (addsTax: boolean) => taken(buildInitialMappings(prices, [], addsTax))
    expect(proposed(false)).toEqual({ price: 'Price Incl. VAT' })
    expect(proposed(true)).toEqual({ price: 'Price Excl. VAT' })
  })

  // The preference for a price with or without tax must not override what a price is for. "Prix
  // d'achat HT" has no tax, as a till that adds it would want, but it is what the store pays, so
  // "Prix TTC" is still the better choice. Where the preferred kind is missing, the other is
  // taken, as "Price Excl. VAT" is in the first case.
  test.each([
    [['Price Excl. VAT', 'Price per kg'], false, 'Price Excl. VAT'],
    [["Prix d'achat HT", 'Prix TTC'], true, 'Prix TTC'],
    [["Prix d'achat HT", 'Prix TTC', 'Prix HT'], true, 'Prix HT'],
    [['EK-Preis netto', 'VK brutto'], true, 'VK brutto'],
    [['Sale price', 'Price Excl. VAT', 'Price Incl. VAT'], false, 'Price Incl. VAT'],
    [['Price (KES)', 'Sale price'], false, 'Price (KES)'],
    [['Buying price', 'Sale price', 'Minimum price', 'Price per kg'], false, 'Sale price'],
  ])('of %j, where the store adds tax: %s, the price is %s', (headers, addsTax, price) => {
    // Other fields may be filled too and are left unchecked. In the last case, for one, "Buying
    // price" could serve as the cost.
    expect(taken(buildInitialMappings(file(headers), [], addsTax)).price).toBe(price)
  })

  // A column named like one of the store's own fields goes to that field, and to a standard field
  // only in some cases: "Brand" fills both, whereas "Supplier", "Notes" and "Weight" stay with the
  // own field. "Size" counts as naming variants where the rows of one product differ in it (S and
  // M), but not where both say "runs small".
  test.each<[string, string[], string[], object]>([
    ['Vintage', ['Merlot', '2015'], ['Merlot', '2016'], { 'custom:own': 'Vintage' }],
    // All sizes of the shirt.
    ['Size', ['Shirt', 'runs small'], ['Shirt', 'runs small'], { 'custom:own': 'Size' }],
    [
      'Size',
      ['Shirt', 'S'],
      ['Shirt', 'M'],
      { 'custom:own': 'Size', product_group: 'Product Group', variant_name: 'Variant Name' },
    ],
    ['Notes', ['Shirt', 'pays late'], ['Cap', ''], { 'custom:own': 'Notes' }],
    ['Supplier', ['Shirt', 'Acme'], ['Cap', ''], { 'custom:own': 'Supplier' }],
    ['Weight', ['Shirt', '5'], ['Cap', ''], { 'custom:own': 'Weight' }],
    ['Brand', ['Shirt', 'Acme'], ['Cap', ''], { 'custom:own': 'Brand', brand: 'Brand' }],
    ['Reference', ['Shirt', 'S-1'], ['Cap', 'C-1'], { 'custom:own': 'Reference', sku: 'Reference' }],
  ])(
    "a column of the store's own field %s, with %j and %j, is taken for %j",
    (label, first, second, expected) => {
      // The cast allows a definition with just the three properties given here. Code that reads
      // further ones would find them undefined in this test.
      const ownField = { field_name: 'own', field_label: label, field_type: 'text' } as CustomFieldDefinition
      // The own field has to be made known twice: to completeExport, which may otherwise use up
      // its column, and to the mapping below. "Product Group" and "Variant Name" in the table are
      // columns that this call adds.
      const listed = completeExport(file(['Product Name', label], first, second), ownFieldsOf([ownField]))
      // The key is "custom:" and the field_name, while the column is found by the field_label.
      // This is why all cases share the key "custom:own".
      expect(taken(buildInitialMappings(listed, [ownField]))).toEqual({ name: 'Product Name', ...expected })
    },
  )

  // For books, "Published" may be a date. Taken for a yes or no, "2002" or "May 1987" would decide
  // what the web shop shows, so the cells must look like a switch, as TRUE and 0 do.
  test.each([
    [['2002', 'May 1987', 'n/a'], undefined],
    [['TRUE', '0'], 'Published'],
  ])('a column "Published" with %j decides what is online: %s', (texts, column) => {
    const books = file(['Published'], ...texts.map((text) => [text]))
    expect(taken(buildInitialMappings(books, [])).is_online_enabled).toBe(column)
  })

  // A code of thirteen digits can be scanned as well, so one column fills both fields. One like
  // "ZQ-10" is just the store's own code.
  test.each([
    ['ZQ-10', { sku: 'Code' }],
    ['6009801234561', { sku: 'Code', barcode: 'Code' }],
  ])('a "Code" such as %s is taken for %j', (code, expected) => {
    expect(taken(buildInitialMappings(file(['Code'], [code]), []))).toEqual(expected)
  })

  // "Type" can be a category, as in the case with "Supplier" above. These values sort items by how
  // they are booked, and would otherwise turn into categories of the store.
  test('the item types of an accounting program are no categories', () => {
    const items = file(['Type'], ['Inventory Part'], ['Service'])
    expect(taken(buildInitialMappings(items, []))).toEqual({})
  })

  // Guards the list of fields as it grows: a new label that the rules of another field claim, or
  // that its own rules miss, fails here.
  test('every field has its own label', () => {
    const own = IMPORT_TARGET_FIELDS.map(({ key, label }) => [key, label])
    expect(taken(buildInitialMappings(file(LABELS), []))).toEqual(Object.fromEntries(own))
  })

  test("the store's own fields are found by their names, and samples come with them", () => {
    // A complete definition, which the cases below copy with another label. The field_name remains
    // "shelf", so their key stays "custom:shelf" whatever the label says.
    const field = {
      field_name: 'shelf',
      field_label: 'Shelf',
      field_type: 'number' as const,
      field_options: [],
      is_required: false,
      is_public: false,
      help_text: null,
      placeholder_text: null,
      unit_type: null,
      owner_scope: 'store' as const,
      value: null,
    }
    // The header differs from the label in case and has spaces around it, and the first cell is
    // empty. It has to be found regardless, with a sample from the second row.
    const mappings = buildInitialMappings(file(['SKU', ' shelf '], ['A', ''], ['B', ' 12 ']), [field])
    // Not to be taken for the weight as well.
    const weightClass = { ...field, field_label: 'Weight class' }
    expect(taken(buildInitialMappings(file(['Weight class'], ['3']), [weightClass]))).toEqual({
      'custom:shelf': 'Weight class',
    })
    // Nor for the names of sizes, in a list of changes that names no products.
    const size = { ...field, field_label: 'Size' }
    expect(taken(buildInitialMappings(file(['SKU', 'Size'], ['A', 'XL'], ['B', 'M']), [size]))).toEqual({
      sku: 'SKU',
      'custom:shelf': 'Size',
    })
    // The own field comes after the standard ones, hence the last entry. The sourceField keeps its
    // spaces, because it must still equal the header in the file, while the sample is trimmed from
    // " 12 " to "12".
    expect(mappings.at(-1)).toEqual({
      sourceField: ' shelf ',
      targetField: 'custom:shelf',
      label: 'Shelf',
      required: false,
      dataType: 'number',
      sampleValue: '12',
    })
  })
})

describe('checking a mapping', () => {
  // Sets the order of the cells that the row helper below makes. A case with other headers must
  // keep these positions or add its own cells at the end.
  const headers = ['Name', 'SKU', 'Category', 'Price', 'Cost', 'Stock', 'Barcode']
  // Makes a row that passes the checks except for the cells named in "change", so that an issue
  // can be traced to that change. A name that isn't among the headers has no effect, which is why
  // cells such as the parent are appended by hand.
  const row = (change: Partial<Record<string, string>> = {}) => {
    const good = { Name: 'Mug', SKU: 'M', Category: 'Home', Price: '9', Cost: '4', Stock: '1', Barcode: '' }
    return headers.map((header) => ({ ...good, ...change })[header] ?? '')
  }
  // Maps the file by the proposals alone, so a case here also relies on the headers being
  // recognised. Leaving out isKnown stands for a check without knowledge of the store's goods.
  const check = (rows: string[][], isKnown?: Parameters<typeof validateMapping>[2], from = headers) => {
    const read = file(from, ...rows)
    return validateMapping(read, buildInitialMappings(read, []), isKnown)
  }

  test('a file without rows passes when everything required is mapped', () => {
    expect(check([])).toEqual([])
    // Without its first header the file lacks the product name. One message is expected and no
    // more, so the absence of rows must not be reported as well.
    expect(check([], undefined, headers.slice(1)).map(({ message }) => message)).toEqual([
      'CRITICAL: Required field "Product Name" is not mapped. This field is mandatory for all products.',
    ])
  })

  test('an unmapped cost is told twice, and an empty column once', () => {
    const withoutCost = file(['Name', 'SKU', 'Category', 'Price', 'Stock'], ['Mug', 'M', 'Home', '9', ''])
    const issues = validateMapping(withoutCost, buildInitialMappings(withoutCost, [])).filter(isBlocking)
    // The order is part of the check. The cost has no column and appears twice, whereas the stock
    // has a column with an empty cell and appears once.
    expect(issues.map(({ field }) => field)).toEqual(['cost_price', 'stock', 'cost_price'])
  })

  // Several codes in one barcode cell stand for single units, so the number of codes can replace
  // the stock. The comma after "IMEI-3" marks a list even with a single code.
  test('goods whose units have codes of their own need no stock, but others beside them do', () => {
    const phones = [row({ SKU: 'P1', Barcode: 'IMEI-1, IMEI-2' }), row({ SKU: 'P2', Barcode: 'IMEI-3,' })]
    const blocked = (rows: string[][], from = headers) =>
      check(rows, undefined, from).flatMap((issue) => (isBlocking(issue) ? issue.field : []))
    // Works on copies, since "with" returns a new array. The same phones can thus be checked with
    // and without stock.
    const empty = (rows: string[][]) => rows.map((cells) => cells.with(headers.indexOf('Stock'), ''))
    // Renames the column and keeps its cells, which tests a file without a stock column, as
    // opposed to one whose stock cells are empty.
    const unnamed = headers.with(headers.indexOf('Stock'), 'Shelf')
    expect(blocked(empty(phones))).toEqual([])
    expect(blocked(phones, unnamed)).toEqual([])
    // The added mug has no barcode and so no units to count. One such row is enough to make the
    // stock required again, with an empty column here and without a column below.
    expect(blocked(empty([...phones, row()]))).toEqual(['stock'])
    expect(blocked([...phones, row()], unnamed)).toEqual(['stock'])
  })

  test('missing costs are counted, but not of goods that the store has', () => {
    // Seven of the nine costs count as missing: the empty or blank ones and the zeros, even when
    // written "KES 0" or "0.00". "-5" and "abc" are wrong in another way and aren't counted. The
    // index goes into the SKU, so S0 stands in row 2 of the file, after the headers.
    const rows = ['0', '', 'KES 0', ' ', '0', '0.00', '', '-5', 'abc'].map((Cost, at) =>
      row({ Cost, SKU: `S${at}` }),
    )
    // Missing costs must not stop the import, as those goods are merely left out. The issue about
    // them concerns the whole file and has row 0, by which it is found here. Without such an issue
    // the result is undefined.
    const told = (isKnown?: (sku: string) => boolean) => {
      expect(check(rows, isKnown).some(isBlocking)).toBe(false)
      return check(rows, isKnown).find(({ row }) => row === 0)?.message
    }
    // Names the first five rows and counts the rest: rows 2 to 6, and 2 more for rows 7 and 8.
    expect(told()).toContain(
      '7 products have no cost price (rows 2, 3, 4, 5, 6 and 2 more) and are left out.',
    )
    // All goods but S1 are known, and S1 is the second row of goods, hence row 3 of the file. What
    // the store has can keep the cost it has there.
    expect(told((sku) => sku !== 'S1')).toContain('1 products have no cost price (rows 3) and are left out.')
    expect(told(() => true)).toBeUndefined()
    // A spreadsheet may have made "2-Jan" of the codes of two products.
    const issues = check([row({ SKU: '2-Jan', Category: '', Cost: '' })], (_, { name }) => name === 'Mug')
    // The callback ignores the SKU and goes by the name, its second argument. A product recognised
    // that way needs neither the category nor the cost that are empty here.
    expect(issues.some(isBlocking)).toBe(false)
  })

  // TEE is no article for sale but the name that its sizes refer to. Its empty price, cost and
  // stock are therefore no gaps, and the sizes in turn may leave the category to it. An empty list
  // means not even a warning.
  test('a row that only its sizes name as their parent needs no price, cost or stock', () => {
    const sizes = [...headers, 'Parent']
    const parent = [...row({ SKU: 'TEE', Price: '', Cost: '', Stock: '' }), '']
    const size = (SKU: string) => [...row({ SKU, Category: '' }), 'TEE']
    expect(check([parent, size('TEE-S'), size('TEE-M')], undefined, sizes)).toEqual([])
    // Nor does a later file without costs, as long as the store has the sizes.
    const prices = file(
      ['SKU', 'Price', 'Parent'],
      ['TEE', '', ''],
      ['TEE-S', '9', 'TEE'],
      ['TEE-M', '9', 'TEE'],
    )
    const blocks = (known: RegExp) =>
      validateMapping(prices, buildInitialMappings(prices, []), (sku) => known.test(sku)).some(isBlocking)
    // The first pattern knows both sizes but not TEE itself, which must not matter. The second
    // leaves out TEE-M, which would be a new product without the required details, so the file is
    // stopped.
    expect([blocks(/^TEE-/), blocks(/^TEE-S/)]).toEqual([false, true])
  })

  test('a file of goods that the store has may change their prices alone', () => {
    // The file has no name, category or cost, and its stock cells are empty. It can only change
    // goods that exist, so the result depends on isKnown alone.
    const blocks = (isKnown: (sku: string) => boolean) => {
      const prices = file(['SKU', 'Price', 'Stock'], ['M', '9', ''], ['N', '8', ''])
      return validateMapping(prices, buildInitialMappings(prices, []), isKnown).filter(isBlocking)
    }
    expect(blocks(() => true)).toEqual([])
    // With one of two goods known, the message has to lead to the one that isn't: N in row 3. With
    // none known, the file is treated as new goods and the missing fields are named instead.
    expect(blocks((sku) => sku === 'M')[0]?.message).toContain('no product with the SKU of row 3 (N).')
    expect(blocks(() => false)[0]?.message).toContain('CRITICAL')
    // Short numbers may be those of other goods.
    const priceList = (code: string) => {
      // One of two codes is known in both cases. If it has thirteen digits, the match is good
      // evidence that the list is about the store's goods, and the unknown one doesn't block. If
      // it is "60012", the match may be chance, and it does.
      const prices = file(['SKU', 'Price'], [code, '9'], ['6001000000070', '8'])
      return validateMapping(prices, buildInitialMappings(prices, []), (sku) => sku === code).some(isBlocking)
    }
    expect(['6001000000063', '60012'].map(priceList)).toEqual([false, true])
    // The store's own list, and a supplier's once the merchant has said how many there are of what is new.
    const asksForCategory = (lastHeader: string, stock?: number) => {
      const known = '6001000000063'
      const rows = [known, '6001000000070'].map((code) => [code, 'Mug', '9', '4', '2'])
      // There is no category column, and one of the two mugs is new. The header of the last column
      // and the stated stock are all that varies. A stock of 0 must count as an answer, unlike
      // undefined, so it makes the new mug a product to be created, which needs a category.
      const list = { ...file(['SKU', 'Name', 'Price', 'Cost', lastHeader], ...rows), stock }
      return validateMapping(list, buildInitialMappings(list, []), (sku) => sku === known).some(isBlocking)
    }
    expect([asksForCategory('Stock'), asksForCategory('Pack'), asksForCategory('Pack', 0)]).toEqual([
      true,
      false,
      true,
    ])
    // The list also has headings ("PAINTS", "CUPS") and totals, in the name column as well as in
    // the SKU column. None of them is known to the store, yet none may be taken for an unknown
    // product and stop the count of M.
    const total = ['TOTAL', '', '9']
    const count = file(
      ['SKU', 'Name', 'Counted'],
      ['', 'PAINTS', ''],
      ['CUPS', '', ''],
      ['M', 'Mug', '9'],
      ['', 'Total', '9'],
      total,
    )
    const countIssues = validateMapping(count, buildInitialMappings(count, []), (sku) => sku === 'M')
    expect(countIssues.filter(isBlocking)).toEqual([])
  })

  test('a proposed selling price that is chosen as the cost price too is pointed out beside both', () => {
    const prices = file(['Item Code', 'Description', 'Unit Price'], ['S-1', 'Salt', '86'])
    const proposed = buildInitialMappings(prices, [])
    expect(taken(proposed)).toMatchObject({ price: 'Unit Price' })
    // The warnings are keyed by target field, so the keys tell beside which fields the merchant
    // sees one.
    const warnedFields = (mappings: ColumnMapping[]) => [...mappingWarnings(prices, mappings, 'KES').keys()]
    expect(warnedFields(proposed)).toEqual([])
    const both = changeMapping(proposed, 'cost_price', 'Unit Price', prices)
    expect(warnedFields(both)).toEqual(['price', 'cost_price'])
    // An empty column name clears the field. Both warnings must go with it, also the one beside
    // the cost price, since nothing is chosen twice any more.
    expect(warnedFields(changeMapping(both, 'price', '', prices))).toEqual([])
  })

  test('a discount chosen as the cost price is pointed out', () => {
    const books = file(['ISBN', 'Title', 'RRP', 'Discount %'], ['9780141439518', 'Emma', '950', '35%'])
    // The choice is made by hand, as a merchant might make it. Read as an amount, 35% would become
    // a cost of 35 for a book that sells at 950.
    const mappings = changeMapping(buildInitialMappings(books, []), 'cost_price', 'Discount %', books)
    expect(mappingWarnings(books, mappings, 'KES').get('cost_price')).toContain('percentages')
  })

  test('the first ten rows are looked at cell by cell', () => {
    // Three faulty rows and seven good ones make ten. The eleventh has no name but lies beyond the
    // rows that are looked at, so nothing is expected for it. Rows are numbered as in a
    // spreadsheet, the first below the headers being 2.
    const rows = [
      row({ Price: '-', Stock: '-', Name: ' ' }),
      row({ Barcode: '6.162E+12' }),
      row({ Barcode: '123.0' }),
      ...Array.from({ length: 7 }, () => row()),
      row({ Name: '' }),
    ]
    // Shortens each message to 36 characters, enough to tell the kinds apart without fixing the
    // full wording. The "-" under Stock has no issue in this list, unlike the "-" under Price.
    expect(
      check(rows).map((issue) => `${issue.row} ${issue.severity} ${issue.message.slice(0, 36)}`),
    ).toEqual([
      '2 warning Missing required value for "Product ',
      '2 warning Invalid number format in "Price": "-',
      '3 error BARCODE FORMAT ERROR: "6.162E+12" is',
      '4 warning BARCODE FORMAT WARNING: "123.0" cont',
    ])
    // Holds although one of the issues has the severity "error". Whether something stops the
    // import can't be read from the severity, so isBlocking has to be asked.
    expect(check(rows).some(isBlocking)).toBe(false)
  })
})
