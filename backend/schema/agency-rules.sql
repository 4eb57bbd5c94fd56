-- The standing rules that an agency hands to new client stores, and its view of what runs in them.

create table agency_workflow_defaults (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  name text,
  description text,
  template_key text check (template_key in ('seo_sweep', 'tag_top_sellers', 'propose_dormant_stock_promo', 'propose_clearance_for_aging_stock', 'propose_loyalty_gift_cards', 'propose_pricing_rule_for_aging_stock', 'propose_search_rule_for_failing_query', 'draft_recurring_post', 'draft_recurring_lookbook')),
  condition jsonb default '{}',
  action jsonb default '{}',
  interval_hours integer default 168,
  enabled boolean default true,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

-- == keys and policies ==

alter table agency_workflow_defaults add constraint agency_workflow_defaults_agency_id_fkey foreign key (agency_id) references agencies (id);

create index on agency_workflow_defaults (agency_id);

select app.agency_team('agency_workflow_defaults', 'merchants', 'select, update, delete');
select app.settable('agency_workflow_defaults', 'enabled', 'updated_at');

-- == procedures ==

/**
 * Holds a rule to what a store's workflow may be, so that handing it out can't fail a merchant's sign-up. A new rule
 * gets `p_new_id`: sent again, it changes the rule that the first call made.
 */
create function agency_workflow_default_save(
  p_agency_id uuid, p_name text, p_template_key text, p_description text default null,
  p_condition jsonb default '{}', p_action jsonb default '{}', p_interval_hours integer default 168,
  p_id uuid default null, p_new_id uuid default gen_random_uuid()
) returns json language plpgsql security definer set search_path = public as $$
declare
  fewest integer := greatest(app.min_workflow_hours(p_template_key),
    case p_template_key when 'propose_loyalty_gift_cards' then 168 else 24 end);
  saved_id uuid;
begin
  perform app.require_agency(p_agency_id, 'merchants', writing => true);
  if coalesce(length(trim(p_name)), 0) not between 1 and 120 then
    raise exception 'A rule needs a name of at most 120 characters.';
  elsif p_template_key is null then
    raise exception 'Choose what the rule should do.';
  elsif coalesce(p_interval_hours, 0) not between fewest and 2160 then
    raise exception 'This rule can run every % to 2160 hours.', fewest;
  elsif jsonb_typeof(p_condition) <> 'object' or jsonb_typeof(p_action) <> 'object'
    or length(concat(p_description, p_condition, p_action)) > 5000 then
    raise exception 'The settings of this rule are invalid.';
  end if;

  perform from agencies where id = p_agency_id for no key update;
  p_id := coalesce(p_id, (select id from agency_workflow_defaults where id = p_new_id and agency_id = p_agency_id));
  if p_id is not null then
    update agency_workflow_defaults set name = trim(p_name), template_key = p_template_key,
      description = p_description, condition = coalesce(p_condition, '{}'), action = coalesce(p_action, '{}'),
      interval_hours = p_interval_hours, updated_at = now()
    where id = p_id and agency_id = p_agency_id returning id into saved_id;
    if not found then raise exception 'This rule no longer exists.' using errcode = 'P0002'; end if;
  elsif (select count(*) from agency_workflow_defaults where agency_id = p_agency_id) >= 8 then
    raise exception 'You can hand out up to 8 rules.';
  else
    insert into agency_workflow_defaults (
      id, agency_id, name, template_key, description, condition, action, interval_hours
    ) values (
      coalesce(p_new_id, gen_random_uuid()), p_agency_id, trim(p_name), p_template_key, p_description, coalesce(p_condition, '{}'),
      coalesce(p_action, '{}'), p_interval_hours
    ) returning id into saved_id;
  end if;
  return json_build_object('id', saved_id);
end $$;
select app.callable('agency_workflow_default_save');
comment on function agency_workflow_default_save is '{{ id: string }}';

/** The copies belong to the store: nothing links them to the agency's rules. */
create function app.equip_client_rules(agency uuid, store uuid) returns void
language sql set search_path = public as $$
  insert into automation_workflows (
    store_id, name, description, template_key, condition, action, interval_hours, authored_by
  )
  select store, name, description, template_key, condition, action, interval_hours, 'agency'
  from agency_workflow_defaults where agency_id = agency and enabled order by created_at
$$;

create function agency_merchant_workflows(p_agency_id uuid, p_limit integer default 500) returns table (
  workflow_id uuid, store_id uuid, store_name text, name text, template_key text, authored_by text, enabled boolean,
  paused_by text, paused_reason text, interval_hours integer, last_evaluated_at timestamptz, runs_total integer,
  runs_acted integer
) language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'merchants');
  return query
  select w.id, s.id, s.store_name, w.name, w.template_key, w.authored_by, w.enabled, w.paused_by, w.paused_reason,
    w.interval_hours, w.last_evaluated_at, w.runs_total, w.runs_acted
  from stores s join automation_workflows w on w.store_id = s.id
  where s.agency_id = p_agency_id and w.environment = 'production'
  order by s.store_name, s.id, w.created_at, w.name limit least(greatest(p_limit, 1), 10000);
end $$;
select app.callable('agency_merchant_workflows');
comment on function agency_merchant_workflows is $${{
  workflow_id: string; store_id: string; store_name: string | null; name: string; template_key: string
  authored_by: string; enabled: boolean; paused_by: 'merchant' | 'agency' | 'breaker' | null
  paused_reason: string | null; interval_hours: number | null; last_evaluated_at: string | null
  runs_total: number | null; runs_acted: number | null
}[]}$$;

create function agency_set_merchant_workflow(p_workflow_id uuid, p_action text) returns json
language plpgsql security definer set search_path = public as $$
declare
  w automation_workflows;
begin
  select * into w from automation_workflows where id = p_workflow_id and environment = 'production' for update;
  if not found then return json_build_object('ok', false, 'reason', 'This rule no longer exists.'); end if;
  perform app.require_agency((select agency_id from stores where id = w.store_id), 'merchants', writing => true);

  if p_action = 'delete' then
    delete from automation_workflows where id = w.id;
  elsif not coalesce(p_action in ('pause', 'resume'), false) then
    return json_build_object('ok', false, 'reason', 'There is no such action.');
  elsif w.paused_by = 'merchant' then
    -- Pausing is refused too: it would make the pause the agency's, and so the agency's to lift.
    return json_build_object('ok', false, 'reason', 'paused_by_merchant');
  elsif p_action = 'pause' then
    update automation_workflows set enabled = false, paused_by = 'agency', updated_at = now(),
      paused_reason = (select 'Paused by ' || app.agency_name(a)
        from stores s join agencies a on a.id = s.agency_id where s.id = w.store_id)
    where id = w.id and enabled;
  else
    update automation_workflows set enabled = true, paused_reason = null, consecutive_failures = 0, updated_at = now()
    where id = w.id and not enabled;
  end if;
  return json_build_object('ok', true);
end $$;
select app.callable('agency_set_merchant_workflow');
comment on function agency_set_merchant_workflow is '{{ ok: boolean; reason?: string }}';
