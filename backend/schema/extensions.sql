-- Merchants' automations and custom providers, and the agency apps that stores have installed.
-- See backend/server/extensions/README.md.

create table merchant_extensions (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  name text not null,
  manifest jsonb,
  enabled boolean not null,
  tier text not null check (tier in ('function', 'declarative')),
  kind text not null check (kind in ('automation', 'shipping_rates', 'payment_adapter', 'order_validate')),
  trigger_event text,
  provides text,
  execution text not null check (execution in ('hosted', 'remote')),
  code text,
  definition jsonb,
  endpoint_url text,
  endpoint_secret_vault_id uuid,
  is_sync boolean not null,
  fail_mode text default 'open' check (fail_mode in ('open', 'closed')),
  timeout_ms integer,
  secret_refs jsonb default '[]',
  disabled_reason text,
  consecutive_failures integer not null default 0,
  -- Set on the installation of an agency's app, whose code and endpoint stay in agency_extensions.
  agency_extension_id uuid,
  config jsonb not null default '{}',
  created_at timestamptz not null default now(),
  unique (store_id, id),
  unique (agency_extension_id, store_id)
);

create table extension_runs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  extension_id uuid not null,
  status text not null check (status in ('ok', 'skipped', 'error', 'timeout')),
  trigger text,
  event_id text,
  -- The record that the event was about, by which a loop is recognised.
  subject text,
  duration_ms integer,
  error text,
  output jsonb,
  log jsonb,
  created_at timestamptz not null default now()
);

create table store_provider_selection (
  store_id uuid not null,
  environment text not null default 'production',
  extension_id uuid,
  interface text not null,
  primary key (store_id, environment, interface)
);

/** The enabled extension that a store has chosen for an interface such as 'MarketingProvider'. */
create function app.selected_extension(store uuid, provider_interface text) returns setof merchant_extensions
language sql stable set search_path = public as $$
  select e.* from store_provider_selection s
  join merchant_extensions e on e.id = s.extension_id and e.enabled and e.store_id = s.store_id
  where s.store_id = store and s.interface = provider_interface and s.environment = 'production'
$$;

create table extension_audit_findings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table extension_usage (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

-- == keys and policies ==

alter table merchant_extensions add foreign key (store_id) references stores (id) on delete cascade;
alter table merchant_extensions add foreign key (agency_extension_id) references agency_extensions (id) on delete cascade;
alter table extension_runs add foreign key (store_id) references stores (id) on delete cascade;
alter table extension_runs add foreign key (store_id, extension_id)
  references merchant_extensions (store_id, id) on delete cascade;
alter table store_provider_selection add foreign key (store_id) references stores (id) on delete cascade;
alter table store_provider_selection add foreign key (store_id, extension_id)
  references merchant_extensions (store_id, id) on delete cascade;
alter table extension_audit_findings add constraint extension_audit_findings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table extension_usage add constraint extension_usage_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on merchant_extensions (store_id, id) where enabled;
create index on extension_runs (store_id, extension_id, created_at desc);
create index on extension_runs (extension_id, event_id);
create index on extension_runs (created_at);
create index on store_provider_selection (store_id, extension_id);

-- The till reads which providers are in use. Everything else goes through the edge function extensions-manage.
select app.members('merchant_extensions');
select app.hide('merchant_extensions', 'code', 'definition', 'endpoint_url', 'endpoint_secret_vault_id', 'secret_refs',
  'config', 'disabled_reason');
select app.members('store_provider_selection');

-- == procedures ==

/** Which extension gets which type of store event; '*' stands for every type. */
create view app.extension_triggers as
select store_id, id as extension_id, coalesce(trigger_event, '*') as type from merchant_extensions
where enabled and kind = 'automation' and environment = 'production'
  and (trigger_event is not null or agency_extension_id is not null and provides is null)
union all
select s.store_id, s.extension_id, unnest(case s.interface
  when 'MarketingProvider' then '{customer.created,customer.updated,order.created,order.paid,order.shipped,
    order.fulfilled,order.cancelled,order.refunded,payment.succeeded,cart.abandoned}'::text[]
  when 'SalesChannelProvider' then '{product.created,product.updated,product.stock_low,product.out_of_stock}' end)
from store_provider_selection s join merchant_extensions e on e.id = s.extension_id and e.enabled
where s.environment = 'production';

create function app.extension_event_types(store uuid, extension uuid) returns setof text
language plpgsql stable rows 2 set search_path = public as $$
begin
  return query select type from app.extension_triggers where store_id = store and extension_id = extension;
end $$;
select app.consumes('extensions.dispatch',
  'select store_id, app.extension_event_types(store_id, id) from merchant_extensions where enabled');

/** Refuses references to secrets that were not stored for this store's extensions. */
create function app.require_extension_secrets(store uuid, vault_ids text[]) returns void language plpgsql stable as $$
begin
  if exists (select from unnest(vault_ids) vault_id where not exists (
    select from app.secrets s where s.id = vault_id::uuid and starts_with(s.name, 'extension_' || store || '_'))) then
    raise exception 'One of the secrets does not belong to this store. Connect it again.';
  end if;
end $$;

/**
 * Keeps a run. A real one also counts towards the pause of an extension that keeps failing, but not a question after a
 * payment: the till asks every few seconds, so that a provider's half minute of trouble would end all payments by it. An order
 * check that stops orders when it fails is never paused either, or a shopper whose orders make it fail could switch it off.
 * Nor are payments and tax quotes: a cashier could end them at all tills with an address or a cart that the provider refuses.
 * Texts to customers wait for their provider, where the store has no other: paused, it would lose them after ten. An event that
 * is sent again counts once the last try has failed, so that a short outage loses nothing.
 */
create function app.record_extension_run(run jsonb) returns void language plpgsql set search_path = public as $$
declare
  r extension_runs := jsonb_populate_record(null::extension_runs, run);
  failures integer;
  is_pausable boolean;
begin
  insert into extension_runs (id, store_id, environment, extension_id, status, trigger, event_id, subject, duration_ms,
    error, output, log, created_at)
  select r.id, e.store_id, r.environment, e.id, r.status, r.trigger, r.event_id, r.subject, r.duration_ms, r.error, r.output,
    r.log, app.now()
  from merchant_extensions e where e.id = r.extension_id on conflict (id) do nothing;
  if not found then return; end if;
  if r.environment <> 'production' or r.status = 'skipped' or r.trigger = 'payment.status' and r.status <> 'ok'
    or run ? 'willRepeat' then
    return;
  end if;
  update merchant_extensions set consecutive_failures = case when r.status = 'ok' then 0 else consecutive_failures + 1 end
  where id = r.extension_id and (r.status <> 'ok' or consecutive_failures > 0)
  returning consecutive_failures, (kind = 'order_validate' and fail_mode = 'closed' or r.trigger in ('payment.initialize', 'tax.quote')
    or r.trigger = 'sms.send' and not exists (
      select from integration_settings s where s.store_id = merchant_extensions.store_id and s.sms_enabled)) is not true
  into failures, is_pausable;
  if failures >= 10 and not is_pausable then
    -- Once a day at most: a shopper can make a check fail and pass in turn.
    perform app.notify(e.store_id, 'extension_audit_findings', e.id) from merchant_extensions e
    where e.id = r.extension_id and not exists (
      select from transactional_notification_logs l where l.store_id = e.store_id and l.created_at > app.now() - interval '1 day'
        and l.trigger_key = 'extension_audit_findings' and l.record_id = e.id::text);
  elsif failures >= 10 and is_pausable then
    perform app.pause_extension(r.extension_id, format('%s runs in a row failed: %s', failures, left(r.error, 200)));
  end if;
end $$;

/** An agency's app is mended by the agency, which is mailed once a day, however many of its merchants have it. */
create function app.pause_extension(extension uuid, reason text) returns void language plpgsql set search_path = public as $$
declare
  paused merchant_extensions;
begin
  update merchant_extensions set enabled = false, disabled_reason = reason where id = extension and enabled
  returning * into paused;
  if not found then return; end if;
  perform app.notify(paused.store_id, 'extension_auto_disabled', extension);
  perform app.mail_agency(x.agency_id, 'integrations', jsonb_build_object(
    'subject', format('%s was switched off', x.name),
    'text', array[
      format('It kept failing at %s, and perhaps at other merchants of yours. %s', s.store_name, reason),
      'Once it works again, these merchants have to switch it on under their integrations. What happened in their stores until then is not sent to it again.'],
    'button', jsonb_build_object('label', 'Open your apps', 'url', '/agency/apps')))
  from agency_extensions x, stores s
  where x.id = paused.agency_extension_id and s.id = paused.store_id
    and auth.attempt('agency app paused:' || x.id, 1, interval '1 day') = 0;
end $$;

/** Turning an extension on clears its pause; one that no longer provides an interface gives it up. */
create function app.follow_extension() returns trigger language plpgsql set search_path = public as $$
begin
  if new.enabled and not old.enabled then
    new.disabled_reason := null;
    new.consecutive_failures := 0;
  end if;
  if new.provides is distinct from old.provides then
    delete from store_provider_selection where store_id = new.store_id and extension_id = new.id;
  end if;
  return new;
end $$;
create trigger follow before update of enabled, provides on merchant_extensions for each row
  execute function app.follow_extension();

-- == agency apps ==

create function app.agency_apps_of(store uuid) returns setof agency_extensions
language sql stable set search_path = public as $$
  select x.* from agency_extensions x join agencies a on a.id = x.agency_id and a.status <> 'suspended'
  where exists (select from agency_clients c where c.agency_id = x.agency_id and c.store_id = store and c.status = 'active')
$$;

/** The payment apps that a store has had, also of an agency that it has left: they know whether a customer has paid. */
create function app.payment_apps_of(store uuid) returns setof agency_extensions
language sql stable set search_path = public as $$
  select x.* from agency_extensions x join agencies a on a.id = x.agency_id and a.status <> 'suspended'
  where x.provides = 'PaymentProvider'
    and x.id in (select agency_extension_id from merchant_extensions where store_id = store)
$$;

/** Installs an app, or saves its settings. The caller has checked who asks. New secrets replace those of their alias. */
create function app.install_agency_app(store uuid, app_id uuid, settings jsonb default '{}', secrets jsonb default '[]')
returns void language plpgsql set search_path = public as $$
begin
  insert into merchant_extensions as e (store_id, agency_extension_id, enabled, tier, name, kind, execution, provides,
    trigger_event, is_sync, fail_mode, manifest, config, secret_refs)
  select store, x.id, true, 'function', x.name, coalesce(x.kind, 'automation'), coalesce(x.execution, 'remote'), x.provides,
    x.trigger_event, coalesce(x.is_sync, false), coalesce(x.fail_mode, 'open'), x.manifest, settings, secrets
  from app.agency_apps_of(store) x where x.id = app_id
  on conflict (agency_extension_id, store_id) do update set config = settings, secret_refs = secrets || (
    select coalesce(jsonb_agg(secret_ref), '[]') from jsonb_array_elements(e.secret_refs) secret_ref
    where not secrets @> jsonb_build_array(jsonb_build_object('alias', secret_ref -> 'alias')));
  if not found then raise exception 'This app is not available to your store.' using errcode = 'P0002'; end if;
  -- The till takes a payment app beside the built-in methods, once it has the account details that it asks for.
  insert into store_provider_selection (store_id, interface, extension_id)
  select store, e.provides, e.id from merchant_extensions e
  where e.store_id = store and e.agency_extension_id = app_id and e.provides = 'PaymentProvider' and e.execution = 'remote'
    and not exists (select from jsonb_path_query(e.manifest, '$.secrets[*].alias') alias
      where not e.secret_refs @> jsonb_build_array(jsonb_build_object('alias', alias)))
  on conflict do nothing;
end $$;

/** A change to an app reaches every store that has installed it. */
create function app.follow_agency_app() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update merchant_extensions set name = new.name, kind = coalesce(new.kind, 'automation'),
    execution = coalesce(new.execution, 'remote'), provides = new.provides, trigger_event = new.trigger_event,
    is_sync = coalesce(new.is_sync, false), fail_mode = coalesce(new.fail_mode, 'open'), manifest = new.manifest
  where agency_extension_id = new.id;
  return null;
end $$;
create trigger follow after update on agency_extensions for each row execute function app.follow_agency_app();

create function store_available_agency_apps(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_to(p_store_id, 'see_agency_apps');
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', x.id, 'name', x.name, 'provides', x.provides,
      'installed', e.id is not null, 'enabled', coalesce(e.enabled, false), 'config', e.config, 'surface', x.surface,
      -- It is on, but the store has chosen another provider, or none.
      'is_idle', coalesce(e.enabled and e.execution = 'remote' and e.provides not in ('AdsProvider', 'AuthProvider')
        and not exists (select from store_provider_selection s where s.store_id = e.store_id and s.extension_id = e.id), false),
      'manifest', x.manifest) order by x.name, x.id), '[]')
    from app.agency_apps_of(p_store_id) x
    left join merchant_extensions e on e.agency_extension_id = x.id and e.store_id = p_store_id);
end $$;
select app.callable('store_available_agency_apps');
comment on function store_available_agency_apps is '{{ id: string; name: string; provides: string | null; installed: boolean; enabled: boolean; is_idle: boolean; config: Record<string, Json> | null; surface: { tab?: boolean; name?: string } | null; manifest: { config_schema?: { properties?: Record<string, { type?: string; title?: string; description?: string }> }; secrets?: { alias?: string; label?: string }[] } | null }[]}';

create function agency_extension_install(
  p_store_id uuid, p_extension_id uuid, p_config jsonb default '{}', p_secret_refs jsonb default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  secrets jsonb;
begin
  perform app.require(p_store_id, 'manage_integrations', 'manage_settings');
  if jsonb_typeof(p_config) is distinct from 'object' or length(p_config::text) > 20000 then
    raise exception 'The settings are invalid or too long.';
  end if;
  select coalesce(jsonb_agg(to_jsonb(ref)), '[]') into secrets
  from jsonb_to_recordset(coalesce(nullif(p_secret_refs, 'null'), '[]')) ref (alias text, vault_id uuid);
  perform app.require_extension_secrets(p_store_id, array(select ref ->> 'vault_id' from jsonb_array_elements(secrets) ref));
  perform app.install_agency_app(p_store_id, p_extension_id, p_config, secrets);
end $$;
select app.callable('agency_extension_install');

create function agency_extension_set_enabled(p_store_id uuid, p_extension_id uuid, p_enabled boolean) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_integrations', 'manage_settings');
  update merchant_extensions set enabled = p_enabled where store_id = p_store_id and agency_extension_id = p_extension_id
    and agency_extension_id in (select id from app.agency_apps_of(p_store_id));
  if not found then raise exception 'Set this app up first.' using errcode = 'P0002'; end if;
end $$;
select app.callable('agency_extension_set_enabled');

/** A store that leaves its agency stops sending data to that agency's apps, and hears of it: they may take its payments. */
create function app.stop_agency_apps() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.pause_extension(e.id, 'Your agency no longer provides this app')
  from merchant_extensions e join stores s on s.id = e.store_id
  where e.store_id = old.store_id and e.enabled
    and agency_extension_id is not null and agency_extension_id not in (select id from app.agency_apps_of(old.store_id));
  return null;
end $$;
create trigger stop_apps after delete or update of status, store_id, agency_id on agency_clients for each row
  execute function app.stop_agency_apps();
