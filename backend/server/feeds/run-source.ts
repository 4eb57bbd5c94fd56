import { ONE_ONLINE_PRICE } from '../../../src/services/products/online-price.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { logFailure } from '../log.ts'
import { fetchShopifyCatalogue, linkStock } from '../shopify/catalogue.ts'
import { currencyOf } from '../store-currency.ts'
import { CUT_ROW, type Feed, type FeedItem, pricesBeside, readRecords, type Values } from './feed-items.ts'
import { fetchFeed } from './fetch-feed.ts'
import { importFeed, type LinkStock, placesOf, type Tally } from './import-feed.ts'
import { brokenFeed } from './parse-feed.ts'
import type { Source } from './source.ts'

const LOGGED_ERRORS = 100
const NAMED_SKUS = 20

const RENEW_MS = 10_000
/**
 * Whether a source is free to run. A run renews its time, so one that hasn't for this long has ended with its process. One
 * to come was noted before the clock was put back.
 */
export const IS_IDLE = `(last_sync_status is distinct from 'in_progress'
  or last_sync_at not between app.now() - interval '30 seconds' and app.now() + interval '30 seconds')`

async function recordRun(
  { database }: Backend,
  source: Source,
  trigger: string,
  total: number,
  tally: Tally,
  { failure, losses, notes }: { failure?: string; losses: string[]; notes: string[] },
) {
  const { created, updated, matched, errors } = tally
  const failedCount = new Set(errors.map(({ row }) => row)).size
  // A product that is up to date but for a price that was left out has not failed.
  const isFailure = failure !== undefined || (failedCount === total && !created && !matched)
  const status = isFailure ? 'failed' : failedCount ? 'partial' : 'success'
  // Lost columns or products don't fail a run, but the store is told, or it would go on selling at old prices.
  const error =
    failure ?? (isFailure ? `No row could be imported. ${errors[0]?.reason}` : losses.join(' ') || null)
  const summary = {
    rows_total: total,
    rows_created: created,
    rows_updated: updated,
    rows_skipped: Math.max(0, total - created - updated - failedCount),
    rows_failed: failedCount,
  }
  const shownErrors = [
    ...[failure, ...losses, ...notes].flatMap((reason) => (reason ? [{ row: 0, reason }] : [])),
    ...errors.sort((one, other) => one.row - other.row),
  ].slice(0, LOGGED_ERRORS)
  await database.query(
    `with source as (
       update merchant_ingestion_sources set last_sync_status = $3, last_sync_error = $4, last_sync_at = app.now() where id = $2
     )
     insert into merchant_ingestion_logs
       (store_id, status, trigger, format, errors, rows_total, rows_created, rows_updated, rows_skipped, rows_failed)
     values ($1, $3, $5, $6, $7::text::jsonb, $8, $9, $10, $11, $12)`,
    [
      source.store_id,
      source.id,
      status,
      error,
      trigger,
      source.format,
      JSON.stringify(shownErrors),
      ...Object.values(summary),
    ],
  )
  return { status, error, summary, errors: shownErrors }
}

/** A feed without SKUs matches nothing, and what one without prices adds would cost nothing. */
async function requireColumns({ database }: Backend, storeId: string, feed: Feed) {
  const { products, errors, hasSkus, hasPrices } = feed
  if (!hasSkus && errors.length) throw brokenFeed('The feed has no column with SKUs.')
  const namedItems = products.flat().filter(({ product }) => product.name)
  if (hasPrices || !namedItems.length) return
  const [match] = await database.query<{ known: number }>(
    `select count(distinct sku)::int as known from product_variants
     where store_id = $1 and deleted_at is null and sku in (select jsonb_array_elements_text($2::text::jsonb))`,
    [storeId, JSON.stringify(namedItems.map(({ sku }) => sku))],
  )
  if ((match?.known ?? 0) < namedItems.length)
    throw brokenFeed('The feed has no column with prices, which new products need.')
}

/** Those of rows that couldn't be read, too. */
const skusIn = ({ products, errors }: Feed) =>
  JSON.stringify([...products.flat(), ...errors].flatMap(({ sku }) => sku ?? []))

function listSkus(skus: string[]): string {
  const remainder = skus.length > NAMED_SKUS ? ` and ${skus.length - NAMED_SKUS} more` : ''
  return `${skus.slice(0, NAMED_SKUS).join(', ')}${remainder}.`
}

/**
 * An import never takes a product off sale, so the store is told once of those that have left the feed. Where that is half
 * of them at once, the feed has probably lost a part.
 */
async function noteOfUnlisted({ database }: Backend, source: Source, feed: Feed) {
  const [missingItems] = await database.query<{ skus: string[] | null }>(
    'select app.take_unlisted($1, array(select jsonb_array_elements_text($2::text::jsonb))) as skus',
    [source.id, skusIn(feed)],
  )
  const missingSkus = missingItems?.skus ?? []
  return {
    isHalf: missingSkus.length >= feed.products.flat().length + feed.errors.length,
    note: missingSkus.length
      ? `No longer listed by this source, and still here with their last price and stock: ${listSkus(missingSkus)}`
      : null,
  }
}

/** A column that was renamed, or is gone, is not missed otherwise: its products just keep what they have. */
async function noteOfLostFields({ database }: Backend, source: Source, feed: Feed): Promise<string[]> {
  const items = feed.products.flat()
  if (!items.length || source.update_strategy === 'create_only') return []
  const absentFields = ['price', 'stock', 'cost_price'].filter((field) =>
    items.every(({ variant }) => variant[field] === undefined),
  )
  const lostFields = await database.query<{ field: string }>(
    `select field from jsonb_array_elements_text($2::text::jsonb) field
     where exists (select from app.imported_values where source_id = $1 and is_listed and fields ? field)`,
    [source.id, JSON.stringify(absentFields)],
  )
  return lostFields.map(({ field }) =>
    field === 'price' && feed.hasPrices
      ? 'No price of this source could be used, so products keep theirs. The sync history says why.'
      : `This source no longer gives a ${field.replace('_', ' ')}, so products keep theirs. If its column was renamed, have the old name restored.`,
  )
}

const noteOfRepriced = ({ repriced }: Tally): string[] =>
  repriced.length
    ? [
        `Prices that you had changed here were replaced by this source’s; to keep your own, choose “Me” under Field Ownership: ${listSkus(repriced)}`,
      ]
    : []

const noteOfSoldForOthers = ({ soldForOthers }: Tally): string[] =>
  soldForOthers.length
    ? [`New sizes are sold online at the price of the others. ${ONE_ONLINE_PRICE} ${listSkus(soldForOthers)}`]
    : []

/**
 * Leaves out the last row of a feed that was cut off amid its last cell: no line break ends it, products are gone, and a
 * value is the beginning of what it was, as 19 of 1990.
 */
async function dropCutRow({ database }: Backend, source: Source, feed: Feed) {
  const last = feed.products.flat().find(({ mayBeCut }) => mayBeCut)
  if (!last) return
  const [earlier] = await database.query<{ fields: Values | null }>(
    `select app.last_import_of(v.product_id, $1) || app.last_import_of(v.id, $1) as fields from product_variants v
     where v.store_id = $2 and v.sku = $3 and v.deleted_at is null
       and app.lacks_listed($1, array(select jsonb_array_elements_text($4::text::jsonb)))`,
    [source.id, source.store_id, last.sku, skusIn(feed)],
  )
  const isCut = Object.entries({ ...last.product, ...last.variant }).some(([field, value]) => {
    const [now, before] = [String(value ?? ''), String(earlier?.fields?.[field] ?? '')]
    return now !== '' && now !== before && before.startsWith(now)
  })
  if (!isCut) return
  feed.products = feed.products
    .map((sizes) => sizes.filter((item) => item !== last))
    .filter((sizes) => sizes.length)
  feed.errors.push({ row: last.row, sku: last.sku, reason: CUT_ROW })
}

/**
 * Spells the SKUs of a feed as the store does, unless the feed has both: "TEA-1" is no second product beside "tea-1", nor is
 * "123" beside the "00123" of the same name, or the other way round: a spreadsheet has dropped the zeros.
 */
async function adoptSkus({ database }: Backend, source: Source, feed: Feed) {
  const items = feed.products.flat()
  const skus = new Set(items.map(({ sku }) => sku))
  const hasNames = items.some(({ product }) => product.name)
  const numbers = feed.products.flatMap((sizes) => {
    // Often only the first size has the name. Goods without any are those that are there only if the feed has no names.
    const name = sizes.find(({ product }) => product.name)?.product.name ?? (hasNames ? '' : undefined)
    return sizes.flatMap(({ sku }) => (/^0*[1-9]\d*$/.test(sku) ? { sku, name } : []))
  })
  const spellings = await database.query<{ given: string; own: string }>(
    `select given, min(own) as own from (
       select given, v.sku as own from jsonb_array_elements_text($2::text::jsonb) given
       join product_variants v on v.store_id = $1 and lower(v.sku) = lower(given) and v.deleted_at is null
       union all
       select item.sku, v.sku from jsonb_to_recordset($3::text::jsonb) item (sku text, name text)
       join product_variants v on v.store_id = $1 and ltrim(v.sku, '0') = ltrim(item.sku, '0') and v.sku <> item.sku and v.deleted_at is null
       join products p on p.id = v.product_id
       where item.name is null or lower(item.name) in (lower(p.name), lower(app.last_import_of(p.id, $4) ->> 'name'))
     ) spellings group by given having not bool_or(own = given)`,
    [source.store_id, JSON.stringify([...skus]), JSON.stringify(numbers), source.id],
  )
  const ownSpellings = new Map(spellings.map(({ given, own }) => [given, own]))
  for (const item of items) {
    const own = ownSpellings.get(item.sku)
    if (!own || skus.has(own)) continue
    skus.add(own)
    item.sku = own
  }
}

/**
 * Some lists only number their lines. Once one is added above others, each product would get the name, price and stock of
 * its neighbour.
 */
async function refuseMovedLines({ database }: Backend, source: Source, { products, errors }: Feed) {
  const items = products.flat()
  const lineCount = items.length + errors.length
  if (!items.every(({ sku }) => /^[1-9]\d*$/.test(sku) && Number(sku) <= lineCount)) return
  const importedNames = await database.query<{ sku: string; name: string }>(
    `select v.sku, app.last_import_of(p.id, $2) ->> 'name' as name
     from product_variants v join products p on p.id = v.product_id
     where v.store_id = $1 and v.deleted_at is null and app.last_import_of(p.id, $2) ->> 'name' is not null
       and v.sku in (select jsonb_array_elements_text($3::text::jsonb))`,
    [source.store_id, source.id, JSON.stringify(items.map(({ sku }) => sku))],
  )
  const nameOf = new Map(importedNames.map(({ sku, name }) => [sku, name.toLowerCase()]))
  const nameIn = ({ product }: FeedItem) => String(product.name ?? '').toLowerCase()
  const renamedItems = items.filter((item) => (nameOf.get(item.sku) ?? nameIn(item)) !== nameIn(item))
  const freedNames = new Set(renamedItems.map(({ sku }) => nameOf.get(sku)))
  const moved = renamedItems.find((item) => freedNames.has(nameIn(item)))
  if (moved)
    throw brokenFeed(
      `The feed only numbers its lines, and these have moved: ${moved.sku} was another product than "${moved.product.name}". Nothing was changed. Give each product a code that it keeps, in a column called "SKU".`,
    )
}

/** Where a supplier gives all goods new codes, or moves the column of codes, each product would be there twice. */
async function refuseNewCodes({ database }: Backend, source: Source, feed: Feed) {
  const namedItems = feed.products.flat().filter(({ product }) => product.name)
  const names = namedItems.map(({ sku, product }) => ({ sku, name: product.name }))
  const recodedItems = await database.query<{ sku: string; former: string; name: string; gone: number }>(
    `with missing as materialized (
       select lower(app.last_import_of(p.id, $2) ->> 'name') as name, min(v.sku) as sku, count(*) as sizes
       from app.imported_values i join product_variants v on v.id = i.record_id and v.deleted_at is null
       join products p on p.id = v.product_id and p.deleted_at is null
       where i.source_id = $2 and i.is_listed and v.sku not in (select jsonb_array_elements_text($4::text::jsonb))
       group by 1)
     select item.sku, missing.sku as former, item.name, (select sum(sizes)::int from missing) as gone
     from jsonb_to_recordset($3::text::jsonb) item (sku text, name text) join missing on missing.name = lower(item.name)
     where not exists (select from product_variants v where v.store_id = $1 and v.sku = item.sku and v.deleted_at is null)`,
    [source.store_id, source.id, JSON.stringify(names), skusIn(feed)],
  )
  const [first] = recodedItems
  // New sizes of a product have its name, too.
  if (first && Math.min(recodedItems.length, first.gone) * 2 > namedItems.length)
    throw brokenFeed(
      `The feed has other codes for the same products: "${first.name}" was ${first.former} and is ${first.sku}. Nothing was changed, or you would have each product twice. Have the old codes restored in a column called "SKU", or delete the old products first if the new ones are to stay.`,
    )
}

/** Imports the records that `load` returns and logs the run. A failure is a result like any other. */
export async function runImport(
  backend: Backend,
  source: Source,
  trigger: string,
  load: () => Promise<unknown[]>,
  linkShopStock?: LinkStock,
) {
  const tally: Tally = { created: 0, updated: 0, matched: 0, errors: [], repriced: [], soldForOthers: [] }
  let total = 0
  let failure: string | undefined
  let losses: string[] = []
  const notes: string[] = []
  try {
    const isFeed = source.source_type === 'feed_pull'
    const feed = await readRecords(await load(), await currencyOf(backend, source.store_id), isFeed)
    total = feed.products.flat().length + feed.errors.length
    if (!total) throw brokenFeed('The feed holds no products.')
    if (isFeed) await adoptSkus(backend, source, feed)
    if (isFeed) await requireColumns(backend, source.store_id, feed)
    if (isFeed) await refuseMovedLines(backend, source, feed)
    if (isFeed) await refuseNewCodes(backend, source, feed)
    await dropCutRow(backend, source, feed)
    if (isFeed) losses = await noteOfLostFields(backend, source, feed)
    tally.errors = feed.errors
    await importFeed(backend, source, feed, tally, linkShopStock)
    notes.push(...noteOfSoldForOthers(tally))
    if (source.source_type !== 'push') {
      notes.push(...noteOfRepriced(tally))
      const { note, isHalf } = await noteOfUnlisted(backend, source, feed)
      if (note) (isHalf ? losses : notes).push(note)
    }
    await linkShopStock?.(backend.database)
  } catch (error) {
    if (!(error instanceof HttpError)) logFailure('catalogue import', error)
    failure = error instanceof HttpError ? error.message : 'The import stopped unexpectedly.'
  }
  return recordRun(backend, source, trigger, total, tally, { failure, losses, notes })
}

const lastRuns = new Map<string, Promise<unknown>>()

/** A catalogue may take much memory while it is read, and a store may have any number of sources. */
async function afterOthersOfStore<Result>(storeId: string, work: () => Promise<Result>): Promise<Result> {
  const earlierRun = lastRuns.get(storeId)
  const run = (async () => {
    await earlierRun?.catch(() => {})
    return work()
  })()
  lastRuns.set(storeId, run)
  try {
    return await run
  } finally {
    if (lastRuns.get(storeId) === run) lastRuns.delete(storeId)
  }
}

/** Runs a feed or a Shopify source. Undefined if it is switched off, or running already. */
export async function runSource(backend: Backend, sourceId: string, trigger: 'manual' | 'scheduled') {
  const [source] = await backend.database.query<Source>(
    `update merchant_ingestion_sources set last_sync_status = 'in_progress', last_sync_at = app.now()
     where id = $1 and is_enabled and source_type <> 'push' and ${IS_IDLE} returning *`,
    [sourceId],
  )
  if (!source) return undefined
  const renewal = setInterval(() => {
    backend.database
      .query(
        `update merchant_ingestion_sources set last_sync_at = app.now() where id = $1 and last_sync_status = 'in_progress'`,
        [sourceId],
      )
      .catch(() => {})
  }, RENEW_MS)
  try {
    return await afterOthersOfStore(source.store_id, () => runClaimed(backend, source, trigger))
  } finally {
    clearInterval(renewal)
  }
}

function runClaimed(backend: Backend, source: Source, trigger: string) {
  if (source.source_type === 'feed_pull')
    return runImport(backend, source, trigger, () => fetchFeed(backend, source.feed_url, source.format))
  let catalogue: Awaited<ReturnType<typeof fetchShopifyCatalogue>> = { records: [], levels: [] }
  const load = async () => {
    catalogue = await fetchShopifyCatalogue(backend, source)
    return catalogue.records
  }
  return runImport(backend, source, trigger, load, (inside, newSkus) =>
    linkStock(inside, source, catalogue.levels, newSkus),
  )
}

type Previewed = Pick<Source, 'store_id' | 'feed_url' | 'field_mapping'> & { format: string }

async function readPreview(backend: Backend, source: Source | Previewed, limit: number) {
  const kind = 'source_type' in source && source.source_type
  if (kind === 'push')
    throw new HttpError(
      'invalid_request',
      'Your own system sends these products, so there is no feed to preview.',
    )
  const records =
    'source_type' in source && kind === 'shopify_pull'
      ? (await fetchShopifyCatalogue(backend, source)).records
      : await fetchFeed(backend, source.feed_url, source.format)
  const currency = await currencyOf(backend, source.store_id)
  const feed = await readRecords(records, currency, kind !== 'shopify_pull')
  if (kind !== 'shopify_pull') await requireColumns(backend, source.store_id, feed)
  const { products, errors } = feed
  if (!products.length && errors[0]) throw brokenFeed(`No row could be imported. ${errors[0].reason}`)
  const place = await placesOf(backend, source.store_id, source.field_mapping?.default_category)
  const prices = pricesBeside(records)
  return {
    summary: { products: products.length, variants: products.flat().length },
    note: prices
      ? `Your products would sell for the "${prices[0]}", not the "${prices[1]}". If that is wrong, have the feed’s "${prices[0]}" renamed to "Cost price".`
      : null,
    products: products.slice(0, limit).map((items) => {
      const product = items[0]?.product ?? {}
      const { name = items[0]?.sku, image = null, brand = null } = product
      return { name, image, brand, subcategory: null, ...place(product), variant_count: items.length }
    }),
  }
}

/** A feed may take much memory while it is read. */
const previewedStores = new Set<string>()

export async function previewSource(backend: Backend, source: Source | Previewed, limit: number) {
  if (previewedStores.has(source.store_id))
    throw new HttpError('preview_running', 'A feed of this store is being read. Try again in a minute.', 409)
  previewedStores.add(source.store_id)
  try {
    return await readPreview(backend, source, limit)
  } finally {
    previewedStores.delete(source.store_id)
  }
}
