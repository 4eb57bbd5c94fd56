-- Loaded before every other file: who is calling, which stores they may see, and the helpers that create
-- the tables' row-level security policies.

do $$
declare
  client_role text;
begin
  foreach client_role in array array['anon', 'authenticated', 'service_role'] loop
    if not exists (select from pg_roles where rolname = client_role) then
      execute format('create role %I nologin noinherit', client_role);
    end if;
  end loop;
  -- Roles belong to the whole server: of two databases that alter one at the same time, the second fails.
  if not (select rolbypassrls from pg_roles where rolname = 'service_role') then
    alter role service_role bypassrls;
  end if;
end $$;

create schema app;
grant usage on schema app, public to anon, authenticated, service_role;
-- This default can only be revoked for all schemas at once.
alter default privileges revoke execute on functions from public;
alter default privileges in schema app grant execute on functions to anon, authenticated, service_role;
-- Some servers grant everything new in this schema to client roles.
alter default privileges in schema public revoke all on tables from anon, authenticated;
alter default privileges in schema public revoke execute on functions from anon, authenticated;
alter default privileges in schema public grant all on tables to service_role;
alter default privileges in schema public grant execute on functions to service_role;

-- == who is calling ==

create function app.claims() returns jsonb language sql stable as $$
  select coalesce(nullif(current_setting('request.jwt.claims', true), ''), '{}')::jsonb
$$;

create function app.user_id() returns uuid language sql stable as $$
  select nullif(app.claims() ->> 'sub', '')::uuid
$$;

create function app.session_id() returns uuid language sql stable as $$
  select nullif(app.claims() ->> 'session_id', '')::uuid
$$;

/** True inside the backend itself: an edge function or a job, not a person. */
create function app.is_service() returns boolean language sql stable as $$
  select current_setting('role') not in ('anon', 'authenticated')
$$;

/** True where a client writes the table itself; false inside a procedure that writes for it. Ask in triggers only. */
create function app.is_direct() returns boolean language sql stable as $$
  select current_user in ('anon', 'authenticated')
$$;

/** The `x-store-context` header: a store's id, '*' or null. */
create function app.store_context() returns text language sql stable as $$
  select nullif(coalesce(nullif(current_setting('request.headers', true), ''), '{}')::jsonb ->> 'x-store-context', '')
$$;

-- Console sessions whose second factor the backend has checked itself.
create table app.operator_sessions (
  session_id uuid primary key,
  user_id uuid not null,
  verified_at timestamptz not null default now(),
  expires_at timestamptz not null default now() + interval '12 hours'
);

/** An operator whose second factor was passed in this session, holding the capability when one is named. */
create function app.is_operator(capability text default null) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (
    select from users u
    join app.operator_sessions o on o.user_id = u.id and o.session_id = app.session_id() and o.expires_at > now()
    left join super_admin_roles r on r.user_id = u.id
    where u.id = app.user_id() and u.is_super_admin and u.status = 'active'
      and (capability is null or r.user_id is null or r.capabilities && array['all', capability])
  )
$$;

/** An operator whose request carries the all-stores mark. */
create function app.is_everywhere(capability text default null) returns boolean language sql stable as $$
  select app.store_context() = '*' and app.is_operator(capability)
$$;

/** Ends a procedure unless the caller is a verified operator, holding the capability when one is named. */
create function app.require_operator(capability text default null) returns void language plpgsql stable as $$
begin
  if not app.is_operator() then
    perform app.refuse('The operator console needs an operator account and its second factor.');
  elsif not app.is_operator(capability) then
    perform app.refuse(format('This requires the %s capability.', capability));
  end if;
end $$;

/**
 * Whether the all-stores mode stands in for a store's permissions. Whoever administers merchants reads a store.
 * Only a platform owner writes in one: its team and its payment settings both lead to its money.
 */
create function app.acts_everywhere(writing boolean) returns boolean language sql stable as $$
  select app.is_everywhere(case when writing then 'all' else 'merchant_admin' end)
$$;

-- == which stores ==

/** What a person holding this role in this store may do; the person's own list counts where the store lacks the role. */
create function app.granted(store uuid, role_name text, own jsonb) returns jsonb
language sql stable security definer set search_path = public as $$
  select case when role_name = 'owner' then '["all"]'::jsonb else coalesce(
    (select r.permissions from roles r where r.name = role_name and r.store_id = store),
    (select r.permissions from roles r where r.name = role_name and r.store_id is null), own, '[]') end
$$;

/**
 * The caller's stores with what they may do in each, whatever the request's store context. Every policy calls this:
 * in PL/pgSQL its plan is kept, which makes it eight times as fast as the same in SQL.
 */
create function app.memberships() returns table (store_id uuid, role text, permissions jsonb)
language plpgsql stable security definer set search_path = public as $$
declare
  me uuid := app.user_id();
begin
  return query
  with held_roles as (
    select m.store_id, m.role, m.permissions from user_stores m where m.user_id = me and m.is_active
    union all
    select s.id, 'owner', null from stores s where s.owner_id = me
    union all
    select u.store_id, u.role, u.permissions from users u
    where u.id = me and u.store_id is not null and not exists (select from user_stores m where m.user_id = me and m.store_id = u.store_id)
  )
  select h.store_id, h.role, case when h.role = 'owner' then '["all"]'::jsonb else coalesce(
    (select r.permissions from roles r where r.name = h.role and r.store_id = h.store_id),
    (select r.permissions from roles r where r.name = h.role and r.store_id is null), h.permissions, '[]') end
  -- Being deactivated by one store doesn't affect the stores that a person owns.
  from held_roles h where h.role = 'owner' or exists (select from users u where u.id = me and u.status = 'active');
end $$;

/** Whether a store's staff may work in it: the platform's operator closes it when suspending the merchant. */
create function app.is_open(store uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select is_active from stores where id = store
$$;

/**
 * Every store of the caller, whatever the store context; for an operator in all-stores mode every store there is.
 * Members of a suspended store still read its rows, but write none.
 */
create function app.own_stores(needed text[] default '{}', writing boolean default false) returns uuid[]
language plpgsql stable security definer set search_path = public as $$
begin
  if app.user_id() is null then return '{}'; end if;
  if app.acts_everywhere(writing) then
    return coalesce((select array_agg(id) from stores), '{}');
  end if;
  return coalesce((select array_agg(distinct m.store_id) from app.memberships() m
    where (needed = '{}' or m.permissions ? 'all' or m.permissions ?| needed)
      and (not writing or app.is_open(m.store_id))), '{}');
end $$;

/**
 * The stores whose rows a request may touch: those where the caller holds one of the permissions (any member when
 * none is named), narrowed to the request's store context. In the operator's all-stores mode every store, as
 * far as app.acts_everywhere allows.
 */
create function app.stores(needed text[] default '{}', writing boolean default false) returns uuid[]
language plpgsql stable security definer set search_path = public as $$
declare
  context text := app.store_context();
  permitted_stores uuid[];
begin
  if context = '*' and not app.acts_everywhere(writing) then return '{}'; end if;
  permitted_stores := app.own_stores(needed, writing);
  if context is null or context = '*' then return permitted_stores; end if;
  permitted_stores := coalesce((select array[one] from unnest(permitted_stores) one where one::text = context), '{}');
  -- Without an error, an update that finds no row would pass for saved.
  if writing and permitted_stores = '{}' then perform app.refuse_suspended(context); end if;
  return permitted_stores;
end $$;

/** Ends the request of somebody who works in the store, if it is suspended. */
create function app.refuse_suspended(store text) returns void language plpgsql stable as $$
begin
  if exists (select from unnest(app.own_stores()) one where one::text = store and not app.is_open(one)) then
    perform app.refuse('This store is suspended. Nobody can work in it until the platform activates it again.');
  end if;
end $$;

/** The store that a shopper or visitor is looking at; the platform's own without one, none if it is suspended. */
create function app.shop() returns uuid language plpgsql stable security definer set search_path = public as $$
declare
  context_store uuid := case when app.store_context() ~ '^[0-9a-fA-F-]{36}$' then app.store_context()::uuid
    else '00000000-0000-0000-0000-000000000001' end;
begin
  return (select id from stores where id = context_store and is_active);
end $$;

/** Whether the caller may act in one store, which nobody does in a suspended one; for procedures, which need no context. */
create function app.may(store uuid, variadic needed text[] default '{}') returns boolean
language sql stable security definer set search_path = public as $$
  select app.is_service() or exists (
    select from app.memberships() m
    where m.store_id = store and (needed = '{}' or m.permissions ? 'all' or m.permissions ?| needed)
  ) and app.is_open(store) or app.acts_everywhere(writing => true)
$$;

/** Ends a procedure unless the caller may act in the store. */
create function app.require(store uuid, variadic needed text[] default '{}') returns void
language plpgsql stable set search_path = public as $$
begin
  if store is null or not app.may(store, variadic needed) then
    perform app.refuse_suspended(store::text);
    perform app.refuse(case when app.may(store) and store is not null
      then 'Your role does not allow this action. Ask an owner or administrator for access.' else 'not authorized for store' end);
  end if;
end $$;

-- == which people ==

/** A role's rank in a store: nobody grants, changes or removes a role at or above their own. */
create function app.role_level(store uuid, role_name text) returns integer
language sql stable security definer set search_path = public as $$
  select case when lower(role_name) = 'owner' then 5 else coalesce(
    (select r.hierarchy_level from roles r where r.name = role_name and (r.store_id = store or r.store_id is null)
     order by r.store_id nulls last limit 1),
    case lower(role_name) when 'admin' then 4 when 'manager' then 3 when 'cashier' then 2 when 'staff' then 1 end,
    -- A store's own roles have no level: one that manages people ranks as a manager, or it could invite nobody.
    (select 3 from roles r where r.name = role_name and r.store_id = store and r.permissions ?| '{manage_users,all}'),
    0) end
$$;

/** The caller's own level in a store; -1 for someone who doesn't work there. */
create function app.level(store uuid) returns integer
language sql stable security definer set search_path = public as $$
  select case when app.is_service() or app.is_everywhere('all') then 9 else
    coalesce((select max(app.role_level(store, m.role)) from app.memberships() m where m.store_id = store), -1) end
$$;

/** Where a person works, and as what. */
create function app.workplaces(person uuid) returns table (store_id uuid, role text)
language sql stable security definer set search_path = public as $$
  select m.store_id, m.role from user_stores m where m.user_id = person and m.is_active
  union
  select s.id, 'owner' from stores s where s.owner_id = person
  union
  select u.store_id, u.role from users u where u.id = person and u.store_id is not null
    and not exists (select from user_stores m where m.user_id = u.id and m.store_id = u.store_id)
$$;

/** The people of the stores that a request may touch. */
create function app.colleagues(needed text[] default '{}') returns uuid[]
language plpgsql stable security definer set search_path = public as $$
declare
  mine uuid[] := app.stores(needed);
begin
  return coalesce((select array_agg(person) from (
    select m.user_id as person from user_stores m where m.store_id = any (mine)
    union
    select u.id from users u where u.store_id = any (mine)
    union
    select s.owner_id from stores s where s.id = any (mine)
  ) people where person is not null), '{}');
end $$;

-- == helpers for row-level security policies ==
-- A table without any of these stays closed to clients.

/** Enables row-level security on every table, which closes it until a policy is added. */
create function app.close_tables() returns void language plpgsql as $$
declare
  target regclass;
begin
  for target in select oid from pg_class where relnamespace = 'public'::regnamespace and relkind = 'r' loop
    execute format('alter table %s enable row level security', target);
  end loop;
end $$;

/**
 * A store's members: those holding one of `reads` may read, one of `writes` may write ('{}' is any member, null nobody).
 * Nobody writes where they may not read. `store` is the SQL that finds the row's store where it is not the column
 * store_id; `only_rows` narrows what may be written.
 */
create function app.members(
  target regclass, reads text[] default '{}', writes text[] default null, store text default 'store_id',
  rights text default 'insert, update, delete', only_rows text default 'true'
) returns void language plpgsql set search_path = public as $$
declare
  clause text := '%s = any ((select app.stores(%L, %L))::uuid[])';
  writing text := format(clause || ' and (%s)', store, writes, true, only_rows);
  act text;
begin
  if reads <> '{}' and (writes = '{}' or not writes <@ reads) then
    writing := writing || ' and ' || format(clause, store, reads, false);
  end if;
  execute format('alter table %s enable row level security', target);
  if reads is not null then
    execute format('grant select on %s to authenticated', target);
    execute format('create policy "members read" on %s for select to authenticated using (' || clause || ')',
      target, store, reads, false);
  end if;
  if writes is not null then
    foreach act in array string_to_array(rights, ', ') loop
      execute format('grant %s on %s to authenticated', act, target);
      execute format('create policy %I on %s for %s to authenticated %s', 'members ' || act, target, act,
        case when act = 'insert' then '' else format('using (%s)', writing) end
        || case when act = 'delete' then '' else format(' with check (%s)', writing) end);
    end loop;
  end if;
end $$;

/** Only the user whose id is in the column. */
create function app.person(target regclass, owner_column text default 'user_id', rights text default 'select, insert, update, delete')
returns void language plpgsql set search_path = public as $$
declare
  act text;
  mine text := format('%I = (select app.user_id())', owner_column);
begin
  execute format('alter table %s enable row level security', target);
  foreach act in array string_to_array(rights, ', ') loop
    execute format('grant %s on %s to authenticated', act, target);
    execute format('create policy %I on %s for %s to authenticated %s', 'person ' || act, target, act,
      case when act = 'insert' then '' else format('using (%s)', mine) end
      || case when act in ('insert', 'update') then format(' with check (%s)', mine) else '' end);
  end loop;
end $$;

/**
 * Everyone, signed in or not, reads the whole of the rows that the condition names. Where outsiders may read only some
 * columns, a view of the same name in the schema `seen` shows them those.
 */
create function app.visitors(target regclass, condition text default 'true') returns void
language plpgsql set search_path = public as $$
begin
  execute format('alter table %s enable row level security', target);
  execute format('grant select on %s to anon, authenticated', target);
  execute format('create policy "visitors read" on %s for select to anon, authenticated using (%s)', target, condition);
end $$;

/** Operators past their second factor, with the capability when one is named. */
create function app.operators(target regclass, capability text default null, rights text default 'select')
returns void language plpgsql set search_path = public as $$
declare
  act text;
  rule text := format('(select app.is_operator(%L))', capability);
begin
  execute format('alter table %s enable row level security', target);
  foreach act in array string_to_array(rights, ', ') loop
    execute format('grant %s on %s to authenticated', act, target);
    execute format('create policy %I on %s for %s to authenticated %s', 'operators ' || act, target, act,
      case when act = 'insert' then '' else format('using (%s)', rule) end
      || case when act in ('insert', 'update') then format(' with check (%s)', rule) else '' end);
  end loop;
end $$;

/** Every store in the all-stores mode of an operator who holds the capability, else none. */
create function app.all_stores(capability text) returns uuid[]
language plpgsql stable security definer set search_path = public as $$
begin
  if not app.is_everywhere(capability) then return '{}'; end if;
  return array(select id from stores);
end $$;

/** Operators who hold the capability read a tenant table across stores, in all-stores mode. */
create function app.across_stores(target regclass, capability text) returns void
language plpgsql set search_path = public as $$
begin
  execute format('create policy %I on %s for select to authenticated
    using (store_id = any ((select app.all_stores(%L))::uuid[]))', capability || ' reads', target, capability);
end $$;

/** Columns that no client role reads or writes: secrets and references to them. Call it after the table's other policy helpers. */
create function app.hide(target regclass, variadic hidden text[]) returns void
language plpgsql set search_path = public as $$
declare
  open_columns text;
  act text;
  client text;
begin
  select string_agg(quote_ident(attname), ', ') into open_columns from pg_attribute
  where attrelid = target and attnum > 0 and not attisdropped and attname <> all (hidden);
  foreach client in array array['anon', 'authenticated'] loop
    foreach act in array array['select', 'insert', 'update'] loop
      if has_table_privilege(client, target, act) then
        execute format('revoke %s on %s from %I', act, target, client);
        execute format('grant %s (%s) on %s to %I', act, open_columns, target, client);
      end if;
    end loop;
  end loop;
end $$;

/** Columns that clients read but never set: what decides about money, rights or approval. Sending the current value is accepted. */
create function app.fixed(target regclass, variadic columns text[]) returns void
language plpgsql set search_path = public as $$
declare
  one text;
  initial jsonb := '{}';
  expression text;
  value jsonb;
begin
  foreach one in array columns loop
    select pg_get_expr(d.adbin, d.adrelid) into expression from pg_attribute a left join pg_attrdef d on d.adrelid = a.attrelid and d.adnum = a.attnum
    where a.attrelid = target and a.attname = one;
    if not found then raise exception '% has no column %', target, one; end if;
    execute format('select to_jsonb(%s)', coalesce(expression, 'null::text')) into value;
    initial := initial || jsonb_build_object(one, value);
  end loop;
  execute format('create trigger fixed before insert or update on %s for each row execute function app.keep_fixed(%L)', target, initial);
end $$;

create function app.keep_fixed() returns trigger language plpgsql as $$
declare
  fixed_values jsonb := tg_argv[0];
  after jsonb;
  one text;
begin
  if not app.is_direct() then return new; end if;
  if tg_op = 'UPDATE' then fixed_values := to_jsonb(old); end if;
  after := to_jsonb(new);
  for one in select jsonb_object_keys(tg_argv[0]::jsonb) loop
    if after -> one <> fixed_values -> one and not (tg_op = 'INSERT' and after -> one = 'null') then
      raise exception 'permission denied for column "%" of table "%"', one, tg_table_name using errcode = '42501';
    end if;
  end loop;
  return new;
end $$;

/** The only columns of a table that clients may change. */
create function app.settable(target regclass, variadic columns text[]) returns void
language plpgsql set search_path = public as $$
declare
  open text := (select string_agg(quote_ident(one), ', ') from unnest(columns) one);
begin
  execute format('revoke update on %s from authenticated', target);
  execute format('grant update (%s) on %s to authenticated', open, target);
end $$;

/** Opens procedures to signed-in people, or to visitors too. */
create function app.callable(procedure_name text, visitors boolean default false) returns void
language plpgsql set search_path = public as $$
declare
  overload regprocedure;
begin
  for overload in select oid from pg_proc where proname = procedure_name and pronamespace = 'public'::regnamespace loop
    execute format('grant execute on function %s to authenticated', overload);
    if visitors then execute format('grant execute on function %s to anon', overload); end if;
  end loop;
  if overload is null then raise exception 'no procedure %', procedure_name; end if;
end $$;

/** How many bytes a column's values may have, by what its name says that they are. */
create function app.longest(field name, type regtype) returns integer language sql immutable as $$
  select case
    when type <> 'text'::regtype then 1000000
    when field ~ '(^|_)(name|email|phone|city|country|currency|sku|barcode|brand)$' then 1000
    when field ~ 'content|description|body|message|note|rationale|instructions|terms|footer|summary|reason|error|value'
      then 100000
    else 10000 end
$$;

create function app.refuse_long_text() returns trigger language plpgsql as $$
declare
  field text;
begin
  -- What other systems answer is kept as it is.
  if app.is_service() then return new; end if;
  select key into field from jsonb_each_text(to_jsonb(new)) order by octet_length(value) desc nulls last limit 1;
  raise exception 'The % is too long.', replace(field, '_', ' ') using errcode = '22001';
end $$;

/**
 * Refuses new and changed values in all columns of these types. In the two conditions, `%1$I` is the column and `%2$s`
 * its greatest length.
 */
create function app.bound_columns(guard name, types regtype[], refusal text, refused_new text, refused_change text) returns void
language plpgsql as $$
declare
  one record;
begin
  for one in
    select c.oid::regclass as target, string_agg(quote_literal(a.attname), ', ' order by a.attnum) as fields,
      string_agg(format(refused_new, a.attname, app.longest(a.attname, a.atttypid)), ' or ' order by a.attname) as odd,
      string_agg(format(refused_change, a.attname, app.longest(a.attname, a.atttypid)), ' or ' order by a.attname) as change
    from pg_class c join pg_attribute a on a.attrelid = c.oid
    where c.relnamespace = 'public'::regnamespace and c.relkind = 'r' and a.attnum > 0 and not a.attisdropped
      and a.attgenerated = '' and a.atttypid = any (types)
    group by c.oid
  loop
    execute format('create trigger %I before insert on %s for each row when (%s) execute function %s(%s)',
      guard, one.target, one.odd, refusal, one.fields);
    execute format('create trigger %I before update on %s for each row when (%s) execute function %s(%s)',
      guard || '_change', one.target, one.change, refusal, one.fields);
  end loop;
end $$;

/**
 * Gives every text, list and JSON column a greatest length for what is new or changed: one long text would make each
 * search and list that comes across it slow, for everybody. Older rows keep theirs.
 */
create function app.bound_texts() returns void language sql as $$
  select app.bound_columns('a_bound', '{text,text[],json,jsonb}', 'app.refuse_long_text', 'pg_column_size(new.%1$I) > %2$s',
    'pg_column_size(new.%1$I) > %2$s and new.%1$I::text is distinct from old.%1$I::text')
$$;

create function app.refuse_odd_number() returns trigger language plpgsql as $$
declare
  field text := (select one from unnest(tg_argv) one where abs((to_jsonb(new) ->> one)::numeric) >= 1e15 limit 1);
begin
  raise exception 'The % is too large, or no number.', replace(field, '_', ' ') using errcode = '22003';
end $$;

/**
 * Lets no NaN, infinite or absurdly large number into a table, whoever writes it: one of them would spoil every total
 * and balance that it is added to, for good. Rows that have one already can still be changed.
 */
create function app.bound_numbers() returns void language sql as $$
  select app.bound_columns('z_bound', '{numeric}', 'app.refuse_odd_number', 'abs(new.%1$I) >= 1e15',
    'abs(new.%1$I) >= 1e15 and coalesce(abs(old.%1$I) < 1e15, true)')
$$;

/** Gives every column that names a store an index, so that no store's request goes through the rows of all others. */
create function app.index_stores() returns void language plpgsql as $$
declare
  one record;
begin
  for one in select conrelid::regclass as target, attname from pg_constraint f
    join pg_attribute a on a.attrelid = f.conrelid and a.attnum = f.conkey[1]
    where f.contype = 'f' and f.confrelid = 'public.stores'::regclass and cardinality(f.conkey) = 1 and not exists (
      select from pg_index i where i.indrelid = f.conrelid and i.indkey[0] = a.attnum and i.indpred is null)
  loop
    execute format('create index on %s (%I)', one.target, one.attname);
  end loop;
end $$;

/**
 * Sorts names regardless of case, "iPhone" before "Zebra"; by default many databases compare bytes. It runs once all
 * tables exist, before any index or view on them.
 */
create function app.sort_names() returns void language plpgsql as $$
declare
  one record;
begin
  for one in select attrelid::regclass as target, attname from pg_attribute join pg_class c on c.oid = attrelid
    where c.relnamespace = 'public'::regnamespace and c.relkind = 'r' and atttypid = 'text'::regtype
      and attname ~ '^(name|title|label|brand|(store|account|customer|company|business|zone)_name)$'
  loop
    execute format('alter table %s alter %I type text collate "und-x-icu"', one.target, one.attname);
  end loop;
end $$;

-- == triggers that many tables share ==

create function app.touch() returns trigger language plpgsql as $$
begin
  new.updated_at := now();
  return new;
end $$;

/** Sets updated_at whenever a row is edited. */
create function app.touched(variadic targets regclass[]) returns void language plpgsql as $$
declare
  target regclass;
begin
  foreach target in array targets loop
    execute format('create trigger touch before update on %s for each row execute function app.touch()', target);
  end loop;
end $$;

/** The columns in which two states of a row differ. */
create function app.changes(before jsonb, after jsonb) returns text[] language sql immutable as $$
  select coalesce(array_agg(a.key), '{}') from jsonb_each(after) a where a.value is distinct from before -> a.key
$$;

create function app.refuse(reason text) returns void language plpgsql as $$
begin
  raise exception '%', reason using errcode = '42501';
end $$;

/** Cancels the statement as `statement_timeout` would, which the embedded database lacks. */
create function app.time_out() returns boolean language plpgsql as $$
begin
  raise exception 'The request takes too long. Ask for fewer rows or embedded tables.' using errcode = '54001';
end $$;

/**
 * Returns a row of a list that the statement builds, and ends the statement once its rows come to more than a response may
 * hold: the database would build the list in its memory, which others need too. Lists inside rows are counted by depth.
 */
create function app.counted(list_row json, depth integer default 0) returns json language plpgsql strict as $$
declare
  counter text := 'app.length_' || depth;
  bytes bigint := pg_column_size(list_row) + coalesce(nullif(current_setting(counter, true), ''), '0')::bigint;
begin
  if bytes > 64000000 then
    raise exception 'The response would be longer than 64 MB. Ask for fewer rows or columns.' using errcode = '54000';
  end if;
  perform set_config(counter, bytes::text, true);
  return list_row;
end $$;

-- == sums that several domains share ==

/** What the online store asks for a variant: the sale price where it is lower, else the online price, else the variant's own. */
create function app.online_price(price numeric, online_price numeric, sale_price numeric) returns numeric language sql immutable as $$
  select case when sale_price > 0 and sale_price < coalesce(nullif(online_price, 0), price) then sale_price
    else coalesce(nullif(online_price, 0), price) end
$$;

-- == secrets ==
-- Rows elsewhere hold the id alone; only the backend itself and procedures that need the secret read it.

create table app.secrets (
  id uuid primary key default gen_random_uuid(),
  name text not null unique,
  secret text not null,
  created_at timestamptz not null default now()
);

-- By which the processes on one server notice that one of them has other keys: it could open none of these secrets.
create table app.keys_in_use (
  fingerprint text not null,
  only_row boolean primary key default true check (only_row)
);

create function app.keep_secret(secret_name text, value text) returns uuid language sql as $$
  insert into app.secrets (name, secret) values (secret_name, value)
  on conflict (name) do update set secret = excluded.secret returning id
$$;

/** For what a client sends: the server has encrypted it on the way. */
create function app.require_sealed(secret text) returns void language plpgsql as $$
begin
  if coalesce(secret, '') not like 'v1.%' or length(secret) > 6000 then
    raise exception 'The secret is invalid or too long.' using errcode = '22023';
  end if;
end $$;

-- == metadata of views ==

/** Columns of views that point at another table, so that its rows can be read together with the view's. */
create table app.view_keys (
  view_name text not null,
  column_name text not null,
  refers_to text not null,
  primary key (view_name, column_name)
);

/** Columns of a view that are never null, which the database doesn't know. */
create function app.always(view_name regclass, variadic columns text[]) returns void language plpgsql as $$
declare
  one record;
begin
  for one in select attname, atttypid::regtype as type from pg_attribute where attrelid = view_name and attname = any (columns) loop
    execute format('comment on column %s.%I is %L', view_name, one.attname, case
      when one.type::text in ('integer', 'bigint', 'numeric', 'double precision') then '{number}'
      when one.type = 'boolean'::regtype then '{boolean}' else '{string}' end);
  end loop;
end $$;

create function app.view_key(view_name regclass, column_name text, refers_to regclass) returns void language sql as $$
  insert into app.view_keys values (view_name::text, column_name, refers_to::text)
$$;
