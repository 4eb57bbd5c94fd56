-- The status monitor's checks and incidents, and the operators' view of the error log.

create table system_error_logs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  environment text not null default 'production',
  source text not null,
  error_code text,
  message text,
  detail jsonb,
  occurrence_count integer not null default 1,
  first_seen_at timestamptz not null default now(),
  last_seen_at timestamptz not null default now(),
  resolved_at timestamptz
);

create table api_status_checks (
  id uuid primary key default gen_random_uuid(),
  checked_at timestamptz not null default now(),
  overall text not null check (overall in ('ok', 'degraded', 'down')),
  latency_ms integer,
  results jsonb not null
);

create table status_incidents (
  id uuid primary key default gen_random_uuid(),
  title text not null,
  body text,
  status text not null default 'investigating'
    check (status in ('investigating', 'identified', 'monitoring', 'resolved', 'maintenance')),
  severity text not null default 'minor' check (severity in ('minor', 'major', 'maintenance')),
  affected_workers text[] not null default '{}',
  published boolean not null default false,
  acknowledged boolean not null default false,
  auto_created boolean not null default false,
  created_by text,
  starts_at timestamptz not null default now(),
  resolved_at timestamptz,
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table system_error_logs add constraint system_error_logs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on system_error_logs (last_seen_at desc);
create index on system_error_logs (first_seen_at);
create unique index system_error_logs_open_key on system_error_logs (source, coalesce(error_code, ''), md5(coalesce(message, '')),
  coalesce(store_id, '00000000-0000-0000-0000-000000000000')) where resolved_at is null;

create index on api_status_checks (checked_at desc);
create index on status_incidents (created_at desc);

select app.operators('system_error_logs', 'observability');

select app.operators('api_status_checks', 'observability');
select app.operators('status_incidents', 'observability', 'select, insert, update, delete');

comment on column api_status_checks.overall is '{"ok" | "degraded" | "down"}';
comment on column api_status_checks.results is
  '{{ workers?: Record<string, { status: string; latency_ms: number | null }> }}';

-- == procedures ==

/** One row a distinct failure. Anyone may report one, so sizes and the number of new rows an hour are bounded. */
create function log_system_error(
  p_source text, p_message text, p_error_code text default null, p_detail jsonb default null, p_store_id uuid default null, p_environment text default null
) returns void language plpgsql security definer set search_path = public as $$
begin
  insert into system_error_logs as error_log (source, message, error_code, detail, store_id, environment)
  select coalesce(left(p_source, 200), 'unknown'), left(p_message, 1000), left(p_error_code, 100),
    case when length(p_detail::text) > 4000 then jsonb_build_object('detail', left(p_detail::text, 3500)) else p_detail end,
    (select id from stores where id = p_store_id), coalesce(left(p_environment, 20), 'production')
  -- The cap is for clients: a visitor who fills the log must not hide the backend's own failures.
  where app.is_service()
    or (select count(*) from system_error_logs where first_seen_at > now() - interval '1 hour') < 500
    or exists (select from system_error_logs where source = left(p_source, 200) and message = left(p_message, 1000) and resolved_at is null)
  on conflict (source, coalesce(error_code, ''), md5(coalesce(message, '')), coalesce(store_id, '00000000-0000-0000-0000-000000000000')) where resolved_at is null
  do update set occurrence_count = error_log.occurrence_count + 1, last_seen_at = now(), detail = coalesce(excluded.detail, error_log.detail);
end $$;
select app.callable('log_system_error', true);

-- == incidents ==

/** An incident's times and its origin are the backend's, whatever a client sent. */
create function app.stamp_incident() returns trigger language plpgsql as $$
begin
  if tg_op = 'UPDATE' then
    new.starts_at := old.starts_at;
    new.created_at := old.created_at;
    new.auto_created := old.auto_created;
    new.created_by := old.created_by;
  elsif app.is_direct() then
    new.starts_at := app.now();
    new.created_at := app.now();
    new.auto_created := false;
    new.created_by := 'super-admin';
  end if;
  new.resolved_at := case when new.status = 'resolved' then coalesce(old.resolved_at, app.now()) end;
  return new;
end $$;
create trigger stamp before insert or update on status_incidents
  for each row execute function app.stamp_incident();

/** Mails the operators who watch the platform. */
create function app.alert_operators(subject text, body text) returns void
language sql set search_path = public as $$
  select app.mail_operators('observability', jsonb_build_object('subject', subject, 'text', jsonb_build_array(body),
    'button', jsonb_build_object('label', 'Open Infrastructure Health', 'url', '/super/infra')))
$$;

/**
 * The monitor is down when the platform is, so it notes the checks that it has missed once it runs again. Time enough
 * for a restart passes without one.
 */
create function app.note_missed_checks() returns void language sql set search_path = public as $$
  insert into api_status_checks (checked_at, overall, results)
  select missed_time, 'down', '{}' from (select max(checked_at) as at from api_status_checks) last,
    generate_series(greatest(last.at + interval '5 minutes', app.now() - interval '30 days'),
      app.now() - interval '150 seconds', interval '5 minutes') missed_time
  where last.at is not null
$$;

/** Stores a check. A failure of 5 minutes opens an incident, one of 10 publishes it, a clean check resolves it. */
create function app.record_status_check(workers jsonb, total_ms integer) returns text
language plpgsql set search_path = public as $$
declare
  failing text[] := array(select key from jsonb_each(workers) where value ->> 'status' <> 'ok' order by key);
  verdict text := case when failing = '{}' then 'ok'
    when cardinality(failing) * 2 > (select count(*) from jsonb_each(workers)) then 'down' else 'degraded' end;
  gravity text := case verdict when 'down' then 'major' else 'minor' end;
  headline text := case verdict when 'down' then 'Major outage' else 'Partial outage' end;
  failing_since timestamptz;
  outage_length interval;
begin
  perform pg_advisory_xact_lock(hashtext('status monitor'));
  perform app.note_missed_checks();
  insert into api_status_checks (checked_at, overall, latency_ms, results)
  values (app.now(), verdict, total_ms, jsonb_build_object('workers', workers));
  delete from api_status_checks where checked_at < app.now() - interval '90 days';

  if verdict = 'ok' then
    update status_incidents set status = 'resolved' where auto_created and status <> 'resolved';
    return verdict;
  end if;

  select min(checked_at) into failing_since from api_status_checks
  where checked_at > coalesce((select max(checked_at) from api_status_checks where overall = 'ok'), '-infinity');
  -- Checks don't start on the second: without this slack a threshold would often be met one check late.
  outage_length := app.now() - failing_since + interval '30 seconds';
  if outage_length < interval '5 minutes' then return verdict; end if;

  -- One incident for each failure, also when an operator has resolved it early.
  if not exists (
    select from status_incidents where auto_created and (status <> 'resolved' or starts_at >= failing_since)
  ) then
    insert into status_incidents
      (title, body, severity, affected_workers, auto_created, created_by, starts_at, created_at)
    values (headline, 'Some services are failing their health checks.', gravity, failing, true,
      'status-monitor', failing_since, app.now());
    perform app.alert_operators(headline,
      format('These services have failed their checks for 5 minutes: %s.', array_to_string(failing, ', ')));
  end if;
  -- Once an operator has edited it, the incident is theirs to word.
  update status_incidents
  set title = headline, severity = gravity, affected_workers = failing,
    published = published or outage_length >= interval '10 minutes'
  where auto_created and status <> 'resolved' and not acknowledged;
  return verdict;
end $$;

/** By UTC day. A lone failed check lowers the uptime, but only two in a row make the day a bad one. */
create function status_daily_uptime(p_days integer default 30)
returns table (day date, total integer, ok_count integer, worst text)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('observability');
  return query
  select c.day, count(*)::integer, (count(*) filter (where c.overall = 'ok'))::integer,
    case when bool_or(c.confirmed and c.overall = 'down') then 'down'
      when bool_or(c.confirmed and c.overall = 'degraded') then 'degraded' else 'ok' end
  from (
    select (checked_at at time zone 'UTC')::date as day, overall,
      lag(overall) over by_time <> 'ok' or lead(overall) over by_time <> 'ok' as confirmed
    from api_status_checks
    where checked_at >= date_trunc('day', app.now(), 'UTC') - (least(p_days, 90) - 1) * interval '24 hours'
    window by_time as (order by checked_at)
  ) c
  group by c.day order by c.day;
end $$;
select app.callable('status_daily_uptime');
comment on function status_daily_uptime is
  '{{ day: string; total: number; ok_count: number; worst: "ok" | "degraded" | "down" }[]}';

-- == the error log ==

create function list_system_errors(
  p_resolved boolean default false, p_source text default null, p_limit integer default 200,
  p_offset integer default 0
) returns table (
  id uuid, source text, error_code text, message text, occurrence_count integer, first_seen_at timestamptz,
  last_seen_at timestamptz, resolved_at timestamptz, store_id uuid, environment text, sample_detail jsonb
) language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('observability');
  return query
  select e.id, e.source, e.error_code, e.message, e.occurrence_count, e.first_seen_at, e.last_seen_at,
    e.resolved_at, e.store_id, e.environment, e.detail
  from system_error_logs e
  where (e.resolved_at is not null) = p_resolved and (p_source is null or e.source = p_source)
  order by e.last_seen_at desc, e.id limit least(p_limit, 1000) offset p_offset;
end $$;
select app.callable('list_system_errors');
comment on function list_system_errors is '{{
  id: string; source: string; error_code: string | null; message: string | null; occurrence_count: number
  first_seen_at: string; last_seen_at: string; resolved_at: string | null; store_id: string | null
  environment: string; sample_detail: Json | null }[]}';

create function system_error_summary() returns json
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('observability');
  return (
    select json_build_object('unique_unresolved', coalesce(sum(errors), 0),
      'total_occurrences', coalesce(sum(occurrences), 0),
      'top_source', (array_agg(source order by occurrences desc, source))[1])
    from (
      select source, count(*) as errors, sum(occurrence_count) as occurrences
      from system_error_logs where resolved_at is null group by source
    ) sources);
end $$;
select app.callable('system_error_summary');
comment on function system_error_summary is
  '{{ unique_unresolved: number; total_occurrences: number; top_source: string | null }}';

create function resolve_system_error(p_id uuid, p_resolved boolean default true) returns void
language plpgsql security definer set search_path = public as $$
declare
  entry system_error_logs;
begin
  perform app.require_operator('observability');
  select * into entry from system_error_logs where id = p_id for update;
  if not found then raise exception 'This error is no longer in the log.' using errcode = 'P0002'; end if;
  if p_resolved then
    update system_error_logs set resolved_at = coalesce(resolved_at, now()) where id = p_id;
    return;
  end if;
  -- A failure that came back after it was resolved has an open row already, which takes over this one's history.
  update system_error_logs
  set occurrence_count = occurrence_count + entry.occurrence_count,
    first_seen_at = least(first_seen_at, entry.first_seen_at),
    last_seen_at = greatest(last_seen_at, entry.last_seen_at)
  where resolved_at is null and id <> p_id and source = entry.source
    and coalesce(error_code, '') = coalesce(entry.error_code, '')
    and coalesce(message, '') = coalesce(entry.message, '') and store_id is not distinct from entry.store_id;
  if found then
    delete from system_error_logs where id = p_id;
  else
    update system_error_logs set resolved_at = null where id = p_id;
  end if;
end $$;
select app.callable('resolve_system_error');
