/*
 * Turns options with comma-separated values into variant rows. While somebody types, `preview`
 * counts the combinations and the rows with data that would be lost, which decides whether the
 * button works and which notice shows. Pressing the button reads the form again, asks first if
 * data would go, and hands the new rows to `onGenerate`. The panel leaves writing the variants to
 * that callback.
 */
import { Plus, Sparkles, Trash2 } from 'lucide-react'
import { useFieldArray, useWatch } from 'react-hook-form'
import { formatCount } from '@/foundation/text/plural'
import { TextField } from '@/shared/forms/fields'
import { keepEnter } from '@/shared/forms/keep-enter'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { countCombinations, generateVariants, MOST_VARIANTS, usableAxes, variantNames } from './option-axes'
import { blankOption, type OptionRow, type VariantRow, type VariantsForm } from './variants-form'

/**
 * `onGenerate` gets the whole new list, reused rows included. A row of the form that matches no
 * combination is missing from it.
 */
export interface OptionAxesPanelProps {
  form: VariantsForm
  onGenerate: (rows: VariantRow[]) => void
}

/**
 * Recomputed when the options or variants change. Color with "Red, Blue" and Size with "S, M, L"
 * give a count of 6. An option without a name or a value is ignored, and with no usable one the
 * count is 0.
 */
function preview([options, variants]: [readonly OptionRow[], readonly VariantRow[]]) {
  const axes = usableAxes(options)
  const count = countCombinations(axes)
  const isTooMany = count > MOST_VARIANTS
  // The count comes first because it is cheap: three options of 100 values each would build
  // 1,000,000 rows here. Without usable options no row can match, so each one with data would be
  // reported as dropped although nothing can be generated.
  const droppedVariants = isTooMany || count === 0 ? [] : generateVariants(variants, axes).dropped
  return { count, isTooMany, dropped: droppedVariants.length }
}

/** Generates a variant for every combination of options such as colour and size. */
export function OptionAxesPanel({ form, onGenerate }: OptionAxesPanelProps) {
  const { control, getValues, setValue, clearErrors } = form
  // The `id` of each field stays with its row and serves as the React key, so removing an option
  // in the middle does not mix up the inputs below it. The name and values are registered by
  // position.
  const { fields, append, remove } = useFieldArray({ control, name: 'options' })
  const { confirm, dialog } = useConfirmDialog()
  // `compute` re-renders the panel only when the outcome changes, not with every key typed into a variant.
  const { count, isTooMany, dropped } = useWatch({ control, name: ['options', 'variants'], compute: preview })

  async function generate() {
    clearErrors('options')
    for (const [at, { values }] of getValues('options').entries()) {
      // Stores the text of the values as it stood when the button was pressed, apart from the text
      // that can still be edited.
      setValue(`options.${at}.generated`, values)
    }
    const axes = usableAxes(getValues('options'))
    // The question needs the rows themselves for their names, while `preview` returns only how
    // many there are.
    const droppedVariants = generateVariants(getValues('variants'), axes).dropped
    if (droppedVariants.length > 0) {
      const isConfirmed = await confirm({
        title: `Regenerating will remove ${droppedVariants.length} variant(s) that already have data (${variantNames(droppedVariants)}).`,
        message:
          'Variants matching the new axes keep their data. For the others enter all of it again, barcodes included, or the till no longer finds them. To keep it, cancel and press Add Variant instead.',
        confirmLabel: 'Regenerate',
        tone: 'danger',
        undo: 'Nothing is deleted before you save the product.',
      })
      // Cancelling leaves the variants untouched, since `onGenerate` has not been called yet.
      if (!isConfirmed) return
    }
    // The variants are read once more because the confirmation was awaited: values that changed in
    // the meantime are carried over instead of being replaced by older ones.
    onGenerate(generateVariants(getValues('variants'), axes).rows)
  }

  // Exactly `MOST_VARIANTS` can still be generated; one more disables the button. The two notices
  // never show together, as `preview` reports no dropped rows above the limit.
  return (
    <section aria-label="Option axes" className="flex flex-col gap-3 rounded-xl border border-line p-4">
      <div>
        <h3 className="font-semibold text-ink text-sm">Option axes</h3>
        <p className="text-ink-soft text-sm">
          Define options (e.g. Color: Red, Blue · Size: S, M, L), then generate every combination.
        </p>
      </div>
      {fields.map(({ id }, at) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: it listens to what is typed into the fields.
        <div
          key={id}
          className="flex gap-2 max-sm:flex-wrap"
          // Enter would submit the product.
          onKeyDown={keepEnter}
        >
          <TextField
            form={form}
            name={`options.${at}.name`}
            label={`Option ${at + 1}`}
            hideLabel
            placeholder="Option (e.g. Color)"
            className="max-sm:flex-1 sm:w-56"
          />
          <TextField
            form={form}
            name={`options.${at}.values`}
            label={`Values of option ${at + 1}`}
            hideLabel
            placeholder="Values, comma-separated (e.g. Red, Blue, Green)"
            className="max-sm:order-last max-sm:w-full sm:flex-1"
          />
          <IconButton
            label="Remove option"
            icon={<Trash2 />}
            disabled={fields.length === 1}
            onClick={() => remove(at)}
          />
        </div>
      ))}
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <Button
          size="sm"
          icon={<Plus />}
          onClick={() => append(blankOption(), { shouldFocus: false })}
          className="mr-auto"
        >
          Add option
        </Button>
        {count > 0 && (
          <p role="status" className="text-ink-soft text-sm tabular-nums">
            {`${formatCount(count, 'variant')} will be generated`}
          </p>
        )}
        <Button size="sm" icon={<Sparkles />} disabled={count === 0 || isTooMany} onClick={generate}>
          Generate variants
        </Button>
      </div>
      {isTooMany && (
        <Notice tone="warning">
          {`A product takes up to ${MOST_VARIANTS} variants. Use fewer options or values, or split it into several products.`}
        </Notice>
      )}
      {dropped > 0 && (
        <Notice tone="warning">
          {`Regenerating will drop ${dropped} populated variant(s) that don't match the new axes. You'll be asked to confirm.`}
        </Notice>
      )}
      {dialog}
    </section>
  )
}
