-- The network's suppliers, and orders paid into escrow. Clients only read: the edge function `sourcing-escrow` writes.
--
-- Where the money of an order is, and who moves it on:
--
--   pending_payment -- the buyer pays --> held -- the buyer approves receipt --> released
--   with the buyer                        with the platform                      with the supplier
--         |     ^                          |   |
--         |     `- an old card hold lapses-'   `- the buyer reports a problem, --> disputed
--         |                                       asks to cancel, or says          with the platform
--         |                                       nothing for too long
--         |                                                                          |
--         `--- the buyer cancels --> cancelled                                       | an operator decides
--                                    with the buyer                                  v
--                                                      released, refunded or partially_refunded
--
-- The supplier ships once the order is held, so from then on the buyer alone can't take the money back.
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
      'Target price per unit: ' || app.currency_text(l.currency, new.target_price), new.message)))
  from sourcing_listings l join sourcing_suppliers s on s.id = l.supplier_id where l.id = new.listing_id;
  return null;
end $$;
create trigger mail_supplier after insert on sourcing_rfqs for each row execute function app.mail_sourcing_request();

-- == orders paid into escrow ==

/**
 * Records who gets the money of an order, which then is moved by the caller, or a minute later by a job. False where
 * the order has moved on, or another decision stands.
 */
create function app.decide_escrow(escrow uuid, expected_status text, outcome text, refund numeric, person uuid) returns boolean
language plpgsql set search_path = public as $$
declare
  buyer uuid;
begin
  update sourcing_escrows set decision = outcome, refund_amount = refund, decided_at = clock_timestamp(),
    decided_by = person, moving_until = null
  where id = escrow and status = expected_status and decision is null returning buyer_store_id into buyer;
  if not found then return false; end if;
  perform app.enqueue('wholesale.check-hold', jsonb_build_object('storeId', buyer, 'escrowId', escrow),
    app.now() + interval '1 minute', escrow::text, buyer);
  return true;
end $$;

/** The processor has confirmed that the money is where the decision sends it. */
create function app.close_escrow(escrow uuid) returns void language plpgsql set search_path = public as $$
declare
  closed_escrow sourcing_escrows;
  dispute marketplace_disputes;
begin
  update sourcing_escrows set status = decision, moving_until = null
  where id = escrow and decision <> status returning * into closed_escrow;
  if not found then return; end if;
  update marketplace_disputes set status = 'resolved',
    resolution = case closed_escrow.decision when 'released' then 'release_to_seller' else 'refund' end,
    resolution_amount = nullif(closed_escrow.refund_amount, 0)
  where sourcing_escrow_id = escrow and status not in ('resolved', 'rejected', 'cancelled') returning * into dispute;
  insert into super_admin_audit (actor_user_id, actor_email_at_time, action, target_table, target_id, payload)
  select id, email, 'DISPUTE_ADJUDICATE', 'marketplace_disputes', dispute.id,
    jsonb_build_object('remedy', dispute.resolution, 'amount', dispute.resolution_amount)
  from users where id = closed_escrow.decided_by and dispute.id is not null;
end $$;

/** What is said about a step of an order's money, and to whom. */
create function app.escrow_step_wording(escrow sourcing_escrows, dispute marketplace_disputes, step text,
  out readers text[], out subject text, out message text, out more text)
language plpgsql stable set search_path = public as $$
declare
  amount_format constant text := 'FM999,999,999,990.00';
  refund text := escrow.currency || ' ' || to_char(escrow.refund_amount, amount_format);
  rest text := escrow.currency || ' ' || to_char(escrow.gross_amount - escrow.refund_amount, amount_format);
begin
  select steps.readers::text[], steps.subject, steps.message, steps.more into readers, subject, message, more
  from (values
    ('accepted', '{supplier}', 'Quote accepted', 'Please ship once you have heard that the order is paid.', null),
    ('held', '{buyer,supplier}', 'Paid into escrow', 'The payment is held by the platform until the buyer approves receipt.',
      'If they say nothing, the platform decides who gets it, 30 days after the delivery time.'),
    ('lapsed', '{buyer,supplier}', 'No longer paid',
      'The hold on the buyer’s card has lapsed, so no money is held for this order any more.',
      'Nothing should be shipped until the buyer has paid again, under Procurement.'),
    ('disputed', '{buyer,supplier,operators}',
      case dispute.reason when 'cancellation' then 'Cancellation requested' when 'not_approved' then 'Not approved yet'
        else 'Problem reported' end,
      case dispute.reason when 'cancellation' then 'The buyer asks to cancel this order.'
        when 'not_approved' then 'The buyer has neither approved receipt nor reported a problem.'
        else format('The buyer has reported a problem: %s.', replace(dispute.reason, '_', ' ')) end
        || ' The payment stays held until the platform has decided who gets it.',
      case dispute.reason when 'cancellation' then 'Supplier: please don’t ship it any more. Reply to this mail to agree, '
        'or to say when and how it was shipped.'
        when 'not_approved' then 'Please reply to this mail and say whether the goods have arrived.'
        else dispute.description end),
    ('awaiting_buyer', '{buyer}', 'Your reply is needed',
      'Please reply to this mail with your side of the problem, so that we can decide who gets the payment.', null),
    ('awaiting_seller', '{supplier}', 'Your reply is needed',
      'Please reply to this mail with your side of the problem, so that we can decide who gets the payment.', null),
    ('released', '{buyer,supplier}', 'Payment released', 'The payment has been released to the supplier.', null),
    ('refunded', '{buyer,supplier}', 'Payment refunded', 'The whole payment goes back to the buyer.', null),
    ('partially_refunded', '{buyer,supplier}', 'Payment divided',
      format('%s goes back to the buyer, and %s to the supplier.', refund, rest), null),
    ('cancelled', '{buyer,supplier}', 'Cancelled',
      'The buyer has cancelled this order, so it is not to be shipped. What was paid goes back to the buyer.', null),
    ('refused', case when dispute.id is null then '{buyer}' else '{operators}' end, 'Payment not moved',
      'The payment processor has refused to move the payment, which is where it was before.',
      'Please decide again who gets it.')) steps (name, readers, subject, message, more)
  where steps.name = step;
end $$;

/**
 * Buyer and supplier hear of each step of an order's money, which may come long after somebody pressed a button, and
 * operators of disputes. It is the platform that writes, since neither side should depend on the other's mail.
 */
create function app.mail_escrow_step(escrow sourcing_escrows, step text) returns void
language plpgsql set search_path = public as $$
declare
  buyer stores;
  supplier record;
  dispute marketplace_disputes;
  wording record;
  letter jsonb;
begin
  select * into buyer from stores where id = escrow.buyer_store_id;
  select coalesce(r.listing_title, 'Sourcing order') as goods, s.display_name as name, s.contact_email as email into supplier
  from sourcing_quotes q join sourcing_rfqs r on r.id = q.rfq_id
  left join sourcing_listings l on l.id = r.listing_id left join sourcing_suppliers s on s.id = l.supplier_id
  where q.id = escrow.quote_id;
  select * into dispute from marketplace_disputes where sourcing_escrow_id = escrow.id order by created_at desc limit 1;

  wording := app.escrow_step_wording(escrow, dispute, step);
  letter := jsonb_build_object(
    'subject', concat(wording.subject, ': ', coalesce(supplier.goods, 'Sourcing order')),
    'text', jsonb_build_array(
      wording.message, wording.more,
      concat_ws(E'\n', format('%s × %s: %s %s', escrow.quantity, supplier.goods, escrow.currency,
          to_char(escrow.gross_amount, 'FM999,999,999,990.00')),
        'Buyer: ' || concat_ws(', ', buyer.store_name, nullif(buyer.email, '')), 'Supplier: ' || supplier.name)),
    'replyTo', case when dispute.id is not null then 'support' end);

  if 'supplier' = any (wording.readers) then
    perform app.queue_mail(letter || jsonb_build_object('to', supplier.email));
  end if;
  if 'buyer' = any (wording.readers) then
    perform app.queue_mail(letter || jsonb_build_object('to', u.email, 'button',
      jsonb_build_object('label', 'Open your orders', 'url', case step when 'awaiting_buyer'
        then format('/dashboard-redirect?store=%s&redirect=/procurement?sourcing=orders', buyer.id)
        else '/procurement?sourcing=orders' end)),
      -- In an agency's name, the reply that this asks for would go to the agency, not to the operators.
      store => case when step <> 'awaiting_buyer' then buyer.id end)
    from users u where u.id = buyer.owner_id;
  end if;
  if 'operators' = any (wording.readers) or dispute.id is not null and step in ('released', 'refunded', 'partially_refunded') then
    perform app.mail_operators('money_movement', letter - 'replyTo' || jsonb_build_object('button',
      jsonb_build_object('label', 'Open disputes', 'url', '/super/disputes')));
  end if;
end $$;

create function app.follow_escrow() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if tg_op = 'INSERT' then
    perform app.mail_escrow_step(new, 'accepted');
  elsif new.status <> old.status then
    perform app.mail_escrow_step(new, case new.status when 'pending_payment' then 'lapsed' else new.status end);
  elsif new.decision is null and old.decision is not null then
    perform app.mail_escrow_step(new, 'refused');
  end if;
  return null;
end $$;
create trigger mail_step after insert or update of status, decision on sourcing_escrows
  for each row execute function app.follow_escrow();

create function app.follow_escrow_dispute() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.mail_escrow_step(e, new.status) from sourcing_escrows e where e.id = new.sourcing_escrow_id;
  return null;
end $$;
create trigger mail_awaited after update of status on marketplace_disputes for each row
  when (new.status in ('awaiting_buyer', 'awaiting_seller') and new.status <> old.status)
  execute function app.follow_escrow_dispute();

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
