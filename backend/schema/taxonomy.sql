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

create unique index subcategories_name_key on subcategories (store_id, category_id, lower(name)) where deleted_at is null;
create index on subcategories (parent_id);
alter table app.unfiled_products add foreign key (subcategory_id) references subcategories (id) on delete cascade;
alter table app.unfiled_products add foreign key (product_id) references products (id) on delete cascade;
create index on app.unfiled_products (product_id);
alter table app.unfiled_subcategories add foreign key (parent_id) references subcategories (id) on delete cascade;
alter table app.unfiled_subcategories add foreign key (subcategory_id) references subcategories (id) on delete cascade;
create index on app.unfiled_subcategories (subcategory_id);
alter table app.rested_subcategories add foreign key (subcategory_id) references subcategories (id) on delete cascade;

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
  rested uuid[] := '{}';
begin
  perform app.require(p_store_id, 'manage_inventory');
  update categories set active = p_active where id = p_id and store_id = p_store_id and active <> p_active;
  get diagnostics categories_changed = row_count;
  if not p_active then
    with off as (
      update subcategories set active = false
      where category_id = p_id and store_id = p_store_id and active and deleted_at is null returning id
    ) select array_agg(id) into rested from off;
    insert into app.rested_subcategories select unnest(rested) on conflict do nothing;
  end if;
  return categories_changed + coalesce(cardinality(rested), 0);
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
  changed integer;
begin
  perform app.require(p_store_id, 'manage_inventory');
  if not exists (select from categories where store_id = p_store_id and id = any (p_active_ids)) then
    raise exception 'Choose at least one category.' using errcode = '22023';
  end if;
  update categories set active = not active where store_id = p_store_id and active <> (id = any (p_active_ids));
  get diagnostics changed = row_count;
  return changed;
end $$;
select app.callable('set_categories_active_bulk');

create function set_subcategory_active_cascade(p_id uuid, p_store_id uuid, p_active boolean) returns integer
language plpgsql security definer set search_path = public as $$
declare
  changed integer;
begin
  perform app.require(p_store_id, 'manage_inventory');
  with recursive branch as (
    select id from subcategories where id = p_id and store_id = p_store_id
    union
    select s.id from branch join subcategories s on s.parent_id = branch.id
  )
  update subcategories set active = p_active where id in (select id from branch) and active is distinct from p_active and deleted_at is null;
  get diagnostics changed = row_count;
  return changed;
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

-- == deleting and restoring ==

/** The tables with soft deletion, and the action that whoever deletes or restores must be allowed. */
create table app.restorable (
  table_name text primary key,
  action text not null references app.actions,
  -- The column that marks system rows, which can't be deleted.
  lasting text
);
insert into app.restorable (table_name, action, lasting) values
  ('subcategories', 'change_products', null),
  ('products', 'change_products', null),
  ('product_variants', 'change_products', null),
  ('specification_templates', 'change_products', 'is_system_template'),
  ('customers', 'change_customers', null),
  ('gift_cards', 'issue_gift_cards', null),
  ('promotions', 'change_campaigns', null),
  ('campaigns', 'change_campaigns', null),
  ('expenses', 'change_expenses', null),
  ('expense_categories', 'change_expenses', null),
  ('collections', 'change_receivables', null),
  ('product_collections', 'change_product_collections', null),
  ('pricing_rules', 'change_pricing_rules', null),
  ('search_rules', 'change_search_rules', null),
  ('cms_categories', 'change_content', 'is_system'),
  ('cms_posts', 'change_content', null),
  ('cms_lookbooks', 'change_content', null);

create function app.require_restorable(asked text, store uuid) returns app.restorable
language plpgsql stable security definer set search_path = public as $$
declare
  found_one app.restorable;
begin
  select * into found_one from app.restorable r where r.table_name = asked;
  if found_one.table_name is null then raise exception 'Records of "%" can not be deleted here.', asked using errcode = '22023'; end if;
  perform app.require_to(store, found_one.action);
  return found_one;
end $$;

create function soft_delete_row(p_table text, p_store_id uuid, p_id uuid) returns json
language plpgsql security definer set search_path = public as $$
declare
  kind app.restorable := app.require_restorable(p_table, p_store_id);
  gone integer;
begin
  execute format('update %I set deleted_at = now() where id = $1 and store_id = $2 and deleted_at is null and not coalesce(%s, false)',
    kind.table_name, coalesce(quote_ident(kind.lasting), 'false')) using p_id, p_store_id;
  get diagnostics gone = row_count;
  if gone = 0 then return json_build_object('ok', false, 'reason', 'It may already have been removed.'); end if;
  if p_table = 'subcategories' then
    with unfiled as (update subcategories set parent_id = null where parent_id = p_id returning id)
    insert into app.unfiled_subcategories (parent_id, subcategory_id) select p_id, id from unfiled;
    with unfiled as (update products set subcategory_id = null where subcategory_id = p_id returning id)
    insert into app.unfiled_products (subcategory_id, product_id) select p_id, id from unfiled;
  end if;
  return json_build_object('ok', true);
end $$;
select app.callable('soft_delete_row');
comment on function soft_delete_row is '{{ ok: boolean; reason?: string }}';

create function restore_row(p_table text, p_store_id uuid, p_id uuid) returns json
language plpgsql security definer set search_path = public as $$
declare
  kind app.restorable := app.require_restorable(p_table, p_store_id);
  back integer;
  taken text;
begin
  execute format('update %I set deleted_at = null where id = $1 and store_id = $2 and deleted_at > now() - interval ''90 days''', kind.table_name)
  using p_id, p_store_id;
  get diagnostics back = row_count;
  if back = 0 then return json_build_object('ok', false, 'reason', 'It may already be back, or the 90 days have passed.'); end if;
  if p_table = 'subcategories' then
    -- Its parent may have been deactivated meanwhile.
    update subcategories s set active = false where id = p_id and active
      and (exists (select from categories c where c.id = s.category_id and not c.active)
        or exists (select from subcategories above where above.id = s.parent_id and above.active is not true));
    -- Products that have been filed elsewhere since stay there.
    update products p set subcategory_id = s.id from app.unfiled_products u join subcategories s on s.id = u.subcategory_id
    where s.id = p_id and p.id = u.product_id and p.subcategory_id is null and p.category_id = s.category_id;
    delete from app.unfiled_products where subcategory_id = p_id;
    -- Neither those that have been moved since, nor one that now stands above it.
    update subcategories c set parent_id = s.id from app.unfiled_subcategories u join subcategories s on s.id = u.parent_id
    where s.id = p_id and c.id = u.subcategory_id and c.parent_id is null and c.category_id = s.category_id
      and (s.active or c.active is not true) and not exists (
        with recursive above as (
          select s.parent_id as id union select a.parent_id from above join subcategories a on a.id = above.id
        ) select from above where id = c.id);
    delete from app.unfiled_subcategories where parent_id = p_id;
  end if;
  return json_build_object('ok', true);
exception when unique_violation then
  get stacked diagnostics taken = constraint_name;
  return json_build_object('ok', false, 'reason', 'Its name or code has been taken since.', 'taken', taken);
end $$;
select app.callable('restore_row');
comment on function restore_row is '{{ ok: boolean; reason?: string; taken?: string }}';
