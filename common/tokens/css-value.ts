/**
 * Whether a text is one complete CSS value. A stylesheet goes on behind such a value as if nothing were there; behind any
 * other, such as one with a bracket or a quote too few, it may lose whatever follows. The token build's configuration in
 * every library holds a copy of this function's body, which therefore stays free of imports: change both.
 */
export function isWholeCssValue(text: string): boolean {
  const pieces =
    /\/\*.*?\*\/|"(?:[^"\\\n\r\f]|\\(?:\r\n|.))*"|'(?:[^'\\\n\r\f]|\\(?:\r\n|.))*'|(?<![\w\u0080-\uffff#@-])url\((?:\s*(?:[^\s"'()\\]|\\[^\n\r\f])*\s*\)|(?!\s*["']))|\\[^\n\r\f]/gis;
  let rest = text.replace(pieces, (piece) => {
    if (/^["'/]/.test(piece)) return piece.startsWith('/') ? ' ' : '0';
    // An address without quotes has rules of its own, also where escapes spell its name.
    return piece.startsWith('\\') ? '`' : piece.length > 4 ? '()' : ';';
  });
  if (text.includes('\0') || rest.trim() === '' || /["'\\;!{}]|\/\*|`.*\(|\(.*`/s.test(rest)) return false;
  for (let before = ''; before !== rest; ) {
    before = rest;
    rest = rest.replace(/\([^()[\]]*\)|\[[^()[\]]*\]/g, '');
  }
  return !/[()[\]]/.test(rest);
}
