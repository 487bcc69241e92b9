export interface OutlinedNode {
  id: string;
  name: string | null;
}

const FRAME = /^(frame|instance|symbol|component)$/i;

/** The frames of a page, as Figma's tool server outlines it in markup: what lies in them belongs to them. */
export function outermostFrames(outline: string): OutlinedNode[] {
  const found: OutlinedNode[] = [];
  let depth = 0;
  for (const [, isEnd, tag = '', attributes = '', isWhole] of outline.matchAll(
    /<(\/)?([\w-]+)((?:"[^"]*"|[^">])*?)(\/)?>/g,
  )) {
    if (!FRAME.test(tag)) continue;
    if (isEnd) {
      depth -= 1;
      continue;
    }
    const id = /\sid="([^"]+)"/.exec(attributes)?.[1];
    if (depth === 0 && id) found.push({ id, name: /\sname="([^"]+)"/.exec(attributes)?.[1] ?? null });
    if (!isWhole) depth += 1;
  }
  // A page may hold nothing but loose shapes.
  const [, first] = /\sid="(\d+:\d+)"/.exec(outline) ?? [];
  return found.length > 0 || !first ? found : [{ id: first, name: null }];
}
