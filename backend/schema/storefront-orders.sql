-- The storefront's checkout: one order for each store, one payment for all, and each merchant's share of it.

create table app.shop_checkouts (
  id uuid primary key default gen_random_uuid(),
  -- The browser's idempotency key. A changed cart makes a new checkout under the same key.
  request_key uuid not null,
  request jsonb not null,
  shopper_id uuid,
  -- Whose cart this is: also a guest who has signed in since. It gives no access to the orders.
  held_for uuid,
  -- The network address it was placed from.
  sender text,
  group_id uuid,
  amount numeric not null,
  currency text not null,
  status text not null default 'open' check (status in ('open', 'paid', 'released')),
  created_at timestamptz not null default clock_timestamp()
);

-- Kept apart from online_orders, where staff may write drafts.
create table app.checkout_orders (
  order_id uuid primary key,
  checkout_id uuid not null,
  position integer not null,
  -- By the rules that held when the order was placed. Null outside a marketplace, and for orders from before it was kept.
  commission numeric,
  -- Whether webhooks, apps and automations have heard of it (`app.announce_move`).
  is_announced boolean not null default true
);

-- One row for each opening of the payment window. A reference pays the checkout it was issued for, and no other.
create table app.checkout_payments (
  reference text primary key,
  checkout_id uuid not null,
  status text not null default 'open' check (status in ('open', 'applied', 'refund_due', 'refunded')),
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table app.shop_checkouts add foreign key (shopper_id) references marketplace_customers (id) on delete set null;
alter table app.shop_checkouts add foreign key (held_for) references marketplace_customers (id) on delete set null;
alter table app.shop_checkouts add foreign key (group_id) references marketplace_order_groups (id);
alter table app.checkout_orders add foreign key (order_id) references online_orders (id) on delete cascade;
alter table app.checkout_orders add foreign key (checkout_id) references app.shop_checkouts (id) on delete cascade;
alter table app.checkout_payments add foreign key (checkout_id) references app.shop_checkouts (id) on delete cascade;

create index on app.shop_checkouts (request_key, created_at desc);
create index on app.shop_checkouts (shopper_id);
create index on app.shop_checkouts (held_for);
create index on app.shop_checkouts (sender) where status = 'open';
create index on app.shop_checkouts (group_id);
create index on app.checkout_orders (checkout_id);
create index on online_orders (lower(customer_email));
create index on app.checkout_payments (checkout_id);

-- == procedures ==

/** For the deployment flags that are on in a marketplace and off elsewhere, unless the operator says otherwise. */
create function app.marketplace_flag(flag text) returns boolean language sql stable set search_path = public as $$
  select coalesce(feature_overrides -> flag = 'true', mode = 'marketplace') from deployment_config
$$;

create function app.orders_of_checkout(checkout uuid) returns setof online_orders
language sql stable set search_path = public as $$
  select o.* from app.checkout_orders l join online_orders o on o.id = l.order_id
  where l.checkout_id = checkout order by l.position
$$;

/** Whether a store has confirmed or begun to prepare what its shopper has yet to pay, maybe on delivery. */
create function app.is_taken_up(o online_orders) returns boolean language sql immutable as $$
  select o.payment_status in ('pending', 'failed') and o.order_status in ('confirmed', 'processing')
$$;

/** Whether whoever has paid for an order still gets it. */
create function app.is_bought(o online_orders) returns boolean language sql immutable as $$
  select app.is_paid((o).payment_status, (o).paid_at) and (o).order_status is distinct from 'cancelled'
$$;

/** Whether this cart was bought in this checkout, whose orders are then confirmed instead of placed again. */
create function app.is_bought_cart(checkout app.shop_checkouts, items jsonb) returns boolean
language sql stable set search_path = public as $$
  select checkout.status = 'paid' and checkout.request -> 'items' = items and bool_and(app.is_bought(o))
  from app.orders_of_checkout(checkout.id) o
$$;

-- == pricing ==

/** Whether a shopper may choose this time, on the store's clocks. A store without opening hours takes any. */
create function app.takes_order_at(store uuid, planned_for timestamp, days_ahead integer) returns boolean
language plpgsql stable set search_path = public as $$
declare
  zone text := app.store_time_zone(store);
  today timestamp := app.now() at time zone zone;
  status jsonb;
begin
  if planned_for is null then return true; end if;
  if days_ahead = 0 or planned_for <= today or planned_for::date > today::date + days_ahead then return false; end if;
  status := check_store_is_open(store, planned_for at time zone zone);
  return status -> 'is_open' = 'true' or status -> 'next_open_time' = 'null' and status -> 'can_accept_orders' = 'true';
end $$;

/**
 * What a shopper's own unpaid orders have taken out of stock: for their cart it is still there. A guest is known by the
 * idempotency key of their browser. So is what that has paid for without hearing of it: ordered again, the payment is found.
 */
create function app.units_awaiting_payment(shopper uuid, variant uuid, key uuid default null) returns numeric
language sql stable set search_path = public as $$
  select coalesce(sum(i.quantity), 0) from app.shop_checkouts c
  join app.checkout_orders l on l.checkout_id = c.id join online_orders o on o.id = l.order_id
  join online_order_items i on i.order_id = o.id
  where (c.held_for = shopper and (c.status = 'open'
      or c.status = 'released' and c.group_id is not null and app.is_taken_up(o))
    or c.request_key = key and case
      when c.status = 'paid' then app.is_bought(o) when c.held_for <> shopper then false when c.status = 'open' then true
      else o.payment_status in ('pending', 'failed') and o.order_status <> 'delivered' end)
    and o.stock_taken and i.variant_id = variant
$$;

/** The lines that ask for more than there is, and how to say so. */
create function app.short_lines(lines jsonb, shopper uuid default null, key uuid default null)
returns table (variant_id uuid, refusal text) language sql stable set search_path = public as $$
  select l.variant_id, case when available <= 0 then format('%s is out of stock.', name)
    else format('Only %s of %s left in stock.', available, name) end
  from jsonb_to_recordset(lines) l (variant_id uuid, product_name text, variant_name text, quantity numeric)
  left join inventory_tracking t on t.variant_id = l.variant_id,
    lateral (select coalesce(t.stock, 0) + app.units_awaiting_payment(shopper, l.variant_id, key) as available,
      -- The cart may hold other sizes of the product.
      concat_ws(' – ', l.product_name, nullif(nullif(l.variant_name, 'Default'), l.product_name)) as name) a
  where available < l.quantity
$$;

/** The requested items that a store has on sale, at this shopper's prices, and what they come to. */
create function app.price_items(store uuid, items jsonb, shopper uuid, out lines jsonb, out subtotal numeric)
language plpgsql stable set search_path = public as $$
begin
  with listings as materialized (
    select v.variant_id, v.product_id, v.product_name, v.variant_name, v.sku, v.category_name,
      v.variant_attributes, i.quantity, i.position
    from jsonb_to_recordset(items) i (variant_id uuid, quantity integer, position integer)
    join marketplace_products_view v on v.variant_id = i.variant_id and v.store_id = store
    -- Lets the planner look the few variants up instead of reading the store's catalogue.
    where v.variant_id = any (array(select (e ->> 'variant_id')::uuid from jsonb_array_elements(items) e))
  )
  select coalesce(jsonb_agg(to_jsonb(l) || jsonb_build_object('unit_price', round(p.price, 2),
      'total_price', round(p.price, 2) * l.quantity, 'pricing_rule_id', p.rule_id) order by l.position), '[]'),
    coalesce(sum(round(p.price, 2) * l.quantity), 0)
  into lines, subtotal
  from listings l
  join app.storefront_prices(store, array(select product_id from listings), shopper, 'KES') p using (variant_id);
end $$;

/** Why a store takes no order at all, or none for the chosen time. Only a store that sells has a `status`. */
create function app.store_refusal(shop stores, status jsonb, planned_for timestamp, days_ahead integer) returns text
language sql stable set search_path = public as $$
  select case
    when status is null then 'A store in your cart is no longer available.'
    when status -> 'is_online_enabled' = 'false' or coalesce(shop.marketplace_status, 'active') <> 'active'
      then format('%s is temporarily unavailable.', shop.store_name)
    when status -> 'can_accept_orders' = 'false'
      then concat_ws(' ', format('%s is closed and not accepting orders.', shop.store_name),
        case when shop.online_store_status = 'closed' then nullif(trim(shop.closure_message), '') end)
    when not app.takes_order_at(shop.id, planned_for, days_ahead)
      then format('%s is not available at the time you chose.', shop.store_name)
    when upper(shop.currency) is distinct from 'KES' then format('%s does not sell in KES.', shop.store_name)
  end
$$;

/** The requested items that a store no longer sells or has too few of, and how to say so. */
create function app.refused_items(
  shop stores, items jsonb, lines jsonb, shopper uuid, key uuid, out reason text, out variant_ids uuid[]
) language plpgsql stable set search_path = public as $$
begin
  variant_ids := array(
    select (item ->> 'variant_id')::uuid from jsonb_array_elements(items) item
    where not exists (select from jsonb_array_elements(lines) l where l -> 'variant_id' = item -> 'variant_id'));
  if variant_ids <> '{}' then reason := format('An item from %s is no longer on sale.', shop.store_name); end if;
  select coalesce(reason, min(s.refusal)), variant_ids || array_agg(s.variant_id)
  into reason, variant_ids from app.short_lines(lines, shopper, key) s;
end $$;

/** Why a store doesn't hand this order over by this method. */
create function app.method_refusal(shop stores, method text, delivery jsonb, threshold jsonb) returns text
language sql stable as $$
  select case
    when method = 'pickup' and shop.allow_pickup is false then format('%s does not offer pickup.', shop.store_name)
    when method = 'delivery' and shop.allow_delivery is false then format('%s does not deliver.', shop.store_name)
    when delivery -> 'deliverable' = 'false' then format('%s: %s.', shop.store_name, delivery ->> 'reason')
    when threshold -> 'valid' = 'false' and threshold -> 'can_proceed_with_fee' = 'false'
      then format('%s takes %s orders from KES %s.', shop.store_name, method, threshold ->> 'minimum_required')
  end
$$;

/**
 * One store's share of a checkout, priced. `refusal` says why it can't be ordered, and `refused` what is in the way: the
 * 'store', the `refused_items`, or the 'method', so that the other one may do.
 */
create function app.quote_store(
  store uuid, items jsonb, method text, place jsonb, shopper uuid, planned_for timestamp default null, key uuid default null
) returns jsonb language plpgsql stable set search_path = public as $$
declare
  shop stores := (select s from stores s where s.id = store);
  goods record := app.price_items(store, items, shopper);
  rates tax_settings := (select t from tax_settings t where t.store_id = store);
  tax numeric := app.tax_of(goods.subtotal, rates.default_tax_rate, rates.prices_include_tax);
  added_tax numeric := case when rates.prices_include_tax then 0 else tax end;
  days_ahead integer := 0;
  status jsonb;
  threshold jsonb;
  delivery jsonb;
  delivery_fee numeric;
  small_order_fee numeric;
  store_refusal text;
  item_refusal text;
  refused_items uuid[];
  method_refusal text;
begin
  -- The marketplace sends the goods, so nobody can hand them over at the store. One without a place gets no deliveries.
  if shop.fulfillment_mode = 'operator' and shop.allow_delivery is not false and shop.latitude is not null then
    shop.allow_pickup := false;
  end if;
  if shop.is_active and not shop.is_master_store then
    status := check_store_is_open(store, app.now());
    threshold := validate_order_threshold(store, goods.subtotal, method);
    if method = 'delivery' and place ? 'latitude' then
      delivery := calculate_delivery_fee(store, (place ->> 'latitude')::float8, (place ->> 'longitude')::float8,
        goods.subtotal);
    end if;
    if shop.allow_order_scheduling then days_ahead := coalesce(shop.max_advance_order_days, 7); end if;
  end if;
  delivery_fee := case when delivery -> 'deliverable' = 'true' then round((delivery -> 'fee')::numeric, 2) else 0 end;
  small_order_fee := round(coalesce((threshold -> 'small_order_fee')::numeric, 0), 2);

  store_refusal := app.store_refusal(shop, status, planned_for, days_ahead);
  select r.reason, r.variant_ids into item_refusal, refused_items
  from app.refused_items(shop, items, goods.lines, shopper, key) r where store_refusal is null;
  method_refusal := app.method_refusal(shop, method, delivery, threshold);

  return jsonb_build_object('store_id', store, 'store_name', shop.store_name, 'lines', goods.lines,
    'subtotal', goods.subtotal, 'timezone', app.store_time_zone(store), 'days_ahead', days_ahead,
    'status', status, 'threshold', threshold, 'delivery', delivery,
    'shipped_by_marketplace', shop.fulfillment_mode is not distinct from 'operator',
    'takes_pickup', shop.allow_pickup is not false, 'pickup', app.pickup_of(shop) || jsonb_build_object('email', nullif(trim(shop.email), '')),
    'delivery_fee', delivery_fee, 'small_order_fee', small_order_fee, 'tax', tax, 'added_tax', added_tax,
    'total', goods.subtotal + delivery_fee + small_order_fee + added_tax,
    'refusal', coalesce(store_refusal, item_refusal, method_refusal),
    'refused', case when store_refusal is not null then 'store' when item_refusal is not null then 'items'
      when method_refusal is not null then 'method' end,
    'refused_items', coalesce(to_jsonb(refused_items), '[]'));
end $$;

/** What a cart comes to, store by store in the cart's order. The page shows this, and the orders are made of it. */
create function app.quote_checkout(request jsonb, shopper uuid, key uuid default null) returns jsonb
language plpgsql stable set search_path = public as $$
declare
  quotes jsonb;
begin
  with items as (
    select i.variant_id, v.store_id, sum(i.quantity) as quantity, min(i.position) as position
    from rows from (jsonb_to_recordset(request -> 'items') as (variant_id uuid, quantity integer))
      with ordinality i (variant_id, quantity, position)
    left join product_variants v on v.id = i.variant_id group by i.variant_id, v.store_id
  )
  select jsonb_agg(app.quote_store(store_id, lines, request ->> 'fulfillment_method',
    request -> 'delivery_location', shopper, (request ->> 'scheduled_for')::timestamp, key) order by position) into quotes
  from (select store_id, jsonb_agg(items) as lines, min(position) as position from items group by store_id) shares;
  if quotes is null then raise exception 'Cart is empty'; end if;
  return jsonb_build_object('stores', quotes,
    'total', (select sum((q -> 'total')::numeric) from jsonb_array_elements(quotes) q));
end $$;

-- == commission ==

/** The active rule with the lowest priority number; of equals the narrower, then the newer. */
create function app.commission_rule(store uuid, category uuid) returns marketplace_commissions
language sql stable set search_path = public as $$
  select * from marketplace_commissions
  where is_active and (merchant_store_id is null or merchant_store_id = store)
    and (category_id is null or category_id = category)
  order by priority, merchant_store_id is null, category_id is null, created_at desc, id limit 1
$$;

/** The lowest band that holds the amount prices all of it; beyond every band, the highest does. */
create function app.commission_of(rule marketplace_commissions, amount numeric) returns numeric
language sql immutable as $$
  select greatest(0, least(amount, round(coalesce(
    case coalesce(band.commission_type, rule.commission_type)
      when 'percentage' then amount * coalesce(band.commission_value, rule.commission_value) / 100
      else coalesce(band.commission_value, rule.commission_value) end, 0), 2)))
  from (select) one left join (
    select * from jsonb_to_recordset(case when jsonb_typeof(rule.tiers) = 'array' then rule.tiers else '[]' end)
      t (max_amount numeric, commission_type text, commission_value numeric)
    order by coalesce(t.max_amount < amount, false), abs(t.max_amount - amount) nulls last limit 1) band on true
$$;

/** What the marketplace charges for an order today. Each rule charges once, on the goods that fall under it. */
create function app.order_commission(order_key uuid) returns numeric language sql stable set search_path = public as $$
  select coalesce(sum(app.commission_of(r, goods.amount)), 0)
  from (
    select (app.commission_rule(i.store_id, p.category_id)).id as rule_id, sum(i.total_price) as amount
    from online_order_items i left join products p on p.id = i.product_id where i.order_id = order_key group by 1
  ) goods join marketplace_commissions r on r.id = goods.rule_id
  where app.marketplace_flag('pricing.commission_enabled')
$$;

/** Writes a paid order's split and revenue entry. */
create function app.split_order(o online_orders) returns void language plpgsql set search_path = public as $$
declare
  commission numeric := coalesce((select l.commission from app.checkout_orders l where l.order_id = o.id), app.order_commission(o.id));
  lines jsonb;
begin
  insert into marketplace_order_splits (
    merchant_store_id, order_group_id, order_id, gross_amount, commission_amount, net_amount, status)
  values (o.store_id, o.marketplace_order_group_id, o.id, o.total_amount, commission, o.total_amount - commission,
    'pending');
  update marketplace_order_splits set commission_shares = app.commission_shares(o.id) where order_id = o.id;

  -- The money is in, whether or not the merchant has opened their books yet.
  perform app.provision_accounts(o.store_id)
  where not exists (select from chart_of_accounts where store_id = o.store_id and account_code = '1105');
  select jsonb_agg(jsonb_build_object('account_id', a.id, 'description', l.label,
    'debit_amount', greatest(0, l.amount), 'credit_amount', greatest(0, -l.amount))) into lines
  from (values ('1105', 'Due from the marketplace', o.total_amount - commission),
    ('6017', 'Marketplace commission', commission), ('4001', 'Marketplace sale', o.tax_amount - o.total_amount),
    ('2101', 'Sales tax collected', -o.tax_amount)) l (code, label, amount)
  left join chart_of_accounts a on a.store_id = o.store_id and a.account_code = l.code where l.amount <> 0;
  if lines is null then return; end if;
  perform app.post_entry(o.store_id, jsonb_build_object('entry_number', 'MKT-' || o.order_number,
    'description', 'Marketplace order ' || o.order_number,
    'reference_type', 'ONLINE_ORDER', 'reference_id', o.id), lines);
end $$;

/** Where a refund comes from: the marketplace holds the money of a grouped order. */
create function app.refund_account(order_key uuid, method text) returns text
language sql stable set search_path = public as $$
  select coalesce((select '1105' from marketplace_order_splits where order_id = order_key), app.cash_or_bank(method))
$$;

/**
 * What part of an order's commission each of its lines bears, since categories may have rules of their own. Null where all
 * bear it by their price.
 */
create function app.commission_shares(order_key uuid) returns jsonb language sql stable set search_path = public as $$
  with lines as (
    select i.id, i.total_price as price, app.commission_rule(i.store_id, p.category_id) as rule
    from online_order_items i left join products p on p.id = i.product_id where i.order_id = order_key and i.total_price > 0
  ), under_rule as (
    select *, sum(price) over (partition by (rule).id) as whole from lines
  ), charged as (
    select id, case when (rule).id is null then 0 else app.commission_of(rule, whole) / whole end as rate, price from under_rule
  )
  select jsonb_object_agg(id, rate * price / nullif((select sum(rate * price) from charged), 0)) from charged
  having min(rate) < max(rate)
$$;

/**
 * The part of the commission on goods that came back: refunded, or else settled by the seller as store credit or in an
 * exchange. `amount` is all that was given back in this way, of which `awarded` was for no goods.
 */
create function app.commission_part(split marketplace_order_splits, o online_orders, is_refund boolean, amount numeric, awarded numeric)
returns numeric language sql stable set search_path = public as $$
  select case when is_refund and o.payment_status = 'refunded' then 1
    when split.commission_shares is null or app.goods_share(o, amount) = 1 then app.goods_share(o, amount)
    else least(1, app.goods_share(o, awarded) + coalesce((
      select sum((split.commission_shares ->> i.source_item_id::text)::numeric * i.quantity_returned / l.quantity)
      from returns r join return_items i on i.return_id = r.id and i.item_status = 'approved'
      join online_order_items l on l.id = i.source_item_id
      where r.online_order_id = o.id and r.status = 'processed' and r.refund_method <> 'refunded_with_order'
        and (r.refund_method = o.payment_method) = is_refund), 0)) end
$$;

/** Brings a split up to date with its order's refunds, and gives their share of the commission back. Idempotent. */
create function app.settle_split(order_key uuid) returns void language plpgsql set search_path = public as $$
declare
  split marketplace_order_splits;
  o online_orders;
  refund_total numeric;
  credit_total numeric;
  waived_commission numeric;
begin
  select * into split from marketplace_order_splits where order_id = order_key for update;
  if not found then return; end if;
  select * into o from online_orders where id = order_key;
  -- Store credit and exchanges are the merchant's own affair.
  select app.awarded(o.id, 'refund') + coalesce(sum(refund_amount) filter (where refund_method = o.payment_method), 0),
    app.awarded(o.id, 'store_credit') + coalesce(sum(app.given_back(r)) filter (where refund_method <> o.payment_method), 0)
  into refund_total, credit_total from returns r where online_order_id = order_key and status = 'processed';
  if o.payment_status = 'refunded' then refund_total := split.gross_amount - credit_total; end if;
  refund_total := greatest(0, least(refund_total, split.gross_amount));
  waived_commission := round(split.commission_amount * least(
    app.commission_part(split, o, true, refund_total, app.awarded(o.id, 'refund')),
    1 - app.commission_part(split, o, false, credit_total, app.awarded(o.id, 'store_credit'))), 2);

  perform app.post_transfer(o.store_id, 'MARKETPLACE_COMMISSION', o.id, 'MKT-COM', 'commission refund',
    'Commission on refunded order ' || o.order_number, waived_commission - split.commission_refunded,
    '{1105,Due from the marketplace}', '{6017,Commission given back}');
  update marketplace_order_splits set refunded_amount = refund_total, commission_refunded = waived_commission,
    credited_amount = credit_total, status = case when refund_total > 0 and refund_total = gross_amount then 'refunded'
      when o.order_status = 'cancelled' and o.payment_status <> 'refunded' then 'cancelled'
      when refund_total > 0 then 'partially_refunded' else 'pending' end
  where id = split.id;
  update marketplace_order_groups g set payment_status = (
    select case when sum(refunded_amount) = 0 then 'paid' when sum(refunded_amount) = sum(gross_amount)
      then 'refunded' else 'partially_refunded' end from marketplace_order_splits where order_group_id = g.id)
  where g.id = split.order_group_id;
end $$;

create function app.follow_grouped_order() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  checkout app.shop_checkouts := (select c from app.shop_checkouts c where c.group_id = new.marketplace_order_group_id);
begin
  if new.payment_status <> old.payment_status
    and (new.payment_status in ('pending', 'failed')) = (checkout.status = 'paid') then
    perform app.refuse('The marketplace takes the payment of this order, so only it can say whether it is paid.');
  end if;
  -- Either would pay the seller money that the operator may have sent back to the shopper.
  if old.payment_status = 'refunded' and new.payment_status <> 'refunded'
    or old.payment_status = 'partially_refunded' and new.payment_status = 'paid'
      and exists (select from refunds where online_order_id = new.id) then
    perform app.refuse('The refund of a marketplace order cannot be taken back.');
  end if;
  -- What a store reopens has another day to be paid.
  if old.order_status = 'cancelled' and new.order_status <> 'cancelled' and checkout.status = 'released' then
    perform app.cancel_job('storefront.close-checkout', checkout.id::text);
    perform app.enqueue('storefront.close-checkout', jsonb_build_object('checkoutId', checkout.id),
      app.now() + interval '1 day', checkout.id::text);
  end if;
  perform app.settle_split(new.id);
  return null;
end $$;
create trigger follow_grouped_order after update of order_status, payment_status on online_orders for each row
  when (new.marketplace_order_group_id is not null) execute function app.follow_grouped_order();

create function app.follow_return_in_split() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.settle_split(new.online_order_id);
  return null;
end $$;
create trigger follow_in_split after update of status on returns for each row
  when (new.status = 'processed' and new.online_order_id is not null) execute function app.follow_return_in_split();

-- == placing ==

create function app.new_order_number(prefix text) returns text language sql as $$
  select prefix || right(floor(extract(epoch from clock_timestamp()) * 1000)::text, 8) || string_agg(
    substr('0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ', 1 + floor(random() * 36)::integer, 1), '')
  from generate_series(1, 4)
$$;

/** The store's record of whoever has this email address; a new one for a first order. */
create function app.checkout_customer(store uuid, contact jsonb, shopper uuid) returns uuid
language plpgsql set search_path = public as $$
declare
  customer uuid := (app.known_customer(store, shopper)).id;
begin
  if customer is not null then return customer; end if;
  perform pg_advisory_xact_lock(hashtext('customer ' || store || lower(contact ->> 'email')));
  select id into customer from customers
  where store_id = store and lower(email) = lower(contact ->> 'email') and deleted_at is null
    and environment = 'production' order by created_at limit 1;
  if found then return customer; end if;
  insert into customers (store_id, name, email, phone, address, join_date)
  values (store, contact ->> 'fullName', contact ->> 'email', contact ->> 'phone',
    nullif(concat_ws(', ', nullif(contact ->> 'address', ''), nullif(contact ->> 'city', '')), ''), now())
  returning id into customer;
  -- Accounts belong to the platform, so a store hears of one with its first order there.
  if shopper is not null then perform app.notify(store, 'new_customer', customer); end if;
  return customer;
end $$;

create function app.place_store_order(checkout app.shop_checkouts, quote jsonb) returns uuid
language plpgsql set search_path = public as $$
declare
  store uuid := quote ->> 'store_id';
  contact jsonb := checkout.request -> 'contact';
  method text := checkout.request ->> 'fulfillment_method';
  place jsonb := checkout.request -> 'delivery_location';
  order_key uuid;
  shortage text := (select refusal from app.short_lines(quote -> 'lines') limit 1);
begin
  if shortage is not null then raise exception '%', shortage; end if;

  insert into online_orders (store_id, marketplace_order_group_id, order_number, customer_id, customer_name,
    customer_email, customer_phone, billing_address, shipping_address, fulfillment_method, payment_method,
    subtotal, tax_amount, shipping_amount, small_order_fee, total_amount, order_date, estimated_delivery)
  values (store, checkout.group_id, app.new_order_number('MKT'),
    app.checkout_customer(store, contact, checkout.shopper_id), contact ->> 'fullName', contact ->> 'email',
    contact ->> 'phone', contact,
    case when method = 'delivery' then contact ||
      -- Whoever delivers would take the middle of a city for the customer's door. Its name says what the fee is for.
      case when place ->> 'source' = 'city' then jsonb_strip_nulls(jsonb_build_object('fee_city', place -> 'city'))
        else place - '{source,city}'::text[] end end,
    method, checkout.request ->> 'payment_method', (quote -> 'subtotal')::numeric, (quote -> 'tax')::numeric,
    (quote -> 'delivery_fee')::numeric + (quote -> 'small_order_fee')::numeric,
    (quote -> 'small_order_fee')::numeric, (quote -> 'total')::numeric, now(),
    to_char((checkout.request ->> 'scheduled_for')::timestamp, 'Mon FMDD, YYYY, FMHH12:MI AM'))
  returning id into order_key;

  insert into online_order_items (store_id, order_id, product_id, variant_id, product_name, product_sku,
    category_name, product_options, quantity, unit_price, total_price, pricing_rule_id)
  select store, order_key, l.product_id, l.variant_id, l.product_name, coalesce(l.sku, ''), l.category_name,
    l.variant_attributes, l.quantity, l.unit_price, l.total_price, l.pricing_rule_id
  from jsonb_to_recordset(quote -> 'lines') l (product_id uuid, variant_id uuid, product_name text, sku text,
    category_name text, variant_attributes jsonb, quantity integer, unit_price numeric, total_price numeric,
    pricing_rule_id uuid);
  perform app.set_order_stock(order_key, true);
  -- What merchants see of an unpaid checkout; the order's stock is taken already.
  insert into stock_reservations (store_id, variant_id, customer_id, quantity, session_id, expires_at, status)
  select store, l.variant_id, checkout.shopper_id, l.quantity, checkout.id, app.now() + interval '30 minutes', 'active'
  from jsonb_to_recordset(quote -> 'lines') l (variant_id uuid, quantity integer);
  return order_key;
end $$;

/**
 * Whether an order was marked as paid after this payment had come in, and so for it: the shopper has told the merchant, who
 * hears of it before the checkout does. It stays that order's payment, also if they have refunded or cancelled it since.
 * Cash is another payment, which the merchant took on top.
 */
create function app.is_marked_for(o online_orders, paid_moment timestamptz) returns boolean language sql immutable as $$
  select coalesce((o).paid_at >= paid_moment, false) and (o).payment_method is distinct from 'cash'
    and (o).payment_status not in ('pending', 'failed')
$$;

/**
 * Whether a payment buys what was ordered: nobody would ship what was settled in another way, is back in stock after a
 * cancellation, or is sold by a store that was suspended since. Once one merchant has marked their order as paid by it, it
 * is kept, and only the cancelled orders of the others are refunded.
 */
create function app.is_payable(checkout app.shop_checkouts, paid_moment timestamptz default null) returns boolean
language sql stable as $$
  select checkout.status <> 'paid' and coalesce(sum(total_amount) = checkout.amount
    and bool_and(is_marked or payment_status in ('pending', 'failed')
      and not exists (select from app.merchant_stores m where m.id = store_id and m.is_suspended))
    and (bool_or(is_marked) or bool_and(stock_taken)), false)
  from app.orders_of_checkout(checkout.id) o, app.is_marked_for(o, paid_moment) is_marked
$$;

/**
 * For a guest who signs in: the stock that their unpaid orders hold follows their cart into the account. Returns the
 * variants that they have paid for already, which their browser may not have heard of.
 */
create function keep_checkout_hold(p_key uuid) returns uuid[]
language plpgsql security definer set search_path = public as $$
declare
  shopper uuid := (app.lock_shopper()).id;
begin
  update app.shop_checkouts set held_for = shopper where request_key = p_key and status = 'open' and held_for is null;
  return array(select i.variant_id from app.shop_checkouts c join app.checkout_orders l on l.checkout_id = c.id
    join online_orders o on o.id = l.order_id join online_order_items i on i.order_id = o.id
    where c.request_key = p_key and app.is_bought(o));
end $$;
select app.callable('keep_checkout_hold');

/** Placing costs nothing, so one network address may hold 200 lines (two full carts) and 1,000 units at most. */
create function app.limit_held_stock(address text, more_items jsonb) returns void language plpgsql as $$
declare
  held_stock record;
begin
  if (select sum((item -> 'quantity')::numeric) from jsonb_array_elements(more_items) item) > 1000 then
    raise exception 'One order can hold 1,000 units at most. Please contact the store for more.';
  end if;
  perform pg_advisory_xact_lock(hashtext('held stock ' || address));
  select count(*) as lines, sum((item -> 'quantity')::numeric) as units into held_stock from (
    select request -> 'items' as items from app.shop_checkouts where sender = address and status = 'open'
    union all
    select more_items
  ) carts, jsonb_array_elements(carts.items) item;
  if held_stock.lines > 200 or held_stock.units > 1000 then
    raise exception 'Too many orders from your network are waiting for payment. Please try again later.';
  end if;
end $$;

/**
 * Counts the seconds for which an unpaid checkout kept its items from others, against its shopper or a guest's network
 * address: many share one, and whoever is shut out by the others' orders can sign in. Half of an item's stock counts half.
 * A hold lasts half an hour after the last attempt to pay: if it was released later, the program or the processor stood
 * still, and that isn't the shopper's doing.
 *
 * Call it once the orders' items are back in stock. That locks their stock first, so that two releases never wait for
 * each other's counts.
 */
create function app.count_unpaid_time(checkout uuid, orders uuid[]) returns void
language sql set search_path = public as $$
  insert into auth.attempts as a (what, count, ends_at)
  select format('unpaid %s %s', i.variant_id, coalesce(c.held_for::text, c.sender)),
    ceil(extract(epoch from p.until - p.since) * sum(i.quantity) / greatest(max(t.stock), sum(i.quantity))),
    now() + interval '1 day'
  from app.shop_checkouts c
  cross join lateral (
    select min(created_at) as since, least(app.now(), max(created_at) + interval '30 minutes') as until
    from app.checkout_payments where checkout_id = c.id) p
  join online_order_items i on i.order_id = any (orders)
  join inventory_tracking t on t.variant_id = i.variant_id
  where c.id = checkout and coalesce(c.held_for::text, c.sender) <> '' and p.since < p.until
  group by i.variant_id, c.held_for, c.sender, p.since, p.until order by 1
  on conflict (what) do update set count = excluded.count + case when a.ends_at > now() then a.count else 0 end,
    ends_at = case when a.ends_at > now() then a.ends_at else excluded.ends_at end
$$;

/** Refuses most of what is left of an item to whom has kept it from others for four hours of a day without paying. */
create function app.require_paying(address text, shopper uuid, items jsonb) returns void
language plpgsql stable set search_path = public as $$
declare
  unpaid_item text;
begin
  select p.name into unpaid_item from jsonb_array_elements(items) item
  join product_variants v on v.id = (item ->> 'variant_id')::uuid join products p on p.id = v.product_id
  join inventory_tracking t on t.variant_id = v.id and t.stock < 2 * (item ->> 'quantity')::numeric
  join auth.attempts a on a.count > 4 * 3600 and a.ends_at > now()
    and a.what = format('unpaid %s %s', v.id, coalesce(shopper::text, address))
  limit 1;
  if not found then return; end if;
  if shopper is null then
    raise exception 'Too many orders for %s from your network were not paid for. Please sign in to order it.', unpaid_item;
  end if;
  raise exception 'Too many of your orders for %s were not paid for. Please try again tomorrow, or contact the store.', unpaid_item;
end $$;

/** Locks the orders of checkouts and then the stock of their items and some more, as a merchant's cancellation does. */
create function app.lock_checkout_orders(checkouts uuid[], more_variants uuid[] default '{}') returns void
language plpgsql set search_path = public as $$
declare
  orders uuid[] := array(select order_id from app.checkout_orders where checkout_id = any (checkouts));
begin
  perform from online_orders where id = any (orders) order by id for no key update;
  perform app.lock_stock(more_variants || array(select variant_id from online_order_items where order_id = any (orders)));
end $$;

/**
 * Cancels the unpaid orders of a checkout, which gives their stock back. The shopper was never told of them. What a store
 * has taken up stays, since it may be paid on delivery; if its shopper orders some of the same goods anew (`replaced_by`),
 * they hear that it is cancelled. If the shopper's payment was declined, the stores hear it.
 */
create function app.cancel_unpaid_orders(checkout uuid, replaced_by jsonb, is_declined boolean) returns void
language plpgsql set search_path = public as $$
declare
  unpaid online_orders;
begin
  for unpaid in select * from app.orders_of_checkout(checkout)
    where payment_status in ('pending', 'failed') and order_status not in ('shipped', 'delivered')
  loop
    perform set_config('app.order_messages_muted',
      case when app.is_taken_up(unpaid) then '' else 'on' end, true);
    perform app.move_order(unpaid.id, case when unpaid.order_status = 'pending' or exists (
        select from online_order_items i join jsonb_to_recordset(replaced_by) wanted (variant_id uuid) using (variant_id)
        where i.order_id = unpaid.id) then 'cancelled' end, case when is_declined then 'failed' end);
  end loop;
  perform set_config('app.order_messages_muted', '', true);
end $$;

/** Ends an unpaid checkout. Unless replaced, it counts as abandoned. One that has ended can still be replaced. */
create function app.release_checkout(
  checkout uuid, replaced_by jsonb default null, is_declined boolean default false
) returns void language plpgsql set search_path = public as $$
declare
  holding uuid[];
begin
  update app.shop_checkouts set status = 'released' where id = checkout and status = 'open';
  if not found then
    perform app.cancel_unpaid_orders(checkout, replaced_by, false) where replaced_by is not null;
    return;
  end if;
  perform app.lock_checkout_orders(array[checkout]);
  holding := array(select id from app.orders_of_checkout(checkout)
    where stock_taken and payment_status in ('pending', 'failed'));
  update stock_reservations r set updated_at = app.now(), status = case when replaced_by is not null then 'released'
    -- The merchant has taken the money in another way.
    when exists (select from app.orders_of_checkout(checkout) o
      where o.store_id = r.store_id and o.payment_status not in ('pending', 'failed')) then 'completed'
    else 'expired' end
  where session_id = checkout::text and status = 'active';
  perform app.cancel_unpaid_orders(checkout, replaced_by, is_declined);
  perform app.count_unpaid_time(checkout, holding);
  update marketplace_order_groups set payment_status = 'failed'
  where id = (select group_id from app.shop_checkouts where id = checkout);
end $$;

/**
 * A marketplace's shoppers can't pay the store, and a day after the first attempt they can't pay for these orders either
 * (`app.is_same_checkout`). What a store has taken up would keep its goods from others for good, so it is cancelled then.
 */
create function app.end_unpaid_orders(checkout uuid) returns void language plpgsql set search_path = public as $$
begin
  perform from app.shop_checkouts where id = checkout and status = 'released' and group_id is not null for update;
  if not found or exists (select from app.checkout_payments where checkout_id = checkout
    having min(created_at) > app.now() - interval '1 day' or max(created_at) > app.now() - interval '29 minutes') then
    return;
  end if;
  perform app.lock_checkout_orders(array[checkout]);
  perform app.release_checkout(id, request -> 'items') from app.shop_checkouts where id = checkout;
end $$;

/** A checkout as its shopper hears of it. Orders that were cancelled or refunded after the payment are no longer confirmed. */
create function app.describe_checkout(checkout uuid) returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object('id', c.id, 'is_paid', c.status = 'paid' and o.list is not null, 'currency', c.currency,
    'amount_minor', round(c.amount * 100), 'email', c.request #>> '{contact,email}', 'orders', o.list)
  from app.shop_checkouts c, lateral (
    select jsonb_agg(jsonb_build_object('id', o.id, 'order_number', o.order_number, 'total_amount', o.total_amount,
      'store_name', (select store_name from stores where id = o.store_id))) as list
    from app.orders_of_checkout(c.id) o where c.status <> 'paid' or app.is_bought(o)) o
  where c.id = checkout
$$;

/** Whether what a shopper ordered and left unpaid is what they order now, so that the same orders can be paid. */
create function app.is_same_checkout(checkout app.shop_checkouts, request jsonb, shopper uuid, amount numeric)
returns boolean language sql stable as $$
  select checkout.request - 'payment_method' = request - 'payment_method' and app.is_payable(checkout)
    and checkout.shopper_id is not distinct from shopper and checkout.amount = amount
    -- Whoever received their goods long ago, and pays the store for them, orders more.
    and (checkout.status = 'open'
      or not exists (select from app.orders_of_checkout(checkout.id) where order_status = 'delivered'))
    -- Each attempt prolongs the hold, and asks the processor about all earlier ones. What has outlasted its hold is being
    -- prepared: ordered anew, it would be sent twice.
    and (select count(*) < 10
        and min(created_at) > app.now() - case checkout.status when 'open' then interval '1 hour' else interval '1 day' end
      from app.checkout_payments where checkout_id = checkout.id)
$$;

/** Orders what was quoted, one order for each store. Muted, as the confirmation is mailed once the payment is in. */
create function app.create_checkout(key uuid, request jsonb, quote jsonb, shopper uuid, address text)
returns app.shop_checkouts language plpgsql set search_path = public as $$
declare
  checkout app.shop_checkouts;
  order_group uuid;
  share record;
  order_key uuid;
begin
  insert into marketplace_order_groups (group_number, customer_name, currency, payment_status)
  select app.new_order_number('GRP'), request #>> '{contact,fullName}', 'KES', 'pending'
  where app.marketplace_flag('storefront.unified_checkout') returning id into order_group;
  insert into app.shop_checkouts (request_key, request, shopper_id, held_for, sender, group_id, amount, currency)
  values (key, request, shopper, shopper, address, order_group, (quote -> 'total')::numeric, 'KES')
  returning * into checkout;

  perform set_config('app.order_messages_muted', 'on', true);
  for share in
    select * from jsonb_array_elements(quote -> 'stores') with ordinality s (figures, position)
    order by figures ->> 'store_id'
  loop
    order_key := app.place_store_order(checkout, share.figures);
    insert into app.checkout_orders (order_id, checkout_id, position, commission, is_announced)
    values (order_key, checkout.id, share.position,
      case when order_group is not null then app.order_commission(order_key) end, false);
  end loop;
  perform set_config('app.order_messages_muted', '', true);
  perform app.enqueue('storefront.close-checkout', jsonb_build_object('checkoutId', checkout.id),
    app.now() + interval '1 day', checkout.id::text);
  return checkout;
end $$;

/** Asks the processor a minute after an attempt to pay, and then less and less often until the checkout expires. */
create function app.look_for_payment(checkout uuid) returns void language sql set search_path = public as $$
  select app.enqueue('storefront.find-payment', jsonb_build_object('checkoutId', checkout),
    app.now() + greatest(waited, interval '1 minute'), checkout::text)
  from (select app.now() - max(created_at) as waited from app.checkout_payments where checkout_id = checkout) p
  where waited < interval '15 minutes' and exists (select from app.shop_checkouts where id = checkout and status = 'open')
$$;

/**
 * Places one order for each store of a cart, or none, and notes the reference under which they may be paid.
 * Sent again under its key it returns the same orders; a changed request replaces those that are unpaid.
 * A signed-in shopper has one cart, so it also replaces what they left unpaid on another device.
 */
create function app.place_checkout(
  key uuid, request jsonb, shopper uuid, payment_reference text, address text default null
) returns jsonb language plpgsql set search_path = public as $$
declare
  checkout app.shop_checkouts;
  quote jsonb;
  refusal text;
  unpaid_checkouts uuid[];
  taken_up jsonb;
begin
  if request ->> 'fulfillment_method' = 'delivery' and (request -> 'delivery_location' ? 'latitude') is not true then
    raise exception 'Please detect or enter your delivery location.';
  end if;
  perform pg_advisory_xact_lock(hashtext('checkout ' || key));
  perform pg_advisory_xact_lock(hashtext('checkouts of ' || shopper));
  unpaid_checkouts := array(select id from app.shop_checkouts c
    -- What another account ordered in this browser stays theirs.
    where (held_for <> shopper) is not true and (status = 'open' and (request_key = key or held_for = shopper)
      -- What a store has taken up outlasts its hold. The same goods with another address are no second order. In a
      -- marketplace none of them are, since nobody can pay the store for the first.
      or status = 'released' and (group_id is not null and (request_key = key or held_for = shopper)
        or request_key = key and c.request -> 'items' = place_checkout.request -> 'items' and app.now() - interval '1 day' <
          (select min(created_at) from app.checkout_payments where checkout_id = c.id)))
    order by id for update);
  select * into checkout from app.shop_checkouts where request_key = key order by created_at desc limit 1;
  if app.is_bought_cart(checkout, request -> 'items') then
    return app.describe_checkout(checkout.id);
  end if;

  quote := app.quote_checkout(request, shopper, key);
  select q ->> 'refusal' into refusal from jsonb_array_elements(quote -> 'stores') q
  where q ->> 'refusal' is not null limit 1;
  if found then raise exception '%', refusal; end if;

  if app.is_same_checkout(checkout, request, shopper, (quote -> 'total')::numeric) then
    update app.shop_checkouts set request = place_checkout.request where id = checkout.id;
  else
    perform app.lock_checkout_orders(unpaid_checkouts,
      array(select (i ->> 'variant_id')::uuid from jsonb_array_elements(request -> 'items') i));
    -- What a store has agreed to be paid for on delivery doesn't lapse because its shopper corrects the address.
    select jsonb_object_agg(o.store_id, o.order_status) into taken_up
    from app.shop_checkouts c, app.orders_of_checkout(c.id) o
    where c.id = any (unpaid_checkouts) and c.group_id is null and c.request -> 'items' = place_checkout.request -> 'items'
      and app.is_taken_up(o);
    -- Each correction writes to the email address and the phone that it names, which may be anybody's.
    if taken_up is not null and 10 < (select count(*) from app.shop_checkouts c
      where (c.request_key = key or c.held_for = shopper) and c.request -> 'items' = place_checkout.request -> 'items'
        and exists (select from app.checkout_payments where checkout_id = c.id and created_at > app.now() - interval '1 day'))
    then
      raise exception 'You have changed this order ten times today. Please contact the store to change it again.';
    end if;
    perform app.release_checkout(id, request -> 'items') from unnest(unpaid_checkouts) id;
    perform app.limit_held_stock(address, request -> 'items');
    perform app.require_paying(address, shopper, request -> 'items');
    checkout := app.create_checkout(key, request, quote, shopper, address);
    perform app.move_order(o.id, taken_up ->> o.store_id::text)
    from app.orders_of_checkout(checkout.id) o where taken_up ? o.store_id::text;
  end if;

  insert into app.checkout_payments (reference, checkout_id, created_at)
  values (payment_reference, checkout.id, app.now());
  update stock_reservations set expires_at = app.now() + interval '30 minutes' where session_id = checkout.id::text;
  perform app.look_for_payment(checkout.id);
  perform app.enqueue('storefront.expire-checkout', jsonb_build_object('checkoutId', checkout.id),
    app.now() + interval '30 minutes', checkout.id::text);
  perform app.apply_checkout_payment(payment_reference, 0, checkout.currency) where checkout.amount = 0;
  return app.describe_checkout(checkout.id);
end $$;

-- == paying ==

/** A shopper's own orders, but for those that lapsed unpaid; also what they bought as a guest under their verified address. */
create function app.shopper_orders(shopper uuid) returns setof online_orders
language sql stable set search_path = public as $$
  select * from online_orders where environment = 'production' and id in (
    select l.order_id from app.shop_checkouts c join app.checkout_orders l on l.checkout_id = c.id
    join online_orders o on o.id = l.order_id
    where c.shopper_id = shopper and (c.status <> 'released' or o.order_status <> 'cancelled' or o.paid_at is not null)
    union
    select o.id from marketplace_customers m join online_orders o on o.customer_id in (m.id, m.user_id)
    where m.id = shopper
    union
    select o.id from marketplace_customers m join online_orders o on lower(o.customer_email) = lower(m.email)
    join app.checkout_orders l on l.order_id = o.id
    where m.id = shopper and m.verified_email and o.paid_at is not null)
$$;

create function app.count_shopper_orders(shopper uuid) returns void language sql set search_path = public as $$
  update marketplace_customers
  set (total_orders, total_spent, lifetime_value, average_order_value, last_order_date) = (
    select count(*), coalesce(sum(total_amount), 0), coalesce(sum(total_amount), 0),
      coalesce(round(avg(total_amount), 2), 0), max(created_at)
    from app.shopper_orders(shopper)
    where app.is_paid(payment_status, paid_at) or payment_status = 'refunded'), updated_at = now()
  where id = shopper
$$;

/** What a checkout holds is sold. What its shopper left unpaid before and has bought now is no longer abandoned. */
create function app.complete_reservations(checkout app.shop_checkouts) returns void
language sql set search_path = public as $$
  update stock_reservations set status = 'completed', updated_at = app.now() where session_id = checkout.id::text;
  update stock_reservations r set status = 'released' where status = 'expired'
    and (customer_id = checkout.shopper_id
      or session_id in (select id::text from app.shop_checkouts where request_key = checkout.request_key))
    and exists (select from stock_reservations where session_id = checkout.id::text and variant_id = r.variant_id);
$$;

/** The address of a shopper's first order starts their address book. */
create function app.add_first_address(shopper uuid, contact jsonb) returns void language sql set search_path = public as $$
  insert into marketplace_customer_addresses (
    customer_id, full_name, phone, address_line1, city, postal_code, country, label, is_default, is_billing)
  select shopper, contact ->> 'fullName', contact ->> 'phone', contact ->> 'address', contact ->> 'city',
    nullif(contact ->> 'postalCode', ''), contact ->> 'country', 'Home', true, true
  where shopper is not null and contact ->> 'address' <> ''
    and not exists (select from marketplace_customer_addresses where customer_id = shopper)
$$;

/** Most have closed the page by then, and would wait for their goods or look for their money. */
create function app.tell_of_returned_payment(checkout app.shop_checkouts, amount text) returns void
language sql set search_path = public as $$
  select app.queue_mail(jsonb_build_object('to', checkout.request #>> '{contact,email}', 'replyTo', 'support',
    'subject', format('Your payment of %s is being refunded', amount),
    'text', jsonb_build_array(
      concat_ws(' ', 'Hello', nullif(trim(checkout.request #>> '{contact,fullName}'), '')) || ',',
      format(case when checkout.status = 'paid' or bool_and(app.is_bought(o))
        then 'Your purchase (%s) was paid for already, so this second payment of %s is being refunded, the way you paid.'
        else 'Your order (%s) had expired or changed, or the amount did not match, so nothing was bought with your payment of %s. It is being refunded, the way you paid.'
        end, string_agg(order_number, ', ' order by order_number), amount))))
  from app.orders_of_checkout(checkout.id) o
$$;

/**
 * Takes in what the processor says was paid under a reference, once. Money that buys nothing (too late, twice, or
 * not the sum of the orders) is sent back. Returns the payment's status.
 */
create function app.apply_checkout_payment(
  paid_reference text, paid_minor numeric, paid_currency text, paid_moment timestamptz default null
) returns text language plpgsql set search_path = public as $$
declare
  checkout app.shop_checkouts;
  outcome text;
  o online_orders;
begin
  select * into checkout from app.shop_checkouts
  where id = (select checkout_id from app.checkout_payments where reference = paid_reference) for update;
  if not found then raise exception 'Payment not found' using errcode = 'P0002'; end if;
  select status into outcome from app.checkout_payments where reference = paid_reference;
  if outcome <> 'open' then return outcome; end if;
  perform from online_orders where id in (select id from app.orders_of_checkout(checkout.id))
  order by id for no key update;

  if (app.is_payable(checkout, paid_moment) and paid_minor = round(checkout.amount * 100)
    and upper(paid_currency) = checkout.currency) is not true then
    update app.checkout_payments set status = 'refund_due' where reference = paid_reference;
    perform app.enqueue('storefront.refund-payment', jsonb_build_object('reference', paid_reference));
    -- Else a store that marked its order as paid for this would ship it unpaid. What came back is settled.
    for o in select * from app.orders_of_checkout(checkout.id) order by store_id loop
      perform app.move_order(o.id, null, 'failed')
      where checkout.status <> 'paid' and o.payment_status = 'paid' and app.is_marked_for(o, paid_moment)
        and not exists (select from returns where online_order_id = o.id and status = 'processed');
    end loop;
    -- The shopper may show the store that they have paid.
    update online_orders set notes = concat_ws(E'\n', nullif(notes, ''), format(
      'An online payment of %s could not be accepted, and goes back to the customer.',
      app.amount_text(upper(paid_currency), paid_minor / 100)))
    where checkout.status <> 'paid'
      and id in (select id from app.orders_of_checkout(checkout.id) unpaid where not app.is_bought(unpaid));
    perform app.tell_of_returned_payment(checkout, app.amount_text(upper(paid_currency), paid_minor / 100));
    return 'refund_due';
  end if;

  update app.checkout_payments set status = 'applied' where reference = paid_reference;
  update app.shop_checkouts set status = 'paid' where id = checkout.id;
  perform app.complete_reservations(checkout);
  update marketplace_order_groups set payment_status = 'paid' where id = checkout.group_id;
  for o in select * from app.orders_of_checkout(checkout.id) order by store_id loop
    update online_orders set payment_reference = paid_reference, paid_to_platform = true,
      payment_method = checkout.request ->> 'payment_method' where id = o.id;
    -- What the merchant has sent already was their own money, which the platform then owes them.
    update refunds set by_platform = true, provider = 'paystack', reference = paid_reference
    where sent_at is null
      and (online_order_id = o.id or return_id in (select id from returns where online_order_id = o.id));
    -- One mail, not a second for the change of status.
    perform set_config('app.order_messages_muted', 'on', true);
    o := app.move_order(o.id, case when o.order_status = 'pending' and o.payment_status <> 'refunded' then 'confirmed' end,
      case when o.payment_status in ('pending', 'failed') then 'paid' end);
    perform set_config('app.order_messages_muted', '', true);
    perform app.queue_order_message(o, 'order_confirmation') where app.is_bought(o);
    perform app.split_order(o) where checkout.group_id is not null;
    perform app.move_order(o.id, null, 'refunded') where o.order_status = 'cancelled';
  end loop;

  perform app.count_shopper_orders(checkout.shopper_id);
  perform app.add_first_address(checkout.shopper_id, checkout.request -> 'contact');
  return 'applied';
end $$;

-- == reading ==

/** Refuses a shopper profile that isn't the caller's; null means the caller's own. */
create function app.own_shopper(profile uuid) returns uuid language plpgsql stable set search_path = public as $$
declare
  own uuid := (select id from marketplace_customers where user_id = app.user_id());
begin
  if profile is distinct from own and profile is not null then
    perform app.refuse('These orders belong to another shopper.');
  end if;
  return own;
end $$;

/** An order as its shopper sees it. */
create function app.shopper_order(o online_orders) returns jsonb language sql stable set search_path = public as $$
  select to_jsonb(order_view) from (
    select o.id, o.store_id, o.order_number, o.order_status, o.payment_status,
      coalesce(app.is_paid(o.payment_status, o.paid_at), false) as is_paid,
      o.order_status = 'pending' and o.payment_status = 'pending'
        and exists (select from app.checkout_orders where order_id = o.id) as awaits_payment,
      o.payment_method, o.payment_reference,
      o.customer_name, o.customer_email, o.customer_phone, o.billing_address, o.shipping_address, o.fulfillment_method,
      o.subtotal, o.tax_amount, o.shipping_amount, o.small_order_fee, o.discount_amount, o.total_amount,
      refund.refunded_amount, refund.refund_to_send,
      o.tracking_number, o.carrier, o.estimated_delivery, o.shipped_at,
      case when o.fulfillment_method = 'pickup' then app.pickup_of(s) end as pickup,
      o.delivered_at, exists (select from product_reviews where order_id = o.id) as is_reviewed, o.created_at,
      s.store_name, s.store_code, s.logo_url, (select is_suspended from app.merchant_stores where id = s.id) as is_store_closed,
      (select coalesce(jsonb_agg(i order by i.product_name), '[]') from (
        select id, product_id, variant_id, product_name, product_sku, product_options, quantity, unit_price,
          total_price, (select name from product_variants v where v.id = variant_id) as variant_name,
          case when coming_back.is_possible then quantity - (app.claimed(id)).units else 0 end as returnable_quantity
        from online_order_items where order_id = o.id) i) as items,
      case when coming_back.is_possible then app.last_return_day(o.store_id, app.return_window_start(o)) end as last_return_day,
      (select coalesce(jsonb_agg(r order by r.return_number), '[]') from (
        select id, return_number, return_type, status, case when refund_method = 'store_credit' then refund_amount end as store_credit,
          (select string_agg(format('%s × %s', trim_scale(quantity_returned), product_name), ', ' order by product_name)
            from return_items where return_id = returns.id and quantity_returned > 0
              and (item_status is distinct from 'rejected' or returns.status = 'cancelled')) as goods
        from returns where online_order_id = o.id and environment = 'production') r) as returns,
      (select coalesce(jsonb_agg(n order by n.created_at desc), '[]') from (
        select id, body, created_at from order_status_notes
        where order_id = o.id and environment = 'production' and is_customer_visible) n) as store_notes
    from stores s, lateral (
      select coalesce(sum(amount), 0) as refunded_amount,
        coalesce(sum(amount) filter (where sent_at is null), 0) as refund_to_send
      from refunds
      where online_order_id = o.id or return_id = any (array(select id from returns where online_order_id = o.id))) refund,
      lateral (select app.takes_return_requests(o) as is_possible) coming_back
    where s.id = o.store_id) order_view
$$;

/** The same for whoever has its mailed link, which may have been passed on: without the shopper's name, phone and the like. */
create function app.order_behind_link(order_key uuid) returns jsonb language sql stable set search_path = public as $$
  select app.shopper_order(o) - '{customer_name,customer_email,customer_phone,billing_address,payment_reference}'::text[]
    || jsonb_build_object('shipping_address', (
      select jsonb_object_agg(key, value)
      from jsonb_each(case when jsonb_typeof(o.shipping_address) = 'object' then o.shipping_address end)
      where key in ('address', 'address_line1', 'line1', 'street', 'city')))
  from online_orders o where o.id = order_key and o.environment = 'production'
$$;

/** The caller's orders, newest first. With the filter `email`, those placed under their verified address. */
create function get_shopper_orders(p_customer_id uuid default null, p_filters jsonb default '{}') returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  shopper uuid := app.own_shopper(p_customer_id);
  mailbox text := (select lower(email) from marketplace_customers
    where id = shopper and verified_email and lower(email) = lower(p_filters ->> 'email'));
begin
  return (
    select coalesce(jsonb_agg(app.shopper_order(page) order by page.created_at desc), '[]') from (
      select o.*
      from (
        select * from app.shopper_orders(shopper) where not p_filters ? 'email'
        union all
        select * from online_orders
        where mailbox is not null and lower(customer_email) = mailbox and environment = 'production'
      ) o
      where coalesce(o.order_status = p_filters ->> 'status', true)
        and coalesce(o.payment_status = p_filters ->> 'payment_status', true)
        and coalesce(o.order_number = p_filters ->> 'orderNumber', true)
        and coalesce(o.store_id = (p_filters ->> 'storeId')::uuid, true)
        and coalesce(o.created_at >= (p_filters ->> 'startDate')::timestamptz, true)
        and coalesce(o.created_at <= (p_filters ->> 'endDate')::timestamptz, true)
      order by o.created_at desc, o.id
      limit least(coalesce((p_filters ->> 'limit')::integer, 50), 10000)
      offset coalesce((p_filters ->> 'offset')::integer, 0)) page);
end $$;
comment on function get_shopper_orders is '{{ id: string; store_id: string; order_number: string; order_status: string; payment_status: string; is_paid: boolean; awaits_payment: boolean; payment_method: string | null; payment_reference: string | null; customer_name: string | null; customer_email: string | null; customer_phone: string | null; billing_address: Record<string, string | number | null> | null; shipping_address: Record<string, string | number | null> | null; fulfillment_method: string | null; subtotal: number; tax_amount: number; shipping_amount: number; small_order_fee: number | null; discount_amount: number; total_amount: number; refunded_amount: number; refund_to_send: number; tracking_number: string | null; carrier: string | null; estimated_delivery: string | null; pickup: { address: string | null; hours: string | null; phone: string | null } | null; shipped_at: string | null; delivered_at: string | null; is_reviewed: boolean; created_at: string; store_name: string; store_code: string; logo_url: string | null; is_store_closed: boolean; items: { id: string; product_id: string | null; variant_id: string | null; product_name: string; product_sku: string | null; product_options: Record<string, string> | null; quantity: number; unit_price: number; total_price: number; variant_name: string | null; returnable_quantity: number }[]; last_return_day: string | null; returns: { id: string; return_number: string; return_type: string; status: string; store_credit: number | null; goods: string | null }[]; store_notes: { id: string; body: string; created_at: string }[] }[]}';
select app.callable('get_shopper_orders');

create function get_shopper_order_stats(p_customer_id uuid) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('total_orders', count(*), 'total_spent', coalesce(sum(total_amount), 0),
    'pending_orders', count(*) filter (where order_status = 'pending'),
    'completed_orders', count(*) filter (where order_status = 'delivered'),
    'cancelled_orders', count(*) filter (where order_status = 'cancelled'))
  from app.shopper_orders(app.own_shopper(p_customer_id))
$$;
comment on function get_shopper_order_stats is '{{ total_orders: number; total_spent: number; pending_orders: number; completed_orders: number; cancelled_orders: number }}';
select app.callable('get_shopper_order_stats');

create function recalculate_shopper_stats(p_customer_id uuid) returns void
language sql security definer set search_path = public as $$
  select app.count_shopper_orders(app.own_shopper(p_customer_id))
$$;
select app.callable('recalculate_shopper_stats');

/** Revenue is that of the paid orders that weren't cancelled. */
create function get_store_order_stats(
  p_store_id uuid, p_start_date timestamptz default null, p_end_date timestamptz default null
) returns jsonb language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_ecommerce');
  return (
    select jsonb_build_object('total_orders', count(*), 'total_revenue', coalesce(sum(revenue), 0),
      'pending_orders', count(*) filter (where order_status = 'pending'),
      'processing_orders', count(*) filter (where order_status = 'processing'),
      'completed_orders', count(*) filter (where order_status = 'delivered'),
      'cancelled_orders', count(*) filter (where order_status = 'cancelled'),
      'average_order_value', coalesce(round(avg(revenue), 2), 0))
    from online_orders, lateral (
      select case when app.is_paid(payment_status, paid_at) and order_status <> 'cancelled'
        then total_amount end as revenue) r
    where store_id = p_store_id and environment = 'production'
      and created_at between coalesce(p_start_date, '-infinity') and coalesce(p_end_date, 'infinity'));
end $$;
comment on function get_store_order_stats is '{{ total_orders: number; total_revenue: number; pending_orders: number; processing_orders: number; completed_orders: number; cancelled_orders: number; average_order_value: number }}';
select app.callable('get_store_order_stats');
