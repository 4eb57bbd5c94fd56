import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { callAgencyManage } from '@/services/agencies/agency-service'
import { PasswordField, SearchableSelectField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { formPart, useZodForm } from '@/shared/forms/use-zod-form'
import { CURRENCY_OPTIONS } from '@/shared/options/currency-options'
import { YourNameField } from '@/shared/sign-in/account-fields'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { InvitationCard, PASSWORD_HINT, useInvitation } from './invitation-card'

const MISSING = 'Please fill in every field.'

const schema = z.object({
  name: z.string(),
  email: requiredText(MISSING),
  password: z.string().min(1, MISSING),
  store_name: requiredText(MISSING),
  currency: requiredText(MISSING),
})

export default function AcceptClientInvitePage() {
  const { token, brandName } = useInvitation()
  const accept = useAppMutation({
    mutationFn: (values: z.output<typeof schema>) =>
      callAgencyManage('accept', { token, ...values, business_type: 'retail' }),
    errorToast: false,
  })
  const form = useZodForm({
    schema,
    defaultValues: { name: '', email: '', password: '', store_name: '', currency: 'USD' },
    onSubmit: accept.mutateAsync,
  })
  return (
    <InvitationCard
      eyebrow="Agency invitation"
      title={`Join ${brandName}`}
      subtitle="Set up your account and store to get started."
      done={accept.isSuccess && `Your store is ready. You can now sign in to ${brandName}.`}
    >
      <Form form={form} className="gap-5">
        {accept.error && <AuthNotice>{getErrorMessage(accept.error, 'Something went wrong.')}</AuthNotice>}
        <YourNameField form={formPart(form)} placeholder="Jane Doe" />
        <TextField
          form={form}
          name="email"
          label="Email"
          size="lg"
          type="email"
          autoComplete="email"
          placeholder="jane@example.com"
        />
        <PasswordField
          form={form}
          name="password"
          label="Password"
          autoComplete="new-password"
          placeholder="Create a password"
          hint={PASSWORD_HINT}
        />
        <TextField
          form={form}
          name="store_name"
          label="Store name"
          size="lg"
          autoComplete="organization"
          placeholder="My Store"
        />
        <SearchableSelectField
          form={form}
          name="currency"
          label="Store currency"
          size="lg"
          hint="Your prices and books are in it. You can add more currencies later."
          options={CURRENCY_OPTIONS}
          searchPlaceholder="Search currencies…"
        />
        <AuthButton loading={accept.isPending}>Create my store</AuthButton>
      </Form>
    </InvitationCard>
  )
}
