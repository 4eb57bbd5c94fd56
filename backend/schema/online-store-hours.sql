-- Times are "HH:MM" in the store's time zone. A slot that doesn't close after it opens ends on the next day.
create table store_operating_hours (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  day_of_week integer not null check (day_of_week between 0 and 6),
  slot_number integer not null default 1,
  open_time text not null default '00:00' check (open_time ~ '^([01]\d|2[0-3]):[0-5]\d$'),
  close_time text not null default '00:00' check (close_time ~ '^([01]\d|2[0-3]):[0-5]\d$'),
  is_closed boolean not null default false,
  is_active boolean not null default true
);

create table store_closure_exceptions (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  exception_date date not null,
  exception_type text not null check (exception_type in ('closed', 'special_hours')),
  reason text,
  open_time text check (open_time ~ '^([01]\d|2[0-3]):[0-5]\d$'),
  close_time text check (close_time ~ '^([01]\d|2[0-3]):[0-5]\d$'),
  is_active boolean not null default true
);

-- == keys and policies ==

alter table store_operating_hours add foreign key (store_id) references stores (id) on delete cascade;
alter table store_closure_exceptions add foreign key (store_id) references stores (id) on delete cascade;

create index on store_operating_hours (store_id, day_of_week);
create index on store_closure_exceptions (store_id, exception_date);

select app.members('store_operating_hours', '{view_ecommerce}', app.permissions_to('run_online_store'), rights := 'insert, delete');
select app.members('store_closure_exceptions', '{view_ecommerce}', app.permissions_to('run_online_store'));

-- == procedures ==

/** Replaces the week. The old rows stay as inactive history. */
create function set_operating_hours(p_store_id uuid, p_slots jsonb) returns setof store_operating_hours
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_to(p_store_id, 'run_online_store');
  perform pg_advisory_xact_lock(hashtext('operating hours ' || p_store_id));
  update store_operating_hours set is_active = false where store_id = p_store_id and is_active;
  return query
  insert into store_operating_hours (store_id, day_of_week, slot_number, open_time, close_time, is_closed)
  select p_store_id, s.day_of_week, coalesce(s.slot_number, 1), s.open_time, s.close_time,
    coalesce(s.is_closed, false)
  from jsonb_populate_recordset(null::store_operating_hours, p_slots) s
  returning *;
end $$;
select app.callable('set_operating_hours');

/**
 * The periods that begin on a day, in local time. Special hours without both times leave the week in force. A store that
 * has never set a week is always open.
 */
create function app.opening_periods(store uuid, day date) returns table (opens timestamp, closes timestamp)
language sql stable set search_path = public as $$
  with exceptions as (
    select exception_type, open_time, close_time from store_closure_exceptions
    where store_id = store and is_active and exception_date = day
      and (exception_type = 'closed' or (open_time is not null and close_time is not null))
  ), slots as (
    select open_time, close_time from exceptions
    where not exists (select from exceptions where exception_type = 'closed')
    union all
    select open_time, close_time from store_operating_hours
    where store_id = store and is_active and not is_closed and day_of_week = extract(dow from day)
      and not exists (select from exceptions)
    union all
    select '00:00', '00:00' where not exists (select from exceptions)
      and not exists (select from store_operating_hours where store_id = store and is_active)
  )
  select day + open_time::time, day + (close_time::time <= open_time::time)::integer + close_time::time from slots
$$;

/**
 * The week as customers read it, such as "Mon–Fri 09:00–17:00, Sat 10:00–14:00, Thu 14 Jan closed"; null for a store that
 * never set one, unless it is about to close for a day.
 */
create function app.opening_hours(store uuid) returns text language sql stable set search_path = public as $$
  with days as (
    select (day_of_week + 6) % 7 + 1 as day, string_agg(
      case when open_time = close_time then 'all day' else open_time || '–' || close_time end, ' and ' order by open_time) as hours
    from store_operating_hours where store_id = store and is_active and not is_closed group by 1
  ), runs as (
    select hours, min(day) as first, max(day) as last
    from (select *, day - row_number() over (partition by hours order by day) as run from days) d group by hours, run
  ), week as (
    select string_agg(names[first] || case when last > first then '–' || names[last] else '' end || ' ' || hours, ', ' order by first) as text
    from runs, (values ('{Mon,Tue,Wed,Thu,Fri,Sat,Sun}'::text[])) week (names)
  ), exceptions as (
    select string_agg(to_char(exception_date, ', Dy FMDD Mon ')
      || case exception_type when 'closed' then 'closed' else open_time || '–' || close_time end, '' order by exception_date, open_time) as text
    from store_closure_exceptions
    where store_id = store and is_active and exception_date between app.store_day(store) and app.store_day(store) + 7
  )
  select coalesce(hours || exceptions.text, hours) from week, exceptions, coalesce(week.text, case
    when exceptions.text <> '' and not exists (select from store_operating_hours where store_id = store and is_active)
      then 'usual hours' end) hours
$$;

/** Where and when a store hands over what is picked up. A city or phone number alone is no address. */
create function app.pickup_of(shop stores) returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object('hours', app.opening_hours(shop.id), 'phone', nullif(trim(shop.phone), ''),
    'address', case when place <> '' then concat_ws(', ', place,
      case when strpos(lower(place), lower(shop.city)) = 0 then nullif(shop.city, '') end, nullif(shop.phone, '')) end)
  from trim(coalesce(nullif(shop.full_address, ''), shop.address, '')) place
$$;

create function check_store_is_open(store_id_param uuid, check_time_param timestamptz default now())
returns jsonb language plpgsql stable security definer set search_path = public as $$
declare
  shop stores := app.public_store(store_id_param);
  zone text := app.store_time_zone(shop.id);
  moment timestamp := coalesce(check_time_param, now()) at time zone zone;
  closure store_closure_exceptions;
  is_open boolean;
  accepts boolean;
  next_open timestamp;
begin
  if shop.online_store_enabled is false or shop.online_store_status = 'closed' then
    return jsonb_build_object('is_open', false, 'is_online_enabled', shop.online_store_enabled is not false,
      'can_accept_orders', false, 'next_open_time', null,
      'message', case when shop.online_store_enabled is false then 'This store is not selling online'
        else coalesce(nullif(trim(shop.closure_message), ''), 'This store is temporarily closed') end);
  end if;

  select * into closure from store_closure_exceptions e
  where e.store_id = shop.id and e.is_active and e.exception_type = 'closed' and e.exception_date = moment::date;
  is_open := closure.id is null and exists (
    select from generate_series(0, 1) back, app.opening_periods(shop.id, moment::date - back) p
    where moment >= p.opens and moment < p.closes);
  accepts := is_open or (closure.id is null and shop.accept_orders_when_closed is not false);

  -- Two months outlast a seasonal break, and bound what a visitor's question costs.
  for ahead in 0..62 loop
    exit when is_open or next_open is not null;
    select min(p.opens) into next_open from app.opening_periods(shop.id, moment::date + ahead) p
    where p.opens > moment;
  end loop;

  return jsonb_build_object('is_open', is_open, 'is_online_enabled', true, 'can_accept_orders', accepts,
    'next_open_time', next_open at time zone zone,
    'message', case
      when is_open then 'Open now'
      when closure.id is not null then concat_ws(': ', 'Closed today', nullif(trim(closure.reason), ''))
      when accepts then 'Closed now. Your order will be handled when the store opens.'
      else 'Closed now' end);
end $$;
select app.callable('check_store_is_open', true);
comment on function check_store_is_open is
  '{{ is_open: boolean; is_online_enabled: boolean; can_accept_orders: boolean; next_open_time: string | null; message: string }}';

/**
 * Under the minimum an order is refused. From there to just under the small-order threshold it is not `valid` as
 * it stands, but `can_proceed_with_fee`; `minimum_required` is then the threshold.
 */
create function validate_order_threshold(store_id_param uuid, order_total_param numeric, order_type_param text)
returns jsonb language plpgsql stable security definer set search_path = public as $$
declare
  shop stores := app.public_store(store_id_param);
  minimum numeric := coalesce(
    case order_type_param when 'delivery' then shop.min_delivery_amount else shop.min_pickup_amount end, 0);
  is_refused boolean := order_total_param < minimum;
  pays_fee boolean := not is_refused
    and coalesce(order_total_param < shop.small_order_threshold and shop.small_order_fee > 0, false);
  required_amount numeric := case when pays_fee then shop.small_order_threshold else minimum end;
begin
  if (order_type_param in ('delivery', 'pickup') and order_total_param between 0 and 1e15) is not true then
    raise exception 'An order needs a total, and is for delivery or pickup' using errcode = '22023';
  end if;
  return jsonb_build_object('valid', not (is_refused or pays_fee), 'minimum_required', required_amount,
    'shortfall', greatest(required_amount - order_total_param, 0), 'can_proceed_with_fee', pays_fee,
    'small_order_fee', case when pays_fee then shop.small_order_fee else 0 end,
    'message', case
      when is_refused then format('The order is below the minimum for %s', order_type_param)
      when pays_fee then 'A small order fee will be added'
      else 'The order meets the minimum' end);
end $$;
select app.callable('validate_order_threshold', true);
comment on function validate_order_threshold is
  '{{ valid: boolean; minimum_required: number; shortfall: number; message: string; can_proceed_with_fee: boolean; small_order_fee: number }}';
