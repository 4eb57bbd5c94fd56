/*
 * Runs the store settings service against a test backend with two shops, to check partial saves,
 * the handling of secrets and the limits of a role. The backend and its rows are shared by all
 * tests, so their order matters: the last test expects the cash flag that the first one saved. The
 * user is set back to the shop's own token before each test.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
let rival: Shop
let settings: typeof import('./store-settings-service.ts')

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
  for (const store of [shop, rival])
    await backend.database.query(`select app.provision_store($1, 'retail')`, [store.id])
  // Imported only once openTestApp has resolved, so the service loads into a test app that is
  // already set up.
  settings = await import('./store-settings-service.ts')
})
afterAll(() => backend.close())
beforeEach(() => {
  // The service logs some failures before it rethrows them, and the tests below provoke such
  // failures on purpose.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  actAs(backend, shop.token)
})

/**
 * The store's id is part of the secret's name, so the shop and its rival get separate secrets.
 */
const secretOf = async (store: Shop) => {
  const [secret] = await backend.database.query<{ id: string }>(
    `select app.keep_secret('stripe_secret_key_' || $1::text, 'sk_live') as id`,
    [store.id],
  )
  return secret?.id ?? ''
}

describe('the settings of a store', () => {
  test('keep what a save leaves out, and are read back at once', async () => {
    const reference = await secretOf(shop)
    await settings.updatePaymentSettings(shop.id, {
      cash: true,
      maximum_amount: 500,
      stripe_secret_key_vault_id: reference,
    })
    // Names only mpesa, so cash can be true in the answer only if the first save was kept. The
    // rival's id among the settings must not redirect the write.
    const answer = await settings.updatePaymentSettings(shop.id, { mpesa: true, store_id: rival.id })
    expect(answer).toMatchObject({ store_id: shop.id, cash: true, mpesa: true })
    // The answer to a save leaves out the vault reference, while the read below does return it.
    expect(answer).not.toHaveProperty('stripe_secret_key_vault_id')
    // This read goes through the settings cache, so it also shows that the save has refreshed it.
    expect(await settings.getPaymentSettings(shop.id)).toMatchObject({
      cash: true,
      mpesa: true,
      maximum_amount: 500,
      stripe_secret_key_vault_id: reference,
      mpesa_callback_url: 'http://merovant.test/functions/v1/mpesa-callback',
    })
    await settings.updatePrinterSettings(shop.id, { paper_size: '58mm' })
    expect(await settings.getPrinterSettings(shop.id)).toMatchObject([{ paper_size: '58mm' }])
    // No invoice settings were saved, and that gives an empty list, not an error.
    expect(await settings.getInvoiceSettings(shop.id)).toEqual([])
  })

  test("never answer a secret, nor take another store's", async () => {
    await backend.database.query(
      `insert into integration_settings (store_id, email_password, email_host) values ($1, 'hunter2', 'mail')`,
      [shop.id],
    )
    const [row] = await settings.getIntegrationSettings(shop.id)
    expect(row).toMatchObject({ email_host: 'mail' })
    // The whole row is searched as text, so the password would be found under any column name.
    expect(JSON.stringify(row)).not.toContain('hunter2')
    const stolen = { stripe_secret_key_vault_id: await secretOf(rival) }
    // 42501 is PostgreSQL's code for insufficient privilege.
    await expect(settings.updatePaymentSettings(shop.id, stolen)).rejects.toMatchObject({ code: '42501' })
  })

  test('are changed by those who may manage them', async () => {
    // A cashier may read the payment settings of their own shop, but may neither change its
    // printer settings nor read those of the rival.
    actAs(backend, await addEmployee(backend, shop, 'cashier'))
    await expect(settings.updatePrinterSettings(shop.id, { copies: 9 })).rejects.toMatchObject({
      code: '42501',
    })
    await expect(settings.getPaymentSettings(rival.id)).rejects.toMatchObject({ code: 'forbidden' })
    expect(await settings.getPaymentSettings(shop.id)).toMatchObject({ cash: true })
  })
})
