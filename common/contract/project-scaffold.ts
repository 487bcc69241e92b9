import type { ProjectDirectoryCheck } from '../project/project-directory.ts';
import type { ScaffoldOptions } from '../project/project-scaffold.ts';
import type { TokenImportProposal } from '../tokens/token-import.ts';
import { family, operation, outside } from './operation.ts';
import { anyRecord, listOf, optional, record, text } from './shapes.ts';

export const projectScaffold = family({
  /** Answers the job that creates the project, before its first event. */
  scaffoldProject: operation<{ directory: string; options?: ScaffoldOptions }, { ok: true; jobId: string }>(
    outside.bridgeOnly,
    record({ directory: text, options: optional(anyRecord()) }),
  ),
  validateProjectDirectory: operation<{ directory: string }, ProjectDirectoryCheck>(
    outside.bridgeOnly,
    record({ directory: text }),
  ),
  proposeTokenConfig: operation<{ directory: string }, TokenImportProposal>(
    outside.bridgeOnly,
    record({ directory: text }),
  ),
  writeTokenConfig: operation<
    { directory: string; yaml: string; brands?: string[] },
    { ok: true; configPath: string; brandsManifestPath: string | null }
  >(outside.bridgeOnly, record({ directory: text, yaml: text, brands: optional(listOf(text)) })),
});
