/*
 * Builds the form that settles unclear stock counts and turns what is entered into one answer per
 * variant. Questions without barcodes become rows of a table with a number to enter; those with
 * barcodes become lists of units to tick. Both kinds share one form whose rows match the questions
 * by position, so the questions must keep their order while the dialog is open. Saving validates
 * the rows and passes a map of answers to onSettle; going back passes null.
 */
import * as z from 'zod'
import { formatCount } from '@/foundation/text/plural'
import { ControlField, NumberField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { addIssues, requiredNumber } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { CheckboxList } from '@/ui/checkbox-list'
import { cn } from '@/ui/cn'
import { moveBetweenLines } from '@/ui/move-between-lines'
import { Table, TableCell, TableHeading } from '@/ui/table'
import type { CountAnswer, CountAnswers, CountQuestion } from './recount'

/**
 * Appears at a unit list that is submitted with nothing ticked while the stock is above 0. With a
 * stock of 0 an empty list is accepted.
 */
const NO_UNITS = 'Tick those that are there. If none is, go back and save a stock of 0 first.'

/**
 * Each row has all three values whatever its question shows. The ones without a field on screen
 * keep their defaults and must still pass validation.
 */
const fields = z.object({
  rows: z.array(
    z.object({
      stock: requiredNumber('Enter a number'),
      held: requiredNumber('Enter a number'),
      units: z.array(z.string()),
    }),
  ),
})
type Entered = z.output<typeof fields>['rows'][number]

/** Saved without a look, it would remove all units. */
const schemaOf = (questions: readonly CountQuestion[]) =>
  fields.superRefine(({ rows }, context) =>
    addIssues(
      context,
      Object.fromEntries(
        questions.map(({ barcodes, stock }, at) => [
          `rows.${at}.units`,
          barcodes !== null && stock > 0 && !rows[at]?.units.length && NO_UNITS,
        ]),
      ),
    ),
  )

/**
 * Units are answered by what is missing: of A, B and C with A and C ticked, B is removed and
 * unit_count is 2. A number is answered less what is held for online orders: 9 on the shelf with 2
 * held gives a stock of 7, and never less than 0. The values the question showed go along with it.
 */
const answerTo = (
  { stock: stock_shown, raises: raises_shown, held: held_shown, barcodes }: CountQuestion,
  { stock, held, units }: Entered,
): CountAnswer =>
  barcodes
    ? { removed_barcodes: barcodes.filter((code) => !units.includes(code)), unit_count: units.length }
    : { stock: Math.max(0, stock - held), stock_shown, raises_shown, held_shown }

interface RecountDialogProps {
  questions: CountQuestion[]
  onSettle: (answers: CountAnswers | null) => void
}

/** Asks what is on the shelf where the system can't tell. */
export function RecountDialog({ questions, onSettle }: RecountDialogProps) {
  // The count starts from what was typed, or from stock plus held if nothing was, as held goods
  // lie on the shelf too: 10 and 2 give 12. Of the barcodes the last `scanned` ones are ticked:
  // with four listed and one scanned, slice(3) leaves the fourth. Slicing from the length also
  // gives an empty list for 0, where slice(-0) would tick them all.
  const form = useZodForm({
    schema: schemaOf(questions),
    defaultValues: {
      rows: questions.map(({ typed, stock, held, barcodes, scanned }) => ({
        stock: typed ?? stock + held,
        held,
        // Which of the others were sold while they were counted by number, only the shelf tells.
        units: barcodes?.slice(barcodes.length - scanned) ?? [],
      })),
    },
    onSubmit: ({ rows }) =>
      onSettle(
        new Map(
          questions.flatMap((question, at) => {
            // A question without a row is left out of the map, and withAnswers then leaves its
            // variant as it was sent.
            const row = rows[at]
            return row ? [[question.variant_id, answerTo(question, row)]] : []
          }),
        ),
      ),
  })
  // The index is taken before filtering, because the field names need the position among all
  // questions. If a barcode question comes first, the first table row is still `rows.1`.
  const countedEntries = [...questions.entries()].filter(([, { barcodes }]) => !barcodes)
  // One held order is enough to show the column for the whole table. Rows with nothing held get an
  // empty cell there and subtract their default of 0.
  const isHeld = countedEntries.some(([, { held }]) => held > 0)
  const scannedEntries = [...questions.entries()].filter(([, { barcodes }]) => barcodes)
  // The notice of changed stock is left out if each row shows the same number as before and has
  // goods held, since the orders alone explain the question. The same number with nothing held
  // still brings it up, as sales and deliveries can cancel out.
  return (
    <FormDialog
      form={form}
      size="lg"
      title="What is on the shelf?"
      submitLabel="Save"
      cancelLabel="Back"
      onClose={() => onSettle(null)}
    >
      {countedEntries.length > 0 && (
        <>
          <p className="text-pretty text-ink-soft text-sm">
            {countedEntries.some(([, { shown, stock, held }]) => shown !== stock || !held) &&
              'The stock has changed while this page was open. Look again and enter what is there now. '}
            {isHeld
              ? 'Some of it was ordered online and is not being packed yet. It is taken off your count; enter 0 there if you have left it out already.'
              : 'Leave out goods that are being packed for online orders.'}
          </p>
          <Table onKeyDown={moveBetweenLines}>
            <thead>
              <tr>
                <TableHeading>Product</TableHeading>
                <TableHeading numeric className={cn(isHeld && 'max-sm:hidden')}>
                  Before
                </TableHeading>
                <TableHeading numeric>Stock now</TableHeading>
                <TableHeading>On the shelf</TableHeading>
                {isHeld && <TableHeading>Ordered online</TableHeading>}
              </tr>
            </thead>
            <tbody>
              {countedEntries.map(([at, { variant_id: id, name, shown, stock, held }]) => (
                <tr key={id}>
                  <TableCell>{name}</TableCell>
                  <TableCell numeric className={cn(isHeld && 'max-sm:hidden')}>
                    {shown}
                  </TableCell>
                  <TableCell numeric>{stock}</TableCell>
                  <TableCell className="w-32">
                    <NumberField
                      form={form}
                      name={`rows.${at}.stock`}
                      label={`On the shelf: ${name}`}
                      hideLabel
                      min={0}
                    />
                  </TableCell>
                  {isHeld && (
                    <TableCell className="w-24">
                      {held > 0 && (
                        <NumberField
                          form={form}
                          name={`rows.${at}.held`}
                          label={`Ordered online: ${name}`}
                          hideLabel
                          min={0}
                        />
                      )}
                    </TableCell>
                  )}
                </tr>
              ))}
            </tbody>
          </Table>
        </>
      )}
      {scannedEntries.map(([at, { variant_id: id, name, stock, barcodes }]) => (
        <ControlField
          key={id}
          form={form}
          name={`rows.${at}.units`}
          label={`Which units of ${name} are there?`}
          hint={`The stock is ${stock}, but ${formatCount(barcodes?.length ?? 0, 'barcode is', 'barcodes are')} listed. Those that you don't tick are removed.`}
        >
          {(control) => (
            <CheckboxList
              {...control}
              options={(barcodes ?? []).map((code) => ({ value: code, label: code }))}
            />
          )}
        </ControlField>
      ))}
    </FormDialog>
  )
}
