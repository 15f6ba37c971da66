import { expect, test } from 'vitest';

import { shortReason } from './short-reason';

test.each([
  ['{"error":{"code":401,"message":"Incorrect\\nAPI key"}}', 'Incorrect API key'],
  ['{"error":"no credit"}', 'no credit'],
  ['{"code":7,"msg":"busy"}', 'busy'],
  ['{"detail":[{"loc":["body","model"],"msg":"Field required"}]}', 'Field required'],
  ['{"errCode":2003,"errMsg":"余额不足"}', '余额不足'],
  ['{"header":{"reqid":"x","code":45000030,"message":"resource not granted"}}', 'resource not granted'],
  ['{"error":"invalid_token","error_description":"Missing access token"}', 'Missing access token'],
  ['{"code":7}', '{"code":7}'],
  ['[{"error":{"message":"Not found"}}]', 'Not found'],
  [' plain \n words ', 'plain words'],
  [`<!DOCTYPE html><title>\n502 Bad Gateway</title>${'<p>x'.repeat(75_000)}`, '502 Bad Gateway'],
  ['<p>no title', ''],
  ['x'.repeat(300_000), `${'x'.repeat(200)}...`],
])('%.40j is told as %.40j', (body, reason) => expect(shortReason(body)).toBe(reason));
