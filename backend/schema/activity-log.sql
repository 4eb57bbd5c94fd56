-- What people change in a store, as its activity log shows it.

create table audit_log (
  id uuid primary key default gen_random_uuid(),
  store_id uuid,
  environment text not null default 'production',
  occurred_at timestamptz not null default now(),
  actor_id uuid,
  actor_type text check (actor_type in ('user', 'ai', 'system', 'super_admin', 'legacy')),
  actor_email text,
  action text not null,
  summary text,
  entity_type text,
  entity_id text,
  entity_label text,
  changed jsonb,
  metadata jsonb default '{}',
  source text,
  ip_address text
);

-- == keys and policies ==

alter table audit_log add constraint audit_log_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table audit_log add constraint audit_log_actor_id_fkey foreign key (actor_id) references users (id);

create index on audit_log (store_id, occurred_at desc);
create index on audit_log (actor_id);
create index on audit_log (store_id, entity_type, entity_id);

select app.members('audit_log', '{view_activity_log,view_users}');

-- == procedures ==

create function log_audit_event(
  p_store_id uuid, p_action text, p_summary text default null, p_entity_type text default null, p_entity_id text default null,
  p_entity_label text default null, p_metadata jsonb default '{}', p_source text default null
) returns void language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  if pg_column_size(p_metadata) > 16000 then raise exception 'The details of this event are too long.' using errcode = '22001'; end if;
  insert into audit_log (store_id, actor_id, actor_type, actor_email, action, summary, entity_type, entity_id, entity_label, metadata, source)
  select p_store_id, w.id, w.type, w.email, left(p_action, 100), left(p_summary, 500), left(p_entity_type, 100), left(p_entity_id, 200),
    left(p_entity_label, 200), coalesce(p_metadata, '{}'), coalesce(left(p_source, 20), 'admin')
  from app.actor(p_store_id) w;
end $$;
select app.callable('log_audit_event');

/** Who acts in a store. Its people see the platform's operators as "Support", without their addresses. */
create function app.actor(store uuid) returns table (id uuid, type text, email text)
language sql stable security definer set search_path = public as $$
  select u.id, case when u.id is null then 'system' when is_support then 'super_admin' else 'user' end,
    case when is_support then 'Support' else u.email end
  from (select app.user_id() as id) me left join users u on u.id = me.id
  cross join lateral (select u.is_super_admin and not exists (
    select from app.workplaces(u.id) w where w.store_id = store) as is_support) standing
$$;

/** Adds an entry in the caller's name; none for the backend's own work. */
create function app.note_activity(
  store uuid, action text, entity text, entity_id text, label text, changes jsonb default null, summary text default null
) returns void language sql security definer set search_path = public as $$
  insert into audit_log (store_id, actor_id, actor_type, actor_email, action, entity_type, entity_id, entity_label, changed, summary, source)
  select store, w.id, w.type, w.email, entity || '.' || action, entity, entity_id, left(label, 200), changes, summary, 'admin'
  from app.actor(store) w
  -- Deleting a store deletes its log too.
  where w.id is not null and (store is null or exists (select from stores where id = store))
$$;

/** What people call the row that a foreign key points at; any other value as it is. */
create function app.named(source regclass, field text, value jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  target regclass := (select k.confrelid from pg_constraint k join pg_attribute a on a.attrelid = source and a.attnum = any (k.conkey)
    where k.conrelid = source and k.contype = 'f' and a.attname = field and field <> 'store_id' limit 1);
  found_one jsonb;
begin
  if target is null or coalesce(value, 'null') = 'null' then return value; end if;
  execute format('select to_jsonb(t) from %s t where id = %L limit 1', target, value #>> '{}') into found_one;
  return coalesce(case target when 'users'::regclass then found_one -> 'email' end,
    found_one -> 'account_name', found_one -> 'sku', found_one -> 'name', value);
end $$;

/** The fields that a change is told by: of an object only the keys that differ, of a secret column only its name. */
create function app.told_changes(source regclass, fields text[], before jsonb, after jsonb) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_object_agg(coalesce(part, regexp_replace(field, '_id$', '')),
    case when has_column_privilege('authenticated', source, field, 'select')
      then jsonb_build_object('from', app.brief(difference.was), 'to', app.brief(difference.now)) else '"changed"' end)
  from unnest(fields) field
  cross join lateral (
    select null as part, app.named(source, field, before -> field) as was, app.named(source, field, after -> field) as now
    where 'object' not in (coalesce(jsonb_typeof(before -> field), ''), coalesce(jsonb_typeof(after -> field), ''))
    union all
    select key, before -> field -> key, after -> field -> key
    from jsonb_object_keys(app.object_or_none(before -> field) || app.object_or_none(after -> field)) key
    where before -> field -> key is distinct from after -> field -> key
  ) difference
$$;

create function app.object_or_none(value jsonb) returns jsonb language sql immutable as $$
  select case jsonb_typeof(value) when 'object' then value else '{}' end
$$;

/** Logs a user's change to the activity log, as `app.audited` declares it for the table. */
create function app.audit() returns trigger language plpgsql security definer set search_path = public as $$
declare
  before jsonb := case when tg_op <> 'INSERT' then to_jsonb(old) end;
  after jsonb := case when tg_op <> 'DELETE' then to_jsonb(new) end;
  one jsonb := coalesce(after, before);
  store uuid := one ->> tg_argv[1];
  fields text[] := nullif(tg_argv[2], '');
  act text := lower(tg_op);
  differing text[];
begin
  if app.user_id() is null then return null; end if;
  if tg_op = 'UPDATE' then
    differing := array(select field from unnest(app.changes(before, after)) field where coalesce(field = any (fields),
      field not in ('updated_at', 'last_active', 'last_login_at', 'storage_bytes', 'permissions', 'setup_complete')));
    if differing = '{}' then return null; end if;
    if 'deleted_at' = any (differing) then act := case when after ->> 'deleted_at' is null then 'restored' else 'delete' end; end if;
  end if;
  perform app.note_activity(store, act, tg_table_name, coalesce(one ->> 'id', one ->> 'store_id'),
    app.named(tg_relid, tg_argv[0], one -> tg_argv[0]) #>> '{}',
    case when act = 'update' then app.told_changes(tg_relid, differing, before, after) end,
    app.money_text(store, (one ->> tg_argv[3])::numeric));
  return null;
end $$;

create function app.brief(value jsonb) returns jsonb language sql immutable as $$
  select case when length(value::text) > 300 then to_jsonb(left(value #>> '{}', 300) || '…') else value end
$$;

/**
 * Enters what users change in a table in the activity log. `fields` are the columns whose change matters (by default
 * all), `amount` the one that says how much money a row is about, and `only_when` the trigger's condition: what a sale
 * writes costs it nothing, and doesn't bury the rest.
 */
create function app.audited(target regclass, label_column text default null, store_column text default 'store_id',
  acts text default 'insert or update or delete', fields text[] default null, amount text default null, only_when text default 'true'
) returns void language plpgsql as $$
begin
  execute format('create trigger %I after %s on %s for each row when (%s) execute function app.audit(%L, %L, %L, %L)', 'audit ' || acts,
    replace(acts, 'update', 'update' || coalesce(' of ' || array_to_string(fields, ', '), '')), target, only_when,
    coalesce(label_column, ''), store_column, coalesce(fields::text, ''), coalesce(amount, ''));
end $$;

select app.audited('products', 'name');
select app.audited('product_variants', 'sku', acts := 'update');
select app.audited('stores', 'store_name', 'id', 'update');
select app.audited('users', 'email', acts := 'update or delete');
select app.audited('user_stores', 'user_id');
select app.audited('roles', 'label');
select app.audited('store_currencies', 'currency_code');
select app.audited('payment_settings');
select app.audited('tax_settings');
select app.audited('invoice_settings');
select app.audited('integration_settings');
select app.audited('api_keys', 'name');
select app.audited('merchant_extensions');
select app.audited('gift_cards', 'issued_to', acts := 'insert', amount := 'value');
select app.audited('gift_cards', 'issued_to', acts := 'update', only_when := 'new.redemption_count is not distinct from old.redemption_count');
select app.audited('invoice_payment_settings', 'method_name');
select app.audited('expenses', 'description', amount := 'amount',
  fields := '{date,category_id,description,amount,payment_method,status,deleted_at}');
-- A new store's accounts and categories are no one's change.
select app.audited('expense_categories', 'name', acts := 'insert', only_when := 'app.is_direct()');
select app.audited('expense_categories', 'name', acts := 'update', fields := '{name,budget,deleted_at}');
select app.audited('recurring_expense_templates', 'name', amount := 'amount',
  fields := '{name,amount,category_id,frequency,start_date,end_date,payment_method,approval_required,auto_approve_threshold,is_active}');
select app.audited('collections', 'reference_number', amount := 'balance',
  fields := '{customer_id,amount,amount_paid,status,issue_date,due_date,deleted_at}');
select app.audited('chart_of_accounts', 'account_name', acts := 'insert', only_when := 'app.is_direct()');
select app.audited('chart_of_accounts', 'account_name', acts := 'update or delete', fields := '{account_code,account_name,account_type_id,is_active,opening_balance}');
select app.audited('journal_entries', 'description', acts := 'insert', amount := 'total_debit',
  only_when := $$new.reference_type in ('MANUAL', 'ADJUSTMENT', 'CLOSING', 'CORRECTION')$$);
select app.audited('online_orders', 'order_number', acts := 'update', fields := '{payment_status,order_status}', amount := 'total_amount',
  only_when := $$(new.payment_status is distinct from old.payment_status
    or new.order_status = 'cancelled' and old.order_status is distinct from 'cancelled') and app.may(new.store_id)$$);
select app.audited('promotions', 'name', fields := '{name,type,value,min_purchase,status,start_date,end_date,deleted_at}');
select app.audited('campaigns', 'name',
  fields := '{name,status,start_date,end_date,budget,discount_type,discount_value,applies_to,deleted_at}');
select app.audited('pricing_rules', 'name',
  fields := '{name,rule_type,discount_value,is_active,applies_to,target_ids,start_date,end_date,deleted_at}');
select app.audited('product_collections', 'name', fields := '{name,is_active,deleted_at}');
select app.audited('customers', 'name', acts := 'update', fields := '{deleted_at}');
select app.audited('store_closure_exceptions', 'exception_date');
select app.audited('inventory_tracking', 'variant_id', acts := 'update', fields := '{stock,threshold}', only_when := 'app.is_direct()');

select app.audited('webhook_endpoints');

select app.audited('user_invitations', 'email');
