/*
 * Sets up an agency with a host of its own, puts a store under it, and asks for a new password
 * there. The mail's sender, its link and the page the link ends on must all belong to that host.
 */
import { connect, expect, keys, mailTo, openStore, test } from '../support/fixtures.ts'
import { onHost } from '../support/servers.ts'

test('at an agency’s host, a password reset stays under its name and on its host', async ({ page }) => {
  // A random slug gives each run its own host and keeps it apart from agencies left in the
  // database.
  const slug = `agency-${crypto.randomUUID().slice(0, 8)}`
  const service = connect(keys().service)
  const agency = await service
    .from('agencies')
    .insert({ name: 'Harbour', slug, status: 'active' })
    .select('id')
    .single()
    .throwOnError()
  await service
    .from('agency_domains')
    .insert({ agency_id: agency.data.id, host: `${slug}.localhost`, kind: 'subdomain', status: 'active' })
    .throwOnError()
  const { email, id } = await openStore()
  await service.from('stores').update({ agency_id: agency.data.id }).eq('id', id).throwOnError()

  await page.goto(onHost(slug, '/forgot-password'))
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Email').press('Enter')
  const mail = await mailTo(email, 'Choose a new password')
  expect(mail.from?.name).toBe('Harbour')
  const link = mail.text?.match(/http\S+/)?.[0] ?? ''
  expect(link).toContain(onHost(slug))
  await page.goto(link)
  await expect(page).toHaveURL((url) => url.href.startsWith(onHost(slug, '/reset-password')))
})
