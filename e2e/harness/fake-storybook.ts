import { chmod, mkdir, symlink } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { Behaviour } from '../../stand-ins/storybook.ts';
import { freshProject, type Project } from './project.ts';

export const STORYBOOK_PROGRAM = fileURLToPath(new URL('../../stand-ins/storybook.ts', import.meta.url));

export interface FakeLibrary extends Behaviour {
  port: number;
  startCommand?: string;
}

/** A project whose libraries have a stand-in for Storybook installed. The first platform is the active one. */
export async function projectWithStorybook(libraries: Record<string, FakeLibrary>): Promise<Project> {
  const platforms = Object.keys(libraries);
  const project = await freshProject({ 'platforms/platforms.json': { active: platforms[0], platforms } });
  for (const [id, { port, startCommand, ...behaviour }] of Object.entries(libraries)) {
    const library = `platforms/${id}/ds-lib`;
    await project.lay({
      // JSON is YAML too.
      [`platforms/${id}/platform.yml`]: { storybook: { baseUrl: `http://localhost:${port}/`, startCommand } },
      [`${library}/package.json`]: { private: true },
      [`${library}/.storybook/main.js`]: behaviour,
      [`${library}/node_modules/storybook/package.json`]: { name: 'storybook' },
    });
    // This isn't recursive: it relies on `lay` having just made node_modules for the package.json
    // inside it.
    await mkdir(project.at(`${library}/node_modules/.bin`));
    // A link is run with the mode of its target, so the program itself has to be executable.
    await chmod(STORYBOOK_PROGRAM, 0o755);
    await symlink(STORYBOOK_PROGRAM, project.at(`${library}/node_modules/.bin/storybook`));
  }
  return project;
}
