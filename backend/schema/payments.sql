-- Payments at the till: one way for all of them, whoever takes the money.
--
--   asked for --> received --> sale      the sale that a till has made with it; untied again only if a cashier picked it
--       |            |  ^  <-> tied      a sale that staff found for it afterwards; untied if it was the wrong one
--       v            |  |  --> invoice   an invoice that was recorded as paid under its number
--    refused         |  |  <-> elsewhere an invoice or online order that was recorded as paid without it, as staff have noted
--                    v  |
--                 returned               given back, as staff have noted; the note can be taken back
--
-- A payment is asked for by a till (app.ask_payment, or its own row in pending_c2b_payments), and received or refused by
-- the word of its provider (app.record_payment, app.confirm_c2b_payment). While it has no outcome it is unclaimed: its
-- checkout can use it, then every till, and the sales history lists it until somebody settles it.

create table store_payment_authorizations (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

-- What customers pay to the store's own M-Pesa number, and the tills' waits for it.
create table pending_c2b_payments (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  store_id uuid not null,
  -- In the store's currency; the customer is asked for the same in shillings.
  amount numeric not null,
  shillings numeric,
  phone_number text,
  reference_code text not null,
  transaction_id text,
  status text not null default 'pending' check (status in ('pending', 'confirmed')),
  expires_at timestamptz not null,
  confirmed_at timestamptz,
  checkout_key uuid,
  held_until timestamptz,
  outcome text check (outcome in ('sale', 'tied', 'invoice', 'elsewhere', 'returned')),
  sale_id uuid,
  settled_at timestamptz,
  settled_by uuid,
  picked_by uuid,
  created_at timestamptz not null default now()
);

create table payment_transaction_logs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  status text,
  error_message text,
  response_payload jsonb,
  created_at timestamptz not null default now()
);

-- Payments by link or phone that the till requested from a provider.
create table app.payments (
  id uuid not null default gen_random_uuid() unique,
  store_id uuid not null,
  provider text not null,
  reference text not null,
  asked_as text,
  amount numeric not null,
  currency text not null,
  charged numeric not null,
  received numeric,
  receipt text,
  channel text,
  phone text,
  refusal text,
  paid_at timestamptz,
  checkout_key uuid,
  held_until timestamptz,
  outcome text check (outcome in ('sale', 'tied', 'invoice', 'elsewhere', 'returned')),
  sale_id uuid,
  settled_at timestamptz,
  settled_by uuid,
  picked_by uuid,
  created_at timestamptz not null default now(),
  primary key (store_id, provider, reference)
);
comment on column app.payments.reference is 'The provider''s name for the request; our own id until the provider has answered.';
comment on column app.payments.asked_as is 'The name that we gave the request, by which a provider knows one that is sent again.';
comment on column app.payments.amount is 'In the store''s currency; charged is the same in the one that the provider was given.';
comment on column app.payments.received is 'What has come, in the store''s currency, where that can differ from the amount.';
comment on column app.payments.receipt is 'The provider''s own name for the money, once it has come.';
comment on column app.payments.picked_by is
  'Who chose it by hand for its sale, which had asked for none or for another one. So in pending_c2b_payments.';
comment on column app.payments.held_until is 'Until then only its own checkout may use the payment; null once that has given up.';

create table payment_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  cash boolean default false,
  paystack boolean default false,
  mpesa boolean default false,
  stripe boolean default false,
  paypal boolean default false,
  bank_transfer boolean default false,
  mpesa_integration_mode text default 'manual' check (mpesa_integration_mode in ('merchant_api', 'manual')),
  mpesa_environment text default 'sandbox' check (mpesa_environment in ('sandbox', 'production')),
  mpesa_callback_url text,
  auto_reconciliation boolean default false,
  default_payment_method text default 'cash' check (default_payment_method in ('cash', 'stripe', 'paypal', 'paystack', 'mpesa')),
  minimum_amount numeric default 0,
  maximum_amount numeric,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  cash_instore boolean,
  paystack_instore boolean,
  stripe_instore boolean,
  paypal_instore boolean,
  mpesa_instore boolean,
  mpesa_c2b_enabled boolean,
  mpesa_c2b_instore boolean,
  stripe_environment text check (stripe_environment in ('test', 'live')),
  paystack_environment text check (paystack_environment in ('test', 'live')),
  paypal_environment text check (paypal_environment in ('sandbox', 'live')),
  mpesa_business_number text,
  mpesa_c2b_timeout_minutes integer default 10,
  stripe_secret_key_vault_id text,
  bank_transfer_instore boolean,
  stripe_default_currency text,
  paypal_default_currency text,
  mpesa_c2b_validation_enabled boolean,
  stripe_publishable_key_vault_id text,
  stripe_webhook_secret_vault_id text,
  paypal_client_id_vault_id text,
  paypal_secret_vault_id text,
  paystack_public_key_vault_id text,
  paystack_secret_key_vault_id text,
  mpesa_api_key_vault_id text,
  mpesa_api_secret_vault_id text,
  mpesa_passkey_vault_id text,
  constraint payment_settings_store_id_key unique (store_id)
);

-- == keys and policies ==

alter table store_payment_authorizations add constraint store_payment_authorizations_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

alter table pending_c2b_payments add constraint pending_c2b_payments_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table pending_c2b_payments add constraint pending_c2b_payments_sale_id_fkey foreign key (store_id, sale_id) references sales (store_id, id);
alter table payment_transaction_logs add constraint payment_transaction_logs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table app.payments add constraint payments_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table app.payments add constraint payments_sale_id_fkey foreign key (store_id, sale_id) references sales (store_id, id);
alter table payment_settings add constraint payment_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on pending_c2b_payments (store_id, transaction_id);
create index on pending_c2b_payments (store_id, expires_at) where status = 'pending';
create index on pending_c2b_payments (store_id, confirmed_at desc) where status = 'confirmed' and outcome is null;
create index on pending_c2b_payments (store_id, settled_at desc) where outcome <> 'sale' or picked_by is not null;
create index on pending_c2b_payments (sale_id);
create index on payment_transaction_logs (store_id, created_at desc);
create index on app.payments (store_id, receipt);
create index on app.payments (store_id, checkout_key);
create index on app.payments (store_id, paid_at desc) where paid_at is not null and outcome is null;
create index on app.payments (store_id, settled_at desc) where outcome <> 'sale' or picked_by is not null;
create index on app.payments (sale_id);

select app.members('pending_c2b_payments', '{create_sales,view_sales}', '{create_sales}', rights := 'insert',
  only_rows := $$status = 'pending' and num_nonnulls(confirmed_at, transaction_id, held_until, outcome, sale_id, settled_at, settled_by, picked_by) = 0$$);
-- Whoever names the key of a checkout uses its payments.
select app.hide('pending_c2b_payments', 'checkout_key');
grant insert (checkout_key) on pending_c2b_payments to authenticated;
select app.members('payment_transaction_logs', '{create_sales,view_sales}');
select app.members('payment_settings', '{}', '{manage_settings}', rights := 'insert');
select app.hide('payment_settings', variadic array(
  select attname::text from pg_attribute
  where attrelid = 'payment_settings'::regclass and attname like '%\_vault\_id' and not attisdropped));

/** The providers that a store has switched on for customers online. A provider has a column of its name beside its environment. */
create function app.connected_providers(settings payment_settings) returns setof text language sql stable as $$
  select provider from jsonb_object_keys(to_jsonb(settings)) column_name, left(column_name, -length('_environment')) provider
  where column_name like '%\_environment' and to_jsonb(settings) -> provider = 'true'
$$;

-- == procedures ==

/** The money that has come. M-Pesa also reports the payment of a push as one to the store's number: that counts once. */
create view app.received_payments as
select id, store_id, provider, reference as requested_as,
  case when provider in ('mpesa_api', 'paypal') then coalesce(receipt, reference) else reference end as reference, receipt,
  coalesce(received, amount) as amount, phone as sender, paid_at as received_at, checkout_key, held_until, outcome, sale_id, settled_at, settled_by, picked_by,
  round(charged * coalesce(received, amount) / nullif(amount, 0), 2) as charged, upper(currency) as currency
from app.payments where paid_at is not null
union all
select id, store_id, 'mpesa_c2b', reference_code, coalesce(transaction_id, id::text), transaction_id,
  amount, phone_number, confirmed_at, checkout_key, held_until, outcome, sale_id, settled_at, settled_by, picked_by,
  coalesce(shillings, amount), 'KES'
from public.pending_c2b_payments c
where status = 'confirmed' and environment = 'production' and not exists (
  select from app.payments p
  where p.store_id = c.store_id and p.provider = 'mpesa_api' and p.receipt = c.transaction_id and p.paid_at is not null);

/** What part of a payment comes to in the currency that its provider charged, if that is another than the store's. */
create function app.as_charged(store uuid, payment text, part numeric, out charged numeric, out currency text)
language sql stable set search_path = public as $$
  select round(part * r.charged / r.amount, 2), r.currency from app.received_payments r
  where r.store_id = store and payment in (r.reference, r.receipt) and r.amount > 0
    and app.rate_to(store, r.currency) is distinct from 1
  limit 1
$$;

/** The payment method that a sale by this provider has. */
create function app.method_of(provider text) returns text language sql immutable as $$
  select case provider when 'mpesa_api' then 'mpesa' else provider end
$$;

/** Taken before a payment is asked for, matched or used, so that a store's payments are handled one at a time. */
create function app.lock_payments(store uuid) returns void language sql as $$
  select pg_advisory_xact_lock(hashtextextended('payments:' || store, 0))
$$;

/** Looks at a payment again later: whether it has come after all, or has come and still has no sale. */
create function app.follow_payment(payment uuid, store uuid, pause interval) returns void language sql as $$
  select app.enqueue('payments.follow-up', jsonb_build_object('paymentId', payment), app.now() + pause, payment::text, store)
$$;

-- == asking and receiving ==

/** The payment that a provider names, by its own reference or by the id that it was given. */
create function app.payment_named(store uuid, provider_name text, reference_or_id text) returns uuid language sql stable as $$
  select id from app.payments where store_id = store and provider = provider_name and reference = reference_or_id
  union all
  select id from app.payments where store_id = store and provider = provider_name and id = case when reference_or_id ~ '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then reference_or_id::uuid end
  limit 1
$$;

/**
 * Records what a checkout asks of a provider. With `once` that is done before the provider is asked, whose answer may be
 * lost: pressed again while the customer may still pay, the same request is returned.
 */
create function app.ask_payment(payment uuid, store uuid, provider_name text, provider_reference text, due numeric, due_charged numeric, charged_in text,
  checkout uuid, payer text default null, once boolean default false, out request app.payments, out is_new boolean)
language plpgsql set search_path = public as $$
begin
  perform app.lock_payments(store);
  if once then
    update app.payments p set held_until = case when p.paid_at is null then 'infinity' else p.held_until end
    where p.id = (
      select e.id from app.payments e
      where e.store_id = store and e.provider = provider_name and e.checkout_key = checkout and e.charged = due_charged
        and e.phone is not distinct from payer and num_nonnulls(e.outcome, e.refusal) = 0
        and case when e.paid_at is null then e.created_at > app.now() - interval '3 minutes'
          -- It has just been paid, and the till may not know it yet.
          else e.paid_at > app.now() - interval '15 seconds' end
      order by e.paid_at, e.created_at desc limit 1)
    returning * into request;
    is_new := false;
    if request.id is not null then return; end if;
  end if;
  insert into app.payments (id, store_id, provider, reference, asked_as, amount, charged, currency, checkout_key, phone, held_until, created_at)
  values (payment, store, provider_name, coalesce(provider_reference, payment::text), provider_reference, due, due_charged, charged_in, checkout, payer, 'infinity', app.now())
  returning * into request;
  is_new := true;
  -- M-Pesa's prompt ends after a minute, and its one report may be lost while the customer stands at the till.
  perform app.follow_payment(payment, store, case provider_name when 'mpesa_api' then interval '70 seconds' else interval '10 minutes' end);
end $$;

/**
 * Records that a requested payment has come, also if it is less than was asked for. False unless it covers the request;
 * `paid` is in the currency charged, and null where the provider names no amount.
 */
create function app.record_payment(store uuid, provider_name text, reference_or_id text, paid numeric, paid_in text, number text, via text default null) returns boolean
language plpgsql set search_path = public as $$
declare
  payment app.payments;
begin
  perform app.lock_payments(store);
  select * into payment from app.payments p
  where p.id = app.payment_named(store, provider_name, reference_or_id) and p.currency = coalesce(upper(paid_in), p.currency);
  if payment.id is null then return false; end if;
  -- Without its number, the payment of a push can't be told from one of the same phone that M-Pesa has reported to the store's.
  if provider_name = 'mpesa_api' and coalesce(number, payment.receipt) is null and exists (
    select from pending_c2b_payments c
    where c.store_id = store and c.status = 'confirmed' and coalesce(c.shillings, c.amount) = payment.charged
      and c.confirmed_at between payment.created_at and payment.created_at + interval '10 minutes'
      and app.ends_like_payer(payment.phone, c.phone_number) is not false
      and not exists (select from app.payments p where p.store_id = store and p.provider = provider_name and p.receipt = c.transaction_id)
  ) then
    return false;
  end if;
  if payment.paid_at is null then perform app.follow_payment(payment.id, store, '5 minutes'); end if;
  update app.payments p set refusal = null, receipt = coalesce(number, p.receipt), channel = coalesce(via, p.channel), paid_at = coalesce(p.paid_at, app.now()),
    held_until = case when p.paid_at is null then case when p.held_until is not null then app.now() + interval '1 minute' end else p.held_until end,
    received = greatest(p.received, case when paid <> p.charged then round(p.amount * paid / p.charged, 2) else p.amount end)
  where p.id = payment.id returning * into payment;
  -- A till may have used it already, as a payment to the store's number.
  update app.payments p set outcome = c.outcome, sale_id = c.sale_id, settled_at = c.settled_at, settled_by = c.settled_by,
    picked_by = c.picked_by
  from pending_c2b_payments c
  where p.id = payment.id and provider_name = 'mpesa_api' and c.store_id = store and c.transaction_id = payment.receipt and c.outcome is not null;
  return payment.received >= payment.amount;
end $$;

/** A currency's amount for one of the store's, which is KES while none is stored; null without an exchange rate. */
create function app.rate_to(store uuid, code text) returns numeric language sql stable set search_path = public as $$
  select case when own.code = upper(rate_to.code) then 1 else (
    select other.exchange_rate / base.exchange_rate from store_currencies other join store_currencies base using (store_id)
    where store_id = store and upper(other.currency_code) = upper(rate_to.code) and upper(base.currency_code) = own.code
      and other.exchange_rate > 0 and base.exchange_rate > 0) end
  from (select upper(coalesce((select currency_code from store_currencies where store_id = store and is_default limit 1), nullif(currency, ''), 'KES')) as code
    from stores where id = store) own
$$;

/** Takes in a till's payment that its provider reports and a restored backup lacks. Every till may use it. */
create function app.readmit_payment(store uuid, provider_name text, provider_reference text, paid numeric, paid_in text) returns void
language plpgsql set search_path = public as $$
begin
  perform app.lock_payments(store);
  insert into app.payments (store_id, provider, reference, amount, charged, currency, created_at)
  select store, provider_name, provider_reference, coalesce(round(paid / app.rate_to(store, paid_in), 2), 0), paid, upper(paid_in), app.now()
  where app.payment_named(store, provider_name, provider_reference) is null;
end $$;

/** M-Pesa takes whole shillings only, whatever the store's currency. */
create function app.ask_shillings() returns trigger language plpgsql security definer set search_path = public as $$
declare
  rate numeric := app.rate_to(new.store_id, 'KES');
begin
  if rate is null then raise exception 'The store has no exchange rate to KES, in which M-Pesa is paid.'; end if;
  new.shillings := ceil(new.amount * rate);
  return new;
end $$;
create trigger ask_shillings before insert on pending_c2b_payments for each row when (new.status = 'pending') execute function app.ask_shillings();

/**
 * What an incoming payment of this amount may be for: the newest wait of each checkout for one to the store's number, which
 * customers can only pay in whole shillings, and the open pushes, which M-Pesa reports there as well.
 */
create function app.awaited_from_mpesa(store uuid, paid numeric, payer text) returns table (id uuid, is_push boolean, is_payers boolean)
language sql stable set search_path = public as $$
  select open.id, open.is_push, right(regexp_replace(open.phone, '\D', '', 'g'), 9) is not distinct from right(regexp_replace(payer, '\D', '', 'g'), 9)
  from (
    (select distinct on (coalesce(checkout_key, c.id)) c.id, false as is_push, phone_number as phone from pending_c2b_payments c
     where store_id = store and environment = 'production' and status = 'pending' and expires_at > now()
       and paid in (coalesce(shillings, amount), ceil(coalesce(shillings, amount)))
     order by coalesce(checkout_key, c.id), created_at desc)
    union all
    select p.id, true, phone from app.payments p
    where store_id = store and provider = 'mpesa_api' and charged = paid and num_nonnulls(paid_at, refusal) = 0
      and created_at > app.now() - interval '10 minutes'
  ) open
$$;

/** The wait that an incoming payment ends, if it can be only one: the payer's own, else the only one of its amount. */
create function app.awaited_c2b_payment(store uuid, paid numeric, payer text) returns uuid language sql stable set search_path = public as $$
  select (array_agg(id))[1] from (
    select *, bool_or(is_payers and payer <> '') over () as is_payer_known from app.awaited_from_mpesa(store, paid, payer)
  ) open
  where is_payers or not coalesce(is_payer_known, false)
  having count(*) = 1 and not bool_or(is_push)
$$;

/**
 * Whether the last digits that M-Pesa shows of a payer's number are those of this phone; null if it shows none. It hides the
 * middle of the number, or writes a code with letters in its place.
 */
create function app.ends_like_payer(phone text, payer text) returns boolean language sql immutable as $$
  select right(regexp_replace(phone, '\D', '', 'g'), length(ending)) = ending
  from (select right(substring(payer from '^[^[:alpha:]]*?(\d+)$'), 9)) shown (ending)
$$;

/** Records a reported payment to the store's number, once. What no single checkout waits for is offered to all tills. */
create function app.confirm_c2b_payment(store uuid, paid numeric, transaction text, payer text) returns void
language plpgsql set search_path = public as $$
declare
  push app.payments;
  payment uuid;
begin
  perform app.lock_payments(store);
  if exists (select from pending_c2b_payments p where p.store_id = store and p.transaction_id = transaction) then return; end if;
  select * into push from app.payments where store_id = store and provider = 'mpesa_api' and receipt = transaction;
  if push.id is null then
    -- A push whose own report was lost has been found paid, without this number.
    update app.payments set receipt = transaction where id = (
      select p.id from app.payments p
      where p.store_id = store and p.provider = 'mpesa_api' and p.paid_at is not null and p.receipt is null and p.charged = paid
        and p.created_at > app.now() - interval '10 minutes' and app.ends_like_payer(p.phone, payer)
        -- It may as well be that of a push which is still open.
        and not exists (select from app.payments o where o.store_id = store and o.provider = 'mpesa_api' and o.charged = paid
          and num_nonnulls(o.paid_at, o.refusal) = 0 and o.created_at > app.now() - interval '10 minutes' and app.ends_like_payer(o.phone, payer))
      order by p.created_at limit 1)
    returning * into push;
  end if;
  update pending_c2b_payments set status = 'confirmed', confirmed_at = app.now(), transaction_id = transaction,
    -- Of a payment in the store's own currency all counts: it may turn out to be for another sale, with other cents.
    amount = case app.rate_to(store, 'KES') when 1 then paid else round(amount * paid / coalesce(shillings, amount), 2) end,
    -- The cashier compares it with the customer's phone, so another payer's number replaces the one that was awaited.
    phone_number = case when app.ends_like_payer(phone_number, payer) = false then payer else coalesce(phone_number, payer) end,
    held_until = app.now() + interval '5 minutes'
  where push.id is null and id = app.awaited_c2b_payment(store, paid, payer)
  returning id into payment;
  if payment is null then
    insert into pending_c2b_payments (store_id, amount, shillings, phone_number, reference_code, transaction_id, status, expires_at, confirmed_at,
      outcome, sale_id, settled_at, settled_by)
    values (store, coalesce(round(paid / app.rate_to(store, 'KES'), 2), 0), paid, payer, 'PAY-' || transaction, transaction, 'confirmed', now(),
      app.now(), push.outcome, push.sale_id, push.settled_at, push.settled_by)
    returning id into payment;
  end if;
  if push.id is null then perform app.follow_payment(payment, store, '5 minutes'); end if;
end $$;

-- == using ==

/**
 * Ends the way of a payment, under both names if M-Pesa has reported it twice. Without an outcome it is unclaimed again. A
 * sale that takes a payment which its own checkout didn't ask for is told with who picked it.
 */
create function app.settle_payment(payment uuid, how text, sale uuid default null) returns void
language plpgsql set search_path = public as $$
declare
  store uuid;
  number text;
  picker uuid;
  moment timestamptz := case when how is not null then app.now() end;
  person uuid := case when how is not null then app.user_id() end;
begin
  select r.store_id, case when r.provider in ('mpesa_api', 'mpesa_c2b') then r.receipt end, case when how = 'sale' then coalesce(r.picked_by,
    case when r.checkout_key is distinct from (select s.checkout_key from sales s where s.id = sale) then person end) end
  into store, number, picker from app.received_payments r where r.id = payment;
  update app.payments set outcome = how, sale_id = sale, settled_at = moment, settled_by = person, picked_by = picker
  where id = payment or store_id = store and provider = 'mpesa_api' and receipt = number;
  update pending_c2b_payments set outcome = how, sale_id = sale, settled_at = moment, settled_by = person, picked_by = picker
  where id = payment or store_id = store and transaction_id = number;
  if picker is not null then
    perform app.note_activity(store, 'update', 'payments', payment::text, r.reference,
      jsonb_build_object('picked_for_sale', jsonb_build_object('from', null, 'to', '#' || right(sale::text, 12))),
      app.money_text(store, r.amount))
    from app.received_payments r where r.id = payment;
  end if;
end $$;

/** What may be missing from a payment: M-Pesa takes no cents, so customers who owe some may leave them out. */
create function app.unpayable(store uuid) returns numeric language sql stable set search_path = public as $$
  select case app.rate_to(store, 'KES') when 1 then 0.99 else 0 end
$$;

/**
 * Verifies a sale's payment. Cash needs no proof; any other payment must have been `reported` by its provider, and one that
 * is too small is made up by what else its checkout has received. `method` is how the sale was paid.
 */
create function app.claim_payment(store uuid, payload jsonb, due numeric, out reported boolean, out method text, out payments uuid[])
language plpgsql set search_path = public as $$
declare
  provider_name text := coalesce(payload ->> 'payment_provider', 'manual');
  payment_reference text := payload ->> 'payment_reference';
  checkout uuid := payload ->> 'checkout_key';
  change numeric := payload ->> 'change';
  -- To the store's number; a push may have reported it since.
  picked_payment pending_c2b_payments;
  payment app.received_payments;
  paid numeric;
begin
  method := coalesce(payload ->> 'payment_method', 'cash');
  reported := provider_name not in ('cash', 'manual') or method <> 'cash' or payload ->> 'c2b_payment_id' is not null;
  payments := '{}';
  if not reported then
    if change < 0 then raise exception 'The amount received is smaller than the total.'; end if;
    if change >= 'Infinity' then raise exception 'The change is no amount.'; end if;
    return;
  end if;
  method := app.method_of(provider_name);
  perform app.lock_payments(store);
  if provider_name = 'mpesa_c2b' then
    select * into picked_payment from pending_c2b_payments
    where id = (payload ->> 'c2b_payment_id')::uuid and store_id = store and (payment_reference is null or payment_reference in (transaction_id, id::text));
  end if;
  select r.* into payment from app.received_payments r
  where r.store_id = store and r.outcome is null
    and (r.checkout_key is not distinct from checkout or r.held_until is null or r.held_until <= app.now())
    and case when provider_name = 'mpesa_c2b' then r.id = picked_payment.id or r.provider = 'mpesa_api' and r.receipt = picked_payment.transaction_id
      else r.provider = provider_name and payment_reference in (r.requested_as, r.receipt, r.id::text) end;
  if payment.id is null then raise exception 'This payment is not confirmed, or another sale has used it.'; end if;
  payments := array[payment.id];
  paid := payment.amount;
  if paid < due then
    select payments || array_agg(id), payment.amount + sum(amount) into payments, paid from (
      select r.id, r.amount, sum(r.amount) over (order by r.received_at, r.id) - r.amount as before from app.received_payments r
      where r.store_id = store and r.checkout_key = checkout and r.outcome is null and r.id <> payment.id
    ) further where before < due - payment.amount;
  end if;
  if coalesce(paid, payment.amount) < due - app.unpayable(store) then
    raise exception 'The payment of % is smaller than the total of %.', coalesce(paid, payment.amount), due;
  end if;
end $$;

/** An invoice that is recorded as paid under the number of a payment has used that payment. */
create function app.use_for_invoice(store uuid, number text) returns void language plpgsql set search_path = public as $$
begin
  if coalesce(trim(number), '') = '' then return; end if;
  perform app.lock_payments(store);
  perform app.settle_payment(id, 'invoice') from app.received_payments
  where store_id = store and outcome is null and lower(trim(number)) in (lower(reference), lower(receipt));
end $$;

/**
 * What a checkout has to know of payments: its own that have come or were refused, and those without a sale that it may
 * use, the newest first.
 */
create function get_till_payments(p_store_id uuid, p_checkout_key uuid) returns table (
  id uuid, provider text, requested_as text, reference text, amount numeric, sender text, received_at timestamptz, is_own boolean, refusal text
) language plpgsql stable security definer set search_path = public as $$
#variable_conflict use_column
begin
  perform app.require(p_store_id, 'create_sales');
  return query
  select p.id, p.provider, p.reference, p.reference, p.amount, p.phone, null::timestamptz, true, p.refusal
  from app.payments p where p.store_id = p_store_id and p.checkout_key = p_checkout_key and p.refusal is not null
  union all
  (select r.id, r.provider, r.requested_as, r.reference, r.amount, r.sender, r.received_at, r.checkout_key is not distinct from p_checkout_key, null
   from app.received_payments r
   where r.store_id = p_store_id and r.outcome is null
     and (r.checkout_key = p_checkout_key or r.held_until is null or r.held_until <= app.now())
   order by r.checkout_key is not distinct from p_checkout_key desc, r.received_at desc limit 100);
end $$;
select app.callable('get_till_payments');
comment on function get_till_payments is '{{
  id: string; provider: string; requested_as: string; reference: string; amount: number; sender: string | null
  received_at: string | null; is_own: boolean; refusal: string | null
}[]}';

/**
 * Sets a payment aside for a checkout, so that no other till uses it. Put back, every till may use it again: only a checkout
 * that has it can do that, or any cashier could take what another's customer has just paid.
 */
create function pick_payment(p_store_id uuid, p_payment_id uuid, p_checkout_key uuid default null, p_puts_back boolean default false)
returns void language plpgsql security definer set search_path = public as $$
declare
  new_key uuid := case when not p_puts_back then p_checkout_key end;
  until timestamptz := case when new_key is not null then app.now() + interval '5 minutes' end;
  picker uuid := case when new_key is not null then app.user_id() end;
begin
  perform app.require(p_store_id, 'create_sales');
  perform app.lock_payments(p_store_id);
  if not exists (
    select from app.received_payments where id = p_payment_id and store_id = p_store_id and outcome is null
      and (checkout_key = p_checkout_key or held_until is null or held_until <= app.now())
  ) then
    raise exception 'Another till has used this payment meanwhile.';
  end if;
  update app.payments set checkout_key = new_key, held_until = until, picked_by = picker where id = p_payment_id;
  update pending_c2b_payments set checkout_key = new_key, held_until = until, picked_by = picker where id = p_payment_id;
end $$;
select app.callable('pick_payment');

/**
 * The till no longer waits for the payments of a checkout: what comes all the same is offered to every till at once. So is
 * what has come, if the cashier leaves the checkout.
 */
create function stop_payment_wait(p_store_id uuid, p_checkout_key uuid, p_leaves boolean default false) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'create_sales');
  perform app.lock_payments(p_store_id);
  update app.payments set held_until = null where store_id = p_store_id and checkout_key = p_checkout_key and (p_leaves or paid_at is null);
  update pending_c2b_payments set expires_at = least(expires_at, now()), held_until = case when not p_leaves then held_until end
  where store_id = p_store_id and checkout_key = p_checkout_key and (p_leaves or status = 'pending');
end $$;
select app.callable('stop_payment_wait');

/** Tells the store of a payment that has come and has no sale, once. */
create function app.notify_if_unclaimed(payment uuid) returns void language sql set search_path = public as $$
  select app.notify(store_id, 'payment_unclaimed', id) from app.received_payments r
  where id = payment and outcome is null and not exists (
    select from transactional_notification_logs l
    where l.store_id = r.store_id and l.trigger_key = 'payment_unclaimed' and l.record_id = r.id::text)
$$;

-- == the sales history ==

/**
 * What a sale was paid with, as the providers name it, and who picked that by hand; also what is left to cash beside that, or
 * what the customer is owed. M-Pesa takes whole shillings, so less than one is rounding.
 */
create function app.payments_of(sale uuid) returns jsonb language sql stable security definer set search_path = public as $$
  select jsonb_agg(jsonb_build_object('reference', reference, 'picked_by', picked_by) order by amount desc nulls last, id)
  from (
    select coalesce(r.receipt, r.reference) as reference, u.name as picked_by, r.amount, r.id
    from app.received_payments r left join users u on u.id = r.picked_by where r.sale_id = sale
    union all
    select app.money_text(s.store_id, app.cash_part(s)) || ' in cash', null, null, s.id
    from sales s where s.id = sale and s.payment_method <> 'cash' and app.cash_part(s) > 0
    union all
    select app.money_text(s.store_id, paid.amount - s.total) || ' too much', null, null, s.id
    from sales s cross join lateral (select sum(amount) as amount from app.received_payments where sale_id = s.id) paid
    where s.id = sale and s.payment_method <> 'cash' and (paid.amount - s.total) * coalesce(app.rate_to(s.store_id, 'KES'), 1) >= 1
  ) parts
$$;

/** The sales whose payments have this text in a reference. */
create function app.sales_paid_as(store uuid, search text) returns setof uuid language sql stable security definer set search_path = public as $$
  select sale_id from app.received_payments
  where store_id = store and sale_id is not null and strpos(lower(concat_ws(' ', requested_as, reference, receipt)), search) > 0
$$;

/** What a sale has taken in cash: all that no payment has brought, but for cents that M-Pesa doesn't take. */
create function app.cash_part(sale sales) returns numeric language sql stable set search_path = public as $$
  select case when (sale).payment_method = 'cash' then (sale).total else coalesce((
    select case when sum(amount) >= (sale).total or sum(amount) >= (sale).total - app.unpayable((sale).store_id) then 0
      else (sale).total - sum(amount) end
    from app.received_payments where sale_id = (sale).id), 0) end
$$;

/**
 * The payments that nobody has claimed, or those that staff have settled or picked by hand, the newest first; `found` is how
 * many there are.
 */
create function find_payments(p_store_id uuid, p_settled boolean default false, p_offset integer default 0, p_limit integer default 25)
returns table (id uuid, provider text, reference text, amount numeric, charged numeric, currency text, sender text, received_at timestamptz,
  outcome text, sale_id uuid, settled_at timestamptz, settled_by text, is_picked boolean, found integer)
language plpgsql stable security definer set search_path = public as $$
#variable_conflict use_column
begin
  perform app.require(p_store_id, 'view_sales');
  return query
  select r.id, r.provider, r.reference, r.amount, r.charged, r.currency, r.sender, r.received_at, r.outcome, r.sale_id, r.settled_at, u.name,
    r.picked_by is not null, count(*) over ()::integer
  from (
    select * from app.received_payments where not p_settled and store_id = p_store_id and outcome is null
    union all
    select * from app.received_payments where p_settled and store_id = p_store_id and outcome is not null
      and (outcome <> 'sale' or picked_by is not null)
  ) r left join users u on u.id = case when r.outcome = 'sale' then r.picked_by else r.settled_by end
  order by coalesce(r.settled_at, r.received_at) desc, r.id offset greatest(p_offset, 0) limit least(p_limit, 100);
end $$;
select app.callable('find_payments');
comment on function find_payments is '{{
  id: string; provider: string; reference: string; amount: number; charged: number | null; currency: string; sender: string | null
  received_at: string; outcome: string | null; sale_id: string | null; settled_at: string | null; settled_by: string | null
  is_picked: boolean; found: number
}[]}';

/**
 * The sales that a payment may have been for: recorded as paid in cash, at least in part, and rung up around the time that it
 * came. First those that it pays exactly, then the nearest in time: the customer may have paid too much, or the rest in cash.
 */
create function find_sales_to_tie(p_store_id uuid, p_payment_id uuid) returns table (
  id uuid, created_at timestamptz, processed_by_name text, cash numeric
) language plpgsql stable security definer set search_path = public as $$
#variable_conflict use_column
begin
  perform app.require_to(p_store_id, 'settle_payments');
  return query
  select s.id, s.created_at, s.processed_by_name, c.cash
  from app.received_payments r
  join sales s on s.store_id = r.store_id and s.created_at between r.received_at - interval '1 day' and r.received_at + interval '1 day'
  cross join lateral (select app.cash_part(s) as cash) c
  where r.id = p_payment_id and r.store_id = p_store_id and c.cash > 0
  order by r.amount in (c.cash, ceil(c.cash), floor(c.cash)) desc, abs(extract(epoch from s.created_at - r.received_at)) limit 50;
end $$;
select app.callable('find_sales_to_tie');
comment on function find_sales_to_tie is '{{ id: string; created_at: string; processed_by_name: string | null; cash: number }[]}';

/**
 * Names the payments that a sale has now, after `cash` of it had been taken for paid in cash, and moves the difference in
 * the books.
 */
create function app.follow_payments_of(sale sales, cash numeric) returns void language plpgsql set search_path = public as $$
declare
  main app.received_payments;
  paid_sale sales;
  booked_cash numeric := cash;
  moved_cash numeric;
begin
  select * into main from app.received_payments where sale_id = sale.id order by amount desc, id limit 1;
  update sales set payment_method = coalesce(app.method_of(main.provider), 'cash'), payment_provider = coalesce(main.provider, 'cash'),
    payment_reference = main.reference, change = 0
  where id = sale.id returning * into paid_sale;
  if not exists (select from journal_entries where store_id = sale.store_id and reference_type = 'SALE' and reference_id = sale.id::text) then
    -- The entry to come takes all of the sale for cash or none of it, whatever has been moved before.
    select case when paid_sale.payment_method = 'cash' then paid_sale.total else 0 end + coalesce(sum(l.debit_amount - l.credit_amount), 0)
    into booked_cash from journal_entries e join journal_entry_lines l on l.journal_entry_id = e.id
    join chart_of_accounts a on a.id = l.account_id and a.account_code = '1001'
    where e.store_id = sale.store_id and e.reference_type = 'SALE_PAYMENT' and e.reference_id = sale.id::text;
  end if;
  moved_cash := booked_cash - app.cash_part(paid_sale);
  perform app.post_transfer(sale.store_id, 'SALE_PAYMENT', sale.id, 'PAY', 'the payment of a sale',
    case when moved_cash < 0 then 'Sale paid in cash after all' else 'Sale not paid in cash' end, moved_cash,
    array['1002', 'Payment ' || coalesce(main.reference, sale.payment_reference)], '{1001,Cash of the sale}');
  perform app.note_activity(sale.store_id, 'update', 'sales', sale.id::text, '#' || right(sale.id::text, 12),
    jsonb_build_object('payment_method', jsonb_build_object('from', sale.payment_method, 'to', paid_sale.payment_method),
      'payment_reference', jsonb_build_object('from', sale.payment_reference, 'to', paid_sale.payment_reference)),
    app.money_text(sale.store_id, sale.total));
end $$;

/**
 * Settles an unclaimed payment by hand: 'returned' notes that it was given back, 'elsewhere' that it paid what isn't a sale,
 * and 'tied' makes it the payment of a sale that was recorded as paid in cash, which takes the same amount out of what the
 * drawer should hold. Null takes that back, and also what a cashier has picked by hand: the payment is unclaimed again, and
 * its sale counts as paid in cash.
 */
create function resolve_payment(p_store_id uuid, p_payment_id uuid, p_outcome text default null, p_sale_id uuid default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  payment app.received_payments;
  sale sales;
  cash numeric;
begin
  perform app.require_to(p_store_id, 'settle_payments');
  perform app.lock_payments(p_store_id);
  select * into payment from app.received_payments where id = p_payment_id and store_id = p_store_id;
  if payment.id is null then raise exception 'This payment was not found.'; end if;
  if (payment.outcome, payment.sale_id) is not distinct from (p_outcome, p_sale_id) then return; end if;
  if payment.outcome is not null and (p_outcome is not null or payment.outcome = 'invoice'
    or payment.outcome = 'sale' and payment.picked_by is null) then
    raise exception 'This payment has been settled meanwhile.';
  elsif (p_outcome is not distinct from 'tied') <> (p_sale_id is not null) or p_outcome not in ('tied', 'elsewhere', 'returned') then
    raise exception 'A payment is tied to a sale or given back.' using errcode = '22023';
  end if;

  if p_sale_id is null and payment.sale_id is null then
    perform app.note_activity(p_store_id, 'update', 'payments', payment.id::text, payment.reference,
      jsonb_build_object(case when 'elsewhere' in (p_outcome, payment.outcome) then 'paid_invoice_or_order' else 'given_back' end,
        jsonb_build_object('from', payment.outcome is not null, 'to', p_outcome is not null)),
      app.money_text(p_store_id, payment.amount));
    perform app.settle_payment(payment.id, p_outcome);
    return;
  end if;
  select * into sale from sales where id = coalesce(p_sale_id, payment.sale_id) and store_id = p_store_id for no key update;
  if sale.id is null then raise exception 'This sale was not found.'; end if;
  cash := app.cash_part(sale);
  if p_outcome = 'tied' then
    if cash = 0 then raise exception 'This sale is already paid. Give the payment back.'; end if;
  elsif exists (select from refunds where store_id = p_store_id and provider = app.method_of(payment.provider)
    and reference = coalesce(payment.receipt, payment.reference)) then
    raise exception 'A return of this sale was refunded through this payment, so it stays with the sale.';
  end if;
  perform app.settle_payment(payment.id, p_outcome, p_sale_id);
  perform app.follow_payments_of(sale, cash);
end $$;
select app.callable('resolve_payment');
