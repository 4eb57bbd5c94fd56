// npm test: everything that has to hold before a change goes in.
// npm test -- AREA...: the static checks, and the tests whose path names one of the areas.
import { type ChildProcess, spawn } from 'node:child_process'
import { findAreaTests } from './area-tests.ts'
import { type PostgresServer, startPostgres } from './postgres.ts'
import { testWorkers } from './test-workers.ts'
import { ensureTools, findChromium } from './tools.ts'

interface Step {
  name: string
  command: string[]
  /** Its summary closes the run, and its tests count in the last line. */
  tests?: boolean
  env?: Record<string, string>
  /** Its result is told after all others, which its failure would hide. */
  isToldLast?: boolean
}

const bin = (name: string, ...rest: string[]) => [`node_modules/.bin/${name}`, ...rest]
const script = (name: string, ...rest: string[]) => [process.execPath, 'scripts/run.mjs', name, ...rest]
/** What a failed test expected, and what it got. */
const FAILURE = /^ *(\w*Error: |[-+] ).*$/gm
const SUMMARY = /^ *(Test Files|Tests|\d+ (passed|failed|flaky|skipped|did not run)\b).*$/gm

const runningPrograms = new Set<ChildProcess>()
const lastReports: (() => void)[] = []
const summaries: string[] = []
/** Told again at the end, which is all that some logs keep. */
let failures: string[] = []
const counts = { passed: 0, failed: 0, skipped: 0 }
let server: PostgresServer | undefined
let failed = false

function count(output: string): void {
  const lines = output.match(SUMMARY)?.filter((line) => !line.includes('Test Files')) ?? []
  for (const [, number, word = ''] of lines.join('\n').matchAll(/(\d+) (\w+)/g)) {
    if (word === 'passed' || word === 'flaky') counts.passed += Number(number)
    else if (word === 'failed') counts.failed += Number(number)
    else counts.skipped += Number(number)
  }
}

function run({ name, command: [program = '', ...rest], tests, env, isToldLast }: Step): Promise<void> {
  const began = performance.now()
  const child = spawn(program, rest, {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, NO_COLOR: '1', FORCE_COLOR: undefined, ...env },
  })
  runningPrograms.add(child)
  let output = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (output += text))
  return new Promise((done, fail) => {
    child.once('close', (code) => {
      runningPrograms.delete(child)
      if (failed) return
      const seconds = ((performance.now() - began) / 1000).toFixed(1)
      function report(): void {
        if (tests) {
          summaries.push(`${name}:`, ...(output.match(SUMMARY) ?? []))
          count(output)
        }
        if (code === 0) {
          console.log(`ok      ${name}, ${seconds} s`)
          return
        }
        failed = true
        failures = (output.match(FAILURE) ?? []).slice(0, 20).map((line) => line.slice(0, 160))
        console.log(`${output}\nFAILED  ${name}, ${seconds} s`)
        throw new Error(`${name} failed; its output stands above.`)
      }
      if (isToldLast) lastReports.push(report)
      try {
        if (!isToldLast) report()
        done()
      } catch (error) {
        fail(error)
      }
    })
  })
}

function close(reason?: string): void {
  if (summaries.length) console.log(`\n${summaries.join('\n')}\n`)
  const skippedText = counts.skipped ? `, ${counts.skipped} skipped` : ''
  console.log(`${counts.passed} passed, ${counts.failed} failed${skippedText}`)
  if (reason) console.log([...failures, reason].join('\n'))
}

async function runInParallel(steps: Step[]): Promise<void> {
  const waitingSteps = [...steps]
  async function work() {
    for (let step = waitingSteps.shift(); step && !failed; step = waitingSteps.shift()) await run(step)
  }
  await Promise.all(Array.from({ length: testWorkers() ?? steps.length }, work))
}

try {
  const [, ...areas] = process.argv.slice(2)
  const selectedFiles = areas.length ? findAreaTests(areas) : undefined
  /** The step with the selected files that match, if there are any; without a selection, with its whole suite. */
  function testsOf(step: Step, pattern: RegExp, wholeSuite: string[] = []): Step[] {
    const files = selectedFiles?.filter((file) => pattern.test(file))
    if (files?.length === 0) return []
    return [{ ...step, command: [...step.command, ...(files ?? wholeSuite)], tests: true }]
  }

  await Promise.all([
    ensureTools(),
    runInParallel([
      { name: 'generated types are up to date', command: script('types', '--check') },
      { name: 'type check', command: bin('tsc', '--noEmit') },
      { name: 'lint', command: bin('biome', 'check', '.') },
      { name: 'direction of imports', command: script('check-imports') },
      { name: 'build of the client', command: script('build') },
      { name: 'unused packages and files', command: bin('knip'), isToldLast: true },
    ]),
  ])
  server = await startPostgres()
  await runInParallel([
    ...testsOf({ name: 'tests', command: bin('vitest', 'run') }, /\.test\./),
    // Roles belong to the whole server, so nothing else may be making them there meanwhile.
    { name: 'check of the schema', command: script('check-schema'), env: { DATABASE_URL: server.url } },
  ])
  await runInParallel(
    testsOf(
      {
        name: 'tests of the backend on a PostgreSQL server',
        command: bin('vitest', 'run'),
        env: { TEST_DATABASE_URL: server.url },
      },
      /backend.*\.test\./,
      ['backend'],
    ),
  )
  await server.stop()
  server = undefined
  await runInParallel(
    testsOf(
      {
        name: 'end-to-end tests',
        command: bin('playwright', 'test'),
        env: { CHROMIUM: findChromium() ?? '' },
      },
      /\.spec\./,
    ),
  )
  for (const report of lastReports) report()
  close()
} catch (error) {
  failed = true
  for (const child of runningPrograms) child.kill()
  await server?.stop()
  close(error instanceof Error ? error.message : String(error))
  process.exitCode = 1
}
