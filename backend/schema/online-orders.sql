-- Online orders and the merchant's side of them: stock, ledger, status moves, notes, saved messages and product reviews.

create table online_orders (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  marketplace_order_group_id uuid,
  customer_id uuid,
  order_number text not null,
  total_amount numeric not null,
  payment_status text default 'pending' check (payment_status in ('pending', 'paid', 'failed', 'refunded', 'partially_refunded')),
  paid_at timestamptz,
  accounting_status text default 'pending' check (accounting_status in ('pending', 'processing', 'complete', 'failed')),
  accounting_retry_count integer not null default 0,
  last_accounting_error text,
  order_status text default 'pending' check (order_status in ('pending', 'confirmed', 'processing', 'shipped', 'delivered', 'cancelled')),
  customer_name text,
  customer_email text,
  customer_phone text,
  payment_method text,
  tracking_number text,
  carrier text,
  subtotal numeric,
  discount_amount numeric default 0,
  shipping_amount numeric default 0,
  -- Part of shipping_amount.
  small_order_fee numeric,
  fulfillment_method text check (fulfillment_method in ('delivery', 'pickup')),
  tax_amount numeric default 0,
  notes text,
  shipping_address jsonb,
  billing_address jsonb,
  attribution jsonb,
  tax_source text,
  last_retry_at timestamptz,
  accounting_completed_at timestamptz,
  order_date timestamptz,
  payment_reference text,
  -- Whether the storefront's checkout took the payment, so that the platform's account has it.
  paid_to_platform boolean not null default false,
  estimated_delivery text,
  -- Whether the order's goods are out of stock, and which coded units: see app.set_order_stock.
  stock_taken boolean not null default false,
  stock_unit_ids uuid[] not null default '{}',
  shipped_at timestamptz,
  delivered_at timestamptz,
  -- Whoever of the store last changed one of its statuses.
  moved_by uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  unique (store_id, id),
  constraint online_orders_order_number_key unique (order_number)
);

create table online_order_items (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  order_id uuid not null,
  variant_id uuid,
  product_id uuid,
  quantity numeric not null,
  product_name text not null,
  product_sku text,
  unit_price numeric not null,
  total_price numeric not null,
  category_name text,
  product_options jsonb,
  -- The rule that set the price.
  pricing_rule_id uuid,
  created_at timestamptz not null default now()
);

create table order_status_note_presets (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  category_id uuid,
  subcategory_id uuid,
  to_status text not null check (to_status in ('confirmed', 'processing', 'shipped', 'delivered', 'cancelled')),
  name text not null,
  body text not null,
  enabled boolean default true,
  send_message boolean default true,
  is_system_template boolean default false,
  updated_at timestamptz
);

create table order_status_notes (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  order_id uuid not null,
  preset_id uuid,
  thread_id uuid,
  from_status text,
  to_status text,
  body text not null,
  is_customer_visible boolean default true,
  created_by uuid,
  messaged_at timestamptz,
  created_at timestamptz not null default now()
);

create table product_reviews (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  product_id uuid,
  -- The order that a shopper reviewed, once.
  order_id uuid unique,
  rating integer not null,
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected')),
  rejection_reason text,
  customer_name text,
  title text,
  body text,
  verified_purchase boolean default false,
  media_urls text[],
  helpful_count integer default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

create table stock_reservations (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  variant_id uuid not null,
  customer_id uuid,
  quantity integer not null,
  session_id text,
  expires_at timestamptz not null,
  status text not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

-- == keys and policies ==

alter table online_orders add constraint online_orders_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table online_orders add constraint online_orders_marketplace_order_group_id_fkey foreign key (marketplace_order_group_id) references marketplace_order_groups (id);
alter table online_order_items add constraint online_order_items_order_id_fkey foreign key (store_id, order_id) references online_orders (store_id, id) on delete cascade;
alter table online_order_items add constraint online_order_items_product_id_fkey foreign key (store_id, product_id) references products (store_id, id);
alter table online_order_items add constraint online_order_items_variant_id_fkey foreign key (store_id, variant_id) references product_variants (store_id, id);
alter table online_order_items add constraint online_order_items_pricing_rule_id_fkey foreign key (store_id, pricing_rule_id) references pricing_rules (store_id, id);
alter table online_order_items add constraint online_order_items_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table order_status_note_presets add constraint order_status_note_presets_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table order_status_note_presets add constraint order_status_note_presets_category_id_fkey foreign key (store_id, category_id) references categories (store_id, id);
alter table order_status_note_presets add constraint order_status_note_presets_subcategory_id_fkey foreign key (store_id, subcategory_id) references subcategories (store_id, id);
alter table order_status_notes add constraint order_status_notes_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table order_status_notes add constraint order_status_notes_order_id_fkey foreign key (order_id) references online_orders (id);
alter table order_status_notes add constraint order_status_notes_preset_id_fkey foreign key (preset_id) references order_status_note_presets (id) on delete set null;
alter table order_status_notes add constraint order_status_notes_thread_id_fkey foreign key (thread_id) references ecommerce_message_threads (id);
alter table product_reviews add constraint product_reviews_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table product_reviews add constraint product_reviews_order_id_fkey foreign key (order_id) references online_orders (id) on delete set null;
alter table product_reviews add constraint product_reviews_product_id_fkey foreign key (product_id) references products (id);
alter table stock_reservations add constraint stock_reservations_variant_id_fkey foreign key (variant_id) references product_variants (id);
alter table stock_reservations add constraint stock_reservations_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index journal_entries_of_order_reversals on journal_entries (store_id, reference_id)
  where reference_type in ('ONLINE_ORDER_REFUND', 'ONLINE_ORDER_RESTOCK');

create index on online_orders (store_id, created_at desc);
create index on online_orders (customer_id);
create index on online_orders (marketplace_order_group_id);
create index on online_order_items (store_id, created_at desc);
create index on online_order_items (order_id);
create index on online_order_items (product_id);
create index on online_order_items (variant_id);
create index on online_order_items (pricing_rule_id);
create index on order_status_note_presets (store_id);
create index on order_status_note_presets (category_id);
create index on order_status_note_presets (subcategory_id);
create index on order_status_notes (store_id, created_at desc);
create index on order_status_notes (order_id);
create index on order_status_notes (preset_id);
create index on order_status_notes (thread_id);
create index on product_reviews (store_id, created_at desc);
create index on product_reviews (product_id);
create index on stock_reservations (store_id, created_at desc);
create index on stock_reservations (variant_id);
create index on stock_reservations (customer_id);
create index on stock_reservations (session_id);
create index on online_orders (store_id, accounting_status) where accounting_status <> 'complete';

-- Staff may draft and correct an order until it has moved money or goods; from then on only procedures change it.
select app.members('online_orders', null, app.permissions_to('handle_orders'), rights := 'insert, delete', only_rows := $$
  payment_status in ('pending', 'failed') and order_status in ('pending', 'cancelled') and paid_at is null
  and not stock_taken and accounting_status = 'pending' and marketplace_order_group_id is null and not paid_to_platform
  and app.may(store_id, 'view_ecommerce')$$);
select app.members('online_order_items', null, app.permissions_to('handle_orders'), only_rows := $$
  quantity > 0 and app.may(store_id, 'view_ecommerce') and exists (
    select from online_orders o
    where o.id = order_id and o.paid_at is null and not o.stock_taken
      and o.payment_status in ('pending', 'failed') and o.marketplace_order_group_id is null)$$);

select app.members('order_status_notes', '{view_ecommerce}');
select app.members('order_status_note_presets', '{view_ecommerce}', app.permissions_to('handle_orders'));
select app.fixed('order_status_note_presets', 'is_system_template');

select app.members('product_reviews', '{view_ecommerce}', app.permissions_to('answer_customers'), rights := 'update, delete');
select app.settable('product_reviews', 'status', 'rejection_reason');

select app.members('online_orders', '{view_ecommerce,view_sales,view_customers,view_reports,view_dashboard,view_accounting}',
  app.posting_permissions('ONLINE_ORDER'), rights := 'update');
select app.settable('online_orders', 'accounting_status', 'accounting_retry_count', 'last_accounting_error', 'last_retry_at', 'accounting_completed_at', 'updated_at');
select app.members('online_order_items', '{view_ecommerce,view_sales,view_customers,view_reports,view_dashboard,view_accounting}');

/**
 * Whether an order counts as paid. It still does once part of its money went back, but "partially refunded" can also be
 * set by hand for an order that nobody paid. Without settings of its own, so that the planner can inline it.
 */
create function app.is_paid(payment_status text, paid_at timestamptz) returns boolean language sql immutable as $$
  select payment_status = 'paid' or payment_status = 'partially_refunded' and paid_at is not null
$$;

create view online_product_sales_summary with (security_invoker = true) as
select i.store_id, i.product_id, sum(i.quantity) as total_quantity_sold, sum(i.total_price) as total_revenue
from online_order_items i join online_orders o on o.id = i.order_id
where i.product_id is not null and o.environment = 'production' and app.is_paid(o.payment_status, o.paid_at)
  and o.order_status <> 'cancelled'
group by i.store_id, i.product_id;
grant select on online_product_sales_summary to authenticated, service_role;
select app.always('online_product_sales_summary', 'store_id', 'product_id', 'total_quantity_sold', 'total_revenue');
select app.view_key('online_product_sales_summary', 'product_id', 'products');

create view product_reviews_summary with (security_invoker = true) as
select store_id, environment, product_id, round(avg(rating), 2) as average_rating, count(*)::integer as total_reviews
from product_reviews where status = 'approved' and product_id is not null
group by store_id, environment, product_id;
select app.always('product_reviews_summary', 'store_id', 'environment', 'product_id', 'average_rating', 'total_reviews');

-- == procedures ==

grant select on product_reviews_summary to authenticated;
select app.touched('order_status_note_presets', 'product_reviews');

-- == stock ==

/** An order's units by variant, less those that came back through a return. */
create function app.order_units(order_key uuid) returns table (variant_id uuid, units numeric)
language sql stable set search_path = public as $$
  select i.variant_id, greatest(0, sum(i.quantity) - coalesce((
    select sum(ri.quantity_returned) from returns r join return_items ri on ri.return_id = r.id
    where r.online_order_id = order_key and r.status = 'processed' and ri.item_status = 'approved'
      and ri.inventory_id = i.variant_id), 0))
  from online_order_items i where i.order_id = order_key and i.variant_id is not null
  group by i.variant_id order by i.variant_id
$$;

/** The online orders that nobody has begun to pack, and how many units of a variant lie on the shelf for each. */
create function app.orders_to_pack(variant uuid) returns table (order_id uuid, units numeric)
language sql stable set search_path = public as $$
  select o.id, u.units from online_orders o, app.order_units(o.id) u
  where o.id in (select i.order_id from online_order_items i where i.variant_id = variant)
    and o.stock_taken and o.order_status in ('pending', 'confirmed') and u.variant_id = variant
$$;

/** What a variant's stock lacks though it is still on the shelf. */
create function app.units_to_pack(variant uuid) returns integer
language sql stable set search_path = public as $$
  select coalesce(sum(units), 0)::integer from app.orders_to_pack(variant)
$$;

/**
 * The coded units that left the stock with an order and are with its customer. Orders of earlier versions don't name theirs:
 * those that were sold when the order was. Goods that were counted by number then have none.
 */
create function app.units_of_order(order_key uuid, variant uuid) returns setof uuid
language sql stable set search_path = public as $$
  select u.id from online_orders o join barcode_inventory u on u.variant_id = variant and u.status = 'sold'
  where o.id = order_key and (u.id = any (o.stock_unit_ids) or o.stock_unit_ids = '{}' and u.created_at <= o.created_at
    and u.updated_at between o.created_at and coalesce(o.paid_at, o.created_at) + interval '1 minute')
  order by u.updated_at desc, u.barcode
$$;

/**
 * Staff scan in again what came back of an online order that was refunded in part, or by a return but not for sale. Which of
 * an order's units that is shows only then, and its code is free.
 */
create function app.free_refunded_code() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update barcode_inventory u set status = 'damaged', deleted_at = now()
  where u.store_id = new.store_id and u.barcode = new.barcode and u.status = 'sold' and u.deleted_at is null
    and exists (select from online_orders o where o.store_id = u.store_id and u.id = any (o.stock_unit_ids)
      and o.order_status in ('shipped', 'delivered') and (o.payment_status = 'partially_refunded' or exists (
        select from returns r join return_items i on i.return_id = r.id
        where r.online_order_id = o.id and r.status = 'processed' and i.item_status = 'approved'
          and i.condition <> 'sellable' and app.present_variant(i.inventory_id) = u.variant_id)));
  return new;
end $$;
create trigger free_refunded_code before insert on barcode_inventory for each row
  when (app.is_direct()) execute function app.free_refunded_code();

/** The online orders whose goods lie on the shelf without being known by their codes, and how many units each has there. */
create function app.uncoded_to_pack(variant uuid) returns table (order_id uuid, units integer)
language sql stable set search_path = public as $$
  select p.order_id, (p.units - named.units)::integer
  from app.orders_to_pack(variant) p, lateral (select count(*) as units from app.units_of_order(p.order_id, variant)) named
  where p.units > named.units
$$;

/** Gives some available units to the online orders whose goods were scanned with them: they had left the stock already. */
create function app.name_units_to_pack(variant uuid, most integer) returns void
language plpgsql set search_path = public as $$
declare
  holding record;
  named_units uuid[];
begin
  for holding in
    select o.id, u.units from app.uncoded_to_pack(variant) u join online_orders o on o.id = u.order_id
    -- Orders are locked before the stock elsewhere, so this must not wait for one.
    order by o.created_at for no key update of o skip locked
  loop
    named_units := array(select id from barcode_inventory where variant_id = variant and status = 'available'
        and deleted_at is null
      order by created_at limit least(holding.units, most));
    update barcode_inventory set status = 'sold' where id = any (named_units);
    update online_orders set stock_unit_ids = stock_unit_ids || named_units where id = holding.id;
    most := most - cardinality(named_units);
  end loop;
end $$;

/**
 * Lets a customer at the till have units that online orders were given but that nobody packs yet: equal ones take their
 * place in the orders. Returns their codes.
 */
create function app.swap_units_to_pack(store uuid, variant uuid, codes text[]) returns text[]
language plpgsql set search_path = public as $$
declare
  holding record;
  other_unit uuid;
  swapped text[] := '{}';
begin
  for holding in
    select * from (
      select o.id, u.id as unit, u.barcode from barcode_inventory u join online_orders o on o.store_id = store and u.id = any (o.stock_unit_ids)
      where u.store_id = store and u.variant_id = variant and u.barcode = any (codes) and u.status = 'sold'
        and o.stock_taken and o.order_status in ('pending', 'confirmed')
      -- Orders are locked before the stock elsewhere, so this must not wait for one.
      for no key update of o skip locked) held
    -- Sorting reads them all first: an order that the loop has changed would be left out from then on.
    order by unit
  loop
    update barcode_inventory set status = 'sold' where id = (
      select id from barcode_inventory where variant_id = variant and status = 'available' and deleted_at is null
      -- The till names the oldest for what it didn't scan.
      order by created_at desc, barcode desc limit 1 for no key update skip locked)
    returning id into other_unit;
    exit when other_unit is null;
    update online_orders set stock_unit_ids = array_replace(stock_unit_ids, holding.unit, other_unit) where id = holding.id;
    swapped := swapped || holding.barcode;
  end loop;
  return swapped;
end $$;

/** Takes an order's goods out of stock, or gives them back. Idempotent: `stock_taken` says where they are. */
create function app.set_order_stock(order_key uuid, is_taken boolean) returns void
language plpgsql set search_path = public as $$
declare
  store uuid;
  line record;
  shortages text[];
begin
  update online_orders set stock_taken = is_taken where id = order_key and stock_taken <> is_taken
  returning store_id into store;
  if not found then return; end if;
  perform app.lock_stock(array(select variant_id from app.order_units(order_key)));
  for line in
    select u.variant_id, u.units, v.tracking_mode from app.order_units(order_key) u
    join product_variants v on v.id = u.variant_id and v.store_id = store where u.units > 0 order by u.variant_id
  loop
    if is_taken then
      shortages := shortages || app.take_stock(store, line.variant_id, line.units);
      -- The units that this transaction has just marked as sold.
      update online_orders set stock_unit_ids = stock_unit_ids || array(
        select id from barcode_inventory where variant_id = line.variant_id and status = 'sold' and updated_at = now()
          and id <> all (stock_unit_ids) order by created_at desc limit line.units)
      where id = order_key and line.tracking_mode = 'barcode';
    else
      perform app.put_back(line.variant_id, line.units, array(select app.units_of_order(order_key, line.variant_id)));
    end if;
  end loop;
  perform app.refuse_short(shortages);
  if not is_taken then update online_orders set stock_unit_ids = '{}' where id = order_key; end if;
end $$;

-- == the ledger ==

/**
 * Debits less credits on some accounts: of the order's own entries, of what its returns, disputes and partial refunds gave
 * back, and of its reversals.
 */
create function app.posted_for_order(o online_orders, codes text[], out sold numeric, out returned numeric,
  out reversed numeric) language sql stable set search_path = public as $$
  with entries as (
    select id, 'sold' as kind from journal_entries where store_id = o.store_id and reference_id = o.id::text
      and reference_type in ('ONLINE_ORDER', 'ONLINE_ORDER_COGS')
    union all
    select id, 'reversed' from journal_entries where store_id = o.store_id and reference_id = o.id::text
      and reference_type in ('ONLINE_ORDER_REFUND', 'ONLINE_ORDER_RESTOCK')
    union all
    select e.id, 'returned' from returns r
    join journal_entries e on e.store_id = o.store_id and e.reference_id = r.id::text where r.online_order_id = o.id
    union all
    select e.id, 'returned' from marketplace_disputes d
    join journal_entries e on e.store_id = o.store_id and e.reference_id = d.id::text where d.order_id = o.id
    union all
    select e.id, 'returned' from refunds r
    join journal_entries e on e.store_id = o.store_id and e.reference_id = r.id::text
    where r.online_order_id = o.id and r.is_partial
  )
  select coalesce(sum(l.debit_amount - l.credit_amount) filter (where e.kind = 'sold'), 0),
    coalesce(sum(l.debit_amount - l.credit_amount) filter (where e.kind = 'returned'), 0),
    coalesce(sum(l.debit_amount - l.credit_amount) filter (where e.kind = 'reversed'), 0)
  from entries e join journal_entry_lines l on l.journal_entry_id = e.id
  join chart_of_accounts a on a.id = l.account_id and a.account_code = any (codes)
$$;

/** The sales tax of an order that nothing has given back yet. Its own entry may still wait for the posting queue. */
create function app.tax_left(order_key uuid) returns numeric language sql stable set search_path = public as $$
  select greatest(0, coalesce(nullif(-posted_tax.sold, 0), o.tax_amount, 0) - posted_tax.returned)
  from online_orders o, app.posted_for_order(o, '{2101}') posted_tax where o.id = order_key
$$;

/**
 * The share of an order's goods, and so of their tax and commission, that this much of its money pays for. Money that is
 * given back is for goods first, since delivery bears neither.
 */
create function app.goods_share(o online_orders, amount numeric) returns numeric language sql stable as $$
  select coalesce(least(1, greatest(0, amount) / nullif(greatest(0, (o).total_amount
    + app.paid_by_gift_card((o).attribution) - coalesce((o).shipping_amount, 0)), 0)), 0)
$$;

/**
 * Posts the money that no return has given back of a refunded order, or of one that was marked paid by mistake. Undoing
 * the status undoes the entry.
 */
create function app.post_order_refund(o online_orders) returns void language plpgsql set search_path = public as $$
declare
  -- What the buyer of a marketplace order paid is split between the receivable and the commission.
  money record := app.posted_for_order(o, '{1001,1002,1105,6017}');
  tax record := app.posted_for_order(o, '{2101}');
  gift_card numeric := (app.posted_for_order(o, '{2003}')).sold;
  unpaid boolean := o.payment_status in ('pending', 'failed');
  -- Store credit leaves less to refund too.
  returned_value numeric := (app.posted_for_order(o, '{1001,1002,1105,2003,2300}')).returned;
  refund numeric := 0;
  refund_tax numeric := 0;
  lines jsonb;
begin
  if (unpaid or o.payment_status = 'refunded') and money.sold + returned_value > 0 then
    refund := money.sold + returned_value;
    -- What a gift card paid is not refunded, nor is its share of the tax.
    refund_tax := round(greatest(0, -tax.sold - tax.returned) * refund / (refund + greatest(0, gift_card)), 2);
  end if;
  refund := refund + money.reversed;
  refund_tax := refund_tax - tax.reversed;
  select jsonb_agg(jsonb_build_object('account_id', a.id, 'description', l.label,
    'debit_amount', greatest(0, l.amount), 'credit_amount', greatest(0, -l.amount))) into lines
  from (values ('4004', case when unpaid then 'Order not paid' else 'Order refunded' end, refund - refund_tax),
    ('2101', 'Sales tax reversed', refund_tax), (app.refund_account(o.id, o.payment_method),
      case when unpaid then 'Payment not received' else 'Refund to the customer' end, -refund)) l (code, label, amount)
  left join chart_of_accounts a on a.store_id = o.store_id and a.account_code = l.code where l.amount <> 0;
  if lines is null then return; end if;
  perform app.post_entry(o.store_id, jsonb_build_object(
    'entry_number', concat_ws('-', 'REF', o.order_number, left(gen_random_uuid()::text, 4)),
    'created_by', (select email from app.actor(o.store_id)),
    'description', concat(case when unpaid then 'Payment not received for' when refund < 0 then 'Reversal undone for'
      else 'Refund of' end, ' online order ', o.order_number),
    'reference_type', 'ONLINE_ORDER_REFUND', 'reference_id', o.id), lines);
end $$;

/**
 * Posts the cost of a cancelled order's goods, which are in stock again. Reopening the order undoes the entry. `has_moved`
 * says that they have just come back or left again, which the ledger doesn't tell of goods that had no cost price.
 */
create function app.post_order_restock(o online_orders, has_moved boolean) returns void
language plpgsql set search_path = public as $$
declare
  cost record := app.posted_for_order(o, '{5001}');
  restocked_cost numeric := 0;
  change numeric;
  worth numeric;
begin
  if o.order_status = 'cancelled' then
    -- Today's cost prices weigh the goods that returns have left, so another day would come to another share.
    if cost.reversed <> 0 then return; end if;
    select coalesce(round(cost.sold * sum(u.units * v.cost_price) / nullif(sum(v.cost_price * (
      select sum(i.quantity) from online_order_items i where i.order_id = o.id and i.variant_id = v.id)), 0), 2), 0)
    into restocked_cost from app.order_units(o.id) u join product_variants v on v.id = u.variant_id;
  end if;
  change := restocked_cost + cost.reversed;
  perform app.post_transfer(o.store_id, 'ONLINE_ORDER_RESTOCK', o.id, 'COGS-REV', 'order cancellation',
    'Goods of cancelled online order ' || o.order_number, change,
    '{1201,Inventory restored}', '{5001,Cost of goods sold reversed}');
  if change = 0 and not (has_moved and o.accounting_status = 'complete') then return; end if;
  -- They are worth today's cost price again, not that of the sale.
  select coalesce(sum(u.units * greatest(0, v.cost_price)), 0) into worth
  from app.order_units(o.id) u join product_variants v on v.id = app.present_variant(u.variant_id);
  perform app.post_transfer(o.store_id, 'INVENTORY_ADJUSTMENT', o.id, 'INV', 'order cancellation',
    'New cost price: goods of cancelled online order ' || o.order_number,
    case when o.order_status = 'cancelled' then worth else -worth end - change,
    '{1201,Stock revalued}', '{5002,Stock revalued}');
end $$;

/** Posts what the ledger lacks of an order's reversal, whichever of its statuses has changed. */
create function app.post_order_reversal(o online_orders, has_moved boolean default false) returns void
language plpgsql set search_path = public as $$
begin
  perform app.post_order_refund(o);
  perform app.post_order_restock(o, has_moved);
end $$;

/** The posting queue may finish with an order after it was refunded or cancelled. */
create function app.reverse_late_posting() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.post_order_reversal(new);
  return null;
end $$;
create trigger reverse_late_posting after update of accounting_status on online_orders for each row
  when (new.accounting_status = 'complete' and old.accounting_status <> 'complete'
    and (new.payment_status <> 'paid' or new.order_status = 'cancelled'))
  execute function app.reverse_late_posting();

-- == status moves ==

create function app.emit_order(o online_orders, type text) returns void language sql set search_path = public as $$
  select app.emit(o.store_id, type, jsonb_build_object(
    'id', o.id, 'order_number', o.order_number, 'order_status', o.order_status, 'payment_status', o.payment_status,
    'total_amount', o.total_amount, 'customer_id', o.customer_id, 'customer_name', o.customer_name,
    'customer_email', o.customer_email, 'tracking_number', o.tracking_number))
  where type is not null and o.environment = 'production'
$$;

/** Tells the customer, the store's bell and its webhooks that an order has moved on from what it `was`. */
create function app.announce_move(was online_orders, o online_orders) returns void
language plpgsql set search_path = public as $$
declare
  is_status_new boolean := o.order_status is distinct from was.order_status;
  is_payment_new boolean := o.payment_status is distinct from was.payment_status;
  is_refund boolean := is_payment_new and o.payment_status in ('refunded', 'partially_refunded');
  -- What goes back now. Earlier refunds and returns have left that much, if anything.
  refunded numeric := case when is_payment_new and o.payment_status = 'refunded' then (
    select sum(amount) from refunds where online_order_id = o.id and created_at = now()) end;
  -- So far, its shopper has only begun to pay for it in the storefront. Most that stay so were never meant.
  was_attempt boolean := exists (select from app.checkout_orders where order_id = o.id and not is_announced);
  is_order boolean := not was_attempt
    or o.order_status not in ('pending', 'cancelled') or o.payment_status not in ('pending', 'failed');
begin
  if was_attempt and is_order then
    update app.checkout_orders set is_announced = true where order_id = o.id;
    -- As it is now: what follows at once may arrive before this.
    perform app.emit_order(o, 'order.created');
  end if;
  if is_status_new then
    perform app.queue_order_message(o, 'order_' || o.order_status, refunded) where o.order_status <> 'pending';
    perform app.emit_order(o, case o.order_status when 'shipped' then 'order.shipped'
      when 'delivered' then 'order.fulfilled' when 'cancelled' then 'order.cancelled' end)
    where is_order;
  end if;
  perform app.notify(o.store_id, 'order_status_changed', o.id)
  where o.environment = 'production' and (is_status_new or is_refund);
  if is_payment_new then
    perform app.queue_order_message(o, 'order_refunded', refunded) where refunded is not null
      -- The message of the cancellation says so, unless the store has worded its own.
      and not (o.order_status = 'cancelled' and is_status_new and not exists (
        select from customer_message_templates where store_id = o.store_id and trigger_key = 'order_cancelled'));
    perform app.emit_order(o, case when o.payment_status = 'paid' then 'order.paid'
      when is_refund then 'order.refunded'
      when o.payment_status = 'failed' then 'payment.failed' end);
  end if;
  perform app.emit_order(o, 'order.updated') where is_order;
end $$;

/**
 * The one way to change an order's status or payment status (null keeps it): stamps, stock, ledger, the customer's mail,
 * the store's bell and events. The caller has checked who asks. A move to where the order already is does nothing.
 */
create function app.move_order(order_key uuid, to_status text default null, to_payment text default null)
returns online_orders language plpgsql set search_path = public as $$
declare
  was online_orders;
  o online_orders;
  requeue boolean;
begin
  select * into was from online_orders where id = order_key for no key update;
  if not found then raise exception 'Order not found' using errcode = 'P0002'; end if;
  to_status := coalesce(to_status, was.order_status, 'pending');
  to_payment := coalesce(to_payment, was.payment_status, 'pending');
  -- The platform holds this payment, and owes the seller nothing for a cancelled order: the shopper gets it back.
  if to_status = 'cancelled' and was.order_status is distinct from 'cancelled'
    and app.is_paid_to_platform(was) and app.is_paid(was.payment_status, was.paid_at) then
    to_payment := 'refunded';
  end if;
  if to_status = was.order_status and to_payment = was.payment_status then return was; end if;
  if was.order_status = 'cancelled' and was.payment_status = 'refunded' and app.is_paid_to_platform(was) then
    perform app.refuse('The platform owes the customer the refund of this cancelled order, so it cannot be reopened.');
  end if;

  -- Its shopper would get nothing back when it is then refunded or cancelled.
  if was.paid_to_platform and to_payment in ('pending', 'failed') and to_payment is distinct from was.payment_status then
    perform app.refuse('The platform''s account has the payment of this order, so it cannot be marked as unpaid.');
  end if;

  if to_status = 'cancelled' then
    perform app.set_order_stock(was.id, false);
  -- Reopening promises the goods again, also to a customer who pays on delivery.
  elsif to_payment = 'paid' or to_status in ('shipped', 'delivered') or was.order_status = 'cancelled' then
    perform app.set_order_stock(was.id, true);
  end if;
  -- What has left the stock already now leaves the shelf, so whoever counted it there has to look again.
  if was.stock_taken and was.order_status in ('pending', 'confirmed') and to_status in ('processing', 'shipped', 'delivered') then
    perform app.lock_stock(array(select variant_id from app.order_units(was.id)));
    update inventory_tracking set raises = raises + 1
    where variant_id in (select app.present_variant(variant_id) from app.order_units(was.id));
  end if;

  requeue := to_payment = 'paid' and was.payment_status is distinct from 'paid'
    and coalesce(was.accounting_status, 'pending') not in ('complete', 'processing');
  update online_orders set order_status = to_status, payment_status = to_payment, updated_at = now(),
    shipped_at = coalesce(shipped_at, case when to_status in ('shipped', 'delivered') then now() end),
    delivered_at = case when to_status = 'delivered' then coalesce(delivered_at, now()) end,
    -- What was marked as paid by mistake is paid now, or never was. A payment that is found later goes by this.
    paid_at = case when to_payment = 'paid' and (paid_at is null
        or was.payment_status in ('pending', 'failed') and not was.paid_to_platform) then now()
      when to_payment = 'refunded' and was.payment_status in ('pending', 'failed') then null else paid_at end,
    accounting_status = case when requeue then 'pending' else accounting_status end,
    accounting_retry_count = case when requeue then 0 else accounting_retry_count end,
    last_accounting_error = case when not requeue then last_accounting_error end
  where id = was.id returning * into o;

  if to_payment is distinct from was.payment_status then perform app.follow_payment_status(was, o); end if;
  if to_payment is distinct from was.payment_status or 'cancelled' in (was.order_status, to_status) then
    perform app.post_order_reversal(o, 'cancelled' in (was.order_status, to_status) and o.stock_taken <> was.stock_taken);
  end if;
  perform app.announce_move(was, o);
  return o;
end $$;

select app.emits('product_reviews', 'review.approved', 'update', '{id,product_id,rating,title,body,customer_name}',
  $$new.status = 'approved' and old.status <> 'approved'$$);
-- Whoever closes the storefront's payment window has ordered nothing, so `announce_move` tells of those orders.
select app.emits('online_orders', 'order.created', 'insert',
  '{id,order_number,order_status,payment_status,total_amount,customer_id,customer_name,customer_email}',
  $$current_setting('app.order_messages_muted', true) is distinct from 'on'$$);

/**
 * Changes an order's statuses and its details, never its amounts. No row when the store has no such order. `p_seen`
 * holds the two statuses that the caller decided on: a page may show for hours what was cancelled or paid long ago.
 * Whoever marks an order as paid may say with `payment_method` whether the money is in the bank or in cash.
 */
create function update_online_order(p_store_id uuid, p_order_id uuid, p_changes jsonb, p_seen jsonb default null)
returns setof online_orders language plpgsql security definer set search_path = public as $$
declare
  details jsonb := p_changes - '{order_status,payment_status,payment_method}'::text[];
  current jsonb;
  is_made boolean;
begin
  perform app.require_to(p_store_id, 'handle_orders');
  if details - '{tracking_number,estimated_delivery,notes,customer_name,customer_email,customer_phone,shipping_address,
    billing_address}'::text[] <> '{}' then
    perform app.refuse('Only the statuses and the delivery details of an order can be changed.');
  end if;
  if p_changes ? 'payment_method'
    and (p_changes ->> 'payment_status' = 'paid' and p_changes ->> 'payment_method' in ('bank', 'cash')) is not true then
    perform app.refuse('How an order was paid is said when it is marked as paid: "bank" or "cash".');
  end if;
  update online_orders o set updated_at = now()
  where id = p_order_id and store_id = p_store_id and environment = 'production' returning to_jsonb(o) into current;
  if not found then return; end if;
  -- The order may name more exactly what counts as the bank.
  if app.cash_or_bank(p_changes ->> 'payment_method') = app.cash_or_bank(current ->> 'payment_method') then
    p_changes := p_changes - 'payment_method';
  end if;
  is_made := current @> (p_changes - array(select jsonb_object_keys(details)));
  -- Repeated, a change has arrived already. But of two people who begin to pack an order, the second has to hear of the first.
  if p_seen is not null and not current @> p_seen and not (is_made
    and (p_changes = details or (current ->> 'moved_by')::uuid is not distinct from app.user_id())) then
    raise exception 'This order has changed meanwhile: it is now %, and its payment %.', current ->> 'order_status',
      replace(current ->> 'payment_status', '_', ' ');
  end if;
  -- It decides who may see the order and who hears of its refund: whoever paid for it.
  if p_changes ->> 'customer_email' is distinct from current ->> 'customer_email' and p_changes ? 'customer_email'
    and exists (select from app.checkout_orders where order_id = p_order_id) then
    perform app.refuse('The customer gave this email address at the checkout, so it stays.');
  end if;
  if p_changes ->> 'order_status' <> current ->> 'order_status'
    and exists (select from app.operator_fulfilled_orders where id = p_order_id) then
    raise exception 'The marketplace ships this order, so only it can change the status.';
  end if;
  if p_changes ->> 'payment_status' = 'partially_refunded' and current ->> 'payment_status' <> 'partially_refunded' then
    raise exception 'A partial refund needs its amount.';
  end if;
  perform app.write_given('online_orders', p_order_id, details);
  update online_orders set moved_by = app.user_id() where id = p_order_id and not is_made;
  -- Before the move, which books what was marked as unpaid again.
  update online_orders set payment_method = p_changes ->> 'payment_method'
  where id = p_order_id and p_changes ? 'payment_method' and (coalesce(payment_status, 'pending') in ('pending', 'failed')
    or payment_status = 'refunded' and paid_at is null);
  return next app.move_order(p_order_id, p_changes ->> 'order_status', p_changes ->> 'payment_status');
end $$;
select app.callable('update_online_order');

/** The figures above the order list. The dates are days on the store's clocks, both included. */
create function get_online_order_stats(
  p_store_id uuid, p_order_status text default null, p_payment_status text default null,
  p_from date default null, p_to date default null
) returns table (total integer, awaiting integer, paid_revenue numeric, refunded integer)
language plpgsql stable security definer set search_path = public as $$
declare
  zone text := app.store_time_zone(p_store_id);
begin
  perform app.require(p_store_id, 'view_ecommerce');
  return query
  select count(*)::integer, (count(*) filter (where order_status in ('pending', 'confirmed', 'processing')))::integer,
    coalesce(sum(total_amount) filter (where app.is_paid(payment_status, paid_at)), 0),
    (count(*) filter (where payment_status in ('refunded', 'partially_refunded')))::integer
  from online_orders where store_id = p_store_id and environment = 'production'
    and (p_order_status is null or coalesce(order_status, 'pending') = p_order_status)
    and (p_payment_status is null or coalesce(payment_status, 'pending') = p_payment_status)
    and (p_from is null or created_at >= p_from::timestamp at time zone zone)
    and (p_to is null or created_at < (p_to + 1)::timestamp at time zone zone);
end $$;
comment on function get_online_order_stats is
  '{{ total: number; awaiting: number; paid_revenue: number; refunded: number }[]}';
select app.callable('get_online_order_stats');

/**
 * The variant of the unit with this code, if the till can sell it: it is available, or an online order that nobody packs
 * yet can get another in its place (`app.swap_units_to_pack`).
 */
create function find_unit_for_sale(p_store_id uuid, p_barcode text) returns uuid
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  return (
    select u.variant_id from barcode_inventory u
    where u.store_id = p_store_id and u.barcode = p_barcode and u.deleted_at is null and (u.status = 'available' or (
      u.status = 'sold'
      and exists (select from online_orders o where o.store_id = p_store_id and u.id = any (o.stock_unit_ids)
        and o.stock_taken and o.order_status in ('pending', 'confirmed'))
      and exists (select from barcode_inventory other where other.store_id = p_store_id and other.variant_id = u.variant_id
        and other.status = 'available' and other.deleted_at is null))));
end $$;
select app.callable('find_unit_for_sale');
comment on function find_unit_for_sale is '{string | null}';

/** Order counts, revenue and best sellers of a period, both ends included, under the caller's own rights. */
create function get_online_order_analytics(p_store_id uuid, p_start timestamptz, p_end timestamptz) returns jsonb
language sql stable set search_path = public as $$
  with orders as (
    select id, order_status, total_amount, created_at from online_orders
    where store_id = p_store_id and environment = 'production' and created_at between p_start and p_end
  ), best as (
    select i.product_id, (array_agg(i.product_name order by o.created_at desc))[1] as name, sum(i.quantity) as quantity,
      sum(i.quantity * i.unit_price) as revenue, max(o.created_at) as latest
    from orders o join online_order_items i on i.order_id = o.id
    group by i.product_id order by 3 desc, 5 desc limit 10
  )
  select jsonb_build_object('totalOrders', count(*), 'totalRevenue', coalesce(sum(total_amount), 0),
    'averageOrderValue', coalesce(avg(total_amount), 0), 'conversionRate', 0,
    'statusCounts', (select coalesce(jsonb_object_agg(status, n), '{}') from (
      select coalesce(order_status, 'pending') as status, count(*) as n from orders group by 1) status_counts),
    'topProducts', (
      select coalesce(jsonb_agg(to_jsonb(best) - 'latest' order by quantity desc, latest desc), '[]') from best))
  from orders
$$;
comment on function get_online_order_analytics is '{{ totalOrders: number; totalRevenue: number; averageOrderValue: number; conversionRate: number; statusCounts: Record<string, number>; topProducts: { product_id: string | null; name: string; quantity: number; revenue: number }[] }}';
select app.callable('get_online_order_analytics');

-- == saved messages and notes ==

/** They start switched off: nothing is proposed in the merchant's name until they have read it. */
create function app.add_starter_messages() returns trigger language plpgsql security definer set search_path = public as $$
begin
  insert into order_status_note_presets (store_id, to_status, name, body, enabled, is_system_template)
  select new.id, step, name, 'Hi {{customer_name}}, ' || body, false, true from (values
    ('confirmed', 'Order confirmed', 'thank you for shopping with {{store_name}}. We have confirmed {{order_number}}.'),
    ('processing', 'Being prepared', 'we are preparing {{order_number}} and will write again when it is ready.'),
    ('shipped', 'On its way', '{{order_number}} has left us and is on its way to you.'),
    ('delivered', 'Delivered', '{{order_number}} has been delivered. If anything is not right, please tell us.'),
    ('cancelled', 'Order cancelled', '{{order_number}} has been cancelled. Write to us if you have any questions.')
  ) starter (step, name, body);
  return null;
end $$;
create trigger add_starter_messages after insert on stores for each row execute function app.add_starter_messages();

/**
 * The enabled saved message that fits an order best: the subcategory nearest to one of its products, else a category, else
 * the one for all orders. Saved messages are per target status, so `p_from_status` decides nothing.
 */
create function resolve_order_status_preset(p_order_id uuid, p_to_status text, p_from_status text default null)
returns setof order_status_note_presets language sql stable set search_path = public as $$
  with recursive goods as (
    select p.category_id, p.subcategory_id from online_order_items i join products p on p.id = i.product_id
    where i.order_id = p_order_id
  ), branch (id, distance) as (
    select subcategory_id, 0 from goods
    union
    select s.parent_id, b.distance + 1 from branch b join subcategories s on s.id = b.id where b.distance < 20
  )
  select m.* from online_orders o join order_status_note_presets m on m.store_id = o.store_id
  where o.id = p_order_id and m.environment = 'production' and m.enabled and m.to_status = p_to_status and case
    when m.subcategory_id is not null then m.subcategory_id in (select id from branch)
    else m.category_id is null or m.category_id in (select category_id from goods) end
  order by (select min(distance) from branch where id = m.subcategory_id), m.category_id is null,
    m.is_system_template, m.updated_at desc nulls last
  limit 1
$$;
select app.callable('resolve_order_status_preset');

/** The order's conversation, else its customer's latest, else a new one; null for a customer who can't be reached. */
create function ensure_order_thread(p_store_id uuid, p_order_id uuid) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  o online_orders;
  mailbox text;
  thread uuid;
begin
  perform app.require_to(p_store_id, 'answer_customers');
  select * into o from online_orders
  where id = p_order_id and store_id = p_store_id and environment = 'production' for no key update;
  if not found then raise exception 'Order not found' using errcode = 'P0002'; end if;
  mailbox := nullif(trim(o.customer_email), '');
  select t.id into thread from ecommerce_message_threads t
  where t.store_id = p_store_id and t.environment = 'production' and (t.order_id = o.id
    or case when o.customer_id is null then t.customer_email = mailbox else t.customer_id = o.customer_id end)
  order by t.order_id is not distinct from o.id desc, t.last_message_at desc limit 1;
  if thread is null and mailbox is not null then
    insert into ecommerce_message_threads (
      store_id, order_id, customer_id, customer_name, customer_email, customer_phone, store_name, subject, thread_type)
    select p_store_id, o.id, o.customer_id, o.customer_name, mailbox, o.customer_phone, s.store_name,
      trim('Order ' || o.order_number), 'order_inquiry'
    from stores s where s.id = p_store_id returning id into thread;
  end if;
  return thread;
end $$;
select app.callable('ensure_order_thread');

/** Stores a note and, if asked, sends it into the order's conversation. `p_note_id` is the idempotency key. */
create function add_order_status_note(p_store_id uuid, p_order_id uuid, p_note_id uuid, p_note jsonb)
returns setof order_status_notes language plpgsql security definer set search_path = public as $$
declare
  note order_status_notes;
  thread uuid;
begin
  perform app.require_to(p_store_id, 'handle_orders');
  perform from online_orders where id = p_order_id and store_id = p_store_id and environment = 'production';
  if not found then raise exception 'Order not found' using errcode = 'P0002'; end if;
  if coalesce(trim(p_note ->> 'body'), '') = '' then raise exception 'A note needs a text.'; end if;

  insert into order_status_notes (
    id, store_id, order_id, from_status, to_status, body, is_customer_visible, preset_id, created_by)
  values (p_note_id, p_store_id, p_order_id, p_note ->> 'from_status', p_note ->> 'to_status', p_note ->> 'body',
    p_note -> 'is_customer_visible' is distinct from 'false',
    (select id from order_status_note_presets where id = (p_note ->> 'preset_id')::uuid and store_id = p_store_id),
    app.user_id())
  on conflict (id) do nothing returning * into note;

  if note.is_customer_visible and p_note -> 'send_message' = 'true' then
    thread := ensure_order_thread(p_store_id, p_order_id);
  end if;
  if thread is not null then
    insert into ecommerce_messages (store_id, thread_id, message_content, sender_type, sender_id, sender_name, metadata)
    select s.id, thread, note.body, 'store', s.id, s.store_name, jsonb_build_object('order_id', p_order_id)
    from stores s where s.id = p_store_id;
    update order_status_notes set thread_id = thread, messaged_at = now() where id = note.id;
  end if;
  return query select * from order_status_notes where id = p_note_id and order_id = p_order_id;
end $$;
select app.callable('add_order_status_note');

-- == reviews ==

create function get_review_stats(p_store_id uuid)
returns table (total integer, pending integer, approved integer, rejected integer, average_rating numeric)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_ecommerce');
  return query
  select count(*)::integer, (count(*) filter (where status = 'pending'))::integer,
    (count(*) filter (where status = 'approved'))::integer, (count(*) filter (where status = 'rejected'))::integer,
    coalesce(round(avg(rating) filter (where status = 'approved'), 2), 0)
  from product_reviews where store_id = p_store_id and environment = 'production';
end $$;
comment on function get_review_stats is
  '{{ total: number; pending: number; approved: number; rejected: number; average_rating: number }[]}';
select app.callable('get_review_stats');
