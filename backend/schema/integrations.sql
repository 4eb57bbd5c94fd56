create table ads_account_health (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table ads_approval_queue (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table ads_marketing_goals (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table ads_spend_daily (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table channel_sync_logs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  environment text not null default 'production',
  provider text,
  status text,
  trigger text,
  items_total integer,
  items_pushed integer,
  items_rejected integer,
  errors jsonb,
  created_at timestamptz not null default now()
);

create table extension_audit_findings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table extension_usage (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table sales_channels (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  provider text not null check (provider in ('google', 'meta', 'shopify')),
  status text not null default 'disconnected' check (status in ('connected', 'disconnected', 'error')),
  is_enabled boolean not null default true,
  sync_frequency_hours integer default 24,
  target_currency text,
  feed_label text,
  content_language text,
  data_source_id text,
  custom_field_names text[],
  account_id text,
  last_sync_at timestamptz,
  last_sync_status text check (last_sync_status in ('success', 'partial', 'failed', 'in_progress')),
  last_sync_error text,
  updated_at timestamptz,
  constraint sales_channels_store_id_provider_environment_key unique (store_id, provider, environment)
);

create table channel_item_status (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  environment text not null default 'production',
  channel_id uuid,
  provider text,
  state text,
  sku text,
  reasons jsonb,
  last_checked_at timestamptz
);

create table store_payment_authorizations (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

/** OAuth flows that have been started and not yet completed. */
create table app.oauth_states (
  nonce uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  provider text not null,
  user_id uuid not null,
  redirect_uri text not null,
  expires_at timestamptz not null
);

-- == keys and policies ==

alter table app.oauth_states add foreign key (store_id) references stores (id) on delete cascade;

alter table ads_account_health add constraint ads_account_health_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table ads_approval_queue add constraint ads_approval_queue_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table ads_marketing_goals add constraint ads_marketing_goals_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table ads_spend_daily add constraint ads_spend_daily_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table channel_sync_logs add constraint channel_sync_logs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table extension_audit_findings add constraint extension_audit_findings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table extension_usage add constraint extension_usage_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table sales_channels add constraint sales_channels_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table channel_item_status add constraint channel_item_status_channel_id_fkey foreign key (channel_id) references sales_channels (id);
alter table channel_item_status add constraint channel_item_status_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table store_payment_authorizations add constraint store_payment_authorizations_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on channel_sync_logs (store_id, created_at desc);
create index on channel_item_status (store_id);
create index on channel_item_status (channel_id);

-- == procedures ==
