create table agencies (
  id uuid primary key default gen_random_uuid(),
  name text not null,
  slug text not null,
  status text not null default 'provisioning' check (status in ('provisioning', 'active', 'suspended')),
  resells_quarro boolean not null default false,
  resells_logistics boolean not null default false,
  brand jsonb,
  applicant_notification_mode text default 'manual' check (applicant_notification_mode in ('manual', 'automatic')),
  quarro_agency_id text,
  created_at timestamptz not null default now(),
  constraint agencies_slug_key unique (slug)
);
comment on column agencies.brand is '{{
  brand_name?: string; product_noun?: string; logo_url?: string; favicon_url?: string; assistant_name?: string
  assistant_enabled?: boolean; key_prefix?: string; support_email?: string; email?: { transactional_from?: string }
  storefront_builder_url?: string; storefront_builder_label?: string; storefront_builder_logo_url?: string
}}';

create table agency_api_clients (
  agency_id uuid primary key,
  enabled boolean default false,
  api_title text,
  package_name text,
  api_description text,
  support_email text,
  support_url text,
  terms_url text,
  keys_location text
);

create table agency_appearance_versions (
  agency_id uuid not null,
  version integer,
  overrides jsonb,
  notes text,
  state text,
  created_at timestamptz not null default now(),
  primary key (agency_id, version)
);

create table agency_applicant_notices (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  subject_kind text check (subject_kind in ('b2b_conversion', 'supplier_application')),
  subject_id uuid,
  decision text,
  recipient_email text,
  subject text,
  body text,
  status text default 'draft' check (status in ('draft', 'sent', 'failed')),
  sent_at timestamptz,
  error text,
  -- Until then a sending is under way.
  claimed_until timestamptz,
  created_at timestamptz not null default now()
);

create table agency_b2b_conversion_requests (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  -- Null where the store asked for itself.
  agency_id uuid,
  environment text not null default 'production',
  vendor_type text check (vendor_type in ('wholesaler', 'distributor', 'manufacturer', 'supplier')),
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected', 'withdrawn', 'needs_clarification')),
  rationale text,
  clarification_reason text,
  review_notes text,
  requested_at timestamptz not null default now()
);

create table agency_category_templates (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  name text not null,
  display_name text,
  description text,
  image text,
  sort_order integer,
  is_enabled boolean default true,
  is_platform boolean default false,
  constraint agency_category_templates_agency_id_name_key unique (agency_id, name)
);

create table agency_clients (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  store_id uuid,
  name text not null,
  contact_email text,
  status text default 'active' check (status in ('active', 'archived')),
  created_at timestamptz not null default now()
);

create table agency_invitations (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  client_id uuid,
  email text not null,
  kind text not null check (kind in ('client', 'member')),
  role text check (role in ('owner', 'admin', 'member')),
  status text default 'pending' check (status in ('pending', 'accepted', 'revoked', 'expired')),
  last_sent_at timestamptz,
  sent_count integer default 1,
  expires_at timestamptz,
  accepted_at timestamptz,
  token_hash text,
  created_at timestamptz not null default now()
);

create table agency_domains (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  host text not null,
  kind text not null check (kind in ('subdomain', 'custom')),
  status text not null check (status in ('pending', 'verifying', 'active', 'failed')),
  dcv_records jsonb,
  checked_at timestamptz,
  created_at timestamptz not null default now(),
  constraint agency_domains_agency_id_host_key unique (agency_id, host)
);

create table agency_extensions (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid,
  name text,
  kind text check (kind in ('payment_adapter', 'shipping_rates', 'automation')),
  tier text,
  execution text check (execution in ('remote', 'hosted')),
  provides text,
  endpoint_url text,
  is_sync boolean,
  fail_mode text,
  install_by_default boolean default false,
  surface jsonb,
  -- Null: every store event, for an app that provides no interface.
  trigger_event text,
  code text,
  endpoint_secret_vault_id uuid,
  manifest jsonb
);

create table agency_integrations (
  agency_id uuid not null,
  provider text not null check (provider in ('klaviyo', 'shopify', 'google_channel', 'meta_channel', 'quickbooks', 'google_ads', 'meta_ads')),
  config jsonb,
  secret_refs jsonb,
  enabled boolean default false,
  primary key (agency_id, provider)
);

create table agency_members (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  user_id uuid not null,
  role text not null check (role in ('owner', 'admin', 'member')),
  status text default 'active',
  capabilities jsonb,
  created_at timestamptz not null default now(),
  constraint agency_members_agency_id_user_id_key unique (agency_id, user_id)
);
comment on column agency_members.role is $${'owner' | 'admin' | 'member'}$$;
comment on column agency_members.capabilities is '{string[]}';

create table agency_spec_templates (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  category_name text not null,
  name text,
  description text,
  fields jsonb,
  is_enabled boolean default true,
  constraint agency_spec_templates_agency_id_category_name_key unique (agency_id, category_name)
);

create table agency_subcategory_templates (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  category_name text,
  name text,
  description text,
  parent_name text,
  sort_order integer,
  is_enabled boolean default true
);

create table agency_workflow_defaults (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  name text,
  description text,
  template_key text check (template_key in ('seo_sweep', 'tag_top_sellers', 'propose_dormant_stock_promo', 'propose_clearance_for_aging_stock', 'propose_loyalty_gift_cards', 'propose_pricing_rule_for_aging_stock', 'propose_search_rule_for_failing_query', 'draft_recurring_post', 'draft_recurring_lookbook')),
  condition jsonb default '{}',
  action jsonb default '{}',
  interval_hours integer default 168,
  enabled boolean default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

create table agency_applications (
  id uuid primary key default gen_random_uuid(),
  applicant_name text,
  applicant_email text,
  business_name text,
  country text,
  phone text,
  desired_slug text,
  business_details jsonb,
  terms_version text default 'reseller-v1',
  status text default 'pending' check (status in ('pending', 'approved', 'rejected')),
  rejection_reason text,
  reviewed_by uuid,
  reviewed_at timestamptz,
  created_at timestamptz not null default now()
);

create table agency_onboarding_triggers (
  key text primary key,
  label text,
  description text,
  context_keys text[],
  sort_order integer,
  active boolean
);

create table agency_onboarding_workflows (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  trigger_key text not null,
  name text not null,
  enabled boolean not null default true,
  is_starter boolean default false,
  created_at timestamptz not null default now(),
  constraint agency_onboarding_workflows_agency_id_trigger_key_key unique (agency_id, trigger_key)
);

create table agency_onboarding_steps (
  id uuid primary key default gen_random_uuid(),
  workflow_id uuid not null,
  position integer not null,
  subject text not null,
  body text not null,
  delay_seconds integer not null default 0,
  enabled boolean not null default true,
  send_if text check (send_if in ('no_products', 'no_orders', 'no_payment_provider'))
);

-- == keys and policies ==

alter table agency_api_clients add constraint agency_api_clients_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_appearance_versions add constraint agency_appearance_versions_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_applicant_notices add constraint agency_applicant_notices_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_b2b_conversion_requests add constraint agency_b2b_conversion_requests_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table agency_b2b_conversion_requests add constraint agency_b2b_conversion_requests_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_category_templates add constraint agency_category_templates_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_clients add constraint agency_clients_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_clients add constraint agency_clients_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table agency_invitations add constraint agency_invitations_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_invitations add constraint agency_invitations_client_id_fkey foreign key (client_id) references agency_clients (id) on delete cascade;
alter table agency_domains add constraint agency_domains_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_extensions add constraint agency_extensions_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_integrations add constraint agency_integrations_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_members add constraint agency_members_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_members add constraint agency_members_user_id_fkey foreign key (user_id) references users (id);
alter table agency_spec_templates add constraint agency_spec_templates_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_subcategory_templates add constraint agency_subcategory_templates_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_workflow_defaults add constraint agency_workflow_defaults_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_onboarding_workflows add constraint agency_onboarding_workflows_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_onboarding_workflows add constraint agency_onboarding_workflows_trigger_key_fkey foreign key (trigger_key) references agency_onboarding_triggers (key);
alter table agency_onboarding_steps add constraint agency_onboarding_steps_workflow_id_fkey foreign key (workflow_id) references agency_onboarding_workflows (id) on delete cascade;

create index on agency_api_clients (agency_id);
create index on agency_applicant_notices (agency_id);
create index on agency_b2b_conversion_requests (store_id);
create index on agency_b2b_conversion_requests (agency_id);
create index on agency_clients (store_id, created_at desc);
create index on agency_clients (agency_id);
create index on agency_invitations (agency_id);
create index on agency_invitations (client_id);
create unique index on agency_invitations (token_hash);
-- Anybody can claim a host; it belongs to the agency whose DNS records are in place.
create unique index agency_domains_host_key on agency_domains (host) where status = 'active';
create index on agency_members (user_id);
create index on agency_extensions (agency_id);
create index on agency_subcategory_templates (agency_id);
create index on agency_workflow_defaults (agency_id);
create index on agency_onboarding_workflows (trigger_key);
create index on agency_onboarding_steps (workflow_id);

-- == procedures ==
