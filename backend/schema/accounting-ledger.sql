-- The posted journal lines summed by day, so that a report reads a few thousand rows instead of all lines.
create table ledger_days (
  store_id uuid not null,
  entry_date date not null,
  account_id uuid not null,
  reference_type text not null,
  debit numeric not null,
  credit numeric not null,
  line_count integer not null,
  primary key (store_id, entry_date, account_id, reference_type)
);

/**
 * The one sum of the ledger: a row for each account of the store, inactive ones too. Both dates are included,
 * and null leaves a side open. `net_debit` is the period's debits less its credits, `earned_net_debit` the same
 * without closing entries, and `net_debit_by_type` by reference type. `closing_net_debit` is the opening balance
 * and all days up to the period's end.
 */
create function app.ledger_sums(store uuid, first_day date, last_day date)
returns table (
  account_id uuid, account_code text, account_name text, type_name text, category text, normal_balance text,
  is_active boolean, opening_balance numeric, has_postings boolean, net_debit numeric,
  earned_net_debit numeric, net_debit_by_type jsonb, closing_net_debit numeric
) language sql stable set search_path = public as $$
  with by_type as (
    select d.account_id, d.reference_type, sum(d.debit - d.credit) as closing,
      coalesce(sum(d.debit - d.credit) filter (where d.entry_date >= coalesce(first_day, '-infinity')), 0)
        as net
    from ledger_days d
    where d.store_id = store and d.entry_date <= coalesce(last_day, 'infinity')
    group by d.account_id, d.reference_type
  ), by_account as (
    select s.account_id, sum(s.closing) as closing, sum(s.net) as net,
      coalesce(sum(s.net) filter (where s.reference_type <> 'CLOSING'), 0) as earned,
      jsonb_object_agg(s.reference_type, s.net) as net_by_type
    from by_type s group by s.account_id
  )
  select a.id, a.account_code, a.account_name, t.name, t.category, t.normal_balance, a.is_active,
    a.opening_balance, s.account_id is not null, coalesce(s.net, 0), coalesce(s.earned, 0),
    coalesce(s.net_by_type, '{}'),
    coalesce(s.closing, 0) + a.opening_balance * case t.normal_balance when 'DEBIT' then 1 else -1 end
  from chart_of_accounts a
  join account_types t on t.store_id = a.store_id and t.id = a.account_type_id
  left join by_account s on s.account_id = a.id
  where a.store_id = store
$$;

-- == keys and policies ==

alter table ledger_days add constraint ledger_days_store_id_fkey foreign key (store_id)
  references stores (id) on delete cascade;
alter table ledger_days add constraint ledger_days_account_id_fkey foreign key (store_id, account_id)
  references chart_of_accounts (store_id, id) on delete cascade;

-- For the posting queue's count of the last 24 hours.
create index on sales (store_id, accounting_completed_at);

select app.members('ledger_days', '{view_accounting}');

-- Both leave out entries that are dated later than today.
create view trial_balance with (security_invoker = true) as
select books.store_id, s.account_code, s.account_name, s.category,
  greatest(s.closing_net_debit, 0) as debit_balance, greatest(-s.closing_net_debit, 0) as credit_balance
from (select distinct store_id from account_types) books,
  app.ledger_sums(books.store_id, null, app.store_day(books.store_id)) s
where app.may(books.store_id, 'view_accounting');

create view account_balances with (security_invoker = true) as
select books.store_id, s.account_code,
  s.closing_net_debit * case s.normal_balance when 'DEBIT' then 1 else -1 end as current_balance
from (select distinct store_id from account_types) books,
  app.ledger_sums(books.store_id, null, app.store_day(books.store_id)) s
where app.may(books.store_id, 'view_accounting');

grant select on trial_balance, account_balances to authenticated;
select app.always('account_balances', 'store_id', 'account_code', 'current_balance');
select app.always('trial_balance', 'store_id', 'account_code', 'account_name', 'category', 'debit_balance',
  'credit_balance');

-- == procedures ==

/** Entries are never edited or deleted, so the sums only grow. `app.post_entry` has locked the accounts. */
create function app.add_to_ledger_days() returns trigger language plpgsql set search_path = public as $$
begin
  insert into ledger_days as d (store_id, entry_date, account_id, reference_type, debit, credit, line_count)
  select l.store_id, e.entry_date, l.account_id, e.reference_type, sum(l.debit_amount), sum(l.credit_amount),
    count(*)
  from new_lines l
  -- As a lateral lookup, so that a plan cached while the journal was empty never scans all of it.
  cross join lateral (
    select entry_date, reference_type from journal_entries
    where id = l.journal_entry_id and status = 'POSTED' limit 1
  ) e
  group by 1, 2, 3, 4
  on conflict (store_id, entry_date, account_id, reference_type) do update
  set debit = d.debit + excluded.debit, credit = d.credit + excluded.credit,
    line_count = d.line_count + excluded.line_count;
  return null;
end $$;
create trigger add_to_ledger_days after insert on journal_entry_lines referencing new table as new_lines
for each statement execute function app.add_to_ledger_days();

/** Sums a store's journal afresh, after its lines were loaded with triggers off. */
create function app.rebuild_ledger_days(store uuid) returns void language sql set search_path = public as $$
  delete from ledger_days where store_id = store;
  insert into ledger_days (store_id, entry_date, account_id, reference_type, debit, credit, line_count)
  select store, e.entry_date, l.account_id, e.reference_type, sum(l.debit_amount), sum(l.credit_amount),
    count(*)
  from journal_entries e join journal_entry_lines l on l.journal_entry_id = e.id
  where e.store_id = store and e.status = 'POSTED'
  group by 2, 3, 4;
$$;

create function get_ledger_sums(p_store_id uuid, p_start_date date, p_end_date date) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_accounting');
  return (
    select coalesce(jsonb_agg(s order by s.account_code), '[]')
    from app.ledger_sums(p_store_id, p_start_date, p_end_date) s
  );
end $$;
select app.callable('get_ledger_sums');
comment on function get_ledger_sums is '{{
  account_id: string; account_code: string; account_name: string; type_name: string; category: string
  normal_balance: string; is_active: boolean; opening_balance: number; has_postings: boolean
  net_debit: number; earned_net_debit: number; net_debit_by_type: Record<string, number>; closing_net_debit: number
}[]}';

/**
 * What equipment, loans and the owners moved of the store's cash, a row for each account that it went to or came from. An
 * account counts as far as the entry's cash goes: of equipment bought half on credit, half. The entries of one expense
 * count as one, so that its corrections sell no equipment and take up no loan.
 */
create function app.investing_and_financing(store uuid, first_day date, last_day date)
returns table (account_type text, reference_type text, amount numeric)
language sql stable set search_path = public as $$
  with days as (
    select distinct d.entry_date,
      case when d.reference_type like 'EXPENSE%' then '{EXPENSE,EXPENSE_ADJUSTMENT}' else array[d.reference_type] end as kinds
    from ledger_days d join chart_of_accounts a on a.store_id = d.store_id and a.id = d.account_id
    where d.store_id = store and d.entry_date between first_day and last_day
      and a.account_type_id in ('FIXED_ASSETS', 'LONG_TERM_LIABILITIES', 'EQUITY', 'RETAINED_EARNINGS')
      -- Neither kind moves cash, and deliveries are many.
      and d.reference_type not like 'INVENTORY%' and d.reference_type <> 'CLOSING'
  ), accounts as (
    select record.id as record, kinds[1] as kind, a.account_type_id, a.account_code,
      sum(l.debit_amount - l.credit_amount) as net_debit,
      sum(sum(l.debit_amount - l.credit_amount)) filter (where a.account_type_id = 'CASH_BANK')
        over (partition by record.id) as cash
    from days
    join journal_entries e on e.store_id = store and e.entry_date = days.entry_date
      and e.reference_type = any (days.kinds) and e.status = 'POSTED'
    join journal_entry_lines l on l.journal_entry_id = e.id
    join chart_of_accounts a on a.store_id = store and a.id = l.account_id
    cross join lateral (select coalesce(case kinds[1] when 'EXPENSE' then e.reference_id end, e.id::text) as id) record
    group by record.id, kinds[1], a.account_type_id, a.account_code
  ), other_side as (
    select a.*, abs(net_debit) as size,
      sum(abs(net_debit)) over (partition by record order by
        case account_type_id when 'LONG_TERM_LIABILITIES' then 1 when 'FIXED_ASSETS' then 2 when 'EQUITY' then 3
          when 'RETAINED_EARNINGS' then 4 else 5 end, account_code rows unbounded preceding) as running_size
    from accounts a where account_type_id <> 'CASH_BANK' and cash * net_debit < 0
  )
  select account_type_id, kind, sign(cash) * least(size, abs(cash) - running_size + size)
  from other_side
  where running_size - size < abs(cash)
    and account_type_id in ('FIXED_ASSETS', 'LONG_TERM_LIABILITIES', 'EQUITY', 'RETAINED_EARNINGS')
    -- Deliveries are booked as put in by the owners, so what suppliers are paid for them is an expense there, whatever its
    -- category is called by now. What the owners take is none.
    and not (account_code = '3001' and kind = 'EXPENSE' and record not in (
      select e.id::text from expenses e join expense_categories c on c.store_id = e.store_id and c.id = e.category_id
      where e.store_id = store and app.pays_owners(c.name)))
$$;

/** How the store's cash and bank accounts moved, by kind of entry, and what equipment, loans and owners had in it. */
create function get_cash_flow(p_store_id uuid, p_start_date date, p_end_date date) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_accounting');
  return (
    with cash as (
      select s.closing_net_debit, s.net_debit_by_type
      from app.ledger_sums(p_store_id, p_start_date, p_end_date) s
      join chart_of_accounts a on a.id = s.account_id where a.account_type_id = 'CASH_BANK'
    )
    select jsonb_build_object(
      'closing_balance', (select coalesce(sum(closing_net_debit), 0) from cash),
      'by_type', (select coalesce(jsonb_object_agg(kind, amount), '{}') from (
        select kind, sum(moved::numeric) as amount from cash, jsonb_each_text(net_debit_by_type) t (kind, moved)
        group by kind) sums),
      'activities', (select coalesce(jsonb_agg(a), '[]') from (
        -- Money back on an expense lessens what was paid.
        select account_type, reference_type, amount > 0 and reference_type <> 'EXPENSE' as is_inflow, sum(amount) as amount
        from app.investing_and_financing(p_store_id, p_start_date, p_end_date) group by 1, 2, 3) a))
  );
end $$;
select app.callable('get_cash_flow');
comment on function get_cash_flow is '{{
  closing_balance: number; by_type: Record<string, number>
  activities: { account_type: string; reference_type: string; is_inflow: boolean; amount: number }[]
}}';

/**
 * One page of the view `general_ledger`, newest first, and the number of matching lines. The view sums every
 * earlier line for its running balance; this reads only the days of the page and starts from `ledger_days`.
 */
create function get_general_ledger(
  p_store_id uuid, p_account_id uuid default null, p_start_date date default null,
  p_end_date date default null, p_limit integer default 50, p_offset integer default 0
) returns jsonb language plpgsql stable security definer set search_path = public as $$
declare
  page_size integer := least(greatest(p_limit, 0), 10000);
  total bigint;
  page_days date[];
  first_day date;
  newer_lines bigint;
begin
  perform app.require(p_store_id, 'view_accounting');

  select coalesce(sum(lines), 0), array_agg(entry_date) filter (where is_on_page),
    min(entry_date) filter (where is_on_page), min(newer) filter (where is_on_page)
  into total, page_days, first_day, newer_lines
  from (
    select entry_date, sum(line_count) as lines,
      sum(sum(line_count)) over (order by entry_date desc) - sum(line_count) as newer
    from ledger_days
    where store_id = p_store_id and account_id = coalesce(p_account_id, account_id)
      and entry_date between coalesce(p_start_date, '-infinity') and coalesce(p_end_date, 'infinity')
    group by entry_date
  ) days, lateral (select newer < p_offset + page_size and newer + lines > p_offset as is_on_page) position;
  if page_days is null then return jsonb_build_object('data', '[]'::jsonb, 'count', total); end if;

  return jsonb_build_object('count', total, 'data', (
    with lines as (
      select l.id, l.account_id, e.entry_number, e.document, e.entry_date, e.created_at, e.reference_type,
        e.description as entry_description, l.description as line_description, l.debit_amount, l.credit_amount,
        sum(l.debit_amount - l.credit_amount) over (
          partition by l.account_id order by e.entry_date, e.created_at, e.id, l.line_number, l.id
        ) as net_debit,
        row_number() over (
          order by e.entry_date desc, e.created_at desc, e.id desc, l.line_number desc, l.id desc
        ) as place
      from journal_entries e
      -- `offset 0` keeps the planner from reading all lines of a busy account.
      cross join lateral (select * from journal_entry_lines where journal_entry_id = e.id offset 0) l
      where e.store_id = p_store_id and e.status = 'POSTED' and e.entry_date = any (page_days)
        and l.account_id = coalesce(p_account_id, l.account_id)
    )
    select coalesce(jsonb_agg(
      to_jsonb(l) - 'net_debit' - 'place' || jsonb_build_object(
        'store_id', p_store_id, 'account_code', a.account_code, 'account_name', a.account_name,
        'running_balance', (a.closing_net_debit + l.net_debit) * case a.normal_balance when 'DEBIT' then 1 else -1 end
      ) order by l.place), '[]')
    from lines l join app.ledger_sums(p_store_id, null, first_day - 1) a on a.account_id = l.account_id
    where l.place + newer_lines between p_offset + 1 and p_offset + page_size
  ));
end $$;
select app.callable('get_general_ledger');
comment on function get_general_ledger is '{{
  count: number
  data: {
    id: string; store_id: string; account_id: string; account_code: string; account_name: string
    entry_number: string; document: string | null
    entry_date: string; created_at: string; reference_type: string; entry_description: string | null
    line_description: string | null; debit_amount: number; credit_amount: number; running_balance: number
  }[]
}}';
