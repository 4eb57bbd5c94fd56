-- What a store is told of. The rows of transactional_notification_logs are what the bell and every other channel show.

create table merchant_notification_prefs (
  store_id uuid not null,
  event_key text not null,
  in_app_enabled boolean default true,
  email_enabled boolean default true,
  push_enabled boolean default true,
  sms_enabled boolean default false,
  updated_at timestamptz,
  primary key (store_id, event_key)
);

create table merchant_presence (
  store_id uuid not null,
  user_id uuid not null,
  environment text not null default 'production',
  last_seen_at timestamptz,
  bell_seen_at timestamptz,
  primary key (store_id, user_id)
);

create table transactional_notification_logs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  trigger_key text not null,
  status text,
  record_id text,
  created_at timestamptz not null default now()
);

create table ecommerce_notifications (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  recipient_type text not null,
  recipient_id uuid not null,
  store_id uuid not null default app.shop(),
  title text,
  message text,
  channels text[] default '{in_app}',
  is_read boolean default false,
  read_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

-- == keys and policies ==

alter table merchant_notification_prefs add constraint merchant_notification_prefs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table merchant_presence add constraint merchant_presence_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table merchant_presence add constraint merchant_presence_user_id_fkey foreign key (user_id) references users (id) on delete cascade;
alter table transactional_notification_logs add constraint transactional_notification_logs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

alter table ecommerce_notifications add foreign key (store_id) references stores (id) on delete cascade;

create index on transactional_notification_logs (store_id, created_at desc);
create index on ecommerce_notifications (store_id, recipient_id, created_at desc);

select app.members('merchant_notification_prefs', '{}', '{manage_settings}');
select app.members('transactional_notification_logs', '{}');

alter table merchant_presence enable row level security;
grant select, insert, update on merchant_presence to authenticated;
create policy "own presence" on merchant_presence for all to authenticated
  using (user_id = (select app.user_id()) and store_id = any ((select app.stores())::uuid[]));
select app.members('ecommerce_notifications', '{view_ecommerce}', '{view_ecommerce}', rights := 'insert, update');

-- == procedures ==

/** An event is as old as the record that brought it, which may have been entered later. */
create function app.notify(store uuid, event text, record uuid default null, at timestamptz default now())
returns void language sql set search_path = public as $$
  insert into transactional_notification_logs (store_id, trigger_key, record_id, created_at) values (store, event, record, at)
$$;

/** An event of one section of the integrations page, which its record names first, as in "meta-ads:ID". */
create function app.notify_of_integration(store uuid, event text, section text, record uuid) returns void
language sql set search_path = public as $$
  insert into transactional_notification_logs (store_id, trigger_key, record_id) values (store, event, section || ':' || record)
$$;

create function app.tell_of_order() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  usual numeric;
begin
  if tg_op = 'INSERT' then
    perform app.notify(new.store_id, 'order_received', new.id, new.created_at);
    -- Before its tenth order a shop has no usual size.
    select avg(recent.total_amount) into usual from (
      select total_amount from online_orders o where o.store_id = new.store_id and o.environment = 'production' and o.id <> new.id
      order by created_at desc limit 50
    ) recent having count(*) >= 10;
    if new.total_amount >= 3 * usual then
      perform app.notify(new.store_id, 'high_value_order', new.id, new.created_at);
    end if;
  elsif new.payment_status = 'paid' then
    perform app.notify(new.store_id, 'payment_received', new.id);
  elsif new.payment_status = 'failed' then
    perform app.notify(new.store_id, 'payment_failed', new.id);
  end if;
  return null;
end $$;
create trigger tell_received after insert on online_orders for each row
  when (new.environment = 'production') execute function app.tell_of_order();
create trigger tell_paid after update of payment_status on online_orders for each row
  when (new.environment = 'production' and new.payment_status is distinct from old.payment_status) execute function app.tell_of_order();

create function app.tell_of_message() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if not exists (select from ecommerce_messages m where m.thread_id = new.thread_id and m.sender_type = 'customer' and m.id <> new.id) then
    perform app.notify(new.store_id, 'message_first', new.thread_id, new.created_at);
  end if;
  return null;
end $$;
create trigger tell after insert on ecommerce_messages for each row
  when (new.environment = 'production' and new.sender_type = 'customer') execute function app.tell_of_message();

create function app.tell_of_review() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.notify(new.store_id, case when new.rating <= 2 then 'low_review' else 'new_review' end, new.id, new.created_at);
  return null;
end $$;
create trigger tell after insert on product_reviews for each row
  when (new.environment = 'production') execute function app.tell_of_review();

/** For events that a row's new state says all about. The second argument names another record than the row. */
create function app.tell() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into transactional_notification_logs (store_id, trigger_key, record_id, created_at)
  values (new.store_id, tg_argv[0], coalesce(tg_argv[1], new.id::text),
    case when tg_op = 'INSERT' then (to_jsonb(new) ->> 'created_at')::timestamptz else now() end);
  return null;
end $$;
create trigger tell after insert on returns for each row
  when (new.environment = 'production' and new.status = 'pending' and new.channel is distinct from 'pos') execute function app.tell('return_requested');
create trigger tell_escalated after update of status on ecommerce_message_threads for each row
  when (new.environment = 'production' and new.status = 'escalated' and old.status <> 'escalated') execute function app.tell('thread_escalated');

/** Said once a day at most of each source or channel: some sync all day, and an app may push products every minute. */
create function app.tell_of_sync() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if not exists (select from transactional_notification_logs l
    where l.store_id = new.store_id and l.trigger_key = tg_argv[0] and l.record_id = new.id::text
      and l.created_at > now() - interval '1 day') then
    perform app.notify(new.store_id, tg_argv[0], new.id);
  end if;
  return null;
end $$;
create trigger tell_failed after update of last_sync_status on merchant_ingestion_sources for each row
  when (new.store_id is not null and new.last_sync_status = 'failed' and old.last_sync_status is distinct from 'failed')
  execute function app.tell_of_sync('feed_sync_failed');
-- An error of a run that succeeded is a column or half of its products that the feed has lost. It may stay, and is said once,
-- also where only a part of what was said is left.
create trigger tell_lost after update of last_sync_status on merchant_ingestion_sources for each row
  when (new.store_id is not null and new.last_sync_status in ('success', 'partial')
    and strpos(coalesce(old.last_sync_error, ''), new.last_sync_error) = 0)
  execute function app.tell('feed_sync_failed');
create trigger tell_failed after update of last_sync_status on sales_channels for each row
  when (new.last_sync_status in ('failed', 'partial') and old.last_sync_status is distinct from new.last_sync_status)
  execute function app.tell_of_sync('channel_sync_failed');

create trigger tell_disconnected after update of status on sales_channels for each row
  when (new.status = 'error' and old.status = 'connected') execute function app.tell('integration_disconnected', 'sales-channels');

/** One line a product for stock that has just run out or low; a change of many rows is looked through at once. */
create function app.tell_of_stock() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into transactional_notification_logs (store_id, trigger_key, record_id)
  select distinct t.store_id, case when t.stock = 0 then 'out_of_stock' else 'low_stock' end, v.product_id::text
  from after_change t join before_change b on b.variant_id = t.variant_id join product_variants v on v.id = t.variant_id
  where v.deleted_at is null
    and (t.stock = 0 and b.stock > 0 or t.stock > 0 and t.stock <= t.threshold and b.stock > t.threshold);
  return null;
end $$;
create trigger tell after update on inventory_tracking referencing old table as before_change new table as after_change
for each statement execute function app.tell_of_stock();

/** Said once a week at most: it is about all products of the store. */
create function app.tell_of_cost() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into transactional_notification_logs (store_id, trigger_key)
  select distinct n.store_id, 'cost_price_missing' from added n
  where coalesce(n.cost_price, 0) = 0 and not exists (select from transactional_notification_logs l
    where l.store_id = n.store_id and l.trigger_key = 'cost_price_missing' and l.created_at > now() - interval '7 days');
  return null;
end $$;
create trigger tell after insert on product_variants referencing new table as added
for each statement execute function app.tell_of_cost();

create function app.takes_test_payments(s payment_settings) returns boolean language sql stable as $$
  select exists (select from app.connected_providers(s) provider
    where to_jsonb(s) ->> (provider || '_environment') in ('test', 'sandbox')
      and (provider <> 'mpesa' or s.mpesa_integration_mode = 'merchant_api'))
$$;

create function app.tell_of_test_payments() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if app.takes_test_payments(new) and not app.takes_test_payments(old) then
    perform app.notify(new.store_id, 'payment_sandbox');
  end if;
  return null;
end $$;
create trigger tell after update on payment_settings for each row execute function app.tell_of_test_payments();

/** Uses the server's clock: with a device's wrong clock, seen events could stay unread, or new ones count as seen. */
create function app.stamp_bell_seen() returns trigger language plpgsql as $$
begin
  new.bell_seen_at := now();
  return new;
end $$;
create trigger stamp_bell_seen before insert or update of bell_seen_at on merchant_presence for each row
  when (new.bell_seen_at is not null and app.is_direct()) execute function app.stamp_bell_seen();
