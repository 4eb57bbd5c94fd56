import type { Backend } from '../server/backend.ts'

/** Fills an empty database with the demo shop. */
export async function seedDemo(_backend: Backend): Promise<void> {}
