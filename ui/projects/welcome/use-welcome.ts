/*
 * Holds the state behind the welcome screen: which view shows, which path is being opened, and the
 * actions that move between them. Openings and the step into the wizard run as attempts with an
 * abort signal, so an action that was overtaken leaves the view alone. An opening that needs an
 * answer turns into a question view. Creating a project checks name and tools, asks for a folder,
 * starts the job and follows its events into the scaffolding view.
 */
import { useEffect, useRef, useState } from 'react';
import type { NodeNpmCheck } from '../../../common/account/settings.ts';
import { scaffoldProject } from '../../bridge/project-scaffold.ts';
import { validateNodeNpm } from '../../bridge/settings.ts';
import { getBridge } from '../../bridge/shell.ts';
import { useAttempt } from '../../store/attempt.ts';
import { type FollowedJob, followJob } from '../../workspace/followed-job.ts';
import { mayLeave } from '../../workspace/leaving.ts';
import { isNodeSound } from '../../workspace/node-check.ts';
import {
  commitProjectOpen,
  type OpenOutcome,
  openProjectDirectory,
  openValidatedProject,
  type PendingOpen,
} from '../../workspace/open-project.ts';
import { leaveProject } from '../../workspace/project.ts';
import type { WelcomePhase } from '../../workspace/welcome-visit.ts';
import type { CreateProject } from '../wizard/new-project.ts';
import { pathIn, projectNameProblem } from '../wizard/project-name.ts';

/** What the screen shows, with all that it needs for it. */
export type WelcomeView =
  | { phase: 'choose' | 'naming' | 'cloud-projects' }
  | { phase: 'scaffolding'; job: FollowedJob; directory: string }
  | ({ phase: 'open-confirm' | 'token-import' } & { pending: PendingOpen });

const START: WelcomeView = { phase: 'choose' };

function firstView(phase: WelcomePhase, pending: PendingOpen | null): WelcomeView {
  // A folder waiting for an answer goes before the phase asked for.
  if (pending) return questionView(pending);
  return phase === 'naming' || phase === 'cloud-projects' ? { phase } : START;
}

const questionView = (pending: PendingOpen): WelcomeView => ({
  phase: pending.status === 'needs-confirm' ? 'open-confirm' : 'token-import',
  pending,
});

export function useWelcome(initialPhase: WelcomePhase, pendingOpen: PendingOpen | null) {
  const [view, setView] = useState<WelcomeView>(() => firstView(initialPhase, pendingOpen));
  const [opening, setOpening] = useState<string | null>(null);
  const { error, cancel, attempt } = useAttempt();
  // Starts as a no-op, so that it can be called before any job is followed.
  const stopFollowing = useRef(() => {});
  useEffect(() => () => stopFollowing.current(), []);

  const open = (folder: string, work: (signal: AbortSignal) => Promise<OpenOutcome>) =>
    attempt(async (signal) => {
      setOpening(folder);
      try {
        const outcome = await work(signal);
        // Only an outcome with dir still needs an answer; the others leave the view as it is.
        if ('dir' in outcome && !signal.aborted) setView(questionView(outcome));
      } finally {
        // After an abort the path may already belong to a newer opening. If A is overtaken by B,
        // clearing here would take away B's spinner.
        if (!signal.aborted) setOpening(null);
      }
    });

  return {
    view,
    error,
    opening,
    back: () => {
      cancel();
      setOpening(null);
      stopFollowing.current();
      setView(START);
    },
    /** A check that hasn't been made yet is made first. */
    startWizard: (toolchain: NodeNpmCheck | null) =>
      attempt(async (signal) => {
        // An overtaken opening leaves its path in place, so it is cleared here, or the rows would
        // stay disabled.
        setOpening(null);
        if (!toolchain) await requireToolchain(false, 'Failed to validate Node.js / npm');
        if (!signal.aborted) setView({ phase: 'naming' });
      }),
    showCloudProjects: () => {
      cancel();
      setOpening(null);
      setView({ phase: 'cloud-projects' });
    },
    openRecent: (folder: string) => open(folder, (signal) => openProjectDirectory(folder, signal)),
    openFolder: () =>
      attempt(async (signal) => {
        const folder = await getBridge().selectDirectory();
        // open starts an attempt with its own signal; the outer one only covers the time in the
        // dialog.
        if (folder && !signal.aborted) await open(folder, (own) => openProjectDirectory(folder, own));
      }),
    openAnyway: (folder: string) => open(folder, (signal) => openValidatedProject(folder, false, signal)),
    commit: commitProjectOpen,
    create: (async ({ projectName, scaffoldOptions, useSystemNode }, choose) => {
      const name = projectName.trim();
      const problem = projectNameProblem(name);
      if (problem) throw new Error(problem);
      await requireToolchain(useSystemNode);
      const folder = await getBridge().selectDirectory({ title: `Choose the folder to create "${name}" in` });
      if (!folder || !(await mayLeave())) return 'cancelled';
      const directory = pathIn(folder, name);
      // Comes before the job is asked for, so that the caller knows the path even when that is
      // refused.
      choose(directory);
      const { jobId } = await scaffoldProject(directory, scaffoldOptions);
      // Events of an earlier job would otherwise go on replacing the view.
      stopFollowing.current();
      stopFollowing.current = followJob(jobId, scaffoldOptions.platform ?? '', (job) => {
        const latest = job.events.at(-1);
        // The next thing that the services do is to open it, while this page stays until the user goes on.
        if (latest?.type === 'step' && latest.step === 'save_settings') leaveProject();
        setView({ phase: 'scaffolding', job, directory });
      });
      return 'started';
    }) satisfies CreateProject,
  };
}

/** Fails with what is missing, a line each. */
async function requireToolchain(useSystemNode: boolean, failure?: string): Promise<void> {
  const check = await validateNodeNpm(useSystemNode).catch((reason: Error) => {
    // The given text replaces the reason only when the check could not run; an unsound result
    // lists its own errors.
    throw new Error(failure ?? reason.message);
  });
  if (!isNodeSound(check)) throw new Error(check.errors.join('\n'));
}
