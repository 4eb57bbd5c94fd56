-- Migrates an older schema to the current one where that can't be done in place. One transaction renames the older
-- schemas, loads the current one and copies the rows; data without a place in it is kept in a schema of its own.
-- schema.ts drops the older schemas after the commit.

-- == lock ==

-- Other processes may be serving: what they write from now on waits, and then goes into the new tables.
do $$
declare
  name text;
begin
  for name in
    select c.oid::regclass::text from pg_class c join pg_namespace n on n.oid = c.relnamespace
    where c.relkind = 'r' and n.nspname = any ((select schemas from app.installation)::text[]) order by c.oid
  loop
    execute format('lock table %s in access exclusive mode', name);
  end loop;
end $$;

-- == aside ==

do $$
declare
  name text;
begin
  foreach name in array (select schemas from app.installation) loop
    execute format('alter schema %I rename to %I', name, 'older_' || name);
  end loop;
  create schema public;
  grant usage on schema public to public;
end $$;

-- == renames ==

-- Declare renames here, and never remove them: alter table if exists older_public.clients rename to patrons;
do $$
begin
  alter table if exists older_app.payments rename column request_key to checkout_key;
exception when undefined_column then null;
end $$;

-- == move ==

/** Ends the migration because of rows that break a rule, and shows a few of them by their id and what the rule is about. */
create or replace function pg_temp.refuse_rows(reason text, target text, rule text, condition text, columns text[]) returns void
language plpgsql as $$
declare
  found text;
begin
  begin
    execute format('select string_agg(one, %L) from (
      select (select json_object_agg(key, value) from jsonb_each(to_jsonb(t)) where key = any (%L))::text as one
      from %s t where %s limit 3) shown', ', ', columns || '{id}'::text[], target, condition) into found;
  exception when others then
    -- The rule speaks of columns that the older table lacks.
    null;
  end;
  raise exception '%', concat_ws('. ', reason, 'The rule: ' || rule, 'Rows: ' || found) using errcode = 'MV001';
end $$;

do $$
declare
  kept constant text := 'kept_' || to_char(now(), 'YYYYMMDD_HH24MISS');
  keys jsonb;
  key jsonb;
  older record;
  present regclass;
  filled boolean;
  seeded boolean;
  without_place text;
  into_columns text;
  from_columns text;
  source record;
  last bigint;
  called boolean;
  space text;
  place text;
  broken text;
  missing text;
  condition text;
  rule text;
  about text[];
begin
  -- Rows are copied in any order: foreign keys are dropped first, and added back, and so checked, at the end.
  select coalesce(jsonb_agg(jsonb_build_object('of', k.conrelid::regclass::text, 'name', k.conname,
    'rule', pg_get_constraintdef(k.oid), 'columns', c.names,
    'broken', format('(%s) is not null and not exists (select from %s p where (%s) = (%1$s))', c.own, k.confrelid::regclass, c.others))), '[]')
  into keys from pg_constraint k cross join lateral (
    select array_agg(a.attname) as names, string_agg(format('t.%I', a.attname), ', ' order by n) as own,
      string_agg(format('p.%I', b.attname), ', ' order by n) as others
    from unnest(k.conkey, k.confkey) with ordinality u (here, there, n)
    join pg_attribute a on a.attrelid = k.conrelid and a.attnum = here
    join pg_attribute b on b.attrelid = k.confrelid and b.attnum = there) c
  where k.contype = 'f' and k.conparentid = 0 and k.connamespace::regnamespace::text not like 'older\_%';
  perform set_config('app.foreign_keys', keys::text, true);
  for key in select * from jsonb_array_elements(keys) loop
    execute format('alter table %s drop constraint %I', key ->> 'of', key ->> 'name');
  end loop;

  for older in
    select c.oid, substr(n.nspname, 7) as schema, c.relname as name
    from pg_class c join pg_namespace n on n.oid = c.relnamespace
    where c.relkind = 'r' and n.nspname like 'older\_%' and c.oid <> 'older_app.installation'::regclass
  loop
    execute format('select exists (select from %s)', older.oid::regclass) into filled;
    continue when not filled;
    select c.oid into present from pg_class c
    where c.relkind = 'r' and c.relname = older.name and c.relnamespace = to_regnamespace(quote_ident(older.schema));
    seeded := false;
    if present is not null then execute format('select exists (select from %s)', present) into seeded; end if;
    -- Rows that the schema itself inserts into internal tables replace the older ones.
    continue when seeded and older.schema = 'app';

    select string_agg(quote_ident(o.attname), ', ') into without_place
    from pg_attribute o
    where o.attrelid = older.oid and o.attnum > 0 and not o.attisdropped and o.attgenerated = '' and not exists (
      select from pg_attribute n where n.attrelid = present and n.attname = o.attname and not n.attisdropped);
    if without_place is not null then
      execute format('select exists (select from %s where num_nonnulls(%s) > 0)', older.oid::regclass, without_place) into filled;
      if filled then
        execute format('create schema if not exists %I', kept);
        execute format('create table %I.%I as table %s', kept, older.name, older.oid::regclass);
      end if;
    end if;
    continue when present is null;

    select string_agg(quote_ident(n.attname), ', '),
      string_agg(case when n.attnotnull and d.adbin is not null
        then format('coalesce(%s, %s)', value, pg_get_expr(d.adbin, d.adrelid)) else value end, ', ')
    into into_columns, from_columns
    from pg_attribute n
    join pg_attribute o on o.attrelid = older.oid and o.attname = n.attname and not o.attisdropped
    left join pg_attrdef d on d.adrelid = n.attrelid and d.adnum = n.attnum
    cross join lateral (
      select quote_ident(o.attname) || case when format_type(n.atttypid, n.atttypmod) = format_type(o.atttypid, o.atttypmod)
        then '' else '::text::' || format_type(n.atttypid, n.atttypmod) end as value) v
    where n.attrelid = present and n.attnum > 0 and not n.attisdropped and n.attgenerated = '';
    execute format('alter table %s disable trigger user', present);
    if older.schema = 'public' then execute format('delete from %s', present); end if;
    execute format('insert into %s (%s) overriding system value select %s from %s %s', present, into_columns, from_columns,
      older.oid::regclass, case when seeded and older.schema <> 'public' then 'on conflict do nothing' else '' end);
    execute format('alter table %s enable trigger user', present);
  end loop;

  for source in
    select s.oid, to_regclass(format('%I.%I', substr(n.nspname, 7), s.relname)) as present
    from pg_class s join pg_namespace n on n.oid = s.relnamespace where s.relkind = 'S' and n.nspname like 'older\_%'
  loop
    continue when source.present is null;
    execute format('select last_value, is_called from %s', source.oid::regclass) into last, called;
    perform setval(source.present, last, called);
  end loop;
exception
  when insufficient_resources or system_error then raise;
  -- A separate error code distinguishes rows that don't fit from a schema that doesn't load, or a full disk.
  when others then
    get stacked diagnostics space = schema_name, place = table_name, broken = constraint_name, missing = column_name;
    select 'not (' || pg_get_expr(conbin, conrelid) || ')', pg_get_constraintdef(oid),
      array(select attname from pg_attribute where attrelid = conrelid and attnum = any (conkey))
    into condition, rule, about from pg_constraint
    where conname = broken and contype = 'c' and conrelid = to_regclass(format('%I.%I', space, place));
    perform pg_temp.refuse_rows(sqlerrm, format('%I.%I', 'older_' || space, place), rule,
      coalesce(condition, quote_ident(nullif(missing, '')) || ' is null'), about);
end $$;

-- Without statistics, what follows would search the whole of a large store for each of its products.
analyze;

-- == backfills ==

do $$
declare
  source record;
begin
  -- Backfills: new columns whose default would be untrue of older rows. Each runs once, when its column appears.
  for source in
    select * from (values
      ('public.online_orders', 'stock_taken', $fill$ payment_status = 'paid' and order_status <> 'cancelled' $fill$),
      ('public.online_orders', 'paid_to_platform', $fill$ exists (
        select from app.checkout_payments p join app.checkout_orders l on l.checkout_id = p.checkout_id
        where p.reference = t.payment_reference and p.status = 'applied' and l.order_id = t.id) $fill$),
      ('public.campaigns', 'budget_posted', $fill$ case when budget_type = 'prepaid' then greatest(0, budget) else 0 end $fill$),
      ('public.sales', 'earned_share', $fill$ app.earned_share(
        total + coalesce(gift_card_amount, 0) - coalesce(tax_amount, 0),
        (select sum(subtotal) from public.sale_items i where i.sale_id = t.id)) $fill$),
      ('public.journal_entries', 'document', 'app.document_number(store_id, reference_type, reference_id)'),
      ('public.collections', 'sold_at', $fill$ (select s.created_at from public.sales s where s.id = t.sale_id) $fill$),
      ('public.pending_c2b_payments', 'outcome', $fill$ case when sale_id is not null then 'sale' end $fill$),
      ('app.payments', 'sale_id', $fill$ (
        select s.id from public.sales s where s.store_id = t.store_id and s.payment_provider = t.provider
          and s.payment_reference in (t.reference, t.receipt) limit 1) $fill$),
      ('app.payments', 'outcome', $fill$ case when sale_id is not null then 'sale' end $fill$),
      ('public.sourcing_rfqs', 'listing_title', $fill$ (
        select l.title from public.sourcing_listings l where l.id = t.listing_id) $fill$),
      ('public.sourcing_rfqs', 'supplier_name', $fill$ (
        select s.display_name from public.sourcing_listings l join public.sourcing_suppliers s on s.id = l.supplier_id
        where l.id = t.listing_id) $fill$),
      ('public.refunds', 'charged', 'case when sent_at is null then (app.as_charged(store_id, reference, amount)).charged end'),
      ('public.refunds', 'charged_currency', 'case when sent_at is null then (app.as_charged(store_id, reference, amount)).currency end'),
      ('auth.accounts', 'keeps_staff', $fill$ confirmed_at is null and exists (
        select from public.stores s join public.products p on p.store_id = s.id where s.owner_id = t.id) $fill$),
      ('public.stores', 'wholesale_only', $fill$ b2b_enabled is true and exists (
        select from public.b2b_supplier_invites i
        where i.status = 'accepted' and lower(i.applicant_email) = lower(t.email)) $fill$),
      ('public.return_items', 'source_item_id', $fill$ (
        select coalesce(s.id, o.id) from public.returns r
        left join public.sale_items s on s.sale_id = r.original_sale_id and s.inventory_id = t.inventory_id
        left join public.online_order_items o on o.order_id = r.online_order_id and o.variant_id = t.inventory_id
        where r.id = t.return_id order by 1 limit 1) $fill$),
      ('app.files', 'tells_place', $fill$ content_type like 'image/%' $fill$)
    ) backfill (name, column_name, expression)
    where to_regclass('older_' || name) is not null and not exists (
      select from pg_attribute where attrelid = to_regclass('older_' || name) and attname = column_name)
  loop
    execute format('alter table %1$s disable trigger user; update %1$s t set %2$I = %3$s;
      alter table %1$s enable trigger user', source.name, source.column_name, source.expression);
  end loop;

  -- Each store has the standard roles; descriptions that it never changed follow the standard.
  if to_regclass('older_app.standard_roles') is not null then
    alter table public.roles disable trigger user;
    execute $follow$
      update public.roles r set description = n.description from app.standard_roles n join older_app.standard_roles o using (name)
      where r.name = n.name and r.description = o.description and o.description <> n.description $follow$;
    alter table public.roles enable trigger user;
  end if;
end $$;

-- == keys ==

do $$
declare
  key jsonb;
begin
  for key in select * from jsonb_array_elements(current_setting('app.foreign_keys')::jsonb) loop
    begin
      execute format('alter table %s add constraint %I %s', key ->> 'of', key ->> 'name', key ->> 'rule');
    exception when foreign_key_violation then
      perform pg_temp.refuse_rows(sqlerrm, key ->> 'of', key ->> 'rule', key ->> 'broken',
        array(select jsonb_array_elements_text(key -> 'columns')));
    end;
  end loop;
end $$;

-- == afterwards ==

-- Rows are copied with triggers off, so a database from before the ledger's daily sums gets them here.
do $$
begin
  if to_regproc('app.rebuild_ledger_days') is not null then
    perform app.rebuild_ledger_days(s.id) from public.stores s
    where not exists (select from public.ledger_days d where d.store_id = s.id);
  end if;
end $$;

-- Charts from before an account was needed for automatic entries.
do $$
begin
  if to_regclass('public.chart_of_accounts') is null then return; end if;
  update public.chart_of_accounts a set is_system_account = true, is_active = true
  from app.standard_accounts s
  where s.account_code = a.account_code and s.is_system_account and not (a.is_system_account and a.is_active);
  insert into public.chart_of_accounts (
    store_id, account_code, account_name, account_type_id, is_system_account, description)
  select t.store_id, s.account_code, s.account_name, s.account_type_id, true, s.description
  from app.standard_accounts s join public.account_types t on t.id = s.account_type_id
  where s.is_system_account and exists (select from public.chart_of_accounts a where a.store_id = t.store_id)
  on conflict do nothing;
end $$;

-- Stores from before a standard expense category existed. One that a store has renamed or deleted since doesn't come back.
do $$
begin
  if to_regclass('public.expense_category_templates') is null then return; end if;
  insert into public.expense_categories (store_id, name)
  select o.store_id, s.category_name from app.standard_expense_categories s
  cross join (select distinct store_id from public.expense_category_templates) o
  where not exists (select from public.expense_category_templates t
      where t.store_id = o.store_id and t.category_name = s.category_name)
    and not exists (select from public.expense_categories c
      where c.store_id = o.store_id and lower(c.name) = lower(s.category_name))
    -- The others get theirs when they are set up.
    and exists (select from public.expense_categories c where c.store_id = o.store_id);
  perform app.offer_expense_categories(store_id, business_type)
  from (select distinct store_id, business_type from public.expense_category_templates) o;
end $$;

-- Databases from before the table of listings. The words that a search finds follow by jobs: they take longer.
do $$
begin
  if to_regclass('app.listings') is null then return; end if;
  if exists (select from app.listings) then return; end if;
  perform app.list_products(s.id, null, true), app.list_later(s.id, false) from app.selling_stores s;
end $$;

-- Databases from before listings were counted.
do $$
begin
  if to_regclass('app.listing_counts') is null then return; end if;
  if not exists (select from app.listing_counts) then perform app.count_listings(); end if;
end $$;

-- Databases from when the storefront listed prices in other currencies as if they were Kenyan shillings.
do $$
begin
  if to_regproc('app.is_priced_in_kes') is null then return; end if;
  perform app.list_later(store_id, false) from (select distinct store_id from app.listings) s where not app.is_priced_in_kes(store_id);
end $$;

-- Databases from when a search on the storefront needed a name's accents.
do $$
begin
  if to_regclass('app.listing_words') is null then return; end if;
  perform app.list_later(store_id, true) from (
    select distinct p.store_id from app.listing_words w join public.products p on p.id = w.product_id
    where app.typed_name(w.words::text) <> replace(w.words::text, '''', '')) s;
end $$;

-- Databases from when a search on the storefront found neither "250 g" as "250g" nor "d'olive" as "olive", nor a renamed size.
do $$
begin
  if to_regclass('app.listing_words') is null then return; end if;
  perform app.list_later(store_id, true) from (
    select distinct v.store_id from app.listing_words w
    join public.products p on p.id = w.product_id
    join public.product_variants v on v.product_id = p.id and v.deleted_at is null,
      app.plain_words(nullif(v.name, 'Default')) size,
      plainto_tsquery('english', concat_ws(' ', app.plain_words(coalesce(nullif(p.online_name, ''), p.name)), size, app.joined_words(size))) search
    where numnode(search) > 0 and not w.words @@ search) s;
end $$;

-- Refunds through the platform's account that the processor had refused for some hours were given up. They get another week.
do $$
begin
  if to_regclass('public.ad_bookings') is null or to_regclass('app.checkout_payments') is null then return; end if;
  perform app.enqueue('storefront.refund-payment', jsonb_build_object('reference', reference)) from app.checkout_payments p
  where status = 'refund_due' and not exists (
    select from app.jobs where name = 'storefront.refund-payment' and payload ->> 'reference' = p.reference);
  perform app.enqueue('ads.refund', jsonb_build_object('bookingId', id), key => id::text) from public.ad_bookings b
  where refund_amount > 0 and refunded_at is null and payment_intent_id is not null and not exists (
    select from app.jobs where name = 'ads.refund' and payload ->> 'bookingId' = b.id::text);
end $$;

-- Unpaid orders of a marketplace that their store had confirmed kept their goods from others for good.
do $$
begin
  if to_regclass('app.checkout_orders') is null then return; end if;
  perform app.enqueue('storefront.close-checkout', jsonb_build_object('checkoutId', c.id)) from app.shop_checkouts c
  where c.status = 'released' and c.group_id is not null
    and exists (select from app.orders_of_checkout(c.id)
      where stock_taken and payment_status in ('pending', 'failed') and order_status in ('confirmed', 'processing'))
    and not exists (select from app.jobs where name = 'storefront.close-checkout' and payload ->> 'checkoutId' = c.id::text);
end $$;

-- Journals from when entries about gift cards named the row's id, which no page shows.
do $$
begin
  if to_regproc('app.document_number') is null then return; end if;
  update public.journal_entries e
  set document = card.number, description = replace(replace(e.description, '##', '#'), e.document, card.number)
  from (select id, app.document_number(store_id, reference_type, reference_id) as number from public.journal_entries
    where reference_type like 'GIFT\_CARD%' and document like '#%') card
  where e.id = card.id;
end $$;

-- Returns stayed open after all their items were rejected.
do $$
begin
  if to_regproc('app.is_rejected') is null then return; end if;
  update public.returns set status = 'cancelled' where status in ('pending', 'approved') and app.is_rejected(id);
end $$;

-- Gift cards that allowed one use too few to spend all of their value.
do $$
begin
  if to_regclass('public.gift_cards') is null then return; end if;
  update public.gift_cards set max_redemptions = ceil(100 / maximum_usage_percentage)
  where maximum_usage_percentage between 0.01 and 100
    and max_redemptions = floor(100 / maximum_usage_percentage) and 100 % maximum_usage_percentage <> 0;
end $$;

-- Refunds didn't say that the platform's account has to send them.
do $$
begin
  if to_regclass('public.refunds') is null then return; end if;
  update public.refunds r set by_platform = true from public.online_orders o
  where not r.by_platform and o.id = coalesce(r.online_order_id, (select online_order_id from public.returns where id = r.return_id))
    and (o.marketplace_order_group_id is not null or o.paid_to_platform)
    -- Else the merchant sent their own money, before the payment was found.
    and (r.sent_at is null or r.reference is not distinct from o.payment_reference);
end $$;

-- What the platform's account took for an order stayed there when its store cancelled it, or had marked it as unpaid.
-- Operators may have sent it back then: the refund bears that day, so that they know it again.
do $$
declare
  o record;
begin
  if to_regproc('app.is_paid_to_platform') is null then return; end if;
  perform set_config('app.order_messages_muted', 'on', true);
  perform app.move_order(id, null, 'paid') from public.online_orders
  where paid_to_platform and payment_status in ('pending', 'failed');
  for o in select * from public.online_orders c where order_status = 'cancelled'
    and app.is_paid(payment_status, paid_at) and app.is_paid_to_platform(c) order by id
  loop
    perform app.move_order(o.id, null, 'refunded');
    update public.refunds set created_at = coalesce(o.updated_at, o.created_at)
    where online_order_id = o.id and created_at = now();
  end loop;
  perform set_config('app.order_messages_muted', '', true);
end $$;

-- Partial refunds gave back the commission as if delivery bore a part of it.
do $$
begin
  if to_regproc('app.goods_share') is null then return; end if;
  perform app.settle_split(order_id) from public.marketplace_order_splits where status = 'partially_refunded' order by order_id;
end $$;

-- Wholesale shipments didn't name their units, which were marked as sold in the same transaction.
do $$
begin
  if to_regclass('public.b2b_fulfillments') is null or to_regclass('public.barcode_inventory') is null then return; end if;
  update public.b2b_fulfillments f set unit_ids = units.ids
  from (
    select s.id, array_agg(u.id) as ids from public.b2b_fulfillments s
    join public.barcode_inventory u on u.store_id = s.store_id and u.updated_at = s.created_at and u.status = 'sold'
    where s.unit_ids = '{}' group by s.id
  ) units where f.id = units.id;
end $$;

-- Unpaid orders that ship only once they are paid counted against their buyers' credit.
do $$
begin
  if to_regproc('app.owed_on_credit') is null then return; end if;
  perform app.settle_credit(id) from public.b2b_buyer_accounts a where exists (
    select from public.b2b_invoices i where buyer_account_id = a.id and status in ('issued', 'partially_paid', 'overdue')
      and app.owed_on_credit(i) <> amount - amount_paid);
end $$;

-- What operators did in a store that isn't theirs bore their addresses.
do $$
begin
  if to_regproc('app.actor') is null then return; end if;
  update public.audit_log l set actor_email = 'Support' where actor_type = 'super_admin' and actor_email <> 'Support'
    and not exists (select from app.workplaces(l.actor_id) w where w.store_id = l.store_id);
  -- Where an operator works is looked up once, not for each entry that they made there.
  with operators as materialized (
    select email, array(select store_id from app.workplaces(u.id)) as own_stores from public.users u where is_super_admin
  )
  update public.journal_entries e set created_by = 'Support' from operators o
  where e.created_by = o.email and e.store_id <> all (o.own_stores);
end $$;

-- Figures and barcodes under these names were taken for custom fields, so those of such products were entered here. They stay the
-- store's own until that says otherwise under Field Ownership, and the stock also where it is sold out. The names of custom
-- fields lack accented letters.
do $$
declare
  field text;
  names text[];
begin
  if to_regclass('public.merchant_ingestion_sources') is null then return; end if;
  for field, names in values
    ('stock', array['quantity_on_hand', 'qty_on_hand', 'stock_on_hand', 'quantity_in_stock', 'qty_in_stock', 'current_stock',
      'closing_stock', 'current_quantity', 'stock_level', 'on_hand', 'inventory', 'variant_inventory_qty', 'en_inventario',
      'quantity_to_sell_on_facebook', 'bestand', 'lagerbestand', 'menge', 'quantit']),
    ('price', array['unit_price', 'retail_price', 'sales_price', 'msrp', 'rrp', 'verkaufspreis', 'vk_preis', 'vk_brutto', 'vk',
      'preis', 'prix', 'prix_ttc', 'prix_de_vente', 'precio', 'variant_price', 'sell_price', 's_price', 'sp', 's_p']),
    ('cost_price', array['purchase_price', 'buying_price', 'wholesale_price', 'supply_price', 'unit_cost', 'cost_per_item',
      'buy_price', 'b_price', 'bp', 'b_p', 'cost_of_goods', 'cogs', 'einkaufspreis', 'ek_preis', 'ek_netto', 'ek',
      'prix_d_achat', 'co_t_d_achat', 'co_t', 'coste']),
    ('threshold', array['min_stock', 'stock_minimum', 'minimum', 'low_stock', 'low_stock_amount', 'reorder_level', 'reorder_point',
      'stock_alert_count', 'existencias_bajas', 'mindestbestand', 'meldebestand', 'seuil_d_alerte']),
    ('barcode', array['variant_barcode', 'bar_code', 'scan_code', 'scancode', 'codigo_de_barras', 'strichcode', 'code_barres']),
    ('online_price', array['web_price', 'store_price', 'ecommerce_price']),
    ('online_sale_price', array['web_sale_price', 'discount_price', 'special_price'])
  loop
    with sources as (
      update public.merchant_ingestion_sources s
      set field_ownership = coalesce(field_ownership, '{}') || jsonb_build_object(field, 'merchant')
      where exists (select from app.imported_values where source_id = s.id
          and fields ?| array(select 'custom:' || name from unnest(names) name))
        and not exists (select from app.imported_values where source_id = s.id and fields ? field)
      returning id
    )
    update app.imported_values set fields = fields || '{"stock": null}' from sources
    where source_id = sources.id and field = 'stock';
  end loop;
end $$;

-- Campaigns didn't say when they were last sent.
do $$
begin
  if to_regclass('app.campaign_sends') is null then return; end if;
  update public.campaigns c set last_sent_at = s.began_at from app.campaign_sends s
  where s.campaign_id = c.id and s.answer is not null and c.last_sent_at is null;
end $$;
