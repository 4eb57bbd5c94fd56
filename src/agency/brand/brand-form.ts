/*
 * Converts between the stored brand and the flat values of the brand form, in both directions.
 * brandValuesOf replaces missing entries with defaults and lifts the sender out of the nested
 * email object, and brandWith puts it back. A field added to the schema must be added to
 * brandValuesOf as well, while brandWith carries it along by itself unless it is nested.
 */
import * as z from 'zod'
import type { Agency } from '@/foundation/auth/user-agencies'
import type { AgencyBrand } from '@/services/agencies/agency-service'

/**
 * Only key_prefix is checked for its form. The pattern is optional as a whole, so blank passes, as
 * does 'acme', while 'a' is too short and 'acme_1' has an underscore. The other texts are neither
 * trimmed nor checked here.
 */
export const brandSchema = z.object({
  brand_name: z.string(),
  product_noun: z.string(),
  logo_url: z.string(),
  favicon_url: z.string(),
  assistant_name: z.string(),
  key_prefix: z
    .string()
    .regex(
      /^([a-z0-9]{2,20})?$/,
      'Invalid key prefix. Use 2–20 lowercase letters/numbers, no spaces or underscores.',
    ),
  support_email: z.string(),
  transactional_from: z.string(),
  assistant_enabled: z.boolean(),
  storefront_builder_url: z.string(),
  storefront_builder_label: z.string(),
  storefront_builder_logo_url: z.string(),
})

export type BrandValues = z.output<typeof brandSchema>

/**
 * The defaults use ?? and so apply to null and undefined alone. A brand_name saved as blank comes
 * back blank and not as the agency's name, and an assistant_enabled of false stays false, where ||
 * would turn it into true.
 */
export const brandValuesOf = ({ brand, name }: Agency): BrandValues => ({
  brand_name: brand?.brand_name ?? name,
  product_noun: brand?.product_noun ?? '',
  logo_url: brand?.logo_url ?? '',
  favicon_url: brand?.favicon_url ?? '',
  assistant_name: brand?.assistant_name ?? '',
  key_prefix: brand?.key_prefix ?? '',
  support_email: brand?.support_email ?? '',
  transactional_from: brand?.email?.transactional_from ?? '',
  assistant_enabled: brand?.assistant_enabled ?? true,
  storefront_builder_url: brand?.storefront_builder_url ?? '',
  storefront_builder_label: brand?.storefront_builder_label ?? '',
  storefront_builder_logo_url: brand?.storefront_builder_logo_url ?? '',
})

/** What the form doesn't hold keeps its stored value. */
export const brandWith = (
  stored: AgencyBrand | null,
  { transactional_from, ...typed }: BrandValues,
): AgencyBrand => ({
  ...stored,
  ...typed,
  email: { ...stored?.email, transactional_from: transactional_from || undefined },
})
