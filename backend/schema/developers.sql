create table mv_connect_applications (
  id uuid primary key default gen_random_uuid(),
  applicant_user_id uuid not null,
  app_name text not null,
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected')),
  applicant_email text not null,
  description text,
  logo_url text,
  website text,
  country text,
  address text,
  redirect_uris text[] not null,
  requested_scopes text[] not null,
  webhook_url text,
  rejection_reason text,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);

create table mv_connect_clients (
  agency_id uuid,
  applicant_user_id uuid,
  client_id text primary key,
  name text not null,
  description text,
  logo_url text,
  website text,
  country text,
  redirect_uris text[] not null,
  allowed_scopes text[] not null,
  webhook_url text,
  is_active boolean not null default true,
  status text default 'approved',
  client_secret_hash text,
  webhook_events text[],
  secret_hash text,
  created_at timestamptz not null default now()
);

create table mv_connect_sessions (
  store_id uuid,
  environment text not null default 'production' check (environment in ('production', 'sandbox')),
  client_id text,
  session_id uuid,
  pair_id uuid,
  scopes text[],
  connected_at timestamptz,
  last_used_at timestamptz,
  revoked_at timestamptz,
  revoke_reason text check (revoke_reason in ('merchant_disconnected', 'user_disconnected'))
);

-- == keys and policies ==

alter table mv_connect_applications add constraint mv_connect_applications_applicant_user_id_fkey foreign key (applicant_user_id) references users (id);
alter table mv_connect_clients add constraint mv_connect_clients_applicant_user_id_fkey foreign key (applicant_user_id) references users (id);
alter table mv_connect_clients add constraint mv_connect_clients_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table mv_connect_sessions add constraint mv_connect_sessions_client_id_fkey foreign key (client_id) references mv_connect_clients (client_id);
alter table mv_connect_sessions add constraint mv_connect_sessions_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on mv_connect_clients (agency_id);
create index on mv_connect_sessions (store_id);
create index on mv_connect_sessions (client_id);

-- == procedures ==
