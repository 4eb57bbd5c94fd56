-- Conversations between a store and its customers.

create table ecommerce_inquiries (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  customer_id uuid,
  customer_name text,
  customer_email text,
  customer_phone text,
  subject text,
  message text,
  inquiry_type text,
  store_id uuid not null default app.shop(),
  status text,
  product_id uuid,
  order_id uuid,
  priority text,
  attachments jsonb,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

create table ecommerce_message_threads (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  customer_id uuid,
  product_id uuid,
  order_id uuid,
  store_name text,
  store_avatar text,
  customer_name text,
  customer_email text,
  customer_phone text,
  thread_type text default 'general' check (thread_type in ('order_inquiry', 'product_inquiry', 'support', 'complaint', 'delivery', 'return', 'refund', 'technical', 'general')),
  subject text,
  status text not null default 'active' check (status in ('active', 'pending', 'escalated', 'resolved', 'closed', 'open')),
  priority text default 'normal' check (priority in ('urgent', 'high', 'normal', 'low')),
  last_message_at timestamptz not null default now(),
  last_message_by text,
  unread_count_customer integer not null default 0,
  unread_count_store integer not null default 0,
  is_archived boolean not null default false,
  archived_at timestamptz,
  is_muted boolean not null default false,
  muted_at timestamptz,
  is_pinned boolean not null default false,
  pinned_at timestamptz,
  first_response_time_minutes numeric,
  customer_satisfaction numeric,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  unique (store_id, id)
);

create table ecommerce_message_feedback (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  thread_id uuid not null,
  rating integer not null
);

create table ecommerce_messages (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  thread_id uuid not null,
  message_content text not null,
  message_type text,
  sender_type text not null check (sender_type in ('customer', 'store')),
  sender_id uuid,
  sender_name text,
  attachments jsonb,
  metadata jsonb,
  message_status text default 'sent' check (message_status in ('sent', 'delivered', 'read')),
  read_at timestamptz,
  is_edited boolean not null default false,
  edited_at timestamptz,
  is_deleted boolean not null default false,
  is_automated boolean default false,
  is_internal_note boolean default false,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);

-- == keys and policies ==

alter table ecommerce_inquiries add foreign key (store_id) references stores (id) on delete cascade;
alter table ecommerce_message_threads add constraint ecommerce_message_threads_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table ecommerce_message_threads add constraint ecommerce_message_threads_product_id_fkey foreign key (store_id, product_id) references products (store_id, id);
alter table ecommerce_message_threads add constraint ecommerce_message_threads_order_id_fkey foreign key (store_id, order_id) references online_orders (store_id, id);
alter table ecommerce_message_feedback add constraint ecommerce_message_feedback_thread_id_fkey foreign key (thread_id) references ecommerce_message_threads (id) on delete cascade;
alter table ecommerce_messages add constraint ecommerce_messages_thread_id_fkey foreign key (store_id, thread_id) references ecommerce_message_threads (store_id, id) on delete cascade;
alter table ecommerce_messages add constraint ecommerce_messages_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on ecommerce_message_threads (last_message_at desc, id desc);
create index on ecommerce_message_threads (store_id, is_pinned desc, last_message_at desc);
create index on ecommerce_inquiries (store_id, created_at desc);
create index on ecommerce_message_threads (store_id, created_at desc);
create index on ecommerce_message_threads (customer_id);
create index on ecommerce_message_threads (product_id);
create index on ecommerce_message_threads (order_id);
create index on ecommerce_message_feedback (thread_id);
create index on ecommerce_messages (store_id, created_at desc);
create index on ecommerce_messages (thread_id);

create policy "moderators read" on ecommerce_message_threads for select to authenticated
  using (store_id = any ((select app.moderated_stores())::uuid[]));
create policy "moderators read" on ecommerce_messages for select to authenticated
  using (store_id = any ((select app.moderated_stores())::uuid[]) and is_internal_note is not true);

select app.members('ecommerce_message_threads', '{view_ecommerce}', app.permissions_to('answer_customers'), rights := 'insert, update');
select app.settable('ecommerce_message_threads', 'subject', 'status', 'priority', 'thread_type', 'is_archived',
  'archived_at', 'is_muted', 'muted_at', 'is_pinned', 'pinned_at', 'customer_satisfaction');

/** Whether a message is the first of its conversation. */
create function app.begins_thread(thread uuid, message uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select not exists (select from ecommerce_messages where thread_id = thread and id <> message)
$$;

-- A customer's inquiry begins a conversation as their message. Nobody else writes for them afterwards.
select app.members('ecommerce_messages', '{view_ecommerce}', app.permissions_to('answer_customers'), rights := 'insert',
  only_rows := $$sender_type = 'store' or app.begins_thread(thread_id, id)$$);
-- What a customer wrote is never edited or deleted by the store.
select app.members('ecommerce_messages', null, app.permissions_to('answer_customers'), rights := 'update',
  only_rows := $$sender_type = 'store'$$);
select app.settable('ecommerce_messages', 'message_content', 'is_edited', 'edited_at', 'is_deleted', 'deleted_at',
  'attachments', 'metadata');

alter table ecommerce_message_feedback add check (rating between 1 and 5);
select app.members('ecommerce_message_feedback', '{view_ecommerce}', '{view_ecommerce}', rights := 'insert',
  store := '(select t.store_id from ecommerce_message_threads t where t.id = thread_id)');
select app.members('ecommerce_inquiries', '{view_ecommerce}', app.permissions_to('answer_customers'), rights := 'insert, update');

-- == procedures ==

select app.touched('ecommerce_message_threads', 'ecommerce_messages', 'ecommerce_inquiries', 'ecommerce_notifications');

/**
 * A message belongs to its thread's store, whichever the writer named; the policy then judges that store.
 * A client chooses neither its time, from which the response time is measured, nor the store's sender id.
 */
create function app.place_message() returns trigger language plpgsql security definer set search_path = public as $$
begin
  new.store_id := coalesce((select store_id from ecommerce_message_threads where id = new.thread_id), new.store_id);
  if new.sender_type = 'store' then new.sender_id := new.store_id; end if;
  if current_setting('role') = 'authenticated' then new.created_at := now(); end if;
  return new;
end $$;
create trigger place before insert on ecommerce_messages for each row execute function app.place_message();

/** Keeps the thread's figures, and mails the store's messages to the customer, who has no inbox here. */
create function app.follow_message() returns trigger language plpgsql security definer set search_path = public as $$
declare
  from_store boolean := new.sender_type = 'store';
  unread boolean := new.message_status is distinct from 'read';
  thread ecommerce_message_threads;
  about online_orders;
  recipient text;
begin
  update ecommerce_message_threads t set
    last_message_at = greatest(t.last_message_at, new.created_at),
    last_message_by = coalesce(new.sender_name, new.sender_type),
    unread_count_store = t.unread_count_store + (unread and not from_store)::integer,
    unread_count_customer = t.unread_count_customer + (unread and from_store)::integer,
    first_response_time_minutes = coalesce(t.first_response_time_minutes, (
      select round(extract(epoch from new.created_at - min(m.created_at)) / 60, 2) from ecommerce_messages m
      where from_store and m.thread_id = t.id and m.sender_type = 'customer' and m.created_at <= new.created_at))
  where t.id = new.thread_id returning * into thread;
  if from_store and unread and new.environment = 'production' then
    -- A conversation may go on about a later order. A message that names none is about the one that was named last.
    select * into about from online_orders where store_id = new.store_id and id = (
      select (m.metadata ->> 'order_id')::uuid from ecommerce_messages m
      where m.thread_id = new.thread_id and m.sender_type = 'store' and m.metadata ? 'order_id'
      order by m.id = new.id desc, m.created_at desc limit 1);
    recipient := coalesce(nullif(trim(about.customer_email), ''), thread.customer_email);
    perform app.queue_customer_message(new.store_id, jsonb_build_object('to', recipient,
      'subject', coalesce('Order ' || about.order_number, nullif(thread.subject, ''), 'A message for you'),
      'text', array[new.message_content],
      -- Whoever has an order's link sees the order, so only its own customer gets it.
      'orderId', (select o.id from app.checkout_orders l join online_orders o on o.id = l.order_id
        where o.id = coalesce(about.id, thread.order_id) and o.store_id = new.store_id
          and lower(trim(o.customer_email)) = lower(trim(recipient)))));
  end if;
  return null;
end $$;
create trigger follow after insert on ecommerce_messages for each row
  when (new.is_internal_note is not true) execute function app.follow_message();

/** Clears the reader's unread count and marks the other side's messages read; with `p_again` also those read before. */
create function mark_thread_read(p_thread_id uuid, p_reader text, p_again boolean default false) returns void
language plpgsql security definer set search_path = public as $$
declare
  thread ecommerce_message_threads;
begin
  select * into thread from ecommerce_message_threads
  where id = p_thread_id and environment = 'production' for no key update;
  if p_reader = 'store' then
    perform app.require(thread.store_id, 'view_ecommerce');
  elsif p_reader is distinct from 'customer' or not coalesce(thread.customer_id = app.user_id() or exists (
    select from marketplace_customers c where c.id = thread.customer_id and c.user_id = app.user_id()), false) then
    perform app.refuse('This is not your conversation.');
  end if;
  update ecommerce_message_threads set
    unread_count_store = case when p_reader = 'store' then 0 else unread_count_store end,
    unread_count_customer = case when p_reader = 'customer' then 0 else unread_count_customer end
  where id = thread.id and case when p_reader = 'store' then unread_count_store else unread_count_customer end > 0;
  update ecommerce_messages set message_status = 'read', read_at = now()
  where thread_id = thread.id and sender_type <> p_reader and (p_again or message_status is distinct from 'read');
end $$;
select app.callable('mark_thread_read');

/** Over the threads of a store or of a customer, as far as the caller may read them. */
create function get_messaging_stats(p_owner_id uuid, p_side text) returns table (
  "totalThreads" integer, "activeThreads" integer, "resolvedThreads" integer, "avgResponseTime" numeric,
  "customerSatisfaction" numeric, "unreadMessages" integer, "unreadInInbox" integer
) language sql stable set search_path = public as $$
  select count(*)::integer, (count(*) filter (where status = 'active'))::integer,
    (count(*) filter (where status = 'resolved'))::integer, coalesce(avg(first_response_time_minutes), 0),
    coalesce(avg(customer_satisfaction), 0), coalesce(sum(unread), 0)::integer,
    coalesce(sum(unread) filter (where not is_archived), 0)::integer
  from ecommerce_message_threads,
    lateral (select case when p_side = 'customer' then unread_count_customer else unread_count_store end as unread) side
  where environment = 'production'
    and (p_side = 'customer' and customer_id = p_owner_id or p_side <> 'customer' and store_id = p_owner_id)
$$;
comment on function get_messaging_stats is
  '{{ totalThreads: number; activeThreads: number; resolvedThreads: number; avgResponseTime: number; customerSatisfaction: number; unreadMessages: number; unreadInInbox: number }[]}';
select app.callable('get_messaging_stats');

/** Opens a thread with an inquiry's text as its first message. A second call answers the same thread. */
create function convert_inquiry_to_thread(p_inquiry_id uuid) returns setof ecommerce_message_threads
language plpgsql set search_path = public as $$
declare
  i ecommerce_inquiries;
begin
  select * into i from ecommerce_inquiries where id = p_inquiry_id for update;
  if not found then raise exception 'Inquiry not found' using errcode = 'P0002'; end if;
  insert into ecommerce_message_threads (id, store_id, store_name, customer_id, customer_name, customer_email,
    customer_phone, subject, order_id, product_id, priority)
  values (i.id, i.store_id, 'Store', i.customer_id, i.customer_name, i.customer_email, i.customer_phone, i.subject,
    i.order_id, i.product_id, coalesce(i.priority, 'normal')) on conflict (id) do nothing;
  if found then
    insert into ecommerce_messages (store_id, thread_id, message_content, sender_type, sender_id, sender_name, attachments)
    values (i.store_id, i.id, coalesce(i.message, ''), 'customer', i.customer_id, i.customer_name, i.attachments);
    update ecommerce_inquiries set status = 'responded' where id = i.id;
  end if;
  return query select * from ecommerce_message_threads where id = i.id;
end $$;
select app.callable('convert_inquiry_to_thread');
