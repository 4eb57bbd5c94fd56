/*
 * Runs the application module against a test backend, acting as the owner of a newly opened shop.
 * The first test is one long story: it adds templates step by step, checks which one an applicant
 * gets, then files an application and reads back the stored row. Its steps build on each other and
 * can't be reordered. The tables after it check single answers without touching the database.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { openShop } from '../../../backend/testing/shops.ts'
import type { TemplateField } from './merchant-applications.ts'

let backend: TestBackend
let applications: typeof import('./merchant-applications.ts')
let categories: { id: string; name: string }[]

beforeAll(async () => {
  backend = await openTestApp()
  // The module is loaded once the test backend is open; the import at the top brings in its types
  // alone.
  applications = await import('./merchant-applications.ts')
  const { listActiveCategories } = await import('../taxonomy/platform-categories.ts')
  actAs(backend, (await openShop(backend, 'Corner')).token)
  categories = await listActiveCategories()
})
afterAll(() => backend.close())

/**
 * The key is "q" unless a case overrides it, which is why the expected answers below are all
 * stored under "q".
 */
const field = (type: TemplateField['type'], more: Partial<TemplateField> = {}): TemplateField => ({
  key: 'q',
  label: 'Question',
  type,
  required: false,
  ...more,
})

/**
 * One statement adds the template and its scope, the second insert taking the id from the first.
 * Each template asks one required text question, so an application without an answer to it is
 * refused.
 */
async function template(name: string, scope: string, category?: string, active = true): Promise<string> {
  const [added] = await backend.database.query<{ id: string }>(
    `with template as (
       insert into merchant_onboarding_templates (name, is_active, fields) values ($1, $4, $5::text::jsonb) returning id)
     insert into merchant_template_scopes (template_id, scope, category_id) select id, $2, $3 from template returning template_id as id`,
    [name, scope, category ?? null, active, JSON.stringify([field('text', { required: true })])],
  )
  return added?.id ?? ''
}

test('an applicant gets the questions they picked, else those of their category, else everybody’s', async () => {
  expect(categories.length).toBeGreaterThan(50)
  const [food, toys] = categories.map(({ id }) => id)
  const resolve = async (wanted: { templateId?: string; categoryId?: string }) =>
    (await applications.resolveOnboardingTemplate(wanted))?.name
  // No template exists yet, so this must run before the first one is added.
  expect(await resolve({})).toBeUndefined()

  await template('Everybody', 'all')
  await template('Food', 'category', food)
  const picked = await template('Picked', 'selectable')
  // This one is selectable but inactive, so it must be missing from the list checked below.
  await template('Old', 'selectable', undefined, false)
  expect(await resolve({})).toBe('Everybody')
  expect(await resolve({ categoryId: food })).toBe('Food')
  expect(await resolve({ categoryId: toys })).toBe('Everybody')
  // The picked template wins although the category has one of its own.
  expect(await resolve({ templateId: picked, categoryId: food })).toBe('Picked')
  const selectable = await applications.listSelectableOnboardingTemplates()
  expect(selectable.map(({ name }) => name)).toEqual(['Picked'])

  const application = {
    id: newId(),
    business_name: 'Acme',
    applicant_email: 'ada@shop.co.ke',
    template_id: picked,
  }
  // The refusal comes before anything is inserted, so the same id is still free for the answered
  // application.
  await expect(applications.submitMerchantApplication(application)).rejects.toThrow('"Question" is required.')
  // The stored row must show " yes " trimmed to "yes", and no "other", because the template has no
  // such question.
  const answered = {
    ...application,
    selected_category_id: food,
    field_values: { q: ' yes ', other: 'dropped' },
  }
  const { id } = await applications.submitMerchantApplication(answered)
  const stored = await backend.database.query(
    'select applicant_name, status, selected_category_name, field_values from merchant_applications where id = $1',
    [id],
  )
  expect(stored).toEqual([
    {
      applicant_name: 'ada@shop.co.ke',
      status: 'pending',
      selected_category_name: categories[0]?.name,
      field_values: { q: 'yes' },
    },
  ])
  // Switching the template off makes even an application that was already filed fail when sent
  // again: the template is checked before the insert that would find the repeated id.
  await backend.database.query('update merchant_onboarding_templates set is_active = false where id = $1', [
    picked,
  ])
  await expect(applications.submitMerchantApplication(answered)).rejects.toThrow(
    'The selected application template is unavailable.',
  )
})

describe('an answer', () => {
  test.each([
    [field('checkbox'), undefined, { q: false }],
    [field('checkbox'), 'on', { q: true }],
    [field('number'), '12', { q: 12 }],
    [field('number'), '', {}],
    [field('email'), ' ada@shop.co.ke ', { q: 'ada@shop.co.ke' }],
    [field('select', { options: [] }), 'Anything', { q: 'Anything' }],
  ])('to %j of %j is kept as %j', (question, given, kept) => {
    // An empty number is left out altogether, while a checkbox without an answer is kept as false.
    expect(applications.validateTemplateAnswers([question], { q: given })).toEqual(kept)
  })

  test.each([
    [field('checkbox', { required: true }), false, '"Question" is required.'],
    [field('number'), 'many', '"Question" must be a number.'],
    [field('email'), 'ada', '"Question" must be a valid email address.'],
    [field('select', { options: ['A', 'B'] }), 'C', '"Question" must be one of: A, B.'],
  ])('to %j of %j is refused', (question, given, message) => {
    expect(() => applications.validateTemplateAnswers([question], { q: given })).toThrow(message)
  })
})
