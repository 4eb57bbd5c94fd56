import type { Json } from '@/foundation/backend/database'
import type { Row } from '@/foundation/backend/records'
import { serverNow } from '@/foundation/runtime/server-clock'
import { humanizeSnakeCase, titleCaseWords } from '@/foundation/text/words'

const DETAIL_LABELS = new Map([
  ['sells', 'What they sell'],
  ['monthly_volume', 'Rough volume'],
  ['clients', 'Who their clients are'],
  ['client_count', 'How many clients to start'],
  ['notes', 'Notes'],
])

const entriesOf = (value: Json) => (value && typeof value === 'object' ? Object.entries(value) : [])
const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ''

function formatAnswer(value: unknown, type?: string): string {
  if (!isGiven(value)) return '—'
  if (type === 'checkbox') return value === false || value === 0 ? 'No' : 'Yes'
  if (Array.isArray(value)) return value.join(', ')
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** Free answers, each under a label made from its key. */
export const businessDetails = (details: Json) =>
  entriesOf(details)
    .filter(([, value]) => isGiven(value))
    .map(([key, value]) => ({
      label: DETAIL_LABELS.get(key) ?? titleCaseWords(key),
      value: formatAnswer(value),
    }))

/** An answer made of files that the agency attached has their stored names in `documents`. */
export const dossierDetails = ({
  agency_id,
  kyb_dossier,
}: Pick<Row<'b2b_supplier_applications'>, 'agency_id' | 'kyb_dossier'>) =>
  entriesOf(kyb_dossier).map(([key, value]) => {
    const names = [value].flat()
    const areFiles = names.every((name) => String(name).startsWith(`kyb/${agency_id}/`))
    return {
      label: humanizeSnakeCase(key),
      value: formatAnswer(value),
      documents: areFiles ? names.map(String) : [],
    }
  })

/**
 * The answers in the order they were asked, or whatever else the applicant told about the business. Applicants write the
 * snapshot themselves, so its shape isn't trusted.
 */
export function applicationAnswers({
  template_snapshot: asked,
  field_values,
  business_details,
}: Pick<Row<'merchant_applications'>, 'template_snapshot' | 'field_values' | 'business_details'>) {
  if (!Array.isArray(asked) || asked.length === 0 || !field_values) {
    const answers = businessDetails(field_values)
    return answers.length > 0 ? answers : businessDetails(business_details)
  }
  const answers = new Map(entriesOf(field_values))
  return asked.filter(Boolean).map(({ key, label, type }) => ({
    label: formatAnswer(label),
    value: formatAnswer(answers.get(key), type),
  }))
}

export const effectiveInviteStatus = (
  { status, expires_at }: Pick<Row<'b2b_supplier_invites'>, 'status' | 'expires_at'>,
  now = serverNow(),
) => (status === 'pending' && Date.parse(expires_at) <= now ? 'expired' : status)
