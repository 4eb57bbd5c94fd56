create table cart_abandoned_emitted (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table pricing_rules (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  name text not null,
  description text,
  rule_type text not null check (rule_type in ('percentage', 'fixed_amount', 'fixed_price', 'markup')),
  discount_value numeric not null,
  priority integer,
  currency_code text,
  is_active boolean default true,
  applies_to text check (applies_to in ('all', 'category', 'product', 'collection')),
  target_ids uuid[],
  start_date date,
  end_date date,
  has_time_restrictions boolean default false,
  start_time text,
  end_time text,
  apply_to_days text[],
  created_by uuid,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

create table pricing_rule_conditions (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  rule_id uuid not null,
  condition_type text not null check (condition_type in ('location_region', 'location_country', 'customer_segment', 'customer_tier')),
  operator text not null default 'equals',
  value text,
  value_array text[],
  created_at timestamptz not null default now()
);

create table search_rules (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  query_pattern text not null,
  match_type text not null default 'contains' check (match_type in ('contains', 'exact')),
  action text not null check (action in ('pin', 'bury', 'boost')),
  target_product_ids uuid[] not null,
  starts_on date,
  ends_on date,
  priority numeric default 0,
  is_active boolean default true,
  note text,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

create table shopping_carts (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  customer_id uuid,
  product_id uuid not null,
  session_id text not null,
  quantity integer not null,
  total_price numeric not null,
  unit_price numeric not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table wishlists (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  customer_id uuid not null,
  product_id uuid not null,
  created_at timestamptz not null default now(),
  constraint wishlists_customer_id_store_id_product_id_environment_key unique (customer_id, store_id, product_id, environment)
);

-- == keys and policies ==

alter table cart_abandoned_emitted add constraint cart_abandoned_emitted_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table pricing_rules add constraint pricing_rules_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table pricing_rule_conditions add constraint pricing_rule_conditions_rule_id_fkey foreign key (rule_id) references pricing_rules (id);
alter table pricing_rule_conditions add constraint pricing_rule_conditions_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table search_rules add constraint search_rules_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table shopping_carts add constraint shopping_carts_customer_id_fkey foreign key (customer_id) references marketplace_customers (id);
alter table shopping_carts add constraint shopping_carts_product_id_fkey foreign key (product_id) references products (id);
alter table shopping_carts add constraint shopping_carts_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table wishlists add constraint wishlists_customer_id_fkey foreign key (customer_id) references marketplace_customers (id);
alter table wishlists add constraint wishlists_product_id_fkey foreign key (product_id) references products (id);
alter table wishlists add constraint wishlists_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on pricing_rules (store_id, created_at desc);
create index on pricing_rule_conditions (store_id, created_at desc);
create index on pricing_rule_conditions (rule_id);
create index on search_rules (store_id, created_at desc);
create index on shopping_carts (store_id, created_at desc);
create index on shopping_carts (customer_id);
create index on shopping_carts (product_id);
create index on wishlists (store_id, created_at desc);
create index on wishlists (product_id);

-- == procedures ==
