-- Sponsored placements. Every table is closed: clients go through the edge function marketplace-ads.

create table ad_campaigns (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  name text not null,
  creative jsonb not null default '{}',
  promoted_product_ids uuid[],
  total_budget numeric,
  created_at timestamptz not null default now()
);

create table ad_events (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table ad_slots (
  id uuid primary key default gen_random_uuid(),
  slot_key text not null,
  name text not null,
  description text,
  channel text not null
    check (channel in ('homepage', 'category', 'search', 'product_detail', 'featured_merchants')),
  placement_kind text not null check (placement_kind in ('product', 'merchant')),
  capacity integer not null default 1,
  context_scope text not null default 'global' check (context_scope in ('global', 'category', 'search_term')),
  pricing_models text[] not null,
  contention_strategy text not null default 'first_come'
    check (contention_strategy in ('first_come', 'auction')),
  auction_type text check (auction_type in ('second_price', 'first_price')),
  disclosure_label text not null default 'Sponsored',
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  constraint ad_slots_slot_key_key unique (slot_key)
);

create table ad_rate_cards (
  id uuid primary key default gen_random_uuid(),
  slot_id uuid not null,
  tier text not null default 'default' check (tier in ('default', 'bronze', 'silver', 'gold')),
  pricing_model text not null check (pricing_model in ('cpd', 'cpm', 'cpc')),
  unit_rate numeric not null,
  currency text not null default 'USD',
  min_window_days integer not null default 1,
  max_window_days integer not null default 90,
  floor_price numeric,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table ad_bookings (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  slot_id uuid not null,
  campaign_id uuid not null,
  merchant_store_id uuid not null,
  -- The category or search term, in lower case; null takes a place in all of them.
  context_value text,
  tier text not null default 'default',
  starts_at timestamptz not null,
  ends_at timestamptz not null,
  pricing_model text not null check (pricing_model in ('cpd', 'cpm', 'cpc')),
  unit_rate numeric not null,
  currency text not null,
  -- In an auction: the price offered for each unit, the least that a winner pays, and what it pays without a
  -- runner-up (null: the bid itself).
  bid_amount numeric,
  floor_price numeric,
  reserve_price numeric,
  budget numeric,
  spent numeric,
  -- What the card is charged; once it is paid, amount_paid is that less refund_amount.
  amount numeric not null,
  amount_paid numeric,
  refund_amount numeric not null default 0,
  refunded_at timestamptz,
  payment_intent_id text,
  hold_expires_at timestamptz,
  status text not null
    check (status in ('pending_payment', 'bid_placed', 'active', 'ended', 'cancelled', 'rejected', 'outbid')),
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table ad_campaigns add foreign key (store_id) references stores (id) on delete cascade;
alter table ad_events add foreign key (store_id) references stores (id) on delete cascade;
alter table ad_rate_cards add foreign key (slot_id) references ad_slots (id);
create unique index on ad_campaigns (store_id, id);
alter table ad_bookings
  add foreign key (slot_id) references ad_slots (id),
  add foreign key (merchant_store_id) references stores (id) on delete cascade,
  add foreign key (merchant_store_id, campaign_id) references ad_campaigns (store_id, id) on delete cascade;

create index on ad_rate_cards (slot_id);
create index on ad_bookings (slot_id, ends_at);
create index on ad_bookings (merchant_store_id, campaign_id);
create index on ad_bookings (status);
create unique index on ad_bookings (payment_intent_id);

-- == procedures ==

/** The most bookings in these states that run side by side at any moment of the window, in any one context. */
create function app.ad_places_used(slot uuid, context text, starts timestamptz, ends timestamptz, states text[])
returns integer language sql stable set search_path = public as $$
  with rivals as (
    select b.context_value, greatest(b.starts_at, starts) as starts_at, b.ends_at from ad_bookings b
    where b.slot_id = slot and b.status = any (states) and b.starts_at < ends and b.ends_at > starts
      and coalesce(b.context_value = context, true)
  )
  select coalesce(max((
    select count(*) from rivals r
    where r.starts_at <= moment.starts_at and r.ends_at > moment.starts_at
      and (r.context_value is null or r.context_value = place.context_value))), 0)::integer
  from (select distinct starts_at from rivals) moment, (select distinct context_value from rivals) place
$$;

/** How full a window is and, when it is, the next one of the same length with room. Unpaid holds count. */
create function app.ad_availability(slot_id uuid, context text, starts timestamptz, ends timestamptz)
returns jsonb language plpgsql stable set search_path = public as $$
declare
  holding constant text[] := '{pending_payment, bid_placed, active}';
  length constant interval := make_interval(secs => extract(epoch from ends - starts));
  slot ad_slots;
  used integer;
  free timestamptz;
begin
  select * into slot from ad_slots s where s.id = slot_id and s.is_active;
  if not found then raise exception 'This placement is no longer on offer.' using errcode = 'P0002'; end if;
  if slot.context_scope = 'global' then context := null; end if;
  used := app.ad_places_used(slot.id, context, starts, ends, holding);
  if used >= slot.capacity then
    -- Room only ever opens where a booking ends, and at the latest after the last one.
    for free in select distinct b.ends_at from ad_bookings b
      where b.slot_id = slot.id and b.status = any (holding) and b.ends_at > starts order by 1
    loop
      exit when app.ad_places_used(slot.id, context, free, free + length, holding) < slot.capacity;
    end loop;
  end if;
  return jsonb_build_object(
    'available', used < slot.capacity, 'capacity', slot.capacity, 'used', used,
    'remaining', greatest(slot.capacity - used, 0), 'contention_strategy', slot.contention_strategy,
    'next_free_window',
    case when free is not null then jsonb_build_object('starts_at', free, 'ends_at', free + length) end);
end $$;

create function app.may_advertise(store uuid) returns boolean language sql stable set search_path = public as $$
  select exists (
    select from stores where id = store and is_active and coalesce(marketplace_status, 'active') = 'active')
$$;

/** Gives a paid booking its outcome. What the marketplace doesn't keep of the charge is refunded. */
create function app.decide_ad_booking(booking uuid, outcome text, kept numeric) returns void
language plpgsql set search_path = public as $$
begin
  update ad_bookings set status = outcome, amount_paid = kept, refund_amount = amount - kept,
    spent = case when outcome = 'ended' then kept else 0 end
  where id = booking;
  perform app.enqueue('ads.refund', jsonb_build_object('bookingId', id), key => id::text)
  from ad_bookings where id = booking and refund_amount > 0;
end $$;

/** The processor has the money. Acts once, and reviews first whether the booking can still run. */
create function app.note_ad_payment(booking_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  booking ad_bookings;
begin
  select * into booking from ad_bookings b where b.id = booking_id and b.amount_paid is null for update;
  if not found then return; end if;
  if booking.status = 'cancelled' then
    perform app.decide_ad_booking(booking.id, 'cancelled', 0);
  elsif booking.ends_at <= app.now() or not app.may_advertise(booking.merchant_store_id)
    or not (select is_active from ad_slots where id = booking.slot_id) then
    perform app.decide_ad_booking(booking.id, 'rejected', 0);
  else
    perform app.decide_ad_booking(
      booking.id, case when booking.bid_amount is null then 'active' else 'bid_placed' end, booking.amount);
  end if;
end $$;

/** Settles the paid bids whose window has started: the highest first, and of equal ones the earlier. */
create function app.settle_ad_auction(slot_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  slot ad_slots;
  bid ad_bookings;
  winners uuid[] := '{}';
  losers uuid[] := '{}';
  price numeric;
begin
  select * into slot from ad_slots s where s.id = slot_id for update;
  for bid in select * from ad_bookings b
    where b.slot_id = slot.id and b.status = 'bid_placed' and b.starts_at <= app.now()
    order by b.bid_amount desc, b.created_at
  loop
    if not slot.is_active or bid.ends_at <= app.now() or not app.may_advertise(bid.merchant_store_id) then
      perform app.decide_ad_booking(bid.id, 'rejected', 0);
    elsif app.ad_places_used(slot.id, bid.context_value, bid.starts_at, bid.ends_at, '{active}')
      < slot.capacity then
      update ad_bookings set status = 'active' where id = bid.id;
      winners := winners || bid.id;
    else
      perform app.decide_ad_booking(bid.id, 'outbid', 0);
      losers := losers || bid.id;
    end if;
  end loop;

  for bid in select * from ad_bookings where id = any (winners) loop
    select case when bid.reserve_price is null then bid.bid_amount
      else least(bid.bid_amount, greatest(bid.floor_price, coalesce(max(l.bid_amount), bid.reserve_price))) end into price
    from ad_bookings l
    where l.id = any (losers) and l.merchant_store_id <> bid.merchant_store_id and l.pricing_model = bid.pricing_model
      and coalesce(l.context_value = bid.context_value, true);
    update ad_bookings set unit_rate = price where id = bid.id;
    perform app.decide_ad_booking(bid.id, 'active',
      case when bid.pricing_model = 'cpd' then round(bid.amount * price / bid.bid_amount, 2) else bid.amount end);
  end loop;
end $$;

/**
 * What the merchant owes for a booking that is over: what views and clicks have used up of a budget, and the price of each
 * day on which the ad was seen. The storefront shows no ads, so there was no such day.
 */
create function app.ad_charge(booking ad_bookings) returns numeric language sql immutable as $$
  select case when booking.pricing_model = 'cpd' then 0 else coalesce(booking.spent, 0) end
$$;

/** Ends what was booked in slots that are closed, refunds it and tells the merchants. */
create function app.end_ads_in_closed_slots() returns void language plpgsql set search_path = public as $$
declare
  booking ad_bookings;
begin
  for booking in select b.* from ad_bookings b join ad_slots s on s.id = b.slot_id
    where not s.is_active and b.status in ('active', 'bid_placed') order by b.id for update of b
  loop
    perform app.decide_ad_booking(booking.id,
      case when booking.status = 'active' and booking.starts_at <= app.now() then 'ended' else 'cancelled' end,
      app.ad_charge(booking));
    perform app.notify_merchant(booking.merchant_store_id, 'ad_slot_closed', jsonb_build_object('note', format(
      '%s, booked from %s to %s: you get %s %s back, on the card that paid for it.',
      (select name from ad_slots where id = booking.slot_id),
      to_char(booking.starts_at at time zone 'UTC', 'FMDD Mon YYYY'),
      to_char(booking.ends_at at time zone 'UTC', 'FMDD Mon YYYY'), booking.currency,
      to_char(booking.amount - app.ad_charge(booking), 'FM999,999,990.00'))));
  end loop;
end $$;

/** Moves bookings on by the clock. Unpaid ones go to a job, since only the processor knows how they stand. */
create function app.advance_ad_bookings() returns void language plpgsql set search_path = public as $$
begin
  perform app.decide_ad_booking(b.id, 'ended', app.ad_charge(b))
  from ad_bookings b where status = 'active' and ends_at <= app.now();
  -- Such as one whose payment came in while its slot was being closed.
  perform app.end_ads_in_closed_slots();
  perform app.settle_ad_auction(due.slot_id) from (
    select distinct slot_id from ad_bookings where status = 'bid_placed' and starts_at <= app.now() order by 1) due;
  perform app.enqueue('ads.check-payment', jsonb_build_object('bookingId', id), key => id::text)
  from ad_bookings where status = 'pending_payment';
end $$;
