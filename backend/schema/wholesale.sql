create table b2b_buyer_accounts (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  customer_id uuid not null,
  buyer_store_id uuid,
  payment_terms text not null default 'prepaid' check (payment_terms in ('prepaid', 'net15', 'net30', 'net60')),
  credit_limit numeric not null default 0,
  credit_used numeric not null default 0,
  tax_exempt boolean not null default false,
  exemption_ref text,
  checkout_policy text check (checkout_policy in ('terms', 'pay_now', 'upfront_then_terms')),
  upfront_orders_required integer,
  on_hold boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  constraint b2b_buyer_accounts_store_id_customer_id_environment_key unique (store_id, customer_id, environment)
);

create table b2b_business_units (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  parent_id uuid,
  name text not null,
  cost_centre text,
  spend_limit_cents integer,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table b2b_buyer_users (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  customer_id uuid not null,
  business_unit_id uuid,
  role text not null check (role in ('admin', 'approver', 'buyer', 'viewer')),
  spend_limit_cents integer,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  constraint b2b_buyer_users_unique_member unique (buyer_account_id, customer_id)
);

create table b2b_approvals (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  requested_by uuid,
  decided_by uuid,
  subject_type text not null,
  amount_cents integer,
  threshold_cents integer,
  currency text,
  requested_at timestamptz not null default now(),
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected')),
  decided_at timestamptz,
  reason text
);

create table b2b_credit_limit_changes (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  previous_limit numeric not null,
  new_limit numeric not null,
  reason text,
  status text not null default 'pending',
  requested_by uuid not null,
  requested_at timestamptz not null default now(),
  confirmed_by uuid,
  confirmed_at timestamptz
);

create table b2b_rfqs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  line_items jsonb not null default '[]',
  status text not null default 'open' check (status in ('open', 'quoted', 'declined')),
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);

create table b2b_quotes (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  rfq_id uuid,
  buyer_account_id uuid not null,
  status text not null check (status in ('draft', 'sent', 'accepted', 'rejected', 'expired')),
  line_items jsonb not null default '[]',
  currency text not null default 'USD',
  subtotal numeric not null,
  tax_amount numeric not null default 0,
  total numeric not null,
  valid_until date,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);

create table b2b_purchase_orders (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  quote_id uuid,
  po_number text not null,
  status text not null default 'issued' check (status in ('issued', 'confirmed', 'partially_fulfilled', 'fulfilled', 'cancelled')),
  payment_terms text,
  total numeric not null,
  line_items jsonb not null default '[]',
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);

create table b2b_fulfillments (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  purchase_order_id uuid not null,
  line_items jsonb not null default '[]',
  tracking_number text,
  idempotency_key text,
  created_at timestamptz not null default now()
);

create table b2b_invoices (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  buyer_account_id uuid not null,
  purchase_order_id uuid,
  online_order_id uuid,
  invoice_number text not null,
  status text not null default 'issued' check (status in ('issued', 'partially_paid', 'overdue', 'paid', 'void')),
  amount numeric not null,
  amount_paid numeric not null default 0,
  due_date date,
  created_at timestamptz not null default now()
);

create table b2b_buyer_price_assignments (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table b2b_catalogs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  name text not null,
  description text,
  is_default boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table b2b_catalog_assignments (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  catalog_id uuid not null,
  buyer_account_id uuid,
  business_unit_id uuid,
  created_at timestamptz not null default now()
);

create table b2b_catalog_items (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  catalog_id uuid not null,
  variant_id uuid not null,
  created_at timestamptz not null default now()
);

create table b2b_payments (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table b2b_price_lists (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  name text not null,
  currency text not null default 'USD',
  is_default boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);

create table b2b_price_list_items (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  price_list_id uuid not null,
  variant_id uuid not null,
  unit_price numeric not null,
  moq integer not null default 1,
  pack_size integer not null default 1,
  tier_breaks jsonb not null default '[]',
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  constraint b2b_price_list_items_price_list_id_variant_id_key unique (price_list_id, variant_id)
);

create table b2b_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  direct_checkout_enabled boolean not null default true,
  default_checkout_policy text not null default 'terms' check (default_checkout_policy in ('terms', 'pay_now', 'upfront_then_terms')),
  default_upfront_orders_required integer not null default 3,
  allow_retail_fallback boolean not null default false,
  require_order_signing boolean not null default true,
  updated_at timestamptz not null default now(),
  constraint b2b_settings_store_id_environment_key unique (store_id, environment)
);

create table b2b_supplier_applications (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid,
  business_name text not null,
  applicant_name text,
  applicant_email text not null,
  country text,
  phone text,
  vendor_type text check (vendor_type in ('supplier', 'manufacturer', 'distributor', 'wholesaler')),
  status text not null default 'pending' check (status in ('pending', 'agency_review', 'pending_platform', 'approved', 'rejected', 'withdrawn')),
  business_details jsonb,
  kyb_dossier jsonb,
  kyb_requirements_version text,
  agency_recommendation text,
  rejection_reason text,
  agency_reviewed_at timestamptz,
  created_at timestamptz not null default now()
);

create table b2b_supplier_invites (
  id uuid primary key default gen_random_uuid(),
  applicant_email text not null,
  status text not null default 'pending' check (status in ('pending', 'accepted', 'expired', 'revoked')),
  expires_at timestamptz not null,
  sent_count integer not null default 1,
  last_sent_at timestamptz,
  created_at timestamptz not null default now()
);

create table sourcing_listings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table sourcing_rfqs (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  buyer_store_id uuid not null,
  listing_id uuid,
  quantity numeric not null,
  target_price numeric,
  message text,
  buyer_contact_email text,
  status text not null,
  created_at timestamptz not null default now()
);

create table sourcing_quotes (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  rfq_id uuid not null,
  quantity numeric not null,
  currency text not null,
  unit_price numeric not null,
  lead_time_days integer,
  status text not null,
  created_at timestamptz not null default now()
);

create table sourcing_escrows (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  buyer_store_id uuid not null,
  quote_id uuid,
  quantity numeric not null,
  currency text not null,
  gross_amount numeric not null,
  net_amount numeric not null,
  status text not null default 'pending_payment' check (status in ('pending_payment', 'held', 'released', 'refunded', 'partially_refunded', 'disputed', 'cancelled')),
  created_at timestamptz not null default now()
);

create table sourcing_suppliers (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  display_name text not null,
  legal_name text,
  country text,
  contact_email text,
  verification_tier text not null default 'unverified' check (verification_tier in ('unverified', 'verified_documents', 'verified_transacted', 'suspended')),
  transacted_order_count integer not null default 0,
  enlisted_by_operator boolean not null default false,
  stripe_connect_account_id text,
  kyb_documents jsonb,
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table b2b_buyer_accounts add constraint b2b_buyer_accounts_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_buyer_accounts add constraint b2b_buyer_accounts_customer_id_fkey foreign key (customer_id) references customers (id);
alter table b2b_buyer_accounts add constraint b2b_buyer_accounts_buyer_store_id_fkey foreign key (buyer_store_id) references stores (id) on delete cascade;
alter table b2b_business_units add constraint b2b_business_units_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_business_units add constraint b2b_business_units_buyer_account_id_fkey foreign key (buyer_account_id) references b2b_buyer_accounts (id);
alter table b2b_business_units add constraint b2b_business_units_parent_id_fkey foreign key (parent_id) references b2b_business_units (id);
alter table b2b_buyer_users add constraint b2b_buyer_users_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_buyer_users add constraint b2b_buyer_users_buyer_account_id_fkey foreign key (buyer_account_id) references b2b_buyer_accounts (id);
alter table b2b_buyer_users add constraint b2b_buyer_users_customer_id_fkey foreign key (customer_id) references customers (id);
alter table b2b_buyer_users add constraint b2b_buyer_users_business_unit_id_fkey foreign key (business_unit_id) references b2b_business_units (id) on delete set null;
alter table b2b_approvals add constraint b2b_approvals_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_approvals add constraint b2b_approvals_buyer_account_id_fkey foreign key (buyer_account_id) references b2b_buyer_accounts (id);
alter table b2b_approvals add constraint b2b_approvals_requested_by_fkey foreign key (requested_by) references b2b_buyer_users (id);
alter table b2b_approvals add constraint b2b_approvals_decided_by_fkey foreign key (decided_by) references b2b_buyer_users (id);
alter table b2b_credit_limit_changes add constraint b2b_credit_limit_changes_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_credit_limit_changes add constraint b2b_credit_limit_changes_buyer_account_id_fkey foreign key (buyer_account_id) references b2b_buyer_accounts (id);
alter table b2b_rfqs add constraint b2b_rfqs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_rfqs add constraint b2b_rfqs_buyer_account_id_fkey foreign key (buyer_account_id) references b2b_buyer_accounts (id);
alter table b2b_quotes add constraint b2b_quotes_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_quotes add constraint b2b_quotes_rfq_id_fkey foreign key (rfq_id) references b2b_rfqs (id);
alter table b2b_quotes add constraint b2b_quotes_buyer_account_id_fkey foreign key (buyer_account_id) references b2b_buyer_accounts (id);
alter table b2b_purchase_orders add constraint b2b_purchase_orders_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_purchase_orders add constraint b2b_purchase_orders_buyer_account_id_fkey foreign key (buyer_account_id) references b2b_buyer_accounts (id);
alter table b2b_purchase_orders add constraint b2b_purchase_orders_quote_id_fkey foreign key (quote_id) references b2b_quotes (id);
alter table b2b_fulfillments add constraint b2b_fulfillments_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_fulfillments add constraint b2b_fulfillments_purchase_order_id_fkey foreign key (purchase_order_id) references b2b_purchase_orders (id);
alter table b2b_invoices add constraint b2b_invoices_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_invoices add constraint b2b_invoices_buyer_account_id_fkey foreign key (buyer_account_id) references b2b_buyer_accounts (id);
alter table b2b_invoices add constraint b2b_invoices_purchase_order_id_fkey foreign key (purchase_order_id) references b2b_purchase_orders (id);
alter table b2b_invoices add constraint b2b_invoices_online_order_id_fkey foreign key (online_order_id) references online_orders (id);
alter table b2b_buyer_price_assignments add constraint b2b_buyer_price_assignments_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_catalogs add constraint b2b_catalogs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_catalog_assignments add constraint b2b_catalog_assignments_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_catalog_assignments add constraint b2b_catalog_assignments_catalog_id_fkey foreign key (catalog_id) references b2b_catalogs (id) on delete cascade;
alter table b2b_catalog_assignments add constraint b2b_catalog_assignments_buyer_account_id_fkey foreign key (buyer_account_id) references b2b_buyer_accounts (id) on delete cascade;
alter table b2b_catalog_assignments add constraint b2b_catalog_assignments_business_unit_id_fkey foreign key (business_unit_id) references b2b_business_units (id) on delete cascade;
alter table b2b_catalog_items add constraint b2b_catalog_items_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_catalog_items add constraint b2b_catalog_items_catalog_id_fkey foreign key (catalog_id) references b2b_catalogs (id) on delete cascade;
alter table b2b_catalog_items add constraint b2b_catalog_items_variant_id_fkey foreign key (variant_id) references product_variants (id);
alter table b2b_payments add constraint b2b_payments_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_price_lists add constraint b2b_price_lists_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_price_list_items add constraint b2b_price_list_items_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_price_list_items add constraint b2b_price_list_items_price_list_id_fkey foreign key (price_list_id) references b2b_price_lists (id);
alter table b2b_price_list_items add constraint b2b_price_list_items_variant_id_fkey foreign key (variant_id) references product_variants (id);
alter table b2b_settings add constraint b2b_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table b2b_supplier_applications add constraint b2b_supplier_applications_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table sourcing_listings add constraint sourcing_listings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table sourcing_rfqs add constraint sourcing_rfqs_buyer_store_id_fkey foreign key (buyer_store_id) references stores (id) on delete cascade;
alter table sourcing_quotes add constraint sourcing_quotes_rfq_id_fkey foreign key (rfq_id) references sourcing_rfqs (id);
alter table sourcing_escrows add constraint sourcing_escrows_buyer_store_id_fkey foreign key (buyer_store_id) references stores (id) on delete cascade;
alter table sourcing_escrows add constraint sourcing_escrows_quote_id_fkey foreign key (quote_id) references sourcing_quotes (id);

create index on b2b_buyer_accounts (store_id, created_at desc);
create index on b2b_buyer_accounts (customer_id);
create index on b2b_business_units (store_id, created_at desc);
create index on b2b_business_units (buyer_account_id);
create index on b2b_business_units (parent_id);
create index on b2b_buyer_users (store_id, created_at desc);
create index on b2b_buyer_users (customer_id);
create index on b2b_buyer_users (business_unit_id);
create index on b2b_approvals (store_id);
create index on b2b_approvals (buyer_account_id);
create index on b2b_approvals (requested_by);
create index on b2b_approvals (decided_by);
create index on b2b_credit_limit_changes (store_id);
create index on b2b_credit_limit_changes (buyer_account_id);
create index on b2b_rfqs (store_id, created_at desc);
create index on b2b_rfqs (buyer_account_id);
create index on b2b_quotes (store_id, created_at desc);
create index on b2b_quotes (rfq_id);
create index on b2b_quotes (buyer_account_id);
create index on b2b_purchase_orders (store_id, created_at desc);
create index on b2b_purchase_orders (buyer_account_id);
create index on b2b_purchase_orders (quote_id);
create index on b2b_fulfillments (store_id, created_at desc);
create index on b2b_fulfillments (purchase_order_id);
create index on b2b_invoices (store_id, created_at desc);
create index on b2b_invoices (buyer_account_id);
create index on b2b_invoices (purchase_order_id);
create index on b2b_invoices (online_order_id);
create index on b2b_catalogs (store_id, created_at desc);
create index on b2b_catalog_assignments (store_id, created_at desc);
create index on b2b_catalog_assignments (catalog_id);
create index on b2b_catalog_assignments (buyer_account_id);
create index on b2b_catalog_assignments (business_unit_id);
create index on b2b_catalog_items (store_id, created_at desc);
create index on b2b_catalog_items (catalog_id);
create index on b2b_catalog_items (variant_id);
create index on b2b_price_lists (store_id, created_at desc);
create index on b2b_price_list_items (store_id, created_at desc);
create index on b2b_price_list_items (variant_id);
create index on b2b_supplier_applications (agency_id);
create index on sourcing_quotes (rfq_id);
create index on sourcing_escrows (quote_id);
create unique index b2b_catalogs_one_default_per_store on b2b_catalogs (store_id, environment) where is_default;

-- == procedures ==
