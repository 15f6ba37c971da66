import { join, relative } from 'node:path';

import { parseWebAddress } from '../../platform/http';
import { startOf } from '../../shared/cut-text';
import { FAILURES, errorOf } from '../../shared/failures';
import { noteStemFor } from '../../shared/note-name';
import type { CapturedNote, CaptureResult } from '../../shared/types/notes';
import { textOr } from '../../shared/values';
import { getConfig } from '../settings/config-store';
import { requireVaultPath } from '../vault/current-vault';
import { inboxFolderOf } from '../vault/files/entered-folder';
import { makeFolder } from '../vault/files/vault-folder';
import { resolveVaultPath, withSlashes } from '../vault/files/vault-path';
import { newNote } from '../vault/notes/note-properties';
import { writeNewNote } from '../vault/notes/write-new-note';
import { extractMetadataWithAI } from './describe-article';
import type { PageOptions } from './fetch-html';
import { loadArticle } from './load-article';

const WORDS_PER_MINUTE = 200;
const LONGEST_NAME = 80;

/** The inbox folder of the settings, relative to the vault. Throws for one outside it. */
export const getInboxFolder = (vaultPath: string): string =>
  inboxFolderOf(textOr(getConfig('inboxPath'), ''), vaultPath) || 'Inbox';

/** Saves the article of a web page as a new note in the inbox. */
export async function captureUrlToInbox(url: string, options: PageOptions = {}): Promise<CapturedNote> {
  const vaultPath = requireVaultPath(); // before the page is loaded: another vault may be opened meanwhile
  const result = await captureFromUrl(url, options);
  options.signal?.throwIfAborted();
  const inbox = resolveVaultPath(vaultPath, getInboxFolder(vaultPath));
  makeFolder(inbox, vaultPath);
  const path = await writeNewNote(
    join(inbox, `${startOf(noteStemFor(result.title), LONGEST_NAME)}.md`),
    noteOf(result),
  );
  return { path: withSlashes(relative(vaultPath, path)), result };
}

async function captureFromUrl(url: string, options: PageOptions): Promise<CaptureResult> {
  parseWebAddress(url);
  const { title, author, excerpt, markdown, textContent, wordCount } = await loadArticle(url, options);
  if (!markdown.trim()) throw errorOf(FAILURES.noText);
  const description = await extractMetadataWithAI(textContent, title, options.signal);
  // The article leaves out a heading that is the page's title, which the model may have replaced.
  const isNamed = title === 'Untitled' || description.title.includes(title);
  return {
    ...description,
    sourceUrl: url,
    markdown: isNamed ? markdown : `# ${title}\n\n${markdown}`,
    excerpt,
    wordCount,
    readingTime: Math.ceil(wordCount / WORDS_PER_MINUTE),
    author,
  };
}

const noteOf = ({
  title,
  summary,
  tags,
  sourceUrl,
  author,
  wordCount,
  readingTime,
  markdown,
}: CaptureResult) =>
  newNote(
    {
      title,
      summary,
      tags,
      sourceUrl,
      capturedAt: new Date().toISOString(),
      author,
      wordCount,
      readingTime,
    },
    markdown,
  );
