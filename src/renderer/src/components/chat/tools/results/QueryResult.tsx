/*
 * Shows a database query in two tabs, the rows it found and its SQL. The caller owns the chosen
 * tab; this code only reports a change through onTabChange. FoundRows decides between a table, an
 * error, a note that nothing was found and the raw text.
 */
import { memo, useMemo } from 'react';

import { describeFailure } from '../../../../../../shared/describe-failure';
import { useText, useLanguage } from '../../../../lib/language';
import { parseNestedJson, parseRecord, shownText } from '../../../../lib/read-result';
import { HighlightedCode } from '../../../reading/markdown/code/HighlightedCode';
import { Tabs } from '../../../ui/Tabs';
import { hasRows, parseResultRows } from '../query-rows';
import { RawText } from '../ResultLines';
import { TOOL_TEXT } from '../tool-texts';
import { ResultTable } from './ResultTable';

export type QueryTab = 'result' | 'sql';

interface QueryResultProps {
  args: string;
  result?: string;
  tab: QueryTab;
  onTabChange: (tab: QueryTab) => void;
}

export function QueryResult({ args, result, tab, onTabChange }: QueryResultProps) {
  const { result: label } = useText(TOOL_TEXT);
  const tabs = [
    { value: 'result' as const, label },
    { value: 'sql' as const, label: 'SQL' },
  ];
  // Arguments that do not parse, or that have no sql, are shown whole in the SQL tab.
  const sql = useMemo(() => shownText(parseRecord(args)?.sql) || args, [args]);
  return (
    <Tabs value={tab} onValueChange={onTabChange} tabs={tabs}>
      {tab === 'sql' ? <SqlBlock sql={sql} /> : <FoundRows result={result} />}
    </Tabs>
  );
}

function FoundRows({ result }: Pick<QueryResultProps, 'result'>) {
  const language = useLanguage();
  const text = TOOL_TEXT[language];
  const rows = useMemo(() => parseResultRows(result), [result]);
  // Parsed a second time because parseResultRows gives undefined both for an empty list and for an
  // unreadable result; this value tells the two apart.
  const answer = useMemo(() => parseNestedJson(result), [result]);
  if (!result) return <p className="text-muted-foreground">{text.waitingForResult}</p>;
  if (rows) return <ResultTable rows={rows} />;
  const error = parseRecord(result)?.error;
  if (error)
    return <p className="text-destructive">{text.error(describeFailure(shownText(error), language))}</p>;
  // For {"rows":[]} there is no table and no error, so the call ends here with the note; anything
  // not recognised falls through to the raw text.
  if (hasRows(answer) && answer.rows.length === 0) {
    return <p className="text-muted-foreground">{text.noRows}</p>;
  }
  return <RawText>{result}</RawText>;
}

export const SqlBlock = memo(({ sql }: { sql: string }) => (
  <pre className="terminal overflow-x-auto whitespace-pre">
    <HighlightedCode code={sql} language="sql" />
  </pre>
));
