import { useEffect, useState } from 'react';

import type { ConversationSearchResult } from '../../../shared/types/conversations';

const LIMIT = 20;
const AFTER_TYPING_MS = 200;
/** Delay of the loading indicator, so that it does not flicker before quick answers. */
const BUSY_AFTER_MS = 150;

interface Search {
  /** The query that the results belong to. */
  query: string;
  results: ConversationSearchResult[];
}

const NOTHING: Search = { query: '', results: [] };

/** Debounced search in the titles and texts of all conversations. A blank query finds nothing. */
export function useConversationSearch(query: string) {
  const [found, setFound] = useState(NOTHING);
  const [isSlow, setIsSlow] = useState(false);
  const isBlank = query.trim() === '';

  useEffect(() => {
    if (isBlank) return;
    let isCurrent = true; // the answer to an older query must not replace that to a newer one
    const show = (results: ConversationSearchResult[]) => isCurrent && setFound({ query, results });
    const typing = setTimeout(() => {
      window.api.conversationSearchFull(query, LIMIT).then(
        (results) => show(results ?? []),
        () => show([]),
      );
    }, AFTER_TYPING_MS);
    const waiting = setTimeout(() => setIsSlow(true), AFTER_TYPING_MS + BUSY_AFTER_MS);
    return () => {
      isCurrent = false;
      clearTimeout(typing);
      clearTimeout(waiting);
      setIsSlow(false);
    };
  }, [query, isBlank]);

  const isAnswered = isBlank || found.query === query;
  return { results: isBlank ? NOTHING.results : found.results, isAnswered, isBusy: isSlow && !isAnswered };
}
