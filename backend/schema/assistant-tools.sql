-- What the assistant's tools read and write (backend/server/assistant). They are called under the caller's role, check
-- the rights that the same rows need elsewhere, and only then sum past row-level security.

-- == keys and policies ==

-- == procedures ==

/** The start of a period of whole days in the store's zone that ends on `last_day`, or today. */
create function app.days_back(store uuid, days integer, last_day date) returns timestamptz language sql stable as $$
  select (coalesce(last_day, (now() at time zone zone)::date) - (days - 1))::timestamp at time zone zone
  from app.store_time_zone(store) zone
$$;

/** The last millisecond of a day, as reports count it; null for a period that goes on. */
create function app.end_of_day(store uuid, day date) returns timestamptz language sql stable as $$
  select (day + 1)::timestamp at time zone app.store_time_zone(store) - interval '1 millisecond'
$$;

/** Every day of the period with its sales, and the totals of this period and of the one before it. */
create function app.assistant_sales(store uuid, days integer, last_day date default null) returns jsonb
language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off as $$
declare
  zone text := app.store_time_zone(store);
  first_day date := (app.days_back(store, days, last_day) at time zone zone)::date;
begin
  perform app.require(store, 'view_sales', 'view_reports', 'view_dashboard');
  return (
    with daily as (
      select (created_at at time zone zone)::date as day, sum(total) as revenue,
        sum(total) filter (where channel = 'pos') as in_store, sum(total) filter (where channel = 'online') as online,
        count(*) filter (where channel = 'pos') as sales, count(*) filter (where channel = 'online') as orders
      from app.counted_sales(store, app.days_back(store, 2 * days, last_day), app.end_of_day(store, last_day), 'all') group by 1
    )
    select jsonb_build_object(
      'revenue', coalesce(sum(revenue) filter (where day >= first_day), 0),
      'in_store_sales', coalesce(sum(sales) filter (where day >= first_day), 0),
      'online_orders', coalesce(sum(orders) filter (where day >= first_day), 0),
      'revenue_of_period_before', coalesce(sum(revenue) filter (where day < first_day), 0),
      'rows', (
        select jsonb_agg(jsonb_build_object('day', first_day + n, 'revenue', coalesce(d.revenue, 0),
          'in_store', coalesce(d.in_store, 0), 'online', coalesce(d.online, 0), 'sales', coalesce(d.sales, 0),
          'orders', coalesce(d.orders, 0)) order by n)
        from generate_series(0, days - 1) n left join daily d on d.day = first_day + n))
    from daily);
end $$;

/**
 * Active products with their stock. What they earned, as the report of top products has it, is added for those who see
 * sales, and the margin for those who see reports. The best sellers of a period are also those that are gone since.
 */
create function app.assistant_products(
  store uuid, days integer, pick text, search text, most integer, last_day date default null
) returns jsonb
language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off set work_mem = '32MB' as $$
declare
  sees_sales boolean := app.may(store, 'view_sales', 'view_reports', 'view_dashboard');
  sees_margin boolean := app.may(store, 'view_reports');
  kept numeric := app.kept_share(store);
begin
  perform app.require(store);
  if pick in ('best_selling', 'not_selling') then
    perform app.require(store, 'view_sales', 'view_reports', 'view_dashboard');
  end if;
  return (
    with sales_by_variant as (
      select variant_id, sum(quantity) as units, sum(revenue) as revenue
      from app.earned_lines(store, app.days_back(store, days, last_day), app.end_of_day(store, last_day), 'all')
      where sees_sales and variant_id is not null group by 1
    ), catalog as (
      select p.id, p.name, coalesce(min(v.price) filter (where v.deleted_at is null), min(v.price)) as price,
        coalesce(sum(t.stock), 0) as stock,
        bool_or(t.stock > 0 and t.stock <= t.threshold) as is_low, coalesce(sum(s.units), 0) as units,
        coalesce(sum(s.revenue), 0) as revenue, min(app.percent(v.price * kept - v.cost_price, v.price * kept)) filter (where v.deleted_at is null) as margin
      from products p
      join product_variants v on v.store_id = store and v.product_id = p.id
      left join inventory_tracking t on t.variant_id = v.id and v.deleted_at is null and p.deleted_at is null
      left join sales_by_variant s on s.variant_id = v.id
      where p.store_id = store and (p.deleted_at is null and p.is_active or pick = 'best_selling')
        and (v.deleted_at is null or s.variant_id is not null)
        and (search is null or strpos(lower(p.name), lower(search)) > 0)
      group by p.id
    ), picked_products as (
      select *, row_number() over (order by case pick when 'best_selling' then -revenue
        when 'not_selling' then -stock * price when 'low_stock' then stock end, name) as place
      from catalog
      where case pick when 'best_selling' then units > 0 when 'not_selling' then units <= 0 and stock > 0
            and id not in (select app.products_shipped(store, app.days_back(store, days, last_day)))
        when 'low_stock' then is_low when 'out_of_stock' then stock <= 0 else true end
    )
    select jsonb_build_object('matching_products', count(*), 'units_in_stock', coalesce(sum(stock), 0),
      'rows', coalesce(jsonb_agg(jsonb_strip_nulls(jsonb_build_object('id', id, 'product', left(name, 120),
        'price', price, 'stock', stock, 'units', case when sees_sales then units end,
        'revenue', case when sees_sales then round(revenue, 2) end,
        'margin_percent', case when sees_margin then round(margin, 1) end)) order by place)
        filter (where place <= most), '[]'))
    from picked_products);
end $$;

/** Customers by what they spent in the period. No contact details: they would be sent to the model's provider. */
create function app.assistant_customers(
  store uuid, days integer, search text, most integer, last_day date default null
) returns jsonb
language plpgsql stable security definer set search_path = public
set plan_cache_mode = force_custom_plan set jit = off as $$
declare
  since timestamptz := app.days_back(store, days, last_day);
  until timestamptz := app.end_of_day(store, last_day);
begin
  perform app.require(store, 'view_customers', 'view_reports');
  return (
    with buyers as (
      select customer_id, sum(total) as spent, count(*) as purchases
      from app.counted_sales(store, since, until, 'all') where customer_id is not null group by 1
    ), ranked_customers as (
      select c.id, c.name, c.created_at, coalesce(b.spent, 0) as spent, coalesce(b.purchases, 0) as purchases,
        row_number() over (order by b.spent desc nulls last, c.name) as place
      from customers c left join buyers b on b.customer_id = c.id
      where c.deleted_at is null and c.environment = 'production'
        and (c.store_id = store
          or c.id in (select l.customer_id from customer_stores l where l.store_id = store and l.status = 'active'))
        and (search is null or strpos(lower(c.name), lower(search)) > 0)
    )
    select jsonb_build_object('matching_customers', count(*), 'new', count(*) filter (where created_at between since and coalesce(until, 'infinity')),
      'buying', count(*) filter (where purchases > 0),
      'rows', coalesce(jsonb_agg(jsonb_build_object('id', id, 'customer', left(name, 120), 'spent', spent,
        'purchases', purchases) order by place) filter (where place <= most), '[]'))
    from ranked_customers);
end $$;

/** What is connected, by name: the caller has checked who asks. */
create function app.assistant_integrations(store uuid) returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object(
    'services', array(select name from integration_settings s, lateral (values ('Klaviyo', s.klaviyo_enabled),
      ('QuickBooks', s.quickbooks_enabled), ('Shippo', s.shippo_enabled), ('Avalara', s.avalara_enabled),
      ('Twilio', s.sms_enabled), ('Resend', s.email_enabled)) service (name, is_on) where s.store_id = store and is_on),
    'sales_channels', array(select provider from sales_channels where store_id = store and status = 'connected'),
    'product_sources', array(select left(name, 120) from merchant_ingestion_sources where store_id = store and is_enabled limit 20),
    'advertising', array(select 'Google Ads' from google_ads_settings where store_id = store and ads_connected
      union all select 'Meta Ads' from meta_ads_settings where store_id = store and connected),
    'webhooks', (select count(*) from webhook_endpoints where store_id = store and enabled and deleted_at is null),
    'extensions', coalesce((select jsonb_agg(jsonb_build_object('id', id, 'name', left(name, 120), 'kind', kind,
      'runs_on', trigger_event, 'provides', provides, 'is_on', enabled)) from merchant_extensions where store_id = store), '[]'))
$$;

/** `app.propose` for a person, who needs the right to make such a row by hand. */
create function app.assistant_draft(store uuid, kind text, fields jsonb, rationale text) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  targets uuid[] := array(
    select jsonb_array_elements_text(coalesce(fields -> 'target_ids', fields -> 'target_product_ids'))::uuid);
  own_ids uuid[];
begin
  perform app.require(store, case kind when 'promotions' then 'view_campaigns' when 'gift_cards' then 'view_gift_cards'
    when 'pricing_rules' then 'view_pricing_rules' else 'manage_discovery' end, 'approve_ai_actions');
  own_ids := case fields ->> 'applies_to'
    when 'category' then array(select id from categories where store_id = store and id = any (targets))
    when 'collection' then
      array(select id from product_collections where store_id = store and deleted_at is null and id = any (targets))
    else array(select id from products where store_id = store and deleted_at is null and id = any (targets)) end;
  if not targets <@ own_ids then raise exception 'Not all of these ids belong to the store.'; end if;
  if coalesce(fields ->> 'end_date', fields ->> 'ends_on', fields ->> 'expiry_date')::date < app.store_day(store) then
    raise exception 'The last day has already passed. Today is %.', app.store_day(store);
  end if;
  return app.propose(store, kind, fields, rationale);
end $$;

/**
 * Stores a question with its answer and returns the conversation's id. Only the caller's own conversation is continued:
 * in another's, its owner would see figures that were read with other rights.
 */
create function app.record_exchange(
  store uuid, asker uuid, conversation uuid, question text, answer jsonb, has_store_text boolean
) returns uuid language plpgsql set search_path = public as $$
declare
  talk assistant_conversations;
begin
  update assistant_conversations
  set message_count = message_count + 2, last_message_at = now(), saw_store_text = saw_store_text or has_store_text
  where id = conversation and store_id = store and user_id = asker returning * into talk;
  if not found then
    insert into assistant_conversations (store_id, user_id, title, message_count, last_message_at, saw_store_text)
    values (store, asker, left(regexp_replace(question, '\s+', ' ', 'g'), 80), 2, now(), has_store_text)
    returning * into talk;
  end if;
  insert into assistant_messages (store_id, conversation_id, seq, role, content, citations, charts, actions) values
    (store, talk.id, talk.message_count - 1, 'user', question, null, null, null),
    (store, talk.id, talk.message_count, 'assistant', answer ->> 'answer', answer -> 'citations', answer -> 'charts',
      answer -> 'actions');
  return talk.id;
end $$;
