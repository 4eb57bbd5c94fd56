/*
 * Checks the rules of the settings: addresses, visible tabs, notification events, tax codes and
 * printer settings. The last two run against a test backend with one shop that is opened once and
 * shared, so what one test writes is there for the next. Tests that act as someone else have to
 * switch back to the shop's own token.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { BELL_EVENT_KEYS } from '@/services/notifications/bell-events'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import { MERCHANT_NOTIFICATION_EVENTS } from './notifications/notification-events.ts'
import { toPrinterForm, toPrinterRow } from './printer/printer-form.ts'
import { readSettingsPath, visibleSettingsGroups } from './settings-tabs.ts'

let backend: TestBackend
let shop: Shop
/**
 * Only the types are imported up here. The modules themselves are loaded in beforeAll, after the
 * test app has been opened and a user set.
 */
let codes: typeof import('./tax/tax-codes.ts')
let stores: typeof import('@/services/settings/store-settings-service')

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  actAs(backend, shop.token)
  codes = await import('./tax/tax-codes.ts')
  stores = await import('@/services/settings/store-settings-service')
})
afterAll(() => backend.close())

// Covers a bare address, a trailing slash, a prefix before the settings and further segments after
// the section.
test.each([
  ['/settings', '/settings', null],
  ['/settings/', '/settings', null],
  ['/app/settings/tax', '/app/settings', 'tax'],
  ['/settings/tax/more', '/settings', 'tax'],
])('%s lies in %s and names %s', (path, prefix, section) => {
  expect(readSettingsPath(path)).toEqual({ prefix, section })
})

test('sections stand under their headings, each for whom it is', () => {
  // Payouts stay on in each case, so the results differ only by ownership and by the marketplace
  // flag.
  const idsOf = (isOwner: boolean, marketplaceEnabled = true) =>
    visibleSettingsGroups({ isOwner, marketplaceEnabled, hasPayouts: true }).map(({ tabs }) =>
      tabs.map(({ id }) => id),
    )
  expect(idsOf(true)).toEqual([
    ['general', 'earnings', 'onboarding'],
    ['notifications', 'payment', 'printer', 'tax', 'custom-fields'],
    ['workflows', 'webhooks'],
    ['support', 'data-export'],
  ])
  // Onboarding goes with the marketplace, while earnings stays as payouts are still on.
  expect(idsOf(true, false)[0], 'after the marketplace has ended').toEqual(['general', 'earnings'])
  expect(idsOf(false).flat()).not.toEqual(expect.arrayContaining(['earnings']))
  // The last group keeps its heading for someone who is not the owner, since support remains after
  // data-export is gone.
  expect(idsOf(false).at(-1)).toEqual(['support'])
})

test('the bell shows every event that has a switch for it', () => {
  // Collects the merchant events that the bell does not know. Comparing the whole list makes the
  // test fail both when a new gap appears and when one of these is closed.
  const absent = MERCHANT_NOTIFICATION_EVENTS.map(({ key }) => key).filter(
    (key) => !BELL_EVENT_KEYS.includes(key),
  )
  // The first comes as "order_status_changed"; nobody corrects extensions yet, which the other would tell of.
  expect(absent).toEqual(['order_status', 'extension_security_patched'])
})

test('a category takes the platform’s tax code until the store has its own', async () => {
  // Follows one category through the levels: the platform's code, the store's own code, and back
  // again. 'Old' is inactive and so is missing from each result.
  const { database } = backend
  await database.query(
    `insert into categories (store_id, name, active) values ($1, 'Bread', true), ($1, 'Apples', true), ($1, 'Old', false)`,
    [shop.id],
  )
  await database.query(
    `insert into avalara_tax_code_map (category_name, avatax_code) values ('Bread', 'PF01')`,
  )
  // Joins each mapping into one string, such as "Bread,PF01,false", where the last part tells
  // whether the store has set the code itself.
  const mapped = async () =>
    (await codes.getTaxCodeMappings(shop.id)).map(({ categoryName, avataxCode, isOverride }) =>
      [categoryName, avataxCode, isOverride].join(),
    )
  // Bread has an entry in the platform's map; Apples has none and gets the general default.
  expect(await mapped()).toEqual(['Apples,P0000000,false', 'Bread,PF01,false'])
  await codes.saveAvalaraTaxCode(shop.id, 'Bread', 'PF02')
  // The second save replaces the first and is trimmed, so PF03 is expected without its spaces.
  await codes.saveAvalaraTaxCode(shop.id, 'Bread', ' PF03 ')
  expect(await mapped()).toEqual(['Apples,P0000000,false', 'Bread,PF03,true'])
  // A blank code removes the store's own one, and the platform's shows through again.
  await codes.saveAvalaraTaxCode(shop.id, 'Bread', ' ')
  expect(await mapped()).toEqual(['Apples,P0000000,false', 'Bread,PF01,false'])
  // The store's default reaches Apples only; Bread still has a code from the platform's map, which
  // goes first.
  await stores.updateIntegrationSettings(shop.id, { avalara_default_tax_code: 'PC01' })
  expect(await mapped()).toEqual(['Apples,PC01,false', 'Bread,PF01,false'])

  actAs(backend, await addEmployee(backend, shop, 'cashier'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // 42501 is PostgreSQL's code for insufficient privilege: a cashier's save is refused. The
  // console is silenced just before, so the expected error does not clutter the output.
  await expect(codes.saveAvalaraTaxCode(shop.id, 'Bread', 'PF04')).rejects.toMatchObject({ code: '42501' })
  actAs(backend, shop.token)
})

test('printer settings come back as they were typed, empty numbers as 0', async () => {
  // Starts from the form of a store without settings and leaves the margins as they come, so the
  // expected zeros show what blank ones turn into on the way through the row.
  const form = {
    ...toPrinterForm(),
    footer: 'Thank you',
    printerAddress: '10.0.0.9',
    printLogo: false,
    copies: 2,
  }
  await stores.updatePrinterSettings(shop.id, toPrinterRow(form))
  const [row] = await stores.getPrinterSettings(shop.id)
  expect(toPrinterForm(row)).toEqual({ ...form, margins: { top: 0, bottom: 0, left: 0, right: 0 } })
})
