import type { FlatToken } from '../../../common/tokens/token-tree.ts';

/** As the stylesheet draws them: rows that are out of sight take up their place all the same. */
export const ROW_HEIGHT = 36;
export const HEAD_HEIGHT = 32;

export interface RowGroup {
  /** The same wherever the group stands: a search moves it, and would have all its rows drawn anew. */
  key: string;
  title: string;
  tokens: FlatToken[];
  /** From the top of the list, in pixels. */
  top: number;
  height: number;
}

/** Neighbouring tokens under one head: "color.blue" stands over "color.blue.50" and "color.blue.hover.text". */
export function groupRows(tokens: readonly FlatToken[]): RowGroup[] {
  const groups: RowGroup[] = [];
  const counts = new Map<string, number>();
  for (const token of tokens) {
    const title = groupTitle(token.path);
    let group = groups.at(-1);
    if (group?.title !== title) {
      const count = counts.get(title) ?? 0;
      counts.set(title, count + 1);
      group = {
        key: `${title} ${count}`,
        title,
        tokens: [],
        top: group ? group.top + group.height : 0,
        height: HEAD_HEIGHT,
      };
      groups.push(group);
    }
    group.tokens.push(token);
    group.height += ROW_HEIGHT;
  }
  return groups;
}

export function groupTitle(path: string): string {
  const keys = path.split('.');
  return keys.slice(0, Math.max(1, Math.min(2, keys.length - 1))).join('.');
}

/** Where a token's row begins; null when it isn't among them. */
export function topOfRow(groups: readonly RowGroup[], path: string): number | null {
  for (const { top, tokens } of groups) {
    const index = tokens.findIndex((token) => token.path === path);
    if (index !== -1) return top + HEAD_HEIGHT + index * ROW_HEIGHT;
  }
  return null;
}
