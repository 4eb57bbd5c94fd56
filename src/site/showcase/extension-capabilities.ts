/** What an extension can take over from the built-in provider. */
export const EXTENSION_CAPABILITIES = [
  'Email',
  'SMS',
  'Marketing',
  'Tax',
  'Shipping rates',
  'Sales channels',
  'Payments',
  'Shopper sign-in',
]
