/*
 * Entry point of the server: importing it calls `start` at once.
 */
import { start } from './start.ts'

start()
