import type { TransportConfig } from '../../lib/cloud/project-requests.ts';
import { resolveTokenLayout } from '../../lib/layout/token-layout.ts';
import { openCopy } from '../../lib/sync/copy.ts';
import { indexPath, SyncIndex } from '../../lib/sync/sync-state.ts';
import { runTokenSync, type TokenPassEnd } from '../../lib/sync/tokens/token-pass.ts';
import { changeTokens } from '../../lib/tokens/token-changes.ts';
import type { CloudProject } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { freshProject, type Project } from './project.ts';

/** A copy of a project whose tokens are edited and synced, by a clock that the test sets. */
export class Designer {
  readonly project: Project;
  readonly config: TransportConfig & { token: string };
  now = Date.UTC(2027, 0);

  constructor(project: Project, config: TransportConfig & { token: string }) {
    this.project = project;
    this.config = config;
  }

  /**
   * Each read makes a new index for the same path; a test that needs to keep hold of one passes it
   * to `sync`.
   */
  get index(): SyncIndex {
    return new SyncIndex(indexPath(this.project.root));
  }

  /** As the studio does it, in the active brand. Null takes the token away. */
  async edit(path: string, value: unknown, { layer = 'primitive', mode }: { layer?: string; mode?: string } = {}) {
    const token = value === null ? null : { $value: value };
    await changeTokens(resolveTokenLayout(this.project.root), 'default', [
      { layer, path, value: token, ...(mode && { mode }) },
    ]);
  }

  async sync(index = this.index): Promise<TokenPassEnd & { replacedIn: string | null }> {
    // The clock moves before the pass, so two passes of one designer are a second apart: the first
    // runs at 00:00:01 on 1 January 2027 unless the test has set `now`.
    this.now += 1000;
    const copy = { ...(await openCopy(this.project.root, { ...this.config, now: () => this.now })), index };
    // `replaced.folder` is read after the pass has been awaited, so it shows what the pass left
    // there.
    return { ...(await runTokenSync(copy)), replacedIn: copy.replaced.folder };
  }
}

export async function openDesigner(
  cloud: CloudServer,
  { uuid }: CloudProject,
  files: Record<string, string | object>,
): Promise<Designer> {
  const token = cloud.openStudio('Mira Okafor');
  const config = { controlPlaneUrl: cloud.address, token, projectKey: String(uuid), branch: 'main' };
  return new Designer(await freshProject(files), config);
}
