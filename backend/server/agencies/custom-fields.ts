/*
 * Lets an agency define a custom field for its stores and withdraw it again. Both handlers check
 * the caller's right to write before they parse the body, then leave the work to a database
 * function. A field is identified by its record type and name, so withdrawing needs only
 * `keySchema`.
 */
import { z } from 'zod'
import { type EdgeCall, parseBody } from '../edge-function.ts'
import { agencyOfCaller } from './agency-of-caller.ts'

// The table's constraints know the kinds of record and the types.
const keySchema = z.object({
  entity_type: z.string().max(64),
  field_name: z.string().regex(/^[a-z][a-z0-9_]{0,63}$/, 'Start the name with a letter.'),
})

/**
 * Types ending in `select` need at least one choice. As `field_options` defaults to an empty list,
 * leaving it out for such a type is refused as well.
 */
const fieldSchema = keySchema
  .extend({
    field_label: z.string().trim().min(1, 'Give the field a name.').max(200),
    field_type: z.string().max(64),
    field_options: z.array(z.string().trim().min(1).max(200)).max(200).default([]),
    is_required: z.boolean().default(false),
    is_public: z.boolean().default(false),
    help_text: z.string().max(500).nullish(),
    unit_type: z.string().max(50).nullish(),
  })
  .refine(
    ({ field_type, field_options }) => !field_type.endsWith('select') || field_options.length > 0,
    'Add at least one choice for this field type.',
  )

const agencyOf = (call: EdgeCall) =>
  agencyOfCaller(call, call.body.agency_id, 'integrations', { writing: true })

export async function provisionCustomField(call: EdgeCall) {
  // `stores_updated` is an alias in the query, so callers find it inside `result`.
  const [result] = await call.backend.database.query(
    'select app.provision_agency_field($1, $2::text::jsonb) as stores_updated',
    [await agencyOf(call), JSON.stringify(parseBody(call, fieldSchema))],
  )
  return { result }
}

export async function withdrawCustomField(call: EdgeCall) {
  const agencyId = await agencyOf(call)
  const { entity_type, field_name } = parseBody(call, keySchema)
  await call.backend.database.query('select app.withdraw_agency_field($1, $2, $3)', [
    agencyId,
    entity_type,
    field_name,
  ])
  return { ok: true }
}
