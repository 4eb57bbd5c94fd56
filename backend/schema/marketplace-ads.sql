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
  -- The card that a bid is charged to if it wins. Bids from before cards were kept have paid already.
  card_setup_id text,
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

create index on ad_rate_cards (slot_id);
create index on ad_bookings (slot_id, ends_at);
create index on ad_bookings (merchant_store_id, campaign_id);
create index on ad_bookings (status);
create unique index on ad_bookings (payment_intent_id);
create unique index on ad_bookings (card_setup_id);

alter table ad_bookings
  add foreign key (slot_id) references ad_slots (id),
  add foreign key (merchant_store_id) references stores (id) on delete cascade,
  add foreign key (merchant_store_id, campaign_id) references ad_campaigns (store_id, id) on delete cascade;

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
  used_places integer;
  free timestamptz;
begin
  select * into slot from ad_slots s where s.id = slot_id and s.is_active;
  if not found then raise exception 'This placement is no longer on offer.' using errcode = 'P0002'; end if;
  if slot.context_scope = 'global' then context := null; end if;
  used_places := app.ad_places_used(slot.id, context, starts, ends, holding);
  if used_places >= slot.capacity then
    -- Room only ever opens where a booking ends, and at the latest after the last one.
    for free in select distinct b.ends_at from ad_bookings b
      where b.slot_id = slot.id and b.status = any (holding) and b.ends_at > starts order by 1
    loop
      exit when app.ad_places_used(slot.id, context, free, free + length, holding) < slot.capacity;
    end loop;
  end if;
  return jsonb_build_object(
    'available', used_places < slot.capacity, 'capacity', slot.capacity, 'used', used_places,
    'remaining', greatest(slot.capacity - used_places, 0), 'contention_strategy', slot.contention_strategy,
    'next_free_window',
    case when free is not null then jsonb_build_object('starts_at', free, 'ends_at', free + length) end);
end $$;

create function app.may_advertise(store uuid) returns boolean language sql stable set search_path = public as $$
  select exists (
    select from stores where id = store and is_active and coalesce(marketplace_status, 'active') = 'active')
$$;

/**
 * Gives a booking its outcome. What the marketplace doesn't keep of the charge is refunded; a bid may have none yet. While
 * one may be under way, nothing is entered as paid, so that it is followed up.
 */
create function app.decide_ad_booking(booking uuid, outcome text, kept_amount numeric) returns void
language plpgsql set search_path = public as $$
begin
  update ad_bookings set status = outcome,
    amount_paid = case when card_setup_id is null or payment_intent_id is null or amount_paid is not null then kept_amount end,
    refund_amount = case when card_setup_id is null or amount_paid is not null then amount - kept_amount else 0 end,
    spent = case when outcome = 'ended' then kept_amount else 0 end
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

/** The card is known that a bid is charged to if it wins. */
create function app.note_ad_card(booking_id uuid) returns void language sql set search_path = public as $$
  update ad_bookings b set status = 'bid_placed' where b.id = booking_id and b.status = 'pending_payment'
$$;

/** The processor has the money of a bid that won. It goes back if the booking was ended meanwhile. */
create function app.note_ad_charge(booking_id uuid) returns void language plpgsql set search_path = public as $$
declare
  booking ad_bookings;
begin
  select * into booking from ad_bookings b where b.id = booking_id for update;
  if booking.amount_paid > 0 or booking.refund_amount > 0 then return; end if;
  update ad_bookings set amount_paid = amount where id = booking.id;
  perform app.decide_ad_booking(booking.id, booking.status,
    case when booking.status = 'active' then booking.amount else 0 end);
end $$;

/** The card of a winner was not charged and won't be, so the place is free for the next bid. */
create function app.decline_ad_bid(booking_id uuid) returns void language plpgsql set search_path = public as $$
declare
  booking ad_bookings;
  contact record;
begin
  select * into booking from ad_bookings b where b.id = booking_id and b.amount_paid is null for update;
  if not found then return; end if;
  update ad_bookings set amount_paid = 0, status = case status when 'active' then 'rejected' else status end
  where id = booking.id;
  if booking.status <> 'active' then return; end if;
  contact := app.merchant_contact(booking.merchant_store_id);
  perform app.queue_mail(jsonb_build_object('to', contact.email,
    'subject', format('The winning bid of %s could not be charged', contact.store_name),
    'text', array['Hello' || coalesce(' ' || contact.name, '') || ',',
      format('Your bid for "%s" won, but your card could not be charged %s. The placement goes to the next bid.',
        (select name from ad_slots where id = booking.slot_id), app.money_text_in(booking.merchant_store_id, booking.currency, booking.amount))],
    'button', jsonb_build_object('label', 'Open advertisements', 'url', '/advertisements')),
    store => booking.merchant_store_id);
end $$;

/**
 * Settles the bids whose window has started, against all that overlap with them, also later ones: else a low bid would
 * win by starting a day earlier. Bids in one pricing model rank by their price. Prices of different models can't be
 * compared, so the model goes first in which somebody pays the most a day.
 */
create function app.settle_ad_auction(slot_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  slot ad_slots;
  bid ad_bookings;
  winners uuid[] := '{}';
  ahead uuid[] := '{}';
  beaten uuid[] := '{}';
  price numeric;
  due numeric;
begin
  select * into slot from ad_slots s where s.id = slot_id for update;
  -- Nobody has lost before the winners are charged: where a card is declined, the next bid wins.
  if exists (select from ad_bookings b where b.slot_id = slot.id and b.status = 'active' and b.amount_paid is null) then
    return;
  end if;
  for bid in select b.* from ad_bookings b where b.slot_id = slot.id and b.status = 'bid_placed'
    order by max(b.amount / extract(epoch from b.ends_at - b.starts_at)) over (partition by b.pricing_model) desc,
      b.pricing_model, b.bid_amount desc, b.created_at
  loop
    if not slot.is_active or bid.ends_at <= app.now() or not app.may_advertise(bid.merchant_store_id) then
      if bid.starts_at <= app.now() then perform app.decide_ad_booking(bid.id, 'rejected', 0); end if;
    elsif app.ad_places_used(slot.id, bid.context_value, bid.starts_at, bid.ends_at, '{active}') < slot.capacity then
      update ad_bookings set status = 'active' where id = bid.id;
      if bid.starts_at <= app.now() then winners := winners || bid.id; else ahead := ahead || bid.id; end if;
    else
      beaten := beaten || bid.id;
    end if;
  end loop;
  -- These only kept their place from lower bids: they are settled when they start.
  update ad_bookings set status = 'bid_placed' where id = any (ahead);

  for bid in select * from ad_bookings where id = any (winners) loop
    select case when bid.reserve_price is null then bid.bid_amount
      else least(bid.bid_amount, greatest(bid.floor_price, coalesce(max(l.bid_amount), bid.reserve_price))) end into price
    from ad_bookings l
    -- Also what lost to this bid on an earlier day, when the loser's own window began.
    where l.slot_id = slot.id and (l.id = any (beaten) or l.status = 'outbid')
      and l.merchant_store_id <> bid.merchant_store_id and l.pricing_model = bid.pricing_model
      and coalesce(l.context_value = bid.context_value, true) and l.starts_at < bid.ends_at and l.ends_at > bid.starts_at;
    due := case when bid.pricing_model = 'cpd' then round(bid.amount * price / bid.bid_amount, 2) else bid.amount end;
    update ad_bookings set unit_rate = price, amount = case when card_setup_id is null then amount else due end
    where id = bid.id;
    if bid.card_setup_id is null then perform app.decide_ad_booking(bid.id, 'active', due); end if;
  end loop;

  perform app.decide_ad_booking(id, 'outbid', 0) from ad_bookings
  where id = any (beaten) and starts_at <= app.now()
    and not exists (select from ad_bookings w where w.id = any (winners) and w.amount_paid is null);
end $$;

/**
 * What the merchant owes for a booking that is over: what views and clicks have used up of a budget, and the price of each
 * day on which the ad was seen. The storefront shows no ads, so there was no such day.
 */
create function app.ad_charge(booking ad_bookings) returns numeric language sql immutable as $$
  select case when booking.pricing_model = 'cpd' then 0 else coalesce(booking.spent, 0) end
$$;

/** Ends what was booked in slots that are closed, and by stores that are, refunds it and tells the merchants. */
create function app.end_stopped_ads() returns void language plpgsql set search_path = public as $$
declare
  booking ad_bookings;
begin
  for booking in select b.* from ad_bookings b join ad_slots s on s.id = b.slot_id
    where b.status in ('active', 'bid_placed') and not (s.is_active and app.may_advertise(b.merchant_store_id))
    order by b.id for update of b
  loop
    perform app.decide_ad_booking(booking.id,
      case when booking.status = 'active' and booking.starts_at <= app.now() then 'ended' else 'cancelled' end,
      app.ad_charge(booking));
    perform app.notify_merchant(booking.merchant_store_id,
      case when app.may_advertise(booking.merchant_store_id) then 'ad_slot_closed' else 'ad_ended_with_store' end,
      jsonb_build_object('note', format(
      case when booking.card_setup_id is not null and booking.amount_paid is null
        then '%s, booked from %s to %s: your bid was not charged.'
        else '%s, booked from %s to %s: you get %s back, on the card that paid for it.' end,
      (select name from ad_slots where id = booking.slot_id),
      to_char(booking.starts_at at time zone 'UTC', 'FMDD Mon YYYY'),
      to_char(booking.ends_at at time zone 'UTC', 'FMDD Mon YYYY'),
      app.money_text_in(booking.merchant_store_id, booking.currency, booking.amount - app.ad_charge(booking)))));
  end loop;
end $$;

/** Moves bookings on by the clock. Unpaid ones, and bids that won, go to a job, since only the processor knows how they stand. */
create function app.advance_ad_bookings() returns void language plpgsql set search_path = public as $$
begin
  perform app.decide_ad_booking(b.id, 'ended', app.ad_charge(b))
  from ad_bookings b where status = 'active' and ends_at <= app.now();
  -- Such as one whose payment came in while its slot was being closed.
  perform app.end_stopped_ads();
  perform app.settle_ad_auction(auction.slot_id) from (
    select distinct slot_id from ad_bookings where status = 'bid_placed' and starts_at <= app.now() order by 1) auction;
  perform app.enqueue('ads.check-payment', jsonb_build_object('bookingId', id), key => id::text)
  from ad_bookings where status = 'pending_payment'
    or amount_paid is null and (status = 'active' or card_setup_id is not null and payment_intent_id is not null);
end $$;
