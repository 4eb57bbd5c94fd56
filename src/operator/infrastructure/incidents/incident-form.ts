/*
 * Defines the editable part of an incident, its permitted values and its blank form. The form type
 * is inferred from the schema, so the two can't drift apart.
 */
import * as z from 'zod'

export const INCIDENT_STATUSES = [
  'investigating',
  'identified',
  'monitoring',
  'resolved',
  'maintenance',
] as const
export const INCIDENT_SEVERITIES = ['minor', 'major', 'maintenance'] as const

export const incidentSchema = z.object({
  title: z.string(),
  body: z.string(),
  status: z.enum(INCIDENT_STATUSES),
  severity: z.enum(INCIDENT_SEVERITIES),
  affected_workers: z.array(z.string()),
})

export type IncidentForm = z.infer<typeof incidentSchema>

export const EMPTY_INCIDENT_FORM: IncidentForm = {
  title: '',
  body: '',
  status: 'investigating',
  severity: 'minor',
  affected_workers: [],
}

/**
 * A stored null body becomes an empty string, as the text field needs. Parsing drops columns
 * outside the schema, and throws on an unlisted status or severity.
 */
export const incidentFormOf = (stored: { body: string | null }) =>
  incidentSchema.parse({ ...stored, body: stored.body ?? '' })
