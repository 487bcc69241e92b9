/*
 * Checks a directory, scaffolds a project in it, and proposes and writes its token configuration;
 * each call is told the directory outright.
 */
import { projectScaffold } from '../../common/contract/project-scaffold.ts';
import type { ScaffoldOptions } from '../../common/project/project-scaffold.ts';
import { client } from './client.ts';

export const scaffoldProject = client(
  projectScaffold.scaffoldProject,
  (directory: string, options: ScaffoldOptions) => ({
    directory,
    options,
  }),
);
export const validateProjectDirectory = client(projectScaffold.validateProjectDirectory, (directory: string) => ({
  directory,
}));
export const proposeTokenConfig = client(projectScaffold.proposeTokenConfig, (directory: string) => ({ directory }));
/**
 * `brands` defaults to an empty list, so the request carries an array even when the caller names
 * none.
 */
export const writeTokenConfig = client(
  projectScaffold.writeTokenConfig,
  (directory: string, yaml: string, brands: string[] = []) => ({ directory, yaml, brands }),
);
