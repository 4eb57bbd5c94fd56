-- What is on sale, as a table with indexes: the storefront's lists, facets, totals and searches read it, while
-- `marketplace_products_view` says what a listing is and gives the rows that are shown. Triggers note which products a
-- transaction has changed, and its commit lists them anew. Nothing is locked before the commit, so that a sale never
-- waits for somebody who is changing products or rules.

create table app.listings (
  variant_id uuid primary key,
  product_id uuid not null,
  store_id uuid not null,
  category_id uuid,
  subcategory_id uuid,
  category_name text,
  brand text,
  condition text not null,
  tags text[],
  name text not null,
  sku text not null,
  -- What a visitor pays, pricing rules included.
  price numeric not null,
  in_stock boolean not null,
  -- One size of each product stands for it: one that is in stock, and the default if possible.
  leads boolean not null,
  -- 0 for what isn't featured; the picks of a collection are above those that were marked.
  featured integer not null,
  since timestamptz not null,
  restocked date
);
comment on column app.listings.name is 'In lower case, to sort by.';
comment on column app.listings.sku is 'Letters and digits only, as a search compares it.';

/** How many there are of each kind, so that no list has to count them. A change adds its difference, for all to sum. */
create table app.listing_counts (
  category_name text,
  brand text,
  condition text not null,
  in_stock boolean not null,
  leads boolean not null,
  featured integer not null,
  listed integer not null
);

create table app.listing_words (
  product_id uuid primary key,
  -- The words of the name have weight A; those of brand, store and category have C.
  names tsvector not null,
  -- All that a search finds the product by.
  words tsvector not null,
  -- How many of its sizes are listed and in stock, and what sorts them: many searches find more than can be looked up.
  listed integer not null default 0,
  stocked integer not null default 0,
  featured integer not null default 0,
  since timestamptz not null default now()
);

/** Words of names under each spelling that is a letter short, which is how a misspelt word is found. */
create table app.spellings (
  spelling text not null,
  word text not null,
  primary key (spelling, word)
);

/** What the present transactions have changed. Without a product, a whole store; without a store, the end of it all. */
create table app.listing_changes (
  transaction xid8 not null default pg_current_xact_id(),
  store_id uuid,
  product_id uuid,
  -- 'stock' is all that changes in a sale, and 'words' what a search reads.
  kind text not null check (kind in ('stock', 'offer', 'words')),
  constraint listing_changes_key unique nulls not distinct (transaction, store_id, product_id, kind)
);

/** By which pricing rules the listings of a store were priced last. */
create table app.listing_rules (
  store_id uuid primary key,
  rule_ids uuid[] not null
);

-- What a search looks for in `listing_words`.
create type app.found_words as (
  anywhere tsquery, in_name tsquery, in_begun_name tsquery, in_names tsquery,
  -- No product has all of the words.
  is_partial boolean
);

-- == keys and policies ==

create index on app.listings (product_id);
-- Also finds the picture that stands for a store.
create index listings_of_store on app.listings (store_id, featured desc, leads desc, since desc, variant_id);
create index listings_in_category on app.listings (category_name, leads desc, featured desc, since desc, variant_id);
create index on app.listings (brand);
create index on app.listings (sku);
create index on app.listings (condition) where condition <> 'new';
create index listings_restocked on app.listings (leads desc, restocked desc nulls last, since desc, variant_id);
create index listings_popular on app.listings (leads desc, featured desc, since desc, variant_id);
create index listings_arrival on app.listings (leads desc, since desc, variant_id);
create index listings_price on app.listings (price, leads desc, since desc, variant_id);
create index on app.listing_words using gin (words);

/** The stores that shoppers find: active, selling online, and past the operator's approval and listing gate. */
create view app.selling_stores as
select * from stores
where is_active and not is_master_store and online_store_enabled
  and coalesce(marketplace_status, 'active') = 'active' and listing_status is distinct from 'pending';

/** A rejected product stays off sale until a later submission of it is approved. */
create view app.rejected_products as
select i.product_id from merchant_listing_items i join merchant_listing_reviews r on r.id = i.review_id
where i.status in ('approved', 'rejected')
group by i.product_id having (array_agg(i.status order by r.submitted_at desc))[1] = 'rejected';

/** What a store's Featured collection marks as featured: its first four products, as many as can be marked by hand. */
create view app.featured_picks as
select store_id, product_id, min(place) as place
from (
  select i.store_id, i.product_id, row_number() over (partition by i.store_id order by i.sort_order, c.created_at, c.id) as place
  from product_collections c
  join product_collection_items i on i.collection_id = c.id and i.sort_order < 4
  where c.collection_type = 'featured_collections' and c.is_active and c.show_on_homepage and c.deleted_at is null
    and c.rules ->> 'type' is distinct from 'auto') picks
where place <= 4 group by store_id, product_id;

/**
 * The one definition of what is on sale: a row for every variant. Its prices are those before pricing rules;
 * clients read it through the procedures of `storefront.sql`, which apply them.
 */
create view marketplace_products_view as
select p.id as product_id, v.id as variant_id, p.store_id, s.store_name, s.store_code, s.logo_url as store_logo,
  concat_ws(', ', nullif(s.city, ''), nullif(s.country, '')) as store_location, s.is_active as store_is_active,
  coalesce(nullif(p.online_name, ''), p.name) as product_name,
  trim(both '-' from regexp_replace(lower(coalesce(nullif(p.online_name, ''), p.name)), '[^a-z0-9]+', '-', 'g')) || '-' || left(v.id::text, 8) as product_slug,
  -- Whoever names a period accepts returns, though they may handle them outside the system.
  coalesce(s.settings -> 'returns_enabled' = 'true' or s.settings ->> 'returns_window_days' ~ '^[1-9]', false) as accepts_returns,
  nullif(substring(s.settings ->> 'returns_window_days' from '^(\d{1,5})(?:\.\d+)?$')::integer, 0) as returns_window_days,
  v.sku, p.online_description, p.description as product_description, p.brand as product_brand, coalesce(v.condition, 'new') as condition, p.tags,
  p.category_id, c.name as category_name, p.subcategory_id, v.name as variant_name, v.variant_attributes,
  coalesce(nullif(v.image, ''), case when p.has_variants then (
    select picture from app.picture_of_others(p.id, p.image, v.name, v.variant_attributes) picture) end, p.image) as variant_image,
  coalesce(v.is_default, false) as is_default_variant,
  price.list as online_price, p.online_sale_price, price.final as final_price, round((1 - price.final / price.list) * 100) as discount_percentage,
  coalesce(t.stock, 0) > 0 as in_stock, coalesce(t.stock, 0) as available_stock, coalesce(t.stock <= t.threshold, true) as low_stock_alert,
  t.last_restocked, (p.featured is true or f.place is not null) as featured,
  f.place::numeric as featured_order, coalesce(o.since, p.created_at) as online_created_at, p.seo_title, p.seo_description,
  null::numeric as distance_meters
from products p
join app.selling_stores s on s.id = p.store_id
join product_variants v on v.store_id = p.store_id and v.product_id = p.id and v.deleted_at is null and v.is_active
cross join lateral (select coalesce(nullif(p.online_price, 0), v.price) as list, app.online_price(v.price, p.online_price, p.online_sale_price) as final) price
left join inventory_tracking t on t.variant_id = v.id
left join categories c on c.store_id = p.store_id and c.id = p.category_id
-- Looked up for each product that is in a collection at all: all stores' picks are many.
cross join lateral (
  select case when (
      select true from product_collection_items i
      where i.store_id = p.store_id and i.product_id = p.id and i.sort_order < 4 limit 1)
    then (select place from app.featured_picks where store_id = p.store_id and product_id = p.id) end as place) f
left join app.first_online o on o.product_id = p.id
where p.deleted_at is null and p.is_active and p.is_online_enabled and price.list > 0
  -- What a store has switched off isn't sold to shoppers.
  and c.active is not false
  -- Looked up for each product that was ever rejected: there are few of one store's, and many of all stores'.
  and case when (
      select true from merchant_listing_items i where i.product_id = p.id and i.status = 'rejected' limit 1)
    then (select r.product_id from app.rejected_products r where r.product_id = p.id) end is null;
select app.always('marketplace_products_view', 'accepts_returns', 'product_id', 'variant_id', 'store_id', 'store_name', 'store_code', 'product_name', 'product_slug', 'sku',
  'online_price', 'final_price', 'discount_percentage', 'in_stock', 'available_stock', 'featured', 'is_default_variant');

-- == procedures ==

-- == words ==

/** A text in lower case, without accents, tags and punctuation. "Cook's" is one word, "d'olive" two. */
create function app.plain_words(value text) returns text language sql immutable as $$
  select trim(regexp_replace(regexp_replace(app.typed_name(regexp_replace(value, '\m([[:alpha:]]|qu)[''’](?=[[:alpha:]])|([[:alpha:]])[''’](?=[[:alpha:]]{3})', '\1\2 ', 'gi')), '<[a-z/!][^>]*>?|&[a-z]+;', ' ', 'g'),
    '[!-/:-@\[-`{-~\s\u00a0“”„«»–—…•·]+', ' ', 'g'))
$$;

/** "2.5" is not 25: of two numbers, only "1,000" and "1,500W" are written together. */
create function app.joins(one text, next text) returns boolean language sql immutable as $$
  select one !~ '\d$' or next !~ '^\d' or next ~ '^\d{3}(\D|$)'
$$;

/** Neighbouring words written together, by which "teapot" finds a tea pot. */
create function app.joined_words(words text) returns text language sql immutable as $$
  select coalesce(string_agg(list[n] || list[n + 1], ' '), '')
  from string_to_array(words, ' ') list, generate_series(1, cardinality(list) - 1) n where app.joins(list[n], list[n + 1])
$$;

/** The 25 and 300 of "25mm 300m", which are also typed without the unit. */
create function app.bare_numbers(words text) returns text language sql immutable as $$
  select coalesce(string_agg(number[1], ' '), '') from regexp_matches(words, '\m(\d+)[^\d\s]{1,3}\M', 'g') number
$$;

/** The word, and the word with each of its letters left out once. Double letters count as one. */
create function app.spellings_of(word text) returns text[] language sql immutable as $$
  select array_agg(distinct left(one, n) || substr(one, n + 2))
  from regexp_replace(word, '(.)\1+', '\1', 'g') one, generate_series(0, length(one)) n
$$;

/** A word's forms in a search; null for "the" and the like. A misspelt one may stand for others, unless it is one itself. */
create function app.search_term(word text, is_begun boolean, is_misspelt boolean, marks text) returns text
language sql stable set search_path = public as $$
  with near as (
    select distinct s.word from app.spellings s
    where is_misspelt and length(search_term.word) > 2 and s.spelling = any (app.spellings_of(search_term.word))
      -- Hardly anybody gets the first letter wrong: who looks for a phone wants no honey.
      and left(s.word, 1) = left(search_term.word, 1)
      -- Too many short words are alike.
      and (length(search_term.word) > 4 or right(s.word, 1) = right(search_term.word, 1))
    limit 50
  )
  select string_agg(form, ' | ')
  from plainto_tsquery('english', word) stem, lateral (
    select stem || coalesce(':' || marks, '') as form
    union all
    select quote_literal(word) || ':*' || coalesce(marks, '') where is_begun
    union all
    select quote_literal(near.word) || coalesce(':' || marks, '') from near
    where near.word = search_term.word or search_term.word not in (select n.word from near n)) forms
  where numnode(stem) > 0
$$;

/** The words that were typed: the first ten. */
create function app.typed_words(search_text text) returns text[] language sql immutable as $$
  select (string_to_array(app.plain_words(left(search_text, 200)), ' '))[:10]
$$;

/**
 * What a search looks for: all of its words, singular or plural, and any two neighbours also as one word. The last word
 * may have been only begun. `marks` are the weights that count. Null for a text without words.
 */
create function app.search_query(
  search_text text, is_misspelt boolean default false, is_begun boolean default true, marks text default null
) returns tsquery language plpgsql stable set search_path = public as $$
declare
  words text[] := app.typed_words(search_text);
  one text[];
  queries text[];
begin
  if words = '{}' then return null; end if;
  for joined in 0 .. cardinality(words) - 1 loop
    continue when joined > 0 and not app.joins(words[joined], words[joined + 1]);
    one := case when joined = 0 then words
      else words[:joined - 1] || (words[joined] || words[joined + 1]) || words[joined + 2:] end;
    queries := array_append(queries, (
      select string_agg('(' || coalesce(app.search_term(word, is_begun and place = cardinality(one), is_misspelt, marks),
        -- The T of a T-shirt tells it from other shirts.
        case when not is_begun then quote_literal(word) || coalesce(':' || marks, '') end) || ')', ' & ')
      from unnest(one) with ordinality w (word, place)));
  end loop;
  return coalesce(nullif(array_to_string(queries, ' | '), ''), quote_literal(words[1]) || ':*' || coalesce(marks, ''))::tsquery;
end $$;

/** Each word of a search by itself, also written together with a neighbour. */
create function app.search_terms(search_text text, marks text default null) returns table (place bigint, term tsquery)
language sql stable set search_path = public as $$
  select place, concat_ws(' | ', app.search_term(word, place = cardinality(words), true, marks),
    case when app.joins(words[place - 1], word) then app.search_term(words[place - 1] || word, false, false, marks) end,
    case when app.joins(word, words[place + 1]) then app.search_term(word || words[place + 1], false, false, marks) end)::tsquery
  from app.typed_words(search_text) words, unnest(words) with ordinality w (word, place)
  where numnode(plainto_tsquery('english', word)) > 0
$$;

/** Finds what has at least so many of these terms. */
create function app.search_for_some(terms tsquery[], number integer) returns tsquery language plpgsql immutable as $$
begin
  if number = 1 or number = cardinality(terms) then
    return (select string_agg(format('(%s)', term), case number when 1 then ' | ' else ' & ' end) from unnest(terms) term)::tsquery;
  end if;
  return (terms[1] && app.search_for_some(terms[2:], number - 1)) || app.search_for_some(terms[2:], number);
end $$;

/**
 * For words that no product has all of: the products that have most of them. The last word usually says what it is. Of
 * many words the six rarest count, since each more doubles the combinations.
 */
create function app.search_finds_most(search_text text) returns app.found_words
language plpgsql stable set search_path = public set enable_seqscan = off as $$
declare
  terms tsquery[];
  in_own_names tsquery[];
  main_term integer;
  most tsquery;
begin
  select array_agg(term order by place), array_agg(in_own_name order by place) into terms, in_own_names from (
    select place, t.term, n.term as in_own_name
    from (
      select *, count(*) over () as number from app.search_terms(search_text)
      where exists (select from app.listing_words where words @@ term)) t
    join app.search_terms(search_text, 'A') n using (place)
    order by case when number > 6 then (
      select count(*) from (select from app.listing_words where words @@ t.term limit 1000) first_matches) end, place limit 6) rarest;
  if terms is null then return null; end if;

  for number in reverse cardinality(terms) .. 1 loop
    most := app.search_for_some(terms, number);
    exit when exists (select from app.listing_words where words @@ most);
  end loop;
  for place in reverse cardinality(terms) .. 1 loop
    main_term := place;
    exit when exists (select from app.listing_words where words @@ (terms[place] && most));
  end loop;
  return (most, in_own_names[main_term], (select string_agg(term::text, ' | ') from unnest(in_own_names) term)::tsquery,
    (select string_agg(term::text, ' | ') from app.search_terms(search_text, 'AC'))::tsquery, true);
end $$;

/**
 * The searches for a text in all that is known of a product, and in its names. Only when it finds nothing, misspelt words
 * count, and then products that lack some of the words.
 */
create function app.search_finds(search_text text) returns app.found_words
-- The planner expects to meet a match early in the table: where there is none, it would read all of it.
language plpgsql stable set search_path = public set enable_seqscan = off as $$
declare
  is_misspelt boolean;
  anywhere tsquery;
begin
  if coalesce(trim(search_text), '') = '' then return null; end if;
  anywhere := app.search_query(search_text);
  is_misspelt := anywhere is not null and not exists (select from app.listing_words where words @@ anywhere);
  if is_misspelt then
    anywhere := app.search_query(search_text, is_misspelt);
    if not exists (select from app.listing_words where words @@ anywhere) then return app.search_finds_most(search_text); end if;
  end if;
  return (anywhere, app.search_query(search_text, is_misspelt, false, 'A'), app.search_query(search_text, is_misspelt, true, 'A'),
    app.search_query(search_text, is_misspelt, true, 'AC'), false);
end $$;

/** How well a product fits a search: 3 for the words of its name, 0 for what stands in none of its names. */
create function app.search_rank(names tsvector, search app.found_words) returns integer language sql immutable as $$
  select case when not names @@ search.in_names then 0 when names @@ search.in_name then 3
    when names @@ search.in_begun_name then 2 else 1 end
$$;

/**
 * How many listings a search finds, and a page of them by relevance, without looking each up: a shopper's first letters
 * find most of what there is. No page if the products don't fill it, since their further sizes follow then.
 */
create function app.found_listings(
  search app.found_words, code text, each_once boolean, in_stock_only boolean, page_size integer, skip_count bigint, out total integer, out ids uuid[]
) language plpgsql stable set search_path = public set plan_cache_mode = force_custom_plan set jit = off set work_mem = '32MB' as $$
begin
  with matches as materialized (
    select product_id, case when in_stock_only then stocked else listed end as listed, featured, since,
      app.search_rank(names, search) as rank
    from app.listing_words where words @@ search.anywhere and (stocked > 0 or not in_stock_only)
  ), code_matches as materialized (
    select l.variant_id, l.leads, f.featured, f.since from app.listings l join matches f using (product_id)
    where l.sku = code and (l.leads or not each_once) and (l.in_stock or not in_stock_only)
  ), last_shown as (
    select rank, featured, since from matches order by rank desc, featured desc, since desc limit 1 offset skip_count + page_size - 1
  ), best as (
    -- With those that are equal to the last. "With ties" would sort all matches for it.
    select * from matches where (rank, featured, since) >= (select rank, featured, since from last_shown)
  )
  select case when each_once then count(*) else coalesce(sum(listed), 0) end, case when count(*) >= skip_count + page_size then array(
    select variant_id from (
      select variant_id, leads, 4 as rank, featured, since from code_matches
      union all
      select l.variant_id, true, b.rank, b.featured, b.since
      from best b cross join lateral (select variant_id from app.listings where product_id = b.product_id and leads limit 1) l
      where l.variant_id not in (select variant_id from code_matches)) ranked_listings
    order by rank = 4 desc, leads desc, rank desc, featured desc, since desc, variant_id limit page_size offset skip_count) end
  into total, ids from matches;
end $$;

/** The words of listed products, which the caller has listed before. */
create function app.index_words(products uuid[]) returns void language plpgsql set search_path = public as $$
begin
  insert into app.listing_words as w (product_id, names, words, listed, stocked, featured, since)
  select product_id, names, strip(names)
    || strip(to_tsvector('simple', skus)) || strip(to_tsvector('english', concat_ws(' ', sizes, app.joined_words(sizes), app.bare_numbers(sizes))))
    -- Of long descriptions, the beginning.
    || strip(to_tsvector('english', app.plain_words(concat_ws(' ', left(online_description, 2000), left(description, 2000))))),
    listed, stocked, featured, since
  from (
    select p.id as product_id, p.online_description, p.description,
      setweight(to_tsvector('english', own) || to_tsvector('simple', concat_ws(' ', own, app.joined_words(own), app.bare_numbers(own))), 'A')
        || setweight(to_tsvector('english', others) || to_tsvector('simple', others), 'C') as names,
      variants.skus, variants.names as sizes, l.*
    from products p join stores s on s.id = p.store_id left join categories c on c.id = p.category_id,
      app.plain_words(coalesce(nullif(p.online_name, ''), p.name)) own,
      app.plain_words(concat_ws(' ', p.brand, s.store_name, c.name)) others,
      lateral (
        select left(string_agg(code || ' ' || replace(code, ' ', ''), ' '), 10000) as skus,
          left(app.plain_words(string_agg(distinct v.name, ' ') filter (where v.name <> 'Default')), 10000) as names
        from product_variants v, app.plain_words(v.sku) code where v.product_id = p.id and v.deleted_at is null) variants,
      lateral (
        select count(*) as listed, count(*) filter (where in_stock) as stocked, min(featured) as featured, min(since) as since
        from app.listings where product_id = p.id having count(*) > 0) l
    where p.id = any (products)) product_words
  on conflict (product_id) do update set names = excluded.names, words = excluded.words, listed = excluded.listed,
    stocked = excluded.stocked, featured = excluded.featured, since = excluded.since
  where w is distinct from excluded;

  insert into app.spellings (spelling, word)
  select unnest(app.spellings_of(word)), word
  from (
    select distinct word
    from app.listing_words w, unnest(w.names) n (word, positions, weights)
    where w.product_id = any (products) and length(word) between 3 and 20 and word !~ '\d') words
  where not exists (select from app.spellings s where s.word = words.word and s.spelling = (app.spellings_of(words.word))[1])
  order by 1, 2
  on conflict do nothing;
end $$;

-- == listing ==

/** Lists these products as they are now, or all of the store's. Returns those whose words are to be indexed. */
create function app.list_products(store uuid, products uuid[], changes_words boolean) returns uuid[]
language plpgsql set search_path = public set plan_cache_mode = force_custom_plan as $$
declare
  removed_product_ids uuid[];
begin
  with present as materialized (
    select m.variant_id, m.product_id, m.store_id, m.category_id, m.subcategory_id,
      -- No longer than an index can hold.
      left(m.category_name, 500), left(m.product_brand, 500),
      m.condition, m.tags, lower(m.product_name), replace(app.plain_words(m.sku), ' ', ''), p.price, m.in_stock,
      row_number() over (partition by m.product_id order by m.in_stock desc, m.is_default_variant desc, m.variant_id) = 1,
      case when m.featured then 6 - coalesce(m.featured_order, 5) else 0 end::integer, m.online_created_at, m.last_restocked
    from marketplace_products_view m join app.storefront_prices(store, products, null, 'KES') p using (variant_id)
    where m.store_id = store and (products is null or m.product_id = any (products)) and app.is_priced_in_kes(store)
  ), removed_listings as (
    delete from app.listings l
    where l.store_id = store and (products is null or l.product_id = any (products))
      and l.variant_id not in (select variant_id from present)
    returning product_id
  ), written_listings as (
    insert into app.listings
    select * from present
    except select * from app.listings l where l.store_id = store and (products is null or l.product_id = any (products))
    on conflict (variant_id) do update set product_id = excluded.product_id, store_id = excluded.store_id,
      category_id = excluded.category_id, subcategory_id = excluded.subcategory_id,
      category_name = excluded.category_name, brand = excluded.brand, condition = excluded.condition,
      tags = excluded.tags, name = excluded.name, sku = excluded.sku, price = excluded.price,
      in_stock = excluded.in_stock, leads = excluded.leads, featured = excluded.featured, since = excluded.since,
      restocked = excluded.restocked
  )
  select array_agg(distinct product_id) into removed_product_ids from removed_listings;

  if removed_product_ids is not null then
    delete from app.listing_words w where product_id = any (removed_product_ids)
      and not exists (select from app.listings l where l.product_id = w.product_id);
  end if;
  return array(
    select l.product_id from app.listings l
    where l.store_id = store and (products is null or l.product_id = any (products))
    group by 1 having changes_words or not exists (
      select from app.listing_words w where w.product_id = l.product_id
        and (w.listed, w.stocked, w.featured, w.since)
          = (count(l.variant_id), count(l.variant_id) filter (where l.in_stock), min(l.featured), min(l.since))));
end $$;

/** Which sizes of these products are in stock, and which of them comes first. */
create function app.list_stock(products uuid[]) returns void language sql set search_path = public as $$
  update app.listings l set in_stock = present.in_stock, leads = place = 1, restocked = last_restocked
  from (
    select l.variant_id, stock.in_stock, t.last_restocked, row_number() over (
      partition by l.product_id order by stock.in_stock desc, coalesce(v.is_default, false) desc, v.id) as place
    from app.listings l join product_variants v on v.id = l.variant_id
    left join inventory_tracking t on t.variant_id = v.id, coalesce(t.stock > 0, false) stock (in_stock)
    where l.product_id = any (products)) present
  where l.variant_id = present.variant_id
    and (l.in_stock, l.leads, l.restocked) is distinct from (present.in_stock, place = 1, last_restocked);

  update app.listing_words w set stocked = l.stocked
  from (
    select product_id, count(*) filter (where in_stock) as stocked from app.listings
    where product_id = any (products) group by 1) l
  where w.product_id = l.product_id and w.stocked <> l.stocked
$$;

/** For databases whose listings came without triggers. */
create function app.count_listings() returns void language plpgsql set search_path = public as $$
begin
  delete from app.listing_counts;
  insert into app.listing_counts
  select category_name, brand, condition, in_stock, leads, featured, count(*) from app.listings group by 1, 2, 3, 4, 5, 6;
  update app.listing_words w set listed = l.listed, stocked = l.stocked, featured = l.featured, since = l.since
  from (
    select product_id, count(*) as listed, count(*) filter (where in_stock) as stocked, min(featured) as featured, min(since) as since
    from app.listings group by 1) l
  where w.product_id = l.product_id
    and (w.listed, w.stocked, w.featured, w.since) is distinct from (l.listed, l.stocked, l.featured, l.since);
end $$;

create function app.count_changed_listings() returns trigger language plpgsql set search_path = public as $$
begin
  insert into app.listing_counts
  select category_name, brand, condition, in_stock, leads, featured, tg_argv[0]::integer * count(*)
  from changed group by 1, 2, 3, 4, 5, 6;
  return null;
end $$;
create trigger count_added after insert on app.listings referencing new table as changed
  for each statement execute function app.count_changed_listings('1');
create trigger count_removed after delete on app.listings referencing old table as changed
  for each statement execute function app.count_changed_listings('-1');
create trigger count_new after update on app.listings referencing new table as changed
  for each statement execute function app.count_changed_listings('1');
create trigger count_old after update on app.listings referencing old table as changed
  for each statement execute function app.count_changed_listings('-1');

/** Sums the counts up where most are differences. Nobody waits for it, as changes only add rows. */
create function app.sum_listing_counts() returns void language plpgsql set search_path = public as $$
begin
  if (select count(*) < 2 * count(distinct (category_name, brand, condition, in_stock, leads, featured)) from app.listing_counts) then
    return;
  end if;
  with counts as (delete from app.listing_counts returning *)
  insert into app.listing_counts
  select category_name, brand, condition, in_stock, leads, featured, sum(listed) from counts
  group by 1, 2, 3, 4, 5, 6 having sum(listed) <> 0;
end $$;

/** How many products a transaction lists itself. More are left to a job, since the others would wait meanwhile. */
create function app.most_listed_at_once() returns integer language sql immutable as $$ select 200 $$;

create function app.lock_listings(store uuid) returns void language sql as $$
  select pg_advisory_xact_lock(hashtextextended('listings:' || store, 0))
$$;

/** Leaves a store's listings to a job, which lists what the store has by then. */
create function app.list_later(store uuid, changes_words boolean) returns void language sql set search_path = public as $$
  select app.enqueue('listings.refresh', jsonb_build_object('storeId', store, 'changesWords', changes_words),
    key => store || ' ' || changes_words, store => store)
$$;

/** Lists a store's next products, in the order of their ids. Returns the last one's, or null when there are no more. */
create function app.list_batch(store uuid, after uuid, changes_words boolean) returns uuid
language plpgsql set search_path = public as $$
declare
  batch uuid[] := array(
    select id from products where store_id = store and (after is null or id > after) order by id limit 100);
begin
  perform app.lock_listings(store);
  perform app.index_words(app.list_products(store, batch, changes_words));
  return batch[100];
end $$;

/** Runs as the last thing before the commit, so that nobody who holds a store's lock waits for a lock of other work. */
create function app.list_changes() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  store uuid;
  store_changes record;
  products uuid[];
  reworded_ids uuid[] := '{}';
begin
  perform app.lock_listings(store_id) from (
    select distinct store_id from app.listing_changes
    where transaction = pg_current_xact_id() and store_id is not null order by 1) stores;
  for store_changes in
    select store_id, bool_or(kind = 'words') as has_words, bool_or(product_id is null) as is_whole,
      array_agg(distinct product_id) filter (where kind <> 'stock') as offers,
      array_agg(distinct product_id) filter (where kind = 'stock') as stocked
    from app.listing_changes where transaction = pg_current_xact_id() and store_id is not null group by 1
  loop
    store := store_changes.store_id;
    products := store_changes.offers;
    if store_changes.is_whole then
      products := array(select id from products p where p.store_id = store limit app.most_listed_at_once() + 1);
    end if;
    if cardinality(products) > app.most_listed_at_once() or cardinality(store_changes.stocked) > 2000 then
      -- What is off sale disappears at once.
      with removed_listings as (
        delete from app.listings l
        where l.store_id = store and (not exists (select from app.selling_stores s where s.id = store) or product_id in (
          select p.id from products p left join categories c on c.id = p.category_id
          where p.store_id = store and ((p.deleted_at is null and p.is_active and p.is_online_enabled) is not true or not c.active)))
        returning product_id
      )
      delete from app.listing_words where product_id in (select product_id from removed_listings);
      perform app.list_later(store, store_changes.has_words);
      continue;
    end if;
    if products is not null then reworded_ids := reworded_ids || app.list_products(store, products, store_changes.has_words); end if;
    if store_changes.stocked is not null then perform app.list_stock(store_changes.stocked); end if;
  end loop;
  -- All at once, since they write words in an order that all stores share.
  if reworded_ids <> '{}' then perform app.index_words(reworded_ids); end if;
  delete from app.listing_changes where transaction = pg_current_xact_id();
  return null;
end $$;
create constraint trigger list_changes after insert on app.listing_changes initially deferred for each row
  when (new.store_id is null) execute function app.list_changes();

/** Other deferred triggers may lock something: this one queues the listing behind them. */
create function app.end_listing_changes() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into app.listing_changes (store_id, kind) values (null, 'offer') on conflict do nothing;
  return null;
end $$;
create constraint trigger end_changes after insert on app.listing_changes initially deferred for each row
  when (new.store_id is not null) execute function app.end_listing_changes();

create function app.relist(store uuid, product uuid, kind text default 'offer') returns void
language sql security definer set search_path = public as $$
  insert into app.listing_changes (store_id, product_id, kind) values (store, product, kind) on conflict do nothing
$$;

-- == what changes a listing ==

create function app.relist_product() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.relist(new.store_id, new.id, case when (new.name, new.online_name, new.brand, new.category_id, new.description, new.online_description)
      is distinct from (old.name, old.online_name, old.brand, old.category_id, old.description, old.online_description)
    then 'words' else 'offer' end);
  return null;
end $$;
create trigger relist after update on products for each row execute function app.relist_product();

create function app.relist_variant() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.relist(one.store_id, one.product_id,
    case when (new.sku, new.name) is distinct from (old.sku, old.name) then 'words' else 'offer' end)
  from (values (old.store_id, old.product_id), (new.store_id, new.product_id)) one (store_id, product_id)
  where one.store_id is not null;
  return null;
end $$;
create trigger relist after insert or update or delete on product_variants for each row execute function app.relist_variant();

/** A sale changes a listing only when it sells the last one. */
create function app.relist_stock() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.relist(store_id, product_id, 'stock') from product_variants where id = new.variant_id;
  return null;
end $$;
create trigger relist after insert on inventory_tracking for each row
  when (new.stock > 0 or new.last_restocked is not null) execute function app.relist_stock();
create trigger relist_change after update on inventory_tracking for each row
  when ((new.stock > 0) is distinct from (old.stock > 0) or new.last_restocked is distinct from old.last_restocked)
  execute function app.relist_stock();

create function app.relist_store() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.relist((to_jsonb(new) ->> tg_argv[0])::uuid, null, coalesce(tg_argv[1], 'offer'));
  return null;
end $$;
create trigger relist after update of is_active, is_master_store, online_store_enabled, marketplace_status, listing_status, currency
  on stores for each row execute function app.relist_store('id');
create trigger relist_names after update of store_name on stores for each row
  when (new.store_name <> old.store_name) execute function app.relist_store('id', 'words');
create trigger relist after update of active on categories for each row
  when (new.active <> old.active) execute function app.relist_store('store_id');
create trigger relist_names after update of name on categories for each row
  when (new.name <> old.name) execute function app.relist_store('store_id', 'words');
create trigger relist after insert or update on store_currencies for each row
  when (new.currency_code = 'KES') execute function app.relist_store('store_id');

create function app.relist_reviewed() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.relist(store_id, id) from products
  where id = (case when tg_op = 'DELETE' then old else new end).product_id;
  return null;
end $$;
create trigger relist after insert or update or delete on merchant_listing_items for each row execute function app.relist_reviewed();

/** The first products of a store's Featured collections are featured. */
create function app.relist_picks() returns trigger language plpgsql security definer set search_path = public as $$
declare
  pick jsonb := to_jsonb(case when tg_op = 'DELETE' then old else new end);
  store uuid := pick ->> 'store_id';
begin
  perform app.relist(store, i.product_id)
  from product_collections c join product_collection_items i on i.collection_id = c.id and i.sort_order < 4
  where c.store_id = store and c.collection_type = 'featured_collections';
  perform app.relist(store, (pick ->> 'product_id')::uuid) where pick ? 'product_id';
  return null;
end $$;
create trigger relist_picks after update on product_collections for each row
  when ('featured_collections' in (old.collection_type, new.collection_type)) execute function app.relist_picks();
create trigger relist_picks after insert on product_collection_items for each row
  when (new.sort_order < 4) execute function app.relist_picks();
create trigger relist_picks_change after update on product_collection_items for each row
  when (least(new.sort_order, old.sort_order) < 4) execute function app.relist_picks();
create trigger relist_picks_removal after delete on product_collection_items for each row
  when (old.sort_order < 4) execute function app.relist_picks();

/** A rule changes the prices of what it applies to. */
create function app.relist_by(rule pricing_rules) returns void language sql security definer set search_path = public as $$
  select app.relist(rule.store_id, product)
  from unnest(case when rule.applies_to = 'product' then rule.target_ids else '{null}' end) product
  where rule.is_active
$$;
create function app.relist_ruled() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if tg_op <> 'INSERT' then perform app.relist_by(old); end if;
  if tg_op <> 'DELETE' then perform app.relist_by(new); end if;
  return null;
end $$;
create trigger relist after insert or update or delete on pricing_rules for each row execute function app.relist_ruled();
create function app.relist_conditional() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.relist_by(r) from pricing_rules r where r.id = (case when tg_op = 'DELETE' then old else new end).rule_id;
  return null;
end $$;
create trigger relist after insert or update or delete on pricing_rule_conditions for each row execute function app.relist_conditional();

/** Lists the stores anew whose rules have begun or ended by themselves. */
create function app.reprice_listings() returns void language plpgsql set search_path = public as $$
declare
  store uuid;
  rules uuid[];
begin
  for store in
    select distinct store_id from pricing_rules
    where is_active and deleted_at is null and (start_date is not null or end_date is not null or has_time_restrictions)
    order by 1
  loop
    rules := array(select id from unnest(app.shopper_rules(store, null, 'KES')));
    insert into app.listing_rules as l values (store, rules)
    on conflict (store_id) do update set rule_ids = excluded.rule_ids where l.rule_ids <> excluded.rule_ids;
    if found then perform app.list_later(store, false); end if;
  end loop;
end $$;
