import { readdir, statfs } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addOperator } from '../../testing/operators.ts'
import { addEmployee, openShop, type Shop, sessionToken } from '../../testing/shops.ts'
import { stripEarlierPictures } from './earlier-pictures.jobs.ts'

vi.mock('node:fs/promises', async (real) => {
  const actual = await real<typeof import('node:fs/promises')>()
  return { ...actual, statfs: vi.fn(actual.statfs) }
})

const PNG = new Uint8Array([137, 80, 78, 71, 13, 10, 26, 10])

let backend: TestBackend
let shop: Shop
let rival: Shop

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
})
afterAll(() => backend.close())

const storeAssets = (who?: Shop) => backend.client(who?.token).storage.from('store-assets')
const storedFiles = () => readdir(join(backend.settings.dataDir, 'storage'))

interface Answer {
  presigned_url: string
  public_url: string
  r2_key: string
  error?: { code: string; message: string }
}

async function ask(token: string, body: Record<string, unknown>): Promise<Answer> {
  const answer = await backend.fetch('http://merovant.test/functions/v1/r2-presigned-url', {
    method: 'POST',
    headers: { authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  })
  return answer.json()
}

const put = (address: string, body: BodyInit, type: string) =>
  backend.fetch(address, { method: 'PUT', body, headers: { 'content-type': type } })

it('refuses what exceeds the allowance of a store, says how much is used, and keeps nothing of it', async () => {
  const full = await openShop(backend, 'Full')
  await backend.database.query('update stores set storage_bytes = $1 where id = $2', [
    backend.settings.storageAllowance - 10,
    full.id,
  ])
  const before = await storedFiles().catch(() => [])
  const upload = (name: string) =>
    storeAssets(full).upload(`${full.id}/${name}.png`, PNG, { contentType: 'image/png' })
  expect((await upload('one')).error).toBeNull()
  expect((await upload('two')).error?.message).toContain('20.0 GB of 20.0 GB are used')
  expect(await storedFiles()).toHaveLength(before.length + 1)
  await storeAssets(full).remove([`${full.id}/one.png`])
})

it('stops reading a form that exceeds the largest file, though it never says how long it is', async () => {
  const megabyte = new Uint8Array(1_000_000)
  let sent = 0
  const body = new ReadableStream<Uint8Array>({
    pull(controller) {
      if (++sent < 200) controller.enqueue(megabyte)
      else controller.close()
    },
  })
  const response = await backend.fetch(
    new Request(`http://merovant.test/storage/v1/object/store-assets/${shop.id}/endless.png`, {
      method: 'POST',
      headers: { authorization: `Bearer ${shop.token}`, 'content-type': 'multipart/form-data; boundary=b' },
      body,
      duplex: 'half',
    } as RequestInit),
  )
  expect(response.status).toBe(413)
  expect(sent).toBeLessThan(120)
})

it('keeps nothing of a file that could not be entered', async () => {
  const before = await storedFiles().catch(() => [])
  const [name, upload] = ['x'.repeat(400), { contentType: 'image/png', cacheControl: '99999999999999' }]
  await backend.database.query(`alter table app.files add constraint short check (length(name) < 400)`)
  expect((await storeAssets(shop).upload(`${shop.id}/${name}.png`, PNG, upload)).error).not.toBeNull()
  await backend.database.query('alter table app.files drop constraint short')
  expect(await storedFiles().catch(() => [])).toEqual(before)

  const path = `${shop.id}/for-good.png`
  expect((await storeAssets(shop).upload(path, PNG, upload)).error).toBeNull()
  const served = await backend.fetch(storeAssets().getPublicUrl(path).data.publicUrl)
  expect(served.headers.get('cache-control')).toBe('public, max-age=31536000')
  await storeAssets(shop).remove([path])
})

describe('the bucket of older images', () => {
  it('stores, lists, serves and removes through the client', async () => {
    const mine = storeAssets(shop)
    const path = `${shop.id}/logos/our logo.png`
    const stored = await mine.upload(path, new Blob([PNG], { type: 'image/png' }))
    expect(stored).toMatchObject({ error: null, data: { path, fullPath: `store-assets/${path}` } })
    expect((await mine.upload(path, PNG, { contentType: 'image/png' })).error?.message).toContain(
      'already exists',
    )
    expect((await mine.upload(path, PNG, { contentType: 'image/png', upsert: true })).error).toBeNull()

    const listed = await mine.list(shop.id)
    expect(listed.data).toMatchObject([{ name: 'logos', id: null }])
    expect((await mine.list(`${shop.id}/logos`)).data).toMatchObject([
      { name: 'our logo.png', metadata: { size: 8, mimetype: 'image/png' } },
    ])

    const address = mine.getPublicUrl(path).data.publicUrl
    expect(new URL(address).pathname).toContain('/storage/v1/object/public/store-assets/')
    const served = await backend.fetch(address)
    expect(new Uint8Array(await served.arrayBuffer())).toEqual(PNG)
    expect(served.headers.get('content-type')).toBe('image/png')
    expect(served.headers.get('x-content-type-options')).toBe('nosniff')

    const escaped = new URL(address).pathname.split('/store-assets/')[1] ?? ''
    expect(escaped).toContain('%20')
    expect((await mine.remove([escaped])).data).toMatchObject([{ name: path }])
    expect((await backend.fetch(address)).status).toBe(404)
    expect(await storedFiles()).toEqual([])
  })

  it('keeps other stores and visitors out', async () => {
    const path = `${shop.id}/shelf.png`
    await storeAssets(shop).upload(path, PNG, { contentType: 'image/png' })
    for (const other of [storeAssets(rival), storeAssets()]) {
      expect((await other.remove([path])).error?.message).toMatch(/belong/)
      expect((await other.upload(path, PNG, { contentType: 'image/png', upsert: true })).error).not.toBeNull()
      expect((await other.list(shop.id)).error).not.toBeNull()
      expect((await other.createSignedUploadUrl(`${shop.id}/x.png`)).error).not.toBeNull()
    }
    expect((await backend.fetch(storeAssets().getPublicUrl(path).data.publicUrl)).status).toBe(200)
  })

  it('looks for all files that a request names at once', async () => {
    const query = vi.spyOn(backend.database, 'query')
    const names = Array.from({ length: 1000 }, (_, n) => `${n}%20.png`)
    expect((await storeAssets().remove(names)).data).toEqual([])
    expect(query.mock.calls.length).toBeLessThan(10)
    query.mockRestore()
  })

  it('lets a cashier add files, and replace none', async () => {
    const till = backend.client(await addEmployee(backend, shop, 'cashier')).storage.from('store-assets')
    const path = `${shop.id}/counter.png`
    expect((await till.upload(path, PNG, { contentType: 'image/png' })).error).toBeNull()
    const replaced = await till.upload(path, PNG, { contentType: 'image/png', upsert: true })
    expect(replaced.error?.message).toContain('does not allow replacing')
    expect((await till.createSignedUploadUrl(path, { upsert: true })).error).not.toBeNull()
    await till.remove([path])
  })

  it('removes a file only once nothing refers to it', async () => {
    const mine = storeAssets(shop)
    const path = `${shop.id}/front.png`
    await mine.upload(path, PNG, { contentType: 'image/png' })
    const address = mine.getPublicUrl(path).data.publicUrl
    const logo = (url: string | null) =>
      backend.database.query('update stores set logo_url = $1 where id = $2', [url, shop.id])
    await logo(address)
    expect(await mine.remove([path])).toMatchObject({ data: [], error: null })
    expect((await backend.fetch(address)).status).toBe(200)

    await logo(null)
    await mine.upload(`${shop.id}/other.png`, PNG, { contentType: 'image/png' })
    await mine.remove([`${shop.id}/other.png`])
    expect((await backend.fetch(address)).status).toBe(404)
  })

  it.each(['text/html', 'application/javascript', 'image/svg+xml'])(
    'never serves %s as a page',
    async (type) => {
      const path = `${shop.id}/page-${type.length}`
      const { error } = await storeAssets(shop).upload(path, '<script>1</script>', { contentType: type })
      if (type !== 'image/svg+xml') return expect(error?.message).toContain('not supported')
      const served = await backend.fetch(storeAssets().getPublicUrl(path).data.publicUrl)
      expect(served.headers.get('content-security-policy')).toContain('sandbox')
    },
  )

  it('refuses names that climb out of their folder', async () => {
    for (const name of ['%2e%2e%2f%2e%2e%2fkeys.png', 'a%2F..%2Fb.png', '%00.png']) {
      const answer = await backend.fetch(
        `http://merovant.test/storage/v1/object/store-assets/${shop.id}/${name}`,
        {
          method: 'POST',
          body: PNG,
          headers: { authorization: `Bearer ${shop.token}`, 'content-type': 'image/png' },
        },
      )
      expect(answer.status).toBe(400)
    }
  })

  it('takes a file through a signed address', async () => {
    const path = `${shop.id}/signed.webp`
    const { data } = await storeAssets(shop).createSignedUploadUrl(path)
    if (!data) throw new Error('no address')
    const sent = await storeAssets().uploadToSignedUrl(
      path,
      data.token,
      new Blob([PNG], { type: 'image/webp' }),
    )
    expect(sent.error).toBeNull()
    const elsewhere = await storeAssets().uploadToSignedUrl(`${shop.id}/other`, data.token, new Blob([PNG]))
    expect(elsewhere.error).not.toBeNull()
  })

  it('sends the part that a player asks for', async () => {
    const path = `${shop.id}/clip.mp4`
    await storeAssets(shop).upload(path, new Uint8Array([0, 1, 2, 3, 4, 5]), { contentType: 'video/mp4' })
    const address = storeAssets().getPublicUrl(path).data.publicUrl
    const part = async (range: string) => {
      const answer = await backend.fetch(address, { headers: { range } })
      return [
        answer.status,
        answer.headers.get('content-range'),
        [...new Uint8Array(await answer.arrayBuffer())],
      ]
    }
    expect(await part('bytes=2-3')).toEqual([206, 'bytes 2-3/6', [2, 3]])
    expect(await part('bytes=-2')).toEqual([206, 'bytes 4-5/6', [4, 5]])
    expect((await part('bytes=9-'))[0]).toBe(416)
  })
})

describe('presigned uploads', () => {
  const photo = { filename: 'Été à Nairobi.PNG', content_type: 'image/png', file_size: PNG.length }

  it('takes the announced file once and serves it to everyone', async () => {
    const target = await ask(shop.token, { ...photo, scope: 'store-logo', owner_id: shop.id })
    expect(target.r2_key).toMatch(new RegExp(`^store-logo/${shop.id}/[\\w-]+/Ete-a-Nairobi\\.png$`))
    expect(target.public_url).not.toContain('/public/store-assets/')
    const filename = `e${'\u0301'.repeat(500_000)}${'\u0316'.repeat(500_000)}.png`
    const oddlyNamed = await ask(shop.token, { ...photo, filename, scope: 'store-logo', owner_id: shop.id })
    expect(oddlyNamed.r2_key).toMatch(/\/e\.png$/)
    expect((await put(target.presigned_url, PNG, 'image/webp')).status).toBe(415)
    expect((await put(target.presigned_url, PNG.slice(1), 'image/png')).status).toBe(400)
    expect((await put(target.presigned_url, new Uint8Array(20), 'image/png')).status).toBe(413)
    expect((await backend.fetch(target.public_url)).status).toBe(404)
    expect((await put(target.presigned_url, PNG, 'image/png')).status).toBe(200)
    expect((await put(target.presigned_url, PNG, 'image/png')).status).toBe(409)
    expect((await backend.fetch(target.public_url)).status).toBe(200)
    expect((await storedFiles()).filter((name) => name.endsWith('.part'))).toEqual([])
  })

  it('leaves a full disk to the database, also where the address was given out before', async () => {
    const before = await storedFiles()
    const logo = { ...photo, scope: 'store-logo', owner_id: shop.id }
    const { presigned_url } = await ask(shop.token, logo)
    const disk = await statfs(backend.settings.dataDir)
    vi.mocked(statfs).mockResolvedValue({ ...disk, bavail: (400 * 1024 ** 2) / disk.bsize })
    expect(await ask(shop.token, logo)).toMatchObject({ error: { code: 'no_room' } })
    expect((await put(presigned_url, PNG, 'image/png')).status).toBe(503)
    expect(await storedFiles()).toEqual(before)
    vi.mocked(statfs).mockResolvedValue(disk)
    expect((await put(presigned_url, PNG, 'image/png')).status).toBe(200)
  })

  it('keeps less for somebody who has only signed up than for a store', async () => {
    const paper = {
      filename: 'a.pdf',
      content_type: 'application/pdf',
      file_size: 90_000_000,
      scope: 'onboarding',
    }
    expect((await ask(shop.token, paper)).presigned_url).toBeTruthy()
    await backend.database.query(
      `insert into app.files (bucket, name, file, person_id, content_type, size)
       values ('media', 'papers', gen_random_uuid(), $1, 'application/pdf', 1000000000)`,
      [shop.ownerId],
    )
    expect(await ask(shop.token, paper)).toMatchObject({ error: { code: 'storage_full' } })
    expect(
      (await ask(shop.token, { ...paper, scope: 'returns', owner_id: shop.id })).presigned_url,
    ).toBeTruthy()
  })

  it.each([
    [{ file_size: 5 * 1024 * 1024 + 1 }, 'file_too_large'],
    [{ content_type: 'image/svg+xml' }, 'unsupported_media_type'],
    [{ owner_id: 'the rival' }, 'forbidden'],
    [{ scope: 'constructor' }, 'unknown_scope'],
    [{ scope: '', store_id: 'mine', product_id: 'theirs' }, 'not_found'],
    [{ scope: '', store_id: 'the rival' }, 'forbidden'],
  ])('refuses %o with %s', async (change, code) => {
    const [theirs] = await backend.database.query<{ id: string }>(
      `insert into products (store_id, name) values ($1, 'Theirs') returning id`,
      [rival.id],
    )
    const ids = new Map<unknown, unknown>([
      ['the rival', rival.id],
      ['mine', shop.id],
      ['theirs', theirs?.id],
    ])
    const body = { ...photo, scope: 'store-logo', owner_id: shop.id, ...change }
    const asked = Object.fromEntries(
      Object.entries(body).map(([key, value]) => [key, ids.get(value) ?? value]),
    )
    expect(await ask(shop.token, asked)).toMatchObject({ error: { code } })
  })

  it('keeps what applicants hand in from everyone but the agency and operators', async () => {
    const [agency] = await backend.database.query<{ id: string }>(
      `insert into agencies (name, slug) values ('North', 'north') returning id`,
    )
    await backend.database.query(
      `insert into agency_members (agency_id, user_id, role) values ($1, $2, 'owner')`,
      [agency?.id, shop.ownerId],
    )
    await backend.database.query(
      'insert into app.agency_sessions (agency_id, session_id) select $1, id from auth.sessions where user_id = $2',
      [agency?.id, shop.ownerId],
    )
    const pdf = {
      filename: 'licence.pdf',
      content_type: 'application/pdf',
      file_size: 4,
      scope: 'kyb',
      owner_id: agency?.id,
    }
    expect(await ask(rival.token, pdf)).toMatchObject({ error: { code: 'forbidden' } })
    const target = await ask(shop.token, pdf)
    expect(target.r2_key.split('/').at(-1)).toBe('licence.pdf')
    expect((await put(target.presigned_url, '%PDF', 'application/pdf')).status).toBe(200)
    const read = async (token?: string) =>
      (await backend.fetch(target.public_url, { headers: token ? { authorization: `Bearer ${token}` } : {} }))
        .status
    expect([await read(), await read(rival.token), await read(shop.token)]).toEqual([404, 404, 200])
    const readAs = async (capability: string) => read((await addOperator(backend, [capability])).token)
    expect([await readAs('observability'), await readAs('agency_admin')]).toEqual([404, 200])

    const signed = await backend
      .client(shop.token)
      .storage.from('documents')
      .createSignedUrl(target.r2_key, 60)
    expect((await backend.fetch(signed.data?.signedUrl ?? '')).status).toBe(200)
    const session = await sessionToken(backend, shop.ownerId)
    expect(
      (await backend.fetch((signed.data?.signedUrl ?? '').replace(/token=.*/, `token=${session}`))).status,
    ).toBe(400)
  })
})

it('removes from pictures of an earlier version where they were taken', async () => {
  const place = Buffer.from('\xff\xe1\x00\x20http://ns.adobe.com/xap/ 1.3 S', 'latin1')
  const picture = (...parts: Buffer[]) =>
    Buffer.concat([Buffer.of(0xff, 0xd8), ...parts, Buffer.of(0xff, 0xda, 0, 2, 1, 2, 3, 0xff, 0xd9)])
  const shopAtHome = await openShop(backend, 'Home')
  const files = storeAssets(shopAtHome)
  const [taken, lost] = [`${shopAtHome.id}/taken.jpg`, `${shopAtHome.id}/lost.jpg`]
  for (const name of [lost, taken])
    await files.upload(name, new Uint8Array(picture(place)), { contentType: 'image/jpeg' })
  await backend.database.query('update app.files set tells_place = true where store_id = $1', [shopAtHome.id])
  await backend.database.query('update app.files set file = gen_random_uuid() where name = $1', [lost])
  await runJobs(backend, { schedules: [stripEarlierPictures] })
  await moveClock(backend, '1 hour')
  await runJobs(backend, { schedules: [stripEarlierPictures] })
  const { data } = await files.download(taken)
  expect(Buffer.from((await data?.arrayBuffer()) ?? new ArrayBuffer())).toEqual(picture())
  expect(await backend.database.query('select from app.files where tells_place')).toEqual([])
})
