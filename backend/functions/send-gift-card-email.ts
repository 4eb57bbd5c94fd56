/*
 * Mails a gift card with its picture and PDF, both made by the caller and sent along as data URLs.
 * The store and the right to issue cards are settled before the body is parsed, and `sendGiftCard`
 * does the rest.
 */
import * as z from 'zod'
import { ACTIONS } from '../../src/foundation/backend/database.ts'
import { GIFT_CARD_EMAIL_TYPES } from '../../src/services/marketing/gift-card-message.ts'
import { type EdgeFunction, parseBody, storeForAction } from '../server/edge-function.ts'
import { sendGiftCard } from '../server/marketing/send-gift-card.ts'

/**
 * Counts base64 characters, of which four carry three bytes, so a file can have about 7.5 million
 * bytes.
 */
const MAX_FILE_CHARACTERS = 10_000_000

/** Parses a data URL into its base64 text; `signature` is how files of that type begin in base64. */
const dataUrl = (type: string, signature: string) =>
  z
    .string()
    .max(MAX_FILE_CHARACTERS)
    .startsWith(`data:${type};base64,${signature}`)
    .transform((url) => url.slice(url.indexOf(',') + 1))
    .refine((base64) => !/[^A-Za-z0-9+/=]/.test(base64))

/**
 * Parsed files hold bare base64: `data:application/pdf;base64,JVBERi0=` comes out as `JVBERi0=`.
 */
const bodySchema = z.object({
  giftCardId: z.guid(),
  recipientEmail: z.string().trim().min(1, 'Customer email is required'),
  recipientName: z.string().trim().max(200).default(''),
  emailType: z.enum(GIFT_CARD_EMAIL_TYPES),
  giftCardImagePNG: dataUrl('image/png', 'iVBORw0KGg'),
  giftCardImagePDF: dataUrl('application/pdf', 'JVBERi'),
})

const sendGiftCardEmail: EdgeFunction = async (call) => {
  const storeId = await storeForAction(call, call.body.storeId, ACTIONS.issue_gift_cards)
  await sendGiftCard(call.backend, storeId, parseBody(call, bodySchema))
  return { success: true }
}

export const takesFiles = true
export default sendGiftCardEmail
