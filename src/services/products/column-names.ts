/** What files and feeds call a product's fields, the surest first. */
export const COLUMN_NAMES = {
  name: ['name', 'product name', 'item name', 'title', 'product title', 'nombre', 'item', 'product'],
  sku: ['sku', 'variant sku', 'product code', 'item code', 'product id', 'ref', 'id'],
  price: [
    'price',
    'variant price',
    'regular price',
    'unit price',
    'selling price',
    'retail price',
    'msrp',
    'precio',
    'sale price',
  ],
  cost_price: [
    'cost price',
    'cost per item',
    'cost of goods sold',
    'cost of goods',
    'cogs',
    'cost',
    'purchase price',
    'wholesale price',
    'coste',
  ],
  stock: [
    'stock',
    'stock quantity',
    'quantity',
    'qty',
    'variant inventory qty',
    'inventory quantity',
    'inventory',
    'stock level',
    'available',
    'on hand',
    'en inventario',
    'quantity to sell on facebook',
  ],
  threshold: [
    'threshold',
    'low stock threshold',
    'min stock',
    'reorder level',
    'low stock',
    'low stock amount',
    'minimum',
    'reorder point',
    'existencias bajas',
  ],
  category_id: [
    'category',
    'product category',
    'categoria',
    'collection',
    'cat',
    'type',
    'product type',
    'department',
    'section',
    'class',
    'group',
  ],
  subcategory_id: ['subcategory', 'sub category', 'sub-category', 'subcat', 'sub cat'],
  description: [
    'description',
    'body (html)',
    'descripción',
    'details',
    'product details',
    'notes',
    'summary',
    'short description',
  ],
  brand: ['brand', 'supplier', 'vendor', 'manufacturer', 'make'],
  image: [
    'image',
    'image src',
    'image url',
    'image link',
    'product image url',
    'base image',
    'photo',
    'picture',
    'photo url',
  ],
  barcode: ['barcode', 'variant barcode', 'bar code', 'scan code', 'scancode', 'codigo de barras'],
  gtin: ['gtin', 'upc', 'ean', 'upc/ean', 'ean13', 'global trade item number'],
  condition: ['condition', 'item condition', 'product condition'],
  mpn: [
    'mpn',
    'manufacturer part number',
    'manufacturer part no',
    'part number',
    'part no',
    'part #',
    'manufacturer number',
    'model number',
    'model no',
  ],
  weight_grams: [
    'weight',
    'variant grams',
    'weight (g)',
    'weight grams',
    'grams',
    'weight in grams',
    'gross weight',
    'shipping weight',
  ],
  dimensions_cm: [
    'dimensions',
    'dimensions_cm',
    'dimensions (cm)',
    'dims',
    'size',
    'lxwxh',
    'l x w x h',
    'package dimensions',
    'product dimensions',
  ],
  google_product_category: [
    'google product category',
    'google_product_category',
    'google category',
    'google taxonomy',
    'google product taxonomy',
    'gpc',
  ],
  meta_product_category: [
    'meta product category',
    'meta_product_category',
    'meta category',
    'facebook product category',
    'facebook category',
    'fb category',
  ],
  barcode_type: ['barcode type', 'barcode_type', 'barcode format', 'code type', 'type of barcode'],
  product_group: [
    'product group',
    'product_group',
    'group',
    'handle',
    'handle id',
    'item group id',
    'product handle',
    'parent',
    'parent group',
  ],
  variant_name: ['variant name', 'variant_name', 'variant', 'option', 'option name', 'variant title'],
  seo_title: ['seo title', 'seo_title', 'meta title', 'page title', 'seo name', 'search title'],
  seo_description: [
    'seo description',
    'seo_description',
    'meta description',
    'meta desc',
    'search description',
  ],
  seo_keywords: ['seo keywords', 'seo_keywords', 'meta keywords', 'search keywords'],
  tags: ['tags', 'tag', 'keywords', 'labels', 'label', 'product tags'],
  is_online_enabled: [
    'online enabled',
    'is_online_enabled',
    'online',
    'published',
    'is published',
    'visible',
    'visible online',
    'storefront enabled',
  ],
  online_price: ['online price', 'online_price', 'web price', 'store price', 'ecommerce price'],
  online_sale_price: [
    'online sale price',
    'online_sale_price',
    'sale price',
    'web sale price',
    'discount price',
    'special price',
  ],
} satisfies Record<string, string[]>

/** A heading as singular words between blanks, so that "productImageUrl", "Product image URL" and "Categoría" are found. */
export const headerWords = (text: string) =>
  ` ${text
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
    .replace(/(\p{L})(\d)/gu, '$1 $2')
    .toLowerCase()
    .replaceAll('#', ' no ')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
    .replace(/ies\b/g, 'y')
    .replace(/(?<=[^s ])s\b/g, '')} `

/** A column with what tells a product's variants apart, such as "Option1 Value". */
export const isOptionHeader = (header: string) =>
  /^ (option|opcion|attribute) \d+ (value|valor) |^ product option description \d+ /.test(headerWords(header))

/** Some exports have a column "Type" that tells products from their sizes, and is no category. */
export const isRowKind = (text: string) =>
  /^(simple|variable|variation|grouped|external|configurable|virtual|bundle|downloadable|product|variant)\b/i.test(
    text,
  )
