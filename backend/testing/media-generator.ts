/*
 * Answers Gemini's requests for pictures and videos with fixed content. A picture comes back
 * inline at once, while a video takes three steps: start an operation, ask for its result, then
 * fetch the file it names.
 */
import type { Content, GenerateContentResponse } from '@google/genai'
import { openStandIn, type StandIn } from './stand-in.ts'

const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkqP9fDwADhQHAV1xvZgAAAABJRU5ErkJggg=='

/** Makes a one-pixel picture of everything but a prompt with "Undrawable" in it; a video's scene is done at once. */
export function openMediaGenerator(): Promise<StandIn> {
  // Numbers the videos: the first becomes operation 1, and its result points to file 1, so tests
  // can tell scenes apart.
  let scenes = 0
  return openStandIn({
    'POST /v1beta/models/:call': ({ json }, { call }) => {
      if (call?.endsWith(':predictLongRunning')) return { name: `models/veo/operations/${++scenes}` }
      const { contents } = json as { contents: Content[] }
      // Looks at the parts of the first content only.
      const declined = contents[0]?.parts?.some(({ text }) => text?.includes('Undrawable'))
      // A declined prompt still gets a successful answer, with text where the picture would be, so
      // the caller has to look for missing image data.
      const parts = declined ? [{ text: 'No.' }] : [{ inlineData: { mimeType: 'image/png', data: PIXEL } }]
      return { candidates: [{ content: { role: 'model', parts } }] } satisfies Pick<
        GenerateContentResponse,
        'candidates'
      >
    },
    'GET /v1beta/models/veo/operations/:id': (_, { id }) => ({
      done: true,
      response: {
        generateVideoResponse: {
          generatedSamples: [{ video: { uri: `https://files.test/v1beta/files/${id}:download?alt=media` } }],
        },
      },
    }),
    'GET /v1beta/files/:name': (_, { name }) => new Response(`video ${name}`),
    'GET /photo.png': () =>
      new Response(Buffer.from(PIXEL, 'base64'), { headers: { 'content-type': 'image/png' } }),
  })
}
