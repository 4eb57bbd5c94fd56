/*
 * Lets a signed-in person apply to sell, with questions that come from a template. The chosen
 * category and type form the key of the template query, whose fields are then drawn, checked and
 * sent along with the fixed fields. What the page shows depends on the latest application: its
 * standing if there is one that wasn't rejected, otherwise the form. The form stays hidden until
 * the person's email address is confirmed.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Store } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useWatch } from 'react-hook-form'
import * as z from 'zod'
import { useAuth } from '@/foundation/auth/use-auth'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useBranding, usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useDocumentTitle } from '@/foundation/deployment/use-document-title'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { asSentence } from '@/foundation/text/words'
import {
  listSelectableOnboardingTemplates,
  ownApplicationQuery,
  readApplicationForm,
  submitMerchantApplication,
  type TemplateField,
} from '@/services/provisioning/merchant-applications'
import { listActiveCategories } from '@/services/taxonomy/platform-categories'
import { SelectField, TextField } from '@/shared/forms/fields'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { AuthBrand } from '@/shared/sign-in/auth-brand'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthCard } from '@/shared/sign-in/auth-card'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { AuthPage } from '@/shared/sign-in/auth-page'
import { confirmedEmailQuery } from '@/shared/sign-in/confirmed-email'
import { Spinner } from '@/ui/spinner'
import { useLeaveGuard } from '@/ui/use-leave-guard'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import { ApplicationStanding } from './application-standing'
import { ConfirmApplicant } from './confirm-applicant'
import { answersToSend, answerTo, checkAnswers } from './seller-answers'
import { TemplateFieldInput } from './template-field-input'

/** The questions are read at validation time, because the form's own selects decide which are asked. */
const applicationSchema = (questions: () => TemplateField[]) =>
  z.object({
    categoryId: z.string(),
    templateId: z.string(),
    organization: requiredText('Business name is required'),
    answers: z.record(z.string(), z.union([z.string(), z.boolean()])).superRefine((answers, context) => {
      // Calls `questions()` on each validation, so the check isn't tied to the list that existed
      // when the schema was built.
      for (const [key, message] of Object.entries(checkAnswers(questions(), answers))) {
        // The path is relative to `answers`, so the message lands at `answers.<key>`, where the
        // inputs below look for it.
        context.addIssue({ code: 'custom', path: [key], message })
      }
    }),
  })

/**
 * Shared by the query and by the invalidation after a failed submission, which must name the same
 * key to have an effect.
 */
const SELECTABLE_TEMPLATES = ['onboarding-templates', 'selectable']

/**
 * Rows that haven't loaded yet give just the first option. Its empty value stands for no choice
 * and is turned into `undefined` before it goes to the backend.
 */
const optionsOf = (rows: { id: string; name: string }[] | undefined, none: string) => [
  { value: '', label: none },
  ...(rows ?? []).map(({ id, name }) => ({ value: id, label: name })),
]

/** Someone who has an account asks to sell on the marketplace. */
export default function SellerApplicationPage() {
  const { user } = useAuth()
  // Undefined while it loads and null when there is no confirmed address. Only null brings up the
  // request to confirm, so it doesn't flash up during loading.
  const { data: confirmedEmail } = useQuery(confirmedEmailQuery(user?.id))
  const platform = usePlatformDisplayName()
  const { branding } = useBranding()
  const [formError, setFormError] = useState('')
  const retry = useRetryKey()
  const queries = useQueryClient()
  const { data: filed, ...standing } = useQuery(ownApplicationQuery(user?.id))
  // Set when someone with a filed application asks to apply again; it brings the form back in
  // place of the standing.
  const [isAnother, setAnother] = useState(false)
  const apply = useAppMutation({
    mutationFn: submitMerchantApplication,
    errorToast: false,
    onSuccess: async () => {
      // Awaited, so that the new application has been fetched before the form gives way to it.
      // Resetting `isAnother` first would briefly show the application from before.
      await queries.invalidateQueries({ queryKey: ownApplicationQuery(user?.id).queryKey })
      setAnother(false)
    },
    onError: (error) => {
      setFormError(getErrorMessage(error, 'Could not submit your application. Please try again.'))
      // The operators may have changed or deleted the form since it was opened.
      for (const queryKey of [['onboarding-template'], SELECTABLE_TEMPLATES])
        void queries.invalidateQueries({ queryKey })
    },
  })
  // `fields` is a `const` declared further down, so this callback must not be called while the
  // form is being set up. Validation runs later, when it has its value.
  const form = useZodForm({
    schema: applicationSchema((): TemplateField[] => fields),
    defaultValues: { categoryId: '', templateId: '', organization: '', answers: {} },
    onSubmit: async (values): Promise<void> => {
      if (!user) return setFormError('You need to be signed in to apply.')
      // Without a template there is nothing to apply with. The button is disabled in that case
      // too, but a form can also be submitted in other ways.
      if (!template) return
      await apply.mutateAsync({
        id: retry.keyFor(JSON.stringify(values)),
        applicant_user_id: user.id,
        business_name: values.organization,
        selected_category_id: values.categoryId || undefined,
        template_id: template.id,
        field_values: answersToSend(fields, values.answers),
        agency_id: branding.agency_id,
      })
    },
  })
  // Watching these re-renders the page on each change: the first two select the template, and the
  // answers fill the inputs.
  const [categoryId, templateId, answers] = useWatch({
    control: form.control,
    name: ['categoryId', 'templateId', 'answers'],
  })
  useDocumentTitle(`Apply to sell · ${platform}`)

  const categories = useQuery({ queryKey: ['platform-categories'], queryFn: listActiveCategories })
  const templates = useQuery({
    queryKey: SELECTABLE_TEMPLATES,
    queryFn: listSelectableOnboardingTemplates,
  })
  // Each pair of type and category has its own cache entry, so a new choice loads its own form. A
  // stale time of 0 lets a cached form show at once and still be fetched again. Null means that no
  // form fits, undefined that none has arrived.
  const { data: template, ...loading } = useQuery({
    queryKey: ['onboarding-template', templateId, categoryId],
    queryFn: () =>
      readApplicationForm({
        templateId: templateId || undefined,
        categoryId: categoryId || undefined,
      }),
    staleTime: 0,
  })
  // Empty until a template arrives, and then no questions are drawn or checked.
  const fields = template?.fields ?? []
  // Some operators have forms for certain categories or types alone.
  const isChoice = Boolean(categories.data?.length || templates.data?.length)
  // The first that applies wins: a failed submission, then a failed load, then no form for the
  // choice. The test is for null exactly, so a form that is still loading doesn't count as
  // unavailable.
  const problem =
    formError ||
    (loading.isError && getErrorMessage(loading.error, 'Could not load the application form.')) ||
    (template === null && `No application form is available ${isChoice ? 'for this choice' : 'right now'}.`)

  // A rejected application doesn't count as filed, so the form returns with the reason above it.
  const isFiled = filed && filed.status !== 'rejected' && !isAnother
  // The form can still be dirty after a successful submission. Without the second condition the
  // guards would go on holding back someone whose application has been sent.
  const isUnsent = form.formState.isDirty && !isFiled
  useLeaveGuard(isUnsent)
  useUnsavedChangesGuard(isUnsent)

  const clearFormError = () => setFormError('')
  const submit = (event: FormEvent) => {
    // Removes the message of the last failed attempt before validation starts, so that it doesn't
    // stand beside new field errors.
    clearFormError()
    return form.submit(event)
  }

  // Waits for the standing, so that someone who has already applied doesn't see the empty form
  // first. Without a user there is no application to wait for.
  if (user && standing.isPending) return <AuthPage width={640}>{null}</AuthPage>
  return (
    <AuthPage width={640}>
      {isFiled ? (
        <ApplicationStanding application={filed} onApplyAgain={() => setAnother(true)} />
      ) : (
        <AuthCard>
          <div className="mb-7 flex items-center justify-between">
            <AuthBrand className="h-8" />
            <span className="grid size-10 place-items-center rounded-full bg-brand-600/10 text-brand-600">
              <Store aria-hidden="true" className="size-5" />
            </span>
          </div>
          <h1 className="text-balance font-semibold text-2xl text-ink tracking-tight">
            Apply to sell on the marketplace
          </h1>
          <p className="mt-1.5 text-[0.9375rem] text-ink-soft leading-6">
            Tell us about your business to get started.
          </p>
          {filed?.status === 'rejected' && (
            <div className="mt-7">
              <AuthNotice tone="info">
                {`We could not approve your application for ${filed.business_name}. ${filed.rejection_reason ? asSentence(`Reason: ${filed.rejection_reason}`) : ''} You can apply again.`}
              </AuthNotice>
            </div>
          )}
          {user && confirmedEmail === null && (
            <div className="mt-7">
              <ConfirmApplicant email={user.email} />
            </div>
          )}
          <form noValidate hidden={!confirmedEmail} onSubmit={submit} className="mt-7 flex flex-col gap-5">
            {problem && <AuthNotice>{problem}</AuthNotice>}
            <div className="grid gap-5 sm:auto-cols-fr sm:grid-flow-col">
              <SelectField
                form={form}
                name="categoryId"
                label="Category"
                hint="What do you mainly sell?"
                size="lg"
                options={optionsOf(categories.data, 'No specific category')}
                onValueChange={clearFormError}
              />
              {templates.data && templates.data.length > 0 && (
                <SelectField
                  form={form}
                  name="templateId"
                  label="Application type"
                  size="lg"
                  options={optionsOf(templates.data, 'Choose for me')}
                  onValueChange={clearFormError}
                />
              )}
            </div>
            <TextField
              form={form}
              name="organization"
              label="Business name"
              size="lg"
              autoComplete="organization"
              placeholder="Acme Goods Ltd"
            />
            {loading.isPending && (
              <div role="status" aria-label="Loading" className="grid place-items-center py-6 text-brand-600">
                <Spinner className="size-6" />
              </div>
            )}
            {fields.length > 0 && (
              <div className="flex flex-col gap-5 border-line-soft border-t pt-5">
                {fields.map((field) => (
                  <TemplateFieldInput
                    key={field.key}
                    field={field}
                    value={answerTo(field, answers)}
                    error={form.getFieldState(`answers.${field.key}`, form.formState).error?.message}
                    onChange={(answer) => {
                      // Replaces the whole record but keeps its other entries, including answers
                      // to questions of another template. Switching the category and back
                      // therefore brings them up again, while `answersToSend` picks out only those
                      // that are asked.
                      form.setValue('answers', { ...form.getValues('answers'), [field.key]: answer })
                      // Clears the message of this question alone; the others stay until they are
                      // answered or checked again.
                      form.clearErrors(`answers.${field.key}`)
                    }}
                  />
                ))}
              </div>
            )}
            {template?.listing_required && (
              <AuthNotice tone="info">
                After approval you'll be asked to add your products and submit them for review before going
                live.
              </AuthNotice>
            )}
            <AuthButton loading={apply.isPending} disabled={!template}>
              {apply.isPending ? 'Submitting…' : 'Submit application'}
            </AuthButton>
          </form>
        </AuthCard>
      )}
    </AuthPage>
  )
}
