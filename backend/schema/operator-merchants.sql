-- The operator's view across all stores, and the enforcement of a merchant's standing.

-- == keys and policies ==

-- The same condition selects the platform's orders below; the others are the merchants' own.
create index on online_orders (created_at desc) where marketplace_order_group_id is not null or paid_to_platform;

/** Every merchant's store with the classes that the console filters by. */
create view app.merchant_stores as
select s.id, s.store_name, s.agency_id, s.created_at,
  coalesce((select c.currency_code from store_currencies c where c.store_id = s.id and c.is_default limit 1),
    s.currency, 'USD') as currency,
  case when s.b2b_enabled then 'wholesale' else 'retail' end as store_type,
  case when s.agency_id is null then 'mv_native' else 'agency' end as source,
  not s.is_active or s.marketplace_status is not distinct from 'suspended' as is_suspended,
  -- A store outside a marketplace has no marketplace status, and trades all the same.
  s.is_active and coalesce(s.marketplace_status, 'active') = 'active' as is_trading
from stores s where not s.is_master_store;

-- These views bypass row-level security and are closed to clients, who page them through procedures.
create view operator_merchants as
select s.id, s.store_name, s.store_code, s.owner_id, s.email, s.phone, s.country, s.currency, s.is_active,
  s.marketplace_status, s.marketplace_joined_at, s.listing_status, s.fulfillment_mode, s.online_store_enabled,
  s.online_store_status, s.b2b_enabled, s.vendor_type, s.agency_id, s.created_at, m.store_type, m.source,
  m.is_suspended, m.is_trading, a.name as agency_name, u.email as owner_email
from stores s
join app.merchant_stores m on m.id = s.id
left join agencies a on a.id = s.agency_id
left join users u on u.id = s.owner_id;

create view operator_orders as
select o.id, o.order_number, o.store_id, o.customer_id, o.customer_name, o.total_amount, o.payment_status,
  o.order_status, o.payment_method, o.created_at, m.store_name, m.store_type, m.source, m.agency_id,
  m.currency
from online_orders o left join app.merchant_stores m on m.id = o.store_id
where o.environment = 'production' and (o.marketplace_order_group_id is not null or o.paid_to_platform);

create view operator_customers as
select c.id, c.name, c.email, c.phone, c.store_id, c.total_purchases, c.last_purchase, c.created_at,
  m.store_name, m.store_type, m.source, m.agency_id
from customers c left join app.merchant_stores m on m.id = c.store_id
where c.environment = 'production' and c.deleted_at is null;

create view operator_products as
select v.id, p.id as product_id, p.name, p.store_id, m.store_name, c.name as category_name,
  coalesce((select i.url from product_media i where i.product_id = p.id and i.variant_id is null and i.is_primary
    order by i.created_at desc limit 1), p.image) as primary_media_url,
  v.price as selling_price, coalesce(t.stock, 0) as stock, t.threshold, p.is_active, v.sku, p.brand,
  p.created_at, m.currency
from products p
join product_variants v on v.store_id = p.store_id and v.product_id = p.id and v.deleted_at is null
left join inventory_tracking t on t.variant_id = v.id
left join categories c on c.id = p.category_id
left join app.merchant_stores m on m.id = p.store_id
where p.deleted_at is null;

comment on column operator_merchants.id is '{string}';
comment on column operator_merchants.store_name is '{string}';
comment on column operator_merchants.is_active is '{boolean}';
comment on column operator_merchants.marketplace_status is
  $${'active' | 'pending_approval' | 'suspended' | 'rejected' | null}$$;
comment on column operator_merchants.listing_status is
  $${'approved' | 'pending' | 'not_required' | null}$$;
comment on column operator_merchants.vendor_type is
  $${'supplier' | 'manufacturer' | 'distributor' | 'wholesaler' | null}$$;
comment on column operator_orders.id is '{string}';
comment on column operator_orders.total_amount is '{number}';
comment on column operator_customers.id is '{string}';
comment on column operator_products.id is '{string}';

select app.operators('contact_submissions', 'broadcasts');
select app.operators('contact_replies', 'broadcasts');

-- == procedures ==

-- == the dashboard, which every operator may open ==

/** What a wholesale network sells. Elsewhere it is empty, since the operator's figures are those of the storefront. */
create view app.network_orders as
select o.id, o.po_number, o.store_id, c.name as customer_name, o.total, o.created_at, (
    select coalesce(sum(i.amount_paid), 0) from b2b_invoices i where i.purchase_order_id = o.id and i.status <> 'void'
  ) as paid
from b2b_purchase_orders o join b2b_buyer_accounts a on a.id = o.buyer_account_id join customers c on c.id = a.customer_id
where o.environment = 'production' and o.status <> 'cancelled'
  and not exists (select from b2b_invoices i where i.purchase_order_id = o.id having bool_and(i.status = 'void'))
  and (select mode from deployment_config where id = 1) = 'supplier';

/**
 * Paid production orders as [{currency, amount}], most orders first, without cancelled ones, like the sellers' earnings.
 * There are no rates to add them up with. Those of a wholesale network count where no store is named, unless only online
 * orders are asked for.
 */
create function app.paid_by_currency(
  store uuid default null, since timestamptz default '-infinity', until timestamptz default 'infinity',
  online_only boolean default false
) returns jsonb language sql stable set search_path = public as $$
  select coalesce(jsonb_agg(jsonb_build_object('currency', currency, 'amount', amount)
    order by orders desc, currency), '[]')
  from (
    select m.currency, sum(store_sales.amount) as amount, sum(store_sales.orders) as orders
    from (
      select store_id, sum(total_amount) as amount, count(*) as orders from online_orders
      where environment = 'production' and app.is_paid(payment_status, paid_at)
        and order_status is distinct from 'cancelled' and (store is null or store_id = store)
        and created_at >= since and created_at < until
      group by store_id
      union all
      select store_id, sum(paid), count(*) from app.network_orders
      where store is null and not online_only and paid > 0 and created_at >= since and created_at < until
      group by store_id
    ) store_sales join app.merchant_stores m on m.id = store_sales.store_id
    group by m.currency
  ) totals
$$;

create function operator_overview() returns table (
  total_stores integer, active_stores integer, suspended_stores integer, total_orders integer,
  total_customers integer, gross_sales jsonb, pending_applications integer, pending_listings integer,
  pending_payouts integer
) language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator();
  return query
  select s.total, s.trading, s.suspended, o.total + (select count(*)::integer from app.network_orders),
    (select count(*)::integer from customers where environment = 'production' and deleted_at is null),
    app.paid_by_currency(),
    (select count(*)::integer from merchant_applications where status = 'pending'),
    (select count(*)::integer from merchant_listing_reviews where status = 'pending'),
    (select count(*)::integer from marketplace_payouts where status in ('pending', 'failed') and net_payout > 0)
  from (
    select count(*)::integer as total, (count(*) filter (where is_trading))::integer as trading,
      (count(*) filter (where is_suspended))::integer as suspended
    from app.merchant_stores
  ) s, (select count(*)::integer as total from online_orders where environment = 'production') o;
end $$;
select app.callable('operator_overview');
comment on function operator_overview is '{{
  total_stores: number; active_stores: number; suspended_stores: number; total_orders: number
  total_customers: number; gross_sales: { currency: string; amount: number }[]
  pending_applications: number; pending_listings: number; pending_payouts: number
}[]}';

/** Orders between successive midnights of the operator's own clock; `day` counts from 0. */
create function operator_orders_by_day(p_midnights timestamptz[])
returns table (day integer, orders integer)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator();
  return query
  select width_bucket(o.created_at, p_midnights) - 1, count(*)::integer
  from (
    select created_at from online_orders where environment = 'production'
    union all select created_at from app.network_orders) o
  where o.created_at >= p_midnights[1] and o.created_at < p_midnights[cardinality(p_midnights)]
  group by 1;
end $$;
select app.callable('operator_orders_by_day');
comment on function operator_orders_by_day is '{{ day: number; orders: number }[]}';

create function operator_paid_sales(p_since timestamptz, p_until timestamptz) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator();
  return app.paid_by_currency(since => p_since, until => p_until);
end $$;
select app.callable('operator_paid_sales');
comment on function operator_paid_sales is '{{ currency: string; amount: number }[]}';

/** The scope is 'marketplace', 'external' (the merchants' own storefronts), 'all', or 'wholesale' in a network. */
create function operator_top_stores(p_limit integer, p_scope text)
returns table (store_id uuid, store_name text, currency text, gmv numeric, orders integer)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator();
  return query
  select s.id, s.store_name, s.currency, store_sales.gmv, store_sales.orders
  from (
    select o.store_id, sum(o.total_amount) as gmv, count(*)::integer as orders from online_orders o
    where o.environment = 'production' and app.is_paid(o.payment_status, o.paid_at)
      and o.order_status is distinct from 'cancelled' and case p_scope
      when 'marketplace' then o.marketplace_order_group_id is not null or o.paid_to_platform
      when 'external' then o.marketplace_order_group_id is null and not o.paid_to_platform else p_scope is distinct from 'wholesale' end
    group by o.store_id
    union all
    select o.store_id, sum(o.total), count(*)::integer from app.network_orders o where p_scope = 'wholesale'
    group by o.store_id
  ) store_sales join app.merchant_stores s on s.id = store_sales.store_id
  order by store_sales.gmv desc, s.store_name limit least(p_limit, 50);
end $$;
select app.callable('operator_top_stores');
comment on function operator_top_stores is '{{
  store_id: string; store_name: string; currency: string; gmv: number; orders: number
}[]}';

/** The newest orders of the marketplace or the wholesale network. Customers are named only to operators who may read customers. */
create function operator_recent_orders(p_limit integer) returns table (
  id uuid, order_number text, customer_name text, total_amount numeric, payment_status text,
  created_at timestamptz, currency text
) language plpgsql stable security definer set search_path = public as $$
declare
  may_read_customers boolean := app.is_operator('catalog_admin');
begin
  perform app.require_operator();
  return query
  select o.id, o.order_number, case when may_read_customers then o.customer_name end, o.total_amount, o.payment_status,
    o.created_at, o.currency
  from (
    (select o.id, o.order_number, o.customer_name, o.total_amount, o.payment_status, o.created_at, o.currency
      from operator_orders o order by o.created_at desc limit least(p_limit, 50))
    union all
    (select n.id, n.po_number, n.customer_name, n.total, case when n.paid >= n.total then 'paid' else 'pending' end,
        n.created_at, s.currency
      from app.network_orders n join app.merchant_stores s on s.id = n.store_id
      order by n.created_at desc limit least(p_limit, 50))) o
  order by o.created_at desc limit least(p_limit, 50);
end $$;
select app.callable('operator_recent_orders');
comment on function operator_recent_orders is '{{
  id: string; order_number: string; customer_name: string | null; total_amount: number
  payment_status: string | null; created_at: string; currency: string | null
}[]}';

-- == the lists ==

/**
 * One page of a view, newest first, as {total, rows}: the rows whose columns equal those of `column_values`, that hold
 * the search text in one of `search_columns`, and that meet `condition`, which is SQL and so never a client's text.
 */
create function app.newest_page(
  source regclass, column_values jsonb, first_row integer, last_row integer, search_columns text[] default '{}',
  search text default null, condition text default 'true'
) returns jsonb language plpgsql stable set search_path = public as $$
declare
  filters text := concat_ws(' and ', condition,
    (select string_agg(format('%I = %L', key, value), ' and ') from jsonb_each_text(column_values)),
    (select '(' || string_agg(format('strpos(lower(%I), lower($1)) > 0', name), ' or ') || ')'
      from unnest(search_columns) name where trim(search) <> ''));
  page jsonb;
begin
  execute format($query$
    select jsonb_build_object('total', (select count(*) from %1$s where %2$s), 'rows', coalesce((
      select jsonb_agg(r order by r.created_at desc, r.id)
      from (select * from %1$s where %2$s order by created_at desc, id offset $2 limit $3) r), '[]'))
    $query$, source, filters)
  into page using trim(search), first_row, least(last_row - first_row + 1, 10000);
  return page;
end $$;

create function operator_list_merchants(
  p_match jsonb, p_from integer, p_to integer, p_search text default null, p_status text default 'all'
) returns jsonb language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('merchant_admin');
  return app.newest_page('operator_merchants', p_match, p_from, p_to,
    '{store_name,store_code,email,owner_email}', p_search,
    case p_status
      when 'all' then 'true'
      when 'active' then 'is_trading'
      when 'suspended' then 'is_suspended'
      else format('marketplace_status = %L', p_status) end);
end $$;
select app.callable('operator_list_merchants');
comment on function operator_list_merchants is
  $${{ total: number; rows: Database['public']['Views']['operator_merchants']['Row'][] }}$$;

create function operator_list_orders(
  p_match jsonb, p_from integer, p_to integer
) returns jsonb language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('catalog_admin');
  return app.newest_page('operator_orders', p_match, p_from, p_to);
end $$;
select app.callable('operator_list_orders');
comment on function operator_list_orders is
  $${{ total: number; rows: Database['public']['Views']['operator_orders']['Row'][] }}$$;

create function operator_list_customers(
  p_match jsonb, p_from integer, p_to integer, p_search text default null
) returns jsonb language plpgsql stable security definer set search_path = public as $$
declare
  page jsonb;
begin
  perform app.require_operator('catalog_admin');
  page := app.newest_page('operator_customers', p_match, p_from, p_to, '{name,email,phone}', p_search);
  -- The stored figures are as old as the merchant's last recalculation. These count what `customer_purchases` does.
  return page || jsonb_build_object('rows', (
    select coalesce(jsonb_agg(customer || to_jsonb(purchase_totals) order by position), '[]')
    from jsonb_array_elements(page -> 'rows') with ordinality page_rows (customer, position), lateral (
      select count(*) as total_purchases, max(created_at) as last_purchase from (
        select created_at from sales where customer_id = (customer ->> 'id')::uuid
        union all
        select created_at from online_orders where customer_id = (customer ->> 'id')::uuid
          and environment = 'production' and app.is_paid(payment_status, paid_at)
          and order_status is distinct from 'cancelled'
      ) purchases) purchase_totals));
end $$;
select app.callable('operator_list_customers');
comment on function operator_list_customers is
  $${{ total: number; rows: Database['public']['Views']['operator_customers']['Row'][] }}$$;

create function operator_list_products(
  p_match jsonb, p_from integer, p_to integer, p_search text default null, p_status text default 'all'
) returns jsonb language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('catalog_admin');
  return app.newest_page('operator_products', p_match, p_from, p_to, '{name,sku,brand}', p_search,
    case p_status
      when 'active' then 'is_active' when 'inactive' then 'not is_active'
      when 'out_of_stock' then 'stock <= 0' when 'low_stock' then 'stock > 0 and stock <= 5' else 'true' end);
end $$;
select app.callable('operator_list_products');
comment on function operator_list_products is
  $${{ total: number; rows: Database['public']['Views']['operator_products']['Row'][] }}$$;

-- == the counters of the lists; `p_month` is the start of the operator's month ==

create function operator_store_stats(p_month timestamptz) returns table (
  total_stores integer, active_stores integer, suspended_stores integer, joined_this_month integer
) language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('merchant_admin');
  return query
  select count(*)::integer, (count(*) filter (where is_trading))::integer,
    (count(*) filter (where is_suspended))::integer, (count(*) filter (where created_at >= p_month))::integer
  from app.merchant_stores;
end $$;
select app.callable('operator_store_stats');
comment on function operator_store_stats is '{{
  total_stores: number; active_stores: number; suspended_stores: number; joined_this_month: number
}[]}';

/**
 * What the platform's account took for the orders of a store, or of all, and no payout passes on, less what it sends back to
 * shoppers. Of a cancelled order that leaves what the store has given as store credit, or refunded with money of its own.
 */
create function app.held_for_store(store uuid) returns numeric language sql stable set search_path = public as $$
  select coalesce(sum(o.total_amount - coalesce(sent_back.amount, 0)), 0)
  from online_orders o left join (
    select coalesce(r.online_order_id, back.online_order_id) as order_id, sum(r.amount) as amount
    from refunds r left join returns back on back.id = r.return_id
    where r.by_platform and (store is null or r.store_id = store) group by 1) sent_back on sent_back.order_id = o.id
  where (store is null or o.store_id = store) and o.environment = 'production' and o.paid_to_platform
    and o.marketplace_order_group_id is null
$$;

create function operator_order_stats(p_month timestamptz, p_store_id uuid default null) returns table (
  total_orders integer, orders_this_month integer, paid_orders integer, pending_orders integer, gmv_paid jsonb,
  held_for_store numeric
) language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('catalog_admin');
  return query
  select count(*)::integer, (count(*) filter (where created_at >= p_month))::integer,
    (count(*) filter (where app.is_paid(payment_status, paid_at) and order_status is distinct from 'cancelled'))::integer,
    -- A checkout that was never paid for is cancelled, and stays unpaid for good.
    (count(*) filter (where payment_status = 'pending' and order_status is distinct from 'cancelled'))::integer,
    app.paid_by_currency(p_store_id, online_only => true), app.held_for_store(p_store_id)
  from online_orders where environment = 'production' and (p_store_id is null or store_id = p_store_id);
end $$;
select app.callable('operator_order_stats');
comment on function operator_order_stats is '{{
  total_orders: number; orders_this_month: number; paid_orders: number; pending_orders: number
  gmv_paid: { currency: string; amount: number }[]; held_for_store: number
}[]}';

/** Orders through the merchants' own storefronts, of the stores that match every given argument. */
create function operator_external_order_count(
  p_store_id uuid default null, p_store_type text default null, p_source text default null,
  p_agency_id uuid default null
) returns integer language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('catalog_admin');
  return (
    select count(*) from online_orders o join app.merchant_stores m on m.id = o.store_id
    where o.environment = 'production' and o.marketplace_order_group_id is null and not o.paid_to_platform
      and (p_store_id is null or m.id = p_store_id) and (p_store_type is null or m.store_type = p_store_type)
      and (p_source is null or m.source = p_source) and (p_agency_id is null or m.agency_id = p_agency_id));
end $$;
select app.callable('operator_external_order_count');

create function operator_customer_stats(p_month timestamptz, p_store_id uuid default null)
returns table (total_customers integer, new_this_month integer, with_email integer, repeat_buyers integer)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('catalog_admin');
  return query
  select count(*)::integer, (count(*) filter (where created_at >= p_month))::integer,
    (count(*) filter (where email <> ''))::integer, (count(*) filter (where b.purchases >= 2))::integer
  from operator_customers c left join customer_purchases(p_store_id) b on b.customer_id = c.id
  where p_store_id is null or c.store_id = p_store_id;
end $$;
select app.callable('operator_customer_stats');
comment on function operator_customer_stats is '{{
  total_customers: number; new_this_month: number; with_email: number; repeat_buyers: number
}[]}';

create function operator_product_stats(p_month timestamptz, p_store_id uuid default null)
returns table (total_products integer, out_of_stock integer, low_stock integer, added_this_month integer)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('catalog_admin');
  return query
  select count(*)::integer, (count(*) filter (where stock <= 0))::integer,
    (count(*) filter (where stock > 0 and stock <= 5))::integer,
    (count(*) filter (where created_at >= p_month))::integer
  from operator_products where p_store_id is null or store_id = p_store_id;
end $$;
select app.callable('operator_product_stats');
comment on function operator_product_stats is '{{
  total_products: number; out_of_stock: number; low_stock: number; added_this_month: number
}[]}';

/** Also feeds the agency pickers of the merchants, orders and customers lists. */
create function brellix_agencies_overview() returns table (
  id uuid, name text, slug text, status text, resells_quarro boolean, resells_logistics boolean,
  active_stores integer, client_count integer, awaited_owner text
) language plpgsql stable security definer set search_path = public as $$
begin
  if not (app.is_operator('merchant_admin') or app.is_operator('catalog_admin')) then
    perform app.require_operator('agency_admin');
  end if;
  return query
  select a.id, a.name, a.slug, a.status, a.resells_quarro, a.resells_logistics,
    (select count(*)::integer from app.merchant_stores m where m.agency_id = a.id and not m.is_suspended),
    (select count(*)::integer from agency_clients c where c.agency_id = a.id),
    -- Whom its first invitation went to, until an owner has joined.
    case when not exists (select from agency_members m where m.agency_id = a.id and m.role = 'owner' and m.status = 'active')
      then coalesce((select i.email from agency_invitations i where i.agency_id = a.id and i.role = 'owner'
        order by i.last_sent_at desc limit 1), '') end
  from agencies a order by a.name;
end $$;
select app.callable('brellix_agencies_overview');
comment on function brellix_agencies_overview is '{{
  id: string; name: string; slug: string; status: string; resells_quarro: boolean
  resells_logistics: boolean; active_stores: number; client_count: number; awaited_owner: string | null
}[]}';

-- == a merchant's standing ==

/** Ends the request of an outsider (an order, a feed, an API key) to a store that is suspended. */
create function app.require_good_standing(store uuid) returns void
language plpgsql stable security definer set search_path = public as $$
begin
  if exists (select from app.merchant_stores where id = store and is_suspended) then
    perform app.refuse('This store is not available.');
  end if;
end $$;

create function app.refuse_for_suspended_store() returns trigger language plpgsql as $$
begin
  perform app.require_good_standing(new.store_id);
  return new;
end $$;
create trigger refuse_suspended before insert on online_orders
  for each row execute function app.refuse_for_suspended_store();
create trigger refuse_suspended before insert on api_keys
  for each row execute function app.refuse_for_suspended_store();

create function app.merchant_contact(store uuid, out email text, out name text, out store_name text, out agency_id uuid)
language sql stable set search_path = public as $$
  select coalesce(nullif(trim(s.email), ''), u.email), nullif(u.name, ''), s.store_name, s.agency_id
  from stores s left join users u on u.id = s.owner_id where s.id = store
$$;

/** A notice's subject and first sentence, each with a place for the store's name. */
create function app.merchant_notice_wording(notice text) returns text[] language sql immutable as $$
  select case notice
    when 'merchant_suspended' then array['%s has been suspended',
      '%s has been suspended. It is off the storefront and takes no online orders, and nobody can use its till or back office.']
    when 'merchant_reactivated' then array['%s is active again',
      '%s has been reactivated and can take online orders again.']
    when 'merchant_reactivated_listing_required' then array['%s is active again',
      '%s has been reactivated. It goes on the storefront once its products have passed the review.']
    when 'merchant_rejected' then array['%s has been declined',
      '%s has been declined and removed from the storefront. Nobody can use its till or back office.']
    when 'fulfillment_changed' then array['Who ships the orders of %s has changed',
      'Who ships the orders of %s has changed, also of those that are already paid.']
    when 'application_approved' then array['%s has been approved',
      'Your application for %s has been approved. You can start selling.']
    when 'application_approved_listing_required' then array['%s has been approved',
      'Your application for %s has been approved. Submit your products for review to start selling.']
    when 'listing_rejected' then array['The listing of %s was not approved',
      'We reviewed the listing of %s and could not approve it.']
    when 'listing_partially_approved' then array['The listing of %s was partly approved',
      'We approved the listing of %s, except for these products:']
    when 'listing_approved' then array['The listing of %s was approved',
      'We reviewed and approved the listing of %s.']
    when 'ad_slot_closed' then array['A placement that %s booked is no longer offered',
      'We have closed a placement that %s had booked.']
    when 'ad_ended_with_store' then array['A placement that %s booked has ended',
      '%s can’t advertise while it is closed, so a placement that it had booked has ended.']
    when 'wholesale_approved' then array['Wholesale is on for %s',
      '%s can now quote, take purchase orders and invoice on terms.']
    when 'wholesale_rejected' then array['The wholesale request of %s was declined',
      'We reviewed the request of %s to sell wholesale and could not approve it.']
    when 'wholesale_needs_clarification' then array['The wholesale request of %s needs more detail',
      'We need to know more before %s can sell wholesale. Please reply to this mail.']
    when 'dispute_awaiting_seller' then array['A buyer of %s disputes an order',
      'A buyer disputes an order of %s. Please reply to this mail with your side of it, so that we can decide.']
    when 'dispute_decided' then array['The dispute over an order of %s was decided',
      'We have decided the dispute over an order of %s.']
  end
$$;

/**
 * Queues a notice to the store's address, else its owner's, and returns the address. The details are `reason`,
 * `rejected_items` ([{name, reason}]), `fulfillment_mode`, `note` and `order_id`, which the button opens.
 */
create function app.notify_merchant(store uuid, notice text, details jsonb default '{}') returns text
language plpgsql set search_path = public as $$
declare
  contact record := app.merchant_contact(store);
  wording text[] := app.merchant_notice_wording(notice);
  asks boolean := notice in ('wholesale_needs_clarification', 'dispute_awaiting_seller');
  closes boolean := notice in ('merchant_suspended', 'merchant_rejected', 'ad_ended_with_store');
  page text := case when details ? 'order_id' then '/orders?order=' || (details ->> 'order_id')
    when notice = 'ad_slot_closed' then '/advertisements'
    -- All that is left to the owner of a closed store.
    when closes then '/data-export?store=' || store
    -- New sellers set their store up in that section, and submit products for review.
    when notice ~ '^application_approved|listing_(required|rejected|partially_approved)$' then '/settings/onboarding'
    else '/app' end;
begin
  if wording is null then raise exception 'There is no notice named %.', notice; end if;
  perform app.queue_mail(jsonb_build_object(
    'to', contact.email,
    'subject', format(wording[1], contact.store_name),
    'text', array_remove(
      array['Hello' || coalesce(' ' || contact.name, '') || ',', format(wording[2], contact.store_name)]
      || array(select concat_ws(': ', item ->> 'name', item ->> 'reason')
        from jsonb_array_elements(details -> 'rejected_items') item)
      || array[details ->> 'note', 'Reason: ' || nullif(trim(details ->> 'reason'), ''), case details ->> 'fulfillment_mode'
        when 'operator' then 'We ship your orders for you.'
        when 'merchant' then 'You ship your orders yourself.' end,
      case when notice ~ '^application_approved' then
        'First say where your store is, what delivery costs and when you are open: without a place it offers no delivery. '
          'Set your tax rate in Settings, too, or you sell without tax.' end], null),
    -- An agency's own letterhead has its own address for replies.
    'replyTo', case when asks or closes and contact.agency_id is null then 'support' end,
    'button', case when notice <> 'ad_ended_with_store' then jsonb_build_object(
      'label', case when details ? 'order_id' then 'Open the order'
        when closes then 'Export your data'
        when notice = 'ad_slot_closed' then 'Open advertisements' else 'Open your store' end,
      'url', case when asks then format('/dashboard-redirect?store=%s&redirect=%s', store, page) else page end) end),
    -- In an agency's name, the reply that this asks for would go to the agency, not to the operator.
    store => case when not asks then store end);
  return contact.email;
end $$;

/**
 * What a store leaves open when it is closed: paid orders to ship, returns, orders of wholesale buyers, booked ads, and what
 * the marketplace owes it. A debt of its own is below 0.
 */
create function app.open_business(store uuid) returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object(
    'orders_to_ship', (select count(*) from online_orders where store_id = store and environment = 'production'
      and app.is_paid(payment_status, paid_at) and order_status in ('pending', 'confirmed', 'processing')),
    'returns', (select count(*) from returns where store_id = store and environment = 'production'
      and status in ('pending', 'approved')),
    'wholesale_orders', (select count(*) from b2b_purchase_orders where store_id = store and environment = 'production'
      and status in ('issued', 'confirmed', 'partially_fulfilled')),
    'booked_ads', (select count(*) from ad_bookings where merchant_store_id = store and status in ('active', 'bid_placed')),
    'owed', (select coalesce(jsonb_agg(jsonb_build_object('currency', currency, 'amount', amount) order by currency), '[]')
      from app.due_to_seller(store) where amount <> 0))
$$;

create function merchant_open_business(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('merchant_admin');
  return app.open_business(p_store_id);
end $$;
select app.callable('merchant_open_business');
comment on function merchant_open_business is
  '{{ orders_to_ship: number; returns: number; wholesale_orders: number; booked_ads: number; owed: { currency: string; amount: number }[] }}';

/** The same in words, for the merchant. */
create function app.open_business_note(store uuid) returns text language sql stable set search_path = public as $$
  select nullif(concat_ws(' ',
    case when orders > 0 then format('Paid orders that wait to be shipped: %s.', orders) end,
    'Open returns: ' || nullif((open -> 'returns')::integer, 0) || '.',
    'Open orders of wholesale buyers: ' || nullif((open -> 'wholesale_orders')::integer, 0) || '.',
    'We still owe you ' || string_agg(total, ' and ') filter (where amount > 0) || '.',
    'You still owe us ' || string_agg(total, ' and ') filter (where amount < 0) || '.',
    case when app.advertises(store) then
      'Your ads at Google or Meta may run on and cost you money: pause them there.' end), '')
  from app.open_business(store) open
  cross join lateral (select (open -> 'orders_to_ship')::integer as orders) unshipped
  left join lateral (
    select (debt -> 'amount')::numeric as amount,
      concat(debt ->> 'currency', ' ', to_char(abs((debt -> 'amount')::numeric), 'FM999,999,999,990.00')) as total
    from jsonb_array_elements(open -> 'owed') debt) debts on true
  group by orders, open
$$;

/** When an operator last closed the store, and why; null if none has. */
create function app.last_closure(store uuid, out closed_at timestamptz, out reason text)
language sql stable set search_path = public as $$
  select created_at, nullif(payload ->> 'reason', '') from super_admin_audit
  where target_id = store::text and action in ('SUSPEND_STORE', 'BAN_STORE', 'REJECT_STORE')
  order by created_at desc limit 1
$$;

/** Why the caller's own store is closed; null for its staff, and where an operator gave no reason. */
create function store_closure_reason(p_store_id uuid) returns text
language sql stable security definer set search_path = public as $$
  select (app.last_closure(id)).reason from stores
  where id = p_store_id and not is_active and owner_id = app.user_id()
$$;
select app.callable('store_closure_reason');
comment on function store_closure_reason is '{string | null}';

/** Whether the merchant was told this reason since the store was last active. No reason is none to tell. */
create function app.knows_reason(store uuid, why text) returns boolean language sql stable set search_path = public as $$
  select coalesce(trim(why), '') = '' or exists (
    select from super_admin_audit told where told.target_id = store::text and told.payload ->> 'reason' = trim(why)
      and told.action in ('SUSPEND_STORE', 'BAN_STORE', 'REJECT_STORE')
      and told.created_at > coalesce((select max(created_at) from super_admin_audit
        where action = 'REACTIVATE_STORE' and target_id = store::text), '-infinity'))
$$;

/**
 * Suspends, rejects, bans or reactivates a store, audits it and mails the merchant and their agency. A repeat does nothing,
 * but where two operators close a store for reasons of their own, both are kept and told.
 */
create function merchant_enforcement_set(
  p_store_id uuid, p_action text, p_reason text, p_finding_id uuid default null, p_otp_code text default null
) returns jsonb language plpgsql security definer set search_path = public as $$
declare
  standing text := case p_action
    when 'suspend' then 'suspended' when 'ban' then 'suspended'
    when 'reject' then 'rejected' when 'reactivate' then 'active' end;
  details jsonb := case when p_action = 'reactivate' then '{}'::jsonb
    else jsonb_build_object('reason', trim(coalesce(p_reason, ''))) end;
  shop stores;
  notice text;
  wording text[];
begin
  perform app.require_operator('merchant_admin');
  if standing is null then raise exception 'There is no such action.' using errcode = '22023'; end if;
  if p_action in ('ban', 'reject') and coalesce(p_reason, '') !~ '\S' then
    raise exception 'A reason is required to % a merchant.', p_action using errcode = '22023';
  end if;
  select * into shop from stores where id = p_store_id and not is_master_store for no key update;
  if not found then raise exception 'Merchant not found' using errcode = 'P0002'; end if;
  if p_action = 'ban' then
    perform app.confirm('merchant_ban', p_otp_code);
  elsif shop.is_active = (standing = 'active') and coalesce(shop.marketplace_status, 'active')
    in (standing, case standing when 'active' then 'pending_approval' end)
    and (standing = 'active' or app.knows_reason(p_store_id, p_reason)) then
    return '{}';
  end if;

  -- A seller whose listing has yet to pass becomes 'pending_approval' instead of 'active'.
  update stores set is_active = (standing = 'active'), marketplace_status = standing where id = p_store_id
  returning * into shop;
  perform app.audit_operator(upper(p_action) || '_STORE', 'stores', p_store_id::text,
    details || jsonb_strip_nulls(jsonb_build_object(
      'reviewer_id', case when p_action = 'reject' then app.user_id() end, 'finding_id', p_finding_id)));
  notice := case p_action
    when 'suspend' then 'merchant_suspended'
    when 'reactivate' then 'merchant_reactivated'
      || case when shop.marketplace_status = 'pending_approval' then '_listing_required' else '' end
    else 'merchant_rejected' end;
  wording := app.merchant_notice_wording(notice);
  perform app.mail_agency(shop.agency_id, 'merchants', jsonb_build_object(
    'subject', format(wording[1], shop.store_name),
    'text', array[format(wording[2], shop.store_name), 'Its owner has been told.'],
    'button', jsonb_build_object('label', 'Open your merchants', 'url', '/agency/clients')));
  return jsonb_build_object('contact_email', app.notify_merchant(p_store_id, notice, details || jsonb_build_object('note', case when standing <> 'active' then app.open_business_note(p_store_id)
        when app.advertises(p_store_id) then 'Look whether your ads at Google or Meta run as they should: some may be paused.' end,
      -- Whoever closed the store may have done that to ship its orders meanwhile.
      'fulfillment_mode', case when standing = 'active' then nullif(shop.fulfillment_mode, 'merchant') end)));
end $$;
select app.callable('merchant_enforcement_set');

/** Audits what an operator writes straight to a store's row; `guard` lets nobody else change these columns. */
create function app.audit_store_standing() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.vendor_type is distinct from old.vendor_type then
    perform app.audit_operator('SET_VENDOR_TYPE', 'stores', new.id::text,
      jsonb_build_object('vendor_type', new.vendor_type));
  end if;
  if new.fulfillment_mode is distinct from old.fulfillment_mode then
    perform app.audit_operator('SET_FULFILLMENT_MODE', 'stores', new.id::text,
      jsonb_build_object('fulfillment_mode', new.fulfillment_mode));
    -- Or each side waits for the other to ship. The owner of a closed store can't ship, and is told once it is active again.
    if new.is_active then
      perform app.notify_merchant(new.id, 'fulfillment_changed', jsonb_build_object(
        'fulfillment_mode', coalesce(new.fulfillment_mode, 'merchant'),
        'note', 'Paid orders that wait to be shipped: ' || nullif((app.open_business(new.id) -> 'orders_to_ship')::integer, 0) || '.'));
    end if;
  end if;
  return null;
end $$;
create trigger audit_standing after update of vendor_type, fulfillment_mode
  on stores for each row when (app.is_direct()) execute function app.audit_store_standing();

-- == the contact inbox ==

/** Files a new message by its topic, where that says enough, and keeps the status in step with spam. */
create function app.file_contact_message() returns trigger language plpgsql as $$
begin
  if tg_op = 'INSERT' and new.priority is null then
    new.priority := case when lower(new.inquiry_type) = 'security' then 'urgent'
      when lower(new.inquiry_type) in ('billing', 'enterprise', 'migration') then 'important' end;
    if new.priority is not null then
      new.priority_source := 'rule';
      new.priority_reason := format('sent under the topic "%s"', lower(new.inquiry_type));
    end if;
  end if;
  if new.priority = 'spam' then
    new.status := 'spam';
    new.spam_since := coalesce(new.spam_since, app.now());
  elsif new.spam_since is not null then
    new.spam_since := null;
    if new.status = 'spam' then new.status := 'new'; end if;
  end if;
  return new;
end $$;
create trigger file_message before insert or update of priority on contact_submissions
  for each row execute function app.file_contact_message();

create function app.resolve_answered_message() returns trigger language plpgsql as $$
begin
  update contact_submissions set status = case when new.error is null then 'resolved' else 'in-progress' end
  where id = new.submission_id and status in ('new', 'in-progress');
  return null;
end $$;
create trigger resolve_message after insert on contact_replies
  for each row execute function app.resolve_answered_message();
