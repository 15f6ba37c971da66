/*
 * Maps each kind of failed connection test to advice that a person can act on, in both languages.
 * The keys name the kinds, and the words for an incomplete address come from a shared constant, so
 * that they read the same wherever it is used.
 */
import { INCOMPLETE_ADDRESS } from '../../../../../shared/describe-failure';

/**
 * Several kinds look alike and differ in the remedy: name means that the server's name was not
 * found, connection that nothing answers at the address, and secure that no secure connection
 * could be made.
 */
const en = {
  key: 'The provider refuses this key. Check that it was copied whole and is still valid.',
  scheme: INCOMPLETE_ADDRESS.en,
  path: 'There is no such service at this address. Check the address.',
  secure:
    'No secure connection to this address. Check whether it begins with http:// or https://, and the certificate of the server.',
  name: 'No server was found by this name. Check the address, and the network.',
  limit: 'This account has used up its limit or its credit. Check it with the provider, or try again later.',
  vector: 'This model sends no vectors. Choose an embedding model, or check the address of its provider.',
  server: 'The provider itself has a problem. Try again later.',
  connection:
    'Nothing answers at this address. Check the address and the network. A server on this computer has to be running.',
};

/**
 * A new kind needs its advice in both objects, or this one no longer matches its type.
 */
const zh: typeof en = {
  key: '供应商拒绝了此 API Key。请检查是否复制完整且仍然有效。',
  scheme: INCOMPLETE_ADDRESS.zh,
  path: '此地址没有对应的服务。请检查地址。',
  secure: '无法与此地址建立安全连接。请检查地址应以 http:// 还是 https:// 开头，以及服务器的证书。',
  name: '找不到此名称的服务器。请检查地址和网络。',
  limit: '此账户的额度或余额已用完。请到供应商处查看，或稍后再试。',
  vector: '此模型没有返回向量。请选择向量模型，或检查其供应商的地址。',
  server: '供应商自身出现问题。请稍后再试。',
  connection: '此地址没有响应。请检查地址和网络；如果是本机的服务，请确认它已启动。',
};

/** What a person can do about a failed connection test. */
export const TEST_PROBLEMS = { en, zh };
