// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { render } from '@/ui/testing/render'
import { NewVersionNotice } from './new-version-notice.tsx'

// Puts back the clock, document.querySelector and fetch, which would otherwise stay replaced for a
// later test.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('a page that stays open learns that the server has another version', async () => {
  const pageWith = (script: string) => `<script type="module" src="/assets/${script}.js"></script>`
  const script = document.createElement('script')
  script.setAttribute('src', '/assets/main-1.js')
  // Makes the component believe that main-1 started the open page.
  vi.spyOn(document, 'querySelector').mockReturnValue(script)
  let served = pageWith('main-1')
  // Builds a new Response per call, because a body can be read once, and picks up the current
  // value of served.
  const fetched = vi.fn(async () => new Response(served))
  vi.stubGlobal('fetch', fetched)
  vi.useFakeTimers()
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <NewVersionNotice />
    </QueryClientProvider>,
  )
  // One second past the ten-minute interval. The initial data still counts as fresh on mounting,
  // so exactly one request is expected.
  await act(() => vi.advanceTimersByTimeAsync(601_000))
  expect(fetched).toHaveBeenCalledOnce()
  expect(document.body.textContent).toBe('')
  served = pageWith('main-2')
  await act(() => vi.advanceTimersByTimeAsync(601_000))
  expect(document.body.textContent).toContain('A new version is ready')
})
