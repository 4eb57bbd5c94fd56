/*
 * Converts between an extension as it is stored or drafted and the flat values that the editor's
 * inputs hold. `draftToExtensionForm` fills in every field, and `extensionFormSchema` checks the
 * edited values and builds the payload from them. The recipe is indented JSON text in the form and
 * a parsed value in the payload.
 */
import * as z from 'zod'
import {
  DEFAULT_PROVIDES_BY_KIND,
  EXTENSION_KINDS,
  type ExtensionDraft,
  SYNC_EXTENSION_KINDS,
} from '@/services/integrations/extension-catalogue'

export const SAVED_MASK = '•••• (saved)'

const DEFAULT_HANDLER_CODE = `// Runs when the trigger fires. Return a value, or throw to fail.
export default async function handler(event, ctx) {
  ctx.log('received', event.type)

  // Your logic goes here.

  return { ok: true }
}
`

const DEFAULT_RECIPE = {
  steps: [
    { type: 'condition', when: 'order.total > 100' },
    { type: 'notify', channel: 'email', template: 'vip_thanks' },
  ],
}

/**
 * `code`, `definition` and `endpoint_url` may be empty here, because which of them is required
 * depends on `tier` and `execution`. The transform below decides that.
 */
const fields = z.object({
  name: z.string().trim().min(1, 'Give your automation a name.'),
  tier: z.enum(['function', 'declarative']),
  kind: z.enum(EXTENSION_KINDS.map(({ value }) => value)),
  trigger_event: z.string(),
  provides: z.string(),
  execution: z.enum(['hosted', 'remote']),
  code: z.string(),
  definition: z.string(),
  endpoint_url: z.string().trim(),
  endpoint_secret_vault_id: z.string().nullable(),
  fail_mode: z.enum(['open', 'closed']),
  timeout_ms: z.number().nullable(),
  secret_refs: z.array(z.object({ alias: z.string(), vault_id: z.string(), masked: z.string().optional() })),
})

/**
 * The input type, so it describes values as they are typed, before trimming and the transform.
 */
export type ExtensionForm = z.input<typeof fields>

/** Turns the form into what is sent. A recipe always runs hosted. */
export const extensionFormSchema = fields.transform((form, context): ExtensionDraft => {
  // These four are kept out of `common` so that each branch adds back only what it uses. Handler
  // code left in the form is not sent with a remote extension, for example.
  const { code, definition, endpoint_url, endpoint_secret_vault_id, ...common } = form
  // The added issue is what makes the parse fail. `z.NEVER` only satisfies the return type.
  const refuse = (field: keyof ExtensionForm, message: string) => {
    context.addIssue({ code: 'custom', path: [field], message })
    return z.NEVER
  }
  // A kind on the sync list has a timeout and no trigger event; any other has the reverse. With
  // the form's defaults, `order_validate` gives null and 5000, and `automation` gives
  // `order.created` and null.
  const isSync = SYNC_EXTENSION_KINDS.includes(form.kind)
  const payload = {
    ...common,
    trigger_event: isSync ? null : form.trigger_event,
    provides: form.provides || null,
    is_sync: isSync,
    timeout_ms: isSync ? form.timeout_ms : null,
  }
  // Must come before the checks on `execution`, since the form may still say remote when a recipe
  // is chosen.
  if (form.tier === 'declarative') {
    try {
      return { ...payload, execution: 'hosted', definition: JSON.parse(definition) }
    } catch {
      return refuse('definition', 'The recipe is not valid JSON. Check for a missing comma or bracket.')
    }
  }
  if (form.execution === 'hosted') {
    // Code of nothing but spaces is refused, but accepted code is sent untrimmed.
    return code.trim() ? { ...payload, code } : refuse('code', 'Add the handler code for this automation.')
  }
  // The field schema has already trimmed the URL, so a leading space does not defeat the `^`. The
  // scheme may be in capitals.
  if (!/^https:\/\//i.test(endpoint_url)) return refuse('endpoint_url', 'Enter a secure https endpoint URL.')
  return { ...payload, endpoint_url, endpoint_secret_vault_id }
})

/** The form for a stored extension, an AI draft, or nothing yet. */
export function draftToExtensionForm(draft: ExtensionDraft = {}): ExtensionForm {
  const kind = draft.kind ?? 'automation'
  // Fields that the current choices do not use get a default too. A stored null timeout becomes
  // 5000, which is sent only if the kind is on the sync list. `provides` uses `||`, so an empty
  // string also falls back to the kind's default.
  return {
    name: draft.name ?? '',
    tier: draft.tier ?? 'function',
    kind,
    trigger_event: draft.trigger_event ?? 'order.created',
    provides: draft.provides || (DEFAULT_PROVIDES_BY_KIND[kind] ?? ''),
    execution: draft.execution ?? 'hosted',
    code: draft.code ?? DEFAULT_HANDLER_CODE,
    definition: JSON.stringify(draft.definition ?? DEFAULT_RECIPE, null, 2),
    endpoint_url: draft.endpoint_url ?? '',
    endpoint_secret_vault_id: draft.endpoint_secret_vault_id ?? null,
    fail_mode: draft.fail_mode ?? 'open',
    timeout_ms: draft.timeout_ms ?? 5000,
    secret_refs: draft.secret_refs ?? [],
  }
}
