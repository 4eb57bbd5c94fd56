/*
 * Takes a generation job one step further per call, with all memory of earlier steps in the job
 * itself. For pictures, the number of stored results tells where to go on; for a video,
 * usage_metadata tells the scene and whether an operation is under way. A returned progress
 * without a status means that another step is needed, while ready or failed ends the job.
 */
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { httpErrorOf } from '../http-error-of.ts'
import { logFailure } from '../log.ts'
import { downloadVideo, finishedScene, type Generator, makePicture, startScene } from './gemini.ts'
import { fetchPhoto, keepPreview } from './media-files.ts'
import type { BannerSlot, MediaJob, Progress, StoredAsset } from './media-job.ts'
import { type MediaRequest, type Subject, subjectsOf } from './media-request.ts'

/** Enough for the largest job to end within the five minutes that its dialog waits. */
const PICTURES_AT_ONCE = 10
/**
 * Makes two pictures for each requested size, whatever `count` says.
 */
const CHOICES_A_BANNER = 2
const FIRST_SCENE_SECONDS = 8

/**
 * An expected refusal keeps its own message. Anything else is logged and shown only as a general
 * sentence.
 */
export function failureText(failure: unknown): string {
  const refusal = httpErrorOf(failure)
  if (!refusal) logFailure('media job', failure)
  return refusal?.message ?? 'Could not generate media.'
}

/**
 * Missing addresses are skipped, but one photo that can't be read rejects the whole list.
 */
const fetchPhotos = (backend: Backend, urls: (string | null | undefined)[]) =>
  Promise.all(urls.flatMap((url) => (url ? fetchPhoto(backend, url) : [])))

/**
 * The plan is worked out anew at each step and must come out the same, since a result belongs to
 * the plan at its position. A product listed twice is made once: [A, B, A] gives A and B. A banner
 * for both sizes gives desktop, desktop, mobile, mobile.
 */
function plannedPictures({
  target,
  banner,
  count,
}: MediaRequest): Pick<StoredAsset, 'product_id' | 'slot'>[] {
  if (target.bulk_product_ids)
    return [...new Set(target.bulk_product_ids)].map((product_id) => ({ product_id }))
  if (!banner) return Array.from({ length: count }, () => ({}))
  const slots: BannerSlot[] = ['desktop', 'mobile']
  return slots
    .filter((slot) => banner[slot])
    .flatMap((slot) => Array.from({ length: CHOICES_A_BANNER }, () => ({ slot })))
}

const describe = ({ name, brand, description }: Subject) =>
  `The subject: ${[name, brand && `by ${brand}`, description].filter(Boolean).join('. ')}`

function picturePrompt(request: MediaRequest, subject: Subject, hasSource: boolean): string {
  const { prompt, banner, mode, style, edit_preset, reference_image_urls } = request
  // A preset such as soft_light becomes "soft light". It only matters where there is neither a
  // prompt nor a banner.
  const preset = (mode === 'edit' ? edit_preset : style)?.replaceAll('_', ' ')
  const lines = banner
    ? [
        hasSource
          ? 'Rework the first picture into a banner of the requested shape, keeping its subject.'
          : 'Design a banner for an online shop.',
        prompt,
      ]
    : [
        prompt ??
          `${mode === 'edit' ? 'Clean up this product photo' : 'A product photo'}: ${preset ?? 'studio'}.`,
        mode === 'generate' && describe(subject),
        hasSource && 'The first picture shows the product.',
        reference_image_urls.length > 0 &&
          'Compose it with the model, scene or style of the reference picture.',
      ]
  // Conditions that don't hold leave false or undefined in the list, and these are dropped here.
  return lines.filter(Boolean).join('\n')
}

/** Makes the next few pictures. One that fails is kept as a result with its reason, and the others go on. */
export async function nextPictures(generator: Generator, job: MediaJob): Promise<Progress> {
  const { backend, storeId } = generator
  const { request, result_assets: finishedAssets } = job
  const plannedAssets = plannedPictures(request)
  const subjects = await subjectsOf(backend.database, storeId, request)
  // The source comes before the references because the prompt speaks of "the first picture". A
  // failure here ends the whole step, before any picture is paid for.
  const photos = await fetchPhotos(backend, [request.source_image_url, ...request.reference_image_urls])

  // Goes on after the results already stored: 25 products are made in steps of 10, 10 and 5.
  const newAssets = await Promise.all(
    plannedAssets
      .slice(finishedAssets.length, finishedAssets.length + PICTURES_AT_ONCE)
      .map(async (plan, offset): Promise<StoredAsset> => {
        try {
          // Without a product_id in the plan, the id is compared with itself, so the first subject
          // is taken.
          const subject = subjects.find(({ id }) => id === (plan.product_id ?? id))
          if (!subject) throw new HttpError('not_found', 'This product no longer exists.', 404)
          // In a bulk edit each product starts from its own photo, and the shared photos are not
          // sent.
          const cleansOwn = Boolean(plan.product_id) && request.mode === 'edit'
          if (cleansOwn && !subject.image)
            throw new HttpError('no_photo', 'This product has no photo to clean up.')
          const picture = await makePicture(generator, {
            prompt: picturePrompt(request, subject, cleansOwn || Boolean(request.source_image_url)),
            photos: cleansOwn ? await fetchPhotos(backend, [subject.image]) : photos,
            ratio: plan.slot && request.banner?.ratios[plan.slot],
            premium: request.model_tier === 'premium',
          })
          // The name carries the position in the whole job: offset 2 in the second step of ten
          // becomes 12. A repeated step therefore writes to the same positions.
          const file = await keepPreview(
            backend,
            storeId,
            `${job.id}/${finishedAssets.length + offset}`,
            picture,
          )
          return { ...plan, media_type: 'image', mime_type: picture.type, file }
        } catch (failure) {
          // Catching here keeps one failure from rejecting Promise.all and losing the other
          // pictures. The failed entry still counts towards the length, so it is not tried again.
          return { ...plan, media_type: 'image', error: failureText(failure) }
        }
      }),
  )
  const result_assets = [...finishedAssets, ...newAssets]
  if (result_assets.length < plannedAssets.length) return { result_assets }
  // With no picture at all, the first result's reason stands for the whole job.
  if (!result_assets.some(({ file }) => file)) return { status: 'failed', error: result_assets[0]?.error }
  // A banner is chosen among those that exist; a size without any is reported by its absence.
  return { status: 'ready', result_assets: result_assets.filter(({ file, slot }) => file || !slot) }
}

/** Starts a scene, or looks whether it is finished. Each scene after the first extends the video by seven seconds. */
export async function nextScene(generator: Generator, job: MediaJob): Promise<Progress> {
  const { backend, storeId } = generator
  const { request } = job
  const { segment_index = 0, operation, video } = job.usage_metadata
  // Rounds to whole scenes: 30 seconds give round(22 / 7) = 3 further scenes and a video of 29
  // seconds, while 8 or less give none.
  const further = Math.max(0, Math.round((request.duration_seconds - FIRST_SCENE_SECONDS) / 7))
  const plan_segments = [FIRST_SCENE_SECONDS, ...Array.from({ length: further }, () => 7)]

  if (!operation) {
    const prompt = [
      request.prompt ?? 'A short video that shows the product.',
      ...(await subjectsOf(backend.database, storeId, request)).map(describe),
      further > 0 &&
        `This is scene ${segment_index + 1} of ${further + 1}: show that stretch of the script, in one continuous setting.`,
      request.video_voice
        ? 'Sound: a spoken English voice-over.'
        : 'Sound: background music and ambient sound, no speech.',
    ]
      .filter(Boolean)
      .join('\n')
    // A further scene continues from the video so far, so no photos are fetched for it.
    const photos = video
      ? []
      : await fetchPhotos(backend, [request.source_image_url, ...request.reference_image_urls])
    const operation = await startScene(generator, { prompt, photos, extend: video })
    // Saving the operation makes the next call ask after this scene instead of starting, and
    // paying for, another.
    return { usage_metadata: { plan_segments, segment_index, operation } }
  }
  const uri = await finishedScene(generator, operation)
  // Still in the making: nothing changes, and the job asks again later.
  if (!uri) return {}
  // Leaving out `operation` makes the next call start a scene, with `video` as what it extends.
  // With two further scenes, indexes 0 and 1 go on from here and index 2 falls through to the
  // download.
  if (segment_index < further)
    return { usage_metadata: { plan_segments, segment_index: segment_index + 1, video: uri } }
  const clip = await downloadVideo(generator, uri)
  const file = await keepPreview(backend, storeId, `${job.id}/0`, clip)
  return { status: 'ready', result_assets: [{ media_type: 'video', mime_type: clip.type, file }] }
}
