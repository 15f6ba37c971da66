import { findAIError } from './ai-errors';
import { fill, findFailure } from './failures';
import type { Language } from './types/settings';
import { codeOf, messageOf } from './values';

type Sentence = Record<Language, string>;

const OFFLINE: Sentence = {
  en: 'There is no connection. Check the address and the network.',
  zh: '无法连接。请检查地址和网络。',
};

export const INCOMPLETE_ADDRESS: Sentence = {
  en: 'This is not a complete address. It begins with http:// or https://.',
  zh: '地址不完整，应以 http:// 或 https:// 开头。',
};

/** What happened, and what to do next, for the codes in the errors of Node.js and the browser. */
const BY_CODE: [codes: RegExp, Sentence][] = [
  [/EISDIR: [^,]*, read/, { en: 'This is a folder', zh: '这是一个文件夹' }],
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
    /ENAMETOOLONG/,
    { en: 'This name is too long. Choose a shorter one.', zh: '名称过长，请换一个较短的名称。' },
  ],
  // Of Node alone: the browser trusts what the system trusts.
  [
    /SELF_SIGNED_CERT_IN_CHAIN|UNABLE_TO_\w+|self-signed certificate in certificate chain|unable to (?:get (?:local )?issuer|verify the first) certificate/,
    {
      en: 'Marigrove does not know who has signed the certificate of this address, as with the proxy of a company. Set NODE_EXTRA_CA_CERTS to the file of the signing certificate, and start Marigrove again.',
      zh: 'Marigrove 无法识别此地址证书的签发者，公司网络的代理常会如此。请将 NODE_EXTRA_CA_CERTS 设为签发证书的文件路径，然后重新启动 Marigrove。',
    },
  ],
  [
    /ERR_CERT_\w+|CERT_\w+|DEPTH_ZERO_\w+|self-signed certificate|certificate has expired|certificate's altnames/,
    {
      en: 'The certificate of this address is not valid. Check the address and the clock of this computer.',
      zh: '此地址的证书无效。请检查地址和本机时间。',
    },
  ],
  // Only at the end: endpoints answer "Invalid URL (POST /v1/chat)" to a complete address with a wrong path.
  [/Invalid URL$|Failed to parse URL|unknown scheme/, INCOMPLETE_ADDRESS],
  [
    /other side closed|socket hang up|(?<=^|: )terminated$/,
    {
      en: 'The connection was closed before the answer had come. Try again.',
      zh: '连接在收到回答前已关闭，请重试。',
    },
  ],
  [
    /ETIMEDOUT|ERR_(?:CONNECTION_)?TIMED_OUT|UND_ERR_\w*TIMEOUT/,
    { en: 'There was no answer in time. Try again later.', zh: '等待响应超时，请稍后重试。' },
  ],
  [
    /ENOTFOUND|EAI_AGAIN|ECONN\w+|EHOST\w+|ENET\w+|ERR_(?:NAME_|INTERNET_|CONNECTION_|ADDRESS_|NETWORK_|PROXY_)\w+|UND_ERR_SOCKET|net::ERR_\w+|ERR_FAILED|fetch failed|Failed to fetch/,
    OFFLINE,
  ],
];

/**
 * An error as a sentence for the person, in the language of the window. Use it wherever an error reaches somebody; the log
 * gets the error itself. An error that is in no table is one of ours, and says what happened.
 */
export const describeFailure = (error: unknown, language: Language): string => sayFailure(error, language);

/** What stands below an advice, which has explained the code of a system error already: "ECONNREFUSED 127.0.0.1:80". */
export const reportFailure = (error: unknown, language: Language): string =>
  sayFailure(error, language, (message) => SYSTEM_ERROR.exec(message)?.slice(1).join(''));

const SYSTEM_ERROR = /^(?:[a-z]+ )?(E[A-Z_]{3,})(?:: [^,]+, \w+)?( .+)?$/;

function sayFailure(
  error: unknown,
  language: Language,
  sayCode?: (message: string) => string | undefined,
): string {
  const message = messageOf(error);
  const ours = findFailure(message);
  if (ours) {
    const { reason, ...values } = ours.values;
    return fill(ours.row[language], { ...values, reason: reason && sayFailure(reason, language, sayCode) });
  }
  const refusal = findAIError(message);
  if (refusal) return refusal.message[language];
  const sentence = findByCode(error)?.[language];
  return (sentence && sayCode?.(message)) ?? sentence ?? withoutDetails(message);
}

/** The English sentence for an error, before its names are filled in. It ends in "." when it also says what to do next. */
export function findSentence(error: unknown): string | undefined {
  const ours = findFailure(messageOf(error));
  if (ours?.row.en === '{reason}') return findSentence(ours.values.reason);
  return ours?.row.en ?? findByCode(error)?.en;
}

/** Whether the network or the address is at fault. */
export const isOffline = (error: unknown): boolean => findByCode(error) === OFFLINE;

function findByCode(error: unknown): Sentence | undefined {
  const texts = [codeOf(error), withoutDetails(messageOf(error))];
  return BY_CODE.find(([codes]) => texts.some((text) => isNamed(codes, text)))?.[1];
}

/** A sentence of ours may end in the code that it explains, or in the JSON of a service that gave no reason. */
const withoutDetails = (message: string): string => message.replace(/ \([A-Z_\d]+\)$|: [[{]+"[^]*$/, '');

/** As a word of its own: a name may contain the same letters. */
const isNamed = (codes: RegExp, text: string): boolean => new RegExp(`\\b(?:${codes.source})\\b`).test(text);
