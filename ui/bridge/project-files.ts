import { projectFiles } from '../../common/contract/project-files.ts';
import { client } from './client.ts';
import { untilAborted } from './stopping.ts';

export const readFile = client(projectFiles.readFile, (path: string) => ({ path }));

const write = client(projectFiles.writeFile);
/** The designer may be asked first. That question ends with the signal, and nothing is written. */
export const writeFile = (path: string, content: string, base?: string, signal?: AbortSignal) =>
  untilAborted(signal, (stopAs) => write({ path, content, base, ...(stopAs && { stopAs }) }));

const fetchFrom = client(projectFiles.fetchImage);
/** As `writeFile`. `hosts` are those that the designer has named. */
export const fetchImage = (url: string, path: string, hosts?: string[], signal?: AbortSignal) =>
  untilAborted(signal, (stopAs) => fetchFrom({ url, path, ...(hosts && { hosts }), ...(stopAs && { stopAs }) }));

export const listDirectory = client(projectFiles.listDirectory, (path?: string) => (path ? { path } : undefined));

const install = client(projectFiles.installDependency);
/** Ends with the signal: the packages are then as they were. */
export const installDependency = (packageName: string, version?: string, isDev?: boolean, signal?: AbortSignal) =>
  untilAborted(signal, (stopAs) => install({ packageName, version, isDev, ...(stopAs && { stopAs }) }));
