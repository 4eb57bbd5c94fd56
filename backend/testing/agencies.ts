/*
 * Sets up agencies, their members and their client shops for tests. Each person is a new user with
 * a session token, made by `addPerson`. An agency is stored with its host before its owner is
 * added, because the membership refers to it. Client shops are created through the same database
 * functions, called with the owner's own token.
 */
import { randomUUID } from 'node:crypto'
import { includedHost } from '../server/agencies/hosts.ts'
import type { TestBackend } from './backend.ts'
import { type Shop, sessionToken } from './shops.ts'

export interface TestMember {
  id: string
  email: string
  token: string
}

export interface TestAgency {
  id: string
  slug: string
  host: string
  /** Past the sign-in code. */
  owner: TestMember
}

/**
 * The id in the address keeps people with the same name apart. A caller can pass the session when
 * it needs to refer to it later.
 */
async function addPerson(backend: TestBackend, name: string, session = randomUUID()): Promise<TestMember> {
  const id = randomUUID()
  const email = `${name.toLowerCase().replace(/\W/g, '')}-${id}@example.test`
  await backend.database.query('insert into users (id, email, name) values ($1, $2, $3)', [id, email, name])
  return { id, email, token: await sessionToken(backend, id, 3600, session) }
}

/** A signed-in member; unless `verified` is false, past the sign-in code. Without `sections`, the role's default. */
export async function addAgencyMember(
  backend: TestBackend,
  agency: { id: string },
  role: 'owner' | 'admin' | 'member',
  { sections, verified = true }: { sections?: string[]; verified?: boolean } = {},
): Promise<TestMember> {
  // Chosen here because the token and the `agency_sessions` row must carry the same session;
  // otherwise the member would not count as verified.
  const session = randomUUID()
  const member = await addPerson(backend, role, session)
  await backend.database.query(
    'insert into agency_members (agency_id, user_id, role, capabilities) values ($1, $2, $3, $4::text::jsonb)',
    [agency.id, member.id, role, sections ? JSON.stringify(sections) : null],
  )
  if (verified)
    await backend.database.query('insert into app.agency_sessions (session_id, agency_id) values ($1, $2)', [
      session,
      agency.id,
    ])
  return member
}

/** A live agency with its included address and its owner. */
export async function openAgency(backend: TestBackend, name = 'Studio'): Promise<TestAgency> {
  const id = randomUUID()
  const slug = `agency-${id.slice(0, 8)}`
  const host = includedHost(backend.settings, slug)
  // One statement writes the agency and its address, so neither can exist without the other.
  await backend.database.query(
    `with agency as (insert into agencies (id, name, slug, status) values ($1, $2, $3, 'active') returning id)
     insert into agency_domains (agency_id, host, kind, status) select id, $4, 'subdomain', 'active' from agency`,
    [id, name, slug, host],
  )
  return { id, slug, host, owner: await addAgencyMember(backend, { id }, 'owner') }
}

/** A store opened and provisioned as signing up on the agency's host does it. */
export async function openClientShop(
  backend: TestBackend,
  agency: { id: string },
  name = 'Client',
): Promise<Shop & { email: string }> {
  const { id: ownerId, email, token } = await addPerson(backend, name)
  // Calls go out under the new owner's token, not through the backend's direct connection.
  const client = backend.client(token)
  const { data: store } = await client
    .rpc('create_owner_store', {
      p_user_id: ownerId,
      p_name: name,
      p_email: email,
      p_permissions: ['all'],
      p_store_name: name,
      p_store_code: randomUUID().slice(0, 6),
      p_agency_id: agency.id,
    })
    .throwOnError()
  // Needs the id of the new store, so it comes second; `throwOnError` stops the setup if either
  // call fails.
  await client.rpc('provision_store_defaults', { p_store_id: store.id }).throwOnError()
  return { id: store.id, ownerId, email, token }
}
