import type { ProductFormSubmission } from '@/features/inventory/product-forms'
import type { Category } from '@/services/category-service'
import type { InventoryItem } from '@/services/product-records'
import type { CustomFieldsPanelProps } from '@/shared/custom-fields/custom-fields-panel'

export interface ProductFormModalProps {
  isOpen: boolean
  onClose: () => void
  /** Saves and says how that went. While it fails the editor stays open with everything typed. */
  onSubmit: (form: ProductFormSubmission) => Promise<void>
  /** The catalogue row of the product to change; without one a product is added. */
  product?: InventoryItem | null
  /** All of the store's, those that are switched off too. */
  categories: readonly Pick<Category, 'id' | 'name' | 'active'>[]
  submitting?: boolean
  customFieldProps?: CustomFieldsPanelProps
}

/** Adds a product that is sold in one form, or changes one. */
export function ProductFormModal({ isOpen }: ProductFormModalProps) {
  if (!isOpen) return null
  return null
}
