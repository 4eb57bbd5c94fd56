/*
 * Shows the reference images chosen so far, offers an upload tile while there is room, and asks
 * for consent once an image is present. It keeps no state of its own: removals and consent go
 * through `change`, while picked files are handed to `addReferenceFiles`, whose owner uploads them
 * and extends the list.
 */
import { Upload, X } from 'lucide-react'
import { useRef } from 'react'
import { Checkbox } from '@/ui/checkbox'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import { type MediaChoices, referenceMaximum } from './media-choices'
import { Block, ChoiceButton } from './media-controls'

export interface AiMediaReferencesProps {
  choices: MediaChoices
  change: (changes: Partial<MediaChoices>) => void
  refUploading: boolean
  /**
   * Gets the whole file selection, which may be larger than the room left; the modal trims it
   * before uploading.
   */
  addReferenceFiles: (files: File[]) => void
}

export function AiMediaReferences({
  choices,
  change,
  refUploading,
  addReferenceFiles,
}: AiMediaReferencesProps) {
  // The real file input is hidden, so the styled tile opens the file chooser by clicking it
  // through this ref.
  const input = useRef<HTMLInputElement>(null)
  const { referenceUrls } = choices
  // 2 for a video and 1 for an image. It decides both whether the tile is shown and whether the
  // chooser accepts several files.
  const refMax = referenceMaximum(choices)
  const heading =
    choices.outputType === 'video'
      ? {
          label: 'Character / subject (optional)',
          note: '— up to 2 photos of a person/character to keep consistent through the video',
        }
      : {
          label: 'Reference image (optional)',
          note: '— a model, scene, or style to compose your product with',
        }
  // Removal matches by URL, which also serves as the list key. The tile is disabled during an
  // upload, so a second batch cannot be started from it before the first ends.
  return (
    <Block {...heading}>
      <div className="flex flex-wrap gap-2">
        {referenceUrls.map((url) => (
          <div key={url} className="relative">
            <img src={url} alt="Reference" className="size-20 rounded-lg object-cover" />
            <IconButton
              label="Remove"
              icon={<X />}
              size="sm"
              variant="secondary"
              className="absolute top-1 right-1"
              onClick={() => change({ referenceUrls: referenceUrls.filter((other) => other !== url) })}
            />
          </div>
        ))}
        {referenceUrls.length < refMax && (
          <ChoiceButton
            className="size-20 flex-col justify-center gap-1 border-dashed"
            disabled={refUploading}
            onClick={() => input.current?.click()}
          >
            {refUploading ? <Spinner /> : <Upload aria-hidden="true" />}
            Upload
          </ChoiceButton>
        )}
        <input
          ref={input}
          hidden
          type="file"
          accept="image/jpeg,image/png,image/webp"
          multiple={refMax > 1}
          onChange={({ target }) => {
            // The spread copies the files into an array before the input is cleared, because
            // clearing empties the input's own file list.
            addReferenceFiles([...(target.files ?? [])])
            // Without this reset, picking the same file again, say after removing it, would fire
            // no change event.
            target.value = ''
          }}
        />
      </div>
      {referenceUrls.length > 0 && (
        <Checkbox
          label="I have the right to use the uploaded image(s), and I understand the generated media is a synthetic depiction — not a real endorsement."
          checked={choices.personConsent}
          onCheckedChange={(personConsent) => change({ personConsent })}
        />
      )}
    </Block>
  )
}
