import type { Backend } from '../backend.ts'

/** A pattern for the app's origins; this machine has more than one host name. */
const originsOf = (address: string) =>
  address.replace(/[.[\]]/g, '\\$&').replace('//localhost:', '//(?:localhost|127\\.0\\.0\\.1|\\[::1\\]):')

/** Rows hold absolute URLs of uploaded images: they are rewritten when the app's public URL changes. */
export async function followAddress({ database, settings }: Pick<Backend, 'database' | 'settings'>) {
  await database.transaction(async (inside) => {
    const [last] = await inside.query<{ address: string }>('select address from app.last_address')
    if (last?.address === settings.publicUrl) return
    if (last) {
      await inside.query('select app.move_addresses($1, $2)', [originsOf(last.address), settings.publicUrl])
      await inside.query('delete from app.last_address')
    }
    await inside.query('insert into app.last_address (address) values ($1)', [settings.publicUrl])
  })
}
