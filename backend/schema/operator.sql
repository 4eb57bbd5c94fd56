create table api_status_checks (
  id uuid primary key default gen_random_uuid(),
  checked_at timestamptz not null default now(),
  overall text not null check (overall in ('ok', 'degraded', 'down')),
  latency_ms integer,
  results jsonb not null
);

create table broadcasts (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid,
  preset text not null check (preset in ('announcement', 'feature_launch', 'maintenance', 'incident', 'policy_update', 'security_notice', 'onboarding_tip', 'other', 'billing_notice')),
  type_label text,
  audience text not null check (audience in ('merchants', 'agencies', 'both')),
  subject text not null,
  body text not null,
  filter jsonb not null default '{}',
  status text not null default 'draft' check (status in ('draft', 'sending', 'sent', 'failed', 'cancelled')),
  sent_count integer not null default 0,
  failed_count integer not null default 0,
  sent_at timestamptz
);

create table contact_submissions (
  id uuid primary key default gen_random_uuid(),
  name text not null,
  email text not null,
  subject text,
  message text not null,
  status text not null default 'new' check (status in ('new', 'in-progress', 'resolved', 'spam')),
  priority text check (priority in ('urgent', 'important', 'normal', 'low', 'spam')),
  inquiry_type text,
  priority_source text,
  priority_reason text,
  phone text,
  company text,
  source_url text,
  created_at timestamptz not null default now()
);

create table contact_replies (
  id uuid primary key default gen_random_uuid(),
  submission_id uuid not null,
  from_persona text not null,
  to_email text not null,
  subject text not null,
  body text not null,
  sent_at timestamptz not null default now(),
  error text
);

create table status_incidents (
  id uuid primary key default gen_random_uuid(),
  title text not null,
  body text,
  status text not null default 'investigating' check (status in ('investigating', 'identified', 'monitoring', 'resolved', 'maintenance')),
  severity text not null default 'minor' check (severity in ('minor', 'major', 'maintenance')),
  affected_workers text[] not null default '{}',
  published boolean not null default false,
  acknowledged boolean not null default false,
  auto_created boolean not null default false,
  created_by text,
  starts_at timestamptz not null default now(),
  resolved_at timestamptz,
  created_at timestamptz not null default now()
);

create table super_admin_audit (
  id uuid primary key default gen_random_uuid(),
  actor_user_id uuid not null,
  actor_email_at_time text not null,
  action text not null,
  target_table text,
  target_id text,
  payload jsonb not null default '{}',
  ip_address text,
  user_agent text,
  created_at timestamptz not null default now()
);

create table super_admin_roles (
  user_id uuid primary key,
  role text not null check (role in ('platform_owner', 'operations', 'finance', 'support', 'analyst')),
  capabilities text[]
);

-- == keys and policies ==

alter table broadcasts add constraint broadcasts_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table contact_replies add constraint contact_replies_submission_id_fkey foreign key (submission_id) references contact_submissions (id);
alter table super_admin_audit add constraint super_admin_audit_actor_user_id_fkey foreign key (actor_user_id) references users (id);
alter table super_admin_roles add constraint super_admin_roles_user_id_fkey foreign key (user_id) references users (id);

create index on broadcasts (agency_id);
create index on contact_replies (submission_id);

-- == procedures ==
