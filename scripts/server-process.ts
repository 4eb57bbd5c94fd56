import { spawn } from 'node:child_process'

export interface RunningServer {
  address: string
  stop(): Promise<void>
}

/** Starts the built program as a person would, on a free port and this data folder, and waits until it is ready. */
export async function startServer(
  folder: string,
  settings: Record<string, string> = {},
): Promise<RunningServer> {
  // Whatever a real installation has set on this machine must not be reached from here.
  const inherited = {
    ...process.env,
    DATABASE_URL: '',
    PUBLIC_URL: '',
    STOREFRONT_URL: '',
    SMTP_URL: '',
    DEPLOYMENT_MODE: '',
    ...settings,
  }
  const program = spawn(process.execPath, ['scripts/run.mjs', 'start'], {
    env: {
      ...inherited,
      HOST: '127.0.0.1',
      PORT: '0',
      DATA_DIR: folder,
      DEMO: settings.DEMO ?? 'on',
      DEMO_PASSWORD: '',
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  const ended = new Promise<void>((done) => program.once('exit', () => done()))
  let output = ''
  const address = await new Promise<string>((done, fail) => {
    for (const stream of [program.stdout, program.stderr]) {
      stream.on('data', (text) => {
        output += text
        const running = output.match(/runs at (\S+)/)
        if (running?.[1]) done(running[1])
      })
    }
    void ended.then(() => fail(new Error(`The program ended before it was ready:\n${output}`)))
  })
  return {
    address,
    stop: async () => {
      program.kill('SIGTERM')
      await ended
    },
  }
}
