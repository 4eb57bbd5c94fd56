create table categories (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  name text not null,
  description text,
  image text,
  active boolean not null default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  is_active boolean,
  constraint categories_store_id_name_key unique (store_id, name)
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
  updated_at timestamptz
);

-- == keys and row rules ==

alter table categories add constraint categories_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create unique index subcategories_live_key on subcategories (store_id, category_id, lower(name)) where deleted_at is null;
alter table subcategories add constraint subcategories_category_id_fkey foreign key (category_id) references categories (id);
alter table subcategories add constraint subcategories_parent_id_fkey foreign key (parent_id) references subcategories (id);
alter table subcategories add constraint subcategories_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on subcategories (store_id);

-- == procedures ==
