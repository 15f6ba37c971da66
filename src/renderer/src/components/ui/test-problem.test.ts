/*
 * Feeds messages of failed connection tests to `testProblem` and compares the problem it names.
 * The messages mix HTTP errors, network errors and the app's own failure texts. Each row stands
 * alone, as the function sees nothing but the message.
 */
import { expect, test } from 'vitest';

import { testProblem } from './test-problem';

// Some messages carry signs of two problems, and the earlier row of `SIGNS` wins: "HTTP 502: 504
// Gateway Timeout" also matches `Timeout`, but `server` stands before `connection`. The embedding
// refusal has a 401 without "HTTP" before it, so it matches `key` only after its reason has been
// put behind "HTTP ".
test.each([
  ['HTTP 401: Incorrect API key', 'key'],
  ['HTTP 400: API key not valid. Please pass a valid API key.', 'key'],
  ['Auth failed (HTTP 400): Incorrect API key provided: ab***yz.', 'key'],
  ['Authentication failed: HTTP 403', 'key'],
  ['Connection failed: The header "authorization" contains characters that no header can have', 'key'],
  ['The API key contains characters that no key can have', 'key'],
  ['TTS 合成失败: TTS API HTTP 404: Not Found', 'path'],
  ['There is no list of models at this address', 'path'],
  ['TTS 合成失败: TTS API sent a web page instead of audio', 'path'],
  ['There is a web page at this address, and no model (HTTP 200)', 'path'],
  ['There is a web page at this address, and no model (HTTP 502)', 'server'],
  ['unknown scheme', 'scheme'], // for "localhost:8080/v1"
  ['Connection failed: Invalid URL', 'scheme'], // for "api.example.com/v1"
  ['HTTP 502: 504 Gateway Timeout', 'server'],
  ['Connection failed: getaddrinfo ENOTFOUND api.exmaple.com', 'name'],
  ['Connection failed: getaddrinfo EAI_AGAIN api.example.com', 'connection'],
  ['TTS 合成失败: Timeout: no answer within 120 s', 'connection'],
  ['TTS 合成失败: connect ECONNREFUSED 127.0.0.1:1', 'connection'],
  ['The endpoint did not answer with a vector', 'vector'],
  ['SSL: wrong version number', 'secure'], // https:// for a server without it
  ['Connection failed: self-signed certificate in certificate chain', 'secure'],
  ['The operation was aborted due to timeout', 'connection'],
  ['Error: embedding 请求失败 401 Unauthorized: {}', 'key'],
  ['Error: embedding 请求超时（15s），请检查 baseURL 是否可达: https://api.example.com', 'connection'],
  ['Vault path not configured', undefined],
])('%j means a problem with the %s', (message, problem) => expect(testProblem(message)).toBe(problem));
