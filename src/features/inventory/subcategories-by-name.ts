/*
 * Turns pairs of category and name into subcategory ids by matching them against the store's list.
 * Names without a match are created in one batch, after which the list is read again. The rows
 * found, together with their ancestors, then go to a batched update that enables the disabled
 * ones. Matching ignores case and outer spaces because both sides go through `subcategoryKey`.
 */
import { backendClient } from '@/foundation/backend/backend-client'
import { inBatches } from '@/foundation/backend/in-batches'
import { batchCreateSubcategories, getAllSubcategories } from '@/services/taxonomy/subcategory-service'
import type { Subcategory } from '@/services/taxonomy/subcategory-tree'

export interface NamedSubcategory {
  name: string
  category_id: string
}

export interface SubcategoriesByName {
  /** By `subcategoryKey`; one that could not be created is missing. */
  ids: ReadonlyMap<string, string>
  created: number
  reactivated: number
}

export const subcategoryKey = ({ category_id, name }: NamedSubcategory) =>
  `${category_id}:${name.trim().toLowerCase()}`

/** Finds subcategories by name for products about to be saved; creates missing ones and enables disabled ones. */
export async function subcategoriesByName(
  requestedSubcategories: readonly NamedSubcategory[],
  description: string,
  storeId: string,
): Promise<SubcategoriesByName> {
  // A Map keeps the last entry for a key, so reversing first lets the earliest spelling win: of
  // "Mugs" and then "mugs" in one category, "Mugs" is the name that gets created.
  const distinct = new Map(requestedSubcategories.toReversed().map((one) => [subcategoryKey(one), one]))
  if (distinct.size === 0) return { ids: new Map(), created: 0, reactivated: 0 }
  const readAll = async () => {
    const all = await getAllSubcategories(storeId)
    return { all, byName: new Map(all.map((one) => [subcategoryKey(one), one])) }
  }
  let subcategories = await readAll()
  let createdCount = 0
  const missingSubcategories = [...distinct].flatMap(([key, one]) =>
    subcategories.byName.has(key) ? [] : one,
  )
  if (missingSubcategories.length > 0) {
    const newSubcategories = missingSubcategories.map(({ name, category_id }) => ({
      name: name.trim(),
      category_id,
      description,
    }))
    createdCount = (await batchCreateSubcategories(newSubcategories, storeId)).created
    // The batch result is used only for its count, so the new ids need this second read. A name
    // still absent then drops out at the `?? []` below.
    subcategories = await readAll()
  }
  const usedSubcategories = [...distinct.keys()].flatMap((key) => subcategories.byName.get(key) ?? [])
  return {
    ids: new Map(usedSubcategories.map((one) => [subcategoryKey(one), one.id])),
    created: createdCount,
    reactivated: await switchOn(withParents(usedSubcategories, subcategories.all), storeId),
  }
}

/** Adds the ancestors, as a subcategory is hidden while one of them is disabled. */
function withParents(
  usedSubcategories: readonly Subcategory[],
  all: readonly Subcategory[],
): Set<Subcategory> {
  const byId = new Map(all.map((one) => [one.id, one]))
  const chain = new Set<Subcategory>()
  for (const one of usedSubcategories) {
    let next: Subcategory | undefined = one
    // Stopping at a row already in the set avoids walking shared ancestors twice and ends the loop
    // if parents form a cycle.
    while (next && !chain.has(next)) {
      chain.add(next)
      next = byId.get(next.parent_id ?? '')
    }
  }
  return chain
}

async function switchOn(subcategories: ReadonlySet<Subcategory>, storeId: string): Promise<number> {
  // Compares with `false` itself, so a row whose `active` is null or undefined is left alone.
  const off = [...subcategories].filter(({ active }) => active === false).map(({ id }) => id)
  let count = 0
  for (const ids of inBatches(off)) {
    const { data, error } = await backendClient
      .from('subcategories')
      .update({ active: true })
      .eq('store_id', storeId)
      .in('id', ids)
      .select('id')
    // A failed batch doesn't stop the following ones; the count covers just the rows returned by
    // the update.
    if (error) console.warn('Subcategories could not be switched on:', error.message)
    count += data?.length ?? 0
  }
  return count
}
