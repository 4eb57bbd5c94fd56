// @vitest-environment happy-dom
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { renderToStaticMarkup } from 'react-dom/server'
import { MemoryRouter, Route, Routes } from 'react-router'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { openTestApp } from '../../../backend/testing/app-client.ts'
import { writeLocal } from '../runtime/local-storage.ts'

const backend = await openTestApp()
/**
 * These modules are imported dynamically so that their code runs after `openTestApp` has resolved;
 * static imports would be evaluated before it.
 */
const { BrandLogo } = await import('./brand-logo.tsx')
const { resolveBranding } = await import('./branding.ts')
const { BrandingProvider } = await import('./branding-provider.tsx')
const { DeploymentConfigProvider } = await import('./deployment-config-provider.tsx')
const { B2BGate, DeploymentFlagGate, DeploymentFlagRoute } = await import('./feature-gates.tsx')
const { StoreProvider } = await import('../store/store-provider.tsx')
afterAll(() => backend.close())

/**
 * Renders into the body itself, and unmounting at the end of the test empties it again. The tests
 * compare the text of the whole body, so a page left over from one case would spoil the next. It
 * has to be called while a test runs, since `onTestFinished` belongs to the current one.
 */
function show(page: ReactNode) {
  const root = createRoot(document.body)
  root.render(page)
  onTestFinished(() => root.unmount())
}

test('on an agency’s host the page takes its name, icon and look, within reason', async () => {
  const brand = { brand_name: 'Tillwise', logo_url: '/tillwise.png', favicon_url: '/tillwise.ico' }
  // Values that test the limits. `#12345` has five digits, so no 500 shade appears in the expected
  // style; the 600 shade loses its blanks and becomes `59 130 246`. The radius of 40 ends as 24px,
  // the font scale of 2 as 1.15, and the spacing, which is no number, is left out.
  const look = {
    palette: { 500: '#12345', 600: ' #3B82F6 ' },
    density: { radius: 40, font_scale: 2, spacing: 'wide' },
  }
  // One statement creates the agency, its live look and two hosts, since the later inserts need
  // the id that the first returns. The page's own hostname is active, so that the provider finds
  // the agency under it; `unproven.test` is still pending.
  await backend.database.query(
    `with agency as (insert into agencies (name, slug, status, brand) values ('T', 't', 'active', $1::text::jsonb) returning id),
       look as (insert into agency_appearance_versions (agency_id, version, state, overrides) select id, 1, 'live', $2::text::jsonb from agency)
     insert into agency_domains (agency_id, host, kind, status)
     select id, host, 'custom', status from agency, (values ($3, 'active'), ('unproven.test', 'pending')) d (host, status)`,
    [JSON.stringify(brand), JSON.stringify(look), window.location.hostname],
  )
  // A host that is registered but pending counts as no agency's.
  expect(await resolveBranding('unproven.test')).toEqual({ is_agency: false })
  const formerLook = { palette: { 700: '#1E3A8A' }, density: { spacing: 1.25 } }
  // A stored look from an earlier visit, with a 700 shade and a spacing. Neither is in the style
  // expected below, so the answer from the backend has to replace the stored look rather than be
  // merged into it.
  writeLocal('branding', JSON.stringify({ is_agency: true, appearance: formerLook }))

  show(
    <BrandingProvider>
      <BrandLogo />
    </BrandingProvider>,
  )
  // The stored branding has no name, so this text can only come from the backend's answer. The
  // rest is read after it.
  await vi.waitFor(() => expect(document.querySelector('img')?.alt).toBe('Tillwise'))
  const attribute = (selector: string, name: string) => document.querySelector(selector)?.getAttribute(name)
  expect([
    document.title,
    attribute('img', 'src'),
    attribute('link[rel="icon"]', 'href'),
    attribute('meta[name="theme-color"]', 'content'),
    attribute('html', 'style'),
  ]).toEqual([
    'Tillwise',
    '/tillwise.png',
    '/tillwise.ico',
    '#3B82F6',
    '--brand-600: 59 130 246; --mv-radius: 24px; --mv-font-scale: 1.15; font-size: 115%;',
  ])
})

// Overrides win over the mode: a marketplace shows ads by default, but the last case switches them
// off and wholesale on.
test.each([
  ['standard', {}, 'Retail, no ads'],
  ['supplier', {}, 'Wholesale, no ads'],
  ['marketplace', {}, 'Retail, ads'],
  ['marketplace', { 'advertising.enabled': false, 'b2b.enabled': true }, 'Wholesale, no ads'],
])('a deployment in the mode %s with %o shows: %s', async (mode, overrides, shown) => {
  // Sets both columns in each case, so that no override from the case before remains.
  await backend.database.query(
    'update deployment_config set mode = $1, feature_overrides = $2::text::jsonb',
    [mode, JSON.stringify(overrides)],
  )
  // Starting at `/`, the index route shows "ads" or redirects to `/super`, the default target,
  // where "no ads" stands. The text therefore also proves that the redirect happened.
  show(
    <MemoryRouter>
      <DeploymentConfigProvider>
        <StoreProvider>
          <B2BGate fallback="Retail, ">Wholesale, </B2BGate>
          <Routes>
            <Route
              index
              element={<DeploymentFlagRoute flag="advertising.enabled">ads</DeploymentFlagRoute>}
            />
            <Route path="/super" element="no ads" />
          </Routes>
        </StoreProvider>
      </DeploymentConfigProvider>
    </MemoryRouter>,
  )
  await vi.waitFor(() => expect(document.body.textContent).toBe(shown))
})

test('an inverted flag gate shows its children while the flag is off, and nothing until that is known', async () => {
  await backend.database.query(`update deployment_config set mode = 'standard', feature_overrides = '{}'`)
  const page = (
    <DeploymentConfigProvider>
      <DeploymentFlagGate flag="advertising.enabled" fallback="no ads, ">
        ads,{' '}
      </DeploymentFlagGate>
      <DeploymentFlagGate flag="advertising.enabled" invert>
        off
      </DeploymentFlagGate>
    </DeploymentConfigProvider>
  )
  // Static rendering runs no effects, so the flags are still loading and both gates render
  // nothing, not even the fallback.
  expect(renderToStaticMarkup(page)).toBe('')
  show(page)
  // With the flag off, the first gate gives its fallback and the inverted one its children.
  await vi.waitFor(() => expect(document.body.textContent).toBe('no ads, off'))
})
