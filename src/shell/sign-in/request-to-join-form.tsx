import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { looksLikeEmail } from '@/foundation/text/email'
import { submitMerchantApplication } from '@/services/provisioning/merchant-applications'
import { TextareaField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { AuthNotice } from '@/shared/sign-in/auth-notice'

const schema = z.object({
  applicant_name: requiredText('Your name is required'),
  applicant_email: requiredText('Email is required').refine(looksLikeEmail, 'Invalid email address'),
  business_name: requiredText('Business name is required'),
  website: optionalText(),
  description: optionalText(),
})

type JoinRequest = z.output<typeof schema>

const sendRequest = ({ website, description, ...applicant }: JoinRequest & { id: string }) =>
  submitMerchantApplication({
    ...applicant,
    field_values: { ...(description && { description }), ...(website && { website }) },
  })

function Received({ applicant_name, applicant_email }: JoinRequest) {
  return (
    <AuthLayout
      width={520}
      title="Request received"
      subtitle={
        <>
          {`Thanks, ${applicant_name}. We've received your request to join the marketplace. The team will review it and reach out at `}
          <strong className="wrap-anywhere font-medium text-ink">{applicant_email}</strong>.
        </>
      }
      documentTitle="Request received · Merovant"
      footer={<AuthLink to="/login">Back to sign in</AuthLink>}
    >
      <AuthNotice tone="success">We'll be in touch once the team has reviewed your request.</AuthNotice>
    </AuthLayout>
  )
}

/** Replaces registration on deployments where operators approve each merchant. */
export function RequestToJoinForm() {
  const retry = useRetryKey()
  // The failure is shown above the fields, not in a toast.
  const request = useAppMutation({ mutationFn: sendRequest, errorToast: false })
  const form = useZodForm({
    schema,
    defaultValues: {
      applicant_name: '',
      applicant_email: '',
      business_name: '',
      website: '',
      description: '',
    },
    onSubmit: (values) => request.mutateAsync({ ...values, id: retry.keyFor(JSON.stringify(values)) }),
  })

  if (request.isSuccess) return <Received {...request.variables} />
  return (
    <AuthLayout
      width={520}
      title="Request to join"
      subtitle="Tell us about your business and we'll be in touch."
      documentTitle="Request to join · Merovant"
      footer={
        <>
          Already approved? <AuthLink to="/login">Sign in</AuthLink>
        </>
      }
    >
      <Form form={form} className="gap-5">
        {request.isError && (
          <AuthNotice>
            {getErrorMessage(request.error, 'Could not submit your request. Please try again.')}
          </AuthNotice>
        )}
        <TextField
          form={form}
          name="applicant_name"
          label="Your name"
          size="lg"
          autoComplete="name"
          placeholder="Enter your full name"
        />
        <TextField
          form={form}
          name="applicant_email"
          label="Email"
          type="email"
          size="lg"
          autoComplete="email"
          placeholder="you@yourbusiness.com"
        />
        <TextField
          form={form}
          name="business_name"
          label="Business name"
          size="lg"
          autoComplete="organization"
          placeholder="Enter your business name"
        />
        <TextField
          form={form}
          name="website"
          label="Website (optional)"
          type="url"
          size="lg"
          autoComplete="url"
          placeholder="https://"
        />
        <TextareaField
          form={form}
          name="description"
          label="Tell us about your business (optional)"
          rows={3}
          inputClassName="px-3.5 py-3 text-base"
          placeholder="What do you sell? Where are you based?"
        />
        <AuthButton loading={form.isSubmitting}>
          {form.isSubmitting ? 'Submitting…' : 'Submit request'}
        </AuthButton>
      </Form>
    </AuthLayout>
  )
}
