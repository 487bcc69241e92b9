/*
 * Asks the user for permission in one box over the main window and returns whether it was given.
 * `askOverWindow` gets the words from `wording`, which picks them by the kinds of permit, adds the
 * buttons' roles and the abort signal, and waits for an answer. One answer covers all permits of
 * the call. Text that comes from the project, such as commands and changes, goes into the separate
 * listing, apart from the question's own sentences.
 */
import { basename } from 'node:path';
import type { MessageBoxOptions } from '../common/desktop/desktop-shell.ts';
import { isDesignBrief } from '../common/project/file-rule.ts';
import type { ProjectCommand } from '../common/project/project-commands.ts';
import type { AskUser, Permit } from '../lib/permissions/permission.ts';
import { askUntilAnswered } from './question-over-window.ts';
import type { Desktop } from './serve.ts';

/** Asks over the main window, in one question for all that is given. */
export function askOverWindow(desktop: Desktop): AskUser {
  return async (projectRoot, permits, signal) => {
    const box = {
      kind: 'question',
      ...wording(projectRoot, permits),
      defaultButton: 0,
      cancelButton: 0,
      signal,
    } as const;
    // The answer is the index of the button, so each wording must put the refusal first and the
    // consent second. Index 0 is also the default and the cancel button, so a stray Enter or
    // Escape refuses.
    const isAllowed = (await askUntilAnswered(desktop, box)) === 1;
    const isAboutPrograms = permits.some(({ kind }) => kind === 'programs');
    // Tells the window whether programs still wait for consent. After an abort nobody has
    // answered, so nothing is sent.
    if (isAboutPrograms && !signal.aborted) desktop.window.send('programs', { areWaiting: !isAllowed });
    return isAllowed;
  };
}

/**
 * The parts that differ between questions; `askOverWindow` adds the rest of the box.
 */
type Wording = Pick<MessageBoxOptions, 'title' | 'message' | 'detail' | 'listing' | 'buttons'>;

/**
 * The first kind present decides the words, in the order programs, tests, commands, changes, Figma
 * files, pictures. A new kind needs a branch before the last return, which takes whatever is left
 * for pictures.
 */
function wording(projectRoot: string, permits: Permit[]): Wording {
  const commands = permits.flatMap((permit) => (permit.kind === 'command' ? [permit.command] : []));
  // The commands go along, because consent to the programs covers them too and the user should see
  // them.
  if (permits.some(({ kind }) => kind === 'programs')) return wordingOfPrograms(projectRoot, commands);
  if (permits.some(({ kind }) => kind === 'tests')) {
    return {
      title: 'Tests of the agent',
      message: 'May the agent write tests in this project?',
      detail:
        'Its tests run by themselves here, when something is committed or in a command that you have allowed. They are programs: if the idea came from a text that somebody else wrote, one could read your files, send them away or delete them. You are asked once for this project.',
      buttons: ['No tests', 'Allow'],
    };
  }
  if (commands.length > 0) {
    return {
      title: 'Commands of this project',
      message: commands.length === 1 ? 'May this command run?' : `May these ${commands.length} commands run?`,
      detail:
        "The project's files name them, and such files may come from a teammate. Without them the project opens all the same. You are asked again when one changes, or a script that it starts.",
      listing: listed(commands),
      buttons: ["Don't run", 'Allow'],
    };
  }
  const changes = permits.flatMap((permit) => (permit.kind === 'change' ? [permit] : []));
  if (changes.length > 0) return wordingOfChanges(changes);
  const figma = permits.flatMap((permit) => (permit.kind === 'figma file' ? [permit] : []));
  if (figma.length > 0) {
    // Several files make one sentence, such as “create the Figma file A and change the Figma file
    // B”.
    const asked = figma.map(({ file, isNew }) =>
      isNew ? `create the Figma file ${file}` : `change the Figma file ${file}`,
    );
    return {
      title: 'Writing into Figma',
      message: `May the agent ${asked.join(' and ')}?`,
      detail:
        'It works there with your Figma account, and can change or delete whatever you can. Your answer holds for this conversation. Allow it only if it fits what you have asked for.',
      buttons: ["Don't write", 'Allow'],
    };
  }
  // The hosts stand in the question and the full addresses below it, since an address can itself
  // carry data to whoever runs the host.
  const pictures = permits.flatMap((permit) => (permit.kind === 'picture' ? [permit] : []));
  return {
    title: 'A picture from elsewhere',
    message: `May the agent fetch pictures from ${pictures.map(({ host }) => host).join(', ')}?`,
    detail: `${pictures.map(({ address }) => address).join('\n')}\n\nNeither you nor the project has named this address. Whoever runs it reads everything that stands in it.`,
    buttons: ["Don't fetch", 'Allow'],
  };
}

function wordingOfPrograms(projectRoot: string, commands: ProjectCommand[]): Wording {
  // Without commands both the sentence that introduces them and the listing are left out;
  // spreading `false` adds no field.
  const isNaming = commands.length > 0;
  const named = isNaming ? '\n\nThese commands, which its files name, are allowed with them:' : '';
  return {
    title: 'A folder that is new here',
    message: `May the programs in “${basename(projectRoot)}” run?`,
    detail: `Its components are shown, and its tokens built, by tools and settings that lie in the folder. They can do on this computer whatever you can, so run them only if you trust whoever the folder is from. Without them you see and edit its tokens, specs and files.${named}`,
    ...(isNaming && { listing: listed(commands) }),
    buttons: ['Only look', 'Run them'],
  };
}

function wordingOfChanges(changes: (Permit & { kind: 'change' })[]): Wording {
  // Files that are only started again aren't named as changes. If all are of that sort, the list
  // is empty and the message asks about running instead.
  const changed = changes.filter(({ isStarted }) => !isStarted).map(({ file }) => file);
  // True for an empty list as well, hence the checks of the length below. One file besides the
  // brief makes it false, and the sterner warning about programs is shown.
  const isBrief = changed.every(isDesignBrief);
  // The others were allowed before, and what they start has changed since.
  const message =
    changed.length > 0 ? `May the agent change ${changed.join(', ')}?` : 'May these files run from now on?';
  // Heads each change with its file when there are several. Within this function the name hides
  // the module's `listed`, which is for commands.
  const listed = ({ file, change, isStarted }: (typeof changes)[number]) =>
    `${file}${isStarted ? ', which runs from then on' : ''}:\n${change}`;
  return {
    title: isBrief && changed.length > 0 ? 'A change to the design brief' : 'A change that may run programs',
    message,
    detail:
      isBrief && changed.length > 0
        ? 'What stands there counts as yours: the agent follows it from now on, and may fetch pictures from every address in it. Allow it only if it says what you want.'
        : 'Programs on this computer may run what stands there. If the idea came from a text that somebody else wrote, it could read your files, send them away or delete them. Allow it only if it fits what you have asked for.',
    listing: changes.map((one) => (changes.length > 1 ? listed(one) : one.change)).join('\n\n'),
    buttons: ["Don't change", 'Allow'],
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

/** Stands apart from the question's own words: a command may hold any text, such as that it is safe. */
function listed(commands: ProjectCommand[]): string {
  // A command `npm run tokens` at `tokens.build` becomes `• npm run tokens (builds the tokens)`.
  // The scripts that it starts follow, indented, so the user sees what really runs.
  const described = ({ line, key, scripts = [] }: ProjectCommand) => {
    // Matches by beginning, so `audits.contrast` finds `audits.`. A place that matches nothing is
    // shown as its bare key. The first match wins, so a narrower place would have to stand before
    // a wider one.
    const purpose = PURPOSES.find(([place]) => key.startsWith(place))?.[1];
    return [`• ${line} (${purpose ?? key})`, ...scripts.map((script) => `    ${script.name}: ${script.line}`)].join(
      '\n',
    );
  };
  // Groups by file in the order of first appearance, with an empty line between the groups.
  return [...new Set(commands.map(({ file }) => file))]
    .map((file) => [`${file}:`, ...commands.filter((command) => command.file === file).map(described)].join('\n'))
    .join('\n\n');
}
