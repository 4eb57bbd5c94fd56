/*
 * Turns a description into a draft look for an agency's admin pages. The caller's rights are
 * checked, the model is made to answer through one tool, and its answer must pass lookSchema and a
 * contrast check before it is stored. A failure at any step throws before the draft is written, so
 * the previous draft stays.
 */
import * as z from 'zod'
import { callModel, toolCallsOf } from '../assistant/language-model.ts'
import type { Backend } from '../backend.ts'
import { asCaller } from '../database/database.ts'
import { HttpError, parseBody } from '../edge-function.ts'
import { readJsonBody } from '../json.ts'
import { contrastWithWhite } from '../mail/contrast-with-white.ts'
import { personOf } from '../public/member.ts'

/** What merchants' menus can leave out; the other entries always stay. */
const MENU = `/dashboard /sales /orders /inventory /categories /product-specifications /ecommerce /shopping
  /recommendations /customers /reports /business-health /users /procurement /gift-cards /expenses /collections
  /returns /cms /dynamic-pricing /accounting /marketing`.split(/\s+/)

/**
 * A record keyed by this enum must have every key, so a palette with fewer than ten shades is
 * refused and `600` can be read without a check.
 */
const SHADES = ['50', '100', '200', '300', '400', '500', '600', '700', '800', '900'] as const

/**
 * Asks for 4.5:1 on shade 600, while buildAppearance refuses only below 3:1, so a shade that
 * reaches 3.7:1 still passes.
 */
const SYSTEM = `You design the look of a shop's admin from an agency's description.
A palette is ten shades of one hue, from a near-white 50 to a near-black 900; white text must be legible on 500 and
reach a contrast of 4.5:1 on 600. The standard look is blue, with radius 8, font_scale 1, spacing 1 and shadow "sm".
Hide or reorder menu sections only when asked to. Sections that aren't offered to you always stay: say so in notes.
Given a previous look, answer the whole look and keep what the description doesn't change. In notes, say in one plain
sentence what changed.`

/**
 * One path outside MENU fails the whole look, not just that entry.
 */
const paths = z.array(z.enum(MENU)).max(MENU.length)

/** The sizes are bounded as merchants' pages bound them, so that the preview shows what they will get. */
const lookSchema = z.object({
  notes: z.string().max(500),
  palette: z.record(z.enum(SHADES), z.string().regex(/^#[0-9a-fA-F]{6}$/)).optional(),
  density: z
    .object({
      radius: z.number().min(0).max(24),
      font_scale: z.number().min(0.9).max(1.15),
      spacing: z.number().min(0.75).max(1.25),
      shadow: z.enum(['none', 'sm', 'md', 'lg']),
    })
    .partial()
    .optional(),
  nav: z.object({ hidden: paths, order: paths }).partial().optional(),
  copy: z.object({ empty_state: z.string().max(200).optional() }).optional(),
})

/**
 * `previous` may have any shape, as it goes only to the model, whose answer is checked in full.
 */
const requestSchema = z.object({
  agency_id: z.guid(),
  description: z.string().trim().min(1).max(2000, 'Describe the look in at most 2,000 characters.'),
  previous: z.looseObject({}).nullish(),
})

/** Has the model design a look, and stores it as the agency's draft. */
export async function buildAppearance(backend: Backend, request: Request): Promise<Response> {
  const caller = await personOf(backend, request)
  const body = await readJsonBody(request, 20_000)
  const { agency_id, description, previous } = parseBody({ body }, requestSchema)
  // Runs a statement as the caller. The agency's id is $1 in each, so further values start at $2.
  const asMember = (sql: string, ...values: unknown[]) =>
    asCaller(backend.database, caller, null, (inside) => inside.query(sql, [agency_id, ...values]))
  // Comes before the model, so that a refused caller costs no request to it.
  await asMember(`select app.require_agency($1, 'branding', writing => true)`)

  const answer = await callModel(backend, agency_id, {
    system: SYSTEM,
    messages: [{ role: 'user', content: JSON.stringify({ description, previous }) }],
    tools: [{ name: 'save_look', input_schema: { ...z.toJSONSchema(lookSchema), type: 'object' } }],
    tool_choice: { type: 'tool', name: 'save_look' },
  })
  // An answer without a tool call gives undefined here and fails like a malformed one.
  const design = lookSchema.safeParse(toolCallsOf(answer)[0]?.input)
  if (!design.success) throw new HttpError('unavailable', 'The look could not be generated.', 502)
  // The notes are stored beside the look, not in it: merchants' pages need only the rest.
  const { notes, ...look } = design.data
  // Buttons carry white text on this shade. Less than 3:1 is too little for text of any size.
  if (look.palette && contrastWithWhite(look.palette['600']) < 3) {
    throw new HttpError('too_faint', 'That colour would be too faint to read. Ask for a darker one.', 422)
  }
  await asMember('select app.save_appearance_draft($1, $2::text::jsonb, $3)', JSON.stringify(look), notes)
  return Response.json({ success: true })
}
