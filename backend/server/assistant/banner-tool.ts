/*
 * Has two pictures made for a drafted promotion and stores their addresses on it. The draft is
 * looked up before the pictures are made and checked again on saving, both times with the caller's
 * own rights.
 */
import * as z from 'zod'
import { makeBanner } from '../ai-media/make-banner.ts'
import { HttpError } from '../edge-function.ts'
import { defineTool, queryAsCaller } from './tool.ts'

/**
 * The order matters: the addresses are passed on in it, so desktop fills image and mobile fills
 * image_mobile.
 */
const SLOT_RATIOS = { desktop: '21:9', mobile: '4:5' }

/** Drafts only: no picture reaches shoppers before somebody has approved its promotion. */
const DRAFT = `store_id = $1 and id = $2 and status = 'draft' and deleted_at is null`

export const bannerTool = defineTool({
  name: 'make_banner',
  description:
    'Designs the desktop and mobile banner of a drafted promotion and saves them to it. A live promotion gets its banner in its own form.',
  permissions: ['view_campaigns'],
  writes: true,
  input: z.object({
    promotion_id: z.guid(),
    prompt: z.string().min(1).max(2000).describe('What the picture shows'),
  }),
  async run({ promotion_id, prompt }, inquiry) {
    const noDraft = new HttpError('not_found', 'There is no drafted promotion with this id.')
    const [draft] = await queryAsCaller(inquiry, `select from promotions where ${DRAFT}`, promotion_id)
    if (!draft) throw noDraft
    // Both are made at once, and if either fails, neither is saved.
    const banners = await Promise.all(
      Object.entries(SLOT_RATIOS).map(async ([slot, ratio]) => ({
        slot,
        url: await makeBanner(inquiry.backend, inquiry.storeId, { prompt, ratio }),
      })),
    )
    // The promotion may have been approved or deleted while the pictures were made. The repeated
    // condition then matches no row, and the call fails as if there had been no draft.
    const [savedBanner] = await queryAsCaller(
      inquiry,
      `update promotions set image = $3, image_mobile = $4 where ${DRAFT} returning id`,
      promotion_id,
      ...banners.map(({ url }) => url),
    )
    if (!savedBanner) throw noDraft
    const action = { type: 'make_banner', id: promotion_id, summary: 'Banners are saved to the promotion.' }
    inquiry.actions.push({ ...action, banners })
    return action
  },
})
