/*
 * Asks for a Klaviyo private API key and passes it to `onSubmit` once the schema accepts it. The
 * saving itself belongs to the parent, and the button stays busy while the form is submitting.
 */
import * as z from 'zod'
import { FieldError } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { CredentialField } from '@/shared/providers/credential-field'
import { Button } from '@/ui/button'

const schema = z.object({ api_key: requiredText('Enter your Klaviyo private API key') })

export function KlaviyoKeyForm({
  onSubmit,
}: {
  onSubmit: (values: { api_key: string }) => Promise<unknown>
}) {
  const form = useZodForm({ schema, defaultValues: { api_key: '' }, onSubmit })
  // This message also steers validation while typing. Before there is one, a change only sets the
  // value. Once it shows, each change validates again, so it can go away as soon as the key is
  // acceptable.
  const error = form.formState.errors.api_key?.message
  return (
    <Form form={form} className="max-w-xl">
      <CredentialField
        type="secret"
        label="Klaviyo Private API Key"
        placeholder="pk_xxxxxxxxxxxxxxxxxxxxxxxx"
        hint="Find this in Klaviyo → Settings → API Keys → Create Private API Key (needs Full access)."
        value={form.watch('api_key')}
        onChange={(key) => form.setValue('api_key', key, { shouldValidate: Boolean(error) })}
      />
      {error && <FieldError>{error}</FieldError>}
      <Button type="submit" variant="primary" className="self-start" busy={form.isSubmitting}>
        {form.isSubmitting ? 'Saving…' : 'Save & connect'}
      </Button>
    </Form>
  )
}
