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

comment on column assistant_messages.charts is '{{
  id: string; kind: string; title: string; subtitle?: string; xKey: string; series: { key: string; label: string }[]
  rows: Record<string, string | number | null>[]; valueFormat?: string; currency?: string }[]}';

-- == keys and policies ==

alter table assistant_conversations add constraint assistant_conversations_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table assistant_messages add constraint assistant_messages_conversation_id_fkey foreign key (conversation_id) references assistant_conversations (id) on delete cascade;
alter table assistant_messages add constraint assistant_messages_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on assistant_conversations (store_id, last_message_at desc);
create index on assistant_messages (store_id, created_at desc);
create index on assistant_messages (conversation_id, seq);

-- A conversation holds figures read with its author's permissions, so other members don't see it.
select app.members('assistant_conversations', '{}', '{}', rights := 'delete');
create policy "askers and managers only" on assistant_conversations as restrictive to authenticated using (
  user_id = (select app.user_id()) or store_id = any ((select app.stores('{manage_settings}'))::uuid[]));
select app.members('assistant_messages', '{}');
create policy "with their conversation" on assistant_messages as restrictive to authenticated using (
  exists (select from assistant_conversations c where c.id = conversation_id));

-- == procedures ==
