-- Marketplace collections and promotions. Every table is closed: clients go through the edge function
-- marketplace-merchandising.

create table marketplace_collections (
  id uuid primary key default gen_random_uuid(),
  slug text not null,
  name text not null,
  description text,
  placement_kind text not null check (placement_kind in ('product', 'merchant', 'promotion')),
  collection_type text not null check (collection_type in ('manual', 'auto')),
  rules jsonb not null default '{}',
  is_active boolean not null default true,
  show_on_homepage boolean not null default false,
  display_priority integer not null default 0,
  created_at timestamptz not null default now(),
  constraint marketplace_collections_slug_key unique (slug)
);

create table marketplace_collection_items (
  id uuid primary key default gen_random_uuid(),
  collection_id uuid not null,
  merchant_store_id uuid not null,
  product_id uuid,
  promotion_id uuid,
  sort_order integer not null default 0,
  created_at timestamptz not null default now()
);

create table marketplace_promotions (
  id uuid primary key default gen_random_uuid(),
  name text not null,
  description text,
  promo_type text not null check (promo_type in ('percentage', 'fixed', 'bogo', 'bundle')),
  value numeric not null default 0,
  min_purchase numeric not null default 0,
  funding_model text not null check (funding_model in ('operator', 'opt_in')),
  status text not null default 'draft' check (status in ('draft', 'scheduled', 'active', 'ended')),
  scope text not null default 'all' check (scope in ('all', 'category', 'merchant_set')),
  scope_value jsonb not null default '{}',
  start_date date,
  end_date date,
  start_time time,
  end_time time,
  operator_funded_cap numeric,
  created_at timestamptz not null default now()
);

create table marketplace_promotion_optins (
  id uuid primary key default gen_random_uuid(),
  marketplace_promotion_id uuid not null,
  merchant_store_id uuid not null,
  merchant_promotion_id uuid,
  cofund_share numeric not null,
  status text not null default 'active' check (status in ('active', 'withdrawn')),
  created_at timestamptz not null default now()
);

-- == keys and policies ==

create unique index on marketplace_collection_items
  (collection_id, coalesce(product_id, promotion_id, merchant_store_id));
create index on marketplace_collection_items (merchant_store_id);
create index on marketplace_collection_items (product_id);
create index on marketplace_collection_items (promotion_id);
create unique index on marketplace_promotion_optins (marketplace_promotion_id, merchant_store_id);
create index on marketplace_promotion_optins (merchant_store_id);
create index on marketplace_promotion_optins (merchant_promotion_id);

alter table marketplace_collection_items
  add foreign key (collection_id) references marketplace_collections (id) on delete cascade,
  add foreign key (merchant_store_id) references stores (id) on delete cascade,
  add foreign key (product_id) references products (id) on delete cascade,
  add foreign key (promotion_id) references promotions (id) on delete cascade;
alter table marketplace_promotion_optins
  add foreign key (marketplace_promotion_id) references marketplace_promotions (id) on delete cascade,
  add foreign key (merchant_store_id) references stores (id) on delete cascade,
  add foreign key (merchant_promotion_id) references promotions (id) on delete set null;

-- == procedures ==

/** What a collection resolves to: the picked items or its rule's choice, of what is on sale now. */
create function app.collection_members(collection uuid, most integer)
returns table (merchant_store_id uuid, product_id uuid, promotion_id uuid)
language sql stable set search_path = public as $$
  with c as (select * from marketplace_collections where id = collection),
  candidates as (
    select distinct v.store_id, v.product_id, null::uuid as promotion_id, v.online_created_at as created_at
    from marketplace_products_view v where (select placement_kind from c) = 'product'
    union all
    select s.id, null, null, s.created_at from app.selling_stores s where (select placement_kind from c) = 'merchant'
    union all
    select p.store_id, null, p.id, p.created_at from promotions p join app.selling_stores s on s.id = p.store_id
    where (select placement_kind from c) = 'promotion' and p.deleted_at is null and p.environment = 'production'
      and p.status = 'active' and coalesce(p.end_date >= app.now()::date, true)
  ),
  recent_sales as (
    select case when c.placement_kind = 'product' then i.product_id else i.store_id end as id,
      sum(i.quantity) as quantity
    from c, online_order_items i join online_orders o on o.id = i.order_id
    where c.collection_type = 'auto' and c.rules ->> 'auto_kind' = 'best_selling'
      and app.is_paid(o.payment_status, o.paid_at) and o.environment = 'production'
      and o.created_at > app.now() - make_interval(days => coalesce((c.rules ->> 'lookback_days')::integer, 30))
    group by 1
  )
  select o.store_id, o.product_id, o.promotion_id
  from c cross join candidates o
  left join marketplace_collection_items i on c.collection_type = 'manual' and i.collection_id = c.id
    and coalesce(i.product_id, i.promotion_id, i.merchant_store_id)
      = coalesce(o.product_id, o.promotion_id, o.store_id)
  left join recent_sales on recent_sales.id = coalesce(o.product_id, o.store_id)
  where c.collection_type = 'auto' or i.id is not null
  order by i.sort_order, recent_sales.quantity desc nulls last, o.created_at desc
  limit least(most, (
    select coalesce((rules ->> 'limit')::integer, 24) from c where collection_type = 'auto'))
$$;
