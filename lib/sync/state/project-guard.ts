/**
 * A cloud project may be deleted and created again under the same key. What this copy remembers of the old one would
 * then be taken for the new one's.
 */
import type { SyncIndex } from '../sync-state.ts';

export class ProjectIdentityChanged extends Error {
  override readonly name = 'ProjectIdentityChanged';

  constructor() {
    super('The cloud project was re-created — local sync state was reset, so this pass must re-run.');
  }
}

/** Hears which project answered, as text. Another one than before ends the pass, which then must save nothing. */
export function makeProjectGuard(index: SyncIndex): (projectId?: string) => void {
  return (projectId) => {
    if (projectId !== undefined && index.adoptProject(projectId)) throw new ProjectIdentityChanged();
  };
}

/** The second run starts from the emptied state. */
export async function retryOnProjectChange<Result>(run: () => Promise<Result>): Promise<Result> {
  try {
    return await run();
  } catch (error) {
    if (error instanceof ProjectIdentityChanged) return run();
    throw error;
  }
}
