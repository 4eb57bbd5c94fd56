import type { Database } from '@/foundation/backend/database'

type Schema = Database['public']

/** A table or view row, as the backend returns it. */
export type Row<Name extends keyof Schema['Tables'] | keyof Schema['Views']> = (Schema['Tables'] &
  Schema['Views'])[Name]['Row']
/** Tables in which another key, or a look before the write, keeps a record from being stored twice. */
type KeyedTable =
  | 'avalara_tax_code_map'
  | 'b2b_buyer_accounts'
  | 'b2b_buyer_users'
  | 'b2b_catalog_assignments'
  | 'b2b_price_list_items'
  | 'b2b_settings'
  | 'barcode_inventory'
  | 'chart_of_accounts'
  | 'merchant_ingestion_sources'
  | 'payment_settings'
  | 'pending_c2b_payments'
  | 'recurring_expense_instances'
  | 'roles'
  | 'sales_channels'
  | 'store_currencies'
  | 'store_logo_variants'
  | 'store_settings'
  | 'stores'
  | 'subcategories'
  | 'tax_settings'
  | 'user_stores'
  | 'users'

/** Tables whose rows no form creates. */
type UntypedTable =
  | 'ecommerce_inquiries'
  | 'ecommerce_message_feedback'
  | 'ecommerce_message_threads'
  | 'ecommerce_notifications'
  | 'online_order_items'
  | 'online_orders'
  | 'printed_receipts_log'
  | 'product_media'
  | 'store_operating_hours'
  | 'super_admin_audit'

/**
 * A row to insert. It needs the id that its form made when it opened, so that saving again after a lost response
 * creates no second record; the tables above are the exceptions.
 */
export type NewRow<Table extends keyof Schema['Tables']> = Schema['Tables'][Table]['Insert'] &
  (Table extends KeyedTable | UntypedTable ? unknown : RowId<Schema['Tables'][Table]['Row']>)
type RowId<Stored> = Stored extends { id: infer Id } ? { id: Id } : unknown

/** The database with these rows for its inserts. */
export type ClientDatabase = {
  public: Omit<Schema, 'Tables'> & {
    Tables: {
      [Name in keyof Schema['Tables']]: Omit<Schema['Tables'][Name], 'Insert'> & { Insert: NewRow<Name> }
    }
  }
}
export type RowChanges<Table extends keyof Schema['Tables']> = Schema['Tables'][Table]['Update']

export type Store = Row<'stores'>
export type Role = Row<'roles'>
