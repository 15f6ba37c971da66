const en = {
  key: 'The service refuses this key. Check that it was copied whole and is still valid.',
  path: 'There is no such service at this address. Check the address.',
  name: 'No server was found by this name. Check the address, and the network.',
  limit: 'The limit of this account is reached. Try again later.',
  server: 'The service itself has a problem. Try again later.',
  connection: 'The server does not answer. Check the network, and the address.',
};

const zh: typeof en = {
  key: '服务拒绝了此密钥。请检查密钥是否复制完整且仍然有效。',
  path: '此地址没有对应的服务。请检查地址。',
  name: '找不到此名称的服务器。请检查地址和网络。',
  limit: '此账户已达到使用上限。请稍后再试。',
  server: '服务自身出现问题。请稍后再试。',
  connection: '服务器没有响应。请检查网络和地址。',
};

/** What a person can do about a failed connection test. */
export const TEST_PROBLEMS = { en, zh };
