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

-- == keys and policies ==

alter table contact_replies add constraint contact_replies_submission_id_fkey foreign key (submission_id) references contact_submissions (id) on delete cascade;

create index on contact_replies (submission_id);

-- == procedures ==
