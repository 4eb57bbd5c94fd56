/** A subcategory that a merchant can take over instead of typing it. */
export interface StarterSubcategory {
  name: string
  description: string
  /** Created below it. They have no children of their own. */
  children?: readonly Omit<StarterSubcategory, 'children'>[]
}

/** By the name of one of the platform's categories. */
export type StarterCategories = Record<string, readonly StarterSubcategory[]>
