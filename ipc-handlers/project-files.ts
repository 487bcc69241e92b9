import { projectFiles } from '../common/contract/project-files.ts';
import { installDependency } from '../lib/project-files/install-dependency.ts';
import {
  fetchProjectImage,
  listProjectDirectory,
  readProjectFile,
  writeProjectFile,
} from '../lib/project-files/project-files.ts';
import { serve } from './serve.ts';

export const registerFileHandlers = () =>
  serve(projectFiles, {
    readFile: ({ path }) => readProjectFile(path),
    writeFile: async ({ path, content }) => {
      await writeProjectFile(path, content);
      return { ok: true, path };
    },
    fetchImage: ({ url, path }) => fetchProjectImage(url, path),
    listDirectory: (asked) => listProjectDirectory(asked?.path || undefined),
    installDependency: (request) => installDependency(request ?? {}),
  });
