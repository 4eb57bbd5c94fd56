/*
 * Shows a dialog that asks for the product fields a channel reported as missing and saves the
 * answers. The item's errors decide which inputs appear; on submit, only those inputs are trimmed
 * and passed to saveChannelFixes through a store mutation. A successful save refreshes the
 * previews and rejections and closes the dialog, while a submit with nothing filled in shows a
 * toast and writes nothing. An item without both ids gets an explanation and a disabled Save.
 */
import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { type ChannelPreviewItem, channelLabel } from '@/services/integrations/sales-channels'
import { SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { toast } from '@/ui/toast'
import { PREVIEWS_KEY, REJECTIONS_KEY } from '../channels-service'
import { CONDITION_OPTIONS, filledIn, fixFieldsOf, PRODUCT_FIX_FIELDS, SPEC_FIX_FIELDS } from './fix-fields'
import { saveChannelFixes } from './save-channel-fixes'

/**
 * Each field accepts an empty string, because inputs that are not shown still go through this
 * schema with their default values; a minimum length here would block the form over a field the
 * user can't see.
 */
const schema = z.object({
  brand: z.string(),
  description: z.string(),
  image: z.string(),
  condition: z.string(),
  gtin: z.string(),
})

const ofSheet = (label: string) => (
  <>
    {label} <span className="font-normal text-ink-soft text-xs">(specification)</span>
  </>
)

export interface FixTarget {
  item: ChannelPreviewItem
  provider: string
}

export function FixMissingFieldsDialog({ item, provider, onClose }: FixTarget & { onClose: () => void }) {
  const { product_id: productId = '', variant_id: variantId = '' } = item
  const label = channelLabel(provider)
  const isEditable = Boolean(productId && variantId)
  // Empty for an item lacking either id, which hides all inputs and disables Save.
  const fields = isEditable ? fixFieldsOf(item.errors) : []
  const save = useStoreMutation({
    mutationFn: saveChannelFixes,
    invalidates: [PREVIEWS_KEY, REJECTIONS_KEY],
    successToast: 'Product updated',
    errorToast: (error) => ({
      title: 'Could not update product',
      description: getErrorMessage(error, 'Failed to apply the fixes. Please try again.'),
    }),
  })
  const form = useZodForm({
    schema,
    defaultValues: { brand: '', description: '', image: '', condition: 'new', gtin: '' },
    onSubmit: (values) => {
      // Limiting the values to the shown fields keeps the default condition of new from being
      // written when the channel did not ask for a condition.
      const fixes = filledIn(values, fields)
      if (fixes) {
        // Closing waits for success, so after a failed save the dialog keeps what was typed.
        return save.mutateAsync({ productId, variantId, fixes }, { onSuccess: onClose })
      }
      return toast({
        variant: 'destructive',
        title: 'Nothing to save',
        description: 'Fill in at least one field to update this product.',
      })
    },
  })
  // True when each group has a shown field: brand with gtin qualifies, brand with image does not.
  const spansBoth = [PRODUCT_FIX_FIELDS, SPEC_FIX_FIELDS].every((group) =>
    group.some((name) => fields.includes(name)),
  )
  const introduction =
    fields.length > 0
      ? `Fill in the fields ${label} flagged as missing. Brand, description and image update the product directly; condition and GTIN are saved to its specifications.`
      : 'There are no per-product fields to fix here. Any remaining issues are channel-level settings — resolve them on the channel card.'

  return (
    <FormDialog
      form={form}
      title={item.name}
      description={`SKU ${item.sku} · Fix for ${label}`}
      submitLabel="Save"
      submitDisabled={fields.length === 0}
      onClose={onClose}
    >
      <p className="text-ink-soft text-sm">
        {isEditable ? introduction : "This product can't be edited inline."}
      </p>
      {fields.includes('brand') && <TextField form={form} name="brand" label="Brand" />}
      {fields.includes('description') && (
        <TextareaField form={form} name="description" label="Description" rows={3} />
      )}
      {fields.includes('image') && (
        <TextField form={form} name="image" label="Image URL" hint="A public URL to the product image." />
      )}
      {fields.includes('condition') && (
        <SelectField form={form} name="condition" label={ofSheet('Condition')} options={CONDITION_OPTIONS} />
      )}
      {fields.includes('gtin') && (
        <TextField form={form} name="gtin" label={ofSheet('GTIN')} hint="Barcode (UPC/EAN/ISBN)." />
      )}
      {spansBoth && (
        <p className="text-ink-soft text-xs">
          Specification fields are saved against this product's category template.
        </p>
      )}
    </FormDialog>
  )
}
