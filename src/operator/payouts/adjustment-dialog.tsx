/*
 * Records a manual change to what a merchant is paid. Choosing the merchant fills in their
 * currency and loads their earlier adjustments, the first of which is shown as a reminder. Saving
 * sends the typed values together with an id made beforehand and the number of earlier adjustments
 * the operator has seen. The id, the form and the queries live in the component, above the check
 * for open, so they outlast closing.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDate } from '@/foundation/locale/dates'
import { formatAmount } from '@/foundation/money/format-amount'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { asSentence } from '@/foundation/text/words'
import { NumberField, SearchableSelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Notice } from '@/ui/notice'
import { useStoreOptions } from '../use-store-options'
import { adjustmentsQuery, createPayoutAdjustment, PAYOUT_KEYS } from './payouts-service'

/**
 * An emptied amount arrives as null and is saved as 0. The texts are trimmed here, which is why
 * the submit button trims as well before it decides whether they are filled in.
 */
const schema = z.object({
  merchant_store_id: z.string().trim(),
  net_payout: z
    .number()
    .nullable()
    .transform((typed) => typed ?? 0),
  currency: z.string().trim(),
  reason: z.string().trim(),
})

const BLANK = { merchant_store_id: '', net_payout: 0, currency: 'KES', reason: '' }

/** Stays mounted while it is closed, so that the next opening shows what was typed. */
export function AdjustmentDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { options, choices, isLoading } = useStoreOptions()
  // Names the adjustment before it is sent. Trying again after a lost response sends the same id,
  // which the service records once.
  const [id, setId] = useState(newId)
  const zone = useStoreTimezone()
  // The function runs on submit, so it may use earlier, which is declared further down. The count
  // in seen lets the service refuse if a colleague has recorded an adjustment in the meantime.
  const adjust = useAppMutation({
    mutationFn: (typed: z.output<typeof schema>) =>
      createPayoutAdjustment({ id, ...typed, seen: earlier.data?.length }),
    invalidates: PAYOUT_KEYS,
    successToast: 'Adjustment recorded',
    errorToast: 'Adjustment failed',
  })
  const form = useZodForm({ schema, defaultValues: BLANK, onSubmit: save })
  // Watched, not just read, so that choosing a merchant renders again and loads their adjustments.
  const required = form.watch(['merchant_store_id', 'reason'])
  const earlier = useQuery(adjustmentsQuery(open ? required[0] : ''))
  const [last] = earlier.data ?? []

  async function save(typed: z.output<typeof schema>): Promise<void> {
    // If this fails, the lines below are skipped: the dialog stays open with its text and its id,
    // ready for another try. After a success a new id is needed, or the next adjustment would pass
    // for this one.
    await adjust.mutateAsync(typed)
    setId(newId())
    form.reset(BLANK)
    onClose()
  }

  // Has to stay below the hooks, which must run in the same order on every render.
  if (!open) return null
  return (
    <FormDialog
      form={form}
      title="Record a payout adjustment"
      description="Use a negative amount for a clawback or correction."
      submitLabel="Save adjustment"
      pendingLabel="Saving…"
      submitDisabled={required.some((text) => !text.trim()) || earlier.isLoading}
      guarded={false}
      onClose={onClose}
    >
      <SearchableSelectField
        form={form}
        name="merchant_store_id"
        required
        label="Merchant"
        placeholder="Select merchant…"
        searchPlaceholder="Search merchants…"
        options={choices}
        loading={isLoading}
        onValueChange={(id) => {
          // The currency stays editable, but the service refuses one in which the merchant isn't
          // paid.
          const merchant = options.find((one) => one.id === id)
          if (merchant) form.setValue('currency', merchant.currency)
        }}
      />
      {last && (
        <Notice>
          {asSentence(
            `The last adjustment of this merchant was ${formatAmount(last.net_payout, last.currency)} on ${formatStoreDate(last.created_at, zone)}: ${last.notes}`,
          )}
        </Notice>
      )}
      <div className="grid grid-cols-2 gap-4">
        <NumberField form={form} name="net_payout" label="Net amount" digits={2} step={0.01} signed />
        <TextField
          form={form}
          name="currency"
          label="Currency"
          onValueChange={(code) => form.setValue('currency', code.toUpperCase())}
        />
      </div>
      <TextareaField form={form} name="reason" required label="Reason" rows={2} />
    </FormDialog>
  )
}
