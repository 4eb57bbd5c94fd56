create table api_status_checks (
  id uuid primary key default gen_random_uuid(),
  checked_at timestamptz not null default now(),
  overall text not null check (overall in ('ok', 'degraded', 'down')),
  latency_ms integer,
  results jsonb not null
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
  spam_since timestamptz,
  phone text,
  company text,
  source_url text,
  created_at timestamptz not null default now()
);

comment on column contact_submissions.status is $${'new' | 'in-progress' | 'resolved' | 'spam'}$$;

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

-- == keys and policies ==

alter table contact_replies add constraint contact_replies_submission_id_fkey foreign key (submission_id) references contact_submissions (id) on delete cascade;

create index on contact_replies (submission_id);

-- == procedures ==
