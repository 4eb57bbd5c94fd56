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
  updated_at timestamptz default now()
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
  constraint product_specifications_variant_id_template_id_key unique (variant_id, template_id)
);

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
  unit_type text
);
comment on column specification_fields.field_options is '{string[]}';

create table specification_field_values (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  specification_id uuid not null,
  field_id uuid,
  field_name text,
  value text,
  field_value text,
  field_value_json jsonb,
  numeric_value numeric,
  date_value date,
  boolean_value boolean
);

-- == keys and policies ==

alter table specification_templates add constraint specification_templates_store_id_id_key unique (store_id, id);
alter table specification_templates add constraint specification_templates_category_id_fkey foreign key (store_id, category_id) references categories (store_id, id);
alter table specification_templates add constraint specification_templates_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table product_specifications add constraint product_specifications_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table product_specifications add constraint product_specifications_variant_id_fkey foreign key (variant_id) references product_variants (id);
alter table product_specifications add constraint product_specifications_template_id_fkey foreign key (template_id) references specification_templates (id);
alter table specification_fields add constraint specification_fields_template_id_fkey foreign key (store_id, template_id) references specification_templates (store_id, id) on delete cascade;
alter table specification_fields add constraint specification_fields_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table specification_field_values add constraint specification_field_values_specification_id_fkey foreign key (specification_id) references product_specifications (id) on delete cascade;
alter table specification_field_values add constraint specification_field_values_field_id_fkey foreign key (field_id) references specification_fields (id) on delete set null;

create index on specification_templates (store_id, created_at desc);
create index on specification_templates (category_id);
create index on product_specifications (store_id, created_at desc);
create index on product_specifications (template_id);
create index on specification_fields (store_id);
create index on specification_fields (template_id);
create index on specification_field_values (store_id);
create index on specification_field_values (specification_id);
create index on specification_field_values (field_id);

select app.members('specification_templates', '{}', '{manage_inventory}');
select app.fixed('specification_templates', 'deleted_at');
select app.members('specification_fields', '{}', '{manage_inventory}');

-- == procedures ==
