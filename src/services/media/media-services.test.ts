/*
 * Runs the upload, picture, product media and barcode services against a test backend with two
 * shops, and checks what is stored and served afterwards as well as what the calls return. The
 * backend and both shops are opened once and shared, so rows and files from one test are still
 * there in the next. Each test starts out acting as `shop`; `rival` is there to show where access
 * ends. Some tests write to the database directly to set up rows or to make changes that bypass
 * the services.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { openShop, type Shop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
let rival: Shop
/**
 * The service modules are imported for their types alone here and loaded in `beforeAll`. A static
 * import would run them before `openTestApp` has set up the backend.
 */
let uploads: typeof import('./uploads.ts')
let images: typeof import('./stored-images.ts')
let media: typeof import('../products/product-media.ts')
let units: typeof import('../products/barcode-units.ts')

const MB = 1024 * 1024
const PNG = [0x89, 0x50, 0x4e, 0x47]
/**
 * The content starts with the first four bytes of a PNG whatever `type` says, and is filled up
 * with zeros to `size`. `Math.max` is needed because a negative array length throws; a size below
 * four therefore still gives four bytes.
 */
const file = (type: string, size = PNG.length, name = 'picture.PNG') =>
  new File([new Uint8Array([...PNG, ...new Uint8Array(Math.max(0, size - PNG.length))])], name, { type })
/**
 * Inserts a row that belongs to `shop` and returns its id. The store's id comes first in both
 * lists, so the placeholders line up: `add('categories', { name: 'Cups' })` becomes `insert into
 * categories (store_id,name) values ($1,$2)`. Table and column names go into the statement as they
 * are, and only the values are passed as parameters.
 */
const add = async (table: string, row: Record<string, unknown>): Promise<string> => {
  const names = ['store_id', ...Object.keys(row)]
  const [stored] = await backend.database.query<{ id: string }>(
    `insert into ${table} (${names}) values (${names.map((_, at) => `$${at + 1}`)}) returning id`,
    [shop.id, ...Object.values(row)],
  )
  return stored?.id ?? ''
}

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
  uploads = await import('./uploads.ts')
  images = await import('./stored-images.ts')
  media = await import('../products/product-media.ts')
  units = await import('../products/barcode-units.ts')
  const { setBulkRefreshSuppressed } = await import('../products/product-catalog.ts')
  setBulkRefreshSuppressed(true)
})
afterAll(() => backend.close())
// Puts the session back to `shop` before each test and keeps expected warnings and errors out of
// the test output.
beforeEach(() => {
  actAs(backend, shop.token)
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

describe('images', () => {
  // The limit itself is still allowed: exactly 5 MB passes and one byte more is refused. A `null`
  // means that the file has to be accepted.
  test.each([
    ['image/jpg', 5 * MB, null],
    ['image/png', 5 * MB + 1, 'File size must be less than 5MB.'],
    ['image/svg+xml', 1, 'Invalid file type. Please upload a JPEG, PNG, GIF, or WebP image.'],
  ])('%s of %i bytes', (type, size, refusal) => {
    const validate = () => images.validateImageUpload(file(type, size), 5)
    if (refusal) expect(validate).toThrow(refusal)
    else expect(validate).not.toThrow()
  })

  // The path is returned as it stands in the address, still percent-encoded. The bucket's bare
  // address, another bucket and addresses without a host give `null`.
  test.each([
    ['https://x.test/storage/v1/object/public/store-assets/a%20b/c.png', 'a%20b/c.png'],
    ['https://x.test/storage/v1/object/public/store-assets/', null],
    ['https://x.test/storage/v1/object/public/media/c.png', null],
    ['/storage/v1/object/public/store-assets/c.png', null],
    ['c.png', null],
  ])('%s lies in the bucket at %s', (url, path) => {
    expect(images.storageObjectPathFromUrl(url)).toBe(path)
  })

  test('can be seen by everyone once uploaded, and belong to whom they are uploaded for', async () => {
    const logo = await images.uploadStoreLogo(shop.id, file('image/png'))
    expect(logo.path).toMatch(/^store-logo\//)
    const served = await backend.fetch(logo.url)
    expect([served.status, served.headers.get('content-type')]).toEqual([200, 'image/png'])
    await images.deleteStoreLogo(logo.path)
    // Deleting the logo has to succeed, but its address is expected to go on serving the file.
    expect((await backend.fetch(logo.url)).status).toBe(200)
    await expect(images.uploadStoreLogo(rival.id, file('image/png'))).rejects.toThrow(
      'You may not upload files here.',
    )
    await expect(
      uploads.uploadViaPresignedUrl(file('text/html'), { scope: 'lookbooks', ownerId: shop.id }),
    ).rejects.toThrow("That file type isn't supported. Please upload an image, video, or document.")
  })

  test('leave the bucket on request, but no other store’s', async () => {
    // Each store uploads with its own token, so the rival's file really belongs to the rival. The
    // space in the name also checks that deletion copes with a path taken from an encoded address.
    const stored = async (store: Shop) => {
      const path = `${store.id}/old picture.png`
      const bucket = backend.client(store.token).storage.from(images.STORE_ASSETS_BUCKET)
      await bucket.upload(path, file('image/png'))
      return bucket.getPublicUrl(path).data.publicUrl
    }
    const [own, foreign] = [await stored(shop), await stored(rival)]
    await images.deleteProductImage(images.storageObjectPathFromUrl(own) ?? '')
    expect((await backend.fetch(own)).status).toBe(404)
    const path = images.storageObjectPathFromUrl(foreign) ?? ''
    // The session is still that of `shop`, so the rival's file may not go. The call has to reject
    // and not merely do nothing, and the file has to be served afterwards.
    await expect(images.deleteVariantImage(path)).rejects.toThrow('Delete failed: ')
    expect((await backend.fetch(foreign)).status).toBe(200)
  })
})

// A known code decides the message whatever the text says. Without one, the technical text about a
// status code is replaced by a general sentence, and any other text, such as "The disk is full",
// is shown as it is.
test.each([
  ['x', 'file_too_large', 'That file is too large to upload. Please use a smaller file.'],
  [
    'Edge Function returned a Non-2xx status code',
    undefined,
    'The upload could not be completed. Please try again.',
  ],
  ['The disk is full', 'other', 'The disk is full'],
])('an upload that fails with "%s" (%s)', (raw, code, message) => {
  expect(uploads.uploadErrorMessage(raw, code)).toBe(message)
})

test('a text that is named like a picture is not uploaded as one', async () => {
  // Name and type both claim a JPEG, so only the content can give the file away.
  const fake = new File(['Dear diary'], 'fake.jpg', { type: 'image/jpeg' })
  const target = { scope: 'product-images', ownerId: shop.id } as const
  await expect(uploads.uploadViaPresignedUrl(fake, target)).rejects.toThrow('fake.jpg is not a picture.')
})

test('stored pictures don’t tell where they were taken', async () => {
  const metadata = 'http://ns.adobe.com/xap/1.0/\0<exif:GPSLatitude>1,17.52S</exif:GPSLatitude>'
  // A JPEG start marker, then the header of a metadata segment. Its length counts its own two
  // bytes, hence `+ 2`: the 74 characters of `metadata` give 76. The upper byte is fixed at 0, so
  // the text can't grow beyond 253 characters.
  const start = [0xff, 0xd8, 0xff, 0xe1, 0, metadata.length + 2]
  const taken = new File([new Uint8Array(start), metadata, new Uint8Array([0xff, 0xd9])], 'home.jpg', {
    type: 'image/jpeg',
  })
  const categoryId = await add('categories', { name: 'Cups' })
  // Both ways of uploading have to remove the metadata, so the same picture goes through each.
  const addresses = [
    (await uploads.uploadViaPresignedUrl(taken, { scope: 'product-images', ownerId: shop.id })).publicUrl,
    await uploads.uploadAsChosen(taken, { storeId: shop.id, categoryId }),
  ]
  for (const address of addresses) {
    const stored = await (await backend.fetch(address)).arrayBuffer()
    // The whole segment is gone, and the start and end markers are what is left.
    expect([...new Uint8Array(stored)]).toEqual([0xff, 0xd8, 0xff, 0xd9])
  }
})

test('a file that is too large for the proxy in front of the server is refused in words', async () => {
  // Keeps the current `fetch` for all requests but the `PUT`. Calling `fetch` by name inside the
  // replacement would call the replacement itself without end.
  const answering = fetch
  globalThis.fetch = async (input, init) =>
    init?.method === 'PUT' ? new Response('<html></html>', { status: 413 }) : answering(input, init)
  const target = { scope: 'lookbooks', ownerId: shop.id } as const
  await expect(uploads.uploadViaPresignedUrl(file('image/png'), target)).rejects.toThrow(
    /smaller files than picture\.PNG/,
  )
})

describe('products', () => {
  // The product's id serves as the `sku`, so each product can be given a variant without inventing
  // a name for it.
  const variantOf = async (product_id: string) =>
    add('product_variants', { product_id, sku: product_id, price: 1 })

  test('have one main picture, and the next takes its place when it goes', async () => {
    const product_id = await add('products', { name: 'Cup' })
    const variant_id = await variantOf(product_id)
    const upload = async (position: number, owner: object, is_primary = false) => {
      const target = { storeId: shop.id, productId: product_id }
      // `sent` is the file as it was uploaded, and its size is what the media row records.
      const { publicUrl: url, sent } = await uploads.uploadViaPresignedUrl(file('image/png', 100), target)
      const fields = { ...owner, url, position, is_primary, media_type: 'image', file_size_bytes: sent.size }
      return media.addProductMedia(fields, shop.id)
    }
    const shown = async () => {
      const [row] = await backend.database.query(
        `select v.image as variant, p.image, i.primary_media_url as listed from products p join product_variants v on v.product_id = p.id
         join inventory_view i on i.product_id = p.id where p.id = $1`,
        [product_id],
      )
      return row
    }
    const stored = async () =>
      (
        await backend.database.query('select storage_bytes::int as bytes from stores where id = $1', [
          shop.id,
        ])
      )[0]?.bytes
    // Earlier tests have stored files for the same shop, so the sums below are compared with this
    // starting value and not with zero.
    const before = Number(await stored())
    const second = await upload(2, { product_id })
    const first = await upload(1, { product_id }, true)
    const third = await upload(3, { product_id }, true)
    const own = await upload(1, { variant_id }, true)
    expect(await shown()).toEqual({ image: third.url, listed: third.url, variant: own.url })
    const marked = async () =>
      (await media.getBaseProductMedia(product_id, shop.id)).map((one) => [one.id, one.is_primary])
    // Adding `third` as the main picture took the mark from `first`. The rows come by position,
    // not in the order of adding, and the variant's own picture isn't among them.
    expect(await marked()).toEqual([
      [first.id, false],
      [second.id, false],
      [third.id, true],
    ])
    // Four files of 100 bytes each.
    expect(await stored()).toBe(before + 400)

    await media.deleteProductMedia(third.id, shop.id)
    // `first` moves up because it has the lowest position of those left, although `second` was
    // added earlier. The variant's picture doesn't change.
    expect(await shown()).toEqual({ image: first.url, listed: first.url, variant: own.url })
    expect((await backend.fetch(third.url)).status).toBe(404)
    await media.setPrimaryMedia(second.id, shop.id)
    expect(await shown()).toMatchObject({ image: second.url, variant: own.url })

    // A file that something else shows stays until that lets go of it too.
    await backend.database.query('update products set online_description = $1 where id = $2', [
      own.url,
      product_id,
    ])
    await media.deleteProductMedia(own.id, shop.id)
    expect(await shown()).toMatchObject({ variant: null })
    expect((await backend.fetch(own.url)).status).toBe(200)
    // Of the four files only `third` is gone. The one of `own` is still shown in the description,
    // so its 100 bytes keep counting although its media row has been deleted.
    expect(await stored()).toBe(before + 300)
    expect(await media.getVariantMedia(variant_id, shop.id)).toEqual([])
  })

  // The product starts with the picture `old`. If no size has a picture that differs from it, the
  // size that repeats it is cleared. With `blue` beside it, the sizes have pictures of their own
  // and both keep them, `old` included.
  test.each([
    [
      ['old', null],
      [null, null],
    ],
    [
      ['old', 'blue'],
      ['old', 'blue'],
    ],
  ])('with a new main picture, sizes whose own pictures are %j have %j', async (own, kept) => {
    const product_id = await add('products', { name: 'Cap', image: 'old' })
    // The index in the `sku` lets the query below return the sizes in the order of `own`.
    for (const [at, image] of own.entries())
      await add('product_variants', { product_id, sku: `${product_id} ${at}`, price: 1, image })
    const fields = { product_id, url: 'new', media_type: 'image', is_primary: true } as const
    await media.addProductMedia(fields, shop.id)
    const sizes = await backend.database.query(
      'select image from product_variants where product_id = $1 order by sku',
      [product_id],
    )
    expect(sizes.map(({ image }) => image)).toEqual(kept)
  })

  test.each(['products', 'product_variants'])(
    'in %s an address written by hand leads the gallery',
    async (table) => {
      const product_id = await add('products', { name: 'Jug' })
      const variant_id = await variantOf(product_id)
      // Picks the row whose `image` is changed, the owner of the media and the function that reads
      // the gallery, so that products and variants go through the same steps.
      const [id, owner, read] =
        table === 'products'
          ? [product_id, { product_id }, media.getBaseProductMedia]
          : [variant_id, { variant_id }, media.getVariantMedia]
      await media.addProductMedia({ ...owner, url: 'a.png', media_type: 'image', is_primary: true }, shop.id)
      const galleryAfter = async (image: string | null) => {
        // Writes the column directly, past `addProductMedia`. An address that is new to the
        // gallery has to join it and lead; clearing the column takes the mark away but leaves both
        // pictures in place.
        await backend.database.query(`update ${table} set image = $1 where id = $2`, [image, id])
        return (await read(id, shop.id)).map(({ url, is_primary }) => (is_primary ? `${url} leads` : url))
      }
      expect(await galleryAfter('b.png')).toEqual(['a.png', 'b.png leads'])
      expect(await galleryAfter('a.png')).toEqual(['a.png leads', 'b.png'])
      expect(await galleryAfter(null)).toEqual(['a.png', 'b.png'])
    },
  )

  test('units are sold and removed only while they are available', async () => {
    const variant_id = await variantOf(await add('products', { name: 'Phone' }))
    // No status is given, and the unit is expected to count as available.
    const free = await add('barcode_inventory', { variant_id, barcode: 'A1' })
    const sold = await add('barcode_inventory', { variant_id, barcode: 'B2', status: 'sold' })
    expect(await units.checkBarcodeAvailability('A1', shop.id)).toMatchObject({
      available: true,
      item: { id: free },
    })
    expect(await units.checkBarcodeAvailability('B2', shop.id)).toMatchObject({
      available: false,
      item: { id: sold },
      reason: 'Barcode is sold',
    })
    // Removing the sold unit doesn't throw; it just has no effect. Afterwards `A1` can't be found,
    // while `B2` is still listed for its variant.
    for (const id of [free, sold]) await units.removeUnitBarcode(id, shop.id)
    expect(await units.checkBarcodeAvailability('A1', shop.id)).toEqual({
      available: false,
      reason: 'Barcode not found in inventory',
    })
    expect((await units.getVariantBarcodes(variant_id, shop.id)).map(({ id }) => id)).toEqual([sold])
  })
})
