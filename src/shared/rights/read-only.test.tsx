// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { FailedState } from '@/ui/failed-state'
import { click, render } from '@/ui/testing/render'

// Unlike vi.mock, doMock is not hoisted, so it affects only imports that run later.
vi.doMock('@/foundation/auth/use-permissions', () => ({
  usePermissions: () => ({ hasAnyPermission: () => false, loading: false }),
}))
/**
 * Imported dynamically after the mock; a static import would load the real permission hook first.
 */
const { ReadOnlyWithout } = await import('./read-only.tsx')

test('who may only read a form can load it again when that has failed', async () => {
  const retry = vi.fn()
  await render(
    <ReadOnlyWithout permissions={['manage_settings']}>
      <button type="button">Save</button>
      <FailedState onRetry={retry} />
    </ReadOnlyWithout>,
  )
  // Matches buttons inside the disabled fieldset, so the retry button must be rendered outside it
  // to be missing here.
  const lockedButtons = [...document.querySelectorAll('fieldset:disabled button')]
  expect(lockedButtons.map((button) => button.textContent)).toEqual(['Save'])
  await click('button', 'Try again')
  expect(retry).toHaveBeenCalledOnce()
})
