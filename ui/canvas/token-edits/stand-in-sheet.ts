/*
 * Puts a single stylesheet in memory behind the desktop bridge for tests. Swapping and restoring
 * run the real functions for CSS text and store the result in one shared object, so each call sees
 * what the earlier ones left. The default declaration matches the colour rule of the default
 * sheet.
 */
import { swapTokenInStylesheet, type TokenSwap, takeSwapBack } from '../../../common/canvas/css-token-swap.ts';
import type { CanvasInspectedDeclaration } from '../../../common/canvas/protocol.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';

const CSS = '.btn { color: var(--a); padding: 8px 16px }';

/** For tests: a service that holds one stylesheet. */
export function standInSheet(content = CSS) {
  // Returned to the test as the same object, so a test can read the content or change it between a
  // swap and its undo.
  const sheet = { content };
  standInDesktop({
    swapTokenInStylesheet({ file, swap }: { file: string; swap: TokenSwap }) {
      const before = sheet.content;
      const swapped = swapTokenInStylesheet(before, swap);
      if (swapped.status !== 'ok') return { status: swapped.status, file, reason: 'Not there.' };
      sheet.content = swapped.content;
      return { status: 'ok', file, before, after: sheet.content };
    },
    restoreStylesheet({ expected, content: restored }: { expected: string; content: string }) {
      // Null means the swap can't be taken back from the present content, which then stays as it
      // is and is reported as changed.
      const content = takeSwapBack(sheet.content, restored, expected);
      sheet.content = content ?? sheet.content;
      return { status: content === null ? 'changed' : 'ok' };
    },
  });
  return sheet;
}

/** For tests: what the canvas says of a colour in that stylesheet. */
export const declaration = (part: Partial<CanvasInspectedDeclaration> = {}): CanvasInspectedDeclaration => ({
  property: 'color',
  rawValue: `var(${part.varName ?? '--a'})`,
  selector: '.btn',
  pseudo: null,
  state: null,
  source: 'C:\\ds\\Button.css',
  varName: '--a',
  chain: [],
  resolved: '',
  ...part,
});
