/*
 * Checks portal paths against a stubbed hostname. Only a hostname that starts with `developers.`
 * drops the `/developers` base, so the bare `developers` and `my.developers.test` both keep it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { developerPortalPath } from './developer-portal'

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['example.test', '//apps', '/developers/apps'],
  ['example.test', '/', '/developers'],
  ['developers.example.test', 'apps', '/apps'],
  ['developers.example.test', '', '/'],
  ['developers', 'apps', '/developers/apps'],
  ['my.developers.test', 'apps', '/developers/apps'],
])('on %s the portal path "%s" is %s', (hostname, path, expected) => {
  vi.stubGlobal('window', { location: { hostname } })
  expect(developerPortalPath(path)).toBe(expected)
})
