/*
 * Plans changes to collections and product tags from sales figures. The plans read through the
 * backend and work out the target state, then return an `apply` that writes it inside the runner's
 * transaction; when the target is already met they return a plan without one. The tagging template
 * also depends on its own history: the `tagged_products` in its run record tell the next run which
 * tags it may take off.
 */
import * as z from 'zod'
import { formatCount } from '../../../../src/foundation/text/plural.ts'
import type { Queries } from '../../database/database.ts'
import { HttpError } from '../../edge-function.ts'
import { count, days, defineTemplate, type Plan, type RunContext } from '../template.ts'

/**
 * With `onlineOnly` false the `not $4` lets products through that are not in the online store.
 * Ties are settled by id, so equal sales give the same order on each run and cause no needless
 * change.
 */
function bestSellers({ backend, storeId }: RunContext, window: number, most: number, onlineOnly: boolean) {
  return backend.database.query<{ id: string; name: string; units: number }>(
    `select p.id, p.name, s.units::float8 from app.units_sold($1, $2) s join products p on p.id = s.product_id
     where s.units > 0 and p.deleted_at is null and p.is_active and (p.is_online_enabled or not $4)
     order by s.units desc, p.id limit $3`,
    [storeId, window, most, onlineOnly],
  )
}

/**
 * A deleted collection ends the plan with an error, not with an empty member list that would look
 * like a collection to fill.
 */
async function membersOf({ backend, storeId }: RunContext, collectionId: string) {
  const [collection] = await backend.database.query<{ name: string; members: string[] }>(
    `select name, to_jsonb(app.collection_members(c)) as members from product_collections c
     where id = $1 and store_id = $2 and deleted_at is null`,
    [collectionId, storeId],
  )
  if (!collection) throw new HttpError('not_found', 'The collection of this workflow no longer exists.', 404)
  return collection
}

/**
 * Returns the write as a function, to be called later with the runner's transaction. Callers pass
 * the complete list in its final order, not just the differences.
 */
const setMembers = (storeId: string, collectionId: string, ids: string[]) => (inside: Queries) =>
  inside.query('select set_collection_members($1, $2, $3::uuid[])', [storeId, collectionId, ids])

const nothingSold = (window: number): Plan => ({
  outcome: 'skipped',
  summary: `Nothing sold in the last ${formatCount(window, 'day')}, so there is nothing to go by.`,
  basis: { window_days: window, units_sold: 0 },
})

const unitsOf = (products: { units: number }[]) => products.reduce((sum, { units }) => sum + units, 0)

/**
 * A factory, so that templates can differ in their usual window and share the rest.
 */
export const rotateCollection = (usualDays: number) =>
  defineTemplate({
    condition: { window_days: days(usualDays) },
    action: { collection_id: z.guid(), size: count(12) },
    async plan(context, { window_days }, { collection_id, size }) {
      const { name, members } = await membersOf(context, collection_id)
      const bestProducts = await bestSellers(context, window_days, size, true)
      if (!bestProducts[0]) return nothingSold(window_days)
      const ids = bestProducts.map(({ id }) => id)
      const addedCount = ids.filter((id) => !members.includes(id)).length
      const removedCount = members.filter((id) => !ids.includes(id)).length
      const basis = {
        window_days,
        units_sold: unitsOf(bestProducts),
        best_seller: bestProducts[0].name,
        added: addedCount,
        removed: removedCount,
      }
      // Compares order as well as content. If the members are a, b and the ranking is now b, a,
      // the collection is rewritten although 0 were added and 0 removed.
      if (ids.join() === members.join()) {
        return { outcome: 'evaluated', summary: `"${name}" already shows what sells best.`, basis }
      }
      return {
        outcome: 'acted',
        summary: `"${name}" now shows ${formatCount(ids.length, 'best seller')}: ${addedCount} added, ${removedCount} removed.`,
        basis,
        apply: setMembers(context.storeId, collection_id, ids),
      }
    },
  })

export const retireStaleMembers = defineTemplate({
  condition: { days_without_sale: days(60) },
  action: { collection_id: z.guid(), min_size: count(4) },
  async plan(context, { days_without_sale }, { collection_id, min_size }) {
    const { name, members } = await membersOf(context, collection_id)
    // Products created within the window are spared, since they had no full window in which to
    // sell. Sorting by position from the end makes the last members the first to go.
    const stale = await context.backend.database.query<{ id: string }>(
      `select id from products where id = any ($3::uuid[]) and created_at < app.now() - make_interval(days => $2)
         and id not in (select product_id from app.units_sold($1, $2))
       order by array_position($3::uuid[], id) desc`,
      [context.storeId, days_without_sale, members],
    )
    // With 10 members, 8 of them stale, and a minimum of 4, the last 6 stale ones leave. Without
    // `Math.max` a collection of 3 would give `slice(0, -1)`, which removes members from a
    // collection already below its minimum.
    const leavingIds = stale.slice(0, Math.max(0, members.length - min_size)).map(({ id }) => id)
    const basis = {
      days_without_sale,
      members: members.length,
      stale: stale.length,
      removed: leavingIds.length,
      min_size,
    }
    if (leavingIds.length === 0) {
      const summary = stale.length
        ? `"${name}" is at its minimum size.`
        : `Nothing in "${name}" has gone stale.`
      return { outcome: 'evaluated', summary, basis }
    }
    return {
      outcome: 'acted',
      summary: `Removed ${formatCount(leavingIds.length, 'product')} that stopped selling from "${name}".`,
      basis,
      apply: setMembers(
        context.storeId,
        collection_id,
        members.filter((id) => !leavingIds.includes(id)),
      ),
    }
  },
})

export const tagTopSellers = defineTemplate({
  condition: { window_days: days(30) },
  action: { tag: z.string().trim().min(1).max(40).default('Bestseller'), size: count(10) },
  async plan(context, { window_days }, { tag, size }) {
    const bestProducts = await bestSellers(context, window_days, size, false)
    if (bestProducts.length === 0) return nothingSold(window_days)
    // A tag that the merchant put on a product by hand stays there.
    const [last] = await context.backend.database.query<{ ids: string[] }>(
      `select basis -> 'tagged_products' as ids from automation_workflow_runs
       where workflow_id = $1 and basis -> 'tagged_products' is not null order by created_at desc limit 1`,
      [context.workflowId],
    )
    // Empty on the first run and in a trial, where the workflow id is null and matches no row;
    // then no tag is taken off. Skipped runs store no list, so the query reaches back to the
    // newest run that did.
    const ownIds = last?.ids ?? []
    const values = [context.storeId, tag, bestProducts.map(({ id }) => id), ownIds]
    // Finds products whose tag disagrees with their rank, among the best sellers and those tagged
    // by earlier runs. A best seller without the tag matches, as does an earlier one that still
    // has it; a product outside both lists does not. `coalesce` treats missing tags as untagged.
    const wronglyTagged = `store_id = $1 and deleted_at is null and coalesce($2 = any (tags), false) <> (id = any ($3::uuid[]))
      and id = any ($3::uuid[] || $4::uuid[])`
    const changedProducts = await context.backend.database.query<{ id: string; gains: boolean }>(
      `select id, id = any ($3::uuid[]) as gains from products where ${wronglyTagged}`,
      values,
    )
    const gainingIds = changedProducts.flatMap(({ id, gains }) => (gains ? id : []))
    const taggedCount = gainingIds.length
    // A best seller that already had the tag from someone else is left out of `tagged_products`,
    // so that a later run does not take it off.
    const basis = {
      window_days,
      units_sold: unitsOf(bestProducts),
      tagged: taggedCount,
      untagged: changedProducts.length - taggedCount,
      tagged_products: bestProducts.flatMap(({ id }) =>
        ownIds.includes(id) || gainingIds.includes(id) ? id : [],
      ),
    }
    if (changedProducts.length === 0) {
      return { outcome: 'evaluated', summary: `The best sellers already carry "${tag}".`, basis }
    }
    return {
      outcome: 'acted',
      summary: `Put "${tag}" on ${formatCount(taggedCount, 'product')} and took it off ${basis.untagged}.`,
      basis,
      // Repeats the same test at the time of writing, so a product that got the tag since the plan
      // does not get it twice.
      apply: (inside) =>
        inside.query(
          `update products set updated_at = now(), tags = case when id = any ($3::uuid[])
             then array_append(tags, $2) else array_remove(tags, $2) end
           where ${wronglyTagged}`,
          values,
        ),
    }
  },
})
