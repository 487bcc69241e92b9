import type { TokenImportProposal } from '../../common/tokens/token-import.ts';
import { proposeTokenConfig, validateProjectDirectory } from '../bridge/project-scaffold.ts';
import { saveSettings } from '../bridge/settings.ts';
import { trackUsageEvent } from '../bridge/usage-events.ts';
import { mayLeave } from './leaving.ts';
import { leaveProject } from './project.ts';

/** A chosen folder that needs an answer from the user before it becomes the project. */
export type PendingOpen =
  | { status: 'needs-confirm'; dir: string }
  | { status: 'needs-token-import'; dir: string; proposal: TokenImportProposal };

/** Or the designer lets the agent go on where it is. */
export type OpenOutcome = { status: 'opened' | 'stayed' } | PendingOpen;

/** `reload` has the window load again, which every project begins with. */
export function createProjectOpening(reload: () => void) {
  /** Makes the folder the project. */
  async function commitProjectOpen(folder: string): Promise<OpenOutcome> {
    if (!(await mayLeave())) return { status: 'stayed' };
    leaveProject();
    await saveSettings({ projectRoot: folder });
    trackUsageEvent('project_imported', { workflow: 'import' });
    reload();
    return { status: 'opened' };
  }

  /** For a folder that is known, or was confirmed, to be a project. */
  async function openValidatedProject(
    folder: string,
    tokensConfigured: boolean,
    signal?: AbortSignal,
  ): Promise<OpenOutcome> {
    const question = tokensConfigured ? null : await askAboutTokens(folder);
    if (question) return question;
    signal?.throwIfAborted();
    return commitProjectOpen(folder);
  }

  /**
   * Opens a folder as the project, or tells what has to be asked first. Looking through a large folder takes a while:
   * once `signal` has aborted, the project stays as it is.
   */
  async function openProjectDirectory(folder: string, signal?: AbortSignal): Promise<OpenOutcome> {
    const { valid, exists, tokensConfigured } = await validateProjectDirectory(folder);
    if (exists === false)
      throw new Error(`${folder} can't be reached. Put it back or connect its disk, then try again.`);
    if (valid) return openValidatedProject(folder, tokensConfigured, signal);
    // Tokens make a design system of a folder, wherever they lie in it.
    return (await askAboutTokens(folder)) ?? { status: 'needs-confirm', dir: folder };
  }
  return { commitProjectOpen, openValidatedProject, openProjectDirectory };
}

async function askAboutTokens(folder: string): Promise<PendingOpen | null> {
  // A project opens without its tokens too, so a search that fails keeps nobody out.
  const proposal = await proposeTokenConfig(folder).catch(() => null);
  return proposal?.recommended ? { status: 'needs-token-import', dir: folder, proposal } : null;
}

export const { commitProjectOpen, openValidatedProject, openProjectDirectory } = createProjectOpening(() =>
  window.location.reload(),
);
