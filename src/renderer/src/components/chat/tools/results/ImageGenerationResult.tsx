/*
 * Shows the outcome of an image generation. ImageGenerationResult parses the answer and returns a
 * progress line, a failure or a success line. Only after a success does it render GeneratedImage,
 * which loads the picture from the file path in the answer. So there are two waits in a row, one
 * for the tool and one for the image data, each with its own line.
 */
import { ZoomIn } from 'lucide-react';
import { memo, useMemo, useState } from 'react';

import { describeFailure } from '../../../../../../shared/describe-failure';
import { useLanguage } from '../../../../lib/language';
import { showInFolder } from '../../../../lib/open-outside';
import { parseMaybeDoubleEncodedObject, shownText } from '../../../../lib/read-result';
import { ImageLightbox } from '../../../reading/markdown/images/ImageLightbox';
import { useImageData } from '../../../reading/markdown/images/use-image-data';
import { Button } from '../../../ui/Button';
import { DoneLine, FailedLine, RunningLine } from '../ResultLines';
import type { ToolCardStatus } from '../tool-status';
import { TOOL_TEXT } from '../tool-texts';

interface ImageGenerationResultProps {
  result?: string;
  status: ToolCardStatus;
}

export const ImageGenerationResult = memo(function ImageGenerationResult({
  result,
  status,
}: ImageGenerationResultProps) {
  const language = useLanguage();
  const text = TOOL_TEXT[language];
  const answer = useMemo(() => parseMaybeDoubleEncodedObject(result), [result]);
  // Stands before the check of the answer, because a running call has no result yet and would
  // otherwise be reported as unreadable.
  if (status === 'calling') return <RunningLine>{text.generatingImage}</RunningLine>;
  if (!answer) return <p className="text-destructive">{text.unreadableResult}</p>;

  const { success, error, message, model } = answer;
  // Both fields must agree on success: an answer with success set and an error beside it is still
  // shown as failed.
  if (!success || error) {
    // This code gets its own title and a hint about the settings in place of a failure reason.
    if (error === 'NOT_CONFIGURED') {
      return <FailedLine title={text.imageNotConfigured} detail={text.configureImages} />;
    }
    // The message is preferred, and the error stands in when the message is empty.
    const reason = describeFailure(shownText(message) || shownText(error), language);
    return <FailedLine title={text.imageFailed} detail={reason} />;
  }
  return (
    <>
      <DoneLine>
        {text.generated} <span className="text-muted-foreground">{shownText(model)}</span>
      </DoneLine>
      <GeneratedImage
        filePath={shownText(answer.filePath)}
        fileName={shownText(answer.fileName)}
        prompt={shownText(answer.prompt)}
      />
    </>
  );
});

/**
 * A component of its own, so that useImageData runs only for a successful answer; a hook could not
 * be placed behind the early returns above.
 */
function GeneratedImage({ filePath, fileName, prompt }: Record<'filePath' | 'fileName' | 'prompt', string>) {
  const language = useLanguage();
  const text = TOOL_TEXT[language];
  // Data wins over an error, and with neither the image counts as loading. The file name is shown
  // in all three cases, but the folder button needs the data.
  const { data, error } = useImageData(filePath);
  // The large view also needs the data, so it disappears if the data goes away while this is still
  // true.
  const [isLarge, setIsLarge] = useState(false);
  return (
    <div className="mt-2.5">
      {data ? (
        <button
          type="button"
          className="image-frame"
          data-tip={text.enlarge}
          aria-label={text.enlarge}
          onClick={() => setIsLarge(true)}
        >
          <img src={data} alt={prompt || text.generatedImage} className="max-h-90 object-contain" />
          <span>
            <ZoomIn />
          </span>
        </button>
      ) : error ? (
        <p className="text-destructive">{describeFailure(error, language)}</p>
      ) : (
        <RunningLine>{text.loadingImage}</RunningLine>
      )}
      <div className="mt-2 flex items-center gap-3">
        <span className="min-w-0 flex-1 truncate text-xs text-muted-foreground" data-tip={filePath}>
          {fileName}
        </span>
        {data && (
          <Button
            variant="outline"
            size="sm"
            data-tip={text.showInFolderTip}
            onClick={() => void showInFolder(filePath)}
          >
            {text.showInFolder}
          </Button>
        )}
      </div>
      {isLarge && data && (
        <ImageLightbox
          src={data}
          alt={prompt || text.generatedImage}
          caption={prompt}
          onClose={() => setIsLarge(false)}
        />
      )}
    </div>
  );
}
