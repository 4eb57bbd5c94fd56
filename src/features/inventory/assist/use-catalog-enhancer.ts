/*
 * Runs the improvement of product texts as a small state machine: select, running, review,
 * applying and back to review. Starting sends the selected products through the SEO engine and
 * turns its answers into proposals with first edits; applying hands over the edited proposals and
 * reports how many products were updated. Everything lives in one state object that is changed by
 * merging. A failure leads back to the step before, with a message.
 */
import { useCallback, useState } from 'react'
import { reasonOf } from '../failure-reason'
import {
  type EnhancerCandidate,
  enhancerBlockReason,
  firstSelection,
  validCategories,
} from './enhancer-candidates'
import {
  applyProductTexts,
  type Edits,
  type EnhancerEdit,
  type EnhancerSuggestion,
  firstEdits,
  proposedTexts,
  withEdit,
} from './product-texts'
import { runSeoEngine } from './seo-engine'

export interface EnhancerState {
  step: 'select' | 'running' | 'review' | 'applying'
  selection: ReadonlySet<string>
  /** Selected products that the assistant can't process yet. */
  blocked: EnhancerCandidate[]
  proposals: EnhancerSuggestion[]
  edits: Edits
  message: string | null
  progress: number
  /** The number of updated products, after applying. */
  applied: number | null
}

export interface CatalogEnhancerOptions {
  candidates: readonly EnhancerCandidate[]
  categories: readonly { id: string; name: string }[]
  storeId: string
  onComplete: () => void
}

/** The optimization flow: select products, review the proposals, apply them. */
export function useCatalogEnhancer(options: CatalogEnhancerOptions) {
  const { candidates, categories, storeId, onComplete } = options
  // Kept from when the dialog opened: the catalogue is refetched after applying, and the selection must not change.
  const [state, setState] = useState<EnhancerState>(() => ({
    step: 'select',
    selection: firstSelection(candidates),
    blocked: [],
    proposals: [],
    edits: new Map(),
    message: null,
    progress: 0,
    applied: null,
  }))
  // Merges into the newest state rather than the rendered one, so a progress report can't undo a
  // change made in the meantime.
  const change = (changes: Partial<EnhancerState>) => setState((now) => ({ ...now, ...changes }))
  const nameOf = new Map(categories.map(({ id, name }) => [id, name]))
  // Prefers the candidate's own category name. A blank one falls back to the list by id, and an
  // unknown id gives null.
  const categoryNameOf = ({ categoryName, categoryId }: EnhancerCandidate) =>
    categoryName?.trim() || nameOf.get(categoryId ?? '') || null

  async function enhance() {
    const selectedProducts = candidates.filter(({ id }) => state.selection.has(id))
    if (selectedProducts.length === 0) return
    // One blocked product stops the whole run: the flow stays at the selection and keeps the list
    // of those in the way.
    const blockedProducts = selectedProducts.filter((candidate) => enhancerBlockReason(candidate))
    if (blockedProducts.length > 0) {
      change({ blocked: blockedProducts })
      return
    }
    change({ step: 'running', message: null, progress: 0 })
    try {
      const { suggestions, unanswered, refusal } = await runSeoEngine(
        selectedProducts.map((candidate) => ({
          sku: candidate.id,
          name: candidate.name.trim(),
          description: candidate.description,
          category: categoryNameOf(candidate),
          subcategory: candidate.subcategoryName?.trim() || null,
          brand: candidate.brand?.trim() || null,
        })),
        {
          existingSubcategories: selectedProducts.map(({ subcategoryName }) => subcategoryName ?? ''),
          masterCategories: validCategories(categories),
          storeId,
          // Counts the products of finished batches, whether or not they got suggestions.
          onProgress: (progress) => change({ progress }),
        },
      )
      // The engine was given the candidate's id as sku and returns it unchanged, so it finds the
      // candidate here.
      const byId = new Map(selectedProducts.map((candidate) => [candidate.id, candidate]))
      const proposals = suggestions.flatMap((suggestion): EnhancerSuggestion[] => {
        const candidate = byId.get(suggestion.sku)
        if (!candidate) return []
        const { id: productId, name, categoryId, stored } = candidate
        return [
          {
            ...proposedTexts(suggestion, { productId, name, categoryId, stored }),
            ...(suggestion.category && { category: suggestion.category }),
          },
        ]
      })
      // Reads, for instance, '8 of 20 products got no suggestions.' followed by the reason. It is
      // null when no batch was refused.
      const partialRefusal =
        refusal && `${unanswered} of ${selectedProducts.length} products got no suggestions. ${refusal}`
      // Without a single proposal there is nothing to review, so the selection returns with the
      // bare reason.
      if (proposals.length === 0) {
        change({ step: 'select', message: refusal ?? 'AI did not return any suggestions.' })
      } else change({ step: 'review', proposals, edits: firstEdits(proposals), message: partialRefusal })
    } catch (error) {
      console.error('The catalogue could not be enhanced:', error)
      change({ step: 'select', message: 'AI could not generate enhancements.' })
    }
  }

  async function apply() {
    const { proposals, edits } = state
    change({ step: 'applying', message: null, progress: 0 })
    try {
      const appliedCount = await applyProductTexts(proposals, edits, categories, storeId, (progress) =>
        change({ progress }),
      )
      change({ step: 'review', applied: appliedCount })
    } catch (error) {
      console.error('The enhancements could not be applied:', error)
      change({
        step: 'review',
        message: `The enhancements could not be applied. Please try again. ${reasonOf(error)}`,
      })
    }
    // Runs after a failure too, as the error ends in the catch above.
    onComplete()
  }

  // Keeps its identity between renders, which works because it takes the edits from the state
  // passed to the update and not from the render.
  const edit = useCallback(
    (texts: EnhancerSuggestion, changes: Partial<EnhancerEdit>) =>
      setState((now) => ({ ...now, edits: withEdit(now.edits, texts, changes) })),
    [],
  )

  return {
    state,
    enhance,
    apply,
    edit,
    // Clears the blocked list as well, which was worked out for the former selection.
    select: (selection: ReadonlySet<string>) => change({ selection, blocked: [] }),
    dismissBlocked: () => change({ blocked: [] }),
  }
}

export type CatalogEnhancer = ReturnType<typeof useCatalogEnhancer>
