-- Outbound webhooks. See backend/server/webhooks/README.md.

create table webhook_endpoints (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  url text not null,
  events text[] not null,
  enabled boolean not null default true,
  metadata jsonb,
  last_success_at timestamptz,
  last_failure_at timestamptz,
  consecutive_failures integer not null default 0,
  disabled_reason text,
  disabled_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  deleted_at timestamptz,
  secret_vault_id uuid,
  unique (store_id, id)
);

create table webhook_events (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  store_id uuid not null,
  type text not null,
  payload jsonb not null,
  created_at timestamptz not null default now(),
  unique (store_id, id)
);

create table webhook_deliveries (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  event_id uuid not null,
  endpoint_id uuid not null,
  attempt_number integer not null,
  status_code integer,
  response_body text,
  latency_ms integer,
  success boolean not null,
  attempted_at timestamptz not null default now()
);

-- == keys and policies ==

alter table webhook_endpoints add foreign key (store_id) references stores (id) on delete cascade;
alter table webhook_events add foreign key (store_id) references stores (id) on delete cascade;

create index on webhook_endpoints (store_id) where deleted_at is null;
create index on webhook_events (store_id, created_at desc);
create index on webhook_events (store_id, type, created_at desc);
create index on webhook_deliveries (store_id, event_id);
create index on webhook_deliveries (store_id, endpoint_id, success);

alter table webhook_deliveries
  add foreign key (store_id) references stores (id) on delete cascade,
  add foreign key (store_id, event_id) references webhook_events (store_id, id) on delete cascade,
  add foreign key (store_id, endpoint_id) references webhook_endpoints (store_id, id) on delete cascade;

-- Payloads hold customers and takings, and a URL may hold a token: seeing the settings is not enough.
select app.members('webhook_endpoints', '{manage_settings,manage_integrations}',
  '{manage_settings,manage_integrations}', rights => 'update');
select app.hide('webhook_endpoints', 'secret_vault_id');
select app.settable('webhook_endpoints', 'url', 'events', 'enabled', 'consecutive_failures', 'disabled_reason',
  'disabled_at', 'updated_at', 'deleted_at');
select app.members('webhook_events', '{manage_settings,manage_integrations}');
select app.members('webhook_deliveries', '{manage_settings,manage_integrations}');

-- == procedures ==

-- Every type, so that the event log also shows what no endpoint has subscribed to.
select app.consumes('webhooks.fan-out', $$select store_id, '*' from webhook_endpoints where deleted_at is null$$);

create function app.check_webhook_endpoint(url text, events text[]) returns void language plpgsql as $$
begin
  if url !~ '^https://\S+$' or length(url) > 2000 then raise exception 'URL must use HTTPS (https://...)'; end if;
  if cardinality(events) = 0 then raise exception 'Select at least one event type'; end if;
  if length(events::text) > 5000 then raise exception 'There are too many event types.'; end if;
end $$;

create function app.guard_webhook_endpoint() returns trigger language plpgsql as $$
begin
  if old.deleted_at is not null then raise exception 'This endpoint has been deleted.' using errcode = 'P0002'; end if;
  perform app.check_webhook_endpoint(new.url, new.events);
  return new;
end $$;
create trigger guard before update on webhook_endpoints for each row
  when ((new.url, new.events) is distinct from (old.url, old.events) or old.deleted_at is not null and new.deleted_at is null)
  execute function app.guard_webhook_endpoint();

/** The secret arrives encrypted under its name. Returns the row without the reference to the vault. */
create function app.add_webhook_endpoint(store uuid, endpoint jsonb, secret_name text, secret text) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  new_endpoint webhook_endpoints := jsonb_populate_record(null::webhook_endpoints, endpoint);
begin
  perform app.require(store, 'manage_settings', 'manage_integrations');
  perform app.check_webhook_endpoint(new_endpoint.url, new_endpoint.events);
  -- Sent again after a lost response, it is the same endpoint; nobody has seen its first secret.
  insert into webhook_endpoints as e (id, store_id, url, events, enabled, metadata, secret_vault_id)
  values (new_endpoint.id, store, new_endpoint.url, new_endpoint.events, new_endpoint.enabled, new_endpoint.metadata, app.keep_secret(secret_name, secret))
  on conflict (id) do update set url = excluded.url, events = excluded.events, enabled = excluded.enabled
  where e.store_id = store and e.deleted_at is null
  returning * into new_endpoint;
  if not found then raise exception 'This endpoint no longer exists.' using errcode = 'P0002'; end if;
  return to_jsonb(new_endpoint) - 'secret_vault_id';
end $$;

/**
 * Tells the store that an endpoint was switched off, and the developer of the app whose it is: them once a day, however many
 * merchants they have.
 */
create function app.tell_of_disabled_endpoint(endpoint uuid) returns void language plpgsql set search_path = public as $$
declare
  e webhook_endpoints;
  app_client mv_connect_clients;
  receiver text;
begin
  select * into e from webhook_endpoints where id = endpoint;
  select c.* into app_client from mv_connect_sessions s join mv_connect_clients c using (client_id)
  where s.webhook_endpoint_id = endpoint;
  receiver := coalesce(app_client.name, substring(e.url from '^https://[^/?#]+'));
  perform app.queue_mail(jsonb_build_object('to', coalesce(nullif(s.email, ''), u.email),
      'subject', format('%s gets no more events of your store', receiver),
      'text', jsonb_build_array('Its webhook address has accepted nothing for about a week, so we have switched it off.',
        'Once it works again, switch it on here. What it missed in the last 30 days then follows.'),
      'button', jsonb_build_object('label', 'Open the webhooks', 'url', '/settings/webhooks')), store => s.id)
  from stores s left join users u on u.id = s.owner_id where s.id = e.store_id;

  if app_client.client_id is null or exists (
    select from mv_connect_sessions s join webhook_endpoints other on other.id = s.webhook_endpoint_id
    where s.client_id = app_client.client_id and other.id <> endpoint and other.disabled_at > app.now() - interval '1 day')
  then return; end if;
  perform app.queue_mail(jsonb_build_object('to', u.email,
    'subject', format('%s gets no more events', app_client.name),
    'text', jsonb_build_array(
      format('%s has accepted nothing for about a week, so the events of %s are no longer sent there. Those of other merchants may end too.',
        e.url, (select store_name from stores where id = e.store_id)),
      'They are kept for 30 days. What you missed follows once the merchant switches the address on again under Settings, Webhooks, or once yours changes.')))
  from users u where u.id = app_client.applicant_user_id or u.id in (
    select user_id from agency_members where agency_id = app_client.agency_id and role = 'owner' and status = 'active');
end $$;

/** An endpoint that was switched off for its failures, and is on again, gets what it missed. */
create function app.catch_up_endpoint() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.enqueue('webhooks.catch-up', jsonb_build_object('endpointId', new.id,
    -- Events of its last good hour may have come too late.
    'since', coalesce(old.last_success_at - interval '1 hour', old.created_at)), key => new.id::text, store => new.store_id);
  return null;
end $$;
create trigger catch_up after update of enabled on webhook_endpoints for each row
  when (old.disabled_at is not null and not old.enabled and new.enabled) execute function app.catch_up_endpoint();
