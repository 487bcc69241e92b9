/** Characters that turn the reading order around or take no room: with them a command can look like another one. */
const HIDING = /[\u00ad\u061c\u200b-\u200f\u2028-\u202e\u2060-\u2069\ufeff]/g;

/** A command as the designer has to see it before allowing it, with the characters that hide something written out. */
export function readableCommand(command: string): string {
  return command.replace(HIDING, (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`);
}
