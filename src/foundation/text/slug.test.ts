/*
 * Checks that hyphens at the ends are cut and that a name without letters or digits gives an empty
 * slug.
 */
import { expect, test } from 'vitest'
import { filterSlug, slugify } from './slug'

test('a proposed slug joins the words of the name, and a typed one drops what is not allowed', () => {
  expect(['My Cool App!', '  --Shop__Sync 2.0--', '!?'].map(slugify)).toEqual([
    'my-cool-app',
    'shop-sync-2-0',
    '',
  ])
  expect(filterSlug('My App-2')).toBe('myapp-2')
})
