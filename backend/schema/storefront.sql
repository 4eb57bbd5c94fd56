-- What shoppers read of the marketplace. Tables and the catalogue view stay closed, so that these procedures bound what a
-- visitor's request can cost.

-- == keys and policies ==

-- == procedures ==

/** The first 100 texts of a JSON array; null for an empty or missing one. */
create function app.filter_values(list jsonb) returns text[] language sql immutable as $$
  select array_agg(value) from (
    select value from jsonb_array_elements_text(case when jsonb_typeof(list) = 'array' then list end) limit 100) one
$$;

/** Filters are compared with every row, so their size is part of a request's cost. */
create function app.require_short_filters(filters jsonb) returns void language plpgsql immutable as $$
begin
  if length(filters::text) > 10000 then raise exception 'Too many filters' using errcode = '22023'; end if;
end $$;

/** What a search looks for: the text as it was typed, and without commas and brackets that the name may not have. */
create function app.search_texts(query text) returns setof text language sql immutable as $$
  select distinct trim(word) from app.typed_name(left(query, 200)) search_text,
    unnest(array[search_text, translate(search_text, ',()*', '')]) word
  where query <> ''
$$;

/** Stores within the filters' radius, or all without a position. Their points are rounded as in `seen.stores`. */
create function app.stores_in_reach(filters jsonb) returns table (id uuid, distance_meters integer)
language plpgsql stable set search_path = public as $$
declare
  lat float8 := filters ->> 'userLatitude';
  lng float8 := filters ->> 'userLongitude';
begin
  if lat is not null or lng is not null then perform app.require_coordinates(lat, lng); end if;
  return query
  select s.id, d.meters
  from app.selling_stores s,
    -- One seller's impossible point must not fail everybody's search.
    lateral (select case when abs(s.latitude) <= 90 and abs(s.longitude) <= 180 then
      app.distance_meters(round(s.latitude::numeric, 3), round(s.longitude::numeric, 3), lat, lng) end) d (meters)
  -- A store without a point is as far away as can be, so that the directory still finds it by its town.
  where (lat is null or coalesce(d.meters, 20100000) <= coalesce((filters ->> 'radiusMeters')::numeric, 10000))
    and (filters -> 'deliveryOnly' is distinct from 'true' or s.allow_delivery is not false
      -- As `calculate_delivery_fee` decides at checkout: a zone reaches beyond the store's radius.
      -- A store without a place delivers to its zones alone.
      and (case when lat is not null then d.meters <= coalesce(nullif(s.delivery_radius_meters, 0), 5000)
          else s.latitude is not null or exists (select from delivery_zones z where z.store_id = s.id and z.is_active) end
        or (app.zone_at(s.id, lat, lng)).id is not null));
end $$;

/** The storefront shows and charges Kenyan shillings only: prices in another currency would be read as those. */
create function app.is_priced_in_kes(store uuid) returns boolean language sql stable set search_path = public as $$
  select upper(currency) is not distinct from 'KES' from stores where id = store
$$;

/** The catalogue rows of these variants, in their order, at the prices that the caller would be charged. */
create function app.priced_listings(variant_ids uuid[]) returns setof marketplace_products_view
language sql stable set search_path = public as $$
  with listings as materialized (
    select m as listing, m.variant_id, m.product_id, m.store_id, m.online_price, m.final_price
    from marketplace_products_view m where m.variant_id = any (variant_ids)
  ), prices as materialized (
    select p.variant_id, p.price
    from (
      select store_id, array_agg(distinct product_id) as products from listings
      where store_id in (select store_id from pricing_rules where is_active and deleted_at is null) group by store_id) s,
      app.storefront_prices(s.store_id, s.products, app.own_shopper_id(), 'KES') p
  )
  select priced_listing.*
  from listings l left join prices p using (variant_id), coalesce(p.price, l.final_price) charged_price,
    jsonb_populate_record(l.listing, jsonb_build_object('final_price', charged_price,
      'online_sale_price', case when charged_price < l.online_price then charged_price end,
      'discount_percentage', round((1 - charged_price / l.online_price) * 100))) priced_listing
  order by array_position(variant_ids, l.variant_id)
$$;

/** The table behind lists and facets, `l`, with what the search found in `w`. */
create function app.searched_listings(search tsquery, filters jsonb) returns text language sql stable as $$
  select 'app.listings l' || case when trim(filters ->> 'query') <> ''
    then format(' join app.listing_words w on w.product_id = l.product_id and w.words @@ %L', search) else '' end
$$;

/** The catalogue's filters, bar search and price, as a condition on `l`. Values enter it as quoted literals only. */
create function app.listing_condition(filters jsonb) returns text
language sql stable set search_path = public as $$
  select concat_ws(' and ', 'true',
    -- Each store has its own category rows, so a name stands for all that bear it.
    (select case when ids is not null
          then format('(l.category_name = any (%L) or l.category_id = any (%L))', names, ids)
        -- An index has a category's listings in their order, but not those of several.
        when cardinality(names) = 1 then format('l.category_name = %L', names[1])
        else format('l.category_name = any (%L)', names) end
      from app.filter_values(filters -> 'categories') names,
        lateral (select array_agg(name) as ids from unnest(names) name
          where app.is_uuid_text(name)) chosen_ids
      where names is not null),
    'l.subcategory_id = ' || quote_literal((filters ->> 'subcategory')::uuid),
    'l.store_id = ' || quote_literal((filters ->> 'storeId')::uuid),
    'l.product_id <> ' || quote_literal((filters ->> 'exceptProductId')::uuid),
    'l.tags && ' || quote_literal(app.filter_values(filters -> 'tags')),
    'l.brand = any (' || quote_literal(app.filter_values(filters -> 'brands')) || ')',
    'l.condition = ' || quote_literal(filters ->> 'condition'),
    case when filters -> 'inStockOnly' = 'true' then 'l.in_stock' end,
    case when filters -> 'eachOnce' = 'true' then 'l.leads' end,
    case when filters -> 'featured' = 'true' then 'l.featured > 0' end)
$$;

/** Whether these filters tell kinds of listings apart, which are counted, and not single ones. */
create function app.are_counted(filters jsonb) returns boolean language sql immutable set search_path = public as $$
  select coalesce(trim(filters ->> 'query'), '') = '' and filters -> 'deliveryOnly' is distinct from 'true'
    and not jsonb_strip_nulls(filters) ?| '{storeId,subcategory,exceptProductId,tags,minPrice,maxPrice,userLatitude,userLongitude}'
    and not exists (select from unnest(app.filter_values(filters -> 'categories')) name where app.is_uuid_text(name))
$$;

/** How many listings match in all; null where only going through them tells. */
create function app.count_listed(filters jsonb) returns integer language plpgsql stable set search_path = public as $$
declare
  condition text := app.listing_condition(filters - 'exceptProductId');
  total integer;
begin
  if not app.are_counted(filters - 'exceptProductId') then return null; end if;
  execute format('select coalesce(sum(l.listed), 0) - (select count(*) from app.listings l where l.product_id = $1 and %1$s)
    from app.listing_counts l where %1$s', condition)
  into total using (filters ->> 'exceptProductId')::uuid;
  return total;
end $$;

/** A catalogue row for a list, which shows the beginning of its description. */
create function app.in_brief(listing marketplace_products_view) returns jsonb language sql immutable as $$
  select to_jsonb(brief) from jsonb_populate_record(listing, jsonb_build_object(
    'online_description', left(listing.online_description, 1000),
    'product_description', left(listing.product_description, 1000))) brief
$$;

/** The stores whose rules know this shopper, who may pay less there than a visitor. */
create function app.stores_with_own_prices(shopper uuid) returns uuid[] language sql stable set search_path = public as $$
  select array_agg(store_id) from (
    select distinct c.store_id from pricing_rule_conditions c join pricing_rules r on r.id = c.rule_id
    where shopper is not null and r.is_active and r.deleted_at is null) s
  where (app.known_customer(store_id, shopper)).id is not null
$$;

/** What the rows of a list are compared by first: what the shopper sorts by, or how well a product fits the search `$7`. */
create function app.listing_sort_key(sort text, price text, code text, is_search boolean, is_near boolean) returns text
language sql immutable as $$
  select case
    when sort in ('price_asc', 'price_desc') then price
    when sort in ('name_asc', 'name_desc') then 'l.name'
    when sort = 'newest' then 'l.restocked'
    when sort = 'distance' and is_near then 'reach.distance_meters'
    when is_search and sort is distinct from 'arrival' then
      format('case when l.sku = %L then 4 else app.search_rank(w.names, $7) end', code)
    else '0'
  end
$$;

/**
 * The order of a list whose rows have that key as `first_key`. The first size of each product stands before all further
 * sizes, except where prices, names or distances are in order.
 */
create function app.listing_order(sort text, is_search boolean) returns text language sql immutable as $$
  select case
    when sort in ('price_asc', 'name_asc', 'distance') then 'first_key, leads desc, since desc, variant_id'
    when sort in ('price_desc', 'name_desc') then 'first_key desc, leads desc, since desc, variant_id'
    when sort = 'newest' then 'leads desc, first_key desc nulls last, since desc, variant_id'
    when sort = 'arrival' then 'leads desc, since desc, variant_id'
    when is_search then 'first_key = 4 desc, leads desc, first_key desc, featured desc, since desc, variant_id'
    else 'leads desc, featured desc, since desc, variant_id'
  end
$$;

/** Whether these filters ask for what is near a place or can be delivered there. */
create function app.is_near_search(filters jsonb) returns boolean language sql immutable as $$
  select coalesce(filters ->> 'userLatitude', filters ->> 'userLongitude') is not null
    or coalesce(filters -> 'deliveryOnly' = 'true', false)
$$;

/** One page of the listings that all of these filters leave, and how many those are unless `total` is known already. */
create function app.filter_listings(
  filters jsonb, search app.found_words, code text, page_size integer, row_offset bigint, inout total integer, out ids uuid[]
) language plpgsql stable set search_path = public as $$
declare
  sort text := filters ->> 'sortBy';
  is_search boolean := coalesce(trim(filters ->> 'query'), '') <> '';
  is_near boolean := app.is_near_search(filters);
  least_price numeric := filters ->> 'minPrice';
  most_price numeric := filters ->> 'maxPrice';
  own_prices uuid[] := case when num_nonnulls(least_price, most_price) > 0 or sort like 'price%'
    then app.stores_with_own_prices(app.own_shopper_id()) end;
  price text := case when own_prices is null then 'l.price' else 'coalesce(own.price, l.price)' end;
begin
  execute format($query$
    with reach as materialized (select * from app.stores_in_reach($1) where %1$L),
    own as materialized (
      select p.variant_id, p.price from unnest($2) store, app.storefront_prices(store, null, app.own_shopper_id(), 'KES') p
    ), matching as %2$s (
      select l.variant_id, l.leads, l.featured, l.since, %3$s as first_key
      from %4$s %5$s
      where %6$s and ($3 is null or %7$s >= $3) and ($4 is null or %7$s <= $4)
    )
    select coalesce(%9$L, (select count(*) from matching)), array(select variant_id from matching order by %8$s limit $5 offset $6)
    $query$,
    is_near,
    -- The few rows of a search or a store are sorted; the many of other lists come from an index in their order.
    case when is_near or is_search and coalesce(total < 100000, true) or filters ? 'storeId' then 'materialized'
      else 'not materialized' end,
    app.listing_sort_key(sort, price, code, is_search, is_near),
    app.searched_listings(search.anywhere, filters),
    concat_ws(' ', case when is_near then 'join reach on reach.id = l.store_id and l.store_id = any ($8)' end,
      case when own_prices is not null then 'left join own on own.variant_id = l.variant_id' end),
    app.listing_condition(filters),
    price,
    app.listing_order(sort, is_search),
    total)
  into total, ids
  using filters, own_prices, least_price, most_price, page_size, row_offset, search,
    -- Known beforehand, it tells the planner how few stores these may be.
    case when is_near then array(select id from app.stores_in_reach(filters)) end;
end $$;

/**
 * A page of a search with the sizes that it names, "mug large", in place of those that stand for their products elsewhere. These
 * take the others' places in turn, so that no size is missing or listed twice. Where the search is the SKU of a size, that one is
 * first already.
 */
create function app.with_named_sizes(ids uuid[], search_text text, code text) returns uuid[] language sql stable set search_path = public as $$
  with sizes as (
    select l.product_id, l.variant_id, l.leads, l.in_stock, (
      select count(*) from unnest(app.typed_words(search_text)) word
      where word = any (string_to_array(concat_ws(' ', own, app.joined_words(own), app.bare_numbers(own)), ' ')))
      -- The 1/2 of "valve 1/2" stands in 1 1/2 and 2 1/2, too.
      + case when strpos(concat(' ', app.plain_words(search_text), ' '), concat(' ', own, ' ')) > 0
        then cardinality(string_to_array(own, ' ')) else 0 end as named
    from app.listings l join product_variants v on v.id = l.variant_id, app.plain_words(v.name) own
    where l.product_id in (select product_id from app.listings where variant_id = any (ids))
      and not exists (select from app.listings exact where exact.product_id = l.product_id and exact.sku = code)
  ), swaps as (
    select distinct on (best.product_id) best.variant_id as best, first.variant_id as first
    from sizes best join sizes first on first.product_id = best.product_id and first.leads
    where best.named > first.named and best.in_stock
    order by best.product_id, best.named desc, best.variant_id
  )
  select coalesce(array_agg(coalesce(s.best, t.first, id) order by place), ids)
  from unnest(ids) with ordinality page (id, place) left join swaps s on s.first = id left join swaps t on t.best = id
$$;

/**
 * One page of the catalogue, of at most 100 rows, how many match in all, and whether they lack some of the words that were
 * searched for.
 */
create function storefront_products(p_filters jsonb default '{}') returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  search_text text := nullif(trim(p_filters ->> 'query'), '');
  search app.found_words := app.search_finds(search_text);
  code text := replace(app.plain_words(left(search_text, 200)), ' ', '');
  page_size integer := least(greatest(coalesce(nullif((p_filters ->> 'limit')::integer, 0), 24), 1), 100);
  row_offset bigint := greatest((p_filters ->> 'offset')::bigint, 0);
  is_near boolean := app.is_near_search(p_filters);
  is_sorted boolean := coalesce(p_filters ->> 'sortBy' in
    ('price_asc', 'price_desc', 'name_asc', 'name_desc', 'newest', 'arrival', 'distance'), false);
  names_sizes boolean := false;
  ids uuid[];
  total integer;
begin
  perform app.require_short_filters(p_filters);
  total := app.count_listed(p_filters);
  -- A search in the whole catalogue is answered from the words alone.
  if search_text is not null and app.listing_condition(p_filters - '{eachOnce,inStockOnly}'::text[]) = 'true'
    and not is_near and coalesce(p_filters ->> 'minPrice', p_filters ->> 'maxPrice') is null then
    select f.total, f.ids into total, ids from app.found_listings(search, code, coalesce(p_filters -> 'eachOnce' = 'true', false),
      coalesce(p_filters -> 'inStockOnly' = 'true', false), page_size, row_offset) f;
    if is_sorted then ids := null; end if;
    names_sizes := not is_sorted;
  end if;
  if ids is null then
    select f.total, f.ids into total, ids from app.filter_listings(p_filters, search, code, page_size, row_offset, total) f;
  end if;
  if names_sizes then
    -- Where each product is listed once, its size of that SKU isn't there yet.
    ids := app.with_named_sizes(ids, search_text, case when p_filters -> 'eachOnce' is distinct from 'true' then code end);
  end if;

  return jsonb_build_object('total', total, 'is_partial', coalesce(search.is_partial, false), 'products', (
    select coalesce(jsonb_agg(app.in_brief(l) || jsonb_build_object('distance_meters', r.distance_meters)
      order by array_position(ids, l.variant_id)), '[]')
    from app.priced_listings(ids) l
    left join (select * from app.stores_in_reach(p_filters) where is_near) r on r.id = l.store_id));
end $$;
comment on function storefront_products is
  '{{ total: number; is_partial: boolean; products: Database[''public''][''Views''][''marketplace_products_view''][''Row''][] }}';
select app.callable('storefront_products', true);

/**
 * The listed variants of up to 100 products, or those named by id or slug; a product's default variant first, the others
 * as they were entered.
 */
create function storefront_listings(
  p_product_ids uuid[] default null, p_variant_ids uuid[] default null, p_slug text default null
) returns setof marketplace_products_view language plpgsql stable security definer set search_path = public as $$
declare
  -- A slug ends in the start of its variant's id, which finds it by the primary key.
  prefix text := substring(right(p_slug, 9) from '^-([0-9a-f]{8})$');
  -- The links in posts and lookbooks end in the start of their product's id instead.
  product_prefix text := substring(right(p_slug, 6) from '^-([0-9a-f]{5})$');
begin
  if cardinality(p_product_ids) > 100 or cardinality(p_variant_ids) > 100 then
    raise exception 'Ask for at most 100 products at a time' using errcode = '22023';
  end if;
  return query
  select * from app.priced_listings(array(
    select id from product_variants
    where deleted_at is null and (product_id = any (p_product_ids) or id = any (p_variant_ids)
      or id between (prefix || repeat('0', 24))::uuid and (prefix || repeat('f', 24))::uuid
      or product_id between (product_prefix || repeat('0', 27))::uuid and (product_prefix || repeat('f', 27))::uuid)
    order by is_default desc nulls last, created_at, name, id limit 1000)) l
  where app.is_priced_in_kes(l.store_id) and (p_slug is null or l.product_slug = p_slug or left(p_slug, -6) = (
    select regexp_replace(regexp_replace(lower(name), '[^a-z0-9\s-]', '', 'g'), '\s+', '-', 'g')
    from products where id = l.product_id and product_prefix is not null));
  if found or prefix is null then return; end if;
  -- A link outlives a new name. Of several variants whose ids begin alike, it was made for the first.
  return query
  select * from app.priced_listings(array(
    select id from product_variants where id between (prefix || repeat('0', 24))::uuid and (prefix || repeat('f', 24))::uuid
    order by created_at limit 1)) l
  where app.is_priced_in_kes(l.store_id);
end $$;
comment on function storefront_listings is '{Database[''public''][''Views''][''marketplace_products_view''][''Row''][]}';
select app.callable('storefront_listings', true);

/**
 * The sections of a store's page: of its first 12 collections that are switched on, the first 6 with something on sale
 * among their first 200 products, and 12 products of each in the merchant's order. Their descriptions stay inside, as
 * merchants keep notes there.
 */
create function storefront_collections(p_store_id uuid) returns jsonb
language sql stable security definer set search_path = public as $$
  with sections as materialized (
    select c as collection, row_number() over (order by created_at, name, id) as place
    from product_collections c
    where store_id = p_store_id and is_active and show_on_homepage and deleted_at is null order by place limit 12
  ), members as materialized (
    select s.place as section, m.product_id, m.place
    from sections s, unnest((app.collection_members(s.collection))[:200]) with ordinality m (product_id, place)
  ), first_variants as materialized (
    select product_id, variant_id from app.listings
    where store_id = p_store_id and product_id = any (array(select product_id from members)) and leads
  ), shown_products as materialized (
    select * from (
      select section, variant_id, row_number() over (partition by section order by place) as place,
        dense_rank() over (order by section) as section_place
      from members join first_variants using (product_id)) m
    where place <= 12 and section_place <= 6
  ), goods as (
    select s.section, jsonb_agg(app.in_brief(l) order by s.place) as products
    from shown_products s join app.priced_listings(array(select variant_id from shown_products)) l using (variant_id)
    group by s.section
  )
  select coalesce(jsonb_agg(jsonb_build_object('id', (collection).id, 'name', (collection).name,
    'image', (collection).image, 'image_mobile', (collection).image_mobile, 'products', products)
    order by place), '[]')
  from goods join sections on place = section
$$;
comment on function storefront_collections is '{{ id: string; name: string; image: string | null; image_mobile: string | null;
  products: Database[''public''][''Views''][''marketplace_products_view''][''Row''][] }[]}';
select app.callable('storefront_collections', true);

/** The 200 largest categories or brands among the rows that match, with their counts; categories with a picture. */
create function storefront_facet(p_facet text, p_filters jsonb default '{}')
returns table (name text, product_count integer, image text)
language plpgsql stable security definer set search_path = public as $$
declare
  count_expression text := 'sum(l.listed)';
  source text := 'app.listing_counts l';
begin
  perform app.require_short_filters(p_filters);
  if not app.are_counted(p_filters) then
    count_expression := 'count(*)';
    source := app.searched_listings((app.search_finds(p_filters ->> 'query')).anywhere, p_filters);
  end if;
  return query execute format($query$
    select c.name, c.listed, case when %1$L = 'category' then (
      select min(coalesce(v.image, p.image))
      from (select * from app.listings l where l.category_name = c.name and %2$s
        order by leads desc, featured desc, since desc, variant_id limit 20) l
      join product_variants v on v.id = l.variant_id join products p on p.id = l.product_id) end
    from (select l.%3$I as name, %4$s::integer as listed from %5$s
      where l.%3$I <> '' and %2$s group by 1 having %4$s > 0 order by 2 desc, 1 limit 200) c
    order by 2 desc, 1$query$,
    p_facet, app.listing_condition(p_filters), case when p_facet = 'brand' then 'brand' else 'category_name' end,
    count_expression, source);
end $$;
comment on function storefront_facet is '{{ name: string; product_count: number; image: string | null }[]}';
select app.callable('storefront_facet', true);

/** The reviews that the store approved. Reviewers appear by first name only. */
create function storefront_reviews(p_product_id uuid) returns jsonb
language sql stable security definer set search_path = public as $$
  with approved_reviews as (
    select id, rating, title, body, split_part(trim(customer_name), ' ', 1) as reviewer, created_at
    from product_reviews where product_id = p_product_id and status = 'approved' and environment = 'production')
  select jsonb_build_object('total', count(*), 'average_rating', round(avg(rating), 1), 'newest', (
    select coalesce(jsonb_agg(r order by r.created_at desc), '[]')
    from (select * from approved_reviews order by created_at desc limit 50) r))
  from approved_reviews
$$;
comment on function storefront_reviews is '{{ total: number; average_rating: number | null; newest: { id: string;
  rating: number; title: string | null; body: string | null; reviewer: string | null; created_at: string }[] }}';
select app.callable('storefront_reviews', true);

/** A variant's published specifications, and the custom fields that its store shows to shoppers. Null when it isn't on sale. */
create function storefront_specifications(p_variant_id uuid) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('sheet_values', (
    select coalesce(jsonb_agg(one), '[]') from (
      select v.id, v.field_name, v.value
      from product_specifications s
      join specification_field_values v on v.specification_id = s.id
      join specification_fields f on f.id = v.field_id
      where s.variant_id = m.variant_id and s.status = 'published'
      order by s.created_at desc, s.id, f.display_order nulls first limit 500) one
  ), 'custom_fields', (
    select coalesce(jsonb_agg(one), '[]') from (
      select d.id, d.field_label, d.field_type, d.unit_type, coalesce(v.value_json, to_jsonb(v.value)) as value
      from custom_field_definitions d
      join custom_field_values v on (v.store_id, v.entity_type, v.field_name, v.environment)
          = (d.store_id, d.entity_type, d.field_name, d.environment)
        and v.entity_id = case d.entity_type when 'products' then m.product_id when 'product_variants' then m.variant_id end
      where d.store_id = m.store_id and d.environment = 'production' and d.is_active and d.is_public
      order by d.entity_type desc, d.display_order, d.created_at limit 100) one))
  from marketplace_products_view m where m.variant_id = p_variant_id
$$;
comment on function storefront_specifications is $${{ sheet_values: { id: string; field_name: string; value: string }[];
  custom_fields: { id: string; field_label: string; unit_type: string | null; value: Json; field_type: 'text'
    | 'textarea' | 'number' | 'boolean' | 'select' | 'multiselect' | 'date' | 'json' | 'dimensions' | 'weight' }[] }
  | null}$$;
select app.callable('storefront_specifications', true);

create function storefront_stats() returns jsonb language sql stable security definer set search_path = public as $$
  select jsonb_build_object('totalProducts', coalesce(sum(listed), 0),
    'totalStores', (select count(*) from stores s where exists (select from app.listings l where l.store_id = s.id)),
    'totalCategories', (
      select count(*) from (
        select category_name from app.listing_counts where category_name is not null group by 1 having sum(listed) > 0) c),
    'featuredProducts', coalesce(sum(listed) filter (where featured > 0), 0),
    'inStockProducts', coalesce(sum(listed) filter (where in_stock), 0))
  from app.listing_counts
$$;
comment on function storefront_stats is '{{ totalProducts: number; totalStores: number; totalCategories: number;
  featuredProducts: number; inStockProducts: number }}';
select app.callable('storefront_stats', true);

/** One page of the store directory, of at most 50 stores, each with its counts and whether it is open now. */
create function storefront_stores(p_filters jsonb default '{}') returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  sort text := p_filters ->> 'sortBy';
  texts text[] := array(select app.search_texts(p_filters ->> 'query'));
  town text := lower(nullif(left(p_filters ->> 'city', 200), ''));
  category text := p_filters ->> 'category';
begin
  perform app.require_short_filters(p_filters);
  return (
    with matching as materialized (
      select s.*, r.distance_meters from app.selling_stores s join app.stores_in_reach(p_filters) r using (id)
      where (texts = '{}' or exists (select from unnest(texts) words
          where strpos(app.typed_name(concat_ws(chr(10), s.store_name, s.description, s.city, s.business_type)), words) > 0))
        and (town is null or strpos(lower(s.city), town) > 0)
        and (p_filters ->> 'id' is null or s.id = (p_filters ->> 'id')::uuid)
        and (p_filters ->> 'code' is null or upper(s.store_code) = upper(p_filters ->> 'code'))
        and (p_filters ->> 'businessType' is null or s.business_type = p_filters ->> 'businessType')
        and (p_filters -> 'hasProducts' is distinct from 'true' and category is null or exists (
          select from app.listings l
          where l.store_id = s.id and (category is null or category in (l.category_name, l.category_id::text))
          offset 0))
    ), page as materialized (
      select *, row_number() over (order by distance_meters, case when sort = 'newest' then created_at end desc,
        case when sort = 'name_desc' then lower(store_name) end desc, lower(store_name), id) as place
      from matching order by place
      limit least(greatest(coalesce((p_filters ->> 'limit')::integer, 24), 1), 50)
      offset greatest((p_filters ->> 'offset')::bigint, 0)
    )
    select jsonb_build_object('total', (select count(*) from matching), 'stores', coalesce(jsonb_agg(
      jsonb_build_object('id', s.id, 'store_name', s.store_name, 'store_code', s.store_code,
        'description', s.description,
        -- Stores are shown by a small round badge, in which a whole logo is hard to read.
        'logo_url', coalesce(
          (select l.url from store_logo_variants l where l.store_id = s.id and l.variant = 'icon'), s.logo_url),
        'business_type', s.business_type, 'city', s.city,
        'country', s.country, 'full_address', s.full_address, 'phone', s.phone, 'email', s.email,
        'website', s.website, 'business_hours', s.settings -> 'business_hours',
        'latitude', round(s.latitude::numeric, 3), 'longitude', round(s.longitude::numeric, 3),
        'distance_meters', s.distance_meters, 'timezone', app.store_time_zone(s.id),
        'min_delivery_amount', s.min_delivery_amount, 'min_pickup_amount', s.min_pickup_amount,
        'accept_orders_when_closed', s.accept_orders_when_closed,
        'verified', true, 'status', check_store_is_open(s.id), 'product_count', goods.product_count, 'cover_url', goods.cover,
        'total_orders', (select count(*) from online_orders o where o.store_id = s.id and o.environment = 'production'))
      order by s.place), '[]'))
    from page s, lateral (
      select (select count(*) from app.listings l where l.store_id = s.id) as product_count, (
        select coalesce(v.image, p.image) from app.listings l
        join product_variants v on v.id = l.variant_id join products p on p.id = l.product_id
        where l.store_id = s.id and coalesce(v.image, p.image) is not null
        order by l.featured desc, l.leads desc, l.since desc, l.variant_id limit 1) as cover) goods);
end $$;
comment on function storefront_stores is '{{ total: number; stores: { id: string; store_name: string;
  store_code: string; description: string | null; logo_url: string | null; business_type: string | null;
  city: string | null; country: string | null; full_address: string | null; phone: string | null;
  email: string | null; website: string | null; business_hours: Json; latitude: number | null;
  longitude: number | null; distance_meters: number | null; timezone: string | null;
  min_delivery_amount: number | null; min_pickup_amount: number | null; accept_orders_when_closed: boolean | null;
  verified: boolean; product_count: number; total_orders: number; cover_url: string | null;
  status: { is_open: boolean; can_accept_orders: boolean; next_open_time: string | null; message: string } }[] }}';
select app.callable('storefront_stores', true);

/** What the directory can be narrowed by, and its size. */
create function storefront_directory() returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object(
    'cities', coalesce(jsonb_agg(distinct city order by city) filter (where city <> ''), '[]'),
    'business_types',
      coalesce(jsonb_agg(distinct business_type order by business_type) filter (where business_type <> ''), '[]'),
    'active_stores', count(*), 'total_stores', (select count(*) from stores where not is_master_store),
    'total_orders', (select count(*) from online_orders where environment = 'production'))
  from app.selling_stores
$$;
comment on function storefront_directory is '{{ cities: string[]; business_types: string[]; active_stores: number;
  total_stores: number; total_orders: number }}';
select app.callable('storefront_directory', true);
