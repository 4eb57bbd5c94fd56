import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { hashPassword, requireStrongPassword } from './passwords.ts'

export interface Account {
  id: string
  email: string
  password_hash: string | null
  metadata: Record<string, unknown>
  confirmed_at: string | null
  last_sign_in_at: string | null
  created_at: string
  updated_at: string
}

interface NewAccount {
  email: string
  passwordHash: string | null
  metadata?: Record<string, unknown>
  /** The email address is verified. */
  confirmed?: boolean
  /** The store whose invitation opens the account. */
  openedBy?: string
}

/** Normalizes an email address, or throws if it is invalid. Mailers drop brackets, and write to what is left. */
export function parseEmail(value: unknown): string {
  const email = typeof value === 'string' ? value.trim().toLowerCase() : ''
  if (!/^[^\s@<>()\p{Cc}]+@[^\s@<>()\p{Cc}]+$/u.test(email) || email.length > 320)
    throw new HttpError('email_address_invalid', 'Enter a valid email address', 422)
  return email
}

const ACCOUNTS = 'select a.*, u.email from auth.accounts a join users u on u.id = a.id'

export async function accountById(on: Queries, id: string): Promise<Account | undefined> {
  const [account] = await on.query<Account>(`${ACCOUNTS} where a.id = $1`, [id])
  return account
}

export async function accountByEmail(on: Queries, email: string): Promise<Account | undefined> {
  const [account] = await on.query<Account>(`${ACCOUNTS} where u.email = $1`, [email])
  return account
}

/** Whether someone is known by this address, even if they have never signed in. */
export async function isKnown(on: Queries, email: string): Promise<boolean> {
  return (await on.query('select from users where email = $1', [email])).length > 0
}

/** The id of a person whom a store entered, and who has no account so far. */
async function enteredPerson(inside: Queries, email: string): Promise<string | undefined> {
  const [person] = await inside.query<{ id: string }>(
    'select id from users u where email = $1 and not exists (select from auth.accounts a where a.id = u.id) for update',
    [email],
  )
  return person?.id
}

/**
 * The account and its person's row, without any right anywhere; inside a transaction that may do more. Only who has
 * proved the address takes over the row that a store has already entered for it.
 */
export async function addAccount(inside: Queries, account: NewAccount): Promise<string> {
  const { email, passwordHash, metadata = {}, confirmed = false, openedBy = null } = account
  const name = [metadata.name, metadata.full_name].find((one) => typeof one === 'string' && one.trim())
  const [newUser] = await inside.query<{ id: string }>(
    'insert into users (name, email) values ($1, $2) on conflict do nothing returning id',
    [typeof name === 'string' ? name.trim() : null, email],
  )
  const id = newUser?.id ?? (confirmed ? await enteredPerson(inside, email) : undefined)
  if (!id) throw new HttpError('user_already_exists', 'This email address already has an account.', 422)
  await inside.query(
    `insert into auth.accounts (id, password_hash, metadata, confirmed_at, opened_by)
     values ($1, $2, $3::text::jsonb, case when $4::boolean then now() end, $5)`,
    [id, passwordHash, JSON.stringify(metadata), confirmed, openedBy],
  )
  if (!newUser) await inside.query('select auth.reactivate($1)', [id])
  return id
}

/**
 * The person has shown that mail to the address reaches them. Anybody may have signed up with it before, so the first
 * confirmation ends all sessions, replaces the password (by the one given with the proof, or by none) and ends what access
 * to the account's stores was given away.
 */
export async function confirmAddress(
  inside: Queries,
  id: string,
  passwordHash: string | null = null,
): Promise<void> {
  const first = await inside.query(
    `update auth.accounts set confirmed_at = now(), password_hash = $2, updated_at = now()
     where id = $1 and confirmed_at is null returning id`,
    [id, passwordHash],
  )
  if (!first.length) return
  await inside.query('delete from auth.sessions where user_id = $1', [id])
  await inside.query('select auth.end_given_access($1)', [id])
}

/** Creates a confirmed account for a verified address; returns its id. */
export async function createAccount(
  backend: Pick<Backend, 'database'>,
  account: { email: string; password: string; metadata?: Record<string, unknown> },
): Promise<string> {
  const email = parseEmail(account.email)
  const passwordHash = await hashPassword(requireStrongPassword(account.password))
  return backend.database.transaction((inside) =>
    addAccount(inside, { email, passwordHash, metadata: account.metadata, confirmed: true }),
  )
}

/** The user object as the client knows it. */
export function describeAccount(account: Account) {
  const { id, email, metadata, created_at, updated_at } = account
  const last_sign_in_at = account.last_sign_in_at ?? undefined
  const confirmed_at = account.confirmed_at ?? undefined
  return {
    id,
    aud: 'authenticated',
    role: 'authenticated',
    email,
    email_confirmed_at: confirmed_at,
    confirmed_at,
    phone: '',
    last_sign_in_at,
    app_metadata: { provider: 'email', providers: ['email'] },
    user_metadata: metadata,
    identities: [
      {
        identity_id: id,
        id,
        user_id: id,
        identity_data: { email, sub: id },
        provider: 'email',
        last_sign_in_at,
        created_at,
        updated_at,
      },
    ],
    created_at,
    updated_at,
    is_anonymous: false,
  }
}
