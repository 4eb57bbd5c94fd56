-- What is deleted can be restored for a while.

-- == keys and policies ==

-- == procedures ==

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

create function app.require_restorable(requested_table text, store uuid) returns app.restorable
language plpgsql stable security definer set search_path = public as $$
declare
  found_one app.restorable;
begin
  select * into found_one from app.restorable r where r.table_name = requested_table;
  if found_one.table_name is null then raise exception 'Records of "%" can not be deleted here.', requested_table using errcode = '22023'; end if;
  perform app.require_to(store, found_one.action);
  return found_one;
end $$;

create function soft_delete_row(p_table text, p_store_id uuid, p_id uuid) returns json
language plpgsql security definer set search_path = public as $$
declare
  kind app.restorable := app.require_restorable(p_table, p_store_id);
  deleted_count integer;
begin
  execute format('update %I set deleted_at = now() where id = $1 and store_id = $2 and deleted_at is null and not coalesce(%s, false)',
    kind.table_name, coalesce(quote_ident(kind.lasting), 'false')) using p_id, p_store_id;
  get diagnostics deleted_count = row_count;
  if deleted_count = 0 then return json_build_object('ok', false, 'reason', 'It may already have been removed.'); end if;
  if p_table = 'subcategories' then
    with unfiled_rows as (update subcategories set parent_id = null where parent_id = p_id returning id)
    insert into app.unfiled_subcategories (parent_id, subcategory_id) select p_id, id from unfiled_rows;
    with unfiled_rows as (update products set subcategory_id = null where subcategory_id = p_id returning id)
    insert into app.unfiled_products (subcategory_id, product_id) select p_id, id from unfiled_rows;
  end if;
  return json_build_object('ok', true);
end $$;
select app.callable('soft_delete_row');
comment on function soft_delete_row is '{{ ok: boolean; reason?: string }}';

/** The latest 1,000 deleted records of each type that the caller may restore, or of one. */
create function list_restorable_rows(p_store_id uuid, p_days integer default 90, p_table text default null)
returns table (audit_id uuid, entity_type text, label text, deleted_at timestamptz)
language plpgsql stable security definer set search_path = public as $$
declare
  kind text;
begin
  perform app.require(p_store_id);
  for kind in select r.table_name from app.restorable r
    where r.table_name = coalesce(p_table, r.table_name) and app.may_do(p_store_id, r.action) loop
    -- A gift card's code is as good as money, so only its end is shown.
    return query execute format(
      $query$ select t.id, %1$L::text,
        coalesce(fields ->> 'name', fields ->> 'title', fields ->> 'sku', fields ->> 'query_pattern', '…' || right(fields ->> 'code', 4),
          nullif(concat_ws(' · ', nullif(fields ->> 'reference_number', ''), nullif(fields ->> 'description', '')), '')),
        t.deleted_at
      from (select * from %1$I t where t.store_id = $1 and t.deleted_at > $2 and %2$s order by t.deleted_at desc limit 1000) t,
        to_jsonb(t) fields
      where coalesce(fields ->> 'environment', 'production') = 'production' $query$,
      kind,
      -- The variants of a deleted product come back with it.
      case when kind = 'product_variants'
        then 'exists (select from products p where p.id = t.product_id and p.deleted_at is null)' else 'true' end)
    using p_store_id, now() - make_interval(days => least(p_days, 90));
  end loop;
end $$;
select app.callable('list_restorable_rows');

create function restore_row(p_table text, p_store_id uuid, p_id uuid) returns json
language plpgsql security definer set search_path = public as $$
declare
  kind app.restorable := app.require_restorable(p_table, p_store_id);
  back integer;
  violated_key text;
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
  get stacked diagnostics violated_key = constraint_name;
  return json_build_object('ok', false, 'reason', 'Its name or code has been taken since.', 'taken', violated_key);
end $$;
select app.callable('restore_row');
comment on function restore_row is '{{ ok: boolean; reason?: string; taken?: string }}';

/** Else a form that was open when a colleague deleted its record would call the save a success. */
create function app.refuse_deleted() returns trigger language plpgsql as $$
begin
  if app.is_direct() then
    raise exception 'This has been deleted meanwhile, so it was not changed. Restore it first.' using errcode = 'P0002';
  end if;
  return new;
end $$;

do $$
declare
  kind text;
begin
  for kind in select table_name from app.restorable loop
    execute format('create trigger a_deleted before update on %I for each row when (old.deleted_at is not null)
      execute function app.refuse_deleted()', kind);
  end loop;
end $$;
