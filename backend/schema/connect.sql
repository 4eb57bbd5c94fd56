-- App connect: applications, the clients made from them, and their connections. See backend/server/connect/README.md.

create table mv_connect_applications (
  id uuid primary key default gen_random_uuid(),
  applicant_user_id uuid not null,
  app_name text not null,
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected')),
  applicant_email text not null,
  description text,
  logo_url text,
  website text,
  country text,
  address text,
  redirect_uris text[] not null,
  requested_scopes text[] not null,
  webhook_url text,
  rejection_reason text,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);

create table mv_connect_clients (
  agency_id uuid,
  applicant_user_id uuid,
  client_id text primary key,
  name text not null,
  description text,
  logo_url text,
  website text,
  country text,
  redirect_uris text[] not null,
  allowed_scopes text[] not null,
  webhook_url text,
  is_active boolean not null default true,
  status text default 'approved',
  client_secret_hash text,
  webhook_events text[],
  created_at timestamptz not null default now()
);

create table mv_connect_sessions (
  store_id uuid,
  environment text not null default 'production' check (environment in ('production', 'sandbox')),
  client_id text,
  session_id uuid primary key default gen_random_uuid(),
  pair_id uuid unique,
  scopes text[],
  webhook_endpoint_id uuid,
  connected_at timestamptz not null default now(),
  last_used_at timestamptz,
  revoked_at timestamptz,
  revoke_reason text check (revoke_reason in ('merchant_disconnected', 'user_disconnected'))
);

-- A merchant's approval, until the application exchanges it for keys.
create table app.connect_codes (
  code_hash text primary key,
  client_id text not null,
  store_id uuid not null,
  redirect_uri text not null,
  environment text not null,
  scopes text[] not null,
  expires_at timestamptz not null
);

-- == keys and policies ==

alter table mv_connect_applications add constraint mv_connect_applications_applicant_user_id_fkey foreign key (applicant_user_id) references users (id);
alter table mv_connect_clients add constraint mv_connect_clients_applicant_user_id_fkey foreign key (applicant_user_id) references users (id);
alter table mv_connect_clients add constraint mv_connect_clients_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table mv_connect_sessions add constraint mv_connect_sessions_client_id_fkey foreign key (client_id) references mv_connect_clients (client_id);
alter table mv_connect_sessions add constraint mv_connect_sessions_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on mv_connect_clients (agency_id);
create index on mv_connect_sessions (store_id);
create index on mv_connect_sessions (client_id);
create index on mv_connect_sessions (webhook_endpoint_id);
create index on mv_connect_clients (applicant_user_id);
create index on mv_connect_applications (applicant_user_id);
create index on mv_connect_applications (status, created_at desc);

alter table app.connect_codes
  add foreign key (client_id) references mv_connect_clients (client_id) on delete cascade,
  add foreign key (store_id) references stores (id) on delete cascade;

select app.person('mv_connect_applications', 'applicant_user_id', 'select, insert, update');
select app.operators('mv_connect_applications', 'platform_config');
select app.settable('mv_connect_applications', 'app_name', 'description', 'logo_url', 'website', 'country',
  'address', 'redirect_uris', 'requested_scopes', 'webhook_url', 'updated_at');

select app.person('mv_connect_clients', 'applicant_user_id', 'select');
select app.operators('mv_connect_clients', 'platform_config');
select app.hide('mv_connect_clients', 'client_secret_hash');

-- == procedures ==

create function app.is_developer() returns boolean language sql stable security definer set search_path = public as $$
  select exists (select from users where id = app.user_id() and is_developer and status = 'active')
$$;

/** What an application may ask for: the values of `CONNECT_SCOPE_CATALOG`. */
create function app.connect_scopes() returns text[] language sql immutable as $$
  select '{read, write, products:read, categories:read, pricing:read, orders:read, orders:write, customers:read,
    customers:write, payments:read, cart:write, cms:read, shipping:read, reviews:read, reviews:write,
    gift_cards:read, messaging:read, messaging:write, returns:read, returns:write, disputes:read, disputes:write,
    b2b:read, b2b:write, promotions:read, recommendations:read, search:read, store:read}'::text[]
$$;

/** A host name or address and an optional port, with no credentials before them. */
create function app.is_https_url(url text) returns boolean language sql immutable as $$
  select url ~ '^https://([[:alnum:]][[:alnum:].-]*|\[[0-9a-fA-F:]+\])(:\d{1,5})?([/?#]\S*)?$' and length(url) <= 2000
$$;

create function app.is_own_file(url text) returns boolean language sql stable security definer as $$
  select length(url) <= 2000 and exists (select from app.last_address where starts_with(url, address || '/storage/'))
$$;

/** The rules that an application and a client share. */
create function app.check_connect_details(
  name text, description text, logo_url text, website text, webhook_url text, redirect_uris text[], scopes text[]
) returns void language plpgsql stable as $$
declare
  uri text;
begin
  if name is null or name !~ '\S' then raise exception 'App name is required'; end if;
  if length(name) > 100 then raise exception 'The name can have at most 100 characters.'; end if;
  if length(description) > 2000 then raise exception 'The description can have at most 2,000 characters.'; end if;
  -- An uploaded logo has the deployment's own address, which is plain http on a developer's machine.
  if not app.is_https_url(logo_url) and not app.is_own_file(logo_url) then
    raise exception 'The logo URL must be an https address.';
  end if;
  if not app.is_https_url(website) then raise exception 'The website must be an https address.'; end if;
  if not app.is_https_url(webhook_url) then raise exception 'The webhook URL must be an https address.'; end if;
  if coalesce(cardinality(redirect_uris), 0) = 0 then raise exception 'Add at least one redirect URI'; end if;
  if cardinality(redirect_uris) > 20 then raise exception 'There can be at most 20 redirect URIs.'; end if;
  foreach uri in array redirect_uris loop
    if app.is_https_url(regexp_replace(uri, '^http(?=://(localhost|127\.0\.0\.1|\[::1\])(:\d+)?([/?]|$))', 'https'))
      is not true then
      raise exception 'A redirect URI must be an https address (http only for localhost): %', left(uri, 200);
    end if;
  end loop;
  if coalesce(cardinality(scopes), 0) = 0 then raise exception 'Select at least one scope'; end if;
  if cardinality(scopes) > 100
    or exists (select from unnest(scopes) scope where scope is null or scope !~ '^[a-z0-9_]{1,40}(:[a-z_]{1,20})?$') then
    raise exception 'A scope is written like "read" or "orders:read".';
  end if;
end $$;

create function app.guard_connect_application() returns trigger language plpgsql set search_path = public as $$
begin
  if not app.is_direct() then return new; end if;
  if not app.is_developer() then perform app.refuse('Your account does not have developer portal access.'); end if;
  if tg_op = 'INSERT' then
    if new.status <> 'pending' or new.rejection_reason is not null then
      perform app.refuse('An application is decided by its review.');
    end if;
    new.applicant_email := coalesce((select email from users where id = app.user_id()), '');
    new.created_at := now();
  elsif old.status <> 'pending' then
    raise exception 'This application has already been reviewed.';
  end if;
  new.updated_at := now();
  perform app.check_connect_details(new.app_name, new.description, new.logo_url, new.website, new.webhook_url,
    new.redirect_uris, new.requested_scopes);
  if not new.requested_scopes <@ app.connect_scopes() then raise exception 'This scope cannot be requested.'; end if;
  if length(new.country) > 100 or length(new.address) > 500 then
    raise exception 'The country or the address is too long.';
  end if;
  return new;
end $$;
create trigger guard before insert or update on mv_connect_applications for each row
  execute function app.guard_connect_application();

/** A trigger, so that the rules hold for every procedure that registers or edits a client. */
create function app.guard_connect_client() returns trigger language plpgsql as $$
begin
  if app.is_service() then return new; end if;
  if tg_op = 'INSERT' and coalesce(new.client_id, '') !~ '^(?=.{1,100}$)[a-z0-9]+(-+[a-z0-9]+)*$' then
    raise exception 'A client ID has up to 100 lowercase letters, numbers and hyphens, and begins and ends with none of the hyphens.';
  end if;
  perform app.check_connect_details(new.name, new.description, new.logo_url, new.website, new.webhook_url,
    new.redirect_uris, new.allowed_scopes);
  return new;
end $$;
create trigger guard
  before insert or update of name, description, logo_url, website, webhook_url, redirect_uris, allowed_scopes
  on mv_connect_clients for each row execute function app.guard_connect_client();

/** The vault's name for the secret that waits to be seen by the client's developer. */
create function app.pending_secret_name(client text) returns text language sql immutable as $$
  select 'connect_client_secret_' || client
$$;

/** Replaces the client's secret and answers {client_id, client_secret}; only its hash is stored. */
create function app.issue_client_secret(client text) returns jsonb language plpgsql set search_path = public as $$
declare
  secret text := replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
begin
  update mv_connect_clients set client_secret_hash = encode(sha256(convert_to(secret, 'UTF8')), 'hex')
  where client_id = client;
  if not found then raise exception 'This client does not exist.' using errcode = 'P0002'; end if;
  delete from app.secrets where name = app.pending_secret_name(client);
  return jsonb_build_object('client_id', client, 'client_secret', secret);
end $$;

create function app.develops(client text) returns boolean language sql stable set search_path = public as $$
  select app.is_developer()
    and exists (select from mv_connect_clients where client_id = client and applicant_user_id = app.user_id())
$$;

/** Moves a pending application to its final status. Of two reviewers, the second is refused. */
create function app.decide_connect_application(application uuid, decision text, reason text default null)
returns mv_connect_applications language plpgsql set search_path = public as $$
declare
  decided_application mv_connect_applications;
begin
  update mv_connect_applications set status = decision, rejection_reason = reason
  where id = application and status = 'pending' returning * into decided_application;
  if not found then raise exception 'This application is no longer pending.'; end if;
  return decided_application;
end $$;

/** The server, which alone has the vault's key, then keeps the answered secret for the developer. */
create function dev_application_approve(p_application_id uuid, p_client_id text, p_scopes text[]) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  a mv_connect_applications;
begin
  perform app.require_operator('platform_config');
  a := app.decide_connect_application(p_application_id, 'approved');
  insert into mv_connect_clients (client_id, applicant_user_id, name, description, logo_url, website, country,
    redirect_uris, allowed_scopes, webhook_url)
  values (p_client_id, a.applicant_user_id, a.app_name, a.description, a.logo_url, a.website, a.country,
    a.redirect_uris, p_scopes, a.webhook_url)
  on conflict do nothing;
  if not found then raise exception 'The client ID "%" is already taken.', p_client_id; end if;
  perform app.audit_operator('APPROVE_DEVELOPER_APP', 'mv_connect_applications', a.id::text,
    jsonb_build_object('client_id', p_client_id, 'scopes', p_scopes));
  perform app.queue_mail(jsonb_build_object('to', email,
    'subject', format('Your application for %s was approved', a.app_name),
    'text', jsonb_build_array(
      format('Merchants can now connect %s. Your client secret is in the developer portal.', a.app_name)),
    'button', jsonb_build_object('label', 'Open the developer portal', 'url', '/developers/apps')))
  from users where id = a.applicant_user_id;
  return app.issue_client_secret(p_client_id);
end $$;
comment on function dev_application_approve is '{{ client_id: string; client_secret: string }}';
select app.callable('dev_application_approve');

create function dev_application_reject(p_application_id uuid, p_reason text) returns void
language plpgsql security definer set search_path = public as $$
declare
  a mv_connect_applications;
begin
  perform app.require_operator('platform_config');
  if p_reason is null or p_reason !~ '\S' then raise exception 'Give the developer a reason.'; end if;
  a := app.decide_connect_application(p_application_id, 'rejected', p_reason);
  perform app.audit_operator('REJECT_DEVELOPER_APP', 'mv_connect_applications', a.id::text,
    jsonb_build_object('reason', p_reason));
  perform app.queue_mail(jsonb_build_object('to', email,
    'subject', format('Your application for %s was not approved', a.app_name),
    'text', jsonb_build_array(format('We reviewed %s and could not approve it:', a.app_name), p_reason,
      'You can submit a new application at any time.'),
    'button', jsonb_build_object('label', 'Open the developer portal', 'url', '/developers/apps')))
  from users where id = a.applicant_user_id;
end $$;
select app.callable('dev_application_reject');

/** Null leaves a field as it is, and an empty text clears it. */
create function dev_client_update(
  p_client_id text, p_name text default null, p_description text default null, p_logo_url text default null,
  p_website text default null, p_country text default null, p_redirect_uris text[] default null,
  p_allowed_scopes text[] default null, p_webhook_url text default null
) returns void language plpgsql security definer set search_path = public as $$
begin
  perform app.require_operator('platform_config');
  update mv_connect_clients set
    name = trim(coalesce(p_name, name)),
    description = nullif(trim(coalesce(p_description, description)), ''),
    logo_url = nullif(trim(coalesce(p_logo_url, logo_url)), ''),
    website = nullif(trim(coalesce(p_website, website)), ''),
    country = nullif(trim(coalesce(p_country, country)), ''),
    webhook_url = nullif(trim(coalesce(p_webhook_url, webhook_url)), ''),
    redirect_uris = coalesce(p_redirect_uris, redirect_uris),
    allowed_scopes = coalesce(p_allowed_scopes, allowed_scopes)
  where client_id = p_client_id;
  if not found then raise exception 'This client does not exist.' using errcode = 'P0002'; end if;
  perform app.audit_operator('UPDATE_CONNECT_CLIENT', 'mv_connect_clients', p_client_id,
    jsonb_build_object('redirect_uris', p_redirect_uris, 'allowed_scopes', p_allowed_scopes));
end $$;
select app.callable('dev_client_update');

create function dev_client_set_active(p_client_id text, p_active boolean) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_operator('platform_config');
  update mv_connect_clients set is_active = p_active where client_id = p_client_id;
  if not found then raise exception 'This client does not exist.' using errcode = 'P0002'; end if;
  perform app.audit_operator(case when p_active then 'ENABLE_CONNECT_CLIENT' else 'DISABLE_CONNECT_CLIENT' end,
    'mv_connect_clients', p_client_id);
end $$;
select app.callable('dev_client_set_active');

/**
 * An app that is switched off no longer keeps a store's products in step, so the stores are told, and its developer unless
 * it is the agency's own. Once a day at most, since it may be switched on again at once.
 */
create function app.tell_of_disabled_client() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into transactional_notification_logs (store_id, trigger_key, record_id)
  select distinct s.store_id, 'integration_disconnected', 'api-keys' from mv_connect_sessions s
  where s.client_id = new.client_id and s.revoked_at is null and s.environment = 'production' and not exists (
    select from transactional_notification_logs l where l.store_id = s.store_id
      and l.trigger_key = 'integration_disconnected' and l.record_id = 'api-keys' and l.created_at > now() - interval '1 day');
  perform app.queue_mail(jsonb_build_object('to', email, 'replyTo', 'support',
    'subject', format('%s was switched off', new.name),
    'text', jsonb_build_array(
      format('We have switched %s off. Until it is on again, its keys are refused and it gets no events; those of the meantime don''t follow.', new.name),
      'Reply to this mail to ask why.')))
  from users where id = new.applicant_user_id and new.agency_id is null;
  return null;
end $$;
create trigger tell_disabled after update of is_active on mv_connect_clients for each row
  when (old.is_active and not new.is_active) execute function app.tell_of_disabled_client();

create function dev_client_rotate_secret(p_client_id text) returns jsonb
language plpgsql security definer set search_path = public as $$
begin
  if not app.develops(p_client_id) then
    perform app.require_operator('platform_config');
    perform app.audit_operator('ROTATE_CONNECT_SECRET', 'mv_connect_clients', p_client_id);
  end if;
  return app.issue_client_secret(p_client_id);
end $$;
comment on function dev_client_rotate_secret is '{{ client_id: string; client_secret: string }}';
select app.callable('dev_client_rotate_secret');

/** Returns the vault's reference, or null. The server puts the secret in its place. */
create function get_my_connect_pending_secret(p_client_id text) returns text
language plpgsql stable security definer set search_path = public as $$
begin
  if not app.develops(p_client_id) then perform app.refuse('This is not one of your clients.'); end if;
  return (select id from app.secrets where name = app.pending_secret_name(p_client_id));
end $$;
select app.callable('get_my_connect_pending_secret');

create function dev_client_ack_secret(p_client_id text) returns void
language plpgsql security definer set search_path = public as $$
begin
  if not app.develops(p_client_id) then perform app.refuse('This is not one of your clients.'); end if;
  delete from app.secrets where name = app.pending_secret_name(p_client_id);
end $$;
select app.callable('dev_client_ack_secret');

/** The name and logo of the store's agency, for the consent page; null for a store without one. */
create function connect_agency_mark(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  return (
    select jsonb_build_object('name', coalesce(nullif(a.brand ->> 'brand_name', ''), a.name), 'logo', a.brand ->> 'logo_url')
    from stores s join agencies a on a.id = s.agency_id where s.id = p_store_id);
end $$;
comment on function connect_agency_mark is '{{ name: string; logo: string | null } | null}';
select app.callable('connect_agency_mark');

/**
 * An app that moves gets the events of the merchants it has already at its new address, also where its old one had failed
 * for so long that it was switched off. An endpoint that the merchant has pointed elsewhere or switched off stays so.
 */
create function app.move_connection_webhooks() returns trigger language plpgsql set search_path = public as $$
begin
  update webhook_endpoints e set url = new.webhook_url, updated_at = now(), enabled = e.enabled or e.disabled_at is not null,
    consecutive_failures = 0, disabled_reason = null, disabled_at = null
  from mv_connect_sessions s
  where s.client_id = new.client_id and s.revoked_at is null and e.store_id = s.store_id and e.id = s.webhook_endpoint_id
    and e.deleted_at is null and e.url = coalesce(old.webhook_url, e.url);
  return null;
end $$;
create trigger move_webhooks after update of webhook_url on mv_connect_clients for each row
  when (new.webhook_url <> coalesce(old.webhook_url, '')) execute function app.move_connection_webhooks();

/** Whoever is dismissed connects no app afterwards. The code may be a colleague's, whose app then asks once more. */
create function app.drop_connect_codes() returns trigger language plpgsql security definer set search_path = public as $$
begin
  delete from app.connect_codes where store_id = old.store_id;
  return null;
end $$;
create trigger drop_connect_codes after delete or update of is_active, role, permissions on user_stores
  for each row execute function app.drop_connect_codes();
create trigger drop_connect_codes after update of status on users
  for each row when (old.status = 'active' and new.status = 'inactive') execute function app.drop_connect_codes();

/** Disabling the endpoint also ends the retries that deleting it would leave running. */
create function app.end_connection_webhook() returns trigger language plpgsql set search_path = public as $$
begin
  update webhook_endpoints set enabled = false, deleted_at = coalesce(deleted_at, now())
  where store_id = new.store_id and id = new.webhook_endpoint_id;
  return null;
end $$;
create trigger end_webhook after update of revoked_at on mv_connect_sessions for each row
  when (old.revoked_at is null and new.revoked_at is not null) execute function app.end_connection_webhook();

/**
 * A store's events are live data: they go to no sandbox connection, to no client that is switched off, and to none that
 * has lost the scopes of which this event needs one.
 */
create function app.withholds_events(endpoint uuid, needed_scopes text[]) returns boolean
language sql stable set search_path = public as $$
  select exists (
    select from mv_connect_sessions s join mv_connect_clients c using (client_id)
    where s.webhook_endpoint_id = endpoint and (s.environment = 'sandbox' or not c.is_active or not exists (
      select from unnest(coalesce(s.scopes, c.allowed_scopes)) scope
      where scope = any (c.allowed_scopes) and scope = any (coalesce(needed_scopes, c.allowed_scopes)))))
$$;
