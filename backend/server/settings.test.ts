import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { PAYMENT_PROVIDERS } from '../../src/services/payments/payment-methods.ts'
import { urlSettingOf } from './providers/directory.ts'
import { localAddress, readSettings, senderAddress } from './settings.ts'

test.each([
  ['PORT', '70000'],
  ['DEMO', 'maybe'],
  ['DEPLOYMENT_MODE', 'market'],
  ['STOREFRONT_URL', 'https://store.example'],
  ['DATABASE_URL', 'mysql://shop:hidden@host'],
  ['SMTP_URL', 'shop:hidden@host'],
  ['PUBLIC_URL', 'shop.example'],
  ['PUBLIC_URL', 'https://shop.duka.example'],
  ['STRIPE_URL', 'ftp://host'],
  ['MAIL_FROM', 'The Shop'],
  ['MAIL_ALLOWANCE', 'many'],
  ['SECRET_KEY', 'hidden'],
  ['TRUSTED_PROXIES', '10.0.0.0/33'],
  ['BUCKET_URL', 'https://files.example'],
])('a wrong %s is refused by its name, without the password in it', (name, value) => {
  expect(() => readSettings({ [name]: value })).toThrow(new RegExp(`^${name} must be (?!.*hidden)`))
})

test.each([
  ['http://localhost:4000', 'http://shop.localhost:4000'],
  ['https://duka.example', 'https://shop.duka.example'],
  ['https://app.duka.example', 'https://shop.duka.example'],
  ['https://www.duka.example', 'https://shop.duka.example'],
  ['https://app.example', 'https://shop.app.example'],
])('with the back office at %s shoppers are sent to %s', (PUBLIC_URL, address) => {
  expect(readSettings({ PUBLIC_URL, DEMO: 'off' }).storefrontUrl).toBe(address)
})

test.each([
  ['127.0.0.1', 'http://localhost:4000'],
  ['0.0.0.0', 'http://localhost:4000'],
  ['192.168.1.20', null],
])('with HOST=%s a browser on this machine finds the program at %s', (HOST, address) => {
  expect(localAddress(readSettings({ HOST, DEMO: 'off' }))).toBe(address)
})

test.each([
  [{}, 'juma@mail.example'],
  [{ PUBLIC_URL: 'http://192.168.1.20:4000' }, 'juma@mail.example'],
  [{ PUBLIC_URL: 'https://duka.example' }, 'no-reply@duka.example'],
  [{ MAIL_FROM: 'till@duka.example' }, 'till@duka.example'],
  [{ SMTP_URL: 'smtp://juma:pw@mail.example' }, 'no-reply@localhost'],
])('with %o mails come from %s', (env, sender) => {
  const settings = readSettings({
    DEMO: 'off',
    SMTP_URL: 'smtp://juma%40mail.example:pw@mail.example',
    ...env,
  })
  expect(senderAddress(settings)).toBe(sender)
})

test('the documentation names every setting', () => {
  const namesRead = new Set<string>()
  readSettings(new Proxy({}, { get: (_, name) => void namesRead.add(String(name)) }))
  // One line is for all of these.
  for (const provider of PAYMENT_PROVIDERS) namesRead.delete(urlSettingOf(provider))
  const documented = readFileSync('docs/settings.md', 'utf8')
  expect([...namesRead].filter((name) => !documented.includes(`\`${name}\``))).toEqual([])
})
