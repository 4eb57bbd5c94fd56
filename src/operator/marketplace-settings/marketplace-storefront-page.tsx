/*
 * Lets an operator edit two texts of the deployment branding, the storefront tagline and the
 * support email. The page runs the branding query, and QueryState shows a skeleton or an error
 * title until the form can mount with the loaded record as its props. On submit, the entered
 * values and the loaded ones go through editedFields into the shared save mutation.
 */
import { useQuery } from '@tanstack/react-query'
import * as z from 'zod'
import type { DeploymentBranding } from '@/foundation/deployment/use-deployment-config'
import { editedFields } from '@/shared/forms/edited-fields'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { SaveBar } from '@/shared/forms/save-bar'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Card } from '@/ui/card'
import { FormSkeleton } from '@/ui/form-skeleton'
import { PageHeader } from '@/ui/page-header'
import { brandingQuery } from './branding-service'
import { useSaveBranding } from './use-save-branding'

const schema = z.object({ storefront_tagline: z.string(), support_email: z.string() })

/**
 * Either text may be absent from the branding. The '' default then serves both as the field's
 * value and as the baseline given to editedFields, so an untouched absent tagline compares '' with
 * ''.
 */
function StorefrontForm({ storefront_tagline = '', support_email = '' }: DeploymentBranding) {
  const save = useSaveBranding('Storefront settings saved')
  const form = useZodForm({
    schema,
    values: { storefront_tagline, support_email },
    onSubmit: (values) => save.mutateAsync(editedFields(values, { storefront_tagline, support_email })),
  })
  return (
    <Card>
      <Form form={form} className="flex flex-col gap-4">
        <TextField form={form} name="storefront_tagline" label="Tagline" />
        <TextField form={form} name="support_email" label="Support email" type="email" />
        <SaveBar form={form} label="Save" />
      </Form>
    </Card>
  )
}

export default function MarketplaceStorefrontPage() {
  return (
    <div className="flex max-w-3xl flex-col gap-4">
      <PageHeader title="Marketplace Storefront" description="Public-facing storefront configuration" />
      <QueryState
        query={useQuery(brandingQuery)}
        loading={<FormSkeleton fields={2} />}
        errorTitle="Failed to load storefront settings"
      >
        {(branding) => <StorefrontForm {...branding} />}
      </QueryState>
    </div>
  )
}
