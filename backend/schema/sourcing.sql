-- The network's suppliers, and orders paid into escrow. Clients only read: the edge function `sourcing-escrow` writes.
--
-- Where the money of an order is, and who moves it on:
--
--   pending_payment -- the buyer pays --> held -- the buyer approves receipt --> released
--   with the buyer                        with the platform                      with the supplier
--         |     ^                          |  |  |
--         |     `- an old card hold lapses-'  |  `- the buyer reports a problem --> disputed
--         |                                   |                                     with the platform
--         |                                   v                                       |
--         `--- the buyer cancels -------> cancelled                                   | an operator decides
--                                         back with the buyer                         v
--                                                      released, refunded or partially_refunded
--
-- Each arrow away from paid money is a decision, and is taken in two steps. app.decide_escrow records it, and only the
-- first one counts, whichever window or person it comes from. Then the money is moved (escrow-money.ts), again and again
-- until the payment processor confirms it, and only then app.close_escrow moves the order on. Where the processor refuses
-- before any money has moved, the decision is withdrawn, and the order can be decided anew.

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
  listing_title text,
  supplier_name text,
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
  payment_opened_at timestamptz,
  payment_intent_id text,
  decision text check (decision in ('released', 'refunded', 'partially_refunded', 'cancelled')),
  refund_amount numeric,
  decided_at timestamptz,
  decided_by uuid,
  moving_until timestamptz,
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

comment on column sourcing_rfqs.listing_title is 'As the listing was called when the request was made; so is its supplier.';
comment on column sourcing_escrows.decision is 'The status that the order takes once its money has been moved.';
comment on column sourcing_escrows.refund_amount is 'How much of the payment the decision gives back to the buyer.';
comment on column sourcing_escrows.moving_until is 'Until then one process moves the money, and no other.';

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
select app.hide('sourcing_escrows', 'decided_by', 'moving_until');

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

create function app.name_sourcing_request() returns trigger language plpgsql security definer set search_path = public as $$
begin
  select l.title, s.display_name into new.listing_title, new.supplier_name
  from sourcing_listings l join sourcing_suppliers s on s.id = l.supplier_id where l.id = new.listing_id;
  return new;
end $$;
create trigger name_request before insert on sourcing_rfqs for each row execute function app.name_sourcing_request();

/** Suppliers have no page here, so requests reach them by mail. */
create function app.mail_sourcing_request() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.queue_customer_message(new.buyer_store_id, jsonb_build_object('to', s.contact_email,
    'subject', 'Request for a quote: ' || l.title,
    'text', jsonb_build_array(format('Hello %s,', s.display_name),
      format('We would like a quote for %s units.', new.quantity),
      'Target price per unit: ' || l.currency || ' ' || new.target_price, new.message)))
  from sourcing_listings l join sourcing_suppliers s on s.id = l.supplier_id where l.id = new.listing_id;
  return null;
end $$;
create trigger mail_supplier after insert on sourcing_rfqs for each row execute function app.mail_sourcing_request();

-- == orders paid into escrow ==

/**
 * Records who gets the money of an order, which then is moved by the caller, or a minute later by a job. False where
 * the order has moved on, or another decision stands.
 */
create function app.decide_escrow(escrow uuid, expected text, outcome text, refund numeric, person uuid) returns boolean
language plpgsql set search_path = public as $$
declare
  buyer uuid;
begin
  update sourcing_escrows set decision = outcome, refund_amount = refund, decided_at = clock_timestamp(),
    decided_by = person, moving_until = null
  where id = escrow and status = expected and decision is null returning buyer_store_id into buyer;
  if not found then return false; end if;
  perform app.enqueue('wholesale.check-hold', jsonb_build_object('storeId', buyer, 'escrowId', escrow),
    app.now() + interval '1 minute', escrow::text, buyer);
  return true;
end $$;

/** The processor has confirmed that the money is where the decision sends it. */
create function app.close_escrow(escrow uuid) returns void language plpgsql set search_path = public as $$
declare
  closed sourcing_escrows;
  dispute marketplace_disputes;
begin
  update sourcing_escrows set status = decision, moving_until = null
  where id = escrow and decision <> status returning * into closed;
  if not found then return; end if;
  update marketplace_disputes set status = 'resolved',
    resolution = case closed.decision when 'released' then 'release_to_seller' else 'refund' end,
    resolution_amount = nullif(closed.refund_amount, 0)
  where sourcing_escrow_id = escrow and status not in ('resolved', 'rejected', 'cancelled') returning * into dispute;
  insert into super_admin_audit (actor_user_id, actor_email_at_time, action, target_table, target_id, payload)
  select id, email, 'DISPUTE_ADJUDICATE', 'marketplace_disputes', dispute.id,
    jsonb_build_object('remedy', dispute.resolution, 'amount', dispute.resolution_amount)
  from users where id = closed.decided_by and dispute.id is not null;
end $$;

/**
 * Buyer and supplier hear of each step of an order's money, which may come long after somebody pressed a button, and
 * operators of disputes. It is the platform that writes, since neither side should depend on the other's mail.
 */
create function app.mail_escrow_step() returns trigger language plpgsql security definer set search_path = public as $$
declare
  step text := case
    when tg_op = 'INSERT' then 'accepted'
    when new.status <> old.status then case new.status when 'pending_payment' then 'lapsed' else new.status end
    when new.decision is null and old.decision is not null then 'refused' end;
  paid text := new.currency || ' ' || to_char(new.gross_amount, 'FM999,999,999,990.00');
  refund text := new.currency || ' ' || to_char(new.refund_amount, 'FM999,999,999,990.00');
  rest text := new.currency || ' ' || to_char(new.gross_amount - new.refund_amount, 'FM999,999,999,990.00');
  title text;
  buyer stores;
  supplier record;
  dispute marketplace_disputes;
  letter jsonb;
begin
  select r.listing_title, s.display_name, s.contact_email into supplier
  from sourcing_quotes q join sourcing_rfqs r on r.id = q.rfq_id
  left join sourcing_listings l on l.id = r.listing_id left join sourcing_suppliers s on s.id = l.supplier_id
  where q.id = new.quote_id;
  title := coalesce(supplier.listing_title, 'Sourcing order');
  select * into buyer from stores where id = new.buyer_store_id;
  select * into dispute from marketplace_disputes where sourcing_escrow_id = new.id order by created_at desc limit 1;
  select jsonb_build_object('subject', m.subject || ': ' || title, 'text', jsonb_build_array(
      format('%s units of %s, %s', new.quantity, title, paid),
      format('Buyer: %s. Supplier: %s.', concat_ws(', ', buyer.store_name, nullif(buyer.email, '')),
        coalesce(supplier.display_name, 'unknown')),
      m.text, m.more)) into letter
  from (values
    ('accepted', 'Quote accepted', 'Your quote is accepted. Please ship once you have heard that the order is paid.', null),
    ('held', 'Paid into escrow', 'The payment is held by the platform until the buyer approves receipt.', null),
    ('lapsed', 'No longer paid', 'The hold on the buyer’s card has lapsed, so no money is held for this order any more.',
      'Nothing should be shipped until the buyer has paid again, under Procurement.'),
    ('disputed', 'Problem reported', 'The buyer has reported a problem: ' || replace(dispute.reason, '_', ' ')
      || '. The payment stays held until the platform’s operators have decided who gets it.', dispute.description),
    ('released', 'Payment released', 'The payment has been released to the supplier.', null),
    ('refunded', 'Payment refunded', 'The whole payment goes back to the buyer.', null),
    ('partially_refunded', 'Payment divided', format('%s goes back to the buyer, and %s to the supplier.', refund, rest), null),
    ('cancelled', 'Cancelled', 'The buyer has cancelled this order, so please don’t ship it. What was paid goes back to the buyer.', null),
    ('refused', 'Payment not moved', 'The payment processor has refused to move the payment, which is where it was before.',
      'Please decide again who gets it.')) m (name, subject, text, more)
  where name = step;
  if letter is null then return null; end if;

  if step <> 'refused' then
    perform app.queue_mail(letter || jsonb_build_object('to', supplier.contact_email));
  end if;
  if step <> 'accepted' and not (step = 'refused' and new.status = 'disputed') then
    perform app.queue_mail(letter || jsonb_build_object('to', u.email, 'button',
      jsonb_build_object('label', 'Open your orders', 'url', '/procurement?sourcing=orders')), store => buyer.id)
    from users u where u.id = buyer.owner_id;
  end if;
  if new.status = 'disputed' or old.status = 'disputed' then
    perform app.mail_operators('money_movement', letter || jsonb_build_object('button',
      jsonb_build_object('label', 'Open disputes', 'url', '/super/disputes')));
  end if;
  return null;
end $$;
create trigger mail_step after insert or update of status, decision on sourcing_escrows
  for each row execute function app.mail_escrow_step();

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
