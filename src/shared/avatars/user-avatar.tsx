/*
 * Shows a person's picture, or their initials on a tinted circle. Both are hidden from screen
 * readers, so the name has to appear beside it.
 */
import { avatarInitials } from '@/shared/avatars/avatar-initials'
import { cn } from '@/ui/cn'

export interface UserAvatarProps {
  avatar?: string | null
  name?: string | null
  email?: string | null
  /** Its size, 2rem square unless said otherwise. */
  className?: string
}

export function UserAvatar({ avatar, name, email, className }: UserAvatarProps) {
  const shape = cn('size-[2rem] shrink-0 rounded-full', className)
  // An empty address counts as no picture, just like null.
  if (avatar) return <img src={avatar} alt="" className={cn(shape, 'object-cover')} />
  return (
    <span
      aria-hidden="true"
      className={cn(
        'inline-grid select-none place-items-center bg-brand-100 font-semibold text-brand-800 text-xs',
        shape,
      )}
    >
      {avatarInitials(name, email)}
    </span>
  )
}
