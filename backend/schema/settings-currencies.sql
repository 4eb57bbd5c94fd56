create table store_currencies (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  currency_code text not null,
  currency_name text,
  currency_symbol text,
  is_default boolean default false,
  is_active boolean default true,
  is_fallback boolean default false,
  exchange_rate numeric default 1,
  is_auto_conversion boolean default true,
  auto_conversion_rate numeric default 1,
  manual_rate_override numeric check (manual_rate_override > 0 and manual_rate_override < 'Infinity'),
  region_labels jsonb,
  updated_at timestamptz,
  constraint store_currencies_store_id_currency_code_key unique (store_id, currency_code)
);
comment on column store_currencies.region_labels is '{{ name: string; display_name: string; short_name: string }[]}';
-- Where in the world a store shows which of its currencies.
create table currency_regions (
  currency_id uuid not null,
  store_id uuid not null,
  place integer not null,
  name text not null,
  display_name text not null,
  short_name text,
  geometry jsonb not null check (geometry ->> 'type' in ('Polygon', 'MultiPolygon')),
  primary key (currency_id, place)
);

-- == keys and policies ==

alter table store_currencies add constraint store_currencies_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

alter table currency_regions add constraint currency_regions_currency_id_fkey foreign key (currency_id) references store_currencies (id) on delete cascade;
alter table currency_regions add constraint currency_regions_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on currency_regions (store_id);

select app.members('store_currencies', '{}', app.permissions_to('change_currencies'));
select app.visitors('store_currencies', 'is_active');
-- Clients reach currency_regions through the procedures alone.

-- == procedures ==

/** Keeps a single default currency: setting another one clears the previous flag. */
create function app.single_default_currency() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update store_currencies set is_default = false where store_id = new.store_id and id <> new.id and is_default;
  return null;
end $$;
create trigger single_default after insert or update of is_default on store_currencies for each row
  when (new.is_default) execute function app.single_default_currency();

/** Afterwards the store has the currency. One that it had keeps its rates; being the default is only ever given here. */
create function ensure_store_currency(
  p_store_id uuid, p_currency_code text, p_currency_name text default null, p_currency_symbol text default '',
  p_exchange_rate numeric default 1, p_is_auto_conversion boolean default true, p_auto_conversion_rate numeric default 1,
  p_is_default boolean default false, p_is_active boolean default true
) returns void language plpgsql security definer set search_path = public as $$
begin
  perform app.require_to(p_store_id, 'change_currencies');
  insert into store_currencies (store_id, currency_code, currency_name, currency_symbol, exchange_rate, is_auto_conversion,
    auto_conversion_rate, is_default, is_active, updated_at)
  values (p_store_id, upper(trim(p_currency_code)), p_currency_name, nullif(p_currency_symbol, ''), coalesce(p_exchange_rate, 1),
    coalesce(p_is_auto_conversion, true), coalesce(p_auto_conversion_rate, p_exchange_rate, 1), coalesce(p_is_default, false),
    coalesce(p_is_active, true), now())
  on conflict (store_id, currency_code) do update set
    currency_name = coalesce(excluded.currency_name, store_currencies.currency_name),
    currency_symbol = coalesce(excluded.currency_symbol, store_currencies.currency_symbol),
    is_default = store_currencies.is_default or excluded.is_default, is_active = excluded.is_active;
end $$;
select app.callable('ensure_store_currency');

create function app.store_currency(store uuid, code text) returns uuid
language plpgsql stable security definer set search_path = public as $$
declare
  found_id uuid := (select id from store_currencies where store_id = store and currency_code = upper(trim(code)));
begin
  if found_id is null then raise exception 'The store has no currency %.', code using errcode = 'P0002'; end if;
  return found_id;
end $$;

create function get_currency_regions(p_store_id uuid, p_currency_code text) returns json
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  return (select coalesce(json_agg(json_build_object('name', r.name, 'display_name', r.display_name, 'short_name', r.short_name,
      'geometry', r.geometry) order by r.place), '[]')
    from currency_regions r join store_currencies c on c.id = r.currency_id
    where c.store_id = p_store_id and c.currency_code = upper(trim(p_currency_code)));
end $$;
select app.callable('get_currency_regions');
comment on function get_currency_regions is '{{ name: string; display_name: string; short_name: string
  geometry: { type: "Polygon" | "MultiPolygon"; coordinates: Json[] } }[]}';

/** Replaces the currency's whole list; its row keeps the names alone, since outlines are large. */
create function set_currency_regions(p_store_id uuid, p_currency_code text, p_regions jsonb) returns void
language plpgsql security definer set search_path = public as $$
declare
  currency uuid;
begin
  perform app.require_to(p_store_id, 'change_currencies');
  currency := app.store_currency(p_store_id, p_currency_code);
  delete from currency_regions where currency_id = currency;
  insert into currency_regions (currency_id, store_id, place, name, display_name, short_name, geometry)
  select currency, p_store_id, n, one ->> 'name', coalesce(one ->> 'display_name', one ->> 'name'), one ->> 'short_name', one -> 'geometry'
  from jsonb_array_elements(coalesce(p_regions, '[]')) with ordinality regions(one, n);
  update store_currencies set region_labels = (
    select coalesce(jsonb_agg(jsonb_build_object('name', r.name, 'display_name', r.display_name, 'short_name', r.short_name) order by r.place), '[]')
    from currency_regions r where r.currency_id = currency)
  where id = currency;
end $$;
select app.callable('set_currency_regions');

/** The currency for shoppers outside every region; none leaves them the default. */
create function set_fallback_currency(p_store_id uuid, p_currency_code text) returns void
language plpgsql security definer set search_path = public as $$
declare
  currency uuid;
begin
  perform app.require_to(p_store_id, 'change_currencies');
  if p_currency_code is not null then currency := app.store_currency(p_store_id, p_currency_code); end if;
  update store_currencies set is_fallback = id is not distinct from currency
  where store_id = p_store_id and is_fallback is distinct from (id is not distinct from currency);
end $$;
select app.callable('set_fallback_currency');
