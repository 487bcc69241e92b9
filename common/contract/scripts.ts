import type { ProjectScript, ScriptRequest, ScriptResult } from '../project-scripts.ts';
import { family, operation, outside } from './operation.ts';

export const scripts = family({
  listScripts: operation<void, { scripts: ProjectScript[] }>(
    outside.get('/api/list-scripts', 'fixed', 'Failed to list scripts'),
  ),
  runScript: operation<ScriptRequest, ScriptResult>(
    outside.post('/api/run-script', 'readable', 'Failed to run script'),
  ),
});
