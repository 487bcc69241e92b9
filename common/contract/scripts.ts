import type { ProjectScript, ScriptRequest, ScriptResult } from '../project/project-scripts.ts';
import { family, operation, outside } from './operation.ts';
import { flag, listOf, mapOf, number, optional, record, type Shape, text } from './shapes.ts';

const scriptRequest: Shape<ScriptRequest> = (request, name) => {
  record<ScriptRequest>({
    id: optional(text),
    command: optional(text),
    args: optional(listOf(text)),
    cwd: optional(text),
    timeout: optional(number),
    env: optional(mapOf(text)),
    isAllowed: optional(flag),
    stopAs: optional(text),
  })(request ?? {}, name);
  const { id, command } = (request ?? {}) as ScriptRequest;
  if (id === undefined && command === undefined) throw new Error('run-script requires `id` or `command`');
};

export const scripts = family({
  listScripts: operation<void, { scripts: ProjectScript[] }>(
    outside.get('/api/list-scripts', 'fixed', 'Failed to list scripts'),
  ),
  runScript: operation<ScriptRequest, ScriptResult>(
    outside.post('/api/run-script', 'readable', 'Failed to run script'),
    scriptRequest,
  ),
  /** A script or an installation that was asked for under that name. Its own call then answers how it ended. */
  stopCommand: operation<{ stopAs: string }, { ok: true }>(outside.bridgeOnly, record({ stopAs: text })),
});
