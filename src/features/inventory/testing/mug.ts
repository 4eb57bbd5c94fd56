import type { ProductFormSubmission } from '../editor-submissions.ts'

/** What the product editor hands over for a plain new product. */
export const mugCosting = (cost_price: number): ProductFormSubmission => ({
  name: 'Mug',
  sku: 'MUG',
  category: '',
  subcategory: '',
  image: '',
  brand: '',
  price: 9,
  cost_price,
  stock: 3,
  threshold: 0,
  barcode: '',
  barcode_type: 'CODE128',
  tracking_mode: 'quantity',
  gtin: '',
  is_online_enabled: true,
  condition: 'new',
  mpn: '',
  weight_grams: null,
  dimensions_cm: '',
  tags: [],
  google_product_category: '',
  meta_product_category: '',
  _changes: [],
})
