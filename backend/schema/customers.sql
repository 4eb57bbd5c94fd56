create table customers (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  deleted_at timestamptz,
  environment text not null default 'production',
  name text not null,
  email text,
  phone text,
  address text,
  status text not null default 'active' check (status in ('active', 'inactive')),
  tier text,
  total_purchases numeric default 0,
  last_purchase timestamptz,
  join_date timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  rfm_segment text,
  days_since_last_purchase integer,
  transaction_count integer
);

create table customer_stores (
  customer_id uuid not null,
  store_id uuid not null,
  status text not null default 'active',
  affiliation_date timestamptz default now(),
  total_purchases integer default 0,
  total_spent numeric default 0,
  last_purchase_date timestamptz,
  preferred_store boolean default false,
  primary key (customer_id, store_id)
);

create table customer_addresses (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table customer_tiers (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  name text not null,
  description text,
  color text,
  sort_order integer not null,
  is_active boolean not null default true,
  created_at timestamptz default now()
);

-- == keys and policies ==

alter table customers add constraint customers_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table customer_stores add constraint customer_stores_customer_id_fkey foreign key (customer_id) references customers (id) on delete cascade;
alter table customer_stores add constraint customer_stores_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table customer_addresses add constraint customer_addresses_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table customer_tiers add constraint customer_tiers_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on customers (store_id, name);
create index on customers (store_id, lower(email));
create index on customer_stores (store_id, last_purchase_date desc);
create index on customer_tiers (store_id, sort_order);

select app.members('customers', app.permissions_to('see_customers'), app.permissions_to('add_customers'), rights := 'insert');
select app.members('customers', null, app.permissions_to('change_customers'), rights := 'update');
create policy "a till saves its new customer again" on customers for update to authenticated
  using (created_at > now() - interval '10 minutes' and store_id = any ((select app.stores('{create_sales}', true))::uuid[]));
create policy "affiliates read" on customers for select to authenticated using (id in (
  select l.customer_id from customer_stores l));
select app.fixed('customers', 'deleted_at', 'total_purchases', 'transaction_count', 'last_purchase');
select app.members('customer_stores', app.permissions_to('see_customers'));
select app.members('customer_tiers', '{}', app.permissions_to('change_customers'));

-- == procedures ==

select app.touched('customers', 'campaigns');

/**
 * Tiers set prices on the storefront, so they take the right to change customers; who only sells adds customers without one.
 * The time of an entry is the backend's: until ten minutes after it every till may correct the customer.
 */
create function app.guard_customer() returns trigger language plpgsql set search_path = public as $$
begin
  if not app.is_direct() or app.may_do(new.store_id, 'change_customers') then return new; end if;
  if tg_op = 'INSERT' then new.created_at := now(); else new.created_at := old.created_at; end if;
  if new.tier is distinct from (case when tg_op = 'UPDATE' then old.tier end) then
    perform app.refuse('Your role does not allow changing a customer''s tier. Ask an owner or administrator for access.');
  end if;
  return new;
end $$;
create trigger guard before insert or update on customers for each row execute function app.guard_customer();

/** What each customer has bought, as far as the caller may see it: in-store sales, and paid online orders that weren't cancelled. */
create function customer_purchases(p_store_id uuid default null, p_customer_id uuid default null)
returns table (customer_id uuid, purchases integer, spent numeric, last_purchase timestamptz)
language plpgsql stable set search_path = public set plan_cache_mode = force_custom_plan as $$
#variable_conflict use_column
begin
  -- Planned for each call: one store's or one customer's purchases are found by their keys.
  return query
  select b.customer_id, count(*)::integer, sum(b.amount), max(b.created_at)
  from (
    select s.customer_id, s.store_id, s.total as amount, s.created_at from sales s
    where s.payment_method <> 'exchange'
    union all
    select o.customer_id, o.store_id, o.total_amount, o.created_at from online_orders o
    where o.environment = 'production' and app.is_paid(o.payment_status, o.paid_at)
      and o.order_status is distinct from 'cancelled'
  ) b
  where (p_store_id is null or b.store_id = p_store_id) and (p_customer_id is null or b.customer_id = p_customer_id) and b.customer_id is not null
  group by b.customer_id;
end $$;
select app.callable('customer_purchases');
comment on function customer_purchases is '{{ customer_id: string; purchases: number; spent: number; last_purchase: string }[]}';

/** What a store's customers add up to, shoppers affiliated with it included. */
create function customer_figures(p_store_id uuid default null) returns jsonb
language plpgsql stable set search_path = public set plan_cache_mode = force_custom_plan as $$
begin
  return (
    with store_customers as (
      select c.id, c.status from customers c
      where c.deleted_at is null and c.environment = 'production' and (p_store_id is null or c.store_id = p_store_id)
      union
      select c.id, c.status from customer_stores l join customers c on c.id = l.customer_id
      where l.store_id = p_store_id and l.status = 'active' and c.deleted_at is null
    ), buyers as (select * from customer_purchases(p_store_id))
    select jsonb_build_object(
      'customers', (select count(*) from store_customers),
      'active', (select count(*) from store_customers where status = 'active'),
      'sales', (select coalesce(sum(spent), 0) from buyers),
      'buyers', (select count(*) from store_customers where id in (select customer_id from buyers))));
end $$;
select app.callable('customer_figures');
comment on function customer_figures is '{{ customers: number; active: number; sales: number; buyers: number }}';

create function sync_customer_statistics(p_store_id uuid)
returns table (customer_id uuid, purchases integer, spent numeric, last_purchase timestamptz)
language plpgsql security definer set search_path = public as $$
#variable_conflict use_column
begin
  perform app.require(p_store_id, 'view_customers');
  return query
  with buyers as (select * from customer_purchases(p_store_id)),
  updated_customers as (
    update customers c set total_purchases = coalesce(b.purchases, 0), last_purchase = b.last_purchase
    from customers own left join buyers b on b.customer_id = own.id
    where c.id = own.id and own.store_id = p_store_id and own.deleted_at is null and own.environment = 'production'
    returning c.id, coalesce(b.purchases, 0) as purchases, coalesce(b.spent, 0) as spent, b.last_purchase
  )
  select id, purchases, spent, last_purchase from updated_customers;
end $$;
select app.callable('sync_customer_statistics');
comment on function sync_customer_statistics is '{{ customer_id: string; purchases: number; spent: number; last_purchase: string | null }[]}';

/**
 * A value's score from 1 to 5 among `total` values, given how many are below it and how many at most equal to it.
 * Quintiles from five values up. `rfm-scoring.ts` has the same rules.
 */
create function app.rfm_score(below bigint, at_most bigint, total bigint, less_is_better boolean) returns integer
language sql immutable as $$
  select (case
    when total < 5 then ceil(case when less_is_better then total - at_most + 1 else at_most end * 5.0 / total)
    when less_is_better then 5 - below / ((total + 4) / 5)
    else 1 + below / ((total + 4) / 5) end)::integer
$$;

/** Among fewer than five customers a low recency may mean yesterday, so nobody counts as slipping away. */
create function app.rfm_segment(r integer, f integer, m integer, total bigint) returns text
language sql immutable as $$
  select case
    when total >= 5 and r = 1 and f >= 4 and m >= 4 then 'Cannot Lose Them'
    when total >= 5 and r = 2 and f >= 4 and m >= 4 then 'At Risk'
    when r >= 4 and f >= 4 and m >= 4 then 'Champions'
    when f >= 4 and m >= 4 then 'Loyal Customers'
    when total >= 5 and r = 3 and f >= 3 and m >= 3 then 'Need Attention'
    when r >= 4 and f >= 3 and m >= 3 then 'Potential Loyalists'
    when r >= 4 and f <= 2 then 'Recent Customers'
    when r >= 3 and f >= 2 and m >= 2 then 'Promising'
    when r = 2 and f >= 2 and m >= 2 then 'About to Sleep'
    when r <= 2 and f <= 2 and m >= 2 then 'Hibernating'
    else 'Lost' end
$$;

/**
 * Scores the customers of a store, affiliated shoppers included, against each other. Wholesale orders don't count, so
 * who buys only wholesale has no segment. It authorises nobody: call it from a `security definer` procedure that has,
 * and once a request, since one customer costs as much as all.
 */
create function app.customer_rfm(store uuid, env text default 'production')
returns table (customer_id uuid, r_score integer, f_score integer, m_score integer, rfm_segment text,
  recency_days integer, purchases integer, spent numeric)
language sql stable set search_path = public as $$
  with store_customers as (
    select c.id from customers c where c.store_id = store and c.environment = env and c.deleted_at is null
    union
    select c.id from customer_stores l join customers c on c.id = l.customer_id
    where l.store_id = store and l.status = 'active' and c.deleted_at is null
  ), figures as (
    select l.id, floor(extract(epoch from now() - b.last_purchase) / 86400)::integer as days,
      coalesce(b.purchases, 0) as purchases, coalesce(b.spent, 0) as spent, count(*) over () as total
    from store_customers l left join customer_purchases(store) b on b.customer_id = l.id
  ), ranks as materialized (
    select *, rank() over by_days - 1 as r_below, count(*) over by_days as r_at_most,
      rank() over by_purchases - 1 as f_below, count(*) over by_purchases as f_at_most,
      rank() over by_spent - 1 as m_below, count(*) over by_spent as m_at_most
    from figures
    window by_days as (order by days nulls last), by_purchases as (order by purchases), by_spent as (order by spent)
  ), scores as materialized (
    select id, days, purchases, spent, total,
      case when days is null then 1 else app.rfm_score(r_below, r_at_most, total, true) end as r,
      case when days is null then 1 else app.rfm_score(f_below, f_at_most, total, false) end as f,
      case when days is null then 1 else app.rfm_score(m_below, m_at_most, total, false) end as m
    from ranks
  )
  select id, r, f, m, app.rfm_segment(r, f, m, total), days, purchases, spent from scores
  where purchases > 0 or id not in (
    select customer_id from b2b_buyer_accounts where store_id = store
    union all select customer_id from b2b_buyer_users where store_id = store)
$$;

/** In the order of the customer list, so that both are cut at the same customer by the row limit. */
create function get_customer_rfm(p_store_id uuid, p_environment text default 'production')
returns table (customer_id uuid, r_score integer, f_score integer, m_score integer, rfm_segment text, recency_days integer)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_customers', 'view_reports', 'view_dashboard');
  return query
  select s.customer_id, s.r_score, s.f_score, s.m_score, s.rfm_segment, s.recency_days
  from app.customer_rfm(p_store_id, p_environment) s join customers c on c.id = s.customer_id
  order by c.store_id <> p_store_id, c.name;
end $$;
select app.callable('get_customer_rfm');
comment on function get_customer_rfm is '{{
  customer_id: string; r_score: number; f_score: number; m_score: number; rfm_segment: string; recency_days: number | null
}[]}';

create function customer_segment_figures(p_store_id uuid) returns table (segment text, customers integer, revenue numeric)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_customers', 'view_reports', 'view_dashboard');
  return query select s.rfm_segment, count(*)::integer, sum(s.spent) from app.customer_rfm(p_store_id) s group by 1;
end $$;
select app.callable('customer_segment_figures');
comment on function customer_segment_figures is '{{ segment: string; customers: number; revenue: number }[]}';

/** How many customers hold each tier value, '' for none. Deleted customers keep theirs, and count. */
create function customer_tier_counts(p_store_id uuid) returns table (tier text, customers integer)
language sql stable set search_path = public as $$
  select coalesce(c.tier, ''), count(*)::integer from customers c
  where c.store_id = p_store_id and c.environment = 'production' group by 1
$$;
select app.callable('customer_tier_counts');
comment on function customer_tier_counts is '{{ tier: string; customers: number }[]}';

create function app.is_tier_used(store uuid, tier_name text) returns boolean
language sql stable set search_path = public as $$
  select exists (select from customers where store_id = store and lower(tier) = lower(tier_name)) or exists (
    select from pricing_rule_conditions
    where store_id = store and condition_type = 'customer_tier' and lower(value) = lower(tier_name))
$$;

/** Customers and pricing rules refer to a tier by its name, so they follow when it is renamed. */
create function app.tier_renamed() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if exists (select from customer_tiers t where t.store_id = new.store_id and t.id <> new.id and lower(t.name) = lower(new.name)) then
    raise exception 'Another tier is called "%" already.', new.name using errcode = '23505';
  end if;
  -- A deleted tier leaves its members and rules behind, and nobody could tell them from this one's.
  if app.is_tier_used(new.store_id, old.name) and app.is_tier_used(new.store_id, new.name) then
    raise exception 'Customers or pricing rules have the tier "%" already. Choose another name.', new.name using errcode = '23505';
  end if;
  -- Of two tiers with one name, nobody can tell whose members they are.
  if exists (select from customer_tiers t where t.store_id = new.store_id and lower(t.name) = lower(old.name)) then return null; end if;
  update customers set tier = lower(new.name) where store_id = new.store_id and lower(tier) = lower(old.name);
  update pricing_rule_conditions set value = new.name
  where store_id = new.store_id and condition_type = 'customer_tier' and lower(value) = lower(old.name);
  return null;
end $$;
create trigger renamed after update of name on customer_tiers
  for each row when (lower(old.name) <> lower(new.name)) execute function app.tier_renamed();

/** A procedure, because thousands of ids fit in a request's body but not in its URL. Returns how many were assigned. */
create function assign_customer_tier(p_store_id uuid, p_customer_ids uuid[], p_tier text) returns integer
language plpgsql set search_path = public as $$
declare
  assigned_count integer;
begin
  perform app.require_to(p_store_id, 'change_customers');
  update customers set tier = p_tier
  where id = any (p_customer_ids) and store_id = p_store_id and environment = 'production';
  get diagnostics assigned_count = row_count;
  return assigned_count;
end $$;
select app.callable('assign_customer_tier');
