/*
 * Runs the onboarding service against a test backend to check that switching an email off does not
 * write back an older copy of its texts. The service is loaded only after the test app is open,
 * and the one test then acts as the owner of a fresh agency.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAgency } from '../../../backend/testing/agencies.ts'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'

let backend: TestBackend
let service: typeof import('./onboarding-service')

beforeAll(async () => {
  backend = await openTestApp()
  service = await import('./onboarding-service')
})
afterAll(() => backend.close())

test('switching an email off keeps what a colleague has written in it meanwhile', async () => {
  const agency = await openAgency(backend)
  actAs(backend, agency.owner.token)
  const [trigger] = await backend.database.query<{ key: string }>(
    'select key from agency_onboarding_triggers',
  )
  await service.upsertAgencyOnboardingWorkflow(agency.id, {
    trigger_key: trigger?.key ?? '',
    name: 'Welcome',
  })
  const [workflow] = await service.listAgencyOnboardingWorkflows(agency.id)
  const email = { delay_seconds: 0, enabled: true, send_if: null, workflow_id: workflow?.id ?? '' }
  await service.upsertAgencyOnboardingStep(agency.id, {
    ...email,
    newId: randomUUID(),
    subject: 'Hi',
    body: 'A',
  })
  const stepsNow = async () => (await service.listAgencyOnboardingWorkflows(agency.id))[0]?.steps ?? []
  const [shown] = await stepsNow()
  // From here `shown` is the older copy, with subject 'Hi'. The next call stores 'Welcome', and
  // switching off with `shown` must still leave 'Welcome' in place.
  if (!shown) throw new Error('No email')
  await service.upsertAgencyOnboardingStep(agency.id, { ...shown, subject: 'Welcome' })
  await service.setAgencyOnboardingStepEnabled(agency.id, shown, false)
  expect(await stepsNow()).toMatchObject([{ subject: 'Welcome', enabled: false }])
})
