/** A command that a file of the project names. Such files also come from teammates, by git and by sync. */
export interface ProjectCommand {
  /** Relative to the project's folder: "corvalen.yml", "platforms/react/platform.yml". */
  file: string;
  /** Where it stands in the file: "tokens.build", "scripts.lint". */
  key: string;
  /** As one would type it. */
  line: string;
  /** The folder that it runs in. Absolute. */
  cwd: string;
}

/** A program and its arguments as one would type them, so that no two commands read alike. */
export function commandLine(program: string, args: readonly string[] = []): string {
  return [program, ...args].map(typed).join(' ');
}

function typed(word: string): string {
  return /^[\w@%+=:,./{}-]+$/.test(word) ? word : `'${word.replaceAll("'", "'\\''")}'`;
}
