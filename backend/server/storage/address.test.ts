/*
 * Starts the app under one public address after another and checks which stored URLs move along.
 * Products cover plain columns and text with URLs inside it, the store covers URLs nested in JSON.
 */
import { expect, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { openShop } from '../../testing/shops.ts'
import { followAddress } from './address.ts'

test('uploaded pictures are found when the program is reached at another address', async () => {
  const backend = await openTestBackend()
  const shop = await openShop(backend, 'Corner')
  const startAt = (publicUrl: string) =>
    followAddress({ ...backend, settings: { ...backend.settings, publicUrl } })
  const picture = (site: string) => `${site}/storage/v1/object/public/media/lamp.png`
  // Records the address that the rows below are written under; the next start compares against it.
  await startAt('http://localhost:4000')

  await backend.database.query(
    `insert into products (store_id, name, image, description) values
       ($1, 'Lamp', $2, $3), ($1, 'Vase', 'https://other.example/storage/v1/vase.png', null)`,
    [
      shop.id,
      picture('http://localhost:4000'),
      `<img src="${picture('http://127.0.0.1:4000')}"> by http://localhost:40001/storage/v1/`,
    ],
  )
  await backend.database.query(`update stores set settings = $2::text::jsonb where id = $1`, [
    shop.id,
    JSON.stringify({ banner: { url: picture('http://localhost:4000') } }),
  ])
  const shown = async () => ({
    products: await backend.database.query('select image, description from products order by name'),
    stores: await backend.database.query('select settings, updated_at from stores where id = $1', [shop.id]),
  })
  // Holds updated_at as well, so the comparison below also proves that rewriting doesn't touch it.
  const [before] = (await shown()).stores

  await startAt('https://shop.example')
  expect(await shown()).toEqual({
    products: [
      {
        image: picture('https://shop.example'),
        description: `<img src="${picture('https://shop.example')}"> by http://localhost:40001/storage/v1/`,
      },
      { image: 'https://other.example/storage/v1/vase.png', description: null },
    ],
    stores: [{ ...before, settings: { banner: { url: picture('https://shop.example') } } }],
  })
  await startAt('http://localhost:4001')
  // A second start at the same address finds it recorded already and changes nothing.
  await startAt('http://localhost:4001')
  expect((await shown()).products[0]).toMatchObject({ image: picture('http://localhost:4001') })
  await backend.close()
})
