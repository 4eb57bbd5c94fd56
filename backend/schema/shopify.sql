-- Stock that a store shares with its Shopify shop.

create table inventory_sync_log (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  variant_id uuid,
  channel text not null default 'shopify',
  direction text not null,
  origin text not null,
  delta integer not null default 0,
  resulting_stock integer,
  note text,
  created_at timestamptz not null default clock_timestamp()
);

/** A variant whose stock is shared with a Shopify shop. Each side's changes are its difference from `agreed`. */
create table app.shopify_stock (
  variant_id uuid primary key,
  store_id uuid not null,
  -- Null until the shop or another of its locations is imported; `location_id` then names what was counted.
  source_id uuid,
  location_id text,
  -- Its count moves on with what the sales channel made, or the shop would sell that from both locations.
  left_location_id text,
  -- What both sides last agreed on there: whatever the shop has sold since is still to be taken off the stock.
  left_agreed integer,
  inventory_item_id text not null,
  agreed integer not null,
  is_due boolean not null default true,
  -- Shopify's count may have moved. Only the job turns this into `is_due`, so a run under way can't clear it unseen.
  is_stale boolean not null default false,
  -- The cause of our own change that has not been logged yet.
  origin text,
  -- A write whose outcome is unknown; it is repeated under its idempotency key.
  sending jsonb,
  awaits_echo boolean not null default false,
  -- Our count has yet to be replaced by Shopify's, which is no sale.
  adopts boolean not null default false,
  -- The sales channel made the item, and nobody has counted it in the shop yet.
  is_uncounted boolean not null default false,
  unique (source_id, inventory_item_id)
);

-- == keys and policies ==

alter table inventory_sync_log add foreign key (store_id) references stores (id) on delete cascade;
alter table inventory_sync_log add constraint inventory_sync_log_variant_id_fkey
  foreign key (store_id, variant_id) references product_variants (store_id, id);
alter table app.shopify_stock add foreign key (store_id, source_id)
  references merchant_ingestion_sources (store_id, id) on delete cascade;
alter table app.shopify_stock add foreign key (store_id, variant_id)
  references product_variants (store_id, id) on delete cascade;

create index on inventory_sync_log (store_id, created_at desc);
create index on inventory_sync_log (variant_id);
create index on app.shopify_stock (source_id) where is_due;
create index on app.shopify_stock (source_id) where is_stale;

-- == procedures ==

create function app.keep_shop_domain() returns trigger language plpgsql as $$
begin
  if app.is_direct() then perform app.refuse('A Shopify store is changed by connecting it.'); end if;
  return new;
end $$;
create trigger keep_shop_domain before update on merchant_ingestion_sources for each row
  when (old.source_type = 'shopify_pull' and (new.feed_url, new.store_id) is distinct from (old.feed_url, old.store_id))
  execute function app.keep_shop_domain();

/** The sales channel signs in to a shop with the same token, and keeps it while it is connected. */
create function app.forget_shopify_token() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  delete from app.secrets where name = format('shopify_%s_%s', old.feed_url, old.store_id) and not exists (
    select from sales_channels c where c.store_id = old.store_id and c.provider = 'shopify'
      and c.account_id = old.feed_url and c.status <> 'disconnected');
  return null;
end $$;
create trigger forget_token after delete on merchant_ingestion_sources for each row
  when (old.source_type = 'shopify_pull') execute function app.forget_shopify_token();

-- == the ledger ==

/** Posts the worth of stock that moved in another system. The stock moves regardless: a failure is returned. */
create function app.post_synced_stock(store uuid, worth numeric, description text, is_opening boolean default false)
returns text language plpgsql set search_path = public as $$
begin
  if worth > 0 then
    perform app.post_transfer(store, case when is_opening then 'INVENTORY_ADDITION' else 'INVENTORY_SYNC' end,
      gen_random_uuid(), 'SYNC', 'synced stock', description, worth, '{1201,Inventory increase}',
      case when is_opening then '{3001,Owner investment in inventory}' else '{2001,Stock received}' end::text[]);
  elsif worth < 0 then
    perform app.post_transfer(store, 'INVENTORY_SYNC', gen_random_uuid(), 'SYNC', 'synced stock', description, -worth,
      '{5001,Cost of goods sold}', '{1201,Inventory reduction}');
  end if;
  return null;
exception when raise_exception then
  return 'Journal entry failed. ' || sqlerrm;
end $$;

-- == stock that is shared with Shopify ==

create function app.enqueue_shopify_stock(store uuid) returns void language sql as $$
  select app.enqueue('shopify.stock', jsonb_build_object('storeId', store), key => store::text, store => store)
$$;

/** It runs in every sale: for a variant that isn't shared it is one lookup by primary key. */
create function app.share_stock_change() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if not exists (select from app.shopify_stock where variant_id = new.variant_id and source_id is not null)
    or current_setting('app.stock_cause', true) = 'shopify' then
    return null;
  end if;
  update app.shopify_stock set is_due = true, origin = case when current_setting('app.stock_cause', true) = 'sale'
    or exists (select from barcode_inventory where variant_id = new.variant_id and status = 'sold' and updated_at = now())
    then 'mv_sale' else 'mv_manual' end
  where variant_id = new.variant_id;
  return null;
end $$;
create trigger share_change after update of stock on inventory_tracking for each row
  when (new.stock is distinct from old.stock) execute function app.share_stock_change();

create function app.queue_shared_stock() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if exists (select from app.shopify_stock where variant_id = new.variant_id and source_id is not null and is_due) then
    perform app.enqueue_shopify_stock(new.store_id);
  end if;
  return null;
end $$;
-- At the end of the transaction: a store has one waiting job, and whoever writes it must not wait for anybody after that.
create constraint trigger queue_change after update of stock on inventory_tracking initially deferred for each row
  when (new.stock is distinct from old.stock) execute function app.queue_shared_stock();

/**
 * Pairs variants with Shopify's items by SKU. A new pair starts from Shopify's count if `adopts`, else from ours, as does
 * one that `is_uncounted`.
 */
create function app.link_shopify_stock(store uuid, source uuid, items jsonb, adopts boolean) returns void
language plpgsql set search_path = public set enable_seqscan = off as $$
declare
  item record;
begin
  -- Pairs of an earlier connection go on from the count that both sides last had.
  update app.shopify_stock l set source_id = source, is_due = true
  from merchant_ingestion_sources s, jsonb_to_recordset(items) n (sku text, inventory_item_id text), product_variants v
  where s.id = source and l.store_id = store and l.source_id is null and l.location_id = s.synced_location_id
    and l.inventory_item_id = n.inventory_item_id and v.id = l.variant_id and v.sku = n.sku and v.deleted_at is null;
  for item in select n.*, v.id as variant_id, coalesce(t.stock, 0) as stock,
      link_shopify_stock.adopts and n.is_uncounted is not true as is_adopted,
      f.location_id as left_location_id,
      case when f.sending is null and v.tracking_mode is distinct from 'barcode' then f.agreed end as left_agreed
    from jsonb_to_recordset(items) n (sku text, inventory_item_id text, available integer, is_uncounted boolean)
    join product_variants v on v.store_id = store and v.sku = n.sku and v.deleted_at is null
    left join inventory_tracking t on t.variant_id = v.id
    left join app.shopify_stock f
      on f.variant_id = v.id and f.inventory_item_id = n.inventory_item_id and n.is_uncounted
    where not exists (select from app.shopify_stock l
      where l.variant_id = v.id and l.inventory_item_id = n.inventory_item_id and l.source_id is not null)
  loop
    delete from app.shopify_stock
    where variant_id = item.variant_id or (source_id = source and inventory_item_id = item.inventory_item_id);
    insert into app.shopify_stock (variant_id, store_id, source_id, inventory_item_id, agreed, is_due, adopts,
      is_uncounted, left_location_id, left_agreed)
    values (item.variant_id, store, source, item.inventory_item_id,
      case when item.is_adopted then item.stock else item.available end,
      item.stock <> item.available or item.left_location_id is not null,
      item.is_adopted and item.stock <> item.available, coalesce(item.is_uncounted, false),
      item.left_location_id, item.left_agreed);
  end loop;
end $$;

/** Notes once that a change of Shopify's stock waits for the merchant, who alone knows which units are gone. */
create function app.note_shopify_blocked(item product_variants, link app.shopify_stock, ours integer, theirs integer)
returns void language sql set search_path = public as $$
  insert into inventory_sync_log (store_id, variant_id, direction, origin, resulting_stock, note)
  select item.store_id, item.id, 'inbound', 'external_adjust', ours,
    format('Blocked: Shopify counts %s, but units with their own barcodes are added and removed by hand.', theirs)
  where link.agreed = ours and link.origin is null
$$;

/** Changes the stock by as much as Shopify's has changed since the last sync, also in the ledger, and returns it. */
create function app.apply_shopify_change(item product_variants, link app.shopify_stock, before integer, theirs integer)
returns integer language plpgsql set search_path = public as $$
declare
  ours integer := greatest(0, before + theirs - link.agreed);
begin
  perform set_config('app.stock_cause', 'shopify', true);
  update inventory_tracking set stock = ours where variant_id = item.id;
  perform set_config('app.stock_cause', '', true);
  insert into inventory_sync_log (store_id, variant_id, direction, origin, delta, resulting_stock, note)
  values (item.store_id, item.id, 'inbound',
    case when theirs < link.agreed and not link.adopts then 'external_sale' else 'external_adjust' end,
    ours - before, ours, case when coalesce(item.cost_price, 0) = 0 then 'Cost price missing: no journal entry was posted.'
      else app.post_synced_stock(item.store_id, (ours - before) * item.cost_price,
        format('Shopify stock change: %s - Qty: %s', item.sku, ours - before)) end);
  return ours;
end $$;

/** Applies the change of Shopify's stock since the last sync, and returns the write that Shopify still needs. */
create function app.take_shopify_count(variant uuid, available integer, may_write boolean) returns jsonb
language plpgsql set search_path = public as $$
declare
  item product_variants;
  theirs integer := greatest(available, 0);
  link app.shopify_stock;
  ours integer;
  needed_write jsonb;
begin
  select coalesce(stock, 0) into ours from inventory_tracking where variant_id = variant for update;
  -- Its cost price only changes with the stock locked.
  select * into item from product_variants where id = variant;
  select * into link from app.shopify_stock where variant_id = variant for update;
  if link.variant_id is null then return null; end if;
  if item.deleted_at is not null or available is null or ours is null then
    update app.shopify_stock set is_due = false where variant_id = variant;
    return null;
  end if;
  if theirs <> link.agreed and item.tracking_mode = 'barcode' then
    perform app.note_shopify_blocked(item, link, ours, theirs);
    -- The difference remains until the units are removed here.
    if ours > theirs then
      update app.shopify_stock set is_due = false where variant_id = variant;
      return null;
    end if;
  elsif theirs <> link.agreed then
    ours := app.apply_shopify_change(item, link, ours, theirs);
  elsif link.awaits_echo and ours = theirs then
    insert into inventory_sync_log (store_id, variant_id, direction, origin, resulting_stock)
    values (item.store_id, variant, 'inbound', 'reconcile', ours);
  end if;

  if ours <> theirs and may_write then
    needed_write := jsonb_build_object('key', gen_random_uuid(), 'from', available, 'to', ours,
      'origin', coalesce(link.origin, 'mv_manual'));
  elsif ours <> theirs and link.origin is not null then
    insert into inventory_sync_log (store_id, variant_id, direction, origin, delta, resulting_stock, note)
    values (item.store_id, variant, 'outbound', link.origin, ours - theirs, ours,
      'Blocked: reconnect Shopify to grant inventory write access.');
  end if;
  update app.shopify_stock set agreed = theirs, is_due = needed_write is not null, origin = null, sending = needed_write,
    awaits_echo = false, adopts = false, is_uncounted = false
  where variant_id = variant;
  return needed_write;
end $$;

/** Records Shopify's answer to a write. After a stale one the count is read again; a refused one waits for the sweep. */
create function app.settle_shopify_write(variant uuid, is_stale boolean, refusal text) returns void
language plpgsql set search_path = public as $$
declare
  link app.shopify_stock;
  sent_stock integer;
begin
  select * into link from app.shopify_stock where variant_id = variant for update;
  if link.sending is null then return; end if;
  sent_stock := link.sending ->> 'to';
  if is_stale then
    update app.shopify_stock set sending = null, origin = sending ->> 'origin' where variant_id = variant;
    return;
  end if;
  update app.shopify_stock set sending = null, is_due = origin is not null, awaits_echo = refusal is null,
    agreed = case when refusal is null then sent_stock else agreed end
  where variant_id = variant;
  insert into inventory_sync_log (store_id, variant_id, direction, origin, delta, resulting_stock, note)
  values (link.store_id, variant, 'outbound', link.sending ->> 'origin', sent_stock - link.agreed, sent_stock, 'Push failed: ' || refusal);
end $$;
