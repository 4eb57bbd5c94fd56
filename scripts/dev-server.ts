// What npm run dev restarts when the backend changes.
import { start } from '../backend/server/start.ts'

start()
