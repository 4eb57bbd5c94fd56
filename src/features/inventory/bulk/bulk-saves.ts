/*
 * Writes the changed products of the grid to the server and reports which were saved and which
 * failed. A save first settles what earlier sends left open, then checks prices, validates the
 * edits and writes them in batches. Products whose count is unclear go through another round once
 * the keeper has answered. Throughout, a local copy of the state runs through the same reducer as
 * the grid, so later steps see the effects of earlier ones. The save tracker and the known stock
 * raises outlive a single call, so one saver has to serve the grid for as long as it is open.
 */
import { isUnanswered } from '@/foundation/backend/backend-errors'
import { isErrorHandled } from '@/foundation/backend/error-toast'
import { writeInBatches } from '@/foundation/backend/in-batches'
import { refreshProductCatalog } from '@/services/products/product-catalog'
import { nextProductRows, type ProductRow, writeProductRows } from '@/services/products/product-rows'
import { createSaveTracker } from '@/services/products/product-saves'
import { readableRefusal, reopenCategories, UnclearCountError } from '@/services/products/product-service'
import { reasonOf } from '../failure-reason'
import { tellOfKeptOnlinePrices } from '../kept-online-prices'
import { pricesToKeep } from '../prices-to-keep'
import {
  type AskCounts,
  type CountAnswers,
  type CountQuestion,
  questionsAbout,
  withAnswers,
} from '../recount/recount'
import { type BulkProductGroup, changesOf, problemOf } from './bulk-products'
import { type BulkAction, type BulkState, bulkReducer, withPrices, withStocks } from './bulk-state'

/**
 * `now` is the product as typed, `stored` its copy from before the edits, and `row` the request
 * built from the difference. After a recount all three must be replaced together, or they would no
 * longer match.
 */
interface Edit {
  now: BulkProductGroup
  stored: BulkProductGroup
  row: ProductRow
}

/** `raises` has how often stocks have gone up that were saved since the grid was read. */
function editsOf(state: BulkState, raises: ReadonlyMap<string, number>): Edit[] {
  // A product counts as changed if it has a stored copy; the others yield no edit.
  return state.groups.flatMap((now) => {
    const storedGroup = state.stored.get(now.product_id)
    if (!storedGroup) return []
    const { product, variants } = changesOf({ now, stored: storedGroup })
    for (const variant of variants) {
      // The number read with the grid is outdated once the grid has raised a stock itself, so a
      // number remembered from an earlier save takes precedence.
      if (variant.stock !== undefined) variant.raises_shown = raises.get(variant.id) ?? variant.raises_shown
    }
    return { now, stored: storedGroup, row: { product: { ...product, id: now.product_id }, variants } }
  })
}

interface BulkOutcome {
  saved: number
  /** The names of the products that were refused, or for which no answer came. */
  failed: string[]
  /** No answer came for some of them, which may have been saved all the same. */
  isDoubtful: boolean
}

/** Saves the grid in batches; each product's write is atomic and idempotent. */
export function createBulkSaves(askCounts: AskCounts) {
  const tracker = createSaveTracker<Edit[]>()
  const raises = new Map<string, number>()

  return async function save(
    clicked: BulkState,
    storeId: string,
    dispatch: (action: BulkAction) => void,
    onProgress: (progress: { saved: number; total: number }) => void,
  ): Promise<BulkOutcome> {
    // Dispatching does not change the object that the caller passed in, so the function follows
    // the state in a variable of its own.
    let state = clicked
    const writtenEdits: Edit[] = []
    const failedNames: string[] = []
    const savedIds = new Set<string>()
    let isDoubtful = false

    // For actions whose result is read again further down; both copies must receive them in the
    // same order.
    function apply(action: BulkAction) {
      dispatch(action)
      state = bulkReducer(state, action)
    }
    function confirm(edits: Edit[]) {
      apply({ type: 'saved', sent: edits.map(({ now }) => now) })
      writtenEdits.push(...edits)
      for (const { now, row } of edits) {
        savedIds.add(now.product_id)
        for (const variant of row.variants) {
          // Only variants with a typed count carry this key. Those with just a price or a SKU say
          // nothing about raises.
          if (!('raises_shown' in variant)) continue
          const { id, stock = 0, stock_shown: before = 0, raises_shown = 0 } = variant
          // A count above the shown stock is a raise of its own. With 3 raises shown, saving 9
          // over 8 remembers 4, while 6 over 8 leaves 3.
          raises.set(id, raises_shown + (stock > before ? 1 : 0))
        }
      }
    }
    function refuse({ now, stored }: Edit, reason: string) {
      // Goes to the grid alone, since nothing in this function reads refusals from the local
      // state.
      dispatch({ type: 'refused', productId: now.product_id, reason })
      // A product refused because its name was cleared is listed under its stored name.
      failedNames.push(now.name.trim() || stored.name)
      // A product confirmed from an earlier send may have been edited again and refused now, and
      // must not be counted as both saved and failed.
      savedIds.delete(now.product_id)
    }

    /** Takes over the stocks that are stored by now, and those that the keeper has entered instead. */
    function recount({ now, stored, row }: Edit, questions: CountQuestion[], answers: CountAnswers): Edit {
      const productId = now.product_id
      const currentStocks = withStocks(new Map(questions.map(({ variant_id, stock }) => [variant_id, stock])))
      const countedChange = withStocks(new Map(Array.from(answers, ([id, { stock }]) => [id, stock])))
      // The stored side takes the stock that the server has now, and the typed side takes the
      // keeper's answer. The returned edit repeats both changes, because it is sent in the next
      // round without being rebuilt from the state.
      apply({ type: 'store', productId, change: currentStocks })
      apply({ type: 'change', productId, change: countedChange })
      const variants = withAnswers(row.variants, answers)
      return { now: countedChange(now), stored: currentStocks(stored), row: { ...row, variants } }
    }

    try {
      // Confirms what earlier sends turn out to have saved before any edits are built, so that the
      // new requests start from that state. Answers match the sent edits by position.
      for (const { sent: sentEdits, answers } of await tracker.settle(storeId)) {
        confirm(sentEdits.filter((_, at) => !answers[at]?.error))
      }
      // Edits with a problem are left out, as they will be refused below and their prices need no
      // decision.
      const variants = editsOf(state, raises).flatMap((edit) => (problemOf(edit) ? [] : edit.row.variants))
      const keptPrices = await pricesToKeep(variants, storeId)
      for (const { product_id: productId, variants } of keptPrices.size > 0 ? state.groups : []) {
        if (!variants.some(({ variant_id }) => keptPrices.has(variant_id))) continue
        apply({ type: 'store', productId, change: withPrices(keptPrices) })
      }
    } catch (error) {
      // Whoever was asked about a price went back to the grid.
      if (isErrorHandled(error)) return { saved: savedIds.size, failed: [], isDoubtful }
      // The preparation failed before the first batch, so every open edit is refused for the same
      // reason.
      for (const edit of editsOf(state, raises)) refuse(edit, reasonOf(error))
      return { saved: 0, failed: failedNames, isDoubtful: isUnanswered(error) }
    }

    // Built anew because the kept prices may have changed the stored side since the edits were
    // last derived.
    const edits = editsOf(state, raises)
    // A set, because a product can be both confirmed from an earlier send and edited again: 3
    // confirmed and 10 changed, with 1 in common, make 12.
    const total = new Set([...savedIds, ...state.stored.keys()]).size
    const validEdits = edits.filter((edit) => {
      const problem = problemOf(edit)
      if (problem) refuse(edit, problem)
      return !problem
    })
    // Each round leaves open only the products whose count was unclear. The loop ends when there
    // are none, or when the keeper gives no answers. An answered count can become unclear again
    // and is then asked about once more.
    for (let open = validEdits; open.length > 0; ) {
      const unclear: { edit: Edit; error: UnclearCountError }[] = []
      await writeInBatches(
        open,
        (start) => nextProductRows(open, start, ({ row }) => row),
        async (batch) => {
          const rows = batch.map(({ row }) => row)
          // The answers come in the order of the batch, so edits, rows and answers share one index
          // and none of them may be filtered or sorted before they are matched.
          const answers = await tracker.send(batch, (saveKey) => writeProductRows(rows, storeId, saveKey))
          confirm(batch.filter((_, at) => !answers[at]?.error))
          for (const [at, edit] of batch.entries()) {
            const error = answers[at]?.error && readableRefusal(answers[at].error)
            if (error instanceof UnclearCountError) unclear.push({ edit, error })
            else if (error) refuse(edit, reasonOf(error))
          }
          onProgress({ saved: savedIds.size, total })
        },
        (error, batch) => {
          // Once set, this stays set: a later batch with a clear refusal does not settle whether
          // an earlier one was saved.
          isDoubtful ||= isUnanswered(error)
          for (const edit of batch) refuse(edit, reasonOf(error))
          onProgress({ saved: savedIds.size, total })
        },
      )
      // Questions are collected over all batches of the round, so the keeper is asked once and not
      // once per product.
      const questions = unclear.flatMap(({ edit, error }) => questionsAbout(error.counts, edit.row.variants))
      const countAnswers = questions.length > 0 ? await askCounts(questions) : null
      // No answers means that these counts were not confirmed, so their products are refused with
      // the server's message and stay unsaved.
      if (!countAnswers) for (const { edit, error } of unclear) refuse(edit, error.message)
      open = countAnswers ? unclear.map(({ edit }) => recount(edit, questions, countAnswers)) : []
    }
    await reopenCategories(
      writtenEdits.map(({ row }) => row.product),
      storeId,
    )
    await refreshProductCatalog(storeId)
    // Includes products confirmed from earlier sends, with their variants as they were sent and
    // not as the grid shows them now.
    const writtenProducts = writtenEdits.map(({ now, row }) => ({
      productId: now.product_id,
      variants: row.variants,
    }))
    // Not awaited, so the outcome reaches the caller without waiting for this notice.
    void tellOfKeptOnlinePrices(writtenProducts, storeId)
    return { saved: savedIds.size, failed: failedNames, isDoubtful }
  }
}
