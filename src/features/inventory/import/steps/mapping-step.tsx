/*
 * Shows one select per product field, where the user picks the column of the file that fills it.
 * Choices go to the import through mapColumn, and the mappings, issues and questions shown here
 * are read back from its state. Questions about the file's content come first, then the issues,
 * then the fields with hints on what was guessed or is still unclear. Nothing is kept locally.
 */
import { CircleAlert, TriangleAlert } from 'lucide-react'
import { useMemo } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { Field } from '@/ui/field'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import type { NamedCategory } from '../columns/category-names'
import { isBlocking, mappingWarnings } from '../columns/column-mapping'
import type { InventoryImport } from '../use-inventory-import'
import { OpenQuestions } from './open-questions'

/**
 * Further issues are summed up in one line: 8 issues show 5 and '... and 3 more issues'.
 */
const ISSUES_SHOWN = 5

/** Scrolls to the issues, as the button is also at the end of the list. */
const scrollIntoView = (element: HTMLElement | null) => void element?.scrollIntoView({ block: 'nearest' })

/**
 * The ref callback is defined outside the component, so it stays the same function and React calls
 * it when the block appears, not at each render. Issues that change while the block is up don't
 * scroll the page again.
 */
function Issues({ issues }: { issues: InventoryImport['state']['issues'] }) {
  if (issues.length === 0) return null
  // One blocking issue turns the whole notice red. The paragraph on skipped rows appears as soon
  // as one issue doesn't block. Row 0 stands for the mapping itself, so those issues are labelled
  // 'Mapping' and not with a row.
  return (
    <div ref={scrollIntoView}>
      <Notice tone={issues.some(isBlocking) ? 'danger' : 'warning'} title="Validation Issues:">
        {!issues.every(isBlocking) && (
          <p className="mb-1">
            Row-level issues won't stop the import — those rows are skipped and reported, and you can fix them
            with AI on the results screen. Only an unmapped required column blocks importing.
          </p>
        )}
        <ul className="flex flex-col gap-1">
          {issues.slice(0, ISSUES_SHOWN).map(({ row, field, message, severity }) => (
            <li
              key={`${row} ${field} ${message}`}
              className="flex gap-2 [&>svg]:mt-0.5 [&>svg]:size-4 [&>svg]:shrink-0"
            >
              {severity === 'error' ? (
                <CircleAlert aria-label="Error" className="text-danger" />
              ) : (
                <TriangleAlert aria-label="Warning" className="text-warning-ink" />
              )}
              <span className="min-w-0 break-words">{`${row === 0 ? 'Mapping' : `Row ${row}`}: ${message}`}</span>
            </li>
          ))}
        </ul>
        {issues.length > ISSUES_SHOWN && (
          <p className="mt-1">{`... and ${issues.length - ISSUES_SHOWN} more issues`}</p>
        )}
      </Notice>
    </div>
  )
}

/**
 * Shown once a column is chosen for the barcode. A number in the form 6.162E+12 keeps four of its
 * thirteen digits, so the rest can't be recovered from the CSV and the file has to be saved anew.
 */
function BarcodeHelp() {
  return (
    <Notice tone="info" title="Important: Barcode Column Format">
      <p>
        If you're importing from Excel and see errors like{' '}
        <code className="font-mono text-xs">6.162E+12</code>, your Barcode column is formatted as "General"
        instead of "Number".
      </p>
      <p className="mt-1 font-medium text-ink">Fix in Excel:</p>
      <ol className="list-decimal pl-5">
        <li>Select the entire Barcode column</li>
        <li>Right-click → Format Cells</li>
        <li>
          Choose "Number" with <strong className="font-medium text-ink">0 decimal places</strong>
        </li>
        <li>Click OK and save the file</li>
        <li>Re-upload the corrected CSV</li>
      </ol>
    </Notice>
  )
}

interface MappingStepProps {
  importing: InventoryImport
  categories: readonly NamedCategory[]
}

export function MappingStep({ importing, categories }: MappingStepProps) {
  const { file, mappings, issues } = importing.state
  // The empty value means no column, so blank headers are left out of the list. The Set drops
  // repeated headers, as a column is chosen by its text: 'SKU', '', 'Price', 'Price' gives the
  // options 'SKU' and 'Price' after the empty one.
  const options = [
    { value: '', label: '-- Select Column --' },
    ...[...new Set(file?.headers.filter(Boolean))].map((header) => ({ value: header, label: header })),
  ]
  const { currencyCode } = useCurrency()
  // The currency is among the dependencies because the warnings are worked out with it. Without a
  // file there are no warnings, which is why they are read with '?.' below.
  const warnings = useMemo(
    () => file && mappingWarnings(file, mappings, currencyCode),
    [file, mappings, currencyCode],
  )
  // A mapping exists for a field even when no column is chosen, so the source has to be checked
  // too.
  const isMapped = (target: string) =>
    mappings.some(({ targetField, sourceField }) => targetField === target && sourceField)
  // The hint depends on how far the field is settled. With a column chosen it shows a sample,
  // whether the match was a guess, and a warning. Without one it explains the candidates, with
  // separate words for a single candidate, which was left for the user to confirm. The remark on
  // supplier's invoices stands alone when there are no candidates.
  return (
    <div className="flex flex-col gap-4">
      <div>
        <h3 className="font-medium text-ink">Map Your Fields</h3>
        <p className="break-words text-ink-soft text-sm">
          {`Map the columns from your file (${file?.filename}) to the corresponding product fields.`}
        </p>
      </div>
      <OpenQuestions importing={importing} categories={categories} />
      <Issues issues={issues} />
      <div className="grid gap-x-6 gap-y-4 sm:grid-cols-2 lg:grid-cols-3">
        {mappings.map(
          ({ targetField, sourceField, label, required, sampleValue, isGuess, invoiced, candidates }) => (
            <Field
              key={targetField}
              label={label}
              required={required}
              hint={
                sourceField ? (
                  <>
                    {sampleValue && <span className="block truncate">{`Sample: ${sampleValue}`}</span>}
                    {isGuess && <span className="block">Guessed from the column's name. Please check.</span>}
                    {warnings?.has(targetField) && (
                      <span className="block text-warning-ink">{warnings.get(targetField)}</span>
                    )}
                  </>
                ) : candidates?.length === 1 ? (
                  `Choose "${candidates[0]}" only if it is what you pay, and not what other businesses pay you.`
                ) : candidates ? (
                  `Choose which is meant: ${candidates.join(', ')}.${invoiced ? " In a supplier's invoice or price list, this may be what you pay." : ''}`
                ) : (
                  invoiced &&
                  `This may be a supplier's invoice or price list. If it lists your stock and selling prices, choose "${invoiced}".`
                )
              }
            >
              <Select
                options={options}
                value={sourceField}
                onValueChange={(header) => importing.mapColumn(targetField, header)}
              />
            </Field>
          ),
        )}
      </div>
      {isMapped('barcode') && <BarcodeHelp />}
      <p className="text-ink-faint text-xs">
        After the import, you can optionally use AI to fix any rows that failed and to generate SEO metadata
        for the products you just imported. Nothing is applied automatically — you review every change first.
      </p>
    </div>
  )
}
