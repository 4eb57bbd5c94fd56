// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { StoreCustomer } from '@/services/customers/customers-service'
import { click, press, render, type } from '@/ui/testing/render'
import { CheckoutCustomerPicker } from './checkout-customer-picker.tsx'
import { WALK_IN } from './use-checkout'

// Assigned just where the DOM has no such method, so that scrolling to an option can't throw.
Element.prototype.scrollIntoView ??= () => undefined

const CUSTOMERS = ['Gwen Ellison', 'Owen Liang', 'Wen Li'].map((name) => ({
  id: name,
  name,
  email: `${name.replace(' ', '.')}@mail.test`,
  phone: null,
})) as StoreCustomer[]

// All three names contain both "wen" and "li", so the ranking has to put Wen Li first. "el" occurs
// in Gwen Ellison alone.
test.each([
  ['wen li', 'Wen Li'],
  ['li we', 'Wen Li'],
  ['wen el', 'Gwen Ellison'],
])('“%s” and Enter choose %s', async (typed, name) => {
  const choose = vi.fn()
  await render(
    <CheckoutCustomerPicker
      customers={CUSTOMERS}
      selected={WALK_IN}
      onChange={choose}
      onMissing={vi.fn()}
      findNext={() => null}
      disabled={false}
    />,
  )
  await click('combobox', 'Walk-in Customer')
  await type(typed)
  await press('Enter')
  // Ids equal names in this data, so the name is what onChange receives.
  expect(choose).toHaveBeenCalledExactlyOnceWith(name)
})
