-- Store events. The job queue is their outbox: an event becomes one job for each consumer that subscribes to
-- it. See backend/server/events/README.md.
-- The declarations are in this first section, so that every other file can use them in its last.

create table app.event_consumers (
  name text primary key,
  subscriptions text not null
);

/** Which consumer wants which type of event ('*': every type) of which store. app.consumes rebuilds it. */
create view app.subscriptions as
select null::text as consumer, null::uuid as store_id, null::text as type where false;

/** Registers a consumer by the name of its job. The query lists (store id, event type) pairs. */
create function app.consumes(consumer text, subscriptions text) returns void
language plpgsql set search_path = public as $$
begin
  insert into app.event_consumers values (consumer, subscriptions);
  execute 'create or replace view app.subscriptions as ' || (
    select string_agg(format(
      'select %L::text as consumer, s.store_id, s.type::text collate "default" from (%s) s (store_id, type)',
      c.name, c.subscriptions), ' union all ')
    from app.event_consumers c);
end $$;

/** Whether an event would reach anybody. Ask before building a payload that costs something. */
create function app.has_consumer(store uuid, variadic types text[]) returns boolean
language plpgsql stable security definer set search_path = public as $$
begin
  return current_setting('app.events_muted', true) is distinct from 'on' and exists (
    select from app.subscriptions s where s.store_id = store and (s.type = '*' or s.type = any (types)));
end $$;

/** Arguments: the event's type, the column that holds the store, the columns of the payload. */
create function app.emit_row() returns trigger language plpgsql as $$
declare
  row_values jsonb := to_jsonb(case when tg_op = 'DELETE' then old else new end);
begin
  perform app.emit((row_values ->> tg_argv[1])::uuid, tg_argv[0],
    (select jsonb_object_agg(field, row_values -> field) from unnest(tg_argv[2]::text[]) field));
  return null;
end $$;

/**
 * Emits an event when a row is inserted, updated or deleted, with the named columns as its payload. Without a
 * condition an update counts when one of these columns changed. Rows of the sandbox emit nothing.
 */
create function app.emits(
  target regclass, type text, operation text, columns text[], condition text default null,
  store text default 'store_id'
) returns void language plpgsql set search_path = public as $$
declare
  state text := case when operation = 'delete' then 'old' else 'new' end;
  column_names text[] := array(select attname from pg_attribute where attrelid = target and not attisdropped);
begin
  if not columns <@ column_names then raise exception '% lacks one of the columns %', target, columns; end if;
  if condition is null and operation = 'update' then
    condition := (select string_agg(format('new.%1$I is distinct from old.%1$I', c), ' or ') from unnest(columns) c);
  end if;
  execute format(
    'create trigger %I after %s on %s for each row when ((%s) and %s and app.has_consumer(%s.%I, %L))
     execute function app.emit_row(%8$L, %7$L, %9$L)',
    format('emit %s on %s', type, operation), operation, target, coalesce(condition, 'true'),
    case when 'environment' = any (column_names) then state || '.environment = ''production''' else 'true' end,
    state, store, type, columns);
end $$;

-- == keys and policies ==

-- == procedures ==

/** The consumers that subscribe to an event, each once. For callers that run with the owner's rights. */
create function app.consumers_of(store uuid, event_type text) returns text[] language plpgsql stable as $$
declare
  receivers text[];
begin
  if current_setting('app.events_muted', true) = 'on' then return '{}'; end if;
  receivers := array(
    select s.consumer from app.subscriptions s where s.store_id = store and s.type in ('*', event_type));
  -- Apart, since "distinct" costs more than all the rest, and this runs in every sale.
  if cardinality(receivers) > 1 then return array(select distinct unnest(receivers)); end if;
  return receivers;
end $$;

/** One job for each of these consumers. All of them see the same event id. */
create function app.emit_to(receivers text[], store uuid, type text, payload jsonb) returns void
language plpgsql as $$
declare
  event jsonb := jsonb_build_object(
    'id', gen_random_uuid(), 'type', type, 'store_id', store, 'created_at', app.now(), 'payload', payload);
  receiver text;
begin
  foreach receiver in array receivers loop
    insert into app.jobs (name, payload, store_id, run_at) values (receiver, event, store, app.now());
  end loop;
end $$;

/** Writes an event to the outbox in the caller's transaction. */
create function app.emit(store uuid, type text, payload jsonb) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.emit_to(app.consumers_of(store, type), store, type, payload);
end $$;

/** The rest of the transaction emits nothing: for imports and other bulk writes. */
create function app.mute_events() returns void language sql as $$
  select set_config('app.events_muted', 'on', true)
$$;

-- == customers and the store ==

select app.emits('customers', 'customer.created', 'insert', '{id,name,email,phone,address,status,tier}');
select app.emits('customers', 'customer.updated', 'update', '{id,name,email,phone,address,status,tier,deleted_at}',
  'new.deleted_at is null and (new.name, new.email, new.phone, new.address, new.status, new.tier, new.deleted_at)
    is distinct from (old.name, old.email, old.phone, old.address, old.status, old.tier, old.deleted_at)');
select app.emits('customers', 'customer.deleted', 'update', '{id,name,email}',
  'new.deleted_at is not null and old.deleted_at is null');
select app.emits('stores', 'store.updated', 'update',
  '{id,store_name,description,business_type,logo_url,email,phone,website,full_address,address,city,country,
    currency,timezone,is_active,online_store_enabled,online_store_status}', store => 'id');

create function app.emit_provider_connected() returns trigger language plpgsql as $$
begin
  perform app.emit(new.store_id, 'payment_provider.connected', jsonb_build_object('provider', provider))
  from (select app.connected_providers(new) except select app.connected_providers(old)) new_provider (provider);
  return null;
end $$;
create trigger emit after insert or update on payment_settings for each row
  when (app.has_consumer(new.store_id, 'payment_provider.connected'))
  execute function app.emit_provider_connected();

create function app.emit_shipping_connected() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if tg_op = 'INSERT' or (old.shippo_enabled and old.shippo_configured) is not true then
    perform app.emit(new.store_id, 'shipping_provider.connected', '{"provider": "shippo"}');
  end if;
  return null;
end $$;
create trigger emit after insert or update on integration_settings for each row
  when (new.shippo_enabled and new.shippo_token_vault_id is not null)
  execute function app.emit_shipping_connected();

-- == products ==

/** Runs at commit, when the variants are in, and emits once for a product however many rows the save wrote. */
create function app.emit_product() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  product uuid := to_jsonb(new) ->> tg_argv[1];
  emitted_products text := coalesce(current_setting('app.emitted_products', true), '');
begin
  if strpos(emitted_products, product::text) > 0 then return null; end if;
  perform set_config('app.emitted_products', emitted_products || product, true);
  perform app.emit(p.store_id, case when p.created_at = now() then 'product.created' else tg_argv[0] end,
    jsonb_build_object(
      'id', p.id, 'name', p.name, 'brand', p.brand, 'category_id', p.category_id, 'image', p.image,
      'tags', p.tags, 'is_active', p.is_active, 'is_online_enabled', p.is_online_enabled,
      'online_price', p.online_price, 'online_sale_price', p.online_sale_price, 'deleted_at', p.deleted_at,
      'variants', (
        select coalesce(jsonb_agg(jsonb_build_object(
          'id', v.id, 'sku', v.sku, 'name', v.name, 'price', v.price, 'barcode', v.barcode, 'stock', t.stock
        ) order by v.sku), '[]')
        from product_variants v left join inventory_tracking t on t.variant_id = v.id
        where v.product_id = p.id and v.deleted_at is null)))
  from products p where p.id = product;
  return null;
end $$;
create constraint trigger emit_created after insert on products initially deferred for each row
  when (app.has_consumer(new.store_id, 'product.created'))
  execute function app.emit_product('product.created', 'id');
create constraint trigger emit_updated after update on products initially deferred for each row
  when (app.has_consumer(new.store_id, 'product.updated')
    and to_jsonb(new) - 'updated_at' <> to_jsonb(old) - 'updated_at')
  execute function app.emit_product('product.updated', 'id');
create constraint trigger emit_added after insert on product_variants initially deferred for each row
  when (app.has_consumer(new.store_id, 'product.updated'))
  execute function app.emit_product('product.updated', 'product_id');
create constraint trigger emit_updated after update on product_variants initially deferred for each row
  when (app.has_consumer(new.store_id, 'product.updated')
    and to_jsonb(new) - 'updated_at' <> to_jsonb(old) - 'updated_at')
  execute function app.emit_product('product.updated', 'product_id');

create function app.emit_stock_level() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if (new.stock = 0 and old.stock > 0 or new.stock <= new.threshold and old.stock > new.threshold) is not true
    or not app.has_consumer(new.store_id, 'product.out_of_stock', 'product.stock_low') then
    return null;
  end if;
  perform app.emit(new.store_id, case when new.stock = 0 then 'product.out_of_stock' else 'product.stock_low' end,
    jsonb_build_object('product_id', p.id, 'name', p.name, 'variant_id', v.id, 'sku', v.sku,
      'stock', new.stock, 'threshold', new.threshold))
  from product_variants v join products p on p.id = v.product_id where v.id = new.variant_id and v.deleted_at is null;
  return null;
end $$;
-- A trigger's condition is compiled anew for each statement, so in every sale: it only sorts out the usual case.
create trigger emit after update on inventory_tracking for each row when (new.stock <= greatest(new.threshold, 0))
  execute function app.emit_stock_level();

-- == sales at the till ==

select app.emits('payment_transaction_logs', 'payment.failed', 'insert', '{id,error_message,response_payload}',
  $$new.status = 'failed'$$);

/**
 * Runs at commit, when the lines are in, and looks the subscriptions up only once in an ordinary sale.
 * A gift card's code is as good as money and stays out of events.
 */
create function app.emit_sale() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  receivers text[] := app.consumers_of(new.store_id, 'payment.succeeded');
begin
  if receivers <> '{}' then
    perform app.emit_to(receivers, new.store_id, 'payment.succeeded', jsonb_build_object(
      'channel', 'pos', 'sale_id', new.id, 'customer_id', new.customer_id, 'amount', new.total,
      'currency', coalesce(
        (select currency_code from store_currencies where store_id = new.store_id and is_default limit 1),
        (select currency from stores where id = new.store_id), 'USD'),
      'tax_amount', new.tax_amount, 'discount_total', new.discount_total, 'payment_method', new.payment_method,
      'items', array(
        select jsonb_build_object('variant_id', inventory_id, 'quantity', quantity, 'price', price)
        from sale_items where sale_id = new.id)));
  end if;
  if new.applied_promotions <> '[]' and jsonb_typeof(new.applied_promotions) = 'array' then
    perform app.emit(new.store_id, 'promotion.applied',
      jsonb_build_object('channel', 'pos', 'sale_id', new.id, 'id', promotion -> 'id', 'name', promotion -> 'name'))
    from jsonb_array_elements(new.applied_promotions) promotion;
  end if;
  if new.gift_card_amount > 0 and jsonb_typeof(new.used_gift_cards) = 'array' then
    perform app.emit(new.store_id, 'gift_card.redeemed', jsonb_build_object(
      'channel', 'pos', 'sale_id', new.id, 'id', card.id, 'amount', redemption.amount_used, 'balance', card.balance))
    from jsonb_to_recordset(new.used_gift_cards) redemption (id uuid, amount_used numeric)
    join gift_cards card on card.id = redemption.id;
  end if;
  return null;
end $$;
create constraint trigger emit after insert on sales initially deferred for each row
  execute function app.emit_sale();
