create table sales (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  checkout_key uuid,
  customer_id uuid,
  created_by uuid,
  processed_by_name text,
  user_store_role text,
  -- payment
  total numeric not null,
  subtotal_before_tax numeric,
  tax_amount numeric,
  tax numeric,
  tax_source text,
  tax_breakdown jsonb,
  total_cogs numeric,
  payment_method text not null,
  payment_provider text,
  payment_reference text,
  paystack_channel text,
  change numeric default 0,
  -- discounts
  discount_total numeric,
  discount_breakdown jsonb,
  gift_card_amount numeric,
  automation_reward numeric,
  applied_promotions jsonb default '[]',
  applied_campaigns jsonb default '[]',
  applied_automation_rules jsonb default '[]',
  used_gift_cards jsonb,
  earned_share numeric not null default 1,
  -- posting to the ledger
  accounting_status text not null default 'pending' check (accounting_status in ('pending', 'processing', 'complete', 'failed')),
  accounting_retry_count integer default 0,
  last_accounting_error text,
  last_retry_at timestamptz,
  accounting_completed_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint sales_store_id_id_key unique (store_id, id)
);
comment on column sales.checkout_key is 'Made when the checkout opened; a sale sent again under it is the same sale.';
comment on column sales.applied_promotions is '{{ id: string; name: string; type: string }[]}';
comment on column sales.applied_campaigns is '{{ id: string; name: string; type: string }[]}';
comment on column sales.applied_automation_rules is '{{ id: string; name: string; reward: number }[]}';
comment on column sales.earned_share is
  'What the sale earned, without tax and after discounts, as a share of its lines'' prices.';
comment on column sales.tax is 'Older sales carry their tax here instead of in tax_amount.';
-- Null where none was used.
comment on column sales.used_gift_cards is '{{ id: string; code: string; amount_used: number }[]}';

create table sale_items (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  sale_id uuid not null,
  inventory_id uuid,
  quantity numeric not null,
  quantity_returned numeric,
  price numeric not null,
  subtotal numeric not null,
  own_discount numeric not null default 0,
  own_tax numeric,
  tracking_mode text default 'quantity',
  items jsonb,
  created_at timestamptz not null default now()
);
comment on column sale_items.inventory_id is 'The variant sold.';
comment on column sale_items.own_discount is
  'What bundles with this product took off the subtotal. All other discounts are on the whole sale.';
comment on column sale_items.own_tax is
  'The tax of what own_discount leaves, in proportion to the other lines. Null where all have the same rate.';

create table printed_receipts_log (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  sale_id uuid not null,
  printer_name text,
  print_status text check (print_status in ('success', 'failed')),
  error_message text,
  printed_by uuid,
  is_reprint boolean default false,
  created_at timestamptz not null default now()
);

-- The totals quoted for open checkouts. A payment that arrives later settles the sale at the quoted total.
create table app.checkouts (
  store_id uuid not null,
  key uuid not null,
  total numeric not null,
  totals jsonb not null,
  -- Different offers can result in the same total.
  digest text generated always as (md5(totals::text)) stored,
  updated_at timestamptz not null default now(),
  primary key (store_id, key, total, digest)
);

-- A line of a cart, at the price in force.
create type app.cart_line as (variant_id uuid, product_id uuid, category_id uuid, sku text, quantity numeric, price numeric);

-- == keys and policies ==

alter table app.checkouts add constraint checkouts_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

alter table sales add constraint sales_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table sales add constraint sales_customer_id_fkey foreign key (customer_id) references customers (id);
alter table sales add constraint sales_created_by_fkey foreign key (created_by) references users (id);
alter table sale_items add constraint sale_items_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table sale_items add constraint sale_items_sale_id_fkey foreign key (store_id, sale_id) references sales (store_id, id);
alter table sale_items add constraint sale_items_inventory_id_fkey foreign key (store_id, inventory_id) references product_variants (store_id, id);
alter table printed_receipts_log add constraint printed_receipts_log_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table printed_receipts_log add constraint printed_receipts_log_sale_id_fkey foreign key (store_id, sale_id) references sales (store_id, id);

create index on app.checkouts (updated_at);
create unique index sales_checkout_key on sales (store_id, checkout_key);
-- References of manually settled invoices are free text, and may repeat.
create unique index sales_payment_reference_key on sales (store_id, payment_provider, payment_reference) where payment_provider <> 'manual';

create index on sales (store_id, created_at desc);
create index on sales (customer_id);
-- Says who a store's customers are and what they have bought, without its sales.
create index on sales (store_id, customer_id) include (total, created_at, payment_method);
create index on sales (store_id, accounting_status) where accounting_status <> 'complete';
create index on sale_items (sale_id);
create index on sale_items (inventory_id);
create index on printed_receipts_log (sale_id);

select app.members('sales', '{view_sales,create_sales,view_returns,view_customers,view_reports,view_dashboard,view_accounting}',
  app.posting_permissions('SALE'), rights := 'update');
select app.settable('sales', 'accounting_status', 'accounting_retry_count', 'last_accounting_error', 'last_retry_at', 'accounting_completed_at', 'updated_at');
select app.members('sale_items', '{view_sales,create_sales,view_returns,view_customers,view_reports,view_dashboard,view_accounting}');
select app.members('printed_receipts_log', '{}', '{}', rights := 'insert', only_rows := 'coalesce(printed_by = (select app.user_id()), true)');

-- == procedures ==

-- == cart totals ==

/** The lines of a cart, {variant_id, quantity}; one that names its product alone is the variant sold at the price given. */
create function app.cart_lines(store uuid, items jsonb) returns app.cart_line[]
language plpgsql stable set search_path = public as $$
declare
  lines app.cart_line[];
  deleted_goods text;
begin
  if jsonb_array_length(items) > 500 then
    raise exception 'One sale can hold 500 different items at most.' using errcode = '22023';
  end if;
  select array_agg((v.id, v.product_id, p.category_id, v.sku, i.quantity, v.price)::app.cart_line order by i.position)
  into lines
  from rows from (jsonb_to_recordset(items) as (id uuid, product_id uuid, variant_id uuid, quantity numeric, price numeric))
    with ordinality i (id, product_id, variant_id, quantity, price, position)
  left join lateral (
    select one.id, one.product_id, one.sku, one.price from product_variants one
    where one.id = i.variant_id and one.store_id = store and one.deleted_at is null
    union all
    (select one.id, one.product_id, one.sku, one.price from product_variants one
     where i.variant_id is null and one.product_id = coalesce(i.id, i.product_id) and one.store_id = store and one.deleted_at is null
     order by one.price is distinct from i.price, one.is_default desc nulls last limit 1)
  ) v on true
  left join products p on p.id = v.product_id;
  if exists (select from unnest(lines) l where l.variant_id is null) then
    select string_agg(app.variant_label(p.name, v.name), ', ' order by p.name, v.name) into deleted_goods
    from jsonb_to_recordset(items) i (variant_id uuid)
    join product_variants v on v.id = i.variant_id and v.store_id = store and v.deleted_at is not null
    join products p on p.id = v.product_id;
    raise exception '%', coalesce('No longer in the catalogue: ' || deleted_goods || '.',
      'One of the items is no longer in the catalogue.');
  end if;
  if exists (select from unnest(lines) l where not coalesce(l.quantity > 0 and l.quantity = trunc(l.quantity), false)) then
    raise exception 'Quantities must be whole numbers above 0.' using errcode = '22023';
  end if;
  return coalesce(lines, '{}');
end $$;

create function app.amount_of(lines app.cart_line[]) returns numeric language sql immutable set search_path = public as $$
  select coalesce(sum(round(l.price * l.quantity, 2)), 0) from unnest(lines) l
$$;

/** Whether an offer holds at this hour and weekday of its own zone. A window needs both ends, and never crosses midnight. */
create function app.is_within_hours(is_limited boolean, zone text, starts time, ends time, days text[]) returns boolean language sql stable as $$
  select not coalesce(is_limited, false) or (
    select (starts is null or ends is null or date_trunc('second', there)::time between starts and ends)
      and (coalesce(days, '{}') = '{}' or to_char(there, 'fmday') = any (days))
    from (select now() at time zone coalesce(app.zone_name(nullif(zone, '')), 'UTC') as there) clock)
$$;

/** The offers that a till has applied, without duplicates. */
create function app.chosen_offers(ids jsonb) returns table (id uuid, "position" bigint) language sql immutable as $$
  select named.id::uuid, min(named.position) from jsonb_array_elements_text(ids) with ordinality named (id, position) group by 1
$$;

/**
 * The amount in "Save KSh 1,160.00", which the merchant's browser wrote with its own digits and separators. A bundle that
 * is dearer than its parts says "Save -KSh 5.00", and saves nothing.
 */
create function app.stated_saving(value text) returns numeric language sql immutable as $$
  select case when value like '%-%' then 0 else nullif(regexp_replace(plain, '[^0-9]', '', 'g'), '')::numeric
    / power(10.0, length(coalesce(substring(plain from '[0-9][.,]([0-9]{1,2})[^0-9]*$'), ''))) end
  from translate(value, '٠١٢٣٤٥٦٧٨٩۰۱۲۳۴۵۶۷۸۹٫٬', '01234567890123456789.,') plain
$$;

/**
 * What a bundle saves at today's prices, so that it costs what its merchant entered also after a price was changed. As in the
 * editor, those of the default variants count: a larger size saves no more. Without bundle prices, the saving that it states.
 */
create function app.bundle_saving(offer promotions) returns numeric language sql stable set search_path = public as $$
  select case when count(*) = count(saving) then greatest(0, sum(saving)) else app.stated_saving(offer.value) end
  from jsonb_to_recordset(offer.bundle_products) n ("productId" text, quantity numeric, "discountedPrice" text)
  left join product_variants v on v.store_id = offer.store_id and v.id = app.default_variant(offer.store_id, n."productId"::uuid)
  cross join lateral (select v.price * n.quantity - substring(n."discountedPrice" from '^\d+(?:\.\d+)?$')::numeric as saving) entry
$$;

/**
 * What up to `complete` bundles save that are made up of the dearest pieces. Cheaper ones than the default variants save
 * less, as no bundle costs less than was entered for it: three bottles are no bundle of three crates.
 */
create function app.saving_of_bundles(offer promotions, lines app.cart_line[], complete numeric, saving numeric) returns numeric
language sql stable set search_path = public as $$
  with needs as (
    -- Without a price for each product, the bundle takes off what it states.
    select n."productId" as product, greatest(n.quantity, 1) as quantity,
      case when bool_and(n."discountedPrice" ~ '^\d+(\.\d+)?$') over () then v.price end as price
    from jsonb_to_recordset(offer.bundle_products) n ("productId" text, quantity numeric, "discountedPrice" text)
    left join product_variants v on v.store_id = offer.store_id and v.id = app.default_variant(offer.store_id, n."productId"::uuid)
  ), pieces as (
    select l.product_id::text as product, l.price, l.quantity,
      sum(l.quantity) over (partition by l.product_id order by l.price desc, l.variant_id rows unbounded preceding) - l.quantity as dearer
    from unnest(lines) l
  )
  select greatest(0, max(bundles * saving - greatest(0, (select sum(
      bundles * n.quantity * n.price - (select sum(p.price * greatest(0, least(p.quantity, bundles * n.quantity - p.dearer)))
        from pieces p where p.product = n.product)) from needs n))))
  from generate_series(1, complete) bundles
$$;

/**
 * What a promotion takes off these lines while `net` is left to pay, or why it doesn't apply. Free products are separate
 * lines, not a discount.
 */
create function app.judge_promotion(offer promotions, lines app.cart_line[], net numeric, out discount numeric, out refusal text)
language plpgsql stable set search_path = public as $$
declare
  figure numeric := case offer.type when 'bundle' then app.bundle_saving(offer)
    else substring(regexp_replace(offer.value, '[^0-9.]', '', 'g') from '\d+\.?\d*|\.\d+')::numeric end;
  required_products jsonb := case offer.type when 'bundle' then offer.bundle_products when 'bogo' then offer.bogo_required_products end;
  minimum numeric := offer.min_purchase;
  counted app.cart_line[] := lines;
  complete numeric;
begin
  discount := 0;
  -- How many times the cart holds all that the offer asks for.
  select min(trunc((select coalesce(sum(l.quantity), 0) from unnest(lines) l where l.product_id::text = n."productId") / greatest(n.quantity, 1)))
  into complete from jsonb_to_recordset(required_products) n ("productId" text, quantity numeric);
  -- The minimum of a BOGO is what its required products cost when it was saved. They may be cheaper by now. Other goods
  -- don't count towards it, or two bottles and something dear would do for two crates.
  if offer.type = 'bogo' and complete > 0 then
    counted := array(select l from unnest(lines) l
      where exists (select from jsonb_to_recordset(required_products) n ("productId" text) where n."productId" = l.product_id::text));
    select least(minimum, sum(v.price * n.quantity)) into minimum
    from jsonb_to_recordset(required_products) n ("productId" text, quantity numeric)
    join product_variants v on v.store_id = offer.store_id and v.id = app.default_variant(offer.store_id, n."productId"::uuid);
  end if;

  refusal := case
    when offer.id is null or offer.deleted_at is not null then 'This promotion is no longer there.'
    when offer.status is distinct from 'active' then 'This promotion is not active.'
    when not coalesce(app.store_day(offer.store_id) between offer.start_date and offer.end_date, false) then 'This promotion does not run today.'
    when not app.is_within_hours(offer.has_time_restrictions, offer.time_zone, offer.start_time, offer.end_time, offer.apply_to_days)
      then 'This promotion does not apply at this hour.'
    when app.amount_of(counted) < minimum then 'The cart is below the minimum purchase of this promotion.'
    when offer.target_countries <> '{}' and not coalesce(
        (select app.country_code(country) from stores where id = offer.store_id) = any (offer.target_countries), false)
      then 'This promotion is for other countries.'
    when offer.type = 'bundle' and coalesce(complete, 0) = 0 or offer.type = 'bogo' and complete = 0
      then 'The cart lacks products that this promotion asks for.'
    when offer.type in ('discount', 'percentage', 'fixed', 'bundle') and figure is null then 'This promotion has no readable value.'
  end;
  if refusal is not null then return; end if;

  discount := least(net, round(case
    when offer.type in ('discount', 'percentage') then net * least(figure, 100) / 100
    when offer.type = 'fixed' then figure
    when offer.type = 'bundle' then app.saving_of_bundles(offer, lines, complete, figure)
    else 0 end, 2));
end $$;

/** How much of a gift card a sale of this amount may use, or why none of it. */
create function app.judge_gift_card(card gift_cards, lines app.cart_line[], amount numeric, out usable numeric, out refusal text)
language plpgsql stable set search_path = public as $$
declare
  subtotal numeric := app.amount_of(lines);
  rules jsonb := coalesce(card.usage_restrictions, '{}');
  starts time := rules #>> '{time_restrictions,allowed_hours,start}';
  ends time := rules #>> '{time_restrictions,allowed_hours,end}';
  there timestamp := now() at time zone app.store_time_zone(card.store_id);
  payable numeric;
begin
  usable := 0;
  select coalesce(sum(round(l.price * l.quantity, 2)), 0) into payable from unnest(lines) l
  where not coalesce(rules -> 'excluded_categories' ? l.category_id::text, false)
    and not coalesce(rules -> 'excluded_products' ?| array[l.product_id::text, l.variant_id::text, l.sku], false);

  refusal := case
    when card.id is null or card.deleted_at is not null then 'This gift card is not one of this store.'
    when card.status <> 'active' then 'This gift card is not active.'
    when card.balance <= 0 then 'This gift card is used up.'
    when card.expiry_date < app.store_day(card.store_id) then 'This gift card has expired.'
    when subtotal < card.minimum_purchase_amount then 'The cart is below the minimum purchase of this gift card.'
    when card.redemption_count >= card.max_redemptions then 'This gift card can not be used any more times.'
    when (select sum(l.quantity) from unnest(lines) l) < (rules ->> 'minimum_items')::numeric then 'This gift card asks for more items in the cart.'
    when payable = 0 and subtotal > 0 then 'This gift card can not pay for these products.'
    when case when starts <= ends then there::time not between starts and ends else there::time < starts and there::time > ends end
      then 'This gift card can not be used at this hour.'
    when rules #> '{time_restrictions,allowed_days}' <> '[]' and not rules #> '{time_restrictions,allowed_days}' ? to_char(there, 'fmday')
      then 'This gift card can not be used today.'
  end;
  if refusal is not null then return; end if;

  -- A share of the value, not of what is left: a card of two uses at 50% would otherwise end with a quarter unspent.
  -- Rounding never takes more than the card holds.
  usable := round(least(amount, trunc(card.balance, 2), case when subtotal > 0 then amount * payable / subtotal else amount end,
    case when card.maximum_usage_percentage between 0.01 and 100
      then greatest(card.value, card.balance) * card.maximum_usage_percentage / 100 end), 2);
end $$;

/**
 * Takes a cart's promotions off what is left to pay, one after the other, so that a percentage counts on what the ones
 * before it have left. `gifts` are the products that they give away.
 */
create function app.apply_promotions(store uuid, ids jsonb, lines app.cart_line[], inout net numeric,
  out discounts jsonb, out gifts jsonb, out refusals text[])
language plpgsql stable set search_path = public as $$
declare
  promotion promotions;
  judgement record;
  promotion_products text[];
  counted_products text[] := '{}';
begin
  discounts := '[]';
  gifts := '[]';
  for promotion in select p.* from promotions p join app.chosen_offers(ids) chosen_offer on p.id = chosen_offer.id
    where p.store_id = store and p.environment = 'production' order by chosen_offer.position
  loop
    judgement := app.judge_promotion(promotion, lines, net);
    promotion_products := array(select jsonb_array_elements(case promotion.type
      when 'bundle' then promotion.bundle_products when 'bogo' then promotion.bogo_required_products end) ->> 'productId');
    if judgement.refusal is not null or promotion_products && counted_products then
      refusals := refusals || format('%s: %s', promotion.name, coalesce(judgement.refusal, 'Another offer counts the same products.'));
      continue;
    end if;
    counted_products := counted_products || promotion_products;
    net := net - judgement.discount;
    discounts := discounts || jsonb_build_object('promotion_id', promotion.id, 'discount', judgement.discount);
    if promotion.type = 'bogo' then
      gifts := gifts || (select coalesce(jsonb_agg(free
          || jsonb_build_object('promotion_id', promotion.id, 'needs', promotion.bogo_required_products)), '[]')
        from jsonb_array_elements(promotion.bogo_free_products) free);
    end if;
  end loop;
end $$;

/** Takes a cart's campaigns off what its promotions have left, as far as their budgets cover it. */
create function app.apply_campaigns(store uuid, ids jsonb, checkout uuid, inout net numeric, out discounts jsonb, out refusals text[])
language plpgsql stable set search_path = public as $$
declare
  campaign campaigns;
  cut numeric;
begin
  discounts := '[]';
  for campaign in select c.* from campaigns c join app.chosen_offers(ids) chosen_offer on c.id = chosen_offer.id
    where c.store_id = store and c.environment = 'production' and c.deleted_at is null order by chosen_offer.position
  loop
    cut := greatest(0, least(net, round(case campaign.discount_type when 'fixed_amount' then coalesce(campaign.discount_value, 0)
      else net * least(coalesce(nullif(campaign.discount_value, 0), 5), 100) / 100 end, 2)));
    if campaign.status <> 'active' or app.store_day(store) not between campaign.start_date and campaign.end_date
      or campaign.applies_to = 'online'
      or not app.is_within_hours(campaign.has_time_restrictions, campaign.time_zone, campaign.start_time, campaign.end_time, campaign.apply_to_days)
    then
      refusals := refusals || format('%s: This campaign does not apply now.', campaign.name);
    elsif coalesce(campaign.budget, 0) - coalesce(campaign.budget_spent, 0) - app.held(campaign.id, checkout) < cut then
      refusals := refusals || format('%s: The budget of this campaign is used up.', campaign.name);
    else
      net := net - cut;
      discounts := discounts || jsonb_build_object('campaign_id', campaign.id, 'discount', cut);
    end if;
  end loop;
end $$;

/** Takes the reward that a purchase of this amount has earned off what the other offers have left. */
create function app.apply_reward(store uuid, cart jsonb, subtotal numeric, inout net numeric, out reward numeric, out rewards jsonb, out refusal text)
language plpgsql stable set search_path = public as $$
declare
  rule gift_card_automation_rules;
begin
  reward := 0;
  rewards := '[]';
  if cart ->> 'automation_rule_id' is null and coalesce((cart ->> 'automation_reward')::numeric, 0) <= 0 then return; end if;
  select * into rule from gift_card_automation_rules r
  where r.store_id = store and r.status = 'active' and r.threshold <= subtotal
    and case when cart ->> 'automation_rule_id' is null then r.reward = (cart ->> 'automation_reward')::numeric
      else r.id = (cart ->> 'automation_rule_id')::uuid end
  limit 1;
  if rule.id is null then refusal := 'The reward is not earned by this purchase.'; end if;
  reward := greatest(0, least(round(coalesce(rule.reward, 0), 2), net));
  net := net - reward;
  if reward > 0 then rewards := jsonb_build_array(jsonb_build_object('id', rule.id, 'name', rule.name, 'reward', reward)); end if;
end $$;

/** The tax on what the offers have left of a cart: the one that a tax service quoted for it, else the store's own. */
create function app.tax_cart(store uuid, cart jsonb, lines app.cart_line[], net numeric, rates tax_settings, out tax numeric, out quote uuid)
language plpgsql stable set search_path = public as $$
declare
  subtotal numeric := app.amount_of(lines);
  -- Quotes are for the full prices; what the offers take off is not taxed.
  quoted_tax numeric := coalesce((cart ->> 'charged_tax')::numeric, round((cart ->> 'avalara_tax_amount')::numeric * net / nullif(subtotal, 0), 2));
begin
  if quoted_tax is not null then
    quote := app.tax_quote_for(store, array(select l.product_id::text from unnest(lines) l), subtotal, net, quoted_tax);
  end if;
  tax := case
    when quote is not null then quoted_tax
    when rates.auto_calculate_tax is false then 0
    when rates.tax_rounding_method = 'round_per_line' and subtotal > 0 then (
      select sum(app.tax_of(round(l.price * l.quantity, 2) * net, rates.default_tax_rate, rates.prices_include_tax, subtotal)) from unnest(lines) l)
    else app.tax_of(net, rates.default_tax_rate, rates.prices_include_tax) end;
end $$;

/** The rate at which a tax service taxed all goods of a cart, in per cent. Null where it differs between them. */
create function app.quoted_rate(quote uuid, lines app.cart_line[], tax numeric, taxed numeric) returns numeric
language sql stable set search_path = public as $$
  select round(100 * tax / nullif(taxed, 0), 2)
  where not exists (
    select from (select product_id, sum(price * quantity) as amount from unnest(lines) group by 1) goods
    join app.tax_quotes q on q.id = quote
    -- A tax of several authorities is rounded several times.
    where abs((q.item_taxes ->> goods.product_id::text)::numeric - q.tax_amount * goods.amount / nullif(q.subtotal, 0)) > 0.03)
$$;

/**
 * What a cart comes to, by the store's own prices, offers, cards and tax settings; nothing of it is taken from the caller.
 * Offers that don't apply take nothing off, and `refusals` says why.
 */
create function app.price_cart(store uuid, cart jsonb) returns jsonb
language plpgsql stable set search_path = public as $$
declare
  lines app.cart_line[] := app.cart_lines(store, cart -> 'items');
  checkout uuid := cart ->> 'checkout_key';
  subtotal numeric := app.amount_of(lines);
  after_promotions record := app.apply_promotions(store, cart -> 'promotion_ids', lines, subtotal);
  after_campaigns record := app.apply_campaigns(store, cart -> 'campaign_ids', checkout, after_promotions.net);
  after_reward record := app.apply_reward(store, cart, subtotal, after_campaigns.net);
  rates tax_settings := (select t from tax_settings t where t.store_id = store);
  taxation record := app.tax_cart(store, cart, lines, after_reward.net, rates);
  before_gift numeric := after_reward.net + case when rates.prices_include_tax then 0 else taxation.tax end;
  card gift_cards;
  card_judgement record;
  gift numeric := 0;
  gift_refusal text;
begin
  if cart ->> 'gift_card_id' is not null then
    select * into card from gift_cards where id = (cart ->> 'gift_card_id')::uuid and store_id = store and environment = 'production';
    card_judgement := app.judge_gift_card(app.card_after_holds(card, checkout), lines, before_gift);
    gift := card_judgement.usable;
    gift_refusal := case when card.balance > 0 and card.balance <= app.held(card.id, checkout)
      then 'Another sale is being paid with this gift card.' else card_judgement.refusal end;
  end if;

  return jsonb_build_object(
    'subtotal', subtotal, 'subtotal_before_tax', subtotal - case when rates.prices_include_tax then taxation.tax else 0 end,
    'tax', taxation.tax,
    'tax_rate', case when taxation.quote is not null
        then app.quoted_rate(taxation.quote, lines, taxation.tax, before_gift - taxation.tax)
      when rates.auto_calculate_tax is false then 0 else coalesce(rates.default_tax_rate, 0) end,
    'prices_include_tax', coalesce(rates.prices_include_tax, false),
    'promotion_discount', subtotal - after_promotions.net, 'campaign_discount', after_promotions.net - after_campaigns.net,
    'automation_discount', after_reward.reward, 'gift_card_discount', gift, 'before_gift', before_gift, 'total', before_gift - gift,
    'gift_card_valid', case when cart ->> 'gift_card_id' is not null then gift_refusal is null end, 'gift_card_reason', gift_refusal,
    'promotion_discounts', after_promotions.discounts, 'campaign_discounts', after_campaigns.discounts,
    'lines', to_jsonb(lines), 'gifts', after_promotions.gifts,
    'refusals', to_jsonb(array_remove(after_promotions.refusals || after_campaigns.refusals || after_reward.refusal || gift_refusal, null)),
    'gift_card_id', case when gift > 0 then card.id end, 'tax_source', case when taxation.quote is not null then 'automatic' end,
    'tax_quote_id', taxation.quote, 'rewards', after_reward.rewards);
end $$;

/** The totals that the till shows and charges. With a checkout key they are stored, as a payment may arrive later. */
create function compute_checkout_totals(p_store_id uuid, p_input jsonb) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  totals jsonb;
begin
  perform app.require(p_store_id, 'create_sales');
  totals := app.price_cart(p_store_id, p_input);
  if p_input ->> 'checkout_key' is not null then
    insert into app.checkouts (store_id, key, total, totals)
    values (p_store_id, (p_input ->> 'checkout_key')::uuid, (totals -> 'total')::numeric, totals)
    on conflict (store_id, key, total, digest) do update set updated_at = now();
  end if;
  return totals - '{lines,gifts,refusals,gift_card_id,tax_source,tax_quote_id,rewards}'::text[] || jsonb_build_object('new_prices', (
    select coalesce(jsonb_object_agg(l.variant_id, l.price), '{}')
    from jsonb_to_recordset(totals -> 'lines') l (variant_id uuid, price numeric)
    join jsonb_to_recordset(p_input -> 'items') i (variant_id uuid, price numeric) on i.variant_id = l.variant_id and i.price <> l.price));
end $$;
select app.callable('compute_checkout_totals');
comment on function compute_checkout_totals is '{{
  subtotal: number; subtotal_before_tax: number; tax: number; tax_rate: number | null; prices_include_tax: boolean
  promotion_discount: number; campaign_discount: number; automation_discount: number; gift_card_discount: number
  before_gift: number; total: number; gift_card_valid: boolean | null; gift_card_reason: string | null
  promotion_discounts: { promotion_id: string; discount: number }[]; campaign_discounts: { campaign_id: string; discount: number }[]
  new_prices: Record<string, number>
}}';

/** Whether a promotion applies to a cart of {product_id, quantity, price}, and what it takes off. */
create function compute_promotion_discount(p_promotion_id text, p_store_id uuid, p_cart jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  lines app.cart_line[] := app.cart_lines(p_store_id, p_cart);
  promotion promotions;
  judgement record;
begin
  perform app.require(p_store_id);
  select * into promotion from promotions where id::text = p_promotion_id and store_id = p_store_id and environment = 'production';
  judgement := app.judge_promotion(promotion, lines, app.amount_of(lines));
  return jsonb_build_object('eligible', judgement.refusal is null, 'discount', judgement.discount,
    'reason', coalesce(judgement.refusal, ''), 'type', coalesce(promotion.type, ''));
end $$;
select app.callable('compute_promotion_discount');
comment on function compute_promotion_discount is '{{ eligible: boolean; discount: number; reason: string; type: string }}';

-- == the commit ==

/** Removes the sold and free items from stock: the scanned units, else the oldest. */
create function app.take_sold(store uuid, items jsonb) returns void
language plpgsql set search_path = public as $$
declare
  line record;
  taken text[];
  shortages text[];
begin
  perform app.lock_stock(array(select i.variant_id from jsonb_to_recordset(items) i (variant_id uuid)
    join product_variants v on v.id = i.variant_id and v.store_id = store));
  for line in
    select i.variant_id, sum(i.quantity) as units, array(
      select code.code from jsonb_to_recordset(items) c (variant_id uuid, quantity numeric, scanned_barcodes jsonb),
        jsonb_array_elements_text(c.scanned_barcodes) with ordinality code (code, position)
      where c.variant_id = i.variant_id and code.position <= c.quantity) as codes
    from jsonb_to_recordset(items) i (variant_id uuid, quantity numeric) group by i.variant_id order by i.variant_id
  loop
    taken := '{}';
    if line.codes <> '{}' and (select tracking_mode from product_variants where id = line.variant_id) = 'barcode' then
      with units as (
        update barcode_inventory set status = 'sold' where id in (
          select id from barcode_inventory
          where store_id = store and variant_id = line.variant_id and barcode = any (line.codes) and status = 'available' and deleted_at is null
          for no key update skip locked)
        returning barcode)
      select array(select barcode from units) into taken;
      if cardinality(taken) < cardinality(line.codes) then
        taken := taken || app.swap_units_to_pack(store, line.variant_id, line.codes);
      end if;
      if cardinality(taken) < cardinality(line.codes) then
        raise exception 'insufficient_stock: % no longer available',
          (select string_agg(code, ', ') from unnest(line.codes) code where code <> all (taken));
      end if;
    end if;
    if line.units > cardinality(taken) then
      shortages := shortages || app.take_stock(store, line.variant_id, line.units - cardinality(taken));
    end if;
  end loop;
  perform app.refuse_short(shortages);
end $$;

/** The usual price of the free items that a promotion gave. If two promotions offer a product, the first one counts. */
create function app.worth_given(totals jsonb, free_items jsonb, promotion uuid) returns numeric
language sql immutable as $$
  with free_units as (
    select l.product_id::text as product, sum(g.quantity) as units, sum(g.quantity * l.price) as worth
    from jsonb_to_recordset(free_items) g (variant_id uuid, quantity numeric)
    join (select distinct * from jsonb_to_recordset(totals -> 'lines') l (variant_id uuid, product_id uuid, price numeric)) l
      using (variant_id)
    group by 1
  ), offered_gifts as (
    select promotion_id, product, units, sum(units) over (partition by product order by place) - units as earlier
    from rows from (jsonb_to_recordset(totals -> 'gifts') as (promotion_id uuid, "productId" text, quantity numeric))
      with ordinality o (promotion_id, product, units, place)
  )
  select round(coalesce(sum(least(o.units, greatest(0, f.units - o.earlier)) * f.worth / f.units), 0), 2)
  from offered_gifts o join free_units f using (product) where o.promotion_id = promotion
$$;

/** Charges a sale's discounts to its gift card and campaigns, and updates the figures of its offers and customer. */
create function app.settle_offers(store uuid, totals jsonb, buyer uuid, free_items jsonb default '[]') returns void
language plpgsql set search_path = public as $$
declare
  total numeric := totals -> 'total';
  share numeric := totals -> 'gift_card_discount';
  card uuid := totals ->> 'gift_card_id';
  offer record;
begin
  if share > 0 then
    update gift_cards set balance = balance - share, last_used = now(), redemption_count = coalesce(redemption_count, 0) + 1 where id = card;
  end if;

  for offer in select * from jsonb_to_recordset(totals -> 'campaign_discounts') c (campaign_id uuid, discount numeric) order by campaign_id loop
    update campaigns set budget_spent = coalesce(budget_spent, 0) + offer.discount, conversions = coalesce(conversions, 0) + 1,
      revenue = coalesce(revenue, 0) + total
    where id = offer.campaign_id;
  end loop;

  for offer in select * from jsonb_to_recordset(totals -> 'promotion_discounts') p (promotion_id uuid, discount numeric) order by promotion_id loop
    update promotions set usage_count = coalesce(usage_count, 0) + 1,
      total_discount_given = coalesce(total_discount_given, 0) + offer.discount + app.worth_given(totals, free_items, id),
      attributed_revenue = coalesce(attributed_revenue, 0) + total
    where id = offer.promotion_id;
  end loop;

  update customer_stores set total_purchases = coalesce(total_purchases, 0) + 1, total_spent = coalesce(total_spent, 0) + total, last_purchase_date = now()
  where customer_id = buyer and store_id = store;
end $$;

/** Whether the offers of a priced cart include these free items, each of them the cheapest size in the cart. */
create function app.gives_away(totals jsonb, free_items jsonb) returns boolean language sql immutable as $$
  select not exists (
    select from jsonb_to_recordset(free_items) g (variant_id uuid, quantity numeric)
    left join (
      select distinct variant_id, product_id, price = min(price) over (partition by product_id) as is_cheapest
      from jsonb_to_recordset(totals -> 'lines') l (variant_id uuid, product_id uuid, price numeric)) v using (variant_id)
    group by v.product_id
    having not bool_and(coalesce(v.is_cheapest and g.quantity > 0 and g.quantity = trunc(g.quantity), false)) or sum(g.quantity) > (
      select coalesce(sum(a.quantity), 0) from jsonb_to_recordset(totals -> 'gifts') a ("productId" text, quantity numeric)
      where a."productId" = v.product_id::text))
$$;

/** On what terms an item is free: its usual price, and what the customer has to buy and keep. */
create function app.gift_terms(totals jsonb, variant uuid) returns jsonb language sql immutable as $$
  select jsonb_build_object('price', l.price, 'needs', a.needs)
  from jsonb_to_recordset(totals -> 'lines') l (variant_id uuid, product_id text, price numeric)
  join jsonb_to_recordset(totals -> 'gifts') a ("productId" text, needs jsonb) on a."productId" = l.product_id
  where l.variant_id = variant limit 1
$$;

/** The totals quoted for a sale's checkout; null if this total was never quoted. */
create function app.quoted_totals(store uuid, payload jsonb) returns jsonb language sql stable as $$
  select c.totals from app.checkouts c
  where c.store_id = store and c.key = (payload ->> 'checkout_key')::uuid and c.total = (payload ->> 'total')::numeric
    and (select jsonb_agg(jsonb_build_array(variant_id, quantity))
         from jsonb_to_recordset(c.totals -> 'lines') l (variant_id uuid, quantity numeric))
      = (select jsonb_agg(jsonb_build_array(variant_id, quantity))
         from jsonb_to_recordset(payload -> 'items') i (variant_id uuid, quantity numeric))
  -- The cart may have been priced again while the customer paid.
  order by app.gives_away(c.totals, coalesce(payload -> 'free_items', '[]')) desc,
    c.totals ->> 'gift_card_id' is not distinct from payload ->> 'gift_card_id' desc,
    (c.totals -> 'promotion_discounts', c.totals -> 'campaign_discounts')
      is not distinct from (payload -> 'promotion_discounts', payload -> 'campaign_discounts') desc, c.updated_at desc
  limit 1
$$;

/** Refuses to reuse the key of a completed checkout with other items or another payment, which would be lost. */
create function app.require_same_sale(existing_sale sales, payload jsonb) returns void
language plpgsql stable set search_path = public as $$
begin
  if existing_sale.total is distinct from (payload ->> 'total')::numeric or exists (
    select from (
      select variant_id, quantity from jsonb_to_recordset(payload -> 'items') i (variant_id uuid, quantity numeric)
      union all
      select inventory_id, -quantity from sale_items where sale_id = existing_sale.id and not coalesce(items -> 'isFreeItem' = 'true', false)
    ) difference group by variant_id having sum(quantity) <> 0
  ) then
    raise exception 'This checkout was already completed with other items or a total of %. Start a new sale.', existing_sale.total;
  end if;
  if (existing_sale.payment_provider, existing_sale.payment_reference)
    is distinct from (coalesce(payload ->> 'payment_provider', 'manual'), payload ->> 'payment_reference') then
    raise exception 'This sale was already completed and paid (%). Refund the second payment.', existing_sale.payment_method;
  end if;
end $$;

/** The totals quoted for a sale that is paid, else those of the cart as it is now, which must be what the till asks for. */
create function app.price_sale(store uuid, payload jsonb, is_paid boolean) returns jsonb
language plpgsql set search_path = public as $$
declare
  till_total numeric := payload ->> 'total';
  totals jsonb;
begin
  -- A total of 0 is never quoted for payment.
  if is_paid and till_total > 0 then totals := app.quoted_totals(store, payload); end if;
  if totals is not null then return totals; end if;
  -- Locked, so that the balance includes what other tills have just charged.
  perform from gift_cards where store_id = store and id = (payload ->> 'gift_card_id')::uuid for update;
  totals := app.price_cart(store, jsonb_build_object(
    'checkout_key', payload -> 'checkout_key', 'items', payload -> 'items', 'gift_card_id', payload -> 'gift_card_id',
    'automation_rule_id', payload #> '{applied_automation_rules,0,id}',
    'promotion_ids', jsonb_path_query_array(payload, '$.applied_promotions[*].id'),
    'campaign_ids', jsonb_path_query_array(payload, '$.applied_campaigns[*].id'),
    'charged_tax', case when payload ->> 'tax_source' = 'automatic' then payload -> 'tax_amount' end));
  if till_total is distinct from (totals -> 'total')::numeric then
    raise exception '%', concat_ws(' ', format('The sale now comes to %s instead of %s.', round((totals ->> 'total')::numeric, 2), round(till_total, 2)),
      (select string_agg(reason, ' ') from jsonb_array_elements_text(totals -> 'refusals') reason));
  elsif (payload ->> 'gift_card_amount')::numeric <> (totals -> 'gift_card_discount')::numeric then
    raise exception 'The gift card now pays % instead of %.', round((totals ->> 'gift_card_discount')::numeric, 2),
      round((payload ->> 'gift_card_amount')::numeric, 2);
  end if;
  return totals;
end $$;

create function app.insert_sale(store uuid, payload jsonb, totals jsonb, method text, payment uuid) returns sales
language plpgsql set search_path = public as $$
declare
  sale sales;
begin
  insert into sales (store_id, checkout_key, customer_id, created_by, processed_by_name, user_store_role, total, subtotal_before_tax, tax_amount,
    tax_source, tax_breakdown, total_cogs, payment_method, payment_provider, payment_reference, paystack_channel, change, discount_total,
    discount_breakdown, gift_card_amount, automation_reward, applied_promotions, applied_campaigns, applied_automation_rules, used_gift_cards,
    earned_share)
  select store, (payload ->> 'checkout_key')::uuid, (payload ->> 'customer_id')::uuid, app.user_id(),
    coalesce((select name from users where id = app.user_id()), payload ->> 'processed_by_name'),
    coalesce((select role from app.memberships() m where m.store_id = store limit 1), payload ->> 'user_store_role'),
    t.total, t.subtotal_before_tax, t.tax, t.tax_source, case when t.tax_source is not null then nullif(payload -> 'tax_breakdown', 'null') end,
    (select coalesce(sum(v.cost_price * l.quantity), 0)
     from jsonb_to_recordset(totals -> 'lines') l (variant_id uuid, quantity numeric) join product_variants v on v.id = l.variant_id),
    method, coalesce(payload ->> 'payment_provider', 'manual'),
    payload ->> 'payment_reference',
    coalesce(payload ->> 'paystack_channel', (select channel from app.payments where id = payment)),
    case when method = 'cash' then coalesce((payload ->> 'change')::numeric, 0) else 0 end,
    t.promotion_discount + t.campaign_discount + t.automation_discount,
    jsonb_build_object('subtotal', t.subtotal, 'promotions_total', t.promotion_discount, 'campaigns_total', t.campaign_discount,
      'automation_total', t.automation_discount, 'gift_cards_total', t.gift_card_discount,
      'total_discounts', t.promotion_discount + t.campaign_discount + t.automation_discount + t.gift_card_discount, 'final_total', t.total),
    t.gift_card_discount, t.automation_discount,
    (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name, 'type', type)), '[]') from promotions
     where store_id = store and id in (select promotion_id from jsonb_to_recordset(totals -> 'promotion_discounts') d (promotion_id uuid))),
    (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name, 'type', type)), '[]') from campaigns
     where store_id = store and id in (select campaign_id from jsonb_to_recordset(totals -> 'campaign_discounts') d (campaign_id uuid))),
    t.rewards,
    (select jsonb_agg(jsonb_build_object('id', id, 'code', code, 'amount_used', t.gift_card_discount)) from gift_cards where id = t.gift_card_id),
    app.earned_share(t.total + t.gift_card_discount - t.tax, t.subtotal)
  from jsonb_to_record(totals) t (tax_source text, rewards jsonb, gift_card_id uuid, subtotal numeric, subtotal_before_tax numeric, tax numeric, total numeric, promotion_discount numeric,
    campaign_discount numeric, automation_discount numeric, gift_card_discount numeric)
  returning * into sale;
  return sale;
end $$;

/**
 * Each priced line with its scanned units, its share of what bundles save and its own tax, and what is given away. They are
 * a microsecond apart, so that every later receipt lists them as the first did.
 */
create function app.insert_sold_items(sale sales, items jsonb, free_items jsonb, totals jsonb) returns void
language sql set search_path = public as $$
  with lines as (
    select l.*, round(l.price * l.quantity, 2) as subtotal, v.product_id::text as product, v.tracking_mode
    from rows from (jsonb_to_recordset(items) as (variant_id uuid, quantity numeric, price numeric, item jsonb))
      with ordinality l (variant_id, quantity, price, item, place)
    join product_variants v on v.id = l.variant_id
  ), bundles as (
    select d.discount, jsonb_path_query_array(p.bundle_products, '$[*].productId') as products
    from jsonb_to_recordset(totals -> 'promotion_discounts') d (promotion_id uuid, discount numeric)
    join promotions p on p.id = d.promotion_id and p.type = 'bundle'
  ), discounted as (
    select l.*, sum(l.subtotal) over (partition by l.product) as product_subtotal, least(l.subtotal, coalesce((
      select sum(round(b.discount * l.subtotal / nullif((select sum(o.subtotal) from lines o where b.products ? o.product), 0), 2))
      from bundles b where b.products ? l.product), 0)) as own_discount
    from lines l
  )
  insert into sale_items (store_id, sale_id, inventory_id, quantity, price, subtotal, own_discount, own_tax, tracking_mode, items, created_at)
  select sale.store_id, sale.id, l.variant_id, l.quantity, l.price, l.subtotal, l.own_discount,
    (q.item_taxes ->> l.product)::numeric * (l.subtotal - l.own_discount) / nullif(l.product_subtotal, 0),
    l.tracking_mode, coalesce(l.item, '{}') - 'isFreeItem' || jsonb_build_object('price', l.price, 'quantity', l.quantity),
    now() + l.place * interval '1 microsecond'
  from discounted l left join app.tax_quotes q on q.id = (totals ->> 'tax_quote_id')::uuid
  union all
  select sale.store_id, sale.id, g.variant_id, g.quantity, 0, 0, 0, null, v.tracking_mode,
    coalesce(g.item, '{}') || jsonb_build_object('isFreeItem', true, 'quantity', g.quantity, 'gift', app.gift_terms(totals, g.variant_id)),
    now() + (jsonb_array_length(items) + g.place) * interval '1 microsecond'
  from rows from (jsonb_to_recordset(free_items) as (variant_id uuid, quantity numeric, item jsonb))
    with ordinality g (variant_id, quantity, item, place)
  join product_variants v on v.id = g.variant_id;
$$;

/** Nothing of a completed checkout waits any longer. */
create function app.end_checkout(store uuid, checkout uuid) returns void language plpgsql set search_path = public as $$
begin
  -- Or it would take the next customer's payment of the same amount.
  update pending_c2b_payments set expires_at = now()
  where store_id = store and status = 'pending' and expires_at > now() and checkout_key = checkout;
  delete from app.checkouts where store_id = store and key = checkout;
  delete from app.holds where store_id = store and checkout_key = checkout;
  -- Also deletes a few abandoned checkouts.
  delete from app.checkouts where (store_id, key, total, digest) in (
    select c.store_id, c.key, c.total, c.digest from app.checkouts c where c.updated_at < now() - interval '7 days' limit 20 for update skip locked);
end $$;

/** What the till hears of a sale, with the codes of its units by variant, those that were paid for first. */
create function app.sale_answer(sale uuid) returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object('sale_id', sale, 'journal_entry_id', null, 'unit_codes', coalesce(jsonb_object_agg(variant, codes), '{}'))
  from (
    select i.inventory_id as variant, jsonb_agg(code order by app.read_line(i.items) -> 'isFreeItem' is not distinct from 'true', place) as codes
    from sale_items i, unnest(app.sold_codes(i)) with ordinality sold_unit (code, place)
    where i.sale_id = sale group by 1) units
$$;

/**
 * Commits a sale in one transaction. The till sends items, offers and payment; all amounts are computed here, and a total
 * that differs is refused. A sale that is already paid is recorded at its quoted total, and is refused only for missing
 * stock, or for a gift card or budget that it hadn't reserved and that is spent by now. The checkout key makes it
 * idempotent: a repeated call returns the first sale.
 */
create function create_pos_sale(p_store_id uuid, p_payload jsonb) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  items jsonb := coalesce(p_payload -> 'items', '[]');
  free_items jsonb := coalesce(p_payload -> 'free_items', '[]');
  checkout uuid := p_payload ->> 'checkout_key';
  buyer uuid := p_payload ->> 'customer_id';
  sale sales;
  money record;
  totals jsonb;
begin
  perform app.require(p_store_id, 'create_sales');
  if checkout is not null then
    perform pg_advisory_xact_lock(hashtextextended(checkout::text, 0));
    select * into sale from sales where store_id = p_store_id and checkout_key = checkout;
    if sale.id is not null then
      perform app.require_same_sale(sale, p_payload);
      return app.sale_answer(sale.id);
    end if;
  end if;
  if items = '[]' then raise exception 'The cart is empty.'; end if;
  perform app.require_own_customer(p_store_id, buyer);

  money := app.claim_payment(p_store_id, p_payload, (p_payload ->> 'total')::numeric);
  totals := app.price_sale(p_store_id, p_payload, money.reported);
  if not app.gives_away(totals, free_items) then
    raise exception 'No offer of this sale gives these products away.';
  end if;

  select jsonb_agg(i.item || l.line order by i.position) into items
  from jsonb_array_elements(items) with ordinality i (item, position)
  join jsonb_array_elements(totals -> 'lines') with ordinality l (line, position) on l.position = i.position;
  perform app.require_covered(p_store_id, checkout, totals);
  perform app.take_sold(p_store_id, items || free_items);
  perform app.settle_offers(p_store_id, totals, buyer, free_items);

  sale := app.insert_sale(p_store_id, p_payload, totals, money.method, money.payments[1]);
  perform app.record_sale_tax(sale, totals);
  perform app.insert_sold_items(sale, items, free_items, totals);
  perform app.settle_payment(payment, 'sale', sale.id) from unnest(money.payments) payment;
  perform app.end_checkout(p_store_id, checkout);
  return app.sale_answer(sale.id);
end $$;
select app.callable('create_pos_sale');
comment on function create_pos_sale is
  '{{ sale_id: string; journal_entry_id: string | null; unit_codes: Record<string, string[]> }}';

/** A sold line; older sales store theirs as JSON text. */
create function app.read_line(stored_line jsonb) returns jsonb language plpgsql immutable as $$
begin
  return case jsonb_typeof(stored_line) when 'string' then (stored_line #>> '{}')::jsonb else stored_line end;
exception when invalid_text_representation then
  return null;
end $$;

/** The codes that the till scanned or named for a sold line. */
create function app.sold_codes(line sale_items) returns text[] language sql immutable set search_path = public as $$
  select array(
    select code from (select app.read_line(line.items) -> 'scannedBarcodes' as codes) scan,
      jsonb_array_elements_text(case jsonb_typeof(codes) when 'array' then codes else '[]' end) with ordinality sold_unit (code, place)
    where place <= line.quantity order by place)
$$;

/** A sold line's product with its size, as the till names them. A free line is stored under its full name. */
create function app.sold_name(line jsonb) returns text language sql immutable as $$
  select concat_ws(', ', nullif(line ->> 'name', ''), case when line -> 'isFreeItem' is distinct from 'true' then coalesce(
    (select string_agg(value, ', ') from jsonb_each_text(nullif(line -> 'variant_attributes', 'null'))
      -- Copies of other fields, which tell no sizes apart.
      where key not in ('condition', 'gtin', 'mpn')),
    nullif(nullif(line ->> 'variant_name', ''), 'Default')) end)
$$;

/** The receipt of one sale, for anyone who knows its id. */
create function get_public_sale(p_sale_id uuid) returns table (
  id uuid, created_at timestamptz, is_walk_in boolean, payment_method text, total numeric, change numeric, currency jsonb, items jsonb, store jsonb
) language sql stable security definer set search_path = public as $$
  select s.id, s.created_at, s.customer_id is null, s.payment_method, s.total, s.change,
    coalesce(
      (select jsonb_build_object('code', c.currency_code, 'symbol', c.currency_symbol) from store_currencies c where c.store_id = s.store_id and c.is_default limit 1),
      jsonb_build_object('code', coalesce(o.currency, 'USD'), 'symbol', null)),
    (select coalesce(jsonb_agg(jsonb_build_object('name', nullif(app.sold_name(l.line), ''), 'quantity', i.quantity, 'price', i.price, 'subtotal', i.subtotal,
      'is_free', coalesce(l.line -> 'isFreeItem' = 'true', false)) order by i.created_at), '[]')
     from sale_items i cross join lateral (select app.read_line(i.items) as line) l where i.sale_id = s.id),
    jsonb_build_object('store_name', o.store_name, 'address', coalesce(o.full_address, o.address), 'city', o.city, 'country', o.country,
      'phone', o.phone, 'email', o.email)
  from sales s join stores o on o.id = s.store_id
  where s.id = p_sale_id
$$;
select app.callable('get_public_sale', true);
comment on function get_public_sale is '{{
  id: string; created_at: string; is_walk_in: boolean; payment_method: string; total: number; change: number | null
  currency: { code: string; symbol: string | null }
  items: { name: string | null; quantity: number; price: number; subtotal: number; is_free: boolean }[]
  store: { store_name: string; address: string | null; city: string | null; country: string | null; phone: string | null; email: string | null }
}[]}';
