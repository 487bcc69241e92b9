/*
 * Serves reading, writing and listing of project files, fetching of images and installing of
 * dependencies, with the project root put in front of each request. Writing, fetching and
 * installing run under `stopAs`, so their signal can end them midway.
 */
import { projectFiles } from '../common/contract/project-files.ts';
import { stoppable } from '../lib/process/stoppable.ts';
import { installDependency } from '../lib/project-files/install-dependency.ts';
import {
  fetchProjectImage,
  listProjectDirectory,
  readProjectFile,
  writeProjectFile,
} from '../lib/project-files/project-files.ts';
import { changingProject, inProject, saveReply, serve } from './serve.ts';

/**
 * `writeFile` needs `base` twice, for the write and for the reply. `listDirectory` takes '.' when
 * the request or its path is missing or empty.
 */
export const registerFileHandlers = () =>
  serve(projectFiles, {
    readFile: inProject((projectRoot, { path }) => readProjectFile(projectRoot, path)),
    writeFile: changingProject(async (projectRoot, { path, content, base, stopAs }) =>
      stoppable(stopAs, async (signal) =>
        saveReply(base, await writeProjectFile(projectRoot, path, content, base, signal), { path }),
      ),
    ),
    fetchImage: inProject((projectRoot, { url, path, hosts, stopAs }) =>
      stoppable(stopAs, (signal) => fetchProjectImage(projectRoot, url, path, { hosts, signal })),
    ),
    listDirectory: inProject((projectRoot, asked) => listProjectDirectory(projectRoot, asked?.path || '.')),
    installDependency: inProject((projectRoot, request) =>
      stoppable(request.stopAs, (signal) => installDependency(projectRoot, request, signal)),
    ),
  });
