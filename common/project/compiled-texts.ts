/** Texts that have a program run while they are compiled: another one that they name, or what stands in them. */

const STRING = /"(?:\\.|[^"\\\n])*"|'(?:\\.|[^'\\\n])*'/;
const BLOCK_COMMENT = /\/\*[\s\S]*?\*\//;
/** Only some languages end a comment with its line. */
const LINE_COMMENT = /\/\/.*/;
/** A part of a component and a tagged text: what is a comment around them is none in there. */
const INSETS = /(?<=<style\b[^>]*>)[\s\S]*?(?=<\/style|$)|(?<=[\w)\]>]`)[^`]*/gi;
/** Also by a name that is only put together while it is compiled. */
const NAMING = /(?<=(?:^|[;{}>`\n]|<!--)\s*)@(?:(?:plugin|config)(?![\w-])|[\w-]*(?:\\|#\{))[^;{}]*/gi;

/** The statements by which a stylesheet names a program, as Tailwind and Less know them. */
function namingStatements(text: string): string[] {
  if (!text.includes('@')) return [];
  return [text, ...(text.match(INSETS) ?? [])]
    .flatMap((part) => [withoutComments(part, BLOCK_COMMENT), withoutComments(part, BLOCK_COMMENT, LINE_COMMENT)])
    .flatMap((reading) => reading.match(NAMING) ?? []);
}

/** Some compilers read a name over the comments in it. */
function withoutComments(text: string, ...comments: RegExp[]): string {
  const parts = new RegExp([STRING, ...comments].map(({ source }) => source).join('|'), 'g');
  return text.replace(parts, (part) => (part.startsWith('/') ? '' : part));
}

/** Tailwind takes away the first and the last character, whatever they are, and Less knows `url()`. */
export function programsNamedIn(text: string): string[] {
  return namingStatements(text).flatMap((statement) => {
    const named = statement.replace(/^@[\w-]+/, '').trim();
    return [named.slice(1, -1), ...named.split(/[\s"'()]+/)].filter(Boolean);
  });
}

const STYLESHEET = /\.(css|less|s[ac]ss|p(ost)?css)$/i;
const LESS = /\.less$/i;
const LESS_PART = /(?<=<style\b[^>]*\blang\s*=\s*["']?less\b[^>]*>)[\s\S]*?(?=<\/style|$)/gi;

/** Where a library allows it, Less runs what stands between backticks, also in whatever else it imports. */
function expressionsOfLess(text: string, path: string): string[] {
  const parts = STYLESHEET.test(path) ? [text] : (text.match(LESS_PART) ?? []);
  const isLess = !STYLESHEET.test(path) || LESS.test(path);
  return parts.flatMap((part) => {
    const read = withoutComments(part, BLOCK_COMMENT, LINE_COMMENT);
    const imported = isLess ? read.match(/@import\b[^;]*\.(?!(css|less)\b)\w+["')?#]/gi) : null;
    return [...(read.match(/`[^`]*`/g) ?? []), ...(imported ?? [])];
  });
}

/** How a part of a component begins, as its compiler and we both read it. */
const PART = /^(\s+[^\s"'<>=/]+(\s*=\s*("[^"]*"|'[^']*'|[^\s"'<>=`]+))?)*\s*\/?>/;
/** In other languages, as Pug, code runs while they are compiled. */
const DESCRIBING = /^["']?([cm]?[jt]sx?|css|s[ac]ss|less|p(ost)?css|html)["']?$/i;
/** Has a compiler take a file of another kind for a stylesheet of Less. */
const TAKEN_FOR_LESS = /\?[^"'`\s]*\.less\b/gi;

/**
 * Whether a change has a compiler run something: another program that the text names, wherever it is imported, or what
 * stands in it. What stood there before is known.
 */
export function runsWhenCompiled(path: string, before: string, after: string): boolean {
  // A page's script may ask for any file as a stylesheet.
  const running = (text: string) => [
    ...namingStatements(text),
    ...expressionsOfLess(text, path),
    ...(text.match(TAKEN_FOR_LESS) ?? []),
  ];
  const known = new Set(running(before));
  if (running(after).some((part) => !known.has(part))) return true;
  // Stylus has a word for programs that can't be told from others.
  if (/\.styl(us)?\b/i.test(after)) return true;
  const tags = after
    .split(/<(?:template|style)(?=[\s/])/i)
    .slice(1)
    .map((part) => PART.exec(part)?.[0]);
  // A tag that can't be read to its end may have any language that the text names.
  return tags.some((tag) => speaksOther(tag ?? after));
}

function speaksOther(text: string): boolean {
  const languages = text.matchAll(/(?<![\w-])lang\s*=\s*([^\s>]*)/gi);
  return [...languages].some(([, language = '']) => !DESCRIBING.test(language));
}
