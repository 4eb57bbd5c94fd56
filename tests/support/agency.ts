import { randomBytes } from 'node:crypto'
import type { Page } from '@playwright/test'
import { connect, expect, keys, mailTo, signIn } from './fixtures.ts'
import { mailedCode } from './operator.ts'

/** A live agency of the test's own, with its owner. */
async function createAgency() {
  const slug = `agency-${randomBytes(4).toString('hex')}`
  const owner = { email: `${slug}@e2e.test`, password: randomBytes(12).toString('hex') }
  const { data, error } = await connect().auth.signUp(owner)
  if (!data.user) throw error
  const service = connect(keys().service)
  const id = crypto.randomUUID()
  await service.from('agencies').insert({ id, name: 'Harbour Studio', slug, status: 'active' }).throwOnError()
  await service
    .from('agency_domains')
    .insert({ agency_id: id, host: `${slug}.localhost`, kind: 'subdomain', status: 'active' })
    .throwOnError()
  await service
    .from('agency_members')
    .insert({ agency_id: id, user_id: data.user.id, role: 'owner' })
    .throwOnError()
  return { id, slug, owner }
}

/** The link of an agency's invitation. */
export const invitationTo = async (email: string) =>
  /http\S+token=[\w-]+/.exec((await mailTo(email, 'Join')).text ?? '')?.[0] ?? ''

/** Gives the mailed code on the page that asks for it. */
export async function enterAgencyCode(page: Page, email: string): Promise<void> {
  await expect(page.getByText('We emailed you a sign-in code.')).toBeVisible()
  await page.getByLabel('Code').fill(await mailedCode(email))
  await page.getByRole('button', { name: 'Verify' }).click()
  await expect(page.getByText('Agency portal')).toBeAttached()
}

/** Signs the owner of a new agency in, gives the mailed code and opens the path. */
export async function signInAgency(page: Page, path = '/agency') {
  const agency = await createAgency()
  await signIn(page, agency.owner, path)
  await enterAgencyCode(page, agency.owner.email)
  return agency
}
