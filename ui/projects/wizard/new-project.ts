import type { ScaffoldOptions } from '../../../common/project/project-scaffold.ts';

export interface NewProject {
  projectName: string;
  scaffoldOptions: ScaffoldOptions;
  useSystemNode: boolean;
}

/**
 * Resolves once the project is being created, or the user has called it off. Fails with a sentence to show; `choose`
 * has heard by then which folder it speaks of, if there is one.
 */
export type CreateProject = (
  project: NewProject,
  choose: (directory: string) => void,
) => Promise<'started' | 'cancelled'>;
