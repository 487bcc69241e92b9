/*
 * Builds the single yes-or-no question that lets a project's new commands run, grouped by the file
 * that names them. Closing the box counts as a refusal, because the cancel button is the first
 * one.
 */
import { relative } from 'node:path';
import type { ProjectCommand } from '../common/project/project-commands.ts';
import type { AskAboutCommands } from '../lib/permissions/approved-commands.ts';
import type { Desktop } from './serve.ts';

/** One question for all the commands that are new in a project's files. */
export function askAboutCommands({ shell, window }: Desktop): AskAboutCommands {
  return async (projectRoot, commands) => {
    // A set keeps the order of first appearance, so two commands of one file share a heading, and
    // the files stand in the order in which their commands came.
    const files = [...new Set(commands.map(({ file }) => file))];
    const detail = files.map((file) =>
      [`${file}:`, ...commands.filter((command) => command.file === file).map(described(projectRoot))].join('\n'),
    );
    const { button } = await shell.showMessageBox(
      {
        kind: 'question',
        title: 'Commands of this project',
        message: commands.length === 1 ? 'May this command run?' : `May these ${commands.length} commands run?`,
        detail: `${detail.join('\n\n')}\n\nThe project's files name them, and such files may come from a teammate. Without them the project opens all the same. You are asked again when one changes.`,
        buttons: ["Don't run", 'Allow'],
        defaultButton: 0,
        cancelButton: 0,
      },
      window,
    );
    return button === 1;
  };
}

function described(projectRoot: string) {
  return ({ line, key, cwd }: ProjectCommand): string => {
    // Empty when the command runs in the project's root, and then no folder is named. For the root
    // `/work/ui` and the cwd `/work/ui/docs` the line ends in `, in docs` and the key.
    const folder = relative(projectRoot, cwd);
    return `  ${line}${folder ? `, in ${folder}` : ''} (${key})`;
  };
}
