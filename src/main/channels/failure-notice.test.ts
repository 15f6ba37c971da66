import { expect, test } from 'vitest';

import { CONNECTION_LOST } from '../../platform/llm/connection';
import { EMPTY_ANSWER, TOOLS_TOO_LONG } from '../model/model-texts';
import { setConfig } from '../settings/config-store';
import { failureNotice } from './failure-notice';

test('a chat is told in the language of the window why there is no answer, without codes', () => {
  const lost = `${CONNECTION_LOST} (UND_ERR_SOCKET)`;
  expect(failureNotice(lost)).toBe(`[频道对话出错] ${CONNECTION_LOST}`);
  setConfig('language', 'zh');
  expect(failureNotice(lost)).toMatch(/回答尚未结束/);
  expect(failureNotice(new Error(EMPTY_ANSWER.en))).toBe(`[频道对话出错] ${EMPTY_ANSWER.zh}`);
  expect(failureNotice(new Error(`${TOOLS_TOO_LONG.en} (400 Bad Request)`))).toMatch(TOOLS_TOO_LONG.zh);
});
