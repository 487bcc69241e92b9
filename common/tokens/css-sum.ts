/**
 * Whether a text is a sum, which CSS reckons only inside of "calc(…)": it consists wholly of numbers, references, functions,
 * brackets and signs. "10px / 5px" is none, since nothing is divided by a length: two radii stand so. The token build's
 * configuration in every library holds a copy of this function's body, which therefore stays free of imports: change both.
 */
export function isSum(text: string): boolean {
  const number = '[+-]?(?:\\d+(?:\\.\\d+)?|\\.\\d+)(?:e[+-]?\\d+)?';
  const operand = `(?:~|${number}(?:[a-z]+|%)?)`;
  const step = `(?:(?:\\s+[+-]\\s+|\\s*\\*\\s*)${operand}|\\s*/\\s*(?:~|${number}(?![\\w%.])))`;
  const sum = new RegExp(`^\\s*${operand}${step}+\\s*$`, 'i');
  // References and functions count as numbers. What was a sum in brackets is marked.
  let rest = text.replaceAll('~', '?').replace(/\{[^{}]+\}/g, '1');
  for (let before = ''; before !== rest; ) {
    before = rest;
    rest = rest.replace(/([\w-]*)\(([^()]*)\)/g, (all, name, inside) => {
      if (name) return '1';
      if (sum.test(inside)) return '~';
      return /^[\w.%~+-]+$/.test(inside.trim()) ? inside.trim() : all;
    });
  }
  return rest.trim() === '~' || sum.test(rest);
}
