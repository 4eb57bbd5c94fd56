-- A store's request-signing secret and its connected apps. The keys themselves are in `api_keys`, as hashes.

create table api_keys (
  id uuid primary key default gen_random_uuid(),
  environment text not null default 'production' check (environment in ('sandbox', 'production')),
  name text not null,
  key_hash text not null,
  store_id uuid,
  operator_user_id uuid,
  scope text not null,
  key_type text not null,
  scopes text[] not null,
  permissions text[] not null,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  last_used_at timestamptz,
  pair_id uuid,
  expires_at timestamptz,
  -- The connected app that the pair was made for; null for one made by hand.
  oauth_source text,
  constraint api_keys_key_hash_key unique (key_hash)
);

-- == keys and policies ==

alter table api_keys add constraint api_keys_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table api_keys add constraint api_keys_operator_user_id_fkey foreign key (operator_user_id) references users (id);

create index on api_keys (store_id);

create index on api_keys (pair_id);

-- == procedures ==

/** A store's own secret only: the reference in its row was written by a client when the store was made. */
create function app.signing_secret_of(store uuid) returns uuid language sql stable set search_path = public as $$
  select v.id from stores s join app.secrets v on v.id = s.hmac_secret_vault_id
  where s.id = store and starts_with(v.name, format('store_hmac_%s_', store))
$$;

/** Otherwise a client could mark a secret as unseen and reveal it again. */
create function app.guard_signing_secret() returns trigger language plpgsql as $$
begin
  if app.is_direct() then perform app.refuse('The signing secret is changed by regenerating it.'); end if;
  return new;
end $$;
create trigger guard_signing_secret before update of hmac_secret_vault_id, hmac_secret_seen on stores for each row
  when (old.hmac_secret_vault_id is not null
    and (new.hmac_secret_vault_id, new.hmac_secret_seen) is distinct from (old.hmac_secret_vault_id, old.hmac_secret_seen))
  execute function app.guard_signing_secret();

create function has_unseen_hmac_secret(p_store_id uuid) returns boolean
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_api_keys', 'view_integrations');
  return app.signing_secret_of(p_store_id) is not null
    and exists (select from stores where id = p_store_id and hmac_secret_seen is not true);
end $$;
select app.callable('has_unseen_hmac_secret');

/** Returns the vault's reference, once. The server, which alone has the vault's key, puts the secret in its place. */
create function reveal_unseen_hmac_secret(p_store_id uuid) returns text
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_api_keys');
  update stores set hmac_secret_seen = true
  where id = p_store_id and hmac_secret_seen is not true and app.signing_secret_of(id) is not null;
  return case when found then app.signing_secret_of(p_store_id) end;
end $$;
select app.callable('reveal_unseen_hmac_secret');

/** Returns the name under which the server then keeps a new secret, and puts that secret in the answer's place. */
create function regenerate_store_hmac_secret(p_store_id uuid) returns text
language plpgsql security definer set search_path = public as $$
declare
  reference uuid;
begin
  perform app.require(p_store_id, 'manage_api_keys');
  reference := coalesce(app.signing_secret_of(p_store_id), app.keep_secret(format('store_hmac_%s_0', p_store_id), ''));
  update stores set hmac_secret_vault_id = reference, hmac_secret_seen = true where id = p_store_id;
  return (select name from app.secrets where id = reference);
end $$;
select app.callable('regenerate_store_hmac_secret');

/**
 * Stops both keys and ends the connection that uses them. False when the store has no such pair. An app that the merchant
 * disconnects can't use another approval of theirs either; one that renews its keys may end the old ones first.
 */
create function app.revoke_key_pair(store uuid, pair uuid, reason text) returns boolean
language sql set search_path = public as $$
  with keys as (update api_keys set is_active = false where store_id = store and pair_id = pair returning 1),
  sessions as (
    update mv_connect_sessions set revoked_at = coalesce(revoked_at, now()), revoke_reason = coalesce(revoke_reason, reason)
    where store_id = store and pair_id = pair returning client_id),
  codes as (
    delete from app.connect_codes where store_id = store and client_id in (select client_id from sessions)
      and reason = 'merchant_disconnected')
  select exists (select from keys) or exists (select from sessions)
$$;
