-- The job queue and the state of recurring jobs. See backend/server/jobs/README.md.

/** A row lives until its job has succeeded or failed for good. */
create table app.jobs (
  id bigint generated always as identity primary key,
  name text not null,
  payload jsonb not null,
  store_id uuid,
  key text,
  -- While the job runs this is the end of its lease, so the job of a crashed worker becomes due again.
  run_at timestamptz not null,
  lease uuid,
  started boolean not null default false,
  attempts integer not null default 0,
  last_error text,
  created_at timestamptz not null default now()
);

/** When each schedule fires next: one row, or one for each store. */
create table app.schedules (
  name text not null,
  store_id uuid,
  next_at timestamptz not null,
  unique nulls not distinct (name, store_id)
);

/** What one process at a time may do outside a transaction, such as renewing a provider's token. */
create table app.leases (
  name text primary key,
  holder uuid not null,
  ends_at timestamptz not null
);

/** The clock of everything that is timed. Tests replace it to move time forward. */
create function app.now() returns timestamptz language sql stable as $$ select now() $$;

/** The calendar day of a moment on the store's clocks, by default today's. Journal entries are dated by it. */
create function app.store_day(store uuid, moment timestamptz default app.now()) returns date
language sql stable set search_path = public as $$
  select (moment at time zone app.store_time_zone(store))::date
$$;

-- == keys and policies ==

alter table app.schedules add foreign key (store_id) references stores (id) on delete cascade;

create index on app.jobs (run_at, id);
create index on app.jobs (name, key, id) where key is not null;
create unique index jobs_waiting_key on app.jobs (name, key) where key is not null and not started;

-- == procedures ==

/** In place of a foreign key, whose check would cost every sale that emits an event more than its job does. */
create function app.drop_jobs_of_store() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  delete from app.jobs where store_id = old.id;
  return null;
end $$;
create trigger drop_jobs after delete on stores for each row execute function app.drop_jobs_of_store();

/** Adds a job in the caller's transaction. It replaces a job of the same name and key that has not started. */
create function app.enqueue(
  job text, payload jsonb default '{}', run_at timestamptz default null, key text default null,
  store uuid default null
) returns void language plpgsql security definer set search_path = public as $$
#variable_conflict use_column
begin
  insert into app.jobs (name, payload, run_at, key, store_id)
  values (job, enqueue.payload, coalesce(enqueue.run_at, app.now()), enqueue.key, store)
  on conflict (name, key) where key is not null and not started
  do update set payload = excluded.payload, run_at = excluded.run_at;
end $$;

/** Removes the waiting jobs of this name and key; one that is running finishes. */
create function app.cancel_job(job text, job_key text) returns void
language sql security definer set search_path = public as $$
  delete from app.jobs where name = job and key = job_key and lease is null
$$;

/**
 * Leases the job that has been due longest. Jobs of one name and key run one after the other. What is busy is a job's
 * name, its name and store, or its name and the endpoint in its payload.
 */
create function app.claim_job(busy jsonb, lease_seconds integer) returns setof app.jobs
-- A plan made while the queue was short would compare every job with every other.
language plpgsql set search_path = public set plan_cache_mode = force_custom_plan as $$
begin
  return query
  update app.jobs set lease = gen_random_uuid(), run_at = app.now() + make_interval(secs => lease_seconds),
    started = true, attempts = attempts + 1
  where id = (
    select j.id from app.jobs j
    where j.run_at <= app.now() and not busy ?| array[
        j.name, j.name || ' ' || j.store_id, j.name || ' ' || (j.payload ->> 'endpointId')]
      and (j.key is null or not exists (
        select from app.jobs older where older.name = j.name and older.key = j.key and older.id < j.id))
    order by j.run_at, j.id limit 1 for update skip locked)
  returning *;
end $$;

/**
 * The name by which the database knows a time zone, or null. Browsers use old names such as "Asia/Calcutta", which some systems
 * have only in a package of their own.
 */
create function app.zone_name(zone text) returns text language plpgsql stable as $$
begin
  perform now() at time zone zone;
  return zone;
exception when invalid_parameter_value then
  return jsonb '{
    "Africa/Asmera": "Africa/Asmara", "America/Buenos_Aires": "America/Argentina/Buenos_Aires",
    "America/Catamarca": "America/Argentina/Catamarca", "America/Cordoba": "America/Argentina/Cordoba",
    "America/Godthab": "America/Nuuk", "America/Indianapolis": "America/Indiana/Indianapolis",
    "America/Jujuy": "America/Argentina/Jujuy", "America/Louisville": "America/Kentucky/Louisville",
    "America/Mendoza": "America/Argentina/Mendoza", "Asia/Calcutta": "Asia/Kolkata", "Asia/Katmandu": "Asia/Kathmandu",
    "Asia/Rangoon": "Asia/Yangon", "Asia/Saigon": "Asia/Ho_Chi_Minh", "Atlantic/Faeroe": "Atlantic/Faroe",
    "Europe/Kiev": "Europe/Kyiv", "Pacific/Enderbury": "Pacific/Kanton", "Pacific/Ponape": "Pacific/Pohnpei",
    "Pacific/Truk": "Pacific/Chuuk"}' ->> zone;
end $$;

/** A store's time zone; the default one where it has none, or one that the database doesn't know. */
create function app.store_time_zone(store uuid) returns text
language sql stable security definer set search_path = public as $$
  select coalesce((select app.zone_name(nullif(timezone, '')) from stores where id = store), 'America/New_York')
$$;

/** The next full minute or hour, or the next time that a zone's clocks show the time of day. */
create function app.next_occurrence(every text, time_of_day time, zone text) returns timestamptz
language sql stable as $$
  select case when every = 'day' then (
    select min(moment) from generate_series(0, 2) days,
      lateral (select ((app.now() at time zone zone)::date + days + time_of_day) at time zone zone) m (moment)
    where moment > app.now())
  else date_trunc(every, app.now(), 'UTC') + ('1 ' || every)::interval end
$$;

/**
 * Queues a mail from the platform: {to, subject, text: [paragraphs], button: {label, url}, note, from, replyTo}, where
 * replyTo is "support" where the mail asks for a reply. Name the store when writing to its merchant, who may
 * know the platform only under an agency's name. With `agencyId` the button opens that agency's console at its own address.
 */
create function app.queue_mail(
  letter jsonb, run_at timestamptz default null, key text default null, store uuid default null
) returns void language sql as $$
  select app.enqueue('mail.letter', jsonb_strip_nulls(letter), run_at, key, store)
  where nullif(trim(letter ->> 'to'), '') is not null
$$;

/**
 * Queues a store's message to a customer: {to, subject, text: [paragraphs], button: {label, url}, note}. With `orderId` its
 * button leads to that order in the storefront.
 */
create function app.queue_customer_message(store uuid, message jsonb) returns void language sql as $$
  select app.enqueue('mail.customer-message', jsonb_strip_nulls(message), store => store)
  where nullif(trim(message ->> 'to'), '') is not null
$$;
