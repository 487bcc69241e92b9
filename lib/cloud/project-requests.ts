/** What all requests about one cloud project share: their addresses, and how a refusal becomes a sentence. */
import { filledText } from '../../common/text/filled-text.ts';
import {
  type ControlPlaneAccess,
  type ControlPlaneReply,
  type ControlPlaneRequest,
  requestControlPlane,
  TransportError,
} from '../account/control-plane.ts';

export interface TransportConfig extends ControlPlaneAccess {
  /** The project's id, or the slug of one that has none. */
  projectKey: string;
  branch?: string;
  /** The platform whose rendering is meant. Without one it is the history from before platforms had names. */
  platform?: string;
}

interface ProjectQuestion extends ControlPlaneRequest {
  /** Said, with the status, when a refusal gives no reason. */
  failure: string;
  /** Says the failure alone, whatever reason was given. */
  hidesReason?: boolean;
}

/** Answers the members of the reply. Any status beyond the 200s fails as a `TransportError`. */
export async function askProject(
  config: ControlPlaneAccess,
  path: string,
  { failure, hidesReason, ...request }: ProjectQuestion,
): Promise<Record<string, unknown>> {
  const reply = await requestControlPlane(config, path, request);
  if (reply.ok) return reply.fields;
  throw hidesReason ? plainRefusal(reply, failure) : transportError(reply, failure);
}

/** With the server's reason, or else with the failure and the status. */
export function transportError(reply: ControlPlaneReply, failure: string): TransportError {
  const reason = filledText(reply.fields.message);
  return reason === null ? plainRefusal(reply, failure) : new TransportError(reason, reply);
}

export function plainRefusal(reply: Pick<ControlPlaneReply, 'status' | 'fields'>, failure: string): TransportError {
  return new TransportError(`${failure} (${reply.status})`, reply);
}

/** Which project has answered, for the guard against one that was created anew. Older servers don't say. */
export function projectIdOf({ project_id: id }: Record<string, unknown>): string | undefined {
  return typeof id === 'number' || filledText(id) !== null ? String(id) : undefined;
}

/** The branch takes no changes from here, or only through a change request. It can still be read. */
export function isPushRefusal(error: unknown): boolean {
  return error instanceof TransportError && (error.code === 'branch_protected' || error.status === 403);
}

/** The path of what all branches of a project share. */
export function projectPath({ projectKey }: TransportConfig, ...names: (string | number)[]): string {
  return ['/api/projects', ...[projectKey, ...names].map(segment)].join('/');
}

/** The path of what belongs to the configured branch; without one it is the project's. */
export function branchPath(config: TransportConfig, ...names: (string | number)[]): string {
  return config.branch ? projectPath(config, 'branches', config.branch, ...names) : projectPath(config, ...names);
}

/** Follows a path. Nothing at all for the history from before platforms had names. */
export function platformQuery({ platform }: TransportConfig): string {
  return platform ? `?platform=${encodeURIComponent(platform)}` : '';
}

function segment(name: string | number): string {
  const text = String(name);
  // An address drops these, encoded or not, and would then name something else.
  if (/^\.{0,2}$/.test(text)) throw new Error(`Nothing in the cloud can be called "${text}".`);
  return encodeURIComponent(text);
}
