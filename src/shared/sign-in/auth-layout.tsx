import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { getPortalHomeUrl } from '@/foundation/deployment/developer-portal'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useDocumentTitle } from '@/foundation/deployment/use-document-title'
import { AuthBrand } from '@/shared/sign-in/auth-brand'
import { AuthCard } from '@/shared/sign-in/auth-card'
import { AuthPage } from '@/shared/sign-in/auth-page'

export interface AuthLayoutProps {
  children?: ReactNode
  /** A small line above the title that names the place or occasion. */
  eyebrow?: string
  title: ReactNode
  subtitle?: ReactNode
  /** Links to the neighbouring pages, below the card. */
  footer?: ReactNode
  /** The widest that the card gets, in pixels. */
  width?: number
  /** Where it names the product, an agency's host puts its own name. */
  documentTitle?: string
}

/** The page around every form that someone meets before they are inside. */
export function AuthLayout(props: AuthLayoutProps) {
  const { children, eyebrow, title, subtitle, footer, width, documentTitle = '' } = props
  const name = usePlatformDisplayName()
  useDocumentTitle(documentTitle.replaceAll(PRODUCT_NAME, name))
  const portalHome = getPortalHomeUrl()
  const home = {
    'aria-label': `${name} home`,
    className: 'focus-ring tap-around relative mx-auto mb-7 block w-fit rounded-lg',
  }
  const logo = <AuthBrand variant="combined" className="h-10" />
  return (
    <AuthPage width={width}>
      {portalHome ? (
        <a href={portalHome} {...home}>
          {logo}
        </a>
      ) : (
        <Link to="/" {...home}>
          {logo}
        </Link>
      )}
      <AuthCard>
        {eyebrow && (
          <p className="mb-2 font-medium text-brand-600 text-xs uppercase tracking-wider">{eyebrow}</p>
        )}
        <h1 className="text-balance font-semibold text-2xl text-ink tracking-tight">{title}</h1>
        {subtitle && (
          <p className="mt-1.5 text-pretty text-[0.9375rem] text-ink-soft leading-6">{subtitle}</p>
        )}
        {children && <div className="mt-7">{children}</div>}
      </AuthCard>
      {footer && <p className="mt-6 text-center text-ink-faint text-sm">{footer}</p>}
    </AuthPage>
  )
}
