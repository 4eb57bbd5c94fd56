-- Who may do what in an agency, and its team, clients, invitations and launch.

create table agencies (
  id uuid primary key default gen_random_uuid(),
  name text not null,
  slug text not null,
  status text not null default 'provisioning' check (status in ('provisioning', 'active', 'suspended')),
  resells_quarro boolean not null default false,
  resells_logistics boolean not null default false,
  brand jsonb,
  applicant_notification_mode text default 'manual' check (applicant_notification_mode in ('manual', 'automatic')),
  quarro_agency_id text,
  created_at timestamptz not null default now(),
  constraint agencies_slug_key unique (slug)
);
comment on column agencies.brand is '{{
  brand_name?: string; product_noun?: string; logo_url?: string; favicon_url?: string; assistant_name?: string
  assistant_enabled?: boolean; key_prefix?: string; support_email?: string; email?: { transactional_from?: string }
  storefront_builder_url?: string; storefront_builder_label?: string; storefront_builder_logo_url?: string
}}';

create table agency_clients (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  store_id uuid,
  name text not null,
  contact_email text,
  status text default 'active' check (status in ('active', 'archived')),
  created_at timestamptz not null default now()
);

create table agency_invitations (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  client_id uuid,
  email text not null,
  kind text not null check (kind in ('client', 'member')),
  role text check (role in ('owner', 'admin', 'member')),
  status text default 'pending' check (status in ('pending', 'accepted', 'revoked', 'expired')),
  last_sent_at timestamptz,
  sent_count integer default 1,
  expires_at timestamptz,
  accepted_at timestamptz,
  token_hash text,
  created_at timestamptz not null default now(),
  -- Who answers for it: whoever sent it last.
  invited_by uuid
);

create table agency_domains (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  host text not null,
  kind text not null check (kind in ('subdomain', 'custom')),
  status text not null check (status in ('pending', 'verifying', 'active', 'failed')),
  dcv_records jsonb,
  checked_at timestamptz,
  created_at timestamptz not null default now(),
  constraint agency_domains_agency_id_host_key unique (agency_id, host)
);

create table agency_members (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  user_id uuid not null,
  role text not null check (role in ('owner', 'admin', 'member')),
  status text default 'active',
  capabilities jsonb,
  created_at timestamptz not null default now(),
  constraint agency_members_agency_id_user_id_key unique (agency_id, user_id)
);
comment on column agency_members.role is $${'owner' | 'admin' | 'member'}$$;
comment on column agency_members.capabilities is '{string[]}';

create table agency_applications (
  id uuid primary key default gen_random_uuid(),
  applicant_name text,
  applicant_email text,
  business_name text,
  country text,
  phone text,
  desired_slug text,
  business_details jsonb,
  terms_version text default 'reseller-v1',
  status text default 'pending' check (status in ('pending', 'approved', 'rejected')),
  rejection_reason text,
  reviewed_by uuid,
  reviewed_at timestamptz,
  created_at timestamptz not null default now()
);

/** The sections that a member may open: the stored list, else the role's default. An owner always has all. */
create function app.agency_sections(role text, own_sections jsonb) returns jsonb language sql immutable as $$
  select case when role = 'owner' then '["all"]'
    else coalesce(own_sections, case when role = 'admin' then '["all"]' else '["merchants", "support"]' end::jsonb) end
$$;

/** Mails an agency's owner and admins, where the section is theirs. */
create function app.mail_agency(agency uuid, section text, letter jsonb) returns void
language sql set search_path = public as $$
  select app.queue_mail(letter || jsonb_build_object('to', u.email, 'agencyId', agency))
  from agency_members m join users u on u.id = m.user_id
  where m.agency_id = agency and m.role in ('owner', 'admin') and m.status = 'active'
    and app.agency_sections(m.role, m.capabilities) ?| array['all', section]
$$;

/**
 * The agencies that the caller operates in this session, past the sign-in code and holding the section when one is
 * named. Writing also takes an owner or admin, and an agency that isn't suspended.
 */
create function app.agencies(section text default null, writing boolean default false) returns uuid[]
language plpgsql stable security definer set search_path = public as $$
begin
  return array(
    select m.agency_id from agency_members m
    join agencies a on a.id = m.agency_id
    join app.agency_sessions s on s.agency_id = m.agency_id and s.session_id = app.session_id()
    where m.user_id = app.user_id() and m.status = 'active'
      and (section is null or app.agency_sections(m.role, m.capabilities) ?| array['all', section])
      and (not writing or m.role in ('owner', 'admin') and a.status <> 'suspended'));
end $$;

create function app.may_agency(agency uuid, section text default null, writing boolean default false)
returns boolean language sql stable as $$
  select agency is not null and (app.is_service() or agency = any (app.agencies(section, writing)))
$$;

/** Ends a procedure unless the caller may read the section, or with `writing` change it. */
create function app.require_agency(agency uuid, section text default null, writing boolean default false)
returns void language plpgsql stable security definer set search_path = public as $$
begin
  if app.may_agency(agency, section, writing) then return; end if;
  perform app.refuse(case
    when not app.may_agency(agency) then 'This needs a member of the agency who has entered the sign-in code.'
    when not app.may_agency(agency, section) then
      format('Your access does not include the %s section. Ask an owner of the agency.', initcap(section))
    when exists (select from agencies where id = agency and status = 'suspended') then 'This agency is suspended.'
    else 'Only an owner or admin of the agency can change this.' end);
end $$;

/** Row-level security for an agency's table. `agency` is the SQL that finds the row's agency. */
create function app.agency_team(
  target regclass, section text, rights text default 'select', agency text default 'agency_id'
) returns void language plpgsql set search_path = public as $$
declare
  act text;
  rule text;
begin
  foreach act in array string_to_array(rights, ', ') loop
    rule := format('%s = any ((select app.agencies(%L, %L))::uuid[])', agency, section, act <> 'select');
    execute format('grant %s on %s to authenticated', act, target);
    execute format('create policy %I on %s for %s to authenticated %s', 'agency ' || act, target, act,
      case when act = 'insert' then '' else format('using (%s)', rule) end
      || case when act in ('insert', 'update') then format(' with check (%s)', rule) else '' end);
  end loop;
end $$;

-- == keys and policies ==

alter table agency_clients add constraint agency_clients_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_clients add constraint agency_clients_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table agency_invitations add constraint agency_invitations_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_invitations add constraint agency_invitations_client_id_fkey foreign key (client_id) references agency_clients (id) on delete cascade;
alter table agency_domains add constraint agency_domains_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_members add constraint agency_members_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_members add constraint agency_members_user_id_fkey foreign key (user_id) references users (id);

create index on agency_clients (store_id, created_at desc);
create index on agency_clients (agency_id);
create index on agency_invitations (agency_id);
create index on agency_invitations (client_id);
create unique index on agency_invitations (token_hash);
-- Anybody can claim a host; it belongs to the agency whose DNS records are in place.
create unique index agency_domains_host_key on agency_domains (host) where status = 'active';
create index on agency_members (user_id);

select app.person('agency_members', rights => 'select');
select app.agency_team('agency_clients', 'merchants');
select app.agency_team('agency_domains', 'branding');

create view agency_client_list with (security_invoker = true) as
select id, agency_id, store_id, name, contact_email, status, created_at,
  -- Agencies read no stores.
  app.is_open(store_id) is false as is_suspended
from agency_clients;
select app.always('agency_client_list', 'id', 'agency_id', 'name', 'created_at', 'is_suspended');
grant select on agency_client_list to authenticated, service_role;

-- == procedures ==

-- Members read their agency before the sign-in code, which is asked for by its name. Its clients' staff read the
-- name and the brand alone.
create view seen.agencies with (security_barrier) as
select a.id, a.name, a.brand, case when own then a.slug end as slug, case when own then a.status end as status,
  case when own then a.resells_quarro end as resells_quarro,
  case when own then a.resells_logistics end as resells_logistics,
  case when own then a.applicant_notification_mode end as applicant_notification_mode,
  case when own then a.quarro_agency_id end as quarro_agency_id, case when own then a.created_at end as created_at
from agencies a, lateral (
  select (select app.is_operator('agency_admin') or app.is_operator('merchant_admin'))
    or exists (select from agency_members m
      where m.agency_id = a.id and m.user_id = app.user_id() and m.status = 'active') as own
) caller
where own or a.id in (select s.agency_id from stores s where s.id = any ((select app.own_stores())::uuid[]));
grant select on seen.agencies to authenticated;

/** No agency is exempt from the sign-in code. */
create function agency_session_required(p_agency_id uuid) returns boolean language sql stable as $$
  select true
$$;
select app.callable('agency_session_required');

/** What merchants know the agency as. */
create function app.agency_name(agency agencies) returns text language sql immutable as $$
  select coalesce(nullif(trim(agency.brand ->> 'brand_name'), ''), agency.name)
$$;

-- == the team ==

create function list_agency_members(p_agency_id uuid) returns table (
  id uuid, user_id uuid, name text, email text, role text, status text, created_at timestamptz, capabilities jsonb
) language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'team');
  return query
  select m.id, m.user_id, u.name, u.email, m.role, m.status, m.created_at,
    app.agency_sections(m.role, m.capabilities)
  from agency_members m join users u on u.id = m.user_id where m.agency_id = p_agency_id order by m.created_at;
end $$;
select app.callable('list_agency_members');
comment on function list_agency_members is $${{
  id: string; user_id: string; name: string | null; email: string; role: 'owner' | 'admin' | 'member'
  status: string; created_at: string; capabilities: string[]
}[]}$$;

create function app.owns_agency(agency uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select app.is_service() or exists (select from agency_members
    where agency_id = agency and user_id = app.user_id() and role = 'owner' and status = 'active')
$$;

create function app.require_agency_owner(agency uuid, what text) returns void language plpgsql stable as $$
begin
  if not app.owns_agency(agency) then perform app.refuse(format('Only an owner can %s.', what)); end if;
end $$;

/** Somebody whom an owner has narrowed to some sections hands out no others. */
create function app.require_sections(agency uuid, permissions jsonb) returns void language plpgsql stable as $$
begin
  if exists (select from unnest('{merchants,integrations,branding,team,support}'::text[]) section
    where permissions ?| array['all', section] and not app.may_agency(agency, section)) then
    perform app.refuse('Only an owner can let someone open more than you can.');
  end if;
end $$;

/** The member whom the caller is about to change. The lock keeps two owners from removing each other. */
create function app.agency_member_to_change(agency uuid, person uuid) returns agency_members
language plpgsql set search_path = public as $$
declare
  member agency_members;
begin
  perform app.require_agency(agency, 'team', writing => true);
  perform from agencies where id = agency for no key update;
  select * into member from agency_members where agency_id = agency and user_id = person;
  if not found then raise exception 'This person is not on the team.' using errcode = 'P0002'; end if;
  return member;
end $$;

create function app.keep_agency_owner(agency uuid) returns void language plpgsql set search_path = public as $$
begin
  if not exists (select from agency_members where agency_id = agency and role = 'owner' and status = 'active') then
    raise exception 'An agency always keeps at least one owner.';
  end if;
end $$;

create function agency_member_set(p_agency_id uuid, p_user_id uuid, p_role text, p_status text default 'active')
returns void language plpgsql security definer set search_path = public as $$
declare
  member agency_members := app.agency_member_to_change(p_agency_id, p_user_id);
begin
  if not coalesce(p_role in ('owner', 'admin', 'member') and p_status in ('active', 'inactive'), false) then
    raise exception 'There is no such role or status.' using errcode = '22023';
  end if;
  if 'owner' in (member.role, p_role) then
    perform app.require_agency_owner(p_agency_id, 'grant or revoke the owner role');
  elsif p_status = 'active' and (member.status <> 'active' or p_role = 'admin' and member.role <> 'admin') then
    perform app.require_sections(p_agency_id, app.agency_sections(p_role, member.capabilities));
  end if;
  update agency_members set role = p_role, status = p_status,
    capabilities = case when p_role <> 'owner' then capabilities end
  where id = member.id;
  perform app.keep_agency_owner(p_agency_id);
end $$;
select app.callable('agency_member_set');

/** Null is the role's default. Naming the sections that the member already has needs no owner. */
create function agency_member_capabilities_set(p_agency_id uuid, p_user_id uuid, p_capabilities text[])
returns void language plpgsql security definer set search_path = public as $$
declare
  member agency_members := app.agency_member_to_change(p_agency_id, p_user_id);
  new_sections jsonb := to_jsonb(nullif(p_capabilities, '{}'));
  present_sections jsonb := app.agency_sections(member.role, member.capabilities);
begin
  if not p_capabilities <@ '{merchants,integrations,branding,team,support}' then
    raise exception 'There is no such section.' using errcode = '22023';
  end if;
  if not (present_sections @> app.agency_sections(member.role, new_sections)
    and present_sections <@ app.agency_sections(member.role, new_sections)) then
    perform app.require_agency_owner(p_agency_id, 'decide what someone can open');
  end if;
  -- Only an owner's call is stored: a list swapped for an equal default would widen with the next promotion.
  -- An owner's own list counts once they step down.
  update agency_members set capabilities = new_sections where id = member.id and app.owns_agency(p_agency_id);
end $$;
select app.callable('agency_member_capabilities_set');

create function agency_member_remove(p_agency_id uuid, p_user_id uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  member agency_members := app.agency_member_to_change(p_agency_id, p_user_id);
begin
  if member.role = 'owner' then perform app.require_agency_owner(p_agency_id, 'remove an owner'); end if;
  delete from agency_members where id = member.id;
  delete from app.agency_sessions s using auth.sessions own
  where s.agency_id = p_agency_id and s.session_id = own.id and own.user_id = p_user_id;
  perform app.keep_agency_owner(p_agency_id);
end $$;
select app.callable('agency_member_remove');

-- == invitations ==

create function app.invitation_section(kind text) returns text language sql immutable as $$
  select case kind when 'client' then 'merchants' else 'team' end
$$;

create function app.require_inviter(agency uuid, kind text, role text) returns void language plpgsql stable as $$
begin
  perform app.require_agency(agency, app.invitation_section(kind), writing => true);
  if role = 'owner' then perform app.require_agency_owner(agency, 'grant or revoke the owner role'); end if;
end $$;

/** Without a kind: those of the sections that the caller holds. */
create function list_agency_invitations(p_agency_id uuid, p_kind text default null) returns table (
  id uuid, email text, kind text, role text, status text, created_at timestamptz, last_sent_at timestamptz,
  sent_count integer, expires_at timestamptz, accepted_at timestamptz
) language plpgsql stable security definer set search_path = public as $$
declare
  kinds text[] := array(select one from unnest('{client,member}'::text[]) one
    where one = coalesce(p_kind, one) and app.may_agency(p_agency_id, app.invitation_section(one)));
begin
  if kinds = '{}' then perform app.require_agency(p_agency_id, app.invitation_section(p_kind)); end if;
  return query
  select i.id, i.email, i.kind, i.role,
    case when i.status = 'pending' and i.expires_at <= app.now() then 'expired' else i.status end,
    i.created_at, i.last_sent_at, i.sent_count, i.expires_at, i.accepted_at
  from agency_invitations i where i.agency_id = p_agency_id and i.kind = any (kinds) order by i.created_at desc;
end $$;
select app.callable('list_agency_invitations');
comment on function list_agency_invitations is $${{
  id: string; email: string; kind: 'client' | 'member'; role: 'owner' | 'admin' | 'member' | null; status: string
  created_at: string; last_sent_at: string | null; sent_count: number; expires_at: string | null
  accepted_at: string | null
}[]}$$;

/** Stores an invitation, or renews the open one of that address. The link is made when its mail is sent. */
create function app.invite_to_agency(agency uuid, address text, invited_as text, member_role text, client uuid)
returns uuid language plpgsql security definer set search_path = public as $$
declare
  standing text;
  invitation agency_invitations;
begin
  perform app.require_inviter(agency, invited_as, member_role);
  select status into standing from agencies where id = agency for no key update;
  if invited_as = 'member' then
    perform app.require_sections(agency, app.agency_sections(member_role, null));
    if exists (select from agency_members m join users u on u.id = m.user_id
      where m.agency_id = agency and u.email = address) then
      raise exception 'This person is already on the team.';
    end if;
  elsif standing <> 'active' then
    raise exception 'Merchants can be invited once the agency is live.';
  elsif not exists (select from agency_clients
    where id = client and agency_id = agency and contact_email = address and store_id is null) then
    raise exception 'No merchant with this address is waiting for an invitation.' using errcode = 'P0002';
  end if;

  select * into invitation from agency_invitations
  where agency_id = agency and email = address and kind = invited_as and status = 'pending';
  if found then
    perform app.require_inviter(agency, invitation.kind, invitation.role);
    update agency_invitations set role = member_role, client_id = client, sent_count = sent_count + 1,
      last_sent_at = app.now(), expires_at = app.now() + interval '14 days', invited_by = app.user_id()
    where id = invitation.id;
  else
    insert into agency_invitations (agency_id, client_id, email, kind, role, last_sent_at, expires_at, invited_by)
    values (agency, client, address, invited_as, member_role, app.now(), app.now() + interval '14 days', app.user_id())
    returning * into invitation;
  end if;
  return invitation.id;
end $$;

create function app.open_agency_invitation(invite uuid) returns agency_invitations
language plpgsql set search_path = public as $$
declare
  invitation agency_invitations;
begin
  select * into invitation from agency_invitations where id = invite for update;
  perform app.require_inviter(invitation.agency_id, invitation.kind, invitation.role);
  if invitation.status <> 'pending' then raise exception 'This invitation is no longer open.'; end if;
  return invitation;
end $$;

create function resend_agency_invitation(p_invite_id uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  invitation agency_invitations := app.open_agency_invitation(p_invite_id);
begin
  if auth.attempt('mail:' || invitation.email || ' ' || app.user_id(), 10, interval '20 minutes') > 0 then
    raise exception 'This address has had many emails just now. Please try again later.';
  end if;
  update agency_invitations set sent_count = sent_count + 1, last_sent_at = app.now(),
    expires_at = app.now() + interval '14 days', invited_by = app.user_id()
  where id = p_invite_id;
  perform app.enqueue('agencies.mail-invitation', jsonb_build_object('invitationId', p_invite_id),
    key => p_invite_id::text);
end $$;
select app.callable('resend_agency_invitation');

create function revoke_agency_invitation(p_invite_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.open_agency_invitation(p_invite_id);
  update agency_invitations set status = 'revoked' where id = p_invite_id;
end $$;
select app.callable('revoke_agency_invitation');

/**
 * Whoever leaves the team, or could no longer send an invitation to it, leaves nobody that open door: it could be for
 * themselves. Merchants whom they invited still get their store.
 */
create function app.revoke_agency_invitations_of() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  own_sections jsonb := case when tg_op = 'UPDATE' and new.status = 'active' and new.role in ('owner', 'admin')
    then app.agency_sections(new.role, new.capabilities) else '[]' end;
begin
  update agency_invitations set status = 'revoked'
  where agency_id = old.agency_id and invited_by = old.user_id and kind = 'member' and status = 'pending'
    and not ((role <> 'owner' or new.role = 'owner')
      and (own_sections ? 'all' or own_sections ? 'team' and own_sections @> app.agency_sections(role, null)));
  return null;
end $$;
create trigger revoke_invitations after delete or update on agency_members
  for each row execute function app.revoke_agency_invitations_of();

/** The names of the apps connected to a store that these people registered. */
create function app.apps_made_by(store uuid, people uuid[]) returns text language sql stable set search_path = public as $$
  select string_agg(distinct c.name, ', ') from mv_connect_sessions s join mv_connect_clients c using (client_id)
  where s.store_id = store and s.revoked_at is null and c.applicant_user_id = any (people)
$$;

/** Merchants have let people of the agency into their stores, or connected their apps, and only they can end that. */
create function app.tell_clients_of_leaver() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.queue_mail(jsonb_build_object('to', coalesce(nullif(s.email, ''), owner.email),
    'subject', format('%s can still reach %s', person.name, s.store_name),
    'text', to_jsonb(array_remove(array[
      format('%s no longer works for %s.', person.name, app.agency_name(a)),
      case when is_staff then 'They are still among the people of your store. Unless that is what you want, remove them under Users.' end,
      'Apps of theirs are still connected to your store: ' || apps || '. Unless that is what you want, open API Keys under '
        || 'Integrations and press “Configure” beside Connected Apps, the last section there, to disconnect them.'], null)),
    'button', case when is_staff then jsonb_build_object('label', 'Open Users', 'url', '/users')
      else jsonb_build_object('label', 'Open API Keys', 'url', '/integrations?section=api-keys') end), store => s.id)
  from agencies a join stores s on s.agency_id = a.id join users owner on owner.id = s.owner_id,
  lateral (select coalesce(nullif(name, ''), email) as name from users where id = old.user_id) person,
  app.apps_made_by(s.id, array[old.user_id]) apps, lateral (
    select exists (select from user_stores where store_id = s.id and user_id = old.user_id and is_active) as is_staff) staff
  where a.id = old.agency_id and s.owner_id <> old.user_id and (is_staff or apps is not null);
  return null;
end $$;
create trigger tell_clients_of_removal after delete on agency_members
  for each row when (old.status = 'active') execute function app.tell_clients_of_leaver();
create trigger tell_clients_of_leave after update on agency_members
  for each row when (old.status = 'active' and new.status <> 'active') execute function app.tell_clients_of_leaver();

/** Whose invitation a link is, also before the agency's own address serves its brand. Null if it is none. */
create function describe_agency_invitation(p_token text) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('agency_name', app.agency_name(a), 'is_used', i.status = 'accepted') from agency_invitations i join agencies a on a.id = i.agency_id
  where i.token_hash = encode(sha256(convert_to(p_token, 'UTF8')), 'hex')
$$;
select app.callable('describe_agency_invitation', true);
comment on function describe_agency_invitation is '{{ agency_name: string; is_used: boolean } | null}';

-- == clients ==

/**
 * What a store gets for being opened under an agency, whichever way it came: its client record, and then whatever the
 * functions named `app.equip_client_*(agency uuid, store uuid)` add, in the order of their names.
 */
create function app.adopt_client_store(store uuid) returns void language plpgsql set search_path = public as $$
declare
  shop stores;
  address text;
  is_proven boolean;
  client uuid;
  step regproc;
begin
  select * into shop from stores where id = store;
  if shop.agency_id is null or exists (select from agency_clients where store_id = store) then return; end if;
  select u.email, a.confirmed_at is not null into address, is_proven
  from users u left join auth.accounts a on a.id = u.id where u.id = shop.owner_id;

  -- Someone who was invited may sign up instead. Only a proven address takes over the waiting record.
  -- One invited by the address alone is listed under it until the store has a name.
  update agency_clients set store_id = store, status = 'active',
    name = case when name = contact_email then shop.store_name else name end
  where id = (select id from agency_clients
    where is_proven and agency_id = shop.agency_id and contact_email = address and store_id is null
    order by created_at limit 1 for update)
  returning id into client;
  if found then
    update agency_invitations set status = 'accepted', accepted_at = app.now()
    where client_id = client and status = 'pending';
  else
    insert into agency_clients (agency_id, store_id, name, contact_email)
    values (shop.agency_id, store, shop.store_name, address);
  end if;

  for step in select oid from pg_proc
    where pronamespace = 'app'::regnamespace and starts_with(proname, 'equip_client_') order by proname
  loop
    execute format('select %s($1, $2)', step) using shop.agency_id, store;
  end loop;
end $$;

/**
 * A store that leaves its agency keeps all that it has: the fields that the agency gave it become its own, or the agency
 * could still remove them with their values. The agency keeps the contact and no longer sees the store, until it is given
 * back, as after a mistake.
 */
create function app.change_agency() returns trigger language plpgsql security definer set search_path = public as $$
declare
  address text := (select email from users where id = new.owner_id);
  client uuid;
begin
  update custom_field_definitions set owner_scope = 'store', agency_id = null
  where store_id = new.id and owner_scope = 'agency';
  update agency_clients set status = 'archived', store_id = null where store_id = new.id and agency_id = old.agency_id;
  -- An open request to sell wholesale becomes the store's own too, or nobody could answer the operator's questions on it.
  update agency_b2b_conversion_requests set agency_id = null
  where store_id = new.id and agency_id = old.agency_id and status in ('pending', 'needs_clarification');
  perform app.queue_mail(jsonb_build_object('to', coalesce(nullif(new.email, ''), address),
    'subject', format(case when coalesce(people.names, apps.names) is null then '%2$s has left %1$s'
      else '%1$s can still reach %2$s' end, app.agency_name(a), new.store_name),
    'text', to_jsonb(array_remove(array[
      format('Your store has left %s. From now on, sign in at the address that the button opens, not at theirs.',
        app.agency_name(a)),
      case when coalesce(people.names, apps.names) is not null then 'Some access stays until you end it.' end,
      'People of its team who work in your store: ' || people.names || '. Remove them under Users.',
      'Apps that you connected through it: ' || apps.names
        || '. To disconnect them, open API Keys under Integrations and press “Configure” beside Connected Apps, the last section there.',
      case when exists (select from agency_integrations i join app.secrets s on s.name = format('%s_oauth_tokens_%s', i.provider, new.id)
        where i.agency_id = a.id) then 'It had apps of its own at other services, such as QuickBooks, and what you connected through them stops. Connect it again under Integrations.' end],
      null)),
    'button', case when people.names is not null then jsonb_build_object('label', 'Open Users', 'url', '/users')
      when apps.names is not null
        then jsonb_build_object('label', 'Open API Keys', 'url', '/integrations?section=api-keys')
      else jsonb_build_object('label', 'Open your store', 'url', '/dashboard') end), store => new.id)
  from agencies a, lateral (
    select string_agg(distinct c.name, ', ') as names from mv_connect_sessions s join mv_connect_clients c using (client_id)
    where s.store_id = new.id and s.revoked_at is null and (c.agency_id = a.id
      or c.applicant_user_id in (select user_id from agency_members where agency_id = a.id))) apps, lateral (
    select string_agg(coalesce(nullif(u.name, ''), u.email), ', ' order by u.email) as names
    from user_stores staff join agency_members m using (user_id) join users u on u.id = m.user_id
    where staff.store_id = new.id and staff.is_active and m.agency_id = a.id and u.id <> new.owner_id) people
  where a.id = old.agency_id;
  if new.agency_id is null then return null; end if;

  update agency_clients set store_id = new.id, status = 'active',
    name = case when name = contact_email then new.store_name else name end
  where id = (
    select id from agency_clients where agency_id = new.agency_id and contact_email = address and store_id is null
    order by name = new.store_name desc, created_at limit 1)
  returning id into client;
  if found then
    -- Its link would open another store.
    update agency_invitations set status = 'accepted', accepted_at = app.now()
    where client_id = client and status = 'pending';
  else
    insert into agency_clients (agency_id, store_id, name, contact_email)
    values (new.agency_id, new.id, new.store_name, address);
  end if;
  perform app.queue_mail(jsonb_build_object('to', coalesce(nullif(new.email, ''), address),
    'subject', format('%s now looks after %s', app.agency_name(a), new.store_name),
    'text', jsonb_build_array(format(
      'Your store is now with %s. From now on, sign in at the address that the button opens, and ask them when you need help. Your password stays as it is, and so do your products, orders, customers and staff.',
      app.agency_name(a)) || case when exists (select from app.secrets where name like '%\_oauth\_tokens\_' || new.id)
        then ' What you connected to other services, such as QuickBooks, stops. Connect it again under Integrations, if they offer it there.'
        else '' end),
    'button', jsonb_build_object('label', 'Open your store', 'url', '/dashboard')), store => new.id)
  from agencies a where a.id = new.agency_id and old.agency_id is null;
  perform app.equip_client_custom_fields(new.agency_id, new.id);
  return null;
end $$;
create trigger change_agency after update of agency_id on stores for each row
  when (old.agency_id is distinct from new.agency_id) execute function app.change_agency();

create function agency_client_counts(p_agency_id uuid) returns json
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'merchants');
  return (
    select json_build_object('live', count(store_id), 'total', count(*),
      'awaiting', count(*) filter (where store_id is null and status = 'active'))
    from agency_clients where agency_id = p_agency_id);
end $$;
select app.callable('agency_client_counts');
comment on function agency_client_counts is '{{ live: number; awaiting: number; total: number }}';

/** Null when the agency has no such client. */
create function agency_client_detail(p_agency_id uuid, p_client_id uuid) returns json
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'merchants');
  return (
    select json_build_object(
      'client', to_json(c),
      'store', (select to_json(store) from (
        select id, store_name, is_active, b2b_enabled is true as b2b_enabled, vendor_type, currency,
          app.sells_only_wholesale(id) as wholesale_only
        from stores where id = c.store_id) store),
      'consumption', json_build_object('orders', (
        select json_build_object('order_count', count(*), 'revenue', coalesce(sum(total), 0))
        from (select total from app.counted_sales(c.store_id, null, null, 'all')
          union all select amount from b2b_invoices
          where store_id = c.store_id and environment = 'production' and status = 'paid') paid_orders)),
      'conversion_request', (select to_json(latest) from (
        select id, agency_id, status, vendor_type, requested_at, review_notes from agency_b2b_conversion_requests
        where store_id = c.store_id and environment = 'production' order by requested_at desc limit 1) latest))
    from agency_clients c where c.id = p_client_id and c.agency_id = p_agency_id);
end $$;
select app.callable('agency_client_detail');
comment on function agency_client_detail is $${{
  client: Database['public']['Tables']['agency_clients']['Row']
  store: {
    id: string; store_name: string; is_active: boolean; b2b_enabled: boolean; vendor_type: string | null
    currency: string | null; wholesale_only: boolean
  } | null
  consumption: { orders: { order_count: number; revenue: number } }
  conversion_request: {
    id: string; agency_id: string | null; status: string; vendor_type: string | null; requested_at: string
    review_notes: string | null
  } | null
} | null}$$;

/** A new request answers one that the operator sent back for clarification, and takes its place. */
create function agency_request_b2b_conversion(p_store_id uuid, p_vendor_type text, p_rationale text default null)
returns agency_b2b_conversion_requests language plpgsql security definer set search_path = public as $$
declare
  shop stores;
  request agency_b2b_conversion_requests;
begin
  perform app.require_agency((select agency_id from stores where id = p_store_id), 'merchants', writing => true);
  -- The lock keeps two windows from opening a request each.
  select * into shop from stores where id = p_store_id for no key update;
  if p_vendor_type is null then raise exception 'Say what kind of business this merchant is.'; end if;
  if length(p_rationale) > 1000 then raise exception 'Give your reasons in at most 1,000 characters.'; end if;
  if shop.b2b_enabled then raise exception 'already_wholesale'; end if;
  if not shop.is_active then raise exception 'This merchant''s store is not active.'; end if;
  if exists (select from agency_b2b_conversion_requests
    where store_id = p_store_id and environment = 'production' and status = 'pending') then
    raise exception 'request_already_open';
  end if;
  update agency_b2b_conversion_requests set status = 'withdrawn'
  where store_id = p_store_id and environment = 'production' and status = 'needs_clarification';
  insert into agency_b2b_conversion_requests (store_id, agency_id, vendor_type, rationale)
  values (p_store_id, shop.agency_id, p_vendor_type, p_rationale) returning * into request;
  return request;
end $$;
select app.callable('agency_request_b2b_conversion');

create function agency_withdraw_b2b_conversion(p_request_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_agency((select s.agency_id from agency_b2b_conversion_requests r
    join stores s on s.id = r.store_id where r.id = p_request_id), 'merchants', writing => true);
  update agency_b2b_conversion_requests set status = 'withdrawn'
  where id = p_request_id and status in ('pending', 'needs_clarification', 'withdrawn');
  if not found then raise exception 'This request has already been decided.'; end if;
end $$;
select app.callable('agency_withdraw_b2b_conversion');

-- == from application to launch ==

/** Records the operator's decision on a pending application. */
create function app.decide_agency_application(application uuid, decision text, reason text default null)
returns agency_applications language plpgsql security definer set search_path = public as $$
declare
  decided_application agency_applications;
begin
  perform app.require_operator('agency_admin');
  update agency_applications
  set status = decision, rejection_reason = reason, reviewed_by = app.user_id(), reviewed_at = app.now()
  where id = application and status = 'pending' returning * into decided_application;
  if not found then raise exception 'This application has already been reviewed.'; end if;
  perform app.audit_operator(case decision when 'approved' then 'APPROVE' else 'REJECT' end || '_AGENCY_APPLICATION',
    'agency_applications', application::text, jsonb_strip_nulls(jsonb_build_object('reason', reason)));
  return decided_application;
end $$;

/**
 * Invites the first owner of an agency, or again if the link was lost; one that went to another address is void then. It
 * lasts longer than other invitations, because the agency has nobody yet who could send it again.
 */
create function app.invite_agency_owner(agency uuid, address text)
returns uuid language plpgsql security definer set search_path = public as $$
declare
  invitation uuid;
begin
  perform app.require_operator('agency_admin');
  perform from agencies where id = agency for no key update;
  if not found then raise exception 'There is no such agency.' using errcode = 'P0002'; end if;
  if exists (select from agency_members where agency_id = agency and role = 'owner' and status = 'active') then
    raise exception 'This agency has an owner, who invites the others.';
  end if;
  update agency_invitations set status = 'revoked'
  where agency_id = agency and kind = 'member' and role = 'owner' and status = 'pending' and email <> address;
  update agency_invitations set role = 'owner', sent_count = sent_count + 1, last_sent_at = app.now(),
    expires_at = app.now() + interval '90 days'
  where agency_id = agency and kind = 'member' and status = 'pending' and email = address returning id into invitation;
  if not found then
    insert into agency_invitations (agency_id, email, kind, role, last_sent_at, expires_at)
    values (agency, address, 'member', 'owner', app.now(), app.now() + interval '90 days') returning id into invitation;
  end if;
  return invitation;
end $$;

/** Creates the agency with its included address, and returns the id of its owner's invitation. */
create function app.approve_agency_application(application uuid, chosen_slug text, included_host text)
returns uuid language plpgsql security definer set search_path = public as $$
declare
  approved_application agency_applications := app.decide_agency_application(application, 'approved');
  agency uuid;
begin
  insert into agencies (name, slug, brand) values (approved_application.business_name, chosen_slug, jsonb_strip_nulls(
    jsonb_build_object('key_prefix',
      substring(regexp_replace(lower(approved_application.business_name), '[^a-z0-9]', '', 'g') from '^.{2,20}'))))
  on conflict (slug) do nothing returning id into agency;
  if not found then raise exception 'Another agency has this slug.'; end if;
  insert into agency_domains (agency_id, host, kind, status) values (agency, included_host, 'subdomain', 'active');
  perform app.add_starter_onboarding(agency);
  return app.invite_agency_owner(agency, lower(approved_application.applicant_email));
end $$;

create function app.reject_agency_application(application uuid, reason text) returns void
language plpgsql security definer set search_path = public as $$
declare
  rejected_application agency_applications := app.decide_agency_application(application, 'rejected', reason);
begin
  perform app.queue_mail(jsonb_build_object('to', rejected_application.applicant_email,
    'subject', 'Your agency application was not approved',
    'text', array[format('Thank you for applying with %s. We are unable to approve the application.',
      rejected_application.business_name), reason]));
end $$;

/** The go-live checklist. `passes` is null where an item doesn't apply yet. */
create function app.agency_checklist(a agencies)
returns table (key text, category text, label text, detail text, passes boolean)
language sql stable set search_path = public as $$
  values
    ('owner', 'blocking', 'An owner has joined', 'The owner accepts the invitation sent on approval.',
      exists (select from agency_members where agency_id = a.id and role = 'owner' and status = 'active')),
    ('address', 'blocking', 'An address is serving', 'The included subdomain is enough.',
      exists (select from agency_domains where agency_id = a.id and status = 'active')),
    ('brand_name', 'blocking', 'Brand name', 'What merchants know the platform as. Set in Brand & Theme.',
      coalesce(a.brand ->> 'brand_name', '') ~ '\S'),
    ('support_email', 'blocking', 'Support email', 'Where merchants ask for help. Set in Brand & Theme.',
      coalesce(a.brand ->> 'support_email', '') ~ '\S@\S'),
    ('logo', 'recommended', 'Logo', 'Without one, the brand name stands in its place.',
      coalesce(a.brand ->> 'logo_url', '') ~ '\S'),
    ('appearance', 'recommended', 'Appearance', 'Without one, merchants see the default colours.',
      exists (select from agency_appearance_versions where agency_id = a.id and state = 'live')),
    ('key_prefix', 'recommended', 'API key prefix', 'Without one, merchants'' keys carry the default prefix.',
      coalesce(a.brand ->> 'key_prefix', '') ~ '\S'),
    ('first_merchant', 'recommended', 'A first merchant', 'Merchants can be invited once the agency is live.',
      case when a.status = 'active' then exists (select from stores where agency_id = a.id) end)
$$;

create function agency_readiness(p_agency_id uuid) returns json
language plpgsql stable security definer set search_path = public as $$
begin
  if not app.is_operator('agency_admin') then perform app.require_agency(p_agency_id); end if;
  return (
    select json_build_object(
      'status', a.status,
      'ready', bool_and(item.passes or item.category <> 'blocking'),
      'blocking_failed', count(*) filter (where item.category = 'blocking' and not item.passes),
      'items', json_agg(json_build_object('key', item.key, 'category', item.category, 'label', item.label,
        'detail', item.detail,
        'status', case item.passes when true then 'pass' when false then 'fail' else 'not_applicable' end)
        order by item.ordinality))
    from agencies a, app.agency_checklist(a) with ordinality item where a.id = p_agency_id group by a.status);
end $$;
select app.callable('agency_readiness');
comment on function agency_readiness is $${{
  status: string; ready: boolean; blocking_failed: number
  items: {
    key: string; label: string; detail: string | null; status: 'pass' | 'fail' | 'not_applicable'
    category: 'blocking' | 'recommended'
  }[]
} | null}$$;

create function agency_go_live(p_agency_id uuid, p_otp_code text default null) returns json
language plpgsql security definer set search_path = public as $$
declare
  agency agencies;
  outstanding text;
begin
  perform app.require_operator('agency_admin');
  select * into agency from agencies where id = p_agency_id for no key update;
  if not found then raise exception 'There is no such agency.' using errcode = 'P0002'; end if;
  if agency.status = 'active' then return json_build_object('already_live', true); end if;
  select string_agg(label, ', ') into outstanding from app.agency_checklist(agency)
  where category = 'blocking' and not passes;
  if outstanding is not null then raise exception 'not_ready: %', outstanding; end if;
  perform app.confirm('agency_go_live', p_otp_code);
  update agencies set status = 'active' where id = p_agency_id;
  perform app.audit_operator('AGENCY_GO_LIVE', 'agencies', p_agency_id::text);
  perform app.mail_agency(p_agency_id, 'merchants', jsonb_build_object(
    'subject', format('%s is live', app.agency_name(agency)),
    'text', array['You can invite merchants now. They see your brand from the first mail on.'],
    'button', jsonb_build_object('label', 'Invite a merchant', 'url', '/agency/clients')));
  return json_build_object('already_live', false);
end $$;
select app.callable('agency_go_live');
comment on function agency_go_live is '{{ already_live: boolean }}';
