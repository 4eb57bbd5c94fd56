import type { Database, Json } from '@/foundation/database'
import type { Store } from '@/foundation/records'

type Text = string | null

/** Procedures that the schema is about to bring; each falls away here as soon as the schema has it. */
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
  provision_store_defaults: {
    Args: { p_store_id: Text; p_owner_id: Text; p_business_type: Text; p_country: Text }
    Returns: undefined
  }
  resolve_store_logo: {
    Args: { p_store_id: Text; p_placement: Text }
    Returns: { url: Text; usage_note: Text } | null
  }
  set_super_admin_context: { Args: Record<PropertyKey, never>; Returns: undefined }
}

type Known = Database['public']['Functions']

export type PendingProcedures = Omit<Pending, keyof Known>
