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

/** The products that a deleted subcategory had, which a restore files under it again. */
create table app.unfiled_products (
  subcategory_id uuid not null,
  product_id uuid not null,
  primary key (subcategory_id, product_id)
);

/** Those that stood below a deleted subcategory, which a restore puts there again. */
create table app.unfiled_subcategories (
  parent_id uuid not null,
  subcategory_id uuid not null,
  primary key (parent_id, subcategory_id)
);

/** Those that went off with their category, and come back with it. */
create table app.rested_subcategories (
  subcategory_id uuid primary key
);

-- == keys and policies ==

alter table categories add constraint categories_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table subcategories add constraint subcategories_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table subcategories add constraint subcategories_category_id_fkey foreign key (store_id, category_id) references categories (store_id, id);
-- A parent belongs to the same category, and moving it to another one moves its descendants too.
alter table subcategories add constraint subcategories_parent_id_fkey foreign key (category_id, parent_id) references subcategories (category_id, id) on update cascade;
alter table app.unfiled_products add foreign key (subcategory_id) references subcategories (id) on delete cascade;
alter table app.unfiled_products add foreign key (product_id) references products (id) on delete cascade;
alter table app.unfiled_subcategories add foreign key (parent_id) references subcategories (id) on delete cascade;
alter table app.unfiled_subcategories add foreign key (subcategory_id) references subcategories (id) on delete cascade;
alter table app.rested_subcategories add foreign key (subcategory_id) references subcategories (id) on delete cascade;

create unique index subcategories_name_key on subcategories (store_id, category_id, lower(name)) where deleted_at is null;
create index on subcategories (parent_id);
create index on app.unfiled_products (product_id);
create index on app.unfiled_subcategories (subcategory_id);

select app.members('categories', '{}', '{manage_inventory}', rights := 'update');
select app.fixed('categories', 'name');
select app.members('subcategories', '{}', '{manage_inventory}', rights := 'insert, update');
select app.fixed('subcategories', 'deleted_at');
select app.visitors('categories', 'active and store_id = (select app.shop())');
select app.visitors('subcategories', $$active and deleted_at is null and store_id = (select app.shop())
  and exists (select from categories c where c.id = category_id and c.active)$$);

-- == procedures ==

select app.touched('categories', 'subcategories');

/** Refuses a parent that is deleted or a descendant, which would remove the rows from the tree. */
create function app.check_parent() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if exists (select from subcategories where id = new.parent_id and deleted_at is not null) then
    raise exception 'The parent subcategory has been deleted.' using errcode = '23503';
  end if;
  if exists (
    with recursive above as (
      select new.parent_id as id
      union
      select s.parent_id from above join subcategories s on s.id = above.id
    ) select from above where id = new.id
  ) then
    raise exception 'A subcategory can not stand below itself.' using errcode = '23514';
  end if;
  return new;
end $$;
create trigger check_parent before insert or update of parent_id on subcategories for each row
  when (new.parent_id is not null) execute function app.check_parent();

create function set_category_active_cascade(p_id uuid, p_store_id uuid, p_active boolean) returns integer
language plpgsql security definer set search_path = public as $$
declare
  categories_changed integer;
  rested_ids uuid[] := '{}';
begin
  perform app.require(p_store_id, 'manage_inventory');
  update categories set active = p_active where id = p_id and store_id = p_store_id and active <> p_active;
  get diagnostics categories_changed = row_count;
  if not p_active then
    with off as (
      update subcategories set active = false
      where category_id = p_id and store_id = p_store_id and active and deleted_at is null returning id
    ) select array_agg(id) into rested_ids from off;
    insert into app.rested_subcategories select unnest(rested_ids) on conflict do nothing;
  end if;
  return categories_changed + coalesce(cardinality(rested_ids), 0);
end $$;
select app.callable('set_category_active_cascade');

/** A category that is switched on again has the subcategories that it had before. */
create function app.wake_subcategories() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  with woken as (
    delete from app.rested_subcategories r using subcategories s
    where s.id = r.subcategory_id and s.category_id = new.id returning s.id
  ) update subcategories set active = true where id in (select id from woken) and deleted_at is null;
  return null;
end $$;
create trigger wake_subcategories after update of active on categories for each row
  when (new.active and not old.active) execute function app.wake_subcategories();

/** Activates exactly these categories, and deactivates the others. */
create function set_categories_active_bulk(p_store_id uuid, p_active_ids uuid[]) returns integer
language plpgsql security definer set search_path = public as $$
declare
  changed_count integer;
begin
  perform app.require(p_store_id, 'manage_inventory');
  if not exists (select from categories where store_id = p_store_id and id = any (p_active_ids)) then
    raise exception 'Choose at least one category.' using errcode = '22023';
  end if;
  update categories set active = not active where store_id = p_store_id and active <> (id = any (p_active_ids));
  get diagnostics changed_count = row_count;
  return changed_count;
end $$;
select app.callable('set_categories_active_bulk');

create function set_subcategory_active_cascade(p_id uuid, p_store_id uuid, p_active boolean) returns integer
language plpgsql security definer set search_path = public as $$
declare
  changed_count integer;
begin
  perform app.require(p_store_id, 'manage_inventory');
  with recursive branch as (
    select id from subcategories where id = p_id and store_id = p_store_id
    union
    select s.id from branch join subcategories s on s.parent_id = branch.id
  )
  update subcategories set active = p_active where id in (select id from branch) and active is distinct from p_active and deleted_at is null;
  get diagnostics changed_count = row_count;
  return changed_count;
end $$;
select app.callable('set_subcategory_active_cascade');

create function activate_subcategory_with_ancestors(p_id uuid, p_store_id uuid) returns integer
language plpgsql security definer set search_path = public as $$
declare
  subcategories_changed integer;
  categories_changed integer;
begin
  perform app.require(p_store_id, 'manage_inventory');
  with recursive chain as (
    select id, parent_id from subcategories where id = p_id and store_id = p_store_id
    union
    select s.id, s.parent_id from chain join subcategories s on s.id = chain.parent_id
  )
  update subcategories set active = true where id in (select id from chain) and active is not true and deleted_at is null;
  get diagnostics subcategories_changed = row_count;
  -- Whoever switches on this one hasn't asked for its neighbours.
  delete from app.rested_subcategories r using subcategories s, subcategories chosen
  where s.id = r.subcategory_id and s.category_id = chosen.category_id and chosen.id = p_id and chosen.store_id = p_store_id;
  update categories set active = true where store_id = p_store_id and not active
    and id = (select category_id from subcategories where id = p_id and store_id = p_store_id);
  get diagnostics categories_changed = row_count;
  return subcategories_changed + categories_changed;
end $$;
select app.callable('activate_subcategory_with_ancestors');
