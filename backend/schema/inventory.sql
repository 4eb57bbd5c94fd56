create table barcode_inventory (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  variant_id uuid not null,
  barcode text not null,
  status text not null default 'available',
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  constraint barcode_inventory_store_id_barcode_key unique (store_id, barcode)
);

create table inventory_tracking (
  variant_id uuid primary key,
  store_id uuid not null,
  stock integer default 0,
  threshold integer default 0
);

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
  created_at timestamptz default now()
);

create table product_variants (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  cost_price numeric default 0,
  deleted_at timestamptz,
  product_id uuid not null,
  sku text not null,
  name text,
  price numeric not null,
  barcode text,
  barcode_type text default 'CODE128' check (barcode_type in ('CODE128', 'EAN13', 'EAN8', 'UPC_A', 'UPC_E', 'CODE39', 'CODE93', 'ITF', 'CODABAR')),
  tracking_mode text default 'quantity' check (tracking_mode in ('quantity', 'barcode')),
  gtin text,
  condition text check (condition in ('new', 'refurbished', 'used')),
  mpn text,
  weight_grams integer,
  dimensions_cm text,
  image text,
  variant_attributes jsonb,
  is_default boolean,
  is_active boolean default true,
  constraint product_variants_store_id_sku_key unique (store_id, sku)
);

create table products (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  category_id uuid,
  subcategory_id uuid,
  deleted_at timestamptz,
  name text not null,
  description text,
  description_blocks jsonb,
  image text,
  brand text,
  has_variants boolean not null default false,
  is_active boolean not null default true,
  seo_title text,
  seo_description text,
  seo_keywords text[],
  tags text[],
  is_online_enabled boolean default true,
  online_price numeric,
  online_sale_price numeric,
  google_product_category text,
  meta_product_category text,
  featured boolean default false,
  online_description text,
  created_at timestamptz default now(),
  online_name text
);

-- == keys and row rules ==

alter table barcode_inventory add constraint barcode_inventory_variant_id_fkey foreign key (variant_id) references product_variants (id);
alter table barcode_inventory add constraint barcode_inventory_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table inventory_tracking add constraint inventory_tracking_variant_id_fkey foreign key (variant_id) references product_variants (id);
alter table inventory_tracking add constraint inventory_tracking_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on inventory_tracking (store_id);
alter table product_media add constraint product_media_product_id_fkey foreign key (product_id) references products (id);
alter table product_media add constraint product_media_variant_id_fkey foreign key (variant_id) references product_variants (id);
alter table product_media add constraint product_media_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on product_media (store_id);
alter table product_variants add constraint product_variants_product_id_fkey foreign key (product_id) references products (id);
alter table product_variants add constraint product_variants_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table products add constraint products_category_id_fkey foreign key (category_id) references categories (id);
alter table products add constraint products_subcategory_id_fkey foreign key (subcategory_id) references subcategories (id);
alter table products add constraint products_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on products (store_id);

-- == procedures ==
