// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { afterAll, expect, test, vi } from 'vitest'
import { click, render } from '@/ui/testing/render'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { addOperator } from '../../../backend/testing/operators.ts'

/**
 * The panel is imported dynamically after the test app is open. A static import would be hoisted
 * and load the panel's modules first.
 */
const backend = await openTestApp()
afterAll(() => backend.close())
const { RejectionReasonsPanel } = await import('./rejection-reasons-panel.tsx')

test('switching a reason off keeps the words that somebody else has just given it', async () => {
  actAs(backend, (await addOperator(backend)).token)
  const { query } = backend.database
  // Clears the table so that the final check can expect exactly one row.
  await query('delete from marketplace_rejection_reasons')
  await query(`insert into marketplace_rejection_reasons (label, sort_order) values ('Blurry', 1)`)
  const client = new QueryClient()
  await render(
    <QueryClientProvider client={client}>
      <RejectionReasonsPanel />
    </QueryClientProvider>,
  )
  const shown = () => document.querySelector<HTMLInputElement>('[aria-label="Reason"]')?.value
  await vi.waitFor(() => expect(shown()).toBe('Blurry'))
  // Writes past the panel, as another operator would; the row then follows the reload because
  // nothing has been typed in it.
  await query(`update marketplace_rejection_reasons set label = 'Pictures are blurry'`)
  await client.invalidateQueries()
  await vi.waitFor(() => expect(shown()).toBe('Pictures are blurry'))
  await click('button', 'Active')
  await vi.waitFor(() => expect(document.body.textContent).toContain('Inactive'))
  // The click sent is_active without a label. Had it sent one captured from the first load,
  // 'Blurry' would be back here.
  expect(await query('select label, is_active from marketplace_rejection_reasons')).toEqual([
    { label: 'Pictures are blurry', is_active: false },
  ])
})
