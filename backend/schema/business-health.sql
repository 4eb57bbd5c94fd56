-- Business Health scores. The formula is in backend/server/analytics/health-score.ts; only the backend writes.

create table credit_score_calculations (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  calculated_at timestamptz not null default now(),
  triggered_by text not null default 'scheduled' check (triggered_by in ('manual', 'automatic', 'scheduled')),
  score_value integer not null,
  risk_level text,
  baseline_status text,
  component_details jsonb
);
comment on column credit_score_calculations.component_details is '{{
  confidence?: string
  dimensions?: {
    key: string; label: string; weight: number; score: number | null; applicable?: boolean
    factors?: { kind: string; text: string }[]
  }[]
  tips?: { helping?: string[]; improve?: string[] }
} | null}';

-- == keys and policies ==

alter table credit_score_calculations add foreign key (store_id) references stores (id) on delete cascade;

create index on credit_score_calculations (store_id, calculated_at desc);

select app.members('credit_score_calculations', '{view_b2b,view_credit_scores}');

-- == procedures ==

/** Wholesale invoices count as sales here, from the day they are issued, as in the books. */
create function app.trades(store uuid, since timestamptz, until timestamptz)
returns table (created_at timestamptz, customer_id uuid, total numeric) language sql stable as $$
  select created_at, customer_id, total from app.counted_sales(store, since, until, 'both')
  union all
  select created_at, buyer_account_id, amount from public.b2b_invoices
  where store_id = store and environment = 'production' and status <> 'void'
    and created_at between coalesce(since, '-infinity') and until
$$;

/** What the score weighs of the 90 days up to `until`. Null before the store's first sale. */
create function app.trading_facts(store uuid, until timestamptz) returns jsonb
language plpgsql stable set search_path = public set work_mem = '32MB' as $$
declare
  since timestamptz := until - interval '90 days';
  first_sale timestamptz := (select min(created_at) from app.trades(store, null, until));
begin
  if first_sale is null then return null; end if;
  return (
    with recent_trades as (select * from app.trades(store, since, until))
    select jsonb_build_object('tradingDays', extract(day from until - first_sale))
      || to_jsonb(volume) || to_jsonb(buyers) || to_jsonb(cost_figures) || to_jsonb(return_figures) || to_jsonb(online)
      || to_jsonb(review_figures)
    from (
      select count(*) as sales,
        coalesce(sum(total) filter (where created_at > until - interval '30 days'), 0) as "recentRevenue",
        coalesce(sum(total) filter (where created_at > until - interval '60 days'
          and created_at <= until - interval '30 days'), 0) as "earlierRevenue",
        count(distinct extract(day from until - created_at)::integer / 7) as "activeWeeks"
      from recent_trades
    ) volume, (
      select count(*) as customers, count(*) filter (where purchases > 1) as "repeatCustomers"
      from (select count(*) as purchases from recent_trades where customer_id is not null group by customer_id) each_one
    ) buyers, (
      select coalesce(sum(total + coalesce(gift_card_amount, 0) - coalesce(tax_amount, 0)), 0) as "costedRevenue",
        coalesce(sum(total_cogs), 0) as cost
      from sales where store_id = store and created_at between since and until and total_cogs > 0
    ) cost_figures, (
      select count(*) as returns from returns
      where store_id = store and environment = 'production' and status = 'processed'
        and created_at between since and until
    ) return_figures, (
      select count(*) as orders, count(*) filter (where order_status = 'cancelled') as "cancelledOrders",
        count(shipped_at) as "shippedOrders",
        coalesce(avg(extract(epoch from shipped_at - created_at)) / 86400, 0) as "daysToShip"
      from online_orders where store_id = store and environment = 'production' and created_at between since and until
    ) online, (
      select count(*) as reviews, coalesce(avg(rating), 0) as rating from product_reviews
      where store_id = store and environment = 'production' and status = 'approved'
        and created_at between since and until
    ) review_figures);
end $$;
