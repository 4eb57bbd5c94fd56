-- One-off notices by e-mail: from the operators to merchants and agencies, or from an agency to its merchants.

create table broadcasts (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid,
  preset text not null check (preset in ('announcement', 'feature_launch', 'maintenance', 'incident',
    'policy_update', 'security_notice', 'onboarding_tip', 'other', 'billing_notice')),
  type_label text,
  audience text not null check (audience in ('merchants', 'agencies', 'both')),
  subject text not null,
  body text not null,
  filter jsonb not null default '{}',
  status text not null default 'draft' check (status in ('draft', 'sending', 'sent', 'failed', 'cancelled')),
  sent_count integer not null default 0,
  failed_count integer not null default 0,
  sent_at timestamptz,
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table broadcasts add constraint broadcasts_agency_id_fkey foreign key (agency_id) references agencies (id);

create index on broadcasts (agency_id, created_at desc);

-- == procedures ==
