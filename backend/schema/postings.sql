-- Journal entries of expenses, receivables and campaign budgets. Each `app.post_*` compares a record with what the ledger
-- holds for it and posts the difference, so it is idempotent and takes no account, amount, date or author from a client.

-- == keys and policies ==

create index journal_entries_by_record on journal_entries (store_id, reference_id)
  where reference_type in ('EXPENSE', 'EXPENSE_ADJUSTMENT', 'COLLECTION', 'COLLECTION_REVERSAL',
    'BAD_DEBT_WRITEOFF', 'GIFT_CARD_ISSUANCE');

-- == procedures ==

/**
 * Posts an amount from one account to another, dated today and signed by the caller. `debit` and `credit` are each
 * {account code, line text}; a negative amount swaps them, and 0 posts nothing. `label` names the entry in a refusal.
 */
create function app.post_transfer(
  store uuid, kind text, reference uuid, prefix text, label text, description text,
  amount numeric, debit text[], credit text[]
) returns uuid language plpgsql set search_path = public as $$
declare
  lines jsonb;
  missing text;
begin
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
    'entry_number', concat_ws('-', prefix, to_char(now() at time zone 'UTC', 'YYYYMMDD'),
      floor(extract(epoch from now()) * 1000), left(gen_random_uuid()::text, 4)),
    'entry_date', (now() at time zone 'UTC')::date, 'created_by', (select email from app.actor()),
    'description', description, 'reference_type', kind, 'reference_id', reference), lines);
end $$;

/** Debits less credits that the entries of one expense or receivable have left on an account. */
create function app.posted_for(store uuid, reference uuid, kinds text[], code text) returns numeric
language sql stable set search_path = public as $$
  select coalesce(sum(l.debit_amount - l.credit_amount), 0)
  from journal_entries e
  join journal_entry_lines l on l.journal_entry_id = e.id
  join chart_of_accounts a on a.id = l.account_id and a.account_code = code
  where e.store_id = store and e.reference_id = reference::text and e.reference_type = any (kinds)
    -- Spelled out so that the partial index applies.
    and e.reference_type in ('EXPENSE', 'EXPENSE_ADJUSTMENT', 'COLLECTION', 'COLLECTION_REVERSAL', 'BAD_DEBT_WRITEOFF')
$$;

create function app.cash_or_bank(payment_method text) returns text language sql immutable as $$
  select case when lower(payment_method) = 'cash' then '1001' else '1002' end
$$;

/** An amount in the store's currency, for an entry's description. */
create function app.money_text(store uuid, amount numeric) returns text
language sql stable set search_path = public as $$
  select symbol || case when length(symbol) > 1 and symbol ~ '[A-Za-z]' then ' ' else '' end
    || to_char(amount, 'FM999,999,999,999,990.00')
  from coalesce((select coalesce(nullif(currency_symbol, ''), currency_code) from store_currencies
    where store_id = store and is_default limit 1), '$') symbol
$$;

-- == expenses ==

/** The account of an expense, by the first keyword that its category's name contains. */
create function app.expense_account(category text) returns text language sql immutable as $$
  select case
    when category ~* 'contract' and category ~* 'labou?r' then '6013'
    when category ~* 'rent|lease|facilities' then '6001'
    when category ~* 'utilities|electricity|water|internet|phone' then '6002'
    when category ~* 'salary|wage|staff|payroll|benefit|health|retirement' then '6003'
    when category ~* 'marketing|advertising|promotion|campaign' then '6004'
    when category ~* 'office|supplies|materials|stationery' then '6005'
    when category ~* 'travel|transportation|accommodation' then '6011'
    when category ~* 'maintenance|repair' then '6012'
    when category ~* 'professional|accounting|legal|consulting' then '6006'
    when category ~* 'insurance|premium|liability|coverage' then '6007'
    when category ~* 'depreciation|amortization' then '6008'
    when category ~* 'bank|fee|financial|processing|charges' then '6009'
    when category ~* 'storage|handling|logistics|warehouse' then '6015'
    when category ~* 'equipment|technology|machinery|tools' then '6014'
    when category ~* 'display|merchandising|signage|branding' then '6016'
    else '6010' end
$$;

create function app.adjust_expense(expense expenses, category text, account text, change numeric, method text)
returns uuid language plpgsql set search_path = public as $$
declare
  direction text := case when change > 0 then 'increase' else 'decrease' end;
begin
  return app.post_transfer(expense.store_id, 'EXPENSE_ADJUSTMENT', expense.id, 'EXP-ADJ',
    category || ' expense adjustment',
    format('%s expense adjustment (%s: %s) - Expense %s', category, direction,
      app.money_text(expense.store_id, abs(change)), expense.id),
    change, array[account, format('Expense adjustment (%s)', direction)],
    array[app.cash_or_bank(method), concat(
      case when change > 0 then 'Additional payment via ' else 'Expense correction refund via ' end, method)]);
end $$;

/** A paid expense that is not deleted is posted at its amount, any other at 0. Null when the ledger already agrees. */
create function app.post_expense(store uuid, expense_id uuid) returns uuid
language plpgsql set search_path = public as $$
declare
  expense expenses;
  category text;
  due numeric;
  account text;
  change numeric;
  other_method text;
  elsewhere numeric := 0;
  entry uuid;
begin
  select * into expense from expenses e where e.id = expense_id and e.store_id = store for no key update;
  if not found then raise exception 'Expense not found'; end if;
  category := coalesce((select name from expense_categories where id = expense.category_id), 'Miscellaneous');
  due := case when expense.status = 'paid' and expense.deleted_at is null then greatest(0, expense.amount) else 0 end;

  -- Adjustments go to the account of the first entry, whatever the category has become, unless it is inactive now.
  select a.account_code into account from journal_entries e
  join journal_entry_lines l on l.journal_entry_id = e.id and l.debit_amount > 0
  join chart_of_accounts a on a.id = l.account_id
  where e.store_id = store and e.reference_type = 'EXPENSE' and e.reference_id = expense.id::text
  order by e.created_at limit 1;

  if account is null then
    if due = 0 then return null; end if;
    select account_code into account from chart_of_accounts
    where store_id = store and is_active and account_code in (app.expense_account(category), '6010')
    order by account_code = '6010' limit 1;
    if account is null then
      raise exception 'Cannot post % expense: chart of accounts is missing an expense account (% or 6010).',
        category, app.expense_account(category);
    end if;
    return app.post_transfer(store, 'EXPENSE', expense.id, 'EXP', category || ' expense',
      format('%s expense %s', category, expense.id), due, array[account, category || ' expense'],
      array[app.cash_or_bank(expense.payment_method), concat('Expense payment via ', expense.payment_method)]);
  end if;

  if not exists (select from chart_of_accounts where store_id = store and account_code = account and is_active) then
    account := '6010';
  end if;
  -- What was paid, whichever expense accounts it went to.
  change := due + app.posted_for(store, expense.id, '{EXPENSE,EXPENSE_ADJUSTMENT}', '1001')
    + app.posted_for(store, expense.id, '{EXPENSE,EXPENSE_ADJUSTMENT}', '1002');
  if change < 0 then
    -- Money goes back where it came from, though the payment method may have been edited since.
    other_method := case app.cash_or_bank(expense.payment_method) when '1001' then 'Bank Transfer' else 'Cash' end;
    elsewhere := least(0, change - least(0,
      app.posted_for(store, expense.id, '{EXPENSE,EXPENSE_ADJUSTMENT}', app.cash_or_bank(expense.payment_method))));
    entry := app.adjust_expense(expense, category, account, elsewhere, other_method);
  end if;
  return coalesce(app.adjust_expense(expense, category, account, change - elsewhere, expense.payment_method), entry);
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
  paid numeric;
  unpaid numeric;
  lost numeric := 0;
  change numeric;
  money record;
  entry uuid;
  named text;
begin
  select * into receivable from collections c where c.id = receivable_id and c.store_id = store for no key update;
  if not found then raise exception 'Collection not found'; end if;
  select coalesce(sum(amount), 0) into paid from collection_payments where collection_id = receivable.id and amount > 0;
  unpaid := receivable.amount - paid;
  if exists (select from collection_items where collection_id = receivable.id) then
    unpaid := 0;
  elsif receivable.status = 'written_off' then
    lost := greatest(0, unpaid);
  elsif receivable.deleted_at is not null or receivable.status = 'cancelled' then
    unpaid := least(0, unpaid);
  end if;

  change := greatest(0, paid + unpaid) + app.posted_for(store, receivable.id, '{COLLECTION,COLLECTION_REVERSAL}', '4001');
  if change > 0 then
    entry := app.post_transfer(store, 'COLLECTION', receivable.id, 'AR', 'collection receivable',
      'Collection receivable ' || receivable.id, change,
      array['1101', 'Receivable from customer for collection ' || receivable.id],
      array['4001', 'Revenue for collection ' || receivable.id]);
  else
    named := concat(case when receivable.deleted_at is not null then 'deleted ' end, 'collection ', receivable.id);
    entry := app.post_transfer(store, 'COLLECTION_REVERSAL', receivable.id, 'ARREV', 'collection reversal',
      'Collection reversal ' || receivable.id, -change,
      array['4001', 'Revenue reversal for ' || named], array['1101', 'AR reversal for ' || named]);
  end if;

  for money in
    select app.cash_or_bank(payment_method) as account, sum(amount) as amount,
      (array_agg(payment_method order by created_at desc))[1] as method
    from collection_payments where collection_id = receivable.id and amount > 0 group by 1 order by 1
  loop
    entry := coalesce(app.post_transfer(store, 'COLLECTION', receivable.id, 'COL', 'collection payment',
      'Collection payment ' || receivable.id,
      money.amount - app.posted_for(store, receivable.id, '{COLLECTION}', money.account),
      array[money.account, 'Collection payment via ' || money.method], '{1101,Customer payment received}'), entry);
  end loop;

  return coalesce(app.post_transfer(store, 'BAD_DEBT_WRITEOFF', receivable.id, 'BDWO', 'bad debt write-off',
    'Bad debt write-off ' || receivable.id, lost - app.posted_for(store, receivable.id, '{BAD_DEBT_WRITEOFF}', '5201'),
    array['5201', 'Bad debt expense for collection ' || receivable.id],
    array['1101', 'AR write-off for collection ' || receivable.id]), entry);
end $$;

create function post_collection_journal(p_store_id uuid, p_collection_id uuid) returns uuid
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_collections', 'view_accounting');
  return app.post_collection(p_store_id, p_collection_id);
end $$;
select app.callable('post_collection_journal');

-- == campaign budgets ==

/**
 * Moves a prepaid budget, or a change of it, between the bank and prepaid expenses. The campaign bounds `p_change`: an
 * entry only ever brings `budget_posted` closer to `budget`. Null when there is nothing to post.
 */
create function post_campaign_budget_journal(p_store_id uuid, p_campaign_id uuid, p_change numeric, p_is_increase boolean)
returns uuid language plpgsql security definer set search_path = public as $$
declare
  campaign campaigns;
  gap numeric;
  change numeric;
  title text;
  money text;
begin
  perform app.require(p_store_id, 'manage_campaigns', 'view_accounting');
  select * into campaign from campaigns
  where id = p_campaign_id and store_id = p_store_id and environment = 'production' for no key update;
  if not found then raise exception 'Campaign not found'; end if;
  if campaign.budget_type is distinct from 'prepaid' then raise exception 'The budget of this campaign is not prepaid.'; end if;

  gap := greatest(0, campaign.budget) - campaign.budget_posted;
  change := case when sign(p_change) = sign(gap) then sign(gap) * least(abs(p_change), abs(gap)) else 0 end;
  update campaigns set budget_posted = budget_posted + change where id = campaign.id and change <> 0;
  title := coalesce(nullif(campaign.name, ''), 'Campaign #' || campaign.id);
  money := app.money_text(p_store_id, abs(change));

  if change < 0 then
    return app.post_transfer(p_store_id, 'CAMPAIGN_BUDGET_DECREASE', null, 'CAM-REDUCE', 'campaign budget reduction',
      format('Campaign budget decrease - %s - Reduction %s', title, money), -change,
      '{1002,Campaign budget reduction (refund to bank)}', '{1401,Campaign budget reduction (decrease prepaid)}');
  elsif p_is_increase then
    return app.post_transfer(p_store_id, 'CAMPAIGN_BUDGET_UPDATE', null, 'CAM-UPDATE', 'campaign budget allocation',
      format('Campaign budget increase - %s - Additional %s', title, money), change,
      '{1401,Additional campaign budget allocation}', '{1002,Additional campaign budget payment}');
  end if;
  return app.post_transfer(p_store_id, 'CAMPAIGN_ALLOCATION', null, 'CAM-ALLOC', 'campaign budget allocation',
    format('Campaign budget allocation - %s - %s', title, money), change,
    '{1401,Campaign budget allocation}', '{1002,Campaign budget payment}');
end $$;
select app.callable('post_campaign_budget_journal');
