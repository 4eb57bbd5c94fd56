/*
 * Takes an agency's application and sends it once the work email is verified. Three parts lean on
 * each other: the verification reads the address from the form, the form submits through the
 * mutation, and the mutation revokes the verification if the backend doesn't accept the address as
 * verified. The submit button follows the verification and the form's own progress. After a
 * success the thanks take the form's place.
 */
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { COUNTRY_NAME_OPTIONS } from '@/foundation/locale/countries'
import { settings } from '@/foundation/runtime/settings'
import {
  AGENCY_CLIENT_COUNT_OPTIONS,
  submitAgencyApplication,
} from '@/services/agencies/agency-application-service'
import { SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Spinner } from '@/ui/spinner'
import { FormError, FormSuccess } from '../blocks/form-notices'
import { Serif } from '../blocks/serif'
import { SectionHead } from '../kit/section-head'
import { applicationSchema, BLANK_APPLICATION, describeRefusal } from './application-schema'
import { useEmailVerification } from './use-email-verification'
import { WorkEmailField } from './work-email-field'

/**
 * The first option has an empty value, so a person can go back to having chosen nothing.
 */
const COUNTRIES = [{ value: '', label: 'Select a country' }, ...COUNTRY_NAME_OPTIONS]
/**
 * The text of a range is also its value, so rewording an option changes what is submitted.
 */
const CLIENT_COUNTS = [
  { value: '', label: 'Select a range' },
  ...AGENCY_CLIENT_COUNT_OPTIONS.map((value) => ({ value, label: value })),
]

export function AgencyApplicationForm() {
  // `form` is declared further down, so this function may only be called once the render has got
  // past that line, as from an event. The written return type keeps TypeScript from having to
  // infer `verification` from `form`, whose own type depends on it through `submission`. Spaces
  // around the address are cut off.
  const verification = useEmailVerification((): string => form.getValues('email').trim())
  const submission = useAppMutation({
    mutationFn: submitAgencyApplication,
    errorToast: false,
    // Only a message that contains `email_not_verified`, in upper or lower case, revokes the
    // verification. After other refusals it stays, and the person can submit again. The toast is
    // off because the refusal is shown above the submit button.
    onError: ({ message }) => /email_not_verified/i.test(message) && verification.revoke(),
  })
  const form = useZodForm({
    schema: applicationSchema,
    defaultValues: BLANK_APPLICATION,
    // The fields have short names such as `email`, but what arrives here already has the service's
    // names, such as `applicant_email`. It can therefore go to the mutation as it is.
    onSubmit: (application) => submission.mutateAsync(application),
  })
  // `as const` keeps the size as the literal `lg`; otherwise its type would widen to string. The
  // notes field doesn't use this and sets its text size by class.
  const field = { form, size: 'lg' } as const
  // The thanks name the address from the mutation's variables, which is the one that was sent, not
  // from the form. In the address field, typing `Northwind` is written back as `northwind`, and
  // its hint makes way while there is an error. The button stays disabled during a submission,
  // which prevents a second click from sending the application twice.
  return (
    <div className="grid items-start gap-x-14 lg:grid-cols-[1fr_2.1fr]">
      <SectionHead
        className="lg:sticky lg:top-24"
        eyebrow="Apply"
        title={
          <>
            Apply to become an <Serif>agency</Serif>
          </>
        }
        lead="We review every application. If it’s a fit, we email you a link to set up your branded platform and add your first client. That usually takes a couple of days."
      />
      <div className="lp-card mv-reveal">
        {submission.isSuccess ? (
          <FormSuccess title="Thanks — we’ve got your application.">
            <p className="lp-body max-w-md">
              We’ll review it and email <strong>{submission.variables.applicant_email}</strong> if it’s a fit.
              No account is created here — the invite comes by email.
            </p>
          </FormSuccess>
        ) : (
          <Form form={form} className="gap-5">
            <div className="grid gap-5 sm:grid-cols-2">
              <TextField
                {...field}
                name="name"
                controlId="ag-name"
                label="Your name"
                required
                placeholder="Contact person"
                autoComplete="name"
              />
              <WorkEmailField form={form} verification={verification} />
              <TextField
                {...field}
                name="business"
                controlId="ag-business"
                label="Business / agency name"
                required
                placeholder="Your agency"
                autoComplete="organization"
              />
              <TextField
                {...field}
                name="slug"
                controlId="ag-slug"
                label="Preferred platform address"
                placeholder="northwind"
                trailing={`.${settings.agencyDomain}`}
                hint={!form.formState.errors.slug && 'You can connect your own domain later.'}
                onValueChange={(slug) => form.setValue('slug', slug.toLowerCase())}
              />
              <SelectField
                {...field}
                name="country"
                controlId="ag-country"
                label="Country"
                options={COUNTRIES}
              />
              <TextField
                {...field}
                name="phone"
                controlId="ag-phone"
                label="Phone"
                type="tel"
                placeholder="Optional"
                autoComplete="tel"
              />
            </div>
            <TextField
              {...field}
              name="clients"
              controlId="ag-clients"
              label="Who your clients are"
              placeholder="e.g. cafés and small retailers"
            />
            <SelectField
              {...field}
              name="client_count"
              controlId="ag-count"
              label="How many clients to start"
              options={CLIENT_COUNTS}
            />
            <TextareaField
              form={form}
              name="notes"
              controlId="ag-notes"
              label="Anything else"
              rows={4}
              placeholder="Optional context"
              inputClassName="px-3.5 text-base"
            />
            {submission.error && <FormError>{describeRefusal(submission.error)}</FormError>}
            <button
              type="submit"
              className="lp-btn lp-btn--primary lp-btn--lg disabled:cursor-not-allowed"
              disabled={form.isSubmitting || !verification.verified}
            >
              {form.isSubmitting ? (
                <>
                  <Spinner />
                  Submitting…
                </>
              ) : (
                'Submit application'
              )}
            </button>
            <div className="grid gap-1 text-center text-(--lp-ink-3) text-[13px]">
              {!verification.verified && <p>Verify your email above to submit your application.</p>}
              <p>
                By applying you agree to our terms. We’ll only use your details to review your application.
              </p>
            </div>
          </Form>
        )}
      </div>
    </div>
  )
}
