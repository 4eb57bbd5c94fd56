-- Journal entries of expenses, receivables, campaign budgets and changes of stock. `app.post_expense` and
-- `app.post_collection` compare a record with what the ledger holds for it and post the difference, so they are
-- idempotent and take no account, amount, date or author from a client.

-- Changes of stock that could not be posted.
create table unposted_stock_changes (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  variant_id uuid not null,
  product_name text not null,
  sku text not null,
  quantity integer not null,
  unit_cost numeric not null,
  is_opening boolean not null,
  is_correction boolean not null,
  is_revaluation boolean not null default false,
  day date not null,
  error text not null,
  created_at timestamptz not null default now()
);

-- == keys and policies ==

create index on unposted_stock_changes (store_id, created_at);

create index journal_entries_by_record on journal_entries (store_id, reference_id)
  where reference_type in ('EXPENSE', 'EXPENSE_ADJUSTMENT', 'COLLECTION', 'COLLECTION_REVERSAL',
    'BAD_DEBT_WRITEOFF', 'GIFT_CARD_ISSUANCE', 'B2B_COGS');

alter table unposted_stock_changes
  add constraint unposted_stock_changes_store_id_fkey foreign key (store_id) references stores (id) on delete cascade,
  add constraint unposted_stock_changes_variant_id_fkey foreign key (store_id, variant_id)
    references product_variants (store_id, id) on delete cascade;

-- == procedures ==

create function app.entry_number(store uuid, prefix text) returns text language sql stable set search_path = public as $$
  select concat_ws('-', prefix, to_char(app.store_day(store), 'YYYYMMDD'), floor(extract(epoch from now()) * 1000),
    left(gen_random_uuid()::text, 4))
$$;

/**
 * Posts an amount from one account to another, signed by the caller and dated today if no `day` is given. `debit` and
 * `credit` are each {account code, line text}; a negative amount swaps them, and 0 posts nothing. `label` names the
 * entry in a refusal.
 */
create function app.post_transfer(
  store uuid, kind text, reference uuid, prefix text, label text, description text,
  amount numeric, debit text[], credit text[], day date default null
) returns uuid language plpgsql set search_path = public as $$
declare
  lines jsonb;
  missing text;
begin
  -- Cost prices may be finer than cents, and statements whose lines are rounded one by one would not add up.
  amount := round(amount, 2);
  if amount = 0 then return null; end if;
  select string_agg(side.named[1], ', ' order by side.line) filter (where a.id is null),
    jsonb_agg(jsonb_build_object('account_id', a.id, 'description', side.named[2],
      case side.line when 1 then 'debit_amount' else 'credit_amount' end, abs(amount)) order by side.line)
  into missing, lines
  from (values (case when amount > 0 then 1 else 2 end, debit), (case when amount > 0 then 2 else 1 end, credit))
    side (line, named)
  left join chart_of_accounts a on a.store_id = store and a.account_code = side.named[1] and a.is_active;
  if missing is not null then
    raise exception 'Cannot post %: chart of accounts is missing %.', label, missing;
  end if;
  return app.post_entry(store, jsonb_build_object(
    'entry_number', app.entry_number(store, prefix), 'entry_date', coalesce(day, app.store_day(store)),
    'created_by', (select email from app.actor(store)),
    'description', description, 'reference_type', kind, 'reference_id', reference), lines);
end $$;

/** Debits less credits that the entries of one expense, receivable or shipment have left on an account. */
create function app.posted_for(store uuid, reference uuid, kinds text[], code text) returns numeric
language sql stable set search_path = public as $$
  select coalesce(sum(l.debit_amount - l.credit_amount), 0)
  from journal_entries e
  join journal_entry_lines l on l.journal_entry_id = e.id
  join chart_of_accounts a on a.id = l.account_id and a.account_code = code
  where e.store_id = store and e.reference_id = reference::text and e.reference_type = any (kinds)
    -- Spelled out so that the partial index applies.
    and e.reference_type in ('EXPENSE', 'EXPENSE_ADJUSTMENT', 'COLLECTION', 'COLLECTION_REVERSAL', 'BAD_DEBT_WRITEOFF',
      'B2B_COGS')
$$;

create function app.cash_or_bank(payment_method text) returns text language sql immutable as $$
  select case when lower(payment_method) = 'cash' then '1001' else '1002' end
$$;

/** An amount with the code of its currency, which may be another than the store's. */
create function app.currency_text(currency text, amount numeric) returns text language sql immutable as $$
  select case when amount < 0 then '-' else '' end || currency || ' ' || to_char(abs(amount), 'FM999,999,999,999,990.00')
$$;

/** An amount in the store's currency, for an entry's description. */
create function app.money_text(store uuid, amount numeric) returns text
language sql stable set search_path = public as $$
  select case when amount < 0 then '-' else '' end || symbol
    || case when length(symbol) > 1 and symbol ~ '[A-Za-z]' then ' ' else '' end
    || to_char(abs(amount), 'FM999,999,999,999,990.00')
  from coalesce((select coalesce(nullif(currency_symbol, ''), currency_code) from store_currencies
    where store_id = store and is_default limit 1), '$') symbol
$$;

/** An amount for a store's people: as the store writes it, or with the code of its currency if that is another. */
create function app.money_text_in(store uuid, currency text, amount numeric) returns text
language sql stable set search_path = public as $$
  select case when exists (select from store_currencies c
      where c.store_id = store and c.is_default and c.currency_code = upper(currency))
    then app.money_text(store, amount) else app.currency_text(currency, amount) end
$$;

-- == expenses ==

/** The account of an expense: the one named like its category, else by the first word of the name that fits one. */
create function app.expense_account(store uuid, title text) returns text
language sql stable set search_path = public as $$
  select a.account_code from chart_of_accounts a
  join account_types t on t.store_id = a.store_id and t.id = a.account_type_id
  cross join lateral (
    -- "Rent" is "Rent Expense".
    select regexp_replace(lower(trim(title)), '\s+expenses?$', '')
      = regexp_replace(lower(trim(a.account_name)), '\s+expenses?$', '') as is_named) by_name
  where a.store_id = store and a.is_active and a.account_code not in ('1001', '1002')
    and (is_named or a.account_code in (app.account_for_words(title), '6010'))
  order by is_named and t.category = 'EXPENSE' desc, is_named desc, a.account_code = '6010', a.account_code limit 1
$$;

/** Whether expenses of this category are what the owners take for themselves, which is no cost. */
create function app.pays_owners(category text) returns boolean language sql immutable as $$
  select category ~* '^(owner[''’]?s?[''’]? (drawing|withdrawal)s?|drawings)$'
$$;

create function app.account_for_words(name text) returns text language sql immutable as $$
  select case
    -- Their cost counts when they are sold. Until then the owners have put them in, who are paid back here.
    when name ~* '^((cost|purchase)s? of )?(goods|inventory|merchandise|stock)( (purchase|supplier)s?| for (re)?sale| to (re)?sell)?$'
      then '3001'
    when app.pays_owners(name) then '3001'
    when name ~* '^((bank|business) )?loan (re)?payments?$' then '2201'
    -- The store may have given the account the name that its country has for the tax.
    when name ~* '^sales tax payable$' then '2101'
    when name ~* '\mcontract(or)?s?\M' and name ~* '\mlabou?r\M' then '6013'
    when name ~* '\m(rent(al)?|lease|facilit(y|ie))s?\M' then '6001'
    when name ~* '\m(utilit(y|ie)|electricity|water|internet|(tele)?phone)s?\M' then '6002'
    when name ~* '\m(salar(y|ie)|wage|staff|payroll|benefit|health(care)?|retirement)s?\M' then '6003'
    when name ~* '\m(marketing|advertising|promotion|campaign)s?\M' then '6004'
    when name ~* '\m(office|supplie|material|stationery)s?\M' then '6005'
    when name ~* '\m(travel|transportation|accommodation)s?\M' then '6011'
    when name ~* '\m(maintenance|repair)s?\M' then '6012'
    when name ~* '\m(professional|accounting|legal|consulting)s?\M' then '6006'
    when name ~* '\m(insurance|premium|liabilit(y|ie)|coverage)s?\M' then '6007'
    when name ~* '\m(depreciation|amortization)s?\M' then '6008'
    when name ~* '\m(bank(ing)?|fee|financial|processing|charge)s?\M' then '6009'
    when name ~* '\m(storage|handling|logistics|warehouse)s?\M' then '6015'
    when name ~* '\m(equipment|technolog(y|ie)|machinery|tool)s?\M' then '6014'
    when name ~* '\m(display|merchandising|signage|branding)s?\M' then '6016'
    else '6010' end
$$;

/** Whether a closing entry has settled a day. One that was taken back on its own date settles nothing. */
create function app.is_closed(store uuid, day date) returns boolean language sql stable set search_path = public as $$
  select exists (
    select from ledger_days
    where store_id = store and reference_type = 'CLOSING' and entry_date >= day and debit <> credit)
$$;

/** What is entered for a day, or corrected, counts on that day, but today once it is closed. */
create function app.day_to_correct(store uuid, day date) returns date language sql stable set search_path = public as $$
  select case when app.is_closed(store, day) then app.store_day(store) else day end
$$;

/** Brings what an expense has left in the ledger to `due`, paid by its present method and booked on `account`. */
create function app.adjust_expense(
  expense expenses, category text, account text, due numeric, day date, kind text default 'EXPENSE_ADJUSTMENT'
) returns uuid language plpgsql set search_path = public as $$
declare
  money text := app.cash_or_bank(expense.payment_method);
  lines jsonb;
  change numeric;
  direction text;
begin
  with entered as (
    select a.account_code as code, sum(l.debit_amount - l.credit_amount) as amount
    from journal_entries e
    join journal_entry_lines l on l.journal_entry_id = e.id join chart_of_accounts a on a.id = l.account_id
    where e.store_id = expense.store_id and e.reference_id = expense.id::text
      and e.reference_type in ('EXPENSE', 'EXPENSE_ADJUSTMENT')
    group by a.account_code
  ), changes as (
    select code, coalesce(due_sums.amount, 0) - coalesce(entered.amount, 0) as amount
    from entered full join (values (account, due), (money, -due)) due_sums (code, amount) using (code)
  )
  select -sum(amount) filter (where code in ('1001', '1002')), jsonb_agg(jsonb_build_object('account_id', a.id,
    'debit_amount', greatest(0, amount), 'credit_amount', greatest(0, -amount), 'description', case
      when code not in ('1001', '1002') then
        format('Expense adjustment (%s)', case when amount > 0 then 'increase' else 'decrease' end)
      else concat(case when amount < 0 then 'Additional payment via ' else 'Expense correction refund via ' end,
        case code when money then expense.payment_method when '1001' then 'Cash' else 'Bank Transfer' end) end)
    order by amount < 0, code)
  into change, lines
  from changes join chart_of_accounts a on a.store_id = expense.store_id and a.account_code = code where amount <> 0;
  if lines is null then return null; end if;

  direction := case when change > 0 then 'increase: ' when change < 0 then 'decrease: ' end;
  return app.post_entry(expense.store_id, jsonb_build_object(
    'entry_number', app.entry_number(expense.store_id, 'EXP-ADJ'), 'entry_date', day,
    'created_by', (select email from app.actor(expense.store_id)), 'reference_type', kind, 'reference_id', expense.id,
    'description', format('%s expense adjustment%s - Expense %s', category,
      ' (' || direction || app.money_text(expense.store_id, abs(change)) || ')', expense.id)), lines);
end $$;

/**
 * A paid expense that is not deleted is posted at its amount, any other at 0. Null when the ledger already agrees. An
 * edit passes the row as it was: only a new category moves the expense to another account, and a new date to another day.
 */
create function app.post_expense(store uuid, expense_id uuid, was expenses default null) returns uuid
language plpgsql set search_path = public as $$
declare
  expense expenses;
  category text;
  due numeric;
  account text;
  day date;
begin
  select * into expense from expenses e where e.id = expense_id and e.store_id = store for no key update;
  if not found then raise exception 'Expense not found'; end if;
  category := coalesce((select name from expense_categories where id = expense.category_id), 'Miscellaneous');
  due := case when expense.status = 'paid' and expense.deleted_at is null then greatest(0, expense.amount) else 0 end;

  select entry_date into day from journal_entries
  where store_id = store and reference_type = 'EXPENSE' and reference_id = expense.id::text
  order by created_at desc limit 1;
  if day is not null then
    select a.account_code into account from journal_entries e
    join journal_entry_lines l on l.journal_entry_id = e.id join chart_of_accounts a on a.id = l.account_id
    where e.store_id = store and e.reference_type in ('EXPENSE', 'EXPENSE_ADJUSTMENT')
      and e.reference_id = expense.id::text and a.account_code not in ('1001', '1002')
    order by e.created_at desc, l.debit_amount > 0 desc limit 1;
  elsif due = 0 then
    return null;
  end if;
  if account is null or was.category_id is distinct from expense.category_id and was.id is not null then
    account := app.expense_account(store, category);
  end if;
  if account is null then
    raise exception 'Cannot post % expense: chart of accounts is missing an expense account (% or 6010).',
      category, app.account_for_words(category);
  end if;

  if expense.date <> was.date and app.day_to_correct(store, day) <> app.day_to_correct(store, expense.date)
    -- One entered as paid for a closed year counts on the day of its entry until its date is corrected.
    and (day = was.date or not app.is_closed(store, expense.date) and exists (
      select from journal_entries where store_id = store and reference_type = 'EXPENSE'
        and reference_id = expense.id::text and created_at = expense.created_at)) then
    perform app.adjust_expense(expense, category, account, 0, app.day_to_correct(store, day));
    return app.adjust_expense(
      expense, category, account, due, app.day_to_correct(store, expense.date), 'EXPENSE');
  end if;
  if day is not null then
    return app.adjust_expense(expense, category, account, due, app.day_to_correct(store, day));
  end if;
  -- One that was entered as paid counts on its own date, one that was recorded before on the day of payment.
  return app.post_transfer(store, 'EXPENSE', expense.id, 'EXP', category || ' expense',
    format('%s expense %s', category, expense.id), due, array[account, category || ' expense'],
    array[app.cash_or_bank(expense.payment_method), concat('Expense payment via ', expense.payment_method)],
    case when was.status <> 'paid' then app.store_day(store) else app.day_to_correct(store, expense.date) end);
end $$;

create function post_expense_journal(p_store_id uuid, p_expense_id uuid) returns uuid
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_expenses', 'view_accounting');
  return app.post_expense(p_store_id, p_expense_id);
end $$;
select app.callable('post_expense_journal');

-- == receivables ==

/**
 * Posts what the ledger lacks of a receivable: its amount, its payments, its write-off, or the reversal of what will not
 * be paid. An invoice with lines is revenue only once it is paid as a sale. Returns the last entry, or null for none.
 */
create function app.post_collection(store uuid, receivable_id uuid) returns uuid
language plpgsql set search_path = public as $$
declare
  receivable collections;
  paid_amount numeric;
  unpaid numeric;
  bad_debt numeric := 0;
  change numeric;
  money record;
  entry uuid;
  number text;
  title text;
begin
  select * into receivable from collections c where c.id = receivable_id and c.store_id = store for no key update;
  if not found then raise exception 'Collection not found'; end if;
  select coalesce(sum(amount), 0) into paid_amount from collection_payments where collection_id = receivable.id and amount > 0;
  unpaid := receivable.amount - paid_amount;
  if exists (select from collection_items where collection_id = receivable.id) then
    unpaid := 0;
  elsif receivable.status = 'written_off' then
    bad_debt := greatest(0, unpaid);
  elsif receivable.deleted_at is not null or receivable.status = 'cancelled' then
    unpaid := least(0, unpaid);
  end if;

  number := app.document_number(store, 'COLLECTION', receivable.id::text);
  change := greatest(0, paid_amount + unpaid) + app.posted_for(store, receivable.id, '{COLLECTION,COLLECTION_REVERSAL}', '4001');
  if change > 0 then
    entry := app.post_transfer(store, 'COLLECTION', receivable.id, 'AR', 'collection receivable',
      'Collection receivable ' || receivable.id, change,
      array['1101', 'Receivable from customer for collection ' || number],
      array['4001', 'Revenue for collection ' || number],
      -- What is added to it later counts on the day of the change.
      case when not exists (select from journal_entries where store_id = store and reference_type = 'COLLECTION'
        and reference_id = receivable.id::text) then app.day_to_correct(store, receivable.issue_date) end);
  else
    title := concat(case when receivable.deleted_at is not null then 'deleted ' end, 'collection ', number);
    entry := app.post_transfer(store, 'COLLECTION_REVERSAL', receivable.id, 'ARREV', 'collection reversal',
      'Collection reversal ' || receivable.id, -change,
      array['4001', 'Revenue reversal for ' || title], array['1101', 'AR reversal for ' || title]);
  end if;

  for money in
    select app.cash_or_bank(payment_method) as account, sum(amount) as amount,
      (array_agg(payment_method order by created_at desc))[1] as method,
      (array_agg(payment_date order by created_at desc))[1] as day
    from collection_payments where collection_id = receivable.id and amount > 0 group by 1 order by 1
  loop
    entry := coalesce(app.post_transfer(store, 'COLLECTION', receivable.id, 'COL', 'collection payment',
      'Collection payment ' || receivable.id,
      money.amount - app.posted_for(store, receivable.id, '{COLLECTION}', money.account),
      array[money.account, 'Collection payment via ' || money.method], '{1101,Customer payment received}',
      app.day_to_correct(store, money.day)),
      entry);
  end loop;

  return coalesce(app.post_transfer(store, 'BAD_DEBT_WRITEOFF', receivable.id, 'BDWO', 'bad debt write-off',
    'Bad debt write-off ' || receivable.id, bad_debt - app.posted_for(store, receivable.id, '{BAD_DEBT_WRITEOFF}', '5201'),
    array['5201', 'Bad debt expense for collection ' || number],
    array['1101', 'AR write-off for collection ' || number]), entry);
end $$;

/** Revenue that counts on the day of a receivable's issue follows when that day is corrected. */
create function app.move_collection(receivable collections, day date) returns void
language plpgsql set search_path = public as $$
declare
  store uuid := receivable.store_id;
  former_day date := app.day_to_correct(store, receivable.issue_date);
  booked numeric;
begin
  day := app.day_to_correct(store, day);
  if former_day = day then return; end if;
  select coalesce(sum(l.credit_amount - l.debit_amount), 0) into booked
  from journal_entries e
  join journal_entry_lines l on l.journal_entry_id = e.id
  join chart_of_accounts a on a.id = l.account_id and a.account_code = '4001'
  where e.store_id = store and e.reference_id = receivable.id::text and e.entry_date = receivable.issue_date
    and e.reference_type in ('COLLECTION', 'COLLECTION_REVERSAL');
  perform app.post_transfer(store, 'COLLECTION_REVERSAL', receivable.id, 'ARREV', 'collection reversal',
    'Collection reversal ' || receivable.id, booked,
    '{4001,Revenue moved to another issue date}', '{1101,AR moved to another issue date}', former_day);
  perform app.post_transfer(store, 'COLLECTION', receivable.id, 'AR', 'collection receivable',
    'Collection receivable ' || receivable.id, booked,
    '{1101,AR moved from another issue date}', '{4001,Revenue moved from another issue date}', day);
end $$;

create function post_collection_journal(p_store_id uuid, p_collection_id uuid) returns uuid
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_collections', 'view_accounting');
  return app.post_collection(p_store_id, p_collection_id);
end $$;
select app.callable('post_collection_journal');

-- == campaign budgets ==

/** How much of its budget the ledger has to hold. */
create function app.prepaid_budget(campaign campaigns) returns numeric language sql immutable as $$
  select case when campaign.deleted_at is null and campaign.budget_type = 'prepaid' then greatest(0, campaign.budget) else 0 end
$$;

/** Moves this much between the bank and prepaid expenses. Null when there is nothing to post. */
create function app.post_campaign_budget(campaign campaigns, change numeric, is_increase boolean)
returns uuid language plpgsql set search_path = public as $$
declare
  store uuid := campaign.store_id;
  title text := coalesce(nullif(campaign.name, ''), 'Campaign #' || campaign.id);
  money text := app.money_text(store, abs(change));
begin
  update campaigns set budget_posted = budget_posted + change where id = campaign.id and change <> 0;
  if change < 0 then
    return app.post_transfer(store, 'CAMPAIGN_BUDGET_DECREASE', null, 'CAM-REDUCE', 'campaign budget reduction',
      format('Campaign budget decrease - %s - Reduction %s', title, money), -change,
      '{1002,Campaign budget reduction (refund to bank)}', '{1401,Campaign budget reduction (decrease prepaid)}');
  elsif is_increase then
    return app.post_transfer(store, 'CAMPAIGN_BUDGET_UPDATE', null, 'CAM-UPDATE', 'campaign budget allocation',
      format('Campaign budget increase - %s - Additional %s', title, money), change,
      '{1401,Additional campaign budget allocation}', '{1002,Additional campaign budget payment}');
  end if;
  return app.post_transfer(store, 'CAMPAIGN_ALLOCATION', null, 'CAM-ALLOC', 'campaign budget allocation',
    format('Campaign budget allocation - %s - %s', title, money), change,
    '{1401,Campaign budget allocation}', '{1002,Campaign budget payment}');
end $$;

/**
 * Posts a prepaid budget, or a change of it. The campaign bounds `p_change`: an entry only ever brings `budget_posted`
 * closer to `budget`.
 */
create function post_campaign_budget_journal(p_store_id uuid, p_campaign_id uuid, p_change numeric, p_is_increase boolean)
returns uuid language plpgsql security definer set search_path = public as $$
declare
  campaign campaigns;
  gap numeric;
begin
  perform app.require(p_store_id, 'manage_campaigns', 'view_accounting');
  select * into campaign from campaigns
  where id = p_campaign_id and store_id = p_store_id and environment = 'production' and deleted_at is null
  for no key update;
  if not found then raise exception 'Campaign not found'; end if;
  if campaign.budget_type is distinct from 'prepaid' then raise exception 'The budget of this campaign is not prepaid.'; end if;
  gap := app.prepaid_budget(campaign) - campaign.budget_posted;
  return app.post_campaign_budget(campaign,
    case when sign(p_change) = sign(gap) then sign(gap) * least(abs(p_change), abs(gap)) else 0 end, p_is_increase);
end $$;
select app.callable('post_campaign_budget_journal');

/**
 * The prepaid budget of a campaign that is deleted, or pays as it goes from now on, goes back to the bank. That of one that is
 * restored, or prepaid from now on, is set aside.
 */
create function app.follow_prepaid_campaign() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.post_campaign_budget(new, app.prepaid_budget(new) - new.budget_posted, false);
  return null;
end $$;
create trigger follow_prepaid after update of deleted_at, budget_type on campaigns
  for each row when ((old.deleted_at, old.budget_type) is distinct from (new.deleted_at, new.budget_type))
  execute function app.follow_prepaid_campaign();

-- == stock ==

/**
 * What the ledger is to know of a variant's new stock. A fall is written off; a rise that stays within what was taken off
 * since the last delivery takes it back, and a larger one is a delivery, also if it is entered piece by piece or crate by
 * crate. A lower count within an hour of it corrects that first: it was mistyped, or not all of it arrived whole. Later in
 * the day it may be what a bakery throws away. Nobody throws away what has a code of its own, and the first counts of new
 * products are often corrected, so for these the hour is a day.
 */
create function app.stock_change(variant product_variants, before integer, after integer, is_count boolean default false)
returns jsonb language plpgsql set search_path = public as $$
declare
  today date := app.store_day(variant.store_id);
  units integer := after - before;
  tracked inventory_tracking;
  -- As many of the units as count for a delivery, or less of one.
  arrived integer := 0;
  is_coded boolean := variant.tracking_mode is not distinct from 'barcode';
  is_step boolean := units > 0 and is_count and not is_coded;
begin
  if units = 0 then return '[]'; end if;
  select * into tracked from inventory_tracking where variant_id = variant.id for no key update;
  if tracked.delivered_on is distinct from today then
    -- What went on the day of a delivery was thrown away, and can't be found again later. Nor is what comes into a shelf
    -- that was emptied on another day: that is filled again, unless the variant had been removed and is added anew.
    if is_count and not is_coded
      and (tracked.delivered > 0 or before = 0 and app.store_day(variant.store_id, variant.created_at) <> today) then
      tracked.written_off := 0;
    end if;
    tracked.delivered := 0;
    tracked.arriving := 0;
    tracked.found_singly := 0;
    -- A delivery that was mistyped and corrected would pass what is lost and replaced later for found again.
    if is_count then tracked.undelivered := 0; end if;
  end if;
  if tracked.arriving_since < app.now() - interval '1 hour' then tracked.arriving := 0; end if;
  if not is_step or units <> tracked.step then tracked.found_singly := 0; end if;
  if units > tracked.written_off + tracked.undelivered then
    arrived := units + tracked.found_singly;
    tracked.written_off := 0;
    tracked.undelivered := 0;
  else
    if units > 0 then arrived := greatest(0, units - tracked.written_off);
    elsif is_count then
      arrived := -least(-units, case when is_coded
        or app.store_day(variant.store_id, variant.created_at) = today then tracked.delivered else tracked.arriving end);
    end if;
    tracked.written_off := tracked.written_off - (units - arrived);
    tracked.undelivered := tracked.undelivered - arrived;
  end if;
  update inventory_tracking set written_off = tracked.written_off, undelivered = tracked.undelivered,
    -- Several that bring back all at once correct a slip, and as many more are a delivery of their own.
    found_singly = case when is_step and (units = 1 or tracked.found_singly > 0 or tracked.written_off > 0)
      then tracked.found_singly + units - arrived else 0 end, step = units,
    delivered = tracked.delivered + arrived, delivered_on = today, arriving = greatest(0, arrived + case
      -- Where bread is baked all day, only the last batch can have been mistyped; a crate may be entered piece by piece.
      when arrived > 0 and tracked.arriving_since < app.now() - interval '10 minutes' then 0 else tracked.arriving end),
    arriving_since = case when arrived > 0 then app.now() else arriving_since end
  where variant_id = variant.id;
  return (select jsonb_agg(jsonb_build_object('variant_id', variant.id, 'sku', variant.sku,
    'variant_name', variant.name, 'product_name', (select name from products where id = variant.product_id),
    'unit_cost', coalesce(variant.cost_price, 0), 'quantity', quantity, 'is_opening', before = 0, 'is_correction', is_correction))
    from (values (arrived, false), (units - arrived, true)) change (quantity, is_correction)
    where quantity <> 0);
end $$;

/**
 * What the ledger is to know of a new cost price: inventory is worth what its goods cost today, those included that are
 * sold but whose cost is still to be posted, which is then today's price too. Goods that had no cost price yet are opening
 * stock, which is taken back where the price is cleared: that is no loss, since it may be entered again. Those that came in
 * the same day were delivered at the new price: the first was mistyped.
 */
create function app.cost_change(variant product_variants, was numeric) returns jsonb
language plpgsql set search_path = public as $$
declare
  before numeric := greatest(0, coalesce(was, 0));
  difference numeric := greatest(0, coalesce(variant.cost_price, 0)) - before;
  today date;
  units numeric;
  arrived numeric;
begin
  -- Imports ask for thousands at once.
  if difference = 0 then return '[]'; end if;
  today := app.store_day(variant.store_id);
  units := coalesce((select stock from inventory_tracking where variant_id = variant.id), 0)
    + coalesce((select sum(i.quantity) from sales s join sale_items i on i.sale_id = s.id
      where s.store_id = variant.store_id and s.accounting_status <> 'complete' and i.inventory_id = variant.id
        and not exists (select from journal_entries
          where store_id = s.store_id and reference_type = 'SALE_COGS' and reference_id = s.id::text)), 0)
    -- Posting a cancelled order takes out what its returns have put back already; the rest cancels out.
    + coalesce((select sum(ordered.quantity - case when o.stock_taken then 0 else kept.units end)
      from (select order_id, sum(quantity) as quantity from online_order_items where variant_id = variant.id group by 1) ordered
      join online_orders o on o.id = ordered.order_id, app.order_units(o.id) kept
      where o.store_id = variant.store_id and o.accounting_status <> 'complete' and (o.stock_taken or o.paid_at is not null)
        and kept.variant_id = variant.id and not exists (select from journal_entries
          where store_id = o.store_id and reference_type = 'ONLINE_ORDER_COGS' and reference_id = o.id::text)), 0);
  if before = 0 then
    arrived := units;
    -- Opening stock counts as delivered today, and what counts took off before had no worth that could come back.
    update inventory_tracking set delivered = stock, delivered_on = today, arriving = stock, arriving_since = app.now(),
      written_off = 0, undelivered = 0, missing_codes = '{}'
    where variant_id = variant.id;
  elsif before + difference = 0 then
    arrived := units;
  else
    arrived := least(units, coalesce((select delivered from inventory_tracking
      where variant_id = variant.id and delivered_on = today), 0));
  end if;
  return (select coalesce(jsonb_agg(jsonb_build_object('variant_id', variant.id, 'sku', variant.sku,
    'variant_name', variant.name, 'product_name', (select name from products where id = variant.product_id),
    'unit_cost', difference, 'quantity', quantity, 'is_opening', before = 0,
    'is_correction', is_correction, 'is_revaluation', before > 0)), '[]')
    from (values (arrived, false), (units - arrived, true)) change (quantity, is_correction)
    where quantity > 0);
end $$;

/** Posts an entry for each change, all in one statement because lists are long. */
create function app.enter_stock_changes(store uuid, changes jsonb) returns void
language plpgsql set search_path = public as $$
declare
  number text := app.entry_number(store, 'INV');
  author text := (select email from app.actor(store));
  missing text;
begin
  select string_agg(code, ', ' order by code) into missing
  from (select distinct unnest(array['1201', case when is_correction then '5002' else '3001' end]) as code
    from jsonb_populate_recordset(null::unposted_stock_changes, changes)) codes
  where not exists (
    select from chart_of_accounts where store_id = store and account_code = code and is_active);
  if missing is not null then
    raise exception 'Cannot post the change of stock: chart of accounts is missing %.', missing;
  end if;
  perform app.lock_ledger(store);
  perform from chart_of_accounts where store_id = store and account_code in ('1201', '3001', '5002')
  order by id for no key update;

  with stock_changes as materialized (
    select gen_random_uuid() as entry, c.*, round(quantity * unit_cost, 2) as worth, row_number() over () as place,
      case when is_correction then '5002' else '3001' end as other_account
    from jsonb_populate_recordset(null::unposted_stock_changes, changes) c
  ), entries as (
    insert into journal_entries (id, store_id, entry_number, entry_date, description, reference_type, reference_id,
      created_by, total_debit, total_credit)
    select entry, store, number || '-' || place,
      case when day is null then app.store_day(store) else app.day_to_correct(store, day) end,
      format('%s: %s (%s) - Qty: %s', case when is_revaluation then 'New cost price'
        when is_correction then 'Inventory adjustment'
        when is_opening then 'Opening inventory' else 'Inventory restock' end, product_name, sku, quantity),
      case when is_correction then 'INVENTORY_ADJUSTMENT' else 'INVENTORY_ADDITION' end,
      case when is_opening or is_correction then variant_id else gen_random_uuid() end, author, abs(worth), abs(worth)
    from stock_changes
  ), lines as (
    insert into journal_entry_lines (journal_entry_id, store_id, account_id, description, debit_amount, credit_amount,
      line_number)
    select entry, store, a.id, l.description, greatest(0, l.amount), greatest(0, -l.amount),
      case when l.amount > 0 then 1 else 2 end
    from stock_changes, lateral (values
      ('1201', worth, case when worth > 0 then 'Inventory increase' else 'Inventory decrease' end),
      (other_account, -worth, case when not is_correction then 'Owner investment in inventory'
        when is_revaluation then 'Stock revalued'
        when worth < 0 then 'Stock written off' else 'Stock found again' end)) l (code, amount, description)
    join chart_of_accounts a on a.store_id = store and a.account_code = l.code
    returning account_id, debit_amount - credit_amount as amount
  )
  update chart_of_accounts a
  set balance = a.balance + account_sums.amount * case t.normal_balance when 'DEBIT' then 1 else -1 end
  from account_types t, (select account_id, sum(amount) as amount from lines group by account_id) account_sums
  where a.id = account_sums.account_id and t.store_id = a.store_id and t.id = a.account_type_id;
end $$;

/** The change of stock stands even where it can't be posted: it is kept for the posting queue's page. */
create function app.post_stock_changes(store uuid, changes jsonb) returns void
language plpgsql set search_path = public as $$
begin
  select jsonb_agg(change) into changes from jsonb_array_elements(changes) change
  where (change ->> 'unit_cost')::numeric > 0 or (change -> 'is_revaluation') = 'true';
  if changes is null then return; end if;
  perform app.enter_stock_changes(store, changes);
exception when others then
  insert into unposted_stock_changes (
    store_id, variant_id, product_name, sku, quantity, unit_cost, is_opening, is_correction, is_revaluation, day, error)
  select store, variant_id, product_name, sku, quantity, unit_cost, is_opening, is_correction,
    coalesce(is_revaluation, false), app.store_day(store), sqlerrm
  from jsonb_populate_recordset(null::unposted_stock_changes, changes);
end $$;

/**
 * Writes off units that come back into the books at cost, but not into a stock that anybody sees. Below 0, as many of those
 * that were written off are taken back.
 */
create function app.write_off_units(variant uuid, units numeric) returns void
language sql set search_path = public as $$
  select app.post_stock_changes(v.store_id,
    app.stock_change(v, t.stock, (t.stock - greatest(units, -(t.written_off + t.undelivered)))::integer))
  from product_variants v join inventory_tracking t on t.variant_id = v.id where v.id = variant
$$;

/** What is left of a deleted product is written off, so what it still sells or gets back has to be as well. */
create function app.follow_deleted_stock(variant uuid, units numeric) returns void
language sql set search_path = public as $$
  select app.write_off_units(id, units) from product_variants where id = variant and deleted_at is not null
$$;

/**
 * What the ledger is to know of units that are scanned in under another product than the one where they are missing: there
 * they were neither lost nor delivered.
 */
create function app.stock_misplaced(store uuid, codes text[]) returns jsonb language sql set search_path = public as $$
  with misplaced as (
    update inventory_tracking t set missing_codes = array(select unnest(t.missing_codes) except select unnest(codes))
    from (select variant_id, array(select unnest(missing_codes) intersect select unnest(codes)) as found
      from inventory_tracking where store_id = store and missing_codes <> '{}' and missing_codes && codes
      -- Its stock may be changing, and waiting for it out of order could deadlock.
      for no key update skip locked) others
    where t.variant_id = others.variant_id
    returning t.variant_id, cardinality(others.found) as units
  )
  select coalesce(jsonb_agg(jsonb_build_object('variant_id', v.id, 'sku', v.sku, 'variant_name', v.name, 'product_name', p.name,
    'unit_cost', coalesce(v.cost_price, 0), 'quantity', quantity, 'is_opening', false, 'is_correction', quantity > 0)), '[]')
  from misplaced m join product_variants v on v.id = m.variant_id join products p on p.id = v.product_id,
    lateral (values (m.units), (-m.units)) change (quantity)
$$;

/**
 * What the ledger is to know of goods that are entered again under their SKU within a day of being deleted, such as those of a
 * product that becomes a size of another: they were neither lost nor delivered.
 */
create function app.stock_moved(store uuid, changes jsonb) returns jsonb language sql set search_path = public as $$
  with entered as (
    select deleted.id, least(t.written_off, c.quantity)::integer as units
    from jsonb_populate_recordset(null::unposted_stock_changes, changes) c
    join product_variants present on present.id = c.variant_id
    join product_variants deleted on deleted.store_id = store and deleted.sku = present.sku
      and deleted.deleted_at > now() - interval '1 day' and deleted.product_id <> present.product_id
    join inventory_tracking t on t.variant_id = deleted.id
    where c.is_opening and not c.is_correction and c.quantity > 0 and t.written_off > 0
    -- Its stock may be changing, and waiting for it out of order could deadlock.
    for no key update of t skip locked
  ), moved as (
    update inventory_tracking t set written_off = written_off - units, undelivered = undelivered + units
    from entered where t.variant_id = entered.id returning t.variant_id, units
  )
  select coalesce(jsonb_agg(jsonb_build_object('variant_id', v.id, 'sku', v.sku, 'variant_name', v.name, 'product_name', p.name,
    'unit_cost', coalesce(v.cost_price, 0), 'quantity', quantity, 'is_opening', false, 'is_correction', quantity > 0)), '[]')
  from moved m join product_variants v on v.id = m.variant_id join products p on p.id = v.product_id,
    lateral (values (m.units), (-m.units)) change (quantity)
$$;

/**
 * Units that come in or go out under their own codes are a change of stock too. They are scanned one by one, so a delivery
 * would pass for units that were missing: only those that bear the same codes are found again.
 */
create function app.post_units() returns trigger language plpgsql security definer set search_path = public as $$
declare
  restock record;
  variant product_variants;
  before integer;
  found_codes text[];
  changes jsonb;
begin
  -- Rows loaded without a user, such as the demo's, bring their own entries.
  if app.user_id() is null then return null; end if;
  -- An editor may still be open.
  if tg_op = 'INSERT' and exists (
    select from touched u join product_variants v on v.id = u.variant_id where v.deleted_at is not null) then
    raise exception 'This product has been deleted, so no units can be added.';
  end if;
  for restock in
    select t.variant_id, t.stock, t.written_off, t.missing_codes, array_agg(u.barcode) as codes
    from touched u join inventory_tracking t on t.variant_id = u.variant_id
    where u.status = 'available' and u.deleted_at is null
      and exists (select from stores where id = t.store_id)
    group by t.variant_id order by t.variant_id
  loop
    select * into variant from product_variants where id = restock.variant_id and tracking_mode = 'barcode';
    continue when not found;
    if tg_op = 'DELETE' then
      changes := app.stock_change(variant, restock.stock + cardinality(restock.codes), restock.stock, is_count => true);
      update inventory_tracking set written_off = restock.written_off,
        missing_codes = missing_codes || restock.codes[:written_off - restock.written_off]
      where variant_id = variant.id;
    else
      before := restock.stock - cardinality(restock.codes);
      found_codes := array(select unnest(restock.codes) intersect select unnest(restock.missing_codes));
      update inventory_tracking set written_off = written_off + cardinality(found_codes),
        missing_codes = array(select unnest(missing_codes) except select unnest(found_codes))
      where variant_id = variant.id and found_codes <> '{}';
      changes := app.stock_change(variant, before, before + cardinality(found_codes), is_count => true);
      changes := changes || app.stock_change(variant, before + cardinality(found_codes), restock.stock, is_count => true);
      -- Units that had been scanned in as other goods were neither delivered nor lost there.
      changes := changes || app.stock_misplaced(variant.store_id, restock.codes) || app.stock_moved(variant.store_id, changes);
    end if;
    perform app.post_stock_changes(variant.store_id, changes);
  end loop;
  return null;
end $$;
-- Named so that they run after `count_added` and `count_removed`.
create trigger post_added after insert on barcode_inventory referencing new table as touched
for each statement execute function app.post_units();
create trigger post_removed after delete on barcode_inventory referencing old table as touched
for each statement execute function app.post_units();

-- == what could not be posted ==

/** Changes of stock, and prepaid budgets, that the ledger lacks. Sales and orders have their own queue. */
create function app.unposted(store uuid)
returns table (id uuid, created_at timestamptz, amount numeric, kind text, error text)
language sql stable set search_path = public as $$
  select id, created_at, quantity * unit_cost, 'Change of stock', error from unposted_stock_changes where store_id = store
  union all
  select id, created_at, app.prepaid_budget(c) - budget_posted, 'Campaign budget',
    format('The budget of "%s" was saved without its entry.', name)
  from campaigns c where store_id = store and environment = 'production' and budget_type = 'prepaid'
    and deleted_at is null and app.prepaid_budget(c) <> budget_posted
$$;

create function list_unposted(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_accounting');
  return (select coalesce(jsonb_agg(u order by u.created_at desc), '[]') from app.unposted(p_store_id) u);
end $$;
select app.callable('list_unposted');
comment on function list_unposted is
  '{{ id: string; created_at: string; amount: number; kind: string; error: string }[]}';

/** Posts one of them, or all; returns how many there were. */
create function post_unposted(p_store_id uuid, p_id uuid default null) returns integer
language plpgsql security definer set search_path = public as $$
declare
  changes jsonb;
  budgets integer;
begin
  perform app.require(p_store_id, 'view_accounting');
  select count(post_campaign_budget_journal(p_store_id, u.id, u.amount, true)) into budgets
  from app.unposted(p_store_id) u where u.kind = 'Campaign budget' and u.id = coalesce(p_id, u.id);
  with batch as (
    delete from unposted_stock_changes where store_id = p_store_id and id = coalesce(p_id, id)
    returning *
  )
  select jsonb_agg(batch order by created_at) into changes from batch;
  if changes is not null then perform app.enter_stock_changes(p_store_id, changes); end if;
  return budgets + coalesce(jsonb_array_length(changes), 0);
end $$;
select app.callable('post_unposted');
