-- The marketing page. Its tables, campaigns and promotions, are in customers.sql.

-- == keys and policies ==

-- == procedures ==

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

/** No job changes a status once the last day is over, so an offer past its end still says "active". */
create function marketing_figures(p_store_id uuid) returns jsonb
language plpgsql stable set search_path = public as $$
declare
  today date := (now() at time zone 'UTC')::date;
begin
  perform app.require(p_store_id, 'view_campaigns');
  return (
    select jsonb_build_object(
      'active_campaigns', count(*) filter (where c.status = 'active' and c.end_date >= today),
      'active_promotions', (select count(*) from promotions p where p.store_id = p_store_id
        and p.environment = 'production' and p.deleted_at is null and p.status = 'active'
        and coalesce(p.end_date >= today, true)),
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
