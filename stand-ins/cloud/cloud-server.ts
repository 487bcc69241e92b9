import { record, type Shape } from '../../common/contract/shapes.ts';
import type { ControlPlane } from '../control-plane.ts';
import { type Answer, type ReceivedRequest, type Route, tokenOf } from '../stand-in-server.ts';
import { type CloudBranch, type CloudProject, newProject } from './cloud-project.ts';

/** A request about a project that its sender's team owns. */
export interface CloudRequest extends ReceivedRequest {
  project: CloudProject;
  /** "main" where the path names none. */
  branch: CloudBranch;
  /** The names in the path, in their order. */
  names: string[];
  /** The session of the studio that asks. */
  studio: string;
  author: string;
}

export type CloudRoute = (request: CloudRequest) => Answer;

/** Comes between a request and its answer: may give another one, wait, or let the work be done and lose the answer. */
export type Hindrance = (answer: () => Promise<Answer>, request: ReceivedRequest) => Answer | Promise<Answer>;

interface Hindered {
  route: string;
  hindrance: Hindrance;
  studio: string | undefined;
  timesLeft: number;
}

/** A content that the storage waits for. */
export interface Upload {
  sha: string;
  size: number;
  project: CloudProject;
  /** That was given the address. */
  studio: string;
}

/** As a cut network does. */
const CUT: Answer = { status: 0 };
/** The network is cut before the request arrives. */
export const cutBefore: Hindrance = () => CUT;
/** The server has done what it was asked for, and nobody hears of it. */
export const cutAfter: Hindrance = async (answer) => {
  await answer();
  return CUT;
};
export const refuse =
  (status: number, error = 'refused', message?: string): Hindrance =>
  () => ({ status, body: { error, message } });

/** The cloud projects of a control plane, for any number of studios. Refuses what no studio should send. */
export class CloudServer {
  readonly plane: ControlPlane;
  readonly projects: CloudProject[] = [];
  /** By the ids in their addresses. */
  readonly uploads = new Map<string, Upload>();
  /** For what the server dates. */
  now: () => number = Date.now;
  /** Hears of each change that a studio has made to a branch. */
  onChange: (project: CloudProject, branch: CloudBranch) => void = () => {};
  readonly #people = new Map<string, string>();
  readonly #routes = new Set<string>(['*']);
  #hindered: Hindered[] = [];

  constructor(plane: ControlPlane) {
    this.plane = plane;
  }

  get address(): string {
    return this.plane.address;
  }

  addProject(given: Partial<CloudProject> & { slug: string }): CloudProject {
    const project = newProject(given);
    this.projects.push(project);
    return project;
  }

  /** The session of another studio, whose versions bear this name. */
  openStudio(person: string, team?: string): string {
    const session = this.plane.openSession(team);
    this.#people.set(session, person);
    return session;
  }

  /**
   * Hinders a route, named as where it is defined ("POST /components/:name/versions"), or all by "*". Answers how to
   * end it. The latest hindrance counts.
   */
  hinder(route: string, hindrance: Hindrance, { studio, times = Infinity }: { studio?: string; times?: number } = {}) {
    if (!this.#routes.has(route))
      throw new Error(`The cloud has no route ${route}. It has ${[...this.#routes].join(', ')}`);
    const hindered = { route, hindrance, studio, timesLeft: times };
    this.#hindered.unshift(hindered);
    return () => {
      this.#hindered = this.#hindered.filter((other) => other !== hindered);
    };
  }

  /** A route of what all branches share. Its path begins below the project's. */
  onProject(route: string, answer: CloudRoute, takes: Taken = {}): void {
    this.#onPath(route, '', answer, takes);
  }

  /** A route that each branch has as well. */
  onBranch(route: string, answer: CloudRoute, takes: Taken = {}): void {
    this.#onPath(route, '(?:/branches/([^/]+))?', answer, takes);
  }

  /** A route of any path, with the names in it. */
  on(route: string, answer: Route, { path = patternOf(route), studioOf = tokenOf }: AnyPath = {}): void {
    this.#routes.add(route);
    this.plane.on(route.slice(0, route.indexOf(' ')), path, async (request, names) => {
      const studio = studioOf(request);
      const concerns = (hindered: Hindered) =>
        ['*', route].includes(hindered.route) &&
        [undefined, studio].includes(hindered.studio) &&
        hindered.timesLeft > 0;
      const own = async () =>
        answer(
          request,
          names.map((name) => name && decodeURIComponent(name)),
        );
      const hindered = this.#hindered.find(concerns);
      if (!hindered) return own();
      hindered.timesLeft--;
      return hindered.hindrance(own, request);
    });
  }

  findProject(team: string, key: string): CloudProject | undefined {
    return this.projects.find((project) => project.team === team && [project.uuid, project.slug].includes(key));
  }

  #onPath(route: string, branchPart: string, answer: CloudRoute, takes: Taken): void {
    const path = patternOf(route, `/api/projects/([^/]+)${branchPart}`);
    const find = (team: string, request: ReceivedRequest, [key = '', ...rest]: string[]): Answer => {
      const project = this.findProject(team, key);
      if (!project) return refusal(404, 'project_not_found', 'This team has no such project.');
      const branchName = (branchPart && rest.shift()) || 'main';
      const branch = project.branches.get(branchName);
      if (!branch) return refusal(404, 'branch_not_found', `This project has no branch “${branchName}”.`);
      const studio = tokenOf(request);
      const author = this.#people.get(studio) ?? this.plane.user.name;
      const answered = answer({ ...request, project, branch, names: rest, studio, author });
      const hasChanged =
        request.method !== 'GET' && (answered.status ?? 200) < 300 && !request.path.includes('/blobs/');
      if (hasChanged) this.onChange(project, branch);
      return answered;
    };
    this.on(
      route,
      (request, names) =>
        misfit(request, takes) ??
        this.plane.signedIn(({ slug }) => {
          try {
            return find(slug, request, names);
          } catch (error) {
            return refusal(422, 'invalid', (error as Error).message);
          }
        })(request),
      { path },
    );
  }
}

interface Taken {
  /** The queries that the route knows. */
  query?: string[];
  /** These may also be empty. */
  mayBeEmpty?: boolean;
  /** The route answers with a file's bytes. */
  sendsBytes?: boolean;
}

interface AnyPath {
  path?: RegExp;
  studioOf?: (request: ReceivedRequest) => string;
}

export function refusal(status: number, error: string, message: string): Answer {
  return { status, body: { error, message } };
}

/** Why a branch takes no changes, if it takes none. */
export function pushRefusal({ name, status, isProtected }: CloudBranch): Answer | null {
  if (status !== 'open') return refusal(403, 'branch_closed', `“${name}” is ${status} and takes no more changes.`);
  if (isProtected) return refusal(403, 'branch_protected', `“${name}” takes changes only through a change request.`);
  return null;
}

/** Fails unless a body is as the members say, and holds nothing else. */
export function exactly<Body extends object>(
  body: unknown,
  members: { [Key in keyof Body]-?: Shape<Body[Key]> },
): Body {
  record<Body>(members)(body, 'The body');
  const unknown = Object.keys(body as object).filter((key) => !Object.hasOwn(members, key));
  if (unknown.length > 0) throw new Error(`The body may not hold ${unknown.join(', ')}.`);
  return body as Body;
}

function misfit(
  { headers, query, bytes }: ReceivedRequest,
  { query: known = [], mayBeEmpty = false, sendsBytes = false }: Taken,
): Answer | null {
  const isKnown = ([name, value]: [string, string]) => known.includes(name) && (mayBeEmpty || value !== '');
  const unknown = Object.entries(query).filter((entry) => !isKnown(entry));
  if (unknown.length > 0) return refusal(422, 'invalid', `This route takes no ${unknown.join()}.`);
  if (!sendsBytes && headers.accept !== 'application/json') return refusal(406, 'invalid', 'Only JSON is sent here.');
  const isJson = headers['content-type'] === 'application/json';
  return isJson === bytes.length > 0 ? null : refusal(415, 'invalid', 'A body has to be JSON, and to say so.');
}

function patternOf(route: string, below = ''): RegExp {
  return new RegExp(`^${below}${route.slice(route.indexOf(' ') + 1).replace(/:\w+/g, '([^/]+)')}$`);
}
