/** A subcategory that a merchant can take over instead of typing it. */
export interface StarterSubcategory {
  name: string
  description: string
  /** Created below it. */
  children?: readonly StarterSubcategory[]
}

/** By the name of one of the platform's categories. */
export type StarterCategories = Record<string, readonly StarterSubcategory[]>
