/*
 * Checks which text `readFeishuMessage` makes of a message's type and content, first in English
 * and then in Chinese. The contents are written as objects and turned into JSON text, the form in
 * which the function takes them.
 */
import { afterEach, expect, test } from 'vitest';

import { setConfig } from '../../settings/config-store';
import { readFeishuMessage } from './feishu-message';

/** Contents as the platform documents them. */
const post = {
  title: 'Beds',
  content: [
    [
      { tag: 'text', text: 'Look, ', style: ['bold'] },
      { tag: 'at', user_id: '@_user_1', user_name: 'Tom', style: [] },
      { tag: 'text', text: ': ' },
      { tag: 'a', href: 'https://x.test/beds', text: 'the plan', style: [] },
      { tag: 'emotion', emoji_type: 'SMILE' },
    ],
    [{ tag: 'img', image_key: 'img_47354fbc-a159-40ed-86ab-2ad0f1acb42g' }],
    [{ tag: 'code_block', language: 'GO', text: 'a := 1' }],
  ],
};
/**
 * The expected reading of `post`. Only the wording for the picture depends on the language, so it
 * is the parameter. The code block loses its language name, and the emotion becomes its type in
 * brackets.
 */
const postWith = (picture: string) =>
  `Beds\nLook, @Tom: [the plan](https://x.test/beds)[SMILE]\n${picture}\n\`\`\`\na := 1\n\`\`\``;

// Each case ends in Chinese, and the setting is shared; without the reset the next case would fail
// its English expectation.
afterEach(() => setConfig('language', 'en'));

// The fourth entry is the Chinese text. Where it is left out, `zh` takes the English one, because
// the text then comes from the message itself.
test.each([
  ['text', { text: '@_user_1 Hello' }, '@_user_1 Hello'],
  ['post', post, postWith('[The user sent a picture]'), postWith('[用户发送了一张图片]')],
  [
    'post',
    { title: '', content: [[{ tag: 'img', image_key: 'img_v2' }]] },
    '[The user sent a picture]',
    '[用户发送了一张图片]',
  ],
  ['image', { image_key: 'img_v2_d0bd' }, '[The user sent a picture]', '[用户发送了一张图片]'],
  [
    'file',
    { file_key: 'file_v2_d0bd', file_name: 'plan.pdf' },
    '[The user sent a file: plan.pdf]',
    '[用户发送了文件：plan.pdf]',
  ],
  ['audio', { file_key: 'file_v2_d0bd', duration: 2000 }, '[The user sent a file]', '[用户发送了一个文件]'],
  ['sticker', { file_key: 'file_v2_d0bd' }, '[The user sent a sticker]', '[用户发送了贴纸]'],
  [
    'merge_forward',
    { content: 'Merged and Forwarded Message' },
    '[The user sent a message that cannot be shown: merge_forward]',
    '[用户发送了一条无法显示的消息：merge_forward]',
  ],
  ['interactive', { title: 'Card', elements: [[{ tag: 'text', text: 'One' }]] }, 'Card\nOne'],
])('a message of type %s with %j', (type, content, en, zh = en) => {
  // Reads anew on each call, so the second reading sees the changed language.
  const read = () => readFeishuMessage(type, JSON.stringify(content));
  expect(read()).toBe(en);
  setConfig('language', 'zh');
  expect(read()).toBe(zh);
});
