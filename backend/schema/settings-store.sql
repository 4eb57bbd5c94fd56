-- What a store's people change about the store itself.

-- == keys and policies ==

select app.members('store_logo_variants', '{}', '{manage_settings}');

-- == procedures ==

/** Where a store builds its online shop: its agency's builder, else the platform's own. No row leaves it to the client. */
create function resolve_storefront_builder(p_store_id uuid) returns table (url text, label text, logo_url text, source text)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  return query
  select b.url, coalesce(nullif(trim(b.label), ''), 'Build Storefront'), nullif(b.logo_url, ''), b.source from (
    select 1 as rank, trim(a.brand ->> 'storefront_builder_url') as url, a.brand ->> 'storefront_builder_label' as label,
      a.brand ->> 'storefront_builder_logo_url' as logo_url, 'agency' as source
    from stores s join agencies a on a.id = s.agency_id and a.status = 'active' where s.id = p_store_id
    union all
    select 2, d.branding ->> 'storefront_builder_url', d.branding ->> 'storefront_builder_label',
      d.branding ->> 'storefront_builder_logo_url', 'platform' from deployment_config d
  ) b where b.url like 'https://%' order by b.rank limit 1;
end $$;
comment on function resolve_storefront_builder is '{{ url: string; label: string; logo_url: string | null; source: string }[]}';
select app.callable('resolve_storefront_builder');

/**
 * Makes a currency the default. A rate counts units per one unit of the default, so all rates are divided by the
 * new default's: its stored one, else `market_rate`. Without either, the others have no rate until one is found or typed.
 * Prices keep their numbers.
 */
create function app.rebase_currencies(
  store uuid, previous text, code text, name text, symbol text, market_rate numeric
) returns void language plpgsql set search_path = public as $$
declare
  base numeric := coalesce(
    (select exchange_rate from store_currencies where store_id = store and currency_code = code and exchange_rate > 0),
    case when market_rate > 0 and market_rate < 'infinity' then market_rate end);
begin
  insert into store_currencies (store_id, currency_code)
  select store, previous where not exists (select from store_currencies where store_id = store and is_default)
  on conflict do nothing;
  insert into store_currencies (store_id, currency_code, currency_name, currency_symbol)
  values (store, code, coalesce(name, code), coalesce(symbol, code)) on conflict do nothing;

  update store_currencies set is_default = false, exchange_rate = trim_scale(exchange_rate / base),
    auto_conversion_rate = trim_scale(exchange_rate / base), manual_rate_override = trim_scale(manual_rate_override / base)
  where store_id = store and currency_code <> code;
  update store_currencies set is_default = true, exchange_rate = 1, auto_conversion_rate = 1, manual_rate_override = null
  where store_id = store and currency_code = code;
  -- What still has to be sent back was paid in the former one.
  update refunds set charged = amount, charged_currency = previous
  where store_id = store and sent_at is null and charged is null;
end $$;

/**
 * Saves the store's details together with a change of currency, or neither. A null currency keeps the present one, and a
 * country is taken only where the store has none.
 */
create function save_store_details(
  p_store_id uuid, p_store_name text, p_phone text, p_website text, p_full_address text, p_city text, p_timezone text,
  p_currency text default null, p_currency_name text default null, p_currency_symbol text default null,
  p_market_rate numeric default null, p_country text default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  previous text;
  by_paypal text[] := '{AUD,BRL,CAD,CHF,CNY,CZK,DKK,EUR,GBP,HKD,HUF,ILS,JPY,MXN,MYR,NOK,NZD,PHP,PLN,SEK,SGD,THB,TWD,USD}';
begin
  perform app.require(p_store_id, 'manage_settings');
  if coalesce(trim(p_store_name), '') = '' then raise exception 'Give the store a name.'; end if;
  if p_currency !~ '^[A-Z]{3}$' then raise exception 'Choose a currency.'; end if;
  -- Fails for a zone that the database doesn't know.
  perform now() at time zone coalesce(app.zone_name(p_timezone), p_timezone);

  select coalesce(nullif(currency, ''), 'KES') into previous from stores where id = p_store_id for no key update;
  if p_currency <> previous then
    perform app.rebase_currencies(p_store_id, previous, p_currency, p_currency_name, p_currency_symbol, p_market_rate);
    -- A processor that charged in the store's currency still does: null stands for it. PayPal keeps one that it takes.
    update payment_settings set stripe_default_currency = nullif(stripe_default_currency, previous),
      paypal_default_currency = case when previous = any (by_paypal) and p_currency <> all (by_paypal)
        then coalesce(paypal_default_currency, previous) else nullif(paypal_default_currency, previous) end
    where store_id = p_store_id;
    update b2b_price_lists set currency = p_currency where store_id = p_store_id and currency = previous;
    -- The company there still counts in the old one. Connecting again checks that.
    update integration_settings set quickbooks_enabled = false, quickbooks_realm_id = null, quickbooks_connected_at = null,
      quickbooks_last_sync_at = null
    where store_id = p_store_id and quickbooks_enabled;
  end if;
  update stores set store_name = trim(p_store_name), phone = p_phone, website = p_website, full_address = p_full_address,
    city = p_city, timezone = p_timezone, currency = coalesce(p_currency, previous),
    country = coalesce(nullif(country, ''), nullif(p_country, ''))
  where id = p_store_id;
end $$;
select app.callable('save_store_details');

/** Merges the one key, so that a concurrent change of another setting survives. */
create function set_returns_enabled(p_store_id uuid, p_enabled boolean) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_settings');
  update stores set settings = coalesce(nullif(settings, 'null'), '{}') || jsonb_build_object('returns_enabled', p_enabled is true)
  where id = p_store_id;
end $$;
select app.callable('set_returns_enabled');

/** The store's latest request to sell wholesale, as a list of at most one. */
create function b2b_my_conversion_request(p_store_id uuid)
returns table (id uuid, status text, clarification_reason text, review_notes text)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  return query
  select r.id, r.status, r.clarification_reason, r.review_notes from agency_b2b_conversion_requests r
  where r.store_id = p_store_id and r.environment = 'production' order by r.requested_at desc limit 1;
end $$;
select app.callable('b2b_my_conversion_request');
comment on function b2b_my_conversion_request is
  '{{ id: string; status: string; clarification_reason: string | null; review_notes: string | null }[]}';

create function b2b_request_conversion(p_store_id uuid, p_vendor_type text, p_rationale text default null) returns json
language plpgsql security definer set search_path = public as $$
declare
  is_wholesale boolean;
  request_id uuid;
begin
  perform app.require(p_store_id);
  if not app.may(p_store_id, 'manage_settings') then perform app.refuse('This takes the permission manage_settings.'); end if;
  if p_vendor_type is null then raise exception 'Say what kind of business you are.'; end if;
  if length(p_rationale) > 1000 then raise exception 'Say who you sell to in at most 1,000 characters.'; end if;
  -- The lock keeps two windows from opening a request each.
  select b2b_enabled into is_wholesale from stores where id = p_store_id for no key update;
  if is_wholesale then raise exception 'already_wholesale'; end if;
  if exists (select from agency_b2b_conversion_requests
    where store_id = p_store_id and environment = 'production' and status in ('pending', 'needs_clarification')) then
    raise exception 'request_already_open';
  end if;
  insert into agency_b2b_conversion_requests (store_id, vendor_type, rationale)
  values (p_store_id, p_vendor_type, p_rationale) returning id into request_id;
  return json_build_object('id', request_id, 'status', 'pending');
end $$;
select app.callable('b2b_request_conversion');
comment on function b2b_request_conversion is '{{ id: string; status: string }}';
