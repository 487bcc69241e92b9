import { projectFiles } from '../../common/contract/project-files.ts';
import { client } from './client.ts';

export const readFile = client(projectFiles.readFile, (path: string) => ({ path }));
export const writeFile = client(projectFiles.writeFile, (path: string, content: string, base?: string) => ({
  path,
  content,
  base,
}));
export const fetchImage = client(projectFiles.fetchImage, (url: string, path: string) => ({ url, path }));
export const listDirectory = client(projectFiles.listDirectory, (path?: string) => (path ? { path } : undefined));
export const installDependency = client(
  projectFiles.installDependency,
  (packageName: string, version?: string, isDev?: boolean) => ({ packageName, version, isDev }),
);
