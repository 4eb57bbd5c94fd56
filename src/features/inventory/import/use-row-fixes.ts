/*
 * Asks the AI for corrections to failed rows, keeps the merchant's decision on each, and imports
 * those rows again. `requestAiRowFixes` fills in proposals and first decisions, `decide` and
 * `acceptAll` change the decisions, and `reimportFixedRows` passes the accepted texts to
 * `importing.run`. Proposals belong to the failures of one run, and a request after a newer run
 * starts without them.
 */
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { getSubcategories } from '@/services/taxonomy/subcategory-service'
import {
  IMPORT_TARGET_FIELDS,
  type ImportFile,
  type ImportTarget,
  shownRowNumber,
} from './columns/target-fields'
import { type CleanupFix, runImportCleanup } from './import-cleanup'
import { type ImportFailure, isFixable } from './import-errors'
import { mappedTexts, type RowFixes } from './rows/row-record'
import type { InventoryImport } from './use-inventory-import'

/**
 * The text is kept on rejection, so accepting again brings back what was typed.
 */
export interface FixDecision {
  accepted: boolean
  value: string
}

/**
 * Row 4 and field `price` give "4:price". Proposals for the same cell share the key and so the
 * decision.
 */
export const fixKey = ({ row, field }: Pick<CleanupFix, 'row' | 'field'>) => `${row}:${field}`

/**
 * A 'fixed' proposal starts accepted, any other starts rejected until the merchant accepts it. A
 * missing correction becomes an empty text.
 */
export const firstDecision = ({ action, corrected }: CleanupFix): FixDecision => ({
  accepted: action === 'fixed',
  value: corrected ?? '',
})

/** The accepted corrections by row; the last one for a cell wins. */
export function acceptedFixes(
  fixes: readonly CleanupFix[],
  decisions: ReadonlyMap<string, FixDecision>,
): Map<number, RowFixes> {
  const acceptedTexts = new Map<number, Map<ImportTarget, string>>()
  for (const fix of fixes) {
    // A cell without a decision counts as not accepted here, unlike in the table, which falls back
    // to `firstDecision`.
    const decision = decisions.get(fixKey(fix))
    const target = IMPORT_TARGET_FIELDS.find(({ key }) => key === fix.field)
    // Fields that are not import targets are dropped, even if accepted.
    if (!decision?.accepted || !target) continue
    const ofRow = acceptedTexts.get(fix.row) ?? new Map<ImportTarget, string>()
    acceptedTexts.set(fix.row, ofRow.set(target.key, decision.value))
  }
  return acceptedTexts
}

/**
 * Their order here is the order in the context line.
 */
const CONTEXT_FIELDS: ImportTarget[] = [
  'name',
  'sku',
  'category_id',
  'subcategory_id',
  'price',
  'cost_price',
  'stock',
  'brand',
  'description',
]
/**
 * A text of 52 characters is cut to 40 and an ellipsis; one of exactly 40 stays whole.
 */
const CONTEXT_LENGTH = 40

/** A row's other values, as context for filling in one of its cells. */
export function buildRowContext(texts: Record<string, string>, excludedField: string): string {
  // `flatMap` drops the empty arrays, so blank and excluded cells leave no stray commas.
  return CONTEXT_FIELDS.flatMap((field) => {
    const text = texts[field]
    if (!text || field === excludedField) return []
    const label = IMPORT_TARGET_FIELDS.find(({ key }) => key === field)?.label
    return `${label}=${text.length > CONTEXT_LENGTH ? `${text.slice(0, CONTEXT_LENGTH)}…` : text}`
  }).join(', ')
}

interface FixState {
  running: boolean
  progress: { analyzed: number; total: number } | null
  fixes: CleanupFix[]
  decisions: ReadonlyMap<string, FixDecision>
  warning: string | null
  /** The rows that had failed when the assistant was asked. */
  rows: ReadonlySet<number>
  /** Those of the run that the corrections are for. */
  failures: readonly ImportFailure[]
}

const NO_FIXES: FixState = {
  running: false,
  progress: null,
  fixes: [],
  decisions: new Map(),
  warning: null,
  rows: new Set(),
  failures: [],
}

export interface RowFixesOptions {
  storeId: string
  categories: readonly { name: string }[]
  importing: InventoryImport
}

/** Has the assistant propose corrections for failed rows, and imports those rows again. */
export function useRowFixes({ storeId, categories, importing }: RowFixesOptions) {
  const { currencyCode } = useCurrency()
  const [state, setState] = useState(NO_FIXES)
  const change = (changes: Partial<FixState>) => setState((now) => ({ ...now, ...changes }))
  const { file, mappings, failures } = importing.state

  /** Leaves out rows that have corrections already, so that the merchant's decisions stay. */
  async function requestAiRowFixes() {
    // Compared by reference: `afterRun` builds a new list for each run, so trying again on the
    // same failures keeps the proposals, while a re-import makes them void.
    const { fixes: keptFixes, decisions } = state.failures === failures ? state : NO_FIXES
    const failedImports = failures.filter(isFixable)
    // If rows 4 and 9 failed and 4 has a proposal, just 9 is sent.
    const open = failedImports.filter(({ row }) => keptFixes.every((fix) => fix.row !== row))
    if (!file || failedImports.length === 0) return
    importing.goTo('ai-review')
    // The step is opened first, so existing proposals can be viewed again without a new request.
    if (open.length === 0) return
    // Includes rows with kept proposals, as the re-import has to cover them too.
    const numbers = new Set(failedImports.map(({ row }) => row))
    setState({ ...NO_FIXES, fixes: keptFixes, decisions, running: true, rows: numbers, failures })
    try {
      // Index 0 is row 1. The examples are the first three rows whose number is not in `numbers`.
      const rows = getMappedRowValues(file)
      // A failure here costs the subcategory names, not the request.
      const subcategories = await getSubcategories(storeId).catch(() => [])
      const { fixes, warning } = await runImportCleanup(
        {
          storeId,
          rows,
          issues: open.map(({ row, reason }) => ({
            row,
            field: 'name',
            message: reason,
            severity: 'error',
          })),
          targetFields: IMPORT_TARGET_FIELDS.map((field) => ({
            field: field.key,
            label: field.label,
            required: 'required' in field,
            dataType: field.dataType,
          })),
          categoryNames: categories.map(({ name }) => name).filter(Boolean),
          subcategoryNames: [...new Set(subcategories.map(({ name }) => name).filter(Boolean))],
          examples: rows.filter((_, index) => !numbers.has(index + 1)).slice(0, 3),
          currencyCode,
        },
        (analyzed, total) => change({ progress: { analyzed, total } }),
      )
      // Each new proposal gets its decision at once, because `acceptedFixes` ignores cells without
      // one and `acceptAll` goes through stored decisions.
      change({
        fixes: [...keptFixes, ...fixes],
        warning,
        decisions: new Map([...decisions, ...fixes.map((fix) => [fixKey(fix), firstDecision(fix)] as const)]),
      })
    } catch (error) {
      console.error('[import] the failed rows could not be analyzed:', error)
      // Sets the warning alone, so that kept proposals and decisions remain.
      change({
        warning: 'AI could not analyze the failed rows. You can fix them manually and re-import.',
      })
    } finally {
      change({ running: false })
    }
  }
  const getMappedRowValues = ({ headers, rows }: ImportFile) =>
    rows.map((cells) => mappedTexts(cells, headers, mappings))

  async function reimportFixedRows() {
    const { rows, fixes, decisions } = state
    // Cleared just when the run got through; otherwise the decisions stay for another attempt.
    if (await importing.run({ rows, fixes: acceptedFixes(fixes, decisions) })) setState(NO_FIXES)
  }

  return {
    state,
    requestAiRowFixes,
    reimportFixedRows,
    shownRow: (row: number) => (file ? shownRowNumber(file, row) : row),
    // Rows count from 1 and the array from 0, hence the subtraction. A row outside the file is
    // treated as having no cells.
    rowContext: (row: number, field: string) =>
      file ? buildRowContext(mappedTexts(file.rows[row - 1] ?? [], file.headers, mappings), field) : '',
    // Works on the newest state, so quick successive changes build on each other.
    decide: (fix: CleanupFix, changes: Partial<FixDecision>) =>
      setState((now) => {
        const decision = now.decisions.get(fixKey(fix)) ?? firstDecision(fix)
        return { ...now, decisions: new Map(now.decisions).set(fixKey(fix), { ...decision, ...changes }) }
      }),
    // Changes `accepted` alone; edited texts stay as typed.
    acceptAll: () =>
      setState((now) => ({
        ...now,
        decisions: new Map([...now.decisions].map(([key, one]) => [key, { ...one, accepted: true }])),
      })),
  }
}

export type RowFixesState = ReturnType<typeof useRowFixes>
