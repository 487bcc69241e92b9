import { hasUnbuildableCharacter } from '../../../common/project/project-directory.ts';

/** Why a name can't be that of a project's folder; null when it can. */
export function projectNameProblem(name: string): string | null {
  const trimmed = name.trim();
  if (!trimmed) return 'Please enter a project name.';
  const isInvalid = /[/\\:*?"<>|]/.test(trimmed) || /^\.+$/.test(trimmed) || hasUnbuildableCharacter(trimmed);
  return isInvalid ? 'Project name contains invalid characters.' : null;
}

/** The folder's own separator: the interface doesn't know the system that it runs on. */
export function pathIn(folder: string, name: string): string {
  return `${folder}${folder.includes('\\') ? '\\' : '/'}${name}`;
}
