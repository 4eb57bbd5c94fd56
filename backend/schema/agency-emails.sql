-- An agency's onboarding emails. They are sent by backend/server/agencies/onboarding.jobs.ts.

create table agency_onboarding_triggers (
  key text primary key,
  label text,
  description text,
  context_keys text[],
  sort_order integer,
  active boolean
);

create table agency_onboarding_workflows (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  trigger_key text not null,
  name text not null,
  enabled boolean not null default true,
  is_starter boolean default false,
  created_at timestamptz not null default now(),
  constraint agency_onboarding_workflows_agency_id_trigger_key_key unique (agency_id, trigger_key)
);

create table agency_onboarding_steps (
  id uuid primary key default gen_random_uuid(),
  workflow_id uuid not null,
  position integer not null,
  subject text not null,
  body text not null,
  delay_seconds integer not null default 0,
  enabled boolean not null default true,
  send_if text check (send_if in ('no_products', 'no_orders', 'no_payment_provider'))
);

-- Each moment happens once to a store, whether or not a workflow was waiting for it.
create table app.onboarding_moments (
  store_id uuid not null,
  trigger_key text not null,
  primary key (store_id, trigger_key)
);

-- The emails that a store has still to get. Sending or skipping one deletes its row.
create table app.onboarding_emails (
  step_id uuid not null,
  store_id uuid not null,
  started_at timestamptz not null,
  primary key (step_id, store_id)
);

-- == keys and policies ==

alter table agency_onboarding_workflows add constraint agency_onboarding_workflows_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_onboarding_workflows add constraint agency_onboarding_workflows_trigger_key_fkey foreign key (trigger_key) references agency_onboarding_triggers (key);
alter table agency_onboarding_steps add constraint agency_onboarding_steps_workflow_id_fkey foreign key (workflow_id) references agency_onboarding_workflows (id) on delete cascade;

alter table app.onboarding_moments add foreign key (store_id) references stores (id) on delete cascade;
alter table app.onboarding_emails add foreign key (store_id) references stores (id) on delete cascade;
alter table app.onboarding_emails add foreign key (step_id) references agency_onboarding_steps (id) on delete cascade;

create index on agency_onboarding_workflows (trigger_key);
create index on agency_onboarding_steps (workflow_id);
create index on app.onboarding_emails (store_id);

grant select on agency_onboarding_triggers to authenticated;
create policy "agency select" on agency_onboarding_triggers for select to authenticated
  using ((select app.agencies('merchants')) <> '{}');
select app.agency_team('agency_onboarding_workflows', 'merchants');
select app.agency_team('agency_onboarding_steps', 'merchants',
  agency => '(select w.agency_id from agency_onboarding_workflows w where w.id = workflow_id)');

-- == procedures ==

insert into agency_onboarding_triggers (key, label, description, context_keys, sort_order, active)
select key, label, description, '{brand_name,owner_name,store_name,support_email}', sort_order, true
from (values
  (1, 'store_created', 'A merchant opens their store',
    'By your invitation, by signing up on your address, or as an approved supplier.'),
  (2, 'first_product', 'A merchant adds their first product', 'By hand or by an import.'),
  (3, 'payment_connected', 'A merchant connects a payment method', 'The first payment provider they switch on.'),
  (4, 'first_order', 'A merchant gets their first paid order', 'Online or at the till.')
) moment (sort_order, key, label, description);

/** What stores have achieved, as the moment that it is and the condition that it ends. */
create view app.store_milestones (store_id, trigger_key, ends_condition) as
select s.id, 'first_product', 'no_products' from stores s
where (select true from products p
  where p.store_id = s.id and p.deleted_at is null limit 1)
union all
select store_id, 'payment_connected', 'no_payment_provider' from payment_settings s
where exists (select from app.connected_providers(s))
union all
select s.store_id, 'payment_connected', 'no_payment_provider'
from store_provider_selection s join merchant_extensions e on e.id = s.extension_id and e.enabled
where s.interface = 'PaymentProvider' and s.environment = 'production'
union all
select s.id, 'first_order', 'no_orders' from stores s
where (select true from online_orders o
    where o.store_id = s.id and o.environment = 'production' and app.is_paid(o.payment_status, o.paid_at) limit 1)
  or (select true from sales t where t.store_id = s.id limit 1);

create function app.schedule_onboarding_email(email app.onboarding_emails) returns void
language sql set search_path = public as $$
  select app.enqueue('agencies.onboarding-email',
    jsonb_build_object('stepId', email.step_id, 'storeId', email.store_id),
    email.started_at + make_interval(secs => delay_seconds), email.step_id || ':' || email.store_id)
  from agency_onboarding_steps where id = email.step_id
$$;

create function app.start_onboarding(agency uuid, store uuid, moment text) returns void
language plpgsql set search_path = public as $$
declare
  email app.onboarding_emails;
begin
  insert into app.onboarding_moments values (store, moment) on conflict do nothing;
  if not found then return; end if;
  for email in
    insert into app.onboarding_emails
    select s.id, store, app.now()
    from agency_onboarding_workflows w join agency_onboarding_steps s on s.workflow_id = w.id
    where w.agency_id = agency and w.trigger_key = moment and w.enabled order by s.position
    on conflict do nothing returning *
  loop
    perform app.schedule_onboarding_email(email);
  end loop;
end $$;

create function app.equip_client_onboarding(agency uuid, store uuid) returns void language plpgsql as $$
begin
  perform app.start_onboarding(agency, store, 'store_created');
end $$;

/**
 * The later moments are looked for on a schedule, so that no sale or import pays for them. Where one store holds most
 * orders, the planner would otherwise scan them all for every store that has none.
 */
create function app.notice_onboarding_moments() returns void
language plpgsql set search_path = public set enable_seqscan = off set jit = off as $$
declare
  moment record;
begin
  for moment in
    select s.agency_id, s.id, t.key
    from app.onboarding_moments creation
    join stores s on s.id = creation.store_id and s.agency_id is not null
    join agency_onboarding_triggers t on t.key <> 'store_created'
    cross join lateral (select from app.store_milestones m
      where m.store_id = s.id and m.trigger_key = t.key limit 1) milestone
    where creation.trigger_key = 'store_created'
      and not exists (select from app.onboarding_moments o where o.store_id = s.id and o.trigger_key = t.key)
    limit 200
  loop
    perform app.start_onboarding(moment.agency_id, moment.id, moment.key);
  end loop;
end $$;

/** What a new agency's merchants receive until it writes its own. */
create function app.add_starter_onboarding(agency uuid) returns void language sql set search_path = public as $$
  with workflow as (
    insert into agency_onboarding_workflows (agency_id, trigger_key, name, is_starter)
    values (agency, 'store_created', 'Merchant welcome sequence', true) returning id)
  insert into agency_onboarding_steps (workflow_id, position, delay_seconds, send_if, subject, body)
  select workflow.id, place, days * 86400, send_if, subject, E'Hi {{owner_name}},\n\n' || body
  from workflow, (values
    (1, 0, null, 'Welcome to {{brand_name}}',
      E'Your store {{store_name}} is ready. Sign in here:\n{{app_link}}\n\nQuestions? Just reply to this email.'),
    (2, 2, 'no_products', 'Add your first product',
      E'{{store_name}} has no products yet. Add one by hand, or bring them all in a file:\n{{app_link}}'),
    (3, 5, 'no_payment_provider', 'Get ready to take payments',
      E'Connect a payment method in Settings, so that customers can pay {{store_name}}:\n{{app_link}}')
  ) email (place, days, send_if, subject, body)
$$;

-- == the editor ==

create function upsert_agency_onboarding_workflow(
  p_agency_id uuid, p_trigger_key text, p_name text, p_workflow_id uuid default null, p_enabled boolean default true
) returns uuid language plpgsql security definer set search_path = public as $$
declare
  saved_id uuid;
begin
  perform app.require_agency(p_agency_id, 'merchants', writing => true);
  if coalesce(length(trim(p_name)), 0) not between 1 and 80 then
    raise exception 'A workflow needs a name of at most 80 characters.';
  end if;
  -- A workflow may keep a moment that has left the catalogue.
  if not exists (select from agency_onboarding_triggers where key = p_trigger_key and active)
    and not exists (select from agency_onboarding_workflows where id = p_workflow_id and trigger_key = p_trigger_key) then
    raise exception 'Choose what starts this workflow';
  end if;
  if p_workflow_id is null then
    insert into agency_onboarding_workflows (agency_id, trigger_key, name, enabled)
    values (p_agency_id, p_trigger_key, trim(p_name), p_enabled is not false) returning id into saved_id;
  else
    update agency_onboarding_workflows
    set trigger_key = p_trigger_key, name = trim(p_name), enabled = p_enabled is not false
    where id = p_workflow_id and agency_id = p_agency_id returning id into saved_id;
    if not found then raise exception 'This workflow no longer exists.' using errcode = 'P0002'; end if;
  end if;
  return saved_id;
exception when unique_violation then
  raise exception 'Another workflow already starts at this moment.';
end $$;
select app.callable('upsert_agency_onboarding_workflow');

create function delete_agency_onboarding_workflow(p_agency_id uuid, p_workflow_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'merchants', writing => true);
  delete from agency_onboarding_workflows where id = p_workflow_id and agency_id = p_agency_id;
end $$;
select app.callable('delete_agency_onboarding_workflow');

create function app.lock_onboarding_workflow(agency uuid, workflow uuid) returns void
language plpgsql set search_path = public as $$
begin
  perform app.require_agency(agency, 'merchants', writing => true);
  perform from agency_onboarding_workflows where id = workflow and agency_id = agency for no key update;
  if not found then raise exception 'This workflow no longer exists.' using errcode = 'P0002'; end if;
end $$;

/**
 * A new email goes last, and only to merchants who start from now on. A changed delay moves the waiting ones. A new one
 * gets `p_new_id`: sent again, it changes the email that the first call made.
 */
create function upsert_agency_onboarding_step(
  p_agency_id uuid, p_workflow_id uuid, p_subject text, p_body text, p_step_id uuid default null,
  p_position integer default null, p_delay_seconds integer default 0, p_enabled boolean default true,
  p_send_if text default null, p_new_id uuid default gen_random_uuid()
) returns uuid language plpgsql security definer set search_path = public as $$
declare
  step agency_onboarding_steps;
begin
  perform app.lock_onboarding_workflow(p_agency_id, p_workflow_id);
  if not coalesce(p_subject ~ '\S' and p_body ~ '\S', false) then
    raise exception 'A subject and a message are both required';
  elsif length(p_subject) > 200 or length(p_body) > 20000 then
    raise exception 'A subject has at most 200 characters, and a message 20,000.';
  elsif coalesce(p_delay_seconds, -1) not between 0 and 365 * 86400 then
    raise exception 'An email goes out within a year of the start.';
  end if;

  p_step_id := coalesce(p_step_id,
    (select id from agency_onboarding_steps where id = p_new_id and workflow_id = p_workflow_id));
  if p_step_id is null then
    insert into agency_onboarding_steps (id, workflow_id, position, subject, body, delay_seconds, enabled, send_if)
    select coalesce(p_new_id, gen_random_uuid()), p_workflow_id, coalesce(p_position, max(position) + 1, 1), p_subject, p_body, p_delay_seconds,
      p_enabled is not false, p_send_if
    from agency_onboarding_steps where workflow_id = p_workflow_id returning * into step;
    return step.id;
  end if;
  select * into step from agency_onboarding_steps where id = p_step_id and workflow_id = p_workflow_id;
  if not found then raise exception 'This email no longer exists.' using errcode = 'P0002'; end if;
  update agency_onboarding_steps set position = coalesce(p_position, position), subject = p_subject, body = p_body,
    delay_seconds = p_delay_seconds, enabled = p_enabled is not false, send_if = p_send_if
  where id = step.id;
  if step.delay_seconds <> p_delay_seconds then
    perform app.schedule_onboarding_email(waiting) from app.onboarding_emails waiting where step_id = step.id;
  end if;
  return step.id;
end $$;
select app.callable('upsert_agency_onboarding_step');

create function delete_agency_onboarding_step(p_agency_id uuid, p_step_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'merchants', writing => true);
  delete from agency_onboarding_steps s using agency_onboarding_workflows w
  where s.id = p_step_id and w.id = s.workflow_id and w.agency_id = p_agency_id;
end $$;
select app.callable('delete_agency_onboarding_step');

create function reorder_agency_onboarding_steps(p_agency_id uuid, p_workflow_id uuid, p_step_ids uuid[])
returns void language plpgsql security definer set search_path = public as $$
begin
  perform app.lock_onboarding_workflow(p_agency_id, p_workflow_id);
  if array(select id from agency_onboarding_steps where workflow_id = p_workflow_id order by id)
    <> array(select id from unnest(p_step_ids) id order by id) then
    raise exception 'The emails of this workflow have changed. Load the page again.';
  end if;
  update agency_onboarding_steps set position = array_position(p_step_ids, id) where workflow_id = p_workflow_id;
end $$;
select app.callable('reorder_agency_onboarding_steps');
