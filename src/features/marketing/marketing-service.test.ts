/*
 * Saves campaigns and promotions against a running test backend, then checks both the stored rows
 * and the prepaid balance in the ledger. The backend is opened once, while `shop` is replaced
 * before each test, so balances and lists start empty and the helpers act on the current shop.
 * Most edits go through the marketing service with a snapshot of the row as its editor first saw
 * it. Keeping that snapshot while the stored row moves on is how the tests stage a colleague's
 * edit or a lost answer.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import { answerConflicts } from '@/shared/forms/merged-edits'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import { type CampaignFormValues, campaignValues } from './campaigns/campaign-form'
import { promotionValues } from './promotions/promotion-form'

let backend: TestBackend
let shop: Shop
/**
 * `typeof import` is erased when the types are stripped, so these lines load nothing. The modules
 * themselves arrive in beforeAll, after openTestApp has resolved.
 */
let service: typeof import('./marketing-service')
let campaigns: typeof import('@/services/marketing/campaigns-service')
let restoreRow: typeof import('@/services/soft-deletion').restoreRow

beforeAll(async () => {
  backend = await openTestApp()
  service = await import('./marketing-service')
  campaigns = await import('@/services/marketing/campaigns-service')
  restoreRow = (await import('@/services/soft-deletion')).restoreRow
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  actAs(backend, shop.token)
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

/** Creates the store's one campaign, or edits it. */
async function save(changes: Partial<CampaignFormValues>) {
  // An empty list makes `campaign` null, which sends the service down its create path under a new
  // id. Otherwise the row just read is the base of the edit, so this helper itself never edits
  // from an outdated snapshot.
  const [campaign = null] = await campaigns.getCampaigns(shop.id)
  // The spread order matters: stored values first, then the fixed name and dates, then the
  // changes. An empty `changes` therefore saves the campaign again with the budget it already has.
  const values = {
    ...campaignValues(campaign, 'UTC'),
    name: 'Week',
    startDate: '2020-01-01',
    endDate: '2999-01-01',
    ...changes,
  }
  return service.saveCampaign(shop.id, { id: campaign?.id ?? randomUUID(), values, campaign })
}

/**
 * The cast to float8 gives a number that toBe can compare. A store without the account yields
 * undefined, so an expected 0 can't pass by accident.
 */
const prepaid = async () =>
  (
    await backend.database.query<{ balance: number }>(
      `select balance::float8 from chart_of_accounts where store_id = $1 and account_code = '1401'`,
      [shop.id],
    )
  )[0]?.balance

test('a prepaid budget is posted whole, then only its changes, and none once it is paid as used', async () => {
  // The steps build on one another, on one campaign. Going from 500 to 800.10 posts 300.10, and
  // the empty step posts nothing. In the sixth step the budget stays 900, so saveCampaign computes
  // a change of 0 and posts nothing itself: the 900 has to come from the switch of budget type.
  const steps: [Partial<CampaignFormValues>, number][] = [
    [{ budgetType: 'prepaid', budget: '500' }, 500],
    [{ budget: '800.10' }, 800.1],
    [{}, 800.1],
    [{ budget: '500' }, 500],
    [{ budgetType: 'immediate', budget: '900' }, 0],
    [{ budgetType: 'prepaid' }, 900],
    [{ budgetType: 'immediate' }, 0],
    [{ budgetType: 'prepaid', budget: '700' }, 700],
  ]
  for (const [changes, balance] of steps) {
    // `isBudgetPosted` is also true when there was nothing to post, so the balance on the next
    // line is what proves the amount.
    expect(await save(changes)).toEqual({ isBudgetPosted: true })
    expect(await prepaid()).toBe(balance)
  }
})

test('a deleted campaign gives its prepaid budget back to the bank, and takes it again when it is restored', async () => {
  await save({ budgetType: 'prepaid', budget: '500' })
  // The refused edit must leave the budget at 500, which the restore at the end of this test
  // confirms.
  await expect(save({ budget: '-50' })).rejects.toThrow('cannot be below 0')
  const [{ id } = { id: '' }] = await campaigns.getCampaigns(shop.id)
  await campaigns.deleteCampaign(id, shop.id)
  expect([await prepaid(), await campaigns.getCampaigns(shop.id)]).toEqual([0, []])
  // Once deleted, the campaign rejects both an update and a second deletion, so its budget can be
  // neither changed nor given back twice.
  await expect(campaigns.updateCampaign(id, { budget: 900 }, shop.id)).rejects.toThrow('no longer exists')
  await expect(campaigns.deleteCampaign(id, shop.id)).rejects.toThrow('may already have been removed')
  const owner = backend.client(shop.token)
  const { data } = await owner.rpc('list_restorable_rows', { p_store_id: shop.id, p_table: 'campaigns' })
  expect(data).toMatchObject([{ audit_id: id, label: 'Week' }])
  await restoreRow('campaigns', id, shop.id)
  expect([await prepaid(), await campaigns.getCampaigns(shop.id)]).toMatchObject([500, [{ id }]])
})

test('a budget that a colleague has changed meanwhile is asked about, and posted from the stored one', async () => {
  await save({ budgetType: 'prepaid', budget: '500' })
  const [campaign = null] = await campaigns.getCampaigns(shop.id)
  await save({ budget: '800' })
  // Saves from the snapshot with budget 500 while 800 is stored and 600 is typed, so the budget
  // was changed on both sides. The name was changed on one side and raises no question.
  const saveOlder = () =>
    service.saveCampaign(shop.id, {
      id: campaign?.id ?? '',
      campaign,
      values: { ...campaignValues(campaign, 'UTC'), name: 'Sale', budget: '600' },
    })
  await expect(saveOlder()).rejects.toThrow('Somebody else has changed this')
  // 'theirs' has to come first: it leaves 800 stored, so the second round conflicts again. With
  // 'mine' the change is 600 - 800, and 200 is given back. Counting from the snapshot's 500 would
  // add 100 instead and end at 900.
  for (const [choice, budget] of [
    ['theirs', 800],
    ['mine', 600],
  ] as const) {
    // Answers only if the budget is the sole field asked about. The returned function ends the
    // answering, so that it doesn't reach later saves.
    const stopAnswering = answerConflicts(async (fields) => (fields.join() === 'budget' ? choice : null))
    await saveOlder()
    stopAnswering()
    expect(await campaigns.getCampaigns(shop.id)).toMatchObject([{ name: 'Sale', budget }])
    expect(await prepaid()).toBe(budget)
  }
})

test('an edit from an older list leaves ended what another window ended, and its budget alone', async () => {
  await save({
    budgetType: 'prepaid',
    budget: '500',
    hasTimeRestrictions: true,
    startTime: '09:00',
    endTime: '17:00',
  })
  const [campaign = null] = await campaigns.getCampaigns(shop.id)
  await save({ budget: '800', status: 'ended', startTime: '10:00', channels: ['sms'] })
  // This edit still carries budget 500, as in its snapshot, so the budget is not among the changes
  // and nothing is posted. Comparing it with the stored 800 regardless would give back 300.
  // Channels are combined from both edits instead of being asked about.
  const edited = { ...campaignValues(campaign, 'UTC'), name: 'Last week', channels: ['email'] }
  await service.saveCampaign(shop.id, { id: campaign?.id ?? '', campaign, values: edited })
  expect(await campaigns.getCampaigns(shop.id)).toMatchObject([
    { name: 'Last week', status: 'ended', budget: 800, start_time: '10:00:00', channels: ['sms', 'email'] },
  ])
  expect(await prepaid()).toBe(800)

  const id = randomUUID()
  const kit = (discountedPrice: string) => [{ productId: id, quantity: 1, discountedPrice }]
  const bundle = { type: 'bundle', value: 'Save 5', bundleProducts: kit('95') }
  const values = { ...promotionValues(null, 'UTC'), name: 'Kit', ...bundle }
  const dates = { startDate: '2020-01-01', endDate: '2999-01-01' }
  const promotion = await service.savePromotion(shop.id, {
    id,
    values: { ...values, ...dates },
    promotion: null,
  })
  const stored = promotionValues(promotion, 'UTC')
  // Both saves start from the promotion as first created. The second still carries the old status
  // and the kit at 95, and must not undo the first one's 'ended' and 99.
  for (const changes of [{ status: 'ended', bundleProducts: kit('99') }, { conditions: 'One each' }]) {
    await service.savePromotion(shop.id, { id, promotion, values: { ...stored, ...changes } })
  }
  expect(await service.getListedPromotions(shop.id)).toMatchObject([
    { status: 'ended', conditions: 'One each', bundle_products: kit('99') },
  ])
  // Adds a line to the kit as it was at 95 while 99 is stored. The kit is compared as one field,
  // so this is a conflict although the two edits touch different lines. Choosing 'theirs' drops
  // the added line but keeps the new name.
  const mine = { ...stored, name: 'Kits', bundleProducts: [...stored.bundleProducts, ...kit('5')] }
  await expect(service.savePromotion(shop.id, { id, promotion, values: mine })).rejects.toThrow(
    'Somebody else has changed this',
  )
  const stopAnswering = answerConflicts(async () => 'theirs')
  await service.savePromotion(shop.id, { id, promotion, values: mine })
  stopAnswering()
  expect(await service.getListedPromotions(shop.id)).toMatchObject([
    { name: 'Kits', bundle_products: kit('99') },
  ])
})

test('an edit whose answer was lost posts its change when it is saved again, and once', async () => {
  await save({ budgetType: 'prepaid', budget: '500' })
  const [campaign = null] = await campaigns.getCampaigns(shop.id)
  const id = campaign?.id ?? ''
  // Stands in for the lost attempt: the row gets its 800, but the posting step of saveCampaign
  // never runs.
  await campaigns.updateCampaign(id, { budget: 800 }, shop.id)
  const values = { ...campaignValues(campaign, 'UTC'), budget: '800' }
  // The stored budget equals the typed one, so the service counts from the snapshot: 800 - 500 =
  // 300. The second round computes the same 300, and the balance must stay at 800.
  for (const _ of ['again', 'and again']) {
    await service.saveCampaign(shop.id, { id, campaign, values })
    expect(await prepaid()).toBe(800)
  }
})

test('a new campaign or promotion whose answer was lost is saved once, and its budget posted once', async () => {
  const id = randomUUID()
  const dates = { startDate: '2020-01-01', endDate: '2999-01-01' }
  const values = {
    ...campaignValues(null, 'UTC'),
    ...dates,
    name: 'Week',
    budgetType: 'prepaid',
    budget: '500',
  }
  const tenth = { ...promotionValues(null, 'UTC'), ...dates, name: 'Tenth', value: '10%' }
  // Both rounds send the same id and no earlier row, so each takes the create path and computes a
  // change of 500. The repeat must find the existing rows and add nothing to the balance.
  for (const _ of ['lost', 'again']) {
    expect(await service.saveCampaign(shop.id, { id, values, campaign: null })).toEqual({
      isBudgetPosted: true,
    })
    await service.savePromotion(shop.id, { id, values: tenth, promotion: null })
  }
  expect(await campaigns.getCampaigns(shop.id)).toHaveLength(1)
  expect(await service.getListedPromotions(shop.id)).toHaveLength(1)
  expect(await prepaid()).toBe(500)
})

test('a merchant’s draft is listed, and one that waits for approval is not', async () => {
  // Both rows are drafts, so the status can't tell them apart. The row in ai_action_proposals is
  // what hides the second one.
  await backend.database.query(
    `with p as (insert into promotions (store_id, name, status) values ($1, 'Mine', 'draft'), ($1, 'Proposed', 'draft') returning id, name)
     insert into ai_action_proposals (store_id, target_table, target_id) select $1, 'promotions', id from p where name = 'Proposed'`,
    [shop.id],
  )
  expect(await service.getListedPromotions(shop.id)).toMatchObject([{ name: 'Mine' }])
  const rival = backend.client((await openShop(backend, 'Rival')).token)
  expect((await rival.rpc('proposed_promotion_ids', { p_store_id: shop.id })).error?.code).toBe('42501')
})

test.each([
  ['campaigns', ['reach', 'engagement', 'conversions', 'revenue']],
  ['promotions', ['usage_count', 'revenue']],
] as const)('not even the owner writes the results of %s', async (table, columns) => {
  const rows = () => backend.client(shop.token).from(table)
  const offer = { store_id: shop.id, name: 'Week', start_date: '2020-01-01', end_date: '2999-01-01' }
  // A plain insert succeeds first, so the refusals below come from the added result column. 42501
  // is PostgreSQL's code for insufficient privilege.
  await rows().insert(offer).throwOnError()
  for (const column of columns) {
    const forged = { ...offer, [column]: 9 }
    expect((await rows().insert(forged)).error?.code).toBe('42501')
    expect((await rows().update(forged).eq('store_id', shop.id)).error?.code).toBe('42501')
  }
})

test('a posting that fails is reported and leaves the campaign saved', async () => {
  // The campaign is written before its budget is posted, so with this account inactive the failure
  // comes back as false instead of undoing the save.
  await backend.database.query(
    `update chart_of_accounts set is_active = false where store_id = $1 and account_code = '1002'`,
    [shop.id],
  )
  expect(await save({ budgetType: 'prepaid', budget: '500' })).toEqual({ isBudgetPosted: false })
  expect(await campaigns.getCampaigns(shop.id)).toMatchObject([{ budget: 500 }])
  expect(await prepaid()).toBe(0)
})

test('the delivery status agrees with what sending a scheduled campaign finds', async () => {
  await save({ budget: '100', channels: ['email'], status: 'scheduled' })
  const [campaign] = await campaigns.getCampaigns(shop.id)
  const status = (token = shop.token) =>
    backend.client(token).rpc('store_marketing_delivery_status', { p_store_id: shop.id })
  const expectDelivery = async (can_deliver: boolean) => {
    expect((await status()).data).toEqual({ can_deliver })
    // Sending gives a reason in both cases. Without a provider it stops there; with one it gets as
    // far as looking for customers who agreed to marketing.
    const { reason } = await campaigns.sendCampaign(campaign?.id ?? '', shop.id, newId())
    expect(reason).toMatch(
      can_deliver ? /agreed to marketing/ : /No marketing provider is connected. An owner/,
    )
  }
  await expectDelivery(false)
  await backend.database.query(
    `with e as (insert into merchant_extensions (store_id, name, enabled, tier, kind, execution, is_sync)
       values ($1, 'Mailer', true, 'function', 'automation', 'remote', false) returning id)
     insert into store_provider_selection (store_id, extension_id, interface) select $1, id, 'MarketingProvider' from e`,
    [shop.id],
  )
  await expectDelivery(true)
  // The selection of the provider stays in place, so this shows that a selected extension must
  // also be enabled.
  await backend.database.query('update merchant_extensions set enabled = false where store_id = $1', [
    shop.id,
  ])
  await expectDelivery(false)
  expect((await status((await openShop(backend, 'Rival')).token)).error?.code).toBe('42501')
})

test('the figures count no offer as active that is deleted, past its end or yet to begin, and are not for cashiers', async () => {
  // In each table only A counts as active. Reach and revenue still include the ended campaign B: 3
  // + 4 = 7, and 10.5 with B's null revenue adding nothing.
  await backend.database.query(
    `with c as (insert into campaigns (store_id, name, status, start_date, end_date, reach, revenue)
       values ($1, 'A', 'active', '2020-01-01', '2200-01-31', 3, 10.5), ($1, 'B', 'ended', now(), now(), 4, null),
         ($1, 'C', 'active', '2020-01-01', '2020-01-31', 0, 0), ($1, 'D', 'active', '2200-01-01', '2200-01-31', 0, 0))
     insert into promotions (store_id, name, status, start_date, end_date, deleted_at) values
       ($1, 'A', 'active', null, null, null), ($1, 'B', 'active', null, null, now()), ($1, 'C', 'draft', null, null, null),
       ($1, 'D', 'active', null, '2020-01-31', null), ($1, 'E', 'active', '2200-01-01', '2200-01-31', null)`,
    [shop.id],
  )
  const figures = (token: string) => backend.client(token).rpc('marketing_figures', { p_store_id: shop.id })
  expect((await figures(shop.token)).data).toEqual({
    active_campaigns: 1,
    active_promotions: 1,
    revenue: 10.5,
    reach: 7,
  })
  expect((await figures(await addEmployee(backend, shop, 'cashier'))).error?.code).toBe('42501')
})
