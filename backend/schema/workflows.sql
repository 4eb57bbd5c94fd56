-- Standing workflows. Their runner is in backend/server/workflows.

create table automation_workflows (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  name text not null,
  description text,
  template_key text not null,
  condition jsonb,
  action jsonb,
  cadence text,
  interval_hours integer,
  enabled boolean not null default true,
  paused_reason text,
  last_evaluated_at timestamptz,
  last_action_at timestamptz,
  consecutive_failures integer default 0,
  authored_by text not null default 'assistant' check (authored_by in ('assistant', 'agency', 'autonomous')),
  -- The merchant has edited or resumed it, so the autonomous pass leaves it alone.
  adopted boolean not null default false,
  paused_by text check (paused_by in ('merchant', 'agency', 'breaker')),
  runs_total integer default 0,
  runs_acted integer default 0,
  created_at timestamptz not null default now(),
  updated_at timestamptz
);

create table automation_workflow_runs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  workflow_id uuid not null,
  outcome text check (outcome in ('acted', 'proposed', 'evaluated', 'skipped', 'error')),
  summary text,
  basis json,
  error text,
  created_at timestamptz not null default now()
);

create table store_autonomy_config (
  store_id uuid not null,
  environment text not null default 'production',
  enabled boolean default false,
  paused_reason text,
  last_curated_at timestamptz,
  enabled_by uuid,
  enabled_at timestamptz,
  -- Each kind is set up once, so that one the merchant deleted doesn't come back.
  added_templates text[] not null default '{}',
  primary key (store_id, environment)
);

create table store_workflow_settings (
  store_id uuid not null,
  environment text not null default 'production',
  max_workflows integer,
  run_retention_days integer default 90,
  breaker_threshold integer default 5,
  primary key (store_id, environment)
);

-- What a workflow has drafted, so that it doesn't draft the same again.
create table app.workflow_drafts (
  target_id uuid primary key,
  workflow_id uuid not null,
  created_at timestamptz not null
);

comment on column automation_workflow_runs.basis is '{Record<string, unknown> | null}';

-- == keys and policies ==

alter table automation_workflows add foreign key (store_id) references stores (id) on delete cascade;
alter table automation_workflow_runs add foreign key (workflow_id) references automation_workflows (id) on delete cascade;
alter table automation_workflow_runs add foreign key (store_id) references stores (id) on delete cascade;
alter table store_autonomy_config add foreign key (store_id) references stores (id) on delete cascade;
alter table store_workflow_settings add foreign key (store_id) references stores (id) on delete cascade;
alter table app.workflow_drafts add foreign key (workflow_id) references automation_workflows (id) on delete cascade;

create index on automation_workflows (store_id, created_at desc);
create index on automation_workflow_runs (store_id, created_at desc);
create index on automation_workflow_runs (workflow_id, created_at desc);
create index on app.workflow_drafts (workflow_id);

select app.members('automation_workflows', '{view_settings,manage_settings}', '{manage_settings}',
  rights := 'update, delete');
select app.settable('automation_workflows', 'enabled', 'paused_reason', 'consecutive_failures', 'updated_at');
-- Runs hold sales figures and what buyers owe.
select app.members('automation_workflow_runs', '{manage_settings,view_reports}');
select app.members('store_autonomy_config', '{view_settings,manage_settings}');
select app.members('store_workflow_settings', '{view_settings,manage_settings}');

-- == procedures ==

/** Lets the assistant keep a store's standing workflows by itself, or no longer; the workflows run on either way. */
create function autonomy_set_enabled(p_store_id uuid, p_enabled boolean) returns jsonb
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_settings');
  insert into store_autonomy_config (store_id, enabled) values (p_store_id, p_enabled)
  on conflict (store_id, environment) do update set enabled = excluded.enabled;
  if p_enabled then
    update store_autonomy_config set enabled_by = app.user_id(), enabled_at = now(), paused_reason = null
    where store_id = p_store_id and environment = 'production';
  end if;
  return jsonb_build_object('enabled', p_enabled);
end $$;
select app.callable('autonomy_set_enabled');
comment on function autonomy_set_enabled is '{{ enabled: boolean }}';

create function app.min_workflow_hours(template text) returns integer language sql immutable as $$
  select case when template = 'seo_sweep' then 336
    when template in ('draft_recurring_post', 'draft_recurring_lookbook') then 168 else 1 end
$$;

create function app.workflow_limit(store uuid) returns integer language sql stable set search_path = public as $$
  select coalesce(
    (select max_workflows from store_workflow_settings where store_id = store and environment = 'production'), 25)
$$;

/** Holds every writer to the store's limit and the template's intervals, and derives the cadence. */
create function app.check_workflow() returns trigger language plpgsql set search_path = public as $$
declare
  fewest integer := app.min_workflow_hours(new.template_key);
begin
  new.name := btrim(new.name);
  if new.name = '' then raise exception 'A workflow needs a name'; end if;
  if length(new.name) > 120 then raise exception 'A workflow''s name has at most 120 characters.'; end if;
  new.interval_hours := coalesce(new.interval_hours, greatest(fewest, 24));
  if new.interval_hours not between fewest and 2160 then
    raise exception 'Enter a whole number of hours between % and 2160.', fewest;
  end if;
  new.cadence := case
    when new.interval_hours = 1 then 'hourly'
    when new.interval_hours = 24 then 'daily'
    when new.interval_hours = 168 then 'weekly'
    when new.interval_hours % 168 = 0 then format('Every %s weeks', new.interval_hours / 168)
    when new.interval_hours % 24 = 0 then format('Every %s days', new.interval_hours / 24)
    else format('Every %s hours', new.interval_hours) end;
  if tg_op = 'INSERT' then
    perform pg_advisory_xact_lock(hashtext('workflows:' || new.store_id));
    if (select count(*) from automation_workflows where store_id = new.store_id and environment = new.environment)
      >= app.workflow_limit(new.store_id) then
      raise exception 'This store has reached its limit of % workflows. Delete one, or raise the limit in Settings.',
        app.workflow_limit(new.store_id);
    end if;
  end if;
  return new;
end $$;
create trigger check_workflow before insert or update of name, interval_hours on automation_workflows
  for each row execute function app.check_workflow();

create function app.note_who_paused() returns trigger language plpgsql as $$
begin
  if new.enabled then new.paused_by := null; end if;
  if app.is_direct() then
    if new.enabled then new.adopted := true; else new.paused_by := 'merchant'; end if;
  end if;
  return new;
end $$;
create trigger note_who_paused before update of enabled on automation_workflows
  for each row execute function app.note_who_paused();

create function app.workflow_is_due(w automation_workflows) returns boolean language plpgsql stable as $$
begin
  return w.enabled and w.environment = 'production' and coalesce(
    w.last_evaluated_at + make_interval(hours => coalesce(w.interval_hours, 24)) <= app.now(), true);
end $$;

/** Units of each product sold in the last days, at the till and online. */
create function app.units_sold(store uuid, days integer) returns table (product_id uuid, units numeric)
language plpgsql stable set search_path = public as $$
begin
  return query
  select v.product_id, sum(l.quantity)
  from app.sold_lines(store, app.now() - make_interval(days => days), null, 'all') l
  join product_variants v on v.id = l.variant_id
  group by v.product_id;
end $$;

/** Mails the store's owner something that a workflow noticed. */
create function app.tell_of_workflow(store uuid, subject text, message text, path text) returns void
language plpgsql set search_path = public as $$
begin
  perform app.queue_mail(jsonb_build_object('to', u.email, 'subject', format('%s: %s', s.store_name, subject),
    'text', jsonb_build_array(message), 'button', jsonb_build_object('label', 'Take a look', 'url', path)), store => s.id)
  from stores s join users u on u.id = s.owner_id where s.id = store;
end $$;

/** Writes down a run, and pauses a workflow that has failed too often in a row. */
create function app.record_workflow_run(workflow uuid, outcome text, summary text, basis json, failure text)
returns void language plpgsql set search_path = public as $$
declare
  w automation_workflows;
  reason text;
begin
  update automation_workflows set last_evaluated_at = app.now(), runs_total = runs_total + 1,
    runs_acted = runs_acted + (outcome in ('acted', 'proposed'))::integer,
    last_action_at = case when outcome in ('acted', 'proposed') then app.now() else last_action_at end,
    consecutive_failures = case when outcome = 'error' then coalesce(consecutive_failures, 0) + 1 else 0 end
  where id = workflow returning * into w;
  insert into automation_workflow_runs (store_id, workflow_id, outcome, summary, basis, error, created_at)
  values (w.store_id, w.id, outcome, summary, basis, failure, app.now());

  if w.consecutive_failures >= coalesce((select s.breaker_threshold from store_workflow_settings s
    where s.store_id = w.store_id and s.environment = w.environment), 5) then
    reason := format('Stopped after %s failures in a row. The last one: %s', w.consecutive_failures, failure);
    update automation_workflows set enabled = false, paused_by = 'breaker', paused_reason = reason, updated_at = now()
    where id = w.id;
    perform app.tell_of_workflow(w.store_id, format('"%s" has stopped', w.name), reason, '/settings/workflows');
  end if;
end $$;

create function workflow_limit_for_store(p_store_id uuid) returns integer
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id);
  return app.workflow_limit(p_store_id);
end $$;
select app.callable('workflow_limit_for_store');

create function workflow_settings_save(
  p_store_id uuid, p_max_workflows integer, p_run_retention_days integer, p_breaker_threshold integer
) returns jsonb language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_settings');
  if p_max_workflows not between 1 and 200 then
    raise exception 'A store can have between 1 and 200 workflows.';
  elsif coalesce(p_run_retention_days, 0) not between 30 and 365 then
    raise exception 'Runs are kept between 30 and 365 days.';
  elsif coalesce(p_breaker_threshold, 0) not between 3 and 20 then
    raise exception 'A workflow stops itself after 3 to 20 failures.';
  end if;
  insert into store_workflow_settings (store_id, max_workflows, run_retention_days, breaker_threshold)
  values (p_store_id, p_max_workflows, p_run_retention_days, p_breaker_threshold)
  on conflict (store_id, environment) do update set max_workflows = excluded.max_workflows,
    run_retention_days = excluded.run_retention_days, breaker_threshold = excluded.breaker_threshold;
  return jsonb_build_object('max_workflows', app.workflow_limit(p_store_id), 'is_override', p_max_workflows is not null,
    'run_retention_days', p_run_retention_days, 'breaker_threshold', p_breaker_threshold);
end $$;
select app.callable('workflow_settings_save');
comment on function workflow_settings_save is
  '{{ max_workflows: number; is_override: boolean; run_retention_days: number; breaker_threshold: number }}';

/** A null keeps the stored value. */
create function workflow_update_by_merchant(p_store_id uuid, p_workflow_id uuid, p_name text, p_interval_hours integer)
returns jsonb language plpgsql security definer set search_path = public as $$
declare
  w automation_workflows;
begin
  perform app.require(p_store_id, 'manage_settings');
  update automation_workflows set name = coalesce(p_name, name), adopted = true, updated_at = now(),
    interval_hours = coalesce(p_interval_hours, interval_hours)
  where id = p_workflow_id and store_id = p_store_id and environment = 'production' returning * into w;
  if not found then raise exception 'This workflow no longer exists.' using errcode = 'P0002'; end if;
  return jsonb_build_object('changed', true, 'cadence', w.cadence);
end $$;
select app.callable('workflow_update_by_merchant');
comment on function workflow_update_by_merchant is '{{ changed: boolean; cadence?: string }}';
