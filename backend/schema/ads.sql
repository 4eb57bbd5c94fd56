-- Advertising with Google and Meta. The tables are closed: clients go through the edge functions.

create table google_ads_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  terms_accepted_at timestamptz,
  ads_connected boolean not null default false,
  dm_connected boolean not null default false,
  customer_id text,
  manager_customer_id text,
  account_chosen_at timestamptz,
  storefront_url text,
  -- The conversion actions of the last uploads, which the runner goes on with.
  online_action_id text,
  in_store_action_id text,
  write_disabled_reason text,
  unique (store_id)
);

create table meta_ads_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  terms_accepted_at timestamptz,
  connected boolean not null default false,
  ad_account_id text,
  business_id text,
  pixel_id text,
  account_chosen_at timestamptz,
  write_disabled_reason text,
  unique (store_id)
);

create table ads_automation_rules (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  provider text not null check (provider in ('google', 'meta')),
  name text not null,
  template_key text not null,
  condition jsonb not null default '{}',
  action jsonb not null default '{}',
  enabled boolean not null default true,
  created_at timestamptz not null default clock_timestamp()
);

create table ads_autonomous_config (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  provider text not null check (provider in ('google', 'meta')),
  enabled boolean not null default false,
  max_monthly_spend_usd numeric not null default 0,
  approval_threshold_usd numeric,
  constraints jsonb not null default '{}',
  unique (store_id, provider)
);

create table ads_experiments (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  name text not null,
  status text not null default 'draft' check (status in ('draft', 'running', 'concluded', 'promoted')),
  min_sample integer not null,
  confidence_target numeric not null,
  winner_variant_id uuid,
  created_at timestamptz not null default clock_timestamp(),
  unique (store_id, id)
);

create table ads_experiment_variants (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  experiment_id uuid not null,
  position integer not null,
  label text not null,
  headlines jsonb not null,
  descriptions jsonb not null,
  impressions numeric not null default 0,
  conversions numeric not null default 0
);

create table ads_write_log (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  provider text not null check (provider in ('google', 'meta')),
  kind text not null,
  target text not null,
  summary text not null,
  status text not null check (status in ('made', 'held', 'declined')),
  -- The budget or bid that was set or asked for, and the one that it replaces.
  amount numeric,
  previous_amount numeric,
  created_at timestamptz not null
);

create table ads_conversion_capture (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  provider text not null check (provider in ('google', 'meta')),
  -- A sale or an online order.
  record_id uuid not null,
  claimed_at timestamptz not null,
  uploaded_at timestamptz,
  unique (store_id, provider, record_id)
);
create table ads_account_health (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table ads_approval_queue (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table ads_marketing_goals (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table ads_spend_daily (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

-- == keys and policies ==

alter table google_ads_settings add foreign key (store_id) references stores (id) on delete cascade;
alter table meta_ads_settings add foreign key (store_id) references stores (id) on delete cascade;
alter table ads_automation_rules add foreign key (store_id) references stores (id) on delete cascade;
alter table ads_autonomous_config add foreign key (store_id) references stores (id) on delete cascade;
alter table ads_experiments add foreign key (store_id) references stores (id) on delete cascade;
alter table ads_experiment_variants add foreign key (store_id) references stores (id) on delete cascade;
alter table ads_write_log add foreign key (store_id) references stores (id) on delete cascade;
alter table ads_conversion_capture add foreign key (store_id) references stores (id) on delete cascade;
alter table ads_experiment_variants add foreign key (store_id, experiment_id)
  references ads_experiments (store_id, id) on delete cascade;

alter table ads_account_health add constraint ads_account_health_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table ads_approval_queue add constraint ads_approval_queue_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table ads_marketing_goals add constraint ads_marketing_goals_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table ads_spend_daily add constraint ads_spend_daily_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on ads_automation_rules (store_id);
create index on ads_experiment_variants (store_id, experiment_id);
create index on ads_write_log (store_id, provider, target, created_at);

-- == procedures ==

create function app.ads_promotions(store uuid, days_ahead integer)
returns table (id uuid, name text, value text, status text, end_date date)
language sql stable set search_path = public as $$
  select p.id, p.name, coalesce(p.value, ''), p.status, p.end_date
  from promotions p, (select (app.now() at time zone app.store_time_zone(store))::date as today) clock
  where p.store_id = store and p.deleted_at is null and p.environment = 'production'
    and p.status in ('active', 'scheduled') and coalesce(p.end_date, today) >= today
    and coalesce(p.start_date, today) <= today + days_ahead
  order by p.start_date nulls first, p.name
$$;

create function ads_active_promotions(p_store_id uuid, p_days_ahead integer default 30)
returns table (id text, name text, value text, status text)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_integrations', 'manage_integrations', 'manage_settings');
  return query select p.id::text, p.name, p.value, p.status from app.ads_promotions(p_store_id, p_days_ahead) p;
end $$;
select app.callable('ads_active_promotions');

/**
 * Stock of the wanted products, or of all, with price and margin as shoppers pay online, which is where ads lead. What
 * is no longer sold online has no stock.
 */
create function app.ads_products(store uuid, product_keys uuid[])
returns table (id uuid, name text, price float8, stock float8, margin_pct float8)
language sql stable set search_path = public as $$
  select p.id, p.name, min(s.price)::float8,
    coalesce(sum(t.stock) filter (
      where p.is_active and p.is_online_enabled and p.deleted_at is null and c.active is not false), 0)::float8,
    round(100 * sum(s.price * k.kept - coalesce(v.cost_price, 0)) / nullif(sum(s.price * k.kept), 0), 1)::float8
  from products p
  cross join (select app.kept_share(store) as kept) k
  left join categories c on c.store_id = store and c.id = p.category_id
  left join product_variants v
    on v.store_id = store and v.product_id = p.id and v.deleted_at is null and v.is_active is not false
  left join app.storefront_prices(store, product_keys) s on s.variant_id = v.id
  left join inventory_tracking t on t.variant_id = v.id
  where p.store_id = store and (product_keys is null or p.id = any (product_keys))
  group by p.id
$$;

/** Whether the store has an ad account of its own, whose ads run whatever becomes of the store here. */
create function app.advertises(store uuid) returns boolean language sql stable set search_path = public as $$
  select exists (select from google_ads_settings where store_id = store and ads_connected and customer_id is not null)
    or exists (select from meta_ads_settings where store_id = store and connected and ad_account_id is not null)
$$;

/** The EEA, the UK and Switzerland, where reporting a purchase needs a consent that nobody has been asked for. */
create function app.needs_ad_consent(country text) returns boolean language sql stable as $$
  select coalesce((select n.code from app.country_names n where n.name = lower(trim(country))), upper(trim(country)), '')
    = any ('{AT,BE,BG,CH,CY,CZ,DE,DK,EE,ES,FI,FR,GB,GR,HR,HU,IE,IS,IT,LI,LT,LU,LV,MT,NL,NO,PL,PT,RO,SE,SI,SK}')
$$;

/** Takes a batch of purchases to report. A claim that was never settled lapses after ten minutes. */
create function app.claim_ad_conversions(store uuid, platform text, in_store boolean, days integer) returns setof jsonb
language sql set search_path = public as $$
  with purchases as (
    select s.id, s.created_at as at, s.total as value, c.email, c.phone, null as gclid
    from sales s join customers c on c.store_id = store and c.id = s.customer_id and c.deleted_at is null
    where in_store and s.store_id = store and s.created_at > app.now() - make_interval(days => days)
      -- The replacement in an exchange was bought once already.
      and s.payment_method <> 'exchange'
    union all
    select o.id, o.created_at, o.total_amount, o.customer_email, o.customer_phone, k.request ->> 'gclid'
    from online_orders o
    left join app.checkout_orders checkout_order on checkout_order.order_id = o.id
    left join app.shop_checkouts k on k.id = checkout_order.checkout_id
    where not in_store and o.store_id = store and o.environment = 'production'
      and app.is_paid(o.payment_status, o.paid_at) and o.order_status <> 'cancelled'
      and o.created_at > app.now() - make_interval(days => days)
      and not app.needs_ad_consent(coalesce(
        o.billing_address ->> 'country', o.shipping_address ->> 'country', k.request #>> '{contact,country}'))
  ), batch as (
    -- A shopper's local number may be one of another country than the store's.
    select p.*, coalesce(nullif(s.currency, ''), 'USD') as currency,
      case when in_store then app.country_code(s.country) end as country
    from purchases p, stores s
    where s.id = store and not app.needs_ad_consent(s.country)
      and (p.email like '%@%' or p.phone ~ '\d' or p.gclid is not null and platform = 'google')
      and not exists (select from ads_conversion_capture c
        where c.store_id = store and c.provider = platform and c.record_id = p.id
          and (c.uploaded_at is not null or c.claimed_at > app.now() - interval '10 minutes'))
    order by p.at limit 500
  ), claims as (
    insert into ads_conversion_capture as c (store_id, provider, record_id, claimed_at)
    select store, platform, id, app.now() from batch
    on conflict (store_id, provider, record_id) do update set claimed_at = excluded.claimed_at
    where c.uploaded_at is null and c.claimed_at <= app.now() - interval '10 minutes'
    returning record_id
  )
  select to_jsonb(batch) from batch join claims on claims.record_id = batch.id
$$;
