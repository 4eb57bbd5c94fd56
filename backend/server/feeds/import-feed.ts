import { resolveFieldOwnership } from '../../../src/services/integrations/field-ownership.ts'
import { categoriesIn, lastCategoryIn } from '../../../src/services/taxonomy/category-path.ts'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { asSender, currentSender } from '../database/sender.ts'
import { logFailure } from '../log.ts'
import type { Feed, FeedItem, RowError, Values } from './feed-items.ts'
import { pause } from './pause.ts'
import { type Existing, type ImportRules, planImport } from './plan-import.ts'
import { DEFAULT_CATEGORY, type Source } from './source.ts'

const BATCH_SIZE = 200
const MOST_CUSTOM_FIELDS = 100

export interface Tally {
  created: number
  updated: number
  /** Products of the store that the feed was compared with. */
  matched: number
  errors: RowError[]
  /** The SKUs that lost a price which had been set here. */
  repriced: string[]
  /** Those of new sizes that are sold online for the price of the others. */
  soldForOthers: string[]
}

/** A store's categories are a fixed set: one that a feed names and the store lacks becomes a subcategory of the default. */
export async function placesOf(
  { database }: Backend,
  storeId: string,
  defaultCategory?: string,
): Promise<ImportRules['place']> {
  const categories = await database.query<{ name: string }>(
    'select name from categories where store_id = $1',
    [storeId],
  )
  const names = new Map(categories.map(({ name }) => [name.toLowerCase(), name]))
  const fallbackName = String(defaultCategory ?? '').trim() || DEFAULT_CATEGORY
  const fallbackCategory = names.get(fallbackName.toLowerCase()) ?? fallbackName
  return (product) => {
    const category = String(product.category ?? '')
    const knownCategory = [category, ...categoriesIn(category)].flatMap(
      (name) => names.get(name.toLowerCase()) ?? [],
    )[0]
    const last = lastCategoryIn(category)
    const subcategory = product.subcategory ?? (names.has(last.toLowerCase()) ? undefined : last)
    return {
      category: knownCategory ?? fallbackCategory,
      ...(subcategory ? { subcategory: String(subcategory) } : {}),
    }
  }
}

async function customFieldsFor(
  { database }: Backend,
  source: Source,
  { products }: Feed,
): Promise<Set<string>> {
  if (source.auto_create_custom_fields !== false) {
    const columns = new Set(products.flatMap(([item]) => Object.keys(item?.product ?? {})))
    const names = [...columns].flatMap((column) => column.match(/^custom:(.+)/)?.[1] ?? [])
    await database.query(
      `insert into custom_field_definitions (store_id, entity_type, field_name, field_label, field_type, owner_scope)
       select $1, 'products', name, initcap(replace(name, '_', ' ')), 'text', 'store'
       from jsonb_array_elements_text($2::text::jsonb) name on conflict do nothing`,
      [source.store_id, JSON.stringify(names.slice(0, MOST_CUSTOM_FIELDS))],
    )
  }
  const fields = await database.query<{ field_name: string }>(
    `select field_name from custom_field_definitions where store_id = $1 and entity_type = 'products' and is_active`,
    [source.store_id],
  )
  return new Set(fields.map(({ field_name }) => `custom:${field_name}`))
}

async function addPlaceIds(inside: Queries, storeId: string, products: Values[]) {
  const categorised = products.filter(({ category }) => category)
  if (!categorised.length) return
  const keyOf = ({ category, subcategory }: Values) => JSON.stringify([category, subcategory])
  const places = await inside.query<{ key: string; ids: Values }>(
    `select key, app.place_for_import($1, key::jsonb ->> 0, key::jsonb ->> 1) as ids
     from jsonb_array_elements_text($2::text::jsonb) key`,
    [storeId, JSON.stringify([...new Set(categorised.map(keyOf))])],
  )
  const ids = new Map(places.map(({ key, ids }) => [key, ids]))
  for (const product of categorised) Object.assign(product, ids.get(keyOf(product)))
}

function* batchesOf(products: FeedItem[][]) {
  let batch: FeedItem[][] = []
  let size = 0
  for (const items of products) {
    batch.push(items)
    size += items.length
    if (size < BATCH_SIZE) continue
    yield batch
    batch = []
    size = 0
  }
  if (batch.length) yield batch
}

/** Shares the stock of variants with the shop that they come from: of new ones in their transaction, at the end of all. */
export type LinkStock = (inside: Queries, newSkus?: ReadonlySet<unknown>) => Promise<void>

/** Creates and updates products, a transaction for each batch, and counts into `tally`. It never deletes. */
export async function importFeed(
  backend: Backend,
  source: Source,
  feed: Feed,
  tally: Tally,
  linkShopStock?: LinkStock,
): Promise<void> {
  const { database } = backend
  const [clock] = await database.query<{ now: number; zone: string }>(
    'select (extract(epoch from app.now()) * 1000)::float8 as now, app.store_time_zone($1) as zone',
    [source.store_id],
  )
  const rules: ImportRules = {
    now: clock?.now ?? Date.now(),
    zone: clock?.zone ?? 'UTC',
    setsStock: source.source_type === 'push',
    listsAll: source.source_type !== 'push',
    listsSalePrices: feed.hasSalePrices,
    owners: resolveFieldOwnership(source.field_ownership),
    createsOnly: source.update_strategy === 'create_only',
    publishes: source.publish_on_import === true,
    sharesStock: source.source_type === 'shopify_pull',
    customFields: await customFieldsFor(backend, source, feed),
    place: await placesOf(backend, source.store_id, source.field_mapping?.default_category),
  }
  const importedIds = new Set<string>()

  async function write(batch: FeedItem[][]) {
    const result = await database.transaction(async (inside) => {
      const [batchState] = await inside.query<{ found: Existing[] }>(
        'select app.read_for_import($1, $2, array(select jsonb_array_elements_text($3::text::jsonb))) as found',
        [source.store_id, source.id, JSON.stringify(batch.flat().map(({ sku }) => sku))],
      )
      const { plan, ...outcome } = planImport(batch, batchState?.found ?? [], rules, importedIds)
      if (Object.values(plan).every((rows) => !rows.length)) return outcome
      await addPlaceIds(inside, source.store_id, [...plan.newProducts, ...plan.changedProducts])
      const [writeResult] = await inside.query<{ refused: RowError[] }>(
        'select app.write_import($1, $2, $3::text::jsonb) as refused',
        [source.store_id, source.id, JSON.stringify(plan)],
      )
      // What is sold from now on is told to the shop, also if this run gets no further.
      if (plan.newVariants.length)
        await linkShopStock?.(inside, new Set(plan.newVariants.map(({ sku }) => sku)))
      return { ...outcome, errors: [...outcome.errors, ...(writeResult?.refused ?? [])] }
    })
    for (const id of result.met) importedIds.add(id)
    tally.matched += result.met.size
    tally.created += result.created
    tally.updated += result.updated
    tally.errors.push(...result.errors)
    tally.repriced.push(...result.repriced)
    tally.soldForOthers.push(...result.soldForOthers)
  }

  /** A product that the database refuses is found by halving, and the others are written. So is what takes it too long. */
  async function writeAround(batch: FeedItem[][]) {
    try {
      await write(batch)
    } catch (error) {
      if (!/^(22|23505|23514|40|54|57014)/.test(Object(error).code)) throw error
      if (batch.length > 1) {
        await writeAround(batch.slice(0, batch.length >> 1))
        await writeAround(batch.slice(batch.length >> 1))
        return
      }
      logFailure('catalogue import', error)
      tally.errors.push(
        ...batch.flat().map(({ row, sku }) => ({ row, sku, reason: 'This product could not be saved.' })),
      )
    }
  }

  let analyzeAt = BATCH_SIZE
  for (const batch of batchesOf(feed.products)) {
    await writeAround(batch)
    // With the statistics of an empty store, foreign keys are checked by scanning it.
    if (tally.created >= analyzeAt) {
      // Never long, and not for this sender alone.
      await asSender({ ...currentSender(), limitMs: Number.POSITIVE_INFINITY }, () =>
        database.query(
          'analyze products (id, store_id, name), product_variants (id, store_id, sku, product_id)',
        ),
      )
      analyzeAt *= 10
    }
    await pause()
  }
}
