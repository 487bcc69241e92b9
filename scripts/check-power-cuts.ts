/**
 * Takes the power away right after the studio has answered, and eight seconds later: by then the disk has the names of new
 * files, and not yet what they hold. All that was answered as saved has to be there afterwards, and the team must get no
 * empty file. Needs root, for disks of its own, and takes two minutes: `npm run check:power`.
 */
import assert from 'node:assert/strict';
import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir, uptime } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { CutOffWork } from '../e2e/harness/cut-off-studio.ts';
import { Project } from '../e2e/harness/project.ts';
import { commitAll, putUnderGit } from '../e2e/harness/repository.ts';
import { withCloud } from '../stand-ins/cloud/cloud.ts';
import { type CloudProject, readUnit, writeUnit } from '../stand-ins/cloud/cloud-project.ts';

/**
 * Milliseconds between the last answer and the cut. By default ext4 commits its journal about
 * every five seconds, while written data may wait some thirty seconds in memory; eight seconds
 * falls between the two.
 */
const MOMENTS = { 'right after the answer': 0, 'eight seconds later': 8000 };
const CARD = 'platforms/react/ds-lib/src/components/Card';
const STUDIO = fileURLToPath(new URL('../e2e/harness/cut-off-studio.ts', import.meta.url));
/** EXT4_IOC_SHUTDOWN with EXT4_GOING_FLAGS_NOLOGFLUSH: the disk keeps what it has got by now. */
const SHUT_DOWN = 'open(D, "<", $ARGV[0]) or die $!; my $how = pack("L", 2); ioctl(D, 0x8004587d, $how) or die $!';

/** A computer with a disk of its own, on which a project lies. */
class Computer {
  /**
   * The order of these fields matters, as each path is built from the one above. The folder lies
   * on the real disk and holds the image and, beside it, the mount point.
   */
  readonly #folder = mkdtempSync(join(tmpdir(), 'corvalen-power-'));
  readonly #disk = join(this.#folder, 'disk');
  readonly project = new Project(join(this.#disk, 'northwind'));
  readonly shared: CloudProject;
  readonly #config: CutOffWork['config'];
  /**
   * A studio may live on after its answer, and as long as it does, it can keep the disk from being
   * unmounted.
   */
  #running: ChildProcess[] = [];

  constructor(shared: CloudProject, config: CutOffWork['config']) {
    this.shared = shared;
    this.#config = config;
    const image = join(this.#folder, 'image');
    // An empty file stretched to 256 MiB takes hardly any real space until something is written to
    // it.
    writeFileSync(image, '');
    truncateSync(image, 256 * 1024 * 1024);
    execFileSync('mkfs.ext4', ['-q', image]);
    mkdirSync(this.#disk);
    this.#mount();
    // Only after mounting: a folder made earlier would lie hidden beneath the mounted disk.
    mkdirSync(join(this.#disk, 'home'));
  }

  /** Has a studio do something, and answers what it answers. */
  async studio(does: CutOffWork['does'], name = ''): Promise<Record<string, unknown>> {
    const work: CutOffWork = { does, name, projectRoot: this.project.root, config: this.#config };
    // HOME lies on the same disk, so what the studio keeps there is hit by the cut as well.
    const child = spawn(process.execPath, [STUDIO, JSON.stringify(work)], {
      env: { ...process.env, HOME: join(this.#disk, 'home') },
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    this.#running.push(child);
    // A studio that ends without a word would leave the wait for its output open for ever. This
    // stands in as an answer, in an array because `once` gives one too.
    const ended = once(child, 'exit').then(() => ['{"failure":"The studio has ended."}']);
    // The first piece of output is taken as the whole answer, so the studio has to write its JSON
    // in one go. Its end is not awaited: the power may go while it still runs.
    const [answer] = await Promise.race([once(child.stdout, 'data'), ended]);
    return JSON.parse(String(answer));
  }

  /** What was there long before. */
  async lay(files: Record<string, string | object>): Promise<void> {
    await this.project.lay(files);
    this.settle();
  }

  /**
   * Writes out this one file system. What was done before is then certain to survive, and only
   * what follows is at stake.
   */
  settle(): void {
    execFileSync('sync', ['-f', this.#disk]);
  }

  async cutPower(): Promise<void> {
    // The disk stops first, so nothing that a studio still writes can reach it. Node has no ioctl
    // of its own, hence Perl.
    execFileSync('perl', ['-e', SHUT_DOWN, this.#disk]);
    await this.#endStudios();
    // Unmounting fails while a process has files open there, so the studios have to be gone.
    // Mounting again replays the journal, as a start after a power cut would.
    execFileSync('umount', [this.#disk]);
    this.#mount();
    // This computer has been running all the time. After a real power cut, its start is later than any of the files.
    const before = Date.now() / 1000 - uptime() - 60;
    // One minute before this computer started: at second 100,000 with an uptime of 5,000, the
    // files get 94,940. A path whose times can't be set is passed over.
    for (const path of await this.project.files()) await utimes(this.project.at(path), before, before).catch(() => {});
  }

  /**
   * Unmounts before deleting; otherwise the deletion would go into the mounted disk and stumble
   * over the mount point.
   */
  async remove(): Promise<void> {
    await this.#endStudios();
    execFileSync('umount', [this.#disk]);
    rmSync(this.#folder, { recursive: true });
  }

  #mount(): void {
    execFileSync('mount', ['-o', 'loop', join(this.#folder, 'image'), this.#disk]);
  }

  /**
   * Takes the children out of the list, so a later call doesn't deal with them again.
   */
  async #endStudios(): Promise<void> {
    for (const child of this.#running.splice(0)) {
      // A child that has already ended sends no second `exit`, and waiting for it would never
      // finish.
      if (child.exitCode !== null || child.signalCode !== null) continue;
      // Listens before killing, so the event can't be missed. SIGKILL leaves the studio no chance
      // to tidy up or to write anything out.
      const end = once(child, 'exit');
      child.kill('SIGKILL');
      await end;
    }
  }
}

/** Each does something and answers how to look, after the power cut, whether it is still so. */
const WORKS: Record<string, (computer: Computer) => Promise<() => Promise<void>>> = {
  'a component that was made here': async (computer) => {
    await computer.studio('make', 'Card');
    const files = await textsIn(computer.project);
    const sent = readUnit(computer.shared, 'Card');
    return async () => {
      // Compared before the studio runs again, so it can't have repaired anything. The sync after
      // it must not carry damage to the team either.
      assert.deepEqual(await textsIn(computer.project), files);
      await computer.studio('sync');
      assert.deepEqual(readUnit(computer.shared, 'Card'), sent);
    };
  },
  'a component that has just arrived': async (computer) => {
    const sent = { 'Card.tsx': 'export const Card = 1;\n', 'Card.css': '.Card {}\n' };
    writeUnit(computer.shared, 'Card', sent, { spec: 'name: Card\n' });
    await computer.studio('sync');
    const files = await textsIn(computer.project);
    // The files came from the cloud this time, but once the sync has answered they have to be just
    // as durable as those made here.
    return async () => {
      assert.deepEqual(await textsIn(computer.project), files);
      await computer.studio('sync');
      assert.deepEqual(readUnit(computer.shared, 'Card'), sent);
    };
  },
  'a file that a teammate has taken away': async (computer) => {
    const files = { 'Card.tsx': 'export const Card = 1;\n', 'Card.css': '.Card {}\n' };
    writeUnit(computer.shared, 'Card', files);
    await computer.studio('sync');
    // The first arrival is on the disk for certain, so only the removal can be lost.
    computer.settle();
    const { 'Card.css': _, ...left } = files;
    writeUnit(computer.shared, 'Card', left);
    await computer.studio('sync');
    return async () => {
      // If the cut brings `Card.css` back, the sync must not take it for a new file and send it to
      // the team again. Only the cloud's side is compared.
      await computer.studio('sync');
      assert.deepEqual(readUnit(computer.shared, 'Card'), left);
    };
  },
  'a component that another program has written anew': async (computer) => {
    await computer.studio('make', 'Card');
    const files = await textsIn(computer.project);
    const sent = readUnit(computer.shared, 'Card');
    // The first version is durable, with all that the studio knows about it; only the rewriting
    // below is at stake.
    computer.settle();
    // As git does in a terminal.
    for (const path of await computer.project.files(CARD)) {
      // Deleted and created anew with the same bytes, not overwritten: after the cut the name may
      // be there with nothing in it.
      const file = join(computer.project.at(CARD), path);
      const text = await readFile(file);
      await rm(file);
      await writeFile(file, text);
    }
    return async () => {
      // The sync comes before the comparison here, since nobody vouched for what the other program
      // wrote. An emptied file must not reach the cloud, and has to be whole again afterwards.
      const answer = await computer.studio('sync');
      assert.deepEqual(readUnit(computer.shared, 'Card'), sent);
      assert.deepEqual(await textsIn(computer.project), files, JSON.stringify(answer));
    };
  },
  'changes that have moved along to another branch': async (computer) => {
    const { run } = await twoBranches(computer);
    // `a.json` is the same on both branches, so the change can move along; `new/b.json` is not
    // known to git yet.
    await computer.lay({ 'a.json': 'mine', 'new/b.json': 'mine' });
    assert.deepEqual(await computer.studio('stash and switch', 'side'), { ok: true });
    return async () => {
      const { branch, changedFiles } = await computer.studio('look at git');
      // Git names an untracked folder as a whole, hence `new/` and not the file in it.
      assert.deepEqual([branch, changedFiles], ['side', ['a.json', 'new/']]);
      assert.deepEqual(
        await Promise.all(['a.json', 'new/b.json', 'c.json'].map((path) => computer.project.text(path))),
        ['mine', 'mine', 'side'],
      );
      // Without the dangling objects, which a dropped stash may leave behind, `git fsck` prints
      // nothing if every object is whole.
      assert.equal(await run('fsck', '--no-dangling'), '');
    };
  },
  'changes that wait for the way back': async (computer) => {
    await twoBranches(computer);
    // `c.json` differs between the branches, so this change can't simply move along and has to
    // wait in the stash.
    await computer.lay({ 'c.json': 'mine', 'new/b.json': 'mine' });
    assert.deepEqual(await computer.studio('stash and switch', 'side'), { ok: true, stashKept: true });
    return async () => {
      const { branch, stashed } = await computer.studio('look at git');
      assert.deepEqual([branch, (stashed as object[] | undefined)?.length], ['side', 1]);
      // The stash has to be more than listed: going back must bring out both files, the untracked
      // one included.
      assert.deepEqual(await computer.studio('stash and switch', 'main'), { ok: true, stashReturned: true });
      assert.deepEqual(
        [await computer.project.text('c.json'), await computer.project.text('new/b.json')],
        ['mine', 'mine'],
      );
    };
  },
  'a commit': async (computer) => {
    const { run } = await twoBranches(computer);
    // `lay` settles the disk, so the edit itself is durable and only the commit is at stake.
    await computer.lay({ 'a.json': 'mine' });
    await computer.studio('commit', 'Mine');
    return async () => {
      // Three separate losses are looked for: the branch's new tip, the content of the committed
      // file, and an index that agrees with both.
      assert.equal(await run('log', '-1', '--format=%s'), 'Mine');
      assert.equal(await run('show', 'HEAD:a.json'), 'mine');
      assert.equal(await run('status', '--porcelain'), '');
    };
  },
};

/**
 * Leaves out the two folders at the project's root that hold bookkeeping, which may change without
 * any loss to the user.
 */
const textsIn = async (project: Project): Promise<Record<string, string>> => {
  const paths = (await project.files()).filter((path) => !/^(\.corvalen|\.git)\//.test(path));
  return Object.fromEntries(await Promise.all(paths.map(async (path) => [path, await project.text(path)] as const)));
};

/** "side" has another `c.json`; on "main". */
async function twoBranches(computer: Computer) {
  // On `main`, `c.json` holds "main"; on `side`, "side". `a.json` is "a" on both, which lets the
  // works choose between a change that fits and one that conflicts.
  await computer.lay({ 'a.json': 'a', 'c.json': 'main' });
  const here = await putUnderGit(computer.project);
  await here.run('checkout', '-q', '-b', 'side');
  await computer.lay({ 'c.json': 'side' });
  await commitAll(here, 'Side');
  await here.run('checkout', '-q', 'main');
  // The last checkout is made durable too, so a failure later belongs to the work itself.
  computer.settle();
  return here;
}

// Windows has no `getuid`; the call then gives undefined, which isn't 0 either.
if (process.getuid?.() !== 0 || process.platform !== 'linux') {
  console.error('This makes disks of its own, which only root on Linux may do: sudo npm run check:power');
  process.exit(1);
}
const cloud = withCloud();
await cloud.plane.start();
/**
 * Known outside the loop, so that a signal can still unmount the disk of the current round.
 */
let running: Computer | undefined;
for (const signal of ['SIGINT', 'SIGTERM']) {
  process.once(signal, () => void running?.remove().finally(() => process.exit(1)));
}
try {
  // Seven works at two moments make fourteen rounds, each with a fresh disk and project, so no
  // damage is carried over.
  for (const [work, begin] of Object.entries(WORKS)) {
    for (const [moment, delay] of Object.entries(MOMENTS)) {
      const shared = cloud.addProject({ slug: 'northwind' });
      const config = {
        controlPlaneUrl: cloud.address,
        token: cloud.openStudio('Mira'),
        projectKey: String(shared.uuid),
      };
      const computer = new Computer(shared, config);
      running = computer;
      try {
        await computer.lay({ 'platforms/platforms.json': { active: 'react', platforms: ['react'] } });
        const look = await begin(computer);
        // Counts from the moment the work has returned its way of looking, not from its start.
        await wait(delay);
        await computer.cutPower();
        await look();
        console.log(`✓ ${work}, ${moment}`);
      } catch (error) {
        // The round counts as failed, and the others still run.
        console.error(`✗ ${work}, ${moment}: ${(error as Error).message}`);
        process.exitCode = 1;
      } finally {
        // Also after a failure, or the disk would stay mounted when the script has ended.
        await computer.remove();
      }
    }
  }
} finally {
  await cloud.plane.stop();
}
