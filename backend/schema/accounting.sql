-- The chart of accounts and the journal.

-- Every store holds the same ids.
create table account_types (
  id text not null,
  store_id uuid not null,
  name text not null,
  category text not null check (category in ('ASSET', 'LIABILITY', 'EQUITY', 'REVENUE', 'EXPENSE')),
  normal_balance text not null check (normal_balance in ('DEBIT', 'CREDIT')),
  description text,
  primary key (store_id, id)
);

create table chart_of_accounts (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  account_code text not null,
  account_name text not null,
  account_type_id text not null,
  description text,
  is_active boolean not null default true,
  is_system_account boolean not null default false,
  -- The sum of the posted lines on the account's normal side, without the opening balance.
  balance numeric not null default 0,
  opening_balance numeric not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  parent_account_id uuid,
  constraint chart_of_accounts_store_id_account_code_key unique (store_id, account_code),
  constraint chart_of_accounts_store_id_id_key unique (store_id, id)
);

create table journal_entries (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  status text not null default 'POSTED' check (status in ('POSTED', 'DRAFT', 'REVERSED')),
  reference_type text not null,
  reference_id text,
  document text,
  entry_date date not null,
  entry_number text not null,
  description text,
  total_debit numeric not null default 0,
  total_credit numeric not null default 0,
  created_by text,
  created_at timestamptz not null default now(),
  search_text text generated always as (lower(entry_number || E'\n' || coalesce(description, '') || E'\n'
    || coalesce(document, '') || E'\n' || coalesce(reference_id, ''))) stored,
  constraint journal_entries_store_id_id_key unique (store_id, id)
);

comment on column journal_entries.document is
  'The number of the sale, order, invoice or other document: the same in all entries of one.';
comment on column journal_entries.search_text is
  'All that the journal is searched by, in lower case: one comparison an entry, instead of one for each column.';

create table journal_entry_lines (
  id uuid primary key default gen_random_uuid(),
  journal_entry_id uuid not null,
  store_id uuid not null,
  account_id uuid not null,
  description text,
  debit_amount numeric not null default 0,
  credit_amount numeric not null default 0,
  line_number integer not null
);

/** Who may send the lines of an entry: a till those of sales and orders, only a bookkeeper any others. */
create function app.posting_permissions(reference_type text) returns text[] language sql immutable as $$
  select array['view_accounting'] || case
    when reference_type in ('SALE', 'SALE_COGS') then '{view_sales,create_sales}'::text[]
    when reference_type in ('ONLINE_ORDER', 'ONLINE_ORDER_COGS') then '{view_ecommerce,view_sales,create_sales}'
    else '{}' end
$$;

-- == keys and policies ==

-- Referencing tables come before the ones they refer to: deleting a store cascades in this order.

alter table journal_entry_lines add constraint journal_entry_lines_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table journal_entry_lines add constraint journal_entry_lines_journal_entry_id_fkey foreign key (store_id, journal_entry_id) references journal_entries (store_id, id) on delete cascade;
alter table journal_entry_lines add constraint journal_entry_lines_account_id_fkey foreign key (store_id, account_id) references chart_of_accounts (store_id, id);

alter table journal_entries add constraint journal_entries_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

alter table chart_of_accounts add constraint chart_of_accounts_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table chart_of_accounts add constraint chart_of_accounts_account_type_id_fkey foreign key (store_id, account_type_id) references account_types (store_id, id);
alter table chart_of_accounts add constraint chart_of_accounts_parent_account_id_fkey foreign key (store_id, parent_account_id) references chart_of_accounts (store_id, id) on delete set null (parent_account_id);

alter table account_types add constraint account_types_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on journal_entry_lines (journal_entry_id);
create index on journal_entry_lines (account_id);
create unique index idx_journal_entries_reference_unique on journal_entries (store_id, reference_type, reference_id)
  where reference_type in ('SALE', 'SALE_COGS', 'ONLINE_ORDER', 'ONLINE_ORDER_COGS');
create index on journal_entries (store_id, entry_date desc, created_at desc);

select app.members('journal_entry_lines', '{view_accounting}');
select app.members('journal_entries', '{view_accounting}');
-- Every open page posts pending sales, and first checks whether an entry exists.
create policy "members read what the queue posts" on journal_entries for select to authenticated using (
  reference_type in ('SALE', 'SALE_COGS', 'ONLINE_ORDER', 'ONLINE_ORDER_COGS') and store_id = any ((select app.stores())::uuid[])
);
-- Whoever records a sale or an expense looks up the accounts that its entry goes to.
select app.members('chart_of_accounts', '{}', '{view_accounting}');
select app.fixed('chart_of_accounts', 'balance');
select app.members('account_types', '{}', '{view_accounting,manage_settings}', rights := 'insert');

-- == the books as people read them ==

create view general_ledger with (security_invoker = true) as
select l.store_id, l.account_id, a.account_code, a.account_name, e.entry_date, e.created_at, e.reference_type,
  e.description as entry_description, l.description as line_description, l.debit_amount, l.credit_amount,
  a.opening_balance
    + sum(case t.normal_balance when 'DEBIT' then l.debit_amount - l.credit_amount else l.credit_amount - l.debit_amount end)
    over (partition by l.store_id, l.account_id order by e.entry_date, e.created_at, e.id, l.line_number
      rows unbounded preceding) as running_balance
from journal_entry_lines l
join journal_entries e on e.id = l.journal_entry_id and e.status = 'POSTED'
join chart_of_accounts a on a.id = l.account_id
join account_types t on t.store_id = a.store_id and t.id = a.account_type_id;

grant select on general_ledger to authenticated;
select app.always('general_ledger', 'store_id', 'account_id', 'account_code', 'account_name', 'entry_date', 'created_at', 'reference_type',
  'debit_amount', 'credit_amount', 'running_balance');

-- == procedures ==

/** A transaction may post several entries, so two that post in one store take turns. */
create function app.lock_ledger(store uuid) returns void language sql as $$
  select pg_advisory_xact_lock(hashtextextended('ledger:' || store, 0))
$$;

/** The id of the record that an entry refers to; null where it refers to something else. */
create function app.named_record(reference text) returns uuid language sql immutable as $$
  select substring(reference from '^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$')::uuid
$$;

/** What a record is called in the books; null for changes of stock, which name their product. */
create function app.document_number(store uuid, kind text, reference text) returns text
language plpgsql stable set search_path = public as $$
declare
  record uuid := app.named_record(reference);
begin
  if kind like 'INVENTORY%' then return null; end if;
  -- A bookkeeper's own words.
  if record is null then return nullif(trim(reference), ''); end if;
  return coalesce(case
    when kind ~ '^(ONLINE_ORDER|MARKETPLACE)' then (
      select order_number from online_orders o where o.store_id = store and o.id = coalesce(
        (select online_order_id from refunds where id = record),
        (select order_id from marketplace_order_splits where id = record),
        (select order_id from marketplace_disputes where id = record), record))
    -- Whoever knows a card's whole code can spend it.
    when kind like 'GIFT_CARD%' then (
      select right(code, least(4, length(code) / 2)) from gift_cards where id = record and store_id = store)
    when kind like 'RETURN%' then (select return_number from returns where id = record and store_id = store)
    when kind like 'B2B%' then (
      select invoice_number from b2b_invoices i where i.store_id = store and (
        i.id = coalesce((select invoice_id from b2b_payments where id = record), record)
        or i.purchase_order_id = (select purchase_order_id from b2b_fulfillments where id = record)) limit 1)
    when kind ~ '^(COLLECTION|BAD_DEBT)' then (
      select coalesce(nullif(reference_number, ''), 'INV-' || left(reference, 8)) from collections
      where id = record and store_id = store)
    -- An invoice for goods is booked as a sale when it is paid.
    when kind like 'SALE%' then (
      select nullif(reference_number, '') from collections where sale_id = record and store_id = store)
  end, '#' || left(reference, 8));
end $$;

/** An entry names its document by number, also where its text was written with the record's id. */
create function app.name_document() returns trigger language plpgsql set search_path = public as $$
begin
  new.document := app.document_number(new.store_id, new.reference_type, new.reference_id);
  if new.document is not null then
    new.description := replace(new.description, new.reference_id, new.document);
  end if;
  return new;
end $$;
create trigger name_document before insert on journal_entries for each row execute function app.name_document();

/**
 * Posts one balanced entry or nothing; for procedures, which have checked who calls. A header without `entry_date` gets
 * the store's present day.
 */
create function app.post_entry(store uuid, header jsonb, lines jsonb) returns uuid
language plpgsql set search_path = public as $$
declare
  debits numeric;
  credits numeric;
  accounts uuid[];
  own integer;
  entry uuid;
begin
  select sum(coalesce(l.debit_amount, 0)), sum(coalesce(l.credit_amount, 0)), array_agg(distinct l.account_id)
  into debits, credits, accounts
  from jsonb_to_recordset(lines) l (account_id uuid, debit_amount numeric, credit_amount numeric);
  if accounts is null then
    raise exception 'A journal entry needs lines';
  end if;
  -- Amounts worked out as binary fractions may differ in their last digits. NaN counts as greater than any number.
  if abs(debits - credits) > 0.000001 then
    raise exception 'Journal entry is not balanced: debits % <> credits %', debits, credits using errcode = '23514';
  end if;
  if coalesce(header ->> 'status', 'POSTED') <> 'POSTED' then
    raise exception 'Only posted journal entries can be created';
  end if;

  perform app.lock_ledger(store);
  perform from chart_of_accounts a where a.store_id = store and a.id = any (accounts) order by a.id for no key update;
  get diagnostics own = row_count;
  if own <> cardinality(accounts) then
    raise exception 'Journal entry uses an account that is not in the chart of this store' using errcode = '23503';
  end if;

  insert into journal_entries (id, store_id, entry_number, entry_date, description, reference_type, reference_id, created_by, total_debit, total_credit)
  values (coalesce((header ->> 'id')::uuid, gen_random_uuid()), store, header ->> 'entry_number', case when header ? 'entry_date' then (header ->> 'entry_date')::date else app.store_day(store) end,
    header ->> 'description',
    header ->> 'reference_type', header ->> 'reference_id', header ->> 'created_by', debits, credits)
  returning id into entry;

  insert into journal_entry_lines (journal_entry_id, store_id, account_id, description, debit_amount, credit_amount, line_number)
  select entry, store, account_id, description, coalesce(debit_amount, 0), coalesce(credit_amount, 0), coalesce(line_number, position)
  from rows from (jsonb_to_recordset(lines) as (account_id uuid, description text, debit_amount numeric, credit_amount numeric, line_number integer))
    with ordinality l (account_id, description, debit_amount, credit_amount, line_number, position);

  update chart_of_accounts a
  set balance = a.balance + case t.normal_balance when 'DEBIT' then account_sums.debit else -account_sums.debit end
  from account_types t, (
    select account_id, sum(debit_amount - credit_amount) as debit from journal_entry_lines where journal_entry_id = entry group by account_id
  ) account_sums
  where a.id = account_sums.account_id and t.store_id = a.store_id and t.id = a.account_type_id;

  return entry;
end $$;

/** What gift cards paid of an order. */
create function app.paid_by_gift_card(attribution jsonb) returns numeric language sql immutable as $$
  select greatest(0, substring(
    attribution #>> '{discount_breakdown,gift_card_discount}' from '^\d*\.?\d+$')::numeric)
$$;

/** What a sale or a paid order of the store brought in and what its goods cost; no row for any other id. */
create function app.takings(store uuid, is_order boolean, source uuid)
returns table (method text, total numeric, revenue numeric, tax numeric, gift_card numeric, discount numeric, cost numeric, is_own boolean)
language sql stable set search_path = public as $$
  select s.payment_method, s.total, s.subtotal_before_tax, greatest(0, s.tax_amount), greatest(0, s.gift_card_amount), s.discount_total,
    (select sum(i.quantity * v.cost_price) from sale_items i join product_variants v on v.id = i.inventory_id where i.sale_id = s.id), true
  from sales s where not is_order and s.id = source and s.store_id = store
  union all
  select o.payment_method, o.total_amount,
    gross - case when abs(gross - greatest(o.discount_amount, gift) - o.total_amount) < 0.01 then greatest(0, o.tax_amount) else 0 end,
    greatest(0, o.tax_amount), gift, greatest(0, o.discount_amount - gift),
    (select sum(i.quantity * v.cost_price) from online_order_items i join product_variants v on v.id = i.variant_id
     where i.order_id = o.id and i.environment = 'production' and i.quantity > 0),
    o.marketplace_order_group_id is null
  from online_orders o, lateral (select o.subtotal + coalesce(o.shipping_amount, 0) as gross,
    app.paid_by_gift_card(o.attribution) as gift) figures
  where is_order and o.id = source and o.store_id = store and o.environment = 'production' and o.payment_status not in ('pending', 'failed')
$$;

/**
 * The lines of a cost entry at the cost prices that hold now: a new one has revalued the goods that wait to be posted, and the
 * page may have read the former. Holds the stock, so that none changes until the entry is there.
 */
create function app.costed_lines(store uuid, kind text, reference text, lines jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  purchase uuid := app.named_record(reference);
  goods_cost numeric;
begin
  perform app.lock_stock(array(
    select inventory_id from sale_items where store_id = store and sale_id = purchase
    union select variant_id from online_order_items where store_id = store and order_id = purchase));
  -- Cost prices may be finer than cents.
  select greatest(0, round(cost, 2)) into goods_cost from app.takings(store, kind like 'ONLINE%', purchase);
  if not found then return lines; end if;
  return (
    select jsonb_agg(line || case a.account_code
      when '5001' then jsonb_build_object('debit_amount', goods_cost, 'credit_amount', 0)
      when '1201' then jsonb_build_object('debit_amount', 0, 'credit_amount', goods_cost) else '{}' end)
    from jsonb_array_elements(lines) line left join chart_of_accounts a on a.id = (line ->> 'account_id')::uuid);
end $$;

/** The lines that a till may post for a sale or order: those that the record itself comes to. Refuses any others. */
create function app.require_justified(store uuid, kind text, reference text, lines jsonb) returns void
language plpgsql set search_path = public as $$
declare
  takings record;
  revenue numeric;
  discount numeric;
  payment numeric;
  -- By account: debits above 0, credits below, null for what follows from the others.
  due jsonb;
begin
  select * into takings from app.takings(store, kind like 'ONLINE%', app.named_record(reference));
  if not found or kind = 'ONLINE_ORDER' and not takings.is_own then
    perform app.refuse('This entry belongs to no sale or order of the store.');
  end if;

  if kind like '%COGS' then
    takings.cost := greatest(0, takings.cost);
    due := jsonb_build_object('5001', takings.cost, '1201', -takings.cost);
  else
    revenue := greatest(0, coalesce(nullif(takings.revenue, 0), takings.total - takings.tax));
    discount := least(greatest(0, takings.discount), revenue,
      greatest(0, revenue + takings.tax - takings.gift_card - takings.total));
    payment := revenue - discount + takings.tax - takings.gift_card;
    due := jsonb_build_object(app.cash_or_bank(takings.method), greatest(0, payment),
      '4003', discount, '2003', takings.gift_card + least(0, payment), '2101', -takings.tax, '4001', null);
  end if;

  if exists (
    select from (
      select a.account_code as code, count(*) as times, min(least(l.debit_amount, l.credit_amount)) as other_side,
        sum(coalesce(l.debit_amount, 0) - coalesce(l.credit_amount, 0)) as amount
      from jsonb_to_recordset(lines) l (account_id uuid, debit_amount numeric, credit_amount numeric)
      left join chart_of_accounts a on a.id = l.account_id group by a.account_code
    ) entry_sums full join jsonb_each_text(due) due_sums on due_sums.key = entry_sums.code
    -- Each line is rounded to cents.
    where due_sums.key is null or entry_sums.times > 1 or entry_sums.other_side <> 0
      or abs(coalesce(entry_sums.amount, 0) - due_sums.value::numeric) > 0.005
  ) then
    perform app.refuse('This entry is not what its sale or order comes to.');
  end if;
end $$;

/** The store's day on which a sale was made or an order paid, however late it is posted; null for any other id. */
create function app.day_sold(store uuid, kind text, reference text) returns date
language sql stable set search_path = public as $$
  select app.store_day(store, coalesce(
    (select created_at from sales where kind like 'SALE%' and id = source and store_id = store),
    (select coalesce(paid_at, created_at) from online_orders
      where kind like 'ONLINE%' and id = source and store_id = store)))
  from (select app.named_record(reference) as source) purchase
$$;

/** Refuses what would change the figures of a year that a closing entry has settled. `way_out` is what to do instead. */
create function app.keep_closed(store uuid, day date, way_out text) returns void
language plpgsql stable set search_path = public as $$
declare
  closed_on date;
begin
  if app.day_to_correct(store, day) is not distinct from day then return; end if;
  select max(entry_date) into closed_on from ledger_days
  where store_id = store and reference_type = 'CLOSING' and debit <> credit;
  -- Taken back on another day, it would leave its year closed.
  raise exception '%', format('The books are closed up to %1$s. %2$s, or take the closing entry back first, also dated %1$s.',
    to_char(closed_on, 'FMMonth FMDD, YYYY'), way_out);
end $$;

/** What the books lack of a time: sales and paid orders that wait for the posting queue, and whatever could not be posted. */
create function app.missing_postings(
  store uuid, first_day date, last_day date, out failed_postings integer, out waiting_postings integer
) language sql stable set search_path = public as $$
  select (count(*) filter (where status = 'failed'))::integer, (count(*) filter (where status <> 'failed'))::integer
  from (
    select accounting_status as status, created_at as sold_at from sales
    where store_id = store and accounting_status <> 'complete'
    union all
    select accounting_status, coalesce(paid_at, created_at) from online_orders
    where store_id = store and accounting_status <> 'complete' and environment = 'production'
      and (payment_status = 'paid' or payment_status in ('refunded', 'partially_refunded') and paid_at is not null)
    union all
    select 'failed', created_at from app.unposted(store)
  ) missing
  where app.store_day(store, sold_at) between coalesce(first_day, '-infinity') and coalesce(last_day, 'infinity')
$$;

/** A closed year takes no more entries: what is posted late counts today. */
create function app.require_posted(store uuid, last_day date) returns void
language plpgsql stable set search_path = public as $$
declare
  missing record := app.missing_postings(store, null, last_day);
begin
  if app.is_closed(store, last_day) then return; end if;
  if last_day >= app.store_day(store) then
    raise exception 'The books can''t be closed up to %: that day isn''t over yet.', to_char(last_day, 'FMMonth FMDD, YYYY');
  end if;
  if missing.failed_postings + missing.waiting_postings = 0 then return; end if;
  raise exception '%', format('The books still lack %s of the transactions up to %s. Under Sync Status, retry '
    'those that failed and wait until none is pending, then take the amounts of the income statement again.',
    missing.failed_postings + missing.waiting_postings, to_char(last_day, 'FMMonth FMDD, YYYY'));
end $$;

/**
 * Figures may have changed since they were read, and two people may close the same year, or open it again. So a closing
 * entry settles all that is left on each revenue and expense account that it names, or takes back what others settled.
 */
create function app.require_settled(store uuid, day date, lines jsonb) returns void
language plpgsql set search_path = public as $$
declare
  left_to_close text;
begin
  perform app.lock_ledger(store);
  with given as (
    select account_id, sum(coalesce(debit_amount, 0) - coalesce(credit_amount, 0)) as amount
    from jsonb_to_recordset(lines) l (account_id uuid, debit_amount numeric, credit_amount numeric) group by account_id
  ), accounts as (
    select a.account_code, a.account_name, a.normal_balance, g.amount,
      case when later.is_settled then 0
        else a.closing_net_debit - a.opening_balance * case a.normal_balance when 'DEBIT' then 1 else -1 end end as unsettled,
      coalesce((a.net_debit_by_type ->> 'CLOSING')::numeric, 0) as settled
    from app.ledger_sums(store, day, day) a join given g using (account_id)
    -- The next closing entry may have settled several years together.
    cross join lateral (select abs(sum(d.debit - d.credit)) < 0.01 as is_settled from ledger_days d
      where d.store_id = store and d.account_id = a.account_id and d.entry_date <= (select min(c.entry_date) from ledger_days c
        where c.store_id = store and c.reference_type = 'CLOSING' and c.debit <> c.credit and c.entry_date > day)) later
    where a.category in ('REVENUE', 'EXPENSE')
  )
  select string_agg(format('%s %s', account_name,
    app.money_text(store, case normal_balance when 'DEBIT' then unsettled else -unsettled end)), ', ' order by account_code)
  into left_to_close from accounts
  where abs(unsettled + amount) >= 0.01 and not (amount * settled < 0 and abs(amount) <= abs(settled));
  if left_to_close is not null then
    raise exception '%', format('The books have this left to close up to %s: %s. Somebody may have closed the rest already, as '
      'the journal shows. Close earlier years first, then enter what is left.',
      to_char(day, 'FMMonth FMDD, YYYY'), left_to_close);
  end if;
end $$;

/** Refuses a retry with other contents than those of the entry that was posted under its id. */
create function app.require_same_entry(entry journal_entries, header jsonb, lines jsonb) returns void
language plpgsql stable set search_path = public as $$
begin
  if (entry.entry_date, entry.reference_type, entry.description, coalesce(entry.reference_id, ''))
      is distinct from ((header ->> 'entry_date')::date, header ->> 'reference_type', header ->> 'description',
        coalesce(header ->> 'reference_id', ''))
    or (select jsonb_agg(l order by l) from
      jsonb_to_recordset(lines) l (account_id uuid, description text, debit_amount numeric, credit_amount numeric))
      is distinct from (select jsonb_agg(l order by l) from (select account_id, description, debit_amount, credit_amount
        from journal_entry_lines where journal_entry_id = entry.id) l) then
    raise exception 'The books already have this entry as you first sent it, %. Pressing “Create Entry” again adds a second one.',
      entry.entry_number;
  end if;
end $$;

/** A bookkeeper's form makes the entry's id, so a retry returns the entry that the first request posted. */
create function create_journal_entry(p_store_id uuid, p_header jsonb, p_lines jsonb) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  kind text := p_header ->> 'reference_type';
  entry uuid := p_header ->> 'id';
  earlier journal_entries;
  author text;
  sold_on date;
begin
  perform app.require(p_store_id, variadic app.posting_permissions(kind));
  if kind in ('SALE_COGS', 'ONLINE_ORDER_COGS') then
    p_lines := app.costed_lines(p_store_id, kind, p_header ->> 'reference_id', p_lines);
  end if;
  -- Every till posts sales. Without this check it could write any entry, on any date and in anybody's name.
  if not app.may(p_store_id, 'view_accounting') then
    perform app.require_justified(p_store_id, kind, p_header ->> 'reference_id', p_lines);
    p_header := p_header - '{id,created_by,entry_date}'::text[];
  elsif entry is not null then
    perform pg_advisory_xact_lock(hashtextextended(entry::text, 0));
    select * into earlier from journal_entries where id = entry and store_id = p_store_id;
    if found then
      perform app.require_same_entry(earlier, p_header, p_lines);
      return entry;
    end if;
  end if;
  if kind in ('SALE', 'SALE_COGS', 'ONLINE_ORDER', 'ONLINE_ORDER_COGS') then
    sold_on := app.day_to_correct(p_store_id, app.day_sold(p_store_id, kind, p_header ->> 'reference_id'));
    if sold_on is not null then
      -- Its number names the day on which a page posted it, in UTC.
      p_header := p_header || jsonb_build_object('entry_date', sold_on, 'entry_number',
        regexp_replace(p_header ->> 'entry_number', '^JE-\d{8}', 'JE-' || to_char(sold_on, 'YYYYMMDD')));
    end if;
    -- Whichever page is open posts them: the author is who made the sale.
    author := (select u.email from sales s join users u on u.id = s.created_by
      where kind like 'SALE%' and s.store_id = p_store_id
        and s.id = app.named_record(p_header ->> 'reference_id'));
  else
    author := (select email from app.actor(p_store_id));
  end if;
  if kind in ('MANUAL', 'ADJUSTMENT', 'CORRECTION') then
    -- A wrong year is easily typed in January.
    perform app.keep_closed(p_store_id, (p_header ->> 'entry_date')::date, 'Date this entry today');
  elsif kind = 'CLOSING' then
    perform app.require_posted(p_store_id, (p_header ->> 'entry_date')::date);
    perform app.require_settled(p_store_id, (p_header ->> 'entry_date')::date, p_lines);
  end if;
  if kind like '%COGS' and not exists (select from jsonb_to_recordset(p_lines) l (debit_amount numeric) where debit_amount > 0) then
    return null;
  end if;
  return app.post_entry(p_store_id, p_header || jsonb_build_object('created_by', author), p_lines);
end $$;
select app.callable('create_journal_entry');

/** Postings find these accounts by their codes, so they stay where they are. */
create function app.keep_system_account() returns trigger language plpgsql set search_path = public as $$
begin
  if app.is_direct() and (tg_op = 'DELETE' or new.account_code <> old.account_code
    or new.account_type_id <> old.account_type_id or old.is_active and not new.is_active or not new.is_system_account) then
    raise exception '% (%) is needed for automatic entries: it keeps its code and type and stays active.',
      old.account_name, old.account_code using errcode = '23514';
  end if;
  return case tg_op when 'DELETE' then old else new end;
end $$;
create trigger keep_system_account before update or delete on chart_of_accounts
for each row when (old.is_system_account) execute function app.keep_system_account();

/**
 * An opening balance counts in the balance sheets of all years, closed ones too, and an account's category decides on which
 * statement its lines of all years stand.
 */
create function app.keep_closed_account() returns trigger language plpgsql set search_path = public as $$
declare
  store uuid := coalesce(new.store_id, old.store_id);
begin
  if not app.is_direct() then return coalesce(new, old); end if;
  if coalesce(new.opening_balance, 0) <> coalesce(old.opening_balance, 0) then
    perform app.keep_closed(store, '-infinity', 'Enter the difference as a journal entry of today');
  end if;
  if (select count(distinct category) from account_types
      where store_id = store and id in (old.account_type_id, new.account_type_id)) > 1 then
    perform app.keep_closed(store, case when old.opening_balance <> 0 then '-infinity'
      else (select min(entry_date) from ledger_days where store_id = store and account_id = old.id) end,
      'Add another account for what is to come');
  end if;
  return coalesce(new, old);
end $$;
create trigger keep_closed before insert or update or delete on chart_of_accounts
for each row execute function app.keep_closed_account();

/** A till can't keep a sale or order out of the ledger by marking it as posted. */
create function app.guard_posted() returns trigger language plpgsql set search_path = public as $$
begin
  if app.is_direct() and not app.may(new.store_id, 'view_accounting') and not exists (
    select from journal_entries
    where store_id = new.store_id and reference_type in ('SALE', 'ONLINE_ORDER') and reference_id = new.id::text
  ) then
    perform app.refuse('The books have no entry for this yet.');
  end if;
  return new;
end $$;
create trigger guard_posted before update of accounting_status on sales
for each row when (new.accounting_status = 'complete') execute function app.guard_posted();
create trigger guard_posted before update of accounting_status on online_orders
for each row when (new.accounting_status = 'complete' and new.marketplace_order_group_id is null) execute function app.guard_posted();

/** An account moved to a type that grows on the other side shows the same lines with the other sign. */
create function app.turn_balance() returns trigger language plpgsql set search_path = public as $$
begin
  if (select count(distinct normal_balance) from account_types where store_id = new.store_id and id in (old.account_type_id, new.account_type_id)) > 1 then
    new.balance := -old.balance;
  end if;
  return new;
end $$;
create trigger turn_balance before update of account_type_id on chart_of_accounts
for each row when (old.account_type_id <> new.account_type_id) execute function app.turn_balance();
