-- Lists of products that are searched, counted and paged here, since a store may have more than one request returns.

-- == keys and policies ==

-- == procedures ==

/** One page for a product picker: those of `p_first` in their order, then the rest by name. */
create function search_products(
  p_store_id uuid, p_search text default '', p_online_only boolean default false, p_first uuid[] default '{}',
  p_offset integer default 0, p_limit integer default 25, p_by_sku boolean default false
) returns jsonb language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  return (
    with matches as (
      select p.id, p.name, f.n from products p
      left join (select id, min(n) as n from unnest(p_first) with ordinality u (id, n) group by id) f on f.id = p.id
      where p.store_id = p_store_id and p.deleted_at is null
        and (not p_online_only or (p.is_active and p.is_online_enabled
          and not exists (select from categories c where c.id = p.category_id and not c.active)))
        and (p_search = '' or strpos(app.typed_name(p.name), app.typed_name(p_search)) > 0
          or p_by_sku and p.id in (select product_id from product_variants
            where store_id = p_store_id and deleted_at is null and strpos(lower(sku), lower(p_search)) > 0))
    ), page as (
      select * from matches order by n, name, id offset p_offset limit least(p_limit, 200)
    )
    select jsonb_build_object('total', (select count(*) from matches), 'rows', coalesce(jsonb_agg(
      jsonb_build_object('id', page.id, 'name', page.name, 'sku', v.sku, 'image', coalesce(v.primary_media_url, v.variant_image),
        'price', case when p_online_only then app.online_price(v.price, v.online_price, v.online_sale_price) else v.price end)
      order by page.n, page.name, page.id), '[]'))
    from page left join lateral (
      select * from inventory_view i where i.product_id = page.id order by i.is_default desc nulls last limit 1) v on true);
end $$;
select app.callable('search_products');
comment on function search_products is
  '{{ total: number; rows: { id: string; name: string; sku: string | null; image: string | null; price: number | null }[] }}';

/** The variants that match the filters of the online products list: `search`, `category`, `website`, `stock`. */
create function app.website_rows(store uuid, filters jsonb)
returns table (variant_id uuid, product_id uuid, name text, variant_name text, online boolean, featured boolean)
language sql stable as $$
  select i.variant_id, i.product_id, i.name, i.variant_name, i.is_online_enabled is true, i.featured is true
  from public.inventory_view i
  where i.store_id = store
    and not exists (
      select from regexp_split_to_table(app.typed_name(coalesce(filters ->> 'search', '')), '[\s\u00a0]+') word
      where strpos(app.typed_name(concat_ws(' - ', i.name, nullif(i.variant_name, ''), i.sku)), word) = 0)
    and coalesce(filters ->> 'category', 'all') in ('all', coalesce(i.category_name, 'Uncategorized'))
    and coalesce(filters ->> 'website', 'all')
      in ('all', case when i.is_online_enabled and not i.is_inactive then 'enabled' else 'disabled' end)
    and coalesce(filters ->> 'stock', 'all') in ('all', case
      when i.stock = 0 then 'out_of_stock'
      when i.stock <= coalesce(nullif(i.threshold, 0), 10) then 'low_stock'
      else 'in_stock' end)
$$;

create function list_website_products(p_store_id uuid, p_filters jsonb, p_offset integer, p_limit integer)
returns jsonb language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_ecommerce');
  return (
    with matches as (select * from app.website_rows(p_store_id, p_filters)), page as (
      select * from matches order by name, variant_name, variant_id offset p_offset limit least(p_limit, 200)
    )
    select jsonb_build_object('total', (select count(*) from matches), 'rows', coalesce(jsonb_agg(
      (select to_jsonb(i) - 'cost_price' from inventory_view i where i.variant_id = page.variant_id)
      || jsonb_build_object(
        'description', (select p.description from products p where p.id = page.product_id),
        'total_quantity_sold', coalesce((select s.total_quantity_sold from online_product_sales_summary s
          where s.store_id = p_store_id and s.product_id = page.product_id), 0))
      order by page.name, page.variant_name, page.variant_id), '[]'))
    from page);
end $$;
select app.callable('list_website_products');
comment on function list_website_products is
  $${{ total: number; rows: (Omit<Database['public']['Views']['inventory_view']['Row'], 'cost_price'> & { description: string | null; total_quantity_sold: number })[] }}$$;

/** What bulk actions need of every matching row, for "Select All". */
create function list_website_product_states(p_store_id uuid, p_filters jsonb) returns json
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_ecommerce');
  return (
    select coalesce(json_agg(json_build_object('id', r.variant_id, 'productId', r.product_id,
      'websiteEnabled', r.online, 'featured', r.featured) order by r.name, r.variant_name, r.variant_id), '[]')
    from app.website_rows(p_store_id, p_filters) r);
end $$;
select app.callable('list_website_product_states');
comment on function list_website_product_states is
  '{{ id: string; productId: string; websiteEnabled: boolean; featured: boolean }[]}';

create function count_website_products(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_ecommerce');
  return (
    select jsonb_build_object('total', coalesce(sum(total), 0), 'online', coalesce(sum(online), 0),
      'featured', coalesce(sum(featured), 0),
      'unpriced', (select count(distinct product_id) from online_inventory_view where store_id = p_store_id and selling_price <= 0),
      'categories', coalesce(jsonb_agg(category order by category), '[]'))
    from (
      select coalesce(category_name, 'Uncategorized') as category, count(*) as total,
        count(*) filter (where is_online_enabled and not is_inactive) as online, count(*) filter (where featured) as featured
      from inventory_view where store_id = p_store_id group by 1) by_category);
end $$;
select app.callable('count_website_products');
comment on function count_website_products is
  '{{ total: number; online: number; featured: number; unpriced: number; categories: string[] }}';

/** Switches products online or featured; offline ones are unfeatured. Returns the ids of those that changed. */
create function set_website_products(
  p_store_id uuid, p_product_ids uuid[], p_online boolean default null, p_featured boolean default null
) returns uuid[] language plpgsql set search_path = public as $$
declare
  product uuid;
  changed_ids uuid[] := '{}';
begin
  perform app.require_to(p_store_id, 'publish_products');
  if cardinality(p_product_ids) > 200 then
    raise exception 'At most 200 products can be changed at once' using errcode = '22023';
  end if;
  foreach product in array p_product_ids loop
    begin
      update products set is_online_enabled = coalesce(p_online, is_online_enabled),
        featured = coalesce(p_online, is_online_enabled) and coalesce(p_featured, featured)
      where store_id = p_store_id and id = product and deleted_at is null;
      if found then changed_ids := changed_ids || product; end if;
    exception when check_violation then
      -- One product without a price doesn't stop the others.
      null;
    end;
  end loop;
  return changed_ids;
end $$;
select app.callable('set_website_products');
