create table cms_categories (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  name text not null,
  slug text not null,
  description text,
  icon text,
  is_system boolean default false,
  sort_order integer default 0,
  deleted_at timestamptz
);

create table cms_posts (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  category_id uuid,
  title text not null,
  slug text not null,
  excerpt text,
  content jsonb,
  featured_image text,
  featured_image_mobile text,
  author_id uuid,
  author_type text default 'user' check (author_type in ('user', 'store')),
  status text default 'draft' check (status in ('draft', 'scheduled', 'published', 'archived')),
  scheduled_at timestamptz,
  published_at timestamptz,
  seo_title text,
  seo_description text,
  seo_keywords text[],
  view_count integer default 0,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);

create table cms_post_products (
  store_id uuid not null,
  post_id uuid not null,
  product_id uuid not null,
  display_type text default 'card' check (display_type in ('card', 'inline', 'gallery')),
  position integer
);

create table cms_lookbooks (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  title text not null,
  slug text not null,
  description text,
  featured_image text,
  featured_image_mobile text,
  status text default 'draft' check (status in ('draft', 'scheduled', 'published', 'archived')),
  published_at timestamptz,
  images jsonb default '[]',
  deleted_at timestamptz,
  created_at timestamptz not null default now()
);

create table cms_post_lookbooks (
  store_id uuid not null,
  post_id uuid not null,
  lookbook_id uuid not null,
  position integer
);

create table cms_settings (
  store_id uuid primary key,
  use_product_slugs boolean,
  product_url_pattern text,
  storefront_domain text
);

create table newsletter_subscribers (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  email text not null,
  source text,
  status text default 'subscribed' check (status in ('subscribed', 'unsubscribed')),
  klaviyo_synced_at timestamptz,
  unsubscribed_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

-- == keys and policies ==

alter table cms_categories add constraint cms_categories_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table cms_posts add constraint cms_posts_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table cms_posts add constraint cms_posts_category_id_fkey foreign key (category_id) references cms_categories (id);
alter table cms_post_products add constraint cms_post_products_post_id_fkey foreign key (post_id) references cms_posts (id);
alter table cms_post_products add constraint cms_post_products_product_id_fkey foreign key (product_id) references products (id);
alter table cms_lookbooks add constraint cms_lookbooks_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table cms_post_lookbooks add constraint cms_post_lookbooks_post_id_fkey foreign key (post_id) references cms_posts (id);
alter table cms_post_lookbooks add constraint cms_post_lookbooks_lookbook_id_fkey foreign key (lookbook_id) references cms_lookbooks (id);
alter table cms_settings add constraint cms_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table newsletter_subscribers add constraint newsletter_subscribers_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on cms_categories (store_id);
create index on cms_posts (store_id, created_at desc);
create index on cms_posts (category_id);
create index on cms_post_products (store_id);
create index on cms_post_products (post_id);
create index on cms_post_products (product_id);
create index on cms_lookbooks (store_id, created_at desc);
create index on cms_post_lookbooks (store_id);
create index on cms_post_lookbooks (post_id);
create index on cms_post_lookbooks (lookbook_id);
create index on cms_settings (store_id);
create index on newsletter_subscribers (store_id, created_at desc);

create view cms_posts_view with (security_invoker = true) as
select p.*, c.name as category_name, case when p.author_type = 'user' then u.name end as author_name,
  case when p.author_type = 'user' then u.avatar end as author_avatar,
  (select count(*) from cms_post_products l where l.post_id = p.id)::integer as product_count
from cms_posts p
left join cms_categories c on c.id = p.category_id
left join users u on u.id = p.author_id
where p.deleted_at is null;
select app.always('cms_posts_view', 'id', 'store_id', 'title', 'slug', 'product_count', 'created_at');

-- == procedures ==
