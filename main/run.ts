import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { failureText } from '../common/text/failure-text.ts';
import { AlreadyRunning } from '../desktop/running-shell.ts';
import { openDesktopShell } from '../desktop/shell.ts';
import { followProxyOf } from '../lib/process/network.ts';
import { closeEverything } from '../lib/process/quitting.ts';
import { APPLICATION_ROOT, applicationFolders } from './folders.ts';
import { BrokenInterface, startApplication } from './start.ts';
import { tellOfFailure } from './start-failure.ts';

const { version } = JSON.parse(readFileSync(join(APPLICATION_ROOT, 'package.json'), 'utf8')) as { version: string };
/** Written when a release is made; a checkout has none. */
const isPackaged = existsSync(join(APPLICATION_ROOT, 'release.json'));
const folders = applicationFolders();

// Work in the background that fails unheard must not end the application.
process.on('unhandledRejection', (reason) => console.error(reason));

let isQuitting = false;

/** Never waits for a start under way: it may hang, and closing takes the ground from under it. */
async function quit(exitCode = 0, told?: Promise<void>): Promise<void> {
  if (isQuitting) return;
  isQuitting = true;
  await closeEverything();
  await told;
  // An exit waits for every file that is being read, which takes minutes on a network disk that is away.
  for (let round = 0; isReading() && round < 10; round += 1) await wait(50);
  if (isReading()) process.kill(process.pid, 'SIGKILL');
  process.exit(exitCode);
}

const isReading = () => process.getActiveResourcesInfo().includes('FSReqPromise');

/** A fault of this version, which no browser or display that is missing can be. */
const isOwnFault = (error: unknown) =>
  error instanceof BrokenInterface ||
  ((error instanceof TypeError || error instanceof ReferenceError) && !Object.hasOwn(error, 'code'));

try {
  followProxyOf(process.env);
  const shell = await openDesktopShell({
    name: 'Corvalen',
    version,
    isPackaged,
    interfaceFolder: join(APPLICATION_ROOT, 'dist'),
    developmentAddress: process.env.CORVALEN_DEV_URL || undefined,
    folders,
  });
  shell.onLastWindowClosed(() => void quit());
  // The last one comes when the terminal that it was started in closes.
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP']) process.on(signal, () => void quit());
  await startApplication(shell);
} catch (error) {
  if (isOwnFault(error) && !isQuitting) {
    isQuitting = true;
    await closeEverything();
    // Whoever has loaded this knows what to do about a version that can't run.
    throw error;
  }
  if (!isQuitting) {
    const reason = failureText(error);
    console.error(reason);
    await quit(1, error instanceof AlreadyRunning ? undefined : tellOfFailure(reason));
  }
}
