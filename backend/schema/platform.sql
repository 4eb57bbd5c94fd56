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

create table store_currencies (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  currency_code text not null,
  currency_name text,
  currency_symbol text,
  is_default boolean default false,
  is_active boolean default true,
  is_fallback boolean default false,
  exchange_rate numeric default 1,
  is_auto_conversion boolean default true,
  auto_conversion_rate numeric default 1,
  manual_rate_override numeric check (manual_rate_override > 0 and manual_rate_override < 'Infinity'),
  region_labels jsonb,
  updated_at timestamptz,
  constraint store_currencies_store_id_currency_code_key unique (store_id, currency_code)
);
comment on column store_currencies.region_labels is '{{ name: string; display_name: string; short_name: string }[]}';

create table merchant_notification_prefs (
  store_id uuid not null,
  event_key text not null,
  in_app_enabled boolean default true,
  email_enabled boolean default true,
  push_enabled boolean default true,
  sms_enabled boolean default false,
  updated_at timestamptz,
  primary key (store_id, event_key)
);

create table merchant_presence (
  store_id uuid not null,
  user_id uuid not null,
  environment text not null default 'production',
  last_seen_at timestamptz,
  bell_seen_at timestamptz,
  primary key (store_id, user_id)
);

create table transactional_notification_logs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  trigger_key text not null,
  status text,
  record_id text,
  created_at timestamptz not null default now()
);

create table audit_log (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  environment text not null default 'production',
  occurred_at timestamptz not null default now(),
  actor_id uuid,
  actor_type text check (actor_type in ('user', 'ai', 'system', 'super_admin', 'legacy')),
  actor_email text,
  action text not null,
  summary text,
  entity_type text,
  entity_id text,
  entity_label text,
  changed jsonb,
  metadata jsonb default '{}',
  source text,
  ip_address text
);

create table system_error_logs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  environment text not null default 'production',
  source text not null,
  error_code text,
  message text,
  detail jsonb,
  occurrence_count integer not null default 1,
  first_seen_at timestamptz not null default now(),
  last_seen_at timestamptz not null default now(),
  resolved_at timestamptz
);

create table deployment_config (
  id integer primary key default 1 check (id = 1),
  mode text not null default 'standard' check (mode in ('standard', 'marketplace', 'supplier')),
  feature_overrides jsonb not null default '{}',
  branding jsonb not null default '{}',
  stores_a_day integer not null default 10
);
comment on column deployment_config.mode is '{"standard" | "marketplace" | "supplier"}';
comment on column deployment_config.feature_overrides is '{Record<string, boolean>}';
comment on column deployment_config.branding is '{Record<string, string>}';

-- == keys and policies ==

alter table users add constraint users_store_id_fkey foreign key (store_id) references stores (id) on delete set null;
alter table stores add constraint stores_owner_id_fkey foreign key (owner_id) references users (id);
alter table stores add constraint stores_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table user_stores add constraint user_stores_user_id_fkey foreign key (user_id) references users (id) on delete cascade;
alter table user_stores add constraint user_stores_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table roles add constraint roles_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table store_settings add constraint store_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table store_currencies add constraint store_currencies_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table merchant_notification_prefs add constraint merchant_notification_prefs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table merchant_presence add constraint merchant_presence_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table merchant_presence add constraint merchant_presence_user_id_fkey foreign key (user_id) references users (id) on delete cascade;
alter table transactional_notification_logs add constraint transactional_notification_logs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table audit_log add constraint audit_log_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table audit_log add constraint audit_log_actor_id_fkey foreign key (actor_id) references users (id);
alter table system_error_logs add constraint system_error_logs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on users (store_id);
create index on stores (owner_id);
create index on stores (agency_id);
create index on user_stores (store_id);
create index on transactional_notification_logs (store_id, created_at desc);
create index on audit_log (store_id, occurred_at desc);
create index on audit_log (actor_id);
create index on system_error_logs (last_seen_at desc);
create index on system_error_logs (first_seen_at);
create unique index system_error_logs_open_key on system_error_logs (source, coalesce(error_code, ''), md5(coalesce(message, '')),
  coalesce(store_id, '00000000-0000-0000-0000-000000000000')) where resolved_at is null;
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
create policy "members update" on stores for update to authenticated using (id = any ((select app.own_stores(array['manage_settings'] || app.permissions_to('run_online_store'), true))::uuid[]));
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
select app.members('store_currencies', '{}', app.permissions_to('change_currencies'));
select app.visitors('store_currencies', 'is_active');
select app.members('merchant_notification_prefs', '{}', '{manage_settings}');
select app.members('transactional_notification_logs', '{}');
select app.members('audit_log', '{view_activity_log,view_users}');
select app.operators('system_error_logs', 'observability');
select app.visitors('deployment_config');
select app.operators('deployment_config', 'platform_config', 'update');

alter table merchant_presence enable row level security;
grant select, insert, update on merchant_presence to authenticated;
create policy "own presence" on merchant_presence for all to authenticated
  using (user_id = (select app.user_id()) and store_id = any ((select app.stores())::uuid[]));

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

insert into deployment_config default values;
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
  created stores;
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
  on conflict (store_code) do nothing returning * into created;
  if created.id is null then
    -- The same request again, whose response was lost, gets the store that it opened.
    select * into created from stores
    where store_code = upper(trim(p_store_code)) and owner_id = p_user_id and store_name = trim(p_store_name);
    if created.id is null then
      raise exception 'This store code is already in use. Please choose another.' using errcode = '23505';
    end if;
    return row_to_json(created);
  end if;
  if created.currency is not null then
    insert into store_currencies (store_id, currency_code, is_default) values (created.id, created.currency, true);
  end if;
  perform app.adopt_client_store(created.id);
  return row_to_json(created);
end $$;
select app.callable('create_owner_store');
comment on function create_owner_store is '{Database[''public''][''Tables''][''stores''][''Row'']}';

/**
 * An account known by its exact address, for someone who may add people to a store. Whoever signed up with an address
 * without proving that it is theirs has to come by invitation.
 */
create function find_account(p_store_id uuid, p_email text) returns table (id uuid, name text, email text, role text, status text)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_users');
  return query select u.id, u.name, u.email, u.role, u.status from users u where u.email = lower(trim(p_email))
    and not exists (select from auth.accounts a where a.id = u.id and a.confirmed_at is null);
end $$;
select app.callable('find_account');
comment on function find_account is '{{ id: string; name: string | null; email: string; role: string | null; status: string }[]}';

-- == what happened ==

create function log_audit_event(
  p_store_id uuid, p_action text, p_summary text default null, p_entity_type text default null, p_entity_id text default null,
  p_entity_label text default null, p_metadata jsonb default '{}', p_source text default null
) returns void language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  if pg_column_size(p_metadata) > 16000 then raise exception 'The details of this event are too long.' using errcode = '22001'; end if;
  insert into audit_log (store_id, actor_id, actor_type, actor_email, action, summary, entity_type, entity_id, entity_label, metadata, source)
  select p_store_id, w.id, w.type, w.email, left(p_action, 100), left(p_summary, 500), left(p_entity_type, 100), left(p_entity_id, 200),
    left(p_entity_label, 200), coalesce(p_metadata, '{}'), coalesce(left(p_source, 20), 'admin')
  from app.actor() w;
end $$;
select app.callable('log_audit_event');

create function app.actor() returns table (id uuid, type text, email text) language sql stable security definer set search_path = public as $$
  select u.id, case when u.id is null then 'system' when app.is_everywhere() then 'super_admin' else 'user' end, u.email
  from (select app.user_id() as id) me left join users u on u.id = me.id
$$;

/** Adds an entry in the caller's name; none for the backend's own work. */
create function app.note_activity(
  store uuid, action text, entity text, entity_id text, label text, changed jsonb default null, summary text default null
) returns void language sql security definer set search_path = public as $$
  insert into audit_log (store_id, actor_id, actor_type, actor_email, action, entity_type, entity_id, entity_label, changed, summary, source)
  select store, w.id, w.type, w.email, entity || '.' || action, entity, entity_id, left(label, 200), changed, summary, 'admin'
  from app.actor() w
  -- Deleting a store deletes its log too.
  where w.id is not null and (store is null or exists (select from stores where id = store))
$$;

/** What people call the row that a foreign key points at; any other value as it is. */
create function app.named(source regclass, field text, value jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  target regclass := (select k.confrelid from pg_constraint k join pg_attribute a on a.attrelid = source and a.attnum = any (k.conkey)
    where k.conrelid = source and k.contype = 'f' and a.attname = field and field <> 'store_id' limit 1);
  found_one jsonb;
begin
  if target is null or coalesce(value, 'null') = 'null' then return value; end if;
  execute format('select to_jsonb(t) from %s t where id = %L limit 1', target, value #>> '{}') into found_one;
  return coalesce(case target when 'users'::regclass then found_one -> 'email' end,
    found_one -> 'account_name', found_one -> 'sku', found_one -> 'name', value);
end $$;

/** The fields that a change is told by: of an object only the keys that differ, of a secret column only its name. */
create function app.told_changes(source regclass, fields text[], before jsonb, after jsonb) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_object_agg(coalesce(part, regexp_replace(field, '_id$', '')),
    case when has_column_privilege('authenticated', source, field, 'select')
      then jsonb_build_object('from', app.brief(told.was), 'to', app.brief(told.now)) else '"changed"' end)
  from unnest(fields) field
  cross join lateral (
    select null as part, app.named(source, field, before -> field) as was, app.named(source, field, after -> field) as now
    where 'object' not in (coalesce(jsonb_typeof(before -> field), ''), coalesce(jsonb_typeof(after -> field), ''))
    union all
    select key, before -> field -> key, after -> field -> key
    from jsonb_object_keys(app.object_or_none(before -> field) || app.object_or_none(after -> field)) key
    where before -> field -> key is distinct from after -> field -> key
  ) told
$$;

create function app.object_or_none(value jsonb) returns jsonb language sql immutable as $$
  select case jsonb_typeof(value) when 'object' then value else '{}' end
$$;

/** Logs a user's change to the activity log, as `app.audited` declares it for the table. */
create function app.audit() returns trigger language plpgsql security definer set search_path = public as $$
declare
  before jsonb := case when tg_op <> 'INSERT' then to_jsonb(old) end;
  after jsonb := case when tg_op <> 'DELETE' then to_jsonb(new) end;
  one jsonb := coalesce(after, before);
  store uuid := one ->> tg_argv[1];
  fields text[] := nullif(tg_argv[2], '');
  act text := lower(tg_op);
  differing text[];
begin
  if app.user_id() is null then return null; end if;
  if tg_op = 'UPDATE' then
    differing := array(select field from unnest(app.changes(before, after)) field where coalesce(field = any (fields),
      field not in ('updated_at', 'last_active', 'last_login_at', 'storage_bytes', 'permissions', 'setup_complete')));
    if differing = '{}' then return null; end if;
    if 'deleted_at' = any (differing) then act := case when after ->> 'deleted_at' is null then 'restored' else 'delete' end; end if;
  end if;
  perform app.note_activity(store, act, tg_table_name, coalesce(one ->> 'id', one ->> 'store_id'),
    app.named(tg_relid, tg_argv[0], one -> tg_argv[0]) #>> '{}',
    case when act = 'update' then app.told_changes(tg_relid, differing, before, after) end,
    app.money_text(store, (one ->> tg_argv[3])::numeric));
  return null;
end $$;

create function app.brief(value jsonb) returns jsonb language sql immutable as $$
  select case when length(value::text) > 300 then to_jsonb(left(value #>> '{}', 300) || '…') else value end
$$;

/**
 * Enters what users change in a table in the activity log. `fields` are the columns whose change matters (by default
 * all), `amount` the one that says how much money a row is about, and `only_when` the trigger's condition: what a sale
 * writes costs it nothing, and doesn't bury the rest.
 */
create function app.audited(target regclass, label_column text default null, store_column text default 'store_id',
  acts text default 'insert or update or delete', fields text[] default null, amount text default null, only_when text default 'true'
) returns void language plpgsql as $$
begin
  execute format('create trigger %I after %s on %s for each row when (%s) execute function app.audit(%L, %L, %L, %L)', 'audit ' || acts,
    replace(acts, 'update', 'update' || coalesce(' of ' || array_to_string(fields, ', '), '')), target, only_when,
    coalesce(label_column, ''), store_column, coalesce(fields::text, ''), coalesce(amount, ''));
end $$;

select app.audited('products', 'name');
select app.audited('product_variants', 'sku', acts := 'update');
select app.audited('stores', 'store_name', 'id', 'update');
select app.audited('users', 'email', acts := 'update or delete');
select app.audited('user_stores', 'user_id');
select app.audited('roles', 'label');
select app.audited('store_currencies', 'currency_code');
select app.audited('payment_settings');
select app.audited('tax_settings');
select app.audited('invoice_settings');
select app.audited('integration_settings');
select app.audited('api_keys', 'name');
select app.audited('merchant_extensions');
select app.audited('gift_cards', 'issued_to', acts := 'insert', amount := 'value');
select app.audited('gift_cards', 'issued_to', acts := 'update', only_when := 'new.redemption_count is not distinct from old.redemption_count');
select app.audited('invoice_payment_settings', 'method_name');
select app.audited('expenses', 'description', amount := 'amount',
  fields := '{date,category_id,description,amount,payment_method,status,deleted_at}');
-- A new store's accounts and categories are no one's change.
select app.audited('expense_categories', 'name', acts := 'insert', only_when := 'app.is_direct()');
select app.audited('expense_categories', 'name', acts := 'update', fields := '{name,budget,deleted_at}');
select app.audited('recurring_expense_templates', 'name', amount := 'amount',
  fields := '{name,amount,category_id,frequency,start_date,end_date,payment_method,approval_required,auto_approve_threshold,is_active}');
select app.audited('collections', 'reference_number', amount := 'balance',
  fields := '{customer_id,amount,amount_paid,status,issue_date,due_date,deleted_at}');
select app.audited('chart_of_accounts', 'account_name', acts := 'insert', only_when := 'app.is_direct()');
select app.audited('chart_of_accounts', 'account_name', acts := 'update or delete', fields := '{account_code,account_name,account_type_id,is_active,opening_balance}');
select app.audited('journal_entries', 'description', acts := 'insert', amount := 'total_debit',
  only_when := $$new.reference_type in ('MANUAL', 'ADJUSTMENT', 'CLOSING', 'CORRECTION')$$);
select app.audited('online_orders', 'order_number', acts := 'update', fields := '{payment_status}', amount := 'total_amount',
  only_when := 'new.payment_status is distinct from old.payment_status and app.may(new.store_id)');
select app.audited('store_closure_exceptions', 'exception_date');
select app.audited('inventory_tracking', 'variant_id', acts := 'update', fields := '{stock,threshold}', only_when := 'app.is_direct()');

/** One row a distinct failure. Anyone may report one, so sizes and the number of new rows an hour are bounded. */
create function log_system_error(
  p_source text, p_message text, p_error_code text default null, p_detail jsonb default null, p_store_id uuid default null, p_environment text default null
) returns void language plpgsql security definer set search_path = public as $$
begin
  insert into system_error_logs as known (source, message, error_code, detail, store_id, environment)
  select coalesce(left(p_source, 200), 'unknown'), left(p_message, 1000), left(p_error_code, 100),
    case when length(p_detail::text) > 4000 then jsonb_build_object('detail', left(p_detail::text, 3500)) else p_detail end,
    (select id from stores where id = p_store_id), coalesce(left(p_environment, 20), 'production')
  -- The cap is for clients: a visitor who fills the log must not hide the backend's own failures.
  where app.is_service()
    or (select count(*) from system_error_logs where first_seen_at > now() - interval '1 hour') < 500
    or exists (select from system_error_logs where source = left(p_source, 200) and message = left(p_message, 1000) and resolved_at is null)
  on conflict (source, coalesce(error_code, ''), md5(coalesce(message, '')), coalesce(store_id, '00000000-0000-0000-0000-000000000000')) where resolved_at is null
  do update set occurrence_count = known.occurrence_count + 1, last_seen_at = now(), detail = coalesce(excluded.detail, known.detail);
end $$;
select app.callable('log_system_error', true);

-- == the look of a host and of a store ==

create function resolve_branding(p_host text) returns json language sql stable security definer set search_path = public as $$
  select coalesce((
    select json_build_object(
      'is_agency', true, 'brand_name', coalesce(nullif(trim(a.brand ->> 'brand_name'), ''), a.name), 'product_noun', a.brand -> 'product_noun',
      'logo_url', a.brand -> 'logo_url', 'favicon_url', a.brand -> 'favicon_url', 'support_email', a.brand -> 'support_email',
      'hide_mv_credit', coalesce(a.brand -> 'hide_mv_credit', 'true'), 'key_prefix', a.brand -> 'key_prefix',
      'assistant_name', a.brand -> 'assistant_name', 'assistant_enabled', coalesce(a.brand -> 'assistant_enabled', 'true'),
      'appearance', coalesce((select v.overrides from agency_appearance_versions v where v.agency_id = a.id and v.state = 'live'
        order by v.version desc limit 1), '{}'))
    from agency_domains d join agencies a on a.id = d.agency_id
    where d.host = split_part(lower(trim(p_host)), ':', 1) and d.status = 'active' and a.status = 'active'
  ), json_build_object('is_agency', false))
$$;
select app.callable('resolve_branding', true);
comment on function resolve_branding is '{{
  is_agency: boolean; brand_name?: string | null; logo_url?: string | null; favicon_url?: string | null; hide_mv_credit?: boolean
  key_prefix?: string | null; assistant_name?: string | null; assistant_enabled?: boolean
  appearance?: { palette?: Record<string, string>; density?: { radius?: number; font_scale?: number; spacing?: number; shadow?: string }
    nav?: { hidden?: string[]; order?: string[] }; copy?: { empty_state?: string } } }}';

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
  if p_secret !~ '^v1\.' then raise exception 'A secret is kept encrypted alone.' using errcode = '22023'; end if;
  return app.keep_secret(p_name, p_secret);
end $$;
select app.callable('write_store_hmac_secret');

-- == who may change whom ==

/** People may change their own name and picture, and managers the accounts that their store manages. */
create function app.guard_user() returns trigger language plpgsql as $$
declare
  changed text[];
  workplace uuid;
begin
  if not app.is_direct() then return coalesce(new, old); end if;
  if tg_op = 'UPDATE' then
    changed := array(select unnest(app.changes(to_jsonb(old), to_jsonb(new)))
      except select unnest('{updated_at,last_active,last_login_at}'::text[]));
    if changed && '{is_super_admin,is_developer}' then
      if not app.is_operator('operator_admin') then perform app.refuse('Only a platform operator gives or takes this right.'); end if;
      changed := array_remove(array_remove(changed, 'is_super_admin'), 'is_developer');
    end if;
    if changed = '{}' or old.id = app.user_id() and changed <@ '{name,avatar}' then return new; end if;
    if not changed <@ '{name,email,avatar,status,role,permissions}' then perform app.refuse('You can change only people who work in your store alone and stand below you.'); end if;
  end if;
  if tg_op = 'INSERT' then
    -- Other tables refer to people without a foreign key, so a chosen id could impersonate someone.
    new.id := gen_random_uuid();
    workplace := new.store_id;
    if new.is_super_admin or new.is_developer or new.is_vendor or new.vendor_id is not null then
      perform app.refuse('Only a platform operator gives or takes this right.');
    end if;
  else
    workplace := app.managing_store(old.id, alone => tg_op = 'DELETE' or not changed <@ '{name,avatar}');
    if workplace is null then
      perform app.refuse('This account is not your store''s to change. You can change only the role and access of people below you.');
    end if;
    if tg_op = 'DELETE' then
      if app.signs_in(old.id) then perform app.refuse('This account belongs to the person. Your store can only end their work here.'); end if;
      return old;
    end if;
  end if;
  if changed <@ '{name,avatar}' then return new; end if;
  if app.role_level(workplace, new.role) >= app.level(workplace) then
    perform app.refuse('You can give only roles below your own.');
  end if;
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
  if app.role_level(new.store_id, new.role) >= level then
    perform app.refuse('You can give only roles below your own.');
  end if;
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
    -- Below administrators nobody makes a role that may do more than a manager or they themselves, and then takes it on.
    if level < 4 and tg_op <> 'DELETE' and exists (select from jsonb_array_elements_text(new.permissions) added
        where not coalesce(old.permissions, '[]') || app.granted(new.store_id, 'manager', '[]') ? added
          and not app.may(new.store_id, added)) then
      perform app.refuse('Only an owner or administrator gives a role more than a manager may do.');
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

/** Gives a store's owner a membership with all permissions. */
create function app.settle_owner() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into user_stores (user_id, store_id, role, permissions, is_primary)
  values (new.owner_id, new.id, 'owner', '["all"]', not exists (select from user_stores where user_id = new.owner_id))
  on conflict (user_id, store_id) do update set role = 'owner', permissions = '["all"]', is_active = true;
  return null;
end $$;
create trigger settle_owner after insert or update of owner_id on stores for each row
  when (new.owner_id is not null) execute function app.settle_owner();

/** Keeps a single default currency: setting another one clears the previous flag. */
create function app.single_default_currency() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update store_currencies set is_default = false where store_id = new.store_id and id <> new.id and is_default;
  return null;
end $$;
create trigger single_default after insert or update of is_default on store_currencies for each row
  when (new.is_default) execute function app.single_default_currency();

select app.touched('users', 'stores', 'user_stores', 'roles', 'store_currencies', 'merchant_notification_prefs');
