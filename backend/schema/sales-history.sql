-- The sales history: past sales, sold items and sellers.

-- == keys and policies ==

create index on sale_items (store_id, created_at);

-- == procedures ==

create function app.parse_list(text) returns jsonb language plpgsql immutable as $$
begin
  return case when jsonb_typeof($1::jsonb) = 'array' then $1::jsonb else '[]' end;
exception when invalid_text_representation then
  return '[]';
end $$;

/** A list column of a sale; older sales store theirs as JSON text. */
create function app.read_list(list_value jsonb) returns jsonb language sql immutable as $$
  select case jsonb_typeof(list_value) when 'array' then list_value when 'string' then app.parse_list(list_value #>> '{}') else '[]' end
$$;

/**
 * A name as most people type it: "joao" for João and "nganga" for Ng'ang'a. Most names have nothing to replace, and a store has thousands. Putting many
 * accents on one letter in order takes the square of their number and can't be stopped, so a long text goes piece by piece.
 */
create function app.typed_name(name text) returns text language sql immutable as $$
  select case when octet_length(name) = length(name) then replace(lower(name collate "und-x-icu"), '''', '') when length(name) > 200 then app.typed_text(name)
    -- Japanese names may have letters of half or full width.
    when name ~ '[\uff01-\uffee]' then app.typed_name(normalize(name, NFKC))
    else replace(lower(translate(
      normalize(regexp_replace(normalize(name, NFD), '[\u0300-\u036f\u064b-\u065f\u0670]', '', 'g'), NFC),
      'øłđıØŁĐةى٠١٢٣٤٥٦٧٨٩　“”″''’ـ', 'oldioldهي0123456789 """')
      collate "und-x-icu"), 'ς', 'σ') end
$$;

create function app.typed_text(value text) returns text language sql immutable as $$
  select string_agg(app.typed_name(piece[1]), '' order by place)
  from regexp_matches(value, '.{1,200}', 'g') with ordinality pieces (piece, place)
$$;

/** Whether a text matches a pattern as most people type it. Past its beginning it is compared as written, which costs less. */
create function app.like_typed(value text, pattern text) returns boolean language sql immutable as $$
  select value ilike pattern or app.typed_name(left(value, 1000)) ilike app.typed_name(pattern)
$$;

/** Who has bought from a store and has this in their name, among all stores' customers. */
create function app.buyers_named(store uuid, name_part text) returns setof uuid language sql stable set search_path = public as $$
  select id from customers
  where id in (select customer_id from sales where store_id = store) and deleted_at is null
    and strpos(app.typed_name(name), app.typed_name(name_part)) > 0
$$;

/**
 * The sales of a store that match a filter, all of whose fields are optional. Without a SET clause the planner can inline
 * it, so it reads only what the surrounding query needs.
 */
create function app.filter_sales(store uuid, filter jsonb) returns setof sales language sql stable as $$
  select s.*
  from public.sales s
  cross join lateral (
    select jsonb_array_length(app.read_list(s.applied_promotions)) as promotions, jsonb_array_length(app.read_list(s.applied_campaigns)) as campaigns,
      jsonb_array_length(app.read_list(s.used_gift_cards)) as cards, jsonb_array_length(app.read_list(s.applied_automation_rules)) as rewards
  ) n
  -- Subqueries, so that each part of the filter is evaluated once and a page can stop early in the index scan.
  where s.store_id = store
    and s.created_at between (select coalesce((filter ->> 'from')::timestamptz, '-infinity')) and (select coalesce((filter ->> 'until')::timestamptz, 'infinity'))
    and ((select filter ->> 'user_id' is null) or s.created_by = (select (filter ->> 'user_id')::uuid))
    and ((select filter ->> 'clock_start' is null) or date_trunc('minute', s.created_at at time zone (select app.zone_name(filter ->> 'time_zone')))::time
      between (select (filter ->> 'clock_start')::time) and (select (filter ->> 'clock_end')::time))
    and case (select filter ->> 'marketing')
      when 'all' then n.promotions + n.campaigns + n.cards + n.rewards > 0 when 'multiple' then n.promotions + n.campaigns + n.cards + n.rewards > 1
      when 'promotions' then n.promotions > 0 when 'campaigns' then n.campaigns > 0 when 'giftcards' then n.cards > 0
      when 'automation' then n.rewards > 0 else true end
    and ((select filter ->> 'search' is null)
      or strpos(s.id::text, (select lower(filter ->> 'search'))) > 0
      or strpos(lower(s.processed_by_name), (select lower(filter ->> 'search'))) > 0
      or strpos(lower(s.payment_reference), (select lower(filter ->> 'search'))) > 0
      or s.id in (select app.sales_paid_as(store, lower(filter ->> 'search')))
      or s.customer_id is null and (select strpos('walk-in', lower(filter ->> 'search')) > 0)
      or s.customer_id in (select app.buyers_named(store, lower(filter ->> 'search')))
      or strpos(s.customer_id::text, (select lower(filter ->> 'search'))) > 0
        and not exists (select from public.customers c where c.id = s.customer_id and c.deleted_at is null))
$$;

/** One page of the sales that match a filter, newest first. */
create function find_sales(p_store_id uuid, p_filter jsonb, p_offset integer default 0, p_limit integer default 25) returns table (
  id uuid, created_at timestamptz, customer_id uuid, customer_name text, total numeric, subtotal_before_tax numeric,
  change numeric, tax_amount numeric, tax numeric, payment_method text, payment_provider text, payments jsonb, created_by uuid, processed_by_name text, user_store_role text, discount_breakdown jsonb,
  applied_promotions jsonb, applied_campaigns jsonb, used_gift_cards jsonb, applied_automation_rules jsonb
) language sql stable set search_path = public as $$
  select s.id, s.created_at, s.customer_id, c.name, s.total, s.subtotal_before_tax, s.change, s.tax_amount, s.tax, s.payment_method,
    s.payment_provider,
    coalesce(app.payments_of(s.id), case when s.payment_reference <> '' then jsonb_build_array(jsonb_build_object('reference', s.payment_reference, 'picked_by', null)) else '[]' end),
    s.created_by, s.processed_by_name, s.user_store_role,
    -- What an exchange carries over from the purchase, and what an invoice took off, is one sum.
    coalesce(s.discount_breakdown, case when s.discount_total > 0 then
      jsonb_build_object('promotions_total', s.discount_total, 'total_discounts', s.discount_total) end),
    app.read_list(s.applied_promotions), app.read_list(s.applied_campaigns), app.read_list(s.used_gift_cards), app.read_list(s.applied_automation_rules)
  from (select * from app.filter_sales(p_store_id, p_filter) f order by f.created_at desc, f.id offset p_offset limit p_limit) s
  left join customers c on c.id = s.customer_id and c.deleted_at is null
  order by s.created_at desc, s.id
$$;
select app.callable('find_sales');
comment on function find_sales is '{{
  id: string; created_at: string; customer_id: string | null; customer_name: string | null; total: number; subtotal_before_tax: number | null
  change: number | null; tax_amount: number | null; tax: number | null; payment_method: string; payment_provider: string | null
  payments: { reference: string; picked_by: string | null }[]; created_by: string | null
  processed_by_name: string | null; user_store_role: string | null; discount_breakdown: {
    subtotal?: number; promotions_total?: number; campaigns_total?: number; automation_total?: number; gift_cards_total?: number; total_discounts?: number
  } | null
  applied_promotions: { id: string; name?: string; type?: string }[]; applied_campaigns: { id: string; name?: string; type?: string }[]
  used_gift_cards: { id: string; code?: string; amount_used?: number }[]; applied_automation_rules: { id: string; name?: string }[]
}[]}';

create function count_sales(p_store_id uuid, p_filter jsonb) returns integer language sql stable set search_path = public as $$
  select count(*)::integer from app.filter_sales(p_store_id, p_filter)
$$;
select app.callable('count_sales');

/** Sales by person, the highest first. The name and role are those of their newest sale. */
create function sales_by_user(p_store_id uuid, p_filter jsonb) returns table (user_id uuid, name text, role text, transactions integer, total_sales numeric)
language sql stable set search_path = public as $$
  select (array_agg(created_by order by created_at desc))[1], (array_agg(processed_by_name order by created_at desc))[1],
    (array_agg(user_store_role order by created_at desc))[1], count(*)::integer, sum(total)
  from app.filter_sales(p_store_id, p_filter) where payment_method <> 'exchange'
  group by coalesce(created_by::text, nullif(processed_by_name, ''), 'System')
  order by sum(total) desc, max(created_at) desc
$$;
select app.callable('sales_by_user');
comment on function sales_by_user is '{{ user_id: string | null; name: string | null; role: string | null; transactions: number; total_sales: number }[]}';

/** The discounts on the sales that match a filter, by kind of offer. */
create function sum_sales_offers(p_store_id uuid, p_filter jsonb) returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object('transactions', count(*),
    'promotions', coalesce(sum((discount_breakdown ->> 'promotions_total')::numeric), 0),
    'campaigns', coalesce(sum((discount_breakdown ->> 'campaigns_total')::numeric), 0),
    'gift_cards', coalesce(sum((discount_breakdown ->> 'gift_cards_total')::numeric), 0),
    'automation', coalesce(sum((discount_breakdown ->> 'automation_total')::numeric), 0))
  from app.filter_sales(p_store_id, p_filter)
$$;
select app.callable('sum_sales_offers');
comment on function sum_sales_offers is '{{ transactions: number; promotions: number; campaigns: number; gift_cards: number; automation: number }}';

/** Everyone who has made a sale here, with the name and role of their first one. */
create function list_sellers(p_store_id uuid) returns table (user_id uuid, name text, role text)
language sql stable set search_path = public as $$
  select distinct on (created_by) created_by, processed_by_name, user_store_role from sales
  where store_id = p_store_id and created_by is not null and processed_by_name <> ''
  order by created_by, created_at
$$;
select app.callable('list_sellers');
comment on function list_sellers is '{{ user_id: string; name: string; role: string | null }[]}';

/**
 * Quantity and revenue of each variant, also of deleted ones, and of each text that an invoice bills without a product. Before
 * discounts on whole sales. Replacements in exchanges are no second sale.
 */
create function sum_sold_items(p_store_id uuid, p_from timestamptz default null, p_until timestamptz default null) returns table (
  variant_id uuid, name text, sku text, category_name text, quantity numeric, revenue numeric, lines integer
) language sql stable set search_path = public as $$
  select variant_sales.variant,
    coalesce(app.variant_label(p.name, case when p.has_variants then v.name end), variant_sales.own_text) as name, v.sku,
    c.name as category_name, variant_sales.quantity, variant_sales.revenue, variant_sales.lines
  from (
    select i.inventory_id as variant, case when i.inventory_id is null then nullif(i.items ->> 'name', '') end as own_text,
      sum(i.quantity) as quantity, sum(i.subtotal) as revenue, count(*)::integer as lines
    from sale_items i
    where i.store_id = p_store_id and i.created_at >= coalesce(p_from, '-infinity') and i.created_at <= coalesce(p_until, 'infinity')
      and i.sale_id not in (select id from sales where store_id = p_store_id and payment_method = 'exchange')
    group by 1, 2
  ) variant_sales
  left join product_variants v on v.store_id = p_store_id and v.id = variant_sales.variant
  left join products p on p.store_id = p_store_id and p.id = v.product_id
  left join categories c on c.store_id = p_store_id and c.id = p.category_id
  order by 2, 3
$$;
select app.callable('sum_sold_items');
comment on function sum_sold_items is '{{ variant_id: string | null; name: string | null; sku: string | null; category_name: string | null; quantity: number; revenue: number; lines: number }[]}';
