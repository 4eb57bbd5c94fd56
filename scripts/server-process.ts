import { spawn } from 'node:child_process'

export interface RunningServer {
  address: string
  stop(): Promise<void>
  /** Ends it in the middle of its work, as a crash does. */
  kill(): Promise<void>
  /** Its exit status, once it has ended. */
  ended: Promise<number | null>
}

/** Starts the built program as a person would, on this data folder and a free port or that of `PORT`, until it is ready. */
export async function startServer(
  folder: string,
  settings: Record<string, string> = {},
  /** Of the version to start. */
  root?: string,
): Promise<RunningServer> {
  // Whatever a real installation has set on this machine must not be reached from here.
  const inheritedEnvironment = {
    ...process.env,
    DATABASE_URL: '',
    PUBLIC_URL: '',
    STOREFRONT_URL: '',
    SMTP_URL: '',
    DEPLOYMENT_MODE: '',
    ...settings,
  }
  const program = spawn(process.execPath, ['scripts/run.mjs', 'start'], {
    cwd: root,
    env: {
      ...inheritedEnvironment,
      HOST: '127.0.0.1',
      PORT: settings.PORT ?? '0',
      DATA_DIR: folder,
      DEMO: settings.DEMO ?? 'on',
      DEMO_PASSWORD: '',
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  const ended = new Promise<number | null>((done) => program.once('exit', done))
  let output = ''
  const address = await new Promise<string>((done, fail) => {
    for (const stream of [program.stdout, program.stderr]) {
      stream.on('data', (text) => {
        output += text
        const startLine = output.match(/runs at (\S+)/)
        if (startLine?.[1]) done(startLine[1])
      })
    }
    void ended.then(() => fail(new Error(`The program ended before it was ready:\n${output}`)))
  })
  const endBy = async (signal: NodeJS.Signals) => {
    program.kill(signal)
    await ended
  }
  return { address, stop: () => endBy('SIGTERM'), kill: () => endBy('SIGKILL'), ended }
}
