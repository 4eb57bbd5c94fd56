-- Returns of sales and online orders, and the store credit that they issue.

create table store_credits (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  store_id uuid not null,
  customer_id uuid not null,
  amount numeric,
  balance numeric,
  status text default 'active' check (status in ('active', 'depleted', 'expired', 'void')),
  source_type text check (source_type in ('return_offer', 'return_exchange', 'manual', 'adjustment')),
  source_return_id uuid,
  created_at timestamptz not null default now()
);

create table store_credit_transactions (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table returns (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  original_sale_id uuid,
  online_order_id uuid,
  exchange_sale_id uuid,
  customer_id uuid,
  idempotency_key uuid,
  return_number text,
  channel text check (channel in ('online', 'pos')),
  return_type text check (return_type in ('full_refund', 'partial_refund', 'exchange', 'store_credit')),
  reason_code text,
  reason_description text,
  status text not null default 'pending' check (status in ('pending', 'approved', 'processed', 'cancelled')),
  total_return_amount numeric,
  refund_amount numeric,
  refund_method text,
  gift_card_refund numeric not null default 0,
  gift_card_code text,
  credit_offer_status text check (credit_offer_status in ('pending', 'accepted', 'refund_requested')),
  credit_offer_amount numeric,
  notes text,
  return_date timestamptz default now(),
  processed_at timestamptz,
  processed_by text,
  created_at timestamptz not null default now()
);
comment on column returns.gift_card_refund is 'The share of refund_amount that a gift card had paid, and that goes back onto gift_card_code.';

create table return_items (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  return_id uuid not null,
  source_item_id uuid,
  inventory_id uuid,
  product_name text,
  image text,
  quantity_returned numeric,
  unit_price numeric,
  return_amount numeric,
  tax_amount numeric not null default 0,
  added_tax numeric not null default 0,
  condition text check (condition in ('sellable', 'damaged', 'defective', 'expired')),
  item_status text not null default 'pending' check (item_status in ('pending', 'approved', 'rejected')),
  rejection_reason text,
  restocked boolean default false,
  restock_date timestamptz,
  media jsonb,
  unit_codes text[]
);
comment on column return_items.media is '{string[]}';
comment on column return_items.unit_codes is
  'The codes of the returned units that the till had scanned; null for items recorded before these were asked for.';
comment on column return_items.source_item_id is 'The line of the sale or online order.';
comment on column return_items.return_amount is 'What was paid for these units: after discounts, with tax_amount.';
comment on column return_items.added_tax is 'tax_amount where it was charged on top of the price, else 0.';

-- == keys and policies ==

alter table store_credits add constraint store_credits_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table store_credits add constraint store_credits_customer_id_fkey foreign key (customer_id) references customers (id);
alter table store_credits add constraint store_credits_source_return_id_fkey foreign key (source_return_id) references returns (id);
alter table store_credit_transactions add constraint store_credit_transactions_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on store_credits (store_id, created_at desc);
create index on store_credits (customer_id);

create unique index returns_return_number_key on returns (store_id, return_number);
create unique index returns_idempotency_key on returns (store_id, idempotency_key);
create index on returns (store_id, created_at desc);
create index on returns (original_sale_id);
create index on returns (exchange_sale_id);
create index on returns (online_order_id);
create index on returns (customer_id);
create index on return_items (return_id);
create index on return_items (source_item_id);
create index on store_credits (source_return_id);

alter table returns
  add constraint returns_store_id_fkey foreign key (store_id) references stores (id) on delete cascade,
  add constraint returns_original_sale_id_fkey foreign key (store_id, original_sale_id) references sales (store_id, id),
  add constraint returns_exchange_sale_id_fkey foreign key (store_id, exchange_sale_id) references sales (store_id, id),
  add constraint returns_online_order_id_fkey foreign key (store_id, online_order_id) references online_orders (store_id, id),
  add constraint returns_customer_id_fkey foreign key (customer_id) references customers (id);
alter table return_items
  add constraint return_items_return_id_fkey foreign key (return_id) references returns (id) on delete cascade;

select app.members('returns', '{view_returns}', '{view_returns}', rights := 'delete',
  only_rows := $$status = 'pending'$$);
select app.members('return_items', '{view_returns}',
  store := '(select r.store_id from returns r where r.id = return_id)');
select app.members('store_credits', '{view_returns}');
create policy "returns staff read" on online_orders for select to authenticated
  using (store_id = any ((select app.stores('{view_returns}'))::uuid[]) and id in (select online_order_id from returns));

create view returns_list with (security_invoker = true) as
select r.id, r.store_id, r.environment, r.return_number, coalesce(r.channel, 'pos') as channel, r.return_type,
  r.reason_code, r.status, r.total_return_amount, r.credit_offer_status, r.return_date, r.created_at,
  exists (select from refunds f where f.return_id = r.id and f.sent_at is null) as has_unsent_refund,
  -- For whoever counts a drawer: what left it, and who paid that. Old returns by card noted no refund.
  case when lower(r.refund_method) = 'cash' or exists (select from refunds f where f.return_id = r.id)
    then r.refund_amount - r.gift_card_refund - coalesce((
      select sum(f.amount) from refunds f where f.return_id = r.id
        and not (f.sent_at is not null and (f.in_cash or lower(f.provider) = 'cash' and not f.by_transfer))), 0)
    end as cash_refund,
  coalesce((
    select string_agg(distinct coalesce(f.sent_by, r.processed_by), ', ') from refunds f
    where f.return_id = r.id and f.sent_at is not null and (f.in_cash or lower(f.provider) = 'cash' and not f.by_transfer)
  ), r.processed_by) as cash_paid_by,
  -- An online order names its shopper also once the store has deleted them as a customer.
  r.customer_id, coalesce(c.name, o.customer_name) as customer_name,
  -- The list shows "wrong_size" as "Wrong Size", so both are found.
  concat_ws(E'\n', r.return_number, coalesce(c.name, o.customer_name) collate "default", r.reason_description, r.reason_code,
    replace(r.reason_code, '_', ' '), '#' || left(r.original_sale_id::text, 8), o.order_number) as search_text
from returns r
left join customers c on c.id = r.customer_id
left join online_orders o on o.store_id = r.store_id and o.id = r.online_order_id;
select app.always('returns_list', 'id', 'channel', 'status', 'created_at', 'has_unsent_refund');

create view store_credits_list with (security_invoker = true) as
select s.id, s.store_id, s.environment, s.customer_id, c.name as customer_name, c.email as customer_email,
  coalesce(s.amount, 0) as amount, coalesce(s.balance, 0) as balance, s.status, s.source_type,
  s.source_return_id, r.return_number, g.code as gift_card_code, s.created_at,
  concat_ws(E'\n', c.name collate "default", c.email, r.return_number) as search_text
from store_credits s
left join customers c on c.id = s.customer_id
left join gift_cards g on g.id = s.id and g.deleted_at is null
left join returns r on r.id = s.source_return_id;
select app.always('store_credits_list', 'id', 'amount', 'balance', 'created_at');
grant select on returns_list, store_credits_list to authenticated, service_role;

-- == procedures ==

select app.emits('returns', 'payment.refunded', 'update',
  '{id,return_number,channel,original_sale_id,online_order_id,customer_id,refund_amount,refund_method}',
  $$new.status = 'processed' and old.status <> 'processed' and new.refund_amount > 0
    and new.refund_method not in ('store_credit', 'refunded_with_order')$$);

-- == what is left to return ==

/**
 * The lines of a sale or order, each with its share of what was paid (gift cards included, shipping not) and of
 * the tax, which is its own where rates differ. Shares are differences of rounded running totals, so they add up to the
 * cent.
 */
create function app.paid_lines(store uuid, is_order boolean, source uuid) returns table (
  id uuid, variant_id uuid, name text, image text, quantity numeric, paid numeric, tax numeric, is_tax_added boolean
) language sql stable set search_path = public as $$
  with lines as (
    select i.id, i.inventory_id as variant_id, i.quantity, i.subtotal, i.subtotal - i.own_discount as value, i.own_tax,
      sold_item.line ->> 'image' as image, coalesce(nullif(sold_item.line ->> 'name', ''), p.name collate "default") as product,
      -- A free line is stored under its full name.
      case when sold_item.line -> 'isFreeItem' = 'true' and sold_item.line ->> 'name' <> '' then null
        else nullif(coalesce(nullif(sold_item.line ->> 'variant_name', ''), v.name collate "default"), 'Default') end as variant
    from sale_items i cross join lateral (select app.read_line(i.items) as line) sold_item
    left join product_variants v on v.id = i.inventory_id
    left join products p on p.id = v.product_id
    where not is_order and i.sale_id = source and i.store_id = store
    union all
    select i.id, i.variant_id, i.quantity, i.total_price, i.total_price, null, null, i.product_name, nullif(v.name, 'Default')
    from online_order_items i left join product_variants v on v.id = i.variant_id
    where is_order and i.order_id = source and i.store_id = store and i.environment = 'production'
  ), purchase as (
    select goods, least(goods, coalesce(t.tax, 0)) as tax,
      coalesce(goods + coalesce(t.discount, 0) - (select sum(subtotal) from lines) > least(goods, t.tax) / 2, false) as is_tax_added
    from app.takings(store, is_order, source) t, greatest(0, t.total + t.gift_card
      - coalesce((select shipping_amount from online_orders o where is_order and o.id = source), 0)) goods
  ), taxation as (
    -- Where a line's price includes the tax, it can't bear more than was paid for it: all then bear the same rate.
    select coalesce(sum(l.own_tax) > 0 and (bool_or(p.is_tax_added)
      or max(p.tax * l.own_tax / nullif(l.value, 0)) * sum(l.value) <= max(p.goods) * sum(l.own_tax)), false) as is_own
    from lines l cross join purchase p
  ), shares as (
    select l.*, t.is_own, case when t.is_own then coalesce(l.own_tax, 0) else l.value end as tax_value
    from lines l cross join taxation t
  ), running as (
    select *, sum(value) over (order by id) as upto, nullif(sum(value) over (), 0) as whole,
      sum(tax_value) over (order by id) as tax_upto, nullif(sum(tax_value) over (), 0) as tax_whole from shares
  )
  select l.id, l.variant_id,
    case when strpos(' ' || l.product || ' ', ' ' || l.variant || ' ') = 0 then l.product || ' – ' || l.variant
      else coalesce(l.product, l.variant, 'Unknown Product') end,
    l.image, l.quantity,
    coalesce(round(spread * l.upto / l.whole, 2) - round(spread * (l.upto - l.value) / l.whole, 2), 0)
      + case when l.is_own and p.is_tax_added then share.tax else 0 end,
    share.tax, p.is_tax_added
  from running l cross join purchase p
  -- Tax of a line's own that came on top of its price is not spread over the others.
  cross join lateral (select case when l.is_own and p.is_tax_added then p.goods - p.tax else p.goods end as spread) paid
  cross join lateral (select coalesce(round(p.tax * l.tax_upto / l.tax_whole, 2)
    - round(p.tax * (l.tax_upto - l.tax_value) / l.tax_whole, 2), 0) as tax) share
$$;

/** What returns hold of a line. An item counts from the moment it is recorded until it is rejected or deleted. */
create function app.claimed(line uuid, except_item uuid default null, out units numeric, out amount numeric, out tax numeric)
language sql stable set search_path = public as $$
  select coalesce(sum(i.quantity_returned), 0), coalesce(sum(i.return_amount), 0), coalesce(sum(i.tax_amount), 0)
  from return_items i join returns r on r.id = i.return_id
  where i.source_item_id = line and i.quantity_returned > 0 and i.id is distinct from except_item and i.item_status <> 'rejected'
    and r.status <> 'cancelled'
$$;

create function app.count_returned() returns trigger language plpgsql security definer set search_path = public as $$
declare
  line uuid := coalesce(new.source_item_id, old.source_item_id);
begin
  -- Locked first, so that the sum sees what a concurrent return has just written.
  perform from sale_items where id = line for no key update;
  update sale_items set quantity_returned = (app.claimed(line)).units where id = line;
  return null;
end $$;
create trigger count_returned after insert or delete or update of item_status on return_items
for each row execute function app.count_returned();

/** The codes that the till scanned for a line and that are still with the customer. */
create function app.codes_left(line uuid) returns text[] language sql stable set search_path = public as $$
  select array(
    select code.code from sale_items i, unnest(app.sold_codes(i)) with ordinality code (code, place)
    where i.id = line
      and exists (select from barcode_inventory u
        where u.variant_id = i.inventory_id and u.barcode = code.code and u.status = 'sold')
      and not exists (select from return_items ri join returns r on r.id = ri.return_id
        where ri.source_item_id = line and ri.item_status <> 'rejected' and r.status <> 'cancelled'
          and code.code = any (ri.unit_codes))
    order by code.place)
$$;

/** The codes of the units that come back. They have to be named unless all that is left of the line does. */
create function app.returned_codes(item return_items, chosen_codes text[]) returns text[]
language plpgsql stable set search_path = public as $$
declare
  codes text[] := app.codes_left(item.source_item_id);
  units numeric := coalesce((select quantity from sale_items where id = item.source_item_id), 0)
    - (app.claimed(item.source_item_id, item.id)).units;
begin
  if codes = '{}' or item.quantity_returned >= units then return codes; end if;
  chosen_codes := array(select distinct unnest(chosen_codes));
  if not chosen_codes <@ codes or cardinality(chosen_codes) > item.quantity_returned then
    raise exception 'The chosen units of "%" are not those that can come back. Choose them again.', item.product_name;
  elsif item.quantity_returned - cardinality(chosen_codes) > units - cardinality(codes) then
    raise exception 'Choose which units of "%" came back.', item.product_name;
  end if;
  return chosen_codes;
end $$;

/** Prices an item from its line, and refuses more units than are left. The last unit takes the remaining cents. */
create function app.price_return_item(request returns, item return_items) returns return_items
language plpgsql stable set search_path = public as $$
declare
  line record;
  earlier_returns record := app.claimed(item.source_item_id, item.id);
  gift_charge record := app.charged_for_gift(item.source_item_id);
  part numeric;
begin
  if item.quantity_returned = 0 then return item; end if;
  select * into line from app.paid_lines(request.store_id, request.online_order_id is not null,
    coalesce(request.online_order_id, request.original_sale_id)) l where l.id = item.source_item_id;
  if not found then raise exception 'One of the items is not part of this purchase.'; end if;
  if earlier_returns.units + item.quantity_returned > line.quantity then
    raise exception 'Only % of "%" can still be returned.', trim_scale(line.quantity - earlier_returns.units), line.name;
  end if;
  -- A free unit that was charged for, and comes back after all, was paid for by that.
  line.paid := line.paid + gift_charge.amount;
  line.tax := line.tax + gift_charge.tax;
  part := (earlier_returns.units + item.quantity_returned) / line.quantity;
  item.inventory_id := line.variant_id;
  item.product_name := line.name;
  item.image := line.image;
  item.unit_price := round(line.paid / line.quantity, 2);
  item.return_amount := greatest(0, round(line.paid * part, 2) - earlier_returns.amount);
  item.tax_amount := least(item.return_amount, greatest(0, round(line.tax * part, 2) - earlier_returns.tax));
  item.added_tax := case when line.is_tax_added then item.tax_amount else 0 end;
  return item;
end $$;

/**
 * The units of a line that have gone back, or do so with the return at hand: once staff have decided on some of its items,
 * only with those that they have approved. Other open returns may still come to nothing.
 */
create function app.units_back(line uuid, request uuid) returns numeric language sql stable set search_path = public as $$
  select coalesce(sum(i.quantity_returned), 0) from return_items i join returns r on r.id = i.return_id
  where i.source_item_id = line and case when r.id = request and r.status = 'approved' then i.item_status = 'approved'
    else i.item_status <> 'rejected' and (r.id = request or r.status = 'processed') end
$$;

/**
 * The share of an exchange's replacements that the customer still has, also as goods they were exchanged for in turn. Each
 * sale on the way is weighed once, not once for each line that was exchanged: a large cart has many.
 */
create function app.share_kept(sale uuid, request uuid) returns numeric
language plpgsql stable set search_path = public as $$
begin
  return (
    select (sum(i.subtotal * (i.quantity - app.units_back(i.id, request)) / i.quantity) + coalesce((
        select sum(e.worth * app.share_kept(e.exchange_sale_id, request)) from (
          select r.exchange_sale_id, sum(s.subtotal * e.quantity_returned / s.quantity) as worth
          from sale_items s join return_items e on e.source_item_id = s.id join returns r on r.id = e.return_id
          where s.sale_id = share_kept.sale and e.item_status = 'approved' and r.exchange_sale_id is not null group by 1
        ) e), 0)) / nullif(sum(i.subtotal), 0)
    from sale_items i where i.sale_id = share_kept.sale);
end $$;

/** The units of a sold line that were exchanged, as far as the customer still has the goods they got for them. */
create function app.units_exchanged(line uuid, request uuid) returns numeric
language sql stable set search_path = public as $$
  select coalesce(sum(e.quantity_returned * app.share_kept(r.exchange_sale_id, request)), 0)
  from return_items e join returns r on r.id = e.return_id
  where e.source_item_id = line and e.item_status = 'approved' and r.exchange_sale_id is not null
$$;

/**
 * The free units of a sale that the customer keeps although what they came with has gone back, and their worth at what the
 * sale's other goods were paid, less what earlier returns have taken off for them. Older sales don't say what came with what.
 */
create function app.kept_gifts(sale uuid, request uuid) returns table (line uuid, name text, units numeric, worth numeric, tax numeric)
language sql stable set search_path = public as $$
  with lines as (
    select i.id, v.product_id::text as product, i.quantity - app.units_back(i.id, request) as units,
      sold_item.line -> 'gift' as gift, i.subtotal - i.own_discount as value, p.name, p.paid, p.tax, charge.amount as charge, charge.tax as charge_tax
    from sale_items i join app.paid_lines(i.store_id, false, i.sale_id) p using (id)
    join product_variants v on v.id = i.inventory_id
    cross join lateral (select app.read_line(i.items) as line) sold_item
    cross join app.charged_for_gift(i.id) charge
    where i.sale_id = sale
  ), whole as (
    select nullif(sum(value), 0) as value, sum(paid) as paid, sum(tax) as tax from lines
  )
  select l.id, l.name, l.units,
    coalesce(round(l.units * (l.gift ->> 'price')::numeric * w.paid / w.value, 2), 0) - l.charge,
    coalesce(round(l.units * (l.gift ->> 'price')::numeric * w.tax / w.value, 2), 0) - l.charge_tax
  from lines l cross join whole w
  where jsonb_typeof(l.gift) = 'object' and l.units > 0 and exists (
    select from jsonb_to_recordset(l.gift -> 'needs') need ("productId" text, quantity numeric)
    where need.quantity > (select coalesce(sum(o.units + app.units_exchanged(o.id, request)), 0) from lines o
      where o.product = need."productId" and o.gift is null))
$$;

/** What returns have taken off for the free units of a line, as items of no units. */
create function app.charged_for_gift(line uuid, out amount numeric, out tax numeric)
language sql stable set search_path = public as $$
  select coalesce(-sum(i.return_amount), 0), coalesce(-sum(i.tax_amount), 0)
  from return_items i join returns r on r.id = i.return_id
  where i.source_item_id = line and i.quantity_returned = 0 and i.item_status <> 'rejected' and r.status = 'processed'
$$;

/**
 * Takes off an open return what the customer keeps of free units that are no longer free, also where goods come back that
 * they had got in exchange for what was paid. Worked out anew whenever something is decided.
 */
create function app.charge_kept_gifts(request returns) returns void language plpgsql set search_path = public as $$
declare
  sale uuid := (app.first_purchase(request)).sale_id;
  charges uuid[] := '{}';
  item return_items;
  gift record;
  refund record;
  charge numeric;
  share numeric;
begin
  -- An earlier return may have charged for a free unit since this one was recorded.
  for item in select i.* from return_items i join sale_items s on s.id = i.source_item_id
    where i.return_id = request.id and i.quantity_returned > 0 and i.item_status <> 'rejected' and s.price = 0
  loop
    item := app.price_return_item(request, item);
    update return_items set return_amount = item.return_amount, tax_amount = item.tax_amount, added_tax = item.added_tax
    where id = item.id;
  end loop;
  update return_items set return_amount = 0, tax_amount = 0, added_tax = 0
  where return_id = request.id and quantity_returned = 0 and item_status <> 'rejected';
  for gift in select * from app.kept_gifts(sale, request.id) g
    -- Staff may have waived it.
    where not exists (select from return_items
      where return_id = request.id and source_item_id = g.line and quantity_returned = 0 and item_status = 'rejected')
  loop
    select sum(i.return_amount) as amount, sum(i.tax_amount) as tax into refund from return_items i join returns r on r.id = i.return_id
    where r.id = request.id and case r.status when 'approved' then i.item_status = 'approved' else i.item_status <> 'rejected' end;
    charge := least(gift.worth, refund.amount);
    continue when charge is null or charge <= 0;
    -- No cent of tax is left where nothing is given back.
    share := case when charge = refund.amount then refund.tax
      else least(refund.tax, round(gift.tax * charge / gift.worth, 2)) end;
    select * into item from return_items where return_id = request.id and source_item_id = gift.line and quantity_returned = 0;
    item.id := coalesce(item.id, gen_random_uuid());
    insert into return_items (id, return_id, item_status, source_item_id, product_name, quantity_returned, unit_price, return_amount,
      tax_amount, added_tax)
    select item.id, request.id, r.status, gift.line, regexp_replace(gift.name, ' \(FREE\)$', '') || ' (kept, no longer free)', 0,
      round(gift.worth / gift.units, 2), -charge, -share, case when l.is_tax_added then -share else 0 end
    from returns r cross join app.paid_lines(request.store_id, false, sale) l where r.id = request.id and l.id = gift.line
    on conflict (id) do update set item_status = excluded.item_status, unit_price = excluded.unit_price,
      return_amount = excluded.return_amount, tax_amount = excluded.tax_amount, added_tax = excluded.added_tax;
    charges := charges || item.id;
  end loop;
  delete from return_items
  where return_id = request.id and quantity_returned = 0 and item_status <> 'rejected' and id <> all (charges);
  update returns set total_return_amount = (select sum(return_amount) from return_items
    where return_id = request.id and (quantity_returned > 0 or item_status <> 'rejected'))
  where id = request.id;
end $$;

/**
 * The sales of goods that are brought back, which happens more often without the receipt than with it. A unit's own code tells
 * its sale; an SKU, a barcode or the starts of words in the names of goods and size find all in which such goods were sold. A
 * number is an amount, not the 250 of "Milk 250 ml".
 */
create function app.sales_of_goods(store uuid, code text) returns setof uuid language sql stable set search_path = public as $$
  select i.sale_id from barcode_inventory u
  join sale_items i on i.store_id = store and i.inventory_id = u.variant_id
    -- Of a phone sold by the hundred, reading every line would take a while.
    and strpos(i.items::text, u.barcode) > 0 and u.barcode = any (app.sold_codes(i))
  where u.store_id = store and lower(u.barcode) = lower(code)
  union all
  select i.sale_id from product_variants v join sale_items i on i.store_id = store and i.inventory_id = v.id
  where v.store_id = store and (lower(code) in (lower(v.sku), lower(v.barcode))
    -- Lists call it EAN or GTIN, and spreadsheets drop its first zeros.
    or code ~ '^\d{8,14}$' and ltrim(code, '0') in (ltrim(v.barcode, '0'), ltrim(v.gtin, '0')))
  union all
  -- As a list, so that the few lines of these goods are looked up instead of reading every line.
  select sale_id from sale_items where store_id = store and inventory_id = any (array(
    select v.id from products p join product_variants v on v.store_id = store and v.product_id = p.id
    cross join app.typed_name(concat(' ', p.name, ' ', nullif(v.name, 'Default'), ' ')) written
    -- Also "shirt" and "tshirt" begin a word of "T-shirt".
    cross join concat(written, translate(written, '-/,()', '     '), replace(written, '-', '')) full_name
    where p.store_id = store and code !~ '^[0-9.,]*$' and (strpos(full_name, ' ' || app.typed_name(code)) > 0 or full_name like all (array(
      -- The S of "summer dress s" is a size, and no beginning of "summer".
      select '% ' || regexp_replace(word, '([%_\\])', '\\\1', 'g') || case when length(word) < 3 then ' ' else '' end || '%'
      from regexp_split_to_table(app.typed_name(code), '\s+') word)))))
$$;

/**
 * The newest 50 sales that match an id, a customer's name, a total or the goods, and how many match in all. The total includes
 * what a gift card paid.
 */
create function find_sales_to_return(p_store_id uuid, p_search text) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  search_text text := lower(trim(coalesce(p_search, '')));
  -- "1,100.50", or "1.100,50" as it is written where decimals follow a comma.
  amount text := case when search_text ~ ',\d\d?$' then translate(search_text, ',.', '.') else replace(search_text, ',', '') end;
  -- Once, not for the list and again for its count.
  sales_of_goods uuid[];
begin
  perform app.require(p_store_id, 'view_returns');
  if search_text <> '' then sales_of_goods := array(select app.sales_of_goods(p_store_id, search_text)); end if;
  return (
    -- After an exchange, the customer still comes with the receipt of the goods before it.
    with recursive exchanges (id) as (
      select exchange_sale_id from returns where store_id = p_store_id and exchange_sale_id is not null
        and search_text ~ '^[0-9a-f-]+$' and strpos(original_sale_id::text, search_text) > 0
      union
      select r.exchange_sale_id from exchanges e join returns r on r.store_id = p_store_id and r.original_sale_id = e.id
      where r.exchange_sale_id is not null
    ),
    matches as not materialized (
      select s.id, s.created_at, s.total + coalesce(s.gift_card_amount, 0) as total, s.customer_id from sales s
      where s.store_id = p_store_id and (search_text = ''
        or search_text ~ '^[0-9a-f-]+$' and strpos(s.id::text, search_text) > 0
        or search_text ~ '^[0-9.,]+$' and (strpos(round(s.total, 2)::text, amount) > 0
          or strpos(round(s.total + s.gift_card_amount, 2)::text, amount) > 0)
        or s.customer_id in (select app.buyers_named(p_store_id, search_text))
        or s.id in (select id from exchanges) or s.id = any (sales_of_goods))
    )
    select jsonb_build_object('total', (select count(*) from matches), 'rows', coalesce(jsonb_agg(
      to_jsonb(m) || jsonb_build_object('customer_id', c.id, 'customer_name', c.name) order by m.created_at desc), '[]'))
    from (select * from matches order by created_at desc limit 50) m
    left join customers c on c.id = m.customer_id and c.deleted_at is null);
end $$;
select app.callable('find_sales_to_return');
comment on function find_sales_to_return is '{{
  total: number
  rows: { id: string; created_at: string; total: number; customer_id: string | null; customer_name: string | null }[]
}}';

create function list_returnable_sale_items(p_store_id uuid, p_sale_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_returns');
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', l.id, 'product_name', l.name, 'sku', v.sku,
      'image', coalesce(l.image, v.image, p.image), 'quantity', l.quantity,
      'unit_price', (l.paid + gift_charge.amount) / l.quantity,
      'returnable_quantity', units_left, 'is_product', l.variant_id is not null, 'unit_codes', app.codes_left(l.id))
      order by l.name, l.id), '[]')
    from app.paid_lines(p_store_id, false, p_sale_id) l
    -- Deleted ones too: what a store no longer sells can still come back. The typed lines of an invoice have none.
    left join product_variants v on v.id = l.variant_id
    left join products p on p.id = v.product_id
    cross join app.claimed(l.id) earlier_returns
    cross join app.charged_for_gift(l.id) gift_charge
    cross join trunc(l.quantity - earlier_returns.units, case when l.variant_id is null then 2 else 0 end) units_left
    where units_left > 0);
end $$;
select app.callable('list_returnable_sale_items');
comment on function list_returnable_sale_items is '{{
  id: string; product_name: string; sku: string | null; image: string | null; quantity: number
  unit_price: number; returnable_quantity: number; is_product: boolean; unit_codes: string[]
}[]}';

-- == the store's switch and window ==

create function app.returns_enabled(store uuid) returns boolean language sql stable set search_path = public as $$
  select exists (select from stores where id = store and settings -> 'returns_enabled' = 'true')
$$;

create function app.require_returns_enabled(store uuid) returns void language plpgsql stable as $$
begin
  if not app.returns_enabled(store) then raise exception 'Returns automation is not enabled for this store.'; end if;
end $$;

/** The last calendar day of the store on which what was bought then can come back, or null without a limit. */
create function app.last_return_day(store uuid, since timestamptz) returns date language sql stable set search_path = public as $$
  select app.store_day(store, since) + nullif(substring(settings ->> 'returns_window_days' from '^(\d{1,5})(?:\.\d+)?$')::integer, 0)
  from stores where id = store
$$;

create function app.require_return_window(store uuid, since timestamptz) returns void language plpgsql stable as $$
declare
  last_day date := app.last_return_day(store, since);
begin
  if app.store_day(store) > last_day then
    raise exception 'The return window for this purchase closed on %.', to_char(last_day, 'FMMonth FMDD, YYYY');
  end if;
end $$;

/** Merges the one key, so that a concurrent change of another setting survives. Null means no limit. */
create function set_returns_window_days(p_store_id uuid, p_days integer default null) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_to(p_store_id, 'change_return_window');
  if p_days not between 1 and 365 then raise exception 'A returns window must be between 1 and 365 days.'; end if;
  update stores set updated_at = now(), settings = coalesce(nullif(settings, 'null'), '{}') - 'returns_window_days'
    || jsonb_strip_nulls(jsonb_build_object('returns_window_days', p_days))
  where id = p_store_id;
end $$;
select app.callable('set_returns_window_days');

-- == recording ==

create function app.return_window_start(o online_orders) returns timestamptz language sql immutable as $$
  select coalesce(o.delivered_at, o.order_date, o.created_at)
$$;

/** Locks the sale or order, so that its returns take turns, and answers when its return window began. */
create function app.lock_purchase(request returns) returns timestamptz language plpgsql set search_path = public as $$
declare
  online_order online_orders;
  sold_at timestamptz;
begin
  if request.online_order_id is null then
    select created_at into sold_at from sales
    where id = request.original_sale_id and store_id = request.store_id for no key update;
    if not found then raise exception 'Sale not found'; end if;
    return sold_at;
  end if;
  select * into online_order from online_orders
  where id = request.online_order_id and store_id = request.store_id and environment = 'production' for no key update;
  if not found then raise exception 'Order not found'; end if;
  if online_order.order_status = 'cancelled' or not coalesce(online_order.payment_status = 'paid'
    or online_order.payment_status in ('partially_refunded', 'refunded') and online_order.paid_at is not null, false) then
    raise exception 'This order is unpaid or cancelled.';
  end if;
  return app.return_window_start(online_order);
end $$;

/** Marking an order refunded pays back all that is left, so its open returns have only goods to bring back. */
create function app.is_order_refunded(request returns) returns boolean language sql stable set search_path = public as $$
  select exists (select from online_orders where id = request.online_order_id and payment_status = 'refunded')
$$;

create function app.require_not_refunded(request returns) returns void language plpgsql stable as $$
begin
  if app.is_order_refunded(request) then raise exception 'This order was already refunded.'; end if;
end $$;

/**
 * Whom to write to about a return; no row without an e-mail address. Stores delete customers, also those whose orders may
 * still come back: these are written to as on their order.
 */
create function app.return_recipient(request returns) returns table (email text, name text)
language sql stable set search_path = public as $$
  select trim(c.email), c.name::text from customers c where c.id = request.customer_id and trim(c.email) <> ''
  union all
  select trim(o.customer_email), coalesce(nullif(trim(o.customer_name), ''), 'there') from online_orders o
  where o.id = request.online_order_id and request.customer_id is null and trim(o.customer_email) <> ''
$$;

/** What a return is about, one item a line, for a mail. Rejected items are left out, unless all are. */
create function app.return_lines_text(request uuid) returns text language sql stable set search_path = public as $$
  select string_agg(concat(trim_scale(nullif(i.quantity_returned, 0)) || ' × ', i.product_name, ': ',
    app.money_text(r.store_id, i.return_amount), E'\n' || nullif(i.rejection_reason, '')), E'\n')
  from return_items i join returns r on r.id = i.return_id
  where r.id = request and (i.item_status <> 'rejected' or r.status = 'cancelled')
$$;

/** Refuses a retry that asks for other items than the return that was recorded under its key. */
create function app.require_same_return(request returns, items jsonb) returns void
language plpgsql stable set search_path = public as $$
begin
  if (select jsonb_agg(i order by i) from jsonb_to_recordset(items) i (source_item_id uuid, quantity numeric)) is distinct from
    (select jsonb_agg(i order by i) from (select source_item_id, quantity_returned as quantity from return_items
      where return_id = request.id and quantity_returned > 0) i) then
    raise exception 'This return was already recorded with other items, as %.', request.return_number;
  end if;
end $$;

/** Adds the requested items to a new return, one by one: each leaves less of the purchase to the next. */
create function app.add_return_items(request returns, items jsonb) returns void
language plpgsql set search_path = public as $$
declare
  requested_item record;
  item return_items;
begin
  for requested_item in
    select * from jsonb_to_recordset(items) i (source_item_id uuid, quantity numeric, condition text, media text[],
      unit_codes text[])
  loop
    if not coalesce(requested_item.quantity > 0, false) then
      raise exception 'Quantities must be above 0.' using errcode = '22023';
    end if;
    if cardinality(requested_item.media) > 10 or not 'http' = all (select left(url, 4) from unnest(requested_item.media) url) then
      raise exception 'An item takes up to 10 photos, each with a web address.';
    end if;
    item.source_item_id := requested_item.source_item_id;
    item.quantity_returned := requested_item.quantity;
    item := app.price_return_item(request, item);
    -- Hours and the like have no variant, and can be given back in part.
    if item.quantity_returned <> round(item.quantity_returned, case when item.inventory_id is null then 2 else 0 end) then
      raise exception '"%" can only be returned in whole units.', item.product_name using errcode = '22023';
    end if;
    item.unit_codes := app.returned_codes(item, requested_item.unit_codes);
    insert into return_items (return_id, source_item_id, inventory_id, product_name, image, quantity_returned,
      unit_price, return_amount, tax_amount, added_tax, condition, media, unit_codes)
    values (request.id, item.source_item_id, item.inventory_id, item.product_name, item.image, item.quantity_returned,
      item.unit_price, item.return_amount, item.tax_amount, item.added_tax, coalesce(requested_item.condition, 'sellable'),
      to_jsonb(coalesce(requested_item.media, '{}')), item.unit_codes);
  end loop;
end $$;

/** Tells the customer which items their return has. */
create function app.confirm_return(request returns) returns void language sql set search_path = public as $$
  select app.queue_customer_message(request.store_id, jsonb_build_object('to', r.email, 'orderId', request.online_order_id,
    'subject', format('We received your return request %s', request.return_number),
    'text', jsonb_build_array(format('Hello %s,', r.name),
      app.return_lines_text(request.id),
      concat_ws(' ', 'We will write again once we have reviewed your return. Please keep the items until then.',
        case when request.reason_code in ('damaged', 'defective', 'wrong_item', 'not_as_described')
          then 'To show us what is wrong, answer this email with photos.' end))))
  from app.return_recipient(request) r
$$;

/**
 * Records a pending return. Of `p_items` only {source_item_id, quantity, condition, media, unit_codes} is read: goods,
 * prices and the customer are the purchase's own, and the refund method follows from how it was paid.
 */
create function app.record_return(
  p_store_id uuid, p_channel text, p_return_type text, p_reason_code text, p_items jsonb, p_sale_id uuid,
  p_online_order_id uuid, p_reason_description text, p_notes text, p_idempotency_key uuid
) returns uuid language plpgsql set search_path = public as $$
declare
  request returns;
begin
  -- One at a time in a store, for the number and the idempotency key.
  perform pg_advisory_xact_lock(hashtextextended('returns:' || p_store_id, 0));
  select * into request from returns where store_id = p_store_id and idempotency_key = p_idempotency_key;
  if found then
    perform app.require_same_return(request, p_items);
    return request.id;
  end if;

  perform app.require_returns_enabled(p_store_id);
  if num_nonnulls(p_sale_id, p_online_order_id) <> 1
    or p_channel is distinct from (case when p_sale_id is null then 'online' else 'pos' end) then
    raise exception 'A return is for one in-store sale or one online order.';
  end if;
  if p_return_type is null or coalesce(trim(p_reason_code), '') = '' then
    raise exception 'A return needs a type and a reason.';
  end if;
  if coalesce(jsonb_array_length(p_items), 0) = 0 then raise exception 'Add at least one item'; end if;

  request.store_id := p_store_id;
  request.original_sale_id := p_sale_id;
  request.online_order_id := p_online_order_id;
  perform app.require_return_window(p_store_id, app.lock_purchase(request));
  perform app.require_not_refunded(request);

  insert into returns (store_id, channel, original_sale_id, online_order_id, return_type, reason_code,
    reason_description, notes, idempotency_key, customer_id, return_number)
  values (p_store_id, p_channel, p_sale_id, p_online_order_id, p_return_type, p_reason_code,
    nullif(p_reason_description, ''), nullif(p_notes, ''), p_idempotency_key,
    (select id from customers where deleted_at is null and id = coalesce(
      (select customer_id from sales where id = p_sale_id),
      (select customer_id from online_orders where id = p_online_order_id))),
    (select 'RET-' || to_char(coalesce(max(substring(return_number from '^RET-(\d+)$')::numeric), 0) + 1, 'FM99999900000')
     from returns where store_id = p_store_id))
  returning * into request;

  perform app.add_return_items(request, p_items);
  perform app.charge_kept_gifts(request);
  perform app.confirm_return(request) where p_channel = 'online';
  return request.id;
end $$;

/** For staff. */
create function create_return(
  p_store_id uuid, p_channel text, p_return_type text, p_reason_code text, p_items jsonb,
  p_sale_id uuid default null, p_online_order_id uuid default null, p_reason_description text default null,
  p_notes text default null, p_idempotency_key uuid default null
) returns uuid language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_returns');
  return app.record_return(p_store_id, p_channel, p_return_type, p_reason_code, p_items, p_sale_id, p_online_order_id,
    p_reason_description, p_notes, p_idempotency_key);
end $$;
select app.callable('create_return');

/** Whether shoppers can ask for a return of this order themselves: it is paid, and its goods are on their way or with them. */
create function app.takes_return_requests(o online_orders) returns boolean language sql stable set search_path = public as $$
  select coalesce(o.order_status in ('shipped', 'delivered') and app.is_paid(o.payment_status, o.paid_at)
    and app.returns_enabled(o.store_id) and app.is_open(o.store_id)
    and (app.store_day(o.store_id) > app.last_return_day(o.store_id, app.return_window_start(o))) is not true, false)
$$;

/** A shopper's request for {items, reason_code, reason_description, wants_exchange, key}. What came broken isn't restocked. */
create function app.request_return(o online_orders, request jsonb) returns void
language plpgsql set search_path = public as $$
declare
  reason text := request ->> 'reason_code';
  items jsonb := (select jsonb_agg(jsonb_build_object('source_item_id', i ->> 'id', 'quantity', i -> 'quantity',
      'condition', case when reason in ('damaged', 'defective') then reason else 'sellable' end))
    from jsonb_array_elements(request -> 'items') i);
  is_all boolean := not exists (select from online_order_items line
    where line.order_id = o.id and line.quantity > coalesce((select sum((i ->> 'quantity')::numeric)
      from jsonb_array_elements(request -> 'items') i where i ->> 'id' = line.id::text), 0));
begin
  if not app.takes_return_requests(o) then
    raise exception 'This order can''t be returned here. Please answer the store''s email about it.';
  end if;
  perform app.record_return(o.store_id, 'online',
    case when request -> 'wants_exchange' = 'true' then 'exchange' when is_all then 'full_refund' else 'partial_refund' end,
    reason, items, null, o.id, request ->> 'reason_description', null, (request ->> 'key')::uuid);
end $$;

/** What a return of these items would take off for free units that the customer keeps. Nothing of it is stored. */
create function preview_kept_gifts(p_store_id uuid, p_sale_id uuid, p_items jsonb) returns table (name text, amount numeric)
language plpgsql security definer set search_path = public as $$
declare
  kept_items jsonb;
  draft uuid;
begin
  begin
    draft := create_return(p_store_id, 'pos', 'partial_refund', 'other', p_items, p_sale_id);
    select jsonb_agg(i) into kept_items from return_items i where return_id = draft and quantity_returned = 0;
    raise exception using errcode = 'RB001';
  exception when sqlstate 'RB001' then
  end;
  return query
  select regexp_replace(i.product_name, ' \(kept, no longer free\)$', ''), -i.return_amount
  from jsonb_populate_recordset(null::return_items, kept_items) i;
end $$;
select app.callable('preview_kept_gifts');
comment on function preview_kept_gifts is '{{ name: string; amount: number }[]}';

-- == deciding ==

/** An order is locked before its returns, here as in a status move, so that the two can't deadlock. */
create function app.lock_order_of_return(return_key uuid) returns void language plpgsql set search_path = public as $$
begin
  perform from online_orders where id = (select online_order_id from returns where id = return_key) for no key update;
end $$;

/**
 * Authorises the caller and locks an open return. One that waits for its customer is refused, unless its offer is withdrawn
 * or stays as it is. One that ended because all its items were rejected can be opened again, but not if its order was
 * cancelled.
 */
create function app.open_return(
  store uuid, return_key uuid, withdraws_offer boolean default false, reopens boolean default false,
  keeps_offer boolean default false
) returns returns language plpgsql set search_path = public as $$
declare
  request returns;
begin
  perform app.require(store, 'view_returns');
  perform app.lock_order_of_return(return_key);
  select * into request from returns where id = return_key and store_id = store and environment = 'production' for update;
  if not found then raise exception 'Return not found'; end if;
  if request.status not in ('pending', 'approved') and not (reopens and request.status = 'cancelled'
    and not exists (select from online_orders where id = request.online_order_id and order_status = 'cancelled')) then
    raise exception 'This return is already %.', request.status;
  end if;
  if request.credit_offer_status = 'pending' and not keeps_offer then
    if not withdraws_offer then
      raise exception 'Store credit was offered for this return. Wait for the customer''s answer, or refund it.';
    end if;
    update returns set credit_offer_status = null, credit_offer_amount = null where id = return_key returning * into request;
  end if;
  return request;
end $$;

/** `p_actor` is ignored here and below: the actor is the signed-in user. */
create function approve_return_items(p_return_id uuid, p_store_id uuid, p_item_ids uuid[], p_actor text default null)
returns integer language plpgsql security definer set search_path = public as $$
declare
  request returns := app.open_return(p_store_id, p_return_id, reopens => true);
  item return_items;
begin
  if coalesce(cardinality(p_item_ids), 0) = 0 then raise exception 'This return has no item to approve.'; end if;
  if not p_item_ids <@ array(select id from return_items where return_id = request.id) then
    raise exception 'This item is not part of the return.';
  end if;
  perform app.lock_purchase(request);
  for item in select * from return_items where id = any (p_item_ids) and item_status <> 'approved' order by id loop
    -- Its units were free meanwhile, and another return may have taken them.
    if item.item_status = 'rejected' then
      item := app.price_return_item(request, item);
      item.unit_codes := app.returned_codes(item, item.unit_codes);
    end if;
    update return_items set item_status = 'approved', rejection_reason = null, return_amount = item.return_amount,
      tax_amount = item.tax_amount, added_tax = item.added_tax, unit_codes = item.unit_codes
    where id = item.id;
  end loop;
  update returns set status = 'approved' where id = request.id;
  -- A free unit that isn't approved stays with the customer after all.
  perform app.charge_kept_gifts(request);
  return cardinality(p_item_ids);
end $$;
select app.callable('approve_return_items');

/** Whether staff have rejected all that the customer wanted to return. */
create function app.is_rejected(return_key uuid) returns boolean language sql stable set search_path = public as $$
  select bool_and(item_status = 'rejected') from return_items where return_id = return_key and quantity_returned > 0
$$;

/** Approves every item that has not been rejected. */
create function approve_return(p_return_id uuid, p_store_id uuid, p_actor text default null) returns void
language plpgsql security definer set search_path = public as $$
begin
  if (app.open_return(p_store_id, p_return_id)).status <> 'pending' then
    raise exception 'This return is already approved.';
  end if;
  perform approve_return_items(p_return_id, p_store_id,
    array(select id from return_items where return_id = p_return_id and item_status <> 'rejected'));
end $$;
select app.callable('approve_return');

/** Rejecting the last item ends the return: nothing is left to give back. Who asked for it online is told. */
create function reject_return_item(
  p_return_id uuid, p_store_id uuid, p_item_id uuid, p_reason text default null, p_actor text default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  request returns := app.open_return(p_store_id, p_return_id);
begin
  update return_items set item_status = 'rejected', rejection_reason = nullif(trim(p_reason), '')
  where id = p_item_id and return_id = p_return_id;
  if not found then raise exception 'This item is not part of the return.'; end if;
  perform app.charge_kept_gifts(request);
  update returns set status = 'cancelled' where id = request.id and app.is_rejected(id);
  if not found then return; end if;
  perform app.queue_customer_message(p_store_id, jsonb_build_object('to', r.email,
    'subject', format('Your return %s was declined', request.return_number),
    'text', jsonb_build_array(format('Hello %s,', r.name), 'We can''t take back what you asked to return:',
      app.return_lines_text(request.id), 'If you have a question about it, answer this email.')))
  from app.return_recipient(request) r where request.channel = 'online';
end $$;
select app.callable('reject_return_item');

/**
 * In which condition goods come back online is seen only once they arrive, which is after they were approved, and may be
 * after store credit was offered: accepting it puts what is sellable in stock.
 */
create function set_return_item_condition(p_return_id uuid, p_store_id uuid, p_item_id uuid, p_condition text) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.open_return(p_store_id, p_return_id, keeps_offer => true);
  update return_items set condition = p_condition where id = p_item_id and return_id = p_return_id;
  if not found then raise exception 'This item is not part of the return.'; end if;
end $$;
select app.callable('set_return_item_condition');

-- == settling ==

/**
 * What came of an online order's returns: the units of each line that came back, what their customer gets in exchange, and
 * whether they get money. Whoever packs the order may see neither returns nor sales.
 */
create function get_order_returns(p_store_id uuid, p_order_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_ecommerce');
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', r.id, 'return_number', r.return_number, 'processed_at', r.processed_at,
      'has_refund', exists (select from refunds f where f.return_id = r.id), 'given_back', coalesce(app.given_back(r), 0),
      'items', (select coalesce(jsonb_agg(jsonb_build_object('line', i.source_item_id, 'units', i.quantity_returned)), '[]')
        from return_items i where i.return_id = r.id and i.item_status = 'approved'),
      'replacement', case when r.exchange_sale_id is not null then jsonb_build_object('sale_items', (
        select jsonb_agg(jsonb_build_object('id', i.id, 'quantity', i.quantity,
          'variant', jsonb_build_object('name', v.name, 'product', jsonb_build_object('name', p.name))))
        from sale_items i left join product_variants v on v.id = i.inventory_id left join products p on p.id = v.product_id
        where i.sale_id = r.exchange_sale_id)) end) order by r.processed_at), '[]')
    from returns r
    where r.store_id = p_store_id and r.online_order_id = p_order_id and r.environment = 'production' and r.status = 'processed');
end $$;
select app.callable('get_order_returns');
comment on function get_order_returns is '{{
  id: string; return_number: string; processed_at: string; has_refund: boolean; given_back: number
  items: { line: string | null; units: number }[]
  replacement: { sale_items: {
    id: string; quantity: number; variant: { name: string | null; product: { name: string | null } }
  }[] } | null
}[]}';

/** What the approved items come to. Refuses a return that can't be settled, and locks its purchase. */
create function app.approved_value(request returns, out amount numeric, out tax numeric, out added_tax numeric)
language plpgsql set search_path = public as $$
begin
  if request.status = 'pending' then raise exception 'Approve this return first.'; end if;
  if request.status <> 'approved' then raise exception 'This return is already %.', request.status; end if;
  perform app.lock_purchase(request);
  -- What was offered to the customer stays as it is, unless a free unit that it charges for has come back since.
  if request.credit_offer_status is null or exists (
    select from return_items where return_id = request.id and quantity_returned = 0 and item_status = 'approved'
      and source_item_id not in (select line from app.kept_gifts((app.first_purchase(request)).sale_id, request.id))) then
    perform app.charge_kept_gifts(request);
  end if;
  select sum(i.return_amount), sum(i.tax_amount), sum(i.added_tax) into amount, tax, added_tax
  from return_items i where i.return_id = request.id and i.item_status = 'approved';
  if amount is null then raise exception 'This return has no approved items.'; end if;
end $$;

/** Posts lines of [account code, amount, text]: debits above 0, credits below, none for 0. */
create function app.post_return_entry(store uuid, kind text, reference uuid, description text, variadic lines jsonb[])
returns void language plpgsql set search_path = public as $$
declare
  entry_lines jsonb;
  missing text;
begin
  select string_agg(l.line ->> 0, ', ') filter (where a.id is null),
    jsonb_agg(jsonb_build_object('account_id', a.id, 'description', l.line ->> 2,
      'debit_amount', greatest(0, (l.line -> 1)::numeric), 'credit_amount', greatest(0, -(l.line -> 1)::numeric))
      order by l.position)
  into missing, entry_lines
  from unnest(lines) with ordinality l (line, position)
  left join chart_of_accounts a on a.store_id = store and a.account_code = l.line ->> 0 and a.is_active
  where (l.line -> 1)::numeric <> 0;
  if missing is not null then raise exception 'Cannot post the return: chart of accounts is missing %.', missing; end if;
  if entry_lines is null then return; end if;
  perform app.post_entry(store, jsonb_build_object(
    'entry_number', concat_ws('-', 'RET', to_char(app.store_day(store), 'YYYYMMDD'), left(gen_random_uuid()::text, 13)),
    'created_by', (select email from app.actor(store)),
    'description', description, 'reference_type', kind, 'reference_id', reference), entry_lines);
end $$;

/** Puts an item's units back; of coded ones, those that were named, else those sold nearest to the purchase. */
create function app.restock_item(request returns, item return_items) returns boolean
language plpgsql set search_path = public as $$
declare
  scanned_codes jsonb := (select app.read_line(items) -> 'scannedBarcodes' from sale_items where id = item.source_item_id);
  sold_at timestamptz := coalesce((select created_at from sales where id = request.original_sale_id),
    (select coalesce(paid_at, created_at) from online_orders where id = request.online_order_id));
  units uuid[];
begin
  if (select tracking_mode from product_variants where id = item.inventory_id) is distinct from 'barcode' then
    -- The variant may be tracked by unit again.
    update barcode_inventory set status = 'available'
    where variant_id = item.inventory_id and status = 'sold' and barcode = any (item.unit_codes);
    insert into inventory_tracking (variant_id, store_id, stock)
    values (item.inventory_id, request.store_id, item.quantity_returned)
    on conflict (variant_id) do update set stock = coalesce(inventory_tracking.stock, 0) + excluded.stock;
    return true;
  end if;
  perform from inventory_tracking where variant_id = item.inventory_id for update;
  units := array(
    select id from barcode_inventory where variant_id = item.inventory_id and status = 'sold'
      -- The other scanned ones are still with the customer.
      and (item.unit_codes is null or barcode = any (item.unit_codes) or not coalesce(scanned_codes ? barcode, false))
      and (request.online_order_id is null or id in (select app.units_of_order(request.online_order_id, item.inventory_id)))
    order by coalesce(barcode = any (item.unit_codes), scanned_codes ? barcode, false) desc,
      abs(extract(epoch from updated_at - sold_at)), barcode
    limit item.quantity_returned);
  -- Sold before the variant was tracked by codes: there is no unit to revive, and others are with other customers.
  if cardinality(units) < item.quantity_returned
    or exists (select from sale_items where id = item.source_item_id and tracking_mode = 'quantity') then
    return false;
  end if;
  update barcode_inventory set status = 'available' where id = any (units);
  -- Somebody else may buy them before the order is cancelled.
  update online_orders set stock_unit_ids = array(select unnest(stock_unit_ids) except select unnest(units))
  where id = request.online_order_id and stock_unit_ids && units;
  return true;
end $$;

/** What a processed return gave the customer: money, store credit or, in an exchange, other goods. */
create function app.given_back(request returns) returns numeric language sql stable set search_path = public as $$
  select case when request.refund_method = 'exchange'
    then (select sum(return_amount) from return_items where return_id = request.id and item_status = 'approved')
    else request.refund_amount end
$$;

/**
 * Marks a return as processed. Items that nobody decided on become returnable again. A service that taxed the purchase hears
 * of it, also where the page that refunds is closed at once; what was exchanged stays sold.
 */
create function app.close_return(request returns, amount numeric, method text) returns void
language sql set search_path = public as $$
  update return_items set item_status = 'rejected', rejection_reason = 'Not approved when the return was processed'
  where return_id = request.id and item_status = 'pending';
  update returns set status = 'processed', refund_amount = amount, refund_method = method, processed_at = now(),
    processed_by = (select coalesce(nullif(name, ''), email) from users where id = app.user_id())
  where id = request.id;
  select app.enqueue('avalara.record-return', jsonb_build_object('returnId', request.id), key => request.id::text,
    store => request.store_id)
  where method <> 'exchange' and app.returns_enabled(request.store_id)
    and exists (select from app.tax_documents where sale_id = (app.first_purchase(request)).sale_id);
$$;

/** A return's number and that of its purchase, so that a search of the journal for either finds it. */
create function app.named_return(request returns) returns text language sql stable set search_path = public as $$
  select concat_ws(' of ', (request).return_number, case
    when (request).online_order_id is not null
      then 'order ' || app.document_number((request).store_id, 'ONLINE_ORDER', (request).online_order_id::text)
    else 'sale ' || app.document_number((request).store_id, 'SALE', (request).original_sale_id::text) end)
$$;

/** Whether a size was removed from a product that is still there, so that nothing brings its stock back. */
create function app.is_removed_size(variant uuid) returns boolean language sql stable set search_path = public as $$
  select exists (select from product_variants v join products p on p.store_id = v.store_id and p.id = v.product_id
    where v.id = variant and v.deleted_at is not null and p.deleted_at is null)
$$;

/** Restocks the approved, sellable items and reverses their cost. Returns how many of them are for sale again. */
create function app.restock_return(request returns) returns integer language plpgsql set search_path = public as $$
declare
  item return_items;
  lines integer := 0;
  cost numeric := 0;
begin
  perform app.lock_stock(array(select inventory_id from return_items where return_id = request.id));
  -- Codes of what isn't for sale are free again: once it is repaired, it is scanned in like a new unit.
  update barcode_inventory u set status = 'damaged', deleted_at = now() from return_items i
  where i.return_id = request.id and i.item_status = 'approved' and i.condition <> 'sellable'
    and u.variant_id = app.present_variant(i.inventory_id) and u.status = 'sold' and u.barcode = any (i.unit_codes);
  for item in select * from return_items
    where return_id = request.id and item_status = 'approved' and condition = 'sellable' and inventory_id is not null
    order by inventory_id
  loop
    item.inventory_id := app.present_variant(item.inventory_id);
    continue when not app.restock_item(request, item);
    update return_items set restocked = true, restock_date = now() where id = item.id;
    lines := lines + (not app.is_removed_size(item.inventory_id))::integer;
    cost := cost + item.quantity_returned * (select greatest(0, cost_price) from product_variants where id = item.inventory_id);
  end loop;
  perform app.post_transfer(request.store_id, 'RETURN_COGS', request.id, 'RET', 'the return',
    'Returned goods restocked ' || app.named_return(request), cost,
    '{1201,Inventory increase}', '{5001,Cost of returned goods}');
  perform app.follow_deleted_stock(app.present_variant(inventory_id), quantity_returned) from return_items
  where return_id = request.id and restocked;
  return lines;
end $$;

/**
 * The sellable goods of a processed return that are not for sale again: their product or size was deleted since, or they
 * were sold before their product had unit codes.
 */
create function app.not_for_sale_again(request returns) returns text[] language sql stable set search_path = public as $$
  select coalesce(array_agg(distinct i.product_name), '{}')
  from return_items i
  where i.return_id = request.id and i.item_status = 'approved' and i.condition = 'sellable' and i.quantity_returned > 0
    and i.inventory_id is not null
    and (i.restocked is not true or not exists (select from product_variants v join products p on p.id = v.product_id
      where v.id = app.present_variant(i.inventory_id) and v.deleted_at is null and p.deleted_at is null))
$$;

/** Restocks, and reverses revenue and tax. The value is credited to `account`, but for `to_gift_card` and `in_cash`. */
create function app.take_back(request returns, account text, memo text, to_gift_card numeric default 0, in_cash numeric default 0)
returns integer language plpgsql set search_path = public as $$
declare
  due record := app.approved_value(request);
  lines integer;
begin
  perform app.require_not_refunded(request);
  if app.awarded(request.online_order_id, 'refund') + app.awarded(request.online_order_id, 'store_credit') > 0 then
    due.tax := least(due.tax, app.tax_left(request.online_order_id));
    -- What the dispute gave back of the tax is no longer in the goods, also where they are exchanged.
    update return_items i set tax_amount = s.tax, added_tax = case when i.added_tax = 0 then 0 else s.tax end
    from (
      select id, least(due.tax, sum(tax_amount) over so_far) - least(due.tax, sum(tax_amount) over so_far - tax_amount) as tax
      from return_items where return_id = request.id and item_status = 'approved' window so_far as (order by id)
    ) s where i.id = s.id and i.tax_amount <> s.tax;
  end if;
  lines := app.restock_return(request);
  perform app.post_return_entry(request.store_id, 'RETURN', request.id, 'Return ' || app.named_return(request),
    jsonb_build_array('4004', due.amount - due.tax, 'Goods returned by customer'),
    jsonb_build_array('2101', due.tax, 'Sales tax reversed'),
    jsonb_build_array(account, to_gift_card + in_cash - due.amount, memo),
    jsonb_build_array('1001', -in_cash, 'Refund in cash'),
    jsonb_build_array('2003', -to_gift_card, 'Refund to gift card'));
  return lines;
end $$;

create function app.issue_return_credit(request returns) returns integer language plpgsql set search_path = public as $$
declare
  credit numeric := (app.approved_value(request)).amount;
  lines integer;
begin
  if request.customer_id is null then raise exception 'Store credit needs a customer. Refund this return instead.'; end if;
  lines := app.take_back(request, '2300', 'Store credit issued');
  insert into store_credits (store_id, customer_id, amount, balance, source_type, source_return_id)
  select request.store_id, request.customer_id, credit, credit,
    case when request.return_type = 'exchange' and request.credit_offer_status is null then 'return_exchange'
      else 'return_offer' end, request.id
  where credit > 0;
  perform app.close_return(request, credit, 'store_credit');
  return lines;
end $$;

/** What was paid for in the first place. Who brings the replacement of an exchange back paid for the goods before it. */
create function app.first_purchase(request returns, out sale_id uuid, out order_id uuid)
language sql stable set search_path = public as $$
  with recursive purchases as (
    select request.original_sale_id as sale, request.online_order_id as online_order
    union
    select r.original_sale_id, r.online_order_id from purchases p join returns r on r.exchange_sale_id = p.sale
  )
  select sale, online_order from purchases p where not exists (select from returns where exchange_sale_id = p.sale)
$$;

/** How that was paid, and through whom the money goes back under which reference. */
create function app.refund_method(request returns, out method text, out provider text, out reference text)
language plpgsql stable set search_path = public as $$
declare
  purchase record := app.first_purchase(request);
  o online_orders := (select paid_order from online_orders paid_order where id = purchase.order_id);
begin
  select s.payment_method, coalesce((
    select receipt from app.payments p where p.store_id = s.store_id and p.provider = s.payment_provider
      and s.payment_reference in (p.reference, p.receipt) limit 1), s.payment_reference)
  into method, reference from sales s where s.id = purchase.sale_id;
  method := coalesce(method, o.payment_method, 'bank');
  provider := method;
  if request.online_order_id is not null or app.is_paid_to_platform(o) is not true then
    provider := coalesce(app.order_provider(o), method);
    reference := coalesce(o.payment_reference, reference);
  else
    -- The platform took this payment, but the replacement in an exchange is the store's own sale.
    provider := 'bank';
  end if;
end $$;

/**
 * What a refund sends back by each payment of the purchase, since none can give back more than it brought: all of it by one
 * that is large enough, else first by the one that the sale names.
 */
create function app.refund_parts(request returns, amount numeric) returns table (provider text, reference text, part numeric)
language sql stable set search_path = public as $$
  with main_payment as (select * from app.refund_method(request)),
  receipts as (
    select app.method_of(r.provider) as provider, coalesce(r.receipt, r.reference) as reference, r.amount, r.id
    from app.received_payments r
    where r.store_id = request.store_id and r.sale_id = (select sale_id from app.first_purchase(request))
    union all
    -- Where a payment was taken off the sale again, the rest counts as cash.
    select 'cash', s.id::text, app.cash_part(s), s.id from sales s
    where s.id = (select sale_id from app.first_purchase(request)) and s.payment_method <> 'cash' and app.cash_part(s) > 0
  ),
  left_over as (
    select coalesce(receipts.provider, main_payment.provider) as provider, coalesce(receipts.reference, main_payment.reference) as reference,
      receipts.reference is not distinct from main_payment.reference as is_named, receipts.id,
      greatest(0, receipts.amount - coalesce((select sum(r.amount) from refunds r where r.store_id = request.store_id
        and (r.provider, r.reference) = (receipts.provider, receipts.reference)), 0)) as available
    from main_payment left join receipts on true
  ),
  payments as (
    select *, row_number() over (order by available >= $2 desc, is_named desc, available desc, id) as place from left_over
  ),
  parts as (
    select *, greatest(0, least(available, $2 - (sum(available) over (order by place) - available))) as part from payments
  )
  select provider, reference, case place when 1 then $2 - coalesce(sum(part) over () - part, 0) else part end
  from parts order by place
$$;

/**
 * The share of a refund that a gift card had paid, and the card that takes it: null if a new one is needed. It grows with
 * all that has been refunded, so that no more money leaves than came in.
 */
create function app.gift_card_share(request returns, amount numeric, out share numeric, out card gift_cards)
language plpgsql stable set search_path = public as $$
declare
  purchase record := app.first_purchase(request);
  takings record;
begin
  share := 0;
  select * into takings
  from app.takings(request.store_id, purchase.order_id is not null, coalesce(purchase.order_id, purchase.sale_id));
  if not coalesce(takings.gift_card > 0, false) then return; end if;
  with recursive purchases (id) as (
    select coalesce(purchase.order_id, purchase.sale_id)
    union
    select r.exchange_sale_id from purchases p join returns r on p.id in (r.original_sale_id, r.online_order_id)
    where r.exchange_sale_id is not null
  )
  select least(amount, greatest(0, round(takings.gift_card * (amount + coalesce(sum(r.refund_amount), 0))
    / (takings.total + takings.gift_card), 2) - coalesce(sum(r.gift_card_refund), 0)))
  into share from purchases p join returns r on p.id in (r.original_sale_id, r.online_order_id)
  where r.status = 'processed' and r.refund_method not in ('store_credit', 'exchange', 'refunded_with_order');
  select c.* into card from gift_cards c join sales s on s.id = purchase.sale_id
  where c.store_id = s.store_id and c.id::text = app.read_list(s.used_gift_cards) #>> '{0,id}' and c.deleted_at is null
    and c.status = 'active' and coalesce(c.expiry_date >= app.store_day(c.store_id), true);
end $$;

/** Puts a share of a refund onto the card that had paid it, or onto a new one. Returns its code. */
create function app.refund_gift_card(request returns, share numeric, card gift_cards) returns text
language plpgsql set search_path = public as $$
declare
  purchase record := app.first_purchase(request);
  code text;
begin
  if share = 0 then return null; end if;
  if card.id is null then
    insert into gift_cards (store_id, code, value, balance, customer_id, issued_to, issued_date, minimum_purchase_amount,
      usage_restrictions, source_return_id)
    select request.store_id, app.new_gift_card_code(), share, share,
      coalesce(used_card.customer_id, request.customer_id), used_card.issued_to, app.store_day(request.store_id),
      coalesce(used_card.minimum_purchase_amount, 0), used_card.usage_restrictions, request.id
    from (select) one left join sales s on s.id = purchase.sale_id
    left join gift_cards used_card on used_card.store_id = s.store_id
      and used_card.id::text = app.read_list(s.used_gift_cards) #>> '{0,id}'
    returning gift_cards.code into code;
  else
    update gift_cards c set balance = c.balance + share,
      -- As many uses come back as it takes to spend the share.
      redemption_count = greatest(0, least(c.redemption_count, c.max_redemptions - ceil((share
        + least(c.balance, (c.max_redemptions - coalesce(c.redemption_count, 0)) * use.most)) / use.most)))
    from (select greatest(value, balance + share)
      * case when maximum_usage_percentage between 0.01 and 100 then maximum_usage_percentage else 100 end / 100 as most
      from gift_cards where id = card.id) use
    where c.id = card.id returning c.code into code;
  end if;
  return code;
end $$;

/** The approved items, and how a refund of them would go back. For the question before it is processed. */
create function preview_return(p_return_id uuid, p_store_id uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  request returns;
  due numeric;
  gift record;
  parts jsonb;
begin
  perform app.require(p_store_id, 'view_returns');
  select * into request from returns where id = p_return_id and store_id = p_store_id and environment = 'production';
  if not found then raise exception 'Return not found'; end if;
  due := (app.approved_value(request)).amount;
  if app.is_order_refunded(request) then due := 0; end if;
  gift := app.gift_card_share(request, due);
  select jsonb_build_object('cash_refund', coalesce(sum(part) filter (where lower(provider) = 'cash'), 0),
    'providers', coalesce(jsonb_agg(distinct provider) filter (where lower(provider) <> 'cash'), '[]'))
  into parts from app.refund_parts(request, due - gift.share) where part > 0;
  return parts || jsonb_build_object('amount', due, 'gift_card_refund', gift.share,
    'gift_card_code', (gift.card).code, 'is_posted', app.returns_enabled(p_store_id),
    'was_refunded', app.is_order_refunded(request), 'by_platform',
    exists (select from online_orders o where o.id = request.online_order_id and app.is_paid_to_platform(o)),
    'refunded_before', app.awarded(request.online_order_id, 'refund'), 'is_online', request.online_order_id is not null);
end $$;
select app.callable('preview_return');
comment on function preview_return is '{{
  amount: number; providers: string[]; cash_refund: number; gift_card_refund: number; gift_card_code: string | null
  is_posted: boolean; was_refunded: boolean; by_platform: boolean; refunded_before: number; is_online: boolean
}}';

/**
 * Notes what each payment of the purchase sends back. Cash is handed over at once, but not to who bought online. The rest is
 * `to_send`.
 */
create function app.add_return_refunds(request returns, amount numeric, out to_send numeric, out in_cash numeric, out providers text[])
language sql set search_path = public as $$
  with new_refunds as (
    insert into refunds (store_id, return_id, amount, charged, charged_currency, provider, by_platform, reference, sent_at)
    -- What was charged is shared out over all refunds of a payment, so that rounding never gives back more.
    select request.store_id, request.id, part, payment.charged - earlier.charged, payment.currency, provider,
      coalesce((select app.is_paid_to_platform(o) from online_orders o where o.id = request.online_order_id), false), reference,
      case when provider = 'cash' and request.online_order_id is null then now() end
    from app.refund_parts(request, amount) p, lateral (
      select coalesce(sum(r.amount), 0) as amount, coalesce(sum(r.charged), 0) as charged from refunds r
      where r.store_id = request.store_id and (r.provider, r.reference) = (p.provider, p.reference) and r.charged is not null
    ) earlier, app.as_charged(request.store_id, reference, earlier.amount + part) payment where part > 0
    returning refunds.provider, refunds.amount, refunds.sent_at
  )
  select coalesce(sum(new_refunds.amount) filter (where sent_at is null), 0),
    coalesce(sum(new_refunds.amount) filter (where sent_at is not null), 0),
    array_agg(distinct provider) filter (where sent_at is null)
  from new_refunds
$$;

/**
 * With returns automation off a refund only closes the return: stock and books are then kept by hand. A refund needs
 * no answer to an offer of store credit, which the customer may never have read. `p_amount` is what the merchant agreed
 * to, and is refused if somebody else has since decided on an item.
 */
create function process_return(
  p_return_id uuid, p_store_id uuid, p_process_type text, p_actor text default null, p_amount numeric default null
) returns jsonb language plpgsql security definer set search_path = public as $$
declare
  request returns := app.open_return(p_store_id, p_return_id, p_process_type = 'refund');
  amount numeric := (app.approved_value(request)).amount;
  payment record := app.refund_method(request);
  is_posted boolean := app.returns_enabled(p_store_id);
  was_refunded boolean := app.is_order_refunded(request);
  payable numeric := case when was_refunded then 0 else amount end;
  gift record := app.gift_card_share(request, amount);
  to_gift_card numeric := 0;
  to_send numeric := 0;
  in_cash numeric := 0;
  providers text[];
  code text;
  lines integer := 0;
begin
  if coalesce(p_process_type, '') not in ('refund', 'store_credit') then
    raise exception 'A return is processed as a refund or as store credit.';
  elsif round(p_amount, 2) <> payable then
    raise exception 'The return has changed: it now comes to %. Look at it again before you pay.',
      app.money_text(p_store_id, payable);
  elsif was_refunded then
    amount := 0;
    if is_posted then lines := app.restock_return(request); end if;
    perform app.close_return(request, amount, 'refunded_with_order');
  elsif p_process_type = 'store_credit' then
    perform app.require_returns_enabled(p_store_id);
    if request.credit_offer_status = 'refund_requested' then
      raise exception 'The customer declined store credit and asked for a refund.';
    end if;
    lines := app.issue_return_credit(request);
  else
    to_gift_card := gift.share;
    if lower(payment.provider) <> 'cash' or request.online_order_id is not null then
      select r.to_send, r.in_cash, r.providers into to_send, in_cash, providers
      from app.add_return_refunds(request, amount - to_gift_card) r;
    end if;
    if is_posted then
      code := app.refund_gift_card(request, to_gift_card, gift.card);
      lines := app.take_back(request, app.refund_account(request.online_order_id, payment.method),
        'Refund via ' || payment.method, to_gift_card, in_cash);
    end if;
    update returns set gift_card_refund = to_gift_card, gift_card_code = code where id = request.id;
    perform app.close_return(request, amount, payment.method);
  end if;
  return jsonb_build_object('restocked_items', lines, 'refund_amount', amount,
    'not_for_sale', case when is_posted then app.not_for_sale_again(request) else '{}' end,
    'gift_card_refund', to_gift_card, 'gift_card_code', code, 'to_send', to_send,
    'cash_refund', case when p_process_type = 'refund' and not was_refunded then amount - to_gift_card - to_send else 0 end,
    'providers', coalesce(providers, '{}'),
    'is_posted', is_posted, 'was_refunded', was_refunded);
end $$;
select app.callable('process_return');
comment on function process_return is '{{
  restocked_items: number; not_for_sale: string[]; refund_amount: number; gift_card_refund: number; gift_card_code: string | null
  to_send: number; cash_refund: number; providers: string[]; is_posted: boolean; was_refunded: boolean
}}';

/**
 * The products of which the customer gets as many units as came back, say in another size, at the same prices of today:
 * what was paid for them carries over. The others must come to the same; null if they don't.
 */
create function app.kept_products(request returns, goods app.cart_line[]) returns uuid[]
language sql stable set search_path = public as $$
  with returned as (
    select v.product_id, sum(i.quantity_returned) filter (where i.return_amount > 0) as units,
      sum(i.quantity_returned * v.price) filter (where i.return_amount > 0) as worth, sum(i.return_amount - i.added_tax) as paid
    from return_items i join product_variants v on v.id = app.present_variant(i.inventory_id)
    where i.return_id = request.id and i.item_status = 'approved' group by 1
  ), given as (
    select product_id, sum(quantity) as units, sum(quantity * price) as worth, app.amount_of(array_agg(g)) as amount
    from unnest(goods) g group by 1
  ), compared as (
    select product_id, r.units = g.units and r.worth = g.worth as is_kept, coalesce(amount, 0) - coalesce(paid, 0) as gap
    from returned r full join given g using (product_id)
  )
  select case when coalesce(sum(gap) filter (where is_kept is not true), 0) = 0
      then coalesce(array_agg(product_id) filter (where is_kept), '{}')
    when sum(gap) = 0 then '{}' end
  from compared
$$;

/**
 * The sale of an exchange's replacements, paid with what the returned items came to. Those of kept products have what was
 * paid for each and its tax. Others take over the tax of what came back at their price, where they can in their own category,
 * and share the rest.
 * `asked` has the codes of units.
 */
create function app.add_exchange_sale(
  request returns, goods app.cart_line[], kept uuid[], asked jsonb, amount numeric, tax numeric, discount numeric
) returns uuid language plpgsql set search_path = public as $$
declare
  cost numeric := (select coalesce(sum(g.quantity * v.cost_price), 0)
    from unnest(goods) g join product_variants v on v.id = g.variant_id);
  sale uuid;
begin
  insert into sales (store_id, customer_id, created_by, processed_by_name, total, subtotal_before_tax, tax_amount,
    discount_total, total_cogs, payment_method, payment_provider, payment_reference, accounting_status,
    accounting_completed_at, earned_share)
  values (request.store_id, request.customer_id, app.user_id(), (select name from users where id = app.user_id()),
    amount, amount - tax, tax, discount, cost, 'exchange', 'manual', request.return_number, 'complete', now(),
    app.earned_share(amount - tax, app.amount_of(goods)))
  returning id into sale;
  with returned as (
    select case when v.product_id = any (kept) then v.product_id::text
        else round((i.return_amount - i.added_tax) / i.quantity_returned, 2)::text end as kind, p.category_id,
      sum(i.return_amount - i.added_tax) as paid, sum(i.tax_amount) as taxes
    from return_items i join product_variants v on v.id = i.inventory_id join products p on p.id = v.product_id
    where i.return_id = request.id and i.item_status = 'approved' and i.quantity_returned > 0 group by 1, 2
  ), given as (
    select *, round(price * quantity, 2) as subtotal,
      case when product_id = any (kept) then product_id::text else round(price, 2)::text end as kind
    from unnest(goods) with ordinality g (variant_id, product_id, category_id, sku, quantity, price, position)
  ), categories as (
    -- Mostly taxed alike, so each keeps its own taxes where as much of it goes out as came back.
    select kind, category_id from returned
    join (select kind, category_id, sum(subtotal) as worth from given group by 1, 2) g using (kind, category_id) where paid = worth
  ), kinds as (
    select kind, c.category_id as category, sum(paid) as paid, sum(taxes) as taxes
    from returned left join categories c using (kind, category_id) group by 1, 2
  ), priced as (
    select given.*, c.category_id as category, nullif(sum(subtotal) over (partition by kind, c.category_id), 0) as worth
    from given left join categories c using (kind, category_id)
  ), swapped as (
    select g.*, k.paid * subtotal / worth as paid, k.taxes * subtotal / worth as own_tax
    from priced g left join kinds k on k.kind = g.kind and k.category is not distinct from g.category
      and (k.kind = any (kept::text[]) or k.paid = worth)
  )
  insert into sale_items (store_id, sale_id, inventory_id, quantity, price, subtotal, own_discount, own_tax, tracking_mode, items, created_at)
  select request.store_id, sale, g.variant_id, g.quantity, g.price, g.subtotal, coalesce(g.subtotal - g.paid, 0),
    coalesce(g.own_tax, (tax - coalesce(sum(g.own_tax) over (), 0)) * g.subtotal
      / nullif(sum(g.subtotal) filter (where g.own_tax is null) over (), 0)),
    v.tracking_mode,
    jsonb_build_object('name', v.name, 'variant_name', nullif(v.variant_name, 'Default'), 'sku', v.sku,
      'image', v.image, 'price', g.price, 'quantity', g.quantity)
      || jsonb_strip_nulls(jsonb_build_object('scannedBarcodes', asked -> (g.position - 1)::integer -> 'scanned_barcodes')),
    now() + g.position * interval '1 microsecond'
  from swapped g join inventory_view v on v.variant_id = g.variant_id;

  perform app.post_return_entry(request.store_id, 'SALE', sale, 'Exchange for return ' || request.return_number,
    jsonb_build_array('2300', amount, 'Paid with returned goods'),
    jsonb_build_array('4001', tax - amount, 'Sales revenue'),
    jsonb_build_array('2101', -tax, 'Sales tax collected'));
  perform app.post_transfer(request.store_id, 'SALE_COGS', sale, 'COGS', 'the exchange',
    'Replacement goods for return ' || request.return_number, cost,
    '{5001,Cost of goods sold}', '{1201,Inventory reduction}');
  return sale;
end $$;

/**
 * Swaps the approved items for {variant_id, quantity, scanned_barcodes} of the same value at today's prices, or for the
 * same goods. Of goods with unit codes, those named leave the stock, else the oldest. Tax that was charged on top carries
 * over, and free units stay free until the replacements come back. The value passes through the store credit account, so
 * no cash moves.
 */
create function process_exchange(p_return_id uuid, p_store_id uuid, p_replacements jsonb, p_actor text default null)
returns jsonb language plpgsql security definer set search_path = public as $$
declare
  request returns := app.open_return(p_store_id, p_return_id);
  due record;
  goods app.cart_line[] := app.cart_lines(p_store_id, p_replacements);
  kept uuid[];
  sale uuid;
  lines integer;
begin
  perform app.require_returns_enabled(p_store_id);
  if request.credit_offer_status is not null then raise exception 'The customer asked for a refund.'; end if;
  perform app.charge_kept_gifts(request);
  update return_items set item_status = 'rejected', rejection_reason = 'Still free after an exchange'
  where return_id = request.id and quantity_returned = 0 and item_status <> 'rejected';
  due := app.approved_value(request);
  kept := app.kept_products(request, goods);
  if cardinality(goods) = 0 or kept is null then
    raise exception 'An exchange must be an even swap: the replacements come to %, the returned items to %.',
      app.money_text(p_store_id, app.amount_of(goods)), app.money_text(p_store_id, due.amount - due.added_tax);
  end if;
  perform app.lock_stock(array(
    select variant_id from unnest(goods) union select inventory_id from return_items where return_id = request.id));
  lines := app.take_back(request, '2300', 'Value applied to exchange');
  due := app.approved_value(request);
  if exists (select from unnest(goods) g left join inventory_tracking t using (variant_id)
    group by g.variant_id, t.stock having sum(g.quantity) > coalesce(t.stock, 0)) then
    raise exception 'One of the replacements does not have enough stock.';
  end if;
  perform app.take_sold(p_store_id, (
    select jsonb_agg(asked.item || line.item order by position)
    from jsonb_array_elements(p_replacements) with ordinality asked (item, position)
    join jsonb_array_elements(to_jsonb(goods)) with ordinality line (item, position) using (position)));

  sale := app.add_exchange_sale(request, goods, kept, p_replacements, due.amount, due.tax,
    app.amount_of(goods) - due.amount + due.added_tax);
  perform app.close_return(request, 0, 'exchange');
  update returns set exchange_sale_id = sale where id = request.id;
  return jsonb_build_object('sale_id', sale, 'restocked_items', lines, 'not_for_sale', app.not_for_sale_again(request));
end $$;
select app.callable('process_exchange');
comment on function process_exchange is '{{ sale_id: string; restocked_items: number; not_for_sale: string[] }}';

-- == credit offers ==

/** Offers the approved value. `p_amount` is what the merchant saw, and is refused if that is no longer it. */
create function offer_store_credit(
  p_return_id uuid, p_store_id uuid, p_amount numeric default null, p_actor text default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  request returns := app.open_return(p_store_id, p_return_id);
  amount numeric := (app.approved_value(request)).amount;
begin
  perform app.require_returns_enabled(p_store_id);
  perform app.require_not_refunded(request);
  if request.credit_offer_status is not null then raise exception 'Store credit was already offered.'; end if;
  if amount <= 0 or round(p_amount, 2) <> amount then
    raise exception 'The approved items come to %.', app.money_text(p_store_id, amount);
  end if;
  perform app.require_left_of_order(request.online_order_id, amount);
  if request.customer_id is null or not exists (select from app.return_recipient(request)) then
    raise exception 'An offer needs a customer with an e-mail address.';
  end if;
  update returns set credit_offer_status = 'pending', credit_offer_amount = amount where id = request.id;
  -- The page has the mail sent at once, which cancels this. Without its link the offer could never be answered.
  perform app.enqueue('returns.mail-offer', jsonb_build_object('returnId', request.id),
    app.now() + interval '2 minutes', request.id::text, p_store_id);
end $$;
select app.callable('offer_store_credit');

/** The customer's answer, for the backend, which has checked their link. Only the first one counts. */
create function app.answer_credit_offer(return_key uuid, accepts boolean) returns void
language plpgsql set search_path = public as $$
declare
  request returns;
begin
  perform app.lock_order_of_return(return_key);
  update returns set credit_offer_status = case when accepts then 'accepted' else 'refund_requested' end
  where id = return_key and status = 'approved' and credit_offer_status = 'pending'
  returning * into request;
  if not found then return; end if;
  -- Nobody could spend it there. The offer stays open for when the store is active again.
  if accepts and not app.is_open(request.store_id) then raise exception 'This store is suspended.'; end if;
  if accepts then
    perform app.issue_return_credit(request);
    -- What staff process, their page has mailed.
    perform app.queue_customer_message(r.store_id, jsonb_build_object('to', c.email, 'orderId', r.online_order_id,
      'subject', format('Your return %s was processed', r.return_number),
      'text', jsonb_build_array(format('Hello %s,', c.name),
        format('We issued %s of store credit in your name. To spend it in our shop, ask for it on a gift card.',
          app.money_text(r.store_id, r.refund_amount)),
        app.return_lines_text(r.id))))
    from returns r, app.return_recipient(r) c where r.id = return_key and r.channel = 'online';
  else perform app.notify(request.store_id, 'store_credit_declined', request.id);
  end if;
end $$;

/**
 * A cancellation puts all of an order's goods back, which ends its open returns. It also withdraws an unanswered
 * offer, as a refund does: the customer can't have both.
 */
create function app.settle_open_returns() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update returns set credit_offer_status = null, credit_offer_amount = null
  where online_order_id = new.id and credit_offer_status = 'pending';
  update returns set status = 'cancelled'
  where online_order_id = new.id and status in ('pending', 'approved') and new.order_status = 'cancelled';
  return null;
end $$;
create trigger settle_open_returns after update of order_status, payment_status on online_orders for each row
  when (new.order_status = 'cancelled' or new.payment_status = 'refunded') execute function app.settle_open_returns();

-- == figures ==

/** The count is of the last `p_days` days; every other figure covers all returns. */
create function get_return_stats(p_store_id uuid, p_days integer default 30) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_returns');
  return (
    select jsonb_build_object(
      'totalReturns', count(*) filter (where created_at >= now() - make_interval(days => p_days)),
      'totalAmount', coalesce(sum(total_return_amount), 0),
      'pendingReturns', count(*) filter (where status = 'pending'),
      'processedReturns', count(*) filter (where status = 'processed'),
      'refundReturns', count(*) filter (where return_type like '%refund%'),
      'exchangeReturns', count(*) filter (where return_type = 'exchange'),
      'storeCreditReturns', count(*) filter (where return_type = 'store_credit'))
    from returns where store_id = p_store_id and environment = 'production');
end $$;
select app.callable('get_return_stats');
comment on function get_return_stats is '{{
  totalReturns: number; totalAmount: number; pendingReturns: number; processedReturns: number
  refundReturns: number; exchangeReturns: number; storeCreditReturns: number
}}';

/**
 * Puts what is left of a credit onto a gift card, which the till takes. The card has the credit's id, so a repeated call
 * returns the same one. Returns its code.
 */
create function put_store_credit_on_gift_card(p_store_id uuid, p_credit_id uuid) returns text
language plpgsql security definer set search_path = public as $$
declare
  credit store_credits;
  card gift_cards;
begin
  perform app.require(p_store_id, 'view_returns');
  select * into credit from store_credits
  where id = p_credit_id and store_id = p_store_id and environment = 'production' for update;
  if not found then raise exception 'Store credit not found'; end if;
  select * into card from gift_cards where id = credit.id;
  if found then return card.code; end if;
  if credit.status <> 'active' or not coalesce(credit.balance > 0, false) then
    raise exception 'Nothing is left of this store credit.';
  end if;
  insert into gift_cards (id, store_id, code, value, balance, customer_id, issued_to, issued_date, source_return_id)
  select credit.id, p_store_id, app.new_gift_card_code(), credit.balance, credit.balance, credit.customer_id, c.name,
    app.store_day(p_store_id), credit.source_return_id
  from customers c where c.id = credit.customer_id
  returning * into card;
  update store_credits set balance = 0, status = 'depleted' where id = credit.id;
  -- The kind keeps `post_gift_card_issuance_journal` from booking the card as given away.
  perform app.post_transfer(p_store_id, 'GIFT_CARD_ISSUANCE', card.id, 'GCI', 'gift card issuance',
    'Store credit put on gift card ' || card.id, card.value,
    '{2300,Store credit put on a gift card}', '{2003,Gift card liability}');
  return card.code;
end $$;
select app.callable('put_store_credit_on_gift_card');

create function get_store_credit_summary(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_returns');
  return (
    select jsonb_build_object(
      'outstanding', coalesce(sum(balance) filter (where status = 'active'), 0),
      'issued', coalesce(sum(amount), 0),
      'redeemed', coalesce(sum(amount), 0) - coalesce(sum(balance), 0),
      'customersOwed', count(distinct customer_id) filter (where status = 'active' and balance > 0),
      'count', count(*))
    from store_credits where store_id = p_store_id and environment = 'production');
end $$;
select app.callable('get_store_credit_summary');
comment on function get_store_credit_summary is
  '{{ outstanding: number; issued: number; redeemed: number; customersOwed: number; count: number }}';
