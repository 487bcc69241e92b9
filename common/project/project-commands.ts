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
  /** What it starts of `package.json`, in a question about it. */
  scripts?: { name: string; line: string }[];
}

const NOT_APPROVED = 'not approved on this machine';

/** Why a command that the user has turned down did not run. */
export function refusalOf({ line, key, file }: ProjectCommand): string {
  return `"${line}" did not run, since it is ${NOT_APPROVED} (${key} in ${file}). Open the project again to be asked about it.`;
}

/** Why nothing of the project runs that could, as in a folder that somebody has only looked into. */
export const PROGRAMS_WAIT = `This project's programs wait, since they are ${NOT_APPROVED}. Press "Run them" at the top of the window to be asked about them.`;

/** Whether an error tells of such a refusal. Only the user can mend it: no change to the project's files does. */
export const isRefusal = (error: string): boolean => error.includes(NOT_APPROVED);

/** A program and its arguments as one would type them, so that no two commands read alike. */
export function commandLine(program: string, args: readonly string[] = []): string {
  return [program, ...args].map(typed).join(' ');
}

function typed(word: string): string {
  return /^[\w@%+=:,./{}-]+$/.test(word) ? word : `'${word.replaceAll("'", "'\\''")}'`;
}
