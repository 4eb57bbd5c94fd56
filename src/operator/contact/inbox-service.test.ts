/*
 * Runs the inbox search against a test backend and its database, as an operator who holds only
 * `broadcasts`.
 */
import { expect, onTestFinished, test } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { addOperator } from '../../../backend/testing/operators.ts'

test('a search of the inbox combines with the other filters and cannot add conditions', async () => {
  const backend = await openTestApp()
  onTestFinished(() => backend.close())
  // Imported here and not at the top, so the module loads after the test app is open.
  const { listContactSubmissions } = await import('./inbox-service')
  actAs(backend, (await addOperator(backend, ['broadcasts'])).token)
  await backend.database.query(`insert into contact_submissions (name, email, message, priority)
    values ('Ann', 'a@visitor.test', 'About prices', 'low'), ('Bo', 'b@visitor.test', 'Prices!', 'spam')`)
  // Both messages contain the word, so only the priority leaves Bo out.
  expect(await listContactSubmissions({ search: 'PRICES', priority: 'low' })).toMatchObject([{ name: 'Ann' }])
  expect(await listContactSubmissions({ search: ' ', status: 'spam' })).toMatchObject([{ name: 'Bo' }])
  // Taken as text this matches nothing; read as a filter condition it would return Ann.
  expect(await listContactSubmissions({ search: 'x,name.eq.Ann' })).toEqual([])
})
