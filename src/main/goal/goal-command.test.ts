/*
 * Checks how a typed message is split into a goal and the text for the model, and how that text is
 * then put into the message list. The parser and the rewriting are pure functions, so each case
 * compares plain values.
 */
import { expect, test } from 'vitest';

import { applyGoalResolutionToMessages, resolveGoalFromMessage } from './goal-command';

const BARE = '请根据上下文确定目标并创建它';

// In the second row the "\r" before the line break lands in the captured description and is
// trimmed off. In the last row a bare command has text after it, so that text is sent and not the
// standard request.
test.each([
  ['/goal 写完 PR 文档\n顺带检查链接', '写完 PR 文档', '顺带检查链接'],
  ['/goal 目标  \r\n  继续  ', '目标', '继续'],
  [' \n  /goal\t目标', '目标', ''],
  ['/goal', undefined, BARE],
  ['/goal  \n', undefined, BARE],
  ['/goal\r\n先看看现有笔记\n再说', undefined, '先看看现有笔记\n再说'],
])('%j sets the goal %j and sends %j', (text, goalDescription, messageForChat) => {
  expect(resolveGoalFromMessage(text)).toEqual({ shouldSetGoal: true, goalDescription, messageForChat });
});

test.each(['帮我整理收件箱', '请用 /goal 模式', '/goals 目标', '/goal目标', 'Hello\n/goal 目标', ''])(
  '%j is no command',
  (text) => expect(resolveGoalFromMessage(text)).toEqual({ shouldSetGoal: false, messageForChat: text }),
);

test('only the last message of the person is rewritten', () => {
  const messages = ['user', 'assistant', 'user', 'assistant'].map((role) => ({
    role,
    content: '/goal A\nB',
  }));
  const rewritten = applyGoalResolutionToMessages(messages, resolveGoalFromMessage('/goal A\nB'));
  expect(rewritten.map(({ content }) => content)).toEqual(['/goal A\nB', '/goal A\nB', 'B', '/goal A\nB']);

  const others = [{ role: 'assistant', content: 'Hi' }];
  // toBe, not toEqual: with nothing to rewrite, the caller gets its own array back.
  expect(applyGoalResolutionToMessages(others, resolveGoalFromMessage('/goal A'))).toBe(others);
  expect(applyGoalResolutionToMessages(messages, resolveGoalFromMessage('B'))).toBe(messages);
});
