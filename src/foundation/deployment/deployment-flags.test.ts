/*
 * Checks that overrides win over a mode's defaults and may add flags, and that a mode resolves
 * without any overrides.
 */
import { expect, test } from 'vitest'
import { resolveDeploymentFlags } from './deployment-flags.ts'

test('an operator’s choices lie over the defaults of the mode', () => {
  const flags = resolveDeploymentFlags('marketplace', { 'advertising.enabled': false, extra: true })
  expect(flags).toMatchObject({ 'advertising.enabled': false, extra: true, 'merchants.self_signup': false })
  expect(resolveDeploymentFlags('supplier')['b2b.enabled']).toBe(true)
})
