create table payment_transaction_logs (
  id uuid primary key,
  store_id uuid not null,
  status text,
  error_message text,
  response_payload jsonb,
  created_at timestamptz not null default now()
);

create table pending_c2b_payments (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  store_id uuid not null,
  amount numeric not null,
  phone_number text,
  reference_code text not null,
  transaction_id text,
  status text not null default 'pending' check (status in ('pending', 'confirmed')),
  expires_at timestamptz not null,
  confirmed_at timestamptz,
  sale_id uuid,
  created_at timestamptz not null default now()
);

create table printed_receipts_log (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  sale_id uuid not null,
  printer_name text,
  print_status text check (print_status in ('success', 'failed')),
  error_message text,
  printed_by uuid,
  is_reprint boolean default false,
  created_at timestamptz default now()
);

create table sale_items (
  id uuid primary key default gen_random_uuid(),
  sale_id uuid not null,
  created_at timestamptz not null default now(),
  store_id uuid not null,
  inventory_id uuid,
  quantity numeric not null,
  price numeric not null,
  subtotal numeric not null,
  tracking_mode text default 'quantity',
  items jsonb,
  quantity_returned numeric
);

create table sales (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  total numeric not null,
  payment_method text not null,
  tax_amount numeric,
  subtotal_before_tax numeric,
  gift_card_amount numeric,
  discount_total numeric,
  accounting_status text not null default 'pending' check (accounting_status in ('pending', 'processing', 'complete', 'failed')),
  accounting_retry_count integer default 0,
  last_accounting_error text,
  created_at timestamptz not null default now(),
  customer_id uuid,
  tax_source text,
  payment_provider text,
  change numeric default 0,
  discount_breakdown jsonb,
  applied_promotions jsonb default '[]',
  applied_campaigns jsonb default '[]',
  used_gift_cards jsonb default '[]',
  applied_automation_rules jsonb default '[]',
  created_by uuid,
  processed_by_name text,
  user_store_role text,
  last_retry_at timestamptz,
  accounting_completed_at timestamptz,
  updated_at timestamptz,
  tax numeric,
  tax_breakdown jsonb,
  total_cogs numeric,
  payment_reference text,
  paystack_channel text,
  automation_reward numeric
);

-- == keys and row rules ==

create index on payment_transaction_logs (store_id);
alter table pending_c2b_payments add constraint pending_c2b_payments_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table pending_c2b_payments add constraint pending_c2b_payments_sale_id_fkey foreign key (sale_id) references sales (id);
create index on pending_c2b_payments (store_id);
alter table printed_receipts_log add constraint printed_receipts_log_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table printed_receipts_log add constraint printed_receipts_log_sale_id_fkey foreign key (sale_id) references sales (id);
create index on printed_receipts_log (store_id);
alter table sale_items add constraint sale_items_sale_id_fkey foreign key (sale_id) references sales (id);
alter table sale_items add constraint sale_items_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table sale_items add constraint sale_items_inventory_id_fkey foreign key (inventory_id) references product_variants (id);
create index on sale_items (store_id);
alter table sales add constraint sales_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table sales add constraint sales_customer_id_fkey foreign key (customer_id) references customers (id);
create index on sales (store_id);

-- == procedures ==
