create table sales (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  customer_id uuid,
  created_by uuid,
  processed_by_name text,
  user_store_role text,
  -- what was paid, and how
  total numeric not null,
  subtotal_before_tax numeric,
  tax_amount numeric,
  tax numeric,
  tax_source text,
  tax_breakdown jsonb,
  total_cogs numeric,
  payment_method text not null,
  payment_provider text,
  payment_reference text,
  paystack_channel text,
  change numeric default 0,
  -- what was taken off
  discount_total numeric,
  discount_breakdown jsonb,
  gift_card_amount numeric,
  automation_reward numeric,
  applied_promotions jsonb default '[]',
  applied_campaigns jsonb default '[]',
  applied_automation_rules jsonb default '[]',
  used_gift_cards jsonb,
  -- the way to the books
  accounting_status text not null default 'pending' check (accounting_status in ('pending', 'processing', 'complete', 'failed')),
  accounting_retry_count integer default 0,
  last_accounting_error text,
  last_retry_at timestamptz,
  accounting_completed_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint sales_store_id_id_key unique (store_id, id)
);
comment on column sales.applied_promotions is '{{ id: string; name: string; type: string }[]}';
comment on column sales.applied_campaigns is '{{ id: string; name: string; type: string }[]}';
comment on column sales.applied_automation_rules is '{{ id: string; name: string; reward: number }[]}';
comment on column sales.tax is 'Older sales carry their tax here instead of in tax_amount.';
-- Null where none was used.
comment on column sales.used_gift_cards is '{{ id: string; code: string; amount_used: number }[]}';

create table sale_items (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  sale_id uuid not null,
  inventory_id uuid,
  quantity numeric not null,
  quantity_returned numeric,
  price numeric not null,
  subtotal numeric not null,
  tracking_mode text default 'quantity',
  items jsonb,
  created_at timestamptz not null default now()
);
comment on column sale_items.inventory_id is 'The variant sold.';

create table printed_receipts_log (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  sale_id uuid not null,
  printer_name text,
  print_status text check (print_status in ('success', 'failed')),
  error_message text,
  printed_by uuid,
  is_reprint boolean default false,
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

create table payment_transaction_logs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  status text,
  error_message text,
  response_payload jsonb,
  created_at timestamptz not null default now()
);

-- == keys and row rules ==

alter table sales add constraint sales_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table sales add constraint sales_customer_id_fkey foreign key (customer_id) references customers (id);
alter table sales add constraint sales_created_by_fkey foreign key (created_by) references users (id);
alter table sale_items add constraint sale_items_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table sale_items add constraint sale_items_sale_id_fkey foreign key (store_id, sale_id) references sales (store_id, id);
alter table sale_items add constraint sale_items_inventory_id_fkey foreign key (store_id, inventory_id) references product_variants (store_id, id);
alter table printed_receipts_log add constraint printed_receipts_log_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table printed_receipts_log add constraint printed_receipts_log_sale_id_fkey foreign key (store_id, sale_id) references sales (store_id, id);
alter table pending_c2b_payments add constraint pending_c2b_payments_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table pending_c2b_payments add constraint pending_c2b_payments_sale_id_fkey foreign key (store_id, sale_id) references sales (store_id, id);
alter table payment_transaction_logs add constraint payment_transaction_logs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on sales (store_id, created_at desc);
create index on sales (customer_id);
create index on sales (store_id, accounting_status) where accounting_status <> 'complete';
create index on sale_items (sale_id);
create index on sale_items (inventory_id);
create index on printed_receipts_log (sale_id);
create index on pending_c2b_payments (store_id, confirmed_at desc);
create index on payment_transaction_logs (store_id, created_at desc);

select app.members('sales', '{view_sales,create_sales,view_returns,view_customers,view_reports,view_dashboard,view_accounting}', '{}', rights := 'update');
select app.settable('sales', 'accounting_status', 'accounting_retry_count', 'last_accounting_error', 'last_retry_at', 'accounting_completed_at', 'updated_at');
select app.members('sale_items', '{view_sales,create_sales,view_returns,view_customers,view_reports,view_dashboard,view_accounting}');
select app.members('printed_receipts_log', '{}', '{}', rights := 'insert', only_rows := 'coalesce(printed_by = (select app.user_id()), true)');
select app.members('pending_c2b_payments', '{create_sales,view_sales}', '{create_sales}', rights := 'insert',
  only_rows := $$status = 'pending' and confirmed_at is null and transaction_id is null and sale_id is null$$);
select app.members('payment_transaction_logs', '{create_sales,view_sales}');

-- == procedures ==
