/** Windows starts a command file only through its command interpreter, which reads the whole line once more. */
export function needsShell(command: string, platform = process.platform): boolean {
  return platform === 'win32' && /\.(cmd|bat)$/i.test(command);
}

/** The program, arguments and options with which `spawn` starts a command, whatever file it is. */
export function spawnArguments(
  command: string,
  args: readonly string[],
): [program: string, args: readonly string[], options: { windowsVerbatimArguments: boolean }] {
  return needsShell(command)
    ? [process.env.ComSpec ?? 'cmd.exe', interpreterArguments(command, args), { windowsVerbatimArguments: true }]
    : [command, args, { windowsVerbatimArguments: false }];
}

/**
 * The interpreter's own arguments for one command file, to be passed on verbatim. Each argument arrives as
 * exactly one, and none can add a command.
 */
export function interpreterArguments(command: string, args: readonly string[]): string[] {
  const line = [`"${command}"`, ...args.map(quote)].join(' ');
  // Extensions on, since quoting relies on them; delayed expansion off, so that "!" is ordinary text.
  return ['/e:ON', '/v:OFF', '/d', '/s', '/c', `"${line}"`];
}

function quote(argument: string): string {
  if (/[\0\r\n]/.test(argument)) throw new Error('A command file on Windows takes no argument with a line break.');
  const text = argument
    // A program reads backslashes before a quote as pairs.
    .replace(/(\\*)("|$)/g, (_, slashes: string, end: string) => slashes + slashes + (end && '""'))
    // An empty piece of a variable that always exists: it keeps "%NAME%" from being replaced by its value.
    .replaceAll('%', '%%cd:~,%');
  return `"${text}"`;
}
