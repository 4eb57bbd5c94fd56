/*
 * Lets the user decide, row by row or for all at once, whether rows that match existing products
 * are skipped or update them. Each conflict becomes a card with the current and new text of its
 * changed fields, and a choice on a card goes back to the import's state under the row's number.
 * Warnings above the list are counted from the same conflicts, except for the one on mismatched
 * products, which looks at all rows of the import.
 */
import { TriangleAlert } from 'lucide-react'
import { useMemo } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Notice } from '@/ui/notice'
import { LongList } from '../../long-list'
import type { ImportField } from '../columns/target-fields'
import {
  type ConflictAction,
  conflictTypeOf,
  misplacedRows,
  type PlannedRow,
  shownChanges,
} from '../import-plan'
import { currentValue, newValue, targetLabel, type ValueWords } from '../rows/row-values'
import type { InventoryImport } from '../use-inventory-import'

/**
 * The order is that of the buttons on each card. The stored action is 'overwrite', though its
 * button reads 'Update'.
 */
const ACTIONS: [ConflictAction, string][] = [
  ['skip', 'Skip'],
  ['overwrite', 'Update'],
]

/** Long names often differ only at their end; whole descriptions would hide the other rows. */
const VALUE = 'wrap-anywhere line-clamp-6'

/**
 * The card keeps no state of its own: the action comes in from the import's state, and a click is
 * handed back through onAction.
 */
interface ConflictCardProps {
  row: PlannedRow
  action: ConflictAction
  words: ValueWords
  onAction: (action: ConflictAction) => void
}

function ConflictCard({ row, action, words, onAction }: ConflictCardProps) {
  // Two looks are enough here: whatever isn't a major change gets the warning colours and the
  // 'Minor Changes' badge.
  const isMajor = conflictTypeOf(row) === 'major_changes'
  const changes = shownChanges(row)
  // An empty name in the file falls back to the stored one, so a row that brings just a SKU and a
  // price still has a readable title. The title also names the section for screen readers.
  const title = `Row ${row.shownNumber}: ${row.record.name || row.existing?.name || 'Unknown Product'}`
  // The stored SKU is added in brackets when it isn't spelled as in the file, so that a loose
  // match can be noticed: the file's 42 matched to a stored 0042 shows both.
  return (
    <section
      aria-label={title}
      className={cn(
        'mb-2 rounded-xl border p-3 text-sm',
        isMajor ? 'border-danger-line bg-danger-surface' : 'border-warning-line bg-warning-surface',
      )}
    >
      <div className="flex flex-wrap items-start gap-x-3 gap-y-2">
        <div className="min-w-0 flex-1 basis-56">
          <h4 className="break-words font-medium text-ink">{title}</h4>
          <p className="break-words text-ink-soft">
            {'SKU: '}
            <span className="font-mono text-xs">{row.record.sku}</span>
            {row.existing && row.existing.sku !== row.record.sku && ` (taken for your ${row.existing.sku})`}
          </p>
        </div>
        <Badge tone={isMajor ? 'danger' : 'warning'}>{isMajor ? 'Major Changes' : 'Minor Changes'}</Badge>
        <fieldset className="flex gap-1" aria-label={`What to do with row ${row.shownNumber}`}>
          {ACTIONS.map(([value, label]) => (
            <Button
              key={value}
              size="sm"
              variant={action === value ? 'primary' : 'secondary'}
              aria-pressed={action === value}
              onClick={() => onAction(value)}
            >
              {label}
            </Button>
          ))}
        </fieldset>
      </div>
      <p className="mt-1 break-words text-ink-soft text-xs">{`Changed fields: ${changes.join(', ')}`}</p>
      <table className="mt-2 w-full table-fixed text-left">
        <thead className="text-ink-soft text-xs">
          <tr>
            <th scope="col" className="w-1/4 font-medium">
              <span className="sr-only">Field</span>
            </th>
            <th scope="col" className="font-medium">
              Current:
            </th>
            <th scope="col" className="font-medium">
              New:
            </th>
          </tr>
        </thead>
        <tbody>
          {changes.map((field) => {
            // The value functions return text, so a stock of 0 arrives as '0' and is shown. The
            // placeholder stands in for an empty string alone.
            const empty = field === 'category_id' ? 'No category' : 'N/A'
            return (
              <tr key={field} className="align-top">
                <th scope="row" className="break-words pr-2 font-normal text-ink-soft">
                  {targetLabel(field, words)}:
                </th>
                <td className="pr-2 text-ink-soft">
                  <span className={VALUE}>{currentValue(row, field, words) || empty}</span>
                </td>
                <td className="font-medium text-ink">
                  <span className={VALUE}>{newValue(row, field, words) || empty}</span>
                </td>
              </tr>
            )
          })}
        </tbody>
      </table>
    </section>
  )
}

export function ConflictsStep({ importing, words }: { importing: InventoryImport; words: ValueWords }) {
  const { conflicts, state, setAction, setAllActions } = importing
  // Counts conflicts that would change the field whatever action is chosen, so the notices stay up
  // when the rows are set to skip. With three conflicts of which two change the stock, the title
  // speaks of two quantities.
  const countChangesOf = (field: ImportField) =>
    conflicts.filter((row) => shownChanges(row).includes(field)).length
  const [countedConflicts, renamedConflicts] = [countChangesOf('stock'), countChangesOf('name')]
  // The notice names one example, so the first misplaced row is enough; it is undefined when there
  // is none. The search covers all rows of the import, hence the memo: choosing an action leaves
  // state.rows out of it and doesn't repeat the search.
  const [misplaced] = useMemo(() => misplacedRows(state.rows), [state.rows])
  // The notice on misplaced products replaces the one on changed names, as both speak of names
  // that differ. A conflict without an entry in the actions shows as 'skip', so nothing looks like
  // an update before it was chosen. Actions are looked up by row.number, while the card prints
  // row.shownNumber; the two must not be swapped.
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto">
      <div className="flex items-start gap-2.5">
        <TriangleAlert aria-hidden="true" className="mt-0.5 size-4 shrink-0 text-warning-ink" />
        <div>
          <h3 className="font-medium text-ink">Duplicate Products Found</h3>
          <p className="text-pretty text-ink-soft text-sm">
            {`We found ${conflicts.length} products with SKUs that already exist in your inventory. Please choose how to handle each conflict:`}
          </p>
        </div>
      </div>
      {countedConflicts > 0 && (
        <Notice
          tone="warning"
          title={`${formatCount(countedConflicts, 'stock quantity', 'stock quantities')} would change`}
        >
          The file’s quantities replace today’s and aren’t added to them, as those of a delivery should be.
          Nor does the file know what was sold or delivered after it was saved. Leave out of a count what was
          ordered online and is still in the shop: it is off the stock already. Count what customers took on
          an unpaid invoice of Collections as if it were still there: it leaves the stock once they pay. To
          keep today’s quantities, go back and choose no column for Stock Quantity, nor for Barcode where each
          piece has its own.
        </Notice>
      )}
      {misplaced && (
        <Notice tone="danger" title="These may not be the same products">
          {`"${misplaced.record.name}" has the SKU of your "${misplaced.existing?.name}". If the file only numbers its lines, skip all duplicates: they would get the prices and stock of other products. To change prices, export your products and edit that file.`}
        </Notice>
      )}
      {renamedConflicts > 0 && !misplaced && (
        <Notice
          tone="warning"
          title={`${formatCount(renamedConflicts, 'product name', 'product names')} would change`}
        >
          Shoppers and receipts would show the file’s names. Skip the rows that mean other products. To keep
          your names for the same products, go back and choose no column for Product Name. New products need
          it, so leave those out of the file first.
        </Notice>
      )}
      <div className="flex flex-wrap gap-2">
        <Button size="sm" onClick={() => setAllActions('skip')}>
          Skip All Duplicates
        </Button>
        <Button size="sm" onClick={() => setAllActions('overwrite')}>
          Overwrite All Duplicates
        </Button>
      </div>
      <LongList
        items={conflicts}
        label="Products that are there already"
        rowHeight={130}
        // The notices above fill a phone's screen.
        className="min-h-40 max-sm:min-h-80"
      >
        {(row) => (
          <ConflictCard
            row={row}
            words={words}
            action={state.actions.get(row.number) ?? 'skip'}
            onAction={(action) => setAction(row.number, action)}
          />
        )}
      </LongList>
    </div>
  )
}
