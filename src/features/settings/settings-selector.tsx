/*
 * Lets a person move between the settings sections, in one of two layouts chosen by the width of
 * the window. Both layouts take the same props and draw links, so a choice changes the address,
 * and the section prop then comes back from there with the new value. The only state held here is
 * whether the drop-down is open.
 */
import { ChevronDown } from 'lucide-react'
import { Fragment, useState } from 'react'
import { Link } from 'react-router'
import { cn } from '@/ui/cn'
import { inputStyles } from '@/ui/input'
import { Popover } from '@/ui/popover'
import { useFadingBar } from '@/ui/use-fading-bar'
import { useMediaQuery } from '@/ui/use-media-query'
import type { visibleSettingsGroups } from './settings-tabs'

export interface SettingsSelectorProps {
  /** The address of the settings, without a section. */
  prefix: string
  /**
   * The id as it stands in the address; it need not be among the tabs in groups.
   */
  section: string
  /**
   * Already filtered for the person, so neither layout checks rights again.
   */
  groups: ReturnType<typeof visibleSettingsGroups>
}

/** The sections: a strip of tabs on wide screens, else a drop-down. */
export function SettingsSelector(props: SettingsSelectorProps) {
  // Only one layout is mounted at a time. Crossing 1280px swaps them, and a drop-down that was
  // open is closed when it comes back.
  return useMediaQuery('(min-width: 1280px)') ? <Strip {...props} /> : <DropDown {...props} />
}

function Strip({ prefix, section, groups }: SettingsSelectorProps) {
  // className is taken out of the hook's props so that cn can merge it with the strip's own
  // classes. Left in the spread, it would be overwritten by the className that follows.
  const { className, ...bar } = useFadingBar(section)
  // The divider is drawn before each group but the first, so none stands at either end. Links use
  // replace: going through five tabs leaves one history entry, and Back leaves the settings at
  // once.
  return (
    <nav
      {...bar}
      aria-label="Settings"
      className={cn('flex items-center gap-2.5 shadow-[inset_0_-1px_0_var(--mv-line)] 2xl:gap-4', className)}
    >
      {groups.map(({ group, tabs }, at) => (
        <Fragment key={group}>
          {at > 0 && <span aria-hidden="true" className="h-5 w-px shrink-0 bg-line" />}
          {tabs.map(({ id, name, icon: Icon }) => (
            <Link
              key={id}
              replace
              to={`${prefix}/${id}`}
              data-tab={id}
              aria-current={id === section ? 'page' : undefined}
              className={cn(
                'focus-ring-inside flex h-10 shrink-0 items-center gap-1 rounded-t-md border-b-2 font-medium text-[0.8125rem]',
                id === section
                  ? 'border-brand-600 text-ink'
                  : 'border-transparent text-ink-soft hover:text-ink',
              )}
            >
              <Icon aria-hidden="true" className="size-3.5" />
              {name}
            </Link>
          ))}
        </Fragment>
      ))}
    </nav>
  )
}

function DropDown({ prefix, section, groups }: SettingsSelectorProps) {
  // Held here and not left to the popover, because following a link has to close it: the settings
  // stay on screen after the change of address, so nothing else would.
  const [open, setOpen] = useState(false)
  const tabs = groups.flatMap((group) => group.tabs)
  // An id without a visible tab shows the first tab on the button. The links in the list compare
  // with section itself, so in that case none of them is marked as the current page.
  const shownTab = tabs.find(({ id }) => id === section) ?? tabs[0]
  // Reached only when there are no tabs at all; the button below needs one for its icon, name and
  // description.
  if (!shownTab) return null
  // The button shows the current name and description, and the list repeats the groups with their
  // headings. Its width follows the trigger through the variable that Radix sets on the popover.
  return (
    <div className="flex flex-col gap-1.5">
      <span id="settings-category" className="font-medium text-ink text-sm">
        Settings Category
      </span>
      <Popover
        open={open}
        onOpenChange={setOpen}
        label="Settings Category"
        className="w-(--radix-popover-trigger-width) p-1"
        trigger={
          <button
            type="button"
            aria-describedby="settings-category"
            className={cn(inputStyles('lg'), 'flex items-center gap-2.5 text-left text-sm')}
          >
            <shownTab.icon aria-hidden="true" className="size-4 shrink-0 text-ink-faint" />
            <span className="min-w-0 flex-1 truncate">
              <span className="font-medium">{shownTab.name}</span>
              <span className="text-ink-soft">{` - ${shownTab.description}`}</span>
            </span>
            <ChevronDown aria-hidden="true" className="size-4 shrink-0 text-ink-faint" />
          </button>
        }
      >
        <nav aria-label="Settings">
          {groups.map((group) => (
            <Fragment key={group.group}>
              <p className="px-2.5 pt-2.5 pb-1 font-medium text-ink-faint text-xs">{group.group}</p>
              {group.tabs.map(({ id, name, description, icon: Icon }) => (
                <Link
                  key={id}
                  replace
                  to={`${prefix}/${id}`}
                  aria-current={id === section ? 'page' : undefined}
                  onClick={() => setOpen(false)}
                  className={cn(
                    'focus-ring-inside flex items-start gap-2.5 rounded-md px-2.5 py-2 text-sm hover:bg-ink/6',
                    id === section && 'bg-brand-50',
                  )}
                >
                  <Icon aria-hidden="true" className="mt-0.5 size-4 shrink-0 text-ink-faint" />
                  <span className="min-w-0">
                    <span className="block font-medium text-ink">{name}</span>
                    <span className="block text-ink-soft text-xs">{description}</span>
                  </span>
                </Link>
              ))}
            </Fragment>
          ))}
        </nav>
      </Popover>
    </div>
  )
}
