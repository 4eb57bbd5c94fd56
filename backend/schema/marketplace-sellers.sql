-- Admitting sellers: applications, listing reviews, wholesale conversions, and the oversight of their messages.

/** A seller whose listing has yet to pass, with its template's terms as they stood on approval. */
create table app.listing_gates (
  store_id uuid primary key,
  mode text not null,
  auto_approve_threshold integer not null
);

/** The sellers whose conversations the caller oversees; none for anyone but the support desk. */
create function app.moderated_stores() returns uuid[]
language plpgsql stable security definer set search_path = public as $$
begin
  if not app.is_operator('support_desk') or not exists (select from deployment_config
      where coalesce(feature_overrides -> 'storefront.marketplace_enabled' = 'true', mode = 'marketplace')) then
    return '{}';
  end if;
  return array(select id from stores
    where is_active and not is_master_store and coalesce(marketplace_status, 'active') = 'active');
end $$;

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
  created_at timestamptz not null default now(),
  -- Whose address the applicant came by.
  agency_id uuid
);
comment on column merchant_applications.template_snapshot is '{{ key: string; label: string; type: ''text'' | ''number'' | ''email'' | ''select'' | ''checkbox'' | ''file_url''; required: boolean; help?: string; options?: string[] }[]}';

create table merchant_template_scopes (
  id uuid primary key default gen_random_uuid(),
  template_id uuid not null,
  category_id uuid,
  scope text not null check (scope in ('all', 'selectable', 'category'))
);

-- == keys and policies ==

alter table app.listing_gates add foreign key (store_id) references stores (id) on delete cascade;
alter table merchant_applications add foreign key (agency_id) references agencies (id);
alter table merchant_listing_reviews add constraint merchant_listing_reviews_merchant_store_id_fkey foreign key (merchant_store_id) references stores (id) on delete cascade;
alter table merchant_listing_items add constraint merchant_listing_items_review_id_fkey foreign key (review_id) references merchant_listing_reviews (id);
alter table merchant_listing_items add constraint merchant_listing_items_product_id_fkey foreign key (product_id) references products (id);
alter table merchant_applications add constraint merchant_applications_applicant_user_id_fkey foreign key (applicant_user_id) references users (id);
alter table merchant_applications add constraint merchant_applications_template_id_fkey foreign key (template_id) references merchant_onboarding_templates (id) on delete set null;
alter table merchant_applications add constraint merchant_applications_selected_category_id_fkey foreign key (selected_category_id) references categories (id);
alter table merchant_applications add constraint merchant_applications_reviewed_by_fkey foreign key (reviewed_by) references users (id);
alter table merchant_template_scopes add constraint merchant_template_scopes_template_id_fkey foreign key (template_id) references merchant_onboarding_templates (id) on delete cascade;
alter table merchant_template_scopes add constraint merchant_template_scopes_category_id_fkey foreign key (category_id) references categories (id);

create index on merchant_listing_reviews (merchant_store_id, submitted_at desc);
create unique index on merchant_listing_reviews (merchant_store_id) where status = 'pending';
create index on merchant_listing_items (product_id);
create index on merchant_applications (template_id);
create index on merchant_applications (applicant_user_id, created_at desc);
create index on merchant_applications (selected_category_id);

alter table merchant_onboarding_templates add check (listing_auto_approve_threshold >= 0);
comment on column merchant_onboarding_templates.listing_mode is $${'operator_approval' | 'self_serve'}$$;

select app.operators('marketplace_rejection_reasons', 'merchant_admin', 'select, insert, update, delete');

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

-- == procedures ==

-- == applications ==

create function app.pending_application(application uuid) returns merchant_applications
language plpgsql set search_path = public as $$
declare
  filed_application merchant_applications;
begin
  perform app.require_operator('merchant_admin');
  select * into filed_application from merchant_applications where id = application for update;
  if not found then raise exception 'Application not found.' using errcode = 'P0002'; end if;
  if filed_application.status <> 'pending' then raise exception 'Application is already "%".', filed_application.status; end if;
  return filed_application;
end $$;

/** The caller's newest application; null if they have made none. */
create function own_merchant_application() returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('business_name', business_name, 'status', status, 'created_at', created_at,
    'rejection_reason', rejection_reason,
    -- The store that the approval opened.
    'store_id', (select id from stores where owner_id = applicant_user_id and marketplace_joined_at = reviewed_at))
  from merchant_applications where applicant_user_id = app.user_id() order by created_at desc, id limit 1
$$;
select app.callable('own_merchant_application');
comment on function own_merchant_application is $${{
  business_name: string; status: 'pending' | 'approved' | 'rejected'; created_at: string; rejection_reason: string | null
  store_id: string | null
} | null}$$;

/**
 * The stores that operators have closed whose owner, address or name is that of a pending application, as a seller or a
 * supplier, with the last reason given.
 */
create function list_closed_stores_of_applicants() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('merchant_admin');
  return (
    with applicants as (
      select id, applicant_user_id as person, lower(trim(applicant_email)) as email, lower(trim(business_name)) as business
      from merchant_applications where status = 'pending'
      union all
      select id, null, lower(trim(applicant_email)), lower(trim(business_name))
      from b2b_supplier_applications where status in ('pending', 'pending_platform')
    ), known_stores as (
      select a.id as application_id, s.id from applicants a join stores s on s.owner_id = a.person
      union select a.id, s.id from applicants a join users u on lower(u.email) = a.email join stores s on s.owner_id = u.id
      union select a.id, s.id from applicants a join stores s on lower(trim(s.email)) = a.email
      union select a.id, s.id from applicants a join stores s on lower(trim(s.store_name)) = a.business
    )
    select coalesce(jsonb_agg(jsonb_build_object('application_id', k.application_id, 'store_id', s.id,
      'store_name', s.store_name, 'owner_email', s.owner_email, 'is_closed', s.is_suspended,
      'reason', closure.reason, 'closed_at', closure.closed_at)
      order by s.is_suspended desc, closure.closed_at desc), '[]')
    from known_stores k join operator_merchants s on s.id = k.id, app.last_closure(s.id) closure
    where s.is_suspended or closure.closed_at is not null);
end $$;
select app.callable('list_closed_stores_of_applicants');
comment on function list_closed_stores_of_applicants is '{{
  application_id: string; store_id: string; store_name: string; owner_email: string | null; is_closed: boolean
  reason: string | null; closed_at: string | null
}[]}';

/** The marketplace status of a seller whose listing has yet to pass: none where operators admit nobody, so that they sell. */
create function app.waiting_status() returns text language sql stable set search_path = public as $$
  select case when app.marketplace_flag('merchants.approval_required') then 'pending_approval' end
$$;

/** Opens the applicant's store. A code that is taken gives way to its first letters and a number. */
create function provision_merchant_from_application(
  p_application_id uuid, p_store_code text, p_fulfillment_mode text default 'merchant'
) returns jsonb language plpgsql security definer set search_path = public as $$
declare
  application merchant_applications := app.pending_application(p_application_id);
  gate merchant_onboarding_templates;
  shop stores;
  code text;
  outcome jsonb;
begin
  if application.applicant_user_id is null then
    raise exception 'This application has no applicant account on file. The applicant must sign up and re-apply '
      'while logged in before it can be approved (older applications predate account-linked onboarding).';
  end if;
  if coalesce(p_store_code, '') !~ '^[A-Z0-9]{6}$' then
    raise exception 'A store code has 6 letters or digits.' using errcode = '22023';
  end if;
  -- Nobody gets past the review by answering no template, or one that was deleted: that which applies now takes its place.
  if application.template_id is null then
    application.template_id := (select id from resolve_onboarding_template(null, application.selected_category_id));
  end if;
  select * into gate from merchant_onboarding_templates
  where id = application.template_id and listing_required and app.waiting_status() is not null;
  select candidate into code
  from generate_series(0, 999) n,
    coalesce(left(p_store_code, 3) || to_char(nullif(n, 0), 'FM000'), p_store_code) candidate
  where not exists (select from stores where store_code = candidate) order by n limit 1;
  if code is null then raise exception 'There is no free store code for this name.'; end if;

  -- Checkout takes KES only, whatever the branding says: in another currency the store could sell nothing.
  insert into stores (store_name, store_code, owner_id, email, business_type, currency, online_store_enabled,
    fulfillment_mode, marketplace_status, listing_status, marketplace_joined_at, agency_id)
  values (application.business_name, code, application.applicant_user_id, application.applicant_email, 'retail', 'KES', true,
    case when p_fulfillment_mode = 'operator' then 'operator' else 'merchant' end,
    case when gate.id is null then 'active' else 'pending_approval' end,
    case when gate.id is null then 'not_required' end, now(),
    (select id from agencies where id = application.agency_id and status = 'active'))
  returning * into shop;
  insert into store_currencies (store_id, currency_code, is_default) values (shop.id, shop.currency, true);
  perform app.adopt_client_store(shop.id);
  perform app.provision_store(shop.id, 'retail');
  insert into app.listing_gates
  select shop.id, gate.listing_mode, gate.listing_auto_approve_threshold where gate.id is not null;

  update merchant_applications set status = 'approved', reviewed_by = app.user_id(), reviewed_at = now()
  where id = application.id;
  outcome := jsonb_build_object(
    'store_id', shop.id, 'marketplace_status', shop.marketplace_status, 'listing_status', shop.listing_status);
  perform app.audit_operator('PROVISION_MERCHANT', 'merchant_applications', application.id::text,
    outcome || jsonb_build_object('listing_required', gate.id is not null));
  perform app.notify_merchant(shop.id,
    case when gate.id is null then 'application_approved' else 'application_approved_listing_required' end,
    jsonb_build_object('fulfillment_mode', shop.fulfillment_mode));
  return outcome;
end $$;
select app.callable('provision_merchant_from_application');
comment on function provision_merchant_from_application is
  '{{ store_id: string; marketplace_status: string; listing_status: string | null }}';

/**
 * For stores that an invitation opened, of a supplier or an agency's client. Where operators admit the sellers, shoppers
 * find its goods once an operator has passed the listing. Everything else works at once.
 */
create function app.require_listing_review(store uuid) returns void language sql set search_path = public as $$
  insert into app.listing_gates select store, 'operator_approval', 0 where app.marketplace_flag('merchants.approval_required');
  update stores set marketplace_status = 'pending_approval', marketplace_joined_at = now()
  where id = store and exists (select from app.listing_gates where store_id = store);
$$;

create function reject_merchant_application(p_application_id uuid, p_reason text) returns void
language plpgsql security definer set search_path = public as $$
declare
  application merchant_applications := app.pending_application(p_application_id);
begin
  if coalesce(p_reason, '') !~ '\S' then raise exception 'A reason is required.' using errcode = '22023'; end if;
  update merchant_applications
  set status = 'rejected', reviewed_by = app.user_id(), reviewed_at = now(), rejection_reason = p_reason
  where id = application.id;
  perform app.audit_operator('REJECT_APPLICATION', 'merchant_applications', application.id::text,
    jsonb_build_object('reason', p_reason));
  perform app.queue_mail(jsonb_build_object(
    'to', application.applicant_email,
    'subject', format('Your application for %s was not approved', application.business_name),
    'text', array[format('Hello %s,', application.applicant_name),
      format('We reviewed your application for %s and could not approve it.', application.business_name),
      'Reason: ' || trim(p_reason), 'You can apply again.'],
    'button', jsonb_build_object('label', 'Apply again', 'url', '/marketplace/apply')));
end $$;
select app.callable('reject_merchant_application');

-- == onboarding templates ==

create function set_default_onboarding_template(p_template_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_operator('merchant_admin');
  -- Two operators take turns, so that one default is left.
  lock table merchant_onboarding_templates in share row exclusive mode;
  if not exists (select from merchant_onboarding_templates where id = p_template_id) then
    raise exception 'Template not found.' using errcode = 'P0002';
  end if;
  update merchant_onboarding_templates set is_default = (id = p_template_id) where is_default or id = p_template_id;
  perform app.audit_operator('SET_DEFAULT_ONBOARDING_TEMPLATE', 'merchant_onboarding_templates', p_template_id::text);
end $$;
select app.callable('set_default_onboarding_template');

/** The template, its scopes and the default mark together. The client names a new one's id, so a retry updates it. */
create function save_onboarding_template(p_template_id uuid, p_template jsonb, p_scopes jsonb) returns void
language plpgsql security definer set search_path = public as $$
declare
  new_values merchant_onboarding_templates := jsonb_populate_record(null::merchant_onboarding_templates, p_template);
  is_new boolean;
begin
  perform app.require_operator('merchant_admin');
  if coalesce(new_values.name, '') !~ '\S' then raise exception 'A template needs a name.' using errcode = '22023'; end if;
  lock table merchant_onboarding_templates in share row exclusive mode;
  insert into merchant_onboarding_templates (id, name) values (p_template_id, new_values.name) on conflict do nothing;
  is_new := found;
  update merchant_onboarding_templates set name = trim(new_values.name), description = new_values.description,
    fields = coalesce(new_values.fields, '[]'), listing_required = new_values.listing_required is true,
    listing_mode = coalesce(new_values.listing_mode, listing_mode),
    listing_auto_approve_threshold = coalesce(new_values.listing_auto_approve_threshold, listing_auto_approve_threshold),
    is_default = false, updated_at = now()
  where id = p_template_id;
  perform app.audit_operator(case when is_new then 'CREATE' else 'UPDATE' end || '_ONBOARDING_TEMPLATE',
    'merchant_onboarding_templates', p_template_id::text,
    case when is_new then jsonb_build_object('name', new_values.name) else p_template end);

  delete from merchant_template_scopes where template_id = p_template_id;
  insert into merchant_template_scopes (template_id, scope, category_id)
  select p_template_id, scope, case when scope = 'category' then category_id end
  from jsonb_to_recordset(p_scopes) template_scope (scope text, category_id uuid);
  perform app.audit_operator('SET_TEMPLATE_SCOPES', 'merchant_onboarding_templates', p_template_id::text,
    jsonb_build_object('scopes', p_scopes));
  if new_values.is_default then perform set_default_onboarding_template(p_template_id); end if;
end $$;
select app.callable('save_onboarding_template');

-- == listings ==

/** Lifting a suspension doesn't pass a listing. */
create function app.keep_listing_gate() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if exists (select from app.listing_gates where store_id = new.id) then
    new.marketplace_status := app.waiting_status();
  end if;
  return new;
end $$;
create trigger keep_listing_gate before update of marketplace_status on stores for each row
  when (new.marketplace_status = 'active' and old.marketplace_status is distinct from 'active')
  execute function app.keep_listing_gate();

/**
 * One approved product is enough to go live; a store that was suspended meanwhile stays so. One that is live already stays
 * live, whatever becomes of the products that it has mended.
 */
create function app.settle_listing(store uuid, has_passed boolean) returns void
language sql set search_path = public as $$
  delete from app.listing_gates where store_id = store and has_passed;
  update stores set listing_status = case when has_passed then 'approved' when listing_status <> 'pending' then listing_status end,
    marketplace_status = case when has_passed and marketplace_status = 'pending_approval' then 'active'
      else marketplace_status end
  where id = store;
$$;

/** Before a store is live it submits all that it has online, and afterwards the products that were rejected. */
create function submit_merchant_listing(p_store_id uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  shop stores;
  is_new boolean;
  listed_products uuid[];
  review uuid;
  passes boolean;
begin
  perform app.require_to(p_store_id, 'submit_listing');
  select * into shop from stores where id = p_store_id for no key update;
  is_new := shop.marketplace_status is not distinct from 'pending_approval';
  if coalesce(shop.marketplace_status, 'active') not in ('active', 'pending_approval') then
    raise exception 'This store is not waiting for a listing review.';
  elsif exists (select from merchant_listing_reviews where merchant_store_id = p_store_id and status = 'pending') then
    raise exception 'Your products are already under review.';
  elsif upper(shop.currency) is distinct from 'KES' then
    raise exception 'Shoppers pay in KES here. Make it the currency of your store under Settings, General, before you submit.';
  end if;
  listed_products := array(select id from products
    where store_id = p_store_id and deleted_at is null and is_active and is_online_enabled
      and (is_new or id in (select product_id from app.rejected_products)));
  if listed_products = '{}' then
    raise exception '%', case when is_new then 'Put at least one product online before you submit.'
      else 'None of the products that are online was rejected.' end;
  end if;

  -- What an operator has rejected, only an operator approves.
  passes := exists (select from app.listing_gates
      where store_id = p_store_id and (mode = 'self_serve' or cardinality(listed_products) <= auto_approve_threshold))
    and not exists (select from merchant_listing_items where product_id = any (listed_products) and status = 'rejected');
  insert into merchant_listing_reviews (merchant_store_id, status, auto_approved, reviewed_at)
  values (p_store_id, case when passes then 'approved' else 'pending' end, passes, case when passes then now() end)
  returning id into review;
  insert into merchant_listing_items (review_id, product_id, status)
  select review, unnest(listed_products), case when passes then 'approved' else 'pending' end;
  if passes then perform app.settle_listing(p_store_id, true);
  else update stores set listing_status = 'pending' where id = p_store_id and is_new;
  end if;
  return jsonb_build_object('review_id', review, 'item_count', cardinality(listed_products), 'auto_approved', passes);
end $$;
select app.callable('submit_merchant_listing');
comment on function submit_merchant_listing is '{{ review_id: string; item_count: number; auto_approved: boolean }}';

create function merchant_listing_status(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_to(p_store_id, 'submit_listing');
  return (
    select jsonb_build_object('marketplace_status', s.marketplace_status,
      'listing_status', coalesce(s.listing_status, 'not_required'),
      'has_address', s.allow_pickup is false or app.pickup_of(s) ->> 'address' is not null,
      'has_place', s.latitude is not null,
      'has_delivery_prices', exists (select from delivery_pricing_tiers where store_id = s.id and is_active)
        or exists (select from delivery_zones where store_id = s.id and is_active),
      'has_hours', exists (select from store_operating_hours where store_id = s.id and is_active),
      'rejected_items', (
        select coalesce(jsonb_agg(jsonb_build_object('product_id', p.id, 'name', p.name, 'reason', verdict.reason,
          'is_under_review', exists (select from merchant_listing_items where product_id = p.id and status = 'pending'))
          order by p.name), '[]')
        from products p
        cross join lateral (
          select i.reason from merchant_listing_items i join merchant_listing_reviews r on r.id = i.review_id
          where i.product_id = p.id and i.status = 'rejected' order by r.submitted_at desc limit 1) verdict
        where p.store_id = s.id and p.deleted_at is null and p.id in (select product_id from app.rejected_products)))
    from stores s where s.id = p_store_id);
end $$;
select app.callable('merchant_listing_status');
comment on function merchant_listing_status is '{{
  marketplace_status: string | null; listing_status: string
  has_address: boolean; has_place: boolean; has_delivery_prices: boolean; has_hours: boolean
  rejected_items: { product_id: string; name: string; reason: string | null; is_under_review: boolean }[]
}}';

create function list_pending_listing_reviews() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('merchant_admin');
  return (select coalesce(jsonb_agg(review order by submitted_at), '[]') from (
    select r.id, r.merchant_store_id, s.store_name, r.submitted_at,
      (select count(*) from merchant_listing_items where review_id = r.id) as item_count
    from merchant_listing_reviews r join stores s on s.id = r.merchant_store_id where r.status = 'pending') review);
end $$;
select app.callable('list_pending_listing_reviews');
comment on function list_pending_listing_reviews is
  '{{ id: string; merchant_store_id: string; store_name: string; submitted_at: string; item_count: number }[]}';

/** Null unless it is pending. An item comes with the decision of the product's previous review, if it had one. */
create function get_listing_review(p_review_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('merchant_admin');
  return (
    select jsonb_build_object('id', r.id, 'currency', m.currency, 'items', (
      select coalesce(jsonb_agg(item order by name, product_id), '[]') from (
        select p.id as product_id, coalesce(nullif(p.online_name, ''), p.name) as name, earlier.status, earlier.reason,
          coalesce((select url from product_media where product_id = p.id and variant_id is null and is_primary
            order by created_at desc limit 1), p.image) as primary_media_url,
          coalesce(nullif(p.online_price, 0),
            (select min(price) from product_variants where product_id = p.id and deleted_at is null)) as price
        from merchant_listing_items i join products p on p.id = i.product_id
        left join lateral (
          select e.status, e.reason from merchant_listing_items e join merchant_listing_reviews er on er.id = e.review_id
          where e.product_id = p.id and er.id <> r.id order by er.submitted_at desc limit 1) earlier on true
        where i.review_id = r.id) item))
    from merchant_listing_reviews r join app.merchant_stores m on m.id = r.merchant_store_id
    where r.id = p_review_id and r.status = 'pending');
end $$;
select app.callable('get_listing_review');
comment on function get_listing_review is '{{
  id: string; currency: string
  items: { product_id: string; name: string; primary_media_url: string | null; price: number | null; status: string | null; reason: string | null }[]
} | null}';

create function review_merchant_listing(
  p_review_id uuid, p_item_decisions jsonb default '[]', p_reject_all boolean default false,
  p_decision_reason text default null
) returns jsonb language plpgsql security definer set search_path = public as $$
declare
  review merchant_listing_reviews;
  why text := case when p_reject_all then nullif(trim(p_decision_reason), '') end;
  approved_count integer;
  rejected_count integer;
  outcome jsonb;
  notice text;
begin
  perform app.require_operator('merchant_admin');
  select * into review from merchant_listing_reviews where id = p_review_id and status = 'pending' for update;
  if not found then raise exception 'Review no longer available' using errcode = 'P0002'; end if;
  if p_reject_all then
    update merchant_listing_items set status = 'rejected', reason = why where review_id = p_review_id;
  else
    update merchant_listing_items i
    set status = d.status, reason = case when d.status = 'rejected' then nullif(trim(d.reason), '') end
    from jsonb_to_recordset(p_item_decisions) d (product_id uuid, status text, reason text)
    where i.review_id = p_review_id and i.product_id = d.product_id and d.status in ('approved', 'rejected');
  end if;
  if exists (select from merchant_listing_items where review_id = p_review_id and status = 'pending') then
    raise exception 'Approve or reject every product.' using errcode = '22023';
  elsif exists (select from merchant_listing_items
      where review_id = p_review_id and status = 'rejected' and reason is null) then
    raise exception 'A reason is required for every rejected product.' using errcode = '22023';
  end if;

  select count(*) filter (where status = 'approved'), count(*) filter (where status = 'rejected')
  into approved_count, rejected_count from merchant_listing_items where review_id = p_review_id;
  update merchant_listing_reviews set reviewed_at = now(), decision_reason = why,
    status = case when approved_count = 0 then 'rejected' when rejected_count = 0 then 'approved' else 'partially_approved' end
  where id = p_review_id returning * into review;
  perform app.settle_listing(review.merchant_store_id, approved_count > 0);

  outcome := jsonb_build_object('status', review.status, 'approved_count', approved_count, 'rejected_count', rejected_count);
  perform app.audit_operator('REVIEW_LISTING', 'merchant_listing_reviews', p_review_id::text,
    outcome || jsonb_build_object('reviewer_id', app.user_id()));
  notice := review.status;
  -- A store that sells already was only refused what it had mended.
  if notice = 'rejected' and exists (select from stores where id = review.merchant_store_id and listing_status = 'approved') then
    notice := 'partially_approved';
    why := null;
  end if;
  perform app.notify_merchant(review.merchant_store_id, 'listing_' || notice,
    jsonb_build_object('reason', why, 'rejected_items', (
      select coalesce(jsonb_agg(jsonb_build_object('name', p.name, 'reason', i.reason) order by p.name), '[]')
      from merchant_listing_items i join products p on p.id = i.product_id
      where i.review_id = p_review_id and i.status = 'rejected' and why is null)));
  return outcome;
end $$;
select app.callable('review_merchant_listing');
comment on function review_merchant_listing is '{{ status: string; approved_count: number; rejected_count: number }}';

-- == seller fields ==

-- As with an agency's fields, the definition without a store is the original, and every seller holds a copy.
create function app.add_seller_fields() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.copy_agency_fields(array(select id from custom_field_definitions
    where store_id is null and owner_scope = 'marketplace'), array[new.id]);
  return null;
end $$;
create trigger add_seller_fields after insert on stores for each row
  when (not new.is_master_store) execute function app.add_seller_fields();

create function list_seller_fields() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('catalog_admin');
  return (select coalesce(jsonb_agg(field order by lower(field_label), entity_type), '[]') from (
    select entity_type, field_name, field_label, field_type, is_required, is_public, count(store_id) as sellers
    from custom_field_definitions where owner_scope = 'marketplace' group by 1, 2, 3, 4, 5, 6) field);
end $$;
select app.callable('list_seller_fields');
comment on function list_seller_fields is $${{
  entity_type: 'products' | 'product_variants' | 'customers' | 'customer_addresses' | 'online_orders'
    | 'online_order_items' | 'suppliers' | 'supplier_orders' | 'expenses' | 'returns' | 'b2b_buyer_accounts' | 'sales'
  field_type: 'text' | 'textarea' | 'number' | 'boolean' | 'select' | 'multiselect' | 'date' | 'json'
    | 'dimensions' | 'weight'
  field_name: string; field_label: string; is_required: boolean; is_public: boolean; sellers: number
}[]}$$;

create function provision_seller_field(p_field jsonb) returns integer
language plpgsql security definer set search_path = public as $$
declare
  sellers integer;
begin
  perform app.require_operator('catalog_admin');
  if coalesce(p_field ->> 'field_name', '') !~ '^[a-z][a-z0-9_]{0,63}$' then
    raise exception 'Start the name with a letter, and use letters, numbers or spaces.' using errcode = '22023';
  elsif p_field ->> 'field_type' like '%select' and p_field #> '{field_options,0}' is null then
    raise exception 'Add at least one choice.' using errcode = '22023';
  end if;
  sellers := app.provision_agency_field(null, p_field);
  perform app.audit_operator('CREATE_SELLER_FIELD', 'custom_field_definitions', p_field ->> 'field_name', p_field);
  return sellers;
end $$;
select app.callable('provision_seller_field');

create function withdraw_seller_field(p_entity_type text, p_field_name text) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_operator('catalog_admin');
  perform app.audit_operator('DELETE_SELLER_FIELD', 'custom_field_definitions', p_field_name, jsonb_build_object(
    'entity_type', p_entity_type, 'field_label', (select field_label from custom_field_definitions
      where owner_scope = 'marketplace' and store_id is null and entity_type = p_entity_type and field_name = p_field_name)));
  perform app.withdraw_agency_field(null, p_entity_type, p_field_name);
end $$;
select app.callable('withdraw_seller_field');

-- == wholesale ==

create function brellix_b2b_conversion_queue(p_status text default null) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('agency_admin');
  return (select coalesce(jsonb_agg(request order by requested_at desc), '[]') from (
    select r.id as request_id, r.store_id, s.store_name, s.currency, a.name as agency_name, r.vendor_type, r.status,
      r.rationale, r.review_notes, r.requested_at, paid_sales.orders as paid_orders, paid_sales.revenue as gross_revenue,
      (select count(*) from products where store_id = s.id and deleted_at is null) as product_count,
      (select count(*) from customers
        where store_id = s.id and environment = 'production' and deleted_at is null) as customer_count,
      extract(day from now() - s.created_at) as store_age_days
    from agency_b2b_conversion_requests r
    join app.merchant_stores s on s.id = r.store_id
    left join agencies a on a.id = r.agency_id
    cross join lateral (
      select count(*) as orders, coalesce(sum(total), 0) as revenue from app.counted_sales(s.id, null, null, 'all')) paid_sales
    where r.environment = 'production' and r.status = coalesce(p_status, r.status)) request);
end $$;
select app.callable('brellix_b2b_conversion_queue');
comment on function brellix_b2b_conversion_queue is $${{
  request_id: string; store_id: string; store_name: string; currency: string; agency_name: string | null
  vendor_type: 'supplier' | 'manufacturer' | 'distributor' | 'wholesaler' | null; status: string
  rationale: string | null; review_notes: string | null; requested_at: string; paid_orders: number
  gross_revenue: number; product_count: number; customer_count: number; store_age_days: number
}[]}$$;

/** An agency answers a question with a new request. A store answers by mail, so its own request stays open. */
create function app.open_conversion(request uuid) returns agency_b2b_conversion_requests
language plpgsql set search_path = public as $$
declare
  conversion agency_b2b_conversion_requests;
begin
  perform app.require_operator('agency_admin');
  select * into conversion from agency_b2b_conversion_requests where id = request for update;
  if not found then raise exception 'Request not found.' using errcode = 'P0002'; end if;
  if not (conversion.status = 'pending' or conversion.status = 'needs_clarification' and conversion.agency_id is null) then
    raise exception 'This request is no longer pending.';
  end if;
  return conversion;
end $$;

/** Tells a store that asked for itself. An agency's client hears from the agency. */
create function app.tell_of_conversion(request agency_b2b_conversion_requests, decision text, note text) returns void
language plpgsql set search_path = public as $$
begin
  if request.agency_id is null then
    perform app.notify_merchant(request.store_id, 'wholesale_' || decision, jsonb_build_object('note', note));
  else
    perform app.prepare_applicant_notice('b2b_conversion', request.id, decision, note);
  end if;
end $$;

create function brellix_review_b2b_conversion(p_request_id uuid, p_decision text, p_notes text default null)
returns void language plpgsql security definer set search_path = public as $$
declare
  conversion agency_b2b_conversion_requests := app.open_conversion(p_request_id);
  notes text := nullif(trim(p_notes), '');
begin
  if p_decision = 'approved' then
    if conversion.vendor_type is null then raise exception 'vendor_type_required'; end if;
    update stores set b2b_enabled = true, vendor_type = conversion.vendor_type where id = conversion.store_id;
    perform app.audit_operator('ENABLE_B2B', 'stores', conversion.store_id::text,
      jsonb_build_object('vendor_type', conversion.vendor_type));
  elsif p_decision is distinct from 'rejected' then
    raise exception 'There is no such decision.' using errcode = '22023';
  end if;
  update agency_b2b_conversion_requests set status = p_decision, review_notes = notes where id = conversion.id;
  perform app.audit_operator('REVIEW_B2B_CONVERSION', 'agency_b2b_conversion_requests', conversion.id::text,
    jsonb_build_object('decision', p_decision, 'store_id', conversion.store_id, 'vendor_type', conversion.vendor_type,
      'notes', notes));
  perform app.tell_of_conversion(conversion, p_decision, notes);
end $$;
select app.callable('brellix_review_b2b_conversion');

create function brellix_request_conversion_clarification(p_request_id uuid, p_reason text) returns void
language plpgsql security definer set search_path = public as $$
declare
  conversion agency_b2b_conversion_requests := app.open_conversion(p_request_id);
begin
  if coalesce(p_reason, '') !~ '\S' then raise exception 'Say what you need.' using errcode = '22023'; end if;
  -- Asked already, and the response was lost.
  if conversion.status = 'needs_clarification' and conversion.clarification_reason = trim(p_reason) then return; end if;
  update agency_b2b_conversion_requests set status = 'needs_clarification', clarification_reason = trim(p_reason)
  where id = conversion.id;
  perform app.audit_operator('CLARIFY_B2B_CONVERSION', 'agency_b2b_conversion_requests', conversion.id::text,
    jsonb_build_object('reason', p_reason));
  perform app.tell_of_conversion(conversion, 'needs_clarification', p_reason);
end $$;
select app.callable('brellix_request_conversion_clarification');

/** Hands an application back to the agency that forwarded it. */
create function brellix_request_supplier_clarification(p_application_id uuid, p_reason text) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_operator('merchant_admin');
  if coalesce(p_reason, '') !~ '\S' then raise exception 'Say what you need.' using errcode = '22023'; end if;
  update b2b_supplier_applications set status = 'agency_review'
  where id = p_application_id and agency_id is not null and status in ('pending', 'pending_platform');
  if not found then raise exception 'Only a pending application from an agency can be sent back.'; end if;
  perform app.audit_operator('CLARIFY_SUPPLIER_APPLICATION', 'b2b_supplier_applications', p_application_id::text,
    jsonb_build_object('reason', p_reason));
  perform app.prepare_applicant_notice('supplier_application', p_application_id, 'needs_clarification', p_reason);
end $$;
select app.callable('brellix_request_supplier_clarification');

-- == moderation ==

/** The threads after a cursor, which holds the id too: several may share a time. Stores mark open ones in three ways. */
create function list_moderation_threads(
  p_limit integer, p_status text default null, p_priority text default null, p_unread boolean default false,
  p_before_at timestamptz default null, p_before_id uuid default null
) returns jsonb language plpgsql stable security definer set search_path = public as $$
declare
  sellers uuid[] := app.moderated_stores();
begin
  perform app.require_operator('support_desk');
  return (select coalesce(jsonb_agg(thread order by last_message_at desc, id desc), '[]') from (
    select t.id, s.store_name as merchant_store_name, t.customer_name, t.subject, t.status, t.priority,
      t.last_message_at, t.unread_count_store
    from ecommerce_message_threads t join stores s on s.id = t.store_id
    where t.store_id = any (sellers) and t.environment = 'production'
      and (p_status is null or t.status = p_status or p_status = 'open' and t.status in ('active', 'escalated'))
      and (p_priority is null or t.priority = p_priority) and (p_unread is not true or t.unread_count_store > 0)
      and (p_before_id is null or (t.last_message_at, t.id) < (p_before_at, p_before_id))
    order by t.last_message_at desc, t.id desc limit least(p_limit, 101)) thread);
end $$;
select app.callable('list_moderation_threads');
comment on function list_moderation_threads is '{{
  id: string; merchant_store_name: string; customer_name: string | null; subject: string | null; status: string
  priority: string | null; last_message_at: string; unread_count_store: number
}[]}';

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
  ) audience
  where t.is_active and case when p_template_id is null
    then audience.category or audience.everybody or t.is_default else t.id = p_template_id end
  order by audience.category desc, t.is_default desc, t.created_at limit 1
$$;
select app.callable('resolve_onboarding_template');
