import type { FileOfAgent, ProgramsState, ProjectScript, ScriptResult } from '../project/project-scripts.ts';
import { family, operation, outside } from './operation.ts';
import { flag, listOf, mapOf, number, optional, record, type Shape, type Shaped, text } from './shapes.ts';

/** With an `id` the declared script runs, and of the rest only `env` counts. */
const scriptRequest = record({
  id: optional(text),
  command: optional(text),
  args: optional(listOf(text)),
  /** Relative to the project root. */
  cwd: optional(text),
  /** In milliseconds. */
  timeout: optional(number),
  env: optional(mapOf(text)),
  /**
   * The designer lets every command of the agent run. Without it, a declared script that is new here asks first, and
   * what another command runs is changed only after a question.
   */
  isAllowed: optional(flag),
  /** The name by which `stopCommand` ends it, with all that it has started. */
  stopAs: optional(text),
});
export type ScriptRequest = Shaped<typeof scriptRequest>;

const namedScript: Shape<ScriptRequest> = (value, name) => {
  const request: ScriptRequest = value ?? {};
  scriptRequest(request, name);
  if (request.id === undefined && request.command === undefined) {
    throw new Error('run-script requires `id` or `command`');
  }
};

export const scripts = family({
  /** Whether the designer only looks at the project so far, so that none of its programs runs. */
  getProgramsState: operation<ProgramsState>(outside.answers({ areWaiting: false })),
  /** Asks the designer again, who had only wanted to look. */
  askAboutPrograms: operation<ProgramsState>(outside.bridgeOnly),
  listScripts: operation<{ scripts: ProjectScript[] }>(
    outside.get('/api/list-scripts', 'fixed', 'Failed to list scripts'),
  ),
  runScript: operation<ScriptResult>(outside.post('/api/run-script', 'readable', 'Failed to run script')).taking(
    namedScript,
  ),
  /** What the agent has written of all that a command runs: the designer allows that, too. */
  filesOfCommand: operation<{ files: FileOfAgent[] }>(outside.answers({ files: [] })).taking(
    record({ command: text, args: listOf(text), cwd: optional(text) }),
  ),
  /** A script or an installation that was asked for under that name. Its own call then answers how it ended. */
  stopCommand: operation<{ ok: true }>(outside.bridgeOnly).taking(record({ stopAs: text })),
});
