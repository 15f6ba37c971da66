export { AddressRefused, parseWebAddress, validateUrl } from './address-guard';
export { decodeText } from './decode-text';
export { failureMessage } from './failure-message';
export { fetchWithoutTimeout } from './fetch-without-timeout';
export { followWithinSite } from './follow-within-site';
export { hideSecrets } from './hide-secrets';
export { mayShareSecrets } from './may-share-secrets';
export { messageIn, shortReason } from './short-reason';
export { HttpAnswer, type HttpClient, type HttpRequest, RequestTimeout, sendRequest } from './send-request';
