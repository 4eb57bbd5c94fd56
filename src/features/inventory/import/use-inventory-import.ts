/*
 * Holds the state of a file import and moves it from step to step. A chosen file is read and its
 * columns are mapped, `detectSkuConflicts` plans its rows against the catalogue, and `run` writes
 * the wanted rows and gathers the outcome. Planning swaps the file for one with joined phones, and
 * from then on row numbers, actions and selection refer to that one. A second pass repeats some
 * rows and adds its outcome to that of the first.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'
import { parseCsvText, readTextFile } from '@/foundation/files/parse-csv'
import { DEFAULT_STORE_TIME_ZONE } from '@/foundation/locale/default-time-zone'
import { formatCount } from '@/foundation/text/plural'
import { type CustomFieldDefinition, getCustomFieldsForEntity } from '@/services/custom-fields'
import { completeExport } from '@/services/products/files/shop-exports'
import { createSaveTracker, type SaveTracker } from '@/services/products/product-saves'
import { getTaxSettings, usualTaxRate } from '@/services/settings/tax-settings-service'
import { useNotify } from '@/ui/use-notify'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import { reasonOf } from '../failure-reason'
import {
  buildInitialMappings,
  type ColumnMapping,
  chooseColumn,
  type ImportIssue,
  isBlocking,
  ownFieldsOf,
  validateMapping,
} from './columns/column-mapping'
import type { ImportFile, ImportTarget } from './columns/target-fields'
import { type ImportFailure, isLeftOut } from './import-errors'
import { type ConflictAction, conflictsOf, defaultAction, type PlannedRow, skuFinder } from './import-plan'
import { type ImportedProductRef, type ImportOutcome, runImport } from './import-service'
import { withoutExplanations } from './inventory-template'
import { readImport, readStoreCatalogue, type StoreCatalogue } from './read-import'
import { joinPhones } from './rows/phones'
import type { KnownDetails } from './rows/row-changes'
import type { RowFixes } from './rows/row-record'

/**
 * Not a straight line: 'conflicts' is passed over when there are none, and a run that throws goes
 * back to 'preview' or 'results'.
 */
export type ImportStep =
  'upload' | 'mapping' | 'conflicts' | 'preview' | 'importing' | 'results' | 'ai-review' | 'seo-review'

/**
 * `success` adds up over the runs of a file, while `skipped` stays at the count of the first run.
 */
interface ImportResults {
  success: number
  skipped: number
}

/**
 * `read`, `file` and `mapped` are stages of one upload. `file` is what the current step works
 * with, and the other two are kept so that the mapping can be changed again.
 */
export interface ImportState {
  step: ImportStep
  file: ImportFile | null
  /** The file with a row for each phone, once they are joined. */
  mapped: ImportFile | null
  /** The file before its rows were completed. */
  read: ImportFile | null
  /**
   * Also empty when they could not be loaded; the import goes on without them.
   */
  customFields: CustomFieldDefinition[]
  mappings: ColumnMapping[]
  /**
   * Found by the last check of the mapping, and emptied as soon as a column or an answer changes.
   */
  issues: ImportIssue[]
  /** Each row of the file, compared with the catalogue. */
  rows: PlannedRow[]
  /**
   * `NO_DETAILS` until the rows have been compared.
   */
  details: KnownDetails
  /** The store's, as they were when the rows were compared with them. */
  categories: StoreCatalogue['categories']
  /**
   * By row number. Planning enters each conflicting row with its default action.
   */
  actions: ReadonlyMap<number, ConflictAction>
  /** The numbers of the rows to import. */
  selection: ReadonlySet<number>
  /** Parsing, comparing or importing. */
  busy: boolean
  /**
   * Null outside a run, and during one until the first report.
   */
  progress: { done: number; total: number } | null
  /**
   * Null until a run has got through its rows; `afterRun` then counts from zero.
   */
  results: ImportResults | null
  failures: ImportFailure[]
  /** Imported rows with a rejected value. */
  refusals: ImportFailure[]
  /** Products that the runs have created. */
  created: ImportedProductRef[]
  /** Products that the file's groups have become. */
  groups: Map<string, string>
  /**
   * Shared by a first run and its second passes; a new first run gets a new one.
   */
  saves: SaveTracker<PlannedRow[]>
}

/**
 * What is known before any comparison. `clean` hands its text back unchanged.
 */
const NO_DETAILS: KnownDetails = {
  descriptions: new Map(),
  customValues: new Map(),
  units: new Map(),
  variantImages: new Map(),
  deletedSkus: new Set(),
  salePeriods: new Map(),
  timeZone: DEFAULT_STORE_TIME_ZONE,
  clean: (text) => text,
}

/**
 * A function and not a constant, so that each upload gets its own maps and its own save tracker.
 */
const freshState = (): ImportState => ({
  step: 'upload',
  file: null,
  mapped: null,
  read: null,
  customFields: [],
  mappings: [],
  issues: [],
  rows: [],
  details: NO_DETAILS,
  categories: [],
  actions: new Map(),
  selection: new Set(),
  busy: false,
  progress: null,
  results: null,
  failures: [],
  refusals: [],
  created: [],
  groups: new Map(),
  saves: createSaveTracker(),
})

/**
 * Row numbers count from 1: three rows give 1, 2 and 3. Without a file the set is empty.
 */
const everyRow = (file: ImportFile | null) => new Set(file?.rows.map((_, index) => index + 1))

/** Only reported for a run that has changed the store's categories. */
function summaryOf(outcome: ImportOutcome): string | null {
  const {
    imported,
    skipped,
    failures,
    categoriesReactivated,
    subcategoriesCreated,
    subcategoriesReactivated,
  } = outcome
  // Rows that were left out arrive among the failures but are reported as skipped. With 2 skipped
  // and 5 failures, 3 of them left out, the text says "5 skipped, 2 errors".
  const leftOut = failures.filter(isLeftOut).length
  // A condition that does not hold yields `false`, which the filter removes.
  const notes = [
    categoriesReactivated > 0 && `${categoriesReactivated} inactive categories were reactivated`,
    subcategoriesCreated > 0 && `${subcategoriesCreated} new subcategories were created`,
    subcategoriesReactivated > 0 && `${subcategoriesReactivated} inactive subcategories were reactivated`,
  ].filter(Boolean)
  const counts = [
    `Import completed. ${imported} products imported successfully`,
    skipped + leftOut > 0 && `${skipped + leftOut} skipped`,
    failures.length > leftOut && `${failures.length - leftOut} errors`,
  ].filter(Boolean)
  // 10 imported products and 2 new subcategories give "Import completed. 10 products imported
  // successfully. 2 new subcategories were created."
  return notes.length > 0 ? `${[counts.join(', '), ...notes].join('. ')}.` : null
}

/** The state in which the columns of a file are mapped; null if it has none. */
async function readImportFile(
  storeId: string,
  chosenFile: File,
  sellsWholesale: boolean,
): Promise<ImportState | null> {
  // Custom fields and tax settings may fail to load without stopping the import. A file that
  // cannot be read rejects the whole call, which `handleImportFileChosen` reports.
  const [text, customFields, taxes] = await Promise.all([
    readTextFile(chosenFile),
    getCustomFieldsForEntity(storeId, 'products').catch(() => []),
    getTaxSettings(storeId).catch(() => null),
  ])
  // Kept beside the completed `file`, because `mapColumn` needs both when a column is chosen.
  const read = withoutExplanations({ ...parseCsvText(text), filename: chosenFile.name })
  const file = completeExport(read, ownFieldsOf(customFields))
  if (file.headers.length === 0) return null
  // True if the usual rate is above zero and the settings do not say that prices include tax.
  const addsTax = usualTaxRate(taxes) > 0 && !taxes?.prices_include_tax
  return {
    ...freshState(),
    step: 'mapping',
    file,
    read,
    customFields,
    mappings: buildInitialMappings(file, customFields, addsTax, sellsWholesale),
  }
}

/** Adds what a run of these rows has done to what earlier runs did. */
const afterRun = (
  now: ImportState,
  outcome: ImportOutcome,
  rowNumbers: ReadonlySet<number>,
): ImportState => ({
  ...now,
  step: 'results',
  results: {
    success: (now.results?.success ?? 0) + outcome.imported,
    skipped: now.results?.skipped ?? outcome.skipped,
  },
  failures: [
    ...now.failures.filter(({ row }) => !rowNumbers.has(row) && !outcome.answered.has(row)),
    ...outcome.failures,
  ],
  refusals: [...now.refusals, ...outcome.refusals],
  created: [...now.created, ...outcome.created],
})

/**
 * Its presence makes `run` keep the earlier results, groups and saves.
 */
interface SecondPass {
  rows: ReadonlySet<number>
  /**
   * Even an empty map counts as given and turns undecided rows from 'skip' to 'overwrite'.
   */
  fixes?: ReadonlyMap<number, RowFixes>
}

export interface InventoryImportOptions {
  storeId: string
  /**
   * Gets the count of the latest run, not the total over several, and 0 if that run was cut off.
   */
  onImportComplete: (count: number) => void
}

/** The import flow, from choosing a file to writing the catalogue. */
export function useInventoryImport({ storeId, onImportComplete }: InventoryImportOptions) {
  const { notifyError, notifyInfo, notifyWarning } = useNotify()
  const sellsWholesale = useB2BEnabled()
  const [state, setState] = useState(freshState)
  // Merges into the newest state, so a progress report that arrives late does not undo other
  // changes.
  const change = (changes: Partial<ImportState>) => setState((now) => ({ ...now, ...changes }))
  // The values of this render. The async functions below keep using them after an `await`, even if
  // the state has moved on.
  const { file, read, mappings, customFields, rows, selection, actions, groups } = state
  const conflicts = useMemo(() => conflictsOf(rows), [rows])
  useUnsavedChangesGuard(state.step === 'importing')
  // A ref, so that a run still going after unmounting can read the current value.
  const isOpen = useRef(false)
  useEffect(() => {
    // Set here as well as on cleanup, because React's Strict Mode runs an effect, its cleanup and
    // the effect again in development.
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  async function handleImportFileChosen(chosenFile: File) {
    change({ busy: true })
    try {
      const mappingState = await readImportFile(storeId, chosenFile, sellsWholesale)
      if (mappingState) {
        // Replaces the whole state, so nothing of an earlier file remains. A file that cannot be
        // used leaves the earlier state in place.
        setState(mappingState)
        if (!mappingState.mappings.some(({ sourceField }) => sourceField)) {
          notifyWarning(
            'No column was recognised',
            'If the headings stand further down in your file, delete the rows above them and choose it again. Otherwise choose the columns here.',
          )
        }
      } else notifyWarning('Invalid file format. Please upload a CSV file with headers.')
    } catch (error) {
      console.error('[import] the file could not be read:', error)
      notifyError("Failed to parse file. Please ensure it's a valid CSV file.")
    } finally {
      change({ busy: false })
    }
  }

  /** Validates the mapping and compares every row with the catalogue. */
  async function detectSkuConflicts() {
    if (!file) return
    change({ busy: true })
    try {
      const catalogue = await readStoreCatalogue(storeId)
      const findVariant = skuFinder(catalogue.items)
      // The callback tells the check whether a row's SKU is in the catalogue, which is why the
      // catalogue is read first.
      const issues = validateMapping(file, mappings, (sku, row) => findVariant(sku, row) !== undefined)
      // Stays on the mapping step with the issues shown. Issues that do not block are stored
      // further down and the flow goes on.
      if (issues.some(isBlocking)) {
        change({ issues })
        return
      }
      // Has to come before `readImport`, since the planned rows take their numbers from the joined
      // file.
      const joined = joinPhones(file, mappings)
      const { rows: plannedRows, details } = await readImport(
        { storeId, file: joined, mappings, customFields },
        catalogue,
      )
      // Computed from the new rows, as the memoized `conflicts` still belongs to the previous
      // state.
      const conflicts = conflictsOf(plannedRows)
      change({
        issues,
        file: joined,
        mapped: file,
        rows: plannedRows,
        details,
        categories: catalogue.categories,
        actions: new Map(conflicts.map((row) => [row.number, defaultAction(row)])),
        selection: everyRow(joined),
        step: conflicts.length > 0 ? 'conflicts' : 'preview',
      })
    } catch (error) {
      console.error('[import] the catalogue could not be read:', error)
      notifyError(
        'Your catalogue could not be read, so the file was not compared with it. Please try again.',
        reasonOf(error),
      )
    } finally {
      change({ busy: false })
    }
  }

  /** Returns whether the run got through its rows. */
  async function run(secondPass?: SecondPass): Promise<boolean> {
    if (!file) return false
    // A first run takes the merchant's selection, a second pass its own rows.
    const rowNumbers = secondPass?.rows ?? selection
    if (rowNumbers.size === 0) {
      notifyWarning('No rows selected for import. Please select at least one row.')
      return false
    }
    // A second pass gets the same map, so it knows which products the file's groups have already
    // become.
    const newGroups = secondPass ? groups : new Map<string, string>()
    const saves = secondPass ? state.saves : createSaveTracker<PlannedRow[]>()
    // Groups and saves enter the state before the run starts, so they are there for a second pass.
    // A first run also clears what earlier runs reported.
    change({
      step: 'importing',
      busy: true,
      progress: null,
      groups: newGroups,
      saves,
      ...(!secondPass && { failures: [], refusals: [], results: null, created: [] }),
    })
    try {
      const outcome = await runImport({
        storeId,
        file,
        mappings,
        customFields,
        wanted: rowNumbers,
        previewed: rows,
        actions,
        fixes: secondPass?.fixes,
        // Correcting a row selects it for import.
        undecided: secondPass?.fixes ? 'overwrite' : 'skip',
        groups: newGroups,
        saves,
        onProgress: (done, total) => change({ progress: { done, total } }),
      })
      // Of an import that was cut off, the report tells; a success would be announced otherwise.
      const isCutOff = outcome.failures.some(({ interrupted }) => interrupted)
      onImportComplete(isCutOff ? 0 : outcome.imported)
      // A run continues after its dialog is closed, but reports nothing.
      const failed = outcome.failures.filter((failure) => !isLeftOut(failure)).length
      // Rows that were left out do not count as failed here.
      if (!isOpen.current && failed > 0) {
        notifyWarning(
          `${formatCount(failed, 'row')} could not be imported`,
          'Import the same file again to see which, and why.',
        )
      }
      // Old failures of the rows just run give way to the new ones. If rows 4 and 7 had failed and
      // 4 now succeeds, 7 remains, unless the outcome lists it as answered.
      setState((now) => afterRun(now, outcome, rowNumbers))
      const summary = summaryOf(outcome)
      if (summary) notifyInfo(summary)
      return true
    } catch (error) {
      console.error('[import] failed:', error)
      notifyError('Import failed. Please try again.', reasonOf(error))
      // Earlier results are still in the state after a second pass, so it returns to them. A first
      // run has none and returns to the preview.
      change({ step: secondPass ? 'results' : 'preview' })
      return false
    } finally {
      change({ busy: false, progress: null })
    }
  }

  return {
    state,
    conflicts,
    handleImportFileChosen,
    detectSkuConflicts,
    run,
    // Going back to the mapping restores the file from before the phones were joined; otherwise
    // the next comparison would join rows that are joined already.
    goTo: (step: ImportStep) => change({ step, ...(step === 'mapping' && { file: state.mapped }) }),
    // Choosing a column drops the issues, as they were found with the previous mapping.
    mapColumn: (target: ImportTarget, header: string) => {
      if (file && read)
        change({ ...chooseColumn(file, read, mappings, [target, header], customFields), issues: [] })
    },
    /** What the file leaves open, for all its rows. */
    answer: (answers: Pick<ImportFile, 'decimalMark' | 'dateOrder' | 'category' | 'stock'>) => {
      if (file) change({ file: { ...file, ...answers }, issues: [] })
    },
    select: (chosen: ReadonlySet<number>) => change({ selection: chosen }),
    selectAll: () => change({ selection: everyRow(file) }),
    // Copies the map, since changing it in place would leave React with the same reference.
    setAction: (row: number, action: ConflictAction) =>
      change({ actions: new Map(actions).set(row, action) }),
    // Builds the map anew from the conflicts, so that individual choices made earlier are
    // overwritten.
    setAllActions: (action: ConflictAction) =>
      change({ actions: new Map(conflicts.map(({ number }) => [number, action])) }),
    /** Removes reviewed products from the list. */
    forgetCreated: (productIds: ReadonlySet<string>) =>
      setState((now) => ({
        ...now,
        created: now.created.filter(({ productId }) => !productIds.has(productId)),
      })),
  }
}

export type InventoryImport = ReturnType<typeof useInventoryImport>
