/** The documents of a project that the cloud keeps as whole texts, with one version after the other. */
import { DEFAULT_BRANCH, type TextKind } from '../../common/sync/branches.ts';
import { type ControlPlaneReply, requestControlPlane } from '../account/control-plane.ts';
import {
  askProject,
  branchPath,
  projectIdOf,
  projectPath,
  type TransportConfig,
  transportError,
} from './project-requests.ts';

export const TEXT_NAMES: Record<TextKind, string> = { config: 'project config', guidance: 'system guidance' };

export interface CloudText {
  /** Null where the cloud has none. */
  yaml: string | null;
  version: number;
  /** The project that answered; older servers name none. */
  projectId: string | undefined;
}

export interface TextPush {
  yaml: string;
  /** That the text is to follow. */
  baseVersion: number;
  /** What the cloud wants to know of the text, in members of the request. */
  about: Record<string, unknown>;
}

export async function pullText(config: TransportConfig, kind: TextKind): Promise<CloudText> {
  const failure = `Pulling the ${TEXT_NAMES[kind]} failed`;
  return toText(await askProject(config, textPath(config, kind), { failure }));
}

/** Answers the version that the text has now, or the one that the cloud holds in place of the base. */
export async function pushText(
  config: TransportConfig,
  kind: TextKind,
  { yaml, baseVersion, about }: TextPush,
): Promise<{ version: number } | { conflict: CloudText }> {
  const body = { yaml, base_version: baseVersion, ...about };
  const reply: ControlPlaneReply = await requestControlPlane(config, textPath(config, kind), { method: 'PUT', body });
  if (reply.status === 409) return { conflict: toText(reply.fields) };
  if (!reply.ok) throw transportError(reply, `Pushing the ${TEXT_NAMES[kind]} failed`);
  return { version: toText(reply.fields).version };
}

/** The documents of "main" are the project's own. */
function textPath(config: TransportConfig, kind: TextKind): string {
  return config.branch === DEFAULT_BRANCH ? projectPath(config, kind) : branchPath(config, kind);
}

function toText(fields: Record<string, unknown>): CloudText {
  const { yaml, version } = fields;
  return {
    yaml: typeof yaml === 'string' ? yaml : null,
    version: Number.isInteger(version) ? Number(version) : 0,
    projectId: projectIdOf(fields),
  };
}
