import { expect, test } from 'vitest'
import { explainBackendError, isUnanswered } from './backend-errors.ts'

const NO_PERMISSION = 'You do not have permission for this'
test.each([
  [
    { code: 'XX', message: 'permission denied for function add_sale' },
    NO_PERMISSION,
    'Your role does not allow this action. Ask an owner or administrator for access.',
  ],
  [
    { message: 'this requires the platform_config capability' },
    NO_PERMISSION,
    'This is outside what your operator role covers (platform config). Ask a platform owner to widen your access.',
  ],
  [
    { code: '42501', message: 'ERROR:  only the owner', hint: 'Ask them.' },
    NO_PERMISSION,
    'only the owner Ask them.',
  ],
  [
    { message: 'new row violates row-level security policy for table "user_stores"' },
    NO_PERMISSION,
    'Your role cannot change user stores in this store. Ask an owner or administrator to do it, or to grant you the permission.',
  ],
  [
    { message: 'Access denied: not authorized' },
    'Wrong store',
    'This action does not belong to the store you have open. Switch stores and try again.',
  ],
  [{ message: 'TypeError: Failed to fetch' }, 'Could not resend', 'Check your connection and try again.'],
  [{ message: 'TimeoutError: signal timed out' }, 'Could not resend', 'Check your connection and try again.'],
  [
    { code: 'PGRST116', message: 'Cannot coerce the result to a single JSON object' },
    'Could not resend',
    'This no longer exists, or your role has no access to it.',
  ],
  [
    { code: 'PGRST202', message: 'Could not find the function public.add_sale(id) in the schema cache' },
    'Could not resend',
    'The program has been updated. Reload the page, then try again.',
  ],
  [
    { code: '23505', message: 'duplicate key value violates unique constraint "roles_store_id_name_key"' },
    'Could not resend',
    'There is one with this name or code already.',
  ],
  ['mailbox full', 'Could not resend', 'mailbox full'],
  [{ code: 7 }, 'Could not resend', 'Please try again.'],
])('%o is explained as "%s"', (error, title, description) => {
  const explanation = explainBackendError(error, 'Could not resend')
  expect(explanation).toEqual({ title, description, isPermission: title !== 'Could not resend' })
})

test.each([
  ['without an answer', new TypeError('Failed to fetch'), true],
  ['when the database was lost meanwhile', { code: '08006', message: 'Please try again.' }, true],
  ['that was refused', { code: 'P0001', message: 'The price has changed.' }, false],
])('a write %s: may it have been saved?', (_, error, doubtful) => {
  expect(isUnanswered(error)).toBe(doubtful)
})
