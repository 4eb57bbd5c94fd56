/** What Avalara quoted for a cart. A sale is charged automatic tax only where a quote backs it. */
create table app.tax_quotes (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  -- The request as it went to Avalara, from which the sale's document is made.
  document jsonb not null,
  digest text not null,
  item_codes text[] not null,
  subtotal numeric not null,
  tax_amount numeric not null,
  -- By item code: goods in one cart may have different rates. Null where the provider gives only the total.
  item_taxes jsonb,
  quoted_at timestamptz not null default now(),
  -- Set where the store's own tax provider quoted instead.
  extension_id uuid,
  unique (store_id, tax_amount, digest)
);

/** The document of a sale with automatic tax; its returns reuse the addresses and tax codes. */
create table app.tax_documents (
  sale_id uuid primary key,
  document jsonb not null
);

create table avalara_tax_code_map (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  category_name text,
  avatax_code text,
  constraint avalara_tax_code_map_store_id_category_name_key unique (store_id, category_name)
);

-- == keys and policies ==

alter table app.tax_quotes add foreign key (store_id) references stores (id) on delete cascade;
alter table app.tax_documents add foreign key (sale_id) references sales (id) on delete cascade;
alter table avalara_tax_code_map add constraint avalara_tax_code_map_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

select app.members('avalara_tax_code_map', '{}', '{manage_settings}');
create policy "platform defaults" on avalara_tax_code_map for select to authenticated using (store_id is null);

-- == procedures ==

/** The latest quote of the past day for these items and this subtotal that gives this tax on what the offers left to pay,
    if its provider is still in use. */
create function app.tax_quote_for(store uuid, products text[], amount numeric, net numeric, tax numeric) returns uuid
language sql stable set search_path = public as $$
  select q.id from app.tax_quotes q left join integration_settings s on s.store_id = q.store_id
  where q.store_id = store and round(q.tax_amount * net / nullif(amount, 0), 2) = tax and q.quoted_at > app.now() - interval '1 day'
    and case when q.extension_id is null then s.avalara_enabled
      else q.extension_id in (select id from app.selected_extension(store, 'TaxProvider')) end
    and q.item_codes @> products and q.item_codes <@ products and abs(q.subtotal - amount) <= 0.01 * cardinality(products)
  order by q.quoted_at desc limit 1
$$;

/** Records a sale that was charged a quoted tax with Avalara, after the commit. */
create function app.record_sale_tax(sale sales, totals jsonb) returns void language plpgsql set search_path = public as $$
begin
  insert into app.tax_documents (sale_id, document)
  select sale.id, q.document || jsonb_build_object('discount', (totals -> 'promotion_discount')::numeric
    + (totals -> 'campaign_discount')::numeric + (totals -> 'automation_discount')::numeric)
  from app.tax_quotes q where q.id = (totals ->> 'tax_quote_id')::uuid and q.extension_id is null;
  if found then
    perform app.enqueue('avalara.record-sale', jsonb_build_object('saleId', sale.id), store => sale.store_id);
  end if;
end $$;
