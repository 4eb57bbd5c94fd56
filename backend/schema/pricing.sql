create table pricing_rules (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  name text not null,
  description text,
  rule_type text not null check (rule_type in ('percentage', 'fixed_amount', 'fixed_price', 'markup')),
  discount_value numeric not null,
  priority integer,
  currency_code text,
  is_active boolean default true,
  applies_to text check (applies_to in ('all', 'category', 'product', 'collection')),
  target_ids uuid[],
  start_date date,
  end_date date,
  has_time_restrictions boolean default false,
  start_time text,
  end_time text,
  apply_to_days text[],
  created_by uuid,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  unique (store_id, id)
);

create table pricing_rule_conditions (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  rule_id uuid not null,
  condition_type text not null check (condition_type in ('location_region', 'location_country', 'customer_segment', 'customer_tier')),
  operator text not null default 'equals',
  value text,
  value_array text[],
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table pricing_rules add constraint pricing_rules_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table pricing_rule_conditions add constraint pricing_rule_conditions_rule_id_fkey foreign key (store_id, rule_id)
  references pricing_rules (store_id, id) on delete cascade;
alter table pricing_rule_conditions add constraint pricing_rule_conditions_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on pricing_rules (store_id, created_at desc);
create index on pricing_rule_conditions (store_id, created_at desc);
create index on pricing_rule_conditions (rule_id);

-- Written only by save_pricing_rule and by soft deletion.
select app.members('pricing_rules', '{view_pricing_rules,manage_pricing_rules}');
select app.members('pricing_rule_conditions', '{view_pricing_rules,manage_pricing_rules}');

-- == procedures ==

/**
 * Creates the rule of this id or changes the given fields, together with its conditions (null keeps them).
 * The caller chooses a new rule's id, so a retry creates nothing twice.
 */
create function save_pricing_rule(p_store_id uuid, p_rule_id uuid, p_changes jsonb, p_conditions jsonb default null)
returns void language plpgsql security definer set search_path = public as $$
declare
  old_rule pricing_rules;
  new_rule pricing_rules;
begin
  perform app.require_to(p_store_id, 'change_pricing_rules');
  select * into old_rule from pricing_rules where id = p_rule_id for update;
  if old_rule.store_id <> p_store_id or old_rule.deleted_at is not null or old_rule.environment <> 'production'
    or (old_rule.id is null and not p_changes ? 'name') then
    raise exception 'Rule not found' using errcode = 'P0002';
  end if;
  new_rule := jsonb_populate_record(old_rule, p_changes);
  if new_rule.discount_value < 0 or new_rule.discount_value = 'NaN' then
    raise exception 'Please enter a valid discount value';
  elsif new_rule.priority not between 1 and 5 then
    raise exception 'The priority must be between 1 and 5';
  elsif new_rule.start_time !~ '^(\d\d:\d\d)?$' or new_rule.end_time !~ '^(\d\d:\d\d)?$' then
    raise exception 'Times must be written as HH:MM';
  end if;

  insert into pricing_rules (id, store_id, name, rule_type, discount_value, created_by)
  values (p_rule_id, p_store_id, new_rule.name, new_rule.rule_type, new_rule.discount_value, app.user_id())
  on conflict (id) do nothing;
  update pricing_rules set name = new_rule.name, description = new_rule.description, rule_type = new_rule.rule_type,
    discount_value = new_rule.discount_value, priority = new_rule.priority, currency_code = new_rule.currency_code,
    is_active = coalesce(new_rule.is_active, true), applies_to = coalesce(new_rule.applies_to, 'all'),
    target_ids = new_rule.target_ids, start_date = new_rule.start_date, end_date = new_rule.end_date,
    has_time_restrictions = coalesce(new_rule.has_time_restrictions, false), start_time = new_rule.start_time,
    end_time = new_rule.end_time, apply_to_days = new_rule.apply_to_days, updated_at = now()
  where id = p_rule_id and store_id = p_store_id;

  if jsonb_typeof(p_conditions) = 'array' then
    delete from pricing_rule_conditions where rule_id = p_rule_id;
    -- Conditions are read in the order of their creation.
    insert into pricing_rule_conditions (store_id, rule_id, condition_type, value, value_array, created_at)
    select p_store_id, p_rule_id, c.condition_type, c.value, c.value_array, now() + c.ordinality * interval '1 us'
    from jsonb_populate_recordset(null::pricing_rule_conditions, p_conditions) with ordinality c;
  end if;
end $$;
select app.callable('save_pricing_rule');

/** The store's customer record behind a customer's own id, or behind a shopper with a verified email address. */
create function app.known_customer(store uuid, shopper uuid) returns customers
language sql stable set search_path = public as $$
  select c.* from customers c
  where c.deleted_at is null and c.environment = 'production'
    and (c.store_id = store
      or c.id in (select l.customer_id from customer_stores l where l.store_id = store and l.status = 'active'))
    and (c.id = shopper or lower(c.email) =
      (select lower(m.email) from marketplace_customers m where m.id = shopper and m.verified_email))
  order by c.id = shopper desc, c.store_id = store desc, c.created_at
  limit 1
$$;

/** The rules that hold now for this shopper and order currency, the winner first, amounts in the base currency. */
create function app.shopper_rules(store uuid, shopper uuid, order_currency text) returns pricing_rules[]
language plpgsql stable set search_path = public as $$
declare
  clock timestamp := app.now() at time zone app.store_time_zone(store);
  base text := coalesce((select nullif(s.currency, '') from stores s where s.id = store),
    (select c.currency_code from store_currencies c where c.store_id = store and c.is_default limit 1), 'USD');
  customer customers;
  segment text;
  one pricing_rules;
  rules pricing_rules[] := '{}';
begin
  if shopper is not null then customer := app.known_customer(store, shopper); end if;
  -- Segments rank all of the store's customers, so they are computed only when a rule asks.
  if customer.id is not null and exists (
    select from pricing_rule_conditions c join pricing_rules r on r.id = c.rule_id
    where c.store_id = store and c.condition_type = 'customer_segment' and r.is_active and r.deleted_at is null
  ) then
    segment := (select f.rfm_segment from app.customer_rfm(store) f where f.customer_id = customer.id);
  end if;

  for one in
    select * from pricing_rules r
    where r.store_id = store and r.environment = 'production' and r.deleted_at is null and r.is_active
      and (r.currency_code is null or r.currency_code = coalesce(order_currency, base))
      and clock::date between coalesce(r.start_date, '-infinity') and coalesce(r.end_date, 'infinity')
      and (r.has_time_restrictions is not true or (
        (coalesce(r.apply_to_days, '{}') = '{}' or to_char(clock, 'FMday') = any (r.apply_to_days))
        and (coalesce(r.start_time, '') = '' or coalesce(r.end_time, '') = ''
          or to_char(clock, 'HH24:MI') collate "C" between r.start_time and r.end_time)))
      -- Conditions of one type are alternatives. A shopper's region is unknown, so it never fits.
      and not exists (
        select from pricing_rule_conditions c where c.rule_id = r.id
        group by c.condition_type
        having bool_or(case c.condition_type
          when 'customer_tier' then lower(c.value) = lower(customer.tier)
          when 'customer_segment' then c.value = segment
        end) is not true)
    order by coalesce(r.priority, 5), r.priority nulls first, r.created_at desc, r.id
  loop
    if one.currency_code <> base and one.rule_type in ('fixed_amount', 'fixed_price') then
      one.discount_value := one.discount_value / (
        select nullif(coalesce(case when c.is_auto_conversion then nullif(c.auto_conversion_rate, 0) end,
          c.exchange_rate), 0)
        from store_currencies c where c.store_id = store and c.currency_code = one.currency_code);
      -- Without a rate, nobody knows what the amount is worth.
      continue when one.discount_value is null;
    end if;
    rules := rules || one;
  end loop;
  return rules;
end $$;

/** Null without a rule. */
create function app.price_under(rule_type text, discount_value numeric, list numeric, base numeric) returns numeric
language sql immutable as $$
  select case when rule_type is not null then round(greatest(0, case rule_type
    when 'percentage' then list * (1 - discount_value / 100)
    when 'fixed_amount' then list - discount_value
    when 'fixed_price' then discount_value
    else base end), 2) end
$$;

/**
 * What a shopper pays on the storefront for each variant of these products (null: all), in the base currency.
 * `base_price` is the price without rules. A rule works on the list price, so it never stacks on a sale price,
 * and it never raises a price. Of equal priorities the newest rule replaces older ones with the same conditions, and of those that
 * are left the cheapest holds: a customer who reaches another tier or segment loses no price by it.
 * Call it once per request, with a shopper whom the caller has authenticated.
 */
create function app.storefront_prices(
  store uuid, product_ids uuid[] default null, shopper uuid default null, order_currency text default null
) returns table (variant_id uuid, product_id uuid, base_price numeric, price numeric, rule_id uuid, rule_name text)
language plpgsql stable security definer set search_path = public set plan_cache_mode = force_custom_plan as $$
begin
  -- Planned for each call: a few products are found by their keys, a whole store is scanned.
  return query
  with rules as materialized (
    select r.*, coalesce(r.priority, 5) as level, array(
      select distinct c.condition_type || ' ' || lower(trim(c.value)) from pricing_rule_conditions c
      where c.store_id = store and c.rule_id = r.id order by 1) as audience
    from unnest(app.shopper_rules(store, shopper, order_currency)) with ordinality r
  ), audiences as materialized (
    select r.audience, min(r.ordinality) filter (where r.applies_to = 'all') as general_rule from rules r group by 1
  ), winners as materialized (
    -- The first rule for each target, so that pricing a whole store is a join instead of a search per product.
    select r.applies_to, target, r.audience, min(r.ordinality) as rule from rules r, unnest(r.target_ids) target group by 1, 2, 3
  )
  select distinct on (v.id) v.id, p.id, own.base, least(own.base, best.price),
    case when best.price < own.base then rule.id end, case when best.price < own.base then rule.name end
  from products p
  join product_variants v on v.store_id = p.store_id and v.product_id = p.id and v.deleted_at is null
  cross join lateral (
    select coalesce(nullif(p.online_price, 0), v.price) as list,
      app.online_price(v.price, p.online_price, p.online_sale_price) as base) own
  left join audiences a on true
  left join winners by_product
    on by_product.applies_to = 'product' and by_product.target = p.id and by_product.audience = a.audience
  left join winners by_category
    on by_category.applies_to = 'category' and by_category.target = p.category_id and by_category.audience = a.audience
  left join rules rule on rule.ordinality = least(by_product.rule, by_category.rule, a.general_rule)
  cross join lateral (
    select app.price_under(rule.rule_type, rule.discount_value, own.list, own.base) as price) best
  where p.store_id = store and p.deleted_at is null and (product_ids is null or p.id = any (product_ids))
  order by v.id, rule.level, best.price, rule.ordinality;
end $$;
