-- Receivables and invoices. Clients only read them: every write is a procedure
-- that posts to the ledger in the same transaction.

create table collection_items (
  id uuid primary key default gen_random_uuid(),
  collection_id uuid not null,
  store_id uuid not null,
  line_total numeric generated always as (round(quantity * unit_price, 2)) stored,
  sort_order integer default 0,
  created_at timestamptz not null default now(),
  is_product boolean not null,
  variant_id uuid,
  description text not null,
  sku text,
  quantity numeric not null,
  unit_price numeric not null,
  cost_price numeric not null default 0,
  tracking_mode text default 'quantity',
  image_url text
);

create table collection_payments (
  id uuid primary key default gen_random_uuid(),
  collection_id uuid not null,
  store_id uuid not null,
  amount numeric not null,
  payment_date date not null,
  payment_method text not null,
  transaction_reference text,
  notes text,
  created_at timestamptz not null default now()
);

create table collection_types (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  name text not null,
  deleted_at timestamptz,
  description text,
  constraint collection_types_store_id_id_key unique (store_id, id)
);

create table collections (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  customer_id uuid,
  amount numeric not null,
  deleted_at timestamptz,
  collection_type_id uuid,
  reference_number text,
  amount_paid numeric not null default 0,
  balance numeric generated always as (amount - amount_paid) stored,
  status text not null default 'pending' check (status in ('pending', 'partial', 'paid', 'overdue', 'cancelled', 'written_off')),
  issue_date date,
  due_date date not null,
  description text,
  notes text,
  -- Per cent; null without lines.
  tax_rate numeric,
  -- Whether the prices of the lines include that tax. The store's setting may have changed since.
  is_tax_included boolean not null default false,
  sale_id uuid,
  sold_at timestamptz,
  payment_method text,
  payment_reference text,
  invoice_pdf_url text,
  invoice_sent_at timestamptz,
  created_at timestamptz default now(),
  constraint collections_store_id_id_key unique (store_id, id)
);

create table invoice_payment_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  method_name text not null,
  method_type text not null check (method_type in ('payment_link', 'card', 'bank_transfer', 'cash', 'check', 'crypto', 'custom')),
  instructions text not null,
  account_details jsonb not null,
  display_order integer not null,
  is_active boolean not null default true,
  show_qr_code boolean not null default false,
  qr_code_data text not null,
  icon_name text default 'CreditCard',
  color_hex text default '#6366f1'
);

create table invoice_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  prefix text,
  next_number integer,
  footer text,
  terms text,
  show_logo boolean default true,
  show_signature boolean default true,
  tax_rate numeric,
  decimal_places integer default 2,
  constraint invoice_settings_store_id_key unique (store_id)
);

-- == keys and policies ==

alter table collection_payments add constraint collection_payments_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table collection_payments add constraint collection_payments_collection_id_fkey foreign key (store_id, collection_id) references collections (store_id, id) on delete cascade;

alter table collection_items add constraint collection_items_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table collection_items add constraint collection_items_collection_id_fkey foreign key (store_id, collection_id) references collections (store_id, id) on delete cascade;
alter table collection_items add constraint collection_items_variant_id_fkey foreign key (store_id, variant_id) references product_variants (store_id, id);

alter table collections add constraint collections_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table collections add constraint collections_customer_id_fkey foreign key (customer_id) references customers (id);
alter table collections add constraint collections_collection_type_id_fkey foreign key (store_id, collection_type_id) references collection_types (store_id, id);
alter table collections add constraint collections_sale_id_fkey foreign key (store_id, sale_id) references sales (store_id, id);

alter table collection_types add constraint collection_types_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

alter table invoice_settings add constraint invoice_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

alter table invoice_payment_settings add constraint invoice_payment_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on collection_payments (collection_id);
create index on collection_items (collection_id);
create index on collections (store_id, due_date);
create index on collection_types (store_id);
create index on invoice_payment_settings (store_id);

create index on collections (store_id, reference_number);
create index on collections (store_id, sale_id);

select app.members('collection_payments', '{view_collections}');
select app.members('collection_items', '{view_collections}');
select app.members('collections', '{view_collections}', app.permissions_to('change_receivables'), rights := 'update');
select app.settable('collections', 'invoice_pdf_url');
select app.members('collection_types', '{view_collections}', app.permissions_to('change_receivables'), rights := 'insert, update');
select app.members('invoice_settings');
select app.members('invoice_payment_settings', '{view_collections,manage_settings}',
  app.permissions_to('change_bank_details'));

-- == procedures ==

/**
 * Settles an invoice with lines: they are sold, and the sale waits to be posted like any other. Of coded goods the units that
 * `unit_codes` names by variant leave the stock, else the oldest.
 */
create function pay_invoice_as_sale(p_store_id uuid, p_collection_id uuid, p_payload jsonb) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  invoice collections;
  lines_total numeric;
  tax numeric;
  zone text := app.store_time_zone(p_store_id);
  local_time timestamp := now() at time zone zone;
  -- The sale counts on the day of the payment, or today without one.
  days_since integer := greatest(0, local_time::date - (p_payload ->> 'payment_date')::date);
  paid_at timestamptz := least(now(), (local_time - make_interval(days => days_since)) at time zone zone);
  unit_codes jsonb := p_payload -> 'unit_codes';
  sale uuid;
begin
  perform app.require_to(p_store_id, 'change_receivables');
  select * into invoice from collections where id = p_collection_id and store_id = p_store_id and deleted_at is null for update;
  if invoice.id is null then raise exception 'Invoice not found'; end if;
  if invoice.sale_id is not null or invoice.status in ('paid', 'cancelled', 'written_off') then
    raise exception 'This invoice is already settled';
  end if;
  select sum(line_total) into lines_total from collection_items where collection_id = invoice.id;
  if lines_total is null then raise exception 'This invoice has no items'; end if;
  tax := app.invoice_tax(invoice);
  perform app.use_for_invoice(p_store_id, p_payload ->> 'payment_reference');

  insert into sales (store_id, checkout_key, customer_id, total, subtotal_before_tax, tax_amount, discount_total, total_cogs,
    payment_method, payment_provider, payment_reference, created_by, processed_by_name, earned_share, created_at)
  select p_store_id, (p_payload ->> 'checkout_key')::uuid, invoice.customer_id, invoice.amount,
    lines_total - case when invoice.is_tax_included then tax else 0 end, tax,
    greatest(0, lines_total - invoice.amount), (select sum(cost_price * quantity) from collection_items where collection_id = invoice.id),
    p_payload ->> 'payment_method', 'manual', p_payload ->> 'payment_reference', app.user_id(), (select name from users where id = app.user_id()),
    app.earned_share(invoice.amount - tax, lines_total), paid_at
  returning id into sale;

  insert into sale_items (sale_id, store_id, inventory_id, quantity, price, subtotal, tracking_mode, items, created_at)
  select sale, p_store_id, app.present_variant(variant_id), quantity, unit_price, line_total,
    -- Its units may have codes since it was invoiced.
    coalesce((select v.tracking_mode from product_variants v where v.id = app.present_variant(variant_id)), tracking_mode),
    jsonb_build_object('name', description, 'sku', sku, 'image', image_url)
      || jsonb_strip_nulls(jsonb_build_object('scannedBarcodes', (
        select jsonb_agg(code order by place)
        from jsonb_array_elements_text(unit_codes -> variant_id::text) with ordinality unit (code, place)
        where place > earlier_units and place <= earlier_units + quantity))),
    paid_at + row_number() over (order by sort_order, created_at) * interval '1 microsecond'
  from (select *, sum(quantity) over (partition by variant_id order by sort_order, created_at, id) - quantity as earlier_units
    from collection_items where collection_id = invoice.id) lines;
  perform app.take_sold(p_store_id, (
    select jsonb_agg(jsonb_strip_nulls(jsonb_build_object(
      'variant_id', variant_id, 'quantity', units, 'scanned_barcodes', unit_codes -> variant_id::text)))
    from (select variant_id, sum(quantity) as units from collection_items
      where collection_id = invoice.id and variant_id is not null group by 1) goods));

  -- Counts the purchase for the customer.
  perform app.settle_offers(p_store_id, jsonb_build_object('total', invoice.amount), invoice.customer_id);

  update collections set status = 'paid', amount_paid = amount, sale_id = sale, sold_at = paid_at,
    payment_method = p_payload ->> 'payment_method', payment_reference = p_payload ->> 'payment_reference'
  where id = invoice.id;
  -- It may have been posted as a plain receivable before it got its lines.
  perform app.post_collection(p_store_id, invoice.id);
  return jsonb_build_object('sale_id', sale);
end $$;
select app.callable('pay_invoice_as_sale');
comment on function pay_invoice_as_sale is '{{ sale_id: string }}';

/** The tax in an invoice's amount; a plain receivable has none. */
create function app.invoice_tax(invoice collections) returns numeric language sql stable set search_path = public as $$
  select case when invoice.is_tax_included then app.tax_of(invoice.amount, invoice.tax_rate, true)
    else greatest(0, invoice.amount - sum(line_total)) end
  from collection_items where collection_id = invoice.id
$$;

/** Receivables as people read them: an unpaid one is overdue from the day after its due date, in the store's zone. */
create view collection_list with (security_invoker = true) as
select c.id, c.store_id, c.customer_id, c.collection_type_id, c.reference_number, c.amount, c.amount_paid,
  c.balance, c.tax_rate, c.is_tax_included, app.invoice_tax(c) as tax_amount, c.issue_date, c.due_date, c.description, c.notes, c.sale_id, c.sold_at,
  c.payment_method, c.payment_reference, c.invoice_pdf_url, c.invoice_sent_at, c.created_at,
  case
    when c.status in ('paid', 'cancelled', 'written_off') then c.status
    -- Looking up the zone is slow, and matters only near the due date.
    when c.due_date < case when abs(c.due_date - current_date) > 2 then current_date
      else (now() at time zone app.store_time_zone(c.store_id))::date end then 'overdue'
    when c.amount_paid > 0 then 'partial'
    else 'pending' end as status,
  exists (select from collection_items i where i.collection_id = c.id) as has_items,
  u.name as customer_name, u.email as customer_email, u.phone as customer_phone, u.address as customer_address,
  t.name as collection_type_name
from collections c
left join customers u on u.id = c.customer_id
left join collection_types t on t.id = c.collection_type_id
where c.deleted_at is null;

grant select on collection_list to authenticated;
select app.always('collection_list', 'id', 'store_id', 'amount', 'amount_paid', 'balance', 'is_tax_included',
  'tax_amount', 'due_date', 'status', 'has_items');

/** Allocates the store's next invoice number, skipping any that a receivable has or had. */
create function app.next_invoice_reference(store uuid) returns text
language plpgsql set search_path = public as $$
declare
  settings invoice_settings;
  number numeric;
  reference text;
begin
  -- A store without settings has no row to lock.
  perform pg_advisory_xact_lock(hashtextextended('invoice number:' || store, 0));
  select * into settings from invoice_settings where store_id = store for update;
  if settings.next_number > 0 then
    number := settings.next_number;
  else
    -- Settings that say nothing of numbers must not repeat those of an earlier program. A new prefix begins anew.
    number := 1 + coalesce((
      select substring(reference_number from '[0-9]+$')::numeric from collections
      -- Other references, such as a phone's IMEI, "PO 4711" or "Job 15/2027", are no invoice numbers.
      where store_id = store and deleted_at is null and reference_number ~ '^([^0-9]*-)?[0-9]{1,7}$'
        and (coalesce(settings.prefix, '') in ('', 'INV') or starts_with(reference_number, settings.prefix || '-'))
      order by created_at desc nulls last limit 1), 0);
  end if;
  loop
    reference := coalesce(nullif(settings.prefix, ''), 'INV') || '-'
      || lpad(number::text, greatest(5, length(number::text)), '0');
    exit when not exists (select from collections where store_id = store and reference_number = reference);
    number := number + 1;
  end loop;
  if settings.id is not null then
    update invoice_settings set next_number = number + 1 where id = settings.id;
  end if;
  return reference;
end $$;

create function app.payment_status(amount numeric, total_paid numeric) returns text language sql immutable as $$
  select case when total_paid >= amount then 'paid' when total_paid > 0 then 'partial' else 'pending' end
$$;

create function app.lock_collection(store uuid, receivable_id uuid) returns collections
language plpgsql set search_path = public as $$
declare
  receivable collections;
begin
  select * into receivable from collections
  where id = receivable_id and store_id = store and deleted_at is null for update;
  if not found then
    raise exception using errcode = 'P0002', message = case
      when exists (select from collections where id = receivable_id and store_id = store)
      then 'This has been deleted meanwhile. Restore it first.' else 'Collection not found' end;
  end if;
  return receivable;
end $$;

/** Replaces an invoice's lines and returns their sum, null for none. Cost, SKU and tracking are the variant's own. */
create function app.replace_collection_items(store uuid, receivable_id uuid, items jsonb) returns numeric
language plpgsql set search_path = public as $$
declare
  fault text;
begin
  delete from collection_items where collection_id = receivable_id;
  insert into collection_items (collection_id, store_id, is_product, variant_id, description, sku, quantity,
    unit_price, cost_price, tracking_mode, image_url, sort_order)
  select receivable_id, store, l.is_product, v.id, trim(l.description), v.sku, l.quantity, l.unit_price,
    coalesce(v.cost_price, 0), coalesce(v.tracking_mode, 'quantity'), l.image_url, l.position - 1
  from rows from (jsonb_to_recordset(items) as (is_product boolean, variant_id uuid, description text,
      quantity numeric, unit_price numeric, image_url text))
    with ordinality l (is_product, variant_id, description, quantity, unit_price, image_url, position)
  left join product_variants v on l.is_product and v.id = l.variant_id and v.store_id = store;

  select min(case
    when is_product and variant_id is null then 'Pick a product'
    when description = '' then 'Description required'
    when quantity <= 0 or quantity >= 'Infinity' then 'Qty must be > 0'
    when is_product and quantity <> trunc(quantity) then 'Products are sold in whole units'
    when unit_price < 0 or unit_price >= 'Infinity' then 'Invalid price' end)
  into fault from collection_items where collection_id = receivable_id;
  if fault is not null then raise exception '%', fault using errcode = '22023'; end if;
  return (select sum(line_total) from collection_items where collection_id = receivable_id);
end $$;

/**
 * Replaces a receivable's lines, null for those it has, and works out its amount: with lines, their sum and their tax. An
 * invoice that is taxed already keeps its way when the store's changes.
 */
create function app.price_collection(before collections, receivable collections, items jsonb) returns collections
language plpgsql set search_path = public as $$
declare
  includes_tax boolean := case when app.invoice_tax(before) > 0 then before.is_tax_included
    else exists (select from tax_settings where store_id = before.store_id and prices_include_tax) end;
  subtotal numeric;
begin
  subtotal := case when items is null then (select sum(line_total) from collection_items where collection_id = before.id)
    else app.replace_collection_items(before.store_id, before.id, items) end;
  if subtotal is null then
    receivable.amount := coalesce(round(receivable.amount, 2), 0);
    receivable.tax_rate := null;
    receivable.is_tax_included := false;
    return receivable;
  end if;
  -- The sale of its lines would take the whole amount again.
  if before.amount_paid > 0 then
    raise exception 'Line items cannot be added to a collection that already has payments.';
  end if;
  receivable.tax_rate := greatest(0, receivable.tax_rate);
  receivable.amount := subtotal + case when includes_tax then 0 else app.tax_of(subtotal, receivable.tax_rate, false) end;
  receivable.is_tax_included := includes_tax;
  return receivable;
end $$;

/**
 * Adds or edits a receivable with its lines. The client makes the id of a new one, so a retry edits what the first
 * request added. With lines, the amount is their sum and `tax_rate` per cent, which the prices include where the store's
 * do. An edit names only what it changes: left out, or null for the lines, it stays as it is.
 */
create function save_collection(p_store_id uuid, p_collection_id uuid, p_values jsonb, p_items jsonb)
returns uuid language plpgsql security definer set search_path = public as $$
declare
  receivable collections := jsonb_populate_record(null::collections, p_values);
  before collections;
begin
  perform app.require_to(p_store_id, 'change_receivables');
  perform pg_advisory_xact_lock(hashtextextended(p_collection_id::text, 0));
  if not exists (select from collections where id = p_collection_id) then
    if receivable.due_date is null then raise exception 'Due date is required'; end if;
    insert into collections (id, store_id, amount, due_date, reference_number)
    values (p_collection_id, p_store_id, 0, receivable.due_date,
      coalesce(nullif(trim(receivable.reference_number), ''), app.next_invoice_reference(p_store_id)));
  end if;
  before := app.lock_collection(p_store_id, p_collection_id);
  if before.sale_id is not null then raise exception 'An invoice that was paid as a sale cannot be edited.'; end if;
  if before.status = 'written_off' then raise exception 'Cannot edit written-off collection'; end if;
  -- Whether prices include the tax is the store's setting.
  receivable := jsonb_populate_record(before, p_values - 'is_tax_included');
  if receivable.customer_id is null then raise exception 'Customer is required'; end if;
  if receivable.due_date is null then raise exception 'Due date is required'; end if;
  if receivable.customer_id is distinct from before.customer_id then
    perform app.require_own_customer(p_store_id, receivable.customer_id);
  end if;

  if p_items is not null or p_values ?| '{amount,tax_rate}' then
    receivable := app.price_collection(before, receivable, p_items);
  end if;
  if receivable.amount <= 0 or receivable.amount >= 'Infinity' then raise exception 'Amount must be greater than 0'; end if;
  if receivable.amount < before.amount_paid then
    raise exception 'The amount cannot be less than the % already paid.',
      app.money_text(p_store_id, before.amount_paid);
  end if;

  update collections set customer_id = receivable.customer_id, collection_type_id = receivable.collection_type_id,
    amount = receivable.amount, tax_rate = receivable.tax_rate, is_tax_included = receivable.is_tax_included,
    issue_date = receivable.issue_date, due_date = receivable.due_date, description = receivable.description, notes = receivable.notes,
    reference_number = case when trim(receivable.reference_number) <> '' then receivable.reference_number
      else reference_number end,
    status = case when status = 'cancelled' then status else app.payment_status(receivable.amount, amount_paid) end
  where id = before.id;
  perform app.move_collection(before, receivable.issue_date);
  perform app.post_collection(p_store_id, before.id);
  return before.id;
end $$;
select app.callable('save_collection');

/** Records a payment once under its id. An invoice with lines takes only its full balance, and becomes a sale. */
/** `p_paid` is what the caller saw as paid: a colleague may have recorded the same payment since. */
create function record_collection_payment(p_store_id uuid, p_collection_id uuid, p_payment jsonb,
  p_paid numeric default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  payment collection_payments := jsonb_populate_record(null::collection_payments, p_payment);
  receivable collections;
  earlier numeric;
begin
  perform app.require_to(p_store_id, 'change_receivables');
  receivable := app.lock_collection(p_store_id, p_collection_id);
  payment.amount := round(payment.amount, 2);
  earlier := coalesce(
    (select amount from collection_payments where id = payment.id and collection_id = receivable.id),
    (select total from sales where id = receivable.sale_id and checkout_key = payment.id));
  if earlier = payment.amount then return; end if;
  if earlier is not null then
    raise exception 'This payment was already recorded with %.', app.money_text(p_store_id, earlier);
  end if;

  if receivable.status = 'written_off' then
    raise exception 'Cannot record payment for written-off collection';
  end if;
  if p_paid <> receivable.amount_paid then
    raise exception 'Somebody else has recorded a payment meanwhile: % is paid now. Open it again to see what is left.',
      app.money_text(p_store_id, receivable.amount_paid);
  end if;
  if coalesce(payment.amount, 0) <= 0 then raise exception 'Amount must be greater than 0'; end if;
  if payment.amount > round(receivable.balance, 2) then
    raise exception 'Amount cannot exceed the remaining balance of %', app.money_text(p_store_id, receivable.balance);
  end if;
  if coalesce(payment.payment_method, '') = '' then raise exception 'Payment method is required'; end if;
  -- Payments are never edited, and the books would miss this one until its day.
  if payment.payment_date > app.store_day(p_store_id) then
    raise exception 'A payment cannot be dated after today.';
  end if;

  if exists (select from collection_items where collection_id = receivable.id) then
    if payment.amount < round(receivable.balance, 2) then
      raise exception 'An invoice with line items takes only its full balance of %.',
        app.money_text(p_store_id, receivable.balance);
    end if;
    perform pay_invoice_as_sale(p_store_id, receivable.id, jsonb_build_object('checkout_key', payment.id,
      'payment_method', payment.payment_method, 'payment_date', payment.payment_date,
      'payment_reference', nullif(payment.transaction_reference, ''), 'unit_codes', p_payment -> 'unit_codes'));
    return;
  end if;

  insert into collection_payments (id, collection_id, store_id, amount, payment_date, payment_method,
    transaction_reference, notes)
  values (payment.id, receivable.id, p_store_id, payment.amount, payment.payment_date, payment.payment_method,
    payment.transaction_reference, payment.notes);
  update collections set amount_paid = total_paid, status = app.payment_status(amount, total_paid)
  from (select sum(p.amount) as total_paid from collection_payments p where p.collection_id = receivable.id) payments
  where id = receivable.id;
  perform app.use_for_invoice(p_store_id, payment.transaction_reference);
  perform app.post_collection(p_store_id, receivable.id);
end $$;
select app.callable('record_collection_payment');

create function write_off_collection(p_store_id uuid, p_collection_id uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  receivable collections;
begin
  perform app.require_to(p_store_id, 'change_receivables');
  receivable := app.lock_collection(p_store_id, p_collection_id);
  if receivable.balance <= 0 then raise exception 'No amount to write off'; end if;
  update collections set status = 'written_off' where id = receivable.id;
  perform app.post_collection(p_store_id, receivable.id);
end $$;
select app.callable('write_off_collection');

/** Deleting a receivable reverses what is unpaid of it, and restoring it books that again. */
create function app.post_collection_deletion() returns trigger language plpgsql set search_path = public as $$
begin
  perform app.post_collection(new.store_id, new.id);
  return null;
end $$;
create trigger post_deletion after update of deleted_at on collections
for each row when (old.deleted_at is distinct from new.deleted_at) execute function app.post_collection_deletion();

/** The figures of all the store's receivables, by status and by month of issue. */
create function collection_summary(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_collections');
  return (
    with receivables as (
      select status, amount, amount_paid, balance, customer_id, issue_date
      from collection_list where store_id = p_store_id)
    select jsonb_build_object(
      'count', count(*), 'amount', coalesce(sum(amount), 0), 'collected', coalesce(sum(amount_paid), 0),
      'active_customers', count(distinct customer_id) filter (where status in ('pending', 'partial', 'overdue')),
      'by_status', jsonb_build_object(
        'pending', coalesce(sum(balance) filter (where status = 'pending'), 0),
        'partial', coalesce(sum(balance) filter (where status = 'partial'), 0),
        'paid', coalesce(sum(amount) filter (where status = 'paid'), 0),
        'overdue', coalesce(sum(balance) filter (where status = 'overdue'), 0),
        'cancelled', coalesce(sum(amount) filter (where status = 'cancelled'), 0)),
      'by_month', (
        select coalesce(jsonb_agg(months order by month), '[]') from (
          select to_char(issue_date, 'YYYY-MM') as month, sum(amount) as amount from receivables
          where status <> 'cancelled' and issue_date is not null group by 1) months))
    from receivables);
end $$;
select app.callable('collection_summary');
comment on function collection_summary is '{{
  count: number; amount: number; collected: number; active_customers: number
  by_status: Record<"pending" | "partial" | "paid" | "overdue" | "cancelled", number>
  by_month: { month: string; amount: number }[]
}}';

/** Numbers the store's payment methods from 1, in the order of the ids. */
create function order_invoice_payment_methods(p_store_id uuid, p_ids uuid[]) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_to(p_store_id, 'change_bank_details');
  update invoice_payment_settings set display_order = array_position(p_ids, id)
  where store_id = p_store_id and id = any (p_ids);
end $$;
select app.callable('order_invoice_payment_methods');
