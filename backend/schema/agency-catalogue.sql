-- The categories, starter subcategories and specifications that an agency's new stores begin with.

create table agency_category_templates (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  name text not null,
  display_name text,
  description text,
  image text,
  sort_order integer,
  is_enabled boolean default true,
  is_platform boolean default false,
  constraint agency_category_templates_agency_id_name_key unique (agency_id, name)
);

create table agency_spec_templates (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  category_name text not null,
  name text,
  description text,
  fields jsonb,
  is_enabled boolean default true,
  constraint agency_spec_templates_agency_id_category_name_key unique (agency_id, category_name)
);

create table agency_subcategory_templates (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  category_name text,
  name text,
  description text,
  parent_name text,
  sort_order integer,
  is_enabled boolean default true
);

-- What a store's category was made from, as it stood then: later changes to the templates reach no existing store.
create table app.client_categories (
  category_id uuid primary key,
  -- The category itself carries the agency's label. This name finds the standard specification and suggestions.
  template_name text not null,
  has_specification boolean not null,
  subcategories jsonb not null
);

-- == keys and policies ==

alter table agency_category_templates add constraint agency_category_templates_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_spec_templates add constraint agency_spec_templates_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_subcategory_templates add constraint agency_subcategory_templates_agency_id_fkey foreign key (agency_id) references agencies (id);

alter table app.client_categories add foreign key (category_id) references categories (id) on delete cascade;

create index on agency_subcategory_templates (agency_id);
create unique index on agency_subcategory_templates (agency_id, category_name, lower(name));

-- == procedures ==

create function agency_taxonomy_get(p_agency_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'merchants');
  return jsonb_build_object(
    'categories', (
      select coalesce(jsonb_agg(to_jsonb(t) || jsonb_build_object('in_use', coalesce(usage.stores, 0))
        order by t.sort_order, lower(t.name)), '[]')
      from agency_category_templates t left join (
        select coalesce(client_category.template_name, c.name) as name, count(*) as stores
        from stores s join categories c on c.store_id = s.id
        left join app.client_categories client_category on client_category.category_id = c.id
        where s.agency_id = p_agency_id group by 1) usage using (name)
      where t.agency_id = p_agency_id),
    'subcategories', (
      select coalesce(jsonb_agg(to_jsonb(t) order by lower(t.category_name), t.sort_order, lower(t.name)), '[]')
      from agency_subcategory_templates t where t.agency_id = p_agency_id),
    'spec_templates', (
      select coalesce(jsonb_agg(to_jsonb(t) order by lower(t.category_name)), '[]')
      from agency_spec_templates t where t.agency_id = p_agency_id));
end $$;
select app.callable('agency_taxonomy_get');
comment on function agency_taxonomy_get is $${{
  categories: {
    id: string; name: string; display_name: string | null; description: string | null; image: string | null
    sort_order: number | null; is_enabled: boolean; is_platform: boolean; in_use: number
  }[]
  subcategories: {
    id: string; category_name: string; name: string; description: string | null; parent_name: string | null
    sort_order: number | null; is_enabled: boolean
  }[]
  spec_templates: {
    id: string; category_name: string; name: string; description: string | null; is_enabled: boolean
    fields: { field_name: string; field_label: string; field_type: string; is_required?: boolean }[]
  }[]
}}$$;

/** Checks the caller, and makes changes to one catalogue take turns: their checks read the other rows. */
create function app.edit_agency_catalogue(agency uuid, name text default null, description text default null)
returns void language plpgsql set search_path = public as $$
begin
  perform app.require_agency(agency, 'merchants', writing => true);
  perform from agencies where id = agency for no key update;
  if length(name) > 100 then raise exception 'A name can have at most 100 characters.'; end if;
  if length(description) > 2000 then raise exception 'A description can have at most 2,000 characters.'; end if;
end $$;

create function app.require_category_template(agency uuid, category text) returns void
language plpgsql stable set search_path = public as $$
begin
  if not exists (select from agency_category_templates where agency_id = agency and name = category) then
    raise exception 'Your catalogue has no such category.' using errcode = 'P0002';
  end if;
end $$;

create function agency_taxonomy_seed_from_platform(p_agency_id uuid) returns integer
language plpgsql security definer set search_path = public as $$
declare
  added_count integer;
begin
  perform app.edit_agency_catalogue(p_agency_id);
  insert into agency_category_templates (agency_id, name, description, image, is_platform)
  select p_agency_id, c.name, c.description, c.image, true from categories c
  where c.store_id = '00000000-0000-0000-0000-000000000001' and c.active and not exists (
    select from agency_category_templates t
    where t.agency_id = p_agency_id and lower(c.name) in (lower(t.name), lower(t.display_name)));
  get diagnostics added_count = row_count;
  return added_count;
end $$;
select app.callable('agency_taxonomy_seed_from_platform');

/** Null leaves a field as it is, and an empty text clears it. The name is fixed. */
create function agency_category_template_upsert(
  p_agency_id uuid, p_id uuid default null, p_name text default null, p_display_name text default null,
  p_description text default null, p_sort_order integer default null, p_is_enabled boolean default null,
  p_image text default null
) returns uuid language plpgsql security definer set search_path = public as $$
declare
  target uuid := p_id;
  template agency_category_templates;
begin
  perform app.edit_agency_catalogue(p_agency_id, p_name, p_description);
  if length(p_display_name) > 100 then raise exception 'A label can have at most 100 characters.'; end if;
  if p_image <> '' and (p_image !~ '^https?://' or length(p_image) > 2000) then
    raise exception 'The image must be a web address.';
  end if;
  if p_id is null then
    if coalesce(p_name, '') !~ '[A-Za-z0-9]' then raise exception 'The name needs at least one letter or number.'; end if;
    if exists (select from agency_category_templates where agency_id = p_agency_id and lower(name) = lower(trim(p_name))) then
      raise exception 'Your catalogue already has a category with this name.';
    end if;
    insert into agency_category_templates (agency_id, name) values (p_agency_id, trim(p_name)) returning id into target;
  end if;
  update agency_category_templates set
    display_name = nullif(trim(coalesce(p_display_name, display_name)), ''),
    description = nullif(trim(coalesce(p_description, description)), ''),
    image = nullif(coalesce(p_image, image), ''),
    sort_order = coalesce(p_sort_order, sort_order),
    is_enabled = coalesce(p_is_enabled, is_enabled)
  where id = target and agency_id = p_agency_id returning * into template;
  if not found then raise exception 'Your catalogue has no such category.' using errcode = 'P0002'; end if;
  if exists (select from agency_category_templates where agency_id = p_agency_id and id <> target
    and lower(coalesce(display_name, name)) = lower(coalesce(template.display_name, template.name))) then
    raise exception 'Merchants already see another category as "%".', coalesce(template.display_name, template.name);
  end if;
  return target;
end $$;
select app.callable('agency_category_template_upsert');

/** A null description or parent clears it. The category and the name are fixed. */
create function agency_subcategory_template_upsert(
  p_agency_id uuid, p_id uuid default null, p_category_name text default null, p_name text default null,
  p_description text default null, p_parent_name text default null, p_sort_order integer default null,
  p_is_enabled boolean default null
) returns uuid language plpgsql security definer set search_path = public as $$
declare
  template agency_subcategory_templates;
  parent text;
begin
  perform app.edit_agency_catalogue(p_agency_id, p_name, p_description);
  if p_id is null then
    if coalesce(p_name, '') !~ '[A-Za-z0-9]' then raise exception 'The name needs at least one letter or number.'; end if;
    perform app.require_category_template(p_agency_id, p_category_name);
    insert into agency_subcategory_templates (agency_id, category_name, name)
    values (p_agency_id, p_category_name, trim(p_name)) on conflict do nothing returning * into template;
    if not found then raise exception 'This category already has a subcategory with this name.'; end if;
  else
    select * into template from agency_subcategory_templates where id = p_id and agency_id = p_agency_id;
    if not found then raise exception 'Your catalogue has no such subcategory.' using errcode = 'P0002'; end if;
  end if;

  if p_parent_name ~ '\S' then
    select name into parent from agency_subcategory_templates
    where agency_id = p_agency_id and category_name = template.category_name and lower(name) = lower(trim(p_parent_name));
    if not found then raise exception '% has no subcategory named "%".', template.category_name, p_parent_name; end if;
    if template.name in (
      with recursive above (name) as (
        select parent
        union
        select t.parent_name from above join agency_subcategory_templates t using (name)
        where t.agency_id = p_agency_id and t.category_name = template.category_name)
      select name from above) then
      raise exception 'A subcategory cannot sit under itself.';
    end if;
  end if;
  update agency_subcategory_templates set description = nullif(trim(p_description), ''), parent_name = parent,
    sort_order = coalesce(p_sort_order, sort_order), is_enabled = coalesce(p_is_enabled, is_enabled)
  where id = template.id;
  return template.id;
end $$;
select app.callable('agency_subcategory_template_upsert');

/** A field that would fail in a store is refused here, where it can't stop a merchant from signing up. */
create function agency_spec_template_upsert(
  p_agency_id uuid, p_category_name text, p_name text, p_description text default null, p_fields jsonb default null,
  p_is_enabled boolean default null
) returns uuid language plpgsql security definer set search_path = public as $$
declare
  saved_id uuid;
begin
  perform app.edit_agency_catalogue(p_agency_id, p_name, p_description);
  perform app.require_category_template(p_agency_id, p_category_name);
  if coalesce(p_name, '') !~ '\S' then raise exception 'Give the specification a name.'; end if;
  if jsonb_typeof(p_fields) is distinct from 'array' or p_fields = '[]' then raise exception 'Add at least one field.'; end if;
  if jsonb_array_length(p_fields) > 100 or length(p_fields::text) > 50000 then
    raise exception 'This specification is too large.';
  end if;
  if exists (select from jsonb_array_elements(p_fields) f where (
    f ->> 'field_name' ~ '^[a-z0-9]([a-z0-9_]{0,198}[a-z0-9])?$' and f ->> 'field_label' ~ '\S'
    and f ->> 'field_type' in ('text', 'textarea', 'number', 'boolean', 'select', 'multiselect', 'dimensions', 'weight')
  ) is not true) then
    raise exception 'Every field needs a name, a label and a known type.';
  end if;
  if (select count(distinct f ->> 'field_name') < count(*) from jsonb_array_elements(p_fields) f) then
    raise exception 'Two fields have the same name — give each a distinct label.';
  end if;
  insert into agency_spec_templates as t (agency_id, category_name, name, description, fields, is_enabled)
  values (p_agency_id, p_category_name, trim(p_name), nullif(trim(p_description), ''), p_fields, coalesce(p_is_enabled, true))
  on conflict (agency_id, category_name) do update set name = excluded.name, description = excluded.description,
    fields = excluded.fields, is_enabled = coalesce(p_is_enabled, t.is_enabled)
  returning id into saved_id;
  return saved_id;
end $$;
select app.callable('agency_spec_template_upsert');

/** A choice that has no options yet is never required: no product could be saved. */
create function app.copy_agency_specification(spec agency_spec_templates, store uuid, category uuid) returns void
language sql set search_path = public as $$
  with template as (
    insert into specification_templates (store_id, category_id, name, description)
    values (store, category, spec.name, spec.description) returning id)
  insert into specification_fields (store_id, template_id, field_name, field_label, field_type, field_options,
    is_required, display_order, field_group, help_text, placeholder_text, unit_type)
  select store, template.id, f ->> 'field_name', f ->> 'field_label', f ->> 'field_type', options,
    f @> '{"is_required": true}' and (f ->> 'field_type' not in ('select', 'multiselect') or options <> '[]'),
    place, f ->> 'field_group', f ->> 'help_text', f ->> 'placeholder_text', f ->> 'unit_type'
  from template, jsonb_array_elements(spec.fields) with ordinality given (f, place),
    jsonb_path_query_array(f, '$.field_options[*] ? (@.type() == "string")') options
$$;

/** Without any template this does nothing, and `app.provision_categories` gives the standard set. */
create function app.equip_client_catalogue(agency uuid, store uuid) returns void
language plpgsql set search_path = public as $$
declare
  template agency_category_templates;
  spec agency_spec_templates;
  category uuid;
begin
  if not exists (select from agency_category_templates where agency_id = agency) then return; end if;
  for template in select * from agency_category_templates where agency_id = agency and is_enabled loop
    insert into categories (store_id, name, description, image)
    values (store, coalesce(template.display_name, template.name), template.description, template.image)
    on conflict do nothing returning id into category;
    continue when not found;
    select * into spec from agency_spec_templates
    where agency_id = agency and category_name = template.name and is_enabled;
    if found then perform app.copy_agency_specification(spec, store, category); end if;
    insert into app.client_categories (category_id, template_name, has_specification, subcategories)
    select category, template.name, spec.id is not null, coalesce(jsonb_agg(jsonb_build_object('name', name,
      'description', description, 'parent_name', parent_name) order by sort_order, lower(name)), '[]')
    from agency_subcategory_templates where agency_id = agency and category_name = template.name and is_enabled;
  end loop;
  -- Products need a category, and merchants can't make one.
  insert into categories (store_id, name)
  select store, 'General' where not exists (select from categories where store_id = store);
end $$;

/** The subcategories that the store's agency suggests, for each category that came from it. */
create function store_starter_subcategories(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  return (
    select coalesce(jsonb_agg(jsonb_build_object('category', c.name, 'template_name', client_category.template_name,
      'subcategories', client_category.subcategories)), '[]')
    from categories c join app.client_categories client_category on client_category.category_id = c.id
    where c.store_id = p_store_id);
end $$;
select app.callable('store_starter_subcategories');
comment on function store_starter_subcategories is $${{
  category: string; template_name: string
  subcategories: { name: string; description: string | null; parent_name: string | null }[]
}[]}$$;
