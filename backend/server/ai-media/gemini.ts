/*
 * Talks to the Gemini API for pictures and videos. A Generator, made once for a store, carries the
 * key that the other calls need and tells whose key it is. Pictures come back from a single call,
 * while a video takes several: startScene returns an operation name, finishedScene is asked with
 * it until an address comes back, and downloadVideo fetches that address. With the platform's key,
 * making a picture or starting a scene is first counted against the store's limit.
 */
import type { Content, GenerateContentConfig, GenerateContentResponse } from '@google/genai'
import { limit } from '../auth/limits.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { readCredential } from '../integrations/connector-settings.ts'
import { MissingSetting } from '../missing-setting.ts'
import { callProvider, fetchProvider, type ProviderRequest, providerUrl } from '../providers/call-provider.ts'
import { withoutReason } from '../providers/provider-error.ts'
import { PHOTOS } from '../storage/file-types.ts'
import { MAX_FILE_BYTES } from '../storage/files.ts'

const MODELS = {
  default: 'gemini-2.5-flash-image',
  premium: 'gemini-3-pro-image',
  video: 'veo-3.1-generate-preview',
}
const PICTURES_AN_HOUR = 300
/**
 * What one video scene weighs against the hourly limit, counted in pictures.
 */
const PICTURES_A_SCENE = 10

export const OWN_KEY = 'gemini_api_key'

export interface Media {
  type: string
  bytes: Buffer
}

export interface Generator {
  backend: Backend
  storeId: string
  key: string
  isOwnKey: boolean
}

/** The store's own key, else the platform's. Refuses without either. */
export async function generatorOf(backend: Backend, storeId: string): Promise<Generator> {
  const ownKey = await readCredential(backend, storeId, OWN_KEY)
  const key = ownKey ?? backend.settings.mediaKey
  if (!key) throw new MissingSetting('not_configured', 'AI media is not connected.', ['GEMINI_KEY'], 503)
  // This flag decides two things later: charge skips the limit for a store's own key, and
  // explainFailure lets that store see the provider's own error.
  return { backend, storeId, key, isOwnKey: ownKey !== null }
}

async function charge({ backend, storeId, isOwnKey }: Generator, pictures: number) {
  if (isOwnKey) return
  // The limit is counted one picture per call, so a scene makes ten counts and uses as much of the
  // 300 as ten pictures do. The callers await this before they contact the provider, so a refusal
  // here costs no generation.
  for (let one = 0; one < pictures; one++)
    await limit(backend, `ai-media:${storeId.toLowerCase()}`, PICTURES_AN_HOUR, 60)
}

/**
 * Without json this describes a plain request, as used for asking after an operation and for
 * downloading.
 */
const requestOf = ({ key }: Generator, json?: object): ProviderRequest => ({
  headers: { 'x-goog-api-key': key },
  json,
  timeoutMs: 120_000,
  maxBytes: MAX_FILE_BYTES,
})

/**
 * A store with its own key can act on what the provider says about it. For the platform's key the
 * failure is replaced by a general message.
 */
const explainFailure = <Answer>({ isOwnKey }: Generator, response: Promise<Answer>) =>
  isOwnKey
    ? response
    : response.catch(withoutReason('The media generator could not answer. Please try again later.'))

const callGenerator = <Answer>(generator: Generator, path: string, json?: object) =>
  explainFailure(
    generator,
    callProvider<Answer>(generator.backend, 'gemini', `/v1beta/${path}`, requestOf(generator, json)),
  )

const declined = (mediaKind: string) =>
  new HttpError(
    'declined',
    `No ${mediaKind} came back for this request. Try different wording or another photo.`,
    422,
  )

export async function makePicture(
  generator: Generator,
  wish: { prompt: string; photos?: Media[]; ratio?: string; premium?: boolean },
): Promise<Media> {
  await charge(generator, 1)
  const photos = (wish.photos ?? []).map(({ type, bytes }) => ({
    inlineData: { mimeType: type, data: bytes.toString('base64') },
  }))
  const { candidates } = await callGenerator<Pick<GenerateContentResponse, 'candidates'>>(
    generator,
    `models/${wish.premium ? MODELS.premium : MODELS.default}:generateContent`,
    {
      contents: [{ role: 'user', parts: [...photos, { text: wish.prompt }] }] satisfies Content[],
      generationConfig: {
        responseModalities: ['IMAGE'],
        ...(wish.ratio && { imageConfig: { aspectRatio: wish.ratio } }),
      } satisfies GenerateContentConfig,
    },
  )
  // An answer may mix text with pictures, so the last part with inline data is taken. The empty
  // defaults lead an answer without candidates, content or parts to the same refusal as one
  // without a picture.
  const { mimeType = '', data } =
    candidates?.[0]?.content?.parts?.findLast((part) => part.inlineData)?.inlineData ?? {}
  if (!data || !PHOTOS.includes(mimeType)) throw declined('picture')
  return { type: mimeType, bytes: Buffer.from(data, 'base64') }
}

/** The SDK renames these fields, so its types don't describe them as they are sent. */
interface VideoOperation {
  name: string
  done?: boolean
  response?: { generateVideoResponse?: { generatedSamples?: { video?: { uri?: string } }[] } }
}

/** Starts the first scene from photos, or adds a scene to the video at `extend`. Returns the operation's name. */
export async function startScene(
  generator: Generator,
  wish: { prompt: string; photos: Media[]; extend?: string },
) {
  await charge(generator, PICTURES_A_SCENE)
  // The video models take their pictures under other field names than the inlineData that
  // makePicture sends.
  const images = wish.photos.map(({ type, bytes }) => ({
    mimeType: type,
    bytesBase64Encoded: bytes.toString('base64'),
  }))
  // The model takes either an opening frame or up to three references.
  const start =
    images.length > 1
      ? { referenceImages: images.map((image) => ({ image, referenceType: 'ASSET' })) }
      : { image: images[0] }
  // When `extend` is given, the video's address is sent in place of any photos. The returned name
  // is all that is needed to ask after the scene later, also after a restart.
  const { name } = await callGenerator<VideoOperation>(
    generator,
    `models/${MODELS.video}:predictLongRunning`,
    {
      instances: [{ prompt: wish.prompt, ...(wish.extend ? { video: { uri: wish.extend } } : start) }],
      parameters: { aspectRatio: '16:9', resolution: '720p' },
    },
  )
  return name
}

/** The address of the video so far; null while the scene is being made. */
export async function finishedScene(generator: Generator, operation: string): Promise<string | null> {
  // The operation's name is itself the path below /v1beta/, so it is passed on unchanged.
  const { done, response } = await callGenerator<VideoOperation>(generator, operation)
  if (!done) return null
  const uri = response?.generateVideoResponse?.generatedSamples?.[0]?.video?.uri
  // A finished operation without a video has to throw: null would mean that the scene is still
  // being made, and the caller would go on asking.
  if (!uri) throw declined('video')
  return uri
}

export async function downloadVideo(generator: Generator, uri: string): Promise<Media> {
  const { backend } = generator
  // Only the path is taken from the answer: the key goes to no other host.
  const { pathname, search } = new URL(uri, providerUrl(backend, 'gemini'))
  const response = await explainFailure(
    generator,
    fetchProvider(backend, 'gemini', pathname + search, requestOf(generator)),
  )
  return { type: 'video/mp4', bytes: Buffer.from(await response.arrayBuffer()) }
}
