-- The metadata of each stored file. Its content is in the data folder or a bucket, under the name `file`. The table is in `app`
-- because a hosted database may have a schema `storage` of its own.
create table app.files (
  id uuid primary key default gen_random_uuid(),
  bucket text not null,
  name text not null,
  file uuid not null,
  store_id uuid,
  person_id uuid,
  agency_id uuid,
  content_type text not null,
  size bigint not null,
  cache_seconds integer not null default 3600,
  -- Set when its deletion was requested while a row still referred to it.
  unwanted_since timestamptz,
  -- Set while a browser may still be sending it to the bucket, whose address works until then.
  awaited_until timestamptz,
  -- Set for pictures from before browsers left out where they were taken, until the server does so.
  tells_place boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  constraint files_bucket_name_key unique (bucket, name)
);

-- The app's public URL at its last start: stored file URLs begin with it.
create table app.last_address (
  address text not null
);

-- == keys and policies ==

alter table app.files add constraint files_store_id_fkey foreign key (store_id) references stores (id) on delete set null;

create index on app.files (store_id);
create index on app.files (person_id) where person_id is not null;
create index on app.files (agency_id) where agency_id is not null;
create index on app.files (awaited_until) where awaited_until is not null;

-- == procedures ==

/** Whether the caller may write and delete the files of this store, person or agency, and read the private ones. */
create function app.owns_files(store uuid, person uuid, agency uuid, writing boolean default true)
returns boolean language sql stable security definer set search_path = public as $$
  select app.is_service() or coalesce(case
    when store is not null then app.may(store)
    when person is not null then person = app.user_id()
    when agency is not null then app.may_agency(agency, 'merchants', writing)
  end, false)
$$;

/** How much a store, a person or an agency keeps here. */
create function app.stored_bytes(store uuid, person uuid, agency uuid) returns bigint
language sql stable set search_path = public as $$
  select case when store is not null then (select storage_bytes from stores where id = store)
    else (select coalesce(sum(size), 0) from app.files where person_id = person or agency_id = agency) end::bigint
$$;

/**
 * Whether any row still refers to a file. Searches every column whose name suggests that it holds URLs or documents, so
 * that new tables are covered automatically.
 */
create function app.file_in_use(path text) returns boolean
language plpgsql stable security definer set search_path = public as $$
declare
  place record;
  is_used boolean;
begin
  for place in
    select c.oid::regclass as source, string_agg(format('strpos(%I::text, $1) > 0', a.attname), ' or ') as test
    from pg_class c join pg_attribute a on a.attrelid = c.oid
    where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'p') and a.attnum > 0 and not a.attisdropped
      and a.atttypid in ('text'::regtype, 'text[]'::regtype, 'json'::regtype, 'jsonb'::regtype)
      and a.attname ~ 'image|url|media|logo|avatar|icon|photo|attachment|r2_key|content|blocks|description|brand|settings|info|dossier|documents|overrides|answers'
    group by c.oid
  loop
    execute format('select exists (select from %s where %s)', place.source, place.test) into is_used using path;
    if is_used then return true; end if;
  end loop;
  return false;
end $$;

/** Keeps each store's storage total up to date. */
create function app.weigh_file() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if tg_op <> 'INSERT' then
    update stores set storage_bytes = greatest(0, storage_bytes - old.size) where id = old.store_id;
  end if;
  if tg_op <> 'DELETE' then
    update stores set storage_bytes = storage_bytes + new.size where id = new.store_id;
  end if;
  return null;
end $$;
create trigger weigh after insert or delete or update of size, store_id on app.files for each row execute function app.weigh_file();

/**
 * Replaces the server's former address in all stored URLs of files and functions. Triggers are off meanwhile, since the
 * rows don't change in substance.
 */
create function app.move_addresses(former text, present text) returns void language plpgsql set search_path = public as $$
declare
  pattern constant text := former || '/(storage|functions)/v1/';
  place record;
  is_affected boolean;
begin
  for place in
    select c.oid::regclass as source,
      string_agg(format('%1$I = regexp_replace(%1$I::text, $1, $2, ''g'')::%2$s', a.attname, format_type(a.atttypid, a.atttypmod)), ', ') as assignments
    from pg_class c join pg_attribute a on a.attrelid = c.oid
    where c.relnamespace = 'public'::regnamespace and c.relkind = 'r' and a.attnum > 0 and not a.attisdropped and a.attgenerated = ''
      and a.atttypid in ('text'::regtype, 'text[]'::regtype, 'json'::regtype, 'jsonb'::regtype)
    group by c.oid
  loop
    execute format('select exists (select from %s t where t::text ~ $1)', place.source) into is_affected using pattern;
    continue when not is_affected;
    execute format('alter table %s disable trigger user', place.source);
    execute format('update %s t set %s where t::text ~ $1', place.source, place.assignments) using pattern, present || '/\1/v1/';
    execute format('alter table %s enable trigger user', place.source);
  end loop;
end $$;
