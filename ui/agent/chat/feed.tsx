/*
 * Turns the agent conversation into items for the panel: notes from the studio, messages of either
 * side, and commands with their confirmation state. feedOf merges two lists, using each command's
 * afterMessage count to slot it between messages. Notes that end by pointing to a known place get
 * a button that opens it.
 */
import { commandLine } from '../../../common/project/project-commands.ts';
import { filledText } from '../../../common/text/filled-text.ts';
import type { AgentPanelItem } from '../../kit/kit.ts';
import { requestPanel } from '../../studio/panel-request.ts';
import { openSettings } from '../../workspace/page.ts';
import { ChatMarkdown, SentMessage } from '../said-text.tsx';
import type { ChatMessage, CommandRequest } from '../session/session-state.ts';

/** The conversation in the order in which it happened. `awaiting` is the one command that can still be answered. */
export function feedOf(
  messages: readonly ChatMessage[],
  requests: readonly CommandRequest[],
  awaiting: CommandRequest | undefined,
): AgentPanelItem[] {
  const items: AgentPanelItem[] = [];
  // A copy, because placing a command shifts it off the list.
  const left = [...requests];
  // Looks only at the head, so requests must come ordered by afterMessage. With afterMessage 2, a
  // command is placed at index 2: after messages 0 and 1, before the third.
  const placeCommands = (messageCount: number) => {
    while (left[0] && left[0].afterMessage <= messageCount) items.push(commandItem(left.shift() as CommandRequest));
  };
  // Compared by identity, so awaiting must be the very object from requests.
  const commandItem = (record: CommandRequest) => commandItemOf(record, record === awaiting);
  messages.forEach((message, index) => {
    placeCommands(index);
    // With 25 messages, those at 0 to 4 are distant.
    items.push(messageItem(message, index, index < messages.length - SHOWN_AT_ONCE));
  });
  // Takes what is left, such as commands that follow the last message.
  placeCommands(Number.POSITIVE_INFINITY);
  return items;
}

export const messageId = (index: number) => `msg-${index}`;

/** As many as fill a high window. */
const SHOWN_AT_ONCE = 20;

function messageItem({ role, text }: ChatMessage, index: number, isDistant: boolean): AgentPanelItem {
  if (role === 'studio') return { type: 'note', id: messageId(index), content: <Note text={text} /> };
  const isSent = role === 'user';
  // Capitalised, as JSX takes a lower-case name for an HTML element.
  const Message = isSent ? SentMessage : ChatMarkdown;
  return {
    type: 'message',
    id: messageId(index),
    author: isSent ? 'user' : 'agent',
    content: <Message text={text} isDistant={isDistant} />,
  };
}

const PLACES: Record<string, (() => void) | undefined> = {
  Checks: () => requestPanel('checks', true),
  Settings: () => openSettings('plugins'),
};

/** What the studio has to say, with a way to where it sends the designer. */
function Note({ text }: { text: string }) {
  // "All done. See Checks." splits into "All done. See " and "Checks". Without a match, before
  // falls back to the whole text and place to an empty string, which has no entry in PLACES.
  const [, before = text, place = ''] = /^(.* See )(\w+)\.$/s.exec(text) ?? [];
  const open = PLACES[place];
  if (!open) return text;
  return (
    <span>
      {before}
      <button type="button" className="agent-chat__place" onClick={open}>
        {place}
      </button>
      .
    </span>
  );
}

function commandItemOf({ id, request, status, autoApproved }: CommandRequest, isAwaiting: boolean): AgentPanelItem {
  const { command, args, cwd, summary, reason, files } = request;
  return {
    type: 'command_confirmation',
    id,
    request: {
      command: commandLine(command, args),
      ...(filledText(reason)
        ? { reason }
        : { summary: summary ?? 'This command is not one of the scripts declared in platform.yml.' }),
      workingDirectory: filledText(cwd) ?? 'Project root',
      files,
      expectedChanges: [
        autoApproved
          ? 'Allowed automatically — auto-approve is on for this session'
          : 'Not described by the agent — read the command before allowing it',
        'A command such as "npm test" also runs what the agent has written',
      ],
      // What a stop left open was never run.
      status: status === 'pending' && !isAwaiting ? 'rejected' : status,
    },
  };
}
