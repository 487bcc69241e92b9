import type { MessageBoxOptions } from '../common/desktop/desktop-shell.ts';
import type { ProjectCommand } from '../common/project/project-commands.ts';
import type { AskUser, Permit } from '../lib/permissions/permission.ts';
import { askUntilAnswered } from './question-over-window.ts';
import type { Desktop } from './serve.ts';

/** Asks over the main window, in one question for all that is given. */
export function askOverWindow(desktop: Desktop): AskUser {
  return async (_, permits, signal) => {
    const box = { kind: 'question', ...wording(permits), defaultButton: 0, cancelButton: 0, signal } as const;
    return (await askUntilAnswered(desktop, box)) === 1;
  };
}

type Wording = Pick<MessageBoxOptions, 'title' | 'message' | 'detail' | 'listing' | 'buttons'>;

function wording(permits: Permit[]): Wording {
  const commands = permits.flatMap((permit) => (permit.kind === 'command' ? [permit.command] : []));
  if (commands.length > 0) {
    return {
      title: 'Commands of this project',
      message: commands.length === 1 ? 'May this command run?' : `May these ${commands.length} commands run?`,
      detail: `${listed(commands)}\n\nThe project's files name them, and such files may come from a teammate. Without them the project opens all the same. You are asked again when one changes.`,
      buttons: ["Don't run", 'Allow'],
    };
  }
  const changes = permits.flatMap((permit) => (permit.kind === 'change' ? [permit] : []));
  if (changes.length > 0) {
    const files = changes.map(({ file }) => file).join(', ');
    return {
      title: 'A change that may run programs',
      message: `May the agent change ${files}?`,
      detail:
        'Programs on this computer may run what stands there. If the idea came from a text that somebody else wrote, it could read your files, send them away or delete them. Allow it only if it fits what you have asked for.',
      listing: changes.map(({ file, change }) => (changes.length > 1 ? `${file}:\n${change}` : change)).join('\n\n'),
      buttons: ["Don't change", 'Allow'],
    };
  }
  const pictures = permits.flatMap((permit) => (permit.kind === 'picture' ? [permit] : []));
  return {
    title: 'A picture from elsewhere',
    message: `May the agent fetch pictures from ${pictures.map(({ host }) => host).join(', ')}?`,
    detail: `${pictures.map(({ address }) => address).join('\n')}\n\nNeither you nor the project has named this address. Whoever runs it reads everything that stands in it.`,
    buttons: ["Don't fetch", 'Allow'],
  };
}

/** What each kind of command is for, by the beginning of its place in the file. */
const PURPOSES = [
  ['tokens.build', 'builds the tokens'],
  ['storybook.startCommand', 'starts Storybook'],
  ['hooks.postWrite', 'after a component is written'],
  ['audits.', 'checks a component'],
  ['scripts.', 'when the agent needs it'],
] as const;

function listed(commands: ProjectCommand[]): string {
  const described = ({ line, key }: ProjectCommand) => {
    const purpose = PURPOSES.find(([place]) => key.startsWith(place))?.[1];
    return `• ${line} (${purpose ?? key})`;
  };
  return [...new Set(commands.map(({ file }) => file))]
    .map((file) => [`${file}:`, ...commands.filter((command) => command.file === file).map(described)].join('\n'))
    .join('\n\n');
}
