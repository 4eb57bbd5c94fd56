/*
 * Lets the user tick the variants that a sheet will be saved to. The selection belongs to the
 * parent: each click builds a new list of ids and passes it up, and the ticks follow when it comes
 * back.
 */
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import type { VariantChoice } from './editor-service'

interface VariantPickerProps {
  productName: string
  variants: VariantChoice[]
  /**
   * May hold an id that isn't among the variants, such as that of an opened variant that is no
   * longer active.
   */
  selected: string[]
  /**
   * Gets the complete new selection, not just the id that changed.
   */
  onChange: (selected: string[]) => void
}

/**
 * A variant whose name is null or empty is labelled by its SKU.
 */
export function VariantPicker({ productName, variants, selected, onChange }: VariantPickerProps) {
  // Counts listed variants, not selected ids, so it can't exceed the total: with v1 and v2 listed
  // and v1 and v9 selected it shows 1 of 2. Select All then replaces the selection with v1 and v2,
  // which drops v9.
  const count = variants.filter(({ id }) => selected.includes(id)).length
  return (
    <section className="flex flex-col gap-2 border-line-soft border-t pt-4 text-sm">
      <h3 className="font-semibold text-ink">Apply to Product Variants</h3>
      <p className="text-ink-soft">
        Choose which variants of {productName} should receive these specifications:
      </p>
      <div className="flex flex-wrap items-center gap-1">
        <p className="mr-auto font-medium text-ink">
          Select Variants ({count} of {variants.length})
        </p>
        <Button
          size="sm"
          variant="ghost"
          disabled={count === variants.length}
          onClick={() => onChange(variants.map(({ id }) => id))}
        >
          Select All
        </Button>
        <Button size="sm" variant="ghost" disabled={selected.length === 0} onClick={() => onChange([])}>
          Clear All
        </Button>
      </div>
      {selected.length === 0 && <p className="text-danger-ink">Choose at least one variant to save.</p>}
      <div className="grid gap-2 sm:grid-cols-2">
        {variants.map(({ id, name, sku, is_default }) => (
          <Checkbox
            key={id}
            className="w-full rounded-lg border border-line p-3 has-checked:border-brand-600"
            checked={selected.includes(id)}
            onCheckedChange={(checked) =>
              onChange(checked ? [...selected, id] : selected.filter((other) => other !== id))
            }
            label={
              <>
                {name || `Variant ${sku}`} {is_default && <Badge>Default</Badge>}
              </>
            }
            hint={`SKU: ${sku}`}
          />
        ))}
      </div>
    </section>
  )
}
