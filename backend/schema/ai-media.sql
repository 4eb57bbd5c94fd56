-- Reached only through the edge function `generate-media`.
create table media_generation_jobs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  created_by uuid,
  status text not null default 'running' check (status in ('running', 'ready', 'failed')),
  request jsonb not null,
  error text,
  result_assets jsonb not null default '[]',
  -- How far a video has come.
  usage_metadata jsonb not null default '{}',
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table media_generation_jobs add foreign key (store_id) references stores (id) on delete cascade;

create index on media_generation_jobs (store_id);

-- == procedures ==

/** Adds a file to the gallery of a product or variant, once. A picture leads if asked to, or if none does yet. */
create function app.add_generated_media(
  store uuid, product uuid, variant uuid, address text, file_key text, kind text, bytes bigint, leads boolean
) returns void language plpgsql set search_path = public as $$
declare
  picture text;
begin
  if variant is null then
    select image into picture from products where id = product and store_id = store and deleted_at is null for update;
  else
    select image, product_id into picture, product from product_variants
    where id = variant and store_id = store and deleted_at is null for update;
  end if;
  if not found then raise exception 'This product no longer exists.' using errcode = 'P0002'; end if;

  insert into product_media (store_id, product_id, variant_id, url, r2_key, media_type, file_size_bytes, position, is_primary)
  select store, product, variant, address, file_key, kind, bytes, coalesce(max(position) + 1, 0),
    kind = 'image' and (leads or coalesce(picture, '') = '' and bool_or(is_primary) is not true)
  from product_media
  where variant_id = variant or variant is null and variant_id is null and product_id = product
  having bool_or(r2_key = file_key) is not true;
end $$;
