/*
 * Frames a lazily loaded screenshot with a decorative address bar, whose text is the site's origin
 * without its scheme, followed by the path.
 */
import clsx from 'clsx'
import { SITE_ORIGIN } from '@/foundation/deployment/platform-addresses'

interface Props {
  src: string
  alt: string
  /**
   * Written without a leading slash, since one is already added; an empty path leaves just that
   * slash after the host.
   */
  path?: string
  dark?: boolean
  maxWidth?: number
  className?: string
}

/** A mock browser window around a screenshot. */
export function BrowserFrame({ src, alt, path = '', dark = false, maxWidth, className }: Props) {
  return (
    <div className={clsx('lp-browser', dark && 'lp-browser--dark', className)} style={{ maxWidth }}>
      <div className="lp-browser-bar" aria-hidden="true">
        <i />
        <i />
        <i />
        <span>{`${SITE_ORIGIN.replace(/^\w+:\/\//, '')}/${path}`}</span>
      </div>
      <img src={src} alt={alt} loading="lazy" />
    </div>
  )
}
