create table product_events (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table storefront_events (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);
create table search_rules (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  query_pattern text not null check (length(query_pattern) <= 120),
  match_type text not null default 'contains' check (match_type in ('contains', 'exact')),
  action text not null check (action in ('pin', 'bury', 'boost')),
  target_product_ids uuid[] not null check (cardinality(target_product_ids) <= 20),
  starts_on date,
  ends_on date,
  priority numeric default 0,
  is_active boolean default true,
  note text,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

-- == keys and policies ==

alter table product_events add constraint product_events_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table storefront_events add constraint storefront_events_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

alter table search_rules add constraint search_rules_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on search_rules (store_id, created_at desc);

select app.members('search_rules', '{manage_discovery}', '{manage_discovery}', rights => 'insert, update');

-- == procedures ==

/** Searches are not logged, so no rule has figures to report. */
create function ads_search_rule_performance(p_store_id uuid, p_days integer default 30) returns jsonb
language plpgsql stable set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_discovery');
  return '[]';
end $$;
comment on function ads_search_rule_performance is '{{ rule_id: string; matched_searches: number;
  featured_clicks: number | null; featured_carts: number | null; click_through: number | null;
  matched_cart_rate: number | null; baseline_cart_rate: number | null }[]}';
select app.callable('ads_search_rule_performance');

/** What was sold at the till and in paid online orders. Without a SET clause, so that callers' filters are inlined. */
create function app.purchase_lines(store uuid)
returns table (basket uuid, product_id uuid, customer_id uuid, at timestamptz, quantity numeric)
language sql stable as $$
  select s.id, v.product_id, s.customer_id, s.created_at, i.quantity - coalesce(i.quantity_returned, 0)
  from public.sales s
  join public.sale_items i on i.sale_id = s.id
  join public.product_variants v on v.id = i.inventory_id
  where s.store_id = store and i.quantity > coalesce(i.quantity_returned, 0)
  union all
  select o.id, i.product_id, o.customer_id, o.created_at, i.quantity
  from public.online_orders o
  join public.online_order_items i on i.order_id = o.id
  where o.store_id = store and o.environment = 'production' and o.order_status <> 'cancelled'
    and app.is_paid(o.payment_status, o.paid_at)
$$;

/** Units sold in 30 days, the last week's counting double, against the best seller's. */
create function app.trending_scores(store uuid) returns table (product_id uuid, score numeric, reason text)
language sql stable set search_path = public as $$
  select product_id, weight / max(weight) over (), format('%s sold in the last 30 days', trim_scale(units))
  from (
    select product_id, sum(quantity) as units,
      sum(quantity * case when at > now() - interval '7 days' then 2 else 1 end) as weight
    from app.purchase_lines(store) where at > now() - interval '30 days' and quantity > 0 group by 1) product_sales
$$;

/** Of the latest baskets that held one of these products, the share that also held each other product. */
create function app.together_scores(store uuid, seeds uuid[])
returns table (product_id uuid, score numeric, reason text)
language sql stable set search_path = public as $$
  with baskets as materialized (
    select l.basket from unnest(seeds) seed, lateral (
      select basket from app.purchase_lines(store) where product_id = seed
      order by at desc limit 1000 / greatest(cardinality(seeds), 1)) l
    group by 1
  )
  select l.product_id, count(*)::numeric / (select count(*) from baskets),
    format('Bought together in %s %s', count(*), case count(*) when 1 then 'purchase' else 'purchases' end)
  from baskets b, lateral (select distinct product_id from app.purchase_lines(store) where basket = b.basket) l
  where l.product_id <> all (seeds) group by 1
$$;

/** Of the latest shoppers who bought a product or put it into their cart, the share that went on to each other one. */
create function app.next_scores(store uuid, seed uuid) returns table (product_id uuid, score numeric, reason text)
language sql stable set search_path = public as $$
  with buyers as materialized (
    select customer_id, min(at) as since from app.purchase_lines(store)
    where product_id = seed and customer_id is not null group by 1 order by max(at) desc limit 200
  ), carts as materialized (
    select session_id, min(created_at) as since from shopping_carts
    where store_id = store and environment = 'production' and product_id = seed
    group by 1 order by max(created_at) desc limit 200
  ), next_products as (
    select l.product_id from buyers b, lateral (
      select distinct product_id from app.purchase_lines(store)
      where customer_id = b.customer_id and at > b.since and at < b.since + interval '60 days') l
    union all
    select l.product_id from carts c, lateral (
      select distinct product_id from shopping_carts
      where store_id = store and environment = 'production' and session_id = c.session_id and created_at > c.since) l
  )
  select product_id, count(*)::numeric / ((select count(*) from buyers) + (select count(*) from carts)),
    format('Bought or added next by %s %s', count(*), case count(*) when 1 then 'shopper' else 'shoppers' end)
  from next_products group by 1
$$;

/** Likeness by category, subcategory, brand and the words of name and tags. */
create function app.similar_scores(store uuid, seed uuid) returns table (product_id uuid, score numeric, reason text)
language sql stable set search_path = public as $$
  with seed_product as materialized (
    select category_id, subcategory_id, brand, array(
      select distinct word from regexp_split_to_table(lower(concat_ws(' ', name, array_to_string(tags, ' '))), '\W+') word
      where length(word) > 2) as words
    from products where store_id = store and id = seed
  ), comparisons as materialized (
    select p.id, p.category_id = c.category_id as category, p.subcategory_id = c.subcategory_id as subcategory,
      nullif(p.brand, '') = c.brand as brand,
      (select count(*) from unnest(c.words) word where strpos(lower(p.name), word) > 0 or word = any (p.tags))::numeric
        / greatest(cardinality(c.words), 1) as words
    from products p, seed_product c where p.store_id = store
  )
  select id, 0.3 * (category is true)::int + 0.2 * (subcategory is true)::int + 0.1 * (brand is true)::int + 0.4 * words,
    concat_ws(' · ', case when subcategory then 'Same subcategory' when category then 'Same category' end,
      case when brand then 'Same brand' end, case when words > 0 then 'Similar name or tags' end)
  from comparisons where category or subcategory or brand or words > 0
$$;

/** The best products of one source that the storefront sells, leaving out `excluded_ids`. */
create function app.recommend(store uuid, source text, seeds uuid[], excluded_ids uuid[], most integer) returns jsonb
language sql stable set search_path = public as $$
  with scores as materialized (
    select * from app.trending_scores(store) where source = 'trending'
    union all select * from app.together_scores(store, seeds) where source = 'together'
    union all select * from app.next_scores(store, seeds[1]) where source = 'next'
    union all select * from app.similar_scores(store, seeds[1]) where source = 'similar'
    union all
    select product_id, 0.4 * coalesce(s.score, 0) + 0.6 * coalesce(t.score, 0), concat_ws(' · ', t.reason, s.reason)
    from app.similar_scores(store, seeds[1]) s full join app.together_scores(store, seeds) t using (product_id)
    where source = 'bundle'
    union all
    select id, 0, case when featured then 'Featured product' else 'Recently added' end
    from products where store_id = store and source = 'backfill'
  )
  select coalesce(jsonb_agg(jsonb_build_object('productId', id, 'score', round(score, 4), 'reason', reason)), '[]')
  from (
    select p.id, s.score, s.reason from scores s join products p on p.id = s.product_id
    where p.store_id = store and p.deleted_at is null and p.is_active and p.is_online_enabled
      and p.id <> all (excluded_ids)
    order by s.score desc, p.featured is true desc, p.created_at desc, p.id limit most) best
$$;
