-- The network's suppliers, and orders paid into escrow. Clients only read: the edge function `sourcing-escrow` writes.

create table sourcing_listings (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  supplier_id uuid not null,
  title text not null,
  description text,
  category text,
  currency text not null,
  unit_price numeric not null,
  moq integer not null default 1,
  lead_time_days integer,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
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
  checkout_session_id text,
  payment_intent_id text,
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
  tier_before_suspension text,
  transacted_order_count integer not null default 0,
  enlisted_by_operator boolean not null default false,
  stripe_connect_account_id text,
  kyb_documents jsonb,
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table sourcing_listings add foreign key (supplier_id) references sourcing_suppliers (id);
alter table sourcing_rfqs add foreign key (buyer_store_id) references stores (id) on delete cascade;
alter table sourcing_rfqs add foreign key (listing_id) references sourcing_listings (id);
alter table sourcing_quotes add foreign key (rfq_id) references sourcing_rfqs (id) on delete cascade;
alter table sourcing_escrows add foreign key (buyer_store_id) references stores (id) on delete cascade;
alter table sourcing_escrows add foreign key (quote_id) references sourcing_quotes (id);

create index on sourcing_rfqs (buyer_store_id, created_at desc);
create index on sourcing_quotes (rfq_id);
create index on sourcing_escrows (buyer_store_id, created_at desc);
create unique index on sourcing_escrows (quote_id);

select app.members('sourcing_rfqs', '{view_sourcing}', store => 'buyer_store_id');
select app.members('sourcing_escrows', '{view_sourcing}', store => 'buyer_store_id');
select app.members('sourcing_quotes', '{view_sourcing}',
  store => '(select r.buyer_store_id from sourcing_rfqs r where r.id = rfq_id)');
select app.operators('sourcing_suppliers', 'merchant_admin');

comment on column sourcing_suppliers.kyb_documents is '{Record<string, string>}';

-- == procedures ==

create view app.sourcing_offers as
select l.id, l.title, l.description, l.category, l.currency, l.unit_price, l.moq, l.lead_time_days,
  s.display_name as supplier_display_name, s.country as supplier_country, s.verification_tier as supplier_tier
from sourcing_listings l join sourcing_suppliers s on s.id = l.supplier_id
where l.is_active and l.environment = 'production' and s.verification_tier in ('verified_documents', 'verified_transacted');

create function sourcing_browse_listings(p_category text default null, p_limit integer default 100) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  if app.own_stores('{view_sourcing}') = '{}' then perform app.refuse('Your role does not allow sourcing.'); end if;
  return (select coalesce(jsonb_agg(offers), '[]') from (
    select * from app.sourcing_offers where p_category is null or category = p_category
    order by title limit least(p_limit, 10000)) offers);
end $$;
select app.callable('sourcing_browse_listings');
comment on function sourcing_browse_listings is '{{
  id: string; title: string; description: string | null; supplier_display_name: string; supplier_country: string | null
  supplier_tier: string | null; currency: string; unit_price: number; moq: number; lead_time_days: number | null
}[]}';

/** Suppliers have no page here, so requests, orders that are paid into escrow, and their cancellation reach them by mail. */
create function app.mail_supplier() returns trigger language plpgsql security definer set search_path = public as $$
declare
  is_order boolean := tg_table_name = 'sourcing_escrows';
begin
  perform app.queue_customer_message(new.buyer_store_id, jsonb_build_object('to', s.contact_email,
    'subject', case when not is_order then 'Request for a quote: ' when new.status = 'held' then 'Paid into escrow: '
      else 'Cancelled: ' end || l.title,
    'text', jsonb_build_array(format('Hello %s,', s.display_name),
      format(case when not is_order then 'We would like a quote for %s units.'
        when new.status = 'held' then 'Our payment for %s units is held until we approve their receipt.'
        else 'We have cancelled our order of %s units. Its payment is no longer held, so please don’t ship them.' end, new.quantity),
      case when not is_order then 'Target price per unit: ' || l.currency || ' ' || r.target_price end,
      case when not is_order then r.message end)))
  from sourcing_rfqs r join sourcing_listings l on l.id = r.listing_id join sourcing_suppliers s on s.id = l.supplier_id
  where r.id = case when is_order
    then (select rfq_id from sourcing_quotes where id = (to_jsonb(new) ->> 'quote_id')::uuid) else new.id end;
  return null;
end $$;
create trigger mail_supplier after insert on sourcing_rfqs for each row execute function app.mail_supplier();
create trigger mail_supplier after update of status on sourcing_escrows for each row
  when ((old.status, new.status) in (('pending_payment', 'held'), ('held', 'cancelled'))) execute function app.mail_supplier();

create function app.count_supplier_order() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update sourcing_suppliers set transacted_order_count = transacted_order_count + 1 where id = (
    select l.supplier_id from sourcing_quotes q join sourcing_rfqs r on r.id = q.rfq_id
    join sourcing_listings l on l.id = r.listing_id where q.id = new.quote_id);
  return null;
end $$;
create trigger count_supplier_order after update of status on sourcing_escrows for each row
  when (new.status = 'released' and old.status <> 'released') execute function app.count_supplier_order();

/** Approval makes a supplier trusted once it has completed an order. Reinstating restores the earlier tier. */
create function sourcing_review_supplier(p_supplier_id uuid, p_decision text, p_notes text default null)
returns sourcing_suppliers language plpgsql security definer set search_path = public as $$
declare
  supplier sourcing_suppliers;
begin
  perform app.require_operator('merchant_admin');
  select * into supplier from sourcing_suppliers where id = p_supplier_id for update;
  if not found then raise exception 'Supplier not found' using errcode = 'P0002'; end if;
  if (p_decision = 'reinstate') <> (supplier.verification_tier = 'suspended') then
    raise exception 'This supplier is %.', case p_decision when 'reinstate' then 'not suspended' else 'suspended' end;
  end if;
  update sourcing_suppliers set tier_before_suspension = case p_decision when 'suspend' then verification_tier end,
    verification_tier = case p_decision
      when 'approve' then case when transacted_order_count > 0 or verification_tier = 'verified_transacted'
        then 'verified_transacted' else 'verified_documents' end
      when 'reject' then 'unverified' when 'suspend' then 'suspended'
      when 'reinstate' then coalesce(tier_before_suspension, 'unverified') end
  where id = supplier.id returning * into supplier;
  perform app.audit_operator('SOURCING_REVIEW_SUPPLIER', 'sourcing_suppliers', supplier.id::text,
    jsonb_build_object('decision', p_decision, 'notes', p_notes));
  return supplier;
end $$;
select app.callable('sourcing_review_supplier');
