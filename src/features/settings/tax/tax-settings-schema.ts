/*
 * Defines how the tax settings form is validated and how stored settings become its starting
 * values.
 */
import * as z from 'zod'
import type { TaxSettings } from '@/services/settings/tax-settings-service'
import { optionalText } from '@/shared/forms/schemas'

export const taxSettingsSchema = z.object({
  default_country: optionalText(),
  default_tax_rate: z
    .number()
    .max(100, 'Enter a rate of at most 100%')
    .nullable()
    .transform((rate) => rate ?? 0),
  prices_include_tax: z.boolean(),
  auto_calculate_tax: z.boolean(),
  tax_rounding_method: z.string(),
  display_tax_breakdown: z.boolean(),
  require_tax_exemption_certificate: z.boolean(),
})

/**
 * The input type, not the output: the rate may be null while its field is empty, and turns into 0
 * only when the schema is parsed.
 */
export type TaxFormValues = z.input<typeof taxSettingsSchema>

/**
 * Fills gaps with ??, so a stored false or 0 is kept and only null or undefined gets a default.
 */
export const toTaxFormValues = (stored: TaxSettings): TaxFormValues => ({
  default_country: stored.default_country ?? '',
  default_tax_rate: stored.default_tax_rate ?? 0,
  prices_include_tax: stored.prices_include_tax ?? false,
  auto_calculate_tax: stored.auto_calculate_tax ?? false,
  tax_rounding_method: stored.tax_rounding_method ?? 'round_total',
  display_tax_breakdown: stored.display_tax_breakdown ?? false,
  require_tax_exemption_certificate: stored.require_tax_exemption_certificate ?? false,
})
