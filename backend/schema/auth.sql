-- Accounts, sessions and mailed codes. Client roles have no access to this schema.
create schema auth;

-- The person's row in users holds the address.
create table auth.accounts (
  id uuid primary key,
  -- None for a person who has only ever signed in by mail.
  password_hash text,
  metadata jsonb not null default '{}',
  -- When the person proved that the address is theirs: by a mailed code or link.
  confirmed_at timestamptz,
  -- The store whose invitation opened the account, for as long as the person is a member there.
  opened_by uuid,
  -- The person was running a store before opening one took a confirmed address, so its staff are their own.
  keeps_staff boolean not null default false,
  last_sign_in_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

-- A refresh token is the session's id and generation, signed; no token is stored.
create table auth.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.accounts (id) on delete cascade,
  method text not null,
  generation integer not null default 1,
  refreshed_at timestamptz not null default now(),
  created_at timestamptz not null default now()
);
create index on auth.sessions (user_id);

-- One code a purpose and subject (an address or a person's id); a newer one replaces it.
create table auth.codes (
  purpose text not null,
  subject text not null,
  salt text not null,
  code_hash text not null,
  link_hash text not null unique,
  detail jsonb not null default '{}',
  tries integer not null default 0,
  expires_at timestamptz not null,
  primary key (purpose, subject)
);

-- Sign-ins whose person has also given the mailed code that operating an agency takes.
create table app.agency_sessions (
  session_id uuid not null references auth.sessions (id) on delete cascade,
  agency_id uuid not null,
  primary key (session_id, agency_id)
);

create table app.declined_mails (
  email text not null,
  kind text not null,
  declined_at timestamptz not null default now(),
  primary key (email, kind)
);

create unlogged table auth.attempts (
  what text primary key,
  count integer not null default 1,
  ends_at timestamptz not null
);

-- == keys and policies ==

alter table auth.accounts add foreign key (id) references users (id) on delete cascade;
alter table auth.accounts add foreign key (opened_by) references stores (id) on delete set null;
alter table app.agency_sessions add foreign key (agency_id) references agencies (id) on delete cascade;

-- == procedures ==

/** Refuses to change the address of an account that can sign in: its owner signs in with it. */
create function auth.keep_address() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if not app.is_service() and exists (select from auth.accounts where id = old.id) then
    raise exception 'the email address of an account cannot be changed' using errcode = '42501';
  end if;
  return new;
end $$;
create trigger keep_address before update of email on users for each row
  when (new.email <> old.email) execute function auth.keep_address();

/** Anybody can sign up with any address, so nobody gives a right to an account before its address is confirmed. */
create function auth.require_confirmed() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  person uuid := to_jsonb(new) ->> tg_argv[0];
begin
  if not app.is_service() and person is distinct from app.user_id()
    and exists (select from auth.accounts where id = person and confirmed_at is null) then
    perform app.refuse('This person has not confirmed their email address yet.');
  end if;
  return null;
end $$;
create trigger require_confirmed after insert on user_stores for each row
  execute function auth.require_confirmed('user_id');
create trigger require_confirmed after insert or update of user_id on agency_members for each row
  execute function auth.require_confirmed('user_id');
create trigger require_confirmed after update of is_super_admin, is_developer on users for each row
  when (new.is_super_admin > old.is_super_admin or new.is_developer > old.is_developer)
  execute function auth.require_confirmed('id');

/**
 * Whoever signed up with somebody else's address may have let others into the stores that they opened with it. Once the
 * address is proven, its owner decides anew whom to let in. A store that was plainly in use keeps its staff.
 */
create function auth.end_given_access(person uuid) returns void language plpgsql set search_path = public as $$
declare
  own uuid[] := array(select s.id from stores s join auth.accounts a on a.id = s.owner_id where a.id = person and not a.keeps_staff);
begin
  -- Someone listed as staff without a membership gets one that is inactive.
  insert into user_stores (user_id, store_id, role, is_active)
  select id, store_id, coalesce(role, ''), false from users where store_id = any (own) and id <> person
  on conflict (user_id, store_id) do nothing;
  update user_stores set is_active = false where store_id = any (own) and user_id <> person and is_active;
  update user_invitations set status = 'revoked' where store_id = any (own) and status = 'pending';
  update api_keys set is_active = false where store_id = any (own) and is_active;
end $$;

/** Also ends the operator session and the realtime channels that belong to the session. */
create function auth.end_session() returns trigger language plpgsql security definer as $$
begin
  delete from app.operator_sessions where session_id = old.id;
  perform pg_notify('session_ended', old.id::text);
  return null;
end $$;
create trigger end_session after delete on auth.sessions for each row execute function auth.end_session();

/** Somebody whom their store activates again signs in anew, so that a phone lost before then stays signed out. */
create function auth.end_earlier_sessions() returns trigger language plpgsql security definer as $$
begin
  delete from auth.sessions where user_id = new.id;
  return null;
end $$;
-- Who joins another store, or opens their own, is activated by a procedure, and goes on in the session they did it in.
create trigger end_earlier_sessions after update of status on users for each row
  when (old.status = 'inactive' and new.status = 'active' and app.is_direct())
  execute function auth.end_earlier_sessions();

/** Counts an attempt; returns how many seconds to wait when there were too many, else 0. */
create function auth.attempt(attempt_key text, max_attempts integer, within interval) returns integer
language plpgsql as $$
declare
  wait integer;
begin
  delete from auth.attempts where what in (select what from auth.attempts where ends_at < now() for update skip locked);
  insert into auth.attempts as a (what, ends_at) values (attempt_key, now() + within)
  on conflict (what) do update set count = a.count + 1
  returning case when a.count > max_attempts then greatest(1, ceil(extract(epoch from a.ends_at - now())))::integer
    else 0 end into wait;
  return wait;
end $$;

/** Keeps a public form from being flooded: a request stores one row, and a sender 60 an hour. */
create function auth.limit_form() returns trigger language plpgsql security definer set search_path = public as $$
declare
  sender text := nullif(current_setting('request.headers', true), '')::jsonb ->> 'x-forwarded-for';
begin
  if app.is_service() then return null; end if;
  if (select count(*) from added) > 1 then raise exception 'Send one form at a time.'; end if;
  if auth.attempt(format('%s:%s', tg_table_name, coalesce(sender, 'unknown')), 60, interval '1 hour') > 0 then
    raise exception 'This form was sent too often from your network. Please try again in an hour.';
  end if;
  return null;
end $$;

create function app.one_row_a_sender(form regclass) returns void language plpgsql as $$
begin
  execute format('create trigger limit_form after insert on %s referencing new table as added
    for each statement execute function auth.limit_form()', form);
end $$;

/**
 * Counts a wrong code for a day. Nine are allowed for each account and purpose, so that a day's guessing finds one of the
 * million codes in less than one of 100,000 cases. A code that only proves an address opens nothing, and isn't counted.
 */
create function auth.count_guess(for_purpose text, for_subject text) returns void language sql as $$
  select auth.attempt('guess:' || for_purpose || ':' || for_subject, 9, interval '1 day')
  where for_purpose !~ '^(signup|application)'
$$;

create function auth.is_guessed_out(for_purpose text, for_subject text) returns boolean language sql stable as $$
  select exists (select from auth.attempts
    where what = 'guess:' || for_purpose || ':' || for_subject and count >= 9 and ends_at > now())
$$;

create function auth.code_hash(salt text, secret text) returns text language sql immutable as $$
  select encode(sha256(convert_to(salt || ':' || secret, 'UTF8')), 'hex')
$$;

/** Uses a code up. The outcome is ok, no_code, expired, locked or bad_code; five wrong tries lock the code. */
create function auth.use_code(for_purpose text, for_subject text, entered_code text, out outcome text, out detail jsonb)
language plpgsql as $$
declare
  stored_code auth.codes;
begin
  select * into stored_code from auth.codes c where c.purpose = for_purpose and c.subject = for_subject for update;
  outcome := case
    when stored_code.purpose is null then 'no_code'
    when stored_code.expires_at < now() then 'expired'
    when stored_code.tries >= 5 or auth.is_guessed_out(for_purpose, for_subject) then 'locked'
    when stored_code.code_hash <> auth.code_hash(stored_code.salt, entered_code) then 'bad_code'
    else 'ok' end;
  if outcome = 'ok' then
    detail := stored_code.detail;
    delete from auth.codes c where c.purpose = for_purpose and c.subject = for_subject;
  elsif outcome = 'bad_code' then
    update auth.codes c set tries = tries + 1 where c.purpose = for_purpose and c.subject = for_subject;
    perform auth.count_guess(for_purpose, for_subject);
  end if;
end $$;

/**
 * Counts a step-up code that is about to be compared. This takes a transaction of its own: a refusal undoes the one that it
 * ends, and requests that are sent at once may not share a try.
 */
create function auth.count_step_up(scope text, person uuid) returns void language plpgsql as $$
begin
  update auth.codes set tries = tries + 1 where purpose = 'step-up:' || scope and subject = person::text;
  if found then perform auth.count_guess('step-up:' || scope, person::text); end if;
end $$;

/** Takes back a try that was no wrong code. */
create function auth.forgive_step_up(scope text, person uuid) returns void language sql as $$
  update auth.codes set tries = tries - 1 where purpose = 'step-up:' || scope and subject = person::text;
  update auth.attempts set count = count - 1 where what = 'guess:step-up:' || scope || ':' || person;
$$;

/** Step-up check for sensitive procedures: raises unless the caller gives the code just mailed for this scope. */
create function app.confirm(scope text, code text) returns void
language plpgsql security definer set search_path = public as $$
declare
  person uuid := app.user_id();
begin
  if nullif(trim(code), '') is null then raise exception 'step_up_required'; end if;
  -- `asCaller` counts the try, and then runs the same work again.
  if current_setting('app.counted_step_up', true) is distinct from scope then
    raise exception 'this try has not been counted' using errcode = 'COUNT', detail = scope;
  end if;
  delete from auth.codes c
  where c.purpose = 'step-up:' || scope and c.subject = person::text and c.expires_at > now() and c.tries <= 5
    and c.code_hash = auth.code_hash(c.salt, trim(code))
    and not exists (select from auth.attempts where what = 'guess:' || c.purpose || ':' || c.subject and count > 9 and ends_at > now());
  if not found then
    raise exception 'That code is wrong or has expired.' using errcode = 'WRONG';
  end if;
  perform auth.forgive_step_up(scope, person);
end $$;

create function has_agency_session(p_agency_id uuid, p_user_id uuid default null) returns boolean
language sql stable security definer set search_path = public as $$
  select coalesce(p_user_id = app.user_id(), true)
    and exists (select from app.agency_sessions where agency_id = p_agency_id and session_id = app.session_id())
$$;
select app.callable('has_agency_session');
