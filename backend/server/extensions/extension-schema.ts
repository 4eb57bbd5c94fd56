import * as z from 'zod'
import {
  EXTENSION_KINDS,
  EXTENSION_TRIGGER_EVENTS,
  PROVIDER_INTERFACES,
  SYNC_EXTENSION_KINDS,
} from '../../../src/services/integrations/extension-catalogue.ts'
import { readRecipe } from './recipe.ts'
import { RunFailure } from './run-context.ts'

const TIMEOUT_RANGE = 'The timeout must be a whole number between 100 and 30000 ms.'

export const interfaceSchema = z.enum(PROVIDER_INTERFACES.map(({ iface }) => iface))
export const aliasSchema = z
  .string()
  .trim()
  .regex(/^[\w-]{1,64}$/, 'Name the secret with letters, digits, "_" and "-" only.')

/** What an extension does: all that the AI Builder may draft. */
export const behaviourSchema = z.object({
  name: z.string().trim().min(1, 'Give your automation a name.').max(120, 'The name is too long.'),
  tier: z.enum(['function', 'declarative']),
  kind: z.enum(EXTENSION_KINDS.map(({ value }) => value)),
  execution: z.enum(['hosted', 'remote']).default('hosted'),
  trigger_event: z.enum(EXTENSION_TRIGGER_EVENTS).nullish(),
  provides: interfaceSchema.nullish(),
  code: z.string().max(100_000, 'The code is longer than 100,000 characters.').nullish(),
  definition: z.unknown().optional(),
  endpoint_url: z.string().trim().max(2000).nullish(),
  fail_mode: z.enum(['open', 'closed']).default('open'),
  timeout_ms: z.int(TIMEOUT_RANGE).min(100, TIMEOUT_RANGE).max(30_000, TIMEOUT_RANGE).nullish(),
})

/** Why such an extension could never run. */
export function faultOf({
  kind,
  tier,
  execution,
  ...rest
}: z.output<typeof behaviourSchema>): string | undefined {
  if (kind === 'automation' && !rest.trigger_event) return 'Choose the event that this automation runs on.'
  if (tier === 'function') {
    return execution === 'hosted' && !rest.code?.trim()
      ? 'Add the handler code for this automation.'
      : undefined
  }
  if (JSON.stringify(rest.definition ?? null).length > 50_000) return 'The recipe is too long.'
  try {
    readRecipe(rest.definition)
    return undefined
  } catch (error) {
    if (error instanceof RunFailure) return error.message
    throw error
  }
}

/** An extension as it is stored: what doesn't apply to its kind and tier is null. */
export const extensionSchema = behaviourSchema
  .extend({
    endpoint_secret_vault_id: z.guid().nullish(),
    secret_refs: z
      .array(z.object({ alias: aliasSchema, vault_id: z.guid(), masked: z.string().max(40).optional() }))
      .max(20)
      .default([]),
    enabled: z.boolean().default(false),
  })
  .superRefine((extension, context) => {
    const message = faultOf(extension)
    if (message) context.addIssue({ code: 'custom', message })
  })
  .transform((extension) => {
    const isSync = SYNC_EXTENSION_KINDS.includes(extension.kind)
    const isRecipe = extension.tier === 'declarative'
    const isRemote = !isRecipe && extension.execution === 'remote'
    return {
      ...extension,
      execution: isRemote ? 'remote' : 'hosted',
      is_sync: isSync,
      trigger_event: isSync ? null : extension.trigger_event,
      timeout_ms: isSync ? extension.timeout_ms : null,
      code: isRecipe || isRemote ? null : extension.code,
      definition: isRecipe ? extension.definition : null,
      endpoint_url: isRemote ? extension.endpoint_url : null,
      endpoint_secret_vault_id: isRemote ? extension.endpoint_secret_vault_id : null,
    }
  })
