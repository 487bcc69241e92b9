// biome-ignore-all lint/suspicious/noControlCharactersInRegex: escape sequences begin with one

/**
 * As ECMA-48 has them: ESC and one letter, or ESC, "[", parameters and a final letter. Titles and links begin with ESC and
 * "]", and end with BEL or ESC and a backslash.
 */
const ESCAPE_SEQUENCES = /\x1b(?:\][^\x07\x1b\n]*(?:\x07|\x1b\\)|[@-Z\\-_]|\[[0-?]*[ -/]*[@-~])/g;
/** An address, the text that stands for it, and the end of the link. */
const LINKS = /\x1b\]8;[^;\x07\x1b\n]*;([^\x07\x1b\n]+)(?:\x07|\x1b\\)([^\x07\x1b\n]*)\x1b\]8;;(?:\x07|\x1b\\)/g;
const BEGUN_SEQUENCE =
  /\x1b(?:\[[0-?]*[ -/]*|\][^\x07\x1b\n]*\x1b?|\]8;[^;\n]*;[^\x07\x1b\n](?:(?!\x1b\]8;;(?:\x07|\x1b\\))[^\n])*)?$/;

/** What a program writes for a terminal, without its colours. */
export function plainText(text: string): string {
  return text.replace(LINKS, wholeAddress).replace(ESCAPE_SEQUENCES, '');
}

/** Terminals lead to the address behind a link, so programs cut the one that is to be seen. */
function wholeAddress(_: string, address: string, text: string): string {
  return /(\.{3}|…)$/.test(text) && address.startsWith(text.replace(/(\.{3}|…)$/, '')) ? address : text;
}

/** Does the same for output that is read in pieces: a sequence may begin in one and end in the next. */
export function plainTextReader(): (chunk: string) => string {
  let begun = '';
  return (chunk) => {
    const text = begun + chunk;
    begun = BEGUN_SEQUENCE.exec(text)?.[0] ?? '';
    return plainText(text.slice(0, text.length - begun.length));
  };
}
