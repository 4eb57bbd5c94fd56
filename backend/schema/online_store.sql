create table ecommerce_inquiries (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  customer_id uuid,
  customer_name text,
  customer_email text,
  customer_phone text,
  subject text,
  message text,
  inquiry_type text,
  store_id uuid not null default app.shop(),
  status text,
  product_id uuid,
  order_id uuid,
  priority text,
  attachments jsonb,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

create table ecommerce_notifications (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  recipient_type text not null,
  recipient_id uuid not null,
  store_id uuid not null default app.shop(),
  title text,
  message text,
  channels text[] default '{in_app}',
  is_read boolean default false,
  read_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

create table online_orders (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  marketplace_order_group_id uuid,
  customer_id uuid,
  order_number text not null,
  total_amount numeric not null,
  payment_status text default 'pending' check (payment_status in ('pending', 'paid', 'failed', 'refunded', 'partially_refunded')),
  paid_at timestamptz,
  accounting_status text default 'pending' check (accounting_status in ('pending', 'processing', 'complete', 'failed')),
  accounting_retry_count integer not null default 0,
  last_accounting_error text,
  order_status text default 'pending' check (order_status in ('pending', 'confirmed', 'processing', 'shipped', 'delivered', 'cancelled')),
  customer_name text,
  customer_email text,
  customer_phone text,
  payment_method text,
  tracking_number text,
  carrier text,
  subtotal numeric,
  discount_amount numeric default 0,
  shipping_amount numeric default 0,
  -- Part of shipping_amount.
  small_order_fee numeric,
  fulfillment_method text check (fulfillment_method in ('delivery', 'pickup')),
  tax_amount numeric default 0,
  notes text,
  shipping_address jsonb,
  billing_address jsonb,
  attribution jsonb,
  tax_source text,
  last_retry_at timestamptz,
  accounting_completed_at timestamptz,
  order_date timestamptz,
  payment_reference text,
  estimated_delivery text,
  -- Whether the order's goods are out of stock, and which coded units: see app.set_order_stock.
  stock_taken boolean not null default false,
  stock_unit_ids uuid[] not null default '{}',
  shipped_at timestamptz,
  delivered_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  unique (store_id, id),
  constraint online_orders_order_number_key unique (order_number)
);

create table ecommerce_message_threads (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  customer_id uuid,
  product_id uuid,
  order_id uuid,
  store_name text,
  store_avatar text,
  customer_name text,
  customer_email text,
  customer_phone text,
  thread_type text default 'general' check (thread_type in ('order_inquiry', 'product_inquiry', 'support', 'complaint', 'delivery', 'return', 'refund', 'technical', 'general')),
  subject text,
  status text not null default 'active' check (status in ('active', 'pending', 'escalated', 'resolved', 'closed', 'open')),
  priority text default 'normal' check (priority in ('urgent', 'high', 'normal', 'low')),
  last_message_at timestamptz not null default now(),
  last_message_by text,
  unread_count_customer integer not null default 0,
  unread_count_store integer not null default 0,
  is_archived boolean not null default false,
  archived_at timestamptz,
  is_muted boolean not null default false,
  muted_at timestamptz,
  is_pinned boolean not null default false,
  pinned_at timestamptz,
  first_response_time_minutes numeric,
  customer_satisfaction numeric,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  unique (store_id, id)
);

create table ecommerce_message_feedback (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  thread_id uuid not null,
  rating integer not null
);

create table ecommerce_messages (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  thread_id uuid not null,
  message_content text not null,
  message_type text,
  sender_type text not null check (sender_type in ('customer', 'store')),
  sender_id uuid,
  sender_name text,
  attachments jsonb,
  metadata jsonb,
  message_status text default 'sent' check (message_status in ('sent', 'delivered', 'read')),
  read_at timestamptz,
  is_edited boolean not null default false,
  edited_at timestamptz,
  is_deleted boolean not null default false,
  is_automated boolean default false,
  is_internal_note boolean default false,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);

create table online_order_items (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  order_id uuid not null,
  variant_id uuid,
  product_id uuid,
  quantity numeric not null,
  product_name text not null,
  product_sku text,
  unit_price numeric not null,
  total_price numeric not null,
  category_name text,
  product_options jsonb,
  -- The rule that set the price.
  pricing_rule_id uuid,
  created_at timestamptz not null default now()
);

create table order_status_note_presets (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  category_id uuid,
  subcategory_id uuid,
  to_status text not null check (to_status in ('confirmed', 'processing', 'shipped', 'delivered', 'cancelled')),
  name text not null,
  body text not null,
  enabled boolean default true,
  send_message boolean default true,
  is_system_template boolean default false,
  updated_at timestamptz
);

create table order_status_notes (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  order_id uuid not null,
  preset_id uuid,
  thread_id uuid,
  from_status text,
  to_status text,
  body text not null,
  is_customer_visible boolean default true,
  created_by uuid,
  messaged_at timestamptz,
  created_at timestamptz not null default now()
);

create table product_reviews (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  product_id uuid,
  -- The order that a shopper reviewed, once.
  order_id uuid unique,
  rating integer not null,
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected')),
  rejection_reason text,
  customer_name text,
  title text,
  body text,
  verified_purchase boolean default false,
  media_urls text[],
  helpful_count integer default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

create table stock_reservations (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  variant_id uuid not null,
  customer_id uuid,
  quantity integer not null,
  session_id text,
  expires_at timestamptz not null,
  status text not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

-- == keys and policies ==

alter table online_orders add constraint online_orders_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table online_orders add constraint online_orders_marketplace_order_group_id_fkey foreign key (marketplace_order_group_id) references marketplace_order_groups (id);
alter table ecommerce_message_threads add constraint ecommerce_message_threads_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table ecommerce_message_threads add constraint ecommerce_message_threads_product_id_fkey foreign key (store_id, product_id) references products (store_id, id);
alter table ecommerce_message_threads add constraint ecommerce_message_threads_order_id_fkey foreign key (store_id, order_id) references online_orders (store_id, id);
alter table ecommerce_message_feedback add constraint ecommerce_message_feedback_thread_id_fkey foreign key (thread_id) references ecommerce_message_threads (id) on delete cascade;
alter table ecommerce_messages add constraint ecommerce_messages_thread_id_fkey foreign key (store_id, thread_id) references ecommerce_message_threads (store_id, id) on delete cascade;
alter table ecommerce_messages add constraint ecommerce_messages_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table online_order_items add constraint online_order_items_order_id_fkey foreign key (store_id, order_id) references online_orders (store_id, id) on delete cascade;
alter table online_order_items add constraint online_order_items_product_id_fkey foreign key (store_id, product_id) references products (store_id, id);
alter table online_order_items add constraint online_order_items_variant_id_fkey foreign key (store_id, variant_id) references product_variants (store_id, id);
alter table online_order_items add constraint online_order_items_pricing_rule_id_fkey foreign key (store_id, pricing_rule_id) references pricing_rules (store_id, id);
alter table online_order_items add constraint online_order_items_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table order_status_note_presets add constraint order_status_note_presets_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table order_status_note_presets add constraint order_status_note_presets_category_id_fkey foreign key (store_id, category_id) references categories (store_id, id);
alter table order_status_note_presets add constraint order_status_note_presets_subcategory_id_fkey foreign key (store_id, subcategory_id) references subcategories (store_id, id);
alter table order_status_notes add constraint order_status_notes_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table order_status_notes add constraint order_status_notes_order_id_fkey foreign key (order_id) references online_orders (id);
alter table order_status_notes add constraint order_status_notes_preset_id_fkey foreign key (preset_id) references order_status_note_presets (id) on delete set null;
alter table order_status_notes add constraint order_status_notes_thread_id_fkey foreign key (thread_id) references ecommerce_message_threads (id);
alter table product_reviews add constraint product_reviews_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table product_reviews add constraint product_reviews_order_id_fkey foreign key (order_id) references online_orders (id) on delete set null;
alter table product_reviews add constraint product_reviews_product_id_fkey foreign key (product_id) references products (id);
alter table stock_reservations add constraint stock_reservations_variant_id_fkey foreign key (variant_id) references product_variants (id);
alter table stock_reservations add constraint stock_reservations_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on online_orders (store_id, created_at desc);
create index on online_orders (customer_id);
create index on online_orders (marketplace_order_group_id);
create index on ecommerce_message_threads (store_id, created_at desc);
create index on ecommerce_message_threads (customer_id);
create index on ecommerce_message_threads (product_id);
create index on ecommerce_message_threads (order_id);
create index on ecommerce_message_feedback (thread_id);
create index on ecommerce_messages (store_id, created_at desc);
create index on ecommerce_messages (thread_id);
create index on online_order_items (store_id, created_at desc);
create index on online_order_items (order_id);
create index on online_order_items (product_id);
create index on online_order_items (variant_id);
create index on online_order_items (pricing_rule_id);
create index on order_status_note_presets (store_id);
create index on order_status_note_presets (category_id);
create index on order_status_note_presets (subcategory_id);
create index on order_status_notes (store_id, created_at desc);
create index on order_status_notes (order_id);
create index on order_status_notes (preset_id);
create index on order_status_notes (thread_id);
create index on product_reviews (store_id, created_at desc);
create index on product_reviews (product_id);
create index on stock_reservations (store_id, created_at desc);
create index on stock_reservations (variant_id);
create index on stock_reservations (customer_id);
create index on stock_reservations (session_id);
create index on online_orders (store_id, accounting_status) where accounting_status <> 'complete';

select app.members('online_orders', '{view_ecommerce,view_sales,view_customers,view_reports,view_dashboard,view_accounting}',
  app.posting_permissions('ONLINE_ORDER'), rights := 'update');
select app.settable('online_orders', 'accounting_status', 'accounting_retry_count', 'last_accounting_error', 'last_retry_at', 'accounting_completed_at', 'updated_at');
select app.members('online_order_items', '{view_ecommerce,view_sales,view_customers,view_reports,view_dashboard,view_accounting}');

/**
 * Whether an order counts as paid. It still does once part of its money went back, but "partially refunded" can also be
 * set by hand for an order that nobody paid. Without settings of its own, so that the planner can inline it.
 */
create function app.is_paid(payment_status text, paid_at timestamptz) returns boolean language sql immutable as $$
  select payment_status = 'paid' or payment_status = 'partially_refunded' and paid_at is not null
$$;

create view online_product_sales_summary with (security_invoker = true) as
select i.store_id, i.product_id, sum(i.quantity) as total_quantity_sold, sum(i.total_price) as total_revenue
from online_order_items i join online_orders o on o.id = i.order_id
where i.product_id is not null and o.environment = 'production' and app.is_paid(o.payment_status, o.paid_at)
  and o.order_status <> 'cancelled'
group by i.store_id, i.product_id;
grant select on online_product_sales_summary to authenticated, service_role;
select app.always('online_product_sales_summary', 'store_id', 'product_id', 'total_quantity_sold', 'total_revenue');
select app.view_key('online_product_sales_summary', 'product_id', 'products');

create view product_reviews_summary with (security_invoker = true) as
select store_id, environment, product_id, round(avg(rating), 2) as average_rating, count(*)::integer as total_reviews
from product_reviews where status = 'approved' and product_id is not null
group by store_id, environment, product_id;
select app.always('product_reviews_summary', 'store_id', 'environment', 'product_id', 'average_rating', 'total_reviews');

-- == procedures ==
