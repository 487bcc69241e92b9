/*
 * Reads the list of cloud projects and checks one out into a folder. Both hooks run their work
 * through `useAttempt`, which supplies the abort signal and the error; a failure without a message
 * gets a general one.
 */
import { useCallback, useEffect, useState } from 'react';
import type { CloudProject } from '../../../common/project/cloud-projects.ts';
import { checkoutCloudProject, getCloudProjects } from '../../bridge/cloud-projects.ts';
import { getBridge } from '../../bridge/shell.ts';
import { useAttempt } from '../../store/attempt.ts';
import { mayLeave } from '../../workspace/leaving.ts';
import { leaveProject } from '../../workspace/project.ts';
import { pathIn } from '../wizard/project-name.ts';

/** The list is null while it is being read. */
export function useCloudProjects() {
  const [projects, setProjects] = useState<CloudProject[] | null>(null);
  const { error, attempt } = useAttempt();
  const load = useCallback(() => {
    // Also on a later load, so that the former team's projects vanish at once.
    setProjects(null);
    return attempt(
      async (signal) => {
        const { projects: found } = await getCloudProjects();
        if (!signal.aborted) setProjects(found);
      },
      (message) => message || 'Could not load cloud projects.',
    );
  }, [attempt]);
  useEffect(() => {
    void load();
  }, [load]);
  // After a failure the list is still null, which would look like loading without end. The empty
  // list stops that, and `error` tells it from a list that really is empty.
  return { projects: error === null ? projects : [], error, load };
}

/** A clean checkout ends in `open`, which loads the window again with the project. */
export function useCheckout(open: () => void) {
  const [project, setProject] = useState<CloudProject | null>(null);
  const [warnings, setWarnings] = useState<string[]>([]);
  const { error, attempt } = useAttempt();
  const start = (chosen: CloudProject) =>
    attempt(
      async (signal) => {
        const folder = await getBridge().selectDirectory({
          title: `Choose the folder to check out "${chosen.slug}" into`,
        });
        // Leaving is asked about only once a folder is chosen. Up to here nothing has changed, so
        // each of these ways out leaves the screen as it was.
        if (!folder || signal.aborted || !(await mayLeave())) return;
        setProject(chosen);
        try {
          const checkedOut = await checkoutCloudProject(chosen, pathIn(folder, chosen.slug));
          // The services are in the new project by now, while this page may still have another one.
          leaveProject();
          if (checkedOut.warnings.length === 0) open();
          else setWarnings(checkedOut.warnings);
        } finally {
          // Also after a failure, so that another project can be tried.
          setProject(null);
        }
      },
      (message) => message || 'Cloud checkout failed.',
    );
  return { project, warnings, error, start };
}
