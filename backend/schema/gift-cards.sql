-- Clients only read `gift_cards`. A card is issued, edited, deleted and restored here, and each change is audited and
-- posted in its own transaction. A draft is no liability yet, and posts nothing.

create table gift_cards (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  deleted_at timestamptz,
  environment text not null default 'production',
  code text not null,
  value numeric not null,
  balance numeric not null,
  status text not null default 'active' check (status in ('active', 'inactive', 'expired', 'draft')),
  type text not null default 'standard' check (type in ('standard', 'loyalty', 'promotional')),
  customer_id uuid,
  issued_to text,
  issued_date date,
  last_used timestamptz,
  expiry_date date,
  minimum_purchase_amount numeric default 0,
  maximum_usage_percentage numeric,
  max_redemptions integer,
  usage_restrictions jsonb,
  created_at timestamptz not null default now(),
  redemption_count integer default 0,
  source_return_id uuid
);
comment on column gift_cards.source_return_id is 'The return whose refund or store credit this card took.';
comment on column gift_cards.usage_restrictions is '{{
  excluded_categories?: string[]
  excluded_products?: string[]
  minimum_items?: number
  time_restrictions?: { allowed_hours?: { start: string; end: string }; allowed_days?: string[] }
}}';

create table gift_card_automation_rules (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  name text not null,
  threshold numeric not null,
  reward numeric not null,
  status text not null default 'active'
);

-- == keys and policies ==

alter table gift_cards add constraint gift_cards_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table gift_cards add constraint gift_cards_customer_id_fkey foreign key (customer_id) references customers (id);
alter table gift_card_automation_rules add constraint gift_card_automation_rules_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table gift_cards add constraint gift_cards_source_return_id_fkey foreign key (source_return_id) references returns (id);

create unique index gift_cards_code_key on gift_cards (store_id, environment, code) where deleted_at is null;
create index on gift_cards (store_id, created_at desc);
create index on gift_cards (customer_id);
create index on gift_cards (source_return_id);
create index on gift_card_automation_rules (store_id, threshold desc);

select app.members('gift_cards', '{view_gift_cards,create_sales}');
select app.members('gift_card_automation_rules', '{}');

-- == procedures ==

select app.emits('gift_cards', 'gift_card.issued', 'insert', '{id,type,value,balance,customer_id,expiry_date}',
  $$new.status <> 'draft'$$);
select app.emits('gift_cards', 'gift_card.issued', 'update', '{id,type,value,balance,customer_id,expiry_date}',
  $$new.status = 'active' and old.status = 'draft'$$);
select app.emits('gift_cards', 'gift_card.expired', 'update', '{id,type,value,balance,customer_id,expiry_date}',
  $$new.status = 'expired' and old.status <> 'expired'$$);

create function app.new_gift_card_code() returns text language sql volatile as $$
  select 'GC-' || upper(right(gen_random_uuid()::text, 12))
$$;

/** The part of a client's card that it may choose, once its value is known to be an amount. */
create function app.gift_card_fields(input jsonb) returns jsonb language plpgsql immutable as $$
begin
  if input ? 'value' and not coalesce((input ->> 'value')::numeric > 0 and (input ->> 'value')::numeric < 'Infinity', false) then
    raise exception 'The value of a gift card must be above 0.' using errcode = '22023';
  end if;
  return (select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(input) where key in (
    'code', 'value', 'status', 'type', 'customer_id', 'issued_to', 'expiry_date', 'minimum_purchase_amount',
    'maximum_usage_percentage', 'max_redemptions', 'usage_restrictions'));
end $$;

create function app.require_own_customer(store uuid, customer uuid) returns void
language plpgsql stable set search_path = public as $$
begin
  if customer is not null and not exists (select from customers c where c.id = customer and c.store_id = store)
    and not exists (select from customer_stores l where l.customer_id = customer and l.store_id = store) then
    raise exception 'This customer does not belong to the store.';
  end if;
end $$;

/** The card's value becomes a debt to its holder, given away at the cost of marketing. Once a card. */
create function post_gift_card_issuance_journal(p_store_id uuid, p_gift_card_id uuid) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  card gift_cards;
  entry uuid;
begin
  perform app.require(p_store_id, 'manage_gift_cards', 'view_accounting');
  select * into card from gift_cards where id = p_gift_card_id and store_id = p_store_id and deleted_at is null for update;
  if not found then raise exception 'Gift card not found'; end if;
  select id into entry from journal_entries
  where store_id = p_store_id and reference_type = 'GIFT_CARD_ISSUANCE' and reference_id = card.id::text;
  -- The return has posted what it put onto a card of its own.
  if entry is not null or card.status = 'draft' or card.source_return_id is not null then return entry; end if;
  return app.post_transfer(p_store_id, 'GIFT_CARD_ISSUANCE', card.id, 'GCI', 'gift card issuance',
    'Gift card issued - Card ' || card.id, greatest(0, card.value),
    '{6004,Marketing expense for issued gift card}', '{2003,Gift card liability}');
end $$;
select app.callable('post_gift_card_issuance_journal');

/** Sent again with its `id` after a lost response, a card is updated instead: a second one would be a second debt. */
create function issue_gift_card(p_store_id uuid, p_card jsonb) returns gift_cards
language plpgsql security definer set search_path = public as $$
declare
  card gift_cards;
begin
  perform app.require_to(p_store_id, 'issue_gift_cards');
  card := jsonb_populate_record(null::gift_cards, app.gift_card_fields('{"value": null}' || p_card));
  card.id := coalesce((p_card ->> 'id')::uuid, gen_random_uuid());
  if exists (select from gift_cards where id = card.id and store_id = p_store_id) then
    return update_gift_card(p_store_id, card.id, p_card);
  end if;
  perform app.require_own_customer(p_store_id, card.customer_id);
  insert into gift_cards (id, store_id, code, value, balance, status, type, customer_id, issued_to, issued_date, expiry_date,
    minimum_purchase_amount, maximum_usage_percentage, max_redemptions, usage_restrictions)
  values (card.id, p_store_id, card.code, card.value, card.value, coalesce(card.status, 'active'), coalesce(card.type, 'standard'),
    card.customer_id, card.issued_to, app.store_day(p_store_id), card.expiry_date,
    coalesce(card.minimum_purchase_amount, 0), card.maximum_usage_percentage, card.max_redemptions, card.usage_restrictions)
  returning * into card;
  perform post_gift_card_issuance_journal(p_store_id, card.id);
  return card;
end $$;
select app.callable('issue_gift_card');

/**
 * Writes the fields given. With a value, the stored balance moves by the difference ('topup'), stays ('keep') or becomes
 * the value ('replace'). The change of balance is posted, since that is what the store owes the holder.
 */
create function update_gift_card(p_store_id uuid, p_gift_card_id uuid, p_changes jsonb, p_balance_mode text default 'topup')
returns gift_cards language plpgsql security definer set search_path = public as $$
declare
  stored_card gift_cards;
  card gift_cards;
  change numeric;
  gain numeric;
  direction text;
begin
  perform app.require_to(p_store_id, 'issue_gift_cards');
  select * into stored_card from gift_cards
  where id = p_gift_card_id and store_id = p_store_id and environment = 'production' and deleted_at is null for update;
  if not found then raise exception 'Gift card not found'; end if;
  card := jsonb_populate_record(stored_card, app.gift_card_fields(p_changes));
  if (card.status = 'draft') <> (stored_card.status = 'draft') then
    perform app.refuse('A draft becomes a gift card by approval only, and a card never becomes a draft.');
  end if;
  perform app.require_own_customer(p_store_id, nullif(card.customer_id, stored_card.customer_id));

  change := trim_scale(card.value - stored_card.value);
  card.balance := case
    when card.status = 'draft' or p_balance_mode = 'replace' and p_changes ? 'value' then card.value
    when p_balance_mode = 'keep' then stored_card.balance
    else greatest(0, stored_card.balance + change) end;
  gain := trim_scale(card.balance - stored_card.balance);
  if card.balance < least(stored_card.balance, app.held(card.id)) then
    raise exception 'A sale is being paid with this gift card. Try again when it is done.';
  end if;
  update gift_cards set code = card.code, value = card.value, balance = card.balance, status = card.status,
    type = card.type, customer_id = card.customer_id, issued_to = card.issued_to, expiry_date = card.expiry_date,
    minimum_purchase_amount = card.minimum_purchase_amount, maximum_usage_percentage = card.maximum_usage_percentage,
    max_redemptions = card.max_redemptions, usage_restrictions = card.usage_restrictions
  where id = card.id;

  if card.status <> 'draft' then
    direction := case when gain > 0 then 'increase' else 'decrease' end;
    perform app.post_transfer(p_store_id, 'GIFT_CARD_ADJUSTMENT', card.id, 'GCA', 'gift card adjustment',
      format('Gift card value %s - Card %s (%s%s)', direction, card.id, case when gain > 0 then '+' end, gain),
      gain, array['6004', 'Gift card value ' || direction], array['2003', 'Gift card liability ' || direction]);
  end if;
  return card;
end $$;
select app.callable('update_gift_card');

/** What is left on a deleted card is no longer owed to its holder, and is owed again when the card is restored. */
create function app.post_gift_card_deletion() returns trigger language plpgsql set search_path = public as $$
begin
  if new.deleted_at is null then
    perform app.post_transfer(new.store_id, 'GIFT_CARD_REINSTATEMENT', new.id, 'GCR', 'gift card reinstatement',
      format('Gift card restored - Card %s (balance: %s)', new.id, trim_scale(new.balance)), new.balance,
      '{6004,Marketing expense re-instated}', '{2003,Gift card liability re-instated}');
  elsif app.held(new.id) > 0 then
    raise exception 'A sale is being paid with this gift card. Try again when it is done.';
  else
    perform app.post_transfer(new.store_id, 'GIFT_CARD_CANCELLATION', new.id, 'GCC', 'gift card cancellation',
      format('Gift card cancellation - Card %s (unused: %s)', new.id, trim_scale(new.balance)), new.balance,
      '{2003,Gift card liability reversal}', '{6004,Marketing expense reversal}');
  end if;
  return null;
end $$;
create trigger post_deletion after update of deleted_at on gift_cards for each row
when ((old.deleted_at is null) <> (new.deleted_at is null) and new.balance > 0 and new.status <> 'draft')
execute function app.post_gift_card_deletion();

/**
 * The figures above the list: of the live cards, or of the deleted ones that can still be restored. What was spent of a
 * card stays redeemed when it is deleted. A card past its last day keeps its status, but is no longer active.
 */
create function gift_card_figures(p_store_id uuid, p_deleted boolean default false) returns jsonb
language plpgsql stable set search_path = public as $$
declare
  today date := app.store_day(p_store_id);
begin
  perform app.require(p_store_id, 'view_gift_cards');
  return (
    select jsonb_build_object(
      'issued', count(*), 'redeemedValue', case when p_deleted then coalesce(sum(value - balance), 0) else (
        select coalesce(sum(value - balance), 0) from gift_cards where store_id = p_store_id and environment = 'production') end,
      'activeCards', count(*) filter (where is_active),
      'activeValue', coalesce(sum(balance) filter (where is_active), 0),
      'activeRules', (select count(*) from gift_card_automation_rules r where r.store_id = p_store_id and r.status = 'active'))
    from gift_cards, lateral (
      select status = 'active' and coalesce(expiry_date >= today, true) as is_active) validity
    where store_id = p_store_id and environment = 'production'
      and case when p_deleted then deleted_at > now() - interval '90 days' else deleted_at is null end);
end $$;
select app.callable('gift_card_figures');
comment on function gift_card_figures is '{{
  issued: number; redeemedValue: number; activeCards: number; activeValue: number; activeRules: number
}}';

/**
 * Of one store, or without one of every store where the caller may see these figures. A deleted card counts with what was
 * spent of it.
 */
create function gift_card_analytics(p_store_id uuid default null) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  store_ids uuid[] := array[p_store_id];
begin
  if p_store_id is null then store_ids := app.stores('{view_gift_cards,view_reports}');
  else perform app.require(p_store_id, 'view_gift_cards', 'view_reports');
  end if;
  return (
    -- Once for each store, and not for each of its cards.
    with months as materialized (
      select store_id, app.store_day(store_id) + 30 as last_day from unnest(store_ids) store_id
    ), cards as (
      select c.*, last_day, deleted_at is null as is_live, case when deleted_at is null then value else value - balance end as issued
      from months join gift_cards c using (store_id) where environment = 'production'
    ), redemptions as (
      select sum((redemption ->> 'amount_used')::numeric) as amount
      from sales s, jsonb_array_elements(app.read_list(s.used_gift_cards)) redemption
      where s.store_id = any (store_ids) and s.used_gift_cards <> '[]' group by s.id
    )
    select jsonb_build_object(
      'totalIssued', count(*) filter (where is_live), 'totalValue', coalesce(sum(issued), 0),
      'totalRemaining', coalesce(sum(balance) filter (where is_live), 0),
      'totalRedeemed', coalesce(sum(value - balance), 0),
      'redemptionRate', case when sum(issued) > 0 then sum(value - balance) / sum(issued) * 100 else 0 end,
      'averageRedemptionAmount', (select coalesce(avg(amount), 0) from redemptions where amount > 0),
      'mostPopularDenomination', coalesce((
        select value from cards where is_live group by value order by count(*) desc, min(created_at) limit 1), 0),
      'expiringCount',
        count(*) filter (where is_live and status = 'active' and expiry_date <= last_day))
    from cards);
end $$;
select app.callable('gift_card_analytics');
comment on function gift_card_analytics is '{{
  totalIssued: number; totalValue: number; totalRemaining: number; totalRedeemed: number; redemptionRate: number
  averageRedemptionAmount: number; mostPopularDenomination: number; expiringCount: number
}}';

/** What each automation rule has given away at the till, the most generous first. */
create function gift_card_rule_performance(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_gift_cards');
  return (
    with rule_uses as (
      select applied_rule ->> 'id' as id, count(*) as triggers, sum((applied_rule ->> 'reward')::numeric) as rewards
      from sales s, jsonb_array_elements(app.read_list(s.applied_automation_rules)) applied_rule
      where s.store_id = p_store_id and s.applied_automation_rules <> '[]' group by 1
    )
    select coalesce(jsonb_agg(jsonb_build_object('id', r.id, 'name', r.name, 'isActive', r.status = 'active',
      'totalTriggers', coalesce(f.triggers, 0), 'totalRewardValue', coalesce(f.rewards, 0))
      order by f.rewards desc nulls last, r.name), '[]')
    from gift_card_automation_rules r left join rule_uses f on f.id = r.id::text where r.store_id = p_store_id);
end $$;
select app.callable('gift_card_rule_performance');
comment on function gift_card_rule_performance is '{{
  id: string; name: string; isActive: boolean; totalTriggers: number; totalRewardValue: number
}[]}';
