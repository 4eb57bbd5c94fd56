-- What every new store starts with, and the procedures that give it. Running them again adds only what is missing.

create table app.standard_roles (
  name text primary key,
  label text not null,
  hierarchy_level integer not null,
  can_manage_subordinates boolean not null,
  description text not null,
  permissions text[] not null
);

create table app.standard_account_types (
  id text primary key,
  name text not null,
  category text not null,
  normal_balance text not null,
  description text not null
);

create table app.standard_accounts (
  account_code text primary key,
  account_name text not null,
  account_type_id text not null references app.standard_account_types,
  is_system_account boolean not null,
  description text not null
);

create table app.standard_expense_categories (
  sort_order integer generated always as identity,
  category_name text primary key,
  account_code text not null references app.standard_accounts,
  is_essential boolean not null,
  description text not null
);

insert into app.standard_account_types (id, name, category, normal_balance, description) values
  ('CASH_BANK', 'Cash & Bank', 'ASSET', 'DEBIT', 'Cash on hand and bank accounts'),
  ('ACCOUNTS_RECEIVABLE', 'Accounts Receivable', 'ASSET', 'DEBIT', 'Customer receivables'),
  ('INVENTORY', 'Inventory', 'ASSET', 'DEBIT', 'Inventory assets'),
  ('CURRENT_ASSETS', 'Current Assets', 'ASSET', 'DEBIT', 'Other current assets such as returns and prepaid expenses'),
  ('FIXED_ASSETS', 'Fixed Assets', 'ASSET', 'DEBIT', 'Long-term fixed assets like equipment and furniture'),
  ('ACCOUNTS_PAYABLE', 'Accounts Payable', 'LIABILITY', 'CREDIT', 'Supplier payables'),
  ('CURRENT_LIABILITIES', 'Current Liabilities', 'LIABILITY', 'CREDIT', 'Current liabilities such as tax payable and accrued expenses'),
  ('LONG_TERM_LIABILITIES', 'Long-term Liabilities', 'LIABILITY', 'CREDIT', 'Long-term debt and other non-current liabilities'),
  ('EQUITY', 'Equity', 'EQUITY', 'CREDIT', 'Owner equity accounts'),
  ('RETAINED_EARNINGS', 'Retained Earnings', 'EQUITY', 'CREDIT', 'Accumulated profits retained in the business'),
  ('SALES_REVENUE', 'Sales Revenue', 'REVENUE', 'CREDIT', 'Revenue from product sales'),
  ('SERVICE_REVENUE', 'Service Revenue', 'REVENUE', 'CREDIT', 'Revenue from services'),
  ('OTHER_REVENUE', 'Other Revenue', 'REVENUE', 'CREDIT', 'Other income sources'),
  ('CONTRA_REVENUE', 'Contra Revenue', 'REVENUE', 'DEBIT', 'Accounts that reduce revenue such as discounts and returns'),
  ('COST_OF_GOODS_SOLD', 'Cost of Goods Sold', 'EXPENSE', 'DEBIT', 'Direct cost of products sold'),
  ('OPERATING_EXPENSES', 'Operating Expenses', 'EXPENSE', 'DEBIT', 'Operating expenses such as rent, utilities and wages'),
  ('ADMINISTRATIVE_EXPENSES', 'Administrative Expenses', 'EXPENSE', 'DEBIT', 'Administrative expenses such as office supplies and professional services');

insert into app.standard_accounts (account_code, account_name, account_type_id, is_system_account, description) values
  ('1001', 'Cash on Hand', 'CASH_BANK', true, 'Cash in tills and safes'),
  ('1002', 'Bank Account - Operating', 'CASH_BANK', true, 'Main bank account for day-to-day business'),
  ('1003', 'Bank Account - Savings', 'CASH_BANK', false, 'Bank savings and reserves'),
  ('1101', 'Accounts Receivable', 'ACCOUNTS_RECEIVABLE', true, 'Money owed by customers'),
  ('1105', 'Marketplace Receivable', 'CURRENT_ASSETS', true, 'Net marketplace proceeds earned but not yet paid out'),
  ('1201', 'Inventory - Finished Goods', 'INVENTORY', true, 'Goods held for sale'),
  ('1250', 'Returned Inventory - Pending Inspection', 'CURRENT_ASSETS', true, 'Returned merchandise awaiting inspection and restocking decision'),
  ('1301', 'Equipment', 'FIXED_ASSETS', false, 'POS systems, computers, etc.'),
  ('1302', 'Furniture & Fixtures', 'FIXED_ASSETS', false, 'Shelves, counters and other furnishings'),
  ('1401', 'Prepaid Expenses', 'CURRENT_ASSETS', true, 'Expenses paid in advance'),
  ('2001', 'Accounts Payable', 'ACCOUNTS_PAYABLE', true, 'Money owed to suppliers'),
  ('2003', 'Gift Card Liability', 'CURRENT_LIABILITIES', true, 'Unredeemed value of issued gift cards'),
  ('2101', 'Sales Tax Payable', 'CURRENT_LIABILITIES', true, 'Sales tax collected and not yet paid over'),
  ('2102', 'Accrued Expenses', 'CURRENT_LIABILITIES', false, 'Expenses incurred and not yet paid'),
  ('2201', 'Long-term Debt', 'LONG_TERM_LIABILITIES', false, 'Loans due in more than a year'),
  ('2300', 'Customer Store Credits', 'CURRENT_LIABILITIES', true, 'Store credit that customers can still spend'),
  ('3001', 'Owners Capital', 'EQUITY', true, 'Money and goods put in by the owners'),
  ('3002', 'Retained Earnings', 'RETAINED_EARNINGS', true, 'Profits kept in the business'),
  ('4001', 'Sales Revenue', 'SALES_REVENUE', true, 'Revenue from selling products'),
  ('4002', 'Service Revenue', 'SERVICE_REVENUE', true, 'Revenue from services and non-product invoice line items (delivery, fees)'),
  ('4003', 'Discount Given', 'CONTRA_REVENUE', true, 'Discounts provided to customers - reduces revenue (contra-revenue account)'),
  ('4004', 'Returns & Refunds', 'CONTRA_REVENUE', true, 'Customer returns and refunds - reduces revenue (contra-revenue account)'),
  ('4005', 'Gift Card Breakage Income', 'SALES_REVENUE', true, 'Income from unredeemed/expired gift cards'),
  ('5001', 'Cost of Goods Sold', 'COST_OF_GOODS_SOLD', true, 'Cost of the products sold'),
  ('5002', 'Inventory Adjustments', 'COST_OF_GOODS_SOLD', true, 'Goods that counts find missing, damaged or found again'),
  ('5201', 'Bad Debt Expense', 'OPERATING_EXPENSES', true, 'Receivables written off as uncollectible'),
  ('6001', 'Rent Expense', 'OPERATING_EXPENSES', false, 'Rent and leases of premises'),
  ('6002', 'Utilities Expense', 'OPERATING_EXPENSES', false, 'Electricity, water, internet and phone'),
  ('6003', 'Employee Wages', 'OPERATING_EXPENSES', false, 'Wages, salaries and benefits'),
  ('6004', 'Marketing Expense', 'OPERATING_EXPENSES', true, 'Advertising, promotions and campaigns'),
  ('6005', 'Office Supplies', 'ADMINISTRATIVE_EXPENSES', false, 'Stationery and office materials'),
  ('6006', 'Professional Services', 'ADMINISTRATIVE_EXPENSES', false, 'Accounting, legal and consulting fees'),
  ('6007', 'Insurance Expense', 'OPERATING_EXPENSES', false, 'Insurance premiums'),
  ('6008', 'Depreciation Expense', 'OPERATING_EXPENSES', false, 'Wear of equipment and furniture'),
  ('6009', 'Bank Charges', 'OPERATING_EXPENSES', false, 'Bank fees and payment processing charges'),
  ('6010', 'Miscellaneous Expense', 'OPERATING_EXPENSES', true, 'Expenses that fit no other account'),
  ('6011', 'Travel & Transportation Expense', 'OPERATING_EXPENSES', false, 'Travel, transport and accommodation'),
  ('6012', 'Equipment Maintenance Expense', 'OPERATING_EXPENSES', false, 'Repairs and maintenance'),
  ('6013', 'Contract Labor', 'OPERATING_EXPENSES', false, 'Contractors, freelancers, and casual workers'),
  ('6014', 'Equipment Expense', 'OPERATING_EXPENSES', false, 'Small equipment, technology and tools'),
  ('6015', 'Storage & Handling Expense', 'OPERATING_EXPENSES', false, 'Warehousing, storage and handling'),
  ('6016', 'Merchandising Expense', 'OPERATING_EXPENSES', false, 'Displays, signage and branding'),
  ('6017', 'Marketplace Commission', 'OPERATING_EXPENSES', true, 'Commission retained by the marketplace operator on each order');

insert into app.standard_roles (name, label, hierarchy_level, can_manage_subordinates, description, permissions) values
  ('owner', 'Store Owner', 5, true, 'Full ownership access with all permissions', '{all}'),
  ('admin', 'Administrator', 4, true, 'Run the whole store, its staff and its settings; only the CMS is left out', '{
    view_dashboard, view_sales, create_sales, manage_sales, view_inventory, manage_inventory, view_returns,
    manage_returns, view_customers, manage_customers, view_reports, view_expenses, manage_expenses,
    view_accounting, view_campaigns, manage_campaigns, view_gift_cards, manage_gift_cards, view_collections,
    manage_collections, view_ecommerce, manage_ecommerce, view_users, manage_users, manage_roles, view_settings,
    manage_settings, view_activity_log, view_integrations, manage_integrations, manage_api_keys,
    manage_payment_providers, view_b2b, manage_b2b, view_sourcing, manage_sourcing, view_advertising,
    manage_advertising, view_analytics, manage_discovery, view_pricing_rules, manage_pricing_rules}'),
  ('manager', 'Store Manager', 3, true, 'Run the day: sales, stock, returns, customers, expenses and purchasing', '{
    view_dashboard, view_sales, create_sales, manage_sales, view_inventory, manage_inventory, view_returns,
    manage_returns, view_customers, manage_customers, view_reports, view_expenses, manage_expenses,
    view_campaigns, view_gift_cards, manage_gift_cards, view_collections, view_ecommerce, view_users,
    view_settings, view_b2b, manage_b2b, view_sourcing, manage_sourcing, view_analytics, view_pricing_rules,
    view_advertising}'),
  ('developer', 'Developer', 3, false, 'Build and maintain integrations: API keys, webhooks, extensions, catalog sync and payment providers', '{
    view_integrations, manage_integrations, manage_api_keys, manage_payment_providers, view_settings,
    view_inventory, view_ecommerce, view_customers, view_sales, view_analytics}'),
  ('marketing', 'Marketing', 3, false, 'Run promotions, campaigns, content and advertising, and manage the customer list', '{
    view_campaigns, manage_campaigns, view_cms, manage_cms, view_collections, manage_collections,
    view_gift_cards, manage_gift_cards, view_advertising, manage_advertising, manage_discovery, view_customers,
    manage_customers, view_analytics, view_reports, view_inventory, view_ecommerce}'),
  ('cashier', 'Cashier', 2, false, 'Process sales and handle returns', '{
    view_sales, create_sales, view_inventory, view_customers, view_returns, view_gift_cards}'),
  ('staff', 'Staff Member', 1, false, 'Basic staff access - view only', '{view_inventory, view_customers}');

insert into app.standard_expense_categories (category_name, account_code, is_essential, description) values
  ('Rent & Lease', '6001', true, 'Rent of shops, offices and warehouses'),
  ('Utilities', '6002', true, 'Electricity, water, internet and phone'),
  ('Salaries & Wages', '6003', true, 'Pay, benefits and payroll taxes'),
  ('Goods for Resale', '3001', true, 'What suppliers are paid for goods that you sell'),
  ('Marketing & Advertising', '6004', true, 'Advertisements, promotions and campaigns'),
  ('Office Supplies', '6005', true, 'Stationery, receipt rolls and packaging'),
  ('Insurance', '6007', true, 'Premiums for premises, stock and liability'),
  ('Bank Fees & Charges', '6009', true, 'Account fees and payment processing'),
  ('Miscellaneous', '6010', true, 'Whatever fits no other category'),
  ('Professional Services', '6006', false, 'Accounting, legal and consulting'),
  ('Travel & Transportation', '6011', false, 'Fuel, fares and accommodation'),
  ('Repairs & Maintenance', '6012', false, 'Upkeep of premises and machines'),
  ('Contract Labor', '6013', false, 'Freelancers and casual workers'),
  ('Equipment & Tools', '6014', false, 'Tills, computers and small tools'),
  ('Storage & Handling', '6015', false, 'Warehousing and logistics'),
  ('Displays & Merchandising', '6016', false, 'Shelf displays, signage and branding'),
  ('Depreciation', '6008', false, 'Wear of equipment and furniture');

-- == keys and policies ==

-- == procedures ==

/** The rows that every store starts with, for the client's own way of setting a store up. */
create function store_defaults() returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object(
    'roles', (select jsonb_agg(to_jsonb(r) order by r.hierarchy_level desc, r.name) from app.standard_roles r),
    'account_types', (select jsonb_agg(to_jsonb(t)) from app.standard_account_types t),
    'accounts', (select jsonb_agg(to_jsonb(a) order by a.account_code) from app.standard_accounts a))
$$;
comment on function store_defaults is '{{
  roles: { name: string; label: string; hierarchy_level: number; can_manage_subordinates: boolean; description: string; permissions: string[] }[]
  account_types: { id: string; name: string; category: string; normal_balance: string; description: string }[]
  accounts: { account_code: string; account_name: string; account_type_id: string; is_system_account: boolean; description: string }[]
}}';
select app.callable('store_defaults');

/** The expense categories that a store of this kind can start with. */
create function app.offer_expense_categories(store uuid, business text) returns void language sql set search_path = public as $$
  insert into expense_category_templates (store_id, business_type, category_name, description, is_essential, sort_order, account_code)
  select store, business, category_name, description, is_essential, sort_order, account_code from app.standard_expense_categories
  on conflict do nothing
$$;

create function app.offer_to_new_store() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform app.offer_expense_categories(new.id, 'retail');
  perform app.offer_expense_categories(new.id, coalesce(nullif(new.business_type, ''), 'retail'));
  return null;
end $$;
create trigger offer_expense_categories after insert on stores
for each row when (not new.is_master_store) execute function app.offer_to_new_store();

/** A store that has its agency's categories gets no others. */
create function app.provision_categories(store uuid) returns void language sql set search_path = public as $$
  insert into categories (store_id, name, description, image)
  select store, name, description, image from categories
  where store_id = '00000000-0000-0000-0000-000000000001' and active
    and not exists (select from stores s join categories own on own.store_id = s.id
      where s.id = store and s.agency_id is not null)
  on conflict do nothing
$$;

/** Three sections for the online shop. One that the merchant deleted stays deleted. */
create function app.provision_collections(store uuid) returns void language sql set search_path = public as $$
  insert into product_collections (store_id, name, slug, description, collection_type, rules)
  select store, name, slug, description, type, rules::jsonb
  from (values
    ('Featured', 'featured', 'Hand-picked products', 'featured_collections', '{}'),
    ('New Arrivals', 'new-arrivals', 'The latest products', 'new_arrivals', '{"type": "auto", "auto_kind": "newest"}'),
    ('Best Sellers', 'best-sellers', 'What customers buy most', 'best_sellers', '{"type": "auto", "auto_kind": "best_selling"}')
  ) standard (name, slug, description, type, rules)
  where not exists (select from product_collections c where c.store_id = store and c.slug = standard.slug)
$$;

/** Adds the standard accounts that a store lacks. */
create function app.provision_accounts(store uuid) returns void language sql set search_path = public as $$
  insert into account_types (store_id, id, name, category, normal_balance, description)
  select store, id, name, category, normal_balance, description from app.standard_account_types on conflict do nothing;
  insert into chart_of_accounts (store_id, account_code, account_name, account_type_id, is_system_account, description)
  select store, account_code, account_name, account_type_id, is_system_account, description
  from app.standard_accounts on conflict do nothing;
$$;

/** Everything a store needs on its first day, in one transaction: it is complete afterwards, or as it was. */
create function app.provision_store(store uuid, business text) returns void
language plpgsql set search_path = public as $$
begin
  -- Two pages that open a new store at once take turns.
  perform from stores where id = store for update;

  insert into roles (store_id, name, label, hierarchy_level, can_manage_subordinates, description, permissions)
  select store, name, label, hierarchy_level, can_manage_subordinates, description, to_jsonb(permissions)
  from app.standard_roles on conflict do nothing;

  insert into payment_settings (store_id) values (store) on conflict do nothing;
  insert into tax_settings (store_id) values (store) on conflict do nothing;

  perform app.provision_accounts(store);

  perform app.offer_expense_categories(store, business);
  insert into expense_categories (store_id, name, budget)
  select store, t.category_name, t.default_budget from expense_category_templates t
  where t.store_id = store and t.business_type = business
    and not exists (select from expense_categories c where c.store_id = store and lower(c.name) = lower(t.category_name))
  order by t.sort_order;

  perform app.provision_categories(store);
  perform app.provision_spec_templates(store);
  perform app.provision_collections(store);
  update stores set setup_complete = true where id = store and setup_complete is not true;
end $$;

create function provision_store_defaults(p_store_id uuid, p_owner_id uuid default null, p_business_type text default null, p_country text default null)
returns void language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_settings');
  perform app.provision_store(p_store_id, coalesce(nullif(p_business_type, ''), 'retail'));
end $$;
select app.callable('provision_store_defaults');

/** For whoever opens an unfinished store first, whatever they may do there. */
create function repair_store_provisioning(p_store_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  perform app.provision_store(p_store_id, (select coalesce(nullif(business_type, ''), 'retail') from stores where id = p_store_id));
end $$;
select app.callable('repair_store_provisioning');

create function provision_store_categories(p_store_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_settings', 'manage_inventory');
  perform app.provision_categories(p_store_id);
end $$;
select app.callable('provision_store_categories');

create function provision_default_collections(p_store_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_settings', 'view_ecommerce');
  perform app.provision_collections(p_store_id);
end $$;
select app.callable('provision_default_collections');
