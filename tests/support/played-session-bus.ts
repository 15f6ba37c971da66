import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import {
  createBroker,
  defineInterface,
  sessionBus,
  type InterfaceDefinition,
  type MessageBus,
} from 'dbus-native';
import { onTestFinished } from 'vitest';

import { findProgram } from '../../src/platform/desktop/system/find-program';

/** Starts a private D-Bus session bus for one test, on which it can fake the services of a desktop. */
export async function startSessionBus() {
  const { address, stop } = findProgram('dbus-daemon') ? await startDaemon() : await startBroker();
  const connections: MessageBus[] = [];
  onTestFinished(async () => {
    await Promise.all(connections.map((bus) => bus.close()));
    stop();
  });
  return {
    address,
    stop,
    /** Offers one object under a well-known name, as a file manager or a panel does. */
    async play(name: string, path: string, definition: InterfaceDefinition) {
      const bus = sessionBus({ busAddress: address, plainValues: true });
      bus.connection.on('error', () => {});
      connections.push(bus);
      const played = defineInterface(definition);
      await bus.export(path, played);
      await bus.requestName(name, 0);
      return { bus, emit: played.emit };
    },
  };
}

async function startDaemon() {
  const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address=1'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const [line] = await once(daemon.stdout, 'data');
  return { address: String(line).trim(), stop: () => void daemon.kill() };
}

/** Fallback for machines without the daemon: the library's own broker is sufficient for these tests. */
async function startBroker() {
  const broker = createBroker();
  const socket = join(tmpdir(), `played-bus-${process.pid}-${Date.now()}`);
  const address = await new Promise<string>((resolve, reject) => {
    broker.listen({ socket }, (error, listening) => (error ? reject(error) : resolve(listening)));
  });
  return { address, stop: () => void broker.close() };
}
