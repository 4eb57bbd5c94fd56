create table user_invitations (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  email text not null,
  -- What they are called until they give a name themselves.
  name text,
  avatar text,
  role text not null,
  status text not null default 'pending' check (status in ('pending', 'accepted', 'revoked', 'expired')),
  link_hash text not null unique,
  created_at timestamptz not null default now(),
  accepted_at timestamptz,
  expires_at timestamptz not null default now() + interval '7 days',
  -- Who answers for it: whoever sent it last.
  invited_by uuid
);

-- == keys and policies ==

alter table user_invitations add constraint user_invitations_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create unique index user_invitations_pending_key on user_invitations (store_id, email) where status = 'pending';

alter table user_invitations enable row level security;

-- == procedures ==

create function list_user_invitations(p_store_id uuid) returns table (
  id uuid, email text, role text, status text, created_at timestamptz, accepted_at timestamptz, expires_at timestamptz
) language sql stable security definer set search_path = public as $$
  select i.id, i.email, i.role, case when i.status = 'pending' and i.expires_at < now() then 'expired' else i.status end,
    i.created_at, i.accepted_at, i.expires_at
  from user_invitations i where i.store_id = p_store_id and app.may(p_store_id, 'view_users', 'manage_users')
  order by i.created_at desc
$$;
select app.callable('list_user_invitations');
comment on function list_user_invitations is '{{ id: string; email: string; role: string; status: string; created_at: string
  accepted_at: string | null; expires_at: string | null }[]}';

/** Raises unless the caller manages the store's users and outranks the role. */
create function app.require_above(store uuid, role_name text) returns void
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(store, 'manage_users');
  if not exists (select from roles r where r.name = role_name and (r.store_id = store or r.store_id is null)) then
    perform app.refuse('This store has no such role.');
  end if;
  perform app.require_below(store, role_name);
end $$;

create function app.invite(
  store uuid, address text, role_name text, new_link text, called text default null, picture text default null
) returns void language plpgsql security definer set search_path = public as $$
begin
  perform app.require_above(store, role_name);
  if exists (select from users u, app.workplaces(u.id) w where u.email = address and w.store_id = store) then
    raise exception 'This person already works in your store.';
  end if;
  update user_invitations set status = 'expired'
  where store_id = store and email = address and status = 'pending' and expires_at < now();
  insert into user_invitations (store_id, email, name, avatar, role, link_hash, invited_by)
  values (store, address, nullif(trim(called), ''), nullif(trim(picture), ''), role_name, new_link, app.user_id())
  on conflict do nothing;
  if not found then raise exception 'This person has already been invited. You can send the invitation again.'; end if;
end $$;

/** A new link and a new week; answers whom it is for. */
create function app.renew_invitation(store uuid, invitation uuid, new_link text) returns text
language plpgsql security definer set search_path = public as $$
declare
  renewed_invitation user_invitations;
begin
  perform app.require(store, 'manage_users');
  update user_invitations set link_hash = new_link, expires_at = now() + interval '7 days', invited_by = app.user_id()
  where id = invitation and store_id = store and status = 'pending' returning * into renewed_invitation;
  if renewed_invitation.id is null then raise exception 'This invitation is no longer open.'; end if;
  perform app.require_above(store, renewed_invitation.role);
  return renewed_invitation.email;
end $$;

create function app.revoke_invitation(store uuid, invitation uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(store, 'manage_users');
  update user_invitations set status = 'revoked' where id = invitation and store_id = store and status = 'pending';
  if not found then raise exception 'This invitation is no longer open.'; end if;
end $$;

/**
 * Whoever is dismissed, or could no longer send an invitation, leaves nobody that open door: it could be for themselves.
 */
create function app.revoke_invitations_of() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  level integer := case when tg_op = 'UPDATE' and new.is_active
    and app.granted(new.store_id, new.role, new.permissions) ?| '{all,manage_users}'
    then app.role_level(new.store_id, new.role) else 0 end;
begin
  update user_invitations set status = 'revoked'
  where store_id = old.store_id and invited_by = old.user_id and status = 'pending'
    and app.role_level(store_id, role) >= level;
  return null;
end $$;
create trigger revoke_invitations after delete or update of is_active, role, permissions on user_stores
  for each row execute function app.revoke_invitations_of();

/** A store also dismisses people by deactivating their account, which leaves their membership as it is. */
create function app.revoke_invitations_of_inactive() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update user_invitations set status = 'revoked'
  where invited_by = new.id and status = 'pending' and not app.owns(new.id, store_id);
  return null;
end $$;
create trigger revoke_invitations after update of status on users for each row
  when (old.status = 'active' and new.status = 'inactive') execute function app.revoke_invitations_of_inactive();

/** Whoever was added or activated by hand has joined: their link would let them in again once they are dismissed. */
create function app.close_invitation() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update user_invitations set status = 'accepted', accepted_at = now()
  where store_id = new.store_id and status = 'pending' and email = (select lower(email) from users where id = new.user_id);
  return null;
end $$;
create trigger close_invitation after insert or update of is_active on user_stores
  for each row when (new.is_active) execute function app.close_invitation();

/** Makes the invited person a member as the mailed link says; the link then leads nowhere. */
create function auth.join_store(person uuid, link text) returns void
language plpgsql set search_path = public as $$
declare
  invitation user_invitations;
begin
  update user_invitations set status = 'accepted', accepted_at = now()
  where link_hash = link and status = 'pending' and expires_at > now()
    and email = (select email from users where id = person)
  returning * into invitation;
  if invitation.id is null then raise exception 'already_accepted'; end if;
  insert into user_stores (user_id, store_id, role, permissions, is_primary)
  values (person, invitation.store_id, invitation.role, app.granted(invitation.store_id, invitation.role, '[]'),
    not exists (select from user_stores where user_id = person))
  on conflict (user_id, store_id) do update
    set role = excluded.role, permissions = excluded.permissions, is_active = true where not user_stores.is_active;
  -- The new member has no session yet, so the audit trigger would not know who acted.
  insert into audit_log (store_id, actor_id, actor_type, actor_email, action, summary, source)
  values (invitation.store_id, person, 'user', invitation.email, 'user_stores.joined',
    'Accepted the invitation as ' || invitation.role, 'admin');
end $$;

/** Whether the link of an invitation has let somebody in: then its page has nothing left to ask. */
create function is_used_invitation(p_token text) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from user_invitations
    where link_hash = encode(sha256(convert_to(p_token, 'UTF8')), 'hex') and status = 'accepted')
$$;
select app.callable('is_used_invitation', true);

/** The general audit trigger skips permissions, which are copied to every member; a role's are logged here. */
create function app.audit_role_permissions() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  difference text := concat_ws('. ',
    (select 'Added: ' || string_agg(p, ', ') from jsonb_array_elements_text(new.permissions) p
     where not coalesce(old.permissions ? p, false)),
    (select 'Removed: ' || string_agg(p, ', ') from jsonb_array_elements_text(old.permissions) p
     where not coalesce(new.permissions ? p, false)));
begin
  insert into audit_log (store_id, actor_id, actor_type, actor_email, action, summary, entity_type, entity_id,
    entity_label, source)
  select new.store_id, w.id, w.type, w.email, 'roles.update', difference, 'roles', new.id, new.label, 'admin'
  from app.actor(new.store_id) w where w.id is not null and difference <> '';
  return null;
end $$;
create trigger audit_permissions after update of permissions on roles for each row
  execute function app.audit_role_permissions();
