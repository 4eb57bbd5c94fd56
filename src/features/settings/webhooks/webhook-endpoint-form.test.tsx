// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { expect, test, vi } from 'vitest'
import { click, render } from '@/ui/testing/render'
import { WebhookEndpointForm } from './webhook-endpoint-form.tsx'

// The form asks for the store and the B2B state through hooks; fixed answers spare the test their
// providers.
vi.mock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: 'store' }) }))
vi.mock('@/foundation/deployment/use-b2b-enabled', () => ({ useB2BEnabled: () => false }))

test('a form without events leads to the top of their list, which is longer than a phone’s screen', async () => {
  // The empty `events` breaks the schema's minimum of one, while the address passes, so the list
  // is the first invalid field.
  const endpoint = { id: 'endpoint', url: 'https://shop.example/hooks', events: [], enabled: true }
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <WebhookEndpointForm endpoint={endpoint as never} onSecret={() => {}} onClose={() => {}} />
    </QueryClientProvider>,
  )
  await click('button', 'Save Changes')
  // Validation is asynchronous, hence the waiting. The focused element is identified by the text
  // of its label.
  await vi.waitFor(() => expect(document.activeElement?.closest('label')?.textContent).toBe('All events'))
})
