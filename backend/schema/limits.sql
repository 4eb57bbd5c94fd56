-- How many requests each store makes in a minute, and how many it may.

create table app.throttle_config (
  id integer primary key default 1 check (id = 1),
  mode text not null check (mode in ('off', 'log', 'enforce')),
  write_limit_per_min integer not null,
  read_limit_per_min integer not null
);

create table app.request_counts (
  minute timestamptz not null,
  store_id uuid not null,
  verb_class text not null check (verb_class in ('read', 'write')),
  requests integer not null,
  -- Judged by the limit of that minute, which may have changed since.
  exceeded boolean not null,
  primary key (minute, store_id, verb_class)
);

-- == keys and policies ==

-- == procedures ==

/** The saved settings, or the defaults while none were saved. */
create function app.throttle() returns app.throttle_config language sql stable as $$
  select coalesce((select c from app.throttle_config c), row(1, 'log', 300, 3000)::app.throttle_config)
$$;

create function app.request_limit(verb_class text) returns integer language sql stable as $$
  select case verb_class when 'write' then write_limit_per_min else read_limit_per_min end from app.throttle()
$$;

/**
 * The store that a request counts against. It is always one of the caller's own: the context is a header that
 * anybody can send, and must neither use up another client's limit nor escape one's own.
 */
create function app.metered_store() returns uuid
language plpgsql stable security definer set search_path = public as $$
declare
  context text := nullif(current_setting('request.headers', true), '')::jsonb ->> 'x-store-context';
begin
  if app.is_everywhere() then return null; end if;
  return (select store_id from app.memberships() order by store_id::text = context desc, store_id limit 1);
end $$;

/** Adds a server process's counts. Returns the settings, the time, and this minute's writes of all processes. */
create function app.add_request_counts(counts jsonb) returns json language plpgsql as $$
begin
  insert into app.request_counts as total (minute, store_id, verb_class, requests, exceeded)
  select to_timestamp(c.minute * 60), c.store, c.verb, c.requests, c.requests > app.request_limit(c.verb)
  from jsonb_to_recordset(counts) c (minute bigint, store uuid, verb text, requests integer)
  order by 1, 2, 3
  on conflict (minute, store_id, verb_class) do update
  set requests = total.requests + excluded.requests,
    exceeded = total.exceeded or total.requests + excluded.requests > app.request_limit(total.verb_class);
  return (
    select json_build_object('mode', mode, 'writeLimit', write_limit_per_min,
      'now', extract(epoch from app.now()) * 1000,
      'writes', (select coalesce(json_object_agg(store_id, requests), '{}') from app.request_counts
        where minute = date_trunc('minute', app.now()) and verb_class = 'write'))
    from app.throttle());
end $$;

create function app.require_observer() returns void language plpgsql stable as $$
begin
  if not app.is_operator('observability') then perform app.refuse('not_authorized'); end if;
end $$;

create function platform_get_throttle_config() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_observer();
  return to_jsonb(app.throttle()) - 'id';
end $$;
select app.callable('platform_get_throttle_config');
comment on function platform_get_throttle_config is
  '{{ mode: "off" | "log" | "enforce"; write_limit_per_min: number; read_limit_per_min: number }}';

/** Null leaves a setting as it is. Starting to enforce takes a mailed code. */
create function platform_set_throttle_config(
  p_mode text default null, p_write_limit integer default null, p_read_limit integer default null,
  p_otp_code text default null
) returns jsonb language plpgsql security definer set search_path = public as $$
declare
  config app.throttle_config;
begin
  perform app.require_observer();
  if p_mode not in ('off', 'log', 'enforce') then raise exception 'invalid_mode'; end if;
  if p_write_limit not between 1 and 100000 then raise exception 'invalid_write_limit'; end if;
  if p_read_limit not between 1 and 1000000 then raise exception 'invalid_read_limit'; end if;
  insert into app.throttle_config select * from app.throttle() on conflict do nothing;
  select * into config from app.throttle_config for update;
  if p_mode = 'enforce' and config.mode <> 'enforce' then
    if nullif(trim(p_otp_code), '') is null then raise exception 'otp_required'; end if;
    begin
      perform app.confirm('throttle_enforce', p_otp_code);
    exception when sqlstate 'WRONG' then
      raise exception 'otp_invalid' using errcode = 'WRONG';
    end;
  end if;
  update app.throttle_config
  set mode = coalesce(p_mode, mode), write_limit_per_min = coalesce(p_write_limit, write_limit_per_min),
    read_limit_per_min = coalesce(p_read_limit, read_limit_per_min)
  returning * into config;
  perform app.audit_operator('SET_THROTTLE_CONFIG', 'throttle_config', null, to_jsonb(config) - 'id');
  return to_jsonb(config) - 'id';
end $$;
select app.callable('platform_set_throttle_config');
comment on function platform_set_throttle_config is
  '{{ mode: "off" | "log" | "enforce"; write_limit_per_min: number; read_limit_per_min: number }}';

/** The 25 peaks that came closest to their limit. */
create function platform_throttle_metrics(p_hours integer default 24) returns table (
  store_id uuid, store_name text, verb_class text, peak_per_min integer, limit_per_min integer,
  pct_of_limit integer, exceeded_count integer
) language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_observer();
  return query
  select s.id, s.store_name, c.verb_class, c.peak, c.allowed, round(100.0 * c.peak / c.allowed)::integer, c.minutes
  from (
    select r.store_id, r.verb_class, max(r.requests) as peak, app.request_limit(r.verb_class) as allowed,
      (count(*) filter (where r.exceeded))::integer as minutes
    from app.request_counts r where r.minute >= app.now() - p_hours * interval '1 hour'
    group by r.store_id, r.verb_class
  ) c join stores s on s.id = c.store_id
  order by c.peak::numeric / c.allowed desc, s.store_name limit 25;
end $$;
select app.callable('platform_throttle_metrics');
comment on function platform_throttle_metrics is '{{
  store_id: string; store_name: string; verb_class: string; peak_per_min: number; limit_per_min: number
  pct_of_limit: number | null; exceeded_count: number }[]}';

create function platform_saturation_metrics() returns json
language plpgsql stable security definer set search_path = public as $$
declare
  pool integer := current_setting('max_connections');
begin
  perform app.require_observer();
  -- The embedded database doesn't list its one connection, so this one is counted by hand.
  return (
    select json_build_object('connections_held', count(*) + 1, 'max_connections', pool,
      'pct_held', round(100.0 * (count(*) + 1) / pool),
      'connections_active', count(*) filter (where state = 'active') + 1,
      'idle_in_transaction', count(*) filter (where state like 'idle in transaction%'),
      'longest_txn_seconds', coalesce(greatest(floor(extract(epoch from now() - min(xact_start))), 0), 0),
      'queue_depth', (select count(*) from app.jobs where run_at <= app.now()))
    from pg_stat_activity where backend_type = 'client backend' and pid <> pg_backend_pid());
end $$;
select app.callable('platform_saturation_metrics');
comment on function platform_saturation_metrics is '{{
  connections_held: number; max_connections: number; pct_held: number | null; connections_active: number
  idle_in_transaction: number; longest_txn_seconds: number; queue_depth: number | null }}';
