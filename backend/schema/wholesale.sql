-- Wholesale buyers, prices and catalogues. Orders, invoices and payments move in wholesale-orders.sql.

create table b2b_buyer_accounts (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  customer_id uuid not null,
  buyer_store_id uuid,
  payment_terms text not null default 'prepaid' check (payment_terms in ('prepaid', 'net15', 'net30', 'net60')),
  credit_limit numeric not null default 0 check (credit_limit >= 0 and credit_limit < 'Infinity'),
  credit_used numeric not null default 0,
  tax_exempt boolean not null default false,
  exemption_ref text,
  checkout_policy text check (checkout_policy in ('terms', 'pay_now', 'upfront_then_terms')),
  upfront_orders_required integer,
  on_hold boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  constraint b2b_buyer_accounts_store_id_customer_id_environment_key unique (store_id, customer_id, environment),
  unique (store_id, id)
);

create table b2b_business_units (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  parent_id uuid,
  name text not null,
  cost_centre text,
  spend_limit_cents bigint check (spend_limit_cents >= 0),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (store_id, id)
);

create table b2b_buyer_users (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  customer_id uuid not null,
  business_unit_id uuid,
  role text not null check (role in ('admin', 'approver', 'buyer', 'viewer')),
  spend_limit_cents bigint check (spend_limit_cents >= 0),
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  constraint b2b_buyer_users_unique_member unique (buyer_account_id, customer_id),
  unique (store_id, id)
);

create table b2b_credit_limit_changes (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  previous_limit numeric not null,
  new_limit numeric not null,
  reason text,
  status text not null default 'pending',
  requested_by uuid not null,
  requested_at timestamptz not null default now(),
  confirmed_by uuid,
  confirmed_at timestamptz
);

create table b2b_buyer_price_assignments (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  price_list_id uuid not null
);

create table b2b_catalogs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  name text not null,
  description text,
  is_default boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (store_id, id)
);

create table b2b_catalog_assignments (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  catalog_id uuid not null,
  buyer_account_id uuid,
  business_unit_id uuid,
  created_at timestamptz not null default now()
);

-- No id of its own: generating and indexing one took a third of the time of saving a large catalogue.
create table b2b_catalog_items (
  store_id uuid not null,
  environment text not null default 'production',
  catalog_id uuid not null,
  variant_id uuid not null,
  created_at timestamptz not null default now(),
  primary key (catalog_id, variant_id)
);

create table b2b_price_lists (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  name text not null,
  currency text not null default 'USD',
  is_default boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  unique (store_id, id)
);

create table b2b_price_list_items (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  price_list_id uuid not null,
  variant_id uuid not null,
  unit_price numeric not null check (unit_price >= 0 and unit_price < 'Infinity'),
  moq integer not null default 1 check (moq >= 1),
  pack_size integer not null default 1 check (pack_size >= 1),
  tier_breaks jsonb not null default '[]' check (jsonb_typeof(tier_breaks) = 'array'
    and not jsonb_path_exists(tier_breaks, '$[*] ? (!(@.min_qty > 0 && @.price >= 0) || (@.min_qty > 0 && @.price >= 0) is unknown)')),
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  constraint b2b_price_list_items_price_list_id_variant_id_key unique (price_list_id, variant_id)
);

create table b2b_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  direct_checkout_enabled boolean not null default true,
  default_checkout_policy text not null default 'terms' check (default_checkout_policy in ('terms', 'pay_now', 'upfront_then_terms')),
  default_upfront_orders_required integer not null default 3,
  allow_retail_fallback boolean not null default false,
  require_order_signing boolean not null default true,
  -- A credit limit raised above this waits for a second person; null applies every raise at once.
  credit_second_approval_above numeric,
  updated_at timestamptz not null default now(),
  constraint b2b_settings_store_id_environment_key unique (store_id, environment)
);

-- == keys and policies ==

alter table b2b_buyer_accounts add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_business_units add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_buyer_users add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_credit_limit_changes add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_buyer_price_assignments add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_catalogs add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_catalog_assignments add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_price_lists add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_price_list_items add foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_settings add foreign key (store_id) references stores (id) on delete cascade;

alter table b2b_buyer_accounts add foreign key (customer_id) references customers (id);
alter table b2b_buyer_accounts add foreign key (buyer_store_id) references stores (id) on delete set null;
alter table b2b_buyer_users add foreign key (customer_id) references customers (id);
alter table b2b_business_units add foreign key (store_id, buyer_account_id)
  references b2b_buyer_accounts (store_id, id);
alter table b2b_buyer_users add foreign key (store_id, buyer_account_id)
  references b2b_buyer_accounts (store_id, id);
alter table b2b_credit_limit_changes add foreign key (store_id, buyer_account_id)
  references b2b_buyer_accounts (store_id, id) deferrable initially deferred;
alter table b2b_catalog_assignments add foreign key (store_id, buyer_account_id)
  references b2b_buyer_accounts (store_id, id) on delete cascade;
alter table b2b_buyer_price_assignments add foreign key (store_id, buyer_account_id)
  references b2b_buyer_accounts (store_id, id) on delete cascade;
alter table b2b_business_units add foreign key (store_id, parent_id)
  references b2b_business_units (store_id, id) on delete set null (parent_id);
alter table b2b_buyer_users add foreign key (store_id, business_unit_id)
  references b2b_business_units (store_id, id) on delete set null (business_unit_id);
alter table b2b_buyer_price_assignments add foreign key (store_id, price_list_id)
  references b2b_price_lists (store_id, id) on delete cascade;
alter table b2b_catalog_assignments add foreign key (store_id, catalog_id)
  references b2b_catalogs (store_id, id) on delete cascade;
alter table b2b_catalog_assignments add foreign key (store_id, business_unit_id)
  references b2b_business_units (store_id, id) on delete cascade;
-- Items reach their store through the catalogue: a third key would be checked for each of thousands of rows.
alter table b2b_catalog_items add foreign key (store_id, catalog_id)
  references b2b_catalogs (store_id, id) on delete cascade;
alter table b2b_catalog_items add foreign key (store_id, variant_id)
  references product_variants (store_id, id) on delete cascade;
alter table b2b_price_list_items add foreign key (store_id, price_list_id)
  references b2b_price_lists (store_id, id) on delete cascade;
alter table b2b_price_list_items add foreign key (store_id, variant_id)
  references product_variants (store_id, id) on delete cascade;

create index on b2b_buyer_accounts (store_id, created_at desc);
create index on b2b_buyer_accounts (customer_id);
create index on b2b_business_units (store_id, created_at desc);
create index on b2b_business_units (buyer_account_id);
create index on b2b_business_units (parent_id);
create index on b2b_buyer_users (store_id, created_at desc);
create index on b2b_buyer_users (customer_id);
create index on b2b_buyer_users (business_unit_id);
create index on b2b_credit_limit_changes (store_id);
create index on b2b_credit_limit_changes (buyer_account_id);
create index on b2b_catalogs (store_id, created_at desc);
create index on b2b_catalog_assignments (store_id, created_at desc);
create index on b2b_catalog_assignments (catalog_id);
create index on b2b_catalog_assignments (buyer_account_id);
create index on b2b_catalog_assignments (business_unit_id);
create index on b2b_catalog_items (variant_id);
create index on b2b_price_lists (store_id, created_at desc);
create index on b2b_price_list_items (store_id, created_at desc);
create index on b2b_price_list_items (variant_id);
create unique index b2b_catalogs_one_default_per_store on b2b_catalogs (store_id, environment) where is_default;
create index on b2b_buyer_accounts (buyer_store_id);
create index on b2b_buyer_price_assignments (buyer_account_id);
create unique index b2b_price_lists_one_default_per_store on b2b_price_lists (store_id, environment) where is_default;

select app.members('b2b_buyer_accounts', '{view_b2b}', '{manage_b2b}', rights => 'insert, update');
select app.members('b2b_business_units', '{view_b2b}', '{manage_b2b}');
select app.members('b2b_buyer_users', '{view_b2b}', '{manage_b2b}', rights => 'insert, update');
select app.members('b2b_catalogs', '{view_b2b}', '{manage_b2b}');
select app.members('b2b_catalog_assignments', '{view_b2b}', '{manage_b2b}', rights => 'insert, delete');
select app.members('b2b_price_lists', '{view_b2b}', '{manage_b2b}', rights => 'insert, update');
select app.members('b2b_price_list_items', '{view_b2b}', '{manage_b2b}', rights => 'insert, update');
select app.members('b2b_settings', '{view_b2b}', '{manage_b2b}', rights => 'insert, update');
select app.members('b2b_credit_limit_changes', '{view_b2b}');
select app.members('b2b_catalog_items', '{view_b2b}');
select app.settable('b2b_buyer_accounts', 'payment_terms', 'tax_exempt', 'exemption_ref', 'checkout_policy',
  'upfront_orders_required', 'updated_at');
select app.settable('b2b_business_units', 'name', 'parent_id', 'cost_centre', 'spend_limit_cents', 'updated_at');
select app.settable('b2b_price_lists', 'name');
select app.settable('b2b_buyer_users', 'role', 'business_unit_id', 'spend_limit_cents', 'is_active', 'updated_at');
select app.fixed('b2b_buyer_accounts', 'credit_used', 'on_hold', 'buyer_store_id');
select app.fixed('b2b_settings', 'credit_second_approval_above');
select app.touched('b2b_buyer_accounts', 'b2b_business_units', 'b2b_buyer_users', 'b2b_rfqs', 'b2b_quotes',
  'b2b_purchase_orders', 'b2b_catalogs', 'b2b_price_list_items', 'b2b_settings');
comment on column b2b_price_list_items.tier_breaks is '{{ min_qty: number; price: number }[]}';

-- == procedures ==

create function app.wholesale_currency(store uuid) returns text language sql stable set search_path = public as $$
  select coalesce((select currency_code from store_currencies where store_id = store and is_default limit 1),
    (select currency from stores where id = store), 'USD')
$$;

create function app.variant_label(product text, variant text) returns text language sql immutable as $$
  select product || coalesce(' — ' || nullif(nullif(variant, 'Default'), ''), '')
$$;

-- == buyer accounts ==

/** The store that buys as this customer: the first other one of the owner who has confirmed the customer's address. */
create function app.buying_store(seller uuid, customer uuid) returns uuid
language sql stable set search_path = public as $$
  select s.id from customers c
  join users u on lower(u.email) = lower(trim(c.email))
  join auth.accounts a on a.id = u.id and a.confirmed_at is not null
  join stores s on s.owner_id = u.id and s.id <> seller
  where c.id = customer order by s.created_at, s.id limit 1
$$;

create function app.needs_second_approver(store uuid, new_limit numeric) returns boolean
language sql stable set search_path = public as $$
  select exists (select from b2b_settings
    where store_id = store and environment = 'production' and new_limit > credit_second_approval_above)
$$;

/** As in the client: operators switch wholesale on for a store, or the deployment does for all. */
create function app.sells_wholesale(store uuid) returns boolean language sql stable set search_path = public as $$
  select exists (select from stores where id = store and b2b_enabled)
    or coalesce((select coalesce(feature_overrides -> 'b2b.enabled' = 'true', mode = 'supplier') from deployment_config), false)
$$;

/** A new account's limit is a raise from nothing, and is held to the same rules as any other. */
create function app.open_buyer_account() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if not app.is_service() then
    perform app.require(new.store_id, 'manage_b2b');
    perform app.require_own_customer(new.store_id, new.customer_id);
    -- What the store invoices would be among the payables of the store that the customer owns.
    if not app.sells_wholesale(new.store_id) then
      perform app.refuse('This store does not sell wholesale. Ask for it under Settings, General.');
    end if;
    if exists (select from b2b_buyer_accounts where store_id = new.store_id and customer_id = new.customer_id) then
      raise exception 'This customer is a buyer already.';
    end if;
    if new.credit_limit > 0 and not app.may(new.store_id, 'manage_settings') then
      perform app.refuse('credit_approval_required: you do not have permission to grant a credit limit.');
    end if;
    if app.needs_second_approver(new.store_id, new.credit_limit) then
      insert into b2b_credit_limit_changes (store_id, buyer_account_id, previous_limit, new_limit, requested_by)
      values (new.store_id, new.id, 0, new.credit_limit, app.user_id());
      new.credit_limit := 0;
    end if;
  end if;
  new.buyer_store_id := app.buying_store(new.store_id, new.customer_id);
  return new;
end $$;
-- Triggers fire by name, and this one has to follow `fixed`.
create trigger open_account before insert on b2b_buyer_accounts
for each row execute function app.open_buyer_account();

/** The address decides who orders on an account's credit, and up to which limit, so staff need the wholesale right to change it. */
create function app.relink_buyer() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if exists (
    select from (select customer_id, store_id from b2b_buyer_accounts where new.email is not null
      -- Somebody whose address is gone would order as one who isn't listed, without a limit.
      union all select customer_id, store_id from b2b_buyer_users) buyers
    where customer_id = new.id and store_id = any (app.own_stores('{}')) and not app.may(store_id, 'manage_b2b')) then
    perform app.refuse('This customer is a wholesale buyer. Changing their email needs permission to manage wholesale.');
  end if;
  update b2b_buyer_accounts set buyer_store_id = app.buying_store(store_id, customer_id) where customer_id = new.id;
  return null;
end $$;
create trigger relink_buyer after update of email on customers
for each row when (lower(old.email) is distinct from lower(new.email)) execute function app.relink_buyer();

create function b2b_set_credit_limit(p_buyer_account_id uuid, p_new_limit numeric, p_reason text default null)
returns jsonb language plpgsql security definer set search_path = public as $$
declare
  account b2b_buyer_accounts;
  waits boolean;
begin
  select * into account from b2b_buyer_accounts where id = p_buyer_account_id for no key update;
  perform app.require(account.store_id, 'manage_b2b');
  if p_new_limit is null or p_new_limit < 0 or p_new_limit >= 'Infinity' then
    raise exception 'Credit limit must be ≥ 0.';
  end if;
  if p_new_limit > account.credit_limit and not app.may(account.store_id, 'manage_settings') then
    perform app.refuse('credit_approval_required');
  end if;
  waits := p_new_limit > account.credit_limit and app.needs_second_approver(account.store_id, p_new_limit);
  update b2b_credit_limit_changes set status = 'superseded' where buyer_account_id = account.id and status = 'pending';
  insert into b2b_credit_limit_changes (store_id, buyer_account_id, previous_limit, new_limit, reason, status,
    requested_by)
  values (account.store_id, account.id, account.credit_limit, round(p_new_limit, 2), p_reason,
    case when waits then 'pending' else 'applied' end, app.user_id());
  update b2b_buyer_accounts set credit_limit = round(p_new_limit, 2) where id = account.id and not waits;
  return jsonb_build_object('applied', not waits, 'pending_confirmation', waits);
end $$;
select app.callable('b2b_set_credit_limit');
comment on function b2b_set_credit_limit is '{{ applied: boolean; pending_confirmation: boolean }}';

create function b2b_confirm_credit_limit(p_change_id uuid, p_approve boolean default true) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  change b2b_credit_limit_changes;
begin
  select * into change from b2b_credit_limit_changes where id = p_change_id;
  perform app.require(change.store_id, 'view_b2b');
  if not app.may(change.store_id, 'manage_settings') then perform app.refuse('credit_approval_required'); end if;
  perform from b2b_buyer_accounts where id = change.buyer_account_id for no key update;
  update b2b_credit_limit_changes set status = case when p_approve then 'applied' else 'rejected' end,
    confirmed_by = app.user_id(), confirmed_at = now()
  where id = change.id and status = 'pending';
  if not found then raise exception 'change_not_pending'; end if;
  if change.requested_by = app.user_id() then perform app.refuse('second_approver_required'); end if;
  update b2b_buyer_accounts set credit_limit = change.new_limit where id = change.buyer_account_id and p_approve;
  return jsonb_build_object('applied', p_approve);
end $$;
select app.callable('b2b_confirm_credit_limit');
comment on function b2b_confirm_credit_limit is '{{ applied: boolean }}';

-- == people and branches ==

/** A branch and those above it, nearest first. */
create function app.branch_line(unit uuid) returns uuid[] language sql stable set search_path = public as $$
  with recursive line (id, path) as (
    select unit, array[unit] where unit is not null
    union all
    select u.parent_id, path || u.parent_id from line join b2b_business_units u using (id)
    where u.parent_id <> all (path))
  select coalesce((select path from line order by cardinality(path) desc limit 1), '{}')
$$;

create function app.guard_branch() returns trigger language plpgsql set search_path = public as $$
begin
  perform pg_advisory_xact_lock(hashtextextended('branches:' || new.buyer_account_id, 0));
  if new.id = any (app.branch_line(new.parent_id)) then raise exception 'Branches may not form a cycle.'; end if;
  if not exists (select from b2b_business_units where id = new.parent_id and buyer_account_id = new.buyer_account_id) then
    raise exception 'A parent branch must belong to the same store and buyer account.';
  end if;
  return new;
end $$;
create trigger guard before insert or update of parent_id on b2b_business_units
for each row when (new.parent_id is not null) execute function app.guard_branch();

create function app.guard_buyer_user() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if app.is_service() then return new; end if;
  if not app.may(new.store_id, 'manage_b2b') then
    perform app.refuse(format('Not authorized to %s a buyer user', case tg_op when 'INSERT' then 'create' else 'change' end));
  end if;
  if tg_op = 'INSERT' then perform app.require_own_customer(new.store_id, new.customer_id); end if;
  if exists (select from b2b_business_units where id = new.business_unit_id and buyer_account_id <> new.buyer_account_id) then
    raise exception 'A branch must belong to the same store and buyer account.';
  end if;
  return new;
end $$;
create trigger guard before insert or update on b2b_buyer_users for each row execute function app.guard_buyer_user();

-- == prices and catalogues ==

/** The price from the buyer's own list, else the default list, else the oldest that has the variant. */
create function app.wholesale_price(store uuid, variant uuid, units numeric, account uuid)
returns table (unit_price numeric, moq integer, pack_size integer) language sql stable set search_path = public as $$
  select least(i.unit_price, (select min(t.price) from jsonb_to_recordset(i.tier_breaks) t (min_qty numeric, price numeric)
    where t.min_qty <= units)), i.moq, i.pack_size
  from b2b_price_list_items i
  join b2b_price_lists l on l.id = i.price_list_id and l.is_active and l.environment = 'production',
  lateral (select bool_or(a.buyer_account_id = account) as is_own
    from b2b_buyer_price_assignments a where a.price_list_id = l.id) assignment
  where i.store_id = store and i.variant_id = variant and (l.is_default or assignment.is_own is not false)
  order by assignment.is_own is true desc, l.is_default desc, l.created_at limit 1
$$;

/** What an account pays of a price: an exempt buyer doesn't pay the tax that the seller's prices include. */
create function app.untaxed_share(account uuid) returns numeric language sql stable set search_path = public as $$
  select coalesce((select app.kept_share(store_id) from b2b_buyer_accounts where id = account and tax_exempt), 1)
$$;

create function b2b_resolve_price(p_store_id uuid, p_variant_id uuid, p_quantity numeric,
  p_buyer_account_id uuid default null, p_environment text default 'production')
returns table (unit_price numeric, moq integer, pack_size integer)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_b2b');
  return query
  select trim_scale(round(w.unit_price * app.untaxed_share(p_buyer_account_id), 4)), w.moq, w.pack_size
  from app.wholesale_price(p_store_id, p_variant_id, p_quantity, p_buyer_account_id) w
  where p_environment = 'production';
end $$;
select app.callable('b2b_resolve_price');

/** The catalogues that bound a buyer: the nearest branch's, else the buyer's own, else the default. Null for none. */
create function app.buyer_catalogs(store uuid, account uuid, unit uuid) returns uuid[]
language sql stable set search_path = public as $$
  select array_agg(id) from (
    select c.id, coalesce(array_position(app.branch_line(unit), a.business_unit_id),
      case when a.buyer_account_id = account then 1000 when c.is_default then 2000 end) as distance
    from b2b_catalogs c left join b2b_catalog_assignments a on a.catalog_id = c.id
    where c.store_id = store and c.is_active and c.environment = 'production') catalogs
  where distance is not null group by distance order by distance limit 1
$$;

/** A text and what it is also typed as: a T-Shirt as "tshirt", 250 g as "250g" and boards of 47 x 100 as "47x100". */
create function app.typed_forms(value text) returns text language sql immutable as $$
  select concat_ws(' ', plain, nullif(regexp_replace(plain,
    '(\d) ?([x×]) ?(?=\d)|([[:alpha:]])-(?=[[:alnum:]])|(\d)[- ](?=[[:alpha:]]{1,2}\M)', '\1\2\3\4', 'g'), plain))
  from translate(app.typed_name(value), '×', 'x') plain
$$;

/** The first 50 variants that have all words of a search, or those with the given ids. */
create function b2b_variant_options(p_store_id uuid, p_search text default '', p_ids uuid[] default null)
returns jsonb language plpgsql stable security definer set search_path = public as $$
declare
  words text[] := regexp_split_to_array(trim(regexp_replace(
    app.typed_name(p_search collate "und-x-icu"), '(\d) ?[x×] ?(?=\d)', '\1x', 'g')), '\s+');
begin
  perform app.require(p_store_id, 'view_b2b');
  return (select coalesce(jsonb_agg(options), '[]') from (
    select v.id as value, app.variant_label(p.name, v.name) as label, v.sku as description
    from product_variants v join products p on p.id = v.product_id
    where v.store_id = p_store_id and case when p_ids is not null then v.id = any (p_ids)
      else v.deleted_at is null and p.deleted_at is null
        and (select bool_and(strpos(typed, word) > 0)
          from unnest(words) word, app.typed_forms(concat_ws(' ', p.name, v.name, v.sku)) typed) end
    order by p.name, v.sku limit case when p_ids is null then 50 end) options);
end $$;
select app.callable('b2b_variant_options');
comment on function b2b_variant_options is '{{ value: string; label: string; description: string }[]}';

/** One value, so that no row limit cuts off a selection that will be saved again. */
create function b2b_catalog_variant_ids(p_store_id uuid, p_catalog_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_b2b');
  return (select coalesce(jsonb_agg(variant_id), '[]') from b2b_catalog_items
    where store_id = p_store_id and catalog_id = p_catalog_id);
end $$;
select app.callable('b2b_catalog_variant_ids');
comment on function b2b_catalog_variant_ids is '{string[]}';

create function b2b_replace_catalog_items(p_store_id uuid, p_catalog_id uuid, p_variant_ids uuid[]) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_b2b');
  perform from b2b_catalogs where id = p_catalog_id and store_id = p_store_id for no key update;
  if not found then raise exception 'Catalogue not found' using errcode = 'P0002'; end if;
  -- As a list in memory: until a new catalogue has statistics, a join would compare every item with every other.
  delete from b2b_catalog_items where catalog_id = p_catalog_id and variant_id not in (select unnest(p_variant_ids));
  insert into b2b_catalog_items (store_id, catalog_id, variant_id)
  select p_store_id, p_catalog_id, id from (
    select unnest(p_variant_ids) except select variant_id from b2b_catalog_items where catalog_id = p_catalog_id
  ) new_items (id) order by id; -- In index order, which is quicker for thousands of rows.
end $$;
select app.callable('b2b_replace_catalog_items');

/** How many items each catalogue and price list holds, by its id. */
create function b2b_item_counts(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_b2b');
  return (select coalesce(jsonb_object_agg(id, items), '{}') from (
    select catalog_id, count(*) from b2b_catalog_items where store_id = p_store_id group by 1
    union all
    select price_list_id, count(*) from b2b_price_list_items where store_id = p_store_id group by 1) counts (id, items));
end $$;
select app.callable('b2b_item_counts');
comment on function b2b_item_counts is '{Record<string, number>}';
