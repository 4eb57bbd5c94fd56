create table api_keys (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production' check (environment in ('sandbox', 'production')),
  name text not null,
  key_hash text not null,
  store_id uuid,
  operator_user_id uuid,
  scope text not null,
  key_type text not null,
  scopes text[] not null,
  permissions text[] not null,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  last_used_at timestamptz,
  constraint api_keys_key_hash_key unique (key_hash)
);

create table avalara_tax_code_map (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  category_name text,
  avatax_code text,
  constraint avalara_tax_code_map_store_id_category_name_key unique (store_id, category_name)
);

create table custom_field_definitions (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  store_id uuid,
  entity_type text not null check (entity_type in ('products', 'product_variants', 'customers', 'customer_addresses', 'online_orders', 'online_order_items', 'suppliers', 'supplier_orders', 'expenses', 'returns', 'b2b_buyer_accounts', 'sales')),
  field_name text not null,
  field_label text not null,
  field_type text not null check (field_type in ('text', 'textarea', 'number', 'boolean', 'select', 'multiselect', 'date', 'json', 'dimensions', 'weight')),
  field_options jsonb not null default '[]',
  validation_rules jsonb,
  is_required boolean not null default false,
  display_order integer,
  field_group text,
  help_text text,
  placeholder_text text,
  default_value text,
  unit_type text,
  is_public boolean not null default false,
  is_active boolean default true,
  owner_scope text not null check (owner_scope in ('store', 'agency')),
  agency_id uuid,
  constraint custom_field_definitions_store_id_entity_type_field_name_key unique (store_id, entity_type, field_name)
);

create table custom_field_values (
  environment text not null default 'production',
  store_id uuid,
  entity_type text,
  entity_id uuid,
  field_name text,
  value text,
  value_json jsonb,
  primary key (store_id, entity_type, entity_id, field_name, environment)
);

create table data_export_jobs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  status text not null default 'pending' check (status in ('pending', 'running', 'complete', 'failed')),
  download_url text,
  row_counts jsonb,
  error text,
  expires_at timestamptz,
  created_at timestamptz not null default now()
);

create table integration_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  avalara_enabled boolean default false,
  email_provider text default 'smtp',
  email_host text,
  email_port integer,
  email_username text,
  email_password text,
  email_from_email text,
  email_from_name text,
  sms_provider text default 'africastalking',
  sms_api_key text,
  sms_username text,
  sms_sender_id text,
  backup_provider text default 'google',
  backup_frequency text default 'daily',
  backup_time text default '00:00',
  backup_enabled boolean default false,
  klaviyo_enabled boolean default false,
  klaviyo_auth_mode text check (klaviyo_auth_mode in ('oauth', 'api_key')),
  klaviyo_account_id text,
  klaviyo_default_list_id text,
  quickbooks_enabled boolean default false,
  quickbooks_realm_id text,
  quickbooks_connected_at timestamptz,
  quickbooks_last_sync_at timestamptz,
  notification_provider text,
  sms_enabled boolean default false,
  email_enabled boolean default false,
  twilio_account_sid_vault_id uuid,
  resend_api_key_vault_id uuid,
  twilio_from_number text,
  resend_from_email text,
  resend_from_name text,
  resend_reply_to text,
  avalara_environment text default 'production' check (avalara_environment in ('production', 'sandbox')),
  avalara_company_code text,
  avalara_default_tax_code text default 'P0000000',
  avalara_address_validation boolean default false,
  avalara_account_id_vault_id uuid,
  avalara_license_key_vault_id uuid,
  shippo_enabled boolean default false,
  shippo_test_mode boolean default true,
  shippo_default_carrier text,
  shippo_token_vault_id uuid,
  anthropic_byo_enabled boolean default false,
  anthropic_connected_at timestamptz,
  gemini_byo_enabled boolean default false,
  gemini_connected_at timestamptz,
  gemini_api_key_vault_id uuid,
  constraint integration_settings_store_id_key unique (store_id)
);

create table payment_settings (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  cash boolean default false,
  paystack boolean default false,
  mpesa boolean default false,
  stripe boolean default false,
  paypal boolean default false,
  bank_transfer boolean default false,
  mpesa_integration_mode text default 'manual' check (mpesa_integration_mode in ('merchant_api', 'manual')),
  mpesa_environment text default 'sandbox' check (mpesa_environment in ('sandbox', 'production')),
  mpesa_callback_url text,
  auto_reconciliation boolean default false,
  default_payment_method text default 'cash' check (default_payment_method in ('cash', 'stripe', 'paypal', 'paystack', 'mpesa')),
  minimum_amount numeric default 0,
  maximum_amount numeric,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  cash_instore boolean,
  paystack_instore boolean,
  stripe_instore boolean,
  paypal_instore boolean,
  mpesa_instore boolean,
  mpesa_c2b_enabled boolean,
  mpesa_c2b_instore boolean,
  stripe_environment text check (stripe_environment in ('test', 'live')),
  paystack_environment text check (paystack_environment in ('test', 'live')),
  paypal_environment text check (paypal_environment in ('sandbox', 'live')),
  mpesa_business_number text,
  mpesa_c2b_timeout_minutes integer default 10,
  stripe_secret_key_vault_id text,
  bank_transfer_instore boolean,
  stripe_default_currency text,
  paypal_default_currency text,
  mpesa_c2b_validation_enabled boolean,
  stripe_publishable_key_vault_id text,
  stripe_webhook_secret_vault_id text,
  paypal_client_id_vault_id text,
  paypal_secret_vault_id text,
  paystack_public_key_vault_id text,
  paystack_secret_key_vault_id text,
  mpesa_api_key_vault_id text,
  mpesa_api_secret_vault_id text,
  mpesa_passkey_vault_id text,
  constraint payment_settings_store_id_key unique (store_id)
);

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

create table webhook_deliveries (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  event_id uuid not null,
  endpoint_id uuid not null,
  attempt_number integer not null,
  status_code integer,
  response_body text,
  latency_ms integer,
  success boolean not null,
  attempted_at timestamptz not null default now()
);

create table webhook_endpoints (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  url text not null,
  events text[] not null,
  enabled boolean not null default true,
  metadata jsonb,
  last_success_at timestamptz,
  last_failure_at timestamptz,
  consecutive_failures integer not null default 0,
  disabled_reason text,
  disabled_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  deleted_at timestamptz,
  signing_secret text not null
);

create table webhook_events (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production',
  store_id uuid not null,
  type text not null,
  payload jsonb not null,
  created_at timestamptz not null default now()
);

-- == keys and row rules ==

alter table api_keys add constraint api_keys_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table api_keys add constraint api_keys_operator_user_id_fkey foreign key (operator_user_id) references users (id);
create index on api_keys (store_id);
alter table avalara_tax_code_map add constraint avalara_tax_code_map_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table custom_field_definitions add constraint custom_field_definitions_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table custom_field_definitions add constraint custom_field_definitions_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table data_export_jobs add constraint data_export_jobs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on data_export_jobs (store_id);
alter table integration_settings add constraint integration_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
-- The till reads how tax is worked out, the invitation form whether mail can be sent.
select app.members('integration_settings');
select app.hide('integration_settings', 'email_password', 'sms_api_key', 'twilio_account_sid_vault_id', 'resend_api_key_vault_id',
  'avalara_account_id_vault_id', 'avalara_license_key_vault_id', 'shippo_token_vault_id', 'gemini_api_key_vault_id');
alter table payment_settings add constraint payment_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
select app.members('payment_settings', '{}', '{manage_settings}', rights := 'insert');
select app.hide('payment_settings', 'stripe_publishable_key_vault_id', 'stripe_secret_key_vault_id', 'stripe_webhook_secret_vault_id',
  'paypal_client_id_vault_id', 'paypal_secret_vault_id', 'paystack_public_key_vault_id', 'paystack_secret_key_vault_id',
  'mpesa_api_key_vault_id', 'mpesa_api_secret_vault_id', 'mpesa_passkey_vault_id');
alter table printer_settings add constraint printer_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
select app.members('printer_settings');
alter table store_logo_variants add constraint store_logo_variants_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table tax_settings add constraint tax_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
select app.members('tax_settings', '{}', '{manage_settings}', rights := 'insert, update');
alter table webhook_deliveries add constraint webhook_deliveries_event_id_fkey foreign key (event_id) references webhook_events (id);
alter table webhook_deliveries add constraint webhook_deliveries_endpoint_id_fkey foreign key (endpoint_id) references webhook_endpoints (id);
alter table webhook_deliveries add constraint webhook_deliveries_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on webhook_deliveries (store_id);
alter table webhook_endpoints add constraint webhook_endpoints_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on webhook_endpoints (store_id);
alter table webhook_events add constraint webhook_events_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
create index on webhook_events (store_id);

-- == procedures ==

/** Writes the given columns of a store's one row in a settings table and answers the row as clients may see it. */
create function upsert_store_settings(p_table text, p_store_id uuid, p_settings jsonb) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  rights text[] := case p_table
    when 'payment_settings' then '{manage_settings,manage_payment_providers}'
    when 'integration_settings' then '{manage_settings,manage_integrations}'
    when 'printer_settings' then '{manage_settings}'
    when 'invoice_settings' then '{manage_settings,view_collections}' end;
  settings jsonb := p_settings - '{id, store_id, created_at, updated_at}'::text[];
  given text[];
  stored jsonb;
begin
  if rights is null then
    raise exception 'Settings of "%" can not be saved here', p_table using errcode = '22023';
  end if;
  perform app.require(p_store_id, variadic rights);
  -- A secret's name holds the id of the store that it was kept for.
  if exists (select from jsonb_each_text(settings) given where given.key like '%\_vault\_id' and given.value is not null
      and not exists (select from app.secrets s where s.id::text = given.value and strpos(s.name, p_store_id::text) > 0)) then
    perform app.refuse('the settings name a credential that this store has not saved');
  end if;

  select array_agg(quote_ident(attname)) into given from pg_attribute
  where attrelid = p_table::regclass and attnum > 0 and not attisdropped and settings ? attname::text;

  execute format('insert into %I (store_id) values ($1) on conflict (store_id) do nothing', p_table) using p_store_id;
  execute format('update %1$I kept set updated_at = now() %2$s from jsonb_populate_record(null::%1$I, $2) new where kept.store_id = $1 returning to_jsonb(kept)',
    p_table, (select string_agg(format(', %1$s = new.%1$s', one), '') from unnest(given) one))
  into stored using p_store_id, settings;

  return (select jsonb_object_agg(key, value) from jsonb_each(stored)
    where has_column_privilege('authenticated', p_table, key, 'select'));
end $$;
select app.callable('upsert_store_settings');
