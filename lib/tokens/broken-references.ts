/**
 * What the last build had to leave out since it refers to nothing. A build happens once after a change, and whoever asks
 * later, or after a restart, has to hear of it as well.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { LeftOutToken } from '../../common/tokens/left-out-tokens.ts';
import { shownPath } from '../../common/tokens/token-tree.ts';
import { writeFileAtomic } from '../files/atomic-file.ts';
import { rm } from '../files/held-files.ts';

const MOST_NAMED = 3;

export async function noteBrokenReferences(projectRoot: string, tokens: readonly LeftOutToken[]): Promise<void> {
  const text = tokens.length > 0 ? textFor(tokens) : null;
  if (text === brokenReferences(projectRoot)) return;
  if (text === null) await rm(noteFile(projectRoot), { force: true });
  else await writeFileAtomic(noteFile(projectRoot), text);
}

/** In sentences for a designer; null when there are none. */
export function brokenReferences(projectRoot: string): string | null {
  try {
    return readFileSync(noteFile(projectRoot), 'utf8');
  } catch {
    return null;
  }
}

function textFor(tokens: readonly LeftOutToken[]): string {
  const named = tokens.slice(0, MOST_NAMED).map(({ path, layer, mode, reason }) => {
    const place = mode === undefined ? layer : `${layer}, ${mode}`;
    return `${shownPath(path)} (${place}) can’t be built: ${reason[0]?.toLowerCase()}${reason.slice(1)}.`;
  });
  const more = tokens.length - named.length;
  const others = more > 0 ? [`So it is with ${more} more.`] : [];
  return [...named, ...others, 'The stylesheets go without them until that is mended on the Tokens page.'].join(' ');
}

const noteFile = (projectRoot: string) => join(projectRoot, '.corvalen', 'broken-references.txt');
