// Written by "npm run types" from backend/schema. Change the schema, not this file.
export type Json = string | number | boolean | null | { [key: string]: Json | undefined } | Json[]

export interface Database {
  __InternalSupabase: { PostgrestVersion: '13' }
  public: {
    Tables: {
      account_types: {
        Row: { category: string; description: string | null; id: string; name: string; normal_balance: string; store_id: string }
        Insert: { category: string; description?: string | null; id: string; name: string; normal_balance: string; store_id: string }
        Update: { category?: string; description?: string | null; id?: string; name?: string; normal_balance?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'account_types_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ad_bookings: {
        Row: { amount: number; amount_paid: number | null; bid_amount: number | null; budget: number | null; campaign_id: string; card_setup_id: string | null; context_value: string | null; created_at: string; currency: string; ends_at: string; environment: string; floor_price: number | null; hold_expires_at: string | null; id: string; merchant_store_id: string; payment_intent_id: string | null; pricing_model: string; refund_amount: number; refunded_at: string | null; reserve_price: number | null; slot_id: string; spent: number | null; starts_at: string; status: string; tier: string; unit_rate: number }
        Insert: { amount: number; amount_paid?: number | null; bid_amount?: number | null; budget?: number | null; campaign_id: string; card_setup_id?: string | null; context_value?: string | null; created_at?: string; currency: string; ends_at: string; environment?: string; floor_price?: number | null; hold_expires_at?: string | null; id?: string; merchant_store_id: string; payment_intent_id?: string | null; pricing_model: string; refund_amount?: number; refunded_at?: string | null; reserve_price?: number | null; slot_id: string; spent?: number | null; starts_at: string; status: string; tier?: string; unit_rate: number }
        Update: { amount?: number; amount_paid?: number | null; bid_amount?: number | null; budget?: number | null; campaign_id?: string; card_setup_id?: string | null; context_value?: string | null; created_at?: string; currency?: string; ends_at?: string; environment?: string; floor_price?: number | null; hold_expires_at?: string | null; id?: string; merchant_store_id?: string; payment_intent_id?: string | null; pricing_model?: string; refund_amount?: number; refunded_at?: string | null; reserve_price?: number | null; slot_id?: string; spent?: number | null; starts_at?: string; status?: string; tier?: string; unit_rate?: number }
        Relationships: [{ foreignKeyName: 'ad_bookings_merchant_store_id_campaign_id_fkey'; columns: ["merchant_store_id","campaign_id"]; isOneToOne: false; referencedRelation: 'ad_campaigns'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'ad_bookings_merchant_store_id_fkey'; columns: ["merchant_store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'ad_bookings_slot_id_fkey'; columns: ["slot_id"]; isOneToOne: false; referencedRelation: 'ad_slots'; referencedColumns: ["id"] }]
      }
      ad_campaigns: {
        Row: { created_at: string; creative: Json; environment: string; id: string; name: string; promoted_product_ids: string[] | null; store_id: string; total_budget: number | null }
        Insert: { created_at?: string; creative?: Json; environment?: string; id?: string; name: string; promoted_product_ids?: string[] | null; store_id: string; total_budget?: number | null }
        Update: { created_at?: string; creative?: Json; environment?: string; id?: string; name?: string; promoted_product_ids?: string[] | null; store_id?: string; total_budget?: number | null }
        Relationships: [{ foreignKeyName: 'ad_campaigns_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ad_events: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'ad_events_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ad_rate_cards: {
        Row: { created_at: string; currency: string; floor_price: number | null; id: string; is_active: boolean; max_window_days: number; min_window_days: number; pricing_model: string; slot_id: string; tier: string; unit_rate: number }
        Insert: { created_at?: string; currency?: string; floor_price?: number | null; id?: string; is_active?: boolean; max_window_days?: number; min_window_days?: number; pricing_model: string; slot_id: string; tier?: string; unit_rate: number }
        Update: { created_at?: string; currency?: string; floor_price?: number | null; id?: string; is_active?: boolean; max_window_days?: number; min_window_days?: number; pricing_model?: string; slot_id?: string; tier?: string; unit_rate?: number }
        Relationships: [{ foreignKeyName: 'ad_rate_cards_slot_id_fkey'; columns: ["slot_id"]; isOneToOne: false; referencedRelation: 'ad_slots'; referencedColumns: ["id"] }]
      }
      ad_slots: {
        Row: { auction_type: string | null; capacity: number; channel: string; contention_strategy: string; context_scope: string; created_at: string; description: string | null; disclosure_label: string; id: string; is_active: boolean; name: string; placement_kind: string; pricing_models: string[]; slot_key: string }
        Insert: { auction_type?: string | null; capacity?: number; channel: string; contention_strategy?: string; context_scope?: string; created_at?: string; description?: string | null; disclosure_label?: string; id?: string; is_active?: boolean; name: string; placement_kind: string; pricing_models: string[]; slot_key: string }
        Update: { auction_type?: string | null; capacity?: number; channel?: string; contention_strategy?: string; context_scope?: string; created_at?: string; description?: string | null; disclosure_label?: string; id?: string; is_active?: boolean; name?: string; placement_kind?: string; pricing_models?: string[]; slot_key?: string }
        Relationships: []
      }
      ads_account_health: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'ads_account_health_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ads_approval_queue: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'ads_approval_queue_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ads_automation_rules: {
        Row: { action: Json; condition: Json; created_at: string; enabled: boolean; environment: string; id: string; name: string; provider: string; store_id: string; template_key: string }
        Insert: { action?: Json; condition?: Json; created_at?: string; enabled?: boolean; environment?: string; id?: string; name: string; provider: string; store_id: string; template_key: string }
        Update: { action?: Json; condition?: Json; created_at?: string; enabled?: boolean; environment?: string; id?: string; name?: string; provider?: string; store_id?: string; template_key?: string }
        Relationships: [{ foreignKeyName: 'ads_automation_rules_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ads_autonomous_config: {
        Row: { approval_threshold_usd: number | null; constraints: Json; enabled: boolean; environment: string; id: string; max_monthly_spend_usd: number; provider: string; store_id: string }
        Insert: { approval_threshold_usd?: number | null; constraints?: Json; enabled?: boolean; environment?: string; id?: string; max_monthly_spend_usd?: number; provider: string; store_id: string }
        Update: { approval_threshold_usd?: number | null; constraints?: Json; enabled?: boolean; environment?: string; id?: string; max_monthly_spend_usd?: number; provider?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'ads_autonomous_config_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ads_conversion_capture: {
        Row: { claimed_at: string; environment: string; id: string; provider: string; record_id: string; store_id: string; uploaded_at: string | null }
        Insert: { claimed_at: string; environment?: string; id?: string; provider: string; record_id: string; store_id: string; uploaded_at?: string | null }
        Update: { claimed_at?: string; environment?: string; id?: string; provider?: string; record_id?: string; store_id?: string; uploaded_at?: string | null }
        Relationships: [{ foreignKeyName: 'ads_conversion_capture_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ads_experiment_variants: {
        Row: { conversions: number; descriptions: Json; environment: string; experiment_id: string; headlines: Json; id: string; impressions: number; label: string; position: number; store_id: string }
        Insert: { conversions?: number; descriptions: Json; environment?: string; experiment_id: string; headlines: Json; id?: string; impressions?: number; label: string; position: number; store_id: string }
        Update: { conversions?: number; descriptions?: Json; environment?: string; experiment_id?: string; headlines?: Json; id?: string; impressions?: number; label?: string; position?: number; store_id?: string }
        Relationships: [{ foreignKeyName: 'ads_experiment_variants_store_id_experiment_id_fkey'; columns: ["store_id","experiment_id"]; isOneToOne: false; referencedRelation: 'ads_experiments'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'ads_experiment_variants_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ads_experiments: {
        Row: { confidence_target: number; created_at: string; environment: string; id: string; min_sample: number; name: string; status: string; store_id: string; winner_variant_id: string | null }
        Insert: { confidence_target: number; created_at?: string; environment?: string; id?: string; min_sample: number; name: string; status?: string; store_id: string; winner_variant_id?: string | null }
        Update: { confidence_target?: number; created_at?: string; environment?: string; id?: string; min_sample?: number; name?: string; status?: string; store_id?: string; winner_variant_id?: string | null }
        Relationships: [{ foreignKeyName: 'ads_experiments_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ads_marketing_goals: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'ads_marketing_goals_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ads_spend_daily: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'ads_spend_daily_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ads_write_log: {
        Row: { amount: number | null; created_at: string; environment: string; id: string; kind: string; previous_amount: number | null; provider: string; status: string; store_id: string; summary: string; target: string }
        Insert: { amount?: number | null; created_at: string; environment?: string; id?: string; kind: string; previous_amount?: number | null; provider: string; status: string; store_id: string; summary: string; target: string }
        Update: { amount?: number | null; created_at?: string; environment?: string; id?: string; kind?: string; previous_amount?: number | null; provider?: string; status?: string; store_id?: string; summary?: string; target?: string }
        Relationships: [{ foreignKeyName: 'ads_write_log_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      agencies: {
        Row: { applicant_notification_mode: string | null; brand: {
  brand_name?: string; product_noun?: string; logo_url?: string; favicon_url?: string; assistant_name?: string
  assistant_enabled?: boolean; key_prefix?: string; support_email?: string; email?: { transactional_from?: string }
  storefront_builder_url?: string; storefront_builder_label?: string; storefront_builder_logo_url?: string
} | null; created_at: string; id: string; name: string; quarro_agency_id: string | null; resells_logistics: boolean; resells_quarro: boolean; slug: string; status: string }
        Insert: { applicant_notification_mode?: string | null; brand?: {
  brand_name?: string; product_noun?: string; logo_url?: string; favicon_url?: string; assistant_name?: string
  assistant_enabled?: boolean; key_prefix?: string; support_email?: string; email?: { transactional_from?: string }
  storefront_builder_url?: string; storefront_builder_label?: string; storefront_builder_logo_url?: string
} | null; created_at?: string; id?: string; name: string; quarro_agency_id?: string | null; resells_logistics?: boolean; resells_quarro?: boolean; slug: string; status?: string }
        Update: { applicant_notification_mode?: string | null; brand?: {
  brand_name?: string; product_noun?: string; logo_url?: string; favicon_url?: string; assistant_name?: string
  assistant_enabled?: boolean; key_prefix?: string; support_email?: string; email?: { transactional_from?: string }
  storefront_builder_url?: string; storefront_builder_label?: string; storefront_builder_logo_url?: string
} | null; created_at?: string; id?: string; name?: string; quarro_agency_id?: string | null; resells_logistics?: boolean; resells_quarro?: boolean; slug?: string; status?: string }
        Relationships: []
      }
      agency_api_clients: {
        Row: { agency_id: string; api_description: string | null; api_title: string | null; enabled: boolean | null; keys_location: string | null; package_name: string | null; support_email: string | null; support_url: string | null; terms_url: string | null }
        Insert: { agency_id: string; api_description?: string | null; api_title?: string | null; enabled?: boolean | null; keys_location?: string | null; package_name?: string | null; support_email?: string | null; support_url?: string | null; terms_url?: string | null }
        Update: { agency_id?: string; api_description?: string | null; api_title?: string | null; enabled?: boolean | null; keys_location?: string | null; package_name?: string | null; support_email?: string | null; support_url?: string | null; terms_url?: string | null }
        Relationships: [{ foreignKeyName: 'agency_api_clients_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: true; referencedRelation: 'agencies'; referencedColumns: ["id"] }]
      }
      agency_appearance_versions: {
        Row: { agency_id: string; created_at: string; notes: string | null; overrides: Json | null; state: string | null; version: number }
        Insert: { agency_id: string; created_at?: string; notes?: string | null; overrides?: Json | null; state?: string | null; version: number }
        Update: { agency_id?: string; created_at?: string; notes?: string | null; overrides?: Json | null; state?: string | null; version?: number }
        Relationships: [{ foreignKeyName: 'agency_appearance_versions_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }]
      }
      agency_applicant_notices: {
        Row: { agency_id: string; body: string | null; claimed_until: string | null; created_at: string; decision: string | null; error: string | null; id: string; recipient_email: string | null; sent_at: string | null; status: string | null; subject: string | null; subject_id: string | null; subject_kind: string | null }
        Insert: { agency_id: string; body?: string | null; claimed_until?: string | null; created_at?: string; decision?: string | null; error?: string | null; id?: string; recipient_email?: string | null; sent_at?: string | null; status?: string | null; subject?: string | null; subject_id?: string | null; subject_kind?: string | null }
        Update: { agency_id?: string; body?: string | null; claimed_until?: string | null; created_at?: string; decision?: string | null; error?: string | null; id?: string; recipient_email?: string | null; sent_at?: string | null; status?: string | null; subject?: string | null; subject_id?: string | null; subject_kind?: string | null }
        Relationships: [{ foreignKeyName: 'agency_applicant_notices_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }]
      }
      agency_applications: {
        Row: { applicant_email: string | null; applicant_name: string | null; business_details: Json | null; business_name: string | null; country: string | null; created_at: string; desired_slug: string | null; id: string; phone: string | null; rejection_reason: string | null; reviewed_at: string | null; reviewed_by: string | null; status: string | null; terms_version: string | null }
        Insert: { applicant_email?: string | null; applicant_name?: string | null; business_details?: Json | null; business_name?: string | null; country?: string | null; created_at?: string; desired_slug?: string | null; id?: string; phone?: string | null; rejection_reason?: string | null; reviewed_at?: string | null; reviewed_by?: string | null; status?: string | null; terms_version?: string | null }
        Update: { applicant_email?: string | null; applicant_name?: string | null; business_details?: Json | null; business_name?: string | null; country?: string | null; created_at?: string; desired_slug?: string | null; id?: string; phone?: string | null; rejection_reason?: string | null; reviewed_at?: string | null; reviewed_by?: string | null; status?: string | null; terms_version?: string | null }
        Relationships: []
      }
      agency_b2b_conversion_requests: {
        Row: { agency_id: string | null; clarification_reason: string | null; environment: string; id: string; rationale: string | null; requested_at: string; review_notes: string | null; status: string; store_id: string; vendor_type: string | null }
        Insert: { agency_id?: string | null; clarification_reason?: string | null; environment?: string; id?: string; rationale?: string | null; requested_at?: string; review_notes?: string | null; status?: string; store_id: string; vendor_type?: string | null }
        Update: { agency_id?: string | null; clarification_reason?: string | null; environment?: string; id?: string; rationale?: string | null; requested_at?: string; review_notes?: string | null; status?: string; store_id?: string; vendor_type?: string | null }
        Relationships: [{ foreignKeyName: 'agency_b2b_conversion_requests_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }, { foreignKeyName: 'agency_b2b_conversion_requests_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      agency_category_templates: {
        Row: { agency_id: string; description: string | null; display_name: string | null; id: string; image: string | null; is_enabled: boolean | null; is_platform: boolean | null; name: string; sort_order: number | null }
        Insert: { agency_id: string; description?: string | null; display_name?: string | null; id?: string; image?: string | null; is_enabled?: boolean | null; is_platform?: boolean | null; name: string; sort_order?: number | null }
        Update: { agency_id?: string; description?: string | null; display_name?: string | null; id?: string; image?: string | null; is_enabled?: boolean | null; is_platform?: boolean | null; name?: string; sort_order?: number | null }
        Relationships: [{ foreignKeyName: 'agency_category_templates_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }]
      }
      agency_clients: {
        Row: { agency_id: string; contact_email: string | null; created_at: string; id: string; name: string; status: string | null; store_id: string | null }
        Insert: { agency_id: string; contact_email?: string | null; created_at?: string; id?: string; name: string; status?: string | null; store_id?: string | null }
        Update: { agency_id?: string; contact_email?: string | null; created_at?: string; id?: string; name?: string; status?: string | null; store_id?: string | null }
        Relationships: [{ foreignKeyName: 'agency_clients_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }, { foreignKeyName: 'agency_clients_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      agency_domains: {
        Row: { agency_id: string; checked_at: string | null; created_at: string; dcv_records: Json | null; host: string; id: string; kind: string; status: string }
        Insert: { agency_id: string; checked_at?: string | null; created_at?: string; dcv_records?: Json | null; host: string; id?: string; kind: string; status: string }
        Update: { agency_id?: string; checked_at?: string | null; created_at?: string; dcv_records?: Json | null; host?: string; id?: string; kind?: string; status?: string }
        Relationships: [{ foreignKeyName: 'agency_domains_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }]
      }
      agency_extensions: {
        Row: { agency_id: string | null; code: string | null; endpoint_secret_vault_id: string | null; endpoint_url: string | null; execution: string | null; fail_mode: string | null; id: string; install_by_default: boolean | null; is_sync: boolean | null; kind: string | null; manifest: Json | null; name: string | null; provides: string | null; surface: Json | null; tier: string | null; trigger_event: string | null }
        Insert: { agency_id?: string | null; code?: string | null; endpoint_secret_vault_id?: string | null; endpoint_url?: string | null; execution?: string | null; fail_mode?: string | null; id?: string; install_by_default?: boolean | null; is_sync?: boolean | null; kind?: string | null; manifest?: Json | null; name?: string | null; provides?: string | null; surface?: Json | null; tier?: string | null; trigger_event?: string | null }
        Update: { agency_id?: string | null; code?: string | null; endpoint_secret_vault_id?: string | null; endpoint_url?: string | null; execution?: string | null; fail_mode?: string | null; id?: string; install_by_default?: boolean | null; is_sync?: boolean | null; kind?: string | null; manifest?: Json | null; name?: string | null; provides?: string | null; surface?: Json | null; tier?: string | null; trigger_event?: string | null }
        Relationships: [{ foreignKeyName: 'agency_extensions_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }]
      }
      agency_integrations: {
        Row: { agency_id: string; config: Json | null; enabled: boolean | null; provider: string; secret_refs: Json | null }
        Insert: { agency_id: string; config?: Json | null; enabled?: boolean | null; provider: string; secret_refs?: Json | null }
        Update: { agency_id?: string; config?: Json | null; enabled?: boolean | null; provider?: string; secret_refs?: Json | null }
        Relationships: [{ foreignKeyName: 'agency_integrations_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }]
      }
      agency_invitations: {
        Row: { accepted_at: string | null; agency_id: string; client_id: string | null; created_at: string; email: string; expires_at: string | null; id: string; invited_by: string | null; kind: string; last_sent_at: string | null; role: string | null; sent_count: number | null; status: string | null; token_hash: string | null }
        Insert: { accepted_at?: string | null; agency_id: string; client_id?: string | null; created_at?: string; email: string; expires_at?: string | null; id?: string; invited_by?: string | null; kind: string; last_sent_at?: string | null; role?: string | null; sent_count?: number | null; status?: string | null; token_hash?: string | null }
        Update: { accepted_at?: string | null; agency_id?: string; client_id?: string | null; created_at?: string; email?: string; expires_at?: string | null; id?: string; invited_by?: string | null; kind?: string; last_sent_at?: string | null; role?: string | null; sent_count?: number | null; status?: string | null; token_hash?: string | null }
        Relationships: [{ foreignKeyName: 'agency_invitations_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }, { foreignKeyName: 'agency_invitations_client_id_fkey'; columns: ["client_id"]; isOneToOne: false; referencedRelation: 'agency_clients'; referencedColumns: ["id"] }]
      }
      agency_members: {
        Row: { agency_id: string; capabilities: string[] | null; created_at: string; id: string; role: 'owner' | 'admin' | 'member'; status: string | null; user_id: string }
        Insert: { agency_id: string; capabilities?: string[] | null; created_at?: string; id?: string; role: 'owner' | 'admin' | 'member'; status?: string | null; user_id: string }
        Update: { agency_id?: string; capabilities?: string[] | null; created_at?: string; id?: string; role?: 'owner' | 'admin' | 'member'; status?: string | null; user_id?: string }
        Relationships: [{ foreignKeyName: 'agency_members_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }, { foreignKeyName: 'agency_members_user_id_fkey'; columns: ["user_id"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }]
      }
      agency_onboarding_steps: {
        Row: { body: string; delay_seconds: number; enabled: boolean; id: string; position: number; send_if: string | null; subject: string; workflow_id: string }
        Insert: { body: string; delay_seconds?: number; enabled?: boolean; id?: string; position: number; send_if?: string | null; subject: string; workflow_id: string }
        Update: { body?: string; delay_seconds?: number; enabled?: boolean; id?: string; position?: number; send_if?: string | null; subject?: string; workflow_id?: string }
        Relationships: [{ foreignKeyName: 'agency_onboarding_steps_workflow_id_fkey'; columns: ["workflow_id"]; isOneToOne: false; referencedRelation: 'agency_onboarding_workflows'; referencedColumns: ["id"] }]
      }
      agency_onboarding_triggers: {
        Row: { active: boolean | null; context_keys: string[] | null; description: string | null; key: string; label: string | null; sort_order: number | null }
        Insert: { active?: boolean | null; context_keys?: string[] | null; description?: string | null; key: string; label?: string | null; sort_order?: number | null }
        Update: { active?: boolean | null; context_keys?: string[] | null; description?: string | null; key?: string; label?: string | null; sort_order?: number | null }
        Relationships: []
      }
      agency_onboarding_workflows: {
        Row: { agency_id: string; created_at: string; enabled: boolean; id: string; is_starter: boolean | null; name: string; trigger_key: string }
        Insert: { agency_id: string; created_at?: string; enabled?: boolean; id?: string; is_starter?: boolean | null; name: string; trigger_key: string }
        Update: { agency_id?: string; created_at?: string; enabled?: boolean; id?: string; is_starter?: boolean | null; name?: string; trigger_key?: string }
        Relationships: [{ foreignKeyName: 'agency_onboarding_workflows_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }, { foreignKeyName: 'agency_onboarding_workflows_trigger_key_fkey'; columns: ["trigger_key"]; isOneToOne: false; referencedRelation: 'agency_onboarding_triggers'; referencedColumns: ["key"] }]
      }
      agency_spec_templates: {
        Row: { agency_id: string; category_name: string; description: string | null; fields: Json | null; id: string; is_enabled: boolean | null; name: string | null }
        Insert: { agency_id: string; category_name: string; description?: string | null; fields?: Json | null; id?: string; is_enabled?: boolean | null; name?: string | null }
        Update: { agency_id?: string; category_name?: string; description?: string | null; fields?: Json | null; id?: string; is_enabled?: boolean | null; name?: string | null }
        Relationships: [{ foreignKeyName: 'agency_spec_templates_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }]
      }
      agency_subcategory_templates: {
        Row: { agency_id: string; category_name: string | null; description: string | null; id: string; is_enabled: boolean | null; name: string | null; parent_name: string | null; sort_order: number | null }
        Insert: { agency_id: string; category_name?: string | null; description?: string | null; id?: string; is_enabled?: boolean | null; name?: string | null; parent_name?: string | null; sort_order?: number | null }
        Update: { agency_id?: string; category_name?: string | null; description?: string | null; id?: string; is_enabled?: boolean | null; name?: string | null; parent_name?: string | null; sort_order?: number | null }
        Relationships: [{ foreignKeyName: 'agency_subcategory_templates_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }]
      }
      agency_workflow_defaults: {
        Row: { action: Json | null; agency_id: string; condition: Json | null; created_at: string; description: string | null; enabled: boolean | null; id: string; interval_hours: number | null; name: string | null; template_key: string | null; updated_at: string | null }
        Insert: { action?: Json | null; agency_id: string; condition?: Json | null; created_at?: string; description?: string | null; enabled?: boolean | null; id?: string; interval_hours?: number | null; name?: string | null; template_key?: string | null; updated_at?: string | null }
        Update: { action?: Json | null; agency_id?: string; condition?: Json | null; created_at?: string; description?: string | null; enabled?: boolean | null; id?: string; interval_hours?: number | null; name?: string | null; template_key?: string | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'agency_workflow_defaults_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }]
      }
      ai_action_proposals: {
        Row: { created_at: string; decided_at: string | null; decided_by: string | null; decision_note: string | null; environment: string; id: string; rationale: string | null; status: string; store_id: string; target_id: string; target_table: string }
        Insert: { created_at?: string; decided_at?: string | null; decided_by?: string | null; decision_note?: string | null; environment?: string; id?: string; rationale?: string | null; status?: string; store_id: string; target_id: string; target_table: string }
        Update: { created_at?: string; decided_at?: string | null; decided_by?: string | null; decision_note?: string | null; environment?: string; id?: string; rationale?: string | null; status?: string; store_id?: string; target_id?: string; target_table?: string }
        Relationships: [{ foreignKeyName: 'ai_action_proposals_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      analytics_daily: {
        Row: { bounced_sessions: number; day: string; environment: string; new_visitors: number; orders: number; pageviews: number; refunds: number; returning_visitors: number; revenue: number; sessions: number; sessions_with_cart: number; sessions_with_checkout: number; sessions_with_duration: number; sessions_with_order: number; sessions_with_view: number; store_id: string; total_session_ms: number; units: number; visitors: number }
        Insert: { bounced_sessions?: number; day: string; environment?: string; new_visitors?: number; orders?: number; pageviews?: number; refunds?: number; returning_visitors?: number; revenue?: number; sessions?: number; sessions_with_cart?: number; sessions_with_checkout?: number; sessions_with_duration?: number; sessions_with_order?: number; sessions_with_view?: number; store_id: string; total_session_ms?: number; units?: number; visitors?: number }
        Update: { bounced_sessions?: number; day?: string; environment?: string; new_visitors?: number; orders?: number; pageviews?: number; refunds?: number; returning_visitors?: number; revenue?: number; sessions?: number; sessions_with_cart?: number; sessions_with_checkout?: number; sessions_with_duration?: number; sessions_with_order?: number; sessions_with_view?: number; store_id?: string; total_session_ms?: number; units?: number; visitors?: number }
        Relationships: [{ foreignKeyName: 'analytics_daily_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      analytics_daily_dim: {
        Row: { day: string; dimension: string; environment: string; events: number; key: string; label: string | null; orders: number; pageviews: number; revenue: number; sessions: number; store_id: string }
        Insert: { day: string; dimension: string; environment?: string; events?: number; key: string; label?: string | null; orders?: number; pageviews?: number; revenue?: number; sessions?: number; store_id: string }
        Update: { day?: string; dimension?: string; environment?: string; events?: number; key?: string; label?: string | null; orders?: number; pageviews?: number; revenue?: number; sessions?: number; store_id?: string }
        Relationships: [{ foreignKeyName: 'analytics_daily_dim_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      api_keys: {
        Row: { created_at: string; environment: string; expires_at: string | null; id: string; is_active: boolean; key_hash: string; key_type: string; last_used_at: string | null; name: string; oauth_source: string | null; operator_user_id: string | null; pair_id: string | null; permissions: string[]; scope: string; scopes: string[]; store_id: string | null }
        Insert: { created_at?: string; environment?: string; expires_at?: string | null; id?: string; is_active?: boolean; key_hash: string; key_type: string; last_used_at?: string | null; name: string; oauth_source?: string | null; operator_user_id?: string | null; pair_id?: string | null; permissions: string[]; scope: string; scopes: string[]; store_id?: string | null }
        Update: { created_at?: string; environment?: string; expires_at?: string | null; id?: string; is_active?: boolean; key_hash?: string; key_type?: string; last_used_at?: string | null; name?: string; oauth_source?: string | null; operator_user_id?: string | null; pair_id?: string | null; permissions?: string[]; scope?: string; scopes?: string[]; store_id?: string | null }
        Relationships: [{ foreignKeyName: 'api_keys_operator_user_id_fkey'; columns: ["operator_user_id"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }, { foreignKeyName: 'api_keys_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      api_status_checks: {
        Row: { checked_at: string; id: string; latency_ms: number | null; overall: "ok" | "degraded" | "down"; results: { workers?: Record<string, { status: string; latency_ms: number | null }> } }
        Insert: { checked_at?: string; id?: string; latency_ms?: number | null; overall: "ok" | "degraded" | "down"; results: { workers?: Record<string, { status: string; latency_ms: number | null }> } }
        Update: { checked_at?: string; id?: string; latency_ms?: number | null; overall?: "ok" | "degraded" | "down"; results?: { workers?: Record<string, { status: string; latency_ms: number | null }> } }
        Relationships: []
      }
      assistant_conversations: {
        Row: { created_at: string; environment: string; id: string; last_message_at: string | null; message_count: number | null; saw_store_text: boolean; store_id: string; title: string | null; user_id: string | null }
        Insert: { created_at?: string; environment?: string; id?: string; last_message_at?: string | null; message_count?: number | null; saw_store_text?: boolean; store_id: string; title?: string | null; user_id?: string | null }
        Update: { created_at?: string; environment?: string; id?: string; last_message_at?: string | null; message_count?: number | null; saw_store_text?: boolean; store_id?: string; title?: string | null; user_id?: string | null }
        Relationships: [{ foreignKeyName: 'assistant_conversations_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      assistant_messages: {
        Row: { actions: Json | null; charts: {
  id: string; kind: string; title: string; subtitle?: string; xKey: string; series: { key: string; label: string }[]
  rows: Record<string, string | number | null>[]; valueFormat?: string; currency?: string }[] | null; citations: Json | null; content: string; conversation_id: string; created_at: string; environment: string; id: string; role: string; seq: number; store_id: string }
        Insert: { actions?: Json | null; charts?: {
  id: string; kind: string; title: string; subtitle?: string; xKey: string; series: { key: string; label: string }[]
  rows: Record<string, string | number | null>[]; valueFormat?: string; currency?: string }[] | null; citations?: Json | null; content: string; conversation_id: string; created_at?: string; environment?: string; id?: string; role: string; seq: number; store_id: string }
        Update: { actions?: Json | null; charts?: {
  id: string; kind: string; title: string; subtitle?: string; xKey: string; series: { key: string; label: string }[]
  rows: Record<string, string | number | null>[]; valueFormat?: string; currency?: string }[] | null; citations?: Json | null; content?: string; conversation_id?: string; created_at?: string; environment?: string; id?: string; role?: string; seq?: number; store_id?: string }
        Relationships: [{ foreignKeyName: 'assistant_messages_conversation_id_fkey'; columns: ["conversation_id"]; isOneToOne: false; referencedRelation: 'assistant_conversations'; referencedColumns: ["id"] }, { foreignKeyName: 'assistant_messages_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      audit_log: {
        Row: { action: string; actor_email: string | null; actor_id: string | null; actor_type: string | null; changed: Json | null; entity_id: string | null; entity_label: string | null; entity_type: string | null; environment: string; id: string; ip_address: string | null; metadata: Json | null; occurred_at: string; source: string | null; store_id: string | null; summary: string | null }
        Insert: { action: string; actor_email?: string | null; actor_id?: string | null; actor_type?: string | null; changed?: Json | null; entity_id?: string | null; entity_label?: string | null; entity_type?: string | null; environment?: string; id?: string; ip_address?: string | null; metadata?: Json | null; occurred_at?: string; source?: string | null; store_id?: string | null; summary?: string | null }
        Update: { action?: string; actor_email?: string | null; actor_id?: string | null; actor_type?: string | null; changed?: Json | null; entity_id?: string | null; entity_label?: string | null; entity_type?: string | null; environment?: string; id?: string; ip_address?: string | null; metadata?: Json | null; occurred_at?: string; source?: string | null; store_id?: string | null; summary?: string | null }
        Relationships: [{ foreignKeyName: 'audit_log_actor_id_fkey'; columns: ["actor_id"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }, { foreignKeyName: 'audit_log_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      automation_workflow_runs: {
        Row: { basis: Record<string, unknown> | null | null; created_at: string; environment: string; error: string | null; id: string; outcome: string | null; store_id: string; summary: string | null; workflow_id: string }
        Insert: { basis?: Record<string, unknown> | null | null; created_at?: string; environment?: string; error?: string | null; id?: string; outcome?: string | null; store_id: string; summary?: string | null; workflow_id: string }
        Update: { basis?: Record<string, unknown> | null | null; created_at?: string; environment?: string; error?: string | null; id?: string; outcome?: string | null; store_id?: string; summary?: string | null; workflow_id?: string }
        Relationships: [{ foreignKeyName: 'automation_workflow_runs_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'automation_workflow_runs_workflow_id_fkey'; columns: ["workflow_id"]; isOneToOne: false; referencedRelation: 'automation_workflows'; referencedColumns: ["id"] }]
      }
      automation_workflows: {
        Row: { action: Json | null; adopted: boolean; authored_by: string; cadence: string | null; condition: Json | null; consecutive_failures: number | null; created_at: string; description: string | null; enabled: boolean; environment: string; id: string; interval_hours: number | null; last_action_at: string | null; last_evaluated_at: string | null; name: string; paused_by: string | null; paused_reason: string | null; runs_acted: number | null; runs_total: number | null; store_id: string; template_key: string; updated_at: string | null }
        Insert: { action?: Json | null; adopted?: boolean; authored_by?: string; cadence?: string | null; condition?: Json | null; consecutive_failures?: number | null; created_at?: string; description?: string | null; enabled?: boolean; environment?: string; id?: string; interval_hours?: number | null; last_action_at?: string | null; last_evaluated_at?: string | null; name: string; paused_by?: string | null; paused_reason?: string | null; runs_acted?: number | null; runs_total?: number | null; store_id: string; template_key: string; updated_at?: string | null }
        Update: { action?: Json | null; adopted?: boolean; authored_by?: string; cadence?: string | null; condition?: Json | null; consecutive_failures?: number | null; created_at?: string; description?: string | null; enabled?: boolean; environment?: string; id?: string; interval_hours?: number | null; last_action_at?: string | null; last_evaluated_at?: string | null; name?: string; paused_by?: string | null; paused_reason?: string | null; runs_acted?: number | null; runs_total?: number | null; store_id?: string; template_key?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'automation_workflows_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      avalara_tax_code_map: {
        Row: { avatax_code: string | null; category_name: string | null; id: string; store_id: string | null }
        Insert: { avatax_code?: string | null; category_name?: string | null; id?: string; store_id?: string | null }
        Update: { avatax_code?: string | null; category_name?: string | null; id?: string; store_id?: string | null }
        Relationships: [{ foreignKeyName: 'avalara_tax_code_map_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      b2b_approvals: {
        Row: { amount_cents: number | null; buyer_account_id: string; currency: string | null; decided_at: string | null; decided_by: string | null; environment: string; id: string; purchase_order_id: string | null; reason: string | null; requested_at: string; requested_by: string | null; status: string; store_id: string; subject_type: string; threshold_cents: number | null }
        Insert: { amount_cents?: number | null; buyer_account_id: string; currency?: string | null; decided_at?: string | null; decided_by?: string | null; environment?: string; id?: string; purchase_order_id?: string | null; reason?: string | null; requested_at?: string; requested_by?: string | null; status?: string; store_id: string; subject_type: string; threshold_cents?: number | null }
        Update: { amount_cents?: number | null; buyer_account_id?: string; currency?: string | null; decided_at?: string | null; decided_by?: string | null; environment?: string; id?: string; purchase_order_id?: string | null; reason?: string | null; requested_at?: string; requested_by?: string | null; status?: string; store_id?: string; subject_type?: string; threshold_cents?: number | null }
        Relationships: [{ foreignKeyName: 'b2b_approvals_store_id_buyer_account_id_fkey'; columns: ["store_id","buyer_account_id"]; isOneToOne: false; referencedRelation: 'b2b_buyer_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_approvals_store_id_decided_by_fkey'; columns: ["store_id","decided_by"]; isOneToOne: false; referencedRelation: 'b2b_buyer_users'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_approvals_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'b2b_approvals_store_id_purchase_order_id_fkey'; columns: ["store_id","purchase_order_id"]; isOneToOne: false; referencedRelation: 'b2b_purchase_orders'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_approvals_store_id_requested_by_fkey'; columns: ["store_id","requested_by"]; isOneToOne: false; referencedRelation: 'b2b_buyer_users'; referencedColumns: ["store_id","id"] }]
      }
      b2b_business_units: {
        Row: { buyer_account_id: string; cost_centre: string | null; created_at: string; environment: string; id: string; name: string; parent_id: string | null; spend_limit_cents: number | null; store_id: string; updated_at: string }
        Insert: { buyer_account_id: string; cost_centre?: string | null; created_at?: string; environment?: string; id?: string; name: string; parent_id?: string | null; spend_limit_cents?: number | null; store_id: string; updated_at?: string }
        Update: { buyer_account_id?: string; cost_centre?: string | null; created_at?: string; environment?: string; id?: string; name?: string; parent_id?: string | null; spend_limit_cents?: number | null; store_id?: string; updated_at?: string }
        Relationships: [{ foreignKeyName: 'b2b_business_units_store_id_buyer_account_id_fkey'; columns: ["store_id","buyer_account_id"]; isOneToOne: false; referencedRelation: 'b2b_buyer_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_business_units_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'b2b_business_units_store_id_parent_id_fkey'; columns: ["store_id","parent_id"]; isOneToOne: false; referencedRelation: 'b2b_business_units'; referencedColumns: ["store_id","id"] }]
      }
      b2b_buyer_accounts: {
        Row: { buyer_store_id: string | null; checkout_policy: string | null; created_at: string; credit_limit: number; credit_used: number; customer_id: string; environment: string; exemption_ref: string | null; id: string; on_hold: boolean; payment_terms: string; store_id: string; tax_exempt: boolean; updated_at: string; upfront_orders_required: number | null }
        Insert: { buyer_store_id?: string | null; checkout_policy?: string | null; created_at?: string; credit_limit?: number; credit_used?: number; customer_id: string; environment?: string; exemption_ref?: string | null; id?: string; on_hold?: boolean; payment_terms?: string; store_id: string; tax_exempt?: boolean; updated_at?: string; upfront_orders_required?: number | null }
        Update: { buyer_store_id?: string | null; checkout_policy?: string | null; created_at?: string; credit_limit?: number; credit_used?: number; customer_id?: string; environment?: string; exemption_ref?: string | null; id?: string; on_hold?: boolean; payment_terms?: string; store_id?: string; tax_exempt?: boolean; updated_at?: string; upfront_orders_required?: number | null }
        Relationships: [{ foreignKeyName: 'b2b_buyer_accounts_buyer_store_id_fkey'; columns: ["buyer_store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'b2b_buyer_accounts_customer_id_fkey'; columns: ["customer_id"]; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ["id"] }, { foreignKeyName: 'b2b_buyer_accounts_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      b2b_buyer_price_assignments: {
        Row: { buyer_account_id: string; environment: string; id: string; price_list_id: string; store_id: string }
        Insert: { buyer_account_id: string; environment?: string; id?: string; price_list_id: string; store_id: string }
        Update: { buyer_account_id?: string; environment?: string; id?: string; price_list_id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'b2b_buyer_price_assignments_store_id_buyer_account_id_fkey'; columns: ["store_id","buyer_account_id"]; isOneToOne: false; referencedRelation: 'b2b_buyer_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_buyer_price_assignments_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'b2b_buyer_price_assignments_store_id_price_list_id_fkey'; columns: ["store_id","price_list_id"]; isOneToOne: false; referencedRelation: 'b2b_price_lists'; referencedColumns: ["store_id","id"] }]
      }
      b2b_buyer_users: {
        Row: { business_unit_id: string | null; buyer_account_id: string; created_at: string; customer_id: string; environment: string; id: string; is_active: boolean; role: string; spend_limit_cents: number | null; store_id: string; updated_at: string }
        Insert: { business_unit_id?: string | null; buyer_account_id: string; created_at?: string; customer_id: string; environment?: string; id?: string; is_active?: boolean; role: string; spend_limit_cents?: number | null; store_id: string; updated_at?: string }
        Update: { business_unit_id?: string | null; buyer_account_id?: string; created_at?: string; customer_id?: string; environment?: string; id?: string; is_active?: boolean; role?: string; spend_limit_cents?: number | null; store_id?: string; updated_at?: string }
        Relationships: [{ foreignKeyName: 'b2b_buyer_users_customer_id_fkey'; columns: ["customer_id"]; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ["id"] }, { foreignKeyName: 'b2b_buyer_users_store_id_business_unit_id_fkey'; columns: ["store_id","business_unit_id"]; isOneToOne: false; referencedRelation: 'b2b_business_units'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_buyer_users_store_id_buyer_account_id_fkey'; columns: ["store_id","buyer_account_id"]; isOneToOne: false; referencedRelation: 'b2b_buyer_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_buyer_users_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      b2b_catalog_assignments: {
        Row: { business_unit_id: string | null; buyer_account_id: string | null; catalog_id: string; created_at: string; environment: string; id: string; store_id: string }
        Insert: { business_unit_id?: string | null; buyer_account_id?: string | null; catalog_id: string; created_at?: string; environment?: string; id?: string; store_id: string }
        Update: { business_unit_id?: string | null; buyer_account_id?: string | null; catalog_id?: string; created_at?: string; environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'b2b_catalog_assignments_store_id_business_unit_id_fkey'; columns: ["store_id","business_unit_id"]; isOneToOne: false; referencedRelation: 'b2b_business_units'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_catalog_assignments_store_id_buyer_account_id_fkey'; columns: ["store_id","buyer_account_id"]; isOneToOne: false; referencedRelation: 'b2b_buyer_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_catalog_assignments_store_id_catalog_id_fkey'; columns: ["store_id","catalog_id"]; isOneToOne: false; referencedRelation: 'b2b_catalogs'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_catalog_assignments_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      b2b_catalog_items: {
        Row: { catalog_id: string; created_at: string; environment: string; store_id: string; variant_id: string }
        Insert: { catalog_id: string; created_at?: string; environment?: string; store_id: string; variant_id: string }
        Update: { catalog_id?: string; created_at?: string; environment?: string; store_id?: string; variant_id?: string }
        Relationships: [{ foreignKeyName: 'b2b_catalog_items_store_id_catalog_id_fkey'; columns: ["store_id","catalog_id"]; isOneToOne: false; referencedRelation: 'b2b_catalogs'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_catalog_items_store_id_variant_id_fkey'; columns: ["store_id","variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }]
      }
      b2b_catalogs: {
        Row: { created_at: string; description: string | null; environment: string; id: string; is_active: boolean; is_default: boolean; name: string; store_id: string; updated_at: string }
        Insert: { created_at?: string; description?: string | null; environment?: string; id?: string; is_active?: boolean; is_default?: boolean; name: string; store_id: string; updated_at?: string }
        Update: { created_at?: string; description?: string | null; environment?: string; id?: string; is_active?: boolean; is_default?: boolean; name?: string; store_id?: string; updated_at?: string }
        Relationships: [{ foreignKeyName: 'b2b_catalogs_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      b2b_credit_limit_changes: {
        Row: { buyer_account_id: string; confirmed_at: string | null; confirmed_by: string | null; environment: string; id: string; new_limit: number; previous_limit: number; reason: string | null; requested_at: string; requested_by: string; status: string; store_id: string }
        Insert: { buyer_account_id: string; confirmed_at?: string | null; confirmed_by?: string | null; environment?: string; id?: string; new_limit: number; previous_limit: number; reason?: string | null; requested_at?: string; requested_by: string; status?: string; store_id: string }
        Update: { buyer_account_id?: string; confirmed_at?: string | null; confirmed_by?: string | null; environment?: string; id?: string; new_limit?: number; previous_limit?: number; reason?: string | null; requested_at?: string; requested_by?: string; status?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'b2b_credit_limit_changes_store_id_buyer_account_id_fkey'; columns: ["store_id","buyer_account_id"]; isOneToOne: false; referencedRelation: 'b2b_buyer_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_credit_limit_changes_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      b2b_fulfillments: {
        Row: { created_at: string; environment: string; id: string; idempotency_key: string | null; line_items: { variant_id: string; quantity: number }[]; purchase_order_id: string; store_id: string; tracking_number: string | null; unit_ids: string[] }
        Insert: { created_at?: string; environment?: string; id?: string; idempotency_key?: string | null; line_items?: { variant_id: string; quantity: number }[]; purchase_order_id: string; store_id: string; tracking_number?: string | null; unit_ids?: string[] }
        Update: { created_at?: string; environment?: string; id?: string; idempotency_key?: string | null; line_items?: { variant_id: string; quantity: number }[]; purchase_order_id?: string; store_id?: string; tracking_number?: string | null; unit_ids?: string[] }
        Relationships: [{ foreignKeyName: 'b2b_fulfillments_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'b2b_fulfillments_store_id_purchase_order_id_fkey'; columns: ["store_id","purchase_order_id"]; isOneToOne: false; referencedRelation: 'b2b_purchase_orders'; referencedColumns: ["store_id","id"] }]
      }
      b2b_invoices: {
        Row: { amount: number; amount_paid: number; buyer_account_id: string; created_at: string; due_date: string | null; environment: string; id: string; invoice_number: string; online_order_id: string | null; payment_claimed_at: string | null; purchase_order_id: string | null; status: string; store_id: string; void_reason: string | null }
        Insert: { amount: number; amount_paid?: number; buyer_account_id: string; created_at?: string; due_date?: string | null; environment?: string; id?: string; invoice_number: string; online_order_id?: string | null; payment_claimed_at?: string | null; purchase_order_id?: string | null; status?: string; store_id: string; void_reason?: string | null }
        Update: { amount?: number; amount_paid?: number; buyer_account_id?: string; created_at?: string; due_date?: string | null; environment?: string; id?: string; invoice_number?: string; online_order_id?: string | null; payment_claimed_at?: string | null; purchase_order_id?: string | null; status?: string; store_id?: string; void_reason?: string | null }
        Relationships: [{ foreignKeyName: 'b2b_invoices_store_id_buyer_account_id_fkey'; columns: ["store_id","buyer_account_id"]; isOneToOne: false; referencedRelation: 'b2b_buyer_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_invoices_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'b2b_invoices_store_id_purchase_order_id_fkey'; columns: ["store_id","purchase_order_id"]; isOneToOne: false; referencedRelation: 'b2b_purchase_orders'; referencedColumns: ["store_id","id"] }]
      }
      b2b_payments: {
        Row: { amount: number; created_at: string; environment: string; id: string; invoice_id: string; payment_method: string; payment_reference: string | null; store_id: string }
        Insert: { amount: number; created_at?: string; environment?: string; id?: string; invoice_id: string; payment_method: string; payment_reference?: string | null; store_id: string }
        Update: { amount?: number; created_at?: string; environment?: string; id?: string; invoice_id?: string; payment_method?: string; payment_reference?: string | null; store_id?: string }
        Relationships: [{ foreignKeyName: 'b2b_payments_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'b2b_payments_store_id_invoice_id_fkey'; columns: ["store_id","invoice_id"]; isOneToOne: false; referencedRelation: 'b2b_invoices'; referencedColumns: ["store_id","id"] }]
      }
      b2b_price_list_items: {
        Row: { created_at: string; environment: string; id: string; moq: number; pack_size: number; price_list_id: string; store_id: string; tier_breaks: { min_qty: number; price: number }[]; unit_price: number; updated_at: string | null; variant_id: string }
        Insert: { created_at?: string; environment?: string; id?: string; moq?: number; pack_size?: number; price_list_id: string; store_id: string; tier_breaks?: { min_qty: number; price: number }[]; unit_price: number; updated_at?: string | null; variant_id: string }
        Update: { created_at?: string; environment?: string; id?: string; moq?: number; pack_size?: number; price_list_id?: string; store_id?: string; tier_breaks?: { min_qty: number; price: number }[]; unit_price?: number; updated_at?: string | null; variant_id?: string }
        Relationships: [{ foreignKeyName: 'b2b_price_list_items_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'b2b_price_list_items_store_id_price_list_id_fkey'; columns: ["store_id","price_list_id"]; isOneToOne: false; referencedRelation: 'b2b_price_lists'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_price_list_items_store_id_variant_id_fkey'; columns: ["store_id","variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }]
      }
      b2b_price_lists: {
        Row: { created_at: string; currency: string; environment: string; id: string; is_active: boolean; is_default: boolean; name: string; store_id: string; updated_at: string | null }
        Insert: { created_at?: string; currency?: string; environment?: string; id?: string; is_active?: boolean; is_default?: boolean; name: string; store_id: string; updated_at?: string | null }
        Update: { created_at?: string; currency?: string; environment?: string; id?: string; is_active?: boolean; is_default?: boolean; name?: string; store_id?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'b2b_price_lists_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      b2b_purchase_orders: {
        Row: { buyer_account_id: string; cancellation_reason: string | null; created_at: string; environment: string; id: string; idempotency_key: string | null; line_items: { variant_id: string; quantity: number; name: string | null; sku: string | null }[]; note: string | null; payment_terms: string | null; po_number: string; quote_id: string | null; requires_payment: boolean; shipping_address: Json | null; status: string; store_id: string; tax_amount: number; total: number; updated_at: string | null }
        Insert: { buyer_account_id: string; cancellation_reason?: string | null; created_at?: string; environment?: string; id?: string; idempotency_key?: string | null; line_items?: { variant_id: string; quantity: number; name: string | null; sku: string | null }[]; note?: string | null; payment_terms?: string | null; po_number: string; quote_id?: string | null; requires_payment?: boolean; shipping_address?: Json | null; status?: string; store_id: string; tax_amount?: number; total: number; updated_at?: string | null }
        Update: { buyer_account_id?: string; cancellation_reason?: string | null; created_at?: string; environment?: string; id?: string; idempotency_key?: string | null; line_items?: { variant_id: string; quantity: number; name: string | null; sku: string | null }[]; note?: string | null; payment_terms?: string | null; po_number?: string; quote_id?: string | null; requires_payment?: boolean; shipping_address?: Json | null; status?: string; store_id?: string; tax_amount?: number; total?: number; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'b2b_purchase_orders_store_id_buyer_account_id_fkey'; columns: ["store_id","buyer_account_id"]; isOneToOne: false; referencedRelation: 'b2b_buyer_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_purchase_orders_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'b2b_purchase_orders_store_id_quote_id_fkey'; columns: ["store_id","quote_id"]; isOneToOne: false; referencedRelation: 'b2b_quotes'; referencedColumns: ["store_id","id"] }]
      }
      b2b_quotes: {
        Row: { buyer_account_id: string; created_at: string; currency: string; environment: string; id: string; line_items: { variant_id: string; quantity: number; unit_price: number; name?: string | null; sku?: string | null }[]; rfq_id: string | null; status: string; store_id: string; subtotal: number; tax_amount: number; total: number; updated_at: string | null; valid_until: string | null }
        Insert: { buyer_account_id: string; created_at?: string; currency?: string; environment?: string; id?: string; line_items?: { variant_id: string; quantity: number; unit_price: number; name?: string | null; sku?: string | null }[]; rfq_id?: string | null; status: string; store_id: string; subtotal?: number; tax_amount?: number; total?: number; updated_at?: string | null; valid_until?: string | null }
        Update: { buyer_account_id?: string; created_at?: string; currency?: string; environment?: string; id?: string; line_items?: { variant_id: string; quantity: number; unit_price: number; name?: string | null; sku?: string | null }[]; rfq_id?: string | null; status?: string; store_id?: string; subtotal?: number; tax_amount?: number; total?: number; updated_at?: string | null; valid_until?: string | null }
        Relationships: [{ foreignKeyName: 'b2b_quotes_store_id_buyer_account_id_fkey'; columns: ["store_id","buyer_account_id"]; isOneToOne: false; referencedRelation: 'b2b_buyer_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_quotes_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'b2b_quotes_store_id_rfq_id_fkey'; columns: ["store_id","rfq_id"]; isOneToOne: false; referencedRelation: 'b2b_rfqs'; referencedColumns: ["store_id","id"] }]
      }
      b2b_rfqs: {
        Row: { buyer_account_id: string; created_at: string; environment: string; id: string; line_items: { variant_id: string; quantity: number }[]; status: string; store_id: string; updated_at: string | null }
        Insert: { buyer_account_id: string; created_at?: string; environment?: string; id?: string; line_items?: { variant_id: string; quantity: number }[]; status?: string; store_id: string; updated_at?: string | null }
        Update: { buyer_account_id?: string; created_at?: string; environment?: string; id?: string; line_items?: { variant_id: string; quantity: number }[]; status?: string; store_id?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'b2b_rfqs_store_id_buyer_account_id_fkey'; columns: ["store_id","buyer_account_id"]; isOneToOne: false; referencedRelation: 'b2b_buyer_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'b2b_rfqs_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      b2b_settings: {
        Row: { allow_retail_fallback: boolean; credit_second_approval_above: number | null; default_checkout_policy: string; default_upfront_orders_required: number; direct_checkout_enabled: boolean; environment: string; id: string; require_order_signing: boolean; store_id: string; updated_at: string }
        Insert: { allow_retail_fallback?: boolean; credit_second_approval_above?: number | null; default_checkout_policy?: string; default_upfront_orders_required?: number; direct_checkout_enabled?: boolean; environment?: string; id?: string; require_order_signing?: boolean; store_id: string; updated_at?: string }
        Update: { allow_retail_fallback?: boolean; credit_second_approval_above?: number | null; default_checkout_policy?: string; default_upfront_orders_required?: number; direct_checkout_enabled?: boolean; environment?: string; id?: string; require_order_signing?: boolean; store_id?: string; updated_at?: string }
        Relationships: [{ foreignKeyName: 'b2b_settings_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      b2b_supplier_applications: {
        Row: { agency_id: string | null; agency_recommendation: string | null; agency_reviewed_at: string | null; applicant_email: string; applicant_name: string | null; business_details: Json | null; business_name: string; country: string | null; created_at: string; id: string; kyb_dossier: Json | null; kyb_requirements_version: string | null; phone: string | null; rejection_reason: string | null; status: string; vendor_type: 'supplier' | 'manufacturer' | 'distributor' | 'wholesaler' | null | null }
        Insert: { agency_id?: string | null; agency_recommendation?: string | null; agency_reviewed_at?: string | null; applicant_email: string; applicant_name?: string | null; business_details?: Json | null; business_name: string; country?: string | null; created_at?: string; id?: string; kyb_dossier?: Json | null; kyb_requirements_version?: string | null; phone?: string | null; rejection_reason?: string | null; status?: string; vendor_type?: 'supplier' | 'manufacturer' | 'distributor' | 'wholesaler' | null | null }
        Update: { agency_id?: string | null; agency_recommendation?: string | null; agency_reviewed_at?: string | null; applicant_email?: string; applicant_name?: string | null; business_details?: Json | null; business_name?: string; country?: string | null; created_at?: string; id?: string; kyb_dossier?: Json | null; kyb_requirements_version?: string | null; phone?: string | null; rejection_reason?: string | null; status?: string; vendor_type?: 'supplier' | 'manufacturer' | 'distributor' | 'wholesaler' | null | null }
        Relationships: [{ foreignKeyName: 'b2b_supplier_applications_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }]
      }
      b2b_supplier_invites: {
        Row: { applicant_email: string; created_at: string; expires_at: string; id: string; last_sent_at: string | null; sent_count: number; status: 'pending' | 'accepted' | 'expired' | 'revoked' }
        Insert: { applicant_email: string; created_at?: string; expires_at: string; id?: string; last_sent_at?: string | null; sent_count?: number; status?: 'pending' | 'accepted' | 'expired' | 'revoked' }
        Update: { applicant_email?: string; created_at?: string; expires_at?: string; id?: string; last_sent_at?: string | null; sent_count?: number; status?: 'pending' | 'accepted' | 'expired' | 'revoked' }
        Relationships: []
      }
      barcode_inventory: {
        Row: { barcode: string; created_at: string; deleted_at: string | null; id: string; status: string; store_id: string; updated_at: string | null; variant_id: string }
        Insert: { barcode: string; created_at?: string; deleted_at?: string | null; id?: string; status?: string; store_id: string; updated_at?: string | null; variant_id: string }
        Update: { barcode?: string; created_at?: string; deleted_at?: string | null; id?: string; status?: string; store_id?: string; updated_at?: string | null; variant_id?: string }
        Relationships: [{ foreignKeyName: 'barcode_inventory_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'barcode_inventory_variant_id_fkey'; columns: ["store_id","variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }]
      }
      broadcasts: {
        Row: { agency_id: string | null; audience: string; body: string; created_at: string; failed_count: number; filter: Json; id: string; preset: string; sent_at: string | null; sent_count: number; status: string; subject: string; type_label: string | null }
        Insert: { agency_id?: string | null; audience: string; body: string; created_at?: string; failed_count?: number; filter?: Json; id?: string; preset: string; sent_at?: string | null; sent_count?: number; status?: string; subject: string; type_label?: string | null }
        Update: { agency_id?: string | null; audience?: string; body?: string; created_at?: string; failed_count?: number; filter?: Json; id?: string; preset?: string; sent_at?: string | null; sent_count?: number; status?: string; subject?: string; type_label?: string | null }
        Relationships: [{ foreignKeyName: 'broadcasts_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }]
      }
      campaign_audiences: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'campaign_audiences_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      campaign_spend_events: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'campaign_spend_events_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      campaigns: {
        Row: { applies_to: string | null; apply_to_days: string[] | null; budget: number | null; budget_account_id: string | null; budget_posted: number; budget_spent: number | null; budget_type: string | null; channels: string[] | null; conversions: number | null; created_at: string; deleted_at: string | null; discount_type: string | null; discount_value: number | null; end_date: string; end_time: string | null; engagement: number | null; environment: string; has_time_restrictions: boolean | null; id: string; image: string | null; image_mobile: string | null; last_sent_at: string | null; name: string; reach: number | null; revenue: number | null; start_date: string; start_time: string | null; status: string; store_id: string; target_audience: string | null; time_zone: string | null; type: string; updated_at: string | null }
        Insert: { applies_to?: string | null; apply_to_days?: string[] | null; budget?: number | null; budget_account_id?: string | null; budget_posted?: number; budget_spent?: number | null; budget_type?: string | null; channels?: string[] | null; conversions?: number | null; created_at?: string; deleted_at?: string | null; discount_type?: string | null; discount_value?: number | null; end_date: string; end_time?: string | null; engagement?: number | null; environment?: string; has_time_restrictions?: boolean | null; id?: string; image?: string | null; image_mobile?: string | null; last_sent_at?: string | null; name: string; reach?: number | null; revenue?: number | null; start_date: string; start_time?: string | null; status?: string; store_id: string; target_audience?: string | null; time_zone?: string | null; type?: string; updated_at?: string | null }
        Update: { applies_to?: string | null; apply_to_days?: string[] | null; budget?: number | null; budget_account_id?: string | null; budget_posted?: number; budget_spent?: number | null; budget_type?: string | null; channels?: string[] | null; conversions?: number | null; created_at?: string; deleted_at?: string | null; discount_type?: string | null; discount_value?: number | null; end_date?: string; end_time?: string | null; engagement?: number | null; environment?: string; has_time_restrictions?: boolean | null; id?: string; image?: string | null; image_mobile?: string | null; last_sent_at?: string | null; name?: string; reach?: number | null; revenue?: number | null; start_date?: string; start_time?: string | null; status?: string; store_id?: string; target_audience?: string | null; time_zone?: string | null; type?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'campaigns_budget_account_id_fkey'; columns: ["store_id","budget_account_id"]; isOneToOne: false; referencedRelation: 'chart_of_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'campaigns_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      cart_abandoned_emitted: {
        Row: { environment: string; id: string; session_id: string; store_id: string }
        Insert: { environment?: string; id?: string; session_id: string; store_id: string }
        Update: { environment?: string; id?: string; session_id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'cart_abandoned_emitted_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      categories: {
        Row: { active: boolean; created_at: string; description: string | null; id: string; image: string | null; name: string; store_id: string; updated_at: string | null }
        Insert: { active?: boolean; created_at?: string; description?: string | null; id?: string; image?: string | null; name: string; store_id: string; updated_at?: string | null }
        Update: { active?: boolean; created_at?: string; description?: string | null; id?: string; image?: string | null; name?: string; store_id?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'categories_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      channel_item_status: {
        Row: { channel_id: string; environment: string; id: string; is_disapproved: boolean; last_checked_at: string; listing_id: string | null; provider: string; reasons: { field?: string; message: string; code?: string }[]; run_id: string | null; sku: string; state: string; store_id: string }
        Insert: { channel_id: string; environment?: string; id?: string; is_disapproved?: boolean; last_checked_at?: string; listing_id?: string | null; provider: string; reasons?: { field?: string; message: string; code?: string }[]; run_id?: string | null; sku: string; state: string; store_id: string }
        Update: { channel_id?: string; environment?: string; id?: string; is_disapproved?: boolean; last_checked_at?: string; listing_id?: string | null; provider?: string; reasons?: { field?: string; message: string; code?: string }[]; run_id?: string | null; sku?: string; state?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'channel_item_status_channel_id_fkey'; columns: ["store_id","channel_id"]; isOneToOne: false; referencedRelation: 'sales_channels'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'channel_item_status_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      channel_sync_logs: {
        Row: { created_at: string; environment: string; errors: { sku?: string; reasons?: string[]; error?: string }[] | null; id: string; items_pushed: number; items_rejected: number; items_total: number; provider: string; status: string; store_id: string; trigger: string }
        Insert: { created_at?: string; environment?: string; errors?: { sku?: string; reasons?: string[]; error?: string }[] | null; id?: string; items_pushed?: number; items_rejected?: number; items_total?: number; provider: string; status: string; store_id: string; trigger: string }
        Update: { created_at?: string; environment?: string; errors?: { sku?: string; reasons?: string[]; error?: string }[] | null; id?: string; items_pushed?: number; items_rejected?: number; items_total?: number; provider?: string; status?: string; store_id?: string; trigger?: string }
        Relationships: [{ foreignKeyName: 'channel_sync_logs_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      chart_of_accounts: {
        Row: { account_code: string; account_name: string; account_type_id: string; balance: number; created_at: string; description: string | null; id: string; is_active: boolean; is_system_account: boolean; opening_balance: number; parent_account_id: string | null; store_id: string; updated_at: string | null }
        Insert: { account_code: string; account_name: string; account_type_id: string; balance?: number; created_at?: string; description?: string | null; id?: string; is_active?: boolean; is_system_account?: boolean; opening_balance?: number; parent_account_id?: string | null; store_id: string; updated_at?: string | null }
        Update: { account_code?: string; account_name?: string; account_type_id?: string; balance?: number; created_at?: string; description?: string | null; id?: string; is_active?: boolean; is_system_account?: boolean; opening_balance?: number; parent_account_id?: string | null; store_id?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'chart_of_accounts_account_type_id_fkey'; columns: ["store_id","account_type_id"]; isOneToOne: false; referencedRelation: 'account_types'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'chart_of_accounts_parent_account_id_fkey'; columns: ["store_id","parent_account_id"]; isOneToOne: false; referencedRelation: 'chart_of_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'chart_of_accounts_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      cms_categories: {
        Row: { deleted_at: string | null; description: string | null; icon: string | null; id: string; is_system: boolean; name: string; slug: string; sort_order: number; store_id: string }
        Insert: { deleted_at?: string | null; description?: string | null; icon?: string | null; id?: string; is_system?: boolean; name: string; slug: string; sort_order?: number; store_id: string }
        Update: { deleted_at?: string | null; description?: string | null; icon?: string | null; id?: string; is_system?: boolean; name?: string; slug?: string; sort_order?: number; store_id?: string }
        Relationships: [{ foreignKeyName: 'cms_categories_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      cms_lookbooks: {
        Row: { created_at: string; deleted_at: string | null; description: string | null; featured_image: string | null; featured_image_mobile: string | null; id: string; images: { url: string; hotspots?: { x: number; y: number; product_id: string; label: string }[] }[]; published_at: string | null; slug: string; status: string; store_id: string; title: string }
        Insert: { created_at?: string; deleted_at?: string | null; description?: string | null; featured_image?: string | null; featured_image_mobile?: string | null; id?: string; images?: { url: string; hotspots?: { x: number; y: number; product_id: string; label: string }[] }[]; published_at?: string | null; slug: string; status?: string; store_id: string; title: string }
        Update: { created_at?: string; deleted_at?: string | null; description?: string | null; featured_image?: string | null; featured_image_mobile?: string | null; id?: string; images?: { url: string; hotspots?: { x: number; y: number; product_id: string; label: string }[] }[]; published_at?: string | null; slug?: string; status?: string; store_id?: string; title?: string }
        Relationships: [{ foreignKeyName: 'cms_lookbooks_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      cms_post_lookbooks: {
        Row: { lookbook_id: string; position: number; post_id: string; store_id: string }
        Insert: { lookbook_id: string; position?: number; post_id: string; store_id: string }
        Update: { lookbook_id?: string; position?: number; post_id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'cms_post_lookbooks_lookbook_id_fkey'; columns: ["store_id","lookbook_id"]; isOneToOne: false; referencedRelation: 'cms_lookbooks'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'cms_post_lookbooks_post_id_fkey'; columns: ["store_id","post_id"]; isOneToOne: false; referencedRelation: 'cms_posts'; referencedColumns: ["store_id","id"] }]
      }
      cms_post_products: {
        Row: { display_type: string; position: number; post_id: string; product_id: string; store_id: string }
        Insert: { display_type?: string; position?: number; post_id: string; product_id: string; store_id: string }
        Update: { display_type?: string; position?: number; post_id?: string; product_id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'cms_post_products_post_id_fkey'; columns: ["store_id","post_id"]; isOneToOne: false; referencedRelation: 'cms_posts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'cms_post_products_product_id_fkey'; columns: ["store_id","product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["store_id","id"] }]
      }
      cms_posts: {
        Row: { author_id: string | null; author_type: string; category_id: string | null; content: Json | null; created_at: string; deleted_at: string | null; excerpt: string | null; featured_image: string | null; featured_image_mobile: string | null; id: string; published_at: string | null; scheduled_at: string | null; seo_description: string | null; seo_keywords: string[] | null; seo_title: string | null; slug: string; status: string; store_id: string; title: string; updated_at: string | null; view_count: number }
        Insert: { author_id?: string | null; author_type?: string; category_id?: string | null; content?: Json | null; created_at?: string; deleted_at?: string | null; excerpt?: string | null; featured_image?: string | null; featured_image_mobile?: string | null; id?: string; published_at?: string | null; scheduled_at?: string | null; seo_description?: string | null; seo_keywords?: string[] | null; seo_title?: string | null; slug: string; status?: string; store_id: string; title: string; updated_at?: string | null; view_count?: number }
        Update: { author_id?: string | null; author_type?: string; category_id?: string | null; content?: Json | null; created_at?: string; deleted_at?: string | null; excerpt?: string | null; featured_image?: string | null; featured_image_mobile?: string | null; id?: string; published_at?: string | null; scheduled_at?: string | null; seo_description?: string | null; seo_keywords?: string[] | null; seo_title?: string | null; slug?: string; status?: string; store_id?: string; title?: string; updated_at?: string | null; view_count?: number }
        Relationships: [{ foreignKeyName: 'cms_posts_category_id_fkey'; columns: ["store_id","category_id"]; isOneToOne: false; referencedRelation: 'cms_categories'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'cms_posts_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      cms_settings: {
        Row: { product_url_pattern: string; store_id: string; storefront_domain: string | null; use_product_slugs: boolean }
        Insert: { product_url_pattern?: string; store_id: string; storefront_domain?: string | null; use_product_slugs?: boolean }
        Update: { product_url_pattern?: string; store_id?: string; storefront_domain?: string | null; use_product_slugs?: boolean }
        Relationships: [{ foreignKeyName: 'cms_settings_store_id_fkey'; columns: ["store_id"]; isOneToOne: true; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      collection_items: {
        Row: { collection_id: string; cost_price: number; created_at: string; description: string; id: string; image_url: string | null; is_product: boolean; line_total: number | null; quantity: number; sku: string | null; sort_order: number | null; store_id: string; tracking_mode: string | null; unit_price: number; variant_id: string | null }
        Insert: { collection_id: string; cost_price?: number; created_at?: string; description: string; id?: string; image_url?: string | null; is_product: boolean; quantity: number; sku?: string | null; sort_order?: number | null; store_id: string; tracking_mode?: string | null; unit_price: number; variant_id?: string | null }
        Update: { collection_id?: string; cost_price?: number; created_at?: string; description?: string; id?: string; image_url?: string | null; is_product?: boolean; quantity?: number; sku?: string | null; sort_order?: number | null; store_id?: string; tracking_mode?: string | null; unit_price?: number; variant_id?: string | null }
        Relationships: [{ foreignKeyName: 'collection_items_collection_id_fkey'; columns: ["store_id","collection_id"]; isOneToOne: false; referencedRelation: 'collections'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'collection_items_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'collection_items_variant_id_fkey'; columns: ["store_id","variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }]
      }
      collection_payments: {
        Row: { amount: number; collection_id: string; created_at: string; id: string; notes: string | null; payment_date: string; payment_method: string; store_id: string; transaction_reference: string | null }
        Insert: { amount: number; collection_id: string; created_at?: string; id?: string; notes?: string | null; payment_date: string; payment_method: string; store_id: string; transaction_reference?: string | null }
        Update: { amount?: number; collection_id?: string; created_at?: string; id?: string; notes?: string | null; payment_date?: string; payment_method?: string; store_id?: string; transaction_reference?: string | null }
        Relationships: [{ foreignKeyName: 'collection_payments_collection_id_fkey'; columns: ["store_id","collection_id"]; isOneToOne: false; referencedRelation: 'collections'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'collection_payments_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      collection_types: {
        Row: { deleted_at: string | null; description: string | null; id: string; name: string; store_id: string }
        Insert: { deleted_at?: string | null; description?: string | null; id?: string; name: string; store_id: string }
        Update: { deleted_at?: string | null; description?: string | null; id?: string; name?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'collection_types_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      collections: {
        Row: { amount: number; amount_paid: number; balance: number | null; collection_type_id: string | null; created_at: string | null; customer_id: string | null; deleted_at: string | null; description: string | null; due_date: string; id: string; invoice_pdf_url: string | null; invoice_sent_at: string | null; is_tax_included: boolean; issue_date: string | null; notes: string | null; payment_method: string | null; payment_reference: string | null; reference_number: string | null; sale_id: string | null; sold_at: string | null; status: string; store_id: string; tax_rate: number | null }
        Insert: { amount: number; amount_paid?: number; collection_type_id?: string | null; created_at?: string | null; customer_id?: string | null; deleted_at?: string | null; description?: string | null; due_date: string; id?: string; invoice_pdf_url?: string | null; invoice_sent_at?: string | null; is_tax_included?: boolean; issue_date?: string | null; notes?: string | null; payment_method?: string | null; payment_reference?: string | null; reference_number?: string | null; sale_id?: string | null; sold_at?: string | null; status?: string; store_id: string; tax_rate?: number | null }
        Update: { amount?: number; amount_paid?: number; collection_type_id?: string | null; created_at?: string | null; customer_id?: string | null; deleted_at?: string | null; description?: string | null; due_date?: string; id?: string; invoice_pdf_url?: string | null; invoice_sent_at?: string | null; is_tax_included?: boolean; issue_date?: string | null; notes?: string | null; payment_method?: string | null; payment_reference?: string | null; reference_number?: string | null; sale_id?: string | null; sold_at?: string | null; status?: string; store_id?: string; tax_rate?: number | null }
        Relationships: [{ foreignKeyName: 'collections_collection_type_id_fkey'; columns: ["store_id","collection_type_id"]; isOneToOne: false; referencedRelation: 'collection_types'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'collections_customer_id_fkey'; columns: ["customer_id"]; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ["id"] }, { foreignKeyName: 'collections_sale_id_fkey'; columns: ["store_id","sale_id"]; isOneToOne: false; referencedRelation: 'sales'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'collections_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      contact_replies: {
        Row: { body: string; error: string | null; from_persona: string; id: string; sent_at: string; subject: string; submission_id: string; to_email: string }
        Insert: { body: string; error?: string | null; from_persona: string; id?: string; sent_at?: string; subject: string; submission_id: string; to_email: string }
        Update: { body?: string; error?: string | null; from_persona?: string; id?: string; sent_at?: string; subject?: string; submission_id?: string; to_email?: string }
        Relationships: [{ foreignKeyName: 'contact_replies_submission_id_fkey'; columns: ["submission_id"]; isOneToOne: false; referencedRelation: 'contact_submissions'; referencedColumns: ["id"] }]
      }
      contact_submissions: {
        Row: { company: string | null; created_at: string; email: string; id: string; inquiry_type: string | null; message: string; name: string; phone: string | null; priority: string | null; priority_reason: string | null; priority_source: string | null; source_url: string | null; spam_since: string | null; status: 'new' | 'in-progress' | 'resolved' | 'spam'; subject: string | null }
        Insert: { company?: string | null; created_at?: string; email: string; id?: string; inquiry_type?: string | null; message: string; name: string; phone?: string | null; priority?: string | null; priority_reason?: string | null; priority_source?: string | null; source_url?: string | null; spam_since?: string | null; status?: 'new' | 'in-progress' | 'resolved' | 'spam'; subject?: string | null }
        Update: { company?: string | null; created_at?: string; email?: string; id?: string; inquiry_type?: string | null; message?: string; name?: string; phone?: string | null; priority?: string | null; priority_reason?: string | null; priority_source?: string | null; source_url?: string | null; spam_since?: string | null; status?: 'new' | 'in-progress' | 'resolved' | 'spam'; subject?: string | null }
        Relationships: []
      }
      credit_score_calculations: {
        Row: { baseline_status: string | null; calculated_at: string; component_details: {
  confidence?: string
  dimensions?: {
    key: string; label: string; weight: number; score: number | null; applicable?: boolean
    factors?: { kind: string; text: string }[]
  }[]
  tips?: { helping?: string[]; improve?: string[] }
} | null | null; id: string; risk_level: string | null; score_value: number; store_id: string; triggered_by: string }
        Insert: { baseline_status?: string | null; calculated_at?: string; component_details?: {
  confidence?: string
  dimensions?: {
    key: string; label: string; weight: number; score: number | null; applicable?: boolean
    factors?: { kind: string; text: string }[]
  }[]
  tips?: { helping?: string[]; improve?: string[] }
} | null | null; id?: string; risk_level?: string | null; score_value: number; store_id: string; triggered_by?: string }
        Update: { baseline_status?: string | null; calculated_at?: string; component_details?: {
  confidence?: string
  dimensions?: {
    key: string; label: string; weight: number; score: number | null; applicable?: boolean
    factors?: { kind: string; text: string }[]
  }[]
  tips?: { helping?: string[]; improve?: string[] }
} | null | null; id?: string; risk_level?: string | null; score_value?: number; store_id?: string; triggered_by?: string }
        Relationships: [{ foreignKeyName: 'credit_score_calculations_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      currency_regions: {
        Row: { currency_id: string; display_name: string; geometry: Json; name: string; place: number; short_name: string | null; store_id: string }
        Insert: { currency_id: string; display_name: string; geometry: Json; name: string; place: number; short_name?: string | null; store_id: string }
        Update: { currency_id?: string; display_name?: string; geometry?: Json; name?: string; place?: number; short_name?: string | null; store_id?: string }
        Relationships: [{ foreignKeyName: 'currency_regions_currency_id_fkey'; columns: ["currency_id"]; isOneToOne: false; referencedRelation: 'store_currencies'; referencedColumns: ["id"] }, { foreignKeyName: 'currency_regions_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      custom_field_definitions: {
        Row: { agency_id: string | null; created_at: string; default_value: string | null; display_order: number | null; entity_type: string; environment: string; field_group: string | null; field_label: string; field_name: string; field_options: Json; field_type: string; help_text: string | null; id: string; is_active: boolean | null; is_public: boolean; is_required: boolean; owner_scope: string; placeholder_text: string | null; store_id: string | null; unit_type: string | null; validation_rules: Json | null }
        Insert: { agency_id?: string | null; created_at?: string; default_value?: string | null; display_order?: number | null; entity_type: string; environment?: string; field_group?: string | null; field_label: string; field_name: string; field_options?: Json; field_type: string; help_text?: string | null; id?: string; is_active?: boolean | null; is_public?: boolean; is_required?: boolean; owner_scope: string; placeholder_text?: string | null; store_id?: string | null; unit_type?: string | null; validation_rules?: Json | null }
        Update: { agency_id?: string | null; created_at?: string; default_value?: string | null; display_order?: number | null; entity_type?: string; environment?: string; field_group?: string | null; field_label?: string; field_name?: string; field_options?: Json; field_type?: string; help_text?: string | null; id?: string; is_active?: boolean | null; is_public?: boolean; is_required?: boolean; owner_scope?: string; placeholder_text?: string | null; store_id?: string | null; unit_type?: string | null; validation_rules?: Json | null }
        Relationships: [{ foreignKeyName: 'custom_field_definitions_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }, { foreignKeyName: 'custom_field_definitions_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      custom_field_values: {
        Row: { entity_id: string; entity_type: string; environment: string; field_name: string; store_id: string; value: string | null; value_json: Json | null }
        Insert: { entity_id: string; entity_type: string; environment?: string; field_name: string; store_id: string; value?: string | null; value_json?: Json | null }
        Update: { entity_id?: string; entity_type?: string; environment?: string; field_name?: string; store_id?: string; value?: string | null; value_json?: Json | null }
        Relationships: []
      }
      customer_addresses: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'customer_addresses_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      customer_message_activity: {
        Row: { attempts: number; channel: string; error: string | null; id: string; job_id: number | null; provider: string | null; status: string; store_id: string; trigger_key: string; updated_at: string }
        Insert: { attempts?: number; channel: string; error?: string | null; id?: string; job_id?: number | null; provider?: string | null; status: string; store_id: string; trigger_key: string; updated_at?: string }
        Update: { attempts?: number; channel?: string; error?: string | null; id?: string; job_id?: number | null; provider?: string | null; status?: string; store_id?: string; trigger_key?: string; updated_at?: string }
        Relationships: [{ foreignKeyName: 'customer_message_activity_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      customer_message_templates: {
        Row: { body: string; channel: string; enabled: boolean; store_id: string; subject: string | null; trigger_key: string }
        Insert: { body: string; channel: string; enabled: boolean; store_id: string; subject?: string | null; trigger_key: string }
        Update: { body?: string; channel?: string; enabled?: boolean; store_id?: string; subject?: string | null; trigger_key?: string }
        Relationships: [{ foreignKeyName: 'customer_message_templates_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      customer_stores: {
        Row: { affiliation_date: string | null; customer_id: string; last_purchase_date: string | null; preferred_store: boolean | null; status: string; store_id: string; total_purchases: number | null; total_spent: number | null }
        Insert: { affiliation_date?: string | null; customer_id: string; last_purchase_date?: string | null; preferred_store?: boolean | null; status?: string; store_id: string; total_purchases?: number | null; total_spent?: number | null }
        Update: { affiliation_date?: string | null; customer_id?: string; last_purchase_date?: string | null; preferred_store?: boolean | null; status?: string; store_id?: string; total_purchases?: number | null; total_spent?: number | null }
        Relationships: [{ foreignKeyName: 'customer_stores_customer_id_fkey'; columns: ["customer_id"]; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ["id"] }, { foreignKeyName: 'customer_stores_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      customer_tiers: {
        Row: { color: string | null; created_at: string | null; description: string | null; id: string; is_active: boolean; name: string; sort_order: number; store_id: string }
        Insert: { color?: string | null; created_at?: string | null; description?: string | null; id?: string; is_active?: boolean; name: string; sort_order: number; store_id: string }
        Update: { color?: string | null; created_at?: string | null; description?: string | null; id?: string; is_active?: boolean; name?: string; sort_order?: number; store_id?: string }
        Relationships: [{ foreignKeyName: 'customer_tiers_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      customers: {
        Row: { address: string | null; created_at: string; days_since_last_purchase: number | null; deleted_at: string | null; email: string | null; environment: string; id: string; join_date: string | null; last_purchase: string | null; name: string; phone: string | null; rfm_segment: string | null; status: string; store_id: string; tier: string | null; total_purchases: number | null; transaction_count: number | null; updated_at: string }
        Insert: { address?: string | null; created_at?: string; days_since_last_purchase?: number | null; deleted_at?: string | null; email?: string | null; environment?: string; id?: string; join_date?: string | null; last_purchase?: string | null; name: string; phone?: string | null; rfm_segment?: string | null; status?: string; store_id: string; tier?: string | null; total_purchases?: number | null; transaction_count?: number | null; updated_at?: string }
        Update: { address?: string | null; created_at?: string; days_since_last_purchase?: number | null; deleted_at?: string | null; email?: string | null; environment?: string; id?: string; join_date?: string | null; last_purchase?: string | null; name?: string; phone?: string | null; rfm_segment?: string | null; status?: string; store_id?: string; tier?: string | null; total_purchases?: number | null; transaction_count?: number | null; updated_at?: string }
        Relationships: [{ foreignKeyName: 'customers_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      data_export_jobs: {
        Row: { created_at: string; download_url: string | null; error: string | null; expires_at: string | null; id: string; row_counts: Record<string, number> | null; status: string; store_id: string }
        Insert: { created_at?: string; download_url?: string | null; error?: string | null; expires_at?: string | null; id?: string; row_counts?: Record<string, number> | null; status?: string; store_id: string }
        Update: { created_at?: string; download_url?: string | null; error?: string | null; expires_at?: string | null; id?: string; row_counts?: Record<string, number> | null; status?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'data_export_jobs_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      delivery_pricing_tiers: {
        Row: { delivery_fee: number; free_delivery_threshold: number | null; id: string; is_active: boolean; max_distance_meters: number; min_distance_meters: number; priority: number; store_id: string; tier_name: string }
        Insert: { delivery_fee: number; free_delivery_threshold?: number | null; id?: string; is_active?: boolean; max_distance_meters?: number; min_distance_meters?: number; priority?: number; store_id: string; tier_name: string }
        Update: { delivery_fee?: number; free_delivery_threshold?: number | null; id?: string; is_active?: boolean; max_distance_meters?: number; min_distance_meters?: number; priority?: number; store_id?: string; tier_name?: string }
        Relationships: [{ foreignKeyName: 'delivery_pricing_tiers_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      delivery_zones: {
        Row: { color: string; delivery_fee: number; free_delivery_threshold: number | null; id: string; is_active: boolean; priority: number; store_id: string; zone_name: string; zone_polygon: Json }
        Insert: { color?: string; delivery_fee: number; free_delivery_threshold?: number | null; id?: string; is_active?: boolean; priority?: number; store_id: string; zone_name: string; zone_polygon: Json }
        Update: { color?: string; delivery_fee?: number; free_delivery_threshold?: number | null; id?: string; is_active?: boolean; priority?: number; store_id?: string; zone_name?: string; zone_polygon?: Json }
        Relationships: [{ foreignKeyName: 'delivery_zones_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      deployment_config: {
        Row: { branding: Record<string, string>; feature_overrides: Record<string, boolean>; id: number; mode: "standard" | "marketplace" | "supplier"; stores_a_day: number }
        Insert: { branding?: Record<string, string>; feature_overrides?: Record<string, boolean>; id?: number; mode?: "standard" | "marketplace" | "supplier"; stores_a_day?: number }
        Update: { branding?: Record<string, string>; feature_overrides?: Record<string, boolean>; id?: number; mode?: "standard" | "marketplace" | "supplier"; stores_a_day?: number }
        Relationships: []
      }
      ecommerce_inquiries: {
        Row: { attachments: Json | null; created_at: string; customer_email: string | null; customer_id: string | null; customer_name: string | null; customer_phone: string | null; environment: string; id: string; inquiry_type: string | null; message: string | null; order_id: string | null; priority: string | null; product_id: string | null; status: string | null; store_id: string; subject: string | null; updated_at: string | null }
        Insert: { attachments?: Json | null; created_at?: string; customer_email?: string | null; customer_id?: string | null; customer_name?: string | null; customer_phone?: string | null; environment?: string; id?: string; inquiry_type?: string | null; message?: string | null; order_id?: string | null; priority?: string | null; product_id?: string | null; status?: string | null; store_id?: string; subject?: string | null; updated_at?: string | null }
        Update: { attachments?: Json | null; created_at?: string; customer_email?: string | null; customer_id?: string | null; customer_name?: string | null; customer_phone?: string | null; environment?: string; id?: string; inquiry_type?: string | null; message?: string | null; order_id?: string | null; priority?: string | null; product_id?: string | null; status?: string | null; store_id?: string; subject?: string | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'ecommerce_inquiries_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ecommerce_message_feedback: {
        Row: { environment: string; id: string; rating: number; thread_id: string }
        Insert: { environment?: string; id?: string; rating: number; thread_id: string }
        Update: { environment?: string; id?: string; rating?: number; thread_id?: string }
        Relationships: [{ foreignKeyName: 'ecommerce_message_feedback_thread_id_fkey'; columns: ["thread_id"]; isOneToOne: false; referencedRelation: 'ecommerce_message_threads'; referencedColumns: ["id"] }]
      }
      ecommerce_message_threads: {
        Row: { archived_at: string | null; created_at: string; customer_email: string | null; customer_id: string | null; customer_name: string | null; customer_phone: string | null; customer_satisfaction: number | null; environment: string; first_response_time_minutes: number | null; id: string; is_archived: boolean; is_muted: boolean; is_pinned: boolean; last_message_at: string; last_message_by: string | null; muted_at: string | null; order_id: string | null; pinned_at: string | null; priority: string | null; product_id: string | null; status: string; store_avatar: string | null; store_id: string; store_name: string | null; subject: string | null; thread_type: string | null; unread_count_customer: number; unread_count_store: number; updated_at: string | null }
        Insert: { archived_at?: string | null; created_at?: string; customer_email?: string | null; customer_id?: string | null; customer_name?: string | null; customer_phone?: string | null; customer_satisfaction?: number | null; environment?: string; first_response_time_minutes?: number | null; id?: string; is_archived?: boolean; is_muted?: boolean; is_pinned?: boolean; last_message_at?: string; last_message_by?: string | null; muted_at?: string | null; order_id?: string | null; pinned_at?: string | null; priority?: string | null; product_id?: string | null; status?: string; store_avatar?: string | null; store_id: string; store_name?: string | null; subject?: string | null; thread_type?: string | null; unread_count_customer?: number; unread_count_store?: number; updated_at?: string | null }
        Update: { archived_at?: string | null; created_at?: string; customer_email?: string | null; customer_id?: string | null; customer_name?: string | null; customer_phone?: string | null; customer_satisfaction?: number | null; environment?: string; first_response_time_minutes?: number | null; id?: string; is_archived?: boolean; is_muted?: boolean; is_pinned?: boolean; last_message_at?: string; last_message_by?: string | null; muted_at?: string | null; order_id?: string | null; pinned_at?: string | null; priority?: string | null; product_id?: string | null; status?: string; store_avatar?: string | null; store_id?: string; store_name?: string | null; subject?: string | null; thread_type?: string | null; unread_count_customer?: number; unread_count_store?: number; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'ecommerce_message_threads_order_id_fkey'; columns: ["store_id","order_id"]; isOneToOne: false; referencedRelation: 'online_orders'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'ecommerce_message_threads_product_id_fkey'; columns: ["store_id","product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'ecommerce_message_threads_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ecommerce_messages: {
        Row: { attachments: Json | null; created_at: string; deleted_at: string | null; edited_at: string | null; environment: string; id: string; is_automated: boolean | null; is_deleted: boolean; is_edited: boolean; is_internal_note: boolean | null; message_content: string; message_status: string | null; message_type: string | null; metadata: Json | null; read_at: string | null; sender_id: string | null; sender_name: string | null; sender_type: string; store_id: string; thread_id: string; updated_at: string | null }
        Insert: { attachments?: Json | null; created_at?: string; deleted_at?: string | null; edited_at?: string | null; environment?: string; id?: string; is_automated?: boolean | null; is_deleted?: boolean; is_edited?: boolean; is_internal_note?: boolean | null; message_content: string; message_status?: string | null; message_type?: string | null; metadata?: Json | null; read_at?: string | null; sender_id?: string | null; sender_name?: string | null; sender_type: string; store_id: string; thread_id: string; updated_at?: string | null }
        Update: { attachments?: Json | null; created_at?: string; deleted_at?: string | null; edited_at?: string | null; environment?: string; id?: string; is_automated?: boolean | null; is_deleted?: boolean; is_edited?: boolean; is_internal_note?: boolean | null; message_content?: string; message_status?: string | null; message_type?: string | null; metadata?: Json | null; read_at?: string | null; sender_id?: string | null; sender_name?: string | null; sender_type?: string; store_id?: string; thread_id?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'ecommerce_messages_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'ecommerce_messages_thread_id_fkey'; columns: ["store_id","thread_id"]; isOneToOne: false; referencedRelation: 'ecommerce_message_threads'; referencedColumns: ["store_id","id"] }]
      }
      ecommerce_notifications: {
        Row: { channels: string[] | null; created_at: string; environment: string; id: string; is_read: boolean | null; message: string | null; read_at: string | null; recipient_id: string; recipient_type: string; store_id: string; title: string | null; updated_at: string | null }
        Insert: { channels?: string[] | null; created_at?: string; environment?: string; id?: string; is_read?: boolean | null; message?: string | null; read_at?: string | null; recipient_id: string; recipient_type: string; store_id?: string; title?: string | null; updated_at?: string | null }
        Update: { channels?: string[] | null; created_at?: string; environment?: string; id?: string; is_read?: boolean | null; message?: string | null; read_at?: string | null; recipient_id?: string; recipient_type?: string; store_id?: string; title?: string | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'ecommerce_notifications_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      expense_categories: {
        Row: { budget: number; created_at: string; deleted_at: string | null; id: string; name: string; spent: number; store_id: string; updated_at: string | null }
        Insert: { budget?: number; created_at?: string; deleted_at?: string | null; id?: string; name: string; spent?: number; store_id: string; updated_at?: string | null }
        Update: { budget?: number; created_at?: string; deleted_at?: string | null; id?: string; name?: string; spent?: number; store_id?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'expense_categories_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      expense_category_templates: {
        Row: { account_code: string | null; business_type: string; category_name: string; default_budget: number; description: string | null; id: string; is_essential: boolean; sort_order: number; store_id: string }
        Insert: { account_code?: string | null; business_type: string; category_name: string; default_budget?: number; description?: string | null; id?: string; is_essential?: boolean; sort_order?: number; store_id: string }
        Update: { account_code?: string | null; business_type?: string; category_name?: string; default_budget?: number; description?: string | null; id?: string; is_essential?: boolean; sort_order?: number; store_id?: string }
        Relationships: [{ foreignKeyName: 'expense_category_templates_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      expenses: {
        Row: { amount: number; approved_by: string | null; category_id: string | null; created_at: string; date: string; deleted_at: string | null; description: string | null; id: string; notes: string | null; payment_method: string | null; receipt: string | null; status: string; store_id: string }
        Insert: { amount: number; approved_by?: string | null; category_id?: string | null; created_at?: string; date: string; deleted_at?: string | null; description?: string | null; id?: string; notes?: string | null; payment_method?: string | null; receipt?: string | null; status?: string; store_id: string }
        Update: { amount?: number; approved_by?: string | null; category_id?: string | null; created_at?: string; date?: string; deleted_at?: string | null; description?: string | null; id?: string; notes?: string | null; payment_method?: string | null; receipt?: string | null; status?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'expenses_category_id_fkey'; columns: ["store_id","category_id"]; isOneToOne: false; referencedRelation: 'expense_categories'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'expenses_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      extension_audit_findings: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'extension_audit_findings_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      extension_runs: {
        Row: { created_at: string; duration_ms: number | null; environment: string; error: string | null; event_id: string | null; extension_id: string; id: string; log: Json | null; output: Json | null; status: string; store_id: string; subject: string | null; trigger: string | null }
        Insert: { created_at?: string; duration_ms?: number | null; environment?: string; error?: string | null; event_id?: string | null; extension_id: string; id?: string; log?: Json | null; output?: Json | null; status: string; store_id: string; subject?: string | null; trigger?: string | null }
        Update: { created_at?: string; duration_ms?: number | null; environment?: string; error?: string | null; event_id?: string | null; extension_id?: string; id?: string; log?: Json | null; output?: Json | null; status?: string; store_id?: string; subject?: string | null; trigger?: string | null }
        Relationships: [{ foreignKeyName: 'extension_runs_store_id_extension_id_fkey'; columns: ["store_id","extension_id"]; isOneToOne: false; referencedRelation: 'merchant_extensions'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'extension_runs_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      extension_usage: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'extension_usage_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      gift_card_automation_rules: {
        Row: { id: string; name: string; reward: number; status: string; store_id: string; threshold: number }
        Insert: { id?: string; name: string; reward: number; status?: string; store_id: string; threshold: number }
        Update: { id?: string; name?: string; reward?: number; status?: string; store_id?: string; threshold?: number }
        Relationships: [{ foreignKeyName: 'gift_card_automation_rules_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      gift_cards: {
        Row: { balance: number; code: string; created_at: string; customer_id: string | null; deleted_at: string | null; environment: string; expiry_date: string | null; id: string; issued_date: string | null; issued_to: string | null; last_used: string | null; max_redemptions: number | null; maximum_usage_percentage: number | null; minimum_purchase_amount: number | null; redemption_count: number | null; source_return_id: string | null; status: string; store_id: string; type: string; usage_restrictions: {
  excluded_categories?: string[]
  excluded_products?: string[]
  minimum_items?: number
  time_restrictions?: { allowed_hours?: { start: string; end: string }; allowed_days?: string[] }
} | null; value: number }
        Insert: { balance: number; code: string; created_at?: string; customer_id?: string | null; deleted_at?: string | null; environment?: string; expiry_date?: string | null; id?: string; issued_date?: string | null; issued_to?: string | null; last_used?: string | null; max_redemptions?: number | null; maximum_usage_percentage?: number | null; minimum_purchase_amount?: number | null; redemption_count?: number | null; source_return_id?: string | null; status?: string; store_id: string; type?: string; usage_restrictions?: {
  excluded_categories?: string[]
  excluded_products?: string[]
  minimum_items?: number
  time_restrictions?: { allowed_hours?: { start: string; end: string }; allowed_days?: string[] }
} | null; value: number }
        Update: { balance?: number; code?: string; created_at?: string; customer_id?: string | null; deleted_at?: string | null; environment?: string; expiry_date?: string | null; id?: string; issued_date?: string | null; issued_to?: string | null; last_used?: string | null; max_redemptions?: number | null; maximum_usage_percentage?: number | null; minimum_purchase_amount?: number | null; redemption_count?: number | null; source_return_id?: string | null; status?: string; store_id?: string; type?: string; usage_restrictions?: {
  excluded_categories?: string[]
  excluded_products?: string[]
  minimum_items?: number
  time_restrictions?: { allowed_hours?: { start: string; end: string }; allowed_days?: string[] }
} | null; value?: number }
        Relationships: [{ foreignKeyName: 'gift_cards_customer_id_fkey'; columns: ["customer_id"]; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ["id"] }, { foreignKeyName: 'gift_cards_source_return_id_fkey'; columns: ["source_return_id"]; isOneToOne: false; referencedRelation: 'returns'; referencedColumns: ["id"] }, { foreignKeyName: 'gift_cards_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      google_ads_settings: {
        Row: { account_chosen_at: string | null; ads_connected: boolean; customer_id: string | null; dm_connected: boolean; environment: string; id: string; in_store_action_id: string | null; manager_customer_id: string | null; online_action_id: string | null; store_id: string; storefront_url: string | null; terms_accepted_at: string | null; write_disabled_reason: string | null }
        Insert: { account_chosen_at?: string | null; ads_connected?: boolean; customer_id?: string | null; dm_connected?: boolean; environment?: string; id?: string; in_store_action_id?: string | null; manager_customer_id?: string | null; online_action_id?: string | null; store_id: string; storefront_url?: string | null; terms_accepted_at?: string | null; write_disabled_reason?: string | null }
        Update: { account_chosen_at?: string | null; ads_connected?: boolean; customer_id?: string | null; dm_connected?: boolean; environment?: string; id?: string; in_store_action_id?: string | null; manager_customer_id?: string | null; online_action_id?: string | null; store_id?: string; storefront_url?: string | null; terms_accepted_at?: string | null; write_disabled_reason?: string | null }
        Relationships: [{ foreignKeyName: 'google_ads_settings_store_id_fkey'; columns: ["store_id"]; isOneToOne: true; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      integration_settings: {
        Row: { anthropic_byo_enabled: boolean | null; anthropic_connected_at: string | null; avalara_account_id_vault_id: string | null; avalara_address_validation: boolean | null; avalara_company_code: string | null; avalara_configured: boolean | null; avalara_default_tax_code: string | null; avalara_enabled: boolean | null; avalara_environment: string | null; avalara_license_key_vault_id: string | null; backup_enabled: boolean | null; backup_frequency: string | null; backup_provider: string | null; backup_time: string | null; created_at: string; email_enabled: boolean | null; email_from_email: string | null; email_from_name: string | null; email_host: string | null; email_password: string | null; email_port: number | null; email_provider: string | null; email_username: string | null; gemini_api_key_vault_id: string | null; gemini_byo_enabled: boolean | null; gemini_configured: boolean | null; gemini_connected_at: string | null; id: string; klaviyo_account_id: string | null; klaviyo_auth_mode: string | null; klaviyo_default_list_id: string | null; klaviyo_enabled: boolean | null; notification_provider: string | null; quickbooks_connected_at: string | null; quickbooks_enabled: boolean | null; quickbooks_last_sync_at: string | null; quickbooks_realm_id: string | null; resend_api_key_vault_id: string | null; resend_configured: boolean | null; resend_from_email: string | null; resend_from_name: string | null; resend_reply_to: string | null; shippo_configured: boolean | null; shippo_default_carrier: string | null; shippo_enabled: boolean | null; shippo_test_mode: boolean | null; shippo_token_vault_id: string | null; sms_api_key: string | null; sms_enabled: boolean | null; sms_provider: string | null; sms_sender_id: string | null; sms_username: string | null; store_id: string; twilio_account_sid_vault_id: string | null; twilio_configured: boolean | null; twilio_from_number: string | null; updated_at: string | null }
        Insert: { anthropic_byo_enabled?: boolean | null; anthropic_connected_at?: string | null; avalara_account_id_vault_id?: string | null; avalara_address_validation?: boolean | null; avalara_company_code?: string | null; avalara_default_tax_code?: string | null; avalara_enabled?: boolean | null; avalara_environment?: string | null; avalara_license_key_vault_id?: string | null; backup_enabled?: boolean | null; backup_frequency?: string | null; backup_provider?: string | null; backup_time?: string | null; created_at?: string; email_enabled?: boolean | null; email_from_email?: string | null; email_from_name?: string | null; email_host?: string | null; email_password?: string | null; email_port?: number | null; email_provider?: string | null; email_username?: string | null; gemini_api_key_vault_id?: string | null; gemini_byo_enabled?: boolean | null; gemini_connected_at?: string | null; id?: string; klaviyo_account_id?: string | null; klaviyo_auth_mode?: string | null; klaviyo_default_list_id?: string | null; klaviyo_enabled?: boolean | null; notification_provider?: string | null; quickbooks_connected_at?: string | null; quickbooks_enabled?: boolean | null; quickbooks_last_sync_at?: string | null; quickbooks_realm_id?: string | null; resend_api_key_vault_id?: string | null; resend_from_email?: string | null; resend_from_name?: string | null; resend_reply_to?: string | null; shippo_default_carrier?: string | null; shippo_enabled?: boolean | null; shippo_test_mode?: boolean | null; shippo_token_vault_id?: string | null; sms_api_key?: string | null; sms_enabled?: boolean | null; sms_provider?: string | null; sms_sender_id?: string | null; sms_username?: string | null; store_id: string; twilio_account_sid_vault_id?: string | null; twilio_from_number?: string | null; updated_at?: string | null }
        Update: { anthropic_byo_enabled?: boolean | null; anthropic_connected_at?: string | null; avalara_account_id_vault_id?: string | null; avalara_address_validation?: boolean | null; avalara_company_code?: string | null; avalara_default_tax_code?: string | null; avalara_enabled?: boolean | null; avalara_environment?: string | null; avalara_license_key_vault_id?: string | null; backup_enabled?: boolean | null; backup_frequency?: string | null; backup_provider?: string | null; backup_time?: string | null; created_at?: string; email_enabled?: boolean | null; email_from_email?: string | null; email_from_name?: string | null; email_host?: string | null; email_password?: string | null; email_port?: number | null; email_provider?: string | null; email_username?: string | null; gemini_api_key_vault_id?: string | null; gemini_byo_enabled?: boolean | null; gemini_connected_at?: string | null; id?: string; klaviyo_account_id?: string | null; klaviyo_auth_mode?: string | null; klaviyo_default_list_id?: string | null; klaviyo_enabled?: boolean | null; notification_provider?: string | null; quickbooks_connected_at?: string | null; quickbooks_enabled?: boolean | null; quickbooks_last_sync_at?: string | null; quickbooks_realm_id?: string | null; resend_api_key_vault_id?: string | null; resend_from_email?: string | null; resend_from_name?: string | null; resend_reply_to?: string | null; shippo_default_carrier?: string | null; shippo_enabled?: boolean | null; shippo_test_mode?: boolean | null; shippo_token_vault_id?: string | null; sms_api_key?: string | null; sms_enabled?: boolean | null; sms_provider?: string | null; sms_sender_id?: string | null; sms_username?: string | null; store_id?: string; twilio_account_sid_vault_id?: string | null; twilio_from_number?: string | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'integration_settings_store_id_fkey'; columns: ["store_id"]; isOneToOne: true; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      inventory_sync_log: {
        Row: { channel: string; created_at: string; delta: number; direction: string; id: string; note: string | null; origin: string; resulting_stock: number | null; store_id: string; variant_id: string | null }
        Insert: { channel?: string; created_at?: string; delta?: number; direction: string; id?: string; note?: string | null; origin: string; resulting_stock?: number | null; store_id: string; variant_id?: string | null }
        Update: { channel?: string; created_at?: string; delta?: number; direction?: string; id?: string; note?: string | null; origin?: string; resulting_stock?: number | null; store_id?: string; variant_id?: string | null }
        Relationships: [{ foreignKeyName: 'inventory_sync_log_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'inventory_sync_log_variant_id_fkey'; columns: ["store_id","variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }]
      }
      inventory_tracking: {
        Row: { arriving: number; arriving_since: string | null; delivered: number; delivered_on: string | null; found_singly: number; last_restocked: string | null; missing_codes: string[]; raises: number; step: number; stock: number | null; store_id: string; threshold: number | null; undelivered: number; variant_id: string; written_off: number }
        Insert: { arriving?: number; arriving_since?: string | null; delivered?: number; delivered_on?: string | null; found_singly?: number; last_restocked?: string | null; missing_codes?: string[]; raises?: number; step?: number; stock?: number | null; store_id: string; threshold?: number | null; undelivered?: number; variant_id: string; written_off?: number }
        Update: { arriving?: number; arriving_since?: string | null; delivered?: number; delivered_on?: string | null; found_singly?: number; last_restocked?: string | null; missing_codes?: string[]; raises?: number; step?: number; stock?: number | null; store_id?: string; threshold?: number | null; undelivered?: number; variant_id?: string; written_off?: number }
        Relationships: [{ foreignKeyName: 'inventory_tracking_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'inventory_tracking_variant_id_fkey'; columns: ["store_id","variant_id"]; isOneToOne: true; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }]
      }
      invoice_payment_settings: {
        Row: { account_details: Json; color_hex: string | null; display_order: number; icon_name: string | null; id: string; instructions: string; is_active: boolean; method_name: string; method_type: string; qr_code_data: string; show_qr_code: boolean; store_id: string }
        Insert: { account_details: Json; color_hex?: string | null; display_order: number; icon_name?: string | null; id?: string; instructions: string; is_active?: boolean; method_name: string; method_type: string; qr_code_data: string; show_qr_code?: boolean; store_id: string }
        Update: { account_details?: Json; color_hex?: string | null; display_order?: number; icon_name?: string | null; id?: string; instructions?: string; is_active?: boolean; method_name?: string; method_type?: string; qr_code_data?: string; show_qr_code?: boolean; store_id?: string }
        Relationships: [{ foreignKeyName: 'invoice_payment_settings_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      invoice_settings: {
        Row: { created_at: string; decimal_places: number | null; footer: string | null; id: string; next_number: number | null; prefix: string | null; show_logo: boolean | null; show_signature: boolean | null; store_id: string; tax_rate: number | null; terms: string | null; updated_at: string | null }
        Insert: { created_at?: string; decimal_places?: number | null; footer?: string | null; id?: string; next_number?: number | null; prefix?: string | null; show_logo?: boolean | null; show_signature?: boolean | null; store_id: string; tax_rate?: number | null; terms?: string | null; updated_at?: string | null }
        Update: { created_at?: string; decimal_places?: number | null; footer?: string | null; id?: string; next_number?: number | null; prefix?: string | null; show_logo?: boolean | null; show_signature?: boolean | null; store_id?: string; tax_rate?: number | null; terms?: string | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'invoice_settings_store_id_fkey'; columns: ["store_id"]; isOneToOne: true; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      journal_entries: {
        Row: { created_at: string; created_by: string | null; description: string | null; document: string | null; entry_date: string; entry_number: string; id: string; reference_id: string | null; reference_type: string; search_text: string | null; status: string; store_id: string; total_credit: number; total_debit: number }
        Insert: { created_at?: string; created_by?: string | null; description?: string | null; document?: string | null; entry_date: string; entry_number: string; id?: string; reference_id?: string | null; reference_type: string; status?: string; store_id: string; total_credit?: number; total_debit?: number }
        Update: { created_at?: string; created_by?: string | null; description?: string | null; document?: string | null; entry_date?: string; entry_number?: string; id?: string; reference_id?: string | null; reference_type?: string; status?: string; store_id?: string; total_credit?: number; total_debit?: number }
        Relationships: [{ foreignKeyName: 'journal_entries_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      journal_entry_lines: {
        Row: { account_id: string; credit_amount: number; debit_amount: number; description: string | null; id: string; journal_entry_id: string; line_number: number; store_id: string }
        Insert: { account_id: string; credit_amount?: number; debit_amount?: number; description?: string | null; id?: string; journal_entry_id: string; line_number: number; store_id: string }
        Update: { account_id?: string; credit_amount?: number; debit_amount?: number; description?: string | null; id?: string; journal_entry_id?: string; line_number?: number; store_id?: string }
        Relationships: [{ foreignKeyName: 'journal_entry_lines_account_id_fkey'; columns: ["store_id","account_id"]; isOneToOne: false; referencedRelation: 'chart_of_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'journal_entry_lines_journal_entry_id_fkey'; columns: ["store_id","journal_entry_id"]; isOneToOne: false; referencedRelation: 'journal_entries'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'journal_entry_lines_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      ledger_days: {
        Row: { account_id: string; credit: number; debit: number; entry_date: string; line_count: number; reference_type: string; store_id: string }
        Insert: { account_id: string; credit: number; debit: number; entry_date: string; line_count: number; reference_type: string; store_id: string }
        Update: { account_id?: string; credit?: number; debit?: number; entry_date?: string; line_count?: number; reference_type?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'ledger_days_account_id_fkey'; columns: ["store_id","account_id"]; isOneToOne: false; referencedRelation: 'chart_of_accounts'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'ledger_days_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      marketplace_collection_items: {
        Row: { collection_id: string; created_at: string; id: string; merchant_store_id: string; product_id: string | null; promotion_id: string | null; sort_order: number }
        Insert: { collection_id: string; created_at?: string; id?: string; merchant_store_id: string; product_id?: string | null; promotion_id?: string | null; sort_order?: number }
        Update: { collection_id?: string; created_at?: string; id?: string; merchant_store_id?: string; product_id?: string | null; promotion_id?: string | null; sort_order?: number }
        Relationships: [{ foreignKeyName: 'marketplace_collection_items_collection_id_fkey'; columns: ["collection_id"]; isOneToOne: false; referencedRelation: 'marketplace_collections'; referencedColumns: ["id"] }, { foreignKeyName: 'marketplace_collection_items_merchant_store_id_fkey'; columns: ["merchant_store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'marketplace_collection_items_product_id_fkey'; columns: ["product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["id"] }, { foreignKeyName: 'marketplace_collection_items_promotion_id_fkey'; columns: ["promotion_id"]; isOneToOne: false; referencedRelation: 'promotions'; referencedColumns: ["id"] }]
      }
      marketplace_collections: {
        Row: { collection_type: string; created_at: string; description: string | null; display_priority: number; id: string; is_active: boolean; name: string; placement_kind: string; rules: Json; show_on_homepage: boolean; slug: string }
        Insert: { collection_type: string; created_at?: string; description?: string | null; display_priority?: number; id?: string; is_active?: boolean; name: string; placement_kind: string; rules?: Json; show_on_homepage?: boolean; slug: string }
        Update: { collection_type?: string; created_at?: string; description?: string | null; display_priority?: number; id?: string; is_active?: boolean; name?: string; placement_kind?: string; rules?: Json; show_on_homepage?: boolean; slug?: string }
        Relationships: []
      }
      marketplace_commissions: {
        Row: { category_id: string | null; commission_type: string; commission_value: number; created_at: string; description: string | null; id: string; is_active: boolean; merchant_store_id: string | null; name: string; priority: number; tiers: { max_amount: number | null; commission_type: string; commission_value: number }[] | null }
        Insert: { category_id?: string | null; commission_type: string; commission_value?: number; created_at?: string; description?: string | null; id?: string; is_active?: boolean; merchant_store_id?: string | null; name: string; priority?: number; tiers?: { max_amount: number | null; commission_type: string; commission_value: number }[] | null }
        Update: { category_id?: string | null; commission_type?: string; commission_value?: number; created_at?: string; description?: string | null; id?: string; is_active?: boolean; merchant_store_id?: string | null; name?: string; priority?: number; tiers?: { max_amount: number | null; commission_type: string; commission_value: number }[] | null }
        Relationships: [{ foreignKeyName: 'marketplace_commissions_category_id_fkey'; columns: ["category_id"]; isOneToOne: false; referencedRelation: 'categories'; referencedColumns: ["id"] }, { foreignKeyName: 'marketplace_commissions_merchant_store_id_fkey'; columns: ["merchant_store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      marketplace_customer_addresses: {
        Row: { address_line1: string | null; address_line2: string | null; city: string | null; country: string | null; created_at: string; customer_id: string; full_name: string | null; id: string; is_billing: boolean; is_default: boolean; label: string | null; phone: string | null; postal_code: string | null; state_province: string | null; store_id: string | null; updated_at: string | null }
        Insert: { address_line1?: string | null; address_line2?: string | null; city?: string | null; country?: string | null; created_at?: string; customer_id: string; full_name?: string | null; id?: string; is_billing?: boolean; is_default?: boolean; label?: string | null; phone?: string | null; postal_code?: string | null; state_province?: string | null; store_id?: string | null; updated_at?: string | null }
        Update: { address_line1?: string | null; address_line2?: string | null; city?: string | null; country?: string | null; created_at?: string; customer_id?: string; full_name?: string | null; id?: string; is_billing?: boolean; is_default?: boolean; label?: string | null; phone?: string | null; postal_code?: string | null; state_province?: string | null; store_id?: string | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'marketplace_customer_addresses_customer_id_fkey'; columns: ["customer_id"]; isOneToOne: false; referencedRelation: 'marketplace_customers'; referencedColumns: ["id"] }, { foreignKeyName: 'marketplace_customer_addresses_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      marketplace_customers: {
        Row: { avatar_url: string | null; average_order_value: number; created_at: string; email: string; full_name: string; id: string; last_login_at: string | null; last_order_date: string | null; lifetime_value: number; phone: string | null; store_id: string | null; total_orders: number; total_spent: number; updated_at: string | null; user_id: string; verified_email: boolean | null }
        Insert: { avatar_url?: string | null; average_order_value?: number; created_at?: string; email: string; full_name: string; id?: string; last_login_at?: string | null; last_order_date?: string | null; lifetime_value?: number; phone?: string | null; store_id?: string | null; total_orders?: number; total_spent?: number; updated_at?: string | null; user_id: string; verified_email?: boolean | null }
        Update: { avatar_url?: string | null; average_order_value?: number; created_at?: string; email?: string; full_name?: string; id?: string; last_login_at?: string | null; last_order_date?: string | null; lifetime_value?: number; phone?: string | null; store_id?: string | null; total_orders?: number; total_spent?: number; updated_at?: string | null; user_id?: string; verified_email?: boolean | null }
        Relationships: [{ foreignKeyName: 'marketplace_customers_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      marketplace_disputes: {
        Row: { created_at: string; description: string | null; environment: string; id: string; order_id: string | null; reason: string; resolution: string | null; resolution_amount: number | null; resolution_tax: number | null; sourcing_escrow_id: string | null; status: string }
        Insert: { created_at?: string; description?: string | null; environment?: string; id?: string; order_id?: string | null; reason: string; resolution?: string | null; resolution_amount?: number | null; resolution_tax?: number | null; sourcing_escrow_id?: string | null; status?: string }
        Update: { created_at?: string; description?: string | null; environment?: string; id?: string; order_id?: string | null; reason?: string; resolution?: string | null; resolution_amount?: number | null; resolution_tax?: number | null; sourcing_escrow_id?: string | null; status?: string }
        Relationships: [{ foreignKeyName: 'marketplace_disputes_order_id_fkey'; columns: ["order_id"]; isOneToOne: false; referencedRelation: 'online_orders'; referencedColumns: ["id"] }, { foreignKeyName: 'marketplace_disputes_sourcing_escrow_id_fkey'; columns: ["sourcing_escrow_id"]; isOneToOne: false; referencedRelation: 'sourcing_escrows'; referencedColumns: ["id"] }]
      }
      marketplace_fulfillment_exceptions: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'marketplace_fulfillment_exceptions_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      marketplace_order_groups: {
        Row: { created_at: string; currency: string | null; customer_name: string | null; environment: string; group_number: string; id: string; payment_status: string | null }
        Insert: { created_at?: string; currency?: string | null; customer_name?: string | null; environment?: string; group_number: string; id?: string; payment_status?: string | null }
        Update: { created_at?: string; currency?: string | null; customer_name?: string | null; environment?: string; group_number?: string; id?: string; payment_status?: string | null }
        Relationships: []
      }
      marketplace_order_splits: {
        Row: { commission_amount: number; commission_refunded: number; commission_shares: Json | null; created_at: string; credited_amount: number; gross_amount: number; id: string; merchant_store_id: string; net_amount: number; order_group_id: string | null; order_id: string | null; refunded_amount: number; status: string }
        Insert: { commission_amount: number; commission_refunded?: number; commission_shares?: Json | null; created_at?: string; credited_amount?: number; gross_amount: number; id?: string; merchant_store_id: string; net_amount: number; order_group_id?: string | null; order_id?: string | null; refunded_amount?: number; status: string }
        Update: { commission_amount?: number; commission_refunded?: number; commission_shares?: Json | null; created_at?: string; credited_amount?: number; gross_amount?: number; id?: string; merchant_store_id?: string; net_amount?: number; order_group_id?: string | null; order_id?: string | null; refunded_amount?: number; status?: string }
        Relationships: [{ foreignKeyName: 'marketplace_order_splits_merchant_store_id_fkey'; columns: ["merchant_store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'marketplace_order_splits_order_group_id_fkey'; columns: ["order_group_id"]; isOneToOne: false; referencedRelation: 'marketplace_order_groups'; referencedColumns: ["id"] }, { foreignKeyName: 'marketplace_order_splits_order_id_fkey'; columns: ["order_id"]; isOneToOne: true; referencedRelation: 'online_orders'; referencedColumns: ["id"] }]
      }
      marketplace_payouts: {
        Row: { commission_deducted: number; created_at: string; currency: string; failure_reason: string | null; gross_sales: number; id: string; lines: { label: string; amount: number }[]; merchant_store_id: string; net_payout: number; notes: string | null; paid_at: string | null; payout_method: string | null; payout_reference: string | null; period_end: string; period_start: string; settled_in: string | null; status: string }
        Insert: { commission_deducted?: number; created_at?: string; currency?: string; failure_reason?: string | null; gross_sales?: number; id?: string; lines?: { label: string; amount: number }[]; merchant_store_id: string; net_payout: number; notes?: string | null; paid_at?: string | null; payout_method?: string | null; payout_reference?: string | null; period_end: string; period_start: string; settled_in?: string | null; status?: string }
        Update: { commission_deducted?: number; created_at?: string; currency?: string; failure_reason?: string | null; gross_sales?: number; id?: string; lines?: { label: string; amount: number }[]; merchant_store_id?: string; net_payout?: number; notes?: string | null; paid_at?: string | null; payout_method?: string | null; payout_reference?: string | null; period_end?: string; period_start?: string; settled_in?: string | null; status?: string }
        Relationships: [{ foreignKeyName: 'marketplace_payouts_merchant_store_id_fkey'; columns: ["merchant_store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'marketplace_payouts_settled_in_fkey'; columns: ["settled_in"]; isOneToOne: false; referencedRelation: 'marketplace_payouts'; referencedColumns: ["id"] }]
      }
      marketplace_promotion_optins: {
        Row: { cofund_share: number; created_at: string; id: string; marketplace_promotion_id: string; merchant_promotion_id: string | null; merchant_store_id: string; status: string }
        Insert: { cofund_share: number; created_at?: string; id?: string; marketplace_promotion_id: string; merchant_promotion_id?: string | null; merchant_store_id: string; status?: string }
        Update: { cofund_share?: number; created_at?: string; id?: string; marketplace_promotion_id?: string; merchant_promotion_id?: string | null; merchant_store_id?: string; status?: string }
        Relationships: [{ foreignKeyName: 'marketplace_promotion_optins_marketplace_promotion_id_fkey'; columns: ["marketplace_promotion_id"]; isOneToOne: false; referencedRelation: 'marketplace_promotions'; referencedColumns: ["id"] }, { foreignKeyName: 'marketplace_promotion_optins_merchant_promotion_id_fkey'; columns: ["merchant_promotion_id"]; isOneToOne: false; referencedRelation: 'promotions'; referencedColumns: ["id"] }, { foreignKeyName: 'marketplace_promotion_optins_merchant_store_id_fkey'; columns: ["merchant_store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      marketplace_promotions: {
        Row: { created_at: string; description: string | null; end_date: string | null; end_time: string | null; funding_model: string; id: string; min_purchase: number; name: string; operator_funded_cap: number | null; promo_type: string; scope: string; scope_value: Json; start_date: string | null; start_time: string | null; status: string; value: number }
        Insert: { created_at?: string; description?: string | null; end_date?: string | null; end_time?: string | null; funding_model: string; id?: string; min_purchase?: number; name: string; operator_funded_cap?: number | null; promo_type: string; scope?: string; scope_value?: Json; start_date?: string | null; start_time?: string | null; status?: string; value?: number }
        Update: { created_at?: string; description?: string | null; end_date?: string | null; end_time?: string | null; funding_model?: string; id?: string; min_purchase?: number; name?: string; operator_funded_cap?: number | null; promo_type?: string; scope?: string; scope_value?: Json; start_date?: string | null; start_time?: string | null; status?: string; value?: number }
        Relationships: []
      }
      marketplace_rejection_reasons: {
        Row: { created_at: string; id: string; is_active: boolean; label: string; sort_order: number }
        Insert: { created_at?: string; id?: string; is_active?: boolean; label: string; sort_order?: number }
        Update: { created_at?: string; id?: string; is_active?: boolean; label?: string; sort_order?: number }
        Relationships: []
      }
      media_generation_jobs: {
        Row: { created_at: string; created_by: string | null; environment: string; error: string | null; id: string; request: Json; result_assets: Json; status: string; store_id: string; usage_metadata: Json }
        Insert: { created_at?: string; created_by?: string | null; environment?: string; error?: string | null; id?: string; request: Json; result_assets?: Json; status?: string; store_id: string; usage_metadata?: Json }
        Update: { created_at?: string; created_by?: string | null; environment?: string; error?: string | null; id?: string; request?: Json; result_assets?: Json; status?: string; store_id?: string; usage_metadata?: Json }
        Relationships: [{ foreignKeyName: 'media_generation_jobs_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      merchant_applications: {
        Row: { agency_id: string | null; applicant_email: string; applicant_name: string; applicant_user_id: string | null; business_details: Json | null; business_name: string; created_at: string; field_values: Json | null; id: string; rejection_reason: string | null; reviewed_at: string | null; reviewed_by: string | null; selected_category_id: string | null; selected_category_name: string | null; status: string; template_id: string | null; template_snapshot: { key: string; label: string; type: 'text' | 'number' | 'email' | 'select' | 'checkbox' | 'file_url'; required: boolean; help?: string; options?: string[] }[] | null }
        Insert: { agency_id?: string | null; applicant_email: string; applicant_name: string; applicant_user_id?: string | null; business_details?: Json | null; business_name: string; created_at?: string; field_values?: Json | null; id?: string; rejection_reason?: string | null; reviewed_at?: string | null; reviewed_by?: string | null; selected_category_id?: string | null; selected_category_name?: string | null; status?: string; template_id?: string | null; template_snapshot?: { key: string; label: string; type: 'text' | 'number' | 'email' | 'select' | 'checkbox' | 'file_url'; required: boolean; help?: string; options?: string[] }[] | null }
        Update: { agency_id?: string | null; applicant_email?: string; applicant_name?: string; applicant_user_id?: string | null; business_details?: Json | null; business_name?: string; created_at?: string; field_values?: Json | null; id?: string; rejection_reason?: string | null; reviewed_at?: string | null; reviewed_by?: string | null; selected_category_id?: string | null; selected_category_name?: string | null; status?: string; template_id?: string | null; template_snapshot?: { key: string; label: string; type: 'text' | 'number' | 'email' | 'select' | 'checkbox' | 'file_url'; required: boolean; help?: string; options?: string[] }[] | null }
        Relationships: [{ foreignKeyName: 'merchant_applications_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }, { foreignKeyName: 'merchant_applications_applicant_user_id_fkey'; columns: ["applicant_user_id"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }, { foreignKeyName: 'merchant_applications_reviewed_by_fkey'; columns: ["reviewed_by"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }, { foreignKeyName: 'merchant_applications_selected_category_id_fkey'; columns: ["selected_category_id"]; isOneToOne: false; referencedRelation: 'categories'; referencedColumns: ["id"] }, { foreignKeyName: 'merchant_applications_template_id_fkey'; columns: ["template_id"]; isOneToOne: false; referencedRelation: 'merchant_onboarding_templates'; referencedColumns: ["id"] }]
      }
      merchant_extensions: {
        Row: { agency_extension_id: string | null; code: string | null; config: Json; consecutive_failures: number; created_at: string; definition: Json | null; disabled_reason: string | null; enabled: boolean; endpoint_secret_vault_id: string | null; endpoint_url: string | null; environment: string; execution: string; fail_mode: string | null; id: string; is_sync: boolean; kind: string; manifest: Json | null; name: string; provides: string | null; secret_refs: Json | null; store_id: string; tier: string; timeout_ms: number | null; trigger_event: string | null }
        Insert: { agency_extension_id?: string | null; code?: string | null; config?: Json; consecutive_failures?: number; created_at?: string; definition?: Json | null; disabled_reason?: string | null; enabled: boolean; endpoint_secret_vault_id?: string | null; endpoint_url?: string | null; environment?: string; execution: string; fail_mode?: string | null; id?: string; is_sync: boolean; kind: string; manifest?: Json | null; name: string; provides?: string | null; secret_refs?: Json | null; store_id: string; tier: string; timeout_ms?: number | null; trigger_event?: string | null }
        Update: { agency_extension_id?: string | null; code?: string | null; config?: Json; consecutive_failures?: number; created_at?: string; definition?: Json | null; disabled_reason?: string | null; enabled?: boolean; endpoint_secret_vault_id?: string | null; endpoint_url?: string | null; environment?: string; execution?: string; fail_mode?: string | null; id?: string; is_sync?: boolean; kind?: string; manifest?: Json | null; name?: string; provides?: string | null; secret_refs?: Json | null; store_id?: string; tier?: string; timeout_ms?: number | null; trigger_event?: string | null }
        Relationships: [{ foreignKeyName: 'merchant_extensions_agency_extension_id_fkey'; columns: ["agency_extension_id"]; isOneToOne: false; referencedRelation: 'agency_extensions'; referencedColumns: ["id"] }, { foreignKeyName: 'merchant_extensions_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      merchant_ingestion_logs: {
        Row: { created_at: string; environment: string; errors: { row: number; sku?: string; reason: string }[] | null; format: string | null; id: string; rows_created: number; rows_failed: number; rows_skipped: number; rows_total: number; rows_updated: number; status: string; store_id: string; trigger: string | null }
        Insert: { created_at?: string; environment?: string; errors?: { row: number; sku?: string; reason: string }[] | null; format?: string | null; id?: string; rows_created?: number; rows_failed?: number; rows_skipped?: number; rows_total?: number; rows_updated?: number; status: string; store_id: string; trigger?: string | null }
        Update: { created_at?: string; environment?: string; errors?: { row: number; sku?: string; reason: string }[] | null; format?: string | null; id?: string; rows_created?: number; rows_failed?: number; rows_skipped?: number; rows_total?: number; rows_updated?: number; status?: string; store_id?: string; trigger?: string | null }
        Relationships: [{ foreignKeyName: 'merchant_ingestion_logs_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      merchant_ingestion_sources: {
        Row: { auto_create_custom_fields: boolean | null; created_at: string; environment: string; feed_url: string | null; field_mapping: { default_category?: string } | null; field_ownership: Record<string, string> | null; format: string; id: string; is_enabled: boolean; last_sync_at: string | null; last_sync_error: string | null; last_sync_status: string | null; name: string; needs_write_inventory: boolean; publish_on_import: boolean | null; source_type: string; store_id: string; sync_frequency_hours: number | null; synced_location_id: string | null; synced_location_name: string | null; update_strategy: string; updated_at: string | null }
        Insert: { auto_create_custom_fields?: boolean | null; created_at?: string; environment?: string; feed_url?: string | null; field_mapping?: { default_category?: string } | null; field_ownership?: Record<string, string> | null; format?: string; id?: string; is_enabled?: boolean; last_sync_at?: string | null; last_sync_error?: string | null; last_sync_status?: string | null; name: string; needs_write_inventory?: boolean; publish_on_import?: boolean | null; source_type?: string; store_id: string; sync_frequency_hours?: number | null; synced_location_id?: string | null; synced_location_name?: string | null; update_strategy?: string; updated_at?: string | null }
        Update: { auto_create_custom_fields?: boolean | null; created_at?: string; environment?: string; feed_url?: string | null; field_mapping?: { default_category?: string } | null; field_ownership?: Record<string, string> | null; format?: string; id?: string; is_enabled?: boolean; last_sync_at?: string | null; last_sync_error?: string | null; last_sync_status?: string | null; name?: string; needs_write_inventory?: boolean; publish_on_import?: boolean | null; source_type?: string; store_id?: string; sync_frequency_hours?: number | null; synced_location_id?: string | null; synced_location_name?: string | null; update_strategy?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'merchant_ingestion_sources_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      merchant_listing_items: {
        Row: { product_id: string; reason: string | null; review_id: string; status: string | null }
        Insert: { product_id: string; reason?: string | null; review_id: string; status?: string | null }
        Update: { product_id?: string; reason?: string | null; review_id?: string; status?: string | null }
        Relationships: [{ foreignKeyName: 'merchant_listing_items_product_id_fkey'; columns: ["product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["id"] }, { foreignKeyName: 'merchant_listing_items_review_id_fkey'; columns: ["review_id"]; isOneToOne: false; referencedRelation: 'merchant_listing_reviews'; referencedColumns: ["id"] }]
      }
      merchant_listing_reviews: {
        Row: { auto_approved: boolean | null; decision_reason: string | null; id: string; merchant_store_id: string; reviewed_at: string | null; status: string; submitted_at: string }
        Insert: { auto_approved?: boolean | null; decision_reason?: string | null; id?: string; merchant_store_id: string; reviewed_at?: string | null; status?: string; submitted_at?: string }
        Update: { auto_approved?: boolean | null; decision_reason?: string | null; id?: string; merchant_store_id?: string; reviewed_at?: string | null; status?: string; submitted_at?: string }
        Relationships: [{ foreignKeyName: 'merchant_listing_reviews_merchant_store_id_fkey'; columns: ["merchant_store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      merchant_notification_prefs: {
        Row: { email_enabled: boolean | null; event_key: string; in_app_enabled: boolean | null; push_enabled: boolean | null; sms_enabled: boolean | null; store_id: string; updated_at: string | null }
        Insert: { email_enabled?: boolean | null; event_key: string; in_app_enabled?: boolean | null; push_enabled?: boolean | null; sms_enabled?: boolean | null; store_id: string; updated_at?: string | null }
        Update: { email_enabled?: boolean | null; event_key?: string; in_app_enabled?: boolean | null; push_enabled?: boolean | null; sms_enabled?: boolean | null; store_id?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'merchant_notification_prefs_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      merchant_onboarding_templates: {
        Row: { created_at: string; description: string | null; fields: { key: string; label: string; type: 'text' | 'number' | 'email' | 'select' | 'checkbox' | 'file_url'; required: boolean; help?: string; options?: string[] }[]; id: string; is_active: boolean; is_default: boolean; listing_auto_approve_threshold: number; listing_mode: 'operator_approval' | 'self_serve'; listing_required: boolean; name: string; updated_at: string | null }
        Insert: { created_at?: string; description?: string | null; fields?: { key: string; label: string; type: 'text' | 'number' | 'email' | 'select' | 'checkbox' | 'file_url'; required: boolean; help?: string; options?: string[] }[]; id?: string; is_active?: boolean; is_default?: boolean; listing_auto_approve_threshold?: number; listing_mode?: 'operator_approval' | 'self_serve'; listing_required?: boolean; name: string; updated_at?: string | null }
        Update: { created_at?: string; description?: string | null; fields?: { key: string; label: string; type: 'text' | 'number' | 'email' | 'select' | 'checkbox' | 'file_url'; required: boolean; help?: string; options?: string[] }[]; id?: string; is_active?: boolean; is_default?: boolean; listing_auto_approve_threshold?: number; listing_mode?: 'operator_approval' | 'self_serve'; listing_required?: boolean; name?: string; updated_at?: string | null }
        Relationships: []
      }
      merchant_presence: {
        Row: { bell_seen_at: string | null; environment: string; last_seen_at: string | null; store_id: string; user_id: string }
        Insert: { bell_seen_at?: string | null; environment?: string; last_seen_at?: string | null; store_id: string; user_id: string }
        Update: { bell_seen_at?: string | null; environment?: string; last_seen_at?: string | null; store_id?: string; user_id?: string }
        Relationships: [{ foreignKeyName: 'merchant_presence_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'merchant_presence_user_id_fkey'; columns: ["user_id"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }]
      }
      merchant_template_scopes: {
        Row: { category_id: string | null; id: string; scope: string; template_id: string }
        Insert: { category_id?: string | null; id?: string; scope: string; template_id: string }
        Update: { category_id?: string | null; id?: string; scope?: string; template_id?: string }
        Relationships: [{ foreignKeyName: 'merchant_template_scopes_category_id_fkey'; columns: ["category_id"]; isOneToOne: false; referencedRelation: 'categories'; referencedColumns: ["id"] }, { foreignKeyName: 'merchant_template_scopes_template_id_fkey'; columns: ["template_id"]; isOneToOne: false; referencedRelation: 'merchant_onboarding_templates'; referencedColumns: ["id"] }]
      }
      meta_ads_settings: {
        Row: { account_chosen_at: string | null; ad_account_id: string | null; business_id: string | null; connected: boolean; environment: string; id: string; pixel_id: string | null; store_id: string; terms_accepted_at: string | null; write_disabled_reason: string | null }
        Insert: { account_chosen_at?: string | null; ad_account_id?: string | null; business_id?: string | null; connected?: boolean; environment?: string; id?: string; pixel_id?: string | null; store_id: string; terms_accepted_at?: string | null; write_disabled_reason?: string | null }
        Update: { account_chosen_at?: string | null; ad_account_id?: string | null; business_id?: string | null; connected?: boolean; environment?: string; id?: string; pixel_id?: string | null; store_id?: string; terms_accepted_at?: string | null; write_disabled_reason?: string | null }
        Relationships: [{ foreignKeyName: 'meta_ads_settings_store_id_fkey'; columns: ["store_id"]; isOneToOne: true; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      mv_connect_applications: {
        Row: { address: string | null; app_name: string; applicant_email: string; applicant_user_id: string; country: string | null; created_at: string; description: string | null; id: string; logo_url: string | null; redirect_uris: string[]; rejection_reason: string | null; requested_scopes: string[]; status: string; updated_at: string | null; webhook_url: string | null; website: string | null }
        Insert: { address?: string | null; app_name: string; applicant_email: string; applicant_user_id: string; country?: string | null; created_at?: string; description?: string | null; id?: string; logo_url?: string | null; redirect_uris: string[]; rejection_reason?: string | null; requested_scopes: string[]; status?: string; updated_at?: string | null; webhook_url?: string | null; website?: string | null }
        Update: { address?: string | null; app_name?: string; applicant_email?: string; applicant_user_id?: string; country?: string | null; created_at?: string; description?: string | null; id?: string; logo_url?: string | null; redirect_uris?: string[]; rejection_reason?: string | null; requested_scopes?: string[]; status?: string; updated_at?: string | null; webhook_url?: string | null; website?: string | null }
        Relationships: [{ foreignKeyName: 'mv_connect_applications_applicant_user_id_fkey'; columns: ["applicant_user_id"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }]
      }
      mv_connect_clients: {
        Row: { agency_id: string | null; allowed_scopes: string[]; applicant_user_id: string | null; client_id: string; client_secret_hash: string | null; country: string | null; created_at: string; description: string | null; is_active: boolean; logo_url: string | null; name: string; redirect_uris: string[]; status: string | null; webhook_events: string[] | null; webhook_url: string | null; website: string | null }
        Insert: { agency_id?: string | null; allowed_scopes: string[]; applicant_user_id?: string | null; client_id: string; client_secret_hash?: string | null; country?: string | null; created_at?: string; description?: string | null; is_active?: boolean; logo_url?: string | null; name: string; redirect_uris: string[]; status?: string | null; webhook_events?: string[] | null; webhook_url?: string | null; website?: string | null }
        Update: { agency_id?: string | null; allowed_scopes?: string[]; applicant_user_id?: string | null; client_id?: string; client_secret_hash?: string | null; country?: string | null; created_at?: string; description?: string | null; is_active?: boolean; logo_url?: string | null; name?: string; redirect_uris?: string[]; status?: string | null; webhook_events?: string[] | null; webhook_url?: string | null; website?: string | null }
        Relationships: [{ foreignKeyName: 'mv_connect_clients_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }, { foreignKeyName: 'mv_connect_clients_applicant_user_id_fkey'; columns: ["applicant_user_id"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }]
      }
      mv_connect_sessions: {
        Row: { client_id: string | null; connected_at: string; environment: string; last_used_at: string | null; pair_id: string | null; revoke_reason: string | null; revoked_at: string | null; scopes: string[] | null; session_id: string; store_id: string | null; webhook_endpoint_id: string | null }
        Insert: { client_id?: string | null; connected_at?: string; environment?: string; last_used_at?: string | null; pair_id?: string | null; revoke_reason?: string | null; revoked_at?: string | null; scopes?: string[] | null; session_id?: string; store_id?: string | null; webhook_endpoint_id?: string | null }
        Update: { client_id?: string | null; connected_at?: string; environment?: string; last_used_at?: string | null; pair_id?: string | null; revoke_reason?: string | null; revoked_at?: string | null; scopes?: string[] | null; session_id?: string; store_id?: string | null; webhook_endpoint_id?: string | null }
        Relationships: [{ foreignKeyName: 'mv_connect_sessions_client_id_fkey'; columns: ["client_id"]; isOneToOne: false; referencedRelation: 'mv_connect_clients'; referencedColumns: ["client_id"] }, { foreignKeyName: 'mv_connect_sessions_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      newsletter_subscribers: {
        Row: { created_at: string; email: string; environment: string; id: string; klaviyo_synced_at: string | null; source: string | null; status: string | null; store_id: string; unsubscribed_at: string | null; updated_at: string | null }
        Insert: { created_at?: string; email: string; environment?: string; id?: string; klaviyo_synced_at?: string | null; source?: string | null; status?: string | null; store_id: string; unsubscribed_at?: string | null; updated_at?: string | null }
        Update: { created_at?: string; email?: string; environment?: string; id?: string; klaviyo_synced_at?: string | null; source?: string | null; status?: string | null; store_id?: string; unsubscribed_at?: string | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'newsletter_subscribers_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      online_order_items: {
        Row: { category_name: string | null; created_at: string; environment: string; id: string; order_id: string; pricing_rule_id: string | null; product_id: string | null; product_name: string; product_options: Json | null; product_sku: string | null; quantity: number; store_id: string; total_price: number; unit_price: number; variant_id: string | null }
        Insert: { category_name?: string | null; created_at?: string; environment?: string; id?: string; order_id: string; pricing_rule_id?: string | null; product_id?: string | null; product_name: string; product_options?: Json | null; product_sku?: string | null; quantity: number; store_id: string; total_price: number; unit_price: number; variant_id?: string | null }
        Update: { category_name?: string | null; created_at?: string; environment?: string; id?: string; order_id?: string; pricing_rule_id?: string | null; product_id?: string | null; product_name?: string; product_options?: Json | null; product_sku?: string | null; quantity?: number; store_id?: string; total_price?: number; unit_price?: number; variant_id?: string | null }
        Relationships: [{ foreignKeyName: 'online_order_items_order_id_fkey'; columns: ["store_id","order_id"]; isOneToOne: false; referencedRelation: 'online_orders'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'online_order_items_pricing_rule_id_fkey'; columns: ["store_id","pricing_rule_id"]; isOneToOne: false; referencedRelation: 'pricing_rules'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'online_order_items_product_id_fkey'; columns: ["store_id","product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'online_order_items_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'online_order_items_variant_id_fkey'; columns: ["store_id","variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }]
      }
      online_orders: {
        Row: { accounting_completed_at: string | null; accounting_retry_count: number; accounting_status: string | null; attribution: Json | null; billing_address: Json | null; carrier: string | null; created_at: string; customer_email: string | null; customer_id: string | null; customer_name: string | null; customer_phone: string | null; delivered_at: string | null; discount_amount: number | null; environment: string; estimated_delivery: string | null; fulfillment_method: string | null; id: string; last_accounting_error: string | null; last_retry_at: string | null; marketplace_order_group_id: string | null; moved_by: string | null; notes: string | null; order_date: string | null; order_number: string; order_status: string | null; paid_at: string | null; paid_to_platform: boolean; payment_method: string | null; payment_reference: string | null; payment_status: string | null; shipped_at: string | null; shipping_address: Json | null; shipping_amount: number | null; small_order_fee: number | null; stock_taken: boolean; stock_unit_ids: string[]; store_id: string; subtotal: number | null; tax_amount: number | null; tax_source: string | null; total_amount: number; tracking_number: string | null; updated_at: string | null }
        Insert: { accounting_completed_at?: string | null; accounting_retry_count?: number; accounting_status?: string | null; attribution?: Json | null; billing_address?: Json | null; carrier?: string | null; created_at?: string; customer_email?: string | null; customer_id?: string | null; customer_name?: string | null; customer_phone?: string | null; delivered_at?: string | null; discount_amount?: number | null; environment?: string; estimated_delivery?: string | null; fulfillment_method?: string | null; id?: string; last_accounting_error?: string | null; last_retry_at?: string | null; marketplace_order_group_id?: string | null; moved_by?: string | null; notes?: string | null; order_date?: string | null; order_number: string; order_status?: string | null; paid_at?: string | null; paid_to_platform?: boolean; payment_method?: string | null; payment_reference?: string | null; payment_status?: string | null; shipped_at?: string | null; shipping_address?: Json | null; shipping_amount?: number | null; small_order_fee?: number | null; stock_taken?: boolean; stock_unit_ids?: string[]; store_id: string; subtotal?: number | null; tax_amount?: number | null; tax_source?: string | null; total_amount: number; tracking_number?: string | null; updated_at?: string | null }
        Update: { accounting_completed_at?: string | null; accounting_retry_count?: number; accounting_status?: string | null; attribution?: Json | null; billing_address?: Json | null; carrier?: string | null; created_at?: string; customer_email?: string | null; customer_id?: string | null; customer_name?: string | null; customer_phone?: string | null; delivered_at?: string | null; discount_amount?: number | null; environment?: string; estimated_delivery?: string | null; fulfillment_method?: string | null; id?: string; last_accounting_error?: string | null; last_retry_at?: string | null; marketplace_order_group_id?: string | null; moved_by?: string | null; notes?: string | null; order_date?: string | null; order_number?: string; order_status?: string | null; paid_at?: string | null; paid_to_platform?: boolean; payment_method?: string | null; payment_reference?: string | null; payment_status?: string | null; shipped_at?: string | null; shipping_address?: Json | null; shipping_amount?: number | null; small_order_fee?: number | null; stock_taken?: boolean; stock_unit_ids?: string[]; store_id?: string; subtotal?: number | null; tax_amount?: number | null; tax_source?: string | null; total_amount?: number; tracking_number?: string | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'online_orders_marketplace_order_group_id_fkey'; columns: ["marketplace_order_group_id"]; isOneToOne: false; referencedRelation: 'marketplace_order_groups'; referencedColumns: ["id"] }, { foreignKeyName: 'online_orders_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      order_status_note_presets: {
        Row: { body: string; category_id: string | null; enabled: boolean | null; environment: string; id: string; is_system_template: boolean | null; name: string; send_message: boolean | null; store_id: string; subcategory_id: string | null; to_status: string; updated_at: string | null }
        Insert: { body: string; category_id?: string | null; enabled?: boolean | null; environment?: string; id?: string; is_system_template?: boolean | null; name: string; send_message?: boolean | null; store_id: string; subcategory_id?: string | null; to_status: string; updated_at?: string | null }
        Update: { body?: string; category_id?: string | null; enabled?: boolean | null; environment?: string; id?: string; is_system_template?: boolean | null; name?: string; send_message?: boolean | null; store_id?: string; subcategory_id?: string | null; to_status?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'order_status_note_presets_category_id_fkey'; columns: ["store_id","category_id"]; isOneToOne: false; referencedRelation: 'categories'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'order_status_note_presets_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'order_status_note_presets_subcategory_id_fkey'; columns: ["store_id","subcategory_id"]; isOneToOne: false; referencedRelation: 'subcategories'; referencedColumns: ["store_id","id"] }]
      }
      order_status_notes: {
        Row: { body: string; created_at: string; created_by: string | null; environment: string; from_status: string | null; id: string; is_customer_visible: boolean | null; messaged_at: string | null; order_id: string; preset_id: string | null; store_id: string; thread_id: string | null; to_status: string | null }
        Insert: { body: string; created_at?: string; created_by?: string | null; environment?: string; from_status?: string | null; id?: string; is_customer_visible?: boolean | null; messaged_at?: string | null; order_id: string; preset_id?: string | null; store_id: string; thread_id?: string | null; to_status?: string | null }
        Update: { body?: string; created_at?: string; created_by?: string | null; environment?: string; from_status?: string | null; id?: string; is_customer_visible?: boolean | null; messaged_at?: string | null; order_id?: string; preset_id?: string | null; store_id?: string; thread_id?: string | null; to_status?: string | null }
        Relationships: [{ foreignKeyName: 'order_status_notes_order_id_fkey'; columns: ["order_id"]; isOneToOne: false; referencedRelation: 'online_orders'; referencedColumns: ["id"] }, { foreignKeyName: 'order_status_notes_preset_id_fkey'; columns: ["preset_id"]; isOneToOne: false; referencedRelation: 'order_status_note_presets'; referencedColumns: ["id"] }, { foreignKeyName: 'order_status_notes_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'order_status_notes_thread_id_fkey'; columns: ["thread_id"]; isOneToOne: false; referencedRelation: 'ecommerce_message_threads'; referencedColumns: ["id"] }]
      }
      payment_settings: {
        Row: { auto_reconciliation: boolean | null; bank_transfer: boolean | null; bank_transfer_instore: boolean | null; cash: boolean | null; cash_instore: boolean | null; created_at: string; default_payment_method: string | null; id: string; maximum_amount: number | null; minimum_amount: number | null; mpesa: boolean | null; mpesa_api_key_vault_id: string | null; mpesa_api_secret_vault_id: string | null; mpesa_business_number: string | null; mpesa_c2b_enabled: boolean | null; mpesa_c2b_instore: boolean | null; mpesa_c2b_timeout_minutes: number | null; mpesa_c2b_validation_enabled: boolean | null; mpesa_callback_url: string | null; mpesa_environment: string | null; mpesa_instore: boolean | null; mpesa_integration_mode: string | null; mpesa_passkey_vault_id: string | null; paypal: boolean | null; paypal_client_id_vault_id: string | null; paypal_default_currency: string | null; paypal_environment: string | null; paypal_instore: boolean | null; paypal_secret_vault_id: string | null; paystack: boolean | null; paystack_environment: string | null; paystack_instore: boolean | null; paystack_public_key_vault_id: string | null; paystack_secret_key_vault_id: string | null; store_id: string; stripe: boolean | null; stripe_default_currency: string | null; stripe_environment: string | null; stripe_instore: boolean | null; stripe_publishable_key_vault_id: string | null; stripe_secret_key_vault_id: string | null; stripe_webhook_secret_vault_id: string | null; updated_at: string | null }
        Insert: { auto_reconciliation?: boolean | null; bank_transfer?: boolean | null; bank_transfer_instore?: boolean | null; cash?: boolean | null; cash_instore?: boolean | null; created_at?: string; default_payment_method?: string | null; id?: string; maximum_amount?: number | null; minimum_amount?: number | null; mpesa?: boolean | null; mpesa_api_key_vault_id?: string | null; mpesa_api_secret_vault_id?: string | null; mpesa_business_number?: string | null; mpesa_c2b_enabled?: boolean | null; mpesa_c2b_instore?: boolean | null; mpesa_c2b_timeout_minutes?: number | null; mpesa_c2b_validation_enabled?: boolean | null; mpesa_callback_url?: string | null; mpesa_environment?: string | null; mpesa_instore?: boolean | null; mpesa_integration_mode?: string | null; mpesa_passkey_vault_id?: string | null; paypal?: boolean | null; paypal_client_id_vault_id?: string | null; paypal_default_currency?: string | null; paypal_environment?: string | null; paypal_instore?: boolean | null; paypal_secret_vault_id?: string | null; paystack?: boolean | null; paystack_environment?: string | null; paystack_instore?: boolean | null; paystack_public_key_vault_id?: string | null; paystack_secret_key_vault_id?: string | null; store_id: string; stripe?: boolean | null; stripe_default_currency?: string | null; stripe_environment?: string | null; stripe_instore?: boolean | null; stripe_publishable_key_vault_id?: string | null; stripe_secret_key_vault_id?: string | null; stripe_webhook_secret_vault_id?: string | null; updated_at?: string | null }
        Update: { auto_reconciliation?: boolean | null; bank_transfer?: boolean | null; bank_transfer_instore?: boolean | null; cash?: boolean | null; cash_instore?: boolean | null; created_at?: string; default_payment_method?: string | null; id?: string; maximum_amount?: number | null; minimum_amount?: number | null; mpesa?: boolean | null; mpesa_api_key_vault_id?: string | null; mpesa_api_secret_vault_id?: string | null; mpesa_business_number?: string | null; mpesa_c2b_enabled?: boolean | null; mpesa_c2b_instore?: boolean | null; mpesa_c2b_timeout_minutes?: number | null; mpesa_c2b_validation_enabled?: boolean | null; mpesa_callback_url?: string | null; mpesa_environment?: string | null; mpesa_instore?: boolean | null; mpesa_integration_mode?: string | null; mpesa_passkey_vault_id?: string | null; paypal?: boolean | null; paypal_client_id_vault_id?: string | null; paypal_default_currency?: string | null; paypal_environment?: string | null; paypal_instore?: boolean | null; paypal_secret_vault_id?: string | null; paystack?: boolean | null; paystack_environment?: string | null; paystack_instore?: boolean | null; paystack_public_key_vault_id?: string | null; paystack_secret_key_vault_id?: string | null; store_id?: string; stripe?: boolean | null; stripe_default_currency?: string | null; stripe_environment?: string | null; stripe_instore?: boolean | null; stripe_publishable_key_vault_id?: string | null; stripe_secret_key_vault_id?: string | null; stripe_webhook_secret_vault_id?: string | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'payment_settings_store_id_fkey'; columns: ["store_id"]; isOneToOne: true; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      payment_transaction_logs: {
        Row: { created_at: string; error_message: string | null; id: string; response_payload: Json | null; status: string | null; store_id: string }
        Insert: { created_at?: string; error_message?: string | null; id?: string; response_payload?: Json | null; status?: string | null; store_id: string }
        Update: { created_at?: string; error_message?: string | null; id?: string; response_payload?: Json | null; status?: string | null; store_id?: string }
        Relationships: [{ foreignKeyName: 'payment_transaction_logs_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      pending_c2b_payments: {
        Row: { amount: number; checkout_key: string | null; confirmed_at: string | null; created_at: string; environment: string; expires_at: string; held_until: string | null; id: string; outcome: string | null; phone_number: string | null; picked_by: string | null; reference_code: string; sale_id: string | null; settled_at: string | null; settled_by: string | null; shillings: number | null; status: string; store_id: string; transaction_id: string | null }
        Insert: { amount: number; checkout_key?: string | null; confirmed_at?: string | null; created_at?: string; environment?: string; expires_at: string; held_until?: string | null; id?: string; outcome?: string | null; phone_number?: string | null; picked_by?: string | null; reference_code: string; sale_id?: string | null; settled_at?: string | null; settled_by?: string | null; shillings?: number | null; status?: string; store_id: string; transaction_id?: string | null }
        Update: { amount?: number; checkout_key?: string | null; confirmed_at?: string | null; created_at?: string; environment?: string; expires_at?: string; held_until?: string | null; id?: string; outcome?: string | null; phone_number?: string | null; picked_by?: string | null; reference_code?: string; sale_id?: string | null; settled_at?: string | null; settled_by?: string | null; shillings?: number | null; status?: string; store_id?: string; transaction_id?: string | null }
        Relationships: [{ foreignKeyName: 'pending_c2b_payments_sale_id_fkey'; columns: ["store_id","sale_id"]; isOneToOne: false; referencedRelation: 'sales'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'pending_c2b_payments_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      pricing_rule_conditions: {
        Row: { condition_type: string; created_at: string; id: string; operator: string; rule_id: string; store_id: string; value: string | null; value_array: string[] | null }
        Insert: { condition_type: string; created_at?: string; id?: string; operator?: string; rule_id: string; store_id: string; value?: string | null; value_array?: string[] | null }
        Update: { condition_type?: string; created_at?: string; id?: string; operator?: string; rule_id?: string; store_id?: string; value?: string | null; value_array?: string[] | null }
        Relationships: [{ foreignKeyName: 'pricing_rule_conditions_rule_id_fkey'; columns: ["store_id","rule_id"]; isOneToOne: false; referencedRelation: 'pricing_rules'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'pricing_rule_conditions_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      pricing_rules: {
        Row: { applies_to: string | null; apply_to_days: string[] | null; created_at: string; created_by: string | null; currency_code: string | null; deleted_at: string | null; description: string | null; discount_value: number; end_date: string | null; end_time: string | null; environment: string; has_time_restrictions: boolean | null; id: string; is_active: boolean | null; name: string; priority: number | null; rule_type: string; start_date: string | null; start_time: string | null; store_id: string; target_ids: string[] | null; updated_at: string | null }
        Insert: { applies_to?: string | null; apply_to_days?: string[] | null; created_at?: string; created_by?: string | null; currency_code?: string | null; deleted_at?: string | null; description?: string | null; discount_value: number; end_date?: string | null; end_time?: string | null; environment?: string; has_time_restrictions?: boolean | null; id?: string; is_active?: boolean | null; name: string; priority?: number | null; rule_type: string; start_date?: string | null; start_time?: string | null; store_id: string; target_ids?: string[] | null; updated_at?: string | null }
        Update: { applies_to?: string | null; apply_to_days?: string[] | null; created_at?: string; created_by?: string | null; currency_code?: string | null; deleted_at?: string | null; description?: string | null; discount_value?: number; end_date?: string | null; end_time?: string | null; environment?: string; has_time_restrictions?: boolean | null; id?: string; is_active?: boolean | null; name?: string; priority?: number | null; rule_type?: string; start_date?: string | null; start_time?: string | null; store_id?: string; target_ids?: string[] | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'pricing_rules_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      printed_receipts_log: {
        Row: { created_at: string; error_message: string | null; id: string; is_reprint: boolean | null; print_status: string | null; printed_by: string | null; printer_name: string | null; sale_id: string; store_id: string }
        Insert: { created_at?: string; error_message?: string | null; id?: string; is_reprint?: boolean | null; print_status?: string | null; printed_by?: string | null; printer_name?: string | null; sale_id: string; store_id: string }
        Update: { created_at?: string; error_message?: string | null; id?: string; is_reprint?: boolean | null; print_status?: string | null; printed_by?: string | null; printer_name?: string | null; sale_id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'printed_receipts_log_sale_id_fkey'; columns: ["store_id","sale_id"]; isOneToOne: false; referencedRelation: 'sales'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'printed_receipts_log_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      printer_settings: {
        Row: { autoprint: boolean | null; copies: number | null; created_at: string; default_printer: string | null; footer: string | null; id: string; margin_bottom: number | null; margin_left: number | null; margin_right: number | null; margin_top: number | null; paper_size: string | null; print_barcode: boolean | null; print_logo: boolean | null; print_qr_code: boolean | null; printer_address: string | null; store_id: string; updated_at: string | null }
        Insert: { autoprint?: boolean | null; copies?: number | null; created_at?: string; default_printer?: string | null; footer?: string | null; id?: string; margin_bottom?: number | null; margin_left?: number | null; margin_right?: number | null; margin_top?: number | null; paper_size?: string | null; print_barcode?: boolean | null; print_logo?: boolean | null; print_qr_code?: boolean | null; printer_address?: string | null; store_id: string; updated_at?: string | null }
        Update: { autoprint?: boolean | null; copies?: number | null; created_at?: string; default_printer?: string | null; footer?: string | null; id?: string; margin_bottom?: number | null; margin_left?: number | null; margin_right?: number | null; margin_top?: number | null; paper_size?: string | null; print_barcode?: boolean | null; print_logo?: boolean | null; print_qr_code?: boolean | null; printer_address?: string | null; store_id?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'printer_settings_store_id_fkey'; columns: ["store_id"]; isOneToOne: true; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      product_collection_items: {
        Row: { collection_id: string; product_id: string; sort_order: number; store_id: string }
        Insert: { collection_id: string; product_id: string; sort_order?: number; store_id: string }
        Update: { collection_id?: string; product_id?: string; sort_order?: number; store_id?: string }
        Relationships: [{ foreignKeyName: 'product_collection_items_store_id_collection_id_fkey'; columns: ["store_id","collection_id"]; isOneToOne: false; referencedRelation: 'product_collections'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'product_collection_items_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'product_collection_items_store_id_product_id_fkey'; columns: ["store_id","product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["store_id","id"] }]
      }
      product_collections: {
        Row: { collection_type: string | null; created_at: string; deleted_at: string | null; description: string | null; id: string; image: string | null; image_mobile: string | null; is_active: boolean; name: string; rules: { type?: string; auto_kind?: string; limit?: number; lookback_days?: number } | null | null; show_on_homepage: boolean; slug: string | null; store_id: string }
        Insert: { collection_type?: string | null; created_at?: string; deleted_at?: string | null; description?: string | null; id?: string; image?: string | null; image_mobile?: string | null; is_active?: boolean; name: string; rules?: { type?: string; auto_kind?: string; limit?: number; lookback_days?: number } | null | null; show_on_homepage?: boolean; slug?: string | null; store_id: string }
        Update: { collection_type?: string | null; created_at?: string; deleted_at?: string | null; description?: string | null; id?: string; image?: string | null; image_mobile?: string | null; is_active?: boolean; name?: string; rules?: { type?: string; auto_kind?: string; limit?: number; lookback_days?: number } | null | null; show_on_homepage?: boolean; slug?: string | null; store_id?: string }
        Relationships: [{ foreignKeyName: 'product_collections_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      product_events: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'product_events_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      product_media: {
        Row: { alt_text: string | null; created_at: string; file_size_bytes: number | null; id: string; is_primary: boolean | null; media_type: string; position: number | null; product_id: string | null; r2_key: string | null; store_id: string; url: string; variant_id: string | null }
        Insert: { alt_text?: string | null; created_at?: string; file_size_bytes?: number | null; id?: string; is_primary?: boolean | null; media_type: string; position?: number | null; product_id?: string | null; r2_key?: string | null; store_id: string; url: string; variant_id?: string | null }
        Update: { alt_text?: string | null; created_at?: string; file_size_bytes?: number | null; id?: string; is_primary?: boolean | null; media_type?: string; position?: number | null; product_id?: string | null; r2_key?: string | null; store_id?: string; url?: string; variant_id?: string | null }
        Relationships: [{ foreignKeyName: 'product_media_product_id_fkey'; columns: ["store_id","product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'product_media_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'product_media_variant_id_fkey'; columns: ["store_id","variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }]
      }
      product_reviews: {
        Row: { body: string | null; created_at: string; customer_name: string | null; environment: string; helpful_count: number | null; id: string; media_urls: string[] | null; order_id: string | null; product_id: string | null; rating: number; rejection_reason: string | null; status: string; store_id: string; title: string | null; updated_at: string | null; verified_purchase: boolean | null }
        Insert: { body?: string | null; created_at?: string; customer_name?: string | null; environment?: string; helpful_count?: number | null; id?: string; media_urls?: string[] | null; order_id?: string | null; product_id?: string | null; rating: number; rejection_reason?: string | null; status?: string; store_id: string; title?: string | null; updated_at?: string | null; verified_purchase?: boolean | null }
        Update: { body?: string | null; created_at?: string; customer_name?: string | null; environment?: string; helpful_count?: number | null; id?: string; media_urls?: string[] | null; order_id?: string | null; product_id?: string | null; rating?: number; rejection_reason?: string | null; status?: string; store_id?: string; title?: string | null; updated_at?: string | null; verified_purchase?: boolean | null }
        Relationships: [{ foreignKeyName: 'product_reviews_order_id_fkey'; columns: ["order_id"]; isOneToOne: true; referencedRelation: 'online_orders'; referencedColumns: ["id"] }, { foreignKeyName: 'product_reviews_product_id_fkey'; columns: ["product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["id"] }, { foreignKeyName: 'product_reviews_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      product_specifications: {
        Row: { created_at: string; id: string; specification_data: Record<string, Json>; status: 'draft' | 'published'; store_id: string; template_id: string; updated_at: string | null; variant_id: string; version: number }
        Insert: { created_at?: string; id?: string; specification_data?: Record<string, Json>; status?: 'draft' | 'published'; store_id: string; template_id: string; updated_at?: string | null; variant_id: string; version?: number }
        Update: { created_at?: string; id?: string; specification_data?: Record<string, Json>; status?: 'draft' | 'published'; store_id?: string; template_id?: string; updated_at?: string | null; variant_id?: string; version?: number }
        Relationships: [{ foreignKeyName: 'product_specifications_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'product_specifications_template_id_fkey'; columns: ["store_id","template_id"]; isOneToOne: false; referencedRelation: 'specification_templates'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'product_specifications_variant_id_fkey'; columns: ["store_id","variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }]
      }
      product_variants: {
        Row: { barcode: string | null; barcode_type: 'CODE128' | 'EAN13' | 'EAN8' | 'UPC_A' | 'UPC_E' | 'CODE39' | 'CODE93' | 'ITF' | 'CODABAR' | null; condition: 'new' | 'refurbished' | 'used' | null; cost_price: number | null; created_at: string; deleted_at: string | null; dimensions_cm: string | null; gtin: string | null; id: string; image: string | null; is_active: boolean | null; is_default: boolean | null; mpn: string | null; name: string | null; price: number; product_id: string; sku: string; store_id: string; tracking_mode: 'quantity' | 'barcode' | null; updated_at: string | null; variant_attributes: Record<string, string> | null; weight_grams: number | null }
        Insert: { barcode?: string | null; barcode_type?: 'CODE128' | 'EAN13' | 'EAN8' | 'UPC_A' | 'UPC_E' | 'CODE39' | 'CODE93' | 'ITF' | 'CODABAR' | null; condition?: 'new' | 'refurbished' | 'used' | null; cost_price?: number | null; created_at?: string; deleted_at?: string | null; dimensions_cm?: string | null; gtin?: string | null; id?: string; image?: string | null; is_active?: boolean | null; is_default?: boolean | null; mpn?: string | null; name?: string | null; price: number; product_id: string; sku: string; store_id: string; tracking_mode?: 'quantity' | 'barcode' | null; updated_at?: string | null; variant_attributes?: Record<string, string> | null; weight_grams?: number | null }
        Update: { barcode?: string | null; barcode_type?: 'CODE128' | 'EAN13' | 'EAN8' | 'UPC_A' | 'UPC_E' | 'CODE39' | 'CODE93' | 'ITF' | 'CODABAR' | null; condition?: 'new' | 'refurbished' | 'used' | null; cost_price?: number | null; created_at?: string; deleted_at?: string | null; dimensions_cm?: string | null; gtin?: string | null; id?: string; image?: string | null; is_active?: boolean | null; is_default?: boolean | null; mpn?: string | null; name?: string | null; price?: number; product_id?: string; sku?: string; store_id?: string; tracking_mode?: 'quantity' | 'barcode' | null; updated_at?: string | null; variant_attributes?: Record<string, string> | null; weight_grams?: number | null }
        Relationships: [{ foreignKeyName: 'product_variants_product_id_fkey'; columns: ["store_id","product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'product_variants_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      products: {
        Row: { brand: string | null; category_id: string | null; created_at: string; deleted_at: string | null; description: string | null; description_blocks: Json | null; featured: boolean | null; google_product_category: string | null; has_variants: boolean; id: string; image: string | null; is_active: boolean; is_online_enabled: boolean | null; meta_product_category: string | null; name: string; online_description: string | null; online_name: string | null; online_price: number | null; online_sale_price: number | null; seo_description: string | null; seo_keywords: string[] | null; seo_title: string | null; store_id: string; subcategory_id: string | null; tags: string[] | null; updated_at: string | null }
        Insert: { brand?: string | null; category_id?: string | null; created_at?: string; deleted_at?: string | null; description?: string | null; description_blocks?: Json | null; featured?: boolean | null; google_product_category?: string | null; has_variants?: boolean; id?: string; image?: string | null; is_active?: boolean; is_online_enabled?: boolean | null; meta_product_category?: string | null; name: string; online_description?: string | null; online_name?: string | null; online_price?: number | null; online_sale_price?: number | null; seo_description?: string | null; seo_keywords?: string[] | null; seo_title?: string | null; store_id: string; subcategory_id?: string | null; tags?: string[] | null; updated_at?: string | null }
        Update: { brand?: string | null; category_id?: string | null; created_at?: string; deleted_at?: string | null; description?: string | null; description_blocks?: Json | null; featured?: boolean | null; google_product_category?: string | null; has_variants?: boolean; id?: string; image?: string | null; is_active?: boolean; is_online_enabled?: boolean | null; meta_product_category?: string | null; name?: string; online_description?: string | null; online_name?: string | null; online_price?: number | null; online_sale_price?: number | null; seo_description?: string | null; seo_keywords?: string[] | null; seo_title?: string | null; store_id?: string; subcategory_id?: string | null; tags?: string[] | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'products_category_id_fkey'; columns: ["store_id","category_id"]; isOneToOne: false; referencedRelation: 'categories'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'products_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'products_subcategory_id_fkey'; columns: ["store_id","subcategory_id"]; isOneToOne: false; referencedRelation: 'subcategories'; referencedColumns: ["store_id","id"] }]
      }
      promotions: {
        Row: { apply_to_days: string[] | null; attributed_revenue: number | null; bogo_free_products: { productId: string; quantity: number }[] | null; bogo_required_products: { productId: string; quantity: number }[] | null; bundle_products: { productId: string; quantity: number; discountedPrice: string }[] | null; conditions: string | null; created_at: string; deleted_at: string | null; end_date: string | null; end_time: string | null; environment: string; has_time_restrictions: boolean | null; id: string; image: string | null; image_mobile: string | null; min_purchase: number | null; name: string; revenue: number | null; start_date: string | null; start_time: string | null; status: string | null; store_id: string; target_countries: string[] | null; time_zone: string | null; total_discount_given: number | null; type: string | null; usage_count: number | null; value: string | null }
        Insert: { apply_to_days?: string[] | null; attributed_revenue?: number | null; bogo_free_products?: { productId: string; quantity: number }[] | null; bogo_required_products?: { productId: string; quantity: number }[] | null; bundle_products?: { productId: string; quantity: number; discountedPrice: string }[] | null; conditions?: string | null; created_at?: string; deleted_at?: string | null; end_date?: string | null; end_time?: string | null; environment?: string; has_time_restrictions?: boolean | null; id?: string; image?: string | null; image_mobile?: string | null; min_purchase?: number | null; name: string; revenue?: number | null; start_date?: string | null; start_time?: string | null; status?: string | null; store_id: string; target_countries?: string[] | null; time_zone?: string | null; total_discount_given?: number | null; type?: string | null; usage_count?: number | null; value?: string | null }
        Update: { apply_to_days?: string[] | null; attributed_revenue?: number | null; bogo_free_products?: { productId: string; quantity: number }[] | null; bogo_required_products?: { productId: string; quantity: number }[] | null; bundle_products?: { productId: string; quantity: number; discountedPrice: string }[] | null; conditions?: string | null; created_at?: string; deleted_at?: string | null; end_date?: string | null; end_time?: string | null; environment?: string; has_time_restrictions?: boolean | null; id?: string; image?: string | null; image_mobile?: string | null; min_purchase?: number | null; name?: string; revenue?: number | null; start_date?: string | null; start_time?: string | null; status?: string | null; store_id?: string; target_countries?: string[] | null; time_zone?: string | null; total_discount_given?: number | null; type?: string | null; usage_count?: number | null; value?: string | null }
        Relationships: [{ foreignKeyName: 'promotions_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      recurring_expense_instances: {
        Row: { amount: number; approved_at: string | null; approved_by: string | null; due_date: string; expense_id: string | null; id: string; status: string; store_id: string; template_id: string | null }
        Insert: { amount: number; approved_at?: string | null; approved_by?: string | null; due_date: string; expense_id?: string | null; id?: string; status?: string; store_id: string; template_id?: string | null }
        Update: { amount?: number; approved_at?: string | null; approved_by?: string | null; due_date?: string; expense_id?: string | null; id?: string; status?: string; store_id?: string; template_id?: string | null }
        Relationships: [{ foreignKeyName: 'recurring_expense_instances_expense_id_fkey'; columns: ["store_id","expense_id"]; isOneToOne: false; referencedRelation: 'expenses'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'recurring_expense_instances_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'recurring_expense_instances_template_id_fkey'; columns: ["store_id","template_id"]; isOneToOne: false; referencedRelation: 'recurring_expense_templates'; referencedColumns: ["store_id","id"] }]
      }
      recurring_expense_templates: {
        Row: { amount: number; approval_required: boolean | null; auto_approve_threshold: number | null; category_id: string | null; created_by: string | null; description: string | null; end_date: string | null; frequency: string; id: string; is_active: boolean; name: string; next_due_date: string; notes: string | null; payment_method: string | null; start_date: string; store_id: string }
        Insert: { amount: number; approval_required?: boolean | null; auto_approve_threshold?: number | null; category_id?: string | null; created_by?: string | null; description?: string | null; end_date?: string | null; frequency: string; id?: string; is_active?: boolean; name: string; next_due_date?: string; notes?: string | null; payment_method?: string | null; start_date: string; store_id: string }
        Update: { amount?: number; approval_required?: boolean | null; auto_approve_threshold?: number | null; category_id?: string | null; created_by?: string | null; description?: string | null; end_date?: string | null; frequency?: string; id?: string; is_active?: boolean; name?: string; next_due_date?: string; notes?: string | null; payment_method?: string | null; start_date?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'recurring_expense_templates_category_id_fkey'; columns: ["store_id","category_id"]; isOneToOne: false; referencedRelation: 'expense_categories'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'recurring_expense_templates_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      refunds: {
        Row: { amount: number; by_platform: boolean; by_transfer: boolean; charged: number | null; charged_currency: string | null; created_at: string; environment: string; id: string; in_cash: boolean; is_partial: boolean; online_order_id: string | null; provider: string; reference: string | null; return_id: string | null; sent_at: string | null; sent_by: string | null; store_id: string; tax_amount: number }
        Insert: { amount: number; by_platform?: boolean; by_transfer?: boolean; charged?: number | null; charged_currency?: string | null; created_at?: string; environment?: string; id?: string; in_cash?: boolean; is_partial?: boolean; online_order_id?: string | null; provider: string; reference?: string | null; return_id?: string | null; sent_at?: string | null; sent_by?: string | null; store_id: string; tax_amount?: number }
        Update: { amount?: number; by_platform?: boolean; by_transfer?: boolean; charged?: number | null; charged_currency?: string | null; created_at?: string; environment?: string; id?: string; in_cash?: boolean; is_partial?: boolean; online_order_id?: string | null; provider?: string; reference?: string | null; return_id?: string | null; sent_at?: string | null; sent_by?: string | null; store_id?: string; tax_amount?: number }
        Relationships: [{ foreignKeyName: 'refunds_online_order_id_fkey'; columns: ["store_id","online_order_id"]; isOneToOne: false; referencedRelation: 'online_orders'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'refunds_return_id_fkey'; columns: ["return_id"]; isOneToOne: false; referencedRelation: 'returns'; referencedColumns: ["id"] }, { foreignKeyName: 'refunds_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      return_items: {
        Row: { added_tax: number; condition: string | null; environment: string; id: string; image: string | null; inventory_id: string | null; item_status: string; media: string[] | null; product_name: string | null; quantity_returned: number | null; rejection_reason: string | null; restock_date: string | null; restocked: boolean | null; return_amount: number | null; return_id: string; source_item_id: string | null; tax_amount: number; unit_codes: string[] | null; unit_price: number | null }
        Insert: { added_tax?: number; condition?: string | null; environment?: string; id?: string; image?: string | null; inventory_id?: string | null; item_status?: string; media?: string[] | null; product_name?: string | null; quantity_returned?: number | null; rejection_reason?: string | null; restock_date?: string | null; restocked?: boolean | null; return_amount?: number | null; return_id: string; source_item_id?: string | null; tax_amount?: number; unit_codes?: string[] | null; unit_price?: number | null }
        Update: { added_tax?: number; condition?: string | null; environment?: string; id?: string; image?: string | null; inventory_id?: string | null; item_status?: string; media?: string[] | null; product_name?: string | null; quantity_returned?: number | null; rejection_reason?: string | null; restock_date?: string | null; restocked?: boolean | null; return_amount?: number | null; return_id?: string; source_item_id?: string | null; tax_amount?: number; unit_codes?: string[] | null; unit_price?: number | null }
        Relationships: [{ foreignKeyName: 'return_items_return_id_fkey'; columns: ["return_id"]; isOneToOne: false; referencedRelation: 'returns'; referencedColumns: ["id"] }]
      }
      returns: {
        Row: { channel: string | null; created_at: string; credit_offer_amount: number | null; credit_offer_status: string | null; customer_id: string | null; environment: string; exchange_sale_id: string | null; gift_card_code: string | null; gift_card_refund: number; id: string; idempotency_key: string | null; notes: string | null; online_order_id: string | null; original_sale_id: string | null; processed_at: string | null; processed_by: string | null; reason_code: string | null; reason_description: string | null; refund_amount: number | null; refund_method: string | null; return_date: string | null; return_number: string | null; return_type: string | null; status: string; store_id: string; total_return_amount: number | null }
        Insert: { channel?: string | null; created_at?: string; credit_offer_amount?: number | null; credit_offer_status?: string | null; customer_id?: string | null; environment?: string; exchange_sale_id?: string | null; gift_card_code?: string | null; gift_card_refund?: number; id?: string; idempotency_key?: string | null; notes?: string | null; online_order_id?: string | null; original_sale_id?: string | null; processed_at?: string | null; processed_by?: string | null; reason_code?: string | null; reason_description?: string | null; refund_amount?: number | null; refund_method?: string | null; return_date?: string | null; return_number?: string | null; return_type?: string | null; status?: string; store_id: string; total_return_amount?: number | null }
        Update: { channel?: string | null; created_at?: string; credit_offer_amount?: number | null; credit_offer_status?: string | null; customer_id?: string | null; environment?: string; exchange_sale_id?: string | null; gift_card_code?: string | null; gift_card_refund?: number; id?: string; idempotency_key?: string | null; notes?: string | null; online_order_id?: string | null; original_sale_id?: string | null; processed_at?: string | null; processed_by?: string | null; reason_code?: string | null; reason_description?: string | null; refund_amount?: number | null; refund_method?: string | null; return_date?: string | null; return_number?: string | null; return_type?: string | null; status?: string; store_id?: string; total_return_amount?: number | null }
        Relationships: [{ foreignKeyName: 'returns_customer_id_fkey'; columns: ["customer_id"]; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ["id"] }, { foreignKeyName: 'returns_exchange_sale_id_fkey'; columns: ["store_id","exchange_sale_id"]; isOneToOne: false; referencedRelation: 'sales'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'returns_online_order_id_fkey'; columns: ["store_id","online_order_id"]; isOneToOne: false; referencedRelation: 'online_orders'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'returns_original_sale_id_fkey'; columns: ["store_id","original_sale_id"]; isOneToOne: false; referencedRelation: 'sales'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'returns_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      roles: {
        Row: { can_manage_subordinates: boolean | null; created_at: string; description: string | null; hierarchy_level: number | null; id: string; label: string | null; name: string; permissions: string[] | null; store_id: string | null; updated_at: string | null }
        Insert: { can_manage_subordinates?: boolean | null; created_at?: string; description?: string | null; hierarchy_level?: number | null; id?: string; label?: string | null; name: string; permissions?: string[] | null; store_id?: string | null; updated_at?: string | null }
        Update: { can_manage_subordinates?: boolean | null; created_at?: string; description?: string | null; hierarchy_level?: number | null; id?: string; label?: string | null; name?: string; permissions?: string[] | null; store_id?: string | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'roles_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      sale_items: {
        Row: { created_at: string; id: string; inventory_id: string | null; items: Json | null; own_discount: number; own_tax: number | null; price: number; quantity: number; quantity_returned: number | null; sale_id: string; store_id: string; subtotal: number; tracking_mode: string | null }
        Insert: { created_at?: string; id?: string; inventory_id?: string | null; items?: Json | null; own_discount?: number; own_tax?: number | null; price: number; quantity: number; quantity_returned?: number | null; sale_id: string; store_id: string; subtotal: number; tracking_mode?: string | null }
        Update: { created_at?: string; id?: string; inventory_id?: string | null; items?: Json | null; own_discount?: number; own_tax?: number | null; price?: number; quantity?: number; quantity_returned?: number | null; sale_id?: string; store_id?: string; subtotal?: number; tracking_mode?: string | null }
        Relationships: [{ foreignKeyName: 'sale_items_inventory_id_fkey'; columns: ["store_id","inventory_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'sale_items_sale_id_fkey'; columns: ["store_id","sale_id"]; isOneToOne: false; referencedRelation: 'sales'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'sale_items_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      sales: {
        Row: { accounting_completed_at: string | null; accounting_retry_count: number | null; accounting_status: string; applied_automation_rules: { id: string; name: string; reward: number }[] | null; applied_campaigns: { id: string; name: string; type: string }[] | null; applied_promotions: { id: string; name: string; type: string }[] | null; automation_reward: number | null; change: number | null; checkout_key: string | null; created_at: string; created_by: string | null; customer_id: string | null; discount_breakdown: Json | null; discount_total: number | null; earned_share: number; gift_card_amount: number | null; id: string; last_accounting_error: string | null; last_retry_at: string | null; payment_method: string; payment_provider: string | null; payment_reference: string | null; paystack_channel: string | null; processed_by_name: string | null; store_id: string; subtotal_before_tax: number | null; tax: number | null; tax_amount: number | null; tax_breakdown: Json | null; tax_source: string | null; total: number; total_cogs: number | null; updated_at: string | null; used_gift_cards: { id: string; code: string; amount_used: number }[] | null; user_store_role: string | null }
        Insert: { accounting_completed_at?: string | null; accounting_retry_count?: number | null; accounting_status?: string; applied_automation_rules?: { id: string; name: string; reward: number }[] | null; applied_campaigns?: { id: string; name: string; type: string }[] | null; applied_promotions?: { id: string; name: string; type: string }[] | null; automation_reward?: number | null; change?: number | null; checkout_key?: string | null; created_at?: string; created_by?: string | null; customer_id?: string | null; discount_breakdown?: Json | null; discount_total?: number | null; earned_share?: number; gift_card_amount?: number | null; id?: string; last_accounting_error?: string | null; last_retry_at?: string | null; payment_method: string; payment_provider?: string | null; payment_reference?: string | null; paystack_channel?: string | null; processed_by_name?: string | null; store_id: string; subtotal_before_tax?: number | null; tax?: number | null; tax_amount?: number | null; tax_breakdown?: Json | null; tax_source?: string | null; total: number; total_cogs?: number | null; updated_at?: string | null; used_gift_cards?: { id: string; code: string; amount_used: number }[] | null; user_store_role?: string | null }
        Update: { accounting_completed_at?: string | null; accounting_retry_count?: number | null; accounting_status?: string; applied_automation_rules?: { id: string; name: string; reward: number }[] | null; applied_campaigns?: { id: string; name: string; type: string }[] | null; applied_promotions?: { id: string; name: string; type: string }[] | null; automation_reward?: number | null; change?: number | null; checkout_key?: string | null; created_at?: string; created_by?: string | null; customer_id?: string | null; discount_breakdown?: Json | null; discount_total?: number | null; earned_share?: number; gift_card_amount?: number | null; id?: string; last_accounting_error?: string | null; last_retry_at?: string | null; payment_method?: string; payment_provider?: string | null; payment_reference?: string | null; paystack_channel?: string | null; processed_by_name?: string | null; store_id?: string; subtotal_before_tax?: number | null; tax?: number | null; tax_amount?: number | null; tax_breakdown?: Json | null; tax_source?: string | null; total?: number; total_cogs?: number | null; updated_at?: string | null; used_gift_cards?: { id: string; code: string; amount_used: number }[] | null; user_store_role?: string | null }
        Relationships: [{ foreignKeyName: 'sales_created_by_fkey'; columns: ["created_by"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }, { foreignKeyName: 'sales_customer_id_fkey'; columns: ["customer_id"]; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ["id"] }, { foreignKeyName: 'sales_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      sales_channels: {
        Row: { account_id: string | null; content_language: string | null; custom_field_names: string[] | null; data_source_id: string | null; environment: string; feed_label: string | null; id: string; is_enabled: boolean; last_sync_at: string | null; last_sync_error: string | null; last_sync_status: string | null; provider: string; status: string; store_id: string; sync_frequency_hours: number | null; target_currency: string | null; updated_at: string | null }
        Insert: { account_id?: string | null; content_language?: string | null; custom_field_names?: string[] | null; data_source_id?: string | null; environment?: string; feed_label?: string | null; id?: string; is_enabled?: boolean; last_sync_at?: string | null; last_sync_error?: string | null; last_sync_status?: string | null; provider: string; status?: string; store_id: string; sync_frequency_hours?: number | null; target_currency?: string | null; updated_at?: string | null }
        Update: { account_id?: string | null; content_language?: string | null; custom_field_names?: string[] | null; data_source_id?: string | null; environment?: string; feed_label?: string | null; id?: string; is_enabled?: boolean; last_sync_at?: string | null; last_sync_error?: string | null; last_sync_status?: string | null; provider?: string; status?: string; store_id?: string; sync_frequency_hours?: number | null; target_currency?: string | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'sales_channels_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      search_rules: {
        Row: { action: string; created_at: string; deleted_at: string | null; ends_on: string | null; id: string; is_active: boolean | null; match_type: string; note: string | null; priority: number | null; query_pattern: string; starts_on: string | null; store_id: string; target_product_ids: string[]; updated_at: string | null }
        Insert: { action: string; created_at?: string; deleted_at?: string | null; ends_on?: string | null; id?: string; is_active?: boolean | null; match_type?: string; note?: string | null; priority?: number | null; query_pattern: string; starts_on?: string | null; store_id: string; target_product_ids: string[]; updated_at?: string | null }
        Update: { action?: string; created_at?: string; deleted_at?: string | null; ends_on?: string | null; id?: string; is_active?: boolean | null; match_type?: string; note?: string | null; priority?: number | null; query_pattern?: string; starts_on?: string | null; store_id?: string; target_product_ids?: string[]; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'search_rules_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      shopping_carts: {
        Row: { created_at: string; customer_id: string | null; environment: string; id: string; moved_key: string | null; product_id: string; quantity: number; session_id: string; store_id: string; total_price: number; unit_price: number; updated_at: string; variant_id: string | null }
        Insert: { created_at?: string; customer_id?: string | null; environment?: string; id?: string; moved_key?: string | null; product_id: string; quantity: number; session_id: string; store_id: string; total_price: number; unit_price: number; updated_at?: string; variant_id?: string | null }
        Update: { created_at?: string; customer_id?: string | null; environment?: string; id?: string; moved_key?: string | null; product_id?: string; quantity?: number; session_id?: string; store_id?: string; total_price?: number; unit_price?: number; updated_at?: string; variant_id?: string | null }
        Relationships: [{ foreignKeyName: 'shopping_carts_customer_id_fkey'; columns: ["customer_id"]; isOneToOne: false; referencedRelation: 'marketplace_customers'; referencedColumns: ["id"] }, { foreignKeyName: 'shopping_carts_product_id_fkey'; columns: ["product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["id"] }, { foreignKeyName: 'shopping_carts_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'shopping_carts_variant_id_fkey'; columns: ["store_id","variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }]
      }
      sourcing_escrows: {
        Row: { buyer_store_id: string; checkout_session_id: string | null; created_at: string; currency: string; decided_at: string | null; decided_by: string | null; decision: string | null; environment: string; gross_amount: number; id: string; moving_until: string | null; net_amount: number; payment_intent_id: string | null; payment_opened_at: string | null; quantity: number; quote_id: string | null; refund_amount: number | null; status: string }
        Insert: { buyer_store_id: string; checkout_session_id?: string | null; created_at?: string; currency: string; decided_at?: string | null; decided_by?: string | null; decision?: string | null; environment?: string; gross_amount: number; id?: string; moving_until?: string | null; net_amount: number; payment_intent_id?: string | null; payment_opened_at?: string | null; quantity: number; quote_id?: string | null; refund_amount?: number | null; status?: string }
        Update: { buyer_store_id?: string; checkout_session_id?: string | null; created_at?: string; currency?: string; decided_at?: string | null; decided_by?: string | null; decision?: string | null; environment?: string; gross_amount?: number; id?: string; moving_until?: string | null; net_amount?: number; payment_intent_id?: string | null; payment_opened_at?: string | null; quantity?: number; quote_id?: string | null; refund_amount?: number | null; status?: string }
        Relationships: [{ foreignKeyName: 'sourcing_escrows_buyer_store_id_fkey'; columns: ["buyer_store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'sourcing_escrows_quote_id_fkey'; columns: ["quote_id"]; isOneToOne: true; referencedRelation: 'sourcing_quotes'; referencedColumns: ["id"] }]
      }
      sourcing_listings: {
        Row: { category: string | null; created_at: string; currency: string; description: string | null; environment: string; id: string; is_active: boolean; lead_time_days: number | null; moq: number; supplier_id: string; title: string; unit_price: number }
        Insert: { category?: string | null; created_at?: string; currency: string; description?: string | null; environment?: string; id?: string; is_active?: boolean; lead_time_days?: number | null; moq?: number; supplier_id: string; title: string; unit_price: number }
        Update: { category?: string | null; created_at?: string; currency?: string; description?: string | null; environment?: string; id?: string; is_active?: boolean; lead_time_days?: number | null; moq?: number; supplier_id?: string; title?: string; unit_price?: number }
        Relationships: [{ foreignKeyName: 'sourcing_listings_supplier_id_fkey'; columns: ["supplier_id"]; isOneToOne: false; referencedRelation: 'sourcing_suppliers'; referencedColumns: ["id"] }]
      }
      sourcing_quotes: {
        Row: { created_at: string; currency: string; environment: string; id: string; lead_time_days: number | null; quantity: number; rfq_id: string; status: string; unit_price: number }
        Insert: { created_at?: string; currency: string; environment?: string; id?: string; lead_time_days?: number | null; quantity: number; rfq_id: string; status: string; unit_price: number }
        Update: { created_at?: string; currency?: string; environment?: string; id?: string; lead_time_days?: number | null; quantity?: number; rfq_id?: string; status?: string; unit_price?: number }
        Relationships: [{ foreignKeyName: 'sourcing_quotes_rfq_id_fkey'; columns: ["rfq_id"]; isOneToOne: false; referencedRelation: 'sourcing_rfqs'; referencedColumns: ["id"] }]
      }
      sourcing_rfqs: {
        Row: { buyer_contact_email: string | null; buyer_store_id: string; created_at: string; environment: string; id: string; listing_id: string | null; listing_title: string | null; message: string | null; quantity: number; status: string; supplier_name: string | null; target_price: number | null }
        Insert: { buyer_contact_email?: string | null; buyer_store_id: string; created_at?: string; environment?: string; id?: string; listing_id?: string | null; listing_title?: string | null; message?: string | null; quantity: number; status: string; supplier_name?: string | null; target_price?: number | null }
        Update: { buyer_contact_email?: string | null; buyer_store_id?: string; created_at?: string; environment?: string; id?: string; listing_id?: string | null; listing_title?: string | null; message?: string | null; quantity?: number; status?: string; supplier_name?: string | null; target_price?: number | null }
        Relationships: [{ foreignKeyName: 'sourcing_rfqs_buyer_store_id_fkey'; columns: ["buyer_store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'sourcing_rfqs_listing_id_fkey'; columns: ["listing_id"]; isOneToOne: false; referencedRelation: 'sourcing_listings'; referencedColumns: ["id"] }]
      }
      sourcing_suppliers: {
        Row: { contact_email: string | null; country: string | null; created_at: string; display_name: string; enlisted_by_operator: boolean; environment: string; id: string; kyb_documents: Record<string, string> | null; legal_name: string | null; stripe_connect_account_id: string | null; tier_before_suspension: string | null; transacted_order_count: number; verification_tier: string }
        Insert: { contact_email?: string | null; country?: string | null; created_at?: string; display_name: string; enlisted_by_operator?: boolean; environment?: string; id?: string; kyb_documents?: Record<string, string> | null; legal_name?: string | null; stripe_connect_account_id?: string | null; tier_before_suspension?: string | null; transacted_order_count?: number; verification_tier?: string }
        Update: { contact_email?: string | null; country?: string | null; created_at?: string; display_name?: string; enlisted_by_operator?: boolean; environment?: string; id?: string; kyb_documents?: Record<string, string> | null; legal_name?: string | null; stripe_connect_account_id?: string | null; tier_before_suspension?: string | null; transacted_order_count?: number; verification_tier?: string }
        Relationships: []
      }
      specification_field_values: {
        Row: { boolean_value: boolean | null; date_value: string | null; field_id: string; field_name: string; field_value: string | null; field_value_json: Json | null; id: string; numeric_value: number | null; specification_id: string; store_id: string; value: string }
        Insert: { boolean_value?: boolean | null; date_value?: string | null; field_id: string; field_name: string; field_value?: string | null; field_value_json?: Json | null; id?: string; numeric_value?: number | null; specification_id: string; store_id: string; value: string }
        Update: { boolean_value?: boolean | null; date_value?: string | null; field_id?: string; field_name?: string; field_value?: string | null; field_value_json?: Json | null; id?: string; numeric_value?: number | null; specification_id?: string; store_id?: string; value?: string }
        Relationships: [{ foreignKeyName: 'specification_field_values_field_id_fkey'; columns: ["store_id","field_id"]; isOneToOne: false; referencedRelation: 'specification_fields'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'specification_field_values_specification_id_fkey'; columns: ["store_id","specification_id"]; isOneToOne: false; referencedRelation: 'product_specifications'; referencedColumns: ["store_id","id"] }]
      }
      specification_fields: {
        Row: { default_value: string | null; display_order: number | null; field_group: string | null; field_label: string; field_name: string; field_options: string[]; field_type: string; help_text: string | null; id: string; is_required: boolean; placeholder_text: string | null; store_id: string; template_id: string; unit_type: string | null; validation_rules: Json }
        Insert: { default_value?: string | null; display_order?: number | null; field_group?: string | null; field_label: string; field_name: string; field_options?: string[]; field_type: string; help_text?: string | null; id?: string; is_required?: boolean; placeholder_text?: string | null; store_id: string; template_id: string; unit_type?: string | null; validation_rules?: Json }
        Update: { default_value?: string | null; display_order?: number | null; field_group?: string | null; field_label?: string; field_name?: string; field_options?: string[]; field_type?: string; help_text?: string | null; id?: string; is_required?: boolean; placeholder_text?: string | null; store_id?: string; template_id?: string; unit_type?: string | null; validation_rules?: Json }
        Relationships: [{ foreignKeyName: 'specification_fields_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'specification_fields_template_id_fkey'; columns: ["store_id","template_id"]; isOneToOne: false; referencedRelation: 'specification_templates'; referencedColumns: ["store_id","id"] }]
      }
      specification_templates: {
        Row: { category_id: string; created_at: string; created_by: string | null; deleted_at: string | null; description: string | null; id: string; is_active: boolean; is_system_template: boolean; name: string; store_id: string; template_schema: Json; updated_at: string | null; updated_by: string | null; version: number }
        Insert: { category_id: string; created_at?: string; created_by?: string | null; deleted_at?: string | null; description?: string | null; id?: string; is_active?: boolean; is_system_template?: boolean; name: string; store_id: string; template_schema?: Json; updated_at?: string | null; updated_by?: string | null; version?: number }
        Update: { category_id?: string; created_at?: string; created_by?: string | null; deleted_at?: string | null; description?: string | null; id?: string; is_active?: boolean; is_system_template?: boolean; name?: string; store_id?: string; template_schema?: Json; updated_at?: string | null; updated_by?: string | null; version?: number }
        Relationships: [{ foreignKeyName: 'specification_templates_category_id_fkey'; columns: ["store_id","category_id"]; isOneToOne: false; referencedRelation: 'categories'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'specification_templates_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      status_incidents: {
        Row: { acknowledged: boolean; affected_workers: string[]; auto_created: boolean; body: string | null; created_at: string; created_by: string | null; id: string; published: boolean; resolved_at: string | null; severity: string; starts_at: string; status: string; title: string }
        Insert: { acknowledged?: boolean; affected_workers?: string[]; auto_created?: boolean; body?: string | null; created_at?: string; created_by?: string | null; id?: string; published?: boolean; resolved_at?: string | null; severity?: string; starts_at?: string; status?: string; title: string }
        Update: { acknowledged?: boolean; affected_workers?: string[]; auto_created?: boolean; body?: string | null; created_at?: string; created_by?: string | null; id?: string; published?: boolean; resolved_at?: string | null; severity?: string; starts_at?: string; status?: string; title?: string }
        Relationships: []
      }
      stock_reservations: {
        Row: { created_at: string; customer_id: string | null; environment: string; expires_at: string; id: string; quantity: number; session_id: string | null; status: string; store_id: string; updated_at: string; variant_id: string }
        Insert: { created_at?: string; customer_id?: string | null; environment?: string; expires_at: string; id?: string; quantity: number; session_id?: string | null; status: string; store_id: string; updated_at?: string; variant_id: string }
        Update: { created_at?: string; customer_id?: string | null; environment?: string; expires_at?: string; id?: string; quantity?: number; session_id?: string | null; status?: string; store_id?: string; updated_at?: string; variant_id?: string }
        Relationships: [{ foreignKeyName: 'stock_reservations_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'stock_reservations_variant_id_fkey'; columns: ["variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["id"] }]
      }
      store_autonomy_config: {
        Row: { added_templates: string[]; enabled: boolean | null; enabled_at: string | null; enabled_by: string | null; environment: string; last_curated_at: string | null; paused_reason: string | null; store_id: string }
        Insert: { added_templates?: string[]; enabled?: boolean | null; enabled_at?: string | null; enabled_by?: string | null; environment?: string; last_curated_at?: string | null; paused_reason?: string | null; store_id: string }
        Update: { added_templates?: string[]; enabled?: boolean | null; enabled_at?: string | null; enabled_by?: string | null; environment?: string; last_curated_at?: string | null; paused_reason?: string | null; store_id?: string }
        Relationships: [{ foreignKeyName: 'store_autonomy_config_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      store_closure_exceptions: {
        Row: { close_time: string | null; exception_date: string; exception_type: string; id: string; is_active: boolean; open_time: string | null; reason: string | null; store_id: string }
        Insert: { close_time?: string | null; exception_date: string; exception_type: string; id?: string; is_active?: boolean; open_time?: string | null; reason?: string | null; store_id: string }
        Update: { close_time?: string | null; exception_date?: string; exception_type?: string; id?: string; is_active?: boolean; open_time?: string | null; reason?: string | null; store_id?: string }
        Relationships: [{ foreignKeyName: 'store_closure_exceptions_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      store_credit_transactions: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'store_credit_transactions_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      store_credits: {
        Row: { amount: number | null; balance: number | null; created_at: string; customer_id: string; environment: string; id: string; source_return_id: string | null; source_type: string | null; status: string | null; store_id: string }
        Insert: { amount?: number | null; balance?: number | null; created_at?: string; customer_id: string; environment?: string; id?: string; source_return_id?: string | null; source_type?: string | null; status?: string | null; store_id: string }
        Update: { amount?: number | null; balance?: number | null; created_at?: string; customer_id?: string; environment?: string; id?: string; source_return_id?: string | null; source_type?: string | null; status?: string | null; store_id?: string }
        Relationships: [{ foreignKeyName: 'store_credits_customer_id_fkey'; columns: ["customer_id"]; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ["id"] }, { foreignKeyName: 'store_credits_source_return_id_fkey'; columns: ["source_return_id"]; isOneToOne: false; referencedRelation: 'returns'; referencedColumns: ["id"] }, { foreignKeyName: 'store_credits_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      store_currencies: {
        Row: { auto_conversion_rate: number | null; currency_code: string; currency_name: string | null; currency_symbol: string | null; exchange_rate: number | null; id: string; is_active: boolean | null; is_auto_conversion: boolean | null; is_default: boolean | null; is_fallback: boolean | null; manual_rate_override: number | null; region_labels: { name: string; display_name: string; short_name: string }[] | null; store_id: string; updated_at: string | null }
        Insert: { auto_conversion_rate?: number | null; currency_code: string; currency_name?: string | null; currency_symbol?: string | null; exchange_rate?: number | null; id?: string; is_active?: boolean | null; is_auto_conversion?: boolean | null; is_default?: boolean | null; is_fallback?: boolean | null; manual_rate_override?: number | null; region_labels?: { name: string; display_name: string; short_name: string }[] | null; store_id: string; updated_at?: string | null }
        Update: { auto_conversion_rate?: number | null; currency_code?: string; currency_name?: string | null; currency_symbol?: string | null; exchange_rate?: number | null; id?: string; is_active?: boolean | null; is_auto_conversion?: boolean | null; is_default?: boolean | null; is_fallback?: boolean | null; manual_rate_override?: number | null; region_labels?: { name: string; display_name: string; short_name: string }[] | null; store_id?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'store_currencies_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      store_logo_variants: {
        Row: { id: string; r2_key: string | null; store_id: string; updated_at: string; url: string; usage_note: string | null; variant: string }
        Insert: { id?: string; r2_key?: string | null; store_id: string; updated_at?: string; url: string; usage_note?: string | null; variant: string }
        Update: { id?: string; r2_key?: string | null; store_id?: string; updated_at?: string; url?: string; usage_note?: string | null; variant?: string }
        Relationships: [{ foreignKeyName: 'store_logo_variants_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      store_operating_hours: {
        Row: { close_time: string; day_of_week: number; id: string; is_active: boolean; is_closed: boolean; open_time: string; slot_number: number; store_id: string }
        Insert: { close_time?: string; day_of_week: number; id?: string; is_active?: boolean; is_closed?: boolean; open_time?: string; slot_number?: number; store_id: string }
        Update: { close_time?: string; day_of_week?: number; id?: string; is_active?: boolean; is_closed?: boolean; open_time?: string; slot_number?: number; store_id?: string }
        Relationships: [{ foreignKeyName: 'store_operating_hours_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      store_payment_authorizations: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'store_payment_authorizations_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      store_provider_selection: {
        Row: { environment: string; extension_id: string | null; interface: string; store_id: string }
        Insert: { environment?: string; extension_id?: string | null; interface: string; store_id: string }
        Update: { environment?: string; extension_id?: string | null; interface?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'store_provider_selection_store_id_extension_id_fkey'; columns: ["store_id","extension_id"]; isOneToOne: false; referencedRelation: 'merchant_extensions'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'store_provider_selection_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      store_settings: {
        Row: { id: string; store_id: string; theme_color: string | null }
        Insert: { id?: string; store_id: string; theme_color?: string | null }
        Update: { id?: string; store_id?: string; theme_color?: string | null }
        Relationships: [{ foreignKeyName: 'store_settings_store_id_fkey'; columns: ["store_id"]; isOneToOne: true; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      store_workflow_settings: {
        Row: { breaker_threshold: number | null; environment: string; max_workflows: number | null; run_retention_days: number | null; store_id: string }
        Insert: { breaker_threshold?: number | null; environment?: string; max_workflows?: number | null; run_retention_days?: number | null; store_id: string }
        Update: { breaker_threshold?: number | null; environment?: string; max_workflows?: number | null; run_retention_days?: number | null; store_id?: string }
        Relationships: [{ foreignKeyName: 'store_workflow_settings_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      storefront_events: {
        Row: { environment: string; id: string; store_id: string }
        Insert: { environment?: string; id?: string; store_id: string }
        Update: { environment?: string; id?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'storefront_events_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      stores: {
        Row: { accept_orders_when_closed: boolean | null; address: string | null; agency_id: string | null; allow_delivery: boolean | null; allow_order_scheduling: boolean | null; allow_pickup: boolean | null; b2b_enabled: boolean | null; business_info: Json | null; business_type: string | null; city: string | null; closure_message: string | null; country: string | null; created_at: string; currency: string | null; delivery_radius_meters: number | null; description: string | null; email: string | null; feed_public: boolean | null; feed_token: string | null; fulfillment_mode: string | null; full_address: string | null; hmac_secret_seen: boolean | null; hmac_secret_vault_id: string | null; id: string; is_active: boolean; is_master_store: boolean; latitude: number | null; listing_status: string | null; location_source: string | null; location_updated_at: string | null; logo_url: string | null; longitude: number | null; marketplace_joined_at: string | null; marketplace_status: string | null; max_advance_order_days: number | null; min_delivery_amount: number | null; min_pickup_amount: number | null; online_store_enabled: boolean | null; online_store_status: string | null; owner_id: string | null; phone: string | null; settings: Json | null; setup_complete: boolean | null; small_order_fee: number | null; small_order_threshold: number | null; storage_bytes: number; store_code: string; store_name: string; stripe_connect_account_id: string | null; stripe_connect_charges_enabled: boolean | null; stripe_connect_payouts_enabled: boolean | null; stripe_connect_status: string | null; timezone: string | null; updated_at: string | null; vendor_type: string | null; website: string | null; wholesale_only: boolean }
        Insert: { accept_orders_when_closed?: boolean | null; address?: string | null; agency_id?: string | null; allow_delivery?: boolean | null; allow_order_scheduling?: boolean | null; allow_pickup?: boolean | null; b2b_enabled?: boolean | null; business_info?: Json | null; business_type?: string | null; city?: string | null; closure_message?: string | null; country?: string | null; created_at?: string; currency?: string | null; delivery_radius_meters?: number | null; description?: string | null; email?: string | null; feed_public?: boolean | null; feed_token?: string | null; fulfillment_mode?: string | null; full_address?: string | null; hmac_secret_seen?: boolean | null; hmac_secret_vault_id?: string | null; id?: string; is_active?: boolean; is_master_store?: boolean; latitude?: number | null; listing_status?: string | null; location_source?: string | null; location_updated_at?: string | null; logo_url?: string | null; longitude?: number | null; marketplace_joined_at?: string | null; marketplace_status?: string | null; max_advance_order_days?: number | null; min_delivery_amount?: number | null; min_pickup_amount?: number | null; online_store_enabled?: boolean | null; online_store_status?: string | null; owner_id?: string | null; phone?: string | null; settings?: Json | null; setup_complete?: boolean | null; small_order_fee?: number | null; small_order_threshold?: number | null; storage_bytes?: number; store_code: string; store_name: string; stripe_connect_account_id?: string | null; stripe_connect_charges_enabled?: boolean | null; stripe_connect_payouts_enabled?: boolean | null; stripe_connect_status?: string | null; timezone?: string | null; updated_at?: string | null; vendor_type?: string | null; website?: string | null; wholesale_only?: boolean }
        Update: { accept_orders_when_closed?: boolean | null; address?: string | null; agency_id?: string | null; allow_delivery?: boolean | null; allow_order_scheduling?: boolean | null; allow_pickup?: boolean | null; b2b_enabled?: boolean | null; business_info?: Json | null; business_type?: string | null; city?: string | null; closure_message?: string | null; country?: string | null; created_at?: string; currency?: string | null; delivery_radius_meters?: number | null; description?: string | null; email?: string | null; feed_public?: boolean | null; feed_token?: string | null; fulfillment_mode?: string | null; full_address?: string | null; hmac_secret_seen?: boolean | null; hmac_secret_vault_id?: string | null; id?: string; is_active?: boolean; is_master_store?: boolean; latitude?: number | null; listing_status?: string | null; location_source?: string | null; location_updated_at?: string | null; logo_url?: string | null; longitude?: number | null; marketplace_joined_at?: string | null; marketplace_status?: string | null; max_advance_order_days?: number | null; min_delivery_amount?: number | null; min_pickup_amount?: number | null; online_store_enabled?: boolean | null; online_store_status?: string | null; owner_id?: string | null; phone?: string | null; settings?: Json | null; setup_complete?: boolean | null; small_order_fee?: number | null; small_order_threshold?: number | null; storage_bytes?: number; store_code?: string; store_name?: string; stripe_connect_account_id?: string | null; stripe_connect_charges_enabled?: boolean | null; stripe_connect_payouts_enabled?: boolean | null; stripe_connect_status?: string | null; timezone?: string | null; updated_at?: string | null; vendor_type?: string | null; website?: string | null; wholesale_only?: boolean }
        Relationships: [{ foreignKeyName: 'stores_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }, { foreignKeyName: 'stores_owner_id_fkey'; columns: ["owner_id"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }]
      }
      subcategories: {
        Row: { active: boolean | null; category_id: string; created_at: string; deleted_at: string | null; description: string | null; id: string; image: string | null; name: string; parent_id: string | null; store_id: string; updated_at: string | null }
        Insert: { active?: boolean | null; category_id: string; created_at?: string; deleted_at?: string | null; description?: string | null; id?: string; image?: string | null; name: string; parent_id?: string | null; store_id: string; updated_at?: string | null }
        Update: { active?: boolean | null; category_id?: string; created_at?: string; deleted_at?: string | null; description?: string | null; id?: string; image?: string | null; name?: string; parent_id?: string | null; store_id?: string; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'subcategories_category_id_fkey'; columns: ["store_id","category_id"]; isOneToOne: false; referencedRelation: 'categories'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'subcategories_parent_id_fkey'; columns: ["category_id","parent_id"]; isOneToOne: false; referencedRelation: 'subcategories'; referencedColumns: ["category_id","id"] }, { foreignKeyName: 'subcategories_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      super_admin_audit: {
        Row: { action: string; actor_email_at_time: string; actor_user_id: string; created_at: string; id: string; ip_address: string | null; payload: Json; target_id: string | null; target_table: string | null; user_agent: string | null }
        Insert: { action: string; actor_email_at_time: string; actor_user_id: string; created_at?: string; id?: string; ip_address?: string | null; payload?: Json; target_id?: string | null; target_table?: string | null; user_agent?: string | null }
        Update: { action?: string; actor_email_at_time?: string; actor_user_id?: string; created_at?: string; id?: string; ip_address?: string | null; payload?: Json; target_id?: string | null; target_table?: string | null; user_agent?: string | null }
        Relationships: [{ foreignKeyName: 'super_admin_audit_actor_user_id_fkey'; columns: ["actor_user_id"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }]
      }
      super_admin_roles: {
        Row: { capabilities: string[] | null; role: string; user_id: string }
        Insert: { capabilities?: string[] | null; role: string; user_id: string }
        Update: { capabilities?: string[] | null; role?: string; user_id?: string }
        Relationships: [{ foreignKeyName: 'super_admin_roles_user_id_fkey'; columns: ["user_id"]; isOneToOne: true; referencedRelation: 'users'; referencedColumns: ["id"] }]
      }
      support_ticket_messages: {
        Row: { author_id: string | null; communication_date: string; content: string; id: string; sent_or_received: string; store_id: string | null; ticket_id: string }
        Insert: { author_id?: string | null; communication_date?: string; content: string; id?: string; sent_or_received?: string; store_id?: string | null; ticket_id: string }
        Update: { author_id?: string | null; communication_date?: string; content?: string; id?: string; sent_or_received?: string; store_id?: string | null; ticket_id?: string }
        Relationships: [{ foreignKeyName: 'support_ticket_messages_author_id_fkey'; columns: ["author_id"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }, { foreignKeyName: 'support_ticket_messages_store_id_ticket_id_fkey'; columns: ["store_id","ticket_id"]; isOneToOne: false; referencedRelation: 'support_tickets'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'support_ticket_messages_ticket_id_fkey'; columns: ["ticket_id"]; isOneToOne: false; referencedRelation: 'support_tickets'; referencedColumns: ["id"] }]
      }
      support_tickets: {
        Row: { agency_id: string | null; created_at: string; environment: string; escalation_reason: string | null; id: string; raised_by: string | null; resolver_email: string | null; resolver_kind: string | null; status: string; store_id: string | null; subject: string; support_type: string | null; ticket_number: number; updated_at: string }
        Insert: { agency_id?: string | null; created_at?: string; environment?: string; escalation_reason?: string | null; id?: string; raised_by?: string | null; resolver_email?: string | null; resolver_kind?: string | null; status?: string; store_id?: string | null; subject?: string; support_type?: string | null; ticket_number?: number; updated_at?: string }
        Update: { agency_id?: string | null; created_at?: string; environment?: string; escalation_reason?: string | null; id?: string; raised_by?: string | null; resolver_email?: string | null; resolver_kind?: string | null; status?: string; store_id?: string | null; subject?: string; support_type?: string | null; ticket_number?: number; updated_at?: string }
        Relationships: [{ foreignKeyName: 'support_tickets_agency_id_fkey'; columns: ["agency_id"]; isOneToOne: false; referencedRelation: 'agencies'; referencedColumns: ["id"] }, { foreignKeyName: 'support_tickets_raised_by_fkey'; columns: ["raised_by"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }, { foreignKeyName: 'support_tickets_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      system_error_logs: {
        Row: { detail: Json | null; environment: string; error_code: string | null; first_seen_at: string; id: string; last_seen_at: string; message: string | null; occurrence_count: number; resolved_at: string | null; source: string; store_id: string | null }
        Insert: { detail?: Json | null; environment?: string; error_code?: string | null; first_seen_at?: string; id?: string; last_seen_at?: string; message?: string | null; occurrence_count?: number; resolved_at?: string | null; source: string; store_id?: string | null }
        Update: { detail?: Json | null; environment?: string; error_code?: string | null; first_seen_at?: string; id?: string; last_seen_at?: string; message?: string | null; occurrence_count?: number; resolved_at?: string | null; source?: string; store_id?: string | null }
        Relationships: [{ foreignKeyName: 'system_error_logs_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      tax_settings: {
        Row: { auto_calculate_tax: boolean | null; created_at: string; default_country: string | null; default_tax_rate: number | null; display_tax_breakdown: boolean | null; id: string; prices_include_tax: boolean | null; require_tax_exemption_certificate: boolean | null; store_id: string; tax_rounding_method: string | null; updated_at: string | null }
        Insert: { auto_calculate_tax?: boolean | null; created_at?: string; default_country?: string | null; default_tax_rate?: number | null; display_tax_breakdown?: boolean | null; id?: string; prices_include_tax?: boolean | null; require_tax_exemption_certificate?: boolean | null; store_id: string; tax_rounding_method?: string | null; updated_at?: string | null }
        Update: { auto_calculate_tax?: boolean | null; created_at?: string; default_country?: string | null; default_tax_rate?: number | null; display_tax_breakdown?: boolean | null; id?: string; prices_include_tax?: boolean | null; require_tax_exemption_certificate?: boolean | null; store_id?: string; tax_rounding_method?: string | null; updated_at?: string | null }
        Relationships: [{ foreignKeyName: 'tax_settings_store_id_fkey'; columns: ["store_id"]; isOneToOne: true; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      transactional_notification_logs: {
        Row: { created_at: string; id: string; record_id: string | null; status: string | null; store_id: string; trigger_key: string }
        Insert: { created_at?: string; id?: string; record_id?: string | null; status?: string | null; store_id: string; trigger_key: string }
        Update: { created_at?: string; id?: string; record_id?: string | null; status?: string | null; store_id?: string; trigger_key?: string }
        Relationships: [{ foreignKeyName: 'transactional_notification_logs_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      unposted_stock_changes: {
        Row: { created_at: string; day: string; error: string; id: string; is_correction: boolean; is_opening: boolean; is_revaluation: boolean; product_name: string; quantity: number; sku: string; store_id: string; unit_cost: number; variant_id: string }
        Insert: { created_at?: string; day: string; error: string; id?: string; is_correction: boolean; is_opening: boolean; is_revaluation?: boolean; product_name: string; quantity: number; sku: string; store_id: string; unit_cost: number; variant_id: string }
        Update: { created_at?: string; day?: string; error?: string; id?: string; is_correction?: boolean; is_opening?: boolean; is_revaluation?: boolean; product_name?: string; quantity?: number; sku?: string; store_id?: string; unit_cost?: number; variant_id?: string }
        Relationships: [{ foreignKeyName: 'unposted_stock_changes_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'unposted_stock_changes_variant_id_fkey'; columns: ["store_id","variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }]
      }
      user_invitations: {
        Row: { accepted_at: string | null; avatar: string | null; created_at: string; email: string; expires_at: string; id: string; invited_by: string | null; link_hash: string; name: string | null; role: string; status: string; store_id: string }
        Insert: { accepted_at?: string | null; avatar?: string | null; created_at?: string; email: string; expires_at?: string; id?: string; invited_by?: string | null; link_hash: string; name?: string | null; role: string; status?: string; store_id: string }
        Update: { accepted_at?: string | null; avatar?: string | null; created_at?: string; email?: string; expires_at?: string; id?: string; invited_by?: string | null; link_hash?: string; name?: string | null; role?: string; status?: string; store_id?: string }
        Relationships: [{ foreignKeyName: 'user_invitations_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      user_stores: {
        Row: { created_at: string; id: string; is_active: boolean; is_primary: boolean; permissions: string[] | null; role: string; store_id: string; updated_at: string | null; user_id: string }
        Insert: { created_at?: string; id?: string; is_active?: boolean; is_primary?: boolean; permissions?: string[] | null; role: string; store_id: string; updated_at?: string | null; user_id: string }
        Update: { created_at?: string; id?: string; is_active?: boolean; is_primary?: boolean; permissions?: string[] | null; role?: string; store_id?: string; updated_at?: string | null; user_id?: string }
        Relationships: [{ foreignKeyName: 'user_stores_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'user_stores_user_id_fkey'; columns: ["user_id"]; isOneToOne: false; referencedRelation: 'users'; referencedColumns: ["id"] }]
      }
      users: {
        Row: { avatar: string | null; created_at: string; email: string; id: string; is_developer: boolean; is_super_admin: boolean; is_vendor: boolean | null; last_active: string | null; last_login_at: string | null; name: string | null; permissions: string[] | null; role: string | null; status: string; store_id: string | null; updated_at: string | null; vendor_id: string | null }
        Insert: { avatar?: string | null; created_at?: string; email: string; id?: string; is_developer?: boolean; is_super_admin?: boolean; is_vendor?: boolean | null; last_active?: string | null; last_login_at?: string | null; name?: string | null; permissions?: string[] | null; role?: string | null; status?: string; store_id?: string | null; updated_at?: string | null; vendor_id?: string | null }
        Update: { avatar?: string | null; created_at?: string; email?: string; id?: string; is_developer?: boolean; is_super_admin?: boolean; is_vendor?: boolean | null; last_active?: string | null; last_login_at?: string | null; name?: string | null; permissions?: string[] | null; role?: string | null; status?: string; store_id?: string | null; updated_at?: string | null; vendor_id?: string | null }
        Relationships: [{ foreignKeyName: 'users_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      webhook_deliveries: {
        Row: { attempt_number: number; attempted_at: string; endpoint_id: string; event_id: string; id: string; latency_ms: number | null; response_body: string | null; status_code: number | null; store_id: string; success: boolean }
        Insert: { attempt_number: number; attempted_at?: string; endpoint_id: string; event_id: string; id?: string; latency_ms?: number | null; response_body?: string | null; status_code?: number | null; store_id: string; success: boolean }
        Update: { attempt_number?: number; attempted_at?: string; endpoint_id?: string; event_id?: string; id?: string; latency_ms?: number | null; response_body?: string | null; status_code?: number | null; store_id?: string; success?: boolean }
        Relationships: [{ foreignKeyName: 'webhook_deliveries_store_id_endpoint_id_fkey'; columns: ["store_id","endpoint_id"]; isOneToOne: false; referencedRelation: 'webhook_endpoints'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'webhook_deliveries_store_id_event_id_fkey'; columns: ["store_id","event_id"]; isOneToOne: false; referencedRelation: 'webhook_events'; referencedColumns: ["store_id","id"] }, { foreignKeyName: 'webhook_deliveries_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      webhook_endpoints: {
        Row: { consecutive_failures: number; created_at: string; deleted_at: string | null; disabled_at: string | null; disabled_reason: string | null; enabled: boolean; events: string[]; id: string; last_failure_at: string | null; last_success_at: string | null; metadata: Json | null; secret_vault_id: string | null; store_id: string; updated_at: string; url: string }
        Insert: { consecutive_failures?: number; created_at?: string; deleted_at?: string | null; disabled_at?: string | null; disabled_reason?: string | null; enabled?: boolean; events: string[]; id?: string; last_failure_at?: string | null; last_success_at?: string | null; metadata?: Json | null; secret_vault_id?: string | null; store_id: string; updated_at?: string; url: string }
        Update: { consecutive_failures?: number; created_at?: string; deleted_at?: string | null; disabled_at?: string | null; disabled_reason?: string | null; enabled?: boolean; events?: string[]; id?: string; last_failure_at?: string | null; last_success_at?: string | null; metadata?: Json | null; secret_vault_id?: string | null; store_id?: string; updated_at?: string; url?: string }
        Relationships: [{ foreignKeyName: 'webhook_endpoints_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      webhook_events: {
        Row: { created_at: string; environment: string; id: string; payload: Json; store_id: string; type: string }
        Insert: { created_at?: string; environment?: string; id?: string; payload: Json; store_id: string; type: string }
        Update: { created_at?: string; environment?: string; id?: string; payload?: Json; store_id?: string; type?: string }
        Relationships: [{ foreignKeyName: 'webhook_events_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }]
      }
      wishlists: {
        Row: { created_at: string; customer_id: string; environment: string; id: string; product_id: string; store_id: string; variant_id: string | null }
        Insert: { created_at?: string; customer_id: string; environment?: string; id?: string; product_id: string; store_id: string; variant_id?: string | null }
        Update: { created_at?: string; customer_id?: string; environment?: string; id?: string; product_id?: string; store_id?: string; variant_id?: string | null }
        Relationships: [{ foreignKeyName: 'wishlists_customer_id_fkey'; columns: ["customer_id"]; isOneToOne: false; referencedRelation: 'marketplace_customers'; referencedColumns: ["id"] }, { foreignKeyName: 'wishlists_product_id_fkey'; columns: ["product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["id"] }, { foreignKeyName: 'wishlists_store_id_fkey'; columns: ["store_id"]; isOneToOne: false; referencedRelation: 'stores'; referencedColumns: ["id"] }, { foreignKeyName: 'wishlists_variant_id_fkey'; columns: ["store_id","variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["store_id","id"] }]
      }
    }
    Views: {
      account_balances: {
        Row: { account_code: string; current_balance: number; store_id: string }
        Relationships: []
      }
      agency_client_list: {
        Row: { agency_id: string; contact_email: string | null; created_at: string; id: string; is_suspended: boolean; name: string; status: string | null; store_id: string | null }
        Relationships: []
      }
      cms_posts_view: {
        Row: { author_avatar: string | null; author_id: string | null; author_name: string | null; author_type: string; category_id: string | null; category_name: string | null; content: Json | null; created_at: string; deleted_at: string | null; excerpt: string | null; featured_image: string | null; featured_image_mobile: string | null; id: string; product_count: number; published_at: string | null; scheduled_at: string | null; seo_description: string | null; seo_keywords: string[] | null; seo_title: string | null; slug: string; status: string; store_id: string; title: string; updated_at: string | null; view_count: number }
        Relationships: []
      }
      collection_list: {
        Row: { amount: number; amount_paid: number; balance: number; collection_type_id: string | null; collection_type_name: string | null; created_at: string | null; customer_address: string | null; customer_email: string | null; customer_id: string | null; customer_name: string | null; customer_phone: string | null; description: string | null; due_date: string; has_items: boolean; id: string; invoice_pdf_url: string | null; invoice_sent_at: string | null; is_tax_included: boolean; issue_date: string | null; notes: string | null; payment_method: string | null; payment_reference: string | null; reference_number: string | null; sale_id: string | null; sold_at: string | null; status: string; store_id: string; tax_amount: number; tax_rate: number | null }
        Relationships: []
      }
      general_ledger: {
        Row: { account_code: string; account_id: string; account_name: string; created_at: string; credit_amount: number; debit_amount: number; entry_date: string; entry_description: string | null; line_description: string | null; reference_type: string; running_balance: number; store_id: string }
        Relationships: []
      }
      inventory_view: {
        Row: { barcode: string | null; barcode_type: 'CODE128' | 'EAN13' | 'EAN8' | 'UPC_A' | 'UPC_E' | 'CODE39' | 'CODE93' | 'ITF' | 'CODABAR' | null; brand: string | null; category_id: string | null; category_name: string | null; condition: 'new' | 'refurbished' | 'used' | null; cost_price: number | null; created_at: string; dimensions_cm: string | null; featured: boolean | null; google_product_category: string | null; gtin: string | null; has_variants: boolean; id: string; image: string | null; is_active: boolean; is_default: boolean | null; is_inactive: boolean; is_low_on_stock: boolean; is_online_enabled: boolean | null; meta_product_category: string | null; mpn: string | null; name: string; online_description: string | null; online_name: string | null; online_price: number | null; online_sale_price: number | null; price: number; primary_media_url: string | null; product_id: string; selling_price: number; seo_description: string | null; seo_keywords: string[] | null; seo_title: string | null; shares_barcode: boolean; sku: string; stock: number; stock_raises: number; store_id: string; subcategory_id: string | null; subcategory_name: string | null; tags: string[] | null; threshold: number; tracking_mode: 'quantity' | 'barcode' | null; variant_attributes: Record<string, string> | null; variant_id: string; variant_image: string | null; variant_name: string | null; weight_grams: number | null }
        Relationships: [{ foreignKeyName: 'inventory_view_category_id_fkey'; columns: ["category_id"]; isOneToOne: false; referencedRelation: 'categories'; referencedColumns: ["id"] }, { foreignKeyName: 'inventory_view_product_id_fkey'; columns: ["product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["id"] }, { foreignKeyName: 'inventory_view_subcategory_id_fkey'; columns: ["subcategory_id"]; isOneToOne: false; referencedRelation: 'subcategories'; referencedColumns: ["id"] }, { foreignKeyName: 'inventory_view_variant_id_fkey'; columns: ["variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["id"] }]
      }
      marketplace_products_view: {
        Row: { accepts_returns: boolean; available_stock: number; category_id: string | null; category_name: string | null; condition: string | null; discount_percentage: number; distance_meters: number | null; featured: boolean; featured_order: number | null; final_price: number; in_stock: boolean; is_default_variant: boolean; last_restocked: string | null; low_stock_alert: boolean | null; online_created_at: string | null; online_description: string | null; online_price: number; online_sale_price: number | null; product_brand: string | null; product_description: string | null; product_id: string; product_name: string; product_slug: string; returns_window_days: number | null; seo_description: string | null; seo_title: string | null; sku: string; store_code: string; store_id: string; store_is_active: boolean | null; store_location: string | null; store_logo: string | null; store_name: string; subcategory_id: string | null; tags: string[] | null; variant_attributes: Json | null; variant_id: string; variant_image: string | null; variant_name: string | null }
        Relationships: []
      }
      online_inventory_view: {
        Row: { category_id: string | null; category_name: string | null; image: string | null; is_default: boolean | null; name: string; online_price: number | null; online_sale_price: number | null; price: number; primary_media_url: string | null; product_id: string; selling_price: number; sku: string; stock: number; store_id: string; variant_id: string; variant_name: string | null }
        Relationships: [{ foreignKeyName: 'online_inventory_view_category_id_fkey'; columns: ["category_id"]; isOneToOne: false; referencedRelation: 'categories'; referencedColumns: ["id"] }, { foreignKeyName: 'online_inventory_view_product_id_fkey'; columns: ["product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["id"] }, { foreignKeyName: 'online_inventory_view_variant_id_fkey'; columns: ["variant_id"]; isOneToOne: false; referencedRelation: 'product_variants'; referencedColumns: ["id"] }]
      }
      online_product_sales_summary: {
        Row: { product_id: string; store_id: string; total_quantity_sold: number; total_revenue: number }
        Relationships: [{ foreignKeyName: 'online_product_sales_summary_product_id_fkey'; columns: ["product_id"]; isOneToOne: false; referencedRelation: 'products'; referencedColumns: ["id"] }]
      }
      operator_customers: {
        Row: { agency_id: string | null; created_at: string | null; email: string | null; id: string; last_purchase: string | null; name: string | null; phone: string | null; source: string | null; store_id: string | null; store_name: string | null; store_type: string | null; total_purchases: number | null }
        Relationships: []
      }
      operator_merchants: {
        Row: { agency_id: string | null; agency_name: string | null; b2b_enabled: boolean | null; country: string | null; created_at: string | null; currency: string | null; email: string | null; fulfillment_mode: string | null; id: string; is_active: boolean; is_suspended: boolean | null; is_trading: boolean | null; listing_status: 'approved' | 'pending' | 'not_required' | null; marketplace_joined_at: string | null; marketplace_status: 'active' | 'pending_approval' | 'suspended' | 'rejected' | null; online_store_enabled: boolean | null; online_store_status: string | null; owner_email: string | null; owner_id: string | null; phone: string | null; source: string | null; store_code: string | null; store_name: string; store_type: string | null; vendor_type: 'supplier' | 'manufacturer' | 'distributor' | 'wholesaler' | null }
        Relationships: []
      }
      operator_orders: {
        Row: { agency_id: string | null; created_at: string | null; currency: string | null; customer_id: string | null; customer_name: string | null; id: string; order_number: string | null; order_status: string | null; payment_method: string | null; payment_status: string | null; source: string | null; store_id: string | null; store_name: string | null; store_type: string | null; total_amount: number }
        Relationships: []
      }
      operator_products: {
        Row: { brand: string | null; category_name: string | null; created_at: string | null; currency: string | null; id: string; is_active: boolean | null; name: string | null; primary_media_url: string | null; product_id: string | null; selling_price: number | null; sku: string | null; stock: number | null; store_id: string | null; store_name: string | null; threshold: number | null }
        Relationships: []
      }
      pos_inventory_view: {
        Row: { category_name: string | null; product_id: string; selling_price: number; stock: number; store_id: string; threshold: number; variant_id: string }
        Relationships: []
      }
      product_reviews_summary: {
        Row: { average_rating: number; environment: string; product_id: string; store_id: string; total_reviews: number }
        Relationships: []
      }
      returns_list: {
        Row: { cash_paid_by: string | null; cash_refund: number | null; channel: string; created_at: string; credit_offer_status: string | null; customer_id: string | null; customer_name: string | null; environment: string | null; has_unsent_refund: boolean; id: string; reason_code: string | null; return_date: string | null; return_number: string | null; return_type: string | null; search_text: string | null; status: string; store_id: string | null; total_return_amount: number | null }
        Relationships: []
      }
      store_credits_list: {
        Row: { amount: number; balance: number; created_at: string; customer_email: string | null; customer_id: string | null; customer_name: string | null; environment: string | null; gift_card_code: string | null; id: string; return_number: string | null; search_text: string | null; source_return_id: string | null; source_type: string | null; status: string | null; store_id: string | null }
        Relationships: []
      }
      trial_balance: {
        Row: { account_code: string; account_name: string; category: string; credit_balance: number; debit_balance: number; store_id: string }
        Relationships: []
      }
    }
    Functions: {
      activate_subcategory_with_ancestors: { Args: { p_id: string | null; p_store_id: string | null }; Returns: number }
      add_order_status_note: { Args: { p_store_id: string | null; p_order_id: string | null; p_note_id: string | null; p_note: Json | null }; Returns: (Database['public']['Tables']['order_status_notes']['Row'])[] }
      add_to_cart: { Args: { p_product_id: string | null; p_quantity: number | null; p_session_id: string | null; p_variant_id?: string | null; p_idempotency_key?: string | null; p_moves?: boolean | null }; Returns: undefined }
      add_to_wishlist: { Args: { p_product_id: string | null; p_variant_id?: string | null }; Returns: undefined }
      ads_active_promotions: { Args: { p_store_id: string | null; p_days_ahead?: number | null }; Returns: ({ id: string | null; name: string | null; value: string | null; status: string | null })[] }
      ads_search_rule_performance: { Args: { p_store_id: string | null; p_days?: number | null }; Returns: { rule_id: string; matched_searches: number;
  featured_clicks: number | null; featured_carts: number | null; click_through: number | null;
  matched_cart_rate: number | null; baseline_cart_rate: number | null }[] }
      agency_api_client_get: { Args: { p_agency_id: string | null }; Returns: {
  enabled: boolean; api_host: string | null; spec_url: string | null; api_title?: string | null
  api_description?: string | null; support_email?: string | null; support_url?: string | null
  terms_url?: string | null; keys_location?: string | null
} }
      agency_api_host_for_store: { Args: { p_store_id: string | null }; Returns: string }
      agency_appearance_approve: { Args: { p_agency_id: string | null; p_otp_code: string | null }; Returns: undefined }
      agency_appearance_get: { Args: { p_agency_id: string | null }; Returns: {
  live: Database['public']['Functions']['agency_appearance_get']['Returns']['history'][number] | null
  draft: Database['public']['Functions']['agency_appearance_get']['Returns']['history'][number] | null
  history: {
    version: number; notes: string | null
    overrides: NonNullable<Database['public']['Functions']['resolve_branding']['Returns']['appearance']>
  }[]
} }
      agency_appearance_revert: { Args: { p_agency_id: string | null; p_version: number | null; p_otp_code: string | null }; Returns: undefined }
      agency_category_template_upsert: { Args: { p_agency_id: string | null; p_id?: string | null; p_name?: string | null; p_display_name?: string | null; p_description?: string | null; p_sort_order?: number | null; p_is_enabled?: boolean | null; p_image?: string | null }; Returns: string }
      agency_client_counts: { Args: { p_agency_id: string | null }; Returns: { live: number; awaiting: number; total: number } }
      agency_client_detail: { Args: { p_agency_id: string | null; p_client_id: string | null }; Returns: {
  client: Database['public']['Tables']['agency_clients']['Row']
  store: {
    id: string; store_name: string; is_active: boolean; b2b_enabled: boolean; vendor_type: string | null
    currency: string | null; wholesale_only: boolean
  } | null
  consumption: { orders: { order_count: number; revenue: number } }
  conversion_request: {
    id: string; agency_id: string | null; status: string; vendor_type: string | null; requested_at: string
    review_notes: string | null
  } | null
} | null }
      agency_connect_client_create: { Args: { p_agency_id: string | null; p_name: string | null; p_redirect_uris: string[] | null; p_allowed_scopes: string[] | null; p_description?: string | null; p_logo_url?: string | null; p_webhook_url?: string | null; p_webhook_events?: string[] | null; p_new_id?: string | null }; Returns: { client_id: string; client_secret: string } }
      agency_connect_client_rotate_secret: { Args: { p_agency_id: string | null; p_client_id: string | null }; Returns: { client_id: string; client_secret: string } }
      agency_connect_client_set_active: { Args: { p_agency_id: string | null; p_client_id: string | null; p_active: boolean | null }; Returns: undefined }
      agency_connect_clients_list: { Args: { p_agency_id: string | null }; Returns: {
  client_id: string; name: string; description: string | null; logo_url: string | null; allowed_scopes: string[]
  is_active: boolean; created_at: string
}[] }
      agency_extension_install: { Args: { p_store_id: string | null; p_extension_id: string | null; p_config?: Json | null; p_secret_refs?: Json | null }; Returns: undefined }
      agency_extension_set_enabled: { Args: { p_store_id: string | null; p_extension_id: string | null; p_enabled: boolean | null }; Returns: undefined }
      agency_extension_upsert: { Args: { p_agency_id: string | null; p_values: Json | null; p_extension_id?: string | null; p_otp_code?: string | null; p_new_id?: string | null }; Returns: Json }
      agency_forward_supplier_application: { Args: { p_application_id: string | null; p_dossier: Json | null; p_recommendation: string | null }; Returns: { status: string } }
      agency_go_live: { Args: { p_agency_id: string | null; p_otp_code?: string | null }; Returns: { already_live: boolean } }
      agency_integration_config_delete: { Args: { p_agency_id: string | null; p_provider: string | null; p_otp_code?: string | null }; Returns: undefined }
      agency_integration_config_set: { Args: { p_agency_id: string | null; p_provider: string | null; p_config?: Json | null; p_secret_refs?: Json | null; p_enabled?: boolean | null; p_otp_code?: string | null }; Returns: undefined }
      agency_member_capabilities_set: { Args: { p_agency_id: string | null; p_user_id: string | null; p_capabilities: string[] | null }; Returns: undefined }
      agency_member_remove: { Args: { p_agency_id: string | null; p_user_id: string | null }; Returns: undefined }
      agency_member_set: { Args: { p_agency_id: string | null; p_user_id: string | null; p_role: string | null; p_status?: string | null }; Returns: undefined }
      agency_merchant_workflows: { Args: { p_agency_id: string | null; p_limit?: number | null }; Returns: {
  workflow_id: string; store_id: string; store_name: string | null; name: string; template_key: string
  authored_by: string; enabled: boolean; paused_by: 'merchant' | 'agency' | 'breaker' | null
  paused_reason: string | null; interval_hours: number | null; last_evaluated_at: string | null
  runs_total: number | null; runs_acted: number | null
}[] }
      agency_readiness: { Args: { p_agency_id: string | null }; Returns: {
  status: string; ready: boolean; blocking_failed: number
  items: {
    key: string; label: string; detail: string | null; status: 'pass' | 'fail' | 'not_applicable'
    category: 'blocking' | 'recommended'
  }[]
} | null }
      agency_reject_supplier_application: { Args: { p_application_id: string | null; p_reason: string | null }; Returns: undefined }
      agency_request_b2b_conversion: { Args: { p_store_id: string | null; p_vendor_type: string | null; p_rationale?: string | null }; Returns: Database['public']['Tables']['agency_b2b_conversion_requests']['Row'] }
      agency_session_required: { Args: { p_agency_id: string | null }; Returns: boolean }
      agency_set_applicant_notification_mode: { Args: { p_agency_id: string | null; p_mode: string | null }; Returns: undefined }
      agency_set_merchant_workflow: { Args: { p_workflow_id: string | null; p_action: string | null }; Returns: { ok: boolean; reason?: string } }
      agency_spec_template_upsert: { Args: { p_agency_id: string | null; p_category_name: string | null; p_name: string | null; p_description?: string | null; p_fields?: Json | null; p_is_enabled?: boolean | null }; Returns: string }
      agency_subcategory_template_upsert: { Args: { p_agency_id: string | null; p_id?: string | null; p_category_name?: string | null; p_name?: string | null; p_description?: string | null; p_parent_name?: string | null; p_sort_order?: number | null; p_is_enabled?: boolean | null }; Returns: string }
      agency_taxonomy_get: { Args: { p_agency_id: string | null }; Returns: {
  categories: {
    id: string; name: string; display_name: string | null; description: string | null; image: string | null
    sort_order: number | null; is_enabled: boolean; is_platform: boolean; in_use: number
  }[]
  subcategories: {
    id: string; category_name: string; name: string; description: string | null; parent_name: string | null
    sort_order: number | null; is_enabled: boolean
  }[]
  spec_templates: {
    id: string; category_name: string; name: string; description: string | null; is_enabled: boolean
    fields: { field_name: string; field_label: string; field_type: string; is_required?: boolean }[]
  }[]
} }
      agency_taxonomy_seed_from_platform: { Args: { p_agency_id: string | null }; Returns: number }
      agency_update_applicant_notice: { Args: { p_notice_id: string | null; p_subject: string | null; p_body: string | null }; Returns: undefined }
      agency_withdraw_b2b_conversion: { Args: { p_request_id: string | null }; Returns: undefined }
      agency_workflow_default_save: { Args: { p_agency_id: string | null; p_name: string | null; p_template_key: string | null; p_description?: string | null; p_condition?: Json | null; p_action?: Json | null; p_interval_hours?: number | null; p_id?: string | null; p_new_id?: string | null }; Returns: { id: string } }
      ai_approve_proposal: { Args: { p_id: string | null; p_store_id: string | null }; Returns: { action: string; target_id: string; starts_on?: string } }
      ai_reject_proposal: { Args: { p_id: string | null; p_store_id: string | null; p_note?: string | null }; Returns: { status: string } }
      approve_recurring_expense: { Args: { p_store_id: string | null; p_instance_id: string | null }; Returns: string }
      approve_return: { Args: { p_return_id: string | null; p_store_id: string | null; p_actor?: string | null }; Returns: undefined }
      approve_return_items: { Args: { p_return_id: string | null; p_store_id: string | null; p_item_ids: string[] | null; p_actor?: string | null }; Returns: number }
      assign_customer_tier: { Args: { p_store_id: string | null; p_customer_ids: string[] | null; p_tier: string | null }; Returns: number }
      autonomy_set_enabled: { Args: { p_store_id: string | null; p_enabled: boolean | null }; Returns: { enabled: boolean } }
      b2b_accept_quote: { Args: { p_quote_id: string | null }; Returns: { already_accepted: boolean; po_number: string; purchase_order_id: string } }
      b2b_cancel_purchase_order: { Args: { p_purchase_order_id: string | null; p_reason?: string | null }; Returns: undefined }
      b2b_catalog_variant_ids: { Args: { p_store_id: string | null; p_catalog_id: string | null }; Returns: string[] }
      b2b_closed_buyers: { Args: { p_store_id: string | null }; Returns: string[] }
      b2b_confirm_credit_limit: { Args: { p_change_id: string | null; p_approve?: boolean | null }; Returns: { applied: boolean } }
      b2b_confirm_purchase_order: { Args: { p_purchase_order_id: string | null; p_idempotency_key?: string | null }; Returns: { invoice_id: string; invoice_number: string } }
      b2b_create_direct_order: { Args: { p_buyer_account_id: string | null; p_items: Json | null; p_idempotency_key: string | null; p_note?: string | null; p_shipping_address?: Json | null; p_tax_amount?: number | null; p_agreed_total?: number | null }; Returns: { purchase_order_id: string; po_number: string; requires_payment: boolean; requires_approval: boolean } }
      b2b_decide_approval: { Args: { p_store_id: string | null; p_approval_id: string | null; p_decision: string | null; p_decided_by: string | null; p_reason?: string | null }; Returns: undefined }
      b2b_decline_rfq: { Args: { p_rfq_id: string | null }; Returns: undefined }
      b2b_item_counts: { Args: { p_store_id: string | null }; Returns: Record<string, number> }
      b2b_mark_direct_order_paid: { Args: { p_online_order_id: string | null }; Returns: undefined }
      b2b_my_conversion_request: { Args: { p_store_id: string | null }; Returns: { id: string; status: string; clarification_reason: string | null; review_notes: string | null }[] }
      b2b_my_payables: { Args: { p_buyer_store_id: string | null }; Returns: {
  id: string; invoice_number: string; supplier_name: string; status: string; amount: number; amount_paid: number
  due_date: string | null; online_order_id: string | null; payment_claimed_at: string | null; currency: string
  po_number: string | null; is_quoted: boolean; tax_amount: number | null
}[] }
      b2b_my_purchase_orders: { Args: { p_buyer_store_id: string | null }; Returns: {
  id: string; po_number: string; supplier_name: string; status: string; total: number; payment_terms: string
  created_at: string; note: string | null; cancellation_reason: string | null; currency: string
  awaits_approval: boolean
  line_items: {
    variant_id: string; quantity: number; name: string | null; sku: string | null; unit_price: number; shipped: number
  }[]
  tracking_numbers: string | null
}[] }
      b2b_my_suppliers: { Args: { p_buyer_store_id: string | null }; Returns: {
  buyer_account_id: string; supplier_name: string; account_name: string | null; payment_terms: string
  credit_limit: number; credit_used: number; on_hold: boolean; currency: string; is_closed: boolean
}[] }
      b2b_order_shortages: { Args: { p_purchase_order_id: string | null }; Returns: { name: string; ordered: number; available: number }[] }
      b2b_price_direct_order: { Args: { p_buyer_account_id: string | null; p_items: Json | null; p_idempotency_key: string | null }; Returns: {
  line_items: { variant_id: string; quantity: number; name: string; sku: string | null; unit_price: number; line_total: number }[]
  total: number; tax: number; added_tax: number; requires_payment: boolean; currency: string
} }
      b2b_record_fulfillment: { Args: { p_purchase_order_id: string | null; p_line_items: Json | null; p_tracking_number?: string | null; p_idempotency_key?: string | null; p_shipped?: number | null }; Returns: undefined }
      b2b_record_payment: { Args: { p_invoice_id: string | null; p_amount: number | null; p_payment_method?: string | null; p_payment_reference?: string | null; p_paid?: number | null }; Returns: undefined }
      b2b_record_refund: { Args: { p_invoice_id: string | null; p_amount: number | null; p_payment_method?: string | null; p_payment_reference?: string | null; p_paid?: number | null }; Returns: undefined }
      b2b_refund_due: { Args: { p_invoice_id: string | null }; Returns: number }
      b2b_replace_catalog_items: { Args: { p_store_id: string | null; p_catalog_id: string | null; p_variant_ids: string[] | null }; Returns: undefined }
      b2b_request_conversion: { Args: { p_store_id: string | null; p_vendor_type: string | null; p_rationale?: string | null }; Returns: { id: string; status: string } }
      b2b_resolve_price: { Args: { p_store_id: string | null; p_variant_id: string | null; p_quantity: number | null; p_buyer_account_id?: string | null; p_environment?: string | null }; Returns: ({ unit_price: number | null; moq: number | null; pack_size: number | null })[] }
      b2b_set_credit_limit: { Args: { p_buyer_account_id: string | null; p_new_limit: number | null; p_reason?: string | null }; Returns: { applied: boolean; pending_confirmation: boolean } }
      b2b_shipped_units: { Args: { p_purchase_order_id: string | null }; Returns: ({ variant_id: string | null; codes: string[] | null })[] }
      b2b_summary: { Args: { p_store_id: string | null }; Returns: Record<
  | "orders" | "orders_waiting" | "orders_shipping" | "order_value" | "invoices" | "invoiced" | "overdue" | "outstanding"
  | "quotes" | "quotes_sent" | "buyers" | "buyers_on_hold" | "credit_limit" | "credit_used", number> }
      b2b_variant_options: { Args: { p_store_id: string | null; p_search?: string | null; p_ids?: string[] | null }; Returns: { value: string; label: string; description: string }[] }
      b2b_void_invoice: { Args: { p_invoice_id: string | null; p_reason?: string | null; p_order_status?: string | null }; Returns: undefined }
      b2b_withdraw_quote: { Args: { p_quote_id: string | null }; Returns: undefined }
      brellix_agencies_overview: { Args: Record<PropertyKey, never>; Returns: {
  id: string; name: string; slug: string; status: string; resells_quarro: boolean
  resells_logistics: boolean; active_stores: number; client_count: number; awaited_owner: string | null
}[] }
      brellix_b2b_conversion_queue: { Args: { p_status?: string | null }; Returns: {
  request_id: string; store_id: string; store_name: string; currency: string; agency_name: string | null
  vendor_type: 'supplier' | 'manufacturer' | 'distributor' | 'wholesaler' | null; status: string
  rationale: string | null; review_notes: string | null; requested_at: string; paid_orders: number
  gross_revenue: number; product_count: number; customer_count: number; store_age_days: number
}[] }
      brellix_request_conversion_clarification: { Args: { p_request_id: string | null; p_reason: string | null }; Returns: undefined }
      brellix_request_supplier_clarification: { Args: { p_application_id: string | null; p_reason: string | null }; Returns: undefined }
      brellix_review_b2b_conversion: { Args: { p_request_id: string | null; p_decision: string | null; p_notes?: string | null }; Returns: undefined }
      broadcast_audience_count: { Args: { p_agency_id: string | null; p_audience: string | null; p_filter?: Json | null }; Returns: number }
      broadcast_begin_send: { Args: { p_id: string | null; p_agency_id: string | null; p_otp_code: string | null }; Returns: { recipient_count: number } }
      broadcast_list: { Args: { p_agency_id: string | null; p_limit?: number | null }; Returns: (Database['public']['Tables']['broadcasts']['Row'] & { failed_recipients: string[] })[] }
      broadcast_save: { Args: { p_agency_id: string | null; p_preset: string | null; p_audience: string | null; p_subject: string | null; p_body: string | null; p_type_label?: string | null; p_filter?: Json | null; p_id?: string | null; p_new_id?: string | null }; Returns: string }
      calculate_delivery_fee: { Args: { store_id_param: string | null; user_lat: number | null; user_lng: number | null; order_total: number | null }; Returns: { fee: number; reason: string; distance_meters: number; deliverable: boolean } }
      caller_has_store_permission: { Args: { p_store_id: string | null; p_permission: string | null }; Returns: boolean }
      change_variant_stock: { Args: { p_store_id: string | null; p_variant_id: string | null; p_changes: Json | null; p_save_key?: string | null }; Returns: { tracking: { variant_id: string; store_id: string; stock: number; threshold: number }; to_pack: number } }
      check_store_is_open: { Args: { store_id_param: string | null; check_time_param?: string | null }; Returns: { is_open: boolean; is_online_enabled: boolean; can_accept_orders: boolean; next_open_time: string | null; message: string } }
      clear_shopper_cart: { Args: { p_store_id?: string | null }; Returns: undefined }
      close_operator_sessions: { Args: { p_user_id?: string | null }; Returns: undefined }
      collection_summary: { Args: { p_store_id: string | null }; Returns: {
  count: number; amount: number; collected: number; active_customers: number
  by_status: Record<"pending" | "partial" | "paid" | "overdue" | "cancelled", number>
  by_month: { month: string; amount: number }[]
} }
      compute_checkout_totals: { Args: { p_store_id: string | null; p_input: Json | null }; Returns: {
  subtotal: number; subtotal_before_tax: number; tax: number; tax_rate: number | null; prices_include_tax: boolean
  promotion_discount: number; campaign_discount: number; automation_discount: number; gift_card_discount: number
  before_gift: number; total: number; gift_card_valid: boolean | null; gift_card_reason: string | null
  promotion_discounts: { promotion_id: string; discount: number }[]; campaign_discounts: { campaign_id: string; discount: number }[]
  new_prices: Record<string, number>
} }
      compute_promotion_discount: { Args: { p_promotion_id: string | null; p_store_id: string | null; p_cart: Json | null }; Returns: { eligible: boolean; discount: number; reason: string; type: string } }
      connect_agency_mark: { Args: { p_store_id: string | null }; Returns: { name: string; logo: string | null } | null }
      contact_set_priority: { Args: { p_id: string | null; p_priority: string | null; p_status?: string | null }; Returns: undefined }
      convert_inquiry_to_thread: { Args: { p_inquiry_id: string | null }; Returns: (Database['public']['Tables']['ecommerce_message_threads']['Row'])[] }
      count_campaign_reach: { Args: { p_store_id: string | null; p_campaign_ids: string[] | null }; Returns: string[] }
      count_sales: { Args: { p_store_id: string | null; p_filter: Json | null }; Returns: number }
      count_website_products: { Args: { p_store_id: string | null }; Returns: { total: number; online: number; featured: number; unpriced: number; categories: string[] } }
      create_journal_entry: { Args: { p_store_id: string | null; p_header: Json | null; p_lines: Json | null }; Returns: string }
      create_owner_store: { Args: { p_user_id: string | null; p_name: string | null; p_email: string | null; p_permissions: Json | null; p_store_name: string | null; p_store_code: string | null; p_business_type?: string | null; p_b2b_enabled?: boolean | null; p_vendor_type?: string | null; p_full_address?: string | null; p_phone?: string | null; p_description?: string | null; p_avatar?: string | null; p_country?: string | null; p_currency?: string | null; p_store_email?: string | null; p_agency_id?: string | null }; Returns: Database['public']['Tables']['stores']['Row'] }
      create_pos_sale: { Args: { p_store_id: string | null; p_payload: Json | null }; Returns: { sale_id: string; journal_entry_id: string | null; unit_codes: Record<string, string[]> } }
      create_product_with_variants: { Args: { p_store_id: string | null; p_product: Json | null; p_variants: Json | null; p_save_key?: string | null }; Returns: { product_id: string; variant_ids: string[] } }
      create_return: { Args: { p_store_id: string | null; p_channel: string | null; p_return_type: string | null; p_reason_code: string | null; p_items: Json | null; p_sale_id?: string | null; p_online_order_id?: string | null; p_reason_description?: string | null; p_notes?: string | null; p_idempotency_key?: string | null }; Returns: string }
      custom_field_definition_delete: { Args: { p_store_id: string | null; p_entity_type: string | null; p_field_name: string | null }; Returns: undefined }
      custom_field_definition_set: { Args: { p_store_id: string | null; p_entity_type: string | null; p_field_name: string | null; p_field_label: string | null; p_field_type: string | null; p_field_options: Json | null; p_validation_rules: Json | null; p_is_required: boolean | null; p_display_order: number | null; p_field_group: string | null; p_help_text: string | null; p_placeholder_text: string | null; p_default_value: string | null; p_unit_type: string | null; p_is_public: boolean | null; p_is_active: boolean | null; p_is_new?: boolean | null }; Returns: undefined }
      custom_field_value_set: { Args: { p_store_id: string | null; p_entity_type: string | null; p_entity_id: string | null; p_field_name: string | null; p_value: string | null; p_value_json: Json | null }; Returns: undefined }
      custom_field_values_of_kind: { Args: { p_store_id: string | null; p_entity_type: string | null }; Returns: { entity_id: string; field_name: string; value: Json }[] }
      custom_fields_for_entity: { Args: { p_store_id: string | null; p_entity_type: string | null; p_entity_id?: string | null }; Returns: { field_name: string; field_label: string; field_type: 'text' | 'textarea' | 'number' | 'boolean' | 'select' | 'multiselect' | 'date' | 'json' | 'dimensions' | 'weight'; field_options: string[]; is_required: boolean; is_public: boolean; help_text: string | null; placeholder_text: string | null; unit_type: string | null; owner_scope: 'store' | 'agency' | 'marketplace'; value: Json }[] }
      custom_fields_missing_required: { Args: { p_store_id: string | null; p_entity_type: string | null; p_entity_id: string | null; p_environment?: string | null }; Returns: { field_name: string; field_label: string }[] }
      customer_figures: { Args: { p_store_id?: string | null }; Returns: { customers: number; active: number; sales: number; buyers: number } }
      customer_purchases: { Args: { p_store_id?: string | null; p_customer_id?: string | null }; Returns: { customer_id: string; purchases: number; spent: number; last_purchase: string }[] }
      customer_segment_figures: { Args: { p_store_id: string | null }; Returns: { segment: string; customers: number; revenue: number }[] }
      customer_tier_counts: { Args: { p_store_id: string | null }; Returns: { tier: string; customers: number }[] }
      dashboard_catalog: { Args: { p_store_id: string | null; p_limit: number | null }; Returns: {
  hasSold: boolean; products: number; customers: number; inStock: number; lowStock: number; outOfStock: number
  toRestockCount: number; toRestock: { name: string; variant: string | null; stock: number; threshold: number }[]
} }
      dashboard_products: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null; p_channel: string | null; p_limit: number | null }; Returns: {
  totalItemsSold: number; soldCount: number
  sold: { name: string; quantity: number; revenue: number }[]
  topByRevenue: { name: string; revenue: number }[]
  categories: { name: string; revenue: number }[]
} }
      dashboard_sales: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null; p_channel: string | null }; Returns: {
  totalSales: number
  days: { date: string; count: number; revenue: number }[]
  statuses: { status: string; count: number }[]
  customers: { date: string; new: number; returning: number }[]
  finance: { date: string; revenue: number; expenses: number }[]
} }
      dashboard_wholesale: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null }; Returns: {
  orders: number; value: number; hasSold: boolean; toShip: number; outstanding: number
  days: { date: string; value: number }[]
} }
      delete_agency_onboarding_step: { Args: { p_agency_id: string | null; p_step_id: string | null }; Returns: undefined }
      delete_agency_onboarding_workflow: { Args: { p_agency_id: string | null; p_workflow_id: string | null }; Returns: undefined }
      describe_agency_invitation: { Args: { p_token: string | null }; Returns: { agency_name: string; is_used: boolean } | null }
      dev_application_approve: { Args: { p_application_id: string | null; p_client_id: string | null; p_scopes: string[] | null }; Returns: { client_id: string; client_secret: string } }
      dev_application_reject: { Args: { p_application_id: string | null; p_reason: string | null }; Returns: undefined }
      dev_client_ack_secret: { Args: { p_client_id: string | null }; Returns: undefined }
      dev_client_rotate_secret: { Args: { p_client_id: string | null }; Returns: { client_id: string; client_secret: string } }
      dev_client_set_active: { Args: { p_client_id: string | null; p_active: boolean | null }; Returns: undefined }
      dev_client_update: { Args: { p_client_id: string | null; p_name?: string | null; p_description?: string | null; p_logo_url?: string | null; p_website?: string | null; p_country?: string | null; p_redirect_uris?: string[] | null; p_allowed_scopes?: string[] | null; p_webhook_url?: string | null }; Returns: undefined }
      ensure_order_thread: { Args: { p_store_id: string | null; p_order_id: string | null }; Returns: string }
      ensure_store_currency: { Args: { p_store_id: string | null; p_currency_code: string | null; p_currency_name?: string | null; p_currency_symbol?: string | null; p_exchange_rate?: number | null; p_is_auto_conversion?: boolean | null; p_auto_conversion_rate?: number | null; p_is_default?: boolean | null; p_is_active?: boolean | null }; Returns: undefined }
      find_account: { Args: { p_store_id: string | null; p_email: string | null }; Returns: { id: string; email: string }[] }
      find_payments: { Args: { p_store_id: string | null; p_settled?: boolean | null; p_offset?: number | null; p_limit?: number | null }; Returns: {
  id: string; provider: string; reference: string; amount: number; charged: number | null; currency: string; sender: string | null
  received_at: string; outcome: string | null; sale_id: string | null; settled_at: string | null; settled_by: string | null
  is_picked: boolean; found: number
}[] }
      find_sales: { Args: { p_store_id: string | null; p_filter: Json | null; p_offset?: number | null; p_limit?: number | null }; Returns: {
  id: string; created_at: string; customer_id: string | null; customer_name: string | null; total: number; subtotal_before_tax: number | null
  change: number | null; tax_amount: number | null; tax: number | null; payment_method: string; payment_provider: string | null
  payments: { reference: string; picked_by: string | null }[]; created_by: string | null
  processed_by_name: string | null; user_store_role: string | null; discount_breakdown: {
    subtotal?: number; promotions_total?: number; campaigns_total?: number; automation_total?: number; gift_cards_total?: number; total_discounts?: number
  } | null
  applied_promotions: { id: string; name?: string; type?: string }[]; applied_campaigns: { id: string; name?: string; type?: string }[]
  used_gift_cards: { id: string; code?: string; amount_used?: number }[]; applied_automation_rules: { id: string; name?: string }[]
}[] }
      find_sales_to_return: { Args: { p_store_id: string | null; p_search: string | null }; Returns: {
  total: number
  rows: { id: string; created_at: string; total: number; customer_id: string | null; customer_name: string | null }[]
} }
      find_sales_to_tie: { Args: { p_store_id: string | null; p_payment_id: string | null }; Returns: { id: string; created_at: string; processed_by_name: string | null; cash: number }[] }
      find_stores_within_radius: { Args: { user_lat: number | null; user_lng: number | null; radius_meters?: number | null }; Returns: ({ id: string | null; store_name: string | null; logo_url: string | null; city: string | null; distance_meters: number | null; delivery_radius_meters: number | null })[] }
      find_unit_for_sale: { Args: { p_store_id: string | null; p_barcode: string | null }; Returns: string | null }
      gdpr_export_manifest: { Args: Record<PropertyKey, never>; Returns: Record<string, string[]> | null }
      get_applicable_delivery_zone: { Args: { store_id_param: string | null; user_lat: number | null; user_lng: number | null }; Returns: Database['public']['Tables']['delivery_zones']['Row'] | null }
      get_cash_flow: { Args: { p_store_id: string | null; p_start_date: string | null; p_end_date: string | null }; Returns: {
  closing_balance: number; by_type: Record<string, number>
  activities: { account_type: string; reference_type: string; is_inflow: boolean; amount: number }[]
} }
      get_cms_post_breakdown: { Args: { p_store_id: string | null; p_since: string | null; p_status: string | null; p_category_id: string | null; p_pattern: string | null }; Returns: { added: number; categories: { id: string; name: string; count: number }[]; top: { id: string; title: string; category_name: string | null; view_count: number; product_count: number }[] } }
      get_cms_stats: { Args: { p_store_id: string | null }; Returns: { totalPosts: number; publishedPosts: number; draftPosts: number; scheduledPosts: number; totalViews: number; postsWithProducts: number; totalLookbooks: number; categoriesInUse: number } }
      get_currency_regions: { Args: { p_store_id: string | null; p_currency_code: string | null }; Returns: { name: string; display_name: string; short_name: string
  geometry: { type: "Polygon" | "MultiPolygon"; coordinates: Json[] } }[] }
      get_current_offers: { Args: { p_items: Json | null; p_key?: string | null }; Returns: (Database["public"]["Views"]["marketplace_products_view"]["Row"] | null)[] }
      get_customer_rfm: { Args: { p_store_id: string | null; p_environment?: string | null }; Returns: {
  customer_id: string; r_score: number; f_score: number; m_score: number; rfm_segment: string; recency_days: number | null
}[] }
      get_general_ledger: { Args: { p_store_id: string | null; p_account_id?: string | null; p_start_date?: string | null; p_end_date?: string | null; p_limit?: number | null; p_offset?: number | null }; Returns: {
  count: number
  data: {
    id: string; store_id: string; account_id: string; account_code: string; account_name: string
    entry_number: string; document: string | null
    entry_date: string; created_at: string; reference_type: string; entry_description: string | null
    line_description: string | null; debit_amount: number; credit_amount: number; running_balance: number
  }[]
} }
      get_ledger_sums: { Args: { p_store_id: string | null; p_start_date: string | null; p_end_date: string | null }; Returns: {
  account_id: string; account_code: string; account_name: string; type_name: string; category: string
  normal_balance: string; is_active: boolean; opening_balance: number; has_postings: boolean
  net_debit: number; earned_net_debit: number; net_debit_by_type: Record<string, number>; closing_net_debit: number
}[] }
      get_listing_review: { Args: { p_review_id: string | null }; Returns: {
  id: string; currency: string
  items: { product_id: string; name: string; primary_media_url: string | null; price: number | null; status: string | null; reason: string | null }[]
} | null }
      get_marketplace_earnings: { Args: { p_store_id: string | null }; Returns: {
  period_start: string; currency: string; gmv: number; commission_paid: number; adjustments: number; net_payout: number
  balance: number; next_payout_date: string | null
  latest_payout: {
    status: string; net_payout: number; currency: string; period_start: string; period_end: string
    paid_at: string | null; created_at: string; lines: { label: string; amount: number }[]
    payout_reference: string | null; failure_reason: string | null
  } | null
} }
      get_messaging_stats: { Args: { p_owner_id: string | null; p_side: string | null }; Returns: { totalThreads: number; activeThreads: number; resolvedThreads: number; avgResponseTime: number; customerSatisfaction: number; unreadMessages: number; unreadInInbox: number }[] }
      get_my_connect_pending_secret: { Args: { p_client_id: string | null }; Returns: string }
      get_online_order_analytics: { Args: { p_store_id: string | null; p_start: string | null; p_end: string | null }; Returns: { totalOrders: number; totalRevenue: number; averageOrderValue: number; conversionRate: number; statusCounts: Record<string, number>; topProducts: { product_id: string | null; name: string; quantity: number; revenue: number }[] } }
      get_online_order_stats: { Args: { p_store_id: string | null; p_order_status?: string | null; p_payment_status?: string | null; p_from?: string | null; p_to?: string | null }; Returns: { total: number; awaiting: number; paid_revenue: number; refunded: number }[] }
      get_or_create_shopper_profile: { Args: Record<PropertyKey, never>; Returns: Database['public']['Tables']['marketplace_customers']['Row'] }
      get_order_returns: { Args: { p_store_id: string | null; p_order_id: string | null }; Returns: {
  id: string; return_number: string; processed_at: string; has_refund: boolean; given_back: number
  items: { line: string | null; units: number }[]
  replacement: { sale_items: {
    id: string; quantity: number; variant: { name: string | null; product: { name: string | null } }
  }[] } | null
}[] }
      get_orders_to_refund: { Args: { p_store_id: string | null }; Returns: string[] }
      get_public_sale: { Args: { p_sale_id: string | null }; Returns: {
  id: string; created_at: string; is_walk_in: boolean; payment_method: string; total: number; change: number | null
  currency: { code: string; symbol: string | null }
  items: { name: string | null; quantity: number; price: number; subtotal: number; is_free: boolean }[]
  store: { store_name: string; address: string | null; city: string | null; country: string | null; phone: string | null; email: string | null }
}[] }
      get_return_stats: { Args: { p_store_id: string | null; p_days?: number | null }; Returns: {
  totalReturns: number; totalAmount: number; pendingReturns: number; processedReturns: number
  refundReturns: number; exchangeReturns: number; storeCreditReturns: number
} }
      get_review_stats: { Args: { p_store_id: string | null }; Returns: { total: number; pending: number; approved: number; rejected: number; average_rating: number }[] }
      get_shopper_cart: { Args: Record<PropertyKey, never>; Returns: { id: string; session_id: string; customer_id: string | null;
  product_id: string; variant_id: string; store_id: string; quantity: number; former_quantity: number; unit_price: number; added_price: number;
  total_price: number; created_at: string; updated_at: string;
  product: Database["public"]["Views"]["marketplace_products_view"]["Row"] }[] }
      get_shopper_order_stats: { Args: { p_customer_id: string | null }; Returns: { total_orders: number; total_spent: number; pending_orders: number; completed_orders: number; cancelled_orders: number } }
      get_shopper_orders: { Args: { p_customer_id?: string | null; p_filters?: Json | null }; Returns: { id: string; store_id: string; order_number: string; order_status: string; payment_status: string; is_paid: boolean; awaits_payment: boolean; payment_method: string | null; payment_reference: string | null; customer_name: string | null; customer_email: string | null; customer_phone: string | null; billing_address: Record<string, string | number | null> | null; shipping_address: Record<string, string | number | null> | null; fulfillment_method: string | null; subtotal: number; tax_amount: number; shipping_amount: number; small_order_fee: number | null; discount_amount: number; total_amount: number; refunded_amount: number; refund_to_send: number; tracking_number: string | null; carrier: string | null; estimated_delivery: string | null; pickup: { address: string | null; hours: string | null; phone: string | null } | null; shipped_at: string | null; delivered_at: string | null; is_reviewed: boolean; created_at: string; store_name: string; store_code: string; logo_url: string | null; is_store_closed: boolean; items: { id: string; product_id: string | null; variant_id: string | null; product_name: string; product_sku: string | null; product_options: Record<string, string> | null; quantity: number; unit_price: number; total_price: number; variant_name: string | null; returnable_quantity: number }[]; last_return_day: string | null; returns: { id: string; return_number: string; return_type: string; status: string; store_credit: number | null; goods: string | null }[]; store_notes: { id: string; body: string; created_at: string }[] }[] }
      get_shopper_wishlist: { Args: Record<PropertyKey, never>; Returns: { id: string; customer_id: string; product_id: string; variant_id: string | null;
  store_id: string; created_at: string; product: Database["public"]["Views"]["marketplace_products_view"]["Row"] | null }[] }
      get_shopping_conversion: { Args: { p_store_id: string | null }; Returns: {
  funnel: { cartSessions: number; checkoutsReserved: number; paidOrders: number }; cartAbandonmentRate: number;
  checkoutAbandonmentRate: number; cartToOrderRate: number; recoverableCartValue: number; paidRevenue: number;
  daily: { date: string; newCarts: number; abandonedCheckouts: number; paidOrders: number }[] } }
      get_shopping_summary: { Args: { p_store_id: string | null; p_today: string | null }; Returns: { totalCarts: number; totalCartValue: number; averageCartValue: number;
  uniqueCustomers: number; abandonedCarts: number; activeCarts: number; newCarts: number; totalWishlists: number; newWishlists: number; abandonedCheckouts: number;
  abandonedCheckoutsToday: number; topProducts: { product_id: string; product_name: string; cart_count: number;
  wishlist_count: number; total_quantity: number }[] } }
      get_store_analytics: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null }; Returns: {
  totals: Record<string, number> | null
  days: { day: string; sessions: number; pageviews: number; orders: number; revenue: number }[]
  ranked: {
    dimension: string; rankedBy: string; key: string; label: string
    sessions: number; pageviews: number; orders: number; revenue: number; events: number
  }[]
} }
      get_store_collections_with_members: { Args: { p_store_id: string | null }; Returns: (Database['public']['Tables']['product_collections']['Row'] & { members: string[]; member_count: number })[] }
      get_store_credit_summary: { Args: { p_store_id: string | null }; Returns: { outstanding: number; issued: number; redeemed: number; customersOwed: number; count: number } }
      get_store_order_stats: { Args: { p_store_id: string | null; p_start_date?: string | null; p_end_date?: string | null }; Returns: { total_orders: number; total_revenue: number; pending_orders: number; processing_orders: number; completed_orders: number; cancelled_orders: number; average_order_value: number } }
      get_till_payments: { Args: { p_store_id: string | null; p_checkout_key: string | null }; Returns: {
  id: string; provider: string; requested_as: string; reference: string; amount: number; sender: string | null
  received_at: string | null; is_own: boolean; refusal: string | null
}[] }
      get_waiting_mails: { Args: { p_store_id: string | null }; Returns: { waiting: number; next_at: string | null } }
      gift_card_analytics: { Args: { p_store_id?: string | null }; Returns: {
  totalIssued: number; totalValue: number; totalRemaining: number; totalRedeemed: number; redemptionRate: number
  averageRedemptionAmount: number; mostPopularDenomination: number; expiringCount: number
} }
      gift_card_figures: { Args: { p_store_id: string | null; p_deleted?: boolean | null }; Returns: {
  issued: number; redeemedValue: number; activeCards: number; activeValue: number; activeRules: number
} }
      gift_card_rule_performance: { Args: { p_store_id: string | null }; Returns: {
  id: string; name: string; isActive: boolean; totalTriggers: number; totalRewardValue: number
}[] }
      has_agency_session: { Args: { p_agency_id: string | null; p_user_id?: string | null }; Returns: boolean }
      has_unseen_hmac_secret: { Args: { p_store_id: string | null }; Returns: boolean }
      hold_checkout_offers: { Args: { p_store_id: string | null; p_payload: Json | null }; Returns: undefined }
      import_product_specifications: { Args: { p_store_id: string | null; p_rows: Json | null; p_default_template_id?: string | null; p_status?: string | null }; Returns: ({ created: boolean } | { reason: string })[] }
      increment_store_storage: { Args: { p_store_id: string | null; p_delta: number | null }; Returns: undefined }
      is_used_invitation: { Args: { p_token: string | null }; Returns: boolean }
      is_within_delivery_zone: { Args: { store_id_param: string | null; user_lat: number | null; user_lng: number | null }; Returns: boolean }
      issue_gift_card: { Args: { p_store_id: string | null; p_card: Json | null }; Returns: Database['public']['Tables']['gift_cards']['Row'] }
      keep_checkout_hold: { Args: { p_key: string | null }; Returns: string[] }
      kyb_requirements_for: { Args: { p_country: string | null }; Returns: { version: string; items: { key: string; label: string; description: string | null; kind: string }[] } }
      list_abandoned_checkouts: { Args: { p_store_id: string | null }; Returns: { id: string; variant_id: string; quantity: number;
  customer_id: string | null; session_id: string | null; expires_at: string; created_at: string; updated_at: string;
  customer_name: string | null; customer_email: string | null; product_name: string }[] }
      list_agency_custom_fields: { Args: { p_agency_id: string | null }; Returns: {
  entity_type: string; field_name: string; field_label: string; field_type: string; is_required: boolean
  is_public: boolean; stores: number
}[] }
      list_agency_extensions: { Args: { p_agency_id: string | null }; Returns: {
  id: string; name: string; kind: string; tier: string; execution: 'remote' | 'hosted'; provides: string | null
  is_sync: boolean | null; fail_mode: string | null; install_by_default: boolean
  surface: { tab?: boolean; name?: string } | null; installs_enabled: number
}[] }
      list_agency_integrations: { Args: { p_agency_id: string | null }; Returns: {
  provider: string; config: Record<string, string>; configured_secrets: string[]; enabled: boolean
}[] }
      list_agency_invitations: { Args: { p_agency_id: string | null; p_kind?: string | null }; Returns: {
  id: string; email: string; kind: 'client' | 'member'; role: 'owner' | 'admin' | 'member' | null; status: string
  created_at: string; last_sent_at: string | null; sent_count: number; expires_at: string | null
  accepted_at: string | null
}[] }
      list_agency_members: { Args: { p_agency_id: string | null }; Returns: {
  id: string; user_id: string; name: string | null; email: string; role: 'owner' | 'admin' | 'member'
  status: string; created_at: string; capabilities: string[]
}[] }
      list_cart_lines: { Args: { p_store_id: string | null }; Returns: { id: string; session_id: string; customer_id: string | null;
  quantity: number; total_price: number; updated_at: string; customer_name: string | null;
  customer_email: string | null; product_name: string }[] }
      list_closed_stores_of_applicants: { Args: Record<PropertyKey, never>; Returns: {
  application_id: string; store_id: string; store_name: string; owner_email: string | null; is_closed: boolean
  reason: string | null; closed_at: string | null
}[] }
      list_marketplace_disputes: { Args: { p_status?: string | null }; Returns: {
  id: string; order_id: string | null; sourcing_escrow_id: string | null; reason: string; description: string | null
  status: 'open' | 'under_review' | 'awaiting_buyer' | 'awaiting_seller' | 'resolved' | 'rejected' | 'cancelled'
  resolution: 'refund' | 'store_credit' | 'penalty' | 'release_to_seller' | null; resolution_amount: number | null
  created_at: string; order_number: string | null; merchant_name: string | null; buyer_name: string | null
  total: number | null; currency: string | null
}[] }
      list_marketplace_payouts: { Args: { p_from: number | null; p_to: number | null; p_status?: string | null; p_search?: string | null }; Returns: {
  total: number; rows: (Database['public']['Tables']['marketplace_payouts']['Row'] & { merchant_name: string })[]
} }
      list_moderation_threads: { Args: { p_limit: number | null; p_status?: string | null; p_priority?: string | null; p_unread?: boolean | null; p_before_at?: string | null; p_before_id?: string | null }; Returns: {
  id: string; merchant_store_name: string; customer_name: string | null; subject: string | null; status: string
  priority: string | null; last_message_at: string; unread_count_store: number
}[] }
      list_operator_admins: { Args: Record<PropertyKey, never>; Returns: { user_id: string; role: string; capabilities: string[] }[] }
      list_operator_keys: { Args: Record<PropertyKey, never>; Returns: {
  id: string; name: string; environment: string; key_type: string; scopes: string[]; is_active: boolean
  created_at: string; last_used_at: string | null
}[] }
      list_pending_listing_reviews: { Args: Record<PropertyKey, never>; Returns: { id: string; merchant_store_id: string; store_name: string; submitted_at: string; item_count: number }[] }
      list_restorable_rows: { Args: { p_store_id: string | null; p_days?: number | null; p_table?: string | null }; Returns: ({ audit_id: string | null; entity_type: string | null; label: string | null; deleted_at: string | null })[] }
      list_returnable_sale_items: { Args: { p_store_id: string | null; p_sale_id: string | null }; Returns: {
  id: string; product_name: string; sku: string | null; image: string | null; quantity: number
  unit_price: number; returnable_quantity: number; is_product: boolean; unit_codes: string[]
}[] }
      list_seller_fields: { Args: Record<PropertyKey, never>; Returns: {
  entity_type: 'products' | 'product_variants' | 'customers' | 'customer_addresses' | 'online_orders'
    | 'online_order_items' | 'suppliers' | 'supplier_orders' | 'expenses' | 'returns' | 'b2b_buyer_accounts' | 'sales'
  field_type: 'text' | 'textarea' | 'number' | 'boolean' | 'select' | 'multiselect' | 'date' | 'json'
    | 'dimensions' | 'weight'
  field_name: string; field_label: string; is_required: boolean; is_public: boolean; sellers: number
}[] }
      list_sellers: { Args: { p_store_id: string | null }; Returns: { user_id: string; name: string; role: string | null }[] }
      list_system_errors: { Args: { p_resolved?: boolean | null; p_source?: string | null; p_limit?: number | null; p_offset?: number | null }; Returns: {
  id: string; source: string; error_code: string | null; message: string | null; occurrence_count: number
  first_seen_at: string; last_seen_at: string; resolved_at: string | null; store_id: string | null
  environment: string; sample_detail: Json | null }[] }
      list_unposted: { Args: { p_store_id: string | null }; Returns: { id: string; created_at: string; amount: number; kind: string; error: string }[] }
      list_user_invitations: { Args: { p_store_id: string | null }; Returns: { id: string; email: string; role: string; status: string; created_at: string
  accepted_at: string | null; expires_at: string | null }[] }
      list_website_product_states: { Args: { p_store_id: string | null; p_filters: Json | null }; Returns: { id: string; productId: string; websiteEnabled: boolean; featured: boolean }[] }
      list_website_products: { Args: { p_store_id: string | null; p_filters: Json | null; p_offset: number | null; p_limit: number | null }; Returns: { total: number; rows: (Omit<Database['public']['Views']['inventory_view']['Row'], 'cost_price'> & { description: string | null; total_quantity_sold: number })[] } }
      list_wishlist_entries: { Args: { p_store_id: string | null }; Returns: { id: string; customer_id: string; created_at: string;
  customer_name: string | null; customer_email: string | null; product_name: string;
  product_price: number | null }[] }
      list_zero_priced_online_products: { Args: { p_store_id: string | null }; Returns: { product_id: string; name: string; sku: string; effective_price: number; primary_media_url: string | null; partly_priced: boolean }[] }
      log_audit_event: { Args: { p_store_id: string | null; p_action: string | null; p_summary?: string | null; p_entity_type?: string | null; p_entity_id?: string | null; p_entity_label?: string | null; p_metadata?: Json | null; p_source?: string | null }; Returns: undefined }
      log_system_error: { Args: { p_source: string | null; p_message: string | null; p_error_code?: string | null; p_detail?: Json | null; p_store_id?: string | null; p_environment?: string | null }; Returns: undefined }
      mark_refund_sent: { Args: { p_store_id: string | null; p_refund_id: string | null; p_is_sent?: boolean | null; p_in_cash?: boolean | null; p_by_transfer?: boolean | null }; Returns: undefined }
      mark_thread_read: { Args: { p_thread_id: string | null; p_reader: string | null; p_again?: boolean | null }; Returns: undefined }
      marketing_figures: { Args: { p_store_id: string | null }; Returns: { active_campaigns: number; active_promotions: number; revenue: number; reach: number } }
      marketplace_dispute_resolve: { Args: { p_dispute_id: string | null; p_remedy: string | null; p_amount?: number | null }; Returns: undefined }
      marketplace_dispute_set_status: { Args: { p_dispute_id: string | null; p_status: string | null }; Returns: undefined }
      marketplace_operator_fulfill_transition: { Args: { p_order_id: string | null; p_action: string | null; p_tracking_number?: string | null; p_carrier?: string | null }; Returns: string }
      marketplace_operator_fulfillment_counts: { Args: Record<PropertyKey, never>; Returns: ({ order_status: string | null; orders: number | null })[] }
      marketplace_operator_fulfillment_queue: { Args: { p_status?: string | null }; Returns: {
  order_id: string; order_number: string; merchant_name: string; customer_name: string | null; total_amount: number
  currency: string; order_status: string; tracking_number: string | null; is_refunded: boolean
  is_partly_refunded: boolean; is_pickup: boolean; delivery_fee: number
}[] }
      marketplace_order_details: { Args: { p_order_id: string | null }; Returns: {
  order_number: string; merchant_name: string; created_at: string; customer_name: string | null
  customer_email: string | null; customer_phone: string | null; fulfillment_method: string | null
  shipping_address: Json; estimated_delivery: string | null; notes: string | null; total_amount: number; currency: string
  payment_status: string | null; payment_reference: string | null
  items: {
    id: string; product_name: string; variant_name: string | null; sku: string | null; quantity: number; total_price: number
  }[]
} | null }
      marketplace_payout_adjust: { Args: { p_id: string | null; p_merchant_store_id: string | null; p_net_payout: number | null; p_reason: string | null; p_currency?: string | null; p_seen?: number | null }; Returns: Database['public']['Tables']['marketplace_payouts']['Row'] }
      marketplace_payout_destination: { Args: { p_merchant_store_id: string | null }; Returns: {
  store_name: string; connected_account: string | null; is_suspended: boolean; suspended_for: string | null
  due: { [currency: string]: number }; unshipped: { orders: number; amount: number; currency: string; late: number }
  bank_accounts: {
    name: string; details: { [field: string]: unknown }; changed_by: string | null; changed_at: string | null
  }[]
} }
      marketplace_payout_mark_failed: { Args: { p_payout_id: string | null; p_reason: string | null; p_reference?: string | null }; Returns: undefined }
      marketplace_payout_mark_paid: { Args: { p_payout_id: string | null; p_reference: string | null; p_transferred?: number | null }; Returns: undefined }
      marketplace_payout_splits: { Args: { p_merchant_store_id: string | null; p_from: string | null; p_to: string | null }; Returns: {
  id: string; order_number: string | null; gross_amount: number; commission_amount: number; net_amount: number
  status: string; currency: string; created_at: string
}[] }
      marketplace_refund_mark_sent: { Args: { p_refund_id: string | null }; Returns: undefined }
      marketplace_refunds_to_send: { Args: Record<PropertyKey, never>; Returns: {
  id: string; store_name: string; order_number: string; amount: number; reference: string | null; created_at: string; waiting: number
}[] }
      merchant_enforcement_set: { Args: { p_store_id: string | null; p_action: string | null; p_reason: string | null; p_finding_id?: string | null; p_otp_code?: string | null }; Returns: Json }
      merchant_listing_status: { Args: { p_store_id: string | null }; Returns: {
  marketplace_status: string | null; listing_status: string
  has_address: boolean; has_place: boolean; has_delivery_prices: boolean; has_hours: boolean
  rejected_items: { product_id: string; name: string; reason: string | null; is_under_review: boolean }[]
} }
      merchant_open_business: { Args: { p_store_id: string | null }; Returns: { orders_to_ship: number; returns: number; wholesale_orders: number; booked_ads: number; owed: { currency: string; amount: number }[] } }
      mint_operator_key: { Args: { p_key_hash: string | null; p_environment: string | null; p_name?: string | null }; Returns: string }
      offer_store_credit: { Args: { p_return_id: string | null; p_store_id: string | null; p_amount?: number | null; p_actor?: string | null }; Returns: undefined }
      operator_audit_stats: { Args: { p_today: string | null; p_week: string | null }; Returns: ({ total_entries: number | null; today: number | null; last_7d: number | null; distinct_actors: number | null })[] }
      operator_customer_stats: { Args: { p_month: string | null; p_store_id?: string | null }; Returns: {
  total_customers: number; new_this_month: number; with_email: number; repeat_buyers: number
}[] }
      operator_external_order_count: { Args: { p_store_id?: string | null; p_store_type?: string | null; p_source?: string | null; p_agency_id?: string | null }; Returns: number }
      operator_list_customers: { Args: { p_match: Json | null; p_from: number | null; p_to: number | null; p_search?: string | null }; Returns: { total: number; rows: Database['public']['Views']['operator_customers']['Row'][] } }
      operator_list_merchants: { Args: { p_match: Json | null; p_from: number | null; p_to: number | null; p_search?: string | null; p_status?: string | null }; Returns: { total: number; rows: Database['public']['Views']['operator_merchants']['Row'][] } }
      operator_list_orders: { Args: { p_match: Json | null; p_from: number | null; p_to: number | null }; Returns: { total: number; rows: Database['public']['Views']['operator_orders']['Row'][] } }
      operator_list_products: { Args: { p_match: Json | null; p_from: number | null; p_to: number | null; p_search?: string | null; p_status?: string | null }; Returns: { total: number; rows: Database['public']['Views']['operator_products']['Row'][] } }
      operator_order_stats: { Args: { p_month: string | null; p_store_id?: string | null }; Returns: {
  total_orders: number; orders_this_month: number; paid_orders: number; pending_orders: number
  gmv_paid: { currency: string; amount: number }[]; held_for_store: number
}[] }
      operator_orders_by_day: { Args: { p_midnights: string[] | null }; Returns: { day: number; orders: number }[] }
      operator_overview: { Args: Record<PropertyKey, never>; Returns: {
  total_stores: number; active_stores: number; suspended_stores: number; total_orders: number
  total_customers: number; gross_sales: { currency: string; amount: number }[]
  pending_applications: number; pending_listings: number; pending_payouts: number
}[] }
      operator_paid_sales: { Args: { p_since: string | null; p_until: string | null }; Returns: { currency: string; amount: number }[] }
      operator_product_stats: { Args: { p_month: string | null; p_store_id?: string | null }; Returns: {
  total_products: number; out_of_stock: number; low_stock: number; added_this_month: number
}[] }
      operator_recent_orders: { Args: { p_limit: number | null }; Returns: {
  id: string; order_number: string; customer_name: string | null; total_amount: number
  payment_status: string | null; created_at: string; currency: string | null
}[] }
      operator_record_names: { Args: { p_ids: string[] | null }; Returns: ({ id: string | null; name: string | null })[] }
      operator_store_options: { Args: Record<PropertyKey, never>; Returns: { id: string; store_name: string; store_code: string; currency: string }[] }
      operator_store_stats: { Args: { p_month: string | null }; Returns: {
  total_stores: number; active_stores: number; suspended_stores: number; joined_this_month: number
}[] }
      operator_top_stores: { Args: { p_limit: number | null; p_scope: string | null }; Returns: {
  store_id: string; store_name: string; currency: string; gmv: number; orders: number
}[] }
      order_invoice_payment_methods: { Args: { p_store_id: string | null; p_ids: string[] | null }; Returns: undefined }
      own_merchant_application: { Args: Record<PropertyKey, never>; Returns: {
  business_name: string; status: 'pending' | 'approved' | 'rejected'; created_at: string; rejection_reason: string | null
  store_id: string | null
} | null }
      pay_invoice_as_sale: { Args: { p_store_id: string | null; p_collection_id: string | null; p_payload: Json | null }; Returns: { sale_id: string } }
      pick_payment: { Args: { p_store_id: string | null; p_payment_id: string | null; p_checkout_key?: string | null; p_puts_back?: boolean | null }; Returns: undefined }
      platform_get_throttle_config: { Args: Record<PropertyKey, never>; Returns: { mode: "off" | "log" | "enforce"; write_limit_per_min: number; read_limit_per_min: number } }
      platform_saturation_metrics: { Args: Record<PropertyKey, never>; Returns: {
  connections_held: number; max_connections: number; pct_held: number | null; connections_active: number
  idle_in_transaction: number; longest_txn_seconds: number; queue_depth: number | null } }
      platform_set_throttle_config: { Args: { p_mode?: string | null; p_write_limit?: number | null; p_read_limit?: number | null; p_otp_code?: string | null }; Returns: { mode: "off" | "log" | "enforce"; write_limit_per_min: number; read_limit_per_min: number } }
      platform_throttle_metrics: { Args: { p_hours?: number | null }; Returns: {
  store_id: string; store_name: string; verb_class: string; peak_per_min: number; limit_per_min: number
  pct_of_limit: number | null; exceeded_count: number }[] }
      post_campaign_budget_journal: { Args: { p_store_id: string | null; p_campaign_id: string | null; p_change: number | null; p_is_increase: boolean | null }; Returns: string }
      post_collection_journal: { Args: { p_store_id: string | null; p_collection_id: string | null }; Returns: string }
      post_expense_journal: { Args: { p_store_id: string | null; p_expense_id: string | null }; Returns: string }
      post_gift_card_issuance_journal: { Args: { p_store_id: string | null; p_gift_card_id: string | null }; Returns: string }
      post_unposted: { Args: { p_store_id: string | null; p_id?: string | null }; Returns: number }
      preview_kept_gifts: { Args: { p_store_id: string | null; p_sale_id: string | null; p_items: Json | null }; Returns: { name: string; amount: number }[] }
      preview_return: { Args: { p_return_id: string | null; p_store_id: string | null }; Returns: {
  amount: number; providers: string[]; cash_refund: number; gift_card_refund: number; gift_card_code: string | null
  is_posted: boolean; was_refunded: boolean; by_platform: boolean; refunded_before: number; is_online: boolean
} }
      process_exchange: { Args: { p_return_id: string | null; p_store_id: string | null; p_replacements: Json | null; p_actor?: string | null }; Returns: { sale_id: string; restocked_items: number; not_for_sale: string[] } }
      process_recurring_expenses: { Args: { p_store_id: string | null }; Returns: { processed: number; created: number; errors: string[] } }
      process_return: { Args: { p_return_id: string | null; p_store_id: string | null; p_process_type: string | null; p_actor?: string | null; p_amount?: number | null }; Returns: {
  restocked_items: number; not_for_sale: string[]; refund_amount: number; gift_card_refund: number; gift_card_code: string | null
  to_send: number; cash_refund: number; providers: string[]; is_posted: boolean; was_refunded: boolean
} }
      proposed_promotion_ids: { Args: { p_store_id: string | null }; Returns: string[] }
      provision_default_collections: { Args: { p_store_id: string | null }; Returns: undefined }
      provision_merchant_from_application: { Args: { p_application_id: string | null; p_store_code: string | null; p_fulfillment_mode?: string | null }; Returns: { store_id: string; marketplace_status: string; listing_status: string | null } }
      provision_seller_field: { Args: { p_field: Json | null }; Returns: number }
      provision_spec_templates: { Args: { p_store_id: string | null }; Returns: number }
      provision_store_categories: { Args: { p_store_id: string | null }; Returns: undefined }
      provision_store_defaults: { Args: { p_store_id: string | null; p_owner_id?: string | null; p_business_type?: string | null; p_country?: string | null }; Returns: undefined }
      publish_product_specifications: { Args: { p_store_id: string | null; p_variant_ids: string[] | null; p_template_id: string | null; p_specification_data: Json | null }; Returns: undefined }
      put_store_credit_on_gift_card: { Args: { p_store_id: string | null; p_credit_id: string | null }; Returns: string }
      recalculate_shopper_stats: { Args: { p_customer_id: string | null }; Returns: undefined }
      reconcile_marketplace_payouts: { Args: { p_period_start?: string | null; p_period_end?: string | null }; Returns: (Database['public']['Tables']['marketplace_payouts']['Row'])[] }
      record_collection_payment: { Args: { p_store_id: string | null; p_collection_id: string | null; p_payment: Json | null; p_paid?: number | null }; Returns: undefined }
      refund_order_in_part: { Args: { p_store_id: string | null; p_order_id: string | null; p_refund_id: string | null; p_amount: number | null; p_refunded?: number | null }; Returns: undefined }
      regenerate_store_hmac_secret: { Args: { p_store_id: string | null }; Returns: string }
      reject_merchant_application: { Args: { p_application_id: string | null; p_reason: string | null }; Returns: undefined }
      reject_return_item: { Args: { p_return_id: string | null; p_store_id: string | null; p_item_id: string | null; p_reason?: string | null; p_actor?: string | null }; Returns: undefined }
      release_checkout_holds: { Args: { p_store_id: string | null; p_checkout_key: string | null }; Returns: undefined }
      remove_from_wishlist: { Args: { p_product_id?: string | null }; Returns: undefined }
      reorder_agency_onboarding_steps: { Args: { p_agency_id: string | null; p_workflow_id: string | null; p_step_ids: string[] | null }; Returns: undefined }
      repair_store_provisioning: { Args: { p_store_id: string | null }; Returns: undefined }
      report_daily_trends: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null; p_channel: string | null }; Returns: { date: string; revenue: number; transactions: number; customers: number; avgOrderValue: number }[] }
      report_inventory_snapshot: { Args: { p_store_id: string | null }; Returns: {
  totalProducts: number; lowStockItems: number; outOfStockItems: number; totalValue: number
  topCategories: { name: string; productCount: number; totalValue: number }[]
} }
      report_marketing_totals: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null; p_channel: string | null }; Returns: {
  transactions: number
  promotions: {
    totalActive: number; totalRevenue: number; totalDiscount: number; transactionCount: number
    topPerformer: string
  }
  campaigns: {
    totalActive: number; totalRevenue: number; totalDiscount: number; transactionCount: number
    topPerformer: string
  }
  giftCards: { totalIssued: number; totalValue: number; totalRedeemed: number; usageInTransactions: number }
} }
      report_monthly_profit: { Args: { p_store_id: string | null; p_channel: string | null }; Returns: { first_day: string; revenue: number; cogs: number; profit: number; margin: number; units_sold: number }[] }
      report_payment_methods: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null; p_channel: string | null }; Returns: { method: string; count: number; revenue: number; percentage: number }[] }
      report_product_profit: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null; p_channel: string | null; p_limit: number | null; p_low_margin: number | null }; Returns: {
  totals: {
    total_revenue: number; total_cogs: number; total_profit: number; overall_profit_margin: number
    total_units_sold: number; products_analyzed: number
  }
} & Record<"best" | "lowMargin", {
  product_id: string; variant_id: string; product_name: string; variant_name: string; sku: string
  units_sold: number; total_revenue: number; total_cogs: number; total_profit: number; profit_margin: number
  average_selling_price: number; average_cost_price: number
}[]> }
      report_returns: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null }; Returns: {
  total_returns: number; total_refund_amount: number; average_return_value: number; total_returned_items: number
  return_rate_percentage: number; return_reasons: { reason: string; count: number; percentage: number }[]
  monthly_return_trends: { first_day: string; returns_count: number; refund_amount: number }[]
  top_returned_products: {
    product_name: string; variant_name: string; sku: string; return_count: number
    total_returned_quantity: number; total_refunded_amount: number
  }[]
} }
      report_sales_totals: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null; p_channel: string | null }; Returns: {
  revenue: number; units: number; previousRevenue: number
  pos: { revenue: number; transactions: number }; online: { revenue: number; transactions: number }
} }
      report_top_customers: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null; p_channel: string | null; p_limit: number | null }; Returns: {
  id: string; name: string; email: string; totalSpent: number; transactionCount: number
  averageOrderValue: number; lastPurchase: string; lifetimeValue: number
}[] }
      report_top_products: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null; p_channel: string | null; p_limit: number | null }; Returns: {
  id: string; name: string; sku: string; category: string; stockLevel: number
  totalRevenue: number; totalQuantity: number; averagePrice: number; margin: number
}[] }
      request_order_return: { Args: { p_order_id: string | null; p_request: Json | null }; Returns: undefined }
      resend_agency_invitation: { Args: { p_invite_id: string | null }; Returns: undefined }
      resolve_branding: { Args: { p_host: string | null }; Returns: {
  is_agency: boolean; agency_id?: string; brand_name?: string | null; logo_url?: string | null; favicon_url?: string | null
  hide_mv_credit?: boolean; key_prefix?: string | null; assistant_name?: string | null; assistant_enabled?: boolean
  appearance?: { palette?: Record<string, string>; density?: { radius?: number; font_scale?: number; spacing?: number; shadow?: string }
    nav?: { hidden?: string[]; order?: string[] }; copy?: { empty_state?: string } } } }
      resolve_commission: { Args: { p_merchant_store_id: string | null; p_category_id: string | null; p_amount: number | null }; Returns: { commission_rule_id: string | null; commission_amount: number; net_amount: number }[] }
      resolve_onboarding_template: { Args: { p_template_id?: string | null; p_category_id?: string | null }; Returns: (Database['public']['Tables']['merchant_onboarding_templates']['Row'])[] }
      resolve_order_status_preset: { Args: { p_order_id: string | null; p_to_status: string | null; p_from_status?: string | null }; Returns: (Database['public']['Tables']['order_status_note_presets']['Row'])[] }
      resolve_payment: { Args: { p_store_id: string | null; p_payment_id: string | null; p_outcome?: string | null; p_sale_id?: string | null }; Returns: undefined }
      resolve_store_logo: { Args: { p_store_id: string | null; p_placement?: string | null }; Returns: { url: string | null; usage_note: string | null } | null }
      resolve_storefront_builder: { Args: { p_store_id: string | null }; Returns: { url: string; label: string; logo_url: string | null; source: string }[] }
      resolve_system_error: { Args: { p_id: string | null; p_resolved?: boolean | null }; Returns: undefined }
      restore_row: { Args: { p_table: string | null; p_store_id: string | null; p_id: string | null }; Returns: { ok: boolean; reason?: string; taken?: string } }
      reveal_unseen_hmac_secret: { Args: { p_store_id: string | null }; Returns: string }
      review_merchant_listing: { Args: { p_review_id: string | null; p_item_decisions?: Json | null; p_reject_all?: boolean | null; p_decision_reason?: string | null }; Returns: { status: string; approved_count: number; rejected_count: number } }
      revoke_agency_invitation: { Args: { p_invite_id: string | null }; Returns: undefined }
      revoke_operator_key: { Args: { p_key_id: string | null }; Returns: undefined }
      sale_periods: { Args: { p_store_id: string | null }; Returns: Record<string, { price: number; from: number | null; until: number | null }> }
      sales_by_user: { Args: { p_store_id: string | null; p_filter: Json | null }; Returns: { user_id: string | null; name: string | null; role: string | null; transactions: number; total_sales: number }[] }
      save_collection: { Args: { p_store_id: string | null; p_collection_id: string | null; p_values: Json | null; p_items: Json | null }; Returns: string }
      save_onboarding_template: { Args: { p_template_id: string | null; p_template: Json | null; p_scopes: Json | null }; Returns: undefined }
      save_pricing_rule: { Args: { p_store_id: string | null; p_rule_id: string | null; p_changes: Json | null; p_conditions?: Json | null }; Returns: undefined }
      save_shopper_address: { Args: { p_address: Json | null; p_address_id?: string | null; p_new_id?: string | null }; Returns: Database['public']['Tables']['marketplace_customer_addresses']['Row'] }
      save_specification_template: { Args: { p_store_id: string | null; p_template_id: string | null; p_template: Json | null; p_fields?: Json | null }; Returns: undefined }
      save_store_details: { Args: { p_store_id: string | null; p_store_name: string | null; p_phone: string | null; p_website: string | null; p_full_address: string | null; p_city: string | null; p_timezone: string | null; p_currency?: string | null; p_currency_name?: string | null; p_currency_symbol?: string | null; p_market_rate?: number | null; p_country?: string | null }; Returns: undefined }
      search_expenses: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null; p_deleted: boolean | null; p_search: string | null; p_offset: number | null; p_limit: number | null }; Returns: { total: number; rows: (Database["public"]["Tables"]["expenses"]["Row"] & { category_name: string | null; approver_name: string | null })[] } }
      search_products: { Args: { p_store_id: string | null; p_search?: string | null; p_online_only?: boolean | null; p_first?: string[] | null; p_offset?: number | null; p_limit?: number | null; p_by_sku?: boolean | null }; Returns: { total: number; rows: { id: string; name: string; sku: string | null; image: string | null; price: number | null }[] } }
      seed_cms_categories_for_store: { Args: { p_store_id: string | null }; Returns: undefined }
      set_cart_quantity: { Args: { p_line_id: string | null; p_quantity: number | null }; Returns: undefined }
      set_categories_active_bulk: { Args: { p_store_id: string | null; p_active_ids: string[] | null }; Returns: number }
      set_category_active_cascade: { Args: { p_id: string | null; p_store_id: string | null; p_active: boolean | null }; Returns: number }
      set_collection_members: { Args: { p_store_id: string | null; p_collection_id: string | null; p_product_ids: string[] | null }; Returns: undefined }
      set_currency_regions: { Args: { p_store_id: string | null; p_currency_code: string | null; p_regions: Json | null }; Returns: undefined }
      set_default_onboarding_template: { Args: { p_template_id: string | null }; Returns: undefined }
      set_fallback_currency: { Args: { p_store_id: string | null; p_currency_code: string | null }; Returns: undefined }
      set_operating_hours: { Args: { p_store_id: string | null; p_slots: Json | null }; Returns: (Database['public']['Tables']['store_operating_hours']['Row'])[] }
      set_post_links: { Args: { p_store_id: string | null; p_post_id: string | null; p_products: Json | null; p_lookbook_ids: string[] | null }; Returns: undefined }
      set_return_item_condition: { Args: { p_return_id: string | null; p_store_id: string | null; p_item_id: string | null; p_condition: string | null }; Returns: undefined }
      set_returns_enabled: { Args: { p_store_id: string | null; p_enabled: boolean | null }; Returns: undefined }
      set_returns_window_days: { Args: { p_store_id: string | null; p_days?: number | null }; Returns: undefined }
      set_store_context: { Args: { p_store_id: string | null }; Returns: undefined }
      set_subcategory_active_cascade: { Args: { p_id: string | null; p_store_id: string | null; p_active: boolean | null }; Returns: number }
      set_super_admin_context: { Args: Record<PropertyKey, never>; Returns: undefined }
      set_website_products: { Args: { p_store_id: string | null; p_product_ids: string[] | null; p_online?: boolean | null; p_featured?: boolean | null }; Returns: string[] }
      settle_product_save: { Args: { p_store_id: string | null; p_save_key: string | null }; Returns: ({ product_id: string; variant_ids: string[]; refused_fields?: string[]; error?: undefined } | { error: { message: string; code: string; details: string } })[] | null }
      soft_delete_row: { Args: { p_table: string | null; p_store_id: string | null; p_id: string | null }; Returns: { ok: boolean; reason?: string } }
      sourcing_browse_listings: { Args: { p_category?: string | null; p_limit?: number | null }; Returns: {
  id: string; title: string; description: string | null; supplier_display_name: string; supplier_country: string | null
  supplier_tier: string | null; currency: string; unit_price: number; moq: number; lead_time_days: number | null
}[] }
      sourcing_review_supplier: { Args: { p_supplier_id: string | null; p_decision: string | null; p_notes?: string | null }; Returns: Database['public']['Tables']['sourcing_suppliers']['Row'] }
      status_daily_uptime: { Args: { p_days?: number | null }; Returns: { day: string; total: number; ok_count: number; worst: "ok" | "degraded" | "down" }[] }
      stop_payment_wait: { Args: { p_store_id: string | null; p_checkout_key: string | null; p_leaves?: boolean | null }; Returns: undefined }
      store_available_agency_apps: { Args: { p_store_id: string | null }; Returns: { id: string; name: string; provides: string | null; installed: boolean; enabled: boolean; is_idle: boolean; config: Record<string, Json> | null; surface: { tab?: boolean; name?: string } | null; manifest: { config_schema?: { properties?: Record<string, { type?: string; title?: string; description?: string }> }; secrets?: { alias?: string; label?: string }[] } | null }[] }
      store_closure_reason: { Args: { p_store_id: string | null }; Returns: string | null }
      store_defaults: { Args: Record<PropertyKey, never>; Returns: {
  roles: { name: string; label: string; hierarchy_level: number; can_manage_subordinates: boolean; description: string; permissions: string[] }[]
  account_types: { id: string; name: string; category: string; normal_balance: string; description: string }[]
  accounts: { account_code: string; account_name: string; account_type_id: string; is_system_account: boolean; description: string }[]
} }
      store_hidden_providers: { Args: { p_store_id: string | null }; Returns: string[] }
      store_marketing_delivery_status: { Args: { p_store_id: string | null }; Returns: { can_deliver: boolean } }
      store_profit_summary: { Args: { p_store_id: string | null; p_from?: string | null; p_to?: string | null }; Returns: {
  period_start: string; period_end: string; currency: string; revenue: number; gross_revenue: number
  discounts: number; refunds: number; cogs: number; stock_adjustments: number; gross_profit: number; gross_margin_pct: number
  operating_expenses: number; marketing_spend: number; commission: number; carrier_cost: number
  processor_fees: number; net_profit: number; net_margin_pct: number; cost_confidence: number
  failed_postings: number; waiting_postings: number
} | null }
      store_starter_subcategories: { Args: { p_store_id: string | null }; Returns: {
  category: string; template_name: string
  subcategories: { name: string; description: string | null; parent_name: string | null }[]
}[] }
      storefront_collections: { Args: { p_store_id: string | null }; Returns: { id: string; name: string; image: string | null; image_mobile: string | null;
  products: Database['public']['Views']['marketplace_products_view']['Row'][] }[] }
      storefront_directory: { Args: Record<PropertyKey, never>; Returns: { cities: string[]; business_types: string[]; active_stores: number;
  total_stores: number; total_orders: number } }
      storefront_facet: { Args: { p_facet: string | null; p_filters?: Json | null }; Returns: { name: string; product_count: number; image: string | null }[] }
      storefront_listings: { Args: { p_product_ids?: string[] | null; p_variant_ids?: string[] | null; p_slug?: string | null }; Returns: Database['public']['Views']['marketplace_products_view']['Row'][] }
      storefront_products: { Args: { p_filters?: Json | null }; Returns: { total: number; is_partial: boolean; products: Database['public']['Views']['marketplace_products_view']['Row'][] } }
      storefront_reviews: { Args: { p_product_id: string | null }; Returns: { total: number; average_rating: number | null; newest: { id: string;
  rating: number; title: string | null; body: string | null; reviewer: string | null; created_at: string }[] } }
      storefront_specifications: { Args: { p_variant_id: string | null }; Returns: { sheet_values: { id: string; field_name: string; value: string }[];
  custom_fields: { id: string; field_label: string; unit_type: string | null; value: Json; field_type: 'text'
    | 'textarea' | 'number' | 'boolean' | 'select' | 'multiselect' | 'date' | 'json' | 'dimensions' | 'weight' }[] }
  | null }
      storefront_stats: { Args: Record<PropertyKey, never>; Returns: { totalProducts: number; totalStores: number; totalCategories: number;
  featuredProducts: number; inStockProducts: number } }
      storefront_stores: { Args: { p_filters?: Json | null }; Returns: { total: number; stores: { id: string; store_name: string;
  store_code: string; description: string | null; logo_url: string | null; business_type: string | null;
  city: string | null; country: string | null; full_address: string | null; phone: string | null;
  email: string | null; website: string | null; business_hours: Json; latitude: number | null;
  longitude: number | null; distance_meters: number | null; timezone: string | null;
  min_delivery_amount: number | null; min_pickup_amount: number | null; accept_orders_when_closed: boolean | null;
  verified: boolean; product_count: number; total_orders: number; cover_url: string | null;
  status: { is_open: boolean; can_accept_orders: boolean; next_open_time: string | null; message: string } }[] } }
      submit_agency_application: { Args: { p_applicant_name: string | null; p_applicant_email: string | null; p_business_name: string | null; p_country?: string | null; p_phone?: string | null; p_desired_slug?: string | null; p_business_details?: Json | null; p_terms_version?: string | null }; Returns: string }
      submit_contact_message: { Args: { p_name: string | null; p_email: string | null; p_subject: string | null; p_message: string | null; p_inquiry_type?: string | null; p_phone?: string | null; p_company?: string | null; p_source_url?: string | null }; Returns: undefined }
      submit_merchant_listing: { Args: { p_store_id: string | null }; Returns: { review_id: string; item_count: number; auto_approved: boolean } }
      submit_order_review: { Args: { p_order_id: string | null; p_rating: number | null; p_body?: string | null }; Returns: undefined }
      sum_category_spending: { Args: { p_store_id: string | null; p_day: string | null }; Returns: ({ category_id: string | null; spent: number | null })[] }
      sum_expenses: { Args: { p_store_id: string | null; p_from: string | null; p_to: string | null; p_deleted: boolean | null }; Returns: { total: number; pending: number; trend: { date: string; amount: number }[]; distribution: { category: string; amount: number }[] } }
      sum_sales_offers: { Args: { p_store_id: string | null; p_filter: Json | null }; Returns: { transactions: number; promotions: number; campaigns: number; gift_cards: number; automation: number } }
      sum_sold_items: { Args: { p_store_id: string | null; p_from?: string | null; p_until?: string | null }; Returns: { variant_id: string | null; name: string | null; sku: string | null; category_name: string | null; quantity: number; revenue: number; lines: number }[] }
      super_admin_capabilities: { Args: { p_user_id?: string | null }; Returns: string[] }
      super_admin_role_clear: { Args: { p_user_id: string | null }; Returns: undefined }
      super_admin_role_set: { Args: { p_user_id: string | null; p_role: string | null; p_capabilities?: string[] | null }; Returns: undefined }
      sync_customer_statistics: { Args: { p_store_id: string | null }; Returns: { customer_id: string; purchases: number; spent: number; last_purchase: string | null }[] }
      system_error_summary: { Args: Record<PropertyKey, never>; Returns: { unique_unresolved: number; total_occurrences: number; top_source: string | null } }
      take_from_shopper_cart: { Args: { p_bought: Json | null }; Returns: undefined }
      update_deployment_branding: { Args: { p_changes: Json | null }; Returns: undefined }
      update_gift_card: { Args: { p_store_id: string | null; p_gift_card_id: string | null; p_changes: Json | null; p_balance_mode?: string | null }; Returns: Database['public']['Tables']['gift_cards']['Row'] }
      update_online_order: { Args: { p_store_id: string | null; p_order_id: string | null; p_changes: Json | null; p_seen?: Json | null }; Returns: (Database['public']['Tables']['online_orders']['Row'])[] }
      update_product_with_variants: { Args: { p_store_id: string | null; p_product: Json | null; p_variants: Json | null; p_save_key?: string | null }; Returns: { product_id: string; variant_ids: string[] } }
      upsert_agency_onboarding_step: { Args: { p_agency_id: string | null; p_workflow_id: string | null; p_subject: string | null; p_body: string | null; p_step_id?: string | null; p_position?: number | null; p_delay_seconds?: number | null; p_enabled?: boolean | null; p_send_if?: string | null; p_new_id?: string | null }; Returns: string }
      upsert_agency_onboarding_workflow: { Args: { p_agency_id: string | null; p_trigger_key: string | null; p_name: string | null; p_workflow_id?: string | null; p_enabled?: boolean | null }; Returns: string }
      upsert_product_specification: { Args: { p_store_id: string | null; p_variant_id: string | null; p_template_id: string | null; p_specification_data: Json | null; p_status?: string | null }; Returns: ({ o_id: string | null })[] }
      upsert_store_settings: { Args: { p_table: string | null; p_store_id: string | null; p_settings: Json | null }; Returns: Json }
      validate_order_threshold: { Args: { store_id_param: string | null; order_total_param: number | null; order_type_param: string | null }; Returns: { valid: boolean; minimum_required: number; shortfall: number; message: string; can_proceed_with_fee: boolean; small_order_fee: number } }
      validate_supplier_invite: { Args: { p_token: string | null }; Returns: ({ valid: boolean | null; reason: string | null; applicant_email: string | null; business_name: string | null; vendor_type: string | null; has_account: boolean | null })[] }
      withdraw_seller_field: { Args: { p_entity_type: string | null; p_field_name: string | null }; Returns: undefined }
      workflow_limit_for_store: { Args: { p_store_id: string | null }; Returns: number }
      workflow_settings_save: { Args: { p_store_id: string | null; p_max_workflows: number | null; p_run_retention_days: number | null; p_breaker_threshold: number | null }; Returns: { max_workflows: number; is_override: boolean; run_retention_days: number; breaker_threshold: number } }
      workflow_update_by_merchant: { Args: { p_store_id: string | null; p_workflow_id: string | null; p_name: string | null; p_interval_hours: number | null }; Returns: { changed: boolean; cadence?: string } }
      write_agency_integration_secret: { Args: { p_agency_id: string | null; p_provider: string | null; p_alias: string | null; p_secret: string | null; p_otp_code?: string | null }; Returns: string }
      write_off_collection: { Args: { p_store_id: string | null; p_collection_id: string | null }; Returns: undefined }
      write_product_rows: { Args: { p_store_id: string | null; p_rows: Json | null; p_save_key?: string | null; p_is_import?: boolean | null }; Returns: ({ product_id: string; variant_ids: string[]; refused_fields: string[]; error?: undefined } | { error: { message: string; code: string; details: string } })[] }
      write_store_hmac_secret: { Args: { p_secret: string | null; p_name: string | null }; Returns: string }
    }
    Enums: Record<never, never>
    CompositeTypes: Record<never, never>
  }
}

/** What each action takes: one of the permissions, and its page's own where it names one. */
export const ACTIONS = {
  add_customers: {"permissions":["manage_customers","create_sales"],"page":null},
  answer_customers: {"permissions":["manage_ecommerce","manage_sales","manage_customers"],"page":"view_ecommerce"},
  change_bank_details: {"permissions":["manage_settings"],"page":null},
  change_campaigns: {"permissions":["manage_campaigns"],"page":null},
  change_content: {"permissions":["manage_cms"],"page":null},
  change_currencies: {"permissions":["manage_settings","manage_pricing_rules"],"page":null},
  change_customers: {"permissions":["manage_customers"],"page":null},
  change_expenses: {"permissions":["manage_expenses"],"page":"view_expenses"},
  change_pricing_rules: {"permissions":["manage_pricing_rules"],"page":null},
  change_product_collections: {"permissions":["manage_ecommerce","manage_sales","manage_collections"],"page":"view_ecommerce"},
  change_products: {"permissions":["manage_inventory"],"page":null},
  change_receivables: {"permissions":["view_accounting","manage_expenses"],"page":"view_collections"},
  change_return_window: {"permissions":["manage_returns","manage_settings"],"page":null},
  change_search_rules: {"permissions":["manage_discovery"],"page":null},
  handle_orders: {"permissions":["manage_ecommerce","manage_sales"],"page":"view_ecommerce"},
  issue_gift_cards: {"permissions":["manage_gift_cards"],"page":null},
  publish_products: {"permissions":["manage_inventory","manage_ecommerce"],"page":null},
  run_online_store: {"permissions":["manage_ecommerce","manage_sales"],"page":"view_ecommerce"},
  see_agency_apps: {"permissions":["view_integrations","manage_integrations","manage_settings"],"page":null},
  see_balances: {"permissions":["view_accounting"],"page":null},
  see_costs: {"permissions":["manage_inventory","view_reports","view_accounting"],"page":null},
  see_customers: {"permissions":["view_customers","manage_customers","create_sales","view_sales","view_returns","view_ecommerce","view_collections","view_gift_cards","view_campaigns","view_reports","view_dashboard","view_accounting","view_b2b","manage_discovery"],"page":null},
  send_refunds: {"permissions":["view_returns","manage_ecommerce","manage_sales"],"page":null},
  settle_payments: {"permissions":["manage_sales"],"page":"view_sales"},
  submit_listing: {"permissions":["manage_settings","manage_inventory","manage_ecommerce"],"page":null},
} as const
