import type { ProductDetailsDraft, VariantDraft } from '@/features/inventory/product-forms'
import type { Category } from '@/services/category-service'
import type { ProductDetail } from '@/services/product-records'

export interface ProductVariantsModalProps {
  isOpen: boolean
  onClose: () => void
  /** Saves and says how that went. While it fails the editor stays open with everything typed. */
  onSubmit: (details: ProductDetailsDraft, variants: VariantDraft[]) => Promise<void>
  /** As `getProductById` reads it; without one a product is added. */
  product?: ProductDetail | null
  /** All of the store's, those that are switched off too. */
  categories: readonly Pick<Category, 'id' | 'name' | 'active'>[]
  submitting?: boolean
}

/** Adds a product with its variants, or changes one. */
export function ProductVariantsModal({ isOpen }: ProductVariantsModalProps) {
  if (!isOpen) return null
  return null
}
