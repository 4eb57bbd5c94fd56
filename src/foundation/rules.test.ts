/*
 * Pins down rules that the rest of the app leans on: store codes, passwords, section labels,
 * titles, deployment flags, rights over other users, error texts and recovery links. Most tests
 * are tables whose rows hold the input and the exact expected result, so a changed wording or
 * order of rules shows up as one failing row. The tests call the functions directly and share
 * nothing but the constant role list and one error title.
 */
import { expect, test } from 'vitest'
import { recoveryTarget } from './auth/recovery-link-redirect.tsx'
import { explainBackendError } from './backend/backend-errors.ts'
import { resolveDeploymentFlags } from './deployment/deployment-flags.ts'
import { composeDocumentTitle, getRouteSectionLabel } from './deployment/document-title.ts'
import { deriveStoreCode } from './store/store-code.ts'
import { validatePassword } from './users/password-rules.ts'
import { canManageUser, getRoleHierarchyLevel } from './users/role-levels.ts'

// With enough letters the code is the first six, without apostrophe or space: Bob's Shop gives
// BOBSSH. Shorter names give three letters and 001, consonants ahead of vowels, so Ace becomes C,
// A, E. X fills the gaps, as in AXX001, and a name with neither letters nor digits falls back to
// STO001.
test.each([
  ["Bob's Shop", 'BOBSSH'],
  ['My Shop', 'MYSHOP'],
  ['Ace', 'CAE001'],
  ['Ace Co', 'CAE001'],
  ['A1', 'AXX001'],
  ['12', 'XXX001'],
  ['Café Olé', 'CFA001'],
  ['  —  ', 'STO001'],
])('the store "%s" gets the code %s', (name, code) => {
  expect(deriveStoreCode(name)).toBe(code)
})

// Length alone doesn't make a password strong: fourteen characters without a symbol stay medium,
// while twelve with an exclamation mark are strong. The last two rows mark the edge of what counts
// as a symbol: a backslash does, but a space, a backtick and a tilde do not. A medium password is
// still valid.
test.each([
  ['abc', 'weak', 3],
  ['Abcdefg1', 'medium', 0],
  ['Abcdefghijklm1', 'medium', 0],
  ['Abcdefghij1!', 'strong', 0],
  ['Abcdefghijk1 `~', 'medium', 0],
  ['Abcdefghijk1\\', 'strong', 0],
])('the password %s is %s', (password, strength, faults) => {
  expect(validatePassword(password)).toMatchObject({ strength, valid: faults === 0 })
  expect(validatePassword(password).errors).toHaveLength(faults)
})

// A record's id after the section doesn't change the label, and the bare prefix yields the home
// label passed as third argument. Labels can differ from the path's own word, as clients and
// Merchants do.
test.each([
  ['/app/b2b/quotes', '/app', 'RFQs & Quotes'],
  ['/app/orders/0b6b3c1e-9c1e-4d5e-8f00-1234567890ab', '/app', 'Orders'],
  ['/app', '/app', 'Dashboard'],
  ['/agency/clients', '/agency', 'Merchants'],
  ['/super/error-logs', '/super', 'Error Logs'],
  ['/sales/new-returns/42', '', 'Sales'],
])('%s lies in the section "%s · %s"', (path, prefix, section) => {
  expect(getRouteSectionLabel(path, prefix, 'Dashboard')).toBe(section)
})

test('a title names the product where no store has a name', () => {
  // A store name of blanks counts as no name.
  expect(composeDocumentTitle('Dashboard', ' ')).toBe('Dashboard · Merovant')
  expect(composeDocumentTitle('', 'Ace')).toBe('Ace')
})

test('an operator’s choices lie over the defaults of the mode', () => {
  const flags = resolveDeploymentFlags('marketplace', { 'advertising.enabled': false, extra: true })
  // The sign-up flag is not among the choices passed in, so its value comes from the mode's
  // defaults. The key `extra` shows that an unfamiliar choice is kept.
  expect(flags).toMatchObject({ 'advertising.enabled': false, extra: true, 'merchants.self_signup': false })
  expect(resolveDeploymentFlags('supplier')['b2b.enabled']).toBe(true)
})

/**
 * The label is in capitals so that the expected reasons show whether a message uses the label or
 * the name.
 */
const role = (name: string, hierarchy_level: number | null, can_manage_subordinates = true) => ({
  name,
  label: name.toUpperCase(),
  hierarchy_level,
  can_manage_subordinates,
})
/**
 * Each entry serves a case: admin has no level of its own and must still rank between staff and
 * owner, manager outranks staff but lacks the right to manage, and Lead has a real level of 0,
 * which must not be taken for a missing one.
 */
const ROLES = [
  role('owner', 5),
  role('admin', null),
  role('manager', 3, false),
  role('Lead', 0),
  role('staff', 1),
]

test.each([
  ['owner', 'admin', undefined],
  ['owner', 'owner', 'Cannot manage users at the same or higher level (OWNER)'],
  ['admin', 'staff', undefined],
  ['Lead', 'staff', 'Cannot manage users at the same or higher level (STAFF)'],
  ['manager', 'staff', 'Your role does not have permission to manage users'],
  ['owner', 'ghost', 'Role information not found'],
])('a person with the role %s managing %s: %s', (actor, target, reason) => {
  // Neither id is that of the owner, `boss`, so the protection of the store's owner stays out of
  // these rows.
  const right = canManageUser({ id: 'a', role: actor }, { id: 't', role: target }, 'boss', ROLES)
  expect(right).toEqual(
    reason ? { canEdit: false, canDelete: false, reason } : { canEdit: true, canDelete: true },
  )
})

test('nobody manages the store’s owner, whatever the levels', () => {
  // By level alone this would be allowed, 5 against 1; the target's id matching the owner's
  // decides first.
  expect(canManageUser({ id: 'a', role: 'owner' }, { id: 'boss', role: 'staff' }, 'boss', ROLES).reason).toBe(
    'Store owner is protected and cannot be modified',
  )
  // Without a role list the level comes from the name, whatever its capitals; developer gets 0.
  expect([getRoleHierarchyLevel('Manager'), getRoleHierarchyLevel('developer')]).toEqual([3, 0])
})

const NO_PERMISSION = 'You do not have permission for this'
// The message alone can mark an error as one of permission, as the first row's code XX shows.
// Names with underscores are made readable, the ERROR prefix is dropped and a hint is appended. An
// error that fits no rule keeps the caller's title and its own text, or a general request to try
// again if it has none.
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
  ['mailbox full', 'Could not resend', 'mailbox full'],
  [{ code: 7 }, 'Could not resend', 'Please try again.'],
])('%o is explained as "%s"', (error, title, description) => {
  const explanation = explainBackendError(error, 'Could not resend')
  // Wrong store counts as a permission error too; only the caller's own title means that it isn't
  // one.
  expect(explanation).toEqual({ title, description, isPermission: title !== 'Could not resend' })
})

// The target keeps the query and the hash, since the hash carries the token. On the reset page
// itself the result is null, or the redirect would repeat.
test.each([
  ['/', '#access_token=t&type=recovery', 'https://mv.test/reset-password?a=1#access_token=t&type=recovery'],
  ['/reset-password', '#access_token=t&type=recovery', null],
  ['/', '#access_token=t&type=magiclink', null],
  ['/', '', null],
])('a link to %s%s leads to %s', (path, hash, target) => {
  expect(recoveryTarget(new URL(`https://mv.test${path}?a=1${hash}`))).toBe(target)
})
