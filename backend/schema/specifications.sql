create table specification_templates (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  category_id uuid not null,
  name text not null,
  description text,
  is_active boolean not null default true,
  is_system_template boolean not null default false,
  version integer not null default 1,
  template_schema jsonb not null default '{}',
  created_by uuid,
  updated_by uuid,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  unique (store_id, id)
);

create table product_specifications (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  variant_id uuid not null,
  template_id uuid not null,
  specification_data jsonb not null default '{}',
  status text not null default 'draft' check (status in ('draft', 'published')),
  version integer not null default 1,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  constraint product_specifications_store_id_id_key unique (store_id, id),
  constraint product_specifications_variant_id_template_id_key unique (variant_id, template_id)
);
comment on column product_specifications.specification_data is '{Record<string, Json>}';
comment on column product_specifications.status is $${'draft' | 'published'}$$;

create table specification_fields (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  template_id uuid not null,
  field_name text not null,
  field_label text not null,
  field_type text not null check (field_type in ('text', 'number', 'select', 'multiselect', 'boolean', 'date', 'textarea', 'color', 'url', 'email', 'phone', 'dimensions', 'weight', 'currency', 'percentage', 'json')),
  field_options jsonb not null default '[]',
  validation_rules jsonb not null default '{}',
  is_required boolean not null default false,
  display_order integer,
  field_group text,
  help_text text,
  placeholder_text text,
  default_value text,
  unit_type text,
  constraint specification_fields_store_id_id_key unique (store_id, id),
  constraint specification_fields_template_id_field_name_key unique (template_id, field_name)
);
comment on column specification_fields.field_options is '{string[]}';

-- Derived from product_specifications.specification_data: one row for each template field that has a value.
create table specification_field_values (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  specification_id uuid not null,
  field_id uuid not null,
  field_name text not null,
  value text not null,
  field_value text,
  field_value_json jsonb,
  numeric_value numeric,
  date_value date,
  boolean_value boolean
);

-- == keys and policies ==

alter table specification_templates add constraint specification_templates_category_id_fkey foreign key (store_id, category_id) references categories (store_id, id);
alter table specification_templates add constraint specification_templates_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table product_specifications add constraint product_specifications_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table product_specifications add constraint product_specifications_variant_id_fkey
  foreign key (store_id, variant_id) references product_variants (store_id, id) on delete cascade;
alter table product_specifications add constraint product_specifications_template_id_fkey
  foreign key (store_id, template_id) references specification_templates (store_id, id);
alter table specification_fields add constraint specification_fields_template_id_fkey
  foreign key (store_id, template_id) references specification_templates (store_id, id) on delete cascade;
alter table specification_fields add constraint specification_fields_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;
alter table specification_field_values add constraint specification_field_values_specification_id_fkey
  foreign key (store_id, specification_id) references product_specifications (store_id, id) on delete cascade;
alter table specification_field_values add constraint specification_field_values_field_id_fkey
  foreign key (store_id, field_id) references specification_fields (store_id, id) on delete cascade;

create index on specification_templates (store_id, created_at desc);
create index on specification_templates (category_id);
create index on product_specifications (store_id, created_at desc);
create index on product_specifications (template_id, id);
create index on specification_field_values (specification_id, store_id);
create index on specification_field_values (field_id);
-- Imports match SKUs in any letter case.
create index on product_variants (store_id, lower(sku)) where deleted_at is null;

select app.members('specification_templates');
select app.members('specification_fields');
select app.members('product_specifications');
select app.members('specification_field_values');

-- == procedures ==

/** The date that a text names as year-month-day, else null. */
create function app.specification_date(value text) returns date language plpgsql immutable as $$
begin
  if value !~ '^\d{4}-\d{2}-\d{2}$' then return null; end if;
  return value::date;
exception when data_exception then
  return null;
end $$;

/** A list or an object, also one that is held as text; else null. */
create function app.specification_json(value jsonb) returns jsonb language plpgsql immutable as $$
begin
  if jsonb_typeof(value) in ('array', 'object') then return value; end if;
  return case when value #>> '{}' ~ '^\s*[\[{]' then (value #>> '{}')::jsonb end;
exception when data_exception or program_limit_exceeded or statement_too_complex then
  return null;
end $$;

/** Writes the value rows of these sheets and fields. A value that doesn't fit its field's type is kept as text only. */
create function app.derive_specification_values(sheets uuid[], fields uuid[]) returns void
language plpgsql set search_path = public as $$
begin
  insert into specification_field_values (store_id, specification_id, field_id, field_name, value, field_value,
    field_value_json, numeric_value, date_value, boolean_value)
  select s.store_id, s.id, f.id, f.field_name,
    case source_value.json when 'true' then 'Yes' when 'false' then 'No' else plain.text end,
    plain.text,
    case when f.field_type in ('multiselect', 'json') then app.specification_json(source_value.json) end,
    case when f.field_type in ('number', 'currency', 'percentage')
      and plain.text ~ '^-?([0-9]{1,100}(\.[0-9]{0,100})?|\.[0-9]{1,100})$' then plain.text::numeric end,
    case when f.field_type = 'date' then app.specification_date(plain.text) end,
    case when f.field_type = 'boolean' and lower(plain.text) in ('true', 'false', 'yes', 'no', 'y', 'n', '1', '0')
      then plain.text::boolean end
  from product_specifications s
  join specification_fields f on f.template_id = s.template_id
  cross join lateral (select s.specification_data -> f.field_name as json) source_value
  cross join lateral (select btrim(case when jsonb_typeof(source_value.json) = 'array'
    then (select string_agg(item, ', ') from jsonb_array_elements_text(source_value.json) item)
    else source_value.json #>> '{}' end) as text offset 0) plain
  where s.id = any (sheets) and (fields is null or f.id = any (fields)) and plain.text <> '';
end $$;

/** Replaces a variant's sheet under a template. Without a status a stored sheet keeps its own and a new one is a draft. */
create function app.write_specification(store uuid, variant uuid, template uuid, data jsonb, new_status text)
returns product_specifications language plpgsql set search_path = public as $$
declare
  sheet product_specifications;
begin
  if jsonb_typeof(data) is distinct from 'object' then
    raise exception 'Specification values must be an object' using errcode = '22023';
  end if;
  -- The lock keeps the template's fields as they are until the values are derived.
  perform from specification_templates where store_id = store and id = template for share;
  if not found then raise exception 'Template not found' using errcode = 'P0002'; end if;
  perform from product_variants where store_id = store and id = variant and deleted_at is null;
  if not found then raise exception 'Product not found' using errcode = 'P0002'; end if;

  insert into product_specifications as s (store_id, variant_id, template_id, specification_data, status, created_at)
  values (store, variant, template, data, coalesce(new_status, 'draft'), clock_timestamp())
  on conflict (variant_id, template_id) do update
    set specification_data = data, status = coalesce(new_status, s.status), version = s.version + 1, updated_at = now()
  returning * into sheet;
  delete from specification_field_values where specification_id = sheet.id;
  perform app.derive_specification_values(array[sheet.id], null);
  return sheet;
end $$;

create function upsert_product_specification(
  p_store_id uuid, p_variant_id uuid, p_template_id uuid, p_specification_data jsonb, p_status text default null
) returns table (o_id uuid) language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_inventory');
  return query select s.id
  from app.write_specification(p_store_id, p_variant_id, p_template_id, p_specification_data, p_status) s;
end $$;
select app.callable('upsert_product_specification');

/**
 * The GTIN and condition that were saved for a variant's sales channels in a sheet whose template has no field for them.
 * No form or file template shows them there, so what replaces the sheet has to keep them.
 */
create function app.channel_values(variant uuid, template uuid) returns jsonb
language sql stable set search_path = public as $$
  select coalesce(jsonb_object_agg(key, value), '{}')
  from product_specifications s, jsonb_each(s.specification_data)
  where s.variant_id = variant and s.template_id = template and key in ('gtin', 'condition')
    and key not in (select field_name from specification_fields where template_id = template)
$$;

/** Publishes the same values for all of the variants, or for none; each keeps its own GTIN and condition. */
create function publish_product_specifications(
  p_store_id uuid, p_variant_ids uuid[], p_template_id uuid, p_specification_data jsonb
) returns void language plpgsql security definer set search_path = public as $$
declare
  own text[] := array(select name from unnest('{gtin,condition}'::text[]) name
    where name not in (select field_name from specification_fields where template_id = p_template_id));
begin
  perform app.require(p_store_id, 'manage_inventory');
  perform app.write_specification(p_store_id, variant, p_template_id,
    (p_specification_data - own) || app.channel_values(variant, p_template_id), 'published')
  from (select distinct unnest(p_variant_ids) order by 1) variants (variant);
end $$;
select app.callable('publish_product_specifications');

create function app.is_uuid_text(value text) returns boolean language sql immutable as $$
  select value ~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$'
$$;

/** The active variant that an imported row names; raises the reason when there is none. */
create function app.imported_variant(store uuid, line jsonb) returns uuid
language plpgsql stable set search_path = public as $$
declare
  key text := (select one from unnest('{sku,variant_id,product_id}'::text[]) one where btrim(line ->> one) <> '' limit 1);
  identifier text := btrim(line ->> key);
  variant uuid;
begin
  if key is null then
    raise exception 'no SKU, variant_id, or product_id provided';
  elsif key = 'sku' then
    select id into variant from product_variants
    where store_id = store and lower(sku) = lower(identifier) and is_active and deleted_at is null
    order by sku = identifier desc, created_at desc limit 1;
    if not found then raise exception 'SKU "%" does not match any product', identifier; end if;
  elsif not app.is_uuid_text(identifier) then
    raise exception '% "%" is not a valid id', key, identifier;
  elsif key = 'variant_id' then
    select id into variant from product_variants
    where store_id = store and id = identifier::uuid and is_active and deleted_at is null;
    if not found then raise exception 'variant_id "%" does not exist', identifier; end if;
  else
    select id into variant from product_variants
    where store_id = store and product_id = identifier::uuid and is_default and is_active and deleted_at is null;
    if not found then raise exception 'product_id "%" has no default variant / does not exist', identifier; end if;
  end if;
  return variant;
end $$;

/** The template that an imported row names by id or name, else the default one; raises the reason when there is none. */
create function app.imported_template(store uuid, template_reference text, fallback uuid) returns uuid
language plpgsql stable set search_path = public as $$
declare
  template uuid;
begin
  if coalesce(template_reference, '') = '' then
    select id into template from specification_templates where store_id = store and id = fallback;
    if not found then raise exception 'template is required'; end if;
  elsif app.is_uuid_text(template_reference) then
    select id into template from specification_templates where store_id = store and id = template_reference::uuid;
    if not found then raise exception 'template id "%" does not exist', template_reference; end if;
  else
    select id into template from specification_templates where store_id = store and lower(btrim(name)) = lower(template_reference)
    order by deleted_at desc nulls first, created_at desc limit 1;
    if not found then raise exception 'template "%" does not exist — create it first', template_reference; end if;
  end if;
  return template;
end $$;

/**
 * One batch of an import. A value of null is cleared, and one that a row doesn't name is kept: a file may have a few
 * columns only. Answers an outcome for each row, in order; a refused row doesn't stop the others.
 */
create function import_product_specifications(
  p_store_id uuid, p_rows jsonb, p_default_template_id uuid default null, p_status text default null
) returns jsonb language plpgsql security definer set search_path = public as $$
declare
  line jsonb;
  given jsonb;
  stored jsonb;
  variant uuid;
  template uuid;
  sheet product_specifications;
  outcomes jsonb := '[]';
begin
  perform app.require(p_store_id, 'manage_inventory');
  if jsonb_array_length(p_rows) > 200 then
    raise exception 'At most 200 rows can be imported at once' using errcode = '22023';
  end if;
  for line in select jsonb_array_elements(p_rows) loop
    begin
      variant := app.imported_variant(p_store_id, line);
      template := app.imported_template(p_store_id, btrim(line ->> 'template'), p_default_template_id);
      given := nullif(line -> 'specification_data', 'null');
      if not exists (select from jsonb_each(given) where value <> 'null') then
        raise exception 'no specification values provided';
      end if;
      select specification_data into stored from product_specifications
      where variant_id = variant and template_id = template for update;
      sheet := app.write_specification(p_store_id, variant, template, app.channel_values(variant, template) || (
        select jsonb_object_agg(key, value) from jsonb_each(coalesce(stored, '{}') || given) where value <> 'null'), p_status);
      outcomes := outcomes || jsonb_build_object('created', sheet.version = 1);
    exception when others then
      outcomes := outcomes || jsonb_build_object('reason', sqlerrm);
    end;
  end loop;
  return outcomes;
end $$;
comment on function import_product_specifications is '{({ created: boolean } | { reason: string })[]}';
select app.callable('import_product_specifications');

/** Replaces a template's fields. One that keeps its name keeps its values, and one known by its id takes them along. */
create function app.replace_specification_fields(store uuid, template uuid, fields jsonb) returns void
language plpgsql set search_path = public as $$
declare
  offender text;
  old_names text[];
  new_names text[];
  new_field_ids uuid[];
begin
  select f ->> 'field_label' into offender from jsonb_array_elements(fields) f
  where coalesce(btrim(f ->> 'field_name'), '') = '' limit 1;
  if found then raise exception 'Field "%" has no field name', offender using errcode = '22023'; end if;
  select f ->> 'field_name' into offender from jsonb_array_elements(fields) f group by 1 having count(*) > 1 limit 1;
  if found then raise exception 'Field name "%" is used more than once', offender using errcode = '22023'; end if;

  select array_agg(old_field.field_name), array_agg(f ->> 'field_name') into old_names, new_names
  from jsonb_array_elements(fields) f join specification_fields old_field on old_field.id::text = f ->> 'id'
  where old_field.template_id = template and old_field.field_name <> f ->> 'field_name';
  update product_specifications set specification_data = (specification_data - old_names) || (
    select jsonb_object_agg(new_name, specification_data -> old_name) from unnest(old_names, new_names) names (old_name, new_name)
    where specification_data ? old_name)
  where template_id = template and specification_data ?| old_names;

  -- A field whose type changes or whose name another one takes is made anew, so that its derived values are too.
  delete from specification_fields old_field where template_id = template and (field_name = any (old_names) or not exists (
    select from jsonb_array_elements(fields) f
    where f ->> 'field_name' = old_field.field_name and f ->> 'field_type' = old_field.field_type
      and coalesce(f ->> 'id', old_field.id::text) = old_field.id::text));

  with saved_fields as (
    insert into specification_fields (store_id, template_id, field_name, field_label, field_type, field_options,
      validation_rules, is_required, display_order, field_group, help_text, placeholder_text, default_value, unit_type)
    select store, template, f.field_name, f.field_label, f.field_type,
      case when jsonb_typeof(f.field_options) = 'array' then f.field_options else '[]' end,
      coalesce(f.validation_rules, '{}'), coalesce(f.is_required, false), coalesce(f.display_order, input.place - 1),
      nullif(f.field_group, ''), nullif(f.help_text, ''), nullif(f.placeholder_text, ''), nullif(f.default_value, ''),
      nullif(f.unit_type, '')
    from jsonb_array_elements(fields) with ordinality input (field, place),
      jsonb_populate_record(null::specification_fields, input.field) f
    on conflict (template_id, field_name) do update set
      field_label = excluded.field_label, field_options = excluded.field_options,
      validation_rules = excluded.validation_rules, is_required = excluded.is_required,
      display_order = excluded.display_order, field_group = excluded.field_group, help_text = excluded.help_text,
      placeholder_text = excluded.placeholder_text, default_value = excluded.default_value,
      unit_type = excluded.unit_type
    returning id
  )
  -- The table is read as it was before the insert.
  select array_agg(f.id) into new_field_ids from saved_fields f
  where not exists (select from specification_fields old_field where old_field.id = f.id);

  if new_field_ids is not null then
    perform app.derive_specification_values(
      array(select id from product_specifications where template_id = template), new_field_ids);
  end if;
end $$;

/**
 * Saves a template with its fields. With a `category_id` it creates the template, under the caller's id so that a
 * retry creates it once; a stored template's category never changes. What is left out stays as it is.
 */
create function save_specification_template(
  p_store_id uuid, p_template_id uuid, p_template jsonb, p_fields jsonb default null
) returns void language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_inventory');
  if btrim(p_template ->> 'name') = '' then
    raise exception 'Template name is required' using errcode = '22023';
  end if;
  if p_template ? 'category_id' then
    insert into specification_templates (id, store_id, category_id, name, created_by)
    values (p_template_id, p_store_id, (p_template ->> 'category_id')::uuid, p_template ->> 'name', app.user_id())
    on conflict (id) do nothing;
  end if;
  update specification_templates set
    name = coalesce(p_template ->> 'name', name),
    description = case when p_template ? 'description' then nullif(p_template ->> 'description', '') else description end,
    is_active = coalesce((p_template ->> 'is_active')::boolean, is_active),
    updated_by = app.user_id(), updated_at = now()
  where store_id = p_store_id and id = p_template_id and deleted_at is null;
  if not found then raise exception 'Template not found' using errcode = 'P0002'; end if;
  if p_fields is not null then
    perform app.replace_specification_fields(p_store_id, p_template_id, p_fields);
  end if;
end $$;
select app.callable('save_specification_template');
