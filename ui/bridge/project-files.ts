import { projectFiles } from '../../common/contract/project-files.ts';
import { client } from './client.ts';
import { untilAborted } from './stopping.ts';

export const readFile = client(projectFiles.readFile, (path: string) => ({ path }));
export const writeFile = client(projectFiles.writeFile, (path: string, content: string, base?: string) => ({
  path,
  content,
  base,
}));
export const fetchImage = client(projectFiles.fetchImage, (url: string, path: string) => ({ url, path }));
export const listDirectory = client(projectFiles.listDirectory, (path?: string) => (path ? { path } : undefined));

const install = client(projectFiles.installDependency);
/** Ends with the signal: the packages are then as they were. */
export const installDependency = (packageName: string, version?: string, isDev?: boolean, signal?: AbortSignal) =>
  untilAborted(signal, (stopAs) => install({ packageName, version, isDev, ...(stopAs && { stopAs }) }));
