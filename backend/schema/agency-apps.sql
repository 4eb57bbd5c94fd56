-- What an agency provides to its merchants: apps, provider credentials, its API specification, custom fields and
-- Connect clients. The merchant's side of apps is in extensions.sql.

create table agency_api_clients (
  agency_id uuid primary key,
  enabled boolean default false,
  api_title text,
  package_name text,
  api_description text,
  support_email text,
  support_url text,
  terms_url text,
  keys_location text
);

create table agency_extensions (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid,
  name text,
  kind text check (kind in ('payment_adapter', 'shipping_rates', 'automation')),
  tier text,
  execution text check (execution in ('remote', 'hosted')),
  provides text,
  endpoint_url text,
  is_sync boolean,
  fail_mode text,
  install_by_default boolean default false,
  surface jsonb,
  -- Null: every store event, for an app that provides no interface.
  trigger_event text,
  code text,
  endpoint_secret_vault_id uuid,
  manifest jsonb
);

create table agency_integrations (
  agency_id uuid not null,
  provider text not null check (provider in ('klaviyo', 'shopify', 'google_channel', 'meta_channel', 'quickbooks', 'google_ads', 'meta_ads')),
  config jsonb,
  secret_refs jsonb,
  enabled boolean default false,
  primary key (agency_id, provider)
);

-- The credentials that each provider's app consists of, as in `AGENCY_INTEGRATION_PROVIDERS`.
create table app.agency_credentials (
  provider text not null,
  alias text not null,
  is_secret boolean not null,
  primary key (provider, alias)
);

insert into app.agency_credentials (provider, alias, is_secret) values
  ('klaviyo', 'client_id', false), ('klaviyo', 'client_secret', true),
  ('shopify', 'api_key', false), ('shopify', 'api_secret', true),
  ('google_channel', 'client_id', false), ('google_channel', 'client_secret', true),
  ('meta_channel', 'app_id', false), ('meta_channel', 'app_secret', true),
  ('quickbooks', 'client_id', false), ('quickbooks', 'client_secret', true),
  ('google_ads', 'developer_token', true), ('google_ads', 'oauth_client_id', false),
  ('google_ads', 'oauth_client_secret', true), ('google_ads', 'manager_customer_id', false),
  ('meta_ads', 'app_id', false), ('meta_ads', 'app_secret', true);

-- == keys and policies ==

alter table agency_api_clients add constraint agency_api_clients_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_extensions add constraint agency_extensions_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_integrations add constraint agency_integrations_agency_id_fkey foreign key (agency_id) references agencies (id);

create index on agency_api_clients (agency_id);
create index on agency_extensions (agency_id);

-- == procedures ==

-- == apps ==

create function list_agency_extensions(p_agency_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'integrations');
  return (
    select coalesce(jsonb_agg(to_jsonb(extension) order by extension.name, extension.id), '[]') from (
      select x.id, x.name, x.kind, x.tier, x.execution, x.provides, x.is_sync, x.fail_mode, x.install_by_default,
        x.surface,
        (select count(*) from merchant_extensions e where e.agency_extension_id = x.id and e.enabled) as installs_enabled
      from agency_extensions x where x.agency_id = p_agency_id) extension);
end $$;
select app.callable('list_agency_extensions');
comment on function list_agency_extensions is $${{
  id: string; name: string; kind: string; tier: string; execution: 'remote' | 'hosted'; provides: string | null
  is_sync: boolean | null; fail_mode: string | null; install_by_default: boolean
  surface: { tab?: boolean; name?: string } | null; installs_enabled: number
}[]}$$;

/**
 * The values replace the stored ones, except that an absent `endpoint_url` keeps the address. A new app gets `p_new_id`:
 * sent again, it changes the app that the first call made.
 */
create function agency_extension_upsert(
  p_agency_id uuid, p_values jsonb, p_extension_id uuid default null, p_otp_code text default null,
  p_new_id uuid default gen_random_uuid()
) returns jsonb language plpgsql security definer set search_path = public as $$
declare
  new_values agency_extensions;
  extension agency_extensions;
begin
  perform app.require_agency(p_agency_id, 'integrations', writing => true);
  new_values := jsonb_populate_record(null::agency_extensions, p_values);
  p_extension_id := coalesce(p_extension_id,
    (select id from agency_extensions where id = p_new_id and agency_id = p_agency_id));
  if p_extension_id is null then
    insert into agency_extensions (id, agency_id) values (coalesce(p_new_id, gen_random_uuid()), p_agency_id)
    returning * into extension;
  else
    select * into extension from agency_extensions where id = p_extension_id and agency_id = p_agency_id for update;
    if not found then raise exception 'There is no such app.' using errcode = 'P0002'; end if;
  end if;

  if coalesce(new_values.name, '') !~ '\S' then raise exception 'Name it first'; end if;
  if length(new_values.name) > 100 or length(new_values.surface ->> 'name') > 100 then
    raise exception 'A name can have at most 100 characters.';
  end if;
  if new_values.provides <> all ('{PaymentProvider, ShippingProvider, TaxProvider, EmailProvider, SmsProvider,
    MarketingProvider, SalesChannelProvider, AdsProvider, AuthProvider}') then
    raise exception 'There is no such kind of app.';
  end if;
  if new_values.fail_mode not in ('open', 'closed') then raise exception 'There is no such failure mode.'; end if;
  if not app.is_https_url(new_values.endpoint_url) then raise exception 'The address must be an https address.'; end if;
  new_values.endpoint_url := coalesce(new_values.endpoint_url, extension.endpoint_url);
  new_values.execution := coalesce(new_values.execution, 'remote');
  if new_values.execution = 'remote' and new_values.endpoint_url is null then
    raise exception 'A remote app needs the address on your servers that receives the request.';
  end if;
  if new_values.execution = 'hosted' and extension.execution = 'remote' and coalesce(extension.code, '') !~ '\S'
    and exists (select from merchant_extensions where agency_extension_id = extension.id and enabled) then
    raise exception 'Merchants use this app, and it has no code that could run here. It stays on your servers.';
  end if;
  perform app.confirm('agency_pricing', p_otp_code);

  update agency_extensions set name = trim(new_values.name), kind = coalesce(new_values.kind, 'automation'), tier = 'function',
    execution = new_values.execution, provides = new_values.provides, endpoint_url = new_values.endpoint_url,
    is_sync = new_values.is_sync, fail_mode = new_values.fail_mode, install_by_default = coalesce(new_values.install_by_default, false),
    surface = case when new_values.surface -> 'tab' = 'true'
      then jsonb_build_object('tab', true, 'name', new_values.surface ->> 'name') end
  where id = extension.id;
  -- Only the server has the vault's key. Whoever gives an address gets a link to the secret, which stays the same.
  if new_values.execution = 'remote'
    and (extension.endpoint_secret_vault_id is null or p_values ->> 'endpoint_url' is not null) then
    perform app.enqueue('agencies.issue-app-secret', jsonb_build_object('appId', extension.id, 'userId', app.user_id()),
      key => extension.id::text);
  end if;
  return jsonb_build_object('id', extension.id);
end $$;
select app.callable('agency_extension_upsert');

create function app.equip_client_apps(agency uuid, store uuid) returns void
language plpgsql set search_path = public as $$
begin
  perform app.install_agency_app(store, id) from app.agency_apps_of(store) where install_by_default;
end $$;

-- == provider credentials ==

/** The vault's name for a credential. The REST endpoint encrypts `p_secret` for the same name. */
create function app.agency_secret_name(agency uuid, provider text, alias text) returns text
language sql immutable as $$
  select format('agency_%s_%s_%s', agency, provider, alias)
$$;

/** Where a secret waits until the same person saves the configuration. */
create function app.staged_secret_name(agency uuid, provider text, alias text) returns text
language sql stable as $$
  select format('%s_staged_%s', app.agency_secret_name(agency, provider, alias), app.user_id())
$$;

create function list_agency_integrations(p_agency_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'integrations');
  return (
    select coalesce(jsonb_agg(jsonb_build_object('provider', provider, 'config', coalesce(config, '{}'),
      'configured_secrets', array(select jsonb_object_keys(secret_refs)), 'enabled', enabled) order by provider), '[]')
    from agency_integrations where agency_id = p_agency_id);
end $$;
select app.callable('list_agency_integrations');
comment on function list_agency_integrations is $${{
  provider: string; config: Record<string, string>; configured_secrets: string[]; enabled: boolean
}[]}$$;

/** Stages a secret. The code stays valid for `agency_integration_config_set`, which puts the secret to use. */
create function write_agency_integration_secret(
  p_agency_id uuid, p_provider text, p_alias text, p_secret text, p_otp_code text default null
) returns uuid language plpgsql security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'integrations', writing => true);
  if not exists (select from app.agency_credentials where provider = p_provider and alias = p_alias and is_secret) then
    raise exception 'This provider has no such secret.';
  end if;
  perform app.require_sealed(p_secret);
  -- Rolling the block back gives the code back.
  begin
    perform app.confirm('agency_integrations', p_otp_code);
    raise sqlstate 'UNDO0';
  exception when sqlstate 'UNDO0' then
    null;
  end;
  return app.keep_secret(app.staged_secret_name(p_agency_id, p_provider, p_alias), p_secret);
end $$;
select app.callable('write_agency_integration_secret');

/** Null keeps what is stored. */
create function agency_integration_config_set(
  p_agency_id uuid, p_provider text, p_config jsonb default null, p_secret_refs jsonb default null,
  p_enabled boolean default null, p_otp_code text default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  integration agency_integrations;
  ref record;
  staged_secret text;
begin
  perform app.require_agency(p_agency_id, 'integrations', writing => true);
  if not exists (select from app.agency_credentials where provider = p_provider) then
    raise exception 'There is no such provider.';
  end if;
  if length(p_config::text) > 4000 then raise exception 'These values are too long.'; end if;
  perform app.confirm('agency_integrations', p_otp_code);
  insert into agency_integrations (agency_id, provider, config, secret_refs) values (p_agency_id, p_provider, '{}', '{}')
  on conflict (agency_id, provider) do update set provider = excluded.provider returning * into integration;

  for ref in select * from jsonb_each_text(nullif(p_secret_refs, 'null')) loop
    delete from app.secrets
    where id::text = ref.value and name = app.staged_secret_name(p_agency_id, p_provider, ref.key)
    returning secret into staged_secret;
    if not found then raise exception 'Could not store %', ref.key; end if;
    integration.secret_refs := integration.secret_refs || jsonb_build_object(ref.key,
      app.keep_secret(app.agency_secret_name(p_agency_id, p_provider, ref.key), staged_secret));
  end loop;
  if jsonb_typeof(p_config) = 'object' then
    select coalesce(jsonb_object_agg(alias, trim(p_config ->> alias)), '{}') into integration.config
    from app.agency_credentials where provider = p_provider and not is_secret and p_config ->> alias ~ '\S';
  end if;
  integration.enabled := coalesce(p_enabled, integration.enabled);
  if integration.enabled and exists (select from app.agency_credentials
    where provider = p_provider and not (integration.config || integration.secret_refs) ? alias) then
    raise exception 'Add all of the credentials before offering this to your merchants.';
  end if;
  update agency_integrations set config = integration.config, secret_refs = integration.secret_refs, enabled = integration.enabled
  where agency_id = p_agency_id and provider = p_provider;
end $$;
select app.callable('agency_integration_config_set');

create function agency_integration_config_delete(p_agency_id uuid, p_provider text, p_otp_code text default null)
returns void language plpgsql security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'integrations', writing => true);
  perform app.confirm('agency_integrations', p_otp_code);
  delete from agency_integrations where agency_id = p_agency_id and provider = p_provider;
  delete from app.secrets s using app.agency_credentials c
  where c.provider = p_provider and starts_with(s.name, app.agency_secret_name(p_agency_id, c.provider, c.alias));
end $$;
select app.callable('agency_integration_config_delete');

/** The providers that the store's agency doesn't offer. One that is still connected stays, so it can be disconnected. */
create function store_hidden_providers(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  return to_jsonb(array(
    select c.provider from app.agency_credentials c, stores s where s.id = p_store_id and s.agency_id is not null
    except select i.provider from agency_integrations i join stores s using (agency_id)
      where s.id = p_store_id and i.enabled
    except select 'klaviyo' from integration_settings where store_id = p_store_id and klaviyo_enabled
    except select 'quickbooks' from integration_settings where store_id = p_store_id and quickbooks_enabled
    except select case provider when 'shopify' then provider else provider || '_channel' end from sales_channels
      where store_id = p_store_id and status <> 'disconnected'
    except select 'google_ads' from google_ads_settings where store_id = p_store_id and (ads_connected or dm_connected)
    except select 'meta_ads' from meta_ads_settings where store_id = p_store_id and connected
    order by 1));
end $$;
select app.callable('store_hidden_providers');
comment on function store_hidden_providers is '{string[]}';

-- == the API specification ==

/** Every host of a live agency serves the API; its own domain comes first. */
create function app.agency_api_host(agency uuid) returns text language sql stable set search_path = public as $$
  select d.host from agency_domains d join agencies a on a.id = d.agency_id
  where a.id = agency and a.status = 'active' and d.status = 'active'
  order by d.kind = 'custom' desc, d.created_at limit 1
$$;

create function agency_api_client_get(p_agency_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  host text := app.agency_api_host(p_agency_id);
  -- The scheme and port are the deployment's.
  own text[] := regexp_match((select address from app.last_address limit 1), '^(https?)://[^/]*?(:\d+)?(?:/|$)');
begin
  perform app.require_agency(p_agency_id, 'integrations');
  return coalesce((select to_jsonb(c) from agency_api_clients c where agency_id = p_agency_id), '{"enabled": false}')
    || jsonb_build_object('api_host', host,
      'spec_url', coalesce(own[1], 'https') || '://' || host || coalesce(own[2], '') || '/v1/openapi.json');
end $$;
select app.callable('agency_api_client_get');
comment on function agency_api_client_get is $${{
  enabled: boolean; api_host: string | null; spec_url: string | null; api_title?: string | null
  api_description?: string | null; support_email?: string | null; support_url?: string | null
  terms_url?: string | null; keys_location?: string | null
}}$$;

-- == custom fields ==

create function list_agency_custom_fields(p_agency_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'integrations');
  return (
    select coalesce(jsonb_agg(to_jsonb(field)), '[]') from (
      select entity_type, field_name, field_label, field_type, is_required, is_public, count(store_id) as stores
      from custom_field_definitions where agency_id = p_agency_id and owner_scope = 'agency'
      group by entity_type, field_name, field_label, field_type, is_required, is_public) field);
end $$;
select app.callable('list_agency_custom_fields');
comment on function list_agency_custom_fields is $${{
  entity_type: string; field_name: string; field_label: string; field_type: string; is_required: boolean
  is_public: boolean; stores: number
}[]}$$;

/** Returns how many copies were made. A store that has a field of its own under the same key keeps that. */
create function app.copy_agency_fields(originals uuid[], to_stores uuid[]) returns integer
language sql set search_path = public as $$
  with copies as (
    insert into custom_field_definitions (store_id, agency_id, owner_scope, entity_type, field_name, field_label,
      field_type, field_options, is_required, is_public, help_text, unit_type, display_order)
    select store, agency_id, owner_scope, entity_type, field_name, field_label, field_type, field_options, is_required,
      is_public, help_text, unit_type, display_order
    from custom_field_definitions, unnest(to_stores) store where id = any (originals)
    on conflict do nothing returning id)
  select count(*)::integer from copies
$$;

/**
 * Returns the number of client stores that got the field. The caller has checked who asks, and the field's shape.
 * Without an agency, here and when withdrawing, the field is the marketplace's, for every seller.
 */
create function app.provision_agency_field(agency uuid, field jsonb) returns integer
language plpgsql set search_path = public as $$
declare
  original uuid;
begin
  -- A store that is being opened holds a key share on its agency, so it is either seen here or sees the field.
  perform from agencies where id = agency for update;
  insert into custom_field_definitions (agency_id, owner_scope, entity_type, field_name, field_label, field_type,
    field_options, is_required, is_public, help_text, unit_type)
  select agency, case when agency is null then 'marketplace' else 'agency' end, entity_type, field_name, field_label, field_type, field_options, is_required, is_public,
    help_text, unit_type
  from jsonb_populate_record(null::custom_field_definitions, field)
  on conflict do nothing returning id into original;
  if not found then raise exception 'You already have a field with this name on this kind of record.'; end if;
  return app.copy_agency_fields(array[original],
    array(select id from stores where agency_id = agency or agency is null and not is_master_store));
exception when check_violation then
  raise exception 'There is no such kind of record or type of field.';
end $$;

create function app.withdraw_agency_field(agency uuid, kind text, key text) returns void
language sql set search_path = public as $$
  select from agencies where id = agency for update;
  with removed_fields as (
    delete from custom_field_definitions
    where (agency_id = agency and owner_scope = 'agency' or agency is null and owner_scope = 'marketplace')
      and entity_type = kind and field_name = key returning store_id)
  delete from custom_field_values v using removed_fields r
  where v.store_id = r.store_id and v.entity_type = kind and v.field_name = key;
$$;

create function app.equip_client_custom_fields(agency uuid, store uuid) returns void
language plpgsql set search_path = public as $$
begin
  perform app.copy_agency_fields(array(select id from custom_field_definitions
    where agency_id = agency and owner_scope = 'agency' and store_id is null), array[store]);
end $$;

-- == Connect clients ==

create function agency_connect_clients_list(p_agency_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'integrations');
  return (
    select coalesce(jsonb_agg(to_jsonb(client) order by client.created_at desc), '[]') from (
      select client_id, name, description, logo_url, allowed_scopes, is_active, created_at
      from mv_connect_clients where agency_id = p_agency_id) client);
end $$;
select app.callable('agency_connect_clients_list');
comment on function agency_connect_clients_list is $${{
  client_id: string; name: string; description: string | null; logo_url: string | null; allowed_scopes: string[]
  is_active: boolean; created_at: string
}[]}$$;

/** Its id ends like `p_new_id`: sent again, it registers no second client, but issues the first one a new secret. */
create function agency_connect_client_create(
  p_agency_id uuid, p_name text, p_redirect_uris text[], p_allowed_scopes text[], p_description text default null,
  p_logo_url text default null, p_webhook_url text default null, p_webhook_events text[] default null,
  p_new_id uuid default gen_random_uuid()
) returns jsonb language plpgsql security definer set search_path = public as $$
declare
  stem text := trim(both '-' from left(regexp_replace(lower(p_name), '[^a-z0-9]+', '-', 'g'), 40));
  ending text := '-' || right(coalesce(p_new_id, gen_random_uuid())::text, 10);
  client text;
begin
  perform app.require_agency(p_agency_id, 'integrations', writing => true);
  if not p_allowed_scopes <@ app.connect_scopes() then raise exception 'This scope cannot be requested.'; end if;
  if length(p_webhook_events::text) > 4000 then raise exception 'There are too many webhook events.'; end if;
  update mv_connect_clients set name = trim(p_name), description = p_description, logo_url = p_logo_url,
    redirect_uris = p_redirect_uris, allowed_scopes = p_allowed_scopes, webhook_url = p_webhook_url,
    webhook_events = p_webhook_events
  where agency_id = p_agency_id and right(client_id, 11) = ending returning client_id into client;
  if not found then
    client := coalesce(nullif(stem, ''), 'app') || ending;
    insert into mv_connect_clients (agency_id, client_id, name, description, logo_url, redirect_uris, allowed_scopes,
      webhook_url, webhook_events)
    values (p_agency_id, client, trim(p_name), p_description, p_logo_url, p_redirect_uris, p_allowed_scopes,
      p_webhook_url, p_webhook_events);
  end if;
  return app.issue_client_secret(client);
end $$;
select app.callable('agency_connect_client_create');
comment on function agency_connect_client_create is '{{ client_id: string; client_secret: string }}';

create function app.require_agency_client(agency uuid, client text) returns void
language plpgsql stable set search_path = public as $$
begin
  perform app.require_agency(agency, 'integrations', writing => true);
  if not exists (select from mv_connect_clients where client_id = client and agency_id = agency) then
    raise exception 'This client does not exist.' using errcode = 'P0002';
  end if;
end $$;

create function agency_connect_client_set_active(p_agency_id uuid, p_client_id text, p_active boolean) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_agency_client(p_agency_id, p_client_id);
  update mv_connect_clients set is_active = p_active where client_id = p_client_id;
end $$;
select app.callable('agency_connect_client_set_active');

create function agency_connect_client_rotate_secret(p_agency_id uuid, p_client_id text) returns jsonb
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_agency_client(p_agency_id, p_client_id);
  return app.issue_client_secret(p_client_id);
end $$;
select app.callable('agency_connect_client_rotate_secret');
comment on function agency_connect_client_rotate_secret is '{{ client_id: string; client_secret: string }}';
