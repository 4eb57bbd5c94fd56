/*
 * Keeps files in memory behind a small HTTP server on loopback that answers S3 requests. A request
 * that is not a preflight is counted, then meets the silence and outage switches, then the
 * signature check, and only after those reaches the stored files. The signature is recomputed with
 * the same keys that the returned settings hand to the server under test. Tests steer the bucket
 * by changing `state` while it runs and can look into `files` directly.
 */
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import aws4 from 'aws4'

const KEYS = { accessKeyId: 'test-key', secretAccessKey: 'SECRET-of-the-bucket' }
const SIGNING = ['X-Amz-Signature', 'X-Amz-SignedHeaders', 'X-Amz-Credential', 'X-Amz-Algorithm']

/** Checks a signature with another implementation than the one that made it. */
function isSigned({ method, url = '', headers }: IncomingMessage): boolean {
  const address = new URL(url, `http://${headers.host}`)
  const query = address.searchParams
  const querySignature = query.get('X-Amz-Signature')
  // Either source is brought into the same order: credential, header names, signature. A
  // credential reads key/day/region/s3/aws4_request, so index 2 of its parts is the region. With
  // neither source present the signature stays empty.
  const [, credential = '', names = '', signature = ''] = querySignature
    ? ['', query.get('X-Amz-Credential') ?? '', query.get('X-Amz-SignedHeaders') ?? '', querySignature]
    : (/Credential=(.+), SignedHeaders=(.+), Signature=(.+)/.exec(headers.authorization ?? '') ?? [])
  // Only the headers that the signer named take part, because one more or one less would change
  // the recomputed signature.
  const signedHeaders = Object.fromEntries(
    names.split(';').map((name) => [name, String(headers[name] ?? '')]),
  )
  const request = {
    service: 's3',
    region: credential.split('/')[2],
    method,
    host: headers.host,
    headers: signedHeaders,
  }
  if (!querySignature) {
    const signedRequest = aws4.sign({ ...request, path: url }, KEYS)
    return String(signedRequest.headers?.Authorization).endsWith(`Signature=${signature}`)
  }
  // Turns YYYYMMDDTHHMMSSZ into YYYY-MM-DDTHH:MM:SSZ, which Date.parse understands. Without a date
  // the result is NaN, the comparison below is false and the request is refused.
  const began = Date.parse(
    (query.get('X-Amz-Date') ?? '').replace(/(....)(..)(..T..)(..)(..Z)/, '$1-$2-$3:$4:$5'),
  )
  const isCurrent = began + Number(query.get('X-Amz-Expires')) * 1000 > Date.now()
  // Deleting from `query` also changes `address.search`. The date and the expiry stay in it, so
  // that aws4 signs for the same moment and lifetime instead of the present ones.
  for (const name of SIGNING) query.delete(name)
  const signedQuery = aws4.sign(
    { ...request, path: address.pathname + address.search, signQuery: true },
    KEYS,
  )
  return (
    isCurrent && new URL(signedQuery.path ?? '', address).searchParams.get('X-Amz-Signature') === signature
  )
}

/** A bucket that speaks S3, as far as the server and browsers ask it. */
export async function openBucket(port = 0) {
  const files = new Map<string, Buffer>()
  const state = { isDown: false, isSilent: false, requests: 0 }
  const server = createServer(async (request, response) => {
    const content = await buffer(request)
    const name = new URL(request.url ?? '', 'http://bucket').pathname
    const end = (status: number, body?: string | Buffer) => response.writeHead(status).end(body)
    response.setHeader('access-control-allow-origin', '*')
    response.setHeader('access-control-allow-headers', 'content-type')
    response.setHeader('access-control-allow-methods', 'PUT')
    // A browser's preflight carries no signature, so it is answered before the count and the
    // check.
    if (request.method === 'OPTIONS') return end(200)
    state.requests++
    // The request stays open without an answer until the client gives up or the bucket closes.
    if (state.isSilent) return
    if (state.isDown) return end(503)
    if (!isSigned(request)) return end(403, '<Error><Code>SignatureDoesNotMatch</Code></Error>')
    if (request.method === 'PUT') return end(200, void files.set(name, content))
    if (request.method === 'DELETE') return end(204, void files.delete(name))
    const file = files.get(name)
    if (!file) return end(404, '<Error><Code>NoSuchKey</Code></Error>')
    // The end of a range is inclusive: `bytes=0-3` gives subarray(0, 4), four bytes. A range
    // without an end, such as `bytes=5-`, doesn't match and gets the whole file with 200.
    const [, from, to] = /bytes=(\d+)-(\d+)/.exec(request.headers.range ?? '') ?? []
    return from ? end(206, file.subarray(Number(from), Number(to) + 1)) : end(200, file)
  })
  await new Promise<void>((done) => server.listen(port, '127.0.0.1', done))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/shop`
  return {
    settings: { url, keyId: KEYS.accessKeyId, secretKey: KEYS.secretAccessKey },
    files,
    state,
    close: () =>
      new Promise((done) => {
        // `close` waits for open connections, so those left by a silent bucket have to be cut for
        // it to finish.
        server.close(done)
        server.closeAllConnections()
      }),
  }
}
