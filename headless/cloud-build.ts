/** Runs one build job of the control plane, without a window and without anybody to ask, and ends. */
import { setGlobalProxyFromEnv } from 'node:http';
import { dirname } from 'node:path';
import { failureText } from '../common/text/failure-text.ts';
import { withoutTrailingSlashes } from '../common/text/web-addresses.ts';
import { askUserWith } from '../lib/permissions/permission.ts';
import { withNetwork } from '../lib/process/network.ts';
import { closeEverything } from '../lib/process/quitting.ts';
import { putFirstOnPath } from '../lib/process/search-path.ts';
import { buildJobClient } from './build-job.ts';
import { runCloudBuild } from './build-run.ts';

const { CORVALEN_BUILD_API: address, CORVALEN_BUILD_TOKEN: token, CORVALEN_BUILD_WORKDIR: workdir } = process.env;
// The packages of the project run scripts of their own.
delete process.env.CORVALEN_BUILD_API;
delete process.env.CORVALEN_BUILD_TOKEN;

async function end(exitCode: number): Promise<never> {
  await closeEverything();
  process.exit(exitCode);
}

if (address && token) {
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.once(signal, () => void end(1));
  // Work in the background that fails unheard must not keep the job from its report.
  process.on('unhandledRejection', (reason) => console.error(reason));
  // The libraries' tools refuse an older Node.js, which the sandbox may have besides this one, and a login shell may
  // name first.
  process.env.SHELL = '/bin/false';
  putFirstOnPath(dirname(process.execPath), process.env);
  // The sandbox holds nothing but this project, and was made to run its build.
  askUserWith(async () => true);
  try {
    goThroughProxy(process.env);
    const job = buildJobClient({ controlPlaneUrl: withoutTrailingSlashes(address), token });
    await end((await runCloudBuild(job, workdir ?? '/workspace')) ? 0 : 1);
  } catch (error) {
    console.error(failureText(error));
    await end(1);
  }
}

/** With every request: a sandbox may have no other way out, not even to addresses that are its own elsewhere. */
function goThroughProxy(env: NodeJS.ProcessEnv): void {
  const { HTTPS_PROXY: proxy, HTTP_PROXY = env.http_proxy || proxy, NO_PROXY, no_proxy } = env;
  if (proxy) setGlobalProxyFromEnv({ ...withNetwork({ ...env, HTTP_PROXY }), NO_PROXY, no_proxy });
}
