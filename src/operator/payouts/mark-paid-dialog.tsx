import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { withCurrency } from './payout-text'
import { type MarketplacePayout, markPayoutPaid, PAYOUT_KEYS } from './payouts-service'

const schema = z.object({ reference: z.string().trim() })

export function MarkPaidDialog({ payout, onClose }: { payout: MarketplacePayout; onClose: () => void }) {
  const mark = useAppMutation({
    mutationFn: ({ reference }: z.output<typeof schema>) => markPayoutPaid(payout.id, reference),
    invalidates: PAYOUT_KEYS,
    successToast: 'Payout marked paid',
    errorToast: 'Mark paid failed',
    onSuccess: onClose,
  })
  const form = useZodForm({ schema, defaultValues: { reference: '' }, onSubmit: mark.mutateAsync })
  return (
    <FormDialog
      form={form}
      title="Mark payout paid"
      description={`Net ${withCurrency(payout.net_payout, payout.currency)} to merchant ${payout.merchant_name}.`}
      submitLabel="Mark paid"
      pendingLabel="Saving…"
      submitDisabled={!form.watch('reference').trim()}
      guarded={form.isSubmitting}
      onClose={() => form.isSubmitting || onClose()}
    >
      <TextField
        form={form}
        name="reference"
        label="Payment reference"
        placeholder="Visible in audit log"
        autoFocus
      />
    </FormDialog>
  )
}
