/*
 * Checks what an applicant types, reshapes it into the application the service expects, and turns
 * a refusal into words the applicant can act on. Form values go in flat and as strings, and the
 * transform renames them on the way out, so the form and the service can each keep their own field
 * names.
 */
import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { AGENCY_EMAIL_PATTERN, type AgencyApplication } from '@/services/agencies/agency-application-service'
import { AGENCY_SLUG_PATTERN } from '@/services/agencies/agency-slug'
import { optionalText, requiredText } from '@/shared/forms/schemas'

/**
 * Kept apart from the full schema so the address can be checked by itself before a code is mailed,
 * while the rest of the form may still be blank. Sharing one rule stops the two checks from
 * disagreeing.
 */
export const workEmail = requiredText('A work email is required.').regex(
  AGENCY_EMAIL_PATTERN,
  'Enter a valid email address.',
)

/**
 * Whatever is not named in the transform's parameters lands in details and so in business_details,
 * which means a new field goes there unless it is pulled out. Empty answers are dropped: clients '
 * cafes ', client_count '' and notes '  ' become { clients: 'cafes' }, because trimming runs
 * before the filter.
 */
export const applicationSchema = z
  .object({
    name: requiredText('Please tell us your name.'),
    email: workEmail,
    business: requiredText('Please enter your business name.'),
    slug: optionalText(
      z.string().regex(AGENCY_SLUG_PATTERN, 'Use lowercase letters, numbers, and hyphens only.'),
    ),
    country: optionalText(),
    phone: optionalText(),
    clients: z.string().trim(),
    client_count: z.string(),
    notes: z.string().trim(),
  })
  .transform(
    ({ name, email, business, slug, country, phone, ...details }): AgencyApplication => ({
      applicant_name: name,
      applicant_email: email,
      business_name: business,
      desired_slug: slug,
      country,
      phone,
      business_details: Object.fromEntries(Object.entries(details).filter(([, value]) => value)),
    }),
  )

/**
 * The input side of the schema, meaning the raw strings before trimming and renaming, which is
 * what the form holds.
 */
export type ApplicationValues = z.input<typeof applicationSchema>

export const BLANK_APPLICATION: ApplicationValues = {
  name: '',
  email: '',
  business: '',
  slug: '',
  country: '',
  phone: '',
  clients: '',
  client_count: '',
  notes: '',
}

export const REAL_EMAIL_NEEDED =
  'Please use a real work email — throwaway and example addresses aren’t accepted.'

/** Words the procedure's refusal for the applicant. */
export function describeRefusal(error: Error): string {
  const { message } = error
  // Matches a marker anywhere in the message, in either case, so surrounding text does not hide
  // it.
  if (/application_already_exists/i.test(message))
    return 'You’ve already applied with this email — we’ll be in touch.'
  if (/email_not_verified/i.test(message)) return 'Please verify your email before submitting.'
  if (/dummy_email_not_allowed/i.test(message)) return REAL_EMAIL_NEEDED
  return getErrorMessage(error, 'Something went wrong. Please try again.')
}
