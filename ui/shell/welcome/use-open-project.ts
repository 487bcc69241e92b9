/*
 * Holds the state of opening a folder: the path in progress, the last error and the question still
 * to be answered. Every way to open goes through `attempt`, which ends in a reload, a question or
 * an error.
 */
import { useState } from 'react';
import { writeTokenConfig } from '../../bridge/project-scaffold.ts';
import { getBridge } from '../../bridge/shell.ts';
import { gates, type PendingOpen } from '../flows/gates.ts';
import {
  commitProjectOpen,
  type OpenOutcome,
  openProjectDirectory,
  openValidatedProject,
} from '../flows/open-project.ts';

/** Opens a folder as the project. The window then loads again, so a success has no end that could be seen here. */
export function useOpenProject() {
  /** The path that is being opened. */
  const [opening, setOpening] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  /** What has to be answered first. */
  const [question, setQuestion] = useState<PendingOpen | null>(gates.get().welcomeVisit?.pendingOpen ?? null);

  const attempt = async (folder: string, work: () => Promise<OpenOutcome>) => {
    setError(null);
    setOpening(folder);
    try {
      const outcome = await work();
      // Leaves `opening` set on purpose of the reload: the buttons stay disabled until the page is
      // gone.
      if (outcome.status === 'opened') return;
      setQuestion(outcome);
    } catch (reason) {
      // The question isn't touched, so the user can answer it again after a failure.
      setError((reason as Error).message);
    }
    setOpening(null);
  };
  const open = (folder: string) => attempt(folder, () => openProjectDirectory(folder));

  return {
    opening,
    error,
    question,
    open,
    choose: async () => {
      const folder = await getBridge().selectDirectory();
      // No folder means that nothing was chosen, and the state stays as it was.
      if (folder) await open(folder);
    },
    openAnyway: (folder: string) => attempt(folder, () => openValidatedProject(folder, false)),
    openWithout: (folder: string) => attempt(folder, () => commit(folder)),
    openWith: (folder: string, { yaml, brands }: { yaml: string; brands: string[] }) =>
      attempt(folder, async () => {
        // Written before the commit: if this fails, the project isn't opened and the error is
        // shown.
        await writeTokenConfig(folder, yaml, brands);
        return commit(folder);
      }),
    dropQuestion: () => {
      setError(null);
      setQuestion(null);
    },
  };
}

/**
 * Gives the commit the outcome that `attempt` expects. A failure is thrown on to it.
 */
async function commit(folder: string): Promise<OpenOutcome> {
  await commitProjectOpen(folder);
  return { status: 'opened' };
}

export type ProjectOpening = ReturnType<typeof useOpenProject>;
