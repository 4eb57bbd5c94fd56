import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { Turns } from '../database/turns.ts'
import { HttpError } from '../edge-function.ts'

const COST = 2 ** 14
const BLOCK = 8
const PARALLEL = 5

/**
 * Half of Node's threads, which also verify every request's token: a flood of sign-ins would otherwise stop everybody. Its
 * sender waits for the others.
 */
const turns = new Turns(2, 0)

/** Accents that are typed on another keyboard are the same ones. Putting thousands in order would stop the server for seconds. */
const normalized = (password: string) => (password.length > 1000 ? password : password.normalize('NFKC'))

function derive(password: string, salt: Buffer, N: number, r: number, p: number): Promise<Buffer> {
  return turns.take(
    () =>
      new Promise((resolve, reject) =>
        scrypt(normalized(password), salt, 32, { N, r, p, maxmem: 256 * N * r }, (error, key) =>
          error ? reject(error) : resolve(key),
        ),
      ),
  )
}

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(password, salt, COST, BLOCK, PARALLEL)
  return ['scrypt', COST, BLOCK, PARALLEL, salt.toString('base64url'), key.toString('base64url')].join('$')
}

/** Takes as long without a stored hash, so that timing doesn't reveal whether the account exists. */
export async function matchesPassword(password: string, stored: string | null): Promise<boolean> {
  const [, cost = COST, block = BLOCK, parallel = PARALLEL, salt = '', key = ''] = stored?.split('$') ?? []
  const derivedKey = await derive(
    password,
    Buffer.from(salt, 'base64url'),
    Number(cost),
    Number(block),
    Number(parallel),
  )
  const expectedKey = Buffer.from(key, 'base64url')
  return expectedKey.length === derivedKey.length && timingSafeEqual(expectedKey, derivedKey)
}

export function requireStrongPassword(password: unknown): string {
  if (typeof password !== 'string' || [...password].length < 8)
    throw new HttpError('weak_password', 'Password must be at least 8 characters', 422)
  return password
}
