-- Suppliers' feeds, and products that are imported from them.

create table merchant_ingestion_sources (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  name text not null,
  source_type text not null default 'feed_pull' check (source_type in ('feed_pull', 'shopify_pull', 'push')),
  format text not null default 'json' check (format in ('json', 'xml', 'csv', 'google_xml', 'shopify_json')),
  feed_url text,
  field_mapping jsonb,
  update_strategy text not null default 'upsert_by_sku' check (update_strategy in ('upsert_by_sku', 'create_only')),
  sync_frequency_hours integer default 24 check (sync_frequency_hours in (3, 6, 12, 24)),
  is_enabled boolean not null default true,
  last_sync_status text check (last_sync_status in ('success', 'partial', 'failed', 'in_progress')),
  last_sync_at timestamptz,
  last_sync_error text,
  needs_write_inventory boolean not null default false,
  synced_location_id text,
  synced_location_name text,
  field_ownership jsonb,
  auto_create_custom_fields boolean,
  publish_on_import boolean,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint merchant_ingestion_sources_store_id_id_key unique (store_id, id)
);
comment on column merchant_ingestion_sources.field_mapping is '{{ default_category?: string }}';
comment on column merchant_ingestion_sources.field_ownership is '{Record<string, string>}';

create table merchant_ingestion_logs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  status text not null,
  trigger text,
  format text,
  rows_total integer not null default 0,
  rows_created integer not null default 0,
  rows_updated integer not null default 0,
  rows_skipped integer not null default 0,
  rows_failed integer not null default 0,
  errors jsonb,
  created_at timestamptz not null default now()
);
comment on column merchant_ingestion_logs.errors is '{{ row: number; sku?: string; reason: string }[]}';

/** The values last imported for a product or variant. A field that differs has been edited in the store. */
create table app.imported_values (
  record_id uuid not null,
  source_id uuid not null,
  fields jsonb not null,
  -- Whether the source's last run still had it.
  is_listed boolean not null default true,
  primary key (record_id, source_id)
);

/** The stock and sale price that sources since removed last agreed with the store, for whichever source comes next. */
create table app.last_imported (
  record_id uuid primary key,
  store_id uuid not null,
  fields jsonb not null
);

/** Imported sale prices that are still to begin, or to end. */
create table app.sale_periods (
  product_id uuid primary key,
  store_id uuid not null,
  price numeric not null,
  starts_at timestamptz,
  ends_at timestamptz
);

-- == keys and policies ==

alter table merchant_ingestion_sources add foreign key (store_id) references stores (id) on delete cascade;
alter table merchant_ingestion_logs add foreign key (store_id) references stores (id) on delete cascade;
alter table app.imported_values add foreign key (source_id) references merchant_ingestion_sources (id) on delete cascade;
alter table app.last_imported add foreign key (store_id) references stores (id) on delete cascade;
alter table app.sale_periods add foreign key (store_id, product_id) references products (store_id, id) on delete cascade;

create index on merchant_ingestion_sources (store_id, created_at desc);
create unique index on merchant_ingestion_sources (store_id, source_type) where source_type <> 'feed_pull';
create index on merchant_ingestion_sources (feed_url) where source_type = 'shopify_pull';
create index on merchant_ingestion_logs (store_id, created_at desc);
create index on app.imported_values (source_id);
create index on app.last_imported (store_id);
create index on app.sale_periods (store_id, product_id);
create index on app.sale_periods (least(starts_at, ends_at));

select app.members('merchant_ingestion_sources', '{view_integrations,manage_integrations,manage_settings}',
  '{manage_integrations,manage_settings}');
select app.fixed('merchant_ingestion_sources', 'environment', 'source_type', 'last_sync_status', 'last_sync_at',
  'last_sync_error', 'needs_write_inventory', 'synced_location_id', 'synced_location_name');
select app.members(log, '{view_integrations,manage_integrations,manage_settings}')
from unnest('{merchant_ingestion_logs,inventory_sync_log}'::regclass[]) log;

-- == procedures ==

select app.emits('merchant_ingestion_logs', 'feed.sync.completed', 'insert',
  '{id,status,trigger,format,rows_total,rows_created,rows_updated,rows_skipped,rows_failed}');

select app.touched('merchant_ingestion_sources');

/** What was sold since must not come back with the next source, so what was agreed last outlives this one. */
create function app.keep_last_imported() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  -- The store itself is being deleted.
  if not exists (select from stores where id = old.store_id) then return old; end if;
  insert into app.last_imported (record_id, store_id, fields)
  select i.record_id, old.store_id, agreed_values.fields from app.imported_values i, lateral (
    select jsonb_object_agg(key, value) as fields from jsonb_each(i.fields)
    where key in ('stock', 'online_sale_price')) agreed_values
  where i.source_id = old.id and agreed_values.fields is not null
  on conflict (record_id) do update set fields = excluded.fields;
  update app.shopify_stock set source_id = null, location_id = old.synced_location_id where source_id = old.id;
  return old;
end $$;
create trigger keep_last_imported before delete on merchant_ingestion_sources
  for each row execute function app.keep_last_imported();

/** The host of the agency's own API, for a store that is run under one. */
create function agency_api_host_for_store(p_store_id uuid) returns text
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_integrations', 'manage_integrations', 'manage_settings');
  -- The client puts "https://" before it, which is right only where the deployment is served so.
  return (select app.agency_api_host(agency_id) from stores
    where id = p_store_id and exists (select from app.last_address where address ~ '^https://[^/:]+(/|$)'));
end $$;
select app.callable('agency_api_host_for_store');

-- == importing ==

create function app.last_import_of(record uuid, source uuid) returns jsonb language sql stable as $$
  select coalesce((select fields from app.imported_values where record_id = record and source_id = source),
    (select fields from app.last_imported where record_id = record))
$$;

/** The variants that have one of the SKUs, with their products, under the names of the import's fields. */
create function app.read_for_import(store uuid, source uuid, skus text[]) returns json
language sql set search_path = public set enable_seqscan = off as $$
  select app.lock_products(store, array(
    select product_id from product_variants where store_id = store and sku = any (skus) and deleted_at is null));
  select coalesce(json_agg(catalogue_row), '[]') from unnest(skus) import_row (sku), lateral (
    select v.sku, v.id as "variantId", p.id as "productId", v.tracking_mode = 'barcode' as "countsUnits",
      (select count(*) from product_variants s where s.product_id = p.id and s.deleted_at is null) as sizes,
      json_build_object('variant_name', v.name, 'price', v.price, 'cost_price', v.cost_price, 'barcode', v.barcode,
        'barcode_type', v.barcode_type, 'gtin', v.gtin, 'mpn', v.mpn, 'condition', v.condition,
        'weight_grams', v.weight_grams, 'dimensions_cm', v.dimensions_cm, 'stock', coalesce(t.stock, 0),
        'threshold', t.threshold) as variant,
      json_build_object('name', p.name, 'description', p.description, 'brand', p.brand, 'image', p.image,
        'category', (select name from categories where id = p.category_id),
        'subcategory', (select name from subcategories where id = p.subcategory_id and deleted_at is null),
        'tags', p.tags, 'seo_title', p.seo_title, 'seo_description', p.seo_description, 'seo_keywords', p.seo_keywords,
        'google_product_category', p.google_product_category, 'meta_product_category', p.meta_product_category,
        'is_online_enabled', p.is_online_enabled, 'online_price', p.online_price,
        'online_sale_price', p.online_sale_price) as product,
      (select json_object_agg('custom:' || c.field_name, c.value) from custom_field_values c where c.store_id = store
        and c.entity_type = 'products' and c.entity_id = p.id and c.environment = 'production') as custom,
      app.last_import_of(v.id, source) as "variantImported", app.last_import_of(p.id, source) as "productImported",
      (select jsonb_build_object('price', s.price, 'from', extract(epoch from s.starts_at) * 1000,
        'until', extract(epoch from s.ends_at) * 1000) from app.sale_periods s where s.product_id = p.id) as "salePeriod"
    from product_variants v join products p on p.id = v.product_id left join inventory_tracking t on t.variant_id = v.id
    where v.store_id = store and v.sku = import_row.sku and v.deleted_at is null
    for no key update of v, p
  ) catalogue_row
$$;

/** The ids of a category and of a subcategory in it; those that are missing are created. */
create function app.place_for_import(store uuid, category text, subcategory text) returns jsonb
language plpgsql set search_path = public as $$
declare
  home uuid := (select id from categories where store_id = store and name = category);
begin
  if home is null then insert into categories (store_id, name) values (store, category) returning id into home; end if;
  -- As when a product is saved by hand: shoppers would not find it in a category that is switched off.
  update categories set active = true where id = home and not active;
  insert into subcategories (store_id, category_id, name) select store, home, subcategory where subcategory is not null
  on conflict (store_id, category_id, lower(name)) where deleted_at is null do nothing;
  return jsonb_build_object('category_id', home, 'subcategory_id', (select id from subcategories
    where store_id = store and category_id = home and lower(name) = lower(subcategory) and deleted_at is null));
end $$;

create function app.import_products(store uuid, new_products jsonb, changed_products jsonb) returns void
language plpgsql set search_path = public as $$
begin
  insert into products (id, store_id, has_variants, category_id, subcategory_id, name, description, brand, image, tags,
    seo_title, seo_description, seo_keywords, google_product_category, meta_product_category, is_online_enabled,
    online_price, online_sale_price)
  select id, store, has_variants, category_id, subcategory_id, name, description, brand, image, tags,
    seo_title, seo_description, seo_keywords, google_product_category, meta_product_category, is_online_enabled,
    online_price, online_sale_price
  from jsonb_populate_recordset(null::products, new_products);
  update products p set (has_variants, category_id, subcategory_id, name, description, brand, image, tags, seo_title,
    seo_description, seo_keywords, google_product_category, meta_product_category, is_online_enabled, online_price,
    online_sale_price) = (
    select has_variants, category_id, subcategory_id, name, description, brand, image, tags, seo_title,
      seo_description, seo_keywords, google_product_category, meta_product_category, is_online_enabled, online_price,
      online_sale_price
    from jsonb_populate_record(p, change))
  from jsonb_array_elements(changed_products) change where p.id = (change ->> 'id')::uuid;
end $$;

/** Replaces the periods of products' sale prices; one without a price has none any more. */
create function app.import_sale_periods(store uuid, periods jsonb) returns void
language plpgsql set search_path = public as $$
begin
  delete from app.sale_periods where product_id in (select id from jsonb_to_recordset(periods) n (id uuid));
  insert into app.sale_periods (product_id, store_id, price, starts_at, ends_at)
  select id, store, price, to_timestamp("from" / 1000), to_timestamp(until / 1000)
  from jsonb_to_recordset(periods) n (id uuid, price numeric, "from" float8, until float8) where price is not null;
end $$;

/** Returns how the new cost prices change the worth of what is in stock. */
create function app.import_variants(store uuid, new_variants jsonb, changed_variants jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  old_costs jsonb;
begin
  insert into product_variants (id, store_id, product_id, sku, name, variant_attributes, is_default, price, cost_price,
    barcode, barcode_type, gtin, mpn, condition, weight_grams, dimensions_cm, image, created_at)
  select id, store, product_id, sku, name, variant_attributes, is_default, coalesce(price, 0), coalesce(cost_price, 0),
    barcode, coalesce(barcode_type, 'CODE128'), gtin, mpn, condition, weight_grams, dimensions_cm, image,
    app.now() + ordinality * interval '1 microsecond'
  from jsonb_populate_recordset(null::product_variants, new_variants) with ordinality;
  select jsonb_object_agg(v.id, v.cost_price) into old_costs
  from jsonb_array_elements(changed_variants) change join product_variants v on v.id = (change ->> 'id')::uuid;
  update product_variants v set (name, price, cost_price, barcode, barcode_type, gtin, mpn, condition, weight_grams,
    dimensions_cm) = (
    select name, price, cost_price, barcode, barcode_type, gtin, mpn, condition, weight_grams, dimensions_cm
    from jsonb_populate_record(v, change))
  from jsonb_array_elements(changed_variants) change where v.id = (change ->> 'id')::uuid;
  return (select jsonb_agg(change)
    from jsonb_each_text(old_costs) old_cost join product_variants v on v.id = old_cost.key::uuid,
      jsonb_array_elements(app.cost_change(v, old_cost.value::numeric)) change);
end $$;

/** Returns by how much the worth of changed stock has risen in all, and by how much it has fallen. */
create function app.import_stock(store uuid, new_variants jsonb, changed_stock jsonb, out rise numeric, out fall numeric)
language plpgsql set search_path = public as $$
begin
  insert into inventory_tracking (variant_id, store_id, stock, threshold, last_restocked, delivered, delivered_on)
  select id, store, coalesce(stock, 0), coalesce(threshold, 0), case when stock > 0 then current_date end,
    coalesce(stock, 0), case when stock > 0 then app.store_day(store) end
  from jsonb_to_recordset(new_variants) n (id uuid, stock integer, threshold integer);
  insert into inventory_tracking (variant_id, store_id)
  select id, store from jsonb_to_recordset(changed_stock) n (id uuid) on conflict (variant_id) do nothing;
  perform app.lock_stock(array(select id from jsonb_to_recordset(changed_stock) n (id uuid)));
  select sum(greatest(worth, 0)), sum(least(worth, 0)) into rise, fall from (
    select (n.stock - coalesce(t.stock, 0)) * v.cost_price as worth
    from jsonb_to_recordset(changed_stock) n (id uuid, stock integer)
    join inventory_tracking t on t.variant_id = n.id join product_variants v on v.id = n.id) difference;
  update inventory_tracking t set stock = coalesce(n.stock, t.stock), threshold = coalesce(n.threshold, t.threshold),
    last_restocked = case when n.stock > t.stock then current_date else t.last_restocked end
  from jsonb_to_recordset(changed_stock) n (id uuid, stock integer, threshold integer) where t.variant_id = n.id;
end $$;

/** Writes the values that the store's own fields accept, and returns the others with the reason. */
create function app.import_custom_values(store uuid, custom_values jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  refused_values jsonb;
begin
  with checked_values as materialized (
    select n.*, d.field_label || ' ' || app.custom_field_refusal(d, n.value, null) as reason
    from jsonb_to_recordset(custom_values) n (id uuid, name text, value text, "row" integer, sku text)
    join custom_field_definitions d on d.store_id = store and d.entity_type = 'products' and d.field_name = n.name
  ), written_values as (
    insert into custom_field_values (store_id, entity_type, entity_id, field_name, value)
    select store, 'products', id, name, value from checked_values where reason is null
    on conflict (store_id, entity_type, entity_id, field_name, environment) do update set value = excluded.value
  )
  select jsonb_agg(jsonb_build_object('row', "row", 'sku', sku, 'reason', reason || '.')) into refused_values
  from checked_values where reason is not null;
  return coalesce(refused_values, '[]');
end $$;

/** Writes one batch as `planImport` has worked it out. Returns the custom values that their fields refuse. */
create function app.write_import(store uuid, source uuid, plan jsonb) returns jsonb
language plpgsql set search_path = public set enable_seqscan = off set enable_hashjoin = off set enable_mergejoin = off
as $$
declare
  label text := 'Catalog import: ' || (select name from merchant_ingestion_sources where id = source);
  cost_changes jsonb;
  rise numeric;
  fall numeric;
  refused_values jsonb;
begin
  perform app.mute_events();
  perform app.import_products(store, plan -> 'newProducts', plan -> 'changedProducts');
  perform app.import_sale_periods(store, plan -> 'salePeriods');
  -- A sale that is being posted takes the cost price from before this, or the new one.
  perform app.lock_stock(array(select id from jsonb_to_recordset((plan -> 'changedVariants') || (plan -> 'changedStock')) n (id uuid)));
  cost_changes := app.import_variants(store, plan -> 'newVariants', plan -> 'changedVariants');
  select * into rise, fall from app.import_stock(store, plan -> 'newVariants', plan -> 'changedStock');

  perform app.post_stock_changes(store, coalesce(cost_changes, '[]') || app.stock_moved(store, (
    select jsonb_agg(jsonb_build_object('variant_id', id, 'quantity', stock, 'is_opening', true, 'is_correction', false))
    from jsonb_to_recordset(plan -> 'newVariants') n (id uuid, stock integer))));
  perform app.post_synced_stock(store, rise, label), app.post_synced_stock(store, fall, label),
    app.post_synced_stock(store, sum(stock * cost_price), label, is_opening => true)
  from jsonb_to_recordset(plan -> 'newVariants') n (stock integer, cost_price numeric);

  refused_values := app.import_custom_values(store, plan -> 'customValues');
  insert into app.imported_values (record_id, source_id, fields)
  select id, source, fields from jsonb_to_recordset(plan -> 'imported') n (id uuid, fields jsonb)
  on conflict (record_id, source_id) do update set fields = excluded.fields;
  return refused_values;
end $$;

/** Whether a source has dropped products since its last run. */
create function app.lacks_listed(source uuid, skus text[]) returns boolean
language sql stable set search_path = public as $$
  with listed_skus as materialized (select unnest(skus) as sku)
  select exists (
    select from app.imported_values i
    join product_variants v on v.id = i.record_id and v.deleted_at is null
    join products p on p.id = v.product_id and p.deleted_at is null
    where i.source_id = source and i.is_listed and v.sku not in (select sku from listed_skus))
$$;

/** Compares what a source has imported with the SKUs that it lists now. Returns those that it has dropped since its last run. */
create function app.take_unlisted(source uuid, skus text[]) returns text[]
language sql set search_path = public as $$
  with listed_skus as materialized (select unnest(skus) as sku), changed_variants as (
    update app.imported_values i set is_listed = not i.is_listed
    from product_variants v join products p on p.id = v.product_id
    where i.source_id = source and v.id = i.record_id and v.deleted_at is null and p.deleted_at is null
      and i.is_listed <> (v.sku in (select sku from listed_skus))
    returning v.sku, i.is_listed)
  select array_agg(sku order by sku) from changed_variants where not is_listed
$$;

/** Keeps the sale prices that rows of a list have just brought to their periods, as `app.write_import` does for feeds. */
create function app.time_sales(store uuid, product_rows jsonb, answers jsonb) returns void
language plpgsql set search_path = public as $$
declare
  sales jsonb := (
    select jsonb_agg(jsonb_build_object('id', answer -> 'product_id', 'period', one -> 'sale_period'))
    from jsonb_array_elements(product_rows) with ordinality g (one, place)
    join jsonb_array_elements(answers) with ordinality a (answer, place) using (place)
    where one -> 'product' ? 'online_sale_price' and answer ? 'product_id');
begin
  if sales is null then return; end if;
  delete from app.sale_periods where product_id in (select id from jsonb_to_recordset(sales) n (id uuid));
  insert into app.sale_periods (product_id, store_id, price, starts_at, ends_at)
  select p.id, store, p.online_sale_price, to_timestamp((period ->> 'from')::float8 / 1000), to_timestamp((period ->> 'until')::float8 / 1000)
  from jsonb_to_recordset(sales) n (id uuid, period jsonb) join products p on p.id = n.id and p.store_id = store
  where p.online_sale_price > 0 and coalesce(period ->> 'from', period ->> 'until') is not null
  on conflict do nothing;
  update products p set online_sale_price = null from app.sale_periods s
  where s.product_id = p.id and p.id in (select id from jsonb_to_recordset(sales) n (id uuid))
    and (s.starts_at > app.now() or s.ends_at <= app.now());
  delete from app.sale_periods where ends_at <= app.now() and product_id in (select id from jsonb_to_recordset(sales) n (id uuid));
end $$;

/** The periods of imported sale prices, by product. */
create function sale_periods(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_inventory');
  return (select coalesce(jsonb_object_agg(product_id, jsonb_build_object('price', price,
    'from', extract(epoch from starts_at) * 1000, 'until', extract(epoch from ends_at) * 1000)), '{}')
    from app.sale_periods where store_id = p_store_id);
end $$;
select app.callable('sale_periods');
comment on function sale_periods is
  '{Record<string, { price: number; from: number | null; until: number | null }>}';

/** Begins and ends imported sale prices at their time. An edit made here in between stands. Returns how many were due. */
create function app.turn_sale_prices() returns integer language sql set search_path = public as $$
  with periods as materialized (
    select s.*, s.ends_at <= app.now() as is_over from app.sale_periods s
    join products p on (p.store_id, p.id) = (s.store_id, s.product_id)
    where least(s.starts_at, s.ends_at) <= app.now() order by p.id limit 500 for no key update of p skip locked
  ), repriced_products as (
    update products p set online_sale_price = case when periods.is_over then null else periods.price end from periods
    where p.id = periods.product_id and p.online_sale_price is not distinct from case when periods.is_over then periods.price end
  ), ended_periods as (
    delete from app.sale_periods s using periods where s.product_id = periods.product_id and periods.is_over is not false
  ), begun_periods as (
    update app.sale_periods s set starts_at = null from periods where s.product_id = periods.product_id and not periods.is_over
  )
  select count(*)::integer from periods
$$;
