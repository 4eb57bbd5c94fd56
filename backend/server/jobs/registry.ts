/*
 * Collects the jobs that the server's `*.jobs.ts` files export and indexes them by name, which is
 * how a stored job finds its handler. Discovery imports those files, so their top-level code runs.
 */
import { readdir } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { Job } from './job.ts'
import { Schedule } from './schedule.ts'

const FOLDER = resolve(import.meta.dirname, '..')

export type Registry = ReadonlyMap<string, Job>

export function registryOf(jobs: Job[]): Registry {
  const registry = new Map<string, Job>()
  // The set lets one job that is exported twice count once; two different jobs of one name are an
  // error.
  for (const job of new Set(jobs)) {
    if (registry.has(job.name)) throw new Error(`Two jobs are named ${job.name}`)
    registry.set(job.name, job)
  }
  return registry
}

export const schedulesOf = (registry: Registry): Schedule[] =>
  [...registry.values()].filter((job) => job instanceof Schedule)

/** Every job, schedule and event consumer that a file `*.jobs.ts` under backend/server exports. */
export async function discoverJobs(): Promise<Job[]> {
  const files = (await readdir(FOLDER, { recursive: true })).filter((file) => file.endsWith('.jobs.ts'))
  const modules: object[] = await Promise.all(
    files.map((file) => import(/* @vite-ignore */ pathToFileURL(join(FOLDER, file)).href)),
  )
  // Schedules pass as well, since `Schedule` extends `Job`; other exports are dropped.
  return modules.flatMap((module) => Object.values(module)).filter((value) => value instanceof Job)
}
