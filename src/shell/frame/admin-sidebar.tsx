/*
 * Fills the back office's sidebar with what `useMenu` returns: single links first, then the
 * groups. `Sidebar` calls the functions passed to it with `wide`, and brand, links and groups take
 * their full or narrow form from that. The current address, put through `menuPath`, decides which
 * of the single links is marked as active.
 */
import { useLocation } from 'react-router'
import { BrandLogo } from '@/foundation/deployment/brand-logo'
import { useBranding, useNameForLogo } from '@/foundation/deployment/use-branding'
import { NavGroup } from '@/shared/navigation/nav-group'
import { isWithin, menuPath } from '@/shared/navigation/nav-path'
import { Sidebar, SidebarLink, type SidebarProps } from '@/shared/navigation/sidebar'
import { cn } from '@/ui/cn'
import { StoreSelectorButton } from './store-selector-button'
import { useMenu } from './use-menu'

/** Whose back office it is, on the band in the brand's colour. */
function Brand({ wide }: { wide: boolean }) {
  const { branding, isAgency } = useBranding()
  const name = useNameForLogo()
  // A name replaces the logo altogether. The narrow form shows its first character, and spreading
  // the string keeps an emoji or other surrogate pair in one piece, where `name[0]` would cut it
  // in half.
  if (name) {
    return (
      <span className="line-clamp-2 font-semibold text-base text-white leading-tight tracking-tight">
        {wide ? name : [...name][0]}
      </span>
    )
  }
  // The padded box of fixed height needs both an agency and its `logo_url`; in other cases the
  // height is merely capped. The narrow form adds a limit on the width to either.
  return (
    <BrandLogo
      variant={wide ? 'mv-admin' : 'icon'}
      tone="white"
      className={cn(
        'min-w-0 object-contain',
        // An agency has one logo, made for a light ground and often in the very colour of the band.
        isAgency && branding.logo_url ? 'h-[2.5rem] rounded-md bg-surface p-1.5' : 'max-h-[2rem]',
        !wide && 'max-w-[3.5rem]',
      )}
    />
  )
}

/** The back office's main menu. */
export function AdminSidebar({ onExpandedChange }: Pick<SidebarProps, 'onExpandedChange'>) {
  // A group's name is both its React key and part of its `storageKey`, so names must differ, and a
  // renamed group no longer finds what was stored under the old name.
  const { links, groups } = useMenu()
  const path = menuPath(useLocation().pathname)
  return (
    <Sidebar
      head={(wide) => <Brand wide={wide} />}
      drawerLead={<StoreSelectorButton className="mb-3 w-full" />}
      onExpandedChange={onExpandedChange}
    >
      {({ wide, onNavigate }) => (
        <>
          {links.map((item) => (
            <SidebarLink
              key={item.to}
              item={item}
              active={isWithin(path, item.to)}
              wide={wide}
              onNavigate={onNavigate}
            />
          ))}
          {groups.map(({ name, icon, links: children }) => (
            <NavGroup
              key={name}
              name={name}
              icon={icon}
              isExpanded={wide}
              onNavigate={onNavigate}
              storageKey={`mv-nav-group:${name}`}
            >
              {children}
            </NavGroup>
          ))}
        </>
      )}
    </Sidebar>
  )
}
