type ClassEntry = string | false | null | undefined;

export function classNames(...entries: ClassEntry[]): string {
  return entries.filter(Boolean).join(' ');
}

/**
 * The class list of a member: its block, one `block--modifier` for each modifier that applies, the caller's class last.
 * `memberClass('button', [variant, size, inverted && 'inverted'], className)`
 */
export function memberClass(block: string, modifiers: ClassEntry[], className?: string): string {
  return classNames(block, ...modifiers.map((modifier) => modifier && `${block}--${modifier}`), className);
}
