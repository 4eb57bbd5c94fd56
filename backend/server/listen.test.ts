/*
 * Checks over real sockets which stalled connections `closeStalled` ends: those with a response
 * left unread or a request left unfinished, but not those still waiting for an answer.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import { connect } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { closeStalled } from './listen.ts'
import { MAX_FILE_BYTES } from './storage/files.ts'

test('a connection whose reader takes nothing is closed, and one that still waits for its response is not', async () => {
  let closed: Promise<unknown> | undefined
  const server = createServer(async (request, response) => {
    if (request.url === '/long') {
      closed = once(request.socket, 'close')
      // Far more than the socket buffers take, so part of it is still unwritten when the timeout
      // comes.
      response.end(Buffer.alloc(50_000_000))
      return
    }
    const { port } = server.address() as { port: number }
    const reader = connect(port, '127.0.0.1').pause()
    reader.write('GET /long HTTP/1.1\r\nhost: localhost\r\n\r\n')
    // Waits until the long request has arrived, since `closed` is set only then.
    await once(server, 'request')
    // This response outlasts the idle time as well, but its request is complete and nothing waits
    // to be written, so its connection stays.
    await closed
    response.end('late')
  })
  closeStalled(server, 1500)
  server.listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  expect(await (await fetch(`http://127.0.0.1:${port}/`)).text()).toBe('late')
})

test('an upload may take its time, but is closed once nothing more comes', async () => {
  const server = createServer((request, response) => void request.resume().on('end', () => response.end()))
  closeStalled(server, 1500)
  // The largest file must fit into the request timeout at 32,000 bytes a second, which is 256
  // kbit/s.
  expect(MAX_FILE_BYTES / (server.requestTimeout / 1000)).toBeLessThan(32_000)
  server.listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const sender = connect((server.address() as { port: number }).port, '127.0.0.1').resume()
  // Four of the ten announced bytes leave the request incomplete, so the idle timeout destroys the
  // socket.
  sender.write('PUT / HTTP/1.1\r\nhost: localhost\r\ncontent-length: 10\r\n\r\nhalf')
  await once(sender, 'close')
})
