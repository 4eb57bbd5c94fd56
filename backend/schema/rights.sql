-- What each action takes, in one list. Policies and procedures read it here; `npm run types` gives it to the client,
-- whose pages and buttons ask `usePermissions().mayDo`.

create table app.actions (
  name text primary key,
  -- One of them is enough.
  permissions text[] not null,
  -- The permission of the action's page, where it is needed besides.
  page text
);

insert into app.actions (name, permissions, page) values
  -- money
  ('see_costs', '{manage_inventory,view_reports,view_accounting}', null),
  ('see_balances', '{view_accounting}', null),
  ('issue_gift_cards', '{manage_gift_cards}', null),
  ('change_bank_details', '{manage_settings}', null),
  ('change_receivables', '{view_accounting,manage_expenses}', 'view_collections'),
  ('change_expenses', '{manage_expenses}', 'view_expenses'),
  ('change_pricing_rules', '{manage_pricing_rules}', null),
  ('settle_payments', '{manage_sales}', 'view_sales'),
  -- notes that a customer has been paid back
  ('send_refunds', '{view_returns,manage_ecommerce,manage_sales}', null),
  ('change_currencies', '{manage_settings,manage_pricing_rules}', null),
  -- customers
  -- wherever a page names them
  ('see_customers', '{view_customers,manage_customers,create_sales,view_sales,view_returns,view_ecommerce,view_collections,
    view_gift_cards,view_campaigns,view_reports,view_dashboard,view_accounting,view_b2b,manage_discovery}', null),
  ('add_customers', '{manage_customers,create_sales}', null),
  ('change_customers', '{manage_customers}', null),
  ('change_campaigns', '{manage_campaigns}', null),
  ('change_return_window', '{manage_returns,manage_settings}', null),
  ('answer_customers', '{manage_ecommerce,manage_sales,manage_customers}', 'view_ecommerce'),
  -- the online store
  ('handle_orders', '{manage_ecommerce,manage_sales}', 'view_ecommerce'),
  ('run_online_store', '{manage_ecommerce,manage_sales}', 'view_ecommerce'),
  -- what is sold, and how it is shown
  ('change_products', '{manage_inventory}', null),
  -- online, its price there, and its texts
  ('publish_products', '{manage_inventory,manage_ecommerce}', null),
  -- for review by the marketplace
  ('submit_listing', '{manage_settings,manage_inventory,manage_ecommerce}', null),
  ('change_product_collections', '{manage_ecommerce,manage_sales,manage_collections}', 'view_ecommerce'),
  ('change_search_rules', '{manage_discovery}', null),
  ('change_content', '{manage_cms}', null),
  -- integrations
  ('see_agency_apps', '{view_integrations,manage_integrations,manage_settings}', null);

/** For the policies of a table that belongs to the action. */
create function app.permissions_to(action text) returns text[]
language plpgsql stable security definer set search_path = public as $$
declare
  found_ones text[] := (select permissions from app.actions where name = action);
begin
  if found_ones is null then raise exception 'no action %', action; end if;
  return found_ones;
end $$;

/** Whether the caller may do this in the store. */
create function app.may_do(store uuid, action text) returns boolean
language sql stable security definer set search_path = public as $$
  select app.may(store, variadic app.permissions_to(action))
    and coalesce((select app.may(store, page) from app.actions where name = action and page is not null), true)
$$;

/** Ends a procedure unless the caller may do this in the store. */
create function app.require_to(store uuid, action text) returns void
language plpgsql stable set search_path = public as $$
begin
  perform app.require(store);
  if not app.may_do(store, action) then
    perform app.refuse('Your role does not allow this action. Ask an owner or administrator for access.');
  end if;
end $$;

/**
 * Hides amounts from clients that may not do the action: they read the columns as null, and JSON without the key
 * `cost_price`. The REST endpoint reads the view in the table's place.
 */
create function app.veil(target regclass, action text, variadic hidden text[]) returns void
language plpgsql set search_path = public as $$
declare
  name text := (select relname from pg_class where oid = target);
  condition text := format('t.store_id = any ((select app.stores(%L))::uuid[])', app.permissions_to(action));
  columns text;
begin
  select string_agg(case
    when attname <> all (hidden) then format('t.%I', attname)
    when atttypid = 'jsonb'::regtype then format('case when not %2$s and jsonb_typeof(t.%1$I) = ''object''
      then t.%1$I - ''cost_price'' else t.%1$I end as %1$I', attname, condition)
    else format('case when %2$s then t.%1$I end as %1$I', attname, condition) end, ', ' order by attnum)
  into columns from pg_attribute where attrelid = target and attnum > 0 and not attisdropped;
  execute format('create view seen.%I with (security_invoker = true) as select %s from %s t', name, columns, target);
  execute format('grant select on seen.%I to authenticated, service_role', name);
end $$;

-- == keys and policies ==

-- == procedures ==

select app.veil('product_variants', 'see_costs', 'cost_price');
select app.veil('inventory_view', 'see_costs', 'cost_price');
select app.veil('sales', 'see_costs', 'total_cogs');
select app.veil('sale_items', 'see_costs', 'items');
-- Every member finds the entry of a sale's goods, whose total is their cost.
select app.veil('journal_entries', 'see_costs', 'total_debit', 'total_credit');
select app.veil('collection_items', 'see_costs', 'cost_price');
-- Every member finds the accounts that entries go to, but not what is on them.
select app.veil('chart_of_accounts', 'see_balances', 'balance', 'opening_balance');
