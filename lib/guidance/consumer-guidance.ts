/** What the agents of those who build with the design system's packages read: how to use them, and what they export. */
import { readdir, realpath } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { COMPONENT_SPEC_ENDING } from '../../common/components/component-spec.ts';
import type { ConsumerGuidanceResult } from '../../common/project/consumer-guidance.ts';
import { SYSTEM_GUIDANCE_FILENAME } from '../../common/project/system-guidance.ts';
import { asciiSlug } from '../../common/text/ascii-slug.ts';
import { isSameValue, ownMember } from '../../common/values/records.ts';
import { type OfferedComponent, withSpecs } from '../components/package-example.ts';
import { readSpecIndex } from '../components/spec-files.ts';
import { inTurn, readTextFile } from '../files/atomic-file.ts';
import { passOver } from '../files/expected-failure.ts';
import { portableRelative } from '../files/portable-path.ts';
import { platformsFolder, specsFolder } from '../layout/project-paths.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { type IndexedPlatform, indexPlatforms, isFile } from './consumer/component-index.ts';
import {
  agentsText,
  link,
  llmsText,
  NOTES_TEXT,
  namedIn,
  setupText,
  skillOpening,
  skillText,
} from './consumer/consumer-texts.ts';
import { modeText } from './consumer/mode-text.ts';
import {
  hasManagedSection,
  type ManagedDocument,
  managedSectionOf,
  writeManagedDocuments,
} from './managed-sections.ts';
import { type ReleasedPackages, releasedIn, releasedNote, withFirstPage } from './released-packages.ts';

/**
 * Relative to the project and with forward slashes, because paths built from it go into the
 * documents and the result as they are.
 */
const SKILLS = '.agents/skills';

/**
 * Brings the files in step with the project; the first time, the project opts in. One at a time for each project. Without
 * `released` the packages count as released that the files name.
 */
export function refreshConsumerGuidance(
  projectRoot: string,
  released?: ReleasedPackages,
): Promise<ConsumerGuidanceResult> {
  // A refresh reads the sections, works out new ones and writes them back. Two that overlap could
  // both start from the old text, so the later one waits.
  return inTurn(projectRoot, () => refresh(projectRoot, released));
}

/**
 * A missing file reads as empty text, which has no section and no name in it.
 */
const readAgentsFile = async (projectRoot: string) => (await readTextFile(join(projectRoot, 'AGENTS.md'))) ?? '';

/** The released packages that the text for agents names. */
export const notedPackages = async (projectRoot: string): Promise<ReleasedPackages> =>
  releasedIn(managedSectionOf(await readAgentsFile(projectRoot)));

/** For the end of a change that the studio has made, and of a release. Never fails. `findReleased` asks the cloud. */
export async function refreshConsumerGuidanceIfEnabled(
  projectRoot: string,
  findReleased?: (projectRoot: string) => Promise<ReleasedPackages | undefined>,
): Promise<void> {
  try {
    // The section in AGENTS.md is the sign that the project has opted in. Without it nothing is
    // written and the cloud isn't asked.
    if (!hasManagedSection(await readAgentsFile(projectRoot))) return;
    const released = await findReleased?.(projectRoot);
    // Not news when the answer is undefined, or when it equals what AGENTS.md already names.
    const isNews = released && !isSameValue(released, await notedPackages(projectRoot));
    if (isNews || !findReleased) await refreshConsumerGuidance(projectRoot, released);
  } catch (error) {
    // The change or release before this is already done and must not appear to have failed, so the
    // error ends here.
    console.warn('Consumer guidance refresh failed; refresh it from Project settings:', error);
  }
}

async function refresh(projectRoot: string, given?: ReleasedPackages): Promise<ConsumerGuidanceResult> {
  // The paths below are built from this one, so that links relative to the root come out right
  // even where the project was opened through a symlink.
  const root = await realpath(projectRoot);
  // A copy, because first pages are put into it further down and the caller's object should stay
  // as it was. An explicit empty object means that nothing is released; only a missing one falls
  // back to the text.
  const released = { ...(given ?? (await notedPackages(root))) };
  const warnings: string[] = [];
  const layout = resolveTokenLayout(root);
  const specsDir = specsFolder(root);
  const specs = await readSpecIndex(specsDir);
  const platforms = await indexPlatforms(root, specs, (sentence) => warnings.push(sentence));

  const toFile = (label: string, path: string) => link(label, portableRelative(root, path));
  const toSpec = (file: string, label = 'canonical YAML') => toFile(label, join(specsDir, file));
  const schema = join(specsDir, 'SCHEMA.md');
  const resources = (await isFile(schema)) ? [`- ${toFile('Specification schema', schema)}`] : [];
  const inventory: string[] = [];
  // Shared by all platforms: a spec counts as implemented as soon as one of them exports its
  // component.
  const implemented = new Set<string>();
  for (const platform of platforms) {
    resources.push(...(await resourcesOf(root, platform, layout.builtCss, toFile)));
    inventory.push(...inventoryOf(platform, toFile, toSpec));
    // Only exported components can cause a warning about a missing spec. The others are merely
    // listed as unverified.
    const exported = platform.components.filter(({ publicNames }) => publicNames.length > 0);
    for (const { name, spec } of exported) {
      if (spec) implemented.add(spec);
      else warnings.push(`${platform.name}: ${name} has no matching spec.`);
    }
    if (!platform.entry) warnings.push(`${platform.name}: no public source entry found.`);
  }
  // Also holds specs whose component exists but is exported nowhere. The label drops the ending,
  // so `ghost.spec.yaml` reads `ghost`.
  const unimplemented = [...specs.files]
    .filter((file) => !implemented.has(file))
    .map((file) => `- ${toSpec(file, file.slice(0, -COMPONENT_SPEC_ENDING.length))}`);

  const project = await findName(root);
  // Needs the name first, since a project without a skill gets one in a folder named after it.
  const skillPath = await findSkill(root, project);
  // Decides two things below: whether the skill is written, and whether llms.txt links to it.
  const isOurs = await isManagedOrMissing(join(root, skillPath));
  if (!isOurs) warnings.push(`Preserved user-authored skill at ${skillPath}; no generated skill was written.`);
  // The skill's own name is that of its folder, not a new slug of the project, so the two still
  // agree after a user has renamed the folder.
  const skill: ManagedDocument = {
    path: skillPath,
    body: skillText(project),
    opening: skillOpening(basename(dirname(skillPath)), project),
  };
  const guidance = (await isFile(join(root, SYSTEM_GUIDANCE_FILENAME))) ? SYSTEM_GUIDANCE_FILENAME : null;
  // The platforms are worked on side by side, but `Promise.all` keeps the order of their ids, so
  // the text doesn't change from run to run.
  const setup = await Promise.all(
    platforms.map(async (platform) => {
      const components = await offeredBy(platform, specsDir);
      const found = ownMember(released, platform.id);
      // Each platform replaces only its own entry, so those running beside it aren't disturbed.
      // The entry has to be complete before the setup text below reads it.
      if (found) released[platform.id] = await withFirstPage(found, platform, components);
      return setupText(platform, {
        directory: portableRelative(root, platform.libraryDir) || '.',
        components,
        released: ownMember(released, platform.id),
      });
    }),
  );
  // Has to come after the setup texts, because the released note is made from the entries that
  // they completed. The documents go over in one call, so that a problem with one of them can be
  // found before another is written.
  const updated = await writeManagedDocuments(root, [
    {
      path: 'AGENTS.md',
      body: agentsText(project, {
        guidance,
        resources,
        modes: modeText(layout),
        setup,
        notes: releasedNote(released),
      }),
    },
    { path: 'CLAUDE.md', body: NOTES_TEXT },
    ...(isOurs ? [skill] : []),
    {
      path: 'llms.txt',
      body: llmsText({ project, skillPath: isOurs ? skillPath : null, resources, inventory, unimplemented }),
    },
  ]);
  // The path is given even where the skill there is the user's own; a warning then says that it
  // was kept.
  return { updated, warnings, skillPath };
}

/** What its package exports, with what the specs say of it. */
function offeredBy(platform: IndexedPlatform, specsDir: string): Promise<OfferedComponent[]> {
  // The same filter as for the public list in llms.txt, so an unexported component isn't offered
  // for an example that nobody could import.
  const offered = platform.components.filter(({ publicNames }) => publicNames.length > 0);
  return withSpecs(
    platform,
    specsDir,
    offered.map(({ name, publicNames }) => ({ name, exports: publicNames })),
  );
}

type ToFile = (label: string, path: string) => string;

async function resourcesOf(
  projectRoot: string,
  { id, name, libraryDir, entry }: IndexedPlatform,
  builtCss: readonly string[],
  toFile: ToFile,
): Promise<string[]> {
  // Where the project names no built stylesheets, the token file in the library's source takes
  // their place.
  const stylesheets = builtCss.length > 0 ? builtCss : [join(libraryDir, 'src', 'tokens', 'variables.css')];
  const wanted: [what: string, path: string][] = [
    ['package manifest', join(libraryDir, 'package.json')],
    ['conventions', join(platformsFolder(projectRoot), id, 'platform.yml')],
    ...(entry ? [['public exports', entry] as [string, string]] : []),
    ...stylesheets.map((path): [string, string] => ['CSS tokens', path]),
  ];
  // A file that isn't there gives null and is dropped below, so no link leads nowhere. The order
  // of `wanted` stays.
  const lines = await Promise.all(
    wanted.map(async ([what, path]) => ((await isFile(path)) ? `- ${toFile(`${name} ${what}`, path)}` : null)),
  );
  return lines.filter((line) => line !== null);
}

function inventoryOf(
  { name, components }: IndexedPlatform,
  toFile: ToFile,
  toSpec: (file: string) => string,
): string[] {
  const listed = components
    .filter(({ publicNames }) => publicNames.length > 0)
    .map(({ publicNames, source, spec }) => {
      // Ends as a sentence of its own here, while the unlisted components below have it as the
      // second half of one. Hence the different capitals and full stops.
      const about = spec ? `${toSpec(spec)}.` : 'Missing canonical YAML spec.';
      return `- ${toFile(publicNames.join(', '), source)}: ${about}`;
    });
  const unlisted = components
    .filter(({ publicNames }) => publicNames.length === 0)
    .map(({ name, source, spec }) => {
      const about = spec ? toSpec(spec) : 'missing canonical YAML spec';
      return `- ${toFile(name, source)}: public export not verified; ${about}.`;
    });
  const none = 'No public components could be verified from the source entry.';
  // The heading of public components is there even when the list is empty, with a sentence in its
  // place. The second heading appears only when it has entries.
  return [
    `## ${name} public components\n\n${listed.join('\n') || none}`,
    ...(unlisted.length > 0
      ? [`### ${name} source components without verified public exports\n\n${unlisted.join('\n')}`]
      : []),
  ];
}

/**
 * The name that the files already bear, or that of the project's folder. Every clone may lie in a folder of another name,
 * and colleagues would rename the design system for each other with every commit.
 */
async function findName(root: string): Promise<string> {
  return namedIn(await readAgentsFile(root)) ?? basename(root);
}

/** Where it is already, or after the project: a user may have moved it. */
async function findSkill(root: string, project: string): Promise<string> {
  // A project without the folder simply has no skills yet. Other errors go on to the caller.
  const entries = (await readdir(join(root, SKILLS), { withFileTypes: true }).catch(passOver('ENOENT'))) ?? [];
  // A symlink to a folder is not a directory entry here, so skills behind one are not searched.
  const folders = entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
  const managed: string[] = [];
  for (const folder of folders.sort((one, other) => one.localeCompare(other))) {
    const path = `${SKILLS}/${folder}/SKILL.md`;
    if (hasManagedSection((await readTextFile(join(root, path))) ?? '')) managed.push(path);
  }
  // There is no telling which one to keep current, so this stops before anything has been written.
  if (managed.length > 1) throw new Error('Multiple managed consumer skills found. Keep one before refreshing.');
  return managed[0] ?? `${SKILLS}/${slugOf(project)}-ui/SKILL.md`;
}

async function isManagedOrMissing(path: string): Promise<boolean> {
  const text = (await readTextFile(path)) ?? '';
  // An empty file holds nothing of the user's and may be filled. Any other text without our
  // section is theirs.
  return text === '' || hasManagedSection(text);
}

function slugOf(project: string): string {
  // With `-ui` the folder's name has at most 58 characters. The cut can fall right behind a word
  // and leave a hyphen, which would double with the one in `-ui`, so it is taken off.
  return (asciiSlug(project) || 'design-system').slice(0, 55).replace(/-$/, '');
}
