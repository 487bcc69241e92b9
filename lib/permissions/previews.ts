import { join } from 'node:path';
import { KEY_BEGINNING, KEY_FILES } from '../../common/project/private-keys.ts';
import { SECRET_FILES } from '../../common/project/secret-files.ts';
import { getBundledEnv } from '../process/node-paths.ts';

const GUARD = join(import.meta.dirname, 'preview', 'guard.cjs').replaceAll('\\', '/');
const GIT_SETTINGS = '.git/config';

/**
 * The environment for whatever compiles a library's stories, or builds a page from them: none of these programs hands a
 * page a file with passwords or keys, nor one that lies outside of the project, nor has a page's wish write a file.
 */
export function previewEnvironment(projectRoot: string, base: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  // The login shell may have options of its own for Node.js.
  const env = getBundledEnv(base);
  const names = [...SECRET_FILES, ...KEY_FILES, GIT_SETTINGS].map((entry) =>
    entry.replaceAll('.', '\\.').replaceAll('/', '[\\\\/]').replaceAll('*', '[^\\\\/]*'),
  );
  return {
    ...env,
    NODE_OPTIONS: [`--require ${JSON.stringify(GUARD)}`, env.NODE_OPTIONS].filter(Boolean).join(' '),
    CORVALEN_PROJECT: projectRoot,
    CORVALEN_CLOSED_FILES: `(^|[\\\\/])(${names.join('|')})$`,
    CORVALEN_KEY_BEGINNING: KEY_BEGINNING.source,
  };
}
