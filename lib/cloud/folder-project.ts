/**
 * Which cloud project a folder belongs to. `corvalen.yml` names it by its id. Where it doesn't, a project of the team
 * may go by the folder's name, and whether that is the same one only the user knows.
 */
import { basename, join, resolve } from 'node:path';
import { type CloudProject, projectSlug } from '../../common/project/cloud-projects.ts';
import { isRecord, recordsOf } from '../../common/values/records.ts';
import { type ControlPlaneAccess, isMissing } from '../account/control-plane.ts';
import { readJsonLeniently, updateJson } from '../files/json-file.ts';
import { requireReadableConfig } from '../layout/corvalen-config.ts';
import { declareCloudProjectLink, projectUuid, readCloudProjectLink } from './project-link.ts';
import type { TransportConfig } from './project-requests.ts';
import { listCloudProjects } from './projects.ts';
import { pullText } from './texts.ts';

export interface CloudProjectLink {
  /** What requests address. Null for a folder that belongs to none: nothing may be asked or sent in its name. */
  key: string | null;
  uuid: string | null;
  /** The slug of the team's project that goes by the folder's name; null where there is none, or nobody had to look. */
  slug: string | null;
}

/** Asks the user whether the folder is a copy of this project. */
export type AskAboutCloudProject = (projectRoot: string, project: CloudProject) => Promise<boolean>;

export interface Lookup {
  /** Although the user has said no before. */
  asksAgain?: boolean;
  now?: () => number;
}

interface Answer {
  controlPlaneUrl: string;
  key: string;
  isSame: boolean;
}

/** The folder has no place in the cloud, which is no fault of the network or of the user's session. */
export class NotInCloudError extends Error {
  override readonly name = 'NotInCloudError';
}

/** So that a folder which isn't in the cloud doesn't ask for the team's projects again at every turn. */
const MISS_TTL_MS = 5 * 60_000;
const misses = new Map<string, { link: CloudProjectLink; storedAt: number }>();
const questions = new Map<string, Promise<boolean>>();
let ask: AskAboutCloudProject | undefined;

/** Says who is asked from now on. Where nobody is, no folder joins a project by its name. */
export function askAboutCloudProjectsWith(user: AskAboutCloudProject): void {
  ask = user;
}

/** Asks the user once about each project that it finds. Fails when the team's projects can't be listed. */
export async function resolveCloudProject(
  projectRoot: string,
  access: ControlPlaneAccess,
  { asksAgain = false, now = Date.now }: Lookup = {},
): Promise<CloudProjectLink> {
  const known = await knownCloudProject(projectRoot, access);
  if (known) return known;
  const cacheKey = `${access.controlPlaneUrl}\0${projectRoot}`;
  const miss = misses.get(cacheKey);
  if (miss && !asksAgain && now() - miss.storedAt < MISS_TTL_MS) return miss.link;

  const slug = projectSlug(basename(resolve(projectRoot)));
  const found = (await listCloudProjects(access)).find((project) => project.slug === slug);
  if (found && (await isSameProject(projectRoot, access, found, asksAgain))) {
    const key = projectUuid(found.uuid) ?? slug;
    await joinCloudProject(projectRoot, access, key);
    return { key, uuid: projectUuid(key), slug };
  }
  const link = { key: null, uuid: null, slug: found ? slug : null };
  misses.set(cacheKey, { link, storedAt: now() });
  return link;
}

/** For whatever can't do without a project. */
export async function resolveCloudProjectKey(
  projectRoot: string,
  access: ControlPlaneAccess,
  lookup?: Lookup,
): Promise<string> {
  const { key, slug } = await resolveCloudProject(projectRoot, access, lookup);
  if (key !== null) return key;
  // It may well name the project.
  requireReadableConfig(projectRoot);
  throw new NotInCloudError(
    slug === null
      ? 'This project is not in the cloud yet. “Share preview site” on the Releases page puts it there.'
      : `This folder is not linked to your team's project "${slug}". Publish its preview site to be asked about it again.`,
  );
}

/** Without a request or a question; null while nobody has said where the folder belongs. */
export async function knownCloudProject(
  projectRoot: string,
  { controlPlaneUrl }: ControlPlaneAccess,
): Promise<CloudProjectLink | null> {
  const linked = await readCloudProjectLink(projectRoot);
  if (linked) return { key: linked, uuid: linked, slug: null };
  const joined = (await readAnswers(projectRoot)).find(
    (answer) => answer.isSame && answer.controlPlaneUrl === controlPlaneUrl,
  );
  return joined ? { key: joined.key, uuid: projectUuid(joined.key), slug: null } : null;
}

/** For good: by a link that teammates get too, and by a note for when the file lacks it, as on an older commit. */
export async function joinCloudProject(projectRoot: string, access: ControlPlaneAccess, key: string): Promise<void> {
  await declareCloudProjectLink(projectRoot, key);
  await keepAnswer(projectRoot, { controlPlaneUrl: access.controlPlaneUrl, key, isSame: true });
  forgetCloudProjectLookup(projectRoot);
}

/** Without a folder, of all. */
export function forgetCloudProjectLookup(projectRoot?: string): void {
  for (const key of misses.keys()) {
    if (projectRoot === undefined || key.endsWith(`\0${projectRoot}`)) misses.delete(key);
  }
}

async function isSameProject(
  projectRoot: string,
  access: ControlPlaneAccess,
  project: CloudProject,
  asksAgain: boolean,
): Promise<boolean> {
  const { controlPlaneUrl } = access;
  const key = projectUuid(project.uuid) ?? project.slug;
  const isAbout = (answer: Answer) => answer.controlPlaneUrl === controlPlaneUrl && answer.key === key;
  const hasSaidNo = (await readAnswers(projectRoot)).some(isAbout);
  if (!hasSaidNo && (await hasSyncedWith(projectRoot, { ...access, projectKey: key }))) return true;
  if (!ask || (hasSaidNo && !asksAgain)) return false;
  // Several parts of the studio may come upon it at the same time.
  const place = JSON.stringify([projectRoot, controlPlaneUrl, key]);
  const question = questions.get(place) ?? ask(projectRoot, project).finally(() => questions.delete(place));
  questions.set(place, question);
  const isSame = await question;
  if (!isSame) await keepAnswer(projectRoot, { controlPlaneUrl, key, isSame });
  return isSame;
}

/** Text studios sync a folder by its name alone. Its state names the project that has answered. */
async function hasSyncedWith(projectRoot: string, config: TransportConfig): Promise<boolean> {
  const state = await readJsonLeniently(join(projectRoot, '.corvalen', 'sync.json'));
  if (!isRecord(state) || state.projectId === undefined) return false;
  try {
    return (await pullText(config, 'config')).projectId === state.projectId;
  } catch (error) {
    if (isMissing(error)) return false;
    throw error;
  }
}

async function readAnswers(projectRoot: string): Promise<Answer[]> {
  return answersIn(await readJsonLeniently(answersFile(projectRoot)));
}

/** The latest about a project counts, and of two projects the latest yes. What can't be kept is asked again. */
async function keepAnswer(projectRoot: string, answer: Answer): Promise<void> {
  const isOther = ({ controlPlaneUrl, key, isSame }: Answer) =>
    controlPlaneUrl !== answer.controlPlaneUrl || (key !== answer.key && !(isSame && answer.isSame));
  const kept = updateJson(answersFile(projectRoot), (stored) => [...answersIn(stored).filter(isOther), answer]);
  await kept.catch((error) => console.warn(`[cloud project] the answer was not kept: ${error.message}`));
}

const answersIn = (stored: unknown) => recordsOf(stored) as unknown as Answer[];

/** Goes where the folder goes, and with it: another one in its place may be another project. */
function answersFile(projectRoot: string): string {
  return join(projectRoot, '.corvalen', 'cloud-projects.json');
}
