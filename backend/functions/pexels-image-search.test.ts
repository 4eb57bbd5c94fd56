import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { openTestBackend } from '../testing/backend.ts'
import { openShop } from '../testing/shops.ts'

test('finds stock photos for signed-in people, and names the key that is missing', async () => {
  const backend = await openTestBackend()
  const asked: unknown[] = []
  const service = createServer((request, response) => {
    asked.push([request.url, request.headers.authorization])
    const src = { original: 'https://x.test/1.jpg', medium: 'https://x.test/1-small.jpg' }
    response.end(JSON.stringify({ photos: [{ id: 7, photographer: 'Ada', src }] }))
  })
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve))
  const { token } = await openShop(backend, 'Corner')
  const search = async (bearer: string) => {
    const answer = await backend.fetch(
      'http://merovant.test/functions/v1/pexels-image-search?q=green%20tea&per_page=6',
      { headers: { authorization: `Bearer ${bearer}` } },
    )
    return [answer.status, await answer.json()]
  }
  expect(await search(backend.keys.anon)).toMatchObject([401, { error: { code: 'unauthorized' } }])
  expect(await search(token)).toMatchObject([
    503,
    { error: { message: expect.stringContaining('PEXELS_KEY') } },
  ])
  backend.settings.photosUrl = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  backend.settings.photosKey = 'secret'
  expect(await search(token)).toEqual([
    200,
    {
      results: [
        {
          id: 7,
          url: 'https://x.test/1.jpg',
          thumbnailUrl: 'https://x.test/1-small.jpg',
          photographer: 'Ada',
        },
      ],
    },
  ])
  expect(asked).toEqual([['/v1/search?query=green+tea&per_page=6', 'secret']])
  service.close()
  await backend.close()
})
