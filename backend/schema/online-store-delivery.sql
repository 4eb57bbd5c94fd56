create table delivery_pricing_tiers (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  tier_name text not null,
  min_distance_meters integer not null default 0,
  max_distance_meters integer not null default 5000,
  delivery_fee numeric not null check (delivery_fee >= 0),
  free_delivery_threshold numeric check (free_delivery_threshold >= 0),
  priority integer not null default 1,
  is_active boolean not null default true,
  constraint delivery_pricing_tiers_band_check
    check (min_distance_meters >= 0 and min_distance_meters < max_distance_meters)
);

create table delivery_zones (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  zone_name text not null,
  -- Written as WKT or GeoJSON; stored and read as a GeoJSON geometry.
  zone_polygon jsonb not null,
  delivery_fee numeric not null check (delivery_fee >= 0),
  free_delivery_threshold numeric check (free_delivery_threshold >= 0),
  priority integer not null default 1,
  color text not null default '#3B82F6' check (color ~ '^#[0-9A-Fa-f]{6}$'),
  is_active boolean not null default true
);

-- == keys and policies ==

alter table delivery_pricing_tiers add foreign key (store_id) references stores (id) on delete cascade;
alter table delivery_zones add foreign key (store_id) references stores (id) on delete cascade;

create index on delivery_pricing_tiers (store_id);
create index on delivery_zones (store_id);

select app.members('delivery_pricing_tiers', '{view_ecommerce}', app.permissions_to('run_online_store'));
select app.members('delivery_zones', '{view_ecommerce}', app.permissions_to('run_online_store'));

-- == procedures ==

/** POLYGON and MULTIPOLYGON texts, longitude first, as GeoJSON. */
create function app.geojson(wkt text) returns jsonb language sql immutable as $$
  select jsonb_build_object(
    'type', case when upper(wkt) like 'MULTI%' then 'MultiPolygon' else 'Polygon' end,
    'coordinates', translate(
      regexp_replace(substr(wkt, strpos(wkt, '(')), '([-+.0-9eE]+)\s+([-+.0-9eE]+)', '(\1,\2)', 'g'),
      '()', '[]')::jsonb)
$$;

/** The rings of a GeoJSON Polygon or MultiPolygon. In each piece, all rings but the first are holes. */
create function app.rings(geometry jsonb) returns table (piece bigint, is_hole boolean, outline polygon)
language sql immutable as $$
  select p.n, r.n > 1, translate(r.ring::text, '[]', '()')::polygon
  from jsonb_array_elements(case geometry ->> 'type'
      when 'MultiPolygon' then geometry -> 'coordinates'
      when 'Polygon' then jsonb_build_array(geometry -> 'coordinates') end) with ordinality p (rings, n),
    jsonb_array_elements(p.rings) with ordinality r (ring, n)
$$;

/** A shape that can't be read is refused here, or it would fail every quote of the store. */
create function app.read_zone() returns trigger language plpgsql as $$
declare
  zone_text text := trim(new.zone_polygon #>> '{}');
begin
  if jsonb_typeof(new.zone_polygon) = 'string' then
    new.zone_polygon := case when zone_text ~* '^(MULTI)?POLYGON\s*\(' then app.geojson(zone_text)
      else zone_text::jsonb end;
  end if;
  new.zone_polygon := coalesce(new.zone_polygon -> 'geometry', new.zone_polygon);
  if (select coalesce(min(npoints(outline)), 0) from app.rings(new.zone_polygon)) < 3 then
    raise data_exception;
  end if;
  return new;
exception when data_exception then
  raise exception 'Invalid polygon coordinates' using errcode = '22023';
end $$;
create trigger read_zone before insert or update of zone_polygon on delivery_zones
  for each row execute function app.read_zone();

/** Active bands share no metre, also when two are saved at once. */
create function app.keep_tiers_apart() returns trigger language plpgsql set search_path = public as $$
declare
  other delivery_pricing_tiers;
begin
  perform pg_advisory_xact_lock(hashtext('delivery tiers ' || new.store_id));
  select * into other from delivery_pricing_tiers t
  where t.store_id = new.store_id and t.id <> new.id and t.is_active
    and t.min_distance_meters <= new.max_distance_meters and t.max_distance_meters >= new.min_distance_meters
  order by t.min_distance_meters limit 1;
  if found then
    raise exception 'Overlaps with existing tier "%" (%-%m)',
      other.tier_name, other.min_distance_meters, other.max_distance_meters using errcode = '23514';
  end if;
  return new;
end $$;
create trigger keep_apart before insert or update on delivery_pricing_tiers
  for each row when (new.is_active) execute function app.keep_tiers_apart();

/** Great-circle distance in whole metres; null when a point is missing. */
create function app.distance_meters(lat1 float8, lng1 float8, lat2 float8, lng2 float8) returns integer
language sql immutable strict as $$
  select round(2 * 6371000 * asin(least(1, sqrt(
    sind((lat2 - lat1) / 2) ^ 2 + cosd(lat1) * cosd(lat2) * sind((lng2 - lng1) / 2) ^ 2))))::integer
$$;

create function app.require_coordinates(lat float8, lng float8) returns void language plpgsql immutable as $$
begin
  if (lat between -90 and 90 and lng between -180 and 180) is not true then
    raise exception 'Invalid coordinates' using errcode = '22023';
  end if;
end $$;

/** A store that shoppers may ask about. */
create function app.public_store(store uuid) returns stores
language plpgsql stable set search_path = public as $$
declare
  shop stores;
begin
  select * into shop from stores where id = store and is_active and not is_master_store;
  if not found then raise exception 'Store not found' using errcode = 'P0002'; end if;
  return shop;
end $$;

/**
 * The active zone that holds the point, its border included. The lowest priority number wins. The map repeats itself, so
 * a zone drawn past the date line has longitudes beyond 180 degrees.
 */
create function app.zone_at(store uuid, lat float8, lng float8) returns delivery_zones
language sql stable set search_path = public as $$
  select z from delivery_zones z
  where z.store_id = store and z.is_active and exists (
    select from app.rings(z.zone_polygon) r
    where r.outline @> any (array[point(lng, lat), point(lng - 360, lat), point(lng + 360, lat)])
    group by r.piece having not bool_or(r.is_hole))
  order by z.priority, z.delivery_fee, z.id limit 1
$$;

create function get_applicable_delivery_zone(store_id_param uuid, user_lat float8, user_lng float8)
returns jsonb language plpgsql stable security definer set search_path = public as $$
declare
  zone delivery_zones;
begin
  perform app.public_store(store_id_param), app.require_coordinates(user_lat, user_lng);
  zone := app.zone_at(store_id_param, user_lat, user_lng);
  return case when zone.id is not null then to_jsonb(zone) end;
end $$;
select app.callable('get_applicable_delivery_zone', true);
comment on function get_applicable_delivery_zone is
  $${Database['public']['Tables']['delivery_zones']['Row'] | null}$$;

/**
 * A zone's fee comes before the tiers' and reaches beyond the delivery radius. A distance between two bands pays
 * the next band's fee, and one beyond all bands the last one's. Checkout must refuse what isn't `deliverable`.
 */
create function calculate_delivery_fee(store_id_param uuid, user_lat float8, user_lng float8, order_total numeric)
returns jsonb language plpgsql stable security definer set search_path = public as $$
declare
  shop stores := app.public_store(store_id_param);
  distance integer;
  zone delivery_zones;
  tier delivery_pricing_tiers;
  fee numeric;
  reason text;
  refusal text;
begin
  perform app.require_coordinates(user_lat, user_lng);
  distance := app.distance_meters(shop.latitude, shop.longitude, user_lat, user_lng);
  zone := app.zone_at(shop.id, user_lat, user_lng);
  if zone.id is null then
    select * into tier from delivery_pricing_tiers t where t.store_id = shop.id and t.is_active
    order by t.max_distance_meters < distance, abs(t.max_distance_meters - distance), t.priority limit 1;
  end if;

  fee := coalesce(zone.delivery_fee, tier.delivery_fee, 0);
  reason := coalesce(zone.zone_name, tier.tier_name, 'Free delivery');
  if fee > 0 and order_total >= nullif(coalesce(zone.free_delivery_threshold, tier.free_delivery_threshold), 0) then
    fee := 0;
    reason := 'Free delivery for an order of this size';
  end if;

  refusal := case
    when shop.allow_delivery is false then 'This store does not deliver'
    when zone.id is not null then null
    when distance > coalesce(nullif(shop.delivery_radius_meters, 0), 5000) then 'Outside the delivery area'
    when distance is not null then null
    when tier.id is not null then 'This store has not set its location'
    when exists (select from delivery_zones z where z.store_id = shop.id and z.is_active)
      then 'Outside the delivery area'
    else 'This store has not set up delivery'
  end;
  return jsonb_build_object('fee', fee, 'reason', coalesce(refusal, reason),
    'distance_meters', coalesce(distance, 0), 'deliverable', refusal is null);
end $$;
select app.callable('calculate_delivery_fee', true);
comment on function calculate_delivery_fee is
  '{{ fee: number; reason: string; distance_meters: number; deliverable: boolean }}';

create function is_within_delivery_zone(store_id_param uuid, user_lat float8, user_lng float8) returns boolean
language sql stable set search_path = public as $$
  select (calculate_delivery_fee(store_id_param, user_lat, user_lng, 0) ->> 'deliverable')::boolean
$$;
select app.callable('is_within_delivery_zone', true);

/** The nearest 200 stores that sell online. */
create function find_stores_within_radius(user_lat float8, user_lng float8, radius_meters numeric default 10000)
returns table (id uuid, store_name text, logo_url text, city text, distance_meters integer,
  delivery_radius_meters integer)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_coordinates(user_lat, user_lng);
  return query
  select s.id, s.store_name, s.logo_url, s.city, d.meters, coalesce(nullif(s.delivery_radius_meters, 0), 5000)
  from stores s, app.distance_meters(s.latitude, s.longitude, user_lat, user_lng) d (meters)
  where s.is_active and not s.is_master_store and s.online_store_enabled is not false
    and coalesce(s.marketplace_status, 'active') = 'active' and d.meters <= radius_meters
  order by d.meters, s.id limit 200;
end $$;
select app.callable('find_stores_within_radius', true);
