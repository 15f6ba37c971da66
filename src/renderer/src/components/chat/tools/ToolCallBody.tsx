/*
 * Chooses what an opened tool card shows. A call that still waits for consent gets one line and a
 * sub-agent call gets its own block; both return early. For the other calls a recognised failure
 * sentence replaces the tool's own view. Otherwise renderBody picks a view by tool name and falls
 * back to PlainCall, which prints the arguments and the answer as text.
 */
import { findAIError } from '../../../../../shared/ai-errors';
import { findTool } from '../../../../../shared/built-in-tools';
import { findFailure } from '../../../../../shared/failures';
import { useLanguage, useText } from '../../../lib/language';
import { parseRecord, shownText } from '../../../lib/read-result';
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
import { sayFailedCall } from './tool-status';
import { TOOL_TEXT } from './tool-texts';
import type { ToolCallCardProps } from './ToolCallCard';

interface ToolCallBodyProps extends Omit<ToolCallCardProps, 'noPadding'> {
  /** The person has not allowed it yet. */
  isHeld: boolean;
  queryTab: QueryTab;
  onQueryTabChange: (tab: QueryTab) => void;
}

/** Details of a tool call, rendered when its card is open. */
export function ToolCallBody(props: ToolCallBodyProps) {
  const { name, args, result, status, subagentProgress, onOpenSubagentSidebar } = props;
  const language = useLanguage();
  // Comes before the choice by name, so a held call shows neither its arguments nor a progress
  // line, whatever the tool. It has to stay below useLanguage: isHeld can change while the card is
  // open, and React needs the same hooks in each render.
  if (props.isHeld) return <p className="tool-card-body">{TOOL_TEXT[language].notAllowedYet}</p>;
  if (name === 'spawn_subagent') {
    // The id from the progress event wins; the result is searched only when that id is missing or
    // empty. Without an id from either, onOpenSidebar is undefined.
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
  // Of a call that was refused or has ended early there is a sentence of ours, and no answer of the tool.
  const sentence = status === 'error' && result && !parseRecord(result) ? result : '';
  // The lookups only decide whether the sentence is a known one; sayFailedCall then words it in
  // the current language. A result that parses as a record is kept out, because views such as
  // FileAnswer read its error field themselves.
  const isOurs = findAIError(sentence) ?? findFailure(sentence);
  const said = isOurs && sayFailedCall(sentence, language);
  return (
    <div className="tool-card-body">
      {said ? <PlainCall name={name} args={args} result={said} /> : renderBody(props)}
    </div>
  );
}

/**
 * Called as a plain function and only when there is no failure sentence, so it must not use hooks
 * itself. The props not named here are gathered in shell, from which only 'bash' takes some.
 */
function renderBody({ name, args, result, status, queryTab, onQueryTabChange, ...shell }: ToolCallBodyProps) {
  switch (name) {
    case 'bash': {
      const { callId, liveOutput, liveError, startedAt } = shell;
      return <BashLiveOutput {...{ callId, args, result, status, liveOutput, liveError, startedAt }} />;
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
      // From here on the views need a result string, so a missing or empty one shows a waiting
      // line, whatever the status is.
      return result ? <NotePreview content={extractNoteContent(result)} /> : <Waiting for="reading" />;
    case 'write_file':
      return result ? <WriteFileResult result={result} /> : <Waiting for="writing" />;
    case 'edit_file':
      return result ? <EditFileResult result={result} /> : <Waiting for="editing" />;
    case 'list_files':
      return result ? <ListFilesResult result={result} /> : <Waiting for="scanning" />;
    case 'render_chart':
      return result ? <ChartResult result={result} /> : <Running what="checkingChart" />;
    case 'text_to_speech':
      return result ? <TTSResult result={result} /> : <Running what="generatingSpeech" />;
    default:
      return <PlainCall name={name} args={args} result={result} />;
  }
}

function PlainCall({ name, args, result }: Pick<ToolCallBodyProps, 'name' | 'args' | 'result'>) {
  const language = useLanguage();
  // A record with an error from a tool that findTool knows is reworded by sayFailedCall. The same
  // record under another name is printed as it came.
  const hasError = findTool(name) && shownText(parseRecord(result)?.error); // other tools may send more beside it
  const answer = result && hasError ? sayFailedCall(result, language) : result;
  return (
    <>
      <RawText className="whitespace-pre">{args}</RawText>
      {answer && <RawText className="mt-2 border-t pt-2">{answer}</RawText>}
    </>
  );
}

type Work = 'reading' | 'writing' | 'editing' | 'scanning' | 'checkingChart' | 'generatingSpeech';

/**
 * The prop is called "for", a reserved word that cannot name a variable, hence the renaming to
 * work.
 */
const Waiting = ({ for: work }: { for: Work }) => (
  <p className="text-muted-foreground">{useText(TOOL_TEXT)[work]}</p>
);

const Running = ({ what }: { what: Work }) => <RunningLine>{useText(TOOL_TEXT)[what]}</RunningLine>;
