/*
 * Runs the schema on a form built from a draft that holds nothing but a name, with a few fields
 * changed. One table lists what the payload must contain, the other which field is blamed when the
 * form is refused.
 */
import { expect, test } from 'vitest'
import { draftToExtensionForm, type ExtensionForm, extensionFormSchema } from './extension-form'

const submit = (changes: Partial<ExtensionForm>) =>
  extensionFormSchema.safeParse({ ...draftToExtensionForm({ name: 'Mine' }), ...changes })

// `toMatchObject` checks just the keys listed here. In the last row a recipe set to remote still
// comes out as hosted.
test.each<[Partial<ExtensionForm>, object]>([
  [{}, { trigger_event: 'order.created', timeout_ms: null, is_sync: false, provides: null }],
  [{ kind: 'order_validate' }, { trigger_event: null, timeout_ms: 5000, is_sync: true }],
  [{ execution: 'remote', endpoint_url: ' HTTPS://a.example ' }, { endpoint_url: 'HTTPS://a.example' }],
  [
    { execution: 'remote', tier: 'declarative', definition: '{}' },
    { execution: 'hosted', definition: {} },
  ],
])('%o is sent as %o', (changes, payload) => {
  expect(submit(changes).data).toMatchObject(payload)
})

test.each<[Partial<ExtensionForm>, string]>([
  [{ name: ' ' }, 'name'],
  [{ code: ' ' }, 'code'],
  [{ tier: 'declarative', definition: '{' }, 'definition'],
  [{ execution: 'remote', endpoint_url: 'http://a.example' }, 'endpoint_url'],
])('%o is refused at %s', (changes, field) => {
  expect(submit(changes).error?.issues[0]?.path).toEqual([field])
})
