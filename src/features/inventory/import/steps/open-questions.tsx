/*
 * Asks for what can't be read from the file itself: the decimal mark, the order of day and month,
 * a category, and a starting stock. Each question appears when the file gives cause for it, and
 * the whole block is absent when none does. Answers go to the import through answer and come back
 * as fields of file, while the gaps are worked out from the file's headers and rows without those
 * answers, so a question stays on screen after it is answered.
 */
import { useMemo } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { formatCount } from '@/foundation/text/plural'
import { parseLooseNumber } from '@/services/products/files/loose-number'
import { isoDate } from '@/services/products/sale-period'
import { Field } from '@/ui/field'
import { NumberInput } from '@/ui/number-input'
import { Select } from '@/ui/select'
import type { NamedCategory } from '../columns/category-names'
import { numbersOf } from '../columns/number-columns'
import { unclearSaleDate } from '../columns/sale-dates'
import { missingValues } from '../missing-values'
import type { InventoryImport } from '../use-inventory-import'

/**
 * Kept outside the component so that headers and rows are the same arrays at each render; new ones
 * would make the memo on the gaps run every time.
 */
const NO_FILE = { headers: [], rows: [] }
const NAMES_SHOWN = 4
const ONLY_CHANGES =
  'Leave this open to change only products that you have. If the file lists others too, choose its barcodes for SKU.'

interface OpenQuestionsProps {
  importing: InventoryImport
  categories: readonly NamedCategory[]
}

/** What the file leaves open, asked once for all its rows. */
export function OpenQuestions({ importing, categories }: OpenQuestionsProps) {
  const { file, mappings } = importing.state
  const unclear = useMemo(() => file && numbersOf(file, mappings).unclear, [file, mappings])
  const unclearDate = useMemo(() => file && unclearSaleDate(file, mappings), [file, mappings])
  // Answers are stored on the file object, so the memo below depends on its headers and rows and
  // not on the object.
  const { headers, rows } = file ?? NO_FILE
  // Not again for each key of an answer.
  const gaps = useMemo(
    () => missingValues({ headers, rows, filename: '' }, mappings, categories),
    [headers, rows, mappings, categories],
  )
  // Has to stay below the hooks, as React needs the same hooks in the same order at each render.
  if (!file) return null
  // The user chooses between results and not between marks: '1.234' is 1.234 if the point starts
  // the decimals, and 1234 if the comma does.
  const marks = (['.', ','] as const).map((mark) => ({
    value: mark,
    label: `${parseLooseNumber(unclear, mark)} (decimals after a ${mark === '.' ? 'point' : 'comma'})`,
  }))
  // Both readings are written out as dates, so 03/04 can be told apart as 3 April or 4 March.
  const orders = (['day', 'month'] as const).map((order) => ({
    value: order,
    label: formatStoreDate(isoDate(unclearDate ?? '', order)),
  }))
  // Goes by the sample value, so a field whose column has no sample counts as without, like one
  // that has no column.
  const isWithout = (target: string) =>
    !mappings.some(({ targetField, sampleValue }) => targetField === target && sampleValue)
  const counts = mappings.find((one) => one.targetField === 'stock' && !one.sourceField)?.candidates
  // A blank entry stands for products without a category. It is enough to raise the question, but
  // it isn't a name to list. With 6 names the hint shows 4 ' and 2 more'.
  const names = gaps.categories.filter(Boolean)
  const remainder = names.length > NAMES_SHOWN ? ` and ${names.length - NAMES_SHOWN} more` : ''
  if (!unclear && !unclearDate && gaps.categories.length === 0 && gaps.uncounted === 0) return null
  // Category and stock are required when the file has nothing for them; otherwise they may stay
  // open. An empty category becomes undefined with '||', but the stock uses '??' because 0 is a
  // valid answer that must be kept.
  return (
    <div className="grid gap-x-6 gap-y-4 sm:grid-cols-2">
      {unclear && (
        <Field
          label={`What does "${unclear}" mean?`}
          required
          hint="The file has numbers that can be read in two ways. The answer counts for all of them."
        >
          <Select
            options={marks}
            placeholder="-- Select --"
            value={file.decimalMark ?? ''}
            onValueChange={(mark) => importing.answer({ decimalMark: mark === ',' ? ',' : '.' })}
          />
        </Field>
      )}
      {unclearDate && (
        <Field
          label={`Which day is "${unclearDate}"?`}
          required
          hint="Sale prices count between the file's dates, which can be read in two ways."
        >
          <Select
            options={orders}
            placeholder="-- Select --"
            value={file.dateOrder ?? ''}
            onValueChange={(order) => importing.answer({ dateOrder: order === 'day' ? 'day' : 'month' })}
          />
        </Field>
      )}
      {gaps.categories.length > 0 && (
        <Field
          label="Category for products without one"
          required={isWithout('category_id')}
          hint={
            names.length > 0
              ? `Your store lacks some of the file's: ${names.slice(0, NAMES_SHOWN).join(', ')}${remainder}. Those names become subcategories.`
              : isWithout('category_id')
                ? `The file names none, and new products need one. ${isWithout('stock') ? ONLY_CHANGES : 'Leave this open if you have them all.'}`
                : 'The file names none for some products.'
          }
        >
          <Select
            options={[
              {
                value: '',
                label: isWithout('category_id') ? '-- Select --' : '-- Leave these products out --',
              },
              ...categories.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            value={file.category ?? ''}
            onValueChange={(category) => importing.answer({ category: category || undefined })}
          />
        </Field>
      )}
      {gaps.uncounted > 0 && (
        <Field
          label="Starting stock of products without a count"
          required={isWithout('stock')}
          hint={
            counts
              ? 'The file has several counts. Choose the right one for Stock Quantity below, or write one number for all products here.'
              : `${formatCount(gaps.uncounted, 'row has', 'rows have')} none${isWithout('stock') ? '' : ', or less than 0'}. Tills sell only what is in stock: write 0 if you count before you sell.${isWithout('stock') && !isWithout('category_id') ? ` ${ONLY_CHANGES}` : ''}`
          }
        >
          <NumberInput
            min={0}
            value={file.stock ?? null}
            onValueChange={(stock) => importing.answer({ stock: stock ?? undefined })}
          />
        </Field>
      )}
    </div>
  )
}
