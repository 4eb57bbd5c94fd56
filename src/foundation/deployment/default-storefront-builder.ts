/*
 * Settles where the storefront builder is linked: the configured address, or else a path on the
 * site's own origin.
 */
import { settings } from '@/foundation/runtime/settings'

export const STOREFRONT_BUILDER_DEFAULT = {
  url: settings.quarroSiteUrl || `${settings.siteOrigin}/quarro`,
  label: 'Build Storefront',
  logo_url: null,
  source: 'default',
}
