/*
 * Asks for one zip archive in a file dialog over the window, titled by its kind.
 */
import type { Desktop } from './serve.ts';

/** Null when the user picks none. */
export function pickArchive(kind: 'Plugin' | 'Skill', { shell, window }: Desktop): Promise<string | null> {
  const filters = [{ name: `${kind} archive`, extensions: ['zip'] }];
  return shell.pickFile({ title: `Install ${kind}`, filters }, window);
}
