/*
 * Composes the payment text of an invoice from the details of a method. buildPaymentInstructions
 * picks the composer by template id, runs it and trims the result. Missing details show as a blank
 * to fill in, as a default wording or as an empty line, depending on the field.
 */
import type { MethodDetails } from './payment-method-templates'

/**
 * Uses || rather than ??, so that a field that was emptied gets the blank as well.
 */
const filled = (value: string | undefined) => value || '_____'
/**
 * The template keeps the line even if this is empty: without branch and SWIFT code, two empty
 * lines stand between account name and amount.
 */
const optionalLine = (label: string, value: string | undefined) => (value ? `${label}: ${value}` : '')

/**
 * The keys are template ids. Line breaks and indentation inside the texts are printed as they
 * stand, so the lines begin at the margin.
 */
const COMPOSERS: Record<string, (values: MethodDetails) => string> = {
  bank_transfer: (values) => `Transfer funds to the bank account below:

Bank Name: ${filled(values.bank_name)}
Account Number: ${filled(values.account_number)}
Account Name: ${filled(values.account_name)}
${optionalLine('Branch', values.branch)}
${optionalLine('Swift Code', values.swift_code)}
Amount: {AMOUNT}

Important:
1. Use the invoice reference number as your payment reference
2. Keep the transaction receipt for your records
3. Payment may take 1-2 business days to reflect
4. Contact us after payment with transaction details`,

  // The QR sentence brings its own line break: with it one empty line precedes "We accept",
  // without it two.
  card: (values) => `Pay securely by credit or debit card:

Payment URL:
${filled(values.payment_url)}

${values.show_qr ? 'Scan the QR code below to pay quickly.\n' : ''}
We accept Visa, Mastercard, and American Express.

Steps:
1. Click the payment link or scan the QR code
2. Enter the amount due: {AMOUNT}
3. Enter your card details on the secure checkout page
4. Complete payment
5. You will receive instant confirmation`,

  payment_link: (values) => `Pay securely online:

Payment URL:
${filled(values.payment_url)}

${values.show_qr ? 'Scan the QR code below to get started quickly.\n' : ''}
Accepted Payment Methods:
- Credit/Debit Cards (Visa, Mastercard, Amex)
- Digital wallets (Apple Pay, Google Pay, PayPal)
- Bank transfer

Steps:
1. Click the payment link or scan the QR code
2. Enter the amount due: {AMOUNT}
3. Choose your preferred payment method
4. Complete payment securely
5. You will receive instant confirmation`,

  // Missing hours print as the default office hours, not as a blank, so a store with other hours
  // has to fill them in.
  cash: (values) => `Pay in cash at our physical location:

Address: ${filled(values.address)}
Operating Hours: ${values.hours || 'Monday - Friday, 8:00 AM - 5:00 PM'}
Contact: ${filled(values.contact)}
Amount: {AMOUNT}

Instructions:
1. Visit our office during business hours
2. Bring this invoice with you
3. Ask for the accounts/payments desk
4. Present invoice reference for payment
5. Collect official receipt after payment

Note: We accept exact cash or can provide change`,

  // {AMOUNT} occurs twice here, so whoever fills it in must replace both.
  check: (values) => `Pay by check/cheque:

Payable To: ${filled(values.payable_to)}
${optionalLine('Preferred Bank', values.bank_name)}
Amount: {AMOUNT}

Delivery Address:
${filled(values.address)}

Instructions:
1. Write check payable to the name above
2. Write amount: {AMOUNT}
3. Write invoice reference in memo line
4. Date and sign the check
5. Mail or hand-deliver to our address
6. Payment clears in 3-5 business days

Note: Post-dated checks accepted with prior arrangement`,

  // A missing currency is a blank in the list of details but the word "crypto" within the steps,
  // which keeps those sentences readable.
  crypto: (values) => `Pay with cryptocurrency:

Cryptocurrency: ${filled(values.crypto_type)}
Wallet Address: ${filled(values.wallet_address)}
${optionalLine('Network', values.network)}
Amount: {AMOUNT} (check current exchange rate)

Instructions:
1. Check current exchange rate for ${values.crypto_type || 'crypto'}
2. Calculate equivalent amount in ${values.crypto_type || 'crypto'}
3. Send exact crypto amount to wallet address above
4. Ensure you use the correct network
5. Email transaction hash/ID to us
6. Include invoice reference in email
7. Payment confirms after network confirmations

Important: Cryptocurrency payments are non-reversible
Double-check wallet address before sending`,

  custom: (values) => values.custom_instructions || 'Custom payment instructions...',
}

/** The text that invoices print for a method; they replace "{AMOUNT}" with the amount due. */
export function buildPaymentInstructions(templateId: string, values: MethodDetails): string {
  // For an id such as "barter" the optional call skips trim as well, and ?? supplies the empty
  // text.
  return COMPOSERS[templateId]?.(values).trim() ?? ''
}
