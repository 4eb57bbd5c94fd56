-- A store's templated messages to its customers. Both tables are closed: `notifications-config` reads and writes them.

/** Only what a merchant has customised; the defaults are in backend/server/messages/templates.ts. */
create table customer_message_templates (
  store_id uuid not null,
  trigger_key text not null,
  channel text not null check (channel in ('email', 'sms')),
  subject text,
  body text not null,
  enabled boolean not null,
  primary key (store_id, trigger_key, channel)
);

create table customer_message_activity (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  -- All attempts of one job share a row.
  job_id bigint,
  trigger_key text not null,
  channel text not null check (channel in ('email', 'sms')),
  status text not null check (status in ('sent', 'skipped', 'waiting', 'failed')),
  provider text,
  error text,
  attempts integer not null default 1,
  updated_at timestamptz not null default now(),
  unique (store_id, job_id)
);

-- == keys and policies ==

alter table customer_message_templates add constraint customer_message_templates_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;
alter table customer_message_activity add constraint customer_message_activity_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;

create index on customer_message_activity (store_id, updated_at desc);

-- == procedures ==

/** Queues a template for each channel that can reach the customer. */
create function app.queue_template(store uuid, template text, email text, phone text, variables jsonb) returns void
language plpgsql set search_path = public as $$
begin
  perform app.enqueue('messages.send', jsonb_build_object(
    'trigger', template, 'channel', c.channel, 'to', trim(c.recipient), 'variables', jsonb_strip_nulls(variables)), store => store)
  from (values ('email', email), ('sms', phone)) c (channel, recipient)
  where trim(c.recipient) <> ''
    -- Texts wait while an account that was refused has yet to be connected again.
    and (c.channel = 'email'
      or exists (select from integration_settings s where s.store_id = store and (s.sms_enabled or s.twilio_configured))
      or exists (select from app.selected_extension(store, 'SmsProvider')));
end $$;

/** An amount as shops write it, such as "KES 1,600". */
create function app.amount_text(currency text, amount numeric) returns text language sql immutable as $$
  select concat_ws(' ', currency, regexp_replace(to_char(amount, 'FM999,999,999,999,990.00'), '\.00$', ''))
$$;

/** An amount of an order as the store writes it, or as its shopper has seen it in the storefront. */
create function app.order_amount(o online_orders, s stores, amount numeric, for_store boolean default false) returns text
language sql stable set search_path = public as $$
  select case when not for_store and exists (select from app.checkout_orders where order_id = o.id)
    then app.amount_text(app.order_currency(o), amount) else app.money_text(s.id, amount) end
$$;

/** The job adds the order's items, which may be written after the order. */
create function app.queue_order_message(o online_orders, template text, refunded numeric default null) returns void
language sql set search_path = public as $$
  select app.queue_template(o.store_id, template, o.customer_email, o.customer_phone, jsonb_build_object(
    'order_id', o.id, 'customer_name', nullif(trim(o.customer_name), ''), 'order_number', o.order_number,
    'order_total', app.order_amount(o, s, o.total_amount),
    -- Stores may note late what was paid to them, but nobody pays them for a marketplace's order.
    'amount_due', case when o.marketplace_order_group_id is not null and o.payment_status in ('pending', 'failed')
      then app.order_amount(o, s, o.total_amount) end,
    'refund_amount', case when refunded is not null then app.order_amount(o, s, refunded) end,
    'carrier', o.carrier, 'tracking_number', o.tracking_number, 'estimated_delivery', o.estimated_delivery,
    'delivery_address', case when o.fulfillment_method is distinct from 'pickup' then nullif(concat_ws(', ',
      nullif(o.shipping_address ->> 'address', ''), nullif(o.shipping_address ->> 'city', '')), '') end,
    'pickup_address', case when o.fulfillment_method = 'pickup'
      then coalesce(app.pickup_of(s) ->> 'address', concat_ws(', ', 'please ask the store', app.pickup_of(s) ->> 'phone')) end,
    'pickup_hours', case when o.fulfillment_method = 'pickup' then app.pickup_of(s) ->> 'hours' end))
  from stores s
  where s.id = o.store_id and o.environment = 'production'
    and current_setting('app.order_messages_muted', true) is distinct from 'on'
$$;

/**
 * What an order's mail lists, and whether it was placed in the storefront, where its shopper finds it again. `only_kept`
 * leaves out what has been returned.
 */
create function app.order_for_mail(order_key uuid, for_store boolean default false, only_kept boolean default false)
returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object('number', o.order_number,
    'in_storefront', exists (select from app.checkout_orders where order_id = o.id),
    'items', coalesce(jsonb_agg(jsonb_build_object('name', i.product_name, 'variant', v.name, 'quantity', i.units,
      'amount', app.order_amount(o, s, round(i.total_price * i.units / i.quantity, 2), for_store)) order by i.product_name, v.name) filter (where i.id is not null), '[]'),
    'refunded', (select app.order_amount(o, s, sum(amount), for_store) from refunds
      where online_order_id = o.id having count(*) > 0),
    'others', case when sum(i.total_price) <> o.total_amount
      then app.order_amount(o, s, o.total_amount - sum(i.total_price), for_store) end)
  from online_orders o join stores s on s.id = o.store_id
  left join lateral (
    select l.*, l.quantity - coalesce((
      select sum(ri.quantity_returned) from returns r join return_items ri on ri.return_id = r.id
      where only_kept and ri.source_item_id = l.id and ri.item_status = 'approved' and r.status = 'processed'), 0) as units
    from online_order_items l where l.order_id = o.id) i on i.units > 0
  left join product_variants v on v.id = i.variant_id
  where o.id = order_key group by o.id, s.id
$$;

/** The same for the store that sells it, with who buys and how things stand. */
create function app.order_for_store(store uuid, order_key uuid) returns jsonb
language sql stable set search_path = public as $$
  select app.order_for_mail(o.id, true) || jsonb_build_object(
    'total', app.money_text(store, o.total_amount), 'status', o.order_status, 'payment', o.payment_status,
    'buyer', o.customer_name, 'email', o.customer_email, 'phone', o.customer_phone,
    'method', o.fulfillment_method,
    'is_shipped_by_marketplace', (select fulfillment_mode is not distinct from 'operator' from stores where id = store),
    'has_pickup_address', (select app.pickup_of(s) ->> 'address' is not null from stores s where s.id = store),
    'address', concat_ws(', ', nullif(o.shipping_address ->> 'address', ''), nullif(o.shipping_address ->> 'city', '')),
    'expected', o.estimated_delivery,
    'is_first', o.customer_id is not null and not exists (select from online_orders e
      where e.store_id = store and e.customer_id = o.customer_id and e.id <> o.id and e.paid_at is not null),
    -- The shopper left the checkout without paying, and the store had not moved the order on before.
    'is_abandoned', o.order_status = 'cancelled' and o.payment_status = 'pending' and o.paid_at is null
      and exists (select from app.checkout_orders where order_id = o.id)
      and (select count(*) < 2 from transactional_notification_logs
        where store_id = store and created_at >= o.created_at and trigger_key = 'order_status_changed'
          and record_id = o.id::text))
  from online_orders o where o.id = order_key and o.store_id = store
$$;

create function app.confirm_new_order() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.queue_order_message(new, 'order_confirmation');
  return null;
end $$;
-- Imported history is not news to the customer.
create trigger confirm_new_order after insert on online_orders for each row
  when (new.order_status in ('pending', 'confirmed') and new.created_at >= now()
    and current_setting('app.events_muted', true) is distinct from 'on')
  execute function app.confirm_new_order();

/** Welcomes a customer whom a request adds singly: imports and scripts mail nobody. */
create function app.welcome_customer() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if current_setting('request.jwt.claims', true) <> '' and current_setting('app.events_muted', true) is distinct from 'on'
    and (select count(*) from added) = 1 then
    perform app.queue_template(c.store_id, 'customer_welcome', c.email, c.phone, jsonb_build_object('customer_name', c.name))
    from added c where c.environment = 'production';
  end if;
  return null;
end $$;
create trigger welcome_customer after insert on customers referencing new table as added
  for each statement execute function app.welcome_customer();
