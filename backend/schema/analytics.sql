-- The online store's counters for each of the store's days, in total and by dimension. Only the roll-up writes.

create table analytics_daily (
  store_id uuid not null,
  environment text not null default 'production',
  day date not null,
  sessions bigint not null default 0,
  visitors bigint not null default 0,
  new_visitors bigint not null default 0,
  returning_visitors bigint not null default 0,
  pageviews bigint not null default 0,
  orders bigint not null default 0,
  units bigint not null default 0,
  bounced_sessions bigint not null default 0,
  total_session_ms bigint not null default 0,
  sessions_with_duration bigint not null default 0,
  sessions_with_view bigint not null default 0,
  sessions_with_cart bigint not null default 0,
  sessions_with_checkout bigint not null default 0,
  sessions_with_order bigint not null default 0,
  revenue numeric not null default 0,
  refunds numeric not null default 0,
  primary key (store_id, environment, day)
);

create table analytics_daily_dim (
  store_id uuid not null,
  environment text not null default 'production',
  day date not null,
  dimension text not null check (dimension in ('source', 'device', 'country', 'city', 'landing_page',
    'exit_page', 'product', 'content', 'promotion', 'pricing_rule')),
  key text not null,
  label text,
  sessions bigint not null default 0,
  pageviews bigint not null default 0,
  orders bigint not null default 0,
  revenue numeric not null default 0,
  events bigint not null default 0,
  primary key (store_id, environment, day, dimension, key)
);

-- == keys and policies ==

alter table analytics_daily add foreign key (store_id) references stores (id) on delete cascade;
alter table analytics_daily_dim add foreign key (store_id) references stores (id) on delete cascade;

select app.members('analytics_daily', '{view_analytics,view_reports}');
select app.members('analytics_daily_dim', '{view_analytics,view_reports}');

-- == procedures ==

/**
 * The orders placed on these days that were paid and not cancelled. A refunded one stays in the gross revenue,
 * and its refund counts on the order's day.
 */
create function app.orders_to_roll_up(store uuid, first_day date, last_day date, zone text)
returns table (id uuid, day date, total numeric, refunded numeric) language sql stable as $$
  select o.id, (o.created_at at time zone zone)::date, o.total_amount,
    case when o.payment_status = 'refunded' then o.total_amount else least(o.total_amount, (
      select coalesce(sum(r.refund_amount), 0) from public.returns r
      where r.online_order_id = o.id and r.status = 'processed' and r.return_type is distinct from 'exchange')
      + app.awarded(o.id, 'refund') + app.awarded(o.id, 'store_credit'))
    end
  from public.online_orders o
  where o.store_id = store and o.environment = 'production' and o.order_status is distinct from 'cancelled'
    and (app.is_paid(o.payment_status, o.paid_at) or o.payment_status = 'refunded' and o.paid_at is not null)
    and o.created_at >= first_day::timestamp at time zone zone
    and o.created_at < (last_day + 1)::timestamp at time zone zone
$$;

/** Recounts the orders of a span of days that ends `days_back` days ago. Returns whether there are older ones. */
create function app.roll_up_orders(store uuid, days_back integer, span integer) returns boolean
language plpgsql set search_path = public as $$
declare
  zone text := app.store_time_zone(store);
  last_day date := (app.now() at time zone zone)::date - days_back;
  first_day date := last_day - span + 1;
begin
  perform pg_advisory_xact_lock(hashtext('analytics ' || store));
  update analytics_daily set orders = 0, units = 0, revenue = 0, refunds = 0
  where store_id = store and environment = 'production' and day between first_day and last_day and orders > 0;
  insert into analytics_daily (store_id, day, orders, units, revenue, refunds)
  select store, o.day, count(*),
    sum((select coalesce(sum(i.quantity), 0) from online_order_items i where i.order_id = o.id)),
    sum(o.total), sum(o.refunded)
  from app.orders_to_roll_up(store, first_day, last_day, zone) o group by o.day
  on conflict (store_id, environment, day) do update
  set orders = excluded.orders, units = excluded.units, revenue = excluded.revenue, refunds = excluded.refunds;

  with sales_by_kind as (
    select o.day, d.dimension, d.key::text as key, min(d.label) as label, count(distinct o.id) as orders,
      sum(i.total_price) as revenue
    from app.orders_to_roll_up(store, first_day, last_day, zone) o
    join online_order_items i on i.order_id = o.id
    left join pricing_rules r on r.id = i.pricing_rule_id
    cross join lateral (values
      ('product', i.product_id, i.product_name), ('pricing_rule', r.id, r.name)) d (dimension, key, label)
    where d.key is not null group by 1, 2, 3
  ), stale_rows as (
    delete from analytics_daily_dim d
    where d.store_id = store and d.environment = 'production' and d.day between first_day and last_day
      and d.dimension in ('product', 'pricing_rule')
      and (d.day, d.dimension, d.key) not in (select day, dimension, key from sales_by_kind)
  )
  insert into analytics_daily_dim as d (store_id, day, dimension, key, label, orders, revenue)
  select store, day, dimension, key, label, orders, revenue from sales_by_kind
  on conflict (store_id, environment, day, dimension, key) do update
  set orders = excluded.orders, revenue = excluded.revenue
  where (d.orders, d.revenue) <> (excluded.orders, excluded.revenue);

  return exists (
    select from online_orders where store_id = store and created_at < first_day::timestamp at time zone zone);
end $$;

/** The current name of the record behind a dimension's key; other keys keep their stored label. */
create function app.analytics_label(store uuid, dimension text, key text, stored_label text) returns text
language plpgsql stable set search_path = public as $$
declare
  id_text text := case when dimension = 'content' then split_part(key, ':', 2) else key end;
  record_key uuid := case when id_text ~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then id_text end;
begin
  return case
    when dimension = 'product' then
      coalesce((select name from products where store_id = store and id = record_key), 'Unknown product')
    when dimension = 'promotion' then coalesce(
      (select name from promotions where store_id = store and id = record_key and environment = 'production'),
      'Unknown promotion')
    when dimension = 'content' and split_part(key, ':', 1) = 'lookbook' then
      coalesce((select title from cms_lookbooks where store_id = store and id = record_key), 'Untitled lookbook')
    when dimension = 'content' then
      coalesce((select title from cms_posts where store_id = store and id = record_key), 'Untitled post')
    else coalesce(stored_label, '') end;
end $$;

/** A period's totals, its days that have a row, and the top 20 of each ranking. Ties go to the key seen first. */
create function get_store_analytics(p_store_id uuid, p_from date, p_to date) returns jsonb
language plpgsql stable security definer set search_path = public set work_mem = '32MB' as $$
begin
  perform app.require(p_store_id, 'view_analytics', 'view_reports');
  return (
    with days as (
      select * from analytics_daily
      where store_id = p_store_id and environment = 'production' and day between p_from and p_to
    ), by_key as (
      select dimension, key, min(day) as first_day, sum(sessions) as sessions, sum(pageviews) as pageviews,
        sum(orders) as orders, sum(revenue) as revenue, sum(events) as events
      from analytics_daily_dim
      where store_id = p_store_id and environment = 'production' and day between p_from and p_to group by 1, 2
    )
    select jsonb_build_object(
      'totals', (
        select jsonb_object_agg(key, total) from (
          select key, sum(value::numeric) as total
          from days, jsonb_each_text(to_jsonb(days) - '{store_id,environment,day}'::text[]) group by key) sums),
      'days', (
        select coalesce(jsonb_agg(d order by d.day), '[]')
        from (select day, sessions, pageviews, orders, revenue from days) d),
      'ranked', (
        select coalesce(jsonb_agg(to_jsonb(top) - 'first_day' - 'measure' || jsonb_build_object(
          'rankedBy', r.counter,
          'label', app.analytics_label(p_store_id, top.dimension, top.key, (
            select label from analytics_daily_dim d
            where (d.store_id, d.environment, d.day, d.dimension, d.key)
              = (p_store_id, 'production', top.first_day, top.dimension, top.key)))
        ) order by top.measure desc, top.first_day, top.key), '[]')
        from (values ('source', 'sessions'), ('source', 'revenue'), ('device', 'sessions'), ('country', 'sessions'),
          ('city', 'sessions'), ('landing_page', 'pageviews'), ('exit_page', 'sessions'), ('product', 'events'),
          ('content', 'events'), ('promotion', 'revenue'), ('pricing_rule', 'revenue')) r (dimension, counter),
        lateral (
          select k.*, case r.counter when 'sessions' then k.sessions when 'pageviews' then k.pageviews
            when 'events' then k.events else k.revenue end as measure
          from by_key k where k.dimension = r.dimension order by measure desc, k.first_day, k.key limit 20) top)));
end $$;
select app.callable('get_store_analytics');
comment on function get_store_analytics is '{{
  totals: Record<string, number> | null
  days: { day: string; sessions: number; pageviews: number; orders: number; revenue: number }[]
  ranked: {
    dimension: string; rankedBy: string; key: string; label: string
    sessions: number; pageviews: number; orders: number; revenue: number; events: number
  }[]
}}';
