/*
 * Adds hand-written signatures of database procedures to those in the database type. Where both
 * have the same name, the hand-written one wins, because Omit removes the other first. The result
 * has the same shape as the original map of functions, Args and Returns under each name.
 */
import type { Database, Json } from '@/foundation/database'

type Text = string | null

export interface CurrencyRegion {
  name: string
  display_name: string
  short_name: string
  /**
   * In GeoJSON a Polygon nests its positions one level less than a MultiPolygon, so the items are
   * left as plain Json.
   */
  geometry: { type: 'Polygon' | 'MultiPolygon'; coordinates: Json[] }
}

/** Procedures that the schema is about to bring. */
interface Pending {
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
  ensure_store_currency: {
    /**
     * Every argument must be passed, though null is accepted; leaving out a key is a type error.
     */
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
}

// A mapped type, since an interface is no schema to the client.
export type Procedures = Omit<Database['public']['Functions'], keyof Pending> & Pick<Pending, keyof Pending>
