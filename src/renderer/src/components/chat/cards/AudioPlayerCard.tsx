/*
 * Shows a bar with a player for one audio file, and below it the file name, the text length and a
 * button that reveals the file in its folder. The path goes to window.api, which answers with the
 * source for the audio element. The state of that load chooses what the bar shows: undefined means
 * loading, null means failed and a string gives the player.
 */
import { FolderOpen } from 'lucide-react';
import { memo, useEffect, useState } from 'react';

import { classNames } from '../../../lib/class-names';
import { useText } from '../../../lib/language';
import { showInFolder } from '../../../lib/open-outside';
import { Button } from '../../ui/Button';
import { RunningLine } from '../tools/ResultLines';
import { TOOL_TEXT } from '../tools/tool-texts';

interface AudioPlayerCardProps {
  /** Absolute. */
  filePath: string;
  fileName?: string;
  /** Length of the spoken text in characters. */
  textLength?: number;
  noPadding?: boolean;
}

/** Audio player for a text-to-speech file of the agent. */
export const AudioPlayerCard = memo(function AudioPlayerCard({
  filePath,
  fileName,
  textLength,
  noPadding = false,
}: AudioPlayerCardProps) {
  const text = useText(TOOL_TEXT);
  const audio = useAudio(filePath);
  // Stands after both hooks, because React needs the same hooks in the same order on every render;
  // useAudio requests nothing for an empty path.
  if (!filePath) return null;
  return (
    <div className={classNames('my-2', !noPadding && 'reading-inset')}>
      <div className="content-card text-sm">
        <div className="flex h-16 items-center px-3">
          {audio ? (
            <audio
              className="h-10 w-full"
              controls
              preload="metadata"
              src={audio}
              onPlay={({ currentTarget }) => pauseOthers(currentTarget)}
            />
          ) : audio === undefined ? (
            <RunningLine>{text.loadingAudio}</RunningLine>
          ) : (
            <p className="text-destructive">{text.audioFailed}</p>
          )}
        </div>
        <div className="flex items-center gap-2 border-t bg-muted py-1 pr-1 pl-3 text-xs text-muted-foreground">
          {fileName && <code className="min-w-0 truncate">{fileName}</code>}
          {textLength !== undefined && <span className="shrink-0">{text.characters(textLength)}</span>}
          <Button
            variant="ghost"
            size="sm"
            className="ml-auto text-xs"
            onClick={() => void showInFolder(filePath)}
          >
            <FolderOpen />
            {text.openFolder}
          </Button>
        </div>
      </div>
    </div>
  );
});

/** One voice speaks at a time. */
function pauseOthers(playing: HTMLAudioElement): void {
  // Reaches every audio element in the document, not just those of these cards. Pausing fires no
  // play event, so the handlers do not set each other off.
  for (const audio of document.querySelectorAll('audio')) if (audio !== playing) audio.pause();
}

/** Loads the source for the audio element: undefined while loading, null when there is none. */
function useAudio(filePath: string): string | null | undefined {
  const [loaded, setLoaded] = useState<{ filePath: string; audio: string | null }>();
  useEffect(() => {
    if (!filePath) return;
    let current = true;
    const show = (audio: string | null) => current && setLoaded({ filePath, audio });
    window.api.ttsGetAudio(filePath).then(
      (audio) => show(audio || null),
      () => show(null),
    );
    // Runs on a new path and on unmount, so a late answer for the old path is dropped and cannot
    // replace the newer one.
    return () => {
      current = false;
    };
  }, [filePath]);
  // Right after the path changes, the old result is still in state; the comparison reports it as
  // loading until the new one arrives.
  return loaded?.filePath === filePath ? loaded.audio : undefined;
}
