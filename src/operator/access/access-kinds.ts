/** The two kinds of access, each with its tab and its wording. */
export const ACCESS_KINDS = [
  {
    value: 'admins',
    flag: 'is_super_admin',
    label: 'Super Admins',
    noun: 'super admin',
    grant: 'Grant super admin',
    grantHelp: 'User must already have an account in this Deployment.',
    granted: 'is now a super admin.',
    revoke: 'Revoke super admin',
    revokeHelp: '',
    emptyTitle: 'No super admins yet',
    emptyHelp: 'Grant super admin to a user with an account in this Deployment.',
  },
  {
    value: 'developers',
    flag: 'is_developer',
    label: 'Developers',
    noun: 'developer',
    grant: 'Grant developer access',
    grantHelp: 'User will be able to sign in at /developers and submit OAuth app applications.',
    granted: 'now has developer portal access.',
    revoke: 'Revoke developer access',
    revokeHelp: ' Their apps keep working for merchants: switch those off under Developer Apps.',
    emptyTitle: 'No developers yet',
    emptyHelp: 'Grant access to allow users to submit apps via the Developer Portal.',
  },
] as const

/**
 * The literal entries make flag the union of the two column names rather than a string, so it can
 * index the result of listAccess and be passed to setAccess without a cast. A further kind needs
 * its flag added to AccessFlag as well. A filled revokeHelp starts with a space because AccessList
 * appends it straight to a sentence.
 */
export type AccessKind = (typeof ACCESS_KINDS)[number]
