/*
 * Defines the developer app form: its validation, its starting values and the way back from a
 * stored application to form text. Fields are edited as strings, but parsing turns redirect URIs
 * into a list and blank optional answers into null, so the form's input and output types differ. A
 * field added to the schema also needs a place in the defaults and in formOf.
 */
import * as z from 'zod'
import { type ConnectApplication, linesOf } from '@/services/connect/records'
import { CONNECT_SCOPE_CATALOG } from '@/services/connect/scope-catalog'
import { optionalText, requiredText } from '@/shared/forms/schemas'

export const DEVELOPER_APP_COUNTRIES = [
  'United States',
  'United Kingdom',
  'Canada',
  'Australia',
  'Germany',
  'France',
  'Netherlands',
  'Sweden',
  'Norway',
  'Denmark',
  'Finland',
  'Ireland',
  'New Zealand',
  'Singapore',
  'Japan',
  'South Korea',
  'India',
  'Brazil',
  'Mexico',
  'South Africa',
  'Kenya',
  'Nigeria',
  'Ghana',
  'Other',
]

/**
 * Doesn't trim: '' becomes null, but ' ' is kept as typed.
 */
const asTyped = z.string().transform((text) => text || null)

/**
 * The redirect text is split first and counted afterwards, so the rule applies to the resulting
 * list and not to the raw text.
 */
export const applicationSchema = z.object({
  app_name: requiredText('App name is required'),
  description: asTyped,
  logo_url: optionalText(),
  website: optionalText(),
  country: asTyped,
  address: asTyped,
  redirect_uris: z
    .string()
    .transform(linesOf)
    .refine((uris) => uris.length > 0, 'Add at least one redirect URI'),
  requested_scopes: z.array(z.string()).min(1, 'Select at least one scope'),
  webhook_url: optionalText(),
})

type DeveloperAppForm = z.input<typeof applicationSchema>
export type ApplicationFields = z.output<typeof applicationSchema>

/**
 * A new application starts with every scope in the catalog selected.
 */
export const DEVELOPER_APP_FORM_DEFAULTS: DeveloperAppForm = {
  app_name: '',
  description: '',
  logo_url: '',
  website: '',
  country: '',
  address: '',
  redirect_uris: '',
  requested_scopes: CONNECT_SCOPE_CATALOG.map(({ value }) => value),
  webhook_url: '',
}

/**
 * Text inputs can't hold null, so it becomes ''. Two redirect URIs become one string with a line
 * break between them, which the schema splits again on submit.
 */
export const formOf = (application: ConnectApplication): DeveloperAppForm => ({
  app_name: application.app_name,
  description: application.description ?? '',
  logo_url: application.logo_url ?? '',
  website: application.website ?? '',
  country: application.country ?? '',
  address: application.address ?? '',
  redirect_uris: application.redirect_uris.join('\n'),
  requested_scopes: application.requested_scopes,
  webhook_url: application.webhook_url ?? '',
})
