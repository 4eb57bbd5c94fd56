-- The marketplace's commission rules, payouts, operator fulfillment and disputes. Checkout writes the splits.

-- What no payout cycle has taken yet: each sale, each later change to it, and penalties. A cycle deletes what it takes.
create table app.payout_queue (
  store_id uuid not null,
  currency text not null,
  kind text not null check (kind in ('sale', 'correction', 'penalty')),
  gross numeric not null default 0,
  commission numeric not null,
  -- What a penalty is for.
  note text,
  -- A correction is due with its sale, so that no cycle takes a sale without its refunds.
  due_at timestamptz not null
);
create table marketplace_commissions (
  id uuid primary key default gen_random_uuid(),
  merchant_store_id uuid,
  category_id uuid,
  tiers jsonb,
  priority integer not null default 100,
  is_active boolean not null default true,
  name text not null,
  description text,
  commission_type text not null check (commission_type in ('percentage', 'flat')),
  commission_value numeric not null default 0,
  created_at timestamptz not null default now()
);

create table marketplace_disputes (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  sourcing_escrow_id uuid,
  order_id uuid,
  reason text not null,
  description text,
  status text not null default 'open' check (status in ('open', 'under_review', 'awaiting_buyer', 'awaiting_seller', 'resolved', 'rejected', 'cancelled')),
  resolution text check (resolution in ('refund', 'store_credit', 'penalty', 'release_to_seller')),
  resolution_amount numeric,
  resolution_tax numeric,
  created_at timestamptz not null default now()
);

comment on column marketplace_disputes.resolution_tax is
  'How much of the amount given back was sales tax; unknown where it was decided before this was kept.';

create table marketplace_fulfillment_exceptions (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table marketplace_order_groups (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  group_number text not null,
  customer_name text,
  currency text,
  payment_status text,
  created_at timestamptz not null default now()
);

create table marketplace_order_splits (
  id uuid primary key default gen_random_uuid(),
  merchant_store_id uuid not null,
  order_group_id uuid,
  order_id uuid,
  gross_amount numeric not null,
  commission_amount numeric not null,
  net_amount numeric not null,
  status text not null,
  -- The merchant is owed net_amount - refunded_amount + commission_refunded, unless the status is 'cancelled'.
  refunded_amount numeric not null default 0,
  commission_refunded numeric not null default 0,
  -- What the merchant gave back itself, as store credit or in an exchange. No refund or cancellation takes it again.
  credited_amount numeric not null default 0,
  -- What part of the commission each line of the order bears, by its id. Null where all pay the same rate.
  commission_shares jsonb,
  created_at timestamptz not null default now()
);

create table marketplace_payouts (
  id uuid primary key default gen_random_uuid(),
  merchant_store_id uuid not null,
  -- Settled: nothing is transferred for it, since it came out even or is part of the payout in settled_in.
  status text not null default 'pending' check (status in ('pending', 'paid', 'processing', 'failed', 'settled')),
  net_payout numeric not null,
  currency text not null default 'USD',
  period_start timestamptz not null,
  period_end timestamptz not null,
  paid_at timestamptz,
  gross_sales numeric not null default 0,
  commission_deducted numeric not null default 0,
  payout_method text,
  payout_reference text,
  notes text,
  -- The statement, whose amounts add up to net_payout. Payouts from before it was kept have none.
  lines jsonb not null default '[]',
  settled_in uuid,
  failure_reason text,
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table app.payout_queue add foreign key (store_id) references stores (id) on delete cascade;
alter table marketplace_disputes add constraint marketplace_disputes_order_id_fkey
  foreign key (order_id) references online_orders (id) on delete set null;
alter table marketplace_order_splits add constraint marketplace_order_splits_order_id_fkey
  foreign key (order_id) references online_orders (id) on delete set null;

alter table marketplace_commissions add constraint marketplace_commissions_merchant_store_id_fkey foreign key (merchant_store_id) references stores (id) on delete cascade;
alter table marketplace_commissions add constraint marketplace_commissions_category_id_fkey foreign key (category_id) references categories (id);
alter table marketplace_disputes add constraint marketplace_disputes_sourcing_escrow_id_fkey foreign key (sourcing_escrow_id) references sourcing_escrows (id);
alter table marketplace_fulfillment_exceptions add constraint marketplace_fulfillment_exceptions_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table marketplace_order_splits add constraint marketplace_order_splits_merchant_store_id_fkey foreign key (merchant_store_id) references stores (id) on delete cascade;
alter table marketplace_order_splits add constraint marketplace_order_splits_order_group_id_fkey foreign key (order_group_id) references marketplace_order_groups (id);
alter table marketplace_payouts add constraint marketplace_payouts_merchant_store_id_fkey foreign key (merchant_store_id) references stores (id) on delete cascade;
alter table marketplace_payouts add foreign key (settled_in) references marketplace_payouts (id) on delete set null;

create index on marketplace_disputes (order_id);
create index on marketplace_payouts (merchant_store_id, created_at desc);
create index on marketplace_payouts (created_at desc);
create index on marketplace_payouts (settled_in);
create index marketplace_payouts_open on marketplace_payouts (id) where status in ('pending', 'failed');
create unique index on marketplace_order_splits (order_id);
create index on marketplace_order_splits (merchant_store_id, created_at desc);

create index on marketplace_commissions (category_id);
create index on marketplace_disputes (sourcing_escrow_id);
create index on marketplace_order_splits (order_group_id);

select app.operators('marketplace_commissions', 'money_movement', 'select, insert, update, delete');
select app.operators('marketplace_payouts', 'money_movement');
select app.operators('marketplace_order_splits', 'money_movement');
select app.operators('marketplace_order_groups', 'money_movement');
select app.operators('marketplace_disputes', 'money_movement');

comment on column marketplace_commissions.tiers is
  '{{ max_amount: number | null; commission_type: string; commission_value: number }[]}';
comment on column marketplace_payouts.lines is '{{ label: string; amount: number }[]}';

-- == procedures ==

create function app.audit_commission_rule() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.audit_operator(
    case tg_op when 'INSERT' then 'CREATE' when 'UPDATE' then 'TOGGLE' else 'DELETE' end || '_COMMISSION_RULE',
    'marketplace_commissions', coalesce(new.id, old.id)::text,
    case tg_op when 'INSERT' then jsonb_strip_nulls(to_jsonb(new) - '{id,is_active,created_at}'::text[])
      when 'UPDATE' then jsonb_build_object('active', new.is_active) end)
  -- Not for a rule that goes with its store.
  where pg_trigger_depth() = 1;
  return null;
end $$;
create trigger audit_rule after insert or update or delete on marketplace_commissions
  for each row execute function app.audit_commission_rule();
-- A rule is replaced, not edited, so that the audit log shows every rate that was charged.
revoke update on marketplace_commissions from authenticated;
grant update (is_active) on marketplace_commissions to authenticated;

create function resolve_commission(p_merchant_store_id uuid, p_category_id uuid, p_amount numeric)
returns table (commission_rule_id uuid, commission_amount numeric, net_amount numeric)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('money_movement');
  return query select r.id, commission, p_amount - commission
  from app.commission_rule(p_merchant_store_id, p_category_id) r, app.commission_of(r, p_amount) commission;
end $$;
select app.callable('resolve_commission');
comment on function resolve_commission is
  '{{ commission_rule_id: string | null; commission_amount: number; net_amount: number }[]}';

-- == payouts ==

/** What a split counts for, in payouts and in the seller's earnings alike. */
create function app.split_worth(split marketplace_order_splits) returns table (gross numeric, commission numeric)
language sql immutable as $$
  select coalesce(case when split.status = 'cancelled' then split.credited_amount
      else split.gross_amount - split.refunded_amount end, 0),
    coalesce(split.commission_amount - case when split.status = 'cancelled'
      then round(split.commission_amount * (split.gross_amount - split.credited_amount) / nullif(split.gross_amount, 0), 2)
      else split.commission_refunded end, 0)
$$;

create function app.books_currency(store uuid) returns text language sql stable set search_path = public as $$
  select coalesce(upper(currency), 'USD') from stores where id = store
$$;

create function app.split_currency(split marketplace_order_splits) returns text
language sql stable set search_path = public as $$
  select coalesce((select currency from marketplace_order_groups where id = split.order_group_id),
    app.books_currency(split.merchant_store_id))
$$;

/** The marketplace pays a seller what its checkout took, also where their store has changed its currency since. */
create function app.payout_currency(store uuid) returns text language sql stable set search_path = public as $$
  select coalesce((select app.split_currency(s) from marketplace_order_splits s
    where s.merchant_store_id = store order by s.created_at desc limit 1), app.books_currency(store))
$$;

create function app.queue_split() returns trigger language plpgsql security definer set search_path = public as $$
begin
  insert into app.payout_queue (store_id, currency, kind, gross, commission, due_at)
  select new.merchant_store_id, app.split_currency(new), case tg_op when 'INSERT' then 'sale' else 'correction' end,
    worth.gross - was.gross, worth.commission - was.commission, new.created_at
  from app.split_worth(new) worth, app.split_worth(old) was where worth is distinct from was;
  return null;
end $$;
create trigger queue_for_payout after insert or update on marketplace_order_splits
  for each row execute function app.queue_split();

/** Posts that the marketplace owes less for an order. `labels` are those of the lost sale and of what is owed. */
create function app.post_less_due(
  o online_orders, kind text, reference uuid, prefix text, description text, labels text[],
  gross numeric, tax numeric, commission numeric default 0
) returns void language sql set search_path = public as $$
  select app.post_entry(o.store_id, jsonb_build_object(
    'entry_number', concat_ws('-', prefix, o.order_number, left(gen_random_uuid()::text, 4)),
    'description', description, 'reference_type', kind, 'reference_id', reference), (
      select jsonb_agg(jsonb_build_object('account_id', a.id, 'description', l.label,
        'debit_amount', greatest(0, l.moved), 'credit_amount', greatest(0, -l.moved)))
      from (values ('4004', labels[1], gross - tax), ('2101', 'Sales tax reversed', tax),
        ('1105', labels[2], commission - gross), ('6017', 'Commission given back', -commission)) l (code, label, moved)
      left join chart_of_accounts a on a.store_id = o.store_id and a.account_code = l.code where l.moved <> 0))
$$;

/**
 * The marketplace pays nothing for what is left of a cancelled order, so that leaves the books with it. A refund puts
 * it back, since it has entries of its own. Only older orders need this: today a cancelled one is refunded at once.
 */
create function app.post_split_cancellation() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  o online_orders := (select split_order from online_orders split_order where id = new.order_id);
  gross numeric;
  commission numeric;
  tax numeric;
begin
  select sum(sign * ((split).gross_amount - (split).refunded_amount - worth.gross)),
    sum(sign * ((split).commission_amount - (split).commission_refunded - worth.commission))
  into gross, commission from (values (1, new), (-1, old)) state (sign, split), app.split_worth(split) worth;
  if o.id is null or gross = 0 then return null; end if;
  -- The tax that returns have left, less what earlier entries of this kind took.
  select case when new.status = 'cancelled' then -sold - returned else 0 end - (
    select coalesce(sum(l.debit_amount - l.credit_amount), 0) from journal_entries e
    join journal_entry_lines l on l.journal_entry_id = e.id
    join chart_of_accounts a on a.id = l.account_id and a.account_code = '2101'
    where e.store_id = o.store_id and e.reference_type = 'MARKETPLACE_CANCELLATION' and e.reference_id = new.id::text)
  into tax from app.posted_for_order(o, '{2101}');
  perform app.post_less_due(o, 'MARKETPLACE_CANCELLATION', new.id, 'MKT-CAN',
    concat('Cancellation of marketplace order ', o.order_number, case when gross < 0 then ' undone' end),
    '{Order cancelled,No longer due from the marketplace}', gross, tax, commission);
  return null;
end $$;
create trigger post_cancellation after update on marketplace_order_splits for each row
  when ('cancelled' in (old.status, new.status)) execute function app.post_split_cancellation();

/**
 * Takes everything that is due up to the end of the period, one payout for each merchant and currency. The start only
 * labels the payouts. What a merchant owes (a negative payout that is still open) comes off the new sales; where these
 * don't cover it, also off the payouts that are not transferred yet, which become part of the new one.
 */
create function app.run_payout_cycle(since timestamptz, until timestamptz) returns setof marketplace_payouts
language plpgsql set search_path = public as $$
declare
  ends timestamptz := least(until, now());
  starts timestamptz;
begin
  perform pg_advisory_xact_lock(hashtext('payout cycle'));
  select least(ends, coalesce(since, max(period_end), ends - interval '30 days')) into starts
  from marketplace_payouts where payout_method is distinct from 'adjustment';
  -- A transfer that is being noted at this moment is waited for, and then no longer open.
  perform from marketplace_payouts where status in ('pending', 'failed') order by id for update;

  return query
  with queue_rows as (delete from app.payout_queue where due_at <= ends returning *),
  open as (
    select merchant_store_id as store_id, currency, id, net_payout, created_at,
      case when payout_method = 'adjustment' then notes
        else format(case when net_payout < 0 then 'Owed since %s' else 'Payout of %s, not transferred yet' end,
          to_char(period_end at time zone app.store_time_zone(merchant_store_id), 'FMDD Mon YYYY')) end as label
    from marketplace_payouts where status in ('pending', 'failed')),
  balance as (
    select store_id, currency, gen_random_uuid() as payout_id,
      coalesce(sum(amount) filter (where is_new or amount < 0), 0) < 0 as is_owing
    from (
      select store_id, currency, gross - commission as amount, true as is_new from queue_rows
      union all select store_id, currency, net_payout, false from open) balances
    group by store_id, currency having bool_or(is_new) or min(amount) < 0 and max(amount) > 0),
  included_payouts as (
    select o.*, b.payout_id from open o join balance b using (store_id, currency) where o.net_payout < 0 or b.is_owing),
  entries as (
    select store_id, currency, 1 as place, min(due_at) as since, 'Sales' as label, sum(gross) as amount
    from queue_rows where kind = 'sale' group by store_id, currency
    union all select store_id, currency, 2, null, 'Refunds and cancellations', sum(gross)
    from queue_rows where kind = 'correction' group by store_id, currency
    union all select store_id, currency, 3, null, 'Commission', -sum(commission)
    from queue_rows where kind <> 'penalty' group by store_id, currency
    union all select store_id, currency, 4, due_at, coalesce(note, 'Penalty'), -commission
    from queue_rows where kind = 'penalty'
    union all select store_id, currency, 5, created_at, label, net_payout from included_payouts),
  new_payouts as (
    insert into marketplace_payouts (id, merchant_store_id, currency, status, period_start, period_end, gross_sales,
      commission_deducted, net_payout, lines)
    select b.payout_id, store_id, currency, case when sum(amount) = 0 then 'settled' else 'pending' end,
      least(starts, min(e.since) filter (where place = 1)), ends,
      coalesce(sum(amount) filter (where place < 3), 0), coalesce(-sum(amount) filter (where place = 3), 0), sum(amount),
      jsonb_agg(jsonb_build_object('label', label, 'amount', amount) order by place, e.since) filter (where amount <> 0)
    from entries e join balance b using (store_id, currency)
    group by b.payout_id, store_id, currency
    having bool_or(place > 3) or sum(amount) filter (where place < 3) <> 0 or sum(amount) filter (where place = 3) <> 0
    returning *),
  settled_payouts as (
    update marketplace_payouts p set status = 'settled', settled_in = i.payout_id from included_payouts i where p.id = i.id)
  select * from new_payouts;
  perform app.audit_operator('RUN_PAYOUT_CYCLE', 'marketplace_payouts', null,
    jsonb_build_object('period_start', starts, 'period_end', ends));
end $$;

create function reconcile_marketplace_payouts(
  p_period_start timestamptz default null, p_period_end timestamptz default null
) returns setof marketplace_payouts language plpgsql security definer set search_path = public as $$
begin
  perform app.require_operator('money_movement');
  return query select * from app.run_payout_cycle(p_period_start, p_period_end);
end $$;
select app.callable('reconcile_marketplace_payouts');

create view app.merchant_payouts as
select p.*, s.store_name as merchant_name from marketplace_payouts p join stores s on s.id = p.merchant_store_id;

/** The status 'due' stands for what is still to be transferred, bounced payouts included, as the dashboard counts them. */
create function list_marketplace_payouts(p_from integer, p_to integer, p_status text default null, p_search text default null)
returns jsonb language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('money_movement');
  return app.newest_page('app.merchant_payouts', jsonb_strip_nulls(jsonb_build_object('status', nullif(p_status, 'due'))),
    p_from, p_to, '{merchant_name,currency,status}', p_search,
    case when p_status = 'due' then 'status in (''pending'', ''failed'') and net_payout > 0' else 'true' end);
end $$;
select app.callable('list_marketplace_payouts');
comment on function list_marketplace_payouts is $${{
  total: number; rows: (Database['public']['Tables']['marketplace_payouts']['Row'] & { merchant_name: string })[]
}}$$;

/** What a seller sold in a payout's period, under the numbers that the seller and the shopper know. */
create function marketplace_payout_splits(p_merchant_store_id uuid, p_from timestamptz, p_to timestamptz) returns table (
  id uuid, order_number text, gross_amount numeric, commission_amount numeric, net_amount numeric, status text,
  currency text, created_at timestamptz
) language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('money_movement');
  return query
  select s.id, o.order_number, s.gross_amount, s.commission_amount, s.net_amount, s.status, app.split_currency(s), s.created_at
  from marketplace_order_splits s left join online_orders o on o.id = s.order_id
  where s.merchant_store_id = p_merchant_store_id and s.created_at between p_from and p_to
  order by s.created_at desc limit 10000;
end $$;
select app.callable('marketplace_payout_splits');
comment on function marketplace_payout_splits is '{{
  id: string; order_number: string | null; gross_amount: number; commission_amount: number; net_amount: number
  status: string; currency: string; created_at: string
}[]}';

/** Adjustments and penalties stay out of the commission account, unless the merchant has closed the one for sundries. */
create function app.sundries_account(store uuid) returns text language sql stable set search_path = public as $$
  select case when exists (select from chart_of_accounts where store_id = store and account_code = '6010' and is_active)
    then '6010' else '6017' end
$$;

/**
 * Nothing converts currencies: the books hold what the marketplace owes as a number, which keeps its worth there when the
 * store changes its currency. A payout in one that no sale was made in stays out of them.
 */
create function app.post_payout(payout marketplace_payouts, description text, debit text[], credit text[])
returns void language plpgsql set search_path = public as $$
declare
  store uuid := payout.merchant_store_id;
begin
  if payout.currency <> app.payout_currency(store) then return; end if;
  perform app.provision_accounts(store)
  where not exists (select from chart_of_accounts where store_id = store and account_code = '1105');
  perform app.post_transfer(store, 'MARKETPLACE_PAYOUT', payout.id, 'MKT-PAY', 'payout', description,
    payout.net_payout, debit, credit);
end $$;

/**
 * `p_id` is the idempotency key, and `p_seen` how many adjustments of the merchant the caller saw: a colleague may have
 * recorded the same one since.
 */
create function marketplace_payout_adjust(
  p_id uuid, p_merchant_store_id uuid, p_net_payout numeric, p_reason text, p_currency text default 'USD',
  p_seen integer default null
) returns marketplace_payouts language plpgsql security definer set search_path = public as $$
declare
  payout marketplace_payouts;
begin
  perform app.require_operator('money_movement');
  if not exists (select from stores where id = p_merchant_store_id) then
    raise exception 'No merchant has this ID.' using errcode = 'P0002';
  elsif p_currency is distinct from app.payout_currency(p_merchant_store_id) then
    raise exception 'This merchant is paid in %, so an adjustment is too.', app.payout_currency(p_merchant_store_id);
  elsif coalesce(trim(p_reason), '') = '' then
    raise exception 'An adjustment needs a reason.';
  elsif not abs(p_net_payout) < 1e12 then
    raise exception 'The amount is too large.';
  end if;
  perform pg_advisory_xact_lock(hashtext('payout cycle'));
  insert into marketplace_payouts (
    id, merchant_store_id, period_start, period_end, net_payout, currency, payout_method, notes, lines)
  values (p_id, p_merchant_store_id, now(), now(), round(p_net_payout, 2), p_currency, 'adjustment', p_reason,
    jsonb_build_array(jsonb_build_object('label', p_reason, 'amount', round(p_net_payout, 2))))
  on conflict (id) do nothing returning * into payout;
  if not found then
    select * into payout from marketplace_payouts where id = p_id
      and (merchant_store_id, net_payout, currency) = (p_merchant_store_id, round(p_net_payout, 2), p_currency);
    if not found then raise exception 'This adjustment was already recorded, with other figures.'; end if;
    return payout;
  end if;
  if p_seen < (select count(*) from marketplace_payouts
    where merchant_store_id = p_merchant_store_id and payout_method = 'adjustment' and id <> p_id) then
    raise exception 'Somebody else has recorded an adjustment for this merchant meanwhile. Make sure that yours is another one.';
  end if;
  perform app.post_payout(payout, 'Marketplace adjustment: ' || p_reason,
    '{1105,Due from the marketplace}', array[app.sundries_account(p_merchant_store_id), 'Marketplace adjustment']);
  perform app.audit_operator('CREATE_PAYOUT_ADJUSTMENT', 'marketplace_payouts', payout.id::text, jsonb_build_object(
    'merchant_store_id', p_merchant_store_id, 'net_payout', payout.net_payout, 'currency', p_currency,
    'reason', p_reason));
  return payout;
end $$;
select app.callable('marketplace_payout_adjust');

create function app.lock_payout(payout_key uuid) returns marketplace_payouts language plpgsql set search_path = public as $$
declare
  payout marketplace_payouts;
begin
  select * into payout from marketplace_payouts where id = payout_key for update;
  if not found then raise exception 'Payout not found' using errcode = 'P0002'; end if;
  return payout;
end $$;

/**
 * A payout was transferred although a cycle, which a colleague may have run meanwhile, has made it part of a later one. That
 * is then less by as much; where it was transferred as well, the merchant owes the difference.
 */
create function app.take_out_of_later(payout marketplace_payouts) returns void
language plpgsql set search_path = public as $$
declare
  later marketplace_payouts := payout;
  line constant jsonb := jsonb_build_object('amount', -payout.net_payout, 'label', format('Payout of %s, transferred on its own',
    to_char(payout.period_end at time zone app.store_time_zone(payout.merchant_store_id), 'FMDD Mon YYYY')));
begin
  while later.settled_in is not null loop
    select * into later from marketplace_payouts where id = later.settled_in for update;
  end loop;
  if later.status in ('pending', 'failed') then
    update marketplace_payouts set net_payout = net_payout - payout.net_payout, lines = lines || line,
      status = case when net_payout = payout.net_payout then 'settled' else status end
    where id = later.id;
  else
    insert into marketplace_payouts (merchant_store_id, currency, period_start, period_end, net_payout, lines)
    values (payout.merchant_store_id, payout.currency, now(), now(), -payout.net_payout, jsonb_build_array(line));
  end if;
end $$;

/** `transferred` is what the caller saw as the payout's amount, and so has sent. */
create function app.mark_payout_paid(payout_key uuid, reference text, transferred numeric default null) returns void
language plpgsql set search_path = public as $$
declare
  payout marketplace_payouts;
  payer uuid;
  beyond numeric;
begin
  if coalesce(trim(reference), '') = '' then raise exception 'A payment reference is required.'; end if;
  payout := app.lock_payout(payout_key);
  if payout.status = 'paid' then
    select actor_user_id into payer from super_admin_audit
    where action = 'MARK_PAYOUT_PAID' and target_id = payout.id::text order by created_at desc limit 1;
    -- Repeating the request changes nothing. A colleague may have sent the money too, and named the transfer alike.
    if payout.payout_reference = reference and coalesce(payer, app.user_id()) is not distinct from app.user_id() then return; end if;
    raise exception 'This payout was already marked paid, under the reference %. If you sent the money too, record it as an adjustment, mark that paid, and then record it as a negative adjustment.',
      payout.payout_reference;
  -- A repeat of the request that noted the first transfer must not count as a second one.
  elsif payout.payout_reference = reference then
    raise exception 'The transfer % has failed. Enter the reference of the new one.', reference;
  end if;
  -- A colleague has meanwhile marked an earlier payout paid on its own, which was a part of this one.
  beyond := transferred - payout.net_payout;
  if payout.settled_in is null and beyond > 0 then
    insert into marketplace_payouts (merchant_store_id, currency, period_start, period_end, net_payout, lines)
    values (payout.merchant_store_id, payout.currency, now(), now(), -beyond,
      jsonb_build_array(jsonb_build_object('label', 'Transferred twice', 'amount', -beyond)));
    update marketplace_payouts set status = 'pending', net_payout = transferred,
      lines = lines || jsonb_build_object('label', 'Transferred twice', 'amount', beyond)
    where id = payout.id returning * into payout;
  end if;
  if payout.settled_in is not null and payout.net_payout > 0 then
    perform app.take_out_of_later(payout);
  elsif payout.status = 'settled' then
    raise exception 'This payout is part of a later one. Mark that one paid instead.';
  end if;
  update marketplace_payouts set status = 'paid', paid_at = now(), payout_reference = reference, settled_in = null
  where id = payout.id;
  perform app.post_payout(payout, 'Marketplace payout ' || reference,
    '{1002,Payout received}', '{1105,Paid out by the marketplace}');
  perform app.audit_operator('MARK_PAYOUT_PAID', 'marketplace_payouts', payout.id::text,
    jsonb_build_object('reference', reference));
end $$;

create function marketplace_payout_mark_paid(p_payout_id uuid, p_reference text, p_transferred numeric default null)
returns void language plpgsql security definer set search_path = public as $$
begin
  perform app.require_operator('money_movement');
  perform app.mark_payout_paid(p_payout_id, p_reference, p_transferred);
end $$;
select app.callable('marketplace_payout_mark_paid');

/**
 * The transfer bounced, or was never made: the money is due again, and the seller's books no longer hold it. The
 * reference says which one it was, since a colleague may have sent another in its place.
 */
create function marketplace_payout_mark_failed(p_payout_id uuid, p_reason text, p_reference text default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  payout marketplace_payouts;
begin
  perform app.require_operator('money_movement');
  if coalesce(trim(p_reason), '') = '' then raise exception 'A reason is required.'; end if;
  payout := app.lock_payout(p_payout_id);
  if payout.status = 'failed' then return; end if;
  if payout.status <> 'paid' then raise exception 'Only a payout that was marked paid can bounce.'; end if;
  if payout.payout_reference <> p_reference then
    raise exception 'The transfer % was marked failed before, and % has taken its place.', p_reference, payout.payout_reference;
  end if;
  update marketplace_payouts set status = 'failed', paid_at = null, failure_reason = trim(p_reason) where id = payout.id;
  perform app.post_payout(payout, 'Failed marketplace payout ' || payout.payout_reference,
    '{1105,Due from the marketplace again}', '{1002,Payout not received}');
  perform app.audit_operator('MARK_PAYOUT_FAILED', 'marketplace_payouts', payout.id::text,
    jsonb_build_object('reference', payout.payout_reference, 'reason', trim(p_reason)));
end $$;
select app.callable('marketplace_payout_mark_failed');

/** The shopper has chosen a time for the order that is still to come. */
create function app.is_for_later(o online_orders) returns boolean language sql stable set search_path = public as $$
  select exists (select from app.shop_checkouts c where c.group_id = o.marketplace_order_group_id
    and (c.request ->> 'scheduled_for')::timestamp at time zone app.store_time_zone(o.store_id) >= app.now())
$$;

/**
 * Where the seller takes money: the bank accounts that their invoices name, and their account with the processor. With it
 * come what they are owed in all by now, since orders may have been refunded after the cycle, which orders they have
 * left unshipped, and why their store is closed, if it is: whoever pays them may not have heard of it.
 */
create function marketplace_payout_destination(p_merchant_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('money_movement');
  return (select jsonb_build_object('store_name', s.store_name,
      'is_suspended', m.is_suspended, 'suspended_for', case when m.is_suspended then (app.last_closure(s.id)).reason end,
      'due', (select coalesce(jsonb_object_agg(currency, amount), '{}') from app.due_to_seller(s.id)),
      'unshipped', (select jsonb_build_object('orders', count(*), 'amount', coalesce(sum(o.total_amount), 0), 'currency', s.currency,
          'late', count(*) filter (where o.created_at < app.now() - interval '8 days' and not app.is_for_later(o)))
        from online_orders o where o.store_id = s.id and o.environment = 'production'
        and s.fulfillment_mode is distinct from 'operator' and o.marketplace_order_group_id is not null
        and app.is_paid(o.payment_status, o.paid_at) and o.order_status in ('pending', 'confirmed', 'processing')),
      'connected_account', case when s.stripe_connect_payouts_enabled then s.stripe_connect_account_id end,
      'bank_accounts', (select coalesce(jsonb_agg(jsonb_build_object('name', b.method_name, 'details', b.account_details,
          'changed_by', change.actor_email, 'changed_at', change.occurred_at) order by b.display_order, b.id), '[]')
        from invoice_payment_settings b
        -- Only the owner decides where payouts go, but others may change what is printed on invoices.
        left join lateral (select * from audit_log where store_id = s.id and entity_type = 'invoice_payment_settings'
            and entity_id = b.id::text and changed - 'display_order' is distinct from '{}' and actor_id <> s.owner_id
            -- An edit by the owner since then doesn't show that they know of this one. Nor does a payout that was marked
            -- paid since: its transfer may have come before the change.
            and occurred_at > coalesce((select max(created_at) from marketplace_payouts
              where merchant_store_id = s.id and status = 'paid'), '-infinity')
          order by occurred_at desc limit 1) change on true
        where b.store_id = s.id and b.is_active and b.method_type = 'bank_transfer'))
    from stores s join app.merchant_stores m on m.id = s.id where s.id = p_merchant_store_id);
end $$;
select app.callable('marketplace_payout_destination');
comment on function marketplace_payout_destination is '{{
  store_name: string; connected_account: string | null; is_suspended: boolean; suspended_for: string | null
  due: { [currency: string]: number }; unshipped: { orders: number; amount: number; currency: string; late: number }
  bank_accounts: {
    name: string; details: { [field: string]: unknown }; changed_by: string | null; changed_at: string | null
  }[]
}}';

/** Sends the seller the statement of a new payout, and word of its transfer. */
create function app.mail_payout() returns trigger language plpgsql security definer set search_path = public as $$
declare
  contact record := app.merchant_contact(new.merchant_store_id);
  total text := app.money_text_in(new.merchant_store_id, new.currency, abs(new.net_payout));
  -- Nobody can open its pages, so the seller answers the mail instead.
  is_closed constant boolean := (select is_suspended from app.merchant_stores where id = new.merchant_store_id);
  lacks_account constant boolean := new.status = 'pending' and new.net_payout > 0
    and not exists (select from invoice_payment_settings
      where store_id = new.merchant_store_id and is_active and method_type = 'bank_transfer')
    and not exists (select from stores where id = new.merchant_store_id and stripe_connect_payouts_enabled);
begin
  perform app.queue_mail(jsonb_build_object('to', contact.email,
    'subject', case
      when new.status = 'failed' and new.net_payout > 0 then format('The payout of %s to %s has failed', total, contact.store_name)
      when new.status = 'paid' and new.net_payout < 0 then format('%s has paid the marketplace %s', contact.store_name, total)
      when new.status = 'paid' then format('%s is on its way to %s', total, contact.store_name)
      when new.net_payout < 0 then format('%s owes the marketplace %s', contact.store_name, total)
      else format('Payout statement for %s: %s', contact.store_name, total) end,
    'text', array['Hello' || coalesce(' ' || contact.name, '') || ',']
      || case when new.status in ('pending', 'settled') then array[(
        select string_agg(format('%s: %s', rtrim(line ->> 'label', '.'),
          app.money_text_in(new.merchant_store_id, new.currency, (line ->> 'amount')::numeric)) || E'\n', '' order by position)
        from jsonb_array_elements(new.lines) with ordinality as lines (line, position))
        || 'Total: ' || app.money_text_in(new.merchant_store_id, new.currency, new.net_payout)] else '{}' end
      || case
        when new.status = 'failed' and new.net_payout < 0 then format(
          'Your payment %s has not reached the marketplace: %s. You still owe this. %s', new.payout_reference,
          rtrim(new.failure_reason, '.'), case when is_closed then 'Please reply to this mail to pay it.'
            else 'It comes off your next payout.' end)
        when new.status = 'failed' then format('The transfer %s has not reached you: %s. The marketplace still owes '
          'you this. If the bank account that you gave is the reason, please %s.', new.payout_reference, rtrim(new.failure_reason, '.'),
          case when is_closed then 'reply to this mail with the right one' else 'correct it' end)
        when new.status = 'paid' then 'Payment reference: ' || new.payout_reference
        when new.net_payout < 0 and is_closed then 'Your store is closed, so perhaps no payout covers this. Please reply to this mail to pay it.'
        when new.net_payout < 0 then 'The total comes off your next payout.'
        when new.net_payout = 0 then 'Nothing is left to pay out.'
        when lacks_account then 'The marketplace doesn’t know yet where to transfer the total to. Please ' || case
          when is_closed then 'reply to this mail with your bank account.'
          else 'add your bank account to the payment instructions of your invoices.' end
        else 'The marketplace will transfer the total to you.' end,
    'replyTo', case when is_closed then 'support' end,
    'button', case
      when is_closed then null
      when lacks_account or new.status = 'failed' and new.net_payout > 0 then jsonb_build_object(
        'label', case when lacks_account then 'Add' else 'Check' end || ' your bank account',
        'url', '/collections?tab=invoice-settings&section=payment-instructions')
      else jsonb_build_object('label', 'See your earnings', 'url', '/settings/earnings') end),
    -- In an agency's name, the reply would go to the agency, not to the operator.
    store => case when not is_closed then new.merchant_store_id end);
  return null;
end $$;
create trigger mail_new after insert on marketplace_payouts for each row execute function app.mail_payout();
create trigger mail_transfer after update of status on marketplace_payouts for each row
  when (new.status in ('paid', 'failed') and new.status <> old.status) execute function app.mail_payout();

-- == refunds ==

/** What shoppers are owed through the platform's own account, which took their payments. */
create view app.marketplace_refunds as
select r.id, s.store_name, o.order_number, r.amount, r.reference, r.created_at, r.sent_at
from refunds r left join returns back on back.id = r.return_id
join online_orders o on o.id = coalesce(r.online_order_id, back.online_order_id) join stores s on s.id = r.store_id
where r.by_platform and r.environment = 'production';

/** The longest waiting first; `waiting` is how many there are. */
create function marketplace_refunds_to_send() returns table (
  id uuid, store_name text, order_number text, amount numeric, reference text, created_at timestamptz, waiting integer
) language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('money_movement');
  return query
  select r.id, r.store_name, r.order_number, r.amount, r.reference, r.created_at, count(*) over ()::integer
  from app.marketplace_refunds r where r.sent_at is null order by r.created_at, r.id limit 50;
end $$;
select app.callable('marketplace_refunds_to_send');
comment on function marketplace_refunds_to_send is '{{
  id: string; store_name: string; order_number: string; amount: number; reference: string | null; created_at: string; waiting: number
}[]}';

/** The operator notes that the money has gone back to the shopper, which the seller then reads too. */
create function marketplace_refund_mark_sent(p_refund_id uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  refund app.marketplace_refunds;
begin
  perform app.require_operator('money_movement');
  select * into refund from app.marketplace_refunds where id = p_refund_id;
  if refund.id is null then
    raise exception 'The store has taken this refund back meanwhile, and its order counts as paid again. If you have sent the money, ask the store to mark the order as refunded again, and then note it here.'
      using errcode = 'P0002';
  end if;
  perform app.note_refund_sent(p_refund_id, true);
  if refund.sent_at is not null then return; end if;
  perform app.audit_operator('MARK_REFUND_SENT', 'refunds', p_refund_id::text,
    jsonb_build_object('order', refund.order_number, 'amount', refund.amount, 'reference', refund.reference));
end $$;
select app.callable('marketplace_refund_mark_sent');

-- == earnings ==

/** What the marketplace owes a seller in all: what no cycle has taken yet, and the payouts that are not transferred. */
create function app.due_to_seller(store uuid) returns table (currency text, amount numeric)
language sql stable set search_path = public as $$
  select open_amounts.currency, sum(open_amounts.amount) from (
    select q.currency, q.gross - q.commission as amount from app.payout_queue q where q.store_id = store
    union all
    select p.currency, p.net_payout from marketplace_payouts p
    where p.merchant_store_id = store and p.status in ('pending', 'failed')) open_amounts
  group by 1
$$;

/** The seller's figures for the current month of their own time zone, and what is due to them in all. */
create function get_marketplace_earnings(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  month timestamptz;
  paid_in constant text := app.payout_currency(p_store_id);
  deductions numeric;
begin
  perform app.require(p_store_id, 'view_accounting');
  month := date_trunc('month', app.now(), app.store_time_zone(p_store_id));
  select coalesce(sum(amount), 0) into deductions from (
    select net_payout as amount from marketplace_payouts
    where merchant_store_id = p_store_id and payout_method = 'adjustment' and currency = paid_in and created_at >= month
    union all
    select l.debit_amount - l.credit_amount from journal_entries e
    join journal_entry_lines l on l.journal_entry_id = e.id
    join chart_of_accounts a on a.id = l.account_id and a.account_code = '1105'
    where e.store_id = p_store_id and e.reference_type = 'MARKETPLACE_PENALTY'
      and e.entry_date >= (month at time zone app.store_time_zone(p_store_id))::date) changes;
  return (
    select jsonb_build_object('period_start', month, 'currency', paid_in,
      'gmv', coalesce(sum(w.gross), 0), 'commission_paid', coalesce(sum(w.commission), 0),
      'adjustments', deductions, 'net_payout', coalesce(sum(w.gross - w.commission), 0) + deductions,
      'balance', coalesce((select amount from app.due_to_seller(p_store_id) where currency = paid_in), 0),
      'next_payout_date', (select min(period_end) from marketplace_payouts
        where merchant_store_id = p_store_id and status = 'pending' and net_payout > 0),
      'latest_payout', (select to_jsonb(latest) from (
        select status, net_payout, currency, period_start, period_end, paid_at, created_at, lines, payout_reference,
          case when status = 'failed' then failure_reason end as failure_reason
        from marketplace_payouts
        where merchant_store_id = p_store_id and settled_in is null order by created_at desc limit 1) latest))
    from marketplace_order_splits s, app.split_worth(s) w
    where s.merchant_store_id = p_store_id and s.created_at >= month);
end $$;
select app.callable('get_marketplace_earnings');
comment on function get_marketplace_earnings is '{{
  period_start: string; currency: string; gmv: number; commission_paid: number; adjustments: number; net_payout: number
  balance: number; next_payout_date: string | null
  latest_payout: {
    status: string; net_payout: number; currency: string; period_start: string; period_end: string
    paid_at: string | null; created_at: string; lines: { label: string; amount: number }[]
    payout_reference: string | null; failure_reason: string | null
  } | null
}}';

-- == orders ==

/** The currency that the storefront charged for an order, else that of its store. */
create function app.order_currency(o online_orders) returns text language sql stable set search_path = public as $$
  select coalesce((select currency from marketplace_order_groups where id = o.marketplace_order_group_id),
    (select c.currency from app.checkout_orders l join app.shop_checkouts c on c.id = l.checkout_id where l.order_id = o.id),
    app.books_currency(o.store_id)) where o.id is not null
$$;

/** What it takes to ship an order, to refund it or to decide a dispute over it. No row for any other order. */
create function marketplace_order_details(p_order_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('money_movement');
  return (
    select jsonb_build_object('order_number', o.order_number, 'merchant_name', s.store_name, 'created_at', o.created_at,
      'customer_name', o.customer_name, 'customer_email', o.customer_email, 'customer_phone', o.customer_phone,
      'fulfillment_method', o.fulfillment_method, 'shipping_address', o.shipping_address,
      'estimated_delivery', o.estimated_delivery, 'notes', o.notes, 'total_amount', o.total_amount,
      'currency', app.order_currency(o), 'payment_status', o.payment_status, 'payment_reference', o.payment_reference,
      'items', (select coalesce(jsonb_agg(jsonb_build_object('id', i.id, 'product_name', i.product_name,
          'variant_name', v.name, 'sku', i.product_sku, 'quantity', i.quantity, 'total_price', i.total_price)
          order by i.created_at, i.id), '[]')
        from online_order_items i left join product_variants v on v.id = i.variant_id where i.order_id = o.id))
    from online_orders o join stores s on s.id = o.store_id
    where o.id = p_order_id and (o.marketplace_order_group_id is not null or s.fulfillment_mode = 'operator'
      or exists (select from marketplace_disputes where order_id = o.id)));
end $$;
select app.callable('marketplace_order_details');
comment on function marketplace_order_details is '{{
  order_number: string; merchant_name: string; created_at: string; customer_name: string | null
  customer_email: string | null; customer_phone: string | null; fulfillment_method: string | null
  shipping_address: Json; estimated_delivery: string | null; notes: string | null; total_amount: number; currency: string
  payment_status: string | null; payment_reference: string | null
  items: {
    id: string; product_name: string; variant_name: string | null; sku: string | null; quantity: number; total_price: number
  }[]
} | null}';

-- == fulfillment ==

/** A storefront checkout counts once it is paid. */
create view app.operator_fulfilled_orders as
select o.id, o.order_number, s.store_name, o.customer_name, o.total_amount, app.order_currency(o) as currency,
  o.tracking_number, o.created_at, coalesce(o.order_status, 'pending') as order_status,
  o.payment_status is not distinct from 'refunded' as is_refunded,
  o.payment_status is not distinct from 'partially_refunded' as is_partly_refunded,
  o.fulfillment_method is not distinct from 'pickup' as is_pickup,
  coalesce(o.shipping_amount - coalesce(o.small_order_fee, 0), 0) as delivery_fee
from online_orders o join stores s on s.id = o.store_id
where s.fulfillment_mode = 'operator' and o.environment = 'production' and not exists (
  select from app.checkout_orders l join app.shop_checkouts c on c.id = l.checkout_id
  where l.order_id = o.id and c.status <> 'paid');

/** Open orders oldest first, finished ones newest first. */
create function marketplace_operator_fulfillment_queue(p_status text default null) returns table (
  order_id uuid, order_number text, merchant_name text, customer_name text, total_amount numeric, currency text,
  order_status text, tracking_number text, is_refunded boolean, is_partly_refunded boolean,
  is_pickup boolean, delivery_fee numeric
) language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('money_movement');
  return query
  select o.id, o.order_number, o.store_name, o.customer_name, o.total_amount, o.currency, o.order_status,
    o.tracking_number, o.is_refunded, o.is_partly_refunded, o.is_pickup, o.delivery_fee
  from app.operator_fulfilled_orders o where p_status is null or o.order_status = p_status
  order by case when o.order_status not in ('delivered', 'cancelled') then o.created_at end, o.created_at desc, o.id;
end $$;
select app.callable('marketplace_operator_fulfillment_queue');
comment on function marketplace_operator_fulfillment_queue is '{{
  order_id: string; order_number: string; merchant_name: string; customer_name: string | null; total_amount: number
  currency: string; order_status: string; tracking_number: string | null; is_refunded: boolean
  is_partly_refunded: boolean; is_pickup: boolean; delivery_fee: number
}[]}';

/** How many orders wait in each status that has a next step. */
create function marketplace_operator_fulfillment_counts() returns table (order_status text, orders integer)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('money_movement');
  return query
  select o.order_status, count(*)::integer from app.operator_fulfilled_orders o
  where o.order_status not in ('delivered', 'cancelled') group by 1;
end $$;
select app.callable('marketplace_operator_fulfillment_counts');

create function marketplace_operator_fulfill_transition(
  p_order_id uuid, p_action text, p_tracking_number text default null, p_carrier text default null
) returns text language plpgsql security definer set search_path = public as $$
declare
  was text;
  target text;
begin
  perform app.require_operator('money_movement');
  perform from online_orders where id = p_order_id for no key update;
  select order_status into was from app.operator_fulfilled_orders where id = p_order_id;
  if not found then raise exception 'The marketplace does not fulfil this order.' using errcode = 'P0002'; end if;
  target := case
    when p_action = 'accept' and was in ('pending', 'confirmed') then 'processing'
    when p_action = 'ship' and was in ('pending', 'confirmed', 'processing') then 'shipped'
    when p_action = 'cancel' and was in ('pending', 'confirmed', 'processing') then 'cancelled'
    when p_action = 'deliver' and was = 'shipped' then 'delivered' end;
  if target is null then raise exception 'Cannot % an order that is %.', p_action, was; end if;
  -- The page may show the queue from before the refund.
  if target in ('processing', 'shipped') and exists (
    select from online_orders where id = p_order_id and payment_status = 'refunded') then
    raise exception 'This order was refunded. Cancel it instead.';
  end if;

  -- Before the move, whose mail names them.
  update online_orders set tracking_number = coalesce(p_tracking_number, tracking_number),
    carrier = coalesce(p_carrier, carrier)
  where id = p_order_id and target = 'shipped';
  perform app.move_order(p_order_id, target);
  perform app.audit_operator('OPERATOR_FULFILL_' || upper(p_action), 'online_orders', p_order_id::text,
    jsonb_strip_nulls(jsonb_build_object('trackingNumber', p_tracking_number, 'carrier', p_carrier)));
  return target;
end $$;
select app.callable('marketplace_operator_fulfill_transition');

-- == disputes ==

create function app.lock_open_dispute(dispute_key uuid) returns marketplace_disputes
language plpgsql set search_path = public as $$
declare
  dispute marketplace_disputes;
begin
  select * into dispute from marketplace_disputes where id = dispute_key for update;
  if not found then raise exception 'Dispute not found' using errcode = 'P0002'; end if;
  if dispute.status in ('resolved', 'rejected', 'cancelled') then raise exception 'This dispute is closed.'; end if;
  return dispute;
end $$;

/** The newest first, each with who is at odds over what. */
create function list_marketplace_disputes(p_status text default null) returns table (
  id uuid, order_id uuid, sourcing_escrow_id uuid, reason text, description text, status text, resolution text,
  resolution_amount numeric, created_at timestamptz, order_number text, merchant_name text, buyer_name text, total numeric,
  currency text
) language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('money_movement');
  return query
  select d.id, d.order_id, d.sourcing_escrow_id, d.reason, d.description, d.status, d.resolution, d.resolution_amount,
    d.created_at, coalesce(o.order_number, r.listing_title), coalesce(s.store_name, supplier.display_name),
    coalesce(o.customer_name, buyer.store_name), coalesce(o.total_amount, e.gross_amount),
    coalesce(e.currency, app.order_currency(o))
  from marketplace_disputes d
  left join online_orders o on o.id = d.order_id left join stores s on s.id = o.store_id
  left join sourcing_escrows e on e.id = d.sourcing_escrow_id left join stores buyer on buyer.id = e.buyer_store_id
  left join sourcing_quotes q on q.id = e.quote_id left join sourcing_rfqs r on r.id = q.rfq_id
  left join sourcing_listings l on l.id = r.listing_id left join sourcing_suppliers supplier on supplier.id = l.supplier_id
  where d.environment = 'production' and (p_status is null or d.status = p_status) order by d.created_at desc, d.id;
end $$;
select app.callable('list_marketplace_disputes');
comment on function list_marketplace_disputes is $${{
  id: string; order_id: string | null; sourcing_escrow_id: string | null; reason: string; description: string | null
  status: 'open' | 'under_review' | 'awaiting_buyer' | 'awaiting_seller' | 'resolved' | 'rejected' | 'cancelled'
  resolution: 'refund' | 'store_credit' | 'penalty' | 'release_to_seller' | null; resolution_amount: number | null
  created_at: string; order_number: string | null; merchant_name: string | null; buyer_name: string | null
  total: number | null; currency: string | null
}[]}$$;

/** Mails the seller of a disputed order. An escrow's parties are told by `sourcing-escrow`. */
create function app.tell_disputed_seller(dispute marketplace_disputes, notice text, note text) returns void
language sql set search_path = public as $$
  select app.notify_merchant(store_id, notice, jsonb_build_object('order_id', id, 'note', concat_ws(E'\n',
    'Order: ' || order_number,
    'Total: ' || app.money_text_in(store_id, app.order_currency(online_orders), total_amount), 'Buyer: ' || nullif(trim(customer_name), ''),
    note)))
  from online_orders where id = dispute.order_id
$$;

create function marketplace_dispute_set_status(p_dispute_id uuid, p_status text) returns void
language plpgsql security definer set search_path = public as $$
declare
  dispute marketplace_disputes;
begin
  perform app.require_operator('money_movement');
  dispute := app.lock_open_dispute(p_dispute_id);
  if p_status not in ('under_review', 'awaiting_buyer', 'awaiting_seller') then
    raise exception 'A dispute is closed by a remedy.';
  end if;
  update marketplace_disputes set status = p_status where id = p_dispute_id;
  if p_status = 'awaiting_seller' and dispute.status <> p_status then
    perform app.tell_disputed_seller(dispute, 'dispute_awaiting_seller', 'Reason: ' || concat_ws('. ',
      replace(dispute.reason, '_', ' '), dispute.description));
  elsif p_status = 'awaiting_buyer' and dispute.status <> p_status then
    dispute.status := p_status;
    perform app.tell_disputing_buyer(dispute, o) from online_orders o where o.id = dispute.order_id;
  end if;
  perform app.audit_operator('DISPUTE_SET_STATUS', 'marketplace_disputes', p_dispute_id::text,
    jsonb_build_object('status', p_status));
end $$;
select app.callable('marketplace_dispute_set_status');

/** What the buyer of an order got back without returning goods: by a remedy of disputes, and in partial refunds. */
create function app.awarded(order_key uuid, remedy text) returns numeric
language sql stable set search_path = public as $$
  select coalesce(sum(amount), 0) from (
    select resolution_amount as amount from marketplace_disputes
    where order_id = order_key and status = 'resolved' and resolution = remedy
    union all
    select amount from refunds where online_order_id = order_key and is_partial and remedy = 'refund') awards
$$;

/** Refuses returns of an order that with `coming` would give back more than was paid: part of it went back by other ways. */
create function app.require_left_of_order(order_key uuid, coming numeric default 0) returns void
language plpgsql stable set search_path = public as $$
declare
  awarded_amount numeric := app.awarded(order_key, 'refund') + app.awarded(order_key, 'store_credit');
  o online_orders := (select paid_order from online_orders paid_order where id = order_key);
begin
  if awarded_amount > 0 and o.total_amount < awarded_amount + coming + coalesce((
      select sum(app.given_back(r)) from returns r where online_order_id = order_key and status = 'processed'), 0) then
    raise exception 'The customer already got % of this order back, so this return exceeds what is left. If that was for these items, reject them and count them in under Inventory. To give back all of the rest, mark the order as refunded instead.',
      app.money_text(o.store_id, awarded_amount);
  end if;
end $$;

create function app.refuse_return_beyond_dispute() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_left_of_order(new.online_order_id);
  return null;
end $$;
create trigger beyond_dispute after update of status on returns for each row
  when (new.status = 'processed' and new.online_order_id is not null)
  execute function app.refuse_return_beyond_dispute();

/** Gives the buyer part of an order back, out of what the marketplace owes the merchant. */
create function app.compensate_buyer(dispute marketplace_disputes, o online_orders) returns void
language plpgsql set search_path = public as $$
declare
  amount numeric := dispute.resolution_amount;
  -- The goods may have come back before, and all of the tax with them.
  tax numeric := least(round(o.tax_amount * app.goods_share(o, amount), 2), app.tax_left(o.id));
  -- This dispute is counted already.
  remaining numeric := app.left_of_order(o);
begin
  if remaining < 0 or o.payment_status = 'refunded' then
    raise exception 'The amount exceeds what is left of the order.';
  end if;
  update marketplace_disputes set resolution_tax = tax where id = dispute.id;
  perform app.post_less_due(o, 'MARKETPLACE_DISPUTE', dispute.id, 'DSP', 'Dispute over order ' || o.order_number,
    '{Dispute decided for the buyer,Given back to the buyer}', amount, tax);
  perform app.add_order_refund(o, amount);
  -- The mail on the decision names the amount.
  perform set_config('app.order_messages_muted', 'on', true);
  perform app.move_order(o.id, null, case when remaining = 0 then 'refunded' else 'partially_refunded' end);
  perform set_config('app.order_messages_muted', '', true);
  -- Its payment status was this already, so the move told nobody.
  perform app.emit_order(o, 'order.refunded') where remaining > 0 and o.payment_status = 'partially_refunded';
  perform app.settle_split(o.id);
end $$;

/** Asks the buyer for their side, or says what was decided. */
create function app.tell_disputing_buyer(dispute marketplace_disputes, o online_orders) returns void
language sql set search_path = public as $$
  select app.queue_mail(jsonb_build_object('to', o.customer_email, 'replyTo', 'support',
    'subject', format('The dispute over your order %s %s', o.order_number,
      case dispute.status when 'awaiting_buyer' then 'needs your reply' else 'was decided' end),
    'text', jsonb_build_array(concat_ws(' ', 'Hello', nullif(trim(o.customer_name), '')) || ',',
      format('%s sold you order %s. %s', s.store_name, o.order_number, case dispute.status
        when 'awaiting_buyer' then 'There is a dispute over it.' else 'We have decided the dispute over it.' end),
      (select string_agg(format('%s × %s: %s', item ->> 'quantity',
          concat_ws(' – ', item ->> 'name', nullif(item ->> 'variant', 'Default')), item ->> 'amount') || E'\n', '')
        from jsonb_array_elements(app.order_for_mail(o.id) -> 'items') item)
        || 'Total: ' || app.order_amount(o, s, o.total_amount),
      case
        when dispute.status = 'awaiting_buyer' then
          'Please reply to this mail with your side of it, so that we can decide.'
        when dispute.resolution = 'refund' then format('You get %s back, the way you paid.',
          app.order_amount(o, s, dispute.resolution_amount))
        when o.payment_status = 'refunded' then concat(
          case dispute.resolution when 'penalty' then 'The seller pays us a penalty. ' end,
          'Your order has been refunded already, so there is nothing more to give back.')
        when dispute.resolution = 'penalty' then 'The seller pays us a penalty. You get no money back.'
        else 'We found for the seller, so you get no money back.' end)))
  from stores s where s.id = o.store_id
$$;

/** Decides a dispute over an order. One over an escrow needs the payment processor: see `sourcing-escrow`. */
create function marketplace_dispute_resolve(p_dispute_id uuid, p_remedy text, p_amount numeric default null)
returns void language plpgsql security definer set search_path = public as $$
declare
  amount numeric := case when p_remedy <> 'release_to_seller' then round(p_amount, 2) end;
  dispute marketplace_disputes;
  split marketplace_order_splits;
  o online_orders;
begin
  perform app.require_operator('money_movement');
  dispute := app.lock_open_dispute(p_dispute_id);
  if dispute.sourcing_escrow_id is not null then
    raise exception 'This dispute is over an escrow.';
  elsif p_remedy = 'store_credit' then
    raise exception 'No online checkout takes store credit, so the buyer would get nothing. Refund them instead.';
  end if;
  select * into o from online_orders where id = dispute.order_id for no key update;
  select * into split from marketplace_order_splits where order_id = o.id;
  if p_remedy is distinct from 'release_to_seller' then
    if split.id is null then raise exception 'The marketplace holds no payment for this dispute.'; end if;
    if (amount > 0 and amount <= split.gross_amount) is not true then
      raise exception 'The amount must be above 0 and at most the total of the order.';
    end if;
  end if;

  update marketplace_disputes set status = 'resolved', resolution = p_remedy, resolution_amount = amount
  where id = dispute.id returning * into dispute;
  if p_remedy = 'penalty' then
    insert into app.payout_queue (store_id, currency, kind, commission, note, due_at)
    values (o.store_id, app.split_currency(split), 'penalty', amount, 'Penalty on order ' || o.order_number, now());
    perform app.post_transfer(o.store_id, 'MARKETPLACE_PENALTY', o.id, 'MKT-PEN', 'penalty',
      'Penalty on order ' || o.order_number, amount, array[app.sundries_account(o.store_id), 'Marketplace penalty'],
      '{1105,Withheld from the payout}');
  elsif amount is not null then
    perform app.compensate_buyer(dispute, o);
  end if;
  perform app.tell_disputed_seller(dispute, 'dispute_decided', case p_remedy
    when 'penalty' then format('Decision: you pay a penalty of %s, which we take off your next payout',
      app.money_text_in(o.store_id, app.order_currency(o), amount))
    when 'refund' then format('Decision: the buyer gets %s back, out of what we owe you',
      app.money_text_in(o.store_id, app.order_currency(o), amount))
    else case o.payment_status when 'refunded' then 'Decision: for you, but the order has been refunded already'
      else 'Decision: you keep the payment' end end);
  perform app.tell_disputing_buyer(dispute, o);
  perform app.audit_operator('DISPUTE_ADJUDICATE', 'marketplace_disputes', dispute.id::text,
    jsonb_build_object('remedy', p_remedy, 'amount', amount));
end $$;
select app.callable('marketplace_dispute_resolve');
