// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { MemoryRouter, type NavigateFunction, useNavigate } from 'react-router'
import { expect, test } from 'vitest'
import { render } from '@/ui/testing/render'
import { type ProductList, useProductList } from './use-product-list'

/**
 * `Screen` assigns both on every render, so the test always reads the hook's latest result from
 * outside React.
 */
let list: ProductList
let navigate: NavigateFunction

function Screen() {
  list = useProductList()
  navigate = useNavigate()
  return null
}

test('Back undoes a filter, even before the router has taken it in', async () => {
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <MemoryRouter initialEntries={['/products']}>
        <Screen />
      </MemoryRouter>
    </QueryClientProvider>,
  )
  const choose = () => list.go({ categories: ['Beverages'] })
  // Both calls share one `act`, so the step back is asked for while the new address is still only
  // the optimistic one. The list must then settle on the old address.
  await act(async () => {
    choose()
    navigate(-1)
  })
  expect(list.categories).toEqual([])
  // The same filter again, this time settled before the step back.
  await act(async () => choose())
  expect(list.categories).toEqual(['Beverages'])
  await act(async () => navigate(-1))
  expect(list.categories).toEqual([])
})
