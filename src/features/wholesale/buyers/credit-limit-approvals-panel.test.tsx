// @vitest-environment happy-dom
import { QueryClientProvider } from '@tanstack/react-query'
import { expect, test, vi } from 'vitest'
import type { B2BCreditLimitChange } from '@/services/wholesale/buyers-service'
import { render } from '@/ui/testing/render'

/**
 * The mocked hasPermission reads this variable when it is called, not when the mock is set up, so
 * a case can change it just before rendering.
 */
let permissions = ['manage_settings']
// The signed-in user is 'ada' in all the cases; who asked for the change is what varies.
vi.doMock('@/foundation/auth/use-auth', () => ({ useAuth: () => ({ user: { id: 'ada' } }) }))
vi.doMock('@/foundation/auth/use-permissions', () => ({
  usePermissions: () => ({ hasPermission: (name: string) => permissions.includes(name) }),
}))
vi.doMock('@/foundation/money/use-currency', () => ({ useCurrency: () => ({ formatPrice: String }) }))
vi.doMock('@/foundation/store/use-store', () => ({ useStoreId: () => 'shop', useCurrentStore: () => ({}) }))
/**
 * vi.doMock is not hoisted and affects later imports alone, so the panel has to be imported here,
 * after the mocks. A static import at the top would load the real hooks.
 */
const { appQueryClient } = await import('@/foundation/backend/query-client')
const { CreditLimitApprovalsPanel } = await import('./credit-limit-approvals-panel.tsx')

// The columns are the case name, who asked, the permissions held, the number of buttons and the
// title. The last two cases fail one condition each: the first of them is ada's own request, the
// other lacks the permission.
test.each([
  ['a colleague’s raise', 'ben', ['manage_settings'], 2, 'A credit limit is waiting on you'],
  ['one’s own raise', 'ada', ['manage_settings'], 0, 'A credit limit is waiting for a colleague'],
  ['a raise, without the right', 'ben', [], 0, 'A credit limit is waiting for a colleague'],
])(
  'who sees %s is offered to decide on it only if they may',
  async (_, requested_by, held, buttons, title) => {
    permissions = held
    const change = { id: 'raise', requested_by, previous_limit: 100, new_limit: 900 } as B2BCreditLimitChange
    await render(
      <QueryClientProvider client={appQueryClient}>
        <CreditLimitApprovalsPanel pending={[change]} buyerName={() => 'Café'} />
      </QueryClientProvider>,
    )
    expect(document.body.textContent).toContain(title)
    // One undecided change gives two buttons, Approve and Turn down, or a line of text and none.
    expect(document.querySelectorAll('button')).toHaveLength(buttons)
  },
)
