-- What operators set for the marketplace as a whole: its branding and its keys.

create table deployment_config (
  id integer primary key default 1 check (id = 1),
  mode text not null default 'standard' check (mode in ('standard', 'marketplace', 'supplier')),
  feature_overrides jsonb not null default '{}',
  branding jsonb not null default '{}',
  stores_a_day integer not null default 10
);
comment on column deployment_config.mode is '{"standard" | "marketplace" | "supplier"}';
comment on column deployment_config.feature_overrides is '{Record<string, boolean>}';
comment on column deployment_config.branding is '{Record<string, string>}';

-- == keys and policies ==

select app.visitors('deployment_config');
select app.operators('deployment_config', 'platform_config', 'update');

insert into deployment_config default values;

-- == procedures ==

/** Merges into the stored record, so that two pages never overwrite each other. A null removes its key. */
create function update_deployment_branding(p_changes jsonb) returns void
language plpgsql security definer set search_path = public as $$
declare
  saved_branding jsonb;
begin
  perform app.require_operator('platform_config');
  if exists (select from jsonb_each(p_changes) where jsonb_typeof(value) not in ('string', 'null')) then
    raise exception 'Branding holds only text.';
  end if;
  update deployment_config set branding = jsonb_strip_nulls(branding || p_changes) where id = 1
  returning branding into saved_branding;
  perform app.audit_operator('UPDATE_DEPLOYMENT_CONFIG', 'deployment_config', '1',
    jsonb_build_object('branding', saved_branding));
end $$;
select app.callable('update_deployment_branding');

create function list_operator_keys() returns table (
  id uuid, name text, environment text, key_type text, scopes text[], is_active boolean, created_at timestamptz,
  last_used_at timestamptz
) language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_operator('platform_config');
  return query select k.id, k.name, k.environment, k.key_type, k.scopes, k.is_active, k.created_at, k.last_used_at
  from api_keys k where k.scope = 'operator' order by k.created_at desc;
end $$;
select app.callable('list_operator_keys');
comment on function list_operator_keys is '{{
  id: string; name: string; environment: string; key_type: string; scopes: string[]; is_active: boolean
  created_at: string; last_used_at: string | null
}[]}';

/** The key is made in the operator's browser; only its SHA-256 digest arrives here. */
create function mint_operator_key(p_key_hash text, p_environment text, p_name text default null) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  minted_key uuid;
begin
  perform app.require_operator('platform_config');
  if p_key_hash !~ '^[0-9a-f]{64}$' then raise exception 'A key is stored as its SHA-256 digest.'; end if;
  insert into api_keys (name, key_hash, operator_user_id, scope, key_type, scopes, permissions, environment)
  values (coalesce(nullif(trim(p_name), ''), 'Operator storefront key'), p_key_hash, app.user_id(), 'operator',
    'publishable', '{read}', '{read:products,read:sales}', p_environment)
  returning id into minted_key;
  perform app.audit_operator('MINT_OPERATOR_KEY', 'api_keys', minted_key::text,
    jsonb_build_object('environment', p_environment));
  return minted_key;
end $$;
select app.callable('mint_operator_key');

create function revoke_operator_key(p_key_id uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  was_active boolean;
begin
  perform app.require_operator('platform_config');
  select is_active into was_active from api_keys where id = p_key_id and scope = 'operator' for update;
  if not found then raise exception 'Key not found' using errcode = 'P0002'; end if;
  update api_keys set is_active = false where id = p_key_id;
  perform app.audit_operator('REVOKE_OPERATOR_KEY', 'api_keys', p_key_id::text) where was_active;
end $$;
select app.callable('revoke_operator_key');

-- == the look of a host and of a store ==

create function resolve_branding(p_host text) returns json language sql stable security definer set search_path = public as $$
  select coalesce((
    select json_build_object(
      'is_agency', true, 'agency_id', a.id, 'brand_name', coalesce(nullif(trim(a.brand ->> 'brand_name'), ''), a.name), 'product_noun', a.brand -> 'product_noun',
      'logo_url', a.brand -> 'logo_url', 'favicon_url', a.brand -> 'favicon_url', 'support_email', a.brand -> 'support_email',
      'hide_mv_credit', coalesce(a.brand -> 'hide_mv_credit', 'true'), 'key_prefix', a.brand -> 'key_prefix',
      'assistant_name', a.brand -> 'assistant_name', 'assistant_enabled', coalesce(a.brand -> 'assistant_enabled', 'true'),
      'appearance', coalesce((select v.overrides from agency_appearance_versions v where v.agency_id = a.id and v.state = 'live'
        order by v.version desc limit 1), '{}'))
    from agency_domains d join agencies a on a.id = d.agency_id
    where d.host = split_part(lower(trim(p_host)), ':', 1) and d.status = 'active' and a.status = 'active'
  ), json_build_object('is_agency', false))
$$;
select app.callable('resolve_branding', true);
comment on function resolve_branding is '{{
  is_agency: boolean; agency_id?: string; brand_name?: string | null; logo_url?: string | null; favicon_url?: string | null
  hide_mv_credit?: boolean; key_prefix?: string | null; assistant_name?: string | null; assistant_enabled?: boolean
  appearance?: { palette?: Record<string, string>; density?: { radius?: number; font_scale?: number; spacing?: number; shadow?: string }
    nav?: { hidden?: string[]; order?: string[] }; copy?: { empty_state?: string } } }}';
