/*
 * Joins the themed template lists and the general one into a single map from category name to
 * suggested subcategories. The lookup below reads that map, and so can code that needs to walk
 * through all categories. Should two lists use the same category name, the later list in the array
 * wins.
 */
import { CARE } from './care'
import { ELECTRONICS } from './electronics'
import { EVERYDAY } from './everyday'
import { FASHION } from './fashion'
import { FOOD } from './food'
import { HOME } from './home'
import { LEISURE } from './leisure'
import type { StarterCategories, StarterSubcategory } from './template'
import { TRADES } from './trades'

const GENERAL: StarterCategories = {
  General: [
    { name: 'Miscellaneous', description: 'Assorted items that do not fit a specific category' },
    { name: 'Uncategorized', description: 'Products awaiting a proper category assignment' },
    { name: 'Bundles & Kits', description: 'Multi-item bundles and packaged kits' },
    { name: 'Gift Items', description: 'General gift-ready products and gift sets' },
  ],
}

/** A category finds its templates by its exact name. */
export const STARTER_SUBCATEGORY_TEMPLATES: ReadonlyMap<string, readonly StarterSubcategory[]> = new Map(
  [GENERAL, ELECTRONICS, FASHION, HOME, CARE, FOOD, LEISURE, TRADES, EVERYDAY].flatMap(Object.entries),
)

/**
 * An unknown name gives an empty list, so callers can filter or loop without a check.
 */
export function getStarterSubcategories(categoryName: string): readonly StarterSubcategory[] {
  return STARTER_SUBCATEGORY_TEMPLATES.get(categoryName) ?? []
}
