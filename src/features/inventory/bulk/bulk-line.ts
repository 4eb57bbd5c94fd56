import type { Dispatch, Ref } from 'react'
import type { Condition } from '@/services/products/product-records'
import type { SelectOption } from '@/ui/searchable-select'
import type { BulkProductGroup } from './bulk-products'
import type { BulkAction } from './bulk-state'
import type { ImageTarget } from './use-row-images'

export const CONDITION_VALUES: { value: Condition; label: string }[] = [
  { value: 'new', label: 'New' },
  { value: 'refurbished', label: 'Refurbished' },
  { value: 'used', label: 'Used' },
]

export interface BulkChoices {
  categories: readonly SelectOption[]
  /** By their category. */
  subcategories: ReadonlyMap<string, SelectOption[]>
  inactiveCategories: ReadonlySet<string>
}

export interface LineProps {
  group: BulkProductGroup
  isChanged: boolean
  /** The newest stock of the row's variant, unless one was typed. */
  stockNow: number | undefined
  choices: BulkChoices
  uploadingKey: string | undefined
  dispatch: Dispatch<BulkAction>
  onPickImage: (target: ImageTarget) => void
  rowRef: Ref<HTMLTableRowElement>
  index: number
}

/** The name column is sticky while the grid scrolls sideways, or a stock could be typed into the wrong row. */
export const PICTURE_COLUMN = 'md:sticky md:left-0 md:z-1 bg-inherit'
export const NAME_COLUMN = 'sticky left-0 z-1 bg-inherit md:left-[60px]'

export const CELL = 'px-1 py-1.5 first:pl-3 last:pr-3'
export const CHANGED = 'shadow-[inset_3px_0_0_rgb(var(--brand-600))]'
