/*
 * Adds a separator and one link for each surface open to the person, apart from the current one.
 */
import { Briefcase, Code, type LucideIcon, ShieldCheck, Store } from 'lucide-react'
import { Link } from 'react-router'
import { type Surface, useSurfaces } from '@/foundation/auth/use-surfaces'
import { MenuItem, MenuSeparator } from '@/ui/menu'

/**
 * A `Record` over every kind, so a new kind of surface fails the type check until it has an icon.
 */
const ICONS: Record<Surface['kind'], LucideIcon> = {
  stores: Store,
  agency: Briefcase,
  operator: ShieldCheck,
  developers: Code,
}

/** For an account menu: the way to the other places where the person works. */
export function SurfaceMenuItems({ current }: { current: Surface['kind'] }) {
  const others = useSurfaces().filter(({ kind }) => kind !== current)
  // Without other surfaces the separator would stand alone, so nothing is drawn at all.
  if (others.length === 0) return null
  return (
    <>
      <MenuSeparator />
      {others.map(({ kind, name, to }) => {
        const Icon = ICONS[kind]
        return (
          <MenuItem key={kind} asChild>
            <Link to={to}>
              <Icon aria-hidden="true" />
              <span className="truncate">{name}</span>
            </Link>
          </MenuItem>
        )
      })}
    </>
  )
}
