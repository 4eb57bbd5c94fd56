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
    and (c.channel = 'email' or exists (select from integration_settings s where s.store_id = store and s.sms_enabled)
      or exists (select from app.selected_extension(store, 'SmsProvider')));
end $$;

create function app.queue_order_message(o online_orders, template text) returns void
language sql set search_path = public as $$
  select app.queue_template(o.store_id, template, o.customer_email, o.customer_phone, jsonb_build_object(
    'customer_name', nullif(trim(o.customer_name), ''), 'order_number', o.order_number,
    'order_total', concat_ws(' ', (select currency from stores where id = o.store_id), round(o.total_amount, 2)),
    'tracking_number', o.tracking_number, 'estimated_delivery', o.estimated_delivery, 'pickup_address', (
      select nullif(concat_ws(', ', nullif(place, ''), case when strpos(lower(place), lower(city)) = 0 then nullif(city, '') end,
        nullif(phone, '')), '')
      from stores, coalesce(nullif(full_address, ''), address, '') place
      where id = o.store_id and o.fulfillment_method = 'pickup')))
  where o.environment = 'production' and current_setting('app.order_messages_muted', true) is distinct from 'on'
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
