-- A database of the version that had only catalogue, stock and till (d7b5df0).
-- A sample of its demo: a row of each table that held any, and the rows those refer to. Never edit it to fit.

create schema app;
create schema auth;
create table app.installation (schema_hash text, schemas text[], complete bool);
insert into app.installation values ('older', '{public,app,auth}', true);

create table account_types (id text, store_id uuid, name text, category text, normal_balance text, description text);
insert into account_types values
('CASH_BANK','de658b50-5157-4281-9fe4-277f3360b8c0','Cash & Bank','ASSET','DEBIT','Cash on hand and bank accounts'),
('CURRENT_ASSETS','de658b50-5157-4281-9fe4-277f3360b8c0','Current Assets','ASSET','DEBIT','Other current assets such as returns and prepaid expenses'),
('FIXED_ASSETS','de658b50-5157-4281-9fe4-277f3360b8c0','Fixed Assets','ASSET','DEBIT','Long-term fixed assets like equipment and furniture'),
('ACCOUNTS_PAYABLE','de658b50-5157-4281-9fe4-277f3360b8c0','Accounts Payable','LIABILITY','CREDIT','Supplier payables'),
('LONG_TERM_LIABILITIES','de658b50-5157-4281-9fe4-277f3360b8c0','Long-term Liabilities','LIABILITY','CREDIT','Long-term debt and other non-current liabilities'),
('EQUITY','de658b50-5157-4281-9fe4-277f3360b8c0','Equity','EQUITY','CREDIT','Owner equity accounts'),
('RETAINED_EARNINGS','de658b50-5157-4281-9fe4-277f3360b8c0','Retained Earnings','EQUITY','CREDIT','Accumulated profits retained in the business'),
('ACCOUNTS_RECEIVABLE','de658b50-5157-4281-9fe4-277f3360b8c0','Accounts Receivable','ASSET','DEBIT','Customer receivables'),
('INVENTORY','de658b50-5157-4281-9fe4-277f3360b8c0','Inventory','ASSET','DEBIT','Inventory assets'),
('CURRENT_LIABILITIES','de658b50-5157-4281-9fe4-277f3360b8c0','Current Liabilities','LIABILITY','CREDIT','Current liabilities such as tax payable and accrued expenses'),
('SALES_REVENUE','de658b50-5157-4281-9fe4-277f3360b8c0','Sales Revenue','REVENUE','CREDIT','Revenue from product sales'),
('COST_OF_GOODS_SOLD','de658b50-5157-4281-9fe4-277f3360b8c0','Cost of Goods Sold','EXPENSE','DEBIT','Direct cost of products sold');

create table analytics_daily (store_id uuid, environment text, day date, sessions bigint, visitors bigint, new_visitors bigint, returning_visitors bigint, pageviews bigint, orders bigint, units bigint, bounced_sessions bigint, total_session_ms bigint, sessions_with_duration bigint, sessions_with_view bigint, sessions_with_cart bigint, sessions_with_checkout bigint, sessions_with_order bigint, revenue numeric, refunds numeric);
insert into analytics_daily values
('de658b50-5157-4281-9fe4-277f3360b8c0','production','2026-09-27',216,181,112,69,799,3,5,88,25488000,194,125,23,12,3,8360,0);

create table analytics_daily_dim (store_id uuid, environment text, day date, dimension text, key text, label text, sessions bigint, pageviews bigint, orders bigint, revenue numeric, events bigint);
insert into analytics_daily_dim values
('de658b50-5157-4281-9fe4-277f3360b8c0','production','2026-09-27','source','direct','Direct',73,271,1,2842.40,0);

create table app.files (id uuid, bucket text, name text, file uuid, store_id uuid, person_id uuid, agency_id uuid, content_type text, size bigint, cache_seconds int, unwanted_since timestamptz, created_at timestamptz, updated_at timestamptz);
insert into app.files values
('0489a2bc-88d9-4fb4-b4c1-48164d21d01f','media','products/de658b50-5157-4281-9fe4-277f3360b8c0/065015e8-a1ab-44a8-a8b2-67c923b7b744/nyeri-peaberry.webp','cb0239a3-e8b0-41c4-bb7b-7e177daf06bf','de658b50-5157-4281-9fe4-277f3360b8c0',null,null,'image/webp',3344,31536000,null,'2026-12-26 19:54:03.265476+00','2026-12-26 19:54:03.265476+00');

create table app.last_address (address text);
insert into app.last_address values
('http://localhost:4000');

create table audit_log (id uuid, store_id uuid, environment text, occurred_at timestamptz, actor_id uuid, actor_type text, actor_email text, action text, summary text, entity_type text, entity_id text, entity_label text, changed jsonb, metadata jsonb, source text, ip_address text);
insert into audit_log values
('4cea4abd-9b19-4dd3-a35e-c7c447aabad6','de658b50-5157-4281-9fe4-277f3360b8c0','production','2026-12-15 19:53:55.438889+00','0b6cc79b-4987-401a-9aa1-8d9288defe60','user','owner@demo.test','stores.update','Telephone number','stores','de658b50-5157-4281-9fe4-277f3360b8c0','Kettle & Crane',null,'{}','admin',null);

create table auth.accounts (id uuid, password_hash text, metadata jsonb, confirmed_at timestamptz, last_sign_in_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into auth.accounts values
('7e79d5f8-98c0-46a7-98ba-d53f1ca634e2','scrypt$16384$8$5$m2F6UQk7ToaZEpPFFWUzRw$VdyU-h-zVERC1_ACfHl_jB-Xt8wa0L5-aGDSzUO8k28','{"name": "Daniel Otieno"}','2026-12-26 19:53:55.438889+00',null,'2026-12-26 19:53:55.438889+00','2026-12-26 19:53:55.438889+00'),
('0b6cc79b-4987-401a-9aa1-8d9288defe60','scrypt$16384$8$5$m2F6UQk7ToaZEpPFFWUzRw$VdyU-h-zVERC1_ACfHl_jB-Xt8wa0L5-aGDSzUO8k28','{"name": "Wanjiru Kamau"}','2026-12-26 19:53:55.438889+00','2026-12-26 19:56:14.041819+00','2026-12-26 19:53:55.438889+00','2026-12-26 19:53:55.438889+00');

create table auth.attempts (what text, count int, ends_at timestamptz);
insert into auth.attempts values
('password:owner@demo.test',0,'2026-12-26 20:06:11.23073+00');

create table barcode_inventory (id uuid, store_id uuid, variant_id uuid, barcode text, status text, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into barcode_inventory values
('f0a3b53f-a339-4d86-ab47-6a3e6706eca6','de658b50-5157-4281-9fe4-277f3360b8c0','1daafa5f-027b-4dff-a641-c573737ce974','STE-SOL-0001','available',null,'2026-09-26 05:00:00+00','2026-09-26 05:00:00+00');

create table campaigns (id uuid, environment text, store_id uuid, name text, type text, status text, start_date date, end_date date, budget numeric, budget_spent numeric, budget_type text, budget_account_id uuid, discount_type text, discount_value numeric, applies_to text, channels text[], target_audience text, image text, image_mobile text, reach int, engagement int, conversions int, revenue numeric, has_time_restrictions bool, start_time time without time zone, end_time time without time zone, time_zone text, apply_to_days text[], created_at timestamptz, updated_at timestamptz);
insert into campaigns values
('5e0cf6bf-9ea6-4f93-af1c-f15d5dfbf595','production','de658b50-5157-4281-9fe4-277f3360b8c0','Order In, Stay Dry','seasonal','active','2026-12-02','2027-01-15',60000,35855,'prepaid','7421fce8-274d-4425-b3bc-66ddce413064','percentage',5,'online','{email}','Everyone who ordered online this year',null,null,1548,516,172,681245,false,null,null,null,null,'2026-11-26 08:00:00+00','2026-12-26 19:53:55.438889+00');

create table categories (id uuid, store_id uuid, name text, description text, image text, active bool, created_at timestamptz, updated_at timestamptz);
insert into categories values
('0c4c8bc8-7925-4973-905f-ec2b9d26799e','de658b50-5157-4281-9fe4-277f3360b8c0','Appliances',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/f41f660b-bfe8-4e5d-a808-bc90fbb8ffe4/steamwell-solo.webp',true,'2026-12-26 19:53:55.438889+00','2026-12-26 19:54:03.70876+00'),
('47961635-478e-4636-853a-7de8e1e933a1','de658b50-5157-4281-9fe4-277f3360b8c0','General',null,null,false,'2026-12-26 19:53:55.438889+00','2026-12-26 19:53:55.438889+00'),
('af1f6a34-1fab-4105-9d60-713d6120a0ae','de658b50-5157-4281-9fe4-277f3360b8c0','Kitchen & Dining',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/d6b3dcc5-b55a-4b16-a1e9-0733fa4f7315/cone-filters.webp',true,'2026-12-26 19:53:55.438889+00','2026-12-26 19:54:03.70876+00'),
('5f944373-57ca-442f-a82b-3cc8d462c8b4','de658b50-5157-4281-9fe4-277f3360b8c0','Beverages',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/67132e53-027e-4819-aaf5-ae434c7e4f21/evening-decaf.webp',true,'2026-12-26 19:53:55.438889+00','2026-12-26 19:54:03.70876+00'),
('e4de4db3-2ac2-4b92-894d-43dd917706f7','de658b50-5157-4281-9fe4-277f3360b8c0','Food & Groceries',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/470b2b41-bb37-412c-a896-1c2ef7494999/hazelnut-syrup.webp',true,'2026-12-26 19:53:55.438889+00','2026-12-26 19:54:03.70876+00'),
('e668da32-0724-4b54-a366-b37aa03d194a','de658b50-5157-4281-9fe4-277f3360b8c0','Office Equipment',null,null,false,'2026-12-26 19:53:55.438889+00','2026-12-26 19:53:55.438889+00');

create table chart_of_accounts (id uuid, store_id uuid, account_code text, account_name text, account_type_id text, description text, is_active bool, is_system_account bool, balance numeric, opening_balance numeric, created_at timestamptz, updated_at timestamptz, parent_account_id uuid);
insert into chart_of_accounts values
('7421fce8-274d-4425-b3bc-66ddce413064','de658b50-5157-4281-9fe4-277f3360b8c0','1401','Prepaid Expenses','CURRENT_ASSETS','Expenses paid in advance',true,false,120000,0,'2026-12-26 19:53:55.438889+00',null,null),
('927008ef-7e2b-4426-be84-f2a13f857911','de658b50-5157-4281-9fe4-277f3360b8c0','1105','Marketplace Receivable','CURRENT_ASSETS','Net marketplace proceeds earned but not yet paid out',true,true,0,0,'2026-12-26 19:53:55.438889+00',null,null),
('e33d405f-2c55-4ddd-a25f-d46d1aa2a999','de658b50-5157-4281-9fe4-277f3360b8c0','1001','Cash on Hand','CASH_BANK','Cash in tills and safes',true,true,2041429.5,0,'2026-12-26 19:53:55.438889+00',null,null),
('dc548597-d1ef-443b-8600-3d250afacec9','de658b50-5157-4281-9fe4-277f3360b8c0','1002','Bank Account - Operating','CASH_BANK','Main bank account for day-to-day business',true,true,7912702.1,0,'2026-12-26 19:53:55.438889+00',null,null),
('fa821fca-f2ee-49da-b4f6-0def46af91ea','de658b50-5157-4281-9fe4-277f3360b8c0','1003','Bank Account - Savings','CASH_BANK','Bank savings and reserves',true,false,650000,0,'2026-12-26 19:53:55.438889+00',null,null),
('9379f6bd-7a68-4852-bc09-ff9be784f618','de658b50-5157-4281-9fe4-277f3360b8c0','1301','Equipment','FIXED_ASSETS','POS systems, computers, etc.',true,false,1420000,0,'2026-12-26 19:53:55.438889+00',null,null),
('b4e21841-2a62-41bd-8a8d-20c2822257bf','de658b50-5157-4281-9fe4-277f3360b8c0','1302','Furniture & Fixtures','FIXED_ASSETS','Shelves, counters and other furnishings',true,false,385000,0,'2026-12-26 19:53:55.438889+00',null,null),
('4c4c3b34-154b-4878-8309-e177385afde0','de658b50-5157-4281-9fe4-277f3360b8c0','2001','Accounts Payable','ACCOUNTS_PAYABLE','Money owed to suppliers',true,true,264500,0,'2026-12-26 19:53:55.438889+00',null,null),
('caec4919-1514-45dd-b560-29f190bacea1','de658b50-5157-4281-9fe4-277f3360b8c0','2201','Long-term Debt','LONG_TERM_LIABILITIES','Loans due in more than a year',true,false,900000,0,'2026-12-26 19:53:55.438889+00',null,null),
('e69e3929-4aa8-498d-b075-e2297431c25b','de658b50-5157-4281-9fe4-277f3360b8c0','3001','Owners Capital','EQUITY','Money and goods put in by the owners',true,false,15072999,0,'2026-12-26 19:53:55.438889+00',null,null),
('70c52f9d-3f98-42be-9964-796497c826b6','de658b50-5157-4281-9fe4-277f3360b8c0','3002','Retained Earnings','RETAINED_EARNINGS','Profits kept in the business',true,true,1175000,0,'2026-12-26 19:53:55.438889+00',null,null),
('e62ca84d-ac5f-48a0-bb5d-5b6d4d4a29f0','de658b50-5157-4281-9fe4-277f3360b8c0','1101','Accounts Receivable','ACCOUNTS_RECEIVABLE','Money owed by customers',true,true,321700,0,'2026-12-26 19:53:55.438889+00',null,null),
('4f533e35-52cb-4393-90ca-bc169664444c','de658b50-5157-4281-9fe4-277f3360b8c0','1201','Inventory - Finished Goods','INVENTORY','Goods held for sale',true,true,8051897,0,'2026-12-26 19:53:55.438889+00',null,null),
('d583795e-4407-4cc6-957c-7c8d2244b8f2','de658b50-5157-4281-9fe4-277f3360b8c0','2003','Gift Card Liability','CURRENT_LIABILITIES','Unredeemed value of issued gift cards',true,true,21530,0,'2026-12-26 19:53:55.438889+00',null,null),
('4dad0345-34df-47c0-babc-400e32fc2035','de658b50-5157-4281-9fe4-277f3360b8c0','2300','Customer Store Credits','CURRENT_LIABILITIES','Store credit that customers can still spend',true,true,380,0,'2026-12-26 19:53:55.438889+00',null,null),
('2fc034be-8ab8-4e9d-b7ee-da07ba332530','de658b50-5157-4281-9fe4-277f3360b8c0','4001','Sales Revenue','SALES_REVENUE','Revenue from selling products',true,true,9217348.90,0,'2026-12-26 19:53:55.438889+00',null,null),
('bde9b424-c576-44af-9722-70b343e58681','de658b50-5157-4281-9fe4-277f3360b8c0','5001','Cost of Goods Sold','COST_OF_GOODS_SOLD','Cost of the products sold',true,true,5021102,0,'2026-12-26 19:53:55.438889+00',null,null);

create table cms_categories (id uuid, store_id uuid, name text, slug text, description text, icon text, is_system bool, sort_order int, deleted_at timestamptz);
insert into cms_categories values
('cb706395-ff34-4729-a0da-f00bf99efc67','de658b50-5157-4281-9fe4-277f3360b8c0','Brew guides','brew-guides',null,'Coffee',false,1,null);

create table cms_post_products (store_id uuid, post_id uuid, product_id uuid, display_type text, "position" int);
insert into cms_post_products values
('de658b50-5157-4281-9fe4-277f3360b8c0','7bfce330-1df1-4aa9-acd5-c6aef495c2f6','28bd1633-0fbe-4944-aca9-8dff16aabef3','card',0);

create table cms_posts (id uuid, store_id uuid, category_id uuid, title text, slug text, excerpt text, content jsonb, featured_image text, featured_image_mobile text, author_id uuid, author_type text, status text, scheduled_at timestamptz, published_at timestamptz, seo_title text, seo_description text, seo_keywords text[], view_count int, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into cms_posts values
('7bfce330-1df1-4aa9-acd5-c6aef495c2f6','de658b50-5157-4281-9fe4-277f3360b8c0','cb706395-ff34-4729-a0da-f00bf99efc67','The three-minute pour-over','three-minute-pour-over','Fifteen grams, a steady hand, and nothing else to buy.','{"time": 1795327200000, "blocks": [{"id": "h0", "data": {"text": "Fifteen grams, a steady hand, and nothing else to buy.", "level": 2}, "type": "header"}, {"id": "p1", "data": {"text": "Weigh fifteen grams of coffee and grind it like coarse sand. Rinse the paper, so that the first thing you taste is coffee."}, "type": "paragraph"}, {"id": "p2", "data": {"text": "Pour thirty grams of water and wait half a minute. The bed rises and settles: that is the gas leaving."}, "type": "paragraph"}, {"id": "p3", "data": {"text": "Then pour in slow circles up to two hundred and fifty grams. Stop when the clock says three minutes. If it took four, grind coarser tomorrow."}, "type": "paragraph"}], "version": "2.31.0"}',null,null,'64593e24-3c26-4299-aa64-aff60e72e670','user','published',null,'2026-11-22 06:00:00+00',null,null,null,418,null,'2026-11-20 12:00:00+00','2026-12-26 19:53:55.438889+00');

create table collection_items (id uuid, collection_id uuid, store_id uuid, sort_order int, created_at timestamptz, is_product bool, variant_id uuid, description text, sku text, quantity numeric, unit_price numeric, cost_price numeric, tracking_mode text, image_url text);
insert into collection_items values
('c41cddc9-23a3-4661-a51b-d4be4c6fb1b7','a31f4b20-f7db-462b-a114-3381f1ce44a5','de658b50-5157-4281-9fe4-277f3360b8c0',0,'2026-12-26 19:53:55.438889+00',true,'dd1731a3-4513-42d5-a90b-ced29d557527','Bungoma Ruiru 11','BUN-RUI-1KG-ESPRE',1,3530,1836,'quantity',null);

create table collection_payments (id uuid, collection_id uuid, store_id uuid, amount numeric, payment_date date, payment_method text, transaction_reference text, notes text);
insert into collection_payments values
('ededc737-f5db-4ab1-ae70-d0391e317b19','0c9fc5eb-6880-41da-ac7d-ba4c95b7afd1','de658b50-5157-4281-9fe4-277f3360b8c0',48600,'2026-10-31','Bank Transfer','FT48885919',null);

create table collection_types (id uuid, store_id uuid, name text, deleted_at timestamptz, description text);
insert into collection_types values
('6c37b51b-cf01-4f07-a937-be4109c5b240','de658b50-5157-4281-9fe4-277f3360b8c0','Office coffee',null,'Beans by the month');

create table collections (id uuid, store_id uuid, customer_id uuid, amount numeric, deleted_at timestamptz, collection_type_id uuid, reference_number text, amount_paid numeric, status text, issue_date date, due_date date, description text, notes text, sale_id uuid, payment_method text, payment_reference text, invoice_pdf_url text, invoice_sent_at timestamptz, created_at timestamptz);
insert into collections values
('a31f4b20-f7db-462b-a114-3381f1ce44a5','de658b50-5157-4281-9fe4-277f3360b8c0','564cd3b8-2a7a-4c36-a32a-0ecc3b4d5970',5760,null,'6c37b51b-cf01-4f07-a937-be4109c5b240','KC-00142',0,'pending','2026-12-21','2027-01-20','Equipment for the office kitchen',null,null,null,null,null,null,'2026-12-21 11:00:00+00'),
('0c9fc5eb-6880-41da-ac7d-ba4c95b7afd1','de658b50-5157-4281-9fe4-277f3360b8c0','aad2d0ff-3a09-495e-a8c7-d5bafd836add',48600,null,'6c37b51b-cf01-4f07-a937-be4109c5b240','KC-00131',48600,'paid','2026-10-25','2026-11-24','Office coffee, monthly delivery',null,null,null,null,null,null,'2026-10-25 07:00:00+00');

create table customer_stores (customer_id uuid, store_id uuid, status text, affiliation_date timestamptz, total_purchases int, total_spent numeric, last_purchase_date timestamptz, preferred_store bool);
insert into customer_stores values
('1a14a822-f4a4-43c7-a68b-48b4491ee6ab','de658b50-5157-4281-9fe4-277f3360b8c0','active','2025-04-07 07:47:00+00',52,201602.0,'2026-12-25 10:04:39+00',true);

create table customer_tiers (id uuid, store_id uuid, name text, description text, color text, sort_order int, is_active bool, created_at timestamptz);
insert into customer_tiers values
('506907f4-a77b-4287-a2c5-700ffcf55d9b','de658b50-5157-4281-9fe4-277f3360b8c0','Gold','Spent 60,000 or more','#D4A017',1,true,'2026-12-26 19:53:55.438889+00');

create table customers (id uuid, store_id uuid, deleted_at timestamptz, environment text, name text, email text, phone text, address text, status text, tier text, total_purchases numeric, last_purchase timestamptz, join_date timestamptz, created_at timestamptz, updated_at timestamptz, rfm_segment text, days_since_last_purchase int, transaction_count int);
insert into customers values
('564cd3b8-2a7a-4c36-a32a-0ecc3b4d5970','de658b50-5157-4281-9fe4-277f3360b8c0',null,'production','Lantern Studio','accounts@lanternstudio.example','+254 20 000 6034','Nairobi','active',null,0,null,'2026-03-01 07:00:00+00','2026-03-01 07:00:00+00','2026-12-26 19:53:55.438889+00',null,null,null),
('aad2d0ff-3a09-495e-a8c7-d5bafd836add','de658b50-5157-4281-9fe4-277f3360b8c0',null,'production','Baobab Co-Working','accounts@baobabcoworking.example','+254 20 000 4855','Nairobi','active',null,0,null,'2026-03-01 07:00:00+00','2026-03-01 07:00:00+00','2026-12-26 19:53:55.438889+00',null,null,null),
('1a14a822-f4a4-43c7-a68b-48b4491ee6ab','de658b50-5157-4281-9fe4-277f3360b8c0',null,'production','Nafula Wekesa','nafula.wekesa@example.com','+254 724 000 982','70 Lang’ata, Nairobi','active','gold',52,'2026-12-25 10:04:39+00','2025-04-07 07:47:00+00','2025-04-07 07:47:00+00','2026-12-26 19:53:55.438889+00',null,1,52),
('eb65eaec-0ff5-4d1a-a750-35717416d7e7','de658b50-5157-4281-9fe4-277f3360b8c0',null,'production','Wanjiku Nyaga','wanjiku.nyaga@example.com','+254 729 000 883','108 Muthaiga, Nairobi','active',null,0,null,'2026-04-03 14:43:00+00','2026-04-03 14:43:00+00','2026-12-26 19:53:55.438889+00',null,null,null),
('541f3b1c-0c25-4760-aa35-71566d7656fc','de658b50-5157-4281-9fe4-277f3360b8c0',null,'production','Maria Kimathi','maria.kimathi@example.com','+254 716 000 272','158 Muthaiga, Nairobi','active','gold',23,'2026-12-22 16:23:23+00','2025-07-13 13:48:00+00','2025-07-13 13:48:00+00','2026-12-26 19:53:55.438889+00',null,4,23),
('36ccedf4-dbe3-4d11-a590-81f05439e44b','de658b50-5157-4281-9fe4-277f3360b8c0',null,'production','David Ochieng','david.ochieng@example.com','+254 715 000 907','78 South B, Nairobi','active','gold',21,'2026-12-24 04:55:18+00','2024-07-10 09:20:00+00','2024-07-10 09:20:00+00','2026-12-26 19:53:55.438889+00',null,2,21),
('a8f553be-7599-484d-a50c-dc2c5fdb4e2f','de658b50-5157-4281-9fe4-277f3360b8c0',null,'production','Lucy Maina','lucy.maina@example.com','+254 727 000 700','67 Kilimani, Nairobi','active','regular',6,'2026-12-13 11:31:51+00','2026-03-27 08:28:00+00','2026-03-27 08:28:00+00','2026-12-26 19:53:55.438889+00',null,13,6);

create table delivery_pricing_tiers (id uuid, store_id uuid, tier_name text, min_distance_meters int, max_distance_meters int, delivery_fee numeric, free_delivery_threshold numeric, priority int, is_active bool);
insert into delivery_pricing_tiers values
('41580460-d5d7-480e-a1a3-d56a0a27eaee','de658b50-5157-4281-9fe4-277f3360b8c0','Up to 5 km',0,5000,250,4000,1,true);

create table delivery_zones (id uuid, store_id uuid, zone_name text, zone_polygon jsonb, delivery_fee numeric, free_delivery_threshold numeric, priority int, color text, is_active bool);
insert into delivery_zones values
('8724b62e-ca72-47a0-a02f-8fcbf6558b9a','de658b50-5157-4281-9fe4-277f3360b8c0','Around the corner','{"type": "Polygon", "coordinates": [[[36.748, -1.282], [36.802, -1.276], [36.812, -1.306], [36.782, -1.324], [36.744, -1.316], [36.748, -1.282]]]}',200,3000,1,'#10B981',true);

create table deployment_config (id int, mode text, feature_overrides jsonb, branding jsonb);
insert into deployment_config values
(1,'standard','{}','{}');

create table ecommerce_message_threads (id uuid, store_id uuid, environment text, customer_id uuid, product_id uuid, order_id uuid, store_name text, store_avatar text, customer_name text, customer_email text, customer_phone text, thread_type text, subject text, status text, priority text, last_message_at timestamptz, last_message_by text, unread_count_customer int, unread_count_store int, is_archived bool, archived_at timestamptz, is_muted bool, muted_at timestamptz, is_pinned bool, pinned_at timestamptz, first_response_time_minutes numeric, customer_satisfaction numeric, created_at timestamptz, updated_at timestamptz);
insert into ecommerce_message_threads values
('11457c3e-ddd3-496b-abcf-3d837adeb1cf','de658b50-5157-4281-9fe4-277f3360b8c0','production','e9fd28c7-3a7e-4dce-a3bc-529e407cdbe0',null,'779c6713-d4a7-4d44-ac5b-598897b4caa0','Kettle & Crane',null,'Omar Mohamed','omar.mohamed@example.com','+254 719 000 328','order_inquiry','Can I change the grind?','active','normal','2026-12-26 18:42:01.498+00','Omar Mohamed',0,1,false,null,false,null,false,null,null,null,'2026-12-26 18:42:01.498+00','2026-12-26 18:42:01.498+00');

create table ecommerce_messages (id uuid, store_id uuid, environment text, thread_id uuid, message_content text, message_type text, sender_type text, sender_id uuid, sender_name text, attachments jsonb, metadata jsonb, message_status text, read_at timestamptz, is_edited bool, edited_at timestamptz, is_deleted bool, is_automated bool, is_internal_note bool, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into ecommerce_messages values
('27e14b07-954e-48f3-aa39-190bcac707b0','de658b50-5157-4281-9fe4-277f3360b8c0','production','11457c3e-ddd3-496b-abcf-3d837adeb1cf','Hello! I just ordered and chose espresso by mistake. Can you grind it for a French press instead?','text','customer','e9fd28c7-3a7e-4dce-a3bc-529e407cdbe0','Omar Mohamed',null,null,'delivered',null,false,null,false,false,false,null,'2026-12-26 18:42:01.498+00','2026-12-26 18:42:01.498+00');

create table expense_categories (id uuid, store_id uuid, name text, budget numeric, spent numeric, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into expense_categories values
('68e146a2-6e24-43e1-9e7e-5712c2ee1010','de658b50-5157-4281-9fe4-277f3360b8c0','Miscellaneous',0,0,null,'2026-12-26 19:53:55.438889+00',null),
('ed0a76ae-b85f-40d8-924d-da99a0f2e850','de658b50-5157-4281-9fe4-277f3360b8c0','Rent & Lease',165000,495000,null,'2026-12-26 19:53:55.438889+00',null);

create table expense_category_templates (id uuid, store_id uuid, business_type text, category_name text, default_budget numeric, is_essential bool, sort_order int, description text, account_code text);
insert into expense_category_templates values
('0e05bab1-dfbc-4747-9bc7-083a01d3639e','de658b50-5157-4281-9fe4-277f3360b8c0','retail','Rent & Lease',0,true,1,'Rent of shops, offices and warehouses','6001');

create table expenses (id uuid, store_id uuid, deleted_at timestamptz, category_id uuid, amount numeric, date date, description text, notes text, receipt text, payment_method text, status text, approved_by text, created_at timestamptz);
insert into expenses values
('470696a0-fbb2-464f-a420-c2e4c848fb10','de658b50-5157-4281-9fe4-277f3360b8c0',null,'ed0a76ae-b85f-40d8-924d-da99a0f2e850',165000,'2026-12-15','Shop and roastery, Ngong Lane',null,null,'Bank Transfer','paid',null,'2026-12-15 08:27:00+00');

create table gift_card_automation_rules (id uuid, store_id uuid, name text, threshold numeric, reward numeric, status text);
insert into gift_card_automation_rules values
('84e38863-3174-4cd0-ad6d-1a54c1527e20','de658b50-5157-4281-9fe4-277f3360b8c0','Big basket thanks',15000,500,'active');

create table gift_cards (id uuid, store_id uuid, deleted_at timestamptz, environment text, code text, value numeric, balance numeric, status text, type text, customer_id uuid, issued_to text, issued_date date, last_used timestamptz, expiry_date date, minimum_purchase_amount numeric, maximum_usage_percentage numeric, max_redemptions int, usage_restrictions jsonb, created_at timestamptz, redemption_count int);
insert into gift_cards values
('2f52a02f-b1ad-40db-a4a5-6254cd32c6cc','de658b50-5157-4281-9fe4-277f3360b8c0',null,'production','CRANE-5000',5000,5000,'active','standard','1a14a822-f4a4-43c7-a68b-48b4491ee6ab','Nafula Wekesa','2026-12-06',null,'2027-12-06',0,null,null,null,'2026-12-06 06:00:00+00',0);

create table inventory_tracking (variant_id uuid, store_id uuid, stock int, threshold int);
insert into inventory_tracking values
('1daafa5f-027b-4dff-a641-c573737ce974','de658b50-5157-4281-9fe4-277f3360b8c0',3,1),
('dd1731a3-4513-42d5-a90b-ced29d557527','de658b50-5157-4281-9fe4-277f3360b8c0',10,2),
('62f52ae7-3c3f-40ef-ad2d-1222b4ed17b6','de658b50-5157-4281-9fe4-277f3360b8c0',12,5),
('e5c2558b-569c-4b57-aa49-fac041e639db','de658b50-5157-4281-9fe4-277f3360b8c0',4,2),
('ae996361-2cf6-44bb-a9b4-d976fa6184d3','de658b50-5157-4281-9fe4-277f3360b8c0',16,5),
('3af33f0d-9728-45bc-aa83-c09b3aed2362','de658b50-5157-4281-9fe4-277f3360b8c0',23,5),
('d8317d32-abb1-406f-a5a8-79459942443d','de658b50-5157-4281-9fe4-277f3360b8c0',25,5),
('8d6ae13e-9b99-483c-a7b0-610a2ad0aa89','de658b50-5157-4281-9fe4-277f3360b8c0',24,5),
('c5dfd6b4-cd0e-43cb-a90e-a1186220101b','de658b50-5157-4281-9fe4-277f3360b8c0',30,5),
('e1b42a41-34f2-41cc-affa-5a37bea959f1','de658b50-5157-4281-9fe4-277f3360b8c0',11,5),
('6acd5901-a3c1-4686-ae15-85df9ae2e199','de658b50-5157-4281-9fe4-277f3360b8c0',20,5);

create table invoice_settings (id uuid, store_id uuid, created_at timestamptz, updated_at timestamptz, prefix text, next_number int, footer text, terms text, show_logo bool, show_signature bool, tax_rate numeric, decimal_places int);
insert into invoice_settings values
('7798aad7-d4aa-4fa4-a88e-7f5af212dfa1','de658b50-5157-4281-9fe4-277f3360b8c0','2026-03-01 07:00:00+00',null,'KC',145,'Asante for brewing with us.','Payable within 30 days.',true,false,16,2);

create table journal_entries (id uuid, store_id uuid, status text, reference_type text, reference_id text, entry_date date, entry_number text, description text, total_debit numeric, total_credit numeric, created_by text, created_at timestamptz);
insert into journal_entries values
('2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','de658b50-5157-4281-9fe4-277f3360b8c0','POSTED','MANUAL',null,'2026-09-25','JE-20260925-1790312400000-q3nv','Balances brought forward',4339500,4339500,null,'2026-09-25 05:00:00+00');

create table journal_entry_lines (id uuid, journal_entry_id uuid, store_id uuid, account_id uuid, description text, debit_amount numeric, credit_amount numeric, line_number int);
insert into journal_entry_lines values
('4c4569a7-dedd-4e97-b951-130db3903c37','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','de658b50-5157-4281-9fe4-277f3360b8c0','e33d405f-2c55-4ddd-a25f-d46d1aa2a999','Tills and safe',38500,0,1),
('754ecfd3-7867-49d9-b4b5-cb894c07af5e','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','de658b50-5157-4281-9fe4-277f3360b8c0','dc548597-d1ef-443b-8600-3d250afacec9','Operating account',1846000,0,2),
('f89c4085-adf0-4193-9c9d-264ae74fb6dd','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','de658b50-5157-4281-9fe4-277f3360b8c0','fa821fca-f2ee-49da-b4f6-0def46af91ea','Savings',650000,0,3),
('5b8424ba-340f-4439-8ddd-7ab139a5c7b1','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','de658b50-5157-4281-9fe4-277f3360b8c0','9379f6bd-7a68-4852-bc09-ff9be784f618','Roaster, machines and tills',1420000,0,4),
('5ea3b6d3-460d-4e60-a0f7-702e87647446','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','de658b50-5157-4281-9fe4-277f3360b8c0','b4e21841-2a62-41bd-8a8d-20c2822257bf','Counters and shelves',385000,0,5),
('fd7c6afd-085d-4bf4-b98a-d955412f95e8','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','de658b50-5157-4281-9fe4-277f3360b8c0','4c4c3b34-154b-4878-8309-e177385afde0','Green coffee, not yet paid',0,264500,6),
('2332ad0a-c287-480e-b8a1-3f769d042d80','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','de658b50-5157-4281-9fe4-277f3360b8c0','caec4919-1514-45dd-b560-29f190bacea1','Roaster loan',0,900000,7),
('4c74bd0d-1ec5-4d79-9557-58e55a9a1fe3','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','de658b50-5157-4281-9fe4-277f3360b8c0','e69e3929-4aa8-498d-b075-e2297431c25b','Paid in by the owner',0,2000000,8),
('89b2def6-6efb-467d-9132-279e73c3cbc1','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','de658b50-5157-4281-9fe4-277f3360b8c0','70c52f9d-3f98-42be-9964-796497c826b6','Kept in the business',0,1175000,9);

create table marketplace_customer_addresses (id uuid, store_id uuid, customer_id uuid, full_name text, phone text, address_line1 text, address_line2 text, city text, state_province text, postal_code text, country text, label text, is_default bool, is_billing bool, created_at timestamptz, updated_at timestamptz);
insert into marketplace_customer_addresses values
('212ccde0-2122-4aef-a900-01a16dcfb0ab',null,'1a545277-9b7e-4699-aa8c-7acad634ffb0','Peter Ndungu','+254 712 000 345','27 Kilimani',null,'Nairobi',null,'00100','Kenya','Home',true,true,'2026-08-08 17:00:00+00','2026-12-26 19:53:55.438889+00');

create table marketplace_customers (id uuid, store_id uuid, user_id uuid, email text, full_name text, phone text, avatar_url text, verified_email bool, last_login_at timestamptz, total_orders int, total_spent numeric, lifetime_value numeric, average_order_value numeric, last_order_date timestamptz, created_at timestamptz, updated_at timestamptz);
insert into marketplace_customers values
('1a545277-9b7e-4699-aa8c-7acad634ffb0','de658b50-5157-4281-9fe4-277f3360b8c0','0a9e788d-ff0e-4450-85bd-56ad97f5bcf9','shopper@demo.test','Peter Ndungu','+254 712 000 345',null,true,null,18,81305.0,81305.0,4516.94,'2026-12-22 18:27:34+00','2026-08-08 17:00:00+00','2026-12-26 19:53:55.438889+00');

create table newsletter_subscribers (id uuid, store_id uuid, environment text, email text, source text, status text, klaviyo_synced_at timestamptz, unsubscribed_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into newsletter_subscribers values
('999d8f6c-3378-4dc0-af25-e351022aafdd','de658b50-5157-4281-9fe4-277f3360b8c0','production','amani.gathogo@example.com','footer','subscribed',null,null,'2025-07-27 10:54:00+00',null);

create table online_order_items (id uuid, store_id uuid, environment text, order_id uuid, variant_id uuid, product_id uuid, quantity numeric, product_name text, product_sku text, unit_price numeric, total_price numeric, category_name text, product_options jsonb, created_at timestamptz);
insert into online_order_items values
('ebff9ef4-e34c-49d3-aa94-cec183e2692d','de658b50-5157-4281-9fe4-277f3360b8c0','production','75798991-ac16-4a36-a9e2-d1fc57f592fa','e5c2558b-569c-4b57-aa49-fac041e639db','f6c41162-5a45-4484-ac6a-631f2b2d846a',1,'Rainy Season','RAI-SEA-1KG-ESPRE',3740,3740,'Beverages',null,'2026-09-26 23:28:45+00');

create table online_orders (id uuid, store_id uuid, environment text, marketplace_order_group_id uuid, customer_id uuid, order_number text, total_amount numeric, payment_status text, paid_at timestamptz, accounting_status text, accounting_retry_count int, last_accounting_error text, order_status text, customer_name text, customer_email text, customer_phone text, payment_method text, tracking_number text, subtotal numeric, discount_amount numeric, shipping_amount numeric, tax_amount numeric, notes text, shipping_address jsonb, billing_address jsonb, attribution jsonb, tax_source text, last_retry_at timestamptz, accounting_completed_at timestamptz, order_date timestamptz, payment_reference text, estimated_delivery text, shipped_at timestamptz, delivered_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into online_orders values
('779c6713-d4a7-4d44-ac5b-598897b4caa0','de658b50-5157-4281-9fe4-277f3360b8c0','production',null,'e9fd28c7-3a7e-4dce-a3bc-529e407cdbe0','ORD310396J87',656,'paid','2026-12-26 18:40:56.341+00','complete',0,null,'pending','Omar Mohamed','omar.mohamed@example.com','+254 719 000 328','mpesa',null,480,24,200,90.48,null,'{"city": "Nairobi", "name": "Omar Mohamed", "line1": "26 Ngong Road", "phone": "+254 719 000 328", "country": "Kenya"}','{"city": "Nairobi", "name": "Omar Mohamed", "line1": "26 Ngong Road", "country": "Kenya"}','{"discount_breakdown": {"campaign_discount": 24, "gift_card_discount": 0, "promotion_discount": 0}}',null,null,'2026-12-26 18:40:56.341+00','2026-12-26 18:39:56.341+00','M8VWNVPHWN',null,null,null,'2026-12-26 18:39:56.341+00','2026-12-26 18:39:56.341+00'),
('75798991-ac16-4a36-a9e2-d1fc57f592fa','de658b50-5157-4281-9fe4-277f3360b8c0','production',null,'09b5054d-5faf-4fe2-adb1-7607389ca76b','ORD465325UHS',4240,'paid','2026-09-28 23:28:45+00','complete',0,null,'delivered','Betty Musyoka','betty.musyoka@example.com','+254 718 000 775','cash_on_delivery','KC873247',3740,0,500,584.83,null,'{"city": "Nairobi", "name": "Betty Musyoka", "line1": "120 Hurlingham", "phone": "+254 718 000 775", "country": "Kenya"}','{"city": "Nairobi", "name": "Betty Musyoka", "line1": "120 Hurlingham", "country": "Kenya"}','{"discount_breakdown": {"campaign_discount": 0, "gift_card_discount": 0, "promotion_discount": 0}}',null,null,'2026-09-28 23:28:45+00','2026-09-26 23:28:45+00',null,null,'2026-09-28 00:28:45+00','2026-09-28 23:28:45+00','2026-09-26 23:28:45+00','2026-09-26 23:28:45+00'),
('1562f76f-ae46-4cfc-ab46-b4d65c4f3a0f','de658b50-5157-4281-9fe4-277f3360b8c0','production',null,'a8f553be-7599-484d-a50c-dc2c5fdb4e2f','ORD9009964SE',2710,'paid','2026-10-13 14:17:36+00','complete',0,null,'delivered','Lucy Maina','lucy.maina@example.com','+254 727 000 700','mpesa','KC814039',2360,0,350,373.79,null,'{"city": "Nairobi", "name": "Lucy Maina", "line1": "67 Kilimani", "phone": "+254 727 000 700", "country": "Kenya"}','{"city": "Nairobi", "name": "Lucy Maina", "line1": "67 Kilimani", "country": "Kenya"}','{"discount_breakdown": {"campaign_discount": 0, "gift_card_discount": 0, "promotion_discount": 0}}',null,null,'2026-10-13 14:17:36+00','2026-10-13 14:16:36+00','0VC2UNMFEP',null,'2026-10-14 16:16:36+00','2026-10-15 14:16:36+00','2026-10-13 14:16:36+00','2026-10-13 14:16:36+00');

create table order_status_note_presets (id uuid, store_id uuid, environment text, category_id uuid, subcategory_id uuid, to_status text, name text, body text, enabled bool, send_message bool, is_system_template bool, updated_at timestamptz);
insert into order_status_note_presets values
('ded1c5a4-685a-4cc2-ad8b-3172ddd70516','de658b50-5157-4281-9fe4-277f3360b8c0','production',null,null,'confirmed','Order received','Hello {{customer_name}}, we have your order {{order_number}} and roast for it today.',true,true,false,null);

create table payment_settings (id uuid, store_id uuid, cash bool, paystack bool, mpesa bool, stripe bool, paypal bool, bank_transfer bool, mpesa_integration_mode text, mpesa_environment text, mpesa_callback_url text, auto_reconciliation bool, default_payment_method text, minimum_amount numeric, maximum_amount numeric, created_at timestamptz, updated_at timestamptz, cash_instore bool, paystack_instore bool, stripe_instore bool, paypal_instore bool, mpesa_instore bool, mpesa_c2b_enabled bool, mpesa_c2b_instore bool, stripe_environment text, paystack_environment text, paypal_environment text, mpesa_business_number text, mpesa_c2b_timeout_minutes int, stripe_secret_key_vault_id text, bank_transfer_instore bool, stripe_default_currency text, paypal_default_currency text, mpesa_c2b_validation_enabled bool, stripe_publishable_key_vault_id text, stripe_webhook_secret_vault_id text, paypal_client_id_vault_id text, paypal_secret_vault_id text, paystack_public_key_vault_id text, paystack_secret_key_vault_id text, mpesa_api_key_vault_id text, mpesa_api_secret_vault_id text, mpesa_passkey_vault_id text);
insert into payment_settings values
('74270f92-c6fe-466e-9882-4cbc626b140b','de658b50-5157-4281-9fe4-277f3360b8c0',true,false,false,false,false,false,'manual','sandbox',null,false,'cash',0,null,'2026-12-26 19:53:55.438889+00',null,true,null,null,null,null,null,true,null,null,null,'555014',10,null,null,null,null,null,null,null,null,null,null,null,null,null,null);

create table pending_c2b_payments (id uuid, environment text, store_id uuid, amount numeric, phone_number text, reference_code text, transaction_id text, status text, expires_at timestamptz, confirmed_at timestamptz, sale_id uuid, created_at timestamptz);
insert into pending_c2b_payments values
('358c7895-2a5c-45d2-81e7-76642bcc4dfc','production','de658b50-5157-4281-9fe4-277f3360b8c0',1360,'254710009054','PAY-1797746873000','HPUP90SJZG','confirmed','2026-12-20 06:16:53+00','2026-12-20 06:07:33+00','f7591f5e-2e75-4427-a33c-703fdedb57a4','2026-12-20 06:06:53+00');

create table pricing_rule_conditions (id uuid, store_id uuid, rule_id uuid, condition_type text, operator text, value text, value_array text[], created_at timestamptz);
insert into pricing_rule_conditions values
('9cd434d9-53f7-487b-a18d-d4752af56982','de658b50-5157-4281-9fe4-277f3360b8c0','669a5285-93e3-4352-a06b-0b382fcb2efc','customer_tier','equals','Gold',null,'2026-12-26 19:53:55.438889+00');

create table pricing_rules (id uuid, store_id uuid, environment text, name text, description text, rule_type text, discount_value numeric, priority int, currency_code text, is_active bool, applies_to text, target_ids uuid[], start_date date, end_date date, has_time_restrictions bool, start_time text, end_time text, apply_to_days text[], created_by uuid, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into pricing_rules values
('669a5285-93e3-4352-a06b-0b382fcb2efc','de658b50-5157-4281-9fe4-277f3360b8c0','production','Gold regulars','Five per cent for customers of the gold tier.','percentage',5,2,null,true,'all',null,null,null,false,null,null,null,'64593e24-3c26-4299-aa64-aff60e72e670',null,'2026-12-26 19:53:55.438889+00',null);

create table printed_receipts_log (id uuid, store_id uuid, sale_id uuid, printer_name text, print_status text, error_message text, printed_by uuid, is_reprint bool, created_at timestamptz);
insert into printed_receipts_log values
('cb16452b-2b3c-45ae-9886-4dcd76ce6ccc','de658b50-5157-4281-9fe4-277f3360b8c0','cdb1dc1b-f4af-43df-ad16-9baab778dc2a','Counter printer','success',null,'6a8a7381-6d53-4a8b-b27d-b8eb9ededcbe',false,'2026-11-27 05:07:54+00');

create table product_collection_items (store_id uuid, collection_id uuid, product_id uuid, sort_order int);
insert into product_collection_items values
('de658b50-5157-4281-9fe4-277f3360b8c0','b9b4cae2-21e4-411c-ae1f-535f1a6b2495','9e7508f0-048b-4d27-a05c-c8fc99445c53',0);

create table product_collections (id uuid, store_id uuid, name text, slug text, description text, collection_type text, show_on_homepage bool, image text, image_mobile text, is_active bool, rules jsonb, deleted_at timestamptz);
insert into product_collections values
('b9b4cae2-21e4-411c-ae1f-535f1a6b2495','de658b50-5157-4281-9fe4-277f3360b8c0','Featured','featured','Hand-picked products','featured_collections',true,null,null,true,'{}',null);

create table product_media (id uuid, store_id uuid, product_id uuid, variant_id uuid, url text, r2_key text, media_type text, "position" int, alt_text text, is_primary bool, file_size_bytes bigint, created_at timestamptz);
insert into product_media values
('a370d7dc-6eb1-4ae5-81d3-7b16299f200a','de658b50-5157-4281-9fe4-277f3360b8c0','065015e8-a1ab-44a8-a8b2-67c923b7b744',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/065015e8-a1ab-44a8-a8b2-67c923b7b744/nyeri-peaberry.webp','products/de658b50-5157-4281-9fe4-277f3360b8c0/065015e8-a1ab-44a8-a8b2-67c923b7b744/nyeri-peaberry.webp','image',0,'Nyeri Peaberry',true,3344,'2026-12-26 19:54:03.70876+00');

create table product_reviews (id uuid, store_id uuid, environment text, product_id uuid, rating int, status text, rejection_reason text, customer_name text, title text, body text, verified_purchase bool, media_urls text[], helpful_count int, created_at timestamptz, updated_at timestamptz);
insert into product_reviews values
('4fda3e20-68b8-42fd-af72-738f27a5659d','de658b50-5157-4281-9fe4-277f3360b8c0','production','58786a43-a9de-4781-ad37-6b8f30b57acf',5,'approved',null,'Thomas Mohamed','Bought the kilo this time','Cheaper by the cup, and it won’t see its second month anyway.',true,null,1,'2026-12-22 01:33:27+00',null);

create table product_specifications (id uuid, store_id uuid, variant_id uuid, template_id uuid, specification_data jsonb, status text, version int, created_at timestamptz, updated_at timestamptz);
insert into product_specifications values
('dc77b839-dde0-4721-8fad-f82922cadb3c','de658b50-5157-4281-9fe4-277f3360b8c0','62f52ae7-3c3f-40ef-ad2d-1222b4ed17b6','be581d3b-5dac-426c-9775-901690f6661f','{"brand": "Kettle & Crane", "dietary": ["Vegan", "Halal", "Gluten-Free"], "storage": "Ambient", "net_weight": "250 g", "shelf_life": "12 months", "ingredients": "Nyeri Peaberry", "country_of_origin": "Kenya"}','published',1,'2026-12-26 19:53:55.438889+00','2026-12-26 19:53:55.438889+00');

create table product_variants (id uuid, store_id uuid, product_id uuid, sku text, name text, variant_attributes jsonb, is_default bool, is_active bool, price numeric, cost_price numeric, tracking_mode text, barcode text, barcode_type text, gtin text, mpn text, condition text, weight_grams int, dimensions_cm text, image text, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into product_variants values
('1daafa5f-027b-4dff-a641-c573737ce974','de658b50-5157-4281-9fe4-277f3360b8c0','f41f660b-bfe8-4e5d-a808-bc90fbb8ffe4','STE-SOL','Default',null,true,true,89000,64500,'barcode',null,'CODE128',null,null,'new',null,null,null,null,'2026-05-11 19:53:55.936+00',null),
('dd1731a3-4513-42d5-a90b-ced29d557527','de658b50-5157-4281-9fe4-277f3360b8c0','e9c8fa1b-7b19-45ad-a403-fdc13c99dfbf','BUN-RUI-1KG-ESPRE','1 kg / Espresso','{"Size": "1 kg", "Grind": "Espresso"}',false,true,3530,1836,'quantity','2000000410364','EAN13',null,null,'new',1020,null,null,null,'2026-08-22 19:53:55.913+00',null),
('62f52ae7-3c3f-40ef-ad2d-1222b4ed17b6','de658b50-5157-4281-9fe4-277f3360b8c0','065015e8-a1ab-44a8-a8b2-67c923b7b744','NYE-PEA-250G-WHOLE','250 g / Whole bean','{"Size": "250 g", "Grind": "Whole bean"}',true,true,1450,760,'quantity','2000000410012','EAN13',null,null,'new',270,null,null,null,'2026-12-21 19:53:55.911+00',null),
('e5c2558b-569c-4b57-aa49-fac041e639db','de658b50-5157-4281-9fe4-277f3360b8c0','f6c41162-5a45-4484-ac6a-631f2b2d846a','RAI-SEA-1KG-ESPRE','1 kg / Espresso','{"Size": "1 kg", "Grind": "Espresso"}',false,true,3740,1908,'quantity','2000000411569','EAN13',null,null,'new',1020,null,null,null,'2025-08-26 19:53:55.926+00',null),
('ae996361-2cf6-44bb-a9b4-d976fa6184d3','de658b50-5157-4281-9fe4-277f3360b8c0','724a0aa4-daa9-4209-ad29-b169202afc0e','HUY-MOU-250G-FILTE','250 g / Filter','{"Size": "250 g", "Grind": "Filter"}',false,true,1360,720,'quantity','2000000410807','EAN13',null,null,'new',270,null,null,null,'2026-02-18 19:53:55.913+00',null),
('3af33f0d-9728-45bc-aa83-c09b3aed2362','de658b50-5157-4281-9fe4-277f3360b8c0','7983d0fe-057b-4806-a9d5-25eef33a2cdc','LIM-WAS-250G-FILTE','250 g / Filter','{"Size": "250 g", "Grind": "Filter"}',false,true,1290,690,'quantity','2000000410685','EAN13',null,null,'new',270,null,null,null,'2026-06-12 19:53:55.913+00',null),
('d8317d32-abb1-406f-a5a8-79459942443d','de658b50-5157-4281-9fe4-277f3360b8c0','06646012-1818-4a25-a8e5-e9a03b5baefb','BAR-OAT','Default',null,true,true,420,240,'quantity','2000000412542','EAN13',null,null,'new',null,null,null,null,'2024-11-19 19:53:55.927+00',null),
('8d6ae13e-9b99-483c-a7b0-610a2ad0aa89','de658b50-5157-4281-9fe4-277f3360b8c0','96c73958-edba-426f-ae75-c16468793307','YIR-KOC-250G-WHOLE','250 g / Whole bean','{"Size": "250 g", "Grind": "Whole bean"}',true,true,1490,820,'quantity','2000000410494','EAN13',null,null,'new',270,null,null,null,'2025-11-22 19:53:55.913+00',null),
('c5dfd6b4-cd0e-43cb-a90e-a1186220101b','de658b50-5157-4281-9fe4-277f3360b8c0','455b6b2c-6f38-48e7-ae22-b420c2f0140d','UVA-HIG-50G','50 g','{"Size": "50 g"}',true,true,790,390,'quantity','2000000411996','EAN13',null,null,'new',70,null,null,null,'2024-10-20 19:53:55.927+00',null),
('e1b42a41-34f2-41cc-affa-5a37bea959f1','de658b50-5157-4281-9fe4-277f3360b8c0','be599564-8ecd-4496-a7ea-23dcb0381670','RWE-DRU-250G-FILTE','250 g / Filter','{"Size": "250 g", "Grind": "Filter"}',false,true,1090,560,'quantity','2000000410920','EAN13',null,null,'new',270,null,null,null,'2024-10-25 19:53:55.913+00',null),
('6acd5901-a3c1-4686-ae15-85df9ae2e199','de658b50-5157-4281-9fe4-277f3360b8c0','af3f4a3d-d2f1-4f67-a1f0-8c635a0141c5','CRA-MUG','Default',null,true,true,1250,520,'quantity','2000000413501','EAN13',null,null,'new',null,null,null,null,'2026-12-18 19:53:55.936+00',null);

create table products (id uuid, store_id uuid, category_id uuid, subcategory_id uuid, name text, brand text, description text, description_blocks jsonb, image text, tags text[], has_variants bool, is_active bool, is_online_enabled bool, online_name text, online_description text, online_price numeric, online_sale_price numeric, featured bool, seo_title text, seo_description text, seo_keywords text[], google_product_category text, meta_product_category text, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into products values
('f41f660b-bfe8-4e5d-a808-bc90fbb8ffe4','de658b50-5157-4281-9fe4-277f3360b8c0','0c4c8bc8-7925-4973-905f-ec2b9d26799e','60b3dc84-1257-476b-a204-ab1cb80046b5','Steamwell Solo','Steamwell','One group, a steady boiler, and room for a cup on top.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/f41f660b-bfe8-4e5d-a808-bc90fbb8ffe4/steamwell-solo.webp','{"espresso machines"}',false,true,true,null,null,null,null,true,'Steamwell Solo | Steamwell','One group, a steady boiler, and room for a cup on top.',null,null,null,null,'2026-05-11 19:53:55.936+00','2026-12-26 19:54:03.70876+00'),
('28bd1633-0fbe-4944-aca9-8dff16aabef3','de658b50-5157-4281-9fe4-277f3360b8c0','af1f6a34-1fab-4105-9d60-713d6120a0ae','66c14346-e1e8-40fd-a580-2c99e10163b4','Ridge Dripper','Tawi Ceramics','A ribbed cone that keeps its heat. Fired in Nairobi.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/28bd1633-0fbe-4944-aca9-8dff16aabef3/ridge-dripper.webp','{brewing,pour-over,drippers}',true,true,true,null,null,null,null,false,'Ridge Dripper | Tawi Ceramics','A ribbed cone that keeps its heat. Fired in Nairobi.',null,null,null,null,'2025-09-11 19:53:55.935+00','2026-12-26 19:54:03.70876+00'),
('e9c8fa1b-7b19-45ad-a403-fdc13c99dfbf','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','8e6fdf3a-c595-4fdb-a3ef-f3f0450db7ca','Bungoma Ruiru 11','Kettle & Crane','A sturdy western lot with walnut and caramel that likes milk.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/e9c8fa1b-7b19-45ad-a403-fdc13c99dfbf/bungoma-ruiru-11.webp','{coffee,"single origin",kenya}',true,true,true,null,null,null,null,false,'Bungoma Ruiru 11 | Kettle & Crane','A sturdy western lot with walnut and caramel that likes milk.',null,null,null,null,'2026-08-22 19:53:55.913+00','2026-12-26 19:54:03.70876+00'),
('065015e8-a1ab-44a8-a8b2-67c923b7b744','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','8e6fdf3a-c595-4fdb-a3ef-f3f0450db7ca','Nyeri Peaberry','Kettle & Crane','Blackcurrant, tomato leaf and a long brown-sugar finish. Washed SL28 from smallholders above Othaya.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/065015e8-a1ab-44a8-a8b2-67c923b7b744/nyeri-peaberry.webp','{coffee,"single origin",kenya}',true,true,true,null,null,null,null,false,'Nyeri Peaberry | Kettle & Crane','Blackcurrant, tomato leaf and a long brown-sugar finish. Washed SL28 from smallholders above Othaya.',null,null,null,null,'2026-12-21 19:53:55.911+00','2026-12-26 19:54:03.70876+00'),
('f6c41162-5a45-4484-ac6a-631f2b2d846a','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','6d510a93-ccc2-4d2a-a321-165e8930d8e7','Rainy Season','Kettle & Crane','Warm spice and raisin. We roast it from April and from October.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/f6c41162-5a45-4484-ac6a-631f2b2d846a/rainy-season.webp','{coffee,blends,filter}',true,true,true,null,null,null,880,false,'Rainy Season | Kettle & Crane','Warm spice and raisin. We roast it from April and from October.',null,null,null,null,'2025-08-26 19:53:55.926+00','2026-12-26 19:54:03.70876+00'),
('724a0aa4-daa9-4209-ad29-b169202afc0e','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','23e34a8c-6b5a-4e56-a941-2a02b2320d26','Huye Mountain','Kettle & Crane','Rwandan red bourbon with red apple, rooibos and caramel.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/724a0aa4-daa9-4209-ad29-b169202afc0e/huye-mountain.webp','{coffee,"single origin","great lakes"}',true,true,true,null,null,null,null,false,'Huye Mountain | Kettle & Crane','Rwandan red bourbon with red apple, rooibos and caramel.',null,null,null,null,'2026-02-18 19:53:55.913+00','2026-12-26 19:54:03.70876+00'),
('7983d0fe-057b-4806-a9d5-25eef33a2cdc','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','8e794f91-88a2-4087-aa56-e87da1acde68','Limu Washed','Kettle & Crane','Gentle florals over almond; the easiest way into Ethiopian coffee.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/7983d0fe-057b-4806-a9d5-25eef33a2cdc/limu-washed.webp','{coffee,"single origin",ethiopia}',true,true,true,null,null,null,null,false,'Limu Washed | Kettle & Crane','Gentle florals over almond; the easiest way into Ethiopian coffee.',null,null,null,null,'2026-06-12 19:53:55.913+00','2026-12-26 19:54:03.70876+00'),
('9e7508f0-048b-4d27-a05c-c8fc99445c53','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','8e6fdf3a-c595-4fdb-a3ef-f3f0450db7ca','Kirinyaga AA','Kettle & Crane','The cup that made us open a shop: grapefruit, cane sugar, black tea.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/9e7508f0-048b-4d27-a05c-c8fc99445c53/kirinyaga-aa.webp','{coffee,"single origin",kenya}',true,true,true,null,null,null,null,true,'Kirinyaga AA | Kettle & Crane','The cup that made us open a shop: grapefruit, cane sugar, black tea.',null,null,null,null,'2025-11-08 19:53:55.912+00','2026-12-26 19:54:03.70876+00'),
('58786a43-a9de-4781-ad37-6b8f30b57acf','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','6d510a93-ccc2-4d2a-a321-165e8930d8e7','Sunday Filter','Kettle & Crane','Made for the big pot and the long breakfast. Honey, almond, a little citrus.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/58786a43-a9de-4781-ad37-6b8f30b57acf/sunday-filter.webp','{coffee,blends,filter}',true,true,true,null,null,null,null,false,'Sunday Filter | Kettle & Crane','Made for the big pot and the long breakfast. Honey, almond, a little citrus.',null,null,null,null,'2026-12-22 19:53:55.926+00','2026-12-26 19:54:03.70876+00'),
('843c3b69-7f39-41fb-a040-6b6c204dbb34','de658b50-5157-4281-9fe4-277f3360b8c0','af1f6a34-1fab-4105-9d60-713d6120a0ae','b8175eb4-b0fd-4ed4-a790-368688f6b838','Thermal Jug','Nilo','Keeps a litre hot until lunch.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/843c3b69-7f39-41fb-a040-6b6c204dbb34/thermal-jug.webp','{brewing,pour-over,servers}',false,true,true,null,null,null,null,false,'Thermal Jug | Nilo','Keeps a litre hot until lunch.',null,null,null,null,'2025-06-11 19:53:55.936+00','2026-12-26 19:54:03.70876+00'),
('06646012-1818-4a25-a8e5-e9a03b5baefb','de658b50-5157-4281-9fe4-277f3360b8c0','e4de4db3-2ac2-4b92-894d-43dd917706f7','73fbf1d0-3817-4c74-a4c0-7486071f638c','Barista Oat Drink','Mzizi','Steams like milk and doesn’t split. One litre.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/06646012-1818-4a25-a8e5-e9a03b5baefb/barista-oat-drink.webp','{"oat & nut drinks"}',false,true,true,null,null,null,null,false,'Barista Oat Drink | Mzizi','Steams like milk and doesn’t split. One litre.',null,null,null,null,'2024-11-19 19:53:55.927+00','2026-12-26 19:54:03.70876+00'),
('96c73958-edba-426f-ae75-c16468793307','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','8e794f91-88a2-4087-aa56-e87da1acde68','Yirgacheffe Kochere','Kettle & Crane','Jasmine, lemon and bergamot. Brew it light and let it cool a little.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/96c73958-edba-426f-ae75-c16468793307/yirgacheffe-kochere.webp','{coffee,"single origin",ethiopia}',true,true,true,null,null,null,null,false,'Yirgacheffe Kochere | Kettle & Crane','Jasmine, lemon and bergamot. Brew it light and let it cool a little.',null,null,null,null,'2025-11-22 19:53:55.913+00','2026-12-26 19:54:03.70876+00'),
('455b6b2c-6f38-48e7-ae22-b420c2f0140d','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','c98dbca6-df4d-42a9-ab86-8112f06dd081','Uva Highlands','Chai Ridge','A dry-season Ceylon with a cool, minty edge.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/455b6b2c-6f38-48e7-ae22-b420c2f0140d/uva-highlands.webp','{tea,"black tea","assam & ceylon"}',true,true,true,null,null,null,null,false,'Uva Highlands | Chai Ridge','A dry-season Ceylon with a cool, minty edge.',null,null,null,null,'2024-10-20 19:53:55.927+00','2026-12-26 19:54:03.70876+00'),
('be599564-8ecd-4496-a7ea-23dcb0381670','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','23e34a8c-6b5a-4e56-a941-2a02b2320d26','Rwenzori Drugar','Kettle & Crane','Ugandan natural with dark cherry and a chocolate-cake middle.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/be599564-8ecd-4496-a7ea-23dcb0381670/rwenzori-drugar.webp','{coffee,"single origin","great lakes"}',true,true,true,null,null,null,null,false,'Rwenzori Drugar | Kettle & Crane','Ugandan natural with dark cherry and a chocolate-cake middle.',null,null,null,null,'2024-10-25 19:53:55.913+00','2026-12-26 19:54:03.70876+00'),
('bb3abd7b-93b2-46f4-a0d9-a3fef138a38f','de658b50-5157-4281-9fe4-277f3360b8c0','af1f6a34-1fab-4105-9d60-713d6120a0ae','823f8127-eee2-4b86-a99e-7ea39eef0626','Karura Teapot','Tawi Ceramics','Pours without dripping. We tested that for a month.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/bb3abd7b-93b2-46f4-a0d9-a3fef138a38f/karura-teapot.webp','{teaware,teapots}',true,true,true,null,null,null,null,false,'Karura Teapot | Tawi Ceramics','Pours without dripping. We tested that for a month.',null,null,null,null,'2026-08-07 19:53:55.936+00','2026-12-26 19:54:03.70876+00'),
('af3f4a3d-d2f1-4f67-a1f0-8c635a0141c5','de658b50-5157-4281-9fe4-277f3360b8c0','af1f6a34-1fab-4105-9d60-713d6120a0ae','d30d9eb1-63f8-4503-af21-9da159360242','Crane Mug','Kettle & Crane','With the bird from our sign.',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/af3f4a3d-d2f1-4f67-a1f0-8c635a0141c5/crane-mug.webp','{cups,mugs}',false,true,true,null,null,null,null,false,'Crane Mug | Kettle & Crane','With the bird from our sign.',null,null,null,null,'2026-12-18 19:53:55.936+00','2026-12-26 19:54:03.70876+00');

create table promotions (id uuid, store_id uuid, deleted_at timestamptz, environment text, name text, type text, value text, min_purchase numeric, status text, start_date date, end_date date, bundle_products jsonb, bogo_required_products jsonb, bogo_free_products jsonb, has_time_restrictions bool, time_zone text, start_time time without time zone, end_time time without time zone, apply_to_days text[], created_at timestamptz, conditions text, image text, image_mobile text, target_countries text[], usage_count int, total_discount_given numeric, attributed_revenue numeric, revenue numeric);
insert into promotions values
('257c1fe7-62de-4c04-a563-8c9592974254','de658b50-5157-4281-9fe4-277f3360b8c0',null,'production','Stock-Up Ten','discount','10%',5000,'active','2026-11-16','2027-02-09','[]','[]','[]',false,null,null,null,null,'2026-11-12 07:00:00+00','Not for gift cards.',null,null,null,215,161384,1452456,0);

create table recurring_expense_templates (id uuid, store_id uuid, category_id uuid, name text, description text, amount numeric, frequency text, start_date date, end_date date, next_due_date date, payment_method text, approval_required bool, auto_approve_threshold numeric, notes text, is_active bool, created_by uuid);
insert into recurring_expense_templates values
('ad43e15d-45cc-4c54-a988-2492fb07612f','de658b50-5157-4281-9fe4-277f3360b8c0','ed0a76ae-b85f-40d8-924d-da99a0f2e850','Shop and roastery, Ngong Lane',null,165000,'monthly','2026-10-16',null,'2027-01-14','Bank Transfer',true,0,null,true,null);

create table return_items (id uuid, environment text, return_id uuid, inventory_id uuid, product_name text, quantity_returned numeric, unit_price numeric, return_amount numeric, condition text, item_status text, rejection_reason text, restocked bool, restock_date timestamptz, media jsonb);
insert into return_items values
('f81f3e42-2026-432c-ab99-6a9666dd9c67','production','38917263-ef26-4ff7-ae49-4c286bf04513','d8317d32-abb1-406f-a5a8-79459942443d','Barista Oat Drink',1,420,420,'sellable','approved',null,true,'2026-10-05 18:26:43+00',null);

create table returns (id uuid, store_id uuid, environment text, original_sale_id uuid, online_order_id uuid, customer_id uuid, return_number text, channel text, return_type text, reason_code text, reason_description text, status text, total_return_amount numeric, refund_amount numeric, refund_method text, credit_offer_status text, credit_offer_amount numeric, notes text, return_date timestamptz, processed_at timestamptz, processed_by text, created_at timestamptz);
insert into returns values
('38917263-ef26-4ff7-ae49-4c286bf04513','de658b50-5157-4281-9fe4-277f3360b8c0','production','121c7919-994b-42e0-a05c-e22dd9f0e4d2',null,null,'RET-00001','pos','partial_refund','wrong_size','Too small for our machine.','processed',420,420,'cash',null,null,null,'2026-10-05 15:26:43+00','2026-10-05 18:26:43+00','Grace Achieng','2026-10-05 15:26:43+00'),
('cfc3223c-b3e0-4b2f-a43f-b277410daf2d','de658b50-5157-4281-9fe4-277f3360b8c0','production',null,'1562f76f-ae46-4cfc-ab46-b4d65c4f3a0f','a8f553be-7599-484d-a50c-dc2c5fdb4e2f','RET-00005','online','store_credit','wrong_size','Too small for our machine.','processed',380,380,'store_credit',null,null,null,'2026-10-22 13:16:36+00','2026-10-22 16:16:36+00','Grace Achieng','2026-10-22 13:16:36+00');

create table roles (id uuid, store_id uuid, name text, label text, description text, permissions jsonb, hierarchy_level int, can_manage_subordinates bool, created_at timestamptz, updated_at timestamptz);
insert into roles values
('75a80983-0c92-4f08-ad35-e8831d91dc6e','de658b50-5157-4281-9fe4-277f3360b8c0','owner','Store Owner','Full ownership access with all permissions','["all"]',5,true,'2026-12-26 19:53:55.438889+00',null);

create table sale_items (id uuid, store_id uuid, sale_id uuid, inventory_id uuid, quantity numeric, quantity_returned numeric, price numeric, subtotal numeric, tracking_mode text, items jsonb, created_at timestamptz);
insert into sale_items values
('6912b7c6-3b33-4532-a6a1-e5fb78d0d0bd','de658b50-5157-4281-9fe4-277f3360b8c0','f7591f5e-2e75-4427-a33c-703fdedb57a4','ae996361-2cf6-44bb-a9b4-d976fa6184d3',1,0,1360,1360,'quantity','{"id": "724a0aa4-daa9-4209-ad29-b169202afc0e", "sku": "HUY-MOU-250G-FILTE", "name": "Huye Mountain", "price": 1360, "quantity": 1, "cost_price": 720, "product_id": "724a0aa4-daa9-4209-ad29-b169202afc0e", "variant_id": "ae996361-2cf6-44bb-a9b4-d976fa6184d3", "variant_name": "250 g / Filter"}','2026-12-20 06:07:53+00'),
('42d88585-0d0e-481b-a99b-8f6d60dec248','de658b50-5157-4281-9fe4-277f3360b8c0','cdb1dc1b-f4af-43df-ad16-9baab778dc2a','3af33f0d-9728-45bc-aa83-c09b3aed2362',1,0,1290,1290,'quantity','{"id": "7983d0fe-057b-4806-a9d5-25eef33a2cdc", "sku": "LIM-WAS-250G-FILTE", "name": "Limu Washed", "price": 1290, "quantity": 1, "cost_price": 690, "product_id": "7983d0fe-057b-4806-a9d5-25eef33a2cdc", "variant_id": "3af33f0d-9728-45bc-aa83-c09b3aed2362", "variant_name": "250 g / Filter"}','2026-11-27 05:07:50+00'),
('b3c97dd1-fa5f-4332-a76f-3b9118caa6b1','de658b50-5157-4281-9fe4-277f3360b8c0','121c7919-994b-42e0-a05c-e22dd9f0e4d2','d8317d32-abb1-406f-a5a8-79459942443d',3,1,420,1260,'quantity','{"id": "06646012-1818-4a25-a8e5-e9a03b5baefb", "sku": "BAR-OAT", "name": "Barista Oat Drink", "price": 420, "quantity": 3, "cost_price": 240, "product_id": "06646012-1818-4a25-a8e5-e9a03b5baefb", "variant_id": "d8317d32-abb1-406f-a5a8-79459942443d"}','2026-09-29 16:26:43+00'),
('b0e8ee37-4c6c-443d-a882-b2056039b78d','de658b50-5157-4281-9fe4-277f3360b8c0','121c7919-994b-42e0-a05c-e22dd9f0e4d2','8d6ae13e-9b99-483c-a7b0-610a2ad0aa89',1,0,1490,1490,'quantity','{"id": "96c73958-edba-426f-ae75-c16468793307", "sku": "YIR-KOC-250G-WHOLE", "name": "Yirgacheffe Kochere", "price": 1490, "quantity": 1, "cost_price": 820, "product_id": "96c73958-edba-426f-ae75-c16468793307", "variant_id": "8d6ae13e-9b99-483c-a7b0-610a2ad0aa89", "variant_name": "250 g / Whole bean"}','2026-09-29 16:26:43+00'),
('b7866350-512c-4b32-a221-37786dfa39c7','de658b50-5157-4281-9fe4-277f3360b8c0','8346a053-f97b-44df-a14d-e64561b0bcbc','e1b42a41-34f2-41cc-affa-5a37bea959f1',1,0,1090,1090,'quantity','{"id": "be599564-8ecd-4496-a7ea-23dcb0381670", "sku": "RWE-DRU-250G-FILTE", "name": "Rwenzori Drugar", "price": 1090, "quantity": 1, "cost_price": 560, "product_id": "be599564-8ecd-4496-a7ea-23dcb0381670", "variant_id": "e1b42a41-34f2-41cc-affa-5a37bea959f1", "variant_name": "250 g / Filter"}','2026-09-27 04:42:52+00'),
('2e3b95c9-a58c-4c30-a9c7-41ec0b3531f4','de658b50-5157-4281-9fe4-277f3360b8c0','8346a053-f97b-44df-a14d-e64561b0bcbc','c5dfd6b4-cd0e-43cb-a90e-a1186220101b',1,0,790,790,'quantity','{"id": "455b6b2c-6f38-48e7-ae22-b420c2f0140d", "sku": "UVA-HIG-50G", "name": "Uva Highlands", "price": 790, "quantity": 1, "cost_price": 390, "product_id": "455b6b2c-6f38-48e7-ae22-b420c2f0140d", "variant_id": "c5dfd6b4-cd0e-43cb-a90e-a1186220101b", "variant_name": "50 g"}','2026-09-27 04:42:52+00'),
('c49aa683-edb0-4987-a9f6-cbacf032fc85','de658b50-5157-4281-9fe4-277f3360b8c0','b74f734d-4e52-4621-9660-8b20fd5dd4ad','6acd5901-a3c1-4686-ae15-85df9ae2e199',1,null,1250,1250.00,'quantity','{"price": 1250, "quantity": 1}','2026-12-26 19:56:16.040265+00');

create table sales (id uuid, store_id uuid, checkout_key uuid, customer_id uuid, created_by uuid, processed_by_name text, user_store_role text, total numeric, subtotal_before_tax numeric, tax_amount numeric, tax numeric, tax_source text, tax_breakdown jsonb, total_cogs numeric, payment_method text, payment_provider text, payment_reference text, paystack_channel text, change numeric, discount_total numeric, discount_breakdown jsonb, gift_card_amount numeric, automation_reward numeric, applied_promotions jsonb, applied_campaigns jsonb, applied_automation_rules jsonb, used_gift_cards jsonb, accounting_status text, accounting_retry_count int, last_accounting_error text, last_retry_at timestamptz, accounting_completed_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into sales values
('f7591f5e-2e75-4427-a33c-703fdedb57a4','de658b50-5157-4281-9fe4-277f3360b8c0',null,'541f3b1c-0c25-4760-aa35-71566d7656fc','6a8a7381-6d53-4a8b-b27d-b8eb9ededcbe','Brian Kiprop','cashier',1360,1172.41,187.59,null,null,null,720,'mpesa_c2b','mpesa_c2b','HPUP90SJZG',null,0,0,'{"subtotal": 1360, "final_total": 1360, "campaigns_total": 0, "total_discounts": 0, "automation_total": 0, "gift_cards_total": 0, "promotions_total": 0}',0,0,'[]','[]','[]',null,'complete',0,null,null,'2026-12-20 06:07:53+00','2026-12-20 06:07:53+00',null),
('cdb1dc1b-f4af-43df-ad16-9baab778dc2a','de658b50-5157-4281-9fe4-277f3360b8c0',null,null,'6a8a7381-6d53-4a8b-b27d-b8eb9ededcbe','Brian Kiprop','cashier',1290,1112.07,177.93,null,null,null,690,'mpesa_c2b','mpesa_c2b','XSRV1CXR5B',null,0,0,'{"subtotal": 1290, "final_total": 1290, "campaigns_total": 0, "total_discounts": 0, "automation_total": 0, "gift_cards_total": 0, "promotions_total": 0}',0,0,'[]','[]','[]',null,'complete',0,null,null,'2026-11-27 05:07:50+00','2026-11-27 05:07:50+00',null),
('121c7919-994b-42e0-a05c-e22dd9f0e4d2','de658b50-5157-4281-9fe4-277f3360b8c0',null,null,'6a8a7381-6d53-4a8b-b27d-b8eb9ededcbe','Brian Kiprop','cashier',2750,2370.69,379.31,null,null,null,1540,'cash','cash',null,null,250,0,'{"subtotal": 2750, "final_total": 2750, "campaigns_total": 0, "total_discounts": 0, "automation_total": 0, "gift_cards_total": 0, "promotions_total": 0}',0,0,'[]','[]','[]',null,'complete',0,null,null,'2026-09-29 16:26:43+00','2026-09-29 16:26:43+00',null),
('8346a053-f97b-44df-a14d-e64561b0bcbc','de658b50-5157-4281-9fe4-277f3360b8c0',null,'36ccedf4-dbe3-4d11-a590-81f05439e44b','6a8a7381-6d53-4a8b-b27d-b8eb9ededcbe','Brian Kiprop','cashier',1880,1620.69,259.31,null,null,null,950,'mpesa_c2b','mpesa_c2b','ZAYLJ7FEQL',null,0,0,'{"subtotal": 1880, "final_total": 1880, "campaigns_total": 0, "total_discounts": 0, "automation_total": 0, "gift_cards_total": 0, "promotions_total": 0}',0,0,'[]','[]','[]',null,'complete',0,null,null,'2026-09-27 04:42:52+00','2026-09-27 04:42:52+00',null),
('b74f734d-4e52-4621-9660-8b20fd5dd4ad','de658b50-5157-4281-9fe4-277f3360b8c0','8e44ae6a-e513-4106-b734-4f3689d6c2cc',null,'0b6cc79b-4987-401a-9aa1-8d9288defe60','Wanjiru Kamau','owner',1250.00,1077.59,172.41,null,null,null,520,'cash','cash',null,null,0,0,'{"subtotal": 1250.00, "final_total": 1250.00, "campaigns_total": 0, "total_discounts": 0, "automation_total": 0, "gift_cards_total": 0, "promotions_total": 0}',0,0,'[]','[]','[]',null,'pending',0,null,null,null,'2026-12-26 19:56:16.040265+00',null);

create table search_rules (id uuid, store_id uuid, query_pattern text, match_type text, action text, target_product_ids uuid[], starts_on date, ends_on date, priority numeric, is_active bool, note text, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into search_rules values
('9b36689f-b710-4eeb-a9ca-6e9d8a96ceee','de658b50-5157-4281-9fe4-277f3360b8c0','gift','contains','pin','{5841c6ea-1e69-40eb-ac3a-e2cd9852af56,3e057de5-5216-4513-ab64-247dd7927f66,7808fa1a-74b3-4bfa-a25c-8d37491df87a,346f8bf9-fa0f-42c2-a0be-3e8a35b23c9b}',null,null,1,true,'Boxes first',null,'2026-12-26 19:53:55.438889+00',null);

create table shopping_carts (id uuid, store_id uuid, environment text, customer_id uuid, product_id uuid, session_id text, quantity int, total_price numeric, unit_price numeric, created_at timestamptz, updated_at timestamptz);
insert into shopping_carts values
('33fcf38b-bb01-4b58-bb4b-60a009268d79','de658b50-5157-4281-9fe4-277f3360b8c0','production',null,'724a0aa4-daa9-4209-ad29-b169202afc0e','session_1798309835439_k71',1,1360,1360,'2026-12-26 18:23:55.438889+00','2026-12-26 18:28:55.438889+00');

create table specification_fields (id uuid, store_id uuid, template_id uuid, field_name text, field_label text, field_type text, field_options jsonb, validation_rules jsonb, is_required bool, display_order int, field_group text, help_text text, placeholder_text text, default_value text, unit_type text);
insert into specification_fields values
('c9941831-7f28-4158-aa5d-672c31a623bd','de658b50-5157-4281-9fe4-277f3360b8c0','046a6ad3-d6d4-4aae-8c87-90102dc1f61a','brand','Brand / Publisher','text','[]','{}',false,1,'Basic Info',null,null,null,null);

create table specification_templates (id uuid, store_id uuid, category_id uuid, name text, description text, is_active bool, is_system_template bool, version int, template_schema jsonb, created_by uuid, updated_by uuid, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into specification_templates values
('be581d3b-5dac-426c-9775-901690f6661f','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','Food & Beverage Spec — Beverages','Starter specification template for Beverages products.',true,true,1,'{}',null,null,null,'2026-12-26 19:53:55.438889+00','2026-12-26 19:53:55.438889+00'),
('046a6ad3-d6d4-4aae-8c87-90102dc1f61a','de658b50-5157-4281-9fe4-277f3360b8c0','e668da32-0724-4b54-a366-b37aa03d194a','Books, Media & Stationery Spec — Office Equipment','Starter specification template for Office Equipment products.',true,true,1,'{}',null,null,null,'2026-12-26 19:53:55.438889+00','2026-12-26 19:53:55.438889+00'),
('f6ca1113-96f0-4bfe-a147-24936288ef1c','de658b50-5157-4281-9fe4-277f3360b8c0','47961635-478e-4636-853a-7de8e1e933a1','General Product Spec — General','Starter specification template for General products.',true,true,1,'{}',null,null,null,'2026-12-26 19:53:55.438889+00','2026-12-26 19:53:55.438889+00');

create table store_closure_exceptions (id uuid, store_id uuid, exception_date date, exception_type text, reason text, open_time text, close_time text, is_active bool);
insert into store_closure_exceptions values
('97ce286a-2f43-49b0-af35-ae1997fe6bb3','de658b50-5157-4281-9fe4-277f3360b8c0','2027-01-07','special_hours','Cupping evening for regulars','07:00','16:00',true);

create table store_credits (id uuid, environment text, store_id uuid, customer_id uuid, amount numeric, balance numeric, status text, source_type text, source_return_id uuid, created_at timestamptz);
insert into store_credits values
('9d155627-e3a9-416a-af36-af719e0e74cd','production','de658b50-5157-4281-9fe4-277f3360b8c0','a8f553be-7599-484d-a50c-dc2c5fdb4e2f',380,380,'active','return_offer','cfc3223c-b3e0-4b2f-a43f-b277410daf2d','2026-10-22 16:16:36+00');

create table store_currencies (id uuid, store_id uuid, currency_code text, currency_name text, currency_symbol text, is_default bool, is_active bool, is_fallback bool, exchange_rate numeric, is_auto_conversion bool, auto_conversion_rate numeric, manual_rate_override numeric, region_labels jsonb, updated_at timestamptz);
insert into store_currencies values
('52e68dda-87d5-4e61-b153-14f3a65419db','de658b50-5157-4281-9fe4-277f3360b8c0','KES','Kenyan Shilling','KSh',true,true,false,1,true,1,null,null,null);

create table store_operating_hours (id uuid, store_id uuid, day_of_week int, slot_number int, open_time text, close_time text, is_closed bool, is_active bool);
insert into store_operating_hours values
('f9f368e5-43bc-4231-ad31-aa304a335279','de658b50-5157-4281-9fe4-277f3360b8c0',0,1,'09:00','17:00',false,true);

create table stores (id uuid, store_name text, store_code text, owner_id uuid, agency_id uuid, is_active bool, is_master_store bool, setup_complete bool, business_type text, description text, business_info jsonb, logo_url text, email text, phone text, website text, full_address text, address text, city text, country text, currency text, timezone text, settings jsonb, b2b_enabled bool, vendor_type text, marketplace_status text, marketplace_joined_at timestamptz, listing_status text, fulfillment_mode text, online_store_enabled bool, online_store_status text, closure_message text, accept_orders_when_closed bool, allow_order_scheduling bool, max_advance_order_days int, min_delivery_amount numeric, min_pickup_amount numeric, small_order_threshold numeric, small_order_fee numeric, latitude double precision, longitude double precision, location_source text, location_updated_at timestamptz, delivery_radius_meters int, allow_delivery bool, allow_pickup bool, stripe_connect_account_id text, stripe_connect_status text, stripe_connect_charges_enabled bool, stripe_connect_payouts_enabled bool, hmac_secret_vault_id uuid, hmac_secret_seen bool, feed_public bool, feed_token text, storage_bytes bigint, created_at timestamptz, updated_at timestamptz);
insert into stores values
('de658b50-5157-4281-9fe4-277f3360b8c0','Kettle & Crane','KETTLE','0b6cc79b-4987-401a-9aa1-8d9288defe60',null,true,false,true,'retail','Coffee roasted on Tuesdays and Fridays, single-estate teas, and the things that make both taste right.',null,null,'hello@kettleandcrane.test','+254 20 555 0142','https://kettleandcrane.test','14 Ngong Lane, Nairobi, Kenya','14 Ngong Lane','Nairobi','Kenya','KES','Africa/Nairobi','{"returns_enabled": true, "returns_window_days": 30}',false,null,null,null,null,'merchant',true,'open',null,true,false,7,0,0,null,0,'-1.2998','36.7765','manual',null,null,null,null,null,null,null,null,null,false,null,null,456702,'2023-12-26 19:53:55.438889+00','2026-12-26 19:54:03.70876+00'),
('00000000-0000-0000-0000-000000000001','Platform','PLATFORM',null,null,true,true,true,'retail',null,null,null,null,null,null,null,null,null,null,null,null,null,false,null,null,null,null,'merchant',true,'open',null,true,false,7,0,0,null,0,null,null,null,null,null,null,null,null,null,null,null,null,false,null,null,0,'2026-12-26 19:53:50.233419+00',null);

create table subcategories (id uuid, store_id uuid, category_id uuid, parent_id uuid, name text, description text, image text, active bool, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into subcategories values
('60b3dc84-1257-476b-a204-ab1cb80046b5','de658b50-5157-4281-9fe4-277f3360b8c0','0c4c8bc8-7925-4973-905f-ec2b9d26799e',null,'Espresso Machines',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/55b0659e-5186-4f4d-a272-dd2f610bf741/steamwell-capsule-mini.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('66c14346-e1e8-40fd-a580-2c99e10163b4','de658b50-5157-4281-9fe4-277f3360b8c0','af1f6a34-1fab-4105-9d60-713d6120a0ae','8306d7c3-fe9e-4956-a7eb-55d8880375c7','Drippers',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/50462e4d-4e96-4034-aa9c-8bef4c5a11c6/flatbed-brewer.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('8306d7c3-fe9e-4956-a7eb-55d8880375c7','de658b50-5157-4281-9fe4-277f3360b8c0','af1f6a34-1fab-4105-9d60-713d6120a0ae','947ac98c-98b7-4ca7-a547-fc57dc15a067','Pour-Over',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/50462e4d-4e96-4034-aa9c-8bef4c5a11c6/flatbed-brewer.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('947ac98c-98b7-4ca7-a547-fc57dc15a067','de658b50-5157-4281-9fe4-277f3360b8c0','af1f6a34-1fab-4105-9d60-713d6120a0ae',null,'Brewing',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/f2b9f84b-9fc5-40ff-ae02-668f8e333e14/bottomless-portafilter.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('8e6fdf3a-c595-4fdb-a3ef-f3f0450db7ca','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','ef1b5d3c-3c41-4b0e-a532-d8d12f356ff0','Kenya',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/e9c8fa1b-7b19-45ad-a403-fdc13c99dfbf/bungoma-ruiru-11.webp',true,null,'2024-07-09 19:53:55.87+00','2026-12-26 19:54:03.70876+00'),
('ef1b5d3c-3c41-4b0e-a532-d8d12f356ff0','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','e1eb1a0e-072d-4b30-a192-3cb472819e24','Single Origin',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/c1f8780a-82d4-4cc6-a695-22dc4f3776ce/antigua-los-volcanes.webp',true,null,'2024-07-09 19:53:55.87+00','2026-12-26 19:54:03.70876+00'),
('e1eb1a0e-072d-4b30-a192-3cb472819e24','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4',null,'Coffee',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/c1f8780a-82d4-4cc6-a695-22dc4f3776ce/antigua-los-volcanes.webp',true,null,'2024-07-09 19:53:55.87+00','2026-12-26 19:54:03.70876+00'),
('6d510a93-ccc2-4d2a-a321-165e8930d8e7','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','99d0e5eb-e88f-4f57-a6d3-106ac5497326','Filter',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/fc0c4bac-1768-4ce8-a3a6-a0068b27ef99/office-hours.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('99d0e5eb-e88f-4f57-a6d3-106ac5497326','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','e1eb1a0e-072d-4b30-a192-3cb472819e24','Blends',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/861d4c57-6819-4c58-add7-29fe937836da/copper-kettle.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('23e34a8c-6b5a-4e56-a941-2a02b2320d26','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','ef1b5d3c-3c41-4b0e-a532-d8d12f356ff0','Great Lakes',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/724a0aa4-daa9-4209-ad29-b169202afc0e/huye-mountain.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('8e794f91-88a2-4087-aa56-e87da1acde68','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','ef1b5d3c-3c41-4b0e-a532-d8d12f356ff0','Ethiopia',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/5b819f80-0461-4b6e-a5d6-2ec7e1a3af29/guji-natural.webp',true,null,'2024-07-09 19:53:55.87+00','2026-12-26 19:54:03.70876+00'),
('b8175eb4-b0fd-4ed4-a790-368688f6b838','de658b50-5157-4281-9fe4-277f3360b8c0','af1f6a34-1fab-4105-9d60-713d6120a0ae','8306d7c3-fe9e-4956-a7eb-55d8880375c7','Servers',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/29749ba0-f6d5-403a-a376-bc872ff95f1e/hourglass-brewer.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('73fbf1d0-3817-4c74-a4c0-7486071f638c','de658b50-5157-4281-9fe4-277f3360b8c0','e4de4db3-2ac2-4b92-894d-43dd917706f7',null,'Oat & Nut Drinks',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/06646012-1818-4a25-a8e5-e9a03b5baefb/barista-oat-drink.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('c98dbca6-df4d-42a9-ab86-8112f06dd081','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','1fac7af2-e797-4f40-a48a-105bd42b0391','Assam & Ceylon',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/ad05ceed-9b0c-4193-a82e-168fd9496871/assam-second-flush.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('1fac7af2-e797-4f40-a48a-105bd42b0391','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4','65d889d2-1822-4ecc-a259-8dfe1487bf15','Black Tea',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/ad05ceed-9b0c-4193-a82e-168fd9496871/assam-second-flush.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('65d889d2-1822-4ecc-a259-8dfe1487bf15','de658b50-5157-4281-9fe4-277f3360b8c0','5f944373-57ca-442f-a82b-3cc8d462c8b4',null,'Tea',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/ad05ceed-9b0c-4193-a82e-168fd9496871/assam-second-flush.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('823f8127-eee2-4b86-a99e-7ea39eef0626','de658b50-5157-4281-9fe4-277f3360b8c0','af1f6a34-1fab-4105-9d60-713d6120a0ae','9ad37fb0-ec87-4e21-a394-5fd050439b02','Teapots',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/992ea9d6-aa65-406a-a579-a4e248dd7bbb/cast-iron-teapot.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('9ad37fb0-ec87-4e21-a394-5fd050439b02','de658b50-5157-4281-9fe4-277f3360b8c0','af1f6a34-1fab-4105-9d60-713d6120a0ae',null,'Teaware',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/d391b80e-88bd-43f3-a172-e722204a42eb/bamboo-strainer.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('d30d9eb1-63f8-4503-af21-9da159360242','de658b50-5157-4281-9fe4-277f3360b8c0','af1f6a34-1fab-4105-9d60-713d6120a0ae','b6747da2-0c5f-4378-a379-2ef9dc4be056','Mugs',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/b3bb3f8a-7302-4fb4-a43f-408439a37f81/big-latte-bowl.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00'),
('b6747da2-0c5f-4378-a379-2ef9dc4be056','de658b50-5157-4281-9fe4-277f3360b8c0','af1f6a34-1fab-4105-9d60-713d6120a0ae',null,'Cups',null,'http://localhost:4000/storage/v1/object/public/media/products/de658b50-5157-4281-9fe4-277f3360b8c0/b3bb3f8a-7302-4fb4-a43f-408439a37f81/big-latte-bowl.webp',true,null,'2024-07-09 19:53:55.883+00','2026-12-26 19:54:03.70876+00');

create table super_admin_roles (user_id uuid, role text, capabilities text[]);
insert into super_admin_roles values
('fcf4b1d9-7afd-425f-b0e1-1cd198e10717','platform_owner','{all}');

create table tax_settings (id uuid, store_id uuid, default_country text, default_tax_rate numeric, prices_include_tax bool, tax_rounding_method text, auto_calculate_tax bool, display_tax_breakdown bool, require_tax_exemption_certificate bool, created_at timestamptz, updated_at timestamptz);
insert into tax_settings values
('a06f2284-7645-46dc-afb0-635138495b7e','de658b50-5157-4281-9fe4-277f3360b8c0','Kenya',16,true,'round_total',true,true,true,'2026-12-26 19:53:55.438889+00',null);

create table transactional_notification_logs (id uuid, store_id uuid, trigger_key text, status text, record_id text, created_at timestamptz);
insert into transactional_notification_logs values
('429a7c97-d0f9-4d7b-bc64-9ace7b48c28f','de658b50-5157-4281-9fe4-277f3360b8c0','order_received',null,'1abeae4c-1798-46eb-a5ec-3c12bb2ba834','2026-12-26 19:47:18+00');

create table user_stores (id uuid, user_id uuid, store_id uuid, role text, permissions jsonb, is_primary bool, is_active bool, created_at timestamptz, updated_at timestamptz);
insert into user_stores values
('cdbd5c07-29a1-40d0-8fea-2c8bd6744ddd','0b6cc79b-4987-401a-9aa1-8d9288defe60','de658b50-5157-4281-9fe4-277f3360b8c0','owner','["all"]',true,true,'2026-12-26 19:53:55.438889+00',null);

create table users (id uuid, email text, name text, avatar text, status text, store_id uuid, role text, permissions jsonb, vendor_id uuid, is_vendor bool, is_super_admin bool, is_developer bool, last_login_at timestamptz, last_active timestamptz, created_at timestamptz, updated_at timestamptz);
insert into users values
('0b6cc79b-4987-401a-9aa1-8d9288defe60','owner@demo.test','Wanjiru Kamau',null,'active','de658b50-5157-4281-9fe4-277f3360b8c0','owner','["all"]',null,false,false,false,null,null,'2026-12-26 19:53:55.438889+00','2026-12-26 19:53:55.438889+00'),
('7e79d5f8-98c0-46a7-98ba-d53f1ca634e2','admin@demo.test','Daniel Otieno',null,'active','de658b50-5157-4281-9fe4-277f3360b8c0','admin','["view_dashboard", "view_sales", "create_sales", "manage_sales", "view_inventory", "manage_inventory", "view_returns", "manage_returns", "view_customers", "manage_customers", "view_reports", "view_expenses", "manage_expenses", "view_accounting", "view_campaigns", "manage_campaigns", "view_gift_cards", "manage_gift_cards", "view_collections", "manage_collections", "view_ecommerce", "manage_ecommerce", "view_users", "manage_users", "manage_roles", "view_settings", "manage_settings", "view_activity_log", "view_integrations", "manage_integrations", "manage_api_keys", "manage_payment_providers", "view_b2b", "manage_b2b", "view_sourcing", "manage_sourcing", "view_advertising", "manage_advertising", "view_analytics", "manage_discovery", "view_pricing_rules", "manage_pricing_rules"]',null,false,false,false,null,null,'2026-12-26 19:53:55.438889+00','2026-12-26 19:53:55.438889+00'),
('6a8a7381-6d53-4a8b-b27d-b8eb9ededcbe','cashier@demo.test','Brian Kiprop',null,'active','de658b50-5157-4281-9fe4-277f3360b8c0','cashier','["view_sales", "create_sales", "view_inventory", "view_customers", "view_returns", "view_gift_cards"]',null,false,false,false,null,null,'2026-12-26 19:53:55.438889+00','2026-12-26 19:53:55.438889+00'),
('fcf4b1d9-7afd-425f-b0e1-1cd198e10717','operator@demo.test','Ruth Maina',null,'active',null,null,'[]',null,false,true,false,null,null,'2026-12-26 19:53:55.438889+00','2026-12-26 19:53:55.438889+00');

create table wishlists (id uuid, store_id uuid, environment text, customer_id uuid, product_id uuid, created_at timestamptz);
insert into wishlists values
('10b20fc5-23cd-4932-bb64-873e870825aa','de658b50-5157-4281-9fe4-277f3360b8c0','production','1a545277-9b7e-4699-aa8c-7acad634ffb0','bb3abd7b-93b2-46f4-a0d9-a3fef138a38f','2026-12-21 19:53:55.438889+00');
