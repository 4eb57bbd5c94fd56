-- Profit and returns for the reports page. Periods are the store's calendar days, both inclusive; a null day
-- leaves that side open. Goods are costed at today's cost prices.

-- == keys and policies ==

-- == procedures ==

/** Calendar days as the bounds that the functions of reports.sql take. */
create function app.day_bounds(
  store uuid, first_day date, last_day date, out since timestamptz, out until timestamptz
) language sql stable as $$
  select first_day::timestamp at time zone zone,
    ((last_day + 1)::timestamp at time zone zone) - interval '1 millisecond'
  from app.store_time_zone(store) zone
$$;

/** Totals of all that was earned, the `p_limit` most profitable variants, and all below the margin (in percent). */
create function report_product_profit(
  p_store_id uuid, p_from date, p_to date, p_channel text, p_limit integer, p_low_margin numeric
) returns jsonb language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off set work_mem = '32MB' as $$
declare
  period record := app.day_bounds(p_store_id, p_from, p_to);
begin
  perform app.require(p_store_id, 'view_reports');
  return (
    with variant_sales as (
      select variant_id, sum(revenue) as revenue, sum(quantity) as units, sum(units_gone) as units_gone
      from app.earned_lines(p_store_id, period.since, period.until, p_channel) group by variant_id
    ), product_sales as (
      -- Names are read for the few that are shown only.
      select s.*, v.product_id, v.name as variant_name, v.sku, v.cost_price,
        coalesce(s.units_gone * v.cost_price, 0) as cost, v.deleted_at is null and v.product_id in (
          select id from products where store_id = p_store_id and deleted_at is null) as is_listed
      from variant_sales s left join product_variants v on v.id = s.variant_id
    ), ranked_products as (
      (select 'best' as list, s.* from product_sales s where is_listed
        order by round(revenue - cost, 2) desc, sku limit p_limit)
      union all
      select 'lowMargin', s.* from product_sales s
      where is_listed and units > 0 and round(app.percent(revenue - cost, revenue), 2) < p_low_margin
    ), report_rows as (
      select list, jsonb_build_object('product_id', product_id, 'variant_id', variant_id, 'sku', sku,
        'product_name', (select name from products where id = product_id),
        'variant_name', coalesce(nullif(variant_name, ''), 'Default'),
        'units_sold', units, 'total_revenue', round(revenue, 2), 'total_cogs', round(cost, 2),
        'total_profit', round(revenue - cost, 2), 'profit_margin', margin,
        'average_selling_price', round(coalesce(revenue / nullif(units, 0), 0), 2),
        'average_cost_price', round(coalesce(cost_price, 0), 2)) as item,
        case list when 'best' then -round(revenue - cost, 2) else margin end as place, sku
      from ranked_products, lateral (select round(app.percent(revenue - cost, revenue), 2) as margin) of_revenue
    )
    select jsonb_build_object(
      'totals', jsonb_build_object('total_revenue', round(coalesce(sum(revenue), 0), 2),
        'total_cogs', round(coalesce(sum(cost), 0), 2),
        'total_profit', round(coalesce(sum(revenue - cost), 0), 2),
        'overall_profit_margin', round(app.percent(sum(revenue - cost), sum(revenue)), 2),
        'total_units_sold', coalesce(sum(units), 0), 'products_analyzed', count(*) filter (where is_listed)),
      'best', (select coalesce(jsonb_agg(item order by place, sku), '[]') from report_rows where list = 'best'),
      'lowMargin', (
        select coalesce(jsonb_agg(item order by place, sku), '[]') from report_rows where list = 'lowMargin'))
    from product_sales);
end $$;
select app.callable('report_product_profit');
comment on function report_product_profit is '{{
  totals: {
    total_revenue: number; total_cogs: number; total_profit: number; overall_profit_margin: number
    total_units_sold: number; products_analyzed: number
  }
} & Record<"best" | "lowMargin", {
  product_id: string; variant_id: string; product_name: string; variant_name: string; sku: string
  units_sold: number; total_revenue: number; total_cogs: number; total_profit: number; profit_margin: number
  average_selling_price: number; average_cost_price: number
}[]>}';

/** This month and the twelve before it, all from their first day. */
create function report_monthly_profit(p_store_id uuid, p_channel text) returns jsonb
language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off set work_mem = '32MB' set enable_sort = off as $$
declare
  zone text := app.store_time_zone(p_store_id);
  began timestamp := date_trunc('month', now() at time zone zone) - interval '12 months';
  -- Finding a line's month among these is much cheaper than converting its time to the zone.
  months timestamptz[] := array(
    select (began + make_interval(months => n)) at time zone zone from generate_series(0, 12) n);
begin
  perform app.require(p_store_id, 'view_reports');
  return (
    select coalesce(jsonb_agg(jsonb_build_object(
      'first_day', (months[m.month] at time zone zone)::date, 'revenue', round(m.revenue, 2),
      'cogs', round(m.cogs, 2), 'profit', round(m.revenue - m.cogs, 2), 'units_sold', m.units,
      'margin', round(app.percent(m.revenue - m.cogs, m.revenue), 2)) order by m.month), '[]')
    from (
      select width_bucket(l.earned_at, months) as month, sum(l.revenue) as revenue,
        coalesce(sum(l.units_gone * v.cost_price), 0) as cogs, sum(l.quantity) as units
      from app.earned_lines(p_store_id, began at time zone zone, now(), p_channel) l
      left join product_variants v on v.id = l.variant_id group by 1) m);
end $$;
select app.callable('report_monthly_profit');
comment on function report_monthly_profit is
  '{{ first_day: string; revenue: number; cogs: number; profit: number; margin: number; units_sold: number }[]}';

/** Processed returns of both channels. Items that were rejected stayed with the customer and don't count. */
create function report_returns(p_store_id uuid, p_from date, p_to date) returns jsonb
language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off as $$
declare
  period record := app.day_bounds(p_store_id, p_from, p_to);
begin
  perform app.require(p_store_id, 'view_reports');
  return (
    with store_returns as (
      select id, created_at, coalesce(nullif(refund_amount, 0), (
          -- An exchange refunds no money: it counts with the value of what was taken back.
          select sum(i.return_amount) from return_items i where i.return_id = r.id and i.item_status <> 'rejected'
        ), total_return_amount, 0) as refund,
        coalesce(nullif(reason_description, ''), nullif(reason_code, ''), 'Unknown') as reason
      from returns r
      where store_id = p_store_id and environment = 'production' and status = 'processed'
        and created_at >= coalesce(period.since, '-infinity')
        and created_at < coalesce(period.until + interval '1 millisecond', 'infinity')
    ), returned_products as (
      select i.inventory_id, min(i.product_name) as name, count(*) as lines,
        coalesce(sum(i.quantity_returned), 0) as units,
        coalesce(sum(i.quantity_returned * i.unit_price), 0) as refund
      from store_returns r join return_items i on i.return_id = r.id
      where i.environment = 'production' and i.item_status <> 'rejected' and i.quantity_returned > 0
      group by i.inventory_id
    )
    select jsonb_build_object('total_returns', count(*), 'total_refund_amount', round(coalesce(sum(refund), 0), 2),
      'average_return_value', round(coalesce(avg(refund), 0), 2),
      'total_returned_items', (select coalesce(sum(units), 0) from returned_products),
      'return_rate_percentage', case when count(*) = 0 then 0 else round(app.percent(
        (select coalesce(sum(units), 0) from returned_products),
        (select sum(quantity) from app.sold_lines(p_store_id, period.since, period.until, 'both'))), 2) end,
      'return_reasons', (select coalesce(jsonb_agg(r), '[]') from (
        select reason, count(*), round(app.percent(count(*), sum(count(*)) over ()), 1) as percentage
        from store_returns group by reason order by 2 desc, 1 limit 10) r),
      'monthly_return_trends', (select coalesce(jsonb_agg(m), '[]') from (
        select date_trunc('month', created_at at time zone (select app.store_time_zone(p_store_id)))::date
          as first_day, count(*) as returns_count, round(sum(refund), 2) as refund_amount
        from store_returns group by 1 order by 1) m),
      'top_returned_products', (select coalesce(jsonb_agg(p), '[]') from (
        select coalesce(v.name, nullif(r.name, ''), 'Unknown Product') as product_name,
          coalesce(nullif(v.variant_name, ''), 'Default') as variant_name, coalesce(v.sku, 'N/A') as sku,
          r.lines as return_count, r.units as total_returned_quantity, round(r.refund, 2) as total_refunded_amount
        from (select * from returned_products order by units desc, inventory_id limit 10) r
        left join inventory_view v on v.store_id = p_store_id and v.variant_id = r.inventory_id
        order by r.units desc, r.inventory_id) p))
    from store_returns);
end $$;
select app.callable('report_returns');
comment on function report_returns is '{{
  total_returns: number; total_refund_amount: number; average_return_value: number; total_returned_items: number
  return_rate_percentage: number; return_reasons: { reason: string; count: number; percentage: number }[]
  monthly_return_trends: { first_day: string; returns_count: number; refund_amount: number }[]
  top_returned_products: {
    product_name: string; variant_name: string; sku: string; return_count: number
    total_returned_quantity: number; total_refunded_amount: number
  }[]
}}';

/**
 * The income statement in a few figures, from the same ledger sum; null for a store without books. Marketing
 * and commission are part of the operating expenses. Nothing records carrier costs or processor fees outside
 * the books, so those two are 0.
 */
create function store_profit_summary(p_store_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_reports');
  return (
    with accounts as (
      select s.account_code as code, a.account_type_id as type, s.category, round(s.earned_net_debit, 2) as debit
      from app.ledger_sums(p_store_id, p_from, p_to) s join chart_of_accounts a on a.id = s.account_id
    ), books as (
      select coalesce(-sum(debit) filter (where category = 'REVENUE'), 0) as revenue,
        coalesce(sum(debit) filter (where code = '4003'), 0) as discounts,
        coalesce(sum(debit) filter (where code = '4004'), 0) as refunds,
        coalesce(sum(debit) filter (where category = 'EXPENSE' and type = 'COST_OF_GOODS_SOLD'), 0) as cogs,
        coalesce(sum(debit) filter (where code = '5002'), 0) as stock_adjustments,
        coalesce(sum(debit) filter (where category = 'EXPENSE' and type <> 'COST_OF_GOODS_SOLD'), 0)
          as operating_expenses,
        coalesce(sum(debit) filter (where code = '6004'), 0) as marketing_spend,
        coalesce(sum(debit) filter (where code = '6017'), 0) as commission
      from accounts having count(*) > 0
    )
    select to_jsonb(b) || jsonb_build_object(
      'period_start', coalesce(p_from::text, ''), 'period_end', coalesce(p_to::text, ''),
      'currency', (select coalesce(currency, 'USD') from stores where id = p_store_id),
      'gross_revenue', revenue + discounts + refunds, 'gross_profit', revenue - cogs,
      'gross_margin_pct', round(app.percent(revenue - cogs, revenue), 2),
      'net_profit', revenue - cogs - operating_expenses,
      'net_margin_pct', round(app.percent(revenue - cogs - operating_expenses, revenue), 2),
      'carrier_cost', 0, 'processor_fees', 0,
      'cost_confidence', (
        select coalesce(round(count(*) filter (where cost_price > 0) * 100.0 / nullif(count(*), 0), 1), 100)
        from inventory_view where store_id = p_store_id)) || to_jsonb(missing)
    from books b, app.missing_postings(p_store_id, p_from, p_to) missing);
end $$;
select app.callable('store_profit_summary');
comment on function store_profit_summary is '{{
  period_start: string; period_end: string; currency: string; revenue: number; gross_revenue: number
  discounts: number; refunds: number; cogs: number; stock_adjustments: number; gross_profit: number; gross_margin_pct: number
  operating_expenses: number; marketing_spend: number; commission: number; carrier_cost: number
  processor_fees: number; net_profit: number; net_margin_pct: number; cost_confidence: number
  failed_postings: number; waiting_postings: number
} | null}';
