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
alter table extension_audit_findings add constraint extension_audit_findings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table extension_usage add constraint extension_usage_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table store_payment_authorizations add constraint store_payment_authorizations_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;


-- == procedures ==
