import type { TEST_PROBLEMS } from '../settings/texts/test-problems';

/** Signs of a problem in the message of a failed connection test; the first matching row applies. */
const SIGNS: [RegExp, keyof typeof TEST_PROBLEMS.en][] = [
  [/(HTTP|请求失败) (401|403)|Auth failed|api key not valid|no (header|key) can have/i, 'key'],
  [/(HTTP|请求失败) (402|429)/, 'limit'],
  [/(HTTP|请求失败) 5\d\d/, 'server'],
  [/Invalid URL|unknown scheme/, 'scheme'],
  [/(HTTP|请求失败) (404|405|410)|no list of models|web page|bad port|Redirected/, 'path'],
  [/answer with a vector/, 'vector'],
  [/SSL|certificate/, 'secure'],
  [/ENOTFOUND/, 'name'],
  [
    /ECONN|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|TIMEDOUT|Timeout|due to timeout|请求超时|网络错误|closed/,
    'connection',
  ],
];

/** Undefined when the message has to speak for itself. */
export const testProblem = (message: string) => SIGNS.find(([sign]) => sign.test(message))?.[1];
