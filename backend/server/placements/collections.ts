/*
 * Lets operators manage marketplace collections and the items picked for them. A collection's
 * placement kind decides which id its items carry, and two actions guard that from opposite sides:
 * saving a collection refuses a new kind while items exist, and adding an item checks that it fits
 * the current kind. Saves go through saveAsOperator, where a duplicate is turned into a readable
 * message.
 */
import * as z from 'zod'
import { type EdgeCall, HttpError, parseBody } from '../edge-function.ts'
import {
  byId,
  deleteFrom,
  description,
  forOperators,
  id,
  name,
  onDuplicate,
  requireRow,
  saveAsOperator,
} from './actions.ts'

const collectionSchema = z.object({
  slug: name,
  name,
  description,
  placement_kind: z.enum(['product', 'merchant', 'promotion']),
  collection_type: z.enum(['manual', 'auto']),
  rules: z.object({
    auto_kind: z.enum(['newest', 'best_selling']).optional(),
    limit: z.int().min(1).max(1000).optional(),
    lookback_days: z.int().min(1).max(3650).optional(),
  }),
  is_active: z.boolean(),
  show_on_homepage: z.boolean(),
  display_priority: z.int32(),
})

/**
 * Both record ids are optional because the kind of the collection is known only after
 * add_collection_item has looked it up.
 */
const itemSchema = z.object({
  collection_id: id,
  merchant_store_id: id,
  product_id: id.nullish(),
  promotion_id: id.nullish(),
  sort_order: z.int32().default(0),
})

/**
 * Serves both creating and updating. Only an update passes collectionId; the optional id in the
 * body goes into the saved values.
 */
async function saveCollection(call: EdgeCall, collectionId?: string) {
  const requestSchema = z.object({ collection: collectionSchema, id: id.optional() })
  const { collection, id: newId } = parseBody(call, requestSchema)
  const { database } = call.backend
  // Asks for a row only if the kind changes and items exist. A product collection with one item
  // that is sent as merchant gets the 409, while an empty one may change freely. On creation $1 is
  // null, which equals no id, so the check passes.
  const [hasOtherItems] = await database.query(
    `select from marketplace_collections c where id = $1 and placement_kind <> $2
       and exists (select from marketplace_collection_items where collection_id = c.id)`,
    [collectionId ?? null, collection.placement_kind],
  )
  if (hasOtherItems)
    throw new HttpError('has_items', 'Remove the items before changing the placement kind.', 409)
  const savedCollection = await saveAsOperator(
    call,
    'marketplace_collections',
    { ...collection, id: newId },
    collectionId,
  ).catch(onDuplicate('Another collection already has this slug.'))
  return { collection: savedCollection }
}

export const collectionActions = forOperators({
  list_collections: async ({ backend }) => ({
    collections: await backend.database.query(
      `select c.*, (select count(*) from marketplace_collection_items where collection_id = c.id) as item_count
       from marketplace_collections c order by display_priority, name`,
    ),
  }),

  // A store whose marketplace_status is null counts as active.
  list_merchants: async ({ backend }) => ({
    merchants: await backend.database.query(
      `select id, store_name from stores
       where is_active and not is_master_store and coalesce(marketplace_status, 'active') = 'active'
       order by store_name limit 10000`,
    ),
  }),

  create_collection: (call) => saveCollection(call),
  update_collection: (call) => saveCollection(call, parseBody(call, byId).id),

  delete_collection: deleteFrom('marketplace_collections'),

  async list_collection_members(call) {
    const query = parseBody(
      call,
      z.object({ collection_id: id, limit: z.int().min(1).max(1000).default(24) }),
    )
    const { database } = call.backend
    // The items are the stored rows, without a limit, while the members are what the database
    // function returns for the collection, with the limit passed to it. The left joins keep items
    // of a merchant collection, which have neither product nor promotion and so a null
    // record_name.
    return {
      items: await database.query(
        `select i.*, s.store_name as merchant_name, coalesce(p.name, o.name) as record_name
         from marketplace_collection_items i join stores s on s.id = i.merchant_store_id
         left join products p on p.id = i.product_id left join promotions o on o.id = i.promotion_id
         where i.collection_id = $1 order by i.sort_order, i.created_at`,
        [query.collection_id],
      ),
      members: await database.query('select * from app.collection_members($1, $2)', [
        query.collection_id,
        query.limit,
      ]),
    }
  },

  /** What a merchant has that can be picked for a collection, by name. */
  async find_collection_items(call) {
    // The kind becomes part of a table name in the SQL below, where a parameter can't stand. The
    // enum must therefore stay a fixed list of kinds that give a real table once an s is added.
    const { kind, merchant_store_id, search } = parseBody(
      call,
      z.object({
        kind: z.enum(['product', 'promotion']),
        merchant_store_id: id,
        search: z.string().trim().max(200).default(''),
      }),
    )
    // strpos looks for the text as it is, so a % or _ in the search is an ordinary character and
    // not a wildcard, as it would be with like.
    const records = await call.backend.database.query(
      `select id, name from ${kind}s where store_id = $1 and deleted_at is null
         and strpos(lower(name), lower($2)) > 0 order by name, id limit 50`,
      [merchant_store_id, search],
    )
    return { records }
  },

  async add_collection_item(call) {
    const { item } = parseBody(call, z.object({ item: itemSchema }))
    const { database } = call.backend
    // Reads the kind and checks the item in one query. A product or promotion must belong to the
    // given merchant and not be deleted; a merchant collection only needs the store to exist. An
    // id left out arrives as null, matches no record and is refused below.
    const rows = await database.query<{ kind: string; is_merchants: boolean }>(
      `select placement_kind as kind, case placement_kind
         when 'product' then exists (select from products where id = $3 and store_id = $2 and deleted_at is null)
         when 'promotion' then exists (select from promotions where id = $4 and store_id = $2 and deleted_at is null)
         else exists (select from stores where id = $2) end as is_merchants
       from marketplace_collections where id = $1`,
      [item.collection_id, item.merchant_store_id, item.product_id ?? null, item.promotion_id ?? null],
    )
    const { kind, is_merchants } = requireRow(rows, 'Collection')
    if (!is_merchants) {
      const message = kind === 'merchant' ? 'Merchant not found.' : `Pick one of this merchant’s ${kind}s.`
      throw new HttpError('invalid_item', message)
    }
    // Drops the id that doesn't fit the kind, so a product sent along to a promotion collection
    // isn't stored, and a merchant collection stores null for both.
    const savedItem = await saveAsOperator(call, 'marketplace_collection_items', {
      ...item,
      product_id: kind === 'product' ? item.product_id : null,
      promotion_id: kind === 'promotion' ? item.promotion_id : null,
    }).catch(onDuplicate(`This ${kind} is already in the collection.`))
    return { item: savedItem }
  },

  remove_collection_item: deleteFrom('marketplace_collection_items'),
})
