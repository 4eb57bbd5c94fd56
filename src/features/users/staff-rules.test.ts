/*
 * Pins down the rules for staff roles, permission modules and audit labels with plain data,
 * without rendering or a backend. One shared role table feeds the rights, role-assignment and
 * connection tests, while the module tests build their own small modules and chain results, so
 * that each toggle starts from what the one before it returned.
 */
import { expect, test } from 'vitest'
import { describeAuditAction, describeAuditActor, formatAuditValue } from './activity/audit-labels'
import { describeChanges, toggleModule, withoutAll } from './permission-modules'
import { assignableRoles, canModifyRole, keptConnections, staffRights } from './staff-rights'

/**
 * Two roles have a null level on purpose: the rules must rank them without a number, and the tests
 * below expect an admin to stand above both.
 */
const ROLES = [
  { name: 'owner', hierarchy_level: 5, permissions: ['all'] },
  { name: 'admin', hierarchy_level: 4, permissions: ['view_users'] },
  { name: 'manager', hierarchy_level: 3, permissions: ['view_users'] },
  { name: 'cashier', hierarchy_level: 2, permissions: [] },
  { name: 'custom', hierarchy_level: null, permissions: ['manage_users'] },
  { name: 'bookkeeper', hierarchy_level: null, permissions: ['view_accounting'] },
]

// The third argument of staffRights grants view_activity_log in each case. It counts for
// 'unknown', which has no row in ROLES, but not for 'cashier', whose row holds an empty list. With
// no roles at all, 'admin' has every right and 'manager' none.
test.each([
  ['owner', ROLES, 'users roles activity invites connections'],
  ['admin', ROLES, 'users roles activity'],
  ['manager', ROLES, 'users'],
  ['custom', ROLES, 'users invites'],
  ['cashier', ROLES, ''],
  ['unknown', ROLES, 'activity'],
  ['admin', [], 'users roles activity invites connections'],
  ['manager', [], ''],
])('the rights of %s (case %#)', (role, roles, expected) => {
  // Held rights are joined in the order of the returned object's keys, so reordering those keys
  // breaks the expected strings too.
  const rights = Object.entries(staffRights(role, roles, ['view_activity_log']))
  expect(rights.flatMap(([right, isHeld]) => (isHeld ? right : [])).join(' ')).toBe(expected)
})

test.each([
  ['owner', undefined, true],
  ['owner', 'admin', true],
  ['owner', 'owner', false],
  ['cashier', undefined, false],
])('whether %s who becomes %s leaves API keys behind: %s', (role, next, isTold) => {
  expect(keptConnections({ role, permissions: [] }, ROLES, next) !== '').toBe(isTold)
})

test('roles are given and changed only from above', () => {
  const givenBy = (actor: string) => assignableRoles(ROLES, actor).map(({ name }) => name)
  expect(givenBy('admin')).toEqual(['manager', 'cashier', 'custom', 'bookkeeper'])
  // A custom role may not hand out itself or the other role without a level.
  expect(givenBy('custom')).toEqual(['cashier'])
  const changedBy = (actor: string) =>
    ROLES.map(({ name }) => name).filter((name) => canModifyRole(name, actor))
  expect(changedBy('owner')).toEqual(['admin', 'manager', 'cashier', 'custom', 'bookkeeper'])
  expect(changedBy('admin')).toEqual(['manager', 'cashier', 'custom', 'bookkeeper'])
  // A manager's level 3 is above the cashier's 2, yet rank alone doesn't let them change that
  // role.
  expect(changedBy('manager')).toEqual([])
})

test('a module held in part is completed, then removed, and other permissions stay', () => {
  const module = { id: '', label: '', description: '', permissions: ['view', 'manage'] }
  // 'view' is there already, so the first toggle adds just 'manage'; the second finds the module
  // whole and takes both away.
  const completed = toggleModule(['sell', 'view'], module)
  expect(describeChanges(['sell', 'view'], completed)).toEqual(['Added: manage'])
  expect(toggleModule(completed, module)).toEqual(['sell'])
  expect(toggleModule(['all'], module)).toEqual(['all'])
})

test('a standard role gets back the part of a module that it starts with', () => {
  const returns = { id: '', label: '', description: '', permissions: ['view', 'manage'] }
  const standard = ['sell', 'view']
  const states = [standard]
  // Each pass toggles the previous state: the partial module is completed, then removed, then
  // returns as its standard part, 'view'.
  for (let i = 0; i < 3; i++) states.push(toggleModule(states[i] ?? [], returns, standard))
  expect(states.slice(1)).toEqual([['sell', 'view', 'manage'], ['sell'], ['sell', 'view']])
})

test.each([
  ['a draft is taken back', ['sell', 'view'], ['sell'], ['sell', 'view']],
  ['a standard role starts anew', ['all'], ['sell'], ['sell']],
  ["a store's own role has nothing left", ['all'], undefined, []],
])('without all permissions, %s', (_, saved, standard, expected) => {
  expect(withoutAll(saved, standard)).toEqual(expected)
})

// The labels are computed while this table is built, before any of its tests runs.
test.each([
  [describeAuditAction({ action: 'gift_cards.update', entity_type: 'gift_cards' }), 'updated gift card'],
  [describeAuditAction({ action: 'signed_in', entity_type: null }), 'signed in'],
  [describeAuditActor({ actor_type: 'ai', actor_email: 'a@b.c', metadata: {} }), 'AI assistant'],
  [describeAuditActor({ actor_type: 'system', actor_email: 'a@b.c', metadata: {} }), 'a@b.c'],
  [
    describeAuditActor({ actor_type: 'legacy', actor_email: null, metadata: { legacy_user_name: 'Jo' } }),
    'Jo',
  ],
  [formatAuditValue(false), 'off'],
  [formatAuditValue(0), '0'],
  [formatAuditValue('x'.repeat(61)), `${'x'.repeat(60)}…`],
])('audit label %#', (label, expected) => expect(label).toBe(expected))
