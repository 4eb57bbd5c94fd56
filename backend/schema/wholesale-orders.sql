-- From quote to payment. Each step changes stock, credit and the ledger in one
-- transaction, and locks the buyer's account first, so that steps for one buyer take turns.

create table b2b_approvals (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  requested_by uuid,
  decided_by uuid,
  subject_type text not null,
  amount_cents bigint,
  threshold_cents bigint,
  currency text,
  requested_at timestamptz not null default now(),
  purchase_order_id uuid,
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected')),
  decided_at timestamptz,
  reason text
);

create table b2b_rfqs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  line_items jsonb not null default '[]',
  status text not null default 'open' check (status in ('open', 'quoted', 'declined')),
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  unique (store_id, id)
);

create table b2b_quotes (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  rfq_id uuid,
  buyer_account_id uuid not null,
  status text not null check (status in ('draft', 'sent', 'accepted', 'rejected', 'expired')),
  line_items jsonb not null default '[]',
  currency text not null default 'USD',
  subtotal numeric not null default 0,
  tax_amount numeric not null default 0,
  total numeric not null default 0,
  valid_until date,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  unique (store_id, id)
);

create table b2b_purchase_orders (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  quote_id uuid,
  po_number text not null,
  status text not null default 'issued' check (status in ('issued', 'confirmed', 'partially_fulfilled', 'fulfilled', 'cancelled')),
  payment_terms text,
  total numeric not null,
  line_items jsonb not null default '[]',
  -- Paid before it ships, and so outside the credit limit.
  requires_payment boolean not null default false,
  tax_amount numeric not null default 0,
  note text,
  shipping_address jsonb,
  cancellation_reason text,
  idempotency_key text,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  unique (store_id, id)
);

create table b2b_fulfillments (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  purchase_order_id uuid not null,
  line_items jsonb not null default '[]',
  -- The units that left, of goods with codes.
  unit_ids uuid[] not null default '{}',
  tracking_number text,
  idempotency_key text,
  created_at timestamptz not null default now()
);

create table b2b_invoices (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  purchase_order_id uuid,
  -- Set on a direct order that is paid up front: the id by which its buyer reports the payment.
  online_order_id uuid unique,
  invoice_number text not null,
  status text not null default 'issued' check (status in ('issued', 'partially_paid', 'overdue', 'paid', 'void')),
  amount numeric not null,
  amount_paid numeric not null default 0,
  due_date date,
  payment_claimed_at timestamptz,
  void_reason text,
  created_at timestamptz not null default now(),
  unique (store_id, id)
);

create table b2b_payments (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  invoice_id uuid not null,
  -- Negative where money was given back.
  amount numeric not null,
  payment_method text not null,
  payment_reference text,
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table b2b_approvals add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_rfqs add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_quotes add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_purchase_orders add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_fulfillments add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_invoices add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_payments add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_approvals add foreign key (store_id, buyer_account_id)
  references b2b_buyer_accounts (store_id, id);
alter table b2b_rfqs add foreign key (store_id, buyer_account_id)
  references b2b_buyer_accounts (store_id, id);
alter table b2b_quotes add foreign key (store_id, buyer_account_id)
  references b2b_buyer_accounts (store_id, id);
alter table b2b_purchase_orders add foreign key (store_id, buyer_account_id)
  references b2b_buyer_accounts (store_id, id);
alter table b2b_invoices add foreign key (store_id, buyer_account_id)
  references b2b_buyer_accounts (store_id, id);
alter table b2b_approvals add foreign key (store_id, requested_by)
  references b2b_buyer_users (store_id, id);
alter table b2b_approvals add foreign key (store_id, decided_by)
  references b2b_buyer_users (store_id, id);
alter table b2b_approvals add foreign key (store_id, purchase_order_id)
  references b2b_purchase_orders (store_id, id);
alter table b2b_quotes add foreign key (store_id, rfq_id)
  references b2b_rfqs (store_id, id);
alter table b2b_purchase_orders add foreign key (store_id, quote_id)
  references b2b_quotes (store_id, id);
alter table b2b_fulfillments add foreign key (store_id, purchase_order_id)
  references b2b_purchase_orders (store_id, id);
alter table b2b_invoices add foreign key (store_id, purchase_order_id)
  references b2b_purchase_orders (store_id, id);
alter table b2b_payments add foreign key (store_id, invoice_id)
  references b2b_invoices (store_id, id);

create index on b2b_approvals (store_id);
create index on b2b_approvals (buyer_account_id);
create index on b2b_approvals (requested_by);
create index on b2b_approvals (decided_by);
create index on b2b_rfqs (store_id, created_at desc);
create index on b2b_rfqs (buyer_account_id);
create index on b2b_quotes (store_id, created_at desc);
create index on b2b_quotes (rfq_id);
create index on b2b_quotes (buyer_account_id);
create index on b2b_purchase_orders (store_id, created_at desc);
create index on b2b_purchase_orders (buyer_account_id);
create index on b2b_fulfillments (store_id, created_at desc);
create index on b2b_fulfillments (purchase_order_id);
create index on b2b_invoices (store_id, created_at desc);
create index on b2b_invoices (buyer_account_id);
create index on b2b_approvals (purchase_order_id);
create index on b2b_payments (invoice_id);
create unique index on b2b_invoices (purchase_order_id) where status <> 'void';
-- The one above doesn't find those that are void.
create index on b2b_invoices (purchase_order_id);
create unique index on b2b_purchase_orders (quote_id);
create unique index on b2b_purchase_orders (buyer_account_id, idempotency_key);

select app.members('b2b_quotes', '{view_b2b}', '{manage_b2b}', rights => 'insert');
select app.members('b2b_approvals', '{view_b2b}');
select app.members('b2b_rfqs', '{view_b2b}');
select app.members('b2b_purchase_orders', '{view_b2b}');
select app.members('b2b_fulfillments', '{view_b2b}');
select app.members('b2b_invoices', '{view_b2b}');
select app.members('b2b_payments', '{view_b2b}');

comment on column b2b_rfqs.line_items is '{{ variant_id: string; quantity: number }[]}';
comment on column b2b_fulfillments.line_items is '{{ variant_id: string; quantity: number }[]}';
comment on column b2b_quotes.line_items is
  '{{ variant_id: string; quantity: number; unit_price: number; name?: string | null; sku?: string | null }[]}';
comment on column b2b_purchase_orders.line_items is
  '{{ variant_id: string; quantity: number; name: string | null; sku: string | null }[]}';

-- == procedures ==

select app.emits('b2b_rfqs', 'b2b.rfq.created', 'insert', '{id,buyer_account_id,line_items}');
select app.emits('b2b_quotes', 'b2b.quote.sent', 'insert', '{id,buyer_account_id,total,currency}', $$new.status = 'sent'$$);
select app.emits('b2b_purchase_orders', 'b2b.po.issued', 'insert', '{id,po_number,buyer_account_id,total}');
select app.emits('b2b_invoices', 'b2b.invoice.issued', 'insert', '{id,invoice_number,buyer_account_id,amount,due_date}');
select app.emits('b2b_approvals', 'b2b.approval.requested', 'insert', '{id,buyer_account_id,amount_cents}');
select app.emits(target::regclass, prefix || status, 'update', columns::text[],
  format('new.status = %1$L and old.status <> %1$L', status))
from (values
  ('b2b_quotes', 'b2b.quote.', '{accepted,rejected}', '{id,buyer_account_id,total,currency}'),
  ('b2b_purchase_orders', 'b2b.po.', '{confirmed,fulfilled}', '{id,po_number,buyer_account_id,total}'),
  ('b2b_invoices', 'b2b.invoice.', '{paid,overdue}', '{id,invoice_number,buyer_account_id,amount,due_date}'),
  ('b2b_approvals', 'b2b.approval.', '{approved,rejected}', '{id,buyer_account_id,amount_cents}')
) events (target, prefix, statuses, columns), unnest(statuses::text[]) status;
select app.emits('b2b_buyer_accounts', type, 'update', '{id,customer_id,credit_limit,credit_used}', condition)
from (values
  ('b2b.buyer.on_hold', 'new.on_hold and not old.on_hold'),
  ('b2b.buyer.released', 'old.on_hold and not new.on_hold'),
  ('b2b.credit.threshold_reached',
    'new.credit_limit > 0 and new.credit_used >= new.credit_limit * 0.8 and old.credit_used < old.credit_limit * 0.8'),
  ('b2b.credit.exhausted',
    'new.credit_limit > 0 and new.credit_used >= new.credit_limit and old.credit_used < old.credit_limit')
) events (type, condition);

/** One line for each variant, in the order of first mention. Repeats at different prices keep their sum. */
create function app.wholesale_lines(store uuid, items jsonb)
returns table (variant_id uuid, quantity numeric, unit_price numeric, line_total numeric, name text, sku text)
language plpgsql stable set search_path = public as $$
declare
  fault text;
begin
  if jsonb_typeof(items) is distinct from 'array' or jsonb_array_length(items) not between 1 and 500 then
    raise exception 'Add between 1 and 500 items.';
  end if;
  select min(case
    when v.id is null then format('%s is not a product of this supplier.', left(l.variant_id, 40))
    when l.quantity is null or l.quantity not between 1 and 1e9 or l.quantity <> trunc(l.quantity)
      then 'Quantities must be whole numbers above 0.'
    when l.unit_price not between 0 and 1e12 then 'Unit price must be ≥ 0.' end)
  into fault from jsonb_to_recordset(items) l (variant_id text, quantity numeric, unit_price numeric)
  left join product_variants v on v.store_id = store
    and v.id = case when l.variant_id ~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then l.variant_id::uuid end;
  if fault is not null then raise exception '%', fault; end if;
  return query
  select v.id, sum(l.quantity), round(sum(l.quantity * l.unit_price) / sum(l.quantity), 4),
    round(sum(l.quantity * l.unit_price), 2), app.variant_label(p.name, v.name) collate "default", v.sku
  from rows from (jsonb_to_recordset(items) as (variant_id uuid, quantity numeric, unit_price numeric))
    with ordinality l (variant_id, quantity, unit_price, position)
  join product_variants v on v.id = l.variant_id join products p on p.id = v.product_id
  group by v.id, p.id order by min(l.position);
end $$;

/** Works out a new quote's totals from its lines, and marks its request as answered. One sent again is kept once. */
create function app.price_quote() returns trigger language plpgsql security definer set search_path = public as $$
declare
  earlier b2b_quotes;
  rates tax_settings;
begin
  if app.is_service() then return new; end if;
  -- This runs before the table's policy, so it makes the same check.
  if new.store_id <> all (app.stores('{manage_b2b}', true)) then perform app.refuse('not authorized for store'); end if;
  if new.status <> 'sent' then raise exception 'A new quote is always sent.'; end if;
  if new.tax_amount not between 0 and 1e12 then raise exception 'The tax must be ≥ 0.'; end if;
  if new.valid_until < app.store_day(new.store_id) then
    raise exception 'This quote would already have expired. Choose today or a later day.';
  end if;
  select jsonb_agg(l), sum(l.line_total) into new.line_items, new.subtotal
  from app.wholesale_lines(new.store_id, new.line_items) l having count(*) = count(l.line_total);
  if not found then raise exception 'Add at least one priced line.'; end if;
  new.tax_amount := round(new.tax_amount, 2);
  -- Unless the quote names its tax, the seller's settings decide, as for direct orders.
  if new.tax_amount = 0
    and not exists (select from b2b_buyer_accounts where id = new.buyer_account_id and tax_exempt) then
    select * into rates from tax_settings where store_id = new.store_id and auto_calculate_tax is not false;
    new.tax_amount := app.tax_of(new.subtotal, rates.default_tax_rate, rates.prices_include_tax);
    if rates.prices_include_tax then new.subtotal := new.subtotal - new.tax_amount; end if;
  end if;
  new.total := new.subtotal + new.tax_amount;
  new.currency := app.wholesale_currency(new.store_id);
  select * into earlier from b2b_quotes where id = new.id and store_id = new.store_id;
  if found then
    if (earlier.buyer_account_id, earlier.line_items, earlier.tax_amount, earlier.valid_until)
      is distinct from (new.buyer_account_id, new.line_items, new.tax_amount, new.valid_until) then
      raise exception 'This quote was already sent as it was before your last changes. It is listed under Quotes.';
    end if;
    return null;
  end if;
  if new.rfq_id is not null then
    update b2b_rfqs set status = 'quoted'
    where id = new.rfq_id and store_id = new.store_id and buyer_account_id = new.buyer_account_id and status = 'open';
    if not found then raise exception 'This request is no longer open.'; end if;
  end if;
  return new;
end $$;
create trigger price before insert on b2b_quotes for each row execute function app.price_quote();

/** What a quote or an order comes to, line by line, for a mail. */
create function app.wholesale_lines_text(store uuid, lines jsonb, tax numeric, total numeric) returns text
language sql stable set search_path = public as $$
  select concat_ws(E'\n',
    string_agg(format('%s × %s: %s', trim_scale(l.quantity), l.name, app.money_text(store, l.line_total)), E'\n'),
    case when tax > 0 and sum(l.line_total) < total then 'Tax: ' || app.money_text(store, tax) end,
    'Total: ' || app.money_text(store, total),
    case when tax > 0 and sum(l.line_total) = total then 'Tax (included): ' || app.money_text(store, tax) end)
  from jsonb_to_recordset(lines) l (quantity numeric, name text, line_total numeric)
$$;

/** Buyers have no page for quotes, so a quote reaches them by mail. */
create function app.mail_quote() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.queue_customer_message(new.store_id, jsonb_build_object('to', c.email,
    'subject', 'Your quote for ' || app.money_text(new.store_id, new.total),
    'text', jsonb_build_array(format('Hello %s,', c.name), 'Here is our offer.',
      app.wholesale_lines_text(new.store_id, new.line_items, new.tax_amount, new.total),
      'It is valid until ' || to_char(new.valid_until, 'FMDD FMMonth YYYY') || '.',
      'Let us know if you would like to order.')))
  from b2b_buyer_accounts a join customers c on c.id = a.customer_id where a.id = new.buyer_account_id;
  return null;
end $$;
create trigger mail after insert on b2b_quotes for each row
  when (new.status = 'sent' and current_setting('app.events_muted', true) is distinct from 'on')
  execute function app.mail_quote();

/** Locks an account for the seller's staff, and refuses anybody else. */
create function app.lock_buyer(account_id uuid) returns b2b_buyer_accounts
language plpgsql set search_path = public as $$
declare
  account b2b_buyer_accounts;
begin
  select * into account from b2b_buyer_accounts where id = account_id and environment = 'production' for no key update;
  perform app.require(account.store_id, 'manage_b2b');
  return account;
end $$;

/** What is owed for delivered goods, where an order is paid before it ships; else all that is still to be paid. */
create function app.owed_on_credit(invoice b2b_invoices) returns numeric language plpgsql stable set search_path = public as $$
declare
  po b2b_purchase_orders;
begin
  select * into po from b2b_purchase_orders where id = invoice.purchase_order_id;
  if po.requires_payment and po.status <> 'fulfilled' then
    if po.status <> 'partially_fulfilled' then return 0; end if;
    po := app.shipped_part(po);
    return greatest(0, po.total - invoice.amount_paid);
  end if;
  return invoice.amount - invoice.amount_paid;
end $$;

/** Brings an account in line with its open invoices for goods on credit. It is on hold while one is more than 30 days late. */
create function app.settle_credit(account_id uuid) returns void language sql set search_path = public as $$
  update b2b_buyer_accounts a set (credit_used, on_hold) = (
    select coalesce(sum(owed), 0), coalesce(min(due_date) filter (where owed > 0) < app.store_day(a.store_id) - 30, false)
    from b2b_invoices i, app.owed_on_credit(i) owed
    where buyer_account_id = a.id and i.status in ('issued', 'partially_paid', 'overdue'))
  where id = account_id
$$;

/** Whether the seller has ended the account, by deleting its customer. */
create function app.is_ended(account b2b_buyer_accounts) returns boolean language sql stable set search_path = public as $$
  -- Not its status: that is set to inactive by itself, after a year without retail purchases.
  select exists (select from customers where id = account.customer_id and deleted_at is not null)
$$;

create function app.require_credit(account b2b_buyer_accounts, amount numeric) returns void
language plpgsql set search_path = public as $$
begin
  if app.is_ended(account) then
    raise exception 'This account takes no more orders on credit: its customer was deleted.';
  end if;
  if account.on_hold then raise exception 'This account is on hold until its overdue invoices are paid.'; end if;
  if account.credit_used + amount > account.credit_limit then
    raise exception 'credit_limit_exceeded: % would be owed against a limit of %.',
      app.money_text(account.store_id, account.credit_used + amount), app.money_text(account.store_id, account.credit_limit);
  end if;
end $$;

/** Neither orders nor invoices are ever deleted, so counting them numbers them without gaps. */
create function app.next_wholesale_number(store uuid, prefix text) returns text
language plpgsql set search_path = public as $$
declare
  number text;
begin
  perform pg_advisory_xact_lock(hashtextextended('wholesale number:' || store, 0));
  number := 1 + case prefix when 'PO' then (select count(*) from b2b_purchase_orders where store_id = store)
    else (select count(*) from b2b_invoices where store_id = store) end;
  return prefix || '-' || lpad(number, greatest(5, length(number)), '0');
end $$;

/** Posts an order's receivable with `direction` 1, and reverses it with -1. */
create function app.post_wholesale_invoice(invoice b2b_invoices, direction integer) returns void
language plpgsql set search_path = public as $$
declare
  tax numeric := coalesce((select tax_amount from b2b_purchase_orders where id = invoice.purchase_order_id), 0);
  kind text := case direction when 1 then 'B2B_INVOICE' else 'B2B_INVOICE_VOID' end;
  title text := case direction when 1 then 'Wholesale invoice ' else 'Void of invoice ' end || invoice.invoice_number;
begin
  perform app.post_transfer(invoice.store_id, kind, invoice.id, 'B2B', 'wholesale invoice', title,
    direction * (invoice.amount - tax), '{1101,Receivable from buyer}', '{4001,Wholesale revenue}');
  perform app.post_transfer(invoice.store_id, kind || '_TAX', invoice.id, 'B2B-TAX', 'wholesale invoice', title,
    direction * tax, '{1101,Receivable from buyer}', '{2101,Sales tax}');
end $$;

create function app.invoice_status(amount numeric, total_paid numeric, is_late boolean default false) returns text
language sql immutable as $$
  select case when total_paid = amount then 'paid' when is_late then 'overdue' when total_paid > 0 then 'partially_paid'
    else 'issued' end
$$;

/** An order's invoice. It has a second one only where its first was voided after a part had shipped. */
create function app.invoice_of(order_id uuid) returns b2b_invoices language sql stable set search_path = public as $$
  select * from b2b_invoices where purchase_order_id = order_id order by status = 'void', created_at desc limit 1
$$;

/** The order's invoice, which is issued if it has none yet. */
create function app.invoice_order(po b2b_purchase_orders) returns b2b_invoices
language plpgsql set search_path = public as $$
declare
  invoice b2b_invoices := app.invoice_of(po.id);
begin
  if invoice.id is not null then return invoice; end if;
  insert into b2b_invoices (store_id, buyer_account_id, purchase_order_id, online_order_id, invoice_number, status,
    amount, due_date)
  values (po.store_id, po.buyer_account_id, po.id, case when po.requires_payment and po.quote_id is null then po.id end,
    app.next_wholesale_number(po.store_id, 'WINV'), app.invoice_status(po.total, 0), po.total,
    app.store_day(po.store_id) + case when po.requires_payment then 0 else substr(po.payment_terms, 4)::integer end)
  returning * into invoice;
  perform app.post_wholesale_invoice(invoice, 1);
  perform app.settle_credit(po.buyer_account_id);
  return invoice;
end $$;

/** Whether an order waits for another approver: it is above the person's limit, or that of a branch over them. */
create function app.await_approval(po b2b_purchase_orders, person b2b_buyer_users, subject text) returns boolean
language plpgsql set search_path = public as $$
declare
  spend_limit bigint;
begin
  select least(person.spend_limit_cents, min(spend_limit_cents)) into spend_limit
  from b2b_business_units where id = any (app.branch_line(person.business_unit_id));
  if po.total * 100 > spend_limit is not true then return false; end if;
  insert into b2b_approvals (store_id, buyer_account_id, purchase_order_id, requested_by, subject_type, amount_cents,
    threshold_cents, currency)
  values (po.store_id, po.buyer_account_id, po.id, person.id, subject, po.total * 100, spend_limit,
    app.wholesale_currency(po.store_id));
  return true;
end $$;

/** Those who may approve have no page for it, so they are all asked by mail, and all told once one of them has decided. */
create function app.mail_approvers() returns trigger language plpgsql security definer set search_path = public as $$
declare
  subject text;
  goods text;
  body text[];
begin
  select format('%s for %s', o.po_number, app.money_text(o.store_id, o.total)),
    app.wholesale_lines_text(o.store_id, o.line_items, o.tax_amount, o.total) into subject, goods
  from b2b_purchase_orders o where o.id = new.purchase_order_id;
  if tg_op = 'INSERT' then
    body := array[format('%s has ordered %s, which is above their limit of %s.',
        (select c.name from b2b_buyer_users u join customers c on c.id = u.customer_id where u.id = new.requested_by),
        subject, app.money_text(new.store_id, new.threshold_cents / 100.0)), goods,
      'The order waits until you tell us whether to go ahead.'];
    subject := subject || ' needs your approval';
  else
    -- The seller records it in the name of one of them, who needn't be the one that answered.
    body := array[format('We have recorded that you or a colleague %s the order %s.', new.status, subject),
      'If that is not so, please tell us at once.'];
    subject := format('%s: %s', subject, new.status);
  end if;
  perform app.queue_customer_message(new.store_id, jsonb_build_object('to', c.email, 'subject', subject,
    'text', to_jsonb(format('Hello %s,', c.name) || body)))
  from b2b_buyer_users u join customers c on c.id = u.customer_id
  where u.buyer_account_id = new.buyer_account_id and u.id <> new.requested_by and u.is_active
    and u.role in ('admin', 'approver');
  return null;
end $$;
create trigger ask after insert on b2b_approvals for each row
  when (new.purchase_order_id is not null and current_setting('app.events_muted', true) is distinct from 'on')
  execute function app.mail_approvers();
create trigger tell after update of status on b2b_approvals for each row
  when (new.decided_by is not null and new.purchase_order_id is not null
    and current_setting('app.events_muted', true) is distinct from 'on')
  execute function app.mail_approvers();

create function b2b_accept_quote(p_quote_id uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  account b2b_buyer_accounts := app.lock_buyer((select buyer_account_id from b2b_quotes where id = p_quote_id));
  quote b2b_quotes;
  po b2b_purchase_orders;
begin
  select * into quote from b2b_quotes where id = p_quote_id for no key update;
  if quote.status <> 'accepted' then
    if quote.status <> 'sent' then raise exception 'This quote is % and cannot be accepted.', quote.status; end if;
    if quote.valid_until < app.store_day(quote.store_id) then raise exception 'This quote has expired.'; end if;
    if quote.currency <> app.wholesale_currency(quote.store_id) then
      raise exception 'This quote was made in %. Withdraw it and send a new one.', quote.currency;
    end if;
    -- The buyer's own store lists them, and can't refuse them.
    if 50 <= (select count(*) from b2b_buyer_accounts a join b2b_purchase_orders o on o.buyer_account_id = a.id
      where a.store_id = account.store_id and a.buyer_store_id = account.buyer_store_id and o.quote_id is not null
        and o.created_at > now() - interval '1 day') then
      raise exception 'You have accepted 50 quotes for this buyer since yesterday. Please go on tomorrow.';
    end if;
    update b2b_quotes set status = 'accepted' where id = quote.id;
    insert into b2b_purchase_orders (store_id, buyer_account_id, quote_id, po_number, payment_terms, requires_payment,
      total, tax_amount, line_items)
    values (quote.store_id, account.id, quote.id, app.next_wholesale_number(quote.store_id, 'PO'), account.payment_terms,
      account.payment_terms = 'prepaid', quote.total, quote.tax_amount, quote.line_items)
    returning * into po;
    -- Quotes go to the account's own customer, who is thereby the one who asks.
    perform app.await_approval(po, person, 'quote') from b2b_buyer_users person
    where buyer_account_id = account.id and customer_id = account.customer_id;
  end if;
  return (select jsonb_build_object('already_accepted', quote.status = 'accepted', 'po_number', po_number,
    'purchase_order_id', id) from b2b_purchase_orders where quote_id = quote.id);
end $$;
select app.callable('b2b_accept_quote');
comment on function b2b_accept_quote is '{{ already_accepted: boolean; po_number: string; purchase_order_id: string }}';

/** Ends an offer that nobody has accepted, such as one at a wrong price. The request that it answers can be quoted anew. */
create function b2b_withdraw_quote(p_quote_id uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  quote b2b_quotes;
begin
  perform app.lock_buyer((select buyer_account_id from b2b_quotes where id = p_quote_id));
  select * into quote from b2b_quotes where id = p_quote_id for no key update;
  if quote.status = 'expired' then return; end if;
  if quote.status <> 'sent' then raise exception 'This quote is % and cannot be withdrawn.', quote.status; end if;
  update b2b_quotes set status = 'expired', valid_until = app.store_day(store_id) where id = quote.id;
  update b2b_rfqs set status = 'open' where id = quote.rfq_id and status = 'quoted';
  perform app.queue_customer_message(quote.store_id, jsonb_build_object('to', c.email,
    'subject', format('Our quote for %s is withdrawn', app.money_text(quote.store_id, quote.total)),
    'text', jsonb_build_array(format('Hello %s,', c.name),
      'Our quote no longer applies. Please disregard it.',
      app.wholesale_lines_text(quote.store_id, quote.line_items, quote.tax_amount, quote.total))))
  from b2b_buyer_accounts a join customers c on c.id = a.customer_id where a.id = quote.buyer_account_id;
end $$;
select app.callable('b2b_withdraw_quote');

/** Ends a request that is not going to be quoted, or not again. */
create function b2b_decline_rfq(p_rfq_id uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  request b2b_rfqs;
begin
  perform app.lock_buyer((select buyer_account_id from b2b_rfqs where id = p_rfq_id));
  select * into request from b2b_rfqs where id = p_rfq_id for no key update;
  if request.status = 'declined' then return; end if;
  if request.status <> 'open' then raise exception 'This request has been quoted meanwhile. Withdraw the quote first.'; end if;
  update b2b_rfqs set status = 'declined' where id = request.id;
  perform app.queue_customer_message(request.store_id, jsonb_build_object('to', c.email,
    'subject', 'Your request for a quote is closed',
    'text', jsonb_build_array(format('Hello %s,', c.name), 'We have closed your request for a quote without an order.',
      (select string_agg(format('%s × %s', trim_scale(l.quantity), app.variant_label(p.name, v.name)), E'\n' order by p.name)
        from jsonb_to_recordset(request.line_items) l (variant_id uuid, quantity numeric)
        join product_variants v on v.id = l.variant_id join products p on p.id = v.product_id),
      'Let us know if you still need these goods.')))
  from b2b_buyer_accounts a join customers c on c.id = a.customer_id where a.id = request.buyer_account_id;
end $$;
select app.callable('b2b_decline_rfq');

create function app.shipped_units(order_id uuid) returns table (variant_id uuid, units numeric)
language sql stable set search_path = public as $$
  select l.variant_id, sum(l.quantity)
  from b2b_fulfillments, jsonb_to_recordset(line_items) l (variant_id uuid, quantity numeric)
  where purchase_order_id = order_id group by l.variant_id
$$;

/** The products that have shipped to wholesale buyers since then, which the figures of sales don't have. */
create function app.products_shipped(store uuid, since timestamptz) returns setof uuid
language sql stable set search_path = public as $$
  select distinct v.product_id
  from b2b_fulfillments f, jsonb_to_recordset(f.line_items) l (variant_id uuid) join product_variants v on v.id = l.variant_id
  where f.store_id = store and f.created_at >= since
$$;

/** What these orders still have to ship of each variant; negative where more was shipped than ordered. */
create function app.left_to_ship(orders uuid[]) returns table (variant_id uuid, units numeric)
language sql stable set search_path = public as $$
  select l.variant_id, sum(direction * l.quantity) from (
    select line_items, 1 from b2b_purchase_orders where id = any (orders)
    union all select line_items, -1 from b2b_fulfillments where purchase_order_id = any (orders)
  ) moves (lines, direction), jsonb_to_recordset(lines) l (variant_id uuid, quantity numeric) group by l.variant_id
$$;

/** The lines of an order that are more than the stock which earlier confirmed orders leave. */
create function b2b_order_shortages(p_purchase_order_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  po b2b_purchase_orders;
begin
  select * into po from b2b_purchase_orders where id = p_purchase_order_id;
  perform app.require(po.store_id, 'view_b2b');
  return (
    select coalesce(jsonb_agg(jsonb_build_object('name', l.name, 'ordered', l.quantity, 'available', available)), '[]')
    from jsonb_to_recordset(po.line_items) l (variant_id uuid, quantity numeric, name text)
    left join inventory_tracking t using (variant_id) left join app.left_to_ship(array(
      select id from b2b_purchase_orders where store_id = po.store_id and status in ('confirmed', 'partially_fulfilled')
    )) reservations using (variant_id),
    greatest(0, coalesce(t.stock, 0) - coalesce(reservations.units, 0)) available
    where po.status = 'issued' and l.quantity > available);
end $$;
select app.callable('b2b_order_shortages');
comment on function b2b_order_shortages is '{{ name: string; ordered: number; available: number }[]}';

/** The codes of the units that an order has shipped. */
create function b2b_shipped_units(p_purchase_order_id uuid) returns table (variant_id uuid, codes text[])
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require((select store_id from b2b_purchase_orders where id = p_purchase_order_id), 'view_b2b');
  return query select u.variant_id, array_agg(u.barcode order by u.barcode)
  from b2b_fulfillments f join barcode_inventory u on u.id = any (f.unit_ids)
  where f.purchase_order_id = p_purchase_order_id group by u.variant_id;
end $$;
select app.callable('b2b_shipped_units');

/** The buyer accounts whose own store is suspended. */
create function b2b_closed_buyers(p_store_id uuid) returns uuid[]
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_b2b');
  return array(
    select a.id from b2b_buyer_accounts a join app.merchant_stores s on s.id = a.buyer_store_id
    where a.store_id = p_store_id and s.is_suspended);
end $$;
select app.callable('b2b_closed_buyers');

/** Idempotent by the order's status, whatever the key. */
create function b2b_confirm_purchase_order(p_purchase_order_id uuid, p_idempotency_key text default null)
returns jsonb language plpgsql security definer set search_path = public as $$
declare
  account b2b_buyer_accounts :=
    app.lock_buyer((select buyer_account_id from b2b_purchase_orders where id = p_purchase_order_id));
  po b2b_purchase_orders;
  invoice b2b_invoices;
begin
  select * into po from b2b_purchase_orders where id = p_purchase_order_id;
  if po.status = 'cancelled' then raise exception 'This purchase order was cancelled.'; end if;
  if po.status = 'issued' then
    if exists (select from b2b_approvals where purchase_order_id = po.id and status = 'pending') then
      raise exception 'This order is waiting for approval on the buyer’s side.';
    end if;
    if not po.requires_payment then perform app.require_credit(account, po.total); end if;
    update b2b_purchase_orders set status = 'confirmed' where id = po.id;
  end if;
  invoice := app.invoice_order(po);
  if po.status = 'issued' and invoice.status = 'void' then raise exception 'The invoice of this order is void.'; end if;
  return jsonb_build_object('invoice_id', invoice.id, 'invoice_number', invoice.invoice_number);
end $$;
select app.callable('b2b_confirm_purchase_order');
comment on function b2b_confirm_purchase_order is '{{ invoice_id: string; invoice_number: string }}';

/** The order as if only what has shipped had been ordered, with a word on the rest. */
create function app.shipped_part(po b2b_purchase_orders) returns b2b_purchase_orders
language plpgsql stable set search_path = public as $$
declare
  goods_value numeric;
  shipped_value numeric;
  is_tax_on_top boolean;
  rate numeric := (select default_tax_rate from tax_settings where store_id = po.store_id);
begin
  select sum(l.line_total), sum(worth),
    'Not delivered: ' || string_agg(format('%s × %s', units, l.name), ', ' order by place) filter (where units > 0),
    jsonb_agg(line || jsonb_build_object('quantity', l.quantity - units, 'line_total', worth) order by place)
      filter (where l.quantity > units)
  into goods_value, shipped_value, po.cancellation_reason, po.line_items
  from jsonb_array_elements(po.line_items) with ordinality lines (line, place),
    jsonb_to_record(line) l (variant_id uuid, quantity numeric, line_total numeric, name text)
    join app.left_to_ship(array[po.id]) using (variant_id),
    round(l.line_total * (l.quantity - units) / l.quantity, 2) worth;
  is_tax_on_top := po.total > goods_value;
  -- Taxed as a new order for the same goods would be, unless the order's tax was another.
  po.tax_amount := case po.tax_amount when app.tax_of(goods_value, rate, not is_tax_on_top)
    then app.tax_of(shipped_value, rate, not is_tax_on_top)
    else coalesce(round(po.tax_amount * shipped_value / nullif(goods_value, 0), 2), 0) end;
  po.total := shipped_value + case when is_tax_on_top then po.tax_amount else 0 end;
  return po;
end $$;

/** What an invoice has been paid beyond the goods that have shipped; all of it once they have shipped whole, and may come back. */
create function b2b_refund_due(p_invoice_id uuid) returns numeric
language plpgsql stable security definer set search_path = public as $$
declare
  invoice b2b_invoices;
  po b2b_purchase_orders;
begin
  select * into invoice from b2b_invoices where id = p_invoice_id;
  perform app.require(invoice.store_id, 'view_b2b');
  select * into po from b2b_purchase_orders where id = invoice.purchase_order_id;
  if po.status = 'partially_fulfilled' then
    po := app.shipped_part(po);
    return greatest(0, invoice.amount_paid - po.total);
  end if;
  return invoice.amount_paid;
end $$;
select app.callable('b2b_refund_due');

/** Takes back what an order has shipped, into the stock and out of the cost of goods sold. */
create function app.restock_shipped(po b2b_purchase_orders, invoice_number text) returns void
language plpgsql set search_path = public as $$
declare
  line record;
  shipped_cost numeric := (select coalesce(sum(app.posted_for(store_id, id, '{B2B_COGS}', '5001')), 0)
    from b2b_fulfillments where purchase_order_id = po.id);
  worth numeric := 0;
begin
  perform app.lock_stock(array(select variant_id from app.shipped_units(po.id)));
  for line in
    select s.variant_id, s.units, greatest(0, v.cost_price) as cost_price
    from app.shipped_units(po.id) s join product_variants v on v.id = app.present_variant(s.variant_id)
    order by s.variant_id
  loop
    perform app.put_back(line.variant_id, line.units, array(
      select u.id from b2b_fulfillments f join barcode_inventory u on u.id = any (f.unit_ids)
      where f.purchase_order_id = po.id and u.variant_id = line.variant_id and u.status = 'sold'));
    worth := worth + line.units * coalesce(line.cost_price, 0);
  end loop;
  perform app.post_transfer(po.store_id, 'B2B_COGS_VOID', po.id, 'B2B-COGS', 'wholesale invoice',
    'Goods of void invoice ' || invoice_number, shipped_cost, '{1201,Inventory restored}',
    '{5001,Cost of goods sold reversed}');
  -- They are worth today's cost price again, not that of the shipment.
  perform app.post_transfer(po.store_id, 'INVENTORY_ADJUSTMENT', po.id, 'INV', 'wholesale invoice',
    'New cost price: goods of void invoice ' || invoice_number, worth - shipped_cost, '{1201,Stock revalued}',
    '{5002,Stock revalued}');
end $$;

/**
 * Ends the order. What has shipped of a part stays billed, on an invoice of its own that takes over the payments. An order
 * that has shipped whole is as if it never had: its goods are in stock again. `p_order_status` is what the caller saw: a
 * colleague may have shipped the order since.
 */
create function b2b_void_invoice(p_invoice_id uuid, p_reason text default null, p_order_status text default null)
returns void language plpgsql security definer set search_path = public as $$
declare
  invoice b2b_invoices;
  po b2b_purchase_orders;
  part b2b_purchase_orders;
  new_invoice b2b_invoices;
begin
  perform app.lock_buyer((select buyer_account_id from b2b_invoices where id = p_invoice_id));
  update b2b_invoices set status = 'void', void_reason = p_reason where id = p_invoice_id and status <> 'void'
  returning * into invoice;
  if not found then return; end if;
  select * into po from b2b_purchase_orders where id = invoice.purchase_order_id;
  if po.status <> p_order_status then
    raise exception 'Somebody else has changed % meanwhile: it is % now. Press “Void” again to see what that would do.',
      po.po_number, replace(po.status, '_', ' ');
  end if;
  if po.status = 'partially_fulfilled' then
    part := app.shipped_part(po);
    -- Before the ledger is locked, as when an order is invoiced.
    new_invoice.invoice_number := app.next_wholesale_number(po.store_id, 'WINV');
  end if;
  if invoice.amount_paid > coalesce(part.total, 0) then
    raise exception 'Invoice % has payments and cannot be voided. Record a refund of % first.', invoice.invoice_number,
      app.money_text(invoice.store_id, invoice.amount_paid - coalesce(part.total, 0));
  end if;
  if part.id is null then perform app.restock_shipped(po, invoice.invoice_number); end if;
  perform app.post_wholesale_invoice(invoice, -1);

  if part.id is null then
    -- A delivered order stays fulfilled, and says why nothing is owed for it.
    update b2b_purchase_orders set status = case status when 'fulfilled' then status else 'cancelled' end,
      cancellation_reason = concat_ws('. ', cancellation_reason, coalesce(p_reason, 'Its invoice was voided.'))
    where id = po.id and status <> 'cancelled';
  else
    update b2b_purchase_orders set status = 'fulfilled', line_items = part.line_items, total = part.total,
      tax_amount = part.tax_amount, cancellation_reason = concat_ws(' ', p_reason, part.cancellation_reason)
    where id = po.id;
    update b2b_invoices set online_order_id = null, amount_paid = 0 where id = invoice.id;
    insert into b2b_invoices (store_id, buyer_account_id, purchase_order_id, online_order_id, invoice_number, status,
      amount, amount_paid, due_date)
    values (po.store_id, po.buyer_account_id, po.id, invoice.online_order_id, new_invoice.invoice_number,
      app.invoice_status(part.total, invoice.amount_paid, invoice.due_date < app.store_day(po.store_id)), part.total,
      invoice.amount_paid, invoice.due_date)
    returning * into new_invoice;
    update b2b_payments set invoice_id = new_invoice.id where invoice_id = invoice.id;
    perform app.post_wholesale_invoice(new_invoice, 1);
  end if;
  perform app.settle_credit(invoice.buyer_account_id);
end $$;
select app.callable('b2b_void_invoice');

create function b2b_cancel_purchase_order(p_purchase_order_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.lock_buyer((select buyer_account_id from b2b_purchase_orders where id = p_purchase_order_id));
  update b2b_purchase_orders set status = 'cancelled', cancellation_reason = coalesce(cancellation_reason, p_reason)
  where id = p_purchase_order_id and status in ('issued', 'cancelled');
  if not found then raise exception 'Only an unconfirmed PO can be cancelled.'; end if;
  perform b2b_void_invoice(id, 'The order was cancelled.') from b2b_invoices where purchase_order_id = p_purchase_order_id;
  update b2b_approvals set status = 'rejected', decided_at = now(), reason = 'The order was cancelled.'
  where purchase_order_id = p_purchase_order_id and status = 'pending';
end $$;
select app.callable('b2b_cancel_purchase_order');

/** Tells the buyer that an order, or the rest of it, will not come, or that nothing is owed for what came. */
create function app.mail_order_end() returns trigger language plpgsql security definer set search_path = public as $$
declare
  is_cancelled boolean := new.status = 'cancelled';
  is_voided boolean := new.status = old.status;
  worth text := app.money_text(new.store_id, new.total);
  given_back numeric := (select -sum(p.amount) from b2b_payments p join b2b_invoices i on i.id = p.invoice_id
    where i.purchase_order_id = new.id and p.amount < 0);
  -- Nobody gives back a payment that was never recorded, unless its buyer asks.
  is_reported_paid boolean := exists (select from b2b_invoices
    where purchase_order_id = new.id and payment_claimed_at is not null);
begin
  perform app.queue_customer_message(new.store_id, jsonb_build_object('to', c.email,
    'subject', format(case when is_cancelled then 'Your order %s was cancelled'
      when is_voided then 'You owe nothing for your order %s' else 'The rest of your order %s was cancelled' end, new.po_number),
    'text', jsonb_build_array(format('Hello %s,', c.name),
      case when is_cancelled then format('Your order %s for %s was cancelled. You owe nothing for it.', new.po_number, worth)
        when is_voided then format('Your order %s for %s is no longer billed. You owe nothing for it. Goods that you keep are billed anew.', new.po_number, worth)
        else format('Your order %s ends with what has shipped, which comes to %s.', new.po_number, worth) end,
      new.cancellation_reason,
      case when given_back > 0 then format('We have given back %s.', app.money_text(new.store_id, given_back)) end,
      case when is_reported_paid then
        'You told us that you had paid, which we have not recorded. If you did pay, please ask us to send the money back.'
      end)))
  from b2b_buyer_accounts a join customers c on c.id = a.customer_id where a.id = new.buyer_account_id;
  return null;
end $$;
create trigger mail_end after update of status on b2b_purchase_orders for each row
  when ((new.status <> old.status and new.status = 'cancelled'
      or new.status = 'fulfilled' and new.cancellation_reason <> coalesce(old.cancellation_reason, ''))
    and current_setting('app.events_muted', true) is distinct from 'on')
  execute function app.mail_order_end();

/** `p_shipped` is how many units the caller saw shipped: a colleague may have recorded the same parcel since. */
create function b2b_record_fulfillment(p_purchase_order_id uuid, p_line_items jsonb,
  p_tracking_number text default null, p_idempotency_key text default null, p_shipped numeric default null)
returns void language plpgsql security definer set search_path = public as $$
declare
  po b2b_purchase_orders;
  invoice b2b_invoices;
  lines jsonb;
  earlier jsonb;
  shipment uuid;
  shipped_worth numeric;
begin
  perform app.lock_buyer((select buyer_account_id from b2b_purchase_orders where id = p_purchase_order_id));
  select * into po from b2b_purchase_orders where id = p_purchase_order_id;
  select jsonb_agg(jsonb_build_object('variant_id', variant_id, 'quantity', quantity)) into lines
  from app.wholesale_lines(po.store_id, p_line_items);
  select line_items into earlier from b2b_fulfillments where purchase_order_id = po.id and idempotency_key = p_idempotency_key;
  if earlier = lines then return; end if;
  if earlier is not null then raise exception 'This shipment was already recorded with other quantities.'; end if;
  if p_shipped <> (select coalesce(sum(units), 0) from app.shipped_units(po.id)) then
    raise exception 'Somebody else has recorded a shipment of this order meanwhile. Open it again to see what is left.';
  end if;

  if po.status not in ('confirmed', 'partially_fulfilled') then raise exception 'Only a confirmed order can be shipped.'; end if;
  invoice := app.invoice_of(po.id);
  if invoice.status = 'void' then raise exception 'The invoice of this order is void.'; end if;
  if po.requires_payment and invoice.amount_paid = 0 and invoice.status <> 'paid' then
    raise exception 'This order is paid up front. Record the payment of % first.', invoice.invoice_number;
  end if;
  insert into b2b_fulfillments (store_id, purchase_order_id, line_items, tracking_number, idempotency_key)
  values (po.store_id, po.id, lines, p_tracking_number, p_idempotency_key) returning id into shipment;
  if exists (select from app.left_to_ship(array[po.id]) where units < 0) then raise exception 'That is more than is left to ship.'; end if;
  -- What was given back for missing goods doesn't hold up the others, nor does a cent by which a line was rounded.
  shipped_worth := (app.shipped_part(po)).total;
  if po.requires_payment and invoice.amount_paid < shipped_worth - 0.01 * jsonb_array_length(po.line_items) then
    raise exception 'This order is paid up front, and only % of it is paid. With these goods, % would have shipped. Ship less, or record the rest of the payment of % first.',
      app.money_text(po.store_id, invoice.amount_paid), app.money_text(po.store_id, shipped_worth), invoice.invoice_number;
  end if;

  perform app.take_sold(po.store_id, lines);
  update b2b_fulfillments f set unit_ids = array(
    select u.id from jsonb_to_recordset(lines) l (variant_id uuid) join barcode_inventory u using (variant_id)
    where u.status = 'sold' and u.updated_at = f.created_at)
  where id = shipment;
  perform app.post_transfer(po.store_id, 'B2B_COGS', shipment, 'B2B-COGS', 'wholesale shipment',
    'Cost of goods shipped on ' || po.po_number,
    (select round(sum(l.quantity * coalesce(v.cost_price, 0)), 2)
      from jsonb_to_recordset(lines) l (variant_id uuid, quantity numeric)
      join product_variants v on v.id = app.present_variant(l.variant_id)),
    '{5001,Cost of goods sold}', '{1201,Inventory shipped}');
  perform app.emit(po.store_id, 'b2b.replenishment.needed',
    jsonb_build_object('variant_id', t.variant_id, 'stock', t.stock, 'threshold', t.threshold))
  from jsonb_to_recordset(lines) l (variant_id uuid, quantity numeric) join inventory_tracking t using (variant_id)
  where t.stock <= t.threshold and t.stock + l.quantity > t.threshold;
  update b2b_purchase_orders
  set status = case when 0 = all (select units from app.left_to_ship(array[po.id])) then 'fulfilled' else 'partially_fulfilled' end
  where id = po.id;
end $$;
select app.callable('b2b_record_fulfillment');

/**
 * Enters a payment with `direction` 1, and money that was given back with -1, which goes the way it came. The reference is
 * the idempotency key, and `seen_paid` what the caller saw as paid: a colleague may have entered the same money since.
 */
create function app.enter_wholesale_payment(invoice_id uuid, amount numeric, direction integer, method text, reference text,
  seen_paid numeric)
returns void language plpgsql set search_path = public as $$
#variable_conflict use_variable
declare
  invoice b2b_invoices;
  change numeric := direction * round(amount, 2);
  earlier numeric;
  most numeric;
  payment uuid;
  today date;
  paid_on date;
begin
  perform app.lock_buyer((select buyer_account_id from b2b_invoices i where i.id = invoice_id));
  select * into invoice from b2b_invoices i where i.id = invoice_id;
  select p.amount into earlier from b2b_payments p where p.invoice_id = invoice.id and p.payment_reference = reference;
  if earlier = change then return; end if;
  if earlier is not null then
    raise exception 'This payment was already recorded with %.', app.money_text(invoice.store_id, abs(earlier));
  end if;
  if invoice.status = 'void' or invoice.status = 'paid' and direction = 1 then
    raise exception 'This invoice is %.', invoice.status;
  end if;
  if seen_paid <> invoice.amount_paid then
    raise exception 'Somebody else has recorded money for this invoice meanwhile: % is paid now. Open it again to see what is left.',
      app.money_text(invoice.store_id, invoice.amount_paid);
  end if;
  if amount > 0 is not true then raise exception 'Enter a positive amount.'; end if;
  if direction = 1 and change > invoice.amount - invoice.amount_paid then
    raise exception 'Amount cannot exceed the remaining balance (%).',
      app.money_text(invoice.store_id, invoice.amount - invoice.amount_paid);
  end if;
  most := (select coalesce(sum(p.amount), 0) from b2b_payments p where p.invoice_id = invoice.id and p.payment_method = method);
  if most + change < 0 then
    raise exception 'No more than % was paid by %.', app.money_text(invoice.store_id, most), method;
  end if;

  if invoice.status = 'paid' then
    -- What had been paid in time is owed anew, not late. What was late already is as late as when it was paid.
    today := app.store_day(invoice.store_id);
    paid_on := (select app.store_day(invoice.store_id, max(p.created_at)) from b2b_payments p
      where p.invoice_id = invoice.id and p.amount > 0);
    invoice.due_date := least(greatest(invoice.due_date, today), invoice.due_date + (today - paid_on));
  end if;
  insert into b2b_payments (store_id, invoice_id, amount, payment_method, payment_reference, created_at)
  values (invoice.store_id, invoice.id, change, method, reference, app.now()) returning id into payment;
  update b2b_invoices i set amount_paid = i.amount_paid + change,
    status = app.invoice_status(i.amount, i.amount_paid + change, invoice.due_date < app.store_day(i.store_id)),
    -- The buyer's word has been checked, and may be given again for what is still owed.
    payment_claimed_at = null,
    due_date = invoice.due_date
  where i.id = invoice.id;
  if direction = 1 then perform app.use_for_invoice(invoice.store_id, reference); end if;
  perform app.post_transfer(invoice.store_id, case direction when 1 then 'B2B_PAYMENT' else 'B2B_REFUND' end, payment,
    case direction when 1 then 'B2B-PAY' else 'B2B-REF' end, 'wholesale payment',
    case direction when 1 then 'Payment of invoice ' else 'Refund on invoice ' end || invoice.invoice_number, change,
    array[app.cash_or_bank(method), case direction when 1 then 'Wholesale payment via ' else 'Wholesale refund via ' end || method],
    array['1101', case direction when 1 then 'Buyer payment received' else 'Buyer payment given back' end]);
  perform app.settle_credit(invoice.buyer_account_id);
end $$;

create function b2b_record_payment(p_invoice_id uuid, p_amount numeric, p_payment_method text default 'bank',
  p_payment_reference text default null, p_paid numeric default null)
returns void language sql security definer set search_path = public as $$
  select app.enter_wholesale_payment(p_invoice_id, p_amount, 1, p_payment_method, p_payment_reference, p_paid)
$$;
select app.callable('b2b_record_payment');

create function b2b_record_refund(p_invoice_id uuid, p_amount numeric, p_payment_method text default 'bank',
  p_payment_reference text default null, p_paid numeric default null)
returns void language sql security definer set search_path = public as $$
  select app.enter_wholesale_payment(p_invoice_id, p_amount, -1, p_payment_method, p_payment_reference, p_paid)
$$;
select app.callable('b2b_record_refund');

create function b2b_decide_approval(p_store_id uuid, p_approval_id uuid, p_decision text, p_decided_by uuid,
  p_reason text default null)
returns void language plpgsql security definer set search_path = public as $$
declare
  approval b2b_approvals;
  decider b2b_buyer_users;
begin
  perform app.lock_buyer((select buyer_account_id from b2b_approvals where id = p_approval_id and store_id = p_store_id));
  select * into approval from b2b_approvals where id = p_approval_id;
  select * into decider from b2b_buyer_users where id = p_decided_by;
  if approval.status <> 'pending' then raise exception 'This request was already %.', approval.status; end if;
  if p_decision not in ('approved', 'rejected') then raise exception 'A request is approved or rejected.'; end if;
  if decider.buyer_account_id is distinct from approval.buyer_account_id then raise exception 'another_buyer_account'; end if;
  if decider.id = approval.requested_by then raise exception 'requester_may_not_approve'; end if;
  if not decider.is_active or decider.role not in ('admin', 'approver') then raise exception 'decider_may_not_approve'; end if;
  update b2b_approvals set status = p_decision, decided_by = decider.id, decided_at = now(), reason = p_reason
  where id = approval.id;
  if p_decision = 'approved' then
    -- A quoted order is invoiced when the seller confirms it.
    perform app.invoice_order(po) from b2b_purchase_orders po
    where id = approval.purchase_order_id and requires_payment and quote_id is null;
  elsif approval.purchase_order_id is not null then
    perform b2b_cancel_purchase_order(approval.purchase_order_id, 'Rejected by the buyer’s approver.');
  end if;
end $$;
select app.callable('b2b_decide_approval');

create function b2b_summary(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_b2b');
  return (select to_jsonb(o) || to_jsonb(i) || to_jsonb(q) || to_jsonb(a) from
    (select count(*) as orders, count(*) filter (where status = 'issued') as orders_waiting,
      count(*) filter (where status in ('confirmed', 'partially_fulfilled')) as orders_shipping,
      coalesce(sum(total), 0) as order_value
      from b2b_purchase_orders where store_id = p_store_id and environment = 'production') o,
    (select count(*) as invoices, coalesce(sum(amount), 0) as invoiced, count(*) filter (where status = 'overdue') as overdue,
      coalesce(sum(amount - amount_paid) filter (where status <> 'void'), 0) as outstanding
      from b2b_invoices where store_id = p_store_id and environment = 'production') i,
    (select count(*) as quotes, count(*) filter (where status = 'sent') as quotes_sent
      from b2b_quotes where store_id = p_store_id and environment = 'production') q,
    (select count(*) as buyers, count(*) filter (where on_hold) as buyers_on_hold,
      coalesce(sum(credit_limit), 0) as credit_limit, coalesce(sum(credit_used), 0) as credit_used
      from b2b_buyer_accounts where store_id = p_store_id and environment = 'production') a);
end $$;
select app.callable('b2b_summary');
comment on function b2b_summary is '{Record<
  | "orders" | "orders_waiting" | "orders_shipping" | "order_value" | "invoices" | "invoiced" | "overdue" | "outstanding"
  | "quotes" | "quotes_sent" | "buyers" | "buyers_on_hold" | "credit_limit" | "credit_used", number>}';

/** The daily run: overdue invoices, expired quotes, and the holds that follow. */
create function app.age_wholesale(store uuid) returns void language plpgsql set search_path = public as $$
declare
  today date := app.store_day(store);
begin
  perform from b2b_buyer_accounts where store_id = store order by id for no key update;
  update b2b_invoices set status = 'overdue' where store_id = store and status in ('issued', 'partially_paid') and due_date < today;
  update b2b_quotes set status = 'expired' where store_id = store and status = 'sent' and valid_until < today;
  -- The buyer still waits for an offer that holds.
  update b2b_rfqs r set status = 'open' where store_id = store and status = 'quoted'
    and (select bool_and(q.status = 'expired') from b2b_quotes q where q.rfq_id = r.id);
  perform app.settle_credit(id) from b2b_buyer_accounts a where store_id = store and not on_hold and exists (
    select from b2b_invoices where buyer_account_id = a.id and status = 'overdue' and due_date < today - 30);
end $$;

-- == the buying store ==

/** Also links the accounts that were opened before this store was, or before its owner confirmed the address. */
create function b2b_my_suppliers(p_buyer_store_id uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_buyer_store_id, 'view_sourcing');
  update b2b_buyer_accounts a set buyer_store_id = p_buyer_store_id from customers c, stores s, users u
  where a.buyer_store_id is null and c.id = a.customer_id and s.id = p_buyer_store_id and u.id = s.owner_id
    and lower(trim(c.email)) = lower(u.email) and app.buying_store(a.store_id, c.id) = s.id;
  return (select coalesce(jsonb_agg(mine), '[]') from (
    select a.id as buyer_account_id, s.store_name as supplier_name, a.payment_terms, a.credit_limit, a.credit_used,
      a.on_hold, app.wholesale_currency(s.id) as currency,
      -- A chain can have an account for each of its shops, which nothing else tells apart.
      case when count(*) over (partition by s.id) > 1 then c.name end as account_name,
      exists (select from app.merchant_stores m where m.id = s.id and m.is_suspended) as is_closed
    from b2b_buyer_accounts a join stores s on s.id = a.store_id join customers c on c.id = a.customer_id
    where a.buyer_store_id = p_buyer_store_id and a.environment = 'production'
    -- The first is preselected for an order, and any store can open an account: those that were ordered from lead.
    order by app.is_ended(a), not exists (select from b2b_purchase_orders where buyer_account_id = a.id and quote_id is null),
      s.store_name, c.name) mine);
end $$;
select app.callable('b2b_my_suppliers');
comment on function b2b_my_suppliers is '{{
  buyer_account_id: string; supplier_name: string; account_name: string | null; payment_terms: string
  credit_limit: number; credit_used: number; on_hold: boolean; currency: string; is_closed: boolean
}[]}';

create function b2b_my_purchase_orders(p_buyer_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_buyer_store_id, 'view_sourcing');
  return (select coalesce(jsonb_agg(mine order by created_at desc), '[]') from (
    select o.id, o.po_number, s.store_name as supplier_name, o.status, o.total, o.payment_terms, o.created_at, o.note,
      o.cancellation_reason, app.wholesale_currency(s.id) as currency,
      exists (select from b2b_approvals where purchase_order_id = o.id and status = 'pending') as awaits_approval,
      (select coalesce(jsonb_agg(line || jsonb_build_object('shipped', coalesce(units, 0)) order by place), '[]')
        from jsonb_array_elements(o.line_items) with ordinality lines (line, place)
        left join app.shipped_units(o.id) on variant_id::text = line ->> 'variant_id') as line_items,
      (select string_agg(tracking_number, ', ' order by created_at) from b2b_fulfillments where purchase_order_id = o.id)
        as tracking_numbers
    from b2b_buyer_accounts a join stores s on s.id = a.store_id join b2b_purchase_orders o on o.buyer_account_id = a.id
    where a.buyer_store_id = p_buyer_store_id and a.environment = 'production') mine);
end $$;
select app.callable('b2b_my_purchase_orders');
comment on function b2b_my_purchase_orders is '{{
  id: string; po_number: string; supplier_name: string; status: string; total: number; payment_terms: string
  created_at: string; note: string | null; cancellation_reason: string | null; currency: string
  awaits_approval: boolean
  line_items: {
    variant_id: string; quantity: number; name: string | null; sku: string | null; unit_price: number; shipped: number
  }[]
  tracking_numbers: string | null
}[]}';

create function b2b_my_payables(p_buyer_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_buyer_store_id, 'view_sourcing');
  return (select coalesce(jsonb_agg(mine order by created_at desc), '[]') from (
    select i.id, i.invoice_number, s.store_name as supplier_name, i.status, i.amount, i.amount_paid, i.due_date,
      i.online_order_id, i.payment_claimed_at, i.created_at, app.wholesale_currency(s.id) as currency, o.po_number,
      -- After a void in part, the order's tax is that of the new invoice.
      case when i.status <> 'void' then o.tax_amount else 0 end as tax_amount,
      -- The supplier accepts its own quotes, on the buyer's word.
      o.quote_id is not null as is_quoted
    from b2b_buyer_accounts a join stores s on s.id = a.store_id join b2b_invoices i on i.buyer_account_id = a.id
      left join b2b_purchase_orders o on o.id = i.purchase_order_id
    where a.buyer_store_id = p_buyer_store_id and a.environment = 'production'
      -- Nobody owes a closed store for what it never shipped, least of all who never ordered it.
      and not (o.quote_id is not null and o.status = 'confirmed' and i.amount_paid = 0
        and exists (select from app.merchant_stores m where m.id = s.id and m.is_suspended))) mine);
end $$;
select app.callable('b2b_my_payables');
comment on function b2b_my_payables is '{{
  id: string; invoice_number: string; supplier_name: string; status: string; amount: number; amount_paid: number
  due_date: string | null; online_order_id: string | null; payment_claimed_at: string | null; currency: string
  po_number: string | null; is_quoted: boolean; tax_amount: number | null
}[]}';

/** Prices a direct order, and holds each line to the buyer's catalogue, the minimum quantity and the pack size. */
create function app.price_direct_order(account b2b_buyer_accounts, unit uuid, items jsonb, at_retail boolean)
returns jsonb language plpgsql stable set search_path = public as $$
declare
  untaxed_share numeric := app.untaxed_share(account.id);
  catalogs uuid[] := app.buyer_catalogs(account.store_id, account.id, unit);
  line record;
  priced_lines jsonb := '[]';
begin
  for line in
    select l.variant_id, l.quantity, l.name, l.sku, w.moq, w.pack_size,
      coalesce(w.unit_price, case when at_retail then v.price end) as price,
      v.deleted_at is null and p.deleted_at is null and p.is_active and v.is_active is not false and (catalogs is null
        or exists (select from b2b_catalog_items i where i.catalog_id = any (catalogs) and i.variant_id = v.id)) as is_offered
    from app.wholesale_lines(account.store_id, items) l
    join product_variants v on v.id = l.variant_id join products p on p.id = v.product_id
    left join app.wholesale_price(account.store_id, v.id, l.quantity, account.id) w on true
  loop
    if not line.is_offered then raise exception '% is not in your catalogue.', line.sku; end if;
    if line.price is null then raise exception '% has no wholesale price.', line.name; end if;
    if line.quantity < line.moq then raise exception 'The minimum order of % is % units.', line.name, line.moq; end if;
    if line.quantity % line.pack_size <> 0 then raise exception '% is sold in packs of %.', line.name, line.pack_size; end if;
    priced_lines := priced_lines || jsonb_build_object('variant_id', line.variant_id, 'quantity', line.quantity, 'name', line.name,
      'sku', line.sku, 'unit_price', trim_scale(round(line.price * untaxed_share, 4)),
      'line_total', round(line.quantity * line.price * untaxed_share, 2));
  end loop;
  return priced_lines;
end $$;

/** Buyers name a variant by its id or its SKU, whose case matters only where two SKUs differ in nothing else. */
create function app.items_by_sku(store uuid, items jsonb) returns jsonb
language sql stable set search_path = public as $$
  select case when jsonb_typeof(items) = 'array' then (
    select jsonb_agg(jsonb_build_object('quantity', item -> 'quantity', 'variant_id', coalesce((
      select (array_agg(id order by sku = item ->> 'variant_id' desc))[1]::text from product_variants
      where store_id = store and deleted_at is null and lower(sku) = lower(item ->> 'variant_id')
      having count(*) = 1 or bool_or(sku = item ->> 'variant_id')), item ->> 'variant_id')) order by position)
    from jsonb_array_elements(items) with ordinality listed (item, position)) end
$$;

/** Where a store that orders wants its goods. Sellers learn it from its own orders alone, not by opening an account for it. */
create function app.store_address(store uuid) returns jsonb language sql stable set search_path = public as $$
  select jsonb_strip_nulls(jsonb_build_object('address', nullif(place, ''), 'phone', phone,
    -- Most owners write them into the address as well.
    'city', case when strpos(lower(place), lower(city)) = 0 then city end,
    'country', case when strpos(lower(place), lower(country)) = 0 then country end))
  from stores, coalesce(nullif(trim(full_address), ''), trim(address), '') place
  where id = store and concat(place, city) <> ''
$$;

/** A repeated request must be for the same items. */
create function app.require_same_order(po b2b_purchase_orders, items jsonb) returns void
language plpgsql stable set search_path = public as $$
begin
  if (select jsonb_object_agg(variant_id, quantity) from app.wholesale_lines(po.store_id, items)) is distinct from
    (select jsonb_object_agg(variant_id, quantity) from jsonb_to_recordset(po.line_items) l (variant_id uuid, quantity numeric)) then
    raise exception 'This order was already placed with other items, as %.', po.po_number;
  end if;
end $$;

/** Who the caller is on the account; refuses those who may only look. Null for staff who are not listed there. */
create function app.require_orderer(account b2b_buyer_accounts) returns b2b_buyer_users
language plpgsql stable set search_path = public as $$
declare
  person b2b_buyer_users;
begin
  select m.* into person from b2b_buyer_users m join customers c on c.id = m.customer_id
  join users u on u.id = app.user_id() and lower(u.email) = lower(trim(c.email))
  where m.buyer_account_id = account.id order by m.created_at limit 1;
  if not person.is_active or person.role = 'viewer' then perform app.refuse('You may not order on this account.'); end if;
  return person;
end $$;

create function app.pays_before_delivery(account b2b_buyer_accounts, settings b2b_settings) returns boolean
language sql stable set search_path = public as $$
  select account.payment_terms = 'prepaid' or
    case coalesce(account.checkout_policy, settings.default_checkout_policy)
      when 'pay_now' then true
      when 'upfront_then_terms' then coalesce(account.upfront_orders_required, settings.default_upfront_orders_required, 3)
        > (select count(*) from b2b_invoices where buyer_account_id = account.id and status = 'paid')
      else false end
$$;

/** Prices the order with its tax, and holds it to the buyer's credit where it isn't paid first. */
create function app.draft_direct_order(account b2b_buyer_accounts, settings b2b_settings, unit uuid, items jsonb)
returns b2b_purchase_orders language plpgsql set search_path = public as $$
declare
  po b2b_purchase_orders;
  rates tax_settings;
begin
  select * into rates from tax_settings where store_id = account.store_id and auto_calculate_tax is not false;
  po.line_items := app.price_direct_order(account, unit, items, settings.allow_retail_fallback);
  po.total := (select sum(line_total) from jsonb_to_recordset(po.line_items) l (line_total numeric));
  po.tax_amount := case when account.tax_exempt then 0
    else app.tax_of(po.total, rates.default_tax_rate, rates.prices_include_tax) end;
  if rates.prices_include_tax is not true then po.total := po.total + po.tax_amount; end if;
  po.requires_payment := app.pays_before_delivery(account, settings);
  if not po.requires_payment then
    -- Orders that await confirmation have a claim on the limit too.
    perform app.require_credit(account, po.total + (select coalesce(sum(total), 0) from b2b_purchase_orders
      where buyer_account_id = account.id and status = 'issued' and not requires_payment));
  -- No credit limit bounds these, and each is invoiced and mailed to the seller at once.
  elsif (select count(*) from b2b_purchase_orders
    where buyer_account_id = account.id and status = 'issued' and requires_payment) >= 50 then
    raise exception 'This supplier has 50 of your orders to confirm. Ask them to do so, or to cancel what you don''t need.';
  end if;
  return po;
end $$;

/** The order that was placed under the key, else the draft of one, which has no id yet. */
create function app.direct_order(account b2b_buyer_accounts, person b2b_buyer_users, items jsonb, key text)
returns b2b_purchase_orders language plpgsql set search_path = public as $$
declare
  po b2b_purchase_orders;
  settings b2b_settings;
begin
  select * into po from b2b_purchase_orders where buyer_account_id = account.id and idempotency_key = key;
  if found then
    perform app.require_same_order(po, items);
    return po;
  end if;
  perform app.require_good_standing(account.store_id);
  -- Also one that pays first: it would still see the prices, and each order is invoiced at once.
  if app.is_ended(account) then
    raise exception 'This supplier has deleted you as a customer, so it takes no more orders. Ask them if that is a mistake.';
  end if;
  select * into settings from b2b_settings where store_id = account.store_id and environment = 'production';
  if not settings.direct_checkout_enabled then raise exception 'This supplier takes no direct orders.'; end if;
  return app.draft_direct_order(account, settings, person.business_unit_id, items);
end $$;

/** What `b2b_create_direct_order` would place, for the buyer to agree to. */
create function b2b_price_direct_order(p_buyer_account_id uuid, p_items jsonb, p_idempotency_key text) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  account b2b_buyer_accounts;
  po b2b_purchase_orders;
begin
  select * into account from b2b_buyer_accounts where id = p_buyer_account_id and environment = 'production';
  perform app.require(account.buyer_store_id, 'manage_sourcing');
  po := app.direct_order(account, app.require_orderer(account), app.items_by_sku(account.store_id, p_items), p_idempotency_key);
  return jsonb_build_object('line_items', po.line_items, 'total', po.total, 'requires_payment', po.requires_payment,
    'currency', app.wholesale_currency(account.store_id), 'tax', po.tax_amount, 'added_tax',
    po.total - (select sum(line_total) from jsonb_to_recordset(po.line_items) l (line_total numeric)));
end $$;
select app.callable('b2b_price_direct_order');
comment on function b2b_price_direct_order is '{{
  line_items: { variant_id: string; quantity: number; name: string; sku: string | null; unit_price: number; line_total: number }[]
  total: number; tax: number; added_tax: number; requires_payment: boolean; currency: string
}}';

/** `p_tax_amount` is ignored: the order is taxed as the seller's settings say. */
create function b2b_create_direct_order(p_buyer_account_id uuid, p_items jsonb, p_idempotency_key text,
  p_note text default null, p_shipping_address jsonb default null, p_tax_amount numeric default 0,
  p_agreed_total numeric default null)
returns jsonb language plpgsql security definer set search_path = public as $$
declare
  account b2b_buyer_accounts;
  person b2b_buyer_users;
  po b2b_purchase_orders;
begin
  select * into account from b2b_buyer_accounts where id = p_buyer_account_id and environment = 'production' for no key update;
  perform app.require(account.buyer_store_id, 'manage_sourcing');
  person := app.require_orderer(account);
  po := app.direct_order(account, person, app.items_by_sku(account.store_id, p_items), p_idempotency_key);
  if po.id is null then
    if po.total <> p_agreed_total then raise exception 'The prices have changed. Please look at the order again.'; end if;
    if length(concat(p_note, p_shipping_address, p_idempotency_key)) > 4000 then raise exception 'The note is too long.'; end if;
    insert into b2b_purchase_orders (store_id, buyer_account_id, po_number, payment_terms, requires_payment, total,
      tax_amount, line_items, note, shipping_address, idempotency_key)
    values (account.store_id, account.id, app.next_wholesale_number(account.store_id, 'PO'),
      case when po.requires_payment then 'prepaid' else account.payment_terms end, po.requires_payment, po.total,
      po.tax_amount, po.line_items, p_note, coalesce(p_shipping_address, app.store_address(account.buyer_store_id)),
      p_idempotency_key)
    returning * into po;
    perform app.notify(po.store_id, 'wholesale_order_received', po.id);
    if not app.await_approval(po, person, 'purchase_order') and po.requires_payment then
      perform app.invoice_order(po);
    end if;
  end if;
  return jsonb_build_object('purchase_order_id', po.id, 'po_number', po.po_number, 'requires_payment', po.requires_payment,
    'requires_approval', exists (select from b2b_approvals where purchase_order_id = po.id and status = 'pending'));
end $$;
select app.callable('b2b_create_direct_order');
comment on function b2b_create_direct_order is
  '{{ purchase_order_id: string; po_number: string; requires_payment: boolean; requires_approval: boolean }}';

/** Records the buyer's word and tells the supplier, whose own recorded payment alone settles the invoice. */
create function b2b_mark_direct_order_paid(p_online_order_id uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  invoice b2b_invoices;
begin
  select * into invoice from b2b_invoices where online_order_id = p_online_order_id for no key update;
  perform app.require((select buyer_store_id from b2b_buyer_accounts where id = invoice.buyer_account_id), 'manage_sourcing');
  if invoice.status in ('paid', 'void') then raise exception 'This invoice is %.', invoice.status; end if;
  if invoice.payment_claimed_at is not null then
    raise exception 'This invoice is already marked as paid. If that was not you, a colleague may have paid it as well.';
  end if;
  update b2b_invoices set payment_claimed_at = now() where id = invoice.id;
  perform app.enqueue('wholesale.payment-claimed', jsonb_build_object('invoiceId', invoice.id), app.now(), null, invoice.store_id);
end $$;
select app.callable('b2b_mark_direct_order_paid');
