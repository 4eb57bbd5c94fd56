-- The owner's copy of a store's data. See backend/server/export/README.md.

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
comment on column data_export_jobs.row_counts is '{Record<string, number>}';

-- == keys and policies ==

alter table data_export_jobs add foreign key (store_id) references stores (id) on delete cascade;

create index on data_export_jobs (store_id, created_at desc);
create unique index data_export_jobs_open_key on data_export_jobs (store_id) where status in ('pending', 'running');

-- A row's link gives access to the whole store, so no staff role can read it.
grant select on data_export_jobs to authenticated;
create policy "owner reads" on data_export_jobs for select to authenticated using (
  store_id = any ((select app.stores())::uuid[])
  and store_id in (select id from stores where owner_id = (select app.user_id())));

-- == procedures ==

/** Names of columns, and of keys inside JSON, that hold a credential or a reference to one. */
create function app.secret_name_pattern() returns text language sql immutable as $$
  select 'secret|password|passphrase|passkey|credential|vault_id|^(authorization|cookie|session_id)$'
    || '|(^|_)(token|hash|pin|otp)$|(api|private|license|access|auth|consumer|signing|encryption)_?key$'
$$;

/** The folder of a table in the archive: the first pattern that its name matches. */
create function app.export_area(table_name text) returns table (rank integer, area text) language sql immutable as $$
  select a.rank, a.area from (values
    (1, 'Store and settings', '^(stores$|store_(settings|currenc|logo|operating|closure)|currency_|custom_field|(tax|payment|printer)_settings|support_)'),
    (2, 'Staff and activity', '^(users$|user_|roles$|audit_)'),
    (3, 'Products and inventory', '^(product(?!_(reviews|events))|inventory_tracking|barcode_|(sub)?categories|specification_|stock_)'),
    (4, 'Sales and returns', '^(sale(s$|_)|return|refund|printed_|pending_c2b|payment_transaction)'),
    (5, 'Customers', '^(customer|credit_score|store_credit|marketplace_customer|wishlist|newsletter)'),
    (6, 'Marketing and pricing', '^(gift_card|promotion|campaign|ads?_|google_ads|meta_ads|pricing_|search_)'),
    (7, 'Online store', '^(online_|order_|ecommerce_|delivery_|shopping_|cart_|product_reviews|cms_)'),
    (8, 'Accounting and expenses', '^(account|unposted_|chart_of|journal_|ledger_|collection|invoice_|expense|recurring_)'),
    (9, 'Wholesale and marketplace', '^(b2b_|sourcing_|marketplace_)'),
    (10, 'Integrations', '^(webhook_|api_|integration_|avalara_|channel_|sales_channel|extension_|inventory_sync|merchant_(extension|ingestion)|store_(provider|payment))'),
    (11, 'Assistant and analytics', '^(ai_|assistant_|automation_|analytics_|media_gen|storefront_|product_events|store_(autonomy|workflow))'),
    (12, 'Notifications', 'notification'),
    (13, 'Other', '')
  ) a (rank, area, pattern) where table_name ~ a.pattern order by a.rank limit 1
$$;

/**
 * Every table that holds a store's data, with the condition on its row `t` for the store $1. It is read from the
 * database's catalogue, so a new table is exported without being listed.
 */
create function app.export_tables() returns table (rank integer, area text, name text, condition text)
language sql stable set search_path = public as $$
  with tables as (
    select c.oid, c.relname::text as name,
      exists (select from pg_attribute where attrelid = c.oid and attname = 'store_id') as has_store
    from pg_class c where c.relnamespace = 'public'::regnamespace and c.relkind = 'r'
      -- The records that the platform and agencies keep about a store, and the state of sessions and devices.
      and c.relname !~ '^(agenc|super_admin|system_|mv_connect|data_export|b2b_supplier|merchant_(presence|application|listing|template))|push_subscription'
  ), conditions as (
    select x.name, case
      when x.name = 'stores' then 't.id = $1'
      when x.name = 'users' then 't.id in (select user_id from user_stores where store_id = $1
        union select owner_id from stores where id = $1 union select id from users where store_id = $1)'
      when x.name = 'sourcing_quotes' then 't.rfq_id in (select id from sourcing_rfqs where buyer_store_id = $1)'
      when x.name = 'marketplace_disputes'
        then 't.sourcing_escrow_id in (select id from sourcing_escrows where buyer_store_id = $1)'
      when x.has_store then 't.store_id = $1'
      else (
        select string_agg(case when p.name = 'stores' then format('t.%I = $1', own.attname)
          else format('t.%I in (select %I from %I where store_id = $1)', own.attname, other.attname, p.name) end, ' or ')
        from pg_constraint k join tables p on p.oid = k.confrelid
        join pg_attribute own on own.attrelid = k.conrelid and own.attnum = k.conkey[1]
        join pg_attribute other on other.attrelid = k.confrelid and other.attnum = k.confkey[1]
        where k.conrelid = x.oid and k.contype = 'f' and cardinality(k.conkey) = 1
          and (p.name = 'stores' or p.has_store and own.attnotnull and p.name <> 'users')) end as condition
    from tables x
  )
  select a.rank, a.area, s.name, s.condition from conditions s, app.export_area(s.name) a
  where s.condition is not null order by a.rank, s.name
$$;

/** The areas of an export with their data sets. It is json, since jsonb would lose the order of the keys. */
create function gdpr_export_manifest() returns json language sql stable security definer set search_path = public as $$
  select json_object_agg(area, names order by rank)
  from (select rank, area, json_agg(name order by name) as names from app.export_tables() group by rank, area) areas
$$;
select app.callable('gdpr_export_manifest');
comment on function gdpr_export_manifest is '{Record<string, string[]> | null}';
