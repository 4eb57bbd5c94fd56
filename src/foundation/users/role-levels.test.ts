/*
 * Checks who may manage whom with a made-up set of roles, and the levels that role names give.
 */
import { expect, test } from 'vitest'
import { canManageUser, getRoleHierarchyLevel } from './role-levels.ts'

const role = (name: string, hierarchy_level: number | null, can_manage_subordinates = true) => ({
  name,
  label: name.toUpperCase(),
  hierarchy_level,
  can_manage_subordinates,
  permissions: [],
})
/**
 * The admin has no level of its own and takes 4 from its name, while Lead keeps its 0 and so ranks
 * below staff.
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
  // The store's owner is 'boss', which matches neither id, so these rows get past the owner check.
  const right = canManageUser({ id: 'a', role: actor }, { id: 't', role: target }, 'boss', ROLES)
  expect(right).toEqual(
    reason ? { canEdit: false, canDelete: false, reason } : { canEdit: true, canDelete: true },
  )
})

test('nobody manages the store’s owner, whatever the levels', () => {
  // By levels alone 5 against 1 would pass; the target's id decides first.
  expect(canManageUser({ id: 'a', role: 'owner' }, { id: 'boss', role: 'staff' }, 'boss', ROLES).reason).toBe(
    'Store owner is protected and cannot be modified',
  )
  expect([getRoleHierarchyLevel('Manager'), getRoleHierarchyLevel('developer')]).toEqual([3, 0])
})
