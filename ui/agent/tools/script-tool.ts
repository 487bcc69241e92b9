/*
 * Lets the model run a project command and reports its output and exit code. A script id that the
 * callbacks list runs without a question; a free-form command goes through permissionFor unless
 * the same one was allowed earlier in callbacks.known. Refusals come back as messages that tell
 * the model what to do or why nothing ran. Each run that does happen ends in report, which shapes
 * the answer.
 */
import { commandLine } from '../../../common/project/project-commands.ts';
import type { ScriptResult } from '../../../common/project/project-scripts.ts';
import { cutText } from '../../../common/text/cut-text.ts';
import { permissionFor } from './permission.ts';
import { refused, type ToolOutcome, tool } from './tool.ts';
import { listOf, number, optional, saying, text } from './tool-input.ts';

/** The most that the model gets of each of a command's two outputs. */
const RUN_SCRIPT_OUTPUT_CAP = 8000;

/**
 * An empty list passes, as every holds for no entries.
 */
const isTextList = (value: unknown) => Array.isArray(value) && value.every((entry) => typeof entry === 'string');

export const runScript = tool({
  name: 'run_script',
  doing: 'Running a command…',
  description:
    'Run a command in the project, in one of two ways: an allow-listed script `id` from the `scripts:` list of platform.yml, which runs at once, or a free-form `command` with `args`, which the user is asked to allow or deny before it runs. Prefer the allow-listed form: it is faster and interrupts nobody. Use the free-form one for ad-hoc commands that the user has implicitly authorised, always with a short `reason`, which the permission prompt shows. The answer carries the standard output, the error output and the exit code.',
  input: {
    id: optional(
      text(
        'An allow-listed script id from platform.yml `scripts:`. When given, `command`, `args` and `cwd` are ignored.',
      ),
    ),
    command: optional(text('The executable to run. Needed when no `id` is given, ignored when one is.')),
    args: optional(saying('args must be an array of strings', listOf(text(), "The command's arguments."), isTextList)),
    cwd: optional(text('The working directory relative to the project root. Defaults to the project root.')),
    timeout: optional(number('A time limit in milliseconds, at most 600000. Defaults to 120000.')),
    reason: optional(
      text(
        'A short rationale, shown in the permission prompt when the command is not allow-listed. Recommended for free-form commands.',
      ),
    ),
  },
  feature: 'scripts',
  failure: 'Error running script: ',
  run: async ({ id, command, args = [], cwd, timeout, reason }, { services, callbacks }) => {
    // An id wins over a command given beside it. An empty id counts as none and falls through to
    // the command.
    if (id) {
      // Without a whitelist in the callbacks no id is found, so each one is refused.
      if (callbacks.scriptWhitelist?.some((script) => script.id === id))
        return report(
          await services.runScript(
            { id, ...(callbacks.runsEveryCommand?.() && { isAllowed: true }) },
            callbacks.signal,
          ),
        );
      return refused(
        `Error: script id "${id}" is not declared in platform.yml under \`scripts:\`. The designer can declare it there.`,
      );
    }
    if (!command) return refused('Error: run_script requires either `id` or `command`.');
    // Spreading false or undefined adds nothing, so the isAllowed key reaches the service just
    // when the callback says that every command may run.
    const isAllowed = callbacks.runsEveryCommand?.() && { isAllowed: true };
    const run = () => services.runScript({ command, args, cwd, timeout, ...isAllowed }, callbacks.signal);
    // JSON keeps the argument borders: ["a b"] and ["a","b"] give different keys, though both
    // would read the same when joined by spaces. A missing cwd counts as ''. Timeout and reason
    // aren't part of the key, so changing them asks no new question.
    const allowed = `allowed ${JSON.stringify([command, args, cwd ?? ''])}`;
    if (callbacks.known?.has(allowed)) return report(await run());
    // The files are looked up to be shown with the question; where every command may run, that
    // lookup is spared.
    const files = isAllowed ? [] : await services.filesOfCommand({ command, args, cwd });
    switch (await permissionFor({ command, args, cwd, reason, ...(files.length > 0 && { files }) }, callbacks)) {
      case 'nobody to ask':
        return refused(
          'Error: nobody can be asked about this command now. The designer can run it themselves, or declare it in platform.yml under `scripts:`.',
        );
      case 'denied':
        return refused('User denied permission to run this command.');
      case 'allowed':
        // What the designer hasn't read is asked about once they want to.
        if (!isAllowed) callbacks.known?.set(allowed, true);
        return report(await run());
    }
  },
});

function report({ command, args, cwd, exitCode, stdout, stderr }: ScriptResult): ToolOutcome {
  // Each output is cut on its own, so a long stdout can't crowd out the error text. An empty one
  // leaves out its heading too.
  const output = (name: string, text: string) =>
    text ? [`--- ${name} ---`, cutText(text, RUN_SCRIPT_OUTPUT_CAP)] : [];
  const lines = [
    `$ ${commandLine(command, args)}`,
    `cwd: ${cwd}`,
    `exit: ${exitCode}`,
    ...output('stdout', stdout),
    ...output('stderr', stderr),
  ];
  // Any exit code but 0 marks the answer as an error, yet the model still gets both outputs to
  // learn from.
  return { content: lines.join('\n'), is_error: exitCode !== 0 };
}
