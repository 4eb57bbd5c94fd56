/*
 * Lets an operator pick an environment and mint a key for it, then shows the key's text once.
 * Submitting the form runs the mutation, whose answer goes into local state, and the notice
 * appears as soon as that state isn't empty. The text lives only in this component, so it is gone
 * when the card unmounts.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { CopyButton } from '@/shared/connect/copy-button'
import { SelectField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Notice } from '@/ui/notice'
import { mintOperatorKey, operatorKeysQuery } from './operator-keys-service'

/**
 * These two values are also the ones offered in `ENVIRONMENTS`; a new environment has to be added
 * to both, or the form would refuse it.
 */
const schema = z.object({ environment: z.enum(['production', 'sandbox']) })

const ENVIRONMENTS = [
  { value: 'production', label: 'Live (production)' },
  { value: 'sandbox', label: 'Test (sandbox)' },
]

export function GenerateKeyCard() {
  // Empty means no key to show. Minting again replaces the earlier key in the notice.
  const [minted, setMinted] = useState('')
  const mint = useAppMutation({
    mutationFn: mintOperatorKey,
    invalidates: [operatorKeysQuery.queryKey],
    successToast: 'Operator key generated',
    errorToast: 'Generate failed',
    // The answer also carries the row's id, which isn't needed here.
    onSuccess: ({ api_key }) => setMinted(api_key),
  })
  // `mutateAsync` returns a promise, so the form can stay in its submitting state until the key
  // has been minted; `mutate` would return at once.
  const form = useZodForm({
    schema,
    defaultValues: { environment: 'production' },
    onSubmit: mint.mutateAsync,
  })
  return (
    <Card
      title="Generate a key"
      description="A read-only publishable key for a storefront of your own. No endpoint accepts one yet, and the built-in storefront needs none."
    >
      <Form form={form} className="flex flex-row flex-wrap items-end gap-3">
        <SelectField
          form={form}
          name="environment"
          label="Environment"
          options={ENVIRONMENTS}
          className="w-52"
        />
        <Button type="submit" variant="primary" busy={form.isSubmitting}>
          {form.isSubmitting ? 'Generating…' : 'Generate operator key'}
        </Button>
      </Form>
      {minted && (
        <Notice tone="warning" title="Save this key now — it won't be shown again." className="mt-4">
          <div className="mt-1 flex items-center gap-3">
            <code className="min-w-0 select-all break-all font-mono">{minted}</code>
            <CopyButton text={minted} failure={['Copy failed', 'Select and copy the key manually.']} />
          </div>
        </Notice>
      )}
    </Card>
  )
}
