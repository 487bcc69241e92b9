/** Two people have changed a component or a recipe at once, and the agent makes one version out of both. */
import type { ComparedFile, FileSide, UnitContents } from '../../common/sync/components.ts';
import { componentLocation, unitSpecFile } from '../../common/sync/unit-names.ts';
import { isSameValue } from '../../common/values/records.ts';
import { type ErrandEnd, runErrand } from '../agent/errand.ts';
import { listLibrary, listRecipes } from '../bridge/components.ts';
import { readUnitFiles, restoreUnitFiles } from '../bridge/sync.ts';
import { platforms } from '../workspace/platforms.ts';

/** By the keys of the files. */
type UnitTexts = Record<string, string>;

export interface MergeRequest {
  /** Without the prefix of recipes. */
  componentName: string;
  kind?: 'component' | 'recipe';
  theirs: UnitTexts;
  mine: UnitTexts;
}

/** The files that only one side has and that the request shows; the agent reads further ones by itself. */
const MAX_SHOWN = 20;

/**
 * Has the agent write one version out of both into the active platform's library. A text that a teammate has changed must
 * not read as it did here before: else that change would be gone. Whatever was written is then taken back, as when the agent
 * doesn't finish: `before` is what the unit held at first. In one that sorts components, `folder` is that of the component.
 */
export async function combineVersions(
  {
    name,
    platform,
    before,
    folder,
  }: { name: string; platform: string; before: UnitContents; folder?: string | undefined },
  files: readonly ComparedFile[],
  errand = runErrand,
): Promise<ErrandEnd> {
  const { dirName, isRecipe } = componentLocation(name);
  const componentName = folder?.split('/').at(-1) ?? dirName;
  if (platforms.get().active !== platform) {
    await restoreUnitFiles(name, platform, before);
    return { how: 'failed', reason: `The agent works on the active platform, and that isn’t ${platform}.` };
  }
  const own = folder ? filesBelow(files, `${folder}/`) : files;
  const [theirs, mine] = [textsOf(own, 'theirs'), textsOf(own, 'mine')];
  if (!isForAgent(own)) return { how: 'finished' };
  if (folder && !(await isNamedAlone(componentName, isRecipe))) {
    await restoreUnitFiles(name, platform, before);
    const reason = `The agent finds what it writes by its name, and the library has none or several called ${componentName}.`;
    return { how: 'failed', reason };
  }
  const end = await errand({
    request: buildMergePrompt({ componentName, kind: isRecipe ? 'recipe' : 'component', theirs, mine }),
    activity: `Combining both versions of ${componentName}…`,
    summary: `Combine both versions of ${componentName}`,
  });
  const isFinished = end.how === 'finished' || end.how === 'wrote nothing';
  const left = isFinished ? await unchangedSince(name, platform, files) : [];
  if (isFinished && left.length === 0) return { how: 'finished' };
  await restoreUnitFiles(name, platform, before);
  if (!isFinished) return end;
  return { how: 'failed', reason: `It left ${left.join(', ')} as you had it, without their change.` };
}

/** Parts of others aren't known by their names. The agent would write a new component, or another one of that name. */
async function isNamedAlone(name: string, isRecipe: boolean): Promise<boolean> {
  if (isRecipe) return (await listRecipes()).includes(name);
  const { components, twice = [] } = await listLibrary();
  return components.includes(name) && !twice.some((alike) => alike.name === name);
}

const filesBelow = (files: readonly ComparedFile[], prefix: string): ComparedFile[] =>
  files.flatMap((file) => (file.name.startsWith(prefix) ? { ...file, name: file.name.slice(prefix.length) } : []));

/** Pictures are chosen, not combined. */
export const isForAgent = (files: readonly ComparedFile[]): boolean =>
  !isSameValue(textsOf(files, 'theirs'), textsOf(files, 'mine'));

/** What one side alone has changed is in place already, and only that side's. */
function textsOf(files: readonly ComparedFile[], side: FileSide): UnitTexts {
  const own = files.filter(({ changedBy }) => changedBy === null || changedBy === 'both' || changedBy === side);
  return Object.fromEntries(
    own.flatMap(({ name, [side]: content }) => (typeof content === 'string' ? [[name, content]] : [])),
  );
}

/** The texts that still read as they did here before, though the other side has changed them. */
async function unchangedSince(name: string, platform: string, files: readonly ComparedFile[]): Promise<string[]> {
  const now = await readUnitFiles(name, platform);
  const theirs = files.filter(({ changedBy }) => changedBy === 'both' || changedBy === 'theirs');
  return theirs.flatMap(({ name: file, mine }) => (typeof mine === 'string' && now[file] === mine ? [file] : []));
}

export function buildMergePrompt({ componentName: name, kind = 'component', theirs, mine }: MergeRequest): string {
  const { differing, identical, onlyTheirs, onlyMine } = compareFileMaps(theirs, mine);
  const spec = unitSpecFile(name);
  const section = (heading: string, body: string) => [`## ${heading}`, '', body, ''];
  const optional = (keys: string[], heading: string, body: (keys: string[]) => string) =>
    keys.length > 0 ? section(heading, body(keys)) : [];
  return [
    `Two people edited the ${kind} **${name}** at the same time. Combine their versions into one.`,
    '',
    "The teammate's version is now the current one on the server. Build on it: keep its structural and behavioural choices, and re-apply this user's change on top. Don't simply overwrite the teammate's version with this user's, and don't drop the teammate's work.",
    '',
    'Only the files that differ are shown in full. Files that are the same on both sides are listed by name and need no changes.',
    '',
    ...section(
      "Teammate's current version of the differing files (build on this)",
      renderFilesMarkdown(pick(theirs, differing)),
    ),
    ...section(
      "This user's version of the differing files (the change to re-apply)",
      renderFilesMarkdown(pick(mine, differing)),
    ),
    ...optional(onlyTheirs, "Files only in the teammate's version (keep them)", (keys) => filesForPrompt(theirs, keys)),
    ...optional(onlyMine, "Files only in this user's version", (keys) => filesForPrompt(mine, keys)),
    ...optional(identical, 'Unchanged on both sides (leave as they are)', bulletList),
    '## What to do',
    '',
    "1. Start from the teammate's version as the baseline.",
    "2. Compare the two versions to find out what this user changed since their shared origin, and re-apply that intent onto the teammate's version.",
    "3. Where the two changes can't both hold, prefer the teammate's structure, adapt this user's change to fit, and note the tension in your summary.",
    `4. Write the single reconciled **${name}** with ${kind === 'recipe' ? 'write_recipe' : 'write_component'}, then run the usual CSS-token and accessibility checks and fix anything they surface.`,
    '',
    `The result has to be one coherent ${kind} that compiles, not a concatenation of both.${
      kind === 'component' && differing.includes(spec) ? ` Save its spec (${spec}) with update_spec.` : ''
    }`,
  ].join('\n');
}

function compareFileMaps(theirs: UnitTexts, mine: UnitTexts) {
  const keysOf = (texts: UnitTexts) => Object.keys(texts).sort();
  const shared = keysOf(theirs).filter((key) => Object.hasOwn(mine, key));
  return {
    differing: shared.filter((key) => theirs[key] !== mine[key]),
    identical: shared.filter((key) => theirs[key] === mine[key]),
    onlyTheirs: keysOf(theirs).filter((key) => !Object.hasOwn(mine, key)),
    onlyMine: keysOf(mine).filter((key) => !Object.hasOwn(theirs, key)),
  };
}

function filesForPrompt(files: UnitTexts, keys: string[]): string {
  if (keys.length <= MAX_SHOWN) return renderFilesMarkdown(pick(files, keys));
  return `${keys.length} files, listed by name — read any you need with read_file:\n\n${bulletList(keys)}`;
}

function renderFilesMarkdown(files: UnitTexts): string {
  const keys = Object.keys(files).sort();
  return keys.map((key) => `**${key}**\n${fenced(key, files[key] as string)}`).join('\n\n') || '_(no files)_';
}

/** A text that holds a fence itself gets a longer one around it. */
function fenced(key: string, text: string): string {
  const longest = Math.max(2, ...(text.match(/`{3,}/g) ?? []).map(({ length }) => length));
  const fence = '`'.repeat(longest + 1);
  const language = /\.[jt]sx?$/.test(key) ? 'tsx' : /\.s?css$/.test(key) ? 'css' : '';
  return `${fence}${language}\n${text}\n${fence}`;
}

const bulletList = (keys: string[]) => keys.map((key) => `- ${key}`).join('\n');

const pick = (files: UnitTexts, keys: string[]): UnitTexts =>
  Object.fromEntries(keys.map((key) => [key, files[key] as string]));
