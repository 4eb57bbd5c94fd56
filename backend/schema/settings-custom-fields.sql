create table custom_field_definitions (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  store_id uuid,
  entity_type text not null check (entity_type in ('products', 'product_variants', 'customers', 'customer_addresses', 'online_orders', 'online_order_items', 'suppliers', 'supplier_orders', 'expenses', 'returns', 'b2b_buyer_accounts', 'sales')),
  field_name text not null,
  field_label text not null,
  field_type text not null check (field_type in ('text', 'textarea', 'number', 'boolean', 'select', 'multiselect', 'date', 'json', 'dimensions', 'weight')),
  field_options jsonb not null default '[]',
  validation_rules jsonb,
  is_required boolean not null default false,
  display_order integer,
  field_group text,
  help_text text,
  placeholder_text text,
  default_value text,
  unit_type text,
  is_public boolean not null default false,
  is_active boolean default true,
  owner_scope text not null check (owner_scope in ('store', 'agency', 'marketplace')),
  agency_id uuid,
  created_at timestamptz not null default now(),
  constraint custom_field_definitions_store_id_entity_type_field_name_key unique (store_id, entity_type, field_name)
);

create table custom_field_values (
  environment text not null default 'production',
  store_id uuid,
  entity_type text,
  entity_id uuid,
  field_name text,
  value text,
  value_json jsonb,
  primary key (store_id, entity_type, entity_id, field_name, environment)
);

-- == keys and policies ==

alter table custom_field_definitions add constraint custom_field_definitions_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table custom_field_definitions add constraint custom_field_definitions_agency_id_fkey foreign key (agency_id) references agencies (id);

-- The definition without a store is the agency's original, of which every client store holds a copy.
create unique index agency_custom_field_key on custom_field_definitions (agency_id, entity_type, field_name)
  where store_id is null and owner_scope = 'agency';
create index agency_custom_field_copies on custom_field_definitions (agency_id, entity_type, field_name, store_id)
  where owner_scope = 'agency';
create unique index on custom_field_definitions (entity_type, field_name)
  where store_id is null and owner_scope = 'marketplace';

-- == procedures ==

/** The permissions that allow editing records of a type, custom fields included. */
create function app.custom_field_editors(kind text) returns text[] language sql stable as $$
  select case
    when kind in ('products', 'product_variants') then '{manage_inventory}'::text[]
    when kind in ('customers', 'customer_addresses') then app.permissions_to('add_customers')
    when kind in ('online_orders', 'online_order_items') then app.permissions_to('handle_orders')
    when kind in ('suppliers', 'supplier_orders') then '{view_sourcing}'
    when kind = 'expenses' then app.permissions_to('change_expenses')
    when kind = 'returns' then '{view_returns}'
    when kind = 'b2b_buyer_accounts' then '{view_b2b}'
    when kind = 'sales' then '{view_sales,create_sales}' end
$$;

/** The permissions that allow reading the values: those of the page that shows the records. All staff see products. */
create function app.custom_field_readers(kind text) returns text[] language sql stable as $$
  select case
    when kind in ('products', 'product_variants') then '{}'::text[]
    when kind in ('customers', 'customer_addresses') then '{view_customers}'
    when kind in ('online_orders', 'online_order_items') then '{view_ecommerce}'
    when kind = 'expenses' then '{view_expenses}'
    else app.custom_field_editors(kind) end
$$;

/** The custom fields of a record type, with the values of one record if its id is given. */
create function custom_fields_for_entity(p_store_id uuid, p_entity_type text, p_entity_id uuid default null) returns json
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, variadic case when p_entity_id is null then '{}' else app.custom_field_readers(p_entity_type) end);
  return (select coalesce(json_agg(json_build_object('field_name', d.field_name, 'field_label', d.field_label, 'field_type', d.field_type,
      'field_options', d.field_options, 'is_required', d.is_required, 'is_public', d.is_public, 'help_text', d.help_text,
      'placeholder_text', d.placeholder_text, 'unit_type', d.unit_type, 'owner_scope', d.owner_scope,
      'value', coalesce(v.value_json, to_jsonb(v.value))) order by d.display_order, d.created_at), '[]')
    from custom_field_definitions d
    left join custom_field_values v on v.store_id = d.store_id and v.entity_type = d.entity_type and v.entity_id = p_entity_id
      and v.field_name = d.field_name and v.environment = d.environment
    where d.store_id = p_store_id and d.entity_type = p_entity_type and d.environment = 'production' and d.is_active);
end $$;
select app.callable('custom_fields_for_entity');
comment on function custom_fields_for_entity is $${{ field_name: string; field_label: string; field_type: 'text' | 'textarea' | 'number' | 'boolean' | 'select' | 'multiselect' | 'date' | 'json' | 'dimensions' | 'weight'; field_options: string[]; is_required: boolean; is_public: boolean; help_text: string | null; placeholder_text: string | null; unit_type: string | null; owner_scope: 'store' | 'agency' | 'marketplace'; value: Json }[]}$$;

/** The custom field values of all of a store's records of one type, for lists. */
create function custom_field_values_of_kind(p_store_id uuid, p_entity_type text) returns json
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, variadic app.custom_field_readers(p_entity_type));
  return (select coalesce(json_agg(json_build_object('entity_id', v.entity_id, 'field_name', v.field_name,
      'value', coalesce(v.value_json, to_jsonb(v.value)))), '[]')
    from custom_field_values v where v.store_id = p_store_id and v.entity_type = p_entity_type and v.environment = 'production');
end $$;
select app.callable('custom_field_values_of_kind');
comment on function custom_field_values_of_kind is '{{ entity_id: string; field_name: string; value: Json }[]}';

/** The required custom fields that are empty in a record. */
create function custom_fields_missing_required(p_store_id uuid, p_entity_type text, p_entity_id uuid, p_environment text default 'production')
returns json language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, variadic app.custom_field_readers(p_entity_type));
  return (select coalesce(json_agg(json_build_object('field_name', d.field_name, 'field_label', d.field_label) order by d.display_order, d.created_at), '[]')
    from custom_field_definitions d
    where d.store_id = p_store_id and d.entity_type = p_entity_type and d.environment = p_environment and d.is_active and d.is_required
      and not exists (select from custom_field_values v where v.store_id = d.store_id and v.entity_type = d.entity_type and v.entity_id = p_entity_id
        and v.field_name = d.field_name and v.environment = d.environment and coalesce(nullif(v.value, ''), nullif(v.value_json, '[]')::text) is not null));
end $$;
select app.callable('custom_fields_missing_required');
comment on function custom_fields_missing_required is '{{ field_name: string; field_label: string }[]}';

/** Why a value is invalid for its field; null if it is valid. */
create function app.custom_field_refusal(field custom_field_definitions, value text, value_json jsonb) returns text
language plpgsql stable as $$
begin
  if value_json is not null and field.field_type not in ('multiselect', 'json', 'dimensions', 'weight') then
    return 'must be a text';
  end if;
  case field.field_type
    when 'number' then
      if value !~ '^-?(\d+|\d*\.\d+)$' then return 'must be a number'; end if;
    when 'boolean' then
      if value not in ('true', 'false') then return 'must be yes or no'; end if;
    when 'date' then
      if value !~ '^\d{4}-\d{2}-\d{2}$' then return 'must be a date'; end if;
      perform value::date;
    when 'select' then
      if not field.field_options ? value then return 'must be one of the choices'; end if;
    when 'multiselect' then
      if jsonb_typeof(value_json) is distinct from 'array' or not field.field_options @> value_json then return 'must be some of the choices'; end if;
    when 'json', 'dimensions', 'weight' then
      if value_json is null then return 'must be written as JSON, like {"width": 10}'; end if;
    else null;
  end case;
  return null;
exception when datetime_field_overflow or invalid_datetime_format then
  return 'must be a date';
end $$;

/** Sets one value of a record, or clears it if null. */
create function custom_field_value_set(p_store_id uuid, p_entity_type text, p_entity_id uuid, p_field_name text, p_value text, p_value_json jsonb)
returns void language plpgsql security definer set search_path = public as $$
declare
  field custom_field_definitions;
  has_value boolean := p_value <> '' or p_value_json not in ('null', '[]', '""');
  refusal text;
  is_there boolean;
begin
  perform app.require(p_store_id, variadic app.custom_field_readers(p_entity_type));
  perform app.require(p_store_id, variadic app.custom_field_editors(p_entity_type));
  select * into field from custom_field_definitions where store_id = p_store_id and entity_type = p_entity_type and field_name = p_field_name
    and environment = 'production' and is_active;
  if field.id is null then raise exception 'unknown_field: This field does not exist any more.'; end if;
  execute format('select exists (select from %I where id = $1 and store_id = $2)', field.entity_type) into is_there using p_entity_id, p_store_id;
  if not is_there then raise exception 'unknown_record: This record does not exist any more.'; end if;
  if p_entity_type = 'customers' and not app.may_do(p_store_id, 'change_customers')
    and not exists (select from customers where id = p_entity_id and created_at > now() - interval '10 minutes') then
    perform app.refuse('Your role allows adding customers, and not changing them.');
  end if;

  if has_value is not true then
    if field.is_required then raise exception 'required: % is required.', field.field_label; end if;
    delete from custom_field_values where store_id = p_store_id and entity_type = p_entity_type and entity_id = p_entity_id
      and field_name = p_field_name and environment = 'production';
    return;
  end if;
  refusal := app.custom_field_refusal(field, p_value, nullif(p_value_json, 'null'));
  if refusal is not null then raise exception 'invalid_value: % %.', field.field_label, refusal; end if;
  insert into custom_field_values (store_id, entity_type, entity_id, field_name, value, value_json)
  values (p_store_id, p_entity_type, p_entity_id, p_field_name, p_value, nullif(p_value_json, 'null'))
  on conflict (store_id, entity_type, entity_id, field_name, environment) do update set value = excluded.value, value_json = excluded.value_json;
end $$;
select app.callable('custom_field_value_set');

/** The store's own field with this key, if there is one. Fields that its platform defines can't be changed. */
create function app.own_custom_field(store uuid, kind text, key text) returns custom_field_definitions
language plpgsql stable security definer set search_path = public as $$
declare
  field custom_field_definitions;
begin
  perform app.require(store, 'manage_settings');
  select * into field from custom_field_definitions where store_id = store and entity_type = kind and field_name = key;
  if field.owner_scope <> 'store' then raise exception 'managed_field: This field is defined by your platform and can not be changed here.'; end if;
  return field;
end $$;

/** Creates or updates the field with this key. Null keeps a property, but clears the hint and the unit. */
create function custom_field_definition_set(p_store_id uuid, p_entity_type text, p_field_name text, p_field_label text, p_field_type text,
  p_field_options jsonb, p_validation_rules jsonb, p_is_required boolean, p_display_order integer, p_field_group text, p_help_text text,
  p_placeholder_text text, p_default_value text, p_unit_type text, p_is_public boolean, p_is_active boolean,
  p_is_new boolean default false)
returns void language plpgsql security definer set search_path = public as $$
declare
  field custom_field_definitions := app.own_custom_field(p_store_id, p_entity_type, p_field_name);
  kind text := coalesce(p_field_type, field.field_type, 'text');
  options jsonb := coalesce(p_field_options, field.field_options, '[]');
begin
  if app.custom_field_editors(p_entity_type) is null then raise exception 'unknown_record_kind: Records of this kind have no fields of your own.'; end if;
  if p_is_new and field.field_name is not null then
    -- The response to this very request was lost.
    if (field.field_label, field.field_type, field.field_options, field.is_required, field.is_public, field.help_text) is not distinct from
      (p_field_label, kind, options, coalesce(p_is_required, false), coalesce(p_is_public, false), p_help_text) then return; end if;
    raise exception 'key_taken: The field "%" is already stored under this name. Choose another name.', field.field_label;
  end if;
  if p_field_name !~ '^[a-z][a-z0-9_]{0,63}$' then
    raise exception 'invalid_key: The key may hold lower-case letters, digits and underscores, and starts with a letter.';
  end if;
  if kind not in ('text', 'textarea', 'number', 'boolean', 'select', 'multiselect', 'date', 'json', 'dimensions', 'weight') then
    raise exception 'unknown_type: Choose a kind of information.';
  end if;
  if kind in ('select', 'multiselect') and jsonb_array_length(options) = 0 then raise exception 'options_missing: Add at least one choice.'; end if;
  if coalesce(p_field_label, field.field_label, '') = '' then raise exception 'label_missing: Give the field a name.'; end if;

  insert into custom_field_definitions (store_id, entity_type, field_name, owner_scope, field_label, field_type, field_options, validation_rules,
    is_required, display_order, field_group, help_text, placeholder_text, default_value, unit_type, is_public, is_active)
  values (p_store_id, p_entity_type, p_field_name, 'store', coalesce(p_field_label, field.field_label), kind, options,
    coalesce(p_validation_rules, field.validation_rules), coalesce(p_is_required, field.is_required, false),
    coalesce(p_display_order, field.display_order,
      (select coalesce(max(display_order), 0) + 1 from custom_field_definitions where store_id = p_store_id and entity_type = p_entity_type)),
    coalesce(p_field_group, field.field_group), p_help_text, coalesce(p_placeholder_text, field.placeholder_text),
    coalesce(p_default_value, field.default_value), p_unit_type, coalesce(p_is_public, field.is_public, false), coalesce(p_is_active, field.is_active, true))
  on conflict (store_id, entity_type, field_name) do update set field_label = excluded.field_label, field_type = excluded.field_type,
    field_options = excluded.field_options, validation_rules = excluded.validation_rules, is_required = excluded.is_required,
    display_order = excluded.display_order, field_group = excluded.field_group, help_text = excluded.help_text,
    placeholder_text = excluded.placeholder_text, default_value = excluded.default_value, unit_type = excluded.unit_type,
    is_public = excluded.is_public, is_active = excluded.is_active;
end $$;
select app.callable('custom_field_definition_set');

/** Also deletes the field's values. */
create function custom_field_definition_delete(p_store_id uuid, p_entity_type text, p_field_name text) returns void
language plpgsql security definer set search_path = public as $$
declare
  field custom_field_definitions := app.own_custom_field(p_store_id, p_entity_type, p_field_name);
begin
  delete from custom_field_values where store_id = p_store_id and entity_type = p_entity_type and field_name = p_field_name;
  delete from custom_field_definitions where id = field.id;
end $$;
select app.callable('custom_field_definition_delete');
