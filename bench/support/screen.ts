import { spawn } from 'node:child_process';
import { once } from 'node:events';

/** Starts a virtual display (Xvfb), for measurements that need windows to be drawn. */
export async function openScreen() {
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1400x900x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const failed = once(server, 'error').then(([cause]) => {
    throw new Error('This measurement needs Xvfb', { cause });
  });
  const [number] = await Promise.race([once(server.stdout, 'data'), failed]);
  return { display: `:${String(number).trim()}`, close: () => server.kill() };
}
