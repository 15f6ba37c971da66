import { endsWithin } from '../../shared/wait-at-most';
import { log } from '../logging/logger';
import { getVaultPath, setVaultPath } from './current-vault';
import { isVaultMissing } from './files/vault-folder';

/** Starts something that belongs to the open vault and returns how to stop it, which must work at any moment. */
export type VaultService = (vaultPath: string) => StopService;
type StopService = () => unknown;

/** A service that hangs must not keep the next vault from opening. */
const STOP_TIMEOUT_MS = 10_000;

const logger = log.scope('vault');

/**
 * The lifecycle of the open vault: its services start in the order of the list and stop in reverse order, each waiting
 * for the one before. There is never more than one vault open.
 */
export function createVaultServices(services: readonly VaultService[], stopTimeoutMs = STOP_TIMEOUT_MS) {
  let running: StopService[] = [];
  let stopping: Promise<void> | undefined;
  let newestRequest = 0;
  let chosenVault = '';
  let change: Promise<void> = Promise.resolve();
  /** The vault's folder was missing when the services started: its disk may come later than the program. */
  let isMissing = false;

  function start(service: VaultService, vaultPath: string): StopService {
    try {
      return service(vaultPath);
    } catch (error) {
      logger.error('A service of the vault did not start:', error);
      return () => {};
    }
  }

  async function stopAll(): Promise<void> {
    for (const stop of running.toReversed()) {
      try {
        const stopped = (async () => stop())();
        if (!(await endsWithin(stopTimeoutMs, stopped))) {
          logger.error('A service of the vault does not stop; going on without it:', stop.name);
        }
      } catch (error) {
        logger.error('A service of the vault failed to stop:', error);
      }
    }
    running = [];
  }

  async function replaceVault(vaultPath: string): Promise<void> {
    const request = ++newestRequest;
    chosenVault = vaultPath;
    isMissing = false; // the newest choice counts
    if (running.length > 0) {
      stopping ??= stopAll().finally(() => (stopping = undefined));
      await stopping;
      if (request !== newestRequest) return; // a vault that was chosen later takes its place
    }
    setVaultPath(vaultPath);
    isMissing = vaultPath !== '' && isVaultMissing(vaultPath);
    if (vaultPath) running = services.map((service) => start(service, vaultPath));
  }

  const open = (vaultPath: string): Promise<void> => (change = replaceVault(vaultPath));

  return {
    /** Whether this vault is open, or will be after the change under way. */
    isChosen: (vaultPath: string): boolean => vaultPath === chosenVault,
    /** Closes the open vault first. Of two quick calls only the later vault is opened. */
    open,
    close: (): Promise<void> => open(''),
    /** Resolves when no change of vault is under way. Opens a vault again whose folder was missing and is there now. */
    async settled(): Promise<void> {
      if (isMissing && !isVaultMissing(getVaultPath())) void open(getVaultPath());
      for (let seen; seen !== change;) await (seen = change);
    },
  };
}
