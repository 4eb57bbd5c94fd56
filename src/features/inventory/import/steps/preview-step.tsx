/*
 * Shows what the import would do before it runs: a summary, notices on doubtful data, and a table
 * in which rows can be ticked or left out. The plan arrives ready made in the import's state,
 * together with the selection and the chosen actions; everything here is derived from these three
 * at render. Ticking a row writes a new selection back, which changes the summary and some of the
 * notices. The filter and the page size are local and affect what is listed, not what is imported.
 * Rows are identified by number throughout, while shownNumber is for the reader.
 */
import { Download } from 'lucide-react'
import { useMemo, useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { NAME_GROUPS } from '@/services/products/files/group-by-name'
import { ONE_ONLINE_PRICE } from '@/services/products/online-price'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { Notice } from '@/ui/notice'
import { PaginationFooter } from '@/ui/pagination-footer'
import { Select } from '@/ui/select'
import { Table, TableCell, TableHeading } from '@/ui/table'
import { isWebAddress } from '../../editor/media/image-address'
import { fieldsLeftOpen, unusedColumns } from '../columns/column-mapping'
import { IMPORT_TARGET_FIELDS, type ImportTarget } from '../columns/target-fields'
import { downloadRows } from '../import-errors'
import {
  type ConflictType,
  computeImportSummary,
  conflictTypeOf,
  deletedBefore,
  fateOf,
  hasDateForSize,
  hasJoinedCodes,
  hasOtherCodes,
  hasUnusedCount,
  isAmbiguous,
  isCountedAgain,
  joinsByName,
  keepsOnlinePrice,
  namesApart,
  type PlannedRow,
  productUpdates,
  shownChanges,
  sizesNamedAlike,
  staysOnSale,
  unevenCustomFields,
} from '../import-plan'
import { isPhoneUncounted, phonesCountedTogether } from '../rows/phones'
import { isTakenForNew, mappedTexts } from '../rows/row-record'
import { currentValue, newValue, type ValueWords } from '../rows/row-values'
import type { ImportState, InventoryImport } from '../use-inventory-import'

/**
 * The first entry matches the page size that the step starts with.
 */
const ROWS_TO_SHOW = [5, 10, 20, 50]

/**
 * Keeps the notices short: of 10 names, 8 are listed, followed by ' and 2 more'. Duplicates have
 * to be removed by the caller.
 */
const firstOf = (names: readonly string[]) =>
  `${names.slice(0, 8).join(', ')}${names.length > 8 ? ` and ${names.length - 8} more` : ''}`

/** Sizes of one product often differ only at the end of these, so they are shown whole. */
const tellsApart = (target: ImportTarget) => target === 'name' || target === 'sku'

/**
 * The type is taken from the function that makes the summary, so a renamed count fails to compile
 * here.
 */
interface SummaryProps {
  summary: ReturnType<typeof computeImportSummary>
  /** Columns of the file. */
  unused: readonly string[]
}

function Summary({ summary, unused }: SummaryProps) {
  const {
    total,
    selected,
    willImport,
    updates,
    kept,
    willFail,
    notSold,
    ambiguous,
    unchanged,
    pictures,
    skipped,
  } = summary
  // Each entry holds whether it is shown, its text and an optional class. The first line appears
  // even at 0, so that the user sees when nothing new would be created; the others are hidden at
  // 0. The text is also the React key, so no two lines may read the same.
  const lines: [boolean, string, string?][] = [
    [true, `${formatCount(willImport, 'new product')} will be created`],
    [updates > 0, `${formatCount(updates, 'product')} will be updated`],
    [
      kept > 0,
      `${formatCount(kept, 'changed product')} will be skipped, unless you go back and choose Update`,
      'font-medium text-warning-ink',
    ],
    [pictures > 0, `${formatCount(pictures, 'further picture')} of products`],
    [unchanged > 0, `${formatCount(unchanged, 'product')} already up to date`],
    [
      notSold > 0,
      `${formatCount(notSold, 'row')} with a code that none of your products has will be left out, unless you go back and choose Product Name, Category and Stock Quantity`,
      'font-medium text-warning-ink',
    ],
    [
      ambiguous > 0,
      `${formatCount(ambiguous, 'row')} with a code that several of your products have will be left out`,
      'font-medium text-warning-ink',
    ],
    [
      willFail > 0,
      `${formatCount(willFail, 'selected row')} will fail (bad/missing data) — fixable with AI after import`,
      'font-medium text-danger-ink',
    ],
    [skipped > 0, `${formatCount(skipped, 'row')} not selected (skipped)`],
  ]
  // Unused columns are a side note while some row creates or changes a product. When new, updated
  // and kept products add up to 0, the columns may be the reason, and the line turns into a
  // warning.
  return (
    <section
      aria-label="Import Summary"
      className="rounded-xl border border-line bg-canvas px-4 py-3 text-sm"
    >
      <h4 className="font-medium text-ink">Import Summary</h4>
      <p className="text-ink-soft tabular-nums">{`${selected} of ${total} rows selected`}</p>
      <ul className="mt-1 flex flex-wrap gap-x-6 gap-y-0.5 text-ink tabular-nums">
        {lines.map(
          ([isShown, text, className]) =>
            isShown && (
              <li key={text} className={className}>
                {text}
              </li>
            ),
        )}
      </ul>
      {unused.length > 0 && (
        <p
          className={cn(
            'wrap-anywhere mt-1',
            // Their changes may be what the file was made for.
            willImport + updates + kept > 0 ? 'text-ink-soft' : 'font-medium text-warning-ink',
          )}
        >
          {`Columns of the file that are not used: ${firstOf(unused)}. If a field is meant for one, go back and choose it there.`}
        </p>
      )}
    </section>
  )
}

/**
 * The three tables have an entry for every conflict type, so a type that is added later won't
 * compile until it has its colours. This one colours the whole row.
 */
const TINT: Record<ConflictType, string> = {
  none: '',
  minor_changes: 'bg-warning-surface',
  major_changes: 'bg-danger-surface',
}
/**
 * Stronger than the row's tint, so that the changed cells stand out within the row.
 */
const CHANGED_CELL: Record<ConflictType, string> = {
  none: '',
  minor_changes: 'bg-warning-line/60',
  major_changes: 'bg-danger-line/60',
}
const DOT: Record<ConflictType, string> = {
  none: 'bg-ink-faint',
  minor_changes: 'bg-warning',
  major_changes: 'bg-danger',
}

/**
 * The title serves as tooltip and as name for screen readers. The legend at the foot of the step
 * passes none, as the words stand beside the dots.
 */
function Dot({ type, title }: { type: ConflictType; title?: string }) {
  return (
    <span
      role="img"
      title={title}
      aria-label={title}
      className={cn('inline-block size-2 rounded-full', DOT[type])}
    />
  )
}

/** What new products may have from elsewhere than their own row. */
const ANSWERED = new Set<ImportTarget>(['category_id', 'subcategory_id', 'stock'])

/** What the product will have, or the cell's text if it can't be parsed. */
function shownValue(
  row: PlannedRow,
  target: ImportTarget,
  words: ValueWords,
  { file, mappings }: ImportState,
  updates: ReturnType<typeof productUpdates>,
) {
  const { existing, problem } = row
  // A cell takes one of three paths: the stored value if the row leaves it alone, the new value if
  // the row sets it, or the raw text if that value isn't a number.
  const isChanged = shownChanges(row).includes(target)
  if (existing && !problem && target !== 'product_group' && !isChanged) {
    // Another row may change the same product. If the row of size S renames a shirt, the unchanged
    // row of size M shows the new name too, since both end up with it. The map is keyed by product
    // id and field, joined by a space.
    const update = updates.get(`${existing.product_id} ${target}`)
    const value = update ? newValue(update, target, words) : currentValue(row, target, words)
    return value || (target === 'category_id' ? 'No category' : '-')
  }
  // The category, subcategory and stock of a new product can come from answers given for the whole
  // file, so they are shown even when the row has no cell for them.
  const isAnswered = !row.existing && row.role === 'goods' && ANSWERED.has(target)
  // Fields that the row neither gives nor changes stay blank here, so a value filled in by default
  // isn't mistaken for one from the file.
  const value = isAnswered || isChanged || row.given.has(target) ? newValue(row, target, words) : ''
  // formatValue turns a number that couldn't be read into the text 'NaN'. The user needs to see
  // what the cell says in order to correct it.
  if (value !== 'NaN' || !file) return value || (target === 'category_id' ? 'No category' : '-')
  // Row numbers start at 1 and the array at 0, so row 1 is file.rows[0].
  return mappedTexts(file.rows[row.number - 1] ?? [], file.headers, mappings)[target]
}

/**
 * Two lists are needed: the rows on the current page are drawn, while the checkbox in the heading
 * acts on all rows that the filter lets through.
 */
interface PreviewTableProps {
  rows: readonly PlannedRow[]
  /** With those on the other pages. */
  listedRows: readonly PlannedRow[]
  words: ValueWords
  importing: InventoryImport
}

function PreviewTable({ rows, listedRows, words, importing }: PreviewTableProps) {
  const { selection, actions, rows: all } = importing.state
  // Worked out over all rows of the import and not those on the page, as the row that changes a
  // product may be on another page or hidden by the filter. It depends on the selection and the
  // actions, so unticking that row brings the stored value back in its siblings.
  const updates = useMemo(() => productUpdates(all, selection, actions), [all, selection, actions])
  const toggle = (row: number) => {
    // Works on a copy, because React compares state by identity and a changed Set would look the
    // same to it.
    const next = new Set(selection)
    // Set.delete returns false if the number wasn't there, and then it is added; one line covers
    // both directions.
    if (!next.delete(row)) next.add(row)
    importing.select(next)
  }
  // Counts ticked rows on all pages of the current filter. With 12 listed rows and 5 ticked, the
  // heading's checkbox shows its in-between state.
  const selectedCount = listedRows.filter(({ number }) => selection.has(number)).length
  /** Those that a filter hides stay as they are. */
  const toggleListed = (on: boolean) => {
    // Starts from the current selection and goes through the listed rows alone, so with the filter
    // on 3 failing rows, unticking the heading removes those 3 and keeps the rest.
    const next = new Set(selection)
    for (const { number } of listedRows) {
      if (on) next.add(number)
      else next.delete(number)
    }
    importing.select(next)
  }
  return (
    <div className="rounded-xl border border-line">
      <Table aria-label="Rows of the file">
        <thead>
          <tr>
            <TableHeading className="w-10 pr-0">
              <Checkbox
                aria-label="Select all rows"
                checked={selectedCount === listedRows.length}
                indeterminate={selectedCount > 0 && selectedCount < listedRows.length}
                onCheckedChange={toggleListed}
              />
            </TableHeading>
            <TableHeading>Row</TableHeading>
            {IMPORT_TARGET_FIELDS.map(({ key, label }) => (
              <TableHeading key={key}>{label}</TableHeading>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => {
            // The number is the key for the selection and the actions; shownNumber is what the
            // reader sees.
            const { number, shownNumber, problem, changedFields, codeOwner } = row
            const type = conflictTypeOf(row)
            // A skipped row can still be ticked. Both cases fade the row, but the word 'Skipped'
            // appears for the action alone.
            const isSkipped = fateOf(row, actions) === 'skip'
            // A problem outranks the conflict type: the row gets the red tint and a red dot, with
            // the problem written out below. Without one, the dot shows the type and its tooltip
            // the number of changed fields; rows of type 'none' have no dot.
            return (
              <tr
                key={number}
                className={cn(
                  problem ? TINT.major_changes : TINT[type],
                  (isSkipped || !selection.has(number)) && 'opacity-50',
                )}
              >
                <TableCell className="w-10 py-0 pr-0">
                  <Checkbox
                    aria-label={`Select row ${shownNumber}`}
                    checked={selection.has(number)}
                    onCheckedChange={() => toggle(number)}
                  />
                </TableCell>
                <TableCell className={cn('align-top tabular-nums', (problem || codeOwner) && 'min-w-52')}>
                  {shownNumber}{' '}
                  {problem ? (
                    <Dot type="major_changes" title={problem} />
                  ) : (
                    type !== 'none' && <Dot type={type} title={`${changedFields.length} changes`} />
                  )}
                  {problem && (
                    <span className="block whitespace-normal text-danger-ink text-xs">{problem}</span>
                  )}
                  {isSkipped && <span className="block text-xs">Skipped</span>}
                  {codeOwner && (
                    <span className="block whitespace-normal text-warning-ink text-xs">
                      {`Has the barcode of ${codeOwner}`}
                    </span>
                  )}
                </TableCell>
                {IMPORT_TARGET_FIELDS.map(({ key: target }) => (
                  <TableCell
                    key={target}
                    className={cn(
                      'align-top text-ink-soft',
                      !tellsApart(target) && 'max-w-60 truncate',
                      changedFields.includes(target) && ['font-medium text-ink', CHANGED_CELL[type]],
                    )}
                  >
                    <span className={cn(tellsApart(target) && 'wrap-anywhere block w-max max-w-54')}>
                      {shownValue(row, target, words, importing.state, updates)}
                    </span>
                  </TableCell>
                ))}
              </tr>
            )
          })}
        </tbody>
      </Table>
    </div>
  )
}

/** "Bikes → Sports" for each category that the store has under another name. */
function guessedCategories(rows: readonly PlannedRow[], words: ValueWords): string[] {
  // Rows with a problem are left out, as they won't be imported. The new value of the category is
  // the name of the store's category, so the text pairs the file's word with the one it was
  // matched to.
  const guesses = rows.flatMap((row) =>
    row.guessedFrom && !row.problem ? `${row.guessedFrom} → ${newValue(row, 'category_id', words)}` : [],
  )
  // Many rows can share one guess, and the Set leaves it once, in the order of the file.
  return [...new Set(guesses)]
}

/** Products of the store that get the new sizes of their name. */
function grownNames(rows: readonly PlannedRow[]): string[] {
  // A row without a name gives an empty list, which flatMap drops; the other helpers here leave
  // names out in the same way.
  const names = rows.flatMap((row) => (joinsByName(row) && !row.problem ? (row.record.name ?? []) : []))
  return [...new Set(names)]
}

/**
 * New products whose name another one has too. The flag is set in the plan, and the Set lists a
 * name once however many rows carry it.
 */
const namesakes = (rows: readonly PlannedRow[]): string[] => [
  ...new Set(
    rows.flatMap(({ isNamesake, problem, record }) => (isNamesake && !problem ? (record.name ?? []) : [])),
  ),
]

/** "Coffee 5 kg" for each row to which this applies. */
const namesOf = (rows: readonly PlannedRow[], applies: 'isSoldForOther' | 'isSoldAtCost'): string[] =>
  rows.flatMap(({ [applies]: isMeant, problem, record, existing }) =>
    isMeant && !problem ? [`${record.name ?? existing?.name ?? ''} ${record.variant_name ?? ''}`.trim()] : [],
  )

/** New products that several rows of one name make together. */
function joinedNames(rows: readonly PlannedRow[], { mappings }: ImportState): string[] {
  const groups = mappings.find(({ targetField }) => targetField === 'product_group')
  // Applies when products are grouped by their names and not by a column of the file, as the
  // notice offers to turn that grouping off.
  if (groups?.sourceField !== NAME_GROUPS) return []
  const names = rows.flatMap((row) => {
    const { role, leads, existing, problem, record } = row
    // The leading row of a group is left out on purpose of the test: a product of a single row has
    // just a leader and isn't listed, while one of three rows has two followers and is listed
    // once. Rows that join a product of the store have a notice of their own.
    return role === 'goods' && !leads && !existing && !problem && !joinsByName(row) ? (record.name ?? []) : []
  })
  return [...new Set(names)]
}

/** Other sites whose pictures products would show from now on. */
const pictureHosts = (rows: readonly PlannedRow[]): string[] => [
  ...new Set(
    rows.flatMap((row) => {
      // Looks at the row's own image; a row without one gets an empty string, which is no web
      // address and is dropped below.
      const { image = '' } = row.record
      // On an existing product an unchanged picture is already shown today, so it is no news. New
      // products and picture rows write theirs in any case.
      const isWritten = !row.existing || row.role === 'picture' || shownChanges(row).includes('image')
      // The address has to be checked before the next line, because the URL constructor throws on
      // text that it can't parse.
      if (row.problem || !isWritten || !isWebAddress(image)) return []
      const { host } = new URL(image)
      // Pictures on the host that this page runs on are left out of the warning.
      return host === location.host ? [] : host
    }),
  ),
]

/** What the file says of the condition of goods that would be sold as new. */
function conditionsTakenForNew({ file, mappings }: ImportState): string[] {
  const header = mappings.find(({ targetField }) => targetField === 'condition')?.sourceField
  if (!file || !header) return []
  // Cells are found by position, so the header is turned into an index once and not for each row.
  const at = file.headers.indexOf(header)
  // Repeated values are removed before the test, so a file of thousands of rows with four
  // conditions is tested four times.
  return [...new Set(file.rows.map((cells) => (cells[at] ?? '').trim()))].filter(isTakenForNew)
}

/**
 * These names are also the keys of the object that picks the listed rows, so a new filter needs an
 * entry there.
 */
type Shown = 'all' | 'changed' | 'failing' | 'sharing'

export function PreviewStep({ importing, words }: { importing: InventoryImport; words: ValueWords }) {
  const { file, rows, selection, actions } = importing.state
  const { conflicts } = importing
  // Kept apart from the list's state, which takes it as its page size at each render.
  const [rowsToShow, setRowsToShow] = useState(5)
  const list = useListState<{ shown: Shown }>({ filters: { shown: 'all' }, pageSize: rowsToShow })
  const { shown } = list.filters
  // Depends on the selection and the actions, so the counts follow each tick. The lists below it
  // depend on the rows alone and survive a tick.
  const summary = useMemo(() => computeImportSummary(rows, selection, actions), [rows, selection, actions])
  const failingRows = useMemo(() => rows.filter(({ problem }) => problem), [rows])
  // Rows whose code fits several products are left out here; the summary counts them on a line of
  // their own.
  const sharingRows = useMemo(
    () => rows.filter(({ codeOwner, problem }) => codeOwner && !isAmbiguous(problem)),
    [rows],
  )
  const guessed = guessedCategories(rows, words)
  const joined = joinedNames(rows, importing.state)
  // Names the rows that were put together from several phones, with the number of IMEIs in
  // brackets, as in 'Phone (3)' for three of them. The name falls back to the stored one and then
  // to the SKU.
  const phones = rows.flatMap(({ number, problem, record, existing }) =>
    file?.joinedRows?.has(number) && !problem
      ? `${record.name ?? existing?.name ?? record.sku} (${record.scannedBarcodes?.length})`
      : [],
  )
  // The number in brackets is the row's stock, unlike above, where it is the number of codes.
  const countedTogether = phonesCountedTogether(rows).map(
    ({ record, existing }) => `${record.name ?? existing?.name ?? record.sku} (${record.stock})`,
  )
  const uncountedPhones = rows.flatMap((row) =>
    isPhoneUncounted(row, row.existing) && !row.problem ? (row.record.name ?? row.existing?.name ?? []) : [],
  )
  const grown = grownNames(rows)
  const soldForOther = namesOf(rows, 'isSoldForOther')
  const soldAtCost = namesOf(rows, 'isSoldAtCost')
  // True if the user chose a column for the field; a mapping with an empty source doesn't count.
  const hasColumn = (field: string) =>
    importing.state.mappings.some(({ targetField, sourceField }) => targetField === field && sourceField)
  const hasSalePrices = hasColumn('online_sale_price')
  // The hint is of use when the file doesn't say what goes online and at least one new product can
  // be created. It doesn't look at the selection, so it stays while rows are unticked.
  const goOnline =
    !hasColumn('is_online_enabled') && rows.some(({ existing, problem }) => !existing && !problem)
  // Without a column of sale prices the file says nothing about sales, and the notice on empty
  // cells would make no sense.
  const onSale = hasSalePrices
    ? rows.flatMap((row) => (staysOnSale(row) ? (row.existing?.name ?? []) : []))
    : []
  // Products named in the notice on sales are left out, so that one product doesn't appear in
  // both.
  const pricedOnline = [
    ...new Set(
      rows.flatMap((row) =>
        keepsOnlinePrice(row) && !onSale.includes(row.existing?.name ?? '') ? (row.existing?.name ?? []) : [],
      ),
    ),
  ]
  // Concerns stored numbers that stay as they are, so it is skipped when no row matches a product
  // of the store.
  const leftOpen = rows.some(({ existing }) => existing) ? fieldsLeftOpen(importing.state.mappings) : []
  const unused = useMemo(
    () => (file ? unusedColumns(file, importing.state.mappings, importing.state.customFields) : []),
    [file, importing.state.mappings, importing.state.customFields],
  )
  // The rows that would be written as things stand. The notices on picture hosts and deleted
  // products use these and vanish once the rows in question are unticked or skipped; most others
  // look at the whole file.
  const importedRows = rows.filter((row) => selection.has(row.number) && fateOf(row, actions) !== 'skip')
  const hosts = pictureHosts(importedRows)
  const repeated = namesakes(rows)
  // Shows the file's SKU with the stored form behind it, as in '42 (0042)', so that the lost zeros
  // can be seen.
  const withoutZeros = rows.flatMap(({ record, skuWithZeros, problem }) =>
    skuWithZeros && !problem ? `${record.sku} (${skuWithZeros})` : [],
  )
  const apart = namesApart(rows)
  // Needs a row that fails and also has shortened codes; a shortened code on a row without a
  // problem doesn't raise the notice.
  const hasRoundedCodes = rows.some(({ problem, shortened }) => problem && Object.keys(shortened).length > 0)
  const uncountedSkus = rows.filter(hasUnusedCount).map(({ record }) => record.sku)
  const countedByCodes = rows.flatMap((row) =>
    hasOtherCodes(row) ? (row.record.name ?? row.existing?.name ?? []) : [],
  )
  const withJoinedCodes = rows.flatMap((row) =>
    hasJoinedCodes(row) ? (row.record.name ?? row.existing?.name ?? []) : [],
  )
  // A Set, as the same product turns up once for each further row. A row without a name is listed
  // by its SKU.
  const countedAgain = new Set(
    rows.flatMap((row) => (isCountedAgain(row) ? (row.record.name ?? row.record.sku ?? []) : [])),
  )
  const sizesAsDates = rows.flatMap((row) =>
    hasDateForSize(row) ? `${row.record.name ?? ''} ${row.record.variant_name}`.trim() : [],
  )
  const namedAlike = sizesNamedAlike(rows)
  const deleted = deletedBefore(importedRows, words.details)
  const uneven = unevenCustomFields(rows)
  const takenForNew = useMemo(() => conditionsTakenForNew(importing.state), [importing.state])
  // All four lists are at hand, and the filter picks one by its name. Table, heading checkbox and
  // page count use the same one, so they agree with each other.
  const listedRows = { all: rows, changed: conflicts, failing: failingRows, sharing: sharingRows }[shown]
  // Follows the ticks alone: a ticked row whose action is 'skip' isn't part of this export. The
  // numbers are what downloadRows needs to find the rows in the file.
  const unselectedRows = rows.filter(({ number }) => !selection.has(number)).map(({ number }) => number)
  // Counts ticked conflicts with an explicit action. With 5 conflicts of which 4 are ticked, 3 on
  // 'overwrite' and 1 on 'skip', the footer reads '(3 updates, 1 skipped)'.
  const actionCount = (wantedAction: string) =>
    conflicts.filter(({ number }) => selection.has(number) && actions.get(number) === wantedAction).length
  // Builds a handler for one filter. Ticking a filter replaces the one that was on, and unticking
  // goes back to all rows, so two filters can't be on together.
  const show = (next: Shown) => (on: boolean) => list.setFilters({ shown: on ? next : 'all' })
  // Remarks behind the final count. Each is left out when it has nothing to say, so a file without
  // failures or conflicts shows the count alone.
  const asides = [
    ...(summary.willFail > 0 ? [`(${summary.willFail} will fail — fixable with AI after)`] : []),
    ...(conflicts.length > 0
      ? [`(${actionCount('overwrite')} updates, ${actionCount('skip')} skipped)`]
      : []),
  ]

  // The notices are independent of each other, and several can stand at once. 'Select Only New
  // Products' replaces the selection with the rows of type 'none', whatever was ticked before. A
  // filter's checkbox and the export button are shown only while there are rows for them.
  return (
    <div className="flex flex-col gap-4">
      <div>
        <h3 className="font-medium text-ink">Preview Import Data</h3>
        <p className="text-ink-soft text-sm">Review and select which products to import.</p>
      </div>
      <Summary summary={summary} unused={unused} />
      {leftOpen.length > 0 && (
        <Notice tone="warning" title="Some numbers of the file are left out">
          {`You chose no column for ${leftOpen.join(' and ')}, so products that you have keep theirs. To take them from the file, go back and choose one.`}
        </Notice>
      )}
      {rows.some(({ losesPrice }) => losesPrice) && (
        <Notice tone="warning">
          Online and sale prices that are not those of all sizes of a product will be left out. If every size
          has a sale price, but not the same one, the product's sale ends.
        </Notice>
      )}
      {onSale.length > 0 && (
        <Notice tone="warning" title="Some products stay on sale online">
          {`${firstOf(onSale)}. The file has no sale price for them, and an empty cell changes nothing. To end a sale, write 0 in all rows of the product.`}
        </Notice>
      )}
      {goOnline && (
        <Notice tone="info" title="New products go on sale online at once">
          To sell some in the shop only, add a column “Online Enabled” to the file, with “no” for them.
        </Notice>
      )}
      {hosts.length > 0 && (
        <Notice tone="warning" title="Pictures are not copied">
          {`Your products show them from ${firstOf(hosts)}. If that site removes them, they disappear here. Before that, upload them in each product and delete the old ones.`}
        </Notice>
      )}
      {pricedOnline.length > 0 && (
        <Notice tone="warning" title="Some online prices stay as they are">
          {`${firstOf(pricedOnline)}. Online they have a price of their own, which the file doesn't name. To change it too, add it as Online Price or Online Sale Price.`}
        </Notice>
      )}
      {soldAtCost.length > 0 && (
        <Notice tone="warning" title="Some products would be sold for about what they cost, or less">
          {`${firstOf(soldAtCost)}. If that is not meant, go back and check which columns are the Price and the Cost Price of one piece.`}
        </Notice>
      )}
      {soldForOther.length > 0 && (
        <Notice tone="warning" title="New sizes would be sold online at the price of the others">
          {`${firstOf(soldForOther)}. ${ONE_ONLINE_PRICE} Remove it from the product first, or leave these rows out.`}
        </Notice>
      )}
      {grown.length > 0 && (
        <Notice tone="info" title="Some rows are new sizes of products that you have">
          {`${firstOf(grown)}. If they are other products, give them another name in the file.`}
        </Notice>
      )}
      {deleted.length > 0 && (
        <Notice tone="warning" title="Some products were deleted here before">
          {`${firstOf(deleted)}. They become new products, with the stock in the file. Leave out the rows of those that are sold.`}
        </Notice>
      )}
      {repeated.length > 0 && (
        <Notice tone="warning" title="Some new products have the name of another">
          {`${firstOf(repeated)}. Each becomes a product of its own. Where you have it already under another SKU, write yours into the file, or its stock counts twice. If a column tells them apart, such as their size or brand, go back and choose it for Variant Name.`}
        </Notice>
      )}
      {withoutZeros.length > 0 && (
        <Notice tone="warning" title="Some new products may be ones that you have">
          {`${firstOf(withoutZeros)}. Their SKUs differ by zeros at the beginning, which spreadsheets drop, and their names differ too. Where they are the same, write your SKU into the file, or their stock counts twice.`}
        </Notice>
      )}
      {apart.length > 0 && (
        <Notice tone="warning" title="Some new products of one name differ in their size">
          {`${firstOf(apart)}. Each becomes a product of its own. To make them one, go back and choose the column with their name for Product Group too.`}
        </Notice>
      )}
      {namedAlike.length > 0 && (
        <Notice tone="warning" title="Some sizes of one product have the same name">
          {`${firstOf(namedAlike)}. Nobody could tell them apart in the shop. If two columns do, such as the colour and the content, join them in the file, as “Black 30 ml”, and choose that column for Variant Name.`}
        </Notice>
      )}
      {joined.length > 0 && (
        <Notice tone="info" title="Some rows are sizes of one product">
          {`${firstOf(joined)}. To make each row a product of its own, go back and choose no column for Product Group.`}
        </Notice>
      )}
      {phones.length > 0 && (
        <Notice tone="info" title="Some rows are phones of one product">
          {`${firstOf(phones)}. They are alike but for the IMEI, and each IMEI is one in stock.`}
        </Notice>
      )}
      {countedTogether.length > 0 && (
        <Notice tone="warning" title="Some rows count several phones by one IMEI">
          {`${firstOf(countedTogether)}. So all new phones in this file are counted by quantity, and not by their IMEIs. If each has its own, give it a row of its own in the file, with a stock of 1.`}
        </Notice>
      )}
      {uncountedPhones.length > 0 && (
        <Notice tone="warning" title="Some phones stay out of stock">
          {`${firstOf(uncountedPhones)}. The file has an IMEI for them, but no stock. If they came in, add a column with a stock of 1 to the file.`}
        </Notice>
      )}
      {hasRoundedCodes && (
        <Notice tone="warning" title="Barcodes have lost their last digits in a spreadsheet">
          Take them from the original file. If you no longer have it, go back and choose no column for Barcode
          and GTIN: the products are imported without, and you can scan their barcodes in later.
        </Notice>
      )}
      {guessed.length > 0 && (
        <Notice tone="warning" title="Some categories are guessed">
          {`${firstOf(guessed)}. Where a guess is wrong, write the name of one of your categories into the file.`}
        </Notice>
      )}
      {takenForNew.length > 0 && (
        <Notice tone="warning" title="Some products would be sold as new">
          {`${firstOf(takenForNew)}: these conditions aren't known. Where the goods aren't new, write “used” or “refurbished” into the file.`}
        </Notice>
      )}
      {countedByCodes.length > 0 && (
        <Notice tone="warning" title="Some products have several barcodes">
          {`${firstOf(countedByCodes)}. Each barcode would count as one unit, in place of the file's Stock Quantity. If these products' units don't have barcodes of their own, leave only one in each cell.`}
        </Notice>
      )}
      {withJoinedCodes.length > 0 && (
        <Notice tone="warning" title="Some barcodes can't be scanned as they are">
          {`${firstOf(withJoinedCodes)}. The file has several in one cell, and the till would find these products by none. Leave only one in each cell.`}
        </Notice>
      )}
      {countedAgain.size > 0 && (
        <Notice tone="warning" title="Some products stand in several rows">
          {`${firstOf([...countedAgain])}. Only the first row of each counts. Where the others are further pieces, and not the same ones again, add their numbers up in the file and choose it again.`}
        </Notice>
      )}
      {sizesAsDates.length > 0 && (
        <Notice tone="warning" title="Some sizes look like dates">
          {`${firstOf(sizesAsDates)}. Spreadsheets make “3-Apr” of a size 3-4. Take the sizes from the original file, or write them as text.`}
        </Notice>
      )}
      {uneven.length > 0 && (
        <Notice tone="warning" title="Custom fields are kept once for all sizes of a product">
          {`${firstOf(uneven)}. The file has different values for their sizes, of which only one is kept.`}
        </Notice>
      )}
      {uncountedSkus.length > 0 && (
        <Notice tone="warning">
          {`The stock of ${uncountedSkus.slice(0, 5).join(', ')}${uncountedSkus.length > 5 ? '…' : ''} is the number of barcodes and stays as it is. Remove the barcodes of missing units in the product's editor.`}
        </Notice>
      )}
      {sharingRows.length > 0 && (
        <Notice tone="warning">
          {`${formatCount(sharingRows.length, 'row has', 'rows have')} the barcode of another product or size. If it is the same one under another SKU, leave the row out, or go back and choose the column of the barcodes for SKU to update it. Otherwise, a scan at the till may sell the wrong one.`}
        </Notice>
      )}
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <Button
          size="sm"
          onClick={() =>
            importing.select(
              new Set(rows.filter((row) => conflictTypeOf(row) === 'none').map(({ number }) => number)),
            )
          }
        >
          Select Only New Products
        </Button>
        {file && unselectedRows.length > 0 && (
          <Button size="sm" icon={<Download />} onClick={() => downloadRows(file, unselectedRows)}>
            {`Export Skipped Rows (${unselectedRows.length})`}
          </Button>
        )}
        {conflicts.length > 0 && (
          <Checkbox
            label="Show only changed rows"
            checked={shown === 'changed'}
            onCheckedChange={show('changed')}
          />
        )}
        {failingRows.length > 0 && (
          <Checkbox
            label={`Show only rows that are left out (${failingRows.length})`}
            checked={shown === 'failing'}
            onCheckedChange={show('failing')}
          />
        )}
        {sharingRows.length > 0 && (
          <Checkbox
            label={`Show only rows with another product's barcode (${sharingRows.length})`}
            checked={shown === 'sharing'}
            onCheckedChange={show('sharing')}
          />
        )}
        <div className="ml-auto flex items-center gap-2 text-ink-soft text-sm">
          <span aria-hidden="true">Show:</span>
          <Select
            aria-label="Rows to show"
            size="sm"
            className="w-28"
            value={String(rowsToShow)}
            options={ROWS_TO_SHOW.map((count) => ({ value: String(count), label: `${count} rows` }))}
            onValueChange={(count) => {
              // The select works with strings, so the count is turned back into a number before it
              // is used as a page size.
              setRowsToShow(Number(count))
              // A page that exists at the old size may not exist at the new one: 30 rows make 6
              // pages of 5, but 2 pages of 20, and page 4 would be past the end.
              list.setPage(1)
            }}
          />
        </div>
      </div>
      <PreviewTable
        listedRows={listedRows}
        rows={list.pageOf(listedRows)}
        words={words}
        importing={importing}
      />
      <PaginationFooter label="rows" {...list.pagination(listedRows.length)} />
      <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-1 text-sm">
        <p className="text-ink">
          <span className="font-medium">{`Ready to import ${formatCount(summary.willImport, 'product')}`}</span>{' '}
          {asides.join(' ')}
        </p>
        {conflicts.length > 0 && (
          <p className="flex items-center gap-2 text-ink-soft text-xs">
            <Dot type="major_changes" /> Major changes <Dot type="minor_changes" /> Minor changes
          </p>
        )}
      </div>
    </div>
  )
}
