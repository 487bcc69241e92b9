/**
 * What a stylesheet's own text says. A browser forgets a shorthand that reads a custom property as soon as the same
 * block sets one of its sides apart: `padding: var(--s); padding-top: 0` leaves three sides without any value.
 */
const MARKS = /\/\*[\s\S]*?(?:\*\/|$)|\\.|"(?:[^"\\]|\\.)*"?|'(?:[^'\\]|\\.)*'?|\burl\(\s*[^"'\s)][^)]*\)?|[{};]/gi;

interface Block {
  prelude: string;
  /** The block's own declarations up to a rule nested in it, or behind one. */
  text: string;
  /** As the browser writes them. */
  cssText: string;
}

export interface WrittenBlocks {
  /** The declarations of the next block that reads so. */
  find(selectorText: string, cssText: string): string | null;
}

export function writtenBlocks(text: string): WrittenBlocks {
  let blocks: Block[] | null = null;
  return {
    find(selectorText, cssText) {
      blocks ??= readBlocks(text);
      const place = blocks.findIndex(
        (block) => block.cssText === cssText && selectorsAsShown(block.prelude).includes(selectorText),
      );
      return blocks.splice(place, place < 0 ? 0 : 1)[0]?.text ?? null;
    },
  };
}

function readBlocks(source: string): Block[] {
  const { style } = document.createElement('i');
  const found: Block[] = [];
  const open = [{ prelude: '', text: '' }];
  const close = ({ prelude, text }: { prelude: string; text: string }) => {
    style.cssText = text;
    if (prelude && text.includes('var(')) found.push({ prelude, text, cssText: style.cssText });
  };
  let start = 0;
  const text = source.replace(MARKS, (mark) => (mark.startsWith('/*') ? ' '.repeat(mark.length) : mark));
  for (const { 0: mark, index } of text.matchAll(MARKS)) {
    if (!'{};'.includes(mark)) continue;
    const statement = text.slice(start, index).trim();
    const block = open.at(-1) as Block;
    start = index + 1;
    if (mark === '{') {
      close(block);
      block.text = '';
      open.push({ prelude: statement, text: '' });
      continue;
    }
    if (statement) block.text += `${statement};`;
    if (mark === '}' && open.length > 1) close(open.pop() as Block);
  }
  return found;
}

const shown = new Map<string, string[]>();

/** Selectors as the browser tidies them: those of a rule by itself, and of one nested in another. */
function selectorsAsShown(prelude: string): string[] {
  const known = shown.get(prelude);
  if (known) return known;
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(`${prelude} {} a { ${prelude} {} }`);
  const rules = [...sheet.cssRules].flatMap((rule) => [rule, ...(rule instanceof CSSStyleRule ? rule.cssRules : [])]);
  const texts = rules.flatMap((rule) => (rule instanceof CSSStyleRule ? rule.selectorText : []));
  shown.set(prelude, texts);
  return texts;
}
