/**
 * Groups single permissions into modules that can be switched as one, and works out what a role
 * holds after each switch. A role's permissions are a flat list of strings, and "all" in it stands
 * for every module. A module's state is never stored but derived from that list: granted, partly
 * granted or absent. The functions return lists and leave their arguments unchanged, so callers
 * can keep the saved list beside an edited one and compare the two.
 */
export interface PermissionModule {
  /**
   * Used as the React key of the checkbox, so it has to be unique.
   */
  id: string
  label: string
  description: string
  /**
   * All of these are needed for the module to count as granted. An empty list would count as
   * granted for everybody, since every() is true for no items.
   */
  permissions: string[]
}

/**
 * Shown in this order. No permission appears in two modules, and that has to stay so: switching
 * one module off removes all its permissions, and would take a shared one from the other module
 * too.
 */
export const PERMISSION_MODULES: PermissionModule[] = [
  {
    id: 'dashboard',
    label: 'Dashboard module access',
    description: 'Can view the main business overview dashboard.',
    permissions: ['view_dashboard'],
  },
  {
    id: 'inventory',
    label: 'Inventory module access',
    description: 'Can manage products, stock, categories, and specifications.',
    permissions: ['view_inventory', 'manage_inventory'],
  },
  {
    id: 'returns',
    label: 'Returns module access',
    description: 'Can view and process returns.',
    permissions: ['view_returns', 'manage_returns'],
  },
  {
    id: 'customers',
    label: 'Customers module access',
    description: 'Can view and manage customers.',
    permissions: ['view_customers', 'manage_customers'],
  },
  {
    id: 'reports',
    label: 'Reports module access',
    description: 'Can view analytical and financial reports.',
    permissions: ['view_reports'],
  },
  {
    id: 'expenses',
    label: 'Expenses module access',
    description: 'Can view and manage expenses.',
    permissions: ['view_expenses', 'manage_expenses'],
  },
  {
    id: 'accounting',
    label: 'Accounting module access',
    description:
      'Can keep the books: see all of them, change accounts and write journal entries. Reports show profit and loss without that.',
    permissions: ['view_accounting'],
  },
  {
    id: 'marketing',
    label: 'Marketing module access',
    description: 'Can view and manage campaigns and promotions.',
    permissions: ['view_campaigns', 'manage_campaigns'],
  },
  {
    id: 'gift_cards',
    label: 'Gift cards module access',
    description: 'Can view and manage gift cards and automation rules.',
    permissions: ['view_gift_cards', 'manage_gift_cards'],
  },
  {
    id: 'collections',
    label: 'Collections module access',
    description:
      'Can see what customers owe and have paid. To change it, also give access to expenses or accounting.',
    permissions: ['view_collections', 'manage_collections'],
  },
  {
    id: 'ecommerce',
    label: 'E-commerce module access',
    description: 'Can view and manage the online store and orders.',
    permissions: ['view_ecommerce', 'manage_ecommerce'],
  },
  {
    id: 'stores',
    label: 'Stores module access',
    description: 'Changes nothing yet. Whoever works in several stores can always switch between them.',
    permissions: ['view_stores', 'manage_stores', 'switch_stores'],
  },
  {
    id: 'users',
    label: 'Users module access',
    description: 'Can view and manage users and roles, and see activity log.',
    permissions: ['view_users', 'manage_users', 'manage_roles', 'view_activity_log'],
  },
  {
    id: 'settings',
    label: 'Settings module access',
    description: 'Can view and manage store settings.',
    permissions: ['view_settings', 'manage_settings'],
  },
]

export const moduleGranted = (held: string[], { permissions }: PermissionModule) =>
  held.includes('all') || permissions.every((permission) => held.includes(permission))

/**
 * Keeps the order of the first list.
 */
const without = (list: string[], others: string[]) => list.filter((value) => !others.includes(value))

/** A part of the module, such as looking at it without changing anything. */
export const modulePartlyGranted = (held: string[], module: PermissionModule) =>
  !moduleGranted(held, module) && module.permissions.some((permission) => held.includes(permission))

/**
 * A module that is held only in part is completed, and one that is held wholly is taken away. The next switch then
 * gives back the part that the standard role of this name starts with: nothing else could.
 */
export function toggleModule(held: string[], module: PermissionModule, standard: string[] = []): string[] {
  // While "all" is held, taking out one module's permissions would change nothing, so the list
  // comes back as it is.
  if (held.includes('all')) return held
  if (moduleGranted(held, module)) return without(held, module.permissions)
  const part = module.permissions.filter((permission) => standard.includes(permission))
  // Wholly granted was dealt with above, so this is true only when nothing of the module is held.
  const isNew = !modulePartlyGranted(held, module)
  // Take the users module with a standard of "view_users". From nothing, the first switch adds
  // just "view_users", the second adds the other three, the third removes all four. Leaving out
  // what is already held prevents duplicates.
  return [...held, ...without(isNew && part.length > 0 ? part : module.permissions, held)]
}

/**
 * What a role that loses "all" goes back to: what it held before, or else what the standard role of its name starts
 * with. No module could give a cashier the till again.
 */
export function withoutAll(saved: string[], standard: string[] = []): string[] {
  // A saved "all" and "view_reports" leaves "view_reports". A saved "all" on its own leaves
  // nothing, so the standard list is used, which is empty if there is none.
  const rest = without(saved, ['all'])
  return rest.length > 0 ? rest : standard
}

/**
 * Compares contents, not order, and gives an empty array when nothing differs. Going from
 * "view_users" to "view_users" and "manage_users" gives the single line "Added: manage_users".
 */
export function describeChanges(before: string[], after: string[]): string[] {
  return Object.entries({ Added: without(after, before), Removed: without(before, after) })
    .filter(([, values]) => values.length > 0)
    .map(([change, values]) => `${change}: ${values.join(', ')}`)
}
