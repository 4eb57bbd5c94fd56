-- Who may do what in the operator console, and the record of what they did.

create table super_admin_roles (
  user_id uuid primary key,
  role text not null check (role in ('platform_owner', 'operations', 'finance', 'support', 'analyst')),
  capabilities text[]
);

create table super_admin_audit (
  id uuid primary key default gen_random_uuid(),
  actor_user_id uuid not null,
  actor_email_at_time text not null,
  action text not null,
  target_table text,
  target_id text,
  payload jsonb not null default '{}',
  ip_address text,
  user_agent text,
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table super_admin_roles add constraint super_admin_roles_user_id_fkey
  foreign key (user_id) references users (id);
alter table super_admin_audit add constraint super_admin_audit_actor_user_id_fkey
  foreign key (actor_user_id) references users (id);

create index on super_admin_audit (created_at desc);
create index on super_admin_audit (action, created_at desc);

-- Append-only: nobody is granted update or delete.
select app.operators('super_admin_audit', 'observability');
select app.operators('super_admin_audit', null, 'insert');

select app.across_stores('products', 'catalog_admin');
select app.across_stores('categories', 'catalog_admin');
select app.across_stores('online_orders', 'catalog_admin');
select app.across_stores('customers', 'catalog_admin');

-- == procedures ==

-- == the audit log ==

/** Who acted, when and from where is taken from the request, whatever a client sent. */
create function app.stamp_operator_audit() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  headers jsonb := nullif(current_setting('request.headers', true), '');
begin
  new.actor_user_id := app.user_id();
  new.actor_email_at_time := coalesce((select email from users where id = app.user_id()), '');
  new.ip_address := headers ->> 'x-forwarded-for';
  new.user_agent := left(headers ->> 'user-agent', 500);
  new.created_at := clock_timestamp();
  return new;
end $$;
create trigger stamp before insert on super_admin_audit for each row
  when (app.user_id() is not null) execute function app.stamp_operator_audit();

/** Records the caller's action in the transaction of the change. Without a signed-in caller it does nothing. */
create function app.audit_operator(action text, target_table text, target_id text, payload jsonb default '{}')
returns void language sql security definer set search_path = public as $$
  insert into super_admin_audit (actor_user_id, actor_email_at_time, action, target_table, target_id, payload)
  select app.user_id(), '', $1, $2, $3, coalesce($4, '{}') where app.user_id() is not null
$$;

/** A store's standing or team changed by a plain table write, which no procedure has audited. */
create function app.audit_operator_write() returns trigger language plpgsql as $$
declare
  was jsonb := to_jsonb(old);
  becomes jsonb := to_jsonb(new);
  changes jsonb := (
    select jsonb_object_agg(name, jsonb_build_object('from', was -> name, 'to', becomes -> name))
    from unnest(tg_argv[1:]) name where was -> name is distinct from becomes -> name);
begin
  if changes is not null and app.is_everywhere() then
    perform app.audit_operator(tg_argv[0], tg_table_name, coalesce(becomes, was) ->> 'id', changes);
  end if;
  return null;
end $$;
create trigger audit_operator after update on stores for each row
  when (app.is_direct() and app.store_context() = '*') execute function app.audit_operator_write(
    'CHANGE_STORE_STANDING', 'is_active', 'marketplace_status', 'listing_status', 'owner_id');
create trigger audit_operator after insert or update or delete on user_stores for each row
  when (app.is_direct() and app.store_context() = '*') execute function app.audit_operator_write(
    'CHANGE_STORE_MEMBER', 'store_id', 'user_id', 'role', 'is_active');

/** Records what an operator changes in a table of the marketplace's own. A merchant's rows go with their store. */
create function app.audit_marketplace_change() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  was jsonb := to_jsonb(old);
  becomes jsonb := to_jsonb(new);
begin
  perform app.audit_operator(
    case tg_op when 'INSERT' then 'CREATE' else tg_op end || '_' || tg_argv[0], tg_table_name,
    coalesce(becomes, was) ->> 'id', case when tg_op = 'UPDATE' then (
      select jsonb_object_agg(key, jsonb_build_object('from', was -> key, 'to', value))
      from jsonb_each(becomes) where value is distinct from was -> key)
    else jsonb_strip_nulls(coalesce(becomes, was) - '{id,created_at}'::text[]) end)
  where was is distinct from becomes and app.is_operator();
  return null;
end $$;
create trigger audit_operator after insert or update or delete on ad_slots
  for each row execute function app.audit_marketplace_change('AD_SLOT');
create trigger audit_operator after insert or update or delete on ad_rate_cards
  for each row execute function app.audit_marketplace_change('AD_RATE_CARD');
create trigger audit_operator after insert or update or delete on marketplace_collections
  for each row execute function app.audit_marketplace_change('MARKETPLACE_COLLECTION');
create trigger audit_operator after insert or update or delete on marketplace_collection_items
  for each row execute function app.audit_marketplace_change('MARKETPLACE_COLLECTION_ITEM');
create trigger audit_operator after insert or update or delete on marketplace_promotions
  for each row execute function app.audit_marketplace_change('MARKETPLACE_PROMOTION');

/** The two moments are midnights on the operator's own clock. */
create function operator_audit_stats(p_today timestamptz, p_week timestamptz)
returns table (total_entries integer, today integer, last_7d integer, distinct_actors integer)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('observability');
  return query
  select count(*)::integer, (count(*) filter (where created_at >= p_today))::integer,
    (count(*) filter (where created_at >= p_week))::integer, count(distinct actor_user_id)::integer
  from super_admin_audit;
end $$;
select app.callable('operator_audit_stats');

/** What the records are called that the audit log and the error log name by their ids. */
create function operator_record_names(p_ids uuid[]) returns table (id uuid, name text)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('observability');
  return query
  select one.id, one.name from (
    select s.id, s.store_name as name from stores s
    union all select u.id, coalesce(nullif(u.name, ''), u.email) from users u
    union all select a.id, a.name from agencies a
    union all select m.id, m.business_name from merchant_applications m
    union all select d.id, d.app_name from mv_connect_applications d
    union all select p.id, p.display_name from sourcing_suppliers p
    union all select o.id, o.order_number from online_orders o
    union all select b.id, b.subject from broadcasts b
    union all select k.id, k.name from api_keys k
    union all select l.id, l.name from ad_slots l
    union all select c.id, c.name from marketplace_collections c
    union all select r.id, r.name from marketplace_promotions r
    union all select t.id, t.name from merchant_onboarding_templates t
    union all select q.id, s.store_name from marketplace_payouts q join stores s on s.id = q.merchant_store_id
  ) one
  where one.id = any(p_ids[:200]);
end $$;
select app.callable('operator_record_names');

-- == roles and capabilities ==

/** What a person holds: nothing unless an operator, and everything as an operator without a role. */
create function app.operator_capabilities(person uuid) returns text[]
language sql stable security definer set search_path = public as $$
  select coalesce((
    select case when r.user_id is null then '{all}' else r.capabilities end
    from users u left join super_admin_roles r on r.user_id = u.id
    where u.id = person and u.is_super_admin), '{}')
$$;

/** Queues a mail to each operator who holds the capability: see app.queue_mail. */
create function app.mail_operators(capability text, letter jsonb) returns void
language sql set search_path = public as $$
  select app.queue_mail(letter || jsonb_build_object('to', email)) from users
  where is_super_admin and status = 'active' and app.operator_capabilities(id) && array['all', capability]
$$;

create function app.operator_role_preset(role text) returns text[] language sql immutable as $$
  select (case role
    when 'platform_owner' then '{all}'
    when 'operations' then
      '{merchant_admin,agency_admin,catalog_admin,support_desk,platform_config,observability,quarro_admin}'
    when 'finance' then '{money_movement,observability}'
    when 'support' then '{support_desk,merchant_admin,observability}'
    when 'analyst' then '{observability}'
  end)::text[]
$$;

/** Refuses unless the caller administers operators and holds all that the person has now and is to have. */
create function app.require_authority_over(person uuid, new_capabilities text[]) returns void
language plpgsql security definer set search_path = public as $$
declare
  own_capabilities text[];
begin
  -- One change of access at a time, or two owners could each remove the other.
  perform pg_advisory_xact_lock(hashtext('operator access'));
  perform app.require_operator('operator_admin');
  own_capabilities := app.operator_capabilities(app.user_id());
  if 'all' = any (own_capabilities) then return; end if;
  if not new_capabilities <@ own_capabilities then
    raise exception 'You cannot grant something you do not hold yourself.';
  elsif not app.operator_capabilities(person) <@ own_capabilities then
    raise exception 'You cannot change the access of an operator who holds more than you do.';
  end if;
end $$;

/** Refuses to take full access from the only active operator who has it. */
create function app.keep_platform_owner(leaving uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform pg_advisory_xact_lock(hashtext('operator access'));
  if array[leaving] = array(
    select id from users
    where is_super_admin and status = 'active' and 'all' = any (app.operator_capabilities(id))
  ) then
    raise exception 'The last platform owner has to stay. Make someone else a platform owner first.';
  end if;
end $$;

/** Without a person: the caller's own. */
create function super_admin_capabilities(p_user_id uuid default null) returns text[]
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator(case when p_user_id <> app.user_id() then 'operator_admin' end);
  return app.operator_capabilities(coalesce(p_user_id, app.user_id()));
end $$;
select app.callable('super_admin_capabilities');

create function list_operator_admins() returns table (user_id uuid, role text, capabilities text[])
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('operator_admin');
  return query
  select r.user_id, r.role, coalesce(r.capabilities, '{}')
  from super_admin_roles r join users u on u.id = r.user_id and u.is_super_admin;
end $$;
select app.callable('list_operator_admins');
comment on function list_operator_admins is '{{ user_id: string; role: string; capabilities: string[] }[]}';

/** Without capabilities: the role's preset. */
create function super_admin_role_set(p_user_id uuid, p_role text, p_capabilities text[] default null)
returns void language plpgsql security definer set search_path = public as $$
declare
  new_capabilities text[] := coalesce(nullif(p_capabilities, '{}'), app.operator_role_preset(p_role));
begin
  perform app.require_authority_over(p_user_id, new_capabilities);
  if app.operator_role_preset(p_role) is null or not new_capabilities <@ '{all,operator_admin,money_movement,broadcasts,
    merchant_admin,agency_admin,catalog_admin,support_desk,platform_config,observability,quarro_admin}' then
    raise exception 'There is no such role or capability.' using errcode = '22023';
  end if;
  if not exists (select from users where id = p_user_id and is_super_admin) then
    raise exception 'This person is not an operator.' using errcode = 'P0002';
  end if;
  if 'all' <> all (new_capabilities) then perform app.keep_platform_owner(p_user_id); end if;
  insert into super_admin_roles (user_id, role, capabilities) values (p_user_id, p_role, new_capabilities)
  on conflict (user_id) do update set role = excluded.role, capabilities = excluded.capabilities;
  perform app.audit_operator('SET_OPERATOR_ROLE', 'users', p_user_id::text,
    jsonb_build_object('role', p_role, 'capabilities', new_capabilities));
end $$;
select app.callable('super_admin_role_set');

/** An operator without a role is a platform owner, so clearing one grants everything. */
create function super_admin_role_clear(p_user_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_authority_over(p_user_id, '{all}');
  delete from super_admin_roles where user_id = p_user_id;
  if found then perform app.audit_operator('CLEAR_OPERATOR_ROLE', 'users', p_user_id::text); end if;
end $$;
select app.callable('super_admin_role_clear');

/** Checks and audits a signed-in person's change of who is an operator or a developer. */
create function app.guard_platform_access() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.is_super_admin <> old.is_super_admin then
    perform app.require_authority_over(old.id, '{}');
    perform app.keep_platform_owner(old.id);
    delete from super_admin_roles where user_id = old.id;
    delete from app.operator_sessions where user_id = old.id;
    -- Without a role the new operator would hold everything: they start with what the granter holds.
    insert into super_admin_roles (user_id, role, capabilities)
    select old.id, role, capabilities from super_admin_roles
    where new.is_super_admin and user_id = app.user_id() and 'all' <> all (capabilities);
    perform app.audit_operator(
      case when new.is_super_admin then 'GRANT_SUPER_ADMIN' else 'REVOKE_SUPER_ADMIN' end, 'users', old.id::text);
  elsif old.is_super_admin and new.status <> 'active' then
    perform app.keep_platform_owner(old.id);
  end if;
  if new.is_developer <> old.is_developer then
    perform app.audit_operator(
      case when new.is_developer then 'GRANT_DEVELOPER' else 'REVOKE_DEVELOPER' end, 'users', old.id::text);
  end if;
  return new;
end $$;
-- Triggers fire by name: this one follows `guard`, which has checked the caller.
create trigger guard_platform_access before update of is_super_admin, is_developer, status on users
  for each row when (app.user_id() is not null) execute function app.guard_platform_access();

/** Every operator may put a name to a store's id. */
create function operator_store_options() returns table (id uuid, store_name text, store_code text, currency text)
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator();
  return query
  select s.id, s.store_name, s.store_code, app.payout_currency(s.id) from stores s
  where not s.is_master_store order by s.store_name;
end $$;
select app.callable('operator_store_options');
comment on function operator_store_options is
  '{{ id: string; store_name: string; store_code: string; currency: string }[]}';
