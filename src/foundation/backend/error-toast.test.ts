/*
 * Checks how `showErrorToast` words a failure: each case shows one toast and compares its title
 * and description with what `takeToasts` hands over.
 */
import { expect, test } from 'vitest'
import { takeToasts } from '@/ui/toast'
import { type ErrorToast, showErrorToast } from './error-toast'

const DELETED = { code: 'P0002', message: 'This has been deleted meanwhile.' }
// For a deleted record the reason replaces the invitation to try again, in the title or the
// description; a description without that invitation stays, as does a toast for other errors.
test.each<[string, unknown, ErrorToast, string, string | undefined]>([
  ['a title', DELETED, 'Failed to save. Please try again.', 'Failed to save', DELETED.message],
  [
    'a description',
    DELETED,
    { title: 'Error', description: 'Failed to save. Please try again.' },
    'Error',
    `Failed to save. ${DELETED.message}`,
  ],
  ['a reason of its own', DELETED, { title: 'Error', description: 'It is gone.' }, 'Error', 'It is gone.'],
  ['what may pass', new Error('Busy'), { title: 'Please try again.' }, 'Please try again.', undefined],
])(
  'a failure with %s asks to try again only where that can help',
  (_, error, message, title, description) => {
    showErrorToast(error, message)
    expect(takeToasts()).toMatchObject([{ title, description }])
  },
)
