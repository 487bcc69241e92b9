import { listedNames } from '../../../common/text/listed-names.ts';
import { platforms } from '../../workspace/platforms.ts';

/** For the end of a message. */
export function keptOursNote(kept: readonly string[]): string {
  if (kept.length === 0) return '';
  return ` Both sides changed ${kept.join(', ')}; this copy's version was kept — check nothing from the other side is missing.`;
}

/** `copy` is what the other one is called in the middle of a sentence. */
export function takenNote(taken: readonly string[], copy: string): string {
  return taken.length === 0 ? '' : ` Of ${taken.join(', ')}, the version of ${copy} was used.`;
}

/** Of tokens, which nobody can combine. */
export function overruledNote(tokens: Iterable<string>, copy: string): string {
  const names = listedNames(tokens);
  return names === '' ? '' : ` Both copies changed ${names}. The later change counts, which is that of ${copy}.`;
}

/** Names the platforms some of whose changes couldn't be sent. `ending` says what "Start new work" does for them. */
export function leftOutNote(unflushed: readonly string[], ending?: string): string {
  const { all } = platforms.get();
  const names = unflushed.map((platform) => all.find(({ id }) => id === platform)?.name ?? platform);
  const note = `Some changes for ${names.join(' and ')} couldn't be sent, so they were left out. They are still on this computer`;
  return ending ? `${note}: “Start new work” ${ending}.` : `${note}.`;
}
