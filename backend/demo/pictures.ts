/*
 * Puts a store's logo and product pictures from the goods folder into file storage and records
 * their public addresses in the database. Each file is saved before the row that names it is
 * written, so a failed upload leaves no link to a file that isn't there. The pictures then feed
 * the categories, the subcategories and the store's count of used bytes.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Backend } from '../server/backend.ts'
import { saveFile } from '../server/storage/files.ts'
import { insertRows } from './rows.ts'
import type { Shelves } from './shelves.ts'

/** Gives a store its logo, drawn by `scripts/draw-store-logos.ts`. */
export async function uploadLogo(backend: Backend, store: string, code: string): Promise<void> {
  const bytes = await readFile(join(import.meta.dirname, 'goods/logos', `${code}.png`))
  const name = `logos/${store}/${code}.png`
  const file = {
    bucket: 'media',
    name,
    contentType: 'image/png',
    owner: { store },
    cacheSeconds: 86400,
  } as const
  await saveFile(backend, file, bytes)
  await backend.database.query('update stores set logo_url = $2 where id = $1', [
    store,
    `${backend.settings.publicUrl}/storage/v1/object/public/media/${name}`,
  ])
}

/** Uploads each product's picture, as a merchant would. */
export async function uploadPictures(
  backend: Backend,
  store: string,
  products: Shelves['products'],
): Promise<void> {
  // Files are read and saved side by side; one missing picture rejects the whole batch before
  // anything is written to product_media.
  const media = await Promise.all(
    products.map(async ({ id, slug, name }) => {
      const bytes = await readFile(join(import.meta.dirname, 'goods/pictures', `${slug}.webp`))
      const key = `products/${store}/${id}/${slug}.webp`
      const file = {
        bucket: 'media',
        name: key,
        contentType: 'image/webp',
        owner: { store },
        cacheSeconds: 365 * 86400,
      } as const
      await saveFile(backend, file, bytes)
      return {
        store_id: store,
        product_id: id,
        url: `${backend.settings.publicUrl}/storage/v1/object/public/media/${key}`,
        r2_key: key,
        media_type: 'image',
        position: 0,
        alt_text: name,
        is_primary: true,
        file_size_bytes: bytes.length,
      }
    }),
  )
  // The updates build on each other: products take their image from product_media, and categories
  // and subcategories then copy it from products.
  await backend.database.transaction(async (inside) => {
    await insertRows(inside, 'product_media', media)
    await inside.query(
      'update products p set image = m.url from product_media m where m.product_id = p.id and p.store_id = $1',
      [store],
    )
    // Categories and subcategories show one of their products.
    await inside.query(
      `update categories c set image = (select image from products p where p.category_id = c.id order by p.featured desc, p.name limit 1)
       where c.store_id = $1 and c.active`,
      [store],
    )
    // The branch query pairs each subcategory with itself and everything below it, so a parent
    // without products of its own still finds a picture: with Dark below Beans, Beans can show a
    // product of Dark.
    await inside.query(
      `with recursive branch as (
         select id as top, id from subcategories where store_id = $1
         union all
         select b.top, s.id from branch b join subcategories s on s.parent_id = b.id
       )
       update subcategories s set image = (select p.image from branch b join products p on p.subcategory_id = b.id
         where b.top = s.id order by p.featured, p.name limit 1)
       where s.store_id = $1`,
      [store],
    )
    await inside.query(
      'update stores set storage_bytes = (select sum(file_size_bytes) from product_media where store_id = $1) where id = $1',
      [store],
    )
  })
}
