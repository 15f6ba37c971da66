import { memo, useMemo } from 'react';

import { parseNestedJson, parseRecord, shownText } from '../../../../lib/read-result';
import { HighlightedCode } from '../../../reading/markdown/code/HighlightedCode';
import { Tabs } from '../../../ui/Tabs';
import { hasRows, parseResultRows } from '../query-rows';
import { RawText } from '../ResultLines';
import { ResultTable } from './ResultTable';

export type QueryTab = 'result' | 'sql';

const TABS: { value: QueryTab; label: string }[] = [
  { value: 'result', label: '结果' },
  { value: 'sql', label: 'SQL' },
];

interface QueryResultProps {
  args: string;
  result?: string;
  tab: QueryTab;
  onTabChange: (tab: QueryTab) => void;
}

export function QueryResult({ args, result, tab, onTabChange }: QueryResultProps) {
  const sql = useMemo(() => shownText(parseRecord(args)?.sql) || args, [args]);
  return (
    <Tabs value={tab} onValueChange={onTabChange} tabs={TABS}>
      {tab === 'sql' ? <SqlBlock sql={sql} /> : <FoundRows result={result} />}
    </Tabs>
  );
}

function FoundRows({ result }: Pick<QueryResultProps, 'result'>) {
  const rows = useMemo(() => parseResultRows(result), [result]);
  const answer = useMemo(() => parseNestedJson(result), [result]);
  if (!result) return <p className="text-muted-foreground">等待结果...</p>;
  if (rows) return <ResultTable rows={rows} />;
  const error = parseRecord(result)?.error;
  if (error) return <p className="text-destructive">{`错误: ${shownText(error)}`}</p>;
  if (hasRows(answer) && answer.rows.length === 0) {
    return <p className="text-muted-foreground">查询返回 0 行结果</p>;
  }
  return <RawText>{result}</RawText>;
}

export const SqlBlock = memo(({ sql }: { sql: string }) => (
  <pre className="terminal overflow-x-auto whitespace-pre">
    <HighlightedCode code={sql} language="sql" />
  </pre>
));
