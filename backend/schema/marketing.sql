-- Campaigns and promotions, and the figures of the marketing page.

create table promotions (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  deleted_at timestamptz,
  environment text not null default 'production',
  name text not null,
  type text check (type in ('discount', 'percentage', 'fixed', 'bundle', 'bogo')),
  value text,
  min_purchase numeric,
  status text check (status in ('active', 'scheduled', 'ended', 'draft', 'expired')),
  start_date date,
  end_date date,
  bundle_products jsonb,
  bogo_required_products jsonb,
  bogo_free_products jsonb,
  has_time_restrictions boolean default false,
  time_zone text,
  start_time time,
  end_time time,
  apply_to_days text[],
  created_at timestamptz not null default now(),
  conditions text,
  image text,
  image_mobile text,
  target_countries text[],
  usage_count integer default 0,
  total_discount_given numeric,
  attributed_revenue numeric,
  revenue numeric default 0
);
comment on column promotions.bundle_products is '{{ productId: string; quantity: number; discountedPrice: string }[]}';
comment on column promotions.bogo_required_products is '{{ productId: string; quantity: number }[]}';
comment on column promotions.bogo_free_products is '{{ productId: string; quantity: number }[]}';

create table campaigns (
  id uuid primary key default gen_random_uuid(),
  deleted_at timestamptz,
  environment text not null default 'production',
  store_id uuid not null,
  name text not null,
  type text not null default 'seasonal' check (type in ('seasonal', 'clearance', 'flash', 'holiday')),
  status text not null default 'active' check (status in ('active', 'scheduled', 'ended', 'draft', 'expired')),
  start_date date not null,
  end_date date not null,
  budget numeric,
  budget_spent numeric default 0,
  -- How much of a prepaid budget the ledger holds.
  budget_posted numeric not null default 0,
  budget_type text default 'immediate' check (budget_type in ('immediate', 'prepaid')),
  budget_account_id uuid,
  discount_type text default 'percentage' check (discount_type in ('percentage', 'fixed_amount')),
  discount_value numeric default 5,
  applies_to text default 'all' check (applies_to in ('all', 'online', 'pos')),
  channels text[] default '{}',
  target_audience text,
  image text,
  image_mobile text,
  reach integer default 0,
  engagement integer default 0,
  conversions integer default 0,
  revenue numeric default 0,
  -- When it was last handed to the marketing provider.
  last_sent_at timestamptz,
  has_time_restrictions boolean default false,
  start_time time,
  end_time time,
  time_zone text,
  apply_to_days text[],
  created_at timestamptz not null default now(),
  updated_at timestamptz default now()
);

create table campaign_audiences (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table campaign_spend_events (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

/** How a campaign was last handed to the marketing provider, so that a request that is repeated mails nobody twice. */
create table app.campaign_sends (
  campaign_id uuid primary key,
  send_key uuid not null,
  began_at timestamptz not null,
  answer jsonb
);
comment on column app.campaign_sends.answer is 'Null while it is being sent.';

-- == keys and policies ==

alter table promotions add constraint promotions_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table campaigns add constraint campaigns_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table campaigns add constraint campaigns_budget_account_id_fkey foreign key (store_id, budget_account_id) references chart_of_accounts (store_id, id);
alter table app.campaign_sends add foreign key (campaign_id) references campaigns (id) on delete cascade;
alter table campaign_audiences add constraint campaign_audiences_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table campaign_spend_events add constraint campaign_spend_events_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on promotions (store_id, start_date desc);
create index on promotions (start_date) where status = 'scheduled';
create index on campaigns (store_id, start_date desc);
create index on campaigns (start_date) where status = 'scheduled';

select app.members('promotions', '{}', app.permissions_to('change_campaigns'), rights := 'insert, update');
select app.fixed('promotions', 'deleted_at', 'usage_count', 'total_discount_given', 'attributed_revenue',
  'revenue');
select app.members('campaigns', '{}', app.permissions_to('change_campaigns'), rights := 'insert, update');
select app.fixed('campaigns', 'deleted_at', 'budget_spent', 'budget_posted', 'reach', 'engagement', 'conversions',
  'revenue', 'last_sent_at');

-- == procedures ==

/** A campaign stays in the store whose ledger holds its budget. */
create function app.guard_campaign() returns trigger language plpgsql as $$
begin
  if app.is_direct() and new.store_id <> old.store_id then
    perform app.refuse('not authorized to change this about the campaign');
  end if;
  if new.budget < 0 and new.budget is distinct from old.budget then
    raise exception 'The budget cannot be below 0.' using errcode = '23514';
  end if;
  return new;
end $$;
create trigger guard before insert or update on campaigns for each row execute function app.guard_campaign();

/** Counts an offer for each of the campaigns and answers those that the store has. */
create function count_campaign_reach(p_store_id uuid, p_campaign_ids uuid[]) returns uuid[]
language plpgsql security definer set search_path = public as $$
declare
  counted_ids uuid[];
begin
  perform app.require(p_store_id, 'create_sales', 'view_campaigns');
  select array_agg(id) into counted_ids from (
    select id from campaigns where store_id = p_store_id and environment = 'production' and id = any (p_campaign_ids) order by id for update
  ) locked_campaigns;
  update campaigns set reach = coalesce(reach, 0) + 1 where id = any (counted_ids);
  return coalesce(counted_ids, '{}');
end $$;
select app.callable('count_campaign_reach');
select app.emits('promotions', 'promotion.created', 'insert', '{id,name,type,value,status,start_date,end_date}');
select app.emits('promotions', 'promotion.activated', 'update', '{id,name,type,value,status,start_date,end_date}',
  $$new.status = 'active' and old.status is distinct from 'active'$$);
select app.emits('promotions', 'promotion.deactivated', 'update', '{id,name,type,value,status,start_date,end_date}',
  $$old.status = 'active' and old.deleted_at is null
    and (new.status is distinct from 'active' or new.deleted_at is not null)$$);

/** Whether `campaign-sync` would find a provider to hand a campaign to. */
create function store_marketing_delivery_status(p_store_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  return jsonb_build_object('can_deliver',
    exists (select from app.selected_extension(p_store_id, 'MarketingProvider'))
    or exists (select from integration_settings where store_id = p_store_id and klaviyo_enabled));
end $$;
select app.callable('store_marketing_delivery_status');
comment on function store_marketing_delivery_status is '{{ can_deliver: boolean }}';

/** Offers may be saved as "active" before they begin, and no job changes a status once the last day is over. */
create function marketing_figures(p_store_id uuid) returns jsonb
language plpgsql stable set search_path = public as $$
declare
  today date := app.store_day(p_store_id);
begin
  perform app.require(p_store_id, 'view_campaigns');
  return (
    select jsonb_build_object(
      'active_campaigns', count(*) filter (where c.status = 'active' and today between c.start_date and c.end_date),
      'active_promotions', (select count(*) from promotions p where p.store_id = p_store_id
        and p.environment = 'production' and p.deleted_at is null and p.status = 'active'
        and today between coalesce(p.start_date, today) and coalesce(p.end_date, today)),
      'revenue', coalesce(sum(c.revenue), 0), 'reach', coalesce(sum(c.reach), 0))
    from campaigns c where c.store_id = p_store_id and c.environment = 'production' and c.deleted_at is null);
end $$;
select app.callable('marketing_figures');
comment on function marketing_figures is
  '{{ active_campaigns: number; active_promotions: number; revenue: number; reach: number }}';

/** The drafts that the assistant proposed, as opposed to those that a merchant saved. */
create function proposed_promotion_ids(p_store_id uuid) returns uuid[]
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_campaigns');
  return array(
    select p.id from promotions p
    where p.store_id = p_store_id and p.status = 'draft' and p.id in (
      select a.target_id from ai_action_proposals a
      where a.store_id = p_store_id and a.target_table = 'promotions' and a.status <> 'approved'));
end $$;
select app.callable('proposed_promotion_ids');
