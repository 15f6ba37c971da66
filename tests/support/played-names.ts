import { Agent, getGlobalDispatcher, setGlobalDispatcher } from 'undici';
import { onTestFinished } from 'vitest';

/**
 * Lets every host name lead to this machine for one test, so that a played server can stand for any site. Answers the
 * address under which a site is reached.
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
