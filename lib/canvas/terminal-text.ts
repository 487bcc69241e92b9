/** As ECMA-48 has them: ESC and one letter, or ESC, "[", parameters and a final letter. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: escape sequences begin with one
const ESCAPE_SEQUENCES = /\x1b(?:[@-Z\\-_]|\[[0-?]*[ -/]*[@-~])/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: see above
const BEGUN_SEQUENCE = /\x1b(?:\[[0-?]*[ -/]*)?$/;

/** What a program writes for a terminal, without its colours. */
export function plainText(text: string): string {
  return text.replace(ESCAPE_SEQUENCES, '');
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
