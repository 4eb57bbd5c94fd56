import type { UnclearCount, VariantChanges, VariantFields } from '@/services/products/product-records'
import { UnclearCountError } from '@/services/products/product-service'

type Written = VariantFields | VariantChanges

/** A count to look at again, beside the one that was typed. */
export interface CountQuestion extends UnclearCount {
  typed: number | null
  shown: number | null
}

export type CountAnswer = Pick<
  VariantChanges,
  'stock' | 'stock_shown' | 'raises_shown' | 'held_shown' | 'removed_barcodes' | 'unit_count'
>
/** By variant. */
export type CountAnswers = ReadonlyMap<string, CountAnswer>

/** Resolves to null if the keeper would rather not save. */
export type AskCounts = (questions: CountQuestion[]) => Promise<CountAnswers | null>

export function questionsAbout(
  counts: readonly UnclearCount[],
  variants: readonly Written[],
): CountQuestion[] {
  return counts.map((count) => {
    const sentVariant = variants.find((one) => 'id' in one && one.id === count.variant_id)
    const shownStock = sentVariant && 'stock_shown' in sentVariant ? sentVariant.stock_shown : null
    // An earlier answer leaves out what online orders held.
    const heldUnits = sentVariant && 'held_shown' in sentVariant ? (sentVariant.held_shown ?? 0) : 0
    return {
      ...count,
      typed: sentVariant?.stock === undefined ? null : sentVariant.stock + heldUnits,
      shown: shownStock ?? null,
    }
  })
}

export const withAnswers = (variants: readonly Written[], answers: CountAnswers): Written[] =>
  variants.map((variant) => {
    const answer = 'id' in variant ? answers.get(variant.id) : undefined
    const removedCodes = 'removed_barcodes' in variant ? (variant.removed_barcodes ?? []) : []
    return {
      ...variant,
      ...answer,
      ...(answer?.removed_barcodes && { removed_barcodes: [...removedCodes, ...answer.removed_barcodes] }),
    }
  })

/** Sends the variants, and asks for as long as goods are sold or received between a count and its save. */
export async function saveCounted<Answer>(
  variants: readonly Written[],
  write: (variants: readonly Written[]) => Promise<Answer>,
  askCounts: AskCounts,
): Promise<Answer> {
  try {
    return await write(variants)
  } catch (error) {
    if (!(error instanceof UnclearCountError)) throw error
    const answers = await askCounts(questionsAbout(error.counts, variants))
    if (!answers) throw error
    return saveCounted(withAnswers(variants, answers), write, askCounts)
  }
}
