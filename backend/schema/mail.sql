-- What stores send through the platform's own mail server.

create table app.platform_mails (
  store_id uuid primary key,
  hour timestamptz not null,
  sent integer not null
);

-- == keys and policies ==

alter table app.platform_mails add foreign key (store_id) references stores (id) on delete cascade;

-- == procedures ==

/**
 * How many mails a store may send in an hour: `base` when it is new, as many more for each day of its first month, and
 * five for each order that a shopper has paid at the checkout in the last month.
 */
create function app.mail_allowance(store uuid, base integer) returns integer
language sql stable set search_path = public as $$
  select base * (1 + least(greatest(extract(day from app.now() - s.created_at), 0), 30))::integer + 5 * (
    select count(*)::integer from online_orders o
    join app.checkout_orders l on l.order_id = o.id join app.shop_checkouts c on c.id = l.checkout_id
    where o.store_id = s.id and o.total_amount > 0 and c.status = 'paid' and o.created_at > app.now() - interval '30 days')
  from stores s where s.id = store
$$;

/**
 * Counts a mail that the store is about to send. Returns the seconds that it has to wait; 0 if it may go. Mails that
 * somebody expects, such as the confirmation of an order, have the allowance once more when the others have used it up.
 */
create function app.take_mail(store uuid, base integer, may_wait boolean) returns integer
language plpgsql set search_path = public as $$
declare
  present constant timestamptz := date_trunc('hour', app.now());
begin
  insert into app.platform_mails as m (store_id, hour, sent) values (store, present, 1)
  on conflict (store_id) do update
    set hour = present, sent = case when m.hour = present then m.sent + 1 else 1 end
    where m.hour <> present or m.sent < app.mail_allowance(store, base) * case when may_wait then 1 else 2 end;
  return case when found then 0
    else ceil(extract(epoch from present + interval '1 hour' - app.now()))::integer end;
end $$;

create function app.is_store_mail(job text) returns boolean language sql immutable as $$
  select job in ('mail.customer-message', 'messages.send', 'mail.send')
$$;

/** Spreads a store's due mails over the next hours, so that they don't all try again in the first of them. */
create function app.postpone_mails(store uuid, base integer, may_wait boolean) returns void
language plpgsql set search_path = public as $$
declare
  allowance constant integer := greatest(1, app.mail_allowance(store, base));
  waiting constant integer := (select count(*) from app.jobs
    where store_id = store and app.is_store_mail(name) and lease is null and run_at > app.now());
begin
  update app.jobs j
  set run_at = date_trunc('hour', app.now()) + make_interval(hours => 1 + ((waiting + mail.place) / allowance)::integer)
  from (
    select id, row_number() over (order by run_at, id) as place from app.jobs
    where store_id = store and app.is_store_mail(name) and lease is null and run_at <= app.now()
      and (not may_wait or name <> 'messages.send' or payload ->> 'trigger' = 'customer_welcome')
  ) mail
  where mail.id = j.id;
end $$;

/**
 * What a store has written to people isn't sent once it is suspended: for one that sends spam, that is the reason. Its
 * customers still hear of their orders.
 */
create function app.drop_waiting_mails() returns trigger language plpgsql security definer set search_path = public as $$
begin
  delete from app.jobs where store_id = new.id and lease is null
    and (name = 'mail.customer-message' or name = 'messages.send' and payload ->> 'trigger' = 'customer_welcome');
  return null;
end $$;
create trigger drop_waiting_mails after update of is_active on stores for each row
  when (old.is_active and not new.is_active) execute function app.drop_waiting_mails();

/** How many of a store's mails wait because it has sent what it may in this hour, and until when. */
create function get_waiting_mails(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_ecommerce', 'view_integrations');
  return (
    select jsonb_build_object('waiting', count(*), 'next_at', min(run_at)) from app.jobs
    where store_id = p_store_id and app.is_store_mail(name) and attempts = 0 and run_at > app.now());
end $$;
select app.callable('get_waiting_mails');
comment on function get_waiting_mails is '{{ waiting: number; next_at: string | null }}';
