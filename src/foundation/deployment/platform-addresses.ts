import { settings } from '@/foundation/runtime/settings'

/** The public site's canonical origin, without a trailing slash. */
export const SITE_ORIGIN = settings.siteOrigin

// These three are empty while they aren't set; links to them are then left out.
export const DOCS_URL = settings.docsUrl.replace(/([^/])$/, '$1/')
export const STATUS_PAGE_URL = settings.statusPageUrl
export const COMPANY_LEGAL_NAME = settings.companyLegalName

export const contactAddress = (localPart: string, domain = settings.mailDomain) => `${localPart}@${domain}`

export const mailtoLink = (localPart: string, domain?: string) =>
  `mailto:${contactAddress(localPart, domain)}`
