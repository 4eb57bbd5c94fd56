/*
 * Follows one unlock request through its failures to its success, with a local server in the
 * provider's place. The audit table is read after the failures and again at the end, so the steps
 * depend on their order.
 */
import { expect, test } from 'vitest'
import { openTestBackend } from '../testing/backend.ts'
import { addOperator } from '../testing/operators.ts'
import { postAs } from '../testing/post-as.ts'
import { openStandIn } from '../testing/stand-in.ts'

test('passes known actions on to the generator, and audits an unlock only when it happened', async () => {
  const backend = await openTestBackend()
  const quarro = await openStandIn({ 'POST /admin': () => ({ result: { unlocked: true } }) })
  const { token } = await addOperator(backend, ['quarro_admin'])
  const ask = (body: object) => postAs(backend, token, 'functions/v1/quarro-admin', body)
  const audit = () => backend.database.query('select action, target_id, payload from super_admin_audit')
  const unlock = { action: 'quarro_user_unlock', user_id: 'u1', reason: 'Phoned' }

  // The error has to name the setting that is absent, so that an operator knows what to set.
  expect((await ask(unlock)).body.error.message).toContain('QUARRO_URL')
  backend.settings.providerUrls.quarro = quarro.url
  backend.settings.quarroKey = 'secret'
  expect((await ask({ action: 'delete_everything' })).status).toBe(400)
  quarro.failNext('refuse')
  expect((await ask(unlock)).body).toHaveProperty('error')
  // Neither the unconfigured, the unknown nor the refused request may leave an audit row.
  expect(await audit()).toEqual([])

  expect((await ask(unlock)).body).toEqual({ result: { unlocked: true } })
  // The match is partial, so the `operator_id` that the function adds needs no mention.
  expect(quarro.requests.at(-1)).toMatchObject({ headers: { authorization: 'Bearer secret' }, json: unlock })
  expect(await audit()).toEqual([
    { action: 'UNLOCK_QUARRO_USER', target_id: 'u1', payload: { reason: 'Phoned' } },
  ])
  await quarro.close()
  await backend.close()
})
