import { randomUUID } from 'node:crypto'
import { openAsBlob } from 'node:fs'
import { readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { AwsClient } from 'aws4fetch'
import { logFailure } from '../log.ts'
import { isSilent, noteSilence } from '../providers/silent-services.ts'
import { type BucketSettings, type Settings, StartError } from '../settings.ts'
import type { FileStore } from './file-store.ts'

const ATTEMPTS = 3
const PAUSE_MS = 200
/** Until it begins to answer; sending and receiving a large file may take longer. */
const PATIENCE_MS = 20_000
/**
 * For what holds up sales: a browser loads few things at once, so that its till waits behind the pictures, and a start
 * everybody.
 */
const BRIEF_PATIENCE_MS = 5000
const REST_MS = 15_000

class Refused extends Error {
  constructor(
    readonly status: number,
    answer: string,
  ) {
    const reason = /<Message>(.*?)<\/Message>/.exec(answer)?.[1] ?? /<Code>(.*?)<\/Code>/.exec(answer)?.[1]
    super(`The bucket answered with status ${status}${reason ? `: ${reason}` : ''}`)
  }
}

class Silence extends Error {
  constructor() {
    super('The bucket does not answer')
  }
}

/** A bucket that speaks S3, whoever runs it. */
export function bucketStore({ url, keyId, secretKey, region }: BucketSettings): FileStore {
  const client = new AwsClient({ accessKeyId: keyId, secretAccessKey: secretKey, service: 's3', region })
  const addressOf = (file: string) => `${url}/${file}`
  let heardAt = 0

  async function send(file: string, init: RequestInit): Promise<Response> {
    const request = await client.sign(addressOf(file), init)
    if (init.body) return fetch(request)
    const patience = new AbortController()
    const timer = setTimeout(
      () => patience.abort(new Silence()),
      init.method === 'GET' ? BRIEF_PATIENCE_MS : PATIENCE_MS,
    )
    return fetch(request, { signal: patience.signal }).finally(() => clearTimeout(timer))
  }

  /** Null where there is no such file. All that is asked here can be repeated. */
  async function requestObject(file: string, init: RequestInit): Promise<Response | null> {
    for (let attempt = 1; ; attempt++) {
      const beganAt = performance.now()
      const answer = await send(file, init).catch((error: unknown) => {
        const isReadInVain = init.method === 'GET' && error instanceof Silence && heardAt < beganAt
        if (isReadInVain) noteSilence(url, REST_MS)
        if (isReadInVain || attempt === ATTEMPTS) throw error
      })
      if (answer) heardAt = performance.now()
      if (answer?.ok) return answer
      if (answer?.status === 404 && init.method !== 'PUT') {
        await answer.body?.cancel()
        return null
      }
      const text = (await answer?.text()) ?? ''
      const isBusy = !answer || answer.status === 429 || answer.status >= 500
      if (answer && (!isBusy || attempt === ATTEMPTS)) throw new Refused(answer.status, text)
      await sleep(PAUSE_MS * 2 ** attempt)
    }
  }

  return {
    keep: async (path, file) => {
      await requestObject(file, { method: 'PUT', body: await openAsBlob(path) })
    },
    has: async (file) => (await requestObject(file, { method: 'HEAD' })) !== null,
    read: async (file, range) => {
      if (isSilent(url)) throw new Silence()
      const headers: HeadersInit = range ? { range: `bytes=${range.start}-${range.end}` } : {}
      return (await requestObject(file, { method: 'GET', headers }))?.body ?? null
    },
    remove: async (file) => {
      await requestObject(file, { method: 'DELETE' })
    },
    uploadAddress: async (file, { contentType, size }, seconds) => {
      const signedRequest = await client.sign(`${addressOf(file)}?X-Amz-Expires=${seconds}`, {
        method: 'PUT',
        headers: { 'content-type': contentType, 'content-length': String(size) },
        // The type and size, too, so that the address takes nothing else.
        aws: { signQuery: true, allHeaders: true },
      })
      return signedRequest.url
    },
  }
}

/** Ends the start if the bucket takes no files. One that is only out of reach may come back. */
export async function tryBucket({ bucket, dataDir, publicUrl }: Settings): Promise<void> {
  if (!bucket) return
  const store = bucketStore(bucket)
  const name = `test-${randomUUID()}`
  const temporary = join(dataDir, name)
  await writeFile(temporary, '')
  const silence = new Promise<never>((_, reject) => {
    setTimeout(() => reject(new Silence()), BRIEF_PATIENCE_MS).unref()
  })
  try {
    await Promise.race([store.keep(temporary, name).then(() => store.remove(name)), silence])
  } catch (error) {
    if (error instanceof Refused && error.status < 500)
      throw new StartError(`BUCKET_URL must be a bucket that takes files. ${error.message}`)
    logFailure('bucket', error)
    return
  } finally {
    await rm(temporary)
  }
  const { origin } = new URL(publicUrl)
  const preflight = await fetch(`${bucket.url}/${name}`, {
    method: 'OPTIONS',
    headers: {
      origin,
      'access-control-request-method': 'PUT',
      'access-control-request-headers': 'content-type',
    },
  }).catch(() => null)
  if (!preflight?.headers.has('access-control-allow-origin'))
    console.error(
      `Nobody can upload pictures at ${origin} yet: the bucket's CORS rules must allow PUT with the header content-type.`,
    )
}

/** Once files have gone to a bucket, a start without it would show none of them, and keep new ones where it finds none later. */
export async function keepToBucket({ bucket, dataDir }: Pick<Settings, 'bucket' | 'dataDir'>): Promise<void> {
  const mark = join(dataDir, 'files-in-bucket.txt')
  const place = await readFile(mark, 'utf8').then(
    (text) => text.trim(),
    () => null,
  )
  if (bucket && place !== bucket.url) await writeFile(mark, `${bucket.url}\n`)
  if (!bucket && place !== null)
    throw new StartError(
      `Pictures and other files are in the bucket ${place}: set BUCKET_URL to it. To begin anew in ${dataDir}, delete ${mark}.`,
    )
}
