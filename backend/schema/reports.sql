-- Sales figures for the reports page and the dashboard. Each procedure checks its page's permission and then
-- reads past row-level security, so a sum never depends on which tables the caller may list. A window may
-- be an hour or all time, so queries are planned for each call, and compiling them would cost more than it saves.

-- == keys and policies ==

-- By the day on which sales count as earned. Their statistics also tell the planner how many rows a window holds.
create index on online_orders (store_id, (coalesce(paid_at, created_at)));
create index on returns (store_id, (coalesce(processed_at, created_at)));

-- == procedures ==

/**
 * What every report counts: in-store sales, and online orders that are paid and not cancelled. An exchange
 * brings in no money, so its replacement is no second sale. Clients send bounds in milliseconds, so the whole
 * last millisecond is included; a null bound is open. This function and the next two have no settings of their
 * own, which lets the planner inline them.
 */
create function app.counted_sales(store uuid, since timestamptz, until timestamptz, sources text)
returns table (
  channel text, id uuid, created_at timestamptz, customer_id uuid, total numeric, payment_method text,
  status text
) language sql stable as $$
  select 'pos'::text, s.id, s.created_at, s.customer_id, s.total, s.payment_method, 'completed'::text
  from public.sales s
  where sources <> 'online' and s.store_id = store and s.payment_method <> 'exchange'
    and s.created_at >= coalesce(since, '-infinity')
    and s.created_at < coalesce(until + interval '1 millisecond', 'infinity')
  union all
  select 'online', o.id, o.created_at, o.customer_id, o.total_amount, o.payment_method,
    coalesce(o.order_status, o.payment_status)
  from public.online_orders o
  where sources <> 'pos' and o.store_id = store and o.environment = 'production'
    and app.is_paid(o.payment_status, o.paid_at) and o.order_status is distinct from 'cancelled'
    and o.created_at >= coalesce(since, '-infinity')
    and o.created_at < coalesce(until + interval '1 millisecond', 'infinity')
$$;

/** For `sales.earned_share`. */
create function app.earned_share(revenue numeric, line_total numeric) returns numeric language sql immutable as $$
  select coalesce(greatest(0, revenue) / nullif(line_total, 0), 0)
$$;

/** The variant of an online line that names only its product. */
create function app.default_variant(store uuid, product uuid) returns uuid
language sql stable strict set search_path = public as $$
  select id from product_variants where store_id = store and product_id = product and deleted_at is null
  order by is_default desc nulls last, created_at limit 1
$$;

/**
 * The lines of those sales at the prices that were rung up. In-store lines are written in their sale's
 * transaction and share its time, which saves a join. `name` is the name at the time of sale; only online lines
 * have a product and a category.
 */
create function app.sold_lines(store uuid, since timestamptz, until timestamptz, sources text)
returns table (
  created_at timestamptz, variant_id uuid, product_id uuid, name text, category_name text, quantity numeric,
  unit_price numeric, revenue numeric
) language sql stable as $$
  select i.created_at, i.inventory_id, null::uuid,
    coalesce(nullif(i.items ->> 'name', ''), i.items ->> 'product_name'), null::text, i.quantity, i.price,
    i.subtotal
  from public.sale_items i
  where sources <> 'online' and i.store_id = store and i.created_at >= coalesce(since, '-infinity')
    and i.created_at < coalesce(until + interval '1 millisecond', 'infinity')
    and i.sale_id not in (select id from public.sales where store_id = store and payment_method = 'exchange')
  union all
  select o.created_at,
    coalesce(i.variant_id, app.default_variant(store, i.product_id)), i.product_id, i.product_name, i.category_name, i.quantity, i.unit_price, i.total_price
  from app.counted_sales(store, since, until, 'online') o
  join public.online_order_items i on i.order_id = o.id
  where sources <> 'pos' and i.store_id = store and i.environment = 'production'
$$;

/**
 * What goods earned, as the books have it: a sale without its tax and after its discounts, shared out among its
 * lines by their value, less what came back. `units_gone` counts the units that are gone from stock. What an order
 * charged beside its goods has no variant.
 */
create function app.earned_lines(store uuid, since timestamptz, until timestamptz, sources text)
returns table (earned_at timestamptz, variant_id uuid, quantity numeric, units_gone numeric, revenue numeric)
language sql stable as $$
  with online_sales as (
    select o.id, coalesce(o.paid_at, o.created_at) as paid_at, l.value, coalesce(o.shipping_amount, 0) as shipping,
      greatest(0, o.total_amount + app.paid_by_gift_card(o.attribution)
        - coalesce(o.tax_amount, 0) - coalesce(paid_back.refunded, 0)
        - coalesce(paid_back.awarded - coalesce(paid_back.awarded_tax,
          round(coalesce(o.tax_amount, 0) * paid_back.awarded / nullif(o.total_amount, 0), 2)), 0)) as revenue
    from public.online_orders o join (
      select order_id, sum(total_price) as value from public.online_order_items
      where store_id = store and environment = 'production' group by order_id
    ) l on l.order_id = o.id left join (
      select order_id, sum(refunded) as refunded, sum(awarded) as awarded, sum(awarded_tax) as awarded_tax from (
        select online_order_id as order_id, amount - tax_amount as refunded, 0 as awarded, null as awarded_tax
        from public.refunds where store_id = store and is_partial
        union all
        select order_id, 0, resolution_amount, resolution_tax from public.marketplace_disputes
        where status = 'resolved' and resolution in ('refund', 'store_credit')) each_one
      group by order_id
    ) paid_back on paid_back.order_id = o.id
    where sources <> 'pos' and o.store_id = store and o.environment = 'production'
      and app.is_paid(o.payment_status, o.paid_at) and o.order_status is distinct from 'cancelled'
      and coalesce(o.paid_at, o.created_at) >= coalesce(since, '-infinity')
      and coalesce(o.paid_at, o.created_at) < coalesce(until + interval '1 millisecond', 'infinity')
  )
  select i.created_at, i.inventory_id, i.quantity, i.quantity, i.subtotal * s.earned_share
  from public.sale_items i join public.sales s on s.id = i.sale_id
  where sources <> 'online' and s.store_id = store and i.store_id = store
    and i.created_at >= coalesce(since, '-infinity')
    and i.created_at < coalesce(until + interval '1 millisecond', 'infinity')
  union all
  -- What a bundle saves comes off its own products, as it does when they are returned.
  select i.created_at, i.inventory_id, 0, 0, s.earned_share * ((i.subtotal - i.own_discount) * l.subtotal / l.value - i.subtotal)
  from public.sales s cross join lateral (
    select sum(subtotal) as subtotal, sum(subtotal - own_discount) as value from public.sale_items where sale_id = s.id) l
  join public.sale_items i on i.sale_id = s.id
  where sources <> 'online' and s.store_id = store and s.discount_total > 0 and s.applied_promotions @> '[{"type": "bundle"}]'
    and l.value > 0 and s.created_at >= coalesce(since, '-infinity')
    and s.created_at < coalesce(until + interval '1 millisecond', 'infinity')
  union all
  select o.paid_at, coalesce(i.variant_id, app.default_variant(store, i.product_id)), i.quantity, i.quantity,
    coalesce(i.total_price * greatest(0, o.revenue - o.shipping) / nullif(o.value, 0), 0)
  from online_sales o join public.online_order_items i on i.order_id = o.id
  where i.store_id = store and i.environment = 'production'
  union all
  select paid_at, null, 0, 0, revenue - case when value > 0 then greatest(0, revenue - shipping) else 0 end from online_sales
  union all
  -- What is charged for a free unit that stays was earned with that unit.
  select coalesce(r.processed_at, r.created_at),
    coalesce(i.inventory_id, (select inventory_id from public.sale_items where store_id = store and id = i.source_item_id)),
    -i.quantity_returned,
    case when i.restocked then -i.quantity_returned else 0 end, i.tax_amount - i.return_amount
  from public.returns r join public.return_items i on i.return_id = r.id
  left join public.online_orders o on o.id = r.online_order_id
  where r.store_id = store and r.environment = 'production' and r.status = 'processed'
    and i.item_status = 'approved' and coalesce(r.processed_at, r.created_at) >= coalesce(since, '-infinity')
    and coalesce(r.processed_at, r.created_at) < coalesce(until + interval '1 millisecond', 'infinity')
    and case when r.online_order_id is null then sources <> 'online'
      else sources <> 'pos' and app.is_paid(o.payment_status, o.paid_at) and o.order_status is distinct from 'cancelled' end
$$;

/** A part in percent of a whole, and 0 where there is no whole. */
create function app.percent(part numeric, whole numeric) returns numeric language sql immutable as $$
  select case when whole > 0 then part * 100 / whole else 0 end
$$;

-- == the sales report ==

/** Totals by channel, and the revenue of the window of equal length that ends where this one begins. */
create function report_sales_totals(p_store_id uuid, p_from timestamptz, p_to timestamptz, p_channel text)
returns jsonb language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off as $$
begin
  perform app.require(p_store_id, 'view_reports');
  return (
    select jsonb_build_object(
      'revenue', coalesce(sum(revenue), 0),
      'pos', jsonb_build_object('revenue', coalesce(sum(revenue) filter (where channel = 'pos'), 0),
        'transactions', coalesce(sum(transactions) filter (where channel = 'pos'), 0)),
      'online', jsonb_build_object('revenue', coalesce(sum(revenue) filter (where channel = 'online'), 0),
        'transactions', coalesce(sum(transactions) filter (where channel = 'online'), 0)),
      'units', (select coalesce(sum(quantity), 0) from app.sold_lines(p_store_id, p_from, p_to, p_channel)),
      'previousRevenue', (
        select coalesce(sum(total), 0) from app.counted_sales(p_store_id,
          p_from - make_interval(secs => extract(epoch from p_to - p_from)),
          p_from - interval '1 millisecond', p_channel)))
    from (
      select channel, sum(total) as revenue, count(*) as transactions
      from app.counted_sales(p_store_id, p_from, p_to, p_channel) group by channel
    ) by_channel);
end $$;
select app.callable('report_sales_totals');
comment on function report_sales_totals is '{{
  revenue: number; units: number; previousRevenue: number
  pos: { revenue: number; transactions: number }; online: { revenue: number; transactions: number }
}}';

/** By what they earned, each variant at its own cost. A product's stock is that of all its variants. */
create function report_top_products(
  p_store_id uuid, p_from timestamptz, p_to timestamptz, p_channel text, p_limit integer
) returns jsonb language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off set work_mem = '32MB' as $$
begin
  perform app.require(p_store_id, 'view_reports');
  return (
    with by_variant as (
      select variant_id, sum(revenue) as revenue, sum(quantity) as quantity, sum(units_gone) as units_gone
      from app.earned_lines(p_store_id, p_from, p_to, p_channel) where variant_id is not null group by variant_id
    ), best as (
      select coalesce(v.product_id, s.variant_id) as id, sum(s.revenue) as revenue, sum(s.quantity) as quantity,
        sum(s.units_gone * coalesce(v.cost_price, 0)) as cost
      from by_variant s left join product_variants v on v.store_id = p_store_id and v.id = s.variant_id
      group by 1 order by 2 desc, 1 limit p_limit
    )
    select coalesce(jsonb_agg(jsonb_build_object(
      'id', b.id, 'sku', coalesce((
        select sku from product_variants where id = app.default_variant(p_store_id, b.id)), 'N/A'),
      'name', case when p.id is null then 'Product ' || left(b.id::text, 8) else coalesce(nullif(p.name, ''), 'Untitled Product') end,
      'category', case when p.id is null then 'Unknown' else coalesce(nullif(c.name, ''), 'Uncategorized') end,
      'stockLevel', coalesce((
        select sum(stock) from inventory_view where store_id = p_store_id and product_id = b.id), 0),
      'totalRevenue', round(b.revenue, 2), 'totalQuantity', b.quantity,
      'averagePrice', round(coalesce(b.revenue / nullif(b.quantity, 0), 0), 2),
      'margin', case when p.id is null then 0 else round(app.percent(b.revenue - b.cost, b.revenue), 1) end
    ) order by b.revenue desc, b.id), '[]')
    from best b left join products p on p.store_id = p_store_id and p.id = b.id
    left join categories c on c.store_id = p_store_id and c.id = p.category_id);
end $$;
select app.callable('report_top_products');
comment on function report_top_products is '{{
  id: string; name: string; sku: string; category: string; stockLevel: number
  totalRevenue: number; totalQuantity: number; averagePrice: number; margin: number
}[]}';

create function report_top_customers(
  p_store_id uuid, p_from timestamptz, p_to timestamptz, p_channel text, p_limit integer
) returns jsonb language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off as $$
begin
  perform app.require(p_store_id, 'view_reports');
  return (
    select coalesce(jsonb_agg(jsonb_build_object(
      'id', b.customer_id, 'name', coalesce(nullif(c.name, ''), 'Unknown Customer'),
      'email', coalesce(c.email, ''), 'totalSpent', b.total_spent, 'transactionCount', b.purchases,
      'averageOrderValue', b.total_spent / b.purchases, 'lastPurchase', b.latest,
      'lifetimeValue', case when c.id is null then b.total_spent else coalesce(c.total_purchases, 0) end
    ) order by b.total_spent desc, b.customer_id), '[]')
    from (
      select customer_id, sum(total) as total_spent, count(*) as purchases, max(created_at) as latest
      from app.counted_sales(p_store_id, p_from, p_to, p_channel) where customer_id is not null
      group by customer_id order by 2 desc, 1 limit p_limit
    ) b
    left join customers c on c.id = b.customer_id and c.environment = 'production');
end $$;
select app.callable('report_top_customers');
comment on function report_top_customers is '{{
  id: string; name: string; email: string; totalSpent: number; transactionCount: number
  averageOrderValue: number; lastPurchase: string; lifetimeValue: number
}[]}';

/**
 * The running counters of offers and gift cards. They cover all time, and what deleted ones have given; only `transactions`
 * has a window.
 */
create function report_marketing_totals(p_store_id uuid, p_from timestamptz, p_to timestamptz, p_channel text)
returns jsonb language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off as $$
declare
  today date := app.store_day(p_store_id);
begin
  perform app.require(p_store_id, 'view_reports');
  return jsonb_build_object(
    'transactions', (select count(*) from app.counted_sales(p_store_id, p_from, p_to, p_channel)),
    'promotions', (
      select jsonb_build_object(
        'totalActive', count(*) filter (where status = 'active' and deleted_at is null
          and today between coalesce(start_date, today) and coalesce(end_date, today)),
        'totalRevenue', coalesce(sum(attributed_revenue), 0),
        'totalDiscount', coalesce(sum(total_discount_given), 0),
        'transactionCount', coalesce(sum(usage_count), 0),
        'topPerformer', coalesce(
          nullif((array_agg(name order by coalesce(total_discount_given, 0) desc, created_at) filter (where deleted_at is null))[1], ''), 'None'))
      from promotions where store_id = p_store_id and environment = 'production'),
    'campaigns', (
      select jsonb_build_object(
        'totalActive', count(*) filter (where status = 'active' and today between start_date and end_date and deleted_at is null),
        'totalRevenue', coalesce(sum(revenue), 0),
        'totalDiscount', coalesce(sum(budget_spent), 0),
        'transactionCount', coalesce(sum(conversions), 0),
        'topPerformer', coalesce(
          nullif((array_agg(name order by coalesce(budget_spent, 0) desc, created_at) filter (where deleted_at is null))[1], ''), 'None'))
      from campaigns where store_id = p_store_id and environment = 'production'),
    'giftCards', (
      select jsonb_build_object('totalIssued', count(*) filter (where deleted_at is null),
        'totalValue', coalesce(sum(case when deleted_at is null then value else value - balance end), 0),
        'totalRedeemed', coalesce(sum(value - balance), 0),
        'usageInTransactions', coalesce(sum(redemption_count), 0))
      from gift_cards where store_id = p_store_id and environment = 'production'));
end $$;
select app.callable('report_marketing_totals');
comment on function report_marketing_totals is '{{
  transactions: number
  promotions: {
    totalActive: number; totalRevenue: number; totalDiscount: number; transactionCount: number
    topPerformer: string
  }
  campaigns: {
    totalActive: number; totalRevenue: number; totalDiscount: number; transactionCount: number
    topPerformer: string
  }
  giftCards: { totalIssued: number; totalValue: number; totalRedeemed: number; usageInTransactions: number }
}}';

/** Stock on hand at selling prices. Every variant of an active product counts as one item. */
create function report_inventory_snapshot(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public set work_mem = '32MB' as $$
begin
  perform app.require(p_store_id, 'view_reports');
  return (
    with by_category as (
      select coalesce(nullif(category_name, ''), 'Uncategorized') as name, count(*) as items,
        sum(selling_price * stock) as value, count(*) filter (where stock = 0) as sold_out,
        count(*) filter (where stock > 0 and stock <= threshold) as low
      from pos_inventory_view where store_id = p_store_id group by 1
    )
    select jsonb_build_object('totalProducts', coalesce(sum(items), 0), 'totalValue', coalesce(sum(value), 0),
      'lowStockItems', coalesce(sum(low), 0), 'outOfStockItems', coalesce(sum(sold_out), 0),
      'topCategories', (
        select coalesce(jsonb_agg(top), '[]') from (
          select name, items as "productCount", value as "totalValue" from by_category
          order by value desc, name limit 5) top))
    from by_category);
end $$;
select app.callable('report_inventory_snapshot');
comment on function report_inventory_snapshot is '{{
  totalProducts: number; lowStockItems: number; outOfStockItems: number; totalValue: number
  topCategories: { name: string; productCount: number; totalValue: number }[]
}}';

create function report_payment_methods(p_store_id uuid, p_from timestamptz, p_to timestamptz, p_channel text)
returns jsonb language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off as $$
begin
  perform app.require(p_store_id, 'view_reports');
  return (
    with receipts as (
      select sale_id, app.method_of(provider) as method, sum(amount) as amount,
        sum(sum(amount)) over (partition by sale_id) as whole,
        sum(sum(amount)) over (partition by sale_id order by sum(amount) desc, app.method_of(provider)) - sum(amount) as before
      from app.received_payments where store_id = p_store_id and sale_id is not null group by 1, 2
    ), sale_receipts as (
      select s.total, s.payment_method, receipts.* from app.counted_sales(p_store_id, p_from, p_to, p_channel) s
      left join receipts on receipts.sale_id = s.id and s.channel = 'pos'
    ), parts as (
      -- A sale counts under each method that it was paid by, with what that has brought.
      select coalesce(method, payment_method) as method,
        case when method is null then total else greatest(0, least(amount, total - before)) end as part
      from sale_receipts
      union all
      select 'cash', total - whole from sale_receipts where before = 0 and whole < total
    )
    select coalesce(jsonb_agg(m order by m.revenue desc, m.method), '[]') from (
      -- Invoices write "Cash" where the till writes "cash".
      select coalesce(nullif(lower(method), ''), 'Unknown') as method, count(*), sum(part) as revenue,
        app.percent(sum(part), sum(sum(part)) over ()) as percentage
      from parts group by 1) m);
end $$;
select app.callable('report_payment_methods');
comment on function report_payment_methods is
  '{{ method: string; count: number; revenue: number; percentage: number }[]}';

/** Each of the store's days that had a sale. `customers` counts those who are known, once a day. */
create function app.daily_sales(store uuid, since timestamptz, until timestamptz, sources text)
returns table (date date, revenue numeric, transactions bigint, customers bigint)
language sql stable set search_path = public
set plan_cache_mode = force_custom_plan set jit = off set work_mem = '32MB' set enable_sort = off as $$
  select day, sum(total), sum(purchases)::bigint, count(customer_id) from (
    select (created_at at time zone (select app.store_time_zone(store)))::date as day, customer_id, sum(total) as total,
      count(*) as purchases
    from app.counted_sales(store, since, until, sources) group by 1, 2) by_customer
  group by 1
$$;

create function report_daily_trends(p_store_id uuid, p_from timestamptz, p_to timestamptz, p_channel text)
returns jsonb language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_reports');
  return (
    select coalesce(jsonb_agg(d order by d.date), '[]') from (
      select *, revenue / transactions as "avgOrderValue"
      from app.daily_sales(p_store_id, p_from, p_to, p_channel)) d);
end $$;
select app.callable('report_daily_trends');
comment on function report_daily_trends is
  '{{ date: string; revenue: number; transactions: number; customers: number; avgOrderValue: number }[]}';
