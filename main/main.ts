import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { openDesktopShell } from '../desktop/shell.ts';
import { APPLICATION_ROOT, applicationFolders } from './folders.ts';
import { startApplication } from './start.ts';

const { version } = JSON.parse(readFileSync(join(APPLICATION_ROOT, 'package.json'), 'utf8')) as { version: string };

// Work in the background that fails unheard must not end the application.
process.on('unhandledRejection', (reason) => console.error(reason));

try {
  const shell = await openDesktopShell({
    name: 'Corvalen',
    version,
    // Written when a release is made; a checkout has none.
    isPackaged: existsSync(join(APPLICATION_ROOT, 'release.json')),
    interfaceFolder: join(APPLICATION_ROOT, 'dist'),
    developmentAddress: process.env.CORVALEN_DEV_URL || undefined,
    folders: applicationFolders(),
  });
  const application = startApplication(shell);
  const quit = async () => {
    await application.then(({ quit }) => quit()).catch(() => shell.close());
    process.exit(0);
  };
  shell.onLastWindowClosed(quit);
  // The last one comes when the terminal that it was started in closes.
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP']) process.on(signal, quit);
  await application;
} catch (error) {
  console.error((error as Error).message);
  process.exit(1);
}
