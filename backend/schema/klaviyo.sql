-- What is forwarded to a store's Klaviyo account, and how that went. See backend/server/klaviyo/README.md.

/** The latest outcome for each record and kind of event. */
create table app.klaviyo_activity (
  store_id uuid not null,
  event_type text not null,
  record_id uuid not null,
  status text not null check (status in ('sent', 'skipped', 'failed')),
  http_status integer,
  error text,
  attempts integer not null,
  updated_at timestamptz not null,
  primary key (store_id, event_type, record_id)
);

-- == keys and policies ==

alter table app.klaviyo_activity add foreign key (store_id) references stores (id) on delete cascade;

create index on app.klaviyo_activity (store_id, updated_at desc);
-- Those whom Klaviyo has yet to subscribe or unsubscribe.
create index on newsletter_subscribers (store_id) where (status = 'subscribed') = (klaviyo_synced_at is null);

-- == procedures ==

/** None while an extension does the store's marketing. */
create function app.klaviyo_event_types(store uuid) returns setof text
language plpgsql stable rows 9 set search_path = public as $$
begin
  return query
  select unnest('{customer.created, customer.updated, order.created, order.paid, order.fulfilled, order.cancelled,
    payment.succeeded, cart.abandoned}'::text[])
  where not exists (select from app.selected_extension(store, 'MarketingProvider'));
end $$;
select app.consumes('klaviyo.forward',
  'select store_id, app.klaviyo_event_types(store_id) from integration_settings where klaviyo_enabled');

create function app.queue_for_klaviyo(store uuid, event_type text, record uuid) returns void
language sql set search_path = public as $$
  select app.enqueue('klaviyo.send', jsonb_build_object('storeId', store, 'type', event_type, 'recordId', record),
    key => event_type || record, store => store)
  from integration_settings where store_id = store and klaviyo_enabled
    and not exists (select from app.selected_extension(store, 'MarketingProvider'))
$$;

/** Argument: the type of event. */
create function app.forward_to_klaviyo() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.queue_for_klaviyo(new.store_id, tg_argv[0], new.id);
  return null;
end $$;
create trigger forward_to_klaviyo after insert on wishlists for each row
  when (new.environment = 'production') execute function app.forward_to_klaviyo('wishlist.added');
-- Not by the order's event: an order may be refunded in several parts.
create trigger forward_to_klaviyo after insert on refunds for each row
  when (new.environment = 'production' and new.online_order_id is not null)
  execute function app.forward_to_klaviyo('order.refunded');

create function app.has_ordered_since(shopper uuid, store uuid, moment timestamptz) returns boolean
language sql stable set search_path = public as $$
  select exists (select from app.shopper_orders(shopper) o where o.store_id = store and o.created_at > moment)
$$;

/** Checkouts whose reservation expired in the last day with no order since. Each goes by its newest line's id. */
create function app.queue_abandoned_for_klaviyo(store uuid) returns void language sql set search_path = public as $$
  select app.queue_for_klaviyo(store, 'checkout.abandoned', cart.id) from (
    select distinct on (customer_id) id, customer_id, created_at from stock_reservations
    where store_id = store and environment = 'production' and status = 'expired' and customer_id is not null
      and expires_at > app.now() - interval '1 day'
    order by customer_id, created_at desc, id
  ) cart
  where not app.has_ordered_since(cart.customer_id, store, cart.created_at)
    and not exists (select from app.klaviyo_activity a
      where (a.store_id, a.event_type, a.record_id) = (store, 'checkout.abandoned', cart.id))
$$;

create function app.klaviyo_order(o online_orders) returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object('OrderId', o.order_number, 'OrderStatus', o.order_status, 'PaymentStatus', o.payment_status,
    'TrackingNumber', o.tracking_number, 'Items', (
      select jsonb_agg(jsonb_build_object('ProductName', i.product_name, 'SKU', i.product_sku,
        'Quantity', i.quantity, 'ItemPrice', i.unit_price))
      from online_order_items i where i.order_id = o.id))
$$;

/** Each kind of record in the one shape that profiles and events are made from. */
create view app.klaviyo_records as
select 'customer' as kind, store_id, id, created_at, name, email, phone, null::numeric as value,
  jsonb_build_object('Status', status, 'Tier', tier, 'Address', address) as properties
from customers where environment = 'production' and deleted_at is null
union all
select 'order', o.store_id, o.id, o.created_at, o.customer_name, o.customer_email, o.customer_phone, o.total_amount,
  app.klaviyo_order(o)
from online_orders o where o.environment = 'production'
union all
select 'refund', r.store_id, r.id, r.created_at, o.customer_name, o.customer_email, o.customer_phone, r.amount,
  app.klaviyo_order(o)
from refunds r join online_orders o on o.id = r.online_order_id where r.environment = 'production'
union all
-- The replacement in an exchange was paid for once already.
select 'sale', s.store_id, s.id, s.created_at, c.name, c.email, c.phone,
  case when s.payment_method = 'exchange' then 0 else s.total end,
  jsonb_build_object('SaleId', s.id, 'PaymentMethod', s.payment_method, 'Items', (
    select jsonb_agg(jsonb_build_object('ProductName', p.name, 'SKU', v.sku, 'Quantity', i.quantity,
      'ItemPrice', i.price))
    from sale_items i left join product_variants v on v.id = i.inventory_id left join products p on p.id = v.product_id
    where i.sale_id = s.id))
from sales s left join customers c on c.id = s.customer_id and c.deleted_at is null
union all
select 'wish', w.store_id, w.id, w.created_at, c.full_name, c.email, c.phone, null,
  jsonb_build_object('ProductID', p.id, 'ProductName', p.name, 'ImageURL', p.image)
from wishlists w join products p on p.id = w.product_id
join marketplace_customers c on c.id = w.customer_id
union all
select 'cart', newest.store_id, newest.id, newest.updated_at, c.full_name, c.email, c.phone, cart.total,
  jsonb_build_object('Items', cart.items)
from shopping_carts newest left join marketplace_customers c on c.id = newest.customer_id
cross join lateral (
  -- The total follows the price that the shopper last saw; `unit_price` is that of the day on which the line was made.
  select sum(l.total_price) as total, jsonb_agg(jsonb_build_object('ProductName', p.name, 'ImageURL', p.image,
    'Quantity', l.quantity, 'ItemPrice', round(l.total_price / greatest(l.quantity, 1), 2))) as items
  from shopping_carts l join products p on p.id = l.product_id
  where (l.store_id, l.session_id, l.environment) = (newest.store_id, newest.session_id, 'production')
) cart
union all
-- Only while no order has followed: one that waited for Klaviyo would remind a customer of what they have bought since.
select 'checkout', newest.store_id, newest.id, newest.created_at, c.full_name, c.email, c.phone, cart.total,
  jsonb_build_object('Items', cart.items)
from stock_reservations newest join marketplace_customers c on c.id = newest.customer_id
cross join lateral (
  -- What the checkout asked for, which pricing rules may have lowered.
  select sum(l.quantity * asked.price) as total, jsonb_agg(jsonb_build_object('ProductName', p.name, 'ImageURL', p.image,
    'Quantity', l.quantity, 'ItemPrice', asked.price)) as items
  from stock_reservations l join product_variants v on v.id = l.variant_id join products p on p.id = v.product_id
  cross join lateral (select coalesce((
    select i.unit_price from app.checkout_orders c join online_order_items i on i.order_id = c.order_id
    where c.checkout_id = substring(l.session_id from '^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$')::uuid
      and i.variant_id = l.variant_id limit 1), v.price) as price) asked
  where (l.store_id, l.customer_id, l.expires_at) = (newest.store_id, newest.customer_id, newest.expires_at)
) cart
where not app.has_ordered_since(newest.customer_id, newest.store_id, newest.created_at);

/** Subscribers whose state Klaviyo doesn't have yet. One that failed rests for an hour. */
create view app.klaviyo_due_subscribers as
select n.store_id, n.id, n.email, n.status = 'subscribed' as is_subscribed
from newsletter_subscribers n join integration_settings s using (store_id)
where s.klaviyo_enabled and (s.klaviyo_default_list_id is not null or n.status <> 'subscribed')
  and n.environment = 'production' and (n.status = 'subscribed') = (n.klaviyo_synced_at is null)
  and not exists (select from app.klaviyo_activity a
    where (a.store_id, a.event_type, a.record_id) = (n.store_id, 'newsletter.' || n.status, n.id)
      and a.status = 'failed' and a.updated_at > app.now() - interval '1 hour');
