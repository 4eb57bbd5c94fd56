import { ensureClient } from './client.ts'

await ensureClient()
