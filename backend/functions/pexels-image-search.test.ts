import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { openShop } from '../testing/shops.ts'

let backend: TestBackend
let service: Server
const asked: unknown[] = []

beforeAll(async () => {
  backend = await openTestBackend()
  service = createServer(({ url, headers }, response) => {
    asked.push([url, headers.authorization])
    const photos = [{ id: 7, photographer: 'Ada', src: { large2x: 'https://p/7', medium: 'https://p/7s' } }]
    response.end(JSON.stringify({ photos }))
  })
  await new Promise<void>((done) => service.listen(0, '127.0.0.1', done))
})
afterAll(async () => {
  service.close()
  await backend.close()
})

async function search(query: string, token?: string) {
  const { data, error } = await backend
    .client(token)
    .functions.invoke(`pexels-image-search?q=${encodeURIComponent(query)}&per_page=6`, { method: 'GET' })
  return error ? (await error.context.json()).error : data
}

test('pictures are found for whoever is signed in, once there is a key', async () => {
  const { token } = await openShop(backend, 'Corner')
  expect(await search('mug', token)).toMatchObject({ message: expect.stringContaining('PHOTOS_KEY') })
  backend.settings.photosKey = 'secret'
  backend.settings.photosUrl = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  expect(await search('mug')).toMatchObject({ code: 'unauthorized' })
  expect(asked).toEqual([])

  expect(await search(' mug & tea ', token)).toEqual({
    results: [{ id: 7, url: 'https://p/7', thumbnailUrl: 'https://p/7s', photographer: 'Ada' }],
  })
  expect(asked).toEqual([['/v1/search?query=mug+%26+tea&per_page=6', 'secret']])
})
