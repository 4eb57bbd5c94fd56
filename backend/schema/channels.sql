-- The catalogue as it is pushed to Google, Meta and Shopify.

create table sales_channels (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  provider text not null check (provider in ('google', 'meta', 'shopify')),
  status text not null default 'disconnected' check (status in ('connected', 'disconnected', 'error')),
  is_enabled boolean not null default true,
  sync_frequency_hours integer default 24 check (sync_frequency_hours in (6, 12, 24)),
  target_currency text,
  feed_label text,
  content_language text,
  data_source_id text,
  custom_field_names text[],
  account_id text,
  last_sync_at timestamptz,
  last_sync_status text check (last_sync_status in ('success', 'partial', 'failed', 'in_progress')),
  last_sync_error text,
  updated_at timestamptz,
  constraint sales_channels_store_id_provider_environment_key unique (store_id, provider, environment),
  constraint sales_channels_store_id_id_key unique (store_id, id)
);

create table channel_sync_logs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  provider text not null,
  status text not null,
  trigger text not null,
  items_total integer not null default 0,
  items_pushed integer not null default 0,
  items_rejected integer not null default 0,
  errors jsonb,
  created_at timestamptz not null default now()
);
comment on column channel_sync_logs.errors is '{{ sku?: string; reasons?: string[]; error?: string }[]}';

create table channel_item_status (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  channel_id uuid not null,
  provider text not null,
  state text not null,
  sku text not null,
  reasons jsonb not null default '[]',
  -- Refused by the channel's own review, after it had taken the push. Only a later review lifts this.
  is_disapproved boolean not null default false,
  -- What the channel calls the listing that a push made; it is needed to withdraw it.
  listing_id text,
  -- The last push that found the item on sale.
  run_id uuid,
  last_checked_at timestamptz not null default now(),
  constraint channel_item_status_channel_id_sku_key unique (channel_id, sku)
);
comment on column channel_item_status.reasons is '{{ field?: string; message: string; code?: string }[]}';

-- == keys and policies ==

alter table sales_channels add constraint sales_channels_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;
alter table channel_sync_logs add constraint channel_sync_logs_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;
alter table channel_item_status add constraint channel_item_status_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;
alter table channel_item_status add constraint channel_item_status_channel_id_fkey
  foreign key (store_id, channel_id) references sales_channels (store_id, id) on delete cascade;

create index on channel_sync_logs (store_id, created_at desc);
create index on channel_item_status (store_id, channel_id, state);

select app.members('sales_channels', '{view_integrations,manage_integrations,manage_settings}',
  '{manage_integrations,manage_settings}', rights => 'insert, update');
select app.fixed('sales_channels', 'status', 'account_id', 'last_sync_at', 'last_sync_status', 'last_sync_error');
select app.members('channel_sync_logs', '{view_integrations,manage_integrations,manage_settings}');
select app.members('channel_item_status', '{view_integrations,manage_integrations,manage_settings}');

-- == procedures ==

select app.emits('sales_channels', 'channel.connected', 'insert', '{id,provider,account_id}',
  $$new.status = 'connected'$$);
select app.emits('sales_channels', 'channel.connected', 'update', '{id,provider,account_id}',
  $$new.status = 'connected' and (old.status, old.account_id) is distinct from (new.status, new.account_id)$$);
select app.emits('channel_sync_logs', 'channel.sync.completed', 'update',
  '{id,provider,status,trigger,items_total,items_pushed,items_rejected}',
  $$old.status = 'in_progress' and new.status <> 'in_progress'$$);

/** An upsert names these columns too, so they can't be closed; but an account belongs to one store and provider. */
create function app.keep_channel_identity() returns trigger language plpgsql as $$
begin
  raise exception 'A sales channel keeps its store and provider' using errcode = '42501';
end $$;
create trigger identity before update on sales_channels for each row
  when ((new.store_id, new.provider, new.environment) <> (old.store_id, old.provider, old.environment))
  execute function app.keep_channel_identity();

create function app.as_gtin(code text) returns text language sql immutable as $$
  select substring(translate(code, ' -', '') from '^(\d{8}|\d{12,14})$')
$$;

/**
 * The barcode, if a manufacturer may have given it: Google refuses products with a wrong check digit or a number from
 * the ranges that stores use for their own labels.
 */
create function app.as_manufacturer_code(barcode text) returns text language sql immutable as $$
  select gtin from app.as_gtin(barcode) gtin, lpad(gtin, 14, '0') digits
  where digits !~ '^0(2|02|04|00000[02])'
    and (select sum(substr(digits, place, 1)::integer * (1 + place % 2 * 2)) from generate_series(1, 14) place) % 10 = 0
$$;

/**
 * The variants on sale, with what channels ask of them. A published specification sheet wins over the variant,
 * because that is where fixes are saved.
 */
create function app.channel_offers(store uuid, provider text default null) returns table (
  variant_id uuid, product_id uuid, sku text, description text, brand text, image text, condition text,
  gtin text, has_bad_gtin boolean
) language sql stable as $$
  select m.variant_id, m.product_id, m.sku,
    coalesce(nullif(trim(m.online_description), ''), nullif(trim(m.product_description), '')),
    nullif(trim(m.product_brand), ''),
    coalesce(nullif(m.variant_image, ''), (
      select i.url from product_media i where i.product_id = m.product_id and i.media_type = 'image'
      order by i.is_primary desc, i.position limit 1)),
    coalesce(sheet.condition, m.condition),
    coalesce(app.as_gtin(sheet.gtin), app.as_gtin(v.gtin),
      -- Other barcodes are the store's own numbering, whatever their length.
      case when v.barcode_type in ('EAN13', 'EAN8', 'UPC_A') then
        -- Shopify's tills scan the store's own labels too.
        case when provider = 'shopify' then app.as_gtin(v.barcode) else app.as_manufacturer_code(v.barcode) end end),
    coalesce(sheet.gtin, nullif(v.gtin, '')) is not null
      and coalesce(app.as_gtin(sheet.gtin), app.as_gtin(v.gtin)) is null
  from marketplace_products_view m
  join product_variants v on v.id = m.variant_id
  -- Each is looked up only where it is asked for: a preview goes through the whole catalogue.
  cross join lateral (
    select (
      select s.specification_data ->> 'gtin' from product_specifications s
      where s.variant_id = m.variant_id and s.status = 'published' and s.specification_data ->> 'gtin' <> ''
      order by s.updated_at desc limit 1) as gtin, (
      select lower(s.specification_data ->> 'condition') from product_specifications s
      where s.variant_id = m.variant_id and s.status = 'published'
        and lower(s.specification_data ->> 'condition') in ('new', 'refurbished', 'used')
      order by s.updated_at desc limit 1) as condition) sheet
  where m.store_id = store
$$;

/** The fields that keep an offer off a channel. */
create function app.channel_faults(provider text, description text, brand text, image text, has_bad_gtin boolean)
returns text[] language sql immutable as $$
  select array_remove(array[
    case when description is null then 'description' end,
    case when brand is null then 'brand' end,
    case when image is null then 'image' end,
    case when provider = 'google' and has_bad_gtin then 'gtin' end], null)
$$;

/** All that a push says of these variants, in their order, at the prices that a visitor is shown. */
create function app.channel_items(store uuid, channel text, variant_ids uuid[]) returns setof jsonb
language sql stable set search_path = public as $$
  with offers as materialized (select * from app.channel_offers(store, channel) o where o.variant_id = any (variant_ids))
  select to_jsonb(o) || jsonb_build_object(
    'faults', app.channel_faults(channel, o.description, o.brand, o.image, o.has_bad_gtin),
    'name', concat_ws(' - ', l.product_name, case when p.has_variants then nullif(l.variant_name, '') end),
    'slug', l.product_slug, 'category', l.category_name, 'in_stock', l.in_stock,
    'list_price', greatest(l.online_price, l.final_price), 'price', l.final_price,
    'has_variants', p.has_variants, 'mpn', nullif(v.mpn, ''),
    'listing_id', (
      select i.listing_id from sales_channels c join channel_item_status i on i.channel_id = c.id
      where c.store_id = store and c.provider = channel and c.environment = 'production' and i.sku = o.sku),
    'google_category', nullif(p.google_product_category, ''), 'meta_category', nullif(p.meta_product_category, ''),
    'gallery', array(
      select i.url from product_media i
      where i.product_id = p.id and i.media_type = 'image' and coalesce(i.variant_id, v.id) = v.id
      order by i.position),
    'details', array(
      select jsonb_build_object('name', d.field_name, 'value', coalesce(nullif(f.value, ''), f.value_json::text))
      from custom_field_definitions d
      join custom_field_values f on (f.store_id, f.entity_type, f.entity_id, f.field_name, f.environment)
        = (d.store_id, d.entity_type, p.id, d.field_name, d.environment)
      where d.store_id = store and d.entity_type = 'products' and d.environment = 'production' and d.is_active
        and coalesce(nullif(f.value, ''), f.value_json::text) is not null
        and (d.is_public or exists (
          select from sales_channels c where c.store_id = store and c.provider = channel
            and c.environment = 'production' and d.field_name = any (c.custom_field_names)))
      order by d.display_order, d.field_name))
  from offers o
  join app.priced_listings(variant_ids) l on l.variant_id = o.variant_id
  join product_variants v on v.id = o.variant_id
  join products p on p.id = o.product_id
  order by array_position(variant_ids, o.variant_id)
$$;

/** Logs a push and queues it, unless one waits. It follows a push that is under way, which has passed products already. */
create function app.start_channel_sync(channel_key uuid, started_by text) returns void
language plpgsql set search_path = public as $$
declare
  channel sales_channels;
  run uuid;
begin
  select * into channel from sales_channels where id = channel_key for update;
  if exists (select from app.jobs where name = 'channels.push' and key = channel_key::text and not started) then
    return;
  end if;
  -- A run that lost its job in a crash.
  update channel_sync_logs l set status = 'failed', errors = '[{"error": "The sync was interrupted."}]'
  where store_id = channel.store_id and provider = channel.provider and status = 'in_progress' and not exists (
    select from app.jobs where name = 'channels.push' and key = channel_key::text and payload ->> 'runId' = l.id::text);
  insert into channel_sync_logs (store_id, provider, status, trigger, created_at)
  values (channel.store_id, channel.provider, 'in_progress', started_by, app.now()) returning id into run;
  update sales_channels set last_sync_at = app.now(), last_sync_status = 'in_progress', last_sync_error = null
  where id = channel_key;
  perform app.enqueue('channels.push', jsonb_build_object('channelId', channel_key, 'runId', run),
    key => channel_key::text, store => channel.store_id);
end $$;

/**
 * Closes a run. Its figures are counted from the verdicts, so a batch that was repeated counts once. The channel shows
 * the run that follows, if one waits.
 */
create function app.finish_channel_sync(channel_key uuid, run uuid, failure text) returns void
language sql set search_path = public as $$
  with totals as (
    select count(*) as total, count(*) filter (where state = 'rejected') as rejected
    from channel_item_status where channel_id = channel_key and run_id = run
  ), problems as (
    select jsonb_build_object('error', failure) as entry where failure is not null
    union all
    (select jsonb_build_object('sku', sku, 'reasons', jsonb_path_query_array(reasons, '$[*].message'))
     from channel_item_status where channel_id = channel_key and run_id = run and state = 'rejected'
     order by sku limit 100)
  ), finished_log as (
    update channel_sync_logs l
    set items_total = total, items_pushed = total - rejected, items_rejected = rejected,
      errors = (select jsonb_agg(entry) from problems),
      status = case when failure is not null then 'failed' when rejected = 0 then 'success'
        when rejected = total then 'failed' else 'partial' end
    from totals where l.id = run and l.status = 'in_progress' returning l.status
  )
  update sales_channels c set last_sync_status = finished_log.status,
    status = case when c.status = 'error' and failure is null then 'connected' else c.status end,
    last_sync_error = coalesce(failure, case when finished_log.status = 'failed' then 'Every product was rejected.' end)
  from finished_log where c.id = channel_key and not exists (
    select from channel_sync_logs l where l.store_id = c.store_id and l.provider = c.provider and l.environment = c.environment
      and l.status = 'in_progress' and l.id <> run)
$$;

/**
 * Google and Meta lead shoppers to the storefront, so a push follows at once when a store is closed or opened: it takes out
 * what is no longer on sale. A Shopify shop sells what it lists itself.
 */
create function app.sync_channels_of_store() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.start_channel_sync(id, 'schedule') from sales_channels
  where store_id = new.id and provider in ('google', 'meta') and environment = 'production'
    and status = 'connected' and is_enabled;
  return null;
end $$;
create trigger sync_channels after update of is_active, online_store_enabled, marketplace_status, listing_status on stores
  for each row when ((new.is_active, new.online_store_enabled, new.marketplace_status, new.listing_status)
    is distinct from (old.is_active, old.online_store_enabled, old.marketplace_status, old.listing_status))
  execute function app.sync_channels_of_store();
