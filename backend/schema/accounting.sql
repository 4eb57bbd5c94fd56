create table account_types (
  id text primary key,
  store_id uuid not null,
  name text not null,
  category text not null check (category in ('ASSET', 'LIABILITY', 'EQUITY', 'REVENUE', 'EXPENSE')),
  normal_balance text not null check (normal_balance in ('DEBIT', 'CREDIT')),
  description text,
  constraint account_types_store_id_id_key unique (store_id, id)
);

create table chart_of_accounts (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  account_code text not null,
  account_name text not null,
  account_type_id text not null,
  description text,
  is_active boolean not null default true,
  is_system_account boolean not null default false,
  balance numeric not null default 0,
  opening_balance numeric not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  parent_account_id uuid,
  constraint chart_of_accounts_store_id_account_code_key unique (store_id, account_code)
);

create table collection_items (
  id uuid primary key default gen_random_uuid(),
  collection_id uuid not null,
  store_id uuid not null,
  line_total numeric,
  sort_order integer default 0,
  created_at timestamptz not null default now(),
  is_product boolean not null,
  variant_id uuid,
  description text not null,
  sku text,
  quantity numeric not null,
  unit_price numeric not null,
  cost_price numeric not null default 0,
  tracking_mode text default 'quantity',
  image_url text
);

create table collection_payments (
  id uuid primary key default gen_random_uuid(),
  collection_id uuid not null,
  store_id uuid not null,
  amount numeric not null,
  payment_date date not null,
  payment_method text not null,
  transaction_reference text,
  notes text
);

create table collection_types (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  name text not null,
  deleted_at timestamptz,
  description text
);

create table collections (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  customer_id uuid,
  amount numeric not null,
  deleted_at timestamptz,
  collection_type_id uuid,
  reference_number text,
  amount_paid numeric not null default 0,
  balance numeric,
  status text not null default 'pending' check (status in ('pending', 'partial', 'paid', 'overdue', 'cancelled', 'written_off')),
  issue_date date,
  due_date date not null,
  description text,
  notes text,
  sale_id uuid,
  payment_method text,
  payment_reference text,
  invoice_pdf_url text,
  invoice_sent_at timestamptz,
  created_at timestamptz default now()
);

create table expense_categories (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  name text not null,
  budget numeric not null default 0,
  spent numeric not null default 0,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

create table expense_category_templates (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  business_type text not null,
  category_name text not null,
  default_budget numeric,
  is_essential boolean,
  sort_order integer,
  description text,
  account_code text
);

create table expenses (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  deleted_at timestamptz,
  category_id uuid,
  amount numeric not null,
  date date not null,
  description text,
  notes text,
  receipt text,
  payment_method text,
  status text not null default 'pending' check (status in ('pending', 'approved', 'paid')),
  approved_by text,
  expense_date date,
  created_at timestamptz
);

create table invoice_payment_settings (
  id uuid primary key,
  store_id uuid not null,
  method_name text not null,
  method_type text not null check (method_type in ('payment_link', 'card', 'bank_transfer', 'cash', 'check', 'crypto', 'custom')),
  instructions text not null,
  account_details jsonb not null,
  display_order integer not null,
  is_active boolean not null default true,
  show_qr_code boolean not null default false,
  qr_code_data text not null,
  icon_name text default 'CreditCard',
  color_hex text default '#6366f1'
);

create table invoice_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  prefix text,
  next_number integer,
  footer text,
  terms text,
  show_logo boolean default true,
  show_signature boolean default true,
  tax_rate numeric,
  decimal_places integer default 2,
  constraint invoice_settings_store_id_key unique (store_id)
);

create table journal_entries (
  id uuid primary key,
  store_id uuid not null,
  status text not null default 'POSTED' check (status in ('POSTED', 'DRAFT', 'REVERSED')),
  reference_type text not null,
  reference_id text,
  entry_date date not null,
  entry_number text not null,
  description text,
  total_debit numeric not null default 0,
  total_credit numeric not null default 0,
  created_by text,
  created_at timestamptz not null default now()
);

create table journal_entry_lines (
  id uuid primary key,
  journal_entry_id uuid not null,
  account_id uuid not null,
  description text,
  debit_amount numeric not null default 0,
  credit_amount numeric not null default 0,
  line_number integer not null
);

create table recurring_expense_instances (
  id uuid primary key default gen_random_uuid(),
  template_id uuid not null,
  store_id uuid not null,
  due_date date not null,
  amount numeric not null,
  status text not null default 'pending' check (status in ('pending', 'approved', 'created')),
  approved_by uuid,
  approved_at timestamptz,
  expense_id uuid
);

create table recurring_expense_templates (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  category_id uuid,
  name text not null,
  description text,
  amount numeric not null,
  frequency text not null check (frequency in ('daily', 'weekly', 'monthly', 'quarterly', 'yearly')),
  start_date date not null,
  end_date date,
  next_due_date date not null,
  payment_method text default 'Cash',
  approval_required boolean default false,
  auto_approve_threshold numeric default 0,
  notes text,
  is_active boolean not null default true,
  created_by uuid
);

-- == keys and row rules ==

alter table account_types add constraint account_types_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table chart_of_accounts add constraint chart_of_accounts_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table chart_of_accounts add constraint chart_of_accounts_store_id_account_type_id_fkey foreign key (store_id, account_type_id) references account_types (store_id, id);
alter table chart_of_accounts add constraint chart_of_accounts_account_type_id_fkey foreign key (account_type_id) references account_types (id);
alter table chart_of_accounts add constraint chart_of_accounts_parent_account_id_fkey foreign key (parent_account_id) references chart_of_accounts (id);
alter table collection_items add constraint collection_items_collection_id_fkey foreign key (collection_id) references collections (id);
alter table collection_items add constraint collection_items_variant_id_fkey foreign key (variant_id) references product_variants (id);
alter table collection_items add constraint collection_items_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on collection_items (store_id);
alter table collection_payments add constraint collection_payments_collection_id_fkey foreign key (collection_id) references collections (id);
alter table collection_payments add constraint collection_payments_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on collection_payments (store_id);
alter table collection_types add constraint collection_types_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on collection_types (store_id);
alter table collections add constraint collections_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table collections add constraint collections_customer_id_fkey foreign key (customer_id) references customers (id);
alter table collections add constraint collections_collection_type_id_fkey foreign key (collection_type_id) references collection_types (id);
alter table collections add constraint collections_sale_id_fkey foreign key (sale_id) references sales (id);
create index on collections (store_id);
alter table expense_categories add constraint expense_categories_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on expense_categories (store_id);
alter table expense_category_templates add constraint expense_category_templates_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on expense_category_templates (store_id);
alter table expenses add constraint expenses_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table expenses add constraint expenses_category_id_fkey foreign key (category_id) references expense_categories (id);
create index on expenses (store_id);
alter table invoice_payment_settings add constraint invoice_payment_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on invoice_payment_settings (store_id);
alter table invoice_settings add constraint invoice_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table journal_entries add constraint journal_entries_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on journal_entries (store_id);
alter table journal_entry_lines add constraint journal_entry_lines_journal_entry_id_fkey foreign key (journal_entry_id) references journal_entries (id);
alter table journal_entry_lines add constraint journal_entry_lines_account_id_fkey foreign key (account_id) references chart_of_accounts (id);
alter table recurring_expense_instances add constraint recurring_expense_instances_template_id_fkey foreign key (template_id) references recurring_expense_templates (id) on delete set null;
alter table recurring_expense_instances add constraint recurring_expense_instances_expense_id_fkey foreign key (expense_id) references expenses (id);
alter table recurring_expense_instances add constraint recurring_expense_instances_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on recurring_expense_instances (store_id);
alter table recurring_expense_templates add constraint recurring_expense_templates_category_id_fkey foreign key (category_id) references expense_categories (id);
alter table recurring_expense_templates add constraint recurring_expense_templates_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on recurring_expense_templates (store_id);

-- == procedures ==
