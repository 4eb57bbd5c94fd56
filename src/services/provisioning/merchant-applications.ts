/*
 * Chooses the questions for someone who wants to sell, checks the answers and files the
 * application. A form comes from the template the backend resolves, or from a built-in one while
 * there are no templates. On submitting, the questions are read again by template id, so answers
 * are checked against what is stored now and not against what the form showed. Problems with an
 * answer are thrown as messages that quote the field's label.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import type { Json } from '@/foundation/backend/database'
import type { Row } from '@/foundation/backend/records'
import { isUniqueViolation, unwrap } from '@/foundation/backend/unwrap'
import { looksLikeEmail } from '@/foundation/text/email'

export type OnboardingTemplate = Row<'merchant_onboarding_templates'>
export type TemplateField = OnboardingTemplate['fields'][number]
export type TemplateAnswers = Record<string, Json | undefined>

/** The questions for an applicant; none picked leaves the choice to the category. */
export async function resolveOnboardingTemplate(choice: {
  templateId?: string
  categoryId?: string
}): Promise<OnboardingTemplate | null> {
  const data = unwrap(
    await backendClient.rpc('resolve_onboarding_template', {
      p_template_id: choice.templateId ?? null,
      p_category_id: choice.categoryId ?? null,
    }),
  )
  // The call returns a list; an empty one means that no template fits.
  return data[0] ?? null
}

/** What an applicant fills in. */
export type ApplicationForm = Pick<OnboardingTemplate, 'fields' | 'listing_required'> & { id?: string }

/** Until operators write questions of their own. */
const STANDARD_FORM: ApplicationForm = {
  listing_required: false,
  fields: [
    { key: 'website', label: 'Website', type: 'text', required: false },
    {
      key: 'description',
      label: 'About your business',
      type: 'text',
      required: false,
      help: 'What do you sell? Where are you based?',
    },
  ],
}

/** Null where the operators have forms, but none for this choice. */
export async function readApplicationForm(
  choice: Parameters<typeof resolveOnboardingTemplate>[0],
): Promise<ApplicationForm | null> {
  const template = await resolveOnboardingTemplate(choice)
  if (template) return template
  // The query doesn't filter on is_active, so a template that is switched off can also be the
  // reason for null.
  const others = unwrap(await backendClient.from('merchant_onboarding_templates').select('id').limit(1))
  return others.length > 0 ? null : STANDARD_FORM
}

/** Where the signed-in person's newest application stands; null if they have made none. */
export const ownApplicationQuery = (userId: string | undefined) =>
  queryOptions({
    queryKey: ['own-application', userId],
    // The call takes no user id: the backend tells whose application it is from the session, and
    // userId only keeps the cached answers of different people apart.
    queryFn: async () => unwrap(await backendClient.rpc('own_merchant_application')),
    staleTime: 0,
  })

/** The sets of questions that an applicant may pick from. */
export async function listSelectableOnboardingTemplates(): Promise<OnboardingTemplate[]> {
  const data = unwrap(
    await backendClient
      .from('merchant_template_scopes')
      .select('template:merchant_onboarding_templates(*)')
      .eq('scope', 'selectable')
      .limit(DEFAULT_QUERY_CAP),
  )
  // The scope row may come without its template, which is dropped here along with the inactive
  // ones.
  const active = data.flatMap(({ template }) => (template?.is_active ? [template] : []))
  // A template with two selectable scopes arrives twice; keying by id leaves it in the list once,
  // at its first place.
  return [...new Map(active.map((template) => [template.id, template])).values()]
}

/**
 * A tick may arrive as a boolean, as text or as a number. Anything else, such as "yes", counts as
 * not ticked.
 */
const TICKED = new Set<unknown>([true, 'true', 'on', 1, '1'])

/**
 * Returns the answer in the type it is stored as, or undefined for an optional question left open.
 * A checkbox is settled first because it has no open state: a missing answer is false.
 */
function answerTo({ label, type, required, options }: TemplateField, answer: Json | undefined) {
  const refuse = (what: string) => new Error(`"${label}" ${what}`)
  if (type === 'checkbox') {
    if (required && !TICKED.has(answer)) throw refuse('is required.')
    return TICKED.has(answer)
  }
  // This must come before the number check: Number('') and Number(null) are 0, which would store
  // an answer that nobody gave.
  if (answer === undefined || answer === null || answer === '') {
    if (required) throw refuse('is required.')
    return undefined
  }
  if (type === 'number') {
    const number = Number(answer)
    if (Number.isNaN(number)) throw refuse('must be a number.')
    return number
  }
  const text = String(answer).trim()
  if (type === 'email' && !looksLikeEmail(text)) throw refuse('must be a valid email address.')
  // A select without options accepts any text, as there is nothing to compare it with.
  if (type === 'select' && options?.length && !options.includes(text)) {
    throw refuse(`must be one of: ${options.join(', ')}.`)
  }
  return text
}

/** The answers as an application keeps them, or an error that names the first field that is wrong. */
export function validateTemplateAnswers(fields: TemplateField[], answers: TemplateAnswers): TemplateAnswers {
  // Going through the fields and not the answers drops keys that the template doesn't ask for. The
  // filter then removes open questions but keeps false and 0.
  const checked = fields.map((field) => [field.key, answerTo(field, answers[field.key])] as const)
  return Object.fromEntries(checked.filter(([, answer]) => answer !== undefined))
}

export interface MerchantApplication {
  /** An idempotency key: trying again after a lost response files no second application. */
  id: string
  applicant_user_id?: string
  applicant_email?: string
  applicant_name?: string
  business_name: string
  template_id?: string
  field_values?: TemplateAnswers
  selected_category_id?: string
  /** The agency whose client the store becomes. */
  agency_id?: string
}

async function questionsOf(templateId: string): Promise<TemplateField[]> {
  const data = unwrap(
    await backendClient
      .from('merchant_onboarding_templates')
      .select('id, fields, is_active')
      .eq('id', templateId)
      .maybeSingle(),
  )
  // A template that doesn't exist and one that is switched off give the same error.
  if (!data?.is_active) throw new Error('The selected application template is unavailable.')
  return data.fields ?? []
}

/** Asks the operators to let someone sell on the marketplace. */
export async function submitMerchantApplication(application: MerchantApplication): Promise<{ id: string }> {
  const { applicant_user_id, template_id, selected_category_id, field_values = {} } = application
  const questions = template_id ? await questionsOf(template_id) : []
  // Without a template there is nothing to check against, so the answers are filed as they came.
  const answers = template_id ? validateTemplateAnswers(questions, field_values) : field_values

  let email = application.applicant_email?.trim()
  let name = application.applicant_name?.trim()
  // The user's record is read only if the email or the name is missing or blank, and it fills just
  // the gaps: what the applicant typed wins.
  if (applicant_user_id && !(email && name)) {
    const { data } = await backendClient
      .from('users')
      .select('email, name')
      .eq('id', applicant_user_id)
      .maybeSingle()
    email ||= data?.email
    name ||= data?.name ?? undefined
  }
  if (!email) throw new Error('An email address is required to submit your request.')

  // The questions are stored beside the answers, so a later change to the template doesn't alter
  // what this applicant was asked.
  const filedApplication = await backendClient
    .from('merchant_applications')
    .insert({
      id: application.id,
      applicant_user_id: applicant_user_id ?? null,
      applicant_email: email,
      applicant_name: name || email,
      business_name: application.business_name.trim(),
      template_id: template_id ?? null,
      template_snapshot: questions,
      field_values: answers,
      selected_category_id: selected_category_id ?? null,
      agency_id: application.agency_id ?? null,
      status: 'pending',
    })
    .select('id')
    .single()
  // A repeated id means that an earlier try got through, so it is answered like a success. The row
  // from that try stays as it is.
  if (filedApplication.error && isUniqueViolation(filedApplication.error)) return { id: application.id }
  return unwrap(filedApplication)
}
