create table shopping_carts (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  customer_id uuid,
  product_id uuid not null,
  -- Null stands for the product's default variant.
  variant_id uuid,
  -- The idempotency key of the guest's entry that was last moved into this line.
  moved_key text,
  session_id text not null,
  quantity integer not null,
  total_price numeric not null,
  unit_price numeric not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table wishlists (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  customer_id uuid not null,
  product_id uuid not null,
  -- The size that was looked at; null stands for the product's default variant.
  variant_id uuid,
  created_at timestamptz not null default now(),
  constraint wishlists_customer_id_store_id_product_id_environment_key unique (customer_id, store_id, product_id, environment)
);

-- The carts whose abandonment has been announced.
create table cart_abandoned_emitted (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  session_id text not null,
  unique (store_id, session_id)
);

-- == keys and policies ==

alter table cart_abandoned_emitted add constraint cart_abandoned_emitted_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table shopping_carts add constraint shopping_carts_customer_id_fkey foreign key (customer_id) references marketplace_customers (id);
alter table shopping_carts add constraint shopping_carts_product_id_fkey foreign key (product_id) references products (id);
alter table shopping_carts add constraint shopping_carts_variant_id_fkey foreign key (store_id, variant_id)
  references product_variants (store_id, id) on delete cascade;
alter table shopping_carts add constraint shopping_carts_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table wishlists add constraint wishlists_customer_id_fkey foreign key (customer_id) references marketplace_customers (id);
alter table wishlists add constraint wishlists_product_id_fkey foreign key (product_id) references products (id);
alter table wishlists add constraint wishlists_variant_id_fkey foreign key (store_id, variant_id)
  references product_variants (store_id, id) on delete set null (variant_id);
alter table wishlists add constraint wishlists_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on shopping_carts (store_id, created_at desc);
create index on shopping_carts (customer_id);
create index on shopping_carts (product_id);
create index on shopping_carts (variant_id);
create index on wishlists (store_id, created_at desc);
create index on wishlists (product_id);
create index on wishlists (variant_id);
create index on shopping_carts (store_id, session_id);

select app.members('shopping_carts', '{view_sourcing,view_ecommerce}', '{manage_ecommerce}', rights => 'delete');
select app.members('wishlists', '{view_sourcing,view_ecommerce}', '{manage_ecommerce}', rights => 'delete');

-- == procedures ==

/** Runs at commit and emits the whole cart once, however many of its lines were written. */
create function app.emit_cart() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  line shopping_carts := case when tg_op = 'DELETE' then old else new end;
  cart text := md5(line.store_id || line.session_id);
  emitted_carts text := coalesce(current_setting('app.emitted_carts', true), '');
begin
  -- The lines of a deleted store go with it.
  if strpos(emitted_carts, cart) > 0 or not exists (select from stores where id = line.store_id) then return null; end if;
  perform set_config('app.emitted_carts', emitted_carts || cart, true);
  perform app.emit(line.store_id,
    case when tg_op = 'INSERT' and bool_and(c.created_at = line.created_at) then 'cart.created' else 'cart.updated' end,
    jsonb_build_object('session_id', line.session_id, 'customer_id', line.customer_id,
      'total_value', coalesce(sum(c.total_price), 0), 'item_count', coalesce(sum(c.quantity), 0),
      'items', coalesce(jsonb_agg(jsonb_build_object(
        'product_id', c.product_id, 'quantity', c.quantity, 'total_price', c.total_price)), '[]')))
  from shopping_carts c
  where c.store_id = line.store_id and c.session_id = line.session_id and c.environment = 'production';
  return null;
end $$;
create constraint trigger emit_added after insert on shopping_carts initially deferred for each row
  when (new.environment = 'production' and app.has_consumer(new.store_id, 'cart.created', 'cart.updated'))
  execute function app.emit_cart();
create constraint trigger emit_changed after update on shopping_carts initially deferred for each row
  when (new.environment = 'production' and new.quantity <> old.quantity
    and app.has_consumer(new.store_id, 'cart.updated'))
  execute function app.emit_cart();
create constraint trigger emit_removed after delete on shopping_carts initially deferred for each row
  when (old.environment = 'production' and app.has_consumer(old.store_id, 'cart.updated'))
  execute function app.emit_cart();

/**
 * Has paid for a cart's line without the shop's page hearing of it, say on a phone after the payment window had closed, or
 * to the store itself.
 */
create function app.unheard_checkouts(line shopping_carts) returns setof app.shop_checkouts language sql stable as $$
  select k.* from app.shop_checkouts k
  where k.shopper_id = line.customer_id and k.created_at >= line.created_at and exists (
      select from jsonb_array_elements(k.request -> 'items') item where (item ->> 'variant_id')::uuid = line.variant_id)
    and (k.status = 'paid' or exists (
      select from app.orders_of_checkout(k.id) o join online_order_items i on i.order_id = o.id
      where app.is_bought(o) and i.variant_id = line.variant_id))
$$;

/** Announces up to `most` carts that have been idle for a day, each once. Returns how many. */
create function app.emit_abandoned_carts(most integer) returns integer
language plpgsql set search_path = public as $$
declare
  cart record;
  mailbox text;
  cart_count integer := 0;
begin
  delete from shopping_carts c
  where c.updated_at <= app.now() - interval '24 hours'
    and exists (select from app.unheard_checkouts(c) where created_at >= c.updated_at);
  -- A session that was emptied starts a new cart.
  delete from cart_abandoned_emitted e
  where not exists (select from shopping_carts c where c.store_id = e.store_id and c.session_id = e.session_id);
  for cart in
    select c.store_id, c.session_id, (array_agg(c.customer_id order by c.updated_at desc))[1] as customer_id,
      sum(c.total_price) as total_value, sum(c.quantity) as item_count, max(c.updated_at) as last_activity,
      jsonb_agg(jsonb_build_object('product_id', c.product_id, 'quantity', c.quantity, 'total_price', c.total_price))
        as items
    from shopping_carts c
    where c.environment = 'production' and not exists (
      select from cart_abandoned_emitted e where e.store_id = c.store_id and e.session_id = c.session_id)
    group by c.store_id, c.session_id having max(c.updated_at) <= app.now() - interval '24 hours'
    limit most
  loop
    insert into cart_abandoned_emitted (store_id, session_id) values (cart.store_id, cart.session_id)
    on conflict do nothing;
    continue when not found;
    -- Nobody is to be reminded of goods that a suspended store can't sell.
    continue when not (select is_active from stores where id = cart.store_id);
    mailbox := (select m.email from marketplace_customers m where m.id = cart.customer_id);
    -- Has bought it without signing in.
    continue when exists (
      select from online_orders o join online_order_items i on i.order_id = o.id
      join shopping_carts c on c.store_id = o.store_id and c.session_id = cart.session_id and c.variant_id = i.variant_id
      where o.store_id = cart.store_id and o.created_at >= cart.last_activity and lower(o.customer_email) = lower(mailbox)
        and app.is_bought(o));
    perform app.emit(cart.store_id, 'cart.abandoned',
      to_jsonb(cart) - 'store_id' || jsonb_build_object('customer_email', mailbox));
    cart_count := cart_count + 1;
  end loop;
  return cart_count;
end $$;

-- Staff may not read shoppers' accounts, so these lists add the names.

create function list_cart_lines(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_sourcing', 'view_ecommerce');
  return (select coalesce(jsonb_agg(line), '[]') from (
    select c.id, c.session_id, c.customer_id, c.quantity, c.total_price, c.updated_at,
      m.full_name as customer_name, m.email as customer_email, coalesce(p.name, 'Unknown Product') as product_name
    from shopping_carts c
    left join marketplace_customers m on m.id = c.customer_id
    left join products p on p.id = c.product_id and p.store_id = c.store_id
    where c.store_id = p_store_id and c.environment = 'production' order by c.updated_at desc limit 10000) line);
end $$;
comment on function list_cart_lines is '{{ id: string; session_id: string; customer_id: string | null;
  quantity: number; total_price: number; updated_at: string; customer_name: string | null;
  customer_email: string | null; product_name: string }[]}';

create function list_wishlist_entries(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_sourcing', 'view_ecommerce');
  return (select coalesce(jsonb_agg(entry), '[]') from (
    select w.id, w.customer_id, w.created_at, m.full_name as customer_name, m.email as customer_email,
      coalesce(p.name, 'Unknown Product') as product_name, p.online_price as product_price
    from wishlists w
    left join marketplace_customers m on m.id = w.customer_id
    left join products p on p.id = w.product_id and p.store_id = w.store_id
    where w.store_id = p_store_id and w.environment = 'production' order by w.created_at desc limit 10000) entry);
end $$;
comment on function list_wishlist_entries is '{{ id: string; customer_id: string; created_at: string;
  customer_name: string | null; customer_email: string | null; product_name: string;
  product_price: number | null }[]}';

create function list_abandoned_checkouts(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_sourcing', 'view_ecommerce');
  return (select coalesce(jsonb_agg(checkout), '[]') from (
    select r.id, r.variant_id, r.quantity, r.customer_id, r.session_id, r.expires_at, r.created_at, r.updated_at,
      m.full_name as customer_name, m.email as customer_email,
      coalesce(nullif(v.name, ''), p.name, 'Unknown Product') as product_name
    from stock_reservations r
    left join marketplace_customers m on m.id = r.customer_id
    left join product_variants v on v.id = r.variant_id
    left join products p on p.id = v.product_id
    where r.store_id = p_store_id and r.environment = 'production' and r.status = 'expired'
    order by r.updated_at desc limit 500) checkout);
end $$;
comment on function list_abandoned_checkouts is '{{ id: string; variant_id: string; quantity: number;
  customer_id: string | null; session_id: string | null; expires_at: string; created_at: string; updated_at: string;
  customer_name: string | null; customer_email: string | null; product_name: string }[]}';

/** A store's carts, one for each session. One is abandoned once none of its lines has changed for 24 hours. */
create function app.open_carts(store uuid)
returns table (opened timestamptz, value numeric, is_abandoned boolean) language sql stable set search_path = public as $$
  select min(created_at), sum(total_price), max(updated_at) <= now() - interval '24 hours'
  from shopping_carts where store_id = store and environment = 'production' group by session_id
$$;

/** Carts and checkouts are counted as the lists show them: one for each shopper. `p_today` is the device's midnight. */
create function get_shopping_summary(p_store_id uuid, p_today timestamptz) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_sourcing', 'view_ecommerce');
  return (
    with lines as (select * from shopping_carts where store_id = p_store_id and environment = 'production'),
    wishes as (select * from wishlists where store_id = p_store_id and environment = 'production'),
    checkouts as (
      select max(updated_at) as left_at from stock_reservations
      where store_id = p_store_id and environment = 'production' and status = 'expired'
      group by coalesce(customer_id::text, session_id, id::text)),
    top as (
      select product_id, coalesce((select name from products where id = product_id), 'Unknown Product') as product_name,
        count(carted) as cart_count, count(wished) as wishlist_count, sum(units) as total_quantity
      from (
        select product_id, updated_at as carted, null::timestamptz as wished, greatest(quantity, 1) as units from lines
        union all select product_id, null, created_at, 0 from wishes) interest
      group by 1 order by count(*) desc, max(carted) desc nulls last, max(wished) desc limit 5)
    select to_jsonb(c) || to_jsonb(w) || to_jsonb(r)
      || jsonb_build_object('topProducts', (select coalesce(jsonb_agg(top), '[]') from top))
    from (
      select count(*) as "totalCarts", coalesce(sum(value), 0) as "totalCartValue",
        coalesce(avg(value), 0) as "averageCartValue", (select count(distinct customer_id) from lines) as "uniqueCustomers",
        count(*) filter (where is_abandoned) as "abandonedCarts",
        count(*) filter (where not is_abandoned) as "activeCarts", count(*) filter (where opened >= p_today) as "newCarts"
      from app.open_carts(p_store_id)) c,
      (select count(*) as "totalWishlists", count(*) filter (where created_at >= p_today) as "newWishlists"
       from wishes) w,
      (select count(*) as "abandonedCheckouts", count(*) filter (where left_at >= p_today) as "abandonedCheckoutsToday"
       from checkouts) r);
end $$;
comment on function get_shopping_summary is '{{ totalCarts: number; totalCartValue: number; averageCartValue: number;
  uniqueCustomers: number; abandonedCarts: number; activeCarts: number; newCarts: number; totalWishlists: number; newWishlists: number; abandonedCheckouts: number;
  abandonedCheckoutsToday: number; topProducts: { product_id: string; product_name: string; cart_count: number;
  wishlist_count: number; total_quantity: number }[] }}';

/** All open carts, and the reservations and paid orders of 14 days; the series is by the store's days. */
create function get_shopping_conversion(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  since timestamptz := now() - interval '336 hours';
  zone text := app.store_time_zone(p_store_id);
begin
  perform app.require(p_store_id, 'view_sourcing', 'view_ecommerce');
  return (
    with carts as materialized (select * from app.open_carts(p_store_id)),
    reservations as (
      select coalesce(customer_id::text, session_id, id::text) as shopper, status, updated_at from stock_reservations
      where store_id = p_store_id and environment = 'production' and created_at >= since),
    paid_orders as (
      select total_amount, created_at from online_orders
      where store_id = p_store_id and environment = 'production' and created_at >= since
        and app.is_paid(payment_status, paid_at)),
    daily as (
      select d.date, count(*) filter (where kind = 'cart') as "newCarts",
        count(*) filter (where kind = 'checkout') as "abandonedCheckouts",
        count(*) filter (where kind = 'order') as "paidOrders"
      from (select (now() at time zone zone)::date - back as date from generate_series(0, 13) back) d
      left join (
        select 'cart' as kind, opened as at from carts
        union all select 'checkout', updated_at from reservations where status = 'expired'
        union all select 'order', created_at from paid_orders) e on (e.at at time zone zone)::date = d.date
      group by 1)
    select jsonb_build_object(
      'funnel', jsonb_build_object('cartSessions', c.total, 'checkoutsReserved', r.total, 'paidOrders', o.total),
      'cartAbandonmentRate', coalesce(round(100.0 * c.idle / nullif(c.total, 0), 1), 0),
      'checkoutAbandonmentRate', coalesce(round(100.0 * r.expired / nullif(r.total, 0), 1), 0),
      'cartToOrderRate', coalesce(round(100.0 * o.total / nullif(c.total, 0), 1), 0),
      'recoverableCartValue', coalesce(c.recoverable, 0), 'paidRevenue', coalesce(o.revenue, 0),
      'daily', (select jsonb_agg(daily order by date) from daily))
    from (
      select count(*) as total, count(*) filter (where is_abandoned) as idle,
        sum(value) filter (where is_abandoned) as recoverable from carts) c,
      (select count(distinct shopper) as total, count(distinct shopper) filter (where status = 'expired') as expired
       from reservations) r,
      (select count(*) as total, sum(total_amount) as revenue from paid_orders) o);
end $$;
comment on function get_shopping_conversion is '{{
  funnel: { cartSessions: number; checkoutsReserved: number; paidOrders: number }; cartAbandonmentRate: number;
  checkoutAbandonmentRate: number; cartToOrderRate: number; recoverableCartValue: number; paidRevenue: number;
  daily: { date: string; newCarts: number; abandonedCheckouts: number; paidOrders: number }[] }}';

select app.callable(name) from unnest(array['list_cart_lines', 'list_wishlist_entries', 'list_abandoned_checkouts',
  'get_shopping_summary', 'get_shopping_conversion']) name;
