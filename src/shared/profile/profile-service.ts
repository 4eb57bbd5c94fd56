/*
 * Saves the changes made on the profile page: name and picture go to the user's record and the
 * locally stored copy, a new password to the password service. Both functions throw on failure,
 * which the forms' mutations rely on.
 */
import { changePassword } from '@/foundation/auth/password-service'
import { writeLocal } from '@/foundation/runtime/local-storage'
import { readStoredUser } from '@/foundation/users/stored-user'
import { updateUser } from '@/foundation/users/user-service'
import { uploadUserAvatar } from '@/services/media/stored-images'

export interface ProfileChanges {
  name: string
  /** Blank keeps the stored picture. */
  avatar: string
  pendingFile?: File
}

export async function saveProfile(userId: string | undefined, changes: ProfileChanges): Promise<void> {
  if (!userId) throw new Error('User not found. Please log in again.')
  const { name, pendingFile } = changes
  // Uploaded first because the update needs its URL; if the upload fails, the user's record stays
  // untouched.
  const avatar = pendingFile ? (await uploadUserAvatar(userId, pendingFile)).url : changes.avatar
  const savedUser = await updateUser(userId, {
    name,
    updated_at: new Date().toISOString(),
    ...(avatar && { avatar }),
  })
  // Merged over the stored copy, so fields missing from `savedUser` survive.
  writeLocal('user', JSON.stringify({ ...readStoredUser(), ...savedUser }))
}

export async function savePassword(userId: string | undefined, current: string, next: string): Promise<void> {
  if (!userId) throw new Error('User not found')
  const { success, error } = await changePassword(userId, current, next)
  // Turns a refusal that comes back as a result into a throw.
  if (!success) throw new Error(error || 'Failed to change password')
}
