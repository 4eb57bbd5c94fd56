/*
 * Exercises file storage in an S3 bucket, with a test bucket that can be switched to being down or
 * to not answering. The tests cover uploads through the backend, files moved over from the data
 * folder, uploads sent directly by a browser, and what a start does when the bucket refuses, fails
 * or is left out of the settings. Bucket, backend and shop are shared, so the tests tidy up what
 * later ones count, and the order matters.
 */
import { readdir } from 'node:fs/promises'
import { afterAll, expect, test, vi } from 'vitest'
import { openSecondProcess, openTestBackend } from '../../testing/backend.ts'
import { openBucket } from '../../testing/bucket.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { postAs } from '../../testing/post-as.ts'
import { openShop } from '../../testing/shops.ts'
import { bucketStore, keepToBucket, tryBucket } from './bucket-store.ts'
import { storageFolder } from './folder-store.ts'
import { moveFiles } from './move-files.ts'
import { settleUploads } from './storage.jobs.ts'

const TEXT = new TextEncoder().encode('Tea, coffee and cups')

const bucket = await openBucket()
const backend = await openTestBackend()
// Set on this backend only: a second process opened from it keeps to the data folder until it is
// given the bucket too.
backend.settings.bucket = bucket.settings
const shop = await openShop(backend, 'Corner')
afterAll(() => Promise.all([backend.close(), bucket.close()]))

const usedBytes = async () =>
  (await backend.database.query('select storage_bytes from stores where id = $1', [shop.id]))[0]

/**
 * Announces a file of this size and returns where to send it and where it will be served. The size
 * counts towards the shop's storage from this moment.
 */
async function addressFor(size: number) {
  const request = { store_id: shop.id, filename: 'list.txt', content_type: 'text/plain', file_size: size }
  const { body } = await postAs(backend, shop.token, 'functions/v1/r2-presigned-url', request)
  return body as { presigned_url: string; public_url: string }
}

const put = async (address: string, body = TEXT, type = 'text/plain') =>
  (await fetch(address, { method: 'PUT', headers: { 'content-type': type }, body })).status

test('what one process stores in the bucket, another serves, whole and in part, and removes', async () => {
  const second = await openSecondProcess(backend)
  second.settings.bucket = bucket.settings
  const path = `${shop.id}/list.txt`
  const files = (process: typeof backend) => process.client(shop.token).storage.from('store-assets')
  // The second upload replaces the first at the same path, and the earlier object must not stay
  // behind in the bucket.
  for (const text of ['first', 'Tea, coffee and cups'])
    await files(backend).upload(path, text, { contentType: 'text/plain', upsert: true })
  expect(bucket.files.size).toBe(1)
  expect(await readdir(storageFolder(backend.settings))).toEqual([])

  const address = files(second).getPublicUrl(path).data.publicUrl
  expect(await (await second.fetch(address)).text()).toBe('Tea, coffee and cups')
  // Both ends of a range are included: bytes 5 to 10 are the six letters of "coffee".
  const part = await second.fetch(address, { headers: { range: 'bytes=5-10' } })
  expect([part.status, await part.text()]).toEqual([206, 'coffee'])
  expect((await second.fetch(address, { method: 'HEAD' })).status).toBe(200)

  // Removing a file must succeed for the shop even while the bucket can't be reached. The object
  // itself goes later, when the jobs run with the bucket back up.
  bucket.state.isDown = true
  expect((await files(second).remove([path])).error).toBeNull()
  expect((await second.fetch(address)).status).toBe(404)
  bucket.state.isDown = false
  await runJobs(backend)
  expect(bucket.files.size).toBe(0)
})

test('a shop that began with the data folder finds its files in the bucket', async () => {
  // Has no bucket in its settings, so its uploads land in the data folder.
  const local = await openSecondProcess(backend)
  const upload = (name: string) =>
    local
      .client(shop.token)
      .storage.from('store-assets')
      .upload(`${shop.id}/${name}`, name, { contentType: 'text/plain' })
  await Promise.all(['one.txt', 'two.txt'].map(upload))
  expect(bucket.files.size).toBe(0)
  // The first run moves both files and the second finds nothing left, so moving can be repeated.
  expect([await moveFiles(backend.settings), await moveFiles(backend.settings)]).toEqual([2, 0])
  const { publicUrl } = backend.client().storage.from('store-assets').getPublicUrl(`${shop.id}/two.txt`).data
  // The process that still runs without the bucket must go on serving the file after the move.
  for (const process of [local, backend])
    expect(await (await process.fetch(publicUrl)).text()).toBe('two.txt')
  // The storage used is compared exactly in the next test, so nothing may remain here.
  await backend
    .client(shop.token)
    .storage.from('store-assets')
    .remove([`${shop.id}/one.txt`, `${shop.id}/two.txt`])
})

test('a browser sends its file straight to the bucket, and only the one that was announced', async () => {
  const { presigned_url, public_url } = await addressFor(TEXT.length)
  expect(presigned_url).toMatch(new RegExp(`^${bucket.settings.url}/`))
  // Size and type are part of the signature, so a body one byte short is refused, and so is
  // another type. Neither attempt leaves a file behind.
  expect(await put(presigned_url, TEXT.slice(1))).toBe(403)
  expect(await put(presigned_url, TEXT, 'text/html')).toBe(403)
  expect((await backend.fetch(public_url)).status).toBe(404)
  expect(await put(presigned_url)).toBe(200)
  expect(await (await backend.fetch(public_url)).text()).toBe('Tea, coffee and cups')

  // Announced but never sent: with the 20 bytes of the first file, 1020 are counted.
  await addressFor(1000)
  expect(await usedBytes()).toEqual({ storage_bytes: TEXT.length + 1000 })
  await moveClock(backend, '3 hours')
  const withoutBucket = await openSecondProcess(backend)
  // Without the bucket this process must leave the count alone. An hour later the one that has the
  // bucket gives back the 1000 bytes and keeps the 20 that arrived.
  await runJobs(withoutBucket, { schedules: [settleUploads] })
  expect(await usedBytes()).toEqual({ storage_bytes: TEXT.length + 1000 })
  await moveClock(backend, '1 hour')
  await runJobs(backend, { schedules: [settleUploads] })
  expect(await usedBytes()).toEqual({ storage_bytes: TEXT.length })
  expect((await backend.fetch(public_url)).status).toBe(200)
})

/** Waits in no time for a bucket that takes one request and says nothing. */
async function withoutAnswer<Result>(ask: () => Promise<Result>): Promise<Result> {
  const before = bucket.state.requests
  bucket.state.isSilent = true
  // The request itself travels over the real network; only the timers that limit the wait are
  // faked.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const outcome = ask()
    // Keeps a rejection that comes before the await below from counting as unhandled; the await
    // still throws it.
    outcome.catch(() => {})
    // The timers may run out only once the request has reached the bucket. While timers are faked,
    // waitFor moves them on with each check, and 4000 ms stays below the 5000 ms after which a
    // read gives up.
    await vi.waitFor(() => expect(bucket.state.requests).toBe(before + 1), { timeout: 4000 })
    vi.runAllTimers()
    return await outcome
  } finally {
    vi.useRealTimers()
    bucket.state.isSilent = false
  }
}

test('pictures are waited for only once while the bucket says nothing', async () => {
  // Silence is noted under the store's URL, so a path of its own keeps it apart from the bucket
  // that the other tests use.
  const store = bucketStore({ ...bucket.settings, url: `${bucket.settings.url}/silent` })
  await expect(withoutAnswer(() => store.read('one'))).rejects.toThrow('does not answer')
  const before = bucket.state.requests
  await expect(store.read('two')).rejects.toThrow('does not answer')
  // The second read fails at once, without a request, because the bucket was noted as silent for
  // 15 seconds.
  expect(bucket.state.requests).toBe(before)
})

test('a start with a wrong key to the bucket ends, and one while the bucket is down does not', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  await tryBucket(backend.settings)
  expect(logged).not.toHaveBeenCalled()
  const wrong = { ...backend.settings, bucket: { ...bucket.settings, secretKey: 'hidden' } }
  // The message must name the setting and the bucket's reason but never contain the secret key,
  // which the lookahead checks.
  await expect(tryBucket(wrong)).rejects.toThrow(/^BUCKET_URL (?!.*hidden).*SignatureDoesNotMatch/)
  // An upload has no time limit of its own; the 5000 ms limit in tryBucket ends the wait. The
  // failure is logged and the start goes on.
  await withoutAnswer(() => tryBucket(backend.settings))
  expect(logged).toHaveBeenCalledTimes(1)
  // Stays down for the last test, which doesn't mind: keepToBucket only reads and writes a file in
  // the data folder.
  bucket.state.isDown = true
  await tryBucket(backend.settings)
  expect(logged).toHaveBeenCalledTimes(2)
})

test('a start without the bucket that has the files is refused', async () => {
  const { settings } = backend
  // Leaves the mark with the bucket's URL, without which the next call would have nothing to
  // object to.
  await keepToBucket(settings)
  await expect(keepToBucket({ ...settings, bucket: null })).rejects.toThrow(
    `${bucket.settings.url}: set BUCKET_URL`,
  )
})
