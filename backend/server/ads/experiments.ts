/*
 * Stores ad experiments, measures their versions on the live figures of Google Ads and pauses the
 * ads of the versions that lose. Concluding starts with a fresh measurement, which writes the
 * figures both to the database and to the variants in memory, and the ranking and the significance
 * test then read those same objects. An ad belongs to a version by its headlines alone. An
 * experiment goes from draft to running once an ad matches one of its versions, and ends as
 * promoted or concluded.
 */
import * as z from 'zod'
import { type EdgeCall, HttpError, parseBody } from '../edge-function.ts'
import type { AdStore } from './ad-account.ts'
import { policyFaultOf, variantSchema } from './ad-copy.ts'
import { googleAccount, googleAds, googleCustomerOf } from './google-client.ts'

interface Variant extends z.infer<typeof variantSchema> {
  id: string
  impressions: number
  conversions: number
}

interface Experiment {
  id: string
  status: string
  min_sample: number
  confidence_target: number
  variants: Variant[]
}

export const listExperiments = ({ backend, storeId }: AdStore) =>
  backend.database.query<Experiment>(
    `select e.id, e.name, e.status, e.winner_variant_id, e.min_sample, e.confidence_target::float8,
       (select jsonb_agg(v order by v.position) from ads_experiment_variants v
        where v.store_id = $1 and v.experiment_id = e.id) as variants
     from ads_experiments e where e.store_id = $1 order by e.created_at desc`,
    [storeId],
  )

/**
 * Because min_sample is at least 1, an unforced conclusion doesn't reach the significance test
 * while a version has no impressions.
 */
const experimentSchema = z.object({
  id: z.guid().optional(),
  name: z.string().min(1).max(200),
  variants: z.array(variantSchema).min(2).max(5),
  min_sample: z.int().min(1).max(1e9),
  confidence_target: z.number().min(0.5).max(0.999),
})

export async function saveExperiment({ backend, storeId }: AdStore, call: EdgeCall) {
  const { experiment } = parseBody(call, z.object({ experiment: experimentSchema }))
  const { name, variants, min_sample, confidence_target } = experiment
  const fault = policyFaultOf(variants)
  if (fault) throw new HttpError('policy_violation', fault)
  // If the ID exists already, the first insert returns no row, so the second selects nothing and a
  // repeated save changes nothing. Being one statement, it saves the experiment and its versions
  // together or not at all. Positions count from 1 in the order of the list.
  await backend.database.query(
    `with saved as (
       insert into ads_experiments (store_id, name, min_sample, confidence_target, id)
       values ($1, $2, $3, $4, coalesce($6, gen_random_uuid())) on conflict (id) do nothing returning id)
     insert into ads_experiment_variants (store_id, experiment_id, position, label, headlines, descriptions)
     select $1, saved.id, n, v ->> 'label', v -> 'headlines', v -> 'descriptions'
     from saved, jsonb_array_elements($5::text::jsonb) with ordinality given (v, n)`,
    [storeId, name, min_sample, confidence_target, JSON.stringify(variants), experiment.id ?? null],
  )
}

const isOpen = ({ status }: Experiment) => status === 'draft' || status === 'running'
const signature = (headlines: (string | undefined)[] = []) => headlines.toSorted().join('\n').toLowerCase()

/** Updates the open experiments. A version's figures are those of the account's ads with exactly its headlines. */
export async function measureExperiments(store: AdStore) {
  const open = (await listExperiments(store)).filter(isOpen)
  // Without an open experiment Google isn't asked, so a store with no connected account gets an
  // empty result here and not an error.
  const ads = open.length ? await googleAds(await googleCustomerOf(store)) : []
  const adsOf = ({ headlines }: Variant) =>
    ads.filter(
      ({ adGroupAd }) =>
        signature(adGroupAd?.ad?.responsiveSearchAd?.headlines?.map(({ text }) => text)) ===
        signature(headlines),
    )
  for (const variant of open.flatMap(({ variants }) => variants)) {
    const ownAds = adsOf(variant)
    // A version that no ad matches keeps its earlier figures.
    if (!ownAds.length) continue
    // Google writes 64-bit integers as text in JSON, so without Number the sum would join digits.
    variant.impressions = ownAds.reduce((sum, { metrics }) => sum + Number(metrics?.impressions ?? 0), 0)
    variant.conversions = ownAds.reduce((sum, { metrics }) => sum + (metrics?.conversions ?? 0), 0)
    await store.backend.database.query(
      `with measured as (
         update ads_experiment_variants set impressions = $2, conversions = $3 where id = $1 returning experiment_id)
       update ads_experiments set status = 'running' where id in (select * from measured) and status = 'draft'`,
      [variant.id, variant.impressions, variant.conversions],
    )
  }
  return { open, adsOf }
}

const rateOf = ({ conversions, impressions }: Variant) => (impressions ? conversions / impressions : 0)

/** A two-sided z-test of two proportions, with Pólya's approximation of the normal distribution. */
function confidenceOf(one: Variant, other: Variant): number {
  const pooledRate = (one.conversions + other.conversions) / (one.impressions + other.impressions)
  const variance = pooledRate * (1 - pooledRate) * (1 / one.impressions + 1 / other.impressions)
  // Without impressions on either side the variance is NaN, which this form of the test catches
  // too. For 50 and 30 conversions of 1000 impressions each, the pooled rate is 0.04, the variance
  // 0.0000768 and the confidence about 0.98.
  if (!(variance > 0)) return 0
  return Math.sqrt(1 - Math.exp((-2 * (rateOf(one) - rateOf(other)) ** 2) / variance / Math.PI))
}

export async function concludeExperiment(store: AdStore, call: EdgeCall) {
  const body = parseBody(call, z.object({ experiment_id: z.guid(), force: z.boolean().default(false) }))
  const { open, adsOf } = await measureExperiments(store)
  const experiment = open.find(({ id }) => id === body.experiment_id)
  // The sort is stable, so of equal rates the version with the earlier position wins.
  const [winner, ...losers] = experiment?.variants.toSorted((a, b) => rateOf(b) - rateOf(a)) ?? []
  if (!experiment || !winner) throw new HttpError('not_found', 'This experiment is no longer open.', 404)
  // Force skips both the sample size and the significance, so the best rate so far wins.
  if (!body.force) {
    if (experiment.variants.some(({ impressions }) => impressions < experiment.min_sample))
      return { concluded: false, promoted: false, reason: 'min_sample_not_met' }
    if (losers.some((loser) => confidenceOf(winner, loser) < experiment.confidence_target))
      return { concluded: false, promoted: false, reason: 'not_significant' }
  }
  const account = googleAccount(await googleCustomerOf(store))
  const losing = losers.flatMap(adsOf).filter(({ adGroupAd }) => adGroupAd?.status === 'ENABLED')
  // The ads are paused before the status is written, so if Google refuses one, the experiment
  // stays open.
  for (const { adGroupAd } of losing) await account.setAdRunning(adGroupAd?.resourceName ?? '', false)
  const promoted = losing.length > 0
  await store.backend.database.query(
    'update ads_experiments set status = $2, winner_variant_id = $3 where id = $1',
    [experiment.id, promoted ? 'promoted' : 'concluded', winner.id],
  )
  return { concluded: true, promoted, queued_for_approval: false }
}
