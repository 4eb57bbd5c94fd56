create table users (
  id uuid primary key default gen_random_uuid(),
  email text not null,
  name text,
  avatar text,
  status text not null default 'active' check (status in ('active', 'inactive')),
  store_id uuid,
  role text,
  permissions jsonb default '[]',
  vendor_id uuid,
  is_vendor boolean default false,
  is_super_admin boolean not null default false,
  is_developer boolean not null default false,
  last_login_at timestamptz,
  last_active timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint users_email_key unique (email)
);
comment on column users.store_id is 'The home store; follows the memberships.';
comment on column users.permissions is '{string[]}';

create table stores (
  id uuid primary key default gen_random_uuid(),
  store_name text not null,
  store_code text not null,
  owner_id uuid,
  agency_id uuid,
  is_active boolean not null default true,
  is_master_store boolean not null default false,
  setup_complete boolean default false,
  business_type text default 'retail',
  description text,
  business_info jsonb,
  logo_url text,
  email text,
  phone text,
  website text,
  full_address text,
  address text,
  city text,
  country text,
  currency text,
  timezone text,
  settings jsonb,
  -- standing on the platform
  b2b_enabled boolean default false,
  vendor_type text check (vendor_type in ('supplier', 'manufacturer', 'distributor', 'wholesaler')),
  -- Opened to sell to businesses, not to shoppers. See app.sells_only_wholesale.
  wholesale_only boolean not null default false,
  marketplace_status text check (marketplace_status in ('active', 'pending_approval', 'suspended', 'rejected')),
  marketplace_joined_at timestamptz,
  listing_status text check (listing_status in ('approved', 'pending', 'not_required')),
  fulfillment_mode text default 'merchant' check (fulfillment_mode in ('merchant', 'operator')),
  -- online store
  online_store_enabled boolean default true,
  online_store_status text default 'open' check (online_store_status in ('open', 'closed')),
  closure_message text,
  accept_orders_when_closed boolean default true,
  allow_order_scheduling boolean default false,
  max_advance_order_days integer default 7,
  min_delivery_amount numeric default 0,
  min_pickup_amount numeric default 0,
  small_order_threshold numeric,
  small_order_fee numeric default 0,
  -- place and delivery
  latitude double precision,
  longitude double precision,
  location_source text check (location_source in ('gps', 'manual', 'geocoded')),
  location_updated_at timestamptz,
  delivery_radius_meters integer,
  allow_delivery boolean,
  allow_pickup boolean,
  -- payouts, request signing, catalogue feed
  stripe_connect_account_id text,
  stripe_connect_status text,
  stripe_connect_charges_enabled boolean,
  stripe_connect_payouts_enabled boolean,
  hmac_secret_vault_id uuid,
  hmac_secret_seen boolean default false,
  feed_public boolean,
  feed_token text,
  storage_bytes bigint not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint stores_store_code_key unique (store_code)
);

create table user_stores (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  store_id uuid not null,
  role text not null,
  permissions jsonb default '[]',
  is_primary boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint user_stores_user_id_store_id_key unique (user_id, store_id)
);
comment on column user_stores.permissions is '{string[]}';

create table roles (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  name text not null,
  label text,
  description text,
  permissions jsonb default '[]',
  hierarchy_level integer,
  can_manage_subordinates boolean default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint roles_store_id_name_key unique (store_id, name)
);
comment on column roles.store_id is 'Null for a role that every store is offered.';
comment on column roles.permissions is '{string[]}';

create table store_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  theme_color text,
  constraint store_settings_store_id_key unique (store_id)
);

-- == keys and policies ==

alter table users add constraint users_store_id_fkey foreign key (store_id) references stores (id) on delete set null;
alter table stores add constraint stores_owner_id_fkey foreign key (owner_id) references users (id);
alter table stores add constraint stores_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table user_stores add constraint user_stores_user_id_fkey foreign key (user_id) references users (id) on delete cascade;
alter table user_stores add constraint user_stores_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table roles add constraint roles_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table store_settings add constraint store_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on users (store_id);
create index on stores (owner_id);
create index on stores (agency_id);
create index on user_stores (store_id);
create unique index roles_global_name_key on roles (name) where store_id is null;

select app.person('users', 'id', 'select, update');
select app.operators('users', 'operator_admin', 'select, update');
create policy "merchant administrators read" on users for select to authenticated
  using ((select app.is_operator('merchant_admin')));
create policy "colleagues read" on users for select to authenticated using (id = any ((select app.colleagues())::uuid[]));
-- An insert reads its row back, when the new person is not yet among the colleagues.
create policy "managers read" on users for select to authenticated using (store_id = any ((select app.stores('{manage_users}'))::uuid[]));
create policy "managers update" on users for update to authenticated using (id = any ((select app.colleagues('{manage_users}'))::uuid[]));
create policy "managers delete" on users for delete to authenticated using (id = any ((select app.colleagues('{manage_users}'))::uuid[]));
create policy "managers insert" on users for insert to authenticated with check (store_id = any ((select app.stores('{manage_users}', true))::uuid[]));
grant insert, delete on users to authenticated;

-- Everyone else reads the public columns of active stores through seen.stores.
alter table stores enable row level security;
grant select, insert, update on stores to authenticated;
create policy "members read" on stores for select to authenticated using (id = any ((select app.own_stores())::uuid[]) and not is_master_store);
create policy "members update" on stores for update to authenticated using (
  id = any ((select app.own_stores('{manage_settings}', true))::uuid[])
  or id = any ((select app.own_stores(app.permissions_to('run_online_store'), true))::uuid[])
    and id = any ((select app.own_stores('{view_ecommerce}'))::uuid[]));
create policy "operators insert" on stores for insert to authenticated with check ((select app.is_operator('merchant_admin')) and not is_master_store);
-- An insert reads its row back, when the new store is not yet among own_stores.
create policy "operators read" on stores for select to authenticated using ((select app.is_everywhere('merchant_admin')) and not is_master_store);
create policy "operators update" on stores for update to authenticated
  using ((select app.is_everywhere('merchant_admin')) and not is_master_store);

select app.person('user_stores', 'user_id', 'select');
select app.members('user_stores', '{view_users,manage_users}', '{manage_users}');
select app.members('roles', '{}', '{manage_roles}');
create policy "global roles" on roles for select to authenticated using (store_id is null);
select app.members('store_settings', '{}', '{manage_settings}');

/** Whether a store that was opened for wholesale has had no shopper yet. */
create function app.sells_only_wholesale(store uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select wholesale_only and not exists (select from sales where store_id = store)
    and not exists (select from online_orders where store_id = store)
  from stores where id = store
$$;

/** The columns that outsiders see: an active store's public ones, and of any other only that its code is taken. */
create schema seen;
grant usage on schema seen to anon, authenticated, service_role;
create view seen.stores as
select s.id, s.store_code, s.is_active, s.is_master_store,
  case when open then s.store_name end as store_name, case when open then s.business_type end as business_type,
  case when open then s.description end as description, case when open then s.business_info end as business_info,
  case when open then s.logo_url end as logo_url, case when open then s.email end as email, case when open then s.phone end as phone,
  case when open then s.website end as website, case when open then s.full_address end as full_address, case when open then s.address end as address,
  case when open then s.city end as city, case when open then s.country end as country, case when open then s.currency end as currency,
  case when open then s.timezone end as timezone, case when open then s.b2b_enabled end as b2b_enabled,
  case when open then s.online_store_enabled end as online_store_enabled, case when open then s.online_store_status end as online_store_status,
  case when open then s.closure_message end as closure_message, case when open then s.accept_orders_when_closed end as accept_orders_when_closed,
  case when open then s.allow_order_scheduling end as allow_order_scheduling,
  case when open then s.max_advance_order_days end as max_advance_order_days, case when open then s.min_delivery_amount end as min_delivery_amount,
  case when open then s.min_pickup_amount end as min_pickup_amount, case when open then s.small_order_threshold end as small_order_threshold,
  case when open then s.small_order_fee end as small_order_fee,
  -- Shoppers get the point to about 100 m, which is enough to sort stores by distance.
  case when own then s.latitude when open then round(s.latitude::numeric, 3)::float8 end as latitude,
  case when own then s.longitude when open then round(s.longitude::numeric, 3)::float8 end as longitude,
  case when open then s.delivery_radius_meters end as delivery_radius_meters,
  case when open then s.allow_delivery end as allow_delivery, case when open then s.allow_pickup end as allow_pickup,
  case when open then s.created_at end as created_at,
  case when own then s.settings else jsonb_strip_nulls(jsonb_build_object('business_hours', s.settings -> 'business_hours',
    'returns_enabled', s.settings -> 'returns_enabled', 'returns_window_days', s.settings -> 'returns_window_days')) end as settings,
  case when own then s.owner_id end as owner_id, case when own then s.agency_id end as agency_id,
  case when own then s.setup_complete end as setup_complete, case when own then s.vendor_type end as vendor_type,
  own and s.wholesale_only and app.sells_only_wholesale(s.id) as wholesale_only,
  case when own then s.marketplace_status end as marketplace_status, case when own then s.marketplace_joined_at end as marketplace_joined_at,
  case when own then s.listing_status end as listing_status, case when open then s.fulfillment_mode end as fulfillment_mode,
  case when own then s.location_source end as location_source, case when own then s.location_updated_at end as location_updated_at,
  case when own then s.stripe_connect_account_id end as stripe_connect_account_id,
  case when own then s.stripe_connect_status end as stripe_connect_status,
  case when own then s.stripe_connect_charges_enabled end as stripe_connect_charges_enabled,
  case when own then s.stripe_connect_payouts_enabled end as stripe_connect_payouts_enabled,
  case when own then s.hmac_secret_vault_id end as hmac_secret_vault_id, case when own then s.hmac_secret_seen end as hmac_secret_seen,
  case when own then s.feed_public end as feed_public, case when own then s.feed_token end as feed_token,
  case when own then s.storage_bytes end as storage_bytes, case when own then s.updated_at end as updated_at
from stores s
cross join app.own_stores() as mine (ids)
cross join lateral (select s.id = any (mine.ids) as own, s.id = any (mine.ids) or s.is_active as open) may
where not s.is_master_store;
grant select on seen.stores to anon, authenticated;
-- Its code is longer than a merchant's can be, so it never conflicts.
insert into stores (id, store_name, store_code, is_master_store, setup_complete)
values ('00000000-0000-0000-0000-000000000001', 'Platform', 'PLATFORM', true, true);

-- == procedures ==

-- == sessions and the store context ==

/** Whether a person has worked for a store or an agency here for more than a few days, or operates the platform. */
create function app.is_established(person uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from users where id = person and is_super_admin)
    or exists (
      select from app.workplaces(person) w join stores s on s.id = w.store_id
      where s.created_at < app.now() - interval '7 days')
    or exists (
      select from agency_members m join agencies a on a.id = m.agency_id
      where m.user_id = person and m.status = 'active' and a.created_at < app.now() - interval '7 days')
$$;

/** Only checks access: every request names its store in a header. */
create function set_store_context(p_store_id uuid) returns void language plpgsql stable set search_path = public as $$
begin
  perform app.require(p_store_id);
end $$;
select app.callable('set_store_context');

create function set_super_admin_context() returns void language plpgsql stable set search_path = public as $$
begin
  perform app.require_operator();
end $$;
select app.callable('set_super_admin_context');

/** Without a person: the caller's own console sessions. */
create function close_operator_sessions(p_user_id uuid default null) returns void
language plpgsql security definer set search_path = public as $$
begin
  if p_user_id <> app.user_id() and not app.is_operator('operator_admin') then
    perform app.refuse('This requires the operator_admin capability.');
  end if;
  delete from app.operator_sessions where user_id = coalesce(p_user_id, app.user_id());
end $$;
select app.callable('close_operator_sessions');

create function caller_has_store_permission(p_store_id uuid, p_permission text) returns boolean
language sql stable set search_path = public as $$
  select app.may(p_store_id, p_permission)
$$;
select app.callable('caller_has_store_permission');

/**
 * A store mails and costs in its owner's name, so the address has to be proven, and one account opens only so many a day.
 * `code` is the new store's: the same request may be sent again.
 */
create function app.require_store_opener(person uuid, code text) returns void
language plpgsql set search_path = public as $$
begin
  -- The lock makes requests that are sent at once count each other's stores.
  perform from auth.accounts where id = person and confirmed_at is not null for update;
  if not found then
    perform app.refuse('Confirm your email address before you open a store.');
  end if;
  if (select count(*) from stores where owner_id = person and created_at > now() - interval '1 day' and store_code <> code)
    >= (select stores_a_day from deployment_config) then
    perform app.refuse('You have opened as many stores as one account can in a day. Please go on tomorrow.');
  end if;
end $$;

/** Creates a store with its owner's membership and, if it is their first, makes it their home store. */
create function create_owner_store(
  p_user_id uuid, p_name text, p_email text, p_permissions jsonb, p_store_name text, p_store_code text,
  p_business_type text default 'retail', p_b2b_enabled boolean default false, p_vendor_type text default null,
  p_full_address text default null, p_phone text default null, p_description text default null, p_avatar text default null,
  p_country text default null, p_currency text default null, p_store_email text default null, p_agency_id uuid default null
) returns json language plpgsql security definer set search_path = public as $$
declare
  store stores;
begin
  if p_user_id is null or p_user_id is distinct from app.user_id() then
    perform app.refuse('A store is opened by its owner.');
  end if;
  if not app.is_service() and exists (select from deployment_config
      where not coalesce(feature_overrides -> 'merchants.self_signup' = 'true', mode <> 'marketplace')) then
    perform app.refuse('Stores are opened here by the operator. Ask to join instead.');
  end if;
  if nullif(trim(p_store_name), '') is null then raise exception 'A store needs a name.' using errcode = '22023'; end if;
  if upper(trim(p_store_code)) !~ '^[A-Z0-9]{6}$' then
    raise exception 'A store code has 6 letters or digits.' using errcode = '22023';
  end if;
  if not app.is_service() then perform app.require_store_opener(p_user_id, upper(trim(p_store_code))); end if;
  insert into users (id, name, email, avatar) values (p_user_id, p_name, lower(trim(p_email)), p_avatar)
  on conflict (id) do update set name = coalesce(nullif(users.name, ''), excluded.name);
  insert into stores (store_name, store_code, owner_id, business_type, b2b_enabled, vendor_type, full_address, phone, description,
    country, currency, email, agency_id)
  values (trim(p_store_name), upper(trim(p_store_code)), p_user_id, coalesce(nullif(p_business_type, ''), 'retail'), p_b2b_enabled is true,
    case when p_b2b_enabled then coalesce(p_vendor_type, 'wholesaler') end, p_full_address, p_phone, p_description,
    -- A marketplace's checkout takes KES only, so in another currency the store could sell nothing there.
    p_country, case when app.marketplace_flag('storefront.marketplace_enabled') then 'KES' else upper(p_currency) end,
    p_store_email, (select id from agencies where id = p_agency_id and status = 'active'))
  on conflict (store_code) do nothing returning * into store;
  if store.id is null then
    -- The same request again, whose response was lost, gets the store that it opened.
    select * into store from stores
    where store_code = upper(trim(p_store_code)) and owner_id = p_user_id and store_name = trim(p_store_name);
    if store.id is null then
      raise exception 'This store code is already in use. Please choose another.' using errcode = '23505';
    end if;
    return row_to_json(store);
  end if;
  if store.currency is not null then
    insert into store_currencies (store_id, currency_code, is_default) values (store.id, store.currency, true);
  end if;
  perform app.adopt_client_store(store.id);
  return row_to_json(store);
end $$;
select app.callable('create_owner_store');
comment on function create_owner_store is '{Database[''public''][''Tables''][''stores''][''Row'']}';

/**
 * An account known by its exact address, for someone who may add people to a store: nothing else about the person. Whoever
 * signed up with an address without proving that it is theirs has to come by invitation.
 */
create function find_account(p_store_id uuid, p_email text) returns table (id uuid, email text)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_users');
  return query select u.id, u.email from users u where u.email = lower(trim(p_email))
    and not exists (select from auth.accounts a where a.id = u.id and a.confirmed_at is null);
end $$;
select app.callable('find_account');
comment on function find_account is '{{ id: string; email: string }[]}';

create function resolve_store_logo(p_store_id uuid, p_placement text default 'primary') returns json
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  return (select json_build_object('url', coalesce(l.url, s.logo_url), 'usage_note', l.usage_note)
    from stores s left join store_logo_variants l on l.store_id = s.id and l.variant = coalesce(p_placement, 'primary') where s.id = p_store_id);
end $$;
select app.callable('resolve_store_logo');
comment on function resolve_store_logo is '{{ url: string | null; usage_note: string | null } | null}';

/** Stores a store's request-signing secret, already encrypted by the server. The store's id is part of `p_name`. */
create function write_store_hmac_secret(p_secret text, p_name text) returns uuid
language plpgsql security definer set search_path = public as $$
begin
  if p_name !~ '^store_hmac_[0-9a-f-]{36}_[0-9]+$' then raise exception 'This is no name of a signing secret.' using errcode = '22023'; end if;
  perform app.require(substr(p_name, 12, 36)::uuid, 'all');
  perform app.require_sealed(p_secret);
  return app.keep_secret(p_name, p_secret);
end $$;
select app.callable('write_store_hmac_secret');

-- == who may change whom ==

/** Whether somebody else who works in one of a person's stores, or owns one, has the name. */
create function app.has_namesake(person uuid, person_name text) returns boolean
language sql stable security definer set search_path = public as $$
  with mine as (select store_id from app.workplaces(person))
  select exists (
    select from users u
    where u.id <> person and lower(regexp_replace(trim(u.name), '\s+', ' ', 'g')) = lower(regexp_replace(trim(person_name), '\s+', ' ', 'g'))
      and u.id in (
        select m.user_id from user_stores m join mine using (store_id) where m.is_active
        union select s.owner_id from stores s join mine on mine.store_id = s.id))
$$;

/** People may change their own name and picture, and managers the accounts that their store manages. */
create function app.guard_user() returns trigger language plpgsql as $$
declare
  changed_columns text[];
  workplace uuid;
begin
  if not app.is_direct() then return coalesce(new, old); end if;
  if tg_op = 'UPDATE' then
    changed_columns := array(select unnest(app.changes(to_jsonb(old), to_jsonb(new)))
      except select unnest('{updated_at,last_active,last_login_at}'::text[]));
    if changed_columns && '{is_super_admin,is_developer}' then
      if not app.is_operator('operator_admin') then perform app.refuse('Only a platform operator gives or takes this right.'); end if;
      changed_columns := array_remove(array_remove(changed_columns, 'is_super_admin'), 'is_developer');
    end if;
    -- Sales and refunds keep the name of whoever made them.
    if old.id = app.user_id() and 'name' = any (changed_columns) and app.has_namesake(old.id, new.name) then
      raise exception 'Somebody in your store already has this name. Add something to yours, so that sales and refunds tell you apart.';
    end if;
    if changed_columns = '{}' or old.id = app.user_id() and changed_columns <@ '{name,avatar}' then return new; end if;
    if not changed_columns <@ '{name,email,avatar,status,role,permissions}' then perform app.refuse('You can change only people who work in your store alone and stand below you.'); end if;
  end if;
  if tg_op = 'INSERT' then
    -- Other tables refer to people without a foreign key, so a chosen id could impersonate someone.
    new.id := gen_random_uuid();
    workplace := new.store_id;
    if new.is_super_admin or new.is_developer or new.is_vendor or new.vendor_id is not null then
      perform app.refuse('Only a platform operator gives or takes this right.');
    end if;
  else
    workplace := app.managing_store(old.id, alone => tg_op = 'DELETE' or not changed_columns <@ '{name,avatar}');
    if workplace is null then
      perform app.refuse('This account is not your store''s to change. You can change only the role and access of people below you.');
    end if;
    if tg_op = 'DELETE' then
      if app.signs_in(old.id) then perform app.refuse('This account belongs to the person. Your store can only end their work here.'); end if;
      return old;
    end if;
  end if;
  if changed_columns <@ '{name,avatar}' then return new; end if;
  perform app.require_below(workplace, new.role, case when tg_op = 'UPDATE' then old.role end);
  new.email := lower(trim(new.email));
  new.permissions := app.granted(workplace, new.role, '[]');
  return new;
end $$;

/** Whether a person can sign in, rather than being only an entry in a store's staff list. */
create function app.signs_in(person uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from auth.accounts where id = person)
$$;

/**
 * The store that manages a person's account, if the caller manages users there and outranks them: the one whose
 * invitation opened it, or the home store of an entry that has no account. A store that added an existing account
 * decides about the membership only. `alone` is for changes that would reach into the person's other stores.
 */
create function app.managing_store(person uuid, alone boolean) returns uuid
language sql stable security definer set search_path = public as $$
  select w.store_id from users u left join auth.accounts a on a.id = u.id cross join app.workplaces(u.id) w
  where u.id = person and not (u.id = app.user_id() or u.is_super_admin or u.is_developer)
    and w.store_id = case when a.id is null or app.is_everywhere('all') then u.store_id else a.opened_by end
    and app.may(w.store_id, 'manage_users') and app.role_level(w.store_id, w.role) < app.level(w.store_id)
    and not exists (select from stores s where s.owner_id = person)
    and not (alone and exists (select from user_stores m where m.user_id = person and m.store_id <> w.store_id))
$$;

create trigger guard before insert or update or delete on users for each row execute function app.guard_user();

/** Below administrators nobody hands out more than a manager or they themselves may do, and then takes it on. */
create function app.require_grantable(store uuid, permissions jsonb) returns void language plpgsql stable as $$
begin
  if app.level(store) < 4 and exists (select from jsonb_array_elements_text(permissions) permission
    where not app.granted(store, 'manager', '[]') ? permission and not app.may(store, permission)) then
    perform app.refuse('Only an owner or administrator gives a role that may do more than a manager.');
  end if;
end $$;

/** Raises unless the caller may give the role to somebody who has the present one. */
create function app.require_below(store uuid, role_name text, present_role text default null) returns void
language plpgsql stable security definer set search_path = public as $$
begin
  if app.role_level(store, role_name) >= app.level(store) then
    perform app.refuse('You can give only roles below your own.');
  end if;
  if role_name is distinct from present_role then
    -- The standard roles have a level, which says enough.
    perform app.require_grantable(store, (select permissions from roles
      where store_id = store and name = role_name and hierarchy_level is null));
  end if;
end $$;

create function app.guard_membership() returns trigger language plpgsql as $$
declare
  row_now user_stores := coalesce(new, old);
  level integer;
begin
  -- Those who may not manage people at all are refused by the row-level security policies.
  if not app.is_direct() or app.is_everywhere('all') or not app.may(row_now.store_id, 'manage_users') then return row_now; end if;
  level := app.level(row_now.store_id);
  if row_now.user_id = app.user_id() then perform app.refuse('Someone else has to change what you may do in this store.'); end if;
  if tg_op <> 'INSERT' and (app.role_level(old.store_id, old.role) >= level or app.owns(old.user_id, old.store_id)) then
    perform app.refuse('You can change only people who stand below you.');
  end if;
  if tg_op = 'DELETE' then return old; end if;
  if tg_op = 'UPDATE' and (new.user_id, new.store_id) is distinct from (old.user_id, old.store_id) then
    perform app.refuse('a membership keeps its person and its store');
  end if;
  perform app.require_below(new.store_id, new.role, case when tg_op = 'UPDATE' then old.role end);
  if not exists (select from roles r where r.name = new.role and (r.store_id = new.store_id or r.store_id is null)) then
    raise exception 'insert or update on table "user_stores" violates foreign key constraint "user_stores_role_fkey"'
      using errcode = '23503', constraint = 'user_stores_role_fkey', table = 'user_stores', detail = format('The store has no role "%s".', new.role);
  end if;
  new.permissions := app.granted(new.store_id, new.role, '[]');
  return new;
end $$;
create trigger guard before insert or update or delete on user_stores for each row execute function app.guard_membership();

create function app.owns(person uuid, store uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from stores where id = store and owner_id = person)
$$;

/** A person's home store, with the role and permissions held there, follows the memberships. */
create function app.settle_home() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  person uuid := coalesce(new.user_id, old.user_id);
  home uuid := (select store_id from users where id = person);
  next_home user_stores;
begin
  if home is not null and home not in (coalesce(new.store_id, old.store_id), coalesce(old.store_id, new.store_id)) then return null; end if;
  select * into next_home from user_stores where user_id = person and is_active
  order by store_id is not distinct from home desc, is_primary desc, created_at limit 1;
  update users set store_id = next_home.store_id, role = coalesce(next_home.role, role),
    permissions = coalesce(app.granted(next_home.store_id, next_home.role, next_home.permissions), '[]')
  where id = person and (store_id, role, permissions) is distinct from (next_home.store_id, coalesce(next_home.role, role),
    coalesce(app.granted(next_home.store_id, next_home.role, next_home.permissions), '[]'));
  return null;
end $$;
create trigger settle_home after insert or update or delete on user_stores for each row execute function app.settle_home();

/** Makes a deactivated account active again; its memberships are deactivated instead, except in one store. */
create function auth.reactivate(person uuid, except_store uuid default null) returns void
language plpgsql set search_path = public as $$
begin
  if not exists (select from users where id = person and status = 'inactive' and not is_super_admin and not is_developer) then
    return;
  end if;
  insert into user_stores (user_id, store_id, role, is_active)
  select person, w.store_id, coalesce(w.role, ''), false from app.workplaces(person) w
  where w.store_id is distinct from except_store and w.role is distinct from 'owner'
  on conflict (user_id, store_id) do update set is_active = false;
  update users set status = 'active' where id = person;
end $$;

/**
 * Reactivates an account that a store had deactivated once the person leaves that store or joins another one. The
 * membership in the old store stays inactive.
 */
create function app.release_account() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if tg_op = 'DELETE' then
    update auth.accounts set opened_by = null where id = old.user_id and opened_by = old.store_id;
    perform auth.reactivate(old.user_id, old.store_id);
  elsif new.is_active then
    perform auth.reactivate(new.user_id, new.store_id);
  end if;
  return null;
end $$;
create trigger settle_standing after insert or delete or update of is_active on user_stores
  for each row execute function app.release_account();

/** Copies a role that was changed on the account to the membership in the home store. */
create function app.settle_role() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update user_stores set role = new.role, permissions = new.permissions
  where user_id = new.id and store_id = new.store_id and role is distinct from new.role;
  return null;
end $$;
create trigger settle_role after update of role on users for each row
  when (new.role is distinct from old.role and new.store_id is not distinct from old.store_id)
  execute function app.settle_role();

/** Refuses changes to roles at or above the caller's own level, and renaming or deleting a role that is in use. */
create function app.guard_role() returns trigger language plpgsql as $$
declare
  row_now roles := coalesce(new, old);
  level integer;
begin
  if app.is_direct() and not app.is_everywhere('all') then
    level := app.level(row_now.store_id);
    if level < 5 and (tg_op <> 'INSERT' and app.role_level(old.store_id, old.name) >= level
        or tg_op <> 'DELETE' and (greatest(new.hierarchy_level, app.role_level(null, new.name)) >= level or new.permissions ? 'all')) then
      perform app.refuse('You can change only roles below your own.');
    end if;
    if tg_op <> 'DELETE' then
      perform app.require_grantable(new.store_id,
        new.permissions - array(select jsonb_array_elements_text(old.permissions)));
    end if;
    if tg_op = 'UPDATE' and new.store_id is distinct from old.store_id then perform app.refuse('a role keeps its store'); end if;
  end if;
  if tg_op = 'DELETE' or tg_op = 'UPDATE' and new.name <> old.name then perform app.require_unheld(old); end if;
  return row_now;
end $$;
create trigger guard before insert or update or delete on roles for each row execute function app.guard_role();

create function app.require_unheld(one roles) returns void
language plpgsql stable security definer set search_path = public as $$
declare
  holder text := case
    when one.store_id is not null and not exists (select from stores where id = one.store_id) then null
    when exists (select from user_stores m where m.role = one.name and m.store_id = coalesce(one.store_id, m.store_id)) then 'user_stores'
    when exists (select from users u where u.role = one.name and u.store_id = coalesce(one.store_id, u.store_id)) then 'users'
  end;
begin
  if holder is not null then
    raise exception 'update or delete on table "roles" violates foreign key constraint "%_role_fkey" on table "%"', holder, holder
      using errcode = '23503', constraint = holder || '_role_fkey', table = holder, detail = format('The role "%s" is still assigned.', one.name);
  end if;
  -- They would join with a role that the store lacks, and the users page lets nobody change such a member.
  if exists (select from user_invitations i join stores s on s.id = i.store_id
    where i.role = one.name and i.store_id = coalesce(one.store_id, i.store_id) and i.status = 'pending' and i.expires_at > now()) then
    raise exception 'Somebody has been invited with this role. Revoke the invitation first.';
  end if;
end $$;

/** Copies a role's new permissions to everyone who has the role. */
create function app.spread_permissions() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update user_stores set permissions = new.permissions where role = new.name and store_id = new.store_id and role <> 'owner';
  update users set permissions = new.permissions where role = new.name and store_id = new.store_id and role <> 'owner';
  return null;
end $$;
create trigger spread_permissions after update of permissions on roles for each row
  when (new.permissions is distinct from old.permissions and new.store_id is not null)
  execute function app.spread_permissions();

/** Staff may change a store's profile and online settings; only operators may change its status on the platform. */
create function app.guard_store() returns trigger language plpgsql as $$
declare
  online text[] := '{timezone,settings,online_store_enabled,online_store_status,closure_message,accept_orders_when_closed,
    allow_order_scheduling,max_advance_order_days,min_delivery_amount,min_pickup_amount,small_order_threshold,small_order_fee,
    latitude,longitude,location_source,location_updated_at,delivery_radius_meters,allow_delivery,allow_pickup,updated_at}';
  profile text[] := '{store_name,description,business_type,business_info,logo_url,email,phone,website,full_address,address,city,country,
    currency,setup_complete,feed_public,feed_token}';
  standing text[] := '{is_active,b2b_enabled,vendor_type,marketplace_status,marketplace_joined_at,listing_status,
    fulfillment_mode}';
begin
  if app.is_direct() and not app.is_everywhere('all') and not app.changes(to_jsonb(old), to_jsonb(new))
      <@ (case when app.is_everywhere('merchant_admin') then online || profile || standing
        when app.may(old.id, 'manage_settings') then online || profile else online end) then
    perform app.refuse('Your role does not allow changing this about the store.');
  end if;
  return new;
end $$;
create trigger guard before update on stores for each row execute function app.guard_store();

/**
 * Gives a store's owner a membership with all permissions. Whoever owned it before stays as an administrator, whom the new
 * owner can remove. The store's mail follows the owner, unless it goes to a mailbox of its own.
 */
create function app.settle_owner() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  -- Once they confirmed it, all of the store's staff would lose their access: see auth.end_given_access.
  if old.owner_id <> new.owner_id and exists (select from auth.accounts where id = new.owner_id and confirmed_at is null) then
    perform app.refuse('The new owner has not confirmed their email address yet.');
  end if;
  insert into user_stores (user_id, store_id, role, permissions, is_primary)
  values (new.owner_id, new.id, 'owner', '["all"]', not exists (select from user_stores where user_id = new.owner_id))
  on conflict (user_id, store_id) do update set role = 'owner', permissions = '["all"]', is_active = true;
  update user_stores set role = 'admin', permissions = app.granted(store_id, 'admin', '[]')
  where user_id = old.owner_id and store_id = new.id and old.owner_id <> new.owner_id;
  update stores set email = (select email from users where id = new.owner_id)
  where id = new.id and old.owner_id <> new.owner_id
    and lower(trim(email)) = (select lower(email) from users where id = old.owner_id);
  return null;
end $$;
create trigger settle_owner after insert or update of owner_id on stores for each row
  when (new.owner_id is not null) execute function app.settle_owner();

select app.touched('users', 'stores', 'user_stores', 'roles', 'store_currencies', 'merchant_notification_prefs');
