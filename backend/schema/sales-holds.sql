-- What a checkout has reserved of a gift card or a campaign's budget while its customer pays the rest.
create table app.holds (
  store_id uuid not null,
  checkout_key uuid not null,
  -- The gift card or the campaign.
  offer_id uuid not null,
  amount numeric not null,
  -- Frees the hold if the till is closed without cancelling the payment.
  expires_at timestamptz not null default now() + interval '30 minutes',
  primary key (store_id, checkout_key, offer_id)
);

-- == keys and policies ==

alter table app.holds add constraint holds_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on app.holds (offer_id);

-- == procedures ==

/** The amount of a gift card or campaign budget that is reserved by checkouts other than the given one. */
create function app.held(offer uuid, checkout uuid default null) returns numeric language sql stable as $$
  select coalesce(sum(amount), 0) from app.holds
  where offer_id = offer and checkout_key is distinct from checkout and expires_at > now()
$$;

/** A gift card as it will be once the other checkouts that hold it are paid. */
create function app.card_after_holds(card gift_cards, checkout uuid) returns gift_cards language plpgsql stable as $$
begin
  card.balance := card.balance - app.held(card.id, checkout);
  card.redemption_count := coalesce(card.redemption_count, 0) + (select count(*) from app.holds
    where offer_id = card.id and checkout_key is distinct from checkout and expires_at > now());
  return card;
end $$;

/**
 * Locks the gift card and the campaigns of a priced cart, and refuses unless each still covers its share. The
 * reservations of this checkout stay valid even if the card was disabled or the budget cut since.
 */
create function app.require_covered(store uuid, checkout uuid, totals jsonb) returns void
language plpgsql set search_path = public as $$
declare
  own jsonb := (select jsonb_object_agg(offer_id, amount) from app.holds
    where store_id = store and checkout_key = checkout and expires_at > now());
  share numeric := totals -> 'gift_card_discount';
  card gift_cards;
  campaign record;
begin
  if share > 0 then
    select * into card from gift_cards where id = (totals ->> 'gift_card_id')::uuid and store_id = store for update;
    card := app.card_after_holds(card, checkout);
    if card.id is null or card.deleted_at is not null or card.balance < share
      or coalesce((own -> card.id::text)::numeric, 0) < share
        and (card.status <> 'active' or card.redemption_count >= card.max_redemptions) then
      raise exception 'The gift card no longer covers its share of this sale.';
    end if;
  end if;
  for campaign in
    select c.id, c.name, coalesce(c.budget, 0) - coalesce(c.budget_spent, 0) as remaining, d.discount
    from jsonb_to_recordset(totals -> 'campaign_discounts') d (campaign_id uuid, discount numeric)
    join campaigns c on c.store_id = store and c.id = d.campaign_id order by c.id for no key update of c
  loop
    if campaign.discount > greatest(0, campaign.remaining - app.held(campaign.id, checkout),
        (own -> campaign.id::text)::numeric) then
      raise exception '%: The budget of this campaign is used up.', campaign.name;
    end if;
  end loop;
end $$;

create function release_checkout_holds(p_store_id uuid, p_checkout_key uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'create_sales');
  delete from app.holds where store_id = p_store_id and checkout_key = p_checkout_key;
  delete from app.holds where (store_id, checkout_key, offer_id) in (
    select store_id, checkout_key, offer_id from app.holds
    where store_id = p_store_id and expires_at < now() for update skip locked);
end $$;
select app.callable('release_checkout_holds');

/** Reserves a sale's share of its gift card and budgets before its customer is asked to pay. Takes the commit's payload. */
create function hold_checkout_offers(p_store_id uuid, p_payload jsonb) returns void
language plpgsql security definer set search_path = public as $$
declare
  checkout uuid := p_payload ->> 'checkout_key';
  totals jsonb;
begin
  perform app.require(p_store_id, 'create_sales');
  perform pg_advisory_xact_lock(hashtextextended(checkout::text, 0));
  totals := app.quoted_totals(p_store_id, p_payload);
  if totals is null then raise exception 'The total of this sale has to be worked out again.'; end if;
  perform release_checkout_holds(p_store_id, checkout);
  perform app.require_covered(p_store_id, checkout, totals);
  insert into app.holds (store_id, checkout_key, offer_id, amount)
  select p_store_id, checkout, offer, amount from (
    select (totals ->> 'gift_card_id')::uuid, (totals -> 'gift_card_discount')::numeric
    union all
    select * from jsonb_to_recordset(totals -> 'campaign_discounts') d (campaign_id uuid, discount numeric)
  ) shares (offer, amount) where amount > 0;
end $$;
select app.callable('hold_checkout_offers');
