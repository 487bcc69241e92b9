import http from 'node:http';

/** What every program has to reach without a proxy: the studio's own servers, and those of the user's tools. */
const OWN_ADDRESSES = ['localhost', '.localhost', '127.0.0.1', '::1'];
const PROXIES = ['http_proxy', 'HTTP_PROXY', 'https_proxy', 'HTTPS_PROXY'];

/**
 * The environment in which Node, and npm with it, goes out as the company's network asks: over its proxy, and with the
 * certificates that the system trusts. What the user has settled himself holds.
 */
export function withNetwork(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  // Most programs take a proxy without its "http://". Node ends at once with an address that it doesn't understand.
  const proxies = PROXIES.flatMap((name): [string, string][] => {
    const address = env[name]?.trim();
    return address ? [[name, address.includes('://') ? address : `http://${address}`]] : [];
  });
  const areSound = proxies.every(([, address]) => /^https?:$/.test(URL.parse(address)?.protocol ?? ''));
  // Programs differ in which spelling they read first.
  const direct = [env.no_proxy, env.NO_PROXY].flatMap((list = '') => list.split(/[\s,]+/).filter(Boolean));
  const NO_PROXY = direct.includes('*') ? '*' : [...new Set([...direct, ...OWN_ADDRESSES])].join(',');
  return {
    NODE_USE_SYSTEM_CA: '1',
    ...(areSound && { NODE_USE_ENV_PROXY: '1' }),
    ...env,
    ...(areSound && Object.fromEntries(proxies)),
    NO_PROXY,
    no_proxy: NO_PROXY,
  };
}

let undo = () => {};

/**
 * Sends this process's own requests over the environment's proxy. The system's certificates are a matter of the
 * command that started it (`--use-system-ca`): to load them later holds everything up.
 */
export function followProxyOf(env: NodeJS.ProcessEnv): void {
  const { NODE_USE_ENV_PROXY, ...settled } = withNetwork(env);
  undo();
  undo = NODE_USE_ENV_PROXY === '1' ? http.setGlobalProxyFromEnv(settled) : () => {};
}
