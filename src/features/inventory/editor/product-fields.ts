import type { ProductDraft, ProductErrors } from './product-form'

/** What every section of the product editor works on. */
export interface ProductFieldsProps {
  draft: ProductDraft
  errors: ProductErrors
  onChange: (changes: Partial<ProductDraft>) => void
}
