import type { AgencyBranding } from '@/foundation/branding'
import type { Database, Json } from '@/foundation/database'
import type { Store } from '@/foundation/records'

type Text = string | null

export interface CurrencyRegion {
  name: string
  display_name: string
  short_name: string
  geometry: { type: 'Polygon' | 'MultiPolygon'; coordinates: Json[] }
}

/** Procedures that the schema is about to bring. */
interface Pending {
  close_operator_sessions: { Args: { p_user_id: Text }; Returns: undefined }
  create_owner_store: {
    Args: {
      p_user_id: Text
      p_name: Text
      p_email: Text
      p_permissions: Json
      p_store_name: Text
      p_store_code: Text
      p_business_type: Text
      p_b2b_enabled: boolean | null
      p_vendor_type: Text
      p_full_address: Text
      p_phone: Text
      p_description: Text
      p_avatar: Text
      p_country: Text
      p_currency: Text
      p_store_email: Text
      p_agency_id: Text
    }
    Returns: Store
  }
  log_system_error: {
    Args: {
      p_source: Text
      p_message: Text
      p_error_code: Text
      p_detail: Json
      p_store_id: Text
      p_environment: Text
    }
    Returns: undefined
  }
  resolve_branding: { Args: { p_host: Text }; Returns: AgencyBranding | null }
  resolve_store_logo: {
    Args: { p_store_id: Text; p_placement: Text }
    Returns: { url: Text; usage_note: Text } | null
  }
  list_user_invitations: {
    Args: { p_store_id: Text }
    Returns: {
      id: string
      email: string
      role: string
      status: string
      created_at: string
      accepted_at: Text
      expires_at: Text
    }[]
  }
  log_audit_event: {
    Args: {
      p_store_id: Text
      p_action: Text
      p_summary: Text
      p_entity_type: Text
      p_entity_id: Text
      p_entity_label: Text
      p_metadata: Json
      p_source: Text
    }
    Returns: undefined
  }
  ensure_store_currency: {
    Args: {
      p_store_id: Text
      p_currency_code: Text
      p_currency_name: Text
      p_currency_symbol: Text
      p_exchange_rate: number | null
      p_is_auto_conversion: boolean | null
      p_auto_conversion_rate: number | null
      p_is_default: boolean | null
      p_is_active: boolean | null
    }
    Returns: undefined
  }
  get_currency_regions: {
    Args: { p_store_id: Text; p_currency_code: Text }
    Returns: CurrencyRegion[]
  }
  set_currency_regions: {
    Args: { p_store_id: Text; p_currency_code: Text; p_regions: CurrencyRegion[] }
    Returns: undefined
  }
  set_fallback_currency: { Args: { p_store_id: Text; p_currency_code: Text }; Returns: undefined }
  write_store_hmac_secret: { Args: { p_secret: Text; p_name: Text }; Returns: string }
  set_super_admin_context: { Args: Record<PropertyKey, never>; Returns: undefined }
}

// A mapped type, since an interface is no schema to the client.
export type Procedures = Omit<Database['public']['Functions'], keyof Pending> & Pick<Pending, keyof Pending>
