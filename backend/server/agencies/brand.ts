/*
 * Validates and saves an agency's brand, then returns the whole updated row. The caller's right to
 * change branding is checked before the body is parsed. The stored brand is replaced rather than
 * merged, so a key missing from the request is lost, even one the schema doesn't know.
 */
import { z } from 'zod'
import { type EdgeCall, parseBody } from '../edge-function.ts'
import { agencyOfCaller } from './agency-of-caller.ts'

const text = z.string().max(200).nullish()
const address = z.string().max(2000).nullish()
/**
 * Accepts an empty string too. Spaces, commas and angle brackets are refused, so a display name or
 * a second address can't come along.
 */
const mailbox = z
  .string()
  .regex(/^([^\s@<>,]+@[^\s@<>,]+)?$/, 'Enter a valid email address.')
  .nullish()

/** Keys that it doesn't know are kept. */
const schema = z.object({
  brand: z
    .looseObject({
      brand_name: text,
      product_noun: text,
      logo_url: address,
      favicon_url: address,
      assistant_name: text,
      assistant_enabled: z.boolean().optional(),
      key_prefix: z
        .string()
        .regex(/^([a-z0-9]{2,20})?$/, 'A key prefix has 2 to 20 lowercase letters or digits.')
        .nullish(),
      support_email: mailbox,
      email: z.looseObject({ transactional_from: mailbox }).nullish(),
      storefront_builder_url: address,
      storefront_builder_label: text,
      storefront_builder_logo_url: address,
    })
    .refine((brand) => JSON.stringify(brand).length <= 20_000, 'This brand is too large.'),
})

export async function updateAgency(call: EdgeCall) {
  const agencyId = await agencyOfCaller(call, call.body.agency_id, 'branding', { writing: true })
  const [savedAgency] = await call.backend.database.query(
    'update agencies a set brand = $2::text::jsonb where id = $1 returning to_json(a) as agency',
    [agencyId, JSON.stringify(parseBody(call, schema).brand)],
  )
  return savedAgency
}
