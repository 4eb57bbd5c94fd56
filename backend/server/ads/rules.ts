/*
 * Keeps a store's ad automation settings for each provider: rules made from fixed templates, and
 * an autonomous configuration with its limits. ruleReads and ruleWrites take a provider and return
 * operations bound to it, ready to be spread into that provider's own. listRules and
 * readAutonomous also feed the runner and the review. Nothing here touches an ad account; what is
 * saved takes effect when the rules are run.
 */
import * as z from 'zod'
import { HttpError, parseBody } from '../edge-function.ts'
import type { AdProvider, AdStore } from './ad-account.ts'
import type { Operations } from './ad-operations.ts'

const META_TEMPLATES = {
  pause_low_stock: { label: 'Pause ads for low-stock products' },
  raise_budget_on_roas: { label: 'Raise budgets when return on ad spend beats 4×' },
  pause_low_margin: { label: 'Pause a campaign when a product’s margin drops' },
  daily_digest: { label: 'Email a daily performance digest' },
}
/**
 * save_rule takes its accepted keys from here, but a key only has an effect where runRules tests
 * for it.
 */
const TEMPLATES = {
  meta: META_TEMPLATES,
  google: {
    ...META_TEMPLATES,
    block_wasteful_terms: { label: 'Add wasteful search terms as negative keywords' },
    shopping_coverage: { label: 'Keep shopping coverage' },
  },
}
/**
 * Google's set contains Meta's, so its keys cover both providers.
 */
export type TemplateKey = keyof typeof TEMPLATES.google

const amount = z.number().min(0).max(1e9)
/**
 * Each constraint may be left out, which differs from 0: the runner falls back to its defaults
 * only for an absent one. A minStockUnits of 0 stays 0.
 */
const configSchema = z.object({
  enabled: z.boolean(),
  max_monthly_spend_usd: amount,
  approval_threshold_usd: amount.nullable(),
  constraints: z
    .object({ marginFloorPct: amount.max(100), minStockUnits: amount, maxSingleWriteUsd: amount })
    .partial(),
})
export type AutonomousConfig = z.infer<typeof configSchema>

export const listRules = ({ backend, storeId }: AdStore, provider: AdProvider) =>
  backend.database.query<{ template_key: TemplateKey; enabled: boolean }>(
    `select id, name, template_key, condition, action, enabled from ads_automation_rules
     where store_id = $1 and provider = $2 order by created_at`,
    [storeId, provider],
  )

/**
 * Gives null where nothing has been saved, which runRules takes as not autonomous. The casts to
 * float8 let amounts arrive as numbers, since numeric is commonly handed over as text.
 */
export async function readAutonomous({ backend, storeId }: AdStore, provider: AdProvider) {
  const [config] = await backend.database.query<AutonomousConfig>(
    `select enabled, max_monthly_spend_usd::float8, approval_threshold_usd::float8, constraints
     from ads_autonomous_config where store_id = $1 and provider = $2`,
    [storeId, provider],
  )
  return config ?? null
}

export const ruleReads = (provider: AdProvider): Operations => ({
  list_rules: async (store) => ({ rules: await listRules(store, provider), templates: TEMPLATES[provider] }),
  get_autonomous: async (store) => ({ config: await readAutonomous(store, provider) }),
})

export const ruleWrites = (provider: AdProvider): Operations => ({
  async save_rule({ backend, storeId }, call) {
    // Built per provider, so block_wasteful_terms is accepted for google and rejected for meta.
    const template_key = z.enum(Object.keys(TEMPLATES[provider]))
    const schema = z.object({
      id: z.guid().optional(),
      name: z.string().min(1).max(200),
      template_key,
      enabled: z.boolean(),
    })
    const { rule } = parseBody(call, z.object({ rule: schema }))
    // The caller may supply the id, so sending the same rule twice inserts it once. An existing
    // rule is left as it is; toggle_rule is what switches it.
    await backend.database.query(
      `insert into ads_automation_rules (store_id, provider, name, template_key, enabled, id)
       values ($1, $2, $3, $4, $5, coalesce($6, gen_random_uuid())) on conflict (id) do nothing`,
      [storeId, provider, rule.name, rule.template_key, rule.enabled, rule.id ?? null],
    )
  },
  async toggle_rule({ backend, storeId }, call) {
    const { id, enabled } = parseBody(call, z.object({ id: z.guid(), enabled: z.boolean() }))
    const changedRules = await backend.database.query(
      'update ads_automation_rules set enabled = $4 where store_id = $1 and provider = $2 and id = $3 returning id',
      [storeId, provider, id, enabled],
    )
    // No returned row means that no rule with this id belongs to this store and provider.
    if (!changedRules.length) throw new HttpError('not_found', 'This rule no longer exists.', 404)
  },
  async delete_rule({ backend, storeId }, call) {
    const { id } = parseBody(call, z.object({ id: z.guid() }))
    // Deleting a rule that is already gone succeeds, unlike toggling it.
    await backend.database.query(
      'delete from ads_automation_rules where store_id = $1 and provider = $2 and id = $3',
      [storeId, provider, id],
    )
  },
  /** Keeps the fields that the body leaves out. The hard limits count as one field. */
  async save_autonomous({ backend, storeId }, call) {
    const { config } = parseBody(call, z.object({ config: configSchema.partial() }))
    await backend.database.transaction(async (inside) => {
      // The update below needs a row to work on. The first save creates it with the column
      // defaults; later saves insert nothing.
      await inside.query(
        'insert into ads_autonomous_config (store_id, provider) values ($1, $2) on conflict do nothing',
        [storeId, provider],
      )
      // The record starts from the current row c and takes over only the keys present in the JSON.
      // {"enabled":true} leaves the amounts alone, while an explicit null clears the approval
      // threshold. constraints is replaced whole, so sending only minStockUnits drops a stored
      // marginFloorPct.
      await inside.query(
        `update ads_autonomous_config c set (enabled, max_monthly_spend_usd, approval_threshold_usd, constraints) = (
           select n.enabled, n.max_monthly_spend_usd, n.approval_threshold_usd, n.constraints
           from jsonb_populate_record(c, $3::text::jsonb) n)
         where store_id = $1 and provider = $2`,
        [storeId, provider, JSON.stringify(config)],
      )
    })
  },
})
