import { rm } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { commitAll, putUnderGit, signCommits, type TestRepository } from '../../e2e/harness/repository.ts';
import { type CloudProject, readUnit, writeUnit } from '../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, cutBefore, type Hindrance } from '../../stand-ins/cloud/cloud-server.ts';
import { saveText } from '../files/save-texts.ts';
import { keepNote } from '../git/replacing/change-note.ts';
import { openCopy } from './copy.ts';
import { publishFolder, readyForPublication } from './project-snapshot.ts';
import { claimFiles, letTeamWin, SyncPausedError } from './restored-files.ts';
import { syncTokens } from './token-sync.ts';

const place = (name: string) => `platforms/react/ds-lib/src/components/${name}/${name}.tsx`;
const PRIMITIVE = 'tokens/default/primitive.tokens.json';
/**
 * Three files that differ by one word: “first” gives “first Button\n”, “first Card\n” and a token
 * red with the value “first”. The token file is an object and not text, so loops over these
 * entries have to tell the two kinds apart.
 */
const version = (text: string) => ({
  [place('Button')]: `${text} Button\n`,
  [place('Card')]: `${text} Card\n`,
  [PRIMITIVE]: { red: { $value: text } },
});

let cloud: CloudServer;
let shared: CloudProject;
let copy: Awaited<ReturnType<typeof freshCopy>>;
let repository: TestRepository;

/**
 * Tokens go before components, and a rejection by the tokens keeps the components from being
 * synced at all. Only the result of the components is returned, so pushed, pulled and conflicts in
 * the expectations say nothing of tokens.
 */
const pass = async () => {
  await syncTokens(await openCopy(copy.folder.root, copy.config));
  return copy.sync();
};
/** As beside an application that brings a git of its own. */
const passWithoutGit = async () => {
  const path = process.env.PATH;
  // The project's folder becomes the only place in which programs are looked up, and it holds no
  // git. The old path has to be read before this, and it comes back even where the pass rejects,
  // or the git calls that follow in the test would fail too.
  vi.stubEnv('PATH', copy.folder.root);
  await pass().finally(() => vi.stubEnv('PATH', path));
};
/**
 * Covers the two components only. A case about tokens has to prove itself by other means, such as
 * the count of requests or a pass that doesn't reject.
 */
const sentNow = () => [readUnit(shared, 'Button')?.['Button.tsx'], readUnit(shared, 'Card')?.['Card.tsx']];

/** The first version is committed, the second one only with the team. */
beforeEach(async () => {
  await freshHome();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  cloud = await freshCloud();
  shared = cloud.addProject({ slug: 'northwind-ui' });
  // Git leaves the ignored folder alone, so neither a commit of everything nor a stash with
  // untracked files takes it along.
  copy = await freshCopy(cloud, shared, { '.gitignore': '.corvalen/\n', ...version('first') });
  await pass();
  repository = await putUnderGit(copy.folder);
  await signCommits(repository);
  await pass();
  // This version is sent but not committed. From here on “git checkout -- .” turns “second
  // Button\n”, which the team has, into “first Button\n”, which it had before.
  await copy.folder.lay(version('second'));
  await pass();
});

const git = (...args: string[]) => repository.run(...args);

// Each case has a name, the step that puts older files into the folder, and the step that undoes
// it. The first may run passes of its own, so long as none follows the moment at which the files
// are replaced.
test.for<[string, () => Promise<unknown>, () => Promise<unknown>]>([
  ['changes that are discarded', () => git('checkout', '--', '.'), () => copy.folder.lay(version('second'))],
  ['changes that are put aside', () => git('stash'), () => git('stash', 'pop')],
  [
    'a switch',
    async () => {
      // Once the second version is committed, HEAD~1 is the first one, and the switch replaces all
      // three files at once.
      await commitAll(repository, 'Second');
      await pass();
      await git('switch', '--quiet', '--create', 'older', 'HEAD~1');
    },
    () => git('switch', '--quiet', 'main'),
  ],
  [
    'a switch that one component tells of',
    async () => {
      await commitAll(repository, 'Second');
      // Only Card differs between the last two commits, so going back one turns “third Card\n”
      // into “second Card\n” and leaves Button and the token as they were. That one file has to be
      // enough to stop the pass.
      await copy.folder.lay({ [place('Card')]: 'third Card\n' });
      await commitAll(repository, 'Third');
      await pass();
      await git('switch', '--quiet', '--detach', 'HEAD~1');
    },
    () => git('switch', '--quiet', 'main'),
  ],
  [
    'one component in which a teammate had a part',
    async () => {
      await commitAll(repository, 'Second');
      writeUnit(shared, 'Card', { 'Card.tsx': 'their Card\n' });
      await pass();
      // The team's Card now has a teammate's text with an addition from here, and neither is
      // committed. The stash brings back “second Card\n”, which is older than both.
      await copy.folder.lay({ [place('Card')]: 'their Card, and mine\n' });
      await pass();
      await git('stash');
    },
    () => git('stash', 'pop'),
  ],
  [
    'one component that somebody has gone on with and committed before the next pass',
    async () => {
      await commitAll(repository, 'Second');
      writeUnit(shared, 'Card', { 'Card.tsx': 'second Card\ntheirs\n' });
      await pass();
      await git('checkout', '--', '.');
      // The edit is made on “second Card\n”, after the checkout has dropped the teammate's line.
      // Sending it would take “theirs” from the team, although the file is new and properly
      // committed.
      await copy.folder.lay({ [place('Card')]: 'second Card\nmine\n' });
      await commitAll(repository, 'Third');
    },
    () => copy.folder.lay({ [place('Card')]: 'second Card\ntheirs\n' }),
  ],
  [
    'one component of a teammate’s that was committed and reverted',
    async () => {
      await commitAll(repository, 'Second');
      writeUnit(shared, 'Card', { 'Card.tsx': 'their Card\n' });
      await pass();
      await commitAll(repository, 'Theirs');
      await pass();
      await git('revert', '--no-edit', 'HEAD');
    },
    () => git('revert', '--no-edit', 'HEAD'),
  ],
  [
    'a new file of a teammate’s that goes with them',
    async () => {
      // Gives the library unit a file that is committed and stays the same. What the stash takes
      // away is then just the teammate's new file, which git doesn't track yet; a plain stash
      // would leave it in place.
      await copy.folder.lay({ 'platforms/react/ds-lib/src/app.ts': 'app' });
      await commitAll(repository, 'Second');
      await pass();
      writeUnit(shared, 'library:src', { 'src/app.ts': 'app', 'src/hooks/open.ts': 'open' });
      await pass();
      await git('stash', '--include-untracked');
    },
    () => git('stash', 'pop'),
  ],
  [
    'one token that a teammate has changed',
    async () => {
      await commitAll(repository, 'Second');
      // A second copy of the same project plays the teammate. It syncs once to get the tokens,
      // changes red and syncs again, and the next pass brings “theirs” into the first copy without
      // a commit.
      const noor = await freshCopy(cloud, shared, {}, 'Noor Haddad');
      await syncTokens(await openCopy(noor.folder.root, noor.config));
      await noor.folder.lay({ [PRIMITIVE]: { red: { $value: 'theirs' } } });
      await syncTokens(await openCopy(noor.folder.root, noor.config));
      await pass();
      await git('checkout', '--', '.');
    },
    () => copy.folder.lay({ [PRIMITIVE]: { red: { $value: 'theirs' } } }),
  ],
  [
    'an unfinished merge',
    async () => {
      await commitAll(repository, 'Second');
      await git('switch', '--quiet', '--create', 'other', 'HEAD~1');
      await copy.folder.lay(version('third'));
      await commitAll(repository, 'Third');
      await git('switch', '--quiet', 'main');
      // Both branches changed the same lines, so git stops with a conflict and reports failure,
      // which is expected here. The folder is left in the middle of the merge until it is aborted.
      await git('merge', 'other').catch(() => {});
    },
    () => git('merge', '--abort'),
  ],
])('%s stop the sync until the files are back', async ([, replace, bringBack]) => {
  await replace();
  // Taken after the replacement, since several cases send other versions on the way there.
  const sent = sentNow();
  // Reading from the cloud is allowed while the sync is paused; anything but a GET counts as an
  // attempt to change something.
  const requests = () => cloud.plane.received.filter(({ method }) => method !== 'GET').length;
  const before = requests();
  // The second pass shows that a refusal isn't forgotten once it was reported. The sync on its own
  // shows that components are held back even where the tokens haven't stopped the pass first.
  for (const attempt of [pass, pass, copy.sync]) await expect(attempt()).rejects.toThrow(SyncPausedError);
  expect(requests()).toBe(before);
  await bringBack();
  // Files that are back count neither as an edit to send nor as something to fetch.
  expect(await pass()).toMatchObject({ pushed: [], pulled: [], conflicts: [] });
  expect(sentNow()).toEqual(sent);
});

test.each([false, true])(
  'a switch in the middle of a pass stops it (one broke off before: %s)',
  async (hasBrokenOff) => {
    await commitAll(repository, 'Second');
    await copy.folder.lay({ [place('Button')]: 'third Button\n' });
    await commitAll(repository, 'Third');
    await pass();
    writeUnit(shared, 'Card', { 'Card.tsx': 'third Card\n' });
    if (hasBrokenOff) {
      // The pass breaks off while it fetches the teammate's Card. The next one has to notice the
      // switch all the same, whatever the broken one has left behind.
      const connect = cloud.hinder('GET /blobs/:sha', cutBefore);
      await expect(copy.sync()).rejects.toThrow('could not be reached');
      connect();
    }
    const whileListed: Hindrance = async (answer) => {
      await git('switch', '--quiet', '--detach', 'HEAD~1');
      return answer();
    };
    // Git switches after the pass has begun and before it gets the list of components. Once only,
    // because HEAD~1 is relative: a second run would step back from the second version to the
    // first.
    cloud.hinder('GET /components', whileListed, { times: 1 });
    await expect(copy.sync()).rejects.toThrow(SyncPausedError);
    expect(sentNow()).toEqual(['third Button\n', 'third Card\n']);
    // The teammate's “third Card\n” was there to be fetched, but isn't written over files that
    // have just been switched.
    expect(await copy.folder.text(place('Card'))).toBe('second Card\n');
  },
);

test('files of a switch that a crash has interrupted go back before anything is sent', async () => {
  await commitAll(repository, 'Second');
  await pass();
  await git('switch', '--quiet', '--create', 'other');
  await copy.folder.lay(version('third'));
  await commitAll(repository, 'Third');
  await git('switch', '--quiet', 'main');
  const commits = (await git('rev-parse', 'main', 'other')).split('\n');
  // Lays down by hand what a switch from main to other would have noted. With just Button in its
  // third version, the folder looks as if the switch had stopped after one of three files.
  await keepNote(repository.repository, { target: 'other', commits, stash: '', own: [], ignored: [] });
  await copy.folder.lay({ [place('Button')]: 'third Button\n' });
  await expect(passWithoutGit()).rejects.toThrow('Git doesn’t answer');
  await pass();
  expect([await copy.folder.text(place('Button')), ...sentNow()]).toEqual([
    'second Button\n',
    'second Button\n',
    'second Card\n',
  ]);
});

test('where git can’t be asked, nothing that it may have put back is sent unless the designer says so', async () => {
  await commitAll(repository, 'Second');
  await copy.folder.lay(version('third'));
  await commitAll(repository, 'Third');
  await passWithoutGit();
  // A missing git alone doesn't stop the sync: files that are new to the team still go out. Only
  // the return to the second version, below, is refused.
  expect(sentNow()).toEqual(['third Button\n', 'third Card\n']);
  await git('switch', '--quiet', '--detach', 'HEAD~1');
  for (let times = 0; times < 2; times += 1) await expect(passWithoutGit()).rejects.toThrow('Git doesn’t answer');
  await claimFiles(await openCopy(copy.folder.root));
  await passWithoutGit();
  expect(sentNow()).toEqual(['second Button\n', 'second Card\n']);
});

test('the team’s versions win where the designer says so, and edits are copied', async () => {
  await git('checkout', '--', '.');
  await expect(pass()).rejects.toThrow(SyncPausedError);
  await copy.folder.lay({ [PRIMITIVE]: { red: { $value: 'mine' } } });
  await letTeamWin(await openCopy(copy.folder.root));
  // Called directly, since a pass drops the result of the tokens, and the folder with the copied
  // edits is named there.
  const { replacedIn } = await syncTokens(await openCopy(copy.folder.root, copy.config));
  expect(await copy.sync()).toMatchObject({ pushed: [], conflicts: [] });
  for (const [path, text] of Object.entries(version('second'))) {
    if (typeof text === 'string') expect(await copy.folder.text(path)).toBe(text);
    else expect(await copy.folder.json(path)).toEqual(text);
  }
  expect(await copy.folder.json(`${replacedIn}/${PRIMITIVE}`)).toEqual({ red: { $value: 'mine' } });
  expect(await pass()).toMatchObject({ pushed: [], pulled: [] });
});

test('a save on top of older files doesn’t make them the studio’s, until the designer says so', async () => {
  const saveCard = (text: string) => saveText(copy.folder.at(place('Card')), text);
  await git('checkout', '--', '.');
  await saveCard('first Card, changed\n');
  // Each of the three passes has to name another of the files concerned, the saved Card among
  // them.
  for (const name of ['Button', 'Card', 'red']) await expect(pass()).rejects.toThrow(name);
  // Button and the token are as the team has them again, so Card alone is left on its old ground.
  // Neither another save nor a commit settles that.
  await copy.folder.lay({ [place('Button')]: 'second Button\n', [PRIMITIVE]: { red: { $value: 'second' } } });
  await saveCard('first Card, changed again\n');
  await commitAll(repository, 'An agent’s run');
  await expect(pass()).rejects.toThrow(SyncPausedError);
  await claimFiles(await openCopy(copy.folder.root));
  await pass();
  expect(sentNow()).toEqual(['second Button\n', 'first Card, changed again\n']);
});

test('what the designer has made of a teammate’s work is asked about once', async () => {
  const layCard = async (text: string) => {
    await copy.folder.lay({ [place('Card')]: text });
    // Writes git's index even though nothing in it changes, so that git has been at work since the
    // last pass. Otherwise the edit would count as one made while git was idle, which is sent
    // without a question.
    await git('update-index', '--force-write-index');
  };
  await commitAll(repository, 'Second');
  writeUnit(shared, 'Card', { 'Card.tsx': 'second Card\ntheirs\n' });
  await pass();
  await layCard('second Card\nmine instead\n');
  await expect(pass()).rejects.toThrow(SyncPausedError);
  await claimFiles(await openCopy(copy.folder.root));
  await pass();
  // Both texts still lack the teammate's line and git's index is written each time, yet the answer
  // given once holds for them.
  for (const text of ['second Card\nmine instead\nmore\n', 'second Card\nmine instead\nmore\nand more\n']) {
    await layCard(text);
    await pass();
    expect(sentNow()).toEqual(['second Button\n', text]);
    await commitAll(repository, 'Mine');
  }
});

test('what hands a moved component on can be deleted and committed', async () => {
  // The pattern first matches at the end of the path, since the earlier “atoms/Card” is followed
  // by a slash. The result is “components/atoms/Card/Card.tsx”.
  const sorted = place('atoms/Card').replace('atoms/Card.tsx', 'Card.tsx');
  await rm(copy.folder.at(place('Card')));
  await copy.folder.lay({ [sorted]: 'second Card\n' });
  await pass();
  const left = place('Card').replace('Card.tsx', 'index.ts');
  expect(await copy.folder.text(left)).toContain('atoms/Card');
  await rm(copy.folder.at(left));
  await commitAll(repository, 'Moved');
  // There is nothing more to compare: the test fails if this pass rejects.
  await pass();
});

test('what a switch puts back outside the library isn’t published, whoever wins', async () => {
  const publish = async () => {
    const opened = await openCopy(copy.folder.root, copy.config);
    const ready = await readyForPublication(opened);
    // The preparation either ends the matter with an outcome of its own, such as “unsettled”, or
    // yields what the publication needs.
    return 'published' in ready ? ready : publishFolder(opened, ready);
  };
  await copy.folder.lay({ 'vite.config.ts': 'second' });
  await commitAll(repository, 'Second');
  await pass();
  expect(await publish()).toMatchObject({ published: true });
  const { snapshot } = shared;
  // The older commit doesn't have vite.config.ts, so the switch deletes it from the folder.
  await git('switch', '--quiet', '--create', 'older', 'HEAD~1');
  await expect(pass()).rejects.toThrow(SyncPausedError);
  expect(await publish()).toEqual({ published: false, reason: 'unsettled' });
  await letTeamWin(await openCopy(copy.folder.root));
  await pass();
  await copy.folder.lay({ 'notes.md': 'new' });
  // The first round publishes the new note, the second finds nothing left to publish. In both the
  // published vite.config.ts has to stay as it was before the switch.
  for (const published of [true, false]) {
    expect(await publish()).toMatchObject({ published });
    expect(shared.snapshot).toMatchObject({ 'vite.config.ts': snapshot?.['vite.config.ts'], 'notes.md': {} });
  }
  // A change made by hand after the switch is the designer's own again and replaces the published
  // file.
  await copy.folder.lay({ 'vite.config.ts': 'third' });
  expect(await publish()).toMatchObject({ published: true });
  expect(shared.snapshot?.['vite.config.ts']).not.toEqual(snapshot?.['vite.config.ts']);
});

test('an unfinished merge isn’t taken from under its maker', async () => {
  await git('checkout', '--', '.');
  await expect(pass()).rejects.toThrow(SyncPausedError);
  // This file is how git marks a merge under way. While it exists, the choice of the team's
  // versions changes nothing, and it isn't carried out later either: the next pass is paused again
  // and Button is still the first version.
  await copy.folder.lay({ '.git/MERGE_HEAD': await git('rev-parse', 'HEAD') });
  await letTeamWin(await openCopy(copy.folder.root));
  await rm(copy.folder.at('.git/MERGE_HEAD'));
  await expect(pass()).rejects.toThrow(SyncPausedError);
  expect(await copy.folder.text(place('Button'))).toBe('first Button\n');
});

test.for<[string, () => Promise<unknown>, string[]]>([
  [
    'one undone change',
    () => copy.folder.lay({ [place('Card')]: 'first Card\n' }),
    ['second Button\n', 'first Card\n'],
  ],
  [
    'one component that git has set back to what a teammate had sent',
    async () => {
      writeUnit(shared, 'Card', { 'Card.tsx': 'their Card\n' });
      await pass();
      await commitAll(repository, 'Second, and theirs');
      // Card goes from “their Card\n” to “third Card\n” and back by the checkout. What is lost is
      // the designer's own edit and not the teammate's work, unlike in the stash case above.
      await copy.folder.lay({ [place('Card')]: 'third Card\n' });
      await pass();
      await git('checkout', '--', '.');
    },
    ['second Button\n', 'their Card\n'],
  ],
  [
    'whatever an editor has set back while git was idle',
    () => copy.folder.lay(version('first')),
    ['first Button\n', 'first Card\n'],
  ],
  [
    'whatever the studio itself has set back',
    async () => {
      for (const [path, content] of Object.entries(version('first'))) {
        const text = typeof content === 'string' ? content : JSON.stringify(content);
        // Saved with an extra space first, so that the older text is reached through two saves by
        // the studio, the last of which only removes the space.
        await saveText(copy.folder.at(path), `${text} `);
        await saveText(copy.folder.at(path), text);
      }
    },
    ['first Button\n', 'first Card\n'],
  ],
  [
    'whatever the studio has set back once it was sent',
    async () => {
      const red = { $value: 'second' };
      const save = (tokens: object) => saveText(copy.folder.at(PRIMITIVE), JSON.stringify(tokens));
      await save({ red, blue: red, green: red });
      await pass();
      // Takes away blue and green, which leaves the tokens as they were sent before. The
      // components don't change, so the case rests on the pass not being paused.
      await save({ red });
      // As a look at git's status does.
      await git('update-index', '--force-write-index');
    },
    ['second Button\n', 'second Card\n'],
  ],
  [
    'what was committed without a connection',
    async () => {
      const connect = cloud.hinder('*', cutBefore);
      await copy.folder.lay(version('third'));
      await expect(pass()).rejects.toThrow();
      await commitAll(repository, 'Third');
      // The failure has to remain one of the connection, and the commit made meanwhile mustn't
      // turn it into a pause.
      for (let times = 0; times < 2; times += 1) await expect(pass()).rejects.toThrow('could not be reached');
      connect();
    },
    ['third Button\n', 'third Card\n'],
  ],
  [
    'a commit that was written anew',
    async () => {
      await commitAll(repository, 'Second');
      await pass();
      await copy.folder.lay(version('third'));
      // The amended commit takes the place of the one the last pass saw, which is no longer among
      // the ancestors of HEAD. The files are newer nonetheless, and so they are sent.
      await git('commit', '--quiet', '--all', '--amend', '--message', 'Third');
    },
    ['third Button\n', 'third Card\n'],
  ],
])('%s goes to the team', async ([, change, expected]) => {
  await change();
  await pass();
  expect(sentNow()).toEqual(expected);
});
