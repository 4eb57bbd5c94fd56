/** OAuth flows that have been started and not yet completed. */
create table app.oauth_states (
  nonce uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  provider text not null,
  user_id uuid not null,
  redirect_uri text not null,
  expires_at timestamptz not null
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
  -- The references are hidden from clients, which learn only whether there is one.
  twilio_configured boolean generated always as (twilio_account_sid_vault_id is not null) stored,
  resend_configured boolean generated always as (resend_api_key_vault_id is not null) stored,
  avalara_configured boolean generated always as (avalara_license_key_vault_id is not null) stored,
  gemini_configured boolean generated always as (gemini_api_key_vault_id is not null) stored,
  shippo_configured boolean generated always as (shippo_token_vault_id is not null) stored,
  constraint integration_settings_store_id_key unique (store_id)
);

-- == keys and policies ==

alter table app.oauth_states add foreign key (store_id) references stores (id) on delete cascade;
alter table integration_settings add constraint integration_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on integration_settings (store_id) where klaviyo_enabled;

-- The till reads how tax is worked out, the invitation form whether mail can be sent.
select app.members('integration_settings');
select app.hide('integration_settings', 'email_password', 'sms_api_key', 'twilio_account_sid_vault_id', 'resend_api_key_vault_id',
  'avalara_account_id_vault_id', 'avalara_license_key_vault_id', 'shippo_token_vault_id', 'gemini_api_key_vault_id');

-- == procedures ==
