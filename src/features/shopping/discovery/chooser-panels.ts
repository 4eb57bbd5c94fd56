/*
 * Holds the wording and request type for each recommendation tab where the user first picks a
 * product or customer. The page creates one tab panel per entry, using the entry's key as the tab
 * value, and the panel reads its texts from the entry. A new entry therefore also needs a tab with
 * the same value.
 */
import type { RecommendationRequest } from './recommendations-service'

export interface ChooserTexts {
  /**
   * Sent to the recommendation engine, and also decides whether the panel offers customers
   * ('personalized') or products (the other types). It can differ from the entry's key: the tab
   * 'bundles' sends 'bundle'.
   */
  type: RecommendationRequest['type']
  label: string
  /**
   * Shown until something has been chosen; after that the results take its place.
   */
  prompt: string
  /** Follows "Showing 3". */
  results: string
  /**
   * Used as the title when the request succeeds with zero items, as opposed to `error`, which is
   * for a failed request.
   */
  empty: string
  error: string
}

/** By the id of their tab. */
export const CHOOSER_PANELS: Record<string, ChooserTexts> = {
  similar: {
    type: 'similar',
    label: 'Select a product to find similar items',
    prompt: 'Choose a product above to see similar recommendations.',
    results: 'similar products based on semantic similarity',
    empty: 'No similar products found.',
    error: 'Failed to load similar products',
  },
  next: {
    type: 'next',
    label: 'Select a product to see what shoppers view next',
    prompt: 'Choose a product to see the products shoppers most often view or add next.',
    results: 'products shoppers are most likely to view or add next',
    empty: 'No next-likely products found yet — they appear as shoppers browse.',
    error: 'Failed to load next-likely products',
  },
  'also-bought': {
    type: 'also-bought',
    label: 'Select a product to see what customers also buy',
    prompt: 'Choose a product above to see frequently bought together items.',
    results: 'products frequently purchased together',
    empty: 'No co-purchase data found for this product.',
    error: 'Failed to load co-purchase data',
  },
  personalized: {
    type: 'personalized',
    label: 'Select a customer to see personalized recommendations',
    prompt: 'Choose a customer above to see personalized product recommendations.',
    results: 'personalized recommendations based on purchase history',
    empty: 'No personalized recommendations available for this customer.',
    error: 'Failed to load personalized recommendations',
  },
  bundles: {
    type: 'bundle',
    label: 'Select a product to see smart bundle suggestions',
    prompt: 'Choose a product above to see bundle suggestions.',
    results: 'smart bundle suggestions',
    empty: 'No bundle suggestions found for this product.',
    error: 'Failed to load bundle suggestions',
  },
}
