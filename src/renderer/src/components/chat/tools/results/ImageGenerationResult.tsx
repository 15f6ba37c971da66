import { ZoomIn } from 'lucide-react';
import { memo, useMemo, useState } from 'react';

import { parseMaybeDoubleEncodedObject, shownText } from '../../../../lib/read-result';
import { ImageLightbox } from '../../../reading/markdown/images/ImageLightbox';
import { useImageData } from '../../../reading/markdown/images/use-image-data';
import { Button } from '../../../ui/Button';
import { DoneLine, FailedLine, RunningLine } from '../ResultLines';
import type { ToolCardStatus } from '../tool-status';

interface ImageGenerationResultProps {
  result?: string;
  status: ToolCardStatus;
}

export const ImageGenerationResult = memo(function ImageGenerationResult({
  result,
  status,
}: ImageGenerationResultProps) {
  const answer = useMemo(() => parseMaybeDoubleEncodedObject(result), [result]);
  if (status === 'calling') return <RunningLine>正在生成图片...</RunningLine>;
  if (!answer) return <p className="text-destructive">图片生成结果解析失败</p>;

  const { success, error, message, model } = answer;
  if (!success || error) {
    const title = error === 'NOT_CONFIGURED' ? '图片生成未配置' : '图片生成失败';
    return <FailedLine title={title} detail={shownText(message) || shownText(error)} />;
  }
  return (
    <>
      <DoneLine>
        已生成 <span className="text-muted-foreground">{shownText(model)}</span>
      </DoneLine>
      <GeneratedImage
        filePath={shownText(answer.filePath)}
        fileName={shownText(answer.fileName)}
        prompt={shownText(answer.prompt)}
      />
    </>
  );
});

function GeneratedImage({ filePath, fileName, prompt }: Record<'filePath' | 'fileName' | 'prompt', string>) {
  const { data, error } = useImageData(filePath);
  const [isLarge, setIsLarge] = useState(false);
  return (
    <div className="mt-2.5">
      {data ? (
        <button
          type="button"
          className="image-frame"
          data-tip="点击查看大图"
          aria-label="点击查看大图"
          onClick={() => setIsLarge(true)}
        >
          <img src={data} alt={prompt || 'Generated image'} className="max-h-90 object-contain" />
          <span>
            <ZoomIn />
          </span>
        </button>
      ) : (
        <RunningLine>{error || '正在读取图片...'}</RunningLine>
      )}
      <div className="mt-2 flex items-center gap-3">
        <span className="min-w-0 flex-1 truncate text-xs text-muted-foreground" data-tip={filePath}>
          {fileName}
        </span>
        {data && (
          <Button
            variant="outline"
            size="sm"
            data-tip="在本地文件夹中定位文件"
            onClick={() => void window.api.showItemInFolder(filePath)}
          >
            定位文件
          </Button>
        )}
      </div>
      {isLarge && data && (
        <ImageLightbox
          src={data}
          alt={prompt || 'Generated image'}
          caption={prompt}
          onClose={() => setIsLarge(false)}
        />
      )}
    </div>
  );
}
