/*
 * Uploads a store's conversions to Google on demand, with two kinds of upload sharing one ID
 * field. A button writes its kind into the form and then submits it, so both values pass through
 * the same schema to a single mutation.
 */
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { TextField } from '@/shared/forms/fields'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Notice } from '@/ui/notice'
import { toast } from '@/ui/toast'
import { GOOGLE } from './google-platform'

/**
 * jobShape has no visible field and is filled by send. An empty ID is valid here and is caught in
 * onSubmit.
 */
const schema = z.object({ productDestinationId: z.string().trim(), jobShape: z.string() })
/**
 * The keys are sent as jobShape and the values are button labels, so renaming a key changes the
 * request.
 */
const UPLOADS = { click_conversion: 'Upload online conversions', store_sales: 'Upload in-store sales' }

export function ConversionsTab({ connected }: { connected: boolean }) {
  const upload = useStoreMutation({
    mutationFn: (storeId, values: z.infer<typeof schema>) =>
      GOOGLE.call<{ uploaded?: number }>({ storeId, action: 'flush_conversions', ...values }),
    // An answer without a count is reported as 0.
    successToast: ({ uploaded = 0 }) => `Uploaded ${uploaded} conversions`,
    errorToast: 'Upload failed',
  })
  const form = useZodForm({
    schema,
    defaultValues: { productDestinationId: '', jobShape: '' },
    // The schema has already trimmed the ID, so '  ' arrives as '' and gets the toast without a
    // call.
    onSubmit: (values) =>
      values.productDestinationId
        ? upload.mutateAsync(values)
        : toast({ variant: 'destructive', title: 'Enter your conversion action ID first' }),
  })
  function send(jobShape: string) {
    // Must come before submit, which takes the form's current values. In the other order the first
    // click would send an empty jobShape and later clicks the previous choice.
    form.setValue('jobShape', jobShape)
    return form.submit()
  }
  return (
    <Card
      title="Conversion upload"
      description="Your storefront captures the Google click ID at checkout; we upload matched sales so your campaigns get credit — including in-store sales. This works best at volume, so a store with only a few sales a day may not see attribution right away."
    >
      <div className="flex flex-col gap-4">
        {!connected && <Notice tone="warning">Connect Data Manager on the Connection tab first.</Notice>}
        <TextField
          form={form}
          name="productDestinationId"
          label="Conversion action ID"
          placeholder="e.g. 987654321"
          className="max-w-xs"
        />
        <div className="flex flex-wrap gap-2">
          {Object.entries(UPLOADS).map(([jobShape, label]) => (
            <Button key={jobShape} disabled={!connected || upload.isPending} onClick={() => send(jobShape)}>
              {label}
            </Button>
          ))}
        </div>
      </div>
    </Card>
  )
}
