import { type FormEvent, useState } from 'react'
import { submitMerchantApplication } from '@/services/provisioning/merchant-applications'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { showErrors } from '@/shared/sign-in/show-errors'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Textarea } from '@/ui/textarea'

const EMPTY = {
  applicant_name: '',
  applicant_email: '',
  business_name: '',
  business_website: '',
  business_description: '',
}

type Request = typeof EMPTY
type Errors = Partial<Record<keyof Request, string>>

function check({ applicant_name, applicant_email, business_name }: Request): Errors {
  const errors: Errors = {}
  if (!applicant_name.trim()) errors.applicant_name = 'Your name is required'
  if (!applicant_email.trim()) errors.applicant_email = 'Email is required'
  else if (!applicant_email.includes('@')) errors.applicant_email = 'Invalid email address'
  if (!business_name.trim()) errors.business_name = 'Business name is required'
  return errors
}

function Received({ applicant_name, applicant_email }: Request) {
  return (
    <AuthLayout
      width={520}
      title="Request received"
      subtitle={
        <>
          {`Thanks, ${applicant_name.trim() || 'there'}. We've received your request to join the marketplace. The team will review it and reach out at `}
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

/** Stands in for the registration where operators decide who sells. */
export function RequestToJoinForm() {
  const [form, setForm] = useState(EMPTY)
  const [errors, setErrors] = useState<Errors>({})
  const [failure, setFailure] = useState('')
  const [phase, setPhase] = useState<'form' | 'submitting' | 'received'>('form')

  const control = (field: keyof Request) => ({
    value: form[field],
    onValueChange: (value: string) => {
      setForm((before) => ({ ...before, [field]: value }))
      setErrors((before) => ({ ...before, [field]: undefined }))
    },
  })

  async function submit(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    setFailure('')
    const found = check(form)
    showErrors(event.currentTarget, () => setErrors(found))
    if (Object.keys(found).length > 0) return
    setPhase('submitting')
    const description = form.business_description.trim()
    const website = form.business_website.trim()
    try {
      await submitMerchantApplication({
        applicant_name: form.applicant_name.trim(),
        applicant_email: form.applicant_email.trim(),
        business_name: form.business_name,
        field_values: { ...(description && { description }), ...(website && { website }) },
      })
      setPhase('received')
    } catch (error) {
      const message = error instanceof Error && error.message
      setFailure(message || 'Could not submit your request. Please try again.')
      setPhase('form')
    }
  }

  if (phase === 'received') return <Received {...form} />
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
      <form noValidate onSubmit={submit} className="flex flex-col gap-5">
        {failure && <AuthNotice>{failure}</AuthNotice>}
        <Field label="Your name" error={errors.applicant_name}>
          <Input
            size="lg"
            name="name"
            autoComplete="name"
            placeholder="Enter your full name"
            {...control('applicant_name')}
          />
        </Field>
        <Field label="Email" error={errors.applicant_email}>
          <Input
            type="email"
            size="lg"
            name="email"
            autoComplete="email"
            placeholder="you@yourbusiness.com"
            {...control('applicant_email')}
          />
        </Field>
        <Field label="Business name" error={errors.business_name}>
          <Input
            size="lg"
            name="organization"
            autoComplete="organization"
            placeholder="Enter your business name"
            {...control('business_name')}
          />
        </Field>
        <Field label="Website (optional)">
          <Input
            type="url"
            size="lg"
            name="url"
            autoComplete="url"
            placeholder="https://"
            {...control('business_website')}
          />
        </Field>
        <Field label="Tell us about your business (optional)">
          <Textarea
            rows={3}
            className="px-3.5 py-3 text-base"
            placeholder="What do you sell? Where are you based?"
            {...control('business_description')}
          />
        </Field>
        <AuthButton loading={phase === 'submitting'}>
          {phase === 'submitting' ? 'Submitting…' : 'Submit request'}
        </AuthButton>
      </form>
    </AuthLayout>
  )
}
