/*
 * Declares the calls that check a directory, create a project and propose or write its token
 * configuration. All of them need the bridge object and have no request to fall back on.
 */
import type { ProjectDirectoryCheck } from '../project/project-directory.ts';
import type { ScaffoldOptions } from '../project/project-scaffold.ts';
import type { TokenImportProposal } from '../tokens/token-import.ts';
import { family, operation, outside } from './operation.ts';
import { anyRecord, listOf, optional, record, text } from './shapes.ts';

/**
 * `directory` only has to be text, so an empty one passes here; `options` has to be a record, with
 * its members unchecked.
 */
export const projectScaffold = family({
  /** Answers the job that creates the project, before its first event. */
  scaffoldProject: operation<{ ok: true; jobId: string }>(outside.bridgeOnly).taking(
    record({ directory: text, options: optional(anyRecord<ScaffoldOptions>()) }),
  ),
  validateProjectDirectory: operation<ProjectDirectoryCheck>(outside.bridgeOnly).taking(record({ directory: text })),
  proposeTokenConfig: operation<TokenImportProposal>(outside.bridgeOnly).taking(record({ directory: text })),
  writeTokenConfig: operation<{ ok: true; configPath: string; brandsManifestPath: string | null }>(
    outside.bridgeOnly,
  ).taking(record({ directory: text, yaml: text, brands: optional(listOf(text)) })),
});
