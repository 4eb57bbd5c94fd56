create table categories (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  name text not null,
  description text,
  image text,
  active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint categories_store_id_name_key unique (store_id, name),
  constraint categories_store_id_id_key unique (store_id, id)
);

create table subcategories (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  category_id uuid not null,
  parent_id uuid,
  name text not null,
  description text,
  image text,
  active boolean default true,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint subcategories_store_id_id_key unique (store_id, id),
  constraint subcategories_category_id_id_key unique (category_id, id)
);

-- == keys and row rules ==

alter table categories add constraint categories_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table subcategories add constraint subcategories_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table subcategories add constraint subcategories_category_id_fkey foreign key (store_id, category_id) references categories (store_id, id);
-- A parent stands in the same category, and takes its branch along when it moves to another.
alter table subcategories add constraint subcategories_parent_id_fkey foreign key (category_id, parent_id) references subcategories (category_id, id) on update cascade;

create unique index subcategories_name_key on subcategories (store_id, category_id, lower(name)) where deleted_at is null;
create index on subcategories (parent_id);

select app.members('categories', '{}', '{manage_inventory}', rights := 'update');
select app.fixed('categories', 'name');
select app.members('subcategories', '{}', '{manage_inventory}', rights := 'insert, update');
select app.fixed('subcategories', 'deleted_at');
select app.visitors('categories', 'active and store_id = (select app.shop())');
select app.visitors('subcategories', 'active and deleted_at is null and store_id = (select app.shop())');

-- == procedures ==

select app.touched('categories', 'subcategories');
