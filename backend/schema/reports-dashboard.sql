-- The dashboard's figures. They count the same sales as the reports (reports.sql), under `view_dashboard`.

-- == keys and policies ==

-- == procedures ==

/** Series by the store's day. A customer is new at their first order within the window. */
create function dashboard_sales(p_store_id uuid, p_from timestamptz, p_to timestamptz, p_channel text)
returns jsonb language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off set work_mem = '32MB' as $$
declare
  zone text := app.store_time_zone(p_store_id);
begin
  perform app.require(p_store_id, 'view_dashboard');
  return (
    with period_sales as (
      select (created_at at time zone zone)::date as date, customer_id, total, status
      from app.counted_sales(p_store_id, p_from, p_to, p_channel)
    ), days as (
      select date, count(*), sum(total) as revenue, count(customer_id) as by_customers from period_sales group by date
    ), newcomers as (
      select date, count(*) from (
        select min(date) as date from period_sales where customer_id is not null group by customer_id) firsts
      group by date
    ), daily_expenses as (
      select date, sum(amount) as amount from expenses
      where store_id = p_store_id and deleted_at is null
        and date between (p_from at time zone zone)::date and (p_to at time zone zone)::date
      group by date
    )
    select jsonb_build_object(
      'totalSales', (select coalesce(sum(revenue), 0) from days),
      'days', (select coalesce(jsonb_agg(d), '[]') from (select date, count, revenue from days order by date) d),
      'statuses', (select coalesce(jsonb_agg(s), '[]') from (
        select status, count(*) from period_sales group by status order by 2 desc, 1) s),
      'customers', (select coalesce(jsonb_agg(c), '[]') from (
        select date, coalesce(n.count, 0) as new, d.by_customers - coalesce(n.count, 0) as "returning"
        from days d left join newcomers n using (date) where d.by_customers > 0 order by date) c),
      'finance', (select coalesce(jsonb_agg(f), '[]') from (
        select date, coalesce(d.revenue, 0) as revenue, coalesce(s.amount, 0) as expenses
        from days d full join daily_expenses s using (date) order by date) f)));
end $$;
select app.callable('dashboard_sales');
comment on function dashboard_sales is '{{
  totalSales: number
  days: { date: string; count: number; revenue: number }[]
  statuses: { status: string; count: number }[]
  customers: { date: string; new: number; returning: number }[]
  finance: { date: string; revenue: number; expenses: number }[]
}}';

/** Purchase orders of the window by the store's day, and what all of them leave to ship and to collect. */
create function dashboard_wholesale(p_store_id uuid, p_from timestamptz, p_to timestamptz) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_b2b');
  return (
    select jsonb_build_object('orders', coalesce(sum(count), 0), 'value', coalesce(sum(value), 0),
      'hasSold', exists (select from b2b_purchase_orders where store_id = p_store_id and environment = 'production'),
      'toShip', (select count(*) from b2b_purchase_orders where store_id = p_store_id and environment = 'production'
        and status in ('issued', 'confirmed', 'partially_fulfilled')),
      'outstanding', (select coalesce(sum(amount - amount_paid), 0) from b2b_invoices
        where store_id = p_store_id and environment = 'production' and status <> 'void'),
      'days', coalesce(jsonb_agg(jsonb_build_object('date', date, 'value', value) order by date), '[]'))
    from (
      select (created_at at time zone app.store_time_zone(p_store_id))::date as date, count(*), sum(total) as value
      from b2b_purchase_orders o
      where store_id = p_store_id and environment = 'production' and status <> 'cancelled'
        and created_at between p_from and p_to
        -- One that was delivered stays fulfilled when its invoice is voided.
        and not exists (select from b2b_invoices where purchase_order_id = o.id having bool_and(status = 'void'))
      group by 1) days);
end $$;
select app.callable('dashboard_wholesale');
comment on function dashboard_wholesale is '{{
  orders: number; value: number; hasSold: boolean; toShip: number; outstanding: number
  days: { date: string; value: number }[]
}}';

/** What was sold, by name and by category. `sold` lists the first `p_limit` of `soldCount` names. */
create function dashboard_products(
  p_store_id uuid, p_from timestamptz, p_to timestamptz, p_channel text, p_limit integer
) returns jsonb language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off set work_mem = '32MB' as $$
begin
  perform app.require(p_store_id, 'view_dashboard');
  return (
    with product_sales as (
      select coalesce(nullif(l.name, ''), p.name collate "default", 'Unknown product') as name,
        coalesce(nullif(c.name collate "default", ''), nullif(l.category_name, ''), 'Uncategorized') as category,
        l.quantity, l.revenue
      from (
        select variant_id, name, category_name, sum(quantity) as quantity, sum(revenue) as revenue
        from app.sold_lines(p_store_id, p_from, p_to, p_channel) group by 1, 2, 3
      ) l
      -- A variant that was replaced by others since still tells its product.
      left join product_variants v on v.store_id = p_store_id and v.id = l.variant_id
      left join products p on p.id = v.product_id and p.deleted_at is null
      left join categories c on c.id = p.category_id
    ), by_name as (
      select name, sum(quantity) as quantity, sum(revenue) as revenue from product_sales group by name
    )
    select jsonb_build_object('totalItemsSold', coalesce(sum(quantity), 0), 'soldCount', count(*),
      'sold', (select coalesce(jsonb_agg(p), '[]') from (
        select * from by_name order by quantity desc, name limit p_limit) p),
      'topByRevenue', (select coalesce(jsonb_agg(p), '[]') from (
        select name, revenue from by_name order by revenue desc, name limit 6) p),
      'categories', (select coalesce(jsonb_agg(c), '[]') from (
        select category as name, sum(revenue) as revenue from product_sales group by 1 order by 2 desc, 1 limit 8) c))
    from by_name);
end $$;
select app.callable('dashboard_products');
comment on function dashboard_products is '{{
  totalItemsSold: number; soldCount: number
  sold: { name: string; quantity: number; revenue: number }[]
  topByRevenue: { name: string; revenue: number }[]
  categories: { name: string; revenue: number }[]
}}';

/** What depends on neither range nor channel. `toRestock` lists the first `p_limit` of `toRestockCount`. */
create function dashboard_catalog(p_store_id uuid, p_limit integer) returns jsonb
language plpgsql stable security definer set search_path = public set work_mem = '32MB' as $$
begin
  perform app.require(p_store_id, 'view_dashboard');
  return (
    with catalog as (
      select name, nullif(variant_name, 'Default') as variant, stock, threshold
      from inventory_view where store_id = p_store_id
    )
    select jsonb_build_object('products', count(*),
      'hasSold', exists (select from sales where store_id = p_store_id)
        or exists (select from online_orders where store_id = p_store_id),
      'customers', (select count(*) from (
        select id from customers where store_id = p_store_id and environment = 'production' and deleted_at is null
        union
        select c.id from customer_stores l join customers c on c.id = l.customer_id
        where l.store_id = p_store_id and l.status = 'active' and c.deleted_at is null) store_customers),
      'inStock', count(*) filter (where stock > greatest(threshold, 0)),
      'lowStock', count(*) filter (where stock > 0 and stock <= threshold),
      'outOfStock', count(*) filter (where stock <= 0),
      'toRestockCount', count(*) filter (where stock <= threshold),
      'toRestock', (select coalesce(jsonb_agg(i), '[]') from (
        select * from catalog where stock <= threshold order by name, variant limit p_limit) i))
    from catalog);
end $$;
select app.callable('dashboard_catalog');
comment on function dashboard_catalog is '{{
  hasSold: boolean; products: number; customers: number; inStock: number; lowStock: number; outOfStock: number
  toRestockCount: number; toRestock: { name: string; variant: string | null; stock: number; threshold: number }[]
}}';
