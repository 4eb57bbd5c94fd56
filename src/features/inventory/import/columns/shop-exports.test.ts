import { expect, test } from 'vitest'
import { parseCsvText } from '@/foundation/files/parse-csv'
import { planImport } from '../import-plan.ts'
import { rowReader } from '../rows/row-record.ts'
import { categoryFinder } from './category-names.ts'
import { buildInitialMappings, isBlocking, mappingWarnings, validateMapping } from './column-mapping.ts'
import { completeExport } from './shop-exports.ts'

const CATEGORIES = ['Clothing', 'Bags'].map((name) => ({ id: name, name }))
const NO_DETAILS = {
  descriptions: new Map(),
  customValues: new Map(),
  units: new Map(),
  variantImages: new Map(),
  clean: (text: string) => text,
}

/** What an untouched export would bring. */
function open(lines: string[]) {
  const file = completeExport({ ...parseCsvText(lines.join('\n')), filename: 'export.csv' })
  const mappings = buildInitialMappings(file, [])
  const read = rowReader(file, mappings, categoryFinder(CATEGORIES))
  const rows = planImport(
    file.rows.map((_, index) => read(index + 1)),
    { items: [], categories: CATEGORIES, details: NO_DETAILS, customFields: [] },
  )
  return {
    mappings,
    warnings: mappingWarnings(file, mappings),
    blocks: validateMapping(file, mappings).filter(isBlocking),
    rows: rows.map(({ role, problem, record }) => {
      const { sku, name, variant_name, price, cost_price, stock, weight_grams, category_id } = record
      const goods = [sku, name, variant_name, price, cost_price, stock, weight_grams, category_id].join('|')
      return problem ?? (role === 'goods' ? goods : role)
    }),
  }
}

test.each<[string, string[], string[]]>([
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
])('an export %s goes in as it is', (_, lines, expected) => {
  const { rows, blocks } = open(lines)
  expect(blocks).toEqual([])
  expect(rows).toEqual(expected)
})

test.each([
  [
    'stock',
    'Handle,Title,Type,Variant SKU,Variant Inventory Tracker,Variant Price,Cost per item',
    'tee,Tee,Clothing,TEE,shopify,10,4',
  ],
  [
    'category_id',
    'TITLE,PRICE,CURRENCY_CODE,QUANTITY,IMAGE1,VARIATION 1 TYPE,VARIATION 1 VALUES,SKU,COST',
    'Tee,10,EUR,4,https://x.test/1.jpg,Size,"S,M",TEE,4',
  ],
])('a missing %s is said, and no other column takes its place', (missing, ...lines) => {
  const { mappings, blocks } = open(lines)
  expect(blocks.map(({ field }) => field)).toEqual([missing])
  expect(mappings.find(({ targetField }) => targetField === 'variant_name')?.sourceField).toBe('')
})

test('says what the chosen columns would lose', () => {
  const { warnings } = open([
    'SKU,Name,Category,Sale price,Cost,Stock,Image,Parent,Variant',
    'A,Tee,Clothing,9,4,1,/a.jpg,tee,Red',
    'B,Tee,Clothing,9,4,1,/a.jpg,tee,red',
  ])
  expect([...warnings.keys()].sort()).toEqual(['image', 'price', 'variant_name'])
})

test('numbers that can be read in two ways are asked about', () => {
  const file = {
    ...parseCsvText('SKU;Name;Category;Price;Cost;Stock\nA;Tee;Clothing;1.250;800;1'),
    filename: '',
  }
  const issues = (decimalMark?: ',') =>
    validateMapping({ ...file, decimalMark }, buildInitialMappings(file, [])).filter(isBlocking)
  expect(issues().map(({ message }) => message)).toEqual([expect.stringContaining('1.250')])
  expect(issues(',')).toEqual([])
  const read = rowReader({ ...file, decimalMark: ',' }, buildInitialMappings(file, []), categoryFinder([]))
  expect(read(1).record.price).toBe(1250)
})
