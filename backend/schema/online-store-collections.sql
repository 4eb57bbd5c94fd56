create table product_collections (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  name text not null,
  slug text,
  description text,
  collection_type text,
  show_on_homepage boolean not null default true,
  image text,
  image_mobile text,
  is_active boolean not null default true,
  rules jsonb,
  created_at timestamptz not null default now(),
  deleted_at timestamptz,
  unique (store_id, id)
);
comment on column product_collections.rules is
  '{{ type?: string; auto_kind?: string; limit?: number; lookback_days?: number } | null}';

create table product_collection_items (
  store_id uuid not null,
  collection_id uuid not null,
  product_id uuid not null,
  sort_order integer not null default 0,
  primary key (collection_id, product_id)
);

-- == keys and policies ==

alter table product_collections add foreign key (store_id) references stores (id) on delete cascade;

create index on product_collection_items (store_id, product_id);

alter table product_collection_items
  add foreign key (store_id) references stores (id) on delete cascade,
  add foreign key (store_id, collection_id) references product_collections (store_id, id) on delete cascade,
  add foreign key (store_id, product_id) references products (store_id, id) on delete cascade;

select app.members('product_collections', '{view_ecommerce,manage_ecommerce}', app.permissions_to('change_product_collections'),
  rights := 'insert, update');
select app.fixed('product_collections', 'deleted_at');
select app.members('product_collection_items', '{view_ecommerce,manage_ecommerce}');

-- == procedures ==

select app.emits('product_collections', 'collection.created', 'insert',
  '{id,name,slug,description,image,is_active,show_on_homepage}');
select app.emits('product_collections', 'collection.updated', 'update',
  '{id,name,slug,description,image,is_active,show_on_homepage,deleted_at}');

/** A collection's products in the order in which they are shown: the picked ones, or those its rule finds. */
create function app.collection_members(collection product_collections) returns uuid[]
language plpgsql stable set search_path = public as $$
declare
  most integer := coalesce(substring(collection.rules ->> 'limit' from '^\d{1,3}$')::integer, 24);
  days integer := coalesce(substring(collection.rules ->> 'lookback_days' from '^\d{1,4}$')::integer, 30);
begin
  if collection.rules ->> 'type' is distinct from 'auto' then
    return array(
      select i.product_id from product_collection_items i join products p on p.id = i.product_id
      where i.collection_id = collection.id and p.deleted_at is null order by i.sort_order);
  elsif collection.rules ->> 'auto_kind' = 'newest' then
    return array(
      select p.id from products p left join app.first_online o on o.product_id = p.id
      where p.store_id = collection.store_id and p.deleted_at is null and p.is_active and p.is_online_enabled
      order by coalesce(o.since, p.created_at) desc, p.id limit most);
  end if;
  return array(
    select p.id from online_orders o
    join online_order_items i on i.order_id = o.id
    join products p on p.id = i.product_id
    where o.store_id = collection.store_id and o.environment = 'production' and app.is_paid(o.payment_status, o.paid_at)
      and o.order_status <> 'cancelled' and o.created_at > now() - make_interval(days => days)
      and p.deleted_at is null and p.is_active and p.is_online_enabled
    group by p.id order by sum(i.quantity) desc, p.id limit most);
end $$;

create function get_store_collections_with_members(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_ecommerce', 'manage_ecommerce');
  return (
    select coalesce(jsonb_agg(
      to_jsonb(c) || jsonb_build_object('members', m.ids, 'member_count', cardinality(m.ids))
      order by c.created_at, c.name, c.id), '[]')
    from product_collections c, app.collection_members(c) m (ids)
    where c.store_id = p_store_id and c.deleted_at is null);
end $$;
select app.callable('get_store_collections_with_members');
comment on function get_store_collections_with_members is
  $${(Database['public']['Tables']['product_collections']['Row'] & { members: string[]; member_count: number })[]}$$;

/** Replaces the members, in the order given. An automatic collection becomes a manual override of its rule. */
create function set_collection_members(p_store_id uuid, p_collection_id uuid, p_product_ids uuid[]) returns void
language plpgsql security definer set search_path = public as $$
declare
  collection product_collections;
  were uuid[];
  members uuid[];
  changes jsonb;
begin
  perform app.require_to(p_store_id, 'change_product_collections');
  update product_collections set rules = case when rules ->> 'type' = 'auto'
    then jsonb_strip_nulls(jsonb_build_object('type', 'manual_override', 'auto_kind', rules -> 'auto_kind'))
    else rules end
  where store_id = p_store_id and id = p_collection_id and deleted_at is null returning * into collection;
  if not found then raise exception 'This collection no longer exists.' using errcode = 'P0002'; end if;

  were := array(
    select product_id from product_collection_items where collection_id = p_collection_id order by sort_order);
  delete from product_collection_items where collection_id = p_collection_id;
  insert into product_collection_items (store_id, collection_id, product_id, sort_order)
  -- Offline products go last: the picker doesn't list them, and only a collection's first places are featured.
  select p_store_id, p_collection_id, id, row_number() over (
    order by bool_or(p.is_active and p.is_online_enabled) is true desc, min(n)) - 1
  from unnest(p_product_ids) with ordinality picked (id, n) left join products p using (id) group by id;

  members := array(
    select product_id from product_collection_items where collection_id = p_collection_id order by sort_order);
  if members <> were then
    perform app.emit(p_store_id, 'collection.updated', jsonb_build_object(
      'id', collection.id, 'name', collection.name, 'slug', collection.slug, 'product_ids', members));
  end if;
  -- Offers may apply to a collection, so whoever changes its goods changes prices.
  changes := (
    select jsonb_object_agg(change, app.brief(to_jsonb(names))) from (
      select case when p.id = any (members) then 'added' else 'removed' end as change, string_agg(p.name, ', ' order by p.name) as names
      from products p where p.id = any (members || were) and not (p.id = any (members) and p.id = any (were)) group by 1
    ) changed);
  if changes is not null then
    perform app.note_activity(p_store_id, 'update', 'product_collections', collection.id::text, collection.name, changes);
  end if;
end $$;
select app.callable('set_collection_members');
