import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { withCurrency } from './payout-text'
import { type MarketplacePayout, markPayoutFailed, PAYOUT_KEYS } from './payouts-service'

const schema = z.object({ reason: z.string().trim() })

export function MarkFailedDialog({ payout, onClose }: { payout: MarketplacePayout; onClose: () => void }) {
  const mark = useAppMutation({
    mutationFn: ({ reason }: z.output<typeof schema>) => markPayoutFailed(payout.id, reason),
    invalidates: PAYOUT_KEYS,
    successToast: 'Payout marked failed',
    errorToast: 'Could not mark the payout failed',
    onSuccess: onClose,
  })
  const form = useZodForm({ schema, defaultValues: { reason: '' }, onSubmit: mark.mutateAsync })
  return (
    <FormDialog
      form={form}
      title="Mark payout failed"
      description={`The transfer ${payout.payout_reference} of ${withCurrency(payout.net_payout, payout.currency)} to merchant ${payout.merchant_name} came back. It is due again, and the merchant is told.`}
      submitLabel="Mark failed"
      pendingLabel="Saving…"
      submitDisabled={!form.watch('reason').trim()}
      onClose={onClose}
    >
      <TextField form={form} name="reason" label="Reason" placeholder="The merchant reads this" autoFocus />
    </FormDialog>
  )
}
