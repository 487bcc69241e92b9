// What has to be settled before the first module of the application is loaded. In plain JavaScript: what Node needs to
// read TypeScript takes a quarter of a second to load, and compiled code that was kept does without it.
import { enableCompileCache } from 'node:module';
import { join } from 'node:path';

// A network disk that is away keeps the thread of every question to it, for minutes. Of the usual four, the recent
// projects on such a disk would leave none, and no other file could be read.
process.env.UV_THREADPOOL_SIZE ??= '16';

// An installation that can't be written to does without.
enableCompileCache(join(import.meta.dirname, '..', 'node_modules', '.cache', 'compiled'));

try {
  await import('./run.ts');
} catch (error) {
  // All else the application tells by itself. Virus scanners take single files away.
  console.error(error);
  const goesBack = await import('./version-before.mjs').then((way) => way.startVersionBefore()).catch(() => false);
  const { logStartFailure, tellOfFailure } = await import('./start-failure.ts');
  if (goesBack) logStartFailure(`The version before starts instead.\n\n${error.message}`);
  else await tellOfFailure(`A part of Corvalen is missing or damaged. Install it again.\n\n${error.message}`);
  process.exit(1);
}
