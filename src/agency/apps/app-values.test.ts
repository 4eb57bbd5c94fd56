/*
 * Checks which fields appValuesOf sends for different kinds of app, by laying changes over one
 * base form and comparing the whole result.
 */
import { expect, test } from 'vitest'
import { type AppForm, appValuesOf } from './app-values'

const form: AppForm = {
  name: 'Pay',
  provides: '',
  execution: 'remote',
  address: '',
  hasTab: true,
  tabName: '',
  installByDefault: false,
}

// The first row leaves tabName blank, so the tab takes the app's name, 'Pay'. The payment and
// shipping rows keep hasTab true yet expect a null surface, and the hosted row types an address
// that must not be sent.
test.each<[Partial<AppForm>, object]>([
  [{}, { kind: 'automation', surface: { tab: true, name: 'Pay' } }],
  [
    { provides: 'PaymentProvider' },
    { kind: 'payment_adapter', provides: 'PaymentProvider', is_sync: true, fail_mode: 'closed' },
  ],
  [
    { provides: 'ShippingProvider', address: 'https://a.test' },
    { kind: 'shipping_rates', provides: 'ShippingProvider', endpoint_url: 'https://a.test' },
  ],
  [
    { hasTab: false, execution: 'hosted', address: 'https://a.test' },
    { kind: 'automation', execution: 'hosted' },
  ],
])('an app sends only what applies to its kind: %o', (changes, sent) => {
  expect(appValuesOf({ ...form, ...changes })).toEqual({
    name: 'Pay',
    tier: 'function',
    execution: 'remote',
    install_by_default: false,
    surface: null,
    ...sent,
  })
})
