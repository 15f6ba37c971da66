import { expect, test } from 'vitest';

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
test.each([
  ['text', { text: '@_user_1 Hello' }, '@_user_1 Hello'],
  [
    'post',
    post,
    'Beds\nLook, @Tom: [the plan](https://x.test/beds)[SMILE]\n[用户发送了一张图片]\n```\na := 1\n```',
  ],
  ['post', { title: '', content: [[{ tag: 'img', image_key: 'img_v2' }]] }, '[用户发送了一张图片]'],
  ['image', { image_key: 'img_v2_d0bd' }, '[用户发送了一张图片]'],
  ['file', { file_key: 'file_v2_d0bd', file_name: 'plan.pdf' }, '[用户发送了文件：plan.pdf]'],
  ['audio', { file_key: 'file_v2_d0bd', duration: 2000 }, '[用户发送了一个文件]'],
  ['sticker', { file_key: 'file_v2_d0bd' }, '[用户发送了贴纸]'],
  [
    'merge_forward',
    { content: 'Merged and Forwarded Message' },
    '[用户发送了一条无法显示的消息：merge_forward]',
  ],
  ['interactive', { title: 'Card', elements: [[{ tag: 'text', text: 'One' }]] }, 'Card\nOne'],
])('a message of type %s with %j', (type, content, text) => {
  expect(readFeishuMessage(type, JSON.stringify(content))).toBe(text);
});
