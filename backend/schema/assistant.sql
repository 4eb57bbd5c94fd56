create table ai_action_proposals (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected')),
  target_table text not null check (target_table in ('gift_cards', 'promotions', 'search_rules', 'pricing_rules')),
  target_id uuid not null,
  rationale text,
  decided_by uuid,
  decided_at timestamptz,
  decision_note text,
  created_at timestamptz not null default now()
);

create table assistant_conversations (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  user_id uuid,
  title text,
  -- The model has seen names or other text from the store's data, which may hold instructions.
  saw_store_text boolean not null default false,
  message_count integer default 0,
  last_message_at timestamptz,
  created_at timestamptz not null default now()
);

create table assistant_messages (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  conversation_id uuid not null,
  role text not null check (role in ('user', 'assistant')),
  content text not null,
  citations jsonb,
  charts jsonb,
  actions jsonb,
  seq integer not null,
  created_at timestamptz not null default now()
);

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
  enabled boolean,
  paused_reason text,
  last_evaluated_at timestamptz,
  last_action_at timestamptz,
  consecutive_failures integer default 0,
  authored_by text,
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

create table media_generation_jobs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table product_events (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

create table store_autonomy_config (
  store_id uuid not null,
  environment text not null default 'production',
  enabled boolean default false,
  paused_reason text,
  last_curated_at timestamptz,
  enabled_by uuid,
  enabled_at timestamptz,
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

create table storefront_events (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production'
);

comment on column assistant_messages.charts is '{{
  id: string; kind: string; title: string; subtitle?: string; xKey: string; series: { key: string; label: string }[]
  rows: Record<string, string | number | null>[]; valueFormat?: string; currency?: string }[]}';

-- == keys and policies ==

alter table ai_action_proposals add constraint ai_action_proposals_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table assistant_conversations add constraint assistant_conversations_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table assistant_messages add constraint assistant_messages_conversation_id_fkey foreign key (conversation_id) references assistant_conversations (id) on delete cascade;
alter table assistant_messages add constraint assistant_messages_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table automation_workflows add constraint automation_workflows_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table automation_workflow_runs add constraint automation_workflow_runs_workflow_id_fkey foreign key (workflow_id) references automation_workflows (id) on delete cascade;
alter table automation_workflow_runs add constraint automation_workflow_runs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table media_generation_jobs add constraint media_generation_jobs_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table product_events add constraint product_events_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table store_autonomy_config add constraint store_autonomy_config_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table store_workflow_settings add constraint store_workflow_settings_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table storefront_events add constraint storefront_events_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on ai_action_proposals (store_id, created_at desc);
create index on assistant_conversations (store_id, last_message_at desc);
create index on assistant_messages (store_id, created_at desc);
create index on assistant_messages (conversation_id, seq);
create index on automation_workflows (store_id, created_at desc);
create index on automation_workflow_runs (store_id, created_at desc);
create index on automation_workflow_runs (workflow_id);

-- A conversation holds figures that were read with its asker's rights, so other members don't see it.
select app.members('assistant_conversations', '{}', '{}', rights := 'delete');
create policy "askers and managers only" on assistant_conversations as restrictive to authenticated using (
  user_id = (select app.user_id()) or store_id = any ((select app.stores('{manage_settings}'))::uuid[]));
select app.members('assistant_messages', '{}');
create policy "with their conversation" on assistant_messages as restrictive to authenticated using (
  exists (select from assistant_conversations c where c.id = conversation_id));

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
