import { AS_VISITOR, backendClient } from '@/foundation/backend/backend-client'

export const PRODUCT_NAME = 'Merovant'

/** An agency's theme; every field is optional. */
export interface AppearanceOverrides {
  /** Shades ("50" to "900") as "#rrggbb". */
  palette?: Record<string, string>
  density?: { radius?: number; font_scale?: number; spacing?: number; shadow?: string }
  nav?: { hidden?: string[]; order?: string[] }
  copy?: { empty_state?: string }
}

/** What the backend knows of the agency that a host belongs to. */
export interface AgencyBranding {
  is_agency: boolean
  agency_id?: string
  brand_name?: string | null
  logo_url?: string | null
  favicon_url?: string | null
  appearance?: AppearanceOverrides | null
  hide_mv_credit?: boolean | null
  key_prefix?: string | null
  assistant_name?: string | null
  assistant_enabled?: boolean | null
}

export const NON_AGENCY_BRANDING: AgencyBranding = { is_agency: false }

/** A host's branding; a failed lookup counts as no agency. */
export async function resolveBranding(host: string): Promise<AgencyBranding> {
  try {
    const { data } = await backendClient.rpc('resolve_branding', { p_host: host }).setHeader(...AS_VISITOR)
    return data?.is_agency === true ? data : NON_AGENCY_BRANDING
  } catch {
    return NON_AGENCY_BRANDING
  }
}

function headElement<Tag extends 'link' | 'meta'>(tag: Tag, selector: string, attribute: [string, string]) {
  const existingElement = document.head.querySelector<HTMLElementTagNameMap[Tag]>(selector)
  if (existingElement) return existingElement
  const element = document.createElement(tag)
  element.setAttribute(...attribute)
  document.head.append(element)
  return element
}

export function setFavicon(url: string): void {
  headElement('link', 'link[rel~="icon"]', ['rel', 'icon']).href = url
}

const hexColour = (value: unknown) =>
  String(value)
    .trim()
    .match(/^#([0-9a-f]{2})([0-9a-f]{2})([0-9a-f]{2})$/i)

/** "#1e3a8a" as "30 58 138", the form of the `--brand-*` variables; nothing for any other text. */
export const hexToRgbTriplet = (colour: string) =>
  hexColour(colour)
    ?.slice(1)
    .map((part) => Number.parseInt(part, 16))
    .join(' ')

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

/** Applies an agency's theme. Malformed values are skipped and sizes clamped. */
export function applyAgencyAppearance(appearance: AppearanceOverrides | null | undefined): void {
  if (!appearance) return
  const { palette = {}, density = {} } = appearance
  const { style } = document.documentElement
  // The last visit's look is applied first, and the current one may set less.
  for (const name of Array.from(style))
    if (/^--(brand|mv)-|^font-size$/.test(name)) style.removeProperty(name)

  for (const [shade, colour] of Object.entries(palette)) {
    const triplet = hexToRgbTriplet(colour)
    if (triplet) style.setProperty(`--brand-${shade}`, triplet)
  }
  if (isNumber(density.radius)) style.setProperty('--mv-radius', `${clamp(density.radius, 0, 24)}px`)
  if (isNumber(density.font_scale)) {
    const scale = clamp(density.font_scale, 0.9, 1.15)
    style.setProperty('--mv-font-scale', String(scale))
    style.fontSize = `${Math.round(scale * 10_000) / 100}%`
  }
  if (isNumber(density.spacing)) {
    style.setProperty('--mv-spacing', String(clamp(density.spacing, 0.75, 1.25)))
  }
  const accent = hexColour(palette['600'])
  if (accent) headElement('meta', 'meta[name="theme-color"]', ['name', 'theme-color']).content = accent[0]
}
