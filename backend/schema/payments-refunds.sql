-- Money that goes back to customers. The system asks no payment provider for it: staff send it and note that they did.

create table refunds (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  return_id uuid,
  online_order_id uuid,
  is_partial boolean not null default false,
  amount numeric not null check (amount > 0),
  tax_amount numeric not null default 0,
  charged numeric,
  charged_currency text,
  provider text not null,
  by_platform boolean not null default false,
  reference text,
  sent_at timestamptz,
  sent_by text,
  in_cash boolean not null default false,
  by_transfer boolean not null default false,
  created_at timestamptz not null default now()
);
comment on column refunds.is_partial is
  'Part of an order''s money, in the books under this id. Other refunds are booked by their return or their order.';
comment on column refunds.tax_amount is 'Of a partial refund, its share of the order''s tax.';
comment on column refunds.charged is
  'The same in the currency that the payment was charged in, where that is another than the store''s.';
comment on column refunds.provider is
  'Who took the payment: "cash", "stripe" or another payment method; "store" if the store itself did and nobody knows how.';
comment on column refunds.in_cash is 'The provider could not send it back, so the store paid it in cash.';
comment on column refunds.by_transfer is 'The customer had paid in cash, but the store sent it from its bank account.';
comment on column refunds.by_platform is
  'The storefront''s checkout took the payment into the platform''s account, from which the store can''t refund it.';

-- == keys and policies ==

create index on refunds (store_id);
create index on refunds (return_id);
create index on refunds (online_order_id);

alter table refunds
  add constraint refunds_store_id_fkey foreign key (store_id) references stores (id) on delete cascade,
  add constraint refunds_return_id_fkey foreign key (return_id) references returns (id) on delete cascade,
  add constraint refunds_online_order_id_fkey foreign key (store_id, online_order_id)
    references online_orders (store_id, id) on delete cascade;

select app.members('refunds', '{view_returns,view_ecommerce}');

-- == procedures ==

/** The money of an order that neither returns, disputes nor partial refunds have given back. */
create function app.left_of_order(o online_orders) returns numeric language sql stable set search_path = public as $$
  select o.total_amount - app.awarded(o.id, 'refund') - app.awarded(o.id, 'store_credit')
    - coalesce(sum(app.given_back(r) - r.gift_card_refund), 0)
  from returns r where online_order_id = o.id and status = 'processed'
$$;

/** Whether the storefront's checkout took the payment, which then only the platform's operator can send back. */
create function app.is_paid_to_platform(o online_orders) returns boolean language sql stable as $$
  select (o).marketplace_order_group_id is not null or (o).paid_to_platform
$$;

/** Who sends an order's money back. For what was ordered in the storefront, a store may have taken it in a way it didn't name. */
create function app.order_provider(o online_orders) returns text language sql stable as $$
  select case when app.is_paid_to_platform(o) then 'paystack'
    when (o).payment_method not in ('bank', 'cash') and exists (select from app.checkout_orders where order_id = (o).id)
      then 'store'
    else nullif((o).payment_method, '') end
$$;

/** Notes that an order's money has to be sent back, also if it was paid in cash: its customer isn't at the till. */
create function app.add_order_refund(o online_orders, amount numeric, key uuid default gen_random_uuid(),
  is_partial boolean default false, tax numeric default 0) returns void language sql set search_path = public as $$
  insert into refunds (id, store_id, online_order_id, is_partial, amount, tax_amount, provider, by_platform, reference)
  select key, o.store_id, o.id, is_partial, amount, tax, coalesce(app.order_provider(o), 'bank'),
    app.is_paid_to_platform(o), o.payment_reference
  where amount > 0
$$;

create function app.post_partial_refund(o online_orders, refund refunds, sign integer default 1) returns void
language plpgsql set search_path = public as $$
begin
  perform app.post_return_entry(o.store_id, 'ONLINE_ORDER_PARTIAL_REFUND', refund.id,
    concat(case when sign < 0 then 'Withdrawn: ' end, 'Partial refund of online order ', o.order_number),
    jsonb_build_array('4004', sign * (refund.amount - refund.tax_amount), 'Part of the order refunded'),
    jsonb_build_array('2101', sign * refund.tax_amount, 'Sales tax reversed'),
    jsonb_build_array(app.refund_account(o.id, o.payment_method), -sign * refund.amount, 'Refund to the customer'));
end $$;

/**
 * Gives part of an order's money back, and books it with its share of the tax. `p_refund_id` is the idempotency key, and
 * `p_refunded` what the caller saw as refunded, returns included: a colleague may have refunded the same since. All that is left is refunded
 * by the order's payment status.
 */
create function refund_order_in_part(p_store_id uuid, p_order_id uuid, p_refund_id uuid, p_amount numeric,
  p_refunded numeric default null)
returns void language plpgsql security definer set search_path = public as $$
declare
  o online_orders;
  refund refunds;
  amount numeric := round(p_amount, 2);
  available numeric;
begin
  perform app.require_to(p_store_id, 'handle_orders');
  select * into o from online_orders
  where id = p_order_id and store_id = p_store_id and environment = 'production' for no key update;
  if not found then raise exception 'Order not found' using errcode = 'P0002'; end if;
  select * into refund from refunds where id = p_refund_id and online_order_id = o.id;
  if refund.amount = amount then return; end if;
  if found then raise exception 'This refund was already recorded with %.', app.money_text(p_store_id, refund.amount); end if;
  if o.payment_status = 'refunded' then raise exception 'This order was already refunded.'; end if;
  if not coalesce(app.is_paid(o.payment_status, o.paid_at), false) then
    raise exception 'This order has no payment that could be refunded.';
  end if;
  if p_refunded <> (select coalesce(sum(r.amount), 0) from refunds r where r.online_order_id = o.id)
    + (select coalesce(sum(app.given_back(r)), 0) from returns r where r.online_order_id = o.id and r.status = 'processed') then
    raise exception 'Somebody else has refunded part of this order meanwhile. Open it again to see what is left.';
  end if;
  available := app.left_of_order(o);
  if not coalesce(amount > 0 and amount < available, false) then
    raise exception 'A partial refund must be above 0 and below %, which is all that is left of this order.',
      app.money_text(p_store_id, available);
  end if;

  perform app.add_order_refund(o, amount, p_refund_id, true,
    least(app.tax_left(o.id), round(greatest(0, o.tax_amount) * app.goods_share(o, amount), 2)));
  select * into refund from refunds where id = p_refund_id;
  perform app.post_partial_refund(o, refund);
  if o.payment_status = 'partially_refunded' then
    perform app.settle_split(o.id);
    perform app.emit_order(o, 'order.refunded');
  else
    perform app.move_order(o.id, null, 'partially_refunded');
  end if;
  -- A text of the store's own that leaves the amount out would announce a refund of everything.
  perform app.queue_order_message(o, 'order_refunded', amount) where not exists (
    select from customer_message_templates t
    where t.store_id = o.store_id and t.trigger_key = 'order_refunded' and t.body !~ 'refund_amount');
end $$;
select app.callable('refund_order_in_part');

/** Keeps an order's refunds in line with its payment status: refunding it pays the rest back, and any other undoes that. */
create function app.follow_payment_status(was online_orders, o online_orders) returns void
language plpgsql set search_path = public as $$
declare
  refund refunds;
begin
  if o.payment_status = 'refunded' then
    perform app.add_order_refund(o, app.left_of_order(o)) where app.is_paid(was.payment_status, was.paid_at);
  elsif o.payment_status <> 'partially_refunded' then
    if exists (select from refunds where online_order_id = o.id and by_platform and sent_at is not null) then
      perform app.refuse('The platform has sent the refund of this order, so it cannot be taken back.');
    elsif o.payment_status in ('pending', 'failed')
      and exists (select from returns where online_order_id = o.id and status = 'processed') then
      perform app.refuse('Goods of this order were returned and paid back, so it cannot be marked as unpaid.');
    end if;
    -- A colleague may be noting one as sent at this moment.
    perform from refunds where online_order_id = o.id for update;
    perform app.note_refund_sent(id, false) from refunds where online_order_id = o.id and by_transfer;
    for refund in select * from refunds where online_order_id = o.id and is_partial loop
      perform app.post_partial_refund(o, refund, -1);
    end loop;
    delete from refunds where online_order_id = o.id;
  end if;
end $$;

/** Repeating it changes nothing. A colleague who notes the same refund may have sent the money a second time. */
create function app.note_refund_sent(
  refund_key uuid, is_sent boolean, was_cash boolean default false, was_transfer boolean default false
) returns void language plpgsql set search_path = public as $$
declare
  refund refunds;
  noted refunds;
  to_cash numeric;
  caller constant text := (select coalesce(nullif(name, ''), email) from users where id = app.user_id());
begin
  select * into refund from refunds where id = refund_key for update;
  if is_sent and refund.sent_by <> caller then
    raise exception '% has already noted this refund as sent. If you sent it too, the customer got the money twice.',
      refund.sent_by;
  elsif is_sent and refund.sent_at is not null and (refund.in_cash, refund.by_transfer) <> (was_cash, was_transfer) then
    raise exception 'This refund is already noted as %. Choose "Not sent yet" first if that is wrong.',
      case when refund.in_cash or lower(refund.provider) = 'cash' and not refund.by_transfer then 'paid in cash' else 'sent' end;
  end if;
  update refunds set sent_at = case when is_sent then coalesce(sent_at, now()) end,
    sent_by = case when is_sent then coalesce(sent_by, caller) end, in_cash = is_sent and was_cash,
    by_transfer = is_sent and was_transfer
  where id = refund_key returning * into noted;
  -- The refund was booked the way the customer had paid, unless returns are kept by hand.
  to_cash := refund.amount * (noted.in_cash::integer - noted.by_transfer::integer
    - refund.in_cash::integer + refund.by_transfer::integer);
  perform app.post_return_entry(refund.store_id,
    case when refund.return_id is not null then 'RETURN' when refund.is_partial then 'ONLINE_ORDER_PARTIAL_REFUND'
      else 'ONLINE_ORDER_REFUND' end,
    coalesce(refund.return_id, case when refund.is_partial then refund.id else refund.online_order_id end),
    concat(case when noted.in_cash or noted.by_transfer then 'Refund ' else 'Withdrawn: refund ' end,
      case when refund.in_cash or noted.in_cash then 'paid in cash' else 'sent from the bank account' end),
    jsonb_build_array('1002', to_cash, 'Refund from the bank account'), jsonb_build_array('1001', -to_cash, 'Refund in cash'))
  where to_cash <> 0 and (refund.return_id is null or exists (select from journal_entries
    where store_id = refund.store_id and reference_type = 'RETURN' and reference_id = refund.return_id::text));
end $$;

/**
 * Staff note that they have sent a refund, or that they haven't after all. Where the provider refuses it, as for a card that
 * is closed, they may have paid it in cash, and what was paid in cash they may have sent by a transfer.
 */
create function mark_refund_sent(
  p_store_id uuid, p_refund_id uuid, p_is_sent boolean default true, p_in_cash boolean default false,
  p_by_transfer boolean default false
) returns void language plpgsql security definer set search_path = public as $$
declare
  refund refunds;
begin
  perform app.require_to(p_store_id, 'send_refunds');
  select * into refund from refunds where id = p_refund_id and store_id = p_store_id for update;
  if not found then raise exception 'Refund not found' using errcode = 'P0002'; end if;
  -- It would leave the operator's list unsent, or come back to it and be sent twice.
  if refund.by_platform then
    raise exception 'The platform''s account took this payment, so its operator notes when the refund is sent.';
  end if;
  if p_is_sent and p_in_cash and not exists (select from returns where id = refund.return_id and original_sale_id is not null) then
    raise exception 'Only the refund of a sale at the till can be paid in cash.';
  elsif p_is_sent and p_by_transfer and lower(refund.provider) <> 'cash' then
    raise exception 'This was not paid in cash, so its refund is booked as sent already.';
  end if;
  perform app.note_refund_sent(p_refund_id, p_is_sent, p_is_sent and p_in_cash, p_is_sent and p_by_transfer);
end $$;
select app.callable('mark_refund_sent');

/** The online orders whose customers still have to be sent money, also for returns, which whoever packs may not see. */
create function get_orders_to_refund(p_store_id uuid) returns uuid[]
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_ecommerce');
  return array(
    select coalesce(f.online_order_id, r.online_order_id) from refunds f left join returns r on r.id = f.return_id
    where f.store_id = p_store_id and f.sent_at is null and coalesce(f.online_order_id, r.online_order_id) is not null);
end $$;
select app.callable('get_orders_to_refund');
