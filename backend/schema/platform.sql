create table audit_log (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  environment text not null default 'production',
  occurred_at timestamptz not null default now(),
  action text not null,
  summary text,
  entity_type text,
  entity_id text,
  entity_label text,
  actor_id uuid,
  metadata jsonb default '{}',
  source text,
  actor_type text check (actor_type in ('user', 'ai', 'system', 'super_admin', 'legacy')),
  actor_email text,
  ip_address text,
  changed jsonb
);

create table deployment_config (
  id integer primary key default 1,
  mode text not null default 'standard' check (mode in ('standard', 'marketplace', 'supplier')),
  feature_overrides jsonb not null default '{}',
  branding jsonb not null default '{}'
);

create table merchant_notification_prefs (
  store_id uuid not null,
  event_key text not null,
  email_enabled boolean default true,
  push_enabled boolean default true,
  sms_enabled boolean default false,
  in_app_enabled boolean default true,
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

create table roles (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  name text not null,
  label text,
  permissions jsonb default '[]',
  hierarchy_level integer,
  can_manage_subordinates boolean default false,
  description text,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint roles_store_id_name_key unique (store_id, name)
);

create table store_currencies (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  currency_code text not null,
  currency_name text,
  currency_symbol text,
  exchange_rate numeric default 1,
  is_auto_conversion boolean default true,
  auto_conversion_rate numeric default 1,
  manual_rate_override numeric,
  is_default boolean default false,
  is_active boolean default true,
  updated_at timestamptz,
  is_fallback boolean default false,
  region_labels jsonb,
  constraint store_currencies_store_id_currency_code_key unique (store_id, currency_code)
);

create table store_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  theme_color text,
  constraint store_settings_store_id_key unique (store_id)
);

create table stores (
  id uuid primary key default gen_random_uuid(),
  store_name text not null,
  store_code text not null,
  owner_id uuid,
  email text,
  business_type text default 'retail',
  description text,
  is_active boolean not null default true,
  is_master_store boolean default false,
  setup_complete boolean default false,
  hmac_secret_vault_id uuid,
  hmac_secret_seen boolean default false,
  currency text,
  timezone text,
  country text,
  b2b_enabled boolean default false,
  vendor_type text check (vendor_type in ('supplier', 'manufacturer', 'distributor', 'wholesaler')),
  agency_id uuid,
  full_address text,
  phone text,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  address text,
  city text,
  website text,
  logo_url text,
  business_info jsonb,
  settings jsonb,
  marketplace_status text check (marketplace_status in ('active', 'pending_approval', 'suspended', 'rejected')),
  fulfillment_mode text default 'merchant' check (fulfillment_mode in ('merchant', 'operator')),
  latitude double precision,
  longitude double precision,
  delivery_radius_meters integer,
  location_source text check (location_source in ('gps', 'manual', 'geocoded')),
  location_updated_at timestamptz,
  allow_delivery boolean,
  allow_pickup boolean,
  online_store_enabled boolean default true,
  online_store_status text default 'open' check (online_store_status in ('open', 'closed')),
  closure_message text,
  min_delivery_amount numeric default 0,
  min_pickup_amount numeric default 0,
  small_order_threshold numeric,
  small_order_fee numeric default 0,
  accept_orders_when_closed boolean default true,
  allow_order_scheduling boolean default false,
  max_advance_order_days integer default 7,
  listing_status text check (listing_status in ('approved', 'pending', 'not_required')),
  stripe_connect_account_id text,
  stripe_connect_status text,
  stripe_connect_charges_enabled boolean,
  stripe_connect_payouts_enabled boolean,
  feed_public boolean,
  feed_token text,
  marketplace_joined_at timestamptz,
  constraint stores_store_code_key unique (store_code)
);

create table system_error_logs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  environment text not null default 'production',
  source text not null,
  message text,
  error_code text,
  detail jsonb,
  created_at timestamptz not null default now(),
  code text,
  occurrence_count integer not null default 1,
  first_seen_at timestamptz not null,
  last_seen_at timestamptz not null,
  resolved_at timestamptz,
  sample_detail jsonb
);

create table transactional_notification_logs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  trigger_key text not null,
  status text,
  record_id text,
  created_at timestamptz not null default now()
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

create table users (
  id uuid primary key default gen_random_uuid(),
  name text,
  email text not null,
  role text,
  status text not null default 'active' check (status in ('active', 'inactive')),
  permissions jsonb,
  store_id uuid,
  avatar text,
  last_login_at timestamptz,
  last_active timestamptz,
  vendor_id uuid,
  is_vendor boolean default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  is_super_admin boolean not null default false,
  is_developer boolean not null default false,
  constraint users_email_key unique (email)
);

-- == keys and row rules ==

alter table audit_log add constraint audit_log_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table audit_log add constraint audit_log_actor_id_fkey foreign key (actor_id) references users (id);
create index on audit_log (store_id);
alter table merchant_notification_prefs add constraint merchant_notification_prefs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table merchant_presence add constraint merchant_presence_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table merchant_presence add constraint merchant_presence_user_id_fkey foreign key (user_id) references users (id);
alter table roles add constraint roles_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create unique index store_currencies_live_key on store_currencies (store_id) where is_default;
alter table store_currencies add constraint store_currencies_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table store_settings add constraint store_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table stores add constraint stores_owner_id_fkey foreign key (owner_id) references users (id);
alter table stores add constraint stores_agency_id_fkey foreign key (agency_id) references agencies (id);
create index on system_error_logs (store_id);
alter table transactional_notification_logs add constraint transactional_notification_logs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on transactional_notification_logs (store_id);
alter table user_stores add constraint user_stores_user_id_fkey foreign key (user_id) references users (id) on delete cascade;
alter table user_stores add constraint user_stores_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on user_stores (store_id);
alter table users add constraint users_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on users (store_id);

-- == procedures ==
