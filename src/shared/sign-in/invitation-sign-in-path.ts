/** Signing in leads back to the invitation, or on if that has been used: the answer to accepting it may have got lost. */
export function invitationSignInPath(invitation: string, failure: Error | null, next: string): string {
  const isUsed = failure?.message.includes('already been used')
  return `/login?redirect=${encodeURIComponent(isUsed ? next : invitation)}`
}
