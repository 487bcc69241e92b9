/*
 * Races an editor's save against files.write, round after round in one project, and checks that no
 * saved text vanishes: it must still be in its place or lie among the replaced files. The rounds
 * only collect the texts that gave way; the copies are read once, after the last round.
 */
import { randomInt } from 'node:crypto';
import { rename, writeFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { freshHome, freshProject } from '../../e2e/harness/project.ts';
import { openLibrary } from './library.ts';
import { ReplacedFiles } from './replaced-files.ts';

const SAVES = Number(process.env.SAVES ?? 60);
const BUTTON = 'platforms/react/ds-lib/src/components/Button';

/**
 * Puts another file in the path's place, where writeFile alone refills the one that is there.
 */
async function saveBeside(path: string, text: string): Promise<void> {
  await writeFile(`${path}~`, text);
  await rename(`${path}~`, path);
}

/** `SAVES=500 vitest run lib/library/saves-meanwhile` tries more. */
test.each([
  { how: 'in the file', save: writeFile, file: 'Button.tsx' },
  { how: 'beside the file', save: saveBeside, file: 'Button.tsx' },
  { how: 'in a file that goes', save: writeFile, file: 'Button.css' },
])('an editor that writes $how loses no save to a version that lands', async ({ save, file }) => {
  await freshHome();
  const folder = await freshProject({ 'platforms/platforms.json': { active: 'react', platforms: ['react'] } });
  const path = `${BUTTON}/${file}`;
  const gaveWay: string[] = [];
  for (let count = 0; count < SAVES; count += 1) {
    await folder.lay({ [path]: `before ${count}` });
    // Each round is a second later, so its folder gets a name of its own; 60 rounds span a minute,
    // too little for one to be removed as old.
    const replaced = new ReplacedFiles(folder.root, () => count * 1000);
    const { files } = await openLibrary({ projectRoot: folder.root, replaced }, 'react');
    const expected = files.look('Button');
    const own = `mine ${count}.`;
    // Waits 0 to 7 ms, so that the save can fall before, during or after the write.
    const saved = wait(randomInt(8)).then(() => save(folder.at(path), own));
    // The version has no Button.css, so in the third case the file being saved is one that the
    // write removes.
    await files.write('Button', { 'Button.tsx': `theirs ${count}` }, { expected, isInCloud: () => true });
    await saved;
    if ((await folder.text(path).catch(() => '')) !== own) gaveWay.push(own);
  }
  const kept = await Promise.all(
    (await folder.files('.corvalen/replaced')).map((one) => folder.text(`.corvalen/replaced/${one}`)),
  );
  expect(gaveWay.filter((own) => !kept.includes(own))).toEqual([]);
  expect((await folder.files(BUTTON)).filter((one) => one.endsWith('.tmp'))).toEqual([]);
});
