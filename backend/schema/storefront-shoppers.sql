-- A shopper's own data on the storefront: profile, addresses, cart, wishlist and reviews.

create table marketplace_customers (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  user_id uuid not null,
  email text not null,
  full_name text not null,
  phone text,
  avatar_url text,
  verified_email boolean default false,
  last_login_at timestamptz,
  total_orders integer not null default 0,
  total_spent numeric not null default 0,
  lifetime_value numeric not null default 0,
  average_order_value numeric not null default 0,
  last_order_date timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  constraint marketplace_customers_user_id_key unique (user_id)
);

create table marketplace_customer_addresses (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  customer_id uuid not null,
  full_name text,
  phone text,
  address_line1 text,
  address_line2 text,
  city text,
  state_province text,
  postal_code text,
  country text default 'Kenya',
  label text,
  is_default boolean not null default false,
  is_billing boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);

-- == keys and policies ==

alter table marketplace_customers add constraint marketplace_customers_contact_check
  check (length(full_name) between 1 and 200 and length(phone) <= 50 and length(avatar_url) <= 2000);
alter table marketplace_customers add constraint marketplace_customers_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table marketplace_customer_addresses add constraint marketplace_customer_addresses_customer_id_fkey foreign key (customer_id) references marketplace_customers (id);
alter table marketplace_customer_addresses add constraint marketplace_customer_addresses_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on marketplace_customers (store_id, created_at desc);
create index on marketplace_customer_addresses (store_id, created_at desc);
create index on marketplace_customer_addresses (customer_id);

-- Pricing rules and store customers are matched by the verified email address, so clients can't set either column.
select app.person('marketplace_customers', rights => 'select, update');
select app.settable('marketplace_customers', 'full_name', 'phone', 'avatar_url');
select app.touched('marketplace_customers', 'marketplace_customer_addresses');

alter table marketplace_customer_addresses enable row level security;
grant select, delete on marketplace_customer_addresses to authenticated;
create policy "shoppers own" on marketplace_customer_addresses to authenticated
  using (customer_id = (select m.id from marketplace_customers m where m.user_id = (select app.user_id())));

-- == procedures ==

/** The caller's profile id; null for a visitor, or before the first sign-in on the storefront. */
create function app.own_shopper_id() returns uuid language sql stable security definer set search_path = public as $$
  select id from marketplace_customers where user_id = app.user_id()
$$;

/** The caller's profile, created on first use. Its row lock serialises the shopper's writes. */
create function app.lock_shopper() returns marketplace_customers language plpgsql set search_path = public as $$
declare
  shopper marketplace_customers;
begin
  insert into marketplace_customers (user_id, email, full_name, phone, avatar_url, verified_email, last_login_at)
  select u.id, u.email,
    left(coalesce(nullif(trim(a.metadata ->> 'full_name'), ''), nullif(split_part(u.email, '@', 1), ''), 'Customer'), 200),
    left(a.metadata ->> 'phone', 50), left(a.metadata ->> 'avatar_url', 2000), a.confirmed_at is not null, now()
  from users u join auth.accounts a on a.id = u.id
  where u.id = app.user_id() and app.own_shopper_id() is null
  on conflict (user_id) do nothing;
  select * into shopper from marketplace_customers where user_id = app.user_id() for no key update;
  if not found then perform app.refuse('Not authenticated'); end if;
  return shopper;
end $$;

create function get_or_create_shopper_profile() returns marketplace_customers
language plpgsql security definer set search_path = public as $$
declare
  shopper marketplace_customers := app.lock_shopper();
begin
  update marketplace_customers m set last_login_at = now(), verified_email = m.verified_email or exists (
    select from auth.accounts a join users u on u.id = a.id
    where a.id = m.user_id and a.confirmed_at is not null and lower(u.email) = lower(m.email))
  where m.id = shopper.id returning * into shopper;
  return shopper;
end $$;

/**
 * Adds an address, or changes the given fields of one. A new default takes the flag from the others. A new address gets
 * `p_new_id`: sent again, it changes the address that the first call made.
 */
create function save_shopper_address(
  p_address jsonb, p_address_id uuid default null, p_new_id uuid default gen_random_uuid()
) returns marketplace_customer_addresses language plpgsql security definer set search_path = public as $$
declare
  shopper uuid := (app.lock_shopper()).id;
  address marketplace_customer_addresses;
begin
  if length(p_address::text) > 4000 then raise exception 'The address is too long.'; end if;
  p_address_id := coalesce(p_address_id,
    (select id from marketplace_customer_addresses where id = p_new_id and customer_id = shopper));
  if p_address_id is null then
    if (select count(*) from marketplace_customer_addresses where customer_id = shopper) >= 50 then
      raise exception 'You can save up to 50 addresses.';
    end if;
    insert into marketplace_customer_addresses (id, customer_id) values (coalesce(p_new_id, gen_random_uuid()), shopper)
    returning id into p_address_id;
  end if;
  select * into address from marketplace_customer_addresses where id = p_address_id and customer_id = shopper;
  if not found then raise exception 'Address not found' using errcode = 'P0002'; end if;

  address := jsonb_populate_record(address, p_address);
  update marketplace_customer_addresses set is_default = false
  where customer_id = shopper and is_default and address.is_default;
  update marketplace_customer_addresses set full_name = address.full_name, phone = address.phone,
    address_line1 = address.address_line1, address_line2 = address.address_line2, city = address.city,
    state_province = address.state_province, postal_code = address.postal_code, country = address.country,
    label = address.label, is_default = address.is_default, is_billing = address.is_billing
  where id = p_address_id returning * into address;
  return address;
end $$;

/**
 * The catalogue row of each wanted product that is on sale, at the caller's price. The arrays run in parallel;
 * a null variant means the default one. `place` is the position in them. The stock includes what the caller's own
 * unpaid orders hold, a guest's by their checkout's idempotency key.
 */
create function app.offers(product_ids uuid[], variant_ids uuid[], key uuid default null)
returns table (place bigint, offer jsonb) language sql stable set search_path = public as $$
  with listings as materialized (
    select distinct on (w.place) w.place, v.store_id, v.product_id, v.variant_id, v.online_price, app.in_brief(v) as offer
    from unnest(product_ids, variant_ids) with ordinality w (product_id, variant_id, place)
    join marketplace_products_view v on v.product_id = w.product_id and v.product_id = any (product_ids)
      and v.variant_id = coalesce(w.variant_id, v.variant_id) and app.is_priced_in_kes(v.store_id)
    order by w.place, v.is_default_variant desc, v.variant_name, v.variant_id
  ), prices as materialized (
    select p.variant_id, p.price
    from (select store_id, array_agg(product_id) as ids from listings group by store_id) s,
      app.storefront_prices(s.store_id, s.ids, app.own_shopper_id(), 'KES') p
  )
  select l.place, l.offer || jsonb_build_object(
    'final_price', p.price, 'discount_percentage', round((1 - p.price / l.online_price) * 100),
    'available_stock', own.stock, 'in_stock', own.stock > 0)
  from listings l join prices p using (variant_id), lateral (select (l.offer ->> 'available_stock')::numeric
    + app.units_awaiting_payment(app.own_shopper_id(), l.variant_id, key) as stock) own
$$;

/** For a guest's cart and wishlist: one catalogue row, or null, for each `{product_id, variant_id}`. */
create function get_current_offers(p_items jsonb, p_key uuid default null) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  if jsonb_array_length(p_items) > 200 then raise exception 'At most 200 products can be looked up at once.'; end if;
  return (
    select coalesce(jsonb_agg(o.offer order by place), '[]')
    from generate_series(1, jsonb_array_length(p_items)) place
    left join app.offers(
      array(select (i ->> 'product_id')::uuid from jsonb_array_elements(p_items) i),
      array(select (i ->> 'variant_id')::uuid from jsonb_array_elements(p_items) i), p_key) o using (place));
end $$;
comment on function get_current_offers is '{(Database["public"]["Views"]["marketplace_products_view"]["Row"] | null)[]}';

/**
 * The caller's cart lines, oldest first, at today's prices; `added_price` is the price when the line was made.
 * Lines that left the catalogue are deleted, and quantities above the stock are lowered: `former_quantity` tells of it once.
 * A deleted line comes a last time, with quantity 0 and of its product only the name.
 */
create function get_shopper_cart() returns jsonb language plpgsql security definer set search_path = public as $$
declare
  shopper uuid := (app.lock_shopper()).id;
  one record;
  line shopping_carts;
  units integer;
  lines jsonb := '[]';
begin
  for one in
    with own as (
      select id, product_id, variant_id, quantity, row_number() over (order by created_at, id) as place
      from shopping_carts where customer_id = shopper and environment = 'production')
    select own.id, own.quantity, o.offer, (o.offer ->> 'final_price')::numeric as price
    from own left join app.offers(
      array(select product_id from own order by place), array(select variant_id from own order by place)) o using (place)
    order by place
  loop
    units := case when one.offer is null then 0 when not (one.offer ->> 'in_stock')::boolean then one.quantity
      else least(one.quantity, floor((one.offer ->> 'available_stock')::numeric)) end;
    if units < 1 then
      delete from shopping_carts where id = one.id returning * into line;
      lines := lines || (select to_jsonb(line) - 'moved_key' - 'environment' || jsonb_build_object('quantity', 0,
          'former_quantity', one.quantity, 'added_price', line.unit_price,
          'product', jsonb_build_object('product_name', coalesce(nullif(p.online_name, ''), p.name)))
        from products p where p.id = line.product_id);
      continue;
    end if;
    update shopping_carts
    set variant_id = (one.offer ->> 'variant_id')::uuid, quantity = units, total_price = one.price * units
    where id = one.id and (variant_id is null or quantity <> units or total_price <> one.price * units);
    select * into line from shopping_carts where id = one.id;
    continue when not found;
    lines := lines || (to_jsonb(line) - 'moved_key' - 'environment'
      || jsonb_build_object('unit_price', one.price, 'added_price', line.unit_price, 'former_quantity', one.quantity,
        'product', one.offer));
  end loop;
  return lines;
end $$;

/**
 * Refusals for stock or availability have the code P0001. An add that is repeated with its key does nothing. `p_moves` adds
 * a guest's entry, which may be for more than there is: what there is moves.
 */
create function add_to_cart(
  p_product_id uuid, p_quantity integer, p_session_id text, p_variant_id uuid default null,
  p_idempotency_key text default null, p_moves boolean default false
) returns void language plpgsql security definer set search_path = public as $$
declare
  shopper uuid := (app.lock_shopper()).id;
  item marketplace_products_view;
  line shopping_carts;
begin
  if coalesce(p_quantity, 0) < 1 or length(p_session_id) > 100 or length(p_idempotency_key) > 100 then
    raise exception 'The item cannot be added.' using errcode = '22023';
  end if;
  select r.* into item
  from app.offers(array[p_product_id], array[p_variant_id]) o, jsonb_populate_record(item, o.offer) r;
  if not found then raise exception 'Product not found'; end if;
  select * into line from shopping_carts
  where customer_id = shopper and environment = 'production' and product_id = p_product_id
    and (variant_id = item.variant_id or variant_id is null and item.is_default_variant);
  if line.moved_key = p_idempotency_key then return; end if;
  if p_moves then
    p_quantity := greatest(1, least(p_quantity, floor(item.available_stock) - coalesce(line.quantity, 0)));
  end if;

  if not item.in_stock then raise exception 'Product is out of stock'; end if;
  if item.available_stock < p_quantity then
    raise exception 'Only % items available', floor(item.available_stock);
  elsif item.available_stock < line.quantity + p_quantity then
    raise exception 'Cannot add more. Only % items available', floor(item.available_stock);
  end if;

  if line.id is not null then
    update shopping_carts set quantity = quantity + p_quantity, total_price = item.final_price * (quantity + p_quantity),
      moved_key = coalesce(p_idempotency_key, moved_key), updated_at = now()
    where id = line.id;
  elsif (select count(*) from shopping_carts where customer_id = shopper) >= 100 then
    raise exception 'Your cart is full.' using errcode = '22023';
  else
    insert into shopping_carts (
      store_id, customer_id, product_id, variant_id, session_id, moved_key, quantity, unit_price, total_price)
    values (item.store_id, shopper, item.product_id, item.variant_id, p_session_id, p_idempotency_key, p_quantity,
      item.final_price, item.final_price * p_quantity);
  end if;
end $$;

create function set_cart_quantity(p_line_id uuid, p_quantity integer) returns void
language plpgsql security definer set search_path = public as $$
declare
  shopper uuid := (app.lock_shopper()).id;
  line shopping_carts;
  item marketplace_products_view;
begin
  if p_quantity < 1 then
    delete from shopping_carts where id = p_line_id and customer_id = shopper;
    return;
  end if;
  select * into line from shopping_carts where id = p_line_id and environment = 'production';
  if not found then
    raise exception 'Your bag has changed since this page was opened. What you ordered on another device is in your account.'
      using errcode = 'P0002';
  end if;
  if line.customer_id is distinct from shopper then perform app.refuse('Unauthorized'); end if;
  select r.* into item
  from app.offers(array[line.product_id], array[line.variant_id]) o, jsonb_populate_record(item, o.offer) r;
  if not found then raise exception 'Product not found'; end if;
  if item.available_stock < p_quantity then raise exception 'Only % items available', floor(item.available_stock); end if;
  update shopping_carts set quantity = p_quantity, total_price = item.final_price * p_quantity, updated_at = now()
  where id = line.id;
end $$;

/** Empties the caller's cart, or only its lines of one store. */
create function clear_shopper_cart(p_store_id uuid default null) returns void
language sql security definer set search_path = public as $$
  delete from shopping_carts
  where customer_id = app.own_shopper_id() and environment = 'production' and store_id = coalesce(p_store_id, store_id)
$$;

/** Takes what the caller has bought out of their cart. What they have put there meanwhile stays, and counts as new. */
create function take_from_shopper_cart(p_bought jsonb) returns void
language plpgsql security definer set search_path = public as $$
declare
  shopper uuid := (app.lock_shopper()).id;
begin
  delete from shopping_carts c using jsonb_to_recordset(p_bought) b (variant_id uuid, quantity integer)
  where c.customer_id = shopper and c.environment = 'production' and c.variant_id = b.variant_id and c.quantity <= b.quantity;
  update shopping_carts c set quantity = c.quantity - b.quantity, created_at = now(), updated_at = now(),
    total_price = round(c.total_price / c.quantity * (c.quantity - b.quantity), 2)
  from jsonb_to_recordset(p_bought) b (variant_id uuid, quantity integer)
  where c.customer_id = shopper and c.environment = 'production' and c.variant_id = b.variant_id and b.quantity > 0;
end $$;

/** The caller's entries, newest first; `product` is null for one that is no longer on sale. */
create function get_shopper_wishlist() returns jsonb language sql stable security definer set search_path = public as $$
  with own as (
    select id, customer_id, product_id, variant_id, store_id, created_at, row_number() over (order by created_at desc, id) as place
    from wishlists where customer_id = app.own_shopper_id() and environment = 'production')
  select coalesce(jsonb_agg(to_jsonb(own) - 'place' || jsonb_build_object('product', o.offer) order by place), '[]')
  from own left join app.offers(array(select product_id from own order by place),
    array(select variant_id from own order by place)) o using (place)
$$;
comment on function get_shopper_wishlist is '{{ id: string; customer_id: string; product_id: string; variant_id: string | null;
  store_id: string; created_at: string; product: Database["public"]["Views"]["marketplace_products_view"]["Row"] | null }[]}';
comment on function get_shopper_cart is '{{ id: string; session_id: string; customer_id: string | null;
  product_id: string; variant_id: string; store_id: string; quantity: number; former_quantity: number; unit_price: number; added_price: number;
  total_price: number; created_at: string; updated_at: string;
  product: Database["public"]["Views"]["marketplace_products_view"]["Row"] }[]}';

create function add_to_wishlist(p_product_id uuid, p_variant_id uuid default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  shopper uuid := (app.lock_shopper()).id;
  store uuid := (select store_id from marketplace_products_view where product_id = p_product_id limit 1);
begin
  if store is null then raise exception 'Product not found'; end if;
  if (select count(*) from wishlists where customer_id = shopper and product_id <> p_product_id) >= 200 then
    raise exception 'Your wishlist is full.' using errcode = '22023';
  end if;
  insert into wishlists (store_id, customer_id, product_id, variant_id) values (store, shopper, p_product_id,
    (select id from product_variants where id = p_variant_id and product_id = p_product_id)) on conflict do nothing;
end $$;

/** Without a product, empties the caller's wishlist. */
create function remove_from_wishlist(p_product_id uuid default null) returns void
language sql security definer set search_path = public as $$
  delete from wishlists
  where customer_id = app.own_shopper_id() and environment = 'production'
    and product_id = coalesce(p_product_id, product_id)
$$;

/** One pending review for a delivered order. It counts for a product only where the order had just that one. */
create function submit_order_review(p_order_id uuid, p_rating integer, p_body text default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  shopper marketplace_customers := app.lock_shopper();
  shopper_order online_orders;
begin
  select * into shopper_order from app.shopper_orders(shopper.id) where id = p_order_id;
  if not found then raise exception 'Order not found' using errcode = 'P0002'; end if;
  if shopper_order.order_status <> 'delivered' then raise exception 'An order can be reviewed once it is delivered.'; end if;
  if coalesce(p_rating, 0) not between 1 and 5 then raise exception 'Choose from 1 to 5 stars.'; end if;
  if length(p_body) > 2000 then raise exception 'A review can have up to 2,000 characters.'; end if;

  insert into product_reviews (store_id, order_id, product_id, rating, body, customer_name, verified_purchase)
  select shopper_order.store_id, shopper_order.id, case when count(distinct product_id) = 1 then min(product_id::text)::uuid end,
    p_rating, nullif(trim(p_body), ''),
    -- A profile without a name has the start of its email address, which is not for everybody.
    coalesce(nullif(shopper.full_name, split_part(shopper.email, '@', 1)), shopper_order.customer_name), true
  from online_order_items where order_id = shopper_order.id
  on conflict (order_id) do nothing;
  if not found then raise exception 'You have already reviewed this order.'; end if;
end $$;

/** For {items: [{id, quantity}], reason_code, reason_description, wants_exchange, key}. */
create function request_order_return(p_order_id uuid, p_request jsonb) returns void
language plpgsql security definer set search_path = public as $$
declare
  shopper_order online_orders;
begin
  select * into shopper_order from app.shopper_orders(app.own_shopper_id()) where id = p_order_id;
  if not found then raise exception 'Order not found' using errcode = 'P0002'; end if;
  perform app.request_return(shopper_order, p_request);
end $$;

select app.callable('get_current_offers', true);
select app.callable(name) from unnest(array['get_or_create_shopper_profile', 'save_shopper_address', 'get_shopper_cart',
  'add_to_cart', 'set_cart_quantity', 'clear_shopper_cart', 'take_from_shopper_cart', 'get_shopper_wishlist', 'add_to_wishlist',
  'remove_from_wishlist', 'submit_order_review', 'request_order_return']) name;
