-- Sends the bell's notifications by mail and web push. The jobs are in backend/server/notifications.

-- A browser that receives a person's pushes. Clients reach it through `push-notifications` alone.
create table app.push_subscriptions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  -- The browser's sign-in, without which it gets nothing. Null for one that hasn't opened the app since that is kept.
  session_id uuid,
  endpoint text not null unique,
  p256dh text not null,
  auth text not null,
  user_agent text,
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table app.push_subscriptions add foreign key (user_id) references users (id) on delete cascade;

create index on app.push_subscriptions (user_id);

-- == procedures ==

/** The key of the switches that decide about an event. Reminders without a switch stay in the bell. */
create function app.preference_key(event text) returns text language sql immutable as $$
  select case
    when event = 'order_status_changed' then 'order_status'
    when event in ('payment_received', 'wholesale_order_received') then 'order_received'
    when event = 'provider_refused' then 'integration_disconnected'
    when event = 'store_credit_declined' then 'return_requested'
    when event not in ('cost_price_missing', 'payment_sandbox', 'payment_unclaimed') then event end
$$;

/**
 * Queues a message about an event. Those about one order are joined while they wait: an order that is placed and paid is
 * one piece of news. The checkout's orders wait for their payment, since most that stay unpaid were never meant.
 * Nobody is told of an order that they have just moved on themselves, unless there was other news of it.
 */
create function app.queue_alert(job text, alert jsonb, order_id text, reader text, store uuid) returns void
language plpgsql set search_path = public as $$
declare
  topic text := order_id || ' ' || reader;
  earlier jsonb := (select coalesce(payload -> 'earlier', '[]') || (payload -> 'event') from app.jobs
    where name = job and key = topic and not started);
  is_unpaid boolean := alert ->> 'event' in ('order_received', 'high_value_order')
    and current_setting('app.order_messages_muted', true) = 'on';
begin
  if earlier is null and alert ->> 'event' = 'order_status_changed' and exists (
    select from users u where u.id = app.user_id() and case when reader = 'mail'
      then lower(u.email) = lower((app.merchant_contact(store)).email)
      else exists (select from app.push_subscriptions b where b.id::text = reader and b.user_id = u.id) end) then
    return;
  end if;
  perform app.enqueue(job, alert || jsonb_build_object('earlier', coalesce(earlier, '[]')),
    case when is_unpaid then app.now() + interval '1 hour' end, topic, store);
end $$;

/** One mail, and one push a browser, for all rows of one event that a statement adds: an import is no flood. */
create function app.deliver_notifications() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  alert record;
begin
  for alert in
    select n.store_id, coalesce(p.push_enabled, true) as by_push,
      coalesce(p.email_enabled, true) and not (n.trigger_key = 'new_customer' and coalesce(orders.email_enabled, true)) as by_mail,
      case when count(*) = 1 and n.trigger_key ~ 'order|payment' then min(n.record_id) end as order_id,
      jsonb_build_object('event', n.trigger_key, 'count', count(*),
        'recordIds', (array_remove(array_agg(n.record_id), null))[1:10]) as payload
    from added n
    left join merchant_notification_prefs p on p.store_id = n.store_id and p.event_key = app.preference_key(n.trigger_key)
    -- A store hears of a new customer with their first order, whose mail says so.
    left join merchant_notification_prefs orders on orders.store_id = n.store_id and orders.event_key = 'order_received'
    -- Rows with a status record a message that was sent; backdated ones are history.
    where n.status is null and n.created_at > now() - interval '15 minutes' and app.preference_key(n.trigger_key) is not null
    group by n.store_id, n.trigger_key, p.email_enabled, p.push_enabled, orders.email_enabled
  loop
    if alert.by_mail and (app.merchant_contact(alert.store_id)).email is not null then
      perform app.queue_alert('notifications.mail', alert.payload, alert.order_id, 'mail', alert.store_id);
    end if;
    perform app.queue_alert('notifications.push', alert.payload || jsonb_build_object('subscriptionId', b.id),
      alert.order_id, b.id::text, alert.store_id)
    from app.push_subscriptions b join users u on u.id = b.user_id
    where alert.by_push
      and u.id in (
        select m.user_id from user_stores m where m.store_id = alert.store_id
        union select s.owner_id from stores s where s.id = alert.store_id
        union select h.id from users h where h.store_id = alert.store_id)
      and exists (select from app.workplaces(u.id) w
        where w.store_id = alert.store_id and (w.role = 'owner' or u.status = 'active'));
  end loop;
  return null;
end $$;
create trigger deliver after insert on transactional_notification_logs referencing new table as added
for each statement execute function app.deliver_notifications();

create function app.await_reply() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.enqueue('notifications.unreplied', jsonb_build_object('messageId', new.id), app.now() + interval '2 hours',
    store => new.store_id);
  return null;
end $$;
create trigger await_reply after insert on ecommerce_messages for each row
  when (new.environment = 'production' and new.sender_type = 'customer' and new.created_at > now() - interval '15 minutes')
  execute function app.await_reply();

/** Tells the store that a customer's message is still unanswered, once until somebody replies. */
create function app.notify_if_unreplied(message uuid) returns void language sql set search_path = public as $$
  select app.notify(m.store_id, 'message_unreplied', m.thread_id)
  from ecommerce_messages m join ecommerce_message_threads t on t.id = m.thread_id,
    lateral (
      select coalesce(max(r.created_at), '-infinity') as at from ecommerce_messages r
      where r.thread_id = m.thread_id and r.sender_type = 'store'
        and r.is_automated is not true and r.is_internal_note is not true
    ) last_reply
  where m.id = message and m.is_deleted is not true and last_reply.at < m.created_at
    and t.status not in ('resolved', 'closed') and not t.is_archived and not t.is_muted
    and not exists (select from transactional_notification_logs l
      where l.store_id = m.store_id and l.trigger_key = 'message_unreplied' and l.record_id = m.thread_id::text
        and l.created_at > last_reply.at)
$$;

/** The sales and paid online orders of one calendar day in the store's zone. */
create function app.day_summary(store uuid, day date)
returns table (sales integer, sales_total numeric, orders integer, orders_total numeric)
language sql stable set search_path = public as $$
  select till.n::integer, till.total, online.n::integer, online.total
  from app.store_time_zone(store) zone,
    lateral (select day::timestamp at time zone zone as since, (day + 1)::timestamp at time zone zone as until) span,
    lateral (select count(*) as n, coalesce(sum(s.total), 0) as total from sales s
      where s.store_id = store and s.payment_method <> 'exchange' and s.created_at >= span.since and s.created_at < span.until) till,
    lateral (select count(*) as n, coalesce(sum(o.total_amount), 0) as total from online_orders o
      where o.store_id = store and o.environment = 'production' and app.is_paid(o.payment_status, o.paid_at)
        and o.order_status <> 'cancelled' and o.created_at >= span.since and o.created_at < span.until) online
$$;
