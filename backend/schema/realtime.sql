-- == keys and policies ==

-- == procedures ==

/** Tells the realtime endpoint which row changed; each listener then reads the row under its own rights. */
create function app.announce() returns trigger language plpgsql as $$
declare
  changed_row record;
begin
  if tg_op = 'DELETE' then changed_row := old; else changed_row := new; end if;
  perform pg_notify('realtime', json_build_object(
    'table', tg_table_name, 'type', tg_op, 'id', changed_row.id, 'store', changed_row.store_id, 'at', now())::text);
  return null;
end $$;

/** Lets clients listen to a table's changes. It needs the columns id and store_id. */
create function app.announces(target regclass) returns void language plpgsql as $$
begin
  execute format('create trigger announce after insert or update or delete on %s for each row execute function app.announce()', target);
end $$;

select app.announces('ecommerce_messages'), app.announces('ecommerce_message_threads'), app.announces('pending_c2b_payments');

/** Tells the realtime endpoint to ask again which channels somebody belongs to; `tg_argv[0]` names their column. */
create function app.recheck_channels() returns trigger language plpgsql as $$
begin
  perform pg_notify('access_changed', to_jsonb(old) ->> tg_argv[0]);
  return null;
end $$;
create trigger recheck_channels after delete or update of is_active on user_stores
  for each row execute function app.recheck_channels('user_id');
create trigger recheck_channels after update of status, store_id, is_super_admin on users
  for each row when ((old.status, old.store_id, old.is_super_admin) is distinct from (new.status, new.store_id, new.is_super_admin))
  execute function app.recheck_channels('id');
create trigger recheck_channels after delete or update of capabilities on super_admin_roles
  for each row execute function app.recheck_channels('user_id');
create trigger recheck_channels after delete on app.operator_sessions
  for each row execute function app.recheck_channels('user_id');

/** Whether the caller belongs to a channel; null for one that belongs to nobody. */
create function app.may_join(topic text) returns boolean
language plpgsql stable security definer set search_path = public as $$
declare
  kind text := split_part(topic, ':', 1);
  topic_subject text := split_part(topic, ':', 2);
  key uuid := case when topic_subject ~ '^[0-9a-fA-F]{8}(-[0-9a-fA-F]{4}){3}-[0-9a-fA-F]{12}$' then topic_subject::uuid end;
begin
  if kind not in ('person', 'messaging', 'thread', 'pending_c2b_payment', 'operator-messaging-moderation') then return null; end if;
  return coalesce(app.is_service() or case kind
    when 'person' then key = app.user_id()
    when 'messaging' then app.may(key)
    when 'thread' then exists (
      select from ecommerce_message_threads t
      where t.id = key and (app.may(t.store_id) or t.customer_id = app.user_id() or exists (
        select from marketplace_customers c where c.id = t.customer_id and c.user_id = app.user_id())))
    when 'pending_c2b_payment' then exists (
      select from pending_c2b_payments p where p.id = key and app.may(p.store_id))
    else app.is_operator('support_desk')
  end, false);
end $$;

/** Tells people's open windows that their account, their role or their store has changed. */
create function app.tell(people uuid[]) returns void language sql set search_path = public as $$
  select pg_notify('realtime_broadcast',
    json_build_object('topic', 'person:' || person, 'event', 'access', 'payload', json_build_object())::text)
  from unnest(people) person
$$;

create function app.tell_person() returns trigger language plpgsql set search_path = public as $$
begin
  perform app.tell(array[(coalesce(to_jsonb(new), to_jsonb(old)) ->> tg_argv[0])::uuid]);
  return null;
end $$;
create trigger tell after update of status, role, permissions, store_id on users for each row
  when ((old.status, old.role, old.permissions, old.store_id) is distinct from (new.status, new.role, new.permissions, new.store_id))
  execute function app.tell_person('id');
create trigger tell_others after insert or delete on user_stores for each row execute function app.tell_person('user_id');
create trigger tell after update on user_stores for each row
  when ((old.role, old.permissions, old.is_active) is distinct from (new.role, new.permissions, new.is_active))
  execute function app.tell_person('user_id');

/**
 * Open tills show and print the store's details. Nobody works in a suspended store, so its people also leave its
 * channels.
 */
create function app.tell_staff() returns trigger language plpgsql security definer set search_path = public as $$
declare
  staff constant uuid[] := array(select user_id from user_stores where store_id = new.id and is_active);
begin
  perform app.tell(staff);
  if new.is_active is distinct from old.is_active then
    perform pg_notify('access_changed', person::text) from unnest(staff) person;
  end if;
  return null;
end $$;
create trigger tell after update on stores for each row
  when ((old.is_active, old.currency, old.timezone, old.store_name, old.logo_url, old.phone, old.email, old.website,
    old.full_address, old.city, old.country) is distinct from (new.is_active, new.currency, new.timezone, new.store_name,
    new.logo_url, new.phone, new.email, new.website, new.full_address, new.city, new.country))
  execute function app.tell_staff();
