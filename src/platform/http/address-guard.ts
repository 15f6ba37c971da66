import { FAILURES, textOf } from '../../shared/failures';
/** Thrown for a blocked address. Callers must not retry it in another way, e.g. through a service that loads pages. */
export class AddressRefused extends Error {
  override name = 'AddressRefused';
}

const PRIVATE_IP_RANGES = [
  /^(10|127)\./,
  /^172\.(1[6-9]|2\d|3[01])\./,
  /^192\.168\./,
  /^0\./,
  /^169\.254\./, // link-local: on a rented server its access keys can be read there
];
/** Link-local and unique local addresses. */
const PRIVATE_IPV6 = /^\[f(?:e[89ab]|[cd][\da-f])[\da-f]:/;

/** Prevents server-side request forgery (SSRF): throws unless the text is an http(s) URL outside our network. */
export function validateUrl(address: string): void {
  const { hostname } = parseWebAddress(address);
  if (isInternal(hostname)) {
    throw new AddressRefused(textOf(FAILURES.internalAddress, { host: hostname }));
  }
}

export function parseWebAddress(address: string): URL {
  if (!URL.canParse(address)) throw new AddressRefused(textOf(FAILURES.invalidAddress, { address }));
  const url = new URL(address);
  if (!isWeb(url)) {
    throw new AddressRefused(textOf(FAILURES.unsupportedProtocol, { name: url.protocol }));
  }
  return url;
}

export const isWeb = ({ protocol }: URL): boolean => protocol === 'http:' || protocol === 'https:';

/** Expects the hostname of a parsed URL, in which "2130706433" and "127.1" have already become "127.0.0.1". */
function isInternal(hostname: string): boolean {
  const name = hostname.replace(/\.+$/, ''); // "localhost." is the same machine
  if (name === 'localhost' || /\.(localhost|local|internal)$/.test(name)) return true;
  if (name === '[::1]' || name === '[::]' || PRIVATE_IPV6.test(name)) return true;
  const ip = mappedIPv4(name) ?? name;
  return /^[\d.]+$/.test(ip) && PRIVATE_IP_RANGES.some((range) => range.test(ip));
}

/** Converts an IPv4-mapped IPv6 address: "[::ffff:7f00:1]" is 127.0.0.1. */
function mappedIPv4(name: string): string | undefined {
  const [, high, low] = /^\[::ffff:([\da-f]+):([\da-f]+)\]$/.exec(name) ?? [];
  if (!high || !low) return undefined;
  const groups = [parseInt(high, 16), parseInt(low, 16)];
  return groups.flatMap((group) => [group >> 8, group & 0xff]).join('.');
}
