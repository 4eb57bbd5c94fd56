-- A database of the last release without the storefront (142c6ff).
-- A sample of its demo: a row of each table that held any, and the rows those refer to. Never edit it to fit.

create schema app;
create schema auth;
create table app.installation (schema_hash text, schemas text[], complete bool);
insert into app.installation values ('older', '{public,app,auth}', true);

create table account_types (id text, store_id uuid, name text, category text, normal_balance text, description text);
insert into account_types values
('CASH_BANK','d70a9acc-8cb0-4a1c-8957-8969276afa74','Cash & Bank','ASSET','DEBIT','Cash on hand and bank accounts'),
('CURRENT_ASSETS','d70a9acc-8cb0-4a1c-8957-8969276afa74','Current Assets','ASSET','DEBIT','Other current assets such as returns and prepaid expenses'),
('FIXED_ASSETS','d70a9acc-8cb0-4a1c-8957-8969276afa74','Fixed Assets','ASSET','DEBIT','Long-term fixed assets like equipment and furniture'),
('ACCOUNTS_PAYABLE','d70a9acc-8cb0-4a1c-8957-8969276afa74','Accounts Payable','LIABILITY','CREDIT','Supplier payables'),
('LONG_TERM_LIABILITIES','d70a9acc-8cb0-4a1c-8957-8969276afa74','Long-term Liabilities','LIABILITY','CREDIT','Long-term debt and other non-current liabilities'),
('EQUITY','d70a9acc-8cb0-4a1c-8957-8969276afa74','Equity','EQUITY','CREDIT','Owner equity accounts'),
('RETAINED_EARNINGS','d70a9acc-8cb0-4a1c-8957-8969276afa74','Retained Earnings','EQUITY','CREDIT','Accumulated profits retained in the business'),
('ACCOUNTS_RECEIVABLE','d70a9acc-8cb0-4a1c-8957-8969276afa74','Accounts Receivable','ASSET','DEBIT','Customer receivables'),
('INVENTORY','d70a9acc-8cb0-4a1c-8957-8969276afa74','Inventory','ASSET','DEBIT','Inventory assets'),
('CURRENT_LIABILITIES','d70a9acc-8cb0-4a1c-8957-8969276afa74','Current Liabilities','LIABILITY','CREDIT','Current liabilities such as tax payable and accrued expenses'),
('SALES_REVENUE','d70a9acc-8cb0-4a1c-8957-8969276afa74','Sales Revenue','REVENUE','CREDIT','Revenue from product sales'),
('COST_OF_GOODS_SOLD','d70a9acc-8cb0-4a1c-8957-8969276afa74','Cost of Goods Sold','EXPENSE','DEBIT','Direct cost of products sold');

create table analytics_daily (store_id uuid, environment text, day date, sessions bigint, visitors bigint, new_visitors bigint, returning_visitors bigint, pageviews bigint, orders bigint, units bigint, bounced_sessions bigint, total_session_ms bigint, sessions_with_duration bigint, sessions_with_view bigint, sessions_with_cart bigint, sessions_with_checkout bigint, sessions_with_order bigint, revenue numeric, refunds numeric);
insert into analytics_daily values
('d70a9acc-8cb0-4a1c-8957-8969276afa74','production','2026-09-27',0,0,0,0,0,4,6,0,0,0,0,0,0,0,12600,0);

create table analytics_daily_dim (store_id uuid, environment text, day date, dimension text, key text, label text, sessions bigint, pageviews bigint, orders bigint, revenue numeric, events bigint);
insert into analytics_daily_dim values
('d70a9acc-8cb0-4a1c-8957-8969276afa74','production','2026-09-27','product','21e634cf-de3d-46cb-aee2-e5f767244dda','Kiambu Estate',0,0,1,1120,0);

create table api_status_checks (id uuid, checked_at timestamptz, overall text, latency_ms int, results jsonb);
insert into api_status_checks values
('8bb4e4cc-b021-4975-8ceb-1591f370528d','2026-12-26 19:55:05.891175+00','ok',50,'{"workers": {"cms": {"status": "ok", "latency_ms": 1}, "auth": {"status": "ok", "latency_ms": 3}, "events": {"status": "ok", "latency_ms": 1}, "orders": {"status": "ok", "latency_ms": 1}, "search": {"status": "ok", "latency_ms": 2}, "pricing": {"status": "ok", "latency_ms": 1}, "returns": {"status": "ok", "latency_ms": 1}, "reviews": {"status": "ok", "latency_ms": 1}, "payments": {"status": "ok", "latency_ms": 4}, "products": {"status": "ok", "latency_ms": 13}, "shipping": {"status": "ok", "latency_ms": 1}, "taxonomy": {"status": "ok", "latency_ms": 1}, "webhooks": {"status": "ok", "latency_ms": 6}, "customers": {"status": "ok", "latency_ms": 1}, "ingestion": {"status": "ok", "latency_ms": 1}, "messaging": {"status": "ok", "latency_ms": 3}, "gift-cards": {"status": "ok", "latency_ms": 2}, "mv-connect": {"status": "ok", "latency_ms": 5}, "promotions": {"status": "ok", "latency_ms": 1}, "store-info": {"status": "ok", "latency_ms": 1}, "cart-wishlist": {"status": "ok", "latency_ms": 1}, "marketplace-ads": {"status": "ok", "latency_ms": 1}, "recommendations": {"status": "ok", "latency_ms": 1}}}');

create table app.files (id uuid, bucket text, name text, file uuid, store_id uuid, person_id uuid, agency_id uuid, content_type text, size bigint, cache_seconds int, unwanted_since timestamptz, created_at timestamptz, updated_at timestamptz);
insert into app.files values
('b8d0b6c8-f07a-4cea-8a98-aa51896df7dc','media','products/d70a9acc-8cb0-4a1c-8957-8969276afa74/eb4bd120-8db5-4928-abc6-1692826e11bc/embu-hillside-ab.webp','ad2143ce-2bcc-4df0-8c89-ef0b0e0e3452','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,null,'image/webp',3704,31536000,null,'2026-12-26 19:55:01.874384+00','2026-12-26 19:55:01.874384+00');

create table app.last_address (address text);
insert into app.last_address values
('http://localhost:4000');

create table app.secrets (id uuid, name text, secret text, created_at timestamptz);
insert into app.secrets values
('5ad0995e-c43f-4cfb-8984-4bcd20a89902','webhook_signing_secret_cf76bd43-a308-4df2-a1c3-0b93d7c42442','v1.kLnUciJ87bIWZB2t.BsX92Vg50vJ3V_3FPYZ3hw.J270QuaIp7grY7r9A5etMwC83Fc2rr4jg9-rxh4RMlj2X0LmFNIvs_LAQS741-7W1rwlG90nSFOb5z0pPfgYQb5aQm7A2g','2026-12-26 19:55:05.706316+00');

create table audit_log (id uuid, store_id uuid, environment text, occurred_at timestamptz, actor_id uuid, actor_type text, actor_email text, action text, summary text, entity_type text, entity_id text, entity_label text, changed jsonb, metadata jsonb, source text, ip_address text);
insert into audit_log values
('40cf3f96-6335-413b-9425-2a4d4772c670','d70a9acc-8cb0-4a1c-8957-8969276afa74','production','2026-12-15 19:55:03.368197+00','7bdbb35c-e4f3-4cd3-98a5-ab29145ec71b','user','owner@demo.test','stores.update','Telephone number','stores','d70a9acc-8cb0-4a1c-8957-8969276afa74','Kettle & Crane',null,'{}','admin',null);

create table auth.accounts (id uuid, password_hash text, metadata jsonb, confirmed_at timestamptz, opened_by uuid, last_sign_in_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into auth.accounts values
('7ee95914-5503-4cb6-8df1-d53f62841772','scrypt$16384$8$5$Mzb4ba1IiEilcUey9nWa1Q$NFxoQVG3FkRHLvVZOz4-j3rQRrXutsY9KPJ8tn24oag','{"name": "Salim Bakari"}','2026-12-26 19:54:49.432881+00',null,null,'2026-12-26 19:54:49.432881+00','2026-12-26 19:54:49.432881+00'),
('7bdbb35c-e4f3-4cd3-98a5-ab29145ec71b','scrypt$16384$8$5$Mzb4ba1IiEilcUey9nWa1Q$NFxoQVG3FkRHLvVZOz4-j3rQRrXutsY9KPJ8tn24oag','{"name": "Wanjiru Kamau"}','2026-12-26 19:54:49.432881+00',null,'2026-12-26 19:56:26.387829+00','2026-12-26 19:54:49.432881+00','2026-12-26 19:54:49.432881+00');

create table auth.attempts (what text, count int, ends_at timestamptz);
insert into auth.attempts values
('contact:wanjiru@demo.test',1,'2026-12-26 20:55:04.584427+00');

create table b2b_approvals (id uuid, store_id uuid, environment text, buyer_account_id uuid, requested_by uuid, decided_by uuid, subject_type text, amount_cents bigint, threshold_cents bigint, currency text, requested_at timestamptz, purchase_order_id uuid, status text, decided_at timestamptz, reason text);
insert into b2b_approvals values
('77708951-a2f6-41b2-9ad8-e6e55085ea42','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','c873b461-3908-4eef-834b-bd903e6af26f','37796525-d374-410b-8e6c-93ed5e773e32',null,'purchase_order',2680000,500000,'KES','2026-12-26 19:55:06.274842+00','5d6d6f00-619b-40f9-8da8-fb7b520d5782','pending',null,null);

create table b2b_buyer_accounts (id uuid, store_id uuid, environment text, customer_id uuid, buyer_store_id uuid, payment_terms text, credit_limit numeric, credit_used numeric, tax_exempt bool, exemption_ref text, checkout_policy text, upfront_orders_required int, on_hold bool, created_at timestamptz, updated_at timestamptz);
insert into b2b_buyer_accounts values
('c873b461-3908-4eef-834b-bd903e6af26f','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','467be747-cde0-4e8f-b8cf-5831e451cca6','d70a9acc-8cb0-4a1c-8957-8969276afa74','net30',400000,55700.00,false,null,null,null,false,'2026-12-26 19:55:06.035821+00','2026-12-26 19:55:06.133188+00'),
('70c410dd-b006-43aa-b09d-0a0b093c0a01','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','0291030a-a648-4247-b091-0655894979ee',null,'prepaid',0,0,false,null,null,null,false,'2026-12-26 19:55:06.048384+00','2026-12-26 19:55:06.048384+00'),
('cf3682e9-2f30-4abd-ab8e-fceb8ec562b1','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','0415b255-db0b-46a9-b1f4-9bcf375a9d8d',null,'net15',90000,41800.00,false,null,null,null,false,'2026-12-26 19:55:06.046805+00','2026-12-26 19:55:06.173573+00'),
('2821ae05-9966-45b2-92bc-a3ef67f72598','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','65908457-355a-4845-82b1-fa57bd8cbaac',null,'net60',250000,23500.00,false,null,null,null,false,'2026-12-26 19:55:06.041544+00','2026-12-26 19:55:06.152429+00');

create table b2b_buyer_users (id uuid, store_id uuid, environment text, buyer_account_id uuid, customer_id uuid, business_unit_id uuid, role text, spend_limit_cents bigint, is_active bool, created_at timestamptz, updated_at timestamptz);
insert into b2b_buyer_users values
('37796525-d374-410b-8e6c-93ed5e773e32','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','c873b461-3908-4eef-834b-bd903e6af26f','70029564-8fa1-4c28-a81a-1e7c81cb7565',null,'buyer',500000,true,'2026-12-26 19:55:06.269709+00','2026-12-26 19:55:06.269709+00'),
('61c4a0a9-6b8e-447d-96d5-2023906c02fd','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','c873b461-3908-4eef-834b-bd903e6af26f','0817adc4-abd0-4df2-a32e-204cbcfd3688',null,'approver',null,true,'2026-12-26 19:55:06.265057+00','2026-12-26 19:55:06.265057+00');

create table b2b_catalog_assignments (id uuid, store_id uuid, environment text, catalog_id uuid, buyer_account_id uuid, business_unit_id uuid, created_at timestamptz);
insert into b2b_catalog_assignments values
('8755052a-5053-40e3-bba6-50896af60584','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','88fabad9-cefa-4680-b466-f1eeba5941ac','cf3682e9-2f30-4abd-ab8e-fceb8ec562b1',null,'2026-12-26 19:55:06.256685+00');

create table b2b_catalog_items (id uuid, store_id uuid, environment text, catalog_id uuid, variant_id uuid, created_at timestamptz);
insert into b2b_catalog_items values
('e98e72aa-177a-4c8e-a26f-3509f54953ad','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','88fabad9-cefa-4680-b466-f1eeba5941ac','f7c30cf6-e8f0-4de8-898b-76f65e7eb5f2','2026-12-26 19:55:06.256685+00');

create table b2b_catalogs (id uuid, store_id uuid, environment text, name text, description text, is_default bool, is_active bool, created_at timestamptz, updated_at timestamptz);
insert into b2b_catalogs values
('88fabad9-cefa-4680-b466-f1eeba5941ac','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','Takeaway range','Cups and lids for counters',false,true,'2026-12-26 19:55:06.256685+00','2026-12-26 19:55:06.256685+00');

create table b2b_fulfillments (id uuid, store_id uuid, environment text, purchase_order_id uuid, line_items jsonb, tracking_number text, idempotency_key text, created_at timestamptz);
insert into b2b_fulfillments values
('11d9304b-ed3f-48bb-9c41-f274046ec4ef','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','11c60199-d86e-4e4f-b29f-d7eab6d7b795','[{"quantity": 200, "variant_id": "0f000ac0-b1b5-41b2-b509-09da4e80fabe"}, {"quantity": 300, "variant_id": "f7c30cf6-e8f0-4de8-898b-76f65e7eb5f2"}, {"quantity": 400, "variant_id": "a4a2db14-0dd1-4ad0-bd8b-99994350a52a"}]',null,null,'2026-12-26 19:55:06.049779+00');

create table b2b_invoices (id uuid, store_id uuid, environment text, buyer_account_id uuid, purchase_order_id uuid, online_order_id uuid, invoice_number text, status text, amount numeric, amount_paid numeric, due_date date, payment_claimed_at timestamptz, void_reason text, created_at timestamptz);
insert into b2b_invoices values
('1f113d56-4548-48dd-8b2d-1814fe7c0500','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','c873b461-3908-4eef-834b-bd903e6af26f','11c60199-d86e-4e4f-b29f-d7eab6d7b795',null,'WINV-00001','paid',10100.00,10100.00,'2026-12-08',null,null,'2026-11-08 19:55:06.049779+00');

create table b2b_payments (id uuid, store_id uuid, environment text, invoice_id uuid, amount numeric, payment_method text, payment_reference text, created_at timestamptz);
insert into b2b_payments values
('e2f2465a-cc5b-4cc4-9fa5-f7438fa3e0dd','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','1f113d56-4548-48dd-8b2d-1814fe7c0500',10100.00,'bank',null,'2026-12-26 19:55:06.049779+00');

create table b2b_price_list_items (id uuid, store_id uuid, environment text, price_list_id uuid, variant_id uuid, unit_price numeric, moq int, pack_size int, tier_breaks jsonb, created_at timestamptz, updated_at timestamptz);
insert into b2b_price_list_items values
('2267c94e-5a7e-4c24-b7d3-704b393ba163','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','0da61d8f-412e-4a57-8b91-2b723e245511','f56c34f4-211f-407b-9f37-c7e68303fe10',24,100,50,'[{"price": 21.6, "min_qty": 1000}]','2026-12-26 19:55:05.977416+00','2026-12-26 19:55:05.977416+00');

create table b2b_price_lists (id uuid, store_id uuid, environment text, name text, currency text, is_default bool, is_active bool, created_at timestamptz, updated_at timestamptz);
insert into b2b_price_lists values
('0da61d8f-412e-4a57-8b91-2b723e245511','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','Standard wholesale','KES',true,true,'2026-12-26 19:55:05.977416+00','2026-12-26 19:55:05.977416+00');

create table b2b_purchase_orders (id uuid, store_id uuid, environment text, buyer_account_id uuid, quote_id uuid, po_number text, status text, payment_terms text, total numeric, line_items jsonb, requires_payment bool, tax_amount numeric, note text, shipping_address jsonb, cancellation_reason text, idempotency_key text, created_at timestamptz, updated_at timestamptz);
insert into b2b_purchase_orders values
('5d6d6f00-619b-40f9-8da8-fb7b520d5782','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','c873b461-3908-4eef-834b-bd903e6af26f',null,'PO-00008','issued','net30',26800.00,'[{"sku": "CUP-12", "name": "Compostable Cup 12 oz", "quantity": 400, "line_total": 5600.00, "unit_price": 14, "variant_id": "a4a2db14-0dd1-4ad0-bd8b-99994350a52a"}, {"sku": "BAG-250", "name": "Kraft Coffee Bag 250 g", "quantity": 500, "line_total": 12000.00, "unit_price": 24, "variant_id": "f56c34f4-211f-407b-9f37-c7e68303fe10"}, {"sku": "BAG-1000", "name": "Kraft Coffee Bag 1 kg", "quantity": 200, "line_total": 9200.00, "unit_price": 46, "variant_id": "1ce6579f-69d2-4f5c-89d1-b481441063bc"}]',false,0.00,null,null,null,'demo','2026-12-26 19:55:06.274842+00','2026-12-26 19:55:06.274842+00'),
('11c60199-d86e-4e4f-b29f-d7eab6d7b795','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','c873b461-3908-4eef-834b-bd903e6af26f','4860d73b-c5bb-4543-93c4-0ff5b375e323','PO-00001','fulfilled','net30',10100.00,'[{"sku": "LID-90", "name": "Fibre Lid", "quantity": 200, "line_total": 1200.00, "unit_price": 6.0000, "variant_id": "0f000ac0-b1b5-41b2-b509-09da4e80fabe"}, {"sku": "CUP-08", "name": "Compostable Cup 8 oz", "quantity": 300, "line_total": 3300.00, "unit_price": 11.0000, "variant_id": "f7c30cf6-e8f0-4de8-898b-76f65e7eb5f2"}, {"sku": "CUP-12", "name": "Compostable Cup 12 oz", "quantity": 400, "line_total": 5600.00, "unit_price": 14.0000, "variant_id": "a4a2db14-0dd1-4ad0-bd8b-99994350a52a"}]',false,0.00,null,null,null,null,'2026-11-08 19:55:06.049779+00','2026-12-26 19:55:06.089641+00'),
('473b3b47-68c0-49a5-94bd-46745ad42a20','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','2821ae05-9966-45b2-92bc-a3ef67f72598','c1897df5-1597-49ab-a289-d31a849dfde4','PO-00003','fulfilled','net60',26800.00,'[{"sku": "CUP-12", "name": "Compostable Cup 12 oz", "quantity": 400, "line_total": 5600.00, "unit_price": 14.0000, "variant_id": "a4a2db14-0dd1-4ad0-bd8b-99994350a52a"}, {"sku": "BAG-250", "name": "Kraft Coffee Bag 250 g", "quantity": 500, "line_total": 12000.00, "unit_price": 24.0000, "variant_id": "f56c34f4-211f-407b-9f37-c7e68303fe10"}, {"sku": "BAG-1000", "name": "Kraft Coffee Bag 1 kg", "quantity": 200, "line_total": 9200.00, "unit_price": 46.0000, "variant_id": "1ce6579f-69d2-4f5c-89d1-b481441063bc"}]',false,0.00,null,null,null,null,'2026-12-05 19:55:06.107537+00','2026-12-26 19:55:06.132514+00');

create table b2b_quotes (id uuid, store_id uuid, environment text, rfq_id uuid, buyer_account_id uuid, status text, line_items jsonb, currency text, subtotal numeric, tax_amount numeric, total numeric, valid_until date, created_at timestamptz, updated_at timestamptz);
insert into b2b_quotes values
('4860d73b-c5bb-4543-93c4-0ff5b375e323','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production',null,'c873b461-3908-4eef-834b-bd903e6af26f','accepted','[{"sku": "LID-90", "name": "Fibre Lid", "quantity": 200, "line_total": 1200.00, "unit_price": 6.0000, "variant_id": "0f000ac0-b1b5-41b2-b509-09da4e80fabe"}, {"sku": "CUP-08", "name": "Compostable Cup 8 oz", "quantity": 300, "line_total": 3300.00, "unit_price": 11.0000, "variant_id": "f7c30cf6-e8f0-4de8-898b-76f65e7eb5f2"}, {"sku": "CUP-12", "name": "Compostable Cup 12 oz", "quantity": 400, "line_total": 5600.00, "unit_price": 14.0000, "variant_id": "a4a2db14-0dd1-4ad0-bd8b-99994350a52a"}]','KES',10100.00,0.00,10100.00,'2027-01-09','2026-11-08 19:55:06.049779+00','2026-12-26 19:55:06.088941+00'),
('c1897df5-1597-49ab-a289-d31a849dfde4','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production',null,'2821ae05-9966-45b2-92bc-a3ef67f72598','accepted','[{"sku": "CUP-12", "name": "Compostable Cup 12 oz", "quantity": 400, "line_total": 5600.00, "unit_price": 14.0000, "variant_id": "a4a2db14-0dd1-4ad0-bd8b-99994350a52a"}, {"sku": "BAG-250", "name": "Kraft Coffee Bag 250 g", "quantity": 500, "line_total": 12000.00, "unit_price": 24.0000, "variant_id": "f56c34f4-211f-407b-9f37-c7e68303fe10"}, {"sku": "BAG-1000", "name": "Kraft Coffee Bag 1 kg", "quantity": 200, "line_total": 9200.00, "unit_price": 46.0000, "variant_id": "1ce6579f-69d2-4f5c-89d1-b481441063bc"}]','KES',26800.00,0.00,26800.00,'2027-01-09','2026-12-05 19:55:06.107537+00','2026-12-26 19:55:06.130572+00'),
('11bf8162-9b84-4004-9d5b-8633c5ad83f7','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production',null,'c873b461-3908-4eef-834b-bd903e6af26f','accepted','[{"sku": "BAG-250", "name": "Kraft Coffee Bag 250 g", "quantity": 500, "line_total": 12000.00, "unit_price": 24.0000, "variant_id": "f56c34f4-211f-407b-9f37-c7e68303fe10"}, {"sku": "BAG-1000", "name": "Kraft Coffee Bag 1 kg", "quantity": 200, "line_total": 9200.00, "unit_price": 46.0000, "variant_id": "1ce6579f-69d2-4f5c-89d1-b481441063bc"}, {"sku": "TIN-100", "name": "Tea Tin 100 g", "quantity": 300, "line_total": 34500.00, "unit_price": 115.0000, "variant_id": "50c5926a-4d3e-493d-9184-c300ecec20c0"}]','KES',55700.00,0.00,55700.00,'2027-01-09','2026-12-14 19:55:06.133188+00','2026-12-26 19:55:06.151057+00');

create table b2b_rfqs (id uuid, store_id uuid, environment text, buyer_account_id uuid, line_items jsonb, status text, created_at timestamptz, updated_at timestamptz);
insert into b2b_rfqs values
('081f004b-a39f-4322-95e7-353fd74be948','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','production','2821ae05-9966-45b2-92bc-a3ef67f72598','[{"quantity": 200, "variant_id": "0f000ac0-b1b5-41b2-b509-09da4e80fabe"}, {"quantity": 300, "variant_id": "f7c30cf6-e8f0-4de8-898b-76f65e7eb5f2"}, {"quantity": 400, "variant_id": "a4a2db14-0dd1-4ad0-bd8b-99994350a52a"}]','open','2026-12-26 19:55:06.253715+00','2026-12-26 19:55:06.253715+00');

create table barcode_inventory (id uuid, store_id uuid, variant_id uuid, barcode text, status text, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into barcode_inventory values
('f0a3b53f-a339-4d86-ab47-6a3e6706eca6','d70a9acc-8cb0-4a1c-8957-8969276afa74','1daafa5f-027b-4dff-a641-c573737ce974','STE-SOL-0001','available',null,'2026-09-26 05:00:00+00','2026-09-26 05:00:00+00');

create table campaigns (id uuid, environment text, store_id uuid, name text, type text, status text, start_date date, end_date date, budget numeric, budget_spent numeric, budget_posted numeric, budget_type text, budget_account_id uuid, discount_type text, discount_value numeric, applies_to text, channels text[], target_audience text, image text, image_mobile text, reach int, engagement int, conversions int, revenue numeric, has_time_restrictions bool, start_time time without time zone, end_time time without time zone, time_zone text, apply_to_days text[], created_at timestamptz, updated_at timestamptz);
insert into campaigns values
('5e0cf6bf-9ea6-4f93-af1c-f15d5dfbf595','production','d70a9acc-8cb0-4a1c-8957-8969276afa74','Order In, Stay Dry','seasonal','active','2026-12-02','2027-01-15',60000,35855,60000,'prepaid','e65042cf-c36f-4723-8e7a-0e7ea9dd3ade','percentage',5,'online','{email}','Everyone who ordered online this year',null,null,1548,516,172,681245,false,null,null,null,null,'2026-11-26 08:00:00+00','2026-12-26 19:54:49.432881+00');

create table categories (id uuid, store_id uuid, name text, description text, image text, active bool, created_at timestamptz, updated_at timestamptz);
insert into categories values
('e7b98f0b-c948-4338-81a9-da5f1d65c6fd','d70a9acc-8cb0-4a1c-8957-8969276afa74','Appliances',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/985fb818-694a-4a8d-a794-665b5282f45b/burrow-54.webp',true,'2026-12-26 19:54:49.432881+00','2026-12-26 19:55:02.552598+00'),
('b16fdd70-98a0-4075-99fa-ddbd74e86e66','d70a9acc-8cb0-4a1c-8957-8969276afa74','General',null,null,false,'2026-12-26 19:54:49.432881+00','2026-12-26 19:54:49.432881+00'),
('577137a9-bfb0-49a8-b173-9e7a4c31f05c','d70a9acc-8cb0-4a1c-8957-8969276afa74','Kitchen & Dining',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/8d57455f-12f3-48c9-a631-b71b64559fe5/bamboo-whisk.webp',true,'2026-12-26 19:54:49.432881+00','2026-12-26 19:55:02.552598+00'),
('7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','d70a9acc-8cb0-4a1c-8957-8969276afa74','Beverages',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/77e818fb-db97-4c78-add2-5626524c1b15/green-kirinyaga-aa.webp',true,'2026-12-26 19:54:49.432881+00','2026-12-26 19:55:02.552598+00'),
('9645024e-ec59-4b05-9af8-6bcd41337650','d70a9acc-8cb0-4a1c-8957-8969276afa74','Food & Groceries',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/470b2b41-bb37-412c-a896-1c2ef7494999/hazelnut-syrup.webp',true,'2026-12-26 19:54:49.432881+00','2026-12-26 19:55:02.552598+00'),
('d5aa6a94-f2e6-4e78-ae31-28eca4289ba4','d70a9acc-8cb0-4a1c-8957-8969276afa74','Musical Instruments',null,null,false,'2026-12-26 19:54:49.432881+00','2026-12-26 19:54:49.432881+00'),
('92bdcbb4-525d-4005-87b4-bd5e01390054','d70a9acc-8cb0-4a1c-8957-8969276afa74','Books',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/e400a8a2-136a-460f-a2ba-1369dcda1e2a/brewing-at-home.webp',true,'2026-12-26 19:54:49.432881+00','2026-12-26 19:55:02.552598+00');

create table chart_of_accounts (id uuid, store_id uuid, account_code text, account_name text, account_type_id text, description text, is_active bool, is_system_account bool, balance numeric, opening_balance numeric, created_at timestamptz, updated_at timestamptz, parent_account_id uuid);
insert into chart_of_accounts values
('e65042cf-c36f-4723-8e7a-0e7ea9dd3ade','d70a9acc-8cb0-4a1c-8957-8969276afa74','1401','Prepaid Expenses','CURRENT_ASSETS','Expenses paid in advance',true,false,120000,0,'2026-12-26 19:54:49.432881+00',null,null),
('ebc8dc7e-4bd3-4710-95a7-b3f40a19fea3','d70a9acc-8cb0-4a1c-8957-8969276afa74','1105','Marketplace Receivable','CURRENT_ASSETS','Net marketplace proceeds earned but not yet paid out',true,true,0,0,'2026-12-26 19:54:49.432881+00',null,null),
('5e19c26a-c699-4576-aeb7-c17dcd900eb7','d70a9acc-8cb0-4a1c-8957-8969276afa74','1001','Cash on Hand','CASH_BANK','Cash in tills and safes',true,true,2041429.5,0,'2026-12-26 19:54:49.432881+00',null,null),
('2fe2d61b-2ef0-417a-bd37-cd4e004ab907','d70a9acc-8cb0-4a1c-8957-8969276afa74','1002','Bank Account - Operating','CASH_BANK','Main bank account for day-to-day business',true,true,7912702.1,0,'2026-12-26 19:54:49.432881+00',null,null),
('50347ea2-a2da-436c-bb04-665ec7f7545d','d70a9acc-8cb0-4a1c-8957-8969276afa74','1003','Bank Account - Savings','CASH_BANK','Bank savings and reserves',true,false,650000,0,'2026-12-26 19:54:49.432881+00',null,null),
('39551029-afc9-44a2-8be5-d2585ba1870f','d70a9acc-8cb0-4a1c-8957-8969276afa74','1301','Equipment','FIXED_ASSETS','POS systems, computers, etc.',true,false,1420000,0,'2026-12-26 19:54:49.432881+00',null,null),
('c24c1963-7752-420c-9a59-333ee2c729ef','d70a9acc-8cb0-4a1c-8957-8969276afa74','1302','Furniture & Fixtures','FIXED_ASSETS','Shelves, counters and other furnishings',true,false,385000,0,'2026-12-26 19:54:49.432881+00',null,null),
('12b0fd30-7bae-469f-8c1a-79524f0112da','d70a9acc-8cb0-4a1c-8957-8969276afa74','2001','Accounts Payable','ACCOUNTS_PAYABLE','Money owed to suppliers',true,true,264500,0,'2026-12-26 19:54:49.432881+00',null,null),
('f779b1b8-5f29-4540-bf22-0f6d1bb54c42','d70a9acc-8cb0-4a1c-8957-8969276afa74','2201','Long-term Debt','LONG_TERM_LIABILITIES','Loans due in more than a year',true,false,900000,0,'2026-12-26 19:54:49.432881+00',null,null),
('c7f62fce-2ee1-418d-be2b-800cb08d0ef4','d70a9acc-8cb0-4a1c-8957-8969276afa74','3001','Owners Capital','EQUITY','Money and goods put in by the owners',true,false,15072999,0,'2026-12-26 19:54:49.432881+00',null,null),
('bb4fea83-9819-41e0-bf74-29d6dca684c9','d70a9acc-8cb0-4a1c-8957-8969276afa74','3002','Retained Earnings','RETAINED_EARNINGS','Profits kept in the business',true,true,1175000,0,'2026-12-26 19:54:49.432881+00',null,null),
('d9003199-eb66-4bfd-9e32-de5438dd71dc','d70a9acc-8cb0-4a1c-8957-8969276afa74','1101','Accounts Receivable','ACCOUNTS_RECEIVABLE','Money owed by customers',true,true,321700,0,'2026-12-26 19:54:49.432881+00',null,null),
('a346445a-6516-4c0b-815c-f2218bbaf131','d70a9acc-8cb0-4a1c-8957-8969276afa74','1201','Inventory - Finished Goods','INVENTORY','Goods held for sale',true,true,8051897,0,'2026-12-26 19:54:49.432881+00',null,null),
('7b59fa2a-8927-462c-b2fc-5ca44562575b','d70a9acc-8cb0-4a1c-8957-8969276afa74','2003','Gift Card Liability','CURRENT_LIABILITIES','Unredeemed value of issued gift cards',true,true,21530,0,'2026-12-26 19:54:49.432881+00',null,null),
('c2986173-b2a8-47f1-8e61-2292207602b1','d70a9acc-8cb0-4a1c-8957-8969276afa74','2300','Customer Store Credits','CURRENT_LIABILITIES','Store credit that customers can still spend',true,true,380,0,'2026-12-26 19:54:49.432881+00',null,null),
('b5b216c6-a936-469a-8b6e-bcd32c4ec5ad','d70a9acc-8cb0-4a1c-8957-8969276afa74','4001','Sales Revenue','SALES_REVENUE','Revenue from selling products',true,true,9217348.90,0,'2026-12-26 19:54:49.432881+00',null,null),
('97d146fc-9cc4-443f-a78d-bbb36222ac21','d70a9acc-8cb0-4a1c-8957-8969276afa74','5001','Cost of Goods Sold','COST_OF_GOODS_SOLD','Cost of the products sold',true,true,5021102,0,'2026-12-26 19:54:49.432881+00',null,null);

create table cms_categories (id uuid, store_id uuid, name text, slug text, description text, icon text, is_system bool, sort_order int, deleted_at timestamptz);
insert into cms_categories values
('cb706395-ff34-4729-a0da-f00bf99efc67','d70a9acc-8cb0-4a1c-8957-8969276afa74','Brew guides','brew-guides',null,'Coffee',false,1,null);

create table cms_lookbooks (id uuid, store_id uuid, title text, slug text, description text, featured_image text, featured_image_mobile text, status text, published_at timestamptz, images jsonb, deleted_at timestamptz, created_at timestamptz);
insert into cms_lookbooks values
('a207a7d1-ebea-4a17-a043-80b6c98a55df','d70a9acc-8cb0-4a1c-8957-8969276afa74','The slow morning','the-slow-morning','What stands on our own counter before the shop opens.','http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/92a5ae91-e515-4ed8-a300-44d69186c8d6/swan-kettle.webp',null,'published','2026-12-26 19:55:04.775804+00','[{"url": "http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/92a5ae91-e515-4ed8-a300-44d69186c8d6/swan-kettle.webp", "hotspots": [{"x": 52, "y": 56, "label": "Swan Kettle", "product_id": "92a5ae91-e515-4ed8-a300-44d69186c8d6"}]}, {"url": "http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/28bd1633-0fbe-4944-aca9-8dff16aabef3/ridge-dripper.webp", "hotspots": [{"x": 52, "y": 56, "label": "Ridge Dripper", "product_id": "28bd1633-0fbe-4944-aca9-8dff16aabef3"}]}, {"url": "http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/46a3d72a-9556-4844-a7ef-6a226df08abe/morning-mug.webp", "hotspots": [{"x": 52, "y": 56, "label": "Morning Mug", "product_id": "46a3d72a-9556-4844-a7ef-6a226df08abe"}]}]',null,'2026-12-26 19:55:04.775804+00');

create table cms_post_lookbooks (store_id uuid, post_id uuid, lookbook_id uuid, "position" int);
insert into cms_post_lookbooks values
('d70a9acc-8cb0-4a1c-8957-8969276afa74','bc6c8d48-859b-410c-a441-1cf78add7e7f','a207a7d1-ebea-4a17-a043-80b6c98a55df',0);

create table cms_post_products (store_id uuid, post_id uuid, product_id uuid, display_type text, "position" int);
insert into cms_post_products values
('d70a9acc-8cb0-4a1c-8957-8969276afa74','7bfce330-1df1-4aa9-acd5-c6aef495c2f6','28bd1633-0fbe-4944-aca9-8dff16aabef3','card',0);

create table cms_posts (id uuid, store_id uuid, category_id uuid, title text, slug text, excerpt text, content jsonb, featured_image text, featured_image_mobile text, author_id uuid, author_type text, status text, scheduled_at timestamptz, published_at timestamptz, seo_title text, seo_description text, seo_keywords text[], view_count int, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into cms_posts values
('bc6c8d48-859b-410c-a441-1cf78add7e7f','d70a9acc-8cb0-4a1c-8957-8969276afa74','cb706395-ff34-4729-a0da-f00bf99efc67','How to look after a grinder','look-after-a-grinder','Five minutes on a Sunday keep the burrs sharp for years.','{"time": 1797746400000, "blocks": [{"id": "h0", "data": {"text": "Five minutes on a Sunday keep the burrs sharp for years.", "level": 2}, "type": "header"}, {"id": "p1", "data": {"text": "Unplug it. Take the upper burr out and brush away what sits in the corners: old oil is what makes fresh coffee taste stale."}, "type": "paragraph"}, {"id": "p2", "data": {"text": "Never use water on steel burrs. A spoonful of dry rice is no good either; it strains the motor."}, "type": "paragraph"}], "version": "2.31.0"}',null,null,'fbd9941f-df78-4017-bc6d-99349cb060b1','user','published',null,'2026-12-20 06:00:00+00',null,null,null,97,null,'2026-12-18 12:00:00+00','2026-12-20 06:00:00+00'),
('7bfce330-1df1-4aa9-acd5-c6aef495c2f6','d70a9acc-8cb0-4a1c-8957-8969276afa74','cb706395-ff34-4729-a0da-f00bf99efc67','The three-minute pour-over','three-minute-pour-over','Fifteen grams, a steady hand, and nothing else to buy.','{"time": 1795327200000, "blocks": [{"id": "h0", "data": {"text": "Fifteen grams, a steady hand, and nothing else to buy.", "level": 2}, "type": "header"}, {"id": "p1", "data": {"text": "Weigh fifteen grams of coffee and grind it like coarse sand. Rinse the paper, so that the first thing you taste is coffee."}, "type": "paragraph"}, {"id": "p2", "data": {"text": "Pour thirty grams of water and wait half a minute. The bed rises and settles: that is the gas leaving."}, "type": "paragraph"}, {"id": "p3", "data": {"text": "Then pour in slow circles up to two hundred and fifty grams. Stop when the clock says three minutes. If it took four, grind coarser tomorrow."}, "type": "paragraph"}], "version": "2.31.0"}',null,null,'fbd9941f-df78-4017-bc6d-99349cb060b1','user','published',null,'2026-11-22 06:00:00+00',null,null,null,418,null,'2026-11-20 12:00:00+00','2026-11-22 06:00:00+00');

create table collection_items (id uuid, collection_id uuid, store_id uuid, sort_order int, created_at timestamptz, is_product bool, variant_id uuid, description text, sku text, quantity numeric, unit_price numeric, cost_price numeric, tracking_mode text, image_url text);
insert into collection_items values
('c41cddc9-23a3-4661-a51b-d4be4c6fb1b7','a31f4b20-f7db-462b-a114-3381f1ce44a5','d70a9acc-8cb0-4a1c-8957-8969276afa74',0,'2026-12-26 19:54:49.432881+00',true,'dd1731a3-4513-42d5-a90b-ced29d557527','Bungoma Ruiru 11','BUN-RUI-1KG-ESPRE',1,3530,1836,'quantity',null);

create table collection_payments (id uuid, collection_id uuid, store_id uuid, amount numeric, payment_date date, payment_method text, transaction_reference text, notes text, created_at timestamptz);
insert into collection_payments values
('ededc737-f5db-4ab1-ae70-d0391e317b19','0c9fc5eb-6880-41da-ac7d-ba4c95b7afd1','d70a9acc-8cb0-4a1c-8957-8969276afa74',48600,'2026-10-31','Bank Transfer','FT48885919',null,'2026-12-26 19:54:49.432881+00');

create table collection_types (id uuid, store_id uuid, name text, deleted_at timestamptz, description text);
insert into collection_types values
('6c37b51b-cf01-4f07-a937-be4109c5b240','d70a9acc-8cb0-4a1c-8957-8969276afa74','Office coffee',null,'Beans by the month');

create table collections (id uuid, store_id uuid, customer_id uuid, amount numeric, deleted_at timestamptz, collection_type_id uuid, reference_number text, amount_paid numeric, status text, issue_date date, due_date date, description text, notes text, tax_rate numeric, sale_id uuid, sold_at timestamptz, payment_method text, payment_reference text, invoice_pdf_url text, invoice_sent_at timestamptz, created_at timestamptz);
insert into collections values
('a31f4b20-f7db-462b-a114-3381f1ce44a5','d70a9acc-8cb0-4a1c-8957-8969276afa74','564cd3b8-2a7a-4c36-a32a-0ecc3b4d5970',5760,null,'6c37b51b-cf01-4f07-a937-be4109c5b240','KC-00142',0,'pending','2026-12-21','2027-01-20','Equipment for the office kitchen',null,null,null,null,null,null,null,null,'2026-12-21 11:00:00+00'),
('0c9fc5eb-6880-41da-ac7d-ba4c95b7afd1','d70a9acc-8cb0-4a1c-8957-8969276afa74','aad2d0ff-3a09-495e-a8c7-d5bafd836add',48600,null,'6c37b51b-cf01-4f07-a937-be4109c5b240','KC-00131',48600,'paid','2026-10-25','2026-11-24','Office coffee, monthly delivery',null,null,null,null,null,null,null,null,'2026-10-25 07:00:00+00');

create table contact_submissions (id uuid, name text, email text, subject text, message text, status text, priority text, inquiry_type text, priority_source text, priority_reason text, spam_since timestamptz, phone text, company text, source_url text, created_at timestamptz);
insert into contact_submissions values
('46f854dd-f77e-4591-aa85-9db2a0240ce7','Wanjiru Kamau','wanjiru@demo.test','Moving three shops over','We run three shops on another till. Can we bring our products and customers with us?','new','important','migration','rule','sent under the topic "migration"',null,null,null,null,'2026-12-26 19:55:04.584427+00');

create table credit_score_calculations (id uuid, store_id uuid, calculated_at timestamptz, triggered_by text, score_value int, risk_level text, baseline_status text, component_details jsonb);
insert into credit_score_calculations values
('a1acd990-1f67-41e9-8eb1-aa5b54c0e41d','d70a9acc-8cb0-4a1c-8957-8969276afa74','2026-10-24 19:55:03.722+00','scheduled',816,'excellent','establishing','{"tips": {"helping": ["You make sales at a healthy pace.", "Few purchases are returned.", "Orders ship quickly.", "A healthy share of customers comes back.", "You trade steadily from week to week.", "Your catalog is well stocked.", "Your prices leave a sound margin over cost.", "Online orders are rarely cancelled."], "improve": ["Your trading history is still short. It counts for more with every month."]}, "confidence": "establishing", "dimensions": [{"key": "commercial", "label": "Commercial performance", "score": 97.9, "weight": 35, "factors": [{"kind": "good", "text": "Sales in the last 90 days: 746"}, {"kind": "good", "text": "Gross margin in store: 38.3%"}], "applicable": true}, {"key": "operational", "label": "Operational trust", "score": 97.3, "weight": 30, "factors": [{"kind": "good", "text": "Sales that led to a return: 0.9%"}, {"kind": "good", "text": "Online orders cancelled: 3.4%"}, {"kind": "good", "text": "Average days to ship an order: 1"}], "applicable": true}, {"key": "customer", "label": "Customer & demand", "score": 100, "weight": 20, "factors": [{"kind": "good", "text": "Customers who bought more than once: 69.9%"}], "applicable": true}, {"key": "stability", "label": "Stability & standing", "score": 69.1, "weight": 15, "factors": [{"kind": "bad", "text": "Days since the first sale: 27"}, {"kind": "good", "text": "Recent weeks with a sale: 100%"}, {"kind": "good", "text": "Active items in stock: 97%"}], "applicable": true}]}');

create table custom_field_definitions (id uuid, environment text, store_id uuid, entity_type text, field_name text, field_label text, field_type text, field_options jsonb, validation_rules jsonb, is_required bool, display_order int, field_group text, help_text text, placeholder_text text, default_value text, unit_type text, is_public bool, is_active bool, owner_scope text, agency_id uuid, created_at timestamptz);
insert into custom_field_definitions values
('bcaeeb92-36d2-4e66-81a2-0cd346025e90','production','d70a9acc-8cb0-4a1c-8957-8969276afa74','products','shelf','Shelf','select','["Counter", "Front wall", "Stockroom"]',null,false,1,null,'Where staff find it in the shop',null,null,null,false,true,'store',null,'2026-12-26 19:55:04.919772+00');

create table customer_stores (customer_id uuid, store_id uuid, status text, affiliation_date timestamptz, total_purchases int, total_spent numeric, last_purchase_date timestamptz, preferred_store bool);
insert into customer_stores values
('1a14a822-f4a4-43c7-a68b-48b4491ee6ab','d70a9acc-8cb0-4a1c-8957-8969276afa74','active','2025-04-07 07:47:00+00',52,201602.0,'2026-12-25 10:04:39+00',true);

create table customer_tiers (id uuid, store_id uuid, name text, description text, color text, sort_order int, is_active bool, created_at timestamptz);
insert into customer_tiers values
('506907f4-a77b-4287-a2c5-700ffcf55d9b','d70a9acc-8cb0-4a1c-8957-8969276afa74','Gold','Spent 60,000 or more','#D4A017',1,true,'2026-12-26 19:54:49.432881+00');

create table customers (id uuid, store_id uuid, deleted_at timestamptz, environment text, name text, email text, phone text, address text, status text, tier text, total_purchases numeric, last_purchase timestamptz, join_date timestamptz, created_at timestamptz, updated_at timestamptz, rfm_segment text, days_since_last_purchase int, transaction_count int);
insert into customers values
('467be747-cde0-4e8f-b8cf-5831e451cca6','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465',null,'production','Kettle & Crane','owner@demo.test',null,null,'active',null,0,null,null,'2026-12-26 19:55:06.033371+00','2026-12-26 19:55:06.033371+00',null,null,null),
('70029564-8fa1-4c28-a81a-1e7c81cb7565','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465',null,'production','Grace Achieng','manager@demo.test',null,null,'active',null,0,null,null,'2026-12-26 19:55:06.267201+00','2026-12-26 19:55:06.267201+00',null,null,null),
('0291030a-a648-4247-b091-0655894979ee','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465',null,'production','Mlima Coffee Carts','hello@mlimacarts.test',null,null,'active',null,0,null,null,'2026-12-26 19:55:06.047726+00','2026-12-26 19:55:06.047726+00',null,null,null),
('0817adc4-abd0-4df2-a32e-204cbcfd3688','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465',null,'production','Daniel Otieno','admin@demo.test',null,null,'active',null,0,null,null,'2026-12-26 19:55:06.262526+00','2026-12-26 19:55:06.262526+00',null,null,null),
('0415b255-db0b-46a9-b1f4-9bcf375a9d8d','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465',null,'production','Tatu Bakeries','buying@tatubakeries.test',null,null,'active',null,0,null,null,'2026-12-26 19:55:06.045682+00','2026-12-26 19:55:06.045682+00',null,null,null),
('65908457-355a-4845-82b1-fa57bd8cbaac','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465',null,'production','Naivasha Lake Hotel','stores@naivashalake.test',null,null,'active',null,0,null,null,'2026-12-26 19:55:06.041018+00','2026-12-26 19:55:06.041018+00',null,null,null),
('564cd3b8-2a7a-4c36-a32a-0ecc3b4d5970','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,'production','Lantern Studio','accounts@lanternstudio.example','+254 20 000 6034','Nairobi','active',null,0,null,'2026-03-01 07:00:00+00','2026-03-01 07:00:00+00','2026-12-26 19:54:49.432881+00',null,null,null),
('aad2d0ff-3a09-495e-a8c7-d5bafd836add','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,'production','Baobab Co-Working','accounts@baobabcoworking.example','+254 20 000 4855','Nairobi','active',null,0,null,'2026-03-01 07:00:00+00','2026-03-01 07:00:00+00','2026-12-26 19:54:49.432881+00',null,null,null),
('1a14a822-f4a4-43c7-a68b-48b4491ee6ab','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,'production','Nafula Wekesa','nafula.wekesa@example.com','+254 724 000 982','70 Lang’ata, Nairobi','active','gold',52,'2026-12-25 10:04:39+00','2025-04-07 07:47:00+00','2025-04-07 07:47:00+00','2026-12-26 19:54:49.432881+00',null,1,52),
('eb65eaec-0ff5-4d1a-a750-35717416d7e7','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,'production','Wanjiku Nyaga','wanjiku.nyaga@example.com','+254 729 000 883','108 Muthaiga, Nairobi','active',null,0,null,'2026-04-03 14:43:00+00','2026-04-03 14:43:00+00','2026-12-26 19:54:49.432881+00',null,null,null),
('541f3b1c-0c25-4760-aa35-71566d7656fc','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,'production','Maria Kimathi','maria.kimathi@example.com','+254 716 000 272','158 Muthaiga, Nairobi','active','gold',23,'2026-12-22 16:23:23+00','2025-07-13 13:48:00+00','2025-07-13 13:48:00+00','2026-12-26 19:54:49.432881+00',null,4,23),
('36ccedf4-dbe3-4d11-a590-81f05439e44b','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,'production','David Ochieng','david.ochieng@example.com','+254 715 000 907','78 South B, Nairobi','active','gold',21,'2026-12-24 04:55:18+00','2024-07-10 09:20:00+00','2024-07-10 09:20:00+00','2026-12-26 19:54:49.432881+00',null,2,21),
('a8f553be-7599-484d-a50c-dc2c5fdb4e2f','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,'production','Lucy Maina','lucy.maina@example.com','+254 727 000 700','67 Kilimani, Nairobi','active','regular',6,'2026-12-13 11:31:51+00','2026-03-27 08:28:00+00','2026-03-27 08:28:00+00','2026-12-26 19:54:49.432881+00',null,13,6);

create table delivery_pricing_tiers (id uuid, store_id uuid, tier_name text, min_distance_meters int, max_distance_meters int, delivery_fee numeric, free_delivery_threshold numeric, priority int, is_active bool);
insert into delivery_pricing_tiers values
('41580460-d5d7-480e-a1a3-d56a0a27eaee','d70a9acc-8cb0-4a1c-8957-8969276afa74','Up to 5 km',0,5000,250,4000,1,true);

create table delivery_zones (id uuid, store_id uuid, zone_name text, zone_polygon jsonb, delivery_fee numeric, free_delivery_threshold numeric, priority int, color text, is_active bool);
insert into delivery_zones values
('8724b62e-ca72-47a0-a02f-8fcbf6558b9a','d70a9acc-8cb0-4a1c-8957-8969276afa74','Around the corner','{"type": "Polygon", "coordinates": [[[36.748, -1.282], [36.802, -1.276], [36.812, -1.306], [36.782, -1.324], [36.744, -1.316], [36.748, -1.282]]]}',200,3000,1,'#10B981',true);

create table deployment_config (id int, mode text, feature_overrides jsonb, branding jsonb);
insert into deployment_config values
(1,'standard','{}','{}');

create table ecommerce_message_threads (id uuid, store_id uuid, environment text, customer_id uuid, product_id uuid, order_id uuid, store_name text, store_avatar text, customer_name text, customer_email text, customer_phone text, thread_type text, subject text, status text, priority text, last_message_at timestamptz, last_message_by text, unread_count_customer int, unread_count_store int, is_archived bool, archived_at timestamptz, is_muted bool, muted_at timestamptz, is_pinned bool, pinned_at timestamptz, first_response_time_minutes numeric, customer_satisfaction numeric, created_at timestamptz, updated_at timestamptz);
insert into ecommerce_message_threads values
('11457c3e-ddd3-496b-abcf-3d837adeb1cf','d70a9acc-8cb0-4a1c-8957-8969276afa74','production','e9fd28c7-3a7e-4dce-a3bc-529e407cdbe0',null,'779c6713-d4a7-4d44-ac5b-598897b4caa0','Kettle & Crane',null,'Omar Mohamed','omar.mohamed@example.com','+254 719 000 328','order_inquiry','Can I change the grind?','active','normal','2026-12-26 18:43:00.035+00','Omar Mohamed',0,1,false,null,false,null,false,null,null,null,'2026-12-26 18:43:00.035+00','2026-12-26 19:54:49.432881+00');

create table ecommerce_messages (id uuid, store_id uuid, environment text, thread_id uuid, message_content text, message_type text, sender_type text, sender_id uuid, sender_name text, attachments jsonb, metadata jsonb, message_status text, read_at timestamptz, is_edited bool, edited_at timestamptz, is_deleted bool, is_automated bool, is_internal_note bool, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into ecommerce_messages values
('27e14b07-954e-48f3-aa39-190bcac707b0','d70a9acc-8cb0-4a1c-8957-8969276afa74','production','11457c3e-ddd3-496b-abcf-3d837adeb1cf','Hello! I just ordered and chose espresso by mistake. Can you grind it for a French press instead?','text','customer','e9fd28c7-3a7e-4dce-a3bc-529e407cdbe0','Omar Mohamed',null,null,'delivered',null,false,null,false,false,false,null,'2026-12-26 18:43:00.035+00','2026-12-26 18:43:00.035+00');

create table expense_categories (id uuid, store_id uuid, name text, budget numeric, spent numeric, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into expense_categories values
('abb28938-6456-458d-98fd-c0d4785bd6db','d70a9acc-8cb0-4a1c-8957-8969276afa74','Miscellaneous',0,0,null,'2026-12-26 19:54:49.432881+00',null),
('bb33d9cd-9862-4beb-a7c3-d6f8062c0bd4','d70a9acc-8cb0-4a1c-8957-8969276afa74','Rent & Lease',165000,495000,null,'2026-12-26 19:54:49.432881+00',null);

create table expense_category_templates (id uuid, store_id uuid, business_type text, category_name text, default_budget numeric, is_essential bool, sort_order int, description text, account_code text);
insert into expense_category_templates values
('8d56bcb0-b7b8-47f7-bf89-111add1539aa','d70a9acc-8cb0-4a1c-8957-8969276afa74','retail','Rent & Lease',0,true,1,'Rent of shops, offices and warehouses','6001');

create table expenses (id uuid, store_id uuid, deleted_at timestamptz, category_id uuid, amount numeric, date date, description text, notes text, receipt text, payment_method text, status text, approved_by text, created_at timestamptz);
insert into expenses values
('470696a0-fbb2-464f-a420-c2e4c848fb10','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,'bb33d9cd-9862-4beb-a7c3-d6f8062c0bd4',165000,'2026-12-15','Shop and roastery, Ngong Lane',null,null,'Bank Transfer','paid',null,'2026-12-15 08:27:00+00');

create table gift_card_automation_rules (id uuid, store_id uuid, name text, threshold numeric, reward numeric, status text);
insert into gift_card_automation_rules values
('84e38863-3174-4cd0-ad6d-1a54c1527e20','d70a9acc-8cb0-4a1c-8957-8969276afa74','Big basket thanks',15000,500,'active');

create table gift_cards (id uuid, store_id uuid, deleted_at timestamptz, environment text, code text, value numeric, balance numeric, status text, type text, customer_id uuid, issued_to text, issued_date date, last_used timestamptz, expiry_date date, minimum_purchase_amount numeric, maximum_usage_percentage numeric, max_redemptions int, usage_restrictions jsonb, created_at timestamptz, redemption_count int);
insert into gift_cards values
('2f52a02f-b1ad-40db-a4a5-6254cd32c6cc','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,'production','CRANE-5000',5000,5000,'active','standard','1a14a822-f4a4-43c7-a68b-48b4491ee6ab','Nafula Wekesa','2026-12-06',null,'2027-12-06',0,null,null,null,'2026-12-06 06:00:00+00',0);

create table inventory_tracking (variant_id uuid, store_id uuid, stock int, threshold int);
insert into inventory_tracking values
('f7c30cf6-e8f0-4de8-898b-76f65e7eb5f2','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465',19100,2000),
('f56c34f4-211f-407b-9f37-c7e68303fe10','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465',18500,2000),
('1daafa5f-027b-4dff-a641-c573737ce974','d70a9acc-8cb0-4a1c-8957-8969276afa74',3,1),
('dd1731a3-4513-42d5-a90b-ced29d557527','d70a9acc-8cb0-4a1c-8957-8969276afa74',10,2),
('62f52ae7-3c3f-40ef-ad2d-1222b4ed17b6','d70a9acc-8cb0-4a1c-8957-8969276afa74',12,5),
('e5c2558b-569c-4b57-aa49-fac041e639db','d70a9acc-8cb0-4a1c-8957-8969276afa74',4,2),
('ae996361-2cf6-44bb-a9b4-d976fa6184d3','d70a9acc-8cb0-4a1c-8957-8969276afa74',16,5),
('3af33f0d-9728-45bc-aa83-c09b3aed2362','d70a9acc-8cb0-4a1c-8957-8969276afa74',23,5),
('8d6ae13e-9b99-483c-a7b0-610a2ad0aa89','d70a9acc-8cb0-4a1c-8957-8969276afa74',24,5),
('d8317d32-abb1-406f-a5a8-79459942443d','d70a9acc-8cb0-4a1c-8957-8969276afa74',25,5),
('c5dfd6b4-cd0e-43cb-a90e-a1186220101b','d70a9acc-8cb0-4a1c-8957-8969276afa74',30,5),
('e1b42a41-34f2-41cc-affa-5a37bea959f1','d70a9acc-8cb0-4a1c-8957-8969276afa74',11,5),
('6acd5901-a3c1-4686-ae15-85df9ae2e199','d70a9acc-8cb0-4a1c-8957-8969276afa74',20,5);

create table invoice_payment_settings (id uuid, store_id uuid, method_name text, method_type text, instructions text, account_details jsonb, display_order int, is_active bool, show_qr_code bool, qr_code_data text, icon_name text, color_hex text);
insert into invoice_payment_settings values
('609fde84-7029-4807-8cd2-1c5755a31964','d70a9acc-8cb0-4a1c-8957-8969276afa74','Business Bank Account','bank_transfer','Transfer funds to the bank account below:

Bank Name: Demo Bank
Account Number: 0100200300
Account Name: Operating account


Amount: {AMOUNT}

Important:
1. Use the invoice reference number as your payment reference
2. Keep the transaction receipt for your records
3. Payment may take 1-2 business days to reflect
4. Contact us after payment with transaction details','{"bank_name": "Demo Bank", "account_name": "Operating account", "account_number": "0100200300"}',1,true,false,'','CreditCard','#6366f1');

create table invoice_settings (id uuid, store_id uuid, created_at timestamptz, updated_at timestamptz, prefix text, next_number int, footer text, terms text, show_logo bool, show_signature bool, tax_rate numeric, decimal_places int);
insert into invoice_settings values
('7798aad7-d4aa-4fa4-a88e-7f5af212dfa1','d70a9acc-8cb0-4a1c-8957-8969276afa74','2026-03-01 07:00:00+00',null,'KC',145,'Asante for brewing with us.','Payable within 30 days.',true,false,16,2);

create table journal_entries (id uuid, store_id uuid, status text, reference_type text, reference_id text, entry_date date, entry_number text, description text, total_debit numeric, total_credit numeric, created_by text, created_at timestamptz);
insert into journal_entries values
('2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','d70a9acc-8cb0-4a1c-8957-8969276afa74','POSTED','MANUAL',null,'2026-09-25','JE-20260925-1790312400000-q3nv','Balances brought forward',4339500,4339500,null,'2026-09-25 05:00:00+00');

create table journal_entry_lines (id uuid, journal_entry_id uuid, store_id uuid, account_id uuid, description text, debit_amount numeric, credit_amount numeric, line_number int);
insert into journal_entry_lines values
('3d00ce99-df97-485d-9630-350dcc846e63','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','d70a9acc-8cb0-4a1c-8957-8969276afa74','5e19c26a-c699-4576-aeb7-c17dcd900eb7','Tills and safe',38500,0,1),
('b6a6e1b9-059e-4edb-aba9-16a54b07b536','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','d70a9acc-8cb0-4a1c-8957-8969276afa74','2fe2d61b-2ef0-417a-bd37-cd4e004ab907','Operating account',1846000,0,2),
('6764badd-20c2-426d-91f1-174ba9aec3cf','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','d70a9acc-8cb0-4a1c-8957-8969276afa74','50347ea2-a2da-436c-bb04-665ec7f7545d','Savings',650000,0,3),
('5494dee5-f0a2-416a-84e3-2a8758162553','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','d70a9acc-8cb0-4a1c-8957-8969276afa74','39551029-afc9-44a2-8be5-d2585ba1870f','Roaster, machines and tills',1420000,0,4),
('f07d6b85-4b12-4e8d-b0da-c331546fa9a8','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','d70a9acc-8cb0-4a1c-8957-8969276afa74','c24c1963-7752-420c-9a59-333ee2c729ef','Counters and shelves',385000,0,5),
('94a313f5-beee-4ed4-8200-4ffe936f4427','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','d70a9acc-8cb0-4a1c-8957-8969276afa74','12b0fd30-7bae-469f-8c1a-79524f0112da','Green coffee, not yet paid',0,264500,6),
('53281e91-f395-4508-abc1-696ba93d5b7a','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','d70a9acc-8cb0-4a1c-8957-8969276afa74','f779b1b8-5f29-4540-bf22-0f6d1bb54c42','Roaster loan',0,900000,7),
('2fa63a31-a27a-421e-b2fa-4c54b069d934','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','d70a9acc-8cb0-4a1c-8957-8969276afa74','c7f62fce-2ee1-418d-be2b-800cb08d0ef4','Paid in by the owner',0,2000000,8),
('bf2f9fe2-4162-498c-9a62-0a49d3c28368','2dd87853-9aeb-4ec1-a5fc-7be1bcb7763b','d70a9acc-8cb0-4a1c-8957-8969276afa74','bb4fea83-9819-41e0-bf74-29d6dca684c9','Kept in the business',0,1175000,9);

create table marketplace_customer_addresses (id uuid, store_id uuid, customer_id uuid, full_name text, phone text, address_line1 text, address_line2 text, city text, state_province text, postal_code text, country text, label text, is_default bool, is_billing bool, created_at timestamptz, updated_at timestamptz);
insert into marketplace_customer_addresses values
('212ccde0-2122-4aef-a900-01a16dcfb0ab',null,'1a545277-9b7e-4699-aa8c-7acad634ffb0','Peter Ndungu','+254 712 000 345','27 Kilimani',null,'Nairobi',null,'00100','Kenya','Home',true,true,'2026-08-08 17:00:00+00','2026-12-26 19:54:49.432881+00');

create table marketplace_customers (id uuid, store_id uuid, user_id uuid, email text, full_name text, phone text, avatar_url text, verified_email bool, last_login_at timestamptz, total_orders int, total_spent numeric, lifetime_value numeric, average_order_value numeric, last_order_date timestamptz, created_at timestamptz, updated_at timestamptz);
insert into marketplace_customers values
('1a545277-9b7e-4699-aa8c-7acad634ffb0','d70a9acc-8cb0-4a1c-8957-8969276afa74','8badeeb1-f421-4f40-bbee-ade0af0a605b','shopper@demo.test','Peter Ndungu','+254 712 000 345',null,true,null,18,81305.0,81305.0,4516.94,'2026-12-22 18:27:34+00','2026-08-08 17:00:00+00','2026-12-26 19:54:49.432881+00');

create table newsletter_subscribers (id uuid, store_id uuid, environment text, email text, source text, status text, klaviyo_synced_at timestamptz, unsubscribed_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into newsletter_subscribers values
('84b78248-f84a-4e77-a964-4e70999612e1','d70a9acc-8cb0-4a1c-8957-8969276afa74','production','amani.gathogo@example.com','footer','subscribed',null,null,'2025-07-27 10:54:00+00',null);

create table online_order_items (id uuid, store_id uuid, environment text, order_id uuid, variant_id uuid, product_id uuid, quantity numeric, product_name text, product_sku text, unit_price numeric, total_price numeric, category_name text, product_options jsonb, created_at timestamptz);
insert into online_order_items values
('ebff9ef4-e34c-49d3-aa94-cec183e2692d','d70a9acc-8cb0-4a1c-8957-8969276afa74','production','75798991-ac16-4a36-a9e2-d1fc57f592fa','e5c2558b-569c-4b57-aa49-fac041e639db','f6c41162-5a45-4484-ac6a-631f2b2d846a',1,'Rainy Season','RAI-SEA-1KG-ESPRE',3740,3740,'Beverages',null,'2026-09-26 23:28:45+00');

create table online_orders (id uuid, store_id uuid, environment text, marketplace_order_group_id uuid, customer_id uuid, order_number text, total_amount numeric, payment_status text, paid_at timestamptz, accounting_status text, accounting_retry_count int, last_accounting_error text, order_status text, customer_name text, customer_email text, customer_phone text, payment_method text, tracking_number text, subtotal numeric, discount_amount numeric, shipping_amount numeric, tax_amount numeric, notes text, shipping_address jsonb, billing_address jsonb, attribution jsonb, tax_source text, last_retry_at timestamptz, accounting_completed_at timestamptz, order_date timestamptz, payment_reference text, estimated_delivery text, stock_taken bool, stock_unit_ids uuid[], shipped_at timestamptz, delivered_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into online_orders values
('779c6713-d4a7-4d44-ac5b-598897b4caa0','d70a9acc-8cb0-4a1c-8957-8969276afa74','production',null,'e9fd28c7-3a7e-4dce-a3bc-529e407cdbe0','ORD310451J87',656,'paid','2026-12-26 18:41:51.326+00','complete',0,null,'pending','Omar Mohamed','omar.mohamed@example.com','+254 719 000 328','mpesa',null,480,24,200,90.48,null,'{"city": "Nairobi", "name": "Omar Mohamed", "line1": "26 Ngong Road", "phone": "+254 719 000 328", "country": "Kenya"}','{"city": "Nairobi", "name": "Omar Mohamed", "line1": "26 Ngong Road", "country": "Kenya"}','{"discount_breakdown": {"campaign_discount": 24, "gift_card_discount": 0, "promotion_discount": 0}}',null,null,'2026-12-26 18:41:51.326+00','2026-12-26 18:40:51.326+00','M8VWNVPHWN',null,true,'{}',null,null,'2026-12-26 18:40:51.326+00','2026-12-26 18:40:51.326+00'),
('75798991-ac16-4a36-a9e2-d1fc57f592fa','d70a9acc-8cb0-4a1c-8957-8969276afa74','production',null,'09b5054d-5faf-4fe2-adb1-7607389ca76b','ORD465325UHS',4240,'paid','2026-09-28 23:28:45+00','complete',0,null,'delivered','Betty Musyoka','betty.musyoka@example.com','+254 718 000 775','cash_on_delivery','KC873247',3740,0,500,584.83,null,'{"city": "Nairobi", "name": "Betty Musyoka", "line1": "120 Hurlingham", "phone": "+254 718 000 775", "country": "Kenya"}','{"city": "Nairobi", "name": "Betty Musyoka", "line1": "120 Hurlingham", "country": "Kenya"}','{"discount_breakdown": {"campaign_discount": 0, "gift_card_discount": 0, "promotion_discount": 0}}',null,null,'2026-09-28 23:28:45+00','2026-09-26 23:28:45+00',null,null,true,'{}','2026-09-28 00:28:45+00','2026-09-28 23:28:45+00','2026-09-26 23:28:45+00','2026-09-26 23:28:45+00'),
('f0792900-bcfc-4e06-a708-c32b9b8630d8','d70a9acc-8cb0-4a1c-8957-8969276afa74','production',null,'18d946e9-556d-48de-a926-91652afea2f1','ORD207368MWW',5003,'pending',null,'pending',0,null,'shipped','Patrick Wanyama','patrick.wanyama@example.com','+254 716 000 189','cash_on_delivery','KC199372',4740,237,500,690.07,null,'{"city": "Nairobi", "name": "Patrick Wanyama", "line1": "26 Kilimani", "phone": "+254 716 000 189", "country": "Kenya"}','{"city": "Nairobi", "name": "Patrick Wanyama", "line1": "26 Kilimani", "country": "Kenya"}','{"discount_breakdown": {"campaign_discount": 237, "gift_card_discount": 0, "promotion_discount": 0}}',null,null,null,'2026-12-25 14:02:48+00',null,null,false,'{}','2026-12-26 14:02:48+00',null,'2026-12-25 14:02:48+00','2026-12-25 14:02:48+00'),
('1562f76f-ae46-4cfc-ab46-b4d65c4f3a0f','d70a9acc-8cb0-4a1c-8957-8969276afa74','production',null,'a8f553be-7599-484d-a50c-dc2c5fdb4e2f','ORD9009964SE',2710,'paid','2026-10-13 14:17:36+00','complete',0,null,'delivered','Lucy Maina','lucy.maina@example.com','+254 727 000 700','mpesa','KC814039',2360,0,350,373.79,null,'{"city": "Nairobi", "name": "Lucy Maina", "line1": "67 Kilimani", "phone": "+254 727 000 700", "country": "Kenya"}','{"city": "Nairobi", "name": "Lucy Maina", "line1": "67 Kilimani", "country": "Kenya"}','{"discount_breakdown": {"campaign_discount": 0, "gift_card_discount": 0, "promotion_discount": 0}}',null,null,'2026-10-13 14:17:36+00','2026-10-13 14:16:36+00','0VC2UNMFEP',null,true,'{}','2026-10-14 16:16:36+00','2026-10-15 14:16:36+00','2026-10-13 14:16:36+00','2026-10-13 14:16:36+00');

create table order_status_note_presets (id uuid, store_id uuid, environment text, category_id uuid, subcategory_id uuid, to_status text, name text, body text, enabled bool, send_message bool, is_system_template bool, updated_at timestamptz);
insert into order_status_note_presets values
('44436ce1-73c3-4996-a9b7-df22ac3bfab0','d70a9acc-8cb0-4a1c-8957-8969276afa74','production',null,null,'confirmed','Order confirmed','Hi {{customer_name}}, thank you for shopping with {{store_name}}. We have confirmed {{order_number}}.',false,true,true,null);

create table order_status_notes (id uuid, store_id uuid, environment text, order_id uuid, preset_id uuid, thread_id uuid, from_status text, to_status text, body text, is_customer_visible bool, created_by uuid, messaged_at timestamptz, created_at timestamptz);
insert into order_status_notes values
('209d12e4-ce94-4e01-b8e6-0295b70929cc','d70a9acc-8cb0-4a1c-8957-8969276afa74','production','f0792900-bcfc-4e06-a708-c32b9b8630d8',null,null,'processing','shipped','Your parcel is with our rider, who will call before arriving.',true,null,null,'2026-12-26 14:02:48+00');

create table payment_settings (id uuid, store_id uuid, cash bool, paystack bool, mpesa bool, stripe bool, paypal bool, bank_transfer bool, mpesa_integration_mode text, mpesa_environment text, mpesa_callback_url text, auto_reconciliation bool, default_payment_method text, minimum_amount numeric, maximum_amount numeric, created_at timestamptz, updated_at timestamptz, cash_instore bool, paystack_instore bool, stripe_instore bool, paypal_instore bool, mpesa_instore bool, mpesa_c2b_enabled bool, mpesa_c2b_instore bool, stripe_environment text, paystack_environment text, paypal_environment text, mpesa_business_number text, mpesa_c2b_timeout_minutes int, stripe_secret_key_vault_id text, bank_transfer_instore bool, stripe_default_currency text, paypal_default_currency text, mpesa_c2b_validation_enabled bool, stripe_publishable_key_vault_id text, stripe_webhook_secret_vault_id text, paypal_client_id_vault_id text, paypal_secret_vault_id text, paystack_public_key_vault_id text, paystack_secret_key_vault_id text, mpesa_api_key_vault_id text, mpesa_api_secret_vault_id text, mpesa_passkey_vault_id text);
insert into payment_settings values
('cc384678-cb21-4bf6-8441-e39cb3151370','d70a9acc-8cb0-4a1c-8957-8969276afa74',true,false,false,false,false,false,'manual','sandbox',null,false,'cash',0,null,'2026-12-26 19:54:49.432881+00',null,true,null,null,null,null,null,true,null,null,null,'555014',10,null,null,null,null,null,null,null,null,null,null,null,null,null,null);

create table pending_c2b_payments (id uuid, environment text, store_id uuid, amount numeric, phone_number text, reference_code text, transaction_id text, status text, expires_at timestamptz, confirmed_at timestamptz, sale_id uuid, created_at timestamptz);
insert into pending_c2b_payments values
('5ddbad6a-1bf2-4cd7-a9c2-cd0b0cd5aff7','production','d70a9acc-8cb0-4a1c-8957-8969276afa74',1360,'254710009054','PAY-1797746873000','HPUP90SJZG','confirmed','2026-12-20 06:16:53+00','2026-12-20 06:07:33+00','f7591f5e-2e75-4427-a33c-703fdedb57a4','2026-12-20 06:06:53+00');

create table pricing_rule_conditions (id uuid, store_id uuid, rule_id uuid, condition_type text, operator text, value text, value_array text[], created_at timestamptz);
insert into pricing_rule_conditions values
('9cd434d9-53f7-487b-a18d-d4752af56982','d70a9acc-8cb0-4a1c-8957-8969276afa74','669a5285-93e3-4352-a06b-0b382fcb2efc','customer_tier','equals','Gold',null,'2026-12-26 19:54:49.432881+00');

create table pricing_rules (id uuid, store_id uuid, environment text, name text, description text, rule_type text, discount_value numeric, priority int, currency_code text, is_active bool, applies_to text, target_ids uuid[], start_date date, end_date date, has_time_restrictions bool, start_time text, end_time text, apply_to_days text[], created_by uuid, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into pricing_rules values
('669a5285-93e3-4352-a06b-0b382fcb2efc','d70a9acc-8cb0-4a1c-8957-8969276afa74','production','Gold regulars','Five per cent for customers of the gold tier.','percentage',5,2,null,true,'all',null,null,null,false,null,null,null,'fbd9941f-df78-4017-bc6d-99349cb060b1',null,'2026-12-26 19:54:49.432881+00',null);

create table printed_receipts_log (id uuid, store_id uuid, sale_id uuid, printer_name text, print_status text, error_message text, printed_by uuid, is_reprint bool, created_at timestamptz);
insert into printed_receipts_log values
('f323bfff-bf57-4ef7-bf15-06c8221d42fe','d70a9acc-8cb0-4a1c-8957-8969276afa74','cdb1dc1b-f4af-43df-ad16-9baab778dc2a','Counter printer','success',null,'22443095-45bf-49de-bf72-ab4c1cac0e98',false,'2026-11-27 05:07:54+00');

create table product_collection_items (store_id uuid, collection_id uuid, product_id uuid, sort_order int);
insert into product_collection_items values
('d70a9acc-8cb0-4a1c-8957-8969276afa74','f1c5fdfa-e22a-4304-bdba-c2f3436b3715','9e7508f0-048b-4d27-a05c-c8fc99445c53',0);

create table product_collections (id uuid, store_id uuid, name text, slug text, description text, collection_type text, show_on_homepage bool, image text, image_mobile text, is_active bool, rules jsonb, created_at timestamptz, deleted_at timestamptz);
insert into product_collections values
('f1c5fdfa-e22a-4304-bdba-c2f3436b3715','d70a9acc-8cb0-4a1c-8957-8969276afa74','Featured','featured','Hand-picked products','featured_collections',true,null,null,true,'{}','2026-12-26 19:54:49.432881+00',null);

create table product_media (id uuid, store_id uuid, product_id uuid, variant_id uuid, url text, r2_key text, media_type text, "position" int, alt_text text, is_primary bool, file_size_bytes bigint, created_at timestamptz);
insert into product_media values
('dc7a79ae-04d7-4091-a700-9dcb1cb45c02','d70a9acc-8cb0-4a1c-8957-8969276afa74','065015e8-a1ab-44a8-a8b2-67c923b7b744',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/065015e8-a1ab-44a8-a8b2-67c923b7b744/nyeri-peaberry.webp','products/d70a9acc-8cb0-4a1c-8957-8969276afa74/065015e8-a1ab-44a8-a8b2-67c923b7b744/nyeri-peaberry.webp','image',0,'Nyeri Peaberry',true,3344,'2026-12-26 19:55:02.552598+00');

create table product_reviews (id uuid, store_id uuid, environment text, product_id uuid, rating int, status text, rejection_reason text, customer_name text, title text, body text, verified_purchase bool, media_urls text[], helpful_count int, created_at timestamptz, updated_at timestamptz);
insert into product_reviews values
('4fda3e20-68b8-42fd-af72-738f27a5659d','d70a9acc-8cb0-4a1c-8957-8969276afa74','production','58786a43-a9de-4781-ad37-6b8f30b57acf',5,'approved',null,'Thomas Mohamed','Bought the kilo this time','Cheaper by the cup, and it won’t see its second month anyway.',true,null,1,'2026-12-22 01:33:27+00',null);

create table product_specifications (id uuid, store_id uuid, variant_id uuid, template_id uuid, specification_data jsonb, status text, version int, created_at timestamptz, updated_at timestamptz);
insert into product_specifications values
('9f921225-7c0a-4d54-bcc4-7fccd4677d28','d70a9acc-8cb0-4a1c-8957-8969276afa74','62f52ae7-3c3f-40ef-ad2d-1222b4ed17b6','9662417a-7fa4-476c-8d2a-d8836492cc65','{"brand": "Kettle & Crane", "dietary": ["Vegan", "Halal", "Gluten-Free"], "storage": "Ambient", "net_weight": "250 g", "shelf_life": "12 months", "ingredients": "Nyeri Peaberry", "country_of_origin": "Kenya"}','published',1,'2026-12-26 19:55:05.361443+00','2026-12-26 19:55:05.322624+00');

create table product_variants (id uuid, store_id uuid, product_id uuid, sku text, name text, variant_attributes jsonb, is_default bool, is_active bool, price numeric, cost_price numeric, tracking_mode text, barcode text, barcode_type text, gtin text, mpn text, condition text, weight_grams int, dimensions_cm text, image text, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into product_variants values
('f7c30cf6-e8f0-4de8-898b-76f65e7eb5f2','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','458f2df7-8a21-4f4a-8051-afd6e0a57a29','CUP-08','Default',null,true,true,15,6,'quantity',null,'CODE128',null,null,null,null,null,null,null,'2026-12-26 19:55:05.977416+00',null),
('f56c34f4-211f-407b-9f37-c7e68303fe10','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','c79bda09-f28e-4229-a7d8-86a5c156e394','BAG-250','Default',null,true,true,34,14,'quantity',null,'CODE128',null,null,null,null,null,null,null,'2026-12-26 19:55:05.977416+00',null),
('1daafa5f-027b-4dff-a641-c573737ce974','d70a9acc-8cb0-4a1c-8957-8969276afa74','f41f660b-bfe8-4e5d-a808-bc90fbb8ffe4','STE-SOL','Default',null,true,true,89000,64500,'barcode',null,'CODE128',null,null,'new',null,null,null,null,'2026-05-11 19:54:50.758+00',null),
('dd1731a3-4513-42d5-a90b-ced29d557527','d70a9acc-8cb0-4a1c-8957-8969276afa74','e9c8fa1b-7b19-45ad-a403-fdc13c99dfbf','BUN-RUI-1KG-ESPRE','1 kg / Espresso','{"Size": "1 kg", "Grind": "Espresso"}',false,true,3530,1836,'quantity','2000000410364','EAN13',null,null,'new',1020,null,null,null,'2026-08-22 19:54:50.551+00',null),
('62f52ae7-3c3f-40ef-ad2d-1222b4ed17b6','d70a9acc-8cb0-4a1c-8957-8969276afa74','065015e8-a1ab-44a8-a8b2-67c923b7b744','NYE-PEA-250G-WHOLE','250 g / Whole bean','{"Size": "250 g", "Grind": "Whole bean"}',true,true,1450,760,'quantity','2000000410012','EAN13',null,null,'new',270,null,null,null,'2026-12-21 19:54:50.421+00',null),
('e5c2558b-569c-4b57-aa49-fac041e639db','d70a9acc-8cb0-4a1c-8957-8969276afa74','f6c41162-5a45-4484-ac6a-631f2b2d846a','RAI-SEA-1KG-ESPRE','1 kg / Espresso','{"Size": "1 kg", "Grind": "Espresso"}',false,true,3740,1908,'quantity','2000000411569','EAN13',null,null,'new',1020,null,null,null,'2025-08-26 19:54:50.659+00',null),
('ae996361-2cf6-44bb-a9b4-d976fa6184d3','d70a9acc-8cb0-4a1c-8957-8969276afa74','724a0aa4-daa9-4209-ad29-b169202afc0e','HUY-MOU-250G-FILTE','250 g / Filter','{"Size": "250 g", "Grind": "Filter"}',false,true,1360,720,'quantity','2000000410807','EAN13',null,null,'new',270,null,null,null,'2026-02-18 19:54:50.553+00',null),
('3af33f0d-9728-45bc-aa83-c09b3aed2362','d70a9acc-8cb0-4a1c-8957-8969276afa74','7983d0fe-057b-4806-a9d5-25eef33a2cdc','LIM-WAS-250G-FILTE','250 g / Filter','{"Size": "250 g", "Grind": "Filter"}',false,true,1290,690,'quantity','2000000410685','EAN13',null,null,'new',270,null,null,null,'2026-06-12 19:54:50.552+00',null),
('8d6ae13e-9b99-483c-a7b0-610a2ad0aa89','d70a9acc-8cb0-4a1c-8957-8969276afa74','96c73958-edba-426f-ae75-c16468793307','YIR-KOC-250G-WHOLE','250 g / Whole bean','{"Size": "250 g", "Grind": "Whole bean"}',true,true,1490,820,'quantity','2000000410494','EAN13',null,null,'new',270,null,null,null,'2025-11-22 19:54:50.552+00',null),
('d8317d32-abb1-406f-a5a8-79459942443d','d70a9acc-8cb0-4a1c-8957-8969276afa74','06646012-1818-4a25-a8e5-e9a03b5baefb','BAR-OAT','Default',null,true,true,420,240,'quantity','2000000412542','EAN13',null,null,'new',null,null,null,null,'2024-11-19 19:54:50.712+00',null),
('c5dfd6b4-cd0e-43cb-a90e-a1186220101b','d70a9acc-8cb0-4a1c-8957-8969276afa74','455b6b2c-6f38-48e7-ae22-b420c2f0140d','UVA-HIG-50G','50 g','{"Size": "50 g"}',true,true,790,390,'quantity','2000000411996','EAN13',null,null,'new',70,null,null,null,'2024-10-20 19:54:50.71+00',null),
('e1b42a41-34f2-41cc-affa-5a37bea959f1','d70a9acc-8cb0-4a1c-8957-8969276afa74','be599564-8ecd-4496-a7ea-23dcb0381670','RWE-DRU-250G-FILTE','250 g / Filter','{"Size": "250 g", "Grind": "Filter"}',false,true,1090,560,'quantity','2000000410920','EAN13',null,null,'new',270,null,null,null,'2024-10-25 19:54:50.553+00',null),
('6acd5901-a3c1-4686-ae15-85df9ae2e199','d70a9acc-8cb0-4a1c-8957-8969276afa74','af3f4a3d-d2f1-4f67-a1f0-8c635a0141c5','CRA-MUG','Default',null,true,true,1250,520,'quantity','2000000413501','EAN13',null,null,'new',null,null,null,null,'2026-12-18 19:54:50.757+00',null);

create table products (id uuid, store_id uuid, category_id uuid, subcategory_id uuid, name text, brand text, description text, description_blocks jsonb, image text, tags text[], has_variants bool, is_active bool, is_online_enabled bool, online_name text, online_description text, online_price numeric, online_sale_price numeric, featured bool, seo_title text, seo_description text, seo_keywords text[], google_product_category text, meta_product_category text, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into products values
('458f2df7-8a21-4f4a-8051-afd6e0a57a29','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465',null,null,'Compostable Cup 8 oz',null,null,null,null,null,false,true,false,null,null,null,null,false,null,null,null,null,null,null,'2026-12-26 19:55:05.977416+00',null),
('c79bda09-f28e-4229-a7d8-86a5c156e394','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465',null,null,'Kraft Coffee Bag 250 g',null,null,null,null,null,false,true,false,null,null,null,null,false,null,null,null,null,null,null,'2026-12-26 19:55:05.977416+00',null),
('f41f660b-bfe8-4e5d-a808-bc90fbb8ffe4','d70a9acc-8cb0-4a1c-8957-8969276afa74','e7b98f0b-c948-4338-81a9-da5f1d65c6fd','60b3dc84-1257-476b-a204-ab1cb80046b5','Steamwell Solo','Steamwell','One group, a steady boiler, and room for a cup on top.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/f41f660b-bfe8-4e5d-a808-bc90fbb8ffe4/steamwell-solo.webp','{"espresso machines"}',false,true,true,null,null,null,null,false,'Steamwell Solo | Steamwell','One group, a steady boiler, and room for a cup on top.',null,null,null,null,'2026-05-11 19:54:50.758+00','2026-12-26 19:55:02.552598+00'),
('28bd1633-0fbe-4944-aca9-8dff16aabef3','d70a9acc-8cb0-4a1c-8957-8969276afa74','577137a9-bfb0-49a8-b173-9e7a4c31f05c','66c14346-e1e8-40fd-a580-2c99e10163b4','Ridge Dripper','Tawi Ceramics','A ribbed cone that keeps its heat. Fired in Nairobi.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/28bd1633-0fbe-4944-aca9-8dff16aabef3/ridge-dripper.webp','{brewing,pour-over,drippers}',true,true,true,null,null,null,null,false,'Ridge Dripper | Tawi Ceramics','A ribbed cone that keeps its heat. Fired in Nairobi.',null,null,null,null,'2025-09-11 19:54:50.713+00','2026-12-26 19:55:02.552598+00'),
('e9c8fa1b-7b19-45ad-a403-fdc13c99dfbf','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','8e6fdf3a-c595-4fdb-a3ef-f3f0450db7ca','Bungoma Ruiru 11','Kettle & Crane','A sturdy western lot with walnut and caramel that likes milk.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/e9c8fa1b-7b19-45ad-a403-fdc13c99dfbf/bungoma-ruiru-11.webp','{coffee,"single origin",kenya}',true,true,true,null,null,null,null,false,'Bungoma Ruiru 11 | Kettle & Crane','A sturdy western lot with walnut and caramel that likes milk.',null,null,null,null,'2026-08-22 19:54:50.551+00','2026-12-26 19:55:02.552598+00'),
('065015e8-a1ab-44a8-a8b2-67c923b7b744','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','8e6fdf3a-c595-4fdb-a3ef-f3f0450db7ca','Nyeri Peaberry','Kettle & Crane','Blackcurrant, tomato leaf and a long brown-sugar finish. Washed SL28 from smallholders above Othaya.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/065015e8-a1ab-44a8-a8b2-67c923b7b744/nyeri-peaberry.webp','{coffee,"single origin",kenya}',true,true,true,null,null,null,null,false,'Nyeri Peaberry | Kettle & Crane','Blackcurrant, tomato leaf and a long brown-sugar finish. Washed SL28 from smallholders above Othaya.',null,null,null,null,'2026-12-21 19:54:50.421+00','2026-12-26 19:55:02.552598+00'),
('f6c41162-5a45-4484-ac6a-631f2b2d846a','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','6d510a93-ccc2-4d2a-a321-165e8930d8e7','Rainy Season','Kettle & Crane','Warm spice and raisin. We roast it from April and from October.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/f6c41162-5a45-4484-ac6a-631f2b2d846a/rainy-season.webp','{coffee,blends,filter}',true,true,true,null,null,null,880,false,'Rainy Season | Kettle & Crane','Warm spice and raisin. We roast it from April and from October.',null,null,null,null,'2025-08-26 19:54:50.659+00','2026-12-26 19:55:02.552598+00'),
('724a0aa4-daa9-4209-ad29-b169202afc0e','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','23e34a8c-6b5a-4e56-a941-2a02b2320d26','Huye Mountain','Kettle & Crane','Rwandan red bourbon with red apple, rooibos and caramel.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/724a0aa4-daa9-4209-ad29-b169202afc0e/huye-mountain.webp','{coffee,"single origin","great lakes"}',true,true,true,null,null,null,null,false,'Huye Mountain | Kettle & Crane','Rwandan red bourbon with red apple, rooibos and caramel.',null,null,null,null,'2026-02-18 19:54:50.553+00','2026-12-26 19:55:02.552598+00'),
('7983d0fe-057b-4806-a9d5-25eef33a2cdc','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','8e794f91-88a2-4087-aa56-e87da1acde68','Limu Washed','Kettle & Crane','Gentle florals over almond; the easiest way into Ethiopian coffee.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/7983d0fe-057b-4806-a9d5-25eef33a2cdc/limu-washed.webp','{coffee,"single origin",ethiopia}',true,true,true,null,null,null,null,false,'Limu Washed | Kettle & Crane','Gentle florals over almond; the easiest way into Ethiopian coffee.',null,null,null,null,'2026-06-12 19:54:50.552+00','2026-12-26 19:55:02.552598+00'),
('9e7508f0-048b-4d27-a05c-c8fc99445c53','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','8e6fdf3a-c595-4fdb-a3ef-f3f0450db7ca','Kirinyaga AA','Kettle & Crane','The cup that made us open a shop: grapefruit, cane sugar, black tea.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/9e7508f0-048b-4d27-a05c-c8fc99445c53/kirinyaga-aa.webp','{coffee,"single origin",kenya}',true,true,true,null,null,null,null,false,'Kirinyaga AA | Kettle & Crane','The cup that made us open a shop: grapefruit, cane sugar, black tea.',null,null,null,null,'2025-11-08 19:54:50.421+00','2026-12-26 19:55:02.552598+00'),
('58786a43-a9de-4781-ad37-6b8f30b57acf','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','6d510a93-ccc2-4d2a-a321-165e8930d8e7','Sunday Filter','Kettle & Crane','Made for the big pot and the long breakfast. Honey, almond, a little citrus.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/58786a43-a9de-4781-ad37-6b8f30b57acf/sunday-filter.webp','{coffee,blends,filter}',true,true,true,null,null,null,null,false,'Sunday Filter | Kettle & Crane','Made for the big pot and the long breakfast. Honey, almond, a little citrus.',null,null,null,null,'2026-12-22 19:54:50.658+00','2026-12-26 19:55:02.552598+00'),
('843c3b69-7f39-41fb-a040-6b6c204dbb34','d70a9acc-8cb0-4a1c-8957-8969276afa74','577137a9-bfb0-49a8-b173-9e7a4c31f05c','b8175eb4-b0fd-4ed4-a790-368688f6b838','Thermal Jug','Nilo','Keeps a litre hot until lunch.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/843c3b69-7f39-41fb-a040-6b6c204dbb34/thermal-jug.webp','{brewing,pour-over,servers}',false,true,true,null,null,null,null,false,'Thermal Jug | Nilo','Keeps a litre hot until lunch.',null,null,null,null,'2025-06-11 19:54:50.754+00','2026-12-26 19:55:02.552598+00'),
('96c73958-edba-426f-ae75-c16468793307','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','8e794f91-88a2-4087-aa56-e87da1acde68','Yirgacheffe Kochere','Kettle & Crane','Jasmine, lemon and bergamot. Brew it light and let it cool a little.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/96c73958-edba-426f-ae75-c16468793307/yirgacheffe-kochere.webp','{coffee,"single origin",ethiopia}',true,true,true,null,null,null,null,false,'Yirgacheffe Kochere | Kettle & Crane','Jasmine, lemon and bergamot. Brew it light and let it cool a little.',null,null,null,null,'2025-11-22 19:54:50.552+00','2026-12-26 19:55:02.552598+00'),
('06646012-1818-4a25-a8e5-e9a03b5baefb','d70a9acc-8cb0-4a1c-8957-8969276afa74','9645024e-ec59-4b05-9af8-6bcd41337650','73fbf1d0-3817-4c74-a4c0-7486071f638c','Barista Oat Drink','Mzizi','Steams like milk and doesn’t split. One litre.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/06646012-1818-4a25-a8e5-e9a03b5baefb/barista-oat-drink.webp','{"oat & nut drinks"}',false,true,true,null,null,null,null,false,'Barista Oat Drink | Mzizi','Steams like milk and doesn’t split. One litre.',null,null,null,null,'2024-11-19 19:54:50.712+00','2026-12-26 19:55:02.552598+00'),
('455b6b2c-6f38-48e7-ae22-b420c2f0140d','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','c98dbca6-df4d-42a9-ab86-8112f06dd081','Uva Highlands','Chai Ridge','A dry-season Ceylon with a cool, minty edge.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/455b6b2c-6f38-48e7-ae22-b420c2f0140d/uva-highlands.webp','{tea,"black tea","assam & ceylon"}',true,true,true,null,null,null,null,false,'Uva Highlands | Chai Ridge','A dry-season Ceylon with a cool, minty edge.',null,null,null,null,'2024-10-20 19:54:50.71+00','2026-12-26 19:55:02.552598+00'),
('be599564-8ecd-4496-a7ea-23dcb0381670','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','23e34a8c-6b5a-4e56-a941-2a02b2320d26','Rwenzori Drugar','Kettle & Crane','Ugandan natural with dark cherry and a chocolate-cake middle.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/be599564-8ecd-4496-a7ea-23dcb0381670/rwenzori-drugar.webp','{coffee,"single origin","great lakes"}',true,true,true,null,null,null,null,false,'Rwenzori Drugar | Kettle & Crane','Ugandan natural with dark cherry and a chocolate-cake middle.',null,null,null,null,'2024-10-25 19:54:50.553+00','2026-12-26 19:55:02.552598+00'),
('33d4c3ea-8635-4d18-a48d-0b1e39b59ff8','d70a9acc-8cb0-4a1c-8957-8969276afa74','92bdcbb4-525d-4005-87b4-bd5e01390054','81fb0524-2161-4ca6-a9de-a8a9190f4e18','The Tea Road','Crane Press','From Kericho to Kolkata by train, with a flask.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/33d4c3ea-8635-4d18-a48d-0b1e39b59ff8/the-tea-road.webp','{"coffee & tea"}',false,true,true,null,null,null,null,false,'The Tea Road | Crane Press','From Kericho to Kolkata by train, with a flask.',null,null,null,null,'2025-05-09 19:54:50.803+00','2026-12-26 19:55:02.552598+00'),
('af3f4a3d-d2f1-4f67-a1f0-8c635a0141c5','d70a9acc-8cb0-4a1c-8957-8969276afa74','577137a9-bfb0-49a8-b173-9e7a4c31f05c','d30d9eb1-63f8-4503-af21-9da159360242','Crane Mug','Kettle & Crane','With the bird from our sign.',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/af3f4a3d-d2f1-4f67-a1f0-8c635a0141c5/crane-mug.webp','{cups,mugs}',false,true,true,null,null,null,null,false,'Crane Mug | Kettle & Crane','With the bird from our sign.',null,null,null,null,'2026-12-18 19:54:50.757+00','2026-12-26 19:55:02.552598+00');

create table promotions (id uuid, store_id uuid, deleted_at timestamptz, environment text, name text, type text, value text, min_purchase numeric, status text, start_date date, end_date date, bundle_products jsonb, bogo_required_products jsonb, bogo_free_products jsonb, has_time_restrictions bool, time_zone text, start_time time without time zone, end_time time without time zone, apply_to_days text[], created_at timestamptz, conditions text, image text, image_mobile text, target_countries text[], usage_count int, total_discount_given numeric, attributed_revenue numeric, revenue numeric);
insert into promotions values
('257c1fe7-62de-4c04-a563-8c9592974254','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,'production','Stock-Up Ten','discount','10%',5000,'active','2026-11-16','2027-02-09','[]','[]','[]',false,null,null,null,null,'2026-11-12 07:00:00+00','Not for gift cards.',null,null,null,215,161384,1452456,0);

create table recurring_expense_templates (id uuid, store_id uuid, category_id uuid, name text, description text, amount numeric, frequency text, start_date date, end_date date, next_due_date date, payment_method text, approval_required bool, auto_approve_threshold numeric, notes text, is_active bool, created_by uuid);
insert into recurring_expense_templates values
('ad43e15d-45cc-4c54-a988-2492fb07612f','d70a9acc-8cb0-4a1c-8957-8969276afa74','bb33d9cd-9862-4beb-a7c3-d6f8062c0bd4','Shop and roastery, Ngong Lane',null,165000,'monthly','2026-10-16',null,'2027-01-14','Bank Transfer',true,0,null,true,null);

create table return_items (id uuid, environment text, return_id uuid, source_item_id uuid, inventory_id uuid, product_name text, image text, quantity_returned numeric, unit_price numeric, return_amount numeric, tax_amount numeric, added_tax numeric, condition text, item_status text, rejection_reason text, restocked bool, restock_date timestamptz, media jsonb);
insert into return_items values
('f81f3e42-2026-432c-ab99-6a9666dd9c67','production','38917263-ef26-4ff7-ae49-4c286bf04513','b3c97dd1-fa5f-4332-a76f-3b9118caa6b1','d8317d32-abb1-406f-a5a8-79459942443d','Barista Oat Drink',null,1,420,420,57.93,0,'sellable','approved',null,true,'2026-10-05 18:26:43+00',null);

create table returns (id uuid, store_id uuid, environment text, original_sale_id uuid, online_order_id uuid, exchange_sale_id uuid, customer_id uuid, idempotency_key uuid, return_number text, channel text, return_type text, reason_code text, reason_description text, status text, total_return_amount numeric, refund_amount numeric, refund_method text, gift_card_refund numeric, credit_offer_status text, credit_offer_amount numeric, notes text, return_date timestamptz, processed_at timestamptz, processed_by text, created_at timestamptz);
insert into returns values
('38917263-ef26-4ff7-ae49-4c286bf04513','d70a9acc-8cb0-4a1c-8957-8969276afa74','production','121c7919-994b-42e0-a05c-e22dd9f0e4d2',null,null,null,null,'RET-00001','pos','partial_refund','wrong_size','Too small for our machine.','processed',420,420,'cash',0,null,null,null,'2026-10-05 15:26:43+00','2026-10-05 18:26:43+00','Grace Achieng','2026-10-05 15:26:43+00'),
('cfc3223c-b3e0-4b2f-a43f-b277410daf2d','d70a9acc-8cb0-4a1c-8957-8969276afa74','production',null,'1562f76f-ae46-4cfc-ab46-b4d65c4f3a0f',null,'a8f553be-7599-484d-a50c-dc2c5fdb4e2f',null,'RET-00005','online','store_credit','wrong_size','Too small for our machine.','processed',380,380,'store_credit',0,null,null,null,'2026-10-22 13:16:36+00','2026-10-22 16:16:36+00','Grace Achieng','2026-10-22 13:16:36+00');

create table roles (id uuid, store_id uuid, name text, label text, description text, permissions jsonb, hierarchy_level int, can_manage_subordinates bool, created_at timestamptz, updated_at timestamptz);
insert into roles values
('7179ede5-b4e4-481c-889f-ec062673f059','d70a9acc-8cb0-4a1c-8957-8969276afa74','owner','Store Owner','Full ownership access with all permissions','["all"]',5,true,'2026-12-26 19:54:49.432881+00',null);

create table sale_items (id uuid, store_id uuid, sale_id uuid, inventory_id uuid, quantity numeric, quantity_returned numeric, price numeric, subtotal numeric, tracking_mode text, items jsonb, created_at timestamptz);
insert into sale_items values
('6912b7c6-3b33-4532-a6a1-e5fb78d0d0bd','d70a9acc-8cb0-4a1c-8957-8969276afa74','f7591f5e-2e75-4427-a33c-703fdedb57a4','ae996361-2cf6-44bb-a9b4-d976fa6184d3',1,0,1360,1360,'quantity','{"id": "724a0aa4-daa9-4209-ad29-b169202afc0e", "sku": "HUY-MOU-250G-FILTE", "name": "Huye Mountain", "price": 1360, "quantity": 1, "cost_price": 720, "product_id": "724a0aa4-daa9-4209-ad29-b169202afc0e", "variant_id": "ae996361-2cf6-44bb-a9b4-d976fa6184d3", "variant_name": "250 g / Filter"}','2026-12-20 06:07:53+00'),
('42d88585-0d0e-481b-a99b-8f6d60dec248','d70a9acc-8cb0-4a1c-8957-8969276afa74','cdb1dc1b-f4af-43df-ad16-9baab778dc2a','3af33f0d-9728-45bc-aa83-c09b3aed2362',1,0,1290,1290,'quantity','{"id": "7983d0fe-057b-4806-a9d5-25eef33a2cdc", "sku": "LIM-WAS-250G-FILTE", "name": "Limu Washed", "price": 1290, "quantity": 1, "cost_price": 690, "product_id": "7983d0fe-057b-4806-a9d5-25eef33a2cdc", "variant_id": "3af33f0d-9728-45bc-aa83-c09b3aed2362", "variant_name": "250 g / Filter"}','2026-11-27 05:07:50+00'),
('b0e8ee37-4c6c-443d-a882-b2056039b78d','d70a9acc-8cb0-4a1c-8957-8969276afa74','121c7919-994b-42e0-a05c-e22dd9f0e4d2','8d6ae13e-9b99-483c-a7b0-610a2ad0aa89',1,0,1490,1490,'quantity','{"id": "96c73958-edba-426f-ae75-c16468793307", "sku": "YIR-KOC-250G-WHOLE", "name": "Yirgacheffe Kochere", "price": 1490, "quantity": 1, "cost_price": 820, "product_id": "96c73958-edba-426f-ae75-c16468793307", "variant_id": "8d6ae13e-9b99-483c-a7b0-610a2ad0aa89", "variant_name": "250 g / Whole bean"}','2026-09-29 16:26:43+00'),
('b3c97dd1-fa5f-4332-a76f-3b9118caa6b1','d70a9acc-8cb0-4a1c-8957-8969276afa74','121c7919-994b-42e0-a05c-e22dd9f0e4d2','d8317d32-abb1-406f-a5a8-79459942443d',3,1,420,1260,'quantity','{"id": "06646012-1818-4a25-a8e5-e9a03b5baefb", "sku": "BAR-OAT", "name": "Barista Oat Drink", "price": 420, "quantity": 3, "cost_price": 240, "product_id": "06646012-1818-4a25-a8e5-e9a03b5baefb", "variant_id": "d8317d32-abb1-406f-a5a8-79459942443d"}','2026-09-29 16:26:43+00'),
('b7866350-512c-4b32-a221-37786dfa39c7','d70a9acc-8cb0-4a1c-8957-8969276afa74','8346a053-f97b-44df-a14d-e64561b0bcbc','e1b42a41-34f2-41cc-affa-5a37bea959f1',1,0,1090,1090,'quantity','{"id": "be599564-8ecd-4496-a7ea-23dcb0381670", "sku": "RWE-DRU-250G-FILTE", "name": "Rwenzori Drugar", "price": 1090, "quantity": 1, "cost_price": 560, "product_id": "be599564-8ecd-4496-a7ea-23dcb0381670", "variant_id": "e1b42a41-34f2-41cc-affa-5a37bea959f1", "variant_name": "250 g / Filter"}','2026-09-27 04:42:52+00'),
('2e3b95c9-a58c-4c30-a9c7-41ec0b3531f4','d70a9acc-8cb0-4a1c-8957-8969276afa74','8346a053-f97b-44df-a14d-e64561b0bcbc','c5dfd6b4-cd0e-43cb-a90e-a1186220101b',1,0,790,790,'quantity','{"id": "455b6b2c-6f38-48e7-ae22-b420c2f0140d", "sku": "UVA-HIG-50G", "name": "Uva Highlands", "price": 790, "quantity": 1, "cost_price": 390, "product_id": "455b6b2c-6f38-48e7-ae22-b420c2f0140d", "variant_id": "c5dfd6b4-cd0e-43cb-a90e-a1186220101b", "variant_name": "50 g"}','2026-09-27 04:42:52+00'),
('d76c2fff-e7a3-4cfc-8591-2d8bd876b859','d70a9acc-8cb0-4a1c-8957-8969276afa74','43ad2a3c-6b47-4775-a50a-a6f996151eb7','6acd5901-a3c1-4686-ae15-85df9ae2e199',1,null,1250,1250.00,'quantity','{"price": 1250, "quantity": 1}','2026-12-26 19:56:27.368414+00');

create table sales (id uuid, store_id uuid, checkout_key uuid, customer_id uuid, created_by uuid, processed_by_name text, user_store_role text, total numeric, subtotal_before_tax numeric, tax_amount numeric, tax numeric, tax_source text, tax_breakdown jsonb, total_cogs numeric, payment_method text, payment_provider text, payment_reference text, paystack_channel text, change numeric, discount_total numeric, discount_breakdown jsonb, gift_card_amount numeric, automation_reward numeric, applied_promotions jsonb, applied_campaigns jsonb, applied_automation_rules jsonb, used_gift_cards jsonb, accounting_status text, accounting_retry_count int, last_accounting_error text, last_retry_at timestamptz, accounting_completed_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into sales values
('f7591f5e-2e75-4427-a33c-703fdedb57a4','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,'541f3b1c-0c25-4760-aa35-71566d7656fc','22443095-45bf-49de-bf72-ab4c1cac0e98','Brian Kiprop','cashier',1360,1172.41,187.59,null,null,null,720,'mpesa_c2b','mpesa_c2b','HPUP90SJZG',null,0,0,'{"subtotal": 1360, "final_total": 1360, "campaigns_total": 0, "total_discounts": 0, "automation_total": 0, "gift_cards_total": 0, "promotions_total": 0}',0,0,'[]','[]','[]',null,'complete',0,null,null,'2026-12-20 06:07:53+00','2026-12-20 06:07:53+00',null),
('cdb1dc1b-f4af-43df-ad16-9baab778dc2a','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,null,'22443095-45bf-49de-bf72-ab4c1cac0e98','Brian Kiprop','cashier',1290,1112.07,177.93,null,null,null,690,'mpesa_c2b','mpesa_c2b','XSRV1CXR5B',null,0,0,'{"subtotal": 1290, "final_total": 1290, "campaigns_total": 0, "total_discounts": 0, "automation_total": 0, "gift_cards_total": 0, "promotions_total": 0}',0,0,'[]','[]','[]',null,'complete',0,null,null,'2026-11-27 05:07:50+00','2026-11-27 05:07:50+00',null),
('121c7919-994b-42e0-a05c-e22dd9f0e4d2','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,null,'22443095-45bf-49de-bf72-ab4c1cac0e98','Brian Kiprop','cashier',2750,2370.69,379.31,null,null,null,1540,'cash','cash',null,null,250,0,'{"subtotal": 2750, "final_total": 2750, "campaigns_total": 0, "total_discounts": 0, "automation_total": 0, "gift_cards_total": 0, "promotions_total": 0}',0,0,'[]','[]','[]',null,'complete',0,null,null,'2026-09-29 16:26:43+00','2026-09-29 16:26:43+00',null),
('8346a053-f97b-44df-a14d-e64561b0bcbc','d70a9acc-8cb0-4a1c-8957-8969276afa74',null,'36ccedf4-dbe3-4d11-a590-81f05439e44b','22443095-45bf-49de-bf72-ab4c1cac0e98','Brian Kiprop','cashier',1880,1620.69,259.31,null,null,null,950,'mpesa_c2b','mpesa_c2b','ZAYLJ7FEQL',null,0,0,'{"subtotal": 1880, "final_total": 1880, "campaigns_total": 0, "total_discounts": 0, "automation_total": 0, "gift_cards_total": 0, "promotions_total": 0}',0,0,'[]','[]','[]',null,'complete',0,null,null,'2026-09-27 04:42:52+00','2026-09-27 04:42:52+00',null),
('43ad2a3c-6b47-4775-a50a-a6f996151eb7','d70a9acc-8cb0-4a1c-8957-8969276afa74','846bfacd-a340-4650-bf09-4f38ec455b2c',null,'7bdbb35c-e4f3-4cd3-98a5-ab29145ec71b','Wanjiru Kamau','owner',1250.00,1077.59,172.41,null,null,null,520,'cash','cash',null,null,0,0,'{"subtotal": 1250.00, "final_total": 1250.00, "campaigns_total": 0, "total_discounts": 0, "automation_total": 0, "gift_cards_total": 0, "promotions_total": 0}',0,0,'[]','[]','[]',null,'pending',0,null,null,null,'2026-12-26 19:56:27.368414+00',null);

create table search_rules (id uuid, store_id uuid, query_pattern text, match_type text, action text, target_product_ids uuid[], starts_on date, ends_on date, priority numeric, is_active bool, note text, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into search_rules values
('9b36689f-b710-4eeb-a9ca-6e9d8a96ceee','d70a9acc-8cb0-4a1c-8957-8969276afa74','gift','contains','pin','{5841c6ea-1e69-40eb-ac3a-e2cd9852af56,3e057de5-5216-4513-ab64-247dd7927f66,7808fa1a-74b3-4bfa-a25c-8d37491df87a,346f8bf9-fa0f-42c2-a0be-3e8a35b23c9b}',null,null,1,true,'Boxes first',null,'2026-12-26 19:54:49.432881+00',null);

create table shopping_carts (id uuid, store_id uuid, environment text, customer_id uuid, product_id uuid, session_id text, quantity int, total_price numeric, unit_price numeric, created_at timestamptz, updated_at timestamptz);
insert into shopping_carts values
('c894de89-997d-42f6-b9d8-4c75b871ddb7','d70a9acc-8cb0-4a1c-8957-8969276afa74','production',null,'724a0aa4-daa9-4209-ad29-b169202afc0e','session_1798309903368_k71',1,1360,1360,'2026-12-26 18:25:03.368197+00','2026-12-26 18:30:03.368197+00');

create table sourcing_listings (id uuid, environment text, supplier_id uuid, title text, description text, category text, currency text, unit_price numeric, moq int, lead_time_days int, is_active bool, created_at timestamptz);
insert into sourcing_listings values
('569edd61-abea-4857-96f0-c0abe5c70224','production','a73df736-ffcc-4a37-9af7-6c7e249e6cc9','Washed Sidama green coffee, per kg','Grade 1, screen 15 and up, in lined 60 kg sacks.',null,'USD',7.8,120,21,true,'2026-12-26 19:55:05.20639+00');

create table sourcing_quotes (id uuid, environment text, rfq_id uuid, quantity numeric, currency text, unit_price numeric, lead_time_days int, status text, created_at timestamptz);
insert into sourcing_quotes values
('1bb7faf0-fd0b-4c3d-b38b-dc8c0c86e5c0','production','f30854ab-a008-4c8e-875d-74ef949ddd21',240,'USD',7.45,18,'sent','2026-12-26 19:55:05.223492+00');

create table sourcing_rfqs (id uuid, environment text, buyer_store_id uuid, listing_id uuid, quantity numeric, target_price numeric, message text, buyer_contact_email text, status text, created_at timestamptz);
insert into sourcing_rfqs values
('f30854ab-a008-4c8e-875d-74ef949ddd21','production','d70a9acc-8cb0-4a1c-8957-8969276afa74','569edd61-abea-4857-96f0-c0abe5c70224',240,null,null,null,'quoted','2026-12-26 19:55:05.223492+00');

create table sourcing_suppliers (id uuid, environment text, display_name text, legal_name text, country text, contact_email text, verification_tier text, transacted_order_count int, enlisted_by_operator bool, stripe_connect_account_id text, kyb_documents jsonb, created_at timestamptz);
insert into sourcing_suppliers values
('a73df736-ffcc-4a37-9af7-6c7e249e6cc9','production','Sidama Highland Exporters',null,'Ethiopia',null,'verified_transacted',0,false,null,null,'2026-12-26 19:55:05.20639+00');

create table specification_field_values (id uuid, store_id uuid, specification_id uuid, field_id uuid, field_name text, value text, field_value text, field_value_json jsonb, numeric_value numeric, date_value date, boolean_value bool);
insert into specification_field_values values
('fe451bbb-4d3e-4ee9-86f5-502c415e8f24','d70a9acc-8cb0-4a1c-8957-8969276afa74','9f921225-7c0a-4d54-bcc4-7fccd4677d28','46993c17-a9af-478d-b526-7ca039438777','brand','Kettle & Crane','Kettle & Crane',null,null,null,null);

create table specification_fields (id uuid, store_id uuid, template_id uuid, field_name text, field_label text, field_type text, field_options jsonb, validation_rules jsonb, is_required bool, display_order int, field_group text, help_text text, placeholder_text text, default_value text, unit_type text);
insert into specification_fields values
('46993c17-a9af-478d-b526-7ca039438777','d70a9acc-8cb0-4a1c-8957-8969276afa74','9662417a-7fa4-476c-8d2a-d8836492cc65','brand','Brand','text','[]','{}',true,1,'Basic Info',null,null,null,null),
('8693b773-3143-4600-a5e7-f27b1d96c346','d70a9acc-8cb0-4a1c-8957-8969276afa74','01b793e7-396f-478f-aace-fcce5d3110b0','brand','Brand','text','[]','{}',true,1,'Basic Info',null,null,null,null);

create table specification_templates (id uuid, store_id uuid, category_id uuid, name text, description text, is_active bool, is_system_template bool, version int, template_schema jsonb, created_by uuid, updated_by uuid, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into specification_templates values
('9662417a-7fa4-476c-8d2a-d8836492cc65','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','Food & Beverage Spec — Beverages','Starter specification template for Beverages products.',true,true,1,'{}',null,null,null,'2026-12-26 19:54:49.432881+00','2026-12-26 19:54:49.432881+00'),
('01b793e7-396f-478f-aace-fcce5d3110b0','d70a9acc-8cb0-4a1c-8957-8969276afa74','d5aa6a94-f2e6-4e78-ae31-28eca4289ba4','Electronics Spec — Musical Instruments','Starter specification template for Musical Instruments products.',true,true,1,'{}',null,null,null,'2026-12-26 19:54:49.432881+00','2026-12-26 19:54:49.432881+00'),
('180b8f8d-dd68-4de7-9b11-083aa0c54c64','d70a9acc-8cb0-4a1c-8957-8969276afa74','b16fdd70-98a0-4075-99fa-ddbd74e86e66','General Product Spec — General','Starter specification template for General products.',true,true,1,'{}',null,null,null,'2026-12-26 19:54:49.432881+00','2026-12-26 19:54:49.432881+00');

create table store_closure_exceptions (id uuid, store_id uuid, exception_date date, exception_type text, reason text, open_time text, close_time text, is_active bool);
insert into store_closure_exceptions values
('97ce286a-2f43-49b0-af35-ae1997fe6bb3','d70a9acc-8cb0-4a1c-8957-8969276afa74','2027-01-07','special_hours','Cupping evening for regulars','07:00','16:00',true);

create table store_credits (id uuid, environment text, store_id uuid, customer_id uuid, amount numeric, balance numeric, status text, source_type text, source_return_id uuid, created_at timestamptz);
insert into store_credits values
('9d155627-e3a9-416a-af36-af719e0e74cd','production','d70a9acc-8cb0-4a1c-8957-8969276afa74','a8f553be-7599-484d-a50c-dc2c5fdb4e2f',380,380,'active','return_offer','cfc3223c-b3e0-4b2f-a43f-b277410daf2d','2026-10-22 16:16:36+00');

create table store_currencies (id uuid, store_id uuid, currency_code text, currency_name text, currency_symbol text, is_default bool, is_active bool, is_fallback bool, exchange_rate numeric, is_auto_conversion bool, auto_conversion_rate numeric, manual_rate_override numeric, region_labels jsonb, updated_at timestamptz);
insert into store_currencies values
('77ff9aba-ee67-41e9-b0dc-5658b0043d98','d70a9acc-8cb0-4a1c-8957-8969276afa74','KES','Kenyan Shilling','KSh',true,true,false,1,true,1,null,null,null);

create table store_operating_hours (id uuid, store_id uuid, day_of_week int, slot_number int, open_time text, close_time text, is_closed bool, is_active bool);
insert into store_operating_hours values
('f9f368e5-43bc-4231-ad31-aa304a335279','d70a9acc-8cb0-4a1c-8957-8969276afa74',0,1,'09:00','17:00',false,true);

create table stores (id uuid, store_name text, store_code text, owner_id uuid, agency_id uuid, is_active bool, is_master_store bool, setup_complete bool, business_type text, description text, business_info jsonb, logo_url text, email text, phone text, website text, full_address text, address text, city text, country text, currency text, timezone text, settings jsonb, b2b_enabled bool, vendor_type text, marketplace_status text, marketplace_joined_at timestamptz, listing_status text, fulfillment_mode text, online_store_enabled bool, online_store_status text, closure_message text, accept_orders_when_closed bool, allow_order_scheduling bool, max_advance_order_days int, min_delivery_amount numeric, min_pickup_amount numeric, small_order_threshold numeric, small_order_fee numeric, latitude double precision, longitude double precision, location_source text, location_updated_at timestamptz, delivery_radius_meters int, allow_delivery bool, allow_pickup bool, stripe_connect_account_id text, stripe_connect_status text, stripe_connect_charges_enabled bool, stripe_connect_payouts_enabled bool, hmac_secret_vault_id uuid, hmac_secret_seen bool, feed_public bool, feed_token text, storage_bytes bigint, created_at timestamptz, updated_at timestamptz);
insert into stores values
('d70a9acc-8cb0-4a1c-8957-8969276afa74','Kettle & Crane','KETTLE','7bdbb35c-e4f3-4cd3-98a5-ab29145ec71b',null,true,false,true,'retail','Coffee roasted on Tuesdays and Fridays, single-estate teas, and the things that make both taste right.',null,null,'hello@kettleandcrane.test','+254 20 555 0142','https://kettleandcrane.test','14 Ngong Lane, Nairobi, Kenya','14 Ngong Lane','Nairobi','Kenya','KES','Africa/Nairobi','{"returns_enabled": true, "returns_window_days": 30}',false,null,null,null,null,'merchant',true,'open',null,true,false,7,0,0,null,0,'-1.2998','36.7765','manual',null,25000,null,null,null,null,null,null,null,false,null,null,456702,'2023-12-26 19:54:49.432881+00','2026-12-26 19:55:02.552598+00'),
('eb7e2b0e-cf88-42d1-8193-4ae35c245576','Coral & Cane','CORAL1','7ee95914-5503-4cb6-8df1-d53f62841772',null,true,false,true,'retail','Rattan, linen and clay for verandas and living rooms, made along the coast.',null,null,'karibu@coralandcane.test','+254 41 555 0187','https://coralandcane.test','3 Baobab Road, Nyali, Mombasa, Kenya','3 Baobab Road, Nyali','Mombasa','Kenya','KES','Africa/Nairobi','{"returns_enabled": true, "returns_window_days": 30}',false,null,null,null,null,'merchant',true,'open',null,true,false,7,0,0,null,0,'-4.0341','39.7067','manual',null,null,null,null,null,null,null,null,null,false,null,null,79870,'2023-12-26 19:54:49.432881+00','2026-12-26 19:55:03.060326+00'),
('ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','Rift Valley Packaging','RIFTVP','3c4717c4-9e52-4432-acfa-d975f2f976b2',null,true,false,true,'retail',null,null,null,null,null,null,null,null,'Nakuru','Kenya','KES','Africa/Nairobi',null,true,'wholesaler',null,null,null,'merchant',false,'open',null,true,false,7,0,0,null,0,null,null,null,null,null,null,null,null,null,null,null,null,false,null,null,0,'2024-12-26 19:55:05.977416+00','2026-12-26 19:55:05.977416+00'),
('00000000-0000-0000-0000-000000000001','Platform','PLATFORM',null,null,true,true,true,'retail',null,null,null,null,null,null,null,null,null,null,null,null,null,false,null,null,null,null,'merchant',true,'open',null,true,false,7,0,0,null,0,null,null,null,null,null,null,null,null,null,null,null,null,false,null,null,0,'2026-12-26 19:54:40.876034+00',null);

create table subcategories (id uuid, store_id uuid, category_id uuid, parent_id uuid, name text, description text, image text, active bool, deleted_at timestamptz, created_at timestamptz, updated_at timestamptz);
insert into subcategories values
('60b3dc84-1257-476b-a204-ab1cb80046b5','d70a9acc-8cb0-4a1c-8957-8969276afa74','e7b98f0b-c948-4338-81a9-da5f1d65c6fd',null,'Espresso Machines',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/55b0659e-5186-4f4d-a272-dd2f610bf741/steamwell-capsule-mini.webp',true,null,'2024-07-09 19:54:50.301+00','2026-12-26 19:55:02.552598+00'),
('66c14346-e1e8-40fd-a580-2c99e10163b4','d70a9acc-8cb0-4a1c-8957-8969276afa74','577137a9-bfb0-49a8-b173-9e7a4c31f05c','8306d7c3-fe9e-4956-a7eb-55d8880375c7','Drippers',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/50462e4d-4e96-4034-aa9c-8bef4c5a11c6/flatbed-brewer.webp',true,null,'2024-07-09 19:54:50.301+00','2026-12-26 19:55:02.552598+00'),
('8306d7c3-fe9e-4956-a7eb-55d8880375c7','d70a9acc-8cb0-4a1c-8957-8969276afa74','577137a9-bfb0-49a8-b173-9e7a4c31f05c','947ac98c-98b7-4ca7-a547-fc57dc15a067','Pour-Over',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/d6b3dcc5-b55a-4b16-a1e9-0733fa4f7315/cone-filters.webp',true,null,'2024-07-09 19:54:50.301+00','2026-12-26 19:55:02.552598+00'),
('947ac98c-98b7-4ca7-a547-fc57dc15a067','d70a9acc-8cb0-4a1c-8957-8969276afa74','577137a9-bfb0-49a8-b173-9e7a4c31f05c',null,'Brewing',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/f2b9f84b-9fc5-40ff-ae02-668f8e333e14/bottomless-portafilter.webp',true,null,'2024-07-09 19:54:50.301+00','2026-12-26 19:55:02.552598+00'),
('8e6fdf3a-c595-4fdb-a3ef-f3f0450db7ca','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','ef1b5d3c-3c41-4b0e-a532-d8d12f356ff0','Kenya',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/e9c8fa1b-7b19-45ad-a403-fdc13c99dfbf/bungoma-ruiru-11.webp',true,null,'2024-07-09 19:54:50.3+00','2026-12-26 19:55:02.552598+00'),
('ef1b5d3c-3c41-4b0e-a532-d8d12f356ff0','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','e1eb1a0e-072d-4b30-a192-3cb472819e24','Single Origin',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/c1f8780a-82d4-4cc6-a695-22dc4f3776ce/antigua-los-volcanes.webp',true,null,'2024-07-09 19:54:50.3+00','2026-12-26 19:55:02.552598+00'),
('e1eb1a0e-072d-4b30-a192-3cb472819e24','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4',null,'Coffee',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/c1f8780a-82d4-4cc6-a695-22dc4f3776ce/antigua-los-volcanes.webp',true,null,'2024-07-09 19:54:50.3+00','2026-12-26 19:55:02.552598+00'),
('6d510a93-ccc2-4d2a-a321-165e8930d8e7','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','99d0e5eb-e88f-4f57-a6d3-106ac5497326','Filter',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/fc0c4bac-1768-4ce8-a3a6-a0068b27ef99/office-hours.webp',true,null,'2024-07-09 19:54:50.3+00','2026-12-26 19:55:02.552598+00'),
('99d0e5eb-e88f-4f57-a6d3-106ac5497326','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','e1eb1a0e-072d-4b30-a192-3cb472819e24','Blends',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/861d4c57-6819-4c58-add7-29fe937836da/copper-kettle.webp',true,null,'2024-07-09 19:54:50.3+00','2026-12-26 19:55:02.552598+00'),
('23e34a8c-6b5a-4e56-a941-2a02b2320d26','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','ef1b5d3c-3c41-4b0e-a532-d8d12f356ff0','Great Lakes',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/724a0aa4-daa9-4209-ad29-b169202afc0e/huye-mountain.webp',true,null,'2024-07-09 19:54:50.3+00','2026-12-26 19:55:02.552598+00'),
('8e794f91-88a2-4087-aa56-e87da1acde68','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','ef1b5d3c-3c41-4b0e-a532-d8d12f356ff0','Ethiopia',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/5b819f80-0461-4b6e-a5d6-2ec7e1a3af29/guji-natural.webp',true,null,'2024-07-09 19:54:50.3+00','2026-12-26 19:55:02.552598+00'),
('b8175eb4-b0fd-4ed4-a790-368688f6b838','d70a9acc-8cb0-4a1c-8957-8969276afa74','577137a9-bfb0-49a8-b173-9e7a4c31f05c','8306d7c3-fe9e-4956-a7eb-55d8880375c7','Servers',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/29749ba0-f6d5-403a-a376-bc872ff95f1e/hourglass-brewer.webp',true,null,'2024-07-09 19:54:50.301+00','2026-12-26 19:55:02.552598+00'),
('73fbf1d0-3817-4c74-a4c0-7486071f638c','d70a9acc-8cb0-4a1c-8957-8969276afa74','9645024e-ec59-4b05-9af8-6bcd41337650',null,'Oat & Nut Drinks',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/06646012-1818-4a25-a8e5-e9a03b5baefb/barista-oat-drink.webp',true,null,'2024-07-09 19:54:50.3+00','2026-12-26 19:55:02.552598+00'),
('c98dbca6-df4d-42a9-ab86-8112f06dd081','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','1fac7af2-e797-4f40-a48a-105bd42b0391','Assam & Ceylon',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/ad05ceed-9b0c-4193-a82e-168fd9496871/assam-second-flush.webp',true,null,'2024-07-09 19:54:50.3+00','2026-12-26 19:55:02.552598+00'),
('1fac7af2-e797-4f40-a48a-105bd42b0391','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4','65d889d2-1822-4ecc-a259-8dfe1487bf15','Black Tea',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/ad05ceed-9b0c-4193-a82e-168fd9496871/assam-second-flush.webp',true,null,'2024-07-09 19:54:50.3+00','2026-12-26 19:55:02.552598+00'),
('65d889d2-1822-4ecc-a259-8dfe1487bf15','d70a9acc-8cb0-4a1c-8957-8969276afa74','7987d432-dcf2-4bd6-a1ce-70d7b7ac46f4',null,'Tea',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/ad05ceed-9b0c-4193-a82e-168fd9496871/assam-second-flush.webp',true,null,'2024-07-09 19:54:50.3+00','2026-12-26 19:55:02.552598+00'),
('81fb0524-2161-4ca6-a9de-a8a9190f4e18','d70a9acc-8cb0-4a1c-8957-8969276afa74','92bdcbb4-525d-4005-87b4-bd5e01390054',null,'Coffee & Tea',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/e400a8a2-136a-460f-a2ba-1369dcda1e2a/brewing-at-home.webp',true,null,'2024-07-09 19:54:50.301+00','2026-12-26 19:55:02.552598+00'),
('d30d9eb1-63f8-4503-af21-9da159360242','d70a9acc-8cb0-4a1c-8957-8969276afa74','577137a9-bfb0-49a8-b173-9e7a4c31f05c','b6747da2-0c5f-4378-a379-2ef9dc4be056','Mugs',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/b3bb3f8a-7302-4fb4-a43f-408439a37f81/big-latte-bowl.webp',true,null,'2024-07-09 19:54:50.301+00','2026-12-26 19:55:02.552598+00'),
('b6747da2-0c5f-4378-a379-2ef9dc4be056','d70a9acc-8cb0-4a1c-8957-8969276afa74','577137a9-bfb0-49a8-b173-9e7a4c31f05c',null,'Cups',null,'http://localhost:4000/storage/v1/object/public/media/products/d70a9acc-8cb0-4a1c-8957-8969276afa74/b3bb3f8a-7302-4fb4-a43f-408439a37f81/big-latte-bowl.webp',true,null,'2024-07-09 19:54:50.301+00','2026-12-26 19:55:02.552598+00');

create table super_admin_audit (id uuid, actor_user_id uuid, actor_email_at_time text, action text, target_table text, target_id text, payload jsonb, ip_address text, user_agent text, created_at timestamptz);
insert into super_admin_audit values
('4f27b2bc-95dd-4ef6-9391-93f110c51c27','78b40f29-35a9-4736-80c2-515e9d2859f3','operator@demo.test','GRANT_DEVELOPER','users','f76a5c08-41c8-4dc8-ad0c-9675884ee411','{}',null,null,'2026-12-26 19:55:04.985129+00');

create table super_admin_roles (user_id uuid, role text, capabilities text[]);
insert into super_admin_roles values
('78b40f29-35a9-4736-80c2-515e9d2859f3','platform_owner','{all}');

create table support_ticket_messages (id uuid, store_id uuid, ticket_id uuid, sent_or_received text, content text, author_id uuid, communication_date timestamptz);
insert into support_ticket_messages values
('aaec004e-e108-486d-80f8-daf902701910','d70a9acc-8cb0-4a1c-8957-8969276afa74','23850c9e-8411-4764-8c49-7ad1379775ba','Received','We get a new till number next month. Can both take payments during the changeover?','7bdbb35c-e4f3-4cd3-98a5-ab29145ec71b','2026-12-26 19:55:05.932162+00');

create table support_tickets (id uuid, store_id uuid, environment text, ticket_number bigint, subject text, support_type text, status text, resolver_kind text, resolver_email text, escalation_reason text, raised_by uuid, created_at timestamptz, updated_at timestamptz);
insert into support_tickets values
('23850c9e-8411-4764-8c49-7ad1379775ba','d70a9acc-8cb0-4a1c-8957-8969276afa74','production',1001,'Moving our M-Pesa till to a new number','payments_billing','Open',null,null,null,'7bdbb35c-e4f3-4cd3-98a5-ab29145ec71b','2026-12-26 19:55:05.932162+00','2026-12-26 19:55:05.932162+00');

create table tax_settings (id uuid, store_id uuid, default_country text, default_tax_rate numeric, prices_include_tax bool, tax_rounding_method text, auto_calculate_tax bool, display_tax_breakdown bool, require_tax_exemption_certificate bool, created_at timestamptz, updated_at timestamptz);
insert into tax_settings values
('27ab93d4-854b-4890-bba3-51b89ca4128e','d70a9acc-8cb0-4a1c-8957-8969276afa74','Kenya',16,true,'round_total',true,true,true,'2026-12-26 19:54:49.432881+00',null);

create table transactional_notification_logs (id uuid, store_id uuid, trigger_key text, status text, record_id text, created_at timestamptz);
insert into transactional_notification_logs values
('e7a72a8b-d6ba-4ea8-82f5-8b095c51ae46','d70a9acc-8cb0-4a1c-8957-8969276afa74','order_received',null,'1abeae4c-1798-46eb-a5ec-3c12bb2ba834','2026-12-26 19:47:18+00');

create table user_invitations (id uuid, store_id uuid, email text, role text, status text, link_hash text, created_at timestamptz, accepted_at timestamptz, expires_at timestamptz);
insert into user_invitations values
('cc5788b9-87ab-42a2-ba5a-000a217d95fb','d70a9acc-8cb0-4a1c-8957-8969276afa74','wanjiru@example.com','cashier','pending','c3415adf54e92aca948980bd8805c452fe02b202c6e1ec6e9364da4fd2ca52e4','2026-12-26 19:55:05.706316+00',null,'2027-01-02 19:55:05.706316+00');

create table user_stores (id uuid, user_id uuid, store_id uuid, role text, permissions jsonb, is_primary bool, is_active bool, created_at timestamptz, updated_at timestamptz);
insert into user_stores values
('f624927d-1486-4223-a0bf-a514388b020f','7bdbb35c-e4f3-4cd3-98a5-ab29145ec71b','d70a9acc-8cb0-4a1c-8957-8969276afa74','owner','["all"]',true,true,'2026-12-26 19:54:49.432881+00',null);

create table users (id uuid, email text, name text, avatar text, status text, store_id uuid, role text, permissions jsonb, vendor_id uuid, is_vendor bool, is_super_admin bool, is_developer bool, last_login_at timestamptz, last_active timestamptz, created_at timestamptz, updated_at timestamptz);
insert into users values
('7bdbb35c-e4f3-4cd3-98a5-ab29145ec71b','owner@demo.test','Wanjiru Kamau',null,'active','d70a9acc-8cb0-4a1c-8957-8969276afa74','owner','["all"]',null,false,false,false,null,null,'2026-12-26 19:54:49.432881+00','2026-12-26 19:54:49.432881+00'),
('7ee95914-5503-4cb6-8df1-d53f62841772','rival@demo.test','Salim Bakari',null,'active','eb7e2b0e-cf88-42d1-8193-4ae35c245576','owner','["all"]',null,false,false,false,null,null,'2026-12-26 19:54:49.432881+00','2026-12-26 19:54:49.432881+00'),
('3c4717c4-9e52-4432-acfa-d975f2f976b2','supplier@demo.test','Joseph Kariuki',null,'active','ea6cb767-aaa0-4e69-a1a3-7ccd7588e465','owner','["all"]',null,false,false,false,null,null,'2026-12-26 19:54:49.432881+00','2026-12-26 19:55:05.977416+00'),
('22443095-45bf-49de-bf72-ab4c1cac0e98','cashier@demo.test','Brian Kiprop',null,'active','d70a9acc-8cb0-4a1c-8957-8969276afa74','cashier','["view_sales", "create_sales", "view_inventory", "view_customers", "view_returns", "view_gift_cards"]',null,false,false,false,null,null,'2026-12-26 19:54:49.432881+00','2026-12-26 19:54:49.432881+00'),
('78b40f29-35a9-4736-80c2-515e9d2859f3','operator@demo.test','Ruth Maina',null,'active',null,null,'[]',null,false,true,false,null,null,'2026-12-26 19:54:49.432881+00','2026-12-26 19:54:49.432881+00');

create table webhook_endpoints (id uuid, store_id uuid, url text, events text[], enabled bool, metadata jsonb, last_success_at timestamptz, last_failure_at timestamptz, consecutive_failures int, disabled_reason text, disabled_at timestamptz, created_at timestamptz, updated_at timestamptz, deleted_at timestamptz, secret_vault_id uuid);
insert into webhook_endpoints values
('cf76bd43-a308-4df2-a1c3-0b93d7c42442','d70a9acc-8cb0-4a1c-8957-8969276afa74','https://warehouse.example.com/webhooks','{order.paid,product.stock_low,product.out_of_stock}',false,null,null,null,0,null,null,'2026-12-26 19:55:05.706316+00','2026-12-26 19:55:05.706316+00',null,'5ad0995e-c43f-4cfb-8984-4bcd20a89902');

create table webhook_events (id uuid, environment text, store_id uuid, type text, payload jsonb, created_at timestamptz);
insert into webhook_events values
('a94208d7-5026-4c53-8396-9983de242ecf','production','d70a9acc-8cb0-4a1c-8957-8969276afa74','payment.succeeded','{"items": [{"price": 1250, "quantity": 1, "variant_id": "6acd5901-a3c1-4686-ae15-85df9ae2e199"}], "amount": 1250, "channel": "pos", "sale_id": "a8d25751-4b07-4d77-a903-718e84775ae2", "currency": "KES", "tax_amount": 172.41, "customer_id": null, "discount_total": 0, "payment_method": "cash"}','2026-12-26 19:56:27.024197+00');

create table wishlists (id uuid, store_id uuid, environment text, customer_id uuid, product_id uuid, created_at timestamptz);
insert into wishlists values
('27702789-9868-47ee-a336-4ef3831bee52','d70a9acc-8cb0-4a1c-8957-8969276afa74','production','1a545277-9b7e-4699-aa8c-7acad634ffb0','33d4c3ea-8635-4d18-a48d-0b1e39b59ff8','2026-12-21 19:55:03.368197+00');
