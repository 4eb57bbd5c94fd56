/*
 * Describes the payment methods that a store can offer and the details that belong to them. The
 * types grow out of the keys of TEXT_FIELDS, and a template can list just these keys and show_qr.
 * A new text detail therefore starts in TEXT_FIELDS, and the compiler rejects a misspelt name in a
 * template.
 */
import type { InvoicePaymentMethod } from '@/services/receivables/invoice-payment-methods'

/**
 * "(Optional)" is merely part of a label; nothing in this table makes a field required.
 */
export const TEXT_FIELDS = {
  bank_name: { label: 'Bank Name', placeholder: 'e.g., Chase, Barclays, Deutsche Bank' },
  account_number: { label: 'Account Number', placeholder: 'e.g., 1234567890' },
  account_name: { label: 'Account Name', placeholder: 'Your Business Name' },
  branch: { label: 'Branch / Routing (Optional)' },
  swift_code: { label: 'SWIFT / IBAN (Optional)' },
  payment_url: { label: 'Payment URL', placeholder: 'https://pay.example.com/your-link' },
  address: { label: 'Physical Address', placeholder: '123 Main Street, City, Country' },
  hours: { label: 'Operating Hours', placeholder: 'Monday - Friday, 9AM - 5PM' },
  contact: { label: 'Contact Number', placeholder: '+1 555 123 4567' },
  payable_to: { label: 'Payable To', placeholder: 'Your Business Name' },
  crypto_type: { label: 'Cryptocurrency Type', placeholder: 'e.g., Bitcoin, USDT' },
  wallet_address: { label: 'Wallet Address', placeholder: 'e.g., bc1q…' },
  network: { label: 'Network (Optional)', placeholder: 'e.g., TRC20, ERC20' },
  custom_instructions: {
    label: 'Payment Instructions',
    placeholder: 'Enter your custom payment instructions...',
  },
}

export type TextFieldName = keyof typeof TEXT_FIELDS
/**
 * Partial, because a method fills in its own fields and leaves the others out. show_qr is a
 * boolean and so has no entry among the text fields.
 */
export type MethodDetails = Partial<Record<TextFieldName, string>> & { show_qr?: boolean }

export interface PaymentMethodTemplate {
  /**
   * Has the type of the method_type column, in which it is stored.
   */
  id: InvoicePaymentMethod['method_type']
  name: string
  /** The name of an icon, stored with the method. */
  icon: string
  color: string
  fields: (keyof MethodDetails)[]
}

/**
 * The ids must equal the keys of the composers in payment-instructions, since an id without a
 * composer yields an empty text. Templates may share fields, as check and bank_transfer do with
 * bank_name.
 */
export const PAYMENT_METHOD_TEMPLATES: PaymentMethodTemplate[] = [
  {
    id: 'payment_link',
    name: 'Online Payment Link',
    icon: 'Link',
    color: '#635bff',
    fields: ['payment_url', 'show_qr'],
  },
  {
    id: 'card',
    name: 'Card Payment',
    icon: 'CreditCard',
    color: '#2563eb',
    fields: ['payment_url', 'show_qr'],
  },
  {
    id: 'bank_transfer',
    name: 'Bank Transfer',
    icon: 'Landmark',
    color: '#0f766e',
    fields: ['bank_name', 'account_number', 'account_name', 'branch', 'swift_code'],
  },
  {
    id: 'cash',
    name: 'Cash Payment',
    icon: 'Banknote',
    color: '#16a34a',
    fields: ['address', 'hours', 'contact'],
  },
  {
    id: 'check',
    name: 'Check/Cheque',
    icon: 'FileText',
    color: '#6366f1',
    fields: ['payable_to', 'bank_name', 'address'],
  },
  {
    id: 'crypto',
    name: 'Cryptocurrency',
    icon: 'Coins',
    color: '#f59e0b',
    fields: ['crypto_type', 'wallet_address', 'network'],
  },
  {
    id: 'custom',
    name: 'Custom Payment Method',
    icon: 'PenLine',
    color: '#ea580c',
    fields: ['custom_instructions'],
  },
]

/**
 * Gives undefined for an unknown id, which callers have to handle.
 */
export const templateOf = (id: string) => PAYMENT_METHOD_TEMPLATES.find((template) => template.id === id)
