import { networkInterfaces } from 'node:os';

import { startAgeing, startStopwatch } from '../../shared/stopwatch';

/** Small corrections of the clock are no suspension. */
const SUSPENDED_MS = 2000;

/**
 * Tells later whether the computer has changed its network or was suspended meanwhile. Connections from before may then be
 * dead without a sign of it.
 */
export function watchNetworkChange(): () => boolean {
  const before = ownAddresses();
  const age = startAgeing();
  const elapsed = startStopwatch(); // stands still while the computer is suspended
  return () => ownAddresses() !== before || age() - elapsed() > SUSPENDED_MS;
}

/** Without link-local ones, which come and go with each container. */
const ownAddresses = (): string =>
  Object.values(networkInterfaces())
    .flatMap((list = []) => list.map(({ address }) => address))
    .filter((address) => !/^fe80:/i.test(address))
    .join(' ');
