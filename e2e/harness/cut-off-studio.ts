/**
 * A studio that does one thing, answers, and then runs on until it is killed: its only argument says what, as JSON. Each
 * start is a process of its own, as after a start of the computer.
 */
import type { TransportConfig } from '../../lib/cloud/project-requests.ts';
import { writeComponentFiles } from '../../lib/components/component-store.ts';
import { writeSpec } from '../../lib/components/spec-store.ts';
import { switchGitBranch } from '../../lib/git/branches.ts';
import { commit } from '../../lib/git/commits.ts';
import { openRepository } from '../../lib/git/git-command.ts';
import { status } from '../../lib/git/status.ts';
import { openCopy } from '../../lib/sync/copy.ts';
import { syncComponents } from '../../lib/sync/sync-pass.ts';

export interface CutOffWork {
  does: 'make' | 'sync' | 'stash and switch' | 'commit' | 'look at git';
  projectRoot: string;
  config: TransportConfig;
  /** The new component's, or the branch's. */
  name?: string;
}

const { does, projectRoot, config, name = '' }: CutOffWork = JSON.parse(process.argv[2] as string);
const sync = async () => syncComponents(await openCopy(projectRoot, config));

const works: Record<CutOffWork['does'], () => Promise<unknown>> = {
  make: async () => {
    await writeSpec(projectRoot, name, `name: ${name}\nintent: Made by hand\n`);
    await writeComponentFiles(projectRoot, {
      name,
      tsx: `export const ${name} = 1;\n`,
      css: `.${name} {}\n`,
      stories: '',
    });
    return sync();
  },
  sync,
  'stash and switch': () => switchGitBranch(openRepository(projectRoot), name, true),
  commit: () => commit(openRepository(projectRoot), name),
  'look at git': () => status(openRepository(projectRoot)),
};

const answer = await works[does]().catch((error: Error) => ({ failure: error.message }));
process.stdout.write(`${JSON.stringify(answer)}\n`);
setInterval(() => {}, 60_000);
