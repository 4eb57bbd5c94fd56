create table marketplace_commissions (
  id uuid primary key default gen_random_uuid(),
  merchant_store_id uuid,
  category_id uuid,
  tiers jsonb,
  priority integer not null default 100,
  is_active boolean not null default true,
  name text not null,
  description text,
  commission_type text not null check (commission_type in ('percentage', 'flat')),
  commission_value numeric not null default 0,
  created_at timestamptz not null default now()
);

create table marketplace_customers (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  user_id uuid not null,
  email text not null,
  full_name text not null,
  phone text,
  avatar_url text,
  verified_email boolean default false,
  last_login_at timestamptz,
  total_orders integer not null default 0,
  total_spent numeric not null default 0,
  lifetime_value numeric not null default 0,
  average_order_value numeric not null default 0,
  last_order_date timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  constraint marketplace_customers_user_id_key unique (user_id)
);

create table marketplace_customer_addresses (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  customer_id uuid not null,
  full_name text,
  phone text,
  address_line1 text,
  address_line2 text,
  city text,
  state_province text,
  postal_code text,
  country text default 'Kenya',
  label text,
  is_default boolean not null default false,
  is_billing boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);

create table marketplace_disputes (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  sourcing_escrow_id uuid,
  order_id uuid,
  reason text not null,
  description text,
  status text not null default 'open' check (status in ('open', 'under_review', 'awaiting_buyer', 'awaiting_seller', 'resolved', 'rejected', 'cancelled')),
  resolution text check (resolution in ('refund', 'store_credit', 'penalty', 'release_to_seller')),
  resolution_amount numeric,
  resolution_tax numeric,
  created_at timestamptz not null default now()
);

comment on column marketplace_disputes.resolution_tax is
  'How much of the amount given back was sales tax; unknown where it was decided before this was kept.';

create table marketplace_fulfillment_exceptions (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table marketplace_order_groups (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  group_number text not null,
  customer_name text,
  currency text,
  payment_status text,
  created_at timestamptz not null default now()
);

create table marketplace_order_splits (
  id uuid primary key default gen_random_uuid(),
  merchant_store_id uuid not null,
  order_group_id uuid,
  order_id uuid,
  gross_amount numeric not null,
  commission_amount numeric not null,
  net_amount numeric not null,
  status text not null,
  -- The merchant is owed net_amount - refunded_amount + commission_refunded, unless the status is 'cancelled'.
  refunded_amount numeric not null default 0,
  commission_refunded numeric not null default 0,
  -- What the merchant gave back itself, as store credit or in an exchange. No refund or cancellation takes it again.
  credited_amount numeric not null default 0,
  created_at timestamptz not null default now()
);

create table marketplace_payouts (
  id uuid primary key default gen_random_uuid(),
  merchant_store_id uuid not null,
  -- Settled: nothing is transferred for it, since it came out even or is part of the payout in settled_in.
  status text not null default 'pending' check (status in ('pending', 'paid', 'processing', 'failed', 'settled')),
  net_payout numeric not null,
  currency text not null default 'USD',
  period_start timestamptz not null,
  period_end timestamptz not null,
  paid_at timestamptz,
  gross_sales numeric not null default 0,
  commission_deducted numeric not null default 0,
  payout_method text,
  payout_reference text,
  notes text,
  -- The statement, whose amounts add up to net_payout. Payouts from before it was kept have none.
  lines jsonb not null default '[]',
  settled_in uuid,
  failure_reason text,
  created_at timestamptz not null default now()
);

create table marketplace_rejection_reasons (
  id uuid primary key default gen_random_uuid(),
  label text not null,
  sort_order integer not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table merchant_listing_reviews (
  id uuid primary key default gen_random_uuid(),
  merchant_store_id uuid not null,
  status text not null default 'pending',
  decision_reason text,
  auto_approved boolean,
  submitted_at timestamptz not null default now(),
  reviewed_at timestamptz
);

create table merchant_listing_items (
  review_id uuid not null,
  product_id uuid not null,
  status text default 'pending',
  reason text,
  primary key (review_id, product_id)
);

create table merchant_onboarding_templates (
  id uuid primary key default gen_random_uuid(),
  name text not null,
  fields jsonb not null default '[]',
  listing_required boolean not null default false,
  is_active boolean not null default true,
  description text,
  is_default boolean not null default false,
  listing_mode text not null default 'operator_approval' check (listing_mode in ('operator_approval', 'self_serve')),
  listing_auto_approve_threshold integer not null default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);
comment on column merchant_onboarding_templates.fields is '{{ key: string; label: string; type: ''text'' | ''number'' | ''email'' | ''select'' | ''checkbox'' | ''file_url''; required: boolean; help?: string; options?: string[] }[]}';

create table merchant_applications (
  id uuid primary key default gen_random_uuid(),
  applicant_user_id uuid,
  template_id uuid,
  selected_category_id uuid,
  reviewed_by uuid,
  applicant_email text not null,
  applicant_name text not null,
  business_name text not null,
  template_snapshot jsonb,
  field_values jsonb,
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected')),
  reviewed_at timestamptz,
  rejection_reason text,
  business_details jsonb,
  selected_category_name text,
  created_at timestamptz not null default now()
);
comment on column merchant_applications.template_snapshot is '{{ key: string; label: string; type: ''text'' | ''number'' | ''email'' | ''select'' | ''checkbox'' | ''file_url''; required: boolean; help?: string; options?: string[] }[]}';

create table merchant_template_scopes (
  id uuid primary key default gen_random_uuid(),
  template_id uuid not null,
  category_id uuid,
  scope text not null check (scope in ('all', 'selectable', 'category'))
);

-- == keys and policies ==

alter table marketplace_commissions add constraint marketplace_commissions_merchant_store_id_fkey foreign key (merchant_store_id) references stores (id) on delete cascade;
alter table marketplace_commissions add constraint marketplace_commissions_category_id_fkey foreign key (category_id) references categories (id);
alter table marketplace_customers add constraint marketplace_customers_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table marketplace_customer_addresses add constraint marketplace_customer_addresses_customer_id_fkey foreign key (customer_id) references marketplace_customers (id);
alter table marketplace_customer_addresses add constraint marketplace_customer_addresses_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table marketplace_disputes add constraint marketplace_disputes_sourcing_escrow_id_fkey foreign key (sourcing_escrow_id) references sourcing_escrows (id);
alter table marketplace_fulfillment_exceptions add constraint marketplace_fulfillment_exceptions_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table marketplace_order_splits add constraint marketplace_order_splits_merchant_store_id_fkey foreign key (merchant_store_id) references stores (id) on delete cascade;
alter table marketplace_order_splits add constraint marketplace_order_splits_order_group_id_fkey foreign key (order_group_id) references marketplace_order_groups (id);
alter table marketplace_payouts add constraint marketplace_payouts_merchant_store_id_fkey foreign key (merchant_store_id) references stores (id) on delete cascade;
alter table marketplace_payouts add foreign key (settled_in) references marketplace_payouts (id) on delete set null;
alter table merchant_listing_reviews add constraint merchant_listing_reviews_merchant_store_id_fkey foreign key (merchant_store_id) references stores (id) on delete cascade;
alter table merchant_listing_items add constraint merchant_listing_items_review_id_fkey foreign key (review_id) references merchant_listing_reviews (id);
alter table merchant_listing_items add constraint merchant_listing_items_product_id_fkey foreign key (product_id) references products (id);
alter table merchant_applications add constraint merchant_applications_applicant_user_id_fkey foreign key (applicant_user_id) references users (id);
alter table merchant_applications add constraint merchant_applications_template_id_fkey foreign key (template_id) references merchant_onboarding_templates (id) on delete set null;
alter table merchant_applications add constraint merchant_applications_selected_category_id_fkey foreign key (selected_category_id) references categories (id);
alter table merchant_applications add constraint merchant_applications_reviewed_by_fkey foreign key (reviewed_by) references users (id);
alter table merchant_template_scopes add constraint merchant_template_scopes_template_id_fkey foreign key (template_id) references merchant_onboarding_templates (id) on delete cascade;
alter table merchant_template_scopes add constraint merchant_template_scopes_category_id_fkey foreign key (category_id) references categories (id);

create index on marketplace_commissions (category_id);
create index on marketplace_customers (store_id, created_at desc);
create index on marketplace_customer_addresses (store_id, created_at desc);
create index on marketplace_customer_addresses (customer_id);
create index on marketplace_disputes (sourcing_escrow_id);
create index on marketplace_order_splits (order_group_id);
create index on merchant_listing_items (product_id);
create index on merchant_applications (template_id);
create index on merchant_applications (applicant_user_id, created_at desc);
create index on merchant_applications (selected_category_id);

select app.visitors('merchant_onboarding_templates', 'is_active');
select app.operators('merchant_onboarding_templates', 'merchant_admin', 'select, insert, update, delete');
select app.visitors('merchant_template_scopes');
select app.operators('merchant_template_scopes', 'merchant_admin', 'select, insert, delete');

-- Anyone may apply, and is told the new application's id; who else reads it decides about it.
alter table merchant_applications enable row level security;
grant insert on merchant_applications to anon, authenticated;
grant select (id, created_at) on merchant_applications to anon;
create policy "applicants insert" on merchant_applications for insert to anon, authenticated with check (
  status = 'pending' and reviewed_by is null and reviewed_at is null and rejection_reason is null and created_at = now()
  and (applicant_user_id is null or applicant_user_id = (select app.user_id())));
create policy "applicants learn the id" on merchant_applications for select to anon, authenticated using (created_at = now());
select app.operators('merchant_applications', 'merchant_admin');

/** The stores that shoppers find: active, selling online, and past the operator's approval and listing gate. */
create view app.selling_stores as
select * from stores
where is_active and not is_master_store and online_store_enabled
  and coalesce(marketplace_status, 'active') = 'active' and listing_status is distinct from 'pending';

/** A rejected product stays off sale until a later submission of it is approved. */
create view app.rejected_products as
select i.product_id from merchant_listing_items i join merchant_listing_reviews r on r.id = i.review_id
where i.status in ('approved', 'rejected')
group by i.product_id having (array_agg(i.status order by r.submitted_at desc))[1] = 'rejected';

/** What a store's Featured collection marks as featured: its first four products, as many as can be marked by hand. */
create view app.featured_picks as
select store_id, product_id, min(place) as place
from (
  select i.store_id, i.product_id, row_number() over (partition by i.store_id order by i.sort_order, c.created_at, c.id) as place
  from product_collections c
  join product_collection_items i on i.collection_id = c.id and i.sort_order < 4
  where c.collection_type = 'featured_collections' and c.is_active and c.show_on_homepage and c.deleted_at is null
    and c.rules ->> 'type' is distinct from 'auto') picks
where place <= 4 group by store_id, product_id;

/**
 * The one definition of what is on sale: a row for every variant. Its prices are those before pricing rules;
 * clients read it through the procedures of `storefront.sql`, which apply them.
 */
create view marketplace_products_view as
select p.id as product_id, v.id as variant_id, p.store_id, s.store_name, s.store_code, s.logo_url as store_logo,
  concat_ws(', ', nullif(s.city, ''), nullif(s.country, '')) as store_location, s.is_active as store_is_active,
  coalesce(nullif(p.online_name, ''), p.name) as product_name,
  trim(both '-' from regexp_replace(lower(coalesce(nullif(p.online_name, ''), p.name)), '[^a-z0-9]+', '-', 'g')) || '-' || left(v.id::text, 8) as product_slug,
  -- Whoever names a period accepts returns, though they may handle them outside the system.
  coalesce(s.settings -> 'returns_enabled' = 'true' or s.settings ->> 'returns_window_days' ~ '^[1-9]', false) as accepts_returns,
  nullif(substring(s.settings ->> 'returns_window_days' from '^(\d{1,5})(?:\.\d+)?$')::integer, 0) as returns_window_days,
  v.sku, p.online_description, p.description as product_description, p.brand as product_brand, coalesce(v.condition, 'new') as condition, p.tags,
  p.category_id, c.name as category_name, p.subcategory_id, v.name as variant_name, v.variant_attributes,
  coalesce(v.image, p.image) as variant_image, coalesce(v.is_default, false) as is_default_variant,
  price.list as online_price, p.online_sale_price, price.final as final_price, round((1 - price.final / price.list) * 100) as discount_percentage,
  coalesce(t.stock, 0) > 0 as in_stock, coalesce(t.stock, 0) as available_stock, coalesce(t.stock <= t.threshold, true) as low_stock_alert,
  t.last_restocked, (p.featured is true or f.place is not null) as featured,
  f.place::numeric as featured_order, coalesce(o.since, p.created_at) as online_created_at, p.seo_title, p.seo_description,
  null::numeric as distance_meters
from products p
join app.selling_stores s on s.id = p.store_id
join product_variants v on v.store_id = p.store_id and v.product_id = p.id and v.deleted_at is null and v.is_active
cross join lateral (select coalesce(nullif(p.online_price, 0), v.price) as list, app.online_price(v.price, p.online_price, p.online_sale_price) as final) price
left join inventory_tracking t on t.variant_id = v.id
left join categories c on c.store_id = p.store_id and c.id = p.category_id
-- Looked up for each product that is in a collection at all: all stores' picks are many.
left join lateral (
  select place from app.featured_picks
  where store_id = p.store_id and product_id = p.id and exists (
    select from product_collection_items i where i.store_id = p.store_id and i.product_id = p.id and i.sort_order < 4)
  offset 0) f on true
left join app.first_online o on o.product_id = p.id
where p.deleted_at is null and p.is_active and p.is_online_enabled and price.list > 0
  -- What a store has switched off isn't sold to shoppers.
  and c.active is not false
  -- Looked up for each product: there are few of one store's, and many of all stores'.
  and (select r.product_id from app.rejected_products r where r.product_id = p.id) is null;
select app.always('marketplace_products_view', 'accepts_returns', 'product_id', 'variant_id', 'store_id', 'store_name', 'store_code', 'product_name', 'product_slug', 'sku',
  'online_price', 'final_price', 'discount_percentage', 'in_stock', 'available_stock', 'featured', 'is_default_variant');

-- == procedures ==

select app.one_row_a_sender('merchant_applications');

/** The operator reads and searches the category's name. */
create function app.name_selected_category() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  new.selected_category_name := (select name from categories where id = new.selected_category_id);
  return new;
end $$;
create trigger name_selected_category before insert on merchant_applications for each row
  when (new.selected_category_id is not null) execute function app.name_selected_category();

/** The questions for someone who applies to sell: those they picked, else those for their category, else everybody's. */
create function resolve_onboarding_template(p_template_id uuid default null, p_category_id uuid default null)
returns setof merchant_onboarding_templates language sql stable set search_path = public as $$
  select t.* from merchant_onboarding_templates t
  cross join lateral (
    select coalesce(bool_or(s.scope = 'category' and s.category_id = p_category_id), false) as category,
      coalesce(bool_or(s.scope = 'all'), false) as everybody
    from merchant_template_scopes s where s.template_id = t.id
  ) meant
  where t.is_active and case when p_template_id is null then meant.category or meant.everybody or t.is_default else t.id = p_template_id end
  order by meant.category desc, t.is_default desc, t.created_at limit 1
$$;
select app.callable('resolve_onboarding_template');

