import { User } from 'lucide-react'
import { type ComponentProps, type ReactNode, useRef, useState } from 'react'
import { Link, Outlet, useLocation } from 'react-router'
import { AccountMenu } from '@/shared/navigation/account-menu'
import { AppErrorBoundary } from '@/shared/navigation/app-error-boundary'
import { cn } from '@/ui/cn'
import { MenuItem } from '@/ui/menu'
import { SkipLink } from '@/ui/skip-link'

interface ConsoleFrameProps extends Omit<ComponentProps<typeof AccountMenu>, 'children' | 'className'> {
  /** The console's first page; the person's profile lies below it. */
  home: string
  /** What the reports name as the place of a page's failure. */
  errorSource: string
  sidebar: (onExpandedChange: (expanded: boolean) => void) => ReactNode
  /** Whose console it is. */
  heading: ReactNode
  /** Of the box around each page. */
  pageClassName?: string
  /** In the page's place, for those who may not open it. */
  children?: ReactNode
}

/** What stays around the pages of a console: its menu, a bar with the person's account, and the scrolling page. */
export function ConsoleFrame({
  home,
  errorSource,
  sidebar,
  heading,
  pageClassName,
  children,
  ...account
}: ConsoleFrameProps) {
  const { pathname } = useLocation()
  const [isSidebarExpanded, setIsSidebarExpanded] = useState(true)
  const area = useRef<HTMLDivElement>(null)
  return (
    <>
      <SkipLink to={area} />
      {sidebar(setIsSidebarExpanded)}
      <header
        className={cn(
          'fixed inset-x-0 top-0 z-30 flex h-[calc(4rem+var(--safe-top))] items-center gap-3 border-line border-b bg-surface pt-[var(--safe-top)] pr-3 pl-[3.75rem] lg:px-6',
          'transition-[left] duration-300 motion-reduce:transition-none',
          isSidebarExpanded ? 'lg:left-[16rem]' : 'lg:left-[5rem]',
        )}
      >
        <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2">{heading}</div>
        <AccountMenu {...account}>
          <MenuItem asChild>
            <Link to={`${home}/profile`}>
              <User aria-hidden="true" />
              My profile
            </Link>
          </MenuItem>
        </AccountMenu>
      </header>
      <main
        className={cn(
          'flex h-dvh flex-col pt-[calc(4rem+var(--safe-top))] transition-[padding] duration-300 motion-reduce:transition-none',
          isSidebarExpanded ? 'lg:pl-[16rem]' : 'lg:pl-[5rem]',
        )}
      >
        {/* Keyed, so that each page begins at its top. */}
        <div
          key={pathname}
          ref={area}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: a page without controls has to scroll by keyboard too
          tabIndex={0}
          className="main-content focus-ring-inside relative min-h-0 flex-1 overflow-y-auto p-4 sm:p-6"
        >
          <div className={pageClassName}>
            <AppErrorBoundary resetKey={pathname} source={errorSource} homePath={home}>
              {children || <Outlet />}
            </AppErrorBoundary>
          </div>
        </div>
      </main>
    </>
  )
}
