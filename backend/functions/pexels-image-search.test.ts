/*
 * Drives the image search over HTTP, with a local server standing in for the photo provider. One
 * backend serves the whole test and its settings are filled in halfway, so the refusals have to
 * come before the successful search.
 */
import { expect, test } from 'vitest'
import { openTestBackend } from '../testing/backend.ts'
import { openShop } from '../testing/shops.ts'
import { openStandIn } from '../testing/stand-in.ts'

test('finds stock photos for signed-in people, and says when the search is not connected', async () => {
  const backend = await openTestBackend()
  // Without a `large2x` picture the result must fall back to `original`.
  const src = { original: 'https://x.test/1.jpg', medium: 'https://x.test/1-small.jpg' }
  const pexels = await openStandIn({
    'GET /v1/search': () => ({ photos: [{ id: 7, photographer: 'Ada', src }] }),
  })
  const { token } = await openShop(backend, 'Corner')
  const search = async (bearer: string) => {
    const answer = await backend.fetch(
      'http://merovant.test/functions/v1/pexels-image-search?q=green%20tea&per_page=6',
      { headers: { authorization: `Bearer ${bearer}` } },
    )
    return [answer.status, await answer.json()]
  }
  // The provider is not set up yet, so a 401 here shows that the sign-in is checked before the
  // settings.
  expect(await search(backend.keys.anon)).toMatchObject([401, { error: { code: 'unauthorized' } }])
  expect(await search(token)).toMatchObject([
    503,
    { error: { message: expect.stringContaining('not connected') } },
  ])
  backend.settings.providerUrls.pexels = pexels.url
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
  // The array must match in length too, so the two refused searches never reached the provider.
  expect(pexels.requests).toMatchObject([
    { query: { query: 'green tea', per_page: '6' }, headers: { authorization: 'secret' } },
  ])
  await pexels.close()
  await backend.close()
})
