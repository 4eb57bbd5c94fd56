import { Plus, Sparkles, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { keepEnter } from '@/shared/forms/keep-enter'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { Notice } from '@/ui/notice'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import {
  countCombinations,
  generateVariants,
  MOST_VARIANTS,
  newAxisId,
  type OptionAxisRow,
  usableAxes,
  variantNames,
} from './option-axes'
import type { VariantRow } from './variant-rows'

export interface OptionAxesPanelProps {
  variants: readonly VariantRow[]
  onGenerate: (rows: VariantRow[]) => void
}

const emptyAxis = (): OptionAxisRow => ({ id: newAxisId(), name: '', values: '' })

/** Makes a variant of every combination of options such as colour and size. */
export function OptionAxesPanel({ variants, onGenerate }: OptionAxesPanelProps) {
  const [axisRows, setAxisRows] = useState(() => [emptyAxis()])
  const { confirm, dialog } = useConfirmDialog()
  const axes = usableAxes(axisRows)
  const count = countCombinations(axes)
  const isTooMany = count > MOST_VARIANTS
  const { dropped } = isTooMany || count === 0 ? { dropped: [] } : generateVariants(variants, axes)

  const change = (id: string, changes: Partial<OptionAxisRow>) =>
    setAxisRows((now) => now.map((row) => (row.id === id ? { ...row, ...changes } : row)))

  async function generate() {
    if (dropped.length > 0) {
      const agreed = await confirm({
        title: `Regenerating will remove ${dropped.length} variant(s) that already have data (${variantNames(dropped)}).`,
        message: 'Variants matching the new axes keep their data.',
        confirmLabel: 'Regenerate',
        tone: 'danger',
      })
      if (!agreed) return
    }
    onGenerate(generateVariants(variants, axes).rows)
  }

  return (
    <section aria-label="Option axes" className="flex flex-col gap-3 rounded-xl border border-line p-4">
      <div>
        <h3 className="font-semibold text-ink text-sm">Option axes</h3>
        <p className="text-ink-soft text-sm">
          Define options (e.g. Color: Red, Blue · Size: S, M, L), then generate every combination.
        </p>
      </div>
      {axisRows.map(({ id, name, values }, at) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: it listens to what is typed into the fields.
        <div
          key={id}
          className="flex gap-2 max-sm:flex-wrap"
          // The product is not done when its options are.
          onKeyDown={keepEnter}
        >
          <Input
            aria-label={`Option ${at + 1}`}
            value={name}
            placeholder="Option (e.g. Color)"
            onValueChange={(text) => change(id, { name: text })}
            className="max-sm:flex-1 sm:w-56"
          />
          <Input
            aria-label={`Values of option ${at + 1}`}
            value={values}
            placeholder="Values, comma-separated (e.g. Red, Blue, Green)"
            onValueChange={(text) => change(id, { values: text })}
            className="max-sm:order-last sm:flex-1"
          />
          <IconButton
            label="Remove option"
            icon={<Trash2 />}
            disabled={axisRows.length === 1}
            onClick={() => setAxisRows((now) => now.filter((row) => row.id !== id))}
          />
        </div>
      ))}
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <Button
          size="sm"
          icon={<Plus />}
          onClick={() => setAxisRows((now) => [...now, emptyAxis()])}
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
      {dropped.length > 0 && (
        <Notice tone="warning">
          {`Regenerating will drop ${dropped.length} populated variant(s) that don't match the new axes. You'll be asked to confirm.`}
        </Notice>
      )}
      {dialog}
    </section>
  )
}
