import type { Backend } from '../backend.ts'
import { bearerOf, Unauthorized } from '../caller.ts'
import { asCaller, type Caller } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { isUuid } from '../uuid.ts'

const signInAgain = () => new HttpError('unauthorized', 'Please sign in again to continue.', 401)

/** The person whose session token comes in the header `x-auth-token`, or as its bearer. */
export async function personOf(backend: Backend, request: Request): Promise<Caller> {
  const token =
    request.headers.get('x-auth-token') ??
    request.headers.get('authorization')?.match(/^Bearer\s+(\S+)$/i)?.[1]
  if (!token) throw signInAgain()
  const caller = await bearerOf(token, backend).catch((error) => {
    throw error instanceof Unauthorized ? signInAgain() : error
  })
  if (!caller.userId) throw signInAgain()
  return caller
}

/** Rejects the request unless its user belongs to the store and has one of the permissions, if any are given. */
export async function requireMember(
  backend: Backend,
  request: Request,
  store: unknown,
  ...permissions: string[]
): Promise<Caller> {
  const caller = await personOf(backend, request)
  const [answer] = isUuid(store)
    ? await asCaller(backend.database, caller, null, (inside) =>
        inside.query<{ may: boolean }>(`select app.may($1, variadic string_to_array($2, ',')) as may`, [
          store,
          permissions.join(),
        ]),
      )
    : []
  if (!answer?.may) throw new HttpError('forbidden', 'You do not belong to this store.', 403)
  return caller
}
