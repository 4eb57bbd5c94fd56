/*
 * Runs the text review step of an import, from asking for suggestions to saving them.
 * requestSeoSuggestions sends the created products that have no suggestion yet to runSeoEngine and
 * turns the answers into proposals with first edits. The user's changes then go through edit, and
 * applySeoSuggestions writes the result and moves the import on to its results. One state object
 * carries all of this, while the import's own state supplies the created products.
 */
import { useCallback, useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { getSubcategories } from '@/services/taxonomy/subcategory-service'
import { useNotify } from '@/ui/use-notify'
import {
  applyProductTexts,
  type Edits,
  type EnhancerEdit,
  type EnhancerSuggestion,
  firstEdits,
  proposedTexts,
  withEdit,
} from '../assist/product-texts'
import { runSeoEngine } from '../assist/seo-engine'
import { reasonOf } from '../failure-reason'
import type { InventoryImport } from './use-inventory-import'

/** The batch size for a review. */
export const SEO_REVIEW_AT_ONCE = 50

interface SeoState {
  loading: boolean
  progress: { done: number; total: number } | null
  suggestions: EnhancerSuggestion[]
  edits: Edits
  applying: boolean
  warning: string | null
}

const NONE: SeoState = {
  loading: false,
  progress: null,
  suggestions: [],
  edits: new Map(),
  applying: false,
  warning: null,
}

export interface SeoReviewOptions {
  storeId: string
  importing: InventoryImport
  /** Products were written. */
  onApplied: () => void
}

/** Has the assistant propose texts for the products that an import created. */
export function useSeoReview({ storeId, importing, onApplied }: SeoReviewOptions) {
  const { notifyError, notifySuccess } = useNotify()
  const [state, setState] = useState(NONE)
  // Merges into the newest state rather than the one of this render, because progress calls arrive
  // after later renders.
  const change = (changes: Partial<SeoState>) => setState((now) => ({ ...now, ...changes }))

  /** Leaves out products that have suggestions already, so that their edits stay. */
  async function requestSeoSuggestions() {
    const createdProducts = importing.state.created.slice(0, SEO_REVIEW_AT_ONCE)
    const keptSuggestions = state.suggestions.filter((one) =>
      createdProducts.some(({ productId }) => productId === one.productId),
    )
    // If two of three created products have suggestions, one is sent and the progress total is 1.
    const products = createdProducts.filter(({ productId }) =>
      keptSuggestions.every((one) => productId !== one.productId),
    )
    importing.goTo('seo-review')
    if (products.length === 0) return
    const total = products.length
    // Starting from NONE clears the warning of an earlier run; the kept suggestions and the edits
    // are put back.
    setState({
      ...NONE,
      suggestions: keptSuggestions,
      edits: state.edits,
      loading: true,
      progress: { done: 0, total },
    })
    try {
      // If the subcategories can't be read, the engine still runs, with an empty list.
      const subcategories = await getSubcategories(storeId).catch(() => [])
      const { suggestions, unanswered, refusal } = await runSeoEngine(
        products.map(({ productId, name, description, category, brand, subcategory }) => ({
          sku: productId,
          name,
          description,
          category,
          subcategory,
          brand,
        })),
        {
          existingSubcategories: subcategories.map(({ name }) => name),
          // None to move products to, as the merchant has just assigned their categories.
          masterCategories: [],
          storeId,
          onProgress: (done) => change({ progress: { done, total } }),
        },
      )
      const byId = new Map(products.map((product) => [product.productId, product]))
      const proposals = suggestions.flatMap((suggestion) => {
        // The request put the product id in sku, so the answer's sku is looked up as a product id.
        // An answer for an id that wasn't sent is dropped.
        const product = byId.get(suggestion.sku)
        return product ? [proposedTexts(suggestion, product)] : []
      })
      // A refusal gives a text such as "3 of 20 products could not be enhanced." plus its reason,
      // and goes before the message for no proposals at all.
      const missingText = refusal && `${unanswered} of ${total} products could not be enhanced. ${refusal}`
      change({
        suggestions: [...keptSuggestions, ...proposals],
        edits: new Map([...state.edits, ...firstEdits(proposals)]),
        warning: missingText || (proposals.length === 0 ? 'AI did not return any suggestions.' : null),
      })
    } catch (error) {
      console.error('[import] no texts could be written:', error)
      change({ warning: 'AI could not generate enhancements.' })
    } finally {
      change({ loading: false })
    }
  }

  async function applySeoSuggestions() {
    const { suggestions, edits } = state
    change({ applying: true })
    try {
      // The reset below waits for this write, so a failure leaves suggestions and edits in place
      // for another try.
      const count = await applyProductTexts(suggestions, edits, [], storeId)
      importing.forgetCreated(new Set(suggestions.map(({ productId }) => productId)))
      setState(NONE)
      importing.goTo('results')
      if (count > 0) {
        notifySuccess(`AI enhancements applied to ${formatCount(count, 'product')}.`)
      }
    } catch (error) {
      console.error('[import] the texts could not be applied:', error)
      notifyError('The enhancements could not be applied. Please try again.', reasonOf(error))
      change({ applying: false })
    }
    // Reached after a failure as well as after a success.
    onApplied()
  }

  const edit = useCallback(
    (texts: EnhancerSuggestion, changes: Partial<EnhancerEdit>) =>
      setState((now) => ({ ...now, edits: withEdit(now.edits, texts, changes) })),
    [],
  )

  return { state, edit, requestSeoSuggestions, applySeoSuggestions }
}

export type SeoReview = ReturnType<typeof useSeoReview>
