create table products (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  category_id uuid,
  subcategory_id uuid,
  name text not null,
  brand text,
  description text,
  description_blocks jsonb,
  image text,
  tags text[],
  has_variants boolean not null default false,
  is_active boolean not null default true,
  -- online store
  is_online_enabled boolean default true,
  online_name text,
  online_description text,
  online_price numeric,
  online_sale_price numeric,
  featured boolean default false,
  seo_title text,
  seo_description text,
  seo_keywords text[],
  google_product_category text,
  meta_product_category text,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint products_store_id_id_key unique (store_id, id)
);

create table product_variants (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  product_id uuid not null,
  sku text not null,
  name text,
  variant_attributes jsonb,
  is_default boolean,
  is_active boolean default true,
  price numeric not null,
  cost_price numeric default 0,
  tracking_mode text default 'quantity' check (tracking_mode in ('quantity', 'barcode')),
  barcode text,
  barcode_type text default 'CODE128' check (barcode_type in ('CODE128', 'EAN13', 'EAN8', 'UPC_A', 'UPC_E', 'CODE39', 'CODE93', 'ITF', 'CODABAR')),
  gtin text,
  mpn text,
  condition text check (condition in ('new', 'refurbished', 'used')),
  weight_grams integer,
  dimensions_cm text,
  image text,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint product_variants_store_id_id_key unique (store_id, id)
);
comment on column product_variants.variant_attributes is '{Record<string, string>}';
comment on column product_variants.tracking_mode is $${'quantity' | 'barcode'}$$;
comment on column product_variants.condition is $${'new' | 'refurbished' | 'used'}$$;
comment on column product_variants.barcode_type is
  $${'CODE128' | 'EAN13' | 'EAN8' | 'UPC_A' | 'UPC_E' | 'CODE39' | 'CODE93' | 'ITF' | 'CODABAR'}$$;

create table inventory_tracking (
  variant_id uuid primary key,
  store_id uuid not null,
  stock integer default 0 check (stock >= 0),
  threshold integer default 0,
  last_restocked date,
  -- Units that counts have taken off since the last delivery, but for those that they took off a delivery of that day.
  written_off integer not null default 0,
  undelivered integer not null default 0,
  -- Units that the latest counts have found again, each of them as many (`step`): a piece or a crate at a time. They may be
  -- the first of a delivery.
  found_singly integer not null default 0,
  step integer not null default 1,
  -- Those under their own codes that counts have taken off are here instead.
  missing_codes text[] not null default '{}',
  -- Units that counts have taken for deliveries, on the store's day on which they last did.
  delivered integer not null default 0,
  delivered_on date,
  -- Those of them that came last, within ten minutes of each other, and when.
  arriving integer not null default 0,
  arriving_since timestamptz,
  -- How often it has gone up, or goods sold online have left the shelf: an equal count may be of other goods.
  raises integer not null default 0,
  constraint inventory_tracking_store_id_variant_id_key unique (store_id, variant_id)
);

create table barcode_inventory (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  variant_id uuid not null,
  barcode text not null,
  status text not null default 'available',
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);
comment on column barcode_inventory.deleted_at is 'Set while the unit''s variant is deleted, or since it came back damaged, so that its code is free again.';

create table product_media (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  product_id uuid,
  variant_id uuid,
  url text not null,
  r2_key text,
  media_type text not null check (media_type in ('image', 'video', 'document')),
  position integer default 0,
  alt_text text,
  is_primary boolean default false,
  file_size_bytes bigint,
  created_at timestamptz not null default now()
);

-- The results of last month's saves, by their idempotency keys.
create table app.product_saves (
  store_id uuid not null,
  save_key uuid not null,
  answers jsonb,
  created_at timestamptz not null default now(),
  primary key (store_id, save_key)
);
comment on column app.product_saves.answers is 'One for each product; null where the sender gave the save up before it came.';

-- A product without a row has been online since it was created, or never.
create table app.first_online (
  product_id uuid primary key,
  since timestamptz not null
);

-- == keys and policies ==

alter table app.first_online add foreign key (product_id) references products (id) on delete cascade;
alter table app.product_saves add constraint product_saves_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table products add constraint products_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table products add constraint products_category_id_fkey foreign key (store_id, category_id) references categories (store_id, id);
alter table products add constraint products_subcategory_id_fkey foreign key (store_id, subcategory_id) references subcategories (store_id, id);
alter table product_variants add constraint product_variants_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table product_variants add constraint product_variants_product_id_fkey foreign key (store_id, product_id) references products (store_id, id);
alter table inventory_tracking add constraint inventory_tracking_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table inventory_tracking add constraint inventory_tracking_variant_id_fkey foreign key (store_id, variant_id) references product_variants (store_id, id);
alter table barcode_inventory add constraint barcode_inventory_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table barcode_inventory add constraint barcode_inventory_variant_id_fkey foreign key (store_id, variant_id) references product_variants (store_id, id);
alter table product_media add constraint product_media_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table product_media add constraint product_media_product_id_fkey foreign key (store_id, product_id) references products (store_id, id);
alter table product_media add constraint product_media_variant_id_fkey foreign key (store_id, variant_id) references product_variants (store_id, id);

create unique index product_variants_sku_key on product_variants (store_id, sku) where deleted_at is null;
create unique index barcode_inventory_barcode_key on barcode_inventory (store_id, barcode) where deleted_at is null;
create index on products (store_id, name);
create index on products (category_id);
create index on products (subcategory_id);
create index on product_variants (store_id, sku) where deleted_at is not null;
create index on product_variants (product_id);
-- Few variants have a picture of their own, and lists look for it among each one’s siblings.
create index on product_variants (product_id) where image <> '' and deleted_at is null;
create index on product_variants (store_id, barcode);
create index on product_variants (store_id, gtin);
create index on barcode_inventory (variant_id, status);
create index on inventory_tracking (store_id) where missing_codes <> '{}';
create index on product_media (product_id);
-- The picture that lists show. Its conditions match the view's, so that the planner always uses it.
create index on product_media (product_id, created_at desc) where variant_id is null and is_primary;
create index on product_media (variant_id);
create index on app.product_saves (store_id, created_at);

select app.members('products', '{}', app.permissions_to('publish_products'), rights := 'update');
select app.fixed('products', 'deleted_at');
select app.members('product_variants', '{}', '{manage_inventory}', rights := 'insert, update');
select app.fixed('product_variants', 'deleted_at');
select app.members('inventory_tracking', '{}', '{manage_inventory}', rights := 'insert, update');
select app.fixed('inventory_tracking', 'written_off', 'undelivered', 'found_singly', 'step', 'missing_codes',
  'delivered', 'delivered_on', 'arriving', 'arriving_since', 'raises');
select app.members('barcode_inventory', '{}', '{manage_inventory}', rights := 'insert, delete', only_rows := $$status = 'available'$$);
create policy "without those of deleted variants" on barcode_inventory as restrictive for select to authenticated using (deleted_at is null);
select app.fixed('barcode_inventory', 'deleted_at');
select app.members('product_media', '{}', '{manage_inventory}');

create function app.colour_of(attributes jsonb) returns text language sql immutable as $$
  select lower(trim(jsonb_path_query_first(attributes,
    '$.keyvalue() ? (@.key like_regex "^\\s*(colou?r|shade|farbe|couleur|rangi)" flag "i").value', silent => true) #>> '{}'))
$$;

/**
 * Whether a variant that was added by hand, without options, has the colour of another: its name may begin with it or list it.
 * Null where the name is too short to tell, as "XL" beside "Red / S".
 */
create function app.is_named_after(colour text, name text, other_name text) returns boolean language sql immutable strict as $$
  select case
    when strpos(' / ' || regexp_replace(lower(name), '\s*[/,|]\s*', ' / ', 'g') || ' ', ' / ' || colour || ' ') > 0 then true
    when regexp_count(name, '[^\s/,|]+') >= regexp_count(other_name, '[^\s/,|]+') then false end
$$;

/**
 * What stands for a variant without a picture: another one of its colour, which may be pictured in one size only, or where
 * neither colours nor the product's own picture tell, any other. Another colour would make shoppers send the goods back. At most
 * one row; read in a subquery, which the planner can take apart.
 */
create function app.picture_of_others(product uuid, product_picture text, name text, attributes jsonb) returns setof text language sql stable as $$
  select o.image from public.product_variants o
  cross join lateral (
    select coalesce(app.colour_of(o.variant_attributes) = app.colour_of(attributes),
      app.is_named_after(app.colour_of(o.variant_attributes), picture_of_others.name, o.name),
      app.is_named_after(app.colour_of(attributes), o.name, picture_of_others.name)) as is_same) colour
  where o.product_id = product and o.image <> '' and o.deleted_at is null
    and coalesce(colour.is_same, coalesce(product_picture, '') = '')
  order by colour.is_same desc nulls last, o.is_default desc nulls last, o.created_at, o.id
  limit 1
$$;

/** The catalogue: a row for every variant, under its product's id. Lists read it whole, so it holds no documents. */
create view inventory_view with (security_invoker = true) as
select
  -- Switched off for the product, for this variant alone or with its category, so that no shopper finds it.
  not p.is_active or v.is_active is false or c.active is false as is_inactive,
  p.id, p.id as product_id, v.id as variant_id, v.store_id, p.name, v.name as variant_name, v.variant_attributes, v.is_default,
  p.has_variants, p.is_active, v.sku, v.price, v.price as selling_price, v.cost_price, v.tracking_mode, v.barcode, v.barcode_type,
  v.gtin, v.mpn, v.condition, v.weight_grams, v.dimensions_cm, coalesce(t.stock, 0) as stock, coalesce(t.threshold, 0) as threshold,
  coalesce(t.raises, 0) as stock_raises, coalesce(t.stock, 0) <= coalesce(t.threshold, 0) as is_low_on_stock,
  p.category_id, c.name as category_name, p.subcategory_id, case when s.deleted_at is null then s.name end as subcategory_name, p.brand, p.image,
  coalesce((select m.url from product_media m where m.product_id = p.id and m.variant_id is null and m.is_primary
    order by m.created_at desc limit 1), p.image) as primary_media_url,
  p.tags, p.is_online_enabled, p.online_name, p.online_description, p.online_price, p.online_sale_price, p.featured,
  p.seo_title, p.seo_description, p.seo_keywords, p.google_product_category, p.meta_product_category, p.created_at,
  -- Lists show the product's own picture first.
  case when v.image <> '' then v.image when p.has_variants and coalesce(p.image, '') = '' then (
    select picture from app.picture_of_others(p.id, p.image, v.name, v.variant_attributes) picture) end as variant_image,
  -- A single unit of another variant has the barcode too, so that a scan may mean either.
  exists (select from barcode_inventory u where u.store_id = v.store_id and u.barcode = coalesce(v.barcode, v.gtin) and u.variant_id <> v.id
    and u.status = 'available' and u.deleted_at is null) as shares_barcode
from products p
join product_variants v on v.store_id = p.store_id and v.product_id = p.id and v.deleted_at is null
left join inventory_tracking t on t.store_id = v.store_id and t.variant_id = v.id
left join categories c on c.store_id = p.store_id and c.id = p.category_id
left join subcategories s on s.store_id = p.store_id and s.id = p.subcategory_id
where p.deleted_at is null;

create view pos_inventory_view with (security_invoker = true) as
select store_id, product_id, variant_id, category_name, selling_price, stock, threshold from inventory_view where is_active;

/** What the online store sells, at the price in force there. */
create view online_inventory_view with (security_invoker = true) as
select store_id, product_id, variant_id, is_default, coalesce(online_name, name) as name, variant_name, sku, price, online_price, online_sale_price,
  app.online_price(price, online_price, online_sale_price) as selling_price, stock, category_id, category_name, image, primary_media_url
from inventory_view where is_online_enabled and not is_inactive;

comment on column inventory_view.variant_attributes is '{Record<string, string> | null}';
comment on column inventory_view.tracking_mode is $${'quantity' | 'barcode' | null}$$;
comment on column inventory_view.condition is $${'new' | 'refurbished' | 'used' | null}$$;
comment on column inventory_view.barcode_type is
  $${'CODE128' | 'EAN13' | 'EAN8' | 'UPC_A' | 'UPC_E' | 'CODE39' | 'CODE93' | 'ITF' | 'CODABAR' | null}$$;
grant select on inventory_view, pos_inventory_view, online_inventory_view to authenticated, service_role;
select app.view_key(view, key, target) from unnest('{inventory_view,online_inventory_view}'::regclass[]) view,
  (values ('product_id', 'products'::regclass), ('variant_id', 'product_variants'), ('category_id', 'categories')) keys (key, target);
select app.view_key('inventory_view', 'subcategory_id', 'subcategories');
select app.always('inventory_view', 'is_inactive', 'shares_barcode', 'id', 'product_id', 'variant_id', 'store_id', 'name', 'sku', 'price', 'selling_price', 'stock', 'threshold',
  'stock_raises', 'is_low_on_stock', 'has_variants', 'is_active', 'created_at');
select app.always('pos_inventory_view', 'store_id', 'product_id', 'variant_id', 'selling_price', 'stock', 'threshold');
select app.always('online_inventory_view', 'store_id', 'product_id', 'variant_id', 'name', 'sku', 'price', 'selling_price', 'stock');

-- == procedures ==

/**
 * The variant under which goods are in stock by now: one that was removed from its product has another id if it was added
 * again under another name, or by a feed. Of a deleted product it is the one that is restored with it. Units
 * with codes of their own stay with their variant.
 */
create function app.present_variant(variant uuid) returns uuid language sql stable set search_path = public as $$
  select coalesce((
    select present.id from product_variants removed join product_variants present using (store_id, product_id, sku)
    join products p on p.store_id = removed.store_id and p.id = removed.product_id
    where removed.id = variant and removed.deleted_at is not null and present.deleted_at is not distinct from p.deleted_at
      and 'barcode' not in (coalesce(removed.tracking_mode, ''), coalesce(present.tracking_mode, ''))), variant)
$$;

/** Locks the stock of variants, in one order for all, so that two transactions never wait for each other. */
create function app.lock_stock(variants uuid[]) returns void language plpgsql set search_path = public as $$
begin
  variants := variants || array(select app.present_variant(id) from product_variants
    where id = any (variants) and deleted_at is not null);
  perform from inventory_tracking where variant_id = any (variants) order by variant_id for update;
end $$;

/** The same for products, each with the stock of all its variants. */
create function app.lock_products(store uuid, product_ids uuid[]) returns void language plpgsql set search_path = public as $$
begin
  perform from products where store_id = store and id = any (product_ids) order by id for no key update;
  perform app.lock_stock(array(select id from product_variants where store_id = store and product_id = any (product_ids)));
end $$;

/** The stock of a variant whose units have their own codes is the number of its available units. */
create function app.count_units() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  variants uuid[] := array(select distinct t.variant_id from touched t join product_variants v on v.id = t.variant_id
    where v.tracking_mode = 'barcode' order by 1);
begin
  -- Locked first, so that the count includes what concurrent transactions have just committed.
  insert into inventory_tracking (variant_id, store_id) select id, store_id from product_variants where id = any (variants)
  on conflict (variant_id) do nothing;
  perform app.lock_stock(variants);
  update inventory_tracking t set last_restocked = case tg_op when 'INSERT' then current_date else last_restocked end, stock = (
    select count(*) from barcode_inventory u where u.variant_id = t.variant_id and u.status = 'available' and u.deleted_at is null)
  where variant_id = any (variants);
  return null;
end $$;
create trigger count_added after insert on barcode_inventory referencing new table as touched for each statement execute function app.count_units();
create trigger count_changed after update on barcode_inventory referencing new table as touched for each statement execute function app.count_units();
create trigger count_removed after delete on barcode_inventory referencing old table as touched for each statement execute function app.count_units();

create function app.keep_count() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if exists (select from product_variants where id = new.variant_id and tracking_mode = 'barcode') then
    new.stock := (select count(*) from barcode_inventory u where u.variant_id = new.variant_id and u.status = 'available' and u.deleted_at is null);
  end if;
  if tg_op = 'UPDATE' and new.stock > old.stock then new.raises := old.raises + 1; end if;
  return new;
end $$;
create trigger keep_count before insert or update of stock on inventory_tracking for each row execute function app.keep_count();

/** Units are added and removed by hand, and only their status changes in a sale. */
create function app.note_units() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.note_stock(v, t.stock - case tg_op when 'INSERT' then n else -n end, t.stock)
  from (select variant_id, count(*)::integer as n from touched group by 1) units
  join product_variants v on v.id = units.variant_id and v.tracking_mode = 'barcode'
  join inventory_tracking t on t.variant_id = v.id;
  return null;
end $$;
create trigger note_added after insert on barcode_inventory referencing new table as touched for each statement execute function app.note_units();
create trigger note_removed after delete on barcode_inventory referencing old table as touched for each statement execute function app.note_units();

/** From now on the stock is the number of units, which editors scan before they save the change. */
create function app.recount() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  before integer := (select stock from inventory_tracking where variant_id = new.id for update);
  after integer;
begin
  update inventory_tracking set stock = 0 where variant_id = new.id returning stock into after;
  if after > before then
    perform app.name_units_to_pack(new.id, after - before);
    select stock into after from inventory_tracking where variant_id = new.id;
    update inventory_tracking set last_restocked = current_date where variant_id = new.id and after > before;
  end if;
  perform app.note_stock(new, before, after);
  if app.user_id() is not null then
    -- A new cost price is posted after this, for what is left.
    new.cost_price := old.cost_price;
    perform app.post_stock_changes(new.store_id, app.stock_change(new, before, after, is_count => true)) where before <> after;
  end if;
  return null;
end $$;
create trigger recount after update of tracking_mode on product_variants for each row
  when (new.tracking_mode = 'barcode' and old.tracking_mode is distinct from 'barcode') execute function app.recount();

/** What the ledger is to know of variants that are about to be deleted with what is left of them. */
create function app.stock_removed(variants uuid[]) returns jsonb language sql set search_path = public as $$
  select coalesce(jsonb_agg(change), '[]') from product_variants v join inventory_tracking t on t.variant_id = v.id,
    jsonb_array_elements(app.stock_change(v, t.stock, 0, is_count => true)) change
  where v.id = any (variants)
$$;

/**
 * Soft-deletes and restores variants with their product, and units with their variant. In the books, what is left of a
 * deleted product is taken off like after a count, and taken back when it is restored.
 */
create function app.delete_along() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  variant_ids uuid[];
  stock_changes jsonb;
begin
  -- The stock is locked before the units, as in a sale.
  if tg_table_name = 'products' then
    perform app.lock_stock(array(select id from product_variants where product_id = new.id));
    variant_ids := array(select id from product_variants
      where product_id = new.id and deleted_at is not distinct from old.deleted_at);
    if new.deleted_at is not null then stock_changes := app.stock_removed(variant_ids); end if;
    update product_variants set deleted_at = new.deleted_at where id = any (variant_ids);
    if new.deleted_at is null then
      -- Earlier versions wrote nothing off, or not what had been returned meanwhile.
      select jsonb_agg(change) into stock_changes from product_variants v join inventory_tracking t on t.variant_id = v.id,
        jsonb_array_elements(app.stock_change(v, t.stock - least(t.stock, t.written_off + t.undelivered), t.stock)) change
      where v.id = any (variant_ids);
    end if;
    -- Rows loaded without a user bring their own entries.
    if app.user_id() is not null then perform app.post_stock_changes(new.store_id, stock_changes); end if;
  else
    perform app.lock_stock(array[new.id]);
    update barcode_inventory set deleted_at = new.deleted_at where id in (
      select id from barcode_inventory where variant_id = new.id and deleted_at is not distinct from old.deleted_at
      -- But for those that somebody is just removing.
      for no key update skip locked);
  end if;
  return null;
end $$;
create trigger delete_along after update of deleted_at on products for each row
  when (new.deleted_at is distinct from old.deleted_at) execute function app.delete_along();
create trigger delete_along after update of deleted_at on product_variants for each row
  when (new.deleted_at is distinct from old.deleted_at) execute function app.delete_along();

select app.touched('products', 'product_variants', 'barcode_inventory');

/**
 * Takes sold units out of stock, of coded ones the oldest. When there are too few it takes none and returns what is left, as
 * "4 left of CUP-12", for `app.refuse_short`.
 */
create function app.take_stock(store uuid, variant uuid, units numeric) returns text
language plpgsql set search_path = public as $$
declare
  left_over integer;
  unit_ids uuid[];
begin
  variant := app.present_variant(variant);
  -- For triggers on the stock that tell a sale from a correction.
  perform set_config('app.stock_cause', 'sale', true);
  select stock into left_over from inventory_tracking where store_id = store and variant_id = variant for update;
  if coalesce(left_over, 0) < units then
    return format('%s left of %s', coalesce(left_over, 0), (select sku from product_variants where id = variant));
  end if;
  if (select tracking_mode from product_variants where id = variant) = 'barcode' then
    -- But for those that somebody is just removing.
    unit_ids := array(select id from barcode_inventory where variant_id = variant and status = 'available' and deleted_at is null
      order by created_at, barcode limit units for no key update skip locked);
    if cardinality(unit_ids) < units then
      return format('%s left of %s', cardinality(unit_ids), (select sku from product_variants where id = variant));
    end if;
    update barcode_inventory set status = 'sold' where id = any (unit_ids);
  else
    update inventory_tracking set stock = stock - units where variant_id = variant;
  end if;
  perform app.follow_deleted_stock(variant, -units);
  return null;
end $$;

/** Refuses a sale, naming all goods that it lacks, so that nobody has to try again for each. */
create function app.refuse_short(shortages text[]) returns void language plpgsql as $$
begin
  if array_to_string(shortages, '') <> '' then
    raise exception 'insufficient_stock: %', array_to_string(shortages, ', ');
  end if;
end $$;

/** Returns sold units to the stock; of coded ones those named, as far as they are still sold. */
create function app.put_back(variant uuid, units numeric, unit_ids uuid[]) returns void
language plpgsql set search_path = public as $$
declare
  goods product_variants;
  units_back integer;
begin
  variant := app.present_variant(variant);
  select * into goods from product_variants where id = variant;
  -- Those of goods that are counted by now too: they may be tracked by unit again.
  update barcode_inventory set status = 'available'
  where id in (select unit from unnest(unit_ids) unit limit units) and status = 'sold';
  get diagnostics units_back = row_count;
  update inventory_tracking set stock = stock + units
  where variant_id = variant and goods.tracking_mode is distinct from 'barcode';
  -- Goods that have got codes since they were sold are back once they are scanned in.
  perform app.write_off_units(variant, case when goods.deleted_at is not null then units
    when goods.tracking_mode = 'barcode' then units - units_back else 0 end);
end $$;

-- == saving ==

/** Writes the columns of one row that an object names; null clears them, and those it leaves out keep their values. */
create function app.write_given(target regclass, row_id uuid, input jsonb) returns void
language plpgsql set search_path = public as $$
declare
  assignments text := (select string_agg(format('%1$I = new.%1$I', attname), ', ') from pg_attribute
    where attrelid = target and attnum > 0 and not attisdropped and input ? attname::text
      and attname <> all ('{id,store_id,product_id,is_default,created_at,updated_at,deleted_at}'));
begin
  if assignments is null then return; end if;
  execute format('update %1$s target set %2$s from jsonb_populate_record(null::%1$s, $2) new where target.id = $1', target, assignments)
  using row_id, input;
end $$;

/** The object without its null values, so that those columns take their defaults. */
create function app.filled(input jsonb) returns jsonb language sql immutable as $$
  select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(input) where value <> 'null'
$$;

/** Clears a subcategory that isn't in the product's category, and description blocks that no longer match the text. */
create function app.keep_product_whole() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.subcategory_id is not null and (tg_op = 'INSERT' or (new.category_id, new.subcategory_id) is distinct from (old.category_id, old.subcategory_id))
    and not exists (select from subcategories s where s.id = new.subcategory_id and s.category_id = new.category_id) then
    new.subcategory_id := null;
  end if;
  if tg_op = 'UPDATE' and new.description is distinct from old.description and new.description_blocks is not distinct from old.description_blocks then
    new.description_blocks := null;
  end if;
  return new;
end $$;
create trigger keep_whole before insert or update of category_id, subcategory_id, description on products
  for each row execute function app.keep_product_whole();

/**
 * A variant's attributes once its name has changed from one that was made of their values: as "S / Blue", "S / Red" has
 * another colour. They stay where it can't be told which value was meant, and where one only gains a note: "Red SALE" has the
 * pictures of "Red".
 */
create function app.renamed_attributes(attributes jsonb, old_name text, new_name text) returns jsonb language sql immutable as $$
  with parts as (
    select old_part, new_part
    from (select case when exists (select from jsonb_each_text(attributes) where value = old_name) then '' else ' / ' end) one (separator),
      unnest(string_to_array(old_name, separator), string_to_array(new_name, separator)) part (old_part, new_part)
  ), changes as (select * from parts where old_part is distinct from new_part)
  select attributes || coalesce(jsonb_object_agg(key, new_part), '{}') from (
    select key, min(new_part) as new_part
    from (
      -- The size "7 1/2" is another one than "7".
      select key, case when new_part ~ '^\D' and starts_with(new_part, value || ' ') then value else new_part end as new_part
      from jsonb_each_text(attributes - '{condition,gtin,mpn}'::text[]) join parts on starts_with(old_part || ' ', value || ' ')) named
    group by key having min(new_part) = max(new_part)) renamed
  where not exists (select from changes where old_part is null or new_part is null)
    -- The same values in another order.
    and not exists (select from changes one join changes other on one.new_part = other.old_part)
$$;

/** The till and receipts name a variant by its attributes, the other pages by its name. */
create function app.rename_attributes() returns trigger language plpgsql as $$
begin
  new.variant_attributes := app.renamed_attributes(new.variant_attributes, old.name, new.name);
  return new;
end $$;
create trigger rename_attributes before update of name on product_variants for each row
  when (new.name <> old.name and new.name <> 'Default' and jsonb_typeof(new.variant_attributes) = 'object')
  execute function app.rename_attributes();

/** Those who only run the online store change what it shows, not what is in stock. */
create function app.guard_product() returns trigger language plpgsql set search_path = public as $$
begin
  if app.is_direct() and not app.changes(to_jsonb(old), to_jsonb(new)) <@ '{name,is_online_enabled,featured,online_name,
      online_description,online_price,online_sale_price,tags,seo_title,seo_description,seo_keywords,updated_at}'
    and not app.may_do(old.store_id, 'change_products') then
    perform app.refuse('Your role changes only how products are shown online.');
  end if;
  return new;
end $$;
create trigger guard before update on products for each row execute function app.guard_product();

/** Refuses to publish a product without a price; `list_zero_priced_online_products` finds those published earlier. */
create function app.refuse_unpriced() returns trigger language plpgsql set search_path = public as $$
begin
  if app.is_direct() and exists (select from product_variants v where v.product_id = new.id and v.is_default and v.deleted_at is null
      and app.online_price(v.price, new.online_price, new.online_sale_price) <= 0) then
    raise exception 'A product with a zero or negative price can not be published online.' using errcode = '23514';
  end if;
  return new;
end $$;
create trigger refuse_unpriced before update of is_online_enabled on products for each row
  when (new.is_online_enabled and old.is_online_enabled is distinct from true) execute function app.refuse_unpriced();

/** Notes when a product was first put online, by which the storefront orders its new arrivals. */
create function app.note_first_online() returns trigger language plpgsql security definer set search_path = public as $$
begin
  insert into app.first_online values (new.id, case when old.is_online_enabled then old.created_at else app.now() end)
  on conflict do nothing;
  return null;
end $$;
create trigger note_first_online after update of is_online_enabled on products for each row
  when (new.is_online_enabled is distinct from old.is_online_enabled) execute function app.note_first_online();

/** Adds units by their barcodes. Barcodes that the variant already has are skipped. */
create function app.add_units(variant product_variants, codes text[]) returns void
language plpgsql set search_path = public as $$
declare
  duplicate_code text;
begin
  insert into barcode_inventory (store_id, variant_id, barcode) select variant.store_id, variant.id, code from unnest(codes) code
  on conflict (store_id, barcode) where deleted_at is null do nothing;
  select code into duplicate_code from unnest(codes) code group by code having count(*) > 1 or not exists (
    select from barcode_inventory u where u.variant_id = variant.id and u.barcode = code and u.deleted_at is null) limit 1;
  if duplicate_code is not null then
    raise exception 'Barcode % already exists in inventory', duplicate_code using errcode = '23505';
  end if;
end $$;

/** Who corrected a count by hand. The first count of a new variant is part of its creation. */
create function app.note_stock(variant product_variants, before integer, after integer) returns void
language sql set search_path = public as $$
  select app.note_activity(variant.store_id, 'update', 'inventory_tracking', variant.id::text,
    format('%s (%s)', p.name, variant.sku), jsonb_build_object('stock', jsonb_build_object('from', before, 'to', after)))
  from products p where p.id = variant.product_id and before <> after and variant.created_at < now()
$$;

/**
 * Sets a variant's stock and threshold where they are given; `stock_change` counts from what is there now, so that
 * units sold meanwhile stay sold. Returns the change of a stock that is counted by hand, for the accounts.
 */
create function app.write_stock(variant product_variants, input jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  before integer;
  after integer;
begin
  insert into inventory_tracking (variant_id, store_id) values (variant.id, variant.store_id) on conflict (variant_id) do nothing;
  if not input ?| '{stock,stock_change,threshold}' then return '[]'; end if;
  select coalesce(stock, 0) into before from inventory_tracking where variant_id = variant.id for update;
  update inventory_tracking set
    stock = greatest(0, coalesce(before + (input ->> 'stock_change')::integer, (input ->> 'stock')::integer, before)),
    threshold = case when input ? 'threshold' then coalesce((input ->> 'threshold')::integer, 0) else threshold end
  where variant_id = variant.id returning stock into after;
  perform app.note_stock(variant, before, after);
  if variant.tracking_mode = 'barcode' then return '[]'; end if;
  update inventory_tracking set last_restocked = current_date where variant_id = variant.id and after > before;
  return app.stock_change(variant, before, after, is_count => true);
end $$;

/**
 * The variants of which only somebody at the shelf can say how many there are; null if there are none. Either they were
 * sold or received since the count's sender read the stock (`stock_shown`, and `raises_shown`, since what was sold and
 * came in again leaves the same number), or they are to be tracked by unit again and have another number of units than of
 * pieces. `unit_count` confirms how many units are left after `removed_barcodes`.
 * Or online orders hold some of what is on the shelf: `held_shown` is how many the sender knows of.
 */
create function app.unclear_counts(product products, inputs jsonb) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(jsonb_build_object('variant_id', v.id, 'stock', coalesce(t.stock, 0), 'raises', coalesce(t.raises, 0),
    'barcodes', u.barcodes, 'scanned', coalesce(u.scanned, 0), 'held', coalesce(reserved_units, 0),
    'name', case when v.name <> 'Default' then concat_ws(' - ', product.name, v.name) else product.name end) order by v.created_at, v.id)
  from jsonb_array_elements(inputs) input
  join product_variants v on (input ? 'stock_shown' or input ->> 'tracking_mode' = 'barcode')
    and v.id = (input ->> 'id')::uuid and v.deleted_at is null
  left join inventory_tracking t on t.variant_id = v.id
  left join lateral (
    select array_agg(barcode order by created_at, barcode) as barcodes,
      -- Older ones may have been sold by number.
      count(*) filter (where created_at > coalesce(v.updated_at, v.created_at)) as scanned from barcode_inventory
    where input ->> 'tracking_mode' = 'barcode' and v.tracking_mode is distinct from 'barcode'
      and variant_id = v.id and status = 'available' and deleted_at is null and not coalesce(input -> 'removed_barcodes' ? barcode, false)
  ) u on true
  left join lateral app.units_to_pack(v.id) reserved_units on input ? 'held_shown'
  -- Those that wait for online orders may be among them.
  where cardinality(u.barcodes) <> coalesce((input ->> 'unit_count')::integer, t.stock, 0) and (input ? 'unit_count'
      or cardinality(u.barcodes) <> coalesce(t.stock, 0) + (select coalesce(sum(p.units), 0) from app.uncoded_to_pack(v.id) p))
    or coalesce(t.stock, 0) <> (input ->> 'stock_shown')::integer
    or coalesce(t.raises, 0) <> (input ->> 'raises_shown')::integer
    or reserved_units <> (input ->> 'held_shown')::integer
$$;

/**
 * Refuses a list that conflicts with what others have saved meanwhile. Returns the variants in it that they have retired,
 * which it leaves as they are.
 */
create function app.refuse_conflicting_variants(product products, inputs jsonb, listed_ids uuid[]) returns uuid[]
language plpgsql set search_path = public as $$
declare
  retired_ids uuid[];
  retired_sku text;
  unclear_counts jsonb;
begin
  if (select count(*) from product_variants where product_id = product.id and id = any (listed_ids)) < cardinality(listed_ids) then
    raise exception 'A variant is listed twice, or is not one of this product.' using errcode = 'P0002';
  end if;
  -- One that somebody else has retired is a conflict only where this save would change it.
  retired_ids := array(select id from product_variants where id = any (listed_ids) and deleted_at is not null);
  select v.sku into retired_sku from jsonb_array_elements(inputs) input join product_variants v on v.id = (input ->> 'id')::uuid
  where v.id = any (retired_ids) and input - 'id' <> '{}' limit 1;
  if retired_sku is not null then
    raise exception 'The variant "%" has been removed meanwhile. Remove it here too, or load the page anew, and save again.', retired_sku using errcode = 'P0002';
  end if;
  unclear_counts := app.unclear_counts(product, inputs);
  if unclear_counts is not null then
    raise exception 'Its stock has changed meanwhile, or is not the number of its units. Open the product to set it.'
      using errcode = 'PT409', detail = unclear_counts::text;
  end if;
  return retired_ids;
end $$;

/** Frees the SKUs and barcodes that variants of a list take over from each other, which unique indexes would reject midway. */
create function app.free_listed_codes(inputs jsonb, listed_ids uuid[]) returns void language plpgsql set search_path = public as $$
begin
  update product_variants v set sku = v.id::text from jsonb_array_elements(inputs) input
  where v.id = (input ->> 'id')::uuid and input ->> 'sku' <> v.sku
    and exists (select from jsonb_array_elements(inputs) other where other ->> 'sku' = v.sku);
  delete from barcode_inventory u using jsonb_array_elements(inputs) input
  where u.variant_id = any (listed_ids) and u.variant_id = (input ->> 'id')::uuid and u.status = 'available'
    and input -> 'removed_barcodes' ? u.barcode;
end $$;

/** The variant with the name of a new one that was removed from the product, if there is any. */
create function app.removed_variant(product products, input jsonb) returns uuid
language sql stable set search_path = public as $$
  select id from product_variants
  where product_id = product.id and deleted_at is not null and lower(name) = lower(input ->> 'name')
  order by sku = input ->> 'sku' desc, deleted_at desc limit 1
$$;

/**
 * Takes back a variant that was removed from the product and is added again, since sales, price lists and carts know it by
 * its id. Its stock starts anew, but for units with codes that were sold and may still be returned.
 */
create function app.revive_variant(removed_id uuid, variant product_variants, scanned_codes jsonb) returns product_variants
language plpgsql set search_path = public as $$
begin
  delete from barcode_inventory u where variant_id = removed_id and (status = 'available' or scanned_codes ? barcode
    or exists (select from barcode_inventory other
      where other.store_id = u.store_id and other.barcode = u.barcode and other.deleted_at is null));
  -- In the same row, which sales may be waiting for. The books take back what was written off with it.
  insert into inventory_tracking (variant_id, store_id) values (removed_id, variant.store_id)
  on conflict (variant_id) do update set stock = 0, threshold = 0, last_restocked = null;
  perform app.write_given('product_variants', removed_id, to_jsonb(variant));
  update product_variants set deleted_at = null, created_at = variant.created_at where id = removed_id
  returning * into variant;
  return variant;
end $$;

/** Variants are shown in the order of their creation, which is that of their places in a list. */
create function app.insert_variant(product products, input jsonb, place integer, removed_id uuid) returns product_variants
language plpgsql set search_path = public as $$
declare
  variant product_variants := jsonb_populate_record(null::product_variants,
    jsonb_build_object('is_active', true, 'cost_price', 0, 'tracking_mode', 'quantity', 'barcode_type', 'CODE128') || app.filled(input)
    || jsonb_build_object('id', gen_random_uuid(), 'store_id', product.store_id, 'product_id', product.id, 'is_default', false,
      'created_at', clock_timestamp() + place * interval '1 microsecond', 'updated_at', null, 'deleted_at', null));
begin
  if input ? 'generated_name' then
    variant.variant_attributes := app.renamed_attributes(variant.variant_attributes, input ->> 'generated_name', variant.name);
  end if;
  if removed_id is not null then
    return app.revive_variant(removed_id, variant, app.filled(input) -> 'scanned_barcodes');
  end if;
  insert into product_variants select variant.*;
  return variant;
end $$;

/** With `attributes_shown`, those that the editor opened with, only the attributes that differ from them are changed. */
create function app.update_variant(variant_key uuid, input jsonb) returns product_variants
language plpgsql set search_path = public as $$
declare
  shown jsonb := input -> 'attributes_shown';
  chosen jsonb := input -> 'variant_attributes';
begin
  if jsonb_typeof(shown) = 'object' and jsonb_typeof(chosen) = 'object' then
    input := input || jsonb_build_object('variant_attributes', (
      select coalesce(v.variant_attributes, '{}') - array(select jsonb_object_keys(shown - array(select jsonb_object_keys(chosen))))
        || (select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(chosen) where value is distinct from shown -> key)
      from product_variants v where v.id = variant_key));
  end if;
  perform app.write_given('product_variants', variant_key, input);
  -- Editors fall back on the copy among the attributes, which would bring a cleared value back.
  update product_variants set variant_attributes = variant_attributes - copies
  from (select array(select key from unnest('{gtin,mpn,condition}'::text[]) key where input ? key) as copies) stale_values
  where id = variant_key and not input ? 'variant_attributes' and variant_attributes ?| copies;
  return (select v from product_variants v where id = variant_key);
end $$;

/** A product always has one default: the one chosen, else the present one, else the first of those just saved. */
create function app.set_default_variant(product_key uuid, chosen_id uuid, saved_ids uuid[]) returns void
language plpgsql set search_path = public as $$
declare
  default_id uuid := (select id from product_variants where product_id = product_key and deleted_at is null
    order by id = chosen_id desc nulls last, is_default desc nulls last, array_position(saved_ids, id) nulls last, created_at limit 1);
begin
  if default_id is null then
    raise exception 'The variants that you kept have been removed meanwhile. A product needs at least one.' using errcode = 'P0002';
  end if;
  update product_variants set is_default = (id = default_id)
  where product_id = product_key and deleted_at is null and is_default is distinct from (id = default_id);
end $$;

/** Writes the variants that a save lists: those with an id where a key is given, the others anew. */
create function app.save_variants(product products, inputs jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  listed_ids uuid[] := array(select (input ->> 'id')::uuid from jsonb_array_elements(inputs) input where input ->> 'id' is not null);
  retired_ids uuid[] := app.refuse_conflicting_variants(product, inputs, listed_ids);
  input jsonb;
  codes text[];
  variant product_variants;
  stored_id uuid;
  old_cost numeric;
  saved_ids uuid[] := '{}';
  default_id uuid;
  stock_changes jsonb := '[]';
begin
  perform app.free_listed_codes(inputs, listed_ids);
  for input in select value from jsonb_array_elements(inputs) loop
    if (input ->> 'id')::uuid = any (retired_ids) then
      saved_ids := saved_ids || (input ->> 'id')::uuid;
      continue;
    end if;
    codes := array(select jsonb_array_elements_text(app.filled(input) -> 'scanned_barcodes'));
    stored_id := coalesce((input ->> 'id')::uuid, app.removed_variant(product, input));
    select cost_price into old_cost from product_variants where id = stored_id;
    if input ->> 'id' is null then
      variant := app.insert_variant(product, input, cardinality(saved_ids), stored_id);
    else
      -- Units come in before counted goods are tracked by them: the store would be told that these had run out.
      perform app.add_units(v, codes) from product_variants v
      where id = stored_id and tracking_mode is distinct from 'barcode' and input ->> 'tracking_mode' = 'barcode';
      variant := app.update_variant(stored_id, input);
    end if;
    -- Before its stock changes, which is posted at the new price.
    stock_changes := stock_changes || app.cost_change(variant, old_cost);
    if variant.tracking_mode = 'barcode' then perform app.add_units(variant, codes); end if;
    stock_changes := stock_changes || app.write_stock(variant, input);
    saved_ids := saved_ids || variant.id;
    if default_id is null and (input -> 'is_default') = 'true' then default_id := variant.id; end if;
  end loop;
  perform app.set_default_variant(product.id, default_id, saved_ids);
  return jsonb_build_object('product_id', product.id, 'variant_ids', saved_ids, 'stock_changes', stock_changes);
end $$;

/** Creates a product with all its variants, their stock and their units, or nothing. */
create function app.create_product(p_store_id uuid, p_product jsonb, p_variants jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  product products;
begin
  if jsonb_array_length(p_variants) = 0 then
    raise exception 'A product needs at least one variant.' using errcode = '22023';
  end if;
  insert into products select * from jsonb_populate_record(null::products,
    jsonb_build_object('is_active', true, 'is_online_enabled', true, 'featured', false) || app.filled(p_product)
    || jsonb_build_object('id', gen_random_uuid(), 'store_id', p_store_id, 'has_variants', jsonb_array_length(p_variants) > 1,
      'created_at', now(), 'updated_at', null, 'deleted_at', null))
  returning * into product;
  return app.save_variants(product, p_variants);
end $$;

/**
 * What the ledger is to know of a save that divides goods into new variants, such as a product's first sizes. As many as these
 * bring were not lost where they were before: they leave there in the way in which they arrive.
 */
create function app.divide_goods(stock_changes jsonb, saved_ids uuid[], present_ids uuid[], divided_ids uuid[]) returns jsonb
language plpgsql set search_path = public as $$
declare
  -- Units with codes of their own are in the ledger already.
  brought integer := (select sum(delivered) from inventory_tracking
    where variant_id = any (saved_ids) and variant_id <> all (present_ids) and delivered_on = app.store_day(store_id));
  result jsonb := '[]';
  change jsonb;
  lost integer;
  moved integer;
begin
  for change in select value from jsonb_array_elements(stock_changes) loop
    lost := -(change ->> 'quantity')::integer;
    if brought > 0 and lost > 0 and change -> 'is_correction' = 'true' and (change ->> 'variant_id')::uuid = any (divided_ids) then
      moved := least(lost, brought);
      brought := brought - moved;
      update inventory_tracking set written_off = written_off - moved, undelivered = undelivered + moved
      where variant_id = (change ->> 'variant_id')::uuid;
      result := result || (change || jsonb_build_object('quantity', -moved, 'is_correction', false));
      continue when moved = lost;
      change := change || jsonb_build_object('quantity', moved - lost);
    end if;
    result := result || change;
  end loop;
  return result;
end $$;

/**
 * Refuses to divide goods that somebody else has divided since the editor opened, or they would count twice. Adding a size
 * beside those that colleagues have added is no division.
 */
create function app.refuse_second_division(product_key uuid, known_ids jsonb, inputs jsonb) returns void
language plpgsql set search_path = public as $$
declare
  others text := (select string_agg(name, ', ' order by created_at, id) from product_variants
    where product_id = product_key and deleted_at is null and not known_ids ? id::text);
begin
  if others is not null and exists (select from product_variants v
    left join jsonb_array_elements(inputs) input on (input ->> 'id')::uuid = v.id
    where product_id = product_key and known_ids ? v.id::text and (input is null or input ? 'stock')
      and (deleted_at is not null or jsonb_array_length(known_ids) = 1)) then
    raise exception 'Somebody else has divided this product into other variants meanwhile: %. Open it again to see them.', others
      using errcode = 'P0002';
  end if;
end $$;

/**
 * Writes what is given of a product and of the variants listed, in one step. A list that comes with `has_variants` is
 * complete: the variants it lacks are retired, of those in `known_variant_ids` where the caller names what it has seen.
 */
create function app.update_product(p_store_id uuid, p_product jsonb, p_variants jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  product products;
  result jsonb;
  present_ids uuid[];
  retired_ids uuid[];
  removed_stock jsonb := '[]';
  to_pack text;
begin
  select * into product from products where id = (p_product ->> 'id')::uuid and store_id = p_store_id for no key update;
  if product.id is null then
    raise exception 'Product does not belong to the specified store' using errcode = 'P0002';
  elsif product.deleted_at is not null then
    raise exception 'This product has been deleted, so it can not be saved.' using errcode = 'P0002';
  end if;
  perform app.write_given('products', product.id, p_product);
  if jsonb_array_length(p_variants) = 0 then
    return jsonb_build_object('product_id', product.id, 'variant_ids', '[]'::jsonb, 'stock_changes', '[]'::jsonb);
  end if;

  perform app.lock_stock(array(select id from product_variants where product_id = product.id));
  present_ids := array(select id from product_variants where product_id = product.id and deleted_at is null);
  if p_product ? 'has_variants' then
    retired_ids := array(select id from product_variants where id = any (present_ids)
      and id::text not in (select one ->> 'id' from jsonb_array_elements(p_variants) one where one ->> 'id' is not null)
      and (not p_product ? 'known_variant_ids' or p_product -> 'known_variant_ids' ? id::text));
  end if;
  if exists (select from jsonb_array_elements(p_variants) one where one ->> 'id' is null) then
    perform app.refuse_second_division(product.id, p_product -> 'known_variant_ids', p_variants);
    -- Whoever divides goods into new sizes, or adds a removed one again, counts those on the shelf, which others would then
    -- buy too.
    select string_agg(format('%s × %s', units, sku), ', ' order by sku) into to_pack
    from product_variants v, app.units_to_pack(v.id) units
    where product_id = product.id and units > 0 and (v.id = any (retired_ids) or deleted_at is not null and exists (
      select from jsonb_array_elements(p_variants) one
      where one ->> 'id' is null and (one ->> 'sku' = sku or lower(one ->> 'name') = lower(name))));
    if to_pack is not null then
      raise exception 'Still to be packed for online orders: %. Set that aside and move the orders to Processing. Then save the new stocks without it.', to_pack;
    end if;
  end if;
  if p_product ? 'has_variants' then
    removed_stock := app.stock_removed(retired_ids);
    update product_variants set deleted_at = now(), is_default = false where id = any (retired_ids);
  end if;
  result := app.save_variants(product, p_variants);
  result := result || jsonb_build_object('stock_changes', app.divide_goods(removed_stock || (result -> 'stock_changes'),
    array(select jsonb_array_elements_text(result -> 'variant_ids')::uuid), present_ids,
    -- Of several that stay, a lower count has nothing to do with what is new.
    case when cardinality(present_ids) = 1 then present_ids else retired_ids end));
  update products p set has_variants = true where id = product.id and not has_variants
    and (select count(*) from product_variants v where v.product_id = p.id and v.deleted_at is null) > 1;
  return result;
end $$;

/** The stored result of an earlier save with this key, or null if it is new; waits for one that is still running. */
create function app.begin_save(store uuid, key uuid) returns jsonb
language plpgsql set search_path = public as $$
declare
  earlier_answers jsonb;
begin
  if key is null then return null; end if;
  insert into app.product_saves (store_id, save_key) values (store, key) on conflict do nothing;
  if found then return null; end if;
  select answers into earlier_answers from app.product_saves where store_id = store and save_key = key;
  if earlier_answers is null then
    raise exception 'This save came too late: a newer one has taken its place.' using errcode = '55000';
  end if;
  return earlier_answers;
end $$;

create function app.end_save(store uuid, key uuid, new_answers jsonb) returns void
language sql set search_path = public as $$
  update app.product_saves set answers = new_answers where store_id = store and save_key = key;
  delete from app.product_saves where store_id = store and save_key in (
    select save_key from app.product_saves where store_id = store and created_at < now() - interval '30 days' for update skip locked);
$$;

/** The result of a save whose response was lost. Null if it never arrived, and from now on it is rejected if it does. */
create function settle_product_save(p_store_id uuid, p_save_key uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_inventory');
  insert into app.product_saves (store_id, save_key) values (p_store_id, p_save_key) on conflict do nothing;
  return (select answers from app.product_saves where store_id = p_store_id and save_key = p_save_key);
end $$;
select app.callable('settle_product_save');
comment on function settle_product_save is
  '{({ product_id: string; variant_ids: string[]; refused_fields?: string[]; error?: undefined } | { error: { message: string; code: string; details: string } })[] | null}';

/** Saves and posts the journal entries in one transaction, so that closing the page loses neither. */
create function app.save_product(store uuid, product jsonb, variants jsonb, save_key uuid, is_new boolean) returns jsonb
language plpgsql set search_path = public as $$
declare
  result jsonb;
begin
  perform app.require(store, 'manage_inventory');
  result := app.begin_save(store, save_key) -> 0;
  if result is not null then return result; end if;
  result := case when is_new then app.create_product(store, product, variants) else app.update_product(store, product, variants) end;
  perform app.post_stock_changes(store, (result -> 'stock_changes') || app.stock_moved(store, result -> 'stock_changes'));
  perform app.end_save(store, save_key, jsonb_build_array(result - 'stock_changes'));
  return result - 'stock_changes';
end $$;

create function create_product_with_variants(p_store_id uuid, p_product jsonb, p_variants jsonb, p_save_key uuid default null) returns jsonb
language sql security definer set search_path = public as $$
  select app.save_product(p_store_id, p_product, p_variants, p_save_key, is_new => true)
$$;
select app.callable('create_product_with_variants');
comment on function create_product_with_variants is '{{ product_id: string; variant_ids: string[] }}';

create function update_product_with_variants(p_store_id uuid, p_product jsonb, p_variants jsonb, p_save_key uuid default null) returns jsonb
language sql security definer set search_path = public as $$
  select app.save_product(p_store_id, p_product, p_variants, p_save_key, is_new => false)
$$;
select app.callable('update_product_with_variants');
comment on function update_product_with_variants is '{{ product_id: string; variant_ids: string[] }}';

/** Adds pictures to a product's gallery, but for those that it has. */
create function app.add_pictures(product_key uuid, more text[]) returns void language sql set search_path = public as $$
  -- The main picture of a product whose gallery was never opened isn't in there yet.
  insert into product_media (store_id, product_id, url, media_type, position, is_primary)
  select p.store_id, p.id, new_picture.url, 'image', gallery.last + new_picture.place, gallery.last < 0 and new_picture.place = 1
  from products p
  cross join lateral (
    select coalesce(max(position), -1) as last, array_agg(url) as urls from product_media
    where product_id = p.id and variant_id is null) gallery
  cross join lateral (
    select url, row_number() over (order by min(place)) as place
    from unnest(case when gallery.last < 0 then nullif(p.image, '') || more else more end) with ordinality one (url, place)
    where url <> '' and url <> all (coalesce(gallery.urls, '{}')) group by url) new_picture
  where p.id = product_key
$$;

/** Writes a new product's values of the store's own fields, and returns why some were refused. */
create function app.write_own_fields(store uuid, product uuid, fields jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  field jsonb;
  refusals jsonb := '[]';
begin
  for field in select value from jsonb_array_elements(fields) loop
    begin
      perform custom_field_value_set(store, 'products', product, field ->> 'field_name', field ->> 'value', field -> 'value_json');
    exception when others then
      refusals := refusals || to_jsonb(sqlerrm);
    end;
  end loop;
  return refusals;
end $$;

/** Whether each row only adds one variant, counted by hand, to a new product or to one from which none was removed. */
create function app.are_simple_rows(store uuid, product_rows jsonb, existing_ids uuid[]) returns boolean
language sql stable set search_path = public as $$
  select not exists (
      select from jsonb_array_elements(product_rows) input cross join lateral (select input #> '{variants,0}' as variant) v
      where jsonb_array_length(input -> 'variants') <> 1 or variant ?| '{id,is_default}' or variant ->> 'tracking_mode' = 'barcode'
        or input #>> '{product,id}' is not null and ((input -> 'product') - 'id' <> '{}' or input -> 'custom_fields' <> '[]'))
    and (select count(*) from products p where store_id = store and id = any (existing_ids) and deleted_at is null
      and not exists (select from product_variants where product_id = p.id and deleted_at is not null))
      = cardinality(existing_ids)
$$;

/** Gives each row the ids of its variant and its product. The first row of a new product `leads`: it creates the product. */
create function app.number_rows(product_rows jsonb, existing_ids uuid[]) returns jsonb
language sql set search_path = public as $$
  with numbered_rows as materialized (
    select place, input, gen_random_uuid() as variant_id,
      coalesce((input #>> '{product,id}')::uuid, gen_random_uuid()) as product_id,
      coalesce(input ->> 'group', 'row ' || place) as product
    from jsonb_array_elements(product_rows) with ordinality listed (input, place)
  )
  select jsonb_agg(jsonb_build_object('place', place, 'id', variant_id, 'product_id', first_id,
    'leads', is_first and first_id <> all (existing_ids), 'sizes', sizes, 'product', input -> 'product',
    'variant', app.filled(input #> '{variants,0}'), 'pictures', input -> 'pictures',
    'custom_fields', input -> 'custom_fields') order by place)
  from (select *, first_value(product_id) over same as first_id, row_number() over same = 1 as is_first,
      count(*) over (partition by product) as sizes
    from numbered_rows window same as (partition by product order by place)) grouped_rows
$$;

create function app.insert_numbered_rows(store uuid, new_rows jsonb) returns void
language plpgsql set search_path = public as $$
begin
  insert into products select p.* from jsonb_array_elements(new_rows) new_row
  cross join lateral jsonb_populate_record(null::products,
    jsonb_build_object('is_active', true, 'is_online_enabled', true, 'featured', false) || app.filled(new_row -> 'product')
    || jsonb_build_object('id', new_row -> 'product_id', 'store_id', store, 'has_variants', (new_row ->> 'sizes')::integer > 1,
      'created_at', now(), 'updated_at', null, 'deleted_at', null)) p
  where (new_row -> 'leads')::boolean;

  insert into product_variants select v.* from jsonb_array_elements(new_rows) new_row
  cross join lateral jsonb_populate_record(null::product_variants,
    jsonb_build_object('is_active', true, 'cost_price', 0, 'tracking_mode', 'quantity', 'barcode_type', 'CODE128')
    || (new_row -> 'variant') || jsonb_build_object('id', new_row -> 'id', 'store_id', store, 'product_id', new_row -> 'product_id',
      'is_default', new_row -> 'leads', 'created_at', clock_timestamp() + (new_row ->> 'place')::integer * interval '1 microsecond',
      'updated_at', null, 'deleted_at', null)) v;

  insert into inventory_tracking (variant_id, store_id, stock, threshold, last_restocked, delivered, delivered_on)
  select id, store, greatest(0, coalesce(stock, 0)), coalesce(threshold, 0), case when stock > 0 then current_date end,
    greatest(0, coalesce(stock, 0)), case when stock > 0 then app.store_day(store) end
  from jsonb_array_elements(new_rows) new_row
  cross join lateral jsonb_to_record((new_row -> 'variant') || jsonb_build_object('id', new_row -> 'id'))
    v (id uuid, stock integer, threshold integer);
end $$;

/**
 * Creates what a list's rows bring in a few statements, which takes a fraction of the time of one row after the other.
 * Null where a row does more than that.
 */
create function app.create_product_rows(store uuid, product_rows jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  existing_ids uuid[] := array(select distinct (input #>> '{product,id}')::uuid from jsonb_array_elements(product_rows) input
    where input #>> '{product,id}' is not null);
  new_rows jsonb;
begin
  if not app.are_simple_rows(store, product_rows, existing_ids) then return null; end if;
  new_rows := app.number_rows(product_rows, existing_ids);
  perform app.insert_numbered_rows(store, new_rows);
  update products p set has_variants = true where id = any (existing_ids) and not has_variants
    and (select count(*) from product_variants v where v.product_id = p.id and v.deleted_at is null) > 1;
  perform app.add_pictures((new_row ->> 'product_id')::uuid, array(select jsonb_array_elements_text(new_row -> 'pictures')))
  from jsonb_array_elements(new_rows) new_row where jsonb_typeof(new_row -> 'pictures') = 'array';

  return (select jsonb_build_object(
    'answers', jsonb_agg(jsonb_build_object('product_id', p.id, 'variant_ids', jsonb_build_array(v.id),
      'refused_fields', case when (new_row -> 'leads')::boolean
        then app.write_own_fields(store, p.id, new_row -> 'custom_fields') else '[]' end)
      order by (new_row ->> 'place')::integer),
    'stock_changes', coalesce(jsonb_agg(jsonb_build_object('variant_id', v.id, 'sku', v.sku, 'variant_name', v.name,
      'product_name', p.name, 'unit_cost', coalesce(v.cost_price, 0), 'quantity', t.stock, 'is_opening', true,
      'is_correction', false) order by (new_row ->> 'place')::integer) filter (where t.stock > 0), '[]'))
    from jsonb_array_elements(new_rows) new_row
    join product_variants v on v.id = (new_row ->> 'id')::uuid join products p on p.id = v.product_id
    join inventory_tracking t on t.variant_id = v.id);
end $$;

/**
 * Writes one row of a list. It changes the product whose id it gives. Without one it adds its variant to the product that
 * an earlier row of its group created, or creates a product.
 */
create function app.write_product_row(store uuid, input jsonb, group_product_id uuid) returns jsonb
language plpgsql set search_path = public as $$
declare
  result jsonb;
  refused_fields jsonb := '[]';
begin
  if group_product_id is not null then
    result := app.update_product(store, jsonb_build_object('id', group_product_id), input -> 'variants');
  elsif input #>> '{product,id}' is not null then
    result := app.update_product(store, input -> 'product', input -> 'variants');
  else
    result := app.create_product(store, input -> 'product', input -> 'variants');
  end if;
  if input ? 'pictures' then
    perform app.add_pictures((result ->> 'product_id')::uuid, array(select jsonb_array_elements_text(input -> 'pictures')));
  end if;
  if group_product_id is null then
    refused_fields := app.write_own_fields(store, (result ->> 'product_id')::uuid, input -> 'custom_fields');
  end if;
  return result || jsonb_build_object('refused_fields', refused_fields);
end $$;

/** Writes the rows one after the other; one that is refused is answered with its error, and doesn't stop the others. */
create function app.write_rows_singly(store uuid, product_rows jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  input jsonb;
  result jsonb;
  stock_changes jsonb := '[]';
  answers jsonb := '[]';
  group_product_ids jsonb := '{}';
  failure text;
  code text;
  detail text;
begin
  for input in select value from jsonb_array_elements(product_rows) loop
    begin
      result := app.write_product_row(store, input, (group_product_ids ->> (input ->> 'group'))::uuid);
      if input ->> 'group' is not null then
        group_product_ids := group_product_ids || jsonb_build_object(input ->> 'group', result -> 'product_id');
      end if;
      stock_changes := stock_changes || (result -> 'stock_changes');
      answers := answers || (result - 'stock_changes');
    exception when others then
      get stacked diagnostics failure = message_text, code = returned_sqlstate, detail = pg_exception_detail;
      answers := answers || jsonb_build_object('error', jsonb_build_object('message', failure, 'code', code, 'details', detail));
    end;
  end loop;
  return jsonb_build_object('answers', answers, 'stock_changes', stock_changes);
end $$;

/**
 * Writes the rows of a list, each whole or not at all; one that is refused doesn't stop the others. Values of the store's
 * own fields are kept where they are accepted, and named where they are not. A row may bring further `pictures`, and the
 * `sale_period` in which its sale price counts.
 */
create function write_product_rows(
  p_store_id uuid, p_rows jsonb, p_save_key uuid default null, p_is_import boolean default false
) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  result jsonb;
  answers jsonb;
begin
  perform app.require(p_store_id, 'manage_inventory');
  if jsonb_array_length(p_rows) > 100 then
    raise exception 'At most 100 rows can be written at once' using errcode = '22023';
  end if;
  answers := app.begin_save(p_store_id, p_save_key);
  if answers is not null then return answers; end if;
  if p_is_import then perform app.mute_events(); end if;
  perform app.lock_products(p_store_id, array(
    select substring(value #>> '{product,id}' from '^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$')::uuid
    from jsonb_array_elements(p_rows)));
  begin
    result := case when p_is_import then app.create_product_rows(p_store_id, p_rows) end;
  exception when others then
    -- One by one it will be found which row it is.
    result := null;
  end;
  result := coalesce(result, app.write_rows_singly(p_store_id, p_rows));
  answers := result -> 'answers';
  perform app.time_sales(p_store_id, p_rows, answers);
  perform app.post_stock_changes(p_store_id, (result -> 'stock_changes') || app.stock_moved(p_store_id, result -> 'stock_changes'));
  perform app.end_save(p_store_id, p_save_key, answers);
  return answers;
end $$;
select app.callable('write_product_rows');
comment on function write_product_rows is
  '{({ product_id: string; variant_ids: string[]; refused_fields: string[]; error?: undefined } | { error: { message: string; code: string; details: string } })[]}';

/** Changes the stock and threshold of one variant, each where it is given. `to_pack` is on the shelf, but not in the stock. */
create function change_variant_stock(p_store_id uuid, p_variant_id uuid, p_changes jsonb, p_save_key uuid default null) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  variant product_variants;
  stock_changes jsonb;
begin
  perform app.require(p_store_id, 'manage_inventory');
  -- Waits for somebody who is just removing it.
  perform from inventory_tracking where variant_id = p_variant_id and store_id = p_store_id for update;
  select * into variant from product_variants where id = p_variant_id and store_id = p_store_id and deleted_at is null;
  if variant.id is null then
    raise exception 'No product variant found for id % in this store (was a product id passed instead of a variant id?)', p_variant_id
      using errcode = 'P0002';
  end if;
  if app.begin_save(p_store_id, p_save_key) is null then
    stock_changes := app.write_stock(variant, p_changes);
    perform app.post_stock_changes(p_store_id, (
      select coalesce(jsonb_agg(one || jsonb_build_object('is_opening', false, 'product_name',
        concat(one ->> 'product_name', ' (' || nullif(one ->> 'variant_name', '') || ')'))), '[]')
      from jsonb_array_elements(stock_changes) one));
    perform app.end_save(p_store_id, p_save_key, '[]');
  end if;
  return jsonb_build_object('tracking', (select to_jsonb(t) from inventory_tracking t where t.variant_id = variant.id),
    'to_pack', app.units_to_pack(variant.id));
end $$;
select app.callable('change_variant_stock');
comment on function change_variant_stock is
  '{{ tracking: { variant_id: string; store_id: string; stock: number; threshold: number }; to_pack: number }}';

-- == media ==

/** Keeps one primary picture for each product or variant, and copies its URL to the `image` column. */
create function app.lead_with_picture() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update product_media set is_primary = false where is_primary and id <> new.id
    and variant_id is not distinct from new.variant_id and (variant_id is not null or product_id = new.product_id);
  -- Imported sizes may have a copy of their product's picture.
  update product_variants v set image = null from products p
  where p.id = new.product_id and v.product_id = p.id and v.image = p.image and p.image <> new.url and not exists (
    select from product_variants o where o.product_id = p.id and o.deleted_at is null and o.image <> p.image and o.image <> '');
  update products set image = new.url where id = new.product_id and image is distinct from new.url;
  update product_variants set image = new.url where id = new.variant_id and image is distinct from new.url;
  return null;
end $$;
create trigger lead after insert or update of is_primary, url on product_media for each row
  when (new.is_primary) execute function app.lead_with_picture();

/** When the primary picture is deleted, the next one becomes primary, also in the `image` column. */
create function app.lead_with_next() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update product_media set is_primary = true where old.is_primary and id = (
    select id from product_media where media_type = 'image' and variant_id is not distinct from old.variant_id
      and (variant_id is not null or product_id = old.product_id) order by position, created_at limit 1);
  update products p set image = (
    select url from product_media m where m.product_id = p.id and m.variant_id is null and m.is_primary limit 1)
  where id = old.product_id and image = old.url;
  update product_variants v set image = (select url from product_media m where m.variant_id = v.id and m.is_primary limit 1)
  where id = old.variant_id and image = old.url;
  return null;
end $$;
create trigger lead_with_next after delete on product_media for each row execute function app.lead_with_next();

/**
 * Lists prefer the gallery's primary picture, so writing or clearing `image` updates it. No picture is removed, and an
 * empty gallery takes the URL in when it is first opened.
 */
create function app.follow_picture() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  variant uuid := case when tg_table_name = 'product_variants' then new.id end;
  gallery uuid[] := array(select id from product_media where variant_id = new.id or (product_id = new.id and variant_id is null));
begin
  update product_media set is_primary = false where id = any (gallery) and is_primary;
  if gallery = '{}' or coalesce(new.image, '') = '' then return null; end if;
  update product_media set is_primary = true where id = (select id from product_media where id = any (gallery) and url = new.image limit 1);
  if not found then
    insert into product_media (store_id, product_id, variant_id, url, media_type, is_primary)
    values (new.store_id, nullif(new.id, variant), variant, new.image, 'image', true);
  end if;
  return null;
end $$;
create trigger follow_picture after update of image on products for each row
  when (new.image is distinct from old.image and pg_trigger_depth() = 0) execute function app.follow_picture();
create trigger follow_picture after update of image on product_variants for each row
  when (new.image is distinct from old.image and pg_trigger_depth() = 0) execute function app.follow_picture();

/** Recounts a store's storage total, which triggers keep up to date. `p_delta` is ignored. */
create function increment_store_storage(p_store_id uuid, p_delta bigint) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_inventory');
  perform from stores where id = p_store_id for update;
  update stores set storage_bytes = (select coalesce(sum(size), 0) from app.files where store_id = p_store_id) where id = p_store_id;
end $$;
select app.callable('increment_store_storage');

/** Products that are published online with a price of 0 or less, be it for one variant; `partly_priced` if others have a price. */
create function list_zero_priced_online_products(p_store_id uuid)
returns table (product_id uuid, name text, sku text, effective_price numeric, primary_media_url text, partly_priced boolean)
language sql stable set search_path = public as $$
  select distinct on (v.name, v.product_id) v.product_id, v.name, v.sku, v.selling_price, v.primary_media_url,
    exists (select from online_inventory_view o where o.store_id = p_store_id and o.product_id = v.product_id and o.selling_price > 0)
  from online_inventory_view v where v.store_id = p_store_id and v.selling_price <= 0
  order by v.name, v.product_id, v.is_default desc nulls last, v.variant_id
$$;
select app.callable('list_zero_priced_online_products');
comment on function list_zero_priced_online_products is
  '{{ product_id: string; name: string; sku: string; effective_price: number; primary_media_url: string | null; partly_priced: boolean }[]}';
