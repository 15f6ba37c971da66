import { Agent, getGlobalDispatcher, setGlobalDispatcher } from 'undici';
import { onTestFinished } from 'vitest';

/**
 * Fakes DNS for one test: every host name resolves to this machine, so that a fake server can act as any site. Returns
 * a function that gives the URL of a site.
 */
export function playNames(server: { address: string }): (hostname: string) => string {
  const real = getGlobalDispatcher();
  const agent = new Agent({
    connect: { lookup: (_name, _options, found) => found(null, [{ address: '127.0.0.1', family: 4 }]) },
  });
  setGlobalDispatcher(agent);
  onTestFinished(async () => {
    setGlobalDispatcher(real);
    await agent.destroy();
  });
  const { port } = new URL(server.address);
  return (hostname) => `http://${hostname}:${port}`;
}
