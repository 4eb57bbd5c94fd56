import { ensureClient } from './client.ts'

ensureClient()
