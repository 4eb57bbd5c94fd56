import { once } from 'node:events'
import { connect, createServer, type Socket } from 'node:net'
import { expect } from '@playwright/test'
import { PROVIDERS, type ProviderName, urlSettingOf } from '../../backend/server/providers/directory.ts'
import { holdPort } from '../../scripts/free-port.ts'

const reservedPorts = new Set<number>()

async function reservePort(): Promise<number> {
  for (;;) {
    const { port, release } = await holdPort()
    await release()
    if (reservedPorts.has(port)) continue
    reservedPorts.add(port)
    return port
  }
}

/** Settings that point a server to a loopback port of its own for every provider, so that no test reaches a real one. */
export async function reserveProviderPorts(): Promise<Record<string, string>> {
  const addresses: Record<string, string> = {}
  for (const name of Object.keys(PROVIDERS))
    addresses[urlSettingOf(name)] = `http://127.0.0.1:${await reservePort()}`
  return addresses
}

const portOf = (url = '') => Number(new URL(url).port)

/** Forwards a provider's port to a stand-in. The port is also the lock: this waits while another worker of the same server has it. */
export async function relayProvider(name: ProviderName, standInUrl: string): Promise<() => Promise<void>> {
  const sockets = new Set<Socket>()
  const server = createServer((clientSocket) => {
    const providerSocket = connect(portOf(standInUrl), '127.0.0.1')
    sockets.add(clientSocket)
    clientSocket.on('error', () => {}).on('close', () => providerSocket.destroy())
    providerSocket.on('error', () => clientSocket.destroy())
    clientSocket.pipe(providerSocket).pipe(clientSocket)
  })
  await expect(() =>
    once(server.listen(portOf(process.env[urlSettingOf(name)]), '127.0.0.1'), 'listening'),
  ).toPass()
  return async () => {
    for (const socket of sockets) socket.destroy()
    await new Promise((done) => server.close(done))
  }
}
