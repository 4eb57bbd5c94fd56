import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { tidyMediaJobs } from '../../../backend/server/ai-media/ai-media.jobs.ts'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { moveClock, runJobs } from '../../../backend/testing/jobs.ts'
import { openMediaGenerator } from '../../../backend/testing/media-generator.ts'
import { addProduct } from '../../../backend/testing/past-sales.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import type { StandIn } from '../../../backend/testing/stand-in.ts'
import type { AiMediaJobRequest } from './ai-media-jobs.ts'

let backend: TestBackend
let shop: Shop
let generator: StandIn
/**
 * Filled by a dynamic import in `beforeAll`, after the test app is open; only the module's type is
 * used here.
 */
let media: typeof import('./ai-media-jobs.ts')

/**
 * Changes who acts from here on. The job client takes its bearer token from `getSession`, so the
 * spy has to return the same token that `actAs` was given.
 */
async function signIn(token: string) {
  actAs(backend, token)
  const { backendClient } = await import('@/foundation/backend/backend-client')
  vi.spyOn(backendClient.auth, 'getSession').mockResolvedValue({
    data: { session: { access_token: token } },
  } as never)
}

// The order matters: the shop needs the backend, the settings need the generator's address, and
// signing in needs the shop's token.
beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  generator = await openMediaGenerator()
  backend.settings.providerUrls.gemini = generator.url
  backend.settings.mediaKey = 'platform-key'
  media = await import('./ai-media-jobs.ts')
  await signIn(shop.token)
})
afterAll(() => Promise.all([backend.close(), generator.close()]))

/**
 * `addProduct` gives back variants, so the product's id is read from the single variant made here.
 */
async function product(name: string) {
  const [variant] = await addProduct(backend, shop.id, {
    name,
    variants: [{ name: 'One', price: 5, cost: 1 }],
  })
  return variant?.productId ?? ''
}

/**
 * The request is spread last, so a test can replace any default, as the one with another store
 * does with `storeId`.
 */
const start = (request: Partial<AiMediaJobRequest> & Pick<AiMediaJobRequest, 'target'>) =>
  media.startAiMediaJob({
    storeId: shop.id,
    mode: 'generate',
    outputType: 'image',
    modelTier: 'default',
    ...request,
  })

/**
 * The backend's jobs run before the wait begins, so the first reading can already find the job
 * ended and no polling interval has to pass. `storeId` and `jobId` come back under the names that
 * the approval functions expect.
 */
async function finish(request: Parameters<typeof start>[0]) {
  const jobId = await start(request)
  await runJobs(backend)
  return { storeId: shop.id, jobId, job: await media.waitForAiMediaJob(shop.id, jobId) }
}

const gallery = (ids: string[]) =>
  backend.database.query<{ is_primary: boolean; url: string }>(
    'select is_primary, media_type, url from product_media where product_id = any ($1::uuid[]) order by position',
    [ids],
  )

test('of three products one fails: two are added, once, as their primary pictures', async () => {
  const ids = [await product('Mug'), await product('Undrawable'), await product('Bowl')]
  const { job, ...of } = await finish({ target: { bulk_product_ids: ids } })
  expect(job.result_assets?.map(({ preview, error }) => [Boolean(preview), Boolean(error)])).toEqual([
    [true, false],
    [false, true],
    [true, false],
  ])
  // Results stay out of the gallery until they are approved.
  expect(await gallery(ids)).toEqual([])

  const approve = (chosen: string[]) =>
    media.approveAiMediaBulk({
      ...of,
      approvals: chosen.map((product_id) => ({ product_id, candidate_index: 0, primary: false })),
    })
  // The failed product in the middle makes the backend refuse the whole approval, not just that
  // entry. `toSpliced(1, 1)` then leaves Mug and Bowl.
  await expect(approve(ids)).rejects.toThrow('Choose among the results that have media.')
  // The second round repeats the same approval. It reports two again, yet the gallery below holds
  // two rows and not four.
  for (const _ of [1, 2]) expect(await approve(ids.toSpliced(1, 1))).toEqual({ added: 2 })
  const stored = await gallery(ids)
  // Both approvals said `primary: false`; the pictures become primary all the same.
  expect(stored).toMatchObject([{ is_primary: true }, { is_primary: true }])
  expect((await backend.fetch(stored[0]?.url ?? '')).headers.get('content-type')).toBe('image/png')
})

test('an uploaded photo is cleaned up where the server’s own address is a private one', async () => {
  const product_id = await product('Cup')
  const target = { product_id }
  await media.approveAiMediaAssets({ ...(await finish({ target })), target, assetIndices: [0] })

  // This request names no source image, so the picture approved just above has to serve.
  // `inlineData` shows that the generator was sent the image itself and not its address.
  const { job } = await finish({ target: { bulk_product_ids: [product_id] }, mode: 'edit' })
  expect(job).toMatchObject({ status: 'ready', error: null })
  expect(generator.requests.at(-1)?.text).toContain('inlineData')
})

test('a start whose response was lost goes on with its job, and is paid for once', async () => {
  const target = { product_id: await product('Ladle') }
  const answering = globalThis.fetch
  // The first request does reach the backend and only its response is thrown away, so a job exists
  // whose id the client never got. Later requests go through as usual.
  vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    await answering(...request)
    throw new TypeError('Failed to fetch')
  })
  await expect(start({ target })).rejects.toThrow('Failed to fetch')
  // Counted after the lost start but before any job has run, so the one request more covers both
  // starts. A second job would make it two.
  const before = generator.requests.length
  expect((await finish({ target })).job.status).toBe('ready')
  expect(generator.requests).toHaveLength(before + 1)
})

test('a job of several steps makes each product’s picture once', async () => {
  const ids: string[] = []
  for (let one = 0; one < 12; one++) ids.push(await product(`Plate ${one}`))
  const { job } = await finish({ target: { bulk_product_ids: ids } })
  // Comparing the whole list of ids also catches a product that was done twice, left out or put
  // out of order.
  expect(job.result_assets?.map(({ product_id }) => product_id)).toEqual(ids)
})

test('a product keeps the primary picture it has', async () => {
  const target = { product_id: await product('Jug') }
  // Gives the product a picture before the job starts, so the approved ones find the primary place
  // taken.
  await backend.database.query('update products set image = $2 where id = $1', [
    target.product_id,
    `${generator.url}/photo.png`,
  ])
  const { job, ...of } = await finish({
    target,
    count: 6,
    mode: 'edit',
    sourceImageUrl: `${generator.url}/photo.png`,
  })
  expect(job.result_assets).toHaveLength(6)
  // Takes the first and the last of the six results.
  await media.approveAiMediaAssets({ ...of, target, assetIndices: [0, 5] })
  // The gallery may also hold the product's earlier photo, so only the addresses of generated
  // media are compared.
  const added = (await gallery([target.product_id])).filter(({ url }) => url.includes('ai-media'))
  expect(added).toMatchObject([{ is_primary: false }, { is_primary: false }])
})

test('a long video is extended scene by scene', async () => {
  const target = { product_id: await product('Vase') }
  const jobId = await start({
    target,
    outputType: 'video',
    modelTier: 'video',
    durationSeconds: 15,
    sourceImageUrl: `${generator.url}/photo.png`,
  })
  const segments: unknown[] = []
  // Each round lets the backend work, notes which segment the job is at, and moves the backend's
  // clock instead of waiting. The index goes from 0 to 1 in the second round and stays there.
  for (const _ of [1, 2, 3, 4]) {
    await runJobs(backend)
    segments.push((await media.getAiMediaJobStatus(shop.id, jobId)).usage_metadata?.segment_index)
    await moveClock(backend, '11 seconds')
  }
  expect(segments).toEqual([0, 1, 1, 1])
  await media.approveAiMediaAssets({ storeId: shop.id, jobId, target, assetIndices: [0] })
  const [video] = await gallery([target.product_id])
  expect(video).toMatchObject({ media_type: 'video', is_primary: false })
  expect(await (await backend.fetch(video?.url ?? '')).text()).toBe('video 2:download')
})

test('banners get addresses and leave their record alone', async () => {
  const [collection] = await backend.database.query<{ id: string }>(
    `insert into product_collections (store_id, name) values ($1, 'Summer') returning id`,
    [shop.id],
  )
  // Only the mobile banner is wanted, so the generator must be asked for 4:5 and not for 21:9.
  const banner = { desktop: false, mobile: true, ratios: { desktop: '21:9', mobile: '4:5' } }
  const { job, ...of } = await finish({ target: { collection_id: collection?.id }, banner })
  expect(generator.requests.at(-1)?.json).toMatchObject({
    generationConfig: { imageConfig: { aspectRatio: '4:5' } },
  })
  const answer = await media.approveAiMediaBanners({ ...of, assetIndices: [1], bannerSlots: ['mobile'] })
  expect(answer?.banners).toEqual([{ slot: 'mobile', public_url: expect.stringContaining('/public/media/') }])
  // Approval hands back an address but leaves `image_mobile` null. The query has no filter, so it
  // counts on this being the only collection in the database.
  expect(await backend.database.query('select image_mobile from product_collections')).toEqual([
    { image_mobile: null },
  ])
})

test('a job that nobody works on times out for the dialog, and is ended by the backend', async () => {
  await runJobs(backend, { schedules: [tidyMediaJobs] })
  const jobId = await start({ target: { product_id: await product('Tray') } })
  // With a limit of -1 any elapsed time is too long, so the wait gives up after its first reading
  // without sleeping. That failure exists only in the client; the backend's job is still open.
  expect((await media.waitForAiMediaJob(shop.id, jobId, { timeoutMs: -1 })).error).toMatch(
    'longer than expected',
  )
  // Removing the queued work leaves a job that nobody will finish. Two hours later the tidying
  // schedule has to mark it as failed.
  await backend.database.query(`delete from app.jobs where name = 'ai-media.generate'`)
  await moveClock(backend, '2 hours')
  await runJobs(backend, { schedules: [tidyMediaJobs] })
  expect(await media.getAiMediaJobStatus(shop.id, jobId)).toMatchObject({
    status: 'failed',
    error: expect.stringContaining('interrupted'),
  })
})

test('without a key it refuses, and a store can bring its own', async () => {
  const keys = await import('./gemini-key-service.ts')
  const target = { product_id: await product('Pot') }
  backend.settings.mediaKey = null
  expect(await keys.saveGeminiKey(shop.id, 'own-key-of-the-1234')).toEqual({ masked: '••••1234' })
  expect(await keys.getGeminiKeyStatus(shop.id)).toMatchObject({ enabled: true, connected: true })
  // The job is meant to fail here; what counts is the key in the header of the request that the
  // generator received.
  generator.failNext('refuse')
  expect((await finish({ target })).job.status).toBe('failed')
  expect(generator.requests.at(-1)?.headers['x-goog-api-key']).toBe('own-key-of-the-1234')
  await keys.disconnectGeminiKey(shop.id)
  // With the store's key gone and the platform's still null, there is none left to use.
  await expect(start({ target })).rejects.toThrow('AI media is not connected')
  // The next test needs the platform key again.
  backend.settings.mediaKey = 'platform-key'
})

test('cashiers and other stores reach neither the products nor the job', async () => {
  const target = { product_id: await product('Pan') }
  const { jobId } = await finish({ target })
  await signIn(await addEmployee(backend, shop, 'cashier'))
  await expect(start({ target })).rejects.toThrow('You may not do this')
  const other = await openShop(backend, 'Other')
  await signIn(other.token)
  // The target belongs to the first shop, so it can't be found under the other store's id.
  await expect(start({ target, storeId: other.id })).rejects.toThrow('was not found')
  // Reading a status doesn't throw, so the refusal arrives as the error of a failed job.
  expect((await media.getAiMediaJobStatus(other.id, jobId)).error).toMatch('You may not do this')
})
