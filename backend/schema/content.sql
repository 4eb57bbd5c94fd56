create table cms_categories (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  name text not null,
  slug text not null,
  description text,
  icon text,
  is_system boolean not null default false,
  sort_order integer not null default 0,
  deleted_at timestamptz,
  constraint cms_categories_store_id_id_key unique (store_id, id)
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
  author_type text not null default 'user' check (author_type in ('user', 'store')),
  status text not null default 'draft' check (status in ('draft', 'scheduled', 'published', 'archived')),
  scheduled_at timestamptz,
  published_at timestamptz,
  seo_title text,
  seo_description text,
  seo_keywords text[],
  view_count integer not null default 0,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz default now(),
  constraint cms_posts_store_id_id_key unique (store_id, id)
);

create table cms_post_products (
  store_id uuid not null,
  post_id uuid not null,
  product_id uuid not null,
  display_type text not null default 'card' check (display_type in ('card', 'inline', 'gallery')),
  position integer not null default 0,
  primary key (post_id, product_id)
);

create table cms_lookbooks (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  title text not null,
  slug text not null,
  description text,
  featured_image text,
  featured_image_mobile text,
  status text not null default 'draft' check (status in ('draft', 'scheduled', 'published', 'archived')),
  published_at timestamptz,
  images jsonb not null default '[]' check (jsonb_typeof(images) = 'array'),
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  constraint cms_lookbooks_store_id_id_key unique (store_id, id)
);
comment on column cms_lookbooks.images is
  '{{ url: string; hotspots?: { x: number; y: number; product_id: string; label: string }[] }[]}';

create table cms_post_lookbooks (
  store_id uuid not null,
  post_id uuid not null,
  lookbook_id uuid not null,
  position integer not null default 0,
  primary key (post_id, lookbook_id)
);

create table cms_settings (
  store_id uuid primary key,
  use_product_slugs boolean not null default true,
  product_url_pattern text not null default '/products/{slug}',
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

alter table cms_categories add constraint cms_categories_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;
alter table cms_posts add constraint cms_posts_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;
alter table cms_lookbooks add constraint cms_lookbooks_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;
alter table cms_settings add constraint cms_settings_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;
alter table newsletter_subscribers add constraint newsletter_subscribers_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;
alter table cms_posts add constraint cms_posts_category_id_fkey
  foreign key (store_id, category_id) references cms_categories (store_id, id);
alter table cms_post_products add constraint cms_post_products_post_id_fkey
  foreign key (store_id, post_id) references cms_posts (store_id, id) on delete cascade;
alter table cms_post_products add constraint cms_post_products_product_id_fkey
  foreign key (store_id, product_id) references products (store_id, id) on delete cascade;
alter table cms_post_lookbooks add constraint cms_post_lookbooks_post_id_fkey
  foreign key (store_id, post_id) references cms_posts (store_id, id) on delete cascade;
alter table cms_post_lookbooks add constraint cms_post_lookbooks_lookbook_id_fkey
  foreign key (store_id, lookbook_id) references cms_lookbooks (store_id, id) on delete cascade;

create unique index cms_categories_slug_key on cms_categories (store_id, slug) where deleted_at is null;
create unique index cms_posts_slug_key on cms_posts (store_id, slug) where deleted_at is null;
create unique index cms_lookbooks_slug_key on cms_lookbooks (store_id, slug) where deleted_at is null;
create index on cms_posts (store_id, created_at desc);
create index on cms_posts (category_id);
create index on cms_posts (scheduled_at) where status = 'scheduled' and deleted_at is null;
create index on cms_post_products (store_id, product_id);
create index on cms_lookbooks (store_id, created_at desc);
create index on cms_post_lookbooks (store_id, lookbook_id);
create index on newsletter_subscribers (store_id, created_at desc);

select app.members(target, '{manage_cms,view_cms}', app.permissions_to('change_content'), rights := 'insert, update')
from unnest('{cms_categories,cms_posts,cms_lookbooks,cms_settings}'::regclass[]) target;
select app.visitors(target, $$status = 'published' and deleted_at is null and store_id = (select app.shop())$$)
from unnest('{cms_posts,cms_lookbooks}'::regclass[]) target;
select app.fixed('cms_categories', 'is_system', 'deleted_at');
select app.fixed('cms_posts', 'view_count', 'deleted_at');
select app.fixed('cms_lookbooks', 'deleted_at');
select app.touched('cms_posts');

-- Links are written by set_post_links alone.
select app.members('cms_post_products', '{manage_cms,view_cms}');
select app.members('cms_post_lookbooks', '{manage_cms,view_cms}');

select app.members('newsletter_subscribers', '{manage_cms,view_cms}', app.permissions_to('change_content'), rights := 'update');
select app.settable('newsletter_subscribers', 'status', 'unsubscribed_at', 'updated_at');
create policy "staff only unsubscribe" on newsletter_subscribers as restrictive for update to authenticated
  using (true) with check (status = 'unsubscribed');

create view cms_posts_view with (security_invoker = true) as
select p.*, c.name as category_name, case when p.author_type = 'user' then u.name end as author_name,
  case when p.author_type = 'user' then u.avatar end as author_avatar,
  (select count(*) from cms_post_products l where l.post_id = p.id)::integer as product_count
from cms_posts p
left join cms_categories c on c.id = p.category_id and c.deleted_at is null
left join users u on u.id = p.author_id
where p.deleted_at is null;
grant select on cms_posts_view to authenticated;
select app.always('cms_posts_view', 'id', 'store_id', 'title', 'slug', 'status', 'author_type', 'view_count',
  'product_count', 'created_at');

-- == procedures ==

/** A new category goes to the end of the list; a system category keeps its name and slug. */
create function app.guard_cms_category() returns trigger language plpgsql set search_path = public as $$
begin
  if not app.is_direct() then return new; end if;
  if tg_op = 'INSERT' then
    new.sort_order := (select coalesce(max(sort_order), 0) + 1 from cms_categories where store_id = new.store_id);
  elsif old.is_system then
    new.name := old.name;
    new.slug := old.slug;
  end if;
  return new;
end $$;
create trigger guard before insert or update on cms_categories
  for each row execute function app.guard_cms_category();

/** A post's author is whoever wrote it, or the first editor of one that has none. */
create function app.sign_post() returns trigger language plpgsql set search_path = public as $$
begin
  if not app.is_direct() then return new; end if;
  if tg_op = 'INSERT' then
    new.author_id := app.user_id();
    new.created_at := now();
  else
    new.author_id := coalesce(nullif(old.author_id, old.store_id), app.user_id());
    new.created_at := old.created_at;
  end if;
  return new;
end $$;
create trigger sign before insert or update on cms_posts for each row execute function app.sign_post();

/** Every move into "published" stamps the time, unless the write brings its own. */
create function app.stamp_publication() returns trigger language plpgsql set search_path = public as $$
begin
  if tg_op = 'INSERT' then
    new.published_at := coalesce(new.published_at, app.now());
  elsif old.status <> 'published' and (new.published_at is null or new.published_at = old.published_at) then
    new.published_at := app.now();
  end if;
  return new;
end $$;
create trigger stamp before insert or update on cms_posts
  for each row when (new.status = 'published') execute function app.stamp_publication();
create trigger stamp before insert or update on cms_lookbooks
  for each row when (new.status = 'published') execute function app.stamp_publication();

select app.emits(target, type, operation, '{id,title,slug,published_at}', condition)
from (values ('cms_posts'::regclass, 'post.published'), ('cms_lookbooks', 'lookbook.published')) kinds (target, type),
  (values ('insert', $$new.status = 'published'$$),
    ('update', $$new.status = 'published' and old.status <> 'published' and new.deleted_at is null$$)
  ) writes (operation, condition);

create function seed_cms_categories_for_store(p_store_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_cms', 'view_cms');
  insert into cms_categories (store_id, name, slug, description, icon, sort_order, is_system) values
    (p_store_id, 'News', 'news', 'Announcements and what is new in the store', 'Newspaper', 1, true),
    (p_store_id, 'Guides', 'guides', 'How to choose, use and care for your products', 'BookOpen', 2, true),
    (p_store_id, 'Product Spotlights', 'product-spotlights', 'A closer look at one product', 'Star', 3, true),
    (p_store_id, 'Behind the Scenes', 'behind-the-scenes', 'The people and the work', 'Camera', 4, true)
  on conflict (store_id, slug) where deleted_at is null do nothing;
end $$;
select app.callable('seed_cms_categories_for_store');

/** Replaces a post's product and lookbook links. Positions follow the order of the lists. */
create function set_post_links(p_store_id uuid, p_post_id uuid, p_products jsonb, p_lookbook_ids uuid[])
returns void language plpgsql security definer set search_path = public as $$
begin
  perform app.require_to(p_store_id, 'change_content');
  perform from cms_posts where id = p_post_id and store_id = p_store_id and deleted_at is null for update;
  if not found then raise exception 'This post no longer exists.' using errcode = 'P0002'; end if;

  delete from cms_post_products where post_id = p_post_id;
  insert into cms_post_products (store_id, post_id, product_id, display_type, position)
  select p_store_id, p_post_id, (link ->> 'product_id')::uuid, coalesce(link ->> 'display_type', 'card'), place - 1
  from jsonb_array_elements(p_products) with ordinality links (link, place);

  delete from cms_post_lookbooks where post_id = p_post_id;
  insert into cms_post_lookbooks (store_id, post_id, lookbook_id, position)
  select p_store_id, p_post_id, id, place - 1 from unnest(p_lookbook_ids) with ordinality links (id, place);
end $$;
select app.callable('set_post_links');

create function get_cms_stats(p_store_id uuid) returns json
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_cms', 'view_cms');
  return (
    select json_build_object(
      'totalPosts', count(*),
      'publishedPosts', count(*) filter (where status = 'published'),
      'draftPosts', count(*) filter (where status = 'draft'),
      'scheduledPosts', count(*) filter (where status = 'scheduled'),
      'totalViews', coalesce(sum(view_count), 0),
      'postsWithProducts', count(*) filter (where exists (select from cms_post_products l where l.post_id = p.id)),
      'totalLookbooks', (select count(*) from cms_lookbooks where store_id = p_store_id and deleted_at is null),
      'categoriesInUse', count(distinct category_id) filter (
        where exists (select from cms_categories c where c.id = p.category_id and c.deleted_at is null)))
    from cms_posts p where store_id = p_store_id and deleted_at is null);
end $$;
select app.callable('get_cms_stats');
comment on function get_cms_stats is '{{ totalPosts: number; publishedPosts: number; draftPosts: number; scheduledPosts: number; totalViews: number; postsWithProducts: number; totalLookbooks: number; categoriesInUse: number }}';

/** Of the posts that pass the list's filters: how many are new, the fullest categories and the most viewed. */
create function get_cms_post_breakdown(
  p_store_id uuid, p_since timestamptz, p_status text, p_category_id uuid, p_pattern text
) returns json language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_cms', 'view_cms');
  return (
    with posts as (
      select id, title, category_id, category_name, view_count, product_count, created_at from cms_posts_view
      where store_id = p_store_id and (p_status is null or status = p_status)
        and (p_category_id is null or category_id = p_category_id)
        and (app.like_typed(title, p_pattern) or app.like_typed(excerpt, p_pattern))
    ), fullest as (
      select c.id, c.name, c.sort_order, count(*) as count
      from posts p join cms_categories c on c.id = p.category_id and c.deleted_at is null
      group by c.id order by count desc, c.sort_order, c.name limit 5
    ), most_viewed as (
      select * from posts where view_count > 0 order by view_count desc, created_at desc limit 5
    )
    select json_build_object(
      'added', (select count(*) from posts where created_at >= p_since),
      'categories', (select coalesce(json_agg(f order by count desc, sort_order, name), '[]') from fullest f),
      'top', (select coalesce(json_agg(v order by view_count desc, created_at desc), '[]') from most_viewed v)));
end $$;
select app.callable('get_cms_post_breakdown');
comment on function get_cms_post_breakdown is '{{ added: number; categories: { id: string; name: string; count: number }[]; top: { id: string; title: string; category_name: string | null; view_count: number; product_count: number }[] }}';
