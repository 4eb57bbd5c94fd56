import type { ProductDraft, ProductErrors } from './product-form'

/** The state shared by the product editor's sections. */
export interface ProductFieldsProps {
  draft: ProductDraft
  errors: ProductErrors
  onChange: (changes: Partial<ProductDraft>) => void
}
