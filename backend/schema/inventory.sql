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

create table inventory_tracking (
  variant_id uuid primary key,
  store_id uuid not null,
  stock integer default 0 check (stock >= 0),
  threshold integer default 0,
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
comment on column barcode_inventory.deleted_at is 'Set while the unit''s variant is deleted, so that its code is free again.';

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

-- == keys and row rules ==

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
create index on product_variants (product_id);
create index on product_variants (store_id, barcode);
create index on product_variants (store_id, gtin);
create index on barcode_inventory (variant_id, status);
create index on product_media (product_id);
create index on product_media (variant_id);

select app.members('products', '{}', '{manage_inventory}', rights := 'update');
select app.fixed('products', 'deleted_at');
select app.members('product_variants', '{}', '{manage_inventory}', rights := 'insert, update');
select app.fixed('product_variants', 'deleted_at');
select app.members('inventory_tracking', '{}', '{manage_inventory}', rights := 'insert, update');
select app.members('barcode_inventory', '{}', '{manage_inventory}', rights := 'insert, delete', only_rows := $$status = 'available'$$);
create policy "without those of deleted variants" on barcode_inventory as restrictive for select to authenticated using (deleted_at is null);
select app.fixed('barcode_inventory', 'deleted_at');
select app.members('product_media', '{}', '{manage_inventory}');

/** The catalogue: a row for every variant, under its product's id. */
create view inventory_view with (security_invoker = true) as
select p.id, p.id as product_id, v.id as variant_id, v.store_id, p.name, v.name as variant_name, v.variant_attributes, v.is_default,
  p.has_variants, p.is_active, v.sku, v.price, v.price as selling_price, v.cost_price, v.tracking_mode, v.barcode, v.barcode_type,
  v.gtin, v.mpn, v.condition, v.weight_grams, v.dimensions_cm, coalesce(t.stock, 0) as stock, coalesce(t.threshold, 0) as threshold,
  p.category_id, c.name as category_name, p.subcategory_id, s.name as subcategory_name, p.brand, p.description, p.image,
  coalesce((select m.url from product_media m where m.product_id = p.id and m.variant_id is null and m.is_primary
    order by m.created_at desc limit 1), p.image) as primary_media_url,
  p.tags, p.is_online_enabled, p.online_name, p.online_description, p.online_price, p.online_sale_price, p.featured,
  p.seo_title, p.seo_description, p.seo_keywords, p.google_product_category, p.meta_product_category, p.created_at
from products p
join product_variants v on v.store_id = p.store_id and v.product_id = p.id and v.deleted_at is null
left join inventory_tracking t on t.variant_id = v.id
left join categories c on c.id = p.category_id
left join subcategories s on s.id = p.subcategory_id and s.deleted_at is null
where p.deleted_at is null;

create view pos_inventory_view with (security_invoker = true) as
select store_id, product_id, variant_id, category_name, selling_price, stock, threshold from inventory_view where is_active;

/** What the online store sells, at the price in force there. */
create view online_inventory_view with (security_invoker = true) as
select store_id, product_id, variant_id, is_default, coalesce(online_name, name) as name, variant_name, sku, price, online_price, online_sale_price,
  app.online_price(price, online_price, online_sale_price) as selling_price, stock, category_id, category_name, image, primary_media_url
from inventory_view where is_active and is_online_enabled;

comment on column inventory_view.variant_attributes is '{Record<string, string> | null}';
grant select on inventory_view, pos_inventory_view, online_inventory_view to authenticated, service_role;
select app.view_key(view, key, target) from unnest('{inventory_view,online_inventory_view}'::regclass[]) view,
  (values ('product_id', 'products'::regclass), ('variant_id', 'product_variants'), ('category_id', 'categories')) keys (key, target);
select app.view_key('inventory_view', 'subcategory_id', 'subcategories');
select app.always('inventory_view', 'id', 'product_id', 'variant_id', 'store_id', 'name', 'sku', 'price', 'selling_price', 'stock', 'threshold',
  'has_variants', 'is_active', 'created_at');
select app.always('pos_inventory_view', 'store_id', 'product_id', 'variant_id', 'selling_price', 'stock', 'threshold');
select app.always('online_inventory_view', 'store_id', 'product_id', 'variant_id', 'name', 'sku', 'price', 'selling_price', 'stock');

-- == procedures ==

/** The stock of a variant whose units have their own codes is the number of its available units. */
create function app.count_units() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  variants uuid[] := array(select distinct t.variant_id from touched t join product_variants v on v.id = t.variant_id
    where v.tracking_mode = 'barcode' order by 1);
begin
  -- Locked first, so that the count sees what others have just written.
  insert into inventory_tracking (variant_id, store_id) select id, store_id from product_variants where id = any (variants)
  on conflict (variant_id) do nothing;
  perform from inventory_tracking where variant_id = any (variants) order by variant_id for update;
  update inventory_tracking t set stock = (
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
  return new;
end $$;
create trigger keep_count before insert or update of stock on inventory_tracking for each row execute function app.keep_count();

create function app.recount() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update inventory_tracking set stock = 0 where variant_id = new.id;
  return null;
end $$;
create trigger recount after update of tracking_mode on product_variants for each row
  when (new.tracking_mode = 'barcode' and old.tracking_mode is distinct from 'barcode') execute function app.recount();

/** Variants go and come back with their product, and units with their variant. */
create function app.delete_along() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if tg_table_name = 'products' then
    update product_variants set deleted_at = new.deleted_at where product_id = new.id and deleted_at is not distinct from old.deleted_at;
  else
    update barcode_inventory set deleted_at = new.deleted_at where variant_id = new.id and deleted_at is not distinct from old.deleted_at;
  end if;
  return null;
end $$;
create trigger delete_along after update of deleted_at on products for each row
  when (new.deleted_at is distinct from old.deleted_at) execute function app.delete_along();
create trigger delete_along after update of deleted_at on product_variants for each row
  when (new.deleted_at is distinct from old.deleted_at) execute function app.delete_along();

select app.touched('products', 'product_variants', 'barcode_inventory');

/** Takes sold units out of stock, of coded ones the oldest; refuses when there are too few. */
create function app.take_stock(store uuid, variant uuid, units numeric) returns void
language plpgsql set search_path = public as $$
declare
  left_over integer;
begin
  select stock into left_over from inventory_tracking where store_id = store and variant_id = variant for update;
  if coalesce(left_over, 0) < units then
    raise exception 'insufficient_stock: % left of %', coalesce(left_over, 0), (select sku from product_variants where id = variant);
  end if;
  if (select tracking_mode from product_variants where id = variant) = 'barcode' then
    update barcode_inventory set status = 'sold' where id in (
      select id from barcode_inventory where variant_id = variant and status = 'available' and deleted_at is null
      order by created_at limit units);
  else
    update inventory_tracking set stock = stock - units where variant_id = variant;
  end if;
end $$;
