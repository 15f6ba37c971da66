import type { ReactNode } from 'react';

import { findSubagentId } from '../cards/subagent/read-subagent';
import { SubagentResultBlock } from '../cards/subagent/SubagentResultBlock';
import { RawText, RunningLine } from './ResultLines';
import { ChartResult } from './results/ChartResult';
import { FetchUrlResult } from './results/FetchUrlResult';
import { EditFileResult, ListFilesResult, WriteFileResult } from './results/FileResults';
import { ImageGenerationResult } from './results/ImageGenerationResult';
import { extractNoteContent, NotePreview } from './results/NotePreview';
import { QueryResult, type QueryTab } from './results/QueryResult';
import { TTSResult } from './results/TTSResult';
import { WebSearchResult } from './results/WebSearchResult';
import { BashLiveOutput } from './shell/BashLiveOutput';
import type { ToolCallCardProps } from './ToolCallCard';

interface ToolCallBodyProps extends Omit<ToolCallCardProps, 'noPadding'> {
  queryTab: QueryTab;
  onQueryTabChange: (tab: QueryTab) => void;
}

/** Details of a tool call, rendered when its card is open. */
export function ToolCallBody(props: ToolCallBodyProps) {
  const { name, args, result, status, subagentProgress, onOpenSubagentSidebar } = props;
  if (name === 'spawn_subagent') {
    const subagentId = subagentProgress?.subagentId || findSubagentId(result);
    return (
      <SubagentResultBlock
        args={args}
        result={result}
        status={status}
        progress={subagentProgress}
        onOpenSidebar={
          subagentId && onOpenSubagentSidebar ? () => onOpenSubagentSidebar(subagentId) : undefined
        }
      />
    );
  }
  return <div className="tool-card-body">{renderBody(props)}</div>;
}

function renderBody({ name, args, result, status, queryTab, onQueryTabChange, ...shell }: ToolCallBodyProps) {
  switch (name) {
    case 'bash': {
      const { liveOutput, liveError, startedAt } = shell;
      return <BashLiveOutput {...{ args, result, status, liveOutput, liveError, startedAt }} />;
    }
    case 'query_vault_db':
      return <QueryResult args={args} result={result} tab={queryTab} onTabChange={onQueryTabChange} />;
    case 'generate_image':
      return <ImageGenerationResult result={result} status={status} />;
    case 'web_search':
      return <WebSearchResult result={result} status={status} />;
    case 'fetch_url':
      return <FetchUrlResult result={result} status={status} />;
    case 'read_note_content':
      return result ? <NotePreview content={extractNoteContent(result)} /> : <Waiting>正在读取...</Waiting>;
    case 'write_file':
      return result ? <WriteFileResult result={result} /> : <Waiting>正在写入...</Waiting>;
    case 'edit_file':
      return result ? <EditFileResult result={result} /> : <Waiting>正在编辑...</Waiting>;
    case 'list_files':
      return result ? <ListFilesResult result={result} /> : <Waiting>正在扫描...</Waiting>;
    case 'render_chart':
      return result ? <ChartResult result={result} /> : <RunningLine>验证图表配置...</RunningLine>;
    case 'text_to_speech':
      return result ? <TTSResult result={result} /> : <RunningLine>正在合成语音...</RunningLine>;
    default:
      return (
        <>
          <RawText className="whitespace-pre">{args}</RawText>
          {result && <RawText className="mt-2 border-t pt-2">{result}</RawText>}
        </>
      );
  }
}

const Waiting = ({ children }: { children: ReactNode }) => (
  <p className="text-muted-foreground">{children}</p>
);
