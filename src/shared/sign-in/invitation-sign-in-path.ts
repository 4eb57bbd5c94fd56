/**
 * Signing in leads back to the invitation. If that has been used, perhaps by an attempt whose answer got lost, it leads on:
 * `next` asks to sign in if need be.
 */
export const invitationSignInPath = (invitation: string, failure: Error | null, next: string): string =>
  failure?.message.includes('already been used') ? next : `/login?redirect=${encodeURIComponent(invitation)}`
