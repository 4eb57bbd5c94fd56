/*
 * Prepares client and schema side by side; either failing fails the script.
 */
import { ensureBlueprint } from './blueprint.ts'
import { ensureClient } from './client.ts'

await Promise.all([ensureClient(), ensureBlueprint()])
