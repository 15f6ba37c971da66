import { inWindowLanguage, type Sentence } from '../settings/window-language';

const NOTICE: Sentence = {
  en: '⚠️ The answer was interrupted. Please send your message again later.',
  zh: '⚠️ 回答已中断，请稍后重新发送。',
};

/** Ends an answer that was interrupted, in the form in which it is stored until it is sent. */
export const INTERRUPTED = NOTICE.zh;

const findNotice = (answer: string) => Object.values(NOTICE).find((notice) => answer.endsWith(notice));

export const isInterrupted = (answer: string): boolean => findNotice(answer) !== undefined;

/** The answer as a chat is told it, with the notice in the language of the window. */
export function sayInterrupted(answer: string): string {
  const notice = findNotice(answer);
  return notice ? answer.slice(0, -notice.length) + inWindowLanguage(NOTICE) : answer;
}
