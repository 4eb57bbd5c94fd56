create table printer_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  default_printer text,
  paper_size text,
  copies integer,
  print_logo boolean,
  print_qr_code boolean,
  print_barcode boolean,
  footer text,
  autoprint boolean,
  printer_address text,
  margin_top numeric,
  margin_bottom numeric,
  margin_left numeric,
  margin_right numeric,
  constraint printer_settings_store_id_key unique (store_id)
);

create table store_logo_variants (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  variant text not null check (variant in ('primary', 'light_bg', 'dark_bg', 'icon', 'wordmark', 'monochrome')),
  url text not null,
  r2_key text,
  usage_note text,
  updated_at timestamptz not null default now(),
  constraint store_logo_variants_store_id_variant_key unique (store_id, variant)
);

create table tax_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  default_country text,
  default_tax_rate numeric default 0,
  prices_include_tax boolean default false,
  tax_rounding_method text default 'round_total' check (tax_rounding_method in ('round_per_line', 'round_total')),
  auto_calculate_tax boolean default true,
  display_tax_breakdown boolean default true,
  require_tax_exemption_certificate boolean default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint tax_settings_store_id_key unique (store_id)
);

-- == keys and policies ==

alter table printer_settings add constraint printer_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table store_logo_variants add constraint store_logo_variants_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table tax_settings add constraint tax_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

select app.members('printer_settings');
select app.members('tax_settings', '{}', '{manage_settings}', rights := 'insert, update');

-- == procedures ==

/** What a store keeps of a price, as a share: all of it, unless its prices include tax. */
create function app.kept_share(store uuid) returns numeric language sql stable set search_path = public as $$
  select coalesce((select 100 / (100 + coalesce(default_tax_rate, 0)) from tax_settings
    where store_id = store and prices_include_tax and auto_calculate_tax is not false), 1)
$$;

/** The tax on an amount at a rate in per cent: what the amount includes, or what comes on top. `part_of` divides it. */
create function app.tax_of(amount numeric, rate numeric, is_included boolean, part_of numeric default 1) returns numeric
language sql immutable as $$
  -- Divided once and last, or exactly half a cent could come out just below it.
  select coalesce(round(amount * greatest(0, rate) / (part_of * (100 + case when is_included then greatest(0, rate) else 0 end)), 2), 0)
$$;

/** Updates the given columns of a store's row in a settings table, and returns the columns that clients may read. */
create function upsert_store_settings(p_table text, p_store_id uuid, p_settings jsonb) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  rights text[] := case p_table
    when 'payment_settings' then '{manage_settings,manage_payment_providers}'
    when 'integration_settings' then '{manage_settings,manage_integrations}'
    when 'printer_settings' then '{manage_settings}'
    when 'invoice_settings' then app.permissions_to('change_bank_details') end;
  settings jsonb := p_settings - '{id, store_id, created_at, updated_at}'::text[];
  column_names text[];
  saved_row jsonb;
begin
  if rights is null then
    raise exception 'Settings of "%" can not be saved here', p_table using errcode = '22023';
  end if;
  perform app.require(p_store_id, variadic rights);
  -- Only the backend knows whether a provider has accepted the store, and for which account.
  settings := settings - array(
    select key from jsonb_object_keys(settings) key where key ~ '^(klaviyo|quickbooks)_|_configured$');
  -- A secret's name contains its column and store; in another column it could be read back as a public key.
  if exists (select from jsonb_each_text(settings) setting where setting.key like '%\_vault\_id' and setting.value is not null
      and not exists (select from app.secrets s where s.id::text = setting.value
        and s.name = regexp_replace(setting.key, 'vault_id$', p_store_id::text))) then
    perform app.refuse('the settings name a credential that this store has not saved');
  end if;

  select array_agg(quote_ident(attname)) into column_names from pg_attribute
  where attrelid = p_table::regclass and attnum > 0 and not attisdropped and settings ? attname::text;

  execute format('insert into %I (store_id) values ($1) on conflict (store_id) do nothing', p_table) using p_store_id;
  execute format('update %1$I target set updated_at = now() %2$s from jsonb_populate_record(null::%1$I, $2) new where target.store_id = $1 returning to_jsonb(target)',
    p_table, (select string_agg(format(', %1$s = new.%1$s', column_name), '') from unnest(column_names) column_name))
  into saved_row using p_store_id, settings;

  return (select jsonb_object_agg(key, value) from jsonb_each(saved_row)
    where has_column_privilege('authenticated', p_table, key, 'select'));
end $$;
select app.callable('upsert_store_settings');
