import { Hono } from 'hono'
import type { Backend } from './backend.ts'

/** The platform's public interface under /v1/ and the catalogue cache. */
export function publicApiRoutes(_backend: Backend): Hono {
  return new Hono()
}
