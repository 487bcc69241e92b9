import { beforeEach, expect, test } from 'vitest';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { gitState, setAuthor } from '../../git/git-state.ts';
import { gitWork } from '../../git/panel/git-work.ts';
import { project } from '../../workspace/project.ts';
import { settings } from '../../workspace/settings.ts';
import { commitRun } from './auto-commit.ts';

let branch: string;
let mode: string;
let done: string[];

beforeEach(() => {
  mode = 'enabled';
  done = [];
  project.set({ root: '/project' });
  settings.set({ gitAutoCommit: true });
  standInDesktop({
    // A default branch with an unusual name shows that `trunk` is treated like `main` and
    // `master`.
    gitStatus: () => ({ available: true, initialized: true, branch, defaultBranch: 'trunk' }),
    gitProjectModeGet: () => ({ mode }),
    gitBranches: () => ({ branches: [] }),
    gitCreateBranch: ({ branch: name }: { branch: string }) => {
      done.push(`branch ${name}`);
      // The attempt is recorded even when it is refused, so the "Taken" case expects both the
      // branch and the commit that follows on the old one.
      return name.includes('taken') ? { ok: false, error: 'It exists' } : { ok: true };
    },
    gitCommit: ({ message }: { message: string }) => {
      done.push(message);
      return { ok: true, sha: '1', message };
    },
  });
});

// For "Create recipe Login Form" the first word is cut off and the rest becomes
// `recipe-login-form`. The last case has "Create" in the middle, which does not make it new work.
test.each([
  ['main', 'Create recipe Login Form', ['branch component/recipe-login-form', 'Create recipe Login Form']],
  ['master', 'Create Button', ['branch component/button', 'Create Button']],
  ['trunk', 'Create Button', ['branch component/button', 'Create Button']],
  ['main', 'Create Taken', ['branch component/taken', 'Create Taken']],
  ['x', 'Create Button', ['Create Button']],
  ['main', 'Update Button: Create a border', ['Update Button: Create a border']],
])('on %s, "%s" is committed', async (now, summary, steps) => {
  branch = now;
  await commitRun(summary);
  expect(done).toEqual(steps);
});

test.each([
  ['the project leaves its repository alone', () => (mode = 'disabled')],
  ['the designer commits by hand', () => settings.set({ gitAutoCommit: false })],
])('nothing is committed while %s', async (_, decide) => {
  branch = 'main';
  decide();
  await commitRun('Create Button');
  expect(done).toEqual([]);
});

test('without a name for the author the panel asks for one, and then commits', async () => {
  branch = 'x';
  let author: object | null = null;
  standInDesktop({
    gitStatus: () => ({ available: true, initialized: true, branch }),
    gitProjectModeGet: () => ({ mode }),
    gitBranches: () => ({ branches: [] }),
    gitCommit: ({ message }: { message: string }) => {
      // Refused before anything is recorded, so `done` ends with the one commit that succeeded.
      if (!author) return { ok: false, error: 'Tell me who you are', needsAuthor: true };
      done.push(message);
      return { ok: true, sha: '1', message };
    },
    gitSetAuthor: (given: object) => {
      author = given;
      return { ok: true };
    },
  });
  await commitRun('Create Button');
  expect(gitState.get().panelOpen).toBe(true);
  const { help } = gitWork.get();
  // `after` sets the author and then runs the commit that was put off, without a second call to
  // `commitRun`.
  if (help?.about === 'author') await help.after(() => setAuthor({ name: 'Ada', email: 'ada@example.org' }));
  expect(done).toEqual(['Create Button']);
});
