import type { Language } from './types/settings';
import { FOREIGN_PROPERTIES, NOT_UTF8 } from './unwritable-note';
import { codeOf, messageOf } from './values';

type Sentence = Record<Language, string>;

const OFFLINE: Sentence = {
  en: 'There is no connection. Check the address and the network.',
  zh: '无法连接。请检查地址和网络。',
};

/** What happened, and what to do next, for the codes in the errors of Node.js and the browser. */
const SENTENCES: [codes: RegExp, Sentence][] = [
  [
    /There is no page at this address/,
    { en: 'There is no page at this address. Check it.', zh: '此地址没有网页。请检查地址。' },
  ],
  [
    /The site has a problem of its own/,
    { en: 'The site has a problem of its own. Try again later.', zh: '该网站暂时出现故障，请稍后重试。' },
  ],
  [
    /The site does not show this page to programs/,
    {
      en: 'The site does not show this page to programs. Copy its text from your browser.',
      zh: '该网站不允许程序读取此网页。请在浏览器中复制其内容。',
    },
  ],
  [/There is no text on this page/, { en: 'There is no text on this page.', zh: '此网页上没有文字。' }],
  [
    /This is no page to read/,
    {
      en: 'There is no web page at this address but another kind of file.',
      zh: '此地址不是网页，而是其他类型的文件。',
    },
  ],
  [
    /(?:Loading|Reading) the page timed out|The page takes too long to read/,
    { en: 'The page took too long. Try again later.', zh: '网页加载超时，请稍后重试。' },
  ],
  [
    /This file may not be read/,
    {
      en: 'Marigrove may not read this file. Check its rights.',
      zh: '没有读取权限。请检查文件的权限。',
    },
  ],
  [/ENOENT/, { en: 'This file or folder no longer exists.', zh: '此文件或文件夹已不存在。' }],
  [
    /ENOTDIR|EISDIR|EEXIST|ENOTEMPTY/,
    {
      en: 'Something else already has this name. Choose another one.',
      zh: '已有同名的文件或文件夹，请换一个名称。',
    },
  ],
  [
    /(?:connect|getaddrinfo) (?:EACCES|EPERM)/,
    {
      en: 'This computer does not allow the connection. Check its firewall.',
      zh: '本机不允许此连接。请检查防火墙设置。',
    },
  ],
  [
    /EACCES|EPERM|EROFS|SQLITE_CANTOPEN|SQLITE_READONLY\w*/,
    {
      en: 'Marigrove may not write here. Check the rights of the folder.',
      zh: '没有写入权限。请检查文件夹的权限。',
    },
  ],
  [
    /ENOSPC|EDQUOT|SQLITE_FULL|SQLITE_IOERR_SHMSIZE|database or disk is full/,
    { en: 'The disk is full. Make room and try again.', zh: '磁盘已满。请清理空间后重试。' },
  ],
  [
    /EBUSY|ETXTBSY|SQLITE_BUSY|database is locked/,
    {
      en: 'Another program is using this file. Close it and try again.',
      zh: '此文件正被其他程序使用。请关闭后重试。',
    },
  ],
  [
    new RegExp(NOT_UTF8),
    {
      en: 'This note is not stored as UTF-8 text, so nothing can be written into it here.',
      zh: '此笔记不是 UTF-8 文本，无法在此写入内容。',
    },
  ],
  [
    new RegExp(FOREIGN_PROPERTIES),
    {
      en: 'The properties of this note are written in a form that cannot be changed here.',
      zh: '此笔记的属性采用了无法在此修改的写法。',
    },
  ],
  [
    /This file is too large to be shown/,
    {
      en: 'This file is too large to be shown here. Open it with another program.',
      zh: '文件过大，无法在此显示。请用其他程序打开。',
    },
  ],
  [
    /Path outside vault/,
    {
      en: 'This file or folder lies outside the vault. Choose one inside it.',
      zh: '此文件或文件夹不在知识库内。请选择知识库内的文件或文件夹。',
    },
  ],
  [
    /ENAMETOOLONG/,
    { en: 'This name is too long. Choose a shorter one.', zh: '名称过长，请换一个较短的名称。' },
  ],
  [
    /ERR_CERT_\w+|CERT_\w+|SELF_SIGNED_\w+|UNABLE_TO_VERIFY_\w+/,
    {
      en: 'The certificate of this address is not valid. Check the address and the clock of this computer.',
      zh: '此地址的证书无效。请检查地址和本机时间。',
    },
  ],
  [
    /ETIMEDOUT|ERR_(?:CONNECTION_)?TIMED_OUT|UND_ERR_\w*TIMEOUT/,
    { en: 'There was no answer in time. Try again later.', zh: '等待响应超时，请稍后重试。' },
  ],
  [
    /ENOTFOUND|EAI_AGAIN|ECONN\w+|EHOST\w+|ENET\w+|ERR_(?:NAME_|INTERNET_|CONNECTION_|ADDRESS_|NETWORK_|PROXY_)\w+|UND_ERR_SOCKET|net::ERR_\w+|fetch failed|Failed to fetch/,
    OFFLINE,
  ],
];

/**
 * An error as a sentence for the person, in the language of the window. Use it wherever an error reaches somebody; the log
 * gets the error itself. An error without a known code is one of ours, and says what happened.
 */
export function describeFailure(error: unknown, language: Language): string {
  const message = messageOf(error);
  const [, vault] = /^The vault folder cannot be found: (.+)$/.exec(message) ?? [];
  if (vault) return missingVault(vault)[language];
  // A sentence of ours may end in the code that it explains, or in the JSON of a service that gave no reason.
  const sentence = message.replace(/ \([A-Z_\d]+\)$|: [[{]+"[^]*$/, '');
  const known = SENTENCES.find(([codes]) => [codeOf(error), sentence].some((text) => isNamed(codes, text)));
  if (known) return known[1][language];
  const translated = language === 'zh' && IN_CHINESE.find(([start]) => sentence.startsWith(start));
  return translated ? translated[1] : sentence;
}

/** Errors of model calls and tasks. They are thrown in English, because other code recognises them by their text. */
const IN_CHINESE: [start: string, sentence: string][] = [
  [
    'Network connection lost in the middle of the answer',
    '回答尚未结束，网络连接已断开。已收到的内容已保留，请重新发送。',
  ],
  ['Network connection lost', '网络连接已断开。请重试。'],
  ['Network silence', '模型长时间没有响应。请重试，或换一个模型。'],
  ['The model sent an empty answer', '模型返回了空的回答。请重新发送，或换一个模型。'],
  ['No API key is set for this model', '此模型尚未设置 API Key。请在「设置 → 供应商」中填写。'],
  ['No model is set up', '尚未配置模型。请在设置中添加供应商和模型。'],
  [
    'There is a web page at this address, and no model',
    '此地址是网页，不是模型接口。请检查供应商的 API 地址，通常以 /v1 结尾。',
  ],
  [
    'The conversation is too long for this model',
    '对话过长，压缩后仍超出此模型的上下文窗口。请开始新对话，或选择上下文窗口更大的模型。',
  ],
  [
    'The tools alone fill most of what this model can read',
    '仅工具说明就占满了该模型的大部分上下文。请换用上下文窗口更大的模型。',
  ],
  ['Invalid cron expression', 'Cron 表达式无效。'],
  ['Interval must be at least', '间隔至少为 1 分钟。'],
  ['One-shot time must be in the future', '一次性任务的时间必须晚于现在。'],
  ['Job execution timed out', '任务运行时间过长，已停止。'],
];

const missingVault = (path: string): Sentence => ({
  en: `${path} cannot be found. It may have been moved, or its drive is not connected. Nothing in it was changed.`,
  zh: `找不到 ${path}。它可能已被移动，或所在磁盘未连接。其中的内容没有改动。`,
});

/** As a word of its own: a name may contain the same letters. */
const isNamed = (codes: RegExp, text: string): boolean => new RegExp(`\\b(?:${codes.source})\\b`).test(text);
