import type { PlatformJobEvent } from '../../common/platforms/platform-job.ts';
import type { ScaffoldOptions } from '../../common/project/project-scaffold.ts';
import { definedCustomProperties } from '../../common/tokens/token-names.ts';
import { scaffoldProject } from '../../lib/projects/project-scaffold.ts';
import { jobEvents } from './job-events.ts';
import type { Project } from './project.ts';

const LIBRARY = 'platforms/react/ds-lib';

/** Creates a project and answers what was reported, up to the last event. No preview is started. */
export function createProject(
  directory: string,
  options: ScaffoldOptions,
  onEvent?: (event: PlatformJobEvent) => void,
): Promise<PlatformJobEvent[]> {
  return jobEvents((window) => scaffoldProject(directory, options, window, async () => {}), onEvent);
}

/** Custom properties that the React library's components read and its stylesheets don't define. */
export async function undefinedProperties(project: Project): Promise<string[]> {
  const read = (path: string) => project.text(`${LIBRARY}/${path}`);
  const built = await Promise.all(['src/tokens/variables.css', 'src/tokens/fonts.css'].map(read));
  const defined = new Set(built.flatMap(definedCustomProperties));
  // The records beside the components quote their specs.
  const files = (await project.files(`${LIBRARY}/src/components`)).filter((path) => !path.endsWith('.json'));
  const texts = await Promise.all(files.map((path) => read(`src/components/${path}`)));
  const used = texts.flatMap((text) => [...text.matchAll(/var\((--[\w-]+)/g)].map(([, name = '']) => name));
  return [...new Set(used)].filter((name) => !defined.has(name));
}
